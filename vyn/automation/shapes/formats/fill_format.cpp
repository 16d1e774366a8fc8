/*
 * Reads and changes the fills of shapes or letters for scripts and for the Ex interface. Getters
 * hand a Fill to a small function through read. Setters check their argument first, then go one of
 * several ways: changeFill skips fills of another kind, replaceFill puts in another fill for items
 * as they were selected, and change or changeItems serve the rest. Picture methods first get a
 * blip, most of them from the target's picture store, and then meet in setBlip.
 */
#include "vyn/automation/shapes/formats/fill_format.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/textures.h"
#include "vyn/automation/shapes/formats/gradient_stops.h"
#include "vyn/automation/shapes/formats/patterns.h"
#include "vyn/automation/shapes/formats/picture_effects.h"
#include "vyn/automation/shapes/pictures.h"

#include <QFileInfo>

using namespace drawing;
using namespace oldapi;

namespace {

// The place in this table is the direction number, and it is used both for reading and for
// writing. Direction 3 is 0 degrees and direction 5 is 315, so reordering the entries would change
// what existing numbers mean.
constexpr int kDegrees[] = { 45, 90, 135, 0, 180, 315, 270, 225 };
// Must match the length of kDegrees. Direction numbers from here on count into kPaths, so 8 is its
// first row and 12 its last.
constexpr int LinearDirections = 8;

/// Where path gradients start, and where they go beyond the shape. Left, top, right, bottom.
constexpr struct {
    // In the four corner rows tile is -1 on just the sides where focus is 0, so the gradient
    // reaches one whole shape further there. The centre row starts halfway from each side and
    // needs no extension.
    double focus[4], tile[4];
} kPaths[] = {
    { { 1, 1, 0, 0 }, { 0, 0, -1, -1 } },
    { { 0, 1, 1, 0 }, { -1, 0, 0, -1 } },
    { { 0.5, 0.5, 0.5, 0.5 }, { 0, 0, 0, 0 } },
    { { 1, 0, 0, 1 }, { 0, -1, -1, 0 } },
    { { 0, 0, 1, 1 }, { -1, -1, 0, 0 } },
};

// Taking the array by reference makes the compiler insist on exactly four sides.
RelativeRectangle rectangle(const double (&sides)[4])
{
    return { sides[0], sides[1], sides[2], sides[3] };
}

// The stretch flag counts for picture fills alone, so the kind is tested with it.
bool isTiled(const Fill &fill)
{
    return fill.type() == FillPicture && !fill.isStretched();
}

// A tiled picture is reported as textured unless its aspect ratio is locked; with the lock it
// falls through to the table and comes out as a picture.
ZavFillType automationType(const Fill &fill)
{
    // Indexed by the value of fill.type(), so the order has to follow that enum.
    constexpr int types[] = { 0, zavFillBackground, zavFillSolid, zavFillPatterned, zavFillPicture, zavFillGradient };
    if (isTiled(fill) && !fill.lockPictAspectRatio())
        return zavFillTextured;
    // The test also keeps the index inside the table: kinds beyond FillGradient have no entry and
    // come out as mixed.
    return fill.type() <= FillGradient ? ZavFillType(types[fill.type()]) : zavFillMixed;
}

}

// Judges by shade type and geometry and doesn't ask whether the fill is a gradient at all. Linear
// fills are matched by angle, the others by their focus rectangle: 90 degrees gives 1, while 60
// degrees gives -2.
int gradientAngleToDirection(const Fill &fill)
{
    if (fill.shadeType() == ShadeLinear) {
        for (int i = 0; i < LinearDirections; ++i) {
            // The match is exact, with no tolerance, so an angle slightly off 45 degrees has no
            // direction.
            if (fill.linearAngle() == kDegrees[i] * Angle::PerDegree)
                return i;
        }
        return -2;
    }
    // The tile rectangle and the exact path form aren't compared, so two path forms with the same
    // focus get the same number.
    for (int i = 0; i < int(std::size(kPaths)); ++i) {
        if (fill.focusRectangle() == rectangle(kPaths[i].focus))
            return LinearDirections + i;
    }
    return -2;
}

