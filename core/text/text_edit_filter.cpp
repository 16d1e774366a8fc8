/*
 * Stands between a pane and the text editor of one frame: input, commands and notifications of the
 * pane go to a helper, which calls back through the host methods for caret, cursor, capture, menu
 * and drag. Editing starts with a press that hits the text, or by calling enterFilter, and lasts
 * until leaveFilter; m_entered marks that span, and input handlers other than the mouse decline
 * outside it. The helper belongs to the current visual and is replaced when that changes, so input
 * handlers fetch it through textEditFilterHelper. Init must have set the layer control first.
 */
#include "core/text/text_edit_filter.h"

#include "core/base/variant.h"
#include "core/drawing/shape.h"
#include "core/layer/application.h"
#include "core/layer/command_bars.h"
#include "core/layer/command_ids.h"
#include "core/layer/context.h"
#include "core/layer/document_rights.h"
#include "core/layer/drag_out.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/dirs.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_commands.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/word_gaps.h"

#include <QDrag>
#include <QGuiApplication>
#include <QInputMethod>
#include <QMimeData>
#include <QPalette>

namespace drawing {

KTextEditFilter::~KTextEditFilter() = default;

HRESULT KTextEditFilter::Init(LayerUilControl *control)
{
    m_uil = control;
    setLayerControl(control ? control->getLayerControl() : nullptr);
    return m_layerControl ? S_OK : E_INVALIDARG;
}

// The cast is unchecked: Init has to be given a control whose layer control is a TextFrameControl.
TextFrameControl *KTextEditFilter::control() const
{
    return static_cast<TextFrameControl *>(m_layerControl);
}

AbstractTextframeVisual *KTextEditFilter::textframeVisual() const
{
    return m_layerControl ? dynamic_cast<AbstractTextframeVisual *>(m_layerControl->getVisual()) : nullptr;
}

TextSelection *KTextEditFilter::textSelection() const
{
    return control() ? control()->getTextSelection(true) : nullptr;
}

// The helper is kept only while it fits the present visual and still has a selection. Otherwise it
// is dropped and the visual makes another, with this filter as its host. Null if there is no
// suitable visual or the making fails.
KTxFilterHelper *KTextEditFilter::textEditFilterHelper()
{
    AbstractTextframeVisual *visual = textframeVisual();
    // The pane may have made its visuals anew.
    if (m_helper && m_helper->textframeVisual() == visual && m_helper->selection())
        return m_helper.get();
    m_helper.reset();
    IKTextEdit *edit = nullptr;
    if (visual && SUCCEEDED(visual->createTextFilterHelper(this, &edit)))
        m_helper = zbase::adoptPtr(static_cast<KTxFilterHelper *>(edit));
    if (m_helper)
        m_helper->SetTransactionTool(m_layerControl->getTransactionTool());
    return m_helper.get();
}

// ------------------------------------------------------------------------------------------------- beginning and ending

HRESULT KTextEditFilter::enterFilter()
{
    AbstractTextframeVisual *visual = textframeVisual();
    if (!visual || !m_layerControl->canEdit())
        return E_FAIL;
    KTxFilterHelper *helper = textEditFilterHelper();
    if (!helper)
        return E_FAIL;
    // Already editing here with a live selection: entering twice would repeat the registration and
    // the hooks.
    if (m_entered && visual->isTextEditState() && textSelection()->isActive())
        return S_OK;
    const HRESULT hr = helper->enter();
    if (FAILED(hr))
        return hr;
    // From here on nothing can fail, so an error above leaves the commands, the edit state and
    // m_entered as they were.
    control()->registerTextCmds();
    textSelection()->activate();
    m_entered = true;
    // Has to be cleared before the caret is shown below, since ShowCaretEx keeps it hidden while
    // this is set.
    m_isAway = false;
    visual->setTextEditState(true);
    updateEditEnv();
    onEnterTextEdit();
    helper->__ShowCaret();
    return S_OK;
}

// Several events may ask to leave one after the other; the first does the work and the rest get
// S_FALSE. The two out values are set to 0 in either case.
HRESULT KTextEditFilter::leaveFilter(int selectShape, int *out1, int *out2)
{
    if (out1)
        *out1 = 0;
    if (out2)
        *out2 = 0;
    if (!m_entered)
        return S_FALSE;
    // First of all: what follows tells everybody that the selection changed.
    m_entered = false;
    if (m_helper)
        m_helper->leave();
    if (AbstractTextframeVisual *visual = textframeVisual())
        visual->setTextEditState(false);
    onLeaveTextEdit();
    // The shape around the text is selected in the layer above, as it isn't part of this one.
    AbstractLayerControl *above = m_layerControl->getSupLayerControl();
    if (selectShape && above && above->getSelection())
        above->getSelection()->selectModel(control()->textFrame()->getParent(), ReplaceSelection);
    return S_OK;
}

HRESULT KTextEditFilter::updateEditEnv()
{
    AbstractTextframeVisual *visual = textframeVisual();
    if (!visual || !m_helper)
        return E_FAIL;
    RECT rect;
    visual->getEditBoundRect(rect);
    return m_helper->UpdateEditEnv(rect);
}

// Called by enterFilter once the edit state is set, before the caret shows. Empty here, for
// derived filters to fill.
void KTextEditFilter::onEnterTextEdit()
{
}

void KTextEditFilter::onLeaveTextEdit()
{
}

// Called after a mouse release, a key press the editor took, or a typed character it took.
void KTextEditFilter::onTextEditNotyfy()
{
}

bool KTextEditFilter::HitControlHandleTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF point)
{
    AbstractTextframeVisual *visual = textframeVisual();
    if (!m_entered || !visual)
        return false;
    // The margin around the text is left to the shape, which is grabbed there.
    return (visual->getRenderRect().contains(point) || visual->calcTextRegion(nullptr, true, 0).contains(point))
        && !isCovered(point);
}

