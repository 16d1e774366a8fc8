/*
 * Lets scripts read and change one colour of the selected items, be it of a fill, line, shadow,
 * glow, 3D body, underline or highlight. setKind decides which one; after that, getters collect
 * colorOf over the items that reach() names, and setters pass through changeColor to setColorOf,
 * which edits a copy of the fill, line or effects and sets it back on the item. Items that
 * disagree give a mixed value with S_FALSE. Setters for a new colour start from the item's own
 * one, those for brightness and transforms from the one that shows.
 */
#include "vyn/automation/shapes/formats/color_format.h"

#include "core/base/strings.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/theme_agent.h"
#include "vyn/automation/shapes/formats/shadow.h"

using namespace drawing;
using namespace oldapi;

namespace {

/// Scheme colours by their number in scripts, from 1.
constexpr Color::SchemeColor kThemeColors[] = { Color::Dark1, Color::Light1, Color::Dark2, Color::Light2,
    Color::Accent1, Color::Accent2, Color::Accent3, Color::Accent4, Color::Accent5, Color::Accent6, Color::Hyperlink,
    Color::FollowedHyperlink, Color::Text1, Color::Background1, Color::Text2, Color::Background2 };

// The inverse of themeColor: the position in kThemeColors plus one, so Accent1, the fifth entry,
// gives 5. Empty colours, plain ones and scheme colours outside the list give zavNotThemeColor.
int themeIndexOf(const Color &color)
{
    if (color.isEmpty() || color.type() != Color::TypeScheme)
        return zavNotThemeColor;
    const auto found = std::find(std::begin(kThemeColors), std::end(kThemeColors), color.getScheme());
    return found == std::end(kThemeColors) ? int(zavNotThemeColor) : int(found - kThemeColors) + 1;
}

// Red lies in the lowest byte, the reverse of QRgb: red 0x12, green 0x34 and blue 0x56 give
// 0x563412.
int32_t automationRgb(const QColor &color)
{
    return color.red() | color.green() << 8 | color.blue() << 16;
}

}

// An index outside the list gives an empty colour, by which put_ObjectThemeColor recognizes a bad
// argument.
Color themeColor(int index)
{
    return index >= 1 && index <= int(std::size(kThemeColors)) ? Color(kThemeColors[index - 1]) : Color();
}

double brightnessOf(const Color &color)
{
    double part = 0;
    if (color.getTransform(Color::LumOff, part))
        return part;
    return color.getTransform(Color::LumMod, part) ? part - 1 : 0;
}

void setBrightness(Color &color, double brightness)
{
    // Both old transforms go first, so that the new brightness replaces the old one instead of
    // adding to it. 0 leaves the colour without either.
    color.removeTransform(Color::LumOff);
    color.removeTransform(Color::LumMod);
    if (brightness != 0)
        color.addTransform(Color::LumMod, 1 - std::abs(brightness));
    // Follows LumMod, as transforms apply in order: with 0.4, a luminance of 0.5 becomes 0.5 × 0.6
    // + 0.4 = 0.7, and no colour gets beyond 1.
    if (brightness > 0)
        color.addTransform(Color::LumOff, brightness);
}

namespace {

// Stops count from 1. A number without a stop gives an empty colour.
Color stopColor(const Fill &fill, int stop)
{
    const GradientStops stops = fill.stops();
    return stop >= 1 && stop <= stops.size() ? stops[stop - 1].color : Color();
}

/// False when there is no such stop.
bool setStopColor(Fill &fill, int stop, const Color &color)
{
    GradientStops stops = fill.stops();
    if (stop < 1 || stop > stops.size())
        return false;
    stops[stop - 1].color = color;
    fill.setStops(stops);
    return true;
}

// Puts the colour where this type of fill keeps it: in a stop of a gradient, in the background, or
// as the main colour. False comes back only for a numbered stop that doesn't exist.
bool setFillColor(Fill &fill, ApiColorKind kind, int stop, const Color &color)
{
    if (kind == ColorOfFillStop)
        return setStopColor(fill, stop, color);
    GradientStops stops = fill.type() == FillGradient ? fill.stops() : GradientStops();
    if (!stops.isEmpty()) {
        kind == ColorOfFillBack ? setBackStop(stops, color) : setForeStop(stops, color);
        fill.setStops(stops);
        return true;
    }
    if (kind == ColorOfFillBack) {
        // Also of a solid fill: a gradient or pattern made from it next takes it up.
        fill.setBackgroundColor(color);
        return true;
    }
    // Fills that have no single main colour, such as pictures or a gradient without stops, become
    // solid. The background colour is carried over, since the new Fill would lose it.
    if (fill.type() != FillSolid && fill.type() != FillPattern) {
        const Color back = fill.backgroundColor();
        fill = Fill(FillSolid);
        if (!back.isEmpty())
            fill.setBackgroundColor(back);
    }
    fill.setColor(color);
    return true;
}

// A line is painted with a Fill too, so setFillColor serves both once the kind is translated. It
// compares with the fill kinds only and would take a line kind for the main colour.
constexpr ApiColorKind fillKindOf(ApiColorKind lineKind)
{
    return lineKind == ColorOfLineStop ? ColorOfFillStop : lineKind == ColorOfLineBack ? ColorOfFillBack : ColorOfFill;
}

}

