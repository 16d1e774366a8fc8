// What people do to motion paths with the mouse, apart from slides and panes.
#include "vyn/animation/model/animation_effect.h"
#include "vyn/interaction/animation/outline_finder.h"
#include "vyn/interaction/animation/path_drag.h"
#include "vyn/interaction/animation/path_drawing.h"
#include "vyn/interaction/animation/path_points.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>

namespace {

// Both texts are read as Latin-1, so that cases can be plain literals. Where types is left out,
// the points are built with an empty string of letters.
KEzuObjectEditPoint pointsOf(const char *path, const char *types = "")
{
    return KEzuObjectEditPoint(motionPathOf(QLatin1String(path)), QLatin1String(types));
}

// textOfMotionPath() ends its text with a blank, as the untrimmed strings in opensAndCloses show.
// It is cut off here so that expected texts can end with their last number or Z.
QString textOf(const KEzuObjectEditPoint &points)
{
    return textOfMotionPath(points.path()).trimmed();
}

// Drops the rotation and rounds to whole numbers, which suits paths some hundred units wide but
// would flatten those measured in shares of a slide.
QString textOf(const TurnedPath &path)
{
    QPainterPath rounded = path.way;
    // Moving the elements in place leaves lines lines and curves curves. Adding 0.0 turns a
    // negative zero into a plain one: -0.3 rounds to -0.0, which could otherwise be written as -0
    // and fail the comparison.
    for (int i = 0; i < rounded.elementCount(); ++i)
        rounded.setElementPositionAt(i, std::round(rounded.elementAt(i).x) + 0.0, std::round(rounded.elementAt(i).y) + 0.0);
    return textOfMotionPath(rounded).trimmed();
}

}

// QPainterPath serves as the reference for correct places, and the clock shows that a look-up does
// not have to walk the whole way.
TEST(MeasuredPath, knowsItsPlacesAlsoOnLongWays)
{
    // The second M leaves a gap between 0 20 and 5 5, so the shares also have to agree with Qt on
    // a way of two pieces.
    const QPainterPath path = motionPathOf(QStringLiteral("M 1 1 C 10 0 10 10 0 10 L 0 20 M 5 5 L 5 9"));
    const MeasuredPath way(path);
    // Shares outside 0 to 1 are expected to mean the nearest end: -1 gives the same place as 0.
    // Only the reference is clamped, since pointAtPercent() does not take such values.
    for (const double share : { -1.0, 0.0, 0.3, 0.6, 0.99, 1.0 })
        EXPECT_LT((way.at(share) - path.pointAtPercent(std::clamp(share, 0.0, 1.0))).manhattanLength(), 0.01) << share;

    // Walking all 20000 curves for each of the 1000 places would be 20 million steps. The object
    // is built before the clock starts, so preparing it does not count.
    const MeasuredPath scribble(motionPathOf(QStringLiteral("M 0 0 ") + QStringLiteral("C 1 1 9 1 5 5 ").repeated(20000)));
    const clock_t begin = clock();
    for (int picture = 0; picture < 1000; ++picture)
        scribble.at(picture / 1000.0);
    // Where clock_t is an integer the division drops the fraction, and the check holds as long as
    // less than one full second has passed.
    EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 1);
}

// Going from a path to edit points and back must lose nothing: the handles of curves, the change
// between lines and curves and the closing Z all have to return as written.
TEST(KEzuObjectEditPoint, keepsPathsAsTheyAre)
{
    for (const char *text : { "M 0 0 L 10 0", "M 0 0 C 1 2 3 4 5 6 L 7 8 C 9 10 11 12 13 14", "M 0 0 L 10 0 L 10 10 L 0 0 Z",
             "M 0 0 C 10 0 10 10 0 10 C -10 10 -10 0 0 0 Z" })
        EXPECT_EQ(textOf(pointsOf(text)), QLatin1String(text));
    // Small letters are taken too and come back as capitals. There is one for each of the four
    // written points, the closing one included.
    EXPECT_EQ(pointsOf("M 0 0 L 10 0 L 10 10 L 0 0 Z", "ftsf").types(), QStringLiteral("FTSF"));
}

