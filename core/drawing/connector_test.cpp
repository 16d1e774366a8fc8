/*
 * Joins two shapes by a line, moves, turns, groups, reshapes or deletes the shapes, and compares
 * the ends of the drawn line with the connection sites. Both sides of a comparison are mapped to
 * the page first, so that groups and rotation count. A line follows a moved shape when
 * KConnectHelper2::UpdateAllConnections runs, and a changed form when the scope of a
 * KConnectionSiteKeeper ends. What happens within the scope of a TestStep is undone and redone as
 * one.
 */
#include "core/drawing/connector.h"

#include "core/base/units.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape_place.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

using namespace drawing;

namespace {

// EMUs, in which shapes are placed. The tolerance of 1000 below is about 0.03 mm, so it forgives
// rounding but no wrong site.
constexpr double Cm = 360000;

/// The line as its geometry draws it, on the page.
std::vector<QPointF> drawn(const AbstractShape &connector)
{
    const PathItemList paths = connector.geometry2D().paths(connector.extents());
    const QTransform transform = ownToPage(connector);
    std::vector<QPointF> points;
    // value(0) gives an empty path where the geometry has none, so the result is empty then. Tests
    // that call front() or back() rely on at least one point.
    for (int i = 0; i < paths.value(0).path.elementCount(); ++i)
        points.push_back(transform.map(QPointF(paths[0].path.elementAt(i))));
    return points;
}

QPointF site(const AbstractShape &shape, int index)
{
    // The index isn't checked: it has to be below the number of sites that this form has.
    const QPointF own = shape.geometry2D().connectionSites(shape.extents())[index].point;
    return ownToPage(shape).map(own);
}

double distance(const QPointF &a, const QPointF &b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

}

/// Wherever the shapes lie: the line starts and ends at its sites, runs along the axes, and leaves each shape outwards.
TEST(Connector, elbowsReachTheirSites)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    // The fixed seed gives the same 2000 cases in each run, so the number in a failure's message
    // finds its case again.
    std::mt19937 engine(3);
    const auto random = [&](int n) { return int(engine() % unsigned(n)); };
    AbstractShape *a = document->add(ShapeRect, { 10 * Cm, 8 * Cm, 3 * Cm, 2 * Cm });
    AbstractShape *b = document->add(ShapeRect, { 0, 0, 2 * Cm, 2 * Cm });
    AbstractShape *line = document->add(ShapeBentConnector3, {});
    line->setConnector(true);
    for (int i = 0; i < 2000; ++i) {
        // Offsets go from 0 to 19 cm and from 0 to 15 cm, so b also comes to lie across a, which
        // covers 10 to 13 cm by 8 to 10 cm. Braces are evaluated from left to right, which keeps
        // the order of the random numbers fixed.
        b->setOffset({ random(20) * Cm, random(16) * Cm });
        // Quarter turns keep the sides parallel to the axes. With others, the box that isInside()
        // maps would be larger than the shape.
        b->setRotation(random(4) * 90 * Angle::PerDegree);
        b->setHorizontalFlipped(random(2));
        const int from = random(4), to = random(4);
        ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, from, b, to));
        const std::vector<QPointF> points = drawn(*line);
        ASSERT_GE(points.size(), 2u);
        const std::string what =
            "case " + std::to_string(i) + " from " + std::to_string(from) + " to " + std::to_string(to);
        EXPECT_LT(distance(site(*a, from), points.front()), 1000) << what;
        EXPECT_LT(distance(site(*b, to), points.back()), 1000) << what;
        for (size_t p = 1; p < points.size(); ++p) {
            const QPointF step = points[p] - points[p - 1];
            // The smaller part of a step must be about 0: (500000, 3) runs along an axis, (5000,
            // 5000) is slanted and fails.
            EXPECT_LT(std::min(std::fabs(step.x()), std::fabs(step.y())), 1000) << what;
        }
        // Looks 5000 ahead from the line's end, against a box that is 2000 smaller on each side. A
        // line that goes left from a's right side at 4680000 is looked up at 4675000, within the
        // box's edge at 4678000, and counts as inside. One that leaves outwards or runs along the
        // side doesn't. The lower limit of 1.0 avoids a division by zero if both points are the
        // same.
        const auto isInside = [](const AbstractShape &shape, const QPointF &near, const QPointF &next) {
            const QRectF box =
                ownToParent(shape).mapRect(QRectF(QPointF(), shape.extents())).adjusted(2000, 2000, -2000, -2000);
            return box.contains(near + (next - near) / std::max(1.0, distance(near, next)) * 5000);
        };
        EXPECT_FALSE(isInside(*a, points.front(), points[1])) << what;
        EXPECT_FALSE(isInside(*b, points.back(), points[points.size() - 2])) << what;
        // Stops at the first wrong case, as otherwise thousands of messages might follow.
        if (testing::Test::HasFailure())
            return;
    }
}

