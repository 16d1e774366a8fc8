/*
 * Drives equations in text boxes through the scripting interfaces and checks most results by
 * reading the equation back as one line of text. The fixture types a line into a new box and hands
 * out its equation object; a test goes from there to functions, arguments, rows or columns,
 * changes them and compares what line() gives. The shape and frame are shared state: equation()
 * replaces both, so line() speaks of the newest box unless a test sets frame itself. Later tests
 * follow equations into plain text, HTML, PDF, pasting, copying and slide scaling.
 */
#include "vyn/automation/maths/equation_objects.h"

#include "core/drawing/dl_values.h"
#include "core/maths/math_editor.h"
#include "core/store/trans_guard.h"
#include "core/text/copy_text.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/text/marked_text.h"

#include <QMimeData>
#include <QProcess>
#include <QSet>

#include <gtest/gtest.h>

using namespace oldapi;
using zbase::tv_stdptr;

namespace {

// A test has to call equation(), or set frame itself, before line(), because frame is null until
// then.
class EquationObjects : public ShapesTest {
protected:
    /// The only equation of a new text box: "a" and what the line says.
    tv_stdptr<ZavOMath> equation(const char *line)
    {
        shape = box();
        frame = getCoreShapeOfApiShape(shape.get())->makeTextFrame();
        {
            // The insertion is a step of its own, so a test can undo its later changes and still
            // keep the equation.
            KTransToolGuard step(&presentation->undo(), u"insert");
            TxBeanGCPRange place { 0, 0 };
            EXPECT_EQ(S_OK, omath::MathEditor(frame).insert(place, QString::fromUtf8(line)));
            step.done = true;
        }
        tv_stdptr<IKTextRange> whole;
        frame->GetTextRange(whole.put());
        tv_stdptr<ZavOMaths> all;
        tv_stdptr<ZavOMath> one;
        EXPECT_EQ(S_OK, CreateOMaths(shape.get(), TextTarget(whole.get()), all.put()));
        int32_t count = 0;
        all->get_Count(&count);
        EXPECT_EQ(1, count);
        EXPECT_EQ(S_OK, all->Item(1, one.put()));
        return one;
    }
    // The index counts from 1 and includes plain runs: in "u+█(a@@c)+v" the run "u+" is 1 and the
    // array is 2.
    tv_stdptr<ZavOMathFunction> function(ZavOMath *equation, int index = 1)
    {
        tv_stdptr<ZavOMathFunctions> all;
        tv_stdptr<ZavOMathFunction> one;
        EXPECT_EQ(S_OK, equation->get_Functions(all.put()));
        EXPECT_EQ(S_OK, all->Item(index, one.put()));
        return one;
    }
    /// Lives as long as the test, since members take addresses.
    const VARIANT *number(int value)
    {
        m_numbers.push_back(std::make_unique<KVariant>(value));
        return m_numbers.back().get();
    }
    /// As it would be typed.
    std::string line()
    {
        // The line is rebuilt from the tree and need not match what was typed: "(x+1)/(yz)" comes
        // back as "(x+1)/yz". A box without equations gives an empty string.
        IKOMathMgr *manager = frame->mathMgr();
        return manager->equations().isEmpty()
            ? std::string()
            : omath::textOf(omath::linearize(omath::MathEditor(frame).read(manager->equations().first()))).toStdString();
    }

    tv_stdptr<vynoldapi::Shape> shape;
    drawing::AbstractTextFrame *frame = nullptr;

private:
    // Held by pointer, so that an address handed out earlier stays valid when the vector grows and
    // moves its elements.
    std::vector<std::unique_ptr<KVariant>> m_numbers;
};

}

