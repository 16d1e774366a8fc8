/*
 * Checks how the time fields of the media dialogs and the ribbon read, limit and show times.
 * KMSecondEdit refuses what lies outside its range and keeps the old value, while the two ribbon
 * fields go to the nearest limit. Widgets are driven through their text and events, as a user
 * would do it.
 */
#include "vyn/ui/dialogs/media/second_edit.h"
#include "vyn/ui/dialogs/media/trim_slider.h"
#include "vyn/ui/ribbon/duration_edit.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <gtest/gtest.h>

TEST(KMSecondEdit, takesTimesAsPeopleTypeThem)
{
    const struct {
        const char *typed;
        int value;
        // "1:75" is 60 + 75 seconds, "12.999" rounds up to a full 13 seconds, and of four parts
        // the first is ignored.
        const char *shown;
    } cases[] = { { "1:75", 135000, "02:15" }, { "5", 5000, "00:05" }, { "12.345", 12350, "00:12.35" }, { "12.999", 13000, "00:13" }, { "1:2:3:4", 7384000, "2:03:04" },
        { "1:02:03.5", 3723500, "1:02:03.5" }, { "0", 0, "00:00" }, { "90", 90000, "01:30" }, { "4,5", 4500, "00:04.5" } };
    for (const auto &c : cases) {
        EXPECT_EQ(KMSecondEdit::textToMilliseconds(QLatin1String(c.typed)), c.value) << c.typed;
        EXPECT_EQ(KMSecondEdit::textOf(c.value), QLatin1String(c.shown)) << c.typed;
    }
    EXPECT_EQ(KMSecondEdit::textToMilliseconds(QStringLiteral("1.2.3")), -1);

    KMSecondEdit edit(nullptr);
    edit.setRange(0, 60000);
    int told = 0;
    QObject::connect(&edit, &KMSecondEdit::updateValue, [&] { ++told; });
    edit.stepBy(1);
    EXPECT_EQ(edit.value(), 358);
    EXPECT_EQ(told, 1);
    edit.lineEdit()->setText(QStringLiteral("2:00"));
    // Sent by hand, as the field is never shown and has no real focus to lose.
    QFocusEvent leaves(QEvent::FocusOut);
    QCoreApplication::sendEvent(&edit, &leaves);
    EXPECT_EQ(edit.value(), 358) << "nothing lasts that long";
    // The value is still 358; its text is cut to hundredths.
    EXPECT_EQ(edit.lineEdit()->text(), QStringLiteral("00:00.35"));
    EXPECT_EQ(told, 1);
}

TEST(TrimMedia, timesAreToTheHundredth)
{
    // Unlike textOf(), the trim format keeps both decimals and writes the hour with two digits.
    const std::pair<int, const char *> cases[] = { { 2000, "00:02.00" }, { 65430, "01:05.43" }, { 3725000, "01:02:05.00" } };
    for (const auto &[time, text] : cases)
        EXPECT_EQ(formatTrimTime(time), QLatin1String(text));
}

TEST(KSecondsEdit, leavesTheNearestTimeInItsRange)
{
    KSecondsEdit edit;
    edit.setRange(0, 3600);
    const struct {
        const char *typed, *left;
    } cases[] = { { "1:30", "01:30" }, { "5", "00:05" }, { "90", "01:30" }, { "7.5 sec", "00:07.5" }, { "7,5", "00:07.5" }, { "99:00", "1:00:00" }, { "soon", "1:00:00" } };
    for (const auto &c : cases) {
        edit.lineEdit()->setText(QLatin1String(c.typed));
        // setText() clears the mark of a user's edit, so it is set again before commitText().
        edit.lineEdit()->setModified(true);
        edit.commitText();
        EXPECT_EQ(edit.lineEdit()->text(), QLatin1String(c.left)) << c.typed;
    }
    edit.clear();
    // Changing the suffix must not write a number into a field that was emptied on purpose.
    edit.setSuffix(QStringLiteral(" "));
    edit.setSuffix({});
    EXPECT_EQ(edit.lineEdit()->text(), QString()) << "several slides with different times";
}

TEST(KDurationEdit, leavesTheNearestTimeInItsRange)
{
    KDurationEdit edit;
    edit.setDecimals(2);
    edit.setRange(0.01, 59);
    const struct {
        const char *typed, *left;
    } cases[] = { { "5", "05.00" }, { "0", "00.01" }, { "65", "59.00" }, { "soon", "59.00" }, { ".5", "00.50" } };
    for (const auto &c : cases) {
        edit.lineEdit()->setText(QLatin1String(c.typed));
        edit.lineEdit()->setModified(true);
        edit.commitText();
        EXPECT_EQ(edit.lineEdit()->text(), QLatin1String(c.left)) << c.typed;
    }
}
