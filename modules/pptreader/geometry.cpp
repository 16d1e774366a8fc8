#include "modules/pptreader/geometry.h"

#include "core/drawing/shape_types.h"
#include "core/drawing/vml_geometry.h"
#include "core/markup/dml.h"
#include "modules/pptreader/adjustments.h"

#include <algorithm>

using namespace drawing;

namespace ppt {

namespace {

void writeAdjustments(xml::Writer &w, int type, const VynShapePropDataImpl &options, const QSizeF &size)
{
    constexpr int Most = 8;
    const auto stated = [&](int i) { return options.has(FirstAdjustment + i); };
    const auto write = [&](int number, int count, double value) {
        w.empty("a:gd").attribute("name", count == 1 ? QStringLiteral("adj") : QStringLiteral("adj%1").arg(number));
        w.attribute("fmla", QStringLiteral("val %1").arg(qRound64(qBound(-2e9, value, 2e9))));
    };
    const auto old = [&](int i, double usual) {
        return stated(i) ? double(int32_t(options.value(FirstAdjustment + i))) : usual;
    };
    // Also where the file states none: what was usual then is another place today, in all shapes that aren't square.
    if (const AdjustedShape *shape = adjustedShape(type)) {
        int number = 0;
        for (const Adjustment &a : shape->adjustments)
            write(++number, int(shape->adjustments.size()), converted(a.measure, old(a.from, a.usual), size));
        return;
    }
    int count = 0;
    while (count < Most && stated(count))
        ++count;
    // Connectors count theirs though they have only one.
    const bool isConnector = type >= 32 && type <= 40;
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
    array.count = array.elementSize > 0 ? qMin(array.count, c.left() / array.elementSize) : 0;
    array.elements = c;
    return array;
}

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
    if (commands.empty() && type == Arc && vertices == ArcPoints)
        return { ClockwiseArc, NoFill, VmlEnd, ClockwiseArc, VmlLineTo | 1, NoLine, VmlClose, VmlEnd };
    if (commands.empty()) {
        const bool isCurved = kind == Curves || kind == ClosedCurves;
        const int steps = qMin((vertices - 1) / (isCurved ? 3 : 1), 0x1FFF);
        commands = { VmlMoveTo, uint16_t((isCurved ? VmlCurveTo : VmlLineTo) | steps) };
        if (kind == ClosedLines || kind == ClosedCurves)
            commands.push_back(VmlClose);
    } else if ((commands.front() & 0xE000) < VmlMoveTo) {
        commands.insert(commands.begin(), VmlMoveTo);
    }
    return commands;
}

/// False for a shape without an outline of its own.
bool writeFreeform(Part &part, const VynShapePropDataImpl &options, int type)
{
    Array vertices = arrayOf(options.data(Vertices));
    std::vector<QPoint> points;
    for (int i = 0; i < vertices.count; ++i) {
        const bool isLarge = vertices.elementSize == 8;
        const int x = isLarge ? vertices.elements.i32() : vertices.elements.i16();
        points.emplace_back(x, isLarge ? vertices.elements.i32() : vertices.elements.i16());
    }
    // Places that are computed: arcs by their two angles.
    constexpr int Computed = int(0x80000000);
    const auto isComputed = [](const QPoint &p) { return p.x() < Computed + 0x10000 || p.y() < Computed + 0x10000; };
    if (points.size() < 2 || std::any_of(points.begin(), points.end(), isComputed))
        return false;
    const auto edge = [&options](Option option, int usual) {
        constexpr int Most = 1 << 29; // so that widths are numbers, too
        return qBound(-Most, int32_t(options.value(option, uint32_t(usual))), Most);
    };
    const int left = edge(SpaceLeft, 0), top = edge(SpaceTop, 0), right = edge(SpaceRight, int(kSpace)), bottom = edge(SpaceBottom, int(kSpace));
    auto outline = std::make_unique<VmlGeometry2D>();
    outline->setCoordOrigin(left, top);
    outline->setCoordSize(right - left, bottom - top);
    outline->setVertices(points.data(), int(points.size()));
    const std::vector<uint16_t> commands = readCommands(options, int(points.size()), type);
    outline->setPathCmds(commands.data(), int(commands.size()));
    dml::WriteContext context { part.w };
    dml::writeGeometry(context, Geometry2D(std::move(outline)));
    return true;
}

}

void writeGeometry(Part &part, int type, const VynShapePropDataImpl &options, const QSizeF &size)
{
    xml::Writer &w = part.w;
    constexpr int Arc = 19;
    if (writeFreeform(part, options, type))
        return;
    if (options.has(Vertices) && presetOfOldType(type) == ShapeCustom)
        type = Arc;
    const PresetShapeType preset = presetOfOldType(type);
    const QByteArray name = presetShapeName(preset);
    w.start("a:prstGeom").attribute("prst", name.isEmpty() || type == OldPicture ? QByteArray("rect") : name);
    w.start("a:avLst");
    writeAdjustments(w, type, options, size);
    w.end();
    w.end();
}

}
