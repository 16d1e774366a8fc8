// Formatting dialogs show what is selected; OK makes one undo step of all that people did there, Cancel leaves no trace.
#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/app/widgets/format_controls.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/format/border_picker.h"
#include "vyn/ui/dialogs/format/bullets_dialog.h"
#include "vyn/ui/dialogs/format/list_spin_boxes.h"

#include <QDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>

using zbase::tv_stdptr;

namespace {

// Lets scripts play the person in front of a dialog. Commands run in the active window of the
// presentation called second, and tests then read the outcome through the automation interfaces,
// not from the dialog.
struct FormatDialogsTest : WindowTest {
    tv_stdptr<vynoldapi::Shapes> shapes()
    {
        const auto shapes = shapesOf(second);
        return shapes;
    }
    HRESULT run(ULONG command, const KDialogScript &script)
    {
        // The script has to be queued before the command runs, since the dialog opens and closes
        // inside runCommand.
        prepareTestAnswers({ QVariant::fromValue(script) });
        const auto window = zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow());
        return dynamic_cast<KVDocumentWindow *>(window.get())->runCommand(command);
    }
    static void choose(QDialog *dialog, const char *text)
    {
        for (QRadioButton *button : dialog->findChildren<QRadioButton *>()) {
            // Buttons on a tab that is not in front are not visible, so a script must switch tabs
            // before it chooses. The mnemonic sign is removed from a copy of the text, so callers
            // pass the bare words.
            if (button->isVisible() && button->text().remove('&') == text)
                return button->click();
        }
        // This failure does not stop the script, which therefore still gets to close its dialog.
        ADD_FAILURE() << "nothing says " << text;
    }
};

// Makes the same edits twice, first cancelled and then accepted, in cell (2, 1) only. Its
// neighbour (2, 2) shows that nothing spills over to cells that were not selected.
TEST_F(FormatDialogsTest, cellsGetBordersAndFillInOneStep)
{
    tv_stdptr<vynoldapi::Shape> frame;
    tv_stdptr<vynoldapi::Table> table;
    tv_stdptr<vynoldapi::Cell> cell, other;
    ASSERT_EQ(S_OK, shapes()->AddTable(2, 2, 100, 100, 300, 100, frame.put()));
    frame->get_Table(table.put());
    table->Cell(2, 1, cell.put());
    table->Cell(2, 2, other.put());
    ASSERT_EQ(S_OK, cell->Select());
    const auto isDrawn = [](vynoldapi::Cell *cell, oldapi::VyBorderType which) {
        tv_stdptr<vynoldapi::Borders> borders;
        tv_stdptr<vynoldapi::LineFormat> line;
        oldapi::ZavTriState visible {};
        cell->get_Borders(borders.put());
        borders->Item(which, line.put());
        line->get_Visible(&visible);
        return visible != 0;
    };
    const auto fillOf = [](vynoldapi::Cell *cell) {
        tv_stdptr<vynoldapi::Shape> shape;
        tv_stdptr<vynoldapi::FillFormat> fill;
        oldapi::ZavFillType type {};
        cell->get_Shape(shape.put());
        shape->get_Fill(fill.put());
        fill->get_Type(&type);
        return type;
    };
    const int before = fillOf(cell.get()), gradient = 3;
    const auto edit = [&](QDialog *dialog) {
        auto *preview = dialog->findChild<KParaBorderPickCtrl *>();
        preview->toggleBorderPicked(InnerVertical); // a single cell has none
        EXPECT_FALSE(preview->isBorderPicked(InnerVertical));
        // In the second round this also proves that the dialog doesn't find the border that the
        // cancelled round had drawn.
        EXPECT_FALSE(preview->isBorderPicked(UpBorder));
        preview->toggleBorderPicked(UpBorder);
        // Brings the fill page to the front, as choose passes over buttons that can't be seen.
        dialog->findChild<QTabWidget *>()->setCurrentIndex(1);
        choose(dialog, "Gradient fill");
    };
    run(CmdBordersFill, [&](QDialog *dialog) {
        edit(dialog);
        dialog->reject();
    });
    EXPECT_EQ(before, fillOf(cell.get()));
    EXPECT_FALSE(isDrawn(cell.get(), oldapi::vyBorderDiagonalUp));
    EXPECT_EQ(S_OK, run(CmdBordersFill, [&](QDialog *dialog) {
        edit(dialog);
        dialog->accept();
    }));
    EXPECT_EQ(gradient, fillOf(cell.get()));
    EXPECT_EQ(before, fillOf(other.get()));
    EXPECT_TRUE(isDrawn(cell.get(), oldapi::vyBorderDiagonalUp));
    EXPECT_FALSE(isDrawn(other.get(), oldapi::vyBorderDiagonalUp));
    // A single undo has to take back both the border and the fill, although they were made on
    // different pages.
    second->Undo(1);
    EXPECT_EQ(before, fillOf(cell.get()));
    EXPECT_FALSE(isDrawn(cell.get(), oldapi::vyBorderDiagonalUp));
}

