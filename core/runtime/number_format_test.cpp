/*
 * Holds number patterns, guessed text encodings, sleep inhibition and the region's decimal sign to
 * known results. Several tests walk a table of inputs and expected texts, and many name the
 * failing pattern or codec in the message. Dates are checked against one fixed moment in a row of
 * patterns. The encoding test makes a round trip: known text becomes bytes, the page is guessed
 * from these alone, and the decoded text must equal the first. The last test changes the
 * environment and the language, which the whole process shares, so it has to put them back.
 */
#include "core/runtime/dirs.h"
#include "core/runtime/encoding.h"
#include "core/runtime/inhibit_sleep.h"
#include "core/runtime/number_format.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QTextCodec>

TEST(NumberFormat, numbers)
{
    // Rounding goes by the decimal digits as written: the double nearest to 1.005 lies just below
    // it, yet "0.00" must give 1.01. Commas after the last digit divide by a thousand each, so
    // "#,##0," makes 1234567 into 1234.567 and shows 1,235. A negative value that rounds to
    // nothing loses its sign, as -0.2 with "0" does. The last cases are unfinished patterns, which
    // must still give some text.
    const struct { const char *pattern; double value; const char *text; } cases[] = {
        { "General", 1234.5, "1234.5" }, { "General", 0.1 + 0.2, "0.3" }, { "General", 1e15, "1E+15" }, { "General", -7, "-7" },
        { "0", 2.5, "3" }, { "0", -0.2, "0" }, { "000", 7, "007" }, { "#", 0, "" }, { "0.00", 1234.567, "1234.57" },
        { "#,##0", 1234567, "1,234,567" }, { "#,##0.00", -1234.5, "-1,234.50" }, { "0.0#", 1.5, "1.5" }, { "0.0#", 1.256, "1.26" },
        { "0%", 0.256, "26%" }, { "0.0%", 0.256, "25.6%" }, { "#,##0,", 1234567, "1,235" }, { "0.0,,\"M\"", 2500000, "2.5M" }, { "0.0,,", 12450000, "12.5" }, { "0.00", 1.005, "1.01" },
        { "0.00E+00", 12345, "1.23E+04" }, { "0.00E+00", 0.00012, "1.20E-04" }, { "##0.0E+0", 12345, "12.3E+3" }, { "0E+0", 9.99, "1E+1" },
        { "0;(0);\"none\"", -5, "(5)" }, { "0;(0);\"none\"", 0, "none" }, { "[Red]0.0;[Blue]-0.0", -5, "-5.0" },
        { "[>=1000]0.0,\"k\";0", 1500, "1.5k" }, { "[>=1000]0.0,\"k\";0", 15, "15" },
        { "\\x0_)", 5, "x5 " }, { "000-00-0000", 123456789, "123-45-6789" }, { "[$\xE2\x82\xAC-407] #,##0.00", 1234.5, "\xE2\x82\xAC 1.234,50" },
        { "0!.0,", 253000, "25.3" }, { "0!", 5, "5!" }, { "[dbnum7]#", 3, "c" }, { "[dbnum7]#", 2e9, "2000000000" }, { "[dbnum4]#", 14, "XIV" }, { "[dbnum16]#", 2, "\xE2\x91\xA1" }, { "[dbnum0]#", 12, "12" },
        { "", 5, "" }, { "\"open", 5, "open" }, { "[", 5, "[" }, { "0.", 5, "5." }, { "\\", 5, "" },
    };
    // qPrintable gives bytes in the local encoding, so the UTF-8 escapes of the table need a run
    // where that is UTF-8.
    for (const auto &c : cases)
        EXPECT_STREQ(c.text, qPrintable(NumberFormat(QString::fromUtf8(c.pattern)).format(c.value, QLocale("en_US")))) << c.pattern << ' ' << c.value;
    // The reader keeps the first 1000 signs of a pattern. A million zeros therefore pad the 1 to
    // about a thousand digits, well under the 2000 allowed here.
    EXPECT_LT(NumberFormat(QString(1000000, QLatin1Char('0'))).format(1, QLocale("en_US")).size(), 2000) << "each label would be as long";
}

TEST(NumberFormat, colors)
{
    // A colour belongs to the part that the value picks. With "[<0][ROT](0);[GRÜN]0" the value 0
    // fails the condition of the first part and takes green from the second, while 100 meets
    // ">=100" because equality counts.
    const struct { const char *pattern; double value; std::optional<uint32_t> color; } cases[] = {
        { "#,##0;[Red]-#,##0", -5, 0xFF0000 }, { "#,##0;[Red]-#,##0", 5, {} }, { "[<0][ROT](0);[GR\xC3\x9CN]0", 0, 0xFF00 },
        { "[Blue][>=100]0;0", 100, 0xFF }, { "0.0", 1, {} },
        { "[<0][RED]\"- \"0.0%;[GREEN]\"+ \"0.0%", 5, 0xFF00 },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.color, NumberFormat(QString::fromUtf8(c.pattern)).color(c.value)) << c.pattern << ' ' << c.value;
}

