/*
 * Lays out the items of a gallery model in rows and lets people pick one by mouse, keyboard, key
 * tip or speech, inline in the ribbon or in a scrolling pane. arrange() computes the item
 * rectangles for a width and relayout() stores them; painting, hit testing and key movement then
 * read that stored list. Stored rectangles are unscrolled: the inline view shifts them by its own
 * offset, while a view in a scroll area takes its full height and is moved from outside. The
 * hovered and the current item live in the model, so all ways of input share them. A choice goes
 * through choose(), which asks the model first and then sends a close event for the popup.
 */
#include "core/app/gallery/gallery_view.h"

#include "core/app/application/idle.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/show_menu.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/ribbon/key_tips.h"
#include "core/app/ribbon/menu.h"
#include "core/app/ribbon/ribbon_group.h"
#include "core/app/speech/speech.h"
#include "core/runtime/text_table.h"
#include "core/app/style/draw_help.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QTimer>
#include <QToolTip>
#include <QVBoxLayout>

namespace {

/// One of the three small buttons at the end of a gallery in the ribbon.
class EdgeButton : public QAbstractButton {
public:
    // Kind 0 points up, 1 points down, and 2 has a bar over its arrow and opens the whole gallery.
    EdgeButton(int kind, QWidget *parent)
        : QAbstractButton(parent)
        , m_kind(kind)
    {
        setAttribute(Qt::WA_Hover);
        setFocusPolicy(Qt::NoFocus);
        // Holding an arrow button keeps paging; the third button must not fire again while it is
        // held.
        setAutoRepeat(kind < 2);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QPainter painter(this);
        if (isEnabled() && (underMouse() || isDown()))
            KDrawHelper::drawBackGroundPlus(&painter, rect(), isDown() ? c.pressed : c.hover, QColor(), KQIVStyle::dpiScaled(3));
        QStyleOption option;
        option.rect = rect();
        option.state.setFlag(QStyle::State_Enabled, isEnabled());
        if (m_kind == 2) {
            // The arrow moves down to make room for the bar above it.
            option.rect.translate(0, px(2));
            painter.fillRect(QRect(width() / 2 - px(3), height() / 2 - px(4), px(7), 1), isEnabled() ? c.secondary : c.disabled);
        }
        style()->drawPrimitive(m_kind == 0 ? QStyle::PE_IndicatorArrowUp : QStyle::PE_IndicatorArrowDown, &option, &painter, this);
    }

private:
    int m_kind;
};

// Describes the gallery to speech. It keeps no copy of the items: each question is answered from
// the view and its model as they are then.
class SpokenGallery final : public Speaking {
public:
    explicit SpokenGallery(const KGalleryView *view)
        : m_view(view)
    {
    }
    int partCount() const override { return m_view->model() ? m_view->model()->count() : 0; }
    SpokenPart part(int index) const override
    {
        const KGalleryModelAbstractItem *item = m_view->model() ? m_view->model()->element(index) : nullptr;
        // An index the model has no item for gives an empty part.
        if (!item)
            return {};
        SpokenPart part;
        part.name = item->spokenName();
        part.role = item->isSelectable() ? QAccessible::ListItem : QAccessible::StaticText;
        // Both a checked item and the current one count as selected, so several parts can be
        // selected at once.
        part.isSelected = item->isChecked() || index == m_view->model()->currentIndex();
        part.isEnabled = item->isEnabled();
        part.place = m_view->itemRect(index);
        return part;
    }
    int currentPart() const override { return m_view->itemWithKeys(); }

private:
    const KGalleryView *const m_view;
};

const bool speaks = speech::add<KGalleryView, SpokenGallery>();

}

KGalleryView::KGalleryView(KGalleryAbstractModel *model, ViewType type, QWidget *parent, bool, int, int)
    : QWidget(parent)
    , m_type(type)
    , m_margins(px(4), px(4), px(4), px(4))
{
    // Without tracking, move events come only while a button is held, and hovering would not work.
    setMouseTracking(true);
    // A drop-down also takes the focus by a click; the other kinds take it by Tab but not by a
    // click.
    setFocusPolicy(type.number == ViewType::DropDown ? Qt::StrongFocus : Qt::TabFocus);
    setModel(model);
}

