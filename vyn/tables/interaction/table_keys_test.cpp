/*
 * Puts a 2 by 2 table on a slide, shows it in a pane and sends keys, letters, mouse events and
 * drops to the table's control. The tests then look at the selected cells, the caret, the texts or
 * the painted picture. Ranges are written as first row, end row, first column, end column, with
 * the ends excluded, so { 1, 2, 0, 1 } is the cell in row 1 and column 0. Tests that read the
 * caret edit a cell first, because the control has an active text only then.
 */
#include "core/drawing/dynamic_shape_factory.h"
#include "core/layer/input.h"
#include "core/layer/selection.h"
#include "core/layer/share_info.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "core/text/text_target.h"
#include "core/text/unchanged_texts.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/model/table_selection.h"
#include "vyn/tables/registration.h"
#include "vyn/tables/styles/table_style.h"
#include "vyn/tables/view/table_visual.h"
#include "vyn/view/panes/pane_for_tests.h"

#include <QMimeData>
#include <gtest/gtest.h>

using namespace objtable;

class TableKeys : public testing::Test {
protected:
    TableKeys()
    {
        // Registered before the table is asked for its control, since the cast at the end of this
        // constructor counts on getting a VynObjTableControl.
        registerTableControl();
        slide = p.addSlide(p.addLayout(p.addMaster()));
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
        frame = factory->createNormalShape(drawing::ShapeRect, false);
        table = adopt<TableGraphic>(frame, new TableGraphic);
        table->initialize(2, 2, { 2000000, 2000000 });
        selection = p->allotSelDescriptor();
        // The pane below is created with the same selection number, so tests can ask the shape
        // tree for what is selected in this pane.
        slide->getSlideLayer()->getSelection(selection)->selectModel(slide->getSlideLayer(), ReplaceSelection);
        pane = ShownPane::create(p.document.get(), SlideView, selection, { 960, 720 });
        control = static_cast<VynObjTableControl *>(table->getLayerControl(pane->control->getContext()));
    }

    TestPresentation p;
    ISlide *slide = nullptr;
    drawing::AbstractShape *frame = nullptr;
    TableGraphic *table = nullptr;
    int selection = 0;
    // Declared after the presentation and therefore destroyed before it, so the pane doesn't
    // outlive the document that it shows.
    zbase::tv_stdptr<ShownPane> pane;
    VynObjTableControl *control = nullptr;
};

TEST_F(TableKeys, EscapeLeadsFromATextToTheWholeTable)
{
    control->editCell(1, 0);
    ASSERT_EQ((KObjTableCellRange { 1, 2, 0, 1 }), control->selectedCells());
    // Goes through the pane's control rather than the table's, so the way of the key down to the
    // table is tested, too.
    pane->control->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_TRUE(control->selectedCells().isEmpty());
    EXPECT_TRUE(slide->getShapeTree()->getSelection(selection)->isSelected(frame));
    // No cells are selected any more, yet the texts of all four are still offered for formatting.
    EXPECT_EQ(table->textsIn(table->wholeRange()).size(), control->selectedTexts(false).pieces().size()) << "formats are for all cells now";
}

TEST_F(TableKeys, ButtonsReadOneOfAllCellsThatLookAlike)
{
    // A set keeps each size once, however many cells have it.
    const auto sizes = [this] {
        std::set<double> all;
        for (const TextPiece &text : control->selectedTexts(false).pieces())
            all.insert(double(text.font()->GetPropA(Chp::FontSize, nullptr)));
        return all;
    };
    control->selectAllCells();
    // The first turn changes nothing, the next ones give cells (0, 1) and (1, 1) sizes of their
    // own. If the default is neither 400 nor 600, that makes 1, 2 and then 3 different looks among
    // four cells.
    for (const auto &[row, size] : { std::pair(0, 0), std::pair(0, 400), std::pair(1, 600) }) {
        if (size)
            TextTarget({ wholeText(table->cellAt(row, 1)->makeTextFrame()) }).changeFonts([size = size](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::FontSize, size, 0); });
        const std::set<double> expected = sizes();
        // From here to the end of the turn one text stands for all that look alike. The expected
        // sizes are read before it exists, and it is gone again before the next turn changes a
        // font.
        const UnchangedTexts unchanged;
        EXPECT_EQ(expected, sizes());
        EXPECT_EQ(expected.size(), control->selectedTexts(false).pieces().size());
    }
}

