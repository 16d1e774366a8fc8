/*
 * Keeps a Player with its own media graph for a pair of slide and medium number, and turns
 * commands into calls on that graph. graphOf() finds or creates the player for run() and open().
 * leaveSlide() later keeps it, moves it to m_fading or destroys it, which stops its graph.
 * Commands and lookups work on m_players alone; m_fading holds sounds that only have to end, but
 * they still count in makeRoom() and follow setResting().
 */
#include "modules/player/show_media.h"

#include "core/base/file_units.h"
#include "core/drawing/shape.h"
#include "modules/player/media_graph.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/show/player/slide_actions.h"
#include "vyn/show/video/filmed_media.h"

#include <algorithm>

static constexpr size_t MostPlayers = 30;

class ShowMedia::Player {
public:
    Player(ISlideBase *slide, unsigned medium, drawing::AbstractShape *shape, const MediaUse &use, const QString &folder, const std::function<void()> &changed,
        FilmedMedia *film)
        : slide(slide)
        , medium(medium)
        , slides(use.slides)
        , isSound(shape->media()->mediaKind() != MediaVideo)
        , isMusic(use.slides > 1 && isSound)
        , m_bookmarks(mediaBookmarks(shape->media()))
    {
        constexpr int Percent = 100;
        // Volume goes from a fraction to percent, so 0.35 becomes 35. The callback checks m_here
        // because the graph can outlive this player and must not call changed then.
        const MediaRequest request { shape->media(), folder,
            { qRound(use.volume * Percent), use.isMuted, use.loops, use.rewinds, mediaCutOf(shape->media()) },
            [changed, here = std::weak_ptr<int>(m_here)] {
                if (!here.expired())
                    changed();
            },
            links::mayPlay(shape, folder) };
        if (film) {
            film->createGraph(shape, request, graph.put());
            return;
        }
        auto *live = zbase::KComObject<KMediaGraph>::create();
        graph.attach(live);
        live->init(request);
    }

    /// A bar may know the graph yet.
    ~Player() { graph->Stop(); }

    void run(const QString &command)
    {
        if (command == QLatin1String("stop")) {
            graph->Stop();
        } else if (command.startsWith(QLatin1String("playFrom"))) {
            graph->SetPosition(qint64(command.section(QLatin1Char('('), 1).section(QLatin1Char(')'), 0, 0).toDouble() * MsPerSecond));
            graph->Resume();
        } else if (command == QLatin1String("pause") || graph->GetState() == IKMediaGraph::Playing) {
            // Any command not named above toggles: it pauses a playing graph and resumes any
            // other.
            graph->Pause();
        } else {
            graph->Resume();
        }
    }

    // m_goesOn is set only when this method itself paused a playing graph, so a medium paused by
    // hand stays paused when the rest is over.
    void setResting(Resting resting)
    {
        const bool rests = resting == Everything || (resting == OfSlides && !isMusic);
        if (rests && graph->GetState() == IKMediaGraph::Playing) {
            m_goesOn = true;
            graph->Pause();
        } else if (!rests && std::exchange(m_goesOn, false)) {
            graph->Resume();
        }
    }

    /// Its slides have been left. False when it has nothing more to play.
    bool fadeOut()
    {
        MediaSettings settings = graph->GetSettings();
        if (!isSound || settings.cut.fadeOut <= 0 || graph->GetState() != IKMediaGraph::Playing || graph->GetDuration() <= 0)
            return false;
        // What would still play before the fade begins. With a length of 10000 ms, position 4000
        // and a fade of 2000, rest is 4000; cutting that off the end leaves just the 2000 ms of
        // the fade.
        const float rest = float(graph->GetDuration() - graph->GetPosition()) - settings.cut.fadeOut;
        // Inside the fade already, rest is negative and the cut stays as it is, but a loop must
        // still be ended or the sound would start over.
        if (rest > 0 || settings.loops) {
            settings.cut.end += std::max(0.f, rest);
            settings.loops = false;
            graph->SetSettings(settings);
        }
        return true;
    }

    MediumLook look() const
    {
        return { graph->GetPicture(), graph->GetState() == IKMediaGraph::Playing || graph->GetState() == IKMediaGraph::Paused };
    }

