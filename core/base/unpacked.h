#pragma once
#include <QByteArray>

/// What zlib or gzip has packed. Null when it is damaged, or longer than that: few bytes of a stranger may stand for gigabytes.
QByteArray unpacked(const QByteArray &packed, int most);
/// The same of what qCompress() made, which begins with its length.
QByteArray unpackedWithLength(const QByteArray &packed, int most);
