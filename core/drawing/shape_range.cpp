/*
 * Keeps an ordered list of shapes alive and reads or writes one property across a whole range. The
 * property functions work on any IKShapeRange: they first flatten it with _gatherShapes, which
 * walks into groups as the mode demands, and then ask the shapes one by one. The gathered pointers
 * are borrowed, so the range must go on holding its shapes while they are in use.
 */
#include "core/drawing/shape_range.h"

#include "core/drawing/group_shape.h"

#include <algorithm>

namespace drawing {

HRESULT ShapeRange::GetShapeCount(LONG *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = LONG(m_shapes.size());
    return S_OK;
}

// Hands out a reference that the caller must release. Out of range, the output is null.
HRESULT ShapeRange::GetShapeByIndex(LONG index, IKShape **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (index < 0 || size_t(index) >= m_shapes.size())
        return E_INVALIDARG;
    m_shapes[size_t(index)]->incRef();
    *out = m_shapes[size_t(index)].get();
    return S_OK;
}

HRESULT ShapeRange::GetShapeByID(LONG id, IKShape **out)
{
    const auto found = std::find_if(
        m_shapes.begin(), m_shapes.end(), [id](const auto &shape) { return LONG(shape->id()) == id; });
    if (!out || found == m_shapes.end())
        return E_INVALIDARG;
    return GetShapeByIndex(LONG(found - m_shapes.begin()), out);
}

// A negative position appends, as does one equal to the count; a larger one is refused. Duplicates
// are not looked for.
HRESULT ShapeRange::AddShape(IKShape *shape, LONG position, LONG)
{
    AbstractShape *core = shapeOf(shape);
    if (!core || position > LONG(m_shapes.size()))
        return E_INVALIDARG;
    m_shapes.insert(position < 0 ? m_shapes.end() : m_shapes.begin() + position, ObjectRef<AbstractShape>(core));
    return S_OK;
}

HRESULT ShapeRange::Reset()
{
    m_shapes.clear();
    return S_OK;
}

HRESULT ShapeRange::GetCommonProperty(uint32_t id, ZVALUE *out)
{
    return commonProperty(this, id, out);
}

HRESULT ShapeRange::SetCommonProperty(uint32_t id, ZVALUE value)
{
    return setCommonProperty(this, id, value);
}

// Groups count through their leaves. An empty range fails. Values 5, 5, 7 end at the third shape
// with Mixed and S_FALSE, which SUCCEEDED also accepts, so callers must tell it from S_OK.
HRESULT commonProperty(IKShapeRange *range, uint32_t id, ZVALUE *out)
{
    QList<AbstractShape *> shapes;
    HRESULT hr = _gatherShapes(range, GatherLeaves, shapes);
    if (FAILED(hr) || !out || shapes.isEmpty())
        return E_FAIL;
    ZVALUE common = 0;
    for (int i = 0; i < shapes.size(); ++i) {
        ZVALUE value = 0;
        hr = shapes[i]->GetProperty(id, &value);
        if (FAILED(hr))
            return hr;
        if (i && value != common) {
            *out = IKShapeRange::Mixed;
            return S_FALSE;
        }
        common = value;
    }
    *out = common;
    return S_OK;
}

// Stops at the first failure, and shapes before it keep the new value. Unlike reading, writing to
// an empty range succeeds.
HRESULT setCommonProperty(IKShapeRange *range, uint32_t id, ZVALUE value)
{
    QList<AbstractShape *> shapes;
    HRESULT hr = _gatherShapes(range, GatherLeaves, shapes);
    for (int i = 0; i < shapes.size() && SUCCEEDED(hr); ++i)
        hr = shapes[i]->SetProperty(id, value);
    return hr;
}

// Puts a group before its children. For G holding H and B, with A inside H, leaves are A, B;
// members are H, A, B; all are G, H, A, B.
static void gather(AbstractShape *shape, int mode, bool isMember, QList<AbstractShape *> &shapes)
{
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    const bool wanted = mode == GatherLeaves ? !group
        : mode == GatherAsSelected           ? !isMember
        : mode == GatherMembers              ? isMember
                                             : true;
    if (wanted)
        shapes.append(shape);
    for (int i = 0; group && mode != GatherAsSelected && i < group->childCount(); ++i) {
        if (AbstractShape *child = group->childAt(i))
            gather(child, mode, true, shapes);
    }
}

}

using drawing::AbstractShape;

// Appends to the list without clearing it. Shapes the range fails to hand out are skipped.
HRESULT _gatherShapes(IKShapeRange *range, int mode, QList<AbstractShape *> &shapes)
{
    LONG count = 0;
    if (!range || mode < GatherLeaves || mode > GatherAll || FAILED(range->GetShapeCount(&count)))
        return E_INVALIDARG;
    for (LONG i = 0; i < count; ++i) {
        zbase::tv_stdptr<IKShape> shape;
        if (SUCCEEDED(range->GetShapeByIndex(i, shape.put())) && shape)
            drawing::gather(shape->coreShape(), mode, false, shapes);
    }
    return S_OK;
}
