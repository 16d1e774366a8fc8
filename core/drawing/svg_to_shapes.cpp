/*
 * Turns a vector picture into shapes by painting it on a device that keeps outlines instead of
 * pixels. drawingOf() renders the picture as it shows now into a PathRecorder, whose engine adds
 * each path to a Drawing in twips, with transform and opacity already worked in. convert() then
 * maps the paths to the page and makes a shape from each, with fillOf() for the area and lineOf()
 * for the line. convertCheck() and convert() each record anew, and convert() does not look for
 * images itself, so the check comes first.
 */
#include "core/drawing/svg_to_shapes.h"

#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/svg.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"

#include <QPaintDevice>
#include <QPaintEngine>
#include <QtMath>

#include <algorithm>
#include <climits>
#include <vector>

namespace drawing {

namespace {

// There are 914400 EMU and 1440 twips to the inch.
constexpr double EmuPerTwip = 635;

struct PaintedPath {
    QPainterPath path; ///< in the picture's own box, in twips, as is all of its look
    QPen pen;
    QBrush brush;
};

QColor seenThrough(QColor color, double opacity)
{
    color.setAlphaF(color.alphaF() * opacity);
    return color;
}

struct Drawing {
    std::vector<PaintedPath> paths;
    bool hasImages = false;

    void add(const PaintedPath &painted)
    {
        const bool hasLine = painted.pen.style() != Qt::NoPen, hasArea = painted.brush.style() != Qt::NoBrush;
        // An area and the line around it are painted one after the other.
        PaintedPath *last = paths.empty() ? nullptr : &paths.back();
        // Only a line that directly follows an area with the same path and no line yet joins it. A
        // rectangle filled and then stroked thus gives one entry; with the line painted first, it
        // gives two.
        if (hasLine && !hasArea && last && last->pen.style() == Qt::NoPen && last->path == painted.path)
            last->pen = painted.pen;
        else if (!painted.path.isEmpty() && (hasLine || hasArea))
            paths.push_back(painted);
    }
};

/// From the unit square or the painter's space, as the gradient has it.
QTransform placeOfGradient(const QBrush &brush, const QRectF &box)
{
    // QTransform applies the left factor first. In a box of 200 by 100 at (10, 20) the unit point
    // (0.5, 0.5) lands on (110, 70).
    const QTransform toBox = QTransform::fromScale(box.width(), box.height()) * QTransform::fromTranslate(box.x(), box.y());
    switch (brush.gradient()->coordinateMode()) {
    case QGradient::ObjectMode: return brush.transform() * toBox;
    case QGradient::ObjectBoundingMode: return toBox * brush.transform();
    default: return brush.transform();
    }
}

/// Keeps the outlines that are painted.
class PathRecorder : public QPaintDevice {
public:
    PathRecorder(const QSize &size, Drawing *drawing)
        : m_size(size)
        , m_engine(drawing)
    {
    }

    QPaintEngine *paintEngine() const override { return &m_engine; }

protected:
    int metric(PaintDeviceMetric metric) const override
    {
        // At this resolution one unit of the device is one twip.
        constexpr int TwipsPerInch = 1440;
        switch (metric) {
        case PdmWidth: return m_size.width();
        case PdmHeight: return m_size.height();
        case PdmNumColors: return INT_MAX;
        case PdmDepth: return 32;
        case PdmDpiX:
        case PdmDpiY:
        case PdmPhysicalDpiX:
        case PdmPhysicalDpiY: return TwipsPerInch;
        case PdmDevicePixelRatio: return 1;
        case PdmDevicePixelRatioScaled: return int(devicePixelRatioFScale());
        default: return QPaintDevice::metric(metric);
        }
    }

private:
    class Engine : public QPaintEngine {
    public:
        // As all features are claimed, Qt hands over paths, gradients and opacity as they were
        // set, and drawPath() has to work in the transform itself. The base class turns lines,
        // rectangles and ellipses into calls of drawPolygon() or drawPath().
        explicit Engine(Drawing *drawing)
            : QPaintEngine(AllFeatures)
            , m_drawing(drawing)
        {
        }
        bool begin(QPaintDevice *) override { return true; }
        bool end() override { return true; }
        Type type() const override { return User; }
        void updateState(const QPaintEngineState &) override { }
        void drawPixmap(const QRectF &, const QPixmap &, const QRectF &) override { m_drawing->hasImages = true; }
        void drawImage(const QRectF &, const QImage &, const QRectF &, Qt::ImageConversionFlags) override { m_drawing->hasImages = true; }

