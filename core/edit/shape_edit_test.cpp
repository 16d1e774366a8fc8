/*
 * Plays mouse and key events against a small document and checks what is selected, where shapes
 * are seen and how many undo steps there are. Most tests share a fixture with two overlapping
 * rectangles and call its helpers in the order in which a user would act. Each action builds on
 * the selection and the places left by the one before, so lines cannot be moved freely. Places are
 * in twips, and expected rectangles follow from the distance of a drag or the factor of a key.
 */
#include "core/drawing/connector.h"
#include "core/drawing/shape_place.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/shape_handles.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_format.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"

#include <gtest/gtest.h>

using namespace drawing;

namespace {

using Shapes = QList<AbstractShape *>;

// The rectangles cover 1000 to 4000 by 1000 to 3000 and 3000 to 6000 by 2000 to 4000. They share
// the square from 3000, 2000 to 4000, 3000. Tests press 1500, 1500 for the lower one alone and
// 5000, 3000 for the upper one alone.
struct ShapeEditing : testing::Test, EditedDocument {
    // Members are set up in the order of their declaration, after the document. Swapping these two
    // would swap which one lies on top.
    AbstractShape *below = add(ShapeRect, { 1000, 1000, 3000, 2000 });
    AbstractShape *above = add(ShapeRect, { 3000, 2000, 3000, 2000 });

    // Finds a handle by its code and gives its place on the layer, so turned shapes work as well.
    // Handles with an adjustment index of 0 or more are left out. A missing one fails the test,
    // which still goes on with the point 0, 0.
    QPointF handleOf(AbstractShape *shape, int code)
    {
        const ShapeVisual *visual = control->visualOf(shape);
        const ShapeHandles handles(visual, 1, true);
        for (const ShapeHandles::Handle &handle : handles.handles()) {
            if (handle.code == code && handle.adjust < 0)
                return visual->calcTransFromCurrent2Layer().map(handle.point);
        }
        ADD_FAILURE() << "no handle " << code;
        return {};
    }
    // Counts what can be undone. Selecting should leave it alone, and a finished drag should add
    // one.
    int steps() { return document->tool->GetUndoCount(); }
};

// Compares two opposite corners and allows less than 2 twips for each, across and down together,
// since places are rounded on their way through the units.
bool near(const QRectF &a, const QRectF &b)
{
    return (a.topLeft() - b.topLeft()).manhattanLength() < 2
        && (a.bottomRight() - b.bottomRight()).manhattanLength() < 2;
}

}

TEST_F(ShapeEditing, clicksSelectAsPeopleExpect)
{
    click(3500, 2500); // both lie here
    EXPECT_EQ(Shapes { above }, selected());
    // Shift adds a shape that was not selected, and the same click again takes it out.
    click(1500, 1500, ShiftKey);
    EXPECT_EQ((Shapes { above, below }), selected());
    click(1500, 1500, ShiftKey);
    EXPECT_EQ(Shapes { above }, selected());
    click(1500, 1500, ShiftKey);
    // The press leaves both selected, because a drag might follow. It is the click that reduces
    // them to one.
    click(1500, 1500); // one of several
    EXPECT_EQ(Shapes { below }, selected());
    click(9000, 9000);
    EXPECT_EQ(Shapes {}, selected());
    // Selecting is no change of the document, so there is nothing to undo.
    EXPECT_EQ(0, steps());
}

TEST_F(ShapeEditing, aDragMovesEverythingSelectedInOneStep)
{
    click(1500, 1500);
    click(5000, 3000, ShiftKey);
    // A press on one of two selected shapes must keep both, else the drag would move only one.
    press(1500, 1500);
    dragTo(1600, 1600);
    dragTo(2500, 1700);
    EXPECT_TRUE(near({ 1000, 1000, 3000, 2000 }, seen(below))); // nothing yet
    release();
    // From 1500, 1500 to 2500, 1700 is 1000 across and 200 down, and both shapes go that far. The
    // stop on the way does not add up.
    EXPECT_TRUE(near({ 2000, 1200, 3000, 2000 }, seen(below)));
    EXPECT_TRUE(near({ 4000, 2200, 3000, 2000 }, seen(above)));
    EXPECT_EQ(1, steps());
    document->tool->Undo(0, 1);
    EXPECT_TRUE(near({ 1000, 1000, 3000, 2000 }, seen(below)));
    EXPECT_TRUE(near({ 3000, 2000, 3000, 2000 }, seen(above)));
}

