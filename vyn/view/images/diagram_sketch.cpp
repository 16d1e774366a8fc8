// Diagrams of the old kinds as small pictures, in the looks that people may choose for them.
#include "core/base/units.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/shape_prop_table.h"
#include "core/paint/painter_ext.h"
#include "core/smartart/diagram_styles.h"
#include "vyn/view/images/draw_util.h"

#include <QPainter>
#include <QPainterPath>
#include <QTransform>

#include <cmath>

using namespace drawing;
using namespace drawing::smartart;

namespace {

constexpr double Width = 356, Height = 288; ///< of the pictures, in steps of their own
constexpr double Step = 15; ///< in twips, in which lines are measured
constexpr double Thinner = 2 / 3.0; ///< lines between shapes and shadows, which would fill the small picture

// Paints parts of a diagram in the formats of one style. Callers give places in steps, and
// everything is scaled to twips just before painting, because outlines and shadows are measured in
// those. Style and colours are held by reference and have to outlive the sketch.
class Sketch {
public:
    Sketch(QPainter *painter, const DiagramStyle &style, const SchemeColorInterpreter &colors)
        : m_painter(painter)
        , m_style(style)
        , m_colors(colors)
    {
    }

    // Starts over when the style has fewer formats than the diagram has parts: with three, entry 4
    // takes the second. The list must not be empty.
    const FormatList &node(int entry) const { return m_style.nodes[size_t(entry) % m_style.nodes.size()]; }
    /// The first format belongs to the one in the middle.
    const FormatList &around(int entry) const
    {
        // With four formats the entries 0 to 5 take 1, 2, 3, 1, 2, 3. A lone format serves for all
        // of them, which also avoids a remainder by 0.
        const int others = int(m_style.nodes.size()) - 1;
        return node(others ? 1 + entry % others : 0);
    }
    const DiagramStyle &style() const { return m_style; }

    void shape(const QPainterPath &path, const FormatList &format, bool outlined = true) const
    {
        PainterPathItem item;
        item.path = path;
        paint({ item }, lookOf(format), outlined);
    }
    void ellipse(double left, double top, double size, const FormatList &format) const
    {
        QPainterPath path;
        path.addEllipse(left, top, size, size);
        shape(path, format);
    }
    /// In the form that the format asks for.
    void box(const QRectF &place, const FormatList &format, bool outlined = true) const
    {
        const dml::ShapeLook look = lookOf(format);
        const Geometry2D form = look.geometry.isNull() ? Geometry2D(ShapeRect) : look.geometry;
        // The form is built for the size alone, at the origin, and has to be moved to its place
        // afterwards.
        PathItemList paths = form.paths(place.size());
        for (PainterPathItem &item : paths)
            item.path.translate(place.topLeft());
        paint(paths, look, outlined);
    }
    void lines(std::initializer_list<QLineF> list, const FormatList &format) const
    {
        // A copy, so that only these lines become thinner and not the outlines of shapes with the
        // same format.
        dml::ShapeLook look = lookOf(format);
        look.outline.setWidth(look.outline.width() * Thinner);
        QPainterPath path;
        for (const QLineF &line : list) {
            path.moveTo(line.p1());
            path.lineTo(line.p2());
        }
        stroke(QTransform::fromScale(Step, Step).map(path), look);
    }

private:
    void paint(const PathItemList &paths, const dml::ShapeLook &look, bool outlined) const
    {
        const QTransform inTwips = QTransform::fromScale(Step, Step);
        // All parts together, for one common shadow and one common area to fill.
        QPainterPath whole;
        for (const PainterPathItem &item : paths)
            whole.addPath(inTwips.map(item.path));
        const FillFetcher fill(m_colors, look.fill);
        const OuterShadowEffect *shadow = look.effects.getOuterShadow();
        // The shadow is painted as a filled area, so a shape without a visible fill would show it
        // through.
        if (shadow && fill.isVisible()) {
            // The angle runs clockwise on the screen, as y grows downwards: 90 degrees puts the
            // shadow straight below. A distance of 60 twips becomes 40.
            const double angle = shadow->direction.degree() * M_PI / 180, distance = shadow->distance / EmuPerTwip * Thinner;
            m_painter->fillPath(whole.translated(std::cos(angle) * distance, std::sin(angle) * distance), shadow->color.toRgb(m_colors));
        }
        // Only after the shadow, which has to lie beneath all parts.
        for (const PainterPathItem &item : paths) {
            const QPainterPath path = inTwips.map(item.path);
            // The bounds are those of the whole shape, so the parts share one fill area instead of
            // each having its own.
            if (item.fill && fill.isVisible())
                fillPath(m_painter, path, fill, { whole.boundingRect(), {} }, item.fillMode);
            if (item.stroke && outlined)
                stroke(path, look);
        }
    }
    void stroke(const QPainterPath &path, const dml::ShapeLook &look) const
    {
        // Only the fill colour of the outline is handed on, whatever else its fill may hold.
        const OutlineFetcher line(m_colors, look.outline);
        if (line.isVisible())
            strokeOutline(m_painter, path, line, line.fill().fillColor());
    }

