/*
 * Paints a single moment between two slides, or a partly shown object, from an effect number and a
 * progress. The number is looked up in one table, whose row supplies an argument and one of three
 * kinds of function: a body that draws both slides itself, a list of rectangles, or a path.
 * Rectangles and paths are masks of what has arrived, so paintTransition lays the new slide
 * through them over the old one, while paintPart can also turn them round to show what is left.
 * Nothing is remembered between moments; random orders are made anew from the seed.
 */
#include "vyn/show/player/transition_painter.h"

#include "vyn/animation/timing/slide_transition.h"
#include "vyn/show/player/slide_morph.h"
#include "vyn/show/player/transition_bodies.h"

#include <QPainterPath>
#include <QtMath>

#include <algorithm>
#include <array>
#include <iterator>
#include <numeric>
#include <random>
#include <vector>

using namespace transition;

namespace {

using namespace TransitionEffect;

// ---- Fades ----

void fade(const Moment &m, int)
{
    // The old slide stays at full strength below, so the blend is old * (1 - t) + new * t; fading
    // both would let the background shine through. paintTransition calls this without save() for
    // unknown effects, hence the opacity is put back by hand.
    m.draw(m.frame.from);
    m.painter->setOpacity(m.t);
    m.draw(m.frame.to);
    m.painter->setOpacity(1);
}

void fadeThroughBlack(const Moment &m, int)
{
    m.draw({});
    // Falls to 0 at t = 0.5 and rises again: at 0.25 the old slide has half its strength over the
    // black. The slides change places just when neither is seen.
    m.painter->setOpacity(qAbs(1 - 2 * m.t));
    m.draw(m.t < 0.5 ? m.frame.from : m.frame.to);
    m.painter->setOpacity(1);
}

void cutThroughBlack(const Moment &m, int)
{
    // The progress plays no part: even 0 and 1 are black here.
    m.draw({});
}

void flash(const Moment &m, int)
{
    constexpr double Dazzled = 0.15;
    // White rises to 1 at t = 0.15 and then sinks slowly: 0.5 at t = 0.075 and again at 0.575. The
    // slides are exchanged under full white, which hides the jump.
    const double white = m.t < Dazzled ? m.t / Dazzled : (1 - m.t) / (1 - Dazzled);
    m.draw(m.t < Dazzled ? m.frame.from : m.frame.to);
    m.painter->fillRect(m.area, QColor::fromRgbF(1, 1, 1, white));
}

/// Slides give way a little while they fade.
void reveal(const Moment &m, int direction)
{
    constexpr double Way = 0.1;
    m.draw({});
    // The old slide moves from 0 to 0.1 of the way, the new one from -0.1 to 0, so both drift the
    // same way and the new one ends exactly in place. The black below fills the strips they leave
    // open.
    m.draw(m.frame.from, m.shift(direction, Way * m.t));
    m.painter->setOpacity(m.t);
    m.draw(m.frame.to, m.shift(direction, Way * (m.t - 1)));
    m.painter->setOpacity(1);
}

void revealThroughBlack(const Moment &m, int direction)
{
    constexpr double Way = 0.1;
    m.draw({});
    m.painter->setOpacity(qAbs(1 - 2 * m.t));
    // The old slide has gone 0.05 when it vanishes, and the new one starts at -0.05; the jump
    // falls on opacity 0.
    m.draw(m.t < 0.5 ? m.frame.from : m.frame.to, m.shift(direction, Way * (m.t < 0.5 ? m.t : m.t - 1)));
    m.painter->setOpacity(1);
}

/// The viewer comes nearer and flies through the old slide, or backs away from it.
void flyThrough(const Moment &m, int direction)
{
    constexpr double Near = 2.5, Far = 0.5;
    const auto drawAt = [&m](const QImage &image, double size, double opacity) {
        m.painter->save();
        m.painter->setOpacity(opacity);
        m.painter->translate(QRectF(m.area).center());
        m.painter->scale(size, size);
        m.painter->translate(-QRectF(m.area).center());
        m.draw(image);
        m.painter->restore();
    };
    // For In the old slide grows from 1 to 2.5 while the new one grows from 0.5 to 1; otherwise
    // they shrink from 1 to 0.5 and from 2.5 to 1. The new one is drawn last and is opaque at t =
    // 1, so it hides whatever is left of the old.
    const double leaves = direction == In ? Near : Far, comes = direction == In ? Far : Near;
    m.draw({});
    drawAt(m.frame.from, 1 + m.t * (leaves - 1), 1);
    drawAt(m.frame.to, comes + m.t * (1 - comes), m.t);
}

// ---- Shifts ----

void cover(const Moment &m, int direction)
{
    m.draw(m.frame.from);
    m.draw(m.frame.to, m.shift(direction, m.t - 1));
}

void uncover(const Moment &m, int direction)
{
    m.draw(m.frame.to);
    m.draw(m.frame.from, m.shift(direction, m.t));
}

void push(const Moment &m, int direction)
{
    m.draw(m.frame.from, m.shift(direction, m.t));
    m.draw(m.frame.to, m.shift(direction, m.t - 1));
}

/// Bars pull the new slide in from both sides.
void comb(const Moment &m, int orientation)
{
    constexpr int bars = 12;
    for (int i = 0; i < bars; ++i) {
        const QRect bar = m.across(orientation, double(i) / bars, double(i + 1) / bars);
        // Neighbouring bars run in opposite directions. Within a bar, old and new move together,
        // one full length apart, so the new part follows directly behind the old.
        const int direction = (orientation == Horizontal ? (i % 2 ? Left : Right) : (i % 2 ? Up : Down));
        m.drawPart(m.frame.from, bar, m.shift(direction, m.t));
        m.drawPart(m.frame.to, bar, m.shift(direction, m.t - 1));
    }
}

/// Both halves of the old slide are drawn aside.
void curtains(const Moment &m, int)
{
    m.draw(m.frame.to);
    // Each half is only half a slide wide, so half the way takes it out of sight.
    m.drawPart(m.frame.from, m.across(Vertical, 0, 0.5), m.shift(Left, m.t / 2));
    m.drawPart(m.frame.from, m.across(Vertical, 0.5, 1), m.shift(Right, m.t / 2));
}

/// The old slide tips over one of its lower corners.
void fallOver(const Moment &m, int direction)
{
    m.draw(m.frame.to);
    const QPointF corner = direction == Left ? QRectF(m.area).bottomLeft() : QRectF(m.area).bottomRight();
    m.painter->save();
    m.painter->translate(corner);
    // Squaring t lets the fall begin slowly and gather speed: 22.5 degrees at t = 0.5, 90 at the
    // end.
    m.painter->rotate((direction == Left ? -90 : 90) * m.t * m.t);
    m.painter->translate(-corner);
    // After a quarter turn the slide lies wholly beside the area and touches its edge. Leaving it
    // out keeps a stray line of it off the finished picture.
    if (m.t < 1)
        m.draw(m.frame.from);
    m.painter->restore();
}

void newsflash(const Moment &m, int)
{
    m.draw(m.frame.from);
    m.painter->save();
    m.painter->setRenderHint(QPainter::SmoothPixmapTransform, false);
    m.painter->translate(QRectF(m.area).center());
    m.painter->rotate(720 * m.t);
    // A scale of 0 could not be inverted, so the slide starts at a hundredth of its size. Two
    // whole turns bring it upright at t = 1.
    m.painter->scale(qMax(0.01, m.t), qMax(0.01, m.t));
    m.painter->translate(-QRectF(m.area).center());
    m.draw(m.frame.to);
    m.painter->restore();
}

// ---- Masks made of rectangles: parts of the new slide that are there already ----

using Rects = std::vector<QRect>;

// The edge moves in the given direction, so Left starts at the right side: at t = 0.25 it shows
// 0.75 to 1 of the width. Parts across Vertical are measured along the width, those across
// Horizontal along the height.
Rects wipe(const Moment &m, int direction)
{
    switch (direction) {
    case Left: return { m.across(Vertical, 1 - m.t, 1) };
    case Up: return { m.across(Horizontal, 1 - m.t, 1) };
    case Right: return { m.across(Vertical, 0, m.t) };
    default: return { m.across(Horizontal, 0, m.t) };
    }
}

Rects blinds(const Moment &m, int orientation)
{
    constexpr int count = 6;
    Rects rects;
    // Each blind opens from its own start: at t = 0.5 the third one covers 2/6 to 2.5/6.
    for (int i = 0; i < count; ++i)
        rects.push_back(m.across(orientation, double(i) / count, (i + m.t) / count));
    return rects;
}

Rects checker(const Moment &m, int orientation)
{
    // Every other row begins half a field later.
    constexpr int rows = 8, fields = 6;
    const int along = orientation == Horizontal ? Vertical : Horizontal;
    Rects rects;
    for (int row = 0; row < rows; ++row) {
        const QRect line = m.across(orientation, double(row) / rows, double(row + 1) / rows);
        for (int field = -1; field <= fields; ++field) {
            // Odd rows need the field numbered -1: it begins at -0.5, and at t = 0.75 its end
            // reaches 0.25 of a field into the slide. Without it their first half field would stay
            // old. Intersecting with the line cuts off what lies outside.
            const double begin = field + (row % 2) * 0.5;
            rects.push_back(line & m.across(along, begin / fields, (begin + m.t) / fields));
        }
    }
    return rects;
}

// The numbers 0 to N - 1 in an order that depends on the seed alone. Each moment of a transition
// must get the same order, or pieces that have arrived would vanish again. The generator treats a
// seed of 0 like 1, so adding 1 keeps those two apart.
template <size_t N> const std::array<int, N> shuffled(unsigned seed)
{
    std::array<int, N> order;
    std::iota(order.begin(), order.end(), 0);
    std::shuffle(order.begin(), order.end(), std::minstd_rand(seed + 1));
    return order;
}

Rects randomBars(const Moment &m, int orientation)
{
    constexpr int count = 120;
    const auto order = shuffled<count>(m.frame.seed);
    Rects rects;
    // Takes a growing beginning of a fixed order: 60 bars at t = 0.5, and exactly all 120 at t =
    // 1. Bars that are there stay.
    for (int i = 0; i < int(count * m.t); ++i)
        rects.push_back(m.across(orientation, double(order[size_t(i)]) / count, double(order[size_t(i)] + 1) / count));
    return rects;
}

Rects dissolve(const Moment &m, int)
{
    constexpr int columns = 64, rows = 36;
    const auto order = shuffled<columns * rows>(m.frame.seed);
    Rects rects;
    for (int i = 0; i < int(columns * rows * m.t); ++i) {
        // One number stands for one tile, counted row by row: 130 is column 2 of row 2.
        const int column = order[size_t(i)] % columns, row = order[size_t(i)] / columns;
        rects.push_back(m.across(Vertical, double(column) / columns, double(column + 1) / columns)
            & m.across(Horizontal, double(row) / rows, double(row + 1) / rows));
    }
    return rects;
}

/// It dissolves on one side first.
Rects glitter(const Moment &m, int direction)
{
    constexpr int columns = 48, rows = 27;
    constexpr double Random = 0.3;
    const auto order = shuffled<columns * rows>(m.frame.seed);
    const QPoint step = stepOf(direction);
    Rects rects;
    for (int i = 0; i < columns * rows; ++i) {
        const int column = i % columns, row = i / columns;
        const double along = step.x() ? double(column) / columns : double(row) / rows;
        // The moment at which a tile appears: 0.7 of it comes from its place and up to 0.3 from
        // chance. With a positive step, column 24 of 48 appears between 0.35 and 0.65. The sum
        // stays below 1, so no tile is missing at the end.
        const double late = (1 - Random) * (step.x() + step.y() > 0 ? along : 1 - along) + Random * order[size_t(i)] / (columns * rows);
        if (late < m.t)
            rects.push_back(m.across(Vertical, double(column) / columns, double(column + 1) / columns) & m.across(Horizontal, double(row) / rows, double(row + 1) / rows));
    }
    return rects;
}

Rects strips(const Moment &m, int direction)
{
    // Stairs run from one corner to the other.
    constexpr int steps = 16;
    Rects rects;
    for (int i = 0; i < steps; ++i) {
        const bool upwards = direction == LeftUp || direction == RightUp;
        const double late = double(upwards ? steps - 1 - i : i) / steps;
        // Doubling t leaves time for the last row. Row 8 of 16 is late by 0.5, so it starts at t =
        // 0.25 and is complete at 0.75; the latest row is complete at 31/32.
        const double reach = qBound(0.0, 2 * m.t - late, 1.0);
        const QRect row = m.across(Horizontal, double(i) / steps, double(i + 1) / steps);
        const bool leftwards = direction == LeftUp || direction == LeftDown;
        rects.push_back(row & (leftwards ? m.across(Vertical, 1 - reach, 1) : m.across(Vertical, 0, reach)));
    }
    return rects;
}

Rects splitOut(const Moment &m, int orientation)
{
    return { m.across(orientation, 0.5 - m.t / 2, 0.5 + m.t / 2) };
}

Rects splitIn(const Moment &m, int orientation)
{
    return { m.across(orientation, 0, m.t / 2), m.across(orientation, 1 - m.t / 2, 1) };
}

Rects boxOut(const Moment &m, int)
{
    return { m.across(Horizontal, 0.5 - m.t / 2, 0.5 + m.t / 2) & m.across(Vertical, 0.5 - m.t / 2, 0.5 + m.t / 2) };
}

Rects boxIn(const Moment &m, int)
{
    // The side parts are cut to the height between the upper and lower bands. Thus the four
    // rectangles do not overlap, and paintPart does not lay a translucent image over itself in the
    // corners.
    const QRect middle = m.across(Horizontal, m.t / 2, 1 - m.t / 2);
    return { m.across(Horizontal, 0, m.t / 2), m.across(Horizontal, 1 - m.t / 2, 1),
        middle & m.across(Vertical, 0, m.t / 2), middle & m.across(Vertical, 1 - m.t / 2, 1) };
}

Rects plus(const Moment &m, int)
{
    const Rects upright = splitOut(m, Vertical);
    const QRect line = m.across(Horizontal, 0.5 - m.t / 2, 0.5 + m.t / 2);
    // The bar across is split into the arms left and right of the upright one, again without
    // overlap. At t = 0.5 the upright covers 0.25 to 0.75 of the width, and the arms take the
    // quarters beside it.
    return { upright[0], line & m.across(Vertical, 0, 0.5 - m.t / 2), line & m.across(Vertical, 0.5 + m.t / 2, 1) };
}

// ---- Masks of other forms ----

QPainterPath circle(const Moment &m, int)
{
    QPainterPath path;
    // Half the diagonal, so that the circle reaches the corners at t = 1: about 91.8 for an area
    // of 160 by 90.
    const double radius = std::hypot(m.area.width(), m.area.height()) / 2 * m.t;
    path.addEllipse(QRectF(m.area).center(), radius, radius);
    return path;
}

QPainterPath diamond(const Moment &m, int)
{
    const QPointF centre = QRectF(m.area).center();
    // The tips go a whole width and height away from the centre, twice as far as the sides. At t =
    // 0.5 they touch the sides; only at t = 1 do the slanting edges pass through the corners.
    const double width = m.area.width() * m.t, height = m.area.height() * m.t;
    QPainterPath path(centre - QPointF(width, 0));
    path.lineTo(centre - QPointF(0, height));
    path.lineTo(centre + QPointF(width, 0));
    path.lineTo(centre + QPointF(0, height));
    path.closeSubpath();
    return path;
}

/// Sectors open clockwise, from the top.
QPainterPath wheel(const Moment &m, int spokes)
{
    // One unit more than half the diagonal keeps the arc outside the corners.
    const double radius = std::hypot(m.area.width(), m.area.height()) / 2 + 1;
    const QPointF centre = QRectF(m.area).center();
    const QRectF round(centre - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));
    QPainterPath path;
    for (int i = 0; i < spokes; ++i) {
        path.moveTo(centre);
        // Qt counts angles against the clock from the right, so 90 is the top and a negative sweep
        // runs clockwise. With 4 spokes at t = 0.5, the second sector starts at 0 degrees and
        // sweeps 45.
        path.arcTo(round, 90 - 360.0 * i / spokes, -360.0 / spokes * m.t);
        path.closeSubpath();
    }
    return path;
}

