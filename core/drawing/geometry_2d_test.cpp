/*
 * Computes outlines, text rectangles, connection sites and handle positions for chosen sizes and
 * compares them with values worked out by hand. Most cases build a Geometry2D from a preset, a
 * formula definition or a drawn path, then read it back through paths, textRect or
 * interpretControlPoints. The VML cases call buildPaths on the data object directly, and the
 * old-adjustment cases feed converted values into presets and look for known corners in the
 * result. Tables hold most inputs with their expected results, and the tests share no state, so
 * their order doesn't matter.
 */
#include "core/drawing/geometry_2d.h"

#include "core/drawing/old_adjustments.h"
#include "core/drawing/vml_geometry.h"

#include <QLineF>

#include <gtest/gtest.h>

#include <cmath>

using namespace drawing;

namespace {

// Rounds the corners, not the width and height, to three decimals, so that a result can be
// compared with a rectangle that is also written as two corners.
QRectF rounded(const QRectF &r)
{
    const auto f = [](double v) { return std::round(v * 1000) / 1000; };
    return { QPointF(f(r.left()), f(r.top())), QPointF(f(r.right()), f(r.bottom())) };
}

}

TEST(PresetGeometry, everyShapeHasItsOutline)
{
    const QSizeF size(300, 200);
    // The text warps follow the presets in the enumeration, so one running number covers both.
    for (int type = 0; type < PresetShapeCount + TextWarpCount; ++type) {
        const Geometry2D geometry { PresetShapeType(type) };
        const QByteArray name = presetShapeName(PresetShapeType(type));
        EXPECT_EQ(type, presetShapeTypeFromName(name));
        // Starts as a null rectangle, which a union ignores; the bounds therefore come from the
        // paths alone.
        QRectF all;
        for (const PainterPathItem &item : geometry.paths(size)) {
            EXPECT_GT(item.path.elementCount(), 1) << name.constData();
            all |= item.path.boundingRect();
        }
        // Only tails of callouts and the waist of rings leave the shape's rectangle.
        EXPECT_TRUE(QRectF(-150, -20, 470, 260).contains(all)) << name.constData();
        // One long side is enough, so that flat shapes pass too.
        EXPECT_TRUE(all.width() > 100 || all.height() > 100) << name.constData();
        const QRectF text = geometry.textRect(size);
        // Warps are held to their name and outline only; the checks of text and sites below are
        // for real shapes.
        if (isTextWarp(type))
            continue;
        EXPECT_TRUE(QRectF(-1, -1, 302, 202).contains(text)) << name.constData();
        // A callout may have a site on its tail, up to 30 below the usual limit.
        const double tail = IsCallout(type) ? 30 : 0;
        for (const ConnectionSite &site : geometry.connectionSites(size))
            EXPECT_TRUE(QRectF(-1, -1, 302, 202 + tail).contains(site.point)) << name.constData();
    }
}

TEST(PresetGeometry, formulasGiveKnownPlaces)
{
    const QSizeF size(360, 180);
    const Geometry2D round(ShapeRoundRect);
    EXPECT_NEAR(30.001, QPointF(round.interpretControlPoints(size, {}, 1)[0]).x(), 0.001);
    // The corner radius is about 30, and the text moves in by 1 - √0.5 of it: 30.0006 * 0.29289 =
    // 8.787. The far sides are 360 - 8.787 and 180 - 8.787.
    EXPECT_EQ(QRectF(QPointF(8.787, 8.787), QPointF(351.213, 171.213)), rounded(round.textRect(size)));

    const QPainterPath chord = Geometry2D(ShapeChord).paths(size)[0].path;
    // The chord starts at 45° as the eye sees it, so it is equally far from the centre (180, 90)
    // on both axes: 180 * 90 / √(180² + 90²) = 80.5. Taken as the ellipse's parameter, 45° would
    // give x = 307.3 instead.
    EXPECT_NEAR(260.5, chord.elementAt(0).x, 0.1);
    EXPECT_NEAR(170.5, chord.elementAt(0).y, 0.1);
    const QPainterPath::Element arcEnd = chord.elementAt(chord.elementCount() - 2); // before the closing line
    EXPECT_NEAR(180, arcEnd.x, 0.01);
    EXPECT_NEAR(0, arcEnd.y, 0.01);

    // Arcs that are stretched one by one would leave gaps.
    const QPainterPath cloud = Geometry2D(ShapeCloud).paths({ 300, 200 })[0].path;
    EXPECT_TRUE(QRectF(-1, -1, 302, 202).contains(cloud.boundingRect()));
    // The last element is the closing line, so the one before it is where the final arc really
    // ends. A sum of small errors in the arcs would show here as a distance from the start.
    const QPointF gap = cloud.elementAt(cloud.elementCount() - 2) - QPointF(cloud.elementAt(0));
    EXPECT_LT(std::hypot(gap.x(), gap.y()), 1);
}