TEST_F(ShapeEditing, arrowsPointAtTheSameThingWhenItMovesAlong)
{
    AbstractShape *number = add(ShapeEllipse, { 8000, 6000, 1000, 1000 });
    AbstractShape *arrow = add(ShapeStraightConnector1, { 9000, 6500, 2000, 300 });
    arrow->setConnector(true);
    // Only the start is bound to the ellipse. The tip is free, so it shows whether the whole arrow
    // goes along.
    arrow->setStartConnection({ number->id(), 6 });
    KConnectHelper2::UpdateAllConnections(number);
    const QPointF tip = seen(arrow).bottomRight();
    // The frame reaches around the ellipse and the arrow but starts right of both rectangles, so
    // it selects exactly these two.
    drag({ 7500, 5500 }, { 11500, 8000 });
    ASSERT_EQ((Shapes { number, arrow }), selected());
    drag({ 8500, 6500 }, { 8700, 6900 }, AltKey);
    // The way was 200 across and 400 down. The tip must go along and not just the end that is
    // bound to the ellipse.
    EXPECT_LT((tip + QPointF(200, 400) - seen(arrow).bottomRight()).manhattanLength(), 2);
    document->tool->Undo(0, 1);

    AbstractShape *photo = add(ShapeRect, { 10000, 5000, 4000, 4000 }); // below the tip
    drag({ 7500, 4500 }, { 14500, 9500 });
    ASSERT_EQ(3, selected().size());
    const QPointF corner = handleOf(photo, HitBottomRight);
    // Pulling the corner of a shape 4000 wide and high back by 2000 halves it, and the tip that
    // lies on it has to keep its relative place.
    drag(corner, corner - QPointF(2000, 2000), AltKey);
    EXPECT_TRUE(near({ 10000, 5000, 2000, 2000 }, seen(photo)));
    // The distance of the tip from the photo's corner is halved, too. The tip now lies higher than
    // the start of the arrow, so it is the top right corner of the arrow's box and no longer the
    // bottom right one.
    EXPECT_LT((photo->offset() / EmuPerTwip + (tip - QPointF(10000, 5000)) / 2 - seen(arrow).topRight()).manhattanLength(), 2); // it leads up now
}

TEST_F(ShapeEditing, whatHadNoHandlesYetIsMoved)
{
    // The upper handle of the lower rectangle belongs at 2500, 1000, right beside this press. As
    // nothing was selected before, the drag has to move the shape by 400 both ways.
    drag({ 2500, 1010 }, { 2900, 1410 }); // where the upper one appears with the press
    EXPECT_TRUE(near({ 1400, 1400, 3000, 2000 }, seen(below)));
    // The same spot on the shape again, now with its handles shown. This time the drag sizes: the
    // top goes up by 400 and the height grows from 2000 to 2400.
    drag({ 2900, 1410 }, { 2900, 1010 });
    EXPECT_TRUE(near({ 1400, 1000, 3000, 2400 }, seen(below)));
}

TEST_F(ShapeEditing, keysChangeAMove)
{
    // The way is 1000 across and 200 down. Shift keeps the longer direction, so the 200 are
    // dropped.
    drag({ 1500, 1500 }, { 2500, 1700 }, ShiftKey); // along one axis
    EXPECT_TRUE(near({ 2000, 1000, 3000, 2000 }, seen(below)));

    press(2500, 1500);
    dragTo(4500, 4500);
    // Escape comes while the button is still down, so the release after it must not move anything.
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    release();
    EXPECT_TRUE(near({ 2000, 1000, 3000, 2000 }, seen(below)));

    // The original stays, and the copy lies 4000 lower and is the one that is selected.
    drag({ 2500, 1500 }, { 2500, 5500 }, CtrlKey); // a copy
    ASSERT_EQ(3, document->tree->childCount());
    EXPECT_TRUE(near({ 2000, 1000, 3000, 2000 }, seen(below)));
    ASSERT_EQ(1, selected().size());
    EXPECT_TRUE(near({ 2000, 5000, 3000, 2000 }, seen(selected().first())));
    // One step for the move and one for the copy. The drag that was given up left none.
    EXPECT_EQ(2, steps());
}

