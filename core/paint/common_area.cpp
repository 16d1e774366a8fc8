#include "core/paint/common_area.h"

namespace zpt {

/// Of five points, as the last one is the first.
static bool isRectangle(const QPainterPath &path)
{
    constexpr int Points = 5;
    bool isIt = path.elementCount() == Points;
    for (int i = 1; isIt && i < Points; ++i) {
        const QPainterPath::Element from = path.elementAt(i - 1), to = path.elementAt(i);
        isIt = to.isLineTo() && (from.x == to.x || from.y == to.y);
    }
    return isIt;
}

/// One edge at a time: the toolkit looks after each whether anything is left.
static QPainterPath cutTo(QPainterPath path, const QRectF &rect)
{
    for (const Qt::Edge edge : { Qt::LeftEdge, Qt::RightEdge, Qt::TopEdge, Qt::BottomEdge }) {
        const QRectF bounds = path.boundingRect();
        QRectF side = bounds.united(rect).adjusted(-1, -1, 1, 1);
        switch (edge) {
        case Qt::LeftEdge: side.setLeft(rect.left()); break;
        case Qt::RightEdge: side.setRight(rect.right()); break;
        case Qt::TopEdge: side.setTop(rect.top()); break;
        case Qt::BottomEdge: side.setBottom(rect.bottom()); break;
        }
        if (side.contains(bounds))
            continue;
        QPainterPath limit;
        limit.addRect(side);
        path = path.intersected(limit);
    }
    return path;
}

QPainterPath commonArea(const QPainterPath &a, const QPainterPath &b)
{
    constexpr double MostPairs = 250000; // lines of scribbles all cross each other
    if (isRectangle(b) || (!isRectangle(a) && double(a.elementCount()) * b.elementCount() > MostPairs))
        return cutTo(a, b.boundingRect());
    return isRectangle(a) ? cutTo(b, a.boundingRect()) : a.intersected(b);
}

}
