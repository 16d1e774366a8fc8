// What a pane's control does with input before and after it goes down to slides and shapes.
#include "core/base/budget.h"
#include "core/drawing/shape.h"
#include "core/layer/context.h"
#include "core/layer/format_guard.h"
#include "core/layer/paint_turn.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/guides/guide_move.h"
#include "vyn/view/painting/comment_markers.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/document_visual.h"

bool VynAbstractDocumentControl::isWithoutSlides() const
{
    const int view = viewKind();
    const bool showsSlide = view == SlideView || view == NotesView || view == NotesPageView;
    return showsSlide && m_pane->mode() == IPaneHost::Window && !document()->getSlideCount(CategorySlide);
}

static QPointF toTwips(IKViewportService *viewport, double x, double y)
{
    POINT point { int(x), int(y) };
    if (viewport)
        viewport->DPtoLP(&point, 1);
    return { double(point.x), double(point.y) };
}

HRESULT VynAbstractDocumentControl::createFirstSlide(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    const auto install = ViewTools::get().installSlideCreator;
    if (event != MousePress || !install || !getUilControl())
        return NotHandled;
    const HRESULT result = install(getUilControl());
    return FAILED(result) ? result : AbstractLayerControl::onMouse(event, shift, x, y);
}

static INotesPage *shownNotes(AbstractSelection *selection)
{
    return selection ? static_cast<VynDocumentSelection *>(selection)->getActiveNotesPage() : nullptr;
}

void VynAbstractDocumentControl::prepareNotes(INotesPage *notes)
{
    zbase::tv_stdptr<IKShape> text;
    if (!notes || SUCCEEDED(notes->getNotesTextShape(text.put())) || isDocReadOnly())
        return;
    // Only a place to write in: who looks at it has changed nothing, and nothing is there to undo.
    const TransactionLockGuard unrecorded(document(), true);
    if (notes->getShapeTree()->getChildCount())
        notes->ensureNotesBody();
    else
        notes->createPlaceholdersFromMaster();
}

void VynAbstractDocumentControl::enterNotes()
{
    INotesPage *notes = shownNotes(getSelection());
    prepareNotes(notes);
    zbase::tv_stdptr<IKShape> shape;
    if (!notes || FAILED(notes->getNotesTextShape(shape.put())))
        return;
    drawing::AbstractTextFrame *frame = drawing::shapeOf(shape.get())->textFrame();
    // The one seen here: people may still be at work in another window.
    auto *text = frame ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(m_context)) : nullptr;
    if (text && !text->isTextEditState())
        text->enterTextEditState();
}

/// Whoever took the press also gets the drag that follows; a plain S_OK would say that the drag is over.
static HRESULT answerOf(HRESULT result, ZAV_MouseEvent event)
{
    return result == S_OK && event == MouseDragQuery ? HRESULT(StartLocalDrag) : result;
}

HRESULT VynAbstractDocumentControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    const QPointF point = toTwips(getViewPortService(), x, y);
    if (isWithoutSlides())
        return createFirstSlide(event, shift, point.x(), point.y());
    if (mouseAction(event) == MousePress && viewKind() == NotesView)
        prepareNotes(shownNotes(getSelection()));
    // What lies above the slide is there to be taken, but not while a tool is at work: it draws across everything.
    HRESULT result = NotHandled;
    const GlobalFilterMgr *tools = getGlobalFilterMgr();
    const bool isDrawing = tools && tools->activeShareInfo(ShareDrawingTools); // it takes the mouse with its first press
    if (!isDrawing && !findLocalOrCaptureLayerControl()) {
        // Hands tremble. The view asks for a drag once the pointer has gone far enough.
        if (event == MouseMove && m_isOnlyPressed)
            return S_OK;
        if (m_comments)
            result = m_comments->onMouse(event, shift, QPoint(int(x), int(y)));
        if (result == NotHandled && m_animations)
            result = m_animations->onMouse(event, shift, point);
        if (result == NotHandled && m_guides)
            result = m_guides->onMouse(event, shift, point);
    }
    if (event == MousePress || event == MouseDragQuery || event == MouseRelease)
        m_isOnlyPressed = event == MousePress && result != NotHandled;
    if (result != NotHandled)
        return answerOf(result, event);
    result = AbstractLayerControl::onMouse(event, shift, point.x(), point.y());
    // Notes are a text and nothing else: who clicks beside the words wants to write, too.
    if (event == MousePress && viewKind() == NotesView)
        enterNotes();
    return result;
}

