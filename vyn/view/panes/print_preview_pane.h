#pragma once
#include "core/base/ptr.h"
#include "vyn/view/panes/scroll_handler.h"
#include "vyn/view/printing/print_agent.h"

/// A DocumentChange: print options, which only the preview shows.
constexpr unsigned PrintedPagesChanged = 0x400;

/// The pages of the print preview, for tools and commands. They count from 0, points are twips.
struct IPrintPreviewInfo : IUnknown {
    virtual int GetPageCount() = 0;
    virtual int GetCurrentPage() = 0;
    /// The first slide on the current page; 0 without one.
    virtual int GetCurrentSlideId() = 0;
    /// The page under a point of the pane, which becomes one of the page; -1 beside all pages.
    virtual int HitTestPage(int *x, int *y) = 0;
    /// Where the view has to stand so that it has a point of a page in its middle.
    virtual QPoint PositionOf(int page, const QPoint &point) = 0;
};
Z_IID(IPrintPreviewInfo, "54EE70B6-3910-41F4-9161-B80D059FD404")

/// What the printer would get, page below page. Each page has a cell as high as the view, so that a whole page is seen
/// alone.
class KPrintPreviewPane : public KScrollHandler, public IPrintPreviewInfo {
    Z_MAP_BEGIN(KPrintPreviewPane)
    Z_ITEM(IVynHitTestInfo)
    Z_ITEM(IPaneCore)
    Z_ITEM(ICoordCore)
    Z_ITEM(IPrintPreviewInfo)
    Z_MAP_END
public:
    ~KPrintPreviewPane() override;

    bool WantsNotification(PaneChange kind, unsigned flags) override;
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT SetViewRect(KCoordService *coord, const QRectF &client) override;
    HRESULT Paint(zpt::PainterExt *painter, const QSize &client) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;
    HRESULT ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom) override;
    HRESULT GetCurrentIndex(int *out) override;

    int GetPageCount() override;
    int GetCurrentPage() override { return m_page; }
    int GetCurrentSlideId() override;
    int HitTestPage(int *x, int *y) override;
    QPoint PositionOf(int page, const QPoint &point) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    QSizeF GetContentExtent() const override;
    HRESULT GetEnsurePosition(const QRectF &visible, QPointF *position) const override;
    double SnapVertical(double position) const override;
    void GetVerticalSteps(const QRectF &visible, int *line, int *page) const override;

private:
    /// Laid out when somebody asks, by the print options of that moment.
    IPrintService *pages();
    QRectF pageRect(int page) const;
    /// -1: it isn't printed.
    int pageOf(int slideId) const;

    zbase::tv_stdptr<IPrintService> m_pages;
    QRectF m_first; ///< the first page, in twips of the pane
    double m_pitch = 0; ///< from page to page
    double m_margin = 0;
    int m_count = 0, m_page = 0;
    int m_readSlide = 0; ///< which stays in view when other pages come; 0: that of the window
    QRectF m_visible;
};
