/*
 * Reads and changes the look of characters and paragraphs in a range of text. A value getter asks
 * the range for its font or paragraph object and converts what it finds; a setter hands a lambda
 * to the target's change, with the object, the method name and the argument. Font setters fill an
 * emptied font and lay it over the range in one call, while paragraph and bullet setters go
 * through the paragraphs one by one. A spacing amount and its rule are stored by one call, so the
 * setter of either first reads the other and passes it back.
 */
#include "vyn/api/text/text_formats.h"

#include "core/drawing/shape.h"
#include "core/store/property_bag.h"
#include "core/text/text_ids.h"
#include "vyn/api/shapes/formats/color_format.h"

using namespace oldapi;
using zbase::tv_stdptr;

// Sizes are stored as whole twips: 12 points are 240.
constexpr float TwipsPerPoint = 20;

static ZavTriState triState(int on)
{
    // Both 1 and -1 count as on and become -1, 0 stays 0, and another number, such as 2, becomes
    // -2 for a mixed state.
    return ZavTriState(on == 0 ? 0 : on == 1 || on == -1 ? -1 : -2);
}

// ---- Characters ----

void KVFont::init(IKCoreObject *parent, const TextTarget &target)
{
    m_target = target;
    // Without a parent there is no application to pass on either, so null is given for both.
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

template <class Read>
HRESULT KVFont::read(Read &&read) const
{
    tv_stdptr<IKTextFont> font;
    // A range whose text is gone must not be asked for its font, so this comes before the use of
    // range().
    if (!m_target.isAlive())
        return E_FAIL;
    const HRESULT hr = m_target.range()->GetTextFont(font.put(), 0);
    // The callback runs only with a font at hand, so the lambdas of the getters need no null test
    // of their own.
    return SUCCEEDED(hr) && font ? read(font.get()) : E_FAIL;
}

template <class Edit, class T>
HRESULT KVFont::edit(const char *method, const T &argument, Edit &&edit)
{
    // All that alters the text happens inside this lambda, so that change encloses the reading of
    // the font, the edit and the writing back.
    return m_target.change(this, "Font", method,
        [&]() -> HRESULT {
            // Taken as the base class because SetProperty is called on it; the callback sees it as
            // the plain IKTextFont.
            tv_stdptr<KTextFontBase> font;
            if (FAILED(m_target.range()->GetTextFont(font.put())) || !font)
                return E_FAIL;
            // An empty format, so that only what is set here is stored.
            font->SetProperty(zav::KPropertyBagRef(getDefaultTextPropTable()).get());
            const HRESULT hr = edit(static_cast<IKTextFont *>(font.get()));
            // The range is written only after the setter succeeded; a refused value leaves the
            // characters as they were.
            return SUCCEEDED(hr) ? m_target.range()->SetTextFont(font.get(), 0, 0, 0) : hr;
        },
        argument);
}

HRESULT KVFont::readSwitch(TriState *result, HRESULT (IKTextFont::*get)(int *)) const
{
    // `get` is a pointer to one of the IKTextFont getters, so one body serves each of the on/off
    // properties.
    return read([&](IKTextFont *font) {
        int on = 0;
        if (!result)
            return E_INVALIDARG;
        const HRESULT hr = (font->*get)(&on);
        *result = triState(on);
        // Other success codes are flattened to S_OK; a failure is passed on.
        return SUCCEEDED(hr) ? S_OK : hr;
    });
}

HRESULT KVFont::editSwitch(const char *method, TriState value, HRESULT (IKTextFont::*set)(int))
{
    // Each value but 0 switches on, so -1, 1 and even the mixed -2 do the same. The number as
    // given, not the bool, is the argument handed to change.
    return edit(method, int32_t(value), [&](IKTextFont *font) { return (font->*set)(value != 0); });
}

// Makes a getter and a setter from one line. The name is also turned into a string, so Bold hands
// "put_Bold" to change.
#define SWITCH(Name, Getter, Setter)                                                                                   \
    HRESULT KVFont::get_##Name(TriState *result) { return readSwitch(result, &IKTextFont::Getter); }                   \
    HRESULT KVFont::put_##Name(TriState value) { return editSwitch("put_" #Name, value, &IKTextFont::Setter); }
SWITCH(Bold, GetBold, SetBold)
SWITCH(Italic, GetItalic, SetItalic)
SWITCH(Shadow, GetShadow, SetShadow)
SWITCH(Emboss, GetEmboss, SetEmboss)
SWITCH(Underline, GetUnderline, SetUnderline)
#undef SWITCH

HRESULT KVFont::get_Size(float *result)
{
    // Turns twips into points: 360 gives 18. A size of zero or less is no real size and gives
    // 9999999, the answer for characters that differ. With a null result the font is not asked at
    // all.
    return read([&](IKTextFont *font) {
        int twips = 0;
        const HRESULT hr = result ? font->GetSize(&twips) : E_INVALIDARG;
        if (SUCCEEDED(hr))
            *result = twips > 0 ? float(twips) / TwipsPerPoint : 9999999;
        return hr;
    });
}

HRESULT KVFont::put_Size(float value)
{
    // Points, both ends included; a size outside is refused before a change is begun.
    if (value < 1 || value > 4000)
        return E_INVALIDARG;
    // Rounded to the nearest twip, so a size may read back slightly different: 10.52 times 20 is
    // 210.4, stored as 210 and read as 10.5.
    return edit("put_Size", value, [&](IKTextFont *font) { return font->SetSize(qRound(value * TwipsPerPoint)); });
}

HRESULT KVFont::get_BaselineOffset(float *result)
{
    // The null test stands before the read because the font writes straight into `result`.
    return result ? read([&](IKTextFont *font) { return font->GetPosition(result); }) : E_INVALIDARG;
}

HRESULT KVFont::put_BaselineOffset(float value)
{
    // A fraction of the size: 1 is a full size above the line, -1 a full size below it.
    if (value < -1 || value > 1)
        return E_INVALIDARG;
    return edit("put_BaselineOffset", value, [&](IKTextFont *font) { return font->SetPosition(value); });
}

// The offsets written by put_Superscript and put_Subscript. The getters look only at the sign, so
// these numbers can change without making older text read differently.
constexpr float Raised = 0.3f, Lowered = -0.25f;

HRESULT KVFont::get_Superscript(TriState *result)
{
    float offset = 0;
    // Superscript is not stored by itself but drawn from the baseline offset, which is read into a
    // local, so the null test has to be made here.
    const HRESULT hr = result ? get_BaselineOffset(&offset) : E_INVALIDARG;
    // A raise of 0.1 counts as much as one of 0.3. The comparison yields 0 or 1, so the answer is
    // 0 or -1 and never -2.
    if (SUCCEEDED(hr))
        *result = triState(offset > 0);
    return hr;
}
HRESULT KVFont::put_Superscript(TriState value)
{
    // Switching off writes an offset of 0, which also ends a subscript, since both share the one
    // offset.
    return put_BaselineOffset(value ? Raised : 0);
}
HRESULT KVFont::get_Subscript(TriState *result)
{
    float offset = 0;
    // The same offset as for superscript, read for the other sign, so the two can't both be on.
    const HRESULT hr = result ? get_BaselineOffset(&offset) : E_INVALIDARG;
    // An offset of -0.25 gives -1; 0 or a raised 0.3 gives 0.
    if (SUCCEEDED(hr))
        *result = triState(offset < 0);
    return hr;
}
HRESULT KVFont::put_Subscript(TriState value)
{
    // Replaces a superscript if there is one; switching off puts the text back on the line, even
    // if it was raised.
    return put_BaselineOffset(value ? Lowered : 0);
}

HRESULT KVFont::readName(BSTR *result, int slot) const
{
    // `slot` chooses which of the font's names is read, as one run of characters can have a
    // different font for each kind of script.
    return result ? read([&](IKTextFont *font) { return font->GetName(result, slot); }) : E_INVALIDARG;
}

// Each property is tied to one slot, and the setter touches that slot alone. As the font in edit
// starts empty, the names in the other slots are not written.
#define NAME(Name, Slot)                                                                                               \
    HRESULT KVFont::get_##Name(BSTR *result) { return readName(result, IKTextFont::Slot); }                            \
    HRESULT KVFont::put_##Name(BSTR value)                                                                             \
    {                                                                                                                  \
        return edit("put_" #Name, value, [&](IKTextFont *font) { return font->SetName(value, IKTextFont::Slot); });    \
    }
// Name and NameAscii share the Latin slot, so setting one changes what the other answers.
NAME(Name, Latin)
NAME(NameAscii, Latin)
NAME(NameFarEast, Asian)
NAME(NameComplexScript, Complex)
NAME(NameOther, Other)
#undef NAME

HRESULT KVFont::get_Color(vynoldapi::ColorFormat **result)
{
    if (!m_target.isAlive())
        return E_FAIL;
    // The shape around the text goes along with the range; the cast gives null when the parent of
    // the frame is not such a shape.
    auto *host = dynamic_cast<drawing::AbstractShape *>(m_target.frame()->getParent());
    return createColorFormat(this, formatTargetOf({ m_target.range() }, host), drawing::ColorOfFill, u"Color", result);
}

// ---- Paragraphs ----

void KVParagraphFormat::init(IKCoreObject *parent, const TextTarget &target)
{
    // The methods below work on this target, so init has to come before them.
    m_target = target;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// A free function, since the paragraph format and the bullet format both read from the same kind
// of paragraph object.
template <class Read>
static HRESULT readPara(const TextTarget &target, Read &&read)
{
    tv_stdptr<IKTextPara> para;
    // A dead target, a failed call and a missing paragraph all answer E_FAIL, so `read` can rely
    // on the pointer.
    if (!target.isAlive() || FAILED(target.range()->GetTextPara(para.put(), 0)) || !para)
        return E_FAIL;
    return read(para.get());
}

/// Each paragraph keeps what it has and gets the change on top.
template <class Edit, class T>
static HRESULT editParas(
    TextTarget &target, IKCoreObject *self, const char *object, const char *method, const T &argument, Edit &&edit)
{
    return target.change(self, object, method,
        [&]() -> HRESULT {
            AbstractTextStream *stream = target.stream();
            // The last paragraph is found from the last character, not from the position behind
            // it; otherwise a range that ends just after a paragraph mark would pull in the next
            // paragraph. With start 10 and length 5 that is position 14. An empty range at 10
            // would give 9, so max keeps it at 10 and the paragraph around it is edited.
            const int start = target.start(), last = stream->LocateParaGCP(std::max(start, start + target.length() - 1));
            HRESULT hr = S_OK;
            // Goes by paragraph number and stops at the first failure, whose code is returned. If
            // the start yields a negative number, nothing is edited and the result is S_OK.
            for (int i = stream->LocateParaGCP(start); SUCCEEDED(hr) && i >= 0 && i <= last; ++i) {
                tv_stdptr<KTextParaBase> para;
                TxBeanGCPRange where;
                // Also fills `where` with the extent of the paragraph, which the writing below
                // needs to hit this paragraph and no other.
                hr = stream->GetCurTextPara(i, para.put(), &where);
                if (SUCCEEDED(hr))
                    hr = edit(static_cast<IKTextPara *>(para.get()));
                if (SUCCEEDED(hr))
                    hr = stream->SetTextPara(&where, 1, para.get(), TxMerge, 0, 0);
            }
            return hr;
        },
        argument);
}

// `Getter` is a whole call that names the local `value`, because GetListType takes a second
// argument; `Setter` is only a method name. `Out` converts the stored int for the caller and `In`
// converts the caller's value for storing.
#define NUMBER(Class, Object, Type, Name, Getter, Setter, Out, In)                                                     \
    HRESULT Class::get_##Name(Type *result)                                                                            \
    {                                                                                                                  \
        return readPara(m_target, [&](IKTextPara *para) {                                                              \
            int value = 0;                                                                                             \
            const HRESULT hr = result ? para->Getter : E_INVALIDARG;                                                   \
            if (SUCCEEDED(hr))                                                                                         \
                *result = Out(value);                                                                                  \
            return hr;                                                                                                 \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT Class::put_##Name(Type value)                                                                              \
    {                                                                                                                  \
        return editParas(m_target, this, Object, "put_" #Name, int32_t(value),                                         \
            [&](IKTextPara *para) { return para->Setter(In(value)); });                                                \
    }
// For numbers that pass through unchanged in both directions.
#define PLAIN(value) int32_t(value)
// For switches: -1 and 1 are both stored as on. The way back goes through triState, which answers
// -1 for either.
#define ISON(value) ((value) != 0)
// The list mixes two classes on purpose of sharing: each line names its class and the object name
// handed to change, and both have a target called m_target.
NUMBER(KVParagraphFormat, "ParagraphFormat", int32_t, Alignment, GetAlignment(&value), SetAlignment, PLAIN, PLAIN)
NUMBER(KVParagraphFormat, "ParagraphFormat", int32_t, BaseLineAlignment, GetTextAlign(&value), SetTextAlign, PLAIN, PLAIN)
NUMBER(KVParagraphFormat, "ParagraphFormat", TriState, FarEastLineBreakControl, GetFarEastLineBreakControl(&value),
    SetFarEastLineBreakControl, triState, ISON)
NUMBER(KVParagraphFormat, "ParagraphFormat", TriState, WordWrap, GetWordWrap(&value), SetWordWrap, triState, ISON)
NUMBER(KVParagraphFormat, "ParagraphFormat", TriState, HangingPunctuation, GetHangingPunctuation(&value),
    SetHangingPunctuation, triState, ISON)
NUMBER(KVBulletFormat, "BulletFormat", TriState, Visible, GetVisible(&value), SetVisible, triState, ISON)
NUMBER(KVBulletFormat, "BulletFormat", int32_t, Character, GetBulletChar(&value), SetBulletChar, PLAIN, PLAIN)
NUMBER(KVBulletFormat, "BulletFormat", int32_t, Type, GetListType(&value, nullptr), SetListType, PLAIN, PLAIN)

/// An amount, and whether it counts lines or points.
#define SPACING(Amount, Rule, Getter, Setter)                                                                          \
    HRESULT KVParagraphFormat::get_##Amount(float *result)                                                             \
    {                                                                                                                  \
        int inLines = 0;                                                                                               \
        return result ? readPara(m_target, [&](IKTextPara *para) { return para->Getter(result, &inLines); })           \
                      : E_INVALIDARG;                                                                                  \
    }                                                                                                                  \
    HRESULT KVParagraphFormat::put_##Amount(float value)                                                               \
    {                                                                                                                  \
        return editParas(m_target, this, "ParagraphFormat", "put_" #Amount, value, [&](IKTextPara *para) {             \
            float old = 0;                                                                                             \
            int inLines = 0;                                                                                           \
            para->Getter(&old, &inLines);                                                                              \
            return para->Setter(value, inLines);                                                                       \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT KVParagraphFormat::get_##Rule(TriState *result)                                                            \
    {                                                                                                                  \
        return readPara(m_target, [&](IKTextPara *para) {                                                              \
            float amount = 0;                                                                                          \
            int inLines = 0;                                                                                           \
            const HRESULT hr = result ? para->Getter(&amount, &inLines) : E_INVALIDARG;                                \
            if (SUCCEEDED(hr))                                                                                         \
                *result = triState(inLines);                                                                           \
            return hr;                                                                                                 \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT KVParagraphFormat::put_##Rule(TriState value)                                                              \
    {                                                                                                                  \
        return editParas(m_target, this, "ParagraphFormat", "put_" #Rule, int32_t(value), [&](IKTextPara *para) {      \
            float amount = 0;                                                                                          \
            int inLines = 0;                                                                                           \
            para->Getter(&amount, &inLines);                                                                           \
            return para->Setter(amount, value != 0);                                                                   \
        });                                                                                                            \
    }
SPACING(SpaceBefore, LineRuleBefore, GetSpaceBefore, SetSpaceBefore)
SPACING(SpaceAfter, LineRuleAfter, GetSpaceAfter, SetSpaceAfter)
SPACING(SpaceWithin, LineRuleWithin, GetLineSpacing, SetLineSpacing)

HRESULT KVParagraphFormat::get_Bullet(vynoldapi::BulletFormat **result)
{
    // Only the pointer is tested here; whether the text still exists is found out when the bullet
    // is read or changed.
    if (!result)
        return E_INVALIDARG;
    // Makes a new object on each call. It has no link to the values of this one beyond the target,
    // from which it reads afresh.
    auto *bullet = zbase::KComObject<KVBulletFormat>::create();
    bullet->init(this, m_target);
    *result = bullet;
    return S_OK;
}

void KVBulletFormat::init(IKCoreObject *parent, const TextTarget &target)
{
    m_target = target;
    // The parent is the paragraph format when called from get_Bullet, so the application comes
    // down from there.
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVBulletFormat::get_RelativeSize(float *result)
{
    // The value is handed over as stored, so 1 means the size of the text. The null test comes
    // first because the paragraph writes straight into `result`.
    return result ? readPara(m_target, [&](IKTextPara *para) { return para->GetBulletPercent(result); }) : E_INVALIDARG;
}

HRESULT KVBulletFormat::put_RelativeSize(float value)
{
    // From a quarter to four times the text, both ends included; 0.25 is exact in a float, so the
    // lower end itself passes.
    if (value < 0.25f || value > 4)
        return E_INVALIDARG;
    // Stored as the same fraction, 1.5 as 1.5, in each paragraph that the range touches.
    return editParas(m_target, this, "BulletFormat", "put_RelativeSize", value,
        [&](IKTextPara *para) { return para->SetBulletPercent(value); });
}
