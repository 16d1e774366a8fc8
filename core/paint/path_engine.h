#pragma once
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>

namespace zpt {

/// For pictures that are written as paths: polygons become paths, and all pixels images.
class PathEngine : public QPaintEngine {
public:
    using QPaintEngine::QPaintEngine;

    void updateState(const QPaintEngineState &) override
    {
        // Where the clip lies the painter works out when it is first asked, and wrongly while it hands over pictures.
        if (painter()->hasClipping())
            painter()->clipBoundingRect();
    }

    void drawPolygon(const QPointF *points, int count, PolygonDrawMode mode) override
    {
        QPainterPath path;
        for (int i = 0; i < count; ++i)
            i ? path.lineTo(points[i]) : path.moveTo(points[i]);
        path.setFillRule(mode == WindingMode ? Qt::WindingFill : Qt::OddEvenFill);
        if (mode != PolylineMode) {
            path.closeSubpath();
            return drawPath(path);
        }
        const QBrush brush = painter()->brush();
        painter()->setBrush(Qt::NoBrush);
        drawPath(path);
        painter()->setBrush(brush);
    }
    /// Letters in drawings have lines without any colour.
    static bool isSeen(const QPen &pen)
    {
        return pen.style() != Qt::NoPen && pen.brush().style() != Qt::NoBrush && (pen.brush().gradient() || pen.color().alpha());
    }
    void drawPixmap(const QRectF &target, const QPixmap &pixmap, const QRectF &source) override
    {
        drawImage(target, pixmap.toImage(), source, Qt::AutoColor);
    }
};

}
