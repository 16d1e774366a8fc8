/*
 * Remembers which slide is being shown, so that fields can ask for it and its number. The slide is
 * kept as an id and looked up at each GetSlide(), which fails when the document no longer has it.
 * RestTextFilter() sets the slide for painting, but leaves the filter alone while values are
 * shown.
 */
#include "vyn/model/text/slide_text_filter.h"

#include "core/base/ptr.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"

HRESULT KTextFilter::SetSlide(ISlideBase *slide, int showValues)
{
    m_showValues = showValues;
    // Cleared first, so that a null slide, or a notes page without one, leaves none set.
    m_slideId = 0;
    if (!slide)
        return S_OK;
    if (slide->getSlideLayer()->getLayerType() == LayerType::NotesPage)
        slide = static_cast<INotesPage *>(slide)->slide();
    return slide ? slide->getSlideId(&m_slideId) : S_OK;
}

HRESULT KTextFilter::SetFixedNumber(int number)
{
    m_fixedNumber = number;
    return S_OK;
}

HRESULT KTextFilter::GetSlide(ISlideBase **slide, int *showValues)
{
    if (!slide || !showValues)
        return E_INVALIDARG;
    *slide = nullptr;
    *showValues = m_showValues;
    if (!m_slideId)
        return E_NOINTERFACE;
    SlideLayer *layer = m_presentation->documentLayer()->getSlideById(m_slideId);
    if (!layer)
        return E_FAIL;
    *slide = layer->getSlide();
    (*slide)->AddRef();
    return S_OK;
}

HRESULT KTextFilter::GetSlideNumber(int *number, const int *slideId)
{
    if (!number)
        return E_INVALIDARG;
    *number = m_fixedNumber;
    // Without a fixed number and without slideId the caller gets m_fixedNumber as it is, such as
    // -1.
    if (m_fixedNumber >= 1 || !slideId)
        return S_OK;
    // The index counts from 0: with 10 as first number, the third slide gets 10 + 2 = 12.
    int first = 1;
    *number = SUCCEEDED(m_presentation->pageSetup()->getFirstSlideNumber(&first))
        ? first + m_presentation->documentLayer()->getSlideIndex(*slideId)
        : 1;
    return S_OK;
}

HRESULT RestTextFilter(ISlideBase *slide)
{
    if (!slide)
        return E_INVALIDARG;
    IPresentation *presentation = slide->getPresentation();
    zbase::tv_stdptr<IKTextFilter> filter;
    if (!presentation || FAILED(presentation->getTextFilter(filter.put())))
        return E_FAIL;
    zbase::tv_stdptr<ISlideBase> shown;
    int showValues = 0;
    // The result can be ignored, since showValues is filled in even when no slide is set.
    filter->GetSlide(shown.put(), &showValues);
    if (!showValues) {
        filter->SetSlide(slide, 0);
        filter->SetFixedNumber(-1);
    }
    return S_OK;
}
