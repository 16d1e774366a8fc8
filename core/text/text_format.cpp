/*
 * Holds the formatting of a run of characters as a bag of numbered properties and offers typed
 * getters and setters over it. Reads of effective values go through GetPropA into resolve, which
 * takes the run's own value, then the styles, then the default; setters convert their argument and
 * end in SetPropA, which writes only to the bag. Fill, outline and effects are kept as pointers to
 * holder objects, the other values as plain numbers. The font table is reference counted, while
 * theme, styles and frame are bare pointers that must outlive the font. A font needs its table,
 * theme and language, as given by txPrepareFont, before names can be resolved.
 */
#include "core/text/text_format.h"

#include "core/base/com_object.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/text/font_table.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_styles.h"

#include <QColor>

using zav::KPropertyBag;
using zav::KPropertyBagRef;

// ---------------------------------------------------------------------------------------------------- KTextPropBase

void KTextPropBase::SetFontTable(IKFontTable *table)
{
    // The new table is referenced before the old one is released, so setting the same table again
    // cannot drop its last reference in between. Null just lets go of the old one, which
    // zimpFinalRelease relies on.
    if (table)
        table->AddRef();
    if (m_fontTable)
        m_fontTable->Release();
    m_fontTable = table;
}

HRESULT KTextPropBase::ClearProp(uint32_t id)
{
    m_bag.remove(id);
    return S_OK;
}

HRESULT KTextPropBase::ClearProp2(uint32_t id)
{
    // The schema is compared because the base class also serves paragraphs, whose bags follow
    // another property table. Only the Latin face takes the other three along; clearing the Asian
    // face, for example, leaves the rest alone.
    if (id == Chp::FontLatin && m_bag->schema() == getDefaultTextPropTable()) {
        for (const uint32_t partner : { Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol })
            ClearProp(partner);
    }
    return ClearProp(id);
}

HRESULT KTextPropBase::ClearProps(const QList<uint32_t> &ids)
{
    for (const uint32_t id : ids) {
        // Stops at the first failure, and ids removed before it stay removed. Font partners are
        // not taken along, as this calls ClearProp and not ClearProp2.
        const HRESULT hr = ClearProp(id);
        if (FAILED(hr))
            return hr;
    }
    return S_OK;
}

int KTextPropBase::GetSelfProps(QList<uint32_t> &ids)
{
    // The list is not emptied first, so the returned length also counts ids the caller had put in
    // it.
    m_bag->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE) {
        if (state == zav::PropertyState::Present)
            ids.append(id);
    });
    return ids.size();
}

// The same missing flag is read twice: inherited is copied before the styles are asked, isDefault
// after. An own value gives 0 and 0, a value found in a style gives 1 and 0, and one found nowhere
// gives 1 and 1.
ZVALUE KTextPropBase::resolve(uint32_t id, int *inherited, int *isDefault) const
{
    int missing = 0;
    ZVALUE value = m_bag.value(id, &missing);
    if (inherited)
        *inherited = missing;
    if (missing)
        __TxGetTextStyleProp(m_styles, id, value, missing, 0);
    if (isDefault)
        *isDefault = missing;
    return value;
}

// ---------------------------------------------------------------------------------------------------- KTextFontBase

KTextFontBase::KTextFontBase()
{
    // Starts with an empty bag tied to the text property table, the schema that ClearProp2 tests
    // for.
    m_bag = KPropertyBagRef(getDefaultTextPropTable());
}

HRESULT KTextFontBase::Init(IKDataLayer *, drawing::AbstractTextFrame *frame)
{
    m_frame = frame;
    return S_OK;
}

// The factory knows nothing of frame and range, so they are copied here afterwards. The result is
// a plain KTextFontBase; a subclass that must keep its own behaviour in copies has to override
// this.
HRESULT KTextFontBase::Clone(KTextFontBase **out)
{
    const HRESULT hr = _TxCreateTextFont(m_bag.get(), m_styles, m_fontTable, m_theme, m_language, out);
    if (SUCCEEDED(hr)) {
        (*out)->m_frame = m_frame;
        (*out)->m_range = m_range;
    }
    return hr;
}

ZVALUE KTextFontBase::GetPropA(uint32_t id, int *inherited)
{
    return resolve(id, inherited, nullptr);
}

ZVALUE KTextFontBase::GetProp2(uint32_t id, int *inherited, int *isDefault)
{
    return resolve(id, inherited, isDefault);
}

