/*
 * Paints the effects around and on a shape from callbacks that draw the shape itself. Shadows,
 * glow and soft edges start from a mask: the silhouette is drawn into a small picture, reduced to
 * its alpha, blurred, coloured and, if it has a key, cached. Reflection and the blurred or soft
 * look are instead painted into an image of the look and changed there. Everything is worked out
 * in the shape's own coordinates, in twips, and placing allows for flips and rotation. The extent
 * that bounds reports uses the same transforms as the painting, so the two must change together.
 */
#include "core/drawing/effect_painter.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/look_image.h"

#include <cmath>

namespace drawing {

namespace {

constexpr double Pi = 3.14159265358979323846;
/// More pixels don't make a soft picture better.
constexpr double MostMaskPixels = 2e6;
/// Qt can't turn pictures that are longer.
constexpr double LongestMask = 30000;

double twips(double emu)
{
    return emu / EmuPerTwip;
}

QPointF offsetOf(double distance, PositiveFixedAngle direction)
{
    // Y grows downwards, so 90 degrees points down: 38100 EMU at 90 degrees give (0, 60) twips.
    const double angle = direction.degree() * Pi / 180;
    return QPointF(std::cos(angle), std::sin(angle)) * twips(distance);
}

// The twenty old shadows: where they fall is given with the shape, what remains is their form.
constexpr struct {
    // A negative scaleY turns the shadow over to the other side of the fixed point. The skew is in
    // degrees. The preset's number is the index of the row, so the order of rows matters.
    double scaleX, scaleY, skewX;
    RectangleAlignment alignment;
} kPresetShadows[] = {
    { 1, 1, 0, AlignCenter }, { 1, 1, 0, AlignCenter }, // drop shadows to the top
    { 1, 0.5, 45, AlignBottom }, { 1, 0.5, -45, AlignBottom }, // behind
    { 1, 1, 0, AlignCenter }, { 1, 1, 0, AlignCenter }, // drop shadows to the bottom
    { 1, -0.5, -45, AlignBottom }, { 1, -0.5, 45, AlignBottom }, // in front
    { 0.8, 0.8, 0, AlignTopLeft }, { 1.25, 1.25, 0, AlignBottomRight }, // small and large
    { 1, 1, 60, AlignBottom }, { 1, 1, -60, AlignBottom }, // long ones behind
    { 1, 1, 0, AlignCenter }, { 0.8, 0.8, 0, AlignBottomRight }, // double, small
    { 1, -1, -60, AlignBottom }, { 1, -1, 60, AlignBottom }, // long ones in front
    { 1, 1, 0, AlignCenter }, { 1, 1, 0, AlignCenter }, // boxes
    { 1, 0.5, 0, AlignBottom }, { 1, -0.5, 0, AlignBottom }, // straight behind and in front
};

/// The pixels of an alpha picture in one colour.
QImage colored(const QImage &alpha, const QColor &color)
{
    QImage image(alpha.size(), QImage::Format_ARGB32_Premultiplied);
    // A table of all 256 strengths spares the multiplication for each pixel. Mask and colour alpha
    // multiply: 128 in both gives 128 * 128 / 255 = 64.
    QRgb table[256];
    for (int a = 0; a < 256; ++a)
        table[a] = qPremultiply(qRgba(color.red(), color.green(), color.blue(), a * color.alpha() / 255));
    for (int y = 0; y < alpha.height(); ++y) {
        const uchar *from = alpha.constScanLine(y);
        auto *to = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0, width = alpha.width(); x < width; ++x)
            to[x] = table[from[x]];
    }
    return image;
}

template <class F>
void eachAlpha(QImage &alpha, F f)
{
    uchar table[256];
    // The result is clamped, so f may go below 0 or above 255; the formulas for glow and soft
    // edges count on that.
    for (int a = 0; a < 256; ++a)
        table[a] = uchar(qBound(0, int(f(a)), 255));
    for (int y = 0; y < alpha.height(); ++y) {
        uchar *line = alpha.scanLine(y);
        for (int x = 0, width = alpha.width(); x < width; ++x)
            line[x] = table[line[x]];
    }
}

/// Units per pixel of a soft picture: as coarse as the blur allows, else about as fine as the device.
/// Sizes of pixels go in steps, so that a small change of zoom finds the old picture.
double maskPixel(const QPainter *painter, double blur, const QRectF &area)
{
    // The lower limit keeps a scale of 0 from dividing by zero.
    const double device = 1 / qMax(1e-6, pictureScale(painter));
    // Rounds down to a power of the square root of 2, so the pixel is never coarser than the
    // device's at this point. At a scale of 0.3 the device pixel is 3.33 units and becomes 2.83,
    // as it does for nearby zooms.
    double pixel = std::exp2(std::floor(std::log2(device) * 2) / 2);
    // Windows smooth what they enlarge. On paper the pixels would show.
    const bool isSmoothed = canPaintTextures(painter);
    // A blur radius spans at most 8 pixels where the result is smoothed, else 32; a wide blur
    // hides the coarseness.
    pixel = qMax(pixel, blur / (isSmoothed ? 8 : 32));
    pixel = qMax(pixel, qMax(area.width(), area.height()) / LongestMask);
    // An area of 4000 by 2000 units needs pixels of at least 2 units to stay within two million.
    // This limit and the one on length come last, so they win over the fineness of the device.
    return qMax(pixel, std::sqrt(area.width() * area.height() / MostMaskPixels));
}

}

