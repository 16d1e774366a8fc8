#pragma once
#include <QApplication>
#include <QMouseEvent>

/// Whether somebody pulls what was pressed there. since: when, by the display's clock. Hands and fingers tremble in short clicks;
/// who holds the button and pulls slowly means a little way, such as that of a table's line.
inline bool isPull(const QPoint &press, ulong since, const QMouseEvent &now)
{
    constexpr int Least = 3;
    const bool isSlow = now.source() == Qt::MouseEventNotSynthesized && now.timestamp() - since >= ulong(QApplication::startDragTime());
    return (now.pos() - press).manhattanLength() >= (isSlow ? Least : QApplication::startDragDistance());
}
