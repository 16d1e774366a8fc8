/*
 * Drives shapes, ranges, groups, placeholders, connectors and pasted copies mostly through the
 * interfaces that scripts use, and checks results, places, undo steps and errors. A typical test
 * adds boxes with the fixture, acts on them, and reads their places back in points with placeOf()
 * and expectPlace(). Where scripts can't see enough, it goes down to the core shape or reads the
 * descriptions in an exported PDF. Several tests build on the state that their earlier lines left,
 * so the order of calls within them matters.
 */
#include "core/base/units.h"
#include "core/base/working_time_for_tests.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

#include "core/api/shape_formats.h"
#include "core/api/text_frame.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/formats.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"

#include <cmath>


using namespace oldapi;
using vynoldapi::Shape;
using vynoldapi::ShapeRange;
using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

constexpr auto Oval = ZavAutoShapeType(9);

// The value type is deduced from the getter's out parameter. Face is separate from Object so that
// a getter inherited from a base interface fits too. S_FALSE passes as well, since ranges give it
// for mixed values.
template <class T, class Object, class Face>
T get(Object *object, HRESULT (Face::*getter)(T *))
{
    T value {};
    EXPECT_GE((object->*getter)(&value), 0);
    return value;
}

// Points on the page. The tests fill it by position, so the order of the fields matters.
struct Place {
    float left, top, width, height;
};

Place placeOf(Shape *shape)
{
    Place place;
    shape->get_Left(&place.left);
    shape->get_Top(&place.top);
    shape->get_Width(&place.width);
    shape->get_Height(&place.height);
    return place;
}

// The tolerance of 0.05 points leaves room for rounding between float points and the units of the
// document. The last argument names the case when a check fails.
void expectPlace(Shape *shape, const Place &expected, const char *what)
{
    const Place place = placeOf(shape);
    EXPECT_NEAR(place.left, expected.left, 0.05) << what;
    EXPECT_NEAR(place.top, expected.top, 0.05) << what;
    EXPECT_NEAR(place.width, expected.width, 0.05) << what;
    EXPECT_NEAR(place.height, expected.height, 0.05) << what;
}

}

