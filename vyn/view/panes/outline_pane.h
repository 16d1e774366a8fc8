#pragma once
#include "vyn/view/panes/text_pane.h"

class KVynOutlineTextStream;
class VynOutlineVisual;
struct ISlideBase;

/// Where things stand beside the text of an outline, in device pixels from the left edge.
struct OutlineMargin {
    double numbers, numberWidth, numberHeight;
    double signs, signWidth, signHeight; ///< of the slides; they grow with the text
    double text;
    double right; ///< what stays free there

    static OutlineMargin of(IPresentation *presentation, double zoom);
};

/// Titles and texts of all slides, beside the slides' numbers. Nothing is laid out while nobody sees it.
class KRealOutlinePane : public KTextPane {
public:
    void SetShown(bool shown) override;
    HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) override;
    HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) override;
    HRESULT UpdateScrollBars(
        const QSize &client, KCoordService *coord, int message, int request, int position) override;
    HRESULT Paint(zpt::PainterExt *painter, const QSize &client) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    drawing::AbstractTextframeVisual *text() const override;

private:
    VynOutlineVisual *outline() const;
    KVynOutlineTextStream *stream() const;
    void moveCaret(int position);
    void followShownSlide();

    bool m_isShown = false, m_isPainted = false;
    const ISlideBase *m_shownSlide = nullptr; ///< compared, never used
};