QPainterPath wheelBackwards(const Moment &m, int spokes)
{
    // The left factor is applied first: x becomes x - 2c and then 2c - x, a reflection about the
    // centre c. With c = 80, 100 lands on 60. Top stays top, so the sectors still start there.
    const QTransform mirror = QTransform::fromTranslate(-2 * QRectF(m.area).center().x(), 0) * QTransform::fromScale(-1, 1);
    return mirror.map(wheel(m, spokes));
}

QPainterPath wedge(const Moment &m, int)
{
    const double radius = std::hypot(m.area.width(), m.area.height()) / 2 + 1;
    const QPointF centre = QRectF(m.area).center();
    QPainterPath path(centre);
    // Start and sweep grow together to keep the opening centred on the top: at t = 0.25 it runs
    // from 45 to 135 degrees, at t = 1 all the way round.
    path.arcTo(QRectF(centre - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius)), 90 - 180 * m.t, 360 * m.t);
    path.closeSubpath();
    return path;
}

/// One family: how it is drawn, and the argument of each of its effects.
struct Family {
    // Exactly one of the three functions is set in each row. paintTransition relies on it: without
    // draw and rects it calls path unchecked.
    void (*draw)(const Moment &, int);
    Rects (*rects)(const Moment &, int);
    QPainterPath (*path)(const Moment &, int);
    int first; ///< effect
    // The length decides how many effect numbers the row answers for, even where the function
    // ignores the value, as with the zeros of Ripple. Wheel + 3 is the fourth entry and gets 4
    // spokes.
    std::vector<int> arguments; ///< of the first and those that follow
};

