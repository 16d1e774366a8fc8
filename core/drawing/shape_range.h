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

/// What getter answers for all shapes. S_FALSE and an invalid value when they differ.
template <class Getter>
HRESULT commonValue(const QList<drawing::AbstractShape *> &shapes, QVariant &value, Getter &&getter)
{
    value = {};
    if (shapes.isEmpty())
        return E_FAIL;
    for (int i = 0; i < shapes.size(); ++i) {
        QVariant own;
        const HRESULT hr = getter(shapes[i], own);
        if (FAILED(hr)) {
            value = {};
            return hr;
        }
        if (i && own != value) {
            value = {};
            return S_FALSE;
        }
        value = own;
    }
    return S_OK;
}

HRESULT _GetCommonProperty(
    IKShapeRange *range, HRESULT (*getter)(drawing::AbstractShape *, QVariant &), QVariant &value, int mode);
/// Stops at the first failure.
HRESULT _SetCommonProperty(IKShapeRange *range, HRESULT (*setter)(drawing::AbstractShape *, const QVariant &),
    const QVariant &value, int mode);

// For accessors that are objects: impOf finds the one for a shape, such as Imp_Helper::GetFillFormatImp.
template <class Imp>
HRESULT _GetCommonProperty(IKShapeRange *range, Imp *(*impOf)(drawing::AbstractShape *),
    HRESULT (Imp::*getter)(drawing::AbstractShape *, QVariant &), QVariant &value, int mode)
{
    QList<drawing::AbstractShape *> shapes;
    const HRESULT hr = _gatherShapes(range, mode, shapes);
    return FAILED(hr) ? hr : commonValue(shapes, value, [&](drawing::AbstractShape *shape, QVariant &own) {
        return (impOf(shape)->*getter)(shape, own);
    });
}
template <class Imp>
HRESULT _SetCommonProperty(IKShapeRange *range, Imp *(*impOf)(drawing::AbstractShape *),
    HRESULT (Imp::*setter)(drawing::AbstractShape *, const QVariant &), const QVariant &value, int mode)
{
    QList<drawing::AbstractShape *> shapes;
    HRESULT hr = _gatherShapes(range, mode, shapes);
    for (int i = 0; i < shapes.size() && SUCCEEDED(hr); ++i)
        hr = (impOf(shapes[i])->*setter)(shapes[i], value);
    return hr;
}