        void drawPolygon(const QPointF *points, int count, PolygonDrawMode mode) override
        {
            QPainterPath path;
            path.addPolygon(QPolygonF(QVector<QPointF>(points, points + count)));
            path.setFillRule(mode == WindingMode ? Qt::WindingFill : Qt::OddEvenFill);
            // Polylines stay open; closing them would add a stroke back to the start.
            if (mode != PolylineMode)
                path.closeSubpath();
            drawPath(path);
        }

        void drawPath(const QPainterPath &path) override
        {
            const QTransform place = state->transform();
            QPen pen = painter()->pen();
            QBrush brush = painter()->brush();
            if (pen.style() != Qt::NoPen) {
                pen.setColor(seenThrough(pen.color(), painter()->opacity()));
                pen.setWidthF(pen.isCosmetic() ? 0 : pen.widthF() * std::sqrt(std::abs(place.determinant())));
            }
            if (brush.gradient()) {
                // The base class holds the kind and the points of the gradient, so this copy loses
                // nothing and fillOf() may cast it back.
                QGradient gradient = *brush.gradient();
                QGradientStops stops = gradient.stops();
                for (QGradientStop &stop : stops)
                    stop.second = seenThrough(stop.second, painter()->opacity());
                gradient.setStops(stops);
                gradient.setCoordinateMode(QGradient::LogicalMode);
                // Reads mode and transform of the old brush, so it must come before the brush is
                // replaced. The box is that of the path before it is mapped.
                const QTransform own = placeOfGradient(brush, path.boundingRect());
                brush = QBrush(gradient);
                brush.setTransform(own * place);
            } else if (brush.style() != Qt::NoBrush) {
                brush.setColor(seenThrough(brush.color(), painter()->opacity()));
            }
            m_drawing->add({ place.map(path), pen, brush });
        }

    private:
        Drawing *m_drawing;
    };

