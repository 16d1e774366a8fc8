/*
 * Draws a sample of table cells with their borders and turns clicks into changes of them. A
 * released left button goes through borderAt(), which finds the border, and toggleBorderPicked(),
 * which decides between putting and removing, to setBorderPicked(), which stores the result and
 * tells listeners. Painting reads the same array, m_borders; setBorder() fills it from outside
 * without signals.
 */
#include "vyn/ui/dialogs/format/border_picker.h"

#include "core/app/gallery/colors.h"
#include "core/app/style/style.h"
#include "core/base/units.h"
#include "vyn/ui/galleries/tables/border_samples.h"

#include <QMouseEvent>
#include <QPainter>

KParaBorderPickCtrl::KParaBorderPickCtrl(QWidget *parent)
    : QWidget(parent)
{
    setMinimumSize(px(145), px(102));
    setAccessibleName(tr("Border Preview"));
}

void KParaBorderPickCtrl::setInner(bool vertical, bool horizontal)
{
    // An inner border that goes away keeps its entry in m_borders: it is neither drawn nor changed
    // by clicks until it exists again.
    m_vertical = vertical;
    m_horizontal = horizontal;
    update();
}

bool KParaBorderPickCtrl::exists(ParaBordersIndex index) const
{
    // The four outer borders and the diagonals exist whatever the flags say.
    return (index != InnerVertical || m_vertical) && (index != InnerHorizontal || m_horizontal);
}

void KParaBorderPickCtrl::setBorder(ParaBordersIndex index, const Border &border)
{
    m_borders[size_t(index)] = border;
    update();
}

void KParaBorderPickCtrl::setBorderPicked(ParaBordersIndex index, bool picked)
{
    if (!exists(index))
        return;
    const bool was = isBorderPicked(index);
    // Replaces the whole entry, so isMixed falls back to false. The current pen is stored even
    // when the border is taken away.
    setBorder(index, { m_pen, picked });
    // A picked border that merely gets another pen sends borderStateChanged alone, as its flag
    // stays the same.
    if (was != picked)
        Q_EMIT borderPickedChanged(index, picked);
    Q_EMIT borderStateChanged(index);
}

/// As far as people choose a pen here.
static bool looksSame(const drawing::Outline &a, const drawing::Outline &b)
{
    return a.dashType() == b.dashType() && a.width() == b.width() && a.fill().color() == b.fill().color();
}

void KParaBorderPickCtrl::toggleBorderPicked(ParaBordersIndex index)
{
    const Border &now = border(index);
    // A border that is missing, mixed or drawn with another pen gets the current one; only a
    // picked, uniform one with an equal pen is taken away.
    setBorderPicked(index, !now.isPicked || now.isMixed || !looksSame(now.pen, m_pen));
}

// ------------------------------------------------------------------------------------------------------------- pointer

QRect KParaBorderPickCtrl::frame() const
{
    // The margin leaves room for the corner marks, which point outwards, and for half of a thick
    // outer line.
    const int margin = px(12);
    return rect().adjusted(margin, margin, -margin, -margin);
}

std::vector<QRect> KParaBorderPickCtrl::cells(const QRect &all) const
{
    const int columns = m_vertical ? 2 : 1, rows = m_horizontal ? 2 : 1;
    std::vector<QRect> cells;
    for (int row = 0; row < rows; ++row) {
        // Each edge is computed from the full width, so neighbours share it and no rounding gap
        // opens: with a width of 101 the columns run from 0 to 50 and from 50 to 101.
        for (int column = 0; column < columns; ++column)
            cells.emplace_back(QPoint(all.left() + all.width() * column / columns, all.top() + all.height() * row / rows),
                QPoint(all.left() + all.width() * (column + 1) / columns, all.top() + all.height() * (row + 1) / rows));
    }
    return cells;
}

