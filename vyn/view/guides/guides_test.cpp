/*
 * Drives guides, the grid and snapping through a shown pane, mostly with the mouse and key events
 * that people would cause. The fixture builds a presentation with one slide and empties its list
 * of guides, so that tests add their own and can tell them by index. Places are given as parts of
 * the slide or in twips and mapped to device pixels, so results that went through the mouse are
 * mostly compared with a tolerance. View options are shared by the whole process and are reset
 * before and after each test.
 */
#include "core/drawing/shape_visual.h"
#include "core/layer/selection.h"
#include "core/layer/uil_control.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/view_options.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/panes/pane_for_tests.h"
#include "vyn/view/visuals/slide_visual.h"

#include <gtest/gtest.h>

namespace {

// One slide in a pane of 960 by 720, with guides shown and the grid off; tests that need the grid
// switch it on themselves.
class Guides : public testing::Test {
protected:
    Guides()
    {
        ViewOptions::get() = {}; // another test may have read those of its settings
        ViewOptions::get().showGuides = true;
        p->setDataFlag(DKPresentationData::SnapsToGrid, false);
        IMaster *master = p.addMaster();
        slide = p.addSlide(p.addLayout(master));
        SlideLayer *layer = slide->getSlideLayer();
        layer->getSelection(selection)->selectModel(layer, ReplaceSelection);
        pane = ShownPane::create(p.document.get(), SlideView, selection, { 960, 720 });
        guides = KVynGuideLines::of(p.document.get());
        // A presentation begins with two guides through the middle, which would catch things and
        // shift the indices that tests count on.
        while (!guides->guides().empty())
            guides->RemoveGuide(0);
    }
    ~Guides() override { ViewOptions::get() = {}; }

    /// Parts of the slide, to device pixels.
    QPointF place(double x, double y)
    {
        const SlideVisual *visual = pane->visual->getDisplayedSlideVisual();
        return visual->calcTransFromCurrent2Device().map(
            QPointF(visual->rect().width() * x, visual->rect().height() * y));
    }

    TestPresentation p;
    ISlide *slide;
    // Initialised from p, so it must stay declared after it. The pane comes later still and is
    // therefore released before the presentation.
    const int selection = p->allotSelDescriptor();
    zbase::tv_stdptr<ShownPane> pane;
    KVynGuideLines *guides;
};

}

TEST_F(Guides, newGuidesTakeTheNextFreePlaceUpToTheEdge)
{
    EXPECT_EQ(guides->AddNewGuide(false), 0);
    EXPECT_EQ(guides->AddNewGuide(false), 1);
    EXPECT_EQ(guides->guides()[0].position, 0.5);
    const double step = guides->guides()[1].position - 0.5;
    // The other guide moves up to index 0, so the new one is found at index 1.
    guides->RemoveGuide(0);
    guides->AddNewGuide(false);
    EXPECT_EQ(guides->guides()[1].position, 0.5) << "the gap is filled";
    int count = 2;
    while (guides->AddNewGuide(false) >= 0)
        ++count;
    // One in the middle and one for each whole step up to the edge: with a step of 0.04, 0.5 /
    // 0.04 is 12.5, which makes 12 + 1 = 13.
    EXPECT_EQ(count, int(0.5 / step) + 1);
}

TEST_F(Guides, draggedShapesCatchTheNearestOfGuidesAndEdges)
{
    const QSize size = pane->visual->getDisplayedSlideVisual()->rect().size().toSize();
    guides->AddGuide({ false, 0.5 });
    guides->SetSnapTolerance(100);
    guides->BeginSnap(nullptr, nullptr);
    // SnapRect packs two answers into one number, the vertical direction in the upper 16 bits and
    // the horizontal one in the lower. Each is the index of a guide, the edge or none.
    constexpr uint32_t None = 0xFFFF, Edge = KVynGuideLines::SlideEdge;
    struct Case {
        const char *name;
        QRect rect;
        POINT delta;
        uint32_t across, down;
    };
    const int middle = size.height() / 2;
    // The tolerance is 100. A top 44 above the guide moves by 44; a box that begins 1100 above it
    // and is 2000 high has its middle exactly 100 above, which still catches; 101 does not. In the
    // last case the right end is at width - 2030 + 2000, so 30 are left to the edge.
    const Case cases[] = {
        { "top near the guide", { 3000, middle - 44, 2000, 3000 }, { 0, 44 }, None, 0 },
        { "middle near the guide", { 3000, middle - 1100, 2000, 2000 }, { 0, 100 }, None, 0 },
        { "too far", { 3000, middle - 101, 2000, 700 }, { 0, 0 }, None, None },
        { "right end near the edge", { size.width() - 2030, 2000, 2000, 700 }, { 30, 0 }, Edge, None },
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(c.name);
        POINT delta;
        EXPECT_EQ(guides->SnapRect(c.rect, &delta), c.down << 16 | c.across);
        EXPECT_EQ(delta.x, c.delta.x);
        EXPECT_EQ(delta.y, c.delta.y);
    }
}

