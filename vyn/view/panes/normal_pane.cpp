/*
 * Lays out a pane that shows a single page on a canvas, and answers questions about what lies
 * there. Layout() settles the zoom, asks the drawing tool for the shown slide, measures what
 * reaches beyond the page if that isn't known, and works out canvas, page and home position. Later
 * calls such as HitTest() and GetItemRect() read these results, so Layout() has to come first.
 * Lengths are twips, 1440 to the inch, except where pixels are named.
 */
#include "vyn/view/panes/normal_pane.h"

#include "core/layer/hit_test.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QGuiApplication>

#include <cmath>

constexpr int MarginPixels = 24;

QSizeF KNormalpaneBase::GetPageSize() const
{
    return getSlideSizeF(m_presentation);
}

HRESULT KNormalpaneBase::ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom)
{
    const QSizeF page = GetPageSize();
    // Room in pixels becomes twips at zoom 1 and is compared with the page. At 96 dpi, a width of
    // 1008 leaves 960 pixels or 14400 twips, so a page of 14400 gives 1. The smaller of both
    // directions wins, kept between 0.1 and 4; a pane narrower than its margins ends up at 0.1.
    const double x = (client.width() - 2 * MarginPixels) * 1440 / dpiX / page.width();
    const double y = (client.height() - 2 * MarginPixels) * 1440 / dpiY / page.height();
    *zoom = qBound(0.1, qMin(x, y), 4.);
    return S_OK;
}

namespace {

/// One side of the canvas, seen from the page.
struct CanvasSide {
    // Measured from the page's edge at 0, so begin is never above 0.
    double begin, end;
    double home; ///< where the view begins that shows the page

    CanvasSide(double page, double contentBegin, double contentEnd, double view, double margin)
    {
        // A page that fits with both margins is centred: 100 in a view of 200 with margins of 10
        // starts at -50. A larger one starts a margin before its edge. Content reaching beyond
        // these bounds widens the canvas by itself and a margin, so -80 moves the beginning to
        // -90.
        home = page < view - 2 * margin ? (page - view) / 2 : -margin;
        begin = contentBegin < home ? contentBegin - margin : home;
        end = qMax(home + view, page + margin);
        if (contentEnd > end)
            end = contentEnd + margin;
    }
};

}

double KNormalpaneBase::wholePixels(double pixels)
{
    // Rounds to pixels of the screen and not to Qt's units: at a ratio of 2, 10.3 becomes 21
    // halves, which is 10.5.
    const double fineness = qGuiApp ? qGuiApp->devicePixelRatio() : 1;
    constexpr double AlmostHalf = 0.4999; // the middle between two goes to the same one whatever the last digits say
    return std::floor(pixels * fineness + AlmostHalf) / fineness;
}

HRESULT KNormalpaneBase::Layout(bool fitZoom, KCoordService *coord, const QRectF &client)
{
    double zoom = 1;
    if (fitZoom && SUCCEEDED(ComputeFitZoom(coord->dpiX, coord->dpiY, client, &zoom)))
        coord->scaleX = coord->scaleY = zoom;
    // On a part of a pixel, the paper would shine through the soft edge of whatever covers the page.
    const auto fitted = [](double pixels) { return pixels > 1 ? wholePixels(pixels) / pixels : 1; };
    // Both directions are corrected on their own after the zoom is set: a page 799.6 pixels wide
    // is scaled by 800 / 799.6. At one pixel or less the factor is 1, which also avoids dividing
    // by zero.
    coord->scaleX *= fitted(GetPageSize().width() * coord->pixelsX());
    coord->scaleY *= fitted(GetPageSize().height() * coord->pixelsY());
    m_pageCount = m_slides->slideCount();
    m_index = m_slides->shownIndex();
    const ISlideBase *shown = m_slides->view() ? m_slides->shownSlide() : nullptr;
    const bool other = std::exchange(m_shown, shown) != shown; // one that takes the place of a deleted one has its number
    if (other)
        BeforeShowingPage();
    // Measuring is repeated only for another slide or after OnPaneUpdate() has cleared the old
    // result, so plain zooming reuses it.
    if (other || m_content.isNull())
        m_content = measureContent();

    const QSizeF size = GetPageSize(), view = coord->twipsOfView(client.size().toSize());
    const double margin = coord->twipsOfPixels(MarginPixels);
    const CanvasSide x(size.width(), m_content.left(), m_content.right(), view.width(), margin);
    const CanvasSide y(size.height(), m_content.top(), m_content.bottom(), view.height(), margin);
    // Moves the origin from the page's corner to that of the canvas. With x.begin at -50, the page
    // lies at 50.
    m_page = { { -x.begin, -y.begin }, size };
    m_canvas = { x.end - x.begin, y.end - y.begin };
    m_home = { x.home - x.begin, y.home - y.begin };
    return S_OK;
}

