#include "modules/pptreader/lock.h"

#include <QCryptographicHash>

#include <array>
#include <numeric>

namespace ppt {

/// The stream cipher that these files use; the same run locks and unlocks.
class Cipher {
public:
    explicit Cipher(const QByteArray &key)
    {
        std::iota(m_state.begin(), m_state.end(), uint8_t(0));
        for (int i = 0, j = 0; i < 256; ++i) {
            j = (j + m_state[size_t(i)] + uint8_t(key[i % key.size()])) & 0xFF;
            std::swap(m_state[size_t(i)], m_state[size_t(j)]);
        }
    }

    void run(char *data, int size)
    {
        for (; size > 0; --size, ++data) {
            m_j = uint8_t(m_j + m_state[++m_i]);
            std::swap(m_state[m_i], m_state[m_j]);
            *data = char(uint8_t(*data) ^ m_state[uint8_t(m_state[m_i] + m_state[m_j])]);
        }
    }

private:
    std::array<uint8_t, 256> m_state;
    uint8_t m_i = 0, m_j = 0;
};

static QByteArray sha1(const QByteArray &bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha1);
}

static QByteArray take(Cursor &c, int size)
{
    const QByteArray bytes(c.data(), qMin(size, c.left()));
    c.skip(size);
    return bytes;
}

Lock::Lock(const Record &session)
{
    constexpr uint32_t StreamCipher = 0x6801;
    constexpr int HashSize = 20, SaltSize = 16;
    Cursor c = session.cursor();
    c.skip(8);
    const int headerSize = c.length();
    Cursor header = c;
    header.skip(8);
    const uint32_t algorithm = header.u32();
    header.skip(4);
    const uint32_t bits = header.u32();
    c.skip(headerSize);
    c.skip(4);
    m_salt = take(c, SaltSize);
    m_check = take(c, SaltSize);
    c.skip(4);
    m_checkHash = take(c, HashSize);
    m_keyBytes = bits ? int(bits / 8) : 5;
    // Without a number it is the usual one.
    m_isKnown = session.type == RtCryptSession && (!algorithm || algorithm == StreamCipher) && m_keyBytes >= 5 && m_keyBytes <= 16
        && m_checkHash.size() == HashSize;
}

QByteArray Lock::key(uint32_t block) const
{
    constexpr int ShortKey = 5, FullKey = 16;
    const QByteArray number(reinterpret_cast<const char *>(&block), sizeof block);
    const QByteArray key = sha1(m_base + number).left(m_keyBytes);
    return m_keyBytes == ShortKey ? key.leftJustified(FullKey, '\0') : key;
}

bool Lock::opensWith(const QString &password) const
{
    // What locks files that need no password.
    const QString text = password.isEmpty() ? QStringLiteral("VelvetSweatshop") : password;
    if (!m_isKnown)
        return false;
    m_base = sha1(m_salt + QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2));
    Cipher cipher(key(0));
    QByteArray check = m_check, hash = m_checkHash;
    cipher.run(check.data(), check.size());
    cipher.run(hash.data(), hash.size());
    return sha1(check) == hash;
}

void Lock::openObject(QByteArray *stream, uint32_t offset, uint32_t number) const
{
    constexpr int HeaderSize = 8;
    if (offset > uint32_t(stream->size()) || stream->size() - int(offset) < HeaderSize)
        return;
    char *start = stream->data() + offset;
    Cipher cipher(key(number));
    cipher.run(start, HeaderSize);
    cipher.run(start + HeaderSize, recordAt(*stream, offset).size);
}

/// Each field is locked by itself.
void Lock::openPictures(QByteArray *stream) const
{
    constexpr int HeaderSize = 8;
    const QByteArray first = key(0);
    for (int at = 0; stream->size() - at >= HeaderSize;) {
        const auto open = [&](int size) {
            size = qMin(size, stream->size() - at);
            Cipher(first).run(stream->data() + at, size);
            at += size;
        };
        const int start = at;
        for (const int size : { 2, 2, 4 })
            open(size);
        const Record picture = recordAt(*stream, uint32_t(start));
        const int end = at + picture.size;
        open(16);
        if (picture.instance & 1)
            open(16);
        const bool isMetafile = picture.type >= 0xF01A && picture.type <= 0xF01C;
        if (isMetafile) {
            for (const int size : { 4, 4, 4, 4, 4, 4, 4, 4, 1, 1 })
                open(size);
        } else {
            open(1);
        }
        open(end - at);
        at = qMax(end, start + HeaderSize);
    }
}

}
