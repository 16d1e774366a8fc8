/*
 * Turns the SVG of a picture into shapes that can be edited singly. The SVG is rendered onto a
 * paint device that shows nothing but writes down outline, fill and line of what is painted, in
 * twips of the page and in painting order. Custom shapes are then made from these parts, grouped
 * unless there is just one, and moved next to the picture in the tree. Recording has to end before
 * shapes are made, because a stroke can still change the part before it.
 */
#include "core/edit/svg_to_shape.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/outline.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/svg.h"
#include "core/drawing/theme_agent.h"
#include "core/edit/grouping.h"
#include "core/paint/common_area.h"
#include "core/paint/painter_ext.h"
#include "core/paint/path_engine.h"
#include "core/paint/variant_image.h"

#include <QPaintDevice>
#include <QPaintEngine>
#include <QPainter>

#include <cmath>

namespace drawing {

namespace {

constexpr size_t MostParts = 2000; // maps of a country have more, and nobody edits those by hand

struct Part {
    QPainterPath outline; ///< twips of the page
    Fill fill;
    Outline line;
};

// Needs at least one stop, in rising order; drawPath checks for an empty list before it asks for a
// gradient. Places outside of the stops get the colour of the nearest end.
QColor colorAt(const QGradientStops &stops, double at)
{
    if (at <= stops.first().first)
        return stops.first().second;
    for (int i = 1; i < stops.size(); ++i) {
        const auto &[from, a] = stops[i - 1];
        const auto &[to, b] = stops[i];
        if (at > to)
            continue;
        // Between stops at 0.2 and 0.6, a place of 0.3 has a share of 0.25, so reds of 0 and 200
        // mix to 50.
        const double share = to > from ? (at - from) / (to - from) : 1;
        const auto mixed = [&](int x, int y) { return int(std::lround(x + (y - x) * share)); };
        return { mixed(a.red(), b.red()), mixed(a.green(), b.green()), mixed(a.blue(), b.blue()), mixed(a.alpha(), b.alpha()) };
    }
    return stops.last().second;
}

Color withOpacity(QColor color, double opacity)
{
    // Multiplied, not replaced: a colour that is half transparent, painted at an opacity of 0.5,
    // ends at 0.25.
    color.setAlphaF(color.alphaF() * opacity);
    return Color::fromQColor(color);
}

/// Of a gradient that begins and ends elsewhere than the shape; both as places on the shape's own way from 0 to 1.
GradientStops stopsBetween(const QGradientStops &own, double begin, double end, double opacity)
{
    GradientStops stops;
    const auto add = [&](double place, double at) { stops.append({ withOpacity(colorAt(own, at), opacity), place }); };
    // Places are turned back into the gradient's own by dividing by this length, so one near zero
    // is replaced.
    const double length = std::abs(end - begin) > 1e-6 ? end - begin : 1e-6;
    // The shape gets a stop at both ends wherever the gradient lies. With begin 0.25 and end 0.75,
    // place 0 asks for -0.5 and gets the first colour, place 1 asks for 1.5 and gets the last.
    add(0, -begin / length);
    QVector<double> places;
    for (const QGradientStop &stop : own)
        places.append(begin + stop.first * length);
    // Shapes mix light, these pictures the numbers of screens: some stops between keep their colours.
    constexpr int Between = 8;
    for (int i = 1; i < own.size(); ++i) {
        for (int part = 1; part < Between; ++part)
            places.append(begin + (own[i - 1].first + (own[i].first - own[i - 1].first) * part / Between) * length);
    }
    // The stops and the places between them were appended in two runs, so they are out of order
    // until here. What falls on or beyond the ends is left out below, since the ends have stops
    // already.
    std::sort(places.begin(), places.end());
    for (const double place : qAsConst(places)) {
        if (place > 0 && place < 1)
            add(place, (place - begin) / length);
    }
    add(1, (1 - begin) / length);
    return stops;
}

// drawn is the path before its transform, box the bounds of the clipped outline on the page. The
// gradient is placed by the first and measured against the second, because box becomes the bounds
// of the shape.
Fill gradientFill(const QBrush &brush, const QPainterPath &drawn, const QTransform &toPage, const QRectF &box, double opacity)
{
    const QGradient &gradient = *brush.gradient();
    QTransform place = brush.transform();
    // Here the gradient counts from 0 to 1 across the path's own bounds, so it is stretched to
    // these first; toPage must come after, as the bounds are not yet on the page.
    if (gradient.coordinateMode() != QGradient::LogicalMode) {
        const QRectF own = drawn.boundingRect();
        place *= QTransform::fromScale(own.width(), own.height()) * QTransform::fromTranslate(own.x(), own.y());
    }
    place *= toPage;
    Fill fill(FillGradient);
    fill.setRotateWithShape(true);
    if (gradient.type() == QGradient::LinearGradient) {
        const auto &linear = static_cast<const QLinearGradient &>(gradient);
        const QPointF from = place.map(linear.start()), to = place.map(linear.finalStop());
        const double angle = std::atan2(to.y() - from.y(), to.x() - from.x());
        const QPointF way(std::cos(angle), std::sin(angle));
        // Half the length that the box covers along the gradient's direction. For a box of 200 by
        // 100 that is 100 when the gradient runs across, and about 106 at 45 degrees.
        const double half = (std::abs(way.x()) * box.width() + std::abs(way.y()) * box.height()) / 2;
        // The centre of the box is at 0.5. In a box 200 wide with a gradient across, a point 50
        // left of the centre is at -50 / 200 + 0.5 = 0.25. Points outside give values below 0 or
        // above 1, which stopsBetween expects.
        const auto at = [&](const QPointF &point) { return half > 0 ? QPointF::dotProduct(point - box.center(), way) / (2 * half) + 0.5 : 0; };
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(PositiveFixedAngle(angle * 180 / M_PI * Angle::PerDegree));
        fill.setStops(stopsBetween(gradient.stops(), at(from), at(to), opacity));
        return fill;
    }
    // From the focus to the farthest corner.
    const auto *radial = gradient.type() == QGradient::RadialGradient ? static_cast<const QRadialGradient *>(&gradient) : nullptr;
    // A gradient that is neither linear nor radial is also drawn as a circle, around the middle of
    // the box and reaching to its corners.
    const QPointF centre = radial ? place.map(radial->focalPoint()) : box.center();
    // Starting at 1 keeps the division by it below possible for a box without any size.
    double farthest = 1;
    for (const QPointF &corner : { box.topLeft(), box.topRight(), box.bottomLeft(), box.bottomRight() })
        farthest = std::max(farthest, std::hypot(corner.x() - centre.x(), corner.y() - centre.y()));
    // The root of the determinant is the mean scale: 2 across and 8 down count as 4. With a radius
    // of 50 and the farthest corner at 100, the gradient ends at 0.5 and its last colour goes on
    // from there.
    const double radius = radial ? radial->radius() * std::sqrt(std::abs(place.determinant())) : farthest;
    const double x = box.width() > 0 ? (centre.x() - box.left()) / box.width() : 0.5, y = box.height() > 0 ? (centre.y() - box.top()) / box.height() : 0.5;
    fill.setShadeType(ShadeCircle);
    // Insets from left, top, right and bottom. Opposite ones add up to 1, so the rectangle shrinks
    // to the point of the focus; a quarter across gives 0.25 and 0.75.
    fill.setFocusRectangle({ x, y, 1 - x, 1 - y });
    fill.setStops(stopsBetween(gradient.stops(), 0, radius / farthest, opacity));
    return fill;
}

/// Writes down what is painted. Pictures and patterns inside of the picture come as colours or not at all.
class Recorder : public QPaintDevice {
public:
    explicit Recorder(const QSizeF &size, IKPictureStore *store)
        : m_size(size)
        , m_engine(store)
    {
    }
    QPaintEngine *paintEngine() const override { return &m_engine; }
    const std::vector<Part> &parts() const { return m_engine.parts; }

protected:
    int metric(PaintDeviceMetric metric) const override
    {
        constexpr int DotsPerInch = 96;
        switch (metric) {
        case PdmWidth: return int(m_size.width());
        case PdmHeight: return int(m_size.height());
        case PdmDepth: return 32;
        case PdmDpiX:
        case PdmDpiY:
        case PdmPhysicalDpiX:
        case PdmPhysicalDpiY: return DotsPerInch;
        case PdmDevicePixelRatio: return 1;
        default: return QPaintDevice::metric(metric);
        }
    }

private:
    class Engine : public zpt::PathEngine {
    public:
        explicit Engine(IKPictureStore *store)
            : PathEngine(AllFeatures)
            , m_store(store)
        {
        }
        bool begin(QPaintDevice *) override { return true; }
        bool end() override { return true; }
        Type type() const override { return User; }

