#pragma once
#include "core/base/ptr.h"
#include "core/layer/view.h"

class KShowView;

/// The speaker's hands on a running show: paints it in the size of his pane, and takes his mouse and keys.
class KPodiumInput : public IViewEvent {
    Z_MAP_BEGIN(KPodiumInput)
    Z_ITEM(IViewEvent)
    Z_ITEM(IGeneralEvent)
    Z_MAP_END
public:
    KPodiumInput(KShowView *show, IKView *pane)
        : m_show(show)
        , m_pane(pane)
    {
    }
    /// The show is over.
    void forgetShow() { m_show = nullptr; }
    IKView *pane() const { return m_pane.get(); }
    /// Pixels of the audience's view; null: everything.
    void showChanged(const QRect *rect);
    void mapToGlobal(int *x, int *y) const;
    /// In the audience's view.
    QPoint pointOfShow(const QPoint &point) const { return toPane().inverted().map(point); }

    HRESULT OnPaint(zpt::PainterExt *painter) override;
    HRESULT OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnGesture(int, int, int) override { return NotHandled; }
    HRESULT OnTouchGesture(tagZAV_TouchGesture *) override { return NotHandled; }
    HRESULT OnWideChar(ULONG) override { return NotHandled; }

protected:
    virtual ~KPodiumInput() = default;

private:
    /// From pixels of the audience's view to those of the pane, which the slide fills. No scale while one has no size.
    QTransform toPane() const;

    KShowView *m_show; ///< null once it is over
    zbase::tv_stdptr<IKView> m_pane;
    QSize m_size { 0, 0 };
};
