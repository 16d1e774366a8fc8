#include "vyn/model/text/text_fields.h"

#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

using zbase::tv_stdptr;

/// Null outside of slides.
static ISlideBase *slideOf(IKTextFont *font)
{
    auto *base = dynamic_cast<KTextFontBase *>(font);
    drawing::AbstractTextFrame *frame = base ? base->textFrame() : nullptr;
    return frame ? getSlideBase(frame) : nullptr;
}

HRESULT KSlideNumFilter::clone(KPlaceholderFilter **out)
{
    return _TxCreateSlideNum(m_slideId, m_filter.get(), out);
}

HRESULT KSlideNumFilter::getText(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // A slide's own text shows its own number, whoever asks; that of a master shows the slide's that is painted with it.
    ISlideBase *home = slideOf(m_font);
    if (home && !home->isMasterKind())
        RestTextFilter(home);

    tv_stdptr<ISlideBase> shown;
    int showValues = 0;
    const HRESULT hr = m_filter->GetSlide(shown.put(), &showValues);
    if (FAILED(hr))
        return hr;
    if (!showValues && shown->isMasterKind()) {
        *out = SysAllocString(zrt::kCachedTr("vyn_textbean", "<#>", "VY_TXNUMBERAREA"));
        return S_OK;
    }
    int id = m_slideId, number = 0;
    if (slideCategoryOf(id) != CategorySlide)
        shown->getSlideId(&id);
    m_filter->GetSlideNumber(&number, &id);
    *out = bstrFrom(QString::number(number));
    return S_OK;
}

HRESULT _TxCreateSlideNum(int slideId, IKTextFilter *filter, KPlaceholderFilter **out)
{
    if (!filter || !out)
        return E_INVALIDARG;
    *out = new KSlideNumFilter(slideId, filter);
    return S_OK;
}
