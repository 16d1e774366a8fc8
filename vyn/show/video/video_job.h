#pragma once
#include "core/runtime/running_work.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/show/video/show_video.h"

#include <QProcess>
#include <QTemporaryDir>

class KVPresentation;

/// A film that is made in a process of its own while people work on: visuals belong to a window's thread. It works with a
/// copy of the presentation as it is now. The status bar shows it and can stop it. Deletes itself at the end.
class VideoJob : public QObject {
    Q_OBJECT
public:
    /// Null when the copy can't be made; problem tells why.
    static VideoJob *start(KVPresentation *presentation, const VideoRequest &request, QString *problem);
    ~VideoJob() override;
    /// No file is left.
    void cancel();
    const QString &path() const { return m_request.path; }
    static const QList<VideoJob *> &all();

Q_SIGNALS:
    /// problem: null when the film is there, or nobody wants it any more.
    void finished(const QString &problem);

private:
    explicit VideoJob(const VideoRequest &request);
    void run(const QString &password);
    void read();
    void end(const QString &problem);

    QTemporaryDir m_folder;
    const VideoRequest m_request;
    KIOScheduler m_copying;
    QProcess m_maker;
    KRunningWork m_work;
    QString m_problem;
    bool m_isCancelled = false;
};

/// Why there is no film: to people, and for the log.
void tellFilmFailure(const QString &problem);

/// The other end: makes the film of the folder. Answers the exit code.
int makeFilm(const QString &folder);
