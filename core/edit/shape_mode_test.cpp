/*
 * Drives cropping, turning and point editing as a user would: clicks, drags and keys go to the
 * pane at positions in twips, menu commands go through the shape selection or the pane, and the
 * results are read back from the model and its visuals. ShapeModes joins the test framework to an
 * edited document, so a test starts with its own drawing and undo list. Most steps depend on those
 * before them, since a drag starts where the last one left the handle. Undo counts are checked
 * because a drag has to be one step and an action without effect none.
 */
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_mode.h"
#include "core/layer/command_ids.h"

#include <gtest/gtest.h>

using namespace drawing;

namespace {

struct ShapeModes : testing::Test, EditedDocument {
    ICommandHandle *shapes = getCmdShapeSelection();
    // The anchor rectangle leaves out the turn of the shape, so for a turned one it differs from
    // what is on the screen.
    QRectF place(AbstractShape *shape) { return control->visualOf(shape)->getAnchorRect(); }

    // Puts a plain blue image on a rectangle, stretched and uncropped. Its 40 by 20 pixels have
    // the proportions of the 4000 by 2000 frames used below.
    AbstractShape *addPicture(const QRectF &where)
    {
        AbstractShape *shape = add(ShapeRect, where);
        BlipAtomPtr atom;
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        document->tree->GetDrawingDataMgr(data.put());
        QImage image(40, 20, QImage::Format_RGB32);
        image.fill(Qt::blue);
        data->pictureStore()->createFromImage(BlipPng, image, atom.put());
        Fill fill(FillPicture);
        fill.setBlip(Blip(atom.get()));
        fill.setStretched(true);
        shape->setPicture(fill);
        return shape;
    }
};

// Sums the four differences, so small errors add up. A NaN from a division by zero makes the
// comparison false and fails the test as well.
bool near(const zpt::RelativeRect &a, const zpt::RelativeRect &b)
{
    return std::abs(a.left - b.left) + std::abs(a.top - b.top) + std::abs(a.right - b.right)
        + std::abs(a.bottom - b.bottom)
        < 0.01;
}

}

TEST_F(ShapeModes, croppingKeepsThePictureWhereItIs)
{
    AbstractShape *picture = addPicture({ 2000, 2000, 4000, 2000 });
    click(3000, 3000);
    run(shapes, 41121);
    EXPECT_TRUE(state(shapes, 41121, StateChecked));
    EXPECT_TRUE(control->isPicCropState());

    // The frame loses 1000 of its 4000 twips on the left, hence a source rectangle that starts at
    // 0.25.
    drag({ 2000, 3000 }, { 3000, 3000 }); // the left side
    EXPECT_EQ(QRectF(3000, 2000, 3000, 2000), place(picture));
    EXPECT_TRUE(near({ 0.25, 0, 0, 0 }, picture->picture().sourceRectangle()));
    // Moving the picture by 500 of its 4000 twips shifts 0.125 from the left cut to the right one:
    // 0.25 becomes 0.125 and 0 becomes 0.125. The frame stays.
    drag({ 4500, 3000 }, { 5000, 3000 }); // the picture below its frame
    EXPECT_EQ(QRectF(3000, 2000, 3000, 2000), place(picture));
    EXPECT_TRUE(near({ 0.125, 0, 0.125, 0 }, picture->picture().sourceRectangle()));
    EXPECT_EQ(2, document->tool->GetUndoCount());

    click(9000, 9000);
    EXPECT_FALSE(control->isPicCropState());
    click(4000, 3000);
    run(shapes, 41261);
    // The uncropped picture began 0.125 * 4000 = 500 twips left of the frame at 3000, so the reset
    // frame starts at 2500 and has its full width again.
    EXPECT_EQ(QRectF(2500, 2000, 4000, 2000), place(picture));
    EXPECT_TRUE(near({}, picture->picture().sourceRectangle()));
}

