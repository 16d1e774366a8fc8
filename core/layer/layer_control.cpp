/*
 * Carries input, commands and painting through the controls of one pane. Pointer messages enter at
 * the root, which searches for a target by position and passes them down one control at a time, in
 * the coordinates of each; every control on the way searches again. Keys, notifications, commands
 * and queries follow the chain of active sub layers instead. Where a control below answers
 * NotHandled, the one above can still try its own handlers. A handler in a local tool or with
 * capture comes before the search by position. Services of the pane are asked in the other
 * direction, upwards, until a control overrides the question.
 */
#include "core/layer/layer_control.h"

#include "core/layer/application.h"
#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/layer/drop_target.h"
#include "core/layer/input_recorder.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"
#include "core/layer/selection.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"

#include <utility>

// The constructor adds one and the destructor takes it off, so this is the number of live controls
// over all panes, not a number of classes.
std::atomic<int> AbstractLayerControl::s_class_type_counter { 0 };

AbstractLayerControl::AbstractLayerControl(AbstractLayer *layer, AbstractContext *context)
    : m_layer(layer)
    , m_context(context)
{
    ++s_class_type_counter;
}

AbstractLayerControl::~AbstractLayerControl()
{
    --s_class_type_counter;
}

// ---- Services of the pane ----

/// The answer of the control above; null or false at the top.
template <class Answer, class... Arguments>
static Answer askAbove(
    AbstractLayerControl *control, Answer (AbstractLayerControl::*question)(Arguments...), Arguments... arguments)
{
    // A call through a pointer to a virtual member still reaches the override, so the nearest
    // control above that overrides the question answers it. The defaults in between only climb on.
    AbstractLayerControl *above = control->getSupLayerControl();
    return above ? (above->*question)(arguments...) : Answer();
}

// clang-format off
#define ASK_ABOVE(Type, name) Type AbstractLayerControl::name() { return askAbove(this, &AbstractLayerControl::name); }
// Answer() is null for pointers, false for needDisplayInk and an empty list for the filters, so
// callers must expect these from a control that is not attached to a pane.
ASK_ABOVE(ICursor *, getCursor)
ASK_ABOVE(ICaret *, getCaret)
ASK_ABOVE(ITimer *, getTimer)
ASK_ABOVE(IUnknown *, getDragType)
ASK_ABOVE(IKDataTransfer *, getDataTransfer)
ASK_ABOVE(IKApplication *, getApplication)
ASK_ABOVE(IKDocument *, getDocument)
ASK_ABOVE(IKRubberBand *, getRubberBand)
ASK_ABOVE(IKViewportService *, getViewPortService)
ASK_ABOVE(IKTextTransactionTool *, getTransactionTool)
ASK_ABOVE(ICanvas *, getCanvas)
ASK_ABOVE(GlobalFilterMgr *, getGlobalFilterMgr)
ASK_ABOVE(IZavSnapGrid *, getSnapGrid)
ASK_ABOVE(bool, needDisplayInk)
ASK_ABOVE(QVector<uint32_t>, getSupportGlobalFilters)
ASK_ABOVE(ISmartGuidesService *, getSmartGuidesService)
ASK_ABOVE(HWND, getHandle)
ASK_ABOVE(IIme *, getIme)
#undef ASK_ABOVE
// clang-format on

IZAVDropTargetManager *AbstractLayerControl::getDropTargetManager(bool create)
{
    return askAbove(this, &AbstractLayerControl::getDropTargetManager, create);
}

bool AbstractLayerControl::canStartDrag(const QPointF &point)
{
    // This cannot use askAbove, because the point has to be turned into the coordinates of the
    // next control at each step.
    AbstractLayerControl *above = getSupLayerControl();
    return above && above->canStartDrag(mapPt2DestLayer(above, point));
}

bool AbstractLayerControl::canDrop(const QMimeData *data)
{
    return askAbove(this, &AbstractLayerControl::canDrop, data);
}

void AbstractLayerControl::setScrollRepeat(bool on)
{
    if (AbstractLayerControl *above = getSupLayerControl())
        above->setScrollRepeat(on);
}

