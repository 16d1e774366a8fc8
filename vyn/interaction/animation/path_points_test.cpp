/*
 * Checks the editing of motion paths and the reading of their text. Most cases read a path from
 * text, change it by point or segment number and compare the text that comes out, so a failure
 * shows the whole path. The steps within a test build on each other.
 */
#include "vyn/interaction/animation/path_points.h"

#include "vyn/animation/model/motion_path.h"

#include <gtest/gtest.h>

namespace {

QString textOf(const PathPoints &points)
{
    return textOfMotionPath(points.path()).trimmed();
}

}

TEST(PathPoints, keepsPathsAsTheyAre)
{
    // The line between two curves shows that handles stay with the right neighbours.
    for (const char *text : { "M 0 0 L 10 0", "M 0 0 C 1 2 3 4 5 6 L 7 8 C 9 10 11 12 13 14", "M 0 0 L 10 0 L 10 10 L 0 0 Z" })
        EXPECT_EQ(textOf(PathPoints(motionPathOf(QLatin1String(text)))), QLatin1String(text));
}

TEST(PathPoints, theEndsOfAClosedPathStayTogether)
{
    PathPoints triangle(motionPathOf(QStringLiteral("M 0 0 L 10 0 L 10 10 L 0 0 E")));
    ASSERT_TRUE(triangle.isClosed());
    // Point 3 repeats point 0, so both ends have to go to (1, 2).
    triangle.move(3, PathPoints::Itself, { 1, 2 });
    EXPECT_EQ(textOf(triangle), QStringLiteral("M 1 2 L 10 0 L 10 10 L 1 2 Z"));
    EXPECT_FALSE(triangle.remove(1)) << "less than a triangle has no inside";
    // The place lies beside the side from (10, 0) to (10, 10); the point is expected on it, at
    // (10, 5).
    triangle.insert(2, { 12, 5 });
    ASSERT_TRUE(triangle.remove(0));
    EXPECT_EQ(textOf(triangle), QStringLiteral("M 10 0 L 10 5 L 10 10 L 10 0 Z"));
    // The side from (10, 5) to (10, 10) goes, so the path begins at its end and runs round to its
    // begin.
    ASSERT_TRUE(triangle.removeSegment(2));
    EXPECT_FALSE(triangle.isClosed());
    EXPECT_EQ(textOf(triangle), QStringLiteral("M 10 10 L 10 0 L 10 5")) << "it opens where the side was";
}

TEST(PathPoints, aNewPointLeavesTheCurveWhereItWas)
{
    const QPainterPath curve = motionPathOf(QStringLiteral("M 0 0 C 0 100 100 100 100 0 E"));
    PathPoints points(curve);
    // The middle of the curve is (50, 75): 76 is within the reach of 2, 60 is not.
    EXPECT_EQ(points.segmentAt({ 50, 76 }, 2), 1);
    EXPECT_EQ(points.segmentAt({ 50, 60 }, 2), -1);
    ASSERT_EQ(points.insert(1, { 50, 80 }), 1);
    EXPECT_EQ(points.points()[1].at, QPointF(50, 75));
    for (const double t : { 0.1, 0.4, 0.7 }) {
        const QPointF apart = points.path().pointAtPercent(t) - curve.pointAtPercent(t);
        EXPECT_LT(apart.manhattanLength(), 0.5);
    }
    // Both handles stay in line, the other one keeps its length.
    const QPointF before = points.points()[1].before;
    points.move(1, PathPoints::After, { 50, 95 });
    EXPECT_NEAR(points.points()[1].before.x(), 50, 1e-9);
    // The handle before was (25, 75), 25 long. With the other one pointing to larger y it comes to
    // (50, 50).
    EXPECT_NEAR(points.points()[1].before.y(), 75 - (50 - before.x()), 1e-9);
}

TEST(PathPoints, removesWhatLiesBeyondASegment)
{
    PathPoints way(motionPathOf(QStringLiteral("M 0 0 L 1 0 L 2 0 L 3 0 E")));
    ASSERT_TRUE(way.removeSegment(3));
    EXPECT_EQ(textOf(way), QStringLiteral("M 0 0 L 1 0 L 2 0"));
    ASSERT_TRUE(way.removeSegment(1));
    EXPECT_EQ(textOf(way), QStringLiteral("M 1 0 L 2 0"));
    // One segment between two points is the least that may remain.
    EXPECT_FALSE(way.removeSegment(1));
    EXPECT_FALSE(way.remove(0));
}

TEST(MotionPath, opensAndCloses)
{
    const QPainterPath open = motionPathOf(QStringLiteral("M 0 0 L 0.5 0 L 0.5 0.5 E"));
    const QPainterPath closed = closedPath(open);
    EXPECT_TRUE(isClosedPath(closed));
    EXPECT_EQ(textOfMotionPath(openedPath(closed)), textOfMotionPath(open));
    const QPainterPath line = motionPathOf(QStringLiteral("M 0 0 L 1 0 E"));
    EXPECT_EQ(closedPath(line), line) << "a line there and back is no closed path";
    const QPainterPath round = motionPathOf(QStringLiteral("M 0 0 C 0.1 0 0.1 0.1 0 0.1 C -0.1 0.1 -0.1 0 0 0 E"));
    EXPECT_FALSE(isClosedPath(openedPath(round)));
    // Opening a curve keeps all its elements, while the closing line above is taken away.
    EXPECT_EQ(openedPath(round).elementCount(), round.elementCount());
}

TEST(MotionPath, readsWhatFilesSay)
{
    // Each text is read and written back. A minus begins a new number, a lacking coordinate counts
    // as 0, E ends the path, and small letters count from the last point, even after z.
    const struct {
        const char *text, *means;
    } cases[] = {
        { "M 0 0  L 0.25 0  E", "M 0 0 L 0.25 0" },
        { "M 0 0 L 0.25 0E", "M 0 0 L 0.25 0" },
        { "M 0 0 L 0.1-0.2", "M 0 0 L 0.1 -0.2" },
        { "M 0 0 L 0.2 0 E L 1 1", "M 0 0 L 0.2 0" },
        { "M 3.61111E-6 0 L 5e-1,1", "M 3.61111e-06 0 L 0.5 1" },
        { "M 0 0 L 1 2 3", "M 0 0 L 1 2 L 3 0" },
        { "M 0 0 L 1,,2 2", "M 0 0 L 1 0 L 2 2" },
        { "M 1 1 5 5 NF QX 3 3 WA 1 2 3 4 5 6 7 8 L 2 2", "M 1 1 L 2 2" },
        { "m 0.1 0.1 l 0.1 0 l 0 0.1 z l 0.1 0", "M 0.1 0.1 L 0.2 0.1 L 0.2 0.2 L 0.1 0.1 Z M 0.1 0.1 L 0.3 0.2" },
        { "L 1 2 3 4 M", "M 0 0 L 1 2 L 3 4" },
        { "", "" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(textOfMotionPath(motionPathOf(QLatin1String(c.text))).trimmed(), QLatin1String(c.means)) << c.text;
}
