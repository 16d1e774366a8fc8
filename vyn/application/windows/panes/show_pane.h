#pragma once
#include "vyn/application/windows/panes/pane.h"

namespace vynoldapi {
struct SlideShowView;
}

/// A pane of a document window that a running show fills: it paints and hears nothing itself. Without a show it is black.
class KPodiumShowPane : public KVPane {
public:
    /// input: the show's own sink, or the speaker's. Both are held until detachShowView().
    void attachShowView(vynoldapi::SlideShowView *show, IViewEvent *input);
    void detachShowView();
    bool hasShow() const { return m_input.get(); }

    void SetClientSize(int width, int height) override;
    void GetClientSize(int *width, int *height) override;
    IViewEvent *GetViewEvent() override;
    IActionTarget *GetActionTarget() override;
    IZAVDropTargetManager *GetDropTargetManager() override;
    HRESULT GetShownSlide(IUnknown **out) override;
    HRESULT QueryService(const GUID &id, void **out) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT OnPaint(zpt::PainterExt *painter) override;
    HRESULT OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b) override;

private:
    zbase::tv_stdptr<IKView> m_show;
    zbase::tv_stdptr<IViewEvent> m_input;
    QSize m_size { 0, 0 }; ///< device pixels
};
