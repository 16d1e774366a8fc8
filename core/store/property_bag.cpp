/*
 * Stores property values in groups of eight slots that copies of a bag share until one is written.
 * setPropertyDetached() and clearSlot() first call detach() for a bag of their own, and
 * privateGroup() then copies just the group in question. A slot marked as present owns a reference
 * to its value. Reading tries the bag itself, then its chain of parents, and at last the preset of
 * the schema.
 */
#include "core/store/property_bag.h"

#include "core/base/ptr.h"
#include "core/store/block.h"

#include <new>

namespace zav {

HRESULT KPropertyBagHeader::QueryInterface(const GUID &, void **out)
{
    if (out)
        *out = nullptr;
    return E_NOTIMPL;
}

static_assert(sizeof(KPropertyBag) % sizeof(void *) == 0, "group pointers follow the object");

KPropertyBag::KPropertyBag(const KPropertySchema *schema)
    : m_schema(schema)
{
}

KPropertyBag::~KPropertyBag()
{
    for (uint32_t g = 0; g < groupCount(); ++g)
        dropGroup(g);
}

KPropertyBag *KPropertyBag::create(const KPropertySchema *schema)
{
    // Rounded up: 8 properties need (8 + 7) / 8 = 1 group, 9 need 2. The pointers lie behind the
    // object in the same allocation.
    const size_t groups = (schema->count + 7) / 8;
    void *memory = ::operator new(sizeof(KPropertyBag) + groups * sizeof(Group *));
    auto *bag = new (memory) KPropertyBag(schema);
    // A null group stands for eight untouched slots.
    std::uninitialized_fill_n(bag->groups(), groups, nullptr);
    return bag;
}

uint32_t KPropertyBag::AddRef()
{
    return m_count.fetch_add(1, std::memory_order_relaxed) + 1;
}

uint32_t KPropertyBag::Release()
{
    const uint32_t left = m_count.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (!left) {
        // Destroyed by hand, as create() placed the bag in raw memory that is larger than the
        // object.
        this->~KPropertyBag();
        ::operator delete(this);
    }
    return left;
}

void KPropertyBag::dropGroup(uint32_t index)
{
    // Taken out of the bag before any value is released, so that code run by a release does not
    // meet a dying group. Values go just with the last bag that shares the group.
    Group *group = std::exchange(groups()[index], nullptr);
    if (!group || group->shares.fetch_sub(1, std::memory_order_acq_rel) != 1)
        return;
    for (uint32_t s = 0; s < 8; ++s) {
        if (group->mask >> s & 1) {
            const uint32_t id = m_schema->entries[index * 8 + s].id;
            // Blocks need no stand-in here, the slot dies.
            if (propertyClass(id) == PropertyClass::Block)
                KSharedBlock::unref(group->values[s]);
            else
                releasePropertyValue(&group->values[s], id);
        }
    }
    delete group;
}

// Makes *bag the caller's own before a write. A null bag and one with a single holder stay as they
// are.
void KPropertyBag::detach(KPropertyBag **bag)
{
    KPropertyBag *shared = *bag;
    if (!shared || shared->m_count.load(std::memory_order_acquire) == 1)
        return;
    KPropertyBag *own = create(shared->m_schema);
    for (uint32_t g = 0; g < own->groupCount(); ++g) {
        if (Group *group = shared->groups()[g]) {
            // Groups are shared, not copied, so detaching costs one pointer and one count for each
            // group in use.
            group->shares.fetch_add(1, std::memory_order_relaxed);
            own->groups()[g] = group;
        }
    }
    *bag = own;
    // Released after the groups got their new count, since this may be the last reference by now
    // and would take them along.
    shared->Release();
}

KPropertyBag::Group *KPropertyBag::privateGroup(uint32_t index)
{
    Group *group = groups()[index];
    if (group && group->shares.load(std::memory_order_acquire) == 1)
        return group;
    auto *own = new Group { { 1 }, 0, {} };
    if (group) {
        // The whole mask is copied, so that marks without a value survive as well.
        own->mask = group->mask;
        for (uint32_t s = 0; s < 8; ++s) {
            if (group->mask >> s & 1) {
                own->values[s] = group->values[s];
                // Both groups own the value from here on, so it needs a second reference.
                addPropertyRef(m_schema->entries[index * 8 + s].id, own->values[s]);
            }
        }
        // Must come before the new pointer is stored, as it drops whatever group the bag holds at
        // this index.
        dropGroup(index);
    }
    groups()[index] = own;
    return own;
}

static bool isStorable(uint32_t id)
{
    switch (propertyClass(id)) {
    case PropertyClass::Small:
    case PropertyClass::Plain:
    case PropertyClass::Object:
    case PropertyClass::Block:
        return true;
    default:
        return false;
    }
}

// Writes into the bag as it is, so other holders of the same bag see the change;
// setPropertyDetached() avoids that. A refused call takes no reference and changes nothing.
HRESULT KPropertyBag::setProperty(KPropertyBag *bag, uint32_t id, ZVALUE value)
{
    const uint32_t key = propertyKey(id);
    if (!bag || !isStorable(id) || key >= bag->m_schema->count)
        return E_INVALIDARG;
    // Key 10 lies in group 1, slot 2.
    Group *group = bag->privateGroup(key / 8);
    const uint32_t s = key % 8;
    // Referenced before the old value goes, so that storing the same object again cannot destroy
    // it.
    addPropertyRef(id, value);
    ZVALUE old = std::exchange(group->values[s], value);
    const bool had = group->mask >> s & 1;
    // For slot 2 this sets bits 2 and 18 and clears bit 10, which clearSlot() sets for a mixed
    // value.
    group->mask = (group->mask | 0x10001u << s) & ~(0x100u << s);
    // Last, since releasing an object may run code that reads this bag.
    if (had && propertyClass(id) == PropertyClass::Block)
        KSharedBlock::unref(old);
    else if (had)
        releasePropertyValue(&old, id);
    return S_OK;
}

HRESULT KPropertyBag::setPropertyDetached(KPropertyBag **bag, uint32_t id, ZVALUE value)
{
    // Checked before detach(), so that a refused class of property costs no new bag. A null bag
    // stays null and is refused by setProperty().
    if (!isStorable(id))
        return E_INVALIDARG;
    detach(bag);
    return setProperty(*bag, id, value);
}

void KPropertyBag::clearSlot(KPropertyBag **bag, uint32_t id, PropertyState mark)
{
    const uint32_t key = propertyKey(id), s = key % 8;
    if (!*bag || key >= (*bag)->m_schema->count)
        return;
    // A mixed mark has to be stored even where no group exists yet, so just a removal can end
    // here.
    if (mark == PropertyState::Removed && !(*bag)->groups()[key / 8])
        return; // nothing there to remove
    detach(bag);
    Group *group = (*bag)->privateGroup(key / 8);
    ZVALUE old = std::exchange(group->values[s], 0);
    const bool had = group->mask >> s & 1;
    const uint32_t marks = mark == PropertyState::Mixed ? 0x100u : 0x10000u;
    // The three bits of the slot are cleared first, so that one mark remains: for slot 2, bit 10
    // when mixed or bit 18 when removed.
    group->mask = (group->mask & ~(0x10101u << s)) | marks << s;
    if (had && propertyClass(id) == PropertyClass::Block)
        KSharedBlock::unref(old);
    else if (had)
        releasePropertyValue(&old, id);
}

const KPropertyBag::Group *KPropertyBag::groupOf(uint32_t id) const
{
    const uint32_t key = propertyKey(id);
    return key < m_schema->count ? groups()[key / 8] : nullptr;
}

PropertyState KPropertyBag::state(uint32_t id) const
{
    const Group *group = groupOf(id);
    // The slot comes from the id here but from the key in the writers, so both must agree in their
    // lowest three bits.
    return group ? stateOf(group->mask, id % 8) : PropertyState::Untouched;
}

const ZVALUE *KPropertyBag::ownValue(uint32_t id) const
{
    const Group *group = groupOf(id);
    // Null also for slots marked mixed or removed, so getPropBagValue() goes on to the parents for
    // them. The pointer leads into the group and must not outlive it.
    return group && group->mask >> (id % 8) & 1 ? &group->values[id % 8] : nullptr;
}

}

