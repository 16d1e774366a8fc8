#pragma once
// What is shown of shapes while they are dragged, and the handles of a selection frame.
#include "core/drawing/renderer.h"
#include "core/layer/hit_test.h"

#include <QRect>
#include <QSize>

#include <functional>

class AbstractVisual;

namespace drawing {
class ShapeVisual;
}

/// One adjust value of a shape in a drag: not set, or a number in the geometry's own unit.
struct ZavAdjustment {
    int set = 0;
    int value = 0;
};

/// How a shape would look after a drag.
struct ZavRubberStruct {
    enum Kind : unsigned { Rect = 1, Adjusts = 0x10, Callout = 0x21, Size = 0x40 };

    unsigned kind = 0;
    QRect rect; ///< the shape's own coordinates; empty keeps the rectangle it has
    ZavAdjustment adjustments[10]; ///< of "adj1" and so on
    QSize size;
};

namespace drawing {

/// A shape as its visual shows it, in another rectangle or with other adjust values. It is painted in the coordinates
/// of the layer.
class DelegateRubberRenderModel : public DefaultRenderModel {
public:
    DelegateRubberRenderModel(const ShapeVisual *visual, const ZavRubberStruct &rubber);

    QRectF rect() const override { return m_rect; }
    PathItemList getPaths() const override;
    FillFetcher fill() const override;
    OutlineFetcher outline() const override;
    SchemeColorInterpreter colorScheme() const override;
    BlipFillFetcher blipFill() const override;
    QTransform placement() const override { return m_toLayer; }

private:
    const ShapeVisual *m_visual;
    QRectF m_rect;
    AdjustValues m_adjusts;
    QTransform m_toLayer;
};

// Rubbers of what is too costly or impossible to draw while it moves.
void drawRubberWithSolidLine(zpt::PainterExt *painter, const QRectF &rect); ///< tables
void drawRubberWithDash(zpt::PainterExt *painter, const QRectF &rect); ///< embedded controls
void drawSpecialRubber(zpt::PainterExt *painter, const QRectF &rect); ///< charts, diagrams, embedded objects
void drawSpecialRubberWithNoFill(zpt::PainterExt *painter, const PainterPathItem &item); ///< neither fill nor line

/// The eight handles around a frame. Handles are told by their hit codes, HitTopLeft to HitLeft.
class HitTestDrawHelper {
public:
    static QPointF handlePlace(const QRectF &frame, int handle);
};

/// The handles of a visual reach beyond it: what must be repainted with it, in the layer's coordinates.
QRectF calcClippingAreaForHandles(double zoom, const AbstractVisual *visual);

}
