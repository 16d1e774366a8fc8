/*
 * Offers the shapes inside a group to scripts as a numbered collection. Nothing is cached: Count,
 * Item and Range gather the leaves afresh through members(), so a number refers to the group as it
 * is during that call. Objects handed out get the collection's own parent as their parent, not the
 * collection. The overloads with the older types call Item and Range and pass the pointer on as
 * its base type.
 */
#include "vyn/automation/shapes/range/group_shapes.h"

#include "core/base/variant.h"
#include "core/drawing/shape_range.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/automation/shapes/shape_lookup.h"
#include "vyn/automation/shapes/shape_objects.h"

using namespace drawing;

void KApiGroupShapes::init(IKCoreObject *parent, GroupShape *group)
{
    m_group = group;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// A group that no longer belongs to a document gives an empty list instead of being walked.
// get_Count tests the same condition itself, so that it can answer E_FAIL rather than a count of
// 0.
QList<AbstractShape *> KApiGroupShapes::members() const
{
    QList<AbstractShape *> members;
    if (documentOf(m_group.get()))
        _gatherShapes(m_group.get(), GatherLeaves, members);
    return members;
}

HRESULT KApiGroupShapes::get_Count(int32_t *result)
{
    if (!result || !documentOf(m_group.get()))
        return result ? E_FAIL : E_INVALIDARG;
    *result = members().size();
    return S_OK;
}

HRESULT KApiGroupShapes::Item(VARIANT index, vynoldapi::Shape **result)
{
    AbstractShape *shape = findShape(members(), index);
    return result && shape ? createZavShape(GetParent(), shape, result) : E_INVALIDARG;
}

HRESULT KApiGroupShapes::Range(VARIANT index, vynoldapi::ShapeRange **result)
{
    QList<AbstractShape *> found;
    const HRESULT hr = result ? findShapes(members(), index, &found) : E_INVALIDARG;
    return FAILED(hr) ? hr : createShapeRangeObject(GetParent(), rangeOf(found).get(), result);
}

// A null result is passed on as null, so that Item itself rejects it. Otherwise the local pointer
// starts as null, and a failed lookup overwrites the caller's variable with null.
HRESULT KApiGroupShapes::_Item(int32_t index, oldapi::ZavShape **result)
{
    vynoldapi::Shape *shape = nullptr;
    const HRESULT hr = Item(KVariant(index), result ? &shape : nullptr);
    if (result)
        *result = shape;
    return hr;
}

HRESULT KApiGroupShapes::_Range(VARIANT index, oldapi::ZavShapeRange **result)
{
    vynoldapi::ShapeRange *range = nullptr;
    const HRESULT hr = Range(index, result ? &range : nullptr);
    if (result)
        *result = range;
    return hr;
}

HRESULT createGroupShapes(IKCoreObject *parent, GroupShape *group, vynoldapi::GroupShapes **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KApiGroupShapes>::create();
    object->init(parent, group);
    *out = object;
    return S_OK;
}
