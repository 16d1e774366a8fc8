/*
 * Turns a stated colour into screen channels, and packs colours into single words and back.
 * toRgb() hands an empty Light to toLight(), which fills in the base, going through the theme for
 * scheme colours, and then runs the transforms over it one after the other. Light keeps
 * gamma-encoded channels throughout; a transform that works in linear light or in HSL converts,
 * changes one part and converts back. The space, part and action come from kRules by operation, so
 * that table has to stay in step with the enumeration.
 */
#include "core/drawing/color.h"

#include "core/drawing/lent_color.h"
#include "core/drawing/light.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace drawing {

namespace {

// Also ends a scheme colour that leads back to itself: an Accent2 that stands for Accent2 is
// looked up at depths 0, 1 and 2, and at 3 toLight() gives up.
constexpr int MaxSchemeSteps = 3; // placeholder colour, scheme colour, what the theme says

double clamped(double v)
{
    return v > 0 ? std::min(v, 1.0) : 0; // also for NaN
}

/// Hue in turns from 0 up to 1.
struct Hsl {
    double part[3];
};

// For 0x336699 the channels are 0.2, 0.4 and 0.6: luminance 0.4, saturation 0.4 / 0.8 = 0.5, hue
// (4 - 0.5) / 6 = 0.583, which is 210 degrees.
Hsl toHsl(const double (&rgb)[3])
{
    const double high = *std::max_element(rgb, rgb + 3), low = *std::min_element(rgb, rgb + 3), span = high - low;
    const double luminance = (high + low) / 2;
    // Greys leave here with hue 0: below, the hue would be divided by a span of zero, and for
    // black and white the saturation's divisor is zero, too.
    if (span <= 0)
        return { { 0, 0, luminance } };
    const double saturation = span / (1 - std::fabs(2 * luminance - 1));
    double hue = high == rgb[0] ? (rgb[1] - rgb[2]) / span
        : high == rgb[1]        ? 2 + (rgb[2] - rgb[0]) / span
                                : 4 + (rgb[0] - rgb[1]) / span;
    hue /= 6;
    // Reds that lean to blue have a negative hue, -1/12 for (1, 0, 0.5), which floor() wraps to
    // 11/12.
    return { { hue - std::floor(hue), std::min(saturation, 1.0), luminance } };
}

// With hue 1/12, full saturation and luminance 0.5, red is 1/12 away and full, green is 1/4 away
// and gets 2 - 1.5 = 0.5, blue is 5/12 away and gets 0: orange, 0xFF8000.
void fromHsl(const Hsl &hsl, double (&rgb)[3])
{
    const double chroma = (1 - std::fabs(2 * hsl.part[2] - 1)) * hsl.part[1];
    for (int i = 0; i < 3; ++i) {
        // Distance on the colour circle from the channel's own place: full up to a sixth, none beyond a third.
        const double turns = std::fabs(std::remainder(hsl.part[0] - i / 3.0, 1.0));
        rgb[i] = clamped(hsl.part[2] + chroma * (clamped(2 - 6 * turns) - 0.5));
    }
}

enum class Space : char { Alpha, Linear, Hsl, Whole };
enum class Action : char { Set, Multiply, Add };

struct Rule {
    Space space;
    char part;
    Action action;
};

constexpr Rule whole { Space::Whole, 0, Action::Set };
#define THREE(space, part) { space, part, Action::Set }, { space, part, Action::Multiply }, { space, part, Action::Add }
// In the order of TransformOperation, by which apply() indexes it; THREE covers an operation with
// its Mod and Off. A missing entry would shift those behind it and leave the end zeroed, as
// setters of alpha.
constexpr Rule kRules[Color::TransformCount] = {
    THREE(Space::Alpha, 0), THREE(Space::Linear, 2), whole, whole, whole, // alpha, blue, comp, gamma, gray
    THREE(Space::Linear, 1), THREE(Space::Hsl, 0), whole, whole, // green, hue, inv, invGamma
    THREE(Space::Hsl, 2), THREE(Space::Linear, 0), THREE(Space::Hsl, 1), whole, whole, // lum, red, sat, shade, tint
};
#undef THREE

double changed(double part, Action action, double value)
{
    return action == Action::Set ? value : action == Action::Multiply ? part * value : part + value;
}

}

/// A colour on its way to the screen: gamma-encoded channels and opacity, all 0 to 1.
struct Color::Light {
    double rgb[3];
    double alpha = 1;