const std::vector<Family> &families()
{
    static const std::vector<int> sides { Left, Up, Right, Down }, both { Horizontal, Vertical }, one { 0 };
    static const std::vector<int> all { Left, Up, Right, Down, LeftUp, RightUp, LeftDown, RightDown };
    // The order of arguments follows the effect numbers, so Push has a list other than sides.
    // Split needs four rows because its function changes from one number to the next.
    static const std::vector<Family> families {
        { cutThroughBlack, nullptr, nullptr, CutThroughBlack, one },
        { nullptr, blinds, nullptr, Blinds, both },
        { nullptr, checker, nullptr, Checkerboard, both },
        { cover, nullptr, nullptr, Cover, all },
        { nullptr, dissolve, nullptr, Dissolve, one },
        { fadeThroughBlack, nullptr, nullptr, FadeThroughBlack, one },
        { uncover, nullptr, nullptr, Uncover, all },
        { nullptr, randomBars, nullptr, RandomBars, both },
        { nullptr, strips, nullptr, Strips, { LeftUp, RightUp, LeftDown, RightDown } },
        { nullptr, wipe, nullptr, Wipe, sides },
        { nullptr, boxOut, nullptr, BoxOut, one },
        { nullptr, boxIn, nullptr, BoxIn, one },
        { nullptr, splitOut, nullptr, Split, { Horizontal } },
        { nullptr, splitIn, nullptr, Split + 1, { Horizontal } },
        { nullptr, splitOut, nullptr, Split + 2, { Vertical } },
        { nullptr, splitIn, nullptr, Split + 3, { Vertical } },
        { nullptr, nullptr, circle, Circle, one },
        { nullptr, nullptr, diamond, Diamond, one },
        { comb, nullptr, nullptr, Comb, both },
        { fade, nullptr, nullptr, FadeSmoothly, one },
        { newsflash, nullptr, nullptr, Newsflash, one },
        { nullptr, plus, nullptr, Plus, one },
        { push, nullptr, nullptr, Push, { Down, Left, Right, Up } },
        { nullptr, nullptr, wedge, Wedge, one },
        { nullptr, nullptr, wheel, Wheel, { 1, 2, 3, 4, 8 } },
        { nullptr, nullptr, wheelBackwards, WheelBackwards, { 1 } },
        { nullptr, glitter, nullptr, Vortex, sides },
        { nullptr, nullptr, circle, Ripple, { 0, 0, 0, 0, 0 } },
        { nullptr, glitter, nullptr, Glitter, { Left, Up, Right, Down, Left, Up, Right, Down } },
        { passBy, nullptr, nullptr, Gallery, { Left, Right } },
        { passBy, nullptr, nullptr, Conveyor, { Left, Right } },
        { doors, nullptr, nullptr, Doors, { Vertical, Horizontal } },
        { window, nullptr, nullptr, Window, { Vertical, Horizontal } },
        { flyThrough, nullptr, nullptr, Warp, { In, Out } },
        { flyThrough, nullptr, nullptr, FlyThrough, { In, Out, In, Out } },
        { reveal, nullptr, nullptr, Reveal, { Left, Right } },
        { revealThroughBlack, nullptr, nullptr, RevealThroughBlack, { Left, Right } },
        { nullptr, dissolve, nullptr, Honeycomb, one },
        { passBy, nullptr, nullptr, FerrisWheel, { Left, Right } },
        { flip, nullptr, nullptr, Switch, { Left, Right } },
        { flip, nullptr, nullptr, Flip, { Left, Right } },
        { flash, nullptr, nullptr, Flash, one },
        { nullptr, randomBars, nullptr, Shred, { Vertical, Vertical } },
        { nullptr, dissolve, nullptr, Shred + 2, { 0, 0 } },
        { cube, nullptr, nullptr, Cube, { Left, Up, Right, Down, Left, Up, Right, Down } },
        { room, nullptr, nullptr, Room, { Left, Up, Right, Down, Left, Up, Right, Down } },
        { push, nullptr, nullptr, Pan, sides },
        { fallOver, nullptr, nullptr, FallOver, { Left, Right } },
        { uncover, nullptr, nullptr, Drape, { Left, Right } },
        { curtains, nullptr, nullptr, Curtains, one },
        { uncover, nullptr, nullptr, Wind, { Right, Left } },
        { nullptr, dissolve, nullptr, Prestige, one },
        { nullptr, dissolve, nullptr, Fracture, one },
        { nullptr, dissolve, nullptr, Crush, one },
        { peelOff, nullptr, nullptr, PeelOff, { Left, Right } },
        { curlPage, nullptr, nullptr, CurlPage, { Left, Right } },
        { turnPage, nullptr, nullptr, TurnPage, { Left, Right } },
        { paperPlane, nullptr, nullptr, PaperPlane, { Left, Right } },
        { paperPlane, nullptr, nullptr, Origami, { Left, Right } },
    };
    return families;
}