// Reads the bag directly, past styles and any GetPropA override. An absent value and a stored 0
// both answer 0.
ZVALUE KTextFontBase::GetPropSelf(uint32_t id)
{
    const ZVALUE *own = m_bag->ownValue(id);
    return own ? *own : 0;
}

// The flag has no effect here; it is part of the signature for overrides.
HRESULT KTextFontBase::SetPropA(uint32_t id, ZVALUE value, int)
{
    return m_bag.set(id, value);
}

// Reads an object property through the virtual GetPropA, so inherited holders count too. A missing
// or empty holder gives a default-constructed value. The cast matches the one in storeValue only
// while IUnknown lies at the very start of Holder.
template <class Holder, class Value>
static Value valueOf(KTextFontBase *font, uint32_t id)
{
    const auto *holder = reinterpret_cast<Holder *>(font->GetPropA(id, nullptr));
    return holder && holder->hasInner() ? holder->inner() : Value();
}

template <class Holder, class Value>
static HRESULT storeValue(KTextFontBase *font, uint32_t id, const Value &value)
{
    // The smart pointer gives up the creating reference on return, so whatever keeps the value
    // must hold a reference of its own.
    auto holder = zbase::adoptPtr(Holder::NewInstance(value));
    return font->SetPropA(id, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(holder.get())), 1);
}

drawing::Fill KTextFontBase::GetTextFill()
{
    return valueOf<drawing::DlFill, drawing::Fill>(this, Chp::TextColor);
}

HRESULT KTextFontBase::SetTextFill(const drawing::Fill &fill)
{
    return storeValue<drawing::DlFill>(this, Chp::TextColor, fill);
}

drawing::Outline KTextFontBase::GetTextOutline()
{
    return valueOf<drawing::DlOutline, drawing::Outline>(this, Chp::Outline);
}

HRESULT KTextFontBase::SetTextOutline(const drawing::Outline &outline)
{
    return storeValue<drawing::DlOutline>(this, Chp::Outline, outline);
}

drawing::EffectList KTextFontBase::GetTextEffects()
{
    return valueOf<drawing::DlEffectList, drawing::EffectList>(this, Chp::Effects);
}

HRESULT KTextFontBase::SetTextEffects(const drawing::EffectList &effects)
{
    return storeValue<drawing::DlEffectList>(this, Chp::Effects, effects);
}

// Whether the number is own, inherited or default is not reported; the only failure is a null
// pointer.
HRESULT KTextFontBase::getInt(uint32_t id, int *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = int(GetPropA(id, nullptr));
    return S_OK;
}

// Several switches can share one property, each with its own code. With Capitals stored as 2,
// GetSmallCaps compares with 1 and gives 0, while GetAllCaps gives 1. Since out first receives the
// raw number, it is only a switch once the comparison is done.
HRESULT KTextFontBase::getFlag(uint32_t id, int value, int *out)
{
    const HRESULT hr = getInt(id, out);
    if (SUCCEEDED(hr))
        *out = *out == value;
    return hr;
}

// Properties that are one number each.
#define TX_FONT_INT(Name, id)                                                                                          \
    HRESULT KTextFontBase::Get##Name(int *value) { return getInt(id, value); }                                         \
    HRESULT KTextFontBase::Set##Name(int value) { return SetPropA(id, value, 1); }
// These hand out the number as stored, not reduced to 0 or 1, so GetUnderlineType tells the kind
// of line where GetUnderline only tells whether there is one.
TX_FONT_INT(Bold, Chp::Bold)
TX_FONT_INT(Italic, Chp::Italic)
TX_FONT_INT(UnderlineType, Chp::Underline)
TX_FONT_INT(Emboss, Chp::Emboss)
TX_FONT_INT(EqualizeCharHeight, Chp::NormalizeHeight)

// Values of a property that each have a switch of their own.
#define TX_FONT_FLAG(Name, id, code)                                                                                   \
    HRESULT KTextFontBase::Get##Name(int *on) { return getFlag(id, code, on); }                                        \
    HRESULT KTextFontBase::Set##Name(int on) { return SetPropA(id, on ? code : 0, 1); }
TX_FONT_FLAG(SmallCaps, Chp::Capitals, 1)
TX_FONT_FLAG(AllCaps, Chp::Capitals, 2)
TX_FONT_FLAG(StrikeThrough, Chp::Strike, 1)
TX_FONT_FLAG(DoubleStrikeThrough, Chp::Strike, 2)