TEST_F(TableKeys, LettersGoIntoTheCellWherePeopleWere)
{
    control->editCell(1, 0);
    // The whole table is selected after a cell was edited, so the letter has to find its way back
    // to (1, 0) and not to the first cell.
    control->selectAllCells();
    EXPECT_EQ(table->wholeRange(), control->selectedCells());
    control->onWideChar('x');
    EXPECT_EQ((KObjTableCellRange { 1, 2, 0, 1 }), control->selectedCells());
}

TEST_F(TableKeys, LettersTakeThePlaceOfAllThatACellSays)
{
    AbstractTextStream *text = table->cellAt(1, 0)->makeTextFrame()->ensureTextStream();
    // The stream has a closing mark of its own, so this makes two paragraphs, "old" and an empty
    // one. After the letter just that closing mark is left behind it.
    text->InsertText(0, 0, u"old\r", 4, nullptr, 0);
    control->editCell(1, 0);
    control->onWideChar('x');
    EXPECT_EQ("x\r", text->text().toStdString()) << "also of an empty last line";
}

TEST_F(TableKeys, TheCaretStaysInItsColumnOfTheText)
{
    // Counts 0 to 3 through (0, 0), (0, 1), (1, 0) and (1, 1). Equal words make an equal x mean an
    // equal place in the text.
    for (int i = 0; i < 4; ++i)
        wholeText(table->cellAt(i / 2, i % 2)->makeTextFrame()).range()->InsertText(u"word", 4, nullptr);
    // Asks anew at each call, because another cell has another text control.
    const auto caret = [this] { return dynamic_cast<drawing::TextSelection *>(control->getActiveSubLayerCtrl()->getSelection()); };
    control->editCell(0, 0);
    // Place 2 is in the middle of "word", so neither the start 0 nor the end 4, where a caret
    // entering a cell is first put, would pass.
    caret()->setTextRange(2, 2);
    for (const ULONG key : { KeyDownArrow, KeyUpArrow }) {
        control->onKeyboard(KeyDown, key, 0);
        EXPECT_EQ((key == KeyDownArrow ? KObjTableCellRange { 1, 2, 0, 1 } : KObjTableCellRange { 0, 1, 0, 1 }), control->selectedCells());
        EXPECT_EQ(2, caret()->getInsertion()) << key;
    }
}

// Left led past the figures at once: it came to where they begin.
TEST_F(TableKeys, ArrowsGoThroughTheFiguresAmongHebrewCells)
{
    // Column 0 now lies on the right, so Left leads from it to column 1.
    table->setOptions(RightToLeft);
    for (const auto &[column, words, toLeft] : { std::tuple(0, u"\u05D0\u05D1", true), std::tuple(1, u"12", false) }) {
        const TextPiece text = wholeText(table->cellAt(0, column)->makeTextFrame());
        text.range()->InsertText(words, 2, nullptr);
        txEditParagraphs(text.stream(), { 0, 0 }, [toLeft = toLeft](KTextParaBase *para) { return txTurnParagraph(para, toLeft), true; });
    }
    const auto caret = [this] { return dynamic_cast<drawing::TextSelection *>(control->getActiveSubLayerCtrl()->getSelection())->getInsertion(); };
    control->editCell(0, 0);
    dynamic_cast<drawing::TextSelection *>(control->getActiveSubLayerCtrl()->getSelection())->setTextRange(0, 0);
    std::vector<std::pair<int, int>> way; // column and place in its text
    for (const ULONG key : { KeyLeft, KeyLeft, KeyLeft, KeyLeft, KeyLeft, KeyRight, KeyRight, KeyRight, KeyRight, KeyRight }) {
        control->onKeyboard(KeyDown, key, 0);
        way.emplace_back(control->selectedCells().firstCol, caret());
    }
    // Left goes up through the Hebrew text from 0 to 2, enters the figures at their end, 2, and
    // goes down to 0. Right takes the same places back: up to 2 in the figures, into the Hebrew
    // text at its end, and down to 0.
    const std::vector<std::pair<int, int>> expected { { 0, 1 }, { 0, 2 }, { 1, 2 }, { 1, 1 }, { 1, 0 }, { 1, 1 }, { 1, 2 }, { 0, 2 }, { 0, 1 }, { 0, 0 } };
    EXPECT_EQ(expected, way);
}

