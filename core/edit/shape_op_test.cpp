/*
 * Runs the arranging operators on shapes of a test document and checks what comes out: by a
 * picture of what is seen, by the order of the tree's children or by the edges of the shapes. The
 * Arranging fixture packs shapes into a range and fetches an operator from the control; several
 * tests then undo the steps and expect the former state. The MergedAreas tests need no document:
 * they hand plain painter paths to AreaWork or regionsOf and check areas, closed outlines and when
 * the work is given up.
 */
#include "core/edit/docking.h"
#include "core/edit/grouping.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/area_work.h"
#include "core/edit/regions.h"
#include "core/paint/painter_ext.h"

#include <gtest/gtest.h>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

struct Arranging : testing::Test, EditedDocument {
    tv_stdptr<IKShapeRange> range(std::initializer_list<AbstractShape *> shapes)
    {
        tv_stdptr<IKShapeRange> r;
        document->tree->CreateShapeRange(r.put());
        for (AbstractShape *shape : shapes)
            r->AddShape(shape, -1, 0);
        return r;
    }
    QImage picture()
    {
        zpt::ImagePainter painter(960, 720);
        painter.setupPageCoordinate();
        control->getVisual()->paint(&painter, KDrawingEnvParam());
        return painter.image();
    }
    template <class I> tv_stdptr<I> op(HRESULT (IKShapeOp::*getter)(I **))
    {
        tv_stdptr<I> answer;
        (control->getShapeOp()->*getter)(answer.put());
        return answer;
    }
};

/// Share of pixels that differ clearly.
double difference(const QImage &a, const QImage &b)
{
    // Alpha and red are compared, and a step of up to 64, as on a smoothed edge, doesn't count.
    // The pictures must have the same size, since b is read at the places of a. With 960 x 720
    // pixels a limit of 0.001 lets 691 of them differ.
    int different = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            different += qAbs(qAlpha(a.pixel(x, y)) - qAlpha(b.pixel(x, y))) > 64
                || qAbs(qRed(a.pixel(x, y)) - qRed(b.pixel(x, y))) > 64;
    return double(different) / (a.width() * a.height());
}

}

TEST_F(Arranging, groupingAndUngroupingChangeNothingToSee)
{
    AbstractShape *arrow = add(ShapeRightArrow, { 1000, 1000, 3000, 1500 });
    arrow->setRotation(Angle::fromDegree(25));
    AbstractShape *box = add(ShapeRtTriangle, { 3000, 3000, 2000, 3000 });
    box->setVerticalFlipped(true);
    for (AbstractShape *shape : { arrow, box })
        shape->setFill(Fill(Color::fromRgb(0xC02020)));
    const QImage before = picture();

    const auto grouping = op(&IKShapeOp::GetGroupOp);
    tv_stdptr<IKShape> group;
    int id = 0;
    RECT place;
    ASSERT_EQ(S_OK, grouping->Group(range({ arrow, box }).get(), group.put(), &place, &id));
    EXPECT_LT(difference(before, picture()), 0.001);
    EXPECT_EQ(int(shapeOf(group.get())->id()), id);
    EXPECT_EQ(1, document->tree->childCount());

    // The group is turned and mirrored as a whole; taken apart, its members stay where they are seen.
    shapeOf(group.get())->setRotation(Angle::fromDegree(40));
    shapeOf(group.get())->setHorizontalFlipped(true);
    // The setters change the model without an operator, so the visual is told here that its
    // geometry is out of date before the picture is taken.
    control->visualOf(shapeOf(group.get()))->markGeometryDirty();
    const QImage turned = picture();
    // Without a visible turn the comparison after Ungroup would prove nothing.
    EXPECT_GT(difference(before, turned), 0.01);
    auto members = range({ shapeOf(group.get()) });
    ASSERT_EQ(S_OK, grouping->Ungroup(members.get(), nullptr));
    EXPECT_LT(difference(turned, picture()), 0.001);
    LONG count = 0;
    members->GetShapeCount(&count);
    EXPECT_EQ(2, count);

    document->tool->Undo(0, 2);
    EXPECT_EQ(arrow, document->tree->childAt(0));
    EXPECT_LT(difference(before, picture()), 0.001);
}

