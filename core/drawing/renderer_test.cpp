/*
 * Paints small models into pictures in memory and compares single pixels, painted areas and
 * working times with numbers worked out by hand. Most tests set up a model, hand it to painted(),
 * which puts it through a fresh renderer, and read the picture directly or through paintedArea().
 * Coordinates of models are twips and those of checks are pixels, so a point of the model lies at
 * 100 plus its twips divided by TwipsPerPixel. Tests of fills and image effects leave the renderer
 * out and call fillPath(), blur() and recolored() themselves. Each test builds its own data, so
 * their order does not matter.
 */
#include "core/base/units.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/render_model_for_tests.h"
#include "core/paint/hatch.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/pdf_generator.h"
#include "core/paint/variant_image.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>

using namespace drawing;

namespace {

using Model = TestRenderModel;

/// The model in the middle of a clear picture of 300 x 260 pixels, its corner at (100, 100).
QImage painted(Model &model, int stage = RenderEverything, double degrees = 0, double pixelRatio = 1)
{
    zpt::ImagePainter painter(300, 260, pixelRatio);
    painter.setupPageCoordinate();
    painter.translate(100 * TwipsPerPixel, 100 * TwipsPerPixel);
    // Comes after the move, so the model turns about its own corner at (100, 100) and not about
    // that of the picture.
    painter.rotate(degrees);
    SingleVisualRenderer(&model, {}).draw(&painter, stage);
    painter.end();
    return painter.image();
}

// The smallest rectangle around all pixels whose alpha is above the limit, in pixels of the image
// itself, so a pixel ratio of 2 doubles it. It stays empty when there are none. The default limit
// passes over the faintest traces of smoothing and blur.
QRect paintedArea(const QImage &image, int alpha = 3)
{
    QRect area;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            if (qAlpha(image.pixel(x, y)) > alpha)
                area |= QRect(x, y, 1, 1);
        }
    }
    return area;
}

// An opaque red line. Opaque matters to the tests that look for high alpha, and the width grows to
// both sides of the outline: 3 points are 4 pixels, 2 of them outside.
Outline thickLine(double points)
{
    Outline line;
    line.setWidth(points * EmuPerPoint);
    line.setFill(Fill(Color::fromRgb(0xFF0000)));
    return line;
}

}

TEST(Renderer, paintsNothingOutsideItsBounds)
{
    QVector<Model> models;
    // The reference points into the vector, and the next append may move its contents. Finish with
    // one model before adding another.
    const auto add = [&]() -> Model & {
        models.append(Model());
        return models.last();
    };
    Model &arrows = add();
    arrows.geometry = Geometry2D(ShapeStraightConnector1);
    arrows.line = thickLine(4);
    arrows.line.setHeadEnd(EndArrow);
    arrows.line.setTailEnd(EndDiamond);
    arrows.line.setTailEndLength(EndLong);
    Model &corners = add();
    corners.geometry = Geometry2D(ShapeStar5);
    corners.line = thickLine(6);
    corners.line.setJoinType(JoinMiter);
    // One effect for each round, so that a failure names its culprit: the index printed below is i
    // + 2, since arrows and corners come first. 0 is a plain shadow, 1 a squeezed and skewed one,
    // 2 glow, 3 reflection, 4 blur, 5 a camera.
    for (int i = 0; i < 6; ++i) {
        Model &m = add();
        // Only the model is told of this turn. The painter stays upright, because painted() is
        // called without degrees.
        m.turn = i * 30;
        m.line = thickLine(2);
        Color grey = Color::fromRgb(0x000000);
        OuterShadowEffect shadow;
        shadow.color = grey;
        shadow.distance = 10 * EmuPerPoint;
        shadow.direction.setDegree(200);
        shadow.blurRadius = 8 * EmuPerPoint;
        if (i == 1) {
            shadow.verticalScale = 0.3;
            shadow.horizontalSkew.setDegree(-30);
            shadow.rotateWithShape = false;
        }
        if (i < 2)
            m.effectList.setOuterShadow(shadow);
        GlowEffect glow;
        glow.color = grey;
        glow.radius = 12 * EmuPerPoint;
        if (i == 2)
            m.effectList.setGlow(glow);
        ReflectionEffect reflection;
        reflection.verticalScale = -1;
        reflection.distance = 5 * EmuPerPoint;
        reflection.direction.setDegree(90);
        if (i == 3)
            m.effectList.setReflection(reflection);
        BlurEffect blurred;
        blurred.radius = 9 * EmuPerPoint;
        if (i == 4)
            m.effectList.setBlur(blurred);
        if (i == 5)
            m.scene.setCameraType(PrsetCameraType(51));
    }
    Model &deep = add();
    deep.relief.setExtrusionHeight(20 * EmuPerPoint);
    deep.scene.setCameraType(PrsetCameraType(2));
    for (int i = 0; i < models.size(); ++i) {
        const QRect seen = paintedArea(painted(models[i]));
        const QRectF bounds = SingleVisualRenderer(&models[i], {}).getBoundary();
        // Bounds come in twips from the model's corner, and this brings them to the pixels of the
        // picture. The margin of 1.5 below allows for smoothing and for edges between pixels. Only
        // paint outside the bounds fails; bounds that are too wide pass.
        const QRectF pixels(bounds.x() / TwipsPerPixel + 100, bounds.y() / TwipsPerPixel + 100,
            bounds.width() / TwipsPerPixel, bounds.height() / TwipsPerPixel);
        EXPECT_FALSE(seen.isEmpty()) << i;
        EXPECT_TRUE(pixels.adjusted(-1.5, -1.5, 1.5, 1.5).contains(seen)) << i;
    }
}

