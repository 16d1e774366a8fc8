/*
 * Drives the unit frame through clicks, drags and keys on an edited document and checks which
 * shapes it shows, selects, moves or deletes. The fixture places two boxes that share a unit and a
 * third outside it, and hooks the filter in before a test begins. The last test needs no document:
 * it checks the geometry functions with plain numbers. Points on the frame are worked out from the
 * boxes, so other places for them need other coordinates in the tests.
 */
#include "core/edit/pane_for_tests.h"
#include "core/layer/uil_control.h"
#include "vyn/interaction/units/diagram_filter.h"
#include "vyn/view/controls/control_commands.h"

#include <gtest/gtest.h>

using namespace beautify;
using namespace drawing;

namespace {

/// Two boxes of a list and one that has nothing to do with it.
class DiagramFilter : public ::testing::Test {
protected:
    DiagramFilter()
        : first(add({ 1000, 1000, 2000, 1000 }, true))
        , second(add({ 4000, 1000, 2000, 1000 }, true))
        , other(add({ 1000, 5000, 2000, 1000 }, false))
    {
        registerShapeTreeCommands(edited.control->commandRegistry());
        const auto filter = zbase::adoptPtr(createVirtualDiagramFilter(edited.control));
        edited.control->getUilControl()->PushHookFilterUil(filter.get());
    }
    AbstractShape *add(const QRectF &place, bool designed)
    {
        AbstractShape *shape = edited.add(ShapeRect, place);
        if (designed) {
            ShapeTags tags(shape);
            // Both designed boxes get the same type and index, which is what joins them into one
            // unit; the box without these tags stays outside.
            tags.setValue("ZAV_WM_BEAUTIFY_FLAG", "#wm#");
            tags.setValue("ZAV_WM_UNIT_TYPE", "r_1");
            tags.setValue("ZAV_WM_UNIT_INDEX", "1");
        }
        return shape;
    }
    IBeautifyDiagramFilter *filter() { return getVirtualDiagramFilter(edited.control); }

    // Has to be declared before the shapes: members are set up in this order, and add() already
    // uses the document.
    EditedDocument edited;
    AbstractShape *first, *second, *other;
};

}

TEST_F(DiagramFilter, AClickShowsTheWholeUnit)
{
    edited.click(2000, 1500);
    EXPECT_EQ((ShapeList { first, second }), filter()->unitShapes());
    EXPECT_EQ(QList<AbstractShape *> { first }, edited.selected());
    edited.click(2000, 5500);
    EXPECT_TRUE(filter()->unitShapes().empty());
    EXPECT_EQ(QList<AbstractShape *> { other }, edited.selected());
}

TEST_F(DiagramFilter, AddOnsFollowAUnitByItsName)
{
    edited.click(2000, 1500);
    const QString name = filter()->unitName();
    edited.click(2000, 5500);
    EXPECT_EQ("", filter()->unitName());
    EXPECT_TRUE(filter()->trackUnit(name));
    EXPECT_EQ((ShapeList { first, second }), filter()->unitShapes());
    EXPECT_EQ(QList<AbstractShape *> { other }, edited.selected()) << "people keep what they have selected";
    EXPECT_TRUE(filter()->selectUnit(name));
    EXPECT_TRUE(filter()->unitSelected());
    EXPECT_FALSE(filter()->trackUnit("another"));
}

TEST_F(DiagramFilter, TheFrameMovesAndSizesAllOfIt)
{
    edited.click(2000, 1500);
    // The frame stands off by its margin.
    edited.drag({ 3500, 880 }, { 3500, 1880 });
    EXPECT_EQ(QRectF(1000, 1000, 2000, 1000), edited.seen(first)) << "that was the handle above: it can't become that low";
    // Together the boxes reach from 1000 to 6000 and the frame stands 120 off, so its top is at
    // 880. There 3500 is the middle, where the handle sits, while 2500 is bare edge, which moves
    // the unit: here by 200 and 1000.
    edited.drag({ 2500, 880 }, { 2700, 1880 });
    EXPECT_EQ(QRectF(1200, 2000, 2000, 1000), edited.seen(first));
    EXPECT_EQ(QRectF(4200, 2000, 2000, 1000), edited.seen(second));
    // The unit now covers 1200 to 6200 by 2000 to 3000. Growing by 5000 and 6000 asks for a scale
    // of 1 + 6000 / 5000 = 2.2, but the width has room for 10000 / 5000 = 2 only. So the second
    // box, 3000 from the left, lands at 1200 + 6000 = 7200.
    edited.drag({ 6320, 3120 }, { 11320, 9120 });
    EXPECT_EQ(QRectF(1200, 2000, 4000, 2000), edited.seen(first));
    EXPECT_EQ(QRectF(7200, 2000, 4000, 2000), edited.seen(second));
    EXPECT_EQ(QRectF(1000, 5000, 2000, 1000), edited.seen(other));
}

