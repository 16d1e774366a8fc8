/*
 * Lets the user turn a shape by dragging one of four corner handles. read takes the frame over
 * from the visual, grabAt picks a corner, beginDrag keeps the pointer's angle about the centre,
 * and drag stores how far that angle has moved in m_turned. Until apply runs, the model stays as
 * it was and paint shows the turn on the frame's outline. Angles are measured as seen on the page,
 * so side converts them where they meet the shape's own rotation.
 */
#include "core/drawing/connector.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_mode.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"

#include <cmath>

namespace drawing {

namespace {

constexpr double Radius = 70; // of a handle, twips at a zoom of 1
constexpr double Step = 15; // degrees, with Shift

/// Every corner turns the shape about its centre.
class RotateMode : public ShapeMode {
public:
    using ShapeMode::ShapeMode;
    ShapeModeKind kind() const override { return ShapeModeKind::Rotate; }

protected:
    void read() override
    {
        if (const ShapeVisual *v = visual())
            m_frame = v->rect();
        m_turned = 0;
    }
    int grabAt(const QPointF &point) override
    {
        // Handles can be grabbed within twice their drawn radius. Where corners lie close
        // together, the first in the order of corner wins.
        const double near = onScreen(2 * Radius);
        for (int i = 0; i < 4; ++i) {
            const QPointF away = corner(i) - point;
            if (std::hypot(away.x(), away.y()) <= near)
                return i;
        }
        return None;
    }
    int cursorFor(int) const override { return CursorRotate; }
    void beginDrag(int, const QPointF &from, ZAV_ShiftState) override { m_from = angleAt(from); }
    void drag(const QPointF &point, ZAV_ShiftState shift) override
    {
        // atan2 jumps at 180 degrees: from 170 to -170 gives -340, not 20. That is the same turn,
        // and snapping agrees too, as 360 is a multiple of Step.
        m_turned = angleAt(point) - m_from;
        if (!(shift & ShiftKey))
            return;
        const double before = side() * shape()->rotation().degree();
        // Snaps the final angle, not the distance dragged: a shape at 20 degrees dragged by 32
        // would reach 52, goes to 45, and so m_turned becomes 25.
        m_turned = std::round((before + m_turned) / Step) * Step - before;
    }
    HRESULT apply() override
    {
        // No turn, or whole ones, leave the shape where it was, so no change is announced.
        if (std::fmod(m_turned, 360) == 0)
            return S_FALSE;
        AbstractShape *s = shape();
        s->notifyModelChanging(ChangeHint::Rotation);
        turnTo(*s, PositiveFixedAngle::fromDegree(s->rotation().degree() + side() * m_turned));
        s->notifyModelChanged(ChangeHint::Rotation);
        KConnectHelper2::UpdateAllConnections(s);
        return S_OK;
    }
    void paint(zpt::PainterExt *painter) override
    {
        QTransform turn;
        // QTransform applies the last call first: the centre moves to the origin, the turn happens
        // there, and the centre moves back.
        turn.translate(m_frame.center().x(), m_frame.center().y());
        turn.rotate(m_turned);
        turn.translate(-m_frame.center().x(), -m_frame.center().y());
        QPainterPath frame;
        frame.addRect(m_frame);
        painter->strokePath(turn.map(frame), zpt::PainterFactory::hairLinePen());
        for (int i = 0; i < 4; ++i) {
            QPainterPath handle;
            handle.addEllipse(turn.map(corner(i)), onScreen(Radius), onScreen(Radius));
            painter->fillPath(handle, QColor(0x70, 0xC0, 0x50));
            painter->strokePath(handle, zpt::PainterFactory::hairLinePen());
        }
    }
    QRectF area() const override
    {
        // Half the diagonal is as far as a corner gets at whatever angle, so the area holds for
        // the whole drag; the rest is room for the handles.
        const double reach = std::hypot(m_frame.width(), m_frame.height()) / 2 + onScreen(2 * Radius);
        return { m_frame.center() - QPointF(reach, reach), QSizeF(reach, reach) * 2 };
    }
    const WCHAR *stepName() const override { return NamedText("Rotate Object").characters(); }
    const WCHAR *menuFor(int grab) const override { return grab == None ? nullptr : u"Rotate Mode"; }

private:
    QPointF corner(int i) const
    {
        const QPointF corners[] = { m_frame.topLeft(), m_frame.topRight(), m_frame.bottomRight(), m_frame.bottomLeft() };
        return corners[i];
    }
    double angleAt(const QPointF &point) const
    {
        const QPointF way = point - m_frame.center();
        // Grows in the same sense as QTransform::rotate, so paint can use the difference of two
        // such angles unchanged.
        return std::atan2(way.y(), way.x()) * 180 / M_PI;
    }
    /// A mirrored shape turns the other way round.
    double side() const { return shape()->horizontalFlipped() != shape()->verticalFlipped() ? -1 : 1; }

    QRectF m_frame;
    double m_from = 0, m_turned = 0; ///< degrees
};

}

zbase::tv_stdptr<ShapeMode> createRotateMode(ShapeTreeControl *control, AbstractShape *shape)
{
    return zbase::adoptPtr<ShapeMode>(zbase::KComObject<RotateMode>::create(control, shape));
}

}
