/*
 * Paints many effects at the start, middle and end onto a blue screen and counts colours. Red is
 * the old slide, green the new one, and blue that is left over betrays a pixel nobody painted. The
 * effects come from the choices offered to users and from a range of numbers, so an effect added
 * there is tested without further work.
 */
#include "vyn/show/player/transition_painter.h"

#include "vyn/animation/timing/transition_choices.h"

#include <QPainter>

#include <gtest/gtest.h>

static QImage plain(const QColor &color)
{
    QImage image(160, 90, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

TEST(TransitionPainter, beginsWithTheOldSlideAndEndsWithTheNewOne)
{
    const QImage from = plain(Qt::red), to = plain(Qt::green);
    std::vector<int> effects { 3999 };
    for (const TransitionChoice *kind : transitionKinds()) {
        for (const TransitionChoice *choice : transitionsLike(kind->effect)) {
            // CutThroughBlack is black even at progress 0 and could not show the old slide there.
            if (!isInstantTransition(choice->effect) && choice->effect != TransitionEffect::CutThroughBlack)
                effects.push_back(choice->effect);
        }
    }
    for (int effect = TransitionEffect::WheelBackwards; effect < TransitionEffect::Morph; ++effect) // those that only files bring
        effects.push_back(effect);
    for (const int effect : effects) {
        for (const double progress : { 0.0, 0.5, 1.0 }) {
            QImage screen = plain(Qt::blue);
            QPainter painter(&screen);
            paintTransition(&painter, { from, to, screen.rect(), effect, progress, 7 });
            // Painting must be finished before the pixels are read.
            painter.end();
            int other = 0, old = 0;
            for (int y = 0; y < screen.height(); ++y) {
                for (int x = 0; x < screen.width(); ++x) {
                    old += screen.pixel(x, y) == from.pixel(0, 0);
                    other += screen.pixel(x, y) == qRgb(0, 0, 255);
                }
            }
            EXPECT_EQ(other, 0) << effect << " leaves holes at " << progress;
            // Newsflash starts at a hundredth of its size, here 1.6 by 0.9 pixels around the
            // centre, which touches at most four pixels.
            const int all = screen.width() * screen.height();
            // The flash begins as a point.
            if (progress == 0)
                EXPECT_GE(old, all - 4) << effect;
            else if (progress == 1)
                EXPECT_EQ(screen, to) << effect;
            else
                EXPECT_LT(old, all) << effect << " has not begun";
        }
    }
}
