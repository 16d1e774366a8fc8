/*
 * Reads a film as a row of raw pictures from a decoder that runs as a child process. The
 * constructor starts it and discards pictures up to the wanted time; next() then takes exactly one
 * picture from the pipe. The end shows only when a read fails.
 */
#include "vyn/show/video/film_source.h"

#include "core/base/file_units.h"
#include "core/base/playable_medium.h"
#include "vyn/show/video/media_tools.h"

FilmSource::FilmSource(const QString &file, const QSize &size, int picturesPerSecond, double from)
    : m_size(size)
    , m_isOver(!isPlayableFile(file))
{
    if (m_isOver)
        return;
    m_decoder.setSource(file);
    m_pictures.connectTo(&m_decoder);
    // The fixed format makes each picture width * height * 4 bytes, just what next() reads. -q
    // keeps messages out of the pictures, which share standard output.
    m_decoder.start(QStringLiteral("gst-launch-1.0"),
        { QStringLiteral("-q"), QStringLiteral("filesrc"), QStringLiteral("location=") + QLatin1String(ClosedProcess::Source), QStringLiteral("!"), QStringLiteral("decodebin"),
            QStringLiteral("!"), QStringLiteral("videoconvert"), QStringLiteral("!"), QStringLiteral("videoflip"), QStringLiteral("video-direction=auto"),
            QStringLiteral("!"), QStringLiteral("videoscale"), QStringLiteral("add-borders=false"), QStringLiteral("!"), QStringLiteral("videorate"), QStringLiteral("!"),
            QStringLiteral("video/x-raw,format=BGRx,pixel-aspect-ratio=1/1,width=%1,height=%2,framerate=%3/1")
                .arg(size.width())
                .arg(size.height())
                .arg(picturesPerSecond),
            QStringLiteral("!"), QStringLiteral("fdsink"), QStringLiteral("fd=1") });
    m_decoder.waitForStarted();
    m_pictures.letGo();
    // From 2000 milliseconds at 25 pictures a second, 50 are skipped.
    for (int skipped = int(from / MsPerSecond * picturesPerSecond); skipped > 0 && !m_isOver; --skipped)
        next();
}

FilmSource::~FilmSource()
{
    m_decoder.kill();
    m_decoder.waitForFinished();
}

QImage FilmSource::next()
{
    if (m_isOver)
        return m_picture;
    QImage picture(m_size, QImage::Format_RGB32); // its rows have no gaps
    m_isOver = !m_pictures.read(reinterpret_cast<char *>(picture.bits()), picture.sizeInBytes());
    // A picture that broke off is dropped, and the last whole one stays.
    if (!m_isOver)
        m_picture = picture;
    return m_picture;
}
