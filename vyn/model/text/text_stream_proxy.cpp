/*
 * Answers for a run's or paragraph's format by fetching the text's own one, having the derived
 * class create another for the same place, and copying properties, tables and style list into it.
 */
#include "vyn/model/text/text_stream_proxy.h"

#include "core/base/ptr.h"
#include "core/text/text_format.h"

HRESULT KTextStreamProxy::GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range)
{
    // Released on return, while the caller gets the reference that createFont made. Without out,
    // only range is filled.
    zbase::tv_stdptr<KTextFontBase> own;
    const HRESULT hr = m_text->GetCurTextFont(span, out ? own.put() : nullptr, range);
    if (FAILED(hr) || !out)
        return hr;
    KTextFontBase *font = createFont(own->gcpRange().start);
    font->SetProperty(own->GetProperty());
    font->SetFontTable(own->fontTable());
    font->SetTheme(own->theme());
    font->SetStyleList(own->styleList());
    font->SetGlobalLCID(own->globalLCID());
    font->Init(nullptr, own->textFrame());
    font->SetGCPRange(own->gcpRange());
    *out = font;
    return S_OK;
}

HRESULT KTextStreamProxy::GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range)
{
    // Asked for even when the caller passes no range, because createPara needs the start of the
    // paragraph.
    zbase::tv_stdptr<KTextParaBase> own;
    TxBeanGCPRange place;
    const HRESULT hr = m_text->GetCurTextPara(para, out ? own.put() : nullptr, &place);
    if (range && SUCCEEDED(hr))
        *range = place;
    if (FAILED(hr) || !out)
        return hr;
    KTextParaBase *format = createPara(place.start);
    format->SetProperty(own->GetProperty());
    format->SetFontTable(own->fontTable());
    format->SetStyleList(own->styleList());
    *out = format;
    return S_OK;
}
