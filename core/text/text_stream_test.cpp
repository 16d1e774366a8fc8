/*
 * Checks texts that live in a data layer without a frame, and beside them number styles, the font
 * table and date fields. A text test builds a Document, edits it through insert and format, and
 * compares the text or the properties read back with formatAt. Positions count UTF-16 units, and
 * the text ends with a paragraph mark that counts too, so "abc" has length 4. Where it matters
 * which links end, a test swaps the stream for a subclass whose endsWithItsWords decides that.
 */
#include "core/text/text_stream.h"

#include "core/base/strings.h"
#include "core/store/transaction.h"
#include "core/text/field.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/numbering.h"
#include "core/text/text_format.h"
#include "core/text/text_range.h"
#include "core/text/word_gaps.h"

#include <QFile>
#include <QFontDatabase>
#include <QRegularExpression>
#include <QTextLayout>

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

/// A text in a document with an undo history, but without a frame.
struct Document {
    // Destroyed in reverse order: the stream goes first, then the tool, and last the layer that
    // both were made from.
    zbase::tv_stdptr<IKDataLayer> layer;
    zbase::tv_stdptr<IKTransactionTool> tool;
    zbase::tv_stdptr<KTextStreamBase> stream;

    explicit Document(const char *text = "")
    {
        _zav_CreateDataLayer(layer.put());
        _zav_CreateTransactionToolEx(tool.put(), layer.get(), nullptr, nullptr);
        zav::createAtom(layer.get(), stream.put());
        insert(0, 0, QString::fromUtf8(text));
    }
    void insert(int pos, int replaced, const QString &text)
    {
        stream->InsertTextEx(pos, replaced, wstr(text), text.size(), nullptr, 0);
    }
    QString text() const { return stream->text(); }
    /// Sets one property of the characters.
    void format(const TxBeanGCPRange &range, uint32_t id, ZVALUE value)
    {
        zav::KPropertyBagRef bag(getDefaultTextPropTable());
        bag.set(id, value);
        stream->SetTextProp(range, bag.get(), TxMerge, 0, 0, nullptr);
    }
    // Reads the run's own properties without looking into styles; where the run sets nothing, the
    // tests expect 0. For Chp::Actions the value is a pointer in the form of a number.
    ZVALUE formatAt(int pos, uint32_t id)
    {
        zav::KPropertyBagRef bag;
        stream->GetCurChpx(stream->LocateSpanGCP(pos), bag.put(), nullptr);
        return bag.value(id);
    }
};

}

TEST(TextStream, deletesAndInsertsAtTheEnds)
{
    // The last mark is added to before: "x\ry" is stored as "x\ry\r", and deleting { 1, 3 } leaves
    // "x\r". In "x\r\r" the range { 2, 1 } is the last mark alone; it goes with keepMark 0 and
    // stays with 1. A length of 100 is cut at the end of the text.
    const struct {
        const char *before;
        int start, length, keepMark;
        const char *after;
    } cases[] = {
        { "abc", 0, 4, 0, "\r" }, // the last mark stays when no other takes its place
        { "x\r", 2, 1, 0, "x\r" },
        { "x\r", 2, 1, 1, "x\r\r" },
        { "x\ry", 1, 3, 0, "x\r" },
        { "x\ry", 2, 2, 0, "x\r" }, // a whole last paragraph
        { "abc", 1, 100, 1, "a\r" },
        { "abc", 4, 0, 1, "abc\r" },
    };
    for (const auto &c : cases) {
        Document document(c.before);
        const TxBeanGCPRange range { c.start, c.length };
        EXPECT_EQ(S_OK, document.stream->DeleteText(&range, 1, c.keepMark, 0));
        EXPECT_EQ(QString::fromLatin1(c.after), document.text()) << c.before << c.start;
        EXPECT_TRUE(document.stream->data().check());
    }

    Document document("ab");
    document.insert(3, 0, QStringLiteral("c")); // behind everything is before the last mark
    // Both kinds of line ends become one \r, so the 5 characters inserted count as 4 and the text
    // has 8. Position 9 below is therefore one too far.
    document.insert(0, 0, QStringLiteral("1\r\n2\n"));
    EXPECT_EQ(QStringLiteral("1\r2\rabc\r"), document.text());
    const WCHAR x = 'x';
    EXPECT_EQ(IndexPastEnd, document.stream->InsertTextEx(9, 0, &x, 1, nullptr, 0));
    EXPECT_EQ(IndexPastEnd, document.stream->InsertTextEx(-1, 0, &x, 1, nullptr, 0));
}

