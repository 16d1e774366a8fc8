#pragma once
// What all format objects share: reading what their objects have in common, and changing all of them in one step.
#include "core/api/enums.h"
#include "core/base/core_object.h"
#include "core/base/units.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/tri_state.h"
#include "core/drawing/format_item.h"

#include <type_traits>

/// "The objects differ", as getters answer it together with S_FALSE.
template <class T>
constexpr T mixedValue()
{
    return std::is_floating_point_v<T> ? T(9999999) : T(-2);
}

/// What scripts are told of a look at several things.
template <class T>
HRESULT codeOf(bool isThere, const Common<T> &common)
{
    return !isThere ? E_FAIL : common.mixed ? S_FALSE : S_OK;
}

template <class I>
class KFormatObject : public KCoreObject<I> {
public:
    void init(IKCoreObject *parent, FormatTargetPtr target)
    {
        m_target = std::move(target);
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    const FormatTargetPtr &target() const { return m_target; }

protected:
    /// Undo steps and macros call it so.
    virtual const char *apiName() const = 0;

    /// Effects and scenes cover a group as a whole, a fill only when it has one.
    template <class Part>
    static constexpr FormatReach reachOf()
    {
        constexpr bool ofMembers = std::is_same_v<Part, drawing::Outline> || std::is_same_v<Part, drawing::Shape3D>;
        return ofMembers                            ? FormatReach::Members
            : std::is_same_v<Part, drawing::Fill> ? FormatReach::Owners
                                                    : FormatReach::AsSelected;
    }

    /// Numbers have no value that can't be one.
    template <class T>
    static constexpr T mixed()
    {
        return std::is_floating_point_v<T> ? T(0) : T(-2);
    }

    /// What all objects answer. get: T (FormatItem &). mixed: what goes with S_FALSE when they differ.
    template <class T, class Get>
    HRESULT common(FormatReach reach, T *result, Get &&get, T mixed = KFormatObject::mixed<T>())
    {
        if (!result)
            return E_INVALIDARG;
        Common<T> common;
        const HRESULT hr = codeOf(isAlive() && commonOf(*m_target, reach, &common, get), common);
        if (SUCCEEDED(hr))
            *result = common.mixed ? mixed : common.value;
        return hr;
    }
    /// The same for members of one part of the look. get: (const Part &).
    template <class Part, class T, class Get>
    HRESULT read(T *result, Get &&get, T mixed = KFormatObject::mixed<T>())
    {
        return common(
            reachOf<Part>(), result,
            [&](FormatItem &item) { return T(get(partOf(item, static_cast<const Part *>(nullptr)))); }, mixed);
    }
    /// The whole part. When the objects differ, that of the first one with S_FALSE.
    template <class Part>
    HRESULT readPart(Part *result)
    {
        if (!result)
            return E_INVALIDARG;
        Common<Part> common;
        const bool isThere = isAlive() && commonOf(*m_target, reachOf<Part>(), &common, [&](FormatItem &item) { return partOf(item, result); });
        if (common.count)
            *result = common.value;
        return codeOf(isThere, common);
    }

    /// change: as for changeAll. One undo step for all objects.
    template <class Change, class... Arguments>
    HRESULT changeItems(FormatReach reach, const char *method, Change &&change, const Arguments &...arguments)
    {
        return apiCall(
            this, documentOf(m_target->owner()), { apiName(), method },
            [&] { return changeAll(*m_target, reach, change) ? S_OK : E_FAIL; }, arguments...);
    }
    /// change: (Part &), which starts as what shows.
    template <class Part, class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments)
    {
        return changeItems(
            reachOf<Part>(), method,
            [&](FormatItem &item) {
                Part part = startOf(item, static_cast<const Part *>(nullptr));
                change(part);
                return setPart(item, part);
            },
            arguments...);
    }

    bool isAlive() const { return documentOf(m_target->owner()); }

    FormatTargetPtr m_target;
};

/// A new format object with one reference for the caller.
template <class Object, class I>
HRESULT createFormat(IKCoreObject *parent, const FormatTargetPtr &target, I **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, target);
    *out = object;
    return S_OK;
}
