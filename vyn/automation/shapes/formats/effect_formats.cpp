/*
 * Lets callers read and change the shadow, glow, soft edges and reflection of the shapes behind
 * m_target. Getters mostly hand read a function that draws one value out of an EffectList; setters
 * check their argument and hand change a function that edits the list. Callers speak in points,
 * percent and transparency while the effects hold EMU, fractions and opacity, so values are
 * converted on the way in and out. Single shadow properties go through a Shadow, which is loaded
 * from the list, edited and stored back. Type numbers of shadows and reflections follow the order
 * of the gallery presets.
 */
#include "vyn/automation/shapes/formats/effect_formats.h"

#include "core/app/gallery/effect_presets.h"
#include "core/drawing/shape.h"
#include "vyn/automation/shapes/formats/shadow.h"

using namespace drawing;
using namespace oldapi;

namespace {

/// The looks of the effect galleries, by number from 0. "None" is no look.
class ReadyLooks {
public:
    // Keeps the presets that can be applied, except the first of them, which is the look without
    // an effect. From applicable presets None, A and B, A gets number 0 and B number 1.
    explicit ReadyLooks(KEffectKind kind)
    {
        bool first = true;
        for (KEffectPreset &preset : effectPresets(kind)) {
            // Tested before the first is dropped, so that an entry without a function doesn't use
            // up the place of the one to leave out.
            if (!preset.apply)
                continue;
            if (!first)
                m_looks.push_back(std::move(preset));
            first = false;
        }
    }
    int count() const { return int(m_looks.size()); }
    // The number is not checked here; callers must keep it from 0 to count() - 1.
    void apply(int number, EffectList &effects) const { m_looks[size_t(number)].apply(effects); }
    // Negative when no look matches, which both callers turn into their mixed type.
    int find(const EffectList &effects) const { return presetOf(m_looks, effects); }

private:
    // The position is the number of the look, so another order would change what the type numbers
    // mean.
    std::vector<KEffectPreset> m_looks;
};

const ReadyLooks &shadows()
{
    // Built on the first call and shared from then on, so the gallery is gathered once and the
    // numbers hold while the program runs.
    static const ReadyLooks looks(ShadowEffects);
    return looks;
}

const ReadyLooks &reflections()
{
    static const ReadyLooks looks(ReflectionEffects);
    return looks;
}

constexpr int OldShadows = 20; ///< the first numbers are those that old programs know

// The reverse of setShadowType. A preset shadow is asked for first and counts from 0, so preset 4
// answers 5; gallery look 0 answers 21.
int shadowTypeOf(const EffectList &effects)
{
    if (const PresetShadowEffect *preset = effects.getPresetShadow())
        return preset->preset + 1;
    // Without an outer or inner shadow the gallery isn't searched at all, and a shape with no
    // shadow answers the mixed type, as does one that fits no look.
    const int number = effects.hasOuterShadow() || effects.hasInnerShadow() ? shadows().find(effects) : -1;
    return number < 0 ? int(zavShadowMixed) : OldShadows + 1 + number;
}

// Expects a type that put_Type has checked. Type 21 applies gallery look 0; types 1 to 20 become
// presets 0 to 19, which keep the colour, distance and direction of the shadow before them.
void setShadowType(EffectList &effects, int type)
{
    if (type > OldShadows)
        return shadows().apply(type - OldShadows - 1, effects);
    PresetShadowEffect shadow;
    // Must be read before the removal below, or the old colour, distance and direction would be
    // gone.
    const Shadow before(effects);
    shadow.color = before.color;
    shadow.distance = before.distance;
    shadow.direction = before.direction;
    shadow.preset = type - 1;
    // Takes away whatever shadow there was, so that the preset doesn't stand beside an outer or
    // inner one.
    Shadow::remove(effects);
    effects.setPresetShadow(shadow);
}

/// Of each kind the radius in points.
constexpr float kSoftEdges[] = { 0, 1, 2.5f, 5, 10, 25, 50 };

}

