#pragma once
// Where the handles of a selected shape stand. Painting and hit tests both ask here.
#include "core/layer/hit_test.h"

#include <QPointF>
#include <QRectF>
#include <QTransform>
#include <QVector>

namespace zpt {
class PainterExt;
}

namespace drawing {

class ShapeVisual;

/// Sizes keep their length on the screen: all are divided by the zoom.
class ShapeHandles {
public:
    struct Handle {
        int code; ///< HitShapeCode; adjustments count on from HitAdjust
        int adjust; ///< index of an adjustment, else -1
        QPointF point; ///< in the shape's own coordinates
    };

    /// single: the only selected shape, which alone shows its adjustments.
    ShapeHandles(const ShapeVisual *visual, double zoom, bool single);

    /// Whether a point may belong to one of several selected shapes. Much cheaper than its handles.
    static bool mayReach(const ShapeVisual *visual, double zoom, const QPointF &point);

    const QVector<Handle> &handles() const { return m_handles; }
    /// Where they lie in the drawing.
    QVector<QPointF> places() const;
    /// The handle at a point of the drawing; null when there is none. Adjustments win over what lies below.
    const Handle *at(const QPointF &point) const;
    /// The band around text by which its shape is grabbed.
    bool onTextBorder(const QPointF &point) const;
    /// The same around any shape.
    bool onBorder(const QPointF &point) const;

    enum Style { Handles, EditingText };
    /// The painter stands in the drawing's coordinates.
    void paint(zpt::PainterExt *painter, Style style) const;
    /// What paint may touch, in the drawing's coordinates.
    QRectF bounds() const;

private:
    double length(double twips) const { return twips / m_zoom; }
    bool isAround(const QRectF &inner, const QPointF &point) const;

    QVector<Handle> m_handles;
    QTransform m_toDrawing;
    QSizeF m_size;
    const ShapeVisual *m_visual;
    QPointF m_rotateFoot;
    double m_zoom;
    bool m_text = false, m_line = false, m_rotates = false;
    bool m_framed = false; ///< takes text, or holds others together
    bool m_dots = false; ///< a tiny connector's ends
};

}
