#pragma once
#include "core/drawing/group_shape.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/shapes.h"

/// The members of a group as they are at the moment; those of groups inside it stand in their place.
class KApiGroupShapes : public KNumberedItems<vynoldapi::GroupShapes> {
    Z_MAP_BEGIN(KApiGroupShapes)
    Z_ITEM(vynoldapi::GroupShapes)
    Z_ITEM(oldapi::ZavGroupShapes)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, drawing::GroupShape *group);
    Z_GETTER(int32_t, Count)
    MEMBERS_OF_GroupShapes
    HRESULT _Item(int32_t index, oldapi::ZavShape **result) override;
    HRESULT _Range(VARIANT index, oldapi::ZavShapeRange **result) override;

private:
    QList<drawing::AbstractShape *> members() const;
    ObjectRef<drawing::GroupShape> m_group;
};