TEST_F(ShapeEditing, sizingKeepsTheOppositeHandleInPlace)
{
    // Upright, turned and nearly upside down. The handle is dragged, and its opposite must not
    // move on the page although the centre does.
    const struct {
        double degrees;
        int handle, opposite;
        ZAV_ShiftState keys;
    } cases[] = {
        { 0, HitBottomRight, HitTopLeft, 0 },
        { 30, HitBottomRight, HitTopLeft, 0 },
        { 30, HitTop, HitBottom, 0 },
        { 200, HitTopLeft, HitBottomRight, ShiftKey },
    };
    for (const auto &c : cases) {
        below->setRotation(Angle::fromDegree(c.degrees));
        // The rotation is set on the shape directly and not by a tool, so its visual is told by
        // hand.
        control->visualOf(below)->markGeometryDirty();
        // This point lies inside of the rectangle at each of the three angles, so the click finds
        // it.
        click(1500, 1500);
        const QPointF fixed = handleOf(below, c.opposite), from = handleOf(below, c.handle);
        const QSizeF before = control->visualOf(below)->rect().size();
        drag(from, from + QPointF(300, 500), c.keys);
        const QPointF moved = handleOf(below, c.opposite) - fixed;
        EXPECT_LT(moved.manhattanLength(), 3) << c.degrees << ' ' << c.handle;
        const QSizeF after = control->visualOf(below)->rect().size();
        // Without a real change of size the fixed handle would prove nothing.
        EXPECT_NE(before, after);
        if (c.keys & ShiftKey) {
            // With Shift the proportions stay as they were.
            EXPECT_NEAR(before.width() / before.height(), after.width() / after.height(), 0.001);
        }
        document->tool->Undo(0, 1);
    }
}

TEST_F(ShapeEditing, whatWasDrawnOverAShapeKeepsItsPlaceOnIt)
{
    // The chart covers 10000 to 14000 by 1000 to 5000. The label lies on it and the arrow starts
    // on it, while the lower rectangle stands apart.
    AbstractShape *chart = add(ShapeRect, { 10000, 1000, 4000, 4000 });
    AbstractShape *label = add(ShapeRect, { 12000, 2000, 1000, 400 });
    AbstractShape *arrow = add(ShapeStraightConnector1, { 13000, 3000, 3000, 1000 }); // from beside it to its middle
    // Each row names the grabbed shape, the handle, the way and the four places expected. In the
    // first the chart grows by 2 across and 1.5 down: the label's distance from the chart's corner
    // goes from 2000, 1000 to 4000, 1500, so it lands at 14000, 2500. In the third the label
    // doubles its width, and the chart doubles around the label's left edge at 12000, so its own
    // left edge goes from 10000 to 8000.
    const struct {
        AbstractShape *grabbed;
        int handle;
        QPointF way;
        QRectF chart, label, arrow, beside;
    } cases[] = {
        { chart, HitBottomRight, { 4000, 2000 }, { 10000, 1000, 8000, 6000 }, { 14000, 2500, 2000, 600 }, { 16000, 4000, 6000, 1500 }, { 1000, 1000, 6000, 3000 } },
        { chart, HitTopLeft, { 2000, 0 }, { 12000, 1000, 2000, 4000 }, { 13000, 2000, 500, 400 }, { 13500, 3000, 1500, 1000 }, { 2500, 1000, 1500, 2000 } },
        { label, HitRight, { 1000, 0 }, { 8000, 1000, 8000, 4000 }, { 12000, 2000, 2000, 400 }, { 14000, 3000, 6000, 1000 }, { 1000, 1000, 6000, 2000 } },
    };
    for (const auto &c : cases) {
        click(1500, 1500);
        // The points are chosen to hit one shape each: a free corner of the chart, the label, and
        // the arrow beyond the chart's right edge.
        click(10500, 4500, ShiftKey);
        click(12100, 2100, ShiftKey);
        click(14500, 3500, ShiftKey);
        ASSERT_EQ(4, selected().size());
        const QPointF from = handleOf(c.grabbed, c.handle);
        drag(from, from + c.way, AltKey);
        EXPECT_TRUE(near(c.chart, seen(chart)));
        EXPECT_TRUE(near(c.label, seen(label)));
        EXPECT_TRUE(near(c.arrow, seen(arrow)));
        // What does not lie on the chart grows by the same factor around its own edge and is not
        // pushed away.
        EXPECT_TRUE(near(c.beside, seen(below))) << "grows where it is";
        document->tool->Undo(0, 1);
        // Clears the selection on the empty page, so that the next round selects from the start.
        click(20000, 9000);
    }
}

TEST_F(ShapeEditing, shapesAreSizedWhereTheirConnectorsBegin)
{
    AbstractShape *bar = add(ShapeRect, { 8000, 6000, 2000, 500 }), *next = add(ShapeRect, { 11000, 7000, 2000, 500 });
    // It leads from the right edge of the bar at 10000, 6250 to the left edge of the other one at
    // 11000, 7250.
    AbstractShape *arrow = add(ShapeBentConnector3, { 10000, 6250, 1000, 1000 });
    arrow->setConnector(true);
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(arrow, bar, 3, next, 1));
    drag({ 7500, 5500 }, { 13500, 8000 });
    ASSERT_EQ((Shapes { bar, next, arrow }), selected());
    // The bar's right handle and the beginning of the connector share this point. The handle has
    // to win, so the bar becomes 1000 wider.
    drag({ 10000, 6250 }, { 11000, 6250 }, AltKey);
    EXPECT_TRUE(near({ 8000, 6000, 3000, 500 }, seen(bar)));
    EXPECT_TRUE(arrow->hasStartConnection());
    pane->onKeyboard(KeyDown, KeyRight, ShiftKey);
    // The key makes it wider by a tenth: 3000 becomes 3300.
    EXPECT_TRUE(near({ 8000, 6000, 3300, 500 }, seen(bar)));
    const Geometry2D bends = arrow->geometry2D();
    // Routes the connector afresh between the same two points. If that changes nothing, sizing had
    // left it with the right bends already.
    KConnectRouter2::RerouteConnector(arrow, bar, 3, next, 1);
    EXPECT_EQ(arrow->geometry2D(), bends) << "as if drawn between them";
}

