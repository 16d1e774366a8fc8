#pragma once
#include <QRectF>

#include <map>
#include <vector>

/// Tells which of many places may touch another one without comparing each. Places have the numbers 0, 1, 2 … in which they
/// were added.
class PlaceGrid {
public:
    /// cell: the side of a square that holds a few places.
    explicit PlaceGrid(double cell)
        : m_cell(cell)
    {
    }
    void add(const QRectF &place);
    /// Their numbers in ascending order.
    std::vector<int> near(const QRectF &place) const;

private:
    using Cell = std::pair<qint64, qint64>;
    Cell cellAt(const QPointF &point) const;

    const double m_cell;
    int m_count = 0;
    std::map<Cell, std::vector<int>> m_places;
    std::vector<int> m_large; ///< they would lie in too many cells
};
