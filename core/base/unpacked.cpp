/*
 * Inflates a zlib or gzip stream into a buffer that grows until the stream ends or the cap is
 * reached; data with a length in front uses that length as its cap.
 */
#include "core/base/unpacked.h"

#include <QtEndian>

#include <zlib.h>

#include <algorithm>

QByteArray unpacked(const QByteArray &packed, int most)
{
    constexpr int AnyHeader = 32, Least = 64 << 10;
    z_stream stream {};
    if (inflateInit2(&stream, MAX_WBITS + AnyHeader) != Z_OK)
        return {};
    QByteArray all;
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(packed.constData()));
    stream.avail_in = uInt(packed.size());
    int state = Z_OK;
    while (state == Z_OK && all.size() < most) {
        // Grows by 64 KiB first, then doubles to 128 and 256 KiB, with the last step cut so that
        // the total never passes most.
        const int done = all.size(), more = std::min(std::max(done, Least), most - done);
        all.resize(done + more);
        stream.next_out = reinterpret_cast<Bytef *>(all.data() + done);
        stream.avail_out = uInt(more);
        state = inflate(&stream, Z_NO_FLUSH);
        all.resize(done + more - int(stream.avail_out));
    }
    inflateEnd(&stream);
    // Stopping at the cap before the end, or running out of input, leaves another state, so
    // partial data is dropped.
    return state == Z_STREAM_END ? all : QByteArray();
}

QByteArray unpackedWithLength(const QByteArray &packed, int most)
{
    constexpr int Length = 4;
    const quint32 told = packed.size() < Length ? 0 : qFromBigEndian<quint32>(packed.constData());
    return told > quint32(most) ? QByteArray() : unpacked(QByteArray::fromRawData(packed.constData() + Length, std::max(0, packed.size() - Length)), int(told));
}
