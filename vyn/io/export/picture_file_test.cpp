/*
 * Writes small pictures in memory or to a folder and reads them back by other code than wrote
 * them. GIFs must return each pixel unchanged, while other formats may be off by a little. The
 * second test also compares the types offered for saving with the formats marked as written, so
 * that neither list can grow alone.
 */
#include "vyn/io/export/picture_file.h"

#include "core/drawing/document_for_tests.h"
#include "core/drawing/picture_store.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/paint/vector_file.h"
#include "vyn/io/filters/file_types.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>

/// Read by somebody else's decoder: long rows, noise that fills the table of codes, and a single pixel.
TEST(PictureFile, gifsHoldTheirPixels)
{
    // The second case has even fields of 50 by 40 pixels. The noise of the third needs far more
    // codes than the 4096 of one table, so the table has to be cleared on the way.
    const struct { int width, height; bool isNoise; } cases[] = { { 1, 1, false }, { 300, 200, false }, { 400, 300, true } };
    for (const auto &c : cases) {
        QImage picture(c.width, c.height, QImage::Format_RGB32);
        uint32_t number = 1;
        for (int y = 0; y < c.height; ++y) {
            for (int x = 0; x < c.width; ++x) {
                number = number * 1103515245 + 12345;
                // Noise takes the upper four bits, which makes 16 colours. These fit into the
                // palette, so the comparison below can be exact.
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

/// What people save a slide as, they can put on another one.
TEST(PictureFile, eachFormatThatIsWrittenComesInAgain)
{
    const QTemporaryDir folder;
    const auto document = ObjectRef<drawing::TestDocument>::adopt(new drawing::TestDocument);
    QImage picture(40, 30, QImage::Format_RGB32);
    picture.fill(qRgb(200, 40, 10));
    QStringList names;
    for (const FileType *type : savedPictureTypes()) {
        // The extension without its first character; "slide." brings the dot back below.
        const QString name = QLatin1String(type->extension + 1);
        if (zpt::isVectorFormat(name.toLatin1()))
            continue;
        names.append(name);
        QFile file(folder.filePath("slide.") + name);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && writePicture(picture, &file, name)) << type->extension;
        // Closed first, so that all bytes are in the file before it is read by its name.
        file.close();
        zbase::tv_stdptr<IKBlipAtom> read;
        ASSERT_EQ(S_OK, document->drawings->pictureStore()->createFromFile(0, file.fileName(), read.put(), 0)) << type->extension;
        const QImage found = read->image().toImage();
        ASSERT_EQ(picture.size(), found.size()) << type->extension;
        // Formats with losses may change a colour slightly, hence a distance of up to 4.
        EXPECT_NEAR(200, found.pixelColor(20, 15).red(), 4) << type->extension;
        EXPECT_NEAR(40, found.pixelColor(20, 15).green(), 4) << type->extension;
    }
    for (const zpt::PictureFormat &format : zpt::pictureFormats())
        EXPECT_TRUE(!format.can(zpt::PictureFormat::Written) || names.contains(QLatin1String(format.suffix()))) << format.name << " has no codec";
}
