#include "vyn/show/video/video_file.h"

#include "core/base/new_file.h"
#include "core/base/files.h"
#include "core/runtime/name_list.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/saving/failure_text.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <algorithm>

static QString tr(const char *text)
{
    return QCoreApplication::translate("VideoFile", text);
}

static bool hasEncoder(const char *name)
{
    QProcess tool;
    tool.setWorkingDirectory(QDir::rootPath()); // it loads libraries from the folder where it is started
    tool.start(QStringLiteral("gst-inspect-1.0"), { QStringLiteral("--exists"), QLatin1String(name) });
    return tool.waitForFinished(-1) && tool.exitStatus() == QProcess::NormalExit && !tool.exitCode();
}

/// How each kind is made, by tools of the system's media packages.
struct VideoFile::Format {
    const char *ending;
    const char *encoder, *package; ///< which it needs beside the usual ones, and what brings it
    const char *pictures; ///< makes a film without sounds; %1: how many bits a second may take
    int bits; ///< in what unit the encoder counts them
    const char *opens; ///< that film
    const char *joins; ///< pictures and sounds
    const char *sounds;
    bool isWhole; ///< the film without sounds is of this kind already
};

const VideoFile::Format &VideoFile::format() const
{
    // Players take the colours of the older encoders for those of older televisions, whatever the file says. vp8enc has one thread: more
    // wait for each other without letting go of their processors, which takes ten times as long where others work, too.
    static constexpr Format formats[] = {
        { ".mp4", "x264enc", "gstreamer1.0-plugins-ugly", "x264enc speed-preset=veryfast bitrate=%1 ! mp4mux faststart=true faststart-file=begun", 1000,
            "qtdemux", "mp4mux name=all faststart=true faststart-file=begun", "avenc_aac bitrate=160000 ! aacparse", true },
        { ".webm", "vp8enc", "gstreamer1.0-plugins-good",
            "video/x-raw,colorimetry=bt601 ! vp8enc deadline=1 cpu-used=4 keyframe-max-dist=120 target-bitrate=%1 ! webmmux", 1,
            "matroskademux", "webmmux name=all", "vorbisenc", true },
        // What writes these takes no times as encoders tell them, but as another file has them.
        { ".avi", "avenc_msmpeg4", "gstreamer1.0-libav", "video/x-raw,colorimetry=bt601 ! avenc_msmpeg4 bitrate=%1 ! matroskamux", 1,
            "matroskademux", "avimux name=all", "lamemp3enc target=bitrate bitrate=192", false },
        { ".wmv", "avenc_wmv2", "gstreamer1.0-libav",
            "video/x-raw,colorimetry=bt601 ! avenc_wmv2 bitrate=%1 ! identity single-segment=true ! avmux_asf", 1, "asfdemux",
            "avmux_asf name=all", "avenc_wmav2 bitrate=160000", true },
        { ".ts", "x264enc", "gstreamer1.0-plugins-ugly", "x264enc speed-preset=veryfast bframes=0 key-int-max=60 bitrate=%1 ! matroskamux", 1000,
            "matroskademux", "avmux_mpegts name=all", "avenc_mp2 bitrate=192000", false },
    };
    const auto known = std::find_if(std::begin(formats), std::end(formats),
        [this](const Format &format) { return m_path.endsWith(QLatin1String(format.ending), Qt::CaseInsensitive); });
    return known == std::end(formats) ? formats[0] : *known;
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
    const HRESULT disk = tryToWrite(m_path);
    m_problem = FAILED(disk) ? exportFailureText(m_path, disk) : problem;
    return false;
}

bool VideoFile::start()
{
    m_folder = std::make_unique<TemporaryFolder>(QFileInfo(m_path).absolutePath());
    if (!m_folder->isValid())
        return fail(withNames(tr("Nothing can be written to “%1”."), { QFileInfo(m_path).absolutePath() }));
    const Format &format = this->format();
    if (!hasEncoder(format.encoder)) {
        m_problem = tr("%1 videos need the package “%2”, which is not installed. WebM videos work without it.")
                        .arg(QString::fromLatin1(format.ending + 1).toUpper(), QLatin1String(format.package));
        return false;
    }
    constexpr double BitsPerPixel = 0.12;
    const int bits = int(m_size.width() * m_size.height() * m_rate * BitsPerPixel);
    // All that it writes lies beside the video: a disk without room shows at once, not when the last picture is made. Phones and
    // televisions play pictures with a quarter of the colours only.
    const QStringList encoder = QString::fromLatin1(format.pictures).arg(bits / format.bits).split(QLatin1Char(' '));
    const QStringList arguments = QStringLiteral("-q fdsrc fd=0 blocksize=%1 ! rawvideoparse width=%2 height=%3 format=bgrx framerate=%4/1 "
                                                 "! videoconvert ! video/x-raw,format=I420 ! queue !")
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
    const Format &format = this->format();
    QString way = QStringLiteral("-q %1 ! filesink location=joined filesrc location=video ! %2 ! queue ! all.video_0").arg(QLatin1String(format.joins), QLatin1String(format.opens));
    bool isMixed = true;
    if (!sounds.isEmpty()) {
        way += QStringLiteral(" filesrc location=sound ! wavparse ! audioconvert ! %1 ! queue ! all.audio_0").arg(QLatin1String(format.sounds));
        isMixed = sounds.mix(m_folder->filePath(QStringLiteral("sound")), length);
    }
    QProcess joiner;
    joiner.setWorkingDirectory(m_folder->path());
    if (isMixed)
        joiner.start(QStringLiteral("gst-launch-1.0"), way.split(QLatin1Char(' ')));
    constexpr int Patience = 600000;
    const QString joined = m_folder->filePath(QStringLiteral("joined"));
    if (joiner.waitForFinished(Patience) && joiner.exitCode() == 0 && QFileInfo(joined).size() > 0)
        return QFile::remove(m_folder->filePath(QStringLiteral("video"))) && QFile::rename(joined, m_folder->filePath(QStringLiteral("video")));
    const QString reason = QString::fromLocal8Bit(joiner.readAllStandardError()).section(QLatin1Char('\n'), 0, 0);
    return fail((sounds.isEmpty() ? tr("The video could not be made. %1") : tr("The sounds could not be added to the video. %1")).arg(reason));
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
    if ((!sounds.isEmpty() || !format().isWhole) && !join(sounds, length))
        return false;
    const HRESULT placed = zReplaceFile(m_path, made);
    if (FAILED(placed))
        m_problem = exportFailureText(m_path, placed);
    return SUCCEEDED(placed);
}
