/*
 * Implements streams in memory. A Stream has just a position of its own; the bytes lie in a
 * Ground, which wraps a shared block and is common to a stream and its clones, so a write through
 * one is seen by the others. The creating functions lead to give, which puts a first Stream on a
 * new Ground. The reading helpers accept other IStream implementations too, and readWholeStream
 * takes a shortcut for a Stream from here.
 */
#include "core/base/stream.h"
#include "core/base/block_bytes.h"
#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/ptr.h"
#include "core/base/strings.h"

#include <climits>
#include <cstring>
#include <memory>

namespace {

/// What streams with the same bytes share.
class Ground {
public:
    // Being read-only holds for this Ground alone; another one on the same block may still write.
    explicit Ground(SharedBlock block, bool writable = true)
        : m_block(std::move(block))
        , m_writable(writable)
    {
    }
    const QByteArray &bytes() const { return gblBytes(m_block.get()); }
    int64_t read(int64_t at, char *buffer, int64_t count) const
    {
        // A position past the end makes the difference negative, and the clamp turns it into 0
        // bytes. With 5 bytes there, a read of 4 at position 3 gives 2.
        const int64_t there = std::clamp<int64_t>(bytes().size() - at, 0, count);
        if (there > 0)
            std::memcpy(buffer, bytes().constData() + at, size_t(there));
        return there;
    }
    HRESULT write(int64_t at, const char *buffer, int64_t count)
    {
        // Writing nothing succeeds even on read-only bytes and doesn't grow them, wherever the
        // position is.
        if (count == 0)
            return S_OK;
        if (m_writable && at == bytes().size() && at + count < INT_MAX / 2) { // nothing to clear first
            gblBytes(m_block.get()).append(buffer, int(count));
            return S_OK;
        }
        // A write past the end goes through resize, which refuses read-only bytes itself; a write
        // inside the present size needs the check here. With 5 bytes there, one byte written at 8
        // makes the size 9.
        const HRESULT hr = at + count > bytes().size() ? resize(at + count) : m_writable ? S_OK : STG_E_ACCESSDENIED;
        // The address is taken after the resize, because that may move the bytes. The non-const
        // data() also detaches the array from others that share its memory.
        if (SUCCEEDED(hr))
            std::memcpy(gblBytes(m_block.get()).data() + at, buffer, size_t(count));
        return hr;
    }
    HRESULT resize(int64_t size)
    {
        if (!m_writable)
            return STG_E_ACCESSDENIED;
        return _XGblReAlloc(m_block.get(), size_t(size), 0) ? S_OK : STG_E_MEDIUMFULL;
    }

private:
    const SharedBlock m_block;
    const bool m_writable;
};

class Stream : public zbase::KUnknown<IStream> {
public:
    explicit Stream(std::shared_ptr<Ground> ground, int64_t position = 0)
        : m_ground(std::move(ground))
        , m_position(position)
    {
    }

    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        // The base interface of IStream is answered here and everything else by KUnknown. The
        // caller gets a reference of its own with the pointer.
        if (out && id == iidOf<ISequentialStream>()) {
            *out = static_cast<ISequentialStream *>(this);
            AddRef();
            return S_OK;
        }
        return KUnknown::QueryInterface(id, out);
    }

