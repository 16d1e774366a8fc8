/*
 * Tells which colour lies behind some words or a shape of a page. ShapesBelow lists the shapes
 * once, from the bottom up, with their boxes as parts of the page, so it doesn't notice later
 * moves. groundOf() goes down that list from the asked shape until one behind the place has a
 * solid or an unknown colour, and else samples the painted ground of the page. A clear colour from
 * colorAt() lets that search go on, an invalid one ends it, so the two must stay apart.
 */
#include "vyn/model/design/shapes_below.h"

#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_scene.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme_agent.h"
#include "core/paint/variant_image.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

#include <QPainter>

#include <algorithm>

// Divides by both sides of whole, so neither may be 0. The part is moved first and scaled then:
// within (100, 50, 200, 100), the part (150, 75, 100, 50) becomes (0.25, 0.25, 0.5, 0.5).
QRectF within(const QRectF &whole, const QRectF &part)
{
    return QTransform::fromScale(1 / whole.width(), 1 / whole.height()).mapRect(part.translated(-whole.topLeft()));
}

QImage sampleOf(const drawing::Fill &picture, const drawing::SchemeColorInterpreter &colors, const QRectF &part)
{
    constexpr QSize Sample(64, 64);
    const drawing::Blip blip = picture.blip();
    if (!blip.blipAtom())
        return {};
    // The part counts within what cropping leaves, so it is carried over to the whole picture:
    // with 0.2 cut off at the left and at the right, width is 0.6, and a part at x = 0.25 starts
    // at 0.2 + 0.25 * 0.6 = 0.35.
    const drawing::RelativeRectangle cut = picture.sourceRectangle();
    const double width = 1 - cut.left - cut.right, height = 1 - cut.top - cut.bottom;
    const QRectF shown(cut.left + part.x() * width, cut.top + part.y() * height, part.width() * width, part.height() * height);
    return partOf(drawing::recolored(blip.blipAtom()->image(), Sample, blip.effects(), colors), shown);
}

QColor meanColor(const drawing::Fill &picture, const drawing::SchemeColorInterpreter &colors, const QRectF &part)
{
    return meanColor(sampleOf(picture, colors, part));
}

// A gradient is painted on a strip that is then shrunk to one pixel, so a colour weighs as much as
// the length it takes up. The direction of the gradient plays no part.
QColor meanColor(const drawing::FillFetcher &fill)
{
    if (fill.type() != drawing::FillGradient)
        return fill.fillColor();
    constexpr int Length = 64;
    // Premultiplied, so that clear stretches lower the alpha of the mean without pulling its
    // colour towards black.
    QImage band(Length, 1, QImage::Format_ARGB32_Premultiplied);
    band.fill(Qt::transparent);
    QLinearGradient gradient(0, 0, Length, 0);
    for (const auto &stop : drawing::GradientFillFetcher(fill).stops())
        gradient.setColorAt(stop.pos, stop.color);
    QPainter(&band).fillRect(band.rect(), gradient);
    // fromRgba() keeps the alpha, which the plain constructor from a QRgb would drop.
    return QColor::fromRgba(band.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixel(0, 0));
}

bool isFilledByStyle(const drawing::AbstractShape *shape)
{
    // An index of 0 counts like a missing one: then the style gives no fill.
    return !shape->isGroupShape() && shape->fill().isNull() && shape->style().fillIndex().value_or(0);
}

drawing::Fill fillOf(const drawing::AbstractShape *shape)
{
    return isFilledByStyle(shape) ? drawing::Fill(shape->style().fillRefColor()) : shape->fill();
}

/// On its bars, or clear where one sees through to the page.
static QColor colorAt(const chart::KCTChartLayer *chart, drawing::IThemeAgent *page, const QPointF &point)
{
    const QSizeF size = drawing::placeOf(*chart->frame()).size() / EmuPerTwip;
    const drawing::SchemeColorInterpreter colors = chart->theme(page)->colorInterpreter();
    QColor seen(Qt::transparent);
    // Later items count as lying over earlier ones, so the last solid one at the point wins. An
    // item beside the point gives an invalid colour, which isn't solid and changes nothing.
    for (const chart::SceneItem &item : chart->scene(size)->items) {
        const QColor color = item.path.contains({ point.x() * size.width(), point.y() * size.height() }) ? meanColor(drawing::FillFetcher(colors, item.fill)) : QColor();
        seen = isSolid(color) ? color : seen;
    }
    return seen;
}

