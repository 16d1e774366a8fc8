#include "core/app/popup/popup.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>
#include <QPushButton>

// Press and release come together from a remote control, a touch pad or a script.
TEST(PopupWidget, aShortClickElsewhereReachesTheButtonBelowWhole)
{
    QPushButton button;
    button.resize(200, 100);
    button.show();
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&clicks] { ++clicks; });
    KPopupWidget popup(&button);
    popup.repeatClicks();
    popup.setGeometry(button.x(), button.y() + 300, 50, 50);
    popup.show();
    const QPoint place = button.mapToGlobal(button.rect().center());
    QMouseEvent press(QEvent::MouseButtonPress, popup.mapFromGlobal(place), place, Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(&popup, &press);
    for (int i = 0; i < 2; ++i) // the popup goes, the click comes
        QCoreApplication::processEvents();
    EXPECT_FALSE(popup.isVisible());
    EXPECT_EQ(1, clicks);
    EXPECT_FALSE(button.isDown());
}