TEST_F(EquationObjects, partsAreReadAndChanged)
{
    const auto whole = equation("x/y+z");
    const auto first = function(whole.get());
    ZavOMathFunctionType type {};
    EXPECT_EQ(S_OK, first->get_Type(&type));
    EXPECT_EQ(zavOMathFrac, type);
    tv_stdptr<ZavOMathRad> radical;
    // Asking a function for a kind it does not have fails, which is how a script can tell kinds
    // apart without get_Type.
    EXPECT_EQ(E_FAIL, first->get_Rad(radical.put()));
    tv_stdptr<ZavOMathFrac> fraction;
    ASSERT_EQ(S_OK, first->get_Frac(fraction.put()));
    EXPECT_EQ(S_OK, fraction->put_Type(2));
    EXPECT_EQ("x∕y+z", line());
    tv_stdptr<ZavOMath> denominator;
    ASSERT_EQ(S_OK, fraction->get_Den(denominator.put()));
    int32_t start = 0, end = 0, index = 0;
    EXPECT_EQ(S_OK, denominator->GetRange(&start, &end));
    // The fraction's own marks take up positions: its opening is 0, x is 1, the divider 2, y 3 and
    // the closing 4. The denominator therefore runs from 3 up to, but not including, 4.
    EXPECT_EQ(3, start);
    EXPECT_EQ(4, end);
    EXPECT_EQ(S_OK, denominator->get_ArgIndex(0, &index));
    // Arguments count from 0 here, unlike items, so the second one is 1.
    EXPECT_EQ(1, index);

    // A root where the caret would be, then back.
    tv_stdptr<ZavOMathFunctions> inside;
    tv_stdptr<ZavOMathFunction> added;
    ASSERT_EQ(S_OK, denominator->get_Functions(inside.put()));
    // Position 4 with length 0 is the end of the denominator, behind y. The new root has an empty
    // degree and an empty radicand, which line() shows as "√(&)".
    ASSERT_EQ(S_OK, inside->Add(4, 0, zavOMathRad, nullptr, nullptr, added.put()));
    EXPECT_EQ("x∕(y√(&))+z", line());
    EXPECT_EQ(S_OK, added->get_Rad(radical.put()));
    EXPECT_EQ(S_OK, radical->RemoveRad());
    EXPECT_EQ("x∕y+z", line());
    // The object keeps a place and not a root, so once the root is gone there is nothing for a
    // second call to remove.
    EXPECT_EQ(E_FAIL, radical->RemoveRad());
    // Three steps are the fraction's type, the added root and its removal. The refused RemoveRad
    // leaves no step behind; if it did, the slash would not be back to its first form.
    presentation->undo().Undo(0, 3);
    EXPECT_EQ("x/y+z", line());

    int32_t justification = 0;
    EXPECT_EQ(S_OK, whole->put_Justification(3));
    EXPECT_EQ(S_OK, whole->get_Justification(&justification));
    EXPECT_EQ(3, justification);
    EXPECT_EQ(S_OK, whole->put_Type(1));
    // The 3 set above no longer shows after the change of type, and setting it again is refused
    // with an error of its own instead of being ignored.
    EXPECT_EQ(S_OK, whole->get_Justification(&justification));
    EXPECT_EQ(7, justification);
    EXPECT_EQ(HRESULT(0x800A11FD), whole->put_Justification(3));
    shape->Delete();
    // The object outlives its shape, and has to answer with a failure once its text is gone.
    EXPECT_EQ(E_FAIL, whole->get_Type(&index));
}

TEST_F(EquationObjects, matricesGrowAndShrink)
{
    const auto whole = equation("■(a&b@c&d)");
    tv_stdptr<ZavOMathMat> matrix;
    tv_stdptr<ZavOMathMatRows> rows;
    tv_stdptr<ZavOMathMatCols> columns;
    ASSERT_EQ(S_OK, function(whole.get())->get_Mat(matrix.put()));
    ASSERT_EQ(S_OK, matrix->get_Rows(rows.put()));
    ASSERT_EQ(S_OK, matrix->get_Cols(columns.put()));
    tv_stdptr<ZavOMathMatRow> row;
    tv_stdptr<ZavOMathMatCol> column;
    // The new row goes before the one with the given number, so 1 puts it on top.
    EXPECT_EQ(S_OK, rows->Add(number(1), row.put()));
    EXPECT_EQ("■(&@a&b@c&d)", line());
    // A number past the end is no error: with two columns, 9 appends a third.
    EXPECT_EQ(S_OK, columns->Add(number(9), column.put()));
    EXPECT_EQ("■(&&@a&b&@c&d&)", line());
    // The row was handed out before the matrix got its third column, and must still find itself
    // among the changed cells.
    EXPECT_EQ(S_OK, row->Delete());
    EXPECT_EQ(S_OK, column->Delete());
    EXPECT_EQ("■(a&b@c&d)", line());
    EXPECT_EQ(S_OK, columns->Item(1, column.put()));
    EXPECT_EQ(S_OK, column->Delete());
    EXPECT_EQ("■(b@d)", line());
}

