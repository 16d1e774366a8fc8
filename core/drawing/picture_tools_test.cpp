/*
 * Shrinks, exchanges, cuts and turns the pictures of shapes and reads the outcome back from the
 * shape. Each test gets a fixture of its own: a square shape of one inch with a picture of 800 by
 * 400 pixels, red on the left and blue on the right. So one pixel tells which half is left, and
 * pixels shown across the shape are pixels per inch. Reductions run in a fixed order: construct a
 * SmallerPicture, make(), then use(). The expected sizes and fractions follow from these measures,
 * so another fixture picture needs other numbers throughout.
 */
#include "core/drawing/picture_tools.h"

#include "core/drawing/document_for_tests.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/svg.h"
#include "core/paint/variant_image.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QPainter>

using namespace drawing;

namespace {

struct PictureTools : testing::Test {
    PictureTools()
    {
        QImage image(800, 400, QImage::Format_RGB32);
        image.fill(Qt::red);
        // The temporary painter ends with this statement, so nothing paints on the image any more
        // when it is saved.
        QPainter(&image).fillRect(400, 0, 400, 400, Qt::blue);
        image.setText("Comment", "Patient: Anna");
        // The picture takes the way through an encoded file because the PNG carries the text
        // along, which keepWhatIsSeen then expects to be gone. QImage::save() opens the closed
        // buffer for writing itself.
        QBuffer file;
        image.save(&file, "png");
        BlipAtomPtr atom;
        document.tree->drawingDataMgr()->pictureStore()->create(BlipPng, zbase::byteSource(file.data()), atom.put());
        Fill picture(FillPicture);
        picture.setBlip(Blip(atom.get()));
        picture.setStretched(true);
        shape = document.tree->createIndividualShape(ShapeRect);
        // EMU, 914400 to the inch.
        shape->setExtents({ 914400, 914400 });
        shape->setPicture(picture);
    }
    // Asks the shape anew at each call, so after use() or exchangePicture() it gives the new
    // picture.
    zpt::VariantImage image() const { return shape->picture().blip().blipAtom()->image(); }

    TestDocument document;
    AbstractShape *shape;
};

}

TEST_F(PictureTools, keepWhatIsSeen)
{
    Fill cropped = shape->picture();
    cropped.setSourceRectangle({ 0.5, 0, -0.1, 0 }); // the blue half, and a margin
    shape->setPicture(cropped);
    const auto compress = [&](const PictureDiet &diet) {
        SmallerPicture picture(shape, diet);
        picture.make();
        return picture.use();
    };
    // Of the 800 pixels the left 400 go. The margin was 0.1 of 800, so 80 pixels, and must become
    // 80 / 400 = 0.2 of what is left, or the blue half would be shown wider than before.
    EXPECT_EQ(S_OK, compress({ 0, true }));
    EXPECT_EQ(400, image().orgWidth());
    EXPECT_EQ(QStringList(), image().toImage().textKeys()) << "names of patients go, too";
    EXPECT_GT(qBlue(image().toImage().pixel(2, 2)), 200);
    EXPECT_NEAR(-0.2, shape->picture().sourceRectangle().right, 1e-9);
    EXPECT_EQ(0, shape->picture().sourceRectangle().left);

    EXPECT_TRUE(_CanPicDecreResolution(shape, 96));
    // All 400 rows lie within one inch, so 96 per inch leaves 96 rows.
    EXPECT_EQ(S_OK, compress({ 96 }));
    EXPECT_EQ(96, image().orgHeight());
    // 400 pixels at 96 per inch are 300 points. Fewer pixels must come with a lower resolution in
    // the file, else the picture would count as 72 points.
    EXPECT_NEAR(300, image().widthIn(zpt::LengthUnit::Point), 4) << "its natural size stays";
    EXPECT_FALSE(_CanPicDecreResolution(shape, 96));
    // A second run finds nothing to gain and says so with S_FALSE, so repeated runs don't wear the
    // picture down.
    EXPECT_EQ(S_FALSE, compress({ 96 }));
}