// A bad number is turned down before the fill is touched, which lets SetGradientDirection use this
// as a test. Direction 3 gives path -5 and so a linear fill at 0 degrees; direction 10 gives path
// 2, the centre.
bool setGradientDirection(Fill &fill, int direction)
{
    const int path = direction - LinearDirections;
    // A negative direction needs its own test, because it would also make path negative and then
    // be taken as an index into kDegrees.
    if (direction < 0 || path >= int(std::size(kPaths)))
        return false;
    if (path < 0) {
        fill.setShadeType(ShadeLinear);
        fill.setLinearAngle(kDegrees[direction] * Angle::PerDegree);
        return true;
    }
    // A fill that already has a path form keeps it; a linear one becomes rectangular, since focus
    // and tile describe path gradients.
    if (fill.shadeType() == ShadeLinear)
        fill.setShadeType(ShadeRect);
    fill.setFocusRectangle(rectangle(kPaths[path].focus));
    fill.setTileRectangle(rectangle(kPaths[path].tile));
    return true;
}

// The kind is tested for each fill as it comes, not once for the target, so in a mixed selection
// the matching fills change and the others pass without an error. Methods that should fail on the
// wrong kind have to ask beforehand, as put_GradientAngle does.
template <class Change, class T>
HRESULT KVynFillFormat::changeFill(const char *method, FillType type, Change &&change, const T &argument)
{
    return this->change<Fill>(
        method,
        [&](Fill &fill) {
            if (fill.type() == type)
                change(fill);
        },
        argument);
}

/// Another fill instead: over all of a group.
template <class Change, class... Arguments>
HRESULT KVynFillFormat::replaceFill(const char *method, Change &&change, const Arguments &...arguments)
{
    return changeItems(
        FormatReach::AsSelected, method,
        [&](FormatItem &item) {
            // The old fill is kept so that the result can be compared with it.
            const Fill before = item.fill();
            Fill fill = before;
            change(fill);
            // An item with a style fill isn't written when the change made no difference, and that
            // counts as success. Otherwise setFill is called, even with an equal fill.
            return (item.hasStyleFill() && fill == before) || item.setFill(fill);
        },
        arguments...);
}

// ---- Kinds of fills ----

HRESULT KVynFillFormat::SetFill(const Fill &fill)
{
    return replaceFill("SetFill", [&](Fill &own) { own = fill; });
}

HRESULT KVynFillFormat::SetFillType(int type)
{
    // Checked while still an int, so that no number outside the enum is cast to FillType.
    if (type < FillNone || type > FillGroup)
        return E_INVALIDARG;
    // The new fill is derived from the old one of each item, so items with different fills may end
    // up different.
    return replaceFill("SetFillType", [=](Fill &fill) { fill = converted(fill, FillType(type)); }, type);
}

HRESULT KVynFillFormat::Patterned(ZavPatternType pattern)
{
    return replaceFill(
        "Patterned",
        [=](Fill &fill) {
            // Conversion comes first, because the pattern has to be set on a fill that is already
            // of the pattern kind.
            fill = converted(fill, FillPattern);
            fill.setPattern(patternOfType(pattern));
        },
        pattern);
}

/// A gradient takes the colours from the fill before.
#define GRADIENT(fill, stops)                                                                                          \
    if (readyGradient(style, variant, GradientStops()).isNull())                                                       \
        return E_INVALIDARG;                                                                                           \
    const auto gradient = [=](Fill &fill) { fill = readyGradient(style, variant, stops); };

HRESULT KVynFillFormat::OneColorGradient(ZavGradientStyle style, int32_t variant, float degree)
{
    // Written as a negated range so that NaN, which fails both comparisons, is refused too. The
    // other setters with fractional values use the same form.
    if (!(degree >= 0 && degree <= 1))
        return E_INVALIDARG;
    // The macro can return from this method: it tries style and variant with empty stops and gives
    // E_INVALIDARG if nothing comes of them. After that the stops are worked out inside the
    // lambda, from the fill each item has at that moment.
    GRADIENT(fill, oneColorStops(fill, degree))
    return replaceFill("OneColorGradient", gradient, style, variant, degree);
}

HRESULT KVynFillFormat::TwoColorGradient(ZavGradientStyle style, int32_t variant)
{
    // No argument beyond style and variant is needed, since both colours are found in the old
    // fill.
    GRADIENT(fill, twoColorStops(fill))
    return replaceFill("TwoColorGradient", gradient, style, variant);
}

