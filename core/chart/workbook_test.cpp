/*
 * Checks the workbook behind charts from outside: texts go in through type and set, or whole
 * packages through read, and then cells, shown texts, chart markup or the parts that write puts
 * out are compared. Many tests write and read again, so that a rule has to hold in the file as
 * well as in memory. foreignBook and bookOf build packages from raw markup for the tests below
 * them. Recalculation needs a copy of the workbook from before the edit, which calculate compares
 * with. Tests that choose a language set it back at their end, as later ones count on the default.
 */
#include "core/chart/workbook.h"

#include "core/chart/cell_formula.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_source.h"

#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/runtime/dirs.h"

#include <QBuffer>
#include <QRegularExpression>

#include <gtest/gtest.h>

using namespace chart;
using namespace xml::literals;

TEST(ChartRange, readsAndWritesReferences)
{
    // Numbers count from 0, so $AB$10:$AA$9 becomes rows 8 to 9 and columns 26 to 27. Its corners
    // are given the wrong way round and have to be put in order, which the written form shows as
    // $AA$9:$AB$10. The name of the other book in brackets is dropped. A whole column, a list of
    // constants and a row beyond MostRows give an empty range, which is written as an empty
    // formula.
    const struct {
        const char *formula, *written;
        int top, left, bottom, right;
    } cases[] = {
        { "Sheet1!$B$2:$B$5", "Sheet1!$B$2:$B$5", 1, 1, 4, 1 },
        { "='Q1''s data'!A1", "'Q1''s data'!$A$1", 0, 0, 0, 0 },
        { "[Book.xlsx]Data!$AB$10:$AA$9", "Data!$AA$9:$AB$10", 8, 26, 9, 27 },
        { "Sheet1!$B:$B", "", 0, 0, -1, -1 },
        { "{1,2}", "", 0, 0, -1, -1 },
        { "Sheet1!$A$99999999", "", 0, 0, -1, -1 },
    };
    for (const auto &c : cases) {
        const Range range = Range::parse(QString::fromUtf8(c.formula));
        EXPECT_EQ(QString::fromUtf8(c.written), range.toFormula()) << c.formula;
        // Places are compared where there is a range at all; the -1 of the other cases is a mere
        // filler. A range that came out empty by mistake doesn't slip through here, since the line
        // above then finds an empty text in place of the expected formula.
        EXPECT_TRUE(range.isEmpty() || std::make_tuple(c.top, c.left, c.bottom, c.right) == std::make_tuple(range.top, range.left, range.bottom, range.right))
            << c.formula;
    }
}

TEST(ChartWorkbook, keepsWhatIsTyped)
{
    // The cells lie far apart on purpose of the checks below: row 30 and column 27 are the last
    // used ones, so the counts have to be 31 and 28. The text with quotes, an ampersand and a
    // bracket would break the markup of the file if it were written without escapes.
    Workbook book;
    const QString sheet = QStringLiteral("Sheet1");
    book.type(sheet, 0, 1, QStringLiteral("R & D <\"1\">"));
    book.type(sheet, 1, 1, QStringLiteral("12.5%"));
    book.type(sheet, 30, 27, QStringLiteral("-3e2"));
    book.type(sheet, 1, 2, QStringLiteral("#N/A"));
    book.type(sheet, 2, 2, QStringLiteral("x"));
    // A blank typed over a word empties the cell, which has to be Empty again after two rounds
    // through the file, and not a text of one space.
    book.type(sheet, 2, 2, QStringLiteral(" "));
    Workbook again;
    ASSERT_TRUE(again.read(book.write()));
    // The argument is written before read replaces the workbook. The first write came from a new
    // workbook without a file; this one has m_file set, so it takes the other path, where sheets
    // are put into an existing package. Both have to give the same cells.
    ASSERT_TRUE(again.read(again.write())) << "also a second time, over the file that was read";
    EXPECT_EQ(QStringLiteral("R & D <\"1\">"), again.cell(0, 1).text);
    EXPECT_DOUBLE_EQ(0.125, again.cell(1, 1).number);
    EXPECT_DOUBLE_EQ(-300, again.cell(30, 27).number);
    EXPECT_EQ(Cell::Empty, again.cell(2, 2).kind);
    EXPECT_TRUE(again.cell(1, 2).isError());
    EXPECT_EQ(QStringLiteral("12.5%"), again.shownText(again.cell(1, 1)));
    // The typed text also decides how the number looks: 4305000 keeps its group signs and 1234.567
    // its three decimals. The patterns are added to a workbook that already came from a file, so
    // the new styles have to stand beside the read ones, and 12.5% must still find its own.
    again.type(sheet, 4, 0, QStringLiteral("4,305,000"));
    again.type(sheet, 4, 1, QStringLiteral("1,234.567"));
    Workbook third;
    ASSERT_TRUE(third.read(again.write()));
    EXPECT_EQ(QStringLiteral("4,305,000"), third.shownText(third.cell(4, 0)));
    EXPECT_EQ(QStringLiteral("1,234.567"), third.shownText(third.cell(4, 1)));
    EXPECT_EQ(QStringLiteral("12.5%"), third.shownText(third.cell(1, 1)));
    EXPECT_EQ(31, again.rowCount());
    EXPECT_EQ(28, again.columnCount());
}

TEST(ChartWorkbook, readsAmountsAsPeopleWriteThem)
{
    // Brackets and a minus before or behind mean the same: (5.8)% is -5.8 / 100 = -0.058, and
    // 12.50- € is -12.5. Two different signs settle which one is the decimal, so 1.234,50 € is
    // 1234.5 even where people write 1,234.50. A sign that comes twice can only part groups:
    // 12.345.678- is -12345678, but 45.3- is -45.3. The shown texts use the signs of the default
    // language, whatever was typed.
    const struct {
        const char *typed;
        double number;
        const char *shown;
    } cases[] = { { "$1,234.50", 1234.5, "$1,234.50" }, { "-$20", -20, "-$20" }, { "(1,234)", -1234, "(1,234)" }, { "($5.50)", -5.5, "($5.50)" },
        { "$(12.5)", -12.5, "($12.5)" }, { "(5.8)%", -0.058, "(5.8%)" }, { "(4) %", -0.04, "(4%)" }, { "\u20ac (3.0)", -3, "(\u20ac3.0)" },
        { "1.234,50 €", 1234.5, "1,234.50 €" }, { "€ 3", 3, "€3" }, { "-12 %", -0.12, "-12%" }, { "+7", 7, "7" },
        { "\u22125 %", -0.05, "-5%" }, { "\u2212\u00A01,234.5", -1234.5, "-1,234.5" }, { "1\u202F234\u202F567,5", 1234567.5, "1,234,567.5" },
        { "1\u2019234.50", 1234.5, "1,234.50" }, { "1'234'000", 1234000, "1,234,000" }, { "\u20135", -5, "-5" },
        { "CHF 1'250.50", 1250.5, "CHF 1,250.50" }, { "-900 USD", -900, "-900 USD" }, { "12.5 kr", 12.5, "12.5 kr" }, { "\u00A07\u00A0", 7, "7" },
        { "１，２３４．５", 1234.5, "1,234.5" }, { "￥８５０", 850, "¥850" }, { "８５％", 0.85, "85%" },
        { "%12.5", 0.125, "%12.5" }, { "-%5", -0.05, "-%5" }, { "1.500,50 TL", 1500.5, "1,500.50 TL" }, { "1 250 руб.", 1250, "1,250 руб." },
        { "1'200.\u2013", 1200, "1,200" }, { "Fr. 3'100.-", 3100, "Fr. 3,100" }, { "12,-- €", 12, "12 €" }, { "1.234,56-", -1234.56, "-1,234.56" }, { "12.50- €", -12.5, "-12.50 €" },
        { "12.345.678-", -12345678, "-12,345,678" }, { "45.3-", -45.3, "-45.3" }, { "12.345.678- €", -12345678, "-12,345,678 €" } };
    Workbook book;
    for (const auto &c : cases) {
        // A new workbook for each case, since a cell keeps its style when something else is typed
        // into it. Otherwise the pattern of the case before would have a say in how the next
        // amount looks.
        book = Workbook();
        book.type({}, 0, 0, QString::fromUtf8(c.typed));
        EXPECT_EQ(Cell::Number, book.cell(0, 0).kind) << c.typed;
        EXPECT_DOUBLE_EQ(c.number, book.cell(0, 0).number) << c.typed;
        EXPECT_EQ(QString::fromUtf8(c.shown), book.shownText(book.cell(0, 0))) << c.typed;
    }
    book = Workbook();
    for (const char *typed : { "945 \u20ac", "1,020 \u20ac" })
        book.type({}, 0, 0, QString::fromUtf8(typed));
    EXPECT_EQ(QString::fromUtf8("1,020 \u20ac"), book.shownText(book.cell(0, 0))) << "a price that has grown";
    const Range place { {}, 0, 0, 0, 0 };
    // The pattern is set anew in each pass, because a typed per cent replaces it. Other amounts
    // bow to the chosen pattern: 1,234 loses its group sign and 3.7 is shown as 4, while 12.5 %
    // would make no sense as a whole number and brings its own pattern along.
    for (const auto &[typed, shown] : { std::pair("12.5 %", "12.5%"), std::pair("1,234", "1234"), std::pair("3.7", "4") }) {
        book.setFormat(place, QStringLiteral("0"));
        book.type({}, 0, 0, QLatin1String(typed));
        EXPECT_EQ(QLatin1String(shown), book.shownText(book.cell(0, 0))) << "in a cell of whole numbers: " << typed;
    }
    book.setFormat(place, QStringLiteral("0.00 \"€\""));
    // These passes hang on each other, so their order matters. 91.0% leaves a pattern with one
    // decimal behind, which turns 45% into 45.0%; 0.25% needs two decimals and gets them. In the
    // same way the plain 7 is shown as €7 because € 5 stood there before.
    for (const auto &[typed, shown] : { std::pair("91.0%", "91.0%"), std::pair("45%", "45.0%"), std::pair("0.25%", "0.25%"), std::pair("€ 5", "€5"), std::pair("7", "€7") }) {
        // Clearing takes the value but leaves the style, so each amount meets an empty cell that
        // still has the look of the one before. That is the state in which people overwrite a cell
        // after deleting it.
        book.clear({}, 0, 0);
        book.type({}, 0, 0, QString::fromUtf8(typed));
        EXPECT_EQ(QString::fromUtf8(shown), book.shownText(book.cell(0, 0))) << "where other amounts stood: " << typed;
    }
    // Each of these looks like a number in part and has to stay a word, letter by letter. Brackets
    // must come in pairs and groups must have three digits, so (1,234 and 12 34 are none. 030 123
    // 456 and 00123 begin with a zero that a number would lose, and a double can't hold all 18
    // digits of the last one.
    for (const char *words : { "(1,234", "1,234)", "CHF", "MAY 12", "Q1 (best)", "(3) apples", "$", "12-13", "1.2.3", "12 34", "030 123 456", "7 1234", "( )", "00123", "541448820044186577" }) {
        book.type({}, 0, 0, QString::fromUtf8(words));
        EXPECT_EQ(QString::fromUtf8(words), book.cell(0, 0).text) << words;
    }
}

TEST(ChartWorkbook, timesAreAmountsBesideTheirNames)
{
    // A time is stored as a part of a day: 5:30 is 5.5 hours, so 5.5 / 24. Two figures mean hours
    // and minutes, unless the last one has decimals: 1:02.35 is one minute and 2.35 seconds, or
    // 62.35 / 3600 hours. 2:1 lacks a digit and 5:75 has too many minutes, so both stay words,
    // whose number is 0.
    const struct {
        const char *typed;
        double hours; ///< 0: words
    } cases[] = { { "5:30", 5.5 }, { "5:30 h", 5.5 }, { "36:15", 36.25 }, { "0:45:30", 0.75 + 30 / 3600.0 }, { "1:02.35", 62.35 / 3600 }, { "0:00:59.60", 59.6 / 3600 }, { "2:1", 0 }, { "5:75", 0 } };
    for (const auto &c : cases) {
        Workbook book;
        // The first column names what stands beside it, so the same text that becomes a time in
        // column 1 has to stay a text in column 0.
        book.type({}, 1, 0, QLatin1String(c.typed));
        EXPECT_EQ(Cell::Text, book.cell(1, 0).kind) << c.typed;
        book.type({}, 1, 1, QLatin1String(c.typed));
        EXPECT_EQ(QLatin1String(c.typed), book.shownText(book.cell(1, 1)));
        EXPECT_NEAR(c.hours / 24, book.cell(1, 1).number, 1e-9) << c.typed;
        EXPECT_EQ(c.hours ? QString::fromLatin1(c.typed) : QString(), book.typedDate(book.cell(1, 1))) << "to type over it";
        // A plain number typed over a time must not take over its pattern, or 7 would be shown as
        // seven whole days in hours and minutes. This differs from units and per cent signs, which
        // stay with the cell.
        book.type({}, 1, 1, QStringLiteral("7"));
        EXPECT_EQ("7", book.shownText(book.cell(1, 1))) << "over " << c.typed;
    }
}

