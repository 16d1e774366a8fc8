// Equations as people write them in the window.
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/view.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/view/controls/outline_document_control.h"

#include <QKeyEvent>
#include <QTextDocumentFragment>

namespace {

struct EquationCommandsTest : WindowTest {
    // Sends each letter as a key press straight to the view. Qt's key codes for Latin letters are
    // those of the capitals, so the key is made upper case while the event's text keeps the letter
    // as written. sendEvent returns only when the press has been handled, so a test can look at
    // the text right after this.
    static void type(KxVynView *view, const QString &text)
    {
        for (const QChar letter : text) {
            QKeyEvent press(QEvent::KeyPress, letter.toUpper().unicode(), {}, letter);
            QCoreApplication::sendEvent(view, &press);
        }
    }
};

}

TEST_F(EquationCommandsTest, areTypedInTheOutlineAsOnSlides)
{
    KxVynView *view = showOutline();
    ASSERT_TRUE(view);
    type(view, "ab");
    // The caret goes between the two letters, so that the equation gets a neighbour on both sides
    // and the checks below can see that neither was lost or moved.
    QKeyEvent left(QEvent::KeyPress, Qt::Key_Left, {});
    QCoreApplication::sendEvent(view, &left);
    auto *shown = dynamic_cast<KVDocumentWindow *>(program->application->activeWindow());
    EXPECT_EQ(S_OK, shown->runCommand(CmdEquationInsertNew));
    // The space at the end is part of the typing: it is what turns the 1/2 into a built fraction,
    // after which no slash may be left in the text.
    type(view, "1/2 ");
    auto *outline = static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl())->textFrame()->outline();
    const QString text = outline->text();
    EXPECT_TRUE(text.startsWith('a') && text.endsWith("b\r")) << qPrintable(text);
    EXPECT_FALSE(text.contains("Type") || text.contains('/')) << "a fraction in place of the prompt: " << qPrintable(text);
    // No space this time. The letters have to land between the fraction and the b, which shows
    // that the caret left the denominator when the fraction was built.
    type(view, "+c");
    EXPECT_TRUE(outline->text().endsWith("+cb\r")) << "behind the fraction: " << qPrintable(outline->text());
    // The brackets only hold the numerator together while it is typed, so they have to go along
    // with the slash.
    type(view, "+(1+cos x)/2 ");
    EXPECT_FALSE(outline->text().contains('/') || outline->text().contains('(')) << qPrintable(outline->text());
}

// The whole fraction goes with its end: the program looked for letters behind that of the text, for ever.
TEST_F(EquationCommandsTest, lettersTypedOverTheEndOfAFractionAreAllThatIsLeft)
{
    KxVynView *view = showOutline();
    ASSERT_TRUE(view);
    type(view, "a");
    auto *shown = dynamic_cast<KVDocumentWindow *>(program->application->activeWindow());
    ASSERT_EQ(S_OK, shown->runCommand(CmdEquationInsertNew));
    type(view, "1/2 ");
    // Shift and End select from the caret to the end of the line, so after two steps to the left
    // the selection covers the end of the fraction and not the letter a before it.
    QKeyEvent left(QEvent::KeyPress, Qt::Key_Left, {}), toEnd(QEvent::KeyPress, Qt::Key_End, Qt::ShiftModifier);
    for (int i = 0; i < 2; ++i)
        QCoreApplication::sendEvent(view, &left);
    QCoreApplication::sendEvent(view, &toEnd);
    type(view, "q");
    // Neither digit may remain, although only the end of the fraction was selected: the a from
    // before, the typed q and the paragraph mark are the whole text.
    EXPECT_EQ("aq\r", static_cast<VynOutlineDocumentControl *>(view->coreView()->GetDocumentControl())->textFrame()->outline()->text().toStdString());
}

TEST_F(EquationCommandsTest, layNewFormulasBelowTheOthers)
{
    auto *shown = dynamic_cast<KVDocumentWindow *>(program->application->activeWindow());
    auto *page = dynamic_cast<ISlide *>(selection::slide().get());
    ASSERT_TRUE(shown && page);
    QVector<QRectF> places;
    for (int i = 0; i < 3; ++i) {
        // Selecting the slide ends the editing of the box made in the round before. Otherwise the
        // next equation would go into that box instead of one of its own.
        shown->selection()->SelectSlide(page, 0);
        ASSERT_EQ(S_OK, equations::insert(QStringLiteral("a/b ")));
        auto *text = dynamic_cast<KTextStreamBase *>(selection::editedPart().text);
        ASSERT_TRUE(text);
        // The last character is the paragraph mark, which the range leaves out.
        EXPECT_EQ("a/b", plainTextOf(text, { 0, text->GetLength() - 1 }).trimmed()) << "copies say what it means";
        const drawing::AbstractShape *box = text->GetTextFrame()->hostShape();
        // Each new box is held against all earlier ones, so the third is compared with two.
        for (const QRectF &other : places)
            EXPECT_FALSE(other.intersects({ box->offset(), box->extents() })) << i;
        places.append({ box->offset(), box->extents() });
    }
}

// Mails had "()/()34" for three quarters, screen readers "3 4".
TEST_F(EquationCommandsTest, sayTheSameWhereverTheirTextGoes)
{
    auto *shown = dynamic_cast<KVDocumentWindow *>(program->application->activeWindow());
    auto *page = dynamic_cast<ISlide *>(selection::slide().get());
    ASSERT_TRUE(shown && page);
    shown->selection()->SelectSlide(page, 0);
    ASSERT_EQ(S_OK, equations::insert(QStringLiteral("3/4 ")));
    auto *text = dynamic_cast<KTextStreamBase *>(selection::editedPart().text);
    ASSERT_TRUE(text);
    const zav::KPropertyBagRef plain(getDefaultTextPropTable());
    // Inserting at the length less one keeps the words in front of the closing paragraph mark,
    // right behind the fraction.
    text->InsertTextEx(text->GetLength() - 1, 0, u" cups", 5, plain.get(), 0);
    // The 1 at the end of these words comes to stand directly before the fraction, which makes the
    // mixed number one and three quarters.
    text->InsertTextEx(0, 0, u"Step : 1", 8, plain.get(), 0);
    zbase::tv_stdptr<IKTextFilter> fields;
    zbase::tv_stdptr<KPlaceholderFilter> number;
    ASSERT_EQ(S_OK, page->getPresentation()->getTextFilter(fields.put()));
    ASSERT_EQ(S_OK, _TxCreateSlideNum(0, fields.get(), number.put()));
    // Place 5 is behind "Step " and before the colon. It counts from the start of the text, so the
    // words have to be in before the number is.
    ASSERT_EQ(S_OK, text->InsertPlaceholder(5, number.get(), nullptr));
    // Taken after all insertions, since each of them made the text longer.
    const TxBeanGCPRange all { 0, text->GetLength() - 1 };
    // The brackets keep the whole number apart from the fraction: without them 1 and 3/4 would
    // read as 13/4. The first 1 is the slide number from the field.
    const std::string said = "Step 1: 1(3/4) cups";
    EXPECT_EQ(said, plainTextOf(text, all).toStdString());
    EXPECT_EQ(said, seenWords(text->GetTextFrame()->hostShape()).toStdString());
    EXPECT_EQ(said, QTextDocumentFragment::fromHtml(htmlParagraphsOf(text, all)).toPlainText().toStdString());
}