// Runs one call after another on the same slide, then undoes and redoes each. Comparing the saved
// shapes shows that a single step holds the whole change, also where a range changes two shapes.
TEST_F(ShapesTest, EachCallIsOneStep)
{
    const tv_stdptr<Shape> first = box(), second = box(300, 120, 60, 60);
    // The new boxes are the last children and range numbers start at 1: with four children, they
    // are 3 and 4.
    const int a = slide()->getShapeTree()->childCount() - 1, b = a + 1;
    const tv_stdptr<ShapeRange> both = range({ a, b });
    const KVariant text(QStringLiteral("x"));
    const BSTR picture = bstrFrom(this->picture()), words = bstrFrom(QStringLiteral("words"));
    tv_stdptr<vynoldapi::FillFormat> fill;
    tv_stdptr<ZavTextFrame2> frame;
    tv_stdptr<vynoldapi::ShadowFormat> shadow;
    first->get_Fill(fill.put());
    first->get_TextFrame2(frame.put());
    both->get_Shadow(shadow.put());
    // Plain pointers, because the calls below fill them from inside lambdas. They are released
    // after the loop.
    Shape *line = nullptr, *made = nullptr;
    ShapeRange *copies = nullptr;

    // The order counts: each call starts from what the previous ones left, and Delete comes last
    // because it takes away the two boxes that the others work on.
    const struct {
        const char *name;
        std::function<HRESULT()> call;
    } calls[] = {
        { "VBA-Shape.put_Left", [&] { return first->put_Left(20); } },
        { "VBA-Shape.put_Width", [&] { return both->put_Width(70); } },
        { "VBA-Shape.Align", [&] { return both->Align(zavAlignTops, zavFalse); } },
        { "VBA-Shape.IncrementRotation", [&] { return both->IncrementRotation(30); } },
        { "VBA-Shape.Flip", [&] { return first->Flip(zavFlipHorizontal); } },
        { "VBA-Shape.ZOrder", [&] { return first->ZOrder(zavBringToFront); } },
        { "VBA-Shape.put_Name", [&] { return first->put_Name(words); } },
        { "VBA-Shape.put_AlternativeText", [&] { return both->put_AlternativeText(words); } },
        { "VBA-Shape.put_AutoShapeType", [&] { return first->put_AutoShapeType(Oval); } },
        { "VBA-Shape.put_ShapeStyle", [&] { return both->put_ShapeStyle(16); } },
        { "VBA-KFillFormatBase.TwoColorGradient", [&] { return fill->TwoColorGradient(zavGradientHorizontal, 1); } },
        { "VBA-KShadowFormatBase.put_Visible", [&] { return shadow->put_Visible(zavTrue); } },
        { "Format Object", [&] { return frame->put_MarginLeft(3); } },
        { "Format Object", [&] { return frame->put_VerticalAnchor(zavAnchorBottom); } },
        { "VBA-KShapes.AddLine", [&] { return shapes->AddLine(200, 10, 100, 60, &line); } },
        { "VBA-KShapes.AddPicture",
            [&] { return shapes->AddPicture(picture, zavFalse, zavTrue, -1, -1, -1, -1, &made); } },
        { "VBA-Shape.Duplicate", [&] { return both->Duplicate(&copies); } },
        { "VBA-Shape.Delete", [&] { return both->Delete(); } },
    };
    for (const auto &call : calls) {
        // The count is compared as well as the name, since two neighbouring calls share the name
        // "Format Object" and a missing second step would otherwise go unnoticed.
        const int steps = presentation->undo().GetUndoCount();
        const QByteArray before = markup();
        ASSERT_EQ(S_OK, call.call()) << call.name;
        const QByteArray after = markup();
        // Without a visible change, the comparisons after undo and redo would prove nothing.
        EXPECT_NE(before, after) << call.name;
        EXPECT_EQ(steps + 1, presentation->undo().GetUndoCount()) << call.name;
        EXPECT_EQ(QLatin1String(call.name), lastStep());
        presentation->undo().Undo(0, 1);
        EXPECT_EQ(before, markup()) << call.name;
        // Redo also leaves the change in place for the next call.
        presentation->undo().Redo(0, 1);
        EXPECT_EQ(after, markup()) << call.name;
    }
    // The loop makes each call once, so each pointer holds at most the one reference that its call
    // handed out.
    for (IUnknown *object : std::initializer_list<IUnknown *> { line, made, copies }) {
        if (object)
            object->Release();
    }
    SysFreeString(picture);
    SysFreeString(words);

    // What fails or has nothing to do leaves no step.
    const int steps = presentation->undo().GetUndoCount();
    tv_stdptr<Shape> none;
    // A coordinate that is not a number is refused before a line is made.
    EXPECT_EQ(E_INVALIDARG, shapes->AddLine(NAN, 0, 10, 10, none.put()));
    // The last redo deleted this box again, so the object has no shape to move.
    EXPECT_EQ(E_FAIL, first->put_Left(5));
    EXPECT_EQ(steps, presentation->undo().GetUndoCount());
}

