/*
 * Turns formatting of sample text on a master or layout into changes of level styles. A format
 * object is made for a range and notes the levels in it; what is set on it goes through write() to
 * the style of each of these levels, between OnBeforeDataChange() and OnAfterDataChange(). Before
 * the styles change, the same property is taken out of the sample text and its own list styles.
 * Afterwards refresh() fetches the style list again, so that the object reads back what it wrote.
 * Languages, equation marks and the level of a paragraph go round this path and stay with the
 * text.
 */
#include "vyn/model/text/master_text_styles.h"

#include "core/text/text_services.h"
#include "core/text/text_styles.h"

using zav::KPropertyBagRef;
using zav::KStyle;

KVynTextStyleBase::KVynTextStyleBase(KVynTextStreamMasterBase *text, const TxBeanGCPRange &range)
    : m_text(text)
    , m_textRange(range)
    , m_levels(text->levelsIn(range))
{
}

// S_FALSE says that nothing had to change, because there is no style or it has no value of its own
// for id; a value that it merely inherits stays.
static HRESULT removeFrom(KStyle *style, uint32_t id)
{
    if (!style || !style->bag()->ownValue(id))
        return S_FALSE;
    KPropertyBagRef bag(style->bag());
    bag.remove(id);
    return style->SetPropertyBag(bag.get());
}

// A size set on a range over levels 0 and 1 ends as two calls of setProperty(), one for each
// level's style. The first failure ends the loop, and levels before it keep the new value.
HRESULT KVynTextStyleBase::write(uint32_t id, ZVALUE value, bool isPara) const
{
    zav::KStyleSheet *sheet = m_text->getLevelStyleSheet();
    if (!sheet)
        return E_FAIL;
    m_text->OnBeforeDataChange(0, 0, 2);
    clearInText(id, isPara);
    HRESULT hr = S_OK;
    for (const int level : m_levels) {
        KStyle *style = sheet->ensureLevel(level, isPara);
        hr = style ? style->setProperty(id, value) : E_OUTOFMEMORY;
        if (FAILED(hr))
            break;
    }
    // Also reached after a failed level, so that OnBeforeDataChange() gets its partner; the caller
    // is told hr and not the result of this call.
    m_text->OnAfterDataChange(0, 0, 2, 0, nullptr);
    return hr;
}

// Other than write() this makes no styles: it asks level() and not ensureLevel(), and removeFrom()
// passes over a null.
HRESULT KVynTextStyleBase::remove(uint32_t id, bool isPara) const
{
    zav::KStyleSheet *sheet = m_text->getLevelStyleSheet();
    if (!sheet)
        return E_FAIL;
    m_text->OnBeforeDataChange(0, 0, 2);
    clearInText(id, isPara);
    for (const int level : m_levels)
        removeFrom(sheet->level(level, isPara), id);
    return m_text->OnAfterDataChange(0, 0, 2, 0, nullptr);
}

/// What the sample text or its own list styles say would hide what its level says now.
void KVynTextStyleBase::clearInText(uint32_t id, bool isPara) const
{
    IKTextStyles *own = m_text->GetTextBoxStyles();
    zav::KStyleSheet *ownSheet = nullptr;
    // Where the text's own sheet is itself the level sheet it is left alone here, since write()
    // and remove() change it themselves.
    if (own && own->GetStyleSheet(TextTypeOther, &ownSheet) == S_OK && ownSheet != m_text->getLevelStyleSheet()) {
        for (const int level : m_levels)
            removeFrom(ownSheet->level(level, isPara), id);
    }
    // The bag serves as a list of ids for TxRemoveIds, so the value 0 is a mere filler.
    KPropertyBagRef ids(isPara ? getDefaultParaPropTable() : getDefaultTextPropTable());
    ids.set(id, 0);
    TxBeanGCPRange at;
    // Goes through the whole text and not just m_textRange, because another sample paragraph of
    // the same level would hide the style as well.
    for (int i = 0; i < m_text->GetParaCount(); ++i) {
        KPropertyBagRef pap;
        if (FAILED(m_text->GetCurPapx(i, pap.put(), &at, 0)) || !m_levels.count(int(pap.value(Pap::Level))))
            continue;
        if (isPara) {
            if (pap.has(id))
                m_text->SetParaProp(at, ids.get(), TxRemoveIds, 0, 0);
            continue;
        }
        TxBeanGCPRange run;
        // Taking out a property moves no letters, so run.end() still leads to the next run after
        // SetTextProp().
        for (int pos = at.start; pos < at.end(); pos = run.end()) {
            KPropertyBagRef chp;
            if (FAILED(m_text->GetCurChpx(m_text->LocateSpanGCP(pos), chp.put(), &run)))
                return;
            if (chp.has(id))
                m_text->SetTextProp(run, ids.get(), TxRemoveIds, 0, 0, nullptr);
        }
    }
}

// Asks the lowest level alone, as a std::set is sorted: for levels 1 and 2 the answer is that of
// level 1.
bool KVynTextStyleBase::isOwn(uint32_t id, bool isPara) const
{
    IKTextStyles *own = m_text->GetTextBoxStyles();
    KStyle *style = nullptr;
    return own && !m_levels.empty() && own->GetStyle(TextTypeOther, *m_levels.begin(), isPara, &style) == S_OK && style
        && style->bag()->ownValue(id);
}