TEST_F(ShapeEditing, draggedBeyondTheOtherSideAShapeIsMirrored)
{
    click(1500, 1500);
    // The left edge stays at 1000 and the right one goes past it to 0. What is left is 1000 wide,
    // begins at 0 and is flipped.
    drag(handleOf(below, HitRight), { 0, 2000 });
    EXPECT_TRUE(near({ 0, 1000, 1000, 2000 }, seen(below)));
    EXPECT_TRUE(below->horizontalFlipped());
}

TEST_F(ShapeEditing, turningGoesByStepsWithShift)
{
    click(1500, 1500);
    const QPointF grip = handleOf(below, HitRotate), centre(2500, 2000);
    const double r = centre.y() - grip.y();
    // The grip stands straight above the centre. The target lies r to the right and a tenth of r
    // above it, which is about 84 degrees clockwise, and Shift takes it to 90.
    drag(grip, centre + QPointF(r, -0.1 * r), ShiftKey); // 84 degrees
    EXPECT_NEAR(90, below->rotation().degree(), 0.001);
}

TEST_F(ShapeEditing, aFrameSelectsWhatLiesInside)
{
    // This frame ends at 4500, 3500 and covers the upper rectangle only in part. Shapes count only
    // when they lie wholly inside.
    drag({ 200, 200 }, { 4500, 3500 });
    EXPECT_EQ(Shapes { below }, selected());
    drag({ 200, 200 }, { 7000, 5000 });
    EXPECT_EQ((Shapes { below, above }), selected());
    EXPECT_EQ(0, steps());
    // A level line has no area.
    AbstractShape *line = add(ShapeLine, { 8000, 2000, 3000, 0 });
    drag({ 7500, 1500 }, { 12000, 2500 });
    EXPECT_EQ(Shapes { line }, selected());
}

TEST_F(ShapeEditing, membersAreReachedThroughTheirGroup)
{
    click(1500, 1500);
    click(5000, 3000, ShiftKey);
    zbase::tv_stdptr<IKShapeGroupOp> grouping;
    zbase::tv_stdptr<IKShape> made;
    control->getShapeOp()->GetGroupOp(grouping.put());
    IKShapeRange *range = control->shapeSelection()->getShapeSelection();
    ASSERT_EQ(S_OK, grouping->Group(range, made.put(), nullptr, nullptr));
    AbstractShape *group = shapeOf(made.get());

    // Clears the selection first, so that the next click comes from outside of the group.
    click(9000, 9000);
    click(1500, 1500);
    EXPECT_EQ(Shapes { group }, selected());
    // The second click on the same spot goes one level down, from the group to the member.
    click(1500, 1500);
    EXPECT_EQ(Shapes { below }, selected());
    // A drag with a member selected moves that member alone. Its sibling is checked below.
    drag({ 1500, 1500 }, { 1600, 1600 });
    EXPECT_TRUE(near({ 1100, 1100, 3000, 2000 }, seen(below)));
    EXPECT_TRUE(near({ 3000, 2000, 3000, 2000 }, seen(above)));
    // Escape goes back up to the group and does not clear the selection.
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_EQ(Shapes { group }, selected());
    click(1500, 1500);
    // After the move the group reaches from 1100, 1100 to 6000, 4000, so it is 4900 by 2900.
    // Pulling its corner by 2450, 1450 makes it one and a half times as large, and the member
    // grows from 3000 to 4500.
    drag({ 6000, 4000 }, { 8450, 5450 });
    EXPECT_EQ(Shapes { group }, selected()) << "by the handles around it";
    EXPECT_NEAR(4500, seen(below).width(), 50);

    // On its words a click leads straight to them: else the next letter would take the place of them all.
    below->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"words", 5, nullptr, 0);
    auto *text = control->visualOf(below)->textFrameVisual();
    // The middle of the caret after two characters, taken from the text's layout through its
    // render matrix to the view.
    const QPointF caret = text->calcTransFromCurrent2View().map(text->renderMatrix().map(text->viewHit()->upToDateCache()->caret(2).center()));
    click(caret.x(), caret.y());
    EXPECT_EQ(Shapes { below }, selected());
    EXPECT_TRUE(text->isTextEditState());
}