// Keeps a shape and the objects taken from it while their shape, slide and presentation disappear
// in turn. They must answer with errors, and must not keep the module locked once they are
// released.
TEST_F(ShapesTest, ObjectsOfWhatIsGoneAnswerErrors)
{
    // Taken while the fixture's collection already exists, so that one may be part of the count.
    const int before = zbase::moduleLockCount();
    {
        const tv_stdptr<Shape> shape = box(), other = box();
        tv_stdptr<vynoldapi::FillFormat> fill;
        tv_stdptr<vynoldapi::TextFrame> text;
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<ZavAdjustments> adjustments;
        shape->get_Fill(fill.put());
        shape->get_TextFrame(text.put());
        shape->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        shape->get_Adjustments(adjustments.put());
        // Tries reading and writing on the shape and on objects fetched while it was alive. Any
        // error code will do, as only the sign is checked.
        const auto expectDead = [&](const char *when) {
            float number = 0;
            int32_t value = 0;
            BSTR name = nullptr;
            ZavTriState state = zavFalse;
            tv_stdptr<vynoldapi::LineFormat> line;
            EXPECT_LT(shape->get_Left(&number), 0) << when;
            EXPECT_LT(shape->put_Left(1), 0) << when;
            EXPECT_LT(shape->get_Name(&name), 0) << when;
            EXPECT_LT(shape->get_Line(line.put()), 0) << when;
            EXPECT_LT(shape->Delete(), 0) << when;
            EXPECT_LT(fill->get_Transparency(&number), 0) << when;
            EXPECT_LT(fill->Solid(), 0) << when;
            EXPECT_LT(text->put_MarginTop(1), 0) << when;
            EXPECT_LT(text->get_HasText(&state), 0) << when;
            EXPECT_LT(click->put_Action(1), 0) << when;
            EXPECT_LT(click->get_Action(&value), 0) << when;
            EXPECT_LT(adjustments->get_Count(&value), 0) << when;
        };
        ASSERT_EQ(S_OK, shape->Delete());
        expectDead("after the shape was deleted");
        // Undo has to bring the very same objects back to life: nothing is fetched again before
        // the next call.
        presentation->undo().Undo(0, 1);
        EXPECT_EQ(S_OK, shape->put_Left(7)); // It is back.
        ASSERT_EQ(S_OK, slide()->remove());
        expectDead("after its slide was deleted");
        int32_t count = 0;
        // The collection belongs to the slide and fails with it, rather than answering 0.
        EXPECT_EQ(E_FAIL, shapes->get_Count(&count));
        presentation->Close(0);
        expectDead("after its presentation was closed");
        // This box was never deleted itself; it only went with its slide.
        EXPECT_EQ(E_FAIL, other->put_Visible(zavFalse));
    }
    // The collection outlives the block above, so it has to be let go before locks are counted.
    shapes.reset();
    EXPECT_LE(zbase::moduleLockCount(), before);
}

// Guards the cost of simple getters: 2000 rounds of five reads are 10000, and 200 ms for them
// allow 20 microseconds a read.
TEST_F(ShapesTest, TenThousandReadsTakeNoTime)
{
    std::vector<tv_stdptr<Shape>> all;
    for (int i = 0; i < 50; ++i)
        all.push_back(box(i * 10, i * 5));
    // Started after the boxes are made, so that only reading is measured.
    const WorkingTime timer;
    float sum = 0;
    for (int i = 0; i < 10000 / 5; ++i) {
        float left = 0, width = 0, turn = 0;
        ZavTriState visible = zavFalse;
        ZavShapeType type = zavAutoShape;
        // Walks round the 50 boxes, so each is read in 40 rounds and no single one can answer for
        // all.
        Shape *shape = all[i % all.size()].get();
        shape->get_Left(&left);
        shape->get_Width(&width);
        shape->get_Rotation(&turn);
        shape->get_Visible(&visible);
        shape->get_Type(&type);
        sum += left + width + turn;
    }
    // Using the sum keeps the reads from being idle and shows that they brought values.
    EXPECT_GT(sum, 0);
    EXPECT_LT(timer.milliseconds(), 200);
}