// Each case makes one change to fresh points and compares the whole text, so that a neighbour
// moved by mistake shows up as well.
TEST(KEzuObjectEditPoint, pointsComeAndGo)
{
    // In a closed path the first and last point are one: moving point 0 to 1 2 changes both ends,
    // insert(0) puts 4 5 into the closing side, and remove(0) makes 10 0 start and end.
    // removeSegment(2) takes out the side that ends in point 2, so the open path runs from 10 10
    // round to 10 0. Removing a point between two curves keeps the outer handles, 1 1 and 5 -1;
    // between a line and a curve a line is left.
    struct {
        const char *before;
        // A plain function pointer is enough because the lambdas capture nothing; all they need
        // comes in as the points.
        void (*change)(KEzuObjectEditPoint &points);
        const char *after;
    } cases[] = {
        { "M 0 0 L 10 0 L 10 10 L 0 0 Z", [](KEzuObjectEditPoint &p) { p.move(0, KEzuObjectEditPoint::Itself, { 1, 2 }); }, "M 1 2 L 10 0 L 10 10 L 1 2 Z" },
        { "M 0 0 L 10 0 L 10 10 L 0 0 Z", [](KEzuObjectEditPoint &p) { p.insert(0, { 4, 5 }); }, "M 0 0 L 10 0 L 10 10 L 4 5 L 0 0 Z" },
        { "M 0 0 L 10 0 L 10 10 L 0 10 L 0 0 Z", [](KEzuObjectEditPoint &p) { p.remove(0); }, "M 10 0 L 10 10 L 0 10 L 10 0 Z" },
        { "M 0 0 L 10 0 L 10 10 L 0 10 L 0 0 Z", [](KEzuObjectEditPoint &p) { p.removeSegment(2); }, "M 10 10 L 0 10 L 0 0 L 10 0" },
        { "M 0 0 C 1 1 2 1 3 0 C 4 -1 5 -1 6 0", [](KEzuObjectEditPoint &p) { p.remove(1); }, "M 0 0 C 1 1 5 -1 6 0" },
        { "M 0 0 L 3 0 C 4 -1 5 -1 6 0", [](KEzuObjectEditPoint &p) { p.remove(1); }, "M 0 0 L 6 0" },
        { "M 0 0 L 3 0 C 4 -1 5 -1 6 0", [](KEzuObjectEditPoint &p) { p.remove(0); }, "M 3 0 C 4 -1 5 -1 6 0" },
        { "M 0 0 C 0 30 60 30 60 0", [](KEzuObjectEditPoint &p) { p.insert(1, { 30, 20 }); }, "M 0 0 C 0 30 20 20 30 20 C 40 20 60 30 60 0" },
        { "M 0 0 L 30 0", [](KEzuObjectEditPoint &p) { p.setCurved(1, true); }, "M 0 0 C 5 0 25 0 30 0" },
    };
    for (const auto &c : cases) {
        KEzuObjectEditPoint points = pointsOf(c.before);
        c.change(points);
        EXPECT_EQ(textOf(points), QLatin1String(c.after)) << c.before;
    }
    // Two points are the least a path can have, so neither may go.
    EXPECT_FALSE(pointsOf("M 0 0 L 10 0").canRemove());
}