TEST_F(DiagramFilter, TheFrameStaysWithItsShapes)
{
    const QString tag = R"({"left":%1,"top":0,"width":200,"height":200})";
    ShapeTags tags(first);
    tags.setValue("ZAV_WM_DIAGRAM_VIRTUALLY_FRAME", tag.arg(20));
    EXPECT_EQ(QRectF(400, 0, 4000, 4000), filter()->frameRect({ first }));
    // The numbers of the tag count twentyfold: 20 gives 400, which surrounds the shape, but 300
    // gives 6000, beyond its right edge at 3000. A frame that misses its shapes is dropped for
    // their own rectangle.
    tags.setValue("ZAV_WM_DIAGRAM_VIRTUALLY_FRAME", tag.arg(300));
    EXPECT_EQ(edited.seen(first), filter()->frameRect({ first })) << "they were moved without it";
}

TEST_F(DiagramFilter, DeleteTakesTheUnitOnceItsFrameIsHeld)
{
    edited.click(2000, 1500);
    // No shape lies at this point, since the first box begins at 1000, so the click holds the
    // frame itself.
    edited.click(2500, 880);
    ASSERT_TRUE(filter()->unitSelected());
    edited.pane->onKeyboard(KeyDown, KeyDelete, 0);
    EXPECT_EQ(1, edited.document->tree->childCount());
    EXPECT_TRUE(filter()->unitShapes().empty());
}

TEST_F(DiagramFilter, DeleteTakesWhatWasSelectedSince)
{
    edited.click(2000, 1500);
    edited.click(2500, 880);
    ASSERT_TRUE(filter()->unitSelected());
    // Goes past the mouse on purpose: a selection that changes by other means must let go of the
    // unit, too.
    edited.control->shapeSelection()->selectModel(second, ReplaceSelection);
    EXPECT_FALSE(filter()->unitSelected());
    edited.click(2000, 5500, CtrlKey);
    EXPECT_EQ((QList<AbstractShape *> { second, other }), edited.selected());
}

TEST_F(DiagramFilter, EscapeInTheFrameLetsGoOfItAndKeepsItShown)
{
    edited.click(2000, 1500);
    edited.click(2500, 880);
    ASSERT_TRUE(filter()->unitSelected());
    edited.pane->onKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_FALSE(filter()->unitSelected());
    EXPECT_EQ((ShapeList { first, second }), filter()->unitShapes());
}

TEST(UnitFrame, ContentKeepsItsProportions)
{
    const QRectF frame(0, 0, 4000, 2000), content(1000, 500, 2000, 1000);
    // Room enough: it stays. No room: it gives way, then shrinks.
    EXPECT_EQ(content, followContent(content, frame, { 0, 0, 3500, 2000 }, HitRight));
    // The content ends at 3000 but the frame at 2500, so it moves left by 500 at full size.
    EXPECT_EQ(QRectF(500, 500, 2000, 1000), followContent(content, frame, { 0, 0, 2500, 2000 }, HitRight));
    EXPECT_EQ(QSizeF(1000, 500), followContent(content, frame, { 0, 0, 1000, 2000 }, HitRight).size());
    const QRectF grown = followContent(content, frame, { 0, 0, 9000, 2000 }, HitRight);
    EXPECT_EQ(QSizeF(4000, 2000), grown.size());
    // The left edge stops at 4000 - 2000 = 2000 and the top at 2000 - 1000 = 1000, short of the
    // pointer.
    EXPECT_EQ(QRectF(2000, 1000, 2000, 1000), dragRect(frame, HitTopLeft, { 2500, 1800 }));
}
