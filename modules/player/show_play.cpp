// How a show moves on: slides, their transitions and steps, and the time.
#include "core/base/notify_records.h"
#include "modules/player/show_view.h"
#include "modules/player/spoken_steps.h"
#include "vyn/animation/model/animation_effect.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/rehearsed_clicks.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/show/player/slide_morph.h"

#include <algorithm>
#include <cmath>
#include <limits>

// Moves a show along its slides and the steps on them, and measures the time spent there.
// showSlide() sets a slide up and runs its transition; arrive() then starts the opening step or
// goes on, and moveOn() plays the next step or, when none is left, turns to the next slide. pass()
// gets the milliseconds gone by and with them advances the transition, the played steps and the
// pending cues. m_played, m_nextStep and m_cues hold the state of the slide, m_passed and m_length
// that of the clock. Whatever changes the slide or its steps stops the clock first, so that the
// time is counted for the right slide.
constexpr int FrameTime = 16;
constexpr int RehearsalTick = 250;

void KShowView::play()
{
    if (m_preview) {
        const bool isMoved = m_preview->GetParts() & IKPreviewPara::Transition;
        // showSlide() takes the picture that it leaves from m_scene and m_played, so both are
        // filled with the finished page before it.
        m_scene = isMoved ? m_scenes->scene(m_preview->GetPageBefore()) : nullptr;
        m_played = m_scene ? m_scene->allSteps() : std::vector<PlayedStep>();
        return showSlide(isMoved ? WithTransition : AtOnce);
    }
    if (m_show->RecordsNarration())
        m_narration = std::make_shared<Narration>();
    if (!m_film) {
        m_monitor.emplace();
        m_mediaRooms = RoomMaker::get(); // the first sound or film comes in time
    }
    showPointer();
    showSlide(WithTransition);
}

ISlideBase *KShowView::page() const
{
    return m_preview ? m_preview->GetPage() : m_order->slide();
}

// A preview of effects uses the timing that it was given, or else the page's own. Without effects
// the time line is built from no page at all.
std::shared_ptr<const SlideScene> KShowView::sceneOfPage()
{
    if (!m_preview)
        return m_scenes->scene(m_order->slide());
    ISlideBase *page = m_preview->GetPage();
    const KEzuOperation *timing = m_preview->GetTiming();
    const bool isAnimated = m_preview->GetParts() & IKPreviewPara::Effects;
    return m_scenes->scene(page, isAnimated && timing ? SlideTimeLine(page, *timing) : SlideTimeLine(isAnimated ? page : nullptr));
}

void KShowView::announce(int code)
{
    const auto window = m_show->object<vynoldapi::SlideShowWindow>();
    if (!window)
        return;
    zavSlideShowWindowNotify notify(code, window.get());
    window->FireCoreNotify(&notify);
}

// Asks the running show first, then the shows around it from the back of m_left. A slide that none
// of them has is as far away as an int can tell, so no music counts as reaching from there.
int KShowView::slidesSince(ISlideBase *slide) const
{
    if (m_order->has(slide))
        return m_order->slidesSince(slide);
    // The shows around this one stand still meanwhile.
    const auto left = std::find_if(m_left.rbegin(), m_left.rend(), [slide](const LeftShow &around) { return around.order.has(slide); });
    return left == m_left.rend() ? std::numeric_limits<int>::max() : left->order.slidesSince(slide);
}

// Needs the kinds from NextSlide to LastSlideViewed to lie side by side in their enumeration.
static bool turnsSlides(const SlideAction &action)
{
    const bool isTurn = action.kind >= NextSlide && action.kind <= LastSlideViewed;
    return isTurn || action.kind == CustomShow || action.kind == RunMacro || !action.slide.isEmpty();
}