TEST(TextStream, undoesTypingFormatsAndRollsBack)
{
    Document document("one two");
    std::mt19937 random(3);
    QVector<QPair<QString, QVector<int>>> states;
    auto state = [&] {
        QVector<int> sizes;
        for (int i = 0; i < document.stream->GetLength(); ++i)
            sizes.append(int(document.formatAt(i, Chp::FontSize)));
        return qMakePair(document.text(), sizes);
    };
    // More than the 100 steps below, so that no step is lost before everything is undone.
    document.tool->SetUndoLimit(150);
    for (int step = 0; step < 100; ++step) {
        states.append(state());
        document.tool->StartTrans(1);
        // The five edits lie in one transaction and must be undone as one step. The length is at
        // least 1 because the last mark stays, so the modulo has a divisor.
        for (int i = 0; i < 5; ++i) {
            const int length = document.stream->GetLength();
            const int pos = int(random() % unsigned(length));
            if (random() % 2)
                document.insert(pos, int(random() % 3), QString(QChar('a' + step % 26)) + (i ? "" : "\r"));
            else
                document.format({ pos, length - pos }, Chp::FontSize, 200 + 20 * int(random() % 20));
        }
        // A transaction inside the open one: rolling it back must drop the insert and keep the
        // five edits before it.
        document.tool->StartTrans(1);
        const auto inner = state();
        document.insert(0, 1, QStringLiteral("dropped\r"));
        document.tool->Rollback();
        ASSERT_EQ(inner, state());
        document.tool->CommitTrans(u"Typing", CommitStep, 0);
    }
    states.append(state());
    // states holds 101 entries, the last of which is the present one, so the first undo must lead
    // to number 99.
    for (int i = states.size() - 2; i >= 0; --i) {
        document.tool->Undo(0, 1);
        ASSERT_EQ(states[i], state()) << i;
    }
    document.tool->Redo(0, 100);
    EXPECT_EQ(states.last(), state());
}

TEST(TextStream, rangesFollowUndo)
{
    Document document("the plan of a day");
    zbase::tv_stdptr<IKTextRange> word, after;
    const auto at = [&document](IKTextRange *range) {
        int end = 0;
        const int start = range->GetPos(&end);
        return document.text().mid(start, end - start);
    };
    document.tool->StartTrans(1);
    document.insert(4, 4, QStringLiteral("way"));
    document.tool->CommitTrans(u"Replace", CommitStep, 0);
    // Both ranges are made on the changed text, "the way of a day". Undoing makes the word one
    // character longer, so word must grow to { 4, 4 } and after must move from 13 to 14.
    ASSERT_EQ(S_OK, _TxCreateTextRange(document.stream.get(), { 4, 3 }, word.put()));
    ASSERT_EQ(S_OK, _TxCreateTextRange(document.stream.get(), { 13, 3 }, after.put()));
    for (const char *expected : { "plan", "way", "plan" }) {
        // The first letter of the expected word chooses the direction: undo, redo, undo.
        expected[0] == 'p' ? document.tool->Undo(0, 1) : document.tool->Redo(0, 1);
        EXPECT_EQ(expected, at(word.get()));
        EXPECT_EQ("day", at(after.get()));
    }
}

TEST(TextStream, findsWordsAndBlanks)
{
    // start and end enclose the piece that holds pos, with end behind its last character. The
    // joined emoji take 2 + 1 + 2 units, from 2 to 7, and pos 3 lies in the middle of the first
    // pair.
    const struct {
        const char *text;
        int pos, start, end;
    } cases[] = {
        { "hello world", 2, 0, 5 },
        { "hello world", 5, 5, 6 },
        { "hello world", 6, 6, 11 },
        { "a   b", 2, 1, 4 },
        { "a\rb", 1, 1, 2 },
        { "ab", 3, 2, 3 }, // the end belongs to the last mark
        { "市场分析 2025", 1, 0, 2 }, // by dictionary
        { "市场分析 2025", 2, 2, 4 },
        { "สวัสดีครับ", 7, 6, 10 },
        { "x \xF0\x9F\x91\xA9\xE2\x80\x8D\xF0\x9F\x9A\x80 y", 3, 2, 7 }, // joined emoji stay whole
    };
    for (const auto &c : cases) {
        Document document(c.text);
        int start = -1, end = -1;
        EXPECT_EQ(S_OK, document.stream->FindSegmentation(c.pos, 0, &start, 0));
        EXPECT_EQ(S_OK, document.stream->FindSegmentation(c.pos, 1, &end, 0));
        EXPECT_EQ(c.start, start) << c.text << c.pos;
        EXPECT_EQ(c.end, end) << c.text << c.pos;
    }
}

