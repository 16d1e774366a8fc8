/*
 * Gathers the effects of a slide and of the pages above it into sequences of steps, and answers
 * what is to be seen and heard at a moment. appendSteps() puts more steps behind those of sequence
 * 0; the other sequences are found by a shape or bookmark. For a picture, looks() starts from
 * looksAtFirst(), lets a StepPlayer run over the played steps, and then movedAlong() carries
 * paragraphs with their shapes. Sequence and step numbers go unchecked into the vectors, so has()
 * is the test for those that may be too large.
 */
#include "vyn/animation/timing/time_line.h"

#include "core/store/atom.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/step_player.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>

#include <QTransform>

SlideTimeLine::SlideTimeLine(ISlideBase *slide)
    : m_sequences(1)
    , m_longestWait(longestWait(slide))
{
    // The pages above are read before the slide, so that what the slide adds comes after theirs.
    if (slide && slide->displayMasterShapes())
        readPageAbove(slide->getFollowedSlide(), 1);
    const auto inherited = slide ? withInheritedEffects(slide) : nullptr;
    // drawn is made from the inherited timing where there is one, so it takes precedence over it
    // below. With neither, the slide's own markup is read as it is.
    const auto drawn = slide ? withRandomPresets(inherited ? *inherited : *timingOf(slide)) : nullptr;
    if (drawn || inherited)
        readTimeLine(this, (drawn ? drawn : inherited)->markup(), (drawn ? drawn : inherited)->parts(), slide);
    else if (const auto markup = timingMarkup(slide))
        readTimeLine(this, *markup, slide->getRecord()->rawParts(), slide);
}

SlideTimeLine::SlideTimeLine(ISlideBase *slide, const KEzuOperation &timing)
    : m_sequences(1)
    , m_longestWait(longestWait(slide))
{
    const auto drawn = withRandomPresets(timing);
    readTimeLine(this, (drawn ? *drawn : timing).markup(), timing.parts(), slide);
}

SlideTimeLine::~SlideTimeLine() = default;
SlideTimeLine::SlideTimeLine(SlideTimeLine &&) noexcept = default;

void SlideTimeLine::readPageAbove(ISlideBase *page, int pagesAbove)
{
    if (!page)
        return;
    // The topmost page is read first; pagesAbove is 1 for the page right above the slide and 2 for
    // the next.
    if (page->displayMasterShapes())
        readPageAbove(page->getFollowedSlide(), pagesAbove + 1);
    if (const auto timing = effectsShownBelow(page))
        readTimeLine(this, timing->markup(), timing->parts(), page, pagesAbove);
}

void SlideTimeLine::appendSteps(Sequence sequence, bool beginsByItself)
{
    auto &steps = m_sequences.front().steps;
    auto &more = sequence.steps;
    if (steps.empty()) {
        m_beginsByItself = beginsByItself;
    } else if (beginsByItself && !more.empty()) {
        // Nobody clicks for it: it goes on where the page above ends.
        Node &last = steps.back(), first = std::move(more.front());
        // Only last is a reference, first is a node of its own. So its emptied place can go from
        // more, and what remains there is added as separate steps.
        more.erase(more.begin());
        // With last.whole 3 and a longest wait of 10, first gets a delay of 3; if it takes 2, the
        // last step grows to 5. An endless last step is never over, so first joins it at once.
        first.delay = std::isfinite(last.whole) ? qMin(last.whole, m_longestWait) : 0;
        last.once = last.whole = qMax(last.whole, first.delay + first.whole);
        last.children.push_back(std::move(first));
    }
    std::move(more.begin(), more.end(), std::back_inserter(steps));
}

// ---- Playing ----

int SlideTimeLine::stepCount(int sequence) const
{
    return int(m_sequences[size_t(sequence)].steps.size());
}

bool SlideTimeLine::has(int sequence, int step) const
{
    return sequence < int(m_sequences.size()) && step < stepCount(sequence);
}

double SlideTimeLine::duration(int sequence, int step) const
{
    return m_sequences[size_t(sequence)].steps[size_t(step)].whole;
}

std::vector<double> SlideTimeLine::spreadOver(double time) const
{
    const int count = stepCount();
    // Before the first click there is the least to look at.
    const double before = m_beginsByItself || !count ? 0 : 0.5, share = time / (qMax(count, 1) + before);
    // Time 10 and two steps begun by clicks make a share of 10 / 2.5 = 4 and the moments 2, 6 and
    // 10. A step that needs longer than its share gets it, so the last moment may lie beyond time.
    std::vector<double> moments { before * share };
    for (int step = 0; step < count; ++step)
        moments.push_back(moments.back() + qMax(settledAfter(0, step), share));
    return moments;
}

