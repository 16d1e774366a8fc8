#pragma once
// Work on one shape that goes on over several drags: cropping a picture, editing the points of an outline, turning.
#include "core/base/ptr.h"
#include "core/drawing/shape.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/uil_base.h"
#include "core/layer/msg_handler.h"

#include <QTimer>

namespace drawing {

class ShapeVisual;

/// Takes the pointer over its shape. A click elsewhere, Escape, Enter or another selection ends it. Every drag is one
/// undo step. Lengths are twips of the shape's own coordinates, so turns and flips don't matter.
class ShapeMode : public KMsgHandler<IKMsgHandler>, public KUilBase, public IRubberDrawer {
public:
    ShapeMode(ShapeTreeControl *control, AbstractShape *shape);
    ~ShapeMode() override;

    virtual ShapeModeKind kind() const = 0;
    AbstractShape *shape() const { return m_shape.get(); }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

    bool HitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF point) override;
    void OnSelectionChange() override;
    void OnModelRemoved(AbstractModel *model) override;
    void OnLeaveUIL() override { end(); }
    HRESULT OnPaint(zpt::PainterExt *painter, paintRecord *record) override;
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnCommand(const GUID *group, ULONG id, ULONG option, void *arguments) override;
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    void calcUilDirtyRect(QRectF *out) override;
    HRESULT draw(zpt::PainterExt *painter) override;

    /// Something else is selected. It still goes on when its shape is selected again at once.
    bool isLeaving() const { return m_otherSelected.isActive(); }

    /// Right after it was made.
    void begin() { read(); }
    /// Takes the mode off its control.
    void end();

protected:
    /// What a press there would take hold of: any number, or None.
    static constexpr int None = -1;
    virtual int grabAt(const QPointF &point) = 0;
    virtual int cursorFor(int grab) const = 0;
    virtual void beginDrag(int grab, const QPointF &from, ZAV_ShiftState shift) = 0;
    virtual void drag(const QPointF &point, ZAV_ShiftState shift) = 0;
    /// Writes the result; the painter's and the model's state are the same afterwards.
    virtual HRESULT apply() = 0;
    /// Back to what the shape says.
    virtual void read() = 0;
    virtual void paint(zpt::PainterExt *painter) = 0;
    /// What paint may cover.
    virtual QRectF area() const = 0;
    virtual const WCHAR *stepName() const = 0;

    /// Commands of the menu for what was clicked with the right button.
    enum MenuCommand : ULONG {
        OpenPath = 41063,
        ClosePath,
        AddPoint,
        DeleteSegment,
        SegmentType,
        ExitEditPoints,
        DeletePoint,
        PointType
    };
    virtual const WCHAR *menuFor(int grab) const { return nullptr; }
    virtual bool isChecked(ULONG command, int grab) const { return false; }
    virtual bool isOffered(ULONG command, int grab) const { return true; }
    /// The point that was pressed last, which Delete means; None when there is none.
    virtual int lastPoint() const { return None; }
    /// Changes what apply() writes. False when nothing came of it.
    virtual bool run(ULONG command, int grab, const QPointF &at) { return false; }

    ShapeVisual *visual() const;
    /// A length that stays the same on the screen.
    double onScreen(double twips) const;
    /// Gives the shape the place that a rectangle of its present coordinates has.
    void place(const QRectF &own);

private:
    QPointF own(double x, double y) const;
    QRectF shown() const;
    void repaint() const;
    void stopDrag();

    ObjectRef<AbstractShape> m_shape;
    QRectF m_painted; ///< twips of the drawing
    int m_grab = None, m_menuGrab = None;
    QPointF m_menuAt;
    bool m_dragging = false;
    QTimer m_otherSelected; ///< tells when all is selected that shall be
};

zbase::tv_stdptr<ShapeMode> createCropMode(ShapeTreeControl *control, AbstractShape *picture);
zbase::tv_stdptr<ShapeMode> createPointsMode(ShapeTreeControl *control, AbstractShape *shape);
zbase::tv_stdptr<ShapeMode> createRotateMode(ShapeTreeControl *control, AbstractShape *shape);

}