TEST_F(PictureTools, filmsStayCroppedWhateverStandsForThem)
{
    zbase::tv_stdptr<IKExObjAtom> film;
    ASSERT_EQ(S_OK, document.tree->drawingDataMgr()->createMedia(MediaVideo, film.put()));
    shape->setMedia(film.get());
    // The top 0.3 is cut off: 280 of 400 rows stay, which gives the frame of 800 by 280 below.
    const RelativeRectangle crop(0, 0.3, 0, 0);
    Fill cropped = shape->picture();
    cropped.setSourceRectangle(crop);
    shape->setPicture(cropped);
    SmallerPicture smaller(shape, { 0, true });
    smaller.make();
    // The result doesn't matter here, only that the crop outlives a diet that deletes cropped
    // parts.
    smaller.use();
    EXPECT_EQ(crop, shape->picture().sourceRectangle());
    EXPECT_TRUE(keepsCropped(shape));
    QImage other(100, 300, QImage::Format_RGB32);
    other.fill(Qt::green);
    BlipAtomPtr atom;
    document.tree->drawingDataMgr()->pictureStore()->createFromImage(BlipPng, other, atom.put());
    const QRectF frame(0, 0, 800, 280);
    // The new picture is upright, and without a film it would be cut afresh to fill the frame.
    // Here it takes over the crop unchanged, and its own pixels stay complete.
    EXPECT_EQ(frame, exchangePicture(shape, pictureFill(document.tree->drawingDataMgr(), atom.get()), frame, other.size()));
    EXPECT_EQ(crop, shape->picture().sourceRectangle());
    EXPECT_EQ(other.size(), image().toImage().size());
}

TEST_F(PictureTools, magnifiedPiecesStayWhereTheyWere)
{
    // Seen are columns 99.6 to 119.7 and rows 30.25 to 60, so the edges fall within pixels.
    const RelativeRectangle before(99.6 / 800, 30.25 / 400, 680.3 / 800, 340 / 400.0);
    Fill cropped = shape->picture();
    cropped.setSourceRectangle(before);
    shape->setPicture(cropped);
    SmallerPicture picture(shape, { 0, true });
    picture.make();
    ASSERT_EQ(S_OK, picture.use());
    // Only whole pixels can go: columns 99 to 120 and rows 30 to 60 remain, 21 by 30.
    EXPECT_EQ(QSize(21, 30), image().toImage().size());
    // Maps the remaining crop back to pixels of the old picture. The left edge needs a crop of 0.6
    // / 21; without it the piece would jump by 0.6 of some 20 visible pixels, plain to see at this
    // magnification.
    const QRectF seen = shape->picture().sourceRectangle().of(QRectF(99, 30, 21, 30));
    EXPECT_NEAR(99.6, seen.left(), 1e-6);
    EXPECT_NEAR(30.25, seen.top(), 1e-6);
    EXPECT_NEAR(800 - 680.3, seen.right(), 1e-6);
    EXPECT_NEAR(60, seen.bottom(), 1e-6);
}

TEST_F(PictureTools, onlyPhotosLoseSharpness)
{
    const QImage plan = image().toImage();
    QImage photo(400, 400, QImage::Format_RGB32), scan(400, 400, QImage::Format_Mono);
    for (int i = 0; i < 400 * 400; ++i) {
        // The product wraps at 32 bits and its top four bits give 0 to 15, scattered but the same
        // in each run. Neighbouring pixels thus differ, which lossless packing handles badly.
        const int noise = int(i * 2654435761u >> 28);
        photo.setPixelColor(i % 400, i / 400, QColor::fromHsv(i % 360, 100 + noise, 200));
        scan.setPixel(i % 400, i / 400, noise & 1);
    }
    const struct {
        const QImage &image;
        HRESULT made;
        const char *format;
    } cases[] = { { plan, S_OK, "png" }, { photo, S_OK, "jpeg" }, { scan, S_FALSE, "png" } };
    // All three have 400 rows in one inch and are stored as PNG, so 300 per inch asks for fewer of
    // each. The flat plan shrinks but stays lossless, the photo becomes a JPEG, and the scan of
    // pure black and white is left alone.
    for (const auto &c : cases) {
        BlipAtomPtr atom;
        document.tree->drawingDataMgr()->pictureStore()->createFromImage(BlipPng, c.image, atom.put());
        Fill fill = shape->picture();
        fill.setBlip(Blip(atom.get()));
        shape->setPicture(fill);
        SmallerPicture picture(shape, { 300 });
        picture.make();
        EXPECT_EQ(c.made, picture.use()) << c.format;
        EXPECT_EQ(c.format, image().format());
    }
}

TEST_F(PictureTools, cutOutPhotosGetNoFringe)
{
    QImage photo(800, 400, QImage::Format_RGB32);
    photo.fill(Qt::white);
    // The edge at 403 lands at 403 * 0.24 = 96.72 after scaling to 96 rows, within a pixel. A
    // plain reduction would mix white and blue there, and the mixture is no longer the clear
    // colour.
    QPainter(&photo).fillRect(403, 0, 397, 400, Qt::blue);
    BlipAtomPtr atom;
    document.tree->drawingDataMgr()->pictureStore()->createFromImage(BlipJpeg, photo, atom.put());
    Fill fill = shape->picture();
    fill.setBlip(Blip(atom.get()));
    setClearColor(fill.mutableBlip().mutableEffects(), Color::fromRgb(0xFFFFFF));
    shape->setPicture(fill);
    SmallerPicture smaller(shape, { 96 });
    smaller.make();
    ASSERT_EQ(S_OK, smaller.use());
    QImage shown = image().toImage();
    // The effects that are left are applied as for display, so the test holds whether the white
    // was removed before or is still to be removed.
    recolor(shown, shape->picture().blip().effects(), shape->colorScheme());
    EXPECT_EQ(96, shown.height());
    int whitish = 0, seen = 0;
    for (int x = 0; x < shown.width(); ++x) {
        const QRgb pixel = shown.pixel(x, 50);
        seen += qAlpha(pixel) > 0;
        // The blue has no red and white has 255, so more than 60 means that about a quarter of
        // white or more got in.
        whitish += qAlpha(pixel) > 0 && qRed(pixel) > 60;
    }
    EXPECT_EQ(0, whitish);
    // 397 blue columns * 0.24 are 95.3. This also shows that the proportions stay: squeezed into a
    // square, only half as many would be left.
    EXPECT_NEAR(96, seen, 1);
}