// Time that an untimed slide at a kiosk borrows, or -1. A slide with an action that leads
// elsewhere gets none, as its viewer can go on by hand.
int KShowView::lentTime()
{
    ISlide *slide = m_order->slide();
    if (!slide || !IsAtKiosk() || slideTransition(slide).advanceTime >= 0)
        return -1;
    const std::vector<SlideAction> actions = slideActions(slide, m_scenes->generator());
    if (std::any_of(actions.begin(), actions.end(), turnsSlides))
        return -1;
    std::vector<ISlide *> all = slidesOf(slide->getPresentation());
    // With the slide in front, a search from the back finds the nearest timed one before it, round
    // the start of the document if need be. For slide 2 of 4 the order is 2 3 4 1, so 1 is asked
    // first, then 4, then 3.
    std::rotate(all.begin(), std::find(all.begin(), all.end(), slide), all.end());
    const auto timed = std::find_if(all.rbegin(), all.rend(), [](ISlide *other) { return slideTransition(other).advanceTime >= 0; });
    return timed == all.rend() ? -1 : slideTransition(*timed).advanceTime;
}

// The entrance decides what is kept. AtOnce, Unasked and Finished skip the transition, and Unasked
// also keeps the cover. AsLeft brings back the steps of other sequences, Resumed those of the
// slide itself too, and Finished shows every step as played. m_order must stand on the new slide
// already, while m_scene and m_played still belong to the old one.
void KShowView::showSlide(Entrance entrance, unsigned seed)
{
    // 0 stays for the end of the show, and Repeat() reads it that way.
    int id = 0;
    if (m_order->slide())
        m_order->slide()->getSlideId(&id);
    note(ShowInput::ToSlide, { id, entrance, seed });
    m_hasBegun = true;
    m_pointsByKey = false;
    m_lost = nullptr;
    // Stopping adds the last tick to m_spent, and noteTime() then files it for the slide that is
    // left. Since m_clock is -1 by then, the tick isn't counted twice.
    stopClock();
    m_passed = 0;
    noteTime();
    const QColor covered = m_cover;
    uncover();
    if (entrance == Unasked)
        m_cover = covered;
    m_actions.reset();
    m_hovered = { -1, -1 };
    m_transition.reset();
    KEzuSlideTransition transition;
    if (page())
        transition = slideTransition(page());
    m_advancesOnClick = transition.advanceOnClick;
    const int effect = transition.effect == TransitionEffect::Random ? randomTransition(seed) : transition.effect;
    const bool isMoved = entrance != AtOnce && entrance != Unasked && entrance != Finished && !isInstantTransition(effect) && transition.length() > 0
        && !m_show->ShowsWithoutAnimation();

    auto *const former = dynamic_cast<ISlide *>(m_scene ? m_scene->slide() : nullptr);
    // Has to be made before m_scene and m_played are replaced below.
    QImage before = isMoved && m_scene ? m_scene->picture(m_played, mediumLooks()) : QImage();
    if (covered.isValid() && !before.isNull())
        before.fill(covered); // what was hidden stays so
    const bool turnsInto = isMoved && isMorph(effect) && !covered.isValid();
    const auto leaving = m_scene, coming = sceneOfPage();
    const SlideMoment left = turnsInto && leaving ? m_scenes->apart(leaving, coming)->moment(m_played, mediumLooks()) : SlideMoment();
    hideMediaBar();
    if (m_scene) {
        std::vector<PlayedStep> &steps = m_leftSteps[former] = m_played;
        // The steps are kept as settled, so that a slide shown again doesn't start in the middle
        // of an effect. A step that no other had followed stays unfollowed.
        for (PlayedStep &step : steps) {
            step.time = m_scene->timeLine().settledAfter(step.sequence, step.step);
            step.followedAt = std::isinf(step.followedAt) ? Endless : step.time;
        }
        // The order has moved on by now, so distances are counted from the slide that comes.
        m_media->leaveSlide([this](ISlideBase *slide) { return slidesSince(slide); });
    }
    restUnseen();
    m_scene = coming;
    // On the usual way it plays already.
    if (m_order->slide() && !m_preview && !m_show->ShowsWithoutAnimation() && (!former || slidesSince(former) != 1))
        joinMusic();
    // ownTime() reads this, so it is set before the clicks are worked out below.
    m_lentTime = lentTime();
    tellMedia();
    if (m_narration) {
        m_narration->begin(m_order->slide());
        m_timed = m_order->slide();
        m_tick.start();
    }
    m_clicks = isRehearsal() || m_preview ? std::vector<int>() : rehearsedClicks(m_order->slide());
    // Without rehearsed clicks, the slide's time is spread over its steps. The first moment is
    // dropped if the opening step needs no click, and the last one in any case: of four moments a
    // time line that begins by itself keeps the middle two. Behind the last click the whole time
    // of the slide counts again.
    if (const int time = ownTime(); time >= 0 && m_clicks.empty() && m_scene && !isRehearsal() && !m_preview) {
        const std::vector<double> moments = m_scene->timeLine().spreadOver(time);
        m_clicks.assign(moments.begin() + m_scene->timeLine().beginsByItself(), std::prev(moments.end()));
    }
    const auto isOwn = [](const PlayedStep &step) { return step.sequence == 0; };
    m_played = entrance == AsLeft || entrance == Resumed ? m_leftSteps[m_order->slide()] : std::vector<PlayedStep>();
    if (entrance == AsLeft)
        m_played.erase(std::remove_if(m_played.begin(), m_played.end(), isOwn), m_played.end());
    m_cues.clear();
    // Own steps are played in order, so their number is also the index of the next one.
    m_nextStep = int(std::count_if(m_played.begin(), m_played.end(), isOwn));
    forgetLostSteps();
    if (entrance == Finished && m_scene) {
        m_played = m_scene->allSteps();
        // With no step left, the next move forward leaves the slide, and a move back takes the
        // last step away.
        m_nextStep = m_scene->timeLine().stepCount();
        cueOwnMedia();
    }
    if (m_monitor)
        m_monitor->slideBegins(m_order->index(), isMoved ? effect : 0);
    if (isMoved) {
        // The second picture is made after m_played was set, so the transition ends on just what
        // the slide shows when it arrives.
        m_transition = TransitionFrame { before, m_scene ? m_scene->picture(m_played) : QImage(), slideRect(), effect, 0, seed,
            turnsInto && m_scene ? std::make_shared<SlideMorph>(left, m_scenes->apart(m_scene, leaving)->moment(m_played)) : nullptr };
        m_length = transition.length();
        startClock(FrameTime);
    } else {
        arrive();
    }
    InvalidateRect(nullptr);
    if (const auto window = m_show->object<vynoldapi::SlideShowWindow>()) {
        zavVynSldShowWinSwitchSlidedNotify changed(window.get(), 0);
        window->FireCoreNotify(&changed);
    }
    if (entrance != Finished && (entrance != AtOnce || !m_preview) && !m_cover.isValid())
        playSound(transition.sound);
}

