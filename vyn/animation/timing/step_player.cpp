/*
 * Works out how objects look at a moment of a step, by walking the tree of nodes and writing into
 * the borrowed looks. The public play() notes whether the step was followed, the private one turns
 * time into progress, playChildren() hands time on to groups and letters, and applyToAll() and
 * apply() change the looks. Steps have to come in the order they were played, because each builds
 * on what the former left in m_looks and m_settled. m_piece and m_isCutShort hold the state of the
 * walk and are put back on the way out.
 */
#include "vyn/animation/timing/step_player.h"

#include <cmath>

using Node = SlideTimeLine::Node;

namespace {

/// How far a movement is that gathers speed and brakes.
double eased(double t, double accelerates, double decelerates)
{
    // The top speed that makes the whole way exactly 1. With accelerates 0.5 and decelerates 0 it
    // is 1 / 0.75 = 1.33: a third of the way is done at t = 0.5, all of it at t = 1. For t from 0
    // to 1, a share of 0 never gets to its own division.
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
    // Goes in straight lines between the points of pace, which must not be empty. From (0.5, 1) to
    // (1, 0), t = 0.75 gives 0.5. Two points at the same time are a jump and are passed over,
    // which also avoids a division by zero. Behind the last point its value stays.
    for (size_t i = 1; i < pace.size(); ++i) {
        const auto &before = pace[i - 1], &after = pace[i];
        if (t <= after.first && after.first > before.first)
            return before.second + (t - before.first) / (after.first - before.first) * (after.second - before.second);
    }
    return pace.back().second;
}

QRectF presentPlace(const ObjectLook &look, const QRectF &place)
{
    QRectF present(0, 0, place.width() * look.scaleX, place.height() * look.scaleY);
    present.moveCenter(place.center() + look.shift);
    return present;
}

double valueAt(const Node &node, double progress, const QRectF &place, const QRectF &present)
{
    const auto valueOf = [&](const Node::Key &key, double value) {
        return key.formula.isEmpty() ? value : key.formula.value({ place, value, present });
    };
    const auto number = [&](const Node::Key &key) { return key.value.value({ place, progress, present }); };
    size_t next = 0;
    while (next < node.keys.size() && node.keys[next].time <= progress)
        ++next;
    if (next == 0)
        return valueOf(node.keys.front(), number(node.keys.front()));
    if (node.isStepwise || node.keys.size() == 1)
        return valueOf(node.keys[next - 1], number(node.keys[next - 1]));
    // A formula counts until the next key, also with the value of that.
    next = qMin(next, node.keys.size() - 1);
    // Past the last key, next is held at it, so part is 1 and the number of that key stands. With
    // keys at 0 and 0.5, progress 0.25 gives part 0.5. Of two keys at the same time the later one
    // counts.
    const Node::Key &before = node.keys[next - 1], &after = node.keys[next];
    const double span = after.time - before.time, part = span > 0 ? qBound(0.0, (progress - before.time) / span, 1.0) : 1;
    return valueOf(before, number(before) + part * (number(after) - number(before)));
}

/// How it is without the node, for changes of it.
double valueIn(const ObjectLook &look, Node::Property property, const QRectF &place)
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

}

StepPlayer::StepPlayer(const std::vector<AnimatedObject> &objects, const std::vector<QRectF> &places, std::vector<ObjectLook> &looks)
    : m_objects(objects)
    , m_places(places)
    , m_looks(looks)
    , m_settled(looks)
{
}

void StepPlayer::play(const Node &step, const PlayedStep &played, bool isFollowed)
{
    const Budget::Use measured(&m_time);
    m_isFollowed = isFollowed;
    // A finite followedAt means that the next step has begun: what can end is put to its end, and
    // m_sinceNext is the time gone since then.
    m_isCutShort = std::isfinite(played.followedAt);
    m_sinceNext = m_isCutShort ? qMax(0.0, played.time - played.followedAt) : 0;
    play(step, played.time, Parent::Runs);
    // A step that is over or cut short is the ground for later ones, together with what still
    // lingered in it.
    if (m_isCutShort || played.time >= step.whole)
        m_settled = m_looks;
}

