/*
 * Draws shapes on an edited document by sending commands, pointer events and keys, then checks the
 * tree, the visuals and the undo stack. A test first chooses a shape with the create command, then
 * clicks, drags or presses Enter, and takes the last top-level child as the shape just drawn.
 * Expected places are in layer coordinates, so they can be worked out from the pointer positions.
 * The choice normally ends with the shape it made, so a later drag in the same test reaches the
 * handles of what is selected.
 */
#include "core/drawing/callout.h"
#include "core/edit/grouping.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/shape_commands.h"
#include "core/layer/command_ids.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"

#include <gtest/gtest.h>

using namespace drawing;

namespace {

struct Drawing : testing::Test, EditedDocument {
    // New shapes are expected at the end of the tree. On an empty tree the index would be -1, so
    // call this only once something has been placed.
    AbstractShape *last() { return document->tree->childAt(document->tree->childCount() - 1); }
    int count() { return document->tree->childCount(); }
    void choose(int shape, OLECMDEXECOPT option = 0) { run(getCmdCreateShape(), 41145, shape, option); }
    // Reads the visual rather than the model, so the shape must still be in the tree that the
    // control shows.
    QRectF place(AbstractShape *shape) { return control->visualOf(shape)->getAnchorRect(); }
};

}

TEST_F(Drawing, aDragGivesTheShapeItsPlace)
{
    // Drawn over another shape, whose handles show: the tool lies over everything.
    AbstractShape *other = add(ShapeRect, { 1000, 1000, 3000, 3000 });
    // Selects the other shape. Its corner handle lies at (1000, 1000), just where the drags below
    // start: if the press reached the handle, that shape would be resized and the last check would
    // fail.
    click(2000, 2000);
    // The drag spans 2000 by 1000. Shift takes the longer side for both, giving 2000 by 2000. Ctrl
    // makes the start the centre, so the box reaches from 1000 - 2000 = -1000 and 1000 - 1000 = 0
    // and is twice as large, 4000 by 2000.
    const struct {
        int shape;
        ZAV_ShiftState keys;
        QRectF place;
    } cases[] = {
        { ShapeEllipse, 0, { 1000, 1000, 2000, 1000 } },
        { ShapeEllipse, ShiftKey, { 1000, 1000, 2000, 2000 } },
        { ShapeEllipse, CtrlKey, { -1000, 0, 4000, 2000 } },
        { ShapeLine | DrawArrow, 0, { 1000, 1000, 2000, 1000 } },
        { ShapeWedgeRectCallout, 0, { 1000, 1000, 2000, 1000 } },
    };
    for (const auto &c : cases) {
        const int before = count();
        choose(c.shape);
        drag({ 1000, 1000 }, { 3000, 2000 }, c.keys);
        ASSERT_EQ(before + 1, count());
        EXPECT_EQ(c.place, place(last()));
        // Flags such as DrawArrow lie above the low 16 bits of the choice; the geometry type is
        // what remains below them.
        EXPECT_EQ(c.shape & 0xFFFF, last()->geometryType());
        EXPECT_EQ(QList<AbstractShape *> { last() }, selected());
        EXPECT_EQ(NoValue, state(getCmdCreateShape(), 41145, StateValue)) << "one shape for each choice";
        // A single step must take back the whole shape, its creation as well as its sizing. It
        // also gives the next case the same start.
        document->tool->Undo(0, 1);
        EXPECT_EQ(before, count());
    }
    EXPECT_EQ(QRectF(1000, 1000, 3000, 3000), place(other));
}

