/*
 * Runs a pane of thumbnails: it arranges them, scrolls, paints, answers hit tests and fills the
 * picture cache bit by bit. Layout builds m_array in twips from the model and the subclass's
 * LayOutItems, SetViewRect derives m_visible from it, and Paint draws that range, so they have to
 * run in this order. Paint draws what the cache has and starts a timer for the rest, which makes
 * one picture at a time and asks for another painting. HitTest leaves its findings in m_hit, where
 * drop feedback reads them.
 */
#include "vyn/view/thumbnails/thumbnails_pane.h"

#include "core/layer/hit_test.h"
#include "core/layer/input.h"
#include "core/layer/paint_turn.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/painting/slide_frame.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/painting/thumbnail_marks.h"
#include "vyn/view/panes/drawing_tool.h"

#include <QFontMetrics>
#include <QGuiApplication>

#include <algorithm>

// Room for 8 pixels a digit and at least 24, so the column first widens at four digits, to 32. The
// inner bound keeps zero and negative numbers from counting a sign, as in an empty document.
int numberColumnWidth(int lastNumber)
{
    return screenPixels(qMax(24, 8 * QString::number(qMax(1, lastNumber)).size()));
}

// With a first number of 0 and 10 slides this is 9.
int KThumbnailsPaneBase::LastNumber() const
{
    return m_slides->firstSlideNumber() - 1 + m_slides->slideCount();
}

// --------------------------------------------------------------------------------------------------------------- place

HRESULT KThumbnailsPaneBase::Layout(bool fitZoom, KCoordService *coord, const QRectF &client)
{
    // The zoom must be set before LayOutItems, which uses it to turn pixels into twips. If no zoom
    // can be fitted, the scale of the coordinates stays as it was.
    double zoom = 1;
    if (fitZoom && SUCCEEDED(ComputeFitZoom(coord->dpiX, coord->dpiY, client, &zoom)))
        coord->scaleX = coord->scaleY = zoom;
    // Only the pointer is kept, so the object has to live as long as the pane paints and tests
    // hits with it.
    m_coord = coord;
    m_array.count = m_slides->slideCount();
    RefreshSectionTable(&m_array);
    LayOutItems(&m_array, *coord, client.size().toSize());
    return S_OK;
}

// Tells whether the shown slide was in view by the range of the last SetViewRect. Only then is it
// brought back after slides change their size; people who have scrolled away from it stay where
// they are. m_form is the size at the last painting and empty before the first.
HRESULT KThumbnailsPaneBase::UpdateScrollBars(const QSize &client, KCoordService *coord, int message, int request, int position)
{
    const int shown = m_slides->shownIndex();
    const bool isSeen = shown >= m_visible.first && shown < m_visible.end();
    if (const QSize before = std::exchange(m_client, client); before != client)
        leavePlace(before, isSeen);
    // Upright slides are higher than wide ones, and all lie elsewhere.
    if (!m_form.isEmpty() && m_form != m_array.item.size() && isSeen)
        RequestEnsureVisible();
    return KScrollHandler::UpdateScrollBars(client, coord, message, request, position);
}

// The range may include slides of closed sections, so those who walk it also ask isItemVisible.
HRESULT KThumbnailsPaneBase::SetViewRect(KCoordService *coord, const QRectF &client)
{
    m_visible = m_array.visibleRange(coord->toTwips(client));
    return S_OK;
}

// Tries the layout as it would be without the bar, which gives the client its thickness back. A
// wider pane can mean larger thumbnails, so what fits beside the bar may be too high without it.
// Zoom and grid are copies, and the current layout stays untouched.
bool KThumbnailsPaneBase::FitsWithoutVerticalBar(const QSize &client, const KCoordService *coord, int thickness) const
{
    KCoord wider = *coord;
    const QSize size(client.width() + thickness, client.height());
    double zoom = 1;
    if (SUCCEEDED(const_cast<KThumbnailsPaneBase *>(this)->ComputeFitZoom(
            coord->dpiX, coord->dpiY, QRectF(QPointF(), QSizeF(size)), &zoom)))
        wider.scaleX = wider.scaleY = zoom;
    KRectArray array = m_array;
    LayOutItems(&array, wider, size);
    return array.totalSize().height() <= wider.twipsOfView(size).height();
}

QRect KThumbnailsPaneBase::deviceRect(int index) const
{
    // As large as all others, wherever it lies: pictures are made for one size.
    const QRectF rect = m_coord->toDevice(m_array.itemRect(index));
    // Rounding both edges instead would let the size change with the place: 99.4 wide at 10.4 runs
    // from 10 to 110, at 10.5 from 11 to 110.
    return { qRound(rect.x()), qRound(rect.y()), qRound(rect.width()), qRound(rect.height()) };
}

