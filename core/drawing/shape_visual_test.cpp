/*
 * Checks how shapes and groups are painted, hit and placed: a test builds a small drawing, then
 * paints it into an image or asks the visuals for hits and transforms, and compares single
 * results. The fixture gives every test a fresh page. The page takes places in pixels and converts
 * them to the EMU of the models, while hits and anchors are given in twips. A pixel of 0 means
 * that nothing was painted there.
 */
#include "core/drawing/ink.h"
#include "core/drawing/shape_visual.h"

#include "core/base/units.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/adjust_handle.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shown_document_for_tests.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace drawing;

namespace {

/// A document with nothing but a shape tree.
class Page : public ShownDocument {
public:
    Page() { tree = adopt(static_cast<AbstractModel *>(this), new ShapeTree); }

    /// Pixels at 100 %.
    AbstractShape *add(const QRectF &place, unsigned rgb, double degrees = 0, GroupShape *group = nullptr)
    {
        AbstractShape *shape = tree->createIndividualShape(ShapeRect);
        if (group) {
            // A new shape starts as a child of the tree. The extra reference keeps it alive after
            // the tree has let go and before the group holds it.
            shape->incRef();
            tree->removeChild(shape);
            group->addChild(shape);
            shape->decRef();
        }
        // The parameter hides the method of the same name, hence `this`.
        this->place(shape, place, degrees);
        shape->setFill(Fill(Color::fromRgb(rgb)));
        return shape;
    }
    // `space` is the box of the members' coordinates that is stretched over `place`: a space of
    // 100 by 50 in a place of 200 by 100 doubles what lies in it.
    GroupShape *addGroup(const QRectF &place, const QRectF &space, double degrees = 0)
    {
        GroupShape *group = tree->_createGroupShape(-1);
        this->place(group, place, degrees);
        group->setChildOffset(space.topLeft() * TwipsPerPixel * EmuPerTwip);
        group->setChildExtents(space.size() * TwipsPerPixel * EmuPerTwip);
        return group;
    }
    // `place` is the box before the turn, which goes about its centre.
    static void place(AbstractShape *shape, const QRectF &place, double degrees)
    {
        shape->setOffset(place.topLeft() * TwipsPerPixel * EmuPerTwip);
        shape->setExtents(place.size() * TwipsPerPixel * EmuPerTwip);
        shape->setRotation(Angle::fromDegree(degrees));
    }
    // The cast is unchecked: the shape must have a visual of this type in the page's pane.
    ShapeVisual *visual(AbstractShape *shape)
    {
        return static_cast<ShapeVisual *>(shape->getVisual(pane->getContext()));
    }
    QImage painted() { return paint(tree); }

    ShapeTree *tree;
};

struct ShapeVisuals : testing::Test {
    ~ShapeVisuals() override
    {
        // The visuals go while the models they show still exist, and while the page can still name
        // its context.
        page->destroyDataOfView(page->pane->getContext());
        page->decRef();
    }
    Page *page = new Page;
};

}

TEST_F(ShapeVisuals, takeFromTheThemeWhatTheShapeDoesNotSay)
{
    AbstractShape *shape = page->add({ 100, 100, 100, 50 }, 0);
    // add() has given the shape a fill, which would win over that of the style.
    shape->removeFill();
    ShapeStyle style;
    style.setFillReference(StyleMatrixReference(1, Color(Color::Accent1)));
    style.setLineReference(StyleMatrixReference(3, Color::fromRgb(0x0000FF)));
    shape->setStyle(style);
    QImage image = page->painted();
    EXPECT_EQ(qRgb(0x44, 0x72, 0xC4), image.pixel(150, 125));
    EXPECT_EQ(qRgb(0, 0, 255), image.pixel(100, 125));

    // A colour of its own keeps the width of the theme's line.
    Outline red;
    red.setFill(Fill(Color::fromRgb(0xFF0000)));
    shape->setOutline(red);
    // An explicit absence of fill is the shape's own word too and keeps the style's fill out.
    shape->setFill(Fill::No);
    image = page->painted();
    EXPECT_EQ(0u, image.pixel(150, 125));
    EXPECT_EQ(qRgb(255, 0, 0), image.pixel(100, 125));
    // The line is centred on the edge at x = 100, so full red at 99 as well needs a width of at
    // least two pixels. `red` has no width, thus it came from the theme.
    EXPECT_EQ(qRgb(255, 0, 0), image.pixel(99, 125));
}

