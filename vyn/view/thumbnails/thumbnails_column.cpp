/*
 * Lays thumbnails out in one column whose zoom follows the width of the pane, with a strip for
 * numbers and marks on the left. ComputeFitZoom takes the same strip off the width that
 * LayOutItems later puts before the slides, so the pixel constants and the number width must agree
 * in both.
 */
#include "vyn/view/thumbnails/thumbnails_column.h"

#include "core/paint/painter_ext.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/pane_lookups.h"

constexpr int SidePixels = 16, NumberGapPixels = 4, MarkPixels = 24, HeaderPixels = 20;

int pixelsBesideThumbnails(int lastNumber)
{
    return screenPixels(2 * SidePixels + NumberGapPixels) + numberColumnWidth(lastNumber);
}

HRESULT KVerticalThumbnailsPane::ComputeFitZoom(double dpiX, double, const QRectF &client, double *zoom)
{
    const int beside = pixelsBesideThumbnails(LastNumber());
    // Width of the slide in pixels at zoom 1; 1440 twips are an inch. At 96 dpi a slide of 10
    // inches has 960, so 192 free pixels give a zoom of 0.2, and its upper limit is 0.25 * 13.33 /
    // 10 = 0.33.
    const double slide = getSlideSizeF(m_presentation).width() * dpiX / 1440;
    // Those of small slides fill the column, too.
    const double largest = qMax(LargestThumbnail, LargestThumbnail * UsualSlideInches * dpiX / slide);
    *zoom = qBound(SmallestThumbnail, (client.width() - beside) / slide, largest);
    return S_OK;
}

void KVerticalThumbnailsPane::LayOutItems(KRectArray *array, const KCoord &coord, const QSize &) const
{
    const double gap = coord.twipsOfPixels(screenPixels(GapPixels));
    const double left = coord.twipsOfPixels(screenPixels(SidePixels + NumberGapPixels) + NumberColumnWidth());
    array->columns = 1;
    array->item = { QPointF(left, gap), getSlideSizeF(m_presentation) };
    array->below = gap;
    // columnPitch() counts the left strip on both sides; this takes the right one off again.
    array->extraWidth = -left;
    array->header = { left - gap, gap, array->item.width() + gap, coord.twipsOfPixels(screenPixels(HeaderPixels)) };
}

QRect KVerticalThumbnailsPane::NumberRect(const QRect &thumbnail) const
{
    const int width = NumberColumnWidth();
    return { thumbnail.left() - screenPixels(NumberGapPixels) - width, thumbnail.top(), width, screenPixels(MarkPixels) };
}

QRect KVerticalThumbnailsPane::MarkRect(const QRect &thumbnail, MarkPlace place) const
{
    // Marks stack below the number in steps of its height, and those that would pass the lower
    // edge of the thumbnail get a null rectangle.
    const QRect number = NumberRect(thumbnail), mark = number.translated(0, number.height() * (1 + place));
    return mark.bottom() <= thumbnail.bottom() ? mark : QRect();
}

std::unique_ptr<KDrawingTool> KThumbnailsPane::CreateDrawingTool()
{
    return std::make_unique<KSlideDrawingTool>(m_presentation);
}