using zav::KPropertyBag;

static zbase::tv_stdptr<KPropertyBag> parentBag(const KPropertyBag *bag)
{
    zbase::tv_stdptr<KPropertyBag> parent;
    const ZVALUE *link = bag->ownValue(ParentBagProperty);
    // A missing link, a null link and any result but S_OK give null, which ends the chain.
    if (link && *link && reinterpret_cast<IKPropertyBagOwner *>(*link)->GetPropertyBag(parent.put()) != S_OK)
        parent.reset();
    return parent;
}

// Sets notFound to 0 for an own or inherited value, and to 1 when the result is the preset or a
// plain 0.
ZVALUE getPropBagValue(const KPropertyBag *bag, uint32_t id, int *notFound)
{
    if (notFound)
        *notFound = 0;
    if (!bag) {
        if (notFound)
            *notFound = 1;
        return 0;
    }
    if (const ZVALUE *own = bag->ownValue(id))
        return *own;

    // A chain that loops back ends like one that ends. The marker moves on at growing distances, so it stands still
    // long enough for any loop to come round to it.
    const KPropertyBag *marker = bag;
    // With A linked to B, B to C and C back to B, the marker moves from A to C after two steps.
    // The walk then passes B once more and ends at C.
    unsigned steps = 0, patience = 2;
    for (auto parent = parentBag(bag); parent && parent.get() != marker; parent = parentBag(parent.get())) {
        if (const ZVALUE *inherited = parent->ownValue(id))
            return *inherited;
        if (++steps == patience) {
            marker = parent.get();
            steps = 0;
            patience *= 2;
        }
    }
    if (notFound)
        *notFound = 1;
    const KPropertySchema *schema = bag->schema();
    const uint32_t key = propertyKey(id);
    return key < schema->count ? schema->entries[key].preset : 0;
}