QColor colorAt(const drawing::AbstractShape *shape, const QRectF &part)
{
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    if (!single)
        return Qt::transparent;
    if (single->picID())
        return meanColor(single->picture(), single->colorScheme(), part);
    if (const chart::KCTChartLayer *chart = chart::chartOf(shape))
        return colorAt(chart, single->getSlideBase()->getThemeAgent(), part.center());
    const drawing::FillFetcher fill = single->fillFetcher();
    // Charts have been answered above. For other graphic content the colour is unknown, which
    // makes groundOf() stop here instead of taking the colour of something further down.
    if (single->hasGraphicData())
        return {};
    // Lines may have a fill that nobody sees.
    if (!fill.isVisible() || filledParts(*shape).empty())
        return Qt::transparent;
    return fill.type() == drawing::FillPicture ? meanColor(fill.getFill(), single->colorScheme(), part) : meanColor(fill);
}

// The result is opaque, and an alpha of the ground is ignored. Black with an alpha of 0.2 on white
// gives 0 * 0.2 + 255 * 0.8 = 204 for each part.
QColor over(const QColor &color, const QColor &ground)
{
    const auto part = [&](int own, int below) { return qRound(own * color.alphaF() + below * (1 - color.alphaF())); };
    return QColor(part(color.red(), ground.red()), part(color.green(), ground.green()), part(color.blue(), ground.blue()));
}

bool hasAt(const drawing::AbstractShape *shape, const QPointF &point)
{
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    if (!single || single->hasGraphicData())
        return true;
    const QRectF place = drawing::placeOf(*shape);
    const QPointF inParent(place.x() + point.x() * place.width(), place.y() + point.y() * place.height());
    // The paths are in the shape's own coordinates, so its turning has to be undone before the
    // point is compared with them.
    const QPointF own = drawing::ownToParent(*shape).inverted().map(inParent);
    const std::vector<QPainterPath> parts = filledParts(*shape);
    return std::any_of(parts.begin(), parts.end(), [&own](const QPainterPath &part) { return part.contains(own); });
}

QPolygonF outlineOf(const VynIndividualShape *shape, const QSizeF &page)
{
    constexpr int Points = 16;
    const QRectF own({}, drawing::placeOf(*shape).size());
    const bool isLine = !shape->picID() && !isSolid(colorAt(shape, { 0, 0, 1, 1 }));
    QPolygonF outline;
    for (const drawing::PainterPathItem &item : isLine ? shape->geometryFetcher().paths(own.size()) : drawing::PathItemList()) {
        const int count = item.path.elementCount();
        // A path with many elements gives every count / 16th of them: of 40 these are 0, 2, 5 and
        // so on up to 37. A shorter one is measured along its length at 1/32, 3/32 up to 31/32, so
        // a straight line doesn't count by its two ends alone.
        for (int i = 0; i < Points && count; ++i)
            outline << (count > Points ? QPointF(item.path.elementAt(i * count / Points)) : item.path.pointAtPercent((i + 0.5) / Points));
    }
    if (outline.isEmpty())
        outline << own.topLeft() << own.topRight() << own.bottomRight() << own.bottomLeft();
    return (drawing::ownToPage(*shape) * QTransform::fromScale(1 / page.width(), 1 / page.height())).map(outline);
}

bool liesOn(const QRectF &ground, const QRectF &place, const QPolygonF &outline)
{
    constexpr double Beyond = 0.01; // a line to the corner of a picture passes it by a hair
    const QRectF around = ground.adjusted(-Beyond, -Beyond, Beyond, Beyond);
    const auto count = std::count_if(outline.begin(), outline.end(), [&around](const QPointF &point) { return around.contains(point); });
    // Exactly half isn't enough: it takes 9 of the 16 points of a line, or 3 of 4 corners.
    return outline.isEmpty() ? ground.contains(place.center()) : 2 * count > outline.size();
}

bool isThin(const drawing::AbstractShape *shape)
{
    constexpr double Thin = 6 * EmuPerPoint;
    const QSizeF size = drawing::placeOf(*shape).size();
    return std::min(size.width(), size.height()) < Thin;
}