    void apply(const Transform &transform)
    {
        const Rule rule = kRules[transform.operation];
        switch (rule.space) {
        case Space::Alpha:
            alpha = clamped(changed(alpha, rule.action, transform.value));
            break;
        case Space::Linear: {
            double &channel = rgb[int(rule.part)];
            channel = toGamma(clamped(changed(toLinear(channel), rule.action, transform.value)));
            break;
        }
        case Space::Hsl: {
            Hsl hsl = toHsl(rgb);
            double &part = hsl.part[int(rule.part)];
            if (rule.part == 0) {
                // Hue and HueOff come in 1/60000 degree and are brought to turns, HueMod is a
                // plain factor. Green's 1/3 with an offset of -130 degrees becomes -0.028, wrapped
                // to 0.972.
                const bool isAngle = rule.action != Action::Multiply;
                part = changed(part, rule.action, isAngle ? transform.value / Angle::Turn : transform.value);
                part -= std::floor(part);
            } else {
                // More than full saturation drives the channels to their ends: themes make strong dark colours so.
                part = std::max(0.0, changed(part, rule.action, transform.value));
                // Luminance has to stay within 1: beyond it the chroma in fromHsl() would turn
                // negative.
                if (rule.part == 2)
                    part = clamped(part);
            }
            fromHsl(hsl, rgb);
            break;
        }
        case Space::Whole:
            applyToWhole(transform);
            break;
        }
    }

private:
    void applyToWhole(const Transform &transform)
    {
        // The complement is half a turn of the hue. HueOff belongs to the HSL space, so this call
        // back into apply() goes no deeper.
        if (transform.operation == Comp) {
            apply({ HueOff, Angle::Turn / 2.0 });
            return;
        }
        if (transform.operation == Gray) {
            // The weights add up to 1 and work on linear light, so greys stay as they are; pure
            // green gives 0.7152, encoded 0xDC.
            const double grey
                = toGamma(0.2126 * toLinear(rgb[0]) + 0.7152 * toLinear(rgb[1]) + 0.0722 * toLinear(rgb[2]));
            std::fill(rgb, rgb + 3, clamped(grey));
            return;
        }
        // What Shade and Tint keep of the colour; the rest is black for Shade and white for Tint.
        // Half a tint lifts a channel of 0 to linear 0.5, encoded 0xBC.
        const double share = clamped(transform.value);
        for (double &channel : rgb) {
            switch (transform.operation) {
            case Gamma:
                channel = toGamma(channel);
                break;
            case InvGamma:
                channel = toLinear(channel);
                break;
            case Inv:
                channel = 1 - channel;
                break;
            case Shade:
                channel = toGamma(toLinear(channel) * share);
                break;
            case Tint:
                channel = toGamma(toLinear(channel) * share + 1 - share);
                break;
            default:
                break;
            }
            channel = clamped(channel);
        }
    }
};

Color::Color(SchemeColor color, bool automatic)
    : m_automatic(automatic)
{
    setScheme(color);
}

Color::Color(SystemColor color, unsigned lastRgb, bool automatic)
    : m_automatic(automatic)
{
    setSystem(color, lastRgb);
}

Color::Color(PresetColor color, bool automatic)
    : m_automatic(automatic)
{
    setPreset(color);
}

Color::Color(double red, double green, double blue, bool automatic)
    : m_automatic(automatic)
{
    setCrgb(red, green, blue);
}

Color Color::fromRgb(unsigned rgb, bool automatic)
{
    Color color;
    color.setRgb(rgb);
    color.m_automatic = automatic;
    return color;
}

Color Color::fromCOLORREF(unsigned bgr, bool automatic)
{
    // The outer bytes change places and green stays: 0x332211 becomes 0x112233.
    return fromRgb((bgr & 0xFF) << 16 | (bgr & 0xFF00) | (bgr >> 16 & 0xFF), automatic);
}

Color Color::fromQColor(const QColor &color, bool automatic)
{
    Color answer;
    answer.m_automatic = automatic;
    if (!color.isValid())
        return answer;
    answer = fromRgb(color.rgb(), automatic);
    if (color.alpha() != 255)
        answer.addTransform(Alpha, color.alphaF());
    return answer;
}

// Clears what the former kind left behind, because operator== compares these fields whatever the
// kind. Transforms and the automatic flag stay.
void Color::setKind(Type type)
{
    m_kind = type;
    m_index = 0;
    m_rgb = 0;
    std::fill(m_part, m_part + 3, 0.0);
}

