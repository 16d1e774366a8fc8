/*
 * Passes the input, painting, commands and notices of a layer control on to its handlers, and
 * keeps the lists of who they are. An event goes to the local handler first, then to hooks,
 * filters and last the selection handler, until one answers something other than NotHandled; some
 * kinds also pass a global filter step before the hooks. Notices such as focus changes go to
 * everybody instead, and painting runs in the opposite order. Handlers may come, go or end
 * themselves during a call, so the code works on counted copies. Each change of the local handler
 * or the capture state must be followed by notePointer(), which maintains a list shared by all
 * controls.
 */
#include "core/layer/uil_control.h"

#include "core/layer/command.h"
#include "core/layer/hit_dispatcher.h"
#include "core/layer/layer_control.h"

#include <algorithm>

// ---- Helpers of the handlers ----

HRESULT layer_detail::blockCoopFilters(AbstractLayerControl *control, IKMsgHandler *handler, bool on)
{
    LayerUilControl *uil = uilControlOf(control);
    return uil ? uil->FilterUilBlockCoop(handler, on) : E_FAIL;
}

// Tests the point on the control and lets the control translate the raw hit for the given shift
// state. A failed test is returned as it is, and out is then not written here.
HRESULT layer_detail::handlerHitTest(
    AbstractLayerControl *control, int x, int y, ZAV_ShiftState shift, ZAV_HitTest *out)
{
    if (!control)
        return E_FAIL;
    ZavHitTest hit;
    const HRESULT result = control->hitTest(x, y, 0xFFFFFFFF, &hit);
    return FAILED(result) ? result : control->translateHitTest(hit, shift, out);
}

LayerUilControl *layer_detail::uilControlOf(AbstractLayerControl *control)
{
    return control ? control->getUilControl() : nullptr;
}

void KMouseLocalUil::track(ZAV_MouseEvent event, int x, int y)
{
    // After a press at (10, 10) and a move to (14, 10), m_last is (10, 10) and m_current (14, 10),
    // so their difference is the latest step, while m_press keeps the start.
    m_last = m_current;
    m_current = { x, y };
    // True just for the event that starts the drag; the next event of whatever kind resets it
    // here.
    m_freshDrag = false;
    switch (mouseAction(event)) {
    case MousePress:
        // All three points meet at the press, so that no step is left over from where the pointer
        // was before.
        m_press = m_last = m_current;
        m_dragging = false;
        break;
    case MouseDragStart:
        m_dragging = m_freshDrag = true;
        break;
    case MouseDragEnd:
    case MouseRelease:
        m_dragging = false;
        break;
    default:
        break;
    }
}

// ---- DefaultLayerUilControl ----

DefaultLayerUilControl::DefaultLayerUilControl(AbstractLayerControl *control)
    : m_control(control)
{
}

DefaultLayerUilControl::~DefaultLayerUilControl()
{
    // With both conditions gone, notePointer() takes this control off the shared list, which would
    // otherwise keep a dangling pointer. The local handler is dropped without OnLeaveUIL().
    m_captured = false;
    m_local = nullptr;
    notePointer();
}

// Controls that have captured the pointer or run a local handler, in the order in which they
// began. The pointers are not counted.
static std::vector<LayerUilControl *> s_withPointer;

const std::vector<LayerUilControl *> &DefaultLayerUilControl::withPointer()
{
    return s_withPointer;
}

void DefaultLayerUilControl::notePointer()
{
    const auto known = std::find(s_withPointer.begin(), s_withPointer.end(), this);
    // Either reason is enough to be listed. A control that is captured and then also gets a local
    // handler stays in the list once, and leaves it when both have ended.
    const bool has = m_captured || m_local;
    if (has && known == s_withPointer.end())
        s_withPointer.push_back(this);
    else if (!has && known != s_withPointer.end())
        s_withPointer.erase(known);
}

void DefaultLayerUilControl::EnterCaptureState()
{
    m_captured = true;
    notePointer();
}

void DefaultLayerUilControl::LeaveCaptureState()
{
    m_captured = false;
    notePointer();
}

HRESULT DefaultLayerUilControl::QueryInterface(const GUID &id, void **out)
{
    *out = id == iidOf<IUnknown>() || id == iidOf<IKMsgHandler>() ? static_cast<IKMsgHandler *>(this) : nullptr;
    return *out ? S_OK : E_NOINTERFACE;
}

