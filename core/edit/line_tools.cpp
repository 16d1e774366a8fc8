// Adjusting a shape's form, and dragging the ends of lines.
#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/rubber.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/docking.h"
#include "core/edit/drag_tool.h"
#include "core/edit/shape_handles.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/snapper.h"
#include "core/edit/transform_tools.h"
#include "core/layer/change_hints.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"

#include <memory>

using namespace drawing;

namespace {

/// Works on the one shape that was hit.
class OneShapeTool : public DragTool {
public:
    using DragTool::DragTool;

protected:
    // Fails when the control shows no visual for the shape. The shape is held by reference for the
    // whole drag, the visual by a plain pointer.
    bool begin(const ZAV_HitTest &hit) override
    {
        m_shape = shapeOf(static_cast<IKShape *>(hit.data));
        m_visual = m_drawing->visualOf(m_shape.get());
        return m_visual;
    }
    // The stored visual is compared, not used: a shape that left the tree or got a new visual
    // during the drag makes the pointer stale. Needs m_shape, so it can't be asked after ended().
    bool isAlive() const override { return m_shape->shapeTree() == m_drawing->getShapeTree() && m_drawing->visualOf(m_shape.get()) == m_visual; }
    void ended() override { m_shape = {}; }

    ObjectRef<AbstractShape> m_shape;
    ShapeVisual *m_visual = nullptr;
};

// Drags one adjust handle of a shape. The moves only fill m_values, from which draw shows a
// preview; the model changes in apply.
class AdjustTool : public OneShapeTool {
public:
    using OneShapeTool::OneShapeTool;

protected:
    bool begin(const ZAV_HitTest &hit) override
    {
        if (!OneShapeTool::begin(hit))
            return false;
        const ShapeHandles handles(m_visual, m_drawing->zoom(), true);
        const ShapeHandles::Handle *handle = handles.at(m_from);
        m_handle = handle ? handle->adjust : -1;
        // From the pressed point to the middle of the handle, in layer coordinates. With the
        // handle at (100, 50) and the press at (103, 51) it is (-3, -1); update adds it, so the
        // handle doesn't jump to the pointer.
        m_grip = handle ? m_visual->calcTransFromCurrent2Layer().map(handle->point) - m_from : QPointF();
        m_values.clear();
        return m_handle >= 0;
    }

    void update(const QPointF &point, ZAV_ShiftState) override
    {
        // Back from the layer into the shape's own frame, so turns and flips drop out, then from
        // twips to EMU for the geometry. The values are replaced at each move and don't add up.
        const QPointF inside = m_visual->calcTransFromCurrent2Layer().inverted().map(point + m_grip);
        m_values = m_visual->geometry2D().moveControlPoint(
            m_visual->rect().size() * EmuPerTwip, {}, m_handle, inside * EmuPerTwip);
    }

    void draw(zpt::PainterExt *painter) override
    {
        painter->setTransform(m_visual->calcTransFromCurrent2Layer(), true);
        const QPen pen = zpt::PainterFactory::hairLinePen(QColor(0x40, 0x40, 0x40));
        // Sizes go in as EMU and the paths come out scaled back to twips, the unit of the frame
        // the painter was just set to.
        const PathItemList items =
            m_visual->geometry2D().paths(m_visual->rect().size() * EmuPerTwip, m_values, 1 / EmuPerTwip);
        for (const PainterPathItem &item : items)
            painter->strokePath(item.path, pen);
    }

    HRESULT apply(ZAV_ShiftState) override
    {
        // Nothing was worked out during the drag, so the model is left alone and no change is
        // announced.
        if (m_values.empty())
            return S_FALSE;
        m_shape->notifyModelChanging(ChangeHint::Geometry);
        // A placeholder may get its form from elsewhere; what is adjusted becomes its own.
        if (!m_shape->hasGeometry2D())
            m_shape->setGeometry2D(m_visual->geometry2D());
        Geometry2D &geometry = m_shape->mutableGeometry();
        for (const auto &value : m_values)
            geometry.setAdjustValue(value.first.value(), value.second);
        m_shape->notifyModelChanged(ChangeHint::Geometry);
        return S_OK;
    }

