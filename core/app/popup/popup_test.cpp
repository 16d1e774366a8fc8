/*
 * Checks that pop-ups close completely, and that the click which closes them still does its work
 * elsewhere. The first test feeds mouse events in where the platform would, so Qt's own choice of
 * the receiving window is tested too; the others send one event straight to a widget. They need a
 * running QApplication and really show their windows.
 */
#include "core/app/command/command.h"
#include "core/app/command/list_commands.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/menu.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>
#include <QWindow>

// Of the display's side, as tests of the toolkit send them.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *window, const QPointF &local, const QPointF &global, Qt::MouseButtons state,
    Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int timestamp);

// Press and release come together from a remote control, a touch pad or a script.
TEST(PopupWidget, aShortClickElsewhereReachesTheButtonBelowWhole)
{
    QWidget window;
    QPushButton own(&window), other(&window);
    QComboBox box(&window);
    window.setGeometry(0, 0, 300, 500);
    own.setGeometry(0, 0, 100, 100);
    other.setGeometry(100, 0, 100, 100);
    box.setGeometry(200, 0, 100, 100);
    box.addItem("entry");
    window.show();
    int clicks = 0, time = 0;
    // One counter serves both buttons, so a click on the opener that gets through is noticed as
    // well.
    for (QPushButton *button : { &own, &other })
        QObject::connect(button, &QPushButton::clicked, [&clicks] { ++clicks; });
    const QPoint place(0, 300);
    const struct {
        const char *name;
        const QWidget *opener;
        std::function<void()> open;
    } popups[] = {
        { "card", &own,
            [&] {
                auto *card = new KPopupWidget(&own);
                // Each pass opens a new card, so a closed one has to go by itself.
                card->setAttribute(Qt::WA_DeleteOnClose);
                card->setGeometry(QRect(place, QSize(50, 50)));
                card->show();
            } },
        { "menu", &own,
            [&] {
                // Two pop-ups are open at once here, the menu and its submenu, and one click must
                // close both.
                auto *menu = new QMenu(&window), *inner = menu->addMenu("more");
                inner->addAction("entry");
                showMenu(menu, place, KPopupWidget::getWidgetGlobalRect(&own));
                menu->setActiveAction(inner->menuAction());
                inner->popup(place + QPoint(100, 0));
            } },
        { "list", &box, [&] { box.showPopup(); } },
    };
    for (const auto &popup : popups) {
        for (const QWidget *pressed : { popup.opener, static_cast<const QWidget *>(&other) }) {
            SCOPED_TRACE(popup.name);
            popup.open();
            // With nothing open, the click would go straight to the button and prove nothing about
            // closing.
            ASSERT_TRUE(QApplication::activePopupWidget());
            clicks = 0;
            // A second between the presses keeps Qt from taking two of them for a double click.
            // The release follows its press by one millisecond.
            time += 1000;
            // The widgets are direct children, so their geometry is in window coordinates: 49, 49
            // for the first button and 149, 49 for the second.
            const QPoint at = pressed->geometry().center();
            qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress, {}, time);
            qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at), {}, Qt::LeftButton, QEvent::MouseButtonRelease, {}, time + 1);
            // Events that were queued may queue others in turn, so one round might not be enough.
            for (int i = 0; i < 3; ++i)
                QCoreApplication::processEvents();
            EXPECT_FALSE(QApplication::activePopupWidget());
            // The comparison gives the expected count: 1 for the other button, 0 for what opened
            // the pop-up.
            EXPECT_EQ(pressed == &other, clicks) << (pressed == &other ? "another" : "what opened it");
            // A button that got the press but not the release would still be down.
            EXPECT_FALSE(other.isDown() || own.isDown());
        }
    }
}

// Colours stayed open, without the entries below them.
TEST(PopupWidget, aClickBesideASubMenuClosesAllOfIt)
{
    // Two levels of lists, so that the only row of the menu has a submenu.
    KListCommand rows(nullptr, nullptr), inner(nullptr, &rows);
    KTriggerCommand entry(nullptr, &inner);
    inner.addSubCommand(&entry);
    rows.addSubCommand(&inner);
    KPopupWidget popup;
    auto *menu = new KMenuWidget(&rows, &popup, true);
    popup.setContentWidget(menu);
    popup.show();
    QAction *row = menu->actions().first();
    menu->setActiveAction(row);
    ASSERT_TRUE(row->menu()->isVisible());
    // Outside the submenu, yet sent to it, as Qt gives presses elsewhere to the open pop-up.
    const QPoint beside(-300, -300);
    QMouseEvent press(QEvent::MouseButtonPress, beside, row->menu()->mapToGlobal(beside), Qt::LeftButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(row->menu(), &press);
    EXPECT_FALSE(row->menu()->isVisible());
    EXPECT_FALSE(popup.isVisible());
}

// The list of a chart's series went, and its frame went on covering the chart.
TEST(PopupWidget, escapeClosesItTogetherWithTheMenuInside)
{
    KPopupWidget popup;
    auto *menu = new KMenuWidget(nullptr, &popup, true);
    popup.setContentWidget(menu);
    popup.show();
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
    // Sent to the menu and not to the frame: the menu handles the key first, and the frame has to
    // go with it.
    QCoreApplication::sendEvent(menu, &escape);
    EXPECT_FALSE(popup.isVisible());
}
