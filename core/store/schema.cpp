/*
 * Counts references on property values and compares them. The class taken from the id decides
 * whether the integer is treated as an interface pointer, a block or a plain number, so an id must
 * always go with its own value.
 */
#include "core/store/schema.h"

#include "core/base/ptr.h"
#include "core/store/block.h"
#include "core/store/property_compare.h"

static IUnknown *object(ZVALUE value)
{
    return reinterpret_cast<IUnknown *>(value);
}

void addPropertyRef(uint32_t id, ZVALUE value)
{
    if (!value)
        return;
    const PropertyClass kind = propertyClass(id);
    if (kind == PropertyClass::Object)
        object(value)->AddRef();
    else if (kind == PropertyClass::Block)
        KSharedBlock::ref(value);
}

void releasePropertyValue(ZVALUE *slot, uint32_t id)
{
    const PropertyClass kind = propertyClass(id);
    if (kind == PropertyClass::Object) {
        // The slot is null before Release runs, so code called from there finds no stale pointer.
        if (IUnknown *old = object(std::exchange(*slot, 0)))
            old->Release();
    } else if (kind == PropertyClass::Block) {
        KSharedBlock::unref(std::exchange(*slot, KSharedBlock::emptyBlock()));
        // The empty block is counted like any other, which keeps the slot's next release balanced.
        KSharedBlock::ref(*slot);
    }
}

bool isEqualPropertyValue(uint32_t id, ZVALUE a, ZVALUE b)
{
    if (a == b)
        return true;
    if (!a || !b)
        return false;
    const PropertyClass kind = propertyClass(id);
    if (kind == PropertyClass::Block)
        return KSharedBlock::isEqual(a, b);
    if (kind != PropertyClass::Object)
        return false;
    // Only a's comparer is asked; different objects without one are unequal.
    const auto comparer = zbase::queryInterface<IKPropertyCompare>(object(a));
    return comparer && comparer->IsEqual(object(b));
}