TEST_F(EquationObjects, scriptsAndBracketsTurnIntoOthers)
{
    const auto whole = equation("x_i^2");
    tv_stdptr<ZavOMathScrSubSup> both;
    tv_stdptr<ZavOMathFunction> left;
    tv_stdptr<ZavOMathScrSub> sub;
    ASSERT_EQ(S_OK, function(whole.get())->get_ScrSubSup(both.put()));
    // Taking away one script leaves a function of another kind. The call hands it out in left, and
    // the test goes on with that one instead of both.
    EXPECT_EQ(S_OK, both->RemoveSup(left.put()));
    EXPECT_EQ("x_i", line());
    ASSERT_EQ(S_OK, left->get_ScrSub(sub.put()));
    EXPECT_EQ(S_OK, sub->RemoveSub());
    EXPECT_EQ("x", line());

    // This moves shape and frame to a second box, so line() no longer sees the x from above.
    const auto other = equation("[a]");
    tv_stdptr<ZavOMathDelim> brackets;
    tv_stdptr<ZavOMathArgs> arguments;
    ASSERT_EQ(S_OK, function(other.get())->get_Delim(brackets.put()));
    EXPECT_EQ(S_OK, brackets->put_NoLeftChar(-1));
    // Starts at 1 so that the 0 expected below can only come from the call.
    int16_t character = 1;
    EXPECT_EQ(S_OK, brackets->get_BegChar(&character));
    EXPECT_EQ(0, character);
    EXPECT_EQ(S_OK, brackets->put_NoLeftChar(0));
    EXPECT_EQ(S_OK, brackets->get_BegChar(&character));
    EXPECT_EQ('[', character);
    ASSERT_EQ(S_OK, brackets->get_E(arguments.put()));
    tv_stdptr<ZavOMath> added;
    EXPECT_EQ(S_OK, arguments->Add(number(5), added.put()));
    EXPECT_EQ("[a│]", line());
    // A number below 1 means the first argument: a goes, and the empty one added above remains.
    EXPECT_EQ(S_OK, arguments->RemoveArg(number(0)));
    EXPECT_EQ("[]", line());
}

TEST_F(EquationObjects, whatStaysKeepsItsPlaceAndSides)
{
    const auto whole = equation("■(a&b@c&d)");
    tv_stdptr<ZavOMathMat> matrix;
    tv_stdptr<ZavOMathMatCols> columns;
    tv_stdptr<ZavOMathMatCol> column;
    function(whole.get())->get_Mat(matrix.put());
    matrix->get_Cols(columns.put());
    columns->Item(2, column.put());
    EXPECT_EQ(S_OK, column->put_Align(2));
    // Marked text goes along with what comes before it.
    tv_stdptr<IKTextRange> marked;
    // The new column puts cells before d in the text, so this range has to move along to keep
    // holding d.
    _TxCreateTextRange(frame->textstream(), { frame->textstream()->text().indexOf('d'), 1 }, marked.put());
    EXPECT_EQ(S_OK, columns->Add(number(1), column.put()));
    EXPECT_EQ("■(&a&b@&c&d)", line());
    EXPECT_EQ("d", TextPiece(marked.get()).text());
    // The side belongs to the column and not to its number: b and d were column 2 with side 2, and
    // are column 3 after the insertion.
    for (const int side : { 0, 0, 2 }) {
        static int index = 0;
        int32_t own = -1;
        columns->Item(++index, column.put());
        column->get_Align(&own);
        EXPECT_EQ(side, own) << index;
    }
}

TEST_F(EquationObjects, knowWhichPartWasAskedFor)
{
    equation("a+x/y+√2");
    // Start and length, not start and end: a and + are 0 and 1, and the fraction with its marks
    // covers 2 to 6.
    const TxBeanGCPRange fraction { 2, 5 };
    tv_stdptr<IKTextRange> whole;
    frame->GetTextRange(whole.put());
    tv_stdptr<ZavOMaths> all;
    tv_stdptr<ZavOMath> part;
    ASSERT_EQ(S_OK, CreateOMaths(shape.get(), TextTarget({ TextPiece(whole.get()).part(fraction) }), all.put()));
    ASSERT_EQ(S_OK, all->Item(1, part.put()));
    int32_t start = 0, end = 0, count = 0;
    EXPECT_EQ(S_OK, part->GetRange(&start, &end));
    EXPECT_EQ(fraction.start, start);
    EXPECT_EQ(fraction.end(), end);
    tv_stdptr<ZavOMathFunctions> functions;
    ASSERT_EQ(S_OK, part->get_Functions(functions.put()));
    functions->get_Count(&count);
    // Counts what lies in the asked part; the runs and the root around the fraction stay out.
    EXPECT_EQ(1, count);
    tv_stdptr<ZavOMathFunction> parent;
    ASSERT_EQ(S_OK, part->get_ParentFunction(parent.put()));
    ZavOMathFunctionType type {};
    // Stops here on a null pointer, since the call below would bring down the whole test program.
    ASSERT_TRUE(parent);
    parent->get_Type(&type);
    EXPECT_EQ(zavOMathFrac, type);
}

