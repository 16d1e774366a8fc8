// Services of a pane, for all that works in it.
#include "vyn/view/controls/document_control.h"

#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/slide_container_factory.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/guides/guide_move.h"
#include "vyn/view/guides/smart_guides.h"
#include "vyn/view/guides/snap_grid.h"
#include "vyn/view/painting/comment_markers.h"

using zbase::adoptPtr;

VynAbstractDocumentControl::VynAbstractDocumentControl(
    IPaneHost *pane, VynDocumentLayer *document, AbstractContext *context)
    : AbstractLayerControl(document, context)
    , m_pane(pane)
{
}

// The order counts. The interaction control and the comment handler go while the context still
// exists; left to the automatic destruction of members, the handler would go after this body and
// so after the context. The pane is told last, and only if there is one.
VynAbstractDocumentControl::~VynAbstractDocumentControl()
{
    delete m_uilControl;
    m_comments.reset();
    delete m_context;
    if (m_pane)
        m_pane->forgetDocumentControl();
}

// Needs the context and, for slides and masters, a pane, which is used here without a test. A tool
// that a view doesn't get stays null, and input and painting pass over it: a slide view has
// comments and guides, a master view only guides, a notes view neither. Animation marks also need
// a pane in Window mode and an installed maker.
void VynAbstractDocumentControl::init()
{
    const int view = viewKind();
    if (view == SlideView)
        m_comments = std::make_unique<KCommentHandler>(this);
    if (view == SlideView || view == MasterView) {
        m_guides = std::make_unique<KVynGuideMove>(this);
        if (const auto make = m_pane->mode() == IPaneHost::Window ? ViewTools::get().animationMarks : nullptr)
            m_animations = make(this);
    }
}

LayerUilControl *VynAbstractDocumentControl::createUilControl()
{
    // The maker is looked up in ViewTools at the time of the call. Without one the pane has no
    // interaction control, and callers get null.
    const auto make = ViewTools::get().paneControl;
    return make ? make(viewKind(), this) : nullptr;
}

LayerUilControl *VynAbstractDocumentControl::getUilControl()
{
    // Made at the first request, not in the constructor, where a call to the virtual
    // createUilControl() wouldn't reach an override. While the result is null, each further
    // request tries again. The destructor deletes what is kept here.
    if (!m_uilControl) {
        m_uilControl = createUilControl();
        if (m_uilControl)
            m_pane->setUilControl(m_uilControl);
    }
    return m_uilControl;
}

AbstractVisualFactory *VynAbstractDocumentControl::getVisualFactory()
{
    // One factory serves all panes; it has no members, so nothing of one pane can reach another.
    static VynDocumentFactory factory;
    return &factory;
}

AbstractLayerControl *VynDocumentFactory::createLayerControl(AbstractLayer *layer, AbstractContext *context)
{
    // Null for other types of layer: this factory has no control for them.
    return layer->getLayerType() == LayerType::SlideContainer ? new SlideContainerControl(layer, context) : nullptr;
}

// --------------------------------------------------------------------------------------------------- asked of the pane

IKView *VynAbstractDocumentControl::getView() const
{
    // Without a pane there is no view, and the services below answer null, false or an error
    // instead of failing.
    return m_pane ? m_pane->view() : nullptr;
}

int VynAbstractDocumentControl::viewKind() const
{
    return m_context->getLayoutType();
}

VynDocumentLayer *VynAbstractDocumentControl::document() const
{
    return static_cast<VynDocumentLayer *>(m_layer);
}

// clang-format off
#define ASK_VIEW(Type, name, question)                                                                                 \
    Type VynAbstractDocumentControl::name() { IKView *view = getView(); return view ? view->question() : nullptr; }
