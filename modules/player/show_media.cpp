#include "modules/player/show_media.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "modules/player/medium_file.h"
#include "modules/player/offline_player.h"
#include "modules/player/video_frames.h"

#include <algorithm>

class ShowMedia::Player {
public:
    Player(ISlide *slide, drawing::AbstractShape *shape, const MediaUse &use, const QString &folder, const std::function<void()> &changed)
        : slide(slide)
        , shape(shape->id())
        , slidesLeft(use.slides)
        , m_cut(mediaCutOf(shape->media()))
        , m_volume(use.volume * 100)
        , m_loops(use.loops)
        , m_file(shape->media(), folder)
        , m_frames(changed)
    {
        if (shape->media()->mediaKind() == MediaVideo)
            m_player.setVideoOutput(&m_frames);
        m_player.setVolume(qRound(m_cut.fadeIn ? 0 : m_volume));
        m_player.open(m_file.path());
        QObject::connect(&m_player, &QMediaPlayer::mediaStatusChanged, &m_player, [this](QMediaPlayer::MediaStatus status) {
            if (status == QMediaPlayer::EndOfMedia)
                end();
        });
        if (!m_cut.isWhole()) {
            constexpr int Often = 40;
            m_player.setNotifyInterval(Often);
            QObject::connect(&m_player, &QMediaPlayer::positionChanged, &m_player, [this](qint64 position) { follow(position); });
        }
    }

    void run(const QString &command)
    {
        if (command == QLatin1String("stop")) {
            m_player.stop();
        } else if (command.startsWith(QLatin1String("playFrom"))) {
            const double seconds = command.section(QLatin1Char('('), 1).section(QLatin1Char(')'), 0, 0).toDouble();
            m_player.setPosition(qint64(m_cut.start + seconds * 1000));
            m_player.play();
        } else if (command == QLatin1String("pause") || m_player.state() == QMediaPlayer::PlayingState) {
            m_player.pause();
        } else {
            if (m_player.state() == QMediaPlayer::StoppedState && m_cut.start)
                m_player.setPosition(qint64(m_cut.start));
            m_player.play();
        }
    }

    MediumLook look() const
    {
        const bool isStopped = m_player.state() == QMediaPlayer::StoppedState;
        return isStopped ? MediumLook() : MediumLook { m_frames.image, true };
    }

    zbase::tv_stdptr<ISlide> slide;
    unsigned shape;
    int slidesLeft;

private:
    void end()
    {
        if (!m_loops)
            return m_player.stop();
        m_player.setPosition(qint64(m_cut.start));
        m_player.play();
    }
    /// Keeps to the part that is to be heard, and grows loud and fades in it.
    void follow(qint64 position)
    {
        const double last = double(m_player.duration()) - m_cut.end;
        if (m_player.state() != QMediaPlayer::PlayingState || last <= 0)
            return;
        if (m_cut.end && position >= last)
            return end();
        double part = 1;
        if (m_cut.fadeIn)
            part = qMin(part, (double(position) - m_cut.start) / m_cut.fadeIn);
        if (m_cut.fadeOut)
            part = qMin(part, (last - double(position)) / m_cut.fadeOut);
        m_player.setVolume(qRound(m_volume * qBound(0.0, part, 1.0)));
    }

    const MediaCut m_cut;
    const double m_volume; ///< percent
    const bool m_loops;
    MediumFile m_file;
    VideoFrames m_frames;
    OfflinePlayer m_player;
};

ShowMedia::ShowMedia(std::function<void()> changed)
    : m_changed(std::move(changed))
{
}

ShowMedia::~ShowMedia() = default;

void ShowMedia::run(ISlide *slide, drawing::AbstractShape *shape, const QString &command, const MediaUse &use, const QString &folder)
{
    if (!shape || !shape->media())
        return;
    const auto found = std::find_if(m_players.begin(), m_players.end(),
        [&](const auto &player) { return player->slide == slide && player->shape == shape->id(); });
    if (found != m_players.end())
        return (*found)->run(command);
    if (command == QLatin1String("stop") || command == QLatin1String("pause"))
        return;
    m_players.push_back(std::make_unique<Player>(slide, shape, use, folder, m_changed));
    m_players.back()->run(command);
}

void ShowMedia::leaveSlide()
{
    m_players.erase(
        std::remove_if(m_players.begin(), m_players.end(), [](const auto &player) { return --player->slidesLeft <= 0; }), m_players.end());
}

MediumLook ShowMedia::lookOf(ISlide *slide, unsigned shape) const
{
    for (const auto &player : m_players) {
        if (player->slide == slide && player->shape == shape)
            return player->look();
    }
    return {};
}
