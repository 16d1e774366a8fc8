#include "vyn/automation/shapes/original_picture.h"

#include "core/drawing/shape.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"

#include <QImage>
#include <QTemporaryDir>

TEST_F(ShapesTest, picturesComeBackAsTheyWere)
{
    const QTemporaryDir folder;
    const struct {
        int dots;
        const char *target;
        QSize size;
        bool isSame;
    } cases[] = { { 96, "same.png", { 60, 40 }, true }, { 300, "fine.png", { 30, 20 }, false }, { 96, "other.jpg", { 60, 40 }, false } };
    for (const auto &c : cases) {
        QImage image(60, 40, QImage::Format_ARGB32);
        image.fill(Qt::transparent);
        image.setDotsPerMeterX(qRound(c.dots / 0.0254));
        image.setDotsPerMeterY(image.dotsPerMeterX());
        const QString file = folder.filePath(QStringLiteral("%1.png").arg(c.dots)), target = folder.filePath(QLatin1String(c.target));
        ASSERT_TRUE(image.save(file));
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(file).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, added.put()));
        drawing::AbstractShape *shape = getCoreShapeOfApiShape(added.get());
        ASSERT_EQ(S_OK, exportOriginalPicture(shape, target)) << c.target;
        EXPECT_EQ(c.size, QImage(target).size()) << c.target;
        const auto bytes = [](const QString &path) {
            QFile read(path);
            return read.open(QFile::ReadOnly) ? read.readAll() : QByteArray();
        };
        EXPECT_EQ(c.isSame, bytes(file) == bytes(target)) << c.target;
        shape->setRotation(drawing::Angle::fromDegree(30));
        EXPECT_EQ(E_FAIL, exportOriginalPicture(shape, target)) << "it looks otherwise now";
    }
}