// What a single item shows for this kind. Missing parts, such as a stop out of range or no glow,
// give an empty colour; the back of a line and the back of plain letters give white instead.
Color colorOf(FormatItem &item, ApiColorKind kind, int stop)
{
    switch (kind) {
    case ColorOfFill:
        return foreColor(item.fill());
    case ColorOfFillBack: {
        // Plain letters stand on white.
        const Fill fill = item.fill();
        const bool hasBack = fill.type() == FillGradient || fill.type() == FillPattern;
        return item.isLetters() && !hasBack ? Color::fromRgb(RGB_MASK) : backColor(fill);
    }
    case ColorOfFillStop:
        return stopColor(item.fill(), stop);
    case ColorOfLine:
        return foreColor(item.line().fill());
    case ColorOfLineBack: {
        const Color back = item.hasLineBack() ? backColor(item.line().fill()) : Color();
        return back.isEmpty() ? Color::fromRgb(0xFFFFFF) : back;
    }
    case ColorOfLineStop:
        return stopColor(item.line().fill(), stop);
    case ColorOfShadow:
        return Shadow(item.effects()).color;
    case ColorOfGlow:
        return item.effects().hasGlow() ? item.effects().getGlow()->color : Color();
    case ColorOfExtrusion:
        return item.shape3D().extrusionColor();
    case ColorOfContour:
        return item.shape3D().contourColor();
    case ColorOfUnderline:
    case ColorOfHighlight:
        return item.textColor(kind);
    }
    return {};
}

// Each case copies the whole fill, line, effect list or 3D body, changes the colour in it and sets
// it back, so the other properties stay. False means that the item didn't take it.
bool setColorOf(FormatItem &item, ApiColorKind kind, int stop, const Color &color)
{
    switch (kind) {
    case ColorOfFill:
    case ColorOfFillBack:
    case ColorOfFillStop: {
        Fill fill = item.fill();
        return setFillColor(fill, kind, stop, color) && item.setFill(fill);
    }
    case ColorOfLine:
    case ColorOfLineBack:
    case ColorOfLineStop: {
        // Lines without a back colour count as done, so one of them doesn't make a change to
        // several items fail.
        if (kind == ColorOfLineBack && !item.hasLineBack())
            return true;
        Fill fill = item.line().fill();
        if (!setFillColor(fill, fillKindOf(kind), stop, color))
            return false;
        // The fill to start from is that of line(), but the outline that is written is ownLine(),
        // so nothing but the fill is taken over from line().
        Outline line = item.ownLine();
        line.setFill(fill);
        return item.setLine(line);
    }
    case ColorOfShadow: {
        EffectList effects = item.effects();
        Shadow shadow(effects);
        shadow.color = color;
        shadow.store(effects);
        return item.setEffects(effects);
    }
    case ColorOfGlow: {
        EffectList effects = item.effects();
        effects.mutableGlow().color = color;
        return item.setEffects(effects);
    }
    case ColorOfExtrusion:
    case ColorOfContour: {
        Shape3D body = item.shape3D();
        kind == ColorOfExtrusion ? body.setExtrusionColor(color) : body.setContourColor(color);
        return item.setShape3D(body);
    }
    case ColorOfUnderline:
    case ColorOfHighlight:
        return item.setTextColor(kind, color);
    }
    return false;
}

// Has to come before any read or change: the kind picks both the colour and the items that are
// reached. The stop matters for the two stop kinds alone.
void KVynColorFormat::setKind(ApiColorKind kind, int stop, const WCHAR *name)
{
    m_kind = kind;
    m_stop = stop;
    m_name = toQString(name);
}

// Lines and 3D colours go to the members of a group and fills to the owners; shadow, glow,
// underline and highlight stay with what is selected.
FormatReach KVynColorFormat::reach() const
{
    switch (m_kind) {
    case ColorOfLine:
    case ColorOfLineBack:
    case ColorOfLineStop:
    case ColorOfExtrusion:
    case ColorOfContour:
        return FormatReach::Members;
    case ColorOfFill:
    case ColorOfFillBack:
    case ColorOfFillStop:
        return FormatReach::Owners;
    default:
        return FormatReach::AsSelected;
    }
}