// Dragging one handle of a point moves the other according to the type of the point.
TEST(KEzuObjectEditPoint, handlesFollowEachOther)
{
    // Point 1 lies at 30, 0 between two curves, so it has a handle on either side.
    const char *bend = "M 0 0 C 10 0 20 -20 30 0 C 34 0 50 0 60 0";
    struct {
        KEzuObjectEditPoint::Type type;
        // Seen from the point, the drag leads 20 down. A corner leaves the other handle at 34, 0.
        // Straight turns it to the opposite direction but keeps its length of 4, which gives 30,
        // -4. Smooth mirrors it, length included, to 30, -20.
        QPointF before, after; ///< once the first handle was dragged to 30, 20
    } cases[] = { { KEzuObjectEditPoint::Corner, { 30, 20 }, { 34, 0 } }, { KEzuObjectEditPoint::Straight, { 30, 20 }, { 30, -4 } }, { KEzuObjectEditPoint::Smooth, { 30, 20 }, { 30, -20 } } };
    for (const auto &c : cases) {
        KEzuObjectEditPoint points = pointsOf(bend);
        EXPECT_FALSE(points.has(1, KEzuObjectEditPoint::Before)) << "nobody has touched it yet";
        points.changePointType(1, c.type);
        // Changing the type brings out both handles of this point, but not the one of its
        // neighbour.
        EXPECT_TRUE(points.has(1, KEzuObjectEditPoint::Before) && points.has(1, KEzuObjectEditPoint::After) && !points.has(0, KEzuObjectEditPoint::After));
        // Puts the second handle at a known place, 4 from the point, whatever the change of type
        // did to it. The expected results count on that length.
        points.move(1, KEzuObjectEditPoint::After, { 34, 0 });
        points.move(1, KEzuObjectEditPoint::Before, { 30, 20 });
        EXPECT_EQ(points.point(1).before, c.before) << c.type;
        // Keeping a length in a new direction takes a calculation and gets more leeway than merely
        // keeping or mirroring coordinates.
        EXPECT_NEAR(QLineF(points.point(1).after, c.after).length(), 0, c.type == KEzuObjectEditPoint::Straight ? 0.01 : 1e-9) << c.type;
    }
    // Lines have no handles, so both neighbours of the point become curves. Their handles lie at
    // thirds of the way, 10 and 20 of 30, which keeps them straight to the eye.
    KEzuObjectEditPoint corner = pointsOf("M 0 0 L 30 0 L 30 30");
    corner.changePointType(1, KEzuObjectEditPoint::Corner);
    EXPECT_EQ(textOf(corner), QStringLiteral("M 0 0 C 10 0 20 0 30 0 C 30 10 30 20 30 30")) << "it looks as before and can be bent";
    // The changed point is written as F, the two untouched ends as A.
    EXPECT_EQ(corner.types(), QStringLiteral("AFA"));
}

// An opened path ends beside its start by the gap, and may be made to start at another of its
// points.
TEST(MotionPath, opensAndCloses)
{
    const QPainterPath open = motionPathOf(QStringLiteral("M 0 0 L 0.5 0 L 0.5 0.5 E"));
    const QPainterPath closed = closedPath(open);
    // Small against the path, but enough to tell the two ends apart: the last point becomes the
    // first one plus this.
    const QPointF gap(0.006, 0.006);
    EXPECT_TRUE(isClosedPath(closed));
    EXPECT_EQ(textOfMotionPath(openedPath(closed, gap)), QStringLiteral("M 0 0 L 0.5 0 L 0.5 0.5 L 0.006 0.006 "));
    // Starting at point 2 turns the order round to 0.5 0.5, 0 0, 0.5 0, and the gap is then added
    // to the new start, which gives 0.506 0.506.
    EXPECT_EQ(textOfMotionPath(openedPath(closed, gap, 2)), QStringLiteral("M 0.5 0.5 L 0 0 L 0.5 0 L 0.506 0.506 "));
    const QPainterPath line = motionPathOf(QStringLiteral("M 0 0 L 1 0 E"));
    EXPECT_EQ(closedPath(line), line) << "a line there and back is no closed path";
    const QPainterPath round = motionPathOf(QStringLiteral("M 0 0 C 0.1 0 0.1 0.1 0 0.1 C -0.1 0.1 -0.1 0 0 0 E"));
    // With curves only the end point is shifted by the gap; the handles before it, 0.1 0 and 0.1
    // 0.1, stay where they were.
    EXPECT_EQ(textOfMotionPath(openedPath(round, gap, 1)), QStringLiteral("M 0 0.1 C -0.1 0.1 -0.1 0 0 0 C 0.1 0 0.1 0.1 0.006 0.106 "));
}

