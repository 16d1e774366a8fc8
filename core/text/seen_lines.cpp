/*
 * Finds where the lines of a laid-out text are seen, leaving out blank ones. Without text, view or
 * layout the answer is empty.
 */
#include "core/text/seen_lines.h"

#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"

std::vector<SeenLine> seenLines(drawing::AbstractTextframeVisual *text, double beside)
{
    const ZavRenderCache *layout = text->hasText() && text->viewHit() ? text->viewHit()->upToDateCache() : nullptr;
    if (layout && text->warpedArttext(false))
        return { { text->calcTextRegion(nullptr, true, 0), 0 } };
    const QTransform toText = text->renderMatrix();
    std::vector<SeenLine> found;
    for (int i = 0; layout && i < int(layout->lines().size()); ++i) {
        const ZavRenderCache::Line &line = layout->lines()[size_t(i)];
        const TxParagraph::Line &box = layout->lineBox(i);
        const QString &letters = layout->paragraphs()[size_t(line.paragraph)].layout->source().text;
        // Widened on both sides before it is mapped: with 10 beside, a width of 100 becomes 120
        // and starts 10 earlier. For turned text, mapRect() gives the upright rectangle around the
        // line.
        if (!letters.midRef(box.start, box.length).trimmed().isEmpty())
            found.push_back({ toText.mapRect(QRectF(line.x + box.x - beside, line.top, box.width + 2 * beside, box.height)), line.paragraph });
    }
    return found;
}
