#pragma once
#include <QPainter>
#include <QPainterPath>

#include <optional>

namespace zpt {

constexpr double ScreenDpi = 96; ///< of those that show a slide in its size
constexpr double ThinnestLine = ScreenDpi / 1201; ///< of their pixels: a dot of a good printer

/// Readers of documents draw lines in one plain colour at least a pixel wide, all others as they are.
inline bool isWidened(const QPen &pen, const QPainter *painter)
{
    return pen.brush().style() == Qt::SolidPattern && pen.brush().isOpaque() && painter->opacity() == 1;
}

/// Screens show nothing of what is much thinner than their pixels. Readers of documents draw each dot that an area touches, and
/// hundreds of slivers would be words there that nobody has seen.
/// Where something of the area is seen, in the same pixels as the area and the page; an empty path: nowhere. Nothing: all of it is.
std::optional<QPainterPath> seenPartOf(const QPainterPath &area, const QRectF &page, double dpi);

}
