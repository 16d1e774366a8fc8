#pragma once
// What a pane shows of a text frame. Lengths are twips in the visual's own coordinates.
#include "core/base/ptr.h"
#include "core/drawing/text_face.h"
#include "core/layer/visual.h"
#include "core/text/text_frame.h"
#include "core/text/text_view_hit.h"

#include <QMargins>

#include <memory>
#include <vector>

struct IKTextEdit;
struct IKTextHost;
class DrawContent;
class KTxFilterHelper;
struct TxRunOutline;

namespace drawing {

class ShapeVisual;
class TextSelection;
class TextWarp;
struct LetterBody;

class AbstractTextframeVisual : public DefaultVisual, public IDrawingService, public ITextFrameRender {
public:
    explicit AbstractTextframeVisual(AbstractContext *context);
    ~AbstractTextframeVisual() override;

    // --- The text
    AbstractTextFrame *getTextFrame() const override;
    AbstractTextFrame *textframe() const { return getTextFrame(); }
    AbstractTextStream *getTextStream() const;
    virtual bool hasText() const;
    IThemeAgent *getTheme() const override;

    // --- Painting
    void doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &environment) override;
    /// Paints the text with the painter's transform as that of this visual.
    virtual HRESULT draw(zpt::PainterExt *painter, DrawContent *content);
    virtual HRESULT drawInverteRange(zpt::PainterExt *painter, DrawContent *content);
    virtual void clipOverFlow(zpt::PainterExt *painter, VisualPaintEvent *event, const DrawContent &content);
    virtual int drawContentOption4Paint() const { return 1; }
    virtual void prepareDrawContent(DrawContent &content, int flags);
    virtual bool needDrawDashFrame() const { return false; }
    void drawService(QPainter *painter, const KDrawingEnvParam &env) override;
    QRectF serviceBound() const override;
    QPainterPath serviceOutline() const override;
    /// The outline of the painted text; a range of null takes all.
    TextPath getEffectTextPaths(const TxBeanGCPRange *range, bool withEffects, int flags);

    // --- Arrangement
    /// The frame without its insets.
    virtual QRectF getRenderRect() const;
    QRectF getStreamPage() const override;
    bool textWarpLine() const override;
    /// EMU.
    virtual QMargins textInset() const;
    TextAnchoringType textAnchorType() const override;
    TextVerticalType verticalType() const override;
    virtual PresetShapeType textShapeType() const;
    bool isVertical() const override;
    double fontScale() const override;
    double lineSpaceReduction() const override;
    void setOffset(QPointF offset) { m_offset = offset; }
    QPointF getTextRenderOffset() const override { return m_offset; }
    void setTextRenderOffsetY(double y) override;
    virtual bool parentverticalFlip() const;
    virtual bool warpedArttext(bool reserved) const;
    virtual void updateGeometry(const QRectF &rect);
    using DefaultVisual::updateGeometry;
    void setGeometry(const QRectF &rect) override;
    ITextStream *getITextStreamForRender() const override;
    AbstractTextframeVisual *getTextFrameVisual() override { return this; }
    /// From the layout, where lines run along x, to this visual; for a text of that height, negative = the present one.
    QTransform renderMatrix(double textHeight = -1) const;
    /// The corner of the text area, in which lines run along x, to this visual.
    QTransform areaMatrix() const;
    /// How the text is bent to a shape; null when it isn't.
    std::unique_ptr<TextWarp> textWarp() const;
    /// Tried sizes while the text is fitted; negative ends it.
    void setTrialScale(double scale, double reduction);
    QTransform transformSpecific(int parts) const override;

    // --- Measuring. range null = whole text; bound true = without the room that lines leave.
    enum RegionFlag { EffectBound = 0x20, EffectBoundOnly = 0x40 };
    /// Where a part of bent text lies, up to the letters beside it. Empty when the text isn't bent.
    QPainterPath bentRoom(const TxBeanGCPRange &range);
    virtual QRectF calcTextRegion(const TxBeanGCPRange *range, bool bound, int flags);
    virtual HRESULT getTxtRangeRect(const TxBeanGCPRange *range, bool bound, RECT *out, int flags, bool reserved);

    // --- Fitting
    /// 0 after a change, 2 while a size is dragged.
    virtual void autoFit(int mode);
    virtual void autoFit2Text();

    /// Lays out what changed since the last call.
    virtual KTextViewHitBase *viewHit() const;
    virtual KTextViewHitBase *createTextViewHit(const QRect &region, int flags);

    // --- Editing
    virtual bool isTextEditState() const { return m_editing; }
    virtual void setTextEditState(bool on);
    virtual void enterTextEditState();
    bool isRenderTextEditState() const override { return isTextEditState(); }
    virtual TextSelection *getRenderTextSelection() const;
    virtual HRESULT getEditBoundRect(RECT &rect) const;
    virtual HRESULT createTextFilterHelper(IKTextHost *host, IKTextEdit **out);
    /// The editor at work on this visual, if any; told when the visual goes.
    void setEditor(KTxFilterHelper *editor) { m_editor = editor; }

    void onModelChanged(AbstractModel *model, unsigned hint) override;
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    bool isNeedHitTest(const QPointF &point) const override;
    QRectF boundingRectSelf(int flag = 0) const override;

protected:
    mutable zbase::tv_stdptr<KTextViewHitBase> m_viewHit;
    mutable bool m_needReRender = true;
    mutable bool m_isResized = false;

private:
    double anchorOffset(double textHeight) const;
    /// Null for flat letters, as they are while people write.
    std::unique_ptr<LetterBody> letterBody() const;
    std::vector<TxRunOutline> runOutlines(const TxBeanGCPRange &range);
    void growShape();

    double m_trialScale = -1, m_trialReduction = 0;
    QPointF m_offset;
    KTxFilterHelper *m_editor = nullptr;
    bool m_editing = false;
    bool m_isInShape = false; ///< painted within the look of its shape
};

/// The text of a shape that paints itself.
class TextframeVisual : public AbstractTextframeVisual {
public:
    using AbstractTextframeVisual::AbstractTextframeVisual;

    ShapeVisual *shapeVisual() const;
};

/// Makes the visuals of text frames.
class TextFrameFactory : public AbstractVisualFactory {
public:
    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override;
};

}
