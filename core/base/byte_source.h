#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include <QByteArray>
#include <QString>

namespace zbase {

/// Bytes that are fetched when somebody wants them: a picture that still lies in its file, an unknown part to write
/// back. Shared and unchangeable; any thread may read.
class ByteSource {
public:
    virtual ~ByteSource() = default;
    /// Known without reading.
    virtual int64_t size() const = 0;
    /// CRC-32, known without reading: equal contents have equal values. Compare the bytes before trusting it.
    virtual uint32_t checksum() const = 0;
    /// Null when the bytes can no longer be had, or are too many to be held at once.
    virtual QByteArray read() const = 0;
    /// Hands them over piece by piece, for films that are longer than the memory. False when they can't be had whole, or weren't taken.
    virtual bool copyTo(const std::function<bool(const QByteArray &)> &take) const;
    /// What lies at a place, at most so many. Null where they can only be had from the beginning.
    virtual QByteArray readFrom(int64_t, int64_t) const { return {}; }
    /// What the bytes were called where they come from; empty when that is unknown.
    virtual QString name() const { return {}; }
};

using ByteSourcePtr = std::shared_ptr<const ByteSource>;

bool isSameContent(const ByteSource &a, const ByteSource &b);
/// CRC-32 of all bytes so far; begins with 0.
uint32_t checksumOf(const QByteArray &bytes, uint32_t before = 0);
/// Equal for equal contents in all documents of this program, nearly always without reading. Equal checksums don't tell that: others can make a picture
/// that has the one of people's own.
QString tokenOf(const ByteSourcePtr &bytes);
/// A source over bytes that are in memory already.
ByteSourcePtr byteSource(const QByteArray &bytes, const QString &name = {});
/// The file as it is now, whatever happens to it later. Large ones are copied beside other temporary files and take no
/// memory. Null when it can't be read, or when there is no room for the copy.
/// real: gets which file that was. Others may lead a name elsewhere at any moment, so who judges files judges this.
ByteSourcePtr fileSource(const QString &path, QString *real = nullptr);

}