TEST(ChartWorkbook, timesBelowAMinuteStandAmongLongerOnes)
{
    Workbook book;
    int row = 0;
    QStringList shown;
    // 59.60 is a plain number when it is typed. The 1:02.35 two rows below shows that the column
    // holds times, so the cell above has to change afterwards, from 59.60 to 0:59.60. DNS in
    // between doesn't part them. 58.9 comes later and fits in at once, with as many decimals as
    // the others, while 25 stays a number.
    for (const char *typed : { "Time", "59.60", "DNS", "1:02.35", "DNS", "58.9", "25" })
        book.type({}, row++, 1, QLatin1String(typed));
    for (int i = 1; i < row; ++i)
        shown.append(book.shownText(book.cell(i, 1)));
    EXPECT_EQ("0:59.60 DNS 1:02.35 DNS 0:58.90 25", shown.join(' '));
    // Types over the times from above while 0:58.90 still stands further down. Neither 8.95 nor
    // 8.1 may turn into seconds on account of that cell, or of the time that 8.1 replaces.
    book.type({}, 1, 1, QStringLiteral("8.95"));
    book.type({}, 2, 1, QStringLiteral("-"));
    book.type({}, 3, 1, QStringLiteral("8.1"));
    EXPECT_EQ("8.1", book.shownText(book.cell(3, 1))) << "jumps in place of the times";
}

TEST(ChartWorkbook, timesWithoutHoursAreMinutesBesideLongerOnes)
{
    // Two figures without decimals are first read as hours, so whether they mean minutes depends
    // on the others in the line. 59:32 beside 1:00:21 would be more than 59 hours against one, so
    // it becomes 59.53 minutes. 5:30 beside 8:10:20 fits as hours and stays 330 minutes. Decimals
    // of seconds, or min as a unit, settle it by themselves.
    const struct {
        QStringList typed;
        std::vector<double> minutes;
    } cases[] = {
        { { "59:32", "1:00:21", "58:10" }, { 59 + 32 / 60.0, 60 + 21 / 60.0, 58 + 10 / 60.0 } },
        { { "3:27", "3:26,05" }, { 3.45, 3 + 26.05 / 60 } },
        { { "5:30", "8:10:20", "7:45" }, { 330, 490 + 20 / 60.0, 465 } },
        { { "0:47", "0:07:30", "1:12" }, { 47, 7.5, 72 } },
        { { "9:58 min", "10:02 min" }, { 9 + 58 / 60.0, 10 + 2 / 60.0 } },
    };
    for (const auto &c : cases) {
        Workbook book;
        for (int i = 0; i < c.typed.size(); ++i)
            book.type({}, 1, i + 1, c.typed[i]);
        // The comparison with an empty workbook makes all typed cells count as new ones. It has to
        // come after the last cell is typed, since a long time at the end may still change what an
        // earlier one means.
        book.alignTimes({}, Workbook());
        for (int i = 0; i < c.typed.size(); ++i) {
            // Numbers are days, so times 24 * 60 gives minutes: 3:27 is 3.45 minutes, stored as
            // 3.45 / 1440. Rounding along the way is why this isn't compared exactly.
            EXPECT_NEAR(c.minutes[size_t(i)], book.cell(1, i + 1).number * 24 * 60, 1e-6) << qPrintable(c.typed[i]);
            EXPECT_EQ(QString(c.typed[i]).replace(',', '.'), book.shownText(book.cell(1, i + 1)));
        }
    }
}

TEST(ChartWorkbook, amountsKeepTheirUnits)
{
    // Words for large numbers are multiplied out, while other units stay behind the number: 1.2
    // Mio. becomes 1200000, and 8,95 m stays 8.95 with its m. Only the shown text tells a real 0,
    // as in ±0.0, from a word, whose number is 0 too. 12 May, 3:1, 2+ and 4 x 100 m have digits
    // but are no measures.
    const struct {
        const char *typed;
        double number; ///< 0: words
        const char *shown;
    } cases[] = { { "8,95 m", 8.95, "8.95 m" }, { "\u22124 °C", -4, "-4 °C" }, { "21.5 km/h", 21.5, "21.5 km/h" }, { "9.8 ‰", 9.8, "9.8 ‰" }, { "10.04w", 10.04, "10.04w" }, { "8,994 points", 8994, "8,994 points" },
        { "1.", 1, "1." }, { "9.60", 9.6, "9.60" }, { "\u00B10.0", 0, "0.0" }, { "8 m", 8, "8 m" }, { "1.2 Mio.", 1200000, "1,200,000" }, { "-0,3 Mio. \u20ac", -300000, "-300,000 \u20ac" }, { "850 Tsd. \u20ac", 850000, "850,000 \u20ac" }, { "$1.5 billion", 1.5e9, "$1,500,000,000" }, { "12 May", 0, "12 May" }, { "3:1", 0, "3:1" }, { "2+", 0, "2+" }, { "4 x 100 m", 0, "4 x 100 m" } };
    for (const auto &c : cases) {
        Workbook book;
        const QString typed = QString::fromUtf8(c.typed);
        // The signs are found from this one text. 8,95 m can only have a decimal comma, as two
        // digits make no group, whereas 8,994 points can be read either way and keeps the signs of
        // the user, which gives 8994.
        book.type({}, 1, 1, typed, signsOf({ { typed } }));
        EXPECT_DOUBLE_EQ(c.number, book.cell(1, 1).number) << c.typed;
        EXPECT_EQ(QString::fromUtf8(c.shown), book.shownText(book.cell(1, 1)));
    }
    Workbook book;
    int row = 1;
    // One column, one measure: 950 m is a number below 8 m, but 1.2 km would be drawn as 1.2 and
    // so far below 950, although it is longer. It therefore stays a text. The letters p and r
    // behind the next two figures don't count as such a change of scale.
    for (const char *typed : { "8 m", "9.50w", "950 m", "1.2 km" })
        book.type({}, row++, 1, QLatin1String(typed));
    EXPECT_EQ(Cell::Number, book.cell(3, 1).kind);
    EXPECT_EQ(Cell::Text, book.cell(4, 1).kind) << "it isn't less than the others";
    book.type({}, 5, 1, QStringLiteral("1,210 p"));
    book.type({}, 6, 1, QStringLiteral("1,180 r"));
    EXPECT_EQ(1180, book.cell(6, 1).number) << "revised figures are figures";
    // Typed over 8 m, the bare number keeps the unit of the cell and brings its own two decimals.
    book.type({}, 1, 1, QStringLiteral("8.20"));
    EXPECT_EQ("8.20 m", book.shownText(book.cell(1, 1)));
    EXPECT_EQ(QLocale::German, signsOf({ { "1.", "9,58", "8.994" } }).language()) << "a rank's dot tells nothing";
    // The signs depend on the neighbours: 1.204 beside 998 and 87 is taken for 1204, as the others
    // are whole and of that size, while 1.250 beside a mere 2 is taken for 1.25. The first needs
    // signs with a point between groups, the second the user's own.
    EXPECT_EQ(QLocale::German, signsOf({ { "North", "1.204" }, { "South", "998" }, { "West", "87" } }).language()) << "cases are whole";
    EXPECT_EQ(QLocale::English, signsOf({ { "Flour", "1.250" }, { "Salt", "2" } }).language()) << "kilograms aren't";
}

TEST(ChartWorkbook, wordsOfManyLanguagesSayHowLargeANumberIs)
{
    // The same letters mean different things by region. mil is a thousand in es_ES, mil. a million
    // in cs_CZ, and a unit that leaves 12 alone in nb_NO. Md€ is 1e9 in fr_FR, but 12 md stays 12
    // in da_DK. Longer words have to be tried before their beginnings: mil millones is 1e9, and
    // not a thousand of something.
    const struct {
        const char *region, *typed;
        double number;
    } cases[] = { { "nl_BE", "1,2 mln", 1.2e6 }, { "nl_BE", "400 dzd", 4e5 }, { "nl_NL", "€ 1,2 miljoen", 1.2e6 }, { "nl_NL", "3 mld. €", 3e9 },
        { "fr_FR", "1,2 Md€", 1.2e9 }, { "es_ES", "1,2 millones de €", 1.2e6 }, { "es_ES", "1,2 mil millones", 1.2e9 },
        { "es_ES", "850 mil", 850e3 }, { "pt_BR", "1,2 milhão", 1.2e6 }, { "pt_BR", "1,5 bi", 1.5e9 }, { "it_IT", "850 mila €", 850e3 }, { "it_IT", "2 miliardi", 2e9 },
        { "pl_PL", "850 tys. zł", 850e3 }, { "pl_PL", "5 milionów", 5e6 }, { "cs_CZ", "1,2 mil. Kč", 1.2e6 }, { "cs_CZ", "850 tis. Kč", 850e3 },
        { "ru_RU", "1,2 млн руб.", 1.2e6 }, { "ru_RU", "850 тыс.", 850e3 }, { "sv_SE", "1,2 miljoner kr", 1.2e6 }, { "da_DK", "1,2 mia. kr.", 1.2e9 }, { "nb_NO", "850 tusen", 850e3 },
        { "en_US", "12 miles", 12 }, { "nb_NO", "12 mil", 12 }, { "da_DK", "12 md", 12 }, { "fr_FR", "12 t", 12 }, { "de_DE", "12 MN", 12 }, { "pt_BR", "12 m", 12 } };
    for (const auto &c : cases) {
        zrt::i18n::setLanguage(QLatin1String(c.region));
        Workbook book;
        const QString typed = QString::fromUtf8(c.typed);
        book.type({}, 1, 1, typed, signsOf({ { typed }, { QStringLiteral("850.000") } }));
        EXPECT_DOUBLE_EQ(c.number, book.cell(1, 1).number) << c.region << ": " << c.typed;
    }
    // The last region of the table has a decimal comma. Without this, tests further down that type
    // amounts and compare shown texts would run with its signs.
    zrt::i18n::setLanguage({});
}

TEST(ChartWorkbook, signsBeforeAmountsStandAsFarOffAsTyped)
{
    zrt::i18n::setLanguage("nl_BE");
    for (const char *typed : { "€ 12.500,75", "€12.500,75", "€ -3,50", "CHF 12,50" }) {
        Workbook book;
        book.type({}, 1, 1, QString::fromUtf8(typed));
        // The minus is taken out on both sides, so this compares digits and blanks alone: €
        // 12.500,75 keeps its blank and €12.500,75 gets none. Where the minus of € -3,50 ends up
        // is left open here.
        EXPECT_EQ(QString::fromUtf8(typed).remove('-'), book.shownText(book.cell(1, 1)).remove('-'));
    }
    zrt::i18n::setLanguage({});
}

TEST(ChartWorkbook, datesAmongDatesStayDates)
{
    const double first = 46027; // 2026-01-05
    // Days count up from the first one: 1 February is 27 days after 5 January, and 1 December 330.
    // A month without a day stands for its first day. All dates take the look mmm-yy of the
    // column, even those typed in full. 2026 alone and 12.5 stay plain numbers, and 31.2.2026,
    // which no calendar has, stays a word.
    const struct {
        const char *typed;
        double number; ///< 0: words
        const char *shown;
    } cases[] = { { "2026-01-06", first + 1, "Jan-26" }, { "6.1.2026", first + 1, "Jan-26" }, { "Feb 2026", first + 27, "Feb-26" }, { "Feb-26", first + 27, "Feb-26" },
        { "12.2026", first + 330, "Dec-26" }, { "2026", 2026, "2026" }, { "12.5", 12.5, "12.5" }, { "North", 0, "North" }, { "31.2.2026", 0, "31.2.2026" } };
    for (const auto &c : cases) {
        for (const int row : { 1, 2 }) { // over a date, and below one
            Workbook book;
            book.set({}, 1, 0, first);
            // Only row 1 gets the pattern. In the pass for row 2 the cell has no look of its own,
            // so both the reading as a date and the pattern have to come from the cell above.
            book.setFormat({ {}, 1, 0, 1, 0 }, QStringLiteral("mmm-yy"));
            book.type({}, row, 0, QLatin1String(c.typed));
            EXPECT_DOUBLE_EQ(c.number, book.cell(row, 0).number) << c.typed;
            EXPECT_EQ(QLatin1String(c.shown), book.shownText(book.cell(row, 0))) << c.typed;
            const QString again = book.typedDate(book.cell(row, 0));
            // Dates of these cases lie near 46027, the plain numbers at 2026 and below, so 3000
            // parts them. typedDate has to be null for numbers and words alike.
            EXPECT_EQ(c.number > 3000, !again.isNull()) << c.typed;
            // What typedDate offers for editing must lead back to the same day when it is
            // confirmed unchanged. The shown Feb-26 would do, but Jan-26 would turn 6 January into
            // the first.
            book.type({}, row, 0, again.isNull() ? QLatin1String(c.typed) : again);
            EXPECT_DOUBLE_EQ(c.number, book.cell(row, 0).number) << "typed again: " << again.toStdString();
        }
    }
    Workbook other;
    other.type({}, 0, 0, QStringLiteral("2026-01-06"));
    EXPECT_EQ(Cell::Text, other.cell(0, 0).kind) << "categories of charts that know no dates";
}

