/*
 * Counts references for text fields and draws them: renderSpan gets a string from the subclass's
 * getText, hands it to the renderer with the font last given to SetChpx, then frees it.
 */
#include "core/text/field.h"

#include "core/base/strings.h"

HRESULT KPlaceholderFilter::_QueryInterface(const GUID &, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    return E_NOINTERFACE;
}

uint32_t KPlaceholderFilter::AddRef()
{
    return uint32_t(++m_count);
}

uint32_t KPlaceholderFilter::Release()
{
    const int32_t left = --m_count;
    // The count starts at 1 for the creator, so the creator's Release ends the object unless
    // someone else has called AddRef.
    if (left == 0)
        delete this;
    return uint32_t(left);
}

KPlaceholderFilter::~KPlaceholderFilter() = default;

HRESULT KPlaceholderFilter::renderSpan(KTextRenderBase *renderer)
{
    BSTR text = nullptr;
    const HRESULT hr = getText(&text);
    if (FAILED(hr))
        return hr;
    const HRESULT added = renderer->AddSpan(text, int(SysStringLen(text)), m_font, 0, 0);
    SysFreeString(text);
    return added;
}

void KPlaceholderFilter::SetRunRange(int start, int length)
{
    m_runStart = start;
    m_runLength = length;
}

void KPlaceholderFilter::SetChpx(IKTextFont *font)
{
    m_font = font;
}