TEST_F(Drawing, lineCalloutsGoOnPointingAtTheSameThing)
{
    // Maps the tip from the visual's own coordinates to the layer and rounds it to whole units. It
    // looks up the visual on each call, because last() changes with each shape drawn.
    const auto tip = [&] {
        const ShapeVisual *visual = control->visualOf(last());
        return visual->calcTransFromCurrent2Layer().map(calloutTip(visual)).toPoint();
    };
    for (const int shape : { ShapeBorderCallout1, ShapeCallout3 }) {
        choose(shape);
        drag({ 1000, 1000 }, { 4000, 3000 });
        // The drag runs from the thing pointed at to the text: its start becomes the tip, its end
        // the middle of the text box's left side.
        EXPECT_EQ(QPoint(1000, 1000), tip()) << shape;
        const QRectF box = place(last());
        EXPECT_EQ(QPointF(4000, 3000), (box.topLeft() + box.bottomLeft()) / 2) << "the text lies at the other end";
        // The tool is off by now, so this pulls the corner handle of the selected callout. The box
        // grows by 900 and 700, yet the tip must not move along; 2 units are allowed for rounding.
        drag(box.bottomRight(), box.bottomRight() + QPointF(900, 700));
        EXPECT_EQ(box.adjusted(0, 0, 900, 700), place(last()));
        EXPECT_NEAR(0, QLineF(QPoint(1000, 1000), tip()).length(), 2) << shape;
    }
}

TEST_F(Drawing, aClickPlacesOneOfUsualSizeAndADoubleChoiceGoesOn)
{
    choose(ShapeRect, ExecuteUntilCancelled);
    click(1000, 1000);
    click(5000, 1000);
    EXPECT_EQ(2, count());
    // The click point becomes the top left corner, and each side is 1440 twips, one inch.
    EXPECT_EQ(QRectF(5000, 1000, 1440, 1440), place(last()));
    // Escape ends the lasting choice, so the third click must leave the count at 2.
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    click(9000, 1000);
    EXPECT_EQ(2, count());
}

TEST_F(Drawing, enterPlacesOneForWhoeverHasNoPointer)
{
    choose(ShapeRect);
    pane->onKeyboard(KeyDown, KeyEnter, 0);
    ASSERT_EQ(1, count());
    // Only the size is compared, since no pointer position says where the shape should go.
    EXPECT_EQ(QSizeF(1440, 1440), place(last()).size());
    pane->onKeyboard(KeyDown, KeyEnter, 0);
    EXPECT_EQ(1, count());

    // What is selected, and what is being written, isn't what the keys are for.
    const struct {
        bool isWriting, isPlaced; ///< by Enter, else by the first letter
    } cases[] = { { false, true }, { true, true }, { false, false }, { true, false } };
    for (const auto &c : cases) {
        AbstractShape *former = last();
        // The letter goes into the shape selected from before and opens it for writing. Without
        // the Escape that follows, the new tool is chosen while that text is still being edited.
        pane->onWideChar('A');
        if (!c.isWriting)
            pane->onKeyboard(KeyDown, KeyEscape, 0);
        choose(ShapeEllipse);
        if (c.isPlaced)
            pane->onKeyboard(KeyDown, KeyEnter, 0);
        // After Enter this letter is typed into the new ellipse; without Enter it has to place the
        // ellipse first. Both ways the text is "B" and the paragraph end.
        pane->onWideChar('B');
        ASSERT_NE(former, last());
        EXPECT_EQ(ShapeEllipse, last()->geometryType());
        EXPECT_EQ(QStringLiteral("B\r"), last()->textFrame()->ensureTextStream()->text());
        // From the second round on, the former shape is an ellipse that held "B" itself. The check
        // therefore also needs 'A' to have replaced that text, which is why each round ends with
        // Escape: the shape is then selected as a whole, with no caret in it.
        EXPECT_FALSE(former->textFrame()->ensureTextStream()->text().contains('B'));
        pane->onKeyboard(KeyDown, KeyEscape, 0);
    }
}

TEST_F(Drawing, escapeDuringADragLeavesNothing)
{
    choose(ShapeRect);
    press(1000, 1000);
    dragTo(3000, 3000);
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    // The button comes up after the cancelling, and this release must not complete the shape.
    release();
    EXPECT_EQ(0, count());
    // Not even an empty step may stay behind, or the user would have an undo that does nothing.
    EXPECT_EQ(0, document->tool->GetUndoCount());
}