TEST_F(ShapeModes, whatIsCutOffIsDark)
{
    AbstractShape *picture = addPicture({ 2000, 2000, 4000, 2000 });
    Fill fill = picture->picture();
    // A quarter is cut at the top and a quarter left empty at the bottom. The picture keeps its
    // height of 2000 but spans 1500 to 3500, while the frame spans 2000 to 4000.
    fill.setSourceRectangle({ 1e-6, 0.25, 0, -0.25 }); // pushed up, its sides nearly on those of the frame
    fill.mutableBlip().mutableEffects().replaceFirst(new GrayscaleEffect);
    picture->setPicture(fill);
    zpt::ImagePainter painter(960, 720);
    painter.setupPageCoordinate();
    const auto mode = createCropMode(control, picture);
    // The mode is made without the control's command here, so begin has to read the crop from the
    // shape before anything is drawn.
    mode->begin();
    mode->draw(&painter);
    // A pixel is 15 twips. The point at y 2750 lies inside the frame, the one at 1750 in the part
    // cut off above it.
    const auto at = [image = painter.image()](int x, int y) { return QColor(image.pixel(x / 15, y / 15)); };
    const QColor seen = at(4000, 2750);
    EXPECT_EQ(seen.red(), seen.blue()) << "in the colours that people gave it";
    EXPECT_NEAR(seen.blue() / 2, at(4000, 1750).blue(), 1);
}

TEST_F(ShapeModes, undoGoesBackWithinTheWork)
{
    AbstractShape *picture = addPicture({ 2000, 2000, 4000, 2000 });
    AbstractShape *other = add(ShapeRect, { 8000, 2000, 1000, 1000 });
    click(3000, 3000);
    run(shapes, 41121);
    drag({ 2000, 3000 }, { 3000, 3000 });
    const std::unique_ptr<IMVCSelectionData> before { control->shapeSelection()->createSeletionDataCopy() };
    document->tool->Undo(0, 1);
    before->restoreSelection(control->shapeSelection()->getSelectionId()); // as windows do
    // The mode waits on a timer before it takes another selection as final. Handling events lets
    // that timer fire, which shows that selecting the same shape again kept the mode alive.
    QCoreApplication::processEvents();
    EXPECT_TRUE(control->isPicCropState());
    EXPECT_EQ(QRectF(2000, 2000, 4000, 2000), place(picture));
    // After the undo the mode must start from the uncropped picture: 500 of 4000 twips give 0.125.
    // Leftovers of the undone crop would show here.
    drag({ 2000, 3000 }, { 2500, 3000 });
    EXPECT_TRUE(near({ 0.125, 0, 0, 0 }, picture->picture().sourceRectangle())) << "not squashed";

    control->shapeSelection()->selectModel(other, ReplaceSelection);
    QCoreApplication::processEvents();
    EXPECT_FALSE(control->isPicCropState());
}

TEST_F(ShapeModes, aRatioLeavesTheMiddleOfThePicture)
{
    AbstractShape *picture = addPicture({ 2000, 2000, 4000, 2000 });
    click(3000, 3000);
    EXPECT_EQ(S_OK, run(shapes, CmdPictureScaleCrop, 1609));
    // The argument holds width times 100 plus height: 1609 is 16 to 9. The height of 2000 stays
    // and the width becomes about 3556.
    EXPECT_NEAR(2000 * 16 / 9.0, place(picture).width(), 1);
    EXPECT_EQ(S_OK, run(shapes, CmdPictureScaleCrop, 101));
    // The square is cut around the centre at 4000, so 1000 of the original 4000 twips go on both
    // sides.
    EXPECT_EQ(QRectF(3000, 2000, 2000, 2000), place(picture));
    EXPECT_TRUE(near({ 0.25, 0, 0.25, 0 }, picture->picture().sourceRectangle()));
    EXPECT_EQ(S_FALSE, run(shapes, CmdPictureScaleCrop, 101)) << "it has that ratio already";
    EXPECT_EQ(2, document->tool->GetUndoCount());
}

TEST_F(ShapeModes, aRatioIsThatOfWhatIsSeen)
{
    AbstractShape *scan = addPicture({ 2000, 2000, 2000, 3000 });
    scan->setRotation(Angle::fromDegree(-90));
    click(3000, 3500);
    // A frame of 2000 by 3000 turned by a quarter is seen as 3000 by 2000, which is 3 to 2
    // already.
    EXPECT_EQ(S_FALSE, run(shapes, CmdPictureScaleCrop, 302)) << "it lies on its side";
    EXPECT_EQ(S_OK, run(shapes, CmdPictureScaleCrop, 203));
    // The seen height is the frame's own width of 2000, so the seen width, its own height, becomes
    // 2000 * 2 / 3, about 1333.
    EXPECT_NEAR(2000 * 2 / 3.0, place(scan).height(), 1);
}

