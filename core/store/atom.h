#pragma once
#include "core/base/unknown.h"
#include "core/store/block.h"
#include "core/store/data_layer.h"
#include "core/store/inc_record.h"
#include "core/store/raw_parts.h"
#include "core/store/schema.h"

#include <atomic>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

class KDataLayer;

namespace zav {
class KDTDAtom;
}

/// The identity of an atom, which all its interfaces share.
struct IKAtomData : IUnknown {
    virtual zav::KDTDAtom *atom() = 0;
};
Z_IID(IKAtomData, "1B94093F-015B-4167-A559-5FF0F240BB5C")

/// Lies in front of every atom.
struct alignas(16) KAtomHeader {
    static constexpr uint32_t Alive = 0x40000000;

    KDataLayer *layer = nullptr; ///< null for images and for atoms without a store
    uint32_t size = 0;
    uint32_t born = 0; ///< the last transaction level opened before its birth
    uint32_t imaged = 0; ///< the transaction level that holds its newest image
    uint32_t spare = 0;
    uint32_t flags = 0;
    std::atomic<uint32_t> refs { 1 };
};
static_assert(sizeof(KAtomHeader) == 32, "the object behind it must stay aligned");

HRESULT _zav_AllocAtom(size_t size, IKDataLayer *layer, void **out);
/// Frees the storage; the object in it is destroyed already.
HRESULT _zav_FreeAtom(void *atom);
uint32_t _zav_IncrementAtomRef(zav::KDTDAtom *atom);
uint32_t _zav_DecrementAtomRef(zav::KDTDAtom *atom);
/// Before every write of a property or an own member, so that undo can bring the old contents back.
HRESULT _zav_WriteLockAtom(zav::KDTDAtom *atom);
/// For an atom that is made late, on first use, and hangs on something that undo leaves in place: its changes are recorded
/// from its birth, where those of other new atoms go with the step that made them.
void recordFromBirth(zav::KDTDAtom *atom);
IKDataLayer *_zav_GetDataLayer(const zav::KDTDAtom *atom);

/// The contents of an atom at some time.
class KAtomImage {
public:
    virtual ~KAtomImage() = default;
};

namespace zav {

/// Base of all persistent records. Holds the properties that the class's schema lists; a class may keep further data
/// in members of its own. Copies get an array of their own and share what its values refer to.
///
///     class DKHeaderFooter : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
///     public:
///         DKHeaderFooter() : KDTDAtom(schema) { }
///         int flags() const { return intProperty(Flags); }
///         HRESULT setFlags(int flags) { return setIntProperty(Flags, flags); }
///
/// The copy operations of a class are what undo saves and restores. A member that is no document data, such as a link
/// to a window or a list of listeners, must be left alone by its operator=.
class KDTDAtom {
public:
    /// A copy of the contents, for undo.
    virtual KAtomImage *takeImage() const = 0;
    /// Swaps contents with the image; address, count and identity stay.
    virtual void exchangeImage(KAtomImage *image) = 0;
    /// Whether the contents are surely those of the image.
    virtual bool isAsIn(KAtomImage *image) const = 0;
    /// AddRef and Release of the whole atom.
    virtual IKAtomData *atomData() = 0;

    int propertyCount() const { return m_properties ? static_cast<int>(schema()->count) : 0; }
    ZVALUE property(int index) const { return m_properties ? m_properties[index + 1] : 0; }
    int32_t intProperty(int index) const { return static_cast<int32_t>(property(index)); }
    const WCHAR *textProperty(int index) const { return reinterpret_cast<const WCHAR *>(property(index)); }
    /// Without a reference. T is the type that was stored: an interface, or the class of an atom.
    template <class T>
    T *objectProperty(int index) const
    {
        if constexpr (std::is_base_of_v<KDTDAtom, T>)
            return static_cast<T *>(reinterpret_cast<IKAtomData *>(property(index)));
        else
            return reinterpret_cast<T *>(property(index));
    }

    // Each locks the atom first. Objects and blocks get a reference of their own.
    HRESULT setIntProperty(int index, int32_t value) { return storeProperty(index, value); }
    HRESULT setTextProperty(int index, const WCHAR *text);
    template <class T>
    HRESULT setObjectProperty(int index, T *object)
    {
        if constexpr (std::is_base_of_v<KDTDAtom, T>)
            return storeProperty(index, reinterpret_cast<ZVALUE>(static_cast<IKAtomData *>(object)));
        else
            return storeProperty(index, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(object)));
    }
    HRESULT storeProperty(int index, ZVALUE value);

    const RawParts &rawParts() const { return m_rawParts; }
    HRESULT setRawParts(RawParts parts);

protected:
    KDTDAtom() = default;
    explicit KDTDAtom(const KPropertySchema &schema) { initFromSchema(schema); }
    KDTDAtom(const KDTDAtom &other);
    KDTDAtom(KDTDAtom &&other) noexcept;
    KDTDAtom &operator=(const KDTDAtom &other);
    KDTDAtom &operator=(KDTDAtom &&other) noexcept;
    virtual ~KDTDAtom() { destroyAtomProperties(); }

    void initFromSchema(const KPropertySchema &schema);
    void destroyAtomProperties();

private:
    const KPropertySchema *schema() const { return reinterpret_cast<const KPropertySchema *>(m_properties[0]); }