// Each line makes one getter that passes the question on to the view, or gives null without a
// view: getTimer() returns view->GetTimer(). The macro makes methods that aren't const, so
// getWindow() is written out below.
ASK_VIEW(IKApplication *, getApplication, GetApplication)
ASK_VIEW(IKDocument *, getDocument, GetPresentation)
ASK_VIEW(ICursor *, getCursor, GetCursor)
ASK_VIEW(ICaret *, getCaret, GetCoreCaret)
ASK_VIEW(ITimer *, getTimer, GetTimer)
ASK_VIEW(IKRubberBand *, getRubberBand, GetViewRubberBand)
ASK_VIEW(IKViewportService *, getViewPortService, GetViewportService)
ASK_VIEW(GlobalFilterMgr *, getGlobalFilterMgr, GetGlobalFilterMgr)
ASK_VIEW(IIme *, getIme, GetIme)
#undef ASK_VIEW
// clang-format on

IKWindow *VynAbstractDocumentControl::getWindow() const
{
    IKView *view = getView();
    return view ? view->GetWindow() : nullptr;
}

/// The widget lends its surface as the host of its view.
ICanvas *VynAbstractDocumentControl::getCanvas()
{
    IKView *view = getView();
    // The reference taken by the query ends with this statement. The caller only borrows the
    // pointer and must not release it.
    return view ? zbase::queryInterface<ICanvas>(view->GetPrimaryHost()).get() : nullptr;
}

IKDataTransfer *VynAbstractDocumentControl::getDataTransfer()
{
    IKView *view = getView();
    return view ? zbase::queryInterface<IKDataTransfer>(view->GetSecondaryHost()).get() : nullptr;
}

HWND VynAbstractDocumentControl::getHandle()
{
    IKView *view = getView();
    return view ? view->GetWindowHandle() : HWND();
}

IKTextTransactionTool *VynAbstractDocumentControl::getTransactionTool()
{
    // This tool comes from the document, not from the view, so either of them missing gives null.
    IKDocument *document = getDocument();
    return document ? document->GetTextTransactionTool() : nullptr;
}

void VynAbstractDocumentControl::setScrollRepeat(bool on)
{
    if (IKView *view = getView())
        view->SetScrollRepeat(on);
}

IZAVDropTargetManager *VynAbstractDocumentControl::getDropTargetManager(bool create)
{
    // With create false this only reports what is there already, which may be null. Without a view
    // nothing is made, and a later call can try again.
    if (!m_dropTargets && create && getView())
        _zav_CreateDropTargetManager(getView(), m_dropTargets.put());
    return m_dropTargets.get();
}

ISmartGuidesService *VynAbstractDocumentControl::getSmartGuidesService()
{
    // The option is read at each call, so switching it off works at once. The object made earlier
    // is kept and serves again when the option comes back.
    if (!ViewOptions::get().smartGuides)
        return nullptr;
    if (!m_smartGuides)
        m_smartGuides = std::make_unique<VynSmartGuides>();
    return m_smartGuides.get();
}

IZavSnapGrid *VynAbstractDocumentControl::getSnapGrid()
{
    // attach() takes over the reference that create() made; a plain assignment would count one too
    // many.
    if (!m_snapGrid)
        m_snapGrid.attach(zbase::KComObject<VynSnapGrid>::create(this));
    return m_snapGrid.get();
}

// --------------------------------------------------------------------------------------------------------- small facts

AbstractLayerControl *VynAbstractDocumentControl::getActiveSubLayerCtrl()
{
    return viewKind() == NotesPageView ? getActiveSlideControl() : AbstractLayerControl::getActiveSubLayerCtrl();
}

VynSlideControl *VynAbstractDocumentControl::getActiveSlideControl()
{
    auto *selection = static_cast<VynDocumentSelection *>(getSelection());
    if (!selection)
        return nullptr;
    // On a pane for notes pages the slide layer comes from the active page; if no page is active,
    // the active slide of the selection is used as elsewhere. The control is then looked up by
    // this pane's context, and one of another class gives null.
    INotesPage *notes = viewKind() == NotesPageView ? selection->getActiveNotesPage() : nullptr;
    SlideLayer *slide = notes ? notes->getSlideLayer() : selection->getActiveSlide();
    return slide ? dynamic_cast<VynSlideControl *>(slide->getLayerControl(m_context)) : nullptr;
}

