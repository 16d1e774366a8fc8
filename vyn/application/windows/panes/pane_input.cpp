// What a pane tells others, and what others tell it.
#include "core/app/gallery/preview.h"
#include "core/layer/command.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/ime_composition.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/panes/print_preview_pane.h"

HRESULT KVPane::SetClearEmptyTextBoxes(int on)
{
    m_clearEmptyTextBoxes = on != 0;
    return S_OK;
}

// ---- Changes of the document ----

void KVPane::onSelectionChanged(unsigned flags)
{
    if (!m_agent)
        return;
    m_agent->NotifySelection(flags);
    followShownSlide();
}

void KVPane::followShownSlide()
{
    VynDocumentSelection *selection = m_window ? m_window->documentSelection() : nullptr;
    const SlideLayer *shown = selection ? selection->getSingleDisplayedSlide() : nullptr;
    if (std::exchange(m_shownSlide, shown) != shown && m_agent && !m_agent->IsItemPane())
        InvalidateRect(nullptr);
}

void KVPane::onDocumentChanged(unsigned changes, int slideId)
{
    if (!m_agent)
        return;
    SlideChange slide;
    slide.slideId = slideId;
    m_agent->Notify(changes, &slide);
    // The first slide and the last one come and go without being selected.
    followShownSlide();
    // A slide that stays in view may have another number now.
    if (changes & PresentationEvent::ViewOptions || (changes & SlideListChanged && !m_agent->IsItemPane()))
        InvalidateRect(nullptr);
    const bool hasNewPaper = m_kind == PrintPreviewView && changes & PrintedPagesChanged;
    if (!hasNewPaper && !(changes & (EverythingChanged | MasterContentChanged)))
        return;
    // Pages of another size fit the view at another zoom.
    float zoom = 100;
    GetZoom(&zoom);
    applyZoom(zoom, LeaveColumn);
}

// ---- Input, as the widget tells it ----

HRESULT KVPane::Get(const GUID *group, ULONG code, void *in, void *out)
{
    return m_control ? m_control->get(group, code, in, out) : NotHandled;
}

HRESULT KVPane::Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    return m_control ? m_control->exec(group, id, option, arguments) : NotHandled;
}

HRESULT KVPane::GetTargetType(const GUID *, ULONG *type)
{
    *type = IActionTarget::Pane;
    return S_OK;
}

HRESULT KVPane::OnEvent(ULONG code, ZVALUE a, ZVALUE b)
{
    if (!m_control)
        return NotHandled;
    if (code == ToolTipWanted)
        return showToolTip();
    const zbase::tv_stdptr<IKView> alive(this);
    if (code == ViewIdle && m_clearEmptyTextBoxes)
        clearEmptyTextBoxes();
    return m_control->onNotify(code, a, b);
}

/// The first change would end what is only tried, and the text that people write in may have come with that.
static void endTrial()
{
    KTransPreview::endCurrent();
}

HRESULT KVPane::OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y)
{
    m_mouse = QPoint(x, y);
    if (!m_control)
        return NotHandled;
    const auto event = ZAV_MouseEvent(button) << 16 | ZAV_MouseEvent(action & 0xFFFF);
    if ((event & 0xFFFF) == MousePress)
        endTrial();
    return m_control->onMouse(event, shift, x, y);
}

HRESULT KVPane::OnGesture(int code, int x, int y)
{
    POINT point { x, y };
    const HRESULT result = DPtoLP(&point, 1);
    return FAILED(result) || !m_control ? result : m_control->onGesture(code, point.x, point.y);
}

HRESULT KVPane::OnTouchGesture(tagZAV_TouchGesture *gesture)
{
    if (!m_control)
        return NotHandled;
    tagZAV_TouchGesture twips = *gesture;
    DPtoLP(&twips.point, 1);
    const auto point = [&](int at) { DPtoLP(reinterpret_cast<POINT *>(twips.values + at), 1); };
    const auto size = [&](int at) {
        POINT corners[] = { { 0, 0 }, { twips.values[at], twips.values[at + 1] } };
        if (FAILED(DPtoLP(corners, 2)))
            return;
        twips.values[at] = corners[1].x - corners[0].x;
        twips.values[at + 1] = corners[1].y - corners[0].y;
    };
    switch (twips.kind) {
    case tagZAV_TouchGesture::Pan:
        point(0);
        size(2);
        break;
    case tagZAV_TouchGesture::Rotate:
        point(1);
        break;
    case tagZAV_TouchGesture::TapAndHold:
        point(0);
        break;
    case tagZAV_TouchGesture::Pinch:
        point(0);
        size(2);
        point(4);
        break;
    }
    return m_control->onTouchGesture(&twips);
}

/// To where a key has led: another line, cell or shape. Keys that are for others move nothing.
void KVPane::followCaret(HRESULT answer) const
{
    drawing::TextFrameControl *text = answer != NotHandled && m_control ? editedText(m_control) : nullptr;
    if (text && text->getTextEditFilter() && text->getTextEditFilter()->existingHelper())
        text->getTextEditFilter()->existingHelper()->followCaret();
}

HRESULT KVPane::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    const zbase::tv_stdptr<IKView> alive(this);
    if (event == KeyDown)
        endTrial();
    const HRESULT answer = m_control ? m_control->onKeyboard(event, key, shift) : NotHandled;
    if (event == KeyDown)
        followCaret(answer);
    return answer;
}

HRESULT KVPane::OnWideChar(ULONG character)
{
    if (!m_control)
        return NotHandled;
    endTrial();
    // No text begins like this, but many shows end with a key too many: it would replace what stands in the selected shape.
    const bool isStray = character == ' ' && !editedText(m_control);
    if (isStray || m_control->isDocReadOnly())
        return S_OK;
    const zbase::tv_stdptr<IKView> alive(this);
    const HRESULT answer = m_control->onWideChar(character);
    followCaret(answer);
    return answer;
}

/// What the document control passes on before it looks at a message itself. 1: nothing is left to do.
HRESULT KVPane::onPaneNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    switch (code) {
    case SurroundingsChanged:
        applyAppearance();
        Invalidate(nullptr, InvalidatePlain);
        break;
    case ImeStart:
    case ImeFont:
    case ImeComposition:
    case ImeEnd:
    case ImeForward:
    case ImeRequest:
        return handleIme(code, w, l);
    }
    return NotHandled;
}
