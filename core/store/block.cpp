/*
 * Keeps a text or a run of bytes in one allocation, with its count and size in a header right
 * before the data. Callers hold the data address, and the header is found by stepping back from
 * it. A block starts with one reference, ref() and unref() move the count, and the last holder
 * frees the memory.
 */
#include "core/store/block.h"

#include <QString>
#include <atomic>
#include <new>

namespace {

struct Header {
    std::atomic<uint32_t> shares;
    uint32_t size;
};
static_assert(sizeof(Header) == 8, "data must stay aligned for pointers and doubles");

Header *headerOf(ZVALUE block)
{
    return reinterpret_cast<Header *>(block) - 1;
}

ZVALUE makeBlock(const void *bytes, uint32_t size, uint32_t padding)
{
    void *memory = ::operator new(sizeof(Header) + size + padding);
    auto *header = new (memory) Header { { 1 }, size + padding };
    auto *data = reinterpret_cast<uint8_t *>(header + 1);
    // The source may be null when the size is 0, as for the empty block, and memcpy must not see a
    // null pointer.
    if (size)
        std::memcpy(data, bytes, size);
    std::memset(data + size, 0, padding);
    return reinterpret_cast<ZVALUE>(data);
}

}

ZVALUE KSharedBlock::fromString(const WCHAR *text)
{
    if (!text)
        return 0;
    return makeBlock(text, static_cast<uint32_t>(std::char_traits<WCHAR>::length(text) * sizeof(WCHAR)), sizeof(WCHAR));
}

ZVALUE KSharedBlock::fromString(const QString &text)
{
    if (text.isNull())
        return 0;
    return makeBlock(text.utf16(), static_cast<uint32_t>(text.size()) * sizeof(WCHAR), sizeof(WCHAR));
}

ZVALUE KSharedBlock::fromBytes(const void *bytes, uint32_t size)
{
    return makeBlock(bytes, size, 0);
}

void KSharedBlock::ref(ZVALUE block)
{
    if (block)
        headerOf(block)->shares.fetch_add(1, std::memory_order_relaxed);
}

void KSharedBlock::unref(ZVALUE block)
{
    if (!block)
        return;
    Header *header = headerOf(block);
    // The last holder needs no locked instruction: nobody else can raise the count any more.
    if (header->shares.load(std::memory_order_acquire) == 1
        || header->shares.fetch_sub(1, std::memory_order_acq_rel) == 1)
        ::operator delete(header);
}

ZVALUE KSharedBlock::emptyBlock()
{
    // The static keeps the first reference for good, so balanced calls of ref() and unref() never
    // free this block.
    static const ZVALUE empty = makeBlock(nullptr, 0, sizeof(WCHAR));
    return empty;
}

const WCHAR *KSharedBlock::text(ZVALUE block)
{
    return block ? reinterpret_cast<const WCHAR *>(block) : u"";
}

QString KSharedBlock::toQString(ZVALUE block)
{
    // Needs a block with a terminating zero, which the -1 takes off: "ab" has a size of 6 bytes,
    // so 6 / 2 - 1 gives 2 characters.
    return block ? QString::fromUtf16(text(block), static_cast<int>(size(block) / sizeof(WCHAR)) - 1) : QString();
}

uint32_t KSharedBlock::size(ZVALUE block)
{
    return block ? headerOf(block)->size : 0;
}

bool KSharedBlock::isEqual(ZVALUE a, ZVALUE b)
{
    // A null value equals just another null value, so "no text" and the empty text differ here.
    return a == b
        || (a && b && size(a) == size(b)
            && std::memcmp(reinterpret_cast<const void *>(a), reinterpret_cast<const void *>(b), size(a)) == 0);
}