/// 0 would mean that nobody sees through any of them.
template <class T> static T differing(const char *member, T usual)
{
    // qstrcmp gives 0 for equal names, so Transparency gets the second value, -2 to the power of
    // 31, which a float holds exactly. Other properties keep the usual mark for shapes that
    // differ.
    return qstrcmp(member, "Transparency") ? usual : T(-2147483648.0);
}

/// Points that a page may have. What reaches farther can't be painted.
static bool isLength(float points)
{
    // Negative lengths pass, as offsets need them; properties that can't be negative test for that
    // themselves. NaN and infinity fail the comparison and are refused.
    constexpr float Most = 100000;
    return std::fabs(points) <= Most;
}

// Each line: class, property, its type, what a setter accepts, how it is read from the effects `e`, how it is written.
#define EFFECT(Class, Name, Type, accepted, read_, write_)                                                             \
    HRESULT Class::get_##Name(Type *result)                                                                            \
    {                                                                                                                  \
        return read<EffectList>(result, [](const EffectList &e) { return Type(read_); }, differing(#Name, mixed<Type>())); \
    }                                                                                                                  \
    HRESULT Class::put_##Name(Type value)                                                                              \
    {                                                                                                                  \
        if (!(accepted))                                                                                               \
            return E_INVALIDARG;                                                                                       \
        return change<EffectList>("put_" #Name, [=](EffectList &e) { write_; }, value);                                \
    }

// ---- Shadow ----

template <class Write>
static void changeShadow(EffectList &effects, Write &&write)
{
    // Load, edit, store: without the last step the edit would stay in the local object. Storing
    // also gives a shadow to a shape that had none, as put_Visible relies on.
    Shadow shadow(effects);
    write(shadow);
    shadow.store(effects);
}
/// Shapes without a shadow answer 0, not what they would get.
template <class Read>
static double ofShadow(const EffectList &effects, Read &&read)
{
    const Shadow shadow(effects);
    return shadow.kind == Shadow::None ? 0 : read(shadow);
}
// Builds an EFFECT pair whose expressions see the shadow as s. A write expression may hold several
// statements parted by semicolons, but a comma outside parentheses would split the macro argument.
#define SHADOW(Name, Type, accepted, read_, write_)                                                                    \
    EFFECT(KVynShadowFormat, Name, Type, accepted, ofShadow(e, [](const Shadow &s) { return double(read_); }),         \
        changeShadow(e, [=](Shadow &s) { write_; }))

// The two offsets are set together, so each setter passes the other one as it stands. In the lines
// below, a Transparency of 0.25 is stored as opacity 0.75, and a Size of 150 as scale 1.5.
SHADOW(OffsetX, float, isLength(value), s.offsetX() / EmuPerPoint, s.setOffset(value * EmuPerPoint, s.offsetY()))
SHADOW(OffsetY, float, isLength(value), s.offsetY() / EmuPerPoint, s.setOffset(s.offsetX(), value * EmuPerPoint))
SHADOW(Transparency, float, value >= 0 && value <= 1, 1 - s.color.opacity(), s.color.setOpacity(1 - value))
SHADOW(Blur, float, value >= 0 && isLength(value), s.blur / EmuPerPoint, s.becomeFree(); s.blur = value * EmuPerPoint)
SHADOW(Size, float, value >= 0 && value <= 200, s.scale * 100, s.becomeFree(); s.scale = value / 100)
// 0 is none.
EFFECT(KVynShadowFormat, Style, ZavShadowStyle, value == 0 || value == zavShadowInner || value == zavShadowOuter,
    ofShadow(e, [](const Shadow &s) { return double(s.kind == Shadow::Inner ? zavShadowInner : zavShadowOuter); }),
    value ? changeShadow(e, [=](Shadow &s) { s.kind = value == zavShadowInner ? Shadow::Inner : Shadow::Outer; }) : Shadow::remove(e))
SHADOW(RotateWithShape, ZavTriState, value != zavTriStateMixed, triState(s.rotateWithShape),
    s.rotateWithShape = wantedState(value, s.rotateWithShape))

HRESULT KVynShadowFormat::get_Visible(ZavTriState *result)
{
    return read<EffectList>(result, [](const EffectList &e) { return triState(Shadow(e).kind != Shadow::None); });
}

HRESULT KVynShadowFormat::put_Visible(ZavTriState value)
{
    // One switch for all: where some have a shadow, the others get one, too.
    ZavTriState now = zavFalse;
    // Asked before the change begins, as shapes already switched would sway the answer. Only a
    // plain yes for all counts: if two of three shapes have a shadow, a toggle gives one to the
    // third, and the next toggle removes all three.
    const bool areSeen = get_Visible(&now) == S_OK && now == zavTrue;
    return change<EffectList>("put_Visible", [=](EffectList &e) {
        const bool isSeen = Shadow(e).kind != Shadow::None;
        (value == zavTriStateToggle ? !areSeen : wantedState(value, isSeen)) ? Shadow(e).store(e) : Shadow::remove(e);
    }, value);
}

HRESULT KVynShadowFormat::get_Type(ZavShadowType *result)
{
    return read<EffectList>(result, [](const EffectList &e) { return ZavShadowType(shadowTypeOf(e)); });
}

// Works on the items directly instead of through change, because two types also alter the outline,
// and both passes belong to one call.
HRESULT KVynShadowFormat::put_Type(ZavShadowType value)
{
    constexpr int Embossed = 17, Engraved = 18; // light and dark edges stand for the outline
    if (value == zavShadowMixed)
        return S_OK; // each keeps its own
    // The upper limit also guards the gallery, where the number is used as an index unchecked: the
    // highest type allowed becomes the last look.
    if (value < 1 || value > OldShadows + shadows().count())
        return E_INVALIDARG;
    return apiCall(this, documentOf(m_target->owner()), { apiName(), "put_Type" }, [&] {
        bool isDone = changeAll(*m_target, reachOf<EffectList>(), [&](FormatItem &item) {
            EffectList effects = startOf(item, static_cast<const EffectList *>(nullptr));
            setShadowType(effects, value);
            return setPart(item, effects);
        });
        // The outlines are touched only after the shadows were set with success.
        if (isDone && (value == Embossed || value == Engraved)) {
            // Takes the line from each member that has a fill. One without a fill keeps its line,
            // since nothing else of it would show, and counts as done.
            isDone = changeAll(*m_target, FormatReach::Members, [](FormatItem &item) {
                Outline line = item.ownLine();
                line.setFill(Fill::No);
                return item.fill().type() == FillNone || item.setLine(line);
            });
        }
        return isDone ? S_OK : E_FAIL;
    }, value);
}

// Shadows are never seen through their shapes.
HRESULT KVynShadowFormat::get_Obscured(ZavTriState *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = zavFalse;
    return S_OK;
}

HRESULT KVynShadowFormat::put_Obscured(ZavTriState)
{
    return E_NOTIMPL;
}

/// The shadow of a group shows only where its members have none: each of them moves its own.
HRESULT KVynShadowFormat::moveShadow(const char *method, double x, double y, float increment)
{
    // x and y are points added to the present offset: a shadow at 3, 3 moved by 2 along x ends at
    // 5, 3. As the start is read per item, shapes with different offsets keep their differences.
    const auto move = [=](FormatItem &item) {
        EffectList effects = startOf(item, static_cast<const EffectList *>(nullptr));
        changeShadow(effects, [=](Shadow &s) { s.setOffset(s.offsetX() + x * EmuPerPoint, s.offsetY() + y * EmuPerPoint); });
        return setPart(item, effects);
    };
    // NaN or infinity would spoil the stored offset for good, so they are refused before any item
    // is touched.
    return std::isfinite(increment) ? changeItems(FormatReach::Members, method, move, increment) : E_INVALIDARG;
}

HRESULT KVynShadowFormat::IncrementOffsetX(float increment)
{
    return moveShadow("IncrementOffsetX", increment, 0, increment);
}

HRESULT KVynShadowFormat::IncrementOffsetY(float increment)
{
    return moveShadow("IncrementOffsetY", 0, increment, increment);
}

// The colour object gets the same target, so what is written through it lands in the shadows of
// these shapes. The caller owns the one reference it comes with.
HRESULT KVynShadowFormat::get__ForeColor(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfShadow, u"ForeColor", result);
}

HRESULT KVynShadowFormat::get_ForeColor(vynoldapi::ColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfShadow, u"ForeColor", result);
}

HRESULT KVynShadowFormat::put__ForeColor(ZavColorFormat *value)
{
    return takeColor(this, m_target, ColorOfShadow, value);
}

HRESULT KVynShadowFormat::GetAngle(float *angle)
{
    return read<EffectList>(
        angle, [](const EffectList &e) { return ofShadow(e, [](const Shadow &s) { return s.direction.degree(); }); });
}

HRESULT KVynShadowFormat::SetAngle(float angle)
{
    // Written as a negation so that NaN is refused along with negative angles, since NaN >= 0 is
    // false. The tests of distance and radius below do the same.
    if (!(angle >= 0))
        return E_INVALIDARG;
    return change<EffectList>(
        "SetAngle", [=](EffectList &e) { changeShadow(e, [=](Shadow &s) { s.direction.setDegree(angle); }); }, angle);
}

HRESULT KVynShadowFormat::GetDistance(float *distance)
{
    return read<EffectList>(distance,
        [](const EffectList &e) { return ofShadow(e, [](const Shadow &s) { return s.distance / EmuPerPoint; }); });
}

HRESULT KVynShadowFormat::SetDistance(float distance)
{
    if (!(distance >= 0))
        return E_INVALIDARG;
    return change<EffectList>(
        "SetDistance",
        [=](EffectList &e) { changeShadow(e, [=](Shadow &s) { s.distance = distance * EmuPerPoint; }); }, distance);
}

HRESULT KVynShadowFormat::SetAlignment(int alignment)
{
    // Relies on the alignments being numbered in a row from top left to bottom right.
    if (alignment < AlignTopLeft || alignment > AlignBottomRight)
        return E_INVALIDARG;
    return change<EffectList>(
        "SetAlignment",
        [=](EffectList &e) {
            // Shapes with another kind of shadow or none are left alone; asking for the mutable
            // outer shadow would give them one.
            if (e.hasOuterShadow())
                e.mutableOuterShadow().alignment = RectangleAlignment(alignment);
        },
        alignment);
}

/// That of the first who has it; S_FALSE when others have another. E_FAIL when nobody has it.
template <class Effect>
static HRESULT commonEffect(FormatTarget &target, const Effect *(EffectList::*get)() const, Effect *effect)
{
    if (!effect)
        return E_INVALIDARG;
    // Items without the effect don't count as different. For a shape without a shadow, one with A
    // and one with B, the result is A with S_FALSE.
    bool found = false, differ = false;
    eachOf(target, FormatReach::AsSelected, [&](FormatItem &item) {
        // Held in a local because own points into it; the effect is copied out before the list
        // goes.
        const EffectList effects = item.effects();
        const Effect *own = (effects.*get)();
        if (own && !found)
            *effect = *own;
        // Set only after the copy above, so that the first owner fills the result and is then
        // compared with its own copy.
        found |= own != nullptr;
        differ |= own && *own != *effect;
    });
    return !found ? E_FAIL : differ ? S_FALSE : S_OK;
}

#define WHOLE(Name)                                                                                                    \
    HRESULT KVynShadowFormat::Get##Name##Effect(Name##Effect *effect)                                                  \
    {                                                                                                                  \
        return commonEffect(*m_target, &EffectList::get##Name, effect);                                                           \
    }                                                                                                                  \
    HRESULT KVynShadowFormat::Set##Name##Effect(const Name##Effect &effect)                                            \
    {                                                                                                                  \
        return change<EffectList>("Set" #Name "Effect", [&](EffectList &e) {                                           \
            Shadow::remove(e);                                                                                         \
            e.set##Name(effect);                                                                                       \
        });                                                                                                            \
    }
// Setting one kind first removes the shadow that was there, so a shape ends with just the kind
// given.
WHOLE(OuterShadow)
WHOLE(InnerShadow)
WHOLE(PresetShadow)

HRESULT KVynShadowFormat::SetDefaultShadow()
{
    return change<EffectList>("SetDefaultShadow", [](EffectList &e) {
        // Read before the removal, which would lose it. Shapes without an outer shadow get the
        // centre.
        const RectangleAlignment alignment = e.hasOuterShadow() ? e.getOuterShadow()->alignment : AlignCenter;
        Shadow::remove(e);
        // Loaded from the list just emptied, so this stores the default values and not those of
        // the old shadow. The alignment has to follow, as it is set on the outer shadow made here.
        Shadow(e).store(e);
        e.mutableOuterShadow().alignment = alignment;
    });
}

// ---- Glow ----

constexpr float WidestGlow = 150;

// A shape without a glow reads as 0, the same as an opaque glow. Writing 0.6 stores opacity 0.4.
EFFECT(KVynGlowFormat, Transparency, float, value >= 0 && value <= 1,
    e.hasGlow() ? 1 - e.getGlow()->color.opacity() : 0, e.mutableGlow().color.setOpacity(1 - value))

HRESULT KVynGlowFormat::get_Radius(float *result)
{
    return read<EffectList>(
        result, [](const EffectList &e) { return e.hasGlow() ? e.getGlow()->radius / EmuPerPoint : 0; });
}

HRESULT KVynGlowFormat::put_Radius(float value)
{
    if (!(value >= 0 && value <= WidestGlow))
        return E_INVALIDARG;
    return change<EffectList>(
        "put_Radius",
        [=](EffectList &e) {
            // Zero takes the effect away, so that no glow without width stays behind to be found
            // by hasGlow.
            if (value == 0)
                return e.removeGlow();
            GlowEffect &glow = e.mutableGlow();
            // A glow just made has no colour yet. It gets the first accent colour, with a
            // transparency that reads as 0.6; a glow that has a colour keeps it.
            if (glow.color.isEmpty()) {
                glow.color = Color(Color::Accent1);
                glow.color.setOpacity(0.4);
            }
            glow.radius = value * EmuPerPoint;
        },
        value);
}

HRESULT KVynGlowFormat::get_Color(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, ColorOfGlow, u"GlowColor", result);
}

