/*
 * Shows the slides of a running show as a column of text entries and marks the current one. Layout
 * measures the texts and stores their places in twips; painting, hit testing, scrolling and the
 * content size all read these stored places. The list is therefore a cache: emptying it makes the
 * next Layout measure again, and until then there are no entries to paint or hit. Moving the mark
 * changes no measure and keeps the list.
 */
#include "vyn/view/thumbnails/podium_outline.h"

#include "core/layer/hit_test.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/painting/thumbnail_marks.h"

constexpr double Edge = 180, Gap = 180; ///< twips

std::unique_ptr<KDrawingTool> KPodiumOutlinePane::CreateDrawingTool()
{
    // tool() casts m_slides to this very type without a check, so the two must change together.
    // With false, the tool offers all slides and not just the current one.
    return std::make_unique<KShowDrawingTool>(m_presentation, false);
}

HRESULT KPodiumOutlinePane::SetSlides(IKShowSlides *slides)
{
    // The same slides in the same order keep their measured entries.
    if (tool()->setSlides(slides))
        m_entries.clear();
    invalidate();
    return S_OK;
}

HRESULT KPodiumOutlinePane::SetCurrentIndex(int index)
{
    tool()->setCurrent(index);
    invalidate();
    return S_OK;
}

HRESULT KPodiumOutlinePane::OnPaneUpdate(PaneChange kind, unsigned, const SlideChange *)
{
    // A change of the document may alter texts or hidden slides, so all entries are measured anew.
    if (kind == DocumentChanged)
        m_entries.clear();
    invalidate();
    return S_OK;
}

HRESULT KPodiumOutlinePane::Layout(bool, KCoordService *coord, const QRectF &client)
{
    const double width = coord->twipsOfView(client.size().toSize()).width();
    // Heights depend on the width, because the texts wrap in it; a change of height alone needs no
    // new measuring.
    if (!m_entries.empty() && width == m_width)
        return S_OK;
    m_width = width;
    m_entries.clear();
    int first = 1;
    m_presentation->pageSetup()->getFirstSlideNumber(&first);
    double top = Edge;
    for (int i = 0; i < m_slides->slideCount(); ++i) {
        ISlideBase *slide = m_slides->slideAt(i);
        auto *own = dynamic_cast<ISlide *>(slide);
        QColor ink = presenterColor("timelabelfont", Qt::white);
        if (own && own->isHidden())
            ink.setAlphaF(0.6); // who picks a slide sees which ones were kept from the audience, in high contrast, too
        OutlineText text(slide, first + i, ink);
        // Measured before the text is moved into its entry. Heights of 400 and 600 give tops of
        // 180 and 760, and a content height of 1540.
        const double height = text.height(m_width - 2 * Edge);
        m_entries.push_back({ std::move(text), top, height });
        top += height + Gap;
    }
    return S_OK;
}

QRectF KPodiumOutlinePane::entryRect(int index) const
{
    const Entry &entry = m_entries[size_t(index)];
    return { Edge, entry.top, m_width - 2 * Edge, entry.height };
}

HRESULT KPodiumOutlinePane::GetItemRect(int index, QRectF *out)
{
    // entryRect doesn't check its index, so this must come first. On failure the output stays
    // untouched.
    if (index < 0 || index >= int(m_entries.size()))
        return E_FAIL;
    *out = entryRect(index);
    return S_OK;
}

QSizeF KPodiumOutlinePane::GetContentExtent() const
{
    return m_entries.empty() ? QSizeF() : QSizeF(m_width, m_entries.back().top + m_entries.back().height + Edge);
}

HRESULT KPodiumOutlinePane::GetEnsurePosition(const QRectF &visible, QPointF *position) const
{
    // The index is -1 until a current slide is set, and may also lie beyond the entries while they
    // wait for Layout.
    const int index = m_slides->shownIndex();
    if (index < 0 || index >= int(m_entries.size()))
        return E_FAIL;
    const QRectF entry = entryRect(index);
    // Only the vertical position is set. The margin on both sides keeps the mark, which is larger
    // than the entry, in view.
    position->setY(scrolledToRange(visible.top(), visible.height(), entry.top() - Edge, entry.bottom() + Edge));
    return S_OK;
}

HRESULT KPodiumOutlinePane::Paint(zpt::PainterExt *painter, const QSize &client)
{
    const KCoord coord = KCoord::painterScaleAndDpi(painter);
    const QRectF seen = coord.toTwips(QRectF(QPointF(), client));
    paintDesk(painter, client);
    for (int i = 0; i < int(m_entries.size()); ++i) {
        const QRectF place = entryRect(i);
        if (!place.intersects(seen))
            continue;
        // Painted before the text, which would otherwise be covered. It reaches 60 twips above and
        // below, well short of the neighbours 180 away.
        if (i == m_slides->shownIndex())
            (*painter)->fillRect(place.adjusted(-Edge / 2, -Gap / 3, Edge / 2, Gap / 3), presenterColor("button-pressed", Qt::darkGray));
        m_entries[size_t(i)].text.drawOutlineEntry(painter, place);
    }
    return S_OK;
}

HRESULT KPodiumOutlinePane::PaintHoverFrame(zpt::PainterExt *painter, const QRectF &rect)
{
    const KPhGraphics device(painter);
    drawThumbnailFrame(painter, rect.toRect(), getThumbnailColor(HoverFrameColor), 1);
    return S_OK;
}

HRESULT KPodiumOutlinePane::HitTest(int x, int y, KCoordService *coord, ZavHitTest *out)
{
    // Cleared first, so that a point between entries doesn't keep the slide hit before.
    m_hit = {};
    for (int i = 0; i < int(m_entries.size()); ++i) {
        if (!entryRect(i).contains(x, y))
            continue;
        m_hit.part = PaneHit::OnSlide;
        // Targets count from 1, entries from 0.
        m_hit.target = i + 1;
        m_hit.itemRect = coord->toDevice(entryRect(i));
    }
    *out = {};
    out->kind = HitSlide;
    out->code = ushort(m_hit.part);
    out->object = static_cast<IVynHitTestInfo *>(this);
    return S_OK;
}
