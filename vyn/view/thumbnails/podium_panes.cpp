/*
 * Supplies the slides of a running show to the speaker's panes and lays them out, as a row of all
 * or as a single one. KShowDrawingTool holds the list and the current place, and its alone flag
 * decides whether the base classes see the whole list or one slide at most. The panes pass new
 * slides and places on to the tool and repaint. Zoom and layout are computed from the slide size
 * in twips.
 */
#include "vyn/view/thumbnails/podium_panes.h"

#include "core/paint/painter_ext.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/pane_lookups.h"

constexpr int GapPixels = 6;

// ---- The slides ----

bool KShowDrawingTool::setSlides(IKShowSlides *slides)
{
    // The old list is taken out for the comparison at the end, which leaves m_all empty. A null
    // show thus ends with no slides.
    const auto before = std::exchange(m_all, {});
    for (int i = 0; slides && i < slides->GetCount(); ++i) {
        zbase::tv_stdptr<ISlide> slide;
        if (SUCCEEDED(slides->GetSlide(i, slide.put())) && slide)
            m_all.push_back(slide);
    }
    return m_all != before;
}

int KShowDrawingTool::slideCount() const
{
    // Alone, the comparison itself is the count: 1 for a current place that exists, 0 before the
    // first or past the last slide.
    return m_alone ? m_current >= 0 && m_current < int(m_all.size()) : int(m_all.size());
}

ISlideBase *KShowDrawingTool::slideAt(int index) const
{
    // Alone, the index is ignored: with place 4 current, slideAt(0) gives the slide at 4, which
    // matches shownIndex() being 0.
    const int place = m_alone ? m_current : index;
    return place >= 0 && place < int(m_all.size()) ? m_all[size_t(place)].get() : nullptr;
}

int KShowDrawingTool::indexOf(ISlideBase *slide) const
{
    // A slide that comes several times is found at its first place; use shownIndex() for the place
    // being shown.
    for (int i = 0; i < slideCount(); ++i) {
        if (slideAt(i) == slide)
            return i;
    }
    return -1;
}

std::vector<int> KShowDrawingTool::selectedIndexes() const
{
    return m_alone || m_current < 0 || m_current >= int(m_all.size()) ? std::vector<int>() : std::vector<int> { m_current };
}

std::vector<int> KShowDrawingTool::categories() const
{
    return { CategorySlide };
}

// ---- All of them ----

std::unique_ptr<KDrawingTool> KPodiumThumbnailsPane::CreateDrawingTool()
{
    return std::make_unique<KShowDrawingTool>(m_presentation, false);
}

HRESULT KPodiumThumbnailsPane::SetSlides(IKShowSlides *slides)
{
    tool()->setSlides(slides);
    invalidate();
    return S_OK;
}

// The place is taken as it is. The pane for the next slide inherits this and adds nothing, so its
// caller must pass the place of that next slide.
HRESULT KPodiumThumbnailsPane::SetCurrentIndex(int index)
{
    tool()->setCurrent(index);
    invalidate();
    return S_OK;
}

QColor presenterColor(const char *key, const QColor &standard)
{
    return getThemeColor("screendoubleplayForPodium", key, standard);
}

void paintDesk(zpt::PainterExt *painter, const QSize &client)
{
    const KPhGraphics device(painter);
    (*painter)->fillRect(QRect(QPoint(), client), presenterColor("background", Qt::black));
}

HRESULT KPodiumThumbnailsPane::Paint(zpt::PainterExt *painter, const QSize &client)
{
    paintDesk(painter, client);
    return KThumbnailsPaneBase::Paint(painter, client);
}

HRESULT KPodiumThumbnailsPane::ComputeFitZoom(double, double dpiY, const QRectF &client, double *zoom)
{
    // Twips become pixels at full size, 1440 to the inch. At 96 dpi a slide of 14400 x 10800 is
    // 960 x 720, and a room of 120 pixels gives a zoom of 1/6.
    const QSizeF slide = getSlideSizeF(m_presentation) * dpiY / 1440;
    const double room = client.height() - 2 * drawing::dpiScaled(GapPixels);
    // Banners stay short enough to see several of them.
    *zoom = qMin(qBound(0.0375, room / slide.height(), 0.25), 3 * room / slide.width());
    return S_OK;
}

void KPodiumThumbnailsPane::LayOutItems(KRectArray *array, const KCoord &coord, const QSize &) const
{
    const double gap = coord.twipsOfPixels(int(drawing::dpiScaled(GapPixels)));
    // One column per slide makes a single row. The count must be set before this call, and an
    // empty show still gets one column.
    array->columns = qMax(1, array->count);
    array->item = { QPointF(gap, gap), getSlideSizeF(m_presentation) };
    array->below = gap;
}

HRESULT KPodiumThumbnailsPane::GetEnsurePosition(const QRectF &visible, QPointF *position) const
{
    // The current place may be -1 or past the end, so it is checked before the item is looked up.
    const int index = m_slides->shownIndex();
    if (index < 0 || index >= m_array.count)
        return E_FAIL;
    // In the middle, so that the speaker sees what came and what comes.
    position->setX(m_array.itemRect(index).center().x() - visible.width() / 2);
    return S_OK;
}

// ---- The next one ----

std::unique_ptr<KDrawingTool> KPodiumNextThumbnailsPane::CreateDrawingTool()
{
    return std::make_unique<KShowDrawingTool>(m_presentation, true);
}

HRESULT KPodiumNextThumbnailsPane::ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom)
{
    // The tighter direction wins: 480 x 480 pixels at 96 dpi are 7200 x 7200 twips, so a slide of
    // 14400 x 10800 gets 0.5 and not 0.67.
    const QSizeF slide = getSlideSizeF(m_presentation);
    *zoom = qBound(0.01, qMin(client.width() * 1440 / dpiX / slide.width(), client.height() * 1440 / dpiY / slide.height()), 4.);
    return S_OK;
}

void KPodiumNextThumbnailsPane::LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const
{
    const QSizeF slide = getSlideSizeF(m_presentation), room = coord.twipsOfView(client);
    array->columns = 1;
    // Centred in the room, but never at a negative place: a slide larger than the room starts at
    // its corner.
    array->item = { QPointF(qMax(0., (room.width() - slide.width()) / 2), qMax(0., (room.height() - slide.height()) / 2)), slide };
    array->below = 0;
}

HRESULT KPodiumNextThumbnailsPane::Paint(zpt::PainterExt *painter, const QSize &client)
{
    // No slide means that the current place lies outside the show. The pane is then plain black,
    // without the themed desk.
    if (m_slides->slideCount())
        return KPodiumThumbnailsPane::Paint(painter, client);
    const KPhGraphics device(painter);
    (*painter)->fillRect(QRect(QPoint(), client), Qt::black);
    return S_OK;
}
