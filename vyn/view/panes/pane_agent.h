#pragma once
#include "core/base/ptr.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QObject>
#include <QSize>

/// Stands between a view widget and its pane: keeps zoom, resolution and size, and lays the pane out when one changes.
class KPaneAgent : public IPaneService, public IThumbnailTool {
    Z_MAP_BEGIN(KPaneAgent)
    Z_ITEM(IPaneService)
    Z_ITEM(IThumbnailTool)
    Z_MAP_END
public:
    explicit KPaneAgent(KPaneBase *pane);
    virtual ~KPaneAgent() = default;

    HRESULT Paint(zpt::PainterExt *painter) override;
    bool IsItemPane() override { return m_pane->IsItemPane(); }
    HRESULT LoadPendingPreviews(QRect *dirty, bool *loaded, bool *more) override;
    HRESULT HitTest(int x, int y, ZavHitTest *out) override;
    HRESULT SetZoom(double zoom, bool fit) override;
    double GetZoom() override { return m_coord->scaleX; }
    HRESULT ComputeFitZoom(double *zoom) override;
    HRESULT Refresh(int message, int request, int position) override;
    bool IsInAutoScrollZone(int x, int y) override { return m_pane->IsInAutoScrollZone(x, y); }
    HRESULT Notify(unsigned flags, const SlideChange *change) override;
    HRESULT NotifySelection(unsigned flags) override;
    HRESULT SetDocumentControl(VynAbstractDocumentControl *control) override;
    HRESULT SetClientSize(int width, int height, bool fit) override;
    HRESULT QueryService(const GUID &id, void **out) override;
    HRESULT SetFocused(bool focused) override { return m_pane->SetFocused(focused); }
    HRESULT SetPaneVisible(bool visible) override;
    int GetColumnCount() override { return m_pane->GetColumnCount(); }
    bool HasSectionsShown() override { return m_pane->HasSectionsShown(); }
    HRESULT ScrollToRect(const QRect &twips) override;
    HRESULT ScrollTo(const QPoint &twips) override;
    HRESULT SetResolution(double dpiX, double dpiY) override;
    HRESULT GetResolution(double *dpiX, double *dpiY) override;
    void SetBackgroundColors(QRgb top, QRgb bottom) override;
    void GetBackgroundColors(QRgb *top, QRgb *bottom) override;

    HRESULT ScrollToSlide(int index) override;

private:
    QRectF client() const { return { QPointF(), QSizeF(m_size) }; }
    HRESULT relayout(bool fit, int message, int request, int position);
    /// Of thousands of changes in one turn of the event loop the first is seen at once, and all others at its end, or when
    /// somebody asks where things are.
    void relayoutInTurn();
    void settle();

    zbase::tv_stdptr<KPaneBase> m_pane;
    zbase::tv_stdptr<KCoordService> m_coord;
    QSize m_size;
    bool m_isSeen = false; ///< painted once
    QObject m_turn; ///< its calls come when this turn is over
    bool m_isTurnBegun = false, m_isStale = false;
};