TEST(Renderer, halfClearLinesAreNoDarkerWhereTheirHeadsBegin)
{
    for (const LineEndType head : { EndTriangle, EndStealth, EndDiamond, EndOval, EndArrow }) {
        for (const bool turned : { false, true }) {
            Model model;
            model.geometry = Geometry2D(turned ? ShapeBentConnector3 : ShapeStraightConnector1);
            Color pale = Color::fromRgb(0xFF0000);
            pale.addTransform(Color::Alpha, 0.4);
            model.line = thickLine(6);
            model.line.setFill(Fill(pale));
            model.line.setHeadEnd(head);
            model.line.setTailEnd(head);
            const QImage image = painted(model);
            EXPECT_FALSE(paintedArea(image, 95).isEmpty()) << head;
            EXPECT_TRUE(paintedArea(image, 104).isEmpty()) << head << turned;
        }
    }
}

TEST(Renderer, bodiesWithoutAFillHideNothing)
{
    Model deep;
    deep.relief.setExtrusionHeight(20 * EmuPerPoint);
    deep.scene.setCameraType(PrsetCameraType(2));
    // Shows that this body is visible with a fill; otherwise the check for an empty picture below
    // would prove nothing.
    EXPECT_FALSE(paintedArea(painted(deep)).isEmpty());
    deep.body = Fill(FillNone);
    EXPECT_TRUE(paintedArea(painted(deep)).isEmpty());
}

// The 60000 rectangles tile the body without gaps, each a third of a pixel wide. Sides for every
// edge would be 240000 faces, hence the limit on time. The clock starts once the path is built, so
// only painting counts.
TEST(Renderer, countlessPiecesAreSeenWithoutTheirSides)
{
    struct Pieces : Model {
        PainterPathItem all;
        PathItemList getPaths() const override { return { all }; }
    } deep;
    deep.relief.setExtrusionHeight(20 * EmuPerPoint);
    deep.scene.setCameraType(PrsetCameraType(2));
    constexpr int Columns = 300, Rows = 200;
    const double width = deep.size.width() / Columns, height = deep.size.height() / Rows;
    for (int i = 0; i < Columns * Rows; ++i)
        deep.all.path.addRect(i % Columns * width, i / Columns * height, width, height);
    const WorkingTime time;
    EXPECT_FALSE(paintedArea(painted(deep)).isEmpty());
    EXPECT_LT(time.milliseconds(), 5000);
}

TEST(Renderer, shadowsFallWhereTheyShould)
{
    Model model;
    OuterShadowEffect shadow;
    shadow.color = Color::fromRgb(0x00FF00);
    shadow.distance = 15 * EmuPerPoint; // 20 pixels
    model.effectList.setOuterShadow(shadow);
    QImage image = painted(model);
    // The shape ends at x = 200 and its shadow, 20 pixels further right, at 220. So 195 shows the
    // shape, 215 the shadow alone and 225 nothing.
    EXPECT_EQ(qRgb(0, 0, 255), image.pixel(195, 130)); // the shape is above
    EXPECT_EQ(qRgb(0, 255, 0), image.pixel(215, 130));
    EXPECT_EQ(0u, image.pixel(225, 130));

    // Nobody sees the shadow through the shape.
    Color glass = Color::fromRgb(0x0000FF);
    glass.setOpacity(0.5);
    model.body = Fill(glass);
    image = painted(model);
    // Blue glass has no green of its own, so any green here would be the shadow shining through.
    EXPECT_EQ(0, qGreen(image.pixel(150, 130)));
    EXPECT_EQ(qRgb(0, 255, 0), image.pixel(215, 130));
}