void AbstractLayerControl::mapToGlobal(double &x, double &y)
{
    // Climbs one level per call, turning the point into the coordinates of the control above each
    // time. At the top this default leaves x and y as they are; the step from there to the screen
    // needs an override.
    AbstractLayerControl *above = getSupLayerControl();
    if (!above)
        return;
    QPointF point(x, y);
    const AbstractVisual *visual = getVisual();
    const AbstractVisual *aboveVisual = above->getVisual();
    // If either side has no visual, the step counts as no change and the climb goes on with the
    // same numbers.
    if (visual && aboveVisual)
        point = visual->calcTransFromCurrent2AncestorVisual(aboveVisual).map(point);
    x = point.x();
    y = point.y();
    above->mapToGlobal(x, y);
}

QTransform AbstractLayerControl::getLayerTransform()
{
    return getLayerTransformSpecific(TransformAll);
}

QTransform AbstractLayerControl::getLayerTransformSpecific(int parts)
{
    QTransform t;
    // Qt applies the left factor first, so the own transform comes before those of the parents.
    // With shifts of (100, 0) here and (0, 50) one level up, the point (1, 1) becomes (101, 1) and
    // then (101, 51). Without a visual the result is the identity.
    for (const AbstractVisual *v = getVisual(); v; v = v->getSupVisual()) {
        // The root's own transform leads on to device pixels.
        if (v->getSupVisual())
            t *= v->transformSpecific(parts);
    }
    return t;
}

// ---- The tree ----

AbstractSelection *AbstractLayerControl::getSelection()
{
    // One layer has a selection per window, and the descriptor of the context picks the right one.
    // A control without layer or context has none.
    return m_layer && m_context ? m_layer->getSelection(m_context->getSelDescriptor()) : nullptr;
}

AbstractSelection *AbstractLayerControl::getSelectionNoCreate()
{
    return m_layer && m_context ? m_layer->getSelectionNoCreate(m_context->getSelDescriptor()) : nullptr;
}

AbstractVisual *AbstractLayerControl::getVisual()
{
    return m_layer && m_context ? m_layer->getModel()->getVisual(m_context) : nullptr;
}

AbstractLayerControl *AbstractLayerControl::getActiveSubLayerCtrl()
{
    // Input walks this chain all the time, so looking must not create a selection; a layer without
    // one has nothing active below it. The control of the active layer, however, may be made by
    // this call.
    AbstractSelection *selection = getSelectionNoCreate();
    AbstractLayer *active = selection ? selection->getActiveSubLayer() : nullptr;
    return active ? active->getLayerControl(m_context) : nullptr;
}

AbstractLayerControl *AbstractLayerControl::getNearestLayerControl()
{
    AbstractLayerControl *active = getActiveSubLayerCtrl();
    return active ? active->getNearestLayerControl() : this;
}

AbstractLayerControl *AbstractLayerControl::getSupLayerControl()
{
    AbstractLayer *above = m_layer ? m_layer->getSupLayer() : nullptr;
    return above && m_context ? above->getLayerControl(m_context) : nullptr;
}

QList<AbstractLayerControl *> AbstractLayerControl::getSubLayerControls()
{
    QList<AbstractLayerControl *> controls;
    if (!m_layer || !m_context)
        return controls;
    // Makes the controls that do not exist yet, one for each layer directly below. On large pages
    // this is costly, so routing of input does without it.
    for (AbstractLayer *layer : m_layer->subLayers()) {
        if (AbstractLayerControl *control = layer->getLayerControl(m_context))
            controls.append(control);
    }
    return controls;
}

AbstractLayerControl *AbstractLayerControl::layerHitTest(ZAV_MouseEvent, ZAV_ShiftState, const QPointF &point)
{
    // The point is in the twips of this layer. Null means that nothing was hit, and findTarget
    // then cuts this control off the way to a deeper hit.
    AbstractVisual *visual = getVisual();
    return visual ? visual->hitTest(point.x(), point.y()).control : nullptr;
}

AbstractLayerControl *AbstractLayerControl::GetRootLayerControl()
{
    AbstractLayerControl *root = this;
    while (AbstractLayerControl *above = root->getSupLayerControl())
        root = above;
    return root;
}

// ---- Hits ----

HRESULT AbstractLayerControl::hitTest(double x, double y, ULONG, ZavHitTest *out)
{
    // A miss is no error: the result is S_OK with an empty hit, also when the layer has no visual
    // in this view.
    AbstractVisual *visual = getVisual();
    *out = visual ? visual->hitTest(x, y) : ZavHitTest();
    return S_OK;
}

