/*
 * Turns Qt's drag and drop events over a view into calls on the core. Entering and moving share
 * dragOver, which asks the view's drop target manager first and, only if that answers NotHandled,
 * the control under the pointer; dropEvent asks in the same order and carries the drop out.
 * Effects travel as a bit mask that is passed by pointer and read again after the call, then
 * turned into one Qt action for the source of the drag.
 */
#include "core/app/view/caret.h"
#include "core/app/view/data_transfer.h"
#include "core/app/view/keys.h"
#include "core/app/view/view.h"
#include "core/layer/drop_target.h"
#include "core/layer/layer_control.h"

#include <QApplication>
#include <QDropEvent>

#include <algorithm>

namespace {

uint32_t effectsOf(Qt::DropActions actions)
{
    return (actions & Qt::CopyAction ? ZavDropParam::Copy : 0u) | (actions & Qt::MoveAction ? ZavDropParam::Move : 0u)
        | (actions & Qt::LinkAction ? ZavDropParam::Link : 0u);
}

// Picks one action from a mask that may hold several: Move wins over Copy, and Copy over Link.
// Copy | Move thus becomes MoveAction, and an empty mask IgnoreAction.
Qt::DropAction actionOf(uint32_t effect)
{
    return effect & ZavDropParam::Move ? Qt::MoveAction
        : effect & ZavDropParam::Copy  ? Qt::CopyAction
        : effect & ZavDropParam::Link  ? Qt::LinkAction
                                       : Qt::IgnoreAction;
}

/// Nothing is taken away from other documents, nor from other programs: many of them delete what they hear was moved.
bool isFromOther(const QDropEvent *event, IKView *view)
{
    // Qt names no source for a drag that comes from another program. A source in this program that
    // is no KxView, or has no core view, doesn't count as other.
    const auto *from = qobject_cast<KxView *>(event->source());
    return !event->source() || (from && from->coreView() && from->coreView()->GetPresentation() != view->GetPresentation());
}

/// The control under the pointer, which takes what no target of the pane takes.
struct DropPlace {
    AbstractLayerControl *control = nullptr;
    QPointF point; ///< twips of its layer
};

DropPlace placeUnder(IKView *view, const POINT &device)
{
    AbstractLayerControl *root = view->GetDocumentControl();
    IKViewportService *viewport = view->GetViewportService();
    // DPtoLP converts in place, so it gets a copy.
    POINT twips = device;
    if (!root || !viewport || FAILED(viewport->DPtoLP(&twips, 1)))
        return {};
    const QPointF point(twips.x, twips.y);
    AbstractLayerControl *hit = root->layerHitTest(MouseMove, 0, point);
    // Where nothing is hit, the root itself is the place, and the point stays in its twips.
    return hit ? DropPlace { hit, root->mapPt2DestLayer(hit, point) } : DropPlace { root, point };
}

bool accepts(const DropPlace &place, const QMimeData *data, ZavDropParam *param)
{
    if (!place.control)
        return false;
    IKDropTarget *target = nullptr;
    // S_OK without a target: refused here, and by everybody below.
    if (place.control->hitTestDropTarget(data, param, &target) == S_OK && !target)
        return false;
    return place.control->canDropText(data) || place.control->canDrop(data);
}

}

bool KxDataTransfer::isOverOther() const
{
    const auto *own = qobject_cast<KxView *>(m_source.data());
    if (!own || !own->coreView())
        return false;
    // Windows are compared, not views, so a second pane of the same window is not another one.
    const auto isOther = [own](const QWidget *widget) {
        const auto *other = qobject_cast<const KxView *>(widget);
        return other && other->isVisible() && other->coreView() && own->coreView()->GetWindow() != other->coreView()->GetWindow();
    };
    if (!QGuiApplication::platformName().startsWith(QLatin1String("wayland")))
        return isOther(QApplication::widgetAt(own->mapToGlobal(own->pointer())));
    // It tells no places of windows: all seem to lie in the same corner.
    const QWidgetList all = QApplication::allWidgets();
    // True here means only that the pointer has left its own window while a view of another window
    // is visible, not that it is over that view.
    return !own->window()->rect().contains(own->mapTo(own->window(), own->pointer())) && std::any_of(all.begin(), all.end(), isOther);
}

