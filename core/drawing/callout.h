#pragma once
// Line callouts: a text box, and a line of one to three pieces from it to what it points at.
#include "core/drawing/geometry_2d.h"

#include <QRectF>

namespace drawing {

class ShapeVisual;

/// A callout while it is drawn or its text box is dragged. The tip stays where it points. Twips.
class CalloutArranger {
public:
    /// type: a PresetShapeType.
    CalloutArranger(int type, const QPointF &tip)
        : m_type(type)
        , m_tip(tip)
    {
    }
    /// A new text box beside this place, at the far end of the line.
    void ArrangeCalloutToPoint(const QPointF &point);

    const QRectF &rect() const { return m_rect; }
    /// What gives the form in that rectangle its line.
    AdjustValues adjustValues() const;

private:
    const int m_type;
    const QPointF m_tip;
    QRectF m_rect;
};

/// Where the line ends, in the visual's own coordinates.
QPointF calloutTip(const ShapeVisual *visual);
/// Leads only the last piece of the line there.
void setCalloutTip(ShapeVisual *visual, const QPointF &tip);

}