// Goes through the handles with and without Shift and Ctrl, on a plain box, on one already turned
// and on lines, which have handles of their own.
TEST(MotionPath, isTurnedAndResizedInItsFrame)
{
    // Its frame is 1000 by 500 with the centre at 500, 250. The third point is needed: with two it
    // would count as a line and refuse the size and turn handles.
    const TurnedPath box = TurnedPath::of(motionPathOf(QStringLiteral("M 0 0 L 1000 0 L 1000 500")));
    const TurnedPath line = TurnedPath::of(motionPathOf(QStringLiteral("M 0 0 L 1000 0")));
    const TurnedPath slope = TurnedPath::of(motionPathOf(QStringLiteral("M 0 0 L 1000 500")));
    TurnedPath upright = box; // as if it had been turned by 90 degrees about 500, 250
    // The centre stays that of box, so taking the 90 degrees back leads to the box again: 0, 0
    // lies 500 left of and 250 above the centre, and turned it lies 250 right of and 500 above it,
    // at 750, -250.
    upright.way = motionPathOf(QStringLiteral("M 750 -250 L 750 750 L 250 750"));
    upright.rotation = 90;
    using D = KEzuObjectUilHelper;
    // Right from 1000 to 1500 scales by 1.5 about the left side, with Ctrl by 2 about the middle.
    // BottomRight with Shift takes the larger of 1.2 and 1.05 for both directions. The turn
    // towards 320, -174 is about -23 degrees, or -1.5 steps of 15, and ends at -15, which is
    // written as 345. The last case shows that a line ignores a size handle.
    struct {
        const TurnedPath &path;
        D::Grip grip;
        QPointF from, to;
        unsigned keys;
        const char *after;
        double rotation;
    } cases[] = {
        { box, D::Outline, { 0, 0 }, { 30, 20 }, 0, "M 30 20 L 1030 20 L 1030 520", 0 },
        { box, D::Outline, { 0, 0 }, { 30, 20 }, ShiftKey, "M 30 0 L 1030 0 L 1030 500", 0 },
        { box, D::Right, { 1000, 250 }, { 1500, 900 }, 0, "M 0 0 L 1500 0 L 1500 500", 0 },
        { box, D::Right, { 1000, 250 }, { 1500, 900 }, CtrlKey, "M -500 0 L 1500 0 L 1500 500", 0 },
        { box, D::BottomRight, { 1000, 500 }, { 1200, 525 }, ShiftKey, "M 0 0 L 1200 0 L 1200 600", 0 },
        { box, D::Turn, { 500, 0 }, { 1000, 250 }, 0, "M 750 -250 L 750 750 L 250 750", 90 },
        { box, D::Turn, { 500, 0 }, { 990, 290 }, ShiftKey, "M 750 -250 L 750 750 L 250 750", 90 },
        { box, D::Turn, { 500, 0 }, { 320, -174 }, ShiftKey, "M -48 138 L 918 -121 L 1048 362", 345 },
        { box, D::Turn, { 500, 0 }, { 1000, 500 }, CtrlKey, "M 1000 0 L 1000 1000 L 500 1000", 90 },
        { upright, D::Right, { 500, 750 }, { 500, 1250 }, 0, "M 750 -250 L 750 1250 L 250 1250", 90 },
        { upright, D::Turn, { 750, 250 }, { 500, 500 }, 0, "M 1000 500 L 0 500 L 0 0", 180 },
        { line, D::LineEnd, { 1000, 0 }, { 1100, 50 }, 0, "M 0 0 L 1100 50", 0 },
        { line, D::LineEnd, { 1000, 0 }, { 1100, 50 }, ShiftKey, "M 0 0 L 1100 0", 0 },
        { slope, D::LineEnd, { 1000, 500 }, { 1100, 600 }, ShiftKey, "M 0 0 L 1200 600", 0 },
        { line, D::LineEnd, { 1000, 0 }, { 1100, 50 }, CtrlKey, "M -100 -50 L 1100 50", 0 },
        { line, D::Right, { 1000, 0 }, { 1100, 50 }, 0, "M 0 0 L 1000 0", 0 },
    };
    for (const auto &c : cases) {
        // The drag begins at the place where the handle was grabbed; only the difference to the
        // later place counts, so it need not be exactly on the handle.
        KEzuObjectUilHelper drag(c.grip, c.path, c.from);
        drag.moveTo(c.to);
        drag.setKeys(c.keys);
        // The path counts as the one whose handle is dragged; otherwise the cases with line ends
        // would come back unchanged.
        const TurnedPath after = drag.changed(c.path, true);
        EXPECT_EQ(textOf(after), QLatin1String(c.after)) << c.grip << " with " << c.keys;
        EXPECT_NEAR(after.rotation, c.rotation, 1e-6) << c.grip << " with " << c.keys;
    }
    // As it lies on the slide the path is only 500 wide; 1000 is its width with the turn taken
    // back.
    const QRectF frame = KEzuObjectUilHelper::frameOf(upright);
    EXPECT_NEAR(frame.width(), 1000, 1e-6) << "the frame is that of the path before it was turned";
    // The right middle of the unturned frame is 1000, 250. Turned by 90 degrees about 500, 250 it
    // comes to lie at the bottom, yet it is still the right handle.
    EXPECT_EQ(KEzuObjectUilHelper::gripAt(upright, { 500, 750 }, 1), KEzuObjectUilHelper::Right);
}

