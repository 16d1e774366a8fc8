#pragma once
// Panes that show one page at a time, at any zoom.
#include "vyn/view/panes/pane.h"

struct ISlideBase;
class SlideVisual;

/// The page lies on a canvas with some space around it, which covers all that sticks out of the page too. In the
/// vertical scroll bar the canvases of all pages follow each other: scrolling past the end of one shows the next.
class KNormalpaneBase : public KPaneBase {
public:
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT HitTest(int x, int y, KCoordService *coord, ZavHitTest *out) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;

    HRESULT ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom) override;
    HRESULT GetItemRect(int index, QRectF *out) override;
    HRESULT GetCurrentIndex(int *out) override;

    HRESULT UpdateScrollBars(
        const QSize &client, KCoordService *coord, int message, int request, int position) override;
    bool IsInAutoScrollZone(int x, int y) override;
    /// A page stays where it is.
    HRESULT RequestEnsureVisible() override { return S_OK; }
    HRESULT ScrollToRect(const QSize &client, KCoordService *coord, const QRect &twips) override;
    HRESULT SetScrollPosition(const QSize &client, KCoordService *coord, const QPoint &twips) override;

protected:
    virtual QSizeF GetPageSize() const;
    /// Another page comes into view.
    virtual void BeforeShowingPage() { }

private:
    void showPage(int index, const QSize &client, KCoordService *coord);
    void openSectionOf(int index) const;
    double scrolledVertically(double value, int request, const QSize &client, KCoordService *coord);
    QPointF scrolledByDragging(const QPointF &device, const KCoordService *coord) const;
    QPointF zoomed(const QSizeF &visible, const KCoordService *coord) const;
    void moveTo(QPointF position, const QSize &client, KCoordService *coord);
    QRectF visibleArea() const { return m_seen.translated(m_page.topLeft()); }
    /// The nearest length that ends between two pixels of the screen, which may be finer than the window counts.
    static double wholePixels(double pixels);
    QRectF measureContent() const;
    QRectF selectedShapes() const;
    SlideVisual *shownVisual() const;

    int m_index = -1, m_pageCount = 0;
    const ISlideBase *m_shown = nullptr; ///< only compared
    QRectF m_page; ///< on the canvas
    QSizeF m_canvas;
    QRectF m_content; ///< all that the page shows, seen from the page; null: to be measured
    QPointF m_home; ///< where the view stands on the canvas when it shows just the page
    QPointF m_position; ///< where it stands, from there
    // Of the last update:
    QRectF m_seen; ///< what was visible, seen from the page
    double m_zoom = 0;
};

class KSlidePane : public KNormalpaneBase {
public:
    bool WantsNotification(PaneChange kind, unsigned flags) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
};
