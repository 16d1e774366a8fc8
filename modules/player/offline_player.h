#pragma once
#include "modules/player/played_medium.h"
#include "modules/player/room_messages.h"

#include <QImage>
#include <QMediaPlayer>
#include <QTimer>

class MediaRoom;
class QSocketNotifier;
class VideoFrames;

/// Plays a sound or film, which is decoded in a process of its own: whatever it does there, it shows here as one that can't be played. States and times
/// are those of QMediaPlayer, whose face this has.
class OfflinePlayer : public QObject {
    Q_OBJECT
public:
    OfflinePlayer();
    ~OfflinePlayer() override;
    /// Null: nobody looks. Before a medium is opened.
    void setVideoOutput(VideoFrames *frames) { m_frames = frames; }
    /// False if nothing plays.
    bool open(const PlayedMedium &medium);

    void play();
    void pause();
    void stop();
    void setPosition(qint64 position);
    /// Percent.
    void setVolume(int volume);
    void setMuted(bool isMuted);

    QMediaPlayer::State state() const { return QMediaPlayer::State(m_known.state); }
    QMediaPlayer::MediaStatus mediaStatus() const { return QMediaPlayer::MediaStatus(m_known.status); }
    bool hasFailed() const { return m_known.error != QMediaPlayer::NoError; }
    qint64 position() const { return m_known.position; }
    qint64 duration() const { return m_known.duration; }
    bool isSeekable() const { return m_known.isSeekable; }
    int turn() const { return m_known.turn; }

Q_SIGNALS:
    void stateChanged(QMediaPlayer::State state);
    void mediaStatusChanged(QMediaPlayer::MediaStatus status);
    void positionChanged(qint64 position);
    void durationChanged(qint64 duration);
    void seekableChanged(bool isSeekable);

private:
    void hear();
    void take(RoomReport report);
    void take(const RoomPicture &picture);
    /// Tells of all that is new.
    void know(const RoomReport &report);
    /// Its users see at once what will come of it.
    void order(RoomOrder::Kind kind, QMediaPlayer::State state, qint64 position);
    void silence();
    void applyVolume();
    void giveUp();
    void close();

    std::unique_ptr<MediaRoom> m_room; ///< null while nothing can be played
    std::unique_ptr<QSocketNotifier> m_listener;
    QTimer m_watch;
    int m_silence = 0; ///< how often the watch came since it heard something
    VideoFrames *m_frames = nullptr;
    int m_volume = 100;
    bool m_isMuted = false;
    RoomReport m_known;
    quint32 m_stopped = 0; ///< the last order that stopped it: pictures from before are old
};

/// What a film shows after so many milliseconds, null when nobody can tell. No events run meanwhile.
QImage pictureOfFilm(const PlayedMedium &medium, qint64 time);
