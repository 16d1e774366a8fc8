#pragma once
#include "core/drawing/shape.h"

#include <QRectF>

namespace drawing {

/// Shapes that move as one. Its children's places are in a space of their own, which is stretched to the group.
/// Most of the time the child space equals the group's rectangle.
class GroupShape : public AbstractShape, public IKShapeContainer, public IKShapeRange, public IKGroupOp {
public:
    int getModelType() const override;
    bool isGroupShape() const override { return true; }

    /// Shapes only; bottom first.
    int childCount() const;
    /// Null out of range.
    AbstractShape *childAt(int index) const;
    /// The shape with that id in this group or in groups inside; null when there is none.
    AbstractShape *find(unsigned id) const;
    /// Laid out by an old program, as its file said.
    bool hasDiagram() const override;
    /// They are plain shapes from now on.
    void forgetDiagram();
    /// How the reader of old files marks such a group: its extension list.
    static const char OldDiagramMark[];

    /// EMU. Without a child space of its own, a group answers its own place.
    QPointF childOffset() const;
    QSizeF childExtents() const;
    void setChildOffset(const QPointF &offset);
    void setChildExtents(const QSizeF &extents);
    /// Sets the child space to the box around the children, and the group's place to where that was.
    void fitToChildren();

    bool canRotate() const override;
    void OnThemeChange() override;
    int canEditPoint() const override { return 2; }

    uint32_t AddRef() override { return AbstractShape::AddRef(); }
    uint32_t Release() override { return AbstractShape::Release(); }
    HRESULT QueryInterface(const GUID &id, void **out) override { return AbstractShape::QueryInterface(id, out); }
    HRESULT GetShapeCount(LONG *out) override;
    HRESULT GetShapeByIndex(LONG index, IKShape **out) override;
    HRESULT AddShape(IKShape *shape) override;
    HRESULT RemoveShape(IKShape *shape) override;
    HRESULT GetDgmType(int *out) override;
    HRESULT Lock() override;
    HRESULT UnLock() override;
    HRESULT GetShapeByID(LONG id, IKShape **out) override;
    /// A group's children are no list that could be filled: fails.
    HRESULT AddShape(IKShape *shape, LONG position, LONG reserved) override;
    HRESULT Reset() override;
    HRESULT GetCommonProperty(uint32_t id, ZVALUE *out) override;
    HRESULT SetCommonProperty(uint32_t id, ZVALUE value) override;

protected:
    bool queryFace(const GUID &id, void **out) override;
};

/// A child's rectangle after its group was stretched, about the child's centre. A child that lies on its side (within 45
/// degrees of a quarter turn) takes the factors the other way round.
QRectF calcSubShapeGeometry(const QRectF &rect, double scaleX, double scaleY, Angle rotation);

}
