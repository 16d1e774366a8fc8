// Diagrams of the old kinds as small pictures, in the styles that people may choose for them.
#include "core/paint/painter_ext.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/view/images/draw_util.h"

#include <QPainter>
#include <QPainterPath>
#include <QTransform>

#include <cmath>

namespace KVYN_DrawUtil {

namespace {

enum Filling { Hollow, Plain, Shaded, Glowing };
enum SchemeColor { Background, Text, Shadows, Title, Fills, Accents };

struct Style {
    Filling filling;
    int colors; ///< how many of the scheme's colours the shapes take in turn, from Fills on; 0: the background
    int line; ///< SchemeColor; -1 for none
    double width;
    bool triple, dashed, shadow;
    bool round; ///< boxes of organisation charts only
};

constexpr Style kStyles[] = {
    { Plain, 1, Text, 1, false, false, false, false },
    { Hollow, 0, Text, 1, false, false, false, false },
    { Plain, 0, Text, 4, true, false, false, false },
    { Plain, 1, Text, 3, false, false, false, false },
    { Plain, 4, Text, 1, false, false, false, false },
    { Plain, 4, -1, 0, false, false, false, false },
    { Shaded, 1, -1, 0, false, false, true, false },
    { Shaded, 4, Text, 1, false, false, false, false },
    { Glowing, 4, -1, 0, false, false, true, false },
    { Plain, 0, Fills, 1, false, true, false, false },
    { Plain, 1, Text, 1, false, false, false, true },
    { Plain, 4, -1, 0, false, false, true, true },
    { Shaded, 1, Text, 1, false, false, false, true },
    { Glowing, 1, -1, 0, false, false, true, true },
};
constexpr int CommonStyles = 10; // the others differ in their boxes only

class Sketch {
public:
    Sketch(QPainter *painter, const Style &style, const uint32_t *colors)
        : m_painter(painter)
        , m_style(style)
        , m_colors(colors)
    {
    }

    QColor color(int index) const { return QColor(QRgb(m_colors[index] | 0xFF000000)); }

    void shape(const QPainterPath &path, int entry) const
    {
        const QRectF place = path.boundingRect();
        if (m_style.shadow)
            m_painter->fillPath(path.translated(3, 3), color(Shadows));
        const QColor fill = m_style.colors ? color(Fills + entry % m_style.colors) : color(Background);
        if (m_style.filling == Plain)
            m_painter->fillPath(path, fill);
        if (m_style.filling == Shaded) {
            QLinearGradient gradient(place.topLeft(), place.bottomLeft());
            gradient.setColorAt(0, fill.lighter(170));
            gradient.setColorAt(1, fill);
            m_painter->fillPath(path, gradient);
        }
        if (m_style.filling == Glowing) {
            QRadialGradient gradient(place.center(), qMax(place.width(), place.height()) / 2);
            gradient.setColorAt(0, fill.lighter(200));
            gradient.setColorAt(1, fill);
            m_painter->fillPath(path, gradient);
        }
        if (m_style.line < 0)
            return;
        m_painter->strokePath(path, pen(m_style.width));
        if (m_style.triple) // a thin line between two others
            m_painter->strokePath(path, QPen(color(Background), m_style.width / 2));
        if (m_style.triple)
            m_painter->strokePath(path, QPen(color(m_style.line), m_style.width / 6));
    }
    void ellipse(double left, double top, double size, int entry) const
    {
        QPainterPath path;
        path.addEllipse(left, top, size, size);
        shape(path, entry);
    }
    void box(double left, double top, int entry) const
    {
        QPainterPath path;
        const double corner = m_style.round ? 8 : 0;
        path.addRoundedRect(left, top, 60, 20, corner, corner);
        shape(path, entry);
    }
    void lines(std::initializer_list<QLineF> list) const
    {
        m_painter->setPen(QPen(color(m_style.line < 0 ? Text : m_style.line), 1));
        for (const QLineF &line : list)
            m_painter->drawLine(line);
    }

private:
    QPen pen(double width) const
    {
        QPen pen(color(m_style.line), width, Qt::SolidLine, Qt::SquareCap, Qt::RoundJoin);
        if (m_style.dashed)
            pen.setDashPattern({ 1, 2 });
        return pen;
    }

