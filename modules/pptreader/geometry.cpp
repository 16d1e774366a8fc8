/*
 * Turns the stored outline of a shape into DrawingML geometry. writeGeometry first tries a
 * freeform, whatever the type: pointsOf and readCommands decode its arrays, computedPlaces works
 * out the coordinates that are given by formulas, and a VmlGeometry2D carries the result to the
 * DrawingML writer. Where there are fewer than two points, or one can't be worked out,
 * writeFreeform returns false with nothing written, and a preset shape with its adjustments
 * follows instead.
 */
#include "modules/pptreader/geometry.h"

#include "core/drawing/freeform_sites.h"
#include "core/drawing/old_adjustments.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/vml_geometry.h"
#include "core/markup/dml.h"

#include <algorithm>
#include <cmath>

#include <QPolygon>

using namespace drawing;

namespace ppt {

namespace {

// Types that adjustedShape knows have their values worked out anew by adjustmentsToday, from the
// stated or the usual ones. For others only stated values are written, converted as shares.
void writeAdjustments(xml::Writer &w, int type, const VynShapePropDataImpl &options, const QSizeF &size)
{
    constexpr int Most = 8;
    const auto stated = [&](int i) { return options.has(FirstAdjustment + i); };
    const auto write = [&](int number, int count, double value) {
        // The count serves the name alone: a single adjustment is "adj", several are "adj1",
        // "adj2" and so on.
        w.empty("a:gd").attribute("name", count == 1 ? QStringLiteral("adj") : QStringLiteral("adj%1").arg(number));
        w.attribute("fmla", QStringLiteral("val %1").arg(qRound64(qBound(-2e9, value, 2e9))));
    };
    const auto old = [&](int i, double usual) {
        // Options are stored unsigned; the cast brings back negative values, so 0xFFFFFFFF becomes
        // -1.
        return stated(i) ? double(int32_t(options.value(FirstAdjustment + i))) : usual;
    };
    // Also where the file states none: what was usual then is another place today, in all shapes that aren't square.
    if (adjustedShape(type)) {
        const std::vector<double> today = adjustmentsToday(type, old, size);
        for (size_t i = 0; i < today.size(); ++i)
            write(int(i + 1), int(today.size()), today[i]);
        return;
    }
    int count = 0;
    // Stops at the first gap: with the first and third stated, only the first is written.
    while (count < Most && stated(count))
        ++count;
    // Connectors count theirs though they have only one.
    const bool isConnector = type >= 32 && type <= 40;
    // A count of 2 makes write number the name, so a connector's only adjustment is "adj1".
    for (int i = 0; i < count; ++i)
        write(i + 1, isConnector ? 2 : count, converted(Measure::Share, old(i, 0), size));
}

// ---- Freeforms ----

struct Array {
    int count = 0, elementSize = 0;
    Cursor elements { nullptr, 0 };
};

/// An array starts with its length and the size of its elements.
Array arrayOf(const QByteArray &data)
{
    constexpr int Shortened = 0xFFF0; // two halves of what it was meant to be
    Array array;
    Cursor c(data.constData(), data.size());
    array.count = c.u16();
    c.skip(2);
    array.elementSize = c.u16();
    if (array.elementSize == Shortened)
        array.elementSize = 4;
    // The stated length isn't relied on: if it says 100 elements of 8 bytes and 40 bytes are left,
    // 5 remain. A size of 0 gives no elements and must not reach the division.
    array.count = array.elementSize > 0 ? qMin(array.count, c.left() / array.elementSize) : 0;
    array.elements = c;
    return array;
}

// Returns the stored segments if there are any, else a path made up from the path kind and the
// number of points.
std::vector<uint16_t> readCommands(const VynShapePropDataImpl &options, int vertices, int type)
{
    enum { Lines, ClosedLines, Curves, ClosedCurves };
    Array segments = arrayOf(options.data(Segments));
    std::vector<uint16_t> commands;
    for (int i = 0; i < segments.count; ++i)
        commands.push_back(uint16_t(segments.elements.u16()));
    const uint32_t kind = options.value(PathKind, ClosedLines);
    // The box of the ellipse and where the arc begins and ends: once to be drawn, and once more, with the centre, to be filled.
    constexpr int Arc = 19, ArcPoints = 9;
    constexpr uint16_t ClockwiseArc = VmlEscape | 0x604, NoFill = VmlEscape | 0xA00, NoLine = VmlEscape | 0xB00;
    // The nine points are used up as four for the drawn arc, four for the filled one and one for
    // the line to the centre.
    if (commands.empty() && type == Arc && vertices == ArcPoints)
        return { ClockwiseArc, NoFill, VmlEnd, ClockwiseArc, VmlLineTo | 1, NoLine, VmlClose, VmlEnd };
    if (commands.empty()) {
        const bool isCurved = kind == Curves || kind == ClosedCurves;
        // The first point is where the path starts; a line then takes one point and a curve three,
        // so 7 points give 6 lines or 2 curves. The limit keeps the count within the low 13 bits,
        // beside the command.
        const int steps = qMin((vertices - 1) / (isCurved ? 3 : 1), 0x1FFF);
        commands = { VmlMoveTo, uint16_t((isCurved ? VmlCurveTo : VmlLineTo) | steps) };
        if (kind == ClosedLines || kind == ClosedCurves)
            commands.push_back(VmlClose);
    } else if ((commands.front() & 0xE000) < VmlMoveTo) {
        // A path that begins by drawing has no starting point yet, so a move is put in front.
        commands.insert(commands.begin(), VmlMoveTo);
    }
    return commands;
}

/// What a freeform works out from its adjustments and its space, in the order of the file. Each counts on those before it.
std::vector<double> computedPlaces(const VynShapePropDataImpl &options)
{
    enum Reference { FirstResult = 0x400, LastResult = 0x47F };
    constexpr double Degree = 65536, Radian = 180 / M_PI;
    Array formulas = arrayOf(options.data(Formulas));
    std::vector<double> results;
    // A parameter is a signed number as it stands, the result of an earlier formula, or an option
    // by its number. 0x402 means the third result; one that isn't worked out yet counts as 0.
    const auto parameter = [&](int value, bool isComputed) -> double {
        if (!isComputed)
            return int16_t(value);
        if (value >= FirstResult && value <= LastResult)
            return size_t(value - FirstResult) < results.size() ? results[size_t(value - FirstResult)] : 0;
        return int32_t(options.value(value, value == SpaceRight || value == SpaceBottom ? uint32_t(kSpace) : 0));
    };
    for (int i = 0; i < formulas.count && formulas.elementSize == 8; ++i) {
        const int kind = formulas.elements.u16();
        double p[3];
        // The bits 0x2000, 0x4000 and 0x8000 say for the first, second and third parameter whether
        // it is computed.
        for (int n = 0; n < 3; ++n)
            p[n] = parameter(formulas.elements.u16(), kind & 0x2000 << n);
        const double angle = std::atan2(p[2], p[1]);
        // The position in this list is the operation's number: kind 0x2001 is operation 1, a
        // product divided by the third value, with its first parameter computed. All entries are
        // evaluated each time, hence the guards against dividing by zero. Angles are in 65536ths
        // of a degree, so 45 degrees are 2949120.
        const double all[] = { p[0] + p[1] - p[2], p[2] ? p[0] * p[1] / p[2] : 0, (p[0] + p[1]) / 2, std::abs(p[0]), std::min(p[0], p[1]),
            std::max(p[0], p[1]), p[0] > 0 ? p[1] : p[2], std::hypot(p[0], std::hypot(p[1], p[2])), std::atan2(p[1], p[0]) * Radian * Degree,
            p[0] * std::sin(p[1] / Degree / Radian), p[0] * std::cos(p[1] / Degree / Radian), p[0] * std::cos(angle), p[0] * std::sin(angle),
            std::sqrt(std::max(0., p[0])), p[0] + (p[1] - p[2]) * Degree, p[1] ? p[2] * std::sqrt(std::max(0., 1 - p[0] * p[0] / p[1] / p[1])) : 0,
            p[0] * std::tan(p[1] / Degree / Radian) };
        const size_t operation = size_t(kind & 0x1FFF);
        const double result = operation < std::size(all) ? all[operation] : 0;
        // Something is added even for unknown operations and results that aren't finite, as later
        // formulas and points count by position. The bounds let the value be rounded to an int.
        results.push_back(std::isfinite(result) ? qBound(-1e9, result, 1e9) : 0);
    }
    return results;
}

std::vector<QPoint> pointsOf(const QByteArray &data)
{
    Array array = arrayOf(data);
    std::vector<QPoint> points;
    for (int i = 0; i < array.count; ++i) {
        const bool isLarge = array.elementSize == 8;
        // x is read in a statement of its own because the cursor moves on and x comes first in the
        // data.
        const int x = isLarge ? array.elements.i32() : array.elements.i16();
        points.emplace_back(x, isLarge ? array.elements.i32() : array.elements.i16());
    }
    return points;
}

/// False for a shape without an outline of its own.
bool writeFreeform(Part &part, const VynShapePropDataImpl &options, int type)
{
    std::vector<QPoint> points = pointsOf(options.data(Vertices)), sites = pointsOf(options.data(Sites));
    // Places that are computed are told by the numbers of their formulas.
    constexpr int Computed = int(0x80000000), Most = 0x10000;
    const std::vector<double> places = computedPlaces(options);
    const auto areKnown = [&places](std::vector<QPoint> &all) {
        bool isKnown = true;
        const auto resolve = [&](int &value) {
            // The lowest 65536 values of an int are formula numbers, so 0x80000003 means
            // places[3]; anything above is a plain coordinate.
            if (value >= Computed + Most)
                return;
            const auto number = size_t(int64_t(value) - Computed);
            isKnown = isKnown && number < places.size();
            value = isKnown ? qRound(places[number]) : 0;
        };
        for (QPoint &point : all) {
            resolve(point.rx());
            resolve(point.ry());
        }
        return isKnown;
    };
    constexpr size_t MostSites = 100;
    // Connection sites can be done without: if there are too many or one is unknown, all are
    // dropped and the outline is still written. Unknown vertices give up the outline.
    if (sites.size() > MostSites || !areKnown(sites))
        sites.clear();
    if (points.size() < 2 || !areKnown(points))
        return false;
    const auto edge = [&options](Option option, int usual) {
        constexpr int Farthest = 1 << 29; // so that widths are numbers, too
        return qBound(-Farthest, int32_t(options.value(option, uint32_t(usual))), Farthest);
    };
    // QRect counts its last column and row as inside, so 1 is taken off to make the width right
    // minus left. Equal edges then give an empty rectangle, and the box around the points is used.
    QRect space(QPoint(edge(SpaceLeft, 0), edge(SpaceTop, 0)), QPoint(edge(SpaceRight, int(kSpace)) - 1, edge(SpaceBottom, int(kSpace)) - 1));
    if (space.isEmpty()) // some writers leave it out
        space = QPolygon(QVector<QPoint>(points.begin(), points.end())).boundingRect();
    auto outline = std::make_unique<VmlGeometry2D>();
    outline->setCoordOrigin(space.left(), space.top());
    outline->setCoordSize(space.width(), space.height());
    outline->setVertices(points.data(), int(points.size()));
    const std::vector<uint16_t> commands = readCommands(options, int(points.size()), type);
    outline->setPathCmds(commands.data(), int(commands.size()));
    // Sites are handed over relative to the corner of the space, while the vertices keep their
    // coordinates and rely on the origin set above.
    for (const QPoint &site : sites)
        addConnectionSite(*outline, double(site.x()) - space.left(), double(site.y()) - space.top(), space.size());
    dml::WriteContext context { part.w };
    dml::writeGeometry(context, Geometry2D(std::move(outline)));
    return true;
}

}

void writeGeometry(Part &part, int type, const VynShapePropDataImpl &options, const QSizeF &size)
{
    xml::Writer &w = part.w;
    constexpr int Rectangle = 1;
    // Has to come first, since a shape of any type may have vertices of its own.
    if (writeFreeform(part, options, type))
        return;
    if (type == OldFreeform && options.has(Vertices))
        type = Rectangle; // an outline that can't be worked out
    const PresetShapeType preset = presetOfOldType(type);
    const QByteArray name = presetShapeName(preset);
    // Pictures, and types without a preset name, get a plain rectangle.
    w.start("a:prstGeom").attribute("prst", name.isEmpty() || type == OldPicture ? QByteArray("rect") : name);
    w.start("a:avLst");
    writeAdjustments(w, type, options, size);
    w.end();
    w.end();
}

}
