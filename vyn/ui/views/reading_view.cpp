#include "vyn/ui/views/reading_view.h"

#include "core/app/application/idle.h"
#include "core/app/style/style.h"
#include "vyn/ui/views/wheel_steps.h"

#include <QWheelEvent>

namespace {

enum ShowMessage : ULONG { ShowHidden = 840, ShowSeenAgain = 841, ShowRepaint = 844 };

}

KxVynReadingView::KxVynReadingView(QWidget *parent, IKView *view, const QString &name)
    : KxVynView(parent, view, nullptr, nullptr, name)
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
    if (std::exchange(m_noticed, on) != on && viewEvent())
        viewEvent()->OnSecondEvent(on ? ShowHidden : ShowSeenAgain, 0, 0);
}

void KxVynReadingView::customEvent(QEvent *event)
{
    if (int(event->type()) != EnterMoveSizeEvent && int(event->type()) != LeaveMoveSizeEvent) {
        KxVynView::customEvent(event);
        return;
    }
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
    : KxVynView(parent, view, horizontal, vertical, name)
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
    return m_aspect.width() > 0 ? int(m_aspect.height() * width / m_aspect.width()) : -1;
}

void KxVynViewPodium::wheelEvent(QWheelEvent *event)
{
    turnSlides(event, &m_wheel, viewEvent());
}
