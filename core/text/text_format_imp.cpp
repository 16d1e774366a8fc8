/*
 * Reads and writes the look of text: fill, outline, effects, colours and 3-D properties. The
 * character part works on an IKTextFont: getters take the fill, outline or effects from the font,
 * and setters usually change a copy and hand the whole back, so that the parts they do not touch
 * are kept. Shadow, glow and reflection share one effect list, read through shownEffects and
 * written through changeEffects. The 3-D part works on a text frame instead and mostly edits its
 * Scene3D and Shape3D through mutable references. Nothing is cached, so a call sees what the font
 * or frame holds at that moment.
 */
#include "core/text/text_format_imp.h"

#include "core/drawing/blip.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/format_imp.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"

#include <QVariant>

using namespace drawing;

// Visibility and 3-D checks answer -1 for true, so callers should test for non-zero instead of
// comparing with 1. _txt_setFillVisible likewise takes any non-zero number as yes.
constexpr int Yes = -1, No = 0;
// Lengths of the 3-D look are multiplied by this on writing and divided on reading: a depth of 3
// points is stored as 38100.
constexpr double EmuPerPoint = 12700;

// ----------------------------------------------------------------------------------------------------------------- fill

Fill Text_FillFormat_Imp::_txt_fill(IKTextFont *font)
{
    // Without a font this is a default Fill, so a getter such as _txt_getFillType still returns
    // S_OK with that fill's value, whereas _txt_setFill answers E_INVALIDARG.
    return font ? font->GetTextFill() : Fill();
}

Fill Text_FillFormat_Imp::_txt_gradientFill(IKTextFont *font)
{
    Fill fill = _txt_fill(font);
    // Only the returned copy is converted; the font keeps its fill until a caller passes the
    // result to _txt_setFill. A fill that is a gradient already skips setType and keeps its stops.
    if (fill.type() != FillGradient)
        fill.setType(FillGradient);
    return fill;
}

HRESULT Text_FillFormat_Imp::_txt_setFill(IKTextFont *font, const Fill &fill)
{
    return font ? font->SetTextFill(fill) : E_INVALIDARG;
}

HRESULT Text_FillFormat_Imp::_txt_getFillType(IKTextFont *font, QVariant &value)
{
    value = int(_txt_fill(font).type());
    return S_OK;
}

HRESULT Text_FillFormat_Imp::_txt_getFillVisible(IKTextFont *font, QVariant &value)
{
    const Fill fill = _txt_fill(font);
    // A null fill counts as visible, and only an explicit FillNone as hidden. A missing font leads
    // to a null fill and therefore also answers Yes.
    value = fill.isNull() || fill.type() != FillNone ? Yes : No;
    return S_OK;
}

HRESULT Text_FillFormat_Imp::_txt_setFillVisible(IKTextFont *font, const QVariant &value)
{
    if (!value.toInt())
        return _txt_setFill(font, Fill::No);
    // Switching on writes only if the fill is off now. Its former colour is gone by then, because
    // Fill::No replaced the whole fill, so a solid Text1 takes its place. A gradient or picture
    // that shows already stays as it is.
    return _txt_fill(font).type() == FillNone ? _txt_setFill(font, Fill(Color(Color::Text1))) : S_OK;
}

HRESULT Text_FillFormat_Imp::_txt_getPattern(IKTextFont *font, QVariant &value)
{
    value = int(_txt_fill(font).pattern());
    return S_OK;
}

HRESULT Text_FillFormat_Imp::_txt_setPattern(IKTextFont *font, const QVariant &value)
{
    Fill fill = _txt_fill(font);
    // This starts from the present fill instead of a new one, so whatever setType leaves of its
    // colours is written back together with the pattern.
    fill.setType(FillPattern);
    fill.setPattern(PresetPattern(value.toInt()));
    return _txt_setFill(font, fill);
}

HRESULT Text_FillFormat_Imp::_txt_getTransparency(IKTextFont *font, QVariant &value)
{
    value = Imp_Helper::_getTransparency(_txt_fill(font));
    return S_OK;
}

