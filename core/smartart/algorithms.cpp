// How the nodes of layout definitions arrange what lies in them.
#include "core/base/budget.h"
#include "core/smartart/box.h"

#include <QtMath>

#include <algorithm>
#include <numeric>

namespace drawing::smartart {

namespace {

/// What a box says of its own size, such as that its height follows from its width.
void takeOwnSize(Box &box)
{
    // Only constraints that take one side from the other count, for the box itself. With w 50, one
    // for h that refers to w with fact 0.6 gives 30; without fact both are equal. They are taken
    // in order, so a later one sees what an earlier one set.
    for (const Element *constraint : box.constraints) {
        const QString type = constraint->attribute("type"), reach = constraint->attribute("for");
        const QString reference = constraint->attribute("refType");
        const bool isSize = type == QLatin1String("w") || type == QLatin1String("h");
        if (isSize && (reach.isEmpty() || reach == QLatin1String("self")) && !reference.isEmpty() && reference != type)
            box.values.insert(type, box.value(reference) * constraint->number("fact", 1));
    }
}

std::vector<Box *> inside(const Box &box)
{
    std::vector<Box *> children;
    for (const auto &child : box.children)
        children.push_back(child.get());
    return children;
}

/// Composites on a circle that don't say how high they are end with what lies in them.
void takeHeightOfContent(Box &box, const PointAxes &axes)
{
    if (box.algorithm != QLatin1String("composite") || box.values.contains(QStringLiteral("h")))
        return;
    // A constraint that takes h from another h without refFor already says how high the box is, so
    // the content doesn't decide.
    const bool followsOwn = std::any_of(box.constraints.begin(), box.constraints.end(), [](const Element *constraint) {
        return constraint->attribute("type") == QLatin1String("h") && constraint->attribute("refType") == QLatin1String("h")
            && constraint->attribute("refFor").isEmpty();
    });
    if (followsOwn)
        return;
    // Goes before the loop, which reads the heights that the children hold by then; a child
    // without one counts as 0.
    applyConstraints(box, axes);
    double highest = 0;
    for (const Box *child : inside(box))
        highest = std::max(highest, child->values.value(QStringLiteral("h")));
    // If no child has a height, the box is left without one rather than with 0.
    if (highest > 0)
        box.values.insert(QStringLiteral("h"), highest);
}

/// Those of boxes that find the places by themselves.
std::vector<Box *> flowing(const Box &box)
{
    // Lines, rows and circles call this instead of inside, because they add up or compare the
    // sizes of the children at once.
    const std::vector<Box *> children = inside(box);
    for (Box *child : children)
        takeOwnSize(*child);
    return children;
}

/// As much of its size as it will use: some keep their proportions.
QSizeF naturalSize(const Box &box)
{
    // ar is width by height: with 2, a box of 40 by 40 uses only 40 by 20. Without it, or with 0,
    // the whole size counts.
    const double ratio = box.parameter("ar", "0").toDouble();
    return ratio > 0 ? QSizeF(ratio, 1).scaled(box.size(), Qt::KeepAspectRatio) : box.size();
}

/// Whether one side follows from the other, so that both shrink together.
bool keepsForm(const Box &box)
{
    // True for a constraint that takes w from h or h from w; isOwn tells whether it speaks of this
    // box.
    const auto tells = [](const Element *constraint, auto &&isOwn) {
        const QString type = constraint->attribute("type"), reference = constraint->attribute("refType");
        const auto isSide = [](const QString &each) { return each == QLatin1String("w") || each == QLatin1String("h"); };
        return isSide(type) && isSide(reference) && type != reference && isOwn(*constraint);
    };
    const auto ofItself = [](const Element &constraint) {
        const QString reach = constraint.attribute("for");
        return reach.isEmpty() || reach == QLatin1String("self");
    };
    // The parent can say it for its children by name. Both names must be this box's, or the side
    // would follow from some other child.
    const auto ofTheLine = [&box](const Element &constraint) {
        return constraint.attribute("for") == QLatin1String("ch") && constraint.attribute("refFor") == QLatin1String("ch")
            && constraint.attribute("forName") == box.name && constraint.attribute("refForName") == box.name;
    };
    // A fixed ratio, a constraint of the box or one of its parent is enough. placeLine then
    // shrinks length and thickness by the same factor.
    return box.parameter("ar", "0").toDouble() > 0
        || std::any_of(box.constraints.begin(), box.constraints.end(), [&](const Element *own) { return tells(own, ofItself); })
        || (box.parent && std::any_of(box.parent->constraints.begin(), box.parent->constraints.end(), [&](const Element *own) { return tells(own, ofTheLine); }));
}

/// Millimetres within which two lengths are the same.
constexpr double Tiny = 0.001;

/// They are as thick as the shapes around them have become.
void scaleConnectors(const Box &box, double factor)
{
    // Goes over direct children only; connectors deeper down belong to the boxes that hold them.
    for (const auto &child : box.children) {
        if (child->isConnector())
            child->scale(factor);
    }
}

/// Where a row lies in what is left over.
double aligned(const QString &how, double room)
{
    // Words other than these four, such as ctr and mid, mean the middle: of 10 left over, 5 go
    // before the row.
    return how == QLatin1String("l") || how == QLatin1String("t") ? 0
        : how == QLatin1String("r") || how == QLatin1String("b")  ? room
                                                                   : room / 2;
}

void placeComposite(Box &box)
{
    // l and t count from the box's own corner, so that corner is added. Nothing keeps a child from
    // reaching beyond the box.
    for (Box *child : inside(box))
        child->place = QRectF(box.place.topLeft() + QPointF(child->value("l"), child->value("t")), child->size());
}

/// How far rules let the child lose length before everything gets smaller; 1: not at all.
double leastPart(const Box &box, const Box &child, const QString &type)
{
    // The first rule that fits decides, and one without forName fits every child. The limit of
    // 0.01 keeps a length from vanishing.
    for (const Element *rule : box.rules) {
        const QString name = rule->attribute("forName");
        if (rule->attribute("type") == type && rule->attribute("for") == QLatin1String("ch") && (name.isEmpty() || name == child.name))
            return std::clamp(rule->number("fact", 1), 0.01, 1.0);
    }
    return 1;
}

// Takes the excess only from children whose rules allow it. Take 60 and 40 in a room of 80, where
// only the 40 may shrink: part is (40 - 20) / 40 = 0.5, so it ends with 20. If its rule allows no
// less than 0.8 it keeps 32, and placeLine shrinks the whole line for the rest.
void shortenByRules(const Box &box, const std::vector<Box *> &line, const QString &type, double room)
{
    double length = 0, soft = 0;
    for (const Box *child : line) {
        length += child->value(type);
        soft += leastPart(box, *child, type) < 1 ? child->value(type) : 0;
    }
    // Also keeps the division below from a soft length of zero.
    if (length <= room || soft <= Tiny)
        return;
    const double part = std::max(0.0, (soft - (length - room)) / soft);
    for (Box *child : line) {
        const double least = leastPart(box, *child, type);
        if (least < 1)
            child->values.insert(type, child->value(type) * std::max(part, least));
    }
}

/// Rules let some boxes grow until their texts have room.
void growWithText(Box &box, const PointAxes &axes)
{
    // Meant are rules for the box's own height without an upper end; a rule with for speaks of
    // others and doesn't count.
    const bool grows = std::any_of(box.rules.begin(), box.rules.end(), [](const Element *rule) {
        return rule->attribute("type") == QLatin1String("h") && rule->attribute("val") == QLatin1String("INF") && rule->attribute("for").isEmpty();
    });
    const double text = box.value("primFontSz");
    if (!grows || box.shown.empty() || text <= 0)
        return;
    // A provisional place of the present size, set before the height of the text is asked for.
    // placeLine gives the final one.
    box.place = QRectF({}, box.size());
    box.values.insert(QStringLiteral("h"), std::max(box.value("h"), textHeight(box, axes, box.root().font, text)));
}

/// How much longer or shorter people made a box of a line, or the longest in it.
double stretchOf(const Box &box, bool isDown)
{
    // A seen box answers for itself, with at least 0.01, and one that is neither seen nor has
    // children counts as 1. Otherwise the longest within decides.
    if (box.isSeen() || box.children.empty())
        return box.isSeen() ? std::max(0.01, box.changed(isDown ? "custScaleY" : "custScaleX", 1)) : 1;
    double longest = 0;
    for (const auto &child : box.children)
        longest = std::max(longest, stretchOf(*child, isDown));
    return longest;
}

/// Whether people took the box, or one in it, out of its line.
bool isMovedAway(const Box &box, bool isDown)
{
    constexpr double Far = 2; // of its size
    // Both shifts add up: 1.5 and 1 take a box out of its line, 1.5 and -1 don't.
    const double way = box.changed(isDown ? "custLinFactY" : "custLinFactX", 0)
        + box.changed(isDown ? "custLinFactNeighborY" : "custLinFactNeighborX", 0);
    return std::abs(way) > Far || std::any_of(box.children.begin(), box.children.end(), [&](const auto &child) { return isMovedAway(*child, isDown); });
}

/// One behind the other, all smaller when there is no room for them.
void placeLine(Box &box, const PointAxes &axes)
{
    const QString direction = box.parameter("linDir", "fromL");
    const bool isDown = direction == QLatin1String("fromT") || direction == QLatin1String("fromB");
    const bool isBack = direction == QLatin1String("fromR") || direction == QLatin1String("fromB");
    std::vector<Box *> line = flowing(box);
    // With the order turned, everything below can lay out from the left or from the top, whatever
    // the direction.
    if (isBack)
        std::reverse(line.begin(), line.end());
    // Must come before lengths are added up, as it changes heights. Only lines that run down can
    // use the greater height as length.
    for (Box *child : line) {
        if (isDown)
            growWithText(*child, axes);
    }
    const double gap = box.value("sibSp");
    const double room = isDown ? box.place.height() : box.place.width();
    const double side = isDown ? box.place.width() : box.place.height();
    // The gaps can't be shortened by rules, so they are taken off the room first: four boxes have
    // three, an empty line none.
    shortenByRules(box, line, isDown ? QStringLiteral("h") : QStringLiteral("w"), room - gap * std::max(0, int(line.size()) - 1));
    double length = 0, across = 0;
    // Where people enlarged one, the others make room.
    const bool isByHand = std::any_of(line.begin(), line.end(), [&](const Box *child) { return isMovedAway(*child, isDown); });
    // Once a box was taken out of the line, the others no longer make room, and each counts with
    // its plain length.
    const auto stretch = [&](const Box &child) { return isByHand ? 1 : stretchOf(child, isDown); };
    for (const Box *child : line) {
        const QSizeF size = naturalSize(*child);
        length += (isDown ? size.height() : size.width()) * stretch(*child);
        across = std::max(across, isDown ? size.width() : size.height());
    }
    length += gap * std::max(0, int(line.size()) - 1);
    // A length of 200 in a room of 100 gives 0.5. The limit of 1 keeps short lines from being
    // blown up, and Tiny keeps empty ones from a division by zero.
    double factor = std::min(1.0, length > Tiny ? room / length : 1), thinner = std::min(1.0, across > Tiny ? side / across : 1);
    const bool isFree = box.parameter("fallback", "1D") == QLatin1String("1D") && std::none_of(line.begin(), line.end(), [](const Box *child) { return keepsForm(*child); });
    // The two factors may differ only where fallback is 1D and no child ties its sides. Otherwise
    // the smaller one holds for both, or forms would be distorted.
    if (!isFree)
        factor = thinner = std::min(factor, thinner);
    // Tells the whole drawing that a line running down had to shrink; Tiny keeps rounding from
    // counting as that.
    if (isDown && factor < 1 - Tiny)
        box.root().isCrowded = true;
    const QString horizontal = box.parameter("horzAlign", "ctr"), vertical = box.parameter("vertAlign", "mid");
    double at = aligned(isDown ? vertical : horizontal, room - length * factor);
    for (Box *child : line) {
        const double width = isDown ? thinner : factor, height = isDown ? factor : thinner;
        // Worked out from the child before the next line scales it; the other way round the factor
        // would count twice.
        const QSizeF natural = naturalSize(*child), size(natural.width() * width, natural.height() * height);
        child->scale(width, height);
        const double free = side - (isDown ? size.width() : size.height());
        // A line that says nothing about its nodes aligns each of them as it aligns itself.
        const double aside = aligned(isDown ? box.parameter("nodeHorzAlign", horizontal.toLatin1().constData())
                                            : box.parameter("nodeVertAlign", vertical.toLatin1().constData()),
            free);
        // It takes its own length later, around its middle.
        const double own = isDown ? size.height() : size.width(), taken = own * stretch(*child), begin = at + (taken - own) / 2;
        // A box of 20 that is stretched by 1.5 takes 30 and begins 5 later. Its place keeps the
        // 20, and growing by 5 at both ends then fills just what was kept free.
        child->place = QRectF(box.place.topLeft() + (isDown ? QPointF(aside, begin) : QPointF(begin, aside)), size);
        at += taken + gap * factor;
    }
    // Each box learns the length of the next one in the direction of the line, and the last one
    // that of the box before it. A box alone has no neighbour and is left as it is.
    for (size_t i = 0; i < line.size() && line.size() > 1; ++i) {
        const QSizeF next = line[i + 1 < line.size() ? i + 1 : i - 1]->place.size();
        line[i]->beside = isDown ? QSizeF(0, next.height()) : QSizeF(next.width(), 0);
    }
}

/// In rows, as many in each as lets them be largest. Boxes for space and connectors lie between two others.
void placeRows(Box &box, const PointAxes &axes)
{
    std::vector<Box *> main;
    QSizeF size;
    double gap = box.value("sibSp"), rowGap = box.value("sp");
    for (Box *child : flowing(box)) {
        // These get no cell of their own. The widest of them widens the gap between the others
        // instead.
        if (axes.at(child->point).kind == PointAxes::After || child->isConnector()) {
            gap = std::max(gap, child->value("w"));
            continue;
        }
        main.push_back(child);
        // Grows to the largest width and the largest height, which may come from different boxes,
        // so that all cells are equal.
        size = size.expandedTo(naturalSize(*child));
    }
    const int count = int(main.size());
    if (!count)
        return;
    const bool isColumn = box.parameter("flowDir", "row") == QLatin1String("col");
    // From here on gap is the distance from left to right and rowGap the one from top to bottom,
    // whichever way the boxes flow.
    if (isColumn)
        std::swap(gap, rowGap);
    int columns = 1;
    double factor = 0;
    const int fixed = box.parameter("bkpt", "endCnv") == QLatin1String("fixed") ? box.parameter("bkPtFixedVal", "2").toInt() : 0;
    // Tries each number of columns and keeps the one that needs the least shrinking. Four boxes of
    // 10 by 10 without gaps in a place of 20 by 20 give 0.5, 1, 0.67 and 0.5, so two columns win.
    // Since a later number must be better by more than Tiny, the smaller one wins a tie.
    for (int wanted = 1; wanted <= count; ++wanted) {
        const int rows = (count + wanted - 1) / wanted;
        const double width = wanted * size.width() + (wanted - 1) * gap, height = rows * size.height() + (rows - 1) * rowGap;
        const double fits = std::min({ 1.0, width > Tiny ? box.place.width() / width : 1, height > Tiny ? box.place.height() / height : 1 });
        // With a fixed break only that number is taken, or count if there are fewer boxes.
        if ((fixed > 0 && wanted == std::min(fixed, count)) || (!fixed && fits > factor + Tiny)) {
            columns = wanted;
            factor = fits;
        }
    }
    // Rounded up: five boxes in two columns need three rows.
    const int rows = (count + columns - 1) / columns;
    const QSizeF cell = size * factor;
    const double height = rows * cell.height() + (rows - 1) * rowGap * factor;
    const QString corner = box.parameter("grDir", "tL");
    const bool isWinding = box.parameter("contDir", "sameDir") == QLatin1String("revDir");
    for (int i = 0; i < count; ++i) {
        // By rows, the fifth box (i is 4) in three columns lies in row 1, column 1. By columns
        // with two rows, it lies in row 0, column 2.
        int row = isColumn ? i % rows : i / columns, column = isColumn ? i / rows : i % columns;
        // The last row may be shorter: five boxes in three columns leave two for it.
        const int inRow = isColumn ? columns : std::min(columns, count - row * columns);
        // Every second row runs backwards, so the flow goes on right below where the row before
        // ended.
        if (isWinding && row % 2)
            column = columns - 1 - column;
        // Centring a short row would break a winding flow, whose next box has to stand under the
        // last one.
        const bool isCentred = box.parameter("off", "ctr") != QLatin1String("off") && !isWinding;
        const double width = (isCentred ? inRow : columns) * (cell.width() + gap * factor) - gap * factor;
        // The distances include the gap, and width has one gap less than columns, which is why one
        // was taken off above.
        double x = (box.place.width() - width) / 2 + column * (cell.width() + gap * factor);
        double y = (box.place.height() - height) / 2 + row * (cell.height() + rowGap * factor);
        // Mirrors the finished position, so a flow that starts at the right or at the bottom needs
        // no reckoning of its own.
        if (corner.endsWith(QLatin1Char('R')))
            x = box.place.width() - x - cell.width();
        if (corner.startsWith(QLatin1Char('b')))
            y = box.place.height() - y - cell.height();
        main[size_t(i)]->scale(factor);
        main[size_t(i)]->place = QRectF(box.place.topLeft() + QPointF(x, y), cell);
    }
    scaleConnectors(box, factor);
}

// Downwards is positive here, so 0 degrees gives (0, -radius) and 90 degrees gives (radius, 0).
QPointF onCircle(double degrees, double radius)
{
    // From the top, clockwise.
    return { radius * std::sin(qDegreesToRadians(degrees)), -radius * std::cos(qDegreesToRadians(degrees)) };
}

QRectF around(const QPointF &middle, const QSizeF &size)
{
    return { middle - QPointF(size.width(), size.height()) / 2, size };
}

// Parts the children into those on the circle and those that only stand for space between them,
// widens the radius until no two boxes touch, then shrinks the whole to the place and centres it.
void placeCircle(Box &box, const PointAxes &axes)
{
    std::vector<Box *> round, between;
    for (Box *child : flowing(box)) {
        // The search for the radius compares sizes, so heights that come from the content must be
        // known by now.
        takeHeightOfContent(*child, axes);
        if (!child->isConnector())
            (axes.at(child->point).kind == PointAxes::After ? between : round).push_back(child);
    }
    Box *middle = nullptr;
    // The first box goes to the middle and no longer counts on the circle, so the others share the
    // full span.
    if (box.parameter("ctrShpMap", "none") == QLatin1String("fNode") && !round.empty()) {
        middle = round.front();
        round.erase(round.begin());
    }
    const int count = int(round.size());
    const double start = box.parameter("stAng", "0").toDouble(), span = box.parameter("spanAng", "360").toDouble();
    const bool isClosed = std::abs(span) >= 360;
    // A closed circle of four has steps of 360 / 4 = 90 degrees. An open arc of 180 has a box at
    // both ends, so four of them are 180 / 3 = 60 apart.
    const double step = count ? span / (isClosed ? count : std::max(1, count - 1)) : 0;
    const double gap = box.value("sibSp");

    // The smallest circle on which no two touch.
    double radius = box.value("diam") / 2;
    const auto isTooClose = [&] {
        // On a closed circle the last box is also compared with the first. With two boxes that
        // would be the same pair again.
        for (int i = 0; i + 1 < count + int(isClosed && count > 2); ++i) {
            const QRectF a = around(onCircle(start + i * step, radius), round[size_t(i)]->size());
            const QRectF b = around(onCircle(start + (i + 1) * step, radius), round[size_t((i + 1) % count)]->size());
            // Round neighbours may come closer than their corners; half the gap on both sides keeps the rest apart.
            const QPointF way = a.center() - b.center();
            const double width = (a.width() + b.width()) / 2 + gap, height = (a.height() + b.height()) / 2 + gap;
            // Boxes must overlap as rectangles and also as ellipses. Two squares of 10 without a
            // gap whose centres are 8 apart both ways overlap at the corners, but hypot(0.8, 0.8)
            // is 1.13, so they pass.
            if (std::abs(way.x()) < width - Tiny && std::abs(way.y()) < height - Tiny
                && std::hypot(way.x() / width, way.y() / height) < 1)
                return true;
        }
        // The box in the middle is held against every one on the circle, with sp as the distance
        // instead of sibSp.
        if (middle) {
            for (int i = 0; i < count; ++i) {
                const QPointF way = onCircle(start + i * step, radius);
                const QSizeF size = (round[size_t(i)]->size() + middle->size()) / 2;
                const double apart = box.value("sp");
                if (std::abs(way.x()) < size.width() + apart - Tiny && std::abs(way.y()) < size.height() + apart - Tiny
                    && std::hypot(way.x() / (size.width() + apart), way.y() / (size.height() + apart)) < 1)
                    return true;
            }
        }
        return false;
    };
    constexpr int PairsOfStep = 5;
    const double most = 1000 * (box.place.width() + box.place.height());
    // Each step adds a fiftieth of the width, at least 1, so the circle can end a little larger
    // than it must be. The search also stops when the budget is used up or the radius passes most,
    // and then boxes may still touch. A box alone without a middle needs no search.
    for (double grow = std::max(1.0, box.place.width() / 50); count > 1 || middle; radius += grow) {
        if (!Budget::take(1 + count / PairsOfStep) || !isTooClose() || radius > most)
            break;
    }

    // Measures the boxes and not the circle, so that an arc can fill the place as well as a full
    // circle.
    QRectF all = middle ? around({}, middle->size()) : QRectF();
    for (int i = 0; i < count; ++i)
        all |= around(onCircle(start + i * step, radius), round[size_t(i)]->size());
    const double factor = std::min({ 1.0, all.width() > Tiny ? box.place.width() / all.width() : 1,
        all.height() > Tiny ? box.place.height() / all.height() : 1 });
    // For an arc the middle of the boxes isn't that of the circle. Taking off the difference
    // centres what is seen.
    const QPointF centre = box.place.center() - all.center() * factor;
    const auto put = [&](Box *child, const QPointF &at) {
        // Scaled first, because the next line takes the size the child has then.
        child->scale(factor);
        child->place = around(centre + at * factor, child->size());
    };
    scaleConnectors(box, factor);
    if (middle)
        put(middle, {});
    const bool isTurned = box.parameter("rotPath", "none") == QLatin1String("alongPath");
    for (int i = 0; i < count; ++i) {
        put(round[size_t(i)], onCircle(start + i * step, radius));
        round[size_t(i)]->rotation = isTurned ? start + i * step : 0;
    }
    // These lie half a step behind their box: with steps of 90 degrees the first is at 45.
    for (int i = 0; i < int(between.size()); ++i)
        put(between[size_t(i)], onCircle(start + (i + 0.5) * step, radius));
}

/// Layers whose sides are one line from the top to the ground.
void placePyramid(Box &box)
{
    const std::vector<Box *> layers = inside(box);
    // At least 1, so a pyramid without layers doesn't divide by zero.
    const double height = box.place.height() / std::max<size_t>(1, layers.size());
    const bool isUpsideDown = box.parameter("linDir", "fromT") == QLatin1String("fromB");
    // The first point stands at the top, unless its words are to run upwards.
    const bool isFromBelow = box.parameter("txDir", "fromT") == QLatin1String("fromB");
    for (size_t i = 0; i < layers.size(); ++i) {
        // row counts from the upper edge and fromTip from the narrow end; they differ only when
        // the tip points down.
        const size_t row = isFromBelow ? layers.size() - 1 - i : i, fromTip = isUpsideDown ? layers.size() - 1 - row : row;
        // Each layer is as wide as its broader edge: three in a width of 90 get 30, 60 and 90 from
        // the tip on.
        const double width = box.place.width() * double(fromTip + 1) / double(layers.size()), top = height * double(row);
        layers[i]->place = QRectF(box.place.left() + (box.place.width() - width) / 2, box.place.top() + top, width, height);
    }
}

}

// Expects box.place to be set. Settles the size of the box, applies its constraints, lets its
// algorithm place the children and then does the same for each of them, so sizes go down the tree
// from the outside in.
void placeBoxes(Box &box, const PointAxes &axes)
{
    const double ratio = box.parameter("ar", "0").toDouble();
    // A box with a fixed ratio gives up part of its place and stays in the middle of it. This
    // comes first, so that the content is measured by what is really used.
    if (ratio > 0 && !box.place.isEmpty()) {
        QSizeF size(ratio, 1);
        size.scale(box.place.size(), Qt::KeepAspectRatio);
        box.place = around(box.place.center(), size);
    }
    const auto takeSize = [&] {
        box.values.insert(QStringLiteral("w"), box.place.width());
        box.values.insert(QStringLiteral("h"), box.place.height());
    };
    // The constraints reckon from w and h, so both must match the place before they are applied.
    takeSize();
    // Inside, everything is measured from the box's own corner.
    for (const char *side : { "l", "t", "r", "b", "ctrX", "ctrY" })
        box.values.remove(QLatin1String(side));
    applyConstraints(box, axes);
    // Once more, so that w and h agree with the place whatever the constraints have put there.
    takeSize();
    const QString &algorithm = box.algorithm;
    // placeHierarchy goes on into its leaves by itself. The loop at the end would place them a
    // second time.
    if (algorithm == QLatin1String("hierRoot") || algorithm == QLatin1String("hierChild")) {
        placeHierarchy(box, axes);
        return;
    }
    // An algorithm that isn't named here is treated as a composite.
    if (algorithm == QLatin1String("lin"))
        placeLine(box, axes);
    else if (algorithm == QLatin1String("snake"))
        placeRows(box, axes);
    else if (algorithm == QLatin1String("cycle"))
        placeCircle(box, axes);
    else if (algorithm == QLatin1String("pyra"))
        placePyramid(box);
    else
        placeComposite(box);
    for (const auto &child : box.children) {
        if (!child->isConnector())
            placeBoxes(*child, axes);
    }
}

// ---- Hierarchies ----

namespace {

/// Boxes with their places from the corner of the area that they need.
struct Area {
    QSizeF size;
    double middle = 0; ///< where the topmost box has its middle, across the direction of growth
    // Places are unscaled until placeHierarchy applies its factor; the boxes stay with the tree.
    std::vector<std::pair<Box *, QRectF>> boxes;