TEST_F(FormatDialogsTest, shapesTakeTheirFillAndWords)
{
    tv_stdptr<vynoldapi::Shape> box;
    tv_stdptr<vynoldapi::FillFormat> fill;
    oldapi::ZavFillType type {};
    ASSERT_EQ(S_OK, shapes()->AddShape(oldapi::ZavAutoShapeType(1), 100, 100, 100, 50, box.put()));
    box->Select(KVariant(true));
    // Both commands must lead to the same pattern fill.
    for (const ULONG command : { CmdFillEffects, CmdFormatWordArt }) {
        EXPECT_EQ(S_OK, run(command, [&](QDialog *dialog) {
            choose(dialog, "Pattern fill");
            dialog->accept();
        }));
        box->get_Fill(fill.put());
        fill->get_Type(&type);
        EXPECT_EQ(2, type) << command;
        // Takes the pattern away again; otherwise the second command would find it there already
        // and pass without doing anything.
        second->Undo(1);
    }
    EXPECT_EQ(S_OK, run(CmdEditWordArtText, [&](QDialog *dialog) {
        dialog->findChild<QPlainTextEdit *>()->setPlainText("Two\nlines");
        dialog->accept();
    }));
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    zbase::tv_bstr words;
    box->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    text->get_Text(words.put());
    // The line feed typed in the editor arrives in the shape as a carriage return, which parts
    // paragraphs in this text.
    EXPECT_EQ("Two\rlines", words.toQString());
    shapes()->AddLine(0, 0, 50, 50, box.put());
    box->Select(KVariant(true));
    // OK alone is not success: the command has to report that a line can't take the text.
    EXPECT_EQ(E_FAIL, run(CmdEditWordArtText, [&](QDialog *dialog) {
        dialog->findChild<QPlainTextEdit *>()->setPlainText("It has no words");
        dialog->accept();
    }));
}

TEST_F(FormatDialogsTest, cancelTakesBackWhatASliderChanged)
{
    tv_stdptr<vynoldapi::Shape> box;
    tv_stdptr<vynoldapi::FillFormat> fill;
    // Starts at 1, so a getter that writes nothing can't pass for the expected 0.
    float transparency = 1;
    shapes()->AddShape(oldapi::ZavAutoShapeType(1), 100, 100, 100, 50, box.put());
    box->Select(KVariant(true));
    run(CmdFillEffects, [](QDialog *dialog) {
        // Plays a whole drag on each percent control in the dialog, so the change reaches the
        // document before Cancel.
        for (KFormatPercent *percent : dialog->findChildren<KFormatPercent *>()) {
            Q_EMIT percent->dragStarted();
            Q_EMIT percent->valueEdited(50);
            Q_EMIT percent->dragEnded();
        }
        dialog->reject();
    });
    box->get_Fill(fill.put());
    fill->get_Transparency(&transparency);
    EXPECT_EQ(0, transparency);
}