// Numbers with a unit other than the stored one.
#define TX_FONT_FLOAT(Name, id, factor)                                                                                \
    HRESULT KTextFontBase::Get##Name(float *value)                                                                     \
    {                                                                                                                  \
        int stored = 0;                                                                                                \
        const HRESULT hr = value ? getInt(id, &stored) : E_INVALIDARG;                                                 \
        if (SUCCEEDED(hr))                                                                                             \
            *value = float(stored / factor);                                                                           \
        return hr;                                                                                                     \
    }                                                                                                                  \
    HRESULT KTextFontBase::Set##Name(float value) { return SetPropA(id, qRound(double(value) * factor), 1); }
TX_FONT_FLOAT(Position, Chp::Position, 100.0)
TX_FONT_FLOAT(Spacing, Chp::Spacing, 1.0)
TX_FONT_FLOAT(Kerning, Chp::Kerning, 1.0)

/// Files know the switch as an effect, which may also have been made with all its parts.
HRESULT KTextFontBase::GetShadow(int *on)
{
    const HRESULT hr = getInt(Chp::Shadow, on);
    // The effect list is only fetched when the plain switch is off; either of the two counts as a
    // shadow, and the result is 0 or 1.
    if (SUCCEEDED(hr))
        *on = *on || GetTextEffects().hasOuterShadow();
    return hr;
}

HRESULT KTextFontBase::SetShadow(int on)
{
    constexpr double Diagonal = 45, Opacity = 0.43;
    // This is the effective list, possibly from a style. Storing it back makes it the run's own,
    // which is how a shadow coming from a style can be switched off for one run.
    drawing::EffectList effects = GetTextEffects();
    // The plain switch is set to 0 even when turning the shadow on, because from here on the
    // effect alone carries it. Otherwise GetShadow would go on reporting a shadow after the effect
    // is removed.
    const HRESULT hr = SetPropA(Chp::Shadow, 0, 1);
    // Both sides are negated to compare truth values, so any nonzero on matches. A shadow that
    // already exists is left as it is, with its own colour and distance, instead of being replaced
    // by the preset below.
    if (FAILED(hr) || !on == !effects.hasOuterShadow())
        return hr;
    if (!on) {
        effects.removeOuterShadow();
    } else {
        drawing::OuterShadowEffect shadow;
        shadow.color = drawing::Color::fromRgb(0);
        shadow.color.setOpacity(Opacity);
        // Blur and distance are both 3 points, expressed in EMU.
        shadow.blurRadius = shadow.distance = 3 * EmuPerPoint;
        shadow.direction = drawing::PositiveFixedAngle(drawing::Angle::fromDegree(Diagonal));
        shadow.alignment = drawing::AlignTopLeft;
        shadow.rotateWithShape = true;
        effects.setOuterShadow(shadow);
    }
    return SetTextEffects(effects);
}

HRESULT KTextFontBase::GetUnderline(int *on)
{
    const HRESULT hr = getInt(Chp::Underline, on);
    if (SUCCEEDED(hr))
        *on = *on != 0;
    return hr;
}

HRESULT KTextFontBase::SetUnderline(int on)
{
    // Turning the line on replaces whatever kind was set before with a single one.
    return SetPropA(Chp::Underline, on ? TxUnderlineSingle : TxUnderlineNone, 1);
}

HRESULT KTextFontBase::GetSize(int *size)
{
    const HRESULT hr = getInt(Chp::FontSize, size);
    // A size of 0 means that none is given, and callers get the default instead.
    if (SUCCEEDED(hr) && !*size)
        *size = TxDefaultFontSize;
    return hr;
}

HRESULT KTextFontBase::SetSize(int size)
{
    // Sizes out of range are moved to the nearest limit, not refused.
    return SetPropA(Chp::FontSize, qBound(TxMinFontSize, size, TxMaxFontSize), 1);
}

// Indexed by NameSlot, so the order must follow that enum; Other maps to the symbol face. The slot
// checks in GetName and SetName depend on there being four entries.
constexpr uint32_t kNameSlots[] = { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol };

