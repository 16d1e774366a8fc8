/*
 * Runs the same random edits on TxData and on a plain model with one format per character and one
 * level per paragraph, and compares the two along the way. Copies taken between the steps are
 * compared at the end, to show that later edits don't reach into them. A second test gives each
 * paragraph a unit and looks which paragraph carries it after a single edit.
 */
#include "core/text/tx_data.h"

#include <gtest/gtest.h>

#include <random>

namespace {

/// The same text without any cleverness: a format for each character, kept by value.
struct PlainText {
    struct Format {
        // 0 stands for a property that charFormat() leaves out and that is expected to read back
        // as 0.
        int size = 0, bold = 0;
        bool operator==(const Format &o) const { return size == o.size && bold == o.bold; }
    };
    // The same start as init({}, {}): one mark, one format, one paragraph.
    QString text = "\r";
    QVector<Format> formats { {} };
    QVector<int> levels { 0 }; ///< of the paragraphs

    // Counts the marks before pos, so a mark belongs to the paragraph it ends: with "ab" and "cd",
    // position 2 is in paragraph 0 and position 3 in paragraph 1.
    int paraOf(int pos) const { return text.left(pos).count('\r'); }
};

TxBeanGCPRange randomRange(std::mt19937 &random, int length)
{
    // Both ends are below length, so given the length of the text, the range leaves the last mark
    // out. length must be above 0, or the remainder divides by zero.
    const int a = int(random() % unsigned(length)), b = int(random() % unsigned(length));
    return { qMin(a, b), qAbs(a - b) };
}

zav::KPropertyBagRef charFormat(int size, int bold)
{
    // A new bag on each call, so equal looks arrive under different pointers and joining has to
    // work by value.
    zav::KPropertyBagRef bag(getDefaultTextPropTable());
    if (size)
        bag.set(Chp::FontSize, size);
    if (bold)
        bag.set(Chp::Bold, bold);
    return bag;
}

// A failed ASSERT leaves only this function, so the loop that calls it asks HasFatalFailure() to
// stop.
void compare(const PlainText &plain, const TxData &data)
{
    ASSERT_EQ(plain.text, data.text);
    ASSERT_EQ(plain.levels.size(), data.paras.size());
    int pos = 0;
    for (const TxSpan &span : data.spans) {
        for (int i = 0; i < span.length; ++i, ++pos) {
            ASSERT_EQ(plain.formats[pos].size, int(span.chp.value(Chp::FontSize))) << pos;
            ASSERT_EQ(plain.formats[pos].bold, int(span.chp.value(Chp::Bold))) << pos;
        }
    }
    ASSERT_EQ(plain.text.size(), pos);
    pos = 0;
    for (int i = 0; i < data.paras.size(); ++i) {
        ASSERT_EQ(plain.levels[i], int(data.paras[i].pap.value(Pap::Level)));
        pos += data.paras[i].length;
        ASSERT_EQ('\r', plain.text[pos - 1].unicode());
    }
    ASSERT_EQ(plain.text.size(), pos);
    // at is the start of run i. check() only adds up the lengths of runs, so whether they are
    // joined and cut rightly is tested here.
    for (int i = 1, at = data.spans[0].length; i < data.spans.size(); at += data.spans[i++].length) {
        ASSERT_TRUE(data.text[at - 1] == QChar(TxParagraphMark)
            || !isEqualPropertyBag(data.spans[i - 1].chp.get(), data.spans[i].chp.get()))
            << "runs not joined";
        // Without the run's last character, which may be a mark.
        ASSERT_FALSE(QStringView(data.text).mid(at, data.spans[i].length - 1).contains(QChar(TxParagraphMark)))
            << "a run reaches over a mark";
    }
}

}

