/*
 * Paints a pane and answers hits in it, either through the pane's service or, where the view type
 * and the selection name one slide, notes page or master, by painting that page directly. Around
 * the page come background and frame first, grid and guides last. Changes further down arrive in
 * reportSubDirty, which asks the viewport for an update; calcDirtyRegion then collects the area
 * and clears the mark. The paint lock is shared by both ways of painting, because the service may
 * call back into this visual.
 */
#include "vyn/view/visuals/document_visual.h"

#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "core/layer/paint_turn.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/runtime/log.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/painting/empty_prompts.h"
#include "vyn/view/painting/slide_frame.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/slide_kind_visuals.h"

namespace {

// NotesPageView is left out on purpose of the layout: its page is placed by pageRect and gets a
// frame like a slide, while the notes in these two views fill the whole visible area.
bool showsNotes(int view)
{
    return view == NotesView || view == PresenterNotesView;
}

}

// ------------------------------------------------------------------------------------------------ what all panes share

VynAbstractDocumentVisual::VynAbstractDocumentVisual(IPaneHost *pane, AbstractContext *context)
    : AbstractVisual(context)
    , m_pane(pane)
{
}

void VynAbstractDocumentVisual::setPaneService(IPaneService *service)
{
    m_paneService = service;
    // The render info came from the previous service; pageRect fetches it again from the new one.
    m_renderInfo.reset();
}

void VynAbstractDocumentVisual::paintByService(zpt::PainterExt *painter)
{
    // A pane that paints its slides through this visual comes back here.
    struct Lock {
        explicit Lock(VynAbstractDocumentVisual *visual)
            : visual(visual)
        {
            visual->lockPaint();
        }
        ~Lock() { visual->unlockPaint(); }
        VynAbstractDocumentVisual *visual;
    };
    // The inner call ends here without painting, which breaks the circle. The test has to come
    // before the lock is taken, and the destructor releases the lock on every way out.
    if (isPaintLocked())
        return;
    const Lock lock(this);
    if (m_paneService)
        m_paneService->Paint(painter);
}

HRESULT VynAbstractDocumentVisual::paint(zpt::PainterExt *painter, const KDrawingEnvParam &)
{
    paintByService(painter);
    return S_OK;
}

ZavHitTest VynAbstractDocumentVisual::hitTest(double x, double y)
{
    ZavHitTest hit;
    if (m_paneService)
        m_paneService->HitTest(int(x), int(y), &hit);
    return hit;
}

QTransform VynAbstractDocumentVisual::transform() const
{
    // Without a coordinate service the result is the identity, so coordinates pass unchanged.
    const auto *coord = static_cast<const KCoordService *>(m_coordService);
    return coord ? coord->toDevice() : QTransform();
}

void VynAbstractDocumentVisual::reportSubDirty(AbstractVisual *)
{
    // One request is enough until calcDirtyRegion has run: further changes find the mark set and
    // return. The mark is set even when there is no viewport to tell.
    if (isDirty())
        return;
    markSubDirty();
    IKView *view = m_pane ? m_pane->view() : nullptr;
    if (IKViewportService *viewport = view ? view->GetViewportService() : nullptr)
        viewport->Invalidate(nullptr, IKViewportService::InvalidateDirtyRegions);
}

QRectF VynAbstractDocumentVisual::pageRect() const
{
    // Asked for once and then kept until the service changes. If there is no render info, the
    // rectangle stays empty.
    if (!m_renderInfo && m_paneService)
        m_paneService->QueryService(iidOf<IRenderInfo>(), m_renderInfo.putVoid());
    QRectF rect;
    if (m_renderInfo)
        m_renderInfo->GetItemRect(0, &rect);
    return rect;
}

VynDocumentSelection *VynAbstractDocumentVisual::selection() const
{
    AbstractLayer *layer = getModel() ? getModel()->ownLayer() : nullptr;
    return layer ? static_cast<VynDocumentSelection *>(layer->getSelection(getContext()->getSelDescriptor())) : nullptr;
}

