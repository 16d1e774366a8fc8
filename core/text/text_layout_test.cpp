/*
 * Checks how texts are laid out and painted: where lines end, where carets and selections stand,
 * which fonts and capitals are chosen, and whether pages in documents look like the picture on the
 * screen. Most layout tests put a string into a stream through the small Text helper, merge
 * formats into it, and read carets, lines and pieces from the cache that a layout returns. Later
 * layouts may be handed an earlier cache, so several tests compare what was reused with what a
 * fresh layout gives. The tests of blocks skip the stream: they paint a run on an image or a PDF
 * page and then count pixels or read the page back with pdftoppm and pdftotext, which must be
 * installed. Lengths in layouts are twentieths of a point, and a width of 0 means that nothing
 * wraps.
 */
#include "core/text/text_layout.h"

#include "core/base/budget.h"
#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/text_warp.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"
#include "core/store/block.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"
#include "core/text/joined_letters.h"
#include "core/text/letter_case.h"
#include "core/text/math_face.h"
#include "core/text/stranger_font_for_tests.h"
#include "core/text/text_block.h"
#include "core/text/text_estimate.h"
#include "core/text/text_painter.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QElapsedTimer>
#include <QImage>
#include <QPainter>
#include <QPdfWriter>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <ctime>
#include <functional>
#include <random>

namespace {

// Owns a stream that belongs to no document. The stream holds one character more than the string
// it was made from, the last paragraph's mark, so tests that mean only the typed letters use
// GetLength() - 1.
class Text {
public:
    explicit Text(const QString &text)
    {
        // The cast is needed to give the null pointer a type, since createAtom has to know which
        // kind of argument it passes on.
        zav::createAtom(static_cast<IKDataLayer *>(nullptr), stream.put());
        stream->InsertText(0, 0, wstr(text), text.size(), nullptr, 0);
    }
    // Merges the given values into the letters of the range. A new bag is filled at each call, so
    // properties that are not listed keep what earlier calls gave them.
    void format(int start, int length, std::initializer_list<std::pair<uint32_t, int>> values)
    {
        zav::KPropertyBagRef bag(getDefaultTextPropTable());
        for (const auto &value : values)
            bag.set(value.first, value.second);
        stream->SetTextPropEx({ start, length }, bag.get(), TxMerge, 0, 0, nullptr);
    }
    // Works as format() does, but for paragraphs: a range of one letter is enough to reach the
    // whole paragraph around it. Because values are merged, a left indent of 700 set after a first
    // indent of -400 leaves the latter in force, and the first line begins at 300.
    void paragraphs(int start, int length, std::initializer_list<std::pair<uint32_t, int>> values)
    {
        zav::KPropertyBagRef bag(getDefaultParaPropTable());
        for (const auto &value : values)
            bag.set(value.first, value.second);
        stream->SetParaProp({ start, length }, bag.get(), TxMerge, 0, 0);
    }
    // Lays out the stream as it is now. With an earlier cache, paragraphs that did not change may
    // be taken from it; without one everything is made anew, which tests use as the truth to
    // compare with.
    std::shared_ptr<ZavRenderCache> layOut(double width, const ZavRenderCache *earlier = nullptr)
    {
        TxLayout layout;
        layout.width = width;
        return layout.layOut(stream.get(), earlier);
    }
    /// The text with a bar at each line's start.
    std::string lines(double width)
    {
        const auto cache = layOut(width);
        QString text = stream->text();
        // Goes from the last line to the first, because each bar moves all that stands behind it
        // and the starts of earlier lines must stay valid. The first line gets no bar.
        for (int i = int(cache->lines().size()) - 1; i > 0; --i)
            text.insert(cache->lineStart(i), '|');
        // Paragraph marks go away, so a new paragraph shows as a bar only, while a line break
        // within a paragraph stays visible as \v before its bar.
        return text.replace('\r', "").toStdString();
    }
    // Open to the tests, which edit it directly between two layouts.
    zbase::tv_stdptr<KTextStreamBase> stream;
};

}

TEST(TextLayout, linesEndBetweenWords)
{
    // The space stays at the end of the line it follows, so the next line begins with a letter.
    EXPECT_EQ("one two |three", Text("one two three").lines(1600));
    EXPECT_EQ("one two three", Text("one two three").lines(0)); // no wrapping
    EXPECT_EQ("one\v|two|three", Text("one\vtwo\rthree").lines(0));
    // A word that is too long is cut.
    EXPECT_NE("incomprehensibilities", Text("incomprehensibilities").lines(1000));
    // One that is too long by a hair isn't, nor one whose last letter only leans out.
    Text wide("wide");
    // Laid out without wrapping, the natural width is exactly what the word needs. One percent
    // less must still do, five percent less must not.
    const double room = wide.layOut(0)->naturalWidth();
    EXPECT_EQ("wide", wide.lines(room * 0.99));
    EXPECT_NE("wide", wide.lines(room * 0.95));
    Text closed("{wide}");
    EXPECT_EQ("{wide}", closed.lines(closed.layOut(0)->naturalWidth() * 0.99));
    // A number has as many figures in a line as it has room for.
    EXPECT_EQ("8.00|0", Text("8.000").lines(Text("8.00").layOut(0)->naturalWidth() + 20));
    // Closing marks don't begin a line.
    const std::string chinese = Text(QString::fromUtf8("中文排版测试。")).lines(6 * 360 + 20);
    EXPECT_EQ(std::string::npos, chinese.find("|。")) << chinese;
}

TEST(TextLayout, firstLinesNeverHangOutOfTheirFrame)
{
    Text text("word");
    // 100 - 400 would be -300, left of the frame, so the line has to begin at 0.
    text.paragraphs(0, 4, { { Pap::LeftIndent, TxIndent::twips(100) }, { Pap::FirstIndent, TxIndent::twips(-400) } });
    EXPECT_EQ(0, text.layOut(5000)->caret(0).x());
    // Only the left indent changes, the first indent is still -400: 700 - 400 = 300.
    text.paragraphs(0, 4, { { Pap::LeftIndent, TxIndent::twips(700) } });
    EXPECT_EQ(300, text.layOut(5000)->caret(0).x());
    // Nor do they begin where no letter has room: only other programs would show what stands there.
    text.paragraphs(0, 4, { { Pap::FirstIndent, TxIndent::twips(4000) } });
    // 700 + 4000 = 4700 leaves 300 of the 5000 for letters, which is enough to begin there.
    EXPECT_EQ(4700, text.layOut(5000)->caret(0).x());
    // Here the same place is the very edge, so the first indent is dropped and the line begins at
    // the left indent.
    EXPECT_EQ(700, text.layOut(4700)->caret(0).x());
}

// Compares long texts with their first 3000 letters. Layout may treat long paragraphs in portions,
// and the seams must not show in where lines end.
TEST(TextLayout, longTextsEndTheirLinesAsShortOnesDo)
{
    // Words of one length: each line but the last has the same number of them.
    QString words;
    for (int i = 0; i < 5000; ++i)
        words += "word ";
    const QChar lineBreak(QChar::LineSeparator); // one short line among long ones held the window for ever
    // Four kinds of text: words, one endless word, one with a single space at 9000, and one whose
    // breaks at 494 and 498 leave a line of just three letters.
    for (const QString &text : { words, QString(20000, 'w'), QString(20000, 'w').replace(9000, 1, " "),
             QString(20000, 'w').replace(494, 1, lineBreak).replace(498, 1, lineBreak) }) {
        Text whole(text), start(text.left(3000));
        const auto all = whole.layOut(7000), some = start.layOut(7000);
        int end = 0;
        for (int i = 0; i < int(all->lines().size()); ++i) {
            // Lines must adjoin: each starts where the one before it ended, without a letter lost
            // or counted twice.
            ASSERT_EQ(all->lineStart(i), end) << i;
            end = all->lineStart(i) + all->lineBox(i).length;
            // The last line of the shorter text ends where that text was cut, not where the room
            // ends, so it can't be compared.
            if (i + 1 < int(some->lines().size())) {
                EXPECT_EQ(all->lineBox(i).length, some->lineBox(i).length) << i;
            }
            EXPECT_LE(all->lineBox(i).width, 7000);
        }
        // The one more is the paragraph's mark, which belongs to the last line.
        EXPECT_EQ(end, text.size() + 1);
    }
}

// Goes from position to point and back, through scripts of both directions and across line ends.
TEST(TextLayout, placesAndPointsAgree)
{
    Text text(QString::fromUtf8("Left to right, \u05E9\u05DC\u05D5\u05DD, 中文 and again\rsecond paragraph, long enough for two lines"));
    const auto cache = text.layOut(5000);
    ASSERT_GE(cache->lines().size(), 3u);
    // Steps by clusters, since positions within one have no place of their own. The loop ends only
    // because clusterEnd() lies behind the position it is given.
    for (int pos = 0; pos < text.stream->GetLength(); pos = cache->clusterEnd(pos)) {
        const QRectF caret = cache->caret(pos);
        TxPointHit hit;
        // Asks a little to the right of the caret and at half its height, so that rounding can't
        // lead to the neighbour or to another line.
        cache->hit(QPointF(caret.x() + 1, caret.center().y()), hit);
        // Where writing turns, two positions share a place.
        EXPECT_NEAR(cache->caret(hit.position).x(), caret.x(), 2) << pos;
        // Going to a cluster's end and back must lead to where one came from, or moving by arrow
        // keys would drift.
        EXPECT_EQ(pos, cache->clusterStart(cache->clusterEnd(pos))) << pos;
    }
}

TEST(TextLayout, pointsBesideALineMeanItsStartAndEnd)
{
    // toLeft is the direction of the paragraph, not of its letters: a paragraph that runs to the
    // right may well begin with Hebrew.
    const struct { const char *text; bool toLeft; } cases[] = { { "עד 22:00", true }, { "BBC בעברית", true }, { "العام 1965", true }, { "שלום", true },
        { "12 שלום עד 22:00 BBC 13 בעברית עד 22:00", true }, { "Gate of יפו", false }, { "יפו Gate", false }, { "יפו Gate of יפו, the old יפו", false }, { "Gate", false } };
    for (const auto &c : cases) {
        Text text(QString::fromUtf8(c.text));
        text.paragraphs(0, 1, { { Pap::RightToLeft, c.toLeft } });
        // The wide room and the narrow one are both tried, so that lines which begin or end at a
        // break are asked as well as whole paragraphs.
        for (const double room : { 9000, 2500 }) {
            const auto cache = text.layOut(room);
            for (int i = 0; i < int(cache->lines().size()); ++i) {
                const TxParagraph::Line &box = cache->lineBox(i);
                const double left = box.x, right = box.x + box.width, y = cache->lines()[size_t(i)].top + box.height / 2;
                TxPointHit start, end;
                // Fifty beside the line's box. In a paragraph that runs to the left the start is
                // on the right, so the sides are swapped.
                cache->hit(QPointF(c.toLeft ? right + 50 : left - 50, y), start);
                cache->hit(QPointF(c.toLeft ? left - 50 : right + 50, y), end);
                EXPECT_EQ(cache->lineStart(i), start.position) << c.text << i;
                // The end may be found in front of the spaces that close a line, so whatever lies
                // between it and the line's real end must be blank.
                const QString behind = text.stream->text(end.position, cache->lineEnd(i) - end.position);
                EXPECT_TRUE(behind.trimmed().isEmpty()) << c.text << i << behind.toStdString();
                // The next word comes there, and so does the caret.
                EXPECT_NEAR(c.toLeft ? right : left, cache->caret(start.position).x(), 2) << c.text << i;
                // A position at a break has two places, the end of one line and the start of the
                // next. The second argument asks for the former.
                EXPECT_NEAR(c.toLeft ? left : right, cache->caret(end.position, true).x(), 2) << c.text << i;
            }
        }
    }
}

