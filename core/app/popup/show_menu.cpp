#include "core/app/popup/show_menu.h"

#include "core/app/application/application.h"
#include "core/app/view/view.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/app/window/shortcuts.h"
#include "core/layer/application.h"
#include "core/layer/share_info.h"

#include <QApplication>
#include <QComboBox>
#include <QMenu>
#include <QMouseEvent>
#include <QPointer>
#include <QShortcut>
#include <QTimer>
#include <QWindow>

#include <private/qguiapplication_p.h>

/// It would leave a shape, or another look, where people only shut a menu.
static bool wouldDraw(const QWidget *below, Qt::MouseButton button)
{
    IKApplication *core = KxApplication::coreApplication();
    const GlobalFilterMgr *tools = core ? core->getGlobalFilterMgr() : nullptr;
    return tools && button == Qt::LeftButton && qobject_cast<const KxView *>(below) && tools->hasTool();
}

/// What lies below a pop-up that was shut by a press beside it gets the press.
static void repeatPress(const QMouseEvent &press)
{
    const QPoint place = press.globalPos();
    const QPointer<QWidget> below(QApplication::widgetAt(place));
    QWindow *window = below ? below->window()->windowHandle() : nullptr;
    if (!window || QGuiApplicationPrivate::instance()->isWindowBlocked(window) || wouldDraw(below, press.button()))
        return;
    const auto repeat = [window = QPointer<QWindow>(window), place, button = press.button(), modifiers = press.modifiers(), time = press.timestamp()] {
        // The release of a short click came before, and went to nobody.
        const bool isOver = !(QGuiApplication::mouseButtons() & button);
        const auto send = [&](QEvent::Type type, Qt::MouseButtons held) {
            const QPoint there = window->mapFromGlobal(place);
            QMouseEvent repeated(type, there, there, place, button, held, modifiers);
            repeated.setTimestamp(time);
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

static constexpr char ButtonProperty[] = "openedBy";

void passPressesOn(QWidget *popup, const QRect &button)
{
    popup->setProperty(ButtonProperty, button);
}

std::function<void()> afterPressIn(QWidget *popup, const QMouseEvent &press)
{
    QWidget *first = popup; // of a menu with its sub-menus
    while (first && !first->property(ButtonProperty).isValid())
        first = first->parentWidget();
    if (!first || popup->rect().contains(press.pos()) || first->property(ButtonProperty).toRect().contains(press.globalPos()))
        return [] { };
    return [first = QPointer<QWidget>(first), &press] {
        if (!first || !first->isVisible())
            repeatPress(press);
    };
}

void passShortcut(const QKeyEvent &key)
{
    const auto *window = qobject_cast<const KxMainWindow *>(QApplication::activeWindow());
    const QKeySequence keys(int(key.modifiers() & ~Qt::KeypadModifier) | key.key());
    QShortcut *shortcut = window && window->shortcuts() && key.modifiers() & Qt::ControlModifier ? window->shortcuts()->shortcutAt(keys.toString(QKeySequence::PortableText)) : nullptr;
    if (!shortcut || !shortcut->isEnabled())
        return;
    closePopups();
    if (const QWidget *field = QApplication::focusWidget())
        returnKeys(field);
    // The key still is on its way through the pop-up.
    QMetaObject::invokeMethod(shortcut, [shortcut] { Q_EMIT shortcut->activated(); }, Qt::QueuedConnection);
}

void showMenu(QMenu *menu, const QPoint &at, const QRect &button)
{
    // The chosen entry still runs after the menu has been shut.
    QObject::connect(menu, &QMenu::aboutToHide, menu, &QObject::deleteLater);
    passPressesOn(menu, button);
    menu->popup(at);
}

void closePopups()
{
    while (QWidget *popup = QApplication::activePopupWidget()) {
        // A box whose list only vanishes takes it for open from then on.
        if (auto *box = qobject_cast<QComboBox *>(popup->parentWidget()))
            box->hidePopup();
        else
            popup->close();
        if (popup == QApplication::activePopupWidget())
            break;
    }
}