HRESULT KVynGlowFormat::RemoveGlow()
{
    return change<EffectList>("RemoveGlow", [](EffectList &e) { e.removeGlow(); });
}

// Unlike the shadow getters, this treats no glow as an answer: an empty effect and S_OK. S_FALSE
// still tells that the glows differ.
HRESULT KVynGlowFormat::GetGlowEffect(GlowEffect *effect)
{
    // Cleared first because commonEffect leaves the result untouched when nobody has a glow.
    if (effect)
        *effect = {};
    const HRESULT hr = commonEffect(*m_target, &EffectList::getGlow, effect);
    return hr == E_FAIL && isAlive() ? S_OK : hr;
}

HRESULT KVynGlowFormat::SetGlowEffect(const GlowEffect &effect)
{
    return change<EffectList>("SetGlowEffect", [&](EffectList &e) { e.setGlow(effect); });
}

HRESULT KVynGlowFormat::GetGlowColor(Color *color)
{
    GlowEffect glow;
    // S_FALSE passes as success, so with different glows the caller gets the colour of the first
    // one and can still tell. Without a glow the colour is empty.
    const HRESULT hr = color ? GetGlowEffect(&glow) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *color = glow.color;
    return hr;
}

// ---- Soft edges ----

HRESULT KVynSoftEdgeFormat::get_Radius(float *result)
{
    return read<EffectList>(
        result, [](const EffectList &e) { return e.hasSoftEdges() ? e.getSoftEdges()->radius / EmuPerPoint : 0; });
}