TEST(TextLayout, typingLaysOutOneParagraph)
{
    Text text("one\rtwo\rthree");
    const auto before = text.layOut(5000);
    // Position 5 lies within "two": "one" and its mark take 0 to 3.
    text.stream->InsertText(5, 0, u"x", 1, nullptr, 0);
    auto after = text.layOut(5000, before.get());
    // Compares pointers, not contents: the same layout object must have been taken over, which
    // shows that the paragraph wasn't laid out again.
    EXPECT_EQ(before->paragraphs()[0].layout, after->paragraphs()[0].layout);
    EXPECT_NE(before->paragraphs()[1].layout, after->paragraphs()[1].layout);
    EXPECT_EQ(before->paragraphs()[2].layout, after->paragraphs()[2].layout);
    // A new paragraph moves those behind it.
    text.stream->InsertParagraph(3);
    const auto last = text.layOut(5000, after.get());
    // The split at 3 adds one paragraph in front, so what was number 2 is now number 3, and its
    // layout is still the same object.
    EXPECT_EQ(after->paragraphs()[2].layout, last->paragraphs()[3].layout);
}

// Makes 2000 random edits and after each one compares the layout that was carried along with one
// made from nothing. Whatever an edit fails to renew in the kept cache shows up as a difference in
// the same round.
TEST(TextLayout, whatIsReadAfterEditsIsWhatIsThere)
{
    // The seed is fixed, so a failure comes back with the same round number.
    std::mt19937 random(1);
    const auto number = [&random](int below) { return int(random() % unsigned(below)); };
    Text text("one\rtwo\rthree\rfour");
    TxLayout layout;
    layout.width = 3000;
    auto kept = layout.layOut(text.stream.get(), nullptr);
    // Set after the first layout only: from here on each cache is the direct successor of the
    // last, with nothing but edits of the stream in between.
    layout.isOnlyEdited = true;
    for (int i = 0; i < 2000; ++i) {
        // end is the place of the last paragraph mark, which no range includes. start may be equal
        // to it, and then the length is 0 and the edit touches no letter.
        const int end = text.stream->GetLength() - 1, start = number(end + 1), length = qMin(number(12), end - start);
        switch (number(6)) {
        case 0: text.stream->InsertText(start, 0, u"some words", 10, nullptr, 0); break;
        case 1: text.stream->InsertParagraph(start); break;
        // Replaces the letters of the range by one; with a length of 0 it only inserts.
        case 2: text.stream->InsertText(start, length, u"x", 1, nullptr, 0); break;
        case 3: text.format(start, length, { { Chp::FontSize, 200 + 100 * number(3) }, { Chp::Bold, number(2) } }); break;
        case 4: text.paragraphs(start, length, { { Pap::Level, number(3) }, { Pap::SpaceBefore, TxParaSpace::twips(number(3)) } }); break;
        case 5: {
            const int counted = text.stream->ensureListEntry({ 3, 1 + number(2), -1 }), list = number(2);
            text.paragraphs(start, length, { { Pap::ListType, list ? int(TxNumberList) : int(TxNoList) }, { Pap::ListId, counted } });
            break;
        }
        }
        // The result becomes the next round's earlier cache, so mistakes would add up instead of
        // being wiped out.
        kept = layout.layOut(text.stream.get(), kept.get());
        // Gets no earlier cache and so can't inherit anything. It has to use the same width, or
        // its lines would differ for that reason alone.
        const auto fresh = text.layOut(layout.width);
        ASSERT_EQ(fresh->paragraphs().size(), kept->paragraphs().size()) << i;
        for (size_t k = 0; k < fresh->paragraphs().size(); ++k)
ASSERT_TRUE(fresh->paragraphs()[k].layout->source().isEqual(kept->paragraphs()[k].layout->source())) << i << ", " << k;
        ASSERT_EQ(fresh->bounds(), kept->bounds()) << i;
        // Takes 500 letters from the front when the text has grown long, which keeps the rounds
        // short. The next round's layout must cope with this cut, too.
        if (end > 600)
            text.stream->InsertText(0, 500, u"", 0, nullptr, 0);
    }
}

// The estimate may say no to a text that has room, as a full layout can then decide, but it must
// not say yes to one that has none. Random texts check the second strictly and the first by
// counting.
TEST(TextLayout, whatSurelyHasRoomHasRoom)
{
    std::mt19937 random(2);
    const auto number = [&random](int below) { return int(random() % unsigned(below)); };
    int known = 0;
    constexpr int Texts = 1000;
    for (int i = 0; i < Texts; ++i) {
        QString words;
        // Five of six signs are letters, and four of five others are spaces. The rest is shared by
        // paragraph marks and long dashes. The length may be 0, so empty texts are tried as well.
        for (int left = number(120); left > 0; --left)
            words += number(6) ? QChar('a' + number(26)) : number(5) ? QChar(' ') : number(2) ? QChar('\r') : QChar(0x2014);
        Text text(words);
        text.format(0, words.size(), { { Chp::FontSize, 200 + number(800) }, { Chp::Bold, number(2) }, { Chp::Spacing, number(100) } });
        // Gives the first half another size, so that lines hold letters of different heights. Half
        // of a single letter is an empty range.
        text.format(0, words.size() / 2, { { Chp::FontSize, 200 + number(800) }, { Chp::Italic, number(2) } });
        text.paragraphs(0, words.size(), { { Pap::LeftIndent, TxIndent::twips(number(900)) }, { Pap::SpaceAfter, TxParaSpace::lines(number(50)) },
            { Pap::LineSpacing, TxLineSpacing::lines(80 + number(50)) }, { Pap::ListType, number(2) ? int(TxBulletList) : int(TxNoList) } });
        TxLayout layout;
        layout.width = 3000 + number(9000);
        const double height = layout.layOut(text.stream.get(), nullptr)->height();
        // One unit less than the true height is already too little, and the estimate must not
        // claim that it is enough.
        EXPECT_FALSE(txIsSurelyWithin(layout, text.stream.get(), height - 1)) << words.toStdString();
        // Twice the height is ample room. A yes counts as one, a no is allowed.
        known += txIsSurelyWithin(layout, text.stream.get(), 2 * height);
    }
    EXPECT_GT(known, Texts / 2) << "else nothing is gained";
}

// The earlier cache was made for a width of 1600 and has two lines. Without a limit these breaks
// have no reason any more, though not one letter of the text has changed.
TEST(TextLayout, linesGrowTogetherWhenNothingBreaksThemAnyMore)
{
    Text text("one two three");
    const auto broken = text.layOut(1600);
    ASSERT_EQ(2u, broken->lines().size());
    EXPECT_EQ(1u, text.layOut(0, broken.get())->lines().size());
}

TEST(TextLayout, spacingCountsInLinesAndPoints)
{
    // Gives the height of two paragraphs of one line each, with letters of 20 points, so that any
    // space between them shows as the difference to the height without values.
    auto height = [](std::initializer_list<std::pair<uint32_t, int>> values) {
        Text text("one\rtwo");
        text.format(0, 8, { { Chp::FontSize, 400 } });
        text.paragraphs(0, 8, values);
        return text.layOut(5000)->height();
    };
    const double single = height({});
    // A line is about 1.22 times as high as its letters are large: 2 * 400 * 1.22 = 976.
    EXPECT_NEAR(2 * 400 * 1.22, single, 30);
    EXPECT_NEAR(single * 1.5, height({ { Pap::LineSpacing, TxLineSpacing::lines(150) } }), 1);
    // A spacing in points replaces the height of the letters instead of multiplying it: two lines
    // of 600 are 1200.
    EXPECT_NEAR(2 * 600, height({ { Pap::LineSpacing, TxLineSpacing::twips(600) } }), 1);
    // Room before the first paragraph doesn't count.
    EXPECT_NEAR(single + 240, height({ { Pap::SpaceBefore, TxParaSpace::twips(240) } }), 1);
    // Half a line of letters of 400 is 400 * 1.2 / 2 = 240. Both paragraphs have this space, but
    // only the one between them counts, not that behind the last.
    EXPECT_NEAR(single + 400 * 1.2 / 2, height({ { Pap::SpaceAfter, TxParaSpace::lines(50) } }), 1);
}

// The paragraph runs to the left while ABC within it runs to the right, so marks can't be made
// from the order of the letters alone.
TEST(TextLayout, selectedLettersAreMarkedWhereTheyStand)
{
    Text text(QString::fromUtf8("שלום (ABC) עולם 12.5%"));
    text.paragraphs(0, 1, { { Pap::RightToLeft, 1 } });
    const auto cache = text.layOut(8000);
    // Adds up all rectangles of a range, since a range that crosses a change of direction may have
    // several.
    const auto widthOf = [&](int start, int length) {
        double width = 0;
        for (const QRectF &rect : cache->rangeRects({ start, length }))
            width += rect.width();
        return width;
    };
    // Four Hebrew letters, a space and the bracket stand before the A.
    const int latin = 6;
    const QVector<QRectF> marks = cache->rangeRects({ latin, 3 });
    // The three letters are neighbours on the screen as well as in the text, so one rectangle has
    // to do.
    ASSERT_EQ(1, marks.size());
    EXPECT_NEAR(widthOf(latin, 1) + widthOf(latin + 1, 1) + widthOf(latin + 2, 1), marks.first().width(), 1);
    EXPECT_NEAR(cache->rangeRects({ latin, 1 }).first().right(), cache->rangeRects({ latin + 1, 1 }).first().left(), 1) << "A stands before B";
    // The range leaves out the paragraph's mark, so its marks add up to the width of the letters
    // in the line.
    EXPECT_NEAR(cache->paragraphs()[0].layout->lines().front().width, widthOf(0, text.stream->GetLength() - 1), 2) << "all of it is marked";
}

