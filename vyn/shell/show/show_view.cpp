#include "vyn/shell/show/show_view.h"

#include "core/app/style/style.h"
#include "core/paint/painter_ext.h"
#include "vyn/ui/views/wheel_steps.h"

#include <QGuiApplication>
#include <QPaintEvent>
#include <QTimer>
#include <QWheelEvent>

#include <cmath>

constexpr ULONG IgnoreLeftRelease = 855;

KxVynSlideView::KxVynSlideView(QWidget *parent, IKView *view)
    : KxView(parent, view, nullptr, nullptr, QStringLiteral("SlideShow"))
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_InputMethodEnabled, false);
    setAcceptDrops(false);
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
    return query == Qt::ImEnabled ? QVariant(false) : KxView::inputMethodQuery(query);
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
            ignoreNextRelease(true);
            QTimer::singleShot(200, this, [this] { ignoreNextRelease(false); });
        }
        break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::KeyPress:
    case QEvent::KeyRelease: m_wheel = 0; break;
    default: break;
    }
    return KxView::event(event);
}

void KxVynSlideView::paintEvent(QPaintEvent *event)
{
    zpt::PainterExt painter(this);
    painter->setClipRegion(event->region());
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    if (!viewEvent()) {
        painter.fill(Qt::black);
        return;
    }
    viewEvent()->OnPaint(&painter);
    viewEvent()->OnEvent(ViewPainted, 0, 0);
}

/// Towards the left or upwards brings the next slide, as turning a page does.
void KxVynSlideView::turn(const QPointF &from, const QPointF &way)
{
    const bool sideways = qAbs(way.x()) > qAbs(way.y());
    const bool forwards = (sideways ? way.x() : way.y()) < 0;
    if (viewEvent())
        viewEvent()->OnMouse(mouseAction(forwards ? MouseWheelBack : MouseWheelForward), -1, 0, int(from.x()), int(from.y()));
}

bool KxVynSlideView::onViewTouchGesture(KxGesture *gesture)
{
    const double swipe = KQIVStyle::dpiScaled(90);
    if (gesture->state == KxGesture::Started) {
        m_swiped = false;
        m_swipe = {};
    }
    switch (gesture->type) {
    case KxGesture::TapAndHold:
        if (gesture->state == KxGesture::Finished && viewEvent())
            viewEvent()->OnMouse(MouseClick, 1, 0, int(gesture->centre.x()), int(gesture->centre.y()));
        return true;
    case KxGesture::Pinch:
        if (gesture->trigger != KxGesture::ByPan)
            return false;
        Q_FALLTHROUGH();
    case KxGesture::Pan:
        m_swipe += gesture->delta;
        if (gesture->state == KxGesture::Updated && !m_swiped && std::hypot(m_swipe.x(), m_swipe.y()) > swipe) {
            m_swiped = true;
            turn(gesture->centre, m_swipe);
        }
        return true;
    default: return KxView::onViewTouchGesture(gesture);
    }
}

void KxVynSlideView::wheelEvent(QWheelEvent *event)
{
    turnSlides(event, &m_wheel, viewEvent());
}
