#pragma once
#include <QByteArray>

#include <cstdint>

/// What unpacks to more than this, and to so many times its packed size, was made to fill the memory.
constexpr int64_t MostDense = 24 << 20;
constexpr int64_t mostUnpacked(int64_t packed, int64_t times) { return packed * times > MostDense ? packed * times : MostDense; }

/// What zlib or gzip has packed. Null when it is damaged, or longer than that: few bytes of a stranger may stand for gigabytes.
QByteArray unpacked(const QByteArray &packed, int most);
/// The same of what qCompress() made, which begins with its length.
QByteArray unpackedWithLength(const QByteArray &packed, int most);