TEST(TextLayout, marksOfWholeLinesHaveNoGaps)
{
    for (const char *words : { "שלום עולם 12.5%", "مرحبا (Vyn 2.0) 2025", "हिन्दी पाठ: कृषि", "ภาษาไทย ผึ้ง ปี", "one two" }) {
        for (const int toLeft : { 0, 1 }) {
            Text text(QString::fromUtf8(words));
            text.paragraphs(0, 1, { { Pap::RightToLeft, toLeft } });
            const auto cache = text.layOut(8000);
            QVector<QRectF> marks = cache->rangeRects({ 0, text.stream->GetLength() }, true);
            // Rectangles come in an order that needn't be that on the screen. Sorted from left to
            // right, each has to begin where the one before it ends.
            std::sort(marks.begin(), marks.end(), [](const QRectF &a, const QRectF &b) { return a.x() < b.x(); });
            for (int i = 1; i < marks.size(); ++i)
                EXPECT_NEAR(marks[i - 1].right(), marks[i].left(), 2) << words << toLeft;
        }
    }
}

// Stretching must neither push letters over an edge nor touch the last line, whichever way the
// paragraph runs.
TEST(TextLayout, justifiedLinesKeepAllLettersBetweenTheEdges)
{
    const struct {
        const char *text;
        bool rightToLeft;
    } cases[] = { { "市场规模达到1,200亿元，同比增长35%。我们的工作方式：2025年，市场", false },
        { "אנו שמחים להציג את הדו\"ח השנתי (2025) על תוצאות החברה", true }, { "one two three, four (five) six seven", false } };
    for (const auto &one : cases) {
        Text text(QString::fromUtf8(one.text));
        const int length = text.stream->GetLength();
        text.paragraphs(0, length, { { Pap::RightToLeft, one.rightToLeft }, { Pap::Alignment, TxAlignJustify } });
        // Sixty widths, 50 apart, so that breaks fall behind many different signs, among them
        // commas and brackets that may hang over.
        for (int width = 2000; width < 5000; width += 50) {
            const auto cache = text.layOut(width);
            const int hangs = 400; // a comma
            double last = 0;
            for (int pos = 0; pos < length; ++pos) {
                const QRectF caret = cache->caret(pos);
                EXPECT_GE(caret.x(), -hangs) << one.text << pos << " of " << width;
                EXPECT_LE(caret.x(), width + hangs) << one.text << pos << " of " << width;
                // After the loop this is the caret in front of the paragraph's mark, the end of
                // the last line.
                last = caret.x();
            }
            // The first letter of a paragraph that runs to the left stands at the right edge, that
            // is at the full width.
            if (one.rightToLeft) {
                EXPECT_NEAR(width, cache->caret(0).x(), 30) << one.text << width;
            }
            // The last line is as narrow as its letters.
            const TxParagraph::Line &line = cache->paragraphs()[0].layout->lines().back();
            // An unstretched last line ends at its own width, or, when it runs to the left from
            // the right edge, at the room less that width.
            EXPECT_NEAR(one.rightToLeft ? width - line.width : line.width, last, 30) << one.text << width;
        }
    }
}

// A digit and the two signs behind it that make it a key are drawn as one picture, as wide as
// another emoji up to a tenth. Drawn one by one they would be of another width.
TEST(TextLayout, numbersOnKeysAreOneSign)
{
    const auto width = [](const char *words) { return Text(QString::fromUtf8(words)).layOut(9000)->paragraphs()[0].layout->lines().front().width; };
    const double key = width("1\xEF\xB8\x8F\xE2\x83\xA3"), heart = width("\xE2\x9D\xA4\xEF\xB8\x8F");
    EXPECT_NEAR(key, heart, heart / 10);
}

// Arabic letters are joined, so a line has to be filled without pulling them apart: the first
// letter of each line must be as wide as in a text that isn't stretched.
TEST(TextLayout, justifiedArabicStaysJoined)
{
    Text text(QString::fromUtf8("الشركة في الأسواق العالمية حيث بلغت المبيعات أكثر"));
    const auto widthOf = [](const ZavRenderCache &cache, int letter) {
        // A letter reaches from its caret to the next. The difference is negative where writing
        // runs to the left, hence abs().
        return std::abs(cache.caret(letter).x() - cache.caret(letter + 1).x());
    };
    text.paragraphs(0, 1, { { Pap::RightToLeft, 1 }, { Pap::Alignment, TxAlignRight } });
    // At 20000 all words stand in one line, aligned right and unstretched, which gives the widths
    // to compare with.
    const auto single = text.layOut(20000);
    for (const int align : { TxAlignJustify, TxAlignDistribute }) {
        text.paragraphs(0, 1, { { Pap::Alignment, align } });
        for (int width = 2000; width < 4000; width += 250) {
            const auto cache = text.layOut(width);
            const auto &lines = cache->paragraphs()[0].layout->lines();
            // Leaves out the last line, which needn't fill the room in each of the alignments.
            for (size_t i = 0; i + 1 < lines.size(); ++i) {
                EXPECT_NEAR(widthOf(*single, lines[i].start), widthOf(*cache, lines[i].start), 2) << width;
                EXPECT_NEAR(width, cache->caret(lines[i].start).x(), 30) << width;
            }
        }
    }
}

// Underlines every other letter, which cuts the word into many formats. Letters must nevertheless
// be shaped as one word, or Arabic ones would lose their joins and Hindi signs would fall apart.
TEST(TextLayout, lettersOfSeveralFormatsJoinIntoWords)
{
    for (const char *word : { "بيتكم", "नमस्ते" }) {
        const QString letters = QString::fromUtf8(word);
        Text plain(letters), colored(letters);
        for (int i = 0; i < letters.size(); i += 2)
            colored.format(i, 1, { { Chp::Underline, 1 } });
        const auto glyphs = [](const ZavRenderCache &cache) {
            int count = 0;
            for (const TxParagraph::Piece &piece : cache.paragraphs()[0].layout->pieces(0))
                count += piece.glyphs.glyphIndexes().size();
            return count;
        };
        const auto one = plain.layOut(0), several = colored.layOut(0);
        // The widths have to be equal to the last digit, as the same glyphs stand in both. Equal
        // counts of glyphs alone would not show a wrong form.
        EXPECT_EQ(one->naturalWidth(), several->naturalWidth()) << word;
        EXPECT_EQ(glyphs(*one), glyphs(*several)) << word;
    }
}

TEST(TextLayout, distributedLettersEndAtTheEdge)
{
    constexpr int Width = 6000, Point = 20;
    for (const char *words : { "姓名：王小明", "हिन्दी पुस्तक" }) {
        Text text(QString::fromUtf8(words));
        text.paragraphs(0, 1, { { Pap::Alignment, TxAlignDistribute } });
        const auto cache = text.layOut(Width);
        // The caret in front of the paragraph's mark stands behind the last letter, which has to
        // reach the edge up to one point.
        EXPECT_NEAR(Width, cache->caret(text.stream->GetLength() - 1).x(), Point) << words;
        double underlined = 0;
        // An underline is as long as its piece, so the pieces have to reach the edge, too, and not
        // just the carets.
        for (const TxParagraph::Piece &piece : cache->paragraphs()[0].layout->pieces(0))
            underlined = std::max(underlined, piece.x + piece.width);
        EXPECT_NEAR(Width, underlined, Point) << words;
    }
}

// Room is added once behind each sign that a reader sees as one, however many characters it is
// made of.
TEST(TextLayout, spacingPartsNoLetterThatIsOneSign)
{
    constexpr int Point = 20, Spacing = 6;
    const struct {
        const char *word;
        int letters;
    } cases[] = { { "हिन्दी", 2 }, { "विद्यार्थी", 3 }, { "ที่นี่", 2 }, { "Việt", 4 } };
    for (const auto &c : cases) {
        // Taken apart, "Việt" has more characters than its four letters, and none of its accents
        // may get room of its own.
        const QString word = QString::fromUtf8(c.word).normalized(QString::NormalizationForm_D);
        Text plain(word), spaced(word);
        // Spacing is stored in hundredths of a point, while widths are in twentieths: 4 letters
        // with 6 points each add 4 * 6 * 20 = 480.
        spaced.format(0, word.size(), { { Chp::Spacing, Spacing * 100 } });
        EXPECT_NEAR(c.letters * Spacing * Point, spaced.layOut(0)->naturalWidth() - plain.layOut(0)->naturalWidth(), Point) << c.word;
    }
}

TEST(TextLayout, tabsLeadToTheSameStopsInBothDirections)
{
    constexpr int Width = 6000, Stop = 1440;
    Text text(QString::fromUtf8("שלום\tעולם"));
    text.paragraphs(0, 1, { { Pap::RightToLeft, 1 }, { Pap::Alignment, TxAlignRight } });
    // Stops are measured from the side where the line begins. The first is 1440 from the right
    // edge here, at 6000 - 1440 = 4560, and position 5 is the letter behind the tab.
    EXPECT_NEAR(Width - Stop, text.layOut(Width)->caret(5).x(), 20);
    EXPECT_NEAR(Stop, Text("one\ttwo").layOut(Width)->caret(4).x(), 20);
}

TEST(TextLayout, separateAccentsStandOnTheirLetters)
{
    const QString names = QString::fromUtf8("Dvořák, Zoë, Việt"), apart = names.normalized(QString::NormalizationForm_D);
    // Makes sure that there is something to compare: if both strings were the same, all that
    // follows would hold without proof.
    ASSERT_LT(names.size(), apart.size());
    const auto whole = Text(names).layOut(0), separate = Text(apart).layOut(0);
    EXPECT_NEAR(whole->naturalWidth(), separate->naturalWidth(), 1);
    // The carets behind the last letters have different positions in the two texts but must have
    // the same place.
    EXPECT_NEAR(whole->caret(names.size()).x(), separate->caret(apart.size()).x(), 1);
}

TEST(TextLayout, phoneticSignsAndTheirAccentsAreOfOneFont)
{
    const QString lender = QStringLiteral("Noto Sans");
    // Without this font no other can be expected to lend these signs, so there is nothing to
    // check.
    if (TxFonts::installedFamily(lender).isEmpty())
        GTEST_SKIP();
    for (const char *word : { "b\u025B\u0303", "b\u0254\u0303" }) {
        const auto cache = Text(QString::fromUtf8(word)).layOut(0);
        const TxSegment sign = cache->paragraphs()[0].layout->source().segments.last();
        EXPECT_EQ(lender, sign.family) << word;
        // The accent has to be in the segment of its letter. In a font of its own it could not be
        // placed on the letter.
        EXPECT_EQ(2, sign.length) << word;
    }
}

TEST(TextLayout, tabsBehindTheEdgeGoOnInTheNextLine)
{
    for (const int width : { 5400, 5500, 5600 }) {
        const auto song = Text("den\tder\tWind\tRegen\t").layOut(width); // the last word ends at 5270
        const auto &lines = song->paragraphs()[0].layout->lines();
        // "Regen" begins at position 13, so a second line that starts there would have taken the
        // word along with its tab. A single line passes as well: 99 stands for no second line.
        EXPECT_LT(13, lines.size() > 1 ? lines[1].start : 99) << "the word before it stays: " << width;
    }
    const auto cache = Text("one\t\t\ttwo").layOut(4000); // stops at 1440, 2880 and behind the edge
    ASSERT_EQ(2, cache->lines().size());
    // Position 6 is the "t" of "two". The third tab finds no stop in its line, goes to the next
    // and leads to the first stop there.
    EXPECT_NEAR(1440, cache->caret(6).x(), 20);
}