HRESULT Text_FillFormat_Imp::_txt_getBlipAtom(IKTextFont *font, QVariant &value)
{
    IKBlipAtom *atom = _txt_fill(font).blip().blipAtom();
    // The pointer travels as a 64-bit number that _txt_setBlipAtom casts back, so it means
    // something only within this process. The number holds no reference; whoever stores it has to
    // keep the atom alive by other means. Without a picture the value is 0 and the call fails.
    value = qlonglong(reinterpret_cast<intptr_t>(atom));
    return atom ? S_OK : E_FAIL;
}

HRESULT Text_FillFormat_Imp::_txt_setBlipAtom(IKTextFont *font, const QVariant &value)
{
    // A new fill is built and the font's old one is not read, so nothing of a former colour,
    // gradient or picture setting carries over.
    Fill fill(FillPicture);
    fill.mutableBlip().setBlipAtom(reinterpret_cast<IKBlipAtom *>(intptr_t(value.toLongLong())));
    fill.setStretched(true);
    return _txt_setFill(font, fill);
}

HRESULT Text_FillFormat_Imp::_txt_getBlipName(IKTextFont *font, QVariant &value)
{
    const IKBlipAtom *atom = _txt_fill(font).blip().blipAtom();
    // Unlike in _txt_getBlipAtom, a fill without a picture is no failure here: the name is empty
    // and the result S_OK.
    value = atom ? atom->fileName() : QString();
    return S_OK;
}

// ----------------------------------------------------------------------------------------------------------------- line

Outline Text_LineFormat_Imp::_txt_line(IKTextFont *font)
{
    return font ? font->GetTextOutline() : Outline();
}

Outline Text_LineFormat_Imp::_txt_line_self(IKTextFont *font)
{
    // This takes the raw property from GetPropSelf, where _txt_line asks GetTextOutline, and
    // copies the Outline out of its holder. If the property is not there, a default Outline comes
    // back.
    auto *own = font ? reinterpret_cast<const DlOutline *>(font->GetPropSelf(Chp::Outline)) : nullptr;
    return own ? own->inner() : Outline();
}

HRESULT Text_LineFormat_Imp::_txt_setLine(IKTextFont *font, const Outline &line)
{
    return font ? font->SetTextOutline(line) : E_INVALIDARG;
}

Fill Text_LineFormat_Imp::_txt_lineGradient(IKTextFont *font)
{
    // The outline's fill comes back whatever its type; unlike _txt_gradientFill, nothing is
    // converted to a gradient.
    return _txt_line(font).fill();
}

HRESULT Text_LineFormat_Imp::_txt_setLineGradient(IKTextFont *font, const Fill &fill)
{
    // SetTextOutline takes a complete outline, so the present one is read first. Starting from an
    // empty Outline would lose the line's other settings whenever its fill type, pattern or colour
    // changes.
    Outline line = _txt_line(font);
    line.setFill(fill);
    return _txt_setLine(font, line);
}

HRESULT Text_LineFormat_Imp::_txt_get_FillType(IKTextFont *font, QVariant &value)
{
    value = int(_txt_lineGradient(font).type());
    return S_OK;
}

HRESULT Text_LineFormat_Imp::_txt_set_FillType(IKTextFont *font, const QVariant &value)
{
    Fill fill = _txt_lineGradient(font);
    // The number is cast as it stands, so callers have to pass a value of FillType.
    fill.setType(FillType(value.toInt()));
    return _txt_setLineGradient(font, fill);
}

HRESULT Text_LineFormat_Imp::_txt_get_Pattern(IKTextFont *font, QVariant &value)
{
    value = int(_txt_lineGradient(font).pattern());
    return S_OK;
}

HRESULT Text_LineFormat_Imp::_txt_set_Pattern(IKTextFont *font, const QVariant &value)
{
    Fill fill = _txt_lineGradient(font);
    fill.setType(FillPattern);
    fill.setPattern(PresetPattern(value.toInt()));
    return _txt_setLineGradient(font, fill);
}

