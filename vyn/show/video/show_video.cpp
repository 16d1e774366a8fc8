/*
 * Turns a presentation into a video file by playing its show picture by picture. The show follows
 * a list of timed inputs: either those recorded from a speaker, or ones planned here from the
 * time, steps and transition of each slide. In exportVideo() FilmedShow repeats the inputs that
 * are due and paints, the VideoFile takes the picture, and the media clock moves on until the
 * length is reached; the sounds gathered on the way are added last. lengthOfVideo() and inputsOf()
 * must go by the same plans and transition times, or the inputs would drift away from the end of
 * the film.
 */
#include "vyn/show/video/show_video.h"

#include "vyn/animation/timing/rehearsed_clicks.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/show/video/video_file.h"
#include "vyn/view/panes/pane_lookups.h"

#include <algorithm>

namespace {

/// What happens on a slide after it has come. Milliseconds.
struct SlidePlan {
    std::vector<double> steps; ///< when each one begins
    double stay = 0;
};

/// clicks: when they came while the slide was rehearsed. rest: how long all is seen at least as the last step leaves it.
SlidePlan planFor(const SlideTimeLine &line, double stay, const std::vector<int> &clicks, double rest)
{
    SlidePlan plan;
    // Steps that need a click: of three steps, two wait when the first begins by itself.
    const int count = line.stepCount(), waiting = count - (line.beginsByItself() ? 1 : 0);
    // Rehearsed clicks count only when there is exactly one for each waiting step. Any other
    // number can't be matched to the steps, which are then spread over the slide's time.
    if (waiting && int(clicks.size()) == waiting) {
        if (line.beginsByItself())
            plan.steps.push_back(0);
        plan.steps.insert(plan.steps.end(), clicks.begin(), clicks.end());
        plan.stay = stay;
    } else {
        plan.steps = line.spreadOver(stay);
        // The last entry of spreadOver() is an end and no step, so it is removed once it has had
        // its say in the stay.
        plan.stay = qMax(stay, plan.steps.back());
        plan.steps.pop_back();
    }
    // What goes on until the slide ends doesn't cut short what else moves.
    if (count)
        plan.stay = qMax(plan.stay, plan.steps.back() + line.settledAfter(0, count - 1) + rest);
    return plan;
}

std::vector<ISlide *> shownSlides(VynDocumentLayer *document, const VideoRequest &request)
{
    std::vector<ISlide *> slides;
    for (int i = 0; ISlide *slide = document->getPresentation()->slides()->item(i); ++i) {
        // Slides that were chosen are filmed even when hidden, and in the order of the deck, not
        // of the list.
        if (request.slides.isEmpty() ? !slide->isHidden() : request.slides.contains(idOf(slide)))
            slides.push_back(slide);
    }
    return slides;
}

double stayOf(ISlide *slide, const VideoRequest &request)
{
    // Below zero, the slide has no time of its own and gets slideTime.
    const int own = slideTransition(slide).advanceTime;
    // At 30 pictures a second one lasts 33.3 ms, and a slide time of 0 is raised to that.
    const double onePicture = 1000.0 / request.picturesPerSecond; // less would never be seen
    return qMax<double>(request.usesOwnTimes && own >= 0 ? own : request.slideTime, onePicture);
}

SlidePlan planFor(ISlide *slide, const VideoRequest &request)
{
    constexpr double Rest = 1000;
    // Only a slide with its own time uses rehearsed clicks, and it gets no extra second after its
    // last step.
    const bool hasOwnTime = request.usesOwnTimes && slideTransition(slide).advanceTime >= 0;
    return planFor(SlideTimeLine(slide), stayOf(slide, request), hasOwnTime ? rehearsedClicks(slide) : std::vector<int>(),
        hasOwnTime ? 0 : Rest);
}

bool moves(const KEzuSlideTransition &transition)
{
    return !isInstantTransition(transition.effect) && transition.length() > 0;
}

}

QSize sizeOfVideo(VynDocumentLayer *document, int shorterSide)
{
    // The shorter side gets the wanted length; halving, rounding and doubling then makes both
    // sides even. A 16:9 page at 100 gives 177.8 x 100, and from that 178 x 100.
    const QSizeF page = getSlideSizeF(document->getPresentation());
    // Encoders take even sizes only.
    return (page * shorterSide / qMin(page.width(), page.height()) / 2).toSize() * 2;
}