void StepPlayer::play(const Node &node, double time, Parent parent)
{
    time -= node.delay;
    // Even what still waits for its delay leaps to its end here, so this has to come before the
    // test for a time below 0.
    if (m_isCutShort && std::isfinite(node.whole))
        time = qMax(time, node.whole);
    if (time < 0)
        return;
    // What lasts until the next click stays as it was then.
    const bool isStopped = node.endsWithNext && m_isCutShort && std::isinf(node.whole);
    // With time 7, a next step at 5 and a delay of 1, 6 - 2 = 4 is left: where the node stood when
    // the step was followed.
    if (isStopped)
        time = qMax(0.0, time - m_sinceNext);
    const bool isOver = isStopped || time >= node.whole;
    // What an effect does in its course stays as long as the effect goes on.
    const bool lingers = parent == Parent::Runs && node.kind != Node::Group && node.kind != Node::Filter;
    if (isOver && !node.holds && !lingers)
        return;
    time = qMin(time, node.whole);
    const double period = node.once * (node.reverses ? 2 : 1);
    double at = period > 0 && std::isfinite(period) ? std::fmod(time, period) : time;
    // A whole number of passes ends at the end of the last one. With once 2 and three repeats,
    // time is 6 and fmod() gives 0, which would show the beginning; at becomes 2 instead. With
    // reverses the period is 4, and an at of 4 is turned into 0 below, the beginning again.
    if (isOver && time > 0 && at == 0)
        at = period;
    if (node.reverses && at > node.once)
        at = 2 * node.once - at;
    const bool isTimed = node.once > 0 && std::isfinite(node.once);
    double progress = isTimed ? at / node.once : 1;
    if (node.speed < 0)
        progress = 1 - progress;
    if (node.accelerates > 0 || node.decelerates > 0)
        progress = eased(progress, node.accelerates, node.decelerates);
    if (!node.pace.empty())
        progress = paced(progress, node.pace);
    // Where an effect ends, its pieces stand as they do then: those that turn back at their beginning.
    // What repeats an endless effect ends by itself, and yet is never over.
    const bool wasCutShort = m_isCutShort;
    m_isCutShort &= std::isinf(node.whole) && std::isfinite(node.repeats) && !(node.length >= 0 && std::isfinite(node.length));
    if (node.kind == Node::Group)
        playChildren(node, (isTimed ? progress * node.once : at) * std::fabs(node.speed), isOver ? Parent::IsOver : Parent::Runs);
    else if (node.object >= 0)
        applyToAll(node, progress, isOver);
    // Siblings that come next need the value that held outside this node.
    m_isCutShort = wasCutShort;
}

void StepPlayer::playChildren(const Node &node, double time, Parent state)
{
    const auto playAll = [&](double now, Parent current) {
        for (const Node &child : node.children) {
            // Children that wait for the end of the parent or for the next step get Endless as
            // their time: those of finite length are taken to their end at once.
            if (child.begin == Node::WithParent)
                play(child, now, current);
            else if (child.begin == Node::WithNextStep ? m_isFollowed : state == Parent::IsOver)
                play(child, Endless, Parent::Runs);
        }
    };
    const AnimatedObject *text = node.unit && node.object >= 0 ? &m_objects[size_t(node.object)] : nullptr;
    if (!text || !text->pieces || m_piece >= 0) { // a letter has no letters
        playAll(time, state);
        return;
    }
    // What one piece has for itself. With once 2, speed 1, five units and an interval of 0.25 it
    // is 2 - 4 * 0.25 = 1. At time 0.8 the piece with number 2 is at 0.8 - 0.5 = 0.3, while number
    // 4 is at -0.2 and hasn't begun.
    const double alone = node.once * std::fabs(node.speed) - (node.units - 1) * node.interval;
    for (int i = 0; i < text->pieces && Budget::takeTime(); ++i) {
        m_piece = text->firstPiece + i;
        const AnimatedObject &piece = m_objects[size_t(m_piece)];
        const int number = node.unit == KEzuEffect::ByWord ? piece.word : piece.letter;
        const double now = time - (node.runsBackwards ? node.units - 1 - number : number) * node.interval;
        if (now >= 0)
            playAll(now, now >= alone ? Parent::IsOver : Parent::Runs);
    }
    m_piece = -1;
}