    QPainter *m_painter;
    const Style &m_style;
    const uint32_t *m_colors;
};

void drawOrganisation(const Sketch &sketch)
{
    sketch.lines({ { 178, 53, 178, 103 }, { 166, 83, 178, 83 }, { 94, 113, 94, 103 }, { 94, 103, 262, 103 },
        { 262, 103, 262, 113 }, { 94, 133, 94, 143 }, { 262, 133, 262, 143 }, { 46, 153, 46, 143 }, { 46, 143, 136, 143 },
        { 136, 143, 136, 153 }, { 220, 153, 220, 143 }, { 220, 143, 310, 143 }, { 310, 143, 310, 153 },
        { 46, 173, 46, 243 }, { 46, 243, 58, 243 }, { 136, 173, 136, 243 }, { 136, 243, 148, 243 }, { 46, 203, 58, 203 },
        { 136, 203, 148, 203 } });
    sketch.box(148, 33, 0);
    for (const double x : { 64, 232 })
        sketch.box(x, 113, 1);
    for (const double x : { 16, 106, 190, 280 })
        sketch.box(x, 153, 2);
    for (const double x : { 58, 148 }) {
        sketch.box(x, 193, 3);
        sketch.box(x, 233, 3);
    }
    sketch.box(106, 73, 1);
}

void drawHub(const Sketch &sketch)
{
    sketch.lines({ { 178, 119, 178, 79 }, { 199, 131, 234, 111 }, { 199, 156, 234, 176 }, { 178, 169, 178, 209 },
        { 156, 156, 121, 176 }, { 156, 131, 121, 111 } });
    sketch.ellipse(153, 119, 50, 0);
    constexpr double Ring[][2] = { { 153, 29 }, { 230, 74 }, { 230, 164 }, { 153, 209 }, { 75, 164 }, { 75, 74 } };
    for (int i = 0; i < 6; ++i)
        sketch.ellipse(Ring[i][0], Ring[i][1], 50, 1 + i);
}

void drawCycle(const Sketch &sketch)
{
    constexpr double Radius = 90, Half = 14, Head = 22, From = 118, Bend = 82, Tip = 66; // degrees against the clock
    const auto at = [](double radius, double degrees) {
        return QPointF(radius * std::cos(degrees * M_PI / 180), -radius * std::sin(degrees * M_PI / 180));
    };
    const auto square = [](double radius) { return QRectF(-radius, -radius, 2 * radius, 2 * radius); };
    QPainterPath arrow(at(Radius + Half, From));
    arrow.arcTo(square(Radius + Half), From, Bend - From);
    arrow.lineTo(at(Radius + Head, Bend));
    arrow.lineTo(at(Radius, Tip));
    arrow.lineTo(at(Radius - Head, Bend));
    arrow.lineTo(at(Radius - Half, Bend));
    arrow.arcTo(square(Radius - Half), Bend, From - Bend);
    arrow.closeSubpath();
    for (int i = 0; i < 6; ++i)
        sketch.shape(QTransform().translate(178, 144).rotate(60 * i).map(arrow), i);
}

void drawPyramid(const Sketch &sketch)
{
    constexpr double Top = 35, Level = 40, Slope = 24;
    for (int i = 0; i < 5; ++i) {
        QPainterPath level;
        const double y = Top + i * Level;
        level.addPolygon(QPolygonF(QVector<QPointF> { QPointF(178 - i * Slope, y), QPointF(178 + i * Slope, y),
            QPointF(178 + (i + 1) * Slope, y + Level), QPointF(178 - (i + 1) * Slope, y + Level) }));
        level.closeSubpath();
        sketch.shape(level, i);
    }
}

void drawCircles(const Sketch &sketch)
{
    constexpr double Places[][2] = { { 128, 60 }, { 165, 94 }, { 151, 138 }, { 105, 138 }, { 91, 94 } };
    for (int i = 0; i < 5; ++i)
        sketch.ellipse(Places[i][0], Places[i][1], 100, i);
}

void drawTarget(const Sketch &sketch)
{
    for (int i = 0; i < 5; ++i)
        sketch.ellipse(20 + 20 * i, 60 + 20 * i, 200 - 40 * i, 4 - i);
    for (int i = 0; i < 5; ++i) {
        const double x = i ? 130 + 20 * i : 120, y = 18 + 16 * i;
        sketch.lines({ { x, 160, 250, y }, { 250, y, 260, y } });
    }
}

constexpr void (*kKinds[])(const Sketch &) = { drawOrganisation, drawHub, drawCycle, drawPyramid, drawCircles, drawTarget };

}

int DiagramStyleCount(int kind)
{
    return kind < OrganisationChart || kind > Target ? 0 : kind == OrganisationChart ? int(std::size(kStyles)) : CommonStyles;
}

HRESULT DrawDiagramStyle(QPainter *painter, const QSizeF &size, int kind, int style, IColorSchemeData *scheme)
{
    int count = 0;
    const uint32_t *colors = nullptr;
    if (!scheme || FAILED(scheme->getCount(&count)) || count < 8 || FAILED(scheme->getColors(&colors)))
        return E_INVALIDARG;
    if (style < 0 || style >= DiagramStyleCount(kind))
        return E_INVALIDARG;
    const zpt::GraphicsStorer state(painter);
    painter->setRenderHint(QPainter::Antialiasing);
    constexpr double Width = 356, Height = 288;
    painter->scale(size.width() / Width, size.height() / Height);
    kKinds[kind - 1](Sketch(painter, kStyles[style], colors));
    return S_OK;
}

}
