#pragma once
// What scripts can do with one shape and with several: the two interfaces share nearly all members.
#include "core/drawing/shape.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/formats/format_object.h"

#include <type_traits>

/// A range is a collection of its shapes.
template <class I>
using ShapeFaceBase =
    std::conditional_t<std::is_same_v<I, vynoldapi::ShapeRange>, KMadeItems<vynoldapi::ShapeRange>, KCoreObject<I>>;

/// Members of I, which is vynoldapi::Shape or ShapeRange, over a list of shapes. Getters answer what all have in common
/// or the mixed value; each change is one undo step for all of them. Shapes that were deleted meanwhile are passed over;
/// when none is left, everything fails.
template <class I>
class KShapeFace : public ShapeFaceBase<I> {
public:
    void init(IKCoreObject *parent, IKShapeRange *range);
    IKShapeRange *range() const { return m_range.get(); }
    /// Those that still exist.
    QList<drawing::AbstractShape *> shapes() const;
    IKDocument *document() const;
    BOOL IsObjectValid() override { return std::is_same_v<I, vynoldapi::ShapeRange> || document(); }

    MEMBERS_OF_ZavShapeFace
    MEMBERS_OF_ShapeFace

protected:
    static constexpr bool IsRange = std::is_same_v<I, vynoldapi::ShapeRange>;
    static constexpr const char *ApiName = "Shape";

    /// Null unless this stands for one shape that still exists.
    drawing::AbstractShape *single() const;
    HRESULT queryRange(void **out);
    template <class T, class Get>
    HRESULT common(T *result, Get &&get) const;
    /// change: HRESULT (AbstractShape *), S_FALSE when it has nothing to do.
    template <class Change, class... Arguments>
    HRESULT changeEach(const char *method, Change &&change, const Arguments &...arguments);
    /// change: HRESULT (const QList<AbstractShape *> &).
    template <class Change, class... Arguments>
    HRESULT changeAll(const char *method, Change &&change, const Arguments &...arguments);

    /// For members that only one shape can answer. make: HRESULT (AbstractShape *, Object **).
    template <class Object, class Make>
    HRESULT ofSingle(Object **result, Make &&make);

private:
    template <class T>
    HRESULT text(BSTR *result, T &&get) const;
    template <class Test>
    HRESULT someShape(oldapi::ZavTriState *result, Test &&test) const;

    zbase::tv_stdptr<IKShapeRange> m_range;
};

template <class I>
template <class T, class Get>
HRESULT KShapeFace<I>::common(T *result, Get &&get) const
{
    const QList<drawing::AbstractShape *> all = shapes();
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = T(get(all.first()));
    for (int i = 1; i < all.size(); ++i) {
        if (!sameFormat(*result, T(get(all[i])))) {
            *result = mixedValue<T>();
            return std::is_floating_point_v<T> ? S_FALSE : S_OK;
        }
    }
    return S_OK;
}

template <class I>
template <class Change, class... Arguments>
HRESULT KShapeFace<I>::changeAll(const char *method, Change &&change, const Arguments &...arguments)
{
    const QList<drawing::AbstractShape *> all = shapes();
    return apiCall(
        this, all.isEmpty() ? nullptr : documentOf(all.first()), { ApiName, method }, [&] { return change(all); },
        arguments...);
}

template <class I>
template <class Change, class... Arguments>
HRESULT KShapeFace<I>::changeEach(const char *method, Change &&change, const Arguments &...arguments)
{
    return changeAll(
        method,
        [&](const QList<drawing::AbstractShape *> &all) {
            HRESULT result = S_FALSE;
            for (drawing::AbstractShape *shape : all) {
                const HRESULT hr = change(shape);
                if (FAILED(hr))
                    return hr;
                result = hr == S_OK ? S_OK : result;
            }
            return result;
        },
        arguments...);
}

template <class I>
template <class Object, class Make>
HRESULT KShapeFace<I>::ofSingle(Object **result, Make &&make)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    drawing::AbstractShape *shape = single();
    return shape ? make(shape, result) : E_FAIL;
}