unsigned Color::getRgb() const
{
    return m_kind == TypeRgb ? m_rgb : 0;
}

void Color::setRgb(unsigned rgb)
{
    setKind(TypeRgb);
    m_rgb = rgb & 0xFFFFFF;
}

// Reads the shared m_part as it is: zeros for a packed or indexed kind, but hue, saturation and
// luminance after setHsl().
void Color::getCrgb(double &red, double &green, double &blue) const
{
    red = m_part[0];
    green = m_part[1];
    blue = m_part[2];
}

void Color::setCrgb(double red, double green, double blue)
{
    setKind(TypeScRgb);
    m_part[0] = red;
    m_part[1] = green;
    m_part[2] = blue;
}

void Color::getHsl(int &hue, double &saturation, double &luminance) const
{
    hue = int(m_part[0]);
    saturation = m_part[1];
    luminance = m_part[2];
}

void Color::setHsl(int hue, double saturation, double luminance)
{
    setKind(TypeHsl);
    m_part[0] = hue;
    m_part[1] = saturation;
    m_part[2] = luminance;
}

void Color::setScheme(SchemeColor color)
{
    setKind(TypeScheme);
    m_index = short(color);
}

void Color::setPreset(PresetColor color)
{
    setKind(TypePreset);
    m_index = short(color);
}

void Color::setSystem(SystemColor color, unsigned lastRgb)
{
    setKind(TypeSystem);
    m_index = short(color);
    m_rgb = lastRgb & 0xFFFFFF;
}

bool Color::getTransform(int index, TransformOperation &operation, double &value) const
{
    if (index < 0 || index >= m_transforms.size())
        return false;
    operation = m_transforms[index].operation;
    value = m_transforms[index].value;
    return true;
}

bool Color::getTransform(TransformOperation operation, double &value) const
{
    for (const Transform &t : m_transforms) {
        if (t.operation == operation) {
            value = t.value;
            return true;
        }
    }
    return false;
}

void Color::addTransform(TransformOperation operation, double value)
{
    // Called before the range check, so also for an operation that isn't stored.
    noteTransform(operation, value);
    if (operation >= 0 && operation < TransformCount)
        m_transforms.append({ operation, value });
}

bool Color::setTransformValue(TransformOperation operation, double value)
{
    for (int i = 0; i < m_transforms.size(); ++i) {
        // at() leaves a list that is shared with copies of this colour alone; only the write
        // through [] detaches it.
        if (m_transforms.at(i).operation == operation) {
            m_transforms[i].value = value;
            return true;
        }
    }
    return false;
}

void Color::putTransform(TransformOperation operation, double value)
{
    if (!setTransformValue(operation, value))
        addTransform(operation, value);
}

void Color::removeTransform(TransformOperation operation)
{
    const auto isIt = [operation](const Transform &t) { return t.operation == operation; };
    if (std::any_of(m_transforms.cbegin(), m_transforms.cend(), isIt))
        m_transforms.erase(std::remove_if(m_transforms.begin(), m_transforms.end(), isIt), m_transforms.end());
}

// Alpha transforms don't touch the channels, so neither base nor theme is needed. Alpha that comes
// with the meaning of a scheme colour isn't counted here, while toRgb() includes it.
double Color::opacity() const
{
    Light light {};
    for (const Transform &t : m_transforms) {
        if (kRules[t.operation].space == Space::Alpha)
            light.apply(t);
    }
    return light.alpha;
}

void Color::setOpacity(double opacity)
{
    removeTransform(Alpha);
    removeTransform(AlphaMod);
    removeTransform(AlphaOff);
    // From 1 up, and for NaN, nothing is added; negative values become 0.
    if (opacity < 1)
        addTransform(Alpha, clamped(opacity));
}

// When this returns false, light may be partly filled and must not be read.
bool Color::toLight(const InterpretingDelegation *scheme, int depth, Light &light) const
{
    const auto setPacked = [&light](unsigned rgb) {
        for (int i = 0; i < 3; ++i)
            light.rgb[i] = (rgb >> (16 - 8 * i) & 0xFF) / 255.0;
    };
    switch (int(m_kind)) {
    case TypeRgb:
    case TypeSystem:
        setPacked(m_rgb);
        break;
    case TypeScRgb:
        for (int i = 0; i < 3; ++i)
            light.rgb[i] = toGamma(clamped(m_part[i]));
        break;
    case TypeHsl: {
        const double turns = m_part[0] / Angle::Turn;
        fromHsl({ { turns - std::floor(turns), clamped(m_part[1]), clamped(m_part[2]) } }, light.rgb);
        break;
    }
    // The meaning is written into the same light with its own transforms, before this colour's run
    // below: a tinted placeholder that stands for a shaded accent is shaded first, then tinted.
    case TypeScheme:
        if (!scheme || depth >= MaxSchemeSteps
            || !scheme->interpretScheme(getScheme()).toLight(scheme, depth + 1, light))
            return false;
        break;
    case TypePreset:
        if (m_index < 0 || m_index > PresetLast)
            return false;
        setPacked(presetColors()[m_index].rgb);
        break;
    default:
        return false;
    }
    for (const Transform &t : m_transforms)
        light.apply(t);
    return true;
}

