#pragma once
// Compound files: a tree of named streams and storages in one file, as embedded objects and binary formats use.
#include "core/base/stream.h"

struct IEnumSTATSTG : IUnknown {
    virtual HRESULT Next(uint32_t count, STATSTG *elements, uint32_t *fetched) = 0;
    virtual HRESULT Skip(uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumSTATSTG **out) = 0;
};
Z_IID(IEnumSTATSTG, "0000000D-0000-0000-C000-000000000046")

/// Names compare without regard to case. A storage that was opened from a file is written back by Commit of its
/// root, or when the root's last reference goes.
struct IStorage : IUnknown {
    virtual HRESULT CreateStream(const OLECHAR *name, uint32_t mode, uint32_t, uint32_t, IStream **out) = 0;
    virtual HRESULT OpenStream(const OLECHAR *name, void *, uint32_t mode, uint32_t, IStream **out) = 0;
    virtual HRESULT CreateStorage(const OLECHAR *name, uint32_t mode, uint32_t, uint32_t, IStorage **out) = 0;
    virtual HRESULT OpenStorage(
        const OLECHAR *name, IStorage *, uint32_t mode, OLECHAR **, uint32_t, IStorage **out) = 0;
    /// Copies all elements, class and state; the excluded interfaces may name streams or storages.
    virtual HRESULT CopyTo(uint32_t excludedCount, const IID *excluded, OLECHAR **excludedNames, IStorage *target) = 0;
    virtual HRESULT MoveElementTo(const OLECHAR *name, IStorage *target, const OLECHAR *newName, uint32_t copy) = 0;
    virtual HRESULT Commit(uint32_t flags) = 0;
    virtual HRESULT Revert() = 0;
    virtual HRESULT EnumElements(uint32_t, void *, uint32_t, IEnumSTATSTG **out) = 0;
    virtual HRESULT DestroyElement(const OLECHAR *name) = 0;
    virtual HRESULT RenameElement(const OLECHAR *name, const OLECHAR *newName) = 0;
    virtual HRESULT SetElementTimes(
        const OLECHAR *name, const uint64_t *created, const uint64_t *accessed, const uint64_t *modified) = 0;
    virtual HRESULT SetClass(const CLSID &id) = 0;
    virtual HRESULT SetStateBits(uint32_t bits, uint32_t mask) = 0;
    virtual HRESULT Stat(STATSTG *stat, uint32_t flags) = 0;
};
Z_IID(IStorage, "0000000B-0000-0000-C000-000000000046")

// Storages live in memory; files are read and written as bytes.

HRESULT StgCreateDocfile(IStorage **out);
/// Read from the bytes of a compound file. STG_E_INVALIDHEADER when they are none.
HRESULT openStorageBytes(const QByteArray &bytes, IStorage **out);
/// The storage with everything in it as the bytes of a compound file; empty when memory is short.
QByteArray storageToBytes(IStorage *storage);