HRESULT AbstractLayerControl::translateHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out)
{
    // Shift wins when both keys are down. A slide hit with code 0 and Shift gives 0x20000 | 0x100
    // = 0x20100. A text hit with Ctrl gives 0x50400: the kind becomes shape, and the code of the
    // text is dropped. Without a modifier kind and code pass unchanged.
    const uint32_t modifier = shift & ShiftKey ? HitWithShift : shift & CtrlKey ? HitWithCtrl : 0;
    out->code = hitCode(hit.kind, hit.code);
    if (hit.kind == HitSlide)
        out->code |= modifier;
    else if (hit.kind == HitText && modifier)
        // With a modifier a press on text means its shape.
        out->code = hitCode(HitShape, modifier);
    // Object and control stay those of the visual that was hit, even where the code now speaks of
    // the shape around a text.
    out->data = hit.object;
    out->control = hit.control;
    return S_OK;
}

QRectF AbstractLayerControl::calcUilDirtyRect()
{
    QRectF rect;
    if (LayerUilControl *uil = getUilControl())
        uil->calcUilDirtyRect(&rect);
    return rect;
}

bool AbstractLayerControl::needLockTextBoxByKeyBoard()
{
    LayerUilControl *uil = getUilControl();
    return uil && uil->needLockTextBoxByKeyBoard();
}

bool AbstractLayerControl::canEdit()
{
    // Unlike the services above, this is true at the top: editing is allowed unless a control on
    // the way up refuses.
    AbstractLayerControl *above = getSupLayerControl();
    return !above || above->canEdit();
}

// ---- Routing ----

static bool hasPointer(LayerUilControl *uil)
{
    return uil && (uil->IsInLocalUil() || uil->IsInCaptureState());
}

bool AbstractLayerControl::isLocalOrCaptureUilLayer()
{
    return hasPointer(getUilControl());
}

AbstractLayerControl *AbstractLayerControl::findLocalOrCaptureLayerControl()
{
    // The own handler comes first, then the active chain, and at last tools that run beside that
    // chain. The recursion does the same at each level, so a holder near the active layer is found
    // before one elsewhere.
    if (isLocalOrCaptureUilLayer())
        return this;
    AbstractLayerControl *active = getActiveSubLayerCtrl();
    AbstractLayerControl *found = active ? active->findLocalOrCaptureLayerControl() : nullptr;
    return found ? found : subLayerControlsfindLocalOrCapture();
}

AbstractLayerControl *AbstractLayerControl::subLayerControlsfindLocalOrCapture()
{
    // Up from those that have it: a page may have thousands of layers.
    for (LayerUilControl *uil : DefaultLayerUilControl::withPointer()) {
        // The climb ends at this control if the holder lies below it, and at null if it belongs to
        // another pane or branch. Only in the first case does it count.
        AbstractLayerControl *highest = nullptr, *control = uil->getLayerControl();
        for (; control && control != this; control = control->getSupLayerControl()) {
            // Overwriting keeps the last one met, which is the nearest to this control. With
            // holders two and four levels down the answer is the one two levels down, as a search
            // from above would give.
            if (control->isLocalOrCaptureUilLayer())
                highest = control;
        }
        if (control && highest)
            return highest;
    }
    return nullptr;
}

bool AbstractLayerControl::hitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    LayerUilControl *uil = getUilControl();
    return uil && uil->HitControlHandleTypeUil(event, shift, point);
}

QPointF AbstractLayerControl::mapPt2DestLayer(AbstractLayerControl *destination, const QPointF &point)
{
    return getGesture2DestLayerTransform(destination).map(point);
}

// With the own layer at x = 100 in the pane and the destination at x = 30, a point at 5 goes to
// 105 and then to 75. If either visual is missing, the result is the identity and the point keeps
// its numbers.
QTransform AbstractLayerControl::getGesture2DestLayerTransform(AbstractLayerControl *destination)
{
    const AbstractVisual *from = getVisual();
    const AbstractVisual *to = destination ? destination->getVisual() : nullptr;
    if (!from || !to)
        return {};
    // By way of the pane, so that it works up, down and across the tree.
    return from->calcTransFromCurrent2View() * to->calcTransFromCurrent2View().inverted();
}

void AbstractLayerControl::mapGesture2DestLayer(AbstractLayerControl *destination, tagZAV_TouchGesture *gesture)
{
    // Only the point is mapped, and its fraction is cut off: 12.8 becomes 12, -12.8 becomes -12.
    // The values of the gesture stay as they came.
    const QPointF p = mapPt2DestLayer(destination, QPointF(gesture->point.x, gesture->point.y));
    gesture->point = { int(p.x()), int(p.y()) };
}