// Asks the layer above what lies topmost at the point. Only a shape or its text can cover; other
// hits, or none, leave the point to this text.
bool KTextEditFilter::isCovered(const QPointF &point) const
{
    AbstractLayerControl *above = m_layerControl->getSupLayerControl();
    const auto *own = dynamic_cast<AbstractShape *>(control()->textFrame()->getParent());
    if (!above || !own)
        return false;
    // The point is in this layer's coordinates, but the layer above tests in its own.
    const QPointF outside = m_layerControl->mapPt2DestLayer(above, point);
    ZavHitTest hit;
    above->hitTest(outside.x(), outside.y(), 0, &hit);
    if (hit.kind != HitShape && hit.kind != HitText)
        return false;
    const AbstractShape *top = shapeOf(static_cast<IKShape *>(hit.object));
    return top && top != own;
}

void KTextEditFilter::OnFocusLeave()
{
    leaveFilter(0, nullptr, nullptr);
}

void KTextEditFilter::OnLeaveUIL()
{
    leaveFilter(0, nullptr, nullptr);
}

void KTextEditFilter::OnTextEditLeaveUIL()
{
    leaveFilter(0, nullptr, nullptr);
}

void KTextEditFilter::OnSelectionChange()
{
    // Another selection has become the active one, so editing ends without selecting the shape,
    // which would override that choice.
    if (m_entered && !textSelection()->isActive())
        leaveFilter(0, nullptr, nullptr);
}

// --------------------------------------------------------------------------------------------------------------- input

bool KTextEditFilter::canResponseOnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift)
{
    // Only presses and double clicks can be refused; moves and releases pass with modifiers too. A
    // press with Ctrl on a resting frame gives false, the same press while its text is edited
    // gives true.
    const uint32_t action = mouseAction(event);
    const bool begins = action == MousePress || action == MouseDoubleClick;
    return !begins || !(shift & (ShiftKey | CtrlKey)) || (textframeVisual() && textframeVisual()->isTextEditState());
}

