/*
 * Blurs pictures and recolours them pixel by pixel. recolored builds a key from the image and its
 * effects and looks for a finished result; on a miss, recolor converts to plain ARGB and runs
 * apply for one effect after the other, and the result goes back to premultiplied colours and the
 * image's size before it is stored. What apply reads from an effect, describe has to put into the
 * key, or two different looks would share one entry. blur stands apart and works in place on the
 * bytes it is given.
 */
#include "core/drawing/image_effects.h"

#include "core/drawing/effect.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/registration.h"
#include "core/drawing/theme_agent.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace drawing {

namespace {

/// Mean over 2 * radius + 1 pixels along lines of `count` pixels that lie `step` bytes apart.
template <int Channels>
void boxBlurRows(uchar *bits, int width, int height, int stride, int radius)
{
    // The row is overwritten from left to right while pixels already passed still have to leave
    // the sum, so the sums read from this copy.
    std::vector<uchar> line(size_t(width) * Channels);
    const int size = 2 * radius + 1;
    // Dividing by the size becomes multiplying in 24-bit fixed point. With radius 1 the size is 3
    // and the scale 5592405; a sum of 765 gives 255 again after rounding and shifting.
    const uint32_t scale = (1u << 24) / uint32_t(size);
    for (int y = 0; y < height; ++y) {
        uchar *row = bits + size_t(y) * size_t(stride);
        std::copy(row, row + size_t(width) * Channels, line.begin());
        uint32_t sum[Channels] = {};
        const auto at = [&](int x, int c) -> uint32_t {
            // Beyond both ends everything counts as 0, so whatever touches the border fades there.
            return x >= 0 && x < width ? line[size_t(x) * Channels + size_t(c)] : 0;
        };
        for (int c = 0; c < Channels; ++c) {
            // The window of pixel 0 reaches from -radius to radius, of which only 0 to radius can
            // hold anything.
            for (int x = 0; x <= radius && x < width; ++x)
                sum[c] += at(x, c);
        }
        for (int x = 0; x < width; ++x) {
            for (int c = 0; c < Channels; ++c) {
                row[x * Channels + c] = uchar((sum[c] * uint64_t(scale) + (1 << 23)) >> 24);
                // Moves the window on by one pixel. The unsigned difference may wrap around, but
                // so does the addition, and the sum comes out right.
                sum[c] += at(x + radius + 1, c) - at(x - radius, c);
            }
        }
    }
}

/// The same down the columns, all columns side by side to keep memory in order.
void boxBlurColumns(uchar *bits, int bytes, int height, int stride, int radius)
{
    const int size = 2 * radius + 1;
    const uint32_t scale = (1u << 24) / uint32_t(size);
    std::vector<uint32_t> sum(size_t(bytes), 0);
    // Rows above the present one are overwritten, so their old contents wait in a ring, as long as one of them leaves the window.
    const int kept = std::min(radius + 1, height);
    std::vector<uchar> ring(size_t(bytes) * size_t(kept));
    const auto row = [&](int y) { return bits + size_t(y) * size_t(stride); };
    // Fills the sums for row 0 before anything is overwritten.
    for (int y = 0; y <= radius && y < height; ++y) {
        for (int x = 0; x < bytes; ++x)
            sum[size_t(x)] += row(y)[x];
    }
    for (int y = 0; y < height; ++y) {
        uchar *now = row(y);
        // With radius 2 the ring has 3 slots: at row 3, slot 0 still holds row 0, which has just
        // left the window of rows 1 to 5. Then row 3 takes the slot.
        uchar *before = ring.data() + size_t(y % kept) * size_t(bytes);
        // Rows below are not overwritten yet, so the one that comes in next is read straight from
        // the picture.
        const uchar *next = y + radius + 1 < height ? row(y + radius + 1) : nullptr;
        // This slot held the row that leaves the window now.
        const bool leaves = y > radius;
        for (int x = 0; x < bytes; ++x) {
            // Has to be taken before the mean replaces it, as the ring needs the old value.
            const uchar old = now[x];
            if (leaves)
                sum[size_t(x)] -= before[x];
            now[x] = uchar((sum[size_t(x)] * uint64_t(scale) + (1 << 23)) >> 24);
            before[x] = old;
            if (next)
                sum[size_t(x)] += next[x];
        }
    }
}

/// Every colour goes its own way through a function of three channels from 0 to 255.
template <class F>
void eachColor(QImage &image, F f)
{
    // Pixels are read as QRgb, so the image must have 32 bits per pixel. recolor sees to that
    // before any effect runs.
    for (int y = 0; y < image.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x)
            line[x] = f(line[x]);
    }
}