TEST_F(ShapeVisuals, groupsStretchAndTurnTheirMembers)
{
    // The child space is half as large as the group, and the group stands on its side.
    GroupShape *group = page->addGroup({ 100, 100, 200, 100 }, { 0, 0, 100, 50 }, 90);
    // Doubled, this covers x = 100 to 120 before the group's turn, and y = 50 to 70 after it.
    page->add({ 0, 0, 10, 50 }, 0xFF0000, 0, group);
    AbstractShape *turned = page->add({ 70, 20, 20, 10 }, 0x0000FF, 90, group);
    const QImage image = page->painted();
    // Turned about (200, 150): the left end is up, the whole reaches from y = 50 to 250 and x = 150 to 250.
    EXPECT_EQ(qRgb(255, 0, 0), image.pixel(155, 55));
    EXPECT_EQ(qRgb(255, 0, 0), image.pixel(245, 65));
    EXPECT_EQ(0u, image.pixel(200, 80));
    // The centre (80, 25) doubles to (160, 50), which is (260, 150) on the page, and the group's
    // turn about (200, 150) takes it to (200, 210).
    EXPECT_EQ(qRgb(0, 0, 255), image.pixel(200, 210));

    // Twips of the page go through the group's space and come back.
    ShapeVisual *visual = page->visual(turned);
    // Sides of different lengths would betray a width and height exchanged by one of the quarter
    // turns.
    const QRectF wanted(2000, 2500, 300, 600);
    visual->setAnchorRect(wanted);
    const QRectF got = visual->getAnchorRect();
    EXPECT_NEAR(wanted.x(), got.x(), 1);
    EXPECT_NEAR(wanted.y(), got.y(), 1);
    EXPECT_NEAR(wanted.width(), got.width(), 1);
    EXPECT_NEAR(wanted.height(), got.height(), 1);
}

TEST_F(ShapeVisuals, groupFillSpreadsOverAllMembers)
{
    // Space and place are equal, so members keep the coordinates of the page and the gradient runs
    // from x = 100 to 300.
    GroupShape *group = page->addGroup({ 100, 100, 200, 100 }, { 100, 100, 200, 100 });
    Fill gradient(FillGradient);
    gradient.setStops({ { Color::fromRgb(0), 0 }, { Color::fromRgb(0xFFFFFF), 1 } });
    group->setFill(gradient);
    page->add({ 100, 100, 50, 100 }, 0, 0, group)->setFill(Fill(FillGroup));
    page->add({ 250, 100, 50, 100 }, 0, 180, group)->setFill(Fill(FillGroup));
    const QImage image = page->painted();
    EXPECT_LT(qRed(image.pixel(102, 150)), 50);
    // With a gradient of its own the first member would be nearly white here, at its right edge.
    EXPECT_NEAR(107, qRed(image.pixel(149, 150)), 8); // a quarter of the way, which begins softly
    // If the gradient turned with the member, x = 251 would show the colour of x = 299, almost
    // white and beyond the tolerance.
    EXPECT_NEAR(238, qRed(image.pixel(251, 150)), 8); // turned over, yet in its place
    EXPECT_GT(qRed(image.pixel(297, 150)), 235);
}

TEST_F(ShapeVisuals, effectsOfAGroupLieOnTheWhole)
{
    GroupShape *group = page->addGroup({ 100, 100, 100, 100 }, { 100, 100, 100, 100 });
    page->add({ 100, 100, 100, 100 }, 0xFF0000, 0, group);
    page->add({ 120, 120, 30, 30 }, 0x0000FF, 0, group);
    OuterShadowEffect shadow;
    shadow.color = Color::fromRgb(0x00FF00);
    shadow.distance = 20 * TwipsPerPixel * EmuPerTwip;
    EffectList effects;
    effects.setOuterShadow(shadow);
    group->setEffects(effects);
    const QImage image = page->painted();
    EXPECT_EQ(qRgb(0, 0, 255), image.pixel(135, 135));
    // A shadow of the inner shape alone would reach from x = 140 to 170 and cover this pixel.
    EXPECT_EQ(qRgb(255, 0, 0), image.pixel(160, 135)); // no shadow of the inner shape
    // The shadow of the whole spans x = 120 to 220 and shows to the right of the red edge at 200.
    EXPECT_EQ(qRgb(0, 255, 0), image.pixel(210, 135));
}

