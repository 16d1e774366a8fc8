/*
 * Lays out short Chinese paragraphs under different rules and compares where their first line
 * ends. Only the rules and the text change from case to case; size, font and width stay.
 */
#include "core/text/text_layout.h"

#include <gtest/gtest.h>

TEST(LineEnds, followTheRulesOfTheParagraph)
{
    // The comma is the fifth character, just behind what fits. If it may neither begin a line nor
    // hang, 丁 goes down with it and three remain; if 丁 may not begin one either, 丙 follows and two
    // remain.
    const QString usual = QStringLiteral("甲乙丙丁、戊己庚");
    const struct {
        const char *what;
        bool kinsoku, hanging;
        const char16_t *notFirst, *notLast;
        int first; ///< length of the first line; four characters and a bit fit
        QString text {};
    } cases[] = {
        { "commas go with what they follow", true, false, u"", u"", 3 },
        { "or hang over the edge", true, true, u"", u"", 5 },
        { "or begin the line when there are no rules", false, false, u"", u"", 4 },
        { "own characters that may not begin a line", true, false, u"丁", u"", 2 },
        { "own characters that may not end a line", true, false, u"", u"丙", 2 },
        { "lines end before quotes", true, false, u"", u"", 4, QStringLiteral("甲乙丙丁“戊己”庚辛") },
        { "and behind them", true, false, u"", u"", 4, QStringLiteral("“甲乙”丙丁戊己") },
        { "also when two dashes share a sign", true, false, u"", u"", 4, QStringLiteral("——甲乙“戊己”庚辛") },
        { "but not beside those of Latin words", true, false, u"", u"", 2, QStringLiteral("甲乙word“word”") },
    };
    for (const auto &c : cases) {
        // Cases without a text of their own take the usual one.
        const QString text = c.text.isEmpty() ? usual : c.text;
        TxParaSource source;
        source.text = text;
        TxCharFormat format;
        format.size = 400;
        source.formats = { format };
        TxSegment segment;
        segment.length = text.size();
        segment.family = "Noto Sans CJK SC";
        source.segments = { segment };
        // This makes 1760: four characters of 400 take 1600, and a fifth would reach 2000.
        source.width = 400 * 4.4;
        source.para.kinsoku = c.kinsoku;
        source.para.hanging = c.hanging;
        source.para.notFirst = QString::fromUtf16(c.notFirst);
        source.para.notLast = QString::fromUtf16(c.notLast);
        const TxParagraph paragraph(source);
        // The message names the rule, as many cases share the same text.
        EXPECT_EQ(c.first, paragraph.lines().front().length) << c.what;
    }
}
