#pragma once
// The form of a shape: outlines, text rectangle, connection sites and handles, all computed from its size.
#include "core/drawing/angle.h"
#include "core/drawing/preset_shape_type.h"

#include <QList>
#include <QPainterPath>
#include <QPointF>
#include <QRectF>
#include <QSizeF>
#include <QVector>

#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

namespace drawing {

class GeometryProgram;

/// A short 8-bit name, cheap to copy and to compare.
class StringFlyWeight {
public:
    StringFlyWeight() = default;
    StringFlyWeight(const char *name)
        : m_name(name)
    {
    }
    StringFlyWeight(const QByteArray &name)
        : m_name(name)
    {
    }
    const QByteArray &value() const { return m_name; }
    const char *c_str() const { return m_name.constData(); }
    bool isEmpty() const { return m_name.isEmpty(); }
    friend bool operator==(const StringFlyWeight &a, const StringFlyWeight &b) { return a.m_name == b.m_name; }
    friend bool operator!=(const StringFlyWeight &a, const StringFlyWeight &b) { return a.m_name != b.m_name; }

private:
    QByteArray m_name;
};

/// Named numbers that tune a geometry, such as the radius of round corners.
using AdjustValues = std::vector<std::pair<StringFlyWeight, double>>;

/// An argument of a formula, path or handle: a number or the name of a guide.
class AdjArgument {
public:
    AdjArgument(double value = 0)
        : m_value(value)
    {
    }
    AdjArgument(const char *name)
        : AdjArgument(QByteArray(name))
    {
    }
    /// Text that reads as a number is one.
    AdjArgument(const QByteArray &text);

    bool isNumber() const { return m_name.isEmpty(); }
    double number() const { return m_value; }
    const QByteArray &name() const { return m_name; }
    /// As files write it.
    QByteArray text() const;
    friend bool operator==(const AdjArgument &a, const AdjArgument &b)
    {
        return a.m_value == b.m_value && a.m_name == b.m_name;
    }
    friend bool operator!=(const AdjArgument &a, const AdjArgument &b) { return !(a == b); }

private:
    double m_value = 0;
    QByteArray m_name;
};

enum GuideOperation : uint8_t {
    GuideMulDiv, GuideAddSub, GuideAddDiv, GuideIfElse, GuideAbs, GuideAt2, GuideCat2, GuideCos, GuideMax, GuideMin,
    GuideMod, GuidePin, GuideSat2, GuideSin, GuideSqrt, GuideTan, GuideVal,
};

/// A named formula. Later ones may use it.
struct GeometryGuide {
    QByteArray name;
    GuideOperation operation = GuideVal;
    AdjArgument a, b, c;

    /// Reads "*/ w adj1 100000". False, and an operation that gives 0, when it is no formula.
    bool setFormula(const QByteArray &formula);
    QByteArray formula() const;
    friend bool operator==(const GeometryGuide &x, const GeometryGuide &y)
    {
        return x.name == y.name && x.operation == y.operation && x.a == y.a && x.b == y.b && x.c == y.c;
    }
};

/// How an outline is filled; the shades make the sides of a cube or the fold of a corner.
enum PathFillMode {
    PathFillNone = 0,
    PathFillNorm = 2,
    PathFillLighten,
    PathFillLightenLess,
    PathFillDarken,
    PathFillDarkenLess,
};

/// One outline as formulas. Its own width and height, where not 0, are stretched to the shape's.
class Path2D {
public:
    enum Command : uint8_t { MoveTo, LineTo, CubicTo, QuadTo, ArcTo, Close };
    /// How many arguments a command takes: points as x, y; for an arc both radii, start angle and sweep.
    static constexpr int argumentCount(Command c)
    {
        return c == MoveTo || c == LineTo ? 2 : c == CubicTo ? 6 : c == Close ? 0 : 4;
    }

    double width() const { return m_width; }
    double height() const { return m_height; }
    int fillMode() const { return m_fillMode; }
    bool isStroked() const { return m_stroked; }
    bool isExtrusionOk() const { return m_extrusionOk; }
    void setWidth(double width) { m_width = width; }
    void setHeight(double height) { m_height = height; }
    void setFillMode(int mode) { m_fillMode = mode; }
    void setStroked(bool stroked) { m_stroked = stroked; }
    void setExtrusionOk(bool ok) { m_extrusionOk = ok; }

