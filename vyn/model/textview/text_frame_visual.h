#pragma once
#include "core/text/text_frame_visual.h"

class AbstractTextStream;

/// What a pane shows of the text of a shape on a slide. A text box that was made for a title, subtitle or text says so
/// while it is empty.
class VynTextFrameVisual : public drawing::TextframeVisual {
public:
    using TextframeVisual::TextframeVisual;

    drawing::TextVerticalType verticalType() const override;
    /// Thumbnails show neither caret nor selection.
    bool isTextEditState() const override;

    void doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &environment) override;
    HRESULT draw(zpt::PainterExt *painter, DrawContent *content) override;
    void prepareDrawContent(DrawContent &content, int flags) override;
    QPainterPath serviceOutline() const override;
    /// Until all of it is seen again, with a negative length.
    void showOnly(const TxBeanGCPRange &part) { m_shown = part; }
    QRectF calcTextRegion(const TxBeanGCPRange *range, bool bound, int flags) override;
    bool isNeedHitTest(const QPointF &point) const override;
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    ZavHitTest dragHitTestSelf(const QPointF &point) override;

    KTextViewHitBase *viewHit() const override;
    KTextViewHitBase *createTextViewHit(const QRect &region, int flags) override;
    HRESULT createTextFilterHelper(IKTextHost *host, IKTextEdit **out) override;

protected:
    static constexpr QRgb PromptColor = 0xFF8C939F; ///< nobody takes it for what somebody wrote
    struct Prompt {
        QString text; ///< empty: nothing is said
        AbstractTextStream *formats = nullptr; ///< the text that it looks like; null: this one
        QRgb color = 0; ///< 0: that of the text
    };
    /// For a frame without text that is not edited.
    virtual Prompt prompt() const;
    HRESULT drawPrompt(zpt::PainterExt *painter, DrawContent *content);
    /// Something other than text shows here and can be hit.
    virtual bool isHitWithoutText() const;
    ZavHitTest frameHit(int code = 0) const;

private:
    class PromptFormats;
    QRectF promptRegion() const;
    bool showsMistakes() const;

    TxBeanGCPRange m_shown { 0, -1 };
};

/// The text of a table cell, which a click anywhere in the cell starts to edit.
class TableCellTextVisual : public VynTextFrameVisual {
public:
    using VynTextFrameVisual::VynTextFrameVisual;

    bool isNeedHitTest(const QPointF &point) const override { return rect().contains(point); }
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
};
