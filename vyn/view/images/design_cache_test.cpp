/*
 * Takes a large picture through the cache and out to a file, and checks that a null image and an
 * unknown number are refused.
 */
#include "vyn/view/images/design_cache.h"

#include "core/paint/variant_image.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(DesignsCache, keepsSmallPicturesOfLargeOnes)
{
    QImage photo(400, 200, QImage::Format_RGB32);
    photo.fill(Qt::red);
    KDesignsCache cache;
    EXPECT_EQ(E_INVALIDARG, cache.AddImage({}, "a", 1));
    ASSERT_EQ(S_OK, cache.AddImage(zpt::VariantImage::fromImage(photo), "/designs/sea.potx", 1));
    const QTemporaryDir folder;
    // The slash at the end is what makes the path a folder.
    EXPECT_EQ(E_FAIL, cache.SaveImage("/designs/sea.potx", 2, folder.path() + '/'));
    ASSERT_EQ(S_OK, cache.SaveImage("/designs/sea.potx", 1, folder.path() + '/'));
    const QImage saved(folder.filePath("sea.png"));
    ASSERT_EQ(QSize(180, 90), saved.size());
    EXPECT_EQ(QColor(Qt::red), saved.pixelColor(90, 45));
    // Close to the far corner, to show that the picture fills its whole area.
    EXPECT_EQ(QColor(Qt::red), saved.pixelColor(178, 88));
}
