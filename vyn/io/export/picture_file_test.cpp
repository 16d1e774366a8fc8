#include "vyn/io/export/picture_file.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>

/// Read by somebody else's decoder: long rows, noise that fills the table of codes, and a single pixel.
TEST(PictureFile, gifsHoldTheirPixels)
{
    const struct { int width, height; bool isNoise; } cases[] = { { 1, 1, false }, { 300, 200, false }, { 400, 300, true } };
    for (const auto &c : cases) {
        QImage picture(c.width, c.height, QImage::Format_RGB32);
        uint32_t number = 1;
        for (int y = 0; y < c.height; ++y) {
            for (int x = 0; x < c.width; ++x) {
                number = number * 1103515245 + 12345;
                const int color = c.isNoise ? int(number >> 28) : (x / 50 + y / 40) % 5;
                picture.setPixel(x, y, qRgb(color * 16, 255 - color * 16, color == 3 ? 255 : 0));
            }
        }
        QByteArray file;
        QBuffer device(&file);
        device.open(QIODevice::WriteOnly);
        ASSERT_TRUE(writePicture(picture, &device, QStringLiteral("GIF")));
        EXPECT_EQ(picture, QImage::fromData(file, "gif").convertToFormat(QImage::Format_RGB32)) << c.width;
    }
}
