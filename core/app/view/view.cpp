/*
 * Shows a core view in a widget and passes its events to the view's sink. Changes in the core are
 * collected into a stale region; paintEvent() brings the visible part of a backing image up to
 * date and draws the rubber band, overlay and caret over it. Content that takes long is painted in
 * turns, continued by a timer until the unfinished region is empty. The core may end before the
 * widget, so leaveView() cuts the ties and the other methods check for null.
 */
#include "core/app/view/view.h"

#include "core/app/view/caret.h"
#include "core/app/view/cursors.h"
#include "core/app/view/data_transfer.h"
#include "core/app/view/scroll_bar.h"
#include "core/app/view/timer.h"
#include "core/app/view/view_pointer.h"
#include "core/base/budget.h"
#include "core/layer/layer_control.h"
#include "core/layer/paint_turn.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"

#include <QApplication>
#include <QPaintEvent>
#include <QScrollBar>
#include <QTimerEvent>
#include <QToolTip>

namespace {

constexpr int AntialiasedEdge = 2; // pixels that smooth edges reach beyond their shape

}

KxView::KxView(QWidget *parent, IKView *view, KxScrollBar *horizontal, KxScrollBar *vertical, const QString &name)
    : QWidget(parent)
    , KxViewCoreNotify(view, this)
    , m_view(view)
    , m_horizontal(horizontal)
    , m_vertical(vertical)
    , m_pointer(new Pointer)
{
    setObjectName(name);
    setFocusPolicy(Qt::StrongFocus);
    // Moves must arrive without a pressed button too.
    setMouseTracking(true);
    setAcceptDrops(true);
    setAttribute(Qt::WA_InputMethodEnabled);
    if (!m_view)
        return;

    m_view->SetName(wstr(name));
    // The cursor's notices reach the same coreNotify() as the view's, where the sender tells them
    // apart.
    if (ICursor *cursor = m_view->GetCursor())
        addCoreObject(cursor);
    m_view->SetPrimaryHost(static_cast<ICanvas *>(this));
    m_view->SetSecondaryHost(zbase::adoptPtr<IKDataTransfer>(new KxDataTransfer(this)).get());
    m_timer = new KxTimer(m_view->GetTimer(), this);
    if (ICaret *caret = m_view->GetCoreCaret())
        m_caret = new KxCaret(caret, this);
    if (m_horizontal)
        connect(m_horizontal, &KxScrollBar::scrolled, this,
            [this](int request, int value) { sendScroll(ScrolledHorizontally, request, value); });
    if (m_vertical)
        connect(m_vertical, &KxScrollBar::scrolled, this,
            [this](int request, int value) { sendScroll(ScrolledVertically, request, value); });
}

KxView::~KxView()
{
    // The painter works on m_overlay and must end before that image goes.
    m_overlayPainter.reset();
    leaveView();
}

// Called by destroyNotify() and again by the destructor; the second time it finds only null
// pointers and does nothing.
void KxView::leaveView()
{
    // The event sink may be a part of the view, which may go with it.
    delete std::exchange(m_timer, nullptr);
    // The member is null before the caret is destroyed, so nothing called meanwhile can reach a
    // half-dead one.
    delete std::exchange(m_caret, nullptr);
    m_event.reset();
    m_target.reset();
    // Others may hold the core view longer than this widget lives.
    if (m_view && m_view->GetPrimaryHost() == static_cast<ICanvas *>(this))
        m_view->SetPrimaryHost(nullptr);
    m_view.reset();
}

HRESULT KxView::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    if (id == iidOf<IUnknown>() || id == iidOf<IShellBaseCtrl>() || id == iidOf<IKShellView>())
        *out = static_cast<IKShellView *>(this);
    else if (id == iidOf<ICanvas>())
        *out = static_cast<ICanvas *>(this);
    return *out ? S_OK : E_NOINTERFACE;
}

void KxView::Set_ViewEvent(IViewEvent *event)
{
    m_event = event;
    if (m_timer)
        m_timer->setEvent(event);
    // No resize event need follow, so a sink that joins a visible view hears the size at once.
    if (event && isVisible())
        notifyResize();
    Invalidate(nullptr);
}

ICursor *KxView::coreCursor() const
{
    return m_view ? m_view->GetCursor() : nullptr;
}

// ---- What must be repainted ----

void KxView::Invalidate(const RECT *r)
{
    addToInvalidateArea(r ? drawing::RECT2QRect(*r) : rect());
}

