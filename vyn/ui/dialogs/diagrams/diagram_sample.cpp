/*
 * Draws a small picture of a diagram layout by really laying it out: points are arranged on an
 * area of usual size, turned into drawing markup, and the shapes in it are painted one by one.
 * Colours are resolved through the theme of the slide in front. Text is only hinted at by lines.
 */
#include "vyn/ui/dialogs/diagrams/diagram_sample.h"

#include "core/base/units.h"
#include "core/drawing/theme.h"
#include "core/layer/context.h"
#include "core/markup/dml.h"
#include "core/markup/shape_look.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/drawing_markup.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

using namespace drawing;
using namespace drawing::smartart;

// The element is written out as a document and read again, because the dml functions work on a
// reader. The holder has to be the parent of the colour, not the colour itself; if no root can be
// read, the result is a default Color.
Color colorIn(const Element &holder)
{
    xml::Reader reader(holder.document());
    dml::ReadContext context { reader };
    return reader.readRoot() ? dml::readColorInside(context) : Color();
}

namespace {

class SamplePainter {
public:
    SamplePainter(QPainter &painter, const SchemeColorInterpreter &colors, double scale)
        : m_painter(painter)
        , m_colors(colors)
        , m_scale(scale)
    {
    }

    void paint(const Element &shape)
    {
        const Element *properties = shape.child("dsp:spPr");
        xml::Reader reader(properties->document());
        if (!reader.readRoot())
            return;
        dml::ReadContext context { reader };
        const dml::ShapeLook look = dml::readShapeLook(context);
        const QRectF place(look.transform.offset() * m_scale, look.transform.extents() * m_scale);
        m_painter.save();
        // Goes to the centre for the rotation and then back by half the size, so that the shape
        // turns about its middle.
        m_painter.translate(place.center());
        m_painter.rotate(look.transform.rotation().degree());
        m_painter.translate(-place.width() / 2, -place.height() / 2);
        const QColor fill = fillOf(shape, look.fill);
        const bool hasLine = look.outline.fill().type() == FillSolid;
        const QColor line = hasLine ? m_colors.toRgb(look.outline.fill().color()) : QColor(Qt::transparent);
        // White forms, which shadows set off on a slide, have to be seen here, too.
        const auto isPale = [](const QColor &color) { return !color.alpha() || color.lightnessF() > 0.95; };
        // A white fill without a line gets a light grey edge: its lightness of 1.0 is over 0.95,
        // and a transparent line counts as pale. A dark line is kept, and a shape without a fill
        // never gets the grey.
        const QColor seen = fill.alpha() && isPale(fill) && isPale(line) ? QColor(Qt::lightGray) : line;
        m_painter.setPen(seen.alpha() ? QPen(seen, 1) : QPen(Qt::NoPen));
        for (const PainterPathItem &item : look.geometry.paths(look.transform.extents(), {}, m_scale)) {
            m_painter.setBrush(item.fill && fill.alpha() ? QBrush(fill) : QBrush(Qt::NoBrush));
            m_painter.drawPath(item.path);
        }
        m_painter.restore();
        // Comes after restore because place is in the painter's unturned coordinates. Two children
        // of the text body are left out of the count of lines.
        if (shape.child("dsp:txBody") && !fill.alpha())
            paintWords(place, int(shape.child("dsp:txBody")->children.size()) - 2);
    }

private:
    QColor fillOf(const Element &shape, const Fill &fill) const
    {
        if (fill.type() == FillSolid)
            return m_colors.toRgb(fill.color());
        const Element *style = shape.child("dsp:style"), *reference = style ? style->child("a:fillRef") : nullptr;
        // The style's reference counts only if the shape has no fill of its own. An index of 0, or
        // a fill that is neither null nor solid, gives transparent.
        if (!fill.isNull() || !reference || reference->integer("idx") < 1)
            return Qt::transparent;
        return m_colors.toRgb(colorIn(*reference));
    }
    /// Lines stand for text without a shape.
    void paintWords(const QRectF &place, int count)
    {
        constexpr int MostLines = 4;
        m_painter.setPen(QPen(m_colors.toRgb(Color(Color::Text1)), 1));
        // One to four lines, evenly spread: three on a height of 80 lie 20, 40 and 60 below the
        // top.
        for (int i = 0; i < qBound(1, count, MostLines); ++i) {
            const double y = place.top() + place.height() * (i + 1) / (qBound(1, count, MostLines) + 1);
            m_painter.drawLine(QPointF(place.left() + place.width() * 0.1, y), QPointF(place.left() + place.width() * 0.6, y));
        }
    }

    QPainter &m_painter;
    const SchemeColorInterpreter m_colors;
    const double m_scale;
};

}

QPixmap diagramSample(const Element &layout, const QSize &size, const Element *colors, const Element *style, const DataModel *model)
{
    const double ratio = qApp->devicePixelRatio();
    QPixmap picture(size * ratio);
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    const auto slide = selection::slide();
    IThemeAgent *theme = slide ? slide->getSlideLayer()->getGlobalData()->getThemeAgent() : nullptr;
    // Leaving here also keeps a width of zero out of the division below.
    if (!theme || size.isEmpty())
        return picture;
    const DataModel points = model ? *model : firstPoints(layout);
    // A usual size, so that everything has its usual proportions.
    constexpr double Width = 160;
    const QSizeF area(Width, Width * size.height() / size.width());
    const SchemeColorInterpreter scheme = theme->colorInterpreter();
    // Without given colors or style, the first entry of the catalogue is used. The lambda wraps
    // the colour element because colorIn looks for a colour inside its holder.
    const Looks looks { colors ? *colors : colorSets().front().definition, style ? *style : quickStyles().front().definition,
        [&scheme](const Element &color) { return scheme.toRgb(colorIn(Element("a:solidFill", {}, { color }))); }, {} };
    const Element drawing = drawingOf(arrange(points, layout, area, QStringLiteral("Arial")), looks);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    constexpr int Margin = 2;
    painter.translate(Margin, Margin);
    // Turns EMU into pixels: at a width of 84, the 80 pixels between the margins stand for 160 mm.
    SamplePainter shapes(painter, scheme, (size.width() - 2 * Margin) / (Width * EmuPerMillimetre));
    const Element *tree = drawing.child("dsp:spTree");
    // The order of the tree is the order of painting, so later shapes cover earlier ones.
    for (const Element &shape : tree ? tree->children : std::vector<Element>()) {
        if (shape.name == "dsp:sp")
            shapes.paint(shape);
    }
    return picture;
}