TEST_F(PictureTools, drawingsLoseWhatWasCropped)
{
    const QByteArray drawing = "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"80\" height=\"40\"><rect width=\"40\" height=\"40\" fill=\"red\"/>"
                               "<rect x=\"40\" width=\"40\" height=\"40\" fill=\"blue\"/></svg>";
    BlipAtomPtr atom;
    ASSERT_EQ(S_OK, document.tree->drawingDataMgr()->pictureStore()->create(BlipSvg, zbase::byteSource(drawing), atom.put()));
    Fill picture = pictureFill(document.tree->drawingDataMgr(), atom.get());
    picture.setSourceRectangle({ 0.5, 0, 0, 0 });
    shape->setPicture(picture);
    EXPECT_GT(image().orgWidth(), 1000) << "what other programs show is fine enough to print";
    EXPECT_NEAR(60, image().widthIn(zpt::LengthUnit::Point), 0.1);
    SmallerPicture smaller(shape, { 0, true });
    smaller.make();
    EXPECT_EQ(S_OK, smaller.use());
    // The drawing itself has to go, since its text still describes the red half.
    EXPECT_FALSE(shape->picture().blip().blipSvg().getSvgBilpAtom());
    const QImage pixels = image().toImage();
    EXPECT_GT(pixels.height(), 200) << "fine enough to print";
    EXPECT_GT(qBlue(pixels.pixel(2, 2)), 200);
    EXPECT_EQ(0, shape->picture().sourceRectangle().left);
}

TEST_F(PictureTools, anotherPictureTakesPlaceAndColorsOfTheOldOne)
{
    const Fill another = shape->picture(); // twice as wide as high
    const QRectF frame(100, 100, 300, 300);
    // Twice as wide as high, the whole picture gets 300 by 150 in this frame, and half of the 150
    // left over goes above it: 100 + 75 = 175.
    EXPECT_EQ(QRectF(100, 175, 300, 150), exchangePicture(shape, another, frame, { 800, 400 }));
    EXPECT_EQ(0, shape->picture().sourceRectangle().left);

    Fill grey = another;
    Blip blip = grey.blip();
    setPictureColors(blip.mutableEffects(), PictureColors::Grayscale);
    setClearColor(blip.mutableEffects(), Color::fromRgb(0xFF0000));
    grey.setBlip(blip);
    grey.setSourceRectangle({ 0, 0.2, 0, 0 });
    shape->setPicture(grey);
    EXPECT_EQ(frame, exchangePicture(shape, another, frame, { 800, 400 })) << "it was cut to fill its frame";
    // To cover a square, half of the width goes, a quarter at each side. The old crop isn't kept:
    // with its 0.2 the frame would belong to a whole of 300 by 375, not to one of two to one.
    EXPECT_NEAR(0.25, shape->picture().sourceRectangle().left, 1e-9);
    EXPECT_NEAR(0.25, shape->picture().sourceRectangle().right, 1e-9);
    EXPECT_NEAR(0, shape->picture().sourceRectangle().top, 1e-9);
    // Grayscale moves on to the new picture; the clear colour doesn't, as it was chosen for the
    // pixels of the old one.
    EXPECT_EQ(1, shape->picture().blip().effects().count());
    EXPECT_EQ(PictureColors::Grayscale, pictureColors(shape->picture().blip().effects()));
}