/// The controls from the one below `top` down to `bottom`; empty when bottom does not lie below top.
static QList<AbstractLayerControl *> pathTo(AbstractLayerControl *top, AbstractLayerControl *bottom)
{
    QList<AbstractLayerControl *> path;
    for (AbstractLayerControl *c = bottom; c && c != top; c = c->getSupLayerControl())
        path.prepend(c);
    // If the climb missed top, it ran to the root, which has no control above, so the comparison
    // fails. For root, slide and shape the path from root to shape is slide, shape. From a control
    // to itself it is empty, which callers read as "nobody below".
    return !path.isEmpty() && path.first()->getSupLayerControl() == top ? path : QList<AbstractLayerControl *>();
}

// The result is never null: when no better candidate is found, it is this control. The order of
// the steps is the order of precedence, so moving one changes who gets a click where tools,
// handles and shapes overlap.
AbstractLayerControl *AbstractLayerControl::findTarget(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    // Position does not matter to a drag that has begun: its handler must hear the moves and the
    // release wherever the pointer has gone.
    if (AbstractLayerControl *taken = findLocalOrCaptureLayerControl())
        return taken;

    // Who would get the message by its place: the deepest hit, unless a control on the way hits nothing.
    QList<AbstractLayerControl *> hitPath;
    AbstractLayerControl *hit = layerHitTest(event, shift, point);
    if (hit) {
        hitPath = pathTo(this, hit);
        // A control that misses is cut off together with those below it, so its parent becomes the
        // end of the path. With slide, shape, text and a miss at the shape, only the slide is
        // left. The size then equals i, which ends the loop.
        for (int i = 0; i < hitPath.size(); ++i) {
            if (!hitPath[i]->layerHitTest(event, shift, mapPt2DestLayer(hitPath[i], point)))
                hitPath.erase(hitPath.begin() + i, hitPath.end());
        }
    }
    QList<AbstractLayerControl *> active;
    for (AbstractLayerControl *c = getActiveSubLayerCtrl(); c; c = c->getActiveSubLayerCtrl())
        active.append(c);

    // Drawing tools lie over everything, wherever the pointer is.
    const auto covers = [&](AbstractLayerControl *control) {
        LayerUilControl *uil = control->getUilControl();
        return uil && uil->HitCoverTypeUil(event, shift, mapPt2DestLayer(control, point));
    };
    if (covers(this))
        return this;
    // Outer controls are asked before inner ones here, and the way to the hit before the active
    // chain. The search for handles below runs in the opposite order on both counts.
    for (const QList<AbstractLayerControl *> &path : { hitPath, active }) {
        for (AbstractLayerControl *control : path) {
            if (covers(control))
                return control;
        }
    }

    // Handles of what is selected, and tools of the layers there, win over what lies under the pointer.
    for (const QList<AbstractLayerControl *> &path : { active, hitPath }) {
        // From the deepest up, so the handle of an inner selection wins over one of an outer layer
        // at the same place.
        for (int i = path.size() - 1; i >= 0; --i) {
            if (path[i]->hitControlHandleTypeUil(event, shift, mapPt2DestLayer(path[i], point)))
                return path[i];
        }
    }
    if (hitControlHandleTypeUil(event, shift, point))
        return this;
    if (!hitPath.isEmpty())
        return hitPath.last();
    // What lies here covers the layers below, where somebody may be at work.
    return active.isEmpty() || hit == this ? this : active.last();
}

AbstractLayerControl *AbstractLayerControl::childTowardsTarget(
    ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    AbstractLayerControl *target = findTarget(event, shift, point);
    // Each control on the way down comes through here, so only the root records; otherwise one
    // message would be recorded once per level.
    if (IKDrawingRecorderSvr *recorder = getSupLayerControl() ? nullptr : inputRecorder()) {
        const QPointF own = mapPt2DestLayer(target, point);
        recorder->recordLayerMouse(event, own.x(), own.y(), target);
    }
    // The mask drops the button, so 0x10101 of the right button counts as a press too. The focus
    // moves before the message goes down, so handlers already find the new state. Only the root
    // does it, once per press.
    if (mouseAction(event) == MousePress && !getSupLayerControl())
        moveFocusTo(target);
    // An empty path gives null: the target is this control, and the caller turns to its own
    // handler.
    return pathTo(this, target).value(0);
}

