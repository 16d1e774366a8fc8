/*
 * Runs pictures through the real scripting calls and reads the results back from a temporary
 * folder. Each picture test adds or finds a shape, takes the core shape behind it, exports that
 * and compares bytes, size or pixels with what is expected. The last test instead sends requests
 * for smaller pictures and, once queued events have run, looks at the notice of the presentation.
 * The fixtures supply the document, so a test relies only on what it has added or, for the title,
 * on the slide that is already there.
 */
#include "vyn/automation/shapes/original_picture.h"

#include "core/base/units.h"
#include "core/drawing/effect.h"
#include "core/drawing/shape.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QImage>
#include <QLocale>
#include <QRandomGenerator>
#include <QTemporaryDir>

// 60 by 40 pixels at 300 to an inch are 0.2 by 0.133 inches, which is 30 by 20 at 150 to an inch;
// hence the size of the second case. Only a picture of modest density with the same extension is
// expected back byte for byte.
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
        // QImage counts dots per metre, so 96 to an inch becomes 3780 and 300 becomes 11811.
        image.setDotsPerMeterX(qRound(c.dots / 0.0254));
        image.setDotsPerMeterY(image.dotsPerMeterX());
        // The source is named by its density, so the first and third case write the same 96.png
        // with the same contents.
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
        // A turned picture no longer looks like its file. The failure is what sends the ordinary
        // export on to drawing the shape.
        shape->setRotation(drawing::Angle::fromDegree(30));
        EXPECT_EQ(E_FAIL, exportOriginalPicture(shape, target)) << "it looks otherwise now";
    }
}

TEST_F(ShapesTest, savedPicturesHoldTheWholeShadow)
{
    const QTemporaryDir folder;
    const QString target = folder.filePath(QStringLiteral("logo.png"));
    zbase::tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 100, 100, 72, 72, added.put()));
    drawing::AbstractShape *shape = getCoreShapeOfApiShape(added.get());
    drawing::OuterShadowEffect shadow;
    shadow.color = drawing::Color::fromRgb(0x000000);
    // 36 points are half an inch, or 75 pixels at 150 to an inch. An export cut off at the shape
    // would be 150 wide, so more than 200 proves that the blur was kept on both sides.
    shadow.blurRadius = 36 * EmuPerPoint;
    drawing::EffectList effects;
    effects.setOuterShadow(shadow);
    shape->setEffects(effects);
    ASSERT_EQ(S_OK, exportShapesToImageFile({ shape }, target, 1));
    EXPECT_GT(QImage(target).width(), 200) << "the inch of the shape has 150";
}

TEST_F(WindowTest, savedPicturesHoldNothingThatOnlyHelpsEditing)
{
    const QTemporaryDir folder;
    const QString target = folder.filePath(QStringLiteral("plan.png"));
    drawing::AbstractShape *title = second->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    ASSERT_TRUE(title->isPlaceholder());
    ASSERT_EQ(S_OK, exportShapesToImageFile({ title }, target, 1));
    // QImage finds two images equal only when their formats match too, so both sides are brought
    // to ARGB32.
    const QImage saved = QImage(target).convertToFormat(QImage::Format_ARGB32);
    ASSERT_FALSE(saved.isNull());
    QImage nothing(saved.size(), saved.format());
    nothing.fill(Qt::transparent);
    EXPECT_TRUE(saved == nothing) << "its prompt is none of the picture";
}

TEST_F(ShapesTest, largePicturesOfOneCommandAreToldTogether)
{
    program.application->settings()->SetValue(Setting::IsShowPicCompressDlg, 1);
    qint64 size = 0;
    const QTemporaryDir folder;
    for (int i = 0; i < 3; ++i) {
        QImage image(700, 600, QImage::Format_RGB32); // 1.2 MiB that nothing makes smaller
        // The seed is the loop counter, so the three pictures differ from each other and none can
        // share the data of another.
        QRandomGenerator(quint32(i)).fillRange(reinterpret_cast<quint32 *>(image.bits()), image.width() * image.height());
        const QString file = folder.filePath(QStringLiteral("%1.png").arg(i));
        ASSERT_TRUE(image.save(file));
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(file).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 70, 60, added.put()));
        requestShapeCompression({ getCoreShapeOfApiShape(added.get()) });
        if (i < 2)
            size += QFileInfo(file).size();
        else
            added->Delete(); // the command took it back
    }
    // The notice is looked for only after queued events have run, so three requests in a row have
    // to end in a single one.
    QCoreApplication::processEvents();
    const auto &all = presentation->notices().all();
    ASSERT_EQ(1u, all.count(KPresentationNotices::LargePictures));
    EXPECT_EQ(QLocale().formattedDataSize(size, 0, QLocale::DataSizeTraditionalFormat), all.at(KPresentationNotices::LargePictures));
    EXPECT_EQ(2u, presentation->notices().largePictures().size()) << "only these are made smaller";

    // Taking the notice away first makes sure that one found later was raised by the second round.
    presentation->notices().remove(KPresentationNotices::LargePictures);
    // The same two files are added again. Their data is in the document already, so they add
    // nothing to its size.
    for (int i = 0; i < 2; ++i) {
        zbase::tv_stdptr<vynoldapi::Shape> again;
        const QString file = folder.filePath(QStringLiteral("%1.png").arg(i));
        ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(file).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 70, 60, again.put()));
        requestShapeCompression({ getCoreShapeOfApiShape(again.get()) });
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(0u, presentation->notices().all().count(KPresentationNotices::LargePictures)) << "they share what was there";
}
