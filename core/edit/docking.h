#pragma once
#include <QPointF>
#include <QVector>

namespace zpt {
class PainterExt;
}

namespace drawing {

class AbstractShape;
class GroupShape;
class ShapeTreeControl;
class ShapeVisual;

/// Finds the places where a connector can dock, and shows those of the shape under the pointer.
/// All points are twips of the drawing.
class DockFinder {
public:
    struct Dock {
        AbstractShape *shape = nullptr;
        int site = -1;
        QPointF point;
    };

    explicit DockFinder(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    /// The site nearest to a point, also on shapes in groups; empty when none is near.
    Dock find(const QPointF &point);
    /// What is there now: shapes may go or move until the button is released.
    Dock again(const Dock &dock) { return dock.shape ? find(dock.point) : Dock(); }
    bool hasNear() const { return m_near; }
    bool isOn(const ShapeTreeControl *control) const { return control == m_control; }
    void paint(zpt::PainterExt *painter, const Dock &docked) const;

private:
    void search(const GroupShape *group, const QPointF &point, Dock *nearest);
    QVector<QPointF> sitesOf(AbstractShape *shape) const;

    ShapeTreeControl *m_control;
    // The shape whose sites show; it may have gone since.
    const AbstractShape *m_near = nullptr;
    QVector<QPointF> m_places;
};

/// Gives a line or connector the place and flips that lead from one point to the other.
void placeLine(ShapeVisual *visual, const QPointF &begin, const QPointF &end);
/// The pointer's place, moved so that a line from the fixed end runs level, upright or halfway between.
QPointF straightened(const QPointF &fixed, const QPointF &point);

}