TEST(Geometry2D, copiesChangeOnTheirOwn)
{
    Geometry2D a(ShapeRoundRect), b = a;
    b.setAdjustValue("adj1", 50000); // the shape calls its only value "adj"
    EXPECT_NE(a, b);
    // Reads through constData, as the non-const data() is meant for changing.
    EXPECT_FALSE(a.constData()->hasAdjustValue());
    EXPECT_EQ("adj", b.constData()->adjustValues()[0].first.value());
    // The radius is a share of the shorter side in 100000ths: 100 * 50000 / 100000 = 50. In the
    // next check the value passed in wins over the stored one and gives 10.
    EXPECT_NEAR(50, b.interpretControlPoints({ 200, 100 }, {}, 1)[0].x(), 0.01);
    EXPECT_NEAR(10, b.interpretControlPoints({ 200, 100 }, { { "adj", 10000 } }, 1)[0].x(), 0.01);
}

TEST(Geometry2D, handlesFollowTheMouse)
{
    const QSizeF size(400, 200);
    const struct {
        PresetShapeType type;
        int handle;
        // The target of the drag, and where the handle must then stand. They differ where a range
        // or a fixed direction holds the handle back.
        QPointF to, reached;
    } cases[] = {
        { ShapeRoundRect, 0, { 60, 0 }, { 60, 0 } },
        { ShapeRoundRect, 0, { 300, 90 }, { 100, 0 } }, // at most half the shorter side
        { ShapeRightArrow, 0, { 250, 20 }, { 0, 20 } }, // moves up and down only
        { ShapeWedgeRectCallout, 0, { -500, 900 }, { -500, 900 } },
        { ShapePie, 0, { 200, 200 }, { 200, 200 } },
    };
    for (const auto &c : cases) {
        const Geometry2D geometry(c.type);
        // A round trip: dragging yields adjust values, and only those values are used to place the
        // handle again.
        const AdjustValues moved = geometry.moveControlPoint(size, {}, c.handle, c.to);
        const QPointF at = geometry.interpretControlPoints(size, moved, 1)[c.handle];
        EXPECT_NEAR(c.reached.x(), at.x(), 0.5) << c.type;
        EXPECT_NEAR(c.reached.y(), at.y(), 0.5) << c.type;
    }
}

TEST(CustomGeometry, formulasOfEveryKind)
{
    // Width is 120 and height 60 in all cases. Angles count 60000 to a degree, so "at2 1 1" is 45
    // * 60000 = 2700000, and "cos 10 cd3" is 10 * cos 120° = -5. Division by zero, the root of a
    // negative number, overflow, unknown names, missing arguments and unknown operations must all
    // give 0.
    const struct {
        const char *formula;
        double value;
    } cases[] = {
        { "*/ w 3 4", 90 }, { "*/ w 3 0", 0 }, { "+- w h 20", 160 }, { "+/ w h 2", 90 }, { "?: 0 1 2", 2 },
        { "?: 1 w 2", 120 }, { "abs -7", 7 }, { "at2 1 1", 2700000 }, { "cat2 10 3 4", 6 }, { "sat2 10 3 4", 8 },
        { "cos 10 cd3", -5 }, { "sin 10 cd4", 10 }, { "tan 10 cd8", 10 }, { "max w h", 120 }, { "min w h", 60 },
        { "mod 2 3 6", 7 }, { "pin 5 3 9", 5 }, { "pin 5 13 9", 9 }, { "pin 5 7 9", 7 }, { "sqrt 81", 9 },
        { "sqrt -1", 0 }, { "val 3cd4", 16200000 }, { "val nobody", 0 }, { "*/ 1e300 1e300 1", 0 },
        { "*/ w", 0 }, { "what 1 2 3", 0 }, { "", 0 },
    };
    for (const auto &c : cases) {
        GeometryGuide guide;
        guide.name = "x";
        guide.setFormula(c.formula);
        GeometryDefinition definition;
        definition.guides = { guide };
        // The guide's result is made visible as the right side of the text box, with the left side
        // at 0.
        definition.textBox.setRight("x");
        definition.textBox.setLeft(0.0);
        CustomGeometry2D custom(definition);
        const Geometry2D geometry(std::unique_ptr<IGeometry2DData>(custom.clone()));
        const QRectF text = geometry.textRect({ 120, 60 });
        // A negative result lies left of 0, and the rectangle comes back with its sides in order,
        // so the value is then found at the left.
        const double value = c.value < 0 ? text.left() : text.right();
        EXPECT_NEAR(c.value, value, 1e-6) << c.formula;
    }
}