QVector<DefaultLayerUilControl::Handler> DefaultLayerUilControl::filters() const
{
    // While somebody blocks, the blocking handlers stand in for all hooks and filters. The local
    // and the selection handler are not affected, as callers ask them separately.
    return m_blocking.isEmpty() ? m_hooks + m_filters : m_blocking;
}

// Everyone who must hear a notice, in the order local, hooks, filters, selection. Blocking is
// ignored here, so that blocked handlers still learn of focus changes and removed models.
QVector<DefaultLayerUilControl::Handler> DefaultLayerUilControl::everybody() const
{
    QVector<Handler> all = m_hooks + m_filters;
    if (m_local)
        all.prepend(m_local);
    if (m_selection)
        all.append(m_selection);
    return all;
}

template <class Call> HRESULT DefaultLayerUilControl::askFilters(Call call)
{
    // A copy: handlers come and go while they answer, and each lives at least as long as its call.
    for (const Handler &handler : filters()) {
        const HRESULT result = call(handler.get());
        // A failure code counts as an answer too and ends the round; just NotHandled lets the next
        // handler have its turn.
        if (result != NotHandled)
            return result;
    }
    return NotHandled;
}

bool DefaultLayerUilControl::HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point)
{
    // A local handler claims every point without being asked, in keeping with OnMouse(), where it
    // gets all the mouse events.
    if (m_local)
        return true;
    for (const Handler &handler : everybody()) {
        if (handler->HitControlHandleTypeUil(event, shift, point))
            return true;
    }
    return false;
}

bool DefaultLayerUilControl::HitCoverTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point)
{
    for (const Handler &handler : everybody()) {
        if (handler->HitCoverTypeUil(event, shift, point))
            return true;
    }
    return false;
}

void DefaultLayerUilControl::OnFocusEnter()
{
    for (const Handler &handler : everybody())
        handler->OnFocusEnter();
}

void DefaultLayerUilControl::OnFocusLeave()
{
    for (const Handler &handler : everybody())
        handler->OnFocusLeave();
}

void DefaultLayerUilControl::OnSelectionChange()
{
    for (const Handler &handler : everybody())
        handler->OnSelectionChange();
}

void DefaultLayerUilControl::OnLeaveUIL()
{
    // The handlers are told first, while the local one is still among them: LeaveLocalUil() drops
    // it without a word. Turned round, it would miss the notice.
    for (const Handler &handler : everybody())
        handler->OnLeaveUIL();
    LeaveLocalUil();
    LeaveCaptureState();
}

void DefaultLayerUilControl::OnModelRemoved(AbstractModel *model)
{
    for (const Handler &handler : everybody())
        handler->OnModelRemoved(model);
}

void DefaultLayerUilControl::OnTextEditLeaveUIL()
{
    for (const Handler &handler : everybody())
        handler->OnTextEditLeaveUIL();
}

void DefaultLayerUilControl::calcUilDirtyRect(QRectF *out)
{
    *out = {};
    for (const Handler &handler : everybody()) {
        // Starts out empty for each handler, so one that leaves it untouched adds nothing to the
        // union.
        QRectF rect;
        handler->calcUilDirtyRect(&rect);
        *out |= rect;
    }
}

bool DefaultLayerUilControl::needLockTextBoxByKeyBoard()
{
    for (const Handler &handler : everybody()) {
        if (handler->needLockTextBoxByKeyBoard())
            return true;
    }
    return false;
}

HRESULT DefaultLayerUilControl::OnAutoTestNotify(ULONG code, ZVALUE a, ZVALUE b)
{
    return askFilters([&](IKMsgHandler *h) { return h->OnAutoTestNotify(code, a, b); });
}

HRESULT DefaultLayerUilControl::OnPaint(zpt::PainterExt *painter, paintRecord *record)
{
    return OnPaintInSequence(painter, record);
}

HRESULT DefaultLayerUilControl::OnPaintInSequence(zpt::PainterExt *painter, paintRecord *record)
{
    // Both are held from the start, since a handler may drop them while it paints.
    const Handler selection = m_selection, local = m_local;
    if (selection)
        selection->OnPaint(painter, record);
    // Painting goes from the bottom up: selection, filters, hooks, global filters, local. Whoever
    // is asked first for events therefore lies on top. Answers are ignored and blocked handlers
    // paint too. The braces copy both lists, so changes made during painting do not disturb the
    // loop.
    for (const QVector<Handler> &group : { m_filters, m_hooks }) {
        for (const Handler &handler : group)
            handler->OnPaint(painter, record);
    }
    OnPaintGlobalFilter(painter, record);
    if (local)
        local->OnPaint(painter, record);
    return NotHandled;
}

