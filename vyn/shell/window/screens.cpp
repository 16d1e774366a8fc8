/*
 * Moves a window to a display in its plain state first, shrinks it to the free area and centres it
 * there, then applies the wanted state.
 */
#include "vyn/shell/window/screens.h"

#include <QScreen>
#include <QWidget>
#include <QWindow>

void showOnScreen(QWidget *window, QScreen *screen, Qt::WindowStates states)
{
    window->setWindowState(Qt::WindowNoState);
    window->winId(); // its handle knows displays
    window->windowHandle()->setScreen(screen);
    const QRect room = screen->availableGeometry();
    QRect place(QPoint(), window->size().boundedTo(room.size()));
    place.moveCenter(room.center());
    window->setGeometry(place);
    window->setWindowState(states);
    window->show();
}