// An id is added once for each level that sets it, so a range over several levels can list it more
// than once.
void KVynTextStyleBase::listProps(QList<uint32_t> &ids, bool isPara) const
{
    zav::KStyleSheet *sheet = m_text->getLevelStyleSheet();
    for (const int level : m_levels) {
        if (KStyle *style = sheet ? sheet->level(level, isPara) : nullptr) {
            style->bag()->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE) {
                if (state == zav::PropertyState::Present)
                    ids.append(id);
            });
        }
    }
}

// ---------------------------------------------------------------------------------------------------------- characters

zav::KPropertyBag *KVynTextFontStyle::GetProperty()
{
    // An equation goes first and hands out the whole of m_bag; otherwise there are at most the
    // languages that SetPropA() gathered in m_letters.
    if (m_bag.has(Chp::Math) && m_bag.value(Chp::Math))
        return m_bag.get();
    return m_letters.has(Chp::Language) || m_letters.has(Chp::AltLanguage) ? m_letters.get() : nullptr;
}

ZVALUE KVynTextFontStyle::GetPropA(uint32_t id, int *inherited)
{
    const ZVALUE value = KTextFontBase::GetPropA(id, inherited);
    // A value from the text's own list style counts as set here, although it reaches the font
    // through a style.
    if (inherited && *inherited && isOwn(id, false))
        *inherited = 0;
    return value;
}

HRESULT KVynTextFontStyle::SetPropA(uint32_t id, ZVALUE value, int flag)
{
    switch (id) {
    case Chp::Language:
    case Chp::AltLanguage:
        // A language belongs to the letters and not to their level, so it goes round write() and
        // waits in m_letters for GetProperty().
        m_letters.set(id, value);
        return KTextFontBase::SetPropA(id, value, flag);
    case Chp::ProgramMade:
    case Chp::Math:
    case Chp::MathScript:
    case Chp::MathStyle:
    case Chp::MathLiteral:
    case Chp::MathNormal:
    case Chp::MathBreak:
        return KTextFontBase::SetPropA(id, value, flag);
    case Chp::Actions:
        return S_OK; // styles have no links
    default:
        break;
    }
    const HRESULT hr = write(id, value, false);
    refresh(id);
    return hr;
}

// Drops id from m_bag, where an old value would stand before the one just written to the style.
// The styles are those of the paragraph in which the range starts.
void KVynTextFontStyle::refresh(uint32_t id)
{
    zbase::tv_stdptr<KTextParaBase> para;
    m_text->GetCurTextPara(m_text->LocateParaGCP(m_textRange.start), para.put(), nullptr);
    QList<KStyle *> styles;
    m_text->GetChpxStyleList(para.get(), styles);
    SetStyleList(styles);
    m_bag.remove(id);
}

HRESULT KVynTextFontStyle::ClearProp(uint32_t id)
{
    // Behind a layout stands its master; behind a master nothing that could take over.
    return m_text->getLevelStyleSheet() == m_text->ownStyleSheet() ? remove(id, false) : S_OK;
}

int KVynTextFontStyle::GetSelfProps(QList<uint32_t> &ids)
{
    listProps(ids, false);
    return ids.size();
}

// The constructor looks up the levels again, so the copy covers those that m_textRange touches at
// the time of cloning.
HRESULT KVynTextFontStyle::Clone(KTextFontBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *copy = zbase::KComObject<KVynTextFontStyle>::create(m_text.get(), m_textRange);
    txPrepareFont(copy, m_bag.get(), m_styles, m_fontTable, m_theme, m_language);
    copy->Init(nullptr, m_frame);
    copy->SetGCPRange(m_range);
    *out = copy;
    return S_OK;
}

// ---------------------------------------------------------------------------------------------------------- paragraphs

ZVALUE KVynTextParaStyle::GetPropA(uint32_t id, int *inherited, int *isDefault)
{
    const ZVALUE value = KTextParaBase::GetPropA(id, inherited, isDefault);
    if (inherited && *inherited && isOwn(id, true))
        *inherited = 0;
    return value;
}

HRESULT KVynTextParaStyle::SetPropA(uint32_t id, ZVALUE value, int flag)
{
    if (id == Pap::ListId)
        return S_OK; // the level's style holds its list
    if (id != Pap::Level) {
        const HRESULT hr = write(id, value, true);
        refresh(id);
        return hr;
    }
    // The level is the one property that the paragraph stores itself, and this flag lets
    // GetProperty() hand out m_bag. The bag is emptied first, so that no other property goes into
    // the text along with the level.
    m_outlineSet = true;
    m_bag = KPropertyBagRef(getDefaultParaPropTable());
    return KTextParaBase::SetPropA(id, value, flag);
}

void KVynTextParaStyle::refresh(uint32_t id)
{
    // Here m_bag chooses the styles, where the font's refresh() has to ask the text for a
    // paragraph.
    QList<KStyle *> styles;
    m_text->GetPapxStyleList(m_bag.get(), styles);
    SetStyleList(styles);
    m_bag.remove(id);
}

HRESULT KVynTextParaStyle::Clone(KTextParaBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *copy = zbase::KComObject<KVynTextParaStyle>::create(m_text.get(), m_textRange);
    copy->SetProperty(m_bag.get());
    copy->SetFontTable(m_fontTable);
    copy->SetStyleList(m_styles);
    *out = copy;
    return S_OK;
}