HRESULT DefaultLayerUilControl::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    // Held over the call: a tool may end itself in it.
    if (const Handler local = m_local)
        return local->OnMouse(event, shift, x, y);
    // Reached just without a local handler, whose answer is final even when it is NotHandled.
    HRESULT result = OnMouseGlobalFilter(event, shift, x, y);
    if (result == NotHandled)
        result = OnMouseFilter(event, shift, x, y);
    // The selection handler comes last. Once somebody has answered, the condition yields an empty
    // Handler and the block is skipped; otherwise the copy holds the handler over the call.
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnMouse(event, shift, x, y);
    return result;
}

HRESULT DefaultLayerUilControl::OnMouseFilter(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    return askFilters([&](IKMsgHandler *h) { return h->OnMouse(event, shift, x, y); });
}

HRESULT DefaultLayerUilControl::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // As with the mouse, keys do not go past a local handler, whatever it answers.
    if (const Handler local = m_local)
        return local->OnKeyboard(event, key, shift);
    HRESULT result = OnKeyboardGlobalFilter(event, key, shift);
    if (result == NotHandled)
        result = askFilters([&](IKMsgHandler *h) { return h->OnKeyboard(event, key, shift); });
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnKeyboard(event, key, shift);
    return result;
}

HRESULT DefaultLayerUilControl::OnWideChar(ULONG character)
{
    // Characters are bound to the local handler as keys are, but there is no global filter step
    // for them.
    if (const Handler local = m_local)
        return local->OnWideChar(character);
    HRESULT result = askFilters([&](IKMsgHandler *h) { return h->OnWideChar(character); });
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnWideChar(character);
    return result;
}

HRESULT DefaultLayerUilControl::OnCommand(const GUID *group, ULONG id, ULONG option, void *arguments)
{
    HRESULT result = NotHandled;
    // Unlike mouse and keys, a command that the local handler does not know travels on to the
    // others, so general commands still work while a tool is running. OnNotify() and Get() do the
    // same.
    if (const Handler local = m_local)
        result = local->OnCommand(group, id, option, arguments);
    if (result == NotHandled)
        result = OnCommandGlobalFilter(group, id, option, arguments);
    if (result == NotHandled)
        result = askFilters([&](IKMsgHandler *h) { return h->OnCommand(group, id, option, arguments); });
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnCommand(group, id, option, arguments);
    return result;
}

HRESULT DefaultLayerUilControl::OnNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    HRESULT result = NotHandled;
    if (const Handler local = m_local)
        result = local->OnNotify(code, w, l);
    if (result == NotHandled)
        result = askFilters([&](IKMsgHandler *h) { return h->OnNotify(code, w, l); });
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnNotify(code, w, l);
    return result;
}

HRESULT DefaultLayerUilControl::Get(const GUID *group, ULONG code, void *in, void *out)
{
    HRESULT result = NotHandled;
    if (const Handler local = m_local)
        result = local->Get(group, code, in, out);
    if (result == NotHandled)
        result = askFilters([&](IKMsgHandler *h) { return h->Get(group, code, in, out); });
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->Get(group, code, in, out);
    return result;
}

HRESULT DefaultLayerUilControl::OnGesture(int code, int x, int y)
{
    // Set before anyone is called, so that it holds whichever handler answers: false for code 2,
    // true for the rest.
    m_touchMoving = code != 2;
    if (const Handler local = m_local)
        return local->OnGesture(code, x, y);
    HRESULT result = askFilters([&](IKMsgHandler *h) { return h->OnGesture(code, x, y); });
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnGesture(code, x, y);
    return result;
}

HRESULT DefaultLayerUilControl::OnTouchGesture(tagZAV_TouchGesture *gesture)
{
    if (const Handler local = m_local)
        return local->OnTouchGesture(gesture);
    HRESULT result = OnTouchGestureGlobalFilter(gesture);
    if (result == NotHandled)
        result = OnTouchGestureFilter(gesture);
    if (const Handler selection = result == NotHandled ? m_selection : Handler())
        result = selection->OnTouchGesture(gesture);
    return result;
}

HRESULT DefaultLayerUilControl::OnTouchGestureFilter(tagZAV_TouchGesture *gesture)
{
    return askFilters([&](IKMsgHandler *h) { return h->OnTouchGesture(gesture); });
}

