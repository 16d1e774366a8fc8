/*
 * Keeps blocks of memory as shared byte arrays behind a handle, and wraps them in counted buffers.
 * Bytes go in through gblFromBytes and come back through gblToBytes or lockedBytes without being
 * copied, as long as nobody writes. A block has one owner: whoever holds the handle, or the buffer
 * that took it over.
 */
#include "core/base/memory.h"
#include "core/base/block_bytes.h"
#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/strings.h"

#include <QByteArray>
#include <QFile>

#include <climits>
#include <cstdlib>

/// Shared until somebody writes, so that pictures and streams pass their bytes on without copies.
struct GlobalBlock {
    uint32_t flags;
    QByteArray bytes;
};

void *CoTaskMemAlloc(size_t size)
{
    // At least one byte, so that null means failure and not an empty block.
    return std::malloc(size ? size : 1);
}

void *CoTaskMemRealloc(void *memory, size_t size)
{
    // With 0, realloc might free the memory and return null, which would look like a failure.
    return std::realloc(memory, size ? size : 1);
}

void CoTaskMemFree(void *memory)
{
    std::free(memory);
}

/// Counts of the toolkit's byte arrays are signed 32-bit numbers.
static bool fits(size_t size)
{
    return size < size_t(INT_MAX) - 64;
}

HGBL _XGblAlloc(uint32_t flags, size_t size)
{
    // The bytes are zero whatever the flags say.
    return fits(size) ? new GlobalBlock { flags, QByteArray(int(size), 0) } : nullptr;
}

HGBL _XGblReAlloc(HGBL block, size_t size, uint32_t)
{
    // On null the old block is untouched and still belongs to the caller.
    if (!block || !fits(size))
        return nullptr;
    const int before = block->bytes.size();
    block->bytes.resize(int(size));
    // resize() leaves new bytes undefined: from 10 to 16, the last 6 are cleared here.
    if (int(size) > before)
        std::memset(block->bytes.data() + before, 0, size - size_t(before));
    return block;
}

size_t _XGblSize(HGBL block)
{
    return block ? size_t(block->bytes.size()) : 0;
}

void _XGblFree(HGBL block)
{
    delete block;
}

HGBL gblFromBytes(const QByteArray &bytes)
{
    return new GlobalBlock { GblMovable, bytes };
}

QByteArray gblToBytes(HGBL block)
{
    return block ? block->bytes : QByteArray();
}

QByteArray &gblBytes(HGBL block)
{
    // The block must not be null. Writing through the reference separates its bytes from those
    // that share them.
    return block->bytes;
}

namespace {

class LockedBuffer : public zbase::KUnknown<IKLockedBuffer> {
public:
    explicit LockedBuffer(HGBL block)
        : m_block(block)
    {
    }
    ~LockedBuffer() override { _XGblFree(m_block); }

    HRESULT GetData(const void **data, uint32_t *size) override
    {
        // Reading must not make the bytes our own.
        if (data)
            *data = m_block && !m_block->bytes.isEmpty() ? m_block->bytes.constData() : nullptr;
        if (size)
            *size = uint32_t(_XGblSize(m_block));
        return S_OK;
    }
    HRESULT Unlock() override { return S_OK; }
    // Leaves null behind, so that the destructor doesn't free what the caller now owns.
    HGBL detachBlock() override { return std::exchange(m_block, nullptr); }
    QByteArray bytes() const { return gblToBytes(m_block); }

private:
    HGBL m_block;
};

}

// On success the buffer owns the block; without a place for the result, it stays with the caller.
HRESULT _XCreateLBAttachHGbl(IKLockedBuffer **out, HGBL block)
{
    if (!out)
        return E_INVALIDARG;
    *out = new LockedBuffer(block);
    return S_OK;
}

HRESULT createLockedBuffer(IKLockedBuffer **out, const QByteArray &bytes)
{
    // Tested before the block is made, since nobody would free it after a refusal.
    return out ? _XCreateLBAttachHGbl(out, gblFromBytes(bytes)) : E_INVALIDARG;
}

QByteArray lockedBytes(IKLockedBuffer *buffer)
{
    if (!buffer)
        return {};
    if (auto *own = dynamic_cast<LockedBuffer *>(buffer))
        return own->bytes();
    const void *data = nullptr;
    uint32_t size = 0;
    if (FAILED(buffer->GetData(&data, &size)) || !data)
        return {};
    // A deep copy, made before Unlock because the bytes needn't stay in place after it.
    const QByteArray copy(static_cast<const char *>(data), int(size));
    buffer->Unlock();
    return copy;
}
