/*
 * Answers what a pane has to know about a presentation: page sizes, which slide or master a view
 * shows, how far a slide's content reaches, and where grid and guides go. The lookups try one
 * source after another and end in a default, so a view without a selected slide still gets
 * something to show. Grid and guides are calculated in device pixels from the mapped slide
 * rectangle, so their points and lines keep their size at each zoom.
 */
#include "vyn/view/panes/pane_lookups.h"

#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/shape_visual.h"
#include "vyn/view/visuals/slide_visual.h"

#include <cmath>

// --------------------------------------------------------------------------------------------------------------- sizes

static QSizeF pageSize(IPresentation *presentation, HRESULT (IPageSetup::*getWidth)(float *),
    HRESULT (IPageSetup::*getHeight)(float *), const QSizeF &usual)
{
    IPageSetup *setup = presentation ? presentation->pageSetup() : nullptr;
    float width = 0, height = 0;
    // The size is taken or refused as a whole: a good width with a height of 0 gives the usual
    // size, not a mixture.
    if (!setup || FAILED((setup->*getWidth)(&width)) || FAILED((setup->*getHeight)(&height)) || width <= 0
        || height <= 0)
        return usual;
    return { width, height };
}

QSizeF getSlideSizeF(IPresentation *presentation)
{
    return pageSize(presentation, &IPageSetup::getSlideWidth, &IPageSetup::getSlideHeight, { 19200, 10800 });
}

QSizeF getNotesPageSize(IPresentation *presentation)
{
    return pageSize(presentation, &IPageSetup::getNotesWidth, &IPageSetup::getNotesHeight, { 10800, 14400 });
}

// -------------------------------------------------------------------------------------------------------- what to show

VynDocumentSelection *documentSelection(IPresentation *presentation, const AbstractContext *view)
{
    // A null presentation, document layer or view gives null, so callers can pass whatever they
    // have.
    VynDocumentLayer *document = presentation ? presentation->documentLayer() : nullptr;
    return document && view ? static_cast<VynDocumentSelection *>(document->getSelection(view->getSelDescriptor()))
                            : nullptr;
}

static std::vector<SlideLayer *> selectedIn(IPresentation *presentation, const AbstractContext *view, int category)
{
    // Uses presentation and view unchecked; both callers have got a selection from
    // documentSelection() before, which proves that neither is null.
    SlideContainer *container = presentation->documentLayer()->getSlideCat(category);
    auto *selection =
        container ? static_cast<SlideContainerSelection *>(container->getSelection(view->getSelDescriptor())) : nullptr;
    return selection ? selection->getSelectedSlides() : std::vector<SlideLayer *>();
}

ISlide *getViewSlide(IPresentation *presentation, const AbstractContext *view)
{
    VynDocumentSelection *selection = documentSelection(presentation, view);
    if (!selection)
        return nullptr;
    // A displayed slide wins over a selected one, and the first selected slide over the first of
    // the presentation.
    if (ISlide *shown = selection->getDisplayedSlide())
        return shown;
    const std::vector<SlideLayer *> selected = selectedIn(presentation, view, CategorySlide);
    return selected.empty() ? presentation->slides()->item(0) : dynamic_cast<ISlide *>(selected.front()->getSlide());
}

IMasterBase *getViewMaster(IPresentation *presentation, const AbstractContext *view)
{
    VynDocumentSelection *selection = documentSelection(presentation, view);
    if (!selection)
        return nullptr;
    if (IMasterBase *shown = selection->getDisplayedGeneralMaster())
        return shown;
    // Selected masters are looked at before selected layouts. The first category with a selection
    // decides, even if the cast then gives null; the first design's master serves when neither has
    // one.
    for (const int category : { CategoryMaster, CategoryLayout }) {
        const std::vector<SlideLayer *> selected = selectedIn(presentation, view, category);
        if (!selected.empty())
            return dynamic_cast<IMasterBase *>(selected.front()->getSlide());
    }
    return presentation->designs()->masterItem(0);
}

// ------------------------------------------------------------------------------------------------------------- extents

static QRectF calcShapeTreeContentBounds(const AbstractVisual *shapes)
{
    // A null QRectF adds nothing to a union, so the origin is not drawn into the bounds of shapes
    // that lie far from it.
    QRectF bounds;
    const KDrawingEnvParam screen;
    for (const AbstractVisual *shape : shapes->getSubVisuals()) {
        // Visuals that are not individual shapes just have to be visible; individual ones must
        // also want to be painted on a screen.
        const auto *individual = dynamic_cast<const VynIndividualShapeVisual *>(shape);
        if (shape->visible() && (!individual || individual->needPaint(screen)))
            bounds |= shape->transform().mapRect(shape->boundingRectSelf(1));
    }
    return bounds;
}

