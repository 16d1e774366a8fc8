#pragma once
// Byte streams in memory.
#include "core/base/memory.h"
#include "core/base/unknown.h"

class QByteArray;

enum STREAM_SEEK : uint32_t { STREAM_SEEK_SET = 0, STREAM_SEEK_CUR = 1, STREAM_SEEK_END = 2 };
enum STGTY : uint32_t { STGTY_STORAGE = 1, STGTY_STREAM = 2 };
enum STATFLAG : uint32_t { STATFLAG_DEFAULT = 0, STATFLAG_NONAME = 1 };

/// What Stat tells. The receiver frees the name with CoTaskMemFree.
struct STATSTG {
    OLECHAR *pwcsName = nullptr;
    uint32_t type = 0; ///< STGTY
    uint64_t cbSize = 0;
    uint64_t mtime = 0, ctime = 0, atime = 0; ///< 100 ns since 1601
    uint32_t grfMode = 0;
    CLSID clsid {};
    uint32_t grfStateBits = 0;
};

struct ISequentialStream : IUnknown {
    /// S_FALSE when fewer bytes came than asked for. The count may be null.
    virtual HRESULT Read(void *buffer, uint32_t size, uint32_t *read) = 0;
    virtual HRESULT Write(const void *buffer, uint32_t size, uint32_t *written) = 0;
};
Z_IID(ISequentialStream, "0C733A30-2A1C-11CE-ADE5-00AA0044773D")

struct IStream : ISequentialStream {
    virtual HRESULT Seek(int64_t move, uint32_t origin, uint64_t *position) = 0;
    virtual HRESULT SetSize(uint64_t size) = 0;
    virtual HRESULT CopyTo(IStream *target, uint64_t size, uint64_t *read, uint64_t *written) = 0;
    virtual HRESULT Commit(uint32_t flags) = 0;
    virtual HRESULT Revert() = 0;
    virtual HRESULT LockRegion(uint64_t offset, uint64_t size, uint32_t type) = 0;
    virtual HRESULT UnlockRegion(uint64_t offset, uint64_t size, uint32_t type) = 0;
    virtual HRESULT Stat(STATSTG *stat, uint32_t flags) = 0;
    /// The same bytes with a position of its own.
    virtual HRESULT Clone(IStream **out) = 0;
};
Z_IID(IStream, "0000000C-0000-0000-C000-000000000046")

/// A new, empty, growing stream in memory.
HRESULT _XCreateFastStreamSpecial(IStream **out);
/// A memory stream that begins with these bytes, at position 0. They are shared until somebody writes.
HRESULT createStreamOnBytes(const QByteArray &bytes, IStream **out);
/// Everything from the start, wherever the stream stands; its position stays. Stops at limit bytes.
QByteArray readWholeStream(IStream *stream, int64_t limit = INT32_MAX);
/// Reads from the present position to the end.
QByteArray readRestOfStream(IStream *stream, int64_t limit = INT32_MAX);
HRESULT writeToStream(IStream *stream, const QByteArray &bytes);

/// Low bits of the mode of storages.
enum STGM : uint32_t {
    STGM_READ = 0,
    STGM_WRITE = 1,
    STGM_READWRITE = 2,
    STGM_SHARE_EXCLUSIVE = 0x10,
    STGM_CREATE = 0x1000,
};