    // Offsets must not be negative: the size grows only to the right and downwards, and what lies
    // left of or above the corner wouldn't be counted.
    void add(const Area &other, const QPointF &offset)
    {
        for (const auto &[box, place] : other.boxes)
            boxes.emplace_back(box, place.translated(offset));
        size = size.expandedTo({ offset.x() + other.size.width(), offset.y() + other.size.height() });
    }
};

class Hierarchy {
public:
    explicit Hierarchy(const PointAxes &axes)
        : m_axes(axes)
    {
    }

    // Goes from the leaves upwards: root and children call it for each of their parts and join the
    // areas that come back. A box that is neither hierRoot nor hierChild is a leaf, whatever lies
    // in it.
    Area measure(Box &box, bool isTop = false)
    {
        // For the topmost box placeBoxes has done so already.
        if (!isTop)
            applyConstraints(box, m_axes);
        if (box.algorithm == QLatin1String("hierRoot"))
            return root(box);
        if (box.algorithm == QLatin1String("hierChild"))
            return children(box);
        const QSizeF size = box.size();
        return { size, size.width() / 2, { { &box, QRectF({}, size) } } };
    }

private:
    // Puts the parts one behind the other with sibSp between them and aligns them across by
    // chAlign. The middle of the result lies halfway between the middles of the first and the last
    // part, where the box above will stand.
    Area children(Box &box)
    {
        const QString direction = box.parameter("linDir", "fromL");
        const bool isDown = direction == QLatin1String("fromT") || direction == QLatin1String("fromB");
        const bool isBack = direction == QLatin1String("fromR") || direction == QLatin1String("fromB");
        const QString align = box.parameter("chAlign", isDown ? "l" : "t");
        std::vector<Area> parts;
        double across = 0;
        for (const auto &child : box.children) {
            if (child->isConnector())
                continue;
            // Measured in the order of the tree and turned round only afterwards. across needs all
            // parts before the first can be aligned.
            parts.push_back(measure(*child));
            across = std::max(across, isDown ? parts.back().size.width() : parts.back().size.height());
        }
        if (isBack)
            std::reverse(parts.begin(), parts.end());
        // That a second direction is given is enough for two columns; which one it is isn't asked.
        if (box.parameters.contains(QStringLiteral("secLinDir")))
            return pairs(parts, box.value("sibSp"));
        Area all;
        double at = 0, first = -1, last = 0;
        for (const Area &part : parts) {
            const double free = across - (isDown ? part.size.width() : part.size.height());
            const double aside = aligned(align, free);
            all.add(part, isDown ? QPointF(aside, at) : QPointF(at, aside));
            const bool isSingle = part.boxes.size() == 1;
            // A single box has its middle at half its length; a larger part says where its topmost
            // box stands. Parts 20 and 40 wide with a gap of 10 and their middles at 10 and 20
            // give 10 and 50, so the box above goes to 30.
            last = at + (isSingle ? (isDown ? part.size.height() : part.size.width()) / 2 : part.middle);
            // No middle is negative here, so -1 can stand for none yet.
            first = first < 0 ? last : first;
            at += (isDown ? part.size.height() : part.size.width()) + box.value("sibSp");
        }
        all.middle = (first + last) / 2;
        return all;
    }