TEST_F(EquationObjects, linesBreakWhereTheyAreTold)
{
    const auto whole = equation("x/y+z");
    tv_stdptr<ZavOMathBreaks> breaks;
    tv_stdptr<ZavOMathBreak> added;
    int32_t count = 0;
    ASSERT_EQ(S_OK, whole->get_Breaks(breaks.put()));
    EXPECT_EQ(S_OK, whole->put_AlignPoint(3));
    breaks->get_Count(&count);
    // A point to align at is not counted as a break.
    EXPECT_EQ(0, count);
    EXPECT_EQ(S_OK, whole->put_AlignPoint(0));
    EXPECT_EQ(S_OK, breaks->Add(0, added.put()));
    breaks->get_Count(&count);
    EXPECT_EQ(1, count);

    const auto array = equation("u+█(a@@c)+v");
    tv_stdptr<ZavOMathEqArray> rows;
    ASSERT_EQ(S_OK, function(array.get(), 2)->get_EqArray(rows.put()));
    EXPECT_EQ(S_OK, rows->BreakIntoSepEquations());
    EXPECT_EQ(3, frame->mathMgr()->equations().size());
    // What stood before the array joins its first row and what stood after joins its last. The
    // empty middle row becomes an equation holding a blank, and line breaks keep the three in one
    // paragraph.
    EXPECT_EQ("u+a\v \vc+v\r", frame->textstream()->text());
}

// Checks linearText, which is meant for reading and not for typing back: cells are parted by two
// blanks and rows by a semicolon, and the box around a/b turns into parentheses.
TEST_F(EquationObjects, readAsPeopleWriteThemInOneLine)
{
    const struct {
        const char *typed, *read;
    } cases[] = {
        { "[■(12&6L@6L&4L)]", "[12  6L; 6L  4L]" },
        { "{█(a@b)┤ ", "{a; b" },
        { "lim┬(x→0) x", "lim_(x→0) x" },
        { "▭(a/b)", "(a/b)" },
        { "■(@)", "; " },
    };
    for (const auto &one : cases) {
        equation(one.typed);
        const IKOMathMgr *manager = frame->mathMgr();
        EXPECT_EQ(one.read, omath::linearText(frame->textstream()->text(), manager->tree(manager->equations().first())).toStdString());
    }
}

// Whoever pasted "√4500" into a mail, or heard it, got one digit more.
TEST_F(EquationObjects, tellOthersWhatIsDrawn)
{
    // Declared before the property bag, which gets the bare address, so that it is destroyed after
    // it.
    const auto clear = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color::fromQColor(Qt::transparent))));
    zav::KPropertyBagRef unseen(getDefaultTextPropTable());
    unseen.set(Chp::TextColor, reinterpret_cast<ZVALUE>(clear.get()));
    // The 9 is hidden in three ways: as a root's degree, by the notation itself, and by a
    // transparent colour. In the last, 45900 without its 9 must read 4500, with no gap left.
    for (const char *typed : { "√(9&4500)", "4500⇳(9) ", "1/(45900)" }) {
        const auto whole = equation(typed);
        auto *text = dynamic_cast<KTextStreamBase *>(frame->textstream());
        tv_stdptr<ZavOMathRad> root;
        if (SUCCEEDED(function(whole.get())->get_Rad(root.put())) && root)
            root->put_HideDeg(-1);
        else if (*typed == '1')
            text->SetTextProp({ text->text().indexOf('9'), 1 }, unseen.get(), TxMerge, 0, 0, nullptr);
        // Leaves out the paragraph end that closes the text.
        const TxBeanGCPRange all { 0, text->GetLength() - 1 };
        for (const QString &told : { plainTextOf(text, all), seenWords(getCoreShapeOfApiShape(shape.get())), htmlParagraphsOf(text, all, HtmlGround::Page) }) {
            EXPECT_TRUE(told.contains("4500")) << typed << ": " << told.toStdString();
            EXPECT_FALSE(told.contains('9')) << typed << ": " << told.toStdString();
        }
    }
}

