#pragma once
// What members of text objects answer: the value that all runs or paragraphs share, or that they differ.
#include "core/base/strings.h"
#include "core/drawing/format_item.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/automation/text/text_calls.h"

/// read: HRESULT (visit), which calls visit(T) for each part until it answers something else than S_OK.
template <class T, class Read> HRESULT commonTextValue(T *result, T mixed, Read &&read)
{
    if (!result)
        return E_INVALIDARG;
    T common {};
    bool first = true;
    const HRESULT hr = read([&](const T &own) {
        if (!first && !sameFormat(own, common))
            return S_FALSE;
        common = first ? own : common;
        first = false;
        return S_OK;
    });
    if (SUCCEEDED(hr))
        *result = hr == S_OK ? common : mixed;
    return FAILED(hr) ? hr : S_OK;
}

/// get: T (IKTextFont *)
template <class T, class Get> HRESULT commonOfRuns(const TextTarget &text, T *result, Get &&get, T mixed = T(MixedCode))
{
    return commonTextValue(result, mixed, [&](auto &&visit) {
        return text.readRuns([&](IKTextFont *font, const TextPiece &) { return visit(T(get(font))); });
    });
}

/// get: T (KTextParaBase *)
template <class T, class Get>
HRESULT commonOfParas(const TextTarget &text, T *result, Get &&get, T mixed = T(MixedCode))
{
    return commonTextValue(result, mixed, [&](auto &&visit) {
        return text.readParas([&](KTextParaBase *para, const TextPiece &) { return visit(T(get(para))); });
    });
}

/// slot: IKTextFont::Latin and the like.
inline QString faceOf(IKTextFont *font, int slot)
{
    zbase::tv_bstr name;
    font->GetName(name.put(), slot);
    return name.toQString();
}
inline int charProperty(IKTextFont *font, uint32_t id)
{
    return int(font->GetPropA(id, nullptr));
}
inline int paraProperty(KTextParaBase *para, uint32_t id)
{
    return int(para->GetPropA(id, nullptr, nullptr));
}
