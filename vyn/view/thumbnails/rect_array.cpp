/*
 * Works out where items and section headers lie by adding up pitches, and turns areas and points
 * back into indexes. A row found by indexToRowColumn goes through rowOffset into itemRect and
 * cellRect, and visibleRange and hitTest search those rectangles. Closed sections keep their item
 * and row numbers but add no height beyond their header, so counting ignores the expanded flag
 * while places heed it. An empty section list means one plain grid, the form in which small rows
 * shorten the offsets.
 */
#include "vyn/view/thumbnails/rect_array.h"

// Each section starts a new row: 3, 4 and 1 slides in two columns take 2 + 2 + 1 = 5 rows, not 4.
int KRectArray::rows() const
{
    int rows = sections.empty() ? rowsFor(count) : 0;
    for (const Section &section : sections)
        rows += rowsOf(section);
    return rows;
}

int KRectArray::FirstSlideOfSection(int section) const
{
    int first = 0;
    for (int i = 0; i < section && i < int(sections.size()); ++i)
        first += sections[size_t(i)].slideCount;
    return first;
}

// Empty sections leave the index as it is and so own no item. With 3, 4 and 1 slides, 7 becomes 4,
// 0 and -1: section 2.
int KRectArray::SectionOfItem(int index) const
{
    for (size_t i = 0; i < sections.size(); ++i) {
        index -= sections[i].slideCount;
        if (index < 0)
            return int(i);
    }
    return -1;
}

bool KRectArray::isItemVisible(int index) const
{
    const int section = SectionOfItem(index);
    return section < 0 || sections[size_t(section)].expanded;
}

void KRectArray::indexToRowColumn(int index, int *row, int *column) const
{
    *row = 0;
    for (const Section &section : sections) {
        if (index < section.slideCount)
            break;
        *row += rowsOf(section);
        index -= section.slideCount;
    }
    *row += index / columns;
    *column = index % columns;
}

double KRectArray::rowOffset(int row) const
{
    double offset = 0;
    for (const Section &section : sections) {
        offset += headerPitch();
        // Rows of closed sections are used up without adding height, and a row equal to rowsOf
        // moves on below the next header. So rowOffset(rows()) is the bottom of the grid.
        const int own = qMin(row, rowsOf(section));
        if (section.expanded)
            offset += own * rowPitch();
        if (row < rowsOf(section))
            return offset;
        row -= own;
    }
    if (!sections.empty())
        return offset;
    for (int i = 0; i < row && i < int(smallRows.size()); ++i) {
        if (smallRows[size_t(i)])
            offset -= (1 - SmallItem) * item.height();
    }
    return offset + row * rowPitch();
}

QRectF KRectArray::itemRect(int index) const
{
    int row = 0, column = 0;
    indexToRowColumn(index, &row, &column);
    QRectF rect(
        marginX + item.x() + column * columnPitch(), marginY + item.y() + rowOffset(row), item.width(), item.height());
    if (isSmall(row)) {
        rect.setSize(rect.size() * SmallItem);
        // Small items keep the right edge of the large ones: 100 wide becomes 80, moved by 20.
        // cellRect relies on this and measures from the right.
        rect.translate((1 - SmallItem) * item.width(), 0);
    }
    return rect;
}

QRectF KRectArray::cellRect(int index) const
{
    const QRectF rect = itemRect(index);
    return QRectF(QPointF(rect.right() + item.x() - columnPitch(), rect.top() - item.y()),
        QPointF(rect.right() + item.x(), rect.bottom() + below));
}

QRectF KRectArray::sectionHeaderRect(int section) const
{
    double y = marginY + header.y();
    for (int i = 0; i < section && i < int(sections.size()); ++i) {
        const Section &before = sections[size_t(i)];
        y += headerPitch() + (before.expanded ? rowsOf(before) * rowPitch() : 0);
    }
    return { marginX + header.x(), y, header.width(), header.height() };
}

QRectF KRectArray::sectionHeaderCellRect(int section) const
{
    return sectionHeaderRect(section).adjusted(-header.x(), -header.y(), header.x(), header.y());
}

QSizeF KRectArray::totalSize() const
{
    return { columns * columnPitch() + 2 * marginX + extraWidth, rowOffset(rows()) + 2 * marginY };
}

KRectArray::Range KRectArray::visibleRange(const QRectF &area) const
{
    Range range;
    int first = 0; // which reaches down to the area
    // Halving works because bottoms never go up with the index; items of a closed section share
    // one place.
    for (int end = count; first < end;) {
        const int middle = (first + end) / 2;
        if (itemRect(middle).bottom() < area.top())
            first = middle + 1;
        else
            end = middle;
    }
    for (int i = first; i < count; ++i) {
        const QRectF rect = itemRect(i);
        if (rect.top() > area.bottom())
            break;
        // Hidden items are skipped only until the range has begun, since it can have no holes.
        if (!range.count && (rect.bottom() < area.top() || !isItemVisible(i)))
            continue;
        if (!range.count)
            range.first = i;
        range.count = i + 1 - range.first;
    }
    return range;
}

static int positionOf(QPointF point, const QRectF &rect)
{
    const int column = point.x() < rect.left() ? 0 : point.x() > rect.right() ? 2 : 1;
    const int row = point.y() < rect.top() ? 0 : point.y() > rect.bottom() ? 2 : 1;
    // Bits run row by row from the upper left: beside on the right is 3 * 1 + 2 = 5, so 32.
    return 1 << (3 * row + column);
}

KRectArray::Hit KRectArray::hitTest(QPointF point, RectHitResult *out) const
{
    *out = {};
    point = { qMax(point.x(), marginX), qMax(point.y(), marginY) };
    const auto hitsItem = [&](int index, bool endsRow) {
        const QRectF cell = cellRect(index);
        // The left edge needs no test: items come in order, so an earlier one in the row has
        // already taken such points.
        if (point.y() < cell.top() || point.y() > cell.bottom() || (point.x() > cell.right() && !endsRow))
            return false;
        out->index = index;
        out->position = positionOf({ qMin(point.x(), cell.right()), point.y() }, itemRect(index));
        return true;
    };
    if (sections.empty()) {
        for (int i = 0; i < count; ++i) {
            if (hitsItem(i, (i + 1) % columns == 0))
                return Found;
        }
        // Also reached right of a last row that isn't full. The position stays 0, as no item is
        // there.
        out->index = count;
        return Found;
    }
    int first = 0;
    for (int s = 0; s < int(sections.size()); first += sections[size_t(s)].slideCount, ++s) {
        const Section &section = sections[size_t(s)];
        const QRectF cell = sectionHeaderCellRect(s);
        if (point.y() < cell.top())
            return AboveSections;
        if (point.y() <= cell.bottom()) {
            *out = { s, positionOf(point, sectionHeaderRect(s)), false };
            return Found;
        }
        for (int i = 0; section.expanded && i < section.slideCount; ++i) {
            // The last slide of a section takes all points to its right, even in a short row.
            const bool endsRow = i + 1 == section.slideCount || (i + 1) % columns == 0;
            if (hitsItem(first + i, endsRow))
                return Found;
        }
    }
    return BelowSections;
}