ParaBordersIndex KParaBorderPickCtrl::borderAt(const QPoint &point) const
{
    // Outer borders are hit in a strip twice as wide as the margin of frame(), so the drawn line
    // lies in its middle. In the corners, top and bottom win over left and right.
    const int margin = px(24), band = px(8);
    const QRect inner = rect().adjusted(margin, margin, -margin, -margin);
    if (!inner.contains(point)) {
        return point.y() <= inner.top() ? TopBorder
            : point.y() >= inner.bottom() ? BottomBorder
            : point.x() <= inner.left()   ? LeftBorder
                                          : RightBorder;
    }
    // Tested before the diagonals, which would otherwise take these points. Where both inner lines
    // cross, the vertical one wins.
    if (m_vertical && qAbs(point.x() - rect().center().x()) <= band)
        return InnerVertical;
    if (m_horizontal && qAbs(point.y() - rect().center().y()) <= band)
        return InnerHorizontal;
    for (const QRect &cell : cells(rect())) {
        const QPoint fromCenter = point - cell.center();
        // The rising diagonal owns the upper right and lower left quarters of a cell. A point 20
        // right of and 20 above the center gives 20 * 20 > 0, so UpBorder; 20 left and 20 above
        // gives -400, so DownBorder.
        if (cell.contains(point))
            return fromCenter.x() * -fromCenter.y() > 0 ? UpBorder : DownBorder;
    }
    return DownBorder;
}

void KParaBorderPickCtrl::mouseReleaseEvent(QMouseEvent *event)
{
    // A press that is dragged out of the widget before release changes nothing.
    if (event->button() == Qt::LeftButton && rect().contains(event->pos()))
        toggleBorderPicked(borderAt(event->pos()));
    QWidget::mouseReleaseEvent(event);
}

// ------------------------------------------------------------------------------------------------------------ painting

void KParaBorderPickCtrl::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const QRect box = frame();
    const QColor gray = palette().color(QPalette::Mid).darker(130);
    painter.fillRect(box, palette().color(QPalette::Mid)); // on which white lines are seen, too
    for (const QRect &cell : cells(box)) {
        // Lines of text
        const QRect text = cell.adjusted(px(6), px(6), -px(6), -px(6));
        // Only the first line of each cell is indented, like a paragraph: the loop sets the indent
        // to 0 after it.
        int indent = text.width() / 3;
        for (int y = text.top(); y + px(3) <= text.bottom(); y += px(6), indent = 0)
            painter.fillRect(QRect(text.left() + indent, y, text.width() - indent, px(3)), gray);
    }
    // What the frame is, also without any border
    const int mark = px(4);
    painter.setPen(gray);
    for (const bool right : { false, true }) {
        for (const bool bottom : { false, true }) {
            const QPoint corner(right ? box.right() : box.left(), bottom ? box.bottom() : box.top());
            painter.drawLine(corner, corner + QPoint(right ? mark : -mark, 0));
            painter.drawLine(corner, corner + QPoint(0, bottom ? mark : -mark));
        }
    }

    const auto draw = [&](ParaBordersIndex index, const QPoint &from, const QPoint &to, bool slanted = false) {
        if (!isBorderPicked(index) || !exists(index))
            return;
        const drawing::Outline &pen = border(index).pen;
        // Outlines keep their width in EMU, the sample wants points: 25400 becomes 2.
        drawLineStyleSample(&painter, from, to, pen.dashType(), pen.width() / EmuPerPoint,
            KThemeColorItem(pen.fill().color()).toQColor(), slanted);
    };
    // Diagonals come first and the outer borders last, so that the frame lies on top where lines
    // meet.
    for (const QRect &cell : cells(box)) {
        draw(DownBorder, cell.topLeft(), cell.bottomRight(), true);
        draw(UpBorder, cell.bottomLeft(), cell.topRight(), true);
    }
    draw(InnerVertical, { box.center().x(), box.top() }, { box.center().x(), box.bottom() });
    draw(InnerHorizontal, { box.left(), box.center().y() }, { box.right(), box.center().y() });
    draw(LeftBorder, box.topLeft(), box.bottomLeft());
    draw(RightBorder, box.topRight(), box.bottomRight());
    draw(TopBorder, box.topLeft(), box.topRight());
    draw(BottomBorder, box.bottomLeft(), box.bottomRight());
}
