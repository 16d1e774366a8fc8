/*
 * Lets a caller ask an object for an interface by id and get a correctly cast pointer with a
 * reference taken. Ids are computed at compile time, from a written id or from the interface's
 * name, and reached through iidOf. The map macros write a class's QueryInterface: the beginning
 * clears the out-parameter, each item compares one id, and the end answers IUnknown or refuses, or
 * hands over to a base class. AddRef and Release stay pure there, so a class further down must
 * supply the counting before objects can be made. The items use the Self and identity that the
 * beginning declares.
 */
#pragma once
// Interfaces: abstract classes with an id, found through QueryInterface.
#include "core/base/types.h"

#include <cstddef>

/// Reads "XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX" at compile time.
constexpr GUID guidFromText(const char (&text)[37])
{
    // The array type of the parameter admits exactly 36 characters and the closing zero. Four
    // hyphens leave 32 digits, which just fill these 16 bytes; n counts digits, not characters.
    uint8_t bytes[16] {};
    int n = 0;
    for (int i = 0; i < 36; ++i) {
        const char c = text[i];
        if (c == '-')
            continue;
        // Relies on the ASCII order digits, capitals, small letters, so the highest range is
        // tested first. Other characters are not recognised and would give a meaningless digit.
        const int digit = c >= 'a' ? c - 'a' + 10 : c >= 'A' ? c - 'A' + 10 : c - '0';
        // Two digits share a byte, the high one first: for "C0" the byte becomes 0x0C, then 0x0C
        // << 4 | 0 = 0xC0.
        bytes[n / 2] = static_cast<uint8_t>(bytes[n / 2] << 4 | digit);
        ++n;
    }
    // The first three fields are numbers, put together with the leading digits as the highest, so
    // their values are the same whatever the machine's byte order. The last eight bytes keep the
    // order of the text.
    GUID id { uint32_t(bytes[0]) << 24 | uint32_t(bytes[1]) << 16 | uint32_t(bytes[2]) << 8 | bytes[3],
        uint16_t(bytes[4] << 8 | bytes[5]), uint16_t(bytes[6] << 8 | bytes[7]), {} };
    for (int i = 0; i < 8; ++i)
        id.Data4[i] = bytes[8 + i];
    return id;
}

/// An id made of an interface's name, for interfaces that nobody outside asks for.
constexpr GUID guidFromName(const char *name)
{
    // Two separate 64-bit hashes run over the same characters to fill 128 bits. Unsigned
    // arithmetic wraps by definition, so a name gives the same id in every build.
    uint64_t a = 14695981039346656037u, b = 1099511628211u;
    for (; *name; ++name) {
        a = (a ^ uint8_t(*name)) * 1099511628211u;
        b = (b + uint8_t(*name)) * 6364136223846793005u + 1442695040888963407u;
    }
    // The first hash goes into Data1 to Data3 from its low bits up, the second into Data4, lowest
    // byte first.
    GUID id { uint32_t(a), uint16_t(a >> 32), uint16_t(a >> 48), {} };
    for (int i = 0; i < 8; ++i)
        id.Data4[i] = uint8_t(b >> (8 * i));
    return id;
}

/// The id of interface I; specialised beside each interface by Z_IID or Z_NAMED_IID.
template <class I>
const GUID &iidOf();

// Use it at global scope, before anything in the same source calls iidOf for that interface. The
// general template has no body, so an interface without an id fails at link time instead of
// getting a wrong one.
#define Z_IID(Interface, text)                                                                                         \
    template <>                                                                                                        \
    inline const GUID &iidOf<Interface>()                                                                              \
    {                                                                                                                  \
        static constexpr GUID id = guidFromText(text);                                                                 \
        return id;                                                                                                     \
    }

// The id comes from the spelling given here: renaming the interface changes it, and writing the
// same interface with and without its namespace gives two ids. Two interfaces spelled alike would
// share one and be taken for each other.
#define Z_NAMED_IID(Interface)                                                                                         \
    template <>                                                                                                        \
    inline const GUID &iidOf<Interface>()                                                                              \
    {                                                                                                                  \
        static constexpr GUID id = guidFromName(#Interface);                                                           \
        return id;                                                                                                     \
    }

/// Identity and life of every object behind an interface.
/// Out-parameters come with a reference taken, pointers returned directly do not.
struct IUnknown {
    // With the maps below, a null out gives E_POINTER, and an id that no item or base knows gives
    // E_NOINTERFACE with *out null.
    virtual HRESULT QueryInterface(const GUID &id, void **out) = 0;
    virtual uint32_t AddRef() = 0;
    // One call is due for each AddRef and each successful QueryInterface; afterwards the caller
    // must not use that pointer, as the object may be gone.
    virtual uint32_t Release() = 0;

protected:
    // Protected and not virtual: deleting through an IUnknown pointer does not compile, so holders
    // have to let go through Release.
    ~IUnknown() = default;
};
// Read by guidFromText, this leaves Data1 to Data3 at 0, Data4[0] at 0xC0 and Data4[7] at 0x46.
Z_IID(IUnknown, "00000000-0000-0000-C000-000000000046")

// The interfaces of a class, one line each, tested in order. The first one gives the object's identity.
//     Z_MAP_BEGIN(KVSlide)
//         Z_ITEM(IKCoreObject)
//     Z_MAP_END
#define Z_MAP_BEGIN(Class)                                                                                             \
public:                                                                                                                \
    uint32_t AddRef() override = 0;                                                                                    \
    uint32_t Release() override = 0;                                                                                   \
    HRESULT QueryInterface(const GUID &id, void **out) override                                                        \
    {                                                                                                                  \
        using Self = Class;                                                                                            \
        IUnknown *identity = nullptr;                                                                                  \
        if (!out)                                                                                                      \
            return E_POINTER;                                                                                          \
        *out = nullptr;

#define Z_ITEM(Interface) Z_ITEM_AS(Interface, Interface)

/// Interface is reached through the base Via, where a plain cast would be ambiguous.
#define Z_ITEM_AS(Interface, Via)                                                                                      \
    if (!identity)                                                                                                     \
        identity = static_cast<Via *>(static_cast<Self *>(this));                                                      \
    if (id == iidOf<Interface>()) {                                                                                    \
        *out = static_cast<Interface *>(static_cast<Via *>(static_cast<Self *>(this)));                                \
        this->AddRef();                                                                                                \
        return S_OK;                                                                                                   \
    }

/// The member function answers itself: HRESULT function(void **out), with a reference taken.
#define Z_ITEM_FN(guid, function)                                                                                      \
    if (id == guid)                                                                                                    \
        return this->function(out);

#define Z_MAP_END                                                                                                      \
    if (identity && id == iidOf<IUnknown>()) {                                                                         \
        *out = identity;                                                                                               \
        this->AddRef();                                                                                                \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    return E_NOINTERFACE;                                                                                              \
    }

/// Ends a map whose other ids the base class answers.
#define Z_MAP_END_BASE(Base)                                                                                           \
    (void)identity;                                                                                                    \
    return Base::QueryInterface(id, out);                                                                              \
    }
