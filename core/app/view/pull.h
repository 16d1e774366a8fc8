#pragma once
#include <QApplication>
#include <QMouseEvent>

/// Hands and fingers tremble, also in long clicks. How far, people can say in the settings of their desktop.
inline bool isDrag(const QPoint &press, const QMouseEvent &now)
{
    return (now.pos() - press).manhattanLength() >= QApplication::startDragDistance();
}

/// The same for what clicks do nothing to, such as a line of a table: who holds it for a while and pulls slowly means a little way.
/// since: when it was pressed, by the display's clock.
inline bool isPull(const QPoint &press, ulong since, const QMouseEvent &now)
{
    constexpr int Least = 3;
    const bool isSlow = now.source() == Qt::MouseEventNotSynthesized && now.timestamp() - since >= ulong(QApplication::startDragTime());
    return isDrag(press, now) || (isSlow && (now.pos() - press).manhattanLength() >= Least);
}
