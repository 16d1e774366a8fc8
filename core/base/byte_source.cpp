#include "core/base/byte_source.h"

#include <array>

namespace zbase {

namespace {

uint32_t crc32(const QByteArray &bytes)
{
    static const auto table = [] {
        std::array<uint32_t, 256> values {};
        for (uint32_t i = 0; i < 256; ++i) {
            uint32_t c = i;
            for (int bit = 0; bit < 8; ++bit)
                c = (c >> 1) ^ (c & 1 ? 0xEDB88320u : 0);
            values[i] = c;
        }
        return values;
    }();
    uint32_t crc = ~0u;
    for (const char c : bytes)
        crc = table[(crc ^ uint8_t(c)) & 0xFF] ^ (crc >> 8);
    return ~crc;
}

class MemorySource final : public ByteSource {
public:
    MemorySource(const QByteArray &bytes, const QString &name)
        : m_bytes(bytes)
        , m_name(name)
        , m_checksum(crc32(bytes))
    {
    }
    int64_t size() const override { return m_bytes.size(); }
    uint32_t checksum() const override { return m_checksum; }
    QByteArray read() const override { return m_bytes; }
    QString name() const override { return m_name; }

private:
    QByteArray m_bytes;
    QString m_name;
    uint32_t m_checksum;
};

}

ByteSourcePtr byteSource(const QByteArray &bytes, const QString &name)
{
    return std::make_shared<MemorySource>(bytes, name);
}

}