TEST(Connector, followsItsShapesIntoGroups)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    AbstractShape *a = document->add(ShapeRect, { 0, 0, 2 * Cm, 2 * Cm });
    AbstractShape *b = document->add(ShapeEllipse, { 6 * Cm, 0, 2 * Cm, 2 * Cm });
    AbstractShape *line = document->add(ShapeStraightConnector1, { 0, 0, Cm, Cm });
    line->setConnector(true);
    // Site 3 of a rectangle is its right one, site 2 of an ellipse its left one, so the line
    // crosses the gap between the two.
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, 3, b, 2));
    GroupShape *group = document->tree->_createGroupShape(-1);
    group->AddShape(b);
    group->fitToChildren();
    {
        // The update belongs to the same step as the group's change. That way, undoing it takes
        // the line back, too, without another update.
        TestStep step(*document.get());
        group->setOffset({ 6 * Cm, 5 * Cm });
        group->setExtents({ 4 * Cm, 4 * Cm });
        group->setRotation(90 * Angle::PerDegree);
        KConnectHelper2::UpdateAllConnections(group);
    }
    EXPECT_LT(distance(site(*a, 3), drawn(*line).front()), 10);
    EXPECT_LT(distance(site(*b, 2), drawn(*line).back()), 10);
    // Kept to prove that undoing really moves the line; the distance alone wouldn't show that.
    const QRectF place = line->transform2D()->rect();
    document->tool->Undo(0, 1);
    EXPECT_NE(place, line->transform2D()->rect());
    EXPECT_LT(distance(site(*b, 2), drawn(*line).back()), 10) << "undone with the shape";

    const QPointF left = site(*b, 2);
    {
        // No update is called after this scope, so the keeper's end has to find the site of the
        // new form that lies where the old one was. For the ellipse's left site 2 that is site 1
        // of the rectangle.
        const KConnectionSiteKeeper keeper(b);
        b->setPresetGeometry(ShapeRect);
    }
    EXPECT_EQ(1, ConnectionData(line).endSite()) << "of the other form";
    EXPECT_LT(distance(left, drawn(*line).back()), 10);
    // Leaves the line with one shape that is still there. The update must not give up on account
    // of the other.
    document->tree->removeChild(a);
    KConnectHelper2::UpdateAllConnections(group);
    EXPECT_LT(distance(site(*b, 1), drawn(*line).back()), 10) << "one end is enough";
}

TEST(Connector, staysAtCornersInStretchedGroups)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    AbstractShape *a = document->add(ShapeRect, { 0, 6 * Cm, 2 * Cm, 2 * Cm });
    AbstractShape *b = document->add(ShapeHexagon, { 6 * Cm, 0, 2 * Cm, 2 * Cm });
    AbstractShape *line = document->add(ShapeStraightConnector1, { 0, 0, Cm, Cm });
    line->setConnector(true);
    constexpr int TopLeftCorner = 4;
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, 0, b, TopLeftCorner));
    GroupShape *group = document->tree->_createGroupShape(-1);
    group->AddShape(b);
    group->fitToChildren();
    // The group grows from 2 to 8 cm in width while its height stays, and b with it. The hexagon's
    // slanted part keeps to the shorter side, so its corner remains 0.5 cm from the left, at 6.5
    // cm. Merely stretching the old place by 4 would give 8 cm.
    group->setExtents({ 8 * Cm, 2 * Cm });
    KConnectHelper2::UpdateAllConnections(group);
    EXPECT_LT(distance({ 6.5 * Cm, 0 }, drawn(*line).back()), 10);
}

