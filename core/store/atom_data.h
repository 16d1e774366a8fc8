#pragma once
#include "core/store/raw_parts.h"

#include <atomic>
#include <cstdint>
#include <utility>

/// Copy-on-write record behind a tree node: formatting, geometry, cell data. Several nodes and the undo history may
/// share one; a node writes only after logPropertyChange, which gives it a record of its own.
/// Subclasses keep a word of presence bits: getters fall back to one unchanging default record.
class ZavAtomData {
public:
    ZavAtomData() = default;
    /// A copy starts with no holder.
    ZavAtomData(const ZavAtomData &other)
        : m_rawParts(other.m_rawParts)
    {
    }
    ZavAtomData &operator=(const ZavAtomData &other)
    {
        m_rawParts = other.m_rawParts;
        return *this;
    }

    void acquire() const { m_count.fetch_add(1, std::memory_order_relaxed); }
    void release() const
    {
        if (m_count.fetch_sub(1, std::memory_order_acq_rel) == 1)
            const_cast<ZavAtomData *>(this)->destroy();
    }
    int shareCount() const { return m_count.load(std::memory_order_acquire); }

    /// False for null. Fields without their presence bit are not compared.
    virtual bool isEqual(const ZavAtomData *other) const = 0;
    /// A new record without a holder; ZavAtomPtr takes it.
    virtual ZavAtomData *clone() const = 0;
    virtual void destroy() { delete this; }

    const zav::RawParts &rawParts() const { return m_rawParts; }
    void setRawParts(zav::RawParts parts) { m_rawParts = std::move(parts); }

protected:
    virtual ~ZavAtomData() = default;

private:
    friend class AbstractAtomModel;
    mutable std::atomic<int> m_count { 0 };
    uint32_t m_loggedIn = 0; ///< the transaction level that made this copy: its elder is recorded there
    zav::RawParts m_rawParts;
};

/// Counted pointer to a record.
class ZavAtomPtr {
public:
    ZavAtomPtr() = default;
    ZavAtomPtr(ZavAtomData *data)
        : m_data(data)
    {
        if (m_data)
            m_data->acquire();
    }
    ZavAtomPtr(const ZavAtomPtr &other)
        : ZavAtomPtr(other.m_data)
    {
    }
    ZavAtomPtr(ZavAtomPtr &&other) noexcept
        : m_data(std::exchange(other.m_data, nullptr))
    {
    }
    ~ZavAtomPtr()
    {
        if (m_data)
            m_data->release();
    }
    ZavAtomPtr &operator=(ZavAtomPtr other) noexcept
    {
        std::swap(m_data, other.m_data);
        return *this;
    }

    ZavAtomData *get() const { return m_data; }
    ZavAtomData *operator->() const { return m_data; }
    ZavAtomData &operator*() const { return *m_data; }
    explicit operator bool() const { return m_data != nullptr; }
    template <class T>
    T *as() const
    {
        return static_cast<T *>(m_data);
    }

    friend bool operator==(const ZavAtomPtr &a, const ZavAtomPtr &b) { return a.m_data == b.m_data; }
    friend bool operator!=(const ZavAtomPtr &a, const ZavAtomPtr &b) { return a.m_data != b.m_data; }

private:
    ZavAtomData *m_data = nullptr;
};

/// Base of value types whose contents are a shared record of type T: cheap to copy, cloned by the first write.
template <class T>
class ZavAtomWrapper {
public:
    ZavAtomWrapper() = default;
    explicit ZavAtomWrapper(T *data)
        : m_data(data)
    {
    }

    bool isNull() const { return !m_data; }
    const T *data() const { return m_data.template as<T>(); }
    const ZavAtomPtr &atom() const { return m_data; }

    friend bool operator==(const ZavAtomWrapper &a, const ZavAtomWrapper &b)
    {
        return a.m_data == b.m_data || (a.m_data && a.m_data->isEqual(b.m_data.get()));
    }
    friend bool operator!=(const ZavAtomWrapper &a, const ZavAtomWrapper &b) { return !(a == b); }

protected:
    /// The record for writing: this value's own, made when there was none.
    T *edit()
    {
        if (!m_data)
            m_data = ZavAtomPtr(new T);
        else if (m_data->shareCount() > 1)
            m_data = ZavAtomPtr(m_data->clone());
        return m_data.template as<T>();
    }
    void setData(T *data) { m_data = ZavAtomPtr(data); }

private:
    ZavAtomPtr m_data;
};