// A number is placed by its decimal sign, a whole number or a word by its end. Much of the test is
// about which of the signs in a number is the decimal one.
TEST(TextLayout, numbersStandWithTheirPointsBelowEachOther)
{
    TxTabStops stops;
    stops.count = 2;
    for (int i = 0; i < 2; ++i) {
        stops.positions[i] = 2000 * (i + 1);
        stops.stops[i].kind = TxTabStops::Decimal;
    }
    // This reference is ours. The block is used by all the paragraphs below and is given back only
    // at the end.
    const ZVALUE block = KSharedBlock::fromBytes(&stops, sizeof stops);
    Text text("a\t12\t3.5\vb\t1.25\tSum");
    // Filled by hand since Text::paragraphs() takes only whole numbers, not blocks.
    zav::KPropertyBagRef bag(getDefaultParaPropTable());
    bag.set(Pap::TabStops, block);
    text.stream->SetParaProp({ 0, 1 }, bag.get(), TxMerge, 0, 0);
    const auto cache = text.layOut(6000);
    const struct {
        int position, stop;
    } cases[] = { { 4, 2000 }, { 6, 4000 }, { 12, 2000 }, { 19, 4000 } };
    for (const auto &one : cases)
        EXPECT_NEAR(one.stop, cache->caret(one.position).x(), 80) << one.position;
    // The sign is that of the text, whatever computer shows it.
    constexpr int German = 0x407, English = 0x409;
    const struct {
        const char *price;
        int language, before; ///< letters before the stop
    } prices[] = { { "12,50 E", German, 2 }, { "1.204,00", German, 5 }, { "1.204", German, 5 }, { "12,50 E", English, 2 },
        { "1,204", English, 5 }, { "1,204.5", English, 5 }, { "60.000,5", English, 6 }, { "1,204.50", German, 5 },
        { "1.204.000", English, 9 }, { "0.125", English, 1 }, { "38,-", English, 2 } };
    // The first two characters are "a" and the tab, hence 2 + before. "1.204" in German ends at
    // its stop because the point parts thousands there. If both signs occur, the last one counts:
    // "60.000,5" stands with its comma at the stop even in English. A sign that occurs twice, as
    // in "1.204.000", only groups.
    for (const auto &one : prices) {
        Text priced(QStringLiteral("a\t") + one.price);
        priced.format(0, priced.stream->GetLength(), { { Chp::Language, one.language } });
        priced.stream->SetParaProp({ 0, 1 }, bag.get(), TxMerge, 0, 0);
        EXPECT_NEAR(2000, priced.layOut(6000)->caret(2 + one.before).x(), 80) << one.price << one.language;
    }
    // Words may pass by a stop, be it only the text's own edge.
    Text hanging(QStringLiteral("Cocoa\t1.25\t12.5"));
    // The bag still holds the stops. With 400 and -400 the first line begins at 0 and its text's
    // edge at 400 acts as a stop, which "Cocoa" is too wide for. The numbers must still find the
    // stops at 2000 and 4000.
    bag.set(Pap::LeftIndent, 400);
    bag.set(Pap::FirstIndent, -400);
    hanging.stream->SetParaProp({ 0, 1 }, bag.get(), TxMerge, 0, 0);
    const auto lines = hanging.layOut(6000);
    EXPECT_NEAR(2000, lines->caret(7).x(), 80);
    EXPECT_NEAR(4000, lines->caret(13).x(), 80);
    KSharedBlock::unref(block);
}

// What a small i becomes depends on the language, and the language stored with the text may be
// wrong. So the letters around it count as well: words with Turkish letters get the dotted capital
// even when marked as English, and English words marked as Turkish get the plain one.
TEST(TextLayout, capitalsAreThoseOfTheLanguage)
{
    const char *const words = "içi ılık µ";
    const struct {
        int language;
        const char *written, *capitals;
    } cases[] = { { 0x409, words, "İÇİ ILIK µ" }, { 0x41F, words, "İÇİ ILIK µ" }, { 0x42C, words, "İÇİ ILIK µ" },
        { 0x41F, "Tips for winter", "TIPS FOR WINTER" }, { 0x41F, "Fire drill", "FIRE DRILL" },
        { 0x41F, "City tips", "CITY TIPS" }, { 0x41F, "birlik, bey, ay", "BİRLİK, BEY, AY" }, { 0x41F, "Windows ile çalışma", "WINDOWS İLE ÇALIŞMA" }, { 0x41F, "bir iki", "BİR İKİ" },
        { 0x408, "Ώρα ή Μάιος, 5 Μαΐου αύριο", "ΩΡΑ Ή ΜΑΪΟΣ, 5 ΜΑΪΟΥ ΑΥΡΙΟ" } };
    for (const auto &one : cases) {
        Text text(QString::fromUtf8(one.written));
        // Leaves out the paragraph's mark. The capitals are only shown: the stream keeps the
        // letters as written, and the layout's source has the changed ones.
        text.format(0, text.stream->GetLength() - 1, { { Chp::Language, one.language }, { Chp::Capitals, 2 } });
        EXPECT_EQ(one.capitals, text.layOut(0)->paragraphs()[0].layout->source().text.toStdString());
    }
}

// A text of a minute's reading took a minute.
TEST(TextLayout, capitalsOfLongLinesAreFoundSoon)
{
    // 300000 characters, in which no letter settles the language. If each i searched the whole
    // line for a hint, the time would grow with the square of the length.
    const QString line = QStringLiteral("in ").repeated(100000);
    // Counts the time of the processor and not that on the wall, so other programs that run
    // meanwhile hardly matter.
    const std::clock_t start = std::clock();
    for (int i = 0; i < line.size(); ++i)
        ASSERT_EQ(line[i].toUpper(), shownCapital(line, i, 0x0409));
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 5);
}

// Compares glyphs, because the characters are the same whether or not the font swaps a capital for
// one without its accent.
TEST(TextLayout, greekCapitalsKeepTheirAccentsBesideOthers)
{
    const auto glyphs = [](const char *words) {
        QVector<quint32> all;
        const auto cache = Text(QString::fromUtf8(words)).layOut(0);
        for (const auto &piece : cache->paragraphs()[0].layout->pieces(0))
            all += piece.glyphs.glyphIndexes();
        return all;
    };
    EXPECT_TRUE(glyphs("ΝΑΙ Ή ΟΧΙ").contains(glyphs("Ή").value(0))); // "or", not an article
}

TEST(TextLayout, missingSymbolFontsShowNoLetters)
{
    const struct {
        const char *font, *written, *shown;
        int capitals;
    } cases[] = { { "Wingdings", "NSM J", "☠🌢💣 ☺", 0 }, { "Wingdings", "seven", "⬧♏❖♏■", 2 }, { "Webdings", "HB", "🏠🏘", 2 } };
    for (const auto &one : cases) {
        // Made by hand, without a stream, to test just the step that replaces letters of a symbol
        // font by signs that other fonts have.
        TxParaSource source;
        source.formats.resize(1);
        source.formats[0].symbolText = true;
        source.formats[0].symbolFont = QLatin1String(one.font);
        // Capitals are asked for in two of the cases but must change nothing: a large letter
        // stands for quite another sign in such a font than a small one.
        source.formats[0].capitals = one.capitals;
        TxSourceReader::replaceText(source, QLatin1String(one.written), TxUpright::None);
        EXPECT_EQ(one.shown, source.text.toStdString());
        int stored = 0, shown = 0;
        // Each entry says how many characters of the stream are shown by how many of the display.
        // Signs beyond 16 bits take two, so "NSM J" has 5 stored and 7 shown. Both sums have one
        // more for the paragraph's mark, and only if they are right does the caret find its
        // places.
        for (const TxMapEntry &entry : source.map) {
            stored += entry.stream;
            shown += entry.display;
        }
        EXPECT_EQ(int(strlen(one.written)) + 1, stored) << "places of the caret";
        EXPECT_EQ(source.text.size() + 1, shown);
    }
}

// Files of a few kilobytes held the window for ever.
TEST(TextLayout, rowsOfOddSignsAreReadSoon)
{
    const std::clock_t start = std::clock();
    const QString accents = QStringLiteral("\u0301\u0316");
    // Each row makes 100000 signs that depend on their neighbours or on a font for symbols.
    // Looking along the whole row for each of them would take time that grows with the square of
    // the length.
    for (const QString &row : { QString(100000, QChar(0x2026)), QString(100000, QChar(0x2019)), 'a' + accents.repeated(50000), QString(100000, QChar(0xF048)) }) {
        TxParaSource source;
        source.formats.resize(1);
        source.formats[0].symbolFont = QStringLiteral("Webdings");
        TxSourceReader::replaceText(source, row, TxUpright::None);
        EXPECT_FALSE(source.segments.isEmpty());
    }
    Text chinese(QStringLiteral("骨角").repeated(20000));
    // Every other sign gets a language and weight of its own, so 40000 signs fall into 40000
    // stretches of format in one paragraph.
    for (int i = 0; i < 20000; ++i)
        chinese.format(2 * i, 1, { { Chp::Language, 0x409 }, { Chp::Bold, 1 } });
    TxSourceReader reader(chinese.stream.get(), nullptr, 1, TxUpright::None);
    TxParaSource source;
    EXPECT_TRUE(reader.next(source));
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 5);
}

// Each number asks how the lines around it are read.
TEST(TextLayout, longListsOfNumbersComeInSoon)
{
    // 10000 short paragraphs, each a number that has no direction or script of its own.
    const Text list(QStringLiteral("12\r").repeated(10000));
    const std::clock_t start = std::clock();
    // The word stands for what is typed or pasted. Nothing but the time is checked here.
    txFollowLetters(list.stream.get(), { 0, list.stream->GetLength() - 1 }, QStringLiteral("word"));
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 5);
}

TEST(TextLayout, signsAmongKanaAreJapanese)
{
    const auto family = [](const char *words) { return Text(QString::fromUtf8(words)).layOut(9000)->paragraphs()[0].layout->source().segments[0].family; };
    // One kana among the signs is enough to have all of them drawn in the Japanese way. Without it
    // the same characters get the Chinese font.
    EXPECT_EQ(QStringLiteral("Noto Sans CJK JP"), family("直角の骨"));
    EXPECT_EQ(QStringLiteral("Noto Sans CJK SC"), family("直角骨"));
    // Files say whose signs stand among words in English.
    Text dose(QStringLiteral("Digoxin：0.5"));
    // The eleven characters are English by their first language and Japanese by the second. The
    // colon is as wide as a Chinese sign, so it is the second language that chooses its font.
    dose.format(0, 11, { { Chp::Language, 0x409 }, { Chp::AltLanguage, 0x411 } });
    EXPECT_EQ(QStringLiteral("Noto Sans CJK JP"), dose.layOut(9000)->paragraphs()[0].layout->source().segments[1].family);
}

