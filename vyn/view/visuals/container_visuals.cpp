/*
 * Supplies two levels of the visual tree that have no size of their own. The container sends hits
 * up to the visual above it and drops what was recorded for redrawing; the shape tree takes its
 * area from the slide and lets the view type decide whether shapes can be hit.
 */
#include "vyn/view/visuals/container_visuals.h"

#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/paint/document_structure.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

ZavHitTest SlideContainerVisual::hitTest(double x, double y)
{
    AbstractVisual *above = getSupVisual();
    return above ? above->hitTest(x, y) : ZavHitTest();
}

ZavHitTest SlideContainerVisual::dragHitTest(double x, double y)
{
    AbstractVisual *above = getSupVisual();
    return above ? above->dragHitTest(x, y) : ZavHitTest();
}

QRectF SlideContainerVisual::calcDirtyRegion()
{
    // The empty result adds nothing to repaint. VynDocumentVisual::calcDirtyRegion calls this
    // after it has asked the displayed slide for its own region.
    clearRedrawCache();
    return {};
}

QRectF VynShapeTreeVisual::rect() const
{
    const AbstractVisual *slide = getSupVisual();
    return slide ? slide->rect() : QRectF();
}

zpt::PartInfo VynShapeTreeVisual::documentPart() const
{
    ISlideBase *page = getSlideBase(getModel());
    return { page && page->isMasterKind() ? zpt::PartKind::Decoration : zpt::PartKind::Group };
}

ZavHitTest VynShapeTreeVisual::hitTestSelf(const QPointF &, bool)
{
    return { 0, HitSlide, nullptr, getLayerControl() };
}

bool VynShapeTreeVisual::isNeedHitTest(const QPointF &point) const
{
    // PresenterSlideView falls under the default: it shows a single slide, yet its shapes are not
    // looked for.
    switch (getContext()->getLayoutType()) {
    case SlideView:
    case NotesView:
    case NotesPageView:
    case MasterView:
    case HandoutMasterView:
    case NotesMasterView:
    case PresenterNotesView: return ShapeTreeVisual::isNeedHitTest(point);
    default: return false;
    }
}