// "Delete" right after it took away a variant that people had put aside.
TEST_F(Arranging, whatIsHiddenInAGroupStaysHiddenAndUnselected)
{
    AbstractShape *seen = add(ShapeRightArrow, { 1000, 1000, 3000, 1500 }), *aside = add(ShapeRtTriangle, { 3000, 3000, 2000, 3000 });
    const auto grouping = op(&IKShapeOp::GetGroupOp);
    // First one member is hidden: the other alone comes back in the range, so the count is 1. Then
    // the group itself is hidden: this passes to both members and the range ends up empty.
    for (const bool isWhole : { false, true }) {
        tv_stdptr<IKShape> group;
        int id = 0;
        RECT place;
        ASSERT_EQ(S_OK, grouping->Group(range({ seen, aside }).get(), group.put(), &place, &id));
        (isWhole ? shapeOf(group.get()) : aside)->setHidden(true);
        auto members = range({ shapeOf(group.get()) });
        ASSERT_EQ(S_OK, grouping->Ungroup(members.get(), nullptr));
        LONG count = 0;
        members->GetShapeCount(&count);
        EXPECT_EQ(isWhole ? 0 : 1, count);
        EXPECT_EQ(isWhole, seen->isHidden());
        aside->setHidden(false);
    }
}

TEST_F(Arranging, deletedShapesMakeNoGroup)
{
    const QList<AbstractShape *> gone { add(ShapeRect, { 0, 0, 1000, 1000 }), add(ShapeRect, { 2000, 0, 1000, 1000 }) };
    // The references keep the removed shapes alive, as canGroup still gets them as bare pointers.
    const std::vector<ObjectRef<AbstractShape>> held(gone.begin(), gone.end());
    for (AbstractShape *shape : gone)
        document->tree->removeChild(shape);
    EXPECT_FALSE(canGroup(gone));
}

TEST_F(Arranging, groupsWithConnectorsMirrorTheirMembers)
{
    AbstractShape *arrow = add(ShapeRightArrow, { 1000, 1000, 3000, 1500 }), *box = add(ShapeRtTriangle, { 3000, 3000, 2000, 3000 });
    AbstractShape *line = add(ShapeBentConnector3, { 4000, 1700, 1500, 2000 });
    arrow->setRotation(Angle::fromDegree(25));
    for (AbstractShape *shape : { arrow, box })
        shape->setFill(Fill(Color::fromRgb(0xC02020)));
    tv_stdptr<IKShape> inner, outer;
    const auto grouping = op(&IKShapeOp::GetGroupOp);
    ASSERT_EQ(S_OK, grouping->Group(range({ arrow, line }).get(), inner.put(), nullptr, nullptr));
    ASSERT_EQ(S_OK, grouping->Group(range({ shapeOf(inner.get()), box }).get(), outer.put(), nullptr, nullptr));
    AbstractShape *group = shapeOf(outer.get());
    group->setRotation(Angle::fromDegree(40));
    for (const bool across : { true, false }) {
        mirrorShape(group, across);
        control->visualOf(group)->markGeometryDirty();
        const QImage whole = picture();
        mirrorShape(group, across);
        line->setStartConnection({ box->id(), 0 });
        mirrorShape(group, across);
        control->visualOf(group)->markGeometryDirty();
        EXPECT_LT(difference(whole, picture()), 0.001);
        // Two mirrorings without a connection cancel each other out, so a flag set here could only
        // come from the third one, made with the line docked. That one has to mirror the members
        // and leave the group's own flags alone.
        EXPECT_FALSE(group->horizontalFlipped() || group->verticalFlipped());
        line->removeStartConnection();
    }
}