// A size of -1 is worked out from the picture, and a position of -1 puts it in the middle of the
// page.
TEST_F(ShapesTest, NewOnesGoWhereTheyAreWanted)
{
    const BSTR path = bstrFrom(picture());
    // The picture is 144 by 72 points, so a width of 72 gives a height of 36. The page's middle is
    // at 480, 270, which puts the corner at 408, 234.
    const struct {
        const char *what;
        Place wanted, expected;
    } places[] = {
        { "as given", { 10, 20, 30, 40 }, { 10, 20, 30, 40 } },
        { "natural size", { 10, 20, -1, -1 }, { 10, 20, 144, 72 } },
        { "height follows", { 10, 20, 72, -1 }, { 10, 20, 72, 36 } },
        { "middle of the page", { -1, -1, -1, -1 }, { 480 - 72, 270 - 36, 144, 72 } },
    };
    for (const auto &place : places) {
        tv_stdptr<Shape> shape;
        ASSERT_EQ(S_OK,
            shapes->AddPicture(path, zavFalse, zavTrue, place.wanted.left, place.wanted.top, place.wanted.width,
                place.wanted.height, shape.put()));
        expectPlace(shape.get(), place.expected, place.what);
        EXPECT_EQ(zavPicture, get(shape.get(), &Shape::get_Type));
    }
    SysFreeString(path);
    tv_stdptr<Shape> line;
    // AddLine takes two end points, not a size. From 200, 10 to 100, 60 it runs leftwards and
    // down: its box starts at 100, 10, and only the horizontal flip is set.
    shapes->AddLine(200, 10, 100, 60, line.put());
    expectPlace(line.get(), { 100, 10, 100, 50 }, "line");
    EXPECT_EQ(zavTrue, get(line.get(), &Shape::get_HorizontalFlip));
    EXPECT_EQ(zavFalse, get(line.get(), &Shape::get_VerticalFlip));
}

// A range gives a value when its shapes agree on it. Otherwise it returns S_FALSE with a number
// that stands for mixed, or -2 for a state.
TEST_F(ShapesTest, RangesAnswerWhatIsCommon)
{
    const tv_stdptr<Shape> first = box(10, 10, 100, 50), second = box(10, 80, 60, 50);
    const int a = slide()->getShapeTree()->childCount() - 1;
    const tv_stdptr<ShapeRange> both = range({ a, a + 1 });
    float value = 0;
    EXPECT_EQ(S_OK, both->get_Left(&value));
    EXPECT_FLOAT_EQ(10, value);
    // The widths are 100 and 60, while both left edges are at 10.
    EXPECT_EQ(S_FALSE, both->get_Width(&value));
    EXPECT_FLOAT_EQ(9999999, value);
    second->put_Visible(zavFalse);
    EXPECT_EQ(ZavTriState(-2), get(both.get(), &ShapeRange::get_Visible));
    BSTR name = nullptr;
    // A name belongs to one shape, so a range of two refuses instead of reporting a mixture.
    EXPECT_EQ(E_INVALIDARG, both->get_Name(&name));
    // Numbers stay with their shapes.
    first->Delete();
    tv_stdptr<Shape> item;
    // The second shape is still number 2 after the first was deleted; the range doesn't close the
    // gap.
    EXPECT_EQ(S_OK, both->Item(KVariant(2), item.put()));
    expectPlace(item.get(), { 10, 80, 60, 50 }, "second");
    // Only the remaining shape counts now, so the width is no longer mixed.
    EXPECT_EQ(S_OK, both->get_Width(&value));
    EXPECT_FLOAT_EQ(60, value);
    EXPECT_EQ(E_INVALIDARG, both->Item(KVariant(3), item.put()));
}

// Duplicates the same two originals twice. A name that ends in a number gets the next free one,
// and a name without a number is kept.
TEST_F(ShapesTest, CopiesOfNumberedShapesGetNumbersOfTheirOwn)
{
    const tv_stdptr<Shape> shelf = box(), wall = box();
    shelf->put_Name(tv_bstr(QStringLiteral("Rectangle 4")).get());
    wall->put_Name(tv_bstr(QStringLiteral("Wall")).get());
    VynShapeTree *tree = slide()->getShapeTree();
    // Position of the first box counted from 0, as childAt() wants it; the range below adds 1 to
    // it.
    const int first = tree->childCount() - 2;
    for (int i = 0; i < 2; ++i)
        ASSERT_EQ(S_OK, range({ first + 1, first + 2 })->Duplicate(tv_stdptr<ShapeRange>().put()));
    QStringList names;
    for (int i = first; i < tree->childCount(); ++i)
        names.append(tree->childAt(i)->getOriginalName());
    // The first pass turns 4 into 5. The second starts from 4 again, finds 5 taken and gives 6.
    EXPECT_EQ("Rectangle 4, Wall, Rectangle 5, Wall, Rectangle 6, Wall", names.join(", ").toStdString());
}