TEST(Connector, endsStayWhenPointsAreEdited)
{
    // In cm, the box covers 6 to 8 by 2 to 4. Dragging its bottom left corner to (5, 5) makes the
    // shape grow to the left and downwards.
    const QRectF box(6 * Cm, 2 * Cm, 2 * Cm, 2 * Cm), grown(5 * Cm, 2 * Cm, 3 * Cm, 3 * Cm);
    const QPointF draggedCorner = grown.bottomLeft();
    // Where the line has to end. The sites at (7, 2) and (8, 3) are on sides that nobody touched
    // and stay. The left one at (6, 3) goes to the corner (6, 2), 1 cm away, rather than to (5,
    // 5), which is 2.2 cm away; likewise (7, 4) goes to (8, 4). The triangle's site is the dragged
    // corner itself and goes with it.
    const struct { PresetShapeType form; int site; QPointF end; } cases[] = {
        { ShapeRect, 0, { 7 * Cm, 2 * Cm } }, { ShapeRect, 1, box.topLeft() }, { ShapeRect, 2, box.bottomRight() }, { ShapeRect, 3, { 8 * Cm, 3 * Cm } },
        { ShapeRtTriangle, 2, draggedCorner },
    };
    for (const auto &c : cases) {
        const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
        AbstractShape *a = document->add(ShapeRect, { 0, 12 * Cm, 2 * Cm, 2 * Cm }), *b = document->add(c.form, box);
        AbstractShape *line = document->add(ShapeBentConnector3, {});
        line->setConnector(true);
        ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, 0, b, c.site));
        const std::vector<QPointF> before = drawn(*line);
        {
            // Form, offset and extents change together within the scope. In between they don't fit
            // each other, so the line is looked at afterwards.
            const KConnectionSiteKeeper keeper(b);
            Geometry2D form;
            QPainterPath path;
            path.addPolygon(QPolygonF({ box.topLeft(), box.topRight(), box.bottomRight(), draggedCorner }));
            path.closeSubpath();
            // Paths of a geometry are in twips, shapes in EMUs.
            form.setPath(QTransform::fromScale(1 / EmuPerTwip, 1 / EmuPerTwip).map(path));
            b->setGeometry2D(form);
            b->setOffset(grown.topLeft());
            b->setExtents(grown.size());
        }
        EXPECT_LT(distance(c.end, drawn(*line).back()), 1000) << c.form << ' ' << c.site;
        // True for the two ends that stay. For the others the way may need another number of
        // bends.
        if (c.end == before.back()) {
            EXPECT_EQ(before.size(), drawn(*line).size()) << "it still comes from outside";
        }
    }
}

TEST(Connector, keepsItsBendsWhenAllIsMoved)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    AbstractShape *a = document->add(ShapeRect, { 4 * Cm, 0, 2 * Cm, 2 * Cm });
    AbstractShape *b = document->add(ShapeRect, { 4 * Cm, 6 * Cm, 2 * Cm, 2 * Cm });
    AbstractShape *line = document->add(ShapeBentConnector3, {});
    line->setConnector(true);
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, 1, b, 1)); // round their left sides
    const Geometry2D found = line->geometry2D();
    Geometry2D bent = found;
    // Pushes the middle piece twice as far out, as somebody does who drags it.
    bent.setAdjustValue("adj1", found.constData()->adjustValues().front().second * 2);
    line->setGeometry2D(bent);
    // Both move by the same distance, so the way between them is as before and the geometry must
    // remain equal, bend included.
    for (AbstractShape *shape : { a, b })
        shape->setOffset(shape->offset() + QPointF(3 * Cm, Cm));
    KConnectHelper2::UpdateAllConnections(document->tree);
    EXPECT_EQ(bent, line->geometry2D());
    EXPECT_LT(distance(site(*b, 1), drawn(*line).back()), 1000);
    // Now the shapes lie differently to each other, and the old bend can't simply be kept.
    b->setOffset(b->offset() + QPointF(4 * Cm, 0));
    KConnectHelper2::UpdateAllConnections(document->tree);
    EXPECT_NE(bent, line->geometry2D()) << "it goes round them anew";
    const auto leftmost = [line] {
        double left = 1e12;
        for (const QPointF &point : drawn(*line))
            left = std::min(left, point.x());
        return left;
    };
    const double own = leftmost();
    EXPECT_LT(own, site(*a, 1).x() - Cm) << "as far out as it was drawn";

    // A line that nobody bent stays close, wherever its shapes went meanwhile.
    ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, a, 1, b, 1));
    const double close = leftmost();
    EXPECT_LT(own + Cm / 2, close);
    // These add up to 0, so b ends where it began and the line must, too. If each update took over
    // the distance of the one before, the line would drift outwards.
    for (const double x : { -9.0, 3.0, 5.0, 1.0 }) {
        b->setOffset(b->offset() + QPointF(x * Cm, 0));
        KConnectHelper2::UpdateAllConnections(document->tree);
    }
    EXPECT_LT(std::fabs(leftmost() - close), 1000);
}