HRESULT KThumbnailsPaneBase::GetItemRect(int index, QRectF *out)
{
    // The index right behind the last item is allowed, too; its place is computed like any other.
    if (index < 0 || index > m_array.count)
        return E_FAIL;
    *out = m_array.itemRect(index);
    return S_OK;
}

HRESULT KThumbnailsPaneBase::GetCellRect(int index, QRectF *out)
{
    if (index < 0 || index > m_array.count)
        return E_FAIL;
    *out = m_array.cellRect(index);
    const int section = m_array.SectionOfItem(index);
    // The first slide of a section takes the header into its cell, so that GetEnsurePosition
    // scrolls to both together. For a slide at 240 with a gap of 10 under a header cell from 200
    // to 230, the top becomes 200 instead of 230.
    if (section >= 0 && m_array.FirstSlideOfSection(section) == index)
        out->setTop(m_array.sectionHeaderCellRect(section).top());
    return S_OK;
}

HRESULT KThumbnailsPaneBase::GetCurrentIndex(int *out)
{
    *out = m_slides->shownIndex();
    return *out >= 0 ? S_OK : E_FAIL;
}

// The last index is inclusive: an empty range gives 0 and -1.
HRESULT KThumbnailsPaneBase::GetVisibleRange(int *first, int *last)
{
    *first = m_visible.first;
    *last = m_visible.end() - 1;
    return S_OK;
}

// ----------------------------------------------------------------------------------------------------------- scrolling

HRESULT KThumbnailsPaneBase::GetEnsurePosition(const QRectF &visible, QPointF *position) const
{
    // Slides in closed sections have no place to scroll to, so they fail like a missing one.
    const int index = m_slides->shownIndex();
    if (index < 0 || !m_array.isItemVisible(index))
        return E_FAIL;
    const QRectF item = m_array.itemRect(index);
    QRectF cell;
    const_cast<KThumbnailsPaneBase *>(this)->GetCellRect(index, &cell);
    // The slide itself decides whether to scroll, its cell decides how far. A slide whose gaps
    // alone are cut off stays put, and the position is then left as it came in.
    if (item.top() < visible.top() || item.bottom() > visible.bottom())
        position->setY(scrolledToRange(visible.top(), visible.height(), cell.top(), cell.bottom()));
    return S_OK;
}

// Rounds to the nearest row, and to the later one if both are as near. With rows of 70, position
// 110 starts at row 1; row 2 at 140 is 30 away against 40, so it wins. The first guess is never
// too far down, because small rows make the true offsets smaller, and the loop only has to go
// forward.
double KThumbnailsPaneBase::SnapVertical(double position) const
{
    // The lines of a pane with sections have different heights.
    if (!m_array.sections.empty() || m_array.rowPitch() <= 0)
        return position;
    // Small rows only bring later ones nearer.
    int row = int(position / m_array.rowPitch());
    while (row < m_array.rows() && m_array.rowOffset(row + 1) - position <= position - m_array.rowOffset(row))
        ++row;
    return m_array.rowOffset(row);
}

// A page is one row less than fits, so that a row stays in view as a guide: 300 high with rows of
// 70 gives 3 rows, 210. Both steps are at least 1, which also keeps the division from failing
// before slides have a size.
void KThumbnailsPaneBase::GetVerticalSteps(const QRectF &visible, int *line, int *page) const
{
    *line = qMax(1, int(m_array.rowPitch()));
    *page = qMax(1, int(visible.height()) / *line - 1) * *line;
}

// ------------------------------------------------------------------------------------------------------------- notices

void KThumbnailsPaneBase::SetDocumentControl(VynAbstractDocumentControl *control)
{
    KScrollHandler::SetDocumentControl(control);
    invalidate();
}

bool KThumbnailsPaneBase::WantsNotification(PaneChange kind, unsigned)
{
    return kind == DocumentChanged;
}

