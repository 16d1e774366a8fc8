// A picture that stands for a video on its slide, and how long a medium is.
#include "vyn/automation/shapes/media/new_medium.h"
#include "core/base/module_loader.h"

#include "modules/player/offline_player.h"

#include <QAbstractVideoSurface>
#include <QEventLoop>
#include <QImage>
#include <QTimer>

namespace {

/// Milliseconds until a film that plays shows something. Others are mere sounds.
constexpr int LongestNight = 3000;

/// Waits for the first picture that is not black: many videos begin in the dark.
class FirstPicture final : public QAbstractVideoSurface {
public:
    FirstPicture(QEventLoop *loop, QTimer *patience)
        : m_loop(loop)
        , m_patience(patience)
    {
    }
    QList<QVideoFrame::PixelFormat> supportedPixelFormats(QAbstractVideoBuffer::HandleType type) const override
    {
        return type == QAbstractVideoBuffer::NoHandle ? QList { QVideoFrame::Format_RGB32, QVideoFrame::Format_ARGB32 }
                                                      : QList<QVideoFrame::PixelFormat>();
    }
    bool present(const QVideoFrame &frame) override
    {
        QVideoFrame copy(frame);
        if (m_isFound || !copy.map(QAbstractVideoBuffer::ReadOnly))
            return m_isFound;
        if (image.isNull())
            m_patience->start(LongestNight);
        const QImage shared(
            copy.bits(), copy.width(), copy.height(), copy.bytesPerLine(), QVideoFrame::imageFormatFromPixelFormat(copy.pixelFormat()));
        image = shared.copy();
        copy.unmap();
        constexpr int Dark = 24;
        const QImage small = image.scaled(8, 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        for (int i = 0; i < 64 && !m_isFound; ++i)
            m_isFound = qGray(small.pixel(i % 8, i / 8)) > Dark;
        if (m_isFound)
            m_loop->quit();
        return true;
    }
    QImage image;

private:
    QEventLoop *m_loop;
    QTimer *m_patience;
    bool m_isFound = false;
};

}

MODULE_ENTRY HRESULT _pl_MediumFace(const QString *path, QImage *face, qint64 *length)
{
    // The first film after the start, and a busy machine, need more than a moment.
    constexpr int Patience = 10000;
    QEventLoop loop;
    QTimer patience;
    patience.setSingleShot(true);
    QObject::connect(&patience, &QTimer::timeout, &loop, &QEventLoop::quit);
    FirstPicture picture(&loop, &patience);
    OfflinePlayer player;
    player.setMuted(true);
    if (face) // a sound has none: its length is enough
        player.setVideoOutput(&picture);
    else
        QObject::connect(&player, &QMediaPlayer::durationChanged, &loop, [&loop](qint64 found) {
            if (found > 0)
                loop.quit();
        });
    QObject::connect(&player, QOverload<QMediaPlayer::Error>::of(&QMediaPlayer::error), &loop, &QEventLoop::quit);
    QObject::connect(&player, &QMediaPlayer::mediaStatusChanged, &loop, [&loop, &patience](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::BufferedMedia)
            patience.start(LongestNight);
        if (status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia)
            loop.quit();
    });
    if (!player.open(*path))
        return E_FAIL;
    patience.start(Patience);
    player.play();
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    if (player.duration() <= 0 && (!face || !picture.image.isNull())) { // told a little later, also without a loudspeaker
        constexpr int Moment = 300;
        QObject::connect(&player, &QMediaPlayer::durationChanged, &loop, &QEventLoop::quit);
        QTimer::singleShot(Moment, &loop, &QEventLoop::quit);
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    }
    *length = player.duration();
    player.stop();
    if (face)
        *face = picture.image;
    return face && face->isNull() ? E_FAIL : S_OK;
}
