#pragma once
#include <QRect>

class QMenu;
class QMouseEvent;

/// Opens a menu and returns at once; it goes when it is shut. Connect what its entries do to whoever does it. Code that waited
/// for the choice would go on in a window that a script or timer has closed meanwhile.
/// The click beside it that shuts it also does what it is for there, except on the button that opened it: its place on the screen.
void showMenu(QMenu *menu, const QPoint &at, const QRect &button = {});

/// For whatever has just closed by a press beside it: what lies there gets the press.
void repeatPress(const QMouseEvent &press);

/// Whatever is open over the windows: menus, lists and cards.
void closePopups();
