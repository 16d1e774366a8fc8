/*
 * Measures the time that grounds take for many slides over one slow layout. Slides that look alike
 * must share a picture; slides with backgrounds of their own must use up the allowance, after
 * which the answer is null.
 */
#include "core/base/budget.h"
#include "core/base/units.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/page_ground.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"

#include <gtest/gtest.h>

#include <QPainterPath>

#include <random>

using drawing::Color;

/// Strangers' decks may have any number of slides over a layout that takes long to paint.
TEST(PageGround, isKnownInTimeOrNotAtAll)
{
    constexpr int Slides = 300, Scribbles = 20, Points = 20000, Wide = 1000;
    TestPresentation p;
    TestStep step(p);
    ISlideLayout *layout = p.addLayout(p.addMaster());
    // A fixed seed gives the same scribble in each run.
    std::minstd_rand chance(1);
    QPainterPath scribble(QPointF(0, 0));
    for (int i = 0; i < Points; ++i)
        scribble.lineTo(int(chance() % Wide), int(chance() % Wide));
    for (int i = 0; i < Scribbles; ++i) {
        drawing::AbstractShape *shape = layout->getShapeTree()->_createIndividualShape(1, -1);
        drawing::Geometry2D form(drawing::ShapeRect);
        form.setPath(scribble);
        shape->setGeometry2D(form);
        shape->setOffset(QPointF(100, 100) * EmuPerPoint);
        shape->setExtents(QSizeF(500, 300) * EmuPerPoint);
        shape->setFill(drawing::Fill(Color::fromQColor(Qt::darkGreen)));
    }
    std::vector<ISlide *> slides;
    for (int i = 0; i < Slides; ++i)
        slides.push_back(p.addSlide(layout));
    const double begin = Budget::worked();
    const QImage alone = paintGround(slides.front());
    // One painting is the measure for the others, so the limit below fits slow and fast machines.
    const double once = Budget::worked() - begin;
    {
        const GroundsForNow grounds;
        for (ISlide *slide : slides)
            ASSERT_EQ(alone, paintGround(slide));
    }
    EXPECT_FALSE(alone.isNull());
    EXPECT_LT(Budget::worked() - begin, 10 * once) << "they share one picture";

    // Slide 299 gets red 43 and green 1; no two are the same, so none can share a picture.
    for (int i = 0; i < Slides; ++i)
        slides[size_t(i)]->getBackground(1)->setFill(drawing::Fill(Color::fromQColor(QColor(i % 256, i / 256, 0))));
    const double own = Budget::worked();
    // Lives on after the loop, so that the last slide is asked for with the allowance that the
    // loop has used. With a new one it would be painted.
    const GroundsForNow grounds;
    for (ISlide *slide : slides)
        paintGround(slide);
    EXPECT_TRUE(paintGround(slides.back()).isNull());
    EXPECT_LT(Budget::worked() - own, 2 * GroundsForNow::Seconds);
}
