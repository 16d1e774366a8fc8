#include "vyn/show/video/video_job.h"

#include "core/app/dialog/message_box.h"
#include "core/base/disk_space.h"
#include "core/layer/document_rights.h"
#include "core/markup/document_passwords.h"
#include "core/runtime/log.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/presentation_file.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QTimer>
#include <QUrl>

#include <cstdio>

#include <poll.h>
#include <unistd.h>

namespace {

constexpr char Progress = '#', Problem = '!';

QString copyIn(const QString &folder)
{
    return folder + QLatin1String("/show.pptx");
}

/// The same program reads it at once, so there is no version.
template <class Stream, class Request> void stream(Stream &&on, Request &request)
{
    on(request.path);
    on(request.height);
    on(request.picturesPerSecond);
    on(request.slideTime);
    on(request.usesOwnTimes);
    on(request.slides);
    on(request.folder);
    on(request.length);
    int inputs = int(request.inputs.size()), voices = int(request.voices.size());
    on(inputs);
    on(voices);
    request.inputs.resize(size_t(inputs));
    for (ShowInput &input : request.inputs) {
        int kind = input.kind;
        on(input.time);
        on(kind);
        on(input.values);
        input.kind = ShowInput::Kind(kind);
    }
    request.voices.resize(size_t(voices));
    for (HeardSound &voice : request.voices) {
        on(voice.file);
        on(voice.begins);
        on(voice.length);
    }
}

bool writeRequest(VideoRequest request, const QString &folder)
{
    QFile file(folder + QLatin1String("/job"));
    if (!file.open(QIODevice::WriteOnly))
        return false;
    QDataStream data(&file);
    stream([&data](const auto &value) { data << value; }, request);
    return data.status() == QDataStream::Ok && file.flush();
}

bool readRequest(VideoRequest *request, const QString &folder)
{
    QFile file(folder + QLatin1String("/job"));
    QDataStream data(&file);
    if (file.open(QIODevice::ReadOnly))
        stream([&data](auto &value) { data >> value; }, *request);
    return file.isOpen() && data.status() == QDataStream::Ok;
}

/// Behind what people work on.
void tellItIsThere(const QString &path)
{
    auto *message = new KRunningWork(VideoJob::tr("“%1” is ready").arg(QFileInfo(path).fileName()), {}, qApp);
    message->setResult([path] {
        // Without a program for films people find it at least.
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
            QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).path()));
    });
}

QList<VideoJob *> &jobs()
{
    static QList<VideoJob *> all;
    return all;
}

}

const QList<VideoJob *> &VideoJob::all()
{
    return jobs();
}

/// What is told besides the slides belongs to whoever asked, and may go.
static VideoRequest withOwnVoices(VideoRequest request, const QString &folder)
{
    for (size_t i = 0; i < request.voices.size(); ++i) {
        const QString own = QStringLiteral("%1/voice%2.wav").arg(folder).arg(i);
        if (QFile::rename(request.voices[i].file, own))
            request.voices[i].file = own;
    }
    return request;
}

/// Nobody can repeat a talk. Its sound goes where the film should be, or else to the temporary files; answers what to tell.
static QString keepVoices(const VideoRequest &request)
{
    const QFileInfo film(request.path);
    QString told;
    for (const HeardSound &voice : request.voices) {
        for (const QString &folder : { film.path(), QDir::tempPath() }) {
            const QString name = folder + QLatin1Char('/') + film.completeBaseName();
            QString path = name + QLatin1String(".wav");
            for (int i = 2; QFileInfo::exists(path); ++i)
                path = QStringLiteral("%1 (%2).wav").arg(name).arg(i);
            if (QFile::rename(voice.file, path)) {
                told += QLatin1Char('\n') + VideoJob::tr("The recorded voice is kept in “%1”.").arg(path);
                break;
            }
        }
    }
    return told;
}

VideoJob::VideoJob(const VideoRequest &request)
    : m_request(withOwnVoices(request, m_folder.path()))
    , m_work(tr("Making “%1”").arg(QFileInfo(request.path).fileName()), [this] { cancel(); })
{
    jobs().append(this);
}

VideoJob::~VideoJob()
{
    jobs().removeOne(this);
    m_maker.disconnect(this);
    // It clears up what it has begun.
    m_maker.closeWriteChannel();
    constexpr int Patience = 3000;
    if (m_maker.state() != QProcess::NotRunning && !m_maker.waitForFinished(Patience)) {
        m_maker.kill();
        m_maker.waitForFinished();
    }
}