uchar clamped(double v)
{
    // Adding 0.5 before cutting off the fraction rounds to the nearest: 127.5 gives 128. The
    // bounds keep the cast in range, so -3 gives 0 and 300 gives 255.
    return uchar(qBound(0.0, v + 0.5, 255.0));
}

// A function of one channel, worked out once for its 256 possible inputs, so that a pixel costs a
// lookup instead of floating point arithmetic.
struct Table {
    uchar value[256];
    template <class F>
    explicit Table(F f)
    {
        for (int i = 0; i < 256; ++i)
            value[i] = clamped(f(i));
    }
    uchar operator[](int i) const { return value[i]; }
};

void changeLuminance(QImage &image, double brightness, double contrast)
{
    // Contrast must not go below -1, or the slope would turn negative and invert the picture. At 1
    // the formula would divide by zero, hence the fixed steep slope there.
    brightness = qBound(-1.0, brightness, 1.0);
    contrast = qBound(-1.0, contrast, 1.0);
    // Full contrast leaves black and white only, none a plain grey.
    const double slope = contrast < 0 ? 1 + contrast : contrast >= 1 ? 1e6 : 1 / (1 - contrast);
    // Half the light comes before the contrast and half after it, or pictures washed out as a background would be white.
    const double half = brightness * 127.5;
    // The slope turns around the middle, 127.5. Brightness 0.2 and contrast 0.5 make half 25.5 and
    // the slope 2, so a value of 100 becomes (100 + 25.5 - 127.5) * 2 + 153 = 149.
    const Table table([&](int v) { return (v + half - 127.5) * slope + 127.5 + half; });
    eachColor(image, [&](QRgb c) {
        return qRgba(table[qRed(c)], table[qGreen(c)], table[qBlue(c)], qAlpha(c));
    });
}

void toTwoColors(QImage &image, const QColor &dark, const QColor &light)
{
    // Grey 0 gives the first colour and 255 the second. Between a red of 100 and one of 200, grey
    // 51 gives 120.
    const auto between = [](int a, int b) { return Table([=](int v) { return a + (b - a) * v / 255.0; }); };
    const Table red = between(dark.red(), light.red()), green = between(dark.green(), light.green());
    const Table blue = between(dark.blue(), light.blue()), alpha = between(dark.alpha(), light.alpha());
    eachColor(image, [&](QRgb c) {
        const int grey = qGray(c);
        // The opacity of the two colours scales that of the pixel, so clear parts stay clear.
        return qRgba(red[grey], green[grey], blue[grey], qAlpha(c) * alpha[grey] / 255);
    });
}

/// Edges of photos are mixed with the colour around them, which would be seen as a fringe once that is clear.
void unmixEdges(QImage &image, QRgb around)
{
    // The pure colour is taken two pixels further in, as the nearest neighbour may be a mixture
    // too.
    constexpr int Inside = 2, SameToTheEye = 24;
    static constexpr QPoint sides[] = { { 1, 0 }, { -1, 0 }, { 0, 1 }, { 0, -1 } };
    // A copy, so that pixels already changed don't count as clear or as inner colour for those
    // that follow.
    const QImage mixed = image.copy();
    const auto at = [&mixed](const QPoint &place) {
        return mixed.rect().contains(place) ? reinterpret_cast<const QRgb *>(mixed.constScanLine(place.y()))[place.x()] : 0;
    };
    // The border of the picture is no edge: places outside don't count as clear, and a photo that
    // is cut off there keeps its pixels.
    const auto isClear = [&](const QPoint &place) { return mixed.rect().contains(place) && !qAlpha(at(place)); };
    // How much of the inner colour is in a pixel, found by projecting it on the line from the
    // surrounding colour to the inner one. With white around and black inside, a pixel of 191 in
    // each channel has the offset -64 of -255, a share of about 0.25.
    const auto share = [around](QRgb color, QRgb inner) {
        const int whole[] = { qRed(inner) - qRed(around), qGreen(inner) - qGreen(around), qBlue(inner) - qBlue(around) };
        const int part[] = { qRed(color) - qRed(around), qGreen(color) - qGreen(around), qBlue(color) - qBlue(around) };
        double along = 0, length = 0, off = 0;
        for (int i = 0; i < 3; ++i) {
            along += whole[i] * part[i];
            length += whole[i] * whole[i];
        }
        const double result = length > 0 ? along / length : 1;
        for (int i = 0; i < 3; ++i)
            off = std::max(off, std::fabs(part[i] - result * whole[i]));
        // A pixel more than 24 off that line in some channel is a colour of its own, no mixture.
        // The answer 1 leaves it unchanged.
        return off > SameToTheEye || result <= 0 ? 1 : result;
    };
    // Most pixels have no clear one near them.
    const auto isFar = [&mixed](const QRgb *pixel, int x, int y) {
        const int row = mixed.bytesPerLine() / int(sizeof(QRgb));
        const auto isOpaque = [pixel](int step) { return qAlpha(pixel[-2 * step]) && qAlpha(pixel[-step]) && qAlpha(pixel[step]) && qAlpha(pixel[2 * step]); };
        // The bounds are checked first because isOpaque reads two pixels away in both directions,
        // by plain pointer steps along the row and the column.
        return x > 1 && y > 1 && x + 2 < mixed.width() && y + 2 < mixed.height() && isOpaque(1) && isOpaque(row);
    };
    for (int y = 0; y < image.height(); ++y) {
        const auto *now = reinterpret_cast<const QRgb *>(mixed.constScanLine(y));
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            if (!qAlpha(now[x]) || isFar(now + x, x, y))
                continue;
            const QPoint place(x, y);
            double least = 1;
            for (const QPoint &side : sides) {
                // A clear pixel one or two steps away on one side makes the opposite side the
                // inner one.
                const bool isEdge = isClear(place - side) || isClear(place - 2 * side);
                const QRgb inner = isEdge ? at(place + Inside * side) : 0;
                const double part = qAlpha(inner) ? share(now[x], inner) : 1;
                // The smallest share of the four sides wins. The pixel takes the pure inner colour
                // and carries the mixture in its alpha instead: opaque with a share of 0.25
                // becomes 64.
                if (part < least) {
                    least = part;
                    line[x] = qRgba(qRed(inner), qGreen(inner), qBlue(inner), qRound(qAlpha(now[x]) * part));
                }
            }
        }
    }
}

