/*
 * Defines the picture effects with their parameters, and paints them pixel by pixel. The table of
 * kinds drives the rest: createPictureEffect looks up a type, the new effect takes its usual
 * values from there, and setParaValue keeps later values within its limits. For painting,
 * refreshPicture takes the original from the picture layer, withPictureEffects runs the visible
 * effects over it in list order, and withEffect picks the formula by type. The painting helpers
 * read QRgb lines directly, so they depend on the conversion to ARGB32 at the start of
 * withPictureEffects.
 */
#include "core/drawing/picture_effect.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/image_effects.h"
#include "core/paint/variant_image.h"

#include <QVariant>

#include <algorithm>
#include <cmath>

namespace drawing {

using Kinds = std::vector<PictureEffectKind>;

// The table is built once and stays in place, which matters because isEqual compares kinds by
// address.
const Kinds &pictureEffectKinds()
{
    using Parameters = std::vector<PictureEffectKind::Parameter>;
    // Transparency has to come first and the effect's own parameter last: withEffect takes them
    // from the front and the back of the values.
    const auto painted = [](const char *name, const char *attribute, double usual, double most) {
        return Parameters { { "Transparency", "trans", 0, 0, 1, 100000 }, { name, attribute, usual, 0, most, 1 } };
    };
    static const Kinds kinds {
        { 0x1D, 2, "a14:artisticBlur", { { "Radius", "radius", 10, 0, 100, 1 } } },
        { 0x1E, 4, "a14:artisticCement", painted("CrackSpacing", "crackSpacing", 22, 100) },
        { 0x1F, 6, "a14:artisticChalkSketch", painted("Pressure", "pressure", 0, 4) },
        { 0x20, 5, "a14:artisticCrisscrossEtching", painted("Pressure", "pressure", 50, 100) },
        { 0x21, 8, "a14:artisticCutout", painted("NumberOfShades", "numberOfShades", 1, 6) },
        { 0x22, 9, "a14:artisticFilmGrain", painted("GrainSize", "grainSize", 50, 100) },
        { 0x23, 10, "a14:artisticGlass", painted("Scaling", "scaling", 50, 100) },
        { 0x24, 11, "a14:artisticGlowDiffused", painted("Intensity", "intensity", 5, 10) },
        { 0x25, 12, "a14:artisticGlowEdges", painted("Smoothness", "smoothness", 5, 10) },
        { 0x26, 13, "a14:artisticLightScreen", painted("GridSize", "gridSize", 5, 10) },
        { 0x27, 14, "a14:artisticLineDrawing", painted("PencilSize", "pencilSize", 30, 100) },
        { 0x28, 15, "a14:artisticMarker", painted("Size", "size", 50, 100) },
        { 0x29, 16, "a14:artisticMosiaicBubbles", painted("Pressure", "pressure", 50, 100) }, // so the format spells it
        { 0x2A, 17, "a14:artisticPaintBrush", painted("BrushSize", "brushSize", 2, 10) },
        { 0x2B, 18, "a14:artisticPaintStrokes", painted("Intensity", "intensity", 5, 10) },
        { 0x2C, 19, "a14:artisticPastelsSmooth", painted("Scaling", "scaling", 50, 100) },
        { 0x2D, 20, "a14:artisticPencilGrayscale", painted("PencilSize", "pencilSize", 30, 100) },
        { 0x2E, 21, "a14:artisticPencilSketch", painted("Pressure", "pressure", 50, 100) },
        { 0x2F, 22, "a14:artisticPhotocopy", painted("Detail", "detail", 5, 10) },
        { 0x30, 23, "a14:artisticPlasticWrap", painted("Smoothness", "smoothness", 5, 10) },
        { 0x31, 26, "a14:artisticTexturizer", painted("Scaling", "scaling", 50, 100) },
        { 0x32, 27, "a14:artisticWatercolorSponge", painted("BrushSize", "brushSize", 2, 10) },
        { 0x33, 1, "a14:backgroundRemoval",
            { { "Top", "t", 0, 0, 1, 100000 }, { "Bottom", "b", 1, 0, 1, 100000 }, { "Left", "l", 0, 0, 1, 100000 }, { "Right", "r", 1, 0, 1, 100000 } } },
        { 0x34, 3, "a14:brightnessContrast", { { "Brightness", "bright", 0, -1, 1, 100000 }, { "Contrast", "contrast", 0, -1, 1, 100000 } } },
        { 0x35, 7, "a14:colorTemperature", { { "Temperature", "colorTemp", 6500, 1500, 11500, 1 } } },
        { 0x36, 24, "a14:saturation", { { "Saturation", "sat", 1, 0, 4, 100000 } } },
        { 0x37, 25, "a14:sharpenSoften", { { "Amount", "amount", 0, -1, 1, 100000 } } },
    };
    return kinds;
}

PictureEffect::PictureEffect(const PictureEffectKind &kind)
    : kind(kind)
{
    // One value for each parameter, in the same order, so an index fits both lists.
    for (const PictureEffectKind::Parameter &parameter : kind.parameters)
        values.push_back(parameter.usual);
}

bool PictureEffect::getPara(int index, QVariant &value) const
{
    if (index < 0 || index >= paraCount())
        return false;
    value = values[size_t(index)];
    return true;
}

bool PictureEffect::setParaValue(int index, const QVariant &value)
{
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    // NaN has to be refused here, as clamp would let it through. Other numbers are brought into
    // range: a saturation of 5 becomes 4.
    if (index < 0 || index >= paraCount() || !isNumber || !std::isfinite(number))
        return false;
    const PictureEffectKind::Parameter &parameter = kind.parameters[size_t(index)];
    values[size_t(index)] = std::clamp(number, parameter.least, parameter.most);
    return true;
}

bool PictureEffect::isEqual(const AbstractEffect &other) const
{
    const auto *o = dynamic_cast<const PictureEffect *>(&other);
    return o && &o->kind == &kind && o->values == values && o->isVisible == isVisible && o->marks == marks;
}

std::unique_ptr<PictureEffect> createPictureEffect(int type)
{
    constexpr int BackgroundRemoval = 1; // nobody could say here what the background is
    const Kinds &kinds = pictureEffectKinds();
    const auto kind = std::find_if(kinds.begin(), kinds.end(), [&](const PictureEffectKind &one) { return one.type == type; });
    // Null for an unknown type too, so callers have to check.
    return kind == kinds.end() || type == BackgroundRemoval ? nullptr : std::make_unique<PictureEffect>(*kind);
}

// ---- Pixels ----

namespace {

/// Colours as sums can be: beyond black and white.
struct Rgb {
    // On a scale of 0 to 255 while painting; painted clamps at the very end, so steps in between
    // may overshoot.
    double r = 0, g = 0, b = 0;

