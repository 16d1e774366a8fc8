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
    for (int i = 0; i * step <= length; ++i)
        line.append({ from.x() + i * step, from.y() + (i % 2 ? step : 0) });
    return line;
}

void drawMistakeMarks(drawing::AbstractTextframeVisual *visual, zpt::PainterExt *painter)
{
    SpellChecker *checker = SpellChecker::instance();
    ITextStream *stream = visual->getITextStreamForRender();
    const ZavRenderCache *text = visual->viewHit() ? visual->viewHit()->upToDateCache() : nullptr;
    if (!checker->rules().marksWords || !stream || !text || visual->warpedArttext(false))
        return;
    const auto mistakes = checker->mistakesIn(stream, SpellChecker::AtOnce);
    if (mistakes.isEmpty())
        return;
    drawing::TextSelection *selection = visual->isTextEditState() ? visual->getRenderTextSelection() : nullptr;
    const int caret = selection && !selection->range().length ? selection->range().start : -1;

    zpt::GraphicsStorer saved(painter->painter());
    painter->setTransform(visual->renderMatrix(), true);
    const QTransform device = painter->painter()->combinedTransform();
    const double zoom = std::hypot(device.m11(), device.m12());
    if (zoom <= 0)
        return;
    const double pixel = painter->painter()->device()->devicePixelRatioF() / zoom;
    QPen pen(QColor(0xE0, 0x31, 0x31), 1.2);
    pen.setCosmetic(true);
    painter->painter()->setPen(pen);
    painter->painter()->setRenderHint(QPainter::Antialiasing);
    for (const SpellChecker::Mistake &mistake : mistakes) {
        if (mistake.range.end() == caret)
            continue;
        for (const QRectF &box : text->rangeRects(mistake.range)) {
            // Lines may be much higher than their letters.
            double y = box.bottom();
            for (size_t i = 0; i < text->lines().size(); ++i) {
                const TxParagraph::Line &line = text->lineBox(int(i));
                const double top = text->lines()[i].top;
                if (box.center().y() >= top && box.center().y() < top + line.height)
                    y = qMin(top + line.baseline + 3 * pixel, top + line.height);
            }
            painter->painter()->drawPolyline(wave({ box.left(), y }, box.width(), pixel));
        }
    }
}