void KGalleryView::setModel(KGalleryAbstractModel *model)
{
    // The old model may live on, and its signals must no longer touch this view.
    if (m_model)
        disconnect(m_model, nullptr, this, nullptr);
    m_model = model;
    if (!model)
        return;
    connect(model, &KGalleryAbstractModel::itemsChanged, this, &KGalleryView::relayout);
    // A status change repaints just the one item. Whatever changes sizes or the number of items
    // has to come as itemsChanged, which lays out anew.
    connect(model, &KGalleryAbstractModel::statusChanged, this, [this](int index) { update(itemRect(index)); });
    // The ribbon shows what the selection has.
    connect(model, &KGalleryAbstractModel::currentIndexChanged, this, [this](int index) {
        if (m_type.number == ViewType::Inline)
            setViewPortTo(index);
    });
    relayout();
}

void KGalleryView::setUnExtendItemMargins(const QMargins &margins)
{
    m_margins = margins;
    relayout();
}

// Places the items from left to right in rows and returns the full height with margins. The list
// in rects has one entry for each model index; hidden items keep an invalid rectangle, so indexes
// still match. Nothing in the view is changed, so heightForWidth() and sizeHint() can try out
// widths freely.
int KGalleryView::arrange(int width, QVector<QRect> *rects) const
{
    if (!m_model)
        return 0;
    // In the ribbon the width says how many fit.
    const int right = width - m_margins.right(), columns = m_type.columns > 0 ? m_type.columns : m_type.number == ViewType::Inline ? 0 : m_model->columns();
    int x = m_margins.left(), y = m_margins.top(), rowHeight = 0, inRow = 0;
    const auto nextRow = [&] {
        // An empty row adds no height, so calling this after a full-width item and again at the
        // end does no harm.
        if (inRow)
            y += rowHeight;
        x = m_margins.left();
        rowHeight = inRow = 0;
    };
    QVector<QRect> places(m_model->count());
    for (int i = 0; i < m_model->count(); ++i) {
        const KGalleryModelAbstractItem *item = m_model->element(i);
        if (!item->isVisible(m_type))
            continue;
        QSize size = item->sizeHint(m_type);
        // A negative width in the hint means that the item takes the whole row.
        const bool wide = size.width() < 0;
        if (wide)
            size.setWidth(right - m_margins.left());
        // The test of inRow lets an item that is too wide for any row still be placed, without an
        // empty row before it. With a width of 100, margins of 4 and items 40 wide with a space of
        // 2, items start at 4 and 46; the third would reach from 88 to 128, past 96, and goes to
        // the next row.
        if (inRow && (wide || item->isToNewLine() || x + size.width() > right || (columns > 0 && inRow >= columns)))
            nextRow();
        places[i] = QRect(QPoint(x, y), size);
        x += size.width() + item->hSpace();
        // The tallest item sets the height of the row; the others stay at its top edge.
        rowHeight = qMax(rowHeight, size.height() + item->vSpace());
        ++inRow;
        // Nothing may follow beside a full-width item.
        if (wide)
            nextRow();
    }
    // The last row is still open here, and its height would be missing from the result.
    nextRow();
    if (rects)
        *rects = places;
    return y + m_margins.bottom();
}

void KGalleryView::relayout()
{
    // The order matters: the offset is bounded by the new height, and listeners to layoutChanged
    // read the new rectangles. A smaller offset is not announced by viewPortChanged here, so
    // whoever shows the scroll position must listen to layoutChanged too.
    m_height = arrange(width(), &m_rects);
    m_offset = qBound(0, m_offset, maxViewPort());
    updateGeometry();
    update();
    Q_EMIT layoutChanged();
}

QRect KGalleryView::itemRect(int index) const
{
    // An index out of range, -1 included, gives an invalid rectangle, which callers rely on
    // instead of checking the index.
    return m_rects.value(index).translated(0, -m_offset);
}

int KGalleryView::itemAt(const QPoint &position) const
{
    for (int i = 0; i < m_rects.size(); ++i) {
        if (itemRect(i).contains(position))
            return i;
    }
    return -1;
}

int KGalleryView::heightForWidth(int width) const
{
    return arrange(width, nullptr);
}

