/*
 * Draws the wavy lines under the mistakes in the part of a text frame that is seen. The painter's
 * transform gives the zoom and the visible rectangle; partBetween turns that rectangle into a
 * range of characters, and the checker is asked for this range alone, without waiting. The
 * rectangles of each mistake are then cut to the visible width and underlined by wave.
 */
#include "core/text/spelling/mistake_marks.h"

#include "core/paint/painter_ext.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"

#include <cmath>

/// From left to right, in pixels as high as they are wide.
static QPolygonF wave(QPointF from, double length, double pixel)
{
    const double step = 2 * pixel;
    QPolygonF line;
    // With a pixel of 1 and a length of 7 the points lie at x 0, 2, 4 and 6, with y going 0, 2, 0,
    // 2. The last point never passes the length.
    for (int i = 0; i * step <= length; ++i)
        line.append({ from.x() + i * step, from.y() + (i % 2 ? step : 0) });
    return line;
}

/// Most of a long text may lie outside of what is seen.
static TxBeanGCPRange partBetween(const ZavRenderCache &text, double top, double bottom)
{
    int first = -1, last = -1;
    for (int i = 0; i < int(text.lines().size()); ++i) {
        const double lineTop = text.lines()[size_t(i)].top;
        // Lines that are touched only in part count as seen. If no line is, first stays -1 and the
        // result is an empty range at 0.
        if (lineTop > bottom || lineTop + text.lineBox(i).height < top)
            continue;
        first = first < 0 ? i : first;
        last = i;
    }
    const int start = first < 0 ? 0 : text.lineStart(first);
    return { start, first < 0 ? 0 : text.lineEnd(last) - start };
}

void drawMistakeMarks(drawing::AbstractTextframeVisual *visual, zpt::PainterExt *painter)
{
    SpellChecker *checker = SpellChecker::instance();
    ITextStream *stream = visual->getITextStreamForRender();
    const ZavRenderCache *text = visual->viewHit() ? visual->viewHit()->upToDateCache() : nullptr;
    if (!checker->rules().marksWords || !stream || !text || visual->warpedArttext(false))
        return;
    drawing::TextSelection *selection = visual->isTextEditState() ? visual->getRenderTextSelection() : nullptr;
    // Stays -1 while characters are selected or nothing is edited; no mistake ends there, so none
    // is left out.
    const int caret = selection && !selection->range().length ? selection->range().start : -1;

    zpt::GraphicsStorer saved(painter->painter());
    painter->setTransform(visual->renderMatrix(), true);
    const QTransform device = painter->painter()->combinedTransform();
    // The length of a horizontal unit vector on the device, which turning the frame doesn't
    // change. At a zoom of 0 the transform could not be inverted, nor the pixel computed.
    const double zoom = std::hypot(device.m11(), device.m12());
    if (zoom <= 0)
        return;
    const QPaintDevice *paper = painter->painter()->device();
    // One pixel in the units of the text: at a zoom of 4 and a pixel ratio of 2 it is 0.5, so
    // waves look equally large at each zoom.
    const double pixel = paper->devicePixelRatioF() / zoom;
    const QRectF seen = device.inverted().mapRect(QRectF(0, 0, paper->width(), paper->height()));
    const auto mistakes = checker->mistakesIn(stream, SpellChecker::AtOnce, partBetween(*text, seen.top(), seen.bottom()));
    QPen pen(QColor(0xE0, 0x31, 0x31), 1.2);
    pen.setCosmetic(true);
    painter->painter()->setPen(pen);
    painter->painter()->setRenderHint(QPainter::Antialiasing);
    for (const SpellChecker::Mistake &mistake : mistakes) {
        if (mistake.range.end() == caret)
            continue;
        for (const QRectF &whole : text->rangeRects(mistake.range)) {
            // Words of broken files may be millions of pixels wide.
            const QRectF box(QPointF(qMax(whole.left(), seen.left()), whole.top()), QPointF(qMin(whole.right(), seen.right()), whole.bottom()));
            if (box.width() <= 0 || box.top() > seen.bottom() || box.bottom() < seen.top())
                continue;
            // Lines may be much higher than their letters.
            double y = box.bottom();
            // A mistake may run over several lines, so the one that holds the middle of this box
            // is searched. With a top of 100, a height of 40, a baseline of 12 and a pixel of 1
            // the wave starts at 115, not at 140; it is not put below the line's end.
            for (int i = text->lineAt(mistake.range.start), last = text->lineAt(mistake.range.end()); i <= last; ++i) {
                const TxParagraph::Line &line = text->lineBox(i);
                const double top = text->lines()[size_t(i)].top;
                if (box.center().y() >= top && box.center().y() < top + line.height)
                    y = qMin(top + line.baseline + 3 * pixel, top + line.height);
            }
            painter->painter()->drawPolyline(wave({ box.left(), y }, box.width(), pixel));
        }
    }
}
