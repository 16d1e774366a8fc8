/*
 * Checks of the widget style that need no look at pixels: one counts repaints of a progress bar,
 * the other catches the text that reaches the base style.
 */
#include "core/app/style/style.h"

#include <QCommonStyle>
#include <QProgressBar>
#include <QRegularExpression>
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
    // A widget does not own the style set on it, and `style` is destroyed before `bar`, so the
    // test detaches it again at its end.
    bar.setStyle(&style);
    bar.setRange(0, 0);
    bar.show();
    EXPECT_TRUE(QTest::qWaitFor([&] { return bar.count >= 4; }));
    bar.setStyle(nullptr);
}

/// “Report.pptx” with a Hebrew name took the words behind it along, and its ending with them.
TEST(Style, sentencesRunAsTheirOwnWordsDo)
{
    struct Painted : QCommonStyle {
        void drawItemText(QPainter *, const QRect &, int, const QPalette &, bool, const QString &text, QPalette::ColorRole) const override { last = text; }
        mutable QString last;
    };
    auto *painted = new Painted;
    KQIVStyle style;
    // The proxy takes ownership of its base style, so `painted` is not deleted here.
    style.setBaseStyle(painted);
    const QString english = QStringLiteral("\u201CReport.pptx\u201D is ready"), hebrew = QStringLiteral("\u201C\u05D3\u05D5\u05D7 2026.pptx\u201D is ready\n- \u05D3\u05D5\u05D7 2026");
    for (const QString &text : { english, hebrew }) {
        style.drawItemText(nullptr, {}, 0, {}, true, text);
        // Each line counts as a paragraph with its own direction: “- דוח 2026” would run right to
        // left by its first strong letter.
        for (const QString &line : painted->last.split(QLatin1Char('\n')))
            EXPECT_FALSE(line.isRightToLeft()) << line.toStdString();
        // Only isolates and left-to-right marks may be added.
        EXPECT_EQ(text, QString(painted->last).remove(QRegularExpression(QStringLiteral("[\u2068\u2069\u200E]"))));
    }
}