TEST(TextStream, draggedWordsTakeTheirBlanksAlong)
{
    const struct {
        const char *before; ///< what lies between [ and ] goes to ^
        const char *after;
    } cases[] = {
        { "one [two] three^", "one three two" },
        { "^one two [three]", "three one two" },
        { "one [two], three^ four", "one, three two four" },
        { "one, ^two [three]", "one, three two" },
        { "o[n]e two^", "oe twon" }, // letters are no words
        { "演[示]文稿^", "演文稿示" },
    };
    for (const auto &c : cases) {
        QString text = QString::fromUtf8(c.before);
        const auto take = [&text](QChar sign) {
            const int at = text.indexOf(sign);
            text.remove(at, 1);
            return at;
        };
        // The signs are taken out from left to right, since removing one moves those behind it.
        // From "one [two] three^" come start 4, end 7 and target 13; a ^ in front of the brackets
        // has to go before them.
        const bool isBehind = text.indexOf('^') > text.indexOf('[');
        int target = isBehind ? 0 : take('^');
        const int start = take('['), end = take(']');
        target = isBehind ? take('^') : target;
        Document document(text.toUtf8().constData());
        const TxBeanGCPRange dragged { start, end - start };
        // Must be asked before the insert, as dragged is given in positions of the unchanged text.
        const bool areWords = areWholeWords(document.stream.get(), dragged);
        zbase::tv_stdptr<IKTextRange> range;
        ASSERT_EQ(S_OK, _TxCreateTextRange(document.stream.get(), dragged, range.put()));
        const QString moved = text.mid(start, end - start);
        // Copy first, then delete. "one two three" becomes "one two threetwo", partWords puts a
        // blank before the copy, deleting leaves two blanks after "one", and closeWordGap takes
        // one away.
        document.insert(target, 0, moved);
        if (areWords)
            partWords(document.stream.get(), { target, moved.size() });
        range->DeleteText(1);
        if (areWords)
            closeWordGap(document.stream.get(), range->GetPos(nullptr));
        EXPECT_STREQ(c.after, qPrintable(document.text().chopped(1))) << c.before;
    }
}

TEST(TextStream, changesOnlyWhatTheUserTouchedInAMixedRange)
{
    Document document("abcd");
    document.format({ 0, 2 }, Chp::FontSize, 400);
    document.format({ 0, 2 }, Chp::Bold, 1);
    document.format({ 2, 2 }, Chp::FontSize, 360);
    const TxBeanGCPRange all { 0, 4 };

    zbase::tv_stdptr<IKTextFont> font;
    ASSERT_EQ(S_OK, document.stream->GetTextFonts(&all, 0, font.put()));
    // Bold is mixed although the second run doesn't have it at all, because the 1 of the first run
    // isn't the preset.
    auto *bag = static_cast<KTextFontBase *>(font.get())->GetProperty();
    EXPECT_EQ(zav::PropertyState::Mixed, bag->state(Chp::FontSize));
    EXPECT_EQ(zav::PropertyState::Mixed, bag->state(Chp::Bold));

    // Italic is the one property set on the font. Size and bold are still marked as mixed, and
    // applying the font must not write them, or both halves would get the same.
    font->SetItalic(1);
    document.stream->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr);
    const int sizes[] = { 400, 400, 360, 360 }, bold[] = { 1, 1, 0, 0 };
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(sizes[i], document.formatAt(i, Chp::FontSize));
        EXPECT_EQ(bold[i], document.formatAt(i, Chp::Bold));
        EXPECT_EQ(1, document.formatAt(i, Chp::Italic));
    }

    // Taking a property away works over runs that have it and runs that don't.
    document.stream->GetTextFonts(&all, 0, font.put());
    static_cast<KTextFontBase *>(font.get())->ClearProp(Chp::Bold);
    document.stream->SetTextFont(&all, 1, font.get(), TxMerge, 0, 0, nullptr);
    EXPECT_EQ(0, document.formatAt(0, Chp::Bold));
    EXPECT_EQ(400, document.formatAt(0, Chp::FontSize));
}

