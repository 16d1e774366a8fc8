#pragma once
#include "core/api/shape_formats.h"
#include "core/base/core_object.h"

/// What other programs ask of a shape without knowing its whole interface.
class KVynShapeExtend : public KCoreObject<oldapi::ShapeEx> {
    Z_MAP_BEGIN(KVynShapeExtend)
    Z_ITEM(oldapi::ShapeEx)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// The shape may be null; then everything fails.
    void init(IKCoreObject *parent, oldapi::ZavShape *shape);

    MEMBERS_OF_ShapeEx

private:
    zbase::tv_stdptr<oldapi::ZavShape> m_shape;
};