void VynAbstractDocumentVisual::paintBackground(zpt::PainterExt *painter)
{
    QRgb top = 0, bottom = 0;
    QRect visible;
    IKView *view = m_pane->view();
    IKViewportService *viewport = view ? view->GetViewportService() : nullptr;
    if (m_paneService)
        m_paneService->GetBackgroundColors(&top, &bottom);
    // Without a visible area there is nothing to spread two colours over, so the top one fills
    // everything. Without a service both are still 0, which is fully transparent.
    if (!viewport || FAILED(viewport->GetViewRect(&visible))) {
        painter->fill(QColor::fromRgba(top));
        return;
    }
    // Cut off to whole twips, the last column of pixels would stay as it was.
    drawPaneBackground(painter, visible.adjusted(-15, -15, 30, 30), top, bottom);
}

// -------------------------------------------------------------------------------------------------------- one document

SlideLayer *VynDocumentVisual::displayedSlide() const
{
    const auto layerOf = [](ISlideBase *slide) { return slide ? slide->getSlideLayer() : nullptr; };
    VynDocumentSelection *selected = selection();
    if (!selected)
        return nullptr;
    // The view type decides which kind of page counts as displayed. Types that are not listed give
    // null, and paint and the hit tests then turn to the pane's service.
    switch (getContext()->getLayoutType()) {
    case SlideView:
    case PresenterSlideView: return layerOf(selected->getDisplayedSlide());
    case PresenterNotesView:
        // A slide in a running show goes before the selection: its notes are shown even if another
        // notes page is active. If that slide has no notes page, the result is null and not the
        // active page.
        if (SlideLayer *inShow = selected->getSinglePlayerDisplayedSlide())
            return layerOf(static_cast<ISlide *>(inShow->getSlide())->getNotesPage());
        return layerOf(selected->getActiveNotesPage());
    case NotesView:
    case NotesPageView: return layerOf(selected->getActiveNotesPage());
    case MasterView: return layerOf(selected->getDisplayedGeneralMaster());
    case NotesMasterView: return layerOf(selected->getActiveNotesMaster());
    case HandoutMasterView: return layerOf(selected->getActiveHanoutMaster());
    default: return nullptr;
    }
}

SlideVisual *VynDocumentVisual::getDisplayedSlideVisual() const
{
    SlideLayer *slide = displayedSlide();
    return slide ? static_cast<SlideVisual *>(slide->getVisual(getContext())) : nullptr;
}

bool VynDocumentVisual::calcSlideGeometry(const SlideVisual *visual, QRectF *out) const
{
    const int view = getContext()->getLayoutType();
    // Only the displayed slide gets a place from here. On false, *out is left untouched, so
    // callers must look at the result first.
    if (visual != getDisplayedSlideVisual())
        return false;
    if (!showsNotes(view)) {
        *out = pageRect();
        return true;
    }
    QRect visible;
    IKViewportService *viewport = m_pane->view()->GetViewportService();
    if (!viewport || FAILED(viewport->GetViewRect(&visible)))
        return false;
    *out = visible;
    return true;
}

void VynDocumentVisual::resetTextFilter() const
{
    // This is the selection's displayed slide in every view, even where the pane itself shows
    // notes or a master.
    if (ISlide *slide = getCurSlide())
        RestTextFilter(slide);
}

