#pragma once
#include "vyn/model/outline/outline_look.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/model/textview/text_frame_visual.h"

class VynOutlineTextFrame;

/// The text of an outline pane: as wide as its geometry, in the pane's own look.
class VynOutlineVisual : public VynTextFrameVisual {
public:
    using VynTextFrameVisual::VynTextFrameVisual;

    VynOutlineTextFrame *outlineFrame() const;

    AbstractVisual *getSupVisual() const override;
    bool hasText() const override { return true; }
    QMargins textInset() const override { return {}; }
    drawing::TextAnchoringType textAnchorType() const override { return drawing::TextAnchoringType::Top; }
    drawing::TextVerticalType verticalType() const override { return drawing::TextVerticalType::Horizontal; }
    drawing::PresetShapeType textShapeType() const override { return drawing::TextNoShape; }
    bool textWarpLine() const override { return true; }
    double fontScale() const override { return 1; }
    double lineSpaceReduction() const override { return 0; }
    ITextStream *getITextStreamForRender() const override;
    /// Fits the texts on the slides.
    void autoFit(int mode) override;
    /// There is nothing but text right of the margin.
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    KTextViewHitBase *createTextViewHit(const QRect &region, int flags) override;
    HRESULT createTextFilterHelper(IKTextHost *host, IKTextEdit **out) override;

private:
    mutable OutlineTextStreamProxy m_text;
};

/// Fits the text of a placeholder into its frame, whether its slide is shown or not: paper and files have it, too.
void fitSlideText(drawing::AbstractTextFrame *frame);

/// The input side of an outline's text. It lies in no tree: its pane stands above it.
class VynOutlineTextFrameControl : public VynTextFrameControl {
public:
    VynOutlineTextFrameControl(VynOutlineTextFrame *frame, AbstractLayerControl *pane);

    AbstractLayerControl *getSupLayerControl() override { return m_pane; }
    void onSelectionChange(AbstractModel *model) override;
    void registerTextCmds() override;

protected:
    VynTextEditFilter *createEditFilter() const override;

private:
    AbstractLayerControl *m_pane;
};
