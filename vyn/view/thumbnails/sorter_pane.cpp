/*
 * Arranges slides in as many columns as the pane is wide enough for, and places number, time and
 * marks in the strip under each thumbnail. Places in the grid are twips, so pixel sizes go through
 * the zoom of the given coordinates first; number and mark places are device pixels.
 */
#include "vyn/view/thumbnails/sorter_pane.h"

#include "core/paint/painter_ext.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/painting/thumbnail_marks.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/pane_lookups.h"

constexpr int GapPixels = 20, AbovePixels = 8, BelowPixels = 32, MarginPixels = 16, HeaderPixels = 20;
constexpr int MarkPixels = 24, MarkGapPixels = 4;

std::unique_ptr<KDrawingTool> KSorterPane::CreateDrawingTool()
{
    return std::make_unique<KSlideDrawingTool>(m_presentation);
}

void KSorterPane::LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const
{
    const auto twips = [&](int pixels) { return coord.twipsOfPixels(screenPixels(pixels)); };
    const double width = coord.twipsOfView(client).width(), gap = twips(GapPixels);
    array->marginX = gap;
    array->marginY = twips(MarginPixels);
    array->item = { QPointF(gap, twips(AbovePixels)), getSlideSizeF(m_presentation) };
    array->below = twips(BelowPixels);
    // Needs marginX and item set before, as columnPitch() reads the item. A width of 12000, a gap
    // of 300 and slides of 3000 give 11400 / 3600, so 3 columns.
    array->columns = qMax(1, int((width - 2 * array->marginX) / array->columnPitch()));
    array->header = { gap, twips(AbovePixels), width - 4 * gap, twips(HeaderPixels) };
}

QRect KSorterPane::NumberRect(const QRect &thumbnail) const
{
    return { thumbnail.left(), thumbnail.bottom() + 1 + screenPixels(MarkGapPixels), NumberColumnWidth(), screenPixels(MarkPixels) };
}

QRect KSorterPane::MarkRect(const QRect &thumbnail, MarkPlace place) const
{
    const QRect number = NumberRect(thumbnail);
    const int size = number.height();
    // Marks stand flush with the right edge of the thumbnail, the first one left of the other. As
    // thumbnails shrink, the first therefore runs out of room first and gets a null rectangle.
    const QRect mark(thumbnail.right() + 1 - (place == FirstMark ? 2 : 1) * size, number.top(), size, size);
    return number.right() + screenPixels(2 * MarkGapPixels) <= mark.left() ? mark : QRect();
}

/// When the show goes on by itself, the time stands beside the number.
void KSorterPane::PaintDecorations(zpt::PainterExt *painter, int index, const QRect &thumbnail, bool selected)
{
    KThumbnailsPaneBase::PaintDecorations(painter, index, thumbnail, selected);
    ISlideBase *slide = m_slides->slideAt(index);
    const int time = slide ? slideTransition(slide).advanceTime : -1;
    // The time fills what is left between number and first mark, even when that mark isn't drawn.
    // With a number ending at 40, a mark starting at 120 and a gap of 8, it covers 49 to 111.
    const QRect number = NumberRect(thumbnail), mark = MarkRect(thumbnail, FirstMark);
    const int gap = screenPixels(2 * MarkGapPixels);
    if (time >= 0 && !mark.isNull())
        drawSorterSlideTime(painter,
            QRect(number.right() + 1 + gap, number.top(), mark.left() - number.right() - 1 - 2 * gap, number.height()), time);
}