TEST(NumberFormat, datesAndTimes)
{
    // The 600 milliseconds show where rounding happens: "hh:mm:ss" goes up to 14:07:10, but
    // "mm:ss.0" keeps 09.6. For "[h]" all hours since day 0 count: 46086 days * 24 + 14 = 1106078.
    // Thai years are 543 ahead, so 2026 becomes 2569.
    const double moment = timeToDate(QDateTime(QDate(2026, 3, 5), QTime(14, 7, 9, 600)));
    const struct { const char *pattern; const char *text; } cases[] = {
        { "yyyy-mm-dd", "2026-03-05" }, { "m/d/yy", "3/5/26" }, { "dddd, d mmmm yyyy", "Thursday, 5 March 2026" },
        { "ddd mmm", "Thu Mar" }, { "mmmmm", "M" }, { "h:mm AM/PM", "2:07 PM" }, { "hh:mm:ss", "14:07:10" }, { "mm:ss.0", "07:09.6" },
        { "h:mm A/P", "2:07 P" }, { "[$-407]d. mmmm yyyy", "5. M\xC3\xA4rz 2026" }, { "[h]:mm", "1106078:07" },
        { "yyyy\"\xE5\xB9\xB4\"m\"\xE6\x9C\x88\"d\"\xE6\x97\xA5\"", "2026\xE5\xB9\xB4" "3\xE6\x9C\x88" "5\xE6\x97\xA5" },
        { "[$-41E]d/m/bbbb", "5/3/2569" }, { "[$-107041E]d.m.yyyy", "5.3.2569" }, { "[$-419]d mmmm", "5 \xD0\xBC\xD0\xB0\xD1\x80\xD1\x82\xD0\xB0" },
        { "[$-419]mmmm yyyy", "\xD0\xBC\xD0\xB0\xD1\x80\xD1\x82 2026" },
    };
    for (const auto &c : cases)
        EXPECT_STREQ(c.text, qPrintable(NumberFormat(QString::fromUtf8(c.pattern)).format(moment, QLocale("en_US")))) << c.pattern;
    // The last moment of a day is not the next day's hour 24.
    EXPECT_EQ("1900-01-01 00:00", NumberFormat("yyyy-mm-dd hh:mm").format(2 - 1e-9, QLocale::c()));
    // A value that no date can show gives eight hash signs, though this pattern has just four
    // letters.
    EXPECT_EQ("########", NumberFormat("yyyy").format(-1, QLocale::c()));
    EXPECT_EQ("########", NumberFormat("yyyy").format(1e300, QLocale::c()));
}

// Writes text in the given code page, as the bytes that the guess is to work on. Only the three
// Unicode pages have a fixed name; 936 and 950 map to Chinese codecs, and other numbers become
// names such as "windows-1252".
static QByteArray encoded(const QString &text, int page)
{
    const char *name = page == CodePageUtf8 ? "UTF-8" : page == CodePageUtf16 ? "UTF-16LE" : page == CodePageUtf16Big ? "UTF-16BE" : nullptr;
    const QByteArray own = page == 936 ? "GB18030" : page == 950 ? "Big5" : "windows-" + QByteArray::number(page);
    // IgnoreHeader keeps the codec from writing a byte order mark, which would give the page away
    // without any guess.
    QTextCodec::ConverterState state(QTextCodec::IgnoreHeader);
    return QTextCodec::codecForName(name ? name : own)->fromUnicode(text.constData(), text.size(), &state);
}