VideoJob *VideoJob::start(KVPresentation *presentation, const VideoRequest &request, QString *problem)
{
    if (presentation->IsDestroyed()) { // closed during the show
        *problem = tr("The video could not be made.") + keepVoices(request);
        return nullptr;
    }
    if (!mayDo(presentation, RightExport)) {
        *problem = tr("This presentation is protected. It can't be made into a video.") + keepVoices(request);
        return nullptr;
    }
    if (isDiskFull(request.path)) {
        *problem = exportFailureText(request.path, E_DISKFULL) + keepVoices(request);
        return nullptr;
    }
    auto job = std::unique_ptr<VideoJob>(new VideoJob(request));
    const QString folder = job->m_folder.path();
    const auto copy = std::make_shared<KPresentationFile>(copyIn(folder), FileRights::OwnerOnly);
    if (!job->m_folder.isValid() || !writeRequest(job->m_request, folder) || FAILED(copy->take(presentation, FormatPptx))) {
        *problem = tr("The video can't be made: no copy of the presentation could be written to %1.").arg(QDir::tempPath()) + keepVoices(job->m_request);
        return nullptr;
    }
    zbase::tv_stdptr<IUnknown> crypt;
    presentation->coreDocument()->getCryptDocument(crypt.put());
    const auto passwords = crypt.query<IKDocumentPasswords>();
    job->m_copying.start({}, [copy](KPptBreakIO *work) { return copy->write(work); },
        [job = job.get(), copy, password = passwords ? passwords->openPassword() : QString()](HRESULT written) {
            if (SUCCEEDED(written) && SUCCEEDED(copy->place()))
                job->run(password);
            else
                job->end(job->m_isCancelled ? QString() : tr("The video can't be made: no copy of the presentation could be written to %1.").arg(QDir::tempPath()));
        });
    return job.release();
}

void VideoJob::run(const QString &password)
{
    if (m_isCancelled)
        return end({});
    connect(&m_maker, &QProcess::readyReadStandardOutput, this, &VideoJob::read);
    connect(&m_maker, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            end(tr("The video can't be made: %1").arg(m_maker.errorString()));
    });
    connect(&m_maker, QOverload<int, QProcess::ExitStatus>::of(&QProcess::finished), this, [this](int code, QProcess::ExitStatus status) {
        read();
        const bool isDone = status == QProcess::NormalExit && code == 0;
        end(isDone || m_isCancelled ? QString() : m_problem.isEmpty() ? tr("The video could not be made.") : m_problem);
    });
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("QT_QPA_PLATFORM"), QStringLiteral("offscreen"));
    m_maker.setProcessEnvironment(environment);
    m_maker.setProcessChannelMode(QProcess::SeparateChannels);
    m_maker.setStandardErrorFile(QProcess::nullDevice());
    m_maker.start(QCoreApplication::applicationFilePath(), { QStringLiteral("--film=") + m_folder.path() });
    m_maker.write(password.toUtf8().toBase64() + '\n');
}

void VideoJob::read()
{
    while (m_maker.canReadLine()) {
        const QByteArray line = m_maker.readLine().trimmed();
        if (line.startsWith(Progress))
            m_work.setProgress(line.mid(1).toInt(), 100);
        else if (line.startsWith(Problem))
            m_problem = QString::fromUtf8(line.mid(1));
    }
}

void VideoJob::cancel()
{
    m_isCancelled = true;
    m_copying.cancel();
    m_maker.closeWriteChannel();
}

void tellFilmFailure(const QString &problem)
{
    KxLogger::writeWarning(QStringLiteral("video"), problem);
    // Whoever calls doesn't wait for an answer.
    QTimer::singleShot(0, qApp, [problem] { KVApplication::getInstance()->showMessageBox(problem, BoxWarning); });
}

void VideoJob::end(const QString &problem)
{
    if (!problem.isEmpty())
        tellFilmFailure(problem + keepVoices(m_request));
    else if (!m_isCancelled)
        tellItIsThere(m_request.path);
    Q_EMIT finished(problem);
    deleteLater();
}

// ---- In the process that makes it ----

/// Whoever wants the film holds the other end open.
static bool isWanted()
{
    pollfd input { STDIN_FILENO, POLLIN, 0 };
    return poll(&input, 1, 0) == 0;
}

static QByteArray readLine()
{
    QByteArray line;
    for (char letter = 0; ::read(STDIN_FILENO, &letter, 1) == 1 && letter != '\n';)
        line += letter;
    return line;
}

int makeFilm(const QString &folder)
{
    VideoRequest request;
    VynOpenArgs open;
    open.openPassword = QString::fromUtf8(QByteArray::fromBase64(readLine()));
    open.addToRecentFiles = false;
    open.readOnly = open.quiet = true;
    zbase::tv_stdptr<KVPresentation> presentation;
    QString problem;
    int percent = -1;
    const auto goOn = [&percent](int done, int total) {
        const int now = total > 0 ? int(qint64(done) * 100 / total) : 0;
        if (std::exchange(percent, now) != now) {
            std::printf("%c%d\n", Progress, now);
            std::fflush(stdout);
        }
        return isWanted();
    };
    const bool isDone = readRequest(&request, folder)
        && SUCCEEDED(KVApplication::getInstance()->presentations()->openFile(copyIn(folder), open, presentation.put())) && presentation
        && exportVideo(presentation.get(), request, goOn, &problem);
    if (!problem.isEmpty())
        std::printf("%c%s\n", Problem, qUtf8Printable(problem.simplified()));
    return isDone ? 0 : 1;
}
