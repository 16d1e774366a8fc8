#pragma once
#include "core/base/filter_medium.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/io/filters/io_scheduler.h"

#include <QElapsedTimer>
#include <QObject>

/// One file on its way into the program: a worker reads it while people go on working.
class KPresentationOpening : public QObject {
public:
    using Done = std::function<void()>;

    /// args: with the medium of a file, which is copied.
    KPresentationOpening(KVApplication *application, const VynOpenArgs &args);
    ~KPresentationOpening() override;

    /// On the window's thread, `done` finds in args() what came of it. It may delete this object. Not while it isn't its turn.
    void start(Done done, std::function<bool()> isBeforeTurn);
    /// Others needn't wait for it.
    bool isSlow() const;
    void cancel() { m_work.cancel(); }
    HRESULT wait() { return m_work.wait(); }

    const QString &path() const { return m_path; }
    /// For opening the document. People who have begun to type or click in another one keep it in front.
    VynOpenArgs &args();

private:
    HRESULT fillSome(const PreparedFile &file);
    bool eventFilter(QObject *receiver, QEvent *event) override;

    KVApplication *const m_application;
    const std::shared_ptr<tagFILTERMEDIUM> m_file; ///< the reader has it, too
    VynOpenArgs m_args;
    zbase::tv_stdptr<KVPresentation> m_document; ///< grows in turns
    QString m_path;
    bool m_isBusyElsewhere = false;
    std::function<bool()> m_isBeforeTurn;
    QElapsedTimer m_time;
    KIOScheduler m_work; ///< ends before what it works with
};
