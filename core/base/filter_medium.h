#pragma once
// Where a document is read from or written to: a file, a stream, a storage or a block of memory.
#include "core/base/memory.h"
#include "core/base/strings.h"
#include "core/base/variant.h"

struct IKApplication;
struct IStorage;
struct IStream;

enum FilterMediumKind : uint32_t { MediumNone = 0, MediumMemory = 1, MediumFile = 2, MediumStream = 4, MediumStorage = 8 };

/// A plain record: _zav_CopyFilterMedium and _zav_ReleaseFilterMedium know what it owns.
struct tagFILTERMEDIUM {
    uint32_t kind = MediumNone;
    union {
        BSTR name = nullptr;
        IStream *stream;
        IStorage *storage;
        HGBL block;
    };
    uint32_t mode = 0x1012; ///< STGM values for what must be opened
    ZVALUE context = 0; ///< the program's arguments for a load: borrowed, copied without counting
    ZVALUE second = 0;
};

/// The name and a block are copied, interfaces are counted.
HRESULT _zav_CopyFilterMedium(const tagFILTERMEDIUM *source, tagFILTERMEDIUM *target);
void _zav_ReleaseFilterMedium(tagFILTERMEDIUM *medium);

/// Releases a medium at the end of a scope.
class KFilterMediumGuardian {
public:
    explicit KFilterMediumGuardian(tagFILTERMEDIUM &medium) : m_medium(medium) { }
    ~KFilterMediumGuardian() { _zav_ReleaseFilterMedium(&m_medium); }
    KFilterMediumGuardian(const KFilterMediumGuardian &) = delete;

private:
    tagFILTERMEDIUM &m_medium;
};

/// The same as a counted object, for scripts and for converters.
struct IKFilterMedium : IUnknown {
    virtual const tagFILTERMEDIUM *medium() = 0;
};
Z_NAMED_IID(IKFilterMedium)

/// Source: a VT_BSTR path for files, VT_UNKNOWN for streams and storages. Owner and application are not held.
HRESULT _zav_CreateFilterMedium(IKFilterMedium **out, IKApplication *application, IUnknown *owner, uint32_t kind,
    const VARIANT &source, ZVALUE extra);
inline HRESULT _zav_CreateMedium(IKFilterMedium **out, IKApplication *application, IUnknown *owner, uint32_t kind,
    const VARIANT &source, ZVALUE extra)
{
    return _zav_CreateFilterMedium(out, application, owner, kind, source, extra);
}
/// The caller keeps the record and still has to release it.
HRESULT _zav_ConvertFMToIFM(const tagFILTERMEDIUM *medium, IKFilterMedium **out);
/// What another program of the same user has put into shared memory of that name; a copy.
HRESULT _zav_CreateShmStorageMedium(IKFilterMedium **out, const QString &name);

/// The bytes of the medium, whatever it is; false when it can't be read. A storage comes as a compound file.
bool readMedium(const tagFILTERMEDIUM *medium, QByteArray *bytes);
