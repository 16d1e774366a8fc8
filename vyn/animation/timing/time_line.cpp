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

double paced(double t, const std::vector<std::pair<double, double>> &pace)
{
    for (size_t i = 1; i < pace.size(); ++i) {
        const auto &before = pace[i - 1], &after = pace[i];
        if (t <= after.first && after.first > before.first)
            return before.second + (t - before.first) / (after.first - before.first) * (after.second - before.second);
    }
    return pace.back().second;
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
        if (!node.pace.empty())
            progress = paced(progress, node.pace);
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
        if (node.isStepwise || node.keys.size() == 1)
            return valueOf(node.keys[next - 1], number(node.keys[next - 1]));
        // A formula counts until the next key, also with the value of that.
        next = qMin(next, node.keys.size() - 1);
        const Node::Key &before = node.keys[next - 1], &after = node.keys[next];
        const double span = after.time - before.time, part = span > 0 ? qBound(0.0, (progress - before.time) / span, 1.0) : 1;
        return valueOf(before, number(before) + part * (number(after) - number(before)));
    }

    /// How it is without the node, for changes of it.
    static double valueIn(const ObjectLook &look, Node::Property property, const QRectF &place)
    {
        switch (property) {
        case Node::X: return place.center().x() + look.shift.x();
        case Node::Y: return place.center().y() + look.shift.y();
        case Node::Width: return place.width() * look.scaleX;
        case Node::Height: return place.height() * look.scaleY;
        case Node::Angle: return look.rotation;
        case Node::Opacity: return look.opacity;
        case Node::Shear: return look.shear;
        default: return 0;
        }
    }

    static void apply(const Node &node, double progress, ObjectLook &look, const QRectF &place)
    {
        switch (node.kind) {
        case Node::Value: {
            if (node.keys.empty())
                break;
            const double value = node.isChange
                ? valueIn(look, node.property, place) + progress * node.keys.back().value.value({ place, progress })
                : valueAt(node, progress, place);
            switch (node.property) {
            case Node::X: look.shift.setX(value - place.center().x()); break;
            case Node::Y: look.shift.setY(value - place.center().y()); break;
            case Node::Width: look.scaleX = place.width() > 0 ? value / place.width() : 1; break;
            case Node::Height: look.scaleY = place.height() > 0 ? value / place.height() : 1; break;
            case Node::Angle: look.rotation = value; break;
            case Node::Opacity: look.opacity = qBound(0.0, value, 1.0); break;
            case Node::Shown: look.isVisible = value > 0.5; break;
            case Node::Shear: look.shear = value; break;
            case Node::FontSize: look.textScale = 1 + progress * (node.keys.back().value.value({}) - 1); break;
            case Node::Bold: look.isBold = value > 0.5; break;
            case Node::Italic: look.isItalic = value > 0.5; break;
            case Node::Underline: look.isUnderlined = value > 0.5; break;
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
        case Node::Color: {
            const bool isAll = node.property == Node::AllColors;
            const ObjectLook::Shade shade { node.shade.hue * progress, node.shade.saturation * progress, node.shade.lightness * progress };
            const ObjectLook::Tint tint { node.color, node.isStepwise ? 1 : progress };
            if (isAll || node.property == Node::BodyColor)
                node.color.isValid() ? void(look.body = tint) : void(look.bodyShade = shade);
            if (isAll || node.property == Node::TextColor)
                node.color.isValid() ? void(look.text = tint) : void(look.textShade = shade);
            if ((isAll || node.property == Node::LineColor) && node.color.isValid())
                look.line = tint;
            break;
        }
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
