/*
 * Pins down the text helpers by fixed examples: counted strings, formatting, bounded buffers and
 * number reading. The tests share no state and may run in any order. Expected results are written
 * out in full, so a changed rounding or cutting rule fails at its own line.
 */
#include "core/base/strings.h"

#include <gtest/gtest.h>

#include <climits>

using zbase::wformat;

TEST(Strings, bstrKeepsItsLength)
{
    // The length is given because the zero in the middle would otherwise end the text after one
    // unit.
    BSTR text = SysAllocStringLen(u"a\0b", 3);
    EXPECT_EQ(3u, SysStringLen(text));
    EXPECT_EQ(6u, SysStringByteLen(text));
    EXPECT_EQ(0u, reinterpret_cast<uintptr_t>(text) % 8);
    // The new text may lie inside the old one.
    EXPECT_TRUE(SysReAllocString(&text, text + 2));
    EXPECT_EQ(QStringLiteral("b"), bstrToQString(text));
    SysFreeString(text);
    EXPECT_EQ(0u, SysStringLen(nullptr));
}

TEST(Strings, formatsLikePrintf)
{
    EXPECT_EQ("Slide 3 of 12", wformat(u"Slide %d of %d", 3, 12));
    EXPECT_EQ("12 Folien, Nr. 3", wformat(u"%2$d Folien, Nr. %1$d", 3, 12));
    // The int -1 prints as eight f because FormatValue keeps a width of 4 bytes for it.
    EXPECT_EQ("[   7|7   |007|-07|+7|ffffffff|0X2A]", wformat(u"[%4d|%-4d|%03d|%03d|%+d|%x|%#X]", 7, 7, 7, -7, 7, -1, 42));
    EXPECT_EQ("50% ab A 2.50", wformat(u"%d%% %.2s %c %.2f", 50, u"abc", u'A', 2.5));
    // Translations with wrong placeholders must not read what isn't there.
    EXPECT_EQ("x 5 %s %", wformat(u"%s %d %s %", u"x", 5));
    EXPECT_EQ("abc", wformat(u"%d", u"abc"));
    EXPECT_EQ("-9223372036854775808", wformat(u"%lld", int64_t(LLONG_MIN)));
}

TEST(Strings, buffersAreCutAndEnded)
{
    // Starts without a zero, so only the calls can end the text; three units fit beside it.
    WCHAR buffer[4] = { 'x', 'x', 'x', 'x' };
    EXPECT_FALSE(wcsncpy_s(buffer, 4, u"abcdef"));
    EXPECT_EQ(0, wcscmp(buffer, u"abc"));
    EXPECT_FALSE(wcscat_s(buffer, 4, u"d"));
    EXPECT_EQ(-1, _snwprintf(buffer, 4, u"%d", 12345));
    EXPECT_EQ(0, _wcsicmp(u"ÄRGER.PPTX", u"ärger.pptx"));
    EXPECT_LT(_wcsicmp(u"a", u"b"), 0);

    WCHAR folder[40], name[40], extension[40];
    _wsplitpath_s(u"C:\\my.folder\\deck.v2.pptx", nullptr, 0, folder, 40, name, 40, extension, 40);
    EXPECT_EQ("C:/my.folder/|deck.v2|.pptx", toQString(folder) + '|' + toQString(name) + '|' + toQString(extension));
    // The point in a.b belongs to the folder, so the extension stays empty.
    _wsplitpath_s(u"/a.b/deck", nullptr, 0, nullptr, 0, name, 40, extension, 40);
    EXPECT_EQ("deck|", toQString(name) + '|' + toQString(extension));
}

TEST(Strings, numbersAreReadWithoutLocale)
{
    const WCHAR *end = nullptr;
    const WCHAR *text = u" -1.5e2x";
    EXPECT_EQ(-150, wcstod(text, &end));
    EXPECT_EQ(u'x', *end);
    EXPECT_EQ(INT_MAX, wcstol(u"99999999999", nullptr, 10));
    // 5 * 1 / 2 is 2.5 and becomes 3, -2.5 becomes -3. INT_MAX * 2 / 2 fits again only after the
    // division.
    const struct { int32_t number, up, down, answer; } cases[] = {
        { 5, 1, 2, 3 }, { -5, 1, 2, -3 }, { 5, 1, -2, -3 }, { INT_MAX, 2, 2, INT_MAX }, { 1, 1, 0, -1 }, { INT_MAX, 2, 1, -1 },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.answer, MulDiv(c.number, c.up, c.down)) << c.number;
}
