#include "modules/player/sound_player.h"

#include "vyn/animation/timing/sounds.h"

#include <QCoreApplication>
#include <QMediaPlayer>
#include <QTemporaryFile>

#include <memory>

namespace {

/// Lives in the thread.
class Voice : public QObject {
public:
    void play(const QByteArray &bytes, const QString &suffix, bool loops)
    {
        if (!m_player) {
            m_player = new QMediaPlayer(this);
            // A sound that loops begins again until the next one.
            connect(m_player, &QMediaPlayer::stateChanged, this, [this](QMediaPlayer::State state) {
                if (state == QMediaPlayer::StoppedState && m_loops && m_player->error() == QMediaPlayer::NoError
                    && m_player->mediaStatus() == QMediaPlayer::EndOfMedia)
                    m_player->play();
            });
        }
        stop();
        m_file = std::make_unique<QTemporaryFile>(QStringLiteral("/tmp/vyn-sound-XXXXXX.") + suffix);
        if (!m_file->open() || m_file->write(bytes) != bytes.size())
            return;
        m_file->close();
        m_loops = loops;
        m_player->setMedia(QUrl::fromLocalFile(m_file->fileName()));
        m_player->play();
    }
    void stop()
    {
        m_loops = false;
        if (m_player)
            m_player->stop();
    }

private:
    QMediaPlayer *m_player = nullptr;
    std::unique_ptr<QTemporaryFile> m_file;
    bool m_loops = false;
};

struct Stage {
    QThread thread;
    Voice *voice = new Voice;
    Stage()
    {
        voice->moveToThread(&thread);
        QObject::connect(&thread, &QThread::finished, voice, &QObject::deleteLater);
        thread.start();
    }
    ~Stage()
    {
        thread.quit();
        // A sound system that hangs must not keep the program.
        constexpr unsigned long Patience = 2000;
        if (!thread.wait(Patience))
            thread.terminate();
    }
};

std::unique_ptr<Stage> &stage()
{
    static std::unique_ptr<Stage> stage;
    return stage;
}

}

void SoundPlayer::play(const SlideSound &sound)
{
    if (sound.kind == SlideSound::StopsPrevious)
        return stop();
    const QByteArray bytes = sound.kind == SlideSound::Plays && sound.data ? sound.data->read() : QByteArray();
    if (bytes.isEmpty())
        return;
    if (!stage())
        stage() = std::make_unique<Stage>();
    Voice *voice = stage()->voice;
    const QString suffix = sound.name.section(QLatin1Char('.'), -1).left(4);
    QMetaObject::invokeMethod(voice, [=] { voice->play(bytes, suffix, sound.loops); });
}

void SoundPlayer::stop()
{
    if (!stage())
        return;
    Voice *voice = stage()->voice;
    QMetaObject::invokeMethod(voice, [voice] { voice->stop(); });
}

void SoundPlayer::shutDown()
{
    stage().reset();
}
