/*
 * Plays one medium within its cut and hides the player's troubles from whoever controls it.
 * Callers count time from the start of the cut, while the player and the inner fields count from
 * the start of the medium. A large medium is opened when it is first played, paused or sought.
 * From then on the player's signals drive everything: they carry out waiting jumps, set the volume
 * for fades, end or loop the playing, and replace a player that fails or stands still.
 */
#include "modules/player/media_graph.h"

KMediaGraph::~KMediaGraph()
{
    // The connected functions use this object, so nothing may reach them while its members are
    // being destroyed. Without init there is no player.
    if (m_player)
        m_player->disconnect();
}

void KMediaGraph::init(const MediaRequest &request)
{
    m_settings = request.settings;
    m_changed = request.changed;
    m_medium = request.medium;
    m_folder = request.folder;
    m_mayPlay = request.mayPlay;
    // The frames must exist before makePlayer, which hands their address to the player, and the
    // player before SetSettings.
    m_frames.emplace([this] { tell(); });
    makePlayer();
    SetSettings(m_settings);
    // Whoever only moves the mouse over a long film waits for nothing.
    constexpr int64_t Large = 8 * 1024 * 1024;
    const auto data = m_medium->data();
    if (!data || data->size() < Large)
        open();
}

void KMediaGraph::makePlayer()
{
    m_player = std::make_unique<OfflinePlayer>();
    if (m_medium->mediaKind() == MediaVideo)
        m_player->setVideoOutput(&*m_frames);
    // The player is also the context of each connection, so the connections end with it and a new
    // player needs its own.
    QObject::connect(m_player.get(), &OfflinePlayer::mediaStatusChanged, m_player.get(), [this](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::InvalidMedia && !tryAgain())
            m_error = NoDecoder;
        if (status == QMediaPlayer::EndOfMedia)
            end();
        else
            tell();
    });
    QObject::connect(m_player.get(), &OfflinePlayer::positionChanged, m_player.get(), [this] { follow(); });
    QObject::connect(m_player.get(), &OfflinePlayer::seekableChanged, m_player.get(), [this] { goToSought(); });
    QObject::connect(m_player.get(), &OfflinePlayer::durationChanged, m_player.get(), [this] { tell(); });
    QObject::connect(m_player.get(), &OfflinePlayer::stateChanged, m_player.get(), [this] {
        // Time spent paused must not count as standing still, or wakeUp would replace the player
        // soon after it resumes.
        if (m_sinceMove.isValid())
            m_sinceMove.start();
        tell();
    });
}

void KMediaGraph::open()
{
    if (m_played)
        return;
    // Set even when playing isn't allowed, so a second call does nothing.
    m_played = m_mayPlay ? PlayedMedium(m_medium.get(), m_folder) : PlayedMedium();
    if (!m_player->open(*m_played))
        m_error = NotMade;
}

void KMediaGraph::tell()
{
    if (m_changed)
        m_changed();
}

HRESULT KMediaGraph::Run()
{
    SetPosition(0);
    return Resume();
}

HRESULT KMediaGraph::Pause()
{
    open();
    m_player->pause();
    return S_OK;
}

HRESULT KMediaGraph::Resume()
{
    open();
    if (m_error == NotMade)
        return E_FAIL;
    // A stopped player may stand before the cut and is moved to its start; a paused one goes on
    // from where it is.
    const bool isAtBegin = m_isAtEnd || m_player->state() == QMediaPlayer::StoppedState;
    if (isAtBegin && m_player->position() < m_settings.cut.start)
        m_player->setPosition(qint64(m_settings.cut.start));
    m_isAtEnd = false;
    m_player->play();
    return S_OK;
}

HRESULT KMediaGraph::Stop()
{
    m_isAtEnd = false;
    // A jump that still waits is dropped, or it would be carried out after the stop.
    m_sought = -1;
    m_player->stop();
    m_frames->clear();
    tell();
    return S_OK;
}

HRESULT KMediaGraph::SetPosition(qint64 time)
{
    open();
    m_isAtEnd = false;
    // With a cut that starts at 2000, a time of 500 becomes 2500, and a negative one 2000.
    m_sought = qint64(m_settings.cut.start) + qMax<qint64>(0, time);
    goToSought();
    return S_OK;
}

/// While a film is being opened, the player forgets where it should go.
void KMediaGraph::goToSought()
{
    if (m_sought >= 0 && (m_player->isSeekable() || m_player->state() == QMediaPlayer::StoppedState))
        m_player->setPosition(std::exchange(m_sought, -1));
}

qint64 KMediaGraph::GetPosition()
{
    // While a jump waits, its target counts as the position, so that callers don't see the old
    // place.
    return qMax<qint64>(0, (m_sought >= 0 ? m_sought : m_player->position()) - qint64(m_settings.cut.start));
}