// -------------------------------------------------------------------------------------------------------------- effects

/// The holder that the font reads from; valid as long as the font keeps its effects.
static const EffectList *shownEffects(IKTextFont *font)
{
    // GetPropA gives a bare value, so whatever is stored under Chp::Effects has to be a
    // DlEffectList. A holder without an inner list is treated like no effects at all, which leaves
    // callers a single null check.
    const auto *holder = font ? reinterpret_cast<const DlEffectList *>(font->GetPropA(Chp::Effects, nullptr)) : nullptr;
    return holder && holder->hasInner() ? &holder->inner() : nullptr;
}

/// The font's own effects for writing: a holder that nobody shares yet.
static EffectList &ownEffects(IKTextFont *font)
{
    const EffectList *shown = shownEffects(font);
    // The shown list is copied, or the default one taken, so that edits through the returned
    // reference do not reach others who use the old holder.
    DlEffectList *holder = DlEffectList::NewInstance(shown ? *shown : EffectList::defaultEffect());
    font->SetPropA(Chp::Effects, reinterpret_cast<ZVALUE>(holder), 0);
    // The reference from NewInstance is given up only after the font has been handed the holder.
    // From here on the font's hold keeps the returned list alive, so the order of these two calls
    // matters.
    holder->Release();
    return const_cast<EffectList &>(holder->inner());
}

// Reads the effect list, lets `change` edit it and writes it back whole, so a new glow leaves the
// shadow and reflection in place. `change` runs only with a font, and a null list is swapped for
// the default one first, so it can use the mutable members at once.
template <class Change>
static HRESULT changeEffects(IKTextFont *font, Change change)
{
    if (!font)
        return E_INVALIDARG;
    EffectList effects = font->GetTextEffects();
    if (effects.isNull())
        effects = EffectList::defaultEffect();
    change(effects);
    return font->SetTextEffects(effects);
}

// The pointer leads into the list the font holds and is not a copy: use it at once and do not keep
// it across a write of effects. It is null if the font, its effects or this kind of shadow is
// missing.
const OuterShadowEffect *Text_ShadowFormat_Imp::textOuterShadowEffect(IKTextFont *font)
{
    const EffectList *effects = shownEffects(font);
    return effects ? effects->getOuterShadow() : nullptr;
}

const InnerShadowEffect *Text_ShadowFormat_Imp::textInnerShadowEffect(IKTextFont *font)
{
    const EffectList *effects = shownEffects(font);
    return effects ? effects->getInnerShadow() : nullptr;
}

const PresetShadowEffect *Text_ShadowFormat_Imp::textPresetShadowEffect(IKTextFont *font)
{
    const EffectList *effects = shownEffects(font);
    return effects ? effects->getPresetShadow() : nullptr;
}

HRESULT Text_ShadowFormat_Imp::setTextOuterShadowEffect(IKTextFont *font, const OuterShadowEffect &effect)
{
    return changeEffects(font, [&](EffectList &effects) { effects.setOuterShadow(effect); });
}

HRESULT Text_ShadowFormat_Imp::setTextInnerShadowEffect(IKTextFont *font, const InnerShadowEffect &effect)
{
    return changeEffects(font, [&](EffectList &effects) { effects.setInnerShadow(effect); });
}

HRESULT Text_ShadowFormat_Imp::setTextPresetShadowEffect(IKTextFont *font, const PresetShadowEffect &effect)
{
    return changeEffects(font, [&](EffectList &effects) { effects.setPresetShadow(effect); });
}

/// Reads a member from whichever shadow there is.
template <class Read>
static HRESULT readShadow(IKTextFont *font, QVariant &value, Read read)
{
    // The outer shadow wins if both kinds are there. A preset shadow is not looked at, so a text
    // with nothing else answers E_FAIL and `value` stays untouched.
    if (const auto *outer = Text_ShadowFormat_Imp::textOuterShadowEffect(font))
        value = read(*outer);
    else if (const auto *inner = Text_ShadowFormat_Imp::textInnerShadowEffect(font))
        value = read(*inner);
    else
        return E_FAIL;
    return S_OK;
}