QSize KGalleryView::sizeHint() const
{
    if (m_model)
        m_model->fetchItems();
    // As many columns as asked for, else about six, as wide as the widest item needs.
    int cell = 0, count = 0;
    for (int i = 0; m_model && i < m_model->count(); ++i) {
        const KGalleryModelAbstractItem *item = m_model->element(i);
        const int width = item->sizeHint(m_type).width();
        // Full-width items fit any width and say nothing about how wide a cell should be.
        if (width < 0 || !item->isVisible(m_type))
            continue;
        cell = qMax(cell, width + item->hSpace());
        ++count;
    }
    int inner = 0;
    // With a set number of columns, the items are laid out in a width where only that number
    // breaks rows, and the right edge of the result is measured.
    if (m_type.columns > 0 || (m_model && m_model->columns() > 0)) {
        QVector<QRect> places;
        constexpr int Endless = 100000;
        arrange(Endless, &places);
        // Full-width items come out nearly as wide as Endless and are left out by the test for
        // half of it. Hidden items give a negative value, which qMax drops.
        for (const QRect &place : qAsConst(places))
            inner = qMax(inner, place.width() < Endless / 2 ? place.right() + 1 - m_margins.left() : 0);
    } else {
        // With cells 50 wide, 4 items ask for 200 and 10 items for 6 * 50 = 300. Cells wider than
        // px(200) stand in a single column.
        inner = qBound(1, count, cell > px(200) ? 1 : 6) * cell;
    }
    const int width = qMax(px(140), inner + m_margins.left() + m_margins.right());
    return QSize(width, arrange(width, nullptr));
}

int KGalleryView::maxViewPort() const
{
    return qMax(0, m_height - height());
}

void KGalleryView::setViewPort(int offset)
{
    const int now = qBound(0, offset, maxViewPort());
    // Stopping here at either end avoids a needless repaint and signal.
    if (now == m_offset)
        return;
    m_offset = now;
    update();
    Q_EMIT viewPortChanged(now);
}

void KGalleryView::setViewPortTo(int index)
{
    const QRect rect = m_rects.value(index);
    if (!rect.isValid())
        return;
    // An item that is fully in sight does not move the view. Otherwise its row goes to the top,
    // with the margin above it: at height 60 and offset 0, an item from 63 to 122 with a margin of
    // 3 sets the offset to 60.
    if (rect.top() < m_offset || rect.bottom() > m_offset + height())
        setViewPort(rect.top() - m_margins.top());
}

void KGalleryView::paintEvent(QPaintEvent *event)
{
    if (!m_model)
        return;
    QPainter painter(this);
    constexpr int Longest = 500; // milliseconds
    QRegion later; // what items show may take long, and the window answers in between
    QElapsedTimer time;
    time.start();
    // The rectangles date from the last relayout(), so the model may have fewer items by now; both
    // limits are needed.
    for (int i = 0; i < m_rects.size() && i < m_model->count(); ++i) {
        const QRect rect = itemRect(i);
        if (!rect.isValid() || !event->region().intersects(rect))
            continue;
        // The time is looked at between items, so a single slow item is still drawn to its end.
        if (time.elapsed() > Longest)
            later += rect;
        else
            m_model->element(i)->drawItem(&painter, rect, m_type);
    }
    // Only the postponed region is asked for, so the next round continues where this one stopped.
    // With the view as context, the timer does nothing once the view is gone.
    if (!later.isEmpty())
        QTimer::singleShot(0, this, [this, later] { update(later); });
    // The frame follows the hovered item, since that is what the arrow keys move.
    if (hasFocus() && m_type.number == ViewType::DropDown && m_model->hoveredIndex() >= 0)
        KDrawHelper::drawFocusBorder(&painter, itemRect(m_model->hoveredIndex()), KQIVStyle::dpiScaled(4));
}

void KGalleryView::resizeEvent(QResizeEvent *)
{
    // A new width wraps the rows differently, and a new height changes how far the view can
    // scroll.
    relayout();
}

void KGalleryView::showEvent(QShowEvent *event)
{
    if (m_model) {
        // Fetching comes before the layout, and the layout before scrolling, because
        // setViewPortTo() needs the rectangle of the current item.
        m_model->fetchItems();
        m_model->on_galleryView_show();
        relayout();
        setViewPortTo(m_model->currentIndex());
    }
    QWidget::showEvent(event);
}

void KGalleryView::hideEvent(QHideEvent *event)
{
    if (m_model) {
        // Hovering ends before the model hears that the view is hidden, so no item stays hovered
        // in a closed gallery.
        m_model->hoverIndex(-1);
        m_model->on_galleryView_hide();
    }
    QWidget::hideEvent(event);
}