    Rgb() = default;
    Rgb(double grey)
        : r(grey)
        , g(grey)
        , b(grey)
    {
    }
    Rgb(double red, double green, double blue)
        : r(red)
        , g(green)
        , b(blue)
    {
    }
    static Rgb of(QRgb c) { return Rgb(qRed(c), qGreen(c), qBlue(c)); }
    // The weights add up to 1, so a grey keeps its value.
    double grey() const { return 0.3 * r + 0.59 * g + 0.11 * b; }
    friend Rgb operator+(const Rgb &a, const Rgb &b) { return { a.r + b.r, a.g + b.g, a.b + b.b }; }
    friend Rgb operator-(const Rgb &a, const Rgb &b) { return { a.r - b.r, a.g - b.g, a.b - b.b }; }
    friend Rgb operator*(const Rgb &a, double f) { return { a.r * f, a.g * f, a.b * f }; }
};

// A share outside 0 to 1 goes past the ends, which strong saturation and sharpening use: from 100
// to 150 with a share of 2 gives 200.
Rgb between(const Rgb &a, const Rgb &b, double share) { return a + (b - a) * share; }

/// A picture to read from; beyond its edges it goes on as it ended.
class Source {
public:
    // Keeps a reference, so the image must outlive it. That is why softened images get a name of
    // their own before a Source is made from them.
    explicit Source(const QImage &image)
        : m_image(image)
    {
    }
    Rgb at(int x, int y) const
    {
        const auto *line = reinterpret_cast<const QRgb *>(m_image.constScanLine(std::clamp(y, 0, m_image.height() - 1)));
        return Rgb::of(line[std::clamp(x, 0, m_image.width() - 1)]);
    }
    double grey(int x, int y) const { return at(x, y).grey(); }
    /// How fast the brightness changes there.
    double edge(int x, int y) const { return std::hypot(grey(x + 1, y) - grey(x - 1, y), grey(x, y + 1) - grey(x, y - 1)); }
    QImage softened(double radius) const
    {
        // Blurred with premultiplied alpha, so that the colours of transparent pixels don't bleed
        // into their neighbours; converted back because at reads plain values.
        QImage image = m_image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
        blur(image, radius);
        return image.convertToFormat(QImage::Format_ARGB32);
    }

private:
    const QImage &m_image;
};

/// 0 to 1, the same each time.
double noise(int x, int y)
{
    // Unsigned arithmetic, so overflow wraps and negative coordinates work too. The 16 bits that
    // are kept are divided by 0xFFFF, so both 0 and 1 can occur.
    uint32_t n = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u;
    n = (n ^ (n >> 13)) * 1274126177u;
    return double((n ^ (n >> 16)) & 0xFFFF) / 0xFFFF;
}

struct Cell {
    int x, y; ///< its seed
    double rim; ///< distance from the next cell
};

/// Irregular cells of about that size.
Cell cellAt(int x, int y, int size)
{
    // The plane is divided into squares of the given size with one seed in each, placed by noise.
    // The square of the point and its eight neighbours are searched. The size must not be 0.
    Cell cell { x, y, 0 };
    double nearest = 1e9, second = 1e9;
    for (int row = y / size - 1; row <= y / size + 1; ++row) {
        for (int column = x / size - 1; column <= x / size + 1; ++column) {
            const int seedX = int((column + noise(column, row)) * size), seedY = int((row + noise(row, column + 7)) * size);
            const double distance = std::hypot(seedX - x, seedY - y);
            // Must come before nearest changes, to pass the old nearest on. With 8 and 12 so far,
            // a distance of 5 makes second 8 and then nearest 5.
            second = std::min(second, std::max(nearest, distance));
            if (distance < nearest) {
                nearest = distance;
                cell.x = seedX;
                cell.y = seedY;
            }
        }
    }
    // Zero halfway between the two nearest seeds, and larger towards the middle of a cell.
    cell.rim = second - nearest;
    return cell;
}

/// The calmest of the four quarters around a point: strokes of a brush, with sharp borders.
Rgb stroke(const Source &source, int x, int y, int radius)
{
    Rgb best;
    double calmest = 1e18;
    // Each quarter is a square of radius + 1 pixels a side that includes the point. One that
    // crosses an edge varies more and loses, so colours don't mix over the edge. The cost grows
    // with the square of the radius: 3 means 64 reads for each pixel.
    for (const int dx : { -radius, 0 }) {
        for (const int dy : { -radius, 0 }) {
            Rgb sum;
            double squares = 0;
            for (int i = 0; i <= radius; ++i) {
                for (int j = 0; j <= radius; ++j) {
                    const Rgb c = source.at(x + dx + i, y + dy + j);
                    sum = sum + c;
                    squares += c.grey() * c.grey();
                }
            }
            const double count = (radius + 1) * (radius + 1);
            const Rgb mean = sum * (1 / count);
            const double variance = squares / count - mean.grey() * mean.grey();
            if (variance < calmest) {
                calmest = variance;
                best = mean;
            }
        }
    }
    return best;
}

/// Lines of a pencil that lie the closer the darker it is.
double hatch(int x, int y, double grey, int spacing)
{
    // 0 on a line, 1 beside it. With spacing 6 and grey 127.5, remainders 0 to 2 are line; white
    // has none and black is all line. x + y must not be negative.
    return (x + y) % spacing < spacing * (1 - grey / 255) ? 0 : 1;
}

/// color: Rgb (int x, int y)
template <class Function>
QImage painted(const QImage &image, double transparency, Function &&color)
{
    // A transparency of 0 shows the effect alone, 1 the old pixel. Colours are read from the
    // untouched image while a second one is written, so neighbours are never half painted. Alpha
    // is kept.
    const Source source(image);
    QImage result(image.size(), image.format());
    for (int y = 0; y < image.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(result.scanLine(y));
        const auto *old = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const Rgb c = between(color(x, y), Rgb::of(old[x]), transparency);
            const auto byte = [](double value) { return int(std::clamp(value + 0.5, 0.0, 255.0)); };
            line[x] = qRgba(byte(c.r), byte(c.g), byte(c.b), qAlpha(old[x]));
        }
    }
    return result;
}

/// Of something white that a body of so many kelvins lights.
Rgb lightOf(double kelvin)
{
    // The curves change at 6600 K, and blue is 0 up to 1900 K. The lower clamp of 1 keeps the
    // result above zero, because case 7 divides by it.
    const double t = kelvin / 100;
    const double red = t <= 66 ? 255 : 329.7 * std::pow(t - 60, -0.1332);
    const double green = t <= 66 ? 99.47 * std::log(t) - 161.12 : 288.12 * std::pow(t - 60, -0.0755);
    const double blue = t >= 66 ? 255 : t <= 19 ? 0 : 138.52 * std::log(t - 10) - 305.04;
    return Rgb(std::clamp(red, 1.0, 255.0), std::clamp(green, 1.0, 255.0), std::clamp(blue, 1.0, 255.0)) * (1 / 255.0);
}

QImage withEffect(const QImage &image, const PictureEffect &effect)
{
    const Source source(image);
    // Kinds with several parameters but no transparency read theirs by index and pass 0 to
    // painted.
    const double value = effect.values.back(), whole = std::max(image.width(), image.height());
    const double transparency = effect.values.size() > 1 ? effect.values.front() : 0;
    const double share = value / std::max(1.0, effect.kind.parameters.back().most);
    // Patterns grow with the picture: size(20, 120) at share 0.5 gives 140 pixels if the longer
    // side has 2000. At least 1, since the result is used as a divisor.
    const auto size = [&](double least, double most) { return std::max(1, int(std::lround((least + (most - least) * share) * whole / 1000))); };
    const auto paint = [&](auto color) { return painted(image, transparency, color); };
    switch (effect.kind.type) {
    case 2: {
        const QImage calm = source.softened(value);
        const Source soft(calm);
        return painted(image, 0, [&](int x, int y) { return soft.at(x, y); });
    }
    case 3: {
        // Contrast turns around the middle grey: 0.5 gives a slope of 2, so 150 becomes 172.5, and
        // -0.5 halves the distance. The bound of 0.004 limits the slope to 250 at full contrast.
        const double slope = effect.values[1] < 0 ? 1 + effect.values[1] : 1 / std::max(0.004, 1 - effect.values[1]);
        return painted(image, 0, [&](int x, int y) { return (source.at(x, y) - Rgb(127.5)) * slope + Rgb(127.5 + 255 * effect.values[0]); });
    }
    case 4: {
        const int crack = size(20, 120);
        return paint([&](int x, int y) {
            const double rim = cellAt(x, y, crack).rim;
            return between(source.at(x, y), Rgb(source.grey(x, y)), 0.5) * (rim < 2 ? 0.55 : 0.9 + 0.1 * noise(x, y));
        });
    }
    case 5: return paint([&](int x, int y) {
        // The second set of lines crosses the first. Subtracting y from a multiple of the spacing
        // keeps the sum positive without shifting the lines.
        const double grey = source.grey(x, y), both = hatch(x, y, grey, 6) + hatch(x, 6 * image.height() - y, grey, 6);
        return source.at(x, y) * (1 - (0.3 + 0.5 * share) * (1 - both / 2));
    });
    // The noise depends on x + y alone, so the ground has diagonal streaks of 70 to 90, and edges
    // are drawn lighter on it.
    case 6: return paint([&](int x, int y) { return Rgb(70 + noise(x + y, 0) * 20 + source.edge(x, y) * (1.5 + 3 * share)); });
    case 7: {
        // Measured against the usual 6500 K, which therefore changes nothing.
        const Rgb light = lightOf(value), usual = lightOf(6500);
        return painted(image, 0, [&](int x, int y) {
            const Rgb c = source.at(x, y);
            return Rgb(c.r * light.r / usual.r, c.g * light.g / usual.g, c.b * light.b / usual.b);
        });
    }
    case 8: {
        const QImage calm = source.softened(whole / 150);
        const Source soft(calm);
        // A value of 1 gives steps of 85, so 200 becomes 170.
        const double step = 255 / (2 + value);
        return paint([&, step](int x, int y) {
            const Rgb c = soft.at(x, y);
            const auto level = [step](double v) { return std::round(v / step) * step; };
            return Rgb(level(c.r), level(c.g), level(c.b));
        });
    }
    // The noise is centred on zero, so the picture gets neither lighter nor darker on the whole.
    case 9: return paint([&](int x, int y) { return source.at(x, y) + Rgb((noise(x, y) - 0.5) * (40 + 160 * share)); });
    case 10: {
        const int reach = std::max(3, size(4, 40));
        return paint([&](int x, int y) {
            // Blocks of 3 x 3 pixels share one shift, of at most half the reach each way.
            return source.at(x + int((noise(x / 3, y / 3) - 0.5) * reach), y + int((noise(y / 3 + 99, x / 3) - 0.5) * reach));
        });
    }
    case 11: {
        const QImage calm = source.softened(whole / 60);
        const Source soft(calm);
        return paint([&](int x, int y) {
            const Rgb a = source.at(x, y), b = soft.at(x, y) * (0.3 + 0.7 * share);
            // Lightens both together without passing 255: 100 and 100 give about 161.
            const auto screen = [](double one, double other) { return 255 - (255 - one) * (255 - other) / 255; };
            return Rgb(screen(a.r, b.r), screen(a.g, b.g), screen(a.b, b.b)) + Rgb((noise(x, y) - 0.5) * 30);
        });
    }
    case 12: {
        const QImage calm = source.softened(1 + 8 * share);
        const Source soft(calm);
        // Flat areas turn black; a change of 24 keeps the colour, and 36 or more reaches the limit
        // of 1.5.
        return paint([&](int x, int y) { return source.at(x, y) * std::min(1.5, soft.edge(x, y) / 24); });
    }
    case 13: {
        const int grid = size(6, 40);
        return paint([&](int x, int y) {
            const double dx = x % grid - grid / 2.0, dy = y % grid - grid / 2.0;
            return source.at(x, y) * (1.25 - 0.9 * std::hypot(dx, dy) / grid);
        });
    }
    case 14: return paint([&](int x, int y) { return between(source.at(x, y), Rgb(255), 0.6) - Rgb(source.edge(x, y) * (1 + 4 * share)); });
    case 15: {
        const int length = size(10, 60);
        return paint([&](int x, int y) {
            // Bands three rows high read from up to length pixels further left, which frays the
            // borders into strokes. Middle greys then become stripes, three rows dark and three
            // light.
            const double grey = source.grey(x - int(noise(y / 3, x / length) * length), y);
            return Rgb(grey < 90 ? 30 : grey < 170 && y % 6 < 3 ? 110 : 245);
        });
    }
    case 16: {
        const int bubble = size(8, 60);
        return paint([&](int x, int y) {
            const Cell cell = cellAt(x, y, bubble);
            // A bright spot up and left of the seed: for a bubble of 40, it is 8 pixels off each
            // way with a radius of 5.
            const double glint = std::hypot(cell.x - bubble / 5.0 - x, cell.y - bubble / 5.0 - y) < bubble / 8.0 ? 60 : 0;
            return source.at(cell.x, cell.y) * std::min(1.0, 0.6 + cell.rim / bubble) + Rgb(glint);
        });
    }
    case 17: return paint([&](int x, int y) { return stroke(source, x, y, 2 + int(4 * share)); });
    case 18: {
        const int length = size(6, 30);
        return paint([&](int x, int y) {
            Rgb sum;
            // Averages eight points along a diagonal. x + y is constant on it, so the noise below
            // runs in the same direction as the strokes.
            for (int i = 0; i < 8; ++i)
                sum = sum + source.at(x + i * length / 8, y - i * length / 8);
            return sum * (1 / 8.0) + Rgb((noise((x + y) / 2, 0) - 0.5) * 30);
        });
    }
    case 19: return paint([&](int x, int y) {
        return between(stroke(source, x, y, 3), Rgb(255), 0.15 + 0.15 * noise(x, y) * share) - Rgb(source.edge(x, y) * 0.5);
    });
    case 20:
    case 21:
    case 22: {
        // What is darker than its surroundings makes the lines.
        const QImage calm = source.softened(effect.kind.type == 22 ? 4 + 10 * (1 - share) : 3 + 12 * share);
        const Source soft(calm);
        return paint([&](int x, int y) {
            // A grey of 80 in surroundings of 100 gives 0.8, which the third power darkens to
            // about 131 before shading. The lower bound of 1 avoids dividing by zero in black
            // areas.
            const double around = std::max(1.0, soft.grey(x, y)), line = std::min(1.0, source.grey(x, y) / around);
            if (effect.kind.type == 22)
                return Rgb(line < 0.93 ? 255 * std::pow(line, 6) : 255);
            const double shade = effect.kind.type == 20 ? 0.75 + 0.25 * source.grey(x, y) / 255 : 0.7 + 0.3 * hatch(x, y, source.grey(x, y), 5);
            return Rgb(255 * std::pow(line, 3) * shade);
        });
    }
    case 23: {
        const QImage calm = source.softened(2 + 8 * share);
        const Source soft(calm);
        // Adds light where the softened picture gets brighter towards the lower right, and nothing
        // where it gets darker.
        return paint([&](int x, int y) { return source.at(x, y) + Rgb(4 * std::max(0.0, soft.grey(x + 2, y + 2) - soft.grey(x - 2, y - 2))); });
    }
    case 24: return painted(image, 0, [&](int x, int y) { return between(Rgb(source.grey(x, y)), source.at(x, y), value); });
    case 25: {
        const QImage calm = source.softened(3);
        const Source soft(calm);
        // Negative amounts blend towards the soft picture. Positive ones move away from it: at
        // 0.5, a 120 with 100 around it becomes 140.
        return painted(image, 0, [&](int x, int y) { return between(source.at(x, y), soft.at(x, y), value < 0 ? -value : -2 * value); });
    }
    case 26: {
        const int thread = size(3, 14);
        return paint([&](int x, int y) { return source.at(x, y) * (((x / thread) + (y / thread)) % 2 ? 1.08 : 0.85 + 0.1 * noise(x, y)); });
    }
    case 27: return paint([&](int x, int y) {
        // Blocks of 5 x 5 pixels are shifted together before the stroke, which makes the borders
        // uneven.
        const int reach = 3 + int(8 * share);
        return stroke(source, x + int((noise(x / 5, y / 5) - 0.5) * reach), y + int((noise(y / 5, x / 5 + 3) - 0.5) * reach), 3) * (0.95 + 0.1 * noise(x / 4, y / 4));
    });
    default: return image;
    }
}

}

