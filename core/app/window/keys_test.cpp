/*
 * Tries the keyboard side of widgets with real ones on the screen: giveKeys has to scroll its
 * taker into sight for those who work by keys and to leave the view alone for mouse users, and a
 * link has to open by Return once it has the keys.
 */
#include "core/app/window/keys.h"

#include "core/app/widgets/buttons.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QVBoxLayout>
#include <qtestsupport_widgets.h>

#include <gtest/gtest.h>

// Whoever uses the mouse sees nothing jump away below it.
TEST(Keys, areInSightForThoseWhoWorkByThem)
{
    QScrollArea area;
    // With NoFocus the area can't take the keys itself, so giveKeys searches inside it and finds
    // the button.
    area.setFocusPolicy(Qt::NoFocus);
    auto *inside = new QWidget;
    inside->setFixedSize(100, 2000);
    const QPushButton first(QStringLiteral("First"), inside);
    area.setWidget(inside);
    area.resize(200, 200);
    area.show();
    for (const bool byKeys : { false, true }) {
        noteWorkingByKeys(byKeys);
        // The button lies at the top of 2000 pixels seen through about 200, so each round starts
        // with it out of sight.
        area.verticalScrollBar()->setValue(1500);
        EXPECT_TRUE(giveKeys(&area));
        EXPECT_EQ(byKeys, !first.visibleRegion().isEmpty());
    }
    // The flag outlives the test, as it belongs to the whole process.
    noteWorkingByKeys(false);
}

TEST(Keys, enterOpensALinkAsSoonAsItHasThem)
{
    QWidget window;
    auto *link = new KxLinkLabel;
    auto *next = new QPushButton;
    auto *column = new QVBoxLayout(&window);
    column->addWidget(link);
    column->addWidget(next);
    link->initText(QStringLiteral("Selection Pane"));
    int opened = 0;
    QObject::connect(link, &KxLinkLabel::clicked, [&opened] { ++opened; });
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (const Qt::FocusReason way : { Qt::ShortcutFocusReason, Qt::BacktabFocusReason }) {
        next->setFocus();
        link->setFocus(way);
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {}), tab(QEvent::KeyPress, Qt::Key_Tab, {});
        QCoreApplication::sendEvent(link, &enter);
        QCoreApplication::sendEvent(link, &tab);
        EXPECT_TRUE(next->hasFocus());
    }
    // One opening for each of the two ways in; Tab must not add to them.
    EXPECT_EQ(2, opened);
}