/// Another colour lies over all of a group.
FormatReach KVynColorFormat::replacing() const
{
    return m_kind == ColorOfFill ? FormatReach::AsSelected : reach();
}

/// get: (const Color &, FormatItem &). Different colours have nothing in common, even if both are plain ones.
template <class T, class Get>
HRESULT KVynColorFormat::readColor(T *result, Get &&get)
{
    // common() compares the results of get, which can agree for different colours: two plain ones,
    // red and blue, both have the type RGB. The colours themselves are therefore compared along
    // the way, and a difference turns S_OK into mixed and S_FALSE.
    std::optional<Color> first;
    bool differ = false;
    const HRESULT hr = common(reach(), result, [&](FormatItem &item) {
        // For highlights the first item's colour stands for the rest, so they never count as
        // different.
        const Color own = first && m_kind == ColorOfHighlight ? *first : colorOf(item, m_kind, m_stop);
        differ |= first && own != *first;
        first = own;
        return get(own, item);
    });
    if (hr != S_OK || !differ)
        return hr;
    *result = mixed<T>();
    return S_FALSE;
}

template <class Change, class T>
HRESULT KVynColorFormat::changeColor(const char *method, Change &&change, const T &argument)
{
    return changeColor(Basis::Shown, method, change, argument);
}

template <class Change, class T>
HRESULT KVynColorFormat::changeColor(Basis basis, const char *method, Change &&change, const T &argument)
{
    // Basis decides two things: which items are reached, and whether a fill that comes from a
    // style counts as a colour to build on.
    return changeItems(
        basis == Basis::Own ? replacing() : reach(), method,
        [&](FormatItem &item) {
            // Cells in the pale bands of a table get the same colour as those between them.
            const bool hasNone = basis == Basis::Own && m_kind == ColorOfFill && item.hasStyleFill();
            // An empty colour here lets replaceColor use the new one as it is, without the
            // translucency of a pale band.
            Color color = hasNone ? Color() : colorOf(item, m_kind, m_stop);
            change(color);
            return setColorOf(item, m_kind, m_stop, color);
        },
        argument);
}

/// Another colour is as translucent as the one before.
HRESULT KVynColorFormat::replaceColor(const char *method, const Color &fresh, int32_t argument)
{
    return changeColor(
        Basis::Own, method,
        [&](Color &color) { color = color.isEmpty() ? fresh : Imp_Helper::_getColorWithAlpha(fresh, color); }, argument);
}

HRESULT KVynColorFormat::get_RGB(int32_t *result)
{
    constexpr auto Differs = int32_t(0x80000001); // no colour
    // Unlike readColor, this compares the resolved numbers, so a theme colour and a plain one that
    // look the same aren't mixed. Each item resolves theme colours with its own colours.
    std::optional<int32_t> first;
    return common(
        reach(), result,
        [&](FormatItem &item) {
            // Of letters marked in several colours, the first ones count.
            if (!first || m_kind != ColorOfHighlight)
                first = automationRgb(colorOf(item, m_kind, m_stop).toRgb(item.colors()));
            return *first;
        },
        Differs);
}

HRESULT KVynColorFormat::put_RGB(int32_t value)
{
    // The top byte is cut off and red is lowest, as in automationRgb: 0xFF0000 is blue.
    return replaceColor("put_RGB", Color::fromCOLORREF(unsigned(value) & 0xFFFFFF), value);
}

HRESULT KVynColorFormat::get_SchemeColor(int32_t *result)
{
    return readColor(result, [](const Color &color, FormatItem &) {
        // Slots count from 0 and scripts from 1, which leaves 0 for colours that aren't from the
        // scheme or have no slot.
        const int slot = color.type() == Color::TypeScheme && !color.isEmpty()
            ? ColorHelper::getSchemeColor(color.getScheme())
            : -1;
        return slot < 0 ? 0 : slot + 1;
    });
}

HRESULT KVynColorFormat::put_SchemeColor(int32_t value)
{
    constexpr int Slots = 8;
    if (value < 1 || value > Slots)
        return E_INVALIDARG;
    return replaceColor("put_SchemeColor", Color(ColorHelper::getSchemeColor(value - 1)), value);
}

HRESULT KVynColorFormat::get_Type(ZavColorType *result)
{
    return readColor(result, [](const Color &color, FormatItem &) {
        return color.isEmpty()                       ? zavColorTypeMixed
            : color.type() == Color::TypeScheme ? zavColorTypeScheme
                                                     : zavColorTypeRgb;
    });
}

HRESULT KVynColorFormat::get__Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(m_name);
    return S_OK;
}

HRESULT KVynColorFormat::get_ObjectThemeColor(ZavThemeColorIndex *result)
{
    return readColor(
        result, [](const Color &color, FormatItem &) { return ZavThemeColorIndex(themeIndexOf(color)); });
}

