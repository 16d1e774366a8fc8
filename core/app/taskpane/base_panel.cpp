/*
 * Lays out cells in titled groups, paints them and turns mouse and key input into a current item.
 * The column count drives the geometry: updateColumn() takes it from the width, resetRow() derives
 * the rows, and groupTop() gives the start that painting, cellRect() and cellAt() share. A
 * subclass fills m_counts and m_titles and then calls resetRow(), or the height stays that of the
 * old content. Clicks and confirming keys end in choose(), which hands the item to itemAction();
 * arrow keys only move the current item. The scroll area feeds its viewport width back to the
 * panel.
 */
#include "core/app/taskpane/base_panel.h"

#include "core/app/style/draw_help.h"
#include "core/paint/painter_ext.h"

#include <QHelpEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

kxTpBaseScrollArea::kxTpBaseScrollArea(QWidget *parent)
    : QScrollArea(parent)
{
    // The frame is turned off because event() paints the border itself.
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    updateByTheme();
}

void kxTpBaseScrollArea::updateByTheme()
{
    const QVariant color = property("border-color");
    m_border = color.isValid() ? color.value<QColor>() : KAppSkin::instance()->colors().line;
    m_radius = property("border-radius").toDouble();
    // One pixel on each side stays outside the viewport, which is where the border shows.
    setViewportMargins(1, 1, 1, 1);
    update();
}

bool kxTpBaseScrollArea::event(QEvent *event)
{
    // paintEvent() belongs to the viewport; the border lies around it.
    if (event->type() == QEvent::Paint) {
        QPainter painter(this);
        KDrawHelper::drawBorder(&painter, rect(), m_border, m_radius);
        return true;
    }
    return QScrollArea::event(event);
}

// The base class goes first so that the viewport has its new width when the panel reads it. Any
// other widget, or none, fails the cast and is left alone.
void kxTpBaseScrollArea::resizeEvent(QResizeEvent *event)
{
    QScrollArea::resizeEvent(event);
    if (auto *panel = qobject_cast<KxTpBasePanel *>(widget()))
        panel->updateColumn(viewport()->width());
}

void KxTpInitHelp::initLabelDefault(QLabel *label, const QString &text, bool bold, bool wrap)
{
    QFont font = label->font();
    font.setBold(bold);
    label->setFont(font);
    label->setWordWrap(wrap);
    // Font and palette are changed on copies and set back, so only the weight and the text colour
    // differ from what the label had.
    QPalette palette = label->palette();
    palette.setColor(QPalette::WindowText, KDrawHelpFunc::getCommonTextColor(label));
    label->setPalette(palette);
    label->setText(text);
}

KxTpBasePanel::KxTpBasePanel(QWidget *parent)
    : QWidget(parent)
{
    // Without tracking, move events come only while a button is held, and hover would not follow
    // the pointer.
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus);
}

// Records the item and repaints, without a range check and without itemAction(). Painting and
// cellRect() do their own checks.
void KxTpBasePanel::setTypeIndex(int type, int index)
{
    if (type == m_type && index == m_index)
        return;
    m_type = type;
    m_index = index;
    update();
}

void KxTpBasePanel::resetRow()
{
    m_rows = 0;
    // Rounds up, so 7 items in 3 columns take 3 rows. setColumn() keeps m_columns at 1 or more,
    // which this division relies on.
    for (int count : m_counts)
        m_rows += (count + m_columns - 1) / m_columns;
    setMinimumHeight(calculateSizeHeight());
    updateGeometry();
    update();
}

// Groups of 7 and 2 items in 3 columns have 3 + 1 rows; with rows of 87 and two titles of 22 that
// makes 348 + 44 = 392.
int KxTpBasePanel::calculateSizeHeight() const
{
    return m_rows * m_rowHeight + (m_showTitles ? m_titles.size() * m_titleHeight : 0);
}

// The order matters: rows depend on the columns, and the height on the rows. A width of 240 with
// cells of at least 78 gives 3 columns; a width below 78 still gives one.
void KxTpBasePanel::updateColumn(int width)
{
    setColumn((width - m_leftOffset) / qMax(1, m_itemWidth));
    resetRow();
    resize(width, calculateSizeHeight());
}

// Shares the real width among the columns, so cells grow beyond m_itemWidth: 240 over 3 columns
// makes 80 each. A remainder of the division stays empty at the right.
int KxTpBasePanel::getItemWidth() const
{
    return (width() - m_leftOffset) / m_columns;
}