// To give a logo one ended the program.
TEST(Renderer, picturesWithHolesHaveInnerShadowsToo)
{
    QImage logo(20, 12, QImage::Format_ARGB32);
    logo.fill(Qt::transparent);
    // The painter is a temporary and ends with this statement, before the logo is saved. The logo
    // has the proportions of the model, 20 by 12 to 100 by 60, so its clear half begins at x =
    // 150.
    QPainter(&logo).fillRect(0, 0, 10, 12, Qt::white);
    QBuffer file;
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && logo.save(&file, "PNG"));
    Model model;
    model.body = Fill(FillPicture);
    model.body.setStretched(true);
    model.body.setBlip(Blip(createBlipAtom(BlipPng, zbase::byteSource(file.data())).get()));
    InnerShadowEffect &shadow = model.effectList.mutableInnerShadow();
    shadow.color = Color::fromRgb(0);
    shadow.distance = 6 * EmuPerPoint;
    const QImage image = painted(model);
    // The shadow follows the edge of what is opaque in the picture, not the outline of the shape.
    // It is 8 pixels wide, from 142 to 150: 147 is dark, 130 is still white, and the hole at 180
    // stays clear.
    EXPECT_LT(qRed(image.pixel(147, 130)), 50);
    EXPECT_EQ(qRgb(255, 255, 255), image.pixel(130, 130));
    EXPECT_EQ(0, qAlpha(image.pixel(180, 130)));
}

TEST(Renderer, overlaysMixWithTheShapeAlone)
{
    Model model;
    Color half = Color::fromRgb(0xFF0000);
    half.setOpacity(0.5);
    model.body = Fill(half);
    FillOverlayEffect &overlay = model.effectList.mutableFillOverlay();
    overlay.fill = Fill(Color::fromRgb(0xFFFF00));
    overlay.blend = BlendMultiply;
    // Where the shape is half clear, the overlay counts half as it is and half multiplied: 0.5 *
    // yellow + 0.5 * (yellow * red) gives full red and half green, about 127. The overlay is
    // opaque, so alpha becomes 255.
    const QRgb mixed = painted(model).pixel(150, 130);
    EXPECT_EQ(255, qAlpha(mixed));
    EXPECT_EQ(255, qRed(mixed));
    EXPECT_NEAR(127, qGreen(mixed), 2);
}

TEST(Renderer, stagesLeaveOutWhatComesLater)
{
    Model model;
    model.line = thickLine(3);
    // The fill comes before the outline in the order of stages, so only the 100 by 60 pixels of
    // the body appear. With the line of 4 pixels, half of it outside, each side moves out by 2:
    // from 98, 104 wide and 64 high.
    EXPECT_EQ(QRect(100, 100, 100, 60), paintedArea(painted(model, RenderFill)));
    EXPECT_EQ(QRect(98, 98, 104, 64), paintedArea(painted(model)));
}

TEST(Renderer, gradientsRunTheRightWay)
{
    Fill fill(FillGradient);
    fill.setStops({ { Color::fromRgb(0), 0 }, { Color::fromRgb(0xFFFFFF), 1 } });
    // Black is the first stop and white the last. Each row names a point near either end of the
    // run, for a shape that covers x from 100 to 199 and y from 100 to 159.
    const struct {
        FillShadeType type;
        double angle, turn;
        bool withShape;
        QPoint dark, light;
    } cases[] = {
        { ShadeLinear, 0, 0, true, { 102, 130 }, { 197, 130 } },
        { ShadeLinear, 90, 0, true, { 150, 102 }, { 150, 157 } },
        { ShadeLinear, 45, 0, true, { 102, 102 }, { 197, 157 } },
        { ShadeLinear, 0, 180, false, { 197, 130 }, { 102, 130 } }, // upright after the shape was turned over
        { ShadeCircle, 0, 0, true, { 150, 130 }, { 101, 101 } },
        { ShadeRect, 0, 0, true, { 150, 130 }, { 101, 130 } },
        { ShadeShape, 0, 0, true, { 150, 130 }, { 150, 101 } },
    };
    for (const auto &c : cases) {
        Model model;
        model.body = fill;
        model.body.setShadeType(c.type);
        model.body.setLinearAngle(PositiveFixedAngle::fromDegree(c.angle));
        // Halves from all four sides shrink the focus to the middle of the shape, (150, 130).
        // Circle, rectangle and shape gradients start there with black and reach white towards the
        // edges.
        model.body.setFocusRectangle({ 0.5, 0.5, 0.5, 0.5 });
        model.body.setRotateWithShape(c.withShape);
        // The painter is not turned along with this. A gradient that stays upright must therefore
        // run backwards in the model's own coordinates, which is why dark and light change places
        // in the row with 180.
        model.turn = c.turn;
        const QImage image = painted(model);
        EXPECT_LT(qRed(image.pixel(c.dark)), 60) << c.type << ' ' << c.angle;
        EXPECT_GT(qRed(image.pixel(c.light)), 225) << c.type << ' ' << c.angle;
    }
}