TEST(TextStream, rangesFollowEditsAndTypeOneAfterTheOther)
{
    Document document("hello world");
    zbase::tv_stdptr<IKTextRange> range;
    ASSERT_EQ(S_OK, _TxCreateTextRange(document.stream.get(), { 6, 5 }, range.put()));
    document.insert(0, 0, QStringLiteral(">> "));
    int end = 0;
    EXPECT_EQ(9, range->GetPos(&end));
    EXPECT_EQ(14, end);
    // The first insert replaces "world"; the second goes behind "you" and doesn't replace it.
    // InsertAfter extends the range, which ends at 15 after both calls.
    range->InsertText(u"you", 3, nullptr);
    range->InsertText(u"!", 1, nullptr);
    range->InsertAfter(u"?", 1);
    range->InsertAfter(u"?", 1);
    EXPECT_EQ(QStringLiteral(">> hello you!??\r"), document.text());
    // Takes away positions 1 to 12, which covers the start of the range; its end moves from 15 to
    // 3.
    const TxBeanGCPRange most { 1, 12 };
    document.stream->DeleteText(&most, 1, 1, 0);
    range->GetPos(&end);
    EXPECT_EQ(3, end);
}

TEST(TextStream, listsAreNumberedAlike)
{
    Document document("a\rb\rc\rd\re");
    int number = -1;
    for (const int pos : { 0, 2, 4, 6 })
        EXPECT_EQ(S_OK, document.stream->SetAutonum(pos, 3, 1, 1, &number, nullptr));
    EXPECT_EQ(0, number);
    EXPECT_EQ(1, document.stream->GetAutonumCount());

    auto setPara = [&](int pos, uint32_t id, int value) {
        zav::KPropertyBagRef bag(getDefaultParaPropTable());
        bag.set(id, value);
        document.stream->SetParaProp({ pos, 0 }, bag.get(), TxMerge, 0, 0);
    };
    auto shown = [&] {
        QString numbers;
        for (const int pos : { 0, 2, 4, 6, 8 })
            numbers += QString::number(document.stream->GetRenderNumber(pos)) + ' ';
        return numbers.trimmed();
    };
    EXPECT_EQ(QStringLiteral("1 2 3 4 0"), shown());
    setPara(2, Pap::Level, 1);
    EXPECT_EQ(QStringLiteral("1 1 2 3 0"), shown());

    // This just adds an entry with start 5; the paragraph changes when ListId is set. The one
    // behind it still has entry 0 and, after another list, begins at 1.
    document.stream->SetAutonumStart(4, 0, 5, &number);
    EXPECT_EQ(1, number);
    setPara(4, Pap::ListId, number);
    EXPECT_EQ(QStringLiteral("1 1 5 1 0"), shown());

    const TxUserEdit typing(document.stream.get());
    setPara(6, Pap::Level, 1);
    EXPECT_EQ(QStringLiteral("1 1 5 1 0"), shown());
    // The last paragraph gets an entry of its own, with another style. Level 2 comes in between so
    // that going to 0 is a change; with typing alive, that change makes it join the list of the
    // third paragraph, which shows 5, and go on with 6.
    document.stream->SetAutonum(8, 0, 1, 1, &number, nullptr);
    setPara(8, Pap::Level, 2);
    setPara(8, Pap::Level, 0);
    EXPECT_EQ(QStringLiteral("1 1 5 1 6"), shown()) << "goes on with the numbers of its neighbours";
    setPara(8, Pap::Level, 2);
    EXPECT_EQ(QStringLiteral("1 1 5 1 1"), shown()) << "and begins anew below them";
}

TEST(TextStream, ownIndentsMoveWithTheirLevelThoughNoStyleKnowsIt)
{
    Document document("a");
    // The three steps build on one another. The indent of 360 belongs to level 0 and a level adds
    // 720: 360 + 2 * 720 = 1800, then 360 + 720 = 1080.
    for (const auto &[id, value, expected] : { std::tuple(Pap::LeftIndent, TxIndent::twips(360), 360), std::tuple(Pap::Level, 2, 1800), std::tuple(Pap::Level, 1, 1080) }) {
        zav::KPropertyBagRef bag(getDefaultParaPropTable());
        bag.set(id, value);
        document.stream->SetParaProp({ 0, 0 }, bag.get(), TxMerge, 0, 0);
        EXPECT_EQ(expected, TxIndent::amount(int(getPropBagValue(document.stream->data().paras.at(0).pap.get(), Pap::LeftIndent))));
    }
}

