#include "core/drawing/document_for_tests.h"
#include "core/maths/math_editor.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"

#include <gtest/gtest.h>

#include <random>

using namespace omath;

namespace {

Fragment built(const char *line)
{
    return buildUp(QString::fromUtf8(line), zav::KPropertyBagRef(getDefaultTextPropTable()));
}

/// Elements with their arguments: "f(x,y)".
QString shape(const List &list, const QString &text)
{
    QString out;
    for (const Node &node : list.nodes) {
        if (node.type >= FunctionRun) {
            out += text.mid(node.start, node.end - node.start);
            continue;
        }
        out += node.structure.element + QLatin1Char('{');
        for (size_t i = 0; i < node.arguments.size(); ++i)
            out += (i ? QStringLiteral(",") : QString()) + shape(node.arguments[i], text);
        out += QLatin1Char('}');
    }
    return out;
}

/// A text box in a document with undo.
struct TextBox {
    TextBox()
    {
        TestStep step(*document);
        frame = document->add(drawing::ShapeRect, { 0, 0, 4e6, 2e6 })->makeTextFrame();
        const QString text = QStringLiteral("ab");
        frame->ensureTextStream()->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), 2, nullptr, 0);
    }
    ~TextBox() { document->decRef(); }
    QString shown()
    {
        AbstractTextStream *stream = frame->textstream();
        QString out;
        int at = 0;
        for (const TxBeanGCPRange &equation : frame->mathMgr()->equations()) {
            out += stream->text(at, equation.start - at) + QLatin1Char('<')
                + shape(frame->mathMgr()->tree(equation), stream->text()) + QLatin1Char('>');
            at = equation.end();
        }
        return out + stream->text(at, stream->GetLength() - 1 - at);
    }
    drawing::TestDocument *document = new drawing::TestDocument;
    drawing::AbstractTextFrame *frame;
};

}

TEST(Equations, linesBuildUp)
{
    const struct {
        const char *line, *expected;
    } cases[] = {
        { "a/b", "f{a,b}" },
        { "(a+b)/2c+d", "f{a+b,2c}+d" },
        { "x^2", "sSup{x,2}" },
        { "2x_i^2+1", "2sSubSup{x,i,2}+1" },
        { "ab^(n+1)/c", "f{asSup{b,n+1},c}" },
        { "x^-1", "sSup{x,-1}" },
        { "√(b^2-4ac)", "rad{,sSup{b,2}-4ac}" },
        { "√(3&x)", "rad{3,x}" },
        { "\\alpha+\\sqrt x", "α+√ x" },
        { "∑_(i=1)^n▒x_i", "nary{i=1,n,sSub{x,i}}" },
        { "f(x)=[a]", "fd{x}=d{a}" },
        { "■(a&b@c)", "m{a,b,c,}" },
        { "sin⁡x+lim_(n→0) a", "func{sin,x}+func{limLow{lim,n→0},a}" },
        { "├|x┤|", "d{x}" },
        { "a+_1^2 H", "a+sPre{1,2,H}" },
        // What isn't complete stays, and nothing is lost.
        { "a/", "a/" },
        { "(a+b", "(a+b" },
        { "x^", "x^" },
        { ")(", ")(" },
        { "\\nobody", "\\nobody" },
    };
    for (const auto &c : cases) {
        const Fragment made = built(c.line);
        EXPECT_EQ(c.expected, shape(treeOf(made), textOf(made)).toStdString()) << c.line;
        // Written in one line and built again, it is the same.
        const Fragment again = buildUp(linearize(made));
        EXPECT_EQ(c.expected, shape(treeOf(again), textOf(again)).toStdString()) << textOf(linearize(made)).toStdString();
    }
}

TEST(Equations, caretReachesEveryPlace)
{
    for (const char *line : { "x=(-b±√(b^2-4ac))/2a", "∑_(i=1)^n▒x_i^2", "├{█(a&=1@b&=2)┤", "■(1&0@0&1)", "(a)̂+⏞(x+y)+▭(z)" }) {
        const Fragment made = built(line);
        const auto layout = layOut(made, 480, Qt::black, true);
        ASSERT_EQ(1, layout->lineCount());
        const MathBox box = layout->box(0);
        int seen = 0;
        for (int at = 0; at >= 0; at = layout->nextPosition(at, MoveDirection::Right)) {
            const QRectF caret = layout->caretRect(at);
            EXPECT_GE(caret.left(), -1) << line << at;
            EXPECT_LE(caret.left(), box.width + 1) << line << at;
            EXPECT_GE(caret.top(), -box.ascent - 200) << line << at;
            bool after = false;
            const QRectF hit = layout->caretRect(layout->positionAt(caret.center(), 0, &after));
            // Some places lie at one point, as before and in a fraction.
            EXPECT_LT(QLineF(hit.center(), caret.center()).length(), 200) << line << at;
            const int next = layout->nextPosition(at, MoveDirection::Right);
            if (next >= 0 && at > 0) {
                EXPECT_EQ(at, layout->nextPosition(next, MoveDirection::Left)) << line;
            }
            ++seen;
        }
        EXPECT_GT(seen, int(textOf(made).size()) * 2 / 3);
    }
    // From the numerator to the denominator and back.
    const auto fraction = layOut(built("a/b"), 480, Qt::black, true);
    EXPECT_EQ(3, fraction->nextPosition(1, MoveDirection::Down));
    EXPECT_EQ(1, fraction->nextPosition(3, MoveDirection::Up));
    EXPECT_EQ(-1, fraction->nextPosition(3, MoveDirection::Down));
}