HRESULT VynDocumentVisual::paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    if (isPaintLocked())
        return S_OK;
    SlideVisual *slide = getDisplayedSlideVisual();
    if (!slide) {
        // NotHandled comes from views that are neither for notes nor for editing; their service
        // paints instead. Any other result means the empty pane is done.
        const HRESULT result = paintEmptyPane(painter);
        if (result != NotHandled)
            return result;
        paintByService(painter);
        return S_OK;
    }
    if (IKViewportService *viewport = m_pane->view()->GetViewportService())
        viewport->PreparePainter(painter, 0);
    // A turn lets the page be painted in portions over several calls. Notes take none and are
    // painted in one go.
    PaintTurn *turn = showsNotes(getContext()->getLayoutType()) ? nullptr : PaintTurn::offered();
    if (showsNotes(getContext()->getLayoutType())) {
        paintNotesBackground(painter);
        auto *notes = static_cast<NotepageSlideVisual *>(slide);
        // Empty notes show the prompt instead of the page, but not during editing, when the page
        // itself has to be painted.
        if (!notes->hasText() && !notes->isEdit()) {
            paintNotesPrompt(painter);
            return S_OK;
        }
    } else if (!turn || turn->isFirst()) {
        // Only the first turn lays the ground. Repeated in a later turn, it would cover what
        // earlier turns have painted.
        paintBackground(painter);
        drawSlideFrame(painter, pageRect(), Qt::transparent);
        // The paper behind dark slides would shine through their soft edges.
        const KPhGraphics device(painter);
        // The white stays one device pixel inside the page on each side: a page of 800 by 450
        // pixels gets 798 by 448.
        painter->painter()->fillRect(device.map(pageRect()).toRect().adjusted(1, 1, -1, -1), Qt::white);
    }
    resetTextFilter();
    const PerfProxy::KEnvState measured("drawpage");
    m_pictures->setPage(slide);
    // The callback can come after this visual is gone. It therefore holds only a weak reference to
    // m_life and leaves the pane alone once that has expired. The object must stay in scope until
    // the page is painted.
    const zpt::PictureHurry hurry(zpt::PictureHurry::Decode, [life = std::weak_ptr<int>(m_life), pane = m_pane] {
        if (!life.expired())
            pane->view()->InvalidateRect(nullptr);
    }, m_pictures);
    const auto paintPage = [&] { slide->paint(painter, environment); };
    // With a turn, this call may paint just a part of the page. If a turn is on offer but was not
    // taken, as with notes, an endless one of its own encloses the page, so that it is not cut
    // into portions.
    if (turn)
        turn->run(paintPage);
    else if (PaintTurn::offered())
        PaintTurn(PaintTurn::Endless).run(paintPage);
    else
        paintPage();
    // What lies on the slide comes with its last turn.
    if (turn && !turn->isFinished())
        return E_PENDING;
    // Drawn any earlier, grid and guides would disappear under shapes painted in a later turn.
    drawGridAndGuides(painter);
    return S_OK;
}

void VynDocumentVisual::drawGridAndGuides(zpt::PainterExt *painter)
{
    const ViewOptions &options = ViewOptions::get();
    const int view = getContext()->getLayoutType();
    IPresentation *presentation = static_cast<VynDocumentLayer *>(getModel()->ownLayer())->getPresentation();
    float spacing = 0;
    // Other views, PresenterSlideView among them, get neither grid nor guides, whatever the
    // options say.
    if (view != SlideView && view != MasterView)
        return;
    // If the presentation cannot tell its grid distance, the grid is left out; guides do not
    // depend on it.
    if (options.showGrid && SUCCEEDED(presentation->getGridDistance(&spacing)))
        drawGrid(painter, pageRect(), spacing);
    if (options.showGuides)
        drawGuides(painter, presentation, pageRect());
}

HRESULT VynDocumentVisual::paintEmptyPane(zpt::PainterExt *painter)
{
    const int view = getContext()->getLayoutType();
    IKViewportService *viewport = m_pane->view()->GetViewportService();
    if (showsNotes(view)) {
        viewport->PreparePainter(painter, 0);
        paintNotesBackground(painter);
        paintNotesPrompt(painter);
        return S_OK;
    }
    if (!VynSlideControl::isEditedIn(view))
        return NotHandled;
    viewport->PreparePainter(painter, 0);
    paintBackground(painter);
    // The prompt is for a document without any slides. If there are slides but none is displayed,
    // the plain background remains, as it does in the master views.
    if ((view == SlideView || view == NotesPageView)
        && !static_cast<VynDocumentLayer *>(getModel()->ownLayer())->getSlideCount(CategorySlide))
        drawAddFirstSlidePrompt(painter, pageRect());
    return S_OK;
}