// Turn, centre and point types must survive being written into the markup and read again.
TEST(MotionPath, filesKeepItsFrame)
{
    KEzuEffect effect({ "p:par", {}, {}, { { "p:animMotion", { { "path", QStringLiteral("M 0 0 L 1 0") } }, {}, { { "p:cBhvr" } } } } });
    // Here coordinates are shares of the slide. The angle has a half degree, so that one rounded
    // to whole degrees would be noticed.
    const TurnedPath turned { motionPathOf(QStringLiteral("M 0.1 0 L 0.5 0 L 0.5 0.25")), 330.5, { 0.3, 0.125 }, QStringLiteral("AFA") };
    effect.setTurnedPath(turned);
    const QByteArray markup = effect.markup().write();
    // Angles are written in 60000ths of a degree: 330.5 * 60000 = 19830000. The centre is written
    // relative to the start of the path, in 1000ths of a percent: 0.3 - 0.1 = 0.2 becomes 20000,
    // and 0.125 - 0 becomes 12500.
    EXPECT_TRUE(markup.contains("rAng=\"19830000\"") && markup.contains("<p:rCtr x=\"20000\" y=\"12500\"/>")) << markup.constData();
    const TurnedPath back = effect.turnedPath();
    EXPECT_EQ(back.rotation, turned.rotation);
    EXPECT_NEAR(QLineF(back.centre, turned.centre).length(), 0, 1e-6);
    EXPECT_EQ(back.pointTypes, turned.pointTypes);
    // A path set without a frame must take the old centre out of the markup, as it belonged to the
    // turned one.
    effect.setPath(turned.way);
    EXPECT_FALSE(effect.markup().write().contains("rCtr"));
}

