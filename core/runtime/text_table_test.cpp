/*
 * Checks the lookup with a small table written on the spot, then the tables among the program's
 * resources, whose placeholders must match between source and translation.
 */
#include "core/runtime/dirs.h"
#include "core/runtime/text_table.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QTemporaryDir>

TEST(TextTable, oneLineServesAllFormsOfAText)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("texts.txt"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("Save as\tSpeichern unter\nTwo\\nlines\tZwei\\nZeilen\nFind && replace\tSuchen && ersetzen\npt\t磅\nAdd\t添加\nName\t名称\n"
               "Lines\tLinien\nLines\tZeilen\tSpacing\n");
    // Closing writes out what is still buffered, before the table opens the same file.
    file.close();
    const TextTable table(file.fileName());
    // "Save" expects nothing, since part of an entry is no match; QString compares an empty text
    // equal to the null one returned.
    for (const auto &[text, expected] : std::map<const char *, const char *> { { "Save as", "Speichern unter" }, { "Save &As...", "Speichern unter(&A)..." },
             { "&Save as:", "Speichern unter(&S):" }, { "Two\nlines", "Zwei\nZeilen" }, { "Find && replace", "Suchen && ersetzen" }, { "Save", "" },
             { " pt", " 磅" }, { "&Add >>", "添加(&A) >>" }, { "&Name:", "名称(&N)：" } })
        EXPECT_EQ(QString(expected), table.translate("", text, "", -1)) << text;
    for (const auto &[text, plain] : std::map<const char *, const char *> { { "&Save as", "Save as" }, { "保存(&S)...", "保存..." }, { "A && B", "A & B" } })
        EXPECT_EQ(QString(plain), withoutAccessKey(text)) << text;
    // "Drawing" has no line of its own and falls back to the one without a class; "Spacing" finds
    // its own first.
    EXPECT_EQ(table.translate("Drawing", "&Lines", "", -1), QStringLiteral("Linien(&L)"));
    EXPECT_EQ(table.translate("Spacing", "&Lines", "", -1), QStringLiteral("Zeilen(&L)"));
    EXPECT_TRUE(TextTable(folder.filePath("none.txt")).isEmpty());
}

/// A place that a translation forgets shows as "%1", or loses a name.
TEST(TextTable, translationsFillTheSamePlaces)
{
    const QRegularExpression place(QStringLiteral("%[0-9ds]"));
    const auto placesOf = [&](const QString &text) {
        QStringList found;
        for (auto each = place.globalMatch(text); each.hasNext();)
            found << each.next().captured();
        // Sorted, because a translation may put the places in another order: "%2 %1" matches "%1
        // %2", but a lost or doubled one doesn't.
        found.sort();
        return found;
    };
    int count = 0;
    for (const QFileInfo &language : QDir(zrt::dirs::resources() + "/mui").entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QFile file(language.filePath() + "/texts.txt");
        if (!file.open(QFile::ReadOnly))
            continue;
        for (const QString &line : QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts)) {
            EXPECT_EQ(placesOf(line.section('\t', 0, 0)), placesOf(line.section('\t', 1))) << line.toStdString();
            // translate takes the dots from the source and appends them, so dots in the table
            // would show twice.
            EXPECT_FALSE(line.endsWith("...")) << "added by itself: " << line.toStdString();
            ++count;
        }
    }
    // Without any line read the loops would check nothing and the test would pass.
    EXPECT_GT(count, 0);
}