void changeColor(QImage &image, const QColor &from, const QColor &to, bool useAlpha)
{
    // Compressed photos hardly ever hold exactly the colour that was picked.
    constexpr int Tolerance = 12;
    const auto near = [](int a, int b) { return std::abs(a - b) <= Tolerance; };
    // rgb() has full alpha, so without useAlpha a pixel that is hit keeps its own opacity.
    const QRgb target = useAlpha ? to.rgba() : to.rgb();
    eachColor(image, [&](QRgb c) {
        const bool hit = near(qRed(c), from.red()) && near(qGreen(c), from.green()) && near(qBlue(c), from.blue());
        return hit ? qRgba(qRed(target), qGreen(target), qBlue(target), qAlpha(target) * qAlpha(c) / 255) : c;
    });
    // Only a colour that became fully clear leaves a fringe; any other one still covers what lies
    // behind.
    if (!qAlpha(target))
        unmixEdges(image, from.rgb());
}

template <class F>
void eachHsl(QImage &image, F f)
{
    eachColor(image, [&](QRgb c) {
        double h, s, l;
        QColor::fromRgb(c).getHslF(&h, &s, &l);
        // Greys have no hue and report -1, which would otherwise shift the result when a hue is
        // added.
        h = h < 0 ? 0 : h;
        f(h, s, l);
        // The callback may leave the range: a hue goes round the circle, 1.2 to 0.2 and -0.1 to
        // 0.9, while saturation and lightness stop at their ends.
        const QRgb rgb = QColor::fromHslF(h - std::floor(h), qBound(0.0, s, 1.0), qBound(0.0, l, 1.0)).rgb();
        return qRgba(qRed(rgb), qGreen(rgb), qBlue(rgb), qAlpha(c));
    });
}

template <class F>
void eachAlpha(QImage &image, F f)
{
    // The callback sees opacity from 0 to 1. Colours stay as they are, which is right only while
    // they are not premultiplied.
    const Table table([&](int a) { return f(a / 255.0) * 255; });
    eachColor(image, [&](QRgb c) { return (c & 0x00FFFFFF) | QRgb(table[qAlpha(c)]) << 24; });
}

