#pragma once
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>

#include <optional>
#include <vector>

namespace zpt {

/// For pictures that are written as paths: polygons become paths, and all pixels images.
class PathEngine : public QPaintEngine {
public:
    using QPaintEngine::QPaintEngine;

    void updateState(const QPaintEngineState &state) override;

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

protected:
    /// In units of the device; only while the painter has clipping. What they have in common is seen. Its own clipPath() works that out as rows of
    /// dots, and ends the program where large ones take too much memory.
    std::vector<QPainterPath> clips() const;
    const QPainterPath &clip() const; ///< what they have in common

private:
    mutable std::optional<QPainterPath> m_clip;
};

}
