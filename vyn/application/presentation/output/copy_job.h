#pragma once
#include "core/base/temporary_files.h"
#include "core/runtime/running_work.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/io/filters/io_scheduler.h"

#include <QDataStream>
#include <QProcess>

class KVPresentation;
struct CopiedPresentation;

/// What is to be made of a presentation, besides saving it.
struct OutputRequest {
    QString path; ///< of the file or folder that comes out; empty: paper
    QString maker; ///< see registerOutputMaker
    QByteArray details {}; ///< what its maker reads
    QString title {}; ///< what people see meanwhile; else the path says it
    QString folder {}; ///< for its maker: where the path will lead to in the end
    HandedOn handedOn = HandedOn::Pictures;
};

/// Makes it of the copy. Leaves nothing when goOn answers false or something fails, which problem tells then.
using OutputMaker = bool (*)(KVPresentation *copy, const OutputRequest &request, const std::function<bool(int done, int total)> &goOn, QString *problem);
/// Before the process is asked for one.
void registerOutputMaker(const QString &name, OutputMaker make);

/// Something made of a presentation while people work on: in a process of its own, since only a window's thread can paint
/// slides, with a copy of the presentation as it is now. What it makes takes the old one's place when all of it is there.
/// The status bar shows it and can stop it. Deletes itself at the end.
class CopyJob : public QObject {
    Q_OBJECT
public:
    /// Null when the copy can't be made; problem tells why.
    static CopyJob *start(KVPresentation *presentation, OutputRequest request, QString *problem);
    ~CopyJob() override;
    /// At once: what stood there stays as it was.
    void cancel();
    const QString &path() const { return m_request.path; }
    static const QList<CopyJob *> &all();

Q_SIGNALS:
    void progressed(int percent);
    void phaseBegan(int phase); ///< as tellPhase was called in the other process
    /// problem: empty when it is there, or when nobody wants it any more.
    void finished(const QString &problem, bool isCancelled);

private:
    explicit CopyJob(const OutputRequest &request);
    void run(const CopiedPresentation &original);
    void read();
    void stopMaker();
    void place();
    void end(const QString &problem);

    TemporaryFolder m_folder;
    std::shared_ptr<TemporaryFolder> m_made; ///< beside its place, for one move to get there
    const OutputRequest m_request;
    KIOScheduler m_copying; ///< and placing
    QProcess *const m_maker = new QProcess; ///< may outlive the job
    std::unique_ptr<KRunningWork> m_work;
    QString m_problem;
    bool m_isCancelled = false, m_isMade = false, m_isPlacing = false;
};

/// Tells people in the status bar when a file is there, and what went wrong in a box, with more to say then.
void tellEnd(CopyJob *job, const std::function<QString()> &more = {});
/// To people, and for the log.
void tellOutputFailure(const QString &problem);

/// For makers whose work has several parts.
void tellPhase(int phase);
/// The other end: makes what it is told, of the copy in the folder. Answers the exit code.
int runCopyJob(const QString &folder);
