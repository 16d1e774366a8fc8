/*
 * Lays out slide texts for a pane and notices when the slide number or slide count they were laid
 * out with is out of date. Init fetches the text filter of the presentation, through which the
 * current slide and its number are asked for later. _Render notes number and count before the base
 * class does its work, and needRender compares them with the present ones.
 */
#include "vyn/model/textview/text_view_hit.h"

#include "core/text/field.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/text/text_fields.h"

using zbase::tv_stdptr;

// Without a frame, slide or presentation the filter stays unset, and getCurPageNum then answers
// -1.
void KVynTextViewHit::Init(drawing::ITextFrameRender *render)
{
    KTextViewHitBase::Init(render);
    const drawing::AbstractTextFrame *frame = render ? render->getTextFrame() : nullptr;
    ISlideBase *slide = frame ? getSlideBase(frame) : nullptr;
    if (slide && slide->getPresentation())
        slide->getPresentation()->getTextFilter(m_textFilter.put());
}

int KVynTextViewHit::GetTextHeader()
{
    ITextStream *text = GetTextStream();
    return text ? text->GetTextHeader() : int(TextTypeOther);
}

bool KVynTextViewHit::_IsTitleHeader()
{
    const int type = GetTextHeader();
    return type == TextTypeTitle || type == TextTypeCenterTitle;
}

double KVynTextViewHit::_GetMinFontScale()
{
    return _IsTitleHeader() ? 0.9 : KTextViewHitBase::_GetMinFontScale();
}

// ------------------------------------------------------------------------------------------------------- slide numbers

int KVynTextViewHit::getCurPageNum()
{
    tv_stdptr<ISlideBase> slide;
    int showValues = 0, id = 0, number = -1;
    // The order of the tests matters: the slide is only touched once GetSlide has succeeded. A
    // master has no number of its own and gives -1 unless showValues is set.
    if (!m_textFilter || FAILED(m_textFilter->GetSlide(slide.put(), &showValues))
        || (!showValues && slide->isMasterKind()))
        return -1;
    slide->getSlideId(&id);
    m_textFilter->GetSlideNumber(&number, &id);
    return number;
}

int KVynTextViewHit::getSlideCount()
{
    ITextStream *text = GetTextStream();
    const drawing::AbstractTextFrame *frame = text ? text->GetTextFrame() : nullptr;
    return frame ? slideCountOf(getSlideBase(frame)) : 0;
}

HRESULT KVynTextViewHit::_Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache)
{
    m_slideNumber = getCurPageNum();
    m_slideCount = getSlideCount();
    return KTextViewHitBase::_Render(stream, rect, cache);
}

bool KVynTextViewHit::needRender()
{
    ITextStream *text = GetTextStream();
    // The numbers are compared only when a field other than a date is found, so a text without
    // fields, or with nothing but dates, never asks for a new layout here. Fields that cannot be
    // fetched are passed over.
    for (int i = 0, n = text ? text->GetPlaceholderCount() : 0; i < n; ++i) {
        int pos = 0;
        tv_stdptr<KPlaceholderFilter> field;
        if (FAILED(text->GetPlaceholder(i, pos, field.put())) || field->fieldKind() == FieldDateTime)
            continue;
        if (m_slideNumber != getCurPageNum() || m_slideCount != getSlideCount())
            return true;
    }
    return false;
}

// -------------------------------------------------------------------------------------------------------------- making

KTextViewHitBase *_TxCreateVynTextViewHit(
    drawing::AbstractTextframeVisual *visual, const QRect &region, unsigned flags, unsigned second, int renderContent)
{
    auto *hit = zbase::KComObject<KVynTextViewHit>::create();
    hit->Init(visual);
    hit->SetRenderContent(renderContent);
    hit->SetTextRegion(region, &flags, &second);
    return hit;
}
