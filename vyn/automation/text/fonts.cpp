/*
 * Gives scripts the font of a piece of text, through one template for two interfaces and further
 * members for each. Getters go through the runs and answer what they share, or a sign that they
 * differ. Setters check the value first and then change the text inside changeText, so a refused
 * value makes no step. Switches, numbers and names each have a pair of helpers, and macros spell
 * out the members on top of them. Colours, lines and effects are objects of their own that work on
 * the same text, and the decorative looks at the end combine runs and frames.
 */
#include "vyn/automation/text/fonts.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/text/font_info.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/text_ids.h"
#include "core/text/word_art.h"
#include "vyn/automation/shapes/formats/effect_formats.h"
#include "vyn/automation/shapes/formats/fill_format.h"
#include "vyn/automation/shapes/formats/line_format.h"
#include "vyn/automation/text/common_values.h"

using namespace oldapi;
using zbase::tv_stdptr;

constexpr const char *ApiName = "KApiTextFont";
constexpr float Hundred = 100;
// Both live in one property, where the sign tells raised from lowered text.
constexpr int Raised = 30, Lowered = -25; // per cent of the size

// Has to run before the other members, since they work on m_text. The parent may be null.
template <class I> void KApiTextFont<I>::init(IKCoreObject *parent, const TextTarget &text)
{
    m_text = text;
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

#define MEMBER template <class I> HRESULT KApiTextFont<I>

// ---- Switches ----

MEMBER::getFlag(TriState *result, const TextFlag &flag) const
{
    // Runs are compared by the switch and not by the stored number: raised by 30 and raised by 40
    // are both simply "on" where only the sign counts.
    return commonOfRuns(
        m_text, result, [&](IKTextFont *font) { return triState(flag.isOn(charProperty(font, flag.property))); });
}

MEMBER::putFlag(const char *method, TriState value, const TextFlag &flag)
{
    // Who means an offset of another size has a member for that.
    if (flag.meaning == TextFlag::SameSign && value != 0 && std::abs(int(value)) != 1 && value != oldapi::zavTriStateToggle)
        return E_INVALIDARG;
    return changeText(
        m_text, this, { ApiName, method, m_step },
        [&] {
            return m_text.changeRuns([&](IKTextFont *font, const TextPiece &run) {
                // Read from the run's own font; the one handed in receives the change.
                const int now = charProperty(run.font().get(), flag.property);
                // "Differs" as a value means that each run keeps its state, which is written to it
                // explicitly.
                if (value == MixedCode)
                    return font->SetPropA(flag.property, ZVALUE(now), 1);
                // Of properties with several codes only the own one is taken away.
                const bool isOn = flag.isOn(now);
                // Codes 1 and 2 of Chp::Strike are single and double. Switching StrikeThrough off
                // in a run with 2 finds it not on, so 2 is written back and the double line stays.
                // Switching DoubleStrikeThrough off there writes 0.
                const int off = flag.meaning == TextFlag::Exactly && !isOn ? now : 0;
                // The state of the run itself goes into the decision, so a toggle is settled run
                // by run and not once for the whole text.
                return font->SetPropA(flag.property, ZVALUE(wantedState(value, isOn) ? flag.on : off), 1);
            });
        },
        value);
}

// Writes a getter and a setter from one description, so that both judge a switch alike. Class
// includes the return type, as MEMBER does, and the remaining arguments fill a TextFlag in the
// order of its fields.
#define FLAG(Class, Name, ...)                                                                                         \
    Class::get_##Name(ZavTriState *result)                                                                             \
    {                                                                                                                  \
        return this->getFlag(result, TextFlag { __VA_ARGS__ });                                                        \
    }                                                                                                                  \
    Class::put_##Name(ZavTriState value)                                                                               \
    {                                                                                                                  \
        return this->putFlag("put_" #Name, value, TextFlag { __VA_ARGS__ });                                           \
    }
// Switches that share a property replace each other. Subscript writes -25 where Superscript had
// 30, and Allcaps writes 2 over the 1 of Smallcaps.
FLAG(MEMBER, Bold, Chp::Bold)
FLAG(MEMBER, Italic, Chp::Italic)
FLAG(MEMBER, Underline, Chp::Underline, TxUnderlineSingle)
FLAG(MEMBER, Subscript, Chp::Position, Lowered, TextFlag::SameSign)
FLAG(MEMBER, Superscript, Chp::Position, Raised, TextFlag::SameSign)
FLAG(HRESULT KVFont, Emboss, Chp::Emboss)
FLAG(HRESULT KVFont, AutoRotateNumbers, Chp::AutoRotateNumbers)
FLAG(HRESULT KVFont2, AutorotateNumbers, Chp::AutoRotateNumbers)
FLAG(HRESULT KVFont2, Equalize, Chp::NormalizeHeight)
FLAG(HRESULT KVFont2, StrikeThrough, Chp::Strike, 1, TextFlag::Exactly)
FLAG(HRESULT KVFont2, DoubleStrikeThrough, Chp::Strike, 2, TextFlag::Exactly)
FLAG(HRESULT KVFont2, Smallcaps, Chp::Capitals, 1, TextFlag::Exactly)
FLAG(HRESULT KVFont2, Allcaps, Chp::Capitals, 2, TextFlag::Exactly)

MEMBER::get_Shadow(TriState *result)
{
    // The font is asked by a method of its own, as a shadow can't be read here as a plain
    // property.
    return commonOfRuns(m_text, result, [](IKTextFont *font) {
        int on = 0;
        font->GetShadow(&on);
        return triState(on);
    });
}

MEMBER::put_Shadow(TriState value)
{
    return changeText(
        m_text, this, { ApiName, "put_Shadow", m_step },
        [&] {
            return m_text.changeRuns([&](IKTextFont *font, const TextPiece &run) {
                int on = 0;
                // The shadow is switched in the run's font, and the effects that result are then
                // given to the font being changed. The order matters: the state has to be read
                // before it is switched, and the effects fetched after that.
                const tv_stdptr<KTextFontBase> shown = run.font();
                shown->GetShadow(&on);
                shown->SetShadow(wantedState(value, on));
                // The plain property is set to 0, so that the shadow comes from the effects alone.
                font->SetPropA(Chp::Shadow, 0, 1);
                return font->SetTextEffects(shown->GetTextEffects());
            });
        },
        value);
}

// ---- Numbers ----

MEMBER::getNumber(float *result, uint32_t property, float unit) const
{
    // Properties are whole numbers, and the unit turns them into what scripts see: 30 with a unit
    // of 100 answers 0.3.
    return commonOfRuns(m_text, result, [=](IKTextFont *font) { return charProperty(font, property) / unit; });
}

// Callers do the checking and converting. The number stored is what the text gets; the value only
// goes along to changeText as the script gave it.
MEMBER::put(const char *method, uint32_t property, int stored, float value)
{
    return changeText(
        m_text, this, { ApiName, method, m_step },
        [&] {
            return m_text.changeFonts(
                [=](IKTextFont *font, const TextPiece &) { return font->SetPropA(property, ZVALUE(stored), 1); });
        },
        value);
}

MEMBER::get_Size(float *result)
{
    return commonOfRuns(m_text, result, [](IKTextFont *font) {
        int size = 0;
        font->GetSize(&size);
        // Sizes are kept in twips, 20 to a point, so 210 answers 10.5.
        return size / TwipsPerPoint;
    });
}

MEMBER::put_Size(float value)
{
    // Written as a negation because each comparison with NaN is false; "value <= 0" would let it
    // through.
    if (!(value > 0)) // nor what is no number
        return E_INVALIDARG;
    return changeText(
        m_text, this, { ApiName, "put_Size", m_step },
        [&] { return IKFontInfo(m_text).SetFontSize(double(value), AtCaret::Typing); }, value);
}

MEMBER::get_BaselineOffset(float *result)
{
    return getNumber(result, Chp::Position, Hundred);
}

MEMBER::put_BaselineOffset(float value)
{
    // The offset is a share of the size, from -1 to 1. 0.3 is stored as 30, the same as
    // Superscript, and -0.25 as -25, the same as Subscript. NaN fails the comparison and is
    // refused.
    return std::abs(value) <= 1 ? put("put_BaselineOffset", Chp::Position, qRound(value * Hundred), value)
                                : E_INVALIDARG;
}

constexpr float MostSpacing = 4000; // points, as files hold it

// Distances are kept in hundredths of a point: 1.5 becomes 150, and the greatest, 4000, becomes
// 400000. Values out of range are refused and not moved to the limit, NaN among them.
#define DISTANCE(Name, property, least)                                                                                \
    HRESULT KVFont2::get_##Name(float *result)                                                                         \
    {                                                                                                                  \
        return getNumber(result, property, Hundred);                                                                   \
    }                                                                                                                  \
    HRESULT KVFont2::put_##Name(float value)                                                                           \
    {                                                                                                                  \
        return value >= least && value <= MostSpacing ? put("put_" #Name, property, qRound(value * Hundred), value)    \
                                                      : E_INVALIDARG;                                                  \
    }
// Kerning starts from 0, while spacing may be negative and draw the letters together.
DISTANCE(Kerning, Chp::Kerning, 0)
DISTANCE(Spacing, Chp::Spacing, -MostSpacing)

/// What differs behind it doesn't count.
static HRESULT codeOfFirst(const TextTarget &text, int32_t *result, uint32_t property)
{
    if (!result)
        return E_INVALIDARG;
    // Tells a text without runs, which fails, from one whose first run was read.
    bool isFound = false;
    const HRESULT hr = text.readRuns([&](IKTextFont *font, const TextPiece &) {
        *result = charProperty(font, property);
        // S_FALSE ends the reading after the first run. If that one has 2 and the next has 0, the
        // answer is 2, whereas the switches for the same property would say that the runs differ.
        isFound = true;
        return S_FALSE;
    });
    return FAILED(hr) ? hr : isFound ? S_OK : E_FAIL;
}

// Codes other than 1 and 2 take the property away, so 5 works like 0. Only MixedCode is refused.
#define CODE(Name, property)                                                                                           \
    HRESULT KVFont2::get_##Name(int32_t *result)                                                                       \
    {                                                                                                                  \
        return codeOfFirst(m_text, result, property);                                                                  \
    }                                                                                                                  \
    HRESULT KVFont2::put_##Name(int32_t value)                                                                         \
    {                                                                                                                  \
        return value != MixedCode ? put("put_" #Name, property, value == 1 || value == 2 ? value : 0, float(value))    \
                                  : E_INVALIDARG;                                                                      \
    }
CODE(Strike, Chp::Strike)
CODE(Caps, Chp::Capitals)

/// By the numbers that scripts use.
constexpr int kUnderlines[] = { TxUnderlineNone, TxUnderlineWords, TxUnderlineSingle, TxUnderlineDouble,
    TxUnderlineHeavy, TxUnderlineDotted, TxUnderlineDottedHeavy, TxUnderlineDash, TxUnderlineDashHeavy,
    TxUnderlineDashLong, TxUnderlineDashLongHeavy, TxUnderlineDotDash, TxUnderlineDotDashHeavy, TxUnderlineDotDotDash,
    TxUnderlineDotDotDashHeavy, TxUnderlineWave, TxUnderlineWaveHeavy, TxUnderlineWaveDouble };

HRESULT KVFont2::get_UnderlineStyle(int32_t *result)
{
    // Answers the position in the table, so a double line is 3. Underlines that the table lacks
    // answer 0 like none at all, and since runs are compared after that, the two count as equal.
    return commonOfRuns(m_text, result, [](IKTextFont *font) -> int {
        const auto found =
            std::find(std::begin(kUnderlines), std::end(kUnderlines), charProperty(font, Chp::Underline));
        return found == std::end(kUnderlines) ? 0 : int(found - std::begin(kUnderlines));
    });
}

HRESULT KVFont2::put_UnderlineStyle(int32_t value)
{
    constexpr int Words = 1; // spaces in between always have their line
    if (value == MixedCode || value == Words)
        return E_INVALIDARG;
    // The table has 18 entries: 17 is the double wave, while 18 and -1 lie outside and remove the
    // underline. This is checked before the table is read.
    const bool isKnown = value >= 0 && value < int(std::size(kUnderlines));
    return put("put_UnderlineStyle", Chp::Underline, isKnown ? kUnderlines[value] : int(TxUnderlineNone), float(value));
}

// ---- Font names ----

/// read: as commonTextValue has it
template <class Read> static HRESULT answerName(BSTR *result, Read &&read)
{
    QString name;
    if (!result)
        return E_INVALIDARG;
    // An empty name stands for "differs" here. Scripts get a null string with S_OK for it, just as
    // for text without a font name, and can't tell the two apart.
    const HRESULT hr = commonTextValue(&name, QString(), read);
    *result = SUCCEEDED(hr) && !name.isEmpty() ? bstrFrom(name) : nullptr;
    return hr;
}

MEMBER::getName(BSTR *result, int slot) const
{
    return answerName(result, [&](auto &&visit) {
        return m_text.readRuns([&](IKTextFont *font, const TextPiece &) {
            // Who copies the name of a font that the theme lacks gets the one of the next theme.
            const int complex = slot == IKTextFont::Complex ? charProperty(font, Chp::FontComplex) : -1;
            const QString own = faceOf(font, slot);
            // The first name found wins: the one in the slot, then that of the theme font, then
            // the Latin one. Runs are compared by this outcome, so an empty Asian slot beside a
            // Latin "Arial" equals an Asian slot that says "Arial".
            return visit(!own.isEmpty()                    ? own
                    : TxThemeFont::isReference(complex) ? TxThemeFont::name(complex)
                                                        : faceOf(font, IKTextFont::Latin));
        });
    });
}

/// An installed font without the letters is no font for them.
static bool lacksIdeographs(const QString &name)
{
    // The first of the CJK unified ideographs, tried as a sample for the rest.
    constexpr uint32_t Ideograph = 0x4E00;
    const QString family = TxFonts::installedFamily(name);
    // A font that isn't installed has no family here and passes, since nothing can be said about
    // its letters.
    return !family.isEmpty() && !TxFonts::hasCharacter(family, Ideograph);
}

MEMBER::putName(const char *method, BSTR value, int slot)
{
    // Null counts as empty, because the length of a null BSTR is 0.
    if (!SysStringLen(value))
        return E_INVALIDARG;
    // S_FALSE is a success, so scripts see no error, but the text keeps its font and no step is
    // made. Only the Asian slot is checked.
    if (slot == IKTextFont::Asian && lacksIdeographs(bstrToQString(value)))
        return S_FALSE;
    return changeText(
        m_text, this, { ApiName, method, m_step },
        [&] {
            // Writes to one slot and leaves the names in the others.
            return m_text.changeFonts([=](IKTextFont *font, const TextPiece &) { return font->SetName(value, slot); });
        },
        value);
}

// The slot alone tells these members apart. The setter's name goes into the step as text.
#define NAME(Name, slot)                                                                                               \
    MEMBER::get_##Name(BSTR *result)                                                                                   \
    {                                                                                                                  \
        return getName(result, slot);                                                                                  \
    }                                                                                                                  \
    MEMBER::put_##Name(BSTR value)                                                                                     \
    {                                                                                                                  \
        return putName("put_" #Name, value, slot);                                                                     \
    }
NAME(NameAscii, IKTextFont::Latin)
NAME(NameFarEast, IKTextFont::Asian)
NAME(NameComplexScript, IKTextFont::Complex)
NAME(NameOther, IKTextFont::Other)

MEMBER::get_Name(BSTR *result)
{
    QString name;
    if (!result)
        return E_INVALIDARG;
    // Asks for the font of the whole text and not for that of one slot. A failure and an empty
    // name both leave a null string, but the failure is still returned.
    const HRESULT hr = IKFontInfo(m_text).GetFontName(nullptr, &name);
    *result = SUCCEEDED(hr) && !name.isEmpty() ? bstrFrom(name) : nullptr;
    return hr;
}

MEMBER::put_Name(BSTR value)
{
    if (!SysStringLen(value))
        return E_INVALIDARG;
    // No slot is named here, unlike in putName, and there is no check for ideographs either.
    return changeText(
        m_text, this, { ApiName, "put_Name", m_step }, [&] { return IKFontInfo(m_text).ApplyFont(0, bstrToQString(value)); },
        value);
}

// Members of the template are defined in this file, so they can be linked only for the interfaces
// instantiated here.
template class KApiTextFont<vynoldapi::Font>;
template class KApiTextFont<ZavFont2>;

// ---- Colours, lines, effects ----

HRESULT KVFont::get_Color(vynoldapi::ColorFormat **result)
{
    // The text is checked first, so that no format target is made from one that has vanished.
    return m_text.isAlive() ? createColorFormat(this, formatTargetOf(m_text), drawing::ColorOfFill, u"ForeColor", result)
                            : E_FAIL;
}

// These objects change the runs themselves, where those of bullet fonts have a target of their
// own. A vanished text fails before the object is made.
#define FORMAT(Name, Object, Format)                                                                                   \
    HRESULT KVFont2::get_##Name(Format **result)                                                                       \
    {                                                                                                                  \
        return m_text.isAlive() ? createFormat<Object>(this, formatTargetOf(m_text), result) : E_FAIL;                 \
    }
FORMAT(Fill, KVynFillFormat, ZavFillFormat)
FORMAT(Line, KVynLineFormat, ZavLineFormat)
FORMAT(Glow, KVynGlowFormat, ZavGlowFormat)
FORMAT(Reflection, KVynReflectionFormat, ZavReflectionFormat)
FORMAT(ShadowFormat, KVynShadowFormat, ZavShadowFormat)

HRESULT KVFont2::get_Highlight(ZavColorFormat **result)
{
    // Goes by the same maker as the other colours; the constant says which colour of the text is
    // meant.
    return m_text.isAlive()
        ? createColorFormat(this, formatTargetOf(m_text), drawing::ColorOfHighlight, u"HighlightColor", result)
        : E_FAIL;
}

HRESULT KVFont2::get_UnderlineColor(ZavColorFormat **result)
{
    return m_text.isAlive()
        ? createColorFormat(this, formatTargetOf(m_text), drawing::ColorOfUnderline, u"UnderLineColor", result)
        : E_FAIL;
}

HRESULT KVFont2::get_SoftEdgeFormat(int32_t *result)
{
    tv_stdptr<ZavSoftEdgeFormat> format;
    // Starts at zero, so the result is defined even if reading fails.
    ZavSoftEdgeType type {};
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    createFormat<KVynSoftEdgeFormat>(this, formatTargetOf(m_text), format.put());
    const HRESULT hr = format->get_Type(&type);
    *result = type;
    return hr;
}

HRESULT KVFont2::put_SoftEdgeFormat(int32_t value)
{
    tv_stdptr<ZavSoftEdgeFormat> format;
    if (!m_text.isAlive())
        return E_FAIL;
    createFormat<KVynSoftEdgeFormat>(this, formatTargetOf(m_text), format.put());
    // The number is handed on unchecked as a type; which types are valid is up to put_Type.
    return format->put_Type(ZavSoftEdgeType(value));
}

// ---- Decorative text ----

HRESULT wordArtOf(const TextTarget &text, int32_t *preset)
{
    tv_stdptr<IKTextStyleHelper> styles;
    if (!preset || FAILED(_TxCreateTextStyleHelper(styles.put())))
        return preset ? E_FAIL : E_INVALIDARG;
    PresetStyles::ItemPara common;
    bool first = true;
    // Effects are asked for once for the whole text and then put into the look of each run. If
    // they aren't the same everywhere, the result is not S_OK, the runs aren't read at all, and
    // the answer is MixedCode.
    HRESULT hr = IKFontInfo(text).GetEffectList(&common.effects);
    if (hr == S_OK) {
        hr = text.readRuns([&](IKTextFont *font, const TextPiece &run) {
            // Fill and outline come from the run, scene and shape from its frame. Runs in two
            // frames with different 3D settings therefore differ, even if their letters look
            // alike.
            const PresetStyles::ItemPara look { font->GetTextFill(), font->GetTextOutline(), common.effects, run.frame()->textFrameScene3D(),
                run.frame()->shape3DProperties() };
            const bool same = first || look == common;
            common = first ? look : common;
            first = false;
            // S_FALSE ends the reading at the first run that looks different.
            return same ? S_OK : S_FALSE;
        });
    }
    // A style is searched for only when one look covers the whole text. MixedCode thus means that
    // the runs differ or that their look belongs to no preset.
    const int found = hr == S_OK ? styles->FindStyle(common) : -1;
    if (SUCCEEDED(hr))
        *preset = found < 0 ? MixedCode : found;
    // A difference is told by the number, so S_FALSE becomes S_OK.
    return FAILED(hr) ? hr : S_OK;
}

HRESULT setWordArt(const TextTarget &text, int32_t preset)
{
    const PresetStyles::ItemPara *look = PresetStyles::style(preset);
    // An unknown preset is refused here, before anything has changed.
    if (!look)
        return E_INVALIDARG;
    HRESULT hr = text.changeRuns([=](IKTextFont *font, const TextPiece &) {
        font->SetTextFill(look->fill);
        font->SetTextOutline(look->outline);
        return S_OK;
    });
    // The effects follow only if the runs could be changed, and a failure of either also skips the
    // frames.
    hr = SUCCEEDED(hr) ? IKFontInfo(text).SetEffectList(look->effects) : hr;
    // After a failure the loop gets an empty list, so the result is returned with the frames
    // untouched.
    for (const TextPiece &piece : SUCCEEDED(hr) ? text.pieces() : std::vector<TextPiece>()) {
        // Scene and shape belong to the frame, so they apply to its whole text, even if the target
        // covers a few letters of it.
        piece.frame()->setTextFrameScene3D(look->scene);
        piece.frame()->setShape3DProperties(look->shape);
        piece.frame()->setFlatText(false);
    }
    return hr;
}

HRESULT KVFont2::get_WordArtformat(int32_t *result)
{
    return wordArtOf(m_text, result);
}

HRESULT KVFont2::put_WordArtformat(int32_t value)
{
    // setWordArt makes no step itself, so the change is wrapped here; others that call it have to
    // do the same if they want one.
    return changeText(
        m_text, this, { ApiName, "put_WordArtformat" }, [&] { return setWordArt(m_text, value); }, value);
}

// ---- Makers ----

HRESULT createTextFont(IKCoreObject *parent, const TextTarget &text, vynoldapi::Font **out)
{
    return createTextObject<KVFont>(parent, text, out);
}

HRESULT createTextFont(IKCoreObject *parent, const TextTarget &text, ZavFont2 **out)
{
    return createTextObject<KVFont2>(parent, text, out);
}
