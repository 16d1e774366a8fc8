/*
 * Makes RC4 keys from a password and turns the bytes of a presentation with them. A lock is either
 * read from the session record, and then opensWith() has to accept a password first, or made new
 * with random salt. Both ways set m_base, from which key() derives a key for each block number;
 * whatever opens or closes bytes depends on it. Objects, pictures and summary streams differ in
 * where the cipher starts anew and which block number they take.
 */
#include "modules/pptreader/lock.h"

#include <QCryptographicHash>
#include <QRandomGenerator>

#include <array>
#include <numeric>

namespace ppt {

/// The stream cipher that these files use; the same run locks and unlocks.
class Cipher {
public:
    // Shuffles the numbers 0 to 255 by the key, whose bytes repeat: of 16 bytes, i = 17 uses
    // key[1]. The key must not be empty, as its size is a divisor.
    explicit Cipher(const QByteArray &key)
    {
        std::iota(m_state.begin(), m_state.end(), uint8_t(0));
        for (int i = 0, j = 0; i < 256; ++i) {
            j = (j + m_state[size_t(i)] + uint8_t(key[i % key.size()])) & 0xFF;
            std::swap(m_state[size_t(i)], m_state[size_t(j)]);
        }
    }

    // Goes on where the last call stopped, so two calls on one Cipher equal a single run over both
    // pieces. m_i and m_j wrap from 255 to 0 by their type.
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
    // Gives fewer bytes when the record ends early, which the size check of m_checkHash below
    // notices.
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
    // A second cursor reads the numbers, while c skips the whole header, however long the name at
    // its end is.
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
    // A length of 0 bits counts as 40: 128 gives 16 bytes, 0 gives 5.
    m_keyBytes = bits ? int(bits / 8) : 5;
    // Without a number it is the usual one.
    m_isKnown = session.type == RtCryptSession && (!algorithm || algorithm == StreamCipher) && m_keyBytes >= 5 && m_keyBytes <= 16
        && m_checkHash.size() == HashSize;
}

static QByteArray baseOf(const QByteArray &salt, const QString &password)
{
    return sha1(salt + QByteArray(reinterpret_cast<const char *>(password.utf16()), password.size() * 2));
}

Lock::Lock(const QString &password)
    : m_keyBytes(16)
    , m_isKnown(true)
{
    constexpr int Size = 16;
    for (QByteArray *bytes : { &m_salt, &m_check }) {
        bytes->resize(Size);
        QRandomGenerator::system()->generate(bytes->begin(), bytes->end());
    }
    m_base = baseOf(m_salt, password);
    // The hash must be taken while m_check is still plain. Then one cipher runs through both, the
    // check first, just as opensWith() undoes it.
    m_checkHash = sha1(m_check);
    Cipher cipher(key(0));
    cipher.run(m_check.data(), m_check.size());
    cipher.run(m_checkHash.data(), m_checkHash.size());
}

QByteArray Lock::session() const
{
    enum : uint32_t { Flags = 4, StreamCipher = 0x6801, Sha1 = 0x8004, OfCiphers = 1 };
    const QString provider = QStringLiteral("Microsoft Enhanced Cryptographic Provider v1.0"); // by this name systems find the cipher
    QByteArray out;
    const auto add = [&out](auto... numbers) { (out.append(reinterpret_cast<const char *>(&numbers), sizeof numbers), ...); };
    QByteArray name(reinterpret_cast<const char *>(provider.utf16()), (provider.size() + 1) * 2);
    constexpr uint32_t Numbers = 8 * sizeof(uint32_t);
    // The last number is the length of the header: eight numbers and the name with its final zero,
    // 32 + 47 * 2 = 126 bytes.
    add(uint16_t(2), uint16_t(2), uint32_t(Flags), Numbers + uint32_t(name.size()));
    add(uint32_t(Flags), uint32_t(0), uint32_t(StreamCipher), uint32_t(Sha1), uint32_t(m_keyBytes * 8), uint32_t(OfCiphers), uint32_t(0), uint32_t(0));
    out += name;
    add(uint32_t(m_salt.size()));
    out += m_salt + m_check;
    add(uint32_t(m_checkHash.size()));
    return out + m_checkHash;
}

// Takes the start of a hash over m_base and the block number. A key of 5 bytes is filled up with
// zeros to 16, since the cipher's shuffle depends on the length of the key, too.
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
    m_base = baseOf(m_salt, text);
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
    // The size of the body stands in the locked head, so that is opened first, and the same cipher
    // goes on behind it.
    cipher.run(start, HeaderSize);
    cipher.run(start + HeaderSize, recordAt(*stream, offset).size);
}

