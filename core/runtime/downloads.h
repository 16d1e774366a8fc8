#pragma once
// The one way to servers. Nothing leaves this machine without a permit.
#include <QByteArray>
#include <QMap>
#include <QObject>
#include <QUrl>
#include <QVector>

#include <memory>
#include <vector>

class Pass;

/// Addresses of services, as people or their administrators set them: settings, group "Services".
class KDomainMgr {
public:
    struct Service {
        const char *name;
        const char *title; ///< for people, to be translated
        const char *sends; ///< what goes there, and when
    };
    static KDomainMgr *getInstance();
    static const std::vector<Service> &services();
    QString getDomainUrl(const QString &name) const; ///< empty: what needs it is hidden
    /// The same as a folder: ends with a slash, if it is there.
    QString getDomainFolder(const QString &name) const;
    void setDomainUrl(const QString &name, const QString &address);
    bool isFixed(const QString &name) const; ///< by administrators
};

/// Where a request may go: scheme, host and port must fit. Holds for redirects, too.
class NetworkPermit {
public:
    NetworkPermit() = default;
    /// Its address, and others that the user added ("NAMEHosts", by spaces).
    static NetworkPermit forService(const QString &name);
    /// What people have agreed to, for each address its whole server.
    static NetworkPermit forPasses(const QVector<Pass> &addresses);
    /// The same for those who have seen no more than names: none of them may lead to this machine or its network.
    static NetworkPermit forTheWeb(const QVector<Pass> &addresses);
    /// Its own files. People installed it.
    static NetworkPermit forAddOn(const QString &name);
    bool allows(const QUrl &url) const;
    bool isForTheWeb() const { return m_isForTheWeb; }

private:
    static NetworkPermit forOrigins(const QStringList &addresses);
    QList<QUrl> m_origins;
    bool m_isForTheWeb = false;
};

struct ZDownloadParams {
    NetworkPermit permit;
    QUrl url;
    QByteArray verb = "GET", body {};
    QMap<QByteArray, QByteArray> headers {};
    QString savePath {}; ///< empty: the answer stays in memory
    QByteArray md5 {}; ///< in hexadecimal letters; a file there that has it already is the answer
    qint64 limit = 64 << 20; ///< bytes
};

struct ZDownloadErrorInfo {
    int code = 0; ///< of the server, or 0
    QString message; ///< for people
    bool isNear = false; ///< this machine or its network has it, which needs another permit
};

using TASKID = qint64;

/// One request. The status bar shows it. Deleting it cancels and says nothing.
class ZDownloadTask : public QObject {
    Q_OBJECT
public:
    /// title: for people, such as "Loading pictures".
    ZDownloadTask(const ZDownloadParams &params, const QString &title, QObject *parent);
    ~ZDownloadTask() override;
    TASKID run();

Q_SIGNALS: // never from within run()
    void onSuccess(TASKID id, const QString &path, const QByteArray &answer);
    void onError(TASKID id, const ZDownloadErrorInfo &error);
    void onProgress(qint64 received, qint64 total); ///< total: -1 when the server doesn't tell

private:
    struct Run;
    void lookUp();
    void start();
    void fail(int code, const QString &message, bool isNear = false);
    void finish();
    bool beginFile(); ///< where it is saved
    QString fileProblem();

    const ZDownloadParams m_params;
    const QString m_title;
    std::unique_ptr<Run> m_run;
};
