/*
 * Views for a running show: one inside the document window and one for the podium. Both turn
 * slides with the wheel and claim keys before shortcuts can take them. The reading view also tells
 * the show when it is hidden or its window is being moved or resized, and when that is over; the
 * podium view keeps the proportions it was given.
 */
#include "vyn/ui/views/reading_view.h"

#include "core/app/application/idle.h"
#include "core/app/style/style.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/ui/views/wheel_steps.h"

#include <QWheelEvent>

#include <algorithm>

namespace {

/// The show's menu promises these keys, whatever else they are bound to. And nobody shall undo in a talk what they don't see.
bool keepForShow(QEvent *event)
{
    if (event->type() != QEvent::ShortcutOverride)
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    static constexpr int keys[] = { Qt::Key_A, Qt::Key_E, Qt::Key_I, Qt::Key_L, Qt::Key_M, Qt::Key_P, Qt::Key_S };
    // Shift is masked out, so Ctrl+Z, Ctrl+Shift+Z and Ctrl+Y all count, but Ctrl+Alt+Z does not.
    // The letters above need Ctrl alone.
    const bool isUndo = (key->modifiers() & ~Qt::ShiftModifier) == Qt::ControlModifier && (key->key() == Qt::Key_Z || key->key() == Qt::Key_Y);
    const bool isOfShow = isUndo || (key->modifiers() == Qt::ControlModifier && std::find(std::begin(keys), std::end(keys), key->key()) != std::end(keys));
    // Accepting a ShortcutOverride makes Qt deliver the key as an ordinary press instead of
    // running the shortcut.
    if (isOfShow)
        event->accept();
    return isOfShow;
}

}

KxVynReadingView::KxVynReadingView(QWidget *parent, IKView *view, const QString &name)
    : ShowFingersView(parent, view, nullptr, nullptr, name)
{
}

void KxVynReadingView::forceUpdate()
{
    if (viewEvent())
        viewEvent()->OnEvent(ShowRepaint, 0, 0);
}

/// The show hears once that nobody sees it, and once that it is seen again.
void KxVynReadingView::hold(bool on)
{
    // exchange stores the new state and returns the old one, so a repeated call sends nothing.
    if (std::exchange(m_noticed, on) != on && viewEvent())
        viewEvent()->OnSecondEvent(on ? NobodyLooks : SomebodyLooks, 0, 0);
}

bool KxVynReadingView::event(QEvent *event)
{
    return keepForShow(event) || ShowFingersView::event(event);
}

void KxVynReadingView::customEvent(QEvent *event)
{
    if (int(event->type()) != EnterMoveSizeEvent && int(event->type()) != LeaveMoveSizeEvent) {
        KxVynView::customEvent(event);
        return;
    }
    // Kept apart from m_noticed, because showEvent needs to know whether a move is still going on:
    // a view that is shown during one stays on hold.
    m_held = int(event->type()) == EnterMoveSizeEvent;
    hold(m_held);
}

void KxVynReadingView::hideEvent(QHideEvent *event)
{
    hold(true);
    KxVynView::hideEvent(event);
}

void KxVynReadingView::showEvent(QShowEvent *event)
{
    KxVynView::showEvent(event);
    hold(m_held);
}

void KxVynReadingView::notifyResize()
{
    // While the window is being dragged, the show gets a message of a different kind for the new
    // size; otherwise the usual path is taken.
    if (m_held && viewEvent())
        viewEvent()->OnSecondEvent(ClientSizeChanged, 0, 0);
    else
        KxVynView::notifyResize();
}

void KxVynReadingView::wheelEvent(QWheelEvent *event)
{
    turnSlides(event, &m_wheel, viewEvent());
}

KxVynViewPodium::KxVynViewPodium(
    QWidget *parent, IKView *view, KxScrollBar *horizontal, KxScrollBar *vertical, const QString &name)
    : ShowFingersView(parent, view, horizontal, vertical, name)
{
    QSizePolicy policy = sizePolicy();
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    setMaximumWidth(int(KQIVStyle::dpiScaled(1200)));
}

void KxVynViewPodium::setAspectSize(float width, float height)
{
    m_aspect = QSizeF(width, height);
    updateGeometry();
}

int KxVynViewPodium::heightForWidth(int width) const
{
    // With an aspect of 16 by 9, a width of 1200 gives 675. Before an aspect is set the answer is
    // -1, Qt's value for no preference.
    return m_aspect.width() > 0 ? int(m_aspect.height() * width / m_aspect.width()) : -1;
}

bool KxVynViewPodium::event(QEvent *event)
{
    // In a talk no key shall close the presentation or open another one, as if people sat at their desk alone.
    const auto *key = event->type() == QEvent::ShortcutOverride ? static_cast<QKeyEvent *>(event) : nullptr;
    // Covers Ctrl with any letter from A to Z, with or without Shift; other modifiers let the key
    // through.
    if (key && (key->modifiers() & ~Qt::ShiftModifier) == Qt::ControlModifier && key->key() >= Qt::Key_A && key->key() <= Qt::Key_Z) {
        event->accept();
        return true;
    }
    return ShowFingersView::event(event);
}

void KxVynViewPodium::wheelEvent(QWheelEvent *event)
{
    turnSlides(event, &m_wheel, viewEvent());
}
