/*
 * Turns wheel movement into mouse events for a slide show.
 */
#include "vyn/ui/views/wheel_steps.h"

#include "core/app/view/view.h"

#include <QWheelEvent>

constexpr int NotchStep = 120, SmoothStep = 370;

void turnSlides(QWheelEvent *event, int *turned, IViewEvent *show)
{
    event->accept();
    if (!show)
        return;
    const bool sideways = qAbs(event->angleDelta().x()) > qAbs(event->angleDelta().y());
    const int delta = sideways ? event->angleDelta().x() : event->angleDelta().y();
    // A full notch replaces the way gathered so far, so it turns at once.
    const bool notch = qAbs(delta) == NotchStep;
    *turned = notch ? delta : *turned + delta;
    const int step = notch ? NotchStep : SmoothStep;
    if (qAbs(*turned) < step)
        return;
    const QPoint point = event->position().toPoint();
    const ZAV_ShiftState shift = KxView::_QtButtons_to_ZavShiftState(event->buttons()) | (sideways ? ShiftKey : 0u);
    const ZavMouse turn = *turned > 0 ? MouseWheelForward : MouseWheelBack;
    // A way of 800 on a touch pad sends two turns, at 800 and 430, and the 60 left over are
    // dropped.
    for (int left = qAbs(*turned); left >= step; left -= step)
        show->OnMouse(int(turn & 0xFFFF), -1, shift, point.x(), point.y());
    *turned = 0;
}
