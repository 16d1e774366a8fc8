/*
 * Keeps lists inside atoms, so that undo covers them. A method that changes a list locks the atom
 * before it touches the vector, and the copy and move operations decide what undo saves and
 * restores. The interface list owns one reference for each non-null entry; its copy operations,
 * changing methods and destructor keep those counts in balance.
 */
#pragma once
#include "core/store/atom.h"

#include <vector>

/// An atom that holds a list of plain values.
template <class V, class Vector = std::vector<V>>
class DlVector : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    int count() const { return static_cast<int>(m_values.size()); }
    const V &at(int index) const { return m_values[static_cast<size_t>(index)]; }
    const Vector &values() const { return m_values; }

    /// The values for writing; locks the atom.
    Vector &edit()
    {
        _zav_WriteLockAtom(this);
        return m_values;
    }
    void append(V value) { edit().push_back(std::move(value)); }
    // The call to edit() is sequenced before its arguments, so begin() is read after the lock.
    void insert(int index, V value) { edit().insert(m_values.begin() + index, std::move(value)); }
    void removeAt(int index) { edit().erase(m_values.begin() + index); }
    void clear() { edit().clear(); }

private:
    Vector m_values;
};

/// An atom that holds a list of interfaces, one reference on each.
template <class I, class Vector = std::vector<I *>>
class DlAtomVector : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    DlAtomVector() = default;
    DlAtomVector(const DlAtomVector &other)
        : KDTDAtom(other)
        , m_items(other.m_items)
    {
        for (I *item : m_items)
            addRef(item);
    }
    DlAtomVector(DlAtomVector &&other) noexcept
        : KDTDAtom(std::move(other))
        , m_items(std::move(other.m_items))
    {
        // The references went along with the pointers. The source still runs releaseAll() in its
        // destructor and must find nothing there, whatever the Vector type leaves behind.
        other.m_items.clear();
    }
    DlAtomVector &operator=(const DlAtomVector &other)
    {
        KDTDAtom::operator=(other);
        // New entries get their reference before old ones lose theirs: an item in both lists with
        // count 1 goes to 2 and back instead of dying in between.
        const Vector old = std::exchange(m_items, other.m_items);
        for (I *item : m_items)
            addRef(item);
        for (I *item : old)
            drop(item);
        return *this;
    }
    DlAtomVector &operator=(DlAtomVector &&other) noexcept
    {
        KDTDAtom::operator=(std::move(other));
        // No count changes. When an atom with [A] is exchanged with an image of [B], the temporary
        // takes [A], the atom swaps its empty list for [B], and the image then swaps its empty
        // list for [A].
        std::swap(m_items, other.m_items);
        return *this;
    }

    int count() const { return static_cast<int>(m_items.size()); }
    /// Without a reference; null outside the list.
    I *at(int index) const
    {
        return index >= 0 && index < count() ? m_items[static_cast<size_t>(index)] : nullptr;
    }
    /// -1 when it is not there.
    int indexOf(const I *item) const
    {
        for (int i = 0; i < count(); ++i) {
            if (at(i) == item)
                return i;
        }
        return -1;
    }

    void append(I *item) { insert(count(), item); }
    void insert(int index, I *item)
    {
        addRef(item);
        _zav_WriteLockAtom(this);
        m_items.insert(m_items.begin() + index, item);
    }
    void replace(int index, I *item)
    {
        // Referenced before the drop, so that replacing an item by itself cannot destroy it. The
        // index must lie within the list.
        addRef(item);
        _zav_WriteLockAtom(this);
        drop(std::exchange(m_items[static_cast<size_t>(index)], item));
    }
    void removeAt(int index)
    {
        _zav_WriteLockAtom(this);
        I *item = at(index);
        m_items.erase(m_items.begin() + index);
        // Dropped last, since Release() may destroy the item and the list must not show it any
        // more.
        drop(item);
    }
    /// To the position that it has once it is taken out.
    void move(int from, int to)
    {
        _zav_WriteLockAtom(this);
        // The entry keeps its reference on the way. With [A, B, C], move(0, 2) leaves [B, C] and
        // then gives [B, C, A].
        I *item = at(from);
        m_items.erase(m_items.begin() + from);
        m_items.insert(m_items.begin() + to, item);
    }
    void clear()
    {
        _zav_WriteLockAtom(this);
        releaseAll();
    }

protected:
    ~DlAtomVector() override { releaseAll(); }

private:
    static void addRef(I *item)
    {
        if (item)
            item->AddRef();
    }
    static void drop(I *item)
    {
        if (item)
            item->Release();
    }
    void releaseAll()
    {
        // Emptied first, so that code run by a Release() finds no half-released list.
        Vector items;
        std::swap(items, m_items);
        for (I *item : items)
            drop(item);
    }

    Vector m_items;
};

namespace zav {
namespace detail {
// Declared without a body, so that a type that is no pointer fails to compile.
template <class P>
struct TypedVector;
template <class I>
struct TypedVector<I *> {
    using type = DlAtomVector<I>;
};
}
template <class P>
using zav_typed_vector = typename detail::TypedVector<P>::type;
}