TEST_F(EquationObjects, readersOfPdfsHearWhatIsDivided)
{
    equation("x^2+a/(b+c)+1");
    const QString path = program.file("equation.pdf");
    ASSERT_EQ(S_OK, presentation->ExportPdfRange(zbase::tv_bstr(path).get(), 1, 1, nullptr, nullptr));
    QProcess reader;
    // Needs pdftotext on the path; without it the output is empty and the comparison fails.
    reader.start(QStringLiteral("pdftotext"), { path, QStringLiteral("-") });
    reader.waitForFinished();
    // Line ends and page breaks from the tool are folded into blanks or trimmed, so only the words
    // and signs count.
    EXPECT_EQ("x^2+a/(b+c)+1", QString::fromUtf8(reader.readAllStandardOutput()).simplified().toStdString());
}

TEST_F(EquationObjects, blanksBesideEquationsBecomeLineEndsAndBack)
{
    equation("x");
    frame->mathMgr()->LeaveEdit();
    KTransToolGuard step(&presentation->undo(), u"edit");
    AbstractTextStream *text = frame->textstream();
    zav::KPropertyBagRef plain(getDefaultTextPropTable());
    // The text behind x goes in first, while x still ends at 1; the other order would shift it by
    // seven.
    text->InsertTextEx(1, 0, u" after", 6, plain.get(), 0);
    text->InsertTextEx(0, 0, u"before ", 7, plain.get(), 0);
    omath::MathEditor editor(frame);
    // The order matters: the second round starts from the line breaks made by the first and has to
    // turn them back into blanks.
    for (const auto &[isDisplay, expected] : { std::pair(true, "before\vx\vafter\r"), std::pair(false, "before x after\r") }) {
        EXPECT_EQ(S_OK, editor.changeMathType(frame->mathMgr()->equations().first(), isDisplay));
        EXPECT_EQ(expected, text->text());
    }
}

TEST_F(EquationObjects, takeWhatIsPastedOverTheirPrompt)
{
    shape = box();
    frame = getCoreShapeOfApiShape(shape.get())->makeTextFrame();
    KTransToolGuard step(&presentation->undo(), u"paste");
    TxBeanGCPRange prompt { 0, 0 };
    // An empty line leaves an equation that holds nothing but its prompt, which equation() cannot
    // make since it expects content.
    ASSERT_EQ(S_OK, omath::MathEditor(frame).insert(prompt, QString()));
    QMimeData copied;
    copied.setText(QStringLiteral("b/c"));
    EXPECT_EQ(S_OK, pasteText(&copied, dynamic_cast<KTextStreamBase *>(frame->textstream()), prompt, PasteMode::Usual));
    EXPECT_EQ("b/c", line());
    EXPECT_FALSE(omath::MathEditor(frame).isPrompt({ 0, 3 })) << "the next letter would take its place";

    auto *text = dynamic_cast<KTextStreamBase *>(frame->textstream());
    insertPlainText(text, 3, QStringLiteral(" is\nit"));
    EXPECT_EQ(1, frame->mathMgr()->equations().size());
    // The insertion starts at 3 with a blank, so 5 is the s of "is".
    EXPECT_FALSE(text->data().spans[text->data().spanAt(5)].chp.has(Chp::Italic)) << "words that end an equation are no formula";
}

TEST_F(EquationObjects, partsAreCopiedIntoOtherTexts)
{
    const auto own = equation("(x+1)/(yz)");
    tv_stdptr<IKTextRange> whole;
    frame->GetTextRange(whole.put());
    const struct {
        TxBeanGCPRange selected;
        const char *copied;
    } cases[] = { { { 1, 3 }, "x+1" }, { { 3, 3 }, "(x+1)/yz" } };
    for (const auto &one : cases) {
        const auto other = box();
        frame = getCoreShapeOfApiShape(other.get())->makeTextFrame();
        EXPECT_EQ(S_OK, copySelectionTextToFrame(frame, TextPiece(whole.get()).part(one.selected)));
        EXPECT_EQ(one.copied, line());
    }
}

TEST_F(EquationObjects, growAndShrinkAsOne)
{
    const auto own = equation("x=(-b+\\sqrt(b^2-4ac))/(2a)");
    const auto sizes = [this] {
        QSet<int> all;
        TextTarget({ wholeText(frame) }).readRuns([&](IKTextFont *font, const TextPiece &) {
            int size = 0;
            font->GetSize(&size);
            all.insert(size);
            return S_OK;
        });
        return all;
    };
    ASSERT_EQ(QSet<int>({ 360 }), sizes());
    KTransToolGuard step(&presentation->undo(), u"scale");
    KSlideScale({ 19200, 10800 }, { 14400, 10800 }, ScaleSlideMode::EnsureFit).updateSlideShapeState(slide());
    EXPECT_EQ(QSet<int>({ 270 }), sizes());
}