TEST(Encoding, isGuessedFromTheText)
{
    const QString german = QString::fromUtf8("Größere Übungen für Fußgänger über die schöne Straße. Änderungen möglich.");
    const QString chinese = QString::fromUtf8("演示文稿可以包含文字、图片和动画。每一页都可以使用不同的版式，并且可以随时修改。");
    const QString russian = QString::fromUtf8("Презентация может содержать текст, рисунки и анимацию. Каждый слайд можно изменить.");
    const struct { QString text; int page; } cases[] = {
        { german, CodePageUtf8 }, { german, 1252 }, { german, CodePageUtf16 }, { german, CodePageUtf16Big },
        { chinese, 936 }, { chinese, 950 }, { russian, 1251 }, { "plain", CodePageUtf8 },
    };
    for (const auto &c : cases) {
        // Big5 has no room for many simplified characters, so page 950 gets a sentence in
        // traditional ones; otherwise the round trip would lose text.
        const QString text = c.page == 950 ? QString::fromUtf8("簡報可以包含文字、圖片和動畫。每一頁都可以使用不同的版面配置，並且可以隨時修改。") : c.text;
        const QByteArray bytes = encoded(text, c.page);
        const int page = _XCorrectGuessEncoding(_XGuessEncoding(bytes.constData(), bytes.size()));
        EXPECT_EQ(c.page, page);
        EXPECT_EQ(text, textFromCodePage(bytes, page));
    }
    // A headline is all that some pages have.
    constexpr struct {
        const char *codec, *text;
    } few[] = { { "GB18030", "中文标题测试" }, { "GB18030", "Report 2024 测试" }, { "Shift_JIS", "会議資料" }, { "Shift_JIS", "売上報告" }, { "Big5", "會議資料" },
        { "EUC-KR", "회의 자료" }, { "windows-1252", "Don’t worry" }, { "windows-1252", "Größe" }, { "windows-1251", "План работы" } };
    // Here no encoding is named, so the bytes have to tell. "Don’t worry" has a single byte beyond
    // ASCII, 0x92 for the apostrophe.
    for (const auto &c : few)
        EXPECT_STREQ(c.text, qPrintable(textOfWebPage(QTextCodec::codecForName(c.codec)->fromUnicode(QString::fromUtf8(c.text))))) << c.codec;
    // The encoding named in the XML declaration must be followed. section() drops everything up to
    // the first ">", so only the text after the declaration is compared.
    EXPECT_EQ(QString::fromUtf8("Łódź, żółć"),
        textOfWebPage(R"(<?xml version="1.0" encoding="windows-1250"?>)" + QTextCodec::codecForName("windows-1250")->fromUnicode(QString::fromUtf8("Łódź, żółć"))).section(QLatin1Char('>'), 1));
    // Pages without a mark at their start, and hardly any letter of ours.
    const QString page = QStringLiteral("<p>") + chinese + chinese + QStringLiteral("</p>");
    for (const int wide : { CodePageUtf16, CodePageUtf16Big }) {
        const QByteArray bytes = encoded(page, wide);
        EXPECT_EQ(page, textOfWebPage(bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF") ? bytes.mid(2) : bytes));
    }
    // In UTF-7 "+APYA3w-" holds the UTF-16 units 00F6 and 00DF, "öß", and "+-" is a plain plus
    // sign.
    EXPECT_EQ(QString::fromUtf8("Größe 1+1"), textOfWebPage("Gr+APYA3w-e 1+-1", "utf-7"));
    // Cut in the middle of a sign.
    const QByteArray cut = german.toUtf8().left(3);
    // The three bytes are "G", "r" and 0xC3, the first half of "ö". Such an open end must not
    // count against UTF-8.
    EXPECT_EQ(CodePageUtf8, _XGuessEncoding(cut.constData(), cut.size()));
    EXPECT_EQ("a", textFromCodePage("\xEF\xBB\xBF" "a", CodePageUtf8));
}

TEST(InhibitSleep, doesWithoutADesktop)
{
    // Nothing is asserted: the test passes if making the object and destroying it at the end of
    // the scope both go through.
    const KInhibitSleep show("Slide show");
}

TEST(NumberFormat, patternsAreWrittenWithTheSignsOfALanguage)
{
    // Only signs that act as point or group change. Points between date letters stay, as does
    // whatever stands in quotes, in brackets or after a backslash.
    const struct {
        const char *pattern, *german;
    } cases[] = { { "#,##0.00", "#.##0,00" }, { "0.0%", "0,0%" }, { "dd.mm.yyyy", "dd.mm.yyyy" }, { "mm:ss.0", "mm:ss,0" }, { "0.0,,\" Mio., 1.0\"", "0,0..\" Mio., 1.0\"" },
        { "#,##0 [$.0,0]\\.0;General", "#.##0 [$.0,0]\\.0;General" } };
    for (const auto &c : cases) {
        const QString pattern = QString::fromLatin1(c.pattern), german = QString::fromLatin1(c.german);
        EXPECT_EQ(german, localPattern(pattern, QLocale(QLocale::German)));
        EXPECT_EQ(pattern, patternOfLocal(german, QLocale(QLocale::German)));
        EXPECT_EQ(pattern, localPattern(pattern, QLocale(QLocale::English)));
    }
    // "!." is a point that only gets printed. The last comma makes 253000 into 253, and the point
    // stands before its last digit: 25.3.
    const QString tenThousands = patternOfLocal(QString::fromUtf8("0!.0,\"万\""), QLocale(QLocale::Chinese));
    EXPECT_EQ(QString::fromUtf8("25.3万"), NumberFormat(tenThousands).format(253000, QLocale(QLocale::Chinese)));
    // The space between the "#" signs groups digits and becomes a comma; the one before "%" is
    // text and stays.
    EXPECT_EQ(QStringLiteral("#,##0.0 %"), patternOfLocal(QStringLiteral("# ##0,0 %"), QLocale(QLocale::French)));
}

TEST(NumberFormat, amountsAreThoseOfTheRegionWithAnyMenus)
{
    // LC_ALL outranks LC_NUMERIC, so it is emptied, or a machine that sets it would decide the
    // decimal sign. EXPECT goes on after a failure, so the lines that restore both values are
    // still reached.
    const QByteArray all = qgetenv("LC_ALL"), before = qgetenv("LC_NUMERIC");
    qputenv("LC_ALL", {});
    qputenv("LC_NUMERIC", "de_DE.UTF-8");
    zrt::i18n::setLanguage({});
    EXPECT_EQ(QLatin1Char(','), currentLocale().decimalPoint());
    zrt::i18n::setLanguage("en_US");
    EXPECT_EQ(QLatin1Char('.'), currentLocale().decimalPoint()) << "chosen in the program";
    qputenv("LC_ALL", all);
    qputenv("LC_NUMERIC", before);
    zrt::i18n::setLanguage({});
}