void AbstractLayerControl::moveFocusTo(AbstractLayerControl *target)
{
    // Both ways are noted before anybody is told, because a handler that loses the focus may
    // change what is active. From slide, shape A, text to slide, shape B, the text leaves first,
    // then A, and then B enters; the slide hears nothing.
    QList<AbstractLayerControl *> from;
    for (AbstractLayerControl *c = getActiveSubLayerCtrl(); c; c = c->getActiveSubLayerCtrl())
        from.append(c);
    const QList<AbstractLayerControl *> to = pathTo(this, target);
    // Either may pass over a control between two others: whoever is on both ways keeps the focus.
    for (int i = from.size() - 1; i >= 0; --i) {
        if (!to.contains(from[i]))
            from[i]->onFocusLeave();
    }
    for (AbstractLayerControl *control : to) {
        if (!from.contains(control))
            control->onFocusEnter();
    }
}

HRESULT AbstractLayerControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    if (!getSupLayerControl()) {
        const HRESULT result = onMouseOfRoot(event, shift, x, y);
        if (result != NotHandled)
            return result;
    }
    LayerUilControl *uil = getUilControl();
    // The answer of a holder is final at this level, NotHandled included: no control below is
    // asked. A control above that passed the message down may still try its own handler after a
    // NotHandled.
    if (hasPointer(uil))
        return uil->OnMouse(event, shift, int(x), int(y));
    if (AbstractLayerControl *child = childTowardsTarget(event, shift, QPointF(x, y))) {
        // The point is mapped for one level only, as the child maps it again for the next. It
        // stays in doubles on the way, and the fraction is cut off only at the handler, so
        // rounding does not add up.
        const QPointF point = mapPt2DestLayer(child, QPointF(x, y));
        const HRESULT result = child->onMouse(event, shift, point.x(), point.y());
        if (result != NotHandled)
            return result;
    }
    return uil ? uil->OnMouse(event, shift, int(x), int(y)) : NotHandled;
}

HRESULT AbstractLayerControl::onGesture(int code, double x, double y)
{
    LayerUilControl *uil = getUilControl();
    if (hasPointer(uil))
        return uil->OnGesture(code, int(x), int(y));
    // Code 1 counts as a press and 2 as a release, so a gesture finds its target by the same rules
    // as the mouse, and its start moves the focus.
    const ZAV_MouseEvent event = code == 1 ? MousePress : code == 2 ? MouseRelease : MouseMove;
    if (AbstractLayerControl *child = childTowardsTarget(event, 0, QPointF(x, y))) {
        const QPointF point = mapPt2DestLayer(child, QPointF(x, y));
        const HRESULT result = child->onGesture(code, point.x(), point.y());
        if (result != NotHandled)
            return result;
    }
    return uil ? uil->OnGesture(code, int(x), int(y)) : NotHandled;
}

HRESULT AbstractLayerControl::onTouchGesture(tagZAV_TouchGesture *gesture)
{
    if (!getSupLayerControl()) {
        const HRESULT result = onTouchGestureOfRoot(gesture);
        if (result != NotHandled)
            return result;
    }
    if (AbstractLayerControl *active = getActiveSubLayerCtrl()) {
        // Works on a copy, because the own handler below needs the point in the coordinates of
        // this layer if the active control declines. Unlike onGesture, the way follows the active
        // chain and not the place touched.
        tagZAV_TouchGesture mapped = *gesture;
        mapGesture2DestLayer(active, &mapped);
        const HRESULT result = active->onTouchGesture(&mapped);
        if (result != NotHandled)
            return result;
    }
    LayerUilControl *uil = getUilControl();
    return uil ? uil->OnTouchGesture(gesture) : NotHandled;
}