TEST_F(ShapeEditing, linesMeetTurnedShapesInStretchedGroups)
{
    below->setRotation(Angle::fromDegree(30));
    AbstractShape *line = add(ShapeStraightConnector1, { 9000, 6500, 2000, 300 });
    line->setConnector(true);
    // Binds the line to the top middle of the turned rectangle and to the bottom middle of the
    // other one. Both ends are checked at these places further down.
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, below, 0, above, 2));
    for (AbstractShape *shape : { below, above, line })
        control->shapeSelection()->selectModel(shape, AddToSelection);
    zbase::tv_stdptr<IKShapeGroupOp> grouping;
    zbase::tv_stdptr<IKShape> made;
    control->getShapeOp()->GetGroupOp(grouping.put());
    ASSERT_EQ(S_OK, grouping->Group(control->shapeSelection()->getShapeSelection(), made.put(), nullptr, nullptr));
    click(2500, 2000);
    const QPointF corner = handleOf(shapeOf(made.get()), HitBottomRight);
    // Far more down than across, so the group is stretched unevenly. This is the hard case for
    // members that are turned.
    drag(corner, corner + QPointF(300, 4000), AltKey);
    ASSERT_LT(7000, seen(shapeOf(made.get())).height());
    // Gives the place on the page of a point inside of a shape, as a share of its width and
    // height: 0.5 and 0 is the middle of the upper edge.
    const auto onPage = [&](AbstractShape *shape, double x, double y) {
        const ShapeVisual *visual = control->visualOf(shape);
        return visual->calcTransFromCurrent2Layer().map(QPointF(visual->rect().width() * x, visual->rect().height() * y));
    };
    EXPECT_LT((onPage(below, 0.5, 0) - onPage(line, 0, 0)).manhattanLength(), 3);
    EXPECT_LT((onPage(above, 0.5, 1) - onPage(line, 1, 1)).manhattanLength(), 3);

    // Turning a member of the stretched group must change neither the size nor the middle that is
    // seen, although the stretch acts differently at each angle.
    for (const double degrees : { 30, 60, 100 }) {
        const QSizeF size = control->visualOf(above)->rect().size();
        const QPointF middle = onPage(above, 0.5, 0.5);
        turnTo(*above, Angle::fromDegree(degrees));
        const QSizeF now = control->visualOf(above)->rect().size();
        EXPECT_NEAR(size.width(), now.width(), 1) << degrees;
        EXPECT_NEAR(size.height(), now.height(), 1) << degrees;
        EXPECT_LT((onPage(above, 0.5, 0.5) - middle).manhattanLength(), 2) << degrees;
    }
    // The place is given in the finer units of the file, hence the factor. Its middle is 400, 150,
    // and the width is measured along the shape's own edge, whatever its turn.
    setSeenPlace(*above, { 0, 0, 800 * EmuPerTwip, 300 * EmuPerTwip });
    EXPECT_NEAR(800, control->visualOf(above)->rect().width(), 1);
    EXPECT_LT((onPage(above, 0.5, 0.5) - QPointF(400, 150)).manhattanLength(), 2);
}

TEST_F(ShapeEditing, lettersBesideTheirShapeLeadToIt)
{
    // Ten digits with nine breaks between them make 19 characters, more lines than the rectangle
    // has room for. The caret at 18 stands before the last digit.
    below->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"1\r2\r3\r4\r5\r6\r7\r8\r9\r0", 19, nullptr, 0);
    auto *text = control->visualOf(below)->textFrameVisual();
    const QRectF last = text->viewHit()->upToDateCache()->caret(18);
    const QPointF letter = text->calcTransFromCurrent2View().map(text->renderMatrix().map(last.center()));
    // Makes sure that the digit really lies below the shape, else the click would prove nothing.
    ASSERT_GT(letter.y(), seen(below).bottom());
    click(letter.x(), letter.y());
    EXPECT_EQ(Shapes { below }, selected());
}

TEST_F(ShapeEditing, keysNudgeAndWalk)
{
    // The click after it must find the same state as without the key.
    pane->onKeyboard(KeyDown, KeyTab, 0); // nothing is selected, so nothing hears it
    click(1500, 1500);
    // Forwards to the sibling and with Shift back again.
    pane->onKeyboard(KeyDown, KeyTab, 0);
    EXPECT_EQ(Shapes { above }, selected());
    pane->onKeyboard(KeyDown, KeyTab, ShiftKey);
    EXPECT_EQ(Shapes { below }, selected());
    pane->onKeyboard(KeyDown, KeyRight, 0);
    // One press of the key is a step of 15 twips here.
    EXPECT_TRUE(near({ 1015, 1000, 3000, 2000 }, seen(below)));
}

