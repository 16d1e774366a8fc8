#include "core/app/popup/show_menu.h"

#include <QApplication>
#include <QMenu>

void showMenu(QMenu *menu, const QPoint &at)
{
    // The chosen entry still runs after the menu has been shut.
    QObject::connect(menu, &QMenu::aboutToHide, menu, &QObject::deleteLater);
    menu->popup(at);
}

void closePopups()
{
    while (QWidget *popup = QApplication::activePopupWidget()) {
        popup->close();
        if (popup == QApplication::activePopupWidget())
            break;
    }
}
