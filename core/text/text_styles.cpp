/*
 * Keeps character and paragraph formats, with optional lists, for each level of several text
 * types. A KTextInShapeStyles finds a KStyleSheet by text type in its TxStyleSource; the sheet
 * finds a KStyle by an id packed from the level and the character or paragraph choice. Level
 * getters follow that path and answer S_FALSE where it ends early, while setters such as SetIndent
 * create the missing source, sheet or level on the way. Setters call beginChange before they touch
 * an atom's members, which locks the atom for writing and advances one shared change counter.
 */
#include "core/text/text_styles.h"

#include "core/drawing/dl_values.h"
#include "core/text/font_table.h"

#include <atomic>

// Shared by all documents of the process, so a change in one also makes results remembered for
// another look outdated. It wraps to 0 after 4294967295: test for a different value, not a greater
// one.
static std::atomic<uint32_t> s_changes { 0 };

uint32_t txStyleChanges()
{
    return s_changes;
}

// Call this before altering a member, so that the lock comes while the atom still has its old
// state. The counter advances even if the value stored afterwards equals the old one.
template <class Atom> static void beginChange(Atom *atom)
{
    _zav_WriteLockAtom(atom);
    ++s_changes;
}

namespace zav {


// The bag starts from the property table of its kind, so bag() has something to return before any
// SetPropertyBag. Every kind other than Paragraph gets the character table.
KStyle::KStyle(uint32_t id, Kind kind)
    : m_id(id)
    , m_kind(kind)
    , m_bag(kind == Paragraph ? getDefaultParaPropTable() : getDefaultTextPropTable())
{
}

HRESULT KStyle::GetPropertyBag(KPropertyBag **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = m_bag.get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KStyle::SetPropertyBag(KPropertyBag *bag)
{
    // Refusing null here keeps the promise that bag() is never null. The list entry is separate
    // and survives a change of bag.
    if (!bag)
        return E_INVALIDARG;
    beginChange(this);
    m_bag = KPropertyBagRef(bag);
    return S_OK;
}

HRESULT KStyle::setProperty(uint32_t id, ZVALUE value)
{
    beginChange(this);
    return m_bag.set(id, value);
}

void KStyle::setList(const TxListEntry &list)
{
    beginChange(this);
    m_list = list;
    m_hasList = true;
}

void KStyle::clearList()
{
    beginChange(this);
    // The old entry stays in m_list; list() hides it through the flag, and setList overwrites it.
    m_hasList = false;
}

zbase::tv_stdptr<KStyleSheet> KStyleSheet::create(IKDataLayer *layer)
{
    KStyleSheet *sheet = nullptr;
    createAtom(layer, &sheet);
    return zbase::adoptPtr(sheet);
}

// Works in two passes because a style can only be pointed at its new base once all copies exist.
// Example: old character level 1 builds on old level 0, so its copied bag still names old level 0;
// the second pass finds that style's id, 0, and puts in the copy's style 0. A base outside the old
// sheet matches nothing and stays as it is.
zbase::tv_stdptr<KStyleSheet> KStyleSheet::clone(IKDataLayer *layer) const
{
    auto copy = create(layer);
    for (const auto &style : m_styles) {
        KStyle *made = nullptr;
        copy->CreateStyle(style->id(), style->kind(), style->bag(), 0, &made);
        if (made && style->list())
            made->setList(*style->list());
    }
    // Levels that build on another one of the old sheet now build on its copy.
    for (const auto &style : qAsConst(copy->m_styles)) {
        const ZVALUE *base = style->bag()->ownValue(Chp::BaseStyle);
        for (const auto &old : m_styles) {
            // The stored value is the address of the IKPropertyBagOwner base, which can differ
            // from that of the KStyle itself. Comparing and storing must both use this cast, as
            // CreateDefaultStyles does.
            if (base && *base == reinterpret_cast<ZVALUE>(static_cast<IKPropertyBagOwner *>(old.get()))) {
                style->setProperty(Chp::BaseStyle,
                    reinterpret_cast<ZVALUE>(static_cast<IKPropertyBagOwner *>(copy->GetStyle(old->id()))));
                break;
            }
        }
    }
    return copy;
}

KStyle *KStyleSheet::GetStyle(uint32_t id)
{
    // The temporary pointer from value() goes away at once; the result stays valid because the map
    // holds its own reference. An unknown id gives null.
    return m_styles.value(id).get();
}

// For an id already present, the kind is ignored and a given bag replaces the old one; a null bag
// leaves the properties alone.
HRESULT KStyleSheet::CreateStyle(uint32_t id, int kind, KPropertyBag *bag, int, KStyle **out)
{
    KStyle *style = GetStyle(id);
    if (!style) {
        const HRESULT hr = createAtom(this, &style, id, KStyle::Kind(kind));
        if (FAILED(hr))
            return hr;
        // The sheet is locked only when its map gains an entry. A new bag for an existing style is
        // that style's change, and SetPropertyBag locks it.
        beginChange(this);
        m_styles.insert(id, zbase::adoptPtr(style));
    }
    if (bag)
        style->SetPropertyBag(bag);
    if (out)
        *out = style;
    return S_OK;
}

HRESULT KStyleSheet::RemoveStyle(uint32_t id)
{
    if (!m_styles.contains(id))
        return S_FALSE;
    // Removal drops the sheet's reference, so pointers borrowed from GetStyle for this id must not
    // be used afterwards.
    beginChange(this);
    m_styles.remove(id);
    return S_OK;
}

KStyle *KStyleSheet::level(int level, bool isPara) const
{
    // Level 2 is looked up as 2 for characters and as 0x40000002 for paragraphs, so both kinds
    // share one map.
    return m_styles.value(_GetTSIdByLevel(level, isPara)).get();
}

KStyle *KStyleSheet::ensureLevel(int level, bool isPara)
{
    KStyle *style = nullptr;
    CreateStyle(_GetTSIdByLevel(level, isPara), isPara ? KStyle::Paragraph : KStyle::Character, nullptr, 0, &style);
    return style;
}

}

using zav::KStyle;
using zav::KStyleSheet;

HRESULT __TxGetStyleList(int level, int isPara, const QList<KStyleSheet *> &sheets, QList<KStyle *> &out)
{
    // Sheets without this level are skipped, so positions in out need not match those in sheets.
    // Results are added behind whatever out already holds.
    for (KStyleSheet *sheet : sheets) {
        if (KStyle *style = sheet->level(level, isPara))
            out.append(style);
    }
    return S_OK;
}

HRESULT __TxGetTextStyleProp(const QList<KStyle *> &styles, uint32_t id, ZVALUE &value, int &missing, int)
{
    missing = 1;
    // With styles A (property not found), B (1800) and C (2400), the result is 1800 and C is not
    // asked. An empty list leaves missing at 1 and value untouched.
    for (KStyle *style : styles) {
        int notFound = 0;
        const ZVALUE found = getPropBagValue(style->bag(), id, &notFound);
        if (!notFound) {
            value = found;
            missing = 0;
            return S_OK;
        }
    }
    return S_FALSE;
}

// ------------------------------------------------------------------------------------------------ KTextInShapeStyles

HRESULT KTextInShapeStyles::CreateInShape(IKDataLayer *layer, int, int)
{
    // Kept without a reference, so the layer must outlive this object; edit() needs it if it has
    // to make a source.
    m_layer = layer;
    TxStyleSource *source = nullptr;
    const HRESULT hr = zav::createAtom(layer, &source);
    if (FAILED(hr))
        return hr;
    m_source = zbase::adoptPtr(source);
    // This may be S_FALSE when the layer brings its own styles. That is still success, so test
    // with FAILED.
    return CreateDefaultStyles();
}

// Changes to the source's own members start here. An object that never went through CreateInShape
// gets its source at the first change.
TxStyleSource *KTextInShapeStyles::edit()
{
    if (!m_source) {
        TxStyleSource *source = nullptr;
        zav::createAtom(m_layer, &source);
        m_source = zbase::adoptPtr(source);
    }
    beginChange(m_source.get());
    return m_source.get();
}

// Looks for exactly this type, without the fallback of GetStyleSheet. Writing to TextTypeHalfBody
// therefore makes a sheet of its own, which from then on hides the TextTypeBody sheet from readers
// of that type.
KStyleSheet *KTextInShapeStyles::ensureSheet(int type)
{
    if (m_source) {
        if (KStyleSheet *sheet = m_source->sheets.value(type).get())
            return sheet;
    }
    // The layer comes from the source because an object built over an existing source has no
    // m_layer.
    return edit()->sheets.insert(type, KStyleSheet::create(_zav_GetDataLayer(m_source.get())))->get();
}

/// Kinds of body and title without a sheet of their own share that of the plain kind.
static int plainType(int type)
{
    switch (type) {
    case TextTypeCenterBody:
    case TextTypeHalfBody:
    case TextTypeQuarterBody:
        return TextTypeBody;
    case TextTypeCenterTitle:
        return TextTypeTitle;
    default:
        return type;
    }
}

HRESULT KTextInShapeStyles::GetStyleSheet(int type, KStyleSheet **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (m_source) {
        *out = m_source->sheets.value(type).get();
        // The fallback works on whole sheets: a level missing from a type's own sheet is not
        // sought in the plain one.
        if (!*out)
            *out = m_source->sheets.value(plainType(type)).get();
    }
    return *out ? S_OK : S_FALSE;
}

HRESULT KTextInShapeStyles::GetStyle(int type, int level, int isPara, KStyle **out)
{
    if (!out)
        return E_INVALIDARG;
    KStyleSheet *sheet = nullptr;
    GetStyleSheet(type, &sheet);
    *out = sheet ? sheet->level(level, isPara) : nullptr;
    return *out ? S_OK : S_FALSE;
}

// Lists belong to paragraph styles, hence the 1. The pointer leads into the style itself, so use
// it before that style changes or goes.
static const TxListEntry *listOf(KTextInShapeStyles *styles, int type, int level)
{
    KStyle *style = nullptr;
    styles->GetStyle(type, level, 1, &style);
    return style ? style->list() : nullptr;
}

HRESULT KTextInShapeStyles::GetAutoNum(int type, int level, int *style, int *start)
{
    const TxListEntry *list = listOf(this, type, level);
    // Without a list the outputs still get the entry's defaults, style 3 and start 1; only S_FALSE
    // tells the difference.
    const TxListEntry entry = list ? *list : TxListEntry();
    if (style)
        *style = entry.style;
    if (start)
        *start = entry.start;
    return list ? S_OK : S_FALSE;
}

KAutoNum *KTextInShapeStyles::GetAutoNum(int type, int level)
{
    const TxListEntry *list = listOf(this, type, level);
    // m_answer owns the object, so the returned pointer lasts until the next call of this
    // overload. It holds a copy and does not follow later changes to the style.
    m_answer = list ? zbase::adoptPtr(new KAutoNum(*list)) : nullptr;
    return m_answer.get();
}

HRESULT KTextInShapeStyles::SetAutoNum(int type, int level, int style, int start)
{
    // The -1 removes any picture: numbering and picture bullets share one entry and replace each
    // other.
    ensureSheet(type)->ensureLevel(level, true)->setList({ style, start, -1 });
    return S_OK;
}

HRESULT KTextInShapeStyles::GetImageIndex(int type, int level, int *index)
{
    const TxListEntry *list = listOf(this, type, level);
    if (index)
        *index = list ? list->picture : -1;
    // An index of -1 covers both no list and a numbered list; only a real picture gives S_OK.
    return list && list->picture >= 0 ? S_OK : S_FALSE;
}

HRESULT KTextInShapeStyles::SetImageIndex(int type, int level, int index)
{
    // Overwrites earlier numbering, so GetAutoNum afterwards reports style 3 and start 1.
    ensureSheet(type)->ensureLevel(level, true)->setList({ 3, 1, index });
    return S_OK;
}

HRESULT KTextInShapeStyles::ClearAutoNum(int type, int level)
{
    KStyle *style = nullptr;
    if (GetStyle(type, level, 1, &style) == S_OK)
        style->clearList();
    return S_OK;
}

HRESULT KTextInShapeStyles::GetTabStops(int type, int level, ZVALUE *block)
{
    KStyle *style = nullptr;
    GetStyle(type, level, 1, &style);
    *block = style ? getPropBagValue(style->bag(), Pap::TabStops) : 0;
    return *block ? S_OK : S_FALSE;
}

HRESULT KTextInShapeStyles::SetTabStops(int type, int level, ZVALUE block)
{
    return ensureSheet(type)->ensureLevel(level, true)->setProperty(Pap::TabStops, block);
}

HRESULT KTextInShapeStyles::GetIndent(int type, int level, int *left, int *first)
{
    KStyle *style = nullptr;
    // S_OK means that the paragraph style exists, not that it sets an indent.
    const HRESULT hr = GetStyle(type, level, 1, &style);
    if (left)
        *left = style ? int(getPropBagValue(style->bag(), Pap::LeftIndent)) : 0;
    if (first)
        *first = style ? int(getPropBagValue(style->bag(), Pap::FirstIndent)) : 0;
    return hr;
}

HRESULT KTextInShapeStyles::SetIndent(int type, int level, int left, int first)
{
    KStyle *style = ensureSheet(type)->ensureLevel(level, true);
    style->setProperty(Pap::LeftIndent, left);
    return style->setProperty(Pap::FirstIndent, first);
}

bool KTextInShapeStyles::HasTextList(int type)
{
    KStyleSheet *sheet = nullptr;
    // True as soon as the sheet holds any style, whether or not that style has a list.
    return GetStyleSheet(type, &sheet) == S_OK && !sheet->isEmpty();
}

HRESULT KTextInShapeStyles::ResetStyle(int type)
{
    // Once its own sheet is gone, a type such as TextTypeHalfBody reads from the plain type's
    // sheet again.
    edit()->sheets.remove(type);
    return S_OK;
}

static HRESULT defaultBag(const zav::KPropertyBagRef &own, const KPropertySchema *schema, zav::KPropertyBag **out)
{
    if (!out)
        return E_INVALIDARG;
    // A bag made here is not stored in the source; SetDefaultPara or SetDefaultSpan must be called
    // to make it the default. The added reference keeps it alive after this local one ends.
    zav::KPropertyBagRef bag = own ? own : zav::KPropertyBagRef(schema);
    *out = bag.get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KTextInShapeStyles::GetDefaultPara(zav::KPropertyBag **out)
{
    return defaultBag(m_source ? m_source->defaultPara : zav::KPropertyBagRef(), getDefaultParaPropTable(), out);
}

HRESULT KTextInShapeStyles::SetDefaultPara(zav::KPropertyBag *bag)
{
    edit()->defaultPara = zav::KPropertyBagRef(bag);
    return S_OK;
}

HRESULT KTextInShapeStyles::GetDefaultSpan(zav::KPropertyBag **out)
{
    return defaultBag(m_source ? m_source->defaultSpan : zav::KPropertyBagRef(), getDefaultTextPropTable(), out);
}

HRESULT KTextInShapeStyles::SetDefaultSpan(zav::KPropertyBag *bag)
{
    edit()->defaultSpan = zav::KPropertyBagRef(bag);
    return S_OK;
}

HRESULT KTextInShapeStyles::_CreateInShapeStyle(uint32_t id, int kind, zav::KPropertyBag *bag, KStyle **out)
{
    return ensureSheet(TextTypeOther)->CreateStyle(id, kind, bag, 0, out);
}

/// Plain text of 18 points in the body font of the theme; each level builds on the one before and moves in by half an
/// inch.
HRESULT KTextInShapeStyles::CreateDefaultStyles()
{
    if (m_layer && m_layer->HasBuiltInStyles())
        return S_FALSE;
    HRESULT hr = S_OK;
    // Character and paragraph styles form two separate chains: index 0 holds the last character
    // style, index 1 the last paragraph style.
    KStyle *above[2] = { nullptr, nullptr };
    for (int level = 0; level <= TxMaxLevel; ++level) {
        zav::KPropertyBagRef chp(getDefaultTextPropTable()), pap(getDefaultParaPropTable());
        if (level == 0) {
            chp.set(Chp::FontSize, TxDefaultFontSize);
            chp.set(Chp::FontLatin, TxThemeFont::MinorLatin);
            chp.set(Chp::FontAsian, TxThemeFont::MinorAsian);
            chp.set(Chp::FontComplex, TxThemeFont::MinorComplex);
            chp.set(Chp::Kerning, 1200);
            auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color(drawing::Color::Text1))));
            chp.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
            pap.set(Pap::Alignment, TxAlignLeft);
            pap.set(Pap::RightToLeft, 0);
            pap.set(Pap::Kinsoku, 1);
            const TxTabStops tabs;
            const ZVALUE block = KSharedBlock::fromBytes(&tabs, sizeof tabs);
            pap.set(Pap::TabStops, block);
            // Gives up the reference from fromBytes; this must follow set, by which the bag takes
            // its own.
            KSharedBlock::unref(block);
        } else {
            chp.set(Chp::BaseStyle, reinterpret_cast<ZVALUE>(static_cast<IKPropertyBagOwner *>(above[0])));
            pap.set(Pap::BaseStyle, reinterpret_cast<ZVALUE>(static_cast<IKPropertyBagOwner *>(above[1])));
        }
        // Each level stores its full indent rather than a step added to its base: level 3 gets
        // 2160, an inch and a half.
        pap.set(Pap::LeftIndent, 720 * level);
        // above is replaced only after this level's bags have taken the previous styles as their
        // base.
        _CreateInShapeStyle(_GetTSIdByLevel(level, 0), KStyle::Character, chp.get(), &above[0]);
        hr = _CreateInShapeStyle(_GetTSIdByLevel(level, 1), KStyle::Paragraph, pap.get(), &above[1]);
    }
    return hr;
}