namespace {

/// What keys, characters, notifications, commands and queries have in common: the root's hook, the handler that took
/// the input, the active control below, tools beside the active chain, and at last the own handlers.
/// Keys and characters end with the handler that took the input.
template <class Root, class Own, class Below, class Beside>
HRESULT route(AbstractLayerControl *control, Root root, Own own, Below below, Beside beside, bool endsWithHolder)
{
    if (!control->getSupLayerControl()) {
        const HRESULT result = root();
        if (result != NotHandled)
            return result;
    }
    LayerUilControl *uil = control->getUilControl();
    // Noted once, before any handler runs. A handler may give up the pointer while it answers, and
    // a second look at the end would then ask it twice.
    const bool holds = hasPointer(uil);
    if (holds) {
        const HRESULT result = own(uil);
        // A key that the holder declines goes no further down, so typing during a drag does not
        // reach a text below. Notifications, commands and queries do go on.
        if (result != NotHandled || endsWithHolder)
            return result;
    }
    AbstractLayerControl *next = control->getActiveSubLayerCtrl();
    // The next control becomes the one on the way to the holder, even if that lies beside the
    // active chain. If there is no such way, the active control stays.
    if (endsWithHolder) {
        // A tool gets the keys also where nothing is selected.
        if (AbstractLayerControl *holder = control->findLocalOrCaptureLayerControl())
            next = pathTo(control, holder).value(0, next);
    }
    if (next) {
        const HRESULT result = below(next);
        if (result != NotHandled)
            return result;
    }
    const HRESULT result = beside();
    if (result != NotHandled)
        return result;
    // Own handlers come last, so inner layers can override outer ones. If they were asked above as
    // holder, they are not asked again.
    return uil && !holds ? own(uil) : NotHandled;
}

}

/// Escape first ends the tool that is on, and only then leaves a text or a selection. What is being drawn hears it itself.
static bool endTool(AbstractLayerControl *root)
{
    GlobalFilterMgr *tools = root->getGlobalFilterMgr();
    // While a handler has the pointer, Escape must reach it through the normal route, so that it
    // can cancel its own work first.
    if (!tools || root->findLocalOrCaptureLayerControl())
        return false;
    // One key press ends one tool: with both kinds on, the first Escape ends the drawing tool and
    // the second the painter.
    for (const uint32_t tool : { ShareDrawingTools, SharePainters }) {
        if (tools->activeShareInfo(tool))
            return tools->deActive(tool), true;
    }
    return false;
}

/// Enter and letters are for what people chose to draw, whatever is selected or written in.
static HRESULT askDrawingTool(AbstractLayerControl *control, const std::function<HRESULT(IKMsgHandler *)> &ask)
{
    const GlobalFilterMgr *tools = control->getGlobalFilterMgr();
    LayerUilControl *uil = tools && tools->activeShareInfo(ShareDrawingTools) ? control->getUilControl() : nullptr;
    // Once drawing has begun, the tool is in its local state and gets keys by way of route, so it
    // is left out here.
    for (IKMsgHandler *tool : uil && !uil->IsInLocalUil() ? uil->GetHookFilterUils() : QVector<IKMsgHandler *>()) {
        // Any answer but NotHandled, an error included, counts as taken and is returned as S_OK.
        if (ask(tool) != NotHandled)
            return S_OK;
    }
    return NotHandled;
}

HRESULT AbstractLayerControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // This stands before route, and so even before the root's own hook. Each control down the
    // chain asks again, for its own handlers.
    if (event == KeyDown && key == KeyEnter && askDrawingTool(this, [=](IKMsgHandler *tool) { return tool->OnKeyboard(event, key, shift); }) != NotHandled)
        return S_OK;
    return route(
        this,
        [&] {
            // Only the root runs this. With no tool to end, Escape goes on to the hook of the root
            // like other keys.
            return event == KeyDown && key == KeyEscape && endTool(this) ? S_OK : onKeyboardOfRoot(event, key, shift);
        },
        [&](LayerUilControl *uil) { return uil->OnKeyboard(event, key, shift); },
        [&](AbstractLayerControl *c) { return c->onKeyboard(event, key, shift); },
        [&] { return subLayerControlsOnKeyboard(event, key, shift); }, true);
}

HRESULT AbstractLayerControl::onWideChar(ULONG character)
{
    if (askDrawingTool(this, [=](IKMsgHandler *tool) { return tool->OnWideChar(character); }) != NotHandled)
        return S_OK;
    return route(
        this, [&] { return onWideCharOfRoot(character); },
        [&](LayerUilControl *uil) { return uil->OnWideChar(character); },
        [&](AbstractLayerControl *c) { return c->onWideChar(character); },
        [&] { return subLayerControlsOnWideChar(character); }, true);
}