// Exports a group with a description of its own and looks at what the PDF says of it. The text of
// a member has to follow, or it would be lost to those who only hear the description.
TEST_F(ShapesTest, DescribedGroupsAlsoSayWhatPeopleWroteInThem)
{
    const tv_stdptr<Shape> label = box(100, 100, 100, 50), account = box(100, 200, 100, 50);
    // Only the second box gets text; the 4 is its length in characters.
    getCoreShapeOfApiShape(account.get())->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"DE89", 4, nullptr, 0);
    const int a = slide()->getShapeTree()->childCount() - 1;
    tv_stdptr<Shape> group;
    ASSERT_EQ(S_OK, range({ a, a + 1 })->Group(group.put()));
    ASSERT_EQ(S_OK, group->put_AlternativeText(zbase::tv_bstr("Pay to us").get()));
    const QString path = program.file("group.pdf");
    ASSERT_EQ(S_OK, presentation->ExportToPdf(zbase::tv_bstr(path).get(), nullptr, nullptr));
    // The empty box adds nothing, not even a separator.
    EXPECT_EQ("Pay to us; DE89", describedInPdf(path).join('|').toStdString());
}

// The description that was set comes first, closed with a full stop, and values from the chart's
// data follow. The test sets no data, so 3.2 comes from what a new chart contains.
TEST_F(ShapesTest, DescribedChartsAlsoSayTheirNumbers)
{
    tv_stdptr<Shape> chart;
    ASSERT_EQ(S_OK, shapes->AddChart2(-1, 51, 0, 0, 300, 200, 0, chart.put()));
    ASSERT_EQ(S_OK, chart->put_AlternativeText(zbase::tv_bstr("Sales of 900").get()));
    const QString path = program.file("chart.pdf");
    ASSERT_EQ(S_OK, presentation->ExportToPdf(zbase::tv_bstr(path).get(), nullptr, nullptr));
    const QString said = describedInPdf(path).join('|');
    EXPECT_TRUE(said.startsWith("Sales of 900. ") && said.contains("3.2")) << said.toStdString();
}

// Members report places on the page, not within their group, so stretching, moving and ungrouping
// must keep those places consistent.
TEST_F(ShapesTest, MembersKeepTheirPlaceInAndOutOfGroups)
{
    const tv_stdptr<Shape> first = box(100, 100, 100, 50), second = box(300, 200, 60, 40), third = box(400, 10, 20, 20);
    // Turned, so that the place of a rotated member is tested when it leaves the group.
    second->put_Rotation(30);
    // Three boxes were added, so this is the number of the first; the third stays outside the
    // group.
    const int a = slide()->getShapeTree()->childCount() - 2;
    tv_stdptr<Shape> group;
    ASSERT_EQ(S_OK, range({ a, a + 1 })->Group(group.put()));
    EXPECT_EQ(zavGroup, get(group.get(), &Shape::get_Type));
    // With the ratio locked, a new width would change the height as well, and the expected height
    // of 50 would not hold.
    group->put_LockAspectRatio(zavFalse);
    const Place place = placeOf(group.get());
    ASSERT_EQ(S_OK, group->put_Width(place.width * 2));
    // The first box lies at the group's left edge, so doubling the width keeps its left at 100 and
    // makes 200 of its width.
    expectPlace(first.get(), { 100, 100, 200, 50 }, "stretched");
    // A member is moved on the page, and its group follows.
    ASSERT_EQ(S_OK, first->put_Left(50));
    expectPlace(first.get(), { 50, 100, 200, 50 }, "moved");
    EXPECT_NEAR(placeOf(group.get()).left, 50, 0.01);
    // Remembered after stretching and moving, as this is the place that must survive the end of
    // the group.
    const Place member = placeOf(second.get());
    tv_stdptr<vynoldapi::GroupShapes> items;
    ASSERT_EQ(S_OK, group->get_GroupItems(items.put()));
    EXPECT_EQ(2, get(items.get(), &vynoldapi::GroupShapes::get_Count));
    // Of two members the one that is left comes out of the group.
    ASSERT_EQ(S_OK, first->Delete());
    EXPECT_EQ(zavFalse, get(second.get(), &Shape::get_Child));
    expectPlace(second.get(), member, "left alone");
    // The group is gone with its second-last member, so its object answers with an error.
    EXPECT_LT(group->put_Left(0), 0);
}