/// Writes it; without a shadow one is made.
template <class Write>
static HRESULT writeShadow(IKTextFont *font, Write write)
{
    return changeEffects(font, [&](EffectList &effects) {
        // This matches the choice in readShadow, so a get after a put reads the shadow that was
        // just written: the inner one is changed only if it stands alone, and the outer one in all
        // other cases.
        if (effects.hasInnerShadow() && !effects.hasOuterShadow())
            write(effects.mutableInnerShadow());
        else
            write(effects.mutableOuterShadow());
    });
}

// Makes a getter and a setter for each name. `read` and `write` are pasted into generic lambdas,
// so they have to compile for outer and inner shadows alike, and can use `shadow` and, in the
// setter, `value`. Alignment and size concern the outer shadow only and are therefore written out
// by hand below.
#define SHADOW(Name, read, write)                                                                                      \
    HRESULT Text_ShadowFormat_Imp::_get_TextShadow##Name(IKTextFont *font, QVariant &value)                            \
    {                                                                                                                  \
        return readShadow(font, value, [](const auto &shadow) { return read; });                                       \
    }                                                                                                                  \
    HRESULT Text_ShadowFormat_Imp::_put_TextShadow##Name(IKTextFont *font, const QVariant &value)                      \
    {                                                                                                                  \
        return writeShadow(font, [&](auto &shadow) { write; });                                                        \
    }
// Angles are degrees on the outside and a PositiveFixedAngle inside. Transparency passes the
// colour's opacity through despite its name: putting 0.25 stores an opacity of 0.25, which lets
// three quarters of the background through.
SHADOW(Angle, shadow.direction.degree(), shadow.direction = PositiveFixedAngle(Angle::fromDegree(value.toDouble())))
SHADOW(Distance, shadow.distance, shadow.distance = value.toDouble())
SHADOW(BlurRadius, shadow.blurRadius, shadow.blurRadius = value.toDouble())
SHADOW(Transparency, float(shadow.color.opacity()), shadow.color.setOpacity(value.toDouble()))
#undef SHADOW

HRESULT Text_ShadowFormat_Imp::_get_TextShadowAlignment(IKTextFont *font, QVariant &value)
{
    const OuterShadowEffect *shadow = textOuterShadowEffect(font);
    // The value is filled in even though the call fails without an outer shadow, so callers that
    // ignore the result still get a valid alignment.
    value = shadow ? int(shadow->alignment) : int(AlignBottom);
    return shadow ? S_OK : E_FAIL;
}

HRESULT Text_ShadowFormat_Imp::_put_TextShadowAlignment(IKTextFont *font, const QVariant &value)
{
    // This goes to the outer shadow even if the text has only an inner one. An outer shadow is
    // then made beside it, and readShadow prefers that one from then on.
    return changeEffects(font,
        [&](EffectList &effects) { effects.mutableOuterShadow().alignment = RectangleAlignment(value.toInt()); });
}

HRESULT Text_ShadowFormat_Imp::_get_TextShadowDefaultSize(IKTextFont *font, QVariant &value)
{
    const OuterShadowEffect *shadow = textOuterShadowEffect(font);
    // Percent outside, a factor inside: a scale of 1.02 reads as 102. Only the horizontal scale is
    // reported, while the setter gives both directions the same one, so a shadow with unequal
    // scales becomes even once it is written.
    value = shadow ? shadow->horizontalScale * 100 : 100.0;
    return shadow ? S_OK : E_FAIL;
}

HRESULT Text_ShadowFormat_Imp::_put_TextShadowDefaultSize(IKTextFont *font, const QVariant &value)
{
    return changeEffects(font, [&](EffectList &effects) {
        OuterShadowEffect &shadow = effects.mutableOuterShadow();
        shadow.horizontalScale = shadow.verticalScale = value.toDouble() / 100;
    });
}