// For a slide shown as finished: its steps are over, but the films and sounds of its opening step
// still run, moved forward so that the first starts now. Media cues at 2000 and 3500 on a slide
// that settles at 5000 become 0 and 1500, with an empty cue at 3000. As long as that one is
// pending, pass() doesn't leave the slide for its own time. Media that play already are left
// alone.
void KShowView::cueOwnMedia()
{
    const SlideTimeLine &timeLine = m_scene->timeLine();
    if (!timeLine.beginsByItself())
        return;
    const std::vector<ShowMedia::Playing> playing = m_media->playing();
    double first = -1;
    for (SlideCue &cue : timeLine.cues(0, 0)) {
        const bool goesOn = std::any_of(playing.begin(), playing.end(), [&](const ShowMedia::Playing &each) { return each.slide == page() && each.medium == cue.shape; });
        if (!cue.shape || goesOn)
            continue;
        first = first < 0 ? cue.time : first;
        cue.time -= first;
        cue.sound = {};
        m_cues.push_back({ std::move(cue), 0 });
    }
    // The slide waits for its films.
    if (!m_cues.empty())
        m_cues.push_back({ { timeLine.settledAfter(0, 0) - first }, 0 });
}

/// How long the effects are among which music of several slides may be, in bytes; 0 where there is none.
static int64_t effectsWithMusic(ISlideBase *slide)
{
    int64_t size = 0;
    for (ISlideBase *page = slide; page; page = page->getFollowedSlide()) {
        const zbase::ByteSourcePtr timing = timingBytes(page);
        size += timing && timing->read().contains("numSld") ? timing->size() : 0;
    }
    return size;
}