TEST_F(Arranging, linesLieBetweenTheirEndsInTurnedGroups)
{
    AbstractShape *leg = add(ShapeLine, { 1000, 1000, 1000, 2000 }), *head = add(ShapeEllipse, { 1000, 200, 800, 800 });
    tv_stdptr<IKShape> group;
    ASSERT_EQ(S_OK, op(&IKShapeOp::GetGroupOp)->Group(range({ leg, head }).get(), group.put(), nullptr, nullptr));
    const QPointF begin(3000, 2500), end(2200, 4000);
    for (const int turn : { 0, 30, 90 }) {
        shapeOf(group.get())->setRotation(Angle::fromDegree(turn));
        control->visualOf(shapeOf(group.get()))->markGeometryDirty();
        ShapeVisual *visual = control->visualOf(leg);
        placeLine(visual, begin, end);
        // The local origin has to land on begin and the opposite corner on end, so the direction
        // counts and not just the box: end lies to the left of begin, 2200 against 3000.
        const QTransform seen = visual->calcTransFromCurrent2Layer();
        EXPECT_LT((seen.map(QPointF()) - begin).manhattanLength(), 3) << turn;
        EXPECT_LT((seen.map(QPointF(visual->rect().width(), visual->rect().height())) - end).manhattanLength(), 3) << turn;
    }
}

TEST_F(Arranging, orderMovesWithoutOvertaking)
{
    AbstractShape *a = add(ShapeRect, { 0, 0, 1, 1 }), *b = add(ShapeRect, { 0, 0, 1, 1 }),
                  *c = add(ShapeRect, { 0, 0, 1, 1 }), *d = add(ShapeRect, { 0, 0, 1, 1 });
    const auto order = [&] {
        QString text;
        for (int i = 0; i < 4; ++i) {
            AbstractShape *s = document->tree->childAt(i);
            text += s == a ? 'a' : s == b ? 'b' : s == c ? 'c' : 'd';
        }
        return text;
    };
    // Index 0 is the bottom. Shapes of a range keep their order among themselves, whatever order
    // they were added in: b and a come to the top as "ab". From cdab, sending a and d backward
    // gives dacb: d passes c, then a passes c.
    const auto z = op(&IKShapeOp::GetZOrderOp);
    z->BringToFront(range({ b, a }).get());
    EXPECT_EQ(QStringLiteral("cdab"), order());
    z->BringForward(range({ a, b }).get()); // at the top already
    EXPECT_EQ(QStringLiteral("cdab"), order());
    z->SendBackward(range({ a, d }).get());
    EXPECT_EQ(QStringLiteral("dacb"), order());
    z->SendToBack(range({ b, c }).get());
    EXPECT_EQ(QStringLiteral("cbda"), order());
    document->tool->Undo(0, 4);
    EXPECT_EQ(QStringLiteral("abcd"), order());
}

TEST_F(Arranging, alignAndDistributeGoByWhatIsSeen)
{
    AbstractShape *a = add(ShapeRect, { 1000, 1000, 1000, 1000 });
    AbstractShape *b = add(ShapeRect, { 3000, 2000, 4000, 1000 });
    b->setRotation(Angle::fromDegree(90)); // stands upright: 4500 to 5500
    AbstractShape *c = add(ShapeRect, { 8000, 5000, 2000, 2000 });
    const auto align = op(&IKShapeOp::GetAlignOp);
    // The leftmost seen edge is that of a, at 1000. The upright b is 1000 wide as seen, so to
    // begin there its unturned rectangle has to begin at -500.
    align->Align(range({ a, b, c }).get(), AlignLefts, 0, {});
    for (AbstractShape *shape : { a, b, c })
        EXPECT_NEAR(1000, seen(shape).left(), 1);
    document->tool->Undo(0, 1);

    align->Align(range({ a }).get(), AlignCenters, 0, {}); // alone: on the page
    EXPECT_NEAR(7200, seen(a).center().x(), 1);
    document->tool->Undo(0, 1);

    AbstractShape *line = add(ShapeStraightConnector1, { 2000, 1500, 6000, 100 });
    line->setConnector(true);
    line->setStartConnection({ a->id(), 3 }); // it follows and takes no room
    // Between a, which ends at 2000, and c, which begins at 8000, there are 6000; b takes 1000,
    // which leaves two gaps of 2500. So b already stands right at 4500 and would be pushed away if
    // the docked line were counted. Places decide, not the order in the range.
    op(&IKShapeOp::GetDistributeOp)->Distribute(range({ c, line, a, b }).get(), DistributeHorizontally, 0, {});
    EXPECT_NEAR(1000, seen(a).left(), 1);
    EXPECT_NEAR(8000, seen(c).left(), 1);
    EXPECT_NEAR(seen(b).left() - seen(a).right(), seen(c).left() - seen(b).right(), 2);
}