TEST_F(FormatDialogsTest, cancelTakesBackWhatAnInnerDialogChanged)
{
    tv_stdptr<vynoldapi::Shape> box;
    shapes()->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 300, 100, box.put());
    box->Select(KVariant(true));
    const int steps = second->undo().GetUndoCount();
    // The inner dialog is accepted in both rounds, so only the outer one's result decides whether
    // the characters stay.
    const KDialogScript inner = [](QDialog *dialog) {
        choose(dialog, "Custom");
        dialog->findChild<QLineEdit *>()->setText("xyz");
        dialog->accept();
    };
    // The cancelled round comes first, while "xyz" can't be left over from the kept one.
    for (const bool isKept : { false, true }) {
        const KDialogScript outer = [=](QDialog *dialog) {
            for (QPushButton *button : dialog->findChildren<QPushButton *>()) {
                if (button->text().remove('&') == "Typography...")
                    button->click();
            }
            isKept ? dialog->accept() : dialog->reject();
        };
        // Answers are listed in the order in which the dialogs open: the outer by the command, the
        // inner by the button that the outer script clicks.
        prepareTestAnswers({ QVariant::fromValue(outer), QVariant::fromValue(inner) });
        const auto window = zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow());
        dynamic_cast<KVDocumentWindow *>(window.get())->runCommand(CmdLineBreak);
        zbase::tv_bstr characters;
        forScripts(second)->get_NoLineBreakBefore(characters.put());
        EXPECT_EQ(isKept, characters.toQString() == "xyz");
        // The bool counts as 0 or 1: Cancel leaves the number of steps alone, and OK adds exactly
        // one, even though two dialogs were accepted.
        EXPECT_EQ(steps + isKept, second->undo().GetUndoCount());
    }
}

TEST_F(FormatDialogsTest, aClickTakesABorderAwayThatHasThePenAlready)
{
    KParaBorderPickCtrl preview;
    drawing::Outline pen, line;
    pen.setWidth(12700);
    pen.setFill(drawing::Fill(drawing::Color(drawing::Color::Text1)));
    // The top line differs from the pen in its join alone. The click must still treat the two as
    // equal and remove the border.
    line = pen;
    line.setJoinType(drawing::LineJoinType(1)); // nobody chooses it here
    preview.setPen(pen);
    preview.setBorder(TopBorder, { line, true });
    // This border has the very same pen, but the last flag marks it as standing for lines that
    // differed. Its first click therefore sets the border instead of removing it.
    preview.setBorder(LeftBorder, { pen, true, true });
    preview.toggleBorderPicked(TopBorder);
    preview.toggleBorderPicked(LeftBorder);
    EXPECT_FALSE(preview.isBorderPicked(TopBorder));
    EXPECT_TRUE(preview.isBorderPicked(LeftBorder)) << "lines that differed all get the pen first";
}

