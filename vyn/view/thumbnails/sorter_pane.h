#pragma once
#include "vyn/view/thumbnails/thumbnails_pane.h"

/// All slides side by side, at any zoom, with their marks in a strip below them.
class KSorterPane : public KThumbnailsPaneBase {
protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    void LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const override;
    bool RunsAcross() const override { return true; }
    QRect NumberRect(const QRect &thumbnail) const override;
    QRect MarkRect(const QRect &thumbnail, MarkPlace place) const override;
    void PaintDecorations(zpt::PainterExt *painter, int index, const QRect &thumbnail, bool selected) override;
    bool looksFocused() const override { return true; } // there is no other pane beside it
};