void apply(QImage &image, const AbstractEffect &effect, const Color::InterpretingDelegation &scheme)
{
    const auto color = [&](const Color &c) { return c.toRgb(scheme); };
    // The cast is unchecked, so this may be called just in cases whose type stands for an
    // AlphaEffect.
    const auto amount = [&] { return static_cast<const AlphaEffect &>(effect).amount; };
    switch (effect.type()) {
    case EffectAlphaBiLevel: eachAlpha(image, [&](double a) { return a >= amount() ? 1 : 0; }); break;
    case EffectAlphaCeiling: eachAlpha(image, [](double a) { return a > 0 ? 1 : 0; }); break;
    case EffectAlphaFloor: eachAlpha(image, [](double a) { return a >= 1 ? 1 : 0; }); break;
    case EffectAlphaInverse: eachAlpha(image, [](double a) { return 1 - a; }); break;
    case EffectAlphaReplace: eachAlpha(image, [&](double) { return amount(); }); break;
    case EffectAlphaModFix: {
        const double factor = static_cast<const AlphaModulateFixedEffect &>(effect).amount;
        eachAlpha(image, [&](double a) { return a * factor; });
        break;
    }
    case EffectBiLevel: {
        // A threshold of 0.5 becomes 127, and grey 127 already turns white.
        const int threshold = int(static_cast<const BiLevelEffect &>(effect).threshold * 255);
        eachColor(image, [&](QRgb c) {
            const int v = qGray(c) >= threshold ? 255 : 0;
            return qRgba(v, v, v, qAlpha(c));
        });
        break;
    }
    case EffectColorChange: {
        const auto &e = static_cast<const ColorChangeEffect &>(effect);
        // A colour that can't be resolved skips the effect, rather than painting with the channels
        // of an invalid one.
        if (color(e.from).isValid() && color(e.to).isValid())
            changeColor(image, color(e.from), color(e.to), e.useAlpha);
        break;
    }
    case EffectColorReplace: {
        const QColor c = color(static_cast<const ColorReplaceEffect &>(effect).color);
        // With the same colour at both ends every grey gives that colour, and only the pixel's
        // opacity survives.
        if (c.isValid())
            toTwoColors(image, c, c);
        break;
    }
    case EffectDuotone: {
        const auto &e = static_cast<const DuotoneEffect &>(effect);
        if (color(e.dark).isValid() && color(e.light).isValid())
            toTwoColors(image, color(e.dark), color(e.light));
        break;
    }
    case EffectGrayscale:
        eachColor(image, [](QRgb c) {
            const int v = qGray(c);
            return qRgba(v, v, v, qAlpha(c));
        });
        break;
    case EffectHsl: {
        const auto &e = static_cast<const HslEffect &>(effect);
        eachHsl(image, [&](double &h, double &s, double &l) {
            // The hue is turned by a part of the circle, 90 degrees being 0.25; eachHsl wraps and
            // bounds the sums.
            h += e.hue.degree() / 360;
            s += e.saturation;
            l += e.luminance;
        });
        break;
    }
    case EffectLuminance: {
        const auto &e = static_cast<const LuminanceEffect &>(effect);
        changeLuminance(image, e.brightness, e.contrast);
        break;
    }
    case EffectTint: {
        const auto &e = static_cast<const TintEffect &>(effect);
        eachHsl(image, [&](double &h, double &s, double &) {
            h = e.hue.degree() / 360;
            // Goes the given part of the way to full saturation: 0.4 with an amount of 0.5 becomes
            // 0.7.
            s += (1 - s) * qBound(0.0, e.amount, 1.0);
        });
        break;
    }
    default: break; // the others make no sense for a picture by itself
    }
}

/// All that decides about the result; the colours as they look now.
void describe(CacheKey &key, const AbstractEffect &effect, const Color::InterpretingDelegation &scheme)
{
    // The type goes in even for effects without values, or grey and inverted alpha would share a
    // key.
    key << effect.type();
    switch (effect.type()) {
    case EffectAlphaBiLevel:
    case EffectAlphaReplace: key << static_cast<const AlphaEffect &>(effect).amount; break;
    case EffectAlphaModFix: key << static_cast<const AlphaModulateFixedEffect &>(effect).amount; break;
    case EffectBiLevel: key << static_cast<const BiLevelEffect &>(effect).threshold; break;
    case EffectColorChange: {
        const auto &e = static_cast<const ColorChangeEffect &>(effect);
        // Resolved colours make a changed theme lead to another key instead of the old picture.
        key << e.from.toRgb(scheme) << e.to.toRgb(scheme) << e.useAlpha;
        break;
    }
    case EffectColorReplace: key << static_cast<const ColorReplaceEffect &>(effect).color.toRgb(scheme); break;
    case EffectDuotone: {
        const auto &e = static_cast<const DuotoneEffect &>(effect);
        key << e.dark.toRgb(scheme) << e.light.toRgb(scheme);
        break;
    }
    case EffectHsl: {
        const auto &e = static_cast<const HslEffect &>(effect);
        key << e.hue.value() << e.saturation << e.luminance;
        break;
    }
    case EffectLuminance: {
        const auto &e = static_cast<const LuminanceEffect &>(effect);
        key << e.brightness << e.contrast;
        break;
    }
    case EffectTint: {
        const auto &e = static_cast<const TintEffect &>(effect);
        key << e.hue.value() << e.amount;
        break;
    }
    default: break;
    }
}

