#pragma once
#include "vyn/animation/model/slide_timing.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/presentation/show/player_parameters.h"
#include "vyn/model/slides/slide.h"

#include <QRect>

#include <memory>

struct IKVynView;

/// A page that plays in the pane where it is edited.
class KPrevPlayerPara : public KPlayerCtrlPara, public IKPreviewPara {
    Z_MAP_BEGIN(KPrevPlayerPara)
    Z_ITEM(IKPlayerCtrlPara)
    Z_ITEM(IKPlayParameter)
    Z_ITEM(IKPreviewPara)
    Z_MAP_END
public:
    /// parts: of IKPreviewPara. timing: null for the effects that the page has.
    HRESULT setup(KVPresentation *presentation, ISlideBase *page, int parts, const KEzuOperation *timing);
    /// Owns the show, so it isn't held.
    void setWindow(vynoldapi::SlideShowWindow *window) { m_window = window; }

    HRESULT QueryObject(const GUID &id, void **out) override;
    HRESULT GetShowSlides(IKShowSlides **out) override;
    bool GetBlackSlideAtEnd() override { return false; }
    bool IsLoopUntilStopped() override { return false; }
    int GetAdvanceMode() override { return ByHand; }
    int GetShowType() override { return BySpeaker; }
    bool ShowsWithoutAnimation() override { return false; }
    bool ShowsWithoutNarration() override { return false; }

    int GetParts() override { return m_parts; }
    ISlideBase *GetPage() override { return m_page.get(); }
    ISlideBase *GetPageBefore() override;
    const KEzuOperation *GetTiming() override { return m_timing.get(); }
    void Finished() override;

protected:
    KPrevPlayerPara() = default;
    virtual ~KPrevPlayerPara() = default;

private:
    KVPresentation *m_document = nullptr;
    vynoldapi::SlideShowWindow *m_window = nullptr;
    zbase::tv_stdptr<ISlideBase> m_page;
    zbase::tv_stdptr<KShowSlides> m_slide;
    std::unique_ptr<KEzuOperation> m_timing;
    int m_parts = 0;
};

/// Where the page lies in its pane, in device pixels of it; null when nothing of it is seen.
QRect computePanePreviewRect(IKVynView *pane);
