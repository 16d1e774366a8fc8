/*
 * Plays a medium by giving numbered orders to a MediaRoom and listening to its socket. order tells
 * at once what is expected, hear passes on what the room really says, and both end in know, which
 * stores the state and emits a signal for what changed. The number in m_known.orders shows which
 * reports and pictures are out of date. If the room ends or is silent for too long, giveUp closes
 * it and reports a medium that can't be played. pictureOfFilm uses a room of its own, without
 * signals, to get a single picture.
 */
#include "modules/player/offline_player.h"

#include "modules/player/media_room.h"
#include "modules/player/video_frames.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QSocketNotifier>

#include <algorithm>

#include <poll.h>

OfflinePlayer::OfflinePlayer()
{
    // Once something was heard, the fifth silent tick gives up, after about 2.5 seconds. From
    // TimeToStart it takes 65 ticks, about 32 seconds.
    constexpr int Often = 500, Patience = 4;
    m_watch.setInterval(Often);
    QObject::connect(&m_watch, &QTimer::timeout, this, [this] {
        if (++m_silence > Patience)
            giveUp();
    });
}

OfflinePlayer::~OfflinePlayer() { close(); }

void OfflinePlayer::close()
{
    m_watch.stop();
    if (m_listener) {
        // It lives on until the event loop deletes it, so it must not fire for a room that is
        // gone.
        m_listener->setEnabled(false);
        m_listener.release()->deleteLater(); // it may be telling this
    }
    m_room.reset();
}

bool OfflinePlayer::open(const PlayedMedium &medium)
{
    constexpr int TimeToStart = -60; // busy machines need many seconds for a program
    close();
    // This goes back to the defaults without a signal; later signals compare with it.
    m_known = {};
    m_stopped = 0;
    if (!medium.bytes())
        return false;
    m_room = std::make_unique<MediaRoom>();
    m_listener = std::make_unique<QSocketNotifier>(m_room->socket(), QSocketNotifier::Read);
    QObject::connect(m_listener.get(), &QSocketNotifier::activated, this, [this] { hear(); });
    m_room->open(medium.bytes());
    m_known.orders = m_room->order(m_frames ? RoomOrder::LoadFilm : RoomOrder::LoadSound);
    m_known.status = QMediaPlayer::LoadingMedia;
    // Each room is new and has to be told the volume that was set before.
    applyVolume();
    m_silence = TimeToStart;
    m_watch.start();
    return true;
}

void OfflinePlayer::order(RoomOrder::Kind kind, QMediaPlayer::State state, qint64 position)
{
    if (!m_room)
        return;
    // The new number goes with the expected state, so a late report about an earlier order can't
    // undo it.
    RoomReport expected = m_known;
    expected.orders = m_room->order(kind, position);
    expected.state = state;
    expected.position = position;
    know(expected);
}

void OfflinePlayer::play() { order(RoomOrder::Play, QMediaPlayer::PlayingState, position()); }

void OfflinePlayer::pause()
{
    silence();
    order(RoomOrder::Pause, QMediaPlayer::PausedState, position());
}

void OfflinePlayer::stop()
{
    if (mediaStatus() != QMediaPlayer::EndOfMedia) // else it rings out
        silence();
    order(RoomOrder::Stop, QMediaPlayer::StoppedState, 0);
    // Pictures with a lower number are still on their way from before the stop, and take drops
    // them.
    m_stopped = m_known.orders;
}

void OfflinePlayer::setPosition(qint64 position)
{
    const qint64 wanted = std::max<qint64>(0, position);
    if (state() == QMediaPlayer::StoppedState && wanted == m_known.position)
        return; // the engine would open the medium and begin, only to begin once more
    silence();
    // The state stays as it is: what plays goes on playing from the new position.
    order(RoomOrder::Seek, state(), wanted);
}

void OfflinePlayer::silence()
{
    if (m_room)
        m_room->silence();
}

void OfflinePlayer::setVolume(int volume)
{
    m_volume = volume;
    applyVolume();
}

void OfflinePlayer::setMuted(bool isMuted)
{
    m_isMuted = isMuted;
    applyVolume();
}

void OfflinePlayer::applyVolume()
{
    constexpr double Percent = 100;
    // 50 becomes 0.5, and more than 100 counts as 1. m_volume is kept while muted, so the sound
    // comes back as loud as it was.
    if (m_room)
        m_room->setVolume(m_isMuted ? 0 : std::clamp(m_volume / Percent, 0.0, 1.0));
}