TEST_F(ShapeEditing, keysWriteInTheFirstMemberOfAGroup)
{
    click(1500, 1500);
    click(5000, 3000, ShiftKey);
    zbase::tv_stdptr<IKShapeGroupOp> grouping;
    zbase::tv_stdptr<IKShape> made;
    control->getShapeOp()->GetGroupOp(grouping.put());
    ASSERT_EQ(S_OK, grouping->Group(control->shapeSelection()->getShapeSelection(), made.put(), nullptr, nullptr));
    AbstractShape *group = shapeOf(made.get());
    // First a letter goes straight to the group, then once more after F2. F2 marks the words that
    // are there, so the second x takes the place of the first and the text is the same in both
    // rounds.
    for (const bool startsByKey : { false, true }) {
        control->shapeSelection()->selectModel(group, ReplaceSelection);
        if (startsByKey)
            pane->onKeyboard(KeyDown, KeyF2, 0);
        pane->onWideChar('x');
        ASSERT_TRUE(below->textFrame());
        EXPECT_EQ(QStringLiteral("x\r"), below->textFrame()->ensureTextStream()->text()) << startsByKey;
        EXPECT_FALSE(above->textFrame() && above->textFrame()->hasText());
        // Leaves the text, with the member and not the group selected.
        pane->onKeyboard(KeyDown, KeyEscape, 0);
        EXPECT_EQ(Shapes { below }, selected());
    }
    // Tab walks inside of the group, from the first member to the second and round to the first
    // again.
    for (AbstractShape *member : { above, below }) {
        pane->onKeyboard(KeyDown, KeyTab, 0);
        EXPECT_EQ(Shapes { member }, selected());
    }
    control->shapeSelection()->clearSelectionContent();
    // The press selects the group but remembers the member under the pointer, and so the next
    // letter goes there and not to the first member.
    click(5000, 3000);
    EXPECT_EQ(Shapes { group }, selected());
    pane->onWideChar('y');
    EXPECT_EQ(QStringLiteral("x\r"), below->textFrame()->ensureTextStream()->text()) << "people clicked another one";
    ASSERT_TRUE(above->textFrame());
    EXPECT_EQ(QStringLiteral("y\r"), above->textFrame()->ensureTextStream()->text());
    control->shapeSelection()->clearSelectionContent();
    // The same way in once more. Escape then leaves the member itself selected, and from there a
    // letter replaces all of its text.
    click(5000, 3000);
    pane->onWideChar('z');
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_EQ(Shapes { above }, selected());
    pane->onWideChar('w');
    EXPECT_EQ(QStringLiteral("w\r"), above->textFrame()->ensureTextStream()->text()) << "in place of all that a selected shape says";
}

TEST_F(ShapeEditing, keysStretchAndTurn)
{
    click(1500, 1500);
    pane->onKeyboard(KeyDown, KeyRight, ShiftKey);
    // Shift and Right make the width 1.1 times as large, while the left edge stays.
    EXPECT_TRUE(near({ 1000, 1000, 3300, 2000 }, seen(below)));
    pane->onKeyboard(KeyDown, KeyDownArrow, ShiftKey | CtrlKey);
    // With Ctrl the factor is 1.01, and Down divides by it: 2000 / 1.01 is about 1980.
    EXPECT_TRUE(near({ 1000, 1000, 3300, 1980 }, seen(below)));
    // Alt and Right turn by 15 degrees. Alt and Up must not add to that, so the angle is still 15
    // at the end.
    pane->onKeyboard(KeyDown, KeyRight, AltKey);
    pane->onKeyboard(KeyDown, KeyUpArrow, AltKey);
    EXPECT_EQ(below->rotation().degree(), 15);
}

TEST_F(ShapeEditing, aRunOfNudgesIsOneStep)
{
    click(1500, 1500);
    const int steps = document->tool->GetUndoCount();
    const auto nudge = [&](int times) {
        while (times--)
            pane->onKeyboard(KeyDown, KeyRight, 0);
    };
    // The keys follow each other well within the pause that would end a run, so all 40 share one
    // step, and one undo takes them all back.
    nudge(40);
    EXPECT_EQ(steps + 1, document->tool->GetUndoCount());
    document->tool->Undo(0, 1);
    EXPECT_TRUE(near({ 1000, 1000, 3000, 2000 }, seen(below)));
    // What was undone can come back until something new happens, and that is a step of its own.
    nudge(2);
    EXPECT_EQ(steps + 1, document->tool->GetUndoCount());
    // Another shape is selected, so the next nudge cannot join the run.
    pane->onKeyboard(KeyDown, KeyTab, 0);
    nudge(1);
    EXPECT_EQ(steps + 2, document->tool->GetUndoCount());
}