// Both arguments are ignored; the width comes from the viewport. m_area turns null by itself when
// the area is deleted.
void KxTpBasePanel::parentSizeChange(QResizeEvent *, QWidget *)
{
    if (m_area)
        updateColumn(m_area->viewport()->width());
}

void KxTpBasePanel::updateScollValue(bool top)
{
    // With no current item the rectangle is empty and nothing scrolls.
    const QRect cell = cellRect(m_type, m_index);
    if (!m_area || cell.isEmpty())
        return;
    if (top)
        m_area->verticalScrollBar()->setValue(cell.top());
    else
        m_area->ensureVisible(cell.center().x(), cell.center().y(), 0, cell.height() / 2);
}

// Top of the group's first row, below its own title. With titles of 22, rows of 87, 3 columns and
// 7 items in group 0, group 0 starts at 22 and group 1 at 22 + 261 + 22 = 305.
int KxTpBasePanel::groupTop(int type) const
{
    int y = 0;
    for (int group = 0; group < type && group < m_counts.size(); ++group)
        y += (m_showTitles && group < m_titles.size() ? m_titleHeight : 0) + (m_counts[group] + m_columns - 1) / m_columns * m_rowHeight;
    return y + (m_showTitles && type < m_titles.size() ? m_titleHeight : 0);
}

// An item out of range, -1 included, gives an empty rectangle, which updateScollValue() tests for.
// In 3 columns index 7 lands in row 2, column 1.
QRect KxTpBasePanel::cellRect(int type, int index) const
{
    if (type < 0 || type >= m_counts.size() || index < 0 || index >= m_counts[type])
        return {};
    return QRect(m_leftOffset + index % m_columns * getItemWidth(), groupTop(type) + index / m_columns * m_rowHeight, getItemWidth(), m_rowHeight);
}

// Leaves *type and *index untouched when no cell is hit; mouseMoveEvent() counts on that to keep
// its -1, -1.
bool KxTpBasePanel::cellAt(const QPoint &point, int *type, int *index) const
{
    for (int group = 0; group < m_counts.size(); ++group) {
        const int row = point.y() - groupTop(group), column = point.x() - m_leftOffset;
        // A negative row lies on or above the group's title. It must be dropped before the
        // division, which rounds toward zero and would take it for row 0.
        if (row < 0 || column < 0 || column >= getItemWidth() * m_columns)
            continue;
        // With 3 columns of 80 and rows of 87, a point 170 across and 100 down is row 1, column 2,
        // hence item 5.
        const int item = row / m_rowHeight * m_columns + column / qMax(1, getItemWidth());
        // Catches the free places after the last item as well as points below the group, which a
        // later group may still claim.
        if (item >= m_counts[group])
            continue;
        *type = group;
        *index = item;
        return true;
    }
    return false;
}

// By default no part of a cell opens the menu on a left click; a right click or the menu key still
// does.
bool KxTpBasePanel::isHitMenu(int, int, int, int, const QPoint &)
{
    return false;
}

QRect KxTpBasePanel::getContentRect(int x, int y, int w, int h)
{
    const int inset = KQIVStyle::dpiScaled(4);
    return QRect(x, y, w, h).adjusted(inset, inset, -inset, -inset);
}

// y0 is the top of the group's first row and index counts within that group, so the caller picks
// the group.
void KxTpBasePanel::fillBorder(zpt::PainterExt *painter, int y0, int index)
{
    const QRect cell(m_leftOffset + index % m_columns * getItemWidth(), y0 + index / m_columns * m_rowHeight, getItemWidth(), m_rowHeight);
    KDrawHelper::drawBackGroundPlus(painter->painter(), QRectF(cell).adjusted(1, 1, -1, -1), KAppSkin::instance()->colors().checked, QColor(), KQIVStyle::dpiScaled(3));
}

// The last argument is true for the current cell and false for a hovered one. Both look alike
// here; an override can tell them apart.
void KxTpBasePanel::paintBorder(zpt::PainterExt *painter, int y0, int index, bool)
{
    const QRect cell(m_leftOffset + index % m_columns * getItemWidth(), y0 + index / m_columns * m_rowHeight, getItemWidth(), m_rowHeight);
    KDrawHelper::drawBorder(painter->painter(), cell.adjusted(1, 1, -1, -1), KAppSkin::instance()->colors().accent, KQIVStyle::dpiScaled(3));
}