void KGalleryView::addKeyTips(KKeyTipsEvent *event) const
{
    // The event is accepted even if the list is too long for any tips.
    event->accept();
    // Arrows are quicker than long keys.
    constexpr int Most = 40;
    if (m_rects.size() > Most)
        return;
    for (int i = 0; m_model && i < m_rects.size(); ++i) {
        const KGalleryModelAbstractItem *item = m_model->element(i);
        const QRect place = itemRect(i) & visibleRegion().boundingRect();
        // Over small icons it would hide what people choose between.
        const bool isSmall = qMax(place.width(), place.height()) < px(40);
        // The sign hangs just below a small item, but lies inside the lower edge of a larger one.
        const QPoint sign(place.center().x(), place.bottom() + px(isSmall ? 8 : -6));
        // Items out of sight have an empty rectangle and fail the height test, as do those of
        // which only a strip shows: of an item 80 wide, more than 10 must be visible in height.
        // The index is passed along as the value of the tip.
        if (item && item->isSelectable() && place.height() > place.width() / 8)
            event->addKeyTip(mapToGlobal(sign), item->property("keyTip").toString(), const_cast<KGalleryView *>(this), item->isEnabled(), i);
    }
}

bool KGalleryView::event(QEvent *event)
{
    // An item's own menu comes when the button is released; that of the ribbon would be there before.
    if (event->type() == QEvent::ContextMenu) {
        // Between items itemAt() gives -1, so the item has to be checked for null.
        const KGalleryModelAbstractItem *item = m_model ? m_model->element(itemAt(static_cast<QContextMenuEvent *>(event)->pos())) : nullptr;
        if (item && item->contextMenuCommand())
            return true;
    }
    // What was tried by keys goes with them, as with the pointer.
    if (event->type() == QEvent::FocusOut && m_type.number == ViewType::Inline && m_model)
        m_model->hoverIndex(-1);
    if (int(event->type()) == KeyTipsShownEvent) {
        addKeyTips(static_cast<KKeyTipsEvent *>(event));
        return true;
    }
    if (int(event->type()) == KeyTipTypedEvent) {
        // The value is the item index that addKeyTips() handed out.
        choose(static_cast<KKeyTipTypedEvent *>(event)->value.toInt());
        return true;
    }
    if (event->type() == QEvent::ToolTip && m_model) {
        auto *help = static_cast<QHelpEvent *>(event);
        const int index = itemAt(help->pos());
        const KGalleryModelAbstractItem *item = m_model->element(index);
        // When the pointer comes from an item with a detail to one without, the old tip has to go.
        if (item && !item->detail().isEmpty())
            KToolTip::showPlainText(help->globalPos(), item->detail(), this, itemRect(index));
        else
            QToolTip::hideText();
        return true;
    }
    return QWidget::event(event);
}

void KGalleryView::mouseMoveEvent(QMouseEvent *event)
{
    if (!m_model)
        return;
    const int index = itemAt(event->pos());
    const KGalleryModelAbstractItem *item = m_model->element(index);
    // Over a disabled or unselectable item the hover is cleared, not left on the previous item.
    m_model->hoverIndex(item && item->isSelectable() && item->isEnabled() ? index : -1);
}

void KGalleryView::mousePressEvent(QMouseEvent *event)
{
    // Kept for mouseReleaseEvent(), which chooses only if the button comes up over the same item.
    m_pressed = itemAt(event->pos());
}

void KGalleryView::mouseDoubleClickEvent(QMouseEvent *event)
{
    // Qt sends the second press of a double click as this event instead of a press. Unless the
    // model takes it, it counts as a press, so that quick clicks all work. If the model does take
    // it, m_pressed stays -1 and the release that follows chooses nothing.
    if (event->button() != Qt::LeftButton || !m_model || !m_model->doubleClickIndex(itemAt(event->pos())))
        mousePressEvent(event);
}

void KGalleryView::mouseReleaseEvent(QMouseEvent *event)
{
    const int index = itemAt(event->pos());
    // The press is used up whatever happens next, so it cannot pair with a later release.
    const int pressed = std::exchange(m_pressed, -1);
    if (!m_model || index < 0)
        return;
    if (event->button() == Qt::RightButton) {
        if (KCommand *menu = m_model->element(index)->contextMenuCommand()) {
            // Runs before the menu widget is made, so changes it makes to the command are already
            // there.
            menu->beforePopup();
            auto *entries = new KMenuWidget(menu, this);
            // A choice there is one of the gallery, too: the next click is meant for what lies below.
            connect(entries, &QMenu::triggered, this, &KGalleryView::closePopup);
            showMenu(entries, event->globalPos());
        }
        return;
    }
    if (event->button() == Qt::LeftButton && index == pressed)
        choose(index);
}

void KGalleryView::choose(int index)
{
    // A click can run code that deletes this view. The pointer is tested after clickIndex(),
    // before anything else of the view is used; a false result from the model leaves the popup
    // open.
    const QPointer<KGalleryView> self(this);
    if (m_model->clickIndex(index) && self)
        closePopup();
}