TEST(CustomGeometry, ownOutlineIsStretchedToTheShape)
{
    QPainterPath path(QPointF(100, 50));
    path.lineTo(300, 50);
    path.lineTo(300, 150);
    path.closeSubpath();
    // Starts from a preset to show that setPath replaces the type as well as the outline.
    Geometry2D geometry(ShapeStar5);
    geometry.setPath(path);
    EXPECT_EQ(ShapeCustom, geometry.type());
    // The path's box is 200 by 100 with its corner at (100, 50). That corner moves to 0, x is
    // scaled by 40 / 200 and y by 80 / 100, so (300, 150) lands on (40, 80).
    EXPECT_EQ(QRectF(0, 0, 40, 80), geometry.paths({ 40, 80 })[0].path.boundingRect());

    const VertexInfo info = geometry.calcVertexInfo({ 40, 80 })[0];
    // Closing adds a line back to the start, hence four points for three corners; the last carries
    // both Line and Closed.
    EXPECT_EQ((QVector<QPoint> { { 0, 0 }, { 40, 0 }, { 40, 80 }, { 0, 0 } }), info.points);
    EXPECT_EQ(VertexInfo::Line | VertexInfo::Closed, info.types.last());
}

TEST(CustomGeometry, wordsStandWhereADrawnFormHasGround)
{
    const struct {
        QPolygonF outline;
        QRectF words;
    } cases[] = {
        { { { { 0, 0 }, { 24, 0 }, { 24, 24 }, { 0, 24 }, { 0, 0 } } }, { 0, 0, 24, 24 } },
        { { { { 0, 0 }, { 2, 0 }, { 2, 18 }, { 22, 18 }, { 22, 0 }, { 24, 0 }, { 24, 24 }, { 0, 24 }, { 0, 0 } } }, { 0, 18, 24, 6 } },
        { { { { 0, 0 }, { 12, 24 }, { 24, 0 } } }, { 0, 0, 24, 24 } }, // a line has none
    };
    for (const auto &c : cases) {
        QPainterPath path;
        path.addPolygon(c.outline);
        Geometry2D geometry;
        geometry.setPath(path);
        const QRectF words = geometry.textRect({ 24, 24 });
        // Each rectangle, grown by 1.1, must contain the other, so no side may differ by more than
        // 1.1 either way.
        EXPECT_TRUE(c.words.adjusted(-1.1, -1.1, 1.1, 1.1).contains(words) && words.adjusted(-1.1, -1.1, 1.1, 1.1).contains(c.words))
            << words.x() << ' ' << words.y() << ' ' << words.width() << ' ' << words.height();
    }
}

TEST(VmlGeometry, commandsTakeTheirVertices)
{
    const QPoint square[] = { { 10, 10 }, { 110, 10 }, { 110, 60 }, { 10, 60 } };
    // The low bits say how often a command repeats: the move takes one vertex and the line three,
    // which uses up all four. Close and end take none.
    const uint16_t closed[] = { VmlMoveTo, VmlLineTo | 3, VmlClose | 1, VmlEnd };
    VmlGeometry2D geometry;
    geometry.setCoordOrigin(10, 10);
    geometry.setCoordSize(100, 50);
    geometry.setVertices(square, 4);
    geometry.setPathCmds(closed, 4);
    PathItemList items = geometry.buildPaths({ 400, 100 });
    ASSERT_EQ(1, items.size());
    // Coordinates count from the origin (10, 10) in a space of 100 by 50, so (110, 60) becomes
    // (100 * 4, 50 * 2) = (400, 100).
    EXPECT_EQ(QRectF(0, 0, 400, 100), items[0].path.boundingRect());
    EXPECT_TRUE(items[0].path.contains(QPointF(200, 50)));

    // A whole ellipse by its angles, in a part that is not filled; then more lines than there are vertices.
    const QPoint ellipse[] = { { 60, 35 }, { 50, 25 }, { 0, 360 * 65536 }, { 10, 10 }, { 20, 20 } };
    // The ellipse uses three vertices: centre, radii, then start angle and sweep in 65536ths of a
    // degree. Two remain for the second part.
    const uint16_t parts[] = { 0xAA00, 0xA203, VmlEnd, VmlMoveTo, VmlLineTo | 9, VmlEnd };
    geometry.setVertices(ellipse, 5);
    geometry.setPathCmds(parts, 6);
    items = geometry.buildPaths({ 400, 100 });
    ASSERT_EQ(2, items.size());
    EXPECT_EQ(PathFillNone, items[0].fillMode);
    const QRectF box = items[0].path.boundingRect();
    EXPECT_NEAR(400, box.width(), 0.1);
    EXPECT_NEAR(100, box.height(), 0.1);
    // The move takes one vertex and the line the last one; the other eight repeats are dropped.
    EXPECT_EQ(2, items[1].path.elementCount());
}