void StepPlayer::applyToAll(const Node &node, double progress, bool isOver)
{
    const auto change = [&](size_t object) {
        // A copy, because the second apply() writes to the very look that it measures from.
        const ObjectLook before = m_settled[object];
        apply(node, progress, m_looks[object], before, m_places[object]);
        if (isOver)
            apply(node, progress, m_settled[object], before, m_places[object]);
    };
    const AnimatedObject &object = m_objects[size_t(node.object)];
    if (m_piece >= 0) {
        change(size_t(m_piece));
        // The shape itself goes with the beginning of its text.
        if (m_piece == object.firstPiece)
            change(size_t(node.object));
        return;
    }
    change(size_t(node.object));
    for (int i = 0; i < object.pieces; ++i)
        change(size_t(object.firstPiece + i));
}

void StepPlayer::apply(const Node &node, double progress, ObjectLook &look, const ObjectLook &settled, const QRectF &place)
{
    switch (node.kind) {
    case Node::Value: {
        if (node.keys.empty())
            break;
        const QRectF present = presentPlace(settled, place);
        // A change adds to what earlier nodes have left in look; any other value is worked out
        // from the keys.
        const double value = node.isChange
            ? valueIn(look, node.property, place) + progress * node.keys.back().value.value({ place, progress, present })
            : valueAt(node, progress, place, present);
        switch (node.property) {
        case Node::X: look.shift.setX(value - place.center().x()); break;
        case Node::Y: look.shift.setY(value - place.center().y()); break;
        case Node::Width: look.scaleX = place.width() > 0 ? value / place.width() : 1; break;
        case Node::Height: look.scaleY = place.height() > 0 ? value / place.height() : 1; break;
        case Node::Angle: look.rotation = value; break;
        case Node::Opacity: look.opacity = qBound(0.0, value, 1.0); break;
        case Node::Shown:
            look.isVisible = value > 0.5;
            look.isBlinking = node.keys.size() > 1 && progress < 1;
            break;
        case Node::Shear: look.shear = value; break;
        // Counts from 1: a key of 1.5 gives 1.25 at half the progress.
        case Node::FontSize: look.textScale = 1 + progress * (node.keys.back().value.value({}) - 1); break;
        case Node::Number: look.counted = value; break;
        case Node::Filled: look.isFilled = value > 0.5; break;
        case Node::Outlined: look.isOutlined = value > 0.5; break;
        case Node::Font: look.font = node.font; break;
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
        // Reads isRest as the filter gave it, so this has to come before the next line changes it.
        mask.progress = mask.isRest ? 1 - progress : progress;
        mask.isRest = mask.isRest != node.isOut;
        look.mask = mask;
        break;
    }
    case Node::Color: {
        const bool isAll = node.property == Node::AllColors;
        const ObjectLook::Shade shade { node.shade.hue * progress, node.shade.saturation * progress, node.shade.lightness * progress };
        const ObjectLook::Tint tint { node.color, node.isStepwise ? 1 : progress, node.colorTurn };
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
            look.shift = node.path.at(progress);
        break;
    case Node::Rotation: look.rotation += node.from.x() + progress * (node.to.x() - node.from.x()); break;
    case Node::Scale: {
        // With a settled scale of 1.5 and an end of 2, half the progress gives 1.75.
        const QPointF from = node.isFromPresent ? QPointF(settled.scaleX, settled.scaleY) : node.from;
        const QPointF scale = from + progress * (node.to - from);
        // A change counts from what there is, an end from how the shape lies on the slide.
        look.scaleX = node.isChange ? look.scaleX * scale.x() : scale.x();
        look.scaleY = node.isChange ? look.scaleY * scale.y() : scale.y();
        break;
    }
    default: break;
    }
}