    const WCHAR *stepName() const override
    {
        return NamedText("Adjust Object").characters();
    }

private:
    int m_handle = -1;
    QPointF m_grip;
    AdjustValues m_values;
};

// Drags one end of a line while the other stays put. Both ends are kept in layer coordinates;
// update moves the one, and apply writes the line and then its connection.
class LineEndTool : public OneShapeTool {
public:
    using OneShapeTool::OneShapeTool;

protected:
    bool begin(const ZAV_HitTest &hit) override
    {
        if (!OneShapeTool::begin(hit) || m_shape->testLock(LockResize))
            return false;
        // The kind of handle is in the low byte.
        const int code = int(hit.code & 0xFF);
        m_atEnd = code == HitConnectorEnd || code == HitBottomRight;
        const QTransform t = m_visual->calcTransFromCurrent2Layer();
        const QSizeF size = m_visual->rect().size();
        // In its own frame a line runs from the top left to the bottom right corner; the visual's
        // transform accounts for flips and turns.
        m_moving = t.map(m_atEnd ? QPointF(size.width(), size.height()) : QPointF());
        m_fixed = t.map(m_atEnd ? QPointF() : QPointF(size.width(), size.height()));
        m_dock = {};
        m_docks = std::make_unique<DockFinder>(m_drawing);
        m_snapper = std::make_unique<Snapper>(m_drawing);
        return true;
    }

    void update(const QPointF &point, ZAV_ShiftState shift) override
    {
        // Alt switches off both snapping and docking. The dock is sought from the raw point, not
        // the snapped one, and when found it wins over Shift, which straightens the line about the
        // fixed end.
        m_moving = shift & AltKey ? point : m_snapper->snapped(point);
        m_dock = m_shape->isConnector() && !(shift & AltKey) ? m_docks->find(point) : DockFinder::Dock();
        if (m_dock.shape)
            m_moving = m_dock.point;
        else if (shift & ShiftKey)
            m_moving = straightened(m_fixed, m_moving);
    }

    void draw(zpt::PainterExt *painter) override
    {
        QPainterPath line(m_fixed);
        line.lineTo(m_moving);
        painter->strokePath(line, zpt::PainterFactory::hairLinePen(QColor(0x40, 0x40, 0x40)));
        m_docks->paint(painter, m_dock);
    }

    HRESULT apply(ZAV_ShiftState) override
    {
        // From here on the answer of again() counts. If it has no shape, the line still goes where
        // it was dragged, but stays unconnected at that end.
        m_dock = m_docks->again(m_dock);
        const QPointF begin = m_atEnd ? m_fixed : m_moving, end = m_atEnd ? m_moving : m_fixed;
        // Only the dragged end is let go, and before the line is placed; the other end keeps its
        // connection.
        if (m_shape->isConnector()) {
            if (m_atEnd)
                m_shape->removeEndConnection();
            else
                m_shape->removeStartConnection();
        }
        placeLine(m_visual, begin, end);
        if (!m_dock.shape)
            return S_OK;
        return m_atEnd ? KConnectRouter2::RerouteConnector(m_shape.get(), nullptr, -1, m_dock.shape, m_dock.site)
                       : KConnectRouter2::RerouteConnector(m_shape.get(), m_dock.shape, m_dock.site, nullptr, -1);
    }

    const WCHAR *stepName() const override
    {
        return NamedText("Resize Object").characters();
    }
    // The finder and the snapper are made anew in begin, so they last for one drag.
    void ended() override
    {
        OneShapeTool::ended();
        m_docks.reset();
        m_snapper.reset();
    }

private:
    bool m_atEnd = false;
    QPointF m_fixed, m_moving;
    std::unique_ptr<DockFinder> m_docks;
    std::unique_ptr<Snapper> m_snapper;
    DockFinder::Dock m_dock;
};

}

zbase::tv_stdptr<IKMouseLocalUil> createAdjustTool(AbstractLayerControl *control)
{
    return zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<AdjustTool>::create(control));
}

zbase::tv_stdptr<IKMouseLocalUil> createLineEndTool(AbstractLayerControl *control)
{
    return zbase::adoptPtr<IKMouseLocalUil>(zbase::KComObject<LineEndTool>::create(control));
}