TEST_F(Guides, aGuideTakesTheShapesAlongThatLieOnIt)
{
    VynIndividualShape *shape = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(pane->control->getContext()));
    const QSizeF size = pane->visual->getDisplayedSlideVisual()->rect().size();
    // Its left side lies exactly on the guide that is added next, so it belongs to the shapes that
    // follow.
    visual->setAnchorRect({ size.width() * 0.25, 1000, 3000, 2000 });
    guides->AddGuide({ true, 0.25 });

    // Down at 0.9 the pointer is clear of the shape, which ends at 3000 twips; on the shape itself
    // the guide could not be grabbed. Alt keeps everything from catching, so the guide ends where
    // the mouse does.
    pane->drag(place(0.25, 0.9), place(0.6, 0.9), AltKey);
    EXPECT_NEAR(guides->guides()[0].position, 0.6, 0.002);
    EXPECT_NEAR(visual->getAnchorRect().left(), size.width() * 0.6, 20);

    pane->drag(place(0.6, 0.9), place(0.8, 0.9), AltKey | CtrlKey);
    ASSERT_EQ(guides->guides().size(), 2u) << "a copy, and the first one stays";
    // A copy leaves the shapes where they are, although they lie on the guide it was made from.
    EXPECT_NEAR(visual->getAnchorRect().left(), size.width() * 0.6, 20);

    // 1.02 is beyond the slide, so the drop removes the copy and the guide at 0.6 is left.
    pane->drag(place(0.8, 0.9), place(1.02, 0.9), AltKey);
    EXPECT_EQ(guides->guides().size(), 1u) << "pushed out of the slide";
}

TEST_F(Guides, keysMoveShapesByOneStepOfTheGridWhereverItsLinesLie)
{
    VynIndividualShape *shape = slide->getShapeTree()->createShapeForPlaceholder(0, -1);
    AbstractContext *view = pane->control->getContext();
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(view));
    visual->setAnchorRect({ 1000, 1000, 3000, 2000 });
    slide->getShapeTree()->getSelection(selection)->selectModel(shape, ReplaceSelection);
    p->setDataFlag(DKPresentationData::SnapsToGrid, true);
    p->setGridDistance(170); // the middle lies between two steps from the edge
    slide->getShapeTree()->getLayerControl(view)->onKeyboard(KeyDown, KeyRight, 0);
    // 1000 + 170: the key adds one step to where the shape is and does not pull a side to a line
    // of the grid.
    EXPECT_NEAR(visual->getAnchorRect().left(), 1170, 0.01);
}

TEST_F(Guides, draggedSidesCatchThoseOfOtherShapes)
{
    const SlideVisual *page = pane->visual->getDisplayedSlideVisual();
    const auto device = [&](const QPointF &twips) { return page->calcTransFromCurrent2Device().map(twips); };
    const auto add = [&](const QRectF &box) {
        drawing::AbstractShape *shape = slide->getShapeTree()->createIndividualShape(drawing::ShapeRect);
        auto *visual = dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(pane->control->getContext()));
        visual->setAnchorRect(box);
        return visual;
    };
    // The shape to catch: its right side is at 1000 + 6000 = 7000, beyond the right side of the
    // dragged ones at 6000.
    add({ 1000, 500, 6000, 1000 });
    // Turned by 90 degrees about its centre at 4500, 3500, the box of 3000 by 1000 reaches from
    // 4000 to 5000 across, which puts the handle of its upper side at 5000, 3500.
    const struct {
        const char *name;
        double turned;
        QPointF handle;
        bool keepsProportions;
        ZAV_ShiftState keys;
    } cases[] = {
        { "side", 0, { 6000, 3500 }, false, 0 },
        { "side with the other one", 0, { 6000, 3500 }, false, CtrlKey },
        { "corner", 0, { 6000, 4000 }, true, 0 },
        { "upper side that stands at the right", 90, { 5000, 3500 }, false, 0 },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        drawing::ShapeVisual *dragged = add({ 3000, 3000, 3000, 1000 });
        drawing::AbstractShape *shape = dragged->coreShape();
        shape->setRotation(drawing::Angle::fromDegree(c.turned));
        shape->setLock(drawing::LockAspect, c.keepsProportions);
        dragged->markGeometryDirty();
        slide->getShapeTree()->getSelection(selection)->selectModel(shape, ReplaceSelection);
        // Lets go three pixels past 7000, so the side reaches it within one twip only if it
        // catches.
        pane->drag(device(c.handle), device({ 7000, c.handle.y() }) + QPointF(3, 0), c.keys);
        // The anchor rectangle leaves the turn out, so the right side is taken from the box as it
        // appears on the slide.
        EXPECT_NEAR(7000, dragged->calcTransFromCurrent2Layer().mapRect(dragged->rect()).right(), 1);
        // Otherwise the next case would have this shape's sides to catch as well.
        slide->getShapeTree()->removeChild(shape);
    }
}