// Measures from baseline to baseline, for Latin letters in either line may bring a font with other
// heights. They may move the lines by no more than a thirtieth.
TEST(TextLayout, linesOfAnyScriptStandEquallyFarApart)
{
    const auto distance = [](const char *words) {
        Text text(QString::fromUtf8(words));
        const auto cache = text.layOut(5000);
        const auto baseline = [&](int i) { return cache->lines()[size_t(i)].top + cache->lineBox(i).baseline; };
        return baseline(1) - baseline(0);
    };
    const double plain = distance("中文\r中文");
    EXPECT_NEAR(plain, distance("中文\r中文 abc"), plain / 30);
    EXPECT_NEAR(plain, distance("中文 abc\r中文"), plain / 30);
}

TEST(TextLayout, bulletsStandBesideTheirText)
{
    Text text(QString::fromUtf8("שלום"));
    text.paragraphs(0, 5, { { Pap::RightToLeft, 1 }, { Pap::ListType, TxNumberList }, { Pap::Alignment, TxAlignRight } });
    for (const int align : { TxAlignRight, TxAlignCenter, TxAlignLeft }) {
        text.paragraphs(0, 5, { { Pap::Alignment, align } });
        const auto cache = text.layOut(8000);
        const TxParagraph &para = *cache->paragraphs()[0].layout;
        // The text runs to the left, so its beginning is the right end of the line, and the number
        // has to stand just to the right of it, however the line is aligned.
        const double textEnd = para.lines().front().x + para.lines().front().width;
        EXPECT_GE(para.bulletX(), textEnd - 1) << align;
        EXPECT_LT(para.bulletX(), textEnd + 500) << align;
    }
    // Numbers that are wider than their text hangs push it along.
    Text numbered("word");
    // The indents leave 100 between the number at 0 and the text. A number wider than that must
    // not be written over, so the text begins where the number ends.
    numbered.paragraphs(0, 5, { { Pap::ListType, TxNumberList }, { Pap::LeftIndent, TxIndent::twips(100) }, { Pap::FirstIndent, TxIndent::twips(-100) } });
    const auto cache = numbered.layOut(8000);
    EXPECT_NEAR(cache->paragraphs()[0].layout->bulletWidth(), cache->caret(0).x(), 1);
    EXPECT_GT(cache->caret(0).x(), 100);
    // Chinese signs stay upright in vertical lines, as the text does.
    constexpr int One = 0x4E00;
    text.paragraphs(0, 5, { { Pap::ListType, TxBulletList }, { Pap::BulletChar, One } });
    std::shared_ptr<ZavRenderCache> earlier;
    for (const TxUpright upright : { TxUpright::None, TxUpright::EastAsian }) {
        TxLayout layout;
        layout.width = 8000;
        layout.upright = upright;
        // The earlier cache was made for the other direction of lines. Though the text is
        // unchanged, its pieces must not be taken over as they are.
        earlier = layout.layOut(text.stream.get(), earlier.get());
        EXPECT_EQ(upright == TxUpright::EastAsian, earlier->paragraphs()[0].layout->bulletPieces().at(0).upright);
    }
}

TEST(TextLayout, halfWideLettersLieAlongVerticalLines)
{
    TxLayout layout;
    layout.width = 8000;
    layout.upright = TxUpright::EastAsian;
    // The same word twice, first in signs of full width and then of half width. The former stand
    // upright in a vertical line, the latter lie on their side, so there are two pieces.
    const auto cache = layout.layOut(Text("カメラｶﾒﾗ").stream.get(), nullptr);
    std::string all;
    for (const auto &piece : cache->paragraphs()[0].layout->pieces(0))
        all += piece.upright ? '|' : '-';
    EXPECT_EQ("|-", all);
}

TEST(TextLayout, numbersSkipWhatIsEmpty)
{
    Text text("a\rb\r\rc");
    // Seven characters, the last mark included, reach all four paragraphs.
    text.paragraphs(0, 7, { { Pap::ListType, TxNumberList } });
    const auto cache = text.layOut(5000);
    const char *expected[] = { "1.", "2.", "", "3." };
    for (size_t i = 0; i < 4; ++i) {
        // An empty paragraph has its number ready, for when people type there.
        const TxBullet &bullet = cache->paragraphs()[i].layout->source().bullet;
        EXPECT_EQ(expected[i], bullet.isWaiting ? "" : bullet.text.toStdString());
        // The empty paragraph waits with "3.", the number that the next one shows for now. It
        // would take it as soon as it had a letter.
        EXPECT_EQ(!*expected[i], bullet.isWaiting && bullet.text == QLatin1String("3."));
        int start = cache->paragraphs()[i].streamStart;
        // atoi() makes 0 of the empty string, and the stream is to give 0 for a paragraph that
        // shows no number.
        EXPECT_EQ(atoi(expected[i]), text.stream->GetRenderNumber(start));
    }
}

namespace {

/// One equation whose characters all have the same width, in one line or two.
class FakeMath final : public zbase::KNonAddRefReleaseUnknown<IKOMathTextFace>, public IMathLayout {
public:
    // The length should be a multiple of the number of lines, since perLine() divides whole
    // numbers: 10 characters make one line of 10 or two of 5.
    FakeMath(int start, int length, int lines)
        : m_range { start, length }
        , m_lines(lines)
    {
    }
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    bool hasMath() const override { return true; }
    // Fills in the range whatever the position is. Only the answer says whether the position lies
    // within it; the place right behind the last character doesn't.
    bool mathRangeAt(int position, TxBeanGCPRange *range) const override
    {
        *range = m_range;
        return position >= m_range.start && position < m_range.end();
    }
    // Face and layout are the same object, which lives on the test's stack and isn't counted, so
    // nobody has to release what this returns.
    IMathLayout *layout(const TxBeanGCPRange &, double, double, ITextStream *) override { return this; }
    void ensureMathValidOnTextInsert(int, int) override { }
    void ensureMathValidOnTextDelete(TxBeanGCPRange *, bool) override { }
    void enusureMathPropChangeIntegrity(TxBeanGCPRange *) override { }
    void makeRangeIntegral(TxBeanGCPRange *) const override { }
    bool IsEditingMath() const override { return false; }

    // As each character has this width, every place in the equation can be worked out by hand:
    // three characters behind its start is 600 further on.
    static constexpr int Step = 200;
    int perLine() const { return m_range.length / m_lines; }
    int lineCount() const override { return m_lines; }
    // The 900 and 400 add up to the 1300 that the line around the equation must at least be high.
    MathBox box(int) const override { return { qreal(Step * perLine()), 900, 400 }; }
    // The position behind the last character would give one line too many, (12 - 2) / 5 = 2, so it
    // is held to the last line.
    int lineAt(int position) const override { return qMin((position - m_range.start) / perLine(), m_lines - 1); }
    void paint(QPainter *, QPointF baseline, int, const MathPaintContext &) const override { painted.append(baseline); }
    int positionAt(QPointF point, int line, bool *) const override
    {
        // Adding a half finds the nearest gap between characters: x = 500 in the second of two
        // lines gives 2 + 5 + 3 = 10.
        return m_range.start + line * perLine() + int(point.x() / Step + 0.5);
    }
    // Relative to the baseline and the start of the line. The first position of the second line,
    // 7, stands at 0 again.
    QRectF caretRect(int position) const override
    {
        return QRectF(Step * (position - m_range.start - lineAt(position) * perLine()), -300, 0, 350);
    }
    int nextPosition(int position, MoveDirection direction) const override
    {
        // Moves other than left and right jump by 1000, which is outside any range used here. That
        // gives -1, the sign that the caret leaves the equation.
        const int next = position + (direction == MoveDirection::Right ? 1 : direction == MoveDirection::Left ? -1 : 1000);
        return next > m_range.start && next < m_range.end() ? next : -1;
    }
    QVector<QRectF> selectionRects(int start, int end, int) const override
    {
        return { QRectF(caretRect(start).topLeft(), caretRect(end).bottomRight()) };
    }
    // Records each baseline, so that a test can tell how often and where the equation was painted.
    // Changes within paint(), which is const.
    mutable QVector<QPointF> painted;

private:
    TxBeanGCPRange m_range;
    int m_lines;
};

}

TEST(TextLayout, equationsStandAmongWords)
{
    for (const int lines : { 1, 2 }) {
        SCOPED_TRACE(lines);
        Text text("ab[12345678]cd\rnext");
        // Positions 2 to 11, from bracket to bracket, are the equation. The "c" at 12 is the first
        // letter behind it.
        text.format(2, 10, { { Chp::Math, 1 } });
        FakeMath math(2, 10, lines);
        TxLayout layout;
        layout.width = 9000;
        layout.math = &math;
        const auto cache = layout.layOut(text.stream.get(), nullptr);
        // "ab" and "cd" share the lines of the equation, so there is one line more only for
        // "next".
        ASSERT_EQ(size_t(lines + 1), cache->lines().size());
        EXPECT_GE(cache->lineBox(0).height, 1300);

        // Words follow the equation, places inside are its own.
        const double start = cache->caret(2).x();
        // In one line "c" follows all ten characters, at start + 2000. In two lines it follows the
        // second half, which begins at the left edge: 0 + 1000.
        EXPECT_NEAR((lines == 1 ? start : 0) + math.perLine() * FakeMath::Step, cache->caret(12).x(), 2);
        EXPECT_NEAR(start + 3 * FakeMath::Step, cache->caret(5).x(), 1);
        EXPECT_EQ(350, cache->caret(5).height());
        for (int pos = 0; pos < text.stream->GetLength() - 1; ++pos) {
            EXPECT_EQ(pos + 1, cache->clusterEnd(pos));
            EXPECT_EQ(pos, cache->clusterStart(pos + 1));
            // Position 7 ends the first line of the equation and begins the second, so a point
            // there may rightly mean either.
            if (pos == 7 && lines == 2)
                continue; // both ends of the break
            TxPointHit hit;
            cache->hit(cache->caret(pos).center(), hit);
            EXPECT_EQ(pos, hit.position);
        }
        // Selected from the middle of the equation: its rest, and the words behind.
        const auto rects = cache->rangeRects({ 4, 9 });
        // One rectangle for each line of the equation and one for the letters behind it.
        ASSERT_EQ(lines + 1, rects.size());
        EXPECT_EQ(350, rects.first().height());
        EXPECT_NEAR(cache->caret(12).x(), rects.last().left(), 1);

        // The image can be tiny, as only the calls that FakeMath records are looked at, not the
        // pixels.
        QImage image(10, 10, QImage::Format_RGB32);
        QPainter painter(&image);
        DrawContent content;
        TxPainter(&painter, content).draw(*cache);
        ASSERT_EQ(lines, math.painted.size());
        EXPECT_NEAR(start, math.painted[0].x(), 1);
    }
}

