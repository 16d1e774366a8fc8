/*
 * Holds the crowded painting against the toolkit's own, and checks that it is chosen and quick for
 * lines with thousands of dashes. Small differences at the edges are allowed, since the two
 * compute coverage differently.
 */
#include "core/drawing/crowded_path.h"

#include "core/base/working_time_for_tests.h"
#include "core/paint/painter_ext.h"

#include <gtest/gtest.h>

namespace drawing {
namespace {

/// A closed line that crosses itself and leaves the picture.
QPainterPath scribble()
{
    QPainterPath path(QPointF(20, 20));
    // x goes from -5 to 104 in a picture that is 100 wide, so edges are cut off at both sides.
    for (int i = 1; i < 40; ++i)
        path.lineTo(i * 37 % 110 - 5, i * 53 % 97 + i / 4.0);
    path.cubicTo(-20, 90, 130, 70, 50, 10);
    path.closeSubpath();
    return path;
}

TEST(CrowdedPath, looksLikeAnyOther)
{
    const QTransform turned = QTransform().translate(50, -20).rotate(40);
    const struct { const char *name; bool isFilled; Qt::FillRule rule; double width; QColor color; QTransform place; } cases[] = {
        { "odd", true, Qt::OddEvenFill, 0, Qt::blue, {} },
        { "winding, half clear", true, Qt::WindingFill, 0, QColor(200, 0, 0, 100), {} },
        { "turned", true, Qt::OddEvenFill, 0, Qt::blue, turned },
        { "line", false, Qt::OddEvenFill, 3, Qt::black, {} },
        { "half clear line", false, Qt::OddEvenFill, 5, QColor(0, 0, 200, 100), turned },
        { "line, small", false, Qt::OddEvenFill, 5, Qt::black, QTransform::fromScale(0.5, 0.5) },
    };
    for (const auto &c : cases) {
        QPainterPath path = scribble();
        path.setFillRule(c.rule);
        const QPen pen(c.color, c.width, Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin);
        QImage images[2];
        for (QImage &image : images) {
            image = QImage(100, 100, QImage::Format_RGB32);
            image.fill(Qt::white);
            zpt::PainterExt painter(&image);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setTransform(c.place);
            // The first picture is painted by the functions under test, the second by the toolkit.
            const bool isCrowded = &image == images;
            if (c.isFilled)
                isCrowded ? fillCrowded(painter, path, c.color) : painter.fillPath(path, c.color);
            else
                isCrowded ? strokeCrowded(painter, path, pen) : painter.strokePath(path, pen);
        }
        int most = 0, inked = 0;
        double all = 0;
        for (int y = 0; y < 100; ++y) {
            for (int x = 0; x < 100; ++x) {
                const int difference = std::abs(qGray(images[0].pixel(x, y)) - qGray(images[1].pixel(x, y)));
                // Counted in the toolkit's picture: two that were both blank would agree perfectly
                // and prove nothing.
                inked += images[1].pixel(x, y) != qRgb(255, 255, 255);
                most = std::max(most, difference);
                all += difference;
            }
        }
        EXPECT_GT(inked, 1000) << c.name;
        // A single pixel may differ by up to 39 of 255, but on average it must be less than half a
        // step, so nothing may be shifted or lighter as a whole.
        EXPECT_LT(most, 40) << c.name;
        EXPECT_LT(all / 10000, 0.5) << c.name;
    }
}

// Masks for shadows are as wide as the line goes, however flat: the toolkit took seconds for them.
TEST(CrowdedPath, dashesThatGoFarAwayTakeNoTime)
{
    QImage image(30000, 30, QImage::Format_RGB32);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // The path's 6e6 become the picture's width of 30000, and the pen is 1.5 pixels wide.
    painter.scale(1 / 200.0, 1 / 200.0);
    QPainterPath path(QPointF(0, 0));
    path.lineTo(6e6, 2000);
    path.lineTo(0, 5000);
    QPen pen(Qt::black, 300, Qt::CustomDashLine, Qt::RoundCap, Qt::RoundJoin);
    const WorkingTime clock;
    // The path is about 12e6 long, or 40000 pen widths. Dashes of 3 and 1.5 repeat about 8900
    // times, far beyond the limit of 1000. Those of 300 and 150 repeat about 89 times, so
    // strokeIfCrowded() returns false without painting.
    for (const double dash : { 3.0, 300.0 }) {
        pen.setDashPattern({ dash, dash / 2 });
        EXPECT_EQ(dash < 10, strokeIfCrowded(&painter, path, pen)) << "few are for the painter";
    }
    EXPECT_LT(clock.milliseconds(), 2000);
}

}
}