    /// Two columns, with the line that leads down between them.
    static Area pairs(const std::vector<Area> &parts, double gap)
    {
        double left = 0, at = 0;
        // The parts with even numbers go to the left and end at one common line, so their widest
        // must be known first.
        for (size_t i = 0; i < parts.size(); i += 2)
            left = std::max(left, parts[i].size.width());
        Area all;
        for (size_t i = 0; i < parts.size(); i += 2) {
            double height = parts[i].size.height();
            all.add(parts[i], { left - parts[i].size.width(), at });
            if (i + 1 < parts.size()) {
                all.add(parts[i + 1], { left + gap, at });
                // The next pair begins below the higher of the two.
                height = std::max(height, parts[i + 1].size.height());
            }
            at += height + gap;
        }
        all.middle = left + gap / 2;
        return all;
    }

    bool holdsAssistants(const Box &box) const
    {
        return std::any_of(box.children.begin(), box.children.end(), [this](const auto &child) {
            return !child->isConnector() && m_axes.isOfType(child->point, QStringLiteral("asst"));
        });
    }

    // Puts the top box first and each part below it in a row of its own, with sp before each row.
    // It reckons as if everything grew downwards, and put turns each area to its real side when it
    // is added.
    Area root(Box &box)
    {
        Box *top = nullptr;
        std::vector<Box *> below;
        for (const auto &child : box.children) {
            // An empty hierChild would still add a row, and with it an sp for nothing.
            if (child->isConnector() || (child->algorithm == QLatin1String("hierChild") && child->children.empty()))
                continue;
            // The first child that isn't a hierChild becomes the top. A second one of that sort
            // goes below it.
            if (!top && child->algorithm != QLatin1String("hierChild"))
                top = child.get();
            else
                below.push_back(child.get());
        }
        // Assistants come right under the top, before the others. Stable, so that both groups keep
        // the order they have in the tree.
        std::stable_partition(below.begin(), below.end(), [this](const Box *box) { return holdsAssistants(*box); });
        const QString how = box.parameter("hierAlign", "tCtrCh");
        // Everything is laid out downwards, then turned to where the definition wants it.
        const bool isAside = how.startsWith(QLatin1Char('l')) || how.startsWith(QLatin1Char('r'));
        // The parts come back the way they will lie in the end. For l and r, width and height
        // change places for the reckoning, and put swaps x and y to undo it.
        const auto turned = [isAside](const QSizeF &size) { return isAside ? size.transposed() : size; };
        const Area own = top ? measure(*top) : Area();
        const QSizeF rootSize = turned(own.size);
        struct Row {
            Area area;
            QSizeF size;
            double left = 0;
        };
        std::vector<Row> rows;
        double left = 0, right = rootSize.width();
        const bool isStart = how.endsWith(QLatin1Char('L')) || how.endsWith(QLatin1Char('T'));
        const bool isEnd = how.endsWith(QLatin1Char('R')) || how.endsWith(QLatin1Char('B'));
        for (Box *part : below) {
            Row row { measure(*part), {}, 0 };
            row.size = turned(row.area.size);
            // alignOff is kept between 0 and 1: with 0.25, a part is moved in by three quarters of
            // the root's width, without it not at all.
            const double offset = box.values.contains(QStringLiteral("alignOff"))
                ? rootSize.width() * (1 - std::clamp(box.value("alignOff"), 0.0, 1.0))
                : 0;
            // Names that end with CtrDes centre the whole part under the root; the others use the
            // middle that the part reports.
            const double middle = how.endsWith(QLatin1String("CtrDes")) ? row.size.width() / 2 : row.area.middle;
            // Assistants stand beside the line that leads down to all others.
            const bool isBeside = holdsAssistants(*part) && below.size() > 1;
            // Ends half of sp to the left of the root's middle, so the line that leads down has
            // room.
            row.left = isBeside ? rootSize.width() / 2 - row.size.width() - box.value("sp") / 2
                : isStart       ? offset
                : isEnd         ? rootSize.width() - offset - row.size.width()
                                : rootSize.width() / 2 - middle;
            // Measured from the root's left edge and therefore never above 0. It tells how far the
            // widest part reaches out there.
            left = std::min(left, row.left);
            right = std::max(right, row.left + row.size.width());
            rows.push_back(std::move(row));
        }
        // Seen from the end, the root is the last one.
        const bool isBack = how.startsWith(QLatin1Char('b')) || how.startsWith(QLatin1Char('r'));
        // The whole length must be known before turning back. A root of 10, an sp of 5 and a row
        // of 20 make 35: seen from the end, the root begins at 35 - 0 - 10 = 25 and the row at 35
        // - 15 - 20 = 0.
        const double length = std::accumulate(rows.begin(), rows.end(), rootSize.height(), [&](double sum, const Row &row) { return sum + box.value("sp") + row.size.height(); });
        Area all;
        double at = rootSize.height();
        const auto put = [&](const Area &area, double x, double y, double height) {
            const double from = isBack ? length - y - height : y;
            all.add(area, isAside ? QPointF(from, x) : QPointF(x, from));
        };
        // Taking off left moves everything to 0 or beyond, as Area::add needs it. A root 20 wide
        // over a part 60 wide with its middle at 30 gives -20, so the root begins at 20 and the
        // part at 0.
        put(own, -left, 0, rootSize.height());
        for (const Row &row : rows) {
            at += box.value("sp");
            put(row.area, row.left - left, at, row.size.height());
            at += row.size.height();
        }
        all.middle = rootSize.width() / 2 - left;
        return all;
    }

    const PointAxes &m_axes;
};

}

// Measures the whole tree in its natural size first, then shrinks all leaves by one common factor
// and centres them. The factor can only be known after measuring, which is why nothing is placed
// on the way.
void placeHierarchy(Box &box, const PointAxes &axes)
{
    const Area all = Hierarchy(axes).measure(box, true);
    const double factor = std::min({ 1.0, all.size.width() > Tiny ? box.place.width() / all.size.width() : 1,
        all.size.height() > Tiny ? box.place.height() / all.size.height() : 1 });
    // Boxes that only arrange others aren't among the leaves and keep the whole area as their
    // place. This must come before the loop, or it would wipe out the places set there.
    box.visit([&](Box &inside) { inside.place = box.place; });
    const QSizeF free = box.place.size() - all.size * factor;
    const QPointF corner = box.place.topLeft() + QPointF(free.width(), free.height()) / 2;
    for (const auto &[leaf, place] : all.boxes) {
        leaf->scale(factor);
        leaf->place = QRectF(corner + place.topLeft() * factor, place.size() * factor);
        // Needs the leaf's place from the line above. The leaf then arranges what lies in it,
        // which measure left out.
        placeBoxes(*leaf, axes);
    }
}

}