TEST_F(ShapeVisuals, showWhereAGroupIsDragged)
{
    GroupShape *group = page->addGroup({ 100, 100, 200, 100 }, { 0, 0, 100, 50 });
    page->add({ 0, 0, 20, 50 }, 0xFF0000, 0, group);
    zpt::ImagePainter painter(400, 300);
    painter.setupPageCoordinate();
    VisualPaintEvent event(&painter, {});
    KDrawingEnvParam environment;
    environment.rubber = true;
    event.setDrawEnvParam(environment);
    // QTransform applies the left factor first: what is drawn from the group's own corner moves by
    // 1500 twips, which is 100 pixels, and then goes to the device.
    event.transStack().push(QTransform::fromTranslate(1500, 0) * painter.transform());
    page->visual(group)->drawSingleVisualRubber(&event, page->visual(group));
    painter.end();
    const QImage image = painter.image();
    // The member takes 20 of 100 units, so 40 of 200 pixels, from x = 100 to 140. It is seen, but
    // only half transparent.
    EXPECT_GT(qAlpha(image.pixel(120, 50)), 0);
    EXPECT_LT(qAlpha(image.pixel(120, 50)), 255);
    // Inside the dragged group's box, but no member lies there.
    EXPECT_EQ(0u, image.pixel(160, 50));
}

TEST_F(ShapeVisuals, areHitWhereTheyAreSeen)
{
    // Turned about its centre (150, 110), it covers x = 140 to 160 and y = 60 to 160. So (150, 70)
    // hits, while (110, 110) would hit only the unturned box.
    AbstractShape *filled = page->add({ 100, 100, 100, 20 }, 0xFF0000, 90);
    AbstractShape *frame = page->add({ 220, 50, 100, 100 }, 0);
    frame->setFill(Fill::No);
    Outline line;
    line.setFill(Fill(Color::fromRgb(0)));
    frame->setOutline(line);
    // A box without width must still be hit within a few pixels: 3 away is near enough, 12 is not.
    AbstractShape *upright = page->add({ 300, 160, 0, 60 }, 0);
    upright->setPresetGeometry(ShapeLine);
    upright->setOutline(line);
    AbstractShape *drawn = page->add({ 400, 50, 100, 100 }, 0);
    ink::Ink circle;
    // The points span the box from corner to corner, and (450, 100) lies halfway, at (500, 500) of
    // the ink. (480, 70) is at (800, 200), off the trace, and misses although the box has a fill
    // from add().
    circle.setTraces({ { { { 0, 0 } }, { { 1000, 1000 } } } }, { 1000, 1000 });
    drawn->mutableInk() = circle;
    const struct {
        double x, y;
        AbstractShape *hit;
    } cases[] = {
        { 450, 100, drawn }, { 480, 70, nullptr }, // where it circles something, that is hit
        { 297, 200, upright }, { 303, 200, upright }, { 312, 200, nullptr },
        { 150, 70, filled }, { 110, 110, nullptr }, { 220, 100, frame }, { 222, 100, frame }, { 270, 100, nullptr },
    };
    AbstractVisual *tree = page->tree->getVisual(page->pane->getContext());
    for (const auto &c : cases) {
        const ZavHitTest hit = tree->hitTest(c.x * TwipsPerPixel, c.y * TwipsPerPixel);
        // A hit names the shape by its IKShape interface, whose address may differ from that of
        // the AbstractShape, so the cast comes before the comparison.
        EXPECT_EQ(c.hit ? static_cast<IKShape *>(c.hit) : nullptr, hit.object) << c.x << ' ' << c.y;
        EXPECT_EQ(c.hit != nullptr, hit.kind == HitShape);
    }
}

