/*
 * Checks that paintOnce() hands out one picture for equal looks and that each still lands in its
 * place. Copies of a QImage share their cache key until one is changed, so equal keys mean one
 * picture.
 */
#include "core/drawing/look_image.h"

#include <gtest/gtest.h>

TEST(LookImage, whatLooksAlikeIsOnePicture)
{
    QImage page(200, 100, QImage::Format_RGB32);
    page.fill(Qt::white);
    QPainter painter(&page);
    const auto paint = [&painter](const QRectF &place, const QByteArray &what, const QColor &color) {
        drawing::LookImage image(&painter, place);
        image.paintOnce(what, [&](QPainter *p) { p->fillRect(place, color); });
        image.draw(&painter);
        return image.image().cacheKey();
    };
    const qint64 red = paint({ 10, 10, 20, 20 }, "red", Qt::red);
    // With its margin this spans 58.4 to 82.4, so 25 pixels instead of 24, and must still get the
    // first picture.
    EXPECT_EQ(red, paint({ 60.4, 40, 20, 20 }, "red", Qt::red));
    EXPECT_NE(red, paint({ 190, 10, 20, 20 }, "red", Qt::red)) << "half of it lies beside the page";
    EXPECT_NE(red, paint({ 110, 10, 20, 20 }, "blue", Qt::blue));
    const struct { QPoint at; QColor color; } cases[] = { { { 20, 20 }, Qt::red }, { { 70, 50 }, Qt::red }, { { 195, 20 }, Qt::red }, { { 120, 20 }, Qt::blue }, { { 40, 20 }, Qt::white } };
    for (const auto &c : cases)
        EXPECT_EQ(c.color.rgb(), page.pixel(c.at)) << c.at.x();
}
