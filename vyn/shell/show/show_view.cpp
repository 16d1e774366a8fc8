/*
 * Draws the slides of a running show and feeds the player behind the view with paint, wheel and
 * activation events. A timer started when the application becomes active and a flag set by
 * SpecialWindowActivateComing() meet in event(), which decides whether the click that woke the
 * program may turn a slide.
 */
#include "vyn/shell/show/show_view.h"

#include "core/paint/painter_ext.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/ui/views/wheel_steps.h"

#include <QGuiApplication>
#include <QPaintEvent>
#include <QTimer>
#include <QWheelEvent>

KxVynSlideView::KxVynSlideView(QWidget *parent, IKView *view)
    : ShowFingersView(parent, view, nullptr, nullptr, QStringLiteral("SlideShow"))
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_InputMethodEnabled, false);
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            m_programActivated.start();
    });
    if (view) {
        Set_ViewEvent(view->GetViewEvent());
        Set_ActionTarget(view->GetActionTarget());
        enableGesture(KxGesture::TapAndHold | KxGesture::Pan | KxGesture::Pinch);
    }
}

QVariant KxVynSlideView::inputMethodQuery(Qt::InputMethodQuery query) const
{
    // Letters are keys here.
    return query == Qt::ImEnabled ? QVariant(false) : ShowFingersView::inputMethodQuery(query);
}

void KxVynSlideView::ignoreNextRelease(bool on)
{
    if (viewEvent())
        viewEvent()->OnEvent(IgnoreLeftRelease, on, 0);
}

bool KxVynSlideView::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::WindowActivate:
        // A click that only brings the program to the front must not turn the slide. One that comes from the speaker's
        // desk is meant.
        if (!std::exchange(m_activatedByProgram, false) && m_programActivated.isValid() && m_programActivated.elapsed() < 100) {
            // Example: the program becomes active at 0 ms and this window at 20 ms, so the release
            // is ignored; from about 220 ms on clicks count again.
            ignoreNextRelease(true);
            QTimer::singleShot(200, this, [this] { ignoreNextRelease(false); });
        }
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::KeyPress:
    // A key or click ends what the wheel has gathered, so the next turn starts from zero.
    case QEvent::KeyRelease: m_wheel = 0; break;
    default: break;
    }
    return ShowFingersView::event(event);
}

void KxVynSlideView::paintEvent(QPaintEvent *event)
{
    zpt::PainterExt painter(this);
    painter->setClipRegion(event->region());
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    if (!viewEvent()) {
        // Qt clears nothing under WA_OpaquePaintEvent, so without a player the area must be filled
        // here.
        painter.fill(Qt::black);
        return;
    }
    viewEvent()->OnPaint(&painter);
    viewEvent()->OnEvent(ViewPainted, 0, 0);
}

void KxVynSlideView::wheelEvent(QWheelEvent *event)
{
    turnSlides(event, &m_wheel, viewEvent());
}