TEST(ChartWorkbook, columnsOfDaysBecomeDatesThatLookAsWritten)
{
    // A column changes as a whole or not at all: one Total, one day out of order or two ways of
    // writing keep the rest as texts. Ends of months stay words, so 01/31 and 02/28 do, while
    // 01/31, 02/01 and 03/31 become dates, as 02/01 ends no month. Weekly days change if a week is
    // left out between them, as from 02/07 to 02/21.
    const struct {
        QStringList typed;
        bool areDates;
    } cases[] = {
        { { "Day", "2025-01-31", "2025-02-01", "2025-03-31" }, true },
        { { "01/31/2025", "02/07/2025", "02/21/2025" }, true },
        { { "01/31/2025", "02/07/2025", "02/14/2025" }, false }, // no week is missing
        { { "01/31/2025", "02/28/2025" }, false },
        { { "Day", "9.1.2025", "10.1.2025" }, true },
        { { "Day", "10.1.2025", "9.1.2025" }, false }, // the latest one first, as people want to see it
        { { "Day", "1/9/2025", "01/10/2025" }, false },
        { { "Day", "2025-01-31", "Total" }, false },
        { { "Jan 2025", "Feb 2025" }, false },
    };
    for (const auto &c : cases) {
        Workbook book;
        for (int row = 0; row < c.typed.size(); ++row)
            book.type({}, row, 0, c.typed[row]);
        book.readDays({ {}, 0, 0, int(c.typed.size()) - 1, 0 });
        // The texts have to look the same in both outcomes, so that a column of real dates can't
        // be told from words by its look. The kind of the last cell then tells which it is; the
        // last one is used because the first may be a heading.
        for (int row = 0; row < c.typed.size(); ++row)
            EXPECT_EQ(c.typed[row], book.shownText(book.cell(row, 0)));
        EXPECT_EQ(c.areDates ? Cell::Number : Cell::Text, book.cell(int(c.typed.size()) - 1, 0).kind) << c.typed.join(' ').toStdString();
    }
}

TEST(ChartWorkbook, copiedDaysAmongAmountsStayDates)
{
    Workbook book;
    // The text alone could mean 1 February or 2 January, which would be 45659. The exact number
    // beside it decides: 45689 is 1 February. FirstColumn::Amounts is needed as well, since column
    // 0 otherwise holds names, and the day would stay a text.
    book.type({}, 1, 0, QStringLiteral("02/01/25"), currentLocale(), 45689, Workbook::FirstColumn::Amounts);
    EXPECT_EQ(45689, book.cell(1, 0).number);
    EXPECT_EQ("02/01/25", book.shownText(book.cell(1, 0)));
}

// Only amounts with cents had their minus behind them.
TEST(ChartWorkbook, aMinusBehindAnAmountMakesNoAmountOfOtherThings)
{
    // A minus behind counts if nothing but a sign of currency may follow and the digits are a
    // plain amount. 0171- starts with a zero like a code, and in 845-12 or 18-65 the minus joins
    // two figures. Words have the number 0, so one comparison covers both outcomes.
    const struct {
        const char *typed;
        double number; ///< 0: a word
    } cases[] = { { "845-", -845 }, { "0-", 0 }, { "0.5-", -0.5 }, { "0171-", 0 }, { "0171-2345", 0 }, { "845-12", 0 }, { "18-65", 0 }, { "3-fach", 0 }, { "A845-", 0 }, { "12-€", 0 } };
    for (const auto &c : cases) {
        Workbook book;
        book.type({}, 1, 1, QString::fromUtf8(c.typed));
        EXPECT_EQ(c.number, book.cell(1, 1).number) << c.typed;
        book.type({}, 1, 0, QString::fromUtf8(c.typed));
        // In the first column 845- has to stay a text as the name of a line. 0.5- is let off from
        // this, as its decimals make it an amount there too.
        EXPECT_TRUE(book.cell(1, 0).kind == Cell::Text || c.number == -0.5) << c.typed << " names a line";
    }
}

TEST(ChartWorkbook, plainDatesLookAsPeopleWriteThemThere)
{
    // 46265 is 31 August 2026, a day that can't be mistaken for a month. One stored pattern,
    // m/d/yyyy, has to give four different texts, as it stands for the plain date of the region,
    // down to its order, its signs and its leading zeros.
    Workbook book;
    book.set({}, 1, 1, 46265);
    book.setFormat({ {}, 1, 1, 1, 1 }, QStringLiteral("m/d/yyyy"));
    for (const auto &[region, shown] : { std::pair("de_DE", "31.08.2026"), std::pair("en_GB", "31/08/2026"), std::pair("en_US", "8/31/2026"), std::pair("ar_EG", "31/8/2026") }) {
        zrt::i18n::setLanguage(QLatin1String(region));
        EXPECT_EQ(shown, book.shownText(book.cell(1, 1)).toStdString());
    }
    zrt::i18n::setLanguage({});
}

// Who writes months as days in a spreadsheet wants to see it in the chart, also where people write all days so.
TEST(ChartWorkbook, chosenFormsOfDatesReachTheChart)
{
    zrt::i18n::setLanguage("de_DE");
    Workbook book;
    const auto root = newChart(ColumnClustered, book);
    const QString sheet = book.sheetNames().first();
    for (const char *pattern : { "mmm yy", "dd.mm.yyyy" }) {
        for (int row = 1; row <= 4; ++row)
            book.set(sheet, row, 0, 46000 + row);
        book.setFormat({ sheet, 1, 0, 4, 0 }, QLatin1String(pattern));
        // refreshValues carries the pattern from the cells into the chart. The path below goes
        // through c:numRef, so the categories also have to have become numbers, as references to
        // texts have no formatCode. Both patterns run on the same chart, so the second has to
        // replace the first.
        refreshValues(*root, book);
        EXPECT_EQ(pattern, seriesOf(*root).front()->find("c:cat/c:numRef/c:numCache/c:formatCode")->text().toStdString());
    }
    zrt::i18n::setLanguage({});
}

TEST(ChartWorkbook, knowsTheSignsOfOtherLanguages)
{
    // One text that can be read in a single way decides for the whole block: with 2,3 in it, 1,250
    // is 1.25. If 4.5 stands there too, the two contradict each other, the user's signs win and
    // 2,3 is a word. A known value decides even when it is rounded: 1249.7 makes 1,250 a 1250.
    // 0,125 can't be a group, as no number starts with a group of 0.
    const struct {
        QStringList texts, exact;
        std::vector<double> numbers; ///< in place of words 0
    } cases[] = {
        { { "2021", "2,3", "1,250", "51,5 %" }, {}, { 2021, 2.3, 1.25, 0.515 } },
        { { "2,3", "1,250", "4.5" }, {}, { 0, 1250, 4.5 } },
        { { "1,250", "North" }, {}, { 1250, 0 } },
        { { "1,250" }, { "1.25" }, { 1.25 } },
        { { "1,250" }, { "1249.7" }, { 1250 } },
        { { "1\u202F250,5", "3,125" }, {}, { 1250.5, 3.125 } },
        { { "0,125", "1.500", "2,5 mg" }, {}, { 0.125, 1500, 0 } },
        { { "1.250", "", "48.250,50 €" }, {}, { 1250, 0, 48250.5 } },
    };
    for (const auto &c : cases) {
        const QLocale signs = signsOf({ c.texts }, { c.exact });
        Workbook book;
        for (int i = 0; i < c.texts.size(); ++i) {
            book.type({}, 0, i, c.texts[i], signs);
            EXPECT_EQ(c.numbers[size_t(i)], book.cell(0, i).number) << qPrintable(c.texts.join(QLatin1Char(' '))) << ", " << i;
        }
    }
    // Without a block to compare with, the region alone decides. A comma before three digits parts
    // groups in de_CH, where decimals have a point, and in de_AT a point does. Both texts give
    // 1204.
    for (const auto &[region, typed] : { std::pair("de_CH", "1,204"), std::pair("de_AT", "1.204") }) {
        zrt::i18n::setLanguage(QLatin1String(region));
        EXPECT_EQ(1204, typedAmount(QLatin1String(typed)).value_or(0)) << region;
    }
    zrt::i18n::setLanguage({});
}

/// A workbook as other programs write it.
static QByteArray foreignBook(const QByteArray &rows
    = "<row r=\"1\"><c r=\"A1\" t=\"s\"><v>0</v></c><c r=\"B1\" t=\"s\"><v>1</v></c></row>"
      "<row r=\"2\"><c r=\"B2\" s=\"1\"><f>1+1</f><v>2</v></c></row>",
    const QByteArray &columns = {}, const QByteArray &chart = {}, const QByteArray &names = {},
    const QByteArray &table = "ref=\"A1:B2\"><tableColumns count=\"2\"><tableColumn id=\"1\" name=\"North\"/><tableColumn id=\"2\" name=\"Sum\"/></tableColumns></table>",
    const QByteArray &thirdFormat = "0", const QByteArray &rest = {})
{
    // The arguments are put into the markup as they are, without escapes or checks. Callers rely
    // on that to close an element early, add something behind it and open it again, so the frame
    // around each argument has to stay as it is.
    const QByteArray space = "xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\" "
                             "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"";
    const QString relation = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/");
    QByteArray file;
    QBuffer buffer(&file);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    const auto add = [&](const char *name, const QByteArray &markup) { writer.add(QLatin1String(name), QStringLiteral("application/xml"), markup); };
    // Ids are handed out in the order of the list, so a target's place in it decides its id. An
    // empty name as the source means the package itself.
    const auto relate = [&](const char *from, std::initializer_list<std::pair<const char *, const char *>> targets) {
        opc::Relationships ways;
        for (const auto &[type, target] : targets)
            ways.append({ ways.freeId(), relation + QLatin1String(type), QLatin1String(target), false });
        writer.setRelationships(QLatin1String(from), ways);
    };
    add("xl/workbook.xml", "<workbook " + space + "><sheets><sheet name=\"Data\" sheetId=\"1\" r:id=\"rId1\"/>"
                                              "<sheet name=\"Rest\" sheetId=\"2\" r:id=\"rId5\"/></sheets><definedNames>" + names + "</definedNames></workbook>");
    // The thumbnail holds the words North Sum in place of a picture, since tests merely ask
    // whether it is still there after a change.
    relate("", { { "officeDocument", "xl/workbook.xml" }, { "thumbnail", "docProps/thumbnail.jpeg" } });
    add("docProps/thumbnail.jpeg", "North Sum");
    // Without an argument the second sheet is written as a single empty element, <sheetData/>. A
    // test below looks for exactly these letters to put something before them.
    add("xl/worksheets/sheet2.xml", "<worksheet " + space + "><sheetData" + (rest.isEmpty() ? "/>" : '>' + rest + "</sheetData>") + "</worksheet>");
    writer.add(QStringLiteral("xl/charts/chart1.xml"), QStringLiteral("application/vnd.openxmlformats-officedocument.drawingml.chart+xml"), chart);
    // The order is fixed by the workbook's markup above: Data asks for rId1 and Rest for rId5,
    // which are the first and the fifth target here. A new target has to go to the end, or Rest
    // would be looked for in another part.
    relate("xl/workbook.xml",
        { { "worksheet", "xl/worksheets/sheet1.xml" }, { "sharedStrings", "xl/sharedStrings.xml" }, { "styles", "xl/styles.xml" },
            { "calcChain", "xl/calcChain.xml" }, { "worksheet", "xl/worksheets/sheet2.xml" } });
    // Text 0 is split into two runs, Nor and th, and carries a reading aid in rPh. It has to be
    // read as North, with the runs joined and the x left out. Cells refer to these texts by
    // number, so their order counts.
    add("xl/sharedStrings.xml", "<sst " + space + "><si><r><t>Nor</t></r><r><t>th</t></r><rPh><t>x</t></rPh></si><si><t>Sum</t></si></sst>");
    // Cells name a style by its place in cellXfs: s="1" is the one with kilograms and a fill,
    // s="2" the one whose number format the caller picks. That format has no formatCode in this
    // part unless it is 0 or 170, so the reader has to know what it means by itself.
    add("xl/styles.xml", "<styleSheet " + space + "><numFmts><numFmt numFmtId=\"170\" formatCode=\"0.0 &quot;kg&quot;\"/></numFmts>"
                                                  "<cellXfs><xf numFmtId=\"0\"/><xf numFmtId=\"170\" fillId=\"3\"><protection/></xf>"
                                                  "<xf numFmtId=\"" + thirdFormat + "\"/></cellXfs></styleSheet>");
    add("xl/calcChain.xml", "<calcChain " + space + "/>");
    add("xl/worksheets/sheet1.xml", "<worksheet " + space + "><dimension ref=\"A1:B2\"/><cols><col min=\"1\" max=\"1\" width=\"30\"/>" + columns + "</cols><sheetData>"
            + rows + "</sheetData><tableParts count=\"1\"/></worksheet>");
    relate("xl/worksheets/sheet1.xml", { { "table", "xl/tables/table1.xml" }, { "pivotTable", "xl/pivotTables/pivotTable1.xml" } });
    add("xl/pivotTables/pivotTable1.xml", "<pivotTableDefinition " + space + "/>");
    // The argument begins inside the opening tag, so it has to bring the rest of the attributes
    // and the end of the element. Callers that don't care about the table pass "/>".
    add("xl/tables/table1.xml", "<table " + space + " id=\"1\" " + table);
    writer.finish();
    return file;
}

TEST(ChartWorkbook, copiesNoEndlessFormulaIntoEachCell)
{
    Workbook book;
    // The shared formula is 10001 characters long. A follower of that length gets no formula of
    // its own and lives on with its stored value. left(9) just keeps a failure from printing the
    // whole of it.
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><f t=\"shared\" si=\"0\">1" + QByteArray("+1").repeated(5000) + "</f><v>5001</v></c><c r=\"B1\"><f t=\"shared\" si=\"0\"/><v>5001</v></c></row>")));
    EXPECT_EQ("", book.cell(0, 1).formula.left(9).toStdString());
    EXPECT_EQ(5001, book.cell(0, 1).number);

    constexpr int Cells = 4900;
    // Here the formula has 1 + 2700 * 3 = 8101 characters, which would be about 39.7 million for
    // all 4901 cells. Fewer than 10 million may be held in the end. Cells without a formula must
    // still have their 7. None of them names its place, so the reader has to count them.
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c><f t=\"shared\" si=\"0\">1" + QByteArray("+A2").repeated(2700) + "</f><v>1</v></c>"
        + QByteArray("<c><f t=\"shared\" si=\"0\"/><v>7</v></c>").repeated(Cells) + "</row>")));
    qint64 letters = 0;
    for (int column = 0; column <= Cells; ++column)
        letters += book.cell(0, column).formula.size();
    EXPECT_LT(letters, 10000000) << "editing them held the window for half a minute";
    EXPECT_EQ(7, book.cell(0, Cells).number);
}