    /// Whoever seeks jumps over them.
    void findPassed(std::vector<std::pair<unsigned, QString>> *found)
    {
        constexpr double Jump = 1000;
        // Bookmarks count from the start of the uncut medium, so the cut is added. m_reached moves
        // on even when nothing is found.
        const double now = double(graph->GetPosition()) + double(graph->GetSettings().cut.start), before = std::exchange(m_reached, now);
        for (const MediaBookmark &bookmark : m_bookmarks) {
            // From 1900 to 2100 a bookmark at 2000 is found, and the next call starts behind it. A
            // step of 1000 ms or more counts as seeking and finds none.
            if (now - before < Jump && bookmark.time > before && bookmark.time <= now)
                found->push_back({ medium, bookmark.name });
        }
    }

    zbase::tv_stdptr<ISlideBase> slide;
    unsigned medium;
    const int slides; ///< on which it is heard
    // Must stay declared before isMusic, whose initializer reads it.
    const bool isSound;
    const bool isMusic; ///< beside the slides
    zbase::tv_stdptr<IKMediaGraph> graph;
    // open() sets Waits, documentChanged() turns that into MayBeOutdated, and graphOf() replaces
    // such a player or turns a waiting one into Plays.
    enum { Plays, Waits, MayBeOutdated } use = Plays; ///< the others are open, and nobody has played them

private:
    const std::vector<MediaBookmark> m_bookmarks;
    const std::shared_ptr<int> m_here = std::make_shared<int>(); ///< a bar may keep the graph longer than the show lasts
    // Below zero, so that a bookmark at 0 can be found by the first call.
    double m_reached = -1;
    bool m_goesOn = false; ///< as soon as somebody sees it
};

ShowMedia::ShowMedia(std::function<void()> changed, FilmedMedia *film)
    : m_changed(std::move(changed))
    , m_film(film)
{
}

ShowMedia::~ShowMedia() = default;

// Fading players aren't searched, so a slide that is shown again gets a new player while its old
// sound fades.
ShowMedia::Player *ShowMedia::find(ISlideBase *slide, unsigned medium) const
{
    const auto found = std::find_if(m_players.begin(), m_players.end(),
        [&](const auto &player) { return player->slide == slide && player->medium == medium; });
    return found == m_players.end() ? nullptr : found->get();
}

bool ShowMedia::has(ISlideBase *slide, unsigned medium) const
{
    const Player *player = find(slide, medium);
    return player && player->use == Player::Plays;
}

void ShowMedia::run(ISlideBase *slide, unsigned medium, const QString &command, const MediaUse &use, const QString &folder)
{
    // Stopping or pausing something that has no player must not create one.
    const bool begins = command != QLatin1String("stop") && command != QLatin1String("pause");
    if (begins)
        graphOf(slide, medium, use, folder);
    if (Player *player = find(slide, medium)) {
        player->run(command);
        // Comes after the command, so that a medium started while the show rests is paused at once
        // and goes on later.
        player->setResting(m_resting);
    }
}

void ShowMedia::open(ISlideBase *slide, unsigned medium, const MediaUse &use, const QString &folder)
{
    IKMediaGraph *graph = m_players.size() >= MostPlayers || find(slide, medium) ? nullptr : graphOf(slide, medium, use, folder);
    if (!graph)
        return;
    graph->SetPosition(0);
    // graphOf() has marked it as Plays, which is undone here. It is the last player, because
    // find() knew none before and graphOf() appends.
    m_players.back()->use = Player::Waits;
}

void ShowMedia::prepare(ISlideBase *slide)
{
    std::vector<PlayedMedium> coming;
    const auto *shapes = slide->getShapeTree();
    for (int i = 0; i < shapes->childCount() && coming.size() < MostPlayers; ++i) {
        const drawing::AbstractShape *shape = shapes->childAt(i);
        if (const auto data = shape->hasMedia() ? shape->media()->data() : nullptr)
            coming.emplace_back(data);
    }
    m_coming = std::move(coming); // those that stay are the same
}

void ShowMedia::documentChanged()
{
    for (const auto &player : m_players)
        player->use = player->use == Player::Waits ? Player::MayBeOutdated : player->use;
}

void ShowMedia::setResting(Resting resting)
{
    m_resting = resting;
    for (const auto *players : { &m_players, &m_fading }) {
        for (const auto &player : *players)
            player->setResting(resting);
    }
}