HRESULT KTextEditFilter::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    AbstractTextframeVisual *visual = textframeVisual();
    if (!visual || !canResponseOnMouse(event, shift))
        return NotHandled;
    // During a capture the pointer may leave the text, as when selecting by dragging, so the hit
    // test below is skipped.
    const bool captured = m_uil && m_uil->IsInCaptureState();
    // Signs on an empty text are for others.
    constexpr unsigned short TextCode = 0x4000;
    if (!captured && !(visual->hitTestSelf(QPointF(x, y)).code & TextCode))
        return NotHandled;
    // Whoever comes back from another pane has to begin anew there.
    if (!m_entered || (!captured && !(visual->isTextEditState() && textSelection()->isActive()))) {
        // Outside editing, a move merely sets the text cursor, and only a press or double click
        // goes on to begin editing.
        const uint32_t action = mouseAction(event);
        if (action != MousePress && action != MouseDoubleClick)
            return action == mouseAction(MouseMove) ? SetCursor(visual->isVertical() ? CursorVerticalText : CursorText)
                                                    : NotHandled;
        // After entering, the same event continues to the helper below, so one click both begins
        // editing and acts on the text.
        if (enterFilter() != S_OK)
            return NotHandled;
    }
    const HRESULT hr = textEditFilterHelper()->OnMouse(event, shift, x, y);
    if (event == MouseRelease)
        onTextEditNotyfy();
    return hr;
}

HRESULT KTextEditFilter::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (!m_entered || !textEditFilterHelper())
        return NotHandled;
    // Pressing Escape ends editing and selects the shape. Other events of that key are swallowed
    // while editing lasts, so the editor never sees them.
    if (key == KeyEscape)
        return event == KeyDown ? leaveFilter(1, nullptr, nullptr) : S_OK;
    const HRESULT hr = m_helper->OnKeyBoard(event, key, shift, 0);
    if (event == KeyDown && hr == S_OK)
        onTextEditNotyfy();
    return hr;
}

HRESULT KTextEditFilter::OnWideChar(ULONG character)
{
    if (!m_entered || !textEditFilterHelper())
        return NotHandled;
    const HRESULT hr = m_helper->OnWideChar(WCHAR(character));
    if (hr == S_OK)
        onTextEditNotyfy();
    return hr;
}

HRESULT KTextEditFilter::OnCommand(const GUID *, ULONG id, ULONG, void *)
{
    if (!m_entered || !textEditFilterHelper())
        return NotHandled;
    switch (id) {
    case CmdSelectAll:
        return m_helper->SelectAll();
    case CmdExitEditText:
        return leaveFilter(1, nullptr, nullptr);
    default:
        // The command is someone else's, but typing in progress is closed before they act on the
        // text.
        m_helper->endTyping();
        return NotHandled;
    }
}

// Returns NotHandled even after acting, so that other handlers get the notification too.
HRESULT KTextEditFilter::OnNotify(ULONG code, ZVALUE a, ZVALUE b)
{
    if (!m_entered || !m_helper)
        return NotHandled;
    switch (code) {
    case ViewDeactivated:
        // The user is in another pane, or picks a font in a box: the selection must still be there afterwards.
        m_helper->endTyping();
        m_isAway = true; // what changes the text meanwhile must not show the caret again
        ShowCaretEx(false);
        break;
    case ViewActivated:
        m_isAway = false;
        Q_FALLTHROUGH();
    case ZoomChanged:
    case ClientSizeChanged:
    case ScrolledHorizontally:
    case ScrolledVertically:
        // The caret is placed in device pixels, so zooming, scrolling or resizing makes its old
        // place wrong. The edit area is renewed first, then the caret is set again.
        updateEditEnv();
        m_helper->__ShowCaret();
        break;
    // Idle time is used to catch up: a stale helper gets a full selection update, otherwise it
    // just follows the text.
    case ViewIdle:
        if (m_helper->isStale())
            m_helper->OnSelectionMoved();
        else
            m_helper->followText();
        break;
    // Sent while scroll repeat is on, which TxSetCapture switches. The pointer may rest while the
    // text moves beneath it, so a move with the left button held is made up from its device
    // position, converted to text coordinates.
    case ScrollRepeat: {
        IKViewportService *viewport = m_layerControl->getViewPortService();
        POINT point { int(a), int(b) };
        if (viewport && SUCCEEDED(viewport->DPtoLP(&point, 1)))
            m_helper->OnMouse(MouseMove, LeftButton, point.x, point.y);
        break;
    }
    default:
        break;
    }
    return NotHandled;
}

