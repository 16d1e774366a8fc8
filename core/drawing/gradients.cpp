/*
 * Builds ready-made gradients from a style, a variant and a list of colours, and works those
 * choices back out of an existing fill. presetStops(), oneColorStops() and twoColorStops() supply
 * the colours, readyGradient() lays them out, and computeGradientStyle(), gradientVariantOf(),
 * degreeOfStops() and presetOf() read them back. Both sides share the tables of angles, corners
 * and focus values, so a change to one side needs the matching change to the other. The rest
 * switches a fill between types while keeping its colours, also while it is hidden.
 */
#include "core/drawing/gradients.h"

#include "core/drawing/blip.h"
#include "core/paint/variant_image.h"

#include <QImage>

#include <algorithm>
#include <array>
#include <cmath>

namespace drawing {

namespace {

/// Colours of the ready-made gradients, in the order of their numbers.
struct PresetStop {
    // From 0 to 1, rising within a row.
    double pos;
    unsigned rgb;
};
// The row index is the preset's number, so a row put in between would renumber those after it.
// presetOf() takes the first row that fits, which makes the order matter there as well.
constexpr std::array<std::array<PresetStop, 5>, 30> kPresets { {
    { { { 0, 0x0F1B3D }, { 0.4, 0x3B2A63 }, { 0.7, 0x8C3B5A }, { 0.9, 0xE36A45 }, { 1, 0xF7B267 } } }, // early sunset
    { { { 0, 0x1B1033 }, { 0.3, 0x6A1E55 }, { 0.6, 0xC8413B }, { 0.85, 0xF28C38 }, { 1, 0xFFD166 } } }, // late sunset
    { { { 0, 0x000428 }, { 0.4, 0x0B1B4F }, { 0.8, 0x22346F }, { 0.95, 0x4B5D96 }, { 1, 0x7A8BC0 } } }, // nightfall
    { { { 0, 0x4AA3DF }, { 0.35, 0x9AD0F0 }, { 0.65, 0xE9F3F8 }, { 0.8, 0xFBE7C2 }, { 1, 0xF6C177 } } }, // daybreak
    { { { 0, 0x3A7BD5 }, { 0.45, 0xA9CDF2 }, { 0.55, 0xF1E3C6 }, { 0.75, 0xC49A6C }, { 1, 0x8A5A33 } } }, // horizon
    { { { 0, 0xD6B27C }, { 0.3, 0xE8CFA0 }, { 0.5, 0xF6EAD2 }, { 0.7, 0xE8CFA0 }, { 1, 0xC79A5B } } }, // desert
    { { { 0, 0x02607A }, { 0.3, 0x0895A8 }, { 0.5, 0x6FD1D8 }, { 0.7, 0x0895A8 }, { 1, 0x02455C } } }, // ocean
    { { { 0, 0xCFE8FF }, { 0.4, 0x9CC9F2 }, { 0.6, 0xDDEFFF }, { 0.8, 0x9CC9F2 }, { 1, 0xCFE8FF } } }, // calm water
    { { { 0, 0xFF4E50 }, { 0.35, 0xFC913A }, { 0.6, 0xF9D423 }, { 0.8, 0xFC913A }, { 1, 0xE1306C } } }, // fire
    { { { 0, 0xE6DCEB }, { 0.3, 0xCBB8DB }, { 0.5, 0xF0EAF5 }, { 0.7, 0xB6CCE6 }, { 1, 0xDCE8F4 } } }, // fog
    { { { 0, 0x1D4D2B }, { 0.35, 0x3E7C3A }, { 0.6, 0x8DB255 }, { 0.8, 0x3E7C3A }, { 1, 0x163A21 } } }, // moss
    { { { 0, 0x2F7FC1 }, { 0.3, 0x68A9DC }, { 0.5, 0xB7DAF3 }, { 0.7, 0x68A9DC }, { 1, 0x1D5F97 } } }, // peacock
    { { { 0, 0xF4EBD0 }, { 0.3, 0xE6D3A3 }, { 0.6, 0xF9F3E2 }, { 0.8, 0xE6D3A3 }, { 1, 0xF4EBD0 } } }, // wheat
    { { { 0, 0xF5EFE0 }, { 0.3, 0xEADFC4 }, { 0.5, 0xFBF8F0 }, { 0.7, 0xEADFC4 }, { 1, 0xD9C9A3 } } }, // parchment
    { { { 0, 0x4E1A12 }, { 0.35, 0x7C3A22 }, { 0.5, 0xA6633E }, { 0.7, 0x7C3A22 }, { 1, 0x3A120C } } }, // mahogany
    { { { 0, 0xFF3B30 }, { 0.25, 0xFFCC00 }, { 0.5, 0x34C759 }, { 0.75, 0x007AFF }, { 1, 0xAF52DE } } }, // rainbow
    { { { 0, 0xAF52DE }, { 0.25, 0x007AFF }, { 0.5, 0x34C759 }, { 0.75, 0xFFCC00 }, { 1, 0xFF3B30 } } }, // rainbow, back
    { { { 0, 0xE0B13A }, { 0.3, 0xF7DF8B }, { 0.5, 0xFFF6CF }, { 0.7, 0xF7DF8B }, { 1, 0xB9861B } } }, // gold
    { { { 0, 0xB98320 }, { 0.2, 0xF1D27A }, { 0.45, 0x9A6A12 }, { 0.7, 0xF6E3A1 }, { 1, 0x8A5C0C } } }, // gold, polished
    { { { 0, 0xB87333 }, { 0.25, 0xE8B88A }, { 0.5, 0x8C4F1D }, { 0.75, 0xE8B88A }, { 1, 0xA05A2C } } }, // brass
    { { { 0, 0xD9DDE2 }, { 0.25, 0x8E97A3 }, { 0.5, 0xF4F6F8 }, { 0.75, 0x8E97A3 }, { 1, 0xC5CBD3 } } }, // chrome
    { { { 0, 0x4C5A6B }, { 0.25, 0xC9D3DF }, { 0.5, 0x2F3A47 }, { 0.75, 0xAFC0D3 }, { 1, 0x5F7186 } } }, // chrome, dark
    { { { 0, 0xFFFFFF }, { 0.3, 0xDFE5EB }, { 0.5, 0xB9C4CF }, { 0.7, 0xDFE5EB }, { 1, 0xFFFFFF } } }, // silver
    { { { 0, 0x1E3C72 }, { 0.3, 0x2A5298 }, { 0.5, 0x7FA6E0 }, { 0.7, 0x2A5298 }, { 1, 0x16305F } } }, // sapphire
    { { { 0, 0x0B5D3B }, { 0.3, 0x17905F }, { 0.5, 0x74D3A5 }, { 0.7, 0x17905F }, { 1, 0x07452B } } }, // emerald
    { { { 0, 0x6B0F1A }, { 0.3, 0xA4161A }, { 0.5, 0xE5576B }, { 0.7, 0xA4161A }, { 1, 0x4D0A12 } } }, // ruby
    { { { 0, 0x3C1361 }, { 0.3, 0x663A82 }, { 0.5, 0xB491C8 }, { 0.7, 0x663A82 }, { 1, 0x2A0B47 } } }, // amethyst
    { { { 0, 0xF8F9FA }, { 0.3, 0xDEE2E6 }, { 0.5, 0xADB5BD }, { 0.7, 0x6C757D }, { 1, 0x343A40 } } }, // graphite
    { { { 0, 0xFFE5EC }, { 0.3, 0xFFC2D1 }, { 0.5, 0xFFB3C6 }, { 0.7, 0xFF8FAB }, { 1, 0xFB6F92 } } }, // blossom
    { { { 0, 0xD8F3DC }, { 0.3, 0xB7E4C7 }, { 0.5, 0x95D5B2 }, { 0.7, 0x74C69D }, { 1, 0x52B788 } } }, // spring
} };

/// Directions of the linear styles.
constexpr int kDegrees[] = { 90, 0, 45, 135 };
// Styles count from 1. Those up to LinearStyles index kDegrees with style - 1; the others place a
// focus point instead of an angle.
constexpr int LinearStyles = 4, FromCorner = 5, FromTitle = 6, FromCentre = 7;
constexpr double TitleHeight = 0.25; ///< of the page, from its top
// Left and top by variant - 1: variant 2 starts from the right end of the top edge, variant 3 from
// the left end of the bottom one.
constexpr double kCorners[4][2] = { { 0, 0 }, { 1, 0 }, { 0, 1 }, { 1, 1 } };

// Turning the list round as well keeps the positions rising: 0, 0.3, 1 becomes 1, 0.7, 0 and then
// 0, 0.7, 1.
void reverse(GradientStops &stops)
{
    for (GradientStop &stop : stops)
        stop.pos = 1 - stop.pos;
    std::reverse(stops.begin(), stops.end());
}

/// The corner that a gradient starts from; -1 for one that starts inside.
int cornerOf(const Fill &fill)
{
    const RelativeRectangle focus = fill.focusRectangle();
    for (int i = 0; i < 4; ++i) {
        // Only left and top are compared, with some room for positions that were rounded on the
        // way.
        if (std::abs(focus.left - kCorners[i][0]) < 0.001 && std::abs(focus.top - kCorners[i][1]) < 0.001)
            return i;
    }
    return -1;
}

// Takes a copy, because it compares the stops with their own reversal. Colours A, B, A at 0, 0.5,
// 1 are mirrored; with B at 0.4 they aren't.
bool isMirrored(GradientStops stops)
{
    const GradientStops before = stops;
    reverse(stops);
    // Two stops of one colour would pass the comparison, yet they have no middle stop to turn at.
    return before.size() > 2
        && std::equal(before.begin(), before.end(), stops.begin(), [](const GradientStop &a, const GradientStop &b) {
               return a.color == b.color && std::abs(a.pos - b.pos) < 1e-6;
           });
}

/// Where the last colour lies, 16.16: it tells the variants apart. The colours can't, since a gradient that runs
/// backwards is one of other colours.
constexpr int kFocus[] = { 0x10000, 0, 0x8000, -0x8000 };

/// One colour towards black (degree 0) or white (degree 1).
Color shaded(Color color, double degree)
{
    // A degree of 0.25 gives a shade of 0.5, and 0.75 a tint of 0.5; exactly 0.5 leaves the colour
    // as it is. degreeOfStops() inverts these two formulas.
    if (degree < 0.5)
        color.addTransform(Color::Shade, degree * 2);
    else if (degree > 0.5)
        color.addTransform(Color::Tint, 2 - degree * 2);
    return color;
}

}

// The average of the visible pixels, as an opaque colour. A picture without any gives black.
QRgb samplePictureFillColor(const zpt::VariantImage &image)
{
    constexpr QSize sample(50, 50);
    // Shrinking to a fixed size limits the work to 2500 pixels whatever the picture measures. The
    // format isn't premultiplied, so translucent pixels keep their full colour.
    const QImage seen = image.toImage(sample)
                            .scaled(sample, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                            .convertToFormat(QImage::Format_ARGB32);
    int count = 0, red = 0, green = 0, blue = 0;
    for (int y = 0; y < seen.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(seen.constScanLine(y));
        for (const QRgb *pixel = row; pixel != row + seen.width(); ++pixel) {
            // Fully transparent pixels have no visible colour and would falsify the average;
            // translucent ones count in full.
            if (!qAlpha(*pixel))
                continue;
            ++count;
            red += qRed(*pixel);
            green += qGreen(*pixel);
            blue += qBlue(*pixel);
        }
    }
    // The test for count avoids a division by zero. The sums fit an int: 2500 pixels of 255 make
    // 637500.
    const auto average = [=](int sum) { return count ? qRound(double(sum) / count) : 0; };
    return qRgb(average(red), average(green), average(blue));
}

static Color colorOfPicture(const Fill &fill)
{
    const IKBlipAtom *picture = fill.blip().blipAtom();
    if (!picture)
        return {};
    const zpt::VariantImage image = picture->image();
    // The mask strips the alpha bits, leaving plain RGB.
    return image.isNull() ? Color() : Color::fromRgb(samplePictureFillColor(image) & RGB_MASK);
}

Color foreColor(const Fill &fill)
{
    // A colour set on the picture fill goes first; sampling the picture is the fallback.
    if (fill.type() == FillPicture && fill.color().isEmpty())
        return colorOfPicture(fill);
    return fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().first().color : fill.color();
}

// In a mirrored gradient the far colour is in the middle, as both ends have the near one: of five
// stops it is number 2, counting from 0. An empty list gives -1, so callers test for that first.
static int backStopOf(const GradientStops &stops)
{
    return isMirrored(stops) ? stops.size() / 2 : stops.size() - 1;
}

Color backColor(const Fill &fill)
{
    // A gradient without stops falls back to the background colour, like other types of fill.
    const GradientStops stops = fill.stops();
    return fill.type() == FillGradient && !stops.isEmpty() ? stops[backStopOf(stops)].color : fill.backgroundColor();
}

void setForeStop(GradientStops &stops, const Color &color)
{
    // Both ends of a mirrored gradient change together, or it would stop being mirrored. The test
    // has to come before the first stop is changed.
    if (isMirrored(stops))
        stops.last().color = color;
    if (!stops.isEmpty())
        stops.first().color = color;
}

void setBackStop(GradientStops &stops, const Color &color)
{
    // Picks the same stop that backColor() reads, so a colour set here is the one read next.
    if (!stops.isEmpty())
        stops[backStopOf(stops)].color = color;
}

GradientStops presetStops(int preset)
{
    GradientStops stops;
    // A number outside the table gives an empty list, which readyGradient() would take over as it
    // is.
    if (preset < 0 || preset >= int(kPresets.size()))
        return stops;
    for (const PresetStop &stop : kPresets[size_t(preset)])
        stops.append({ Color::fromRgb(stop.rgb), stop.pos });
    return stops;
}

// From the fill's own colour to a darker or lighter one of it. The degree is forced into 0 to 1,
// because shaded() would make amounts out of range from anything else.
GradientStops oneColorStops(const Fill &fill, double degree)
{
    Color color = foreColor(fill);
    if (color.isEmpty())
        color = Color(Color::Accent1);
    return { { color, 0 }, { shaded(color, std::clamp(degree, 0.0, 1.0)), 1 } };
}

GradientStops twoColorStops(const Fill &fill)
{
    // Each colour has its own fallback, so a fill that has just one of them keeps it.
    const Color first = foreColor(fill), second = backColor(fill);
    return { { first.isEmpty() ? Color(Color::Accent1) : first, 0 },
        { second.isEmpty() ? Color(Color::Background1) : second, 1 } };
}

Fill readyGradient(int style, int variant, const GradientStops &colors)
{
    // A style outside 1 to 7 or a variant outside 1 to 4 gives a default Fill.
    if (style < 1 || style > FromCentre || variant < 1 || variant > 4)
        return {};
    GradientStops stops = colors;
    // Variants 2 and 4 run the other way, 3 and 4 there and back.
    if (variant == 2 || variant == 4)
        reverse(stops);
    Fill fill(FillGradient);
    fill.setRotateWithShape(true);
    // gradientVariantOf() looks at this first, so the variant survives even where the stops alone
    // don't show it.
    fill.setLegacyGradientFocus(kFocus[variant - 1]);
    if (style <= LinearStyles) {
        // There and back: the stops are squeezed into the first half, and a reversed copy fills
        // the second. A at 0 and B at 1 become A at 0, B at 0.5 and A at 1.
        if (variant > 2) {
            // Copied before the positions are halved, since the reversal needs them to span 0 to
            // 1.
            GradientStops back = stops;
            reverse(back);
            for (GradientStop &stop : stops)
                stop.pos /= 2;
            for (GradientStop &stop : back)
                stop.pos = 0.5 + stop.pos / 2;
            // The first stop of the way back is the turning point, which the first half already
            // ends with.
            stops += back.mid(1);
        }
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(kDegrees[style - 1] * Angle::PerDegree);
        fill.setAngleScaled(false);
    } else {
        // From a corner by variant, from the title at the top, or from the centre.
        const double x = style == FromCorner ? kCorners[variant - 1][0] : 0.5;
        const double y = style == FromCorner ? kCorners[variant - 1][1] : style == FromTitle ? TitleHeight : 0.5;
        fill.setShadeType(style == FromTitle ? ShadeCircle : ShadeRect);
        // Opposite sides add up to 1, so the focus shrinks to a point: from the title they are
        // 0.5, 0.25, 0.5, 0.75. Left and top are what the reading functions compare.
        fill.setFocusRectangle({ x, y, 1 - x, 1 - y });
    }
    fill.setStops(stops);
    return fill;
}

// Copies the properties under a type of none, so that revealedFill() can bring the look back.
Fill hiddenFill(const Fill &shown)
{
    Fill hidden(FillNone);
// Only members that were set are copied. Setting the others to their defaults could make them
// count as set, and revealedFill() decides by exactly that.
#define M(Type, name, Name, ...)                                                                                       \
    if (shown.has##Name())                                                                                             \
        hidden.set##Name(shown.name());
    DRAWING_FILL_MEMBERS(M)
#undef M
    return hidden;
}

Fill revealedFill(const Fill &fill, const Fill &otherwise)
{
    if (fill.type() != FillNone)
        return fill;
    // Several kinds may be remembered at once; the order picks picture, then gradient, then
    // pattern, then plain colour.
    const FillType type = fill.hasBlip() ? FillPicture
        : fill.hasStops()                ? FillGradient
        : fill.hasPattern()              ? FillPattern
        : fill.hasColor()                ? FillSolid
                                         : FillNone;
    // Nothing was remembered, so the caller's fallback applies.
    if (type == FillNone)
        return otherwise;
    Fill shown = fill;
    shown.setType(type);
    if (fill.hasBackgroundColor()) // also of a solid fill, see converted()
        shown.setBackgroundColor(fill.backgroundColor());
    return shown;
}

/// As most pages are: neither hatches nor shades of it can be seen there.
static bool isPaper(const Color &color)
{
    // White must be fully opaque here, and a scheme colour must be without transforms, since a
    // shade of the background can be told from the page.
    return color.toRgb().rgb() == 0xFFFFFFFF
        || (color.type() == Color::TypeScheme && !color.transformCount() && (color.getScheme() == Color::Background1 || color.getScheme() == Color::Light1));
}

// Gives the fill another type with as much of its colours as the new type can take. A fill that
// already has the type and something to show is returned as revealed.
Fill converted(const Fill &before, FillType type)
{
    constexpr int Horizontal = 1;
    constexpr double Light = 0.875;
    if (type == FillNone)
        return hiddenFill(before);
    // Hidden properties are brought back first, so a fill that was switched off still contributes
    // its colours.
    const Fill shown = revealedFill(before);
    // A gradient without stops has nothing to draw, so it is built anew below.
    if (shown.type() == type && !shown.isNull() && (type != FillGradient || !shown.stops().isEmpty()))
        return shown;
    // Runs from the colour to a light tint of it: a degree of 0.875 gives a tint of 2 - 1.75 =
    // 0.25. A colour like the page is swapped for an empty fill, which lets oneColorStops() choose
    // the accent colour.
    if (type == FillGradient)
        return readyGradient(Horizontal, 1, oneColorStops(isPaper(foreColor(shown)) ? Fill() : shown, Light));
    Fill made(type);
    if (type == FillSolid || type == FillPattern) {
        const Color fore = foreColor(shown);
        Color back = backColor(shown).isEmpty() ? Color(Color::Background1) : backColor(shown);
        if (type == FillPattern)
            back.setOpacity(fore.opacity()); // hatched glass stays glass
        // A pattern in two equal colours, or in two that both look like the page, couldn't be
        // seen; its foreground then becomes the accent colour.
        const bool isUnseen = type == FillPattern && (fore == back || (isPaper(fore) && isPaper(back)));
        made.setColor(fore.isEmpty() || isUnseen ? Color(Color::Accent1) : fore);
        // Also of a solid fill: a pattern made from it next takes it up.
        made.setBackgroundColor(back);
    }
    // Types other than solid and pattern get here with nothing set but the type.
    return made;
}

// Gives the style as readyGradient() counts it, or -2 for a fill that is no gradient or has an
// angle outside the table.
int computeGradientStyle(const Fill &fill)
{
    if (fill.type() != FillGradient)
        return -2;
    if (fill.shadeType() != ShadeLinear) {
        const RelativeRectangle focus = fill.focusRectangle();
        const auto isAt = [&](double x, double y) { return std::abs(focus.left - x) < 0.001 && std::abs(focus.top - y) < 0.001; };
        // What is neither in the centre nor at the title counts as from a corner, even when the
        // focus lies elsewhere.
        return fill.shadeType() == ShadeShape || isAt(0.5, 0.5) ? FromCentre : isAt(0.5, TitleHeight) ? FromTitle : FromCorner;
    }
    // A gradient that runs back has the same style.
    const double degrees = std::fmod(fill.linearAngle().degree(), 180);
    // Angles are compared within half a turn: 225° becomes 45° and matches the third style.
    for (int i = 0; i < LinearStyles; ++i) {
        if (std::abs(kDegrees[i] % 180 - degrees) < 0.001)
            return i + 1;
    }
    return -2;
}

// Gives 1 to 4, or 0 for a fill that is no gradient. A known focus value decides; without one the
// answer is inferred from the stops or the corner.
int gradientVariantOf(const Fill &fill)
{
    if (fill.type() != FillGradient)
        return 0;
    for (int i = 0; i < 4 && fill.hasLegacyGradientFocus(); ++i) {
        if (fill.legacyGradientFocus() == kFocus[i])
            return i + 1;
    }
    // Symmetry shows that a gradient runs there and back, but not which colour it began with, so
    // variants 2 and 4 can't be told here.
    if (fill.shadeType() == ShadeLinear)
        return isMirrored(fill.stops()) ? 3 : 1;
    // A focus inside the shape gives -1, which is raised to 0 and so ends as variant 1.
    return std::max(0, cornerOf(fill)) + 1;
}

// Looks for two stops where one colour is the other plus a final shade or tint. Trying each pair
// both ways finds them in reversed and mirrored gradients too. The degree is written even when the
// result is false.
bool degreeOfStops(const GradientStops &stops, double *degree)
{
    for (const GradientStop &one : stops) {
        for (const GradientStop &other : stops) {
            const int last = one.color.transformCount() - 1;
            // The derived colour must have exactly one transform more. For a colour without any,
            // last is -1, which no count equals.
            if (last != other.color.transformCount())
                continue;
            Color plain = one.color;
            Color::TransformOperation operation {};
            double amount = 0;
            plain.getTransform(last, operation, amount);
            if (operation != Color::Shade && operation != Color::Tint)
                continue;
            // With the extra transform taken off, the colour has to equal the other one, or the
            // two aren't related.
            plain.removeTransform(operation);
            if (plain != other.color)
                continue;
            *degree = operation == Color::Shade ? amount / 2 : 1 - amount / 2;
            return true;
        }
    }
    // In the middle there is neither shade nor tint.
    *degree = 0.5;
    // Equal colours throughout are what a degree of 0.5 produces; a single stop proves nothing.
    return stops.size() > 1 && std::all_of(stops.begin(), stops.end(), [&](const GradientStop &stop) { return stop.color == stops.first().color; });
}

// Gives the index in kPresets, or -1. The variant is undone first, so that the stops begin with
// the preset's first colour; positions play no part in the comparison.
int presetOf(const Fill &gradient)
{
    GradientStops stops = gradient.stops();
    if (isMirrored(stops) && gradientVariantOf(gradient) == 4)
        stops = stops.mid(stops.size() / 2); // begins where it turns
    else if (gradientVariantOf(gradient) % 2 == 0)
        reverse(stops);
    // Gives the lowest number that passes the test. Without stops there is no match, where an
    // empty list could otherwise mislead the comparison.
    const auto find = [&](auto &&has) {
        for (int preset = 0; preset < int(kPresets.size()) && !stops.isEmpty(); ++preset) {
            const GradientStops wanted = presetStops(preset);
            if (has(wanted))
                return preset;
        }
        return -1;
    };
    // Some have the same colours in another order; others' files may have them in any.
    const int exact = find([&](const GradientStops &wanted) {
        // Only the beginning has to match, so variant 3 is recognised by its first half: the way
        // back follows as additional stops.
        return wanted.size() <= stops.size()
            && std::equal(wanted.begin(), wanted.end(), stops.begin(), [](auto &a, auto &b) { return a.color == b.color; });
    });
    // The looser test comes second because it ignores order: the two rainbows, rows 15 and 16
    // counted from 0, have the same colours, and it would give 15 for both.
    return exact >= 0 ? exact : find([&](const GradientStops &wanted) {
        return std::all_of(wanted.begin(), wanted.end(), [&](const GradientStop &stop) {
            return std::any_of(stops.begin(), stops.end(), [&](const GradientStop &own) { return own.color == stop.color; });
        });
    });
}

}