// Half a sheet of look-ups was too much, and the figures of charts behind it were gone.
TEST(ChartWorkbook, readsAllOfLargeBooks)
{
    // Nearly 240000 cells share one formula of 83 characters, close to 20 million in all, and each
    // of them is of ordinary length. The limits that the test above asks for must not end the
    // reading here: the 7 in the row behind them, at index 12000, has to arrive.
    constexpr int Rows = 12000, Columns = 20;
    const QByteArray formula = "IF(ISERROR(VLOOKUP($A1,Data!$A:$F,3,FALSE)),0,VLOOKUP($A1,Data!$A:$F,3,FALSE)*1.19)";
    QByteArray rows = "<row><c><f t=\"shared\" si=\"0\">" + formula + "</f><v>1</v></c></row>";
    for (int i = 1; i < Rows; ++i)
        rows += "<row>" + QByteArray("<c><f t=\"shared\" si=\"0\"/><v>1</v></c>").repeated(Columns) + "</row>";
    Workbook book;
    ASSERT_TRUE(book.read(foreignBook(rows + "<row><c><v>7</v></c></row>")));
    EXPECT_EQ(7, book.cell(Rows, 0).number);
}

TEST(ChartWorkbook, leavesAloneWhatOthersPutIn)
{
    Workbook book;
    ASSERT_TRUE(book.read(foreignBook()));
    EXPECT_EQ(QStringLiteral("North"), book.cell(0, 0).text);
    EXPECT_EQ(QStringLiteral("2.0 kg"), book.shownText(book.cell(1, 1)));
    // B1 is the head of a table column as well as a shared text. One edit therefore reaches three
    // parts: the sheet, the name of the column in the table, and the list of shared texts, from
    // which Sum has to go. The calculation chain is dropped together with the relation that points
    // to it.
    book.set(QStringLiteral("Data"), 0, 1, QStringLiteral("Total"));
    const QByteArray file = book.write();
    const auto package = opc::Package::fromBytes(file);
    ASSERT_TRUE(package);
    const QByteArray sheet = package->read(QStringLiteral("xl/worksheets/sheet1.xml"));
    EXPECT_TRUE(sheet.contains("width=\"30\"") && sheet.contains("<f>1+1</f>") && sheet.contains("tableParts")) << sheet.constData();
    EXPECT_TRUE(package->read(QStringLiteral("xl/tables/table1.xml")).contains("name=\"Total\"")) << "columns are named like their head";
    EXPECT_FALSE(package->read(QStringLiteral("xl/sharedStrings.xml")).contains("Sum")) << "nobody else reads what was replaced";
    EXPECT_FALSE(package->has(QStringLiteral("xl/calcChain.xml")));
    EXPECT_EQ(nullptr, package->relationships(QStringLiteral("xl/workbook.xml")).first("calcChain"));
    // The cell has a fill from style 1, which other cells may use too. The new pattern therefore
    // needs a style of its own that copies the rest, so fillId="3" stands twice in the list
    // afterwards.
    book.type(QStringLiteral("Data"), 1, 1, QStringLiteral("7.2 %"));
    Workbook again;
    const QByteArray changed = book.write();
    ASSERT_TRUE(again.read(changed));
    EXPECT_EQ(QStringLiteral("7.2%"), again.shownText(again.cell(1, 1)));
    const QByteArray styles = opc::Package::fromBytes(changed)->read(QStringLiteral("xl/styles.xml"));
    EXPECT_EQ(2, styles.count("fillId=\"3\"")) << "it looks as before, but for its number: " << styles.constData();
    // An empty head on the right makes the table narrower: from A1:B2 to A1:A2, with one column
    // left. The blank in the counted text keeps the enclosing tableColumns element from being
    // counted as well.
    book.set(QStringLiteral("Data"), 0, 1, QString());
    const QByteArray table = opc::Package::fromBytes(book.write())->read(QStringLiteral("xl/tables/table1.xml"));
    EXPECT_TRUE(table.contains("ref=\"A1:A2\"") && table.count("<tableColumn ") == 1 && table.endsWith("</tableColumns></table>")) << table.constData();
}

// All days below the chart became 46162 and the like with the first number that people changed.
TEST(ChartWorkbook, daysOfEastAsianFilesLookAsBefore)
{
    // The chart's own copy of the pattern is handed to takeOver along with the cells. For 57 and
    // 32 it has to survive. For 27 the chart says just General, and the cell still counts as a
    // day, m/d/yyyy. For 1 the file itself is clear, so its 0 wins over the chart's yyyy.
    for (const auto &[number, pattern] : { std::pair("57", "yyyy\"\u5E74\"m\"\u6708\""), std::pair("32", "h\"\u65F6\"mm\"\u5206\""), std::pair("27", "General"), std::pair("1", "yyyy") }) {
        const QByteArray file = foreignBook("<row r=\"2\"><c r=\"A2\" s=\"2\"><v>46162</v></c></row>", {}, {}, {}, "/>", number);
        Workbook book;
        ASSERT_TRUE(book.read(file));
        Node data("c:cat");
        data.make("c:numRef/c:numCache/c:formatCode")->setText(QString::fromUtf8(pattern));
        takeOver(data, book, { { QStringLiteral("Data"), 1, 0, 1, 0 } }, true);
        const QString after = data.find("c:numRef/c:numCache/c:formatCode")->text();
        EXPECT_EQ(QByteArray(number) == "27" ? "m/d/yyyy" : QByteArray(number) == "1" ? "0" : pattern, after.toStdString());
    }
}

// Running times lost their seconds in the data window.
TEST(ChartWorkbook, timesOfEastAsianFilesShowWhatTheyMeasure)
{
    // The pattern alone doesn't settle it, the value has a say: with 56, half a day is a time and
    // 46162 a date. 0.50001 days are 43200.864 seconds, shown as 12:00:01. 0.001 days are 86.4
    // seconds, so 01:26 or 01:26.4, and 1.5 days count on to 36 hours instead of starting again at
    // 12.
    const struct { const char *number, *value, *shown; } cases[] = {
        { "32", "0.5", "12:00" }, { "33", "0.50001", "12:00:01" }, { "56", "0.50001", "12:00:01" }, { "56", "46162", "5/20/2026" },
        { "76", "0.50001", "12:00:01" }, { "78", "0.001", "01:26" }, { "79", "1.5", "36:00:00" }, { "80", "0.001", "01:26.4" },
    };
    for (const auto &c : cases) {
        Workbook book;
        ASSERT_TRUE(book.read(foreignBook("<row r=\"2\"><c r=\"A2\" s=\"2\"><v>" + QByteArray(c.value) + "</v></c></row>", {}, {}, {}, "/>", c.number)));
        EXPECT_EQ(c.shown, book.shownText(book.cell(1, 0)).toStdString()) << c.number;
    }
}

// Whoever opened the data elsewhere read 900 in the place of people's own numbers.
TEST(ChartWorkbook, nothingElseIsReadInPlaceOfChangedCells)
{
    const char *const sheet = "xl/worksheets/sheet1.xml", *const other = "xl/worksheets/sheet2.xml", *const styles = "xl/styles.xml", *const workbook = "xl/workbook.xml";
    // Each markup is put in right before a text that occurs in its part. Once a cell has changed,
    // whatever could show other figures has to go: formats made of fixed digits, merged blocks
    // over the data, and another sheet in front. What does no such thing stays, like the merged
    // A3:B3, where no cell lies, and Rest, which remains hidden.
    const struct {
        const char *part;
        QByteArray before, markup, then; ///< what stands there before that place, and once a cell has changed
    } cases[] = {
        { styles, "</styleSheet>", "<dxfs><dxf><font/><numFmt formatCode=\"900\"/></dxf><dxf><numFmt formatCode=\"#,##0&quot;0&quot;\"/></dxf><dxf><numFmt formatCode=\"&quot;low: &quot;[&gt;9]#,##0.0\"/></dxf></dxfs>",
            "<dxfs><dxf><font/></dxf><dxf/><dxf><numFmt formatCode=\"&quot;low: &quot;[&gt;9]#,##0.0\"/></dxf></dxfs>" },
        { sheet, "<tableParts", "<mergeCells count=\"3\"><mergeCell ref=\"A1:B1\"/><mergeCell ref='$A$2:B2'/><mergeCell ref=\"A3:B3\"/></mergeCells>", "<mergeCells><mergeCell ref=\"A3:B3\"/></mergeCells>" },
        { sheet, "</worksheet>", "<extLst><ext><x:dxf xmlns:x=\"urn:x\"><x:fill/><x:numFmt formatCode=\"900\"/></x:dxf></ext></extLst>", "<x:dxf xmlns:x=\"urn:x\"><x:fill/></x:dxf>" },
        { other, "<sheetData/>", "<sheetViews><sheetView tabSelected=\"1\"/></sheetViews>", "<sheetView/>" },
        { workbook, "<sheets>", "<bookViews><workbookView activeTab=\"1\"/></bookViews>", "<workbookView activeTab=\"0\"/>" },
        { workbook, " sheetId=\"1\"", " state=\"hidden\"", "<sheet name=\"Data\" sheetId=\"1\"" },
        { workbook, " sheetId=\"2\"", " state=\"hidden\"", "<sheet name=\"Rest\" state=\"hidden\"" },
    };
    const auto old = opc::Package::fromBytes(foreignBook());
    QByteArray file;
    QBuffer buffer(&file);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    // Copies the package part by part. The empty name at the end stands for the package itself,
    // which has relations but no bytes, so it is left out of add and still gets its
    // setRelationships.
    for (const QString &part : old->partNames() + QStringList(QString())) {
        QByteArray bytes = old->read(part);
        for (const auto &c : cases) {
            if (part == QLatin1String(c.part))
                bytes.replace(c.before, c.markup + c.before);
        }
        if (!part.isEmpty())
            writer.add(part, old->contentType(part), bytes);
        writer.setRelationships(part, old->relationships(part));
    }
    ASSERT_TRUE(writer.finish());
    Workbook book;
    ASSERT_TRUE(book.read(file));
    // The unchanged pass has to come first, as the edit isn't taken back. There the markup must be
    // found as it was put in; the cleaning is owed to the edit and not to writing as such.
    for (const bool isChanged : { false, true }) {
        if (isChanged)
            book.set(QStringLiteral("Data"), 1, 0, 4500);
        const auto package = opc::Package::fromBytes(book.write());
        for (const auto &c : cases) {
            const QByteArray written = package->read(QLatin1String(c.part));
            EXPECT_TRUE(written.contains(isChanged ? c.then : c.markup)) << c.markup.constData() << "\n" << written.constData();
        }
        EXPECT_EQ(isChanged, !package->relationships(QLatin1String(sheet)).first("pivotTable"));
        // A2 had no cell before, so the new one has to be written with its place and with the
        // plain style 0.
        EXPECT_EQ(isChanged, package->read(QLatin1String(sheet)).contains("<c r=\"A2\" s=\"0\"><v>4500</v>"));
    }
    // Of two workbooks, or lists of formats, others may take the second one.
    for (const auto &[from, type] : { std::pair("", "officeDocument"), std::pair(workbook, "styles") }) {
        QByteArray doubled;
        QBuffer out(&doubled);
        out.open(QIODevice::WriteOnly);
        opc::PackageWriter copy(&out);
        for (const QString &part : old->partNames() + QStringList(QString())) {
            opc::Relationships ways = old->relationships(part);
            // Adds a relation whose type ends in the same word but starts differently, and which
            // leads to the wrong part. Reading has to take the first one, or Data wouldn't be
            // found, and writing has to leave one of the two.
            if (part == QLatin1String(from))
                ways.append({ ways.freeId(), QLatin1String("urn:x/") + QLatin1String(type), QLatin1String(other), false });
            if (!part.isEmpty())
                copy.add(part, old->contentType(part), old->read(part));
            copy.setRelationships(part, ways);
        }
        ASSERT_TRUE(copy.finish());
        Workbook twice, again;
        ASSERT_TRUE(twice.read(doubled));
        twice.set(QStringLiteral("Data"), 1, 0, 4500);
        const QByteArray written = twice.write();
        EXPECT_EQ(1u, opc::Package::fromBytes(written)->relationships(QLatin1String(from)).all(type).size());
        ASSERT_TRUE(again.read(written));
        EXPECT_EQ(4500, again.cell(1, 0).number);
    }
}

// Saving a chart with one changed number never ended.
TEST(ChartWorkbook, whatIsToldThousandsOfTimesIsWrittenOnce)
{
    // Each of the 20000 elements hides the same 16382 columns, which would make more than 327
    // million entries if they were written one by one. They have to come out as a single element,
    // and min="3" is column 2 counted from 0.
    constexpr int Times = 20000;
    Workbook book, again;
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>1</v></c></row>", QByteArray("<col min=\"3\" max=\"16384\" hidden=\"1\"/>").repeated(Times))));
    book.set(QStringLiteral("Data"), 0, 0, 2);
    const QByteArray file = book.write();
    EXPECT_EQ(1, opc::Package::fromBytes(file)->read(QStringLiteral("xl/worksheets/sheet1.xml")).count("hidden="));
    ASSERT_TRUE(again.read(file));
    EXPECT_TRUE(again.isHidden({}, 0, 2) && !again.isHidden({}, 0, 1));
}

