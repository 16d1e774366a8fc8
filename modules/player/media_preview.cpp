/*
 * Plays one medium and shows its picture in a child widget. Creating a preview opens the medium
 * and, for a video, plays it muted until the first frame comes, so that there is a picture before
 * anybody presses play. Frames go from the player to VideoFrames, whose callback hands the image
 * to the screen, while changes of position, length and state reach the owner through the one
 * callback, changed.
 */
#include "vyn/automation/shapes/media/media_preview.h"

#include "modules/player/medium_file.h"
#include "modules/player/offline_player.h"
#include "modules/player/video_frames.h"

#include <QPainter>
#include <QPointer>
#include <QTimer>
#include <QWidget>

namespace {

// Keeps the proportions of the picture and leaves the rest black: 1920x1080 in a widget of 800x600
// becomes 800x450, with 75 black rows above and below.
class Screen final : public QWidget {
public:
    explicit Screen(QWidget *parent)
        : QWidget(parent)
    {
        // paintEvent() covers the whole area itself, so Qt needn't clear it before.
        setAttribute(Qt::WA_OpaquePaintEvent);
    }
    QImage picture;

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Qt::black);
        if (picture.isNull())
            return;
        QRect area(QPoint(), picture.size().scaled(size(), Qt::KeepAspectRatio));
        area.moveCenter(rect().center());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(area, picture);
    }
};

class Preview final : public IMediaPreview {
public:
    Preview(IKExObjAtom *medium, const QString &folder, QWidget *parent)
        : m_file(medium, folder)
        , m_screen(new Screen(parent))
        , m_frames([this] {
            // The parent owns the screen and may delete it before the preview goes; the QPointer
            // is null then.
            if (m_screen) {
                m_screen->picture = m_frames.image;
                m_screen->update();
            }
            // Pauses from the event loop rather than within the frame's own callback. With
            // m_player as context, the call is dropped if the player goes first.
            if (m_isOpening)
                QTimer::singleShot(0, &m_player, [this] { endOpening(); });
        })
    {
        constexpr int Often = 40;
        m_player.setNotifyInterval(Often);
        if (medium->mediaKind() == MediaVideo)
            m_player.setVideoOutput(&m_frames);
        m_player.open(m_file.path());
        const auto tell = [this] {
            if (changed)
                changed();
        };
        QObject::connect(&m_player, &QMediaPlayer::positionChanged, &m_player, tell);
        QObject::connect(&m_player, &QMediaPlayer::durationChanged, &m_player, tell);
        QObject::connect(&m_player, &QMediaPlayer::stateChanged, &m_player, tell);
        // Only what plays has a picture, so it plays a moment without a sound.
        m_isOpening = medium->mediaKind() == MediaVideo;
        m_player.setMuted(m_isOpening);
        if (m_isOpening)
            m_player.play();
        else
            m_player.pause();
    }
    // Destroying the player may still change its state, and that must not call changed on a
    // preview that is half gone.
    ~Preview() override { m_player.disconnect(); }
    QWidget *screen() override { return m_screen; }
    void play() override
    {
        // Cleared first, so that an endOpening() still in the queue doesn't pause what was just
        // asked for.
        m_isOpening = false;
        m_player.setMuted(false);
        m_player.play();
    }
    void pause() override { m_player.pause(); }
    bool isPlaying() const override { return !m_isOpening && m_player.state() == QMediaPlayer::PlayingState; }
    void seek(qint64 position) override { m_player.setPosition(position); }
    qint64 position() const override { return m_player.position(); }
    qint64 length() const override { return m_player.duration(); }

private:
    void endOpening()
    {
        // Several frames may have queued this before it first ran; only the first call that finds
        // the flag set pauses.
        if (!std::exchange(m_isOpening, false))
            return;
        m_player.pause();
        m_player.setMuted(false);
    }

    bool m_isOpening = false;
    MediumFile m_file;
    QPointer<Screen> m_screen;
    VideoFrames m_frames;
    OfflinePlayer m_player;
};

}

extern "C" __attribute__((visibility("default"))) IMediaPreview *_pl_MediaPreview(IKExObjAtom *medium, const QString *folder, QWidget *parent)
{
    return new Preview(medium, *folder, parent);
}