// The view does not know what popup it lies in; it sends the event and leaves the closing to
// whoever handles it.
void KGalleryView::closePopup()
{
    KEvent close(ClosePopupEvent);
    sendPropagatedEvent(this, &close, false);
}

void KGalleryView::leaveEvent(QEvent *)
{
    if (m_model)
        m_model->hoverIndex(-1);
}

// Finds the usable item that a key leads to, passing over hidden, disabled and unselectable ones.
// If there is none in that direction it returns the index it was given, so the selection stays put
// at the edges.
int KGalleryView::neighbour(int index, int key) const
{
    const auto usable = [this](int i) {
        const KGalleryModelAbstractItem *item = m_model->element(i);
        return item && item->isVisible(m_type) && item->isSelectable() && item->isEnabled();
    };
    const int count = m_model->count();
    if (index < 0 || key == Qt::Key_Left || key == Qt::Key_Right) {
        const int step = key == Qt::Key_Left || key == Qt::Key_Up ? -1 : 1;
        // Without a starting item the search enters from an end: at 0 going forward, at count - 1
        // going back. Home and End use this by passing -1 with the right or left key. Left and
        // right follow the order in the model and so run on across rows.
        for (int i = index < 0 ? (step > 0 ? 0 : count - 1) : index + step; i >= 0 && i < count; i += step) {
            if (usable(i))
                return i;
        }
        return index;
    }
    // Up and down: the nearest item of the next row that has one.
    const QRect from = m_rects.value(index);
    int best = index, bestDistance = INT_MAX;
    for (int i = 0; i < count; ++i) {
        const QRect rect = m_rects.value(i);
        // Counted in the direction of the key, so items in the same row or behind give zero or
        // less and drop out.
        const int rows = key == Qt::Key_Down ? rect.top() - from.top() : from.top() - rect.top();
        if (!usable(i) || rows <= 0)
            continue;
        // Height weighs a hundred times more than sideways distance, so a nearer row wins. An item
        // 40 below and 90 to the side scores 4090, one 80 straight below scores 8000. On a tie the
        // first in the model stays.
        const int distance = rows * 100 + qAbs(rect.center().x() - from.center().x());
        if (distance < bestDistance) {
            bestDistance = distance;
            best = i;
        }
    }
    return best;
}

int KGalleryView::itemWithKeys() const
{
    // The hovered item goes first because arrow keys move the hover, not the current index, which
    // is just where they start. The result is -1 if there is neither.
    return !m_model ? -1 : m_model->hoveredIndex() >= 0 ? m_model->hoveredIndex() : m_model->currentIndex();
}

/// Long lists have their full height and are moved by what they lie in.
static void showInScrollArea(const QWidget *view, const QRect &item)
{
    for (QWidget *above = view->parentWidget(); above; above = above->parentWidget()) {
        // Only the innermost scroll area is moved, and its horizontal position is kept. The margin
        // of half the height plus one brings the whole item into sight, not just its centre: for a
        // height of 30 it is 16 on both sides.
        if (auto *area = qobject_cast<QScrollArea *>(above))
            return area->ensureVisible(area->horizontalScrollBar()->value(), view->mapTo(area->widget(), item.center()).y(), 0, item.height() / 2 + 1);
    }
}

void KGalleryView::keyPressEvent(QKeyEvent *event)
{
    const int current = itemWithKeys();
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_Home:
    case Qt::Key_End:
        if (m_model) {
            const int next = event->key() == Qt::Key_Home ? neighbour(-1, Qt::Key_Right)
                : event->key() == Qt::Key_End             ? neighbour(-1, Qt::Key_Left)
                                                          : neighbour(current, event->key());
            // Arrows only hover; the item is chosen by Return, Enter or Space.
            m_model->hoverIndex(next);
            // The first call moves an inline view by its offset, the second a view in a scroll
            // area. The rectangle is read in between, as the offset may have changed.
            setViewPortTo(next);
            showInScrollArea(this, itemRect(next));
        }
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        if (m_model && current >= 0)
            choose(current);
        return;
    default:
        // As in menus: the letter that is underlined in a name.
        for (int i = 0; m_model && i < m_model->count(); ++i) {
            // Keys from Key_Escape up are not characters. The mnemonic of "&Blue" is Alt+B, so Alt
            // is added to the plain key before comparing; the first match in the model is chosen.
            if (event->key() < Qt::Key_Escape && QKeySequence::mnemonic(m_model->element(i)->text()) == QKeySequence(Qt::ALT + event->key()))
                return choose(i);
        }
        QWidget::keyPressEvent(event);
    }
}

