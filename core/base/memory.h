#pragma once
// Blocks of memory with a size of their own, and counted byte buffers for pictures and media.
#include "core/base/unknown.h"

#include <cstddef>

class QByteArray;

void *CoTaskMemAlloc(size_t size);
void *CoTaskMemRealloc(void *memory, size_t size);
void CoTaskMemFree(void *memory);

struct GlobalBlock;
/// A block that can grow: its address holds only between lock and unlock.
using HGBL = GlobalBlock *;

enum GblFlags : uint32_t { GblMovable = 0x02, GblZeroed = 0x40, GblMovableZeroed = 0x42 };

HGBL _XGblAlloc(uint32_t flags, size_t size);
HGBL _XGblReAlloc(HGBL block, size_t size, uint32_t flags);
size_t _XGblSize(HGBL block);
void _XGblFree(HGBL block);

HGBL gblFromBytes(const QByteArray &bytes);
QByteArray gblToBytes(HGBL block);

/// Bytes that several owners share, such as the data of a picture.
struct IKLockedBuffer : IUnknown {
    /// The bytes stay in place until Unlock; both pointers may be null.
    virtual HRESULT GetData(const void **data, uint32_t *size) = 0;
    virtual HRESULT Unlock() = 0;
    /// Gives up the block: the caller frees it, the buffer is empty afterwards. Null when it lies on none.
    virtual HGBL detachBlock() = 0;
};
Z_IID(IKLockedBuffer, "EF38DA28-50A6-4E96-B587-6D6872046C48")

HRESULT createLockedBuffer(IKLockedBuffer **out, const QByteArray &bytes); ///< shares the bytes
/// Takes over the block.
HRESULT _XCreateLBAttachHGbl(IKLockedBuffer **out, HGBL block);
/// A copy that shares the memory where it can.
QByteArray lockedBytes(IKLockedBuffer *buffer);