HRESULT VynAbstractDocumentControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    HRESULT result = m_guides ? m_guides->onKeyboard(event, key) : HRESULT(NotHandled);
    if (result != NotHandled)
        return result;
    result = m_pane->onWindowKey(event, key, shift);
    if (result == NotHandled && m_animations)
        result = m_animations->onKeyboard(event, key, shift);
    return result == NotHandled ? AbstractLayerControl::onKeyboard(event, key, shift) : result;
}

static bool isOffScreen(const GlobalFilterMgr *manager)
{
    const IFilterShareInfo *info = manager ? manager->getShareInfo(ShareOffScreen) : nullptr;
    return info && info->isActive();
}

HRESULT VynAbstractDocumentControl::onWideChar(ULONG character)
{
    // Control characters are keys, except for what a page of an add-in types.
    if (character < 0x20 && !(character == '\r' && isOffScreen(getGlobalFilterMgr())))
        return NotHandled;
    // Another slide may have come since people were here.
    if (viewKind() == NotesView)
        enterNotes();
    return AbstractLayerControl::onWideChar(character);
}

HRESULT VynAbstractDocumentControl::onNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    // The message may close the pane.
    const zbase::tv_stdptr<IKView> alive(getView());
    auto *visual = static_cast<VynAbstractDocumentVisual *>(getVisual());
    IPaneService *agent = visual ? visual->getPaneService() : nullptr;
    switch (code) {
    case ViewActivated:
    case ViewDeactivated:
        if (agent)
            agent->SetFocused(code == ViewActivated);
        // Notes are a text and nothing else: who comes goes on typing.
        if (code == ViewActivated && viewKind() == NotesView)
            enterNotes();
        // What is selected looks different.
        if (IKViewportService *viewport = getViewPortService())
            viewport->Invalidate(nullptr, IKViewportService::InvalidatePlain);
        break;
    case ScrolledHorizontally:
    case ScrolledVertically:
    case ScrollRepeat:
        if (w == ScrollEnd)
            break;
        if (agent)
            agent->Refresh(int(code), int(w), int(l));
        if (IKViewportService *viewport = getViewPortService())
            viewport->Invalidate(nullptr, IKViewportService::InvalidatePlain);
        break;
    case TimerExpired:
        if (m_comments)
            m_comments->onTimer(int(w));
        break;
    case ClearHover:
        if (m_comments)
            m_comments->onLeave();
        break;
    case ImeStart:
    case ImeComposition:
    case ImeEnd:
    case ImeForward:
    case ImeRequest:
        if (isOffScreen(getGlobalFilterMgr()))
            return AbstractLayerControl::onNotify(code, w, l);
        break;
    }
    // 1: the pane has done all there is to do.
    const HRESULT answer = m_pane->onPaneNotify(code, w, l);
    return answer == 1 ? answer : AbstractLayerControl::onNotify(code, w, l);
}

HRESULT VynAbstractDocumentControl::onPaint(zpt::PainterExt *painter)
{
    KDrawingEnvParam environment;
    environment.view = getView();
    AbstractVisual *visual = getVisual();
    HRESULT result = visual ? visual->paint(painter, environment) : S_OK;
    if (result == E_PENDING)
        return result;
    const Budget::AtOnce time(PaintTurn::TimeForTools);
    if (result == S_OK)
        result = AbstractLayerControl::onPaint(painter);
    if (m_animations)
        m_animations->paint(painter);
    drawComments(painter);
    if (m_guides)
        m_guides->paint(painter);
    return result;
}

QRectF VynAbstractDocumentControl::calcUilDirtyRect()
{
    if (m_animations)
        m_animations->followSlide();
    return AbstractLayerControl::calcUilDirtyRect();
}

void VynAbstractDocumentControl::drawComments(zpt::PainterExt *painter)
{
    if (m_comments)
        m_comments->paint(painter);
}
