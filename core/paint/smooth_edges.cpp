/*
 * Estimates the cost of painting a path with smooth edges, from sums that the constructor gathers
 * once, so that visits() can answer for several scales without going through the path again.
 */
#include "core/paint/smooth_edges.h"

#include <algorithm>
#include <cmath>

namespace zpt {

SmoothEdges::SmoothEdges(const QPainterPath &path, const QTransform &toDevice, const QSizeF &seen)
    : m_count(path.elementCount())
    , m_size(toDevice.mapRect(path.controlPointRect()).size().boundedTo(seen))
{
    for (int i = 1; i < m_count; ++i) {
        const double x = path.elementAt(i).x - path.elementAt(i - 1).x, y = path.elementAt(i).y - path.elementAt(i - 1).y;
        const double across = std::min(std::fabs(toDevice.m11() * x + toDevice.m21() * y), seen.width());
        const double down = std::min(std::fabs(toDevice.m12() * x + toDevice.m22() * y), seen.height());
        m_length += across + down;
        m_squares += down * down;
    }
}

double SmoothEdges::visits(double scale) const
{
    constexpr double PixelsOfBand = 200;
    // A square of 100 pixels with 5 elements has length 400 and squares 20000: 3 bands of 5 + 200
    // lines make 615.
    const double rows = std::max(1.0, m_size.height() * scale), bands = std::min(rows, 1 + m_length * scale / PixelsOfBand);
    return bands * (m_count + m_squares * scale * scale / rows);
}

bool areFewLines(const QPainterPath &one, const QPainterPath &other)
{
    constexpr int Few = 100;
    return one.elementCount() + other.elementCount() <= Few;
}

}