const GlowEffect *Text_GlowFormat_Imp::textGlowEffect(IKTextFont *font)
{
    const EffectList *effects = shownEffects(font);
    return effects ? effects->getGlow() : nullptr;
}

// The font gets its own copy of the effects as soon as this is called, even if the caller then
// changes nothing. There has to be a font, since a reference cannot stand for a missing one, and
// the reference must not be used after the effects are set again.
GlowEffect &Text_GlowFormat_Imp::mutableTextGlowEffect(IKTextFont *font)
{
    return ownEffects(font).mutableGlow();
}

HRESULT Text_GlowFormat_Imp::setTextGlowEffect(IKTextFont *font, const GlowEffect &effect)
{
    return changeEffects(font, [&](EffectList &effects) { effects.setGlow(effect); });
}

HRESULT Text_GlowFormat_Imp::_removeTextGlow(IKTextFont *font)
{
    // Removal writes the list back too, so a font without effects is given an explicit list here.
    return changeEffects(font, [](EffectList &effects) { effects.removeGlow(); });
}

HRESULT Text_GlowFormat_Imp::_get_TextGlowTransparency(IKTextFont *font, QVariant &value)
{
    const GlowEffect *glow = textGlowEffect(font);
    // Without a glow the value is full opacity, together with E_FAIL.
    value = glow ? float(glow->color.opacity()) : 1.f;
    return glow ? S_OK : E_FAIL;
}

HRESULT Text_GlowFormat_Imp::_put_TextGlowTransparency(IKTextFont *font, const QVariant &value)
{
    return changeEffects(font, [&](EffectList &effects) { effects.mutableGlow().color.setOpacity(value.toDouble()); });
}

const ReflectionEffect *Text_ReflectionFormat_Imp::textReflectionEffect(IKTextFont *font)
{
    const EffectList *effects = shownEffects(font);
    return effects ? effects->getReflection() : nullptr;
}

ReflectionEffect &Text_ReflectionFormat_Imp::mutableTextReflectionEffect(IKTextFont *font)
{
    return ownEffects(font).mutableReflection();
}

// Nine kinds: three lengths of the mirrored part, each at three distances.
constexpr double kMirrorEnds[] = { 0.35, 0.55, 0.9 };
// A type splits into both tables: type - 1 modulo 3 picks the end, and divided by 3 the distance.
// Type 5 gives index 4, so the end is 0.55 (4 % 3 = 1) and the distance 50800 (4 / 3 = 1).
constexpr double kMirrorDistances[] = { 0, 50800, 101600 };

HRESULT Text_ReflectionFormat_Imp::_get_TextReflectionType(IKTextFont *font, QVariant &value)
{
    const ReflectionEffect *mirror = textReflectionEffect(font);
    value = 0;
    // Having no reflection is type 0 and no failure, and putting 0 removes the reflection again.
    if (!mirror)
        return S_OK;
    // Picks the closest step by comparing with the midpoints, 0.45 and 0.725 for ends, 25400 and
    // 76200 for distances. A mirror with other numbers thus still gets a type: end 0.6 and
    // distance 30000 give 1 + 1 + 3 * 1 = 5. The steps have to stay in ascending order for this.
    auto nearest = [](const double (&steps)[3], double v) {
        return v < (steps[0] + steps[1]) / 2 ? 0 : v < (steps[1] + steps[2]) / 2 ? 1 : 2;
    };
    value = 1 + nearest(kMirrorEnds, mirror->endPosition) + 3 * nearest(kMirrorDistances, mirror->distance);
    return S_OK;
}

