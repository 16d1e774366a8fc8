#pragma once
#include <QRect>

#include <functional>

class QKeyEvent;
class QMenu;
class QMouseEvent;
class QWidget;

/// Opens a menu and returns at once; it goes when it is shut. Connect what its entries do to whoever does it. Code that waited
/// for the choice would go on in a window that a script or timer has closed meanwhile.
/// The click beside it that shuts it also does what it is for there, except on the button that opened it: its place on the screen.
void showMenu(QMenu *menu, const QPoint &at, const QRect &button = {});

/// The same for any pop-up.
void passPressesOn(QWidget *popup, const QRect &button = {});
/// For the application: before the pop-up hears of a press, it asks what to do afterwards.
std::function<void()> afterPressIn(QWidget *popup, const QMouseEvent &press);
/// For the application, too: the pop-up had no use for that key. The toolkit looks for no commands below it, so it closes and they run.
void passShortcut(const QKeyEvent &key);

/// Whatever is open over the windows: menus, lists and cards.
void closePopups();