TEST(Numbering, writesEachStyle)
{
    // Letters are doubled after the 26th: 28 is 26 + 2 and gives "bb". Style -2 gives no text at
    // all, while the number 0 is written out.
    const struct {
        int style, number;
        const char *text;
    } cases[] = { { 0, 1, "a." }, { 0, 28, "bb." }, { 1, 26, "Z." }, { 2, 7, "7)" }, { 3, 12, "12." }, { 4, 4, "(iv)" },
        { 7, 1999, "MCMXCIX." }, { 12, 3, "(3)" }, { 13, 3, "3" }, { 17, 23, "二十三." }, { 17, 105, "一百〇五." },
        { 16, 10, "十" }, { 18, 3, "③" }, { 19, 3, "③" }, { 20, 3, "❸" }, { 26, 10, "１０" }, { 42, 12, "(๑๒)" }, { -2, 3, "" }, { 3, 0, "0." } };
    for (const auto &c : cases)
        EXPECT_EQ(QString::fromUtf8(c.text), numberText(c.style, c.number)) << c.style << ' ' << c.number;
}

TEST(FontTable, knowsEachNameOnceAndFindsSubstitutes)
{
    auto table = zbase::adoptPtr(zbase::KComObject<KFontTable>::create());
    const int arial = table->indexOf(QStringLiteral("Arial"));
    EXPECT_EQ(arial, table->indexOf(QStringLiteral("ARIAL")));
    EXPECT_NE(arial, table->indexOf(QStringLiteral("Calibri")));
    EXPECT_EQ(2, table->Count());

    const struct {
        const char *name, *family;
    } cases[] = { { "Arial", "Liberation Sans" }, { "calibri light", "Carlito" }, { "Cambria", "Caladea" },
        { "Times New Roman", "Liberation Serif" }, { "微软雅黑", "Noto Sans CJK SC" }, { "ＭＳ Ｐゴシック", "Noto Sans CJK JP" },
        { "仿宋_GB2312", "Noto Serif CJK SC" }, { "方正小标宋简体", "Noto Serif CJK SC" }, { "汉仪旗黑", "Noto Sans CJK SC" },
        { "Some Unknown Mono", "Liberation Mono" }, { "Graphik Semibold", "Liberation Sans" } };
    for (const auto &c : cases) {
        const int index = table->indexOf(QString::fromUtf8(c.name));
        EXPECT_EQ(QString::fromLatin1(c.family), table->renderFamily(index, 0)) << c.name;
        TxFontFamilyNameEx entry;
        table->GetAtEx(index, &entry);
        EXPECT_TRUE(entry.substituted) << c.name;
        EXPECT_EQ(QString::fromLatin1(c.family).contains("Mono"), entry.pitchAndFamily != 0) << c.name << ": other programs look for that kind";
    }
}

TEST(FontTable, savedFilesDontTellWhichFontsSomebodyHas)
{
    QFile file("/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf");
    if (!file.open(QFile::ReadOnly))
        GTEST_SKIP();
    // Font files hold names with two bytes a character too, high byte first, so the name is
    // replaced in that form as well.
    const auto wide = [](const char *name) {
        QByteArray bytes;
        for (; *name; ++name)
            bytes.append('\0').append(*name);
        return bytes;
    };
    // Another length would shift what lies behind the name and break the offsets in the file.
    const char *const own = "Anns Handwriting"; // as long as the name that it replaces
    const QByteArray font = file.readAll().replace("DejaVu Sans Mono", own).replace(wide("DejaVu Sans Mono"), wide(own));
    const auto said = [own] {
        auto table = zbase::adoptPtr(zbase::KComObject<KFontTable>::create());
        TxFontFamilyName entry;
        table->GetAt(table->indexOf(own), &entry);
        return int(entry.pitchAndFamily);
    };
    // The order in this declaration matters: missing is asked before the font is registered.
    const int missing = said(), id = QFontDatabase::addApplicationFontFromData(font);
    TxFonts::refresh();
    // Shows that the font is really seen as installed; without that the next comparison would
    // prove nothing.
    EXPECT_EQ(own, TxFonts::installedFamily(own).toStdString());
    EXPECT_EQ(missing, said());
    QFontDatabase::removeApplicationFont(id);
    TxFonts::refresh();
}