TEST_F(Guides, endsOfLinesCatchTheGrid)
{
    drawing::AbstractShape *line = slide->getShapeTree()->createIndividualShape(drawing::ShapeLine);
    auto *visual = dynamic_cast<drawing::ShapeVisual *>(line->getVisual(pane->control->getContext()));
    const QSizeF size = pane->visual->getDisplayedSlideVisual()->rect().size();
    // Begins in the middle of the slide and runs level for a tenth of the width, so its end can be
    // grabbed at 0.6, 0.5.
    visual->setAnchorRect({ size.width() / 2, size.height() / 2, size.width() / 10, 0 });
    slide->getShapeTree()->getSelection(selection)->selectModel(line, ReplaceSelection);
    p->setDataFlag(DKPresentationData::SnapsToGrid, true);
    p->setGridDistance(1000);
    // 3100 across and 900 down from the beginning; with a grid of 1000 the end goes to 3000 and
    // 1000.
    const QPointF end = place(0.5 + 3100 / size.width(), 0.5 + 900 / size.height());
    pane->drag(place(0.6, 0.5), end);
    EXPECT_EQ(QSize(3000, 1000), visual->getAnchorRect().size().toSize());
    // Starts where the first drag has left the end. With Alt the grid does not catch and the
    // height stays near 900.
    pane->drag(place(0.5 + 3000 / size.width(), 0.5 + 1000 / size.height()), end, AltKey);
    EXPECT_NEAR(900, visual->getAnchorRect().height(), 20);
}

TEST_F(Guides, copiesWhileCtrlIsPressedAndEscapeLeavesAllAsItWas)
{
    guides->AddGuide({ false, 0.5 });
    const auto places = [this] {
        std::vector<int> percent;
        for (const KGuideLine &guide : guides->guides())
            percent.push_back(qRound(guide.position * 100));
        // Whole percents swallow the small errors of mapping to pixels and back.
        return percent;
    };
    const auto mouse = [this](int event, ZAV_ShiftState shift, double y) {
        const QPointF point = place(0.1, y);
        pane->control->onMouse(event, shift, point.x(), point.y());
    };
    mouse(MousePress, LeftButton, 0.5);
    mouse(MouseMove, LeftButton, 0.51);
    EXPECT_EQ(0.5, guides->guides()[0].position) << "nobody drags yet";
    // Only this event makes a drag of the press; the move before it has left the guide alone.
    mouse(MouseDragQuery, LeftButton, 0.5);
    mouse(MouseMove, LeftButton | CtrlKey, 0.7);
    EXPECT_EQ((std::vector<int> { 50, 70 }), places()) << "a copy goes on";
    mouse(MouseMove, LeftButton, 0.7);
    EXPECT_EQ((std::vector<int> { 70 }), places()) << "the guide itself again";
    // Ctrl makes a copy again, so Escape has two things to undo: it must remove the copy and put
    // the guide back from 70 to 50.
    pane->control->onKeyboard(KeyDown, KeyCtrl, CtrlKey);
    pane->control->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_EQ((std::vector<int> { 50 }), places());
}

TEST_F(Guides, slidesAndGuidesMayGoWhileOneIsDragged)
{
    for (const bool isSlide : { false, true }) { // the guide first: no other slide comes
        guides->AddGuide({ false, 0.5 });
        const QPointF from = place(0.1, 0.5), to = place(0.1, 0.7);
        pane->control->onMouse(MousePress, LeftButton, from.x(), from.y());
        pane->control->onMouse(MouseDragQuery, LeftButton, from.x(), from.y());
        pane->control->onMouse(MouseMove, LeftButton, to.x(), to.y());
        ASSERT_NEAR(guides->guides()[0].position, 0.7, 0.01);
        if (isSlide)
            slide->remove();
        else
            guides->RemoveGuide(0);
        // Painting comes first, while the drag still counts as running, then a move and the
        // release; none of them may use what has gone.
        pane->painted();
        pane->control->onMouse(MouseMove, LeftButton, to.x(), to.y());
        pane->control->onMouse(MouseRelease, 0, to.x(), to.y());
        // The removed guide is not brought back, whereas a guide whose slide went away stays in
        // the presentation.
        EXPECT_EQ(isSlide ? 1u : 0u, guides->guides().size());
    }
}

TEST_F(Guides, toolsDrawAcrossThem)
{
    struct Tool : KMsgHandler<IKMsgHandler> {
        HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int, int) override
        {
            presses += event == MousePress;
            return S_OK;
        }
        int presses = 0;
    };
    guides->AddGuide({ false, 0.5 });
    AbstractLayerControl *shapes = slide->getShapeTree()->getLayerControl(pane->control->getContext());
    // Held here to the end of the test, so the tool is still alive when the control leaves it
    // below.
    const auto tool = zbase::adoptPtr<Tool>(zbase::KComObject<Tool>::create());
    tool->setLayerControl(shapes);
    shapes->getUilControl()->EnterLocalUil(tool.get());
    // Begins right on the guide, which would be dragged if the tool did not get the press first.
    pane->drag(place(0.2, 0.5), place(0.4, 0.8), 0);
    EXPECT_EQ(1, tool->presses);
    EXPECT_EQ(0.5, guides->guides()[0].position);
    shapes->getUilControl()->LeaveLocalUil();
}
