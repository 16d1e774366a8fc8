#pragma once
#include "vyn/view/thumbnails/thumbnails_pane.h"

/// Between these, as parts of a slide's own size, people choose how large thumbnails are.
constexpr double SmallestThumbnail = 0.0375, LargestThumbnail = 0.25;
constexpr double UsualSlideInches = 40.0 / 3; ///< the width of most
/// Their numbers, which go so far, and the space around them; device pixels.
int pixelsBesideThumbnails(int lastNumber);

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