TEST(TextStream, whatIsTypedBehindALinkIsNoPartOfIt)
{
    const struct {
        int typedAt;
        bool isLink;
    } cases[] = { { 1, false }, { 2, true }, { 3, false }, { 4, false } }; // the link holds characters 1 and 2
    for (const auto &c : cases) {
        Document document("abcd");
        // A bare object is enough for a link, as the test asks just whether a pointer is set.
        // static_cast comes before reinterpret_cast below, so that the number is the address of
        // the IUnknown part.
        const auto actions = zbase::adoptPtr(new zbase::KUnknown<IUnknown>);
        document.format({ 1, 2 }, Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
        document.format({ 0, 4 }, Chp::Bold, 1);
        const TxUserEdit typing(document.stream.get());
        document.insert(c.typedAt, 0, "x");
        EXPECT_EQ(document.formatAt(c.typedAt, Chp::Actions) != 0, c.isLink) << c.typedAt;
        EXPECT_EQ(document.formatAt(c.typedAt, Chp::Bold), 1) << c.typedAt;
    }
}

/// Whose links all end when somebody changes their words.
class StrangersText : public KTextStreamBase {
protected:
    bool endsWithItsWords(ZVALUE, const QString &, Written) const override { return true; }
};

TEST(TextStream, linksThatEndLeaveTheTextInOrder)
{
    const auto one = zbase::adoptPtr(new zbase::KUnknown<IUnknown>), other = zbase::adoptPtr(new zbase::KUnknown<IUnknown>);
    const ZVALUE links[] = { reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(one.get())), reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(other.get())) };
    Document document;
    zbase::tv_stdptr<StrangersText> stream;
    ASSERT_EQ(S_OK, zav::createAtom(document.layer.get(), stream.put()));
    document.stream = stream.get();
    std::mt19937 random(5);
    const auto number = [&random](int below) { return int(random() % unsigned(below)); };
    for (int step = 0; step < 20000; ++step) {
        // pos is below length, so size has a positive bound, and pos + size reaches the end of the
        // text at most.
        const int length = document.stream->GetLength(), pos = number(length), size = number(qMin(12, length - pos + 1));
        if (number(3))
            document.insert(pos, number(2) ? size : 0, QString("ab cd\ref").mid(number(5), length < 200 ? 1 + number(4) : number(2)));
        else
            document.format({ pos, size }, Chp::Actions, links[number(2)]);
        // Walks from run to run: each has to start where the last one ended and hold at least one
        // character, and the final one must end with the text. So gaps, overlaps and empty runs
        // are found.
        int end = 0;
        zav::KPropertyBagRef look;
        for (TxBeanGCPRange run; end < document.stream->GetLength(); end = run.end()) {
            ASSERT_EQ(S_OK, document.stream->GetCurChpx(document.stream->LocateSpanGCP(end), look.put(), &run)) << step;
            ASSERT_TRUE(run.start == end && run.length > 0) << step;
        }
        ASSERT_EQ(document.stream->GetLength(), end) << step;
    }
}

class TextOfLinks : public KTextStreamBase {
protected:
    bool endsWithItsWords(ZVALUE, const QString &words, Written) const override { return words.contains(QLatin1String("www.your.com")); }
};

TEST(TextStream, partsOfAnAddressEndTogether)
{
    const zbase::tv_stdptr<zbase::KUnknown<IUnknown>> parts[] = { zbase::adoptPtr(new zbase::KUnknown<IUnknown>), zbase::adoptPtr(new zbase::KUnknown<IUnknown>),
        zbase::adoptPtr(new zbase::KUnknown<IUnknown>) };
    // links shows the text after the edit, L for a linked character. Replacing positions 8 to 11
    // by x leaves 19 - 4 + 1 = 16 characters. Replacing "see" doesn't touch the address, so its
    // links stay.
    const struct {
        int at, removed;
        const char *links;
    } cases[] = { { 8, 4, "--------------LL" }, { 10, 0, "------------------LL" }, { 8, 0, "------------------LL" }, { 0, 3, "--LLLLLLLLLLLL-LL" } };
    for (const auto &c : cases) {
        Document document;
        zbase::tv_stdptr<TextOfLinks> stream;
        ASSERT_EQ(S_OK, zav::createAtom(document.layer.get(), stream.put()));
        document.stream = stream.get();
        document.insert(0, 0, "see www.your.com we");
        // Three links side by side cover 4 to 15, and none of them holds the whole address. The
        // stream must join their words before it asks endsWithItsWords.
        const TxBeanGCPRange places[] = { { 4, 4 }, { 8, 4 }, { 12, 4 } };
        for (int i = 0; i < 3; ++i)
            document.format(places[i], Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(parts[i].get())));
        // The object of the first part again, but apart from it. It must stay linked when the
        // address ends.
        document.format({ 17, 2 }, Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(parts[0].get())));
        document.insert(c.at, c.removed, "x");
        QString linked;
        for (int i = 0; i < document.stream->GetLength() - 1; ++i)
            linked += document.formatAt(i, Chp::Actions) ? 'L' : '-';
        EXPECT_EQ(c.links, linked.toStdString()) << c.at;
    }
}

