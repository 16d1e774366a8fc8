// A picture that stands for a video on its slide, and how long a medium is.
#include "core/base/module_loader.h"
#include "core/runtime/texts.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/io/filters/long_work.h"

#include "modules/player/offline_player.h"

#include <QAbstractVideoSurface>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QImage>

namespace {

/// Milliseconds until a film that plays shows something. Others are mere sounds.
constexpr int LongestNight = 3000;

/// Waits for the first picture that is not black: many videos begin in the dark.
class FirstPicture final : public QAbstractVideoSurface {
public:
    explicit FirstPicture(QDeadlineTimer *patience)
        : m_patience(patience)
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
            m_patience->setRemainingTime(LongestNight);
        const QImage shared(
            copy.bits(), copy.width(), copy.height(), copy.bytesPerLine(), QVideoFrame::imageFormatFromPixelFormat(copy.pixelFormat()));
        image = shared.copy();
        copy.unmap();
        constexpr int Dark = 24;
        const QImage small = image.scaled(8, 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        for (int i = 0; i < 64 && !m_isFound; ++i)
            m_isFound = qGray(small.pixel(i % 8, i / 8)) > Dark;
        return true;
    }
    bool isFound() const { return m_isFound; }
    QImage image;

private:
    QDeadlineTimer *m_patience;
    bool m_isFound = false;
};

}

MODULE_ENTRY HRESULT _pl_MediumFace(const QString *path, QImage *face, qint64 *length)
{
    // The first film after the start, and a busy machine, need more than a moment.
    constexpr int Patience = 10000;
    QDeadlineTimer patience(Patience);
    FirstPicture picture(&patience);
    OfflinePlayer player;
    player.setMuted(true);
    if (face) // a sound has none: its length is enough
        player.setVideoOutput(&picture);
    QObject::connect(&player, &QMediaPlayer::mediaStatusChanged, &player, [&patience](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::BufferedMedia)
            patience.setRemainingTime(LongestNight);
    });
    if (!player.open(*path))
        return E_FAIL;
    player.play();
    const auto isAtEnd = [&] {
        const QMediaPlayer::MediaStatus status = player.mediaStatus();
        return player.error() != QMediaPlayer::NoError || status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia;
    };
    const QString title = NamedText("Looking at “%1”").text().arg(QFileInfo(*path).fileName());
    waitFor(title, [&] { return patience.hasExpired() || isAtEnd() || (face ? picture.isFound() : player.duration() > 0); });
    if (player.duration() <= 0 && (!face || !picture.image.isNull())) { // told a little later, also without a loudspeaker
        constexpr int Moment = 300;
        patience.setRemainingTime(Moment);
        waitFor(title, [&] { return patience.hasExpired() || player.duration() > 0; });
    }
    *length = player.duration();
    player.stop();
    if (face)
        *face = picture.image;
    return face && face->isNull() ? E_FAIL : S_OK;
}
