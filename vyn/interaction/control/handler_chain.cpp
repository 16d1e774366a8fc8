/*
 * Collects the borrowed interfaces that a pane's tools work with, and passes input along an
 * ordered list of handlers until one answers with something other than NotHandled. Mouse events
 * take a step before that: a move sets the cursor from a hit test, while a press, double click or
 * drag start is first offered to the hit dispatcher, and a tool started there keeps the event from
 * the members. Painting differs, as it reaches every member. Members find their surroundings
 * through the control, so both have to outlive the handlers.
 */
#include "vyn/interaction/control/handler_chain.h"

#include "core/base/variant.h"
#include "core/layer/command_bars.h"
#include "core/edit/drawing_session.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/document.h"
#include "core/layer/hit_dispatcher.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"

/// A face of something that outlives the caller.
template <class I>
static I *faceOf(IUnknown *object)
{
    // The temporary smart pointer gives its reference back at the end of the statement, so the
    // result is valid only while something else holds the object.
    return zbase::queryInterface<I>(object).get();
}

// The binding is cleared first, so an early E_FAIL leaves presentation null, which is what
// createPaneUil looks at. By then document and perhaps view are already set.
HRESULT uilBindHost(UilHostBinding *binding, VynAbstractDocumentControl *document)
{
    *binding = {};
    binding->document = document;
    binding->view = faceOf<IKVynView>(document->getView());
    auto *window = dynamic_cast<IKVynWindow *>(document->getWindow());
    IKDocument *file = document->getDocument();
    if (!binding->view || !window || !file)
        return E_FAIL;
    binding->pane = faceOf<IKPaneInfo>(binding->view);
    binding->window = window;
    binding->windowInfo = faceOf<IKDocumentWindowInfo>(window);
    binding->sections = faceOf<IKSectionsStateInfo>(window);
    binding->selectionEvents = faceOf<ISelectionEventHost>(binding->view->GetSelection());
    binding->presentationInfo = faceOf<IKPresentationInfo>(file);
    binding->presentation = document->document()->getPresentation();
    binding->undo = document->getTransactionTool();
    // sections, presentationInfo and undo don't count here: they may be null even after S_OK.
    return binding->pane && binding->windowInfo && binding->selectionEvents && binding->presentation ? S_OK : E_FAIL;
}

VynDocumentSelection *UilHostBinding::selection() const
{
    // The cast is unchecked and holds only while the document's selection is a
    // VynDocumentSelection.
    return static_cast<VynDocumentSelection *>(document->getSelection());
}

void UilHostBinding::leaveEquidistancePaste() const
{
    if (auto *steps = document->pane()->pasteSteps())
        steps->leave();
}

HRESULT showPopupMenu(const UilHostBinding &host, const QString &name, int x, int y)
{
    IKMainWindow *window = host.window->GetMainWindow();
    zbase::tv_stdptr<IUnknown> object;
    if (!window || FAILED(window->commandBars(object.put())))
        return E_FAIL;
    const auto bars = object.query<IKCommandBars>();
    zbase::tv_stdptr<IKCommandBar> menu;
    if (!bars || FAILED(bars->Item(KVariant(name), menu.put())) || !menu)
        return E_FAIL;
    double globalX = x, globalY = y;
    // mapToGlobal changes both values in place, hence the copies as double.
    host.document->mapToGlobal(globalX, globalY);
    return menu->ShowPopup(KVariant(globalX), KVariant(globalY));
}

HRESULT rightClickOnLongTouch(IKMsgHandler *handler, const tagZAV_TouchGesture &gesture)
{
    // Only phase 1 of a hold makes a click; the other phases stay NotHandled.
    if (gesture.kind != tagZAV_TouchGesture::TapAndHold || gesture.phase != 1)
        return NotHandled;
    const HRESULT pressed = handler->OnMouse(MouseRightPress, RightButton, gesture.point.x, gesture.point.y);
    return FAILED(pressed) ? pressed
                           : handler->OnMouse(MouseRightRelease, RightButton, gesture.point.x, gesture.point.y);
}