/// Null when there is none; they fade.
const Family *familyOf(int effect)
{
    // The first row whose range holds the number wins. The table is static and never changed, so
    // the pointer stays valid.
    const auto family = std::find_if(families().begin(), families().end(),
        [&](const Family &f) { return effect >= f.first && effect < f.first + int(f.arguments.size()); });
    return family == families().end() ? nullptr : &*family;
}

}

void paintPart(QPainter *painter, const QImage &image, const QRect &area, int effect, double progress, bool isRest)
{
    const Family *family = familyOf(effect);
    const int argument = family ? family->arguments[size_t(effect - family->first)] : 0;
    // Of things in random order, the rest is like the beginning.
    const bool isRandom = family && (family->rects == dissolve || family->rects == randomBars);
    // Turns the rest at progress p into the arrived part at 1 - p: at 0.3 the first 70 percent of
    // the order are shown, and they dwindle as p grows. exchange() also clears isRest, so the mask
    // is not turned round a second time below.
    if (isRandom && std::exchange(isRest, false))
        progress = 1 - progress;
    // There is no old slide here, and the seed is fixed so that all moments agree on one order.
    const TransitionFrame frame { {}, image, area, effect, progress, 5, {} };
    const Moment moment { painter, frame, area, qBound(0.0, progress, 1.0) };
    if (family && family->rects) {
        Rects parts = family->rects(moment, argument);
        if (isRest) {
            // Taking the parts away from the area leaves a region of rectangles that do not
            // overlap, so each pixel of the image is drawn once.
            QRegion rest(area);
            for (const QRect &part : parts)
                rest -= part;
            parts.assign(rest.begin(), rest.end());
        }
        for (const QRect &part : parts)
            moment.drawPart(image, part);
        // Left before save(), so there is nothing to restore.
        return;
    }
    painter->save();
    if (family && family->path) {
        QPainterPath path = family->path(moment, argument);
        if (isRest) {
            QPainterPath whole;
            whole.addRect(area);
            path = whole.subtracted(path);
        }
        // Narrows the clip of the caller and does not replace it.
        painter->setClipPath(path, Qt::IntersectClip);
        moment.draw(image);
    } else if (family && family->draw == cover) {
        painter->setClipRect(area, Qt::IntersectClip);
        // An arriving object moves from -1 to 0. The rest goes from 0 back to -1, out on the side
        // where it came in.
        moment.draw(image, moment.shift(argument, isRest ? -moment.t : moment.t - 1));
    } else {
        // Other drawing bodies paint two whole slides and cannot show a lone object, so it fades.
        // Multiplying respects the opacity already set: 0.5 becomes 0.2 at t = 0.4, or 0.3 for the
        // rest.
        painter->setOpacity(painter->opacity() * (isRest ? 1 - moment.t : moment.t));
        moment.draw(image);
    }
    painter->restore();
}