// -------------------------------------------------------------------------------------------------- style sources

HRESULT _TxCreateStyleSource(IKDataLayer *layer, IUnknown **out, int)
{
    if (!out)
        return E_INVALIDARG;
    TxStyleSource *source = nullptr;
    const HRESULT hr = zav::createAtom(layer, &source);
    *out = static_cast<IKAtomData *>(source);
    return hr;
}

HRESULT _TxCreateTextStyles(IKDataLayer *, IUnknown *source, IKTextStyles **out)
{
    // The casts are unchecked: source must be the IKAtomData side of a TxStyleSource, as
    // _TxCreateStyleSource returns it.
    if (!source || !out)
        return E_INVALIDARG;
    *out = zbase::KComObject<KTextInShapeStyles>::create(static_cast<TxStyleSource *>(static_cast<IKAtomData *>(source)));
    return S_OK;
}

zbase::tv_stdptr<IKTextStyles> _TxCloneTextStyles(IKTextStyles *styles, IKDataLayer *layer)
{
    KStyleSheet *sheet = nullptr;
    TxStyleSource *source = nullptr;
    // Only the TextTypeOther sheet is carried over; sheets of other types and the default bags are
    // not.
    if (!styles || styles->GetStyleSheet(TextTypeOther, &sheet) != S_OK || FAILED(createAtom(layer, &source)))
        return {};
    source->sheets.insert(TextTypeOther, sheet->clone(layer));
    const auto copy = zbase::adoptPtr<IKTextStyles>(zbase::KComObject<KTextInShapeStyles>::create(source));
    // The new styles object holds its own reference by now, so the one from createAtom is released
    // and the copy alone keeps the source alive.
    source->Release();
    return copy;
}