HRESULT Text_ReflectionFormat_Imp::_put_TextReflectionType(IKTextFont *font, const QVariant &value)
{
    const int type = value.toInt();
    // Other numbers have to be refused before the tables are used: type 10 would ask for distance
    // 9 / 3 = 3, past the last index 2.
    if (type < 0 || type > 9)
        return E_INVALIDARG;
    return changeEffects(font, [type](EffectList &effects) {
        if (!type) {
            effects.removeReflection();
            return;
        }
        // This starts from a new effect, so details of an earlier reflection are not kept; the
        // nine types differ only in end position and distance. The vertical scale of -1 turns the
        // copy upside down, and the direction of 90 degrees moves it downwards.
        ReflectionEffect mirror;
        mirror.blurRadius = 6350;
        mirror.startOpacity = 0.5;
        mirror.endOpacity = 0.003;
        mirror.endPosition = kMirrorEnds[(type - 1) % 3];
        mirror.distance = kMirrorDistances[(type - 1) / 3];
        mirror.direction = PositiveFixedAngle(90 * Angle::PerDegree);
        mirror.verticalScale = -1;
        mirror.alignment = AlignBottomLeft;
        mirror.rotateWithShape = false;
        effects.setReflection(mirror);
    });
}

// --------------------------------------------------------------------------------------------------------------- colour

HRESULT Text_ColorFormat_imp::setColor(IKTextFont *font, int kind, int index, const Color &color)
{
    if (!font)
        return E_INVALIDARG;
    // Callers pass these as plain numbers, so their order must not change. Numbers 8 and 9 are
    // left out because they belong to the 3-D look of the frame and are handled by setColorByFrm.
    enum { ForeColor, BackColor, LineFore, LineBack, FillStop, LineStop, Shadow, Glow, Underline = 10, Highlight = 11 };
    // Recolours one part of a fill, for the text and its outline alike, and returns the result
    // without writing it. A null Fill tells the caller that the stop index fits nothing, and
    // nothing is then stored.
    auto change = [&](Fill fill, int part) {
        if (part == FillStop) {
            GradientStops stops = fill.stops();
            if (index < 0 || index >= stops.size())
                return Fill();
            stops[index].color = color;
            fill.setStops(stops);
        } else if (part == BackColor) {
            fill.setBackgroundColor(color);
        } else if (fill.type() == FillSolid || fill.type() == FillPattern) {
            fill.setColor(color);
        } else {
            // Other fills, such as gradients and pictures, have no single foreground colour, so a
            // solid fill replaces them entirely.
            fill = Fill(color);
        }
        return fill;
    };
    switch (kind) {
    case ForeColor:
    case BackColor:
    case FillStop: {
        const Fill fill = change(font->GetTextFill(), kind);
        return fill.isNull() ? E_INVALIDARG : font->SetTextFill(fill);
    }
    case LineFore:
    case LineBack:
    case LineStop: {
        Outline line = font->GetTextOutline();
        // The line kinds are mapped to those of the text fill, so that `change` has to tell only
        // three parts apart.
        const Fill fill = change(line.fill(), kind == LineFore ? ForeColor : kind == LineBack ? BackColor : FillStop);
        if (fill.isNull())
            return E_INVALIDARG;
        line.setFill(fill);
        return font->SetTextOutline(line);
    }
    case Shadow:
        return writeShadow(font, [&](auto &shadow) { shadow.color = color; });
    case Glow:
        return changeEffects(font, [&](EffectList &effects) { effects.mutableGlow().color = color; });
    case Underline: {
        TextUnderlineFill underline;
        underline.fill = Fill(color);
        auto *holder = DlTextUnderlineFill::NewInstance(underline);
        // The result is kept until the reference from NewInstance has been released, which has to
        // happen whether or not the font accepted the property. The highlight below follows the
        // same order.
        const HRESULT hr = font->SetPropA(Chp::UnderlineFill, reinterpret_cast<ZVALUE>(holder), 0);
        holder->Release();
        return hr;
    }
    case Highlight: {
        auto *holder = DlFill::NewInstance(Fill(color));
        const HRESULT hr = font->SetPropA(Chp::Highlight, reinterpret_cast<ZVALUE>(holder), 0);
        holder->Release();
        return hr;
    }
    default:
        return E_INVALIDARG;
    }
}