        // Makes one part of the path with the painter's current pen, brush and opacity, or adds
        // its line to the part before. Outline, clip and box are in page coordinates, while the
        // path itself is kept for gradients and the fill rule.
        void drawPath(const QPainterPath &path) override
        {
            const QTransform toPage = state->transform();
            const QPen pen = painter()->pen();
            const QBrush brush = painter()->brush();
            const double opacity = painter()->opacity(), scale = std::sqrt(std::abs(toPage.determinant()));
            Part part { toPage.map(path), Fill::No, {} };
            // Cutting paths is needed just where the clip doesn't hold the whole bounds; otherwise
            // the outline keeps its original curves.
            if (painter()->hasClipping()) {
                if (!clip().contains(part.outline.boundingRect()))
                    part.outline = zpt::commonArea(part.outline, clip());
            }
            // Taken after clipping, since makeShape takes the bounds of the clipped outline too
            // and gradients must fit these.
            const QRectF box = part.outline.boundingRect();
            const auto fillOf = [&](const QBrush &ink) {
                if (ink.gradient() && !ink.gradient()->stops().isEmpty())
                    return gradientFill(ink, path, toPage, box, opacity);
                return ink.style() != Qt::NoBrush && ink.color().alpha() ? Fill(withOpacity(ink.color(), opacity)) : Fill(Fill::No);
            };
            part.fill = fillOf(brush);
            part.line.setFill(pen.style() != Qt::NoPen ? fillOf(pen.brush()) : Fill(Fill::No));
            const bool strokes = part.line.fill().type() != FillNone; // letters have a pen without ink
            if (strokes) {
                // A pen of 2 at a scale of 10 is 20 twips wide. Cosmetic pens ignore the scale,
                // and hairlines of width 0 become 1 twip.
                part.line.setWidth(std::max(1.0, pen.widthF() * (pen.isCosmetic() ? 1 : scale)) * EmuPerTwip);
                part.line.setEndingCap(pen.capStyle() == Qt::RoundCap ? CapRound : pen.capStyle() == Qt::SquareCap ? CapSquare : CapFlat);
                part.line.setJoinType(pen.joinStyle() == Qt::RoundJoin ? JoinRound : pen.joinStyle() == Qt::BevelJoin ? JoinBevel : JoinMiter);
                // Dash lengths count in pen widths: a first dash of 1 gives dots, one of 4 gives
                // dashes.
                if (pen.style() != Qt::SolidLine)
                    part.line.setDashType(pen.dashPattern().value(0) < 2 ? DashSysDot : DashDash);
            }
            // Overlaps are resolved just for areas without a line, as it would change what the
            // line follows. A line is joined to the last part if that has none and the outlines
            // are equal. A level or upright line has a box without height or width and is still
            // kept; a mere point is dropped, and so are new parts beyond MostParts.
            const bool fills = part.fill.type() != FillNone;
            // Areas of shapes have holes where they cover themselves.
            if (fills && !strokes && path.fillRule() == Qt::WindingFill)
                part.outline = part.outline.simplified();
            // Many are painted twice: their area, then their line.
            if (strokes && !fills && !parts.empty() && parts.back().line.fill().type() == FillNone && parts.back().outline == part.outline)
                parts.back().line = part.line;
            else if ((strokes || fills) && (box.width() > 0 || box.height() > 0) && parts.size() < MostParts)
                parts.push_back(std::move(part));
        }
        // The image becomes a rectangle with a picture fill. Mapping the rectangle as a path keeps
        // it turned or slanted where the transform does so.
        void drawImage(const QRectF &target, const QImage &image, const QRectF &source, Qt::ImageConversionFlags) override
        {
            BlipAtomPtr atom;
            // The source is widened to whole pixels before it is cut out. Without a store, or when
            // storing fails, the image is left out and the rest goes on.
            if (!m_store || parts.size() >= MostParts || FAILED(m_store->createFromImage(BlipPng, image.copy(source.toAlignedRect()), atom.put())))
                return;
            QPainterPath box;
            box.addRect(target);
            Part part { state->transform().map(box), Fill(FillPicture), {} };
            part.fill.setStretched(true);
            part.fill.setBlip(Blip(atom.get()));
            part.line.setFill(Fill::No);
            parts.push_back(std::move(part));
        }