TEST_F(TableKeys, WordByWordTheCaretLeavesACell)
{
    for (int i = 0; i < 4; ++i)
        wholeText(table->cellAt(i / 2, i % 2)->makeTextFrame()).range()->InsertText(u"word", 4, nullptr);
    control->editCell(0, 0);
    // At the end of the word, so that the first Ctrl+Right has nowhere left to go in this cell.
    dynamic_cast<drawing::TextSelection *>(control->getActiveSubLayerCtrl()->getSelection())->setTextRange(4, 4);
    const struct {
        ULONG key;
        KObjTableCellRange cell;
    } steps[] = { { KeyRight, { 0, 1, 1, 2 } }, { KeyLeft, { 0, 1, 0, 1 } }, { KeyDownArrow, { 0, 1, 0, 1 } } };
    for (const auto &step : steps) {
        control->onKeyboard(KeyDown, step.key, CtrlKey);
        EXPECT_EQ(step.cell, control->selectedCells()) << step.key;
    }
}

TEST_F(TableKeys, AClickWithShiftMarksLettersInTheEditedCell)
{
    wholeText(table->cellAt(0, 0)->makeTextFrame()).range()->InsertText(u"word", 4, nullptr);
    control->editCell(0, 0);
    const auto text = [this] { return dynamic_cast<drawing::TextSelection *>(control->getActiveSubLayerCtrl()->getSelection()); };
    // The mark has to begin here: the click with Shift may move the caret but not the other end.
    text()->setTextRange(1, 1);
    const QPointF middle = control->tableVisual()->cellRect({ 0, 1, 0, 1 }).center();
    control->onMouse(MousePress, LeftButton | ShiftKey, middle.x(), middle.y());
    control->onMouse(MouseRelease, ShiftKey, middle.x(), middle.y());
    EXPECT_EQ(1, text()->getRef());
    EXPECT_LT(1, text()->getInsertion());
}

TEST_F(TableKeys, AClickOnALineEditsTheCellBesideIt)
{
    // Kept to show at the end that a press and release without a move shifts no border.
    const BordersPos columns = table->columnBorders();
    control->tableVisual()->rect(); // lays it out
    const QRectF cell = control->tableVisual()->cellRect({ 1, 2, 1, 2 });
    // One unit inside the cell's left edge is still on the line between the columns. The press
    // could begin a drag of that line, so editing waits for the release.
    const QPointF line(cell.left() + 1, cell.center().y());
    control->onMouse(MousePress, LeftButton, line.x(), line.y());
    EXPECT_FALSE(control->getActiveSubLayerCtrl());
    control->onMouse(MouseRelease, 0, line.x(), line.y());
    EXPECT_TRUE(control->getActiveSubLayerCtrl());
    EXPECT_EQ((KObjTableCellRange { 1, 2, 1, 2 }), control->selectedCells());
    EXPECT_EQ(columns, table->columnBorders());
}