static const char kPresenter[] = "screendoubleplayForPodium";

void VynDocumentVisual::paintNotesBackground(zpt::PainterExt *painter)
{
    painter->fill(getContext()->getLayoutType() == PresenterNotesView ? getThemeColor(kPresenter, "button", Qt::black)
                                                                      : getDocVisualSlideColors(NotesBackgroundColor, Qt::white));
}

void VynDocumentVisual::paintNotesPrompt(zpt::PainterExt *painter)
{
    // The colour has to be chosen by the same test as in paintNotesBackground, or the prompt could
    // be unreadable on its ground.
    const bool isPresenter = getContext()->getLayoutType() == PresenterNotesView;
    const QColor color = isPresenter ? getThemeColor(kPresenter, "nextslidelabelfont", Qt::gray) : getDocVisualSlideColors(PromptColor, Qt::black);
    drawNotesPrompt(painter, color, KCoord::painterScaleAndDpi(painter), !isPresenter);
}

QRectF VynDocumentVisual::calcDirtyRegion()
{
    QRectF region;
    // Notes views report an empty region here, but still reach the end, where the mark is cleared.
    SlideVisual *slide = showsNotes(getContext()->getLayoutType()) ? nullptr : getDisplayedSlideVisual();
    if (slide) {
        resetTextFilter();
        const QRectF own = slide->calcDirtyRegion();
        if (!own.isNull()) {
            // The slide reports in its own coordinates, the caller expects those of this visual.
            // What the control adds is joined only if the slide itself has changed.
            region = slide->calcTransFromCurrent2AncestorVisual(this).mapRect(own);
            if (AbstractLayerControl *control = getLayerControl())
                region |= control->calcUilDirtyRect();
        }
        // Empties the marks of the slides that nobody sees. A notes page lies in no list.
        if (AbstractVisual *container = slide->getSupVisual(); container && container != this)
            container->calcDirtyRegion();
    }
    // Must happen on every path: while the mark is set, reportSubDirty returns early and no
    // further change would reach the viewport.
    clearDirtySelf();
    return region;
}

ZavHitTest VynDocumentVisual::hitTest(double x, double y)
{
    SlideVisual *slide = getDisplayedSlideVisual();
    if (!slide)
        return VynAbstractDocumentVisual::hitTest(x, y);
    // The slide expects points in its own coordinates. Points beside it are passed on as well, so
    // the slide decides what they hit.
    const QPointF inside = slide->mapFromParent({ x, y });
    return slide->hitTest(inside.x(), inside.y());
}

ZavHitTest VynDocumentVisual::dragHitTest(double x, double y)
{
    SlideVisual *slide = getDisplayedSlideVisual();
    // Without a displayed slide, a drag gets the same answer from the service as an ordinary hit.
    if (!slide)
        return VynAbstractDocumentVisual::hitTest(x, y);
    const QPointF inside = slide->mapFromParent({ x, y });
    return slide->dragHitTest(inside.x(), inside.y());
}

IKDrawingSession *VynDocumentVisual::getDrawSession()
{
    const SlideVisual *slide = getDisplayedSlideVisual();
    VynShapeTreeVisual *shapes = slide ? slide->getShapeTreeVisual() : nullptr;
    // The control may be missing or of another type; either way the result is null, which callers
    // must expect.
    auto *control = shapes ? dynamic_cast<drawing::ShapeTreeControl *>(shapes->getLayerControl()) : nullptr;
    return control ? control->getDrawingSession() : nullptr;
}

void VynDocumentVisual::onViewTypeChange()
{
    // What the containers hold for this context belongs to the former view type, so each of them
    // drops it. Data of other contexts is not named here.
    for (AbstractModel *container : getModel()->children())
        container->destroyDataOfView(getContext());
}

ISlide *VynDocumentVisual::getCurSlide() const
{
    VynDocumentSelection *selected = selection();
    return selected ? selected->getDisplayedSlide() : nullptr;
}