    HRESULT Read(void *buffer, uint32_t size, uint32_t *read) override
    {
        const int64_t count = m_ground->read(m_position, static_cast<char *>(buffer), size);
        if (read)
            *read = uint32_t(count);
        m_position += count;
        return count == int64_t(size) ? S_OK : S_FALSE;
    }
    HRESULT Write(const void *buffer, uint32_t size, uint32_t *written) override
    {
        const HRESULT hr = m_ground->write(m_position, static_cast<const char *>(buffer), size);
        if (written)
            *written = SUCCEEDED(hr) ? size : 0;
        if (SUCCEEDED(hr))
            m_position += size;
        return hr;
    }
    HRESULT Seek(int64_t move, uint32_t origin, uint64_t *position) override
    {
        const int64_t from = origin == STREAM_SEEK_SET ? 0 : origin == STREAM_SEEK_CUR ? m_position : m_ground->bytes().size();
        // The limits are tested without forming a sum that could overflow. From position 5, a move
        // of -5 is allowed and -6 isn't. A place past the end is fine; it changes no bytes until
        // something is written there.
        if (origin > STREAM_SEEK_END || move < -from || move > LLONG_MAX - from)
            return STG_E_INVALIDFUNCTION;
        m_position = from + move;
        if (position)
            *position = uint64_t(m_position);
        return S_OK;
    }
    // The size is tested while still unsigned, since a larger value would turn negative in the
    // cast. Positions stay as they are, even when they now lie past the end.
    HRESULT SetSize(uint64_t size) override { return size > LLONG_MAX ? STG_E_MEDIUMFULL : m_ground->resize(int64_t(size)); }
    HRESULT CopyTo(IStream *target, uint64_t size, uint64_t *read, uint64_t *written) override
    {
        if (!target)
            return E_POINTER;
        uint64_t copied = 0;
        HRESULT hr = S_OK;
        std::vector<char> buffer(64 * 1024);
        while (copied < size && SUCCEEDED(hr)) {
            uint32_t count = 0;
            hr = Read(buffer.data(), uint32_t(std::min<uint64_t>(buffer.size(), size - copied)), &count);
            // A short read gives S_FALSE, which is no failure, so the end shows as a count of 0.
            // Of 100000 bytes, the first pass copies 65536 and the second 34464.
            if (FAILED(hr) || count == 0)
                break;
            hr = target->Write(buffer.data(), count, nullptr);
            if (SUCCEEDED(hr))
                copied += count;
        }
        if (read)
            *read = copied;
        if (written)
            *written = copied;
        return FAILED(hr) ? hr : S_OK;
    }
    HRESULT Commit(uint32_t) override { return S_OK; }
    HRESULT Revert() override { return S_OK; }
    HRESULT LockRegion(uint64_t, uint64_t, uint32_t) override { return STG_E_INVALIDFUNCTION; }
    HRESULT UnlockRegion(uint64_t, uint64_t, uint32_t) override { return STG_E_INVALIDFUNCTION; }
    HRESULT Stat(STATSTG *stat, uint32_t) override
    {
        if (!stat)
            return E_POINTER;
        *stat = {};
        stat->type = STGTY_STREAM;
        stat->cbSize = uint64_t(m_ground->bytes().size());
        return S_OK;
    }
    HRESULT Clone(IStream **out) override
    {
        if (!out)
            return E_POINTER;
        *out = new Stream(m_ground, m_position);
        return S_OK;
    }

    const QByteArray &bytes() const { return m_ground->bytes(); }

private:
    std::shared_ptr<Ground> m_ground;
    int64_t m_position;
};

HRESULT give(std::shared_ptr<Ground> ground, IStream **out)
{
    *out = new Stream(std::move(ground));
    return S_OK;
}

}

SharedBlock shareBlock(HGBL block)
{
    // The block now belongs to the shared pointer: _XGblFree runs when the last holder goes, so
    // the caller must not free it as well.
    return SharedBlock(block, _XGblFree);
}

HRESULT createStreamOnSharedBlock(const SharedBlock &block, bool writable, IStream **out)
{
    return give(std::make_shared<Ground>(block, writable), out);
}

HRESULT _XCreateFastStreamSpecial(IStream **out)
{
    return createStreamOnBytes({}, out);
}

HRESULT createStreamOnBytes(const QByteArray &bytes, IStream **out)
{
    return out ? give(std::make_shared<Ground>(shareBlock(gblFromBytes(bytes))), out) : E_INVALIDARG;
}

QByteArray readRestOfStream(IStream *stream, int64_t limit)
{
    QByteArray all;
    if (!stream)
        return all;
    // A size told by a stranger is a hint, not a reason to take memory.
    std::vector<char> buffer(64 * 1024);
    while (all.size() < limit) {
        uint32_t count = 0;
        // The last request is cut to what the limit leaves.
        const HRESULT hr = stream->Read(buffer.data(), uint32_t(std::min<int64_t>(int64_t(buffer.size()), limit - all.size())), &count);
        if (FAILED(hr) || count == 0)
            break;
        all.append(buffer.data(), int(count));
    }
    return all;
}

QByteArray readWholeStream(IStream *stream, int64_t limit)
{
    if (!stream)
        return {};
    // A stream from here hands out its array without moving the position; QByteArray shares the
    // memory until one side writes.
    if (const auto *own = dynamic_cast<Stream *>(stream))
        return own->bytes().size() <= limit ? own->bytes() : own->bytes().left(int(limit));
    // Another kind of stream has to be rewound, so its position is noted first and set again after
    // reading.
    uint64_t position = 0;
    stream->Seek(0, STREAM_SEEK_CUR, &position);
    stream->Seek(0, STREAM_SEEK_SET, nullptr);
    const QByteArray all = readRestOfStream(stream, limit);
    stream->Seek(int64_t(position), STREAM_SEEK_SET, nullptr);
    return all;
}

HRESULT writeToStream(IStream *stream, const QByteArray &bytes)
{
    return stream ? stream->Write(bytes.constData(), uint32_t(bytes.size()), nullptr) : E_INVALIDARG;
}
