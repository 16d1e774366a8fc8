/*
 * Declares a watcher made of two sinks, one for the slide collection and one for the designs. Both
 * report to the same presentation, and the design callbacks that report do so through changed(),
 * so listeners can't tell them apart. The constructor comes first, then watch.
 */
#pragma once
#include "core/base/com_object.h"
#include "vyn/model/document/presentation_collections.h"

class KVPresentation;
struct IPresentation;

/// Tells the listeners of a presentation that slides, layouts or masters came, went or moved.
class SlideListWatcher {
public:
    explicit SlideListWatcher(KVPresentation *presentation);
    void watch(IPresentation *model);

private:
    struct KKSlidesChangeEventsImpl final : zbase::KFakeUnknown<ISlidesEvents> {
        HRESULT OnSlideAdded(IUnknown *host, ISlide *slide) override;
        HRESULT OnSlideRemoving(IUnknown *host, ISlide *slide) override;
        HRESULT OnSlideMoved(IUnknown *host, ISlide *slide) override;
        // Set by the watcher's constructor; the callbacks use it without a check for null.
        KVPresentation *presentation = nullptr;
    };
    struct KKDesignsChangeEventsImpl final : zbase::KFakeUnknown<IDesignsEvents> {
        HRESULT OnMasterAdded(IUnknown *, IDesigns *, IMaster *) override { return changed(); }
        HRESULT OnDesignDeleting(IUnknown *, IDesigns *) override { return changed(); }
        // Only the finished move is told, so one move doesn't make two notices.
        HRESULT OnDesignMoving(IUnknown *, IDesign *) override { return S_OK; }
        HRESULT OnDesignMoved(IDesigns *, IDesign *) override { return changed(); }
        HRESULT OnMasterBaseRemoving(IUnknown *, IDesigns *, IMasterBase *) override { return changed(); }
        HRESULT changed();
        KVPresentation *presentation = nullptr;
    };
    KKSlidesChangeEventsImpl m_slides;
    KKDesignsChangeEventsImpl m_designs;
};