void KGalleryView::wheelEvent(QWheelEvent *event)
{
    if (!maxViewPort() || m_type.number != ViewType::Inline) {
        // Ignoring the event lets the scroll area around the view have it.
        event->ignore();
        // Whoever scrolls the list brings another entry under the pointer.
        QTimer::singleShot(0, this, [this, pointer = event->globalPosition()] {
            // Mapped only when the timer fires: by then the list has moved, and the same screen
            // position lies over another item.
            const QPointF place = mapFromGlobal(pointer.toPoint());
            QMouseEvent moved(QEvent::MouseMove, place, pointer, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
            mouseMoveEvent(&moved);
        });
        return;
    }
    // Each wheel event moves by the height of the view, and setViewPort() keeps the result in
    // range.
    setViewPort(m_offset + (event->angleDelta().y() < 0 ? height() : -height()));
}

KScrollGalleryView::KScrollGalleryView(KGalleryAbstractModel *model, KGalleryViewType type, QWidget *parent)
    : QScrollArea(parent)
    , m_view(new KGalleryView(model, type, this))
{
    setFrameShape(NoFrame);
    // The view follows the width of the viewport, so its rows wrap and scrolling is only vertical.
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidget(m_view);
    setFocusProxy(m_view);
    viewport()->setAutoFillBackground(false);
    // QScrollArea::setWidget() turns background filling on for its widget, so this has to come
    // after it.
    m_view->setAutoFillBackground(false);
    connect(m_view, &KGalleryView::layoutChanged, this, [this] {
        // Beside a scroll bar there may be more rows: without it all of them may fit.
        const int free = m_view->heightForWidth(width());
        // If the rows need 160 beside the scroll bar but 120 at full width, a pane 130 high asks
        // for 120 and the bar can go. Otherwise the height of the present layout stands, and the
        // area scrolls.
        m_view->setMinimumHeight(free <= height() ? free : m_view->contentHeight());
    });
}

QSize KScrollGalleryView::sizeHint() const
{
    if (m_view->model())
        m_view->model()->fetchItems();
    const QScreen *screen = QGuiApplication::primaryScreen();
    // Without a set maximum, the limit is six tenths of the screen height, kept between px(420)
    // and px(640). At plain scale a height of 900 gives 540, 1200 gives 640, and no screen gives
    // 420.
    const int most = m_maxHeight > 0 ? m_maxHeight : qBound(px(420), screen ? screen->availableGeometry().height() * 6 / 10 : 0, px(640));
    QSize size = m_view->sizeHint();
    if (m_width > 0)
        size = QSize(m_width, m_view->heightForWidth(m_width));
    // The bar gets extra width, so that the columns counted for the view still fit beside it.
    if (size.height() > most)
        size = QSize(size.width() + verticalScrollBar()->sizeHint().width(), most);
    return size;
}

void KScrollGalleryView::showEvent(QShowEvent *event)
{
    QScrollArea::showEvent(event);
    // The view has its full height only when the show is over.
    QTimer::singleShot(0, this, [this] {
        const QRect current = m_view->model() ? m_view->itemRect(m_view->model()->currentIndex()) : QRect();
        // Scrolls only if the current item ends below the visible part, and then brings it to the
        // middle. Without a current item the rectangle is invalid and the list stays at its top.
        if (current.bottom() >= viewport()->height())
            ensureVisible(0, current.center().y(), 0, viewport()->height() / 2);
    });
}

static QWidget *makeLine(QWidget *parent)
{
    auto *line = new QWidget(parent);
    line->setFixedHeight(1);
    // The colour is read once, when the line is made.
    line->setStyleSheet(QStringLiteral("background:%1").arg(KAppSkin::instance()->colors().line.name()));
    return line;
}

// Puts a strip with a model of its own below the scrolling list, so its entries stay in sight
// however far the list is scrolled.
KFixedScrollGalleryView::KFixedScrollGalleryView(KGalleryAbstractModel *model, KGalleryViewType type, QWidget *parent)
    : QWidget(parent)
    , m_scroll(new KScrollGalleryView(model, type, this))
    , m_fixedModel(new KGalleryAbstractModel(nullptr, this))
    , m_fixed(new KGalleryView(m_fixedModel, type, this))
    , m_line(makeLine(this))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    // Only the list stretches; the line and the strip keep their own height.
    layout->addWidget(m_scroll, 1);
    layout->addWidget(m_line);
    layout->addWidget(m_fixed);
    m_fixedModel->setColumns(1);
    // Both stay hidden until insertFixedViewItem() adds the first entry, or an empty strip would
    // show.
    m_line->hide();
    m_fixed->hide();
    // Passes on the item and not its index, which counts in the strip's model and not in that of
    // the list.
    connect(m_fixedModel, &KGalleryAbstractModel::indexClicked, this, [this](int index) { Q_EMIT fixedIdxClick(m_fixedModel->element(index)); });
}

