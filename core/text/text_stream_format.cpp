// Formats of a stored text: working copies of them, and what a range has in common.
#include "core/text/text_stream.h"

#include "core/base/share.h"
#include "core/text/font_table.h"
#include "core/text/style_transfer.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"

using zav::KPropertyBag;
using zav::KPropertyBagRef;
using zav::PropertyState;

// The map parameter plays no part in the result. Without a text environment the language handed on
// is 0.
HRESULT KTextStreamBase::_CreateTextFont(KPropertyBag *bag, const QMap<int, zav::KStyle *> &,
    const QList<zav::KStyle *> &styles, KTextFontBase **out)
{
    IKTextEnv *env = GetTextEnv();
    return _TxCreateTextFont(bag, styles, GetFontTable(), _GetTheme(), env ? uint32_t(env->GetUiLanguage()) : 0, out);
}

// With out null this is just a lookup: the run's range goes to range and no font is made.
// Otherwise the font is put together from the run's own properties and the styles of its
// paragraph.
HRESULT KTextStreamBase::GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range)
{
    if (!out)
        return GetCurChpx(span, nullptr, range);
    *out = nullptr;
    KPropertyBagRef bag;
    // The run's range is needed here even if the caller passes none: it tells where to look for
    // the paragraph and is stored in the font.
    TxBeanGCPRange own;
    HRESULT hr = GetCurChpx(span, bag.put(), &own);
    if (FAILED(hr))
        return hr;
    if (range)
        *range = own;
    // The paragraph that holds the run's first character decides which styles apply. It gets a
    // null range, as the caller's range describes characters.
    zbase::tv_stdptr<KTextParaBase> para;
    GetCurTextPara(m_data.paraAt(own.start), para.put(), nullptr);
    QList<zav::KStyle *> styles;
    GetChpxStyleList(para.get(), styles);
    hr = _CreateTextFont(bag.get(), {}, styles, out);
    if (SUCCEEDED(hr)) {
        (*out)->Init(_zav_GetDataLayer(this), m_frame);
        (*out)->SetGCPRange(own);
    }
    return hr;
}

HRESULT KTextStreamBase::GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range)
{
    if (!out)
        return GetCurPapx(para, nullptr, range, 0);
    *out = nullptr;
    KPropertyBagRef bag;
    const HRESULT hr = GetCurPapx(para, bag.put(), range, 0);
    if (FAILED(hr))
        return hr;
    QList<zav::KStyle *> styles;
    GetPapxStyleList(bag.get(), styles);
    return _TxCreateTextPara(bag.get(), styles, GetFontTable(), out);
}

HRESULT KTextStreamBase::GetTextFontByIndex(int span, int, IKTextFont **out, TxBeanGCPRange *range)
{
    return AbstractTextStream::GetTextFontByIndex(span, out, range);
}

HRESULT KTextStreamBase::GetTextParaByIndex(int para, int, IKTextPara **out, TxBeanGCPRange *range)
{
    return AbstractTextStream::GetTextParaByIndex(para, out, range);
}

/// The value that a property has where nobody sets it counts as equal to a missing one.
static bool isDefault(const KPropertyBag *bag, uint32_t id)
{
    const ZVALUE *own = bag->ownValue(id);
    return !own || isEqualPropertyValue(id, *own, bag->schema()->entries[propertyKey(id)].preset);
}

/// Takes up another run: what it has different is marked as mixed.
static void mixIn(KPropertyBagRef &common, const KPropertyBag *bag)
{
    if (common.get() == bag)
        return;
    // The ids are collected first and marked at the end, since marking would change common while
    // forEach is still walking through it.
    QVector<uint32_t> mixed;
    common->forEach([&](uint32_t id, PropertyState state, ZVALUE value) {
        // A property already marked as mixed is not Present, so it is passed over and stays mixed
        // whatever this run holds.
        if (state != PropertyState::Present)
            return;
        // If both bags have the property, the values decide. If this run lacks it, the value in
        // common must equal the preset to pass: bold 1 against a run without bold becomes mixed.
        const ZVALUE *own = bag->ownValue(id);
        if (own ? !isEqualPropertyValue(id, value, *own) : !isDefault(common.get(), id))
            mixed.append(id);
    });
    // The second pass finds what the first can't see: properties that this run has and common
    // lacks.
    bag->forEach([&](uint32_t id, PropertyState state, ZVALUE) {
        if (state == PropertyState::Present && common->state(id) == PropertyState::Untouched && !isDefault(bag, id))
            mixed.append(id);
    });
    for (const uint32_t id : qAsConst(mixed))
        propBagSetMixed(common.ref(), id);
}

