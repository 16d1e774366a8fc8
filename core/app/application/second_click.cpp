/*
 * Swallows the second press of a double click, with its release, when it lands on something that
 * the first has opened. A press that passes empties the list of opened widgets and notes its time,
 * place and button; widgets shown soon afterwards join the list. The next press is compared with
 * these notes, and its receiver and the parents up to its window are looked up in the list.
 */
#include "core/app/application/second_click.h"

#include <QApplication>
#include <QMouseEvent>

#include <algorithm>

bool SecondClick::isNew(const QWidget *widget) const
{
    for (; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        if (std::find(m_opened.begin(), m_opened.end(), widget) != m_opened.end())
            return !widget->property(IsWanted).toBool();
    }
    return false;
}

bool SecondClick::takes(QWidget *receiver, const QEvent *event)
{
    constexpr int Slow = 5000; // who takes longer to open doesn't wait for a second click
    if (event->type() == QEvent::Show) {
        if (m_sincePress.isValid() && m_sincePress.elapsed() < Slow)
            m_opened.emplace_back(receiver);
        return false;
    }
    if (event->type() == QEvent::MouseButtonRelease && m_isTaking) {
        m_isTaking = false;
        return true;
    }
    if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::MouseButtonDblClick)
        return false;
    const auto *mouse = static_cast<const QMouseEvent *>(event);
    const auto interval = ulong(QApplication::doubleClickInterval() * 3 / 2); // not all are quick
    // Times are unsigned, so an earlier one must be ruled out before subtracting. With a system
    // interval of 400 ms, a second press counts up to 599 ms after the first.
    const bool isSecond = mouse->button() == m_button && mouse->timestamp() > m_time && mouse->timestamp() - m_time < interval
        && (mouse->globalPos() - m_at).manhattanLength() < QApplication::startDragDistance();
    m_isTaking = isSecond && (m_isTaking || isNew(receiver));
    if (m_isTaking)
        return true;
    m_opened.clear();
    m_sincePress.start();
    m_at = mouse->globalPos();
    m_time = mouse->timestamp();
    m_button = mouse->button();
    return false;
}