// Gives the outer shadow, else the preset one translated into storage, else null. The result
// points into effects or storage, so both must outlive it. Blur, vertical skew and rotateWithShape
// are not set for a preset, so storage should come in fresh.
const OuterShadowEffect *effectiveShadow(const EffectList &effects, OuterShadowEffect &storage)
{
    if (effects.isNull())
        return nullptr;
    if (effects.hasOuterShadow())
        return effects.getOuterShadow();
    const PresetShadowEffect *preset = effects.getPresetShadow();
    if (!preset)
        return nullptr;
    // Numbers out of range take the nearest row: 25 counts as 19.
    const auto &form = kPresetShadows[qBound(0, preset->preset, 19)];
    storage.color = preset->color;
    storage.distance = preset->distance;
    storage.direction = preset->direction;
    storage.horizontalScale = form.scaleX;
    storage.verticalScale = form.scaleY;
    storage.horizontalSkew.setDegree(form.skewX);
    storage.alignment = form.alignment;
    return &storage;
}

QTransform EffectPainter::placing(const QPointF &offset, double scaleX, double scaleY, double skewX, double skewY,
    int alignment, bool rotateWithShape) const
{
    // The effect is laid out as the eye sees the shape: never mirrored, and turned only when it follows the shape.
    const QPointF centre = m_source.box.center();
    // Leads from the shape's coordinates to what the eye sees. Qt applies the call written last
    // first: centre to origin, flip, turn, and back to the centre.
    QTransform seen = QTransform::fromTranslate(centre.x(), centre.y());
    // The painter is taken to be turned with the shape already, so the rotation goes in here to be
    // undone at the end. For a shape turned by 90 degrees, an offset of (60, 0) becomes (0, -60),
    // which the turned painter shows as 60 to the right again.
    if (!rotateWithShape)
        seen.rotate(m_source.rotation);
    seen.scale(m_source.flipH ? -1 : 1, m_source.flipV ? -1 : 1);
    seen.translate(-centre.x(), -centre.y());

    const QRectF box = seen.mapRect(m_source.box);
    // Alignments count row by row through a grid of three by three. Value 7 is column 1, row 2:
    // the middle of the bottom edge. The division by 3 must stay one of integers. With a turned
    // shape the edges are those of the upright box around it.
    const QPointF fixed(box.x() + box.width() * (alignment % 3) / 2, box.y() + box.height() * (alignment / 3) / 2);
    // Skews are relative to the fixed point. With scaleY 0.5 and skewX 45, a point 100 above it
    // lands 50 above and 100 to the left.
    const QTransform form(scaleX, std::tan(skewY * Pi / 180), std::tan(skewX * Pi / 180), scaleY, 0, 0);
    // Factors apply from left to right. The offset follows the form, so scale and skew don't
    // change the distance.
    return seen * QTransform::fromTranslate(-fixed.x(), -fixed.y()) * form
        * QTransform::fromTranslate(fixed.x() + offset.x(), fixed.y() + offset.y()) * seen.inverted();
}

QTransform EffectPainter::shadowPlace(const OuterShadowEffect &s) const
{
    return placing(offsetOf(s.distance, s.direction), s.horizontalScale, s.verticalScale, s.horizontalSkew.degree(),
        s.verticalSkew.degree(), s.alignment, s.rotateWithShape);
}

QTransform EffectPainter::reflectionPlace(const ReflectionEffect &r) const
{
    return placing(offsetOf(r.distance, r.direction), r.horizontalScale, r.verticalScale, r.horizontalSkew.degree(),
        r.verticalSkew.degree(), r.alignment, r.rotateWithShape);
}