TEST_F(Drawing, freeformsCloseAtTheirFirstPoint)
{
    choose(DrawFreeform);
    // The fourth click is 10 units off the first point in both directions, which is near enough to
    // close the path.
    for (const QPointF p : { QPointF(1000, 1000), QPointF(4000, 1000), QPointF(4000, 3000), QPointF(1010, 1010) })
        click(p.x(), p.y());
    ASSERT_EQ(1, count());
    EXPECT_EQ(ShapeCustom, last()->geometryType());
    EXPECT_TRUE(last()->isCloseCustomPath());
    EXPECT_EQ(QRectF(1000, 1000, 3000, 2000), place(last()));

    choose(DrawFreeform);
    click(5000, 5000);
    click(6000, 6000);
    // Enter ends the path where it is, so two points make an open line.
    pane->onKeyboard(KeyDown, KeyEnter, 0);
    ASSERT_EQ(2, count());
    EXPECT_FALSE(last()->isCloseCustomPath());

    // A double click there is no wish to write in it.
    choose(DrawFreeform);
    for (const QPointF p : { QPointF(1000, 5000), QPointF(4000, 5000), QPointF(4000, 7000), QPointF(1000, 5000) })
        click(p.x(), p.y());
    // The fourth click has already closed the shape and ended the tool. What follows is the second
    // half of a double click on the same spot, which would otherwise open the new shape's text.
    press(1000, 5000, SecondPress);
    pane->onMouse(MouseDoubleClick, SecondPress | LeftButton, 1000, 5000);
    release(SecondPress);
    ASSERT_EQ(3, count());
    // A shape may have no text visual at all, which is just as good here.
    const auto *text = control->visualOf(last())->textFrameVisual();
    EXPECT_FALSE(text && text->isTextEditState());
}

TEST_F(Drawing, connectorsDockWhereTheyStartAndEnd)
{
    add(ShapeRect, { 1000, 1000, 2000, 2000 });
    add(ShapeRect, { 7000, 4000, 2000, 2000 });
    choose(ShapeBentConnector3);
    // Both ends miss their docking points by 10 units: (3000, 2000) on the right side of the first
    // shape and (7000, 5000) on the left side of the second.
    drag({ 3010, 2010 }, { 6990, 5010 }); // the middles of two sides
    EXPECT_EQ(document->tree->childAt(0)->id(), last()->startConnection().shapeId);
    EXPECT_EQ(document->tree->childAt(1)->id(), last()->endConnection().shapeId);
}

TEST_F(Drawing, whatAConnectorMeetsMayGoBeforeTheButtonIsReleased)
{
    AbstractShape *start = add(ShapeRect, { 1000, 1000, 2000, 2000 }), *end = add(ShapeRect, { 7000, 4000, 2000, 2000 });
    choose(ShapeStraightConnector1);
    press(3010, 2010);
    // The tool has met this shape at the press but the line isn't finished, so it must not keep
    // hold of a shape that has left the tree.
    document->tree->removeChild(start);
    dragTo(6990, 5010);
    document->tree->removeChild(end);
    release();
    ASSERT_EQ(1, count());
    EXPECT_FALSE(last()->hasStartConnection());
    EXPECT_FALSE(last()->hasEndConnection());

    // The line is fetched before add() appends another shape, after which last() would be that
    // one.
    AbstractShape *line = last(), *other = add(ShapeRect, { 7000, 1000, 2000, 2000 });
    // Grabs the end of the still selected line, which had docked at (7000, 5000).
    press(7000, 5000);
    dragTo(6990, 2010);
    document->tree->removeChild(other);
    release();
    // The end stays at the docking point (7000, 2000) it had met, though the shape is gone. The
    // bare pointer position (6990, 2010) would give 3990 by 10 instead of 4000 by 0.
    EXPECT_EQ(QRectF(3000, 2000, 4000, 0), place(line));
    EXPECT_FALSE(line->hasEndConnection());
}