void KxTpBasePanel::fillBorderAndPaintContents(zpt::PainterExt *painter, int y0, int type)
{
    // Filled before the items, so their contents lie on top of it.
    if (m_fillCurrent && type == m_type && m_index >= 0)
        fillBorder(painter, y0, m_index);
    // Cells scrolled out of view are skipped, which keeps long galleries cheap to paint.
    const QRect exposed = visibleRegion().boundingRect();
    for (int i = 0; i < m_counts[type]; ++i) {
        const int x = m_leftOffset + i % m_columns * getItemWidth(), y = y0 + i / m_columns * m_rowHeight;
        if (exposed.intersects(QRect(x, y, getItemWidth(), m_rowHeight)))
            paintItem(painter, x, y, getItemWidth(), m_rowHeight, type, i);
    }
}

void KxTpBasePanel::paintBackground(zpt::PainterExt *painter)
{
    painter->painter()->fillRect(rect(), KDrawHelpFunc::getColorFromTheme(this, "TpBasePanel", "panel_background", palette().color(QPalette::Base)));
}

void KxTpBasePanel::paintEvent(QPaintEvent *)
{
    QPainter own(this);
    zpt::PainterExt painter(&own);
    paintBackground(&painter);
    for (int type = 0; type < m_counts.size(); ++type) {
        const int y0 = groupTop(type);
        if (m_showTitles && type < m_titles.size()) {
            // groupTop() already includes the title, so the title goes back up from y0.
            const QRect title(m_leftOffset, y0 - m_titleHeight, width() - m_leftOffset, m_titleHeight);
            QFont bold = font();
            bold.setBold(true);
            own.setFont(bold);
            KDrawHelpFunc::drawColorText(&own, title.adjusted(KQIVStyle::dpiScaled(6), 0, 0, 0), Qt::AlignVCenter,
                QFontMetrics(bold).elidedText(m_titles[type], Qt::ElideRight, title.width()), KDrawHelpFunc::getCommonTextColor(this));
            // paintItem() draws with this same painter and would otherwise inherit the bold font.
            own.setFont(font());
        }
        fillBorderAndPaintContents(&painter, y0, type);
        if (type == m_type && m_index >= 0 && m_index < m_counts[type])
            paintBorder(&painter, y0, m_index, true);
        if (type == m_hoveredType && m_hoveredIndex >= 0 && m_hoveredIndex < m_counts[type]) {
            // The current cell has its border already; hovering over it adds only the menu sign.
            if (type != m_type || m_hoveredIndex != m_index)
                paintBorder(&painter, y0, m_hoveredIndex, false);
            paintMenu(&painter, y0, m_hoveredIndex);
        }
    }
}

QSize KxTpBasePanel::sizeHint() const
{
    return QSize(m_itemWidth * m_columns + m_leftOffset, calculateSizeHeight());
}

void KxTpBasePanel::hover(int type, int index)
{
    // Moves within one cell end here and cause no repaint.
    if (type == m_hoveredType && index == m_hoveredIndex)
        return;
    m_hoveredType = type;
    m_hoveredIndex = index;
    update();
}

bool KxTpBasePanel::event(QEvent *event)
{
    if (event->type() == QEvent::ToolTip) {
        const auto *help = static_cast<QHelpEvent *>(event);
        int type = 0, index = 0;
        if (cellAt(help->pos(), &type, &index)) {
            // Must come before showTooltip(), which takes its text from the hovered item.
            hover(type, index);
            showTooltip(help->pos(), cellRect(type, index));
        } else {
            QToolTip::hideText();
        }
        return true;
    }
    return QWidget::event(event);
}

void KxTpBasePanel::showTooltip(const QPoint &point, const QRect &itemRect)
{
    // Qt hides the tip once the pointer leaves itemRect, and an empty text shows no tip.
    QToolTip::showText(mapToGlobal(point), itemTipText(m_hoveredType, m_hoveredIndex), this, itemRect);
}

// itemAction() receives only the index, so m_type has to be right beforehand for a subclass that
// asks getType().
void KxTpBasePanel::choose(int kind)
{
    update();
    itemAction(kind, m_index);
}

void KxTpBasePanel::openMenu(int type, int index, const QPoint &globalPosition)
{
    if (!m_menu)
        return;
    // Kept apart from the current item, which a menu does not change. popup() returns at once, so
    // an entry triggered later finds its cell through these two.
    m_menuType = type;
    m_menuIndex = index;
    updateMenu(m_menu, type, index);
    m_menu->popup(globalPosition);
}

void KxTpBasePanel::mousePressEvent(QMouseEvent *event)
{
    m_pressed = event->button() == Qt::LeftButton;
}