/// Each move of the mouse asks.
TEST_F(ShapeVisuals, ofManyPointsAreHitInTime)
{
    QPolygonF scribble, coast;
    for (int i = 0; i < 100000; ++i) {
        // Each step jumps more than 2000 units in x, so long lines cross all over the field.
        scribble.append(QPointF(i * 7919 % 9973, i * 6857 % 9973));
        // The reach swings between 4000 and 4899, which makes a jagged ring.
        const double angle = i * 2 * M_PI / 100000, reach = 4000 + i * 7919 % 900;
        coast.append(QPointF(5000, 5000) + reach * QPointF(std::cos(angle), std::sin(angle)));
    }
    AbstractShape *shape = page->add({ 100, 100, 100, 100 }, 0);
    shape->setFill(Fill::No);
    AbstractVisual *tree = page->tree->getVisual(page->pane->getContext());
    const struct {
        const QPolygonF &points;
        double x, y;
        bool isHit;
    } cases[] = { { scribble, 150, 150, true }, { coast, 150, 150, false }, { coast, 106, 150, true }, { coast, 106, 106, false } };
    // The ring lies about 40 to 50 pixels from the shape's centre: (106, 150) is 44 away and hits,
    // (106, 106) is 62 away and misses.
    for (const auto &c : cases) {
        QPainterPath path;
        path.addPolygon(c.points);
        Geometry2D form;
        form.setPath(path);
        shape->setGeometry2D(form);
        // The visual keeps paths and bounds between questions and has to learn that they are
        // outdated.
        shape->notifyModelChanged(ChangeHint::Geometry);
        // The time includes whatever the first move must build anew for the changed geometry.
        const WorkingTime time;
        for (int move = 0; move < 10; ++move)
            EXPECT_EQ(c.isHit ? static_cast<IKShape *>(shape) : nullptr, tree->hitTest(c.x * TwipsPerPixel, c.y * TwipsPerPixel).object) << c.x << ' ' << c.y;
        EXPECT_LT(time.milliseconds(), 2000) << c.x << ' ' << c.y;
    }
}

/// Only what lies near is traced, but the corners are whole, also where the line closes.
TEST_F(ShapeVisuals, areHitAtTheCornersOfWideLines)
{
    AbstractShape *frame = page->add({ 100, 100, 100, 100 }, 0);
    frame->setFill(Fill::No);
    Outline line;
    line.setFill(Fill(Color::fromRgb(0)));
    // Half of the width lies on either side of the edge, so the left stroke covers x = 80 to 120
    // and the right one 180 to 220.
    line.setWidth(40 * TwipsPerPixel * EmuPerTwip);
    line.setJoinType(JoinMiter);
    frame->setOutline(line);
    AbstractVisual *tree = page->tree->getVisual(page->pane->getContext());
    // The straight strokes end at 100 and 200, so a point such as (94, 94) is covered by the join
    // alone.
    for (const double x : { 94.0, 206.0 }) {
        for (const double y : { 94.0, 206.0 })
            EXPECT_TRUE(tree->hitTest(x * TwipsPerPixel, y * TwipsPerPixel).object) << x << ' ' << y;
    }
    // The opening within the strokes reaches from 120 to 180.
    EXPECT_FALSE(tree->hitTest(150 * TwipsPerPixel, 150 * TwipsPerPixel).object);
}

TEST_F(ShapeVisuals, adjustHandlesReachTheShape)
{
    AbstractShape *shape = page->add({ 100, 100, 100, 100 }, 0);
    shape->setPresetGeometry(ShapeRoundRect);
    const auto source = zbase::queryInterface<IKAdjustHandleSource>(static_cast<IKShape *>(shape));
    zbase::tv_stdptr<IKAdjustHandles> handles;
    ASSERT_EQ(S_OK, source->GetHandles(handles.put()));
    zbase::tv_stdptr<IKAdjustHandle> handle;
    ASSERT_EQ(S_OK, handles->GetHandle(0, handle.put()));
    // A rounded rectangle has a single handle.
    EXPECT_EQ(E_INVALIDARG, handles->GetHandle(1, handle.put()));
    // The failed call was given the same pointer, so the handle is fetched anew.
    handles->GetHandle(0, handle.put());

    auto adjustment = zbase::adoptPtr(zbase::KComObject<KAdjustment>::create());
    ASSERT_EQ(S_OK, adjustment->Init(shape, handle.get()));
    int values[2] = {};
    // 25 of 100 pixels, in hundred-thousandths of the side, is 25000.
    handle->GetValues({ 25 * TwipsPerPixel, 0 }, { 100 * TwipsPerPixel, 100 * TwipsPerPixel }, values);
    EXPECT_EQ(25000, values[0]);
    adjustment->SetAdjustHandlePos(values[0], values[1]);
    EXPECT_EQ(25000, shape->geometry2D().constData()->adjustValues()[0].second);
}