void KShowView::joinMusic()
{
    // 8 MiB in all. Once the sum goes beyond it, the remaining slides are passed over.
    int64_t left = 8 << 20; // who jumps far doesn't wait for the effects of hundreds of slides
    for (ISlide *slide : m_order->slidesBefore()) {
        const int64_t size = effectsWithMusic(slide);
        left -= size;
        if (!size || left < 0)
            continue;
        const SlideTimeLine timeLine(slide);
        for (const SlideCue &cue : timeLine.beginsByItself() ? timeLine.cues(0, 0) : std::vector<SlideCue>()) {
            // Music for 5 slides that began 3 slides ago is still due, as 5 > 3; music for 3
            // slides is over.
            const bool isMeant = cue.command.startsWith(QLatin1String("play")) && timeLine.mediaUse(cue.shape).slides > slidesSince(slide);
            if (isMeant && !m_media->has(slide, cue.shape))
                runMedia(slide, timeLine, cue.shape, cue.command);
        }
    }
}

// The opening step is played if no own step has been yet, so a slide that comes back with its
// steps doesn't begin anew.
void KShowView::arrive()
{
    m_passed = 0;
    if (!m_film && m_scene && m_nextStep == 0 && m_scene->timeLine().beginsByItself())
        playNextStep();
    else
        goOn();
}

// A running transition keeps its clock, and pass() calls arrive() at its end, which leads here
// again.
void KShowView::goOn()
{
    if (m_transition)
        return;
    stopClock();
    if (!m_paused && isPlaying())
        startClock(FrameTime);
    else
        settle();
}

// ---- Steps of a slide ----

bool KShowView::playNextStep()
{
    if (!m_scene || m_nextStep >= m_scene->timeLine().stepCount())
        return false;
    // The index is raised before the step plays, as playStep() works out from it which click this
    // was.
    playStep(0, m_nextStep++);
    return true;
}

void KShowView::playStep(int sequence, int step)
{
    note(ShowInput::ToStep, { sequence, step });
    stopClock();
    // The opening step gives -1 and isn't noted as a click. A click that is repeated after a step
    // back keeps its first time: with clicks 0 and 1 noted, another 1 isn't the expected 2.
    // stopClock() has just brought m_spent up to date.
    if (const int click = nextClick() - 1; isRehearsal() && !sequence && click >= 0) {
        if (m_clicks.empty())
            m_firstClick = click;
        if (click == m_firstClick + int(m_clicks.size()))
            m_clicks.push_back(m_spent);
    }
    // Steps of other sequences go on beside it.
    for (PlayedStep &former : m_played) {
        // The former step of this sequence is cut short here, at the time it has reached, and its
        // pending cues are dropped below.
        if (former.sequence == sequence && std::isinf(former.followedAt))
            former.followedAt = former.time;
    }
    m_cues.erase(std::remove_if(m_cues.begin(), m_cues.end(), [=](const PendingCue &cue) { return cue.sequence == sequence; }), m_cues.end());
    m_played.push_back({ sequence, step, 0 });
    if (!m_film && !m_preview && !(sequence == 0 && step == 0 && m_scene->timeLine().beginsByItself()))
        speakStep(*m_scene, m_played);
    std::vector<SlideCue> cues = m_scene->timeLine().cues(sequence, step);
    if (!m_film && !m_preview)
        openMedia(cues);
    for (SlideCue &cue : cues)
        m_cues.push_back({ std::move(cue), sequence });
    // A clock that nothing needs would ring for the slide's own time, and take it away.
    if (isPlaying())
        startClock(FrameTime);
    else
        settle();
    InvalidateRect(nullptr);
    announce(NotifyShowAnimation);
}

// False if there is nothing to take back, and moveBack() then turns to the slide before. An
// opening step that began by itself stays, since no click brought it.
bool KShowView::takeBackStep()
{
    const int first = m_scene && m_scene->timeLine().beginsByItself() ? 1 : 0;
    if (!m_scene || m_transition || m_nextStep <= first)
        return false;
    note(ShowInput::StepBack);
    --m_nextStep;
    const auto last = std::find_if(m_played.begin(), m_played.end(),
        [this](const PlayedStep &step) { return step.sequence == 0 && step.step == m_nextStep; });
    // Steps of other sequences that were played after this one go with it.
    m_played.erase(last, m_played.end());
    m_cues.clear();
    for (const SlideCue &cue : m_scene->timeLine().cues(0, m_nextStep)) {
        if (cue.command.startsWith(QLatin1String("play")))
            runMedia(cue.shape, QStringLiteral("stop"));
    }
    // What the step had cut short plays on.
    const auto now = std::find_if(m_played.rbegin(), m_played.rend(), [](const PlayedStep &step) { return step.sequence == 0; });
    if (now != m_played.rend())
        now->followedAt = Endless;
    InvalidateRect(nullptr);
    goOn();
    announce(NotifyShowAnimation);
    return true;
}