int lengthOfVideo(VynDocumentLayer *document, const VideoRequest &request)
{
    double length = 0;
    for (ISlide *slide : shownSlides(document, request)) {
        const KEzuSlideTransition transition = slideTransition(slide);
        // The slide's own time begins after its transition, so a transition of 500 and a stay of
        // 1000 make 1500.
        length += planFor(slide, request).stay + (moves(transition) ? transition.length() : 0);
    }
    return int(length);
}

/// What a speaker would do who gives each slide its time.
static ShowInputs inputsOf(VynDocumentLayer *document, const VideoRequest &request)
{
    ShowInputs inputs;
    double time = 0;
    unsigned seed = 0;
    for (ISlide *slide : shownSlides(document, request)) {
        const KEzuSlideTransition transition = slideTransition(slide);
        // The slide is called when its transition begins, while its steps count from the
        // transition's end. The seed is counted up, not drawn by chance, so the same deck gives
        // the same inputs each time.
        inputs.push_back({ time, ShowInput::ToSlide, { idOf(slide), ShowInput::WithTransition, ++seed } });
        if (moves(transition))
            time += transition.length();
        const SlidePlan plan = planFor(slide, request);
        for (size_t step = 0; step < plan.steps.size(); ++step)
            inputs.push_back({ time + plan.steps[step], ShowInput::ToStep, { 0, int(step) } });
        time += plan.stay;
    }
    return inputs;
}

HRESULT FilmedShow::start(KVPresentation *presentation)
{
    const bool isPlanned = m_request.inputs.empty();
    m_inputs = isPlanned ? inputsOf(presentation->coreDocument(), m_request) : m_request.inputs;
    m_length = isPlanned ? lengthOfVideo(presentation->coreDocument(), m_request) : m_request.length;
    return m_show.start(presentation, m_size, &m_media, m_request.folder);
}

const QImage &FilmedShow::picture()
{
    // All inputs that are due come before the picture is painted, even several at once. They must
    // be sorted by time, as the loop stops at the first that is still to come.
    for (; m_next < m_inputs.size() && m_inputs[m_next].time <= m_media.now(); ++m_next)
        m_show.repeat(m_inputs[m_next]);
    // Without this getCurrentSurface() would return its last picture although a film has moved on.
    if (m_media.hasChanged())
        m_show.invalidate();
    return m_show.getCurrentSurface();
}

void FilmedShow::step()
{
    const int passed = int(m_media.now());
    m_media.step();
    // The difference of two rounded totals keeps roundings from adding up: thirds of 100 ms come
    // out as steps such as 33, 33 and 34.
    m_show.requestFrame(int(m_media.now()) - passed);
}

SoundTrack FilmedShow::finish()
{
    // Stopping comes first, because a sound that still plays is noted only when it ends.
    m_show.stopPlay();
    m_media.finish();
    return m_media.sounds();
}

bool exportVideo(KVPresentation *presentation, const VideoRequest &request, const std::function<bool(int done, int total)> &goOn,
    QString *problem)
{
    const QSize size = sizeOfVideo(presentation->coreDocument(), request.shorterSide);
    VideoFile file(request.path, size, request.picturesPerSecond);
    FilmedShow show(request, size);
    if (!file.start() || FAILED(show.start(presentation))) {
        *problem = file.problem();
        return false;
    }
    for (; !show.isOver(); show.step()) {
        // The user's wish to stop is no problem; an encoder that has ended says why.
        const bool isBroken = !file.add(show.picture());
        if (isBroken || !goOn(int(show.now()), int(show.length()))) {
            if (isBroken)
                file.finish({}, 0);
            *problem = file.problem();
            return false;
        }
    }
    // Time moves in whole pictures, so this may lie a little beyond show.length(). The sounds are
    // cut to what the pictures really last.
    const double length = show.now();
    SoundTrack sounds = show.finish();
    for (const HeardSound &voice : request.voices)
        sounds.add(voice);
    const bool isDone = file.finish(sounds, length);
    *problem = file.problem();
    return isDone;
}