TEST(Renderer, gradientsOfTwoColoursMixLightAndOthersNumbers)
{
    const Color red = Color::fromRgb(0xFF0000), blue = Color::fromRgb(0x0000FF), green = Color::fromRgb(0x00FF00);
    // What counts is the number of different colours, not of stops: red, blue, red still mixes
    // light. Half of the light is written as about 188, not 127, while three colours mix the plain
    // numbers and give 128 halfway from red to blue.
    const struct {
        GradientStops stops;
        int quarter, middle; ///< of the red there
    } cases[] = {
        { { { red, 0 }, { blue, 1 } }, 238, 188 },
        { { { red, 0 }, { blue, 0.5 }, { red, 1 } }, 188, 0 },
        { { { red, 0 }, { blue, 0.5 }, { green, 1 } }, 128, 0 },
    };
    for (const auto &c : cases) {
        Model model;
        model.body = Fill(FillGradient);
        model.body.setStops(c.stops);
        const QImage image = painted(model);
        // The body is 100 pixels wide from x = 100, so 125 is a quarter of the way and 150 the
        // middle.
        EXPECT_NEAR(c.quarter, qRed(image.pixel(125, 130)), 5) << c.stops.size();
        EXPECT_NEAR(c.middle, qRed(image.pixel(150, 130)), 8) << c.stops.size();
    }
}

TEST(Renderer, aLastColourWithoutRoomComesSoftly)
{
    Model model;
    model.body = Fill(FillGradient);
    // Both stops sit at 0.5, which leaves the last colour no room. It is spread over the rest
    // instead: black up to x = 150, half of the light (188) at 175 and white at the right edge.
    model.body.setStops({ { Color::fromRgb(0), 0.5 }, { Color::fromRgb(0xFFFFFF), 0.5 } });
    const QImage image = painted(model);
    EXPECT_EQ(0, qRed(image.pixel(148, 130)));
    EXPECT_NEAR(188, qRed(image.pixel(175, 130)), 8);
    EXPECT_LT(250, qRed(image.pixel(199, 130)));
}

// Their middle colour runs from corner to corner, however wide the shape is.
TEST(Renderer, scaledGradientsAreStretchedWithTheirShape)
{
    Model model;
    model.body = Fill(FillGradient);
    model.body.setStops({ { Color::fromRgb(0), 0 }, { Color::fromRgb(0xFFFFFF), 1 } });
    model.body.setLinearAngle(PositiveFixedAngle::fromDegree(45));
    model.body.setAngleScaled(true);
    const QImage image = painted(model);
    // All three points lie near the diagonal from bottom left to top right, where the scaled
    // gradient has its middle. At a true 45 degrees the first would be only (3 + 57) / (100 + 60)
    // = 0.375 of the way and darker.
    for (const QPoint at : { QPoint(103, 157), QPoint(150, 130), QPoint(196, 102) })
        EXPECT_NEAR(188, qRed(image.pixel(at)), 6) << at.x();
}