        std::vector<Part> parts;

    private:
        IKPictureStore *m_store;
    };

    QSizeF m_size;
    // Mutable because paintEngine() is const but has to hand out an engine that records.
    mutable Engine m_engine;
};

// Null when the factory makes no shape; convert() then goes on without this part. The path is
// given in twips, offset and extents in EMU, and both come from the same outline.
AbstractShape *makeShape(KDynamicShapeFactory &factory, const Part &part)
{
    AbstractShape *shape = factory.createCustomGeometryShape(true, false);
    if (!shape)
        return nullptr;
    const QRectF box = part.outline.boundingRect();
    Geometry2D geometry(ShapeCustom);
    geometry.setPath(part.outline);
    shape->setGeometry2D(geometry);
    shape->setFill(part.fill);
    shape->setOutline(part.line);
    shape->setOffset(box.topLeft() * EmuPerTwip);
    shape->setExtents(box.size() * EmuPerTwip);
    return shape;
}

}

// The order counts: the picture must be there and be one before its fill is asked for an SVG.
bool SvgToShapeConverter::convertCheck() const
{
    return m_picture && m_picture->isPicture() && m_picture->shapeTree() && pictureOf(m_picture).blip().blipSvg().isValid();
}

AbstractShape *SvgToShapeConverter::convert() const
{
    if (!convertCheck())
        return nullptr;
    ShapeTree *tree = m_picture->shapeTree();
    const Fill picture = pictureOf(m_picture);
    const QSizeF size = placeOf(*m_picture).size() / EmuPerTwip;
    const BlipAtomPtr atom = picture.blip().blipSvg().getLatestBilpAtom(m_picture->colorScheme());
    // A picture without width or height has no area to render into, so it isn't converted.
    if (!atom || size.isEmpty())
        return nullptr;
    Recorder recorder(size, pictureStoreOf(m_picture));
    {
        // The painter lives in a block of its own, so that painting has ended before the parts are
        // read.
        QPainter painter(&recorder);
        zpt::PainterExt target(&painter);
        const QTransform emu = QTransform::fromScale(EmuPerTwip, EmuPerTwip);
        // ownToPage works in EMU, the recorder in twips: points go to EMU, through the picture's
        // place and back. Turning and scaling stay as they are, just the shift is divided by
        // EmuPerTwip.
        painter.setTransform(emu * ownToPage(*m_picture) * emu.inverted());
        atom->image().render(&target, { QPointF(), size }, picture.sourceRectangle());
    }
    const std::unique_ptr<KDynamicShapeFactory> factory(tree->createDynamicShapeFactory());
    QList<AbstractShape *> made;
    for (const Part &part : recorder.parts()) {
        if (AbstractShape *shape = makeShape(*factory, part))
            made.append(shape);
    }
    // A single shape stands for itself. An empty list goes to groupShapes as well, and a null from
    // there ends the conversion.
    AbstractShape *whole = made.size() == 1 ? made.first() : groupShapes(tree, made);
    if (!whole)
        return nullptr;
    whole->setNameValue(m_picture->nameValue());
    whole->setDescription(m_picture->description());
    // A picture may be deep inside of groups. This climbs to the ancestor directly below the tree,
    // because the index for moveChild counts among the tree's own children.
    const AbstractShape *top = m_picture;
    while (static_cast<const AbstractModel *>(top->getParent()) != tree)
        top = static_cast<const AbstractShape *>(top->getParent());
    // With the picture, or its outermost group, at index 3, the result is moved to 4.
    tree->moveChild(whole->getIndex(), top->getIndex() + 1);
    tellHeirs({ m_picture }, { whole });
    return whole;
}

}
