#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"

#include <gtest/gtest.h>

#include <QApplication>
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
    window.setGeometry(0, 0, 300, 100);
    own.setGeometry(0, 0, 100, 100);
    other.setGeometry(100, 0, 100, 100);
    window.show();
    int clicks = 0, time = 0;
    for (QPushButton *button : { &own, &other })
        QObject::connect(button, &QPushButton::clicked, [&clicks] { ++clicks; });
    const QPoint place(0, 300);
    const std::function<void()> open[] = {
        [&] {
            auto *card = new KPopupWidget(&own);
            card->setAttribute(Qt::WA_DeleteOnClose);
            card->setGeometry(QRect(place, QSize(50, 50)));
            card->show();
        },
        [&] {
            auto *menu = new QMenu(&window), *inner = menu->addMenu("more");
            inner->addAction("entry");
            showMenu(menu, place, KPopupWidget::getWidgetGlobalRect(&own));
            menu->setActiveAction(inner->menuAction());
            inner->popup(place + QPoint(100, 0));
        },
    };
    for (const auto &openOne : open) {
        for (QPushButton *button : { &own, &other }) {
            openOne();
            ASSERT_TRUE(QApplication::activePopupWidget());
            clicks = 0;
            time += 1000;
            const QPoint at = button->geometry().center();
            qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, QEvent::MouseButtonPress, {}, time);
            qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at), {}, Qt::LeftButton, QEvent::MouseButtonRelease, {}, time + 1);
            for (int i = 0; i < 3; ++i)
                QCoreApplication::processEvents();
            EXPECT_FALSE(QApplication::activePopupWidget());
            EXPECT_EQ(button == &other, clicks) << (button == &own ? "what opened it" : "another");
            EXPECT_FALSE(button->isDown());
        }
    }
}