void paintTransition(QPainter *painter, const TransitionFrame &frame)
{
    const Moment moment { painter, frame, frame.area, qBound(0.0, frame.progress, 1.0) };
    // A morph goes before the effect number, which is then not looked at.
    if (frame.morph)
        return frame.morph->paint(painter, frame.area, moment.t);
    const Family *family = familyOf(frame.effect);
    if (!family)
        return fade(moment, 0);
    const int argument = family->arguments[size_t(frame.effect - family->first)];
    painter->save();
    // Bodies shift, turn and enlarge slides beyond their edges; the clip keeps that inside the
    // area.
    painter->setClipRect(frame.area, Qt::IntersectClip);
    if (family->draw) {
        family->draw(moment, argument);
    } else {
        moment.draw(frame.from);
        if (family->rects) {
            for (const QRect &part : family->rects(moment, argument))
                moment.drawPart(frame.to, part);
        } else {
            // Without smoothing, the edge of the mask does not mix the two slides in a pixel.
            painter->setRenderHint(QPainter::Antialiasing, false);
            painter->setClipPath(family->path(moment, argument), Qt::IntersectClip);
            moment.draw(frame.to);
        }
    }
    painter->restore();
}

int randomTransition(unsigned seed)
{
    constexpr int choices[] = { Blinds, Blinds + 1, Checkerboard, Checkerboard + 1, Cover, Cover + 1, Cover + 2, Cover + 3,
        Dissolve, Uncover, Uncover + 2, RandomBars, RandomBars + 1, Strips, Strips + 3, Wipe, Wipe + 1, Wipe + 2, Wipe + 3, BoxOut,
        BoxIn, Split, Split + 2, Circle, Diamond, Comb, Comb + 1, FadeSmoothly, Plus, Push, Push + 1, Push + 2, Push + 3, Wedge,
        Wheel, Wheel + 3 };
    // The same seed gives the same choice. Seed 0 makes the generator yield 48271, which modulo
    // the 36 entries is 31: Push + 2.
    return choices[std::minstd_rand(seed + 1)() % std::size(choices)];
}

bool isInstantTransition(int effect)
{
    // There is no moment between the slides to paint, so ask this before painting.
    return effect == None || effect == Cut;
}