// A title without a transform of its own takes its place from elsewhere. Moving it gives it one;
// deleting its contents as a user does takes that away again.
TEST_F(ShapesTest, PlaceholdersInheritUntilTheyAreMoved)
{
    tv_stdptr<Shape> title;
    ASSERT_EQ(S_OK, shapes->get_Title(title.put()));
    // The cast relies on a title being an individual shape, never a group.
    const auto *core = static_cast<VynIndividualShape *>(getCoreShapeOfApiShape(title.get()));
    ASSERT_FALSE(core->hasTransform2D());
    EXPECT_EQ(zavPlaceholder, get(title.get(), &Shape::get_Type));
    const Place inherited = placeOf(title.get());
    EXPECT_GT(inherited.width, 100);
    ASSERT_EQ(S_OK, title->put_Left(inherited.left + 10));
    EXPECT_TRUE(core->hasTransform2D());
    // Only the left edge was set, so the other three values have to be carried over from the
    // inherited place.
    expectPlace(title.get(), { inherited.left + 10, inherited.top, inherited.width, inherited.height }, "moved");

    // A placeholder with contents loses these first.
    const int count = get(shapes.get(), &vynoldapi::Shapes::get_Count);
    ASSERT_EQ(S_OK, zbase::queryInterface<IZavShapeEx>(title.get())->SetText(u"Hello"));
    // The first deletion leaves an empty placeholder, so the number of shapes stays the same.
    ASSERT_EQ(S_OK, deleteByUser(getCoreShapeOfApiShape(title.get())));
    EXPECT_EQ(count, get(shapes.get(), &vynoldapi::Shapes::get_Count));
    tv_stdptr<Shape> fresh;
    ASSERT_EQ(S_OK, shapes->get_Title(fresh.put()));
    // The move of 10 points is forgotten along with the text.
    expectPlace(fresh.get(), inherited, "fresh");
    // Now there is nothing left to empty, so the placeholder itself goes.
    ASSERT_EQ(S_OK, deleteByUser(getCoreShapeOfApiShape(fresh.get())));
    EXPECT_EQ(zavFalse, get(shapes.get(), &vynoldapi::Shapes::get_HasTitle));
}

