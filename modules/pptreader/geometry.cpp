#include "modules/pptreader/geometry.h"

#include "core/drawing/shape_types.h"

#include <algorithm>

namespace ppt {

constexpr double kSpace = 21600; ///< shapes are drawn in a square of that size and stretched

namespace {

/// How an adjustment is measured today; what it was is a place in the square.
enum class Measure {
    Share, ///< of the square
    OfWidth, ///< a part of the width, told in shorter sides
    OfHeight,
    FromRight,
    FromBottom,
    FromCenter, ///< outwards, from the middle of the square
    ToCenter,
    Angle,
    Thickness, ///< what two equal margins leave
    Ignored
};

struct Adjustment {
    int from; ///< which one it was, from 0 on
    double usual; ///< its value where the file has none
    Measure measure;
};

struct Shape {
    std::initializer_list<int> types;
    std::vector<Adjustment> adjustments;
};

const std::vector<Shape> &shapes()
{
    using M = Measure;
    static const std::vector<Shape> all = {
        { { 7, 8, 9 }, { { 0, 5400, M::OfWidth } } },
        { { 13, 93, 94 }, { { 1, 5400, M::Thickness }, { 0, 16200, M::FromRight } } },
        { { 66 }, { { 1, 5400, M::Thickness }, { 0, 5400, M::OfWidth } } },
        { { 67 }, { { 1, 5400, M::Thickness }, { 0, 16200, M::FromBottom } } },
        { { 68 }, { { 1, 5400, M::Thickness }, { 0, 5400, M::OfHeight } } },
        { { 69 }, { { 1, 5400, M::Thickness }, { 0, 4320, M::OfWidth } } },
        { { 70 }, { { 0, 5400, M::Thickness }, { 1, 4320, M::OfHeight } } },
        { { 15, 55 }, { { 0, 16200, M::FromRight } } },
        { { 17, 61, 62, 63, 106 }, { { 0, 1350, M::FromCenter }, { 1, 25920, M::FromCenter } } },
        { { 22 }, { { 0, 5400, M::OfHeight } } },
        { { 65 }, { { 0, 18900, M::FromRight } } },
        { { 87, 88 }, { { 0, 1800, M::OfHeight }, { 1, 10800, M::Share } } },
        { { 85, 86 }, { { 0, 1800, M::OfHeight } } },
        { { 58, 59, 60, 92, 187, 18 }, { { 0, 2700, M::ToCenter } } },
        { { 19 }, { { 0, -5898240, M::Angle }, { 1, 0, M::Angle } } },
        { { 41, 44, 47, 50, 178, 179, 180, 181 },
            { { 3, 4050, M::Share }, { 2, -1800, M::Share }, { 1, 24300, M::Share }, { 0, -8280, M::Share } } },
        { { 42, 45, 48, 51 },
            { { 5, 4050, M::Share }, { 4, -1800, M::Share }, { 3, 4050, M::Share }, { 2, -3600, M::Share },
                { 1, 24300, M::Share }, { 0, -10080, M::Share } } },
        // These are told in too different ways; their usual form is close.
        { { 53, 54, 64, 76, 77, 78, 79, 80, 81, 82, 83, 89, 90, 91, 95, 96, 97, 98, 99, 100, 101, 102, 103, 104, 105,
              107, 108, 182, 188 },
            {} },
    };
    return all;
}

double converted(Measure measure, double value, const QSizeF &size)
{
    const double share = value / kSpace * 100000;
    const double shorter = qMax(1e-6, qMin(size.width(), size.height()));
    switch (measure) {
    case Measure::OfWidth:
        return share * size.width() / shorter;
    case Measure::OfHeight:
        return share * size.height() / shorter;
    case Measure::FromRight:
        return (100000 - share) * size.width() / shorter;
    case Measure::FromBottom:
        return (100000 - share) * size.height() / shorter;
    case Measure::FromCenter:
        return share - 50000;
    case Measure::ToCenter:
        return 50000 - share;
    case Measure::Thickness:
        return 100000 - 2 * share;
    case Measure::Angle: {
        const double degrees = value / 65536;
        return (degrees < 0 ? degrees + 360 : degrees) * 60000;
    }
    default:
        return share;
    }
}

void writeAdjustments(xml::Writer &w, int type, const Options &options, const QSizeF &size)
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
    int count = 0;
    while (count < Most && stated(count))
        ++count;
    if (!count && !stated(1))
        return;
    for (const Shape &shape : shapes()) {
        if (std::find(shape.types.begin(), shape.types.end(), type) == shape.types.end())
            continue;
        int number = 0;
        for (const Adjustment &a : shape.adjustments)
            write(++number, int(shape.adjustments.size()), converted(a.measure, old(a.from, a.usual), size));
        return;
    }
    // Connectors count theirs though they have only one.
    const bool isConnector = type >= 32 && type <= 40;
    for (int i = 0; i < count; ++i)
        write(i + 1, isConnector ? 2 : count, converted(Measure::Share, old(i, 0), size));
}

// ---- Freeforms ----

/// An array starts with its length and the size of its elements.
Cursor arrayOf(const QByteArray &data, int *count, int *elementSize)
{
    constexpr int Shortened = 0xFFF0; // two halves of what it was meant to be
    Cursor c(data.constData(), data.size());
    *count = c.u16();
    c.skip(2);
    *elementSize = c.u16();
    if (*elementSize == Shortened)
        *elementSize = 4;
    if (*elementSize > 0)
        *count = qMin(*count, c.left() / *elementSize);
    return c;
}

class PathWriter {
public:
    PathWriter(xml::Writer &w, const Options &options)
        : m_w(w)
    {
        int count = 0, size = 0;
        Cursor c = arrayOf(options.data(Vertices), &count, &size);
        const QPoint origin(int32_t(options.value(SpaceLeft)), int32_t(options.value(SpaceTop)));
        for (int i = 0; i < count && size > 0; ++i) {
            const int x = size == 8 ? c.i32() : c.i16();
            m_points.push_back(QPoint(x, size == 8 ? c.i32() : c.i16()) - origin);
        }
    }

