#pragma once
// The master view: masters and layouts in a column, and one of them large.
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/normal_pane.h"
#include "vyn/view/thumbnails/thumbnails_column.h"

/// Each master, then its layouts.
class KMasterDrawingTool : public KDrawingTool {
public:
    using KDrawingTool::KDrawingTool;

    int slideCount() const override;
    ISlideBase *slideAt(int index) const override;
    ISlideBase *shownSlide() const override;
    int indexOf(ISlideBase *slide) const override;

protected:
    std::vector<int> categories() const override;
};

class KMasterPane : public KNormalpaneBase {
protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
};

/// Layouts are smaller than their master and joined to it by lines.
class KMasterThumbpane : public KVerticalThumbnailsPane {
public:
    /// Which slides use it.
    HRESULT GetToolTipText(int index, BSTR *out) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    void LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const override;
    void PaintDecorations(zpt::PainterExt *painter, int index, const QRect &thumbnail, bool selected) override;
};

/// Numbers in ascending order, such as "1-3,5".
QString FormatSlideRanges(const std::vector<int> &numbers);
