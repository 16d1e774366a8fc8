#pragma once
// Presentations on web servers that keep folders for people: WebDAV.
#include "core/base/types.h"
#include "core/runtime/downloads.h"
#include "vyn/application/presentation/opening/open.h"

#include <QPointer>

#include <memory>

class KVPresentation;
class KVPresentations;

struct ServerLogin {
    QString user, password;
};

/// For scripts, which wait for it. The address may hold a login.
HRESULT openFromServer(KVPresentations *presentations, const QUrl &address, const VynOpenArgs &args, KVPresentation **out);

/// One of them. People work on a copy here, and each save goes to the server. Ends by itself once the presentation is closed,
/// or saved elsewhere.
class KWebDAVService : public QObject {
    Q_OBJECT
public:
    KWebDAVService(KVPresentations *presentations, const QUrl &address, const ServerLogin &login, const VynOpenArgs &args = {});
    ~KWebDAVService() override;
    /// Locks and loads it, then opens it. What somebody else has locked, and what can't be locked, is only to be read.
    void open();
    /// Nobody waits for it any more.
    void giveUp();
    /// The program ends: what people have saved still goes to its server, and locks are given back. Waits only a moment for those.
    static void finishAll();
    /// It is loaded: the presentations open it.
    bool isLoaded() const { return m_isLoaded; }

Q_SIGNALS:
    /// presentation: null when it failed. code: 401 when the server wants another login.
    void opened(KVPresentation *presentation, int code, const QString &failure);
    /// failure: empty when the server has what was saved.
    void uploaded(const QString &failure);

private:
    class Listener;
    using Answer = std::function<void(const QByteArray &answer, const ZDownloadErrorInfo *error)>;

    void request(const QByteArray &verb, const QString &title, const QMap<QByteArray, QByteArray> &headers, const QByteArray &body, const QString &savePath, const Answer &then);
    void download();
    void bind(KVPresentation *presentation);
    void refreshLock();
    QString sendingTitle() const;
    void upload();
    void letGo();
    void end();
    void leave();

    KVPresentations *const m_presentations;
    const QUrl m_address;
    const ServerLogin m_login;
    VynOpenArgs m_args;
    const NetworkPermit m_permit; ///< of whoever opens it: a macro's presentation, or people
    QByteArray m_token; ///< of our lock; empty without one
    QPointer<ZDownloadTask> m_request; ///< the last one
    QString m_path;
    std::unique_ptr<Listener> m_listener; ///< as long as the presentation is open
    bool m_isLoaded = false;
    bool m_isUploading = false;
    bool m_isOld = false; ///< saved again meanwhile
    bool m_isUnsent = false; ///< the server didn't take the last save
    bool m_keepsCopy = false; ///< it has changes that weren't saved when the program ended
    bool m_holdsProgram = false;
};