/// When all is over that ends by itself; what is endless gives way after its first pass.
static double ownEnd(const SlideTimeLine::Node &node)
{
    if (std::isfinite(node.whole))
        return node.whole;
    if (std::isinf(node.repeats) && std::isfinite(node.once))
        return node.once;
    double end = 0;
    for (const SlideTimeLine::Node &child : node.children)
        end = child.begin == SlideTimeLine::Node::WithParent ? qMax(end, child.delay + ownEnd(child)) : end;
    return end;
}

static bool repeatsForever(const SlideTimeLine::Node &node, bool isFollowed)
{
    if (std::isfinite(node.whole) || (isFollowed && node.endsWithNext))
        return false;
    return std::isinf(node.repeats)
        || std::any_of(node.children.begin(), node.children.end(), [=](const SlideTimeLine::Node &child) { return repeatsForever(child, isFollowed); });
}

double SlideTimeLine::settledAfter(int sequence, int step) const
{
    return ownEnd(m_sequences[size_t(sequence)].steps[size_t(step)]);
}

// Whatever isn't named here doesn't count, so a new field that changes the picture has to be added
// to one of the tuples.
bool operator==(const ObjectLook &a, const ObjectLook &b)
{
    const auto tint = [](const ObjectLook::Tint &one) { return std::tie(one.color, one.strength, one.turn); };
    const auto shade = [](const ObjectLook::Shade &one) { return std::tie(one.hue, one.saturation, one.lightness); };
    const auto colors = [&](const ObjectLook &one) {
        return std::tuple_cat(tint(one.body), tint(one.text), tint(one.line), shade(one.bodyShade), shade(one.textShade), std::tie(one.isFilled, one.isOutlined, one.opacity));
    };
    const auto rest = [](const ObjectLook &one) {
        return std::tie(one.isVisible, one.isBlinking, one.shift, one.scaleX, one.scaleY, one.rotation, one.shear, one.textScale, one.font, one.isBold, one.isItalic,
            one.isUnderlined, one.counted, one.mask.effect, one.mask.progress, one.mask.isRest);
    };
    return colors(a) == colors(b) && rest(a) == rest(b);
}

bool SlideTimeLine::isMoving(const std::vector<PlayedStep> &played) const
{
    return isBusy(played) || std::any_of(played.begin(), played.end(), [this](const PlayedStep &step) {
        return repeatsForever(m_sequences[size_t(step.sequence)].steps[size_t(step.step)], std::isfinite(step.followedAt));
    });
}

bool SlideTimeLine::isBusy(const std::vector<PlayedStep> &played) const
{
    return std::any_of(played.begin(), played.end(),
        [this](const PlayedStep &step) { return std::isinf(step.followedAt) && step.time < settledAfter(step.sequence, step.step); });
}

int SlideTimeLine::sequenceOfShape(unsigned shape) const
{
    // Begins at 1, as 0 is the main sequence. Those with a bookmark are left to
    // sequenceOfBookmark().
    for (size_t i = 1; i < m_sequences.size(); ++i) {
        if (m_sequences[i].trigger == shape && m_sequences[i].bookmark.isNull() && !m_sequences[i].steps.empty())
            return int(i);
    }
    return -1;
}

int SlideTimeLine::sequenceOfBookmark(unsigned medium, const QString &bookmark) const
{
    for (size_t i = 1; i < m_sequences.size(); ++i) {
        if (m_sequences[i].trigger == medium && m_sequences[i].bookmark == bookmark && !m_sequences[i].steps.empty())
            return int(i);
    }
    return -1;
}

bool SlideTimeLine::mayRestart(int sequence, int step, double after) const
{
    const Node &whole = m_sequences[size_t(sequence)].steps[size_t(step)];
    bool isAny = false;
    for (const Node &group : whole.children) {
        for (const Node &effect : group.children) {
            // Counts from the beginning of the step: with delays of 1 and 0.5 and a length of 2
            // the effect is active until 3.5. One effect that allows it restarts the whole step,
            // and a step without any effect may restart, too.
            const bool isActive = after < group.delay + effect.delay + effect.whole;
            if (effect.restart == Node::Always || (effect.restart == Node::WhenNotActive && !isActive))
                return true;
            isAny = true;
        }
    }
    return !isAny;
}

