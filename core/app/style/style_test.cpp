#include "core/app/style/style.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QProgressBar>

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
    QElapsedTimer time;
    for (time.start(); bar.count < 4 && time.elapsed() < 5000;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    EXPECT_GE(bar.count, 4);
    bar.setStyle(nullptr);
}