SlideVisual *KNormalpaneBase::shownVisual() const
{
    ISlideBase *slide = m_slides->view() ? m_slides->shownSlide() : nullptr;
    return slide ? static_cast<SlideVisual *>(slide->getSlideLayer()->getVisual(m_slides->view())) : nullptr;
}

// The page is always part of the result, so content can widen the canvas but never cut into the
// page.
QRectF KNormalpaneBase::measureContent() const
{
    const QRectF page(QPointF(), GetPageSize());
    SlideVisual *slide = shownVisual();
    const auto marks = ViewTools::get().marksBounds;
    return slide ? page | calcSlideContentBounds(slide) | (marks ? marks(slide) : QRectF()) : page;
}

QRectF KNormalpaneBase::selectedShapes() const
{
    QRectF bounds;
    VynDocumentSelection *document = documentSelection(m_presentation, m_slides->view());
    AbstractSelection *shapes = document ? document->getActiveShapeTreeSelection() : nullptr;
    SlideVisual *slide = shownVisual();
    for (int i = 0; shapes && slide && i < shapes->getSelectModelCount(); ++i) {
        // Shapes without a visual in this view are skipped. The boxes of the others are mapped up
        // to the slide, so that shapes inside groups add up in the same coordinates.
        if (AbstractVisual *visual = shapes->getSelectModel(i)->getVisual(m_slides->view()))
            bounds |= visual->calcTransFromCurrent2AncestorVisual(slide).mapRect(visual->boundingRectSelf());
    }
    return bounds;
}

HRESULT KNormalpaneBase::HitTest(int, int, KCoordService *coord, ZavHitTest *out)
{
    *out = {};
    out->kind = HitSlide;
    out->object = static_cast<IVynHitTestInfo *>(this);
    m_hit = {};
    m_hit.part = PaneHit::BesideSlide;
    // The point isn't looked at, as the whole pane counts as beside the slide. The target is the
    // place behind the shown one, or 0 if none is shown and the index is -1. The details stay in
    // the pane, and the next test overwrites them.
    m_hit.target = m_index + 1;
    m_hit.itemRect = coord->toDevice(m_page);
    return S_OK;
}

HRESULT KNormalpaneBase::OnPaneUpdate(PaneChange kind, unsigned, const SlideChange *)
{
    // Only forgets the measurement; the next Layout() takes it again.
    if (kind == DocumentChanged)
        m_content = {};
    return S_OK;
}

HRESULT KNormalpaneBase::GetItemRect(int, QRectF *out)
{
    *out = m_page;
    return S_OK;
}

HRESULT KNormalpaneBase::GetCurrentIndex(int *out)
{
    *out = m_index;
    return S_OK;
}

// ---------------------------------------------------------------------------------------------------------- slide pane

std::unique_ptr<KDrawingTool> KSlidePane::CreateDrawingTool()
{
    return std::make_unique<KSlideDrawingTool>(m_presentation);
}

bool KSlidePane::WantsNotification(PaneChange kind, unsigned flags)
{
    constexpr unsigned MayMoveThePage = 0x280FE;
    // A change of selection may bring another slide and is always wanted. A document change needs
    // at least one bit of the mask.
    return kind == SelectionChanged || (kind == DocumentChanged && flags & MayMoveThePage);
}