// Each of them got a name that no other had, which took half an hour.
TEST(ChartWorkbook, widestTablesAreWrittenAtOnce)
{
    const int last = Workbook::MostColumns - 1;
    Workbook book;
    // The table lists 16388 columns, all called x, for a width of 16384, so four have to go. B1
    // and C1 are both 2 and need different names; the second gets blanks for that, which is why it
    // is trimmed below. The other heads are empty and need names as well.
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"B1\"><v>2</v></c><c r=\"C1\"><v>2</v></c><c r=\"XFD1\"><v>1</v></c></row>", {}, {}, {},
        "ref=\"A1:XFD2\"><tableColumns>" + QByteArray("<tableColumn id=\"1\" name=\"x\"/>").repeated(last + 5) + "</tableColumns></table>")));
    book.set(QStringLiteral("Data"), 1, 0, 7);
    const QString table = QString::fromUtf8(opc::Package::fromBytes(book.write())->read(QStringLiteral("xl/tables/table1.xml")));
    static const QRegularExpression name(QStringLiteral(" name=\"([^\"]*)\""));
    QStringList names;
    for (auto all = name.globalMatch(table); all.hasNext();)
        names.append(all.next().captured(1));
    ASSERT_EQ(last + 1, names.size());
    EXPECT_EQ(QStringLiteral("1"), names.last());
    EXPECT_EQ(QStringLiteral("2"), names[2].trimmed());
    // removeDuplicates answers how many it took out, so 0 means that no two of the 16384 names are
    // equal.
    EXPECT_EQ(0, names.removeDuplicates());
}

// The chart showed what people had typed, and its data the former numbers.
TEST(ChartWorkbook, newCellsTakeThePlaceOfThoseThatAreRead)
{
    const QByteArray row = "<row r=\"1\"><c r=\"A1\"><v>1</v></c><c r=\"B1\"><v>2</v></c></row>";
    // Each case has a second sheetData that a plain search for the text would find: in a comment,
    // in a processing instruction, behind the first one, or in an mc:Choice that needs an unknown
    // namespace. before goes among the columns and rows into the sheetData, which lets both of
    // them close elements of the frame early.
    const struct {
        QByteArray before, rows;
    } cases[] = {
        { "<!-- <sheetData/> --><?x <sheetData/> ?>", row },
        { "<!-- <sheetData> -->", row },
        { "", row + "</sheetData><!-- </sheetData> --><sheetData>" },
        { "", row + "</sheetData ><sheetData>" + row },
        { "</cols><mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:q=\"urn:q\" "
          "Requires=\"q\"><sheetData/></mc:Choice><mc:Fallback><cols>",
            row + "</sheetData></mc:Fallback></mc:AlternateContent><sheetData>" },
    };
    for (const auto &c : cases) {
        Workbook book, again;
        ASSERT_TRUE(book.read(foreignBook(c.rows, c.before)));
        // First makes sure that the reader takes the real cells. The edits then replace A1, empty
        // B1 and add B2, so that a writer that filled the wrong sheetData would show in each of
        // the three checks after reading again.
        ASSERT_EQ(2, book.cell(0, 1).number);
        book.set(QStringLiteral("Data"), 0, 0, QStringLiteral("Jan"));
        book.clear(QStringLiteral("Data"), 0, 1);
        book.set(QStringLiteral("Data"), 1, 1, 555);
        ASSERT_TRUE(again.read(book.write()));
        EXPECT_EQ(QStringLiteral("Jan"), again.cell(0, 0).text) << c.before.constData() << c.rows.constData();
        EXPECT_NE(2, again.cell(0, 1).number) << c.before.constData() << c.rows.constData();
        EXPECT_EQ(555, again.cell(1, 1).number) << c.before.constData() << c.rows.constData();
    }
}

// Whoever got the file could read there what had been replaced.
TEST(ChartWorkbook, drawingsInsideForgetWhatWasReplaced)
{
    // The copy is cut out if its reference reaches the changed sheet, by a block, one of several
    // blocks, or a name. The sheet counts and not the cell: B2 is changed, and the copy of A1 goes
    // too. References to Rest or to another workbook, [1]Data, keep theirs, and so do numbers that
    // were typed into the chart.
    const struct {
        const char *before, *copy, *after;
    } cases[] = {
        { "<c:numRef><c:f>Data!$B$2</c:f>", "<c:numCache><c:pt idx=\"0\"><c:v>46</c:v></c:pt></c:numCache>", "</c:numRef>" },
        { "<c:f>Data!$A$1:$B$2</c:f>", "<c:multiLvlStrCache><c:lvl><c:v>46</c:v></c:lvl><c:lvl/></c:multiLvlStrCache>", "<c:v/>" },
        { "<c:f>[0]!Sales</c:f>", "<c:strCache><c:v>46</c:v></c:strCache>", "" },
        { "<c15:sqref>(Rest!$B$2,Data!$B$4)</c15:sqref><c:extLst/>", "<c:numCache>46</c:numCache>", "" },
        { "<cx:f dir=\"row\">Data!$A$1</cx:f>", "<cx:lvl ptCount=\"1\"><cx:pt>46</cx:pt></cx:lvl>", "" },
        { "<cx:f>Data!$A$1</cx:f>", "<cx:v>46</cx:v>", "<cx:v>typed</cx:v>" },
        { "<c:f>Rest!$B$2</c:f><c:numCache><c:v>5</c:v></c:numCache>", "", "" },
        { "<c:f>[1]Data!$B$2</c:f><c:numCache><c:v>5</c:v></c:numCache>", "", "" },
        { "<c:f>Data!$B$2</c:f><c:numCache/><c:numLit><c:pt><c:v>5</c:v></c:pt></c:numLit>", "", "" },
    };
    QByteArray chart, expected;
    for (const auto &c : cases) {
        chart += QByteArray(c.before) + c.copy + c.after;
        expected += QByteArray(c.before) + c.after;
    }
    Workbook book;
    ASSERT_TRUE(book.read(foreignBook("<row r=\"2\"><c r=\"B2\"><v>46</v></c></row>", {}, chart)));
    // Without an edit the part has to come back byte for byte, copies included. The strings are
    // joined without a root element, so they also show that this part is handled as a run of tags
    // and isn't rebuilt.
    EXPECT_EQ(chart, opc::Package::fromBytes(book.write())->read(QStringLiteral("xl/charts/chart1.xml")));
    book.set(QStringLiteral("Data"), 1, 1, 11);
    const auto package = opc::Package::fromBytes(book.write());
    EXPECT_EQ(expected, package->read(QStringLiteral("xl/charts/chart1.xml")));
    EXPECT_FALSE(package->has(QStringLiteral("docProps/thumbnail.jpeg")));
    EXPECT_FALSE(package->relationships(QString()).first("thumbnail"));
}

// Spreadsheets called the data of such charts damaged.
TEST(ChartWorkbook, headsOfTablesAreTextsThatTheirColumnsAreNamedBy)
{
    // Heads of tables have to be texts with names that differ, whatever was typed. 2025 would
    // otherwise become a number, Ist and ist count as the same name, and an empty one isn't
    // allowed. The last pair also has a line break and signs that need escapes.
    for (const QStringList &heads : { QStringList { "2025", "2026" }, { "Ist", "ist" }, { "", "Rate\nin <%>" } }) {
        Workbook book, again;
        ASSERT_TRUE(book.read(foreignBook()));
        for (int i = 0; i < heads.size(); ++i)
            book.type(QStringLiteral("Data"), 0, i, heads[i]);
        const QByteArray file = book.write();
        ASSERT_TRUE(again.read(file));
        QStringList names;
        xml::Reader table(opc::Package::fromBytes(file)->read(QStringLiteral("xl/tables/table1.xml")));
        ASSERT_TRUE(table.readRoot());
        // The outer loop goes through the parts of the table, the inner one through the children
        // of each, among them the columns. string reads from the element that the reader stands
        // on, so the name has to be taken inside the inner loop.
        for (xml::Children part(table); part.next();) {
            for (xml::Children column(table); column.next();)
                names.append(table.string("name"_x).replace(QLatin1String("_x000a_"), QLatin1String("\n")));
        }
        ASSERT_EQ(heads.size(), names.size());
        EXPECT_NE(names[0].toLower(), names[1].toLower());
        for (int i = 0; i < heads.size(); ++i) {
            EXPECT_EQ(Cell::Text, again.cell(0, i).kind);
            // Cell and column have to agree exactly, blanks included. The next line then allows
            // blanks as the sole difference from what was typed, so the chart, which shows the
            // trimmed text, doesn't change.
            EXPECT_EQ(names[i], again.cell(0, i).text);
            EXPECT_EQ(heads[i], names[i].trimmed()) << "as the chart shows it";
        }
    }
}

TEST(ChartWorkbook, chartsLeaveHiddenRowsOutAndSoDoTheirFiles)
{
    Workbook book;
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"B1\"><v>5</v></c></row><row r=\"2\" hidden=\"1\"><c r=\"B2\"><v>6</v></c></row>"
                                      "<row r=\"3\"><c r=\"B3\"><v>7</v></c></row>")));
    // The row put in at the top moves 5, 6 and 7 to B2:B4, the reference used below, and the
    // hidden mark has to move along with the 6. It goes through the file before it is checked, so
    // the mark must be written in its new place.
    book.shift(QStringLiteral("Data"), 0, 1, true);
    Workbook again;
    ASSERT_TRUE(again.read(book.write()));
    const auto root = Node::parse("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\"><c:chart><c:plotArea><c:barChart><c:ser>"
                                  "<c:val><c:numRef><c:f>Data!$B$2:$B$4</c:f></c:numRef></c:val></c:ser></c:barChart></c:plotArea></c:chart></c:chartSpace>");
    // Reading the values also changes the chart, since refreshValues runs first. hasOtherValues
    // therefore has to be false right after a call, and where it should be true it must be asked
    // before the next one.
    const auto values = [&] {
        refreshValues(*root, again);
        return read(root->toMarkup()).groups[0].series[0].values;
    };
    EXPECT_EQ(std::vector<double>({ 5, 7 }), values());
    EXPECT_FALSE(hasOtherValues(*root, again));
    Workbook written = again;
    const auto copy = root->clone();
    // Three numbers for a block whose middle row is hidden: 1 goes to B2, the hidden 6 in B3
    // stays, 2 goes to B4 and 3 to B5, one row past the old end. The copies of chart and workbook
    // take the edit, so that root and again can go on with the old values.
    std::vector<Cell> typed(3);
    for (size_t i = 0; i < typed.size(); ++i) {
        typed[i].kind = Cell::Number;
        typed[i].number = double(i + 1);
    }
    ASSERT_TRUE(writeCells(*copy, *seriesOf(*copy).front(), "c:val", written, typed));
    const QString sheet = QStringLiteral("Data");
    EXPECT_EQ(std::vector<double>({ 1, 6, 2, 3 }), std::vector<double>({ written.cell(sheet, 1, 1).number, written.cell(sheet, 2, 1).number, written.cell(sheet, 3, 1).number, written.cell(sheet, 4, 1).number }));
    EXPECT_EQ(std::vector<double>({ 1, 2, 3 }), read(copy->toMarkup()).groups[0].series[0].values);
    // Now hidden cells are drawn as well. The 6 is new to the chart, which is why it differs from
    // the workbook until the values are refreshed.
    root->set("c:chart/c:plotVisOnly", false);
    EXPECT_TRUE(hasOtherValues(*root, again));
    EXPECT_EQ(std::vector<double>({ 5, 6, 7 }), values());
    root->find("c:chart/c:plotArea/c:barChart/c:ser/c:val/c:numRef/c:f")->setText(QStringLiteral("Gone!$B$9:$B$11"));
    EXPECT_EQ(std::vector<double>({ 5, 6, 7 }), values()) << "a sheet that isn't there says nothing";
}

TEST(ChartWorkbook, whatIsShownAgainStaysSoInTheFile)
{
    Workbook book, again;
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\" hidden=\"1\"><c r=\"B1\"><v>5</v></c></row><row r=\"2\" hidden=\"1\"><c r=\"B2\"><v>6</v></c></row>",
        "<col min=\"2\" max=\"5\" width=\"0\" hidden=\"1\"/>")));
    const QString sheet = QStringLiteral("Data");
    // Shows row 1 and columns 2 to 3. The file hides columns 1 to 4 with one element, which has to
    // be split: 1 and 4 stay hidden on either side. The row above isn't part of the range and
    // stays hidden too.
    book.show({ sheet, 1, 2, 1, 3 });
    ASSERT_TRUE(again.read(book.write()));
    std::vector<bool> rows, columns;
    // A -1 in place of the row or the column asks about the other one alone. With a real row here,
    // a hidden one would make each of its cells count as hidden.
    for (int i = 0; i < 6; ++i)
        columns.push_back(again.isHidden(sheet, -1, i));
    for (int i = 0; i < 2; ++i)
        rows.push_back(again.isHidden(sheet, i, -1));
    EXPECT_EQ(std::vector<bool>({ true, false }), rows);
    EXPECT_EQ(std::vector<bool>({ false, true, false, false, true, false }), columns);
}

TEST(ChartWorkbook, refusesWhatIsNone)
{
    Workbook book;
    // Nothing at all, the mere beginning of an archive, and a package that breaks off after 300
    // bytes. Each has to be refused, and the workbook must still answer with empty cells.
    for (const QByteArray &bad : { QByteArray(), QByteArray("PK"), foreignBook().left(300) })
        EXPECT_FALSE(book.read(bad));
    EXPECT_EQ(Cell::Empty, book.cell(0, 0).kind);
}

