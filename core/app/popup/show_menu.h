#pragma once
class QMenu;
class QPoint;

/// Opens a menu and returns at once; it goes when it is shut. Connect what its entries do to whoever does it. Code that waited
/// for the choice would go on in a window that a script or timer has closed meanwhile.
void showMenu(QMenu *menu, const QPoint &at);

/// Whatever is open over the windows: menus, lists and cards.
void closePopups();
