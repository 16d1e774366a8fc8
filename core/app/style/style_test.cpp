#include "core/app/style/style.h"

#include <QProgressBar>
#include <qtestsupport_core.h>

#include <gtest/gtest.h>

/// Nothing else repaints it while people wait for a folder.
TEST(Style, barsOfUnknownLengthMoveByThemselves)
{
    struct Bar : QProgressBar {
        void paintEvent(QPaintEvent *event) override
        {
            ++count;
            QProgressBar::paintEvent(event);
        }
        int count = 0;
    } bar;
    KQIVStyle style;
    bar.setStyle(&style);
    bar.setRange(0, 0);
    bar.show();
    EXPECT_TRUE(QTest::qWaitFor([&] { return bar.count >= 4; }));
    bar.setStyle(nullptr);
}
