/*
 * Checks that types 0 and 1 give no effect, and that types 2 to 27 change a small drawn photo but
 * keep its size, its clear corner and its opaque one.
 */
#include "core/drawing/picture_effect.h"

#include <QImage>
#include <QVariant>

#include <gtest/gtest.h>

using namespace drawing;

TEST(PictureEffects, eachMakesAnotherPictureOfAPhoto)
{
    // Soft ground, a hard edge, and a corner that is clear.
    QImage photo(60, 40, QImage::Format_ARGB32);
    for (int y = 0; y < photo.height(); ++y) {
        for (int x = 0; x < photo.width(); ++x)
            photo.setPixelColor(x, y, x > 30 ? QColor(220, 60 + y, 30) : QColor(4 * x, 100, 150 + 2 * y, x + y < 5 ? 0 : 255));
    }
    EXPECT_FALSE(createPictureEffect(0));
    EXPECT_FALSE(createPictureEffect(1)) << "nobody says what the background is";
    for (int type = 2; type <= 27; ++type) {
        const auto effect = createPictureEffect(type);
        ASSERT_TRUE(effect) << type;
        EXPECT_TRUE(effect->setParaValue(effect->paraCount() - 1, 0.4));
        Effects effects;
        // The list gets a clone, so effect stays with its unique_ptr and can still name its
        // element when a check below fails.
        effects.append(effect->clone());
        const QImage result = withPictureEffects(photo, effects);
        ASSERT_EQ(photo.size(), result.size());
        EXPECT_NE(photo, result) << effect->kind.element;
        EXPECT_EQ(0, qAlpha(result.pixel(0, 0))) << effect->kind.element;
        EXPECT_EQ(255, qAlpha(result.pixel(59, 39))) << effect->kind.element;
    }
}