// A single group among the selected shapes fails the whole call before anything is changed. Zero
// removes the effect instead of storing an edge of no width.
HRESULT KVynSoftEdgeFormat::put_Radius(float value)
{
    if (!(value >= 0))
        return E_INVALIDARG;
    // Groups have no edge of their own.
    if (anyOf(m_target.get(), FormatReach::AsSelected, [](FormatItem &item) { return item.shape() && item.shape()->isGroupShape(); }))
        return E_FAIL;
    return change<EffectList>(
        "put_Radius",
        [=](EffectList &e) {
            if (value == 0)
                e.removeSoftEdges();
            else
                e.mutableSoftEdges().radius = value * EmuPerPoint;
        },
        value);
}

// The type is the position of the radius in kSoftEdges: 2.5 points answer 2, and 7 points, which
// aren't listed, answer the mixed type. Shapes without soft edges have radius 0 and so type 0.
HRESULT KVynSoftEdgeFormat::get_Type(ZavSoftEdgeType *result)
{
    float radius = 0;
    const HRESULT hr = result ? get_Radius(&radius) : E_INVALIDARG;
    if (FAILED(hr))
        return hr;
    const auto found = std::find_if(
        std::begin(kSoftEdges), std::end(kSoftEdges), [=](float known) { return sameFormat(known, radius); });
    *result = found == std::end(kSoftEdges) ? zavSoftEdgeTypeMixed : ZavSoftEdgeType(found - kSoftEdges);
    return hr;
}