// Glues a line to two boxes, lets it choose better sites, and moves a box to see the line follow.
// The expected heights of 0 come from both boxes having the same top and height.
TEST_F(ShapesTest, ConnectorsTakeTheShortestWay)
{
    const tv_stdptr<Shape> first = box(100, 100, 100, 50), second = box(300, 100, 100, 50);
    tv_stdptr<Shape> line;
    // These points don't matter for long, since both ends are connected below.
    ASSERT_EQ(S_OK, shapes->AddConnector(zavConnectorStraight, 0, 0, 10, 10, line.put()));
    tv_stdptr<ZavConnectorFormat> format;
    ASSERT_EQ(S_OK, line->get_ConnectorFormat(format.put()));
    // Sites are numbered from 1, and a box has no fifth.
    EXPECT_EQ(E_INVALIDARG, format->_BeginConnect(first.get(), 5));
    ASSERT_EQ(S_OK, format->_BeginConnect(first.get(), 1));
    ASSERT_EQ(S_OK, format->_EndConnect(second.get(), 1));
    // Site 1 is the middle of the top edge: 150, 100 on the first box and 350, 100 on the second.
    expectPlace(line.get(), { 150, 100, 200, 0 }, "tops");
    ASSERT_EQ(S_OK, line->RerouteConnections());
    // The facing sides are nearer: from 200, 125 to 300, 125 makes 100 instead of 200.
    expectPlace(line.get(), { 200, 125, 100, 0 }, "sides");
    second->put_Left(400);
    expectPlace(line.get(), { 200, 125, 200, 0 }, "follows");
    // A plain box is no connector and gives no such format.
    EXPECT_EQ(E_INVALIDARG, first->get_ConnectorFormat(format.put()));
}

// The original is a member of a stretched group, so it only counts as covered if its place on the
// page is compared, not the one within the group.
TEST_F(ShapesTest, CopyOfAPartLiesBesideItsOriginal)
{
    const tv_stdptr<Shape> part = box(100, 100, 100, 50), other = box(300, 200, 60, 40);
    const int a = slide()->getShapeTree()->childCount() - 1;
    tv_stdptr<Shape> group;
    ASSERT_EQ(S_OK, range({ a, a + 1 })->Group(group.put()));
    group->put_LockAspectRatio(zavFalse);
    ASSERT_EQ(S_OK, group->put_Width(placeOf(group.get()).width * 2));
    expectPlace(part.get(), { 100, 100, 200, 50 }, "stretched");
    const tv_stdptr<Shape> copy = box(100, 100, 200, 50);
    // The copy lies exactly on the member and moves 10 points right and down.
    offsetInsertedShapes(slide()->getShapeTree(), { getCoreShapeOfApiShape(copy.get()) });
    expectPlace(copy.get(), { 110, 110, 200, 50 }, "people see that it came");
}

// Shapes that arrive together keep their arrangement: if one covers an old shape, the whole set
// moves. The same holds for moveTo() when one of them inherits its place.
TEST_F(ShapesTest, WhatIsPastedTogetherCoversNothing)
{
    const tv_stdptr<Shape> old = box(300, 100), first = box(100, 100), second = box(300, 100);
    // Only the second lies on the old box, yet the first moves by the same 10 points.
    offsetInsertedShapes(slide()->getShapeTree(), { getCoreShapeOfApiShape(first.get()), getCoreShapeOfApiShape(second.get()) });
    expectPlace(second.get(), { 310, 110, 100, 50 }, "the one that covered the old one");
    expectPlace(first.get(), { 110, 110, 100, 50 }, "goes with it");

    VynIndividualShape *title = slidePlaceholders(slide()).front();
    ASSERT_FALSE(title->hasTransform2D()) << "it lies where its layout says";
    const QPointF place = title->offset();
    // The target is in EMU. What is checked is not where the set lands but that both shapes travel
    // equally far.
    moveTo({ title, getCoreShapeOfApiShape(first.get()) }, { 6e6, 4e6 });
    const Place moved = placeOf(first.get());
    // Starts from 110, where the earlier shift left the box. The script's points are turned into
    // EMU, and 1000 of those are under a tenth of a point.
    EXPECT_NEAR(title->offset().x() - place.x(), (moved.left - 110) * EmuPerPoint, 1000);
    EXPECT_NEAR(title->offset().y() - place.y(), (moved.top - 110) * EmuPerPoint, 1000);

    // An empty placeholder, as cutting leaves one, isn't in the way.
    auto *back = getCoreShapeOfApiShape(first.get());
    // Lays the box exactly over the title, which would shift it if the title had contents.
    back->setOffset(title->offset());
    back->setExtents(title->extents());
    offsetInsertedShapes(slide()->getShapeTree(), { back });
    EXPECT_EQ(title->offset(), back->offset());
}
