/*
 * Copies, frees, wraps and reads media: records in which one union holds a string, an interface or
 * a memory block, and kind tells which. Copy and release are the pair that handles ownership;
 * FilterMedium puts a record under a reference count and releases it at the end. The functions
 * that make such objects fill the record themselves or go through the copy, and readMedium turns a
 * record into bytes.
 */
#include "core/base/filter_medium.h"
#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/read_contents.h"
#include "core/base/storage.h"

#include <QFile>

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// What target held before is overwritten, not released, so it must own nothing. The assignment at
// first only shares the pointer; the switch then gives target its own string or block, or counts
// one more reference.
HRESULT _zav_CopyFilterMedium(const tagFILTERMEDIUM *source, tagFILTERMEDIUM *target)
{
    if (!source || !target)
        return E_INVALIDARG;
    *target = *source;
    switch (source->kind) {
    case MediumFile: target->name = SysAllocStringLen(source->name, SysStringLen(source->name)); break;
    case MediumStream:
        if (target->stream)
            target->stream->AddRef();
        break;
    case MediumStorage:
        if (target->storage)
            target->storage->AddRef();
        break;
    case MediumMemory: target->block = gblFromBytes(gblToBytes(source->block)); break;
    default: break;
    }
    return S_OK;
}

void _zav_ReleaseFilterMedium(tagFILTERMEDIUM *medium)
{
    if (!medium)
        return;
    // Emptied before anything is let go, so a second release finds MediumNone and does nothing.
    const tagFILTERMEDIUM old = std::exchange(*medium, tagFILTERMEDIUM());
    switch (old.kind) {
    case MediumFile: SysFreeString(old.name); break;
    case MediumStream:
        if (old.stream)
            old.stream->Release();
        break;
    case MediumStorage:
        if (old.storage)
            old.storage->Release();
        break;
    case MediumMemory: _XGblFree(old.block); break;
    default: break;
    }
}

namespace {

class FilterMedium : public zbase::KUnknown<IKFilterMedium> {
public:
    ~FilterMedium() override { _zav_ReleaseFilterMedium(&m_medium); }
    const tagFILTERMEDIUM *medium() override { return &m_medium; }
    tagFILTERMEDIUM m_medium;
};

}

HRESULT _zav_CreateFilterMedium(
    IKFilterMedium **out, IKApplication *, IUnknown *, uint32_t kind, const VARIANT &source, ZVALUE extra)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    const VariantArg from(source);
    auto medium = zbase::adoptPtr(new FilterMedium);
    medium->m_medium.context = extra;
    switch (kind) {
    case MediumFile:
        if (!from.isText())
            return E_INVALIDARG;
        medium->m_medium.name = SysAllocString(from.toBstr());
        break;
    case MediumStream: medium->m_medium.stream = zbase::queryInterface<IStream>(from.toUnknown()).detach(); break;
    case MediumStorage: medium->m_medium.storage = zbase::queryInterface<IStorage>(from.toUnknown()).detach(); break;
    default: return E_INVALIDARG;
    }
    // The members of the union share their place, so name stands for the stream and the storage
    // too: null means that source didn't offer the interface.
    if (!medium->m_medium.name)
        return E_INVALIDARG;
    // Set last: until then the kind is MediumNone, and the destructor has nothing to release on
    // the early returns.
    medium->m_medium.kind = kind;
    *out = medium.detach();
    return S_OK;
}

HRESULT _zav_ConvertFMToIFM(const tagFILTERMEDIUM *medium, IKFilterMedium **out)
{
    if (!medium || !out)
        return E_INVALIDARG;
    auto *made = new FilterMedium;
    *out = made;
    return _zav_CopyFilterMedium(medium, &made->m_medium);
}

HRESULT _zav_CreateShmStorageMedium(IKFilterMedium **out, const QString &name)
{
    if (!out || name.isEmpty() || name.contains(QLatin1Char('/')))
        return E_INVALIDARG;
    *out = nullptr;
    const int handle = shm_open(QFile::encodeName(QLatin1Char('/') + name).constData(), O_RDONLY, 0);
    if (handle < 0)
        return STG_E_FILENOTFOUND;
    struct stat about {};
    QFile memory;
    const bool isOurs = fstat(handle, &about) == 0 && about.st_uid == geteuid();
    // Opened before the owner check is acted on, so that memory closes the handle on a refusal
    // too.
    const bool isOpen = memory.open(handle, QFile::ReadOnly, QFile::AutoCloseHandle);
    if (!isOurs || !isOpen)
        return STG_E_ACCESSDENIED;
    tagFILTERMEDIUM medium;
    medium.kind = MediumMemory;
    medium.block = gblFromBytes(memory.readAll());
    // The object gets its own copy of the block, so this one is freed here.
    const KFilterMediumGuardian guardian(medium);
    return _zav_ConvertFMToIFM(&medium, out);
}

bool readMedium(const tagFILTERMEDIUM *medium, QByteArray *bytes)
{
    if (!medium || !medium->name)
        return false;
    switch (medium->kind) {
    case MediumFile: {
        QFile file(toQString(medium->name));
        if (!openToRead(file))
            return false;
        *bytes = file.readAll();
        ReadContents::tell(file.fileName(), *bytes);
        return file.error() == QFileDevice::NoError;
    }
    case MediumStream: *bytes = readWholeStream(medium->stream); return true;
    // An empty result means failure for a storage, while a stream or block may well be empty.
    case MediumStorage: *bytes = storageToBytes(medium->storage); return !bytes->isEmpty();
    case MediumMemory: *bytes = gblToBytes(medium->block); return true;
    default: return false;
    }
}