    bool isEmpty() const { return m_points.empty(); }

    void write(const Options &options)
    {
        enum Segment { Line, Curve, Move, Close, End };
        int count = 0, size = 0;
        Cursor c = arrayOf(options.data(Segments), &count, &size);
        if (count < 1) {
            writeSimple(int(options.value(PathKind, 1)));
            return;
        }
        for (int i = 0; i < count; ++i) {
            const int segment = c.u16();
            const int times = qMax(1, segment & 0x1FFF);
            switch (segment >> 13) {
            case Line:
                repeat(times, "a:lnTo", 1);
                break;
            case Curve:
                repeat(times, "a:cubicBezTo", 3);
                break;
            case Move:
                repeat(1, "a:moveTo", 1);
                break;
            case Close:
                m_w.empty("a:close");
                break;
            default:
                break;
            }
        }
    }

private:
    void writeSimple(int kind)
    {
        enum { Lines, ClosedLines, Curves, ClosedCurves };
        const bool isCurved = kind == Curves || kind == ClosedCurves;
        repeat(1, "a:moveTo", 1);
        while (m_next < m_points.size())
            repeat(1, isCurved ? "a:cubicBezTo" : "a:lnTo", isCurved ? 3 : 1);
        if (kind == ClosedLines || kind == ClosedCurves)
            m_w.empty("a:close");
    }

    void repeat(int times, const char *name, size_t points)
    {
        for (; times > 0 && m_next + points <= m_points.size(); --times) {
            m_w.start(name);
            for (size_t i = 0; i < points; ++i, ++m_next)
                m_w.empty("a:pt").attribute("x", m_points[m_next].x()).attribute("y", m_points[m_next].y());
            m_w.end();
        }
        if (times > 0)
            m_next = m_points.size();
    }

    xml::Writer &m_w;
    std::vector<QPoint> m_points;
    size_t m_next = 0;
};

}

void writeGeometry(Part &part, int type, const Options &options, const QSizeF &size)
{
    xml::Writer &w = part.w;
    PathWriter path(w, options);
    if (type == drawing::OldFreeform && !path.isEmpty()) {
        const int left = int32_t(options.value(SpaceLeft)), top = int32_t(options.value(SpaceTop));
        const int right = int32_t(options.value(SpaceRight, uint32_t(kSpace)));
        const int bottom = int32_t(options.value(SpaceBottom, uint32_t(kSpace)));
        w.start("a:custGeom");
        for (const char *list : { "a:avLst", "a:gdLst", "a:ahLst", "a:cxnLst" })
            w.empty(list);
        w.empty("a:rect").attribute("l", "0").attribute("t", "0").attribute("r", "r").attribute("b", "b");
        w.start("a:pathLst");
        w.start("a:path").attribute("w", qMax(0, right - left)).attribute("h", qMax(0, bottom - top));
        path.write(options);
        w.end();
        w.end();
        w.end();
        return;
    }
    const drawing::PresetShapeType preset = drawing::presetOfOldType(type);
    const QByteArray name = drawing::presetShapeName(preset);
    w.start("a:prstGeom").attribute("prst", name.isEmpty() || type == drawing::OldPicture ? QByteArray("rect") : name);
    w.start("a:avLst");
    writeAdjustments(w, type, options, size);
    w.end();
    w.end();
}

}