    const QSize m_size;
    mutable Engine m_engine;
};

/// From the start of a gradient to its end, as shares of the way across the shape.
Fill linearFill(const QLinearGradient &gradient, const QTransform &place, const QRectF &box, GradientStops stops)
{
    const QLineF way(place.map(gradient.start()), place.map(gradient.finalStop()));
    const double length = way.length();
    Fill fill(FillGradient);
    fill.setShadeType(ShadeLinear);
    fill.setAngleScaled(false);
    // With start and end on one point there is no direction: the stops stay as they are and no
    // angle is set.
    if (length > 0) {
        const QPointF direction = (way.p2() - way.p1()) / length;
        const double reach = std::abs(box.width() * direction.x()) + std::abs(box.height() * direction.y());
        // Distance from the near edge of the box to the start, along the gradient. In a box from 0
        // to 200, a gradient from 50 to 150 has reach 200 and start 50, so its stops 0 and 1 move
        // to 0.25 and 0.75.
        const double start = QPointF::dotProduct(way.p1() - box.center(), direction) + reach / 2;
        for (GradientStop &stop : stops)
            stop.pos = reach > 0 ? qBound(0.0, (start + stop.pos * length) / reach, 1.0) : stop.pos;
        fill.setLinearAngle(PositiveFixedAngle::fromDegree(qRadiansToDegrees(std::atan2(direction.y(), direction.x()))));
    }
    fill.setStops(stops);
    return fill;
}

Fill fillOf(const QBrush &brush, const QRectF &box)
{
    if (brush.style() == Qt::NoBrush)
        return Fill::No;
    const QGradient *gradient = brush.gradient();
    if (!gradient)
        return Fill(Color::fromQColor(brush.color()));
    GradientStops stops;
    for (const QGradientStop &stop : gradient->stops())
        stops.append({ Color::fromQColor(stop.second), stop.first });
    if (gradient->type() == QGradient::LinearGradient)
        return linearFill(*static_cast<const QLinearGradient *>(gradient), brush.transform(), box, stops);
    // Radial and conical gradients both become a circle; their stops are kept, their centre and
    // radius are not read.
    Fill fill(FillGradient);
    fill.setShadeType(ShadeCircle);
    fill.setFocusRectangle({ 0.5, 0.5, 0.5, 0.5 });
    fill.setStops(stops);
    return fill;
}

Outline lineOf(const QPen &pen)
{
    Outline line;
    if (pen.style() == Qt::NoPen) {
        line.setFill(Fill::No);
        return line;
    }
    line.setFill(Fill(Color::fromQColor(pen.color())));
    // A pen of 20 twips, one point, becomes 12700 EMU.
    line.setWidth(pen.widthF() * EmuPerTwip);
    line.setEndingCap(pen.capStyle() == Qt::RoundCap ? CapRound : pen.capStyle() == Qt::SquareCap ? CapSquare : CapFlat);
    line.setJoinType(pen.joinStyle() == Qt::RoundJoin ? JoinRound : pen.joinStyle() == Qt::BevelJoin ? JoinBevel : JoinMiter);
    // Qt counts dashes in pen widths, so they need no scaling.
    if (pen.style() != Qt::SolidLine)
        line.setCustomDash(pen.dashPattern());
    return line;
}

Drawing drawingOf(const AbstractShape *picture)
{
    const QSizeF size = placeOf(*picture).size() / EmuPerTwip;
    Drawing drawing;
    PathRecorder recorder(size.toSize(), &drawing);
    const BlipAtomPtr atom = picture->hasSvg() ? picture->svg().getLatestBilpAtom(picture->colorScheme()) : BlipAtomPtr();
    // Without a picture the drawing stays empty, which convertCheck() reports as false.
    if (atom && !atom->image().isNull()) {
        zpt::PainterExt painter(&recorder);
        atom->image().render(&painter, QRectF(QPointF(), size));
    }
    return drawing;
}

}

SvgToShapeConverter::SvgToShapeConverter(AbstractShape *picture)
    : m_picture(picture)
{
}

bool SvgToShapeConverter::convertCheck() const
{
    const Drawing drawing = drawingOf(m_picture);
    return !drawing.paths.empty() && !drawing.hasImages;
}

QList<AbstractShape *> SvgToShapeConverter::convert() const
{
    // Turns and flips of the picture go into the outlines.
    const QTransform toPage = QTransform::fromScale(EmuPerTwip, EmuPerTwip) * ownToParent(*m_picture) * parentToPage(*m_picture)
        * QTransform::fromScale(1 / EmuPerTwip, 1 / EmuPerTwip);
    const std::unique_ptr<KDynamicShapeFactory> factory(m_picture->shapeTree()->createDynamicShapeFactory());
    const Drawing drawing = drawingOf(m_picture);
    QList<AbstractShape *> made;
    for (const PaintedPath &painted : drawing.paths) {
        const QPainterPath path = toPage.map(painted.path);
        // Measured after mapping, so a turned picture gives upright shapes with turned outlines.
        const QRectF box = path.boundingRect();
        AbstractShape *shape = factory->createCustomGeometryShape(painted.brush.style() != Qt::NoBrush, false);
        // The empty list reports the failure; shapes made before it are not removed here.
        if (!shape)
            return {};
        Geometry2D form;
        form.setPath(path);
        shape->setGeometry2D(form);
        shape->setOffset(box.topLeft() * EmuPerTwip);
        shape->setExtents(box.size() * EmuPerTwip);
        QBrush brush = painted.brush;
        // linearFill() compares the gradient with the box, so both have to be in page coordinates.
        brush.setTransform(brush.transform() * toPage);
        shape->setFill(fillOf(brush, box));
        shape->setOutline(lineOf(painted.pen));
        made.append(shape);
    }
    return made;
}

}