HRESULT KTextEditFilter::OnGesture(int gesture, int x, int y)
{
    // Gestures are replayed as the left mouse button; on Up the button is no longer held, hence
    // the 0.
    enum { Down = 1, Up = 2, Move = 4 };
    switch (gesture) {
    case Down:
        return OnMouse(MousePress, LeftButton, x, y);
    case Up:
        return OnMouse(MouseRelease, 0, x, y);
    case Move:
        return OnMouse(MouseMove, LeftButton, x, y);
    default:
        return NotHandled;
    }
}

HRESULT KTextEditFilter::OnPaint(zpt::PainterExt *, paintRecord *)
{
    // The frame's visual paints text and selection; the pane paints the caret.
    return NotHandled;
}

// ---------------------------------------------------------------------------------------------------------------- host

HRESULT KTextEditFilter::SetCursor(int id)
{
    ICursor *cursor = m_layerControl ? m_layerControl->getCursor() : nullptr;
    if (!cursor)
        return E_FAIL;
    cursor->setCursor(id);
    return S_OK;
}

void KTextEditFilter::ShowCaretEx(bool on)
{
    // Hiding works at any time, showing only while people are in this pane.
    if (ICaret *caret = m_layerControl ? m_layerControl->getCaret() : nullptr)
        caret->put_Visible(on && !m_isAway);
}

HRESULT KTextEditFilter::ShowCaret(bool on)
{
    ShowCaretEx(on);
    return S_OK;
}

HRESULT KTextEditFilter::SetCaretPos(int x, int y, int width, int height)
{
    IKViewportService *viewport = m_layerControl ? m_layerControl->getViewPortService() : nullptr;
    ICaret *caret = m_layerControl ? m_layerControl->getCaret() : nullptr;
    if (!viewport || !caret || !textframeVisual())
        return E_FAIL;
    // Takes text coordinates and sets device pixels. The return below also makes the caret
    // visible, unless the pane is away.
    const QRect device = caretOnScreen({ x, y, width, height });
    caret->put_Left(device.left());
    caret->put_Top(device.top());
    caret->put_Width(device.width());
    caret->put_Height(device.height());
    return ShowCaret(true);
}

QRect KTextEditFilter::caretOnScreen(const QRect &place) const
{
    // The third point is the lower left corner. Together with the first it gives the direction of
    // the caret's long side after turning.
    POINT ends[] = { { place.x(), place.y() }, { place.x() + place.width(), place.y() + place.height() }, { place.x(), place.y() + place.height() } };
    m_layerControl->getViewPortService()->LPtoDP(ends, 3);
    // In a turned shape the ends may come in any order.
    QRect device = QRect(QPoint(ends[0].x, ends[0].y), QPoint(ends[1].x, ends[1].y)).normalized();
    // Carets are never slanted: between slanted letters a box would hide them, a line doesn't.
    constexpr int Line = 3; // pixels
    const int across = qAbs(ends[2].x - ends[0].x), down = qAbs(ends[2].y - ends[0].y);
    if (qMin(across, down) > Line) {
        const QSize size = down >= across ? QSize(Line, device.height()) : QSize(device.width(), Line);
        device = QRect(device.center() - QPoint(size.width(), size.height()) / 2, size);
    }
    // A QRect made from two points includes both, so it is one pixel larger each way than their
    // distance. Points 100 and 101 give width 2, returned as 1; the lower limit of 1 keeps a thin
    // caret visible when zoomed far out.
    return { device.topLeft(), QSize(qMax(1, device.width() - 1), qMax(1, device.height() - 1)) };
}

HRESULT KTextEditFilter::TxInvalidateRect(const RECT *, int)
{
    if (!textframeVisual())
        return E_FAIL;
    // The given rectangle is not used: the whole content is marked for redrawing.
    textframeVisual()->markRedrawDirty(RedrawContent);
    return S_OK;
}

HRESULT KTextEditFilter::TxSetCapture(bool on)
{
    if (!m_uil)
        return E_FAIL;
    if (on)
        m_uil->EnterCaptureState();
    else
        m_uil->LeaveCaptureState();
    // Scrolling at the edge goes together with the capture, so that a selection can be dragged
    // beyond what the pane shows.
    m_layerControl->setScrollRepeat(on);
    return S_OK;
}