QImage withPictureEffects(const QImage &image, const Effects &effects)
{
    // Each effect works on the result of the one before, so their order matters.
    QImage result = image.convertToFormat(QImage::Format_ARGB32);
    for (int i = 0; i < effects.count() && !result.isNull(); ++i) {
        const auto *effect = dynamic_cast<const PictureEffect *>(effects.item(i));
        if (effect && effect->isVisible)
            result = withEffect(result, *effect);
    }
    return result;
}

bool refreshPicture(Blip &blip, IKPictureStore *store)
{
    // A copy, as the layer in the blip may be reset below while its original is still needed.
    // Effects start from that original each time, so repeated calls don't pile them up.
    const PictureLayer layer = blip.imageLayer();
    if (!layer.blipAtom() || !store)
        return false;
    // Without effects the original becomes the shown picture again, and the layer is emptied.
    if (layer.effects().isEmpty()) {
        blip.setBlipAtom(layer.blipAtom());
        mutableImageLayer(blip) = PictureLayer();
        return true;
    }
    const QImage original = layer.blipAtom()->image().toImage();
    BlipAtomPtr finished;
    // On failure the blip keeps the picture it had. PNG keeps the alpha that the effects preserve.
    if (original.isNull() || FAILED(store->createFromImage(BlipPng, withPictureEffects(original, layer.effects()), finished.put())))
        return false;
    blip.setBlipAtom(finished.get());
    return true;
}

}
