#pragma once
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>

namespace zpt {

/// For pictures that are written as paths: polygons become paths, and all pixels images.
class PathEngine : public QPaintEngine {
public:
    using QPaintEngine::QPaintEngine;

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
    void drawPixmap(const QRectF &target, const QPixmap &pixmap, const QRectF &source) override
    {
        drawImage(target, pixmap.toImage(), source, Qt::AutoColor);
    }
};

}