// ---- Who handles ----

HRESULT DefaultLayerUilControl::PushFilterUil(IKMsgHandler *handler)
{
    if (!handler)
        return E_INVALIDARG;
    // Handlers are asked in the order they were pushed. Nothing looks for duplicates: one pushed
    // twice is asked twice and must be removed twice.
    m_filters.append(handler);
    return S_OK;
}

HRESULT DefaultLayerUilControl::PushHookFilterUil(IKMsgHandler *handler)
{
    if (!handler)
        return E_INVALIDARG;
    m_hooks.append(handler);
    return S_OK;
}

HRESULT DefaultLayerUilControl::RemoveFilterUil(IKMsgHandler *handler)
{
    const Handler held = handler;
    // Must go as well, or filters() would still offer a handler that has been removed. One call
    // takes a single entry from the hooks or, failing that, from the filters; S_FALSE means it was
    // in neither.
    m_blocking.removeAll(held);
    return m_hooks.removeOne(held) || m_filters.removeOne(held) ? S_OK : S_FALSE;
}

HRESULT DefaultLayerUilControl::EnterLocalUil(IKMsgHandler *handler)
{
    if (!handler)
        return E_INVALIDARG;
    // Entering again with the same handler changes nothing; in particular it does not get
    // OnLeaveUIL().
    if (m_local.get() == handler)
        return S_OK;
    // The member is empty while the old handler hears that it leaves, so a LeaveLocalUil() from
    // inside that call finds nothing and returns S_FALSE.
    const Handler before = std::exchange(m_local, Handler());
    if (before)
        before->OnLeaveUIL();
    m_local = handler;
    notePointer();
    return S_OK;
}

// Does not call OnLeaveUIL(): a handler that ends itself needs no notice, and other callers must
// give it themselves, as OnLeaveUIL() of this class does.
HRESULT DefaultLayerUilControl::LeaveLocalUil(int)
{
    if (!m_local)
        return S_FALSE;
    // The last reference may go with it, after the member is empty.
    const Handler before = std::exchange(m_local, Handler());
    notePointer();
    return S_OK;
}

HRESULT DefaultLayerUilControl::GetInterface(const GUID &id, void **out)
{
    *out = nullptr;
    if (id != iidOf<IKHitDispatcher>())
        return E_NOINTERFACE;
    // Made at the first request and kept, so later requests reach the same dispatcher.
    if (!m_dispatcher)
        m_dispatcher.attach(createHitDispatcher(this));
    return m_dispatcher->QueryInterface(id, out);
}

HRESULT DefaultLayerUilControl::RegisterHint(uint32_t code, const QString &text)
{
    m_hints.insert(code, text);
    return S_OK;
}

HRESULT DefaultLayerUilControl::QueryHint(uint32_t code, QString *text)
{
    const auto found = m_hints.constFind(code);
    // For an unknown code the caller's text stays as it was.
    if (found == m_hints.constEnd())
        return E_FAIL;
    *text = *found;
    return S_OK;
}

HRESULT DefaultLayerUilControl::GetToolTip(IKUilToolTip **out)
{
    *out = nullptr;
    return E_NOINTERFACE;
}

// The pointers handed out are not counted; they hold good only as long as the control or somebody
// else keeps the handlers.
static QVector<IKMsgHandler *> plain(const QVector<zbase::tv_stdptr<IKMsgHandler>> &handlers)
{
    QVector<IKMsgHandler *> answer;
    for (const auto &handler : handlers)
        answer.append(handler.get());
    return answer;
}

QVector<IKMsgHandler *> DefaultLayerUilControl::GetFilterUils()
{
    return plain(m_filters);
}

QVector<IKMsgHandler *> DefaultLayerUilControl::GetHookFilterUils()
{
    return plain(m_hooks);
}

HRESULT DefaultLayerUilControl::SetSelectionUil(IKMsgHandler *handler)
{
    // Null is allowed and leaves the control without a selection handler. The one replaced is not
    // told.
    m_selection = handler;
    return S_OK;
}

HRESULT DefaultLayerUilControl::FilterUilBlockCoop(IKMsgHandler *handler, bool on)
{
    const Handler held = handler;
    // Removing first keeps each handler in the list at most once, so a single call with on ==
    // false lifts its block. If A and then B block, both are asked, A first; when B lets go A is
    // asked alone, and after A the hooks and filters return.
    m_blocking.removeAll(held);
    if (on)
        m_blocking.append(held);
    return S_OK;
}