TEST(ChartWorkbook, worksFormulasOut)
{
    Workbook book;
    const QString sheet = QStringLiteral("Sheet1");
    const char *const rows[][3] = { { "10", "x", "2.5" }, { "20", "", "4" }, { "30", "#N/A", "-1" } };
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            book.type(sheet, row, column, QString::fromLatin1(rows[row][column]));
    }
    // An empty value means that there is no answer. That isn't the same as an error:
    // IFERROR(#REF!,5) gives 5, but IFERROR(UNKNOWN(A1),1) gives nothing, since another program
    // may well know the function. A minus binds more tightly than a power, so -2^2 is 4.
    // SUM(Sheet1!$A:$A,2:2) counts 20 twice: 60 + 20 + 4 + 1001 = 1085.
    const struct {
        const char *formula, *value;
    } cases[] = { { "A1+A2*2", "50" }, { "-2^2", "4" }, { "(A1+A2)/$A$3", "1" }, { "A3/A1%", "300" }, { "SUM(A1:A3,C1)", "62.5" }, { "AVERAGE(A1:B1)", "10" },
        { "MAX(C1:C3)-MIN(C1:C3)", "5" }, { "COUNT(A1:B2)", "2" }, { "ROUND(A1/A3,2)", "0.33" }, { "IF(A1>=10,\"at \"\"least\"\"\",0)", "at \"least\"" },
        { "Sheet1!A1&\" t\"", "10 t" }, { "B2+1", "1" },
        { "ROUNDUP(0.07*100,0)+ROUNDDOWN(-1.29,1)", "5.8" }, { "MOD(-7,3)+POWER(2,3)+SQRT(16)", "14" }, { "ROUND(PMT(0.01,12,1000),2)", "-88.85" },
        { "SUMPRODUCT(A1:A3,C1:C3)", "75" }, { "IFERROR(A1/0,-1)", "-1" }, { "IFERROR(B3,A2)", "20" }, { "IF(B2=\"\",0,1/B2)", "0" },
        { "SUMIF(A1:A3,\">=20\",C1:C3)", "3" }, { "AVERAGEIF(A1:A3,\"<>20\")", "20" }, { "COUNTIF(B1:B3,\"X*\")", "1" }, { "COUNTIF(E1:E3,E2)", "1" }, { "COUNTIF(A1:B3,\"Team 1\")", "0" }, { "COUNTIF(E1:E2,\">18-25\")", "1" }, { "COUNTIF(F1:F3,1001)", "2" }, { "COUNTIF(F1:F3,\"<>1001\")", "1" }, { "COUNTIF(E1:E3,\"<>18-25\")", "2" }, { "MEDIAN(A1:A3,C1)", "15" },
        { "IF(AND(A1=10,NOT(OR(A2=1,B1=2))),7,8)", "7" }, { "VLOOKUP(20,A1:C3,3,FALSE)", "4" }, { "VLOOKUP(29,A1:C3,3)", "4" },
        { "INDEX(C1:C3,MATCH(30,A1:A3,0))", "-1" }, { "STDEV.S(A1:A3)+LOG10(100)+COS(2*PI())", "13" }, { "IF(A1>10,NA(),A1)", "10" },
        { "SUM(A:A)", "60" }, { "SUM(Sheet1!$A:$A,2:2)", "1085" }, { "SUMIF(A:A,\">=20\",C:C)", "3" }, { "COUNTIF(A:A,\"<>20\")", "1048575" }, { "SUMIFS(C:C,A:A,\">10\",C:C,\">0\")", "4" }, { "VLOOKUP(20,A:C,3,FALSE)", "4" }, { "COUNTIFS(A:A,\">10\",C:C,\">0\")", "1" }, { "_xlfn.STDEV.S(A1:A3)", "10" },
        { "TEXT(A1/A3,\"0.0%\")", "33.3%" }, { "TEXT(A1*1234.5,\"#,##0.00\")&\" kg\"", "12,345.00 kg" }, { "TEXT(46027,\"mmm yyyy\")", "Jan 2026" }, { "TEXT(B1,\"0\")", "x" },
        { "INDEX(A:A,50)", "0" }, { "IF(0.1+0.2=0.3,1,2)", "1" }, { "0.3-0.1-0.2", "0" }, { "A99", "0" }, { "IF(A1=10,A2,#REF!)", "20" }, { "IFERROR(#REF!,5)", "5" },
        { "COUNT(A1:B3)", "3" }, { "IFERROR(SUMIF(A1:A3,20,#REF!),5)", "5" }, { "COUNTIF(A1:A9,A99)", "0" }, { "IFERROR(MEDIAN(Z1:Z9),5)", "5" },
        // What isn't known, or can't be
        { "IFERROR(VLOOKUP(\"x*\",B1:C3,2,FALSE),5)", "" }, { "MATCH(3,C1:C3)", "" }, { "IFERROR(SUM(INDEX(A1:C3,0,1)),5)", "" },
        { "VLOOKUP(1,A1:C3,2)", "" }, { "IFERROR(UNKNOWN(A1),1)", "" }, { "INDEX(A1:A3,4)", "" }, { "IF(A1=10,NA(),A1)", "" }, { "A1/0", "" }, { "B1*2", "" }, { "B3", "" }, { "Other!A1", "" }, { "[1]Sheet1!A1", "" }, { "SUMIF(A1:A3,\">=50%\")", "" }, { "SUMIF(A1:A3,\">1/1/2026\")", "" }, { "COUNTIF(B1:B3,\"x~*\")", "" }, { "COUNTIF(A1:A3,\"1/5/2026\")", "" }, { "COUNTIF(A1:A3,\">5 Jan 2026\")", "" }, { "SUM(Total)", "" }, { "COUNTIFS(A:A,\"<>10\")", "" }, { "SUM([1]Sheet1!A:A)", "" }, { "SUM(A1:A3", "" }, { "SUM(", "" }, { "A1 A2", "" }, { "", "" } };
    book.type(sheet, 0, 4, QStringLiteral("18-25"));
    book.type(sheet, 1, 4, QStringLiteral("26-35"));
    // F1 is a text and F2 a number with the same digits, which set keeps apart, where type would
    // read both as numbers. COUNTIF with 1001 has to find both of them. The ages in E1 and E2 stay
    // words and must be compared as words.
    book.set(sheet, 0, 5, QStringLiteral("1001"));
    book.set(sheet, 1, 5, 1001);
    book.set(sheet, 2, 5, 5);
    for (const auto &c : cases) {
        const std::optional<Cell> result = calculated(QString::fromLatin1(c.formula), sheet, book);
        EXPECT_EQ(QString::fromLatin1(c.value), result ? result->value() : QString()) << c.formula;
    }
    // 100000 open brackets must end in a refusal. A parser that went one call deeper for each of
    // them without a limit would run out of stack.
    EXPECT_FALSE(calculated(QString(100000, QLatin1Char('(')), sheet, book));
}

TEST(ChartWorkbook, typedFormulasAreWorkedOutUnlessTheyAskForThemselves)
{
    Workbook book;
    const QString sheet = book.sheetNames().first();
    book.type(sheet, 0, 0, QStringLiteral("250.50 €"), QLocale::c());
    book.set(sheet, 0, 1, 2);
    EXPECT_TRUE(book.setFormula(sheet, 1, 0, QStringLiteral("A1*$B$1")));
    // The copy goes one row down, so A1*$B$1 becomes A2*$B$1: 250.5 * 2 = 501, and then 501 * 2 =
    // 1002. The euros of A1 have to reach A3 by way of A2, as neither formula cell was given a
    // pattern.
    EXPECT_TRUE(book.setFormula(sheet, 2, 0, copiedFormula(book.cell(1, 0).formula, 1, 0)));
    EXPECT_DOUBLE_EQ(1002, book.cell(2, 0).number);
    EXPECT_EQ(book.formatOf(book.cell(0, 0)), book.formatOf(book.cell(2, 0)));
    // A4 lies inside its own sum, SUMME isn't a name that files use, and a division by zero has no
    // value to show. The last check asks for itself in a roundabout way: B1 needs A3, which needs
    // A2, which needs B1.
    for (const char *refused : { "A1+SUM(A1:A4)", "SUMME(A1:A2)", "A1/0" })
        EXPECT_FALSE(book.setFormula(sheet, 3, 0, QString::fromLatin1(refused))) << refused;
    EXPECT_FALSE(book.setFormula(sheet, 0, 1, QStringLiteral("A3/2"))) << "which asks for this cell";
}

TEST(ChartWorkbook, formulasAreTypedWithTheSignsOfAmounts)
{
    const QLocale german(QLocale::German, QLocale::Germany), english(QLocale::English, QLocale::UnitedStates);
    // With a decimal comma, arguments have to be parted by semicolons, so both signs change places
    // at once. Points and commas inside quoted texts, quoted sheet names and names such as STDEV.S
    // are none of these signs and have to stay. English signs leave the formula as it is, and the
    // way there and back must not alter it.
    const struct {
        const char *stored, *typed;
    } cases[] = { { "ROUND(A1*1.05,2)", "=ROUND(A1*1,05;2)" }, { "MAX(A1,.5,B2)", "=MAX(A1;,5;B2)" }, { "IF(A1=\"1.5,a\",'Q1.5'!B2,STDEV.S(A1:A3))", "=IF(A1=\"1.5,a\";'Q1.5'!B2;STDEV.S(A1:A3))" } };
    for (const auto &c : cases) {
        EXPECT_EQ(c.typed, typedFormula(c.stored, german).toStdString());
        EXPECT_EQ(c.stored, storedFormula(c.typed, german).toStdString());
        EXPECT_EQ(c.stored, storedFormula(typedFormula(c.stored, english), english).toStdString());
    }
}

TEST(ChartWorkbook, formulasFollowTheirCells)
{
    Workbook book;
    const QString sheet = QStringLiteral("Data");
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>10</v></c><c r=\"B1\"><f>A1/A3*100</f><v>33</v></c>"
                                      "<c r=\"C1\"><f>UNKNOWN(A1)</f><v>7</v></c></row><row r=\"2\"><c r=\"A2\"><v>20</v></c></row>"
                                      "<row r=\"3\"><c r=\"A3\"><f>SUM(A1:A2)</f><v>30</v></c></row>")));
    // calculate finds what changed by comparing with this copy, so it has to be taken before the
    // edit. With A2 at 90, A3 becomes 100 and then B1 10 / 100 * 100 = 10. C1 doesn't ask for A2,
    // so it keeps its 7 and isn't outdated.
    Workbook before = book;
    book.set(sheet, 1, 0, 90);
    book.calculate(before);
    EXPECT_DOUBLE_EQ(100, book.cell(2, 0).number);
    EXPECT_DOUBLE_EQ(10, book.cell(0, 1).number) << "it stands before the sum that it needs";
    EXPECT_DOUBLE_EQ(7, book.cell(0, 2).number);
    EXPECT_TRUE(book.outdatedCells(sheet).isEmpty());
    before = book;
    book.set(sheet, 0, 0, 11);
    book.calculate(before);
    EXPECT_EQ(QStringList(QStringLiteral("C1")), book.outdatedCells(sheet));
    // Two rows go in between A1 and A2, which moves the 90 to A4 and the sum to A5. The row put in
    // at the top and taken out again further down has to leave no trace in the formulas.
    book.shift(sheet, 1, 2, true);
    before = book;
    book.shift(sheet, 0, 1, true);
    book.calculate(before);
    EXPECT_DOUBLE_EQ(7, book.cell(1, 2).number) << "what nobody knows keeps its value when lines are put in";
    book.shift(sheet, 0, -1, true);
    EXPECT_EQ(QStringLiteral("SUM(A1:A4)"), book.cell(4, 0).formula);
    EXPECT_EQ(QStringLiteral("A1/A5*100"), book.cell(0, 1).formula);
    book.shift(sheet, 3, -1, true);
    EXPECT_EQ(QStringLiteral("SUM(A1:A3)"), book.cell(3, 0).formula) << "the row with the 90 is gone";
    before = book;
    // This time the row of the sum itself goes. B1 asked for it, so its reference is lost and the
    // cell shows the error instead of its last value.
    book.shift(sheet, 3, -1, true);
    book.calculate(before);
    EXPECT_EQ(QStringLiteral("#REF!"), book.cell(0, 1).text);
}

