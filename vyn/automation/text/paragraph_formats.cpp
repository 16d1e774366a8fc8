/*
 * Reads and writes the formatting of the paragraphs in a text target for two automation
 * interfaces, which share one class template. Nothing is cached: a getter visits the paragraphs
 * through the stored target and folds their values into one common answer, and a setter hands
 * changeText a function that changes them paragraph by paragraph. So init has to store the target
 * before other members are used. Macros write the repetitive getter and setter pairs on top of a
 * few helpers for switches, distances and indents. Indents, indent levels and tab stops exist only
 * for the second interface, outside the template.
 */
#include "vyn/automation/text/paragraph_formats.h"

#include "core/base/units.h"
#include "core/text/font_info.h"
#include "vyn/automation/text/bullets.h"
#include "vyn/automation/text/common_values.h"
#include "vyn/automation/text/tab_stops.h"

using namespace oldapi;
using zbase::tv_stdptr;

// Given to changeText with the member's name to identify a step. Both interfaces use this one
// name, since the template is shared.
constexpr const char *ApiName = "KApiTextParagraphFormat";
// Indents in characters are counted in hundredths, so 150 means one and a half characters.
constexpr float Hundred = 100;

// The application comes from the parent, so an object made without a parent has none.
template <class I> void KApiTextParagraphFormat<I>::init(IKCoreObject *parent, const TextTarget &text)
{
    m_text = text;
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

/// change: HRESULT (KTextParaBase *, const TextPiece &)
template <class I>
template <class Edit, class... Arguments>
HRESULT KApiTextParagraphFormat<I>::edit(const char *method, Edit &&edit, const Arguments &...arguments)
{
    // The arguments are only passed on to changeText; the edit has to capture for itself whatever
    // it needs. Members that give their step a third name, or whose change comes from a shared
    // function, call changeText directly instead.
    return changeText(
        m_text, this, { ApiName, method }, [&] { return m_text.changeParas(edit); }, arguments...);
}

// Head of a template member's definition. FLAG takes it as an argument, so the same macro can also
// define members of the plain classes.
#define MEMBER template <class I> HRESULT KApiTextParagraphFormat<I>

// ---- Switches and codes ----

MEMBER::getFlag(TriState *result, uint32_t property) const
{
    // Any stored value but 0 counts as on.
    return commonOfParas(
        m_text, result, [=](KTextParaBase *para) { return triState(paraProperty(para, property) != 0); });
}

MEMBER::putFlag(const char *method, TriState value, uint32_t property)
{
    return edit(
        method,
        [=](KTextParaBase *para, const TextPiece &) {
            // The wanted state is worked out from each paragraph's own present state, so a value
            // that depends on that state may come out differently from one paragraph to the next.
            return para->SetPropA(property, wantedState(value, paraProperty(para, property) != 0), 1);
        },
        value);
}

// Class holds the return type as well as the class, as in "HRESULT KVParagraphFormat". The step's
// name is built from Name, so put_WordWrap reports itself under exactly that name.
#define FLAG(Class, Name, property)                                                                                    \
    Class::get_##Name(ZavTriState *result)                                                                             \
    {                                                                                                                  \
        return this->getFlag(result, property);                                                                        \
    }                                                                                                                  \
    Class::put_##Name(ZavTriState value)                                                                               \
    {                                                                                                                  \
        return this->putFlag("put_" #Name, value, property);                                                           \
    }
// The last two lines are one stored property under the names of two interfaces, so what is put
// through one is read through the other.
FLAG(MEMBER, WordWrap, Pap::BreakInWord)
FLAG(MEMBER, HangingPunctuation, Pap::HangingPunctuation)
FLAG(HRESULT KVParagraphFormat, FarEastLineBreakControl, Pap::Kinsoku)
FLAG(HRESULT KVParagraphFormat2, FarEastLineBreakLevel, Pap::Kinsoku)

MEMBER::get_Alignment(int32_t *result)
{
    // The stored code is answered as it is, without a table, so the numbers of the property and of
    // the interface have to stay the same.
    return commonOfParas(m_text, result, [](KTextParaBase *para) { return paraProperty(para, Pap::Alignment); });
}

MEMBER::put_Alignment(int32_t value)
{
    // An unknown code is not refused: the paragraphs become left aligned. Thai distribution is
    // tested by itself because the range ends at TxAlignDistribute. The step's name and argument
    // still carry the value as it was given.
    const bool isKnown = (value >= TxAlignLeft && value <= TxAlignDistribute) || value == TxAlignThaiDistribute;
    return changeText(
        m_text, this, { ApiName, "put_Alignment", alignmentStepName(value) },
        [&] {
            return m_text.changeParas([=](KTextParaBase *para, const TextPiece &) {
                return para->SetAlignment(isKnown ? value : int(TxAlignLeft));
            });
        },
        value);
}

/// Of TxBaselineAlign, by the numbers that scripts use.
constexpr int kBaselines[] = { -1, TxBaselineRoman, TxBaselineTop, TxBaselineCenter, TxBaselineBottom, TxBaselineAuto };

MEMBER::getBaseline(int32_t *result) const
{
    return commonOfParas(m_text, result, [](KTextParaBase *para) {
        // The search skips the first entry, which only fills place 0 so that positions equal the
        // numbers of scripts. TxBaselineCenter stands at position 3 and is answered as 3.
        const auto found =
            std::find(std::begin(kBaselines) + 1, std::end(kBaselines), paraProperty(para, Pap::BaselineAlign));
        // A stored code that the table lacks is answered as 1, the number of TxBaselineRoman.
        return found == std::end(kBaselines) ? 1 : int(found - std::begin(kBaselines));
    });
}

MEMBER::putBaseline(const char *method, int32_t value)
{
    // This is the answer for paragraphs that differ, so writing back what was read leaves them as
    // they are and makes no step.
    if (value == MixedCode)
        return S_FALSE;
    // The range check keeps the index inside the table: 4 gives TxBaselineBottom, while 0, 6 or a
    // negative number gives TxBaselineRoman.
    const int code = value > 0 && value < int(std::size(kBaselines)) ? kBaselines[value] : int(TxBaselineRoman);
    return changeText(
        m_text, this, { ApiName, method, baselineStepName(value) },
        [&] { return m_text.changeParas([=](KTextParaBase *para, const TextPiece &) { return para->SetTextAlign(code); }); }, value);
}

// The two interfaces spell this member differently, so each passes its own spelling to the shared
// setter for the step.
HRESULT KVParagraphFormat::get_BaseLineAlignment(int32_t *result)
{
    return getBaseline(result);
}
HRESULT KVParagraphFormat::put_BaseLineAlignment(int32_t value)
{
    return putBaseline("put_BaseLineAlignment", value);
}
HRESULT KVParagraphFormat2::get_BaselineAlignment(int32_t *result)
{
    return getBaseline(result);
}
HRESULT KVParagraphFormat2::put_BaselineAlignment(int32_t value)
{
    return putBaseline("put_BaselineAlignment", value);
}

// Numbers of the interface; the property itself holds the direction in its lowest bit.
constexpr int LeftToRight = 1, RightToLeft = 2;

MEMBER::get_TextDirection(int32_t *result)
{
    const HRESULT hr = commonOfParas(m_text, result,
        [](KTextParaBase *para) { return paraProperty(para, Pap::RightToLeft) & 1 ? RightToLeft : LeftToRight; });
    // Paragraphs of differing directions are answered as left to right, so a caller cannot tell
    // them from text that runs left to right throughout.
    if (SUCCEEDED(hr) && *result == MixedCode)
        *result = LeftToRight;
    return hr;
}

MEMBER::put_TextDirection(int32_t value)
{
    return edit(
        "put_TextDirection",
        [=](KTextParaBase *para, const TextPiece &) -> HRESULT {
            // Direction and alignment are read before the property is set; afterwards the old
            // direction would be lost and no change could be noticed. Any value other than 2 means
            // left to right.
            const bool was = paraProperty(para, Pap::RightToLeft) & 1, wanted = value == RightToLeft;
            const int alignment = paraProperty(para, Pap::Alignment);
            const HRESULT hr = para->SetPropA(Pap::RightToLeft, wanted, 1);
            if (FAILED(hr) || was == wanted || (alignment != TxAlignLeft && alignment != TxAlignRight))
                return hr;
            // A paragraph that really turns has its side mirrored: left aligned text put to 2
            // becomes right aligned, and putting 1 brings it back. Putting the same direction
            // twice does not flip it twice, and centered or justified text keeps its alignment.
            return para->SetAlignment(alignment == TxAlignLeft ? TxAlignRight : TxAlignLeft);
        },
        value);
}

// ---- Distances ----

template <class I> struct KApiTextParagraphFormat<I>::Space {
    // The property whose origin, own, inherited or default, isInLines looks up.
    uint32_t id;
    // Amount and flag belong together: the amount counts lines where the flag is set and points
    // where it is not.
    HRESULT (KTextParaBase::*get)(float *, int *);
    HRESULT (KTextParaBase::*set)(float, int);
    // Set for the spacing of lines only. It also makes isInLines trust the flag alone and lets
    // getAmount subtract the reduction of shrunk text.
    bool converts; ///< when its rule changes

    bool isInLines(KTextParaBase *para) const
    {
        int inLines = 1, isInherited = 0, isDefault = 0;
        float amount = 0;
        (para->*get)(&amount, &inLines);
        para->GetPropA(id, &isInherited, &isDefault);
        // Where nobody speaks of lines, distances between paragraphs are points. Many designs say "no lines".
        const bool isMeant = !isDefault && (amount != 0 || !isInherited);
        // For distances between paragraphs, an inherited amount of 0 lines counts as points, but 0
        // lines set on the paragraph itself, or 1.5 lines inherited, count as lines. A mere
        // default always counts as points.
        return inLines && (converts || isMeant);
    }
};

MEMBER::getRule(TriState *result, const Space &space) const
{
    return commonOfParas(m_text, result, [&](KTextParaBase *para) { return triState(space.isInLines(para)); });
}

MEMBER::putRule(const char *method, TriState value, const Space &space)
{
    // The edit holds the space by reference, and that is a temporary in the calling member's
    // argument list. It has to run before this call returns and must not be kept for later.
    return edit(
        method,
        [&](KTextParaBase *para, const TextPiece &where) -> HRESULT {
            const bool inLines = space.isInLines(para), wanted = wantedState(value, inLines);
            // Distances between paragraphs start again at 0 under the new rule, even if the rule
            // was the same before: 12 points become 0 lines. Being the paragraph's own value, that
            // 0 still reads as lines.
            if (!space.converts)
                return (para->*space.set)(0, wanted);
            // Without a change of rule the amount must stay, or it would be converted a second
            // time.
            if (wanted == inLines)
                return S_FALSE;
            float amount = 0;
            (para->*space.get)(&amount, nullptr);
            // The line height of the paragraph's own text links both units. At a height of 20, 1.5
            // lines become 30 points, and 30 points become 1.5 lines again.
            const double height = IKFontInfo(TextTarget(where.range())).GetMinLineHeight();
            return (para->*space.set)(float(wanted ? amount / height : amount * height), wanted);
        },
        value);
}

MEMBER::getAmount(float *result, const Space &space) const
{
    // Reads the pieces directly, since the frame is needed as well as the paragraph. With a
    // reduction of 0.2, a spacing of 1 line is answered as 0.8; spacing in points and distances
    // between paragraphs are answered as stored.
    return commonTextValue(result, MixedNumber, [&](auto &&visit) {
        return m_text.readParas([&](KTextParaBase *para, const TextPiece &where) {
            float amount = 0;
            int inLines = 1;
            (para->*space.get)(&amount, &inLines);
            // Texts that shrink to fit show less than their paragraphs say.
            return visit(space.converts && inLines ? float(amount - where.frame()->lineSpaceReduction()) : amount);
        });
    });
}

MEMBER::putAmount(const char *method, float value, const Space &space)
{
    constexpr float Most = 1584;
    // Written as a negation so that a value that is not a number is refused too. The limit is the
    // same for lines and points.
    if (!(value <= Most))
        return E_INVALIDARG;
    // Negative amounts are accepted but change nothing and make no step.
    if (value < 0)
        return S_OK;
    // The amount takes on the rule each paragraph already has: putting 2 means two lines in one
    // and 2 points in another.
    return edit(
        method,
        [&](KTextParaBase *para, const TextPiece &) { return (para->*space.set)(value, space.isInLines(para)); },
        value);
}

// The variable arguments are the fields of Space in their order: property, getter, setter,
// converts. All four members are built from the same list, so amount and rule cannot disagree
// about where they are stored.
#define SPACE(Side, ...)                                                                                               \
    MEMBER::get_Space##Side(float *result)                                                                             \
    {                                                                                                                  \
        return getAmount(result, { __VA_ARGS__ });                                                                     \
    }                                                                                                                  \
    MEMBER::put_Space##Side(float value)                                                                               \
    {                                                                                                                  \
        return putAmount("put_Space" #Side, value, { __VA_ARGS__ });                                                   \
    }                                                                                                                  \
    MEMBER::get_LineRule##Side(TriState *result)                                                                       \
    {                                                                                                                  \
        return getRule(result, { __VA_ARGS__ });                                                                       \
    }                                                                                                                  \
    MEMBER::put_LineRule##Side(TriState value)                                                                         \
    {                                                                                                                  \
        return putRule("put_LineRule" #Side, value, { __VA_ARGS__ });                                                  \
    }
SPACE(Before, Pap::SpaceBefore, &KTextParaBase::GetSpaceBefore, &KTextParaBase::SetSpaceBefore, false)
SPACE(After, Pap::SpaceAfter, &KTextParaBase::GetSpaceAfter, &KTextParaBase::SetSpaceAfter, false)
SPACE(Within, Pap::LineSpacing, &KTextParaBase::GetLineSpacing, &KTextParaBase::SetLineSpacing, true)

template class KApiTextParagraphFormat<vynoldapi::ParagraphFormat>;
// The members' bodies are visible only here, so other sources rely on these two instantiations.
// They have to follow the definitions above, as an explicit instantiation covers only members
// already defined; a new template member belongs before them.
template class KApiTextParagraphFormat<ZavParagraphFormat2>;

// ---- Indents ----

constexpr float MostIndent = 4032; // points, as files hold it

float indentOf(KTextParaBase *para, uint32_t property)
{
    // Stored indents are in the form of TxIndent and have to pass through it both ways. Its amount
    // is in twips, 20 to a point, so 720 is answered as 36.
    return TxIndent::amount(paraProperty(para, property)) / TwipsPerPoint;
}

// Values outside the range, or not a number, are refused before a step begins. Rounding happens
// after the conversion, so fractions of a point survive down to a twip: 36.5 points are stored as
// 730 twips. Only the indent of the first line may be negative, for lines that hang out to the
// left.
#define INDENT(Name, property, least)                                                                                  \
    HRESULT KVParagraphFormat2::get_##Name(float *result)                                                              \
    {                                                                                                                  \
        return commonOfParas(m_text, result, [](KTextParaBase *para) { return indentOf(para, property); });           \
    }                                                                                                                  \
    HRESULT KVParagraphFormat2::put_##Name(float value)                                                                \
    {                                                                                                                  \
        if (!(value >= least && value <= MostIndent))                                                                  \
            return E_INVALIDARG;                                                                                       \
        const int stored = TxIndent::twips(qRound(value * TwipsPerPoint));                                             \
        return edit(                                                                                                   \
            "put_" #Name, [=](KTextParaBase *para, const TextPiece &) { return para->SetPropA(property, stored, 1); }, \
            value);                                                                                                    \
    }
INDENT(LeftIndent, Pap::LeftIndent, 0)
INDENT(FirstLineIndent, Pap::FirstIndent, -MostIndent)
INDENT(RightIndent, Pap::RightIndent, 0)

static float characterWidth(const TextPiece &where)
{
    // The size of the font, turned from twips into points, stands for the width of a character; no
    // glyph is measured.
    int size = 0;
    where.font()->GetSize(&size);
    return size / TwipsPerPoint;
}

// Another view of the properties that INDENT handles, with nothing stored about characters. At a
// font size of 18, an indent of 36 points is answered as 200, and putting 150 stores 27 points, or
// 540 twips. The width is taken for each paragraph, so one value may give different indents, and a
// later change of font size changes the answer but not the indent. Results beyond the largest
// indent are cut to it. Paragraphs that differ are answered as 0.
#define CHARACTERS(Name, property, least)                                                                              \
    HRESULT KVParagraphFormat2::get_##Name(float *result)                                                              \
    {                                                                                                                  \
        return commonTextValue(result, 0.f, [&](auto &&visit) {                                                        \
            return m_text.readParas([&](KTextParaBase *para, const TextPiece &where) {                                 \
                return visit(float(qRound(indentOf(para, property) / characterWidth(where) * Hundred)));               \
            });                                                                                                        \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT KVParagraphFormat2::put_##Name(float value)                                                                \
    {                                                                                                                  \
        constexpr float Most = 100000;                                                                                 \
        if (!(value >= least && value <= Most))                                                                        \
            return E_INVALIDARG;                                                                                       \
        return edit(                                                                                                   \
            "put_" #Name,                                                                                              \
            [=](KTextParaBase *para, const TextPiece &where) {                                                         \
                const float points = qBound(-MostIndent, value / Hundred * characterWidth(where), MostIndent);         \
                return para->SetPropA(property, TxIndent::twips(qRound(points * TwipsPerPoint)), 1);                   \
            },                                                                                                         \
            value);                                                                                                    \
    }
// The Most in the second line is the constant inside the generated setter, not MostIndent, so its
// lower limit is -100000.
CHARACTERS(LeftIndentChars, Pap::LeftIndent, 0)
CHARACTERS(FirstLineIndentChars, Pap::FirstIndent, -Most)

HRESULT indentLevelOf(const TextTarget &text, int32_t *level)
{
    // Levels are stored from 0 but counted from 1 by callers, so a stored 2 is answered as 3.
    return commonOfParas(text, level, [](KTextParaBase *para) { return paraProperty(para, Pap::Level) + 1; });
}

HRESULT setIndentLevel(const TextTarget &text, int level)
{
    // The highest level allowed is one more than TxMaxLevel, because that counts from 0.
    if (level < 1 || level > TxMaxLevel + 1)
        return E_INVALIDARG;
    // Opens no step of its own; put_IndentLevel wraps it in changeText, and other callers have to
    // see to that themselves.
    return text.changeParas([=](KTextParaBase *para, const TextPiece &) { return para->SetOutline(level - 1); });
}

HRESULT KVParagraphFormat2::get_IndentLevel(int32_t *result)
{
    return indentLevelOf(m_text, result);
}

HRESULT KVParagraphFormat2::put_IndentLevel(int32_t value)
{
    // The range is checked inside the step, by setIndentLevel, whereas the setters of indents
    // check before theirs.
    return changeText(
        m_text, this, { ApiName, "put_IndentLevel" }, [&] { return setIndentLevel(m_text, value); }, value);
}

// ---- Related objects ----

HRESULT KVParagraphFormat::get_Bullet(vynoldapi::BulletFormat **result)
{
    // The new object gets this one as its parent and the same text, so both work on the same
    // paragraphs.
    return CreateBulletFormat(this, m_text, result);
}

HRESULT KVParagraphFormat2::get_Bullet(ZavBulletFormat2 **result)
{
    return CreateBulletFormat(this, m_text, result);
}

HRESULT KVParagraphFormat2::get_TabStops(ZavTabStops2 **result)
{
    return CreateTabStops(this, m_text, result);
}

// The type of the out pointer picks the overload, and with it the class that is created.
HRESULT CreateParagraphFormat(IKCoreObject *parent, const TextTarget &text, vynoldapi::ParagraphFormat **out)
{
    return createTextObject<KVParagraphFormat>(parent, text, out);
}

HRESULT CreateParagraphFormat(IKCoreObject *parent, const TextTarget &text, ZavParagraphFormat2 **out)
{
    return createTextObject<KVParagraphFormat2>(parent, text, out);
}