TEST_F(Drawing, connectorsDockAtTheNearestShapeInAGroup)
{
    AbstractShape *left = add(ShapeRect, { 1000, 1000, 2000, 2000 });
    AbstractShape *right = add(ShapeRect, { 3100, 1000, 2000, 2000 }); // above the other, a small gap away
    AbstractShape *single = add(ShapeRect, { 7000, 4000, 2000, 2000 });
    ASSERT_TRUE(groupShapes(document->tree, { left, right }));
    choose(ShapeBentConnector3);
    drag({ 3010, 2010 }, { 6990, 5010 });
    // The nearest docking point decides, not the order of the shapes: the left one's is about 14
    // units from the press, the right one's about 91. The connection names the member, not its
    // group.
    EXPECT_EQ(left->id(), last()->startConnection().shapeId);
    EXPECT_EQ(single->id(), last()->endConnection().shapeId);
}

TEST_F(Drawing, groupsBelongToWhoeverDrewTheirMembers)
{
    AbstractShape *own = add(ShapeRect, { 1000, 1000, 2000, 2000 }), *other = add(ShapeRect, { 4000, 1000, 2000, 2000 });
    for (const bool isDrawn : { true, false }) {
        // The same two shapes serve both rounds, so both flags are set anew. In the first round a
        // single drawn member is enough to mark the group.
        own->setUserDrawn(isDrawn);
        other->setUserDrawn(false);
        GroupShape *group = groupShapes(document->tree, { own, other });
        ASSERT_TRUE(group);
        EXPECT_EQ(isDrawn, group->isUserDrawn()) << "masters keep it with another design";
        EXPECT_EQ(2, ungroupShape(group).size());
        EXPECT_EQ(isDrawn, own->isUserDrawn());
    }
}

TEST_F(Drawing, whatIsPastedTakesThePlaceOfTheSampleText)
{
    run(getCmdInsertWordArt(), CmdInsertWordArt);
    // The cast yields null unless a text is open for writing, so this also checks that inserting
    // leads straight into the sample text.
    auto *text = dynamic_cast<TextFrameControl *>(control->getActiveSubLayerCtrl());
    ASSERT_TRUE(text);
    int end = 0;
    EXPECT_LT(5, std::abs(text->getTextRange()->GetPos(&end) - end));
}

TEST_F(Drawing, aTremblingHandStillClicks)
{
    // A few pixels during a click, and some more that count as a drag.
    for (const QPointF &slip : { QPointF(60, 15), QPointF(100, 75) }) {
        // The casts give the list a single element type, as the constants come from different
        // enumerations.
        for (const int shape : { int(DrawTextBox), int(ShapeEllipse), int(ShapeLine) }) {
            choose(shape);
            click(1000, 1000);
            // An unmoved click gives the measure; it is undone, so that the slipping one starts
            // from the same document.
            const QRectF still = place(last());
            document->tool->Undo(0, 1);
            choose(shape);
            press(1000, 1000);
            // The small slip is sent as a bare move, the larger one as a drag. Both must end in
            // the same place and size as the still click.
            if (slip.x() < 100)
                pane->onMouse(MouseMove, LeftButton, 1000 + slip.x(), 1000 + slip.y());
            else
                dragTo(1000 + slip.x(), 1000 + slip.y());
            release();
            EXPECT_EQ(still, place(last())) << shape;
            document->tool->Undo(0, 1);
        }
    }
    // Drawn, but too narrow for a letter: it grows with its line.
    choose(DrawTextBox);
    drag({ 1000, 1000 }, { 1200, 3000 });
    EXPECT_EQ(TextWrapEnum::None, last()->textFrameProperty()->textWrap());
}

TEST_F(Drawing, aTextBoxIsReadyForTyping)
{
    choose(DrawTextBox);
    click(1000, 1000);
    // No click comes before the letters, so placing the box must have opened it for writing. The
    // count afterwards shows that neither letter placed another one.
    for (const char c : { 'H', 'i' })
        pane->onWideChar(ULONG(c));
    ASSERT_EQ(1, count());
    ASSERT_TRUE(last()->textFrame());
    EXPECT_TRUE(last()->textFrame()->HasText());
    EXPECT_LT(place(last()).width(), 1440) << "it follows its text";
}
