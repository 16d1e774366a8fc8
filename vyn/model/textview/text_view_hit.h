#pragma once
#include "core/base/ptr.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_view_hit.h"

struct IKTextFilter;

/// Lays out and paints the texts of slides in one pane.
class KVynTextViewHit : public KTextViewHitBase {
public:
    void Init(drawing::ITextFrameRender *render) override;
    HRESULT _Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache) override;
    /// The text shows the number of another slide than the one that is painted now, or how many there were.
    bool needRender();

    // Titles give way less than other text, and never in their line spacing.
    int GetTextHeader() override;
    bool _IsTitleHeader();
    bool _CanChangeLineSpacing() override { return !_IsTitleHeader(); }
    double _GetMinFontScale() override;

    /// code: a TxScrollCode. Steps go by whole lines or pages, or by the amount where one is given; the thumb goes to the line
    /// at the height of the amount. All in twips. delta: how far the text went up; offset: where it is now, 0 or less.
    HRESULT OnTxScroll(int code, int amount, int *delta, int *offset);

    /// Twips. NotHandled until the text was laid out.
    HRESULT ScrollSelRangeToCenter(int visibleHeight, int *offset);

protected:
    /// Not behind the last line.
    int scrollTo(double top);

    int getCurPageNum();
    int getSlideCount();

    int m_slideNumber = -1, m_slideCount = 0; ///< of the last layout

private:
    zbase::tv_stdptr<IKTextFilter> m_textFilter;
};

/// With one reference for the caller.
KTextViewHitBase *_TxCreateVynTextViewHit(
    drawing::AbstractTextframeVisual *visual, const QRect &region, unsigned flags, unsigned second, int renderContent);