TEST(Renderer, edgesOfPicturesDoNotShowTheOppositeOnes)
{
    const QRectF box(10.3, 10.4, 60.4, 50.3);
    QPainterPath path;
    path.addRoundedRect(box, 8, 8);
    // Far smaller than the box, about its size and far larger, so that enlarging and shrinking are
    // both covered.
    for (const int size : { 3, 50, 1100 }) {
        QImage photo(size, size, QImage::Format_RGB32);
        photo.fill(Qt::white);
        // The bottom third is red on white. If sampling ran over the top edge to the opposite
        // side, red would show in the first rows, and on the white background nothing else could.
        QPainter(&photo).fillRect(0, size * 2 / 3, size, size, Qt::red);
        const zpt::VariantImage frame = zpt::VariantImage::fromImage(photo);
        FillArea area;
        area.rect = box;
        // Only a pointer is kept here, so the frame has to outlive the call of fillPath().
        area.frame = &frame;
        Fill fill(FillPicture);
        // These bytes are no picture. The fill merely needs one to be named, as the frame is shown
        // in its place.
        fill.setBlip(Blip(createBlipAtom(BlipPng, zbase::byteSource("stands for a film")).get()));
        QImage shown(80, 70, QImage::Format_RGB32);
        shown.fill(Qt::white);
        QPainter painter(&shown);
        painter.setRenderHint(QPainter::Antialiasing);
        fillPath(&painter, path, FillFetcher({}, fill), area);
        painter.end();
        for (int y = 9; y < 13; ++y)
            EXPECT_EQ(qRgb(255, 255, 255), shown.pixel(40, y)) << size << ' ' << y;
        EXPECT_EQ(qRgb(255, 0, 0), shown.pixel(40, 59)) << size;
    }
}

// Whoever gets the document can take its pictures out.
TEST(Fills, documentsHoldOnlyWhatIsSeenOfAPicture)
{
    constexpr int Width = 330, Height = 250;
    QImage photo(Width, Height, QImage::Format_RGB32);
    // Every pixel has full red and no blue, so it is strongly saturated. A corner with little
    // saturation in the document has therefore lost its content. The seven shades of green give
    // neighbours different values.
    for (int i = 0; i < Width * Height; ++i)
        photo.setPixel(i % Width, i / Width, qRgb(255, i % 7 * 30, 0));
    constexpr int PageWidth = 14400, PageHeight = 10800;
    QPainterPath ellipse, overEdges;
    ellipse.addEllipse(0, 0, 3300, 2500);
    // Twice the page in both directions and centred on it, so the page shows the middle half of
    // the width and height, and the corners of the picture lie outside.
    overEdges.addRect(-PageWidth / 2, -PageHeight / 2, 2 * PageWidth, 2 * PageHeight);
    const QTemporaryDir folder;
    for (const auto &[format, form] : { std::pair("PNG", ellipse), { "JPEG", ellipse }, { "PNG", overEdges }, { "JPEG", overEdges } }) {
        QBuffer file;
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && photo.save(&file, format));
        Fill fill(FillPicture);
        fill.setStretched(true);
        fill.setBlip(Blip(createBlipAtom(BlipUnknown, zbase::byteSource(file.data())).get()));
        FillArea area;
        area.rect = form.boundingRect();
        const QString path = folder.filePath(format);
        zpt::ZavPDFGenerator pdf(nullptr, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        pdf.startPage(PageWidth, PageHeight);
        zpt::PainterExt painter(pdf.paintDevice());
        painter.setupPageCoordinate();
        fillPath(painter.painter(), form, FillFetcher({}, fill), area);
        // The painter has to let go of the page before that is closed.
        painter.end();
        pdf.endPage();
        ASSERT_EQ(S_OK, pdf.endDocument());
        // Needs pdfimages on the machine: execute() returns a negative number when a program
        // cannot be started. The path is also the prefix of what it writes, so the first picture
        // ends in -000.png.
        ASSERT_EQ(0, QProcess::execute("pdfimages", { "-png", path, path }));
        const QImage held(path + "-000.png"), given = QImage::fromData(file.data());
        ASSERT_EQ(photo.size(), held.size()) << format;
        for (const QPoint corner : { QPoint(5, 5), QPoint(Width - 5, 5), QPoint(5, Height - 5), QPoint(Width - 5, Height - 5) })
            EXPECT_LT(held.pixelColor(corner).saturation(), 20) << format << corner.x() << ' ' << corner.y();
        // The middle half in both directions is visible in both forms: its corners lie at 0.71 of
        // the way from the centre to the ellipse, and it is just what the page shows of the large
        // rectangle.
        const QRect seen(Width / 4, Height / 4, Width / 2, Height / 2);
        if (!strcmp(format, "JPEG")) {
            // Compares with the decoded file and not with the photo, since JPEG has already
            // changed that. Packing the picture a second time would alter its values again.
            EXPECT_EQ(given.copy(seen).convertToFormat(photo.format()), held.copy(seen).convertToFormat(photo.format())) << "not packed anew";
        }
    }
}