// Index in m_clicks for the next step. After three steps, the first of which began by itself, it
// is 2. It is -1 before such an opening step.
int KShowView::nextClick() const
{
    return m_nextStep - (m_scene && m_scene->timeLine().beginsByItself() ? 1 : 0);
}

bool KShowView::isMoving() const
{
    return m_scene && m_scene->timeLine().isMoving(m_played);
}

// ---- Time ----

void KShowView::settle()
{
    // Nothing moves now, so the clock of frames gives way to one long clock, or to none if the
    // slide has no time of its own.
    stopClock();
    InvalidateRect(nullptr);
    if (m_preview) {
        constexpr int Pause = 400;
        m_length = m_passed + Pause;
        return startClock(Pause);
    }
    if (m_film)
        return;
    m_preparing.start(0);
    ISlide *slide = m_order->slide();
    if (!slide || m_paused) {
        // Otherwise startClock() would add the idle time to a narrated slide.
        m_tick.invalidate();
        return;
    }
    if (isRehearsal()) {
        m_timed = slide;
        startClock(RehearsalTick);
        return;
    }
    const int time = ownTime();
    if (time < 0)
        return;
    // pass() compares m_passed with this. With a time of 5000 and 1200 passed the clock gets 3800;
    // if the time is over already it still gets one frame.
    m_length = time;
    // Long clocks may ring a little early.
    startClock(qMax(m_length - m_passed, FrameTime));
}

// Milliseconds since the slide arrived at which the show goes on by itself, or -1 if it waits. A
// lent time exists just where the slide's own is negative, so the larger one is the one that is
// set. A rehearsed click that is still to come takes its place.
int KShowView::ownTime() const
{
    // Nobody wants to lose the slide that they draw on, or to light a dark room. Menus of other windows hold nothing.
    const bool isHeld = m_paused || m_menu || m_cover.isValid() || m_pointer.tool == ShowPointer::Pen || m_pointer.tool == ShowPointer::Eraser;
    const int time = isHeld || !m_order->slide() || m_show->GetAdvanceMode() != IKPlayerCtrlPara::ByTime ? -1 : qMax(m_lentTime, slideTransition(m_order->slide()).advanceTime);
    return time >= 0 && hasRehearsedClick() ? m_clicks[size_t(nextClick())] : time;
}

/// The only thing that moves a show on by itself, so that it can also be played step by step.
void KShowView::pass(int milliseconds)
{
    // The given time is added to m_spent below, so the tick starts anew, or countTick() would add
    // it again.
    m_tick.restart();
    m_passed += milliseconds;
    // What is said while a slide comes belongs to it.
    if (isRehearsal() && (m_narration || !m_transition)) {
        m_timed = m_order->slide();
        m_spent += milliseconds;
    } else if (isRehearsal()) {
        m_coming += milliseconds;
    }
    if (const auto window = m_transition || isMoving() ? m_show->object<vynoldapi::SlideShowWindow>() : nullptr) {
        zavVynSldShowWinSwitchFrameNotify frame(window.get(), 0);
        window->FireCoreNotify(&frame);
        if (!m_order)
            return; // whoever heard it ended the show
    }
    const QRect slide = slideRect();
    if (m_transition) {
        m_transition->progress = double(m_passed) / m_length;
        if (m_passed >= m_length) {
            m_transition.reset();
            return arrive();
        }
        InvalidateRect(&slide);
        return;
    }
    if (!isPlaying()) {
        // A clock that rang too early leads back to settle(), which waits for the rest.
        const bool isOver = !isRehearsal() && m_passed >= m_length;
        return isOver ? moveOn() : settle();
    }
    const std::vector<PlayedStep> before = m_played;
    for (PlayedStep &step : m_played)
        step.time += milliseconds;
    for (PendingCue &pending : m_cues)
        pending.cue.time -= milliseconds;
    // Cues that are due keep their order, and they leave m_cues before any of them runs, so that
    // nothing started here can disturb the loop.
    const auto later = std::stable_partition(m_cues.begin(), m_cues.end(), [](const PendingCue &pending) { return pending.cue.time <= 0; });
    const std::vector<PendingCue> due(m_cues.begin(), later);
    m_cues.erase(m_cues.begin(), later);
    for (const PendingCue &pending : due) {
        playSound(pending.cue.sound);
        runMedia(pending.cue.shape, pending.cue.command);
    }
    // Frames in which nothing changes to the eye aren't painted.
    if (!m_scene->areAlike(before, m_played))
        InvalidateRect(&slide);
    if (!isPlaying())
        return settle();
    // What never ends is seen long enough.
    constexpr double LongestInPreview = 5000;
    if (m_preview && m_played.back().time > LongestInPreview && !m_scene->timeLine().isBusy(m_played))
        return moveOn();
    // What repeats for ever keeps no slide, and whoever clicked early does so again.
    const bool isFree = hasRehearsedClick() || (m_cues.empty() && !m_scene->timeLine().isBusy(m_played));
    const int time = isFree && !isRehearsal() ? ownTime() : -1;
    if (time >= 0 && m_passed >= time)
        moveOn();
}