// Makes the coloured soft picture for one kind of effect and says where it belongs. The image
// stays null for empty bounds, a spent budget or a failed allocation, so callers must test it
// before drawing.
EffectPainter::Mask EffectPainter::mask(
    const QPainter *painter, MaskKind kind, double blur, const QColor &color, const QPointF &offset) const
{
    Mask result;
    // Inner shadows and soft edges stay within the shape, so they need no room around it.
    const double margin = kind == MaskKind::Inner || kind == MaskKind::Soft ? 0 : blur;
    result.place = m_source.bounds.adjusted(-margin, -margin, margin, margin);
    if (result.place.isEmpty())
        return result;
    const double pixel = maskPixel(painter, blur, result.place);
    // Two more pixels leave a border on every side. With pixels of 10 units, a width of 95 takes
    // 10 + 2 pixels, and the place becomes 120 units wide, starting 10 further left. Size times
    // pixel keeps the pixels square, so the picture isn't stretched.
    const QSize size(int(std::ceil(result.place.width() / pixel)) + 2, int(std::ceil(result.place.height() / pixel)) + 2);
    result.place = QRectF(result.place.topLeft() - QPointF(pixel, pixel), QSizeF(size) * pixel);

    // Whatever shapes the pixels must be in the key, or another effect's picture would be found.
    // The drawing callback is represented by silhouetteKey alone, which therefore has to change
    // along with the silhouette. Without one, nothing is looked up or stored.
    CacheKey key(static_cast<char>(kind));
    key << m_source.silhouetteKey << pixel << blur << color << offset.x() << offset.y() << result.place.x()
        << result.place.y() << size.width() << size.height();
    const bool cached = !m_source.silhouetteKey.isEmpty();
    if (cached)
        result.image = VisualImageCacheManager::find(key.bytes());
    constexpr int PixelsOfStep = 100;
    // The order matters: a picture from the cache costs nothing. A new one costs a unit per 100
    // pixels, so 1000 by 1000 takes 10000.
    if (!result.image.isNull() || !Budget::take(int64_t(size.width()) * size.height() / PixelsOfStep))
        return result;

    const auto draw = [&](const QPointF &by) {
        QImage image(size, QImage::Format_ARGB32_Premultiplied);
        if (image.isNull())
            return image;
        // A new QImage has undefined contents; leftovers would show up as part of the silhouette.
        image.fill(0);
        QPainter p(&image);
        p.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform | QPainter::TextAntialiasing);
        p.scale(1 / pixel, 1 / pixel);
        // A point lands at (point + by - top left) / pixel, so by shifts the silhouette within an
        // unchanged place.
        p.translate(by - result.place.topLeft());
        (m_source.silhouette ? m_source.silhouette : m_source.look)(&p);
        // The painter has to finish before the pixels are read.
        p.end();
        return alphaOf(image);
    };
    QImage alpha = draw(offset);
    if (alpha.isNull())
        return result;
    switch (kind) {
    case MaskKind::Shadow: blur > 0 ? drawing::blur(alpha, blur / pixel) : void(); break;
    case MaskKind::Glow:
        drawing::blur(alpha, blur / pixel);
        // At a straight edge the blur leaves about half, 127, which doubles to 254. The glow is
        // thus solid at the outline and fades outwards.
        eachAlpha(alpha, [](int a) { return a * 2; }); // full at the edge of the shape
        break;
    case MaskKind::Soft:
        drawing::blur(alpha, blur / pixel);
        // Alpha 239 and less becomes 0, 247 becomes 128 and 255 stays full. This draws the solid
        // part inwards, so that the second blur fades out about where the shape ends.
        eachAlpha(alpha, [](int a) { return (a - 239) * 16; }); // what lies deeper than that stays
        drawing::blur(alpha, blur / pixel);
        break;
    case MaskKind::Inner: {
        // What lies outside the shifted silhouette becomes the shadow, and the blur lets it run
        // inwards.
        eachAlpha(alpha, [](int a) { return 255 - a; });
        drawing::blur(alpha, blur / pixel);
        // The unshifted silhouette cuts the shadow off at the outline; without it the inverted
        // surroundings would be painted too.
        const QImage inside = draw({});
        for (int y = 0; y < size.height(); ++y) {
            uchar *line = alpha.scanLine(y);
            const uchar *limit = inside.constScanLine(y);
            for (int x = 0; x < size.width(); ++x)
                line[x] = uchar(line[x] * limit[x] / 255);
        }
        break;
    }
    }
    result.image = colored(alpha, color);
    // A mask drawn on a spent budget is still used this once, but storing it would keep its gaps
    // for later paints.
    if (cached && Budget::take(0)) // else something may be missing
        VisualImageCacheManager::insert(key.bytes(), result.image);
    return result;
}