HRESULT KThumbnailsPaneBase::OnPaneUpdate(PaneChange kind, unsigned, const SlideChange *)
{
    // Pictures are copied in no time; what is stale in them is made anew when there is time.
    if (kind != DocumentChanged && kind != SelectionChanged)
        return S_OK;
    invalidate();
    // Undoing a move takes the slide away from where people look.
    const int shown = m_slides->view() ? m_slides->shownIndex() : -1;
    // The exchange comes first in the condition, because m_shown must follow a changed selection,
    // too. Otherwise the next edit would look like a move of the shown slide and scroll the pane.
    if (std::exchange(m_shown, shown) != shown && kind == DocumentChanged)
        RequestEnsureVisible();
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------ pictures

KThumbnailsPaneBase::KThumbnailsPaneBase()
{
    m_loader.setSingleShot(true);
    QObject::connect(&m_loader, &QTimer::timeout, [this] {
        // Tries again once the waiting events are handled, and does no work in between.
        if (LongPass::isNow())
            return m_loader.start(0);
        QRect dirty;
        bool loaded = false, more = false;
        LoadPendingPreviews(&dirty, &loaded, &more);
        // First, so that painting doesn't make it wait.
        if (more)
            m_loader.start(0);
        // Another list of the same slides may have made the rest.
        invalidate(more ? &dirty : nullptr);
    });
}

/// Between two events of the window. What shows an older state already waits for the next pause in typing.
void KThumbnailsPaneBase::loadSoon()
{
    constexpr int Pause = 200;
    // A timer at 0 is already working through the pictures and is left alone. One that waits for
    // the pause is started again by each painting, so steady typing keeps putting it off.
    const bool isBusy = m_loader.isActive() && m_loader.interval() != Pause;
    const int index = isBusy ? -1 : missingPicture();
    if (index < 0)
        return;
    const QSize pixels = deviceRect(index).size() * m_pixelRatio;
    const auto state = KPresCache::GetInstance(m_presentation)->HasSlideCache(m_slides->slideAt(index), pixels);
    // A slide without a picture shows as a white sheet, so that one is made at once; an old
    // picture can wait.
    m_loader.start(state == KPresCache::Missing ? 0 : Pause);
}

// Index of the next slide in view whose picture is absent or stale, or -1. Slides in m_waiting are
// passed over, else the same picture would be asked for again and again until it is ready.
int KThumbnailsPaneBase::missingPicture() const
{
    KPresCache *cache = KPresCache::GetInstance(m_presentation);
    const auto isMissing = [&](int index) {
        ISlideBase *slide = m_array.isItemVisible(index) ? m_slides->slideAt(index) : nullptr;
        return slide && !m_waiting->count(idOf(slide))
            && cache->HasSlideCache(slide, deviceRect(index).size() * m_pixelRatio) != KPresCache::Good;
    };
    // People look at the one that they work on.
    const int shown = m_slides->shownIndex();
    if (shown >= m_visible.first && shown < m_visible.end() && isMissing(shown))
        return shown;
    for (int i = m_visible.first; i < m_visible.end(); ++i) {
        if (isMissing(i))
            return i;
    }
    return -1;
}

// Makes one picture per call, so that input is handled between two. The rectangle is written only
// if there was something to load; before the first Layout there is nothing, as sizes depend on
// m_coord.
HRESULT KThumbnailsPaneBase::LoadPendingPreviews(QRect *dirty, bool *loaded, bool *more)
{
    const int index = m_coord ? missingPicture() : -1;
    *loaded = index >= 0;
    *more = false;
    if (!*loaded)
        return S_OK;
    *dirty = deviceRect(index);
    ISlideBase *slide = m_slides->slideAt(index);
    const int id = idOf(slide);
    // This may be called when the pane is gone. The weak pointer tells: only while m_waiting lives
    // is the pane touched.
    const auto ready = [id, life = std::weak_ptr<std::set<int>>(m_waiting), this] {
        if (const auto waiting = life.lock()) {
            waiting->erase(id);
            invalidate();
        }
    };
    const QSize pixels = dirty->size() * m_pixelRatio;
    // False means that the picture comes later through the callback. The slide must be in
    // m_waiting before missingPicture runs again below, or it would be reported as more work.
    if (!KPresCache::GetInstance(m_presentation)->DrawOneSlideVisualToCache(slide, pixels, ready))
        m_waiting->insert(id);
    *more = missingPicture() >= 0;
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------ painting

HRESULT KThumbnailsPaneBase::Paint(zpt::PainterExt *painter, const QSize &client)
{
    if (!m_coord)
        return E_FAIL;
    placeSeen();
    // Remembered for UpdateScrollBars, which compares it with the size after the next layout.
    m_form = m_array.item.size();
    const KPhGraphics device(painter);
    // Pictures are made in real pixels, so this has to be known before loadSoon asks the cache for
    // a size.
    m_pixelRatio = painter->device()->devicePixelRatioF();
    paintSections(painter);

    const std::vector<int> selected = m_slides->selectedIndexes();
    const QRectF clip = painter->painter()->hasClipping() ? painter->painter()->clipBoundingRect() : QRectF({}, client);
    const int around = int(drawing::dpiScaled(40));
    for (int i = m_visible.first; i < m_visible.end(); ++i) {
        // Numbers and marks lie outside the thumbnail, so a repaint that touches only them must
        // still draw the item. The left side gets twice as much, for the number column of upright
        // panes.
        const QRectF withMarks = QRectF(deviceRect(i)).adjusted(-2 * around, -around, around, around);
        if (m_array.isItemVisible(i) && withMarks.intersects(clip))
            paintItem(painter, i, std::find(selected.begin(), selected.end(), i) != selected.end());
    }
    if (IsCaretShown())
        drawInsertionMark(painter, GetCaretLine());
    loadSoon();
    return S_OK;
}

/// By shows.
static bool isLeftOut(ISlideBase *page)
{
    // Other kinds of slides, and null, fail the cast and count as shown.
    auto *slide = dynamic_cast<ISlide *>(page);
    return slide && slide->isHidden();
}

void KThumbnailsPaneBase::paintItem(zpt::PainterExt *painter, int index, bool selected)
{
    ISlideBase *slide = m_slides->slideAt(index);
    if (!slide)
        return;
    const QRect rect = deviceRect(index);
    const double opacity = painter->painter()->opacity();
    if (isLeftOut(slide))
        painter->painter()->setOpacity(opacity / 2);
    else
        drawThumbnailSlideShadow(painter, rect); // it would show through
    // Draws whatever the cache has, even if stale; only without any picture does a white sheet of
    // the same shape take its place.
    if (KPresCache::GetInstance(m_presentation)->DrawOneSlideVisual(painter, slide, rect, true) == KPresCache::Missing)
        painter->fillPath(
            makeRoundedSlidePath(painter, rect, drawing::dpiScaled(getDocVisualSlideMetrics(ThumbnailRadius))),
            Qt::white);
    // Back to full strength before frame and number, which stay clear for hidden slides as well.
    painter->painter()->setOpacity(opacity);
    if (selected)
        drawThumbnailFrame(painter, rect, getThumbnailColor(looksFocused() ? SelectedFrameColor : InactiveFrameColor), 2);

    PaintDecorations(painter, index, rect, selected);
}

// Slides that aren't an ISlide get a number but no marks. A null mark rectangle means that the
// subclass found no room for it.
void KThumbnailsPaneBase::PaintDecorations(zpt::PainterExt *painter, int index, const QRect &thumbnail, bool selected)
{
    auto *slide = dynamic_cast<ISlide *>(m_slides->slideAt(index));
    drawThumbnailSlideNumber(painter, NumberRect(thumbnail), m_slides->firstSlideNumber() + index,
        getThumbnailColor(selected ? SelectedNumberColor : NumberColor), isLeftOut(slide));
    const QRect first = MarkRect(thumbnail, FirstMark), second = MarkRect(thumbnail, SecondMark);
    if (!first.isNull() && slide && hasSlideEffects(slide))
        drawThumbnailMark(painter, first, AnimationMark);
    if (!second.isNull() && slide && slide->hasSound())
        drawThumbnailMark(painter, second, SoundMark);
}

HRESULT KThumbnailsPaneBase::PaintHoverFrame(zpt::PainterExt *painter, const QRectF &rect)
{
    const KPhGraphics device(painter);
    drawThumbnailFrame(painter, rect.toRect(), getThumbnailColor(HoverFrameColor), 2);
    return S_OK;
}

HRESULT KThumbnailsPaneBase::PaintDropFeedback(zpt::PainterExt *painter, const QRectF &rect)
{
    const KPhGraphics device(painter);
    // Reads the last HitTest: zero or less is a gap with that many slides before it, above zero is
    // the slide with that number, which gets a frame.
    if (m_hit.target <= 0)
        drawInsertionMark(painter, insertionMark(-m_hit.target, m_hit.section));
    else if (!rect.isNull())
        drawThumbnailFrame(painter, rect.toRect(), getThumbnailColor(DropFrameColor), 2);
    return S_OK;
}

HRESULT KThumbnailsPaneBase::PaintInsertionMark(zpt::PainterExt *painter, int slidesBefore, int sectionNumber)
{
    const KPhGraphics device(painter);
    drawInsertionMark(painter, insertionMark(slidesBefore, sectionNumber));
    return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------- hits

HRESULT KThumbnailsPaneBase::HitTest(int x, int y, KCoordService *coord, ZavHitTest *out)
{
    // Starts afresh, so that nothing of the last hit survives in fields which the branches below
    // leave alone.
    m_hit = {};
    m_hit.columns = m_array.columns;
    RectHitResult hit;
    // Takes the point in twips, like the grid. Arrows and marks have fixed sizes on screen, so
    // they are tested with the device point.
    const KRectArray::Hit place = m_array.hitTest({ double(x), double(y) }, &hit);
    const QPoint device = coord->toDevice().map(QPointF(x, y)).toPoint();
    // The two places outside come before isSlide, which is true by default even if nothing was
    // hit.
    if (place == KRectArray::BelowSections)
        hitBelowSections();
    else if (place == KRectArray::AboveSections)
        hitHeader({ 0, RectHitResult::Above, false }, device);
    else if (hit.isSlide)
        hitItem(hit, device);
    else
        hitHeader(hit, device);
    *out = {};
    out->kind = HitSlide;
    out->code = ushort(m_hit.part);
    // The caller gets this pane itself and reads the details from m_hit, so they hold only until
    // the next test.
    out->object = static_cast<IVynHitTestInfo *>(this);
    return S_OK;
}

// Turns the nine positions around a slide into a place between slides or the slide itself. Which
// positions mean before and after depends on the direction: in rows it is the left and right
// columns, in a column the fields above and below.
void KThumbnailsPaneBase::hitItem(const RectHitResult &hit, const QPoint &device)
{
    constexpr int FirstColumn = RectHitResult::AboveLeft | RectHitResult::Left | RectHitResult::BelowLeft;
    constexpr int LastColumn = RectHitResult::AboveRight | RectHitResult::Right | RectHitResult::BelowRight;
    const int before = RunsAcross() ? FirstColumn : RectHitResult::AnyAbove;
    const int after = RunsAcross() ? LastColumn : RectHitResult::AnyBelow;
    const int count = m_array.count;
    m_hit.section = m_array.SectionOfItem(hit.index) + 1;
    // Behind the last slide of a grid without sections. In an empty pane the rectangle is the one
    // that the first slide would have.
    if (hit.index >= count) {
        m_hit.part = PaneHit::Gap;
        m_hit.target = -count;
        m_hit.itemRect = deviceRect(qMax(0, count - 1));
        return;
    }
    const QRect item = deviceRect(hit.index);
    m_hit.itemRect = item;
    // For index 4 in a pane that runs across, the left side gives -4, the right side -5 and the
    // slide itself 5. Left of index 0 gives 0, the place before all.
    m_hit.target = hit.position & before ? -hit.index : hit.position & after ? -(hit.index + 1) : hit.index + 1;
    ISlideBase *page = m_slides->slideAt(hit.index);
    auto *slide = dynamic_cast<ISlide *>(page);
    // Marks lie outside the thumbnail, where the position speaks of a gap. So they are tested
    // before the positions, and the target is set to the slide again.
    const bool onAnimation = MarkRect(item, FirstMark).contains(device) && page && hasSlideEffects(page);
    if (onAnimation || (MarkRect(item, SecondMark).contains(device) && slide && slide->hasVisibleSound())) {
        m_hit.part = onAnimation ? PaneHit::AnimationMark : PaneHit::SoundMark;
        m_hit.target = hit.index + 1;
        return;
    }
    // Corners match no case and keep the default part, though their target is set.
    switch (hit.position) {
    case RectHitResult::Inside:
        m_hit.part = PaneHit::OnSlide;
        m_hit.numberRect = NumberRect(item);
        break;
    case RectHitResult::Left:
    case RectHitResult::Right: m_hit.part = RunsAcross() ? PaneHit::Gap : PaneHit::BesideSlide; break;
    case RectHitResult::Above:
    case RectHitResult::Below: m_hit.part = RunsAcross() ? PaneHit::Nothing : PaneHit::Gap; break;
    default: break;
    }
}

// ---------------------------------------------------------------------------------------------------------------- tips

HRESULT KThumbnailsPaneBase::GetToolTipText(int index, BSTR *out)
{
    ISlideBase *slide = index >= 0 && index < m_array.count ? m_slides->slideAt(index) : nullptr;
    if (!slide)
        return S_FALSE;
    constexpr int Width = 200;
    const QString tip = QFontMetrics(QGuiApplication::font()).elidedText(getSlideTitleText(slide), Qt::ElideRight, Width);
    // A slide without a title succeeds but leaves the output as it was. The caller owns the string
    // otherwise.
    if (!tip.isEmpty())
        *out = SysAllocStringLen(reinterpret_cast<const WCHAR *>(tip.utf16()), uint32_t(tip.size()));
    return S_OK;
}