// Marks three things for the part inside the widget: the backing image is stale there, the overlay
// is wiped, and Qt is asked for a paint event.
void KxView::addToInvalidateArea(const QRect &area)
{
    const QRect seen = area & rect();
    if (seen.isEmpty())
        return;
    m_stale += seen;
    if (!m_overlay.isNull()) {
        QPainter painter(&m_overlay);
        // Painting transparent colour in the usual mode would change nothing; Clear really empties
        // the pixels.
        painter.setCompositionMode(QPainter::CompositionMode_Clear);
        painter.fillRect(seen, Qt::transparent);
    }
    update(seen);
}

HRESULT KxView::logicRectToDeviceRect(const QRectF &twips, QRect *out) const
{
    IKViewportService *viewport = m_view ? m_view->GetViewportService() : nullptr;
    if (!viewport)
        return E_FAIL;
    // Rounds outwards, so fractions of a twip at the edges aren't lost.
    const QRect whole = twips.toAlignedRect();
    // QRect::right() is one less than left + width: from 10 with a width of 5 it says 14, but the
    // corner lies at 15. The QRect made from the mapped corners includes the second one, so it is
    // a pixel larger rather than too small.
    POINT corners[] = { { whole.left(), whole.top() }, { whole.left() + whole.width(), whole.top() + whole.height() } };
    const HRESULT result = viewport->LPtoDP(corners, 2);
    *out = QRect(QPoint(corners[0].x, corners[0].y), QPoint(corners[1].x, corners[1].y));
    return result;
}

void KxView::invalidateViewDirtyRegion()
{
    // Reset before the collecting, so a change that comes during it can queue another round.
    m_collecting = false;
    AbstractLayerControl *control = m_view ? m_view->GetDocumentControl() : nullptr;
    AbstractVisual *visual = control ? control->getVisual() : nullptr;
    if (!visual)
        return;
    const QRectF dirty = visual->calcDirtyRegion();
    QRect area;
    // A hidden view only clears the marks: it paints everything when it is shown.
    if (dirty.isNull() || !isVisible() || FAILED(logicRectToDeviceRect(dirty, &area)))
        return;
    addToInvalidateArea(area.adjusted(-AntialiasedEdge, -AntialiasedEdge, AntialiasedEdge, AntialiasedEdge));
}

bool KxView::viewInvalidateNotify(IKView *, zavNotify *notify)
{
    const RECT r = static_cast<zavInvalidateNotify *>(notify)->rect;
    // A rectangle of zeros stands for the whole view.
    const bool whole = r == RECT();
    // The band isn't in the backing image but is drawn over it by paintEvent(), so the content
    // needn't be painted again.
    if (notify->arg == InvalidateBandOnly)
        update(whole ? rect() : drawing::RECT2QRect(r));
    else
        Invalidate(whole ? nullptr : &r);
    return true;
}

bool KxView::coreNotify(zavNotify *notify)
{
    // Notices from anyone but the view, such as the cursor added in the constructor, only refresh
    // the pointer's shape.
    if (notify->sender != m_view.get()) {
        showCursor();
        return true;
    }
    return KxViewCoreNotify::coreNotify(notify);
}

bool KxView::viewCoreNotify(IKView *, zavNotify *notify)
{
    switch (notify->code) {
    case NotifyCollectDirty:
        // Many changes in a row are collected once.
        if (!m_collecting) {
            // Stays set until the queued call runs from the event loop; until then further notices
            // add nothing. Qt drops the call if this widget is destroyed first.
            m_collecting = true;
            QMetaObject::invokeMethod(
                this, [this] { invalidateViewDirtyRegion(); }, Qt::QueuedConnection);
        }
        break;
    case NotifyRepaintNow:
        if (!m_overlay.isNull())
            m_overlay.fill(0);
        // Done directly and not queued, because repaint() paints before it returns and must know
        // the stale area by then.
        invalidateViewDirtyRegion();
        repaint();
        break;
    case NotifyMapPoint: {
        // x and y are pointers: the sender reads the answer from where it put the question.
        auto *map = static_cast<zavmapGlobalTransferNotify *>(notify);
        const QPoint point(*map->x, *map->y);
        const QPoint mapped =
            map->direction == zavmapGlobalTransferNotify::ScreenToView ? mapFromGlobal(point) : mapToGlobal(point);
        *map->x = mapped.x();
        *map->y = mapped.y();
        break;
    }
    case NotifyGetHWnd:
        static_cast<zavGetHWndNotify *>(notify)->window = window()->winId();
        break;
    case NotifyDeviceLost:
        // A null image fails isUpToDate(), so the next paint builds a new one and paints all that
        // is exposed.
        m_backing = QImage();
        break;
    case NotifyItemActive: {
        // Undo and scripts turn to other panes; keys follow, unless they belong to the ribbon or a dialog.
        // Also while a show or dialog has them: people come back to this pane.
        auto *other = qobject_cast<KxView *>(window()->focusWidget());
        // Null also if the focus is in something other than a view, which then keeps it.
        if (!other || other == this)
            break;
        if (isVisible())
            setFocus(Qt::OtherFocusReason);
        else if ((m_view->GetKind() == OutlineView || m_view->GetKind() == ThumbnailsView) && other->isVisible())
            other->coreView()->ActivatePane(); // the two share a place, and nobody can work in the one behind
        break;
    }
    case NotifyScroll:
        if (static_cast<zavNotfiyArg1<short> *>(notify)->a1)
            m_repeat.start(_scrollRepeatSpeed(), this);
        else
            m_repeat.stop();
        break;
    default:
        break;
    }
    return true;
}

