/*
 * Works on tables the way people do, by mouse, keys and the drawing tools of a shown slide. Each
 * test opens the slide view and activates the pane before it sends events, and inserts its table
 * through AddTable, with rows, columns, left, top, width and height in points. Afterwards it looks
 * at the table itself, at the place of its shape or at the number of undo steps. The drawing tool
 * belongs to the application and not to a table, so its state carries over from one drag to the
 * next until it is cleared.
 */
#include "core/base/units.h"
#include "core/layer/share_info.h"
#include "core/text/text_stream.h"
#include "vyn/application/application.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/testsupport/interaction_for_tests.h"

TEST_F(InteractionTest, writingWithATableSelectedBeginsInItsFirstCell)
{
    use(SlideView);
    pane->Activate();
    drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, all->AddTable(2, 2, 100, 100, 400, 100, shape.put()));
    drawing::ShapeTree *tree = shapes->getShapeTree();
    // The new table is the last child of the tree, as it was added last.
    auto *frame = static_cast<drawing::AbstractShape *>(tree->getChild(tree->getChildCount() - 1));
    const auto *table = static_cast<objtable::TableGraphic *>(frame->getGraphicData());
    const auto textOf = [&](int row, int column) {
        AbstractTextStream *text = table->cellAt(row, column)->textFrame()->textstream();
        // Leaves out the closing paragraph mark, so an empty cell gives an empty string.
        return toQString(text->GetTextContent(0)).left(text->GetLength() - 1);
    };
    const auto write = [&](QChar letter, ULONG next) {
        pane->OnWideChar(letter.unicode());
        pane->OnKeyboard(KeyDown, next, 0);
    };
    shapes->getSelection()->selectModel(frame, ReplaceSelection);
    // Just the frame is selected, yet the letter lands in (0, 0). Tab then leads to (0, 1), where
    // the next letter goes.
    write('a', KeyTab);
    write('b', KeyEscape);
    shapes->getSelection()->selectModel(frame, ReplaceSelection);
    // Enter begins editing without giving up what is there, so the next letter makes "ac" of "a".
    pane->OnKeyboard(KeyDown, KeyEnter, 0);
    write('c', KeyEscape);
    EXPECT_EQ(textOf(0, 0), "ac");
    EXPECT_EQ(textOf(0, 1), "b");
    // For other shapes this key may mean turning; the table's angle has to stay 0.
    pane->OnKeyboard(KeyDown, KeyRight, AltKey);
    EXPECT_EQ(frame->rotation().value(), 0) << "no table can be turned";
}

TEST_F(InteractionTest, bordersInsideOfTablesAreDragged)
{
    use(SlideView);
    pane->Activate();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, all->AddTable(2, 2, 100, 100, 400, 100, shape.put()));
    const auto place = [&] {
        float left = 0, top = 0, width = 0, height = 0;
        shape->get_Left(&left);
        shape->get_Top(&top);
        shape->get_Width(&width);
        shape->get_Height(&height);
        return QRectF(left, top, width, height);
    };
    // Also while the table isn't selected: who wants to mark cells begins anywhere.
    const double top = place().top();
    // The table reaches from 100 to 200, so the line between its rows is at 150. Moving it down by
    // 20 makes the first row higher and the table 120 high; the upper edge stays.
    drag({ 200, 150 }, { 220, 170 });
    EXPECT_EQ(place().top(), top);
    EXPECT_NEAR(place().height(), 120, 1);
    // Puts the caret into the second row, which now lies between 170 and 220, so the following
    // drags begin while a text is edited.
    clickSlide({ 150, 200 });
    mouse(MousePress, { 220, 170 });
    // Three points are too few to count as a drag.
    mouse(MouseMove, { 220, 173 });
    mouse(MouseRelease, { 220, 173 });
    EXPECT_NEAR(place().height(), 120, 1) << "a click of a hand that trembles";
    drag({ 220, 170 }, { 220, 180 });
    EXPECT_EQ(place().top(), top);
    EXPECT_NEAR(place().height(), 130, 1);
    // Its frame moves it at any time.
    drag({ place().left() + 150, top }, { place().left() + 190, top });
    EXPECT_NEAR(place().left(), 140, 5);
    EXPECT_NEAR(place().height(), 130, 1);
}

TEST_F(InteractionTest, escapeEndsAToolBeforeItLeavesATable)
{
    use(SlideView);
    pane->Activate();
    const zbase::tv_stdptr<vynoldapi::Shapes> all = shapesOfSlide();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, all->AddTable(2, 2, 100, 100, 400, 100, shape.put()));
    // The point is in the first cell, which covers 100 to 300 across and 100 to 150 down.
    clickSlide({ 150, 120 });
    objtable::VynObjTableControl *table = objtable::activeTable(pane->GetShownShapeTreeControl());
    ASSERT_TRUE(table);
    const auto cells = [&] { return table->selectedCells(); };
    ASSERT_FALSE(cells().isEmpty());
    auto *tool = static_cast<DrawTableShareInfo *>(program->application->getGlobalFilterMgr()->getShareInfo(ShareDrawTable));
    tool->setActive();
    // The first Escape is used up by the tool and the cell stays selected; the second one leaves
    // the table.
    key(KeyEscape);
    EXPECT_FALSE(tool->isActive());
    EXPECT_FALSE(cells().isEmpty());
    key(KeyEscape);
    EXPECT_TRUE(cells().isEmpty());
}