TEST(TextStream, whatIsTypedBeforeAnAddressAtTheStartOfALineIsPlain)
{
    // Typing goes to position 4, the start of the second line. Words without the address don't end
    // their link, so what is typed there becomes part of it.
    const struct {
        const char *words, *typed;
        bool isLinked;
    } cases[] = { { "www.your.com", "Web: ", false }, { "www.your.com", "x", false }, { "Prices", "x", true } };
    for (const auto &c : cases) {
        Document document;
        zbase::tv_stdptr<TextOfLinks> stream;
        ASSERT_EQ(S_OK, zav::createAtom(document.layer.get(), stream.put()));
        document.stream = stream.get();
        document.insert(0, 0, QStringLiteral("see\r") + c.words);
        const auto actions = zbase::adoptPtr(new zbase::KUnknown<IUnknown>);
        document.format({ 4, int(qstrlen(c.words)) }, Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
        document.insert(4, 0, c.typed);
        EXPECT_EQ(c.isLinked, document.formatAt(4, Chp::Actions) != 0) << c.words << c.typed;
        EXPECT_TRUE(document.formatAt(4 + int(qstrlen(c.typed)), Chp::Actions)) << "people still need the link";
    }
}

TEST(TextStream, whatIsTypedOverALinkIsLinkedAsAWhole)
{
    Document document("call 12 now");
    const auto actions = zbase::adoptPtr(new zbase::KUnknown<IUnknown>);
    document.format({ 5, 2 }, Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
    const TxUserEdit typing(document.stream.get());
    document.insert(5, 2, "3");
    // Typed directly behind the 3 that replaced the link's words, both digits still belong to it:
    // 5 to 7 are linked.
    for (const int pos : { 6, 7 })
        document.insert(pos, 0, "4");
    // An insert elsewhere ends that. It moves the link to 6 to 8, and the y at 9, though directly
    // behind it, stays plain.
    document.insert(0, 0, "x");
    document.insert(9, 0, "y");
    QString linked;
    for (int i = 0; i < 11; ++i)
        linked += document.formatAt(i, Chp::Actions) ? 'L' : '-';
    EXPECT_EQ("------LLL--", linked.toStdString());

    document.insert(6, 3, "D");
    const QString typed = QStringLiteral("Dr. Huber, page. Then");
    // Typed letter by letter over the whole link. The blank at 3, after the full stop of an
    // abbreviation, stays linked; the one at 16 is where plain text begins.
    for (int i = 1; i < typed.size(); ++i)
        document.insert(6 + i, 0, typed.mid(i, 1));
    const int end = typed.indexOf(" Then");
    for (int i = 0; i < typed.size(); ++i)
        EXPECT_EQ(i < end, document.formatAt(6 + i, Chp::Actions) != 0) << i << ": the next sentence is plain text";
}

TEST(TextStream, whatIsTypedOverAWordLooksLikeIt)
{
    Document document("plain bold\rnext");
    document.format({ 6, 4 }, Chp::Bold, 1);
    document.insert(6, 4, "new");
    EXPECT_EQ(document.formatAt(6, Chp::Bold), 1);
    document.format({ 6, 3 }, Chp::FieldType, 1);
    document.insert(6, 3, "x");
    EXPECT_EQ(document.formatAt(6, Chp::FieldType), 0) << "but a field that is typed over is none any more";
    EXPECT_EQ(document.formatAt(6, Chp::Bold), 1);
    document.insert(7, 3, "y");
    EXPECT_EQ(document.formatAt(7, Chp::Bold), 1) << "from the end of a line on";
    Document broken("\v white\r");
    broken.format({ 2, 5 }, Chp::Bold, 1);
    // The replaced part begins with a line break and a blank that aren't bold, and the bold word
    // behind them decides.
    broken.insert(0, 7, "new");
    EXPECT_EQ(broken.formatAt(0, Chp::Bold), 1) << "a line break has a look that nobody saw";
    Document emptied("old");
    emptied.format({ 0, 3 }, Chp::Bold, 1); // but not the line's end
    const TxBeanGCPRange word { 0, 3 };
    emptied.stream->DeleteText(&word, 1, 1, 0);
    // Nothing but the mark is left, and that was not bold, so the look of the deleted word must
    // have been kept.
    emptied.insert(0, 0, "new");
    EXPECT_EQ(emptied.formatAt(0, Chp::Bold), 1);
}

TEST(TextStream, whatIsTypedBesideAFieldIsPlainText)
{
    for (const int typedAt : { 0, 1, 2 }) {
        // Fields that only files know have a name and no type.
        Document named("abc");
        const ZVALUE name = KSharedBlock::fromString(u"VALUE");
        named.format({ 0, 2 }, Chp::FieldFormat, name);
        KSharedBlock::unref(name);
        named.insert(typedAt, 0, "x");
        EXPECT_EQ(named.formatAt(typedAt, Chp::FieldFormat), 0) << typedAt;

        Document document("abc");
        document.format({ 0, 2 }, Chp::FieldType, 1);
        document.format({ 0, 2 }, Chp::Bold, 1);
        document.insert(typedAt, 0, "x");
        EXPECT_EQ(document.formatAt(typedAt, Chp::FieldType), 0) << typedAt;
        EXPECT_EQ(document.formatAt(typedAt, Chp::Bold), 1) << typedAt;
    }
}

TEST(DateFields, labelsOfAddInsAreTexts)
{
    const struct { const char16_t *pattern; QString text; } cases[] = { { u"datetime'Sales'", "Sales" }, { u"datetime''''1''2''%'''", "12%" },
        { u"datetime'Day of 'yyyy", "Day of " + QString::number(QDate::currentDate().year()) },
        { u"datetime[<1]\"Agreed\";\"Withdrawn\"", "Agreed" } }; // no words that others make people say from some day on
    for (const auto &c : cases) {
        KPlaceholderFilter *field = nullptr;
        ASSERT_EQ(S_OK, _TxCreateDateTimeText(c.pattern, &field));
        zbase::tv_bstr text;
        EXPECT_EQ(S_OK, field->getText(text.put()));
        EXPECT_EQ(c.text.toStdString(), text.toQString().toStdString());
        field->Release();
    }
}

TEST(DateFields, datesStandAsPeopleWriteThem)
{
    constexpr struct {
        int language;
        const char16_t *date, *withWeekday;
    } cases[] = { { 0x407, u"d. mmmm yyyy", u"dddd, d. mmmm yyyy" }, { 0x40E, u"yyyy. mmmm d.", u"yyyy. mmmm d., dddd" },
        { 0xC0A, u"d \"de\" mmmm \"de\" yyyy", u"dddd, d \"de\" mmmm \"de\" yyyy" } };
    for (const auto &c : cases) {
        // Format 1 is the date with its weekday, 2 the one without. Where the weekday goes depends
        // on the language: 0x40E has it last.
        EXPECT_EQ(QString::fromUtf16(c.withWeekday), _TxGetDateTimeFormat(c.language, 1));
        EXPECT_EQ(QString::fromUtf16(c.date), _TxGetDateTimeFormat(c.language, 2));
    }
}

TEST(DateFields, partsOfADateStayInOrderInLinesThatRunTheOtherWay)
{
    constexpr int Arabic = 0x401, Hebrew = 0x40D;
    for (const int language : { Arabic, Hebrew }) {
        for (int format = 0; format < KRtfDateTimeFilter::FormatCount; ++format) {
            zbase::tv_stdptr<KPlaceholderFilter> field;
            ASSERT_EQ(S_OK, _TxCreateDateTime(format, true, field.put()));
            const QString date = static_cast<KRtfDateTimeFilter *>(field.get())->textIn(language);
            QTextLayout layout(date);
            layout.setTextOption(QTextOption(Qt::AlignLeft));
            layout.beginLayout();
            const QTextLine line = layout.createLine();
            layout.endLayout();
            std::vector<double> places;
            // The option lets \w match Arabic and Hebrew letters, and the colon keeps a time
            // together as one part.
            for (auto parts = QRegularExpression("[\\w:]+", QRegularExpression::UseUnicodePropertiesOption).globalMatch(date); parts.hasNext();) {
                const QRegularExpressionMatch part = parts.next();
                // The middle of a part is used because its start may lie to the right of its end.
                places.push_back((line.cursorToX(part.capturedStart()) + line.cursorToX(part.capturedEnd())) / 2);
            }
            // The places may rise or fall, but a part that jumps out of the order breaks both.
            EXPECT_TRUE(std::is_sorted(places.begin(), places.end()) || std::is_sorted(places.rbegin(), places.rend())) << language << ' ' << format << ' ' << qPrintable(date);
        }
    }
}