TEST_F(PictureTools, anotherPictureCoversWhatTheOldOneFilled)
{
    const Fill another = shape->picture();
    const QRectF frame(100, 100, 300, 300);
    AbstractShape *box = document.tree->createIndividualShape(ShapeRect);
    box->setFill(another);
    EXPECT_EQ(frame, exchangePicture(box, another, frame, { 800, 400 }));
    EXPECT_NEAR(0.25, box->fill().sourceRectangle().left, 1e-9) << "not squeezed";

    // Some programs say how far a photo reaches beyond its frame.
    Fill beyond = another;
    // Negative values reach outwards, here half a frame at each side: 600 by 300, undistorted.
    beyond.setStretchRectangle({ -0.5, 0, -0.5, 0 });
    shape->setPicture(beyond);
    // The size handed over decides, not the pixels: 400 by 800 covers the square as 300 by 600 and
    // loses a quarter above and below. The old reach must be cleared, or it would distort the new
    // cut.
    EXPECT_EQ(frame, exchangePicture(shape, another, frame, { 400, 800 }));
    EXPECT_NEAR(0.25, shape->picture().sourceRectangle().top, 1e-9);
    EXPECT_TRUE(shape->picture().stretchRectangle().isNull());
}

TEST_F(PictureTools, aNewVersionOfAPlanLiesExactlyOverTheOldOne)
{
    const Fill another = shape->picture();
    const struct {
        RelativeRectangle crop;
        QRectF frame; ///< all is 800 by 400
    } cases[] = { { { 0, 0, 0.5, 0 }, { 0, 0, 400, 400 } }, { { 0.1, 0.25, 0.4, 0.25 }, { 80, 100, 400, 200 } }, { { -0.5, 0, 0, 0 }, { 0, 0, 1200, 400 } } };
    // 3001 by 1500 isn't quite two to one; such rounding must still count as the same proportions.
    // Margins, as in the third case, are kept like crops.
    for (const auto &c : cases) {
        Fill cropped = another;
        cropped.setSourceRectangle(c.crop);
        shape->setPicture(cropped);
        EXPECT_EQ(c.frame, exchangePicture(shape, another, c.frame, { 3001, 1500 }));
        EXPECT_EQ(c.crop, shape->picture().sourceRectangle()) << c.crop.left;
    }
}

TEST_F(PictureTools, photosBehindPagesAreCutWhereOthersSeeIt)
{
    const Fill photo = shape->picture();
    const double width = naturalSizeOf(photo).width();
    // The rooms lose at different sides: the first two left and right, the flat one above and
    // below.
    for (const QSizeF &room : { QSizeF(960, 540), QSizeF(540, 720), QSizeF(700, 100) }) {
        Fill cut = photo;
        cropToCover(cut, room);
        const Fill tile = asMiddleTile(cut, room), back = fromMiddleTile(tile, room);
        EXPECT_FALSE(tile.isStretched());
        // The height is half the width, hence the factor 2. With a natural width of 600 points,
        // the first room gives max(1.6, 1.8) = 1.8.
        EXPECT_NEAR(std::max(room.width() / width, room.height() / width * 2), tile.tileHorizontalRatio(), 0.0001);
        EXPECT_NEAR(cut.sourceRectangle().left, back.sourceRectangle().left, 0.0001);
        EXPECT_NEAR(cut.sourceRectangle().top, back.sourceRectangle().top, 0.0001);
        EXPECT_TRUE(back.isStretched());
        // In one direction the tile is just as large as its room, so a room larger by a tenth
        // isn't covered.
        EXPECT_FALSE(fromMiddleTile(tile, room * 1.1).isStretched()) << "it repeats there";
    }
}

TEST_F(PictureTools, photosInTurnedShapesLookTheSameWherePhotosStayUpright)
{
    const Fill photo = shape->picture(); // red on the left, blue on the right
    AbstractShape *filled = document.tree->createIndividualShape(ShapeEllipse);
    filled->setExtents({ 914400, 914400 });
    filled->setFill(photo);
    EXPECT_FALSE(turnsItsPhoto(filled));
    const struct {
        int degrees;
        bool flipH, flipV, isRedAbove;
    } cases[] = { { 90, false, false, true }, { 90, true, false, false }, { 90, false, true, true }, { 270, false, false, false } };
    // Flips come before the turn. A quarter turn clockwise brings the left side up, so red is
    // above; flipped horizontally first, blue is. A vertical flip doesn't exchange the halves, and
    // 270 degrees bring the left side down.
    for (const auto &one : cases) {
        filled->setRotation(Angle::fromDegree(one.degrees));
        filled->setHorizontalFlipped(one.flipH);
        filled->setVerticalFlipped(one.flipV);
        ASSERT_TRUE(turnsItsPhoto(filled));
        const Fill upright = uprightPhoto(filled);
        const QImage seen = upright.blip().blipAtom()->image().toImage();
        EXPECT_EQ(one.isRedAbove, qRed(seen.pixel(seen.width() / 2, seen.height() / 4)) > 200) << one.degrees << one.flipH << one.flipV;
        filled->setFill(upright);
        // The turn is now in the pixels while the shape is still rotated. Were this still true,
        // converting again would turn the photo twice.
        EXPECT_FALSE(turnsItsPhoto(filled));
        // The next case needs the original again, as the upright copy no longer counts as turned.
        filled->setFill(photo);
    }
}
