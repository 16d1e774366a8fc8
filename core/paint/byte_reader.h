/*
 * Takes numbers of either byte order out of a file held in memory, so that whoever parses a format
 * can follow the offsets it finds there without comparing them with the size first.
 */
#pragma once
#include <QByteArray>
#include <QtEndian>

#include <cstring>

namespace zpt {

/// Reads numbers at offsets; outside the bytes everything is 0.
class ByteReader {
public:
    explicit ByteReader(const QByteArray &bytes, bool bigEndian)
        : m_bytes(bytes)
        , m_bigEndian(bigEndian)
    {
    }
    int size() const { return m_bytes.size(); }
    quint8 u8(qint64 at) const { return at >= 0 && at < m_bytes.size() ? quint8(m_bytes[int(at)]) : 0; }
    quint16 u16(qint64 at) const { return read<quint16>(at); }
    quint32 u32(qint64 at) const { return read<quint32>(at); }
    // The text ends at its first zero byte, so a signature that holds one can't be asked for
    // whole.
    bool has(qint64 at, const char *text) const
    {
        const int n = int(std::strlen(text));
        return at >= 0 && at + n <= m_bytes.size() && std::memcmp(m_bytes.constData() + at, text, n) == 0;
    }

private:
    template <class T> T read(qint64 at) const
    {
        if (at < 0 || at + qint64(sizeof(T)) > m_bytes.size())
            return 0;
        const char *p = m_bytes.constData() + at;
        return m_bigEndian ? qFromBigEndian<T>(p) : qFromLittleEndian<T>(p);
    }

    // Only a reference: the array has to outlive the reader, so never pass a temporary one.
    const QByteArray &m_bytes;
    bool m_bigEndian;
};

}
