/*
 * Runs the shape commands by number on a small document of three shapes and checks what becomes of
 * it. A test selects shapes, runs a command through the handler, then reads the outcome back from
 * the selection, the shapes' places in the pane, the model or the undo history. The document, pane
 * and selection are shared within one test, so its steps build on each other and their order
 * matters. Places are in twips, while offsets written to the model are in EMU.
 */
#include "core/edit/shape_commands.h"

#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/ink.h"
#include "core/drawing/connector.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape_range.h"
#include "core/edit/pane_for_tests.h"
#include "core/layer/command_ids.h"

#include <QImage>
#include <QSet>
#include <QTemporaryDir>

#include <cmath>

#include <gtest/gtest.h>

using namespace drawing;

namespace {

// The three shapes differ in top, width and height and don't overlap, so that aligning, resizing
// and merging each leave a visible difference. Their tops lie at 1000, 2000 and 3000, their widths
// are 2000, 1000 and 1000. Tests rely on these numbers.
struct ShapeCommands : testing::Test, EditedDocument {
    AbstractShape *a = add(ShapeRect, { 1000, 1000, 2000, 1000 });
    AbstractShape *b = add(ShapeEllipse, { 4000, 2000, 1000, 1000 });
    AbstractShape *c = add(ShapeRect, { 8000, 3000, 1000, 3000 });
    ICommandHandle *shapes = getCmdShapeSelection();

    // Replaces the selection. Shapes are added in the order of the list, which counts for commands
    // that take the first or last selected as their model. An empty list leaves nothing selected.
    void select(const QList<AbstractShape *> &chosen)
    {
        control->shapeSelection()->clearSelection();
        for (AbstractShape *shape : chosen)
            control->shapeSelection()->selectModel(shape, AddToSelection);
    }
    QRectF place(AbstractShape *shape) { return control->visualOf(shape)->getAnchorRect(); }
};

}

TEST_F(ShapeCommands, areUsableWhereTheyMakeSense)
{
    AbstractShape *line = add(ShapeStraightConnector1, { 1000, 8000, 1000, 1000 });
    line->setConnector(true);
    AbstractShape *ink = add(ShapeRect, { 1000, 8000, 1000, 1000 });
    ink->mutableInk().setTraces({ { { { 0, 0 } }, { { 1000, 1000 } } } }, { 1000, 1000 });
    const struct {
        ULONG id;
        // One character for each entry of the selections below, in the same order: x where the
        // command is enabled. So "---x-" for distributing means that it takes three shapes, as two
        // have no gap to compare with another.
        const char *usable; ///< with nothing, one, two or three shapes, and a connector
    } cases[] = {
        { 41000, "--xx-" }, // group
        { 41001, "-----" }, // ungroup
        { 41002, "-xxxx" }, // to front
        { 41013, "-xxxx" }, // align
        { 41014, "---x-" }, // distribute
        { 41012, "--xx-" }, // equal size
        { 41101, "-x---" }, // edit text
        { 41147, "-xxx-" }, // change shape
        { 41071, "----x" }, // kind of connector
        { 41123, "-----" }, // reset picture
        { 41231, "-xxxx" }, // delete
        { 41256, "--xx-" }, // unite
        { 41199, "-----" }, // nobody knows it
    };
    const QList<AbstractShape *> selections[] = { {}, { a }, { a, b }, { a, b, c }, { line } };
    for (const auto &test : cases) {
        QByteArray usable;
        for (const auto &selection : selections) {
            select(selection);
            usable += state(shapes, test.id, StateEnabled) ? 'x' : '-';
        }
        EXPECT_STREQ(test.usable, usable.constData()) << test.id;
    }
    select({ a });
    // The ink is a ShapeRect just like the shape selected before it, for which the table expects
    // text editing to be enabled. Only its traces make the difference.
    select({ ink });
    EXPECT_FALSE(state(shapes, 41101, StateEnabled)) << "files have no place for text in ink";
    select({ a });
    // The shape stays selected, but without this layer the pane doesn't edit shapes. The command
    // must then be disabled and also answer NotHandled, which leaves it to the next handler.
    control->getUilControl()->SetSelectionUil(nullptr);
    EXPECT_FALSE(state(shapes, CmdNudgeDown, StateEnabled)) << "only text is edited in the pane";
    EXPECT_EQ(NotHandled, run(shapes, CmdNudgeDown));
}