HRESULT KVynFillFormat::PresetGradient(ZavGradientStyle style, int32_t variant, ZavPresetGradientType type)
{
    // Callers count them from 1.
    const GradientStops ready = presetStops(listPlace(type));
    // An unknown preset shows itself by having no stops, and is refused before the style is even
    // tried.
    if (ready.isEmpty())
        return E_INVALIDARG;
    // Unlike the other two gradient methods, this one gives the same ready stops to each item and
    // takes nothing from the fill before.
    GRADIENT(fill, ready)
    return replaceFill("PresetGradient", gradient, style, variant, type);
}
#undef GRADIENT

// ---- Pictures ----

IKPictureStore *KVynFillFormat::pictures()
{
    // The first item decides which store is used for the whole target. The result can be null,
    // which loadBlipFromFile checks for.
    return pictureStoreOf(firstOf(m_target.get(), FormatReach::AsSelected, [](FormatItem &item) { return item.host(); }));
}

// A relative name is resolved against the document that owns the target. Without a store the name
// isn't resolved at all and the result is E_FAIL.
HRESULT KVynFillFormat::loadBlipFromFile(const QString &name, BlipAtomPtr &blip)
{
    constexpr int FileOfThisComputer = 1;
    IKPictureStore *store = pictures();
    const QString path = store ? resolveDocumentRelativePath(documentOf(m_target->owner()), name) : QString();
    return store ? store->createFromFile(FileOfThisComputer, path, blip.put()) : E_FAIL;
}

// The picture methods end here, whether their blip comes from a caller, a file or a preset.
// Nothing of the old fill survives, as each item gets a copy of one finished fill.
HRESULT KVynFillFormat::setBlip(const char *method, IKBlipAtom *blip, bool tiled)
{
    if (!blip)
        return E_INVALIDARG;
    // Built once before the items are visited, so they share the same blip.
    const Fill wanted = filledWith(blip, tiled);
    return replaceFill(method, [&](Fill &fill) { fill = wanted; });
}

HRESULT KVynFillFormat::SetPictureBlip(IKBlipAtom *blip)
{
    return setBlip("SetPictureBlip", blip, false);
}

HRESULT KVynFillFormat::SetTextureBlip(IKBlipAtom *blip)
{
    return setBlip("SetTextureBlip", blip, true);
}

HRESULT KVynFillFormat::UserPicture(BSTR fileName)
{
    BlipAtomPtr blip;
    // A file that can't be loaded is reported to the caller here, whereas UserTextured lets it
    // pass with S_FALSE.
    const HRESULT hr = fileName ? loadBlipFromFile(bstrToQString(fileName), blip) : E_INVALIDARG;
    return FAILED(hr) ? hr : setBlip("UserPicture", blip.get(), false);
}

HRESULT KVynFillFormat::UserTextured(BSTR fileName)
{
    BlipAtomPtr blip;
    // Tested apart from the loading, because a null name is an error while a failed load isn't.
    if (!fileName)
        return E_INVALIDARG;
    // Old scripts go on with the fill that was there.
    if (FAILED(loadBlipFromFile(bstrToQString(fileName), blip)))
        return S_FALSE;
    // Usage and file name are put on the blip before it goes into a fill.
    blip->setUsage(BlipUserTexture);
    // The folder is dropped, and get_TextureName later drops the last extension as well: a file
    // old.wood.png is stored under that name and read back as old.wood.
    blip->setFileName(QFileInfo(bstrToQString(fileName)).fileName());
    return setBlip("UserTextured", blip.get(), true);
}

HRESULT KVynFillFormat::PresetTextured(ZavPresetTexture texture)
{
    BlipAtomPtr blip;
    // A texture without a name doesn't exist, so nothing is created for it.
    if (presetTextureName(texture).isEmpty())
        return E_INVALIDARG;
    const HRESULT hr = createTexture(pictures(), texture, blip.put());
    if (FAILED(hr))
        return hr;
    return setBlip("PresetTextured", blip.get(), true);
}

// On success the caller gets a reference of its own and has to release it. A target without one
// common fill, or a fill without a blip, gives null and E_FAIL; if GetFill itself fails, the
// output is left as it was.
HRESULT KVynFillFormat::GetBlipAtom(IKBlipAtom **blip)
{
    Fill fill;
    const HRESULT hr = blip ? GetFill(&fill) : E_INVALIDARG;
    if (FAILED(hr))
        return hr;
    *blip = hr == S_OK ? BlipAtomPtr(fill.blip().blipAtom()).detach() : nullptr;
    return *blip ? S_OK : E_FAIL;
}