void OfflinePlayer::hear()
{
    constexpr int AtOnce = 100; // others have their turn, too
    // A slot may delete this player or close its room, so both are checked before each word. own
    // comes first, since m_room can't be read once the player is gone.
    const QPointer<OfflinePlayer> own(this);
    for (int i = 0; i < AtOnce && own && m_room; ++i) {
        const std::optional<MediaRoom::Word> word = m_room->hear();
        if (!word)
            return;
        // Any word is a sign of life, not only a report.
        m_silence = 0;
        if (const auto *report = std::get_if<RoomReport>(&*word))
            take(*report);
        else if (const auto *picture = std::get_if<RoomPicture>(&*word))
            take(*picture);
        else if (std::holds_alternative<MediaRoom::Ended>(*word))
            giveUp();
    }
}

/// It may say anything.
void OfflinePlayer::take(RoomReport report)
{
    constexpr qint64 Longest = 1ll << 40;
    constexpr int RightAngle = 90;
    // The turn becomes a multiple of 90 within one full turn: 100 gives 90, and so does 450.
    report.turn = report.turn / RightAngle % 4 * RightAngle;
    report.status = std::clamp<qint32>(report.status, QMediaPlayer::UnknownMediaStatus, QMediaPlayer::InvalidMedia);
    report.position = std::clamp<qint64>(report.position, 0, Longest);
    report.duration = std::clamp<qint64>(report.duration, 0, Longest);
    // After a seek to 5000 with number 7, a report for number 6 at 1200 leaves the position at
    // 5000. Its duration and status are still taken.
    if (report.orders != m_known.orders) { // it doesn't know yet what it will do
        report.orders = m_known.orders;
        report.state = m_known.state;
        report.position = m_known.position;
    }
    know(report);
}

void OfflinePlayer::take(const RoomPicture &picture)
{
    const QImage image = m_room->image(picture);
    // Pictures from before a seek may still be shown; only a stop makes them too old.
    if (m_frames && !image.isNull() && picture.orders >= m_stopped)
        m_frames->show(image, { picture.pixelWidth, picture.pixelHeight });
}

void OfflinePlayer::know(const RoomReport &report)
{
    // m_known is replaced before any signal, so slots already read the new state. report has to be
    // the caller's own copy, as a slot that gives an order changes m_known in the meantime.
    const RoomReport before = std::exchange(m_known, report);
    const QPointer<OfflinePlayer> own(this);
    if (before.duration != report.duration)
        Q_EMIT durationChanged(report.duration);
    if (own && before.isSeekable != report.isSeekable)
        Q_EMIT seekableChanged(report.isSeekable);
    if (own && before.status != report.status)
        Q_EMIT mediaStatusChanged(QMediaPlayer::MediaStatus(report.status));
    if (own && before.state != report.state)
        Q_EMIT stateChanged(QMediaPlayer::State(report.state));
    if (own && before.position != report.position)
        Q_EMIT positionChanged(report.position);
}

void OfflinePlayer::giveUp()
{
    // The room is closed first, so a slot that hears of the failure may open another medium
    // without this closing it again.
    close();
    RoomReport end = m_known;
    end.state = QMediaPlayer::StoppedState;
    end.status = QMediaPlayer::InvalidMedia;
    end.error = QMediaPlayer::ResourceError;
    know(end);
}

QImage pictureOfFilm(const PlayedMedium &medium, qint64 time)
{
    if (!medium.bytes())
        return {};
    constexpr int Patience = 20000;
    MediaRoom room;
    room.open(medium.bytes());
    const quint32 last = room.order(RoomOrder::FirstPicture, time);
    // It ends with a picture, with a report that the order was reached without one, with the end
    // of the room, or after 20 seconds.
    for (const QDeadlineTimer patience(Patience); !patience.hasExpired();) {
        // poll sleeps until the room speaks or the rest of the time is over, so the loop doesn't
        // spin.
        pollfd wait { room.socket(), POLLIN, 0 };
        ::poll(&wait, 1, int(patience.remainingTime()));
        const std::optional<MediaRoom::Word> word = room.hear();
        // The copy has its own pixels, as the room is destroyed on return.
        if (const auto *picture = word ? std::get_if<RoomPicture>(&*word) : nullptr)
            return room.image(*picture).copy();
        const auto *report = word ? std::get_if<RoomReport>(&*word) : nullptr;
        if ((report && report->orders == last) || (word && std::holds_alternative<MediaRoom::Ended>(*word)))
            break;
    }
    return {};
}
