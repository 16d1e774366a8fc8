/*
 * Reads and writes packages locked with a password: a compound file in which one stream holds the
 * encrypted package and another describes how it was locked. To read, LockedPackage finds the
 * pieces of that stream, and unlock() picks a scheme from the first bytes of the description,
 * checks the password and gives a RandomAccess that decrypts segments as they are asked for. To
 * write, PackageLocker is a device that encrypts into a nameless file what is written to it.
 * finish() has to come last: it seals, describes and wraps the result. Agile serves both
 * directions, so a change to how it derives keys or numbers segments must suit both.
 */
#include "core/markup/package_encryption.h"

#include "core/base/compound_file.h"
#include "core/base/files.h"
#include "core/base/memory.h"
#include "core/base/temporary_files.h"
#include "core/markup/password_hash.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "core/markup/zip_archive.h"

#include <QBuffer>

#include <openssl/rand.h>

namespace opc {

using namespace xml::literals;

// Streams of our own, which other programs pass over.
static const QString kHint = QStringLiteral("PasswordHint"), kReaders = QStringLiteral("Permissions"), kPackage = QStringLiteral("EncryptedPackage"),
                     kInfo = QStringLiteral("EncryptionInfo");

namespace {

// A multiple of the 16 bytes of an AES block, so a full segment needs no padding; the last one of
// a package may.
constexpr int Segment = 4096;

/// What makes one password give several keys.
constexpr char kInputKey[] = "\xfe\xa7\xd2\x76\x3b\x4b\x9e\x79", kHashKey[] = "\xd7\xaa\x0f\x6d\x30\x61\x34\x4e",
    kSecretKey[] = "\x14\x6e\x0b\xe7\xab\xac\xd0\xd6", kMacKey[] = "\x5f\xb2\xad\x01\x0c\xb9\xe1\xf6",
    kMacValueKey[] = "\xa0\x67\x7f\x02\xb2\x2c\x84\x33";

// Makes hashes fit as keys and start vectors. The 64 bytes of a SHA-512 are cut to 32 for a
// 256-bit key; the 20 of a SHA-1 get four filler bytes for a 192-bit one.
QByteArray fitted(QByteArray bytes, int size)
{
    if (bytes.size() < size)
        bytes.append(QByteArray(size - bytes.size(), 0x36));
    return bytes.left(size);
}

/// AES over whole blocks. `name`: "CBC", "ECB".
class Cipher {
public:
    Cipher(const char *mode, const QByteArray &key, bool encrypts)
        : m_encrypts(encrypts)
        , m_key(key)
    {
        // The length of the key chooses the cipher: 32 bytes and "CBC" give "AES-256-CBC". A
        // length that AES doesn't have finds nothing and leaves null, which isValid() reports.
        m_type = EVP_get_cipherbyname(("AES-" + QByteArray::number(key.size() * 8) + '-' + mode).constData());
    }
    ~Cipher() { EVP_CIPHER_CTX_free(m_state); }
    Cipher(const Cipher &) = delete;
    Cipher &operator=(const Cipher &) = delete;

    bool isValid() const { return m_type != nullptr; }
    /// False leaves the bytes as they were.
    bool run(char *bytes, int size, const QByteArray &start = {}) const
    {
        int done = 0;
        // An empty `start` becomes sixteen filler bytes. ECB has no use for a start vector, so its
        // callers pass none.
        const QByteArray vector = fitted(start, 16);
        // Every call sets key and start vector anew, so nothing chains from one call to the next.
        // Without padding the output is as long as the input and can go in its place; up to 15
        // bytes after the last whole block stay as they are. Although const, this changes what
        // m_state points to: two threads must not run one Cipher at the same time.
        return m_type
            && EVP_CipherInit_ex(m_state, m_type, nullptr, reinterpret_cast<const unsigned char *>(m_key.constData()),
                reinterpret_cast<const unsigned char *>(vector.constData()), m_encrypts)
            && EVP_CIPHER_CTX_set_padding(m_state, 0)
            && EVP_CipherUpdate(m_state, reinterpret_cast<unsigned char *>(bytes), &done,
                reinterpret_cast<const unsigned char *>(bytes), size & ~15);
    }
    QByteArray run(QByteArray bytes, const QByteArray &start = {}) const
    {
        // Fills up to whole blocks: 20 bytes get 12 zeros. The result can therefore be longer than
        // the value that was meant, and callers who know the true length cut it.
        bytes.append(QByteArray(-bytes.size() & 15, 0));
        run(bytes.data(), bytes.size(), start);
        return bytes;
    }

private:
    const bool m_encrypts;
    const QByteArray m_key;
    const EVP_CIPHER *m_type;
    EVP_CIPHER_CTX *const m_state = EVP_CIPHER_CTX_new();
};

/// The present way: a description in markup names salts, algorithms and the key, which the password hides.
struct Agile {
    struct Method {
        QByteArray salt, hash;
        int keySize = 0; ///< bytes