// ---- The chain ----

KVynHandlerCombination::KVynHandlerCombination(KVynUilControl *control)
    : m_control(control)
{
    setLayerControl(control->getLayerControl());
}

// Any answer but NotHandled ends the round, errors included, so members added earlier take
// precedence. Index and size are read anew each time: if the first of two members adds a third,
// that one is asked in the same round.
template <class Call>
HRESULT KVynHandlerCombination::askMembers(Call call)
{
    // A member may add another one.
    for (int i = 0; i < m_members.size(); ++i) {
        // A copy, not a reference into the vector: adding a member may move the elements, and the
        // copy keeps this one alive during its call.
        const zbase::tv_stdptr<IKMsgHandler> member = m_members[i];
        const HRESULT result = call(member.get());
        if (result != NotHandled)
            return result;
    }
    return NotHandled;
}

HRESULT KVynHandlerCombination::OnPaint(zpt::PainterExt *painter, paintRecord *record)
{
    // Results are dropped, so no member can keep the others from painting. This loop holds
    // iterators, so a member must not add another one from its OnPaint.
    for (const auto &member : m_members)
        member->OnPaint(painter, record);
    return NotHandled;
}

void KVynHandlerCombination::showWhatIsHit(ZAV_ShiftState shift, int x, int y)
{
    ZAV_HitTest hit;
    _zav_HitTest(x, y, shift, &hit);
    // An empty hit gets a code of its own, so that a cursor can be looked up for it too.
    if (!hit.code && !hit.data)
        hit.code = HitNothingOnSlide;
    zbase::tv_stdptr<IKHitDispatcher> dispatcher;
    int shape = CursorDefault;
    ICursor *cursor = layerControl()->getCursor();
    if (cursor && SUCCEEDED(m_control->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid())) && dispatcher
        && SUCCEEDED(dispatcher->hintCursor(hit.code, &shape)))
        cursor->setCursor(shape);
}

HRESULT KVynHandlerCombination::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    const uint32_t action = mouseAction(event);
    if (event == MouseMove) {
        showWhatIsHit(shift, x, y);
    } else if (action == MousePress || action == MouseDoubleClick || event == MouseDragStart) {
        zbase::tv_stdptr<IKHitDispatcher> dispatcher;
        m_control->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid());
        ZAV_HitTest hit;
        _zav_HitTest(x, y, shift, &hit);
        const HRESULT result = dispatcher ? dispatcher->start(hit, event, shift, x, y) : NotHandled;
        // A failed start isn't reported; the event goes on to the members as if no tool belonged
        // to the place.
        if (SUCCEEDED(result) && result != NotHandled)
            return result;
    }
    return askMembers([&](IKMsgHandler *member) { return member->OnMouse(event, shift, x, y); });
}

HRESULT KVynHandlerCombination::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    return askMembers([&](IKMsgHandler *member) { return member->OnKeyboard(event, key, shift); });
}

HRESULT KVynHandlerCombination::OnWideChar(ULONG character)
{
    return askMembers([&](IKMsgHandler *member) { return member->OnWideChar(character); });
}

HRESULT KVynHandlerCombination::OnCommand(const GUID *group, ULONG id, ULONG option, void *arguments)
{
    return askMembers([&](IKMsgHandler *member) { return member->OnCommand(group, id, option, arguments); });
}

HRESULT KVynHandlerCombination::OnNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    return askMembers([&](IKMsgHandler *member) { return member->OnNotify(code, w, l); });
}

HRESULT KVynHandlerCombination::OnTouchGesture(tagZAV_TouchGesture *gesture)
{
    return askMembers([&](IKMsgHandler *member) { return member->OnTouchGesture(gesture); });
}

KVynHandleBase::KVynHandleBase(KVynUilControl *control)
    : m_control(control)
{
    setLayerControl(control->getLayerControl());
}

const UilHostBinding &KVynHandleBase::host() const
{
    return m_control->host();
}
