/*
 * Turns changes to a model's slides and designs into a core notice and a SlideList event. The
 * constructor gives both sinks their presentation, watch hooks them to the model, and each
 * callback defined here ends in tell.
 */
#include "vyn/application/presentation/events/slide_list_watcher.h"

#include "core/base/notify_records.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"

SlideListWatcher::SlideListWatcher(KVPresentation *presentation)
{
    m_slides.presentation = m_designs.presentation = presentation;
}

void SlideListWatcher::watch(IPresentation *model)
{
    // The model gets addresses of members, so this object may neither move nor go while the model
    // can still call them.
    model->slides()->addSink(&m_slides, nullptr);
    model->designs()->addSink(&m_designs, nullptr);
}

static HRESULT tell(KVPresentation *presentation, int code, ZVALUE argument)
{
    zavNotify notify(code, presentation, argument);
    presentation->FireCoreNotify(&notify);
    presentation->events().FireEvent(PresentationEvent::SlideList, 0);
    return S_OK;
}

HRESULT SlideListWatcher::KKSlidesChangeEventsImpl::OnSlideAdded(IUnknown *, ISlide *slide)
{
    int index = 0;
    presentation->model()->slides()->indexOf(slide, &index);
    // Positions are told from 1: index 0 goes out as 1.
    return tell(presentation, NotifySlideAdded, index + 1);
}

HRESULT SlideListWatcher::KKSlidesChangeEventsImpl::OnSlideRemoving(IUnknown *, ISlide *slide)
{
    // Here the argument is the slide's address, not a position.
    return tell(presentation, NotifySlideGone, reinterpret_cast<ZVALUE>(slide));
}

HRESULT SlideListWatcher::KKSlidesChangeEventsImpl::OnSlideMoved(IUnknown *, ISlide *)
{
    return tell(presentation, NotifySlidesChanged, 0);
}

HRESULT SlideListWatcher::KKDesignsChangeEventsImpl::changed()
{
    return tell(presentation, NotifySlidesChanged, 0);
}