TEST_F(FormatDialogsTest, listsChangeOnlyWherePeopleTouchedThem)
{
    tv_stdptr<vynoldapi::Shape> box;
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text;
    shapes()->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 300, 100, box.put());
    box->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    text->put_Text(zbase::tv_bstr(u"one\rtwo\rthree").get());
    const auto bullet = [&](int paragraph) {
        tv_stdptr<vynoldapi::TextRange> part;
        tv_stdptr<vynoldapi::ParagraphFormat> format;
        tv_stdptr<vynoldapi::BulletFormat> bullet;
        text->Paragraphs(paragraph, 1, part.put());
        part->get_ParagraphFormat(format.put());
        format->get_Bullet(bullet.put());
        return bullet;
    };
    // Sums up each paragraph as type:value size%, where the value is the sign's code for type 1
    // and the number otherwise. A paragraph with the sign 'x' at a relative size of 1.5 reads
    // "1:120 150%".
    const auto lists = [&] {
        QStringList all;
        for (const int paragraph : { 1, 2, 3 }) {
            int32_t type = 0, number = 0, sign = 0;
            float size = 0;
            bullet(paragraph)->get_Type(&type);
            bullet(paragraph)->get_Number(&number);
            bullet(paragraph)->get_Character(&sign);
            bullet(paragraph)->get_RelativeSize(&size);
            all.append(QStringLiteral("%1:%2 %3%").arg(type).arg(type == 1 ? sign : number).arg(size * 100));
        }
        return all.join(", ");
    };
    // Gives the three paragraphs different states: numbers from 5, the sign 'x', and no list. The
    // dialog can't show one value that is true for all of them.
    bullet(1)->put_Style(20);
    bullet(1)->put_StartValue(5);
    bullet(2)->put_Character('x');
    bullet(2)->put_Type(1);
    box->Select(KVariant(true));
    const QString before = lists();
    const auto accept = [](QDialog *dialog) { dialog->accept(); };
    // OK without a touch must write nothing back, or the mixed paragraphs would all take on
    // whatever the dialog happened to show.
    run(CmdBulletsNumber, accept);
    EXPECT_EQ(before, lists());
    // A size goes to all that have a list, whatever it is.
    run(CmdBulletsNumber, [](QDialog *dialog) {
        dialog->findChild<SpSpinBox *>()->setValue(150);
        dialog->accept();
    });
    EXPECT_EQ("2:5 150%, 1:120 150%, 0:0 100%", lists());
    // Samples are counted from the one for none.
    const auto choose = [](int cell) {
        return [cell](QDialog *dialog) {
            auto *tabs = dialog->findChild<QTabWidget *>();
            tabs->setCurrentIndex(1);
            auto *grid = tabs->currentWidget()->findChild<BulletNumberGridWidget *>();
            grid->setSelectedCell(cell);
            dialog->accept();
        };
    };
    run(CmdBulletsNumber, choose(2));
    // All three paragraphs join one list that still counts from the 5 set earlier, giving 5, 6, 7.
    // Nobody touched the size, so the third keeps its 100% beside the others' 150%.
    EXPECT_EQ("2:5 150%, 2:6 150%, 2:7 100%", lists());
    run(CmdBulletsNumber, choose(0));
    // Choosing none removes the lists but leaves the sizes, so the first two paragraphs stay at
    // 150%.
    EXPECT_EQ("0:0 150%, 0:0 150%, 0:0 100%", lists());
    run(CmdBulletsNumber, [](QDialog *dialog) {
        dialog->findChild<QTabWidget *>()->setCurrentIndex(1);
        // Only the start is changed, at a time when no paragraph has a list. That is enough to
        // number them all: 9, 10, 11.
        dialog->findChild<BulletsNumbSpinBox *>()->setValue(9);
        dialog->accept();
    });
    EXPECT_EQ("2:9 150%, 2:10 150%, 2:11 100%", lists());
}

TEST_F(FormatDialogsTest, signsOfListsComeFromTheSymbolDialog)
{
    tv_stdptr<vynoldapi::Shape> box;
    shapes()->AddTextbox(oldapi::ZavTextOrientation(1), 100, 100, 300, 100, box.put());
    box->Select(KVariant(true));
    QString opened;
    run(CmdBulletsNumber, [&opened](QDialog *dialog) {
        // Queued from within the outer script, when the list dialog already has its answer, so
        // this one goes to the dialog that the button opens.
        prepareTestAnswers({ QVariant::fromValue(KDialogScript([&opened](QDialog *symbols) {
            opened = symbols->windowTitle();
            symbols->reject();
        })) });
        for (QPushButton *button : dialog->findChildren<QPushButton *>()) {
            // Without its first letter the word matches whether the mnemonic sign stands before or
            // after that letter.
            if (button->text().contains(QLatin1String("ustomize")))
                button->click();
        }
        dialog->reject();
    });
    EXPECT_EQ("Symbol", opened);
    // The symbol dialog lives a moment longer than all that it was opened with.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

}