// Paints a shape in a turned or flipped group, then the same shape alone at the equivalent place,
// and expects equal images. Shadow and gradient do not rotate with the shape, so both must ignore
// the group's turn as well.
TEST_F(ShapeVisuals, whatStaysInPlaceDoesSoInTurnedGroupsToo)
{
    const struct {
        double turn;
        bool across, down;
    } cases[] = { { 90, false, false }, { 30, true, false }, { 0, false, true }, { 200, true, true } };
    for (const auto &c : cases) {
        GroupShape *group = page->addGroup({ 100, 100, 200, 100 }, { 0, 0, 200, 100 }, c.turn);
        group->setHorizontalFlipped(c.across);
        group->setVerticalFlipped(c.down);
        AbstractShape *shape = page->add({ 60, 20, 80, 40 }, 0xFF0000, 20, group);
        OuterShadowEffect shadow;
        shadow.color = Color::fromRgb(0x0000FF);
        shadow.distance = 15 * TwipsPerPixel * EmuPerTwip;
        shadow.rotateWithShape = false;
        EffectList effects;
        effects.setOuterShadow(shadow);
        shape->setEffects(effects);
        Fill fill(FillGradient);
        fill.setStops({ { Color::fromRgb(0x00FF00), 0 }, { Color::fromRgb(0xFF0000), 1 } });
        fill.setLinearAngle(PositiveFixedAngle());
        fill.setRotateWithShape(false);
        shape->setFill(fill);
        const QImage inGroup = page->painted();
        // Must be worked out before the group is removed, since it reads both the group and its
        // member.
        const Transform2D outside = placeOutside(*group, *shape->transform2D());
        AbstractShape *alone = page->add({}, 0);
        alone->setTransform2D(outside);
        alone->setEffects(effects);
        alone->setFill(fill);
        page->tree->removeChild(group);
        const QImage ungrouped = page->painted();
        int differing = 0;
        for (int y = 0; y < inGroup.height(); ++y) {
            for (int x = 0; x < inGroup.width(); ++x)
                differing += std::abs(qBlue(inGroup.pixel(x, y)) - qBlue(ungrouped.pixel(x, y))) > 64
                    || std::abs(qGreen(inGroup.pixel(x, y)) - qGreen(ungrouped.pixel(x, y))) > 64;
        }
        // Blue tells of the shadow and green of the gradient. A few pixels may differ along
        // smoothed edges.
        EXPECT_LT(differing, 40) << c.turn;
        // The next case starts with an empty tree again.
        page->tree->removeChild(alone);
    }
}

// Nests four groups and compares the turn and flips that the shape reports with its real
// transform. A flip reverses the sense of all turns inside it, so the angles cannot simply be
// added.
TEST_F(ShapeVisuals, turnAsTheGroupsAroundThemDo)
{
    GroupShape *group = nullptr;
    for (const auto &[turn, across] : { std::pair { 20, false }, { 30, true }, { 50, true }, { 70, true } }) {
        GroupShape *inner = page->addGroup({ 0, 0, 200, 200 }, { 0, 0, 200, 200 }, turn);
        inner->setHorizontalFlipped(across);
        if (group) {
            // Keeps the group alive on its way from the tree into the outer group.
            const ObjectRef<AbstractShape> held(inner);
            page->tree->removeChild(inner);
            group->addChild(inner);
        }
        group = inner;
    }
    const ShapeVisual *shape = page->visual(page->add({ 60, 20, 80, 40 }, 0, 15, group));
    const QTransform seen = shape->calcTransFromCurrent2Layer();
    // Points are flipped first and then turned. With that order at every level the angles give 20
    // + 30 - 50 + 70 - 15 = 55 degrees and one flip across remains.
    const QTransform told = QTransform().rotate(shape->rotation()).scale(shape->horizontalFlip() ? -1 : 1, shape->verticalFlip() ? -1 : 1);
    EXPECT_NEAR(seen.m11(), told.m11(), 1e-6);
    EXPECT_NEAR(seen.m12(), told.m12(), 1e-6);
}