void EffectPainter::paintOuterShadow(QPainter *painter) const
{
    OuterShadowEffect storage;
    const OuterShadowEffect *shadow = effectiveShadow(m_effects.effects(), storage);
    const QColor color = shadow ? m_effects.resolve(shadow->color) : QColor();
    if (!color.isValid() || color.alpha() == 0)
        return;
    const QTransform place = shadowPlace(*shadow);
    const Mask soft = mask(painter, MaskKind::Shadow, twips(shadow->blurRadius), color);
    if (soft.image.isNull())
        return;
    const auto draw = [&](QPainter *p) {
        // The transform must be gone after the picture, since the silhouette that is cut out below
        // belongs at the shape's own place.
        p->save();
        p->setRenderHint(QPainter::SmoothPixmapTransform);
        p->setTransform(place, true);
        p->drawImage(soft.place, soft.image);
        p->restore();
    };
    if (m_source.opaque) {
        draw(painter);
        return;
    }
    // Whoever looks through the shape sees what lies behind it, not its shadow.
    LookImage image(painter, place.mapRect(soft.place));
    // Done in a separate image, because DestinationOut on the painter itself would also erase the
    // background.
    image.paint([&](QPainter *p) {
        draw(p);
        p->setCompositionMode(QPainter::CompositionMode_DestinationOut);
        (m_source.silhouette ? m_source.silhouette : m_source.look)(p);
    });
    image.draw(painter);
}

void EffectPainter::paintGlow(QPainter *painter) const
{
    const GlowEffect *glow = m_effects.effects().getGlow();
    const QColor color = glow ? m_effects.resolve(glow->color) : QColor();
    // Without a glow the colour is invalid, so the test returns before it reads the radius.
    if (!color.isValid() || color.alpha() == 0 || glow->radius <= 0)
        return;
    const Mask soft = mask(painter, MaskKind::Glow, twips(glow->radius), color);
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    if (!soft.image.isNull())
        painter->drawImage(soft.place, soft.image);
}

void EffectPainter::paintInnerShadow(QPainter *painter) const
{
    const InnerShadowEffect *shadow = m_effects.effects().getInnerShadow();
    const QColor color = shadow ? m_effects.resolve(shadow->color) : QColor();
    if (!color.isValid() || color.alpha() == 0)
        return;
    // The shadow lies at the edge that the direction points to, so the lit area moves away from there.
    const QPointF towards = offsetOf(shadow->distance, shadow->direction);
    // Without scale or skew the placing is a mere shift, so mapping the origin yields the offset
    // in the shape's coordinates. For direction 0 and 60 twips it is (-60, 0), and (60, 0) when
    // flipped horizontally, which the mirrored painter shows to the left again.
    const QPointF offset = placing(-towards, 1, 1, 0, 0, AlignCenter, true).map(QPointF());
    const Mask soft = mask(painter, MaskKind::Inner, twips(shadow->blurRadius), color, offset);
    painter->setRenderHint(QPainter::SmoothPixmapTransform);
    if (!soft.image.isNull())
        painter->drawImage(soft.place, soft.image);
}

void EffectPainter::paintReflection(QPainter *painter) const
{
    const ReflectionEffect *reflection = m_effects.effects().getReflection();
    if (!reflection)
        return;
    const QTransform place = reflectionPlace(*reflection);
    LookImage image(painter, m_source.bounds, place, twips(reflection->blurRadius));
    if (image.isNull())
        return;
    image.paint([&](QPainter *p) {
        // Through paintLook, so the reflection has the same soft edges and blur as the shape.
        paintLook(p);
        // Fades from the edge that touches the mirror into the shape, whatever way the shape is flipped.
        const QRectF &b = m_source.bounds;
        const double fade = (reflection->fadeDirection.degree()) * Pi / 180;
        // With a fade direction of 90 degrees this is (0, -1): the ramp runs from the bottom edge
        // up. A vertical flip reverses it in the shape's coordinates, which looks the same to the
        // eye.
        const QPointF away(-std::cos(fade) * (m_source.flipH ? -1 : 1), -std::sin(fade) * (m_source.flipV ? -1 : 1));
        // Half the extent of the box along the fade, so the ramp runs exactly from one side to the
        // other: half the height for a vertical fade.
        const double reach = (std::fabs(away.x()) * b.width() + std::fabs(away.y()) * b.height()) / 2;
        QLinearGradient ramp(b.center() - away * reach, b.center() + away * reach);
        const double start = qBound(0.0, reflection->startPosition, 1.0), end = qBound(0.0, reflection->endPosition, 1.0);
        const auto alpha = [](double opacity) { return QColor::fromRgbF(0, 0, 0, qBound(0.0, opacity, 1.0)); };
        ramp.setColorAt(0, alpha(reflection->startOpacity));
        ramp.setColorAt(start, alpha(reflection->startOpacity));
        // The end never comes before the start. With opacity 0.5 at 0 and 0 at 0.4, a fifth of the
        // way up has 0.25, and from 0.4 on nothing shows.
        ramp.setColorAt(qMax(start, end), alpha(reflection->endOpacity));
        if (end < 1) {
            ramp.setColorAt(qMin(1.0, qMax(start, end) + 0.001), alpha(reflection->endOpacity));
            ramp.setColorAt(1, alpha(reflection->endOpacity));
        }
        // Multiplies what is painted by the ramp's alpha; the black of the ramp doesn't show.
        p->setCompositionMode(QPainter::CompositionMode_DestinationIn);
        // Larger than the bounds, because parts of the look that stick out would otherwise keep
        // their full strength.
        p->fillRect(b.adjusted(-b.width(), -b.height(), b.width(), b.height()), ramp);
    });
    if (reflection->blurRadius > 0)
        blur(image.image(), twips(reflection->blurRadius) * deviceScale(painter) / image.pixel());
    image.draw(painter);
}