HRESULT KTextEditFilter::TxPopMenu(int, int x, int y, int fromKeyboard)
{
    IKApplication *application = m_layerControl->getApplication();
    IKMainWindow *window = application ? application->activeMainWindow() : nullptr;
    if (!window)
        return NotHandled;
    zbase::tv_stdptr<IUnknown> object;
    window->commandBars(object.put());
    const auto bars = object.query<IKCommandBars>();
    zbase::tv_stdptr<IKCommandBar> menu;
    if (!bars || FAILED(bars->Item(KVariant(contextMenu()), menu.put())) || !menu)
        return NotHandled;
    QPointF at(x, y);
    // A menu called by key has no pointer position to go by, so it opens at the lower left of the
    // caret.
    if (fromKeyboard)
        at = m_helper ? m_helper->caretRect().bottomLeft() : QPointF();
    double screenX = at.x(), screenY = at.y();
    // ShowPopup gets screen coordinates; up to here the point is in those of the text.
    m_layerControl->mapToGlobal(screenX, screenY);
    return menu->ShowPopup(KVariant(screenX), KVariant(screenY));
}

// ---------------------------------------------------------------------------------------------------------------- drag

std::unique_ptr<QMimeData> KTextEditFilter::copyOf(const TxBeanGCPRange &range) const
{
    auto data = std::make_unique<QMimeData>();
    // Other programs expect line feeds between paragraphs, not the stream's own mark.
    data->setText(control()->textFrame()->textstream()->text(range.start, range.length).replace(QChar(TxParagraphMark), QLatin1Char('\n')));
    return data;
}

bool KTextEditFilter::removeDragged(IKTextRange *range)
{
    range->DeleteText(1);
    return true;
}

// Both ends count: with text from 4 to 7 on its way, positions 4 and 7 are still part of it.
bool KTextEditFilter::isDragged(int position) const
{
    return m_inDrag && position >= m_dragged.start && position <= m_dragged.end();
}

// Runs the whole drag and returns when it is over. The drop and the removal of the original share
// one undo step.
HRESULT KTextEditFilter::DoTextOleDrop()
{
    IKDataTransfer *transfer = m_layerControl->getDataTransfer();
    QDrag *drag = transfer ? transfer->drag() : nullptr;
    AbstractTextStream *stream = control()->textFrame()->textstream();
    if (!drag || !stream)
        return E_FAIL;
    if (!mayDo(m_layerControl->getDocument(), RightCopy)) // the drop may be in another program
        return E_ACCESSDENIED;
    m_dragged = stream->integralRange(textSelection()->range());
    zbase::tv_stdptr<IKTextRange> range; // moves along when the text is dropped before it
    const HRESULT hr = textSelection()->GetRange(m_dragged.start, m_dragged.length, range.put());
    if (FAILED(hr))
        return hr;
    // Found out before the drag, because the drop may change the text around the range.
    const bool areWords = areWholeWords(stream, m_dragged);
    // The drag takes ownership of the data, hence release().
    drag->setMimeData(copyOf(m_dragged).release());
    drag->mimeData()->setProperty(DraggedWords, areWords);

    // Opened before the drag so that a drop within the document falls into the same step as the
    // deletion. step.done tells whether the step is kept: not if nothing took the drop, nor if
    // removeDragged refuses.
    KTransToolGuard step(m_layerControl->getTransactionTool(),
        "Drag-and-Drop");
    m_inDrag = true;
    const Qt::DropAction action = dragOut(drag);
    m_inDrag = false;
    step.done = action != Qt::IgnoreAction;
    // Events are handled during the drag, so the control is checked again before anything of the
    // frame is touched.
    if (!control()) // the text went meanwhile
        return S_OK;
    if (action == Qt::MoveAction && drag->target()) { // other programs only get copies
        step.done = removeDragged(range.get());
        // The range has moved along with the edits, so its position is now where the words stood,
        // and the gap is closed there.
        if (areWords && step.done)
            closeWordGap(stream, range->GetPos(nullptr));
        textframeVisual()->autoFit(0);
    }
    return S_OK;
}

}
