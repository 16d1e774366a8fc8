/*
 * Keeps the children of a group in a space of their own, which is stretched onto the group's
 * rectangle. While no child space is set, the getters answer the group's own place, so stored and
 * shown coordinates agree. When children move, fitToChildren changes both rectangles together, so
 * that nothing seems to shift. The interface methods check their arguments and then work through
 * childAt, find and the tree's own calls.
 */
#include "core/drawing/group_shape.h"

#include "core/drawing/known_shapes.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/layer/layer.h"

#include <QTransform>

#include <cmath>

namespace drawing {

namespace {

/// Within 45 degrees of a quarter turn, a shape's width runs along the page's height.
bool liesOnSide(Angle rotation)
{
    // Sign and half turns don't count: -90 and 270 both come to 90 and lie on their side, while
    // 315 comes to 135 and doesn't.
    const double degrees = std::fmod(std::fabs(rotation.degree()), 180);
    return degrees >= 45 && degrees < 135;
}

QRectF aboutCenter(const QPointF &center, const QSizeF &size)
{
    return { center - QPointF(size.width(), size.height()) / 2, size };
}

/// The box that a child takes in its group.
QRectF boxOf(const AbstractShape &shape)
{
    // The rectangle is stored unturned: a shape of 100 by 40 with a quarter turn covers 40 by 100
    // about the same centre.
    const QRectF rect = shape.transform2D()->rect();
    return liesOnSide(shape.rotation()) ? aboutCenter(rect.center(), rect.size().transposed()) : rect;
}

}

int GroupShape::getModelType() const
{
    return ModelType::GroupShape;
}

int GroupShape::childCount() const
{
    return getChildCount();
}

AbstractShape *GroupShape::childAt(int index) const
{
    return dynamic_cast<AbstractShape *>(getChild(index));
}

AbstractShape *GroupShape::find(unsigned id) const
{
    ShapeTree *tree = shapeTree();
    const auto *known = tree ? dynamic_cast<const KnownShapes *>(tree->getIDAllocate()) : nullptr;
    if (known && known->pool()->isFree(id)) // all shapes of a tree keep theirs
        return nullptr;
    AbstractShape *shape = known ? known->find(id) : nullptr;
    for (const AbstractModel *at = shape; at; at = at->getParent()) {
        if (at == this)
            return shape == this ? nullptr : shape;
        if (at == tree) // it lies elsewhere, and no other has its id
            return nullptr;
    }
    // The slow way, for when the register is missing, has no such shape, or gave one with neither
    // this group nor the tree above it. A child is asked before what it holds.
    for (int i = 0; i < childCount(); ++i) {
        AbstractShape *child = childAt(i);
        if (!child)
            continue;
        if (child->id() == id)
            return child;
        const auto *group = dynamic_cast<const GroupShape *>(child);
        if (AbstractShape *found = group ? group->find(id) : nullptr)
            return found;
    }
    return nullptr;
}

const char GroupShape::OldDiagramMark[] = "<p:extLst><p:ext uri=\"{6D2F0B1C-41E5-4E0C-9C53-5B8E0A7D9F24}\">"
                                          "<d:diagram xmlns:d=\"urn:vyn:old-diagram\"/></p:ext></p:extLst>";
static const QString s_owner = QStringLiteral("grpSp"), s_list = QStringLiteral("extLst");

bool GroupShape::hasDiagram() const
{
    const zav::RawParts::Part *list = rawParts().isEmpty() ? nullptr : rawParts().find(s_owner, s_list);
    return list && list->bytes->read().contains("urn:vyn:old-diagram");
}

void GroupShape::forgetDiagram()
{
    zav::RawParts raw = rawParts();
    raw.remove(s_owner, s_list);
    setRawParts(raw);
}

QPointF GroupShape::childOffset() const
{
    const auto &space = data().rare.get().childSpace;
    return space ? space->topLeft() : offset();
}

QSizeF GroupShape::childExtents() const
{
    const auto &space = data().rare.get().childSpace;
    return space ? space->size() : extents();
}

void GroupShape::setChildOffset(const QPointF &offset)
{
    // Read before the edit: without a child space, the group's own size is taken over. From then
    // on the space no longer follows the group.
    const QSizeF size = childExtents();
    edit(ChangeHint::Anchor).rare.edit().childSpace = QRectF(offset, size);
}

void GroupShape::setChildExtents(const QSizeF &extents)
{
    const QPointF offset = childOffset();
    edit(ChangeHint::Anchor).rare.edit().childSpace = QRectF(offset, extents);
}

void GroupShape::fitToChildren()
{
    if (hasSmartArt())
        return; // its frame is the room that its layout has, wherever people move single shapes
    QRectF box;
    for (int i = 0; i < childCount(); ++i) {
        if (const AbstractShape *child = childAt(i))
            box = box.isNull() ? boxOf(*child) : box.united(boxOf(*child));
    }
    // No children, or only ones without width and height.
    if (box.isNull())
        return;
    // Taken before the group is moved, because without a child space these two answer the place
    // that is about to change.
    const QRectF space(childOffset(), childExtents());
    // An empty space would mean dividing by zero, so the group takes the box as it is, at a scale
    // of 1.
    if (!hasExtents() || space.isEmpty()) {
        setOffset(box.topLeft());
        setExtents(box.size());
    } else {
        // The children stay where they are seen: the new box goes through the old space, flips and turn.
        const QRectF place = transform2D()->rect();
        const double scaleX = place.width() / space.width(), scaleY = place.height() / space.height();
        // The steps take effect from the last to the first. With a space of 100x100 at 0,0, a
        // place of 200x200 at 0,0 and a box of 100x100 at 50,0, the box's centre 100,50 goes to
        // 200,100, and the group becomes 200x200 at 100,0. With a quarter turn the centre goes to
        // 100,200.
        QTransform seen;
        seen.translate(place.center().x(), place.center().y());
        seen.rotate(rotation().degree());
        seen.scale(horizontalFlipped() ? -scaleX : scaleX, verticalFlipped() ? -scaleY : scaleY);
        seen.translate(-space.center().x(), -space.center().y());
        const QSizeF size(box.width() * scaleX, box.height() * scaleY);
        // Only the centre is mapped: the rectangle is stored unturned, and the group turns about
        // its own centre.
        setOffset(aboutCenter(seen.map(box.center()), size).topLeft());
        setExtents(size);
    }
    edit(ChangeHint::Anchor).rare.edit().childSpace = box;
}

bool GroupShape::canRotate() const
{
    for (int i = 0; i < childCount(); ++i) {
        const AbstractShape *child = childAt(i);
        if (child && !child->canRotate())
            return false;
    }
    return AbstractShape::canRotate();
}

void GroupShape::OnThemeChange()
{
    for (int i = 0; i < childCount(); ++i) {
        if (AbstractShape *child = childAt(i))
            child->OnThemeChange();
    }
    AbstractShape::OnThemeChange();
}

bool GroupShape::queryFace(const GUID &id, void **out)
{
    // Each cast gives the address of that base, which a void pointer can't correct later. An
    // unknown id leaves *out alone, so it must come in as null for the answer to be false.
    if (id == iidOf<IKShapeContainer>())
        *out = static_cast<IKShapeContainer *>(this);
    else if (id == iidOf<IKShapeRange>())
        *out = static_cast<IKShapeRange *>(this);
    else if (id == iidOf<IKGroupOp>())
        *out = static_cast<IKGroupOp *>(this);
    return *out;
}

HRESULT GroupShape::GetShapeCount(LONG *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = childCount();
    return S_OK;
}

HRESULT GroupShape::GetShapeByIndex(LONG index, IKShape **out)
{
    if (!out)
        return E_INVALIDARG;
    AbstractShape *shape = childAt(index);
    *out = shape;
    if (!shape)
        return E_INVALIDARG;
    // This reference belongs to the caller, who has to release it.
    shape->incRef();
    return S_OK;
}

HRESULT GroupShape::AddShape(IKShape *shape)
{
    AbstractShape *core = shapeOf(shape);
    // A shape that holds this group can't go into it, or the parents would form a ring.
    if (!core || core->isAncestorOf(this))
        return E_INVALIDARG;
    addChild(core);
    return S_OK;
}

HRESULT GroupShape::RemoveShape(IKShape *shape)
{
    AbstractShape *core = shapeOf(shape);
    if (!core || core->getParent() != this)
        return E_INVALIDARG;
    removeChild(core);
    return S_OK;
}

HRESULT GroupShape::GetDgmType(int *out)
{
    if (!out || !hasDiagram())
        return E_FAIL;
    *out = 1;
    return S_OK;
}

HRESULT GroupShape::Lock()
{
    // The transaction is that of the whole layer, so each Lock needs its UnLock.
    AbstractLayer *layer = getLayer();
    if (layer)
        layer->lockTransaction();
    return layer ? S_OK : E_FAIL;
}

HRESULT GroupShape::UnLock()
{
    AbstractLayer *layer = getLayer();
    if (layer)
        layer->unlockTransaction();
    return layer ? S_OK : E_FAIL;
}

HRESULT GroupShape::GetShapeByID(LONG id, IKShape **out)
{
    if (!out)
        return E_INVALIDARG;
    // Ids below 1 are sorted out before the cast, which would turn -1 into 4294967295.
    AbstractShape *shape = id > 0 ? find(unsigned(id)) : nullptr;
    *out = shape;
    if (!shape)
        return E_FAIL;
    shape->incRef();
    return S_OK;
}

HRESULT GroupShape::AddShape(IKShape *, LONG, LONG)
{
    return E_NOTIMPL;
}

HRESULT GroupShape::Reset()
{
    return E_NOTIMPL;
}

HRESULT GroupShape::GetCommonProperty(uint32_t id, ZVALUE *out)
{
    return commonProperty(this, id, out);
}

HRESULT GroupShape::SetCommonProperty(uint32_t id, ZVALUE value)
{
    return setCommonProperty(this, id, value);
}

QRectF calcSubShapeGeometry(const QRectF &rect, double scaleX, double scaleY, Angle rotation)
{
    // The factors belong to the page, the rectangle to the unturned shape. With factors 2 and 1, a
    // shape of 100 by 40 on its side becomes 100 by 80, which is seen as twice as wide.
    if (liesOnSide(rotation))
        std::swap(scaleX, scaleY);
    return aboutCenter(rect.center(), { rect.width() * scaleX, rect.height() * scaleY });
}

}