    QPainter *m_painter;
    const DiagramStyle &m_style;
    const SchemeColorInterpreter &m_colors;
};

void drawOrganisation(const Sketch &sketch)
{
    // The lines come first, so that boxes cover what runs beneath them. Their ends follow from the
    // places of the boxes below: the top one spans 148 to 208 and ends at 53, so its line starts
    // at 178, 53. Moving a box means moving its lines too.
    sketch.lines({ { 178, 53, 178, 103 }, { 166, 83, 178, 83 }, { 94, 113, 94, 103 }, { 94, 103, 262, 103 },
        { 262, 103, 262, 113 }, { 94, 133, 94, 143 }, { 262, 133, 262, 143 }, { 46, 153, 46, 143 }, { 46, 143, 136, 143 },
        { 136, 143, 136, 153 }, { 220, 153, 220, 143 }, { 220, 143, 310, 143 }, { 310, 143, 310, 153 },
        { 46, 173, 46, 243 }, { 46, 243, 58, 243 }, { 136, 173, 136, 243 }, { 136, 243, 148, 243 }, { 46, 203, 58, 203 },
        { 136, 203, 148, 203 } }, sketch.style().lines);
    // The formats go by level, so boxes side by side look alike.
    const auto box = [&](double left, double top, const FormatList &format) { sketch.box({ left, top, 60, 20 }, format); };
    box(148, 33, sketch.node(0));
    for (const double x : { 64, 232 })
        box(x, 113, sketch.node(1));
    for (const double x : { 16, 106, 190, 280 })
        box(x, 153, sketch.node(2));
    for (const double x : { 58, 148 }) {
        box(x, 193, sketch.node(3));
        box(x, 233, sketch.node(3));
    }
    // This box hangs beside the trunk and ends at 166, where a short line leads to 178.
    box(106, 73, sketch.style().besides);
}

void drawHub(const Sketch &sketch)
{
    // The spokes run from the edge of the middle circle to the edges of the others. The upper one
    // goes from 119 to 79, where the circle at 29 with a size of 50 ends.
    sketch.lines({ { 178, 119, 178, 79 }, { 199, 131, 234, 111 }, { 199, 156, 234, 176 }, { 178, 169, 178, 209 },
        { 156, 156, 121, 176 }, { 156, 131, 121, 111 } }, sketch.style().lines);
    sketch.ellipse(153, 119, 50, sketch.node(0));
    constexpr double Ring[][2] = { { 153, 29 }, { 230, 74 }, { 230, 164 }, { 153, 209 }, { 75, 164 }, { 75, 74 } };
    // around leaves the first format to the circle in the middle, unless it is the only one.
    for (int i = 0; i < 6; ++i)
        sketch.ellipse(Ring[i][0], Ring[i][1], 50, sketch.around(i));
}

void drawCycle(const Sketch &sketch)
{
    // One arrow runs from 118 degrees to its tip at 66. That is 52 of the 60 degrees it has, so 8
    // remain free before the next.
    constexpr double Radius = 90, Half = 14, Head = 22, From = 118, Bend = 82, Tip = 66; // degrees against the clock
    // The sine is negated because y grows downwards. The angles then agree with those of arcTo.
    const auto at = [](double radius, double degrees) {
        return QPointF(radius * std::cos(degrees * M_PI / 180), -radius * std::sin(degrees * M_PI / 180));
    };
    const auto square = [](double radius) { return QRectF(-radius, -radius, 2 * radius, 2 * radius); };
    QPainterPath arrow(at(Radius + Half, From));
    // Along the outer edge with the clock, hence the negative sweep. The head follows, and the
    // inner edge leads back the other way.
    arrow.arcTo(square(Radius + Half), From, Bend - From);
    arrow.lineTo(at(Radius + Head, Bend));
    arrow.lineTo(at(Radius, Tip));
    arrow.lineTo(at(Radius - Head, Bend));
    arrow.lineTo(at(Radius - Half, Bend));
    arrow.arcTo(square(Radius - Half), Bend, From - Bend);
    arrow.closeSubpath();
    // The arrow is built around the origin: it is turned there first and then moved to the middle
    // of the picture.
    for (int i = 0; i < 6; ++i)
        sketch.shape(QTransform().translate(178, 144).rotate(60 * i).map(arrow), sketch.node(i));
}

void drawPyramid(const Sketch &sketch)
{
    constexpr double Top = 35, Level = 40, Slope = 24;
    for (int i = 0; i < 5; ++i) {
        QPainterPath level;
        // Each level starts as wide as the one above ends, so the slopes run through. The first
        // has a width of 0 at its top and is a triangle.
        const double y = Top + i * Level;
        level.addPolygon(QPolygonF(QVector<QPointF> { QPointF(178 - i * Slope, y), QPointF(178 + i * Slope, y),
            QPointF(178 + (i + 1) * Slope, y + Level), QPointF(178 - (i + 1) * Slope, y + Level) }));
        level.closeSubpath();
        sketch.shape(level, sketch.node(i));
    }
}

void drawCircles(const Sketch &sketch)
{
    constexpr double Places[][2] = { { 128, 60 }, { 165, 94 }, { 151, 138 }, { 105, 138 }, { 91, 94 } };
    // The circles overlap, and later ones cover earlier ones unless their fill lets them show.
    for (int i = 0; i < 5; ++i)
        sketch.ellipse(Places[i][0], Places[i][1], 100, sketch.node(i));
    constexpr double Labels[][2] = { { 157, 30 }, { 275, 90 }, { 245, 240 }, { 70, 240 }, { 40, 90 } };
    for (const auto &label : Labels) {
        // A style without a format for the labels gets none.
        if (!sketch.style().besides.empty())
            sketch.box({ label[0], label[1], 40, 20 }, sketch.style().besides);
    }
}

void drawTarget(const Sketch &sketch)
{
    // From the largest to the smallest, as each would hide the smaller ones within it. All are
    // centred at 120, 160, and the innermost takes the first format.
    for (int i = 0; i < 5; ++i)
        sketch.ellipse(20 + 20 * i, 60 + 20 * i, 200 - 40 * i, sketch.node(4 - i));
    // The same for all styles, unlike the lines of the other diagrams.
    static const FormatList line { { PropLine, 1 }, { PropLineColor, 0x80001 } };
    for (int i = 0; i < 5; ++i) {
        // The first line starts at the centre, the others in the middle of their rings: the second
        // ring lies between 140 and 160, so its line starts at 150. The labels are 16 apart and 16
        // high, so they touch without overlapping.
        const double x = i ? 130 + 20 * i : 120, y = 18 + 16 * i;
        sketch.lines({ { x, 160, 250, y }, { 250, y, 260, y } }, line);
        sketch.box({ 260, y - 8, 40, 16 }, sketch.style().besides, false);
    }
}

// The order has to follow the numbers of the kinds from OrganisationChart on, since the kind is
// turned into an index here.
constexpr void (*kKinds[])(const Sketch &) = { drawOrganisation, drawHub, drawCycle, drawPyramid, drawCircles, drawTarget };

}

void KVYN_DrawUtil::DrawDiagramStyle(QPainter *painter, const QSizeF &size, int kind, int index, const SchemeColorInterpreter &colors)
{
    // Without a style nothing is painted, and the painter stays untouched.
    const DiagramStyle *style = diagramStyleAt(kind, index);
    if (!style)
        return;
    const zpt::GraphicsStorer state(painter);
    painter->setRenderHint(QPainter::Antialiasing);
    // Maps the drawing, 356 steps of 15 twips wide, onto the given size; for a width of 178 the
    // scale is 1/30. Width and height are scaled apart, so other proportions stretch the picture.
    // The minimum of 1 keeps the scale from becoming 0.
    painter->scale(qMax(size.width(), 1.0) / Width / Step, qMax(size.height(), 1.0) / Height / Step);
    kKinds[kind - OrganisationChart](Sketch(painter, *style, colors));
}