TEST_F(ShapeCommands, alignToTheSelectionOrThePage)
{
    select({ a, b, c });
    // The topmost of the three decides: the first shape's top is 1000, so the others move up from
    // 2000 and 3000.
    run(shapes, 41013, AlignTops);
    EXPECT_EQ(1000, place(b).top());
    EXPECT_EQ(1000, place(c).top());
    // The command is a switch: this run turns it on, and the second one below turns it off again,
    // so that the single shape at the end is aligned to the page without its help. The page is
    // 14400 twips wide, hence the right edge expected.
    run(getCmdRelativeToPage(), 41106);
    EXPECT_TRUE(state(getCmdRelativeToPage(), 41106, StateChecked));
    run(shapes, 41013, AlignRights);
    EXPECT_EQ(14400, place(a).right());
    run(getCmdRelativeToPage(), 41106);
    select({ b });
    run(shapes, 41013, AlignLefts);
    EXPECT_EQ(0, place(b).left()) << "a single shape has only the page";
}

TEST_F(ShapeCommands, sizesComeFromFieldsAndFromTheLastSelected)
{
    select({ a });
    EXPECT_EQ(2000, state(shapes, 41227, StateValue));
    a->setLock(LockAspect, true);
    // With the aspect locked the height follows: 1000 * 3000 / 2000 = 1500.
    run(shapes, 41227, 3000);
    EXPECT_EQ(QSizeF(3000, 1500), place(a).size());
    AbstractShape *line = add(ShapeStraightConnector1, { 1000, 8000, 100, 2000 });
    line->setLock(LockAspect, true);
    select({ line });
    // A width of zero is valid for a line. Scaling the height in proportion would shrink it to
    // nothing too, so the length of 2000 has to stay despite the lock.
    run(shapes, 41227, 0);
    EXPECT_EQ(QSizeF(0, 2000), place(line).size()) << "upright";
    select({ a, c });
    EXPECT_EQ(MixedValue, state(shapes, 41227, StateValue));
    // Before this the widths are 3000 and 1000, which is why the field shows no single value. The
    // last selected shape gives the size.
    run(shapes, 41012);
    EXPECT_EQ(place(c).size(), place(a).size());
    line->setConnector(true);
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, 3, c, 1));
    select({ a, c, line });
    EXPECT_EQ(qRound(place(a).width()), state(shapes, 41227, StateValue)) << "the arrow between them has none of its own";
}

TEST_F(ShapeCommands, groupingAndDeletingLeaveNoEmptyGroups)
{
    select({ a, b });
    run(shapes, 41000);
    ASSERT_EQ(1, selected().size());
    ASSERT_TRUE(selected().first()->isGroupShape());
    // The group counts as one child beside the third shape. Its members can still be selected and
    // deleted one by one, and the group goes with the last of them.
    EXPECT_EQ(2, document->tree->childCount());
    select({ a });
    run(shapes, 41231);
    select({ b });
    run(shapes, 41231);
    EXPECT_EQ(1, document->tree->childCount());
    // Two deletions and the grouping are three undo steps, after which the three shapes are back
    // at the top level.
    for (int i = 0; i < 3; ++i)
        document->tool->Undo(0, 1);
    EXPECT_EQ(3, document->tree->childCount());
}

TEST_F(ShapeCommands, nothingStaysPaintedWhereShapesWere)
{
    // Brings the visuals up to date and takes the region that is pending, so that the next one
    // asked for tells only of later changes.
    const auto showAll = [&] {
        for (AbstractShape *shape : { a, b, c })
            control->visualOf(shape)->getDirtyRect(RedrawGeometry);
        place(a);
        control->getVisual()->calcDirtyRegion();
    };
    showAll();
    {
        TestStep step(*document);
        a->setOffset(a->offset() + QPointF(0, 5000 * EmuPerTwip));
        a->notifyModelChanged(ChangeHint::Anchor);
    }
    // The shape now lies 5000 twips lower, but its former place has to be painted over as well.
    EXPECT_TRUE(control->getVisual()->calcDirtyRegion().contains(QRectF(1000, 1000, 2000, 1000)));
    select({ b, c });
    run(shapes, 41000);
    showAll();
    select({ b });
    // Deleting from inside a group must report the place just as for a shape of its own.
    run(shapes, 41231);
    EXPECT_TRUE(control->getVisual()->calcDirtyRegion().contains(QRectF(4000, 2000, 1000, 1000)));
}

TEST_F(ShapeCommands, noHandlesStayPaintedWhereMirroredShapesHadThem)
{
    AbstractShape *line = add(ShapeLine, { 1000, 6000, 2000, 1000 });
    a->setRotation(45);
    b->setRotation(45);
    for (AbstractShape *shape : { a, b, line }) {
        select({ shape });
        control->getVisual()->calcDirtyRegion();
        const ShapeVisual *visual = control->visualOf(shape);
        // Measured before the flip, since afterwards the visual would give the new place of the
        // handles.
        const QRectF handles = ShapeHandles(visual, 1, true).bounds();
        run(shapes, CmdFlipHorizontal);
        EXPECT_TRUE(control->getVisual()->calcDirtyRegion().contains(handles)) << shape->geometryType();
    }
}