// Totals of figures that nobody could work out here looked right, and some that were right were told to be old.
TEST(ChartWorkbook, tellsEachCellThatHangsOnFormulasWithoutAnAnswer)
{
    // C1 can't be worked out here in most cases, and what matters is whether the edited cell can
    // reach it. UNKNOWN($2:3) hangs on B3 but not on B4, and a name hangs on the cells that it
    // stands for. For INDIRECT, Sales[Net] and Data:Rest!B1 the cells can't be told, so they count
    // as touched. The ampersand is escaped because the formula goes into markup.
    const struct {
        const char *formula, *edited, *outdated; ///< of C1, on which D1 and a cell of another sheet hang
    } cases[] = {
        { "UNKNOWN(A1)", "A1", "C1 D1 Rest!A1" },
        { "UNKNOWN(A1)", "A2", "" },
        { "UNKNOWN(A1)", "C1", "" }, // typed over
        { "IF(A1>5,UNKNOWN(A2),0)", "A1", "C1 D1 Rest!A1" },
        { "SUM(A1:A2)", "A1", "" },
        { "UNKNOWN(A:A)", "A9", "C1 D1 Rest!A1" },
        { "UNKNOWN(A:A)", "B9", "" },
        { "UNKNOWN($2:3)", "B3", "C1 D1 Rest!A1" },
        { "UNKNOWN($2:3)", "B4", "" },
        { "UNKNOWN(Rate)", "A1", "C1 D1 Rest!A1" },
        { "UNKNOWN(Rate)", "A2", "" },
        { "INDIRECT(\"A\"&amp;1)", "A1", "C1 D1 Rest!A1" },
        { "SUM(Sales[Net])", "A1", "C1 D1 Rest!A1" },
        { "SUM(Data:Rest!B1)", "B1", "C1 D1 Rest!A1" },
        { "TODAY()", "A1", "" },
        { "TEXT(A1,\"0,0\")", "A1", "C1 D1 Rest!A1" }, // it gave 7 for 10
        { "A1+\"x\"", "A1", "C1 D1 Rest!A1" }, // it gave 7, and no error
    };
    const QString sheet = QStringLiteral("Data");
    for (const auto &c : cases) {
        Workbook book, again;
        ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>10</v></c><c r=\"C1\"><f>" + QByteArray(c.formula) + "</f><v>7</v></c><c r=\"D1\"><f>C1*2</f><v>14</v></c></row>"
                                          "<row r=\"2\"><c r=\"A2\"><v>20</v></c></row>",
            {}, {}, "<definedName name=\"Rate\">Data!$A$1</definedName>", "/>", "0", "<row r=\"1\"><c r=\"A1\"><f>SUM(Data!D:D)</f><v>14</v></c></row>")));
        const Workbook before = book;
        const Range edited = Range::parse(QLatin1String(c.edited));
        // For C1 this replaces the formula itself, after which nothing is outdated. In the other
        // cases it is a plain cell that changes.
        book.set(sheet, edited.top, edited.left, 30);
        book.calculate(before);
        EXPECT_EQ(c.outdated, book.outdatedCells(sheet).join(' ').toStdString()) << c.formula << " after " << c.edited;
        // The marks have to survive the file. The workbook that is read has no earlier copy to
        // compare with, so it can only know them from what was written.
        ASSERT_TRUE(again.read(book.write()));
        EXPECT_EQ(c.outdated, again.outdatedCells(sheet).join(' ').toStdString()) << "in the file: " << c.formula;
        const Workbook last = again;
        // A row far below the data moves no cell and no reference. It must neither clear the marks
        // nor add new ones when the formulas are looked at again.
        again.shift(sheet, 30, 1, true);
        again.calculate(last);
        EXPECT_EQ(book.outdatedCells(sheet).size(), again.outdatedCells(sheet).size()) << "a new row below changes nothing: " << c.formula;
        const Workbook shifted = again;
        // With a number in C1 the cause is gone: D1 becomes 14 and the total on Rest can be worked
        // out again, so all three marks have to vanish together.
        again.set(sheet, 0, 2, 7);
        again.calculate(shifted);
        EXPECT_EQ("", again.outdatedCells(sheet).join(' ').toStdString()) << "typed over: " << c.formula;
    }
}

// Their old figures stood there as if they were right.
TEST(ChartWorkbook, newRowsReachFormulasThatCountPlaces)
{
    // A row can change an answer without changing a figure. Put in between A1 and A2, it makes 20
    // the third of three cells. Put in above, it moves A1:A2 as a block, where 20 stays the
    // second, but in A:A it becomes the third. Unknown functions are outdated if their block grew,
    // and not if it merely moved.
    const struct {
        const char *formula;
        int at;
        const char *value, *outdated; ///< of C1
    } cases[] = {
        { "MATCH(20,A1:A2,0)", 1, "3", "" },
        { "MATCH(20,A:A,0)", 0, "3", "" },
        { "MATCH(20,A1:A2,0)", 0, "2", "" },
        { "ROW()", 0, "2", "C2" },
        { "ROW()", 1, "2", "" },
        { "UNKNOWN(A1:A2)", 1, "2", "C1" },
        { "UNKNOWN(A1:A2)", 0, "2", "" },
        { "TEXT(SUM(A1:A2),\"0,0\")", 1, "2", "C1" },
        { "SUM(A1:A2)/0", 1, "2", "C1" }, // no error before
    };
    const QString sheet = QStringLiteral("Data");
    for (const auto &c : cases) {
        Workbook book;
        ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>10</v></c><c r=\"C1\"><f>" + QByteArray(c.formula) + "</f><v>2</v></c></row><row r=\"2\"><c r=\"A2\"><v>20</v></c></row>")));
        const Workbook before = book;
        book.shift(sheet, c.at, 1, true);
        book.calculate(before);
        // A row put in at 0 pushes C1 itself down to C2, so the cell is looked for there. Put in
        // at 1, it leaves the formula in its place.
        EXPECT_EQ(c.value, book.cell(c.at ? 0 : 1, 2).value().toStdString()) << c.formula << " at " << c.at;
        EXPECT_EQ(c.outdated, book.outdatedCells(sheet).join(' ').toStdString()) << c.formula << " at " << c.at;
    }
}

// Inserted lines left "A:A" and names where they were, and the total of deleted rows became that of their neighbours.
TEST(ChartWorkbook, wholeLinesAndNamesMoveWithTheirCells)
{
    // The lines that move need not be the ones that a formula names: columns leave 2:3 alone, and
    // rows leave A:A. A block loses the lines taken out and becomes #REF! when none is left, so
    // A2:A3 is lost while A4 becomes A2. YTD2026 looks like a cell, but its column would lie
    // beyond XFD, so it is a name and stays.
    const struct {
        const char *formula;
        int at, count;
        bool rows;
        const char *moved;
    } cases[] = {
        { "SUM(A:A)+SUM($A:$B)", 0, 1, false, "SUM(B:B)+SUM($B:$C)" },
        { "SUM(A:A)", 0, 1, true, "SUM(A:A)" },
        { "SUM(A:C)", 1, 1, false, "SUM(A:D)" },
        { "SUM(A:C)", 1, -1, false, "SUM(A:B)" },
        { "SUM(B:B,A1)", 1, -1, false, "SUM(#REF!,A1)" },
        { "SUM(2:3)+SUM(Data!$3:$3)", 1, 2, true, "SUM(4:5)+SUM(Data!$5:$5)" },
        { "SUM(2:3)", 0, 1, false, "SUM(2:3)" },
        { "SUM(Rest!A:A,Rest!1:1)", 0, 1, false, "SUM(Rest!A:A,Rest!1:1)" },
        { "SUM(A2:A3)+A4", 1, -2, true, "SUM(#REF!)+A2" },
        { "SUM(A2:A4)", 1, -2, true, "SUM(A2:A2)" },
        { "YTD2026*A2", 0, 1, true, "YTD2026*A3" },
    };
    const QString sheet = QStringLiteral("Data");
    for (const auto &c : cases) {
        Workbook book;
        ASSERT_TRUE(book.read(foreignBook("<row r=\"30\"><c r=\"Z30\"><f>" + QByteArray(c.formula) + "</f><v>7</v></c></row>")));
        book.shift(sheet, c.at, c.count, c.rows);
        // The formula starts in Z30, which is row 29 and column 25, behind the lines that come or
        // go. It moves by count itself, in whichever direction the lines do.
        EXPECT_EQ(c.moved, book.cell(29 + (c.rows ? c.count : 0), 25 + (c.rows ? 0 : c.count)).formula.toStdString()) << c.formula;
    }
    Workbook book, again;
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>0.5</v></c><c r=\"B1\"><f>A2*Rate</f><v>5</v></c></row><row r=\"2\"><c r=\"A2\"><v>10</v></c></row>", {}, {},
        "<definedName name=\"Rate\">Data!$A$1</definedName>")));
    // The name has to move from $A$1 to $A$2 with the 0.5. The 2 typed there then counts as the
    // rate, so 10 * 2 = 20. If the name had stayed behind, the formula would have looked at the
    // new, empty row.
    book.shift(sheet, 0, 1, true);
    ASSERT_TRUE(again.read(book.write()));
    const Workbook before = again;
    again.set(sheet, 1, 0, 2);
    again.calculate(before);
    EXPECT_EQ(20, again.cell(1, 1).number);
}

// Totals of a sheet that was cut off were too small, and nobody was told.
TEST(ChartWorkbook, nothingIsWorkedOutFromHalfASheet)
{
    Workbook book;
    // One text of 41 million letters is more than is read of a sheet, so what follows it is
    // missing. The sum of the column has to be refused, since A3 may be part of it, while A1 was
    // read before the cut and can still be used. Rest is a sheet of its own and isn't affected.
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>1</v></c></row><row r=\"2\"><c r=\"A2\" t=\"str\"><v>" + QByteArray(41000000, 'x') + "</v></c></row><row r=\"3\"><c r=\"A3\"><v>5</v></c></row>")));
    EXPECT_TRUE(book.isCut(QStringLiteral("Data")));
    EXPECT_FALSE(book.isCut(QStringLiteral("Rest")));
    EXPECT_FALSE(calculated(QStringLiteral("SUM(Data!A:A)"), QStringLiteral("Rest"), book));
    EXPECT_TRUE(calculated(QStringLiteral("Data!A1*2"), QStringLiteral("Rest"), book));
}

// The next spreadsheet that worked them out anew had other sums.
TEST(ChartWorkbook, formulasOfWholeRangesAndTruthsStayWhatTheyAre)
{
    Workbook book, again;
    const QString sheet = QStringLiteral("Data");
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>10</v></c><c r=\"D1\" t=\"b\"><v>1</v></c><c r=\"E1\" t=\"b\"><f>F1&lt;5</f><v>1</v></c></row>"
                                      "<row r=\"2\"><c r=\"A2\"><f t=\"array\" ref=\"A2:A3\">A1*{1;2}</f><v>10</v></c></row>")));
    const Workbook before = book;
    // F1 becomes 7, so F1<5 turns false. The result has to be kept as a truth with the number 0
    // and not as a plain 0. The row put in at 1 then moves the formula that fills two cells, along
    // with the block that it names: A2:A3 becomes A3:A4.
    book.set(sheet, 0, 5, 7);
    book.calculate(before);
    book.shift(sheet, 1, 1, true);
    ASSERT_TRUE(again.read(book.write()));
    EXPECT_EQ(QStringLiteral("A3:A4"), again.cell(2, 0).array);
    EXPECT_TRUE(again.cell(0, 3).isTruth);
    EXPECT_TRUE(again.cell(0, 4).isTruth && again.cell(0, 4).number == 0);
    // The number is the same 1 as before. Setting it still has to turn TRUE into a plain number,
    // so the mark may not be kept just because the value didn't change.
    again.set(sheet, 0, 3, 1);
    EXPECT_FALSE(again.cell(0, 3).isTruth);
}

TEST(ChartWorkbook, partsLeaveWhatIsHiddenAndKeepTheirTotals)
{
    Workbook book, part;
    const QString sheet = QStringLiteral("Data");
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"C1\"><v>1</v></c><c r=\"D1\"><v>77</v></c></row><row r=\"2\" hidden=\"1\"><c r=\"C2\"><v>66</v></c></row>"
                                      "<row r=\"3\"><c r=\"C3\"><f>C1*2</f><v>2</v></c></row><row r=\"4\"><c r=\"C4\"><f>D1*2</f><v>154</v></c></row>")));
    // Takes C1:C4 alone. C2 lies in a hidden row, so its 66 stays behind while the row remains
    // hidden in its place. C3 asks for C1, which came along, and keeps its formula; C4 asks for
    // D1, which didn't, and is left with its value.
    ASSERT_TRUE(part.read(book.only({ { sheet, 0, 2, 3, 2 } }).write()));
    EXPECT_EQ(Cell::Empty, part.cell(1, 2).kind);
    EXPECT_TRUE(part.isHidden(sheet, 1, -1));
    EXPECT_EQ(Cell::Empty, part.cell(0, 3).kind);
    EXPECT_EQ(QStringLiteral("C1*2"), part.cell(2, 2).formula);
    EXPECT_EQ(154, part.cell(3, 2).number);
    EXPECT_TRUE(part.cell(3, 2).formula.isEmpty()) << "what it asks for stayed behind";
}

TEST(ChartWorkbook, namesInFormulasAreWorkedOut)
{
    Workbook book;
    // localSheetId counts sheets from 0, so the second rate belongs to Rest: 10 * 3 = 30 with the
    // general one and 10 * 0.5 = 5 with that of the sheet. Upper and lower case don't matter. Left
    // has a reference without $ signs, which depends on the cell that asks, and Self asks for
    // itself, so neither gives an answer.
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><v>10</v></c><c r=\"B1\"><v>3</v></c></row>", {}, {},
        "<definedName name=\"Rate\">Data!$B$1</definedName><definedName name=\"rate\" localSheetId=\"1\">0.5</definedName><definedName name=\"All\">Data!$A:$B</definedName>"
        "<definedName name=\"YTD2026\">Data!$A$1</definedName><definedName name=\"Twice.it\">2*Rate</definedName><definedName name=\"Left\">Data!A1</definedName><definedName name=\"Self\">Self+1</definedName>")));
    for (const auto &[formula, value] : { std::pair("A1*Rate", "30"), std::pair("YTD2026", "10"), std::pair("A1*Rest!Rate", "5"), std::pair("SUM(All)", "13"), std::pair("Twice.It+1", "7"), std::pair("Left", ""), std::pair("Self", ""), std::pair("Other", "") }) {
        const std::optional<Cell> result = calculated(QLatin1String(formula), QStringLiteral("Data"), book);
        EXPECT_EQ(value, result ? result->value().toStdString() : std::string()) << formula;
    }
    EXPECT_FALSE(book.setFormula(QStringLiteral("Data"), 0, 1, QStringLiteral("A1*Rate"))) << "which is this cell";
}

