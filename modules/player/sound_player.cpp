/*
 * Plays one sound at a time through a voice that is made for the first sound and reused until
 * stop() lets go of it. A sound doesn't begin within play(): a timer hands it to the voice from
 * the event loop and holds that voice only weakly, so stop() also cancels a sound still waiting.
 * Previews share a separate player, which lasts until shutDown().
 */
#include "modules/player/sound_player.h"

#include "modules/player/offline_player.h"
#include "vyn/animation/timing/sounds.h"

#include <QCoreApplication>
#include <QTimer>

#include <optional>

class SoundPlayer::Voice {
public:
    ~Voice()
    {
        // The connected lambda uses this voice, so it must be cut off before the members go.
        if (m_player)
            m_player->disconnect();
    }
    void play(const KEzuSoundEffect &sound)
    {
        // Off until the sound before has stopped, so that its end can't start it again.
        m_loops = false;
        if (!m_player) {
            m_player.emplace();
            QObject::connect(&*m_player, &OfflinePlayer::mediaStatusChanged, &*m_player, [this](QMediaPlayer::MediaStatus status) {
                if (status == QMediaPlayer::EndOfMedia && m_loops)
                    m_player->play();
            });
        }
        m_player->stop();
        m_loops = sound.loops;
        constexpr int Percent = 100;
        m_player->setVolume(sound.isMuted ? 0 : qRound(sound.volume * Percent));
        m_player->open(PlayedMedium(sound.data));
        // While resting, a sound opens paused, so that setResting(false) finds it unstopped and
        // plays it.
        m_rests ? m_player->pause() : m_player->play();
    }
    void setResting(bool rests)
    {
        m_rests = rests;
        if (m_player && m_player->state() != QMediaPlayer::StoppedState)
            rests ? m_player->pause() : m_player->play();
    }

private:
    std::optional<OfflinePlayer> m_player;
    bool m_loops = false, m_rests = false;
};

SoundPlayer::SoundPlayer() = default;

SoundPlayer::~SoundPlayer() = default;

void SoundPlayer::play(const KEzuSoundEffect &sound)
{
    if (sound.kind == KEzuSoundEffect::StopsPrevious)
        return stop();
    if (sound.kind != KEzuSoundEffect::Plays || !sound.data)
        return;
    if (!m_voice)
        m_voice = std::make_shared<Voice>();
    // The first sound wakes much of the system; the slide must not wait for it.
    constexpr int OneFrame = 20;
    QTimer::singleShot(OneFrame, qApp, [sound, voice = std::weak_ptr<Voice>(m_voice)] {
        if (const auto now = voice.lock())
            now->play(sound);
    });
}

void SoundPlayer::stop()
{
    m_voice.reset();
}

void SoundPlayer::setResting(bool rests)
{
    if (m_voice)
        m_voice->setResting(rests);
}

static std::unique_ptr<SoundPlayer> s_editor;

void SoundPlayer::preview(const KEzuSoundEffect &sound)
{
    if (!s_editor)
        s_editor = std::make_unique<SoundPlayer>();
    KEzuSoundEffect once = sound;
    // A looping preview would ring on until another preview or shutDown().
    once.loops = false;
    s_editor->play(once);
}

void SoundPlayer::shutDown()
{
    s_editor.reset();
}