TEST(TxData, equalsPlainTextAfterRandomEditsAndUndo)
{
    // A fixed seed, so that a failure comes back at the same step.
    std::mt19937 random(7);
    // Nine code units, one of them a mark. The last character takes two, so its halves also go in
    // singly.
    const QString pool = QStringLiteral("ab c\r\x0B\u4E2D\U0001F600");
    TxData data;
    data.init({}, {});
    PlainText plain;
    QVector<QPair<PlainText, TxData>> history;

    for (int step = 0; step < 30000 && !::testing::Test::HasFatalFailure(); ++step) {
        // Makes 310 pairs over the whole loop.
        if (step % 97 == 0)
            history.append({ plain, data });
        const int length = data.text.size();
        switch (random() % 8) {
        case 0:
        case 1:
        case 2: { // replace or insert, mostly short
            TxBeanGCPRange range = randomRange(random, length);
            // Two times out of three the edit is a pure insert.
            if (random() % 3)
                range.length = 0;
            QString added;
            for (unsigned n = random() % 5; n; --n)
                added += pool[int(random() % unsigned(pool.size()))];
            const PlainText::Format format { random() % 2 ? 400 : 0, int(random() % 2) };
            data.replace(range.start, range.length, added, charFormat(format.size, format.bold));

            // What follows a mark that is replaced by a mark isn't touched.
            const int sameMark = range.length && added.endsWith('\r') && plain.text[range.end() - 1] == '\r';
            // plain still holds the old text here. When the removal takes a mark, its end lies in
            // the next paragraph, which joins the first unless a mark comes in its place.
            const int first = plain.paraOf(range.start), last = plain.paraOf(range.end() - sameMark);
            // The case where replaceParas() finds nothing left of the first paragraph: removing
            // "ab" and its mark in front of "cd" leaves the level of "cd".
            const bool wholeParas = added.size() == sameMark && last > first
                && (range.start == 0 || plain.text[range.start - 1] == '\r');
            const int level = plain.levels[wholeParas ? last : first];
            plain.levels.remove(first, last - first + 1);
            // One level for each new mark and one for the rest: b replaced by x, a mark and y
            // turns one paragraph into two.
            plain.levels.insert(first, added.count('\r') + 1 - sameMark, level);
            plain.text.replace(range.start, range.length, added);
            plain.formats.remove(range.start, range.length);
            plain.formats.insert(range.start, added.size(), format);
            break;
        }
        case 3: { // type without a format
            const int pos = int(random() % unsigned(length));
            data.replace(pos, 0, u"x", {});
            // The model's version of lookOfNew() for typing: the look comes from the character
            // before, at the start of a paragraph from the one behind.
            const bool atStart = pos == 0 || plain.text[pos - 1] == '\r';
            plain.formats.insert(pos, plain.formats[atStart ? pos : pos - 1]);
            plain.text.insert(pos, 'x');
            break;
        }
        case 4:
        case 5: { // size set, bold taken away
            // length + 1 lets the range take in the last mark, which may change its look though it
            // must not be removed.
            const TxBeanGCPRange range = randomRange(random, length + 1);
            zav::KPropertyBagRef change(getDefaultTextPropTable());
            const int size = 200 + 20 * int(random() % 3);
            const bool remove = random() % 2;
            change.set(Chp::FontSize, size);
            if (remove)
                change.remove(Chp::Bold);
            data.applyChp(range, change.get(), TxMerge);
            for (int i = range.start; i < range.end(); ++i) {
                plain.formats[i].size = size;
                if (remove)
                    plain.formats[i].bold = 0;
            }
            break;
        }
        case 6: { // levels
            const TxBeanGCPRange range = randomRange(random, length);
            const int level = int(random() % 3);
            zav::KPropertyBagRef change(getDefaultParaPropTable());
            change.set(Pap::Level, level);
            data.applyPap(range, change.get(), TxMerge);
            // An empty range still changes the paragraph that it stands in.
            const int last = plain.paraOf(range.length ? range.end() - 1 : range.start);
            for (int i = plain.paraOf(range.start); i <= last; ++i)
                plain.levels[i] = level;
            break;
        }
        case 7: // places
            for (int i = 0; i < 3; ++i) {
                const int pos = int(random() % unsigned(length));
                int start = -1;
                ASSERT_EQ(plain.paraOf(pos), data.paraAt(pos, &start));
                // A search from -1 would begin at the last character, so position 0 is handled
                // apart.
                ASSERT_EQ(pos ? plain.text.lastIndexOf('\r', pos - 1) + 1 : 0, start);
                const int span = data.spanAt(pos, &start);
                ASSERT_TRUE(start <= pos && pos < start + data.spans[span].length);
            }
            break;
        }
        ASSERT_TRUE(data.check());
        // Comparing walks the whole text, so longer ones have their turn only on each 16th step.
        // length is the one from before the step.
        if (step % 16 == 0 || length < 40)
            compare(plain, data);
        if (length > 400) {
            data.replace(0, length - 20, {}, {});
            const int cut = plain.paraOf(length - 20);
            plain.levels.remove(0, cut);
            plain.text.remove(0, length - 20);
            plain.formats.remove(0, length - 20);
        }
    }
    // The copies share lists and bags with data, so an edit that changed a shared one in place
    // would show here.
    for (const auto &old : history)
        compare(old.first, old.second);
}

TEST(TxData, paragraphsKeepTheirIdentity)
{
    const struct {
        const char *text;
        int pos, removed;
        const char *added;
        const char *after; ///< the paragraph that each one was, "-" for new ones
    } cases[] = {
        { "ab\rcd\r", 2, 0, "\r", "0-1" }, // Enter at the end
        { "ab\rcd\r", 0, 0, "\r", "-01" }, // Enter at the start pushes the text down
        { "ab\rcd\r", 1, 0, "\r", "0-1" },
        { "ab\rcd\r", 2, 1, "", "0" }, // joining keeps the first
        { "ab\rcd\r", 0, 3, "", "1" }, // a whole paragraph
        { "ab\rcd\ref\r", 1, 6, "", "0" },
        { "ab\rcd\r", 3, 3, "", "0" }, // the last one with its mark
    };
    for (const auto &c : cases) {
        TxData data;
        data.init({}, {});
        const QString text = QString::fromLatin1(c.text);
        // Without the last mark, which init() has already put there.
        data.replace(0, 0, QStringView(text).left(text.size() - 1), {});
        // No stream is needed, since only the pointers are compared.
        for (TxPara &para : data.paras)
            para.unit = zbase::adoptPtr(new TxParaUnit(nullptr));
        // Holds on to the old units, so one that the edit drops lives on and no new object can
        // take its address.
        const QVector<TxPara> before = data.paras;
        data.replace(c.pos, c.removed, QString::fromLatin1(c.added), {});
        ASSERT_TRUE(data.check());

        QString after;
        for (const TxPara &para : data.paras) {
            int was = -1;
            // Finds the old paragraph with the same unit. One without a unit stays at -1 and is
            // written as "-".
            for (int i = 0; i < before.size(); ++i)
                was = para.unit && para.unit == before[i].unit ? i : was;
            after += was < 0 ? QStringLiteral("-") : QString::number(was);
        }
        EXPECT_EQ(QString::fromLatin1(c.after), after) << c.text << c.pos;
    }
}