// From files, or pressed flat by hand.
TEST_F(ShapeModes, nothingIsCutFromAPictureWithoutAnArea)
{
    // No width, no height, and neither. The handle is the middle of the side that can still be
    // found, or the single point left.
    const struct { QSizeF size; QPointF handle; } cases[] = { { { 0, 2000 }, { 2000, 3000 } }, { { 4000, 0 }, { 4000, 2000 } }, { { 0, 0 }, { 2000, 2000 } } };
    for (const auto &c : cases) {
        AbstractShape *picture = addPicture({ { 2000, 2000 }, c.size });
        for (const ZAV_ShiftState keys : { 0, int(ShiftKey) }) {
            control->shapeSelection()->selectModel(picture, ReplaceSelection);
            run(shapes, 41121);
            drag(c.handle, c.handle + QPointF(1000, 1000), keys);
            run(shapes, CmdPictureScaleCrop, 101);
            EXPECT_TRUE(near({}, picture->picture().sourceRectangle()));
            EXPECT_EQ(QRectF({ 2000, 2000 }, c.size), place(picture));
        }
        picture->getParent()->removeChild(picture);
    }
}

TEST_F(ShapeModes, everyCornerTurnsAShape)
{
    AbstractShape *shape = add(ShapeRect, { 2000, 2000, 2000, 2000 });
    click(3000, 3000);
    EXPECT_FALSE(state(shapes, CmdExitRotate, StateEnabled));
    run(shapes, CmdFreeRotate);
    EXPECT_TRUE(state(shapes, CmdFreeRotate, StateChecked));
    // Around the centre at 3000, 3000 the way from the top left corner to the top right one is a
    // quarter turn clockwise.
    drag({ 2000, 2000 }, { 4000, 2000 });
    EXPECT_NEAR(90, shape->rotation().degree(), 0.1);
    drag({ 2000, 4000 }, { 2000, 2000 });
    EXPECT_NEAR(180, shape->rotation().degree(), 0.1) << "the corners are where they are seen";
    EXPECT_EQ(2, document->tool->GetUndoCount());
    run(shapes, CmdExitRotate);
    EXPECT_FALSE(state(shapes, CmdFreeRotate, StateChecked));
}

TEST_F(ShapeModes, aTurnedPictureIsCroppedAlongItsOwnSides)
{
    AbstractShape *picture = addPicture({ 2000, 2000, 4000, 2000 });
    picture->setRotation(Angle::fromDegree(90));
    click(4000, 3000);
    run(shapes, 41121);
    // Its left side is on top now.
    drag({ 4000, 1000 }, { 4000, 2000 });
    EXPECT_TRUE(near({ 0.25, 0, 0, 0 }, picture->picture().sourceRectangle()));
    // Seen, the picture spanned 3000 to 5000 across and 1000 to 5000 down. Only the top may move,
    // although the frame turns about its centre and that centre shifts with the crop.
    const QRectF seen = this->seen(picture);
    EXPECT_NEAR(2000, seen.top(), 1);
    EXPECT_NEAR(5000, seen.bottom(), 1);
    EXPECT_NEAR(3000, seen.left(), 1);
}

TEST_F(ShapeModes, pointsMoveComeAndGo)
{
    AbstractShape *shape = add(ShapeRect, { 2000, 2000, 2000, 2000 });
    click(3000, 3000);
    run(shapes, 41021);
    ASSERT_EQ(ShapeModeKind::Points, control->shapeMode());
    const auto points = [&] {
        return control->visualOf(shape)->geometry2D().calcVertexInfo({ 1e6, 1e6 }).value(0).points.size();
    };
    // The box follows the outline: with the corner at 1000, 1500 and the far one still at 4000,
    // 4000 it is 3000 by 2500.
    drag({ 2000, 2000 }, { 1000, 1500 }); // a corner
    EXPECT_EQ(QRectF(1000, 1500, 3000, 2500), place(shape));
    const int before = points();
    // Pulling at the middle of a line makes a new point there, so the count rises by one. A click
    // with Ctrl takes it away again.
    drag({ 4000, 3000 }, { 5000, 3000 }); // the middle of a side
    EXPECT_EQ(QRectF(1000, 1500, 4000, 2500), place(shape));
    EXPECT_EQ(before + 1, points());
    click(5000, 3000, CtrlKey);
    EXPECT_EQ(before, points());
    EXPECT_EQ(QRectF(1000, 1500, 3000, 2500), place(shape));
    drag({ 4000, 3000 }, { 5000, 3000 });
    for (int i = 0; i < 2; ++i) {
        // The second one means nothing, above all not the shape.
        pane->onKeyboard(KeyDown, KeyDelete, 0);
        EXPECT_EQ(before, points());
    }
    // Two drags, the click with Ctrl, the third drag and the first Delete. The second Delete adds
    // no step.
    EXPECT_EQ(5, document->tool->GetUndoCount());

    pane->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_EQ(ShapeModeKind::None, control->shapeMode());
    EXPECT_EQ(QList<AbstractShape *> { shape }, selected());
    document->tool->Undo(0, 5);
    EXPECT_EQ(QRectF(2000, 2000, 2000, 2000), place(shape));
}