void KFixedScrollGalleryView::insertFixedViewItem(int index, KGalleryModelAbstractItem *item)
{
    m_fixedModel->insertElement(index, item);
    m_fixedModel->setDirty(false);
    m_line->show();
    m_fixed->show();
}

KGallery::KGallery(KGalleryCommand *command, QWidget *parent, QWidget *items)
    : QWidget(parent)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    setAccessibleName(withoutAccessKey(command->text()));
    // A widget that is passed in takes the place of the command's own items; m_view is then not
    // created, and later code has to check for it.
    if (items) {
        layout->addWidget(items, 1);
        setFocusProxy(items);
    } else if (command->dataSource()) {
        m_view = new KScrollGalleryView(command->dataSource(), KGalleryViewType(), this);
        layout->addWidget(m_view, 1);
        setFocusProxy(m_view);
    }
    if (command->count()) {
        layout->addWidget(makeLine(this));
        auto *menu = new KMenuWidget(command, this, true);
        m_menu = menu;
        layout->addWidget(menu);
        if (m_view) // its lines and arrows reach as far as it is wide by itself
            menu->setMinimumWidth(m_view->sizeHint().width());
        // Choosing an entry of the menu closes the popup, just as choosing an item does.
        connect(menu, &QMenu::triggered, this, [this] {
            KEvent close(ClosePopupEvent);
            sendPropagatedEvent(this, &close, false);
        });
        menu->show();
    }
}

void KGallery::setGalleryViewWidth(int width)
{
    if (m_view)
        m_view->setGalleryViewWidth(width);
    if (m_menu) // or the lines below the entries would keep a pane as wide as a drop-down
        m_menu->setMinimumWidth(0);
}

KGalleryCentralWidget::KGalleryCentralWidget(KGalleryCommand *command, QWidget *parent)
    : QWidget(parent)
    , m_galleryCommand(command)
    , m_view(new KGalleryView(command->dataSource(), { KGalleryViewType::Inline, false, -1, -1 }, this))
    , m_up(new EdgeButton(0, this))
    , m_down(new EdgeButton(1, this))
    , m_more(new EdgeButton(2, this))
{
    setFocusProxy(m_view);
    setAccessibleName(withoutAccessKey(command->text()));
    // widthFor() and showWholeRows() count on this same margin of px(3); change them together.
    m_view->setUnExtendItemMargins(QMargins(px(3), px(3), px(3), px(3)));
    // m_page is a whole number of rows where there are several, so paging does not cut rows;
    // setViewPort() stops at the ends.
    connect(m_up, &QAbstractButton::clicked, this, [this] { m_view->setViewPort(m_view->viewPort() - m_page); });
    connect(m_down, &QAbstractButton::clicked, this, [this] { m_view->setViewPort(m_view->viewPort() + m_page); });
    // Connected before updateButtons(), and Qt calls slots in that order, so the buttons are
    // judged by the final height of the view.
    connect(m_view, &KGalleryView::layoutChanged, this, &KGalleryCentralWidget::showWholeRows);
    connect(m_more, &QAbstractButton::clicked, this, [this] { extendButtonClicked(); });
    connect(m_view, &KGalleryView::viewPortChanged, this, &KGalleryCentralWidget::updateButtons);
    connect(m_view, &KGalleryView::layoutChanged, this, &KGalleryCentralWidget::updateButtons);
    const auto sync = [this, command] {
        setEnabled(command->isEnabled());
        update();
    };
    connect(command, &KCommand::changed, this, sync);
    // Called once by hand, because changed() only tells of later changes.
    sync();
    setObjectName(command->commandName());
}

int KGalleryCentralWidget::widthFor(int columns) const
{
    if (KGalleryAbstractModel *model = m_view->model()) {
        model->fetchItems();
        for (int i = 0; i < model->count(); ++i) {
            // The first item with a width of its own stands for all. Its cell is remembered for
            // times when the model has no such item; before that, the standard icon size is used.
            const int width = model->element(i)->sizeHint(m_view->viewType()).width();
            if (width > 0) {
                m_cell = width + model->element(i)->hSpace();
                break;
            }
        }
    }
    const int cell = m_cell ? m_cell : KQIVStyle::sizeMetric(nullptr, SizeGalleryIcon, nullptr, nullptr).width();
    // Columns, both side margins, the strip of buttons, and two for the border: 6 cells of 40 give
    // 240 + 6 + 16 + 2 = 264 at plain scale.
    return columns * cell + 2 * px(3) + px(16) + 2;
}