/// Players take time and memory. False when so many play that nobody would hear one more.
bool ShowMedia::makeRoom()
{
    if (m_film || m_players.size() + m_fading.size() < MostPlayers)
        return true;
    const auto isIdle = [](const auto &player) {
        const IKMediaGraph::State state = player->graph->GetState();
        return state != IKMediaGraph::Playing && state != IKMediaGraph::Paused && player->look().picture.isNull();
    };
    // Fading sounds go first, beginning with the one left longest ago, even if it is still heard.
    // Without any, only an idle player without a picture may go.
    auto &others = m_fading.empty() ? m_players : m_fading;
    const auto idle = m_fading.empty() ? std::find_if(others.begin(), others.end(), isIdle) : others.begin();
    if (idle == others.end())
        return false;
    others.erase(idle);
    return true;
}

// use and folder matter only when a player is created; an existing one keeps what it was made
// with.
IKMediaGraph *ShowMedia::graphOf(ISlideBase *slide, unsigned medium, const MediaUse &use, const QString &folder)
{
    Player *player = find(slide, medium);
    if (player && player->use == Player::MayBeOutdated) {
        m_players.erase(std::find_if(m_players.begin(), m_players.end(), [player](const auto &each) { return each.get() == player; }));
        player = nullptr;
    }
    if (!player) {
        drawing::AbstractShape *shape = mediumOfSlide(slide, medium);
        // The shape is looked up first, so that no other player is dropped for a medium that is
        // gone.
        if (!shape || !makeRoom())
            return nullptr;
        m_players.push_back(std::make_unique<Player>(slide, medium, shape, use, folder, m_changed, m_film));
        player = m_players.back().get();
    }
    player->use = Player::Plays;
    return player->graph.get();
}

void ShowMedia::leaveSlide(const std::function<int(ISlideBase *slide)> &slidesSince)
{
    const auto goesOn = [&](const auto &player) { return player->slides > 1 && slidesSince(player->slide.get()) < player->slides; };
    // Those that go on move to the front. A sound meant for 3 slides goes on at a distance of 2
    // and leaves at 3.
    const auto left = std::stable_partition(m_players.begin(), m_players.end(), goesOn);
    m_fading.erase(std::remove_if(m_fading.begin(), m_fading.end(), [](const auto &player) { return player->graph->GetState() == IKMediaGraph::Stopped; }), m_fading.end());
    for (auto player = left; player != m_players.end(); ++player) {
        // Moving leaves a null pointer in m_players until the erase below, which also destroys,
        // and so stops, those that don't fade.
        if ((*player)->fadeOut())
            m_fading.push_back(std::move(*player));
    }
    m_players.erase(left, m_players.end());
}

// Has to be asked more often than once a second of playing, or findPassed() takes the step for a
// jump.
std::vector<std::pair<unsigned, QString>> ShowMedia::passedBookmarks()
{
    std::vector<std::pair<unsigned, QString>> found;
    for (const auto &player : m_players)
        player->findPassed(&found);
    return found;
}

std::vector<ShowMedia::Playing> ShowMedia::playing() const
{
    std::vector<Playing> found;
    for (const auto &player : m_players) {
        const IKMediaGraph::State state = player->graph->GetState();
        const qint64 length = player->graph->GetDuration();
        // Some keep their last picture.
        const bool isOver = state == IKMediaGraph::Paused && length > 0 && player->graph->GetPosition() >= length;
        // A medium paused at its end is left out; one whose length is 0 can't be told to be over
        // and stays in.
        if (state == IKMediaGraph::Playing || (state == IKMediaGraph::Paused && !isOver))
            found.push_back({ player->slide.get(), player->medium, state == IKMediaGraph::Paused });
    }
    return found;
}

bool ShowMedia::playsToItsEnd() const
{
    return std::any_of(m_players.begin(), m_players.end(), [](const auto &player) { return player->graph->GetState() == IKMediaGraph::Playing && !player->graph->GetSettings().loops; });
}

MediumLook ShowMedia::lookOf(ISlideBase *slide, unsigned medium) const
{
    const Player *player = find(slide, medium);
    return player ? player->look() : MediumLook();
}

std::vector<ISlideBase *> ShowMedia::slidesWithFilms() const
{
    std::vector<ISlideBase *> slides;
    for (const auto &player : m_players) {
        const MediumLook look = player->look();
        // isPlaying is true for paused media too, so their slides are listed as well, each slide
        // once.
        if (look.isPlaying && !look.picture.isNull() && std::find(slides.begin(), slides.end(), player->slide.get()) == slides.end())
            slides.push_back(player->slide.get());
    }
    return slides;
}
