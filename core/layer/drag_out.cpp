#include "core/layer/drag_out.h"

#include "core/runtime/telling.h"

#include <QCoreApplication>
#include <QDrag>
#include <QMouseEvent>
#include <QTimer>

ClicksDuringDrop::ClicksDuringDrop()
{
    // The latest filter is asked first, and the drag installs its own when it begins.
    QTimer::singleShot(0, this, [this] { QCoreApplication::instance()->installEventFilter(this); });
}

bool ClicksDuringDrop::eventFilter(QObject *, QEvent *event)
{
    constexpr int Patience = 3000;
    const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (!isPress && event->type() != QEvent::MouseButtonRelease)
        return false;
    const Qt::MouseButton button = static_cast<QMouseEvent *>(event)->button();
    if (!isPress)
        return m_pressed & button;
    if (m_sinceFirst.isValid() && m_sinceFirst.hasExpired(Patience)) {
        m_pressed = {};
        QDrag::cancel();
        return false;
    }
    if (!m_sinceFirst.isValid())
        m_sinceFirst.start();
    m_pressed |= button;
    return true;
}

Qt::DropAction dragOut(QDrag *drag)
{
    const Telling others; // who closes the window meanwhile waits for the drop
    const ClicksDuringDrop ignored;
    return drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::MoveAction);
}