TEST_F(ShapeCommands, mergedShapesCoverWhatTheyShould)
{
    AbstractShape *left = add(ShapeRect, { 0, 0, 3000, 1000 }), *right = add(ShapeRect, { 2000, 0, 3000, 1000 });
    // The bars share the stretch from 2000 to 3000. Boxes are compared in the order of the
    // selection, so the pieces must come out from left to right. The last case leaves one shape as
    // wide as both, and its box alone can't tell it from the first case.
    const struct {
        ULONG id;
        QList<QRectF> boxes;
    } cases[] = {
        { 41256, { { 0, 0, 5000, 1000 } } },
        { 41257, { { 2000, 0, 1000, 1000 } } },
        { 41258, { { 0, 0, 2000, 1000 } } },
        { 41259, { { 0, 0, 2000, 1000 }, { 2000, 0, 1000, 1000 }, { 3000, 0, 2000, 1000 } } },
        { 41260, { { 0, 0, 5000, 1000 } } },
    };
    for (const auto &test : cases) {
        select({ left, right });
        EXPECT_EQ(S_OK, run(shapes, test.id));
        QList<QRectF> boxes;
        for (AbstractShape *shape : selected())
            boxes.append(place(shape));
        EXPECT_EQ(test.boxes, boxes) << test.id;
        // Each merge is one undo step. Taking it back restores both bars for the next case.
        document->tool->Undo(0, 1);
    }
    // Two bars that cross have four arms and a middle. The first one turns, and so do the pieces.
    AbstractShape *across = add(ShapeRect, { 1000, 5000, 3000, 1000 }), *down = add(ShapeRect, { 2000, 4000, 1000, 3000 });
    // Half a turn leaves the bar where it was but reverses its own axes. Pieces placed without
    // regard to that would swap sides, and the first would land at 3000 instead of 1000.
    across->setRotation(180);
    select({ across, down });
    run(shapes, 41259);
    EXPECT_EQ(5, selected().size());
    EXPECT_EQ(across, selected().first());
    EXPECT_EQ(QRect(1000, 5000, 1000, 1000), place(across).toRect());
    document->tool->Undo(0, 1);
    select({ a, c });
    run(shapes, 41257);
    // Seven shapes were there, the fixture's three and the four bars. The two merged ones are
    // gone, which leaves five.
    EXPECT_EQ(5, document->tree->childCount()) << "nothing in common, nothing left";
}

TEST_F(ShapeCommands, mergedCurvesStayCurves)
{
    AbstractShape *round = add(ShapeEllipse, { 0, 0, 3000, 3000 });
    select({ round, add(ShapeEllipse, { 1500, 0, 3000, 3000 }) });
    run(shapes, 41256);
    const QPainterPath path = control->visualOf(round)->geometry2D().paths({ 4500 * EmuPerTwip, 3000 * EmuPerTwip }, {}, 1 / EmuPerTwip).first().path;
    // A full ellipse of four cubics takes 1 + 4 * 3 = 13 path elements, so two outlines joined
    // stay below 30. Curves broken into short straight lines would need far more.
    EXPECT_LT(path.elementCount(), 30);
    // The circles have a radius of 1500 and centers at 1500 and 3000, so they cross at 2250, 750
    // from either center. There the outline dips by 1500 - 1299 = 201 twips, and the points tested
    // lie 10 twips to each side of it.
    const double depth = 1500 - std::sqrt(1500 * 1500 - 750 * 750);
    EXPECT_TRUE(path.contains(QPointF(2250, depth + 10)));
    EXPECT_FALSE(path.contains(QPointF(2250, depth - 10)));
    EXPECT_NEAR(path.boundingRect().height(), 3000, 2);
}

TEST_F(ShapeCommands, picturesGetLighterAndLoseTheirColors)
{
    constexpr ULONG Colors = CmdPictureColor, MoreContrast = CmdPictureMoreContrast, MoreBrightness = CmdPictureMoreBrightness;
    select({ a });
    EXPECT_EQ(NotHandled, run(shapes, MoreBrightness)) << "no picture";
    a->setPicture(Fill(FillPicture));
    // More steps than the range has room for: brightness must stop at 1.
    for (int i = 0; i < 12; ++i)
        run(shapes, MoreBrightness);
    run(shapes, MoreContrast);
    const LuminanceEffect light = lightOf(a->picture().blip().effects());
    EXPECT_DOUBLE_EQ(1, light.brightness);
    EXPECT_DOUBLE_EQ(0.1, light.contrast);
    // Each mode has to replace the one before, and the last shows that the picture can return to
    // its own colors.
    for (const PictureColors colors : { PictureColors::Watermark, PictureColors::Grayscale, PictureColors::Automatic }) {
        EXPECT_EQ(S_OK, run(shapes, Colors, int(colors)));
        EXPECT_EQ(colors, pictureColors(a->picture().blip().effects()));
    }
    EXPECT_EQ(E_INVALIDARG, run(shapes, Colors, 9));
}

