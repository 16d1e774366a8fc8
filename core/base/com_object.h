#pragma once
// Counting templates: they turn a class with interfaces into an object that lives as long as it is referenced.
#include "core/base/unknown.h"

#include <atomic>
#include <new>
#include <type_traits>
#include <utility>

namespace zbase {

/// Live counted objects of the process. A test that ends with another number than it began with has leaked.
int32_t moduleLockIncrement();
int32_t moduleLockDecrement();
int32_t moduleLockCount();

/// References taken and given back while an object dies must never reach zero again.
constexpr int32_t DyingCount = 0x7FFFFFFF;

namespace detail {
template <class T, class = void>
struct HasFinalConstruct : std::false_type { };
template <class T>
struct HasFinalConstruct<T, std::void_t<decltype(std::declval<T &>().zimpFinalConstruct())>> : std::true_type { };
template <class T, class = void>
struct HasFinalRelease : std::false_type { };
template <class T>
struct HasFinalRelease<T, std::void_t<decltype(std::declval<T &>().zimpFinalRelease())>> : std::true_type { };
template <class T, class = void>
struct HasObjectTree : std::false_type { };
template <class T>
struct HasObjectTree<T, std::void_t<decltype(std::declval<T &>().leaveObjectTree())>> : std::true_type { };
}

struct KMultiThreadModel {
    using Count = std::atomic<int32_t>;
};

/// The final, counted form of implementation T. Made by create(), with one reference for the maker.
/// T may declare zimpFinalConstruct() and zimpFinalRelease(), and leaveObjectTree() when it hangs in one:
/// all run while the object is still whole.
template <class T, class Model = KMultiThreadModel>
class KComObject final : public T {
public:
    template <class... Arguments>
    static KComObject *create(Arguments &&...arguments)
    {
        auto *object = new (std::nothrow) KComObject(std::forward<Arguments>(arguments)...);
        if constexpr (detail::HasFinalConstruct<T>::value) {
            if (object)
                object->zimpFinalConstruct();
        }
        return object;
    }

    uint32_t AddRef() override { return static_cast<uint32_t>(++m_count); }

    uint32_t Release() override
    {
        const int32_t left = --m_count;
        if (left != 0)
            return static_cast<uint32_t>(left);
        m_count = DyingCount;
        if constexpr (detail::HasObjectTree<T>::value)
            this->leaveObjectTree();
        if constexpr (detail::HasFinalRelease<T>::value)
            this->zimpFinalRelease();
        delete this;
        return 0;
    }

private:
    template <class... Arguments>
    explicit KComObject(Arguments &&...arguments)
        : T(std::forward<Arguments>(arguments)...)
    {
        moduleLockIncrement();
    }
    ~KComObject() { moduleLockDecrement(); }

    typename Model::Count m_count { 1 };
};

/// Interface I with a count of its own, starting at 1; for small objects without a map.
template <class I, class Model = KMultiThreadModel>
class KUnknown : public I {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        if (id != iidOf<I>() && id != iidOf<IUnknown>())
            return E_NOINTERFACE;
        *out = static_cast<I *>(this);
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return static_cast<uint32_t>(++m_count); }
    uint32_t Release() override
    {
        const int32_t left = --m_count;
        if (left != 0)
            return static_cast<uint32_t>(left);
        m_count = DyingCount;
        delete this;
        return 0;
    }
    virtual ~KUnknown() = default;

private:
    typename Model::Count m_count { 1 };
};

/// A plain count from 1 for objects of one thread. Release answers the count after the decrement.
template <class T>
class KCountObject : public T {
public:
    using T::T;
    uint32_t AddRef() { return static_cast<uint32_t>(++m_count); }
    uint32_t Release()
    {
        const int32_t left = --m_count;
        if (left != 0)
            return static_cast<uint32_t>(left);
        m_count = DyingCount;
        delete this;
        return 0;
    }

protected:
    virtual ~KCountObject() = default;

private:
    int32_t m_count = 1;
};

/// Not counted: its owner decides how long it lives.
template <class I>
class KNonAddRefReleaseUnknown : public I {
public:
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }
};

/// Not counted and without further interfaces.
template <class I>
class KFakeUnknown : public KNonAddRefReleaseUnknown<I> {
public:
    HRESULT QueryInterface(const GUID &, void **out) override
    {
        if (out)
            *out = nullptr;
        return E_NOTIMPL;
    }
};

}