HRESULT AbstractLayerControl::onNotify(ULONG code, ZVALUE w, ZVALUE l)
{
    // A tool hears that the view scrolls or closes also where nothing is selected.
    if (AbstractLayerControl *holder = getSupLayerControl() ? nullptr : findLocalOrCaptureLayerControl()) {
        AbstractLayerControl *told = this;
        // Looks for the holder on the active chain. If it is there, route passes by it anyway, and
        // telling it here would make it hear the same notice twice. Otherwise the walk ends at
        // null and the holder is told directly; its answer is dropped, so that the others hear the
        // notice too.
        while (told && told != holder)
            told = told->getActiveSubLayerCtrl();
        if (!told)
            holder->getUilControl()->OnNotify(code, w, l);
    }
    return route(
        this, [&] { return onNotifyOfRoot(code, w, l); },
        [&](LayerUilControl *uil) { return uil->OnNotify(code, w, l); },
        [&](AbstractLayerControl *c) { return c->onNotify(code, w, l); }, [] { return NotHandled; }, false);
}

HRESULT AbstractLayerControl::exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    // The scope lasts until the return, so the dispatcher at the end runs inside it as well as the
    // handlers.
    CommandRootScope scope(GetRootLayerControl());
    const HRESULT result = route(
        this, [&] { return onCommandOfRoot(group, id, option, arguments); },
        [&](LayerUilControl *uil) { return uil->OnCommand(group, id, option, arguments); },
        [&](AbstractLayerControl *c) { return c->exec(group, id, option, arguments); },
        [&] { return subLayerControlsExec(group, id, option, arguments); }, false);
    if (result != NotHandled)
        return result;
    // Commands registered with this control come after its handlers. As the control below runs
    // this whole method first, its dispatcher wins over the handlers of this one.
    ICommandDispatcherEx *dispatcher = getCmdDispatch();
    return dispatcher ? dispatcher->Exec(group, id, option, arguments) : NotHandled;
}

HRESULT AbstractLayerControl::get(const GUID *group, ULONG code, void *in, void *out)
{
    CommandRootScope scope(GetRootLayerControl());
    // Queries take the same way as commands, except that the root has no hook for them.
    const HRESULT result = route(
        this, [] { return NotHandled; }, [&](LayerUilControl *uil) { return uil->Get(group, code, in, out); },
        [&](AbstractLayerControl *c) { return c->get(group, code, in, out); },
        [&] { return subLayerControlsGet(group, code, in, out); }, false);
    if (result != NotHandled)
        return result;
    ICommandDispatcherEx *dispatcher = getCmdDispatch();
    return dispatcher ? dispatcher->Get(group, code, in, out) : NotHandled;
}

HRESULT AbstractLayerControl::onCommand(const GUID *group, ULONG id, ULONG option, IDataPump *arguments)
{
    CommandRootScope scope(GetRootLayerControl());
    // Stays within this control: unlike exec, it asks neither the root's hook nor the active
    // chain, only the own handlers and then the own dispatcher.
    if (LayerUilControl *uil = getUilControl()) {
        const HRESULT result = uil->OnCommand(group, id, option, arguments);
        if (result != NotHandled)
            return result;
    }
    ICommandDispatcherEx *dispatcher = getCmdDispatch();
    return dispatcher ? dispatcher->Exec(group, id, option, arguments) : NotHandled;
}

HRESULT AbstractLayerControl::paint(zpt::PainterExt *painter)
{
    AbstractVisual *visual = getVisual();
    return visual ? visual->paint(painter, KDrawingEnvParam()) : S_OK;
}

HRESULT AbstractLayerControl::onPaint(zpt::PainterExt *painter)
{
    // Deepest first, so that the tools of outer layers lie on top. Every control paints in its own layer's twips.
    QList<AbstractLayerControl *> chain { this };
    while (AbstractLayerControl *active = chain.first()->getActiveSubLayerCtrl())
        chain.prepend(active);
    for (AbstractLayerControl *control : chain) {
        LayerUilControl *uil = control->getUilControl();
        if (!uil)
            continue;
        zpt::GraphicsStorer state(painter->painter());
        // The transform is added to the one already set, since getLayerTransform leaves out the
        // root's step to device pixels. The painter state kept for this one pass stops the
        // transforms from piling up from control to control.
        painter->setTransform(control->getLayerTransform(), true);
        paintRecord record;
        uil->OnPaint(painter, &record);
    }
    // This is the answer even after handlers have painted, so callers cannot tell from it whether
    // anything was drawn.
    return NotHandled;
}

