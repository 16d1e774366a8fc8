// Texts that are longer than their frame scroll inside it by whole lines.
#include "vyn/model/textview/text_view_hit.h"

#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"

namespace {

// Translates between heights in the laid out text and line numbers. It keeps only a reference, so
// the layout must outlive it, and at() and start() need a text with at least one line.
class Lines {
public:
    explicit Lines(const ZavRenderCache &text)
        : m_text(text)
    {
    }
    int last() const { return int(m_text.lines().size()) - 1; }
    /// The line at a height; the first or last one outside.
    int at(double y) const
    {
        int line = 0;
        while (line < last() && bottom(line) <= y)
            ++line;
        return line;
    }
    /// Where the view begins when the line is the first that is seen: with the room before its paragraph.
    double start(int line) const
    {
        // Only the first line of a paragraph has room before it, and the very first paragraph gets
        // none. A top of 500 with 100 before the paragraph starts at 400.
        const ZavRenderCache::Line &one = m_text.lines()[size_t(line)];
        const ZavRenderCache::Paragraph &paragraph = m_text.paragraphs()[size_t(one.paragraph)];
        return one.top - (one.index == 0 && one.paragraph > 0 ? paragraph.spaceBefore : 0);
    }
    double bottom(int line) const { return m_text.lines()[size_t(line)].top + m_text.lineBox(line).height; }

private:
    const ZavRenderCache &m_text;
};

}

int KVynTextViewHit::scrollTo(double top)
{
    const ZavRenderCache *text = GetRenderCache();
    const double before = -m_render->getTextRenderOffset().y();
    if (!text || text->lines().empty())
        return 0;
    const Lines lines(*text);
    // The last line can come to the top of the view but not leave it.
    top = qBound(0.0, top, lines.start(lines.last()));
    // The 1 is added because qFuzzyCompare is of no use when a value is 0, which is the usual
    // position.
    if (!qFuzzyCompare(top + 1, before + 1))
        m_render->setTextRenderOffsetY(-top);
    return int(top - before);
}

HRESULT KVynTextViewHit::OnTxScroll(int code, int amount, int *delta, int *offset)
{
    const ZavRenderCache *text = GetRenderCache();
    int moved = 0;
    if (text && !text->lines().empty()) {
        const Lines lines(*text);
        // The render offset is 0 or negative, so top is its opposite: an offset of -300 means that
        // the view begins at 300.
        const double top = -m_render->getTextRenderOffset().y(), page = textRegion().height();
        double target = top;
        if (code == TxScrollThumb)
            target = lines.start(lines.at(amount));
        else if (amount)
            target = top + amount;
        else if (code == TxScrollLineDown)
            target = lines.start(qMin(lines.at(top) + 1, lines.last()));
        else if (code == TxScrollLineUp)
            target = lines.start(qMax(0, lines.at(top) - (lines.start(lines.at(top)) >= top))); // there may be room between them
        else if (code == TxScrollPageDown)
            target = text->height() > top + page ? lines.start(lines.at(top + page)) : top;
        else if (code == TxScrollPageUp)
            target = lines.start(lines.at(top - page));
        moved = scrollTo(target);
    }
    if (delta)
        *delta = moved;
    if (offset)
        *offset = int(m_render->getTextRenderOffset().y());
    return S_OK;
}

HRESULT KVynTextViewHit::ScrollSelRangeToCenter(int visibleHeight, int *offset)
{
    const ZavRenderCache *text = GetRenderCache();
    drawing::TextSelection *selection = m_render->getTextFrameVisual()->getRenderTextSelection();
    if (!text || !selection)
        return NotHandled;
    const TxBeanGCPRange range = selection->range();
    TxLocation first, last;
    HRESULT hr = text->locate(range.start, 0, first);
    if (SUCCEEDED(hr))
        hr = text->locate(range.end(), range.length ? ZavRenderCache::Leading : 0, last);
    if (FAILED(hr))
        return hr;
    // Halfway between the top of the first and the bottom of the last selected line.
    const double middle = (first.lineTop + last.lineTop + last.lineHeight) / 2;
    // The second value keeps the view from running past the end of the text. With a middle of
    // 2200, a height of 1000 and a text of 2500, 1700 is wanted but 1500 is taken. A text shorter
    // than the view gives a negative value, which scrollTo raises to 0.
    scrollTo(qMin(middle - visibleHeight / 2.0, text->height() - visibleHeight));
    if (offset)
        *offset = int(m_render->getTextRenderOffset().y());
    return S_OK;
}
