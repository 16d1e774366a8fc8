/*
 * Builds a document with one open pane and checks how its visuals paint, answer hits and report
 * what must be repainted. The tests add boxes to the slide, drive the visual of the slide or the
 * pane, and then look at pixels, paint counters, hits or dirty regions. Boxes are given in twips
 * and pixels belong to an image of 960 by 720, where one pixel is 15 twips: 1440 twips are 96
 * pixels. Dirty regions are used up by reading them, so the order of calls matters there.
 */
#include "core/layer/paint_turn.h"
#include "core/layer/scene_for_tests.h"

#include <gtest/gtest.h>

using namespace scene;

namespace {

const QRgb red = 0xFFFF0000, blue = 0xFF0000FF, green = 0xFF00FF00;

struct Fixture : testing::Test {
    Document<> *document = new Document<>;
    const int window = document->allotSelDescriptor();
    RootControl *pane = document->openPane(window);
    AbstractVisual *slide = document->slide->getVisual(pane->getContext());

    ~Fixture() override { document->decRef(); }

    BoxVisual *visualOf(Box *box) { return static_cast<BoxVisual *>(box->getVisual(pane->getContext())); }
    // Starts from an empty image on each call. A null clip leaves the painter unclipped.
    QImage paintSlide(const QRectF &clip = {})
    {
        zpt::ImagePainter painter(960, 720);
        painter.setupPageCoordinate();
        if (!clip.isNull())
            painter.setClipRect(clip);
        slide->paint(&painter, KDrawingEnvParam());
        return painter.image();
    }
};

}

using VisualTree = Fixture;

TEST_F(VisualTree, paintsEveryChildAtItsPlace)
{
    document->add({ 0, 0, 1440, 1440 }, Qt::red);
    document->add({ 2880, 0, 1440, 1440 }, Qt::green);
    document->add({ 720, 0, 1440, 1440 }, Qt::blue); // covers half of the first
    // In pixels the boxes span 0 to 96, 192 to 288 and 48 to 144. Column 60 lies in the first and
    // the third, and the one added later wins; column 170 lies in none and stays transparent.
    const QImage image = paintSlide();
    EXPECT_EQ(red, image.pixel(10, 50));
    EXPECT_EQ(blue, image.pixel(60, 50));
    EXPECT_EQ(green, image.pixel(200, 50));
    EXPECT_EQ(0u, image.pixel(170, 50));
}

TEST_F(VisualTree, aSlideFillsThePlaceItGets)
{
    document->add({ 7200, 5400, 7200, 5400 }, Qt::red);
    slide->setGeometry({ 1440, 0, 1440, 1080 }); // a thumbnail beside the edge
    // The slide shrinks to a tenth, so the box begins 720 twips, or 48 pixels, after the slide's
    // edge at 96. The slide ends after 96 columns and 72 rows.
    const QImage image = paintSlide();
    EXPECT_EQ(0u, image.pixel(96 + 47, 60));
    EXPECT_EQ(red, image.pixel(96 + 49, 60));
    EXPECT_EQ(red, image.pixel(96 + 95, 71));
    EXPECT_EQ(0u, image.pixel(96 + 97, 60));
}

TEST_F(VisualTree, paintsOnlyWhatMeetsTheArea)
{
    BoxVisual *near = visualOf(document->add({ 0, 0, 100, 100 }, Qt::red));
    BoxVisual *far = visualOf(document->add({ 5000, 5000, 100, 100 }, Qt::red));
    paintSlide(QRectF(0, 0, 1000, 1000));
    EXPECT_EQ(1, near->paints);
    EXPECT_EQ(0, far->paints);
}

TEST_F(VisualTree, aLongPageIsPaintedInTurns)
{
    for (int i = 0; i < 5; ++i)
        document->add({ 700. * i, 300. * i, 1440, 1440 }, i % 2 ? Qt::red : Qt::green);
    const QImage whole = paintSlide();
    zpt::ImagePainter painter(960, 720);
    painter.setupPageCoordinate();
    PaintTurn turn(0); // long enough for one visual
    int turns = 0;
    do {
        EXPECT_EQ(!turns, turn.isFirst());
        // The painter is the same in all turns, since each adds to what the earlier ones left.
        turn.run([&] { slide->paint(&painter, KDrawingEnvParam()); });
    } while (++turns < 100 && !turn.isFinished());
    EXPECT_GE(turns, 5);
    EXPECT_LT(turns, 100);
    EXPECT_EQ(whole, painter.image());
    // One paint comes from the whole picture and one from the turns; a third would mean that a
    // later turn repeated a finished box.
    for (AbstractModel *box : document->slide->children())
        EXPECT_EQ(2, visualOf(static_cast<Box *>(box))->paints);
}

