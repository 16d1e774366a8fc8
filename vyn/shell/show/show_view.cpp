#include "vyn/shell/show/show_view.h"

#include "core/app/style/style.h"
#include "core/layer/command.h"
#include "core/paint/painter_ext.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/ui/views/wheel_steps.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QPointer>
#include <QTimer>
#include <QWheelEvent>

#include <cmath>

KxVynSlideView::KxVynSlideView(QWidget *parent, IKView *view)
    : KxView(parent, view, nullptr, nullptr, QStringLiteral("SlideShow"))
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

/// Pens, erasers and lights follow the finger: only the arrow leaves it free to turn slides.
bool KxVynSlideView::hasArrow() const
{
    ZVALUE isArrow = 1;
    if (IActionTarget *target = actionTarget())
        target->Get(nullptr, stateCode(StateChecked, ShowCommand::Arrowhead), nullptr, &isArrow);
    return isArrow;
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
    if (gesture->type != KxGesture::TapAndHold && !hasArrow())
        return KxView::onViewTouchGesture(gesture);
    const double swipe = KQIVStyle::dpiScaled(90);
    if (gesture->state == KxGesture::Started) {
        m_swiped = false;
        m_swipe = {};
    }
    switch (gesture->type) {
    case KxGesture::TapAndHold:
        m_isTouched = false;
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

// ---- A single finger comes as a mouse ----

void KxVynSlideView::mousePressEvent(QMouseEvent *event)
{
    m_isTouched = event->source() != Qt::MouseEventNotSynthesized && event->button() == Qt::LeftButton;
    m_touch = event->pos();
    KxView::mousePressEvent(event);
}

void KxVynSlideView::mouseReleaseEvent(QMouseEvent *event)
{
    const QPoint way = event->pos() - m_touch;
    const bool isSwipe =
        std::exchange(m_isTouched, false) && qMax(qAbs(way.x()), qAbs(way.y())) > KQIVStyle::dpiScaled(50) && hasArrow();
    // What goes that far is no click.
    if (isSwipe)
        ignoreNextRelease(true);
    const QPointer<KxVynSlideView> alive(this);
    KxView::mouseReleaseEvent(event);
    if (!isSwipe || !alive)
        return;
    ignoreNextRelease(false);
    turn(m_touch, way);
}