HRESULT KVynFillFormat::get_TextureName(BSTR *result)
{
    BlipAtomPtr blip;
    if (!result)
        return E_INVALIDARG;
    // A dead object has to be caught here, because a failure of GetBlipAtom further down just
    // means an empty name and S_OK.
    if (!isAlive())
        return E_FAIL;
    QString name;
    // A stored file name wins; the name of a preset texture is looked up only for a blip without
    // one.
    if (SUCCEEDED(GetBlipAtom(blip.put())))
        name = blip->fileName().isEmpty() ? presetTextureName(textureOf(blip.get())) : QFileInfo(blip->fileName()).completeBaseName();
    *result = bstrFrom(name);
    return S_OK;
}

HRESULT KVynFillFormat::get_PresetTexture(ZavPresetTexture *result)
{
    return read<Fill>(result, [](const Fill &fill) {
        return ZavPresetTexture(textureOf(fill.blip().blipAtom()));
    });
}

// A solid fill gives -2, a picture that textureOf recognises gives 1 and another picture gives 2.
HRESULT KVynFillFormat::get_TextureType(int32_t *result)
{
    constexpr int NoPicture = -2, BuiltIn = 1, FromUser = 2;
    return read<Fill>(result, [](const Fill &fill) {
        // The kind is asked first, so a blip in a fill of another kind isn't taken for its
        // picture.
        const IKBlipAtom *picture = fill.type() == FillPicture ? fill.blip().blipAtom() : nullptr;
        return !picture ? NoPicture : textureOf(picture) > 0 ? BuiltIn : FromUser;
    });
}

// ---- Colours ----

HRESULT KVynFillFormat::get__BackColor(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfFillBack, u"BackColor", result);
}

HRESULT KVynFillFormat::get_BackColor(vynoldapi::ColorFormat **result)
{
    // Same colour and same arguments as get__BackColor; just the interface handed out differs.
    // ForeColor has the same pair.
    return createColorFormat(this, m_target, ColorOfFillBack, u"BackColor", result);
}

HRESULT KVynFillFormat::put__BackColor(ZavColorFormat *value)
{
    return takeColor(this, m_target, ColorOfFillBack, value);
}

HRESULT KVynFillFormat::get__ForeColor(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfFill, u"ForeColor", result);
}

HRESULT KVynFillFormat::get_ForeColor(vynoldapi::ColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfFill, u"ForeColor", result);
}

HRESULT KVynFillFormat::put__ForeColor(ZavColorFormat *value)
{
    return takeColor(this, m_target, ColorOfFill, value);
}

HRESULT KVynFillFormat::get_GradientStops(ZavGradientStops **result)
{
    return createGradientStops(this, m_target, false, result);
}

HRESULT KVynFillFormat::get_PictureEffects(ZavPictureEffects **result)
{
    return createPictureEffects(this, m_target, result);
}

// ---- What there is to read ----

#define READ(Name, Type, expression)                                                                                   \
    HRESULT KVynFillFormat::get_##Name(Type *result)                                                                   \
    {                                                                                                                  \
        return read<Fill>(result, [](const Fill &fill) { return Type(expression); });                                  \
    }

/// 1 one colour, 2 two, 3 a preset, -2 something else.
static int gradientColors(const Fill &fill)
{
    double degree = 0;
    // Presets are tested before the stops are measured, so a preset counts as 3 even if its stops
    // would also pass for one colour.
    return fill.type() != FillGradient           ? -2
        : presetOf(fill) >= 0                    ? 3
        : degreeOfStops(fill.stops(), &degree) ? 1
                                                 : 2;
}

static double gradientDegree(const Fill &fill)
{
    double degree = 0;
    // Stops that aren't shades of one colour have no degree and read as 0, which a one-colour
    // gradient can have too.
    return degreeOfStops(fill.stops(), &degree) ? degree : 0;
}

static int presetGradient(const Fill &fill)
{
    const int preset = presetOf(fill);
    // Presets count from 0 inside and from 1 for scripts, so preset 4 is reported as 5. A negative
    // number means the stops match none of them.
    return preset < 0 ? -2 : preset + 1;
}