HRESULT KTextFontBase::GetName(BSTR *name, int slot)
{
    if (!name || slot < 0 || slot > 3)
        return E_INVALIDARG;
    *name = nullptr;
    int id = int(GetPropA(kNameSlots[slot], nullptr));
    // A negative id stands for no face. S_FALSE passes SUCCEEDED, so callers must also expect a
    // null name.
    if (id < 0)
        return S_FALSE;
    if (TxThemeFont::isReference(id))
        id = _TxFontFamilyParse(id, m_theme, m_fontTable, slot == Complex ? 0 : GetLanguageID()); // that of Japanese is for Asian letters
    // The id is tested again because resolving a theme reference may have replaced it.
    TxFontFamilyName family;
    if (!m_fontTable || id < 0 || FAILED(m_fontTable->GetAt(id, &family)))
        return S_FALSE;
    *name = SysAllocString(family.faceName);
    return S_OK;
}

HRESULT KTextFontBase::SetName(const WCHAR *name, int slot)
{
    if (!name || slot < 0 || slot > 3)
        return E_INVALIDARG;
    // A theme font name is stored as a reference and needs no font table, so the run follows the
    // theme when GetName resolves it later. Other names are entered in the table and their index
    // is stored.
    int id = 0;
    if (FAILED(__TxParseSchemeName(QString::fromUtf16(name), &id))) {
        if (!m_fontTable)
            return E_FAIL;
        const HRESULT hr = m_fontTable->Add(TxFontFamilyName(QString::fromUtf16(name)), &id);
        if (FAILED(hr))
            return hr;
    }
    return SetPropA(kNameSlots[slot], id, 1);
}

int KTextFontBase::GetLanguageID(int *inherited)
{
    return int(GetPropA(Chp::Language, inherited));
}

HRESULT KTextFontBase::SetLanguageID(int language)
{
    return SetPropA(Chp::Language, language, 1);
}

int KTextFontBase::GetAltLanguageID(int *inherited)
{
    return int(GetPropA(Chp::AltLanguage, inherited));
}

HRESULT KTextFontBase::SetAltLanguageID(int language)
{
    return SetPropA(Chp::AltLanguage, language, 1);
}

ZVALUE KTextFontBase::GetHyperlink()
{
    return GetPropA(Chp::Actions, nullptr);
}

HRESULT KTextFontBase::SetHyperlink(ZVALUE actions)
{
    // Null removes the run's own value instead of storing 0, so an inherited action can show
    // through again.
    return actions ? SetPropA(Chp::Actions, actions, 1) : ClearProp(Chp::Actions);
}

bool KTextFontBase::HasTextAction()
{
    return GetHyperlink() != 0;
}

HRESULT KTextFontBase::GetDuplicate(IKTextFont **out)
{
    if (!out)
        return E_INVALIDARG;
    // Starts as null so that a Clone that fails without writing hands null to the caller.
    KTextFontBase *copy = nullptr;
    const HRESULT hr = Clone(&copy);
    *out = copy;
    return hr;
}

HRESULT KTextFontBase::ClearAll(const QList<uint32_t> &keep)
{
    // The ids are gathered first so that the bag is not changed while it is being walked.
    // ClearProp is used rather than ClearProp2, as clearing the Latin face must not take along a
    // partner listed in keep.
    QList<uint32_t> ids;
    GetSelfProps(ids);
    for (const uint32_t id : qAsConst(ids)) {
        if (!keep.contains(id))
            ClearProp(id);
    }
    return S_OK;
}

HRESULT KTextFontBase::ClearOMath()
{
    for (const uint32_t id : kMathProps)
        ClearProp(id);
    return S_OK;
}

void leaveMath(KPropertyBagRef *look)
{
    for (const uint32_t id : kMathProps)
        look->remove(id);
    // Goes further than ClearOMath: italic, the faces and the field properties are dropped as
    // well, so these fall back to the styles. The symbol face stays.
    for (const uint32_t id : { Chp::Italic, Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FieldId, Chp::FieldType,
             Chp::FieldFormat })
        look->remove(id);
}

void txPrepareFont(KTextFontBase *font, KPropertyBag *format, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language)
{
    // Without a format the font keeps the bag it has, for a new font the empty one from its
    // constructor. Passing null on would leave it with no bag to read or write.
    if (format)
        font->SetProperty(format);
    font->SetFontTable(table);
    font->SetTheme(theme);
    font->SetStyleList(styles);
    font->SetGlobalLCID(language);
}

HRESULT _TxCreateTextFont(KPropertyBag *bag, const QList<zav::KStyle *> &styles, IKFontTable *table,
    drawing::IThemeAgent *theme, uint32_t language, KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *font = zbase::KComObject<KTextFontBase>::create();
    txPrepareFont(font, bag, styles, table, theme, language);
    *out = font;
    return S_OK;
}
