// Draws fills, lines and effects side by side: looksheet OUT.png|OUT.pdf fills|lines|effects|pictures|scenes|reliefs|warps [ZOOM] [ROTATION]
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/render_model_for_tests.h"
#include "core/drawing/text_warp.h"
#include "core/paint/hatch.h"
#include "core/paint/painter_ext.h"
#include "core/store/data_layer.h"

#include <QApplication>
#include <QPdfWriter>

#include <cstdio>

using namespace drawing;

namespace {

// Paints a labelled grid of sample shapes, to judge by eye how fills, lines, effects, pictures,
// cameras, bevels and bent text come out. Each kind has a function that returns a list of
// `Sample`, a render model with a size, a blue fill and a geometry to start from, of which the
// function changes what it wants to show. `main` picks the function by its argument, then lets
// `SingleVisualRenderer` draw each sample in its cell, into an image or a PDF. Building and
// painting are separate, so whatever a sample refers to has to last until the painting is over.
struct Sample : TestRenderModel {
    QString name;
    // When filled, it takes the place of the paths that the geometry would give. `warps()` sets
    // it.
    QPainterPath outlineOfText;

    Sample(const QString &name = {}, PresetShapeType shape = ShapeRect)
        : name(name)
    {
        // In twips, of which `main` counts 15 to a pixel: 120 by 80 pixels in a cell of 200.
        size = { 1800, 1200 };
        body = Fill(Color::fromRgb(0x4472C4));
        geometry = Geometry2D(shape);
    }
    // The renderer asks here for what to fill and outline. Bent text comes as one path, so fill
    // and line treat it like any other shape.
    PathItemList getPaths() const override
    {
        if (outlineOfText.isEmpty())
            return TestRenderModel::getPaths();
        PainterPathItem item;
        item.path = outlineOfText;
        return { item };
    }
};

// Takes points and stores EMU, 12700 to a point: 3 points become 38100.
Outline solidLine(double points, unsigned rgb = 0x203864)
{
    Outline line;
    line.setWidth(points * EmuPerPoint);
    line.setFill(Fill(Color::fromRgb(rgb)));
    return line;
}

// Three stops of clearly different colours, so that direction and centre can be seen. The angle is
// meant for linear shades, and `focus` for those that spread from a place; callers leave the other
// at its default or 0.
Fill gradient(FillShadeType shade, double angle, const RelativeRectangle &focus = {})
{
    Fill fill(FillGradient);
    fill.setShadeType(shade);
    fill.setStops({ { Color::fromRgb(0xFFF2CC), 0 }, { Color::fromRgb(0xED7D31), 0.5 }, { Color::fromRgb(0x7030A0), 1 } });
    fill.setLinearAngle(PositiveFixedAngle::fromDegree(angle));
    fill.setFocusRectangle(focus);
    return fill;
}

QVector<Sample> fills()
{
    QVector<Sample> all;
    // Returns the sample inside the list, so that a caller can change it further in the same
    // statement. The reference holds only until the next `add`, as appending may move the list.
    const auto add = [&](const QString &name, const Fill &fill, PresetShapeType shape = ShapeRect) -> Sample & {
        all.append(Sample(name, shape));
        all.last().body = fill;
        return all.last();
    };
    for (double angle : { 0, 45, 90, 225 })
        add(QString("linear %1").arg(angle), gradient(ShadeLinear, angle));
    // Insets from the sides as fractions of the shape. Four halves leave a single point in the
    // middle, and the box leaves an area around it.
    const RelativeRectangle middle(0.5, 0.5, 0.5, 0.5), corner(0, 0, 1, 1), box(0.3, 0.2, 0.3, 0.2);
    add("scaled 45", gradient(ShadeLinear, 45)).body.setAngleScaled(true);
    add("circle", gradient(ShadeCircle, 0, middle));
    add("circle corner", gradient(ShadeCircle, 0, corner));
    add("rect", gradient(ShadeRect, 0, middle));
    add("rect corner", gradient(ShadeRect, 0, corner));
    add("rect box", gradient(ShadeRect, 0, box), ShapeEllipse);
    add("by shape", gradient(ShadeShape, 0, middle), ShapeHeart);
    add("by shape star", gradient(ShadeShape, 0, middle), ShapeStar5);
    add("cube", Fill(Color::fromRgb(0x70AD47)), ShapeCube).line = solidLine(1);
    add("can, gradient", gradient(ShadeLinear, 0), ShapeCan).line = solidLine(1);
    // Looks different from "linear 0" only when the sheet is drawn with a ROTATION.
    add("upright gradient", gradient(ShadeLinear, 0)).body.setRotateWithShape(false);
    Fill glass(Color::fromRgb(0x00B0F0));
    Color clear = Color::fromRgb(0x00B0F0);
    clear.setOpacity(0.3);
    glass.setColor(clear);
    add("30 % opaque", glass);
    for (int hatch = 0; hatch < zpt::HatchStyleEnd; ++hatch) {
        // Numbers without a pattern are left out. The label keeps the number itself, so the names
        // on the sheet may have gaps.
        if (zpt::createPatternImage(hatch, Qt::black, Qt::white).isNull())
            continue;
        Fill fill(FillPattern);
        fill.setPattern(PresetPattern(hatch));
        fill.setColor(Color::fromRgb(0x203864));
        fill.setBackgroundColor(Color::fromRgb(0xDEEBF7));
        add(QString("pattern %1").arg(hatch), fill);
    }
    return all;
}

QVector<Sample> lines()
{
    QVector<Sample> all;
    const auto add = [&](const QString &name, const Outline &line, PresetShapeType shape = ShapeRect) -> Sample & {
        all.append(Sample(name, shape));
        // Without a fill only the line is seen. Samples that need a body set it on the returned
        // reference.
        all.last().body = Fill::No;
        all.last().line = line;
        return all.last();
    };
    // Counts through the enumeration, so it relies on the dash types following each other without
    // gaps. Each comes twice: with the usual cap on a straight line and with round caps on a
    // curved one.
    for (int dash = DashSolid; dash <= DashSysDashDotDot; ++dash) {
        Outline line = solidLine(3);
        line.setDashType(LineDashType(dash));
        add(QString("dash %1").arg(dash), line, ShapeStraightConnector1);
        line.setEndingCap(CapRound);
        add(QString("dash %1 round").arg(dash), line, ShapeCurvedConnector3);
    }
    // Three sizes for each kind of end, each with its own line width and connector: 0.5 points
    // straight, 2 curved, 5 bent. Only the tail gets the size; the head has the same kind with its
    // default length and width, for comparison.
    for (int end = EndTriangle; end <= EndArrow; ++end) {
        for (int size : { 0, 1, 2 }) {
            Outline line = solidLine(size == 0 ? 0.5 : size == 1 ? 2 : 5);
            line.setHeadEnd(LineEndType(end));
            line.setTailEnd(LineEndType(end));
            line.setTailEndLength(LineEndLength(size));
            line.setTailEndWidth(LineEndWidth(size));
            add(QString("end %1 size %2").arg(end).arg(size), line,
                size == 1 ? ShapeCurvedConnector3 : size == 0 ? ShapeStraightConnector1 : ShapeBentConnector3);
        }
    }
    // A line of 10 points leaves room to tell the parts of a compound line apart. The three shapes
    // under the same name show sharp corners, the points of a star and a curve.
    for (int compound = CompoundDouble; compound <= CompoundTriple; ++compound) {
        Outline line = solidLine(10);
        line.setCompoundLine(CompoundLine(compound));
        line.setJoinType(JoinMiter);
        add(QString("compound %1").arg(compound), line);
        add(QString("compound %1").arg(compound), line, ShapeStar5);
        add(QString("compound %1").arg(compound), line, ShapeEllipse);
    }
    // The pale body shows where the edge of the shape lies, and so whether the line stays within
    // it.
    Outline inside = solidLine(10);
    inside.setAlignment(PenInside);
    inside.setJoinType(JoinMiter);
    add("inside", inside).body = Fill(Color::fromRgb(0xFFE699));
    add("inside", inside, ShapeHexagon).body = Fill(Color::fromRgb(0xFFE699));
    Outline shaded = solidLine(12);
    shaded.setFill(gradient(ShadeLinear, 0));
    add("gradient line", shaded, ShapeEllipse);
    // A triangle has pointed corners, where the joins differ most.
    for (int join : { JoinMiter, JoinRound, JoinBevel }) {
        Outline line = solidLine(10);
        line.setJoinType(LineJoinType(join));
        add(QString("join %1").arg(join), line, ShapeTriangle);
    }
    add("hair line", solidLine(0), ShapeEllipse);
    add("1 point", solidLine(1));
    return all;
}

// Opacity runs from 0, clear, to 1, opaque.
Color translucent(unsigned rgb, double opacity)
{
    Color color = Color::fromRgb(rgb);
    color.setOpacity(opacity);
    return color;
}

QVector<Sample> effects()
{
    QVector<Sample> all;
    const auto add = [&](const QString &name, const EffectList &effects, PresetShapeType shape = ShapeRoundRect) -> Sample & {
        all.append(Sample(name, shape));
        all.last().effectList = effects;
        return all.last();
    };
    // Takes points and degrees. The black is half opaque, so that overlaps with other things stay
    // visible.
    const auto shadow = [](double blur, double distance, double direction) {
        OuterShadowEffect e;
        e.color = translucent(0, 0.5);
        e.blurRadius = blur * EmuPerPoint;
        e.distance = distance * EmuPerPoint;
        e.direction.setDegree(direction);
        e.alignment = AlignTopLeft;
        return e;
    };
    // Wraps a shadow in a list of its own, as `add` takes whole lists.
    const auto outer = [](const OuterShadowEffect &e) {
        EffectList list;
        list.setOuterShadow(e);
        return list;
    };
    add("shadow 0/6", outer(shadow(0, 6, 45)));
    add("shadow 4/3", outer(shadow(4, 3, 45)));
    add("shadow 20/10", outer(shadow(20, 10, 90)), ShapeStar5);
    // A body that lets light through, to see what of the shadow appears behind it.
    add("shadow of glass", outer(shadow(8, 10, 45))).body.setColor(translucent(0x4472C4, 0.4));
    // Used up before the next `add`, which may move the sample. Without a fill, only the line is
    // there to cast a shadow.
    Sample &frame = add("shadow of a line", outer(shadow(3, 6, 45)));
    frame.body = Fill::No;
    frame.line = solidLine(4);
    // The shadow keeps its direction when the shape turns, which shows only with a ROTATION.
    OuterShadowEffect upright = shadow(4, 10, 45);
    upright.rotateWithShape = false;
    add("upright shadow", outer(upright));
    // Flattened to 0.23 of its height and skewed by 20 degrees. Aligned at the bottom left, it
    // keeps its foot at the foot of the shape.
    OuterShadowEffect slanted = shadow(6, 0, 0);
    slanted.verticalScale = 0.23;
    slanted.horizontalSkew.setDegree(-20);
    slanted.alignment = AlignBottomLeft;
    add("perspective", outer(slanted));
    for (double radius : { 5, 18 }) {
        GlowEffect e;
        e.color = translucent(0xFFC000, 0.6);
        e.radius = radius * EmuPerPoint;
        EffectList list;
        list.setGlow(e);
        add(QString("glow %1").arg(radius), list, ShapeHeart);
    }
    for (double radius : { 5, 15 }) {
        SoftEdgesEffect e;
        e.radius = radius * EmuPerPoint;
        EffectList list;
        list.setSoftEdges(e);
        // The gradient makes it visible that the edge fades and the colours inside stay.
        add(QString("soft edge %1").arg(radius), list).body = gradient(ShadeLinear, 45);
    }
    for (double direction : { 45, 225 }) {
        InnerShadowEffect e;
        e.color = translucent(0, 0.7);
        e.blurRadius = 5 * EmuPerPoint;
        e.distance = 4 * EmuPerPoint;
        e.direction.setDegree(direction);
        EffectList list;
        list.setInnerShadow(e);
        add(QString("inner %1").arg(direction), list);
    }
    // A vertical scale of -1 turns the copy upside down, and the direction of 90 degrees moves it
    // downwards by 2 points. The upright run of colours in the body shows that it is really
    // mirrored. Once sharp and once blurred.
    for (double blur : { 0, 5 }) {
        ReflectionEffect e;
        e.startOpacity = 0.6;
        e.endPosition = 0.6;
        e.distance = 2 * EmuPerPoint;
        e.direction.setDegree(90);
        e.verticalScale = -1;
        e.blurRadius = blur * EmuPerPoint;
        EffectList list;
        list.setReflection(e);
        add(QString("reflection, blur %1").arg(blur), list).body = gradient(ShadeLinear, 90);
    }
    BlurEffect blurred;
    blurred.radius = 6 * EmuPerPoint;
    EffectList list;
    list.setBlur(blurred);
    add("blur", list);
    // The model counts these shadows from 0, the label from 1: preset 0 is "old shadow 1", preset
    // 19 is "old shadow 20".
    for (int preset = 0; preset < 20; ++preset) {
        PresetShadowEffect e;
        e.color = translucent(0, 0.4);
        e.preset = preset;
        e.distance = 5 * EmuPerPoint;
        e.direction.setDegree(45);
        EffectList old;
        old.setPresetShadow(e);
        add(QString("old shadow %1").arg(preset + 1), old, ShapePentagon);
    }
    return all;
}

// One sample for each camera. The frame has an inner and an outer edge, and the gradient runs from
// top to bottom, so tilt and perspective can be recognised. The names come from a table with the
// same index as the camera.
QVector<Sample> scenes()
{
    QVector<Sample> all;
    for (int camera = 0; camera < CameraCount; ++camera) {
        Sample s;
        s.name = cameraNames()[camera];
        s.scene.setCameraType(PrsetCameraType(camera));
        s.body = gradient(ShadeLinear, 90);
        s.geometry = Geometry2D(ShapeFrame);
        all.append(s);
    }
    return all;
}

/// A picture that shows which side is up.
QImage testPicture(bool clearCorners)
{
    QImage image(240, 160, QImage::Format_ARGB32_Premultiplied);
    image.fill(clearCorners ? Qt::transparent : Qt::white);
    QPainter p(&image);
    p.setRenderHint(QPainter::Antialiasing);
    QLinearGradient sky(0, 0, 0, 160);
    // Two stops at 0.7 make a hard horizon, at 112 of 160 pixels.
    sky.setStops({ { 0, QColor(60, 130, 220) }, { 0.7, QColor(220, 240, 255) }, { 0.7, QColor(90, 160, 70) }, { 1, QColor(40, 90, 30) } });
    p.setBrush(sky);
    p.setPen(QPen(Qt::darkRed, 6));
    // The pen is 6 wide and centred on the outline, so an inset of 3 lets it touch the edge of the
    // picture: 3 + 234 + 3 = 240 and 3 + 154 + 3 = 160. A crop thus cuts the red border visibly.
    if (clearCorners)
        p.drawEllipse(3, 3, 234, 154);
    else
        p.drawRect(3, 3, 234, 154);
    p.setFont(QFont("Liberation Sans", 70, QFont::Bold));
    // Neither character looks the same when mirrored, so a flip can't be missed.
    p.drawText(QRect(20, 0, 200, 160), Qt::AlignVCenter, "F 7");
    return image;
}

QVector<Sample> pictures()
{
    // Static, since the pictures are made in this manager's store and `main` paints the samples
    // after this function has returned. The manager is created last, from the service and the data
    // layer.
    static zbase::tv_stdptr<IKDrawingService> service;
    static zbase::tv_stdptr<IKDataLayer> store;
    static zbase::tv_stdptr<IKDrawingDataMgr> manager;
    CreateDrawingService2(service.put());
    _zav_CreateDataLayer(store.put());
    service->createDataMgr(store.get(), manager.put());
    // Puts the image into the store and makes a stretched fill that refers to it. It needs no
    // capture, as `manager` is static.
    const auto fill = [](const QImage &image) {
        BlipAtomPtr atom;
        manager->pictureStore()->createFromImage(BlipPng, image, atom.put());
        Fill fill(FillPicture);
        fill.setBlip(Blip(atom.get()));
        fill.setStretched(true);
        return fill;
    };
    QVector<Sample> all;
    const auto add = [&](const QString &name, const Fill &fill, PresetShapeType shape = ShapeRect) -> Sample & {
        all.append(Sample(name, shape));
        all.last().body = fill;
        return all.last();
    };
    const Fill plain = fill(testPicture(false)), clear = fill(testPicture(true));
    add("stretched", plain);
    add("in an ellipse", plain, ShapeEllipse).line = solidLine(2);
    add("cropped", plain).body.setSourceRectangle({ 0.25, 0, 0.25, 0.5 });
    // A tenth is cut from each side, which leaves 192 by 128 of the 240 by 160 pixels.
    add("cropped in a star", plain, ShapeStar5).body.setSourceRectangle({ 0.1, 0.1, 0.1, 0.1 });
    // Negative insets reach beyond the picture. The source becomes 1.4 times as wide and high, so
    // the picture itself covers only about 0.71 of the shape in each direction, with a margin
    // around it.
    add("margin", plain).body.setSourceRectangle({ -0.2, -0.2, -0.2, -0.2 });
    add("margin, ellipse", plain, ShapeEllipse).body.setSourceRectangle({ -0.2, -0.2, -0.2, -0.2 });
    add("inset", plain).body.setStretchRectangle({ 0.2, 0, 0.1, 0.3 });
    add("upright", plain, ShapeHeart).body.setRotateWithShape(false);
    // Starts from the stretched fill and turns it into tiles of a quarter of the size. The four
    // flips count through the enumeration; the first is aligned at the centre and the others at
    // the top left, and the last fills an ellipse.
    for (int flip : { 0, 1, 2, 3 }) {
        Fill tiles = plain;
        tiles.setStretched(false);
        tiles.setTileFlip(TileFlipMode(flip));
        tiles.setTileHorizontalRatio(0.25);
        tiles.setTileVerticalRatio(0.25);
        tiles.setTileAlignment(flip == 0 ? AlignCenter : AlignTopLeft);
        add(QString("tiles, flip %1").arg(flip), tiles, flip == 3 ? ShapeEllipse : ShapeRect);
    }
    // Adds one effect to a copy of the plain fill, so that the effects don't pile up from sample
    // to sample.
    const auto with = [&](const QString &name, AbstractEffect *effect) {
        Fill changed = plain;
        changed.mutableBlip().mutableEffects().append(effect);
        add(name, changed);
    };
    with("grey", new GrayscaleEffect);
    auto *duotone = new DuotoneEffect;
    duotone->dark = Color::fromRgb(0x200040);
    duotone->light = Color::fromRgb(0xFFE0A0);
    with("duotone", duotone);
    with("bright", new LuminanceEffect(0.3, 0));
    with("contrast", new LuminanceEffect(0, 0.5));
    with("half clear", new AlphaModulateFixedEffect(0.5));
    with("black and white", new BiLevelEffect(0.5));
    EffectList shadow;
    shadow.mutableOuterShadow().color = translucent(0, 0.6);
    shadow.mutableOuterShadow().distance = 8 * EmuPerPoint;
    shadow.mutableOuterShadow().direction.setDegree(45);
    shadow.mutableOuterShadow().blurRadius = 4 * EmuPerPoint;
    // The corners of this picture are clear, so the shadow should follow the ellipse in it and not
    // the rectangle of the shape.
    add("shadow of what shows", clear).effectList = shadow;
    // No body, but a line of 20 points filled with the picture. The reference is finished with
    // before the list changes again.
    Sample &ring = add("line of pictures", Fill::No, ShapeEllipse);
    ring.line = solidLine(20);
    ring.line.setFill(plain);
    return all;
}

// First three widths of bevel under three lights, then shapes with depth seen by chosen cameras.
// The shape goes with the light, so each column of lights also tries another outline.
QVector<Sample> reliefs()
{
    QVector<Sample> all;
    for (double width : { 2, 5, 15 }) {
        for (int light : { LightTop, LightTopLeft, LightRight }) {
            Sample s;
            s.name = QString("bevel %1, light %2").arg(width).arg(light);
            s.geometry = Geometry2D(light == LightTop ? ShapeRoundRect : light == LightRight ? ShapeStar5 : ShapeEllipse);
            s.relief.setTopBevel({ width * EmuPerPoint, width * EmuPerPoint, BevelCircle });
            s.scene.setLightDirection(LightRigDirection(light));
            all.append(s);
        }
    }
    // Indexes into the same table as in `scenes()`, so each has to stay below `CameraCount`.
    for (int camera : { 3, 17, 19, 20, 23, 28, 38, 44, 47, 57 }) {
        Sample s;
        s.name = QString("depth, %1").arg(cameraNames()[camera]);
        s.geometry = Geometry2D(ShapeFrame);
        s.relief.setExtrusionHeight(20 * EmuPerPoint);
        s.scene.setCameraType(PrsetCameraType(camera));
        all.append(s);
    }
    return all;
}

/// Two lines of text bent to each warp.
QVector<Sample> warps()
{
    QVector<Sample> all;
    // Relies on the order of the enumeration: all types from `TextArchDown` up to, but without,
    // `TextNoShape` are taken for warps.
    for (int type = TextArchDown; type < TextNoShape; ++type) {
        Sample s;
        s.name = presetShapeName(PresetShapeType(type));
        s.line = solidLine(0.5);
        const TextWarp warp(Geometry2D(PresetShapeType(type)), s.size);
        QPainterPath path;
        // A warp may have several bands, each bent on its own. The first gets "First line" and any
        // other "Second"; all are joined in one path.
        for (int band = 0; band < warp.bandCount(); ++band) {
            QFont font("Liberation Sans", 40);
            QPainterPath text;
            text.addText(0, 0, font, band ? "Second" : "First line");
            // For warps that fill an area, the box lies tightly around the letters, so the text is
            // stretched over the whole band.
            QRectF box = text.boundingRect();
            if (warp.followsPath()) { // in its own size, from the start of the guide
                // Here the box is as long as the guide and reaches 300 above the baseline, so the
                // text keeps its proportions and need not fill the guide.
                text = QTransform::fromScale(6, 6).map(text);
                box = QRectF(0, -300, warp.guideLength(band), 300);
            }
            path.addPath(warp.map(text, box, band));
        }
        // Bent letters may overlap. With the default rule of odd and even, the overlap would
        // become a hole.
        path.setFillRule(Qt::WindingFill);
        s.outlineOfText = path;
        all.append(s);
    }
    return all;
}

}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const QByteArray what = argc > 2 ? argv[2] : "";
    // After the application is made, since text and fonts need it. An unknown word gives an empty
    // list and ends with the usage and 2.
    QVector<Sample> samples = what == "fills" ? fills()
        : what == "lines"                     ? lines()
        : what == "effects"                   ? effects()
        : what == "scenes"                    ? scenes()
        : what == "reliefs"                   ? reliefs()
        : what == "pictures"                  ? pictures()
        : what == "warps"                     ? warps()
                                              : QVector<Sample>();
    if (samples.isEmpty()) {
        std::fprintf(stderr, "looksheet OUT.png|OUT.pdf fills|lines|effects|pictures|scenes|reliefs|warps [ZOOM] [ROTATION]\n");
        return 2;
    }
    const double zoom = argc > 3 ? atof(argv[3]) : 1, rotation = argc > 4 ? atof(argv[4]) : 0;
    constexpr int Columns = 8, Cell = 200, Dpi = 96;
    // Rounded up, so 25 samples take four rows of eight: 1600 by 800 pixels at a zoom of 1.
    const int rows = (samples.size() + Columns - 1) / Columns;
    const QSize size(int(Columns * Cell * zoom), int(rows * Cell * zoom));
    const QString out = QString::fromLocal8Bit(argv[1]);
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    // Dots per metre for 96 dpi, so the image has the scale on which the sizes below are based.
    image.setDotsPerMeterX(qRound(Dpi / 0.0254));
    image.setDotsPerMeterY(qRound(Dpi / 0.0254));
    std::unique_ptr<QPdfWriter> pdf;
    if (out.endsWith(".pdf")) {
        pdf = std::make_unique<QPdfWriter>(out);
        // From pixels to points: 1600 pixels become 1200. Without margins the grid starts at the
        // corner of the page, as in the image.
        pdf->setPageSize(QPageSize(QSizeF(size) * 72 / Dpi, QPageSize::Point));
        pdf->setPageMargins({});
    }
    zpt::PainterExt painter(pdf ? static_cast<QPaintDevice *>(pdf.get()) : &image);
    painter.setupPageCoordinate();
    constexpr double Twips = 1440.0 / Dpi;
    for (int i = 0; i < samples.size(); ++i) {
        Sample &s = samples[i];
        // Tells the model about the turn that the painter makes below; fills and shadows that stay
        // upright depend on it.
        s.turn = rotation;
        painter.save();
        painter.scale(zoom, zoom);
        // Moves to the middle of the cell, slightly above its centre to leave room for the name.
        painter.translate((i % Columns + 0.5) * Cell * Twips, (i / Columns + 0.45) * Cell * Twips);
        // A second level, so that the rotation ends with the shape and the name stays level.
        painter.save();
        painter.rotate(rotation);
        // After the rotation, so the shape turns about its own middle and not about its corner.
        painter.translate(-s.size.width() / 2, -s.size.height() / 2);
        SingleVisualRenderer(&s, KDrawingEnvParam()).draw(&painter);
        painter.restore();
        QFont font("Liberation Sans");
        font.setPixelSize(150);
        painter.setFont(font);
        // Still measured from the middle of the shape, whose lower edge lies at 600; the name
        // begins at 1000 and is as wide as the cell.
        painter->drawText(QRectF(-1500, 1000, 3000, 300), Qt::AlignCenter, s.name);
        painter.restore();
    }
    // Finishes the PDF, and lets go of the image before it is saved.
    painter.end();
    // A PDF was written while painting, so only an image has to be saved here, in the format that
    // its ending names.
    return pdf || image.save(out) ? 0 : 1;
}
