#pragma once
#include "vyn/view/thumbnails/thumbnails_pane.h"

/// One thumbnail below the other, as wide as the pane allows, with numbers at their left.
class KVerticalThumbnailsPane : public KThumbnailsPaneBase {
public:
    HRESULT ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom) override;

protected:
    static constexpr int GapPixels = 8; ///< above and below each
    void LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const override;
    QRect NumberRect(const QRect &thumbnail) const override;
    QRect MarkRect(const QRect &thumbnail, MarkPlace place) const override;
};

/// The slides beside the one that people work on.
class KThumbnailsPane : public KVerticalThumbnailsPane {
protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
};
