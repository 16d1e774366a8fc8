#include "vyn/show/video/film_source.h"

#include "vyn/automation/shapes/media/playable_medium.h"
#include "vyn/show/video/media_tools.h"

FilmSource::FilmSource(const QString &file, const QSize &size, int picturesPerSecond, double from)
    : m_size(size)
    , m_isOver(!isPlayableFile(file))
{
    if (m_isOver)
        return;
    keepOffline(&m_decoder);
    m_decoder.start(QStringLiteral("gst-launch-1.0"),
        { QStringLiteral("-q"), QStringLiteral("filesrc"), QStringLiteral("location=") + file, QStringLiteral("!"), QStringLiteral("decodebin"),
            QStringLiteral("!"), QStringLiteral("videoconvert"), QStringLiteral("!"), QStringLiteral("videoscale"), QStringLiteral("!"),
            QStringLiteral("videorate"), QStringLiteral("!"),
            QStringLiteral("video/x-raw,format=BGRx,pixel-aspect-ratio=1/1,width=%1,height=%2,framerate=%3/1")
                .arg(size.width())
                .arg(size.height())
                .arg(picturesPerSecond),
            QStringLiteral("!"), QStringLiteral("fdsink"), QStringLiteral("fd=1") });
    constexpr double Second = 1000;
    for (int skipped = int(from / Second * picturesPerSecond); skipped > 0 && !m_isOver; --skipped)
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
    const qint64 bytes = qint64(m_size.width()) * m_size.height() * 4;
    constexpr int Patience = 20000;
    while (m_decoder.bytesAvailable() < bytes && m_decoder.waitForReadyRead(Patience)) { }
    if (m_decoder.bytesAvailable() < bytes) {
        m_isOver = true;
        return m_picture;
    }
    QImage picture(m_size, QImage::Format_RGB32); // its rows have no gaps
    m_decoder.read(reinterpret_cast<char *>(picture.bits()), bytes);
    m_picture = picture;
    return m_picture;
}
