#pragma once
// What the tools that drag shapes have in common: the band that shows the result, Escape, one undo step on release.
#include "core/edit/uil_base.h"
#include "core/layer/msg_handler.h"

#include <QList>
#include <QRectF>
#include <QTransform>

namespace drawing {
class ShapeVisual;
}

/// Starts with a drag from the hit code it is bound to. The model stays as it is until the button is released.
class DragTool : public KMouseLocalUil, public KUilBase {
public:
    explicit DragTool(AbstractLayerControl *control);
    ~DragTool() override;

    HRESULT StartFromHit(const ZAV_HitTest &hit, ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    void OnLeaveUIL() override;

protected:
    /// False: nothing here can be dragged.
    virtual bool begin(const ZAV_HitTest &hit) = 0;
    /// Scripts and other windows may delete what is being dragged: false ends the drag.
    virtual bool isAlive() const { return true; }
    /// The pointer is here now; twips of the drawing.
    virtual void update(const QPointF &point, ZAV_ShiftState shift) = 0;
    /// Draws the result; the painter stands in twips of the drawing.
    virtual void draw(zpt::PainterExt *painter) = 0;
    /// What draw covers, in twips of the drawing; null: anything.
    virtual QRectF drawnArea() const { return {}; }
    /// Writes the result into the model, inside of an undo step. S_FALSE: nothing changed, no step.
    virtual HRESULT apply(ZAV_ShiftState shift) = 0;
    virtual const WCHAR *stepName() const = 0;
    /// Dragged shapes may go on to other windows.
    virtual bool leavesView() const { return false; }
    virtual void ended() { }

    QPointF m_from; ///< where the button was pressed

private:
    class Band;
    bool goesOn();
    void cancel();
    void finish();
    bool dragOut();

    zbase::tv_stdptr<Band> m_band;
    bool m_active = false;
    bool m_dirty = false;
    ZAV_ShiftState m_keys = 0; ///< while the pointer rests
};

/// A dragged shape, painted half transparent, as it would lie after the drag. `toDrawing` leads from the shape's own
/// coordinates, in which it has the rectangle `rect`.
void drawGhost(zpt::PainterExt *painter, drawing::ShapeVisual *visual, const QRectF &rect, const QTransform &toDrawing);
/// Where a shape may be painted in the drawing, effects included.
QRectF ghostArea(const drawing::ShapeVisual *visual, const QRectF &rect, const QTransform &toDrawing);