HRESULT AbstractLayerControl::onDrop(
    const QMimeData *data, AbstractModel *group, const QPointF &point, IKShapeRange **range)
{
    AbstractLayerControl *above = getSupLayerControl();
    // The point is mapped anew at each level, so an override finds it in its own twips. If nobody
    // above takes the drop, the top answers NotHandled.
    return above ? above->onDrop(data, group, mapPt2DestLayer(above, point), range) : NotHandled;
}

HRESULT AbstractLayerControl::hitTestDropTarget(const QMimeData *, ZavDropParam *, IKDropTarget **)
{
    return NotHandled;
}

// ---- State of editing ----

void AbstractLayerControl::onLeaveUIL()
{
    if (LayerUilControl *uil = getUilControl())
        uil->OnLeaveUIL();
}

bool AbstractLayerControl::isTouchEndNoMouseReleased()
{
    LayerUilControl *uil = getUilControl();
    return uil && uil->IsTouchEndNoMouseReleased();
}

bool AbstractLayerControl::isMouseMovingByTouch()
{
    LayerUilControl *uil = getUilControl();
    return uil && uil->IsMouseMovingByTouch();
}

void AbstractLayerControl::onTextEditLeaveUIL()
{
    if (LayerUilControl *uil = getUilControl())
        uil->OnTextEditLeaveUIL();
}

// ---- Told by the layer ----

void AbstractLayerControl::onLayerRemoveModel(AbstractModel *, AbstractModel *model)
{
    if (LayerUilControl *uil = getUilControl())
        uil->OnModelRemoved(model);
}

void AbstractLayerControl::onLayerRemoveSubLayer(AbstractLayer *layer)
{
    // Work that goes on in there would leave its caret behind.
    if (layer->getModel() && m_context)
        layer->getModel()->leaveUILOfView(m_context);
}

void AbstractLayerControl::onSelectionChange(AbstractModel *)
{
    if (LayerUilControl *uil = getUilControl())
        uil->OnSelectionChange();
    // Frame and handles lie over the layer, so its pane repaints them.
    if (AbstractVisual *visual = getVisual())
        visual->markRedrawDirty(RedrawBound);
}

void AbstractLayerControl::onFocusEnter()
{
    if (LayerUilControl *uil = getUilControl())
        uil->OnFocusEnter();
}

void AbstractLayerControl::onFocusLeave()
{
    if (LayerUilControl *uil = getUilControl())
        uil->OnFocusLeave();
}

// ---- DefaultLayerControl ----

DefaultLayerControl::DefaultLayerControl(AbstractLayer *layer, AbstractContext *context)
    : AbstractLayerControl(layer, context)
{
}

DefaultLayerControl::~DefaultLayerControl()
{
    // The handlers go first. The dispatcher is a member with a counted reference and is released
    // after this body, so it still exists while they are destroyed.
    delete m_uilControl;
}

void DefaultLayerControl::init()
{
    // The flag is cleared before the call, because initUilControl may use getUilControl or
    // dispatcher, which come back here. With the flag still set, that would recurse without end.
    if (std::exchange(m_isToInit, false))
        initUilControl();
}

LayerUilControl *DefaultLayerControl::getUilControl()
{
    // This must come before the test: a default made too early would take the place of the
    // handlers that initUilControl sets.
    init();
    if (!m_uilControl)
        m_uilControl = new DefaultLayerUilControl(this);
    return m_uilControl;
}

KLayerCommandDispatcher *DefaultLayerControl::dispatcher()
{
    init();
    if (!m_dispatcher)
        m_dispatcher.attach(zbase::KComObject<KLayerCommandDispatcher>::create(this));
    return m_dispatcher.get();
}

ICommandDispatcherEx *DefaultLayerControl::getCmdDispatch()
{
    return dispatcher();
}

ICommandDispatcher *DefaultLayerControl::commandRegistry()
{
    // Both interfaces lead to the same object, so a command registered through this one is found
    // by exec through getCmdDispatch.
    return dispatcher();
}

HRESULT DefaultLayerControl::translateCursor(uint32_t code, int *cursor)
{
    // The table may be filled during init, so a lookup before it could miss. For an unknown code
    // the caller's cursor stays untouched.
    init();
    const auto found = m_cursors.constFind(code);
    if (found == m_cursors.constEnd())
        return E_FAIL;
    *cursor = *found;
    return S_OK;
}
