#include "vyn/model/text/notes_text_stream.h"

#include "vyn/model/text/text_fonts.h"

HRESULT NotespageTextStreamProxy::GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range)
{
    zbase::tv_stdptr<KTextFontBase> own;
    const HRESULT hr = m_text->GetCurTextFont(span, out ? own.put() : nullptr, range);
    if (FAILED(hr) || !out)
        return hr;
    auto *font = zbase::KComObject<KVynNotespageTextFont>::create();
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

HRESULT NotespageTextStreamProxy::GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range)
{
    zbase::tv_stdptr<KTextParaBase> own;
    const HRESULT hr = m_text->GetCurTextPara(para, out ? own.put() : nullptr, range);
    if (FAILED(hr) || !out)
        return hr;
    auto *format = zbase::KComObject<KVynNotespageTextPara>::create();
    format->SetProperty(own->GetProperty());
    format->SetFontTable(own->fontTable());
    format->SetStyleList(own->styleList());
    *out = format;
    return S_OK;
}