/// Paragraphs go where their shape goes, whatever they do themselves.
void SlideTimeLine::moveAlong(ObjectLook *look, const QRectF &place, const ObjectLook &shape, const QRectF &around) const
{
    // The way from the middle of the shape, as it lay at first, to the paragraph. m_aspect
    // stretches x before the turn and is taken out afterwards, so that the turn works on equal
    // units. With an aspect of 2, a way of (0.1, 0) turned by 90 degrees becomes (0, 0.2).
    QPointF way = place.center() + look->shift - around.center();
    way = QPointF(way.x() * shape.scaleX * m_aspect, way.y() * shape.scaleY);
    way = QTransform().rotate(shape.rotation).map(way);
    look->shift = around.center() + shape.shift + QPointF(way.x() / m_aspect, way.y()) - place.center();
    // Numbers combine, while a font, tint, shade or mask of the shape replaces that of the
    // paragraph. isFilled, isOutlined, isBlinking and counted stay the paragraph's own.
    look->isVisible &= shape.isVisible;
    look->opacity *= shape.opacity;
    look->scaleX *= shape.scaleX;
    look->scaleY *= shape.scaleY;
    look->rotation += shape.rotation;
    look->shear += shape.shear;
    look->textScale *= shape.textScale;
    if (!shape.font.isEmpty())
        look->font = shape.font;
    look->isBold |= shape.isBold;
    look->isItalic |= shape.isItalic;
    look->isUnderlined |= shape.isUnderlined;
    for (const auto tint : { &ObjectLook::body, &ObjectLook::text, &ObjectLook::line }) {
        if ((shape.*tint).strength > 0)
            look->*tint = shape.*tint;
    }
    for (const auto shade : { &ObjectLook::bodyShade, &ObjectLook::textShade }) {
        if (!(shape.*shade).isNone())
            look->*shade = shape.*shade;
    }
    if (shape.mask.effect)
        look->mask = shape.mask;
}

std::vector<ObjectLook> SlideTimeLine::looksAtFirst() const
{
    std::vector<ObjectLook> looks(m_objects.size());
    for (size_t i = 0; i < looks.size(); ++i)
        looks[i].isVisible = !m_objects[i].isHiddenAtFirst;
    return looks;
}

/// With what lies within others where those have gone.
std::vector<ObjectLook> SlideTimeLine::movedAlong(const std::vector<ObjectLook> &looks, const std::vector<QRectF> &places) const
{
    std::vector<ObjectLook> all = looks;
    for (size_t i = 0; i < all.size(); ++i) {
        // Takes the outer look from looks and not from all, so the order of the objects doesn't
        // matter and one level is carried over, not two.
        if (const int above = m_objects[i].inside; above >= 0)
            moveAlong(&all[i], places[i], looks[size_t(above)], places[size_t(above)]);
    }
    return all;
}

std::vector<ObjectLook> SlideTimeLine::looks(const std::vector<PlayedStep> &played, const std::vector<QRectF> &places) const
{
    std::vector<ObjectLook> looks = looksAtFirst();
    // One player for all steps, as its m_settled has to last from one to the next.
    StepPlayer player(m_objects, places, looks);
    for (size_t i = 0; i < played.size(); ++i) {
        const PlayedStep &step = played[i];
        const bool isFollowed = std::any_of(played.begin() + int(i) + 1, played.end(),
            [&](const PlayedStep &later) { return later.sequence == step.sequence; });
        player.play(m_sequences[size_t(step.sequence)].steps[size_t(step.step)], step, isFollowed);
    }
    return movedAlong(looks, places);
}

void SlideTimeLine::eachLook(const std::vector<PlayedStep> &played, const std::vector<QRectF> &places, const std::function<void(const std::vector<ObjectLook> &)> &see) const
{
    std::vector<ObjectLook> looks = looksAtFirst();
    for (const PlayedStep &step : played) {
        const Node &node = m_sequences[size_t(step.sequence)].steps[size_t(step.step)];
        // Shown on a copy, as if the step were the last of its sequence. Then it is played once
        // more as followed, on looks itself, which is the ground for the next step.
        std::vector<ObjectLook> now = looks;
        StepPlayer(m_objects, places, now).play(node, step, false);
        see(movedAlong(now, places));
        StepPlayer(m_objects, places, looks).play(node, step, true);
    }
}

std::vector<SlideCue> SlideTimeLine::cues(int sequence, int step) const
{
    std::vector<SlideCue> found;
    const std::function<void(const Node &, double)> collect = [&](const Node &node, double begin) {
        begin += node.delay;
        if (!std::isfinite(begin))
            return; // it follows something that never ends
        if ((node.kind == Node::Sound && node.sound.kind != KEzuSoundEffect::None) || node.kind == Node::Command)
            found.push_back({ begin, node.sound, node.shape, node.command });
        // With delay 1 and length 2, a child that follows with a delay of 0.5 begins at 3.5.
        for (const Node &child : node.children)
            collect(child, child.begin == Node::AfterParent ? begin + node.whole : begin);
    };
    collect(m_sequences[size_t(sequence)].steps[size_t(step)], 0);
    // Stable, so that cues of the same moment keep the order of the nodes.
    std::stable_sort(found.begin(), found.end(), [](const SlideCue &a, const SlideCue &b) { return a.time < b.time; });
    return found;
}

MediaUse SlideTimeLine::mediaUse(unsigned shape) const
{
    // The first use of the shape counts; without one a default MediaUse comes back.
    for (const MediaUse &use : m_media) {
        if (use.shape == shape)
            return use;
    }
    return {};
}