TEST_F(TableKeys, TextFallsIntoTheCellBesideWhoseTextItIsDropped)
{
    QMimeData data;
    data.setText(QStringLiteral("word"));
    ASSERT_TRUE(control->canDropText(&data));
    control->tableVisual()->rect(); // lays it out
    // The point lies 20 units in from the lower right corner of the cell, away from where a text
    // begins at the upper left, and still counts as that cell.
    EXPECT_EQ(S_OK, control->onDropText(control->tableVisual()->cellRect({ 1, 2, 1, 2 }).bottomRight() - QPointF(20, 20), &data));
    EXPECT_TRUE(table->cellAt(1, 1)->textFrame()->hasText());
    EXPECT_FALSE(table->cellAt(0, 0)->textFrame()->hasText());

    // Where text is dragged, nobody hears of the release.
    const auto mouse = [&](ZAV_MouseEvent event, ZAV_ShiftState held, int row) {
        const QPointF middle = control->tableVisual()->cellRect({ row, row + 1, 1, 2 }).center();
        control->onMouse(event, held, middle.x(), middle.y());
    };
    mouse(MousePress, LeftButton, 0);
    // Moves into the next row with no button held. If the control still believed in the earlier
    // press, it would now mark two cells.
    mouse(MouseMove, 0, 1);
    EXPECT_GT(2u, table->cellsIn(control->tableSelection()->cells()).size()) << "no drag over cells";
}

TEST_F(TableKeys, TheFormatPainterPaintsAllCellsThatItIsDraggedOver)
{
    const auto text = [&](int row, int column) { return wholeText(table->cellAt(row, column)->makeTextFrame()); };
    const auto isBold = [&](int row, int column) { return bool(text(row, column).font()->GetPropA(Chp::Bold, nullptr)); };
    for (int i = 0; i < 4; ++i)
        text(i / 2, i % 2).range()->InsertText(u"word", 4, nullptr);
    // Only the first cell becomes bold; its look is the one that the painter picks up.
    TextTarget({ text(0, 0) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Bold, 1, 0); });
    GlobalFilterMgr tools;
    tools.insertFilterShareInfo(
        ShareTextFormatPainter, zbase::adoptPtr<IFilterShareInfo>(zbase::KComObject<TextFmtPainterShareInfo>::create()).get());
    // Lends the pane a manager that lives on this test's stack. It is taken back at the end,
    // because the pane lives on until the fixture is destroyed.
    pane->tools = &tools;
    control->editCell(0, 0);
    ASSERT_EQ(S_OK, KTextFormatPainter::start(control, text(0, 0).range(), false));

    const auto mouse = [&](ZAV_MouseEvent event, ZAV_ShiftState held, int row) {
        const QPointF middle = control->tableVisual()->cellRect({ row, row + 1, 1, 2 }).center();
        control->onMouse(event, held, middle.x(), middle.y());
    };
    // The drag runs down column 1 from row 0 to row 1. Both cells there become bold, (1, 0) beside
    // them doesn't, and the painter is off after the release.
    mouse(MousePress, LeftButton, 0);
    mouse(MouseMove, LeftButton, 1);
    mouse(MouseRelease, 0, 1);
    EXPECT_TRUE(isBold(0, 1));
    EXPECT_TRUE(isBold(1, 1));
    EXPECT_FALSE(isBold(1, 0));
    EXPECT_FALSE(control->getGlobalFilterMgr()->isFormatPainterOn());
    pane->tools = nullptr;
}

TEST_F(TableKeys, TextsTakeTheLookOfTheirNewRow)
{
    for (int i = 0; i < 4; ++i)
        wholeText(table->cellAt(i / 2, i % 2)->makeTextFrame()).range()->InsertText(u"word", 4, nullptr);
    table->setStyle(TableStyleManager::Default);
    // The first row has a look of its own now, which the second one must take over once the first
    // is deleted.
    table->setOptions(UseFirstRow);
    const QImage before = pane->painted();
    {
        // The block ends the step before anything is painted or undone.
        TestStep step(p);
        deleteRows(table, 0, 1);
    }
    // A pane made after the deletion has nothing left over from before. The old pane must paint
    // the same, or it has kept something of the row's former look.
    const auto fresh = ShownPane::create(p.document.get(), SlideView, selection, { 960, 720 });
    EXPECT_EQ(fresh->painted(), pane->painted());
    p.tool->Undo(0, 1);
    EXPECT_EQ(before, pane->painted());
}