HRESULT propBagRemove(KPropertyBag **bag, uint32_t id)
{
    KPropertyBag::clearSlot(bag, id, zav::PropertyState::Removed);
    return S_OK;
}

void propBagSetMixed(KPropertyBag **bag, uint32_t id)
{
    KPropertyBag::clearSlot(bag, id, zav::PropertyState::Mixed);
}

bool isPropertyBagEmpty(const KPropertyBag *bag)
{
    bool empty = true;
    // Marks without a value do not count, so a bag that holds nothing else is empty too.
    if (bag)
        bag->forEach([&](uint32_t, zav::PropertyState state, ZVALUE) { empty &= state != zav::PropertyState::Present; });
    return empty;
}

void mergePropertyBags(const KPropertyBag *source, KPropertyBag *target)
{
    if (!source)
        return;
    // Present values replace those of the target, while mixed and removed marks stay behind. Ids
    // beyond the target's schema are refused by setProperty() and left out.
    source->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE value) {
        if (state == zav::PropertyState::Present)
            KPropertyBag::setProperty(target, id, value);
    });
}

/// Every value of a is in b with an equal value.
static bool holdsAll(const KPropertyBag *a, const KPropertyBag *b)
{
    bool all = true;
    if (a) {
        a->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE value) {
            if (!all || state != zav::PropertyState::Present)
                return;
            const ZVALUE *other = b ? b->ownValue(id) : nullptr;
            all = other && isEqualPropertyValue(id, value, *other);
        });
    }
    return all;
}

bool isEqualPropertyBag(const KPropertyBag *a, const KPropertyBag *b)
{
    // Both directions are needed: {x} is held by {x, y}, but not the other way round. A null bag
    // equals one without present values.
    return a == b || (holdsAll(a, b) && holdsAll(b, a));
}

HRESULT zav::KPropertyBagRef::setText(uint32_t id, const QString &text)
{
    const ZVALUE block = KSharedBlock::fromString(text);
    const HRESULT hr = set(id, block);
    // Gives back the reference that fromString() made for this method. A null text is passed on as
    // 0, which needs no release.
    KSharedBlock::unref(block);
    return hr;
}
