#pragma once
#include <atomic>

/// Base of models and visuals: counted, deleted with the last reference. A new object has one, held by its maker.
class AbstractObject {
public:
    AbstractObject(const AbstractObject &) = delete;
    AbstractObject &operator=(const AbstractObject &) = delete;

    int incRef() { return ++m_refs; }
    int decRef()
    {
        const int left = --m_refs;
        if (!left) {
            m_refs = Dying;
            delete this;
        }
        return left;
    }

    /// Live objects of this kind in the process, for the leak report.
    static std::atomic<int> s_class_type_counter;

protected:
    AbstractObject() { ++s_class_type_counter; }
    virtual ~AbstractObject() { --s_class_type_counter; }

private:
    /// References taken and given back by the destructor must not reach zero again.
    static constexpr int Dying = 0x3FFFFFFF;
    std::atomic<int> m_refs { 1 };
};

/// Holds a reference on an AbstractObject.
template <class T>
class ObjectRef {
public:
    ObjectRef() = default;
    ObjectRef(T *object)
        : m_object(object)
    {
        if (m_object)
            m_object->incRef();
    }
    ObjectRef(const ObjectRef &other)
        : ObjectRef(other.m_object)
    {
    }
    ObjectRef(ObjectRef &&other) noexcept
        : m_object(other.m_object)
    {
        other.m_object = nullptr;
    }
    ~ObjectRef()
    {
        if (m_object)
            m_object->decRef();
    }
    ObjectRef &operator=(ObjectRef other) noexcept
    {
        T *mine = m_object;
        m_object = other.m_object;
        other.m_object = mine;
        return *this;
    }
    /// Takes over the maker's reference.
    static ObjectRef adopt(T *fresh)
    {
        ObjectRef answer;
        answer.m_object = fresh;
        return answer;
    }

    T *get() const { return m_object; }
    T *operator->() const { return m_object; }
    T &operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    T *m_object = nullptr;
};
