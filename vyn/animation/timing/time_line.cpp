#include "vyn/animation/timing/time_line.h"

#include "core/store/atom.h"
#include "vyn/animation/timing/time_line_nodes.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>
#include <functional>

SlideTimeLine::SlideTimeLine(ISlideBase *slide)
    : m_sequences(1)
{
    if (const auto markup = timingMarkup(slide))
        readTimeLine(this, *markup, slide->getRecord()->rawParts(), slide->getThemeAgent());
}

SlideTimeLine::SlideTimeLine(ISlideBase *slide, const SlideTiming &timing)
    : m_sequences(1)
{
    readTimeLine(this, timing.markup(), timing.parts(), slide->getThemeAgent());
}

SlideTimeLine::~SlideTimeLine() = default;
SlideTimeLine::SlideTimeLine(SlideTimeLine &&) noexcept = default;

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

int SlideTimeLine::sequenceOfShape(unsigned shape) const
{
    for (size_t i = 1; i < m_sequences.size(); ++i) {
        if (m_sequences[i].trigger == shape && !m_sequences[i].steps.empty())
            return int(i);
    }
    return -1;
}

namespace {

/// How far a movement is that gathers speed and brakes.
double eased(double t, double accelerates, double decelerates)
{
    const double rate = 1 / (1 - accelerates / 2 - decelerates / 2);
    if (t < accelerates)
        return rate * t * t / (2 * accelerates);
    if (t <= 1 - decelerates)
        return rate * (t - accelerates / 2);
    const double rest = 1 - t;
    return 1 - rate * rest * rest / (2 * decelerates);
}

}

/// Puts the nodes' doings into the looks.
struct StepPlayer {
    using Node = SlideTimeLine::Node;
    const std::vector<QRectF> &places;
    std::vector<ObjectLook> &looks;
    bool isFollowed; ///< by another step

    void play(const Node &node, double time)
    {
        time -= node.delay;
        if (time < 0)
            return;
        const bool isOver = time >= node.whole;
        if (isOver && !node.holds)
            return;
        time = qMin(time, node.whole);
        const double period = node.once * (node.reverses ? 2 : 1);
        double at = period > 0 && std::isfinite(period) ? std::fmod(time, period) : time;
        if (isOver && time > 0 && at == 0)
            at = period;
        if (node.reverses && at > node.once)
            at = period - at;
        const bool isTimed = node.once > 0 && std::isfinite(node.once);
        double progress = isTimed ? at / node.once : 1;
        if (node.accelerates > 0 || node.decelerates > 0)
            progress = eased(progress, node.accelerates, node.decelerates);
        if (node.kind == Node::Group) {
            const double now = isTimed ? progress * node.once : at;
            for (const Node &child : node.children) {
                if (child.begin == Node::WithParent)
                    play(child, now);
                else if (child.begin == Node::WithNextStep ? isFollowed : isOver)
                    play(child, Endless);
            }
        } else if (node.object >= 0) {
            apply(node, progress, looks[size_t(node.object)], places[size_t(node.object)]);
        }
    }

    static double valueAt(const Node &node, double progress, const QRectF &place)
    {
        const auto valueOf = [&](const Node::Key &key, double value) {
            return key.formula.isEmpty() ? value : key.formula.value({ place, value });
        };
        const auto number = [&](const Node::Key &key) { return key.value.value({ place, progress }); };
        size_t next = 0;
        while (next < node.keys.size() && node.keys[next].time <= progress)
            ++next;
        if (next == 0)
            return valueOf(node.keys.front(), number(node.keys.front()));
        const Node::Key &before = node.keys[next - 1];
        if (next == node.keys.size() || node.isStepwise)
            return valueOf(before, number(before));
        const Node::Key &after = node.keys[next];
        const double part = (progress - before.time) / (after.time - before.time);
        return valueOf(before, number(before) + part * (number(after) - number(before)));
    }

    static void apply(const Node &node, double progress, ObjectLook &look, const QRectF &place)
    {
        switch (node.kind) {
        case Node::Value: {
            if (node.keys.empty())
                break;
            const double value = valueAt(node, progress, place);
            switch (node.property) {
            case Node::X: look.shift.setX(value - place.center().x()); break;
            case Node::Y: look.shift.setY(value - place.center().y()); break;
            case Node::Width: look.scaleX = place.width() > 0 ? value / place.width() : 1; break;
            case Node::Height: look.scaleY = place.height() > 0 ? value / place.height() : 1; break;
            case Node::Angle: look.rotation = value; break;
            case Node::Opacity: look.opacity = qBound(0.0, value, 1.0); break;
            case Node::Shown: look.isVisible = value > 0.5; break;
            default: break;
            }
            break;
        }
        case Node::Filter: {
            ObjectLook::Mask mask = node.filter;
            if (mask.effect == TransitionEffect::FadeSmoothly) {
                look.opacity *= node.isOut ? 1 - progress : progress;
                break;
            }
            mask.progress = mask.isRest ? 1 - progress : progress;
            mask.isRest = mask.isRest != node.isOut;
            look.mask = mask;
            break;
        }
        case Node::Color:
            if (node.property == Node::BodyColor)
                look.body = { node.color, progress };
            else if (node.property == Node::TextColor)
                look.text = { node.color, progress };
            break;
        case Node::Motion:
            if (!node.path.isEmpty())
                look.shift = node.path.pointAtPercent(progress);
            break;
        case Node::Rotation: look.rotation += node.from.x() + progress * (node.to.x() - node.from.x()); break;
        case Node::Scale:
            look.scaleX *= node.from.x() + progress * (node.to.x() - node.from.x());
            look.scaleY *= node.from.y() + progress * (node.to.y() - node.from.y());
            break;
        default: break;
        }
    }
};

std::vector<ObjectLook> SlideTimeLine::looks(const std::vector<PlayedStep> &played, const std::vector<QRectF> &places) const
{
    std::vector<ObjectLook> looks(m_objects.size());
    for (size_t i = 0; i < looks.size(); ++i)
        looks[i].isVisible = !m_objects[i].isHiddenAtFirst;
    for (size_t i = 0; i < played.size(); ++i) {
        const PlayedStep &step = played[i];
        const bool isFollowed = std::any_of(played.begin() + int(i) + 1, played.end(),
            [&](const PlayedStep &later) { return later.sequence == step.sequence; });
        StepPlayer { places, looks, isFollowed }.play(m_sequences[size_t(step.sequence)].steps[size_t(step.step)], step.time);
    }
    return looks;
}

std::vector<SlideCue> SlideTimeLine::cues(int sequence, int step) const
{
    std::vector<SlideCue> found;
    const std::function<void(const Node &, double)> collect = [&](const Node &node, double begin) {
        begin += node.delay;
        if ((node.kind == Node::Sound && node.sound.kind != SlideSound::None) || node.kind == Node::Command)
            found.push_back({ begin, node.sound, node.shape, node.command });
        for (const Node &child : node.children)
            collect(child, begin);
    };
    collect(m_sequences[size_t(sequence)].steps[size_t(step)], 0);
    std::stable_sort(found.begin(), found.end(), [](const SlideCue &a, const SlideCue &b) { return a.time < b.time; });
    return found;
}

MediaUse SlideTimeLine::mediaUse(unsigned shape) const
{
    for (const MediaUse &use : m_media) {
        if (use.shape == shape)
            return use;
    }
    return {};
}