bool KxView::destroyNotify(zavNotify *notify)
{
    // The end of a cursor or other added object doesn't end the view.
    if (notify->sender != m_view.get())
        return true;
    leaveView();
    // This widget may live a little longer; a card or menu beside it would still show a document that is gone.
    for (QWidget *each : findChildren<QWidget *>()) {
        if (each->isWindow())
            each->hide();
    }
    return true;
}

// ---- Painting ----

void KxView::doPaint(zpt::PainterExt *painter)
{
    if (m_event)
        m_event->OnPaint(painter);
}

// A widget of 400 x 300 at a ratio of 2 gets 800 x 600 pixels, while painters still count in
// widget units. Qt stores resolution per metre: 96 dots per inch become 96 / 0.0254, rounded to
// 3780.
QImage KxView::surface() const
{
    // Where the desktop scales the program, a pixel of the widget is several of the screen.
    QImage image(size() * devicePixelRatioF(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(devicePixelRatioF());
    // Page units need the same dots per inch as the widget has.
    image.setDotsPerMeterX(qRound(logicalDpiX() / 0.0254));
    image.setDotsPerMeterY(qRound(logicalDpiY() / 0.0254));
    return image;
}

// The ratio changes when the window moves to a screen with another scale, even if its size stays.
bool KxView::isUpToDate(const QImage &image) const
{
    return image.size() == size() * devicePixelRatioF() && image.devicePixelRatioF() == devicePixelRatioF();
}

void KxView::paintBacking(const QRegion &region)
{
    if (!isUpToDate(m_backing)) {
        m_backing = surface();
        m_stale = rect();
    }
    // Only what is both stale and exposed is painted; the rest stays in m_stale until a paint
    // event covers it.
    const QRegion stale = m_stale & region;
    if (stale.isEmpty() || m_backing.isNull())
        return;
    m_stale -= stale;
    // What has begun may rest on what has changed.
    update(m_unfinished);
    // The new turn starts from the beginning over the old rest and the new part together, since
    // one turn has one clip region.
    m_unfinished += stale;
    constexpr double Short = 0.05, Usual = 0.15;
    m_turn = std::make_unique<PaintTurn>(LongPass::isNow() ? Short : Usual);
    paintTurn();
}

// Paints m_unfinished for as long as the turn allows. Only the first pass clears the area; later
// ones add to what is there, so clearing again would lose it.
void KxView::paintTurn()
{
    zpt::PainterExt painter(&m_backing);
    painter->setClipRegion(m_unfinished);
    if (m_turn->isFirst()) {
        painter->setCompositionMode(QPainter::CompositionMode_Clear);
        painter->fillRect(rect(), Qt::transparent);
        painter->setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
    {
        // The block ends the offer before the turn is asked whether it has finished.
        const PaintTurn::Offer offer(m_turn.get());
        doPaint(&painter);
    }
    if (m_turn->isFinished())
        m_unfinished = {};
    else
        m_nextTurn.start(0, this);
}

void KxView::goOnPainting()
{
    if (LongPass::isNow())
        return; // the timer comes again
    // The timer would repeat; paintTurn() starts it again if something is still left.
    m_nextTurn.stop();
    // A paint that is due already takes the rest along.
    if (m_unfinished.isEmpty() || !m_stale.isEmpty() || !isVisible() || !isUpToDate(m_backing))
        return;
    // Copied, because paintTurn() empties m_unfinished when it gets to the end.
    const QRegion painted = m_unfinished;
    paintTurn();
    update(painted);
}

void KxView::paintEvent(QPaintEvent *event)
{
    // The image is finished before a painter opens on the widget. What is drawn later lies on top:
    // content, band, overlay, caret.
    paintBacking(event->region());

    zpt::PainterExt painter(this);
    painter->setClipRegion(event->region());
    painter->drawImage(0, 0, m_backing);
    IKRubberBand *band = m_view ? m_view->GetViewRubberBand() : nullptr;
    if (band && !band->isEmpty()) {
        const Budget::AtOnce time(PaintTurn::TimeForTools);
        band->paint(&painter);
    }
    if (!m_overlay.isNull())
        painter->drawImage(0, 0, m_overlay);
    if (m_caret)
        m_caret->paint(painter);
}

// Hands out one painter on the overlay until releasePainter() is called; asking again meanwhile
// gives the same one. Earlier drawings stay, unless the size or scale has changed.
zpt::PainterExt *KxView::getPainter()
{
    if (m_overlayPainter)
        return m_overlayPainter.get();
    if (!isUpToDate(m_overlay)) {
        m_overlay = surface();
        m_overlay.fill(0);
    }
    m_overlayPainter.reset(new zpt::PainterExt(&m_overlay));
    return m_overlayPainter.get();
}

void KxView::releasePainter(zpt::PainterExt *painter)
{
    if (painter != m_overlayPainter.get())
        return;
    // Ended before update(), so the paint event finds a finished overlay.
    m_overlayPainter.reset();
    update();
}

void KxView::showCursor()
{
    const ICursor *cursor = coreCursor();
    if (!cursor)
        return;
    if (!cursor->isVisible())
        setCursor(Qt::BlankCursor);
    else if (cursor->cursor() == CursorDefault)
        unsetCursor();
    else
        setCursor(cursorShape(cursor->cursor()));
}

// ---- Size, activation ----

void KxView::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    // The order matters: a painter must not outlive the image it draws on.
    m_overlayPainter.reset();
    m_overlay = QImage();
    // The core view learns its size before the sink hears of it, so a sink that asks gets the new
    // one.
    if (m_view)
        m_view->SetClientSize(width(), height());
    notifyResize();
}

void KxView::notifyResize()
{
    Invalidate(nullptr);
    if (m_event)
        m_event->OnSecondEvent(ClientSizeChanged, width(), height());
}

void KxView::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    // Takes up what changed in the core while the view was hidden, before everything is marked
    // stale.
    invalidateViewDirtyRegion();
    Invalidate(nullptr);
}

void KxView::viewActivated()
{
    if (m_view)
        m_view->ActivatePane();
}

void KxView::timerEvent(QTimerEvent *event)
{
    const QPoint point = mapFromGlobal(QCursor::pos());
    if (event->timerId() == m_nextTurn.timerId()) {
        goOnPainting();
    } else if (event->timerId() == m_rest.timerId()) {
        // A basic timer repeats, but one rest of the mouse asks for one tip.
        m_rest.stop();
        // What floats over the view has tips of its own.
        if (m_event && rect().contains(point) && !childAt(point)) {
            m_event->OnEvent(ToolTipWanted, 0, 0);
            // Whether the sink really showed a tip can only be seen afterwards.
            m_pointer->tip = QToolTip::isVisible();
        }
    } else if (event->timerId() == m_repeat.timerId()) {
        if (m_event)
            m_event->OnEvent(ScrollRepeat, m_pointer->now.x(), m_pointer->now.y());
    } else {
        QWidget::timerEvent(event);
    }
}

void KxView::sendScroll(uint32_t code, int request, int value)
{
    if (m_event)
        m_event->OnEvent(code, request, value);
}

static void released(KxScrollBar *bar)
{
    if (!bar)
        return;
    // Read once before the signals, because a listener may move the bar; position and end then
    // carry the same value.
    const int value = bar->getScrollObject()->value();
    // Written directly, as an unchanged value gives no valueChanged that would do it.
    if (IKScrollBar *core = bar->coreScrollBar())
        core->setValue(value);
    Q_EMIT bar->scrolled(ThumbPosition, value);
    Q_EMIT bar->scrolled(ScrollEnd, value);
}

void KxView::onHorzScrollReleased()
{
    released(m_horizontal);
}

void KxView::onVertScrollReleased()
{
    released(m_vertical);
}