// Each of these lines defines a whole getter whose result is worked out from the fill and cast to
// the type of the interface. They answer for other kinds of fill as well, which is why Pattern has
// -2 for a fill without one.
READ(Type, ZavFillType, automationType(fill))
READ(GradientColorType, int32_t, gradientColors(fill))
READ(GradientDegree, float, gradientDegree(fill))
READ(GradientStyle, ZavGradientStyle, computeGradientStyle(fill))
READ(GradientVariant, int32_t, gradientVariantOf(fill))
READ(Pattern, ZavPatternType, fill.type() == FillPattern ? lookupPatternType(fill.pattern()) : -2)
READ(PresetGradientType, ZavPresetGradientType, presetGradient(fill))

// ---- What can be changed ----

// Kind of fill, property, its type, what a setter accepts, how it is read from `fill`, how it is written.
#define PROPERTY(Kind, Name, Type, accepted, read_, write_)                                                            \
    READ(Name, Type, read_)                                                                                            \
    HRESULT KVynFillFormat::put_##Name(Type value)                                                                     \
    {                                                                                                                  \
        if (!(accepted))                                                                                               \
            return E_INVALIDARG;                                                                                       \
        return changeFill("put_" #Name, Kind, [=](Fill &fill) { write_; }, value);                                     \
    }

constexpr double FarthestOffset = 1584; // points

// These setters check the value, then change picture fills and pass over the others. Scripts give
// offsets in points and the fill keeps them in EMU, so 10 points are stored as 10 times
// EmuPerPoint and divided again on reading. The scale limit comes from the virtual largestTile, so
// a derived class can allow larger tiles. NaN fails each of the range tests.
PROPERTY(FillPicture, TextureOffsetX, double, std::abs(value) <= FarthestOffset,
    fill.tileHorizontalOffset() / EmuPerPoint, fill.setTileHorizontalOffset(value * EmuPerPoint))
PROPERTY(FillPicture, TextureOffsetY, double, std::abs(value) <= FarthestOffset,
    fill.tileVerticalOffset() / EmuPerPoint, fill.setTileVerticalOffset(value * EmuPerPoint))
PROPERTY(FillPicture, TextureHorizontalScale, double, value >= 0 && value <= largestTile(), fill.tileHorizontalRatio(),
    fill.setTileHorizontalRatio(value))
PROPERTY(FillPicture, TextureVerticalScale, double, value >= 0 && value <= largestTile(), fill.tileVerticalRatio(),
    fill.setTileVerticalRatio(value))
PROPERTY(FillPicture, TextureAlignment, int32_t, value >= AlignTopLeft && value <= AlignBottomRight,
    fill.tileAlignment(), fill.setTileAlignment(RectangleAlignment(value)))

READ(TextureTile, ZavTriState, triState(isTiled(fill)))

HRESULT KVynFillFormat::put_TextureTile(ZavTriState value)
{
    // Works on items and not just on fills, because setTiled also needs the room of the item.
    return changeItems(
        FormatReach::Owners, "put_TextureTile",
        [=](FormatItem &item) {
            Fill fill = item.fill();
            // Returning true makes a fill of another kind count as done, so it doesn't spoil the
            // call for the pictures beside it.
            if (fill.type() != FillPicture)
                return true;
            // The present state goes in as well, since a toggle has no meaning without it.
            setTiled(fill, wantedState(value, isTiled(fill)), item.room());
            return item.setFill(fill);
        },
        value);
}

READ(RotateWithObject, ZavTriState, triState(fill.rotateWithShape()))

HRESULT KVynFillFormat::put_RotateWithObject(ZavTriState value)
{
    // Mixed lies inside the range from toggle to zavCTrue and so needs a test of its own. It can
    // be an answer but not a wish.
    if (value == zavTriStateMixed || value < zavTriStateToggle || value > zavCTrue)
        return E_INVALIDARG;
    return change<Fill>(
        "put_RotateWithObject",
        [=](Fill &fill) {
            // Other kinds keep their flag and raise no error.
            if (fill.type() == FillPicture || fill.type() == FillGradient)
                fill.setRotateWithShape(wantedState(value, fill.rotateWithShape()));
        },
        value);
}

HRESULT KVynFillFormat::get_Transparency(float *result)
{
    // Whatever the helper is called, its number works as opacity in percent: 75 there is a
    // transparency of 0.25 here.
    return read<Fill>(result, [](const Fill &fill) { return 1 - Imp_Helper::_getTransparency(fill) / 100.0; }, -1.f);
}

HRESULT KVynFillFormat::put_Transparency(float value)
{
    if (!(value >= 0 && value <= 1))
        return E_INVALIDARG;
    return change<Fill>(
        "put_Transparency",
        [=](Fill &fill) {
            // Opacity is kept in whole percents, so 0.333 is rounded to 33, stored as 67 and read
            // back as 0.33. Kinds outside the range from solid to gradient are left as they are.
            if (fill.type() >= FillSolid && fill.type() <= FillGradient)
                Imp_Helper::_setTransparency(fill, 100 - qRound(value * 100));
        },
        value);
}

HRESULT KVynFillFormat::get_Transparency2(float *transparency)
{
    // Concerns the back colour alone, unlike get_Transparency, which asks about the fill as a
    // whole.
    return read<Fill>(transparency, [](const Fill &fill) { return 1 - backColor(fill).opacity(); });
}

HRESULT KVynFillFormat::put_Transparency2(float transparency)
{
    if (!(transparency >= 0 && transparency <= 1))
        return E_INVALIDARG;
    return changeItems(
        FormatReach::Owners, "put_Transparency2",
        [=](FormatItem &item) {
            Color color = colorOf(item, ColorOfFillBack);
            // Without a back colour there is nothing to make transparent, and the item counts as
            // done.
            if (color.isEmpty())
                return true;
            // Opacity is set as a fraction here, without the rounding to percents that
            // put_Transparency does.
            color.setOpacity(1 - transparency);
            return setColorOf(item, ColorOfFillBack, -1, color);
        },
        transparency);
}

HRESULT KVynFillFormat::get_Visible(ZavTriState *result)
{
    // A fill that is fully transparent still counts as visible; just the absence of a fill
    // doesn't.
    return read<Fill>(result, [](const Fill &fill) { return triState(fill.type() != FillNone); });
}

HRESULT KVynFillFormat::put_Visible(ZavTriState value)
{
    // The item itself shows or hides its fill. The current state is read for each item, so a
    // toggle turns each one round by itself.
    return changeItems(
        FormatReach::Owners, "put_Visible",
        [=](FormatItem &item) { return item.showFill(wantedState(value, item.fill().type() != FillNone)); }, value);
}

// ---- Gradients ----

HRESULT KVynFillFormat::get_GradientAngle(float *result)
{
    ZavFillType type {};
    const HRESULT hr = result ? get_Type(&type) : E_INVALIDARG;
    // A null pointer keeps its E_INVALIDARG. Another failure, a target without one common type, or
    // a fill that isn't a gradient becomes E_FAIL.
    if (hr != S_OK || type != zavFillGradient)
        return hr == E_INVALIDARG ? hr : E_FAIL;
    return read<Fill>(result, [](const Fill &fill) { return fill.linearAngle().degree(); });
}

HRESULT KVynFillFormat::put_GradientAngle(float value)
{
    ZavFillType type {};
    // Stricter than SetGradientAngle, which skips fills of other kinds: here the whole target has
    // to be gradients.
    return get_Type(&type) == S_OK && type == zavFillGradient ? SetGradientAngle(value) : E_FAIL;
}

HRESULT KVynFillFormat::SetGradientAngle(double degrees)
{
    // A full turn is refused, as 360 would be the same angle as 0.
    if (!(degrees >= 0 && degrees < 360))
        return E_INVALIDARG;
    return changeFill(
        "SetGradientAngle", FillGradient,
        [=](Fill &fill) { fill.setLinearAngle(PositiveFixedAngle::fromDegree(degrees)); }, degrees);
}

// Returns 0 when there is no common fill, so callers can't tell that from a true angle of 0.
double KVynFillFormat::GetGradientAngle()
{
    Fill fill;
    return GetFill(&fill) == S_OK ? fill.linearAngle().degree() : 0;
}

HRESULT KVynFillFormat::SetGradientDirection(int direction)
{
    // The number is tried on a scratch fill first, so the list of valid directions lives in
    // setGradientDirection alone and a bad number touches no item.
    Fill probe(FillGradient);
    if (!setGradientDirection(probe, direction))
        return E_INVALIDARG;
    return changeFill(
        "SetGradientDirection", FillGradient, [=](Fill &fill) { setGradientDirection(fill, direction); }, direction);
}

HRESULT KVynFillFormat::GetGradientDirection(int *direction)
{
    return read<Fill>(direction, gradientAngleToDirection);
}

HRESULT KVynFillFormat::SetGradientType(int type)
{
    if (type < ShadeLinear || type > ShadeRect)
        return E_INVALIDARG;
    // Resets the geometry even if the type stays the same. Call SetGradientDirection after this,
    // not before, or the rectangles it set are lost.
    return changeFill(
        "SetGradientType", FillGradient,
        [=](Fill &fill) {
            // Another form starts where it usually does.
            fill.removeTileRectangle();
            fill.removeFocusRectangle();
            fill.setShadeType(FillShadeType(type));
        },
        type);
}

int KVynFillFormat::GetGradientType()
{
    // The result has no room for an error code, so a failure or differing types give 0.
    int type = 0;
    return read<Fill>(&type, [](const Fill &fill) { return int(fill.shadeType()); }) == S_OK ? type : 0;
}

HRESULT KVynFillFormat::SetAngleScaled(bool scaled)
{
    return changeFill("SetAngleScaled", FillGradient, [=](Fill &fill) { fill.setAngleScaled(scaled); }, scaled);
}

// ---- Picture fills ----

HRESULT KVynFillFormat::SetBlipFillRect(const QMargins &insets)
{
    // Callers count in percent and the fill in fractions: a left inset of 25 becomes 0.25.
    const RelativeRectangle inside { insets.left() / 100.0, insets.top() / 100.0, insets.right() / 100.0,
        insets.bottom() / 100.0 };
    // The insets aren't among the types passed on as an argument, so a plain 0 takes that place.
    return changeFill("SetBlipFillRect", FillPicture, [&](Fill &fill) { fill.setStretchRectangle(inside); }, 0);
}

QMargins KVynFillFormat::GetBlipFillRect()
{
    Fill fill;
    if (GetFill(&fill) != S_OK)
        return {};
    const RelativeRectangle r = fill.stretchRectangle();
    // Rounded to whole percents, so an inset of 0.333 comes back as 33.
    return { qRound(r.left * 100), qRound(r.top * 100), qRound(r.right * 100), qRound(r.bottom * 100) };
}

HRESULT KVynFillFormat::SetTextureMirrorType(int type)
{
    if (type < TileFlipNone || type > TileFlipXY)
        return E_INVALIDARG;
    return changeFill(
        "SetTextureMirrorType", FillPicture, [=](Fill &fill) { fill.setTileFlip(TileFlipMode(type)); }, type);
}

int KVynFillFormat::GetTextureMirrorType()
{
    int type = 0;
    return read<Fill>(&type, [](const Fill &fill) { return int(fill.tileFlip()); }) == S_OK ? type : 0;
}

HRESULT KVynFillFormat::LockPictAspectRatio(bool lock)
{
    return changeFill("LockPictAspectRatio", FillPicture, [=](Fill &fill) { fill.setLockPictAspectRatio(lock); }, lock);
}

HRESULT KVynFillFormat::GetLockPictAspectRatio(bool *locked)
{
    // An int takes the value so that a result other than 0 or 1 can be told apart; just a clear 1
    // counts as locked. Other success codes are passed on to the caller unchanged.
    int state = 0;
    const HRESULT hr =
        locked ? read<Fill>(&state, [](const Fill &fill) { return int(fill.lockPictAspectRatio()); }) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *locked = state == 1;
    return hr;
}

HRESULT KVynFillFormat::CopyFill(IZavFillFormatEx *source)
{
    Fill fill;
    const HRESULT hr = source ? source->GetFill(&fill) : E_INVALIDARG;
    // Each failure ends as E_FAIL, a null source included, and so does a source without one common
    // fill.
    return hr == S_OK ? SetFill(fill) : E_FAIL;
}

HRESULT KVynFillFormat::put_BackColor(vynoldapi::ColorFormat *value)
{
    return put__BackColor(value);
}

HRESULT KVynFillFormat::put_ForeColor(vynoldapi::ColorFormat *value)
{
    return put__ForeColor(value);
}

HRESULT KVynFillFormat::Background()
{
    // Goes through the conversion in SetFillType, so the new fill is derived from the old one, as
    // with Solid.
    return SetFillType(drawing::FillBackground);
}

HRESULT KVynFillFormat::Solid()
{
    return SetFillType(drawing::FillSolid);
}