TEST_F(ShapeCommands, thePainterGivesItsLookOnceOrUntilCancelled)
{
    a->setFill(Fill(Color::fromRgb(0x00FF00)));
    Outline arrow;
    arrow.setTailEnd(EndTriangle);
    b->setOutline(arrow);
    select({ a });
    run(shapes, 42028);
    // The middle of the second shape. This click uses the painter up, so the next one, inside the
    // third shape, must change nothing.
    click(4500, 2500);
    EXPECT_EQ(a->fill(), b->fill());
    EXPECT_EQ(EndTriangle, b->outlineProp().tailEndType()) << "a box has none to give";
    click(8500, 4000);
    EXPECT_NE(a->fill(), c->fill());
    // Selected anew because the painter takes its look from the selection, which the clicks may
    // have changed.
    select({ a });
    run(shapes, 42028, NoValue, ExecuteUntilCancelled);
    click(8500, 4000);
    EXPECT_EQ(a->fill(), c->fill());
    EXPECT_TRUE(state(shapes, 42028, StateChecked));
    pane->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_FALSE(state(shapes, 42028, StateChecked));
}

TEST_F(ShapeCommands, picturesKeepTheirSizeAndFitThePage)
{
    QTemporaryDir folder;
    const QString small = folder.filePath("small.png"), large = folder.filePath("large.png"),
                  broken = folder.filePath("broken.png");
    QImage image(96, 48, QImage::Format_RGB32);
    image.fill(Qt::red);
    // 3780 dots per meter are about 96 per inch, so 96 pixels make one inch or 1440 twips. The
    // large picture would be 50 inches wide at that resolution and is held to the page's 14400.
    image.setDotsPerMeterX(3780);
    image.setDotsPerMeterY(3780);
    ASSERT_TRUE(image.save(small) && image.scaled(4800, 2400).save(large));
    // Opening creates an empty file, which holds no picture. It must be passed over without
    // failing the other two.
    QFile(broken).open(QIODevice::WriteOnly);

    struct Files : zbase::KFakeUnknown<IDataPump> {
        QString names;
        HRESULT GetData(const WCHAR *, VARIANT *value) override
        {
            value->vt = VT_BSTR;
            value->bstrVal = bstrFrom(names);
            return S_OK;
        }
    } files;
    files.names = small + ';' + broken + ';' + large;
    zbase::tv_stdptr<IKShapeRange> made;
    EXPECT_EQ(S_OK, _DgCmdInsertPicture(&files, pane, made.put()));
    LONG count = 0;
    made->GetShapeCount(&count);
    ASSERT_EQ(2, count);
    EXPECT_EQ(selected().size(), 2);
    EXPECT_NEAR(1440, place(selected()[0]).width(), 1);
    EXPECT_NEAR(14400, place(selected()[1]).width(), 1);
    EXPECT_TRUE(selected()[0]->isPicture());
    // Kept now, as the next selection drops it.
    AbstractShape *huge = selected()[1];

    select({ selected()[0] });
    run(shapes, 41227, 5000);
    EXPECT_NEAR(2500, place(selected()[0]).height(), 1) << "pictures keep their proportions";
    // Returns the picture to its natural size. For the large one that is again the size limited to
    // the page, not the 72000 twips of its pixels.
    run(shapes, 41232);
    EXPECT_NEAR(1440, place(selected()[0]).width(), 1);
    select({ huge });
    run(shapes, 41227, 5000);
    run(shapes, 41232);
    EXPECT_NEAR(14400, place(huge).width(), 1) << "as it came";

    constexpr int Many = 60;
    files.names = QStringList(QVector<QString>(Many, small).toList()).join(';');
    EXPECT_EQ(S_OK, _DgCmdInsertPicture(&files, pane, made.put()));
    ASSERT_EQ(Many, selected().size());
    // A set drops duplicates, so two pictures with the same corner would make it smaller than the
    // number inserted. The box below is the page of 14400 by 10800 with one twip to spare on each
    // side for rounding.
    QSet<QString> corners;
    for (AbstractShape *shape : selected()) {
        const QRectF at = place(shape);
        corners.insert(QStringLiteral("%1 %2").arg(at.x()).arg(at.y()));
        EXPECT_TRUE(QRectF(-1, -1, 14402, 10802).contains(at)) << at.x() << " " << at.y();
    }
    EXPECT_EQ(Many, corners.size()) << "none hides another";
}
