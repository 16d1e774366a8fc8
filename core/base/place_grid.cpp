/*
 * Numbers rectangles in the order of add and files them under the grid cells they cover, so that
 * near visits only cells around the place asked for. Its answer is a sorted list of candidates:
 * sharing a cell does not mean touching.
 */
#include "core/base/place_grid.h"

#include <algorithm>
#include <cmath>
#include <iterator>

/// Of either side.
static constexpr qint64 MostCells = 8;

PlaceGrid::Cell PlaceGrid::cellAt(const QPointF &point) const
{
    constexpr double Farthest = 1e12;
    // floor keeps negatives apart from zero: -0.5 goes to cell -1. The bound keeps the cast within
    // qint64.
    const auto index = [=](double at) { return qint64(std::floor(qBound(-Farthest, at / m_cell, Farthest))); };
    return { index(point.x()), index(point.y()) };
}

void PlaceGrid::add(const QRectF &place)
{
    const int number = m_count++;
    const Cell first = cellAt(place.topLeft()), last = cellAt(place.bottomRight());
    // A difference of 7 means eight cells and is still filed, in 64 cells at most; from 8 on, near
    // returns the rectangle for every query.
    if (last.first - first.first >= MostCells || last.second - first.second >= MostCells) {
        m_large.push_back(number);
        return;
    }
    for (Cell at = first; at.first <= last.first; ++at.first) {
        for (at.second = first.second; at.second <= last.second; ++at.second)
            m_places[at].push_back(number);
    }
}

std::vector<int> PlaceGrid::near(const QRectF &place) const
{
    const Cell first = cellAt(place.topLeft()), last = cellAt(place.bottomRight());
    std::vector<int> found, all;
    for (auto at = m_places.lower_bound(first); at != m_places.end() && at->first.first <= last.first;) {
        const auto [column, row] = at->first;
        if (row < first.second || row > last.second) {
            // Skips rows outside the range. For columns 2 to 3 and rows 5 to 6, it jumps from
            // (2,0) to (2,5) and from (2,7) to (3,5).
            at = m_places.lower_bound({ row < first.second ? column : column + 1, first.second });
        } else {
            found.insert(found.end(), at->second.begin(), at->second.end());
            ++at;
        }
    }
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    // m_large is in ascending order because numbers only grow, and shares none with found, so
    // merging keeps the result sorted and unique.
    std::merge(found.begin(), found.end(), m_large.begin(), m_large.end(), std::back_inserter(all));
    return all;
}