TEST(OldAdjustments, keepTheCorners)
{
    const struct {
        int type;
        std::vector<double> old;
        // Where the old values put points of the outline. For type 95, an angle of 150° on a
        // circle of radius 10800 about (10800, 10800) gives 10800 - 10800 * √0.75 = 1447 across
        // and 10800 + 5400 = 16200 down.
        std::vector<QPointF> corners; ///< in the square of old files
        QSizeF size = { 300, 200 };
    } cases[] = {
        { 77, { 13000, 3000, 6000, 7000 }, { { 13000, 7000 }, { 6000, 3000 } } },
        { 78, { 9000, 3000, 15000, 7000 }, { { 9000, 7000 }, { 15000, 3000 } } },
        { 79, { 13000, 3000, 6000, 7000 }, { { 7000, 13000 }, { 3000, 6000 } } },
        { 80, { 9000, 3000, 15000, 7000 }, { { 7000, 9000 }, { 3000, 15000 } } },
        { 81, { 7000, 4000, 3500, 7000 }, { { 7000, 7000 }, { 3500, 4000 } } },
        { 82, { 7000, 4000, 3500, 7000 }, { { 7000, 7000 }, { 4000, 3500 } } },
        { 54, { 3000, 15000 }, { { 0, 6600 } } }, // the end of the ribbon
        { 95, { 150 * 65536, 3000 }, { { 10800 - 10800 * std::sqrt(0.75), 16200 } } },
        { 96, { 15510 }, { { 4969, 17520 } } }, // a sad mouth
        { 89, { 8000, 17000, 5000 }, { { 5000, 12600 }, { 14800, 0 }, { 17000, 17000 } }, { 200, 200 } },
        { 90, { 8000, 17000, 5000 }, { { 12600, 17200 }, { 8000, 5000 } }, { 200, 200 } },
        { 91, { 15000, 4000 }, { { 15000, 4000 }, { 15000, 8158 } } },
        { 99, { -150 * 65536, -20 * 65536, 7000 }, { { 3318, 6480 } }, { 200, 200 } }, // smaller, as its head has to fit in
        { 102, { 11000, 18000, 13000 }, { { 13000, 20997 }, { 21600, 16300 }, { 13000, 10396 } } },
        { 103, { 11000, 18000, 8000 }, { { 8000, 21081 }, { 0, 16300 } } },
        { 104, { 11000, 18000, 8000 }, { { 21081, 8000 }, { 16300, 0 } } },
        { 105, { 11000, 18000, 13000 }, { { 20997, 13000 }, { 16300, 21600 } } },
        { 107, { 4500, 6500, 17000 }, { { 0, 15100 }, { 4500, 20109 } } },
        { 108, { 4500, 15100, 4600 }, { { 0, 6500 }, { 4500, 1491 } } },
        { 182, { 7000, 9000, 5000 }, { { 7000, 5000 }, { 9000, 5000 } }, { 300, 203 } },
    };
    for (const auto &c : cases) {
        const QSizeF size = c.size;
        Geometry2D geometry { presetOfOldType(c.type) };
        // The conversion asks for old values by index, unchecked here, so a row must list every
        // value its type reads. The size matters because today's values may depend on the shape's
        // proportions.
        const std::vector<double> today = adjustmentsToday(c.type, [&c](int i, double) { return c.old[size_t(i)]; }, size);
        // Counts from "adj1", which also reaches the value of shapes that call their only one
        // "adj".
        for (size_t i = 0; i < today.size(); ++i)
            geometry.setAdjustValue("adj" + QByteArray::number(int(i + 1)), today[i]);
        for (const QPointF &corner : c.corners) {
            const QPointF wanted(corner.x() / kSpace * size.width(), corner.y() / kSpace * size.height());
            // Starts far away, so a geometry without any elements fails.
            double nearest = 1e9;
            for (const PainterPathItem &item : geometry.paths(size)) {
                // Looks at every element of every path, control points of curves included; one of
                // them must come within 1 of the scaled old corner.
                for (int i = 0; i < item.path.elementCount(); ++i)
                    nearest = std::min(nearest, QLineF(item.path.elementAt(i), wanted).length());
            }
            EXPECT_LT(nearest, 1) << c.type << " " << corner.x();
        }
    }
}