HRESULT KTextStreamBase::GetTextFonts(const TxBeanGCPRange *range, int, IKTextFont **out)
{
    if (!range || !out)
        return E_INVALIDARG;
    const int first = m_data.spanAt(range->start);
    KTextFontBase *font = nullptr;
    const HRESULT hr = GetCurTextFont(first, &font, nullptr);
    *out = font;
    if (FAILED(hr))
        return hr;
    KPropertyBagRef common(m_data.spans.at(first).chp);
    // A run that merely begins at the end of the range is outside. An empty range therefore takes
    // in the first run alone.
    for (int i = first + 1; i < m_data.spans.size() && m_data.spanStart(i) < range->end(); ++i)
        mixIn(common, m_data.spans.at(i).chp.get());
    // The font still has the properties and the range of the first run; both are replaced by those
    // of the whole range.
    font->SetProperty(common.get());
    font->SetGCPRange(*range);
    return S_OK;
}

HRESULT KTextStreamBase::GetTextParas(const TxBeanGCPRange *range, int, IKTextPara **out)
{
    if (!range || !out)
        return E_INVALIDARG;
    const int first = m_data.paraAt(range->start);
    KTextParaBase *para = nullptr;
    const HRESULT hr = GetCurTextPara(first, &para, nullptr);
    *out = para;
    if (FAILED(hr))
        return hr;
    KPropertyBagRef common(m_data.paras.at(first).pap);
    for (int i = first + 1; i < m_data.paras.size() && m_data.paraStart(i) < range->end(); ++i)
        mixIn(common, m_data.paras.at(i).pap.get());
    para->SetProperty(common.get());
    return S_OK;
}

// ------------------------------------------------------------------------------------------------ styles of the text

IKTextStyles *KTextStreamBase::GetTextBoxStyles()
{
    return m_data.boxStyles.get();
}

HRESULT KTextStreamBase::GetTextBoxStyles(IKTextStyles **out)
{
    return zbase::share(m_data.boxStyles.get(), out, S_FALSE);
}

HRESULT KTextStreamBase::SetTextBoxStyles(IKTextStyles *styles)
{
    // The two notifications enclose the assignment and get the same 0, 0, 2. The old styles must
    // still be in place at the first call.
    OnBeforeDataChange(0, 0, 2);
    m_data.boxStyles = styles;
    return OnAfterDataChange(0, 0, 2, 0, nullptr);
}

HRESULT KTextStreamBase::CreateTextBoxStyles(IKDataLayer *layer, int, IKTextStyles **out)
{
    // Without the default styles: what the text's own styles don't say comes from the sheets behind them.
    TxStyleSource *source = nullptr;
    const HRESULT hr = zav::createAtom(layer, &source);
    if (FAILED(hr))
        return hr;
    auto styles = zbase::adoptPtr(zbase::KComObject<KTextInShapeStyles>::create(source));
    source->Release();
    styles->ensureSheet(TextTypeOther);
    // With out the new styles go to the caller and the text stays as it is. Without it they become
    // the text's own through SetTextBoxStyles, which also sends the notifications.
    if (out)
        *out = styles.detach();
    else
        SetTextBoxStyles(styles.get());
    return S_OK;
}

zav::KStyleSheet *KTextStreamBase::_GetSelfTextStyleSheet()
{
    zav::KStyleSheet *sheet = nullptr;
    return m_data.boxStyles && m_data.boxStyles->GetStyleSheet(TextTypeOther, &sheet) == S_OK ? sheet : nullptr;
}

// ---------------------------------------------------------------------------------------------------------- copying

HRESULT KTextStreamBase::CopyDataTo(KTextStreamBase *target)
{
    if (!target)
        return E_INVALIDARG;
    // Everything is prepared in a copy and handed to the target in one go. The copy's numbers
    // still refer to the font table and picture bullets of this text, so they are translated to
    // those of the target.
    TxData data = m_data;
    const TxNumbering from { GetFontTable(), GetPicBulletMgr() }, to { target->GetFontTable(), target->GetPicBulletMgr() };
    for (TxSpan &span : data.spans)
        renumberCharacters(span.chp, from, to);
    for (TxPara &para : data.paras)
        renumberParagraph(para.pap, from, to);
    for (TxListEntry &list : data.lists)
        renumber(list, from, to);
    for (TxField &field : data.fields) {
        zbase::tv_stdptr<KPlaceholderFilter> copy;
        if (SUCCEEDED(field.filter->clone(copy.put())))
            field.filter = copy;
    }
    // The styles must be cloned before their levels are renumbered: until then data.boxStyles is
    // the object that this text uses, and renumbering would change the source.
    if (data.boxStyles)
        data.boxStyles = _TxCloneTextStyles(data.boxStyles.get(), _zav_GetDataLayer(target));
    zav::KStyleSheet *levels = nullptr;
    if (data.boxStyles && data.boxStyles->GetStyleSheet(TextTypeOther, &levels) == S_OK)
        renumber(levels, from, to);
    target->setData(std::move(data));
    return S_OK;
}

HRESULT KTextStreamBase::Clone(IUnknown *, ITextStream **out)
{
    if (!out)
        return E_INVALIDARG;
    KTextStreamBase *copy = nullptr;
    const HRESULT hr = zav::createAtom(this, &copy);
    if (FAILED(hr))
        return hr;
    copy->Init(m_frame);
    // CopyDataTo fails for a null target and nothing else, so its result needs no look here.
    CopyDataTo(copy);
    *out = copy;
    return S_OK;
}