TEST(Equations, editsKeepThemWholeAndUndoBringsThemBack)
{
    TextBox box;
    MathEditor editor(box.frame);
    TxBeanGCPRange caret { 1, 0 };
    {
        TestStep step(*box.document);
        EXPECT_EQ(S_OK, editor.insert(caret, QStringLiteral("x/y")));
    }
    EXPECT_EQ("a<f{x,y}>b", box.shown().toStdString());
    const auto type = [&](int at, const char *text) {
        TestStep step(*box.document);
        const TxUserEdit byUser(box.frame->textstream());
        const QString typed = QString::fromUtf8(text);
        box.frame->textstream()->InsertText(at, 0, reinterpret_cast<const WCHAR *>(typed.utf16()), typed.size(), nullptr, 0);
    };
    editor.manager()->LeaveEdit();
    type(3, "2"); // in the numerator
    EXPECT_EQ("a<f{x2,y}>b", box.shown().toStdString());
    type(1, "1"); // beside it
    type(8, "3");
    EXPECT_EQ("a1<f{x2,y}>3b", box.shown().toStdString());
    box.document->tool->Undo(0, 1);
    editor.manager()->EnterEdit(8);
    type(8, "3"); // at its end, by somebody who writes it
    EXPECT_EQ("a1<f{x2,y}3>b", box.shown().toStdString());

    // A mark is never lost alone.
    const struct {
        int start, length, wantedStart, wantedLength;
    } ranges[] = { { 3, 1, 3, 1 }, { 2, 1, 2, 6 }, { 4, 2, 2, 6 }, { 0, 3, 0, 8 }, { 5, 5, 2, 8 } };
    for (const auto &r : ranges) {
        const TxBeanGCPRange whole = box.frame->textstream()->integralRange({ r.start, r.length });
        EXPECT_EQ(r.wantedStart, whole.start) << r.start;
        EXPECT_EQ(r.wantedLength, whole.length) << r.start;
    }
    while (box.document->tool->GetUndoCount() > 1)
        box.document->tool->Undo(0, 1);
    EXPECT_EQ("ab", box.shown().toStdString());
}

TEST(Equations, keepTheirFormWhenTheirRunsAreFormattedOneByOne)
{
    TextBox box;
    MathEditor editor(box.frame);
    TxBeanGCPRange place { 1, 0 };
    TestStep step(*box.document);
    ASSERT_EQ(S_OK, editor.insert(place, QStringLiteral("v=1/n R^(2/3) √S")));
    const std::string before = box.shown().toStdString();
    const TextTarget all({ wholeText(box.frame) });
    const auto sizes = [&] {
        std::vector<int> sizes;
        all.readRuns([&](IKTextFont *font, const TextPiece &run) {
            int size = 0;
            font->GetSize(&size);
            sizes.insert(sizes.end(), size_t(run.length()), size);
            return S_OK;
        });
        return sizes;
    };
    // Each run gets another size, and none takes that of its neighbour.
    std::vector<int> given;
    all.changeRuns([&](IKTextFont *font, const TextPiece &run) {
        const int size = 200 + 20 * int(given.size());
        given.insert(given.end(), size_t(run.length()), size);
        return font->SetSize(size);
    });
    EXPECT_EQ(before, box.shown().toStdString());
    given.resize(sizes().size());
    EXPECT_EQ(given, sizes());
}

TEST(Equations, buildUpAsTheyAreTyped)
{
    const struct {
        const char *typed, *expected;
        int caret; ///< from the start of the equation
    } cases[] = {
        { "a/b ", "f{a,b}", 5 },
        { "1+x^2 ", "1+sSup{x,2}", 7 },
        { "sin ", "func{sin,}", 5 }, // what it is applied to comes next
        { "(a/b ", "(f{a,b}", 6 },
        { "S=(a+b^2)/(2c) ", "S=f{a+sSup{b,2},2c}", 14 },
        { "\\pi ", "π", 1 },
        { "ab ", "ab", -1 }, // nothing to build: the blank stays
    };
    for (const auto &c : cases) {
        TextBox box;
        TestStep step(*box.document);
        MathEditor editor(box.frame);
        TxBeanGCPRange place { 2, 0 };
        ASSERT_EQ(S_OK, editor.insert(place, QString()));
        const QString typed = QString::fromUtf8(c.typed).trimmed();
        const TxUserEdit byUser(box.frame->textstream());
        editor.manager()->selectionMoved(place);
        box.frame->textstream()->InsertText(2, place.length, reinterpret_cast<const WCHAR *>(typed.utf16()), typed.size(), nullptr, 0);
        int caret = 2 + typed.size();
        EXPECT_EQ(c.caret >= 0, editor.buildUpBefore(caret, true)) << c.typed;
        EXPECT_EQ("ab<" + std::string(c.expected) + ">", box.shown().toStdString());
        if (c.caret >= 0) {
            EXPECT_EQ(2 + c.caret, caret) << c.typed;
        }
    }
}

TEST(Equations, damagedOnesNeitherHurtNorHang)
{
    std::mt19937 random(7);
    const QString signs = QStringLiteral("x+/^_()√∑▒&@■ ") + QChar(StartMark) + QChar(EndMark);
    for (int round = 0; round < 400; ++round) {
        Fragment made = built("√(a/b)+■(1&0@0&1)^2");
        for (int i = 0; i < 6 && !made.isEmpty(); ++i) {
            const int at = int(random() % unsigned(made.size()));
            if (random() % 2)
                made.remove(at);
            else
                made[at].character = signs[int(random() % unsigned(signs.size()))];
        }
        const auto layout = layOut(made, 400, Qt::black, random() % 2);
        EXPECT_GE(layout->lineCount(), 1);
        textOf(linearize(buildUp(made)));
    }
    QString deep;
    for (int i = 0; i < 5000; ++i)
        deep += QStringLiteral("(√");
    buildUp(deep, zav::KPropertyBagRef(getDefaultTextPropTable()));
}