static QColor toQColor(const double (&rgb)[3], double alpha)
{
    const auto byte = [](double v) { return int(v * 255 + 0.5); };
    return { byte(rgb[0]), byte(rgb[1]), byte(rgb[2]), byte(alpha) };
}

QColor Color::toRgb(const InterpretingDelegation &scheme) const
{
    Light light {};
    return toLight(&scheme, 0, light) ? toQColor(light.rgb, light.alpha) : QColor();
}

QColor Color::toRgb() const
{
    Light light {};
    return toLight(nullptr, 0, light) ? toQColor(light.rgb, light.alpha) : QColor();
}

// m_automatic is left out: a colour chosen by the program equals the same one chosen by the user.
bool operator==(const Color &a, const Color &b)
{
    return a.m_kind == b.m_kind && a.m_index == b.m_index && a.m_rgb == b.m_rgb
        && std::equal(a.m_part, a.m_part + 3, b.m_part) && a.m_transforms == b.m_transforms;
}

namespace ColorHelper {

constexpr Color::SchemeColor kPalette[] = { Color::Background1, Color::Text1, Color::Background2, Color::Text2,
    Color::Accent1, Color::Accent2, Color::Hyperlink, Color::FollowedHyperlink };

// A slot out of range gives the background.
Color::SchemeColor getSchemeColor(int slot)
{
    return kPalette[slot >= 0 && slot < int(std::size(kPalette)) ? slot : 0];
}

int getSchemeColor(Color::SchemeColor color)
{
    const auto *found = std::find(std::begin(kPalette), std::end(kPalette), color);
    return found == std::end(kPalette) ? -2 : int(found - kPalette);
}

}

namespace ColorConverter {

/// Eight nearly black colours would look like slots.
static bool isSlot(unsigned packed)
{
    return (packed & ~7U) == PaletteFlag;
}

Color convert(unsigned packed)
{
    if (isSlot(packed))
        return Color(ColorHelper::getSchemeColor(int(packed & 0xFFFF)));
    return Color::fromCOLORREF(packed);
}

unsigned convert(const Color &color, const Color::InterpretingDelegation &scheme)
{
    const QColor rgb = color.toRgb(scheme);
    // A slot has no room for transforms, so only a bare scheme colour can become one.
    if (color.type() == Color::TypeScheme && !color.transformCount()) {
        if (color.getScheme() == Color::PlaceholderColor) {
            const Color meant = scheme.interpretScheme(Color::PlaceholderColor);
            // Without this check a placeholder that stands for itself would recurse without end.
            if (meant.type() != Color::TypeScheme || meant.getScheme() != Color::PlaceholderColor)
                return convert(meant, scheme);
        }
        // The loop below tries slots 0 to 3 by what they look like, and the first match wins. An
        // invalid rgb has to stay out of it: it would equal another invalid one and claim slot 0.
        int slot = ColorHelper::getSchemeColor(color.getScheme());
        // Light and dark have none of their own, but are the page's background and text, one way or the other.
        for (int i = 0; color.getScheme() <= Color::Light2 && slot < 0 && i < 4 && rgb.isValid(); ++i)
            slot = Color(ColorHelper::getSchemeColor(i)).toRgb(scheme) == rgb ? i : slot;
        if (slot >= 0)
            return PaletteFlag | unsigned(slot);
    }
    constexpr unsigned OneMoreBlue = 0x10000;
    // Alpha is lost here, and an invalid colour packs as 0, which is black.
    const unsigned packed = unsigned(rgb.blue()) << 16 | unsigned(rgb.green()) << 8 | unsigned(rgb.red());
    // 0x080003 would be read back as slot 3, so it is stored as 0x090003, one step bluer.
    return isSlot(packed) ? packed + OneMoreBlue : packed;
}

}

}
