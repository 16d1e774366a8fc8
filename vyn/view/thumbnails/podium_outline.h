/*
 * Declares the pane that lists a show as text. The scroll handler it derives from calls the
 * protected overrides for size and position, while the show reaches it through
 * IPodiumThumbnailTool. What to show lives in the drawing tool, and the pane itself keeps only the
 * measured entries and their width.
 */
#pragma once
#include "vyn/view/printing/outline_text.h"
#include "vyn/view/thumbnails/podium_panes.h"

/// The slides of a show in words, one below the other. Who knows what a slide says finds it by that.
class KPodiumOutlinePane : public KScrollHandler, public IPodiumThumbnailTool {
    Z_MAP_BEGIN(KPodiumOutlinePane)
    Z_ITEM(IVynHitTestInfo)
    Z_ITEM(IPaneCore)
    Z_ITEM(ICoordCore)
    Z_ITEM(IPodiumThumbnailTool)
    Z_MAP_END
public:
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT Paint(zpt::PainterExt *painter, const QSize &client) override;
    HRESULT HitTest(int x, int y, KCoordService *coord, ZavHitTest *out) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;
    HRESULT GetItemRect(int index, QRectF *out) override;
    HRESULT PaintHoverFrame(zpt::PainterExt *painter, const QRectF &rect) override;
    HRESULT SetSlides(IKShowSlides *slides) override;
    HRESULT SetCurrentIndex(int index) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    QSizeF GetContentExtent() const override;
    HRESULT GetEnsurePosition(const QRectF &visible, QPointF *position) const override;
    BarPolicy GetHorizontalBarPolicy() const override { return NeverShown; }

private:
    // Valid only as long as CreateDrawingTool makes a KShowDrawingTool, since the cast is not
    // checked.
    KShowDrawingTool *tool() const { return static_cast<KShowDrawingTool *>(m_slides.get()); }
    QRectF entryRect(int index) const;

    struct Entry {
        OutlineText text;
        // In twips, top from the start of the content and not of the visible part.
        double top, height;
    };
    std::vector<Entry> m_entries; ///< empty: to be measured
    // The width for which the entries were measured; Layout compares it with the new one.
    double m_width = 0;
};