// Nobody waits for hours: people may have to merge simpler shapes.
TEST(MergedAreas, areGivenUpWhereLinesCrossTooOften)
{
    const auto scribble = [](int lines) {
        QPainterPath path;
        for (int i = 0; i < lines; ++i) // from side to side, so that each crosses most others
            path.lineTo(i % 2 * 10000, i * 7919 % 10007);
        return path;
    };
    QPainterPath letters;
    // Circles of 80 at a distance of 100, in 60 columns and 50 rows: very many elements, but each
    // meets only the few next to it in the moved copy. So crossings decide about giving up, not
    // the size of the path.
    for (int i = 0; i < 3000; ++i)
        letters.addEllipse(i % 60 * 100, i / 60 * 100, 80, 80);
    const struct { QPainterPath path; bool isGivenUp; } cases[] = { { scribble(60), false }, { scribble(2000), true }, { letters, false } };
    for (const auto &c : cases) {
        AreaWork work;
        // Work that is given up yields an empty path; isGivenUp() tells why it is empty.
        EXPECT_NE(c.isGivenUp, !work.united(c.path, c.path.translated(30, 40)).isEmpty());
        EXPECT_EQ(c.isGivenUp, work.isGivenUp()) << c.path.elementCount();
    }
}

TEST(MergedAreas, keepWhatTouchesOnTurnedEdges)
{
    // Sums the cross products along each outline, which gives its area with a sign by direction,
    // so holes that run the other way are taken off. Each outline must end on its first point, as
    // no closing edge is added.
    const auto sizeOf = [](const QPainterPath &path) {
        double all = 0;
        for (const QPolygonF &outline : path.toSubpathPolygons()) {
            for (int i = 0; i + 1 < outline.size(); ++i)
                all += (outline[i].x() * outline[i + 1].y() - outline[i + 1].x() * outline[i].y()) / 2;
        }
        return std::abs(all);
    };
    int lost = 0;
    for (int i = 0; i < 400; ++i) { // a small one that lies on an edge of a large one, as two shapes that were turned in a group
        QPainterPath large, small;
        large.addRect(0, 0, 4535, 1134);
        small.addRect(0, 0, 2835, 567);
        const QTransform place = QTransform::fromTranslate(2800 + i * 7.3, 3900 + i * 1.7).rotate(30);
        const QPointF corner = place.map(QPointF(3969, 0));
        // Into the turned place and back: in exact numbers the small one would lie on the edge y =
        // 0 of the large one, but rounding can leave it a hair off. The changing offset gives
        // other numbers to round.
        const QTransform other = QTransform::fromTranslate(corner.x(), corner.y()).rotate(30) * place.inverted();
        AreaWork work;
        // United, the area is 5142690 + 2269 * 567 = 6429213; subtracted, it is 5142690 - 566 *
        // 567 = 4821768. A miss of 5000 is about a thousandth, far less than a lost part would be.
        lost += std::abs(sizeOf(work.united(large, other.map(small))) - (4535 * 1134 + (3969 + 2835 - 4535) * 567)) > 5000;
        lost += std::abs(sizeOf(work.subtracted(large, other.map(small))) - (4535 * 1134 - (4535 - 3969) * 567)) > 5000;
    }
    EXPECT_EQ(0, lost);
}

TEST(MergedAreas, haveALineAllAround)
{
    QPainterPath island, half;
    island.addPolygon(QVector<QPointF> { { 454, 120 }, { 2382, 0 }, { 2948, 1815 }, { 1021, 3068 }, { 0, 1708 }, { 454, 120 } });
    half.addRect(1475, -340, 2155, 3742);
    AreaWork work;
    const std::vector<PainterPathWithDepth> regions = regionsOf({ island, half }, work);
    // The left of the island, what both cover, and the rest of the half, which reaches around the
    // island in one piece.
    ASSERT_EQ(3u, regions.size());
    for (const PainterPathWithDepth &region : regions) {
        for (const QPolygonF &outline : smoothPolylines(region.path).toSubpathPolygons())
            EXPECT_TRUE(outline.isClosed()) << region.depth;
    }
}
