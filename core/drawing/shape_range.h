#pragma once
#include "core/drawing/shape.h"

#include <QList>
#include <QVariant>

#include <vector>

namespace drawing {

/// A list of shapes that holds them.
class ShapeRange : public IKShapeRange {
    Z_MAP_BEGIN(ShapeRange)
    Z_ITEM(IKShapeRange)
    Z_MAP_END
public:
    virtual ~ShapeRange() = default;

    HRESULT GetShapeCount(LONG *out) override;
    HRESULT GetShapeByIndex(LONG index, IKShape **out) override;
    HRESULT GetShapeByID(LONG id, IKShape **out) override;
    HRESULT AddShape(IKShape *shape, LONG position, LONG reserved) override;
    HRESULT Reset() override;
    HRESULT GetCommonProperty(uint32_t id, ZVALUE *out) override;
    HRESULT SetCommonProperty(uint32_t id, ZVALUE value) override;

private:
    std::vector<ObjectRef<AbstractShape>> m_shapes;
};

/// The property that all shapes of a range share: shared by ranges of every kind.
HRESULT commonProperty(IKShapeRange *range, uint32_t id, ZVALUE *out);
HRESULT setCommonProperty(IKShapeRange *range, uint32_t id, ZVALUE value);

}

/// Which shapes of a range a change reaches, for a range of group G (of A and B) and shape C.
enum GatherMode : int {
    GatherLeaves = 0, ///< A, B, C
    GatherAsSelected = 1, ///< G, C
    GatherMembers = 2, ///< A, B: everything inside groups, inner groups too
    GatherAll = 3 ///< G, A, B, C
};

/// Borrowed shapes in the order of the range. Negative for an unusable range.
HRESULT _gatherShapes(IKShapeRange *range, int mode, QList<drawing::AbstractShape *> &shapes);