        void read(const xml::Reader &xml)
        {
            salt = QByteArray::fromBase64(xml.string("saltValue"_x).toLatin1());
            hash = xml.string("hashAlgorithm"_x).toLatin1();
            // Bounded before it is narrowed to int: 256 bits give 32 bytes, a negative number 0
            // and an absurd one 32. Sizes in between that AES lacks, such as 12, find no cipher
            // later, and unlock() answers Unknown.
            keySize = int(qBound<int64_t>(0, xml.integer("keyBits"_x) / 8, 32));
            isKnown = xml.string("cipherAlgorithm"_x) == QLatin1String("AES")
                && xml.string("cipherChaining"_x) == QLatin1String("ChainingModeCBC");
        }
        bool isKnown = false;
    };
    Method data, password;
    int64_t spins = 0;
    QByteArray input, inputHash, secret;

    void read(xml::Reader &xml)
    {
        for (xml::Children child(xml); child.next();) {
            if (xml.localName() == "keyData") {
                data.read(xml);
            } else if (xml.localName() == "encryptedKey") {
                password.read(xml);
                spins = xml.integer("spinCount"_x);
                const auto value = [&](uint64_t name) { return QByteArray::fromBase64(xml.string(name).toLatin1()); };
                input = value("encryptedVerifierHashInput"_x);
                inputHash = value("encryptedVerifierHashValue"_x);
                secret = value("encryptedKeyValue"_x);
            } else {
                // Other elements may be wrappers, so the search goes down into them: the
                // encryptedKey lies two levels below the root, in keyEncryptors and keyEncryptor.
                // Should there be several, the last one read counts.
                read(xml);
            }
        }
    }
    // `password` is the result of Hash::ofPassword here, not what was typed. Hashing it again with
    // eight bytes for the purpose gives a separate key for each value, while the slow part is done
    // once.
    static Cipher cipher(const Hash &hash, const QByteArray &password, const char *purpose, int keySize, bool encrypts)
    {
        return { "CBC", fitted(hash(password, QByteArray(purpose, 8)), keySize), encrypts };
    }
    Unlocked unlock(const QString &text, QByteArray *key) const
    {
        const Hash hash(password.hash.constData()), dataHash(data.hash.constData());
        // Checked before the slow hashing, because the number of rounds comes from the file: a
        // count above MaxSpins would keep the caller waiting.
        if (!hash.isValid() || !dataHash.isValid() || !data.isKnown || !password.isKnown || spins < 0
            || spins > MaxSpins)
            return Unlocked::Unknown;
        const QByteArray base = hash.ofPassword(text, password.salt, spins);
        const auto open = [&](const char *purpose, const QByteArray &bytes) {
            return cipher(hash, base, purpose, password.keySize, false).run(bytes, password.salt);
        };
        // Just the key lengths are tested here. Without this, a size that AES lacks would leave
        // the bytes undecrypted and look like a wrong password.
        if (!Cipher("CBC", QByteArray(password.keySize, 0), false).isValid()
            || !Cipher("CBC", QByteArray(data.keySize, 0), false).isValid())
            return Unlocked::Unknown;
        // The file holds a random input and its hash, both encrypted. The right password decrypts
        // both so that they match again. The stored hash is cut because it was filled to whole
        // blocks: 20 bytes of a SHA-1 take up 32. `key` is set after this test has passed, so it
        // stays untouched otherwise.
        const QByteArray wanted = hash(open(kInputKey, input).left(password.salt.size()));
        if (open(kHashKey, inputHash).left(wanted.size()) != wanted)
            return Unlocked::WrongPassword;
        *key = open(kSecretKey, secret).left(data.keySize);
        return Unlocked::Yes;
    }
    /// Each segment begins anew, so that one can be read without those before it. first: the number of the first one.
    bool run(QByteArray &bytes, int64_t first, const QByteArray &key, bool encrypts) const
    {
        const Hash hash(data.hash.constData());
        const Cipher cipher("CBC", key, encrypts);
        bool isDone = hash.isValid();
        // The start vector is a hash of the salt and the segment's number, cut to 16 bytes by the
        // cipher. With `first` 3, the bytes at 8192 belong to segment 5. So `bytes` has to begin
        // on a segment's border, or all of it gets the wrong vectors.
        for (int at = 0; isDone && at < bytes.size(); at += Segment)
            isDone = cipher.run(bytes.data() + at, std::min(Segment, bytes.size() - at), hash(data.salt, littleEndian(uint32_t(first + at / Segment))));
        return isDone;
    }
};

/// Decrypts whole segments in their place.
using Opener = std::function<void(QByteArray &bytes, int64_t firstSegment)>;

// Both 16-bit version numbers at the beginning are 4, as PackageLocker::finish writes them. More
// than 8 bytes are needed because the markup starts after these and the flags.
bool isAgile(const QByteArray &info) { return info.size() > 8 && uint8_t(info[0]) == 4 && uint8_t(info[2]) == 4; }

Unlocked openAgile(const QByteArray &info, const QString &password, Opener *open)
{
    xml::Reader xml(info.mid(8));
    if (!xml.readRoot())
        return Unlocked::Unknown;
    Agile agile;
    agile.read(xml);
    QByteArray key;
    // The opener is set whatever the result, and LockedPackage::unlock uses it on Yes alone. It
    // owns copies of the description and the key, and its calls share no cipher state.
    const Unlocked result = agile.unlock(password, &key);
    // The checksum over the whole stays unread: entries have their own, and what is left of a damaged file still opens.
    *open = [agile, key](QByteArray &bytes, int64_t first) { agile.run(bytes, first, key, false); };
    return result;
}

/// The first way: fixed algorithms, numbers instead of names.
Unlocked openStandard(const QByteArray &info, const QString &password, Opener *open)
{
    // A number outside the bytes reads as 0, which the checks below refuse. Positions have 64
    // bits, since a header length taken from the file could overflow an int.
    const auto at = [&info](int64_t position) {
        return position >= 0 && position + 4 <= info.size() ? qFromLittleEndian<uint32_t>(info.constData() + position)
                                                            : 0;
    };
    constexpr int HeaderBegin = 12, KeyBits = 16, Input = 20, InputHash = 40;
    // The header's length decides where the verifier starts. A length of 100 puts it at 112, its
    // salt at 116, the encrypted input at 132 and the encrypted hash at 152, so at least 184 bytes
    // are needed. The size check below is also what makes the casts to int harmless.
    const int64_t verifier = HeaderBegin + int64_t(at(8));
    const int keySize = int(at(HeaderBegin + KeyBits) / 8);
    if (at(verifier) != 16 || info.size() < verifier + InputHash + 32
        || (keySize != 16 && keySize != 24 && keySize != 32))
        return Unlocked::Unknown;
    const QByteArray salt = info.mid(int(verifier) + 4, 16);
    const Hash hash("SHA1");
    const QByteArray last = hash(hash.ofPassword(password, salt, 50000), littleEndian(0));
    // The 20 bytes of the hash are mixed into the front of a 64-byte pad, which is hashed again.
    // Two fills give 20 bytes each; the 40 together are enough for the longest key of 32.
    const auto half = [&](char fill) {
        QByteArray pad(64, fill);
        for (int i = 0; i < last.size(); ++i)
            pad[i] = char(pad[i] ^ last[i]);
        return hash(pad);
    };
    const QByteArray key = (half(0x36) + half(0x5c)).left(keySize);
    const Cipher cipher("ECB", key, false);
    const QByteArray input = cipher.run(info.mid(int(verifier) + Input, 16));
    // The hash has 20 bytes but is stored in two blocks, 32 bytes; the rest is filler and must
    // stay out of the comparison.
    if (cipher.run(info.mid(int(verifier) + InputHash, 32)).left(20) != hash(input))
        return Unlocked::WrongPassword;
    *open = [key](QByteArray &bytes, int64_t) { Cipher("ECB", key, false).run(bytes.data(), bytes.size()); };
    return Unlocked::Yes;
}

// A string as the data space streams want it: its length in bytes, UTF-16 with the low byte first,
// then zeros up to a multiple of four. "abc" gives 4 + 6 + 2 = 12 bytes, and the length says 6,
// without the zeros.
QByteArray text(const char *latin)
{
    const QString text = QString::fromLatin1(latin);
    QByteArray out = littleEndian(uint32_t(text.size() * 2));
    for (const QChar c : text)
        out.append(char(c.unicode() & 0xff)).append('\0');
    return out.append(QByteArray(-out.size() & 3, 0));
}

std::shared_ptr<StorageEntry> entry(const QString &name, const QByteArray &bytes)
{
    const auto made = std::make_shared<StorageEntry>();
    made->name = name;
    made->data = shareBlock(gblFromBytes(bytes));
    return made;
}

std::shared_ptr<StorageEntry> folder(const QString &name, std::initializer_list<std::shared_ptr<StorageEntry>> children)
{
    const auto made = std::make_shared<StorageEntry>();
    made->name = name;
    made->isStorage = true;
    for (const auto &child : children)
        made->insert(child);
    return made;
}

/// What other programs want to find beside the package: that its stream is an encrypted one.
std::shared_ptr<StorageEntry> dataSpaces()
{
    // The names form a chain: the map leads from the package's stream to a data space, whose entry
    // names a transform, whose folder holds the details. Renaming one link breaks it. Where a size
    // comes before a block, as with `map` and `id`, it counts its own four bytes too.
    const QByteArray version = littleEndian(1) + littleEndian(1) + littleEndian(1);
    const QByteArray map = littleEndian(1) + littleEndian(0) + text("EncryptedPackage") + text("StrongEncryptionDataSpace");
    const QByteArray id = littleEndian(1) + text("{FF9A3F03-56EF-4613-BDD5-5A41C1D07246}");
    return folder(QStringLiteral("\6DataSpaces"),
        { entry(QStringLiteral("Version"), text("Microsoft.Container.DataSpaces") + version),
            entry(QStringLiteral("DataSpaceMap"), littleEndian(8) + littleEndian(1) + littleEndian(uint32_t(map.size() + 4)) + map),
            folder(QStringLiteral("DataSpaceInfo"),
                { entry(QStringLiteral("StrongEncryptionDataSpace"), littleEndian(8) + littleEndian(1) + text("StrongEncryptionTransform")) }),
            folder(QStringLiteral("TransformInfo"),
                { folder(QStringLiteral("StrongEncryptionTransform"),
                    { entry(QStringLiteral("\6Primary"),
                        littleEndian(uint32_t(id.size() + 4)) + id + text("Microsoft.Container.EncryptionTransform") + version + littleEndian(0)
                            + littleEndian(0) + littleEndian(0) + littleEndian(4)) }) }) });
}

// Empty when the generator fails, so callers must check before they use it as a key or salt.
QByteArray random(int size)
{
    QByteArray bytes(size, Qt::Uninitialized);
    return RAND_bytes(reinterpret_cast<unsigned char *>(bytes.data()), size) == 1 ? bytes : QByteArray();
}

}

// ---- Reading ----

namespace {

// Lends a RandomAccess to code that wants a QIODevice. It keeps a reference, so the file must
// outlive it.
class AccessDevice final : public QIODevice {
public:
    explicit AccessDevice(const RandomAccess &file)
        : m_file(file)
    {
        // Unbuffered, because readData() reads at pos(): with a buffer, the device would read
        // ahead of that position.
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return m_file.size(); }

private:
    qint64 readData(char *data, qint64 most) override
    {
        const QByteArray bytes = m_file.read(pos(), most);
        std::copy(bytes.begin(), bytes.end(), data);
        return bytes.size();
    }
    qint64 writeData(const char *, qint64) override { return -1; }