// A square of 10 by 10 opaque pixels must keep its total of 25500 within 5 percent and its centre
// at (44.5, 34.5). The 30 pixels or more around it leave room for a radius of 12, so nothing is
// lost at the borders.
TEST(ImageEffects, blurSpreadsButKeepsTheSum)
{
    for (const QImage::Format format : { QImage::Format_Alpha8, QImage::Format_ARGB32_Premultiplied }) {
        QImage image(90, 70, format);
        image.fill(0);
        for (int y = 30; y < 40; ++y) {
            for (int x = 40; x < 50; ++x)
                image.setPixelColor(x, y, Qt::black);
        }
        blur(image, 12);
        double sum = 0, x = 0, y = 0;
        for (int j = 0; j < image.height(); ++j) {
            for (int i = 0; i < image.width(); ++i) {
                const int a = qAlpha(image.pixel(i, j));
                sum += a, x += a * i, y += a * j;
            }
        }
        EXPECT_NEAR(100 * 255, sum, 100 * 255 * 0.05);
        EXPECT_NEAR(44.5, x / sum, 0.1);
        EXPECT_NEAR(34.5, y / sum, 0.1);
        // The square begins at x = 40. 14 pixels away is beyond the radius of 12, and 8 pixels
        // away is within it.
        EXPECT_EQ(0, qAlpha(image.pixel(26, 34)));
        EXPECT_GT(qAlpha(image.pixel(32, 34)), 0);
    }
}

TEST(ImageEffects, recolourPictures)
{
    const SchemeColorInterpreter scheme;
    const auto with = [&](AbstractEffect *effect, QRgb color) {
        QImage image(1, 1, QImage::Format_ARGB32);
        image.setPixel(0, 0, color);
        Effects effects;
        effects.append(effect);
        return recolored(image, effects, scheme).convertToFormat(QImage::Format_ARGB32).pixel(0, 0);
    };
    auto *duotone = new DuotoneEffect;
    duotone->dark = Color::fromRgb(0x000000);
    duotone->light = Color::fromRgb(0xFF0000);
    EXPECT_EQ(qRgb(255, 0, 0), with(duotone, qRgb(255, 255, 255)));
    auto *change = new ColorChangeEffect;
    change->from = Color::fromRgb(0xFFFFFF);
    change->to = Color::fromRgb(0xFFFFFF);
    change->to.setOpacity(0);
    // Not quite white, yet replaced: the change of colour has to tolerate small differences.
    EXPECT_EQ(0, qAlpha(with(change, qRgb(250, 255, 252))));
    EXPECT_EQ(qRgb(255, 255, 255), with(new LuminanceEffect(0.5, 0), qRgb(200, 200, 200)));
    EXPECT_EQ(qRgb(128, 128, 128), with(new LuminanceEffect(0, -1), qRgb(10, 200, 90)));
    // Lowering contrast and then just adding brightness would take black to 0.35 + 0.7, beyond
    // white, and the picture would vanish.
    EXPECT_EQ(qRgb(205, 205, 205), with(new LuminanceEffect(0.7, -0.7), qRgb(0, 0, 0))) << "washed out, and still there";
    EXPECT_EQ(128, qAlpha(with(new AlphaModulateFixedEffect(0.5), qRgb(1, 2, 3))));
    EXPECT_EQ(qRgb(255, 255, 255), with(new BiLevelEffect(0.5), qRgb(200, 200, 100)));
}

TEST(ImageEffects, smallCutOutsHaveNoFringe)
{
    QImage photo(1001, 1001, QImage::Format_RGB32);
    photo.fill(Qt::white);
    QPainter painter(&photo);
    painter.setRenderHint(QPainter::Antialiasing);
    for (int x = 20; x < 1001; x += 91)
        painter.fillRect(QRectF(x + 0.4, 0, 45.2, 1001), Qt::blue);
    painter.end();
    auto *clear = new ColorChangeEffect;
    clear->from = clear->to = Color::fromRgb(0xFFFFFF);
    clear->to.setOpacity(0);
    Effects effects;
    effects.append(clear);
    const QImage shown = recolored(zpt::VariantImage::fromImage(photo), { 120, 120 }, effects, SchemeColorInterpreter());
    EXPECT_GT(300, shown.width());
    // Blue has no red and white has 255, so red measures how much white is left. The bars run from
    // top to bottom, so one row crosses all of them.
    for (int x = 0; x < shown.width(); ++x)
        EXPECT_GE(8, qRed(shown.pixel(x, 50))) << x;
}