TEST(ChartWorkbook, valuesThatScriptsLeaveOutAreWorkedOut)
{
    Workbook book;
    // The names argument closes its element to put calcPr beside it, which asks for a full
    // calculation on loading. A1 comes first in the file but needs A2, which has no value yet: 9 +
    // 1 = 10 has to be there before 10 * 2 = 20. The stored 0 of A1 must not be trusted.
    ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"A1\"><f>A2*2</f><v>0</v></c></row><row r=\"2\"><c r=\"A2\"><f>A3+1</f></c></row><row r=\"3\"><c r=\"A3\"><v>9</v></c></row>",
        {}, {}, "</definedNames><calcPr fullCalcOnLoad=\"1\"/><definedNames>")));
    EXPECT_EQ(20, book.cell(0, 0).number);
    EXPECT_EQ(10, book.cell(1, 0).number);
}

TEST(ChartWorkbook, copiedFormulasNameOtherCellsButKeepTheirWords)
{
    // A reference has one to three letters and a row without a leading zero within the sheet, and
    // isn't part of a longer name. So A01, ABCD1 and Rate.A1 stay, and LOG10 before a bracket is a
    // function. Parts with a $ stay as well: 2:$3 becomes 3:$3. XFD1 and A1048576 lie at the edge,
    // and one step further there is no cell.
    const struct {
        const char *formula, *copied; ///< one cell down and to the right
    } cases[] = {
        { "a1+$B2+C$3+$D$4", "B2+$B3+D$3+$D$4" },
        { "SUM('It''s 2026 A1'!A1:Z9,Straße_1.x!B2)", "SUM('It''s 2026 A1'!B2:AA10,Straße_1.x!C3)" },
        { "\"A1 \"\"B2\"\"\"&C3&\"\"&D4", "\"A1 \"\"B2\"\"\"&D4&\"\"&E5" },
        { "LOG10(A1)+A1B+Rate.A1+A01+ABCD1+A12345678", "LOG10(B2)+A1B+Rate.A1+A01+ABCD1+A12345678" },
        { "XFD1*2+Data!A1048576", "#REF!*2+#REF!" },
        { "SUM(Data!B:B,$C:D,2:$3)&\"B:B\"&SUM(Sales[FY25])", "SUM(Data!C:C,$C:E,3:$3)&\"B:B\"&SUM(Sales[FY25])" },
    };
    for (const auto &c : cases)
        EXPECT_STREQ(c.copied, qUtf8Printable(copiedFormula(QString::fromUtf8(c.formula), 1, 1)));
}

TEST(ChartWorkbook, formulasOfStrangersEndInTime)
{
    // Rows and columns are made to be costly in different ways: B doubles its text in each row, C
    // is a chain of 20000 cells, F1 is one long sum, and E1 asks for the whole sheet, whose last
    // corner is in use.
    constexpr int Chain = 20000;
    QByteArray rows = "<row r=\"1\"><c r=\"A1\"><v>1</v></c><c r=\"B1\" t=\"str\"><f>A1</f><v>1</v></c>"
                      "<c r=\"E1\"><f>UNKNOWN(A1:XFD1048576)</f><v>1</v></c><c r=\"F1\"><f>1" + QByteArray("+1").repeated(Chain) + "</f><v>1</v></c></row>";
    for (int row = 2; row <= Chain; ++row) {
        const QByteArray own = QByteArray::number(row), last = QByteArray::number(row - 1);
        rows += "<row r=\"" + own + "\">";
        if (row < 60) // each twice as long as the one before
            rows += "<c r=\"B" + own + "\" t=\"str\"><f>B" + last + "&amp;B" + last + "</f><v>1</v></c>";
        rows += "<c r=\"C" + own + "\"><f>C" + last + "</f><v>1</v></c></row>";
    }
    Workbook book;
    ASSERT_TRUE(book.read(foreignBook(rows + "<row r=\"1048576\"><c r=\"XFD1048576\"><v>1</v></c></row>")));
    const QString sheet = QStringLiteral("Data");
    const Workbook before = book;
    book.set(sheet, 0, 0, 23);
    book.calculate(before);
    // B1 is 23, so B2 is 2323. B59 would be 23 written 2^58 times, which no memory holds, so it
    // has to end in an error long before. This error is an answer, which is why E1 alone counts as
    // outdated.
    EXPECT_EQ(QStringLiteral("2323"), book.cell(1, 1).text);
    EXPECT_EQ(QStringLiteral("#VALUE!"), book.cell(58, 1).text);
    EXPECT_EQ(QStringList(QStringLiteral("E1")), book.outdatedCells(sheet));
    // The loop closes after 20000 steps: C1 would ask for the end of the chain, which leads back
    // to C1. Finding that has to work at this depth as well.
    EXPECT_FALSE(book.setFormula(sheet, 0, 2, QStringLiteral("C%1").arg(Chain))) << "which asks for this cell, far behind";
}

/// Sheets with three series, each under its heading.
static Workbook bookOf(const std::vector<std::pair<const char *, const char *>> &sheets)
{
    const QByteArray space = "xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\" "
                             "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"";
    const QString relation = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/");
    QByteArray file, list;
    QBuffer buffer(&file);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    opc::Relationships ways;
    int count = 0;
    for (const auto &[name, heading] : sheets) {
        // The number of the sheet serves for its part, its id and also for the values in its
        // cells. Tests can therefore tell from a single value which sheet a chart has taken.
        const QByteArray number = QByteArray::number(++count);
        QByteArray names, values;
        for (const char column : { 'B', 'C', 'D' }) {
            // Columns B to D give the digits 1 to 3, so the headings read Series 1, Series 2 and
            // Series 3. The texts stand in the cells themselves, as this package has neither
            // shared texts nor styles.
            names += QByteArray("<c r=\"") + column + "1\" t=\"inlineStr\"><is><t>" + heading + ' ' + char(column - 'A' + '0') + "</t></is></c>";
            values += QByteArray("<c r=\"") + column + "2\"><v>" + number + "</v></c>";
        }
        writer.add(QLatin1String("xl/worksheets/sheet" + number + ".xml"), QStringLiteral("application/xml"),
            "<worksheet " + space + "><sheetData><row r=\"1\">" + names + "</row><row r=\"2\">" + values + "</row></sheetData></worksheet>");
        ways.append({ QLatin1String("rId" + number), relation + QLatin1String("worksheet"), QLatin1String("xl/worksheets/sheet" + number + ".xml"), false });
        list += QByteArray("<sheet name=\"") + name + "\" sheetId=\"" + number + "\" r:id=\"rId" + number + "\"/>";
    }
    writer.add(QStringLiteral("xl/workbook.xml"), QStringLiteral("application/xml"), "<workbook " + space + "><sheets>" + list + "</sheets></workbook>");
    writer.setRelationships(QStringLiteral("xl/workbook.xml"), ways);
    opc::Relationships first;
    first.append({ first.freeId(), relation + QLatin1String("officeDocument"), QStringLiteral("xl/workbook.xml"), false });
    writer.setRelationships(QString(), first);
    writer.finish();
    Workbook book;
    EXPECT_TRUE(book.read(file));
    return book;
}

// Each week's file had a sheet of its own, and the chart went on showing the first week.
TEST(ChartWorkbook, chartsFindTheirSheetUnderAnotherName)
{
    // A single sheet is taken even with other headings. Among several, one is taken if it alone
    // has the headings of the chart; with two such sheets there is no telling, and the chart stays
    // with what it has. A sheet that still has the old name wins over one with the right headings,
    // as Sheet1 does in the last case.
    const struct {
        std::vector<std::pair<const char *, const char *>> sheets;
        int found; ///< from 1; 0: none
    } cases[] = { { { { "Week 2", "Team" } }, 1 }, { { { "Notes", "x" }, { "Week 2", "Series" } }, 2 }, { { { "Week 2", "Series" }, { "Week 3", "Series" } }, 0 }, { { { "Purchase", "Series" }, { "Sheet2", "Others" } }, 0 },
        { { { "Notes", "x" }, { "Costs", "Team" } }, 0 }, { { { "Week 2", "Series" }, { "Sheet1", "Team" } }, 2 } };
    for (const auto &c : cases) {
        Workbook examples;
        const auto root = newChart(ColumnClustered, examples);
        const QByteArray before = root->toMarkup();
        const Workbook book = bookOf(c.sheets);
        EXPECT_EQ(c.found > 0, followSheet(*root, book)) << c.sheets.front().first;
        if (c.found)
            refreshValues(*root, book);
        else
            EXPECT_EQ(before, root->toMarkup());
        // The found sheet shows its own number, as bookOf fills it with that. 3.2 is the first
        // value of a new chart, which has to be left in place when no sheet was found.
        EXPECT_EQ(c.found ? c.found : 3.2, read(root->toMarkup()).groups[0].series[0].values[0]) << c.sheets.front().first;
    }
    Workbook examples;
    const auto root = newChart(ColumnClustered, examples);
    // Now the chart refers to two missing sheets, Plan and the one of the new chart. A single
    // sheet can't stand for both of them, so nothing may be changed.
    seriesOf(*root)[0]->find("c:val/c:numRef/c:f")->setText(QStringLiteral("Plan!$B$2:$B$5"));
    EXPECT_FALSE(followSheet(*root, bookOf({ { "Week 2", "Series" } }))) << "two sheets aren't one";
    seriesOf(*root)[0]->find("c:tx/c:strRef/c:f")->setText(QStringLiteral("Plan!$B$1"));
    seriesOf(*root)[1]->find("c:tx/c:strRef/c:strCache/c:pt/c:v")->setText(QStringLiteral("Renamed"));
    // Sheet1 is there, so just Plan has to be found. Its one heading is enough for Plan 2, and the
    // renamed second series doesn't stand in the way. The new name has a blank and needs quotes in
    // the formula.
    EXPECT_TRUE(followSheet(*root, bookOf({ { "Sheet1", "Series" }, { "Plan 2", "Series" } })));
    EXPECT_EQ("'Plan 2'!$B$2:$B$5", seriesOf(*root)[0]->find("c:val/c:numRef/c:f")->text().toStdString());
}

// Charts of ranges that grow by themselves went on showing the first weeks.
TEST(ChartWorkbook, chartsFollowNamesOfCells)
{
    // The cells B2 to B4 hold 1, 2 and 3 below a heading. COUNTA counts the heading too, so 4 - 1
    // = 3 rows from B2 on; COUNT counts numbers alone and needs no such step. A name that belongs
    // to the sheet comes before the general one, so the third case shows 2 and 3. A name for
    // itself, or none, leaves the chart as it was.
    const struct {
        const char *formula, *names;
        std::vector<double> shown;
    } cases[] = {
        { "[0]!Sales", "<definedName name=\"Sales\">Data!$B$2:$B$3</definedName>", { 1, 2 } },
        { "'week.xlsx'!sales", "<definedName name=\"Sales\">Data!$B$2,Data!$B$4</definedName>", { 1, 3 } },
        { "[week.xlsx]Data!Sales", "<definedName name=\"Sales\">Data!$B$2</definedName><definedName name=\"Sales\" localSheetId=\"0\">Data!$B$3:$B$4</definedName>", { 2, 3 } },
        { "Data!Sales", "<definedName name=\"Sales\">OFFSET(Data!$B$1,1,0,COUNTA(Data!$B:$B)-1,1)</definedName>", { 1, 2, 3 } },
        { "Data!Sales", "<definedName name=\"Weeks\">OFFSET(Data!$A$1,1,0,COUNT(Data!$B:$B))</definedName><definedName name=\"Sales\">OFFSET(Weeks,0,1)</definedName>", { 1, 2, 3 } },
        { "Data!Sales", "<definedName name=\"Sales\">Data!$B$2:INDEX(Data!$B:$B,COUNTA(Data!$B:$B))</definedName>", { 1, 2, 3 } },
        { "Data!Sales", "<definedName name=\"Sales\">Sales</definedName>", {} },
        { "Data!Sales", "<definedName name=\"Costs\">Data!$B$2</definedName>", {} },
    };
    for (const auto &c : cases) {
        Workbook examples, book;
        const auto root = newChart(ColumnClustered, examples);
        for (const int other : { 1, 2 })
            removeSeries(*root, other);
        // With the heading and the categories gone, the values hold the one reference that is left
        // in the series. What followSheet answers at the end then depends on the name alone.
        for (const char *name : { "c:tx", "c:cat" })
            seriesOf(*root)[0]->remove(name);
        Node &values = *seriesOf(*root)[0]->find("c:val");
        const std::vector<double> before = read(root->toMarkup()).groups[0].series[0].values;
        values.find("c:numRef/c:f")->setText(QString::fromUtf8(c.formula));
        ASSERT_TRUE(book.read(foreignBook("<row r=\"1\"><c r=\"B1\" t=\"str\"><v>Sales</v></c></row><row r=\"2\"><c r=\"B2\"><v>1</v></c></row><row r=\"3\"><c r=\"B3\"><v>2</v></c></row><row r=\"4\"><c r=\"B4\"><v>3</v></c></row>", {}, {}, c.names)));
        refreshValues(*root, book);
        EXPECT_EQ(c.shown.empty() ? before : c.shown, read(root->toMarkup()).groups[0].series[0].values) << c.names;
        // The chart has to go on referring to the name and not to the cells found today, or it
        // would stop following when the range grows.
        EXPECT_EQ(QString::fromUtf8(c.formula), values.find("c:numRef/c:f")->text());
        EXPECT_EQ(!c.shown.empty(), followSheet(*root, book)) << c.names;
    }
}