QRectF calcSlideContentBounds(SlideVisual *slide)
{
    RestTextFilter(slide->getCoreSlide());
    // Starting from the slide's own rectangle means that the result covers it even when there are
    // no shapes.
    QRectF bounds = slide->rect();
    // The shapes are measured between begin and end as in a real paint, but without a painter; the
    // two calls have to stay paired.
    slide->onPaintBegin(nullptr);
    for (const AbstractVisual *layer : slide->getSubVisuals()) {
        if (layer->getModel()->getModelType() == ModelType::ShapeTree)
            bounds |= calcShapeTreeContentBounds(layer);
    }
    slide->onPaintEnd(nullptr);
    return bounds;
}

// ---------------------------------------------------------------------------------------------------------------- grid

GridSteps GridSteps::of(double spacing, double pixelsOfTwip)
{
    constexpr double TwoCentimetres = 1133.8583, Closest = 5.924, LargeFrom = 16.5;
    GridSteps grid;
    int steps = 1; // to the next full line
    // Rounds two centimetres to a whole number of steps: 1133.8583 / 283 is about 4.007, less one
    // half 3.507, and the ceiling is 4. A wider spacing keeps 1, which makes each line a full one.
    if (spacing < TwoCentimetres)
        steps = int(std::ceil((0.5 * spacing + TwoCentimetres) / spacing - 1));
    grid.step = spacing * pixelsOfTwip;
    grid.major = steps;
    if (grid.step < Closest) {
        // Thins out points that stand too close, while full lines stay in place. With 4 steps of
        // 5.66 pixels, kept = 2 divides 4 and gives 11.32 pixels, so major is 2 and full lines are
        // still 22.64 apart. If no divisor above 1 will do, major is 1 and just the full lines
        // remain.
        int kept = steps / 2;
        while (kept > 1 && (steps % kept || grid.step * steps / kept <= Closest))
            --kept;
        grid.major = qMax(1, kept);
        grid.step *= steps / grid.major;
    }
    grid.large = grid.step > LargeFrom;
    return grid;
}

void drawGrid(zpt::PainterExt *painter, const QRectF &slide, double spacing)
{
    if (spacing <= 0 || !painter->isActive())
        return;
    const KPhGraphics device(painter);
    // The width of a mapped unit square is the number of device pixels in one twip.
    const GridSteps grid = GridSteps::of(spacing, device.map(QRectF(0, 0, 1, 1)).width());
    const QRectF page = device.map(slide);
    QRectF seen(0, 0, painter->device()->width(), painter->device()->height());
    if (painter->painter()->hasClipping())
        seen &= painter->painter()->clipBoundingRect();
    seen &= page;
    // Also keeps the divisions by grid.step below from dividing by zero.
    if (seen.isEmpty() || grid.step <= 0)
        return;

    QVector<QPoint> points;
    // Lines are numbered from the centre of the page, negative to the left and above, so one full
    // line runs through it in each direction. The ranges cover just the part that is seen, which
    // bounds the work on a page zoomed far beyond the window.
    const QPointF centre = page.center();
    const int left = int(std::ceil((seen.left() - centre.x()) / grid.step)),
              right = int((seen.right() - centre.x()) / grid.step);
    const int top = int(std::ceil((seen.top() - centre.y()) / grid.step)),
              bottom = int((seen.bottom() - centre.y()) / grid.step);
    for (int column = left; column <= right; ++column) {
        const bool fullColumn = column % grid.major == 0;
        for (int row = top; row <= bottom; ++row) {
            // A point has to lie on a full line: with major 2, column 1 gets the even rows and
            // column 2 gets each row.
            if (!fullColumn && row % grid.major)
                continue;
            const QPoint point(int(centre.x() + column * grid.step), int(centre.y() + row * grid.step));
            // A large point is four pixels around a centre left free.
            if (grid.large)
                points << point + QPoint(0, -1) << point + QPoint(1, 0) << point + QPoint(0, 1)
                       << point + QPoint(-1, 0);
            else
                points << point;
        }
    }
    // Seen on every background.
    painter->painter()->setCompositionMode(QPainter::CompositionMode_Difference);
    // The difference to 160 turns white, 255, into 95 and black, 0, into 160.
    painter->setPen(QColor(160, 160, 160));
    painter->painter()->drawPoints(points.constData(), points.size());
}

void drawGuides(zpt::PainterExt *painter, IPresentation *presentation, const QRectF &slide)
{
    const std::vector<KGuideLine> &guides = KVynGuideLines::of(presentation)->guides();
    if (guides.empty())
        return;
    const KPhGraphics device(painter);
    const QRect page = device.map(slide).toRect();
    painter->setRenderHint(QPainter::Antialiasing, false);
    for (const KGuideLine &guide : guides) {
        QPen pen(guide.color);
        pen.setDashPattern({ 4, 3 });
        painter->setPen(pen);
        // The position is a fraction of the page: 0.25 on a page 800 pixels wide that begins at x
        // = 100 gives 300. A guide then uses x or y, depending on its direction.
        const int x = page.x() + qRound(page.width() * guide.position),
                  y = page.y() + qRound(page.height() * guide.position);
        if (guide.vertical)
            painter->painter()->drawLine(x, page.top(), x, page.bottom());
        else
            painter->painter()->drawLine(page.left(), y, page.right(), y);
    }
}