    void addMoveTo(const AdjArgument &x, const AdjArgument &y) { add(MoveTo, { x, y }); }
    void addLineTo(const AdjArgument &x, const AdjArgument &y) { add(LineTo, { x, y }); }
    void addQuadBezierTo(const AdjArgument &x1, const AdjArgument &y1, const AdjArgument &x, const AdjArgument &y)
    {
        add(QuadTo, { x1, y1, x, y });
    }
    void addCubicBezierTo(const AdjArgument &x1, const AdjArgument &y1, const AdjArgument &x2, const AdjArgument &y2,
        const AdjArgument &x, const AdjArgument &y)
    {
        add(CubicTo, { x1, y1, x2, y2, x, y });
    }
    /// The arc starts at the current point. Angles are those that the eye sees, also on a flat ellipse.
    void addArcTo(const AdjArgument &radiusX, const AdjArgument &radiusY, const AdjArgument &startAngle,
        const AdjArgument &sweepAngle)
    {
        add(ArcTo, { radiusX, radiusY, startAngle, sweepAngle });
    }
    void addClose() { add(Close, {}); }
    /// The arguments must be as many as the command takes.
    void add(Command command, std::initializer_list<AdjArgument> arguments)
    {
        m_commands.push_back(command);
        m_arguments.insert(m_arguments.end(), arguments);
    }
    /// The finished outline as numbers, each coordinate less origin and times scale.
    void addPainterPath(const QPainterPath &path, const QPointF &origin = {}, double scale = 1);

    const std::vector<Command> &commands() const { return m_commands; }
    /// Of all commands, one after the other.
    const std::vector<AdjArgument> &arguments() const { return m_arguments; }
    friend bool operator==(const Path2D &a, const Path2D &b);

private:
    double m_width = 0, m_height = 0;
    int m_fillMode = PathFillNorm;
    bool m_stroked = true;
    bool m_extrusionOk = true;
    std::vector<Command> m_commands;
    std::vector<AdjArgument> m_arguments;
};

/// Where text stands, in the shape's own coordinates. The whole shape unless set.
class TextBoxRect {
public:
    const AdjArgument &left() const { return m_side[0]; }
    const AdjArgument &top() const { return m_side[1]; }
    const AdjArgument &right() const { return m_side[2]; }
    const AdjArgument &bottom() const { return m_side[3]; }
    void setLeft(const AdjArgument &v) { m_side[0] = v; }
    void setTop(const AdjArgument &v) { m_side[1] = v; }
    void setRight(const AdjArgument &v) { m_side[2] = v; }
    void setBottom(const AdjArgument &v) { m_side[3] = v; }
    friend bool operator==(const TextBoxRect &a, const TextBoxRect &b)
    {
        return std::equal(a.m_side, a.m_side + 4, b.m_side);
    }

private:
    AdjArgument m_side[4] = { "l", "t", "r", "b" };
};

/// A handle that the user drags. Each of its two directions drives one adjust value within a range, or none.
struct AdjustHandle {
    struct Direction {
        QByteArray adjust; ///< empty: can't be moved that way
        AdjArgument min, max;
        friend bool operator==(const Direction &a, const Direction &b)
        {
            return a.adjust == b.adjust && a.min == b.min && a.max == b.max;
        }
    };
    bool polar = false; ///< first and second are radius and angle, not x and y
    Direction first, second;
    AdjArgument x, y;
    friend bool operator==(const AdjustHandle &a, const AdjustHandle &b)
    {
        return a.polar == b.polar && a.first == b.first && a.second == b.second && a.x == b.x && a.y == b.y;
    }
};

/// A point where connectors dock, and the direction in which they leave.
struct ConnectionSiteFormula {
    AdjArgument angle, x, y;
    friend bool operator==(const ConnectionSiteFormula &a, const ConnectionSiteFormula &b)
    {
        return a.angle == b.angle && a.x == b.x && a.y == b.y;
    }
};

/// Everything that files say about a geometry, in their order.
struct GeometryDefinition {
    AdjustValues adjusts;
    std::vector<GeometryGuide> guides;
    std::vector<AdjustHandle> handles;
    std::vector<ConnectionSiteFormula> sites;
    TextBoxRect textBox;
    std::vector<Path2D> paths;
    friend bool operator==(const GeometryDefinition &a, const GeometryDefinition &b)
    {
        return a.adjusts == b.adjusts && a.guides == b.guides && a.handles == b.handles && a.sites == b.sites
            && a.textBox == b.textBox && a.paths == b.paths;
    }
};

/// One outline ready to paint.
struct PainterPathItem {
    int fillMode = PathFillNorm;
    bool stroke = true;
    bool fill = true;
    bool extrusionOk = true;
    int index = 0; ///< of the path in its geometry
    QPainterPath path;
};
using PathItemList = QList<PainterPathItem>;

struct ConnectionSite {
    QPointF point;
    Angle angle;
};

/// The points of one outline, for editing them.
struct VertexInfo {
    /// How the outline reaches the point. The last point of a closed outline carries Closed as well.
    enum Type : uint8_t { Move = 0, Line = 1, Curve = 2, Closed = 0x80 };
    /// Control points shape a curve, the outline doesn't pass through them.
    enum Flag : uint8_t { OnPath = 0, Control = 1 };
    QVector<QPoint> points;
    QVector<uint8_t> types;
    QVector<uint8_t> flags;
};

/// What a geometry consists of. Sizes go in as EMU; results are in the same unit times scale.
class IGeometry2DData {
public:
    virtual ~IGeometry2DData();
    virtual IGeometry2DData *clone() const = 0;
    virtual PresetShapeType type() const = 0;
    virtual bool isEqual(const IGeometry2DData &other) const = 0;
    /// The compiled formulas, never null. May be asked for from several threads at once.
    virtual std::shared_ptr<const GeometryProgram> program() const = 0;

