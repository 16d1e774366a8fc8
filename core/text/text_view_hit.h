#pragma once
// Layout, painting, measuring and hit-testing of one frame's text in one pane.
#include "core/base/com_object.h"
#include "core/drawing/text_face.h"
#include "core/text/text_stream_face.h"

#include <QColor>
#include <QRect>
#include <QRegion>
#include <memory>
#include <utility>

class TxLayout;
class ZavRenderCache;
namespace zpt {
class PainterExt;
}

/// How and what to paint or measure.
class DrawContent {
public:
    enum Flag : unsigned {
        Normal = 0x1,
        UseTextColor = 0x402, ///< textColor instead of the text's own fills
        EffectBound = 0x20,
        EffectBoundMode = 0x40,
        Outline = 0x10,
    };

    unsigned flags = Normal;
    bool artText = false;
    uint8_t bound = 0;
    int boundMode = 0;
    QRgb textColor = 0xFF000000;
    int pass = 0;
    float rotation = 0; ///< degrees
    RECT rect;
    QString text;
    QRegion region1, region2;
    QVector<QRect> lineRects; ///< filled by painting
    TxBeanGCPRange only { 0, -1 }; ///< paint these characters alone; a negative length takes all
    bool hints = false; ///< what only guides whoever edits is seen, too
    int caret = -1; ///< where people type; the empty paragraph there shows its bullet
};

/// Points and rectangles are those of the layout, where lines run along x; the operations whose names end in Ex take and
/// answer those of the frame's visual.
struct IKTextViewHit : IUnknown {
    /// Region flag: lines end only at breaks.
    static constexpr unsigned NoWrap = 0x10000000;

    virtual HRESULT SetTextRegion(const QRect &region, unsigned *wrapFlags, unsigned *second) = 0;
    virtual HRESULT Draw(zpt::PainterExt *painter, DrawContent *content, const TxBeanGCPRange *range, int reserved) = 0;
    /// Lays out and paints a text that is not the stream's in the formats of its first paragraph.
    virtual HRESULT DrawEx(const WCHAR *text, zpt::PainterExt *painter, const RECT *rect, DrawContent *content) = 0;
    virtual HRESULT GetBoundRect(const TxBeanGCPRange *range, bool bound, RECT &out) = 0;
    virtual HRESULT GetBoundRectEx(const WCHAR *text, const QRect *region, RECT &out) = 0;
    virtual int GetLineCount() = 0;
    virtual HRESULT AutoFit(const RECT &rect) = 0;
    virtual HRESULT SetRenderContent(int vertical) = 0;
    /// Prompts take the formats of another text; null ends it.
    virtual HRESULT SetPlaceholderPromptContext(int isDefault, AbstractTextStream *stream) = 0;
};
Z_IID(IKTextViewHit, "3D8595C9-D79D-4037-853D-9DE476C80218")

class KTextViewHitBase : public IKTextViewHit {
    Z_MAP_BEGIN(KTextViewHitBase)
    Z_ITEM(IKTextViewHit)
    Z_MAP_END
public:
    KTextViewHitBase();

    virtual void Init(drawing::ITextFrameRender *render);

    HRESULT SetTextRegion(const QRect &region, unsigned *wrapFlags, unsigned *second) override;
    HRESULT Draw(zpt::PainterExt *painter, DrawContent *content, const TxBeanGCPRange *range, int reserved) override;
    HRESULT DrawEx(const WCHAR *text, zpt::PainterExt *painter, const RECT *rect, DrawContent *content) override;
    HRESULT GetBoundRect(const TxBeanGCPRange *range, bool bound, RECT &out) override;
    HRESULT GetBoundRectEx(const WCHAR *text, const QRect *region, RECT &out) override;
    int GetLineCount() override;
    HRESULT AutoFit(const RECT &rect) override;
    HRESULT SetRenderContent(int vertical) override;
    HRESULT SetPlaceholderPromptContext(int isDefault, AbstractTextStream *stream) override;

    /// No line was too long for its frame.
    bool isUnwrapped();
    /// A line ends within a word.
    bool breaksWords();

    virtual QRectF GetEffectBoundRect(DrawContent *content, const TxBeanGCPRange *range, bool bound);
    QRectF GetEffectBoundRectEx(DrawContent *content, const WCHAR *text);
    virtual void _ClearRender();
    /// Styles, theme or the like have changed: paragraphs that nobody edited may look different as well.
    void forgetFormats() { m_isOnlyEdited = false; }

    // --- Fitting: how far the letters and their lines may give way.
    virtual bool IsFitted(const RECT &rect);
    virtual bool _CanChangeLineSpacing() { return true; }
    virtual double _GetMinFontScale() { return 0.25; }
    virtual double _GetMaxFontScale() { return 1.0; }

    /// Lays the stream out anew; what did not change is taken from the cache that comes in.
    virtual HRESULT _Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache);
    virtual int GetTextHeader() { return TextTypeOther; }

    /// Brings the layout up to date.
    HRESULT _ReRender();
    HRESULT DrawInverteRange(zpt::PainterExt *painter, DrawContent *content, const TxBeanGCPRange &range);
    /// Line that shows the position; a position at a line's end belongs to the next one.
    int LocateLineIndex(int pos);
    int LocateLineFirstGcp(int line);
    /// Null until the text was laid out, and after a change until it is laid out again.
    ZavRenderCache *GetRenderCache() const { return m_isCurrent ? m_cache.get() : nullptr; }
    /// The same, laid out when needed; null without a text.
    ZavRenderCache *upToDateCache() { return SUCCEEDED(_ReRender()) ? m_cache.get() : nullptr; }
    ITextStream *GetTextStream() const;
    const QRect &textRegion() const { return m_region; }
    bool wraps() const { return (m_wrapFlags & NoWrap) == 0; }

protected:
    virtual ~KTextViewHitBase();

    drawing::ITextFrameRender *m_render = nullptr;
    std::shared_ptr<ZavRenderCache> m_cache;
    std::shared_ptr<ZavRenderCache> m_replaced; ///< somebody may still look at it: asking for the place can lay out anew
    QRect m_region;
    unsigned m_wrapFlags = 0;
    unsigned m_drawFlags = DrawContent::Normal;
    int m_vertical = 0;

    TxLayout layoutFor(const QRect &region) const;
    /// For those who lay out what is seen: false when more is about to be.
    virtual bool isReady() { return true; }

private:
    struct FittedSize {
        double scale = 0, reduction = 0;
        double fullness = 0; ///< height of the text by that of its frame, 0: unknown
    };
    std::vector<FittedSize> fittedSizes();
    double neededHeight();
    void rememberSeen();

    std::shared_ptr<ZavRenderCache> layOutPrompt(const WCHAR *text, const QRect *region);

    using UsedColors = std::pair<const void *, const void *>; ///< scheme and mapping
    UsedColors usedColors() const;

    bool m_isCurrent = false;
    UsedColors m_colors; ///< the layout asks them when it is painted
    bool m_isOnlyEdited = false; ///< since the last layout
    FittedSize m_seen; ///< of a text that shrinks: how it was before anybody changed it

    AbstractTextStream *m_promptStream = nullptr;
    int m_promptIsDefault = 0;
};

/// A plain view hit with one reference for the caller.
HRESULT _TxCreateTextViewHit(drawing::ITextFrameRender *render, const QRect &region, unsigned flags, unsigned second,
    int renderContent, KTextViewHitBase **out);