QSize KGalleryCentralWidget::itemSize(KItemForm form) const
{
    const int given = m_galleryCommand ? m_galleryCommand->property("columns").toInt() : 0;
    const int full = given > 0 ? given : 6;
    // The forms show all, two thirds or one third of the columns, but at least one: 6 gives 6, 4
    // and 2, while 4 gives 4, 2 and 1.
    return QSize(widthFor(form == KItemForm::Large ? full : form == KItemForm::Medium ? qMax(1, full * 2 / 3) : qMax(1, full / 3)), KRbGroup::contentHeight());
}

void KGalleryCentralWidget::setItemForm(KItemForm) { }

QSize KGalleryCentralWidget::sizeHint() const
{
    return itemSize(KItemForm::Large);
}

void KGalleryCentralWidget::resizeEvent(QResizeEvent *)
{
    const int edge = px(16), part = (height() - 2) / 3;
    // The width is set first, as showWholeRows() takes it over and the rows depend on it.
    m_view->resize(width() - edge - 2, m_view->height());
    showWholeRows();
    const int left = width() - edge - 1;
    m_up->setGeometry(left, 1, edge, part);
    m_down->setGeometry(left, 1 + part, edge, part);
    // The last button takes what the division leaves: of 64, the first two get 21 each and this
    // one 22.
    m_more->setGeometry(left, 1 + 2 * part, edge, height() - 2 - 2 * part);
}

void KGalleryCentralWidget::showWholeRows()
{
    // Half a row at the bottom would look like a fault.
    int first = -1, pitch = 0;
    for (int i = 0; m_view->model() && i < m_view->model()->count() && !pitch; ++i) {
        // Adding the offset back gives the unscrolled place, so the result does not depend on the
        // scroll position.
        const QRect place = m_view->itemRect(i).translated(0, m_view->viewPort());
        if (place.isEmpty())
            continue;
        if (first < 0)
            first = place.top();
        // Stays 0 within the first row; the first item of the second row gives the distance
        // between rows and ends the loop.
        pitch = place.top() - first;
    }
    const int room = height() - 2;
    // At least one row is shown, even if it is taller than the room. With a room of 64 and rows 25
    // apart, 2 rows fit, a page is 50, and the view is 53 high and starts at 6. With a single row,
    // a page is the whole room.
    const int rows = pitch > 0 ? qMax(1, room / pitch) : 1;
    m_page = pitch > 0 ? rows * pitch : room;
    const int shown = qMin(room, m_page + px(3));
    const QRect place(1, 1 + (room - shown) / 2, m_view->width(), shown);
    // Resizing the view lays it out again, and layoutChanged leads back here; the second pass
    // finds the place unchanged and stops.
    if (m_view->geometry() != place)
        m_view->setGeometry(place);
}

void KGalleryCentralWidget::updateButtons()
{
    m_up->setEnabled(m_view->viewPort() > 0);
    m_down->setEnabled(m_view->viewPort() < m_view->maxViewPort());
}

void KGalleryCentralWidget::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    KDrawHelper::drawBackGroundPlus(&painter, rect(), c.field, c.line, KQIVStyle::dpiScaled(4));
    painter.fillRect(QRect(width() - px(16) - 2, 1, 1, height() - 2), c.line);
}

void KGalleryCentralWidget::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    updateButtons();
    Q_EMIT galleryInlineShow();
}

void KGalleryCentralWidget::extendButtonClicked()
{
    // While the popup is open, further clicks do nothing.
    if (!m_galleryCommand || m_open)
        return;
    // Set before the call, so that a callback that comes at once is not overwritten.
    m_open = true;
    const QPointer<KGalleryCentralWidget> self(this);
    // The popup can outlive this widget, so the callback holds a guarded pointer and not a plain
    // one.
    openCommandPopup(m_galleryCommand, this, [self] {
        if (self)
            self->m_open = false;
    });
}

KGalleryInline::KGalleryInline(KGalleryCommand *command, QWidget *parent)
    : KGalleryCentralWidget(command, parent)
    , KCommandWidgetBridge<QWidget>(command)
{
}

void KGalleryInline::extendButtonClicked()
{
    KGalleryCentralWidget::extendButtonClicked();
}
