#include "core/app/popup/show_menu.h"

#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>
#include <QWindow>

#include <private/qguiapplication_p.h>

namespace {

/// Hears the presses for a menu and its sub-menus.
class PressBeside final : public QObject {
public:
    PressBeside(QMenu *menu, const QRect &button)
        : QObject(menu)
        , m_menu(menu)
        , m_button(button)
    {
        qApp->installEventFilter(this);
    }

private:
    bool eventFilter(QObject *target, QEvent *event) override
    {
        const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
        if (!isPress || target != QApplication::activePopupWidget())
            return false;
        const auto &press = *static_cast<QMouseEvent *>(event);
        const QPointer<QMenu> menu(m_menu);
        const QRect button = m_button;
        target->event(event); // closes them if it is beside them all
        if (!(menu && menu->isVisible()) && !button.contains(press.globalPos()))
            repeatPress(press);
        return true;
    }

    QMenu *const m_menu;
    const QRect m_button;
};

}

void showMenu(QMenu *menu, const QPoint &at, const QRect &button)
{
    // The chosen entry still runs after the menu has been shut.
    QObject::connect(menu, &QMenu::aboutToHide, menu, &QObject::deleteLater);
    new PressBeside(menu, button);
    menu->popup(at);
}

void repeatPress(const QMouseEvent &press)
{
    const QPoint place = press.globalPos();
    const QPointer<QWidget> below(QApplication::widgetAt(place));
    QWindow *window = below ? below->window()->windowHandle() : nullptr;
    if (!window || QGuiApplicationPrivate::instance()->isWindowBlocked(window))
        return;
    const auto repeat = [window = QPointer<QWindow>(window), place, button = press.button(), modifiers = press.modifiers()] {
        // The release of a short click came before, and went to nobody.
        const bool isOver = !(QGuiApplication::mouseButtons() & button);
        const auto send = [&](QEvent::Type type, Qt::MouseButtons held) {
            const QPoint there = window->mapFromGlobal(place);
            QMouseEvent repeated(type, there, there, place, button, held, modifiers);
            // Only clicks of the display bring the keys along. At once, or what waits there would overtake it.
            QCoreApplicationPrivate::setEventSpontaneous(&repeated, true);
            qApp->notify(window, &repeated);
        };
        send(QEvent::MouseButtonPress, button);
        if (isOver && window)
            send(QEvent::MouseButtonRelease, Qt::NoButton);
    };
    // What is typed next may wait already.
    if (below->isActiveWindow())
        return repeat();
    // The desktop hasn't seen the click: it would bring the window, which hears in between that it is the active one now.
    below->window()->activateWindow();
    const auto repeatThere = [below, place, repeat] {
        if (below && below == QApplication::widgetAt(place)) // nobody presses what has just come up
            repeat();
    };
    QTimer::singleShot(0, window, [window, repeatThere] { QTimer::singleShot(0, window, repeatThere); });
}

void closePopups()
{
    while (QWidget *popup = QApplication::activePopupWidget()) {
        popup->close();
        if (popup == QApplication::activePopupWidget())
            break;
    }
}