void Lock::closeObject(QByteArray *stream, uint32_t offset, uint32_t number) const
{
    constexpr int HeaderSize = 8;
    // Here the size has to be read before turning, while the head is plain.
    turn(stream, int(offset), HeaderSize + recordAt(*stream, offset).size, number);
}

/// The same for opening and closing.
void Lock::turn(QByteArray *bytes, int at, int size, uint32_t block) const
{
    at = qBound(0, at, bytes->size());
    Cipher(key(block)).run(bytes->data() + at, qBound(0, size, bytes->size() - at));
}

/// The head and each field behind it are locked by themselves.
void Lock::turnPictures(QByteArray *stream, bool isLocked) const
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
        // The head tells type and size only while it is plain: before its turn when locking, after
        // it when unlocking.
        const Record plain = recordAt(*stream, uint32_t(start));
        open(HeaderSize);
        const Record picture = isLocked ? recordAt(*stream, uint32_t(start)) : plain;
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
        // If the size is too small for the fields, this is negative: nothing is turned and at goes
        // back to end. The next line still moves on by at least a head, so the loop comes to its
        // end.
        open(end - at);
        at = qMax(end, start + HeaderSize);
    }
}

// A place and size of the list, the streams, the list: how many, then for each its place, size, block and name.

Lock::Streams Lock::openStreams(const QByteArray &locked) const
{
    constexpr int HeadSize = 8, Rest = 5;
    QByteArray bytes = locked;
    turn(&bytes, 0, HeadSize, 0);
    Cursor head(bytes.constData(), bytes.size());
    const int listAt = head.length();
    const int listSize = qMin(head.i32(), head.left() - listAt + HeadSize);
    if (listSize <= 0)
        return {};
    // Taken from the locked bytes, as the list starts the cipher anew instead of going on behind
    // the head.
    QByteArray list = locked.mid(listAt, listSize);
    turn(&list, 0, list.size(), 0);
    Cursor c(list.constData(), list.size());
    Streams streams;
    int room = locked.size(); // streams that lie in each other would fill the memory
    for (uint32_t count = c.u32(); count > 0 && c.left() > HeadSize; --count) {
        const uint32_t at = c.u32(), size = c.u32();
        const int block = c.u16(), letters = c.u8();
        c.skip(Rest);
        const Record name { 0, 0, c.data(), qMin(letters * 2, c.left()) };
        c.skip((letters + 1) * 2);
        // Together the streams may take no more than the size of the input: of 1000 bytes, a
        // second stream of 600 ends the loop, and the first is kept.
        if (at > uint32_t(locked.size()) || size > uint32_t(room))
            break;
        QByteArray stream = locked.mid(int(at), int(size));
        turn(&stream, 0, stream.size(), uint32_t(block));
        room -= stream.size();
        streams.emplace_back(name.string(), stream);
    }
    return streams;
}

QByteArray Lock::closeStreams(const Streams &streams) const
{
    constexpr int HeadSize = 8;
    constexpr uint8_t IsStream = 1;
    QByteArray out(HeadSize, '\0'), list;
    const auto add = [](QByteArray &to, auto... numbers) { (to.append(reinterpret_cast<const char *>(&numbers), sizeof numbers), ...); };
    add(list, uint32_t(streams.size()));
    uint16_t block = 0;
    for (const auto &[name, stream] : streams) {
        // The place is the size of out before the stream is added. The first lies at 8, behind the
        // room for the head; if it has 100 bytes, the next lies at 108.
        add(list, uint32_t(out.size()), uint32_t(stream.size()), block, uint8_t(name.size()), IsStream, uint32_t(0));
        list.append(reinterpret_cast<const char *>(name.utf16()), (name.size() + 1) * 2);
        out += stream;
        turn(&out, out.size() - stream.size(), stream.size(), block++);
    }
    QByteArray head;
    // The head can only be filled in now that the place and size of the list are known.
    add(head, uint32_t(out.size()), uint32_t(list.size()));
    turn(&list, 0, list.size(), 0);
    turn(&head, 0, head.size(), 0);
    return out.replace(0, HeadSize, head) + list;
}

}