    ZVALUE *m_properties = nullptr; ///< [0] the schema, then the values in its order
    RawParts m_rawParts;
};

/// For classes whose data are members of their own.
template <class>
using DlDTDAtom = KDTDAtom;

}

/// The identity part of an atom class, beside zav::KDTDAtom. A class with interfaces of its own has a map that begins
/// with Z_ITEM(IKAtomData).
template <class I>
class DlAtomDataImpl : public I {
public:
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        if (id != iidOf<IUnknown>() && id != iidOf<I>())
            return E_NOINTERFACE;
        *out = static_cast<I *>(this);
        this->AddRef();
        return S_OK;
    }
};

namespace zav::detail {

template <class T, class = void>
struct HasInitAtom : std::false_type { };
template <class T>
struct HasInitAtom<T, std::void_t<decltype(std::declval<T &>().initAtom())>> : std::true_type { };
template <class T, class = void>
struct HasOwnImage : std::false_type { };
template <class T>
struct HasOwnImage<T, std::void_t<decltype(std::declval<const T &>().saveContents())>> : std::true_type { };

/// A second object with the contents of the first, behind a header of its own as all atoms have.
template <class Object>
class AtomCopy final : public KAtomImage {
public:
    template <class Source>
    explicit AtomCopy(Source &&source)
    {
        new (m_storage) Object(std::forward<Source>(source));
    }
    ~AtomCopy() override { object().~Object(); }
    Object &object() { return *std::launder(reinterpret_cast<Object *>(m_storage)); }

private:
    KAtomHeader m_header;
    alignas(16) unsigned char m_storage[sizeof(Object)];
};

}

/// The final class of an atom of kind T; made by zav::createAtom.
/// T may declare
///   HRESULT initAtom()                         makes the children; a failure makes the creation fail
///   KAtomImage *saveContents() const,
///   void exchangeContents(KAtomImage *image),
///   bool hasContents(KAtomImage *image) const  instead of copying the whole object for undo
template <class T>
class DlAtomObject final : public T {
public:
    template <class... Arguments>
    explicit DlAtomObject(std::in_place_t, Arguments &&...arguments)
        : T(std::forward<Arguments>(arguments)...)
    {
    }
    DlAtomObject(const DlAtomObject &) = default;
    DlAtomObject(DlAtomObject &&) = default;
    ~DlAtomObject() = default;

    uint32_t AddRef() override { return _zav_IncrementAtomRef(this); }
    uint32_t Release() override
    {
        const uint32_t left = _zav_DecrementAtomRef(this);
        if (left)
            return left;
        this->~DlAtomObject();
        _zav_FreeAtom(this);
        return 0;
    }
    zav::KDTDAtom *atom() override { return this; }
    IKAtomData *atomData() override { return this; }

    KAtomImage *takeImage() const override
    {
        if constexpr (zav::detail::HasOwnImage<T>::value)
            return this->saveContents();
        else
            return new zav::detail::AtomCopy<DlAtomObject>(*this);
    }
    bool isAsIn(KAtomImage *image) const override
    {
        if constexpr (zav::detail::HasOwnImage<T>::value)
            return this->hasContents(image);
        else
            return false;
    }
    void exchangeImage(KAtomImage *image) override
    {
        if constexpr (zav::detail::HasOwnImage<T>::value) {
            this->exchangeContents(image);
        } else {
            DlAtomObject &then = static_cast<zav::detail::AtomCopy<DlAtomObject> *>(image)->object();
            zav::detail::AtomCopy<DlAtomObject> now(std::move(*this));
            T::operator=(std::move(static_cast<T &>(then)));
            then.T::operator=(std::move(static_cast<T &>(now.object())));
        }
    }
};

namespace zav {

namespace detail {
/// The header lies before the storage, so the KDTDAtom part must come first in every atom class.
void checkAtomAddress(const void *storage, const KDTDAtom *atom);

template <class T, class... Arguments>
HRESULT constructAtom(void *storage, T **out, Arguments &&...arguments)
{
    auto *object = new (storage) DlAtomObject<T>(std::in_place, std::forward<Arguments>(arguments)...);
    checkAtomAddress(storage, static_cast<KDTDAtom *>(object));
    if constexpr (HasInitAtom<T>::value) {
        const HRESULT hr = object->initAtom();
        if (FAILED(hr)) {
            object->Release();
            return hr;
        }
    }
    *out = object;
    return S_OK;
}
}

/// A new atom with one reference for the caller. A null layer gives an atom without undo.
template <class T, class... Arguments>
HRESULT createAtom(IKDataLayer *layer, T **out, Arguments &&...arguments)
{
    *out = nullptr;
    void *storage = nullptr;
    const HRESULT hr = _zav_AllocAtom(sizeof(DlAtomObject<T>), layer, &storage);
    return FAILED(hr) ? hr : detail::constructAtom(storage, out, std::forward<Arguments>(arguments)...);
}

/// The same, in the store of the atom that will hold it.
template <class T, class... Arguments>
HRESULT createAtom(const KDTDAtom *owner, T **out, Arguments &&...arguments)
{
    return createAtom(_zav_GetDataLayer(owner), out, std::forward<Arguments>(arguments)...);
}

}
