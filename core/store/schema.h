#pragma once
#include "core/base/types.h"

#include <cstddef>

/// One property: its id and the value that a new record starts with. The top four bits of the id tell the kind of
/// value, the low 28 its place in the schema.
struct KPropertyEntry {
    uint32_t id;
    ZVALUE preset;
};

/// The properties of one kind of record, made once per process and never changed.
struct KPropertySchema {
    uint32_t count;
    const KPropertyEntry *entries;
};

template <size_t N>
constexpr KPropertySchema makeSchema(const KPropertyEntry (&entries)[N])
{
    return { N, entries };
}

/// What the top four bits of a property id say about its value.
enum class PropertyClass : uint8_t {
    None = 0, ///< no such id
    Small = 4, ///< plain value
    Byte = 8, ///< reserved
    Wide = 16, ///< reserved
    Plain = 32, ///< plain value
    Object = 128, ///< counted interface
    Block = 129, ///< KSharedBlock
};

constexpr PropertyClass propertyClass(uint32_t id)
{
    using C = PropertyClass;
    constexpr C classes[16] = { C::Block, C::None, C::None, C::None, C::None, C::Plain, C::Byte, C::Byte, //
        C::Wide, C::Small, C::Object, C::Object, C::Small, C::Small, C::Small, C::Block };
    return classes[id >> 28];
}

constexpr uint32_t propertyKey(uint32_t id)
{
    return id & 0x0FFFFFFF;
}

/// Takes a reference on the value if its kind has one.
void addPropertyRef(uint32_t id, ZVALUE value);
/// Gives the slot's reference back; an object slot becomes null, a block slot the empty block.
void releasePropertyValue(ZVALUE *slot, uint32_t id);
/// Texts and bytes are compared by content, objects by identity or their own comparer.
bool isEqualPropertyValue(uint32_t id, ZVALUE a, ZVALUE b);

/// Integers travel sign-extended, so that -1 and a colour with a full first byte both survive.
constexpr ZVALUE fromUnsigned(uint32_t value)
{
    return static_cast<int32_t>(value);
}