void KxView::dragOver(QDropEvent *event, bool entering)
{
    if (!m_view)
        return event->ignore();
    // Stays empty unless a control takes text, so every other outcome hides the drop caret.
    QRect caret;
    uint32_t effect = effectsOf(event->possibleActions());
    ZavDropParam param;
    param.keyState = event->keyboardModifiers() & Qt::ControlModifier ? ZavDropParam::WithCtrl : 0u;
    param.point = { event->pos().x(), event->pos().y() };
    param.effect = &effect;

    IZAVDropTargetManager *targets = m_view->GetDropTargetManager();
    // Starts as NotHandled, so that a view without a manager goes on to the control.
    HRESULT result = NotHandled;
    if (targets)
        result = entering ? targets->enter(event->mimeData(), &param) : targets->over(event->mimeData(), &param);
    if (result == NotHandled) {
        // Copies with Ctrl, when Move is not on offer, or when the source is foreign. Copy | Move
        // from another program gives Copy even without Ctrl.
        const bool copies = param.keyState & ZavDropParam::WithCtrl || !(effect & ZavDropParam::Move) || isFromOther(event, m_view.get());
        const DropPlace place = placeUnder(m_view.get(), param.point);
        effect = accepts(place, event->mimeData(), &param) ? (copies ? ZavDropParam::Copy : ZavDropParam::Move) : ZavDropParam::None;
        // An effect other than None proves that accepts() found a control, so place.control may be
        // used without a check.
        auto *text = effect && place.control->canDropText(event->mimeData()) ? dynamic_cast<ITextDropPlace *>(place.control) : nullptr;
        caret = text ? text->dropPlace(place.point) : QRect();
    }
    if (m_caret)
        m_caret->showDrop(caret);
    // If a target handled the event, this is what it left in the effect; otherwise it is the
    // choice made for the control.
    const Qt::DropAction action = actionOf(effect);
    event->setDropAction(action);
    // The drag stays over the view also where it is refused, or the pointer would not be followed any further.
    event->setAccepted(action != Qt::IgnoreAction || entering);
}

void KxView::dragEnterEvent(QDragEnterEvent *event)
{
    dragOver(event, true);
}

void KxView::dragMoveEvent(QDragMoveEvent *event)
{
    dragOver(event, false);
}

void KxView::dragLeaveEvent(QDragLeaveEvent *)
{
    if (m_caret)
        m_caret->showDrop({});
    // The core view may be gone before the drag leaves.
    if (IZAVDropTargetManager *targets = m_view ? m_view->GetDropTargetManager() : nullptr)
        targets->leave();
}

void KxView::dropEvent(QDropEvent *event)
{
    if (!m_view)
        return event->ignore();
    // A foreign source is told Copy even if Qt proposes Move, so it has no reason to delete its
    // data.
    uint32_t effect = isFromOther(event, m_view.get()) ? uint32_t(ZavDropParam::Copy) : effectsOf(event->dropAction());
    ZavDropParam param;
    param.keyState = event->keyboardModifiers() & Qt::ControlModifier ? ZavDropParam::WithCtrl : 0u;
    param.point = { event->pos().x(), event->pos().y() };
    param.effect = &effect;

    if (m_caret)
        m_caret->showDrop({});
    activateWindow(); // the next keys are meant for what people dropped
    setFocus(Qt::MouseFocusReason);
    IZAVDropTargetManager *targets = m_view->GetDropTargetManager();
    HRESULT result = targets ? targets->drop(event->mimeData(), &param) : NotHandled;
    if (result == NotHandled) {
        const DropPlace place = placeUnder(m_view.get(), param.point);
        // Text goes first, as in dragOver. If onDropText answers NotHandled, the general onDrop
        // still gets its turn.
        if (place.control && place.control->canDropText(event->mimeData()))
            result = place.control->onDropText(place.point, event->mimeData());
        if (place.control && result == NotHandled)
            result = place.control->onDrop(event->mimeData(), nullptr, place.point, nullptr);
    }
    // A failed drop reports None, so the source sees IgnoreAction and doesn't complete a move that
    // never arrived.
    if (result == NotHandled || FAILED(result))
        effect = ZavDropParam::None;
    event->setDropAction(actionOf(effect));
    event->setAccepted(effect != ZavDropParam::None);
}