TEST_F(InteractionTest, thePenForTablesDividesCellsWithLinesThatAreNotQuiteStraight)
{
    use(SlideView);
    pane->Activate();
    auto *tool = static_cast<DrawTableShareInfo *>(program->application->getGlobalFilterMgr()->getShareInfo(ShareDrawTable));
    const struct {
        QPointF from, to;
        int rows, columns;
        bool diagonal;
    } cases[] = {
        { { 110, 198 }, { 490, 204 }, 2, 1, false },
        { { 110, 203 }, { 490, 197 }, 2, 1, false },
        { { 297, 110 }, { 303, 290 }, 1, 2, false },
        { { 110, 110 }, { 490, 290 }, 1, 1, true },
        { { 200, 130 }, { 400, 270 }, 1, 1, true },
    };
    for (const auto &c : cases) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        ASSERT_EQ(S_OK, shapesOfSlide()->AddTable(1, 1, 100, 100, 400, 200, shape.put()));
        const auto *table = dynamic_cast<objtable::TableGraphic *>(getCoreShapeOfApiShape(shape.get())->getGraphicData());
        ASSERT_TRUE(table);
        tool->setActive();
        drag(c.from, c.to);
        // Cleared before the checks, so that the pen isn't still active when the next table is
        // made.
        tool->clear();
        EXPECT_EQ(c.rows, table->getRowCount()) << c.from.y() << " to " << c.to.y();
        EXPECT_EQ(c.columns, table->getColCount()) << c.from.x() << " to " << c.to.x();
        EXPECT_EQ(c.diagonal, table->cellAt(0, 0)->hasLine(objtable::DownDiagonal)) << c.from.y() << " to " << c.to.y();
        // The next table goes to the same place and needs it empty.
        shape->Delete();
    }
}

TEST_F(InteractionTest, rowsAndColumnsMayGoWhileTheirLinesAreDragged)
{
    use(SlideView);
    pane->Activate();
    auto *tool = static_cast<DrawTableShareInfo *>(program->application->getGlobalFilterMgr()->getShareInfo(ShareDrawTable));
    enum { Hand, Pen, Eraser };
    constexpr int Many = 20; // lines of a smaller grid lie beyond what its list of places could hold
    for (const int with : { Hand, Pen, Eraser }) {
        for (const bool isRow : { true, false }) {
            zbase::tv_stdptr<vynoldapi::Shape> shape;
            ASSERT_EQ(S_OK, shapesOfSlide()->AddTable(Many, Many, 10, 10, 400, 400, shape.put()));
            auto *table = dynamic_cast<objtable::TableGraphic *>(getCoreShapeOfApiShape(shape.get())->getGraphicData());
            ASSERT_TRUE(table);
            tool->erases = with == Eraser;
            // The hand is no tool, so it works with the pen and eraser switched off.
            with == Hand ? tool->clear() : tool->setActive();
            // Positions are in twips from the table's edge; divided into points and moved by the
            // table's 10 they give a place on the slide.
            const double line = 10 + (isRow ? table->rowPositions() : table->columnPositions())[Many - 1] / TwipsPerPoint;
            const QPointF from = isRow ? QPointF(380, line) : QPointF(line, 380), way(-5, -5);
            mouse(MousePress, from);
            mouse(MouseDragQuery, from);
            mouse(MouseDragStart, from);
            // The drag is under way before the line that it holds disappears.
            mouse(MouseMove, from + way);
            {
                KTransToolGuard step(&presentation->undo(), u"delete");
                isRow ? deleteRows(table, 1, Many) : deleteColumns(table, 1, Many);
                step.done = 1;
            }
            // Counted after the deletion, which is a step of its own. What the rest of the drag
            // does must not add another one, as its line no longer exists.
            const int steps = presentation->undo().GetUndoCount();
            mouse(MouseMove, from + way);
            mouse(MouseRelease, from + way);
            tool->clear();
            EXPECT_EQ(steps, presentation->undo().GetUndoCount()) << with << isRow;
            shape->Delete();
        }
    }
}

TEST_F(InteractionTest, escapeLeavesADraggedLineOfATableInPlace)
{
    use(SlideView);
    pane->Activate();
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    ASSERT_EQ(S_OK, shapesOfSlide()->AddTable(2, 2, 100, 100, 400, 100, shape.put()));
    const int steps = presentation->undo().GetUndoCount();
    // The table reaches from 100 to 500, so 300 is the line between its two columns, and 120 is a
    // height within the first row.
    const QPointF from(300, 120), to(350, 120);
    // Once with no cell in use and once while a text is edited, where Escape has to end the drag
    // as well.
    for (const bool isInText : { false, true }) {
        if (isInText)
            clickSlide({ 150, 120 });
        mouse(MousePress, from);
        mouse(MouseDragQuery, from);
        mouse(MouseMove, to);
        key(KeyEscape);
        // The button is still held after Escape. Neither this move nor the release may take the
        // drag up again and leave an undo step.
        mouse(MouseMove, to);
        mouse(MouseRelease, to);
        EXPECT_EQ(steps, presentation->undo().GetUndoCount()) << isInText;
    }
}
