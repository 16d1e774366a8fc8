/*
 * Works out the part of a shape where a click is for its words: its box less the text insets, each
 * kept narrow.
 */
#include "core/edit/place_of_words.h"

#include "core/base/units.h"
#include "core/drawing/shape_visual.h"
#include "core/text/text_frame_visual.h"

QRectF drawing::placeOfWords(const ShapeVisual *visual, double pixel)
{
    constexpr double PixelsInside = 3;
    const QRectF all(QPointF(0, 0), visual->rect().size());
    const AbstractTextframeVisual *text = visual->textFrameVisual();
    if (!text)
        return all;
    // A box of 100 by 100 with pixels of 15 loses at most 20 a side, not 45.
    const double most = qMin(PixelsInside * pixel, SmallPart * qMin(all.width(), all.height()));
    const auto band = [most](int inset) { return qBound(0.0, inset / EmuPerTwip, most); };
    const QMargins inset = text->textInset();
    return all.marginsRemoved({ band(inset.left()), band(inset.top()), band(inset.right()), band(inset.bottom()) });
}
