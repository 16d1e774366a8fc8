// Equations among the words of a text: the mathematics library draws them, lines treat them as single characters.
#include "core/text/math_face.h"
#include "core/text/text_layout.h"

// Finds the equation line drawn as the single character at display index `display` and reports its
// stored range, its text line and its left baseline point. `out` is filled step by step, so its
// contents count only when the result is true.
bool ZavRenderCache::mathAt(int paragraph, int display, TxMathPlace &out) const
{
    const Paragraph &para = m_paragraphs[size_t(paragraph)];
    const TxParaSource &source = para.layout->source();
    const auto segment = std::find_if(source.segments.begin(), source.segments.end(),
        [display](const TxSegment &s) { return s.kind == TxSegment::Math && s.start == display; });
    if (!m_math || segment == source.segments.end())
        return false;
    // The stored range is relative to the paragraph; adding streamStart turns it into the
    // text-wide position that mathAround and addMathRects compare against.
    out.range = para.layout->storedAt(display);
    out.range.start += para.streamStart;
    out.layout = m_math->layout(out.range, TxSourceReader::mathWidth(source.para, m_width), m_scale, m_shown);
    out.line = segment->mathLine;
    out.scale = m_scale;
    // The text may have changed since its lines were made.
    if (!out.layout || out.line >= out.layout->lineCount())
        return false;
    const auto &boxes = para.layout->lines();
    size_t line = boxes.size() - 1;
    while (line > 0 && boxes[line].start > display)
        --line;
    out.textLine = para.firstLine + int(line);
    const Line &at = m_lines[size_t(out.textLine)];
    // The smaller of the character's two edges is its left side, even where the text runs right to
    // left.
    const double x = qMin(para.layout->xOf(int(line), display), para.layout->xOf(int(line), display + 1));
    out.baseline = QPointF(at.x + x, at.top + boxes[line].baseline);
    return true;
}

bool ZavRenderCache::mathAround(int position, TxMathPlace &out) const
{
    if (!m_math || m_paragraphs.empty())
        return false;
    const int paragraph = paragraphAt(position);
    const Paragraph &para = m_paragraphs[size_t(paragraph)];
    if (!para.layout->source().hasMath)
        return false;
    // For an equation of length 5, offsets 1 to 4 count as inside, or 0 to 5 during editing.
    const int editing = m_math->IsEditingMath() ? 1 : 0; // then its edges belong to it
    for (const TxSegment &segment : para.layout->source().segments) {
        if (segment.kind != TxSegment::Math)
            continue;
        const TxBeanGCPRange range = para.layout->storedAt(segment.start);
        const int inside = position - para.streamStart - range.start;
        if (inside <= -editing || inside >= range.length + editing || !mathAt(paragraph, segment.start, out))
            continue;
        // Accepts only the segment whose own equation line holds the position; otherwise the
        // search goes on.
        if (out.layout->lineAt(position) == segment.mathLine)
            return true;
    }
    return false;
}

/// The selected parts of equations that are not selected as a whole.
void ZavRenderCache::addMathRects(QVector<QRectF> &rects, int paragraph, const TxBeanGCPRange &range) const
{
    for (const TxSegment &segment : m_paragraphs[size_t(paragraph)].layout->source().segments) {
        TxMathPlace place;
        if (segment.kind != TxSegment::Math || !mathAt(paragraph, segment.start, place))
            continue;
        // Selection 14 to 30 over an equation at 10 to 18 leaves 14 to 18, a part. Full coverage
        // is skipped.
        const int start = qMax(range.start, place.range.start), end = qMin(range.end(), place.range.end());
        if (start >= end || end - start == place.range.length)
            continue;
        const auto parts = place.layout->selectionRects(start, end, place.line);
        for (const QRectF &part : parts)
            rects.append(part.translated(place.baseline));
    }
}