TEST(Connector, movesWithItsShapesAmongThousandsOfOthers)
{
    // The loop below makes 20000 updates. If each looked through all 16000 lines, that would be
    // 320 million visits, too many for the time allowed.
    constexpr int Shapes = 4000, Lines = 4 * Shapes;
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    std::vector<AbstractShape *> all;
    for (int i = 0; i < Shapes; ++i)
        all.push_back(document->add(ShapeRect, { i % 60 * Cm, i / 60 * Cm, Cm / 2, Cm / 2 }));
    for (int i = 0; i < Lines; ++i) {
        AbstractShape *line = document->add(ShapeStraightConnector1, {});
        line->setConnector(true);
        line->setStartConnection({ all[size_t(i % Shapes)]->id(), 3 });
        // 7 and 4000 have no common factor, so each shape gets four ends as well as four starts.
        // For i = 0, 2000 and so on, both are at the same shape.
        line->setEndConnection({ all[size_t(i * 7 % Shapes)]->id(), 1 });
        all.push_back(line);
    }
    const WorkingTime time;
    for (AbstractShape *shape : all)
        KConnectHelper2::UpdateAllConnections(shape);
    EXPECT_LT(time.milliseconds(), 4000);

    // Whoever docks elsewhere follows that shape from then on.
    AbstractShape *line = all.back(), *other = all.front();
    line->setStartConnection({ other->id(), 0 });
    other->setOffset({ 70 * Cm, 5 * Cm });
    KConnectHelper2::UpdateAllConnections(other);
    EXPECT_LT(distance(drawn(*line).front(), site(*other, 0)), 1);
}

// The history forgets deleted shapes after some steps, and with them who had their ids.
TEST(Connector, staysWhereItIsWhenItsShapeIsForgotten)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    AbstractShape *shape = document->add(ShapeRect, { 0, 0, 2 * Cm, 2 * Cm }), *line = document->add(ShapeStraightConnector1, {});
    line->setConnector(true);
    line->setStartConnection({ shape->id(), 0 });
    {
        TestStep step(*document.get());
        document->tree->removeChild(shape);
    }
    // Without history nothing holds the removed shape any more, and its id could be free.
    document->tool->ResetUndo();
    // If a new shape got the id that the line still names, the line would jump to a stranger.
    for (int i = 0; i < 3; ++i)
        EXPECT_NE(line->startConnection().shapeId, document->add(ShapeRect, { 9 * Cm, 9 * Cm, Cm, Cm })->id());
}

TEST(Connector, isKnownOnlyWhileItIsThere)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    document->add(ShapeRect, { 0, 0, 2 * Cm, 2 * Cm });
    EXPECT_TRUE(document->tree->connectors().empty());
    AbstractShape *line = nullptr;
    {
        TestStep step(*document.get());
        line = document->tree->createIndividualShape(ShapeStraightConnector1);
        line->setConnector(true);
    }
    // The same pointer is expected after redoing: the shape comes back itself, not as a copy.
    const std::vector<AbstractShape *> one { line };
    // The second round shows that redoing leaves the list fit to be undone again.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(one, document->tree->connectors());
        document->tool->Undo(0, 1);
        EXPECT_TRUE(document->tree->connectors().empty());
        document->tool->Redo(0, 1);
    }
}