HRESULT Text_ColorFormat_imp::setColorByFrm(AbstractShape *shape, int kind, const Color &color)
{
    enum { Extrusion = 8, Contour = 9 };
    AbstractTextFrameProperty *frame = shape ? shape->textFrameProperty() : nullptr;
    // A missing shape and a shape without a text frame property both end here with E_FAIL, while
    // an unknown kind gives E_INVALIDARG.
    if (!frame)
        return E_FAIL;
    if (kind == Extrusion)
        frame->mutableShape3DProperties().setExtrusionColor(color);
    else if (kind == Contour)
        frame->mutableShape3DProperties().setContourColor(color);
    else
        return E_INVALIDARG;
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------------ 3-D

using Frame = AbstractTextFrameProperty;

// This and _txt3DProperties accept a null frame and answer with defaults. The other functions of
// this class use the frame unchecked, so their callers have to make sure there is one.
Scene3D Text_ThreeDFormat_Imp::_txtScene3D(Frame *frame)
{
    return frame ? frame->textFrameScene3D() : Scene3D();
}

Shape3D Text_ThreeDFormat_Imp::_txt3DProperties(Frame *frame)
{
    return frame ? frame->shape3DProperties() : Shape3D();
}

Shape3D &Text_ThreeDFormat_Imp::_txtMutable3DProperties(Frame *frame)
{
    return frame->mutableShape3DProperties();
}

HRESULT Text_ThreeDFormat_Imp::_txt_setScene3D(Frame *frame, const Scene3D &scene)
{
    frame->setTextFrameScene3D(scene);
    return S_OK;
}

HRESULT Text_ThreeDFormat_Imp::_txt_set3DProperties(Frame *frame, const Shape3D &shape)
{
    frame->setShape3DProperties(shape);
    return S_OK;
}

HRESULT Text_ThreeDFormat_Imp::_txt_has3dProp(Frame *frame, QVariant &value)
{
    const Shape3D shape = frame->shape3DProperties();
    // Any one of these makes the text count as 3-D. A material or a distance from the ground alone
    // does not.
    const bool has = shape.extrusionHeight() > 0 || shape.contourWidth() > 0 || shape.hasTopBevel()
        || shape.hasBottomBevel() || has3DRotFlip(frame->textFrameScene3D());
    value = has ? Yes : No;
    return S_OK;
}

HRESULT Text_ThreeDFormat_Imp::_txt_reset(Frame *frame, const QVariant &value)
{
    // Both halves have to go, because _txt_has3dProp looks at both: with only the shape reset, a
    // turned scene would still count as 3-D.
    frame->resetShape3DProperties();
    return _txt_removeScene3D(frame, value);
}

HRESULT Text_ThreeDFormat_Imp::_txt_removeScene3D(Frame *frame, const QVariant &)
{
    frame->resetTextFrameScene3D();
    return S_OK;
}

HRESULT Text_ThreeDFormat_Imp::_txt_removeBevelTop(Frame *frame, const QVariant &)
{
    frame->mutableShape3DProperties().removeTopBevel();
    return S_OK;
}

HRESULT Text_ThreeDFormat_Imp::_txt_removeBevelBottom(Frame *frame, const QVariant &)
{
    frame->mutableShape3DProperties().removeBottomBevel();
    return S_OK;
}

static Bevel bevelOf(const Shape3D &shape, bool top)
{
    return top ? shape.topBevel() : shape.bottomBevel();
}

template <class Change>
static void changeBevel(Shape3D &shape, bool top, Change change)
{
    // Bevels are read and set by value, so the change is made on a copy that is stored afterwards.
    // Setting only the type this way keeps the bevel's width and height.
    Bevel bevel = bevelOf(shape, top);
    change(bevel);
    if (top)
        shape.setTopBevel(bevel);
    else
        shape.setBottomBevel(bevel);
}

// Name, what a getter reads from `look`, what a setter does with `look` and `value`.
#define ACCESS(Name, Look, getter, mutableGetter, read, write)                                                         \
    HRESULT Text_ThreeDFormat_Imp::_txt_get_##Name(Frame *frame, QVariant &value)                                      \
    {                                                                                                                  \
        const Look look = frame->getter();                                                                             \
        value = read;                                                                                                  \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Text_ThreeDFormat_Imp::_txt_put_##Name(Frame *frame, const QVariant &value)                                \
    {                                                                                                                  \
        Look &look = frame->mutableGetter();                                                                           \
        write;                                                                                                         \
        return S_OK;                                                                                                   \
    }
// Getters work on a const copy and setters on the frame's own object, so `write` has to act on
// `look` itself. A comma outside parentheses in either expression would split it into two macro
// arguments.
#define SHAPE(Name, read, write) ACCESS(Name, Shape3D, shape3DProperties, mutableShape3DProperties, read, write)
// Putting 2.5 stores 2.5 * 12700 = 31750, and the getter divides that back to 2.5.
#define POINTS(Name, getter, setter)                                                                                   \
    SHAPE(Name, float(look.getter() / EmuPerPoint), look.setter(value.toDouble() * EmuPerPoint))
// Here `read` is the name of a function that takes a Bevel, such as insetOf, and `write` a
// statement on the copy `bevel` that changeBevel provides.
#define BEVEL(Name, top, read, write)                                                                                  \
    SHAPE(Name, read(bevelOf(look, top)), changeBevel(look, top, [&](Bevel &bevel) { write; }))

static int typeOf(const Bevel &bevel)
{
    return bevel.preset;
}
static float insetOf(const Bevel &bevel)
{
    return float(bevel.width / EmuPerPoint);
}
static float depthOf(const Bevel &bevel)
{
    return float(bevel.height / EmuPerPoint);
}

// Depth is the height of the extrusion, whereas DistanceFromGround is what Shape3D calls
// shapeDepth; the two are easily confused.
POINTS(Depth, extrusionHeight, setExtrusionHeight)
POINTS(ContourWidth, contourWidth, setContourWidth)
POINTS(DistanceFromGround, shapeDepth, setShapeDepth)
SHAPE(PresetMaterial, int(look.presetMaterialType()), look.setPresetMaterialType(PresetMaterialType(value.toInt())))
BEVEL(BevelTopType, true, typeOf, bevel.preset = PresetBevelType(value.toInt()))
BEVEL(BevelTopInset, true, insetOf, bevel.width = value.toDouble() * EmuPerPoint)
BEVEL(BevelTopDepth, true, depthOf, bevel.height = value.toDouble() * EmuPerPoint)
BEVEL(BevelBottomType, false, typeOf, bevel.preset = PresetBevelType(value.toInt()))
BEVEL(BevelBottomInset, false, insetOf, bevel.width = value.toDouble() * EmuPerPoint)
BEVEL(BevelBottomDepth, false, depthOf, bevel.height = value.toDouble() * EmuPerPoint)

#define SCENE(Name, read, write) ACCESS(Name, Scene3D, textFrameScene3D, mutableTextFrameScene3D, read, write)
#define TURN(Name, getter, setter, member)                                                                             \
    SCENE(Name, float(Angle(look.getter().member).degree()), Rotation turn = look.getter();                            \
          turn.member = Angle::fromDegree(value.toDouble()); look.setter(turn))

SCENE(CameraType, int(look.cameraType()), look.setCameraType(PrsetCameraType(value.toInt())))
SCENE(FieldOfViewAngle, float(look.fieldOfView().degree()),
    look.setFieldOfView(PositiveFixedAngle(Angle::fromDegree(value.toDouble()))))
TURN(RotationX, cameraRotation, setCameraRotation, latitude)
TURN(RotationY, cameraRotation, setCameraRotation, longitude)
TURN(RotationZ, cameraRotation, setCameraRotation, revolution)
TURN(LightAngle, lightRotation, setLightRotation, revolution)
SCENE(LightRigDir, int(look.lightDirection()), look.setLightDirection(LightRigDirection(value.toInt())))
SCENE(PresetLighting, int(look.lightType()), look.setLightType(LightRigType(value.toInt())))
