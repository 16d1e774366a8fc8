#pragma once
#include "core/base/unknown.h"
#include "core/store/block.h"
#include "core/store/schema.h"

#include <atomic>
#include <utility>

namespace zav {
class KPropertyBag;
}

/// Whoever has a property bag that others inherit from: shapes, styles, paragraphs.
struct IKPropertyBagOwner : IUnknown {
    virtual HRESULT GetPropertyBag(zav::KPropertyBag **out) = 0;
};
Z_NAMED_IID(IKPropertyBagOwner)

/// The id under which a bag keeps the IKPropertyBagOwner that it inherits from.
constexpr uint32_t ParentBagProperty = 0xA0000000;

namespace zav {

/// How a property stands in a bag that describes a change or a whole range.
enum class PropertyState : uint8_t {
    Untouched, ///< says nothing about the property
    Present, ///< holds a value
    Removed, ///< the property is to be taken away
    Mixed, ///< the parts of the range differ
};

class KPropertyBagHeader : public IUnknown {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override;
};

/// A sparse set of values over a schema, copied on write. Bags and their groups of eight values are shared freely;
/// only a bag with a single holder may be written, so writers go through the functions that detach.
class KPropertyBag final : public KPropertyBagHeader {
public:
    /// With one reference for the caller.
    static KPropertyBag *create(const KPropertySchema *schema);

    uint32_t AddRef() override;
    uint32_t Release() override;

    /// Makes *bag private to the caller; may replace the pointer. The groups stay shared.
    static void detach(KPropertyBag **bag);
    /// The bag must be private. Takes its own reference on the value.
    static HRESULT setProperty(KPropertyBag *bag, uint32_t id, ZVALUE value);
    static HRESULT setPropertyDetached(KPropertyBag **bag, uint32_t id, ZVALUE value);

    /// Takes the value out and leaves that mark: Removed or Mixed. May replace the pointer.
    static void clearSlot(KPropertyBag **bag, uint32_t id, PropertyState mark);

    const KPropertySchema *schema() const { return m_schema; }
    PropertyState state(uint32_t id) const;
    /// The bag's own value, without its parents and defaults; null when it has none.
    const ZVALUE *ownValue(uint32_t id) const;

    /// Calls f(id, state, value) for every property that is not untouched, in the order of the schema.
    template <class F>
    void forEach(F &&f) const
    {
        for (uint32_t g = 0; g < groupCount(); ++g) {
            const Group *group = groups()[g];
            if (!group || !group->mask)
                continue;
            for (uint32_t s = 0; s < 8 && g * 8 + s < m_schema->count; ++s) {
                const PropertyState state = stateOf(group->mask, s);
                if (state != PropertyState::Untouched)
                    f(m_schema->entries[g * 8 + s].id, state, state == PropertyState::Present ? group->values[s] : 0);
            }
        }
    }

private:
    struct Group {
        std::atomic<uint32_t> shares;
        uint32_t mask; ///< bit s: value present; 8 + s: parts differ; 16 + s: touched
        ZVALUE values[8];
    };

    explicit KPropertyBag(const KPropertySchema *schema);
    ~KPropertyBag();

    static PropertyState stateOf(uint32_t mask, uint32_t slot)
    {
        return mask >> slot & 1              ? PropertyState::Present
            : mask >> (8 + slot) & 1         ? PropertyState::Mixed
            : mask >> (16 + slot) & 1        ? PropertyState::Removed
                                             : PropertyState::Untouched;
    }
    uint32_t groupCount() const { return (m_schema->count + 7) / 8; }
    // The group pointers lie behind the object, in the same block.
    Group **groups() { return reinterpret_cast<Group **>(this + 1); }
    Group *const *groups() const { return reinterpret_cast<Group *const *>(this + 1); }
    const Group *groupOf(uint32_t id) const;
    Group *privateGroup(uint32_t index);
    void dropGroup(uint32_t index);

    std::atomic<uint32_t> m_count { 1 };
    const KPropertySchema *m_schema;
};

}

/// The bag's value, else that of its parents, else the default of the bag that was asked.
/// notFound: 0 when somebody held the property, 1 for the default. No reference is taken.
ZVALUE getPropBagValue(const zav::KPropertyBag *bag, uint32_t id, int *notFound = nullptr);

/// Takes the property out of the bag and marks it as removed. Answers 0.
HRESULT propBagRemove(zav::KPropertyBag **bag, uint32_t id);
/// Marks the property as differing within the range that the bag describes.
void propBagSetMixed(zav::KPropertyBag **bag, uint32_t id);

bool isPropertyBagEmpty(const zav::KPropertyBag *bag);
/// Stores every value of source into target, which must be private.
void mergePropertyBags(const zav::KPropertyBag *source, zav::KPropertyBag *target);
/// True when both hold the same properties with equal values; marks do not count.
bool isEqualPropertyBag(const zav::KPropertyBag *a, const zav::KPropertyBag *b);

namespace zav {

/// Holds one reference on a bag; copies share it until one of them writes.
class KPropertyBagRef {
public:
    KPropertyBagRef() = default;
    explicit KPropertyBagRef(const KPropertySchema *schema)
        : m_bag(KPropertyBag::create(schema))
    {
    }
    /// Takes a reference of its own.
    explicit KPropertyBagRef(KPropertyBag *bag)
        : m_bag(bag)
    {
        if (m_bag)
            m_bag->AddRef();
    }
    KPropertyBagRef(const KPropertyBagRef &other)
        : KPropertyBagRef(other.m_bag)
    {
    }
    KPropertyBagRef(KPropertyBagRef &&other) noexcept
        : m_bag(std::exchange(other.m_bag, nullptr))
    {
    }
    ~KPropertyBagRef()
    {
        if (m_bag)
            m_bag->Release();
    }
    KPropertyBagRef &operator=(KPropertyBagRef other) noexcept
    {
        std::swap(m_bag, other.m_bag);
        return *this;
    }

    KPropertyBag *get() const { return m_bag; }
    KPropertyBag *operator->() const { return m_bag; }
    explicit operator bool() const { return m_bag != nullptr; }
    /// For functions that may replace the bag.
    KPropertyBag **ref() { return &m_bag; }
    /// For out-parameters: gives back what it held first.
    KPropertyBag **put()
    {
        *this = KPropertyBagRef();
        return &m_bag;
    }

    ZVALUE value(uint32_t id, int *notFound = nullptr) const { return getPropBagValue(m_bag, id, notFound); }
    bool has(uint32_t id) const { return m_bag && m_bag->ownValue(id); }
    HRESULT set(uint32_t id, ZVALUE value) { return KPropertyBag::setPropertyDetached(&m_bag, id, value); }
    HRESULT setText(uint32_t id, const QString &text);
    void remove(uint32_t id) { propBagRemove(&m_bag, id); }

private:
    KPropertyBag *m_bag = nullptr;
};

/// The name that importers know it by.
using KPropertyBagRefEx = KPropertyBagRef;

}
