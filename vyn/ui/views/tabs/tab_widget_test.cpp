/*
 * Shows real tab widgets and checks them from outside: how wide the tabs are in a wide and a
 * narrow column, and that the generations differ in their pictures.
 */
#include "vyn/ui/views/tabs/tab_widget.h"

#include "core/app/style/style.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QImage>

namespace {

void fill(KxVynTabWidget &tabs)
{
    QPixmap icon(16, 16);
    icon.fill(Qt::red);
    // addTab makes the tab widget the parent of the page, so the page is freed with it.
    tabs.addTab(new QWidget, icon, QStringLiteral("Outline"));
    tabs.addTab(new QWidget, icon, QStringLiteral("Slides"));
}

void resize(KxVynTabWidget &tabs, int width)
{
    tabs.resize(width, 200);
    tabs.show();
    // The second round lets events run that were posted during the first, before anything is
    // measured.
    QCoreApplication::processEvents();
    QCoreApplication::processEvents();
}

}

TEST(TabWidget, TabsShareTheWidthOrShrinkToTheirIcons)
{
    KxVynTabWidget shared(nullptr);
    shared.applyTabStyle(0);
    fill(shared);
    resize(shared, 400);
    EXPECT_NEAR(shared.tabBar()->tabRect(1).right(), shared.tabBar()->width(), 2);

    KxVynTabWidget column(nullptr, new KxRnVynTabBar(nullptr, true));
    fill(column);
    resize(column, 300);
    EXPECT_FALSE(column.bar()->isCrowded());
    const int labels = column.tabBar()->tabRect(0).width();
    EXPECT_EQ(labels, column.fontMetrics().horizontalAdvance(QStringLiteral("Outline")) + px(12));
    EXPECT_NEAR(column.tabBar()->geometry().center().x(), 150, 2);
    // Too narrow for both labels, so the tabs measure by their icons. Going back to 300 afterwards
    // shows that the bar leaves this state again.
    resize(column, 70);
    EXPECT_TRUE(column.bar()->isCrowded());
    EXPECT_EQ(column.tabBar()->tabRect(0).width(), column.tabBar()->iconSize().width() + px(16));
    resize(column, 300);
    EXPECT_EQ(column.tabBar()->tabRect(0).width(), labels);
}

TEST(TabWidget, EveryGenerationHasItsLook)
{
    KxVynTabWidget tabs(nullptr, new KxRnVynTabBar(nullptr, true));
    fill(tabs);
    QVector<QImage> looks;
    for (const int generation : { 0, 2013, 2016, 2018 }) {
        tabs.applyTabStyle(generation);
        resize(tabs, 300);
        const QImage look = tabs.grab().toImage();
        // Compares pixels with all earlier pictures, so two generations that look alike fail.
        EXPECT_FALSE(looks.contains(look)) << generation;
        looks.append(look);
    }
}