TEST(TextLayout, lettersWiderThanTheirRoomHangOverWhereTheyAreAligned)
{
    const struct { int align; double part; } cases[] = { { TxAlignLeft, 0 }, { TxAlignCenter, 0.5 }, { TxAlignRight, 1 } };
    for (const auto &c : cases) {
        Text text("1");
        text.paragraphs(0, 2, { { Pap::Alignment, c.align } });
        const double room = 40, width = text.layOut(0)->lineBox(0).width;
        ASSERT_GT(width, room);
        // What is too wide hangs over by room - width. If the digit were 200 wide, it would stand
        // at 0, -80 or -160, for left, centred and right.
        EXPECT_NEAR((room - width) * c.part, text.layOut(room)->lineBox(0).x, 1) << c.align;
    }
}

TEST(TextLayout, linesOnAnArchStandWhereTheyAreAligned)
{
    using namespace drawing;
    const QSizeF size(6000, 3000);
    const QPointF middle(3000, 1500);
    // from and to are shares of the arch's width between which the middle of each word has to lie,
    // give or take a tenth.
    const struct { int align; double from, to; } cases[] = { { TxAlignLeft, 0, 0.3 }, { TxAlignCenter, 0.4, 0.6 }, { TxAlignRight, 0.7, 1 } };
    for (const PresetShapeType type : { TextArchUp, TextArchDown }) {
        const TextWarp arch(Geometry2D(type), size);
        for (const auto &c : cases) {
            Text text("one\rtwo");
            text.paragraphs(0, 8, { { Pap::Alignment, c.align } });
            // The text is laid out without wrapping, and the arch then bends its lines. Each of
            // the two paragraphs gives one outline.
            const std::vector<TxRunOutline> words = TxPainter::outlines(*text.layOut(0), { 0, -1 }, &arch);
            ASSERT_EQ(2u, words.size());
            const QPointF one = words[0].path.boundingRect().center(), two = words[1].path.boundingRect().center();
            for (const QPointF &word : { one, two }) {
                EXPECT_GT(word.x(), (c.from - 0.1) * size.width()) << type << ' ' << c.align;
                EXPECT_LT(word.x(), (c.to + 0.1) * size.width()) << type << ' ' << c.align;
            }
            const auto distance = [&middle](const QPointF &p) { return QLineF(middle, p).length(); };
            // "one" stands above "two". On the upper arch that is farther from the middle, on the
            // lower one nearer to it, so the sign is turned for the latter.
            EXPECT_GT((distance(one) - distance(two)) * (type == TextArchUp ? 1 : -1), 200) << "one below the other";
        }
    }
}

// Outlines of bent letters are large, so only those of recent layouts are kept. The layouts
// themselves all stay alive in the vector.
TEST(TextLayout, bentTextsByTheHundredFillNoMemory)
{
    const drawing::TextWarp wave(drawing::Geometry2D(drawing::TextWave1), { 6000, 3000 });
    Text text(QString(8000, QLatin1Char('g')));
    std::vector<std::shared_ptr<const ZavRenderCache>> slide;
    for (int i = 0; i < 5; ++i) {
        slide.push_back(text.layOut(0));
        const QRectF place = TxPainter::bentBounds(*slide.back(), wave);
        QRectF letters;
        // The bounds and the outlines that are painted must come to the same place, or parts of
        // the letters would be cut off or left behind.
        for (const TxRunOutline &run : TxPainter::outlines(*slide.back(), { 0, -1 }, &wave))
            letters |= run.path.boundingRect();
        EXPECT_EQ(letters, place);
        EXPECT_FALSE(slide.back()->bent.runs.expired()) << "it is painted next";
    }
    // The first layout still exists here, so its outlines are gone because newer ones took their
    // room, not because their owner was deleted.
    EXPECT_TRUE(slide.front()->bent.runs.expired());
}

// In close lines the line's box is lower than its letters. A picture that fills letters must still
// cover them whole and not just what is within the box.
TEST(TextLayout, lettersHoldTheirWholePictureInCloseLines)
{
    const auto pictures = zbase::adoptPtr<drawing::PictureStore>(zbase::KComObject<drawing::PictureStore>::create());
    QImage blue(10, 10, QImage::Format_RGB32);
    blue.fill(Qt::blue);
    drawing::BlipAtomPtr atom;
    ASSERT_EQ(S_OK, pictures->createFromImage(BlipPng, blue, atom.put(), -1));
    drawing::Fill fill(drawing::FillPicture);
    fill.setBlip(drawing::Blip(atom.get()));
    fill.setStretched(true);
    const auto holder = zbase::adoptPtr(drawing::DlFill::NewInstance(fill));
    Text text("HHH");
    zav::KPropertyBagRef bag(getDefaultTextPropTable());
    // The pointer is turned into one to IUnknown before it becomes a plain value. A cast straight
    // from the fill's own type might give another address.
    bag.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(holder.get())));
    bag.set(Chp::FontSize, 1000);
    text.stream->SetTextPropEx({ 0, 3 }, bag.get(), TxMerge, 0, 0, nullptr);
    const auto rowsOfInk = [&](int lines) {
        text.paragraphs(0, 3, { { Pap::LineSpacing, TxLineSpacing::lines(lines) } });
        QImage paper(300, 300, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        // Leaves room above the text, since letters in close lines reach over the top of their
        // line. At a tenth of the size, letters of 1000 are about 100 pixels large.
        painter.translate(0, 100);
        painter.scale(0.1, 0.1);
        TxPainter(&painter, DrawContent()).draw(*text.layOut(0));
        int rows = 0;
        for (int y = 0; y < paper.height(); ++y) {
            bool ink = false;
            for (int x = 0; x < paper.width(); ++x)
                ink |= qRed(paper.pixel(x, y)) < 128;
            rows += ink;
        }
        return rows;
    };
    const int whole = rowsOfInk(100);
    EXPECT_GT(whole, 40);
    // Only the distance of lines has changed, so as many rows as before must have ink, up to one.
    EXPECT_NEAR(whole, rowsOfInk(40), 1);
}

TEST(TextBlock, isAsLargeAsWhatItDraws)
{
    TxBlock::Run large, small;
    large.text = "Large\n";
    large.size = 600;
    small.text = "and small";
    const TxBlock block({ large, small });
    // Leaves 200 on each side, so that ink outside the block's size is seen and not cut off by the
    // image.
    QImage image(int(block.size().width()) + 400, int(block.size().height()) + 400, QImage::Format_Alpha8);
    image.fill(0);
    QPainter painter(&image);
    painter.translate(200, 200);
    block.draw(&painter);
    painter.end();
    QRect ink;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            // The format has one byte for each pixel, its opacity. Faint edges of letters don't
            // count as ink.
            if (image.constScanLine(y)[x] > 100)
                ink |= QRect(x, y, 1, 1);
        }
    }
    // Allows ink 20 outside the block on each side: 200 - 20 = 180. The check below makes sure
    // that the size isn't far too large either.
    EXPECT_TRUE(QRect(180, 180, int(block.size().width()) + 40, int(block.size().height()) + 40).contains(ink));
    EXPECT_GT(ink.width(), block.size().width() * 0.85);
}

TEST(TextBlock, showsEmojiInDocumentsAndAfterwards)
{
    TxBlock::Run run;
    run.text = QString::fromUtf8("😀");
    run.size = 600;
    const TxBlock block({ run });
    // Gives the yellow share of all pixels rather than their number, as the picture made of the
    // page needn't have the size of the image.
    const auto yellow = [](const QImage &image) {
        int count = 0;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x) {
                const QColor color = image.pixelColor(x, y);
                count += color.red() > 200 && color.green() > 150 && color.blue() < 100;
            }
        }
        return double(count) / (image.width() * image.height());
    };
    QImage image(800, 800, QImage::Format_RGB32);
    const auto draw = [&](QPaintDevice *device) {
        QPainter painter(device);
        // Both devices get the same 800 units, whatever their resolution, so the block covers the
        // same share of each.
        painter.setWindow(0, 0, 800, 800);
        block.draw(&painter);
    };
    image.fill(Qt::white);
    draw(&image);
    const double expected = yellow(image);
    ASSERT_GT(expected, 0.1);

    QTemporaryDir folder;
    const QString path = folder.filePath("page");
    {
        // Lives in a block of its own, so that the file is complete before the other program opens
        // it.
        QPdfWriter writer(path);
        writer.setPageSize(QPageSize(QSizeF(100, 100), QPageSize::Point));
        writer.setPageMargins({});
        draw(&writer);
    }
    // With -singlefile the picture is written to the given name with .png added, without a page
    // number.
    QProcess::execute("pdftoppm", { "-png", "-singlefile", path, path });
    EXPECT_NEAR(expected, yellow(QImage(path + ".png")), 0.03);
    image.fill(Qt::white);
    // Draws on the screen once more: what was prepared for the document must not be used for the
    // image, where it might lack its colours.
    draw(&image);
    EXPECT_NEAR(expected, yellow(image), 0.001);

    // Letters with an outline need their shapes.
    drawing::Outline red;
    red.setFill(drawing::Fill(drawing::Color::fromQColor(Qt::red)));
    run.finish = [&red](TxCharFormat &format) { format.outline = drawing::OutlineFetcher({}, red); };
    // An outline, a turn, and then neither: the last case shows that the first two leave nothing
    // behind that changes later drawing.
    const struct { TxBlock text; double angle; } cases[] = { { TxBlock({ run }), 0 }, { block, 20 }, { block, 0 } };
    for (const auto &c : cases) {
        image.fill(Qt::white);
        QPainter painter(&image);
        // Turns around the middle of the image: its centre goes to the origin, is turned there and
        // goes back.
        painter.translate(400, 400);
        painter.rotate(c.angle);
        painter.translate(-400, -400);
        c.text.draw(&painter);
        painter.end();
        EXPECT_NEAR(expected, yellow(image), 0.02) << c.angle;
    }
}