    /// The values that were set here; the others keep the geometry's defaults.
    const AdjustValues &adjustValues() const { return m_adjusts; }
    bool hasAdjustValue() const { return !m_adjusts.empty(); }
    void setAdjustValues(const AdjustValues &values) { m_adjusts = values; }
    /// Geometries with one value call it "adj", others count from "adj1"; both names reach it.
    virtual void setAdjustValue(const QByteArray &name, double value);

    /// One item per path. The values given here go before those of the geometry.
    virtual PathItemList buildPaths(const QSizeF &size, const AdjustValues &adjusts = {}, double scale = 1) const;

protected:
    IGeometry2DData() = default;
    IGeometry2DData(const IGeometry2DData &) = default;

    AdjustValues m_adjusts;
};

/// One of the built-in shapes or text warps.
class PresetGeometry2D : public IGeometry2DData {
public:
    explicit PresetGeometry2D(PresetShapeType type)
        : m_type(type)
    {
    }
    PresetGeometry2D *clone() const override { return new PresetGeometry2D(*this); }
    PresetShapeType type() const override { return m_type; }
    bool isEqual(const IGeometry2DData &other) const override;
    std::shared_ptr<const GeometryProgram> program() const override;

private:
    PresetShapeType m_type;
};

/// A geometry with formulas and paths of its own.
class CustomGeometry2D : public IGeometry2DData {
public:
    CustomGeometry2D() = default;
    explicit CustomGeometry2D(GeometryDefinition definition)
        : m_definition(std::move(definition))
    {
    }
    CustomGeometry2D(const CustomGeometry2D &other);
    CustomGeometry2D *clone() const override { return new CustomGeometry2D(*this); }
    PresetShapeType type() const override { return ShapeCustom; }
    bool isEqual(const IGeometry2DData &other) const override;
    std::shared_ptr<const GeometryProgram> program() const override;

    const GeometryDefinition &definition() const { return m_definition; }

    int pathCount() const { return int(m_definition.paths.size()); }
    /// Null out of range.
    const Path2D *getPath(int index) const;
    void addPath(Path2D path);
    void clearPaths();
    void addGuide(const QByteArray &name, GuideOperation operation, const AdjArgument &a, const AdjArgument &b = 0.0,
        const AdjArgument &c = 0.0);
    /// Places by the names of two guides, or by numbers.
    void addConnectionSite(const AdjArgument &angle, const AdjArgument &x, const AdjArgument &y);
    void setTextBox(const TextBoxRect &place);

private:
    GeometryDefinition m_definition;
    mutable std::shared_ptr<const GeometryProgram> m_program; ///< compiled on first use
};

/// The geometry of a shape, as a value: copies share their data until one of them is changed.
/// A null geometry means that the shape says nothing about its form.
class Geometry2D {
public:
    Geometry2D() = default;
    explicit Geometry2D(PresetShapeType type);
    explicit Geometry2D(std::unique_ptr<IGeometry2DData> data)
        : m_data(std::move(data))
    {
    }