/// Files hold what they like: sizes of nothing, shapes larger than a town, values far out of range.
TEST(Renderer, survivesAbsurdShapes)
{
    // These members hide those of the model with the same name, so rect() and getPaths() are both
    // overridden to use them. Sizes are twips, turned into EMU for the geometry and back by its
    // last argument.
    struct Absurd : Model {
        QSizeF size;
        AdjustValues adjusts;
        QRectF rect() const override { return { QPointF(), size }; }
        PathItemList getPaths() const override { return geometry.paths(size * EmuPerTwip, adjusts, 1 / EmuPerTwip); }
    };
    const double sizes[][2] = { { 0, 0 }, { 0, 900 }, { 1e7, 1 }, { 3e6, 3e6 }, { 1e-3, 1e-3 }, { 6.7e6, 800 } };
    const double values[] = { 0, -2147483648.0, 2147483647.0, 1e300 };
    for (int type = 0; type < PresetShapeCount; type += 3) {
        for (int i = 0; i < 6; ++i) {
            Absurd model;
            model.geometry = Geometry2D(PresetShapeType(type));
            model.size = { sizes[i][0], sizes[i][1] };
            // Rounds 0 and 4 keep the default adjustments. The others get the values in rotation,
            // beginning elsewhere in each round.
            for (int n = 1; n <= 8 && i % 4 > 0; ++n)
                model.adjusts.emplace_back("adj" + QByteArray::number(n), values[(i + n) % 4]);
            model.line = thickLine(i == 2 ? 0.1 : 3);
            model.line.setDashType(DashSysDot);
            model.line.setHeadEnd(EndArrow);
            model.line.setTailEnd(EndOval);
            // The type is a multiple of 3, so type % 6 is 0 or 3. Effects thus come with round 0
            // or round 3 in turn from type to type, and with round 5 for each of them.
            if (type % 6 == i || i == 5) {
                model.effectList.mutableOuterShadow().color = Color::fromRgb(0);
                model.effectList.mutableOuterShadow().blurRadius = 5 * EmuPerPoint;
                model.effectList.mutableReflection();
                model.effectList.mutableSoftEdges().radius = 1e9;
            }
            const WorkingTime time;
            // The picture itself is of no interest: the shape must be got through without a crash
            // and within a second.
            painted(model, RenderEverything, i * 8);
            EXPECT_LT(time.milliseconds(), 1000) << presetShapeName(PresetShapeType(type)).constData() << ' ' << i;
        }
    }
}

// One such shape in somebody's deck held the window for a minute.
TEST(Renderer, scribblesArePaintedInTime)
{
    struct Scribble : Model {
        PathItemList getPaths() const override
        {
            PainterPathItem item;
            item.fill = item.stroke = true;
            // Unsigned numbers wrap around, which makes this a simple generator with the same
            // scribble in each run. Both coordinates stay within the size of the model.
            for (unsigned i = 0, x = 1; i < 30000; ++i, x = x * 1103515245 + 12345)
                item.path.lineTo((x >> 16) % 100 / 100.0 * size.width(), (x >> 24) / 256.0 * size.height());
            return { item };
        }
    };
    Scribble model;
    model.size = { 190 * TwipsPerPixel, 150 * TwipsPerPixel };
    model.line = thickLine(2);
    model.effectList.mutableGlow().radius = 20 * EmuPerPoint;
    model.effectList.mutableSoftEdges().radius = 2 * EmuPerPoint;
    const WorkingTime time;
    const QImage image = painted(model);
    EXPECT_LT(time.milliseconds(), 4000);
    EXPECT_GT(qAlpha(image.pixel(200, 170)), 200);

    // getPaths() reads the size when it is called, so the scribble grows as well, to 760 by 600
    // pixels. Most of it then lies outside the picture, but its dots still have to be dealt with.
    model.size *= 4;
    model.effectList = EffectList();
    model.line.setDashType(DashSysDot); // two million dots
    const WorkingTime dotted;
    EXPECT_GT(qAlpha(painted(model).pixel(200, 170)), 200);
    EXPECT_LT(dotted.milliseconds(), 4000);
}