// The cell under the release counts, even when the press was on another one. A right click needs
// no earlier press.
void KxTpBasePanel::mouseReleaseEvent(QMouseEvent *event)
{
    const bool pressed = m_pressed;
    m_pressed = false;
    int type = 0, index = 0;
    if (!cellAt(event->pos(), &type, &index))
        return;
    const QRect cell = cellRect(type, index);
    if (event->button() == Qt::RightButton) {
        if (m_rightButton)
            openMenu(type, index, event->globalPos());
    } else if (pressed && m_menu && isHitMenu(m_leftOffset, groupTop(type), index / m_columns, index % m_columns, event->pos())) {
        openMenu(type, index, mapToGlobal(cell.bottomLeft()));
    } else if (pressed) {
        // Set directly rather than through setTypeIndex(), and choose() runs even if the item was
        // current already, so a second click acts again.
        m_type = type;
        m_index = index;
        choose(Clicked);
    }
}

void KxTpBasePanel::mouseMoveEvent(QMouseEvent *event)
{
    int type = -1, index = -1;
    cellAt(event->pos(), &type, &index);
    hover(type, index);
}

void KxTpBasePanel::leaveEvent(QEvent *)
{
    hover(-1, -1);
}

// Treats all groups as one running list. With 7 and 2 items, the first item of group 1 is number
// 7; Left makes it 6, the last item of group 0.
void KxTpBasePanel::keyPressEvent(QKeyEvent *event)
{
    int total = 0, current = -1;
    for (int type = 0; type < m_counts.size(); ++type) {
        if (type == m_type && m_index >= 0)
            current = total + m_index;
        total += m_counts[type];
    }
    // An empty panel passes the key on, and the clamp below needs at least one item.
    if (!total)
        return event->ignore();
    // With nothing current this is -1, so Right leads to item 0, and Left is clamped to 0 as well.
    int next = current;
    switch (event->key()) {
    case Qt::Key_Left: next = current - 1; break;
    case Qt::Key_Right: next = current + 1; break;
    case Qt::Key_Up: next = current - m_columns; break;
    case Qt::Key_Down: next = current + m_columns; break;
    case Qt::Key_Home: next = 0; break;
    case Qt::Key_End: next = total - 1; break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        if (current >= 0)
            choose(Confirmed);
        return;
    case Qt::Key_Menu:
        if (current >= 0)
            openMenu(m_type, m_index, mapToGlobal(cellRect(m_type, m_index).center()));
        return;
    default: return event->ignore();
    }
    // The ends stop the movement; it does not wrap round.
    next = qBound(0, next, total - 1);
    int type = 0;
    // Turns the running number back into group and index. Empty groups are stepped over, and the
    // clamp guarantees that the loop ends inside m_counts.
    while (next >= m_counts[type])
        next -= m_counts[type++];
    setTypeIndex(type, next);
    updateScollValue(false);
}

// Tests a strip along the cell's lower edge: for y0 = 22, h = 87, row 0 and a mark of 12 pixels it
// starts at 97.
bool KxTpMenuOnBottomHelperFunc::isHitMenu(const KxTpBasePanel *, int x0, int y0, int w, int h, int row, int column, const QPoint &point)
{
    const int mark = KQIVStyle::dpiScaled(MarkHeight);
    return QRect(x0 + column * w, y0 + (row + 1) * h - mark, w, mark).contains(point);
}

void KxTpMenuOnBottomHelperFunc::paintBorder(const KxTpBasePanel *, zpt::PainterExt *painter, const QRect &cell, bool current, bool hovered)
{
    if (!current && !hovered)
        return;
    const KSkinColors &colors = KAppSkin::instance()->colors();
    const QRect frame = cell.adjusted(1, 1, -1, -1);
    // The accent colour wins when a cell is both current and hovered.
    KDrawHelper::drawBorder(painter->painter(), frame, current ? colors.accent : colors.fieldBorder, KQIVStyle::dpiScaled(3));
    if (!hovered)
        return;
    const int height = KQIVStyle::dpiScaled(MarkHeight);
    // QRect::bottom() is the last row inside the rectangle, hence the + 1 to make the mark end
    // exactly on the frame.
    const QRect mark(frame.left(), frame.bottom() - height + 1, frame.width(), height);
    KDrawHelper::drawBackGroundPlus(painter->painter(), mark, colors.hover, QColor(), KQIVStyle::dpiScaled(3), 12);
    KDrawHelpFunc::drawDownArraw(painter->painter(), mark, colors.text);
}