// Decides whether paintLook needs an image in between. A radius of 0 counts as no effect, so such
// shapes are drawn directly.
bool EffectPainter::changesLook(const EffectList &effects)
{
    return !effects.isNull()
        && ((effects.hasSoftEdges() && effects.getSoftEdges()->radius > 0)
            || (effects.hasBlur() && effects.getBlur()->radius > 0));
}

void EffectPainter::paintLook(QPainter *painter) const
{
    if (!changesLook(m_effects.effects())) {
        m_source.look(painter);
        return;
    }
    const SoftEdgesEffect *soft = m_effects.effects().getSoftEdges();
    const BlurEffect *blurred = m_effects.effects().getBlur();
    const double spread = blurred ? twips(blurred->radius) : 0;
    LookImage image(painter, m_source.bounds.adjusted(-spread, -spread, spread, spread), {}, spread);
    if (image.isNull())
        return;
    image.paint([&](QPainter *p) {
        // The body goes first without text, so that soft edges don't eat into the letters. When no
        // body is given, the whole look is softened.
        const bool isSoft = soft && soft->radius > 0;
        (isSoft && m_source.body ? m_source.body : m_source.look)(p);
        if (!isSoft)
            return;
        constexpr double Most = 0.25; // of the shorter side: something stays of small ones
        // A shape of 1000 by 4000 twips gets a radius of at most 250.
        const double radius = std::min(twips(soft->radius), Most * std::min(m_source.bounds.width(), m_source.bounds.height()));
        const Mask edge = mask(painter, MaskKind::Soft, radius, Qt::black);
        p->setCompositionMode(QPainter::CompositionMode_DestinationIn);
        p->setRenderHint(QPainter::SmoothPixmapTransform);
        // Without a mask, as when the budget is spent, the shape keeps its hard edges rather than
        // vanishing.
        if (!edge.image.isNull())
            p->drawImage(edge.place, edge.image);
        // Text drawn in the previous mode would cut the body instead of lying on it.
        p->setCompositionMode(QPainter::CompositionMode_SourceOver);
        if (m_source.text)
            m_source.text(p);
    });
    // Comes last, so the blur also takes in the text and the softened edge.
    if (spread > 0)
        blur(image.image(), spread * deviceScale(painter) / image.pixel());
    image.draw(painter);
}

QRectF EffectPainter::bounds() const
{
    const EffectList &effects = m_effects.effects();
    QRectF all = m_source.bounds;
    // Grows from the shape's bounds each time, so the effects are united and don't add up. Inner
    // shadow and soft edges are absent below because they stay inside.
    const auto grown = [this](double by) { return m_source.bounds.adjusted(-by, -by, by, by); };
    if (effects.isNull() || all.isEmpty())
        return all;
    OuterShadowEffect storage;
    if (const OuterShadowEffect *shadow = effectiveShadow(effects, storage))
        all |= shadowPlace(*shadow).mapRect(grown(twips(shadow->blurRadius)));
    if (const GlowEffect *glow = effects.getGlow())
        all |= grown(twips(glow->radius));
    if (const ReflectionEffect *reflection = effects.getReflection())
        all |= reflectionPlace(*reflection).mapRect(grown(twips(reflection->blurRadius)));
    if (const BlurEffect *blurred = effects.getBlur())
        all |= grown(twips(blurred->radius));
    return all;
}

}