bool VynAbstractDocumentControl::isDocReadOnly()
{
    IKDocument *document = getDocument();
    const auto protection = document ? document->service<IKDocumentProtection>() : nullptr;
    // Without a document or a protection service the answer is false, and canEdit() is therefore
    // true.
    return protection && protection->IsReadOnly();
}

bool VynAbstractDocumentControl::needDisplayInk()
{
    return document()->getPresentation()->getDataFlag(DKPresentationData::ShowsComments);
}

QVector<uint32_t> VynAbstractDocumentControl::getSupportGlobalFilters()
{
    // Only lists of slides or masters and the panes that edit them name a filter; the notes views
    // get an empty list.
    switch (viewKind()) {
    case ThumbnailsView:
    case SlideView:
    case MasterThumbnailsView:
    case MasterView: return { AnimationEditHandler };
    default: return {};
    }
}

HRESULT VynAbstractDocumentControl::getCoreObject(AbstractModel *model, IKCoreObject **out)
{
    // Only the document's own model is known here. For another one the call fails and leaves *out
    // untouched.
    if (model != m_layer->getModel())
        return E_FAIL;
    // The caller gets a reference of its own and has to release it. Without a document, *out is
    // set to null and the call fails.
    IKDocument *document = getDocument();
    if (document)
        document->AddRef();
    *out = document;
    return document ? S_OK : E_FAIL;
}

// ------------------------------------------------------------------------------------------------------ drags and hits

void VynAbstractDocumentControl::mapToGlobal(double &x, double &y)
{
    // Goes from logical units to device pixels and then to the screen. Fractions are cut off
    // first, so 10.9 counts as 10. If the first step fails, x and y keep their values. The view
    // needs no test later, since the viewport came from it.
    IKViewportService *viewport = getViewPortService();
    POINT point { int(x), int(y) };
    if (!viewport || FAILED(viewport->LPtoDP(&point, 1)))
        return;
    int globalX = point.x, globalY = point.y;
    getView()->MapToGlobal(&globalX, &globalY);
    x = globalX;
    y = globalY;
}

bool VynAbstractDocumentControl::canStartDrag(const QPointF &point)
{
    IKView *view = getView();
    return view && view->CanStartDrag(point.toPoint());
}

bool VynAbstractDocumentControl::canDrop(const QMimeData *data)
{
    IKView *view = getView();
    return view && view->CanDrop(data);
}

bool VynAbstractDocumentControl::canDropText(const QMimeData *data)
{
    // canDrop() alone doesn't ask whether the document may be changed; text needs both.
    return canEdit() && canDrop(data);
}

HRESULT VynAbstractDocumentControl::onDrop(
    const QMimeData *data, AbstractModel *, const QPointF &point, IKShapeRange **range)
{
    IKView *view = getView();
    return view ? view->OnDrop(data, point.toPoint(), range) : NotHandled;
}

HRESULT VynAbstractDocumentControl::translateHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out)
{
    // Shift wins when both keys are down. On a slide the modifier is added to the code of the hit;
    // on text it replaces that code, so Shift on a word gives hitCode(HitShape, HitWithShift). For
    // other kinds of hit, *out stays as the caller left it, though the result is S_OK.
    const uint32_t modifier = shift & ShiftKey ? HitWithShift : shift & CtrlKey ? HitWithCtrl : 0;
    if (hit.kind == HitSlide)
        out->code = hitCode(HitSlide, hit.code) | modifier;
    else if (hit.kind == HitText)
        // With a modifier a press on text means its shape.
        out->code = modifier ? hitCode(HitShape, modifier) : hitCode(HitText, hit.code);
    else
        return S_OK;
    out->data = hit.object;
    return S_OK;
}

HRESULT VynAbstractDocumentControl::translateCursor(uint32_t, int *cursor)
{
    *cursor = CursorArrow;
    return S_OK;
}