bool isHiddenFrom(const drawing::AbstractShape *words, const drawing::AbstractShape *shape)
{
    const auto isWithin = [words](const AbstractModel *group) {
        const AbstractModel *model = words;
        while (model && model != group)
            model = model->getParent();
        return model != nullptr;
    };
    // Goes up from the shape through its groups. A hidden group that also holds the words doesn't
    // count, but the walk continues, as a hidden one further up may still hold the shape without
    // them.
    for (; shape; shape = dynamic_cast<const drawing::AbstractShape *>(shape->getParent())) {
        if (shape->isHidden() && !isWithin(shape))
            return true;
    }
    return false;
}

QImage spotsOf(const QImage &ground)
{
    constexpr int Most = 16;
    constexpr double Alike = 1.25;
    // boundedTo() keeps small images at their size, so they are shrunk but not blown up. Each spot
    // is compared with the first one alone, and one that differs is enough to return them all.
    const QImage spots = ground.scaled(ground.size().boundedTo({ Most, Most }), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const QColor first = spots.pixelColor(0, 0);
    for (int i = 0; i < spots.width() * spots.height(); ++i) {
        if (drawing::contrast(spots.pixelColor(i % spots.width(), i / spots.width()), first) > Alike)
            return spots;
    }
    return {};
}

Ground groundOfWords(KTextFontBase *font, const Ground &around, const drawing::SchemeColorInterpreter &before, const drawing::SchemeColorInterpreter &now)
{
    const drawing::Fill highlight = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::Highlight, nullptr));
    const QColor color = highlight.type() == drawing::FillSolid ? drawing::FillFetcher(now, highlight).fillColor() : QColor();
    // The new colour decides whether the highlight counts; when it is missing, not a plain colour
    // or rather clear, the words lie on what is around them.
    return isSolid(color) ? Ground { drawing::FillFetcher(before, highlight).fillColor(), color } : around;
}

QRectF coveredBy(const drawing::AbstractShape &shape)
{
    constexpr double Edge = 1; // lines have no area
    return drawing::ownToPage(shape).mapRect(QRectF(QPointF(), drawing::placeOf(shape).size())).adjusted(-Edge, -Edge, Edge, Edge);
}

ShapesBelow::ShapesBelow(ISlideBase *page)
    : m_page(page)
    , m_size(slideSize(page->getPresentation()) * EmuPerTwip)
{
    visitShapes(page->getShapeTree(), [this](drawing::AbstractShape *shape) {
        // The index is taken before the shape is added, so that it is the shape's own place in
        // m_shapes.
        m_order[shape] = m_shapes.size();
        m_shapes.emplace_back(shape, within({ {}, m_size }, drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape))));
    });
}

Ground ShapesBelow::groundOf(const drawing::AbstractShape *above, const QRectF &place, const QPolygonF &outline)
{
    // The index goes down before it is used, so the search starts right below the shape and
    // doesn't meet the shape itself. One that wasn't in the tree at the start gets 0 and goes
    // straight to the ground of the page.
    size_t index = m_order[above];
    while (index > 0) {
        const auto &[shape, box] = m_shapes[--index];
        const QRectF part = liesOn(box, place, outline) && !isHiddenFrom(above, shape) ? within(box, place) : QRectF();
        const QColor color = !part.isEmpty() && hasAt(shape, part.center()) ? colorAt(shape, part) : QColor(Qt::transparent);
        if (!color.isValid() || isSolid(color))
            return { color, color };
    }
    // Painted when first needed and then kept for the following calls.
    if (m_ground.isNull())
        m_ground = paintGround(m_page);
    if (m_ground.isNull())
        return {};
    const QImage behind = partOf(m_ground, place);
    return { meanColor(behind), meanColor(behind), true, outline.isEmpty() ? spotsOf(behind) : QImage() };
}

// Compares boxes alone, without regard to the form or fill of what lies above; boxes that merely
// share an edge don't count.
bool ShapesBelow::isCovered(const drawing::AbstractShape *shape, const QRectF &place)
{
    return !isThin(shape)
        && std::any_of(m_shapes.begin() + std::ptrdiff_t(m_order[shape]) + 1, m_shapes.end(), [&place](const auto &other) { return other.second.intersects(place); });
}
