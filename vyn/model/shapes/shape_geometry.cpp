/*
 * Answers where a shape is seen on its page, which parts of its box are filled, and how large
 * something may be to fit on a page. Places are kept in EMU by the shapes and leave
 * calcShapeAchorRect in twips, whereas filledParts stays in EMU and starts at the shape's own
 * corner.
 */
#include "vyn/model/shapes/shape_geometry.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::AbstractShape;

// Without a presentation or its page setup the page counts as 14400 by 10800 twips.
static QSizeF pageSize(IPresentation *presentation)
{
    float width = 14400, height = 10800;
    IPageSetup *page = presentation ? presentation->pageSetup() : nullptr;
    if (page) {
        page->getSlideWidth(&width);
        page->getSlideHeight(&height);
    }
    return { static_cast<double>(width), static_cast<double>(height) };
}

// A background has no place of its own: it covers the page from 0, 0. No shape, or a background on
// no slide, gives an empty rectangle.
QRectF calcShapeAchorRect(const AbstractShape *shape)
{
    if (!shape)
        return {};
    if (shape->isBackground()) {
        ISlideBase *slide = getSlideBase(shape);
        return slide ? QRectF(QPointF(), pageSize(slide->getPresentation())) : QRectF();
    }
    const QRectF place = drawing::seenPlace(*shape);
    return { place.topLeft() / EmuPerTwip, place.size() / EmuPerTwip };
}

// Without an own form, as for groups and shapes with graphic data, the whole box is the only part
// that is added here.
std::vector<QPainterPath> filledParts(const AbstractShape &shape)
{
    const QRectF box(QPointF(), drawing::placeOf(shape).size());
    const auto *single = dynamic_cast<const VynIndividualShape *>(&shape);
    const drawing::Geometry2D form = single && !single->hasGraphicData() ? single->geometryFetcher() : drawing::Geometry2D();
    std::vector<QPainterPath> parts;
    if (!form.hasGeometry2DData()) {
        parts.emplace_back();
        parts.back().addRect(box);
    }
    for (const drawing::PainterPathItem &item : form.paths(box.size())) {
        if (item.fill && item.path.elementCount() > 2) // between two points is nothing
            parts.push_back(item.path);
    }
    return parts;
}

// Only shrinks: 38400 by 1000 on a page of 19200 by 10800 is halved to 19200 by 500.
QSizeF adjustShapeSizeToPage(const QSizeF &size, const QSizeF &page)
{
    return size.width() <= page.width() && size.height() <= page.height() ? size : size.scaled(page, Qt::KeepAspectRatio);
}
