#pragma once
#include "core/base/unknown.h"

#include <utility>

namespace zbase {

/// Holds one reference on a counted object.
template <class T>
class tv_stdptr {
public:
    tv_stdptr() = default;
    tv_stdptr(std::nullptr_t) { }
    /// Takes a reference of its own.
    tv_stdptr(T *object)
        : m_object(object)
    {
        if (m_object)
            m_object->AddRef();
    }
    tv_stdptr(const tv_stdptr &other)
        : tv_stdptr(other.m_object)
    {
    }
    tv_stdptr(tv_stdptr &&other) noexcept
        : m_object(std::exchange(other.m_object, nullptr))
    {
    }
    ~tv_stdptr() { reset(); }

    tv_stdptr &operator=(tv_stdptr other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }

    T *get() const { return m_object; }
    T *operator->() const { return m_object; }
    T &operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

    void reset()
    {
        if (T *old = std::exchange(m_object, nullptr))
            old->Release();
    }
    /// For out-parameters: gives back what it held first.
    T **put()
    {
        reset();
        return &m_object;
    }
    void **putVoid() { return reinterpret_cast<void **>(put()); }
    /// Takes over the caller's reference.
    void attach(T *object)
    {
        reset();
        m_object = object;
    }
    T *detach() { return std::exchange(m_object, nullptr); }

    /// The same object by another interface, null when it has none.
    template <class I>
    tv_stdptr<I> query() const
    {
        tv_stdptr<I> answer;
        if (m_object)
            m_object->QueryInterface(iidOf<I>(), answer.putVoid());
        return answer;
    }

    friend bool operator==(const tv_stdptr &a, const tv_stdptr &b) { return a.m_object == b.m_object; }
    friend bool operator!=(const tv_stdptr &a, const tv_stdptr &b) { return a.m_object != b.m_object; }

private:
    T *m_object = nullptr;
};

/// Takes over the reference that a maker or an out-parameter gave: adopt(KComObject<X>::create()).
template <class T>
tv_stdptr<T> adoptPtr(T *object)
{
    tv_stdptr<T> answer;
    answer.attach(object);
    return answer;
}

/// Interface I of any object, null when it has none.
template <class I>
tv_stdptr<I> queryInterface(IUnknown *object)
{
    tv_stdptr<I> answer;
    if (object)
        object->QueryInterface(iidOf<I>(), answer.putVoid());
    return answer;
}

}