TEST_F(ShapeEditing, anAdjustmentOnAnotherHandleIsTakenWhereItIsSeen)
{
    AbstractShape *round = add(ShapeRoundRect, { 5000, 5000, 2000, 2000 });
    const double middle = 6000, top = 5000; // where the handle for the height is
    // With 50000 the handle for the corner lies exactly on the one for the height, at 6000. With
    // 49000 and 48000 it lies 20 and 40 to the left of it.
    for (const double corner : { 50000, 49000, 48000 }) {
        Geometry2D geometry(ShapeRoundRect);
        geometry.setAdjustValue("adj", corner);
        round->setGeometry2D(geometry);
        const ShapeHandles handles(control->visualOf(round), 1, true);
        const double x = 5000 + 2000 * corner / 100000;
        // All of these are at most 50 away from the corner's handle, which must win there even
        // where both overlap.
        for (const QPointF &aside : { QPointF(0, 0), QPointF(25, -25), QPointF(-25, 25), QPointF(50, 0), QPointF(0, -50) }) {
            const ShapeHandles::Handle *handle = handles.at(QPointF(x, top) + aside);
            EXPECT_TRUE(handle && handle->adjust == 0) << corner << ' ' << aside.x() << ' ' << aside.y();
        }
        // This point is about 57 away from the middle, further than those above, and belongs to
        // the handle for the height.
        const ShapeHandles::Handle *handle = handles.at({ middle + 40, top - 40 });
        EXPECT_TRUE(handle && handle->code == HitTop) << corner;
    }
}

TEST_F(ShapeEditing, whatIsDraggedMayGoMeanwhile)
{
    // The points stand for different tools: an adjustment, the two ends of a line, the corner for
    // sizing and the inside for moving. The first lies a sixth of the width from the left edge.
    const struct { PresetShapeType type; QPointF from; } cases[] = { { ShapeRoundRect, { 2000 + 2000 / 6.0, 2000 } }, { ShapeLine, { 2000, 2000 } }, { ShapeLine, { 4000, 4000 } },
        { ShapeRect, { 4000, 4000 } }, { ShapeRect, { 3000, 3000 } } };
    for (const auto &c : cases) {
        AbstractShape *shape = add(c.type, { 2000, 2000, 2000, 2000 });
        // Selected before the press, so the handles are there already and the press can take them.
        control->shapeSelection()->selectModel(shape, ReplaceSelection);
        press(c.from.x(), c.from.y());
        dragTo(3500, 2500);
        const int steps = document->tool->GetUndoCount();
        // Taken out of the tree directly while the button is down. The move, the key and the
        // release that follow must cope without the shape and add no step.
        control->getShapeTree()->removeChild(shape);
        dragTo(3000, 2600);
        pane->onKeyboard(KeyDown, KeyShift, ShiftKey);
        release();
        EXPECT_EQ(steps, document->tool->GetUndoCount()) << c.type;
    }
}

// Words were dragged when a macro deleted their shape.
TEST(TextEditing, knowsThatItsTextHasGone)
{
    // Declared outside of the block, so that this reference keeps the editor alive when the
    // document goes.
    zbase::tv_stdptr<IKMsgHandler> held;
    KTextEditFilter *editor = nullptr;
    {
        // Lives only in this block. At its end the document and the visual are gone, and the
        // editor has to know it.
        EditedDocument page;
        AbstractShape *shape = page.add(ShapeRect, { 1000, 1000, 4000, 2000 });
        shape->makeTextFrame();
        AbstractTextframeVisual *text = page.control->visualOf(shape)->textFrameVisual();
        ASSERT_TRUE(text);
        text->enterTextEditState();
        editor = static_cast<TextFrameControl *>(text->getLayerControl())->getTextEditFilter();
        ASSERT_TRUE(editor && editor->textframeVisual());
        held = zbase::tv_stdptr<IKMsgHandler>(editor);
    }
    EXPECT_FALSE(editor->textframeVisual());
}