    bool isNull() const { return !m_data; }
    bool hasGeometry2DData() const { return m_data != nullptr; }
    const IGeometry2DData *data() const { return m_data.get(); }
    const IGeometry2DData *constData() const { return m_data.get(); }
    /// For changing; valid until the geometry is copied.
    IGeometry2DData *data();

    /// ShapeRect when null.
    PresetShapeType type() const { return m_data ? m_data->type() : ShapeRect; }
    /// An outline of its own, in twips and any place: it is stretched to the shape from then on.
    void setPath(const QPainterPath &path);
    void setAdjustValue(const QByteArray &name, double value);

    PathItemList paths(const QSizeF &size, const AdjustValues &adjusts = {}, double scale = 1) const;
    QRectF textRect(const QSizeF &size, const AdjustValues &adjusts = {}, double scale = 1) const;
    QVector<ConnectionSite> connectionSites(const QSizeF &size, double scale = 1) const;
    int connectionSiteCount() const;
    /// Where the adjust handles stand.
    QVector<QPointF> interpretControlPoints(const QSizeF &size, const AdjustValues &adjusts, double scale) const;
    /// The adjust values after dragging a handle as near to a point as its ranges allow.
    AdjustValues moveControlPoint(const QSizeF &size, const AdjustValues &adjusts, int handle, const QPointF &to) const;
    /// One entry per path.
    QVector<VertexInfo> calcVertexInfo(const QSizeF &size, double scale = 1) const;
    /// Whether the shape can be given depth.
    bool extrusionOK() const;

    friend bool operator==(const Geometry2D &a, const Geometry2D &b)
    {
        return a.m_data == b.m_data || (a.m_data && b.m_data && a.m_data->isEqual(*b.m_data));
    }
    friend bool operator!=(const Geometry2D &a, const Geometry2D &b) { return !(a == b); }

private:
    std::shared_ptr<IGeometry2DData> m_data;
};

/// Place, size and turn of a shape: EMU in its parent's space, before the turn about its centre.
class Transform2D {
public:
    bool hasOffset() const { return m_set & Offset; }
    bool hasExtents() const { return m_set & Extents; }
    bool hasRotation() const { return m_set & Rotation; }
    bool isValid() const { return (m_set & (Offset | Extents)) == (Offset | Extents); }

    QPointF offset() const { return m_offset; }
    QSizeF extents() const { return m_extents; }
    Angle rotation() const { return m_rotation; }
    bool horizontalFlipped() const { return m_set & FlipH; }
    bool verticalFlipped() const { return m_set & FlipV; }
    QRectF rect() const { return { m_offset, m_extents }; }

    void setOffset(const QPointF &offset) { m_offset = offset, m_set |= Offset; }
    void setExtents(const QSizeF &extents) { m_extents = extents, m_set |= Extents; }
    void setRotation(Angle rotation) { m_rotation = rotation, m_set |= Rotation; }
    void setHorizontalFlipped(bool on) { m_set = on ? m_set | FlipH : m_set & ~FlipH; }
    void setVerticalFlipped(bool on) { m_set = on ? m_set | FlipV : m_set & ~FlipV; }

    friend bool operator==(const Transform2D &a, const Transform2D &b)
    {
        return a.m_set == b.m_set && a.m_offset == b.m_offset && a.m_extents == b.m_extents
            && a.m_rotation.value() == b.m_rotation.value();
    }
    friend bool operator!=(const Transform2D &a, const Transform2D &b) { return !(a == b); }

private:
    enum Bit : unsigned { Offset = 1, Extents = 2, Rotation = 4, FlipH = 8, FlipV = 16 };
    unsigned m_set = 0;
    Angle m_rotation;
    QPointF m_offset;
    QSizeF m_extents { 0, 0 };
};

}