HRESULT KVynColorFormat::put_ObjectThemeColor(ZavThemeColorIndex value)
{
    const Color fresh = themeColor(value);
    if (fresh.isEmpty())
        return E_INVALIDARG;
    // A scheme colour that is replaced by another keeps its transforms: Accent1 at brightness
    // -0.25 becomes Accent2 at -0.25. Gradient stops take the new colour plain and keep just their
    // translucency.
    const bool isStop = m_kind == ColorOfFillStop || m_kind == ColorOfLineStop;
    return changeColor(Basis::Own, "put_ObjectThemeColor", [&](Color &color) {
        if (!color.isEmpty() && color.type() == Color::TypeScheme && !isStop)
            color.setScheme(fresh.getScheme()); // as bright as before
        else
            color = color.isEmpty() ? fresh : Imp_Helper::_getColorWithAlpha(fresh, color);
    }, value);
}

HRESULT KVynColorFormat::get_Brightness(float *result)
{
    return readColor(result, [](const Color &color, FormatItem &) { return float(brightnessOf(color)); });
}

HRESULT KVynColorFormat::put_Brightness(float value)
{
    return SetBrightness(value);
}

// Positive tints, negative shades: the same scale under an older name.
HRESULT KVynColorFormat::get_TintAndShade(float *result)
{
    return get_Brightness(result);
}

HRESULT KVynColorFormat::put_TintAndShade(float value)
{
    return SetBrightness(value);
}

HRESULT KVynColorFormat::get_MixedRGB(int32_t *result)
{
    constexpr auto Mixed = int32_t(0x80000000);
    if (!result)
        return E_INVALIDARG;
    // Succeeds only when the colours differ, which get_RGB reports as S_FALSE. A common colour
    // gives E_FAIL, as do errors. The number differs from the one get_RGB uses for mixed colours.
    const HRESULT hr = get_RGB(result);
    if (hr != S_FALSE)
        return E_FAIL;
    *result = Mixed;
    return S_OK;
}

double KVynColorFormat::GetBrightness()
{
    return brightnessOf(GetColor());
}

HRESULT KVynColorFormat::SetBrightness(double brightness)
{
    // Written as a negation so that NaN is refused as well: it fails both comparisons. Beyond 1
    // either way, 1 - abs(brightness) would be negative.
    if (!(brightness >= -1 && brightness <= 1))
        return E_INVALIDARG;
    return changeColor("SetBrightness", [&](Color &color) { setBrightness(color, brightness); }, brightness);
}

HRESULT KVynColorFormat::SetTransform(int operation, double value)
{
    // Checked before the cast, so that no number outside the enumeration becomes a transform.
    if (operation < 0 || operation >= Color::TransformCount)
        return E_INVALIDARG;
    return changeColor(
        "SetTransform", [&](Color &color) { color.putTransform(Color::TransformOperation(operation), value); }, value);
}

HRESULT KVynColorFormat::SetColor(const Color &color)
{
    // Overwrites the colour whole, with the translucency of the new one, whereas replaceColor
    // keeps that of the old.
    return changeColor(Basis::Own, "SetColor", [&](Color &own) { own = color; }, color);
}

// Items that differ give an empty colour, the same as having none. takeColor treats both alike and
// asks get_RGB next.
Color KVynColorFormat::GetColor()
{
    Common<Color> color;
    commonOf(*m_target, reach(), &color, [&](FormatItem &item) { return colorOf(item, m_kind, m_stop); });
    return color.mixed ? Color() : color.value;
}

// Copies a colour from one colour object to the given kind of the target. A source that can hand
// out its Color passes it whole, with theme reference and transforms; others go by their RGB
// value.
HRESULT takeColor(
    IKCoreObject *self, const FormatTargetPtr &target, ApiColorKind kind, ZavColorFormat *source, int stop)
{
    zbase::tv_stdptr<IZavColorFormatEx> shown = zbase::queryInterface<IZavColorFormatEx>(source);
    zbase::tv_stdptr<ZavColorFormat> own;
    if (!source || FAILED(createColorFormat(self, target, kind, nullptr, own.put(), stop)))
        return E_INVALIDARG;
    // A theme colour stays one.
    if (shown && !shown->GetColor().isEmpty())
        return zbase::queryInterface<IZavColorFormatEx>(own.get())->SetColor(shown->GetColor());
    int32_t rgb = 0;
    const HRESULT hr = source->get_RGB(&rgb);
    // S_OK alone will do: with S_FALSE the number stands for mixed colours and would be written as
    // if it were one.
    return hr == S_OK ? own->put_RGB(rgb) : E_INVALIDARG;
}
