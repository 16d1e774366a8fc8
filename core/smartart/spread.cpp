/*
 * Works out new rectangles for a changed number of siblings from the pattern that their old
 * rectangles show. spread deals with single and nested ones first, then tries a circle around
 * above, a line, rows, and at last a circle without a middle; the first pattern that matches wins,
 * and an empty answer says that none did. Lines and rows are told from left to right only: seen
 * turns the input into that direction and back turns the answer round again. What a pattern gives
 * then passes through fitted, which shrinks it into the room. alongWay needs no pattern, only two
 * old places.
 */
#include "core/smartart/spread.h"

#include <QLineF>
#include <QtMath>

#include <algorithm>
#include <cmath>
#include <optional>

namespace drawing::smartart {

namespace {

using Places = std::vector<QRectF>;

// Null for an empty list, since the union starts from a null rectangle, which adds nothing itself.
QRectF all(const Places &places)
{
    QRectF all;
    for (const QRectF &place : places)
        all |= place;
    return all;
}

QRectF around(const QPointF &middle, const QSizeF &size)
{
    return { middle - QPointF(size.width(), size.height()) / 2, size };
}

// Swaps the axes, so that down becomes right: 30 x 10 at (1, 2) becomes 10 x 30 at (2, 1). Done
// twice, it gives the first place again.
QRectF transposed(const QRectF &place)
{
    return { place.y(), place.x(), place.height(), place.width() };
}

// About the line x = 0, so the old right edge makes the new left one: 10 to 30 becomes -30 to -10.
// This undoes itself too.
QRectF mirrored(const QRectF &place)
{
    return { -place.right(), place.y(), place.width(), place.height() };
}

/// The same in other coordinates, so that every pattern is told for one direction only.
Siblings seen(const Siblings &siblings, QRectF (*way)(const QRectF &))
{
    Siblings other = siblings;
    for (Places *places : { &other.before, &other.now })
        std::transform(places->begin(), places->end(), places->begin(), way);
    // Null means "not given" for both and has to stay null, because the patterns ask for it.
    for (QRectF *place : { &other.room, &other.above })
        *place = place->isNull() ? *place : way(*place);
    return other;
}

bool fills(double length, double room)
{
    constexpr double Nearly = 0.98;
    return length > room * Nearly;
}

/// How much of what is free lies before them.
double lead(const Siblings &siblings, const QRectF &old)
{
    constexpr double Tiny = 0.02;
    // Without a room they grow away from what they belong to: 0 holds their left edge when it lies
    // to the left, 1 the right edge when it lies to the right. When its centre is within their
    // width they grow to both sides.
    if (siblings.room.isNull()) {
        const QRectF &above = siblings.above;
        return above.isNull() || (above.center().x() >= old.left() && above.center().x() <= old.right()) ? 0.5 : above.center().x() < old.left() ? 0 : 1;
    }
    // A room from 0 to 100 with old places from 10 to 70 has 10 free before and 30 after, which
    // gives 0.25. With next to nothing free the sides tell nothing, and they count as centred.
    const double before = std::max(0.0, old.left() - siblings.room.left()), after = std::max(0.0, siblings.room.right() - old.right());
    return before + after > siblings.room.width() * Tiny ? before / (before + after) : 0.5;
}

enum class Line { None, Level, Winding };

/// Whether they follow each other from left to right; every other one may stand higher.
Line lineOf(const Places &before)
{
    const QRectF old = all(before);
    double thickest = 0;
    for (const QRectF &place : before)
        thickest = std::max(thickest, place.height());
    constexpr double NearPart = 0.25, TinyPart = 0.001;
    const auto isNear = [&](double a, double b) { return std::abs(a - b) < thickest * NearPart; };
    bool isLevel = true, isWinding = before.size() > 2;
    for (size_t i = 1; i < before.size(); ++i) {
        const QRectF &place = before[i], &first = before[0];
        // Each centre must lie further right than the one before. slope relies on this when it
        // divides by the distance between the first centre and the last.
        if (place.center().x() <= before[i - 1].center().x() + old.width() * TinyPart)
            return Line::None;
        // One shared edge is enough, so places of unlike heights that stand on one ground are
        // level too. The comparison is with the first, not the neighbour, so that small steps
        // can't add up.
        isLevel = isLevel && (isNear(place.center().y(), first.center().y()) || isNear(place.top(), first.top()) || isNear(place.bottom(), first.bottom()));
        // From the third on, each must stand as high as the one two before it. Two alone can't
        // show this, hence the size asked for above.
        isWinding = isWinding && (i < 2 || isNear(place.center().y(), before[i - 2].center().y()));
    }
    return isLevel ? Line::Level : isWinding ? Line::Winding : Line::None;
}

/// Layers of a pyramid and the like: how much higher each is than the one before; 0 when they don't grow evenly.
double slope(const Places &before)
{
    const size_t count = before.size();
    const double grown = count > 1 ? before.back().height() - before.front().height() : 0;
    constexpr double LeastPart = 0.1;
    // A difference under a tenth of the first height counts as equal heights.
    if (count < 2 || std::abs(grown) < before.front().height() * LeastPart)
        return 0;
    for (size_t i = 0; i < count; ++i) {
        // The height this one would have if all grew by equal steps: between 10 and 30, the second
        // of three should have 20, and may miss it by 2.
        const double even = before.front().height() + grown * double(i) / double(count - 1);
        if (std::abs(before[i].height() - even) > std::abs(grown) * LeastPart || std::abs(before[i].center().y() - before[0].center().y()) > std::abs(grown) * LeastPart)
            return 0;
    }
    // Height per unit of way, below 0 when they shrink to the right. Heights of 10 and 30 with
    // centres 40 apart give 0.5.
    return grown / (before.back().center().x() - before.front().center().x());
}

/// From left to right; gaps and heights stay.
Places inLine(const Siblings &siblings, Line line = Line::Level)
{
    const Places &before = siblings.before;
    const QRectF old = all(before), room = siblings.room.isNull() ? old : siblings.room;
    std::vector<double> gaps;
    for (size_t i = 1; i < before.size(); ++i)
        gaps.push_back(before[i].left() - before[i - 1].right());
    // The middle one of the sorted gaps is taken, so a single odd gap doesn't count. Overlapping
    // places give gaps below 0, which are kept as they are.
    std::sort(gaps.begin(), gaps.end());
    constexpr double UsualGap = 0.1;
    const double gap = gaps.empty() ? old.width() * UsualGap : gaps[gaps.size() / 2];
    // The whole length before any scaling. It needs at least one place in now, which spread has
    // checked.
    double length = gap * double(siblings.now.size() - 1), height = 0;
    for (const QRectF &place : siblings.now) {
        length += place.width();
        height = std::max(height, place.height());
    }
    double factor = 1, flatter = 1;
    if (!siblings.room.isNull()) {
        // Those that filled the room go on filling it.
        factor = fills(old.width(), room.width()) ? room.width() / length : std::min(1.0, room.width() / length);
        // Heights may only shrink here, unless the form is kept: then both directions share the
        // smaller factor, which can be above 1 if the old ones filled the room.
        flatter = std::max(room.height(), old.height()) / height;
        flatter = siblings.keepForm ? flatter : std::min(1.0, flatter);
    }
    if (siblings.keepForm)
        factor = flatter = std::min(factor, flatter);
    const double share = lead(siblings, old);
    // The share tells how much of the difference goes before them. Without a room, an old width of
    // 100 and a length of 140 with share 0.5 start 20 further left and end 20 further right.
    double at = siblings.room.isNull() ? old.left() + (old.width() - length) * share : room.left() + (room.width() - length * factor) * share;
    const double growth = line == Line::Level ? slope(before) : 0;
    Places places;
    for (const QRectF &place : siblings.now) {
        // In a winding line the first two old places give the two heights, and the new ones take
        // them in turn, whatever height they came with.
        const double middle = line == Line::Winding ? before[places.size() % 2].center().y() : place.center().y(), width = place.width() * factor;
        double thickness = place.height() * flatter;
        // The height is read off the old slope at the layer's thick side, the right one when they
        // grow and the left one when they shrink. With growth 0.5 and an old last layer 30 high
        // that ended at 100, a layer ending at 80 gets 20.
        if (growth > 0)
            thickness = before.back().height() + growth * (at + width - before.back().right());
        else if (growth < 0)
            thickness = before.front().height() + growth * (at - before.front().left());
        // Distances from the old middle line shrink like the heights, so a winding line gets
        // flatter as a whole.
        const double centre = old.center().y() + (middle - old.center().y()) * flatter;
        places.emplace_back(at, centre - thickness / 2, width, thickness);
        at += width + gap * factor;
    }
    return places;
}

/// Once around a point, in even steps.
std::optional<Places> inCircle(const Siblings &siblings)
{
    const size_t had = siblings.before.size(), count = siblings.now.size();
    QPointF middle;
    for (const QRectF &place : siblings.before)
        middle += place.center() / double(had);
    // Two are only a circle with something in their middle.
    const QRectF old = all(siblings.before), &above = siblings.above;
    const QPointF away = above.center() - middle;
    constexpr double Near = 0.1;
    // The middle has to lie within a tenth of the old width and height from the mean of the
    // centres.
    const bool hasMiddle = !above.isNull() && std::abs(away.x()) < old.width() * Near && std::abs(away.y()) < old.height() * Near;
    if (had < 3 && !hasMiddle)
        return {};
    const auto angle = [&middle](const QRectF &place) { return QLineF(middle, place.center()).angle(); };
    const auto radius = [&middle](const QRectF &place) { return QLineF(middle, place.center()).length(); };
    const double usual = radius(siblings.before[0]), start = angle(siblings.before[0]);
    // The shorter way round, from -180 to 180 degrees; its sign tells in which direction they go.
    const double step = std::remainder(angle(siblings.before[1]) - start, 360);
    constexpr double NearDegrees = 8, NearPart = 0.1;
    // Five must be about 72 degrees apart, so 64 to 80 passes. Two on opposite sides have 180.
    if (std::abs(std::abs(step) - 360.0 / double(had)) > NearDegrees)
        return {};
    for (size_t i = 0; i < had; ++i) {
        // Angles are compared with the first one plus i steps, and remainder keeps a turn past 360
        // from looking like a large difference.
        if (std::abs(radius(siblings.before[i]) - usual) > usual * NearPart
            || std::abs(std::remainder(angle(siblings.before[i]) - start - step * double(i), 360)) > NearDegrees)
            return {};
    }
    // Neighbours on a circle are 2 r sin(180° / n) apart, and sizes follow that distance while the
    // radius stays: from four to six it is 0.5 / 0.707, about 0.71. Fewer ones grow. One counts as
    // two, since its sine would be 0.
    const double factor = std::sin(M_PI / double(std::max<size_t>(2, count))) / std::sin(M_PI / double(had));
    Places places;
    for (const QRectF &place : siblings.now) {
        const double turn = qDegreesToRadians(start + (step < 0 ? -360.0 : 360.0) / double(count) * double(places.size()));
        // QLineF counts angles against the clock, while y grows downwards here, hence the minus.
        const QPointF way(std::cos(turn), -std::sin(turn));
        places.push_back(around(count == 1 ? middle : middle + way * usual, place.size() * factor));
    }
    return places;
}

/// Row after row from left to right, or to and fro.
std::optional<Places> inRows(const Siblings &siblings)
{
    const Places &before = siblings.before;
    const size_t had = before.size(), count = siblings.now.size();
    const QRectF old = all(before);
    QSizeF size;
    for (const QRectF &place : before)
        size = size.expandedTo(place.size());
    size_t columns = 1;
    // The first row ends where a centre lies half a height or more away from the first one.
    while (columns < had && std::abs(before[columns].center().y() - before[0].center().y()) < size.height() / 2)
        ++columns;
    // One column, or a single row with nothing below it, is no grid.
    if (columns < 2 || columns >= had)
        return {};
    // To and fro: the second row begins under the end of the first.
    const bool turns = std::abs(before[columns].center().x() - before[columns - 1].center().x()) < size.width() / 10;
    for (size_t i = 1; i < had; ++i) {
        const QPointF way = before[i].center() - before[i - 1].center();
        const bool isNewRow = i % columns == 0, isBack = turns && (i / columns) % 2;
        // A new row must go down by half a height at least. Within a row the height stays about
        // the same and the way leads right, or left in each second row when they turn.
        if (isNewRow ? way.y() < size.height() / 2 : std::abs(way.y()) > size.height() / 2 || (isBack ? way.x() >= 0 : way.x() <= 0))
            return {};
    }
    // Around something that stays, the others keep their corners.
    if (count <= had && !siblings.above.isNull())
        return Places(before.begin(), before.begin() + long(count));
    // Measured between cells of the largest width and height, so the gaps are below 0 where cells
    // overlap.
    const double gap = before[1].center().x() - before[0].center().x() - size.width(), rowGap = before[columns].center().y() - before[0].center().y() - size.height();
    const size_t oldRows = (had + columns - 1) / columns;
    // Seven in three columns have their last row begin at index 6; if that one stands further
    // right than the first, short rows are centred. A full last row can't tell, and is taken as
    // centred.
    const bool isCentred = !turns && (had % columns == 0 || before[(oldRows - 1) * columns].center().x() > before[0].center().x() + size.width() / 10);
    const QRectF room = siblings.room.isNull() ? QRectF() : siblings.room | old;
    // Only those that filled the room in one direction may grow, and to twice the size at most.
    const double most = !room.isNull() && (fills(old.width(), room.width()) || fills(old.height(), room.height())) ? 2 : 1;
    const auto sizeOf = [&](size_t across) {
        const double rows = double((count + across - 1) / across);
        return QSizeF(double(across) * (size.width() + gap) - gap, rows * (size.height() + rowGap) - rowGap);
    };
    const auto factorOf = [&](size_t across) {
        const QSizeF needed = sizeOf(across);
        return room.isNull() ? 1 : std::min({ most, room.width() / needed.width(), room.height() / needed.height() });
    };
    // Another column comes only when the old grid has no free cell left and the wider one allows
    // larger shapes. Without a room both factors are 1, so the columns stay.
    if (count > columns * oldRows && factorOf(columns + 1) > factorOf(columns))
        ++columns;
    columns = std::min(columns, count);
    const double factor = factorOf(columns);
    const QRectF area = around(old.center(), sizeOf(columns) * factor);
    Places places;
    for (size_t i = 0; i < count; ++i) {
        // With three columns that turn, index 3 begins the second row in column 2 and index 5 ends
        // it in column 0.
        const size_t row = i / columns, inRow = std::min(columns, count - row * columns), column = turns && row % 2 ? columns - 1 - i % columns : i % columns;
        // Half of the empty cells go before a short row: two in a row of three start half a cell
        // further right.
        const double free = isCentred ? double(columns - inRow) * (size.width() + gap) / 2 : 0;
        const QPointF corner(free + double(column) * (size.width() + gap), double(row) * (size.height() + rowGap));
        const QPointF middle = area.topLeft() + (corner + QPointF(size.width(), size.height()) / 2) * factor;
        // Each keeps its own proportions and is centred in its cell.
        places.push_back(around(middle, siblings.now[i].size() * factor));
    }
    return places;
}

Places back(Places places, QRectF (*way)(const QRectF &))
{
    std::transform(places.begin(), places.end(), places.begin(), way);
    return places;
}

enum class Form { Kept, Free };

/// All smaller, when some would reach out of the room.
Places fitted(Places places, const Siblings &siblings, Form form = Form::Kept)
{
    if (siblings.room.isNull() || places.empty())
        return places;
    // The old places belong to the room here, so siblings that already reached out of it aren't
    // made smaller for that.
    const QRectF room = siblings.room | all(siblings.before), now = all(places);
    double across = std::min(1.0, room.width() / now.width()), down = std::min(1.0, room.height() / now.height());
    if (form == Form::Kept)
        across = down = std::min(across, down);
    const QSizeF size(now.width() * across, now.height() * down);
    const QPointF middle = now.center() - QPointF(size.width(), size.height()) / 2;
    // They shrink about their own centre and are then pushed inside. The inner max keeps the upper
    // bound from falling below the lower one through rounding, which clamp doesn't allow.
    const QPointF corner(std::clamp(middle.x(), room.left(), std::max(room.left(), room.right() - size.width())),
        std::clamp(middle.y(), room.top(), std::max(room.top(), room.bottom() - size.height())));
    for (QRectF &place : places)
        place = QRectF(corner.x() + (place.x() - now.x()) * across, corner.y() + (place.y() - now.y()) * down, place.width() * across, place.height() * down);
    return places;
}

}

bool areNested(const std::vector<QRectF> &places)
{
    // Only the first two are looked at; one must hold the centre of the other.
    return places.size() > 1 && (places[0].contains(places[1].center()) || places[1].contains(places[0].center()));
}

std::vector<QRectF> alongWay(const Siblings &siblings)
{
    const Places &before = siblings.before;
    if (before.size() < 2)
        return siblings.now;
    const double last = double(before.size() - 1), count = double(siblings.now.size());
    // More places on the same way get smaller: from three to five it is 2 / 4, so half as large.
    // Nested ones keep their size, as they don't stand beside each other.
    const double factor = !areNested(before) ? std::min(1.0, last / std::max(1.0, count - 1)) : 1;
    Places places;
    for (size_t i = 0; i < siblings.now.size(); ++i) {
        // Position on the way, counted in old places: with three before and four now, the second
        // is at 0.67, two thirds of the way from the first to the second old one. A single one
        // stands halfway.
        const double at = count > 1 ? double(i) * last / (count - 1) : last / 2;
        // The last position has no old place after it, so it is taken as the end of the last
        // stretch, with part 1.
        const size_t from = std::min(size_t(at), before.size() - 2);
        const QRectF &a = before[from], &b = before[from + 1];
        const double part = at - double(from);
        places.push_back(around(QLineF(a.center(), b.center()).pointAt(part), (a.size() * (1 - part) + b.size() * part) * factor));
    }
    return places;
}

std::vector<QRectF> spread(const Siblings &siblings)
{
    if (siblings.before.empty() || siblings.now.empty())
        return siblings.now;
    const Form form = siblings.keepForm ? Form::Kept : Form::Free;
    if (siblings.before.size() == 1 && siblings.now.size() == 1)
        return fitted(siblings.now, siblings, form);
    if (siblings.before.size() == 1) {
        // A single one tells no direction, but where there is room for more.
        const QRectF &only = siblings.before.front(), &above = siblings.above;
        // Their heights overlap, so it lies to the left or right of the single one, and the others
        // are stacked downwards.
        const bool isAside = !above.isNull() && above.top() < only.bottom() && only.top() < above.bottom();
        // The direction in which more of them have room wins: a room of 100 x 90 holds two of 50 x
        // 30 across but three down.
        const bool isDown = siblings.room.isNull() ? isAside : siblings.room.height() / only.height() > siblings.room.width() / only.width();
        return fitted(isDown ? back(inLine(seen(siblings, transposed)), transposed) : inLine(siblings), siblings, form);
    }
    if (areNested(siblings.before))
        return {};
    // Before the lines, because two on opposite sides of their middle would pass for a line as
    // well.
    if (const auto circle = siblings.above.isNull() ? std::nullopt : inCircle(siblings))
        return fitted(*circle, siblings);
    const auto turned = [](const QRectF &place) { return mirrored(transposed(place)); };
    // Undoes turned, so its two steps run in reverse order.
    const auto unturned = [](const QRectF &place) { return transposed(mirrored(place)); };
    // Right, left, down and up, each with the way there and the way back. The order matters, as
    // the first that matches is taken.
    const struct {
        QRectF (*there)(const QRectF &), (*back)(const QRectF &);
    } ways[] = { { [](const QRectF &place) { return place; }, [](const QRectF &place) { return place; } }, { mirrored, mirrored },
        { transposed, transposed }, { turned, unturned } };
    for (const auto &way : ways) {
        const Siblings own = seen(siblings, way.there);
        if (const Line line = lineOf(own.before); line != Line::None)
            return fitted(back(inLine(own, line), way.back), siblings, form);
    }
    // Lines are tried in all four directions before any rows. A grid keeps its proportions
    // whatever keepForm says.
    for (const auto &way : ways) {
        if (const auto rows = inRows(seen(siblings, way.there)))
            return fitted(back(*rows, way.back), siblings);
    }
    // This decides where above is null; otherwise the same question was already answered with no.
    // Four on the corners of a square, told clockwise from the top left, never get here, as they
    // pass for rows that turn.
    const auto circle = inCircle(siblings);
    return circle ? fitted(*circle, siblings) : Places();
}

}