    const RandomAccess &m_file;
};

}

// Held by shared pointer: an unlocked package goes on reading from it after the LockedPackage is
// gone.
struct LockedPackage::Content {
    static constexpr int Before = 8; ///< bytes that say how long the package is

    std::shared_ptr<RandomAccess> file;
    std::shared_ptr<StorageEntry> root;
    std::vector<std::pair<int64_t, int64_t>> places; ///< of the stream's pieces in the file, with their lengths
    int64_t size = 0; ///< of the stream

    QByteArray stream(const QString &name) const
    {
        const auto found = root ? root->find(name) : nullptr;
        return found && found->data ? gblToBytes(found->data.get()) : QByteArray();
    }
    // Translates a range of the stream into ranges of the file. With pieces of 50 bytes at 100 and
    // 30 at 400, 20 bytes from 40 on give (140, 10) and (400, 10). `from` shrinks by each piece
    // passed and is 0 once the range has begun. What lies beyond the last piece is dropped, so
    // reads can come back short.
    template <class Take> void eachPiece(int64_t from, int64_t count, Take take) const
    {
        for (const auto &[place, length] : places) {
            const int64_t there = std::min(length - from, count);
            if (there > 0) {
                take(place + from, there);
                count -= there;
            }
            from = std::max<int64_t>(0, from - length);
        }
    }
    QByteArray read(int64_t from, int64_t count) const
    {
        QByteArray bytes;
        eachPiece(from, count, [&](int64_t place, int64_t length) { bytes += file->read(place, length); });
        return bytes;
    }
};

namespace {

template <class Content> class UnlockedAccess final : public RandomAccess {
public:
    UnlockedAccess(std::shared_ptr<Content> content, Opener open)
        : m_content(std::move(content))
        , m_open(std::move(open))
    {
        // The encrypted bytes are filled up to whole blocks, so the length told in front is needed
        // to cut them: a package of 5000 bytes takes up 5008. If the stream ends earlier than
        // told, what is there counts. unlock() has made sure that the stream has these eight
        // bytes.
        const int64_t there = m_content->size - Content::Before;
        const QByteArray told = m_content->read(0, Content::Before);
        const int64_t size = told.size() < Content::Before ? 0 : qFromLittleEndian<int64_t>(told.constData());
        m_size = size >= 0 && size < there ? size : there;
    }
    int64_t size() const override { return m_size; }
    QByteArray read(int64_t offset, int64_t count) const override
    {
        count = std::min(count, m_size - offset);
        if (offset < 0 || count <= 0)
            return {};
        // Decryption needs whole segments, so the range is widened and cut again afterwards. 100
        // bytes from 5000 on lie in segment 1, 904 bytes into it: 4096 bytes are read from place
        // 4104 of the stream, behind the length, and bytes 904 to 1003 are returned.
        const int64_t first = offset / Segment, before = offset - first * Segment;
        const int64_t wanted = (before + count + Segment - 1) / Segment * Segment;
        QByteArray bytes = m_content->read(Content::Before + first * Segment, wanted);
        m_open(bytes, first);
        return bytes.mid(int(before), int(count));
    }
    bool isKept() const override { return m_content->file->isKept(); }
    void keep(int64_t offset, int64_t count) const override
    {
        // Rounding can move the beginning back by almost a segment and the end forward by as much;
        // two more segments cover both. eachPiece() drops what goes beyond the stream.
        m_content->eachPiece(Content::Before + offset / Segment * Segment, count + 2 * Segment,
            [this](int64_t place, int64_t length) { m_content->file->keep(place, length); });
    }

private:
    const std::shared_ptr<Content> m_content;
    const Opener m_open;
    int64_t m_size = 0;
};

}

LockedPackage::LockedPackage(const std::shared_ptr<RandomAccess> &file)
    : m_content(std::make_shared<Content>())
{
    AccessDevice device(*file);
    m_content->file = file;
    m_content->root = readCompoundFile(&device, kPackage);
    if (const auto package = m_content->root ? m_content->root->find(kPackage) : nullptr) {
        m_content->places = package->places;
        if (package->places.empty()) { // a little one
            // From here on `file` is the stream itself in memory, no longer the compound file, so
            // its single piece begins at 0.
            m_content->file = RandomAccess::memory(m_content->stream(kPackage));
            m_content->places = { { 0, m_content->file->size() } };
        }
    }
    for (const auto &[place, length] : m_content->places)
        m_content->size += length;
}

LockedPackage::~LockedPackage() = default;

QString LockedPackage::hint() const { return QString::fromUtf8(m_content->stream(kHint)).simplified().left(LongestHint); }

QByteArray LockedPackage::packedReaders() const { return m_content->stream(kReaders); }

int LockedPackage::keyBits() const
{
    constexpr int Usual = 256;
    Agile agile;
    const QByteArray info = m_content->stream(kInfo);
    xml::Reader xml(isAgile(info) ? info.mid(8) : QByteArray());
    if (xml.readRoot())
        agile.read(xml);
    // Stays 0 when there is no markup to read, as with the first way, and then the usual size is
    // the answer.
    const int bits = agile.data.keySize * 8;
    return bits == 128 || bits == 192 ? bits : Usual; // what people save is locked in one of the known ways
}

Unlocked LockedPackage::unlock(const QString &password, std::shared_ptr<RandomAccess> *package) const
{
    const QByteArray info = m_content->stream(kInfo);
    // The version numbers and the package's length must be there before anything looks at them. A
    // file that is no compound file has neither and ends here as well.
    if (info.size() < 8 || m_content->size < Content::Before)
        return Unlocked::Unknown;
    Opener open;
    const Unlocked result = isAgile(info) ? openAgile(info, password, &open) : uint8_t(info[2]) == 2 ? openStandard(info, password, &open) : Unlocked::Unknown;
    if (result == Unlocked::Yes)
        *package = std::make_shared<UnlockedAccess<Content>>(m_content, open);
    return result;
}

Unlocked decryptPackage(const QByteArray &file, const QString &password, QByteArray *package)
{
    std::shared_ptr<RandomAccess> content;
    // The LockedPackage is a temporary and gone after this line; `content` still works because it
    // shares the Content.
    const Unlocked result = LockedPackage(RandomAccess::memory(file)).unlock(password, &content);
    if (content)
        *package = content->read(0, content->size());
    return result;
}

// ---- Writing ----

struct PackageLocker::Lock {
    // The constructor fills these members by position, so their order matters.
    PackageKey wanted;
    Agile agile;
    QByteArray key;
    std::unique_ptr<QFile> file; ///< what is encrypted already
};

namespace {

/// The stream: how long the package is, and the encrypted rest.
class LockedSource final : public zbase::ByteSource {
public:
    // `packageSize` is the true length, before filling up to whole blocks; the file's own size can
    // be up to 15 bytes more. The file is only referred to and must stay until the compound file
    // is written.
    LockedSource(const QFile &file, int64_t packageSize)
        : m_file(file)
        , m_length(QByteArray(8, 0))
    {
        qToLittleEndian<int64_t>(packageSize, m_length.data());
    }
    int64_t size() const override { return m_length.size() + m_file.size(); }
    uint32_t checksum() const override { return 0; }
    QByteArray read() const override { return m_length + readAt(m_file, 0, m_file.size()); }
    bool copyTo(const std::function<bool(const QByteArray &)> &take) const override
    {
        constexpr int64_t Piece = 1 << 20;
        const int64_t size = m_file.size();
        bool isTaken = take(m_length);
        for (int64_t place = 0; isTaken && place < size; place += Piece) {
            // Read in pieces of 1 MiB, so that a large package needn't fit into memory. An empty
            // piece before the end means that reading failed, which ends the copy with false.
            const QByteArray piece = readAt(m_file, place, std::min(Piece, size - place));
            isTaken = !piece.isEmpty() && take(piece);
        }
        return isTaken;
    }

private:
    const QFile &m_file;
    QByteArray m_length;
};

/// Shows that nobody changed it.
QByteArray seal(const QByteArray &key, const zbase::ByteSource &bytes)
{
    EVP_PKEY *secret = EVP_PKEY_new_raw_private_key(EVP_PKEY_HMAC, nullptr, reinterpret_cast<const unsigned char *>(key.constData()), size_t(key.size()));
    EVP_MD_CTX *state = EVP_MD_CTX_new();
    QByteArray result(64, 0);
    size_t length = size_t(result.size());
    // An HMAC with SHA-512 over the whole stream, the eight bytes of length included. Any step
    // that fails ends the chain, and the result is empty; both objects are freed either way.
    const bool isDone = EVP_DigestSignInit(state, nullptr, EVP_sha512(), nullptr, secret) == 1
        && bytes.copyTo([state](const QByteArray &piece) { return EVP_DigestSignUpdate(state, piece.constData(), size_t(piece.size())) == 1; })
        && EVP_DigestSignFinal(state, reinterpret_cast<unsigned char *>(result.data()), &length) == 1;
    EVP_MD_CTX_free(state);
    EVP_PKEY_free(secret);
    return isDone ? result : QByteArray();
}

}

PackageLocker::PackageLocker(const PackageKey &key, int64_t expected)
    : m_lock(new Lock { key, {}, random(key.keyBits / 8), namelessFile(expected) })
{
    m_lock->agile.data = { random(16), "SHA512", key.keyBits / 8 };
    m_lock->agile.password = { random(16), "SHA512", key.keyBits / 8 };
    m_lock->agile.spins = 100000;
    // Without a file or random bytes the device stays closed, and finish() then answers false.
    const bool isReady = m_lock->file && !m_lock->key.isEmpty() && !m_lock->agile.data.salt.isEmpty() && !m_lock->agile.password.salt.isEmpty();
    if (isReady)
        open(WriteOnly | Unbuffered);
}

PackageLocker::~PackageLocker() = default;

bool PackageLocker::encrypt(int size)
{
    QByteArray bytes = m_waiting.left(size);
    m_waiting.remove(0, size);
    bytes.append(QByteArray(-bytes.size() & 15, 0));
    // The file's position gives the segment number, which holds as long as all calls but the last
    // write whole segments. After 1 MiB the next one is number 256. A shorter block in between
    // would shift all that follow.
    return m_lock->agile.run(bytes, m_lock->file->pos() / Segment, m_lock->key, true) && m_lock->file->write(bytes) == bytes.size();
}

qint64 PackageLocker::writeData(const char *data, qint64 size)
{
    constexpr int AtOnce = 256 * Segment;
    m_waiting.append(data, int(size));
    m_size += size;
    // Encrypts in steps of 1 MiB, which are whole segments. Of 2.5 MiB written, two steps go to
    // the file and the remaining half waits for more data or for finish().
    while (m_waiting.size() >= AtOnce) {
        if (!encrypt(AtOnce))
            return -1;
    }
    return size;
}

bool PackageLocker::finish(QIODevice *target)
{
    constexpr int64_t LongestStream = 0xFFFFFFFF;
    // The order counts: the rest is encrypted, then flushed, because size and content of the file
    // are read back below. Nothing waiting is fine and writes nothing. The limit leaves room for
    // the eight bytes of length in front.
    if (!isOpen() || !encrypt(m_waiting.size()) || !m_lock->file->flush() || m_lock->file->size() > LongestStream - 8)
        return false;
    const Agile &agile = m_lock->agile;
    const int keySize = m_lock->wanted.keyBits / 8;
    const auto package = std::make_shared<LockedSource>(*m_lock->file, m_size);
    const QByteArray input = random(16), macKey = random(64), mac = seal(macKey, *package);
    if (input.isEmpty() || macKey.isEmpty() || mac.isEmpty())
        return false;
    const Hash hash("SHA512");
    const QByteArray base = hash.ofPassword(m_lock->wanted.password, agile.password.salt, agile.spins);
    // The counterpart of `open` in Agile::unlock: same base, purposes and start vector. A change
    // to one side alone makes the right password fail.
    const auto hidden = [&](const char *purpose, const QByteArray &bytes) {
        return QString::fromLatin1(
            Agile::cipher(hash, base, purpose, keySize, true).run(bytes, agile.password.salt).toBase64());
    };
    const Cipher dataCipher("CBC", m_lock->key, true);
    // The seal's key and value are locked with the package's key instead of one made from the
    // password, and their start vectors come from the data's salt and the purpose.
    const auto sealed = [&](const char *purpose, const QByteArray &value) {
        return QString::fromLatin1(dataCipher.run(value, hash(agile.data.salt, QByteArray(purpose, 8))).toBase64());
    };

    xml::Writer xml;
    // Adds to the element that was started last, so it must run before any child is begun. The
    // sizes of 16 and 64 belong to AES and SHA-512 and have to change together with the names.
    const auto method = [&xml](const Agile::Method &method) {
        xml.attribute("saltSize", method.salt.size())
            .attribute("blockSize", 16)
            .attribute("keyBits", method.keySize * 8)
            .attribute("hashSize", 64)
            .attribute("cipherAlgorithm", "AES")
            .attribute("cipherChaining", "ChainingModeCBC")
            .attribute("hashAlgorithm", "SHA512")
            .attribute("saltValue", QString::fromLatin1(method.salt.toBase64()));
    };
    xml.start("encryption").attribute("xmlns", "http://schemas.microsoft.com/office/2006/encryption")
        .attribute("xmlns:p", "http://schemas.microsoft.com/office/2006/keyEncryptor/password");
    xml.start("keyData");
    method(agile.data);
    xml.end();
    xml.empty("dataIntegrity").attribute("encryptedHmacKey", sealed(kMacKey, macKey))
        .attribute("encryptedHmacValue", sealed(kMacValueKey, mac));
    xml.start("keyEncryptors");
    xml.start("keyEncryptor").attribute("uri", "http://schemas.microsoft.com/office/2006/keyEncryptor/password");
    xml.start("p:encryptedKey").attribute("spinCount", agile.spins);
    method(agile.password);
    xml.attribute("encryptedVerifierHashInput", hidden(kInputKey, input))
        .attribute("encryptedVerifierHashValue", hidden(kHashKey, hash(input)))
        .attribute("encryptedKeyValue", hidden(kSecretKey, m_lock->key));
    // Closes encryptedKey, keyEncryptor, keyEncryptors and encryption.
    for (int i = 0; i < 4; ++i)
        xml.end();

    // The two numbers before the markup are the eight bytes that isAgile() looks at and
    // openAgile() skips. The package's entry is made empty and gets a source instead, so its bytes
    // needn't be in memory.
    const auto root = folder({}, { dataSpaces(), entry(kInfo, littleEndian(0x00040004) + littleEndian(0x40) + xml.finish()), entry(kPackage, {}) });
    root->find(kPackage)->source = package;
    // Hint and readers are stored as they are, so that they can be read before the password is
    // known. Empty ones get no stream, and reading a missing stream gives empty bytes again.
    const std::pair<QString, QByteArray> own[] = { { kHint, m_lock->wanted.hint.toUtf8() }, { kReaders, m_lock->wanted.readers } };
    for (const auto &[name, content] : own) {
        if (!content.isEmpty())
            root->insert(entry(name, content));
    }
    return writeCompoundFile(*root, target);
}

HRESULT PackageLocker::problem()
{
    // No file means that none could be made for the expected size, which is reported as a full
    // drive.
    return m_lock->file ? fileErrorToResult(errorOf(*m_lock->file)) : STG_E_MEDIUMFULL;
}

}
