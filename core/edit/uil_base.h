#pragma once
// What handlers that work on shapes share. A mix-in beside KMsgHandler.
#include "core/base/ptr.h"
#include "core/drawing/shape_face.h"
#include "core/layer/hit_test.h"
#include "core/layer/input.h"
#include "core/layer/rubber_band.h"

#include <QPointF>
#include <QRectF>

class AbstractLayerControl;
struct IKDrawingCanvas;

namespace drawing {
class ShapeTreeControl;
}

/// A named command bar as a menu, at a point of the layer. E_FAIL without such a bar.
HRESULT showPopupMenu(AbstractLayerControl *layer, double x, double y, const WCHAR *name);

class KUilBase {
public:
    virtual ~KUilBase() = default;

    /// Binds the handler to a drawing. Not owned.
    void InitShapeTreeCtrl(AbstractLayerControl *control);
    /// The handler belongs to another control, such as the slide's, and draws on this canvas.
    void InitHost(IKDrawingCanvas *canvas, AbstractLayerControl *control);
    drawing::ShapeTreeControl *getShapeTreeControl() const { return m_drawing; }

    /// What lies under the point, handles of the selection first.
    HRESULT HitTest(double x, double y, ZavHitTest *out) const;
    /// Lets what lies deeper choose the cursor: text, tables.
    bool LetChildrenSetCursor(ZAV_ShiftState shift, double x, double y) const;

    void SetCursor(int id) const;
    /// The cursor for what lies under the pointer now.
    void ResetMouseCursor(ZAV_ShiftState shift) const;
    QPointF lastPointer() const { return m_pointer; }

    /// Twips of the drawing; null means everything.
    void Invalidate(const QRectF *rect) const;

    void beginRubber(IRubberDrawer *drawer) const;
    void doRubber() const;
    void endRubber(IRubberDrawer *drawer) const;

    HRESULT ShowPopMenu(double x, double y, const WCHAR *name, int flag) const;

    void EnterMouseCapture() const;
    void LeaveMouseCapture() const;

protected:
    void setPointer(double x, double y) { m_pointer = { x, y }; }

    AbstractLayerControl *m_host = nullptr; ///< whose handlers this belongs to
    drawing::ShapeTreeControl *m_drawing = nullptr;
    IKDrawingCanvas *m_canvas = nullptr;

private:
    QPointF m_pointer;
};
