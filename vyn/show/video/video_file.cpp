#include "vyn/show/video/video_file.h"

#include "core/base/disk_space.h"
#include "core/base/files.h"
#include "vyn/application/presentation/output/output.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

static QString tr(const char *text)
{
    return QCoreApplication::translate("VideoFile", text);
}

static bool hasEncoder(const char *name)
{
    return QProcess::execute(QStringLiteral("gst-inspect-1.0"), { QStringLiteral("--exists"), QLatin1String(name) }) == 0;
}

VideoFile::VideoFile(const QString &path, const QSize &size, int picturesPerSecond)
    : m_path(path)
    , m_size(size)
    , m_rate(picturesPerSecond)
{
}

VideoFile::~VideoFile()
{
    m_encoder.kill();
    m_encoder.waitForFinished();
}

/// A full disk explains all else. Encoders tell it in many ways, or not at all.
bool VideoFile::fail(const QString &problem)
{
    m_problem = isDiskFull(m_path) ? exportFailureText(m_path, E_DISKFULL) : problem;
    return false;
}

bool VideoFile::start()
{
    m_folder = std::make_unique<QTemporaryDir>(QFileInfo(m_path).absolutePath() + QStringLiteral("/.video-XXXXXX"));
    if (!m_folder->isValid())
        return fail(tr("Nothing can be written to “%1”.").arg(QFileInfo(m_path).absolutePath()));
    const bool isWeb = m_path.endsWith(QLatin1String(".webm"), Qt::CaseInsensitive);
    if (!isWeb && !hasEncoder("x264enc")) {
        m_problem = tr("MP4 videos need the package “gstreamer1.0-plugins-ugly”, which is not installed. WebM videos work without it.");
        return false;
    }
    constexpr double BitsPerPixel = 0.12;
    const int bits = int(m_size.width() * m_size.height() * m_rate * BitsPerPixel);
    // All that it writes lies beside the video: a disk without room shows at once, not when the last picture is made.
    QStringList encoder;
    if (isWeb)
        encoder = QStringLiteral("vp8enc deadline=1 cpu-used=4 threads=4 keyframe-max-dist=120 target-bitrate=%1 ! webmmux").arg(bits).split(QLatin1Char(' '));
    else
        encoder = QStringLiteral("x264enc speed-preset=veryfast bitrate=%1 ! mp4mux faststart=true faststart-file=begun").arg(bits / 1000).split(QLatin1Char(' '));
    const QStringList arguments = QStringLiteral("-q fdsrc fd=0 blocksize=%1 ! rawvideoparse width=%2 height=%3 format=bgrx framerate=%4/1 "
                                                 "! videoconvert ! queue !")
                                      .arg(m_size.width() * m_size.height() * 4)
                                      .arg(m_size.width())
                                      .arg(m_size.height())
                                      .arg(m_rate)
                                      .split(QLatin1Char(' '))
        + encoder + QStringList { QStringLiteral("!"), QStringLiteral("filesink"), QStringLiteral("location=video"), QStringLiteral("buffer-mode=unbuffered") };
    m_encoder.setWorkingDirectory(m_folder->path());
    m_pictures.connectTo(&m_encoder);
    m_encoder.start(QStringLiteral("gst-launch-1.0"), arguments);
    if (!m_encoder.waitForStarted()) {
        m_problem = tr("Videos need the program “gst-launch-1.0” of the package “gstreamer1.0-tools”, which is not installed.");
        return false;
    }
    m_pictures.letGo();
    return true;
}

bool VideoFile::add(const QImage &picture)
{
    const QImage plain = picture.convertToFormat(QImage::Format_RGB32);
    return m_pictures.write(reinterpret_cast<const char *>(plain.constBits()), plain.sizeInBytes());
}

/// Without making the pictures again.
bool VideoFile::join(const SoundTrack &sounds, double length)
{
    const QString wav = m_folder->filePath(QStringLiteral("sound"));
    const bool isWeb = m_path.endsWith(QLatin1String(".webm"), Qt::CaseInsensitive);
    QProcess joiner;
    joiner.setWorkingDirectory(m_folder->path());
    const char *const ways[] = { "-q mp4mux name=all faststart=true faststart-file=begun ! filesink location=joined filesrc location=video ! qtdemux ! queue ! all.video_0 "
                                 "filesrc location=sound ! wavparse ! audioconvert ! avenc_aac bitrate=160000 ! aacparse ! queue ! all.audio_0",
        "-q webmmux name=all ! filesink location=joined filesrc location=video ! matroskademux ! queue ! all. "
        "filesrc location=sound ! wavparse ! audioconvert ! vorbisenc ! queue ! all." };
    if (sounds.mix(wav, length))
        joiner.start(QStringLiteral("gst-launch-1.0"), QString::fromLatin1(ways[isWeb]).split(QLatin1Char(' ')));
    constexpr int Patience = 600000;
    const QString joined = m_folder->filePath(QStringLiteral("joined"));
    if (joiner.waitForFinished(Patience) && joiner.exitCode() == 0 && QFileInfo(joined).size() > 0)
        return QFile::remove(m_folder->filePath(QStringLiteral("video"))) && QFile::rename(joined, m_folder->filePath(QStringLiteral("video")));
    return fail(tr("The sounds could not be added to the video. %1").arg(QString::fromLocal8Bit(joiner.readAllStandardError()).section(QLatin1Char('\n'), 0, 0)));
}

bool VideoFile::finish(const SoundTrack &sounds, double length)
{
    if (!m_problem.isEmpty())
        return false;
    m_pictures.close();
    constexpr int Patience = 120000;
    m_encoder.waitForFinished(Patience);
    const QString made = m_folder->filePath(QStringLiteral("video"));
    const bool isDone = m_encoder.exitStatus() == QProcess::NormalExit && m_encoder.exitCode() == 0 && QFileInfo(made).size() > 0;
    if (!isDone) {
        const QString reason = QString::fromLocal8Bit(m_encoder.readAllStandardError()).section(QLatin1Char('\n'), 0, 0);
        return fail(tr("The video could not be made. %1").arg(reason));
    }
    if (!sounds.isEmpty() && !join(sounds, length))
        return false;
    if (FAILED(zReplaceFile(m_path, made)))
        return fail(tr("“%1” can't be written.").arg(m_path));
    return true;
}
