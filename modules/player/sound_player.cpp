#include "modules/player/sound_player.h"

#include "core/base/temporary_files.h"
#include "modules/player/offline_player.h"
#include "vyn/animation/timing/sounds.h"

#include <QCoreApplication>
#include <QTimer>

#include <memory>

namespace {

class Voice {
public:
    Voice()
    {
        QObject::connect(&m_player, &QMediaPlayer::mediaStatusChanged, &m_player, [this](QMediaPlayer::MediaStatus status) {
            if (status == QMediaPlayer::EndOfMedia && m_loops)
                m_player.play();
        });
    }
    void play(const KEzuSoundEffect &sound)
    {
        stop();
        m_file = namelessCopy(sound.data->read());
        if (!m_file)
            return;
        m_loops = sound.loops;
        constexpr int Percent = 100;
        m_player.setVolume(sound.isMuted ? 0 : qRound(sound.volume * Percent));
        m_player.open(pathOfNameless(*m_file));
        m_player.play();
    }
    void stop()
    {
        m_loops = false;
        m_player.stop();
    }

private:
    std::unique_ptr<QFile> m_file;
    OfflinePlayer m_player;
    bool m_loops = false;
};

std::unique_ptr<Voice> s_voice;

}

void SoundPlayer::play(const KEzuSoundEffect &sound)
{
    if (sound.kind == KEzuSoundEffect::StopsPrevious)
        return stop();
    if (sound.kind != KEzuSoundEffect::Plays || !sound.data)
        return;
    // The first sound wakes much of the system; the slide must not wait for it.
    constexpr int OneFrame = 20;
    QTimer::singleShot(OneFrame, qApp, [sound] {
        if (!s_voice)
            s_voice = std::make_unique<Voice>();
        s_voice->play(sound);
    });
}

void SoundPlayer::stop()
{
    if (s_voice)
        s_voice->stop();
}

void SoundPlayer::shutDown()
{
    s_voice.reset();
}