// Pictures that are painted without a shape know no theme.
QImage withoutTheme(const QImage &image, const Effects &effects)
{
    return recolored(image, effects, SchemeColorInterpreter());
}

}

QImage alphaOf(const QImage &image)
{
    QImage alpha(image.size(), QImage::Format_Alpha8);
    for (int y = 0; y < image.height(); ++y) {
        const auto *from = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        uchar *to = alpha.scanLine(y);
        // Alpha is the top byte of a QRgb, so the image must have 32-bit pixels.
        for (int x = 0, width = image.width(); x < width; ++x)
            to[x] = uchar(from[x] >> 24);
    }
    return alpha;
}

void blur(QImage &image, double radius)
{
    // Three boxes come close to a bell curve. Wider ones than the picture only take time.
    const int box = int(std::lround(std::min<double>(radius / 3, std::max(image.width(), image.height()))));
    // Radii below 1.5 round to a box of 0 and change nothing.
    if (box < 1 || image.isNull())
        return;
    // Anything but Alpha8 is taken as four bytes per pixel. Colours have to be premultiplied, or
    // those of clear pixels would bleed into their neighbours.
    const int channels = image.format() == QImage::Format_Alpha8 ? 1 : 4;
    uchar *bits = image.bits();
    // Each pass spreads an edge by one box to each side, so radius 12 means three passes with box
    // 4.
    for (int pass = 0; pass < 3; ++pass) {
        if (channels == 1)
            boxBlurRows<1>(bits, image.width(), image.height(), image.bytesPerLine(), box);
        else
            boxBlurRows<4>(bits, image.width(), image.height(), image.bytesPerLine(), box);
        boxBlurColumns(bits, image.width() * channels, image.height(), image.bytesPerLine(), box);
    }
}

void recolor(QImage &image, const Effects &effects, const Color::InterpretingDelegation &scheme)
{
    // Effects compute with full colours; premultiplied ones would make half-clear pixels look too
    // dark to them.
    image = image.convertToFormat(QImage::Format_ARGB32);
    for (int i = 0; i < effects.count(); ++i)
        apply(image, *effects.item(i), scheme);
}

/// What the effects make of the source, as large as the image. Kept for it, unless the source is narrower than it will be.
template <class Source>
static QImage cached(char kind, const QImage &image, const Effects &effects, const Color::InterpretingDelegation &scheme, int width, Source source)
{
    CacheKey key(kind);
    // Qt gives an image another cacheKey when its pixels change, so an altered picture doesn't
    // find its old result.
    key << image.cacheKey();
    for (int i = 0; i < effects.count(); ++i)
        describe(key, *effects.item(i), scheme);
    QImage result = VisualImageCacheManager::find(key.bytes());
    if (!result.isNull())
        return result;
    result = source();
    // A source narrower than the image would only lose detail, so the image itself takes its
    // place.
    if (result.width() < image.width())
        result = image;
    // Measured before scaling, which would hide how fine the source was.
    const bool lasts = result.width() >= width;
    recolor(result, effects, scheme);
    result = std::move(result).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    // Scaling comes after the effects, so their hard steps are smoothed, and after premultiplying,
    // so clear pixels lend no colour to the edges.
    if (result.size() != image.size())
        result = result.scaled(image.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    if (lasts)
        VisualImageCacheManager::insert(key.bytes(), result);
    return result;
}

QImage recolored(const QImage &image, const Effects &effects, const Color::InterpretingDelegation &scheme)
{
    return image.isNull() || effects.isEmpty() ? image : cached('r', image, effects, scheme, image.width(), [&] { return image; });
}

QImage recolored(const zpt::VariantImage &picture, const QSize &wanted, const Effects &effects, const Color::InterpretingDelegation &scheme)
{
    constexpr int Finer = 2;
    const QImage image = picture.toImage(wanted);
    const bool isSmaller = !image.isNull() && picture.isRaster() && image.width() < picture.orgWidth();
    if (!isSmaller || !(effects.find<ColorChangeEffect>() || effects.find<BiLevelEffect>()))
        return recolored(image, effects, scheme);
    // Hair and letters would break: a pixel is clear or not, black or white.
    return cached('w', image, effects, scheme, image.width() + 1, [&] { return picture.toImage(image.size() * Finer); });
}

}

void registerPictureEffects()
{
    using namespace drawing;
    zpt::setPictureEffects(withoutTheme);
}