qint64 KMediaGraph::GetDuration()
{
    const MediaCut &cut = m_settings.cut;
    ZVALUE known = 0;
    if (!m_played)
        m_medium->GetProperty(MediaLength, &known);
    // The end of the cut is a length, not a time: 10000 with 2000 and 1000 cut off leaves 7000.
    // Until the medium is open, the stored length serves.
    return qMax<qint64>(0, (m_played ? m_player->duration() : qint64(known)) - qint64(cut.start) - qint64(cut.end));
}

IKMediaGraph::State KMediaGraph::GetState()
{
    if (m_error != NoError)
        return Empty;
    switch (m_player->state()) {
    case QMediaPlayer::PlayingState: return Playing;
    case QMediaPlayer::PausedState: return Paused;
    default: return Stopped;
    }
}

HRESULT KMediaGraph::SetSettings(const MediaSettings &settings)
{
    m_settings = settings;
    m_player->setMuted(settings.isMuted);
    // With a fade, a stopped player starts silent, since follow sets the volume only once
    // positions arrive.
    const bool growsLoud = settings.cut.fadeIn && m_player->state() == QMediaPlayer::StoppedState;
    m_player->setVolume(growsLoud ? 0 : settings.volume);
    return S_OK;
}

QImage KMediaGraph::GetPicture()
{
    // One more may arrive after it was stopped.
    const bool isStopped = m_player->state() == QMediaPlayer::StoppedState;
    return isStopped && !m_isAtEnd ? QImage() : m_frames->picture(m_player->turn());
}

void KMediaGraph::end()
{
    if (m_settings.loops) {
        m_player->setPosition(qint64(m_settings.cut.start));
        m_player->play();
        return;
    }
    // Must be set before the player stops: the change of state calls tell, and whoever then asks
    // for the picture should get the last one.
    m_isAtEnd = !m_settings.rewinds;
    m_player->stop();
    tell();
}

void KMediaGraph::startAnew(qint64 position)
{
    // The old player may be in the middle of a signal, so it is cut off and taken from the frames
    // first, and deleted later.
    m_player->disconnect();
    m_player->setVideoOutput(nullptr);
    m_player.release()->deleteLater(); // it is telling this
    m_sinceMove.invalidate();
    m_lastPosition = -1;
    m_hasMoved = false;
    makePlayer();
    SetSettings(m_settings);
    m_player->open(*m_played);
    m_sought = position > 0 ? position : -1;
    m_player->play();
}

/// What has played can be read: whatever stopped it is hardly there the next time. A loop may have to last for hours.
bool KMediaGraph::tryAgain()
{
    // A new player starts with m_hasMoved unset, so one that fails before it has moved isn't
    // replaced again. This prevents endless attempts.
    if (!m_hasMoved)
        return false;
    startAnew(m_settings.loops ? qint64(m_settings.cut.start) : m_lastPosition);
    return true;
}

/// Decoders stand still for good now and then when they seek or begin again, and only a new one goes on.
bool KMediaGraph::wakeUp()
{
    constexpr int Patience = 1500;
    const qint64 position = m_player->position(), last = std::exchange(m_lastPosition, position);
    if (last != position && last >= 0) { // whatever is being opened takes the time it needs
        m_sinceMove.start();
        m_hasMoved = true;
    }
    if (last != position || m_player->state() != QMediaPlayer::PlayingState || !m_sinceMove.isValid() || m_sinceMove.elapsed() < Patience)
        return false;
    constexpr int Unheard = 1000; // most happens right after a jump, and another one may end the same way
    const auto start = qint64(m_settings.cut.start);
    // With a start of 2000, a halt at 2600 begins again at 2000, while one at 3500 goes on from
    // there.
    startAnew(position > start + Unheard ? position : start);
    return true;
}

void KMediaGraph::follow()
{
    if (wakeUp())
        return;
    const MediaCut &cut = m_settings.cut;
    const double position = double(m_player->position()), last = double(m_player->duration()) - cut.end;
    if (m_player->state() == QMediaPlayer::PlayingState && last > 0) {
        // Without a cut at the end, the player's own EndOfMedia ends the playing.
        if (cut.end && position >= last)
            return end();
        // The smaller part wins where both fades overlap. Fading in over 2000 from a start of
        // 1000, position 1500 gives 0.25, so a volume of 80 becomes 20.
        double part = 1;
        if (cut.fadeIn)
            part = qMin(part, (position - cut.start) / cut.fadeIn);
        if (cut.fadeOut)
            part = qMin(part, (last - position) / cut.fadeOut);
        m_player->setVolume(qRound(m_settings.volume * qBound(0.0, part, 1.0)));
    }
    tell();
}
