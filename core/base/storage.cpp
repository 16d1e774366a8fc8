/*
 * Keeps a compound document as a tree of StorageEntry objects in memory and shows it through the
 * COM interfaces for storages and their enumerators. A tree comes from readCompoundFile or starts
 * empty, and writeCompoundFile turns it back into bytes. Changes go straight into the tree, so
 * Commit and Revert have nothing to do. Storage objects and enumerators share the entries: two
 * objects on one entry see each other's changes, and an entry taken out of the tree lives on for
 * whoever still holds it.
 */
#include "core/base/storage.h"
#include "core/base/com_object.h"
#include "core/base/compound_file.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"

#include <QDateTime>

using zbase::tv_stdptr;

namespace {

// Counts steps of 100 ns since 1601, as FILETIME does. A millisecond is 10000 of them, so the
// start of 1970 gives 116444736000000000.
uint64_t now()
{
    constexpr qint64 MillisecondsFrom1601To1970 = 11644473600000;
    return uint64_t(QDateTime::currentMSecsSinceEpoch() + MillisecondsFrom1601To1970) * 10000;
}

// The receiver frees it with CoTaskMemFree. One unit more than the name holds the final zero, so
// "ab" takes 6 bytes. Null when there is no memory.
OLECHAR *taskName(const QString &name)
{
    const size_t bytes = size_t(name.size() + 1) * sizeof(OLECHAR);
    auto *copy = static_cast<OLECHAR *>(CoTaskMemAlloc(bytes));
    if (copy)
        std::memcpy(copy, name.utf16(), bytes);
    return copy;
}

void fillStat(const StorageEntry &entry, uint32_t flags, STATSTG *stat)
{
    *stat = {};
    // The name is a fresh allocation that passes to the caller; the flag spares those who don't
    // want to free one.
    if (!(flags & STATFLAG_NONAME))
        stat->pwcsName = taskName(entry.name);
    stat->type = entry.isStorage ? STGTY_STORAGE : STGTY_STREAM;
    stat->cbSize = _XGblSize(entry.data.get());
    stat->mtime = entry.modified;
    stat->ctime = entry.created;
    stat->clsid = entry.classId;
    stat->grfStateBits = entry.stateBits;
}

using EntryPtr = std::shared_ptr<StorageEntry>;

// Has its own list, so elements that come or go meanwhile don't disturb a walk. The entries in it
// are shared, so their changed sizes or names do show.
class Elements : public zbase::KUnknown<IEnumSTATSTG> {
public:
    Elements(std::vector<EntryPtr> entries, size_t next)
        : m_entries(std::move(entries))
        , m_next(next)
    {
    }
    HRESULT Next(uint32_t count, STATSTG *elements, uint32_t *fetched) override
    {
        // Asked for 4 with 3 left, it fills three, reports 3 and answers S_FALSE. Each filled
        // element carries a name for the caller to free.
        uint32_t given = 0;
        for (; given < count && m_next < m_entries.size(); ++given)
            fillStat(*m_entries[m_next++], STATFLAG_DEFAULT, &elements[given]);
        if (fetched)
            *fetched = given;
        return given == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(uint32_t count) override
    {
        // Cut to what is left, so `m_next` can't pass the end: skipping 5 with 2 left stops at the
        // end and answers S_FALSE.
        const size_t left = m_entries.size() - m_next;
        m_next += std::min<size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override
    {
        m_next = 0;
        return S_OK;
    }
    // The copy starts where this one stands; from then on each has its own place.
    HRESULT Clone(IEnumSTATSTG **out) override
    {
        *out = new Elements(m_entries, m_next);
        return S_OK;
    }

private:
    std::vector<EntryPtr> m_entries;
    size_t m_next;
};

class Storage : public zbase::KUnknown<IStorage> {
public:
    explicit Storage(EntryPtr entry)
        : m_entry(std::move(entry))
    {
    }
    const StorageEntry &entry() const { return *m_entry; }

    HRESULT CreateStream(const OLECHAR *name, uint32_t mode, uint32_t, uint32_t, IStream **out) override
    {
        EntryPtr fresh;
        const HRESULT hr = create(name, mode, false, out, &fresh);
        // The entry is in the tree before its stream exists. The stream is made on the entry's own
        // block, so written bytes needn't be handed back.
        return FAILED(hr) ? hr : createStreamOnSharedBlock(fresh->data, true, out);
    }
    HRESULT OpenStream(const OLECHAR *name, void *, uint32_t mode, uint32_t, IStream **out) override
    {
        const EntryPtr found = open(name, false, out);
        // open gives null for a missing `out` as well as for a missing element, so `out` tells the
        // two apart.
        if (!found)
            return out ? STG_E_FILENOTFOUND : E_POINTER;
        // STGM_READ is 0 and can't be tested for, so either of the writing bits is looked for.
        return createStreamOnSharedBlock(found->data, mode & (STGM_WRITE | STGM_READWRITE), out);
    }
    HRESULT CreateStorage(const OLECHAR *name, uint32_t mode, uint32_t, uint32_t, IStorage **out) override
    {
        EntryPtr fresh;
        const HRESULT hr = create(name, mode, true, out, &fresh);
        if (SUCCEEDED(hr))
            *out = new Storage(fresh);
        return hr;
    }
    HRESULT OpenStorage(const OLECHAR *name, IStorage *, uint32_t, OLECHAR **, uint32_t, IStorage **out) override
    {
        const EntryPtr found = open(name, true, out);
        if (!found)
            return out ? STG_E_FILENOTFOUND : E_POINTER;
        *out = new Storage(found);
        return S_OK;
    }
    HRESULT CopyTo(uint32_t excludedCount, const IID *excluded, OLECHAR **excludedNames, IStorage *target) override
    {
        if (!target)
            return E_POINTER;
        // An element is left out if its kind is among the excluded interfaces or its name is in
        // the list, whatever the case. That list ends with a null pointer.
        const auto skips = [&](const StorageEntry &child) {
            const GUID &kind = child.isStorage ? iidOf<IStorage>() : iidOf<IStream>();
            bool skip = excluded && std::find(excluded, excluded + excludedCount, kind) != excluded + excludedCount;
            for (OLECHAR **name = excludedNames; name && *name; ++name)
                skip = skip || !child.name.compare(toQString(*name), Qt::CaseInsensitive);
            return skip;
        };
        HRESULT hr = target->SetClass(m_entry->classId);
        target->SetStateBits(m_entry->stateBits, 0xFFFFFFFF);
        // The list is copied, so the loop holds even when the target is this same storage and
        // copying replaces its children.
        const auto children = m_entry->children;
        for (size_t i = 0; SUCCEEDED(hr) && i < children.size(); ++i) {
            if (!skips(*children[i]))
                hr = copyElement(*children[i], target, wstr(children[i]->name));
        }
        return hr;
    }
    HRESULT MoveElementTo(const OLECHAR *name, IStorage *target, const OLECHAR *newName, uint32_t copy) override
    {
        const EntryPtr found = m_entry->find(toQString(name));
        if (!found || !target)
            return found ? E_POINTER : STG_E_FILENOTFOUND;
        const HRESULT hr = copyElement(*found, target, newName ? newName : name);
        // The original goes only after a copy that succeeded, and a nonzero `copy` keeps it.
        return FAILED(hr) || copy ? hr : DestroyElement(name);
    }
    HRESULT Commit(uint32_t) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }
    HRESULT EnumElements(uint32_t, void *, uint32_t, IEnumSTATSTG **out) override
    {
        if (!out)
            return E_POINTER;
        *out = new Elements(m_entry->children, 0);
        return S_OK;
    }
    HRESULT DestroyElement(const OLECHAR *name) override
    {
        const EntryPtr found = m_entry->find(toQString(name));
        if (!found)
            return STG_E_FILENOTFOUND;
        auto &children = m_entry->children;
        children.erase(std::find(children.begin(), children.end(), found));
        return S_OK;
    }
    HRESULT RenameElement(const OLECHAR *name, const OLECHAR *newName) override
    {
        const EntryPtr found = m_entry->find(toQString(name));
        if (!found)
            return STG_E_FILENOTFOUND;
        const EntryPtr taken = m_entry->find(toQString(newName));
        // Finding the element itself under the new name is no clash.
        if (!isName(newName) || (taken && taken != found))
            return taken ? STG_E_FILEALREADYEXISTS : STG_E_INVALIDNAME;
        // Taken out under the old name, which DestroyElement looks for, and put back under the new
        // one. `found` keeps the entry alive in between.
        const HRESULT hr = DestroyElement(name);
        if (SUCCEEDED(hr)) {
            found->name = toQString(newName);
            m_entry->insert(found);
        }
        return hr;
    }
    HRESULT SetElementTimes(const OLECHAR *name, const uint64_t *created, const uint64_t *, const uint64_t *modified) override
    {
        // No name means this storage itself. A null time leaves the old one as it is, and the time
        // of last access isn't kept.
        const EntryPtr found = name ? m_entry->find(toQString(name)) : m_entry;
        if (!found)
            return STG_E_FILENOTFOUND;
        if (created)
            found->created = *created;
        if (modified)
            found->modified = *modified;
        return S_OK;
    }
    HRESULT SetClass(const CLSID &id) override
    {
        m_entry->classId = id;
        return S_OK;
    }
    HRESULT SetStateBits(uint32_t bits, uint32_t mask) override
    {
        // Only bits in the mask change: state 0xA with bits 0x1 and mask 0x3 becomes 0x9.
        m_entry->stateBits = (m_entry->stateBits & ~mask) | (bits & mask);
        return S_OK;
    }
    HRESULT Stat(STATSTG *stat, uint32_t flags) override
    {
        if (!stat)
            return E_POINTER;
        fillStat(*m_entry, flags, stat);
        return S_OK;
    }

private:
    static bool isName(const OLECHAR *name)
    {
        // A compound file has room for 32 units of a name, the final zero included, which leaves
        // 31. The name may not be null.
        const size_t length = wcslen(name);
        return length > 0 && length < 32 && !wcschr(name, '/') && !wcschr(name, '\\') && !wcschr(name, ':') && !wcschr(name, '!');
    }

    // On success the new entry is in the tree and in `fresh`, while `out` is only set to null for
    // the caller to fill. A refusal leaves the tree as it was.
    template <class Face>
    HRESULT create(const OLECHAR *name, uint32_t mode, bool isStorage, Face **out, EntryPtr *fresh)
    {
        if (!out)
            return E_POINTER;
        *out = nullptr;
        if (!isName(name))
            return STG_E_INVALIDNAME;
        // With STGM_CREATE the old element is replaced, be it a stream or a storage. Objects still
        // open on it keep the old entry and no longer touch the tree.
        if (m_entry->find(toQString(name))) {
            if (!(mode & STGM_CREATE))
                return STG_E_FILEALREADYEXISTS;
            DestroyElement(name);
        }
        *fresh = std::make_shared<StorageEntry>();
        (*fresh)->name = toQString(name);
        (*fresh)->isStorage = isStorage;
        // Only storages get times. A stream gets a block of no bytes at once, because streams are
        // made on the block of their entry.
        if (isStorage)
            (*fresh)->created = (*fresh)->modified = now();
        else
            (*fresh)->data = shareBlock(_XGblAlloc(GblMovableZeroed, 0));
        m_entry->insert(*fresh);
        return S_OK;
    }

    template <class Face>
    EntryPtr open(const OLECHAR *name, bool isStorage, Face **out) const
    {
        if (!out)
            return nullptr;
        *out = nullptr;
        const EntryPtr found = m_entry->find(toQString(name));
        // A stream doesn't count as found when a storage is wanted, nor the other way round.
        return found && found->isStorage == isStorage ? found : nullptr;
    }

    /// Through the interface, since the target may be anybody's.
    HRESULT copyElement(const StorageEntry &element, IStorage *target, const OLECHAR *name) const
    {
        // STGM_CREATE lets the copy replace an element of the same name in the target.
        constexpr uint32_t mode = STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
        if (!element.isStorage) {
            tv_stdptr<IStream> stream;
            const HRESULT hr = target->CreateStream(name, mode, 0, 0, stream.put());
            return FAILED(hr) ? hr : writeToStream(stream.get(), gblToBytes(element.data.get()));
        }
        tv_stdptr<IStorage> storage;
        HRESULT hr = target->CreateStorage(name, mode, 0, 0, storage.put());
        if (FAILED(hr))
            return hr;
        // The answers to these three calls are ignored, so a target that refuses them still gets
        // the contents. The times are set through the parent, by name.
        storage->SetClass(element.classId);
        storage->SetStateBits(element.stateBits, 0xFFFFFFFF);
        target->SetElementTimes(name, &element.created, nullptr, &element.modified);
        // Goes down the tree and stops at the first failure; what was copied by then stays in the
        // target.
        for (size_t i = 0; SUCCEEDED(hr) && i < element.children.size(); ++i)
            hr = copyElement(*element.children[i], storage.get(), wstr(element.children[i]->name));
        return hr;
    }

    EntryPtr m_entry;
};

EntryPtr emptyRoot()
{
    auto root = std::make_shared<StorageEntry>();
    root->isStorage = true;
    root->modified = now();
    return root;
}

}

HRESULT StgCreateDocfile(IStorage **out)
{
    if (!out)
        return E_POINTER;
    *out = new Storage(emptyRoot());
    return S_OK;
}

HRESULT openStorageBytes(const QByteArray &bytes, IStorage **out)
{
    if (!out)
        return E_POINTER;
    // Bytes that can't be read give no root; the caller then gets a null storage along with the
    // error.
    const EntryPtr root = readCompoundFile(bytes);
    *out = root ? new Storage(root) : nullptr;
    return root ? S_OK : STG_E_INVALIDHEADER;
}

QByteArray storageToBytes(IStorage *storage)
{
    if (!storage)
        return {};
    // One of our own is written straight from its entry, which may also be a storage inside
    // another and then becomes the root of the bytes.
    if (auto *own = dynamic_cast<Storage *>(storage))
        return writeCompoundFile(own->entry());
    // The writer needs our entries, so a foreign storage is first copied into an empty tree of
    // ours. If that fails, the answer is empty and not a partial file.
    auto copy = zbase::adoptPtr(new Storage(emptyRoot()));
    return SUCCEEDED(storage->CopyTo(0, nullptr, nullptr, copy.get())) ? writeCompoundFile(copy->entry()) : QByteArray();
}