HRESULT KVynSoftEdgeFormat::put_Type(ZavSoftEdgeType value)
{
    if (value == zavSoftEdgeTypeMixed)
        return E_INVALIDARG;
    // The bounds keep the index inside the table. Type 5 sets 25 points, and type 0 gives radius
    // 0, which removes the edges.
    return put_Radius(value > 0 && value < int(std::size(kSoftEdges)) ? kSoftEdges[value] : 0);
}

// ---- Reflection ----

#define REFLECTION(Name, accepted, read_, write_)                                                                      \
    EFFECT(KVynReflectionFormat, Name, float, accepted,                                                                \
        e.hasReflection() ? [](const ReflectionEffect &r) { return double(read_); }(*e.getReflection()) : 0,           \
        ReflectionEffect &r = reflectionFor(e); write_)

/// The effect to change; a shape without one gets the first of the gallery.
static ReflectionEffect &reflectionFor(EffectList &effects)
{
    // Needed so that one property can be set on its own: Size 50 on a plain shape applies look 0
    // and then changes only its end position to 0.5. The gallery must hold at least one look.
    if (!effects.hasReflection())
        reflections().apply(0, effects);
    return effects.mutableReflection();
}

REFLECTION(Transparency, value >= 0 && value <= 1, 1 - r.startOpacity, r.startOpacity = 1 - value)
REFLECTION(Size, value >= 0 && value <= 100, r.endPosition * 100, r.endPosition = value / 100)
REFLECTION(Offset, value >= 0 && isLength(value), r.distance / EmuPerPoint, r.distance = value * EmuPerPoint)
REFLECTION(Blur, value >= 0 && isLength(value), r.blurRadius / EmuPerPoint, r.blurRadius = value * EmuPerPoint)

static int reflectionTypeOf(const EffectList &effects)
{
    if (!effects.hasReflection())
        return zavReflectionTypeNone;
    // Looks count from 0 and types from 1, so look 2 answers 3.
    const int number = reflections().find(effects);
    return number < 0 ? int(zavReflectionTypeMixed) : number + 1;
}

// Type 0 removes the reflection and must not reach the gallery, where it would become index -1.
// The upper limit keeps the last type on the last look.
EFFECT(KVynReflectionFormat, Type, ZavReflectionType, value >= 0 && value <= reflections().count(), reflectionTypeOf(e),
    value ? reflections().apply(value - 1, e) : e.removeReflection())

HRESULT KVynShadowFormat::put_ForeColor(vynoldapi::ColorFormat *value)
{
    return put__ForeColor(value);
}