// Feeds whole series of mouse events to each tool and looks at the one path that is handed over at
// the end.
TEST(PathDrawing, makesWhatPeopleDraw)
{
    struct Event {
        ZAV_MouseEvent event;
        QPointF at;
        unsigned keys = 0;
    };
    // With Shift 1000, 600 snaps to 30 degrees and stops at 577.35 = 1000 * tan 30. A click
    // without a way hands over nothing, hence the empty text. Ctrl at the second point of the
    // curve makes only the piece leading there straight. In the freeform the move by 50 is too
    // short for a point, the one by 300 is not, and the press at 20, 20 is near enough to the
    // start to close the path.
    struct {
        PathDrawing::Tool tool;
        std::vector<Event> events;
        const char *path;
    } cases[] = {
        { PathDrawing::CreateLineTool, { { MousePress, { 0, 0 } }, { MouseMove, { 900, 10 } }, { MouseRelease, { 900, 10 } } }, "M 0 0 L 900 10" },
        { PathDrawing::CreateLineTool, { { MousePress, { 0, 0 } }, { MouseRelease, { 300, 100 }, CtrlKey } }, "M -300 -100 L 300 100" },
        { PathDrawing::CreateLineTool, { { MousePress, { 0, 0 } }, { MouseRelease, { 1000, 600 }, ShiftKey } }, "M 0 0 L 1000 577.35" },
        { PathDrawing::CreateLineTool, { { MousePress, { 0, 0 } }, { MouseRelease, { 50, 1000 }, ShiftKey } }, "M 0 0 L 0 1000" },
        { PathDrawing::CreateLineTool, { { MousePress, { 0, 0 } }, { MouseRelease, { 0, 0 } } }, "" },
        { PathDrawing::CreateCurveTool,
            { { MousePress, { 0, 0 } }, { MouseRelease, { 0, 0 } }, { MousePress, { 600, 0 }, CtrlKey }, { MouseRelease, { 600, 0 } },
                { MousePress, { 600, 600 } }, { MouseRelease, { 600, 600 } }, { MousePress, { 600, 600 }, SecondPress } },
            "M 0 0 L 600 0 C 700 100 600 500 600 600" },
        { PathDrawing::CreateFreeformTool,
            { { MousePress, { 0, 0 } }, { MouseRelease, { 0, 0 } }, { MousePress, { 600, 0 } }, { MouseMove, { 600, 50 } }, { MouseMove, { 600, 300 } },
                { MouseRelease, { 600, 300 } }, { MousePress, { 20, 20 } } },
            "M 0 0 L 600 0 L 600 300 L 0 0 Z" },
        { PathDrawing::CreateScribbleTool, { { MousePress, { 0, 0 } }, { MouseMove, { 500, 0 } }, { MouseMove, { 500, 500 } }, { MouseRelease, { 10, 10 } } }, "M 0 0 L 500 0 L 500 500 L 0 0 Z" },
    };
    for (const auto &c : cases) {
        QString drawn;
        PathDrawing drawing;
        // If the callback is not called, drawn stays empty, which is what the case of the mere
        // click expects.
        drawing.start(c.tool, [&](const QPainterPath &path) { drawn = textOfMotionPath(path).trimmed(); });
        for (const Event &event : c.events)
            drawing.onMouse(event.event, event.keys, event.at);
        EXPECT_EQ(drawn, QLatin1String(c.path)) << c.tool;
        // Every series must end the drawing by itself, also the one that yields no path.
        EXPECT_FALSE(drawing.isActive());
    }
}

// The red area covers the pixels 5 to 24 across and 10 to 19 down, and from x = 15 on it has 10
// more green than on its left.
TEST(KEzuPicParser, goesAroundColors)
{
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::white);
    for (int y = 10; y < 20; ++y) {
        for (int x = 5; x < 25; ++x)
            image.setPixel(x, y, qRgb(200, 10 * (x > 14), 0));
    }
    image.setPixel(30, 5, qRgb(0, 0, 0));
    // The way leads through the middles of pixels, from 5.5 to 24.5, so it is 19 wide although 20
    // pixels are red.
    EXPECT_EQ(outlineOfColor(image, { 18, 15 }, 32).boundingRect(), QRectF(5.5, 10.5, 19, 9)) << "both reds";
    // A difference of 10 in green is beyond a tolerance of 8, which leaves the right half, where
    // the pixel was picked.
    EXPECT_EQ(outlineOfColor(image, { 18, 15 }, 8).boundingRect(), QRectF(15.5, 10.5, 9, 9));
    // The walk starts at 18, 10, in the middle of the upper side. That point, the four corners and
    // the closing line make six.
    EXPECT_EQ(outlineOfColor(image, { 18, 15 }, 32).elementCount(), 6) << "corners, and where it began";
    EXPECT_TRUE(outlineOfColor(image, { 30, 5 }, 32).isEmpty()) << "a dot is no way";
    // The picture is 40 wide, so this pixel lies outside.
    EXPECT_TRUE(outlineOfColor(image, { 50, 5 }, 32).isEmpty());
}

// Reading is lenient: whatever a text holds, what can be understood of it becomes the path.
TEST(MotionPath, readsWhatFilesSay)
{
    // E ends the path even without a blank before it, and what follows is dropped. A minus sign
    // separates numbers, a missing number counts as 0, and unknown commands are skipped along with
    // theirs. Further pairs after L are more lines, after M they are ignored. Small letters count
    // from the last point: after z that is still 0.2 0.2, so 0.1 0 leads to 0.3 0.2, though the
    // line begins at 0.1 0.1. Without an M the path begins at 0 0.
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