TEST_F(ShapeEditing, theLineAroundTextIsGrabbedFromBothSides)
{
    AbstractTextFrame *frame = below->makeTextFrame();
    frame->ensureTextStream()->InsertText(0, 0, u"words", 5, nullptr, 0);
    // Distances are from the left edge at 1000, with negative ones outside. With a margin of 144
    // the line can be taken 30 inside but not 60. Without a margin the words may begin at the
    // edge, so nothing inside counts, while outside stays the same.
    const struct {
        int pad;
        double x;
        bool isLine;
    } cases[] = { { 144, -60, true }, { 144, 30, true }, { 144, 60, false }, { 0, -60, true }, { 0, 30, false } };
    for (const auto &c : cases) {
        frame->SetTextBoxPad({ c.pad, c.pad, c.pad, c.pad });
        EXPECT_EQ(c.isLine, ShapeHandles(control->visualOf(below), 1, true).onTextBorder({ 1000 + c.x, 1500 })) << c.pad << ' ' << c.x;
    }
    AbstractShape *measure = add(ShapeRect, { 5000, 9000, 500, 250 });
    measure->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"2 m", 3, nullptr, 0);
    // The shape is only 250 high. At 10 above its upper edge there would be a handle on a larger
    // one, but here the place stays free for moving it.
    EXPECT_EQ(nullptr, ShapeHandles(control->visualOf(measure), 1, true).at({ 5250, 8990 })) << "room to grab it";
    // What lies on the edge is seen, and can be added.
    click(1500, 1500);
    // 40 right of the selected shape's edge and inside of the other one. The frame of the first
    // lies over this point, and Shift still adds what is seen there.
    click(4040, 2500, ShiftKey);
    EXPECT_EQ((Shapes { below, above }), selected());
}

TEST_F(ShapeEditing, clicksOnTextPutTheCaretThere)
{
    AbstractTextFrame *frame = below->makeTextFrame();
    frame->ensureTextStream()->InsertText(0, 0, u"one two three", 13, nullptr, 0);
    auto *text = control->visualOf(below)->textFrameVisual();
    // The place on the page of the caret before a character, so the clicks below do not depend on
    // the font.
    const auto at = [&](int character) {
        const QRectF caret = text->viewHit()->upToDateCache()->caret(character);
        return text->calcTransFromCurrent2View().map(text->renderMatrix().map(caret.center()));
    };
    // Start and length of the marked text. A length of 0 is a caret.
    const auto range = [&] {
        const TxBeanGCPRange r = text->getRenderTextSelection()->range();
        return QPair<int, int>(r.start, r.length);
    };
    // Inside of the rectangle but away from its words.
    click(2900, 1900);
    EXPECT_FALSE(text->isTextEditState()) << "beside them it selects the shape";
    EXPECT_EQ(Shapes { below }, selected());
    control->shapeSelection()->clearSelectionContent();
    // Nothing is selected at this point, and one click on the words still goes straight into the
    // text, with the caret at the 5 that was aimed at.
    click(at(5).x(), at(5).y());
    EXPECT_TRUE(text->isTextEditState());
    EXPECT_EQ(qMakePair(5, 0), range());
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_FALSE(text->isTextEditState());
    EXPECT_EQ(Shapes { below }, selected());

    click(at(9).x(), at(9).y());
    // A double click as the window sends it: after the first click a second press with its mark,
    // the double click itself and the release.
    press(at(9).x(), at(9).y(), SecondPress);
    pane->onMouse(MouseDoubleClick, SecondPress | LeftButton, at(9).x(), at(9).y());
    release(SecondPress);
    // The third word starts at 8 and has 5 letters.
    EXPECT_EQ(qMakePair(8, 5), range()) << "the word";

    // What carries formats along carries those of the marked words, not of the whole shape.
    auto *words = dynamic_cast<KTextStreamBase *>(frame->textstream());
    zav::KPropertyBagRef bold(getDefaultTextPropTable());
    bold.set(Chp::Bold, 1);
    words->SetTextProp({ 8, 5 }, bold.get(), TxMerge, 0, 0, nullptr);
    pane->onKeyboard(KeyDown, 'C', CtrlKey | ShiftKey);
    // Copied from the third word and put on the first, which covers 0 to 3.
    text->getRenderTextSelection()->setTextRange(0, 3);
    pane->onKeyboard(KeyDown, 'V', CtrlKey | ShiftKey);
    // One position in each word: the first got the bold format, the third had it from the start,
    // and the second must have stayed as it was.
    for (const int position : { 1, 5, 9 }) {
        zbase::tv_stdptr<KTextFontBase> font;
        ASSERT_EQ(S_OK, words->GetCurTextFont(words->LocateSpanGCP(position), font.put(), nullptr));
        EXPECT_EQ(position != 5, font->GetPropA(Chp::Bold, nullptr) != 0) << position;
    }

    // A command may select something else meanwhile.
    ASSERT_TRUE(text->isTextEditState());
    control->shapeSelection()->selectModel(above, ReplaceSelection);
    EXPECT_FALSE(text->isTextEditState());
}