TEST_F(ShapeModes, theShapeMayGoWhileItIsWorkedOn)
{
    AbstractShape *shape = add(ShapeRect, { 2000, 2000, 2000, 2000 });
    click(3000, 3000);
    run(shapes, 41021);
    run(shapes, 41231);
    EXPECT_EQ(ShapeModeKind::None, control->shapeMode());
    EXPECT_FALSE(shape->getParent());
    // The click lands where the removed shape was and must not reach it through a mode left
    // behind.
    click(3000, 3000);
}

TEST_F(ShapeModes, menusChangePointsAndLines)
{
    // The values count on from CmdOpenPath, so their order has to match the menu commands of
    // ShapeMode.
    enum : ULONG { Edit = CmdEditPoints, OpenPath = CmdOpenPath, ClosePath, AddPoint, DeleteSegment, SegmentType, Exit, DeletePoint, PointType };
    AbstractShape *shape = add(ShapeRect, { 2000, 2000, 4000, 2000 });
    click(3000, 3000);
    run(shapes, Edit);
    const auto lines = [&] {
        const auto paths = control->visualOf(shape)->geometry2D().paths(QSizeF(4000, 2000) * EmuPerTwip, {}, 1 / EmuPerTwip);
        QPair<int, int> count; // straight, curved
        // The closing side counts as a line, so a rectangle has four. A curve counts once, because
        // its two further elements are of another type.
        for (int i = 0; i < paths.first().path.elementCount(); ++i) {
            count.first += paths.first().path.elementAt(i).isLineTo();
            count.second += paths.first().path.elementAt(i).isCurveTo();
        }
        return count;
    };
    // The right press settles which point or line is meant; the command that follows acts on it.
    const auto choose = [&](double x, double y, ULONG command) {
        pane->onMouse(MouseRightPress, RightButton, x, y);
        pane->onMouse(MouseRightRelease, 0, x, y);
        pane->exec(nullptr, command, 0, nullptr);
        return lines();
    };
    EXPECT_EQ(qMakePair(4, 0), lines());
    EXPECT_EQ(qMakePair(5, 0), choose(4000, 2000, AddPoint));
    EXPECT_EQ(qMakePair(4, 0), choose(4000, 2000, DeletePoint));
    // A smooth corner bends both lines that meet there: two of four stay straight. The undo
    // afterwards gives the next command the plain rectangle again.
    EXPECT_EQ(qMakePair(2, 2), choose(6000, 2000, PointType));
    document->tool->Undo(0, 1);
    EXPECT_EQ(qMakePair(3, 1), choose(6000, 3000, SegmentType));
    document->tool->Undo(0, 1);
    EXPECT_EQ(qMakePair(3, 0), choose(6000, 3000, DeleteSegment)) << "it opens there";
    EXPECT_EQ(qMakePair(4, 0), choose(6000, 2000, ClosePath));
    EXPECT_EQ(qMakePair(4, 0), choose(6000, 2000, ClosePath)) << "it is closed";
    choose(6000, 2000, OpenPath);
    EXPECT_FALSE(control->visualOf(shape)->geometry2D().calcVertexInfo({ 4000, 2000 })[0].types.last() & VertexInfo::Closed);
    pane->exec(nullptr, Exit, 0, nullptr);
    EXPECT_FALSE(state(shapes, Edit, StateChecked));
}