TEST_F(VisualTree, whatAPageHasNoTimeForShowsAsFrames)
{
    BoxVisual *box = visualOf(document->add({ 1440, 1440, 1440, 1440 }, Qt::red));
    const auto painted = [&](double seconds) {
        zpt::ImagePainter painter(960, 720);
        painter.setupPageCoordinate();
        PaintTurn turn(PaintTurn::Endless, seconds);
        turn.run([&] { slide->paint(&painter, KDrawingEnvParam()); });
        EXPECT_TRUE(turn.isFinished());
        return painter.image();
    };
    const QImage late = painted(0);
    EXPECT_EQ(0, box->paints);
    EXPECT_EQ(0, qAlpha(late.pixel(144, 144)));
    EXPECT_NE(0, qAlpha(late.pixel(96, 144))) << "at its left edge";
    EXPECT_EQ(paintSlide(), painted(PaintTurn::TimeForPage));
}

TEST_F(VisualTree, theUpperOfTurnedShapesIsHit)
{
    Box *below = document->add({ 1000, 1000, 2000, 2000 }, Qt::red);
    // Turned, the bar follows the diagonal from upper left to lower right. (2600, 1400) is about
    // 849 from its middle line, far more than its half width of 100, so the box below is hit.
    Box *above = document->add({ 1000, 1900, 2000, 200 }, Qt::blue, 45); // a bar across the middle
    const struct {
        double x, y;
        void *hit;
    } cases[] = {
        { 2000, 2000, above },
        { 1400, 1400, above },
        { 2600, 2600, above },
        { 2600, 1400, below },
        { 2900, 2000, below },
        { 500, 500, nullptr },
    };
    for (const auto &c : cases) {
        const ZavHitTest hit = pane->getVisual()->hitTest(c.x, c.y);
        EXPECT_EQ(c.hit, hit.object) << c.x << ' ' << c.y;
        // The control is expected even where no box is hit, as at (500, 500).
        EXPECT_EQ(document->slide->getLayerControl(pane->getContext()), hit.control);
    }
}

TEST_F(VisualTree, aMovedShapeRepaintsItsOldAndNewPlace)
{
    Box *box = document->add({ 1000, 1000, 500, 500 }, Qt::red);
    document->add({ 9000, 9000, 500, 500 }, Qt::red);
    paintSlide();
    // Takes away the marks left from building the page, so that only the moves below count.
    pane->getVisual()->calcDirtyRegion();
    const int collections = pane->viewport.collections;

    box->moveTo({ 2000, 1000, 500, 500 });
    box->moveTo({ 3000, 1000, 500, 500 }); // the second place was never shown
    EXPECT_EQ(collections + 1, pane->viewport.collections);
    // From the old left edge at 1000 to the new right edge at 3500. Reading it clears the marks,
    // so the next call gives null.
    EXPECT_EQ(QRectF(1000, 1000, 2500, 500), pane->getVisual()->calcDirtyRegion());
    EXPECT_TRUE(pane->getVisual()->calcDirtyRegion().isNull());

    document->slide->removeChild(box);
    EXPECT_EQ(collections + 2, pane->viewport.collections);
    EXPECT_EQ(QRectF(3000, 1000, 500, 500), pane->getVisual()->calcDirtyRegion());
}

TEST_F(VisualTree, panesOfAWindowShareChangesAndSelection)
{
    Box *box = document->add({ 1000, 1000, 500, 500 }, Qt::red);
    RootControl *second = document->openPane(window);
    RootControl *other = document->openPane(document->allotSelDescriptor());
    const auto visualIn = [&](RootControl *control) { return box->getVisual(control->getContext()); };
    // Visuals are made on first use, so this makes sure that the panes have one for the box before
    // it moves.
    ASSERT_TRUE(visualIn(pane) && visualIn(second) && visualIn(other));
    second->getVisual()->calcDirtyRegion();

    box->moveTo({ 2000, 1000, 500, 500 });
    EXPECT_EQ(QRectF(1000, 1000, 1500, 500), second->getVisual()->calcDirtyRegion());

    visualIn(pane)->select(false);
    EXPECT_TRUE(visualIn(second)->isSelected());
    EXPECT_FALSE(visualIn(other)->isSelected());
}

TEST_F(VisualTree, nothingStaysOfAClosedPane)
{
    // The counters are shared by the whole program, so only the difference to these values means
    // something.
    const int visuals = AbstractVisual::s_class_type_counter, controls = AbstractLayerControl::s_class_type_counter;
    document->add({ 1000, 1000, 500, 500 }, Qt::red);
    RootControl *second = document->openPane(window);
    document->slide->getVisual(second->getContext())->boundingRect();
    document->destroyDataOfView(second->getContext());
    EXPECT_EQ(visuals + 1, AbstractVisual::s_class_type_counter); // the box in the first pane
    EXPECT_EQ(controls, AbstractLayerControl::s_class_type_counter);
}