// Charts of measurements have a hundred values in each column of pixels.
TEST(Renderer, linesThroughThousandsOfValuesShowTheOutermost)
{
    struct Curve : Model {
        PathItemList getPaths() const override
        {
            constexpr int Count = 20000;
            PainterPathItem item;
            item.stroke = true;
            item.path.moveTo(0, size.height() / 2);
            for (int i = 1; i < Count; ++i)
                item.path.lineTo(size.width() * i / Count, size.height() * (i == Count / 4 ? 0 : i == Count * 3 / 4 ? 1 : 0.5));
            return { item };
        }
    };
    Curve model;
    model.size = { 100 * TwipsPerPixel, 100 * TwipsPerPixel };
    model.line = thickLine(1.5);
    const QImage image = painted(model);
    for (const QPoint at : { QPoint(125, 110), QPoint(175, 190), QPoint(101, 150), QPoint(198, 150) })
        EXPECT_GT(qAlpha(image.pixel(at)) + qAlpha(image.pixel(at - QPoint(1, 0))) + qAlpha(image.pixel(at - QPoint(0, 1))), 200) << at.x();
    for (const QPoint at : { QPoint(125, 190), QPoint(175, 110), QPoint(150, 140) })
        EXPECT_EQ(qAlpha(image.pixel(at)), 0) << at.x();
}

TEST(Renderer, effectsStayWithTheirShapeOnScaledScreens)
{
    const std::pair<const char *, std::function<void(EffectList &)>> cases[] = {
        { "soft edges", [](EffectList &e) { e.mutableSoftEdges().radius = 5 * EmuPerPoint; } },
        { "reflection", [](EffectList &e) { e.mutableReflection(); } },
        { "glow", [](EffectList &e) { e.mutableGlow().radius = 5 * EmuPerPoint; } },
    };
    for (const auto &[name, change] : cases) {
        Model model;
        change(model.effectList);
        // The same model at a pixel ratio of 1 and of 2: all measures have to double. The higher
        // limit of 40 ignores the faint rims of glow and soft edges, whose rounding would blur the
        // comparison.
        const QRect usual = paintedArea(painted(model), 40), scaled = paintedArea(painted(model, RenderEverything, 0, 2), 40);
        EXPECT_NEAR(usual.left() * 2, scaled.left(), 3) << name;
        EXPECT_NEAR(usual.top() * 2, scaled.top(), 3) << name;
        EXPECT_NEAR(usual.width() * 2, scaled.width(), 5) << name;
        EXPECT_NEAR(usual.height() * 2, scaled.height(), 5) << name;
    }
}

TEST(Fills, lookAsTheyShouldInBlackAndWhite)
{
    Fill darkHatch(FillPattern), clearHatch(FillPattern), gradient(FillGradient);
    for (Fill *hatch : { &darkHatch, &clearHatch }) {
        hatch->setPattern(PresetPattern(zpt::HatchDkHorz));
        hatch->setColor(Color::fromRgb(0x282878));
        hatch->setBackgroundColor(Color::fromRgb(0x141450));
    }
    Color clear = Color::fromRgb(0x141450);
    clear.addTransform(Color::Alpha, 0);
    // Replaces the dark background with a fully clear one, so the grey paper must remain between
    // the lines, neither black nor white.
    clearHatch.setBackgroundColor(clear);
    gradient.setShadeType(ShadeRect);
    gradient.setStops({ { Color::fromRgb(0x141450), 0 }, { Color::fromRgb(0xFFFFFF), 1 } });
    const struct {
        const char *name;
        Fill fill;
        // Both colours of the first hatch are dark, and turning each to its nearest tone would
        // give plain black. Half black and half white means that the pattern can still be
        // recognised.
        double black, white; ///< shares of the area
    } cases[] = { { "dark colours", darkHatch, 0.5, 0.5 }, { "on what lies below", clearHatch, 0.5, 0 }, { "gradient of boxes", gradient, 0, 1 } };
    for (const auto &c : cases) {
        QImage paper(100, 100, QImage::Format_RGB32);
        paper.fill(qRgb(200, 200, 200));
        QPainter document(&paper);
        {
            zpt::PageDevice page(&document, zpt::InkColors::BlackAndWhite);
            QPainter painter(&page);
            QPainterPath path;
            path.addRect(0, 0, 100, 100);
            FillArea area;
            area.rect = path.boundingRect();
            fillPath(&painter, path, FillFetcher({}, c.fill), area);
        }
        int black = 0, white = 0;
        // Looks at the inner 80 by 80 pixels and leaves a rim of 10, so edges do not count.
        // Untouched paper has a tone of 200 and adds to neither share.
        for (int i = 0; i < 80 * 80; ++i) {
            const int tone = qGray(paper.pixel(10 + i % 80, 10 + i / 80));
            black += tone == 0;
            white += tone == 255;
        }
        EXPECT_NEAR(c.black, black / 6400.0, 0.02) << c.name;
        EXPECT_NEAR(c.white, white / 6400.0, 0.02) << c.name;
    }
}