// Needs a stopped clock: m_clock is overwritten, and the timer before it could no longer be
// stopped.
void KShowView::startClock(int milliseconds)
{
    // The voice goes on while pictures are made between two clocks.
    if (m_narration && m_timed && m_tick.isValid())
        m_spent += int(m_tick.elapsed());
    m_clock = GetTimer()->start(milliseconds);
    m_tick.start();
}

void KShowView::stopClock()
{
    // Comes first, as countTick() counts nothing once m_clock is -1.
    countTick();
    if (m_clock >= 0)
        GetTimer()->stop(m_clock);
    m_clock = -1;
}

void KShowView::countTick()
{
    if (m_clock >= 0 && m_timed && (m_narration || !m_transition))
        m_spent += int(m_tick.restart());
}

// Files the time of the slide that is left, with its clicks, and starts from zero. Without a timed
// slide or any time nothing is filed. Later ticks count for no slide until m_timed is set again.
void KShowView::noteTime()
{
    countTick();
    if (m_narration)
        m_narration->end();
    if (m_timed && m_spent > 0)
        m_rehearsed.push_back({ m_timed, m_spent, std::exchange(m_clicks, {}), m_firstClick, m_coming });
    m_timed.reset();
    m_spent = m_coming = 0;
}

// ---- Slides ----

void KShowView::moveOn()
{
    if (m_preview) {
        if (!playNextStep())
            finish();
        return;
    }
    if (m_order->isAtEnd())
        return finish();
    if (std::exchange(m_transition, std::nullopt)) {
        InvalidateRect(nullptr);
        // Whoever goes on while a slide still comes has seen it that long. Without any time a timed show would stand still there.
        if (isRehearsal() && !m_timed) {
            m_timed = m_order->slide();
            m_spent = qMax(1, m_passed);
            m_coming = 0;
        }
    }
    // Behind a black screen no step is played that nobody sees. The next slide comes out of the dark.
    if (m_cover.isValid() && m_scene && m_nextStep < m_scene->timeLine().stepCount())
        cover(QColor());
    if (playNextStep())
        return;
    if (!m_film)
        m_order->followDocument(m_show.get()); // nobody is told when people choose other slides for a named show
    m_order->next();
    const bool isResumed = m_order->isAtEnd() && resumeLeft();
    // Asked again, because a show around this one may have been resumed in between.
    if (m_order->isAtEnd())
        announce(NotifyShowFinished);
    if (m_order->isAtEnd() && !m_show->GetBlackSlideAtEnd())
        return finish();
    showSlide(isResumed ? Resumed : WithTransition);
}

// Takes back one step or, when none is left, shows the slide before with all its steps played, so
// that going back further undoes them one by one. Before the first slide nothing happens.
void KShowView::moveBack()
{
    if (m_cover.isValid())
        cover(QColor());
    if (takeBackStep())
        speakStepsLeft(*m_scene, m_nextStep);
    else if (m_order->previous())
        showSlide(Finished);
}