/// Those of fonts that documents bring may have thousands of points.
TEST(TextBlock, drawsLargeLettersAsLongAsThereIsTime)
{
    TxBlock::Run run;
    run.text = QStringLiteral("Many large letters");
    run.size = 2000;
    const TxBlock block({ run });
    QImage image(400, 400, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    // A hundred steps are too few for these letters and must be used up, which ends the drawing. A
    // million are enough and must not be.
    for (const int steps : { 100, 1000000 }) {
        Budget budget(steps);
        // The budget counts what is done while this object lives, which is why the drawing follows
        // in the same round.
        const Budget::Use measured(&budget);
        block.draw(&painter);
        EXPECT_EQ(steps == 100, budget.isSpent());
    }
}

// The toolkit's pictures of such letters have no memory.
TEST(TextBlock, endsNothingWhereItIsSeenFromTheSide)
{
    TxBlock::Run run;
    run.text = QStringLiteral("Words to see");
    run.size = 20;
    QImage image(720, 540, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    for (const double away : { 0.0, 115805.0 }) {
        // Squeezes the letters to almost nothing in height, 20 * 0.07 is about 1.4 pixels, while
        // it shears them across thousands. The second round moves them far out of the image.
        // Nothing is compared: it is enough that drawing comes to an end.
        painter.setWorldTransform(QTransform(-50.4009, 0.00980168, 227.001, 0.0693652, away, 0.0902614));
        TxBlock({ run }).draw(&painter);
    }
}

/// As a document and, beside it, as the picture that others see of it. side: in points.
static void printPage(const QString &path, double side, const std::function<void(QPaintDevice *)> &draw)
{
    {
        QPdfWriter writer(path);
        writer.setPageSize(QPageSize(QSizeF(side, side), QPageSize::Point));
        writer.setPageMargins({});
        QPainter document(&writer);
        // Stands between the document and whoever draws. It is declared last and so ends first,
        // while the painter and the writer that it needs are still there.
        zpt::PageDevice page(&document);
        draw(&page);
    }
    // At 72 dots per inch a point is a pixel, so a page with a side of 800 gives a picture that
    // can be laid over an image of 800 pixels.
    QProcess::execute("pdftoppm", { "-r", "72", "-png", "-singlefile", path, path });
}

TEST(TextBlock, leansInDocumentsAsOnScreens)
{
    TxBlock::Run run;
    run.text = QStringLiteral("Leaning");
    run.size = 120;
    const auto draw = [&run](QPaintDevice *device) {
        QPainter painter(device);
        painter.setWindow(0, 0, 800, 800);
        // The third and sixth numbers aren't 0, so lines that are parallel in the text run
        // together, which no mere turn or shear does.
        painter.setWorldTransform(QTransform(1, 0.2, 0.0005, -0.3, 1, 0.0003, 300, 200, 1));
        TxBlock({ run }).draw(&painter);
    };
    const auto ink = [](const QImage &image) {
        QRegion dark;
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                dark |= qGray(image.pixel(x, y)) < 128 ? QRect(x, y, 1, 1) : QRect();
        }
        return dark.boundingRect();
    };
    QImage image(800, 800, QImage::Format_RGB32);
    image.fill(Qt::white);
    draw(&image);
    const QRect expected = ink(image);
    // Guards the comparison: two empty pictures would agree as well.
    ASSERT_GT(expected.width(), 200);

    QTemporaryDir folder;
    const QString path = folder.filePath("page");
    printPage(path, 800, draw);
    const QRect seen = ink(QImage(path + ".png"));
    // Compares opposite corners of the ink, which together hold its place and its size, and allows
    // four pixels for different smoothing.
    EXPECT_LE((seen.topLeft() - expected.topLeft()).manhattanLength(), 4);
    EXPECT_LE((seen.bottomRight() - expected.bottomRight()).manhattanLength(), 4);
    QProcess reader;
    // The dash sends the text to standard output. If it is found there, the letters are in the
    // document as text and not only as shapes.
    reader.start("pdftotext", { path, "-" });
    ASSERT_TRUE(reader.waitForFinished());
    EXPECT_EQ("Leaning", reader.readAll().simplified().toStdString());
}

TEST(TextBlock, looksTheSameInDocumentsWhateverItsFontSaysOfItself)
{
    // Is empty where no such font can be made, and then there is nothing to alter below.
    QByteArray plain = strangerFont();
    if (plain.isEmpty())
        GTEST_SKIP();
    // Overwrites 16-bit values in a table of the font. The directory begins behind 12 bytes, and
    // each entry has its tag, a checksum and, 8 bytes in, the offset of the table. All numbers in
    // such files have their high byte first.
    const auto set = [&plain](const char *table, std::initializer_list<int> places, qint16 value) {
        const int begin = int(qFromBigEndian<quint32>(plain.constData() + plain.indexOf(table, 12) + 8));
        for (const int place : places)
            qToBigEndian(value, plain.data() + begin + place);
    };
    set("hhea", { 4, 6 }, 0); // lines have no height
    set("OS/2", { 68, 70, 74, 76 }, 0);
    set("post", { 10 }, 2278); // underlines are as thick as a letter
    // Has an "n", which it says to stand three sizes above its line. Its "0" looks the same.
    const QByteArray upward = qUncompress(QByteArray("\0\0\2\x44", 4) + QByteArray::fromBase64(
        "eNqNUjFLw1AQ/l5eWi2Wtoq4WToUdbM4SIeCg1oXMUVbcBBsMKUdTA1asYvgUCRYEMGCDoKO/gZRwc1VcRPETQehDooZhOe9pBTqogff3X25d3dfHk/LZjUEsAOOyGQ6HbvcvtkF2AeA"
        "GW1hdGzammoQJ4r8iqlbuMYc8WPiqVJBNxLDjT3KTwjjJfrge2JflD8Q4iWzUlVnYQBKini3qVctKBk5yyH4y7pZUE57AjQvTzxprW1USAcZk/0xdy2hePT+vBxOfYLzV1l9WTp/bEdD"
        "qnX1cijwjHp4TSRp7yLVDaoydBqdzLgeXBliB/DhP9YxZYKMQgJlbxev4fbX+VhrV5S0MTVA/UFXp8wVhIjlYGELOtZJ5zwKKGITqy5vqSP0yw43qhiR90aRUZU2C+EpEELcicO2Pv7X"
        "b6gMjDElJ/1g9IyJet31+8GuZt2xHdt3Ea7f9131eg0aFMbUiGOHnLfmgBN37O+4P+S+EnnDPyilXn0="));
    const struct {
        QByteArray font;
        bool isBold;
    } cases[] = { { plain, false }, { plain, true }, { upward, false } };
    for (const auto &c : cases) {
        const int number = int(&c - cases);
        // A name for each case, so that a font registered in an earlier round can't be found in
        // place of the new one.
        const QString name = QStringLiteral("Told %1").arg(number);
        // Keeps the font available for as long as it lives, so it has to stay until both the image
        // and the page are drawn.
        const TxEmbeddedFonts::OfDocument fonts({ wrapped(c.font, name, 0) });
        ASSERT_FALSE(fonts.familyFor(name).isEmpty()) << number;
        TxBlock::Run run;
        run.text = QStringLiteral("nnn nn n");
        run.size = 50;
        run.bold = c.isBold;
        // The family under which the font was registered needn't be the name in the document, so
        // it is asked for.
        run.finish = [&](TxCharFormat &format) { format.latin = fonts.familyFor(name); };
        const auto draw = [&run](QPaintDevice *device) {
            QPainter painter(device);
            painter.setWindow(0, 0, 400, 400);
            painter.translate(20, 200);
            TxBlock({ run }).draw(&painter);
        };
        // Averages 10 by 10 pixels into one. Small differences of the edges vanish, while letters
        // of another height or place still stand out.
        const auto blurred = [](const QImage &image) { return image.convertToFormat(QImage::Format_Grayscale8).scaled(40, 40, Qt::IgnoreAspectRatio, Qt::SmoothTransformation); };
        QImage image(400, 400, QImage::Format_RGB32);
        image.fill(Qt::white);
        draw(&image);
        QTemporaryDir folder;
        const QString path = folder.filePath("page");
        printPage(path, 400, draw);
        QProcess reader;
        reader.start("pdftotext", { path, "-" });
        ASSERT_TRUE(reader.waitForFinished());
        EXPECT_EQ(run.text.toStdString(), reader.readAll().simplified().toStdString());
        const QImage slide = blurred(image), page = blurred(QImage(path + ".png"));
        ASSERT_EQ(slide.size(), page.size());
        int darkest = 255, most = 0;
        for (int y = 0; y < slide.height(); ++y) {
            for (int x = 0; x < slide.width(); ++x) {
                darkest = qMin<int>(darkest, slide.constScanLine(y)[x]);
                most = qMax(most, std::abs(slide.constScanLine(y)[x] - page.constScanLine(y)[x]));
            }
        }
        // Something dark must be there at all, or two blank pages would pass as equal.
        EXPECT_GT(200, darkest) << number;
        EXPECT_GT(100, most) << number;
    }
}

// Shaping may replace, join or reorder glyphs, yet searching and copying need the characters as
// typed. Each line is written to a page of its own and read back.
TEST(TextBlock, isFoundInDocumentsAsItWasTyped)
{
    const char *lines[] = { "हिन्दी शीर्षक: कार्यक्रम", "ปีที่ผึ้ง ภาษาไทย น้ำ", "日本語の文章です。中文日文", "السلام لا إله", "مَرْحَبًا", "한국어 텍스트", "——前言", "סעיף שני (בדיקה)", "אזור שינוי", "אזור שני!", "سه‌شنبه می‌رویم", "Plain office", "Tình yêu, tiệc cưới, tiền", "Outlined", "I\u0302les Vie\u0323\u0302t", "столі\u0301 бі\u0301ля я\u0301блука", "i\u0307\u0301 j\u0301 e\u0328\u0301", "Price 978-89" };
    QTemporaryDir folder;
    const QString path = folder.filePath("page.pdf");
    for (const char *line : lines) {
        {
            TxBlock::Run run;
            run.text = QString::fromUtf8(line);
            run.size = 600;
            if (run.text.startsWith(QChar(0x5D0))) // its places are rounded the other way when it is bold
                run.finish = [](TxCharFormat &format) { format.bold = true; };
            if (run.text == QLatin1String("Price 978-89"))
                run.finish = [](TxCharFormat &format) { format.latin = "Noto Sans CJK KR"; }; // has other digits for it
            if (run.text == QLatin1String("Outlined")) {
                run.finish = [](TxCharFormat &format) {
                    drawing::Outline line;
                    line.mutableFill() = drawing::Fill(drawing::Color::fromRgb(0xFF0000));
                    format.outline = drawing::OutlineFetcher({}, line);
                };
            }
            // The names are destroyed in the reverse order of their declaration: painter, page,
            // document and last the writer. The file is then whole when the reader starts.
            QPdfWriter writer(path);
            QPainter document(&writer);
            zpt::PageDevice page(&document);
            QPainter painter(&page);
            painter.setWindow(0, 0, 12000, 12000);
            TxBlock({ run }).draw(&painter);
        }
        QProcess reader;
        reader.start("pdftotext", { path, "-" });
        ASSERT_TRUE(reader.waitForFinished());
        QString found = QString::fromUtf8(reader.readAll());
        // Marks of direction that the reader adds.
        found.remove(QRegularExpression("[\\x{200e}\\x{200f}\\x{202a}-\\x{202e}\\f]"));
        // An accent may come back joined to its letter or apart from it. Both sides are brought to
        // the same form, so only real differences count.
        EXPECT_EQ(QString::fromUtf8(line).normalized(QString::NormalizationForm_C), found.trimmed().normalized(QString::NormalizationForm_C));
    }
}

TEST(TextBlock, staysReadableOnDarkPhotosInBlackAndWhite)
{
    QImage paper(400, 100, QImage::Format_RGB32), photo(400, 100, QImage::Format_RGB32);
    paper.fill(Qt::white);
    photo.fill(Qt::black);
    QPainter document(&paper);
    {
        // The inner block ends the painter and then the page before any pixel of the paper is
        // read.
        zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
        QPainter painter(&page);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.drawImage(0, 0, photo);
        painter.scale(0.1, 0.1);
        TxBlock::Run run;
        run.text = "HHH";
        run.size = 600;
        // White letters are seen only against the photo. If each were just turned black, as dark
        // letters are on white paper, they would vanish in it.
        run.color = Qt::white;
        TxBlock({ run }).draw(&painter);
    }
    int changes = 0; // along a line through the letters
    for (int x = 1; x < paper.width(); ++x)
        changes += (qGray(paper.pixel(x, 30)) > 128) != (qGray(paper.pixel(x - 1, 30)) > 128);
    // Three letters have six stems, and each makes two changes from dark to light or back, up to
    // twelve. Letters that are gone make none.
    EXPECT_GE(changes, 8);
}

// A rocket was gone from all slides once a number on a key followed one.
TEST(TextBlock, emojiStayBesideNumbersOnKeys)
{
    if (TxFonts::installedFamily("Noto Color Emoji").isEmpty())
        GTEST_SKIP();
    const auto drawn = [](const char16_t *text) {
        QImage paper(400, 100, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        TxBlock::Run run;
        run.text = QString::fromUtf16(text);
        run.size = 60;
        TxBlock({ run }).draw(&painter);
        return paper;
    };
    // Drawn before and after the text with the key, and compared pixel by pixel: what the key
    // needs from the font must not spoil the emoji for later texts.
    const QImage rocket = drawn(u"\U0001F680");
    drawn(u"\U0001F680 1\uFE0F\u20E3");
    EXPECT_EQ(rocket, drawn(u"\U0001F680"));
}

TEST(TextBlock, thatNobodySeesIsNotOnPaper)
{
    for (const bool isDrawnByShadow : { false, true }) {
        QImage paper(400, 100, QImage::Format_RGB32);
        paper.fill(Qt::white);
        // A copy from before any drawing, to tell whether the paper was touched at all.
        const QImage empty = paper;
        QPainter document(&paper);
        {
            zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
            QPainter painter(&page);
            TxBlock::Run run;
            run.text = "HHH";
            run.size = 60;
            // Letters without colour are left out. In the second round a shadow alone makes them
            // visible, and then they have to be on the paper in some form.
            run.color = Qt::transparent;
            run.finish = [=](TxCharFormat &format) {
                drawing::EffectList effects = drawing::EffectList::defaultEffect();
                drawing::InnerShadowEffect shadow;
                shadow.distance = 2 * EmuPerPoint;
                shadow.color = drawing::Color::fromQColor(Qt::black);
                if (isDrawnByShadow)
                    effects.setInnerShadow(shadow);
                format.effects = drawing::EffectListFeather(effects, {});
            };
            TxBlock({ run }).draw(&painter);
        }
        // Without the shadow the paper must be as it was, with it something has to be there.
        EXPECT_EQ(isDrawnByShadow, empty != paper) << "there are no shadows on such paper";
    }
}

TEST(TextBlock, takesNoMoreRoomInBlackAndWhite)
{
    qint64 sizes[2];
    for (const auto colors : { zpt::InkColors::All, zpt::InkColors::BlackAndWhite }) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        QPainter document(&writer);
        {
            zpt::PageDevice page(&document, colors);
            QPainter painter(&page);
            TxBlock::Run run;
            // Long enough for the text itself to weigh more in the file than what each document
            // has anyway.
            run.text = QStringLiteral("Stille Nacht, heilige Nacht ").repeated(40);
            run.size = 600;
            TxBlock({ run }).draw(&painter);
        }
        // Ends the document first, as only then is all of it in the buffer and its size final.
        document.end();
        // The comparison gives 0 for all colours and 1 for black and white, which is the index.
        sizes[colors != zpt::InkColors::All] = file.size();
    }
    EXPECT_LT(sizes[1], sizes[0] * 1.1);
}

TEST(TextBlock, lettersWithOutlinesAreBlackInBlackAndWhite)
{
    QImage paper(400, 100, QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter document(&paper);
    {
        zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
        QPainter painter(&page);
        painter.scale(0.1, 0.1);
        TxBlock::Run run;
        run.text = QChar(0x2588); // a block
        run.size = 600;
        run.finish = [](TxCharFormat &format) {
            // Yellow within and red around it: as mere greys both would be lighter than black, and
            // yellow almost white.
            format.fill = drawing::FillFetcher({}, drawing::Fill(drawing::Color::fromRgb(0xFFFF00)));
            drawing::Outline line;
            line.mutableFill() = drawing::Fill(drawing::Color::fromRgb(0xFF0000));
            format.outline = drawing::OutlineFetcher({}, line);
        };
        TxBlock({ run }).draw(&painter);
    }
    // A pixel within the block, which is about 60 pixels large after scaling. It has to be wholly
    // black, not grey.
    EXPECT_EQ(0, qGray(paper.pixel(12, 40)));
}

TEST(TextBlock, outlinesRunAroundWholeArabicWords)
{
    QImage image(800, 600, QImage::Format_RGB32);
    image.fill(Qt::white);
    TxBlock::Run run;
    run.text = QStringLiteral("سس");
    run.size = 1500;
    run.finish = [](TxCharFormat &format) {
        // Without a fill the inside of the word stays white, and any line between its letters
        // would divide it.
        format.fill = {};
        drawing::Outline line;
        line.mutableFill() = drawing::Fill(drawing::Color::fromRgb(0));
        format.outline = drawing::OutlineFetcher({}, line);
    };
    {
        QPainter painter(&image);
        painter.scale(0.2, 0.2);
        TxBlock({ run }).draw(&painter);
    }
    int areas = 0; // around the word and within it
    std::vector<QPoint> next;
    // Tries each pixel as the start of an area. Those already visited were painted black and so
    // begin no second one.
    for (int i = 0; i < image.width() * image.height(); ++i) {
        next.assign(1, { i % image.width(), i / image.width() });
        int size = 0;
        // Keeps its own list of places instead of calling itself, as an area may have hundreds of
        // thousands of pixels.
        while (!next.empty()) {
            const QPoint p = next.back();
            next.pop_back();
            // Asks first whether the point is on the image, since neighbours are added without a
            // look at the borders. Anything darker than 200 counts as outline.
            if (!image.valid(p) || qGray(image.pixel(p)) < 200)
                continue;
            image.setPixel(p, qRgb(0, 0, 0));
            ++size;
            for (const QPoint &way : { QPoint(1, 0), QPoint(-1, 0), QPoint(0, 1), QPoint(0, -1) })
                next.push_back(p + way);
        }
        // Tiny specks, which smooth edges leave where lines meet, aren't areas.
        areas += size > 10;
    }
    // One outside and one inside. Outlines around each letter would cut the word at the join and
    // make a third.
    EXPECT_EQ(2, areas);
}

// Slides with some sentences took seconds each time.
TEST(TextBlock, arabicWordsAreMergedOnce)
{
    QPainterPath letters;
    // With this rule places where joined letters overlap are filled and not left as holes.
    letters.setFillRule(Qt::WindingFill);
    letters.addText(0, 0, QFont(QStringLiteral("Noto Sans Arabic"), 240), QStringLiteral("الرحمن الرحيم ").repeated(10));
    const auto timeOf = [&letters](int times) {
        QElapsedTimer time;
        time.start();
        for (int i = 0; i < times; ++i)
            EXPECT_FALSE(txAroundWords(letters).isEmpty());
        return time.nsecsElapsed();
    };
    const qint64 first = timeOf(1);
    // Three more calls with the same path have to be faster together than the first was alone,
    // which can only be if the result is remembered.
    EXPECT_LT(timeOf(3), first);
}

TEST(TextBlock, coveredAnswersStayCoveredInBlackAndWhite)
{
    // A black cover hides dark letters on the screen, a yellow one marks them. On paper in two
    // colours the first must still hide and the second must still let them be read.
    for (const QColor &cover : { QColor(Qt::black), QColor(Qt::yellow) }) {
        QImage paper(400, 100, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter document(&paper);
        {
            zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
            QPainter painter(&page);
            painter.scale(0.1, 0.1);
            TxBlock::Run run;
            run.text = "HHH";
            run.size = 600;
            run.color = QColor(0x1F, 0x29, 0x33);
            run.finish = [&](TxCharFormat &format) { format.highlight = cover; };
            TxBlock({ run }).draw(&painter);
        }
        int changes = 0; // along a line through the letters
        // Stays between 10 and 80, within the covered stretch, so that the edges of the highlight
        // itself aren't counted.
        for (int x = 10; x < 80; ++x)
            changes += (qGray(paper.pixel(x, 30)) > 128) != (qGray(paper.pixel(x - 1, 30)) > 128);
        // No change at all along the row under black, and at least one under yellow.
        EXPECT_EQ(cover == Qt::black, !changes);
    }
}

/// Quotes, dashes and dots are the same characters in Chinese and in Latin texts, but not as wide.
TEST(TextFonts, signsLookLikeTheLettersAroundThem)
{
    const struct {
        const char16_t *text;
        const char *fonts; ///< of each character: Chinese or Latin
    } cases[] = { { u"称“AI”者", "CCLLCC" }, { u"他说“Hi”", "CCCLLC" }, { u"He’s “in”", "LLLLLLLLL" }, { u"——20年", "CCLLC" }, { u"2—3年……", "LCLCCC" } };
    // Quotes, dashes and dots go to the Chinese font as soon as Chinese letters are in the text,
    // even around "Hi" or between 2 and 3, while letters and digits stay Latin. Without any
    // Chinese letter, as in "He’s “in”", all is Latin.
    for (const auto &c : cases) {
        TxParaSource source;
        TxCharFormat format;
        format.latin = "Carlito";
        format.asian = "Noto Sans CJK SC";
        TxSourceReader::append(source, format, QString::fromUtf16(c.text));
        QString fonts;
        // Writes one letter for each character of a segment, so the result can be compared
        // whatever the number of segments.
        for (const TxSegment &segment : source.segments)
            fonts += QString(segment.family == format.asian ? "C" : "L").repeated(segment.length);
        EXPECT_EQ(QString(c.fonts), fonts) << QString::fromUtf16(c.text).toStdString();
    }
    // Numbers in Arabic text have the Arabic font, too.
    TxParaSource source;
    TxCharFormat format;
    format.latin = "Carlito";
    format.complex = "Liberation Serif";
    // The digits are the same characters in any language, so it is this value, one for Arabic,
    // that makes them take the complex font and not the Latin one.
    format.language = 0x1401;
    TxSourceReader::append(source, format, "2018");
    EXPECT_EQ(format.complex, source.segments.value(0).family);
}
