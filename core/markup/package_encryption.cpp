#include "core/markup/package_encryption.h"

#include "core/base/ptr.h"
#include "core/base/storage.h"
#include "core/markup/password_hash.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"

#include <QStringList>

#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <optional>

namespace opc {

using zbase::tv_stdptr;
using namespace xml::literals;

// Streams of our own, which other programs pass over.
static constexpr const WCHAR *kHint = u"PasswordHint", *kReaders = u"Permissions";

namespace {

constexpr int Segment = 4096;

/// What makes one password give several keys.
constexpr char kInputKey[] = "\xfe\xa7\xd2\x76\x3b\x4b\x9e\x79", kHashKey[] = "\xd7\xaa\x0f\x6d\x30\x61\x34\x4e",
    kSecretKey[] = "\x14\x6e\x0b\xe7\xab\xac\xd0\xd6", kMacKey[] = "\x5f\xb2\xad\x01\x0c\xb9\xe1\xf6",
    kMacValueKey[] = "\xa0\x67\x7f\x02\xb2\x2c\x84\x33";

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
        m_type = EVP_get_cipherbyname(("AES-" + QByteArray::number(key.size() * 8) + '-' + mode).constData());
    }
    ~Cipher() { EVP_CIPHER_CTX_free(m_state); }
    Cipher(const Cipher &) = delete;
    Cipher &operator=(const Cipher &) = delete;

    bool isValid() const { return m_type != nullptr; }
    void run(char *bytes, int size, const QByteArray &start = {}) const
    {
        int done = 0;
        const QByteArray vector = fitted(start, 16);
        EVP_CipherInit_ex(m_state, m_type, nullptr, reinterpret_cast<const unsigned char *>(m_key.constData()),
            reinterpret_cast<const unsigned char *>(vector.constData()), m_encrypts);
        EVP_CIPHER_CTX_set_padding(m_state, 0);
        EVP_CipherUpdate(m_state, reinterpret_cast<unsigned char *>(bytes), &done,
            reinterpret_cast<const unsigned char *>(bytes), size & ~15);
    }
    QByteArray run(QByteArray bytes, const QByteArray &start = {}) const
    {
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

QByteArray readStream(IStorage *storage, const WCHAR *name)
{
    tv_stdptr<IStream> stream;
    return SUCCEEDED(storage->OpenStream(name, nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, 0, stream.put()))
        ? readWholeStream(stream.get()) : QByteArray();
}

/// The present way: a description in markup names salts, algorithms and the key, which the password hides.
struct Agile {
    struct Method {
        QByteArray salt, hash;
        int keySize = 0; ///< bytes

        void read(const xml::Reader &xml)
        {
            salt = QByteArray::fromBase64(xml.string("saltValue"_x).toLatin1());
            hash = xml.string("hashAlgorithm"_x).toLatin1();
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
                read(xml);
            }
        }
    }
    static Cipher cipher(const Hash &hash, const QByteArray &password, const char *purpose, int keySize, bool encrypts)
    {
        return { "CBC", fitted(hash(password, QByteArray(purpose, 8)), keySize), encrypts };
    }
    Unlocked unlock(const QString &text, QByteArray *key) const
    {
        const Hash hash(password.hash.constData()), dataHash(data.hash.constData());
        if (!hash.isValid() || !dataHash.isValid() || !data.isKnown || !password.isKnown || spins < 0
            || spins > MaxSpins)
            return Unlocked::Unknown;
        const QByteArray base = hash.ofPassword(text, password.salt, spins);
        const auto open = [&](const char *purpose, const QByteArray &bytes) {
            return cipher(hash, base, purpose, password.keySize, false).run(bytes, password.salt);
        };
        if (!Cipher("CBC", QByteArray(password.keySize, 0), false).isValid()
            || !Cipher("CBC", QByteArray(data.keySize, 0), false).isValid())
            return Unlocked::Unknown;
        const QByteArray wanted = hash(open(kInputKey, input).left(password.salt.size()));
        if (open(kHashKey, inputHash).left(wanted.size()) != wanted)
            return Unlocked::WrongPassword;
        *key = open(kSecretKey, secret).left(data.keySize);
        return Unlocked::Yes;
    }
    /// Each segment begins anew, so that one can be read without those before it.
    void run(char *bytes, int size, const QByteArray &key, bool encrypts) const
    {
        const Hash hash(data.hash.constData());
        const Cipher cipher("CBC", key, encrypts);
        for (int i = 0; int64_t(i) * Segment < size; ++i)
            cipher.run(bytes + int64_t(i) * Segment, std::min(Segment, size - i * Segment),
                hash(data.salt, littleEndian(uint32_t(i))));
    }
};

Unlocked decryptAgile(const QByteArray &info, const QString &password, QByteArray &bytes)
{
    xml::Reader xml(info.mid(8));
    if (!xml.readRoot())
        return Unlocked::Unknown;
    Agile agile;
    agile.read(xml);
    QByteArray key;
    const Unlocked result = agile.unlock(password, &key);
    // The checksum over the whole stays unread: entries have their own, and what is left of a damaged file still opens.
    if (result == Unlocked::Yes)
        agile.run(bytes.data(), bytes.size(), key, false);
    return result;
}

/// The first way: fixed algorithms, numbers instead of names.
Unlocked decryptStandard(const QByteArray &info, const QString &password, QByteArray &bytes)
{
    const auto at = [&info](int64_t position) {
        return position >= 0 && position + 4 <= info.size() ? qFromLittleEndian<uint32_t>(info.constData() + position)
                                                            : 0;
    };
    constexpr int HeaderBegin = 12, KeyBits = 16, Input = 20, InputHash = 40;
    const int64_t verifier = HeaderBegin + int64_t(at(8));
    const int keySize = int(at(HeaderBegin + KeyBits) / 8);
    if (at(verifier) != 16 || info.size() < verifier + InputHash + 32
        || (keySize != 16 && keySize != 24 && keySize != 32))
        return Unlocked::Unknown;
    const QByteArray salt = info.mid(int(verifier) + 4, 16);
    const Hash hash("SHA1");
    const QByteArray last = hash(hash.ofPassword(password, salt, 50000), littleEndian(0));
    const auto half = [&](char fill) {
        QByteArray pad(64, fill);
        for (int i = 0; i < last.size(); ++i)
            pad[i] = char(pad[i] ^ last[i]);
        return hash(pad);
    };
    const Cipher cipher("ECB", (half(0x36) + half(0x5c)).left(keySize), false);
    const QByteArray input = cipher.run(info.mid(int(verifier) + Input, 16));
    if (cipher.run(info.mid(int(verifier) + InputHash, 32)).left(20) != hash(input))
        return Unlocked::WrongPassword;
    cipher.run(bytes.data(), bytes.size());
    return Unlocked::Yes;
}

QByteArray text(const char *latin)
{
    const QString text = QString::fromLatin1(latin);
    QByteArray out = littleEndian(uint32_t(text.size() * 2));
    for (const QChar c : text)
        out.append(char(c.unicode() & 0xff)).append('\0');
    return out.append(QByteArray(-out.size() & 3, 0));
}

/// What other programs want to find beside the package: that its stream is an encrypted one.
HRESULT writeDataSpaces(IStorage *root)
{
    const QByteArray version = littleEndian(1) + littleEndian(1) + littleEndian(1);
    const QByteArray entry = littleEndian(1) + littleEndian(0) + text("EncryptedPackage") + text("StrongEncryptionDataSpace");
    const QByteArray id = littleEndian(1) + text("{FF9A3F03-56EF-4613-BDD5-5A41C1D07246}");
    const QString space = QStringLiteral("StrongEncryptionDataSpace"),
                  transform = QStringLiteral("StrongEncryptionTransform");
    const struct {
        QStringList path;
        QByteArray bytes;
    } streams[] = {
        { { "Version" }, text("Microsoft.Container.DataSpaces") + version },
        { { "DataSpaceMap" }, littleEndian(8) + littleEndian(1) + littleEndian(uint32_t(entry.size() + 4)) + entry },
        { { "DataSpaceInfo", space }, littleEndian(8) + littleEndian(1) + text("StrongEncryptionTransform") },
        { { "TransformInfo", transform, QStringLiteral("\6Primary") },
            littleEndian(uint32_t(id.size() + 4)) + id + text("Microsoft.Container.EncryptionTransform") + version + littleEndian(0)
                + littleEndian(0) + littleEndian(0) + littleEndian(4) },
    };
    const uint32_t mode = STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;
    tv_stdptr<IStorage> spaces;
    HRESULT hr = root->CreateStorage(u"\6DataSpaces", mode, 0, 0, spaces.put());
    for (const auto &[path, bytes] : streams) {
        tv_stdptr<IStorage> folder = spaces;
        for (int i = 0; i + 1 < path.size() && SUCCEEDED(hr); ++i) {
            tv_stdptr<IStorage> inner;
            hr = folder->CreateStorage(reinterpret_cast<const WCHAR *>(path[i].utf16()), mode, 0, 0, inner.put());
            folder = inner;
        }
        tv_stdptr<IStream> stream;
        if (SUCCEEDED(hr))
            hr = folder->CreateStream(reinterpret_cast<const WCHAR *>(path.last().utf16()), mode, 0, 0, stream.put());
        if (SUCCEEDED(hr))
            hr = writeToStream(stream.get(), bytes);
    }
    return hr;
}

QByteArray random(int size)
{
    QByteArray bytes(size, Qt::Uninitialized);
    return RAND_bytes(reinterpret_cast<unsigned char *>(bytes.data()), size) == 1 ? bytes : QByteArray();
}

}

Unlocked decryptPackage(const QByteArray &file, const QString &password, QByteArray *package)
{
    tv_stdptr<IStorage> storage;
    if (FAILED(openStorageBytes(file, storage.put())))
        return Unlocked::Unknown;
    const QByteArray info = readStream(storage.get(), u"EncryptionInfo");
    QByteArray bytes = readStream(storage.get(), u"EncryptedPackage");
    storage.reset();
    if (info.size() < 8 || bytes.size() < 8)
        return Unlocked::Unknown;
    const int64_t size = qFromLittleEndian<int64_t>(bytes.constData());
    bytes.remove(0, 8);
    const int major = uint8_t(info[0]), minor = uint8_t(info[2]);
    const Unlocked result = major == 4 && minor == 4 ? decryptAgile(info, password, bytes)
        : minor == 2 ? decryptStandard(info, password, bytes) : Unlocked::Unknown;
    if (result == Unlocked::Yes) {
        if (size >= 0 && size < bytes.size())
            bytes.truncate(int(size));
        *package = bytes;
    }
    return result;
}

QString passwordHint(const QByteArray &file)
{
    tv_stdptr<IStorage> storage;
    return SUCCEEDED(openStorageBytes(file, storage.put())) ? QString::fromUtf8(readStream(storage.get(), kHint)) : QString();
}

QByteArray packedReadersIn(const QByteArray &file)
{
    tv_stdptr<IStorage> storage;
    return SUCCEEDED(openStorageBytes(file, storage.put())) ? readStream(storage.get(), kReaders) : QByteArray();
}

int keyBitsOf(const QByteArray &file)
{
    tv_stdptr<IStorage> storage;
    Agile agile;
    if (SUCCEEDED(openStorageBytes(file, storage.put()))) {
        xml::Reader xml(readStream(storage.get(), u"EncryptionInfo").mid(8));
        if (xml.readRoot())
            agile.read(xml);
    }
    return agile.data.keySize ? agile.data.keySize * 8 : 256;
}

QByteArray encryptPackage(const QByteArray &package, const QString &password, const QString &hint, int keyBits, const QByteArray &readers)
{
    const int keySize = keyBits / 8;
    Agile agile;
    agile.data = { random(16), "SHA512", keySize };
    agile.password = { random(16), "SHA512", keySize };
    agile.spins = 100000;
    const Hash hash("SHA512");
    const QByteArray key = random(keySize), input = random(16), macKey = random(64);
    if (key.isEmpty() || input.isEmpty() || macKey.isEmpty() || agile.data.salt.isEmpty()
        || agile.password.salt.isEmpty())
        return {};
    const QByteArray base = hash.ofPassword(password, agile.password.salt, agile.spins);
    const auto hidden = [&](const char *purpose, const QByteArray &bytes) {
        return QString::fromLatin1(
            Agile::cipher(hash, base, purpose, keySize, true).run(bytes, agile.password.salt).toBase64());
    };
    const int64_t size = qToLittleEndian<int64_t>(package.size());
    QByteArray bytes = QByteArray(reinterpret_cast<const char *>(&size), 8) + package;
    bytes.append(QByteArray(-package.size() & 15, 0));
    agile.run(bytes.data() + 8, bytes.size() - 8, key, true);

    QByteArray mac(64, 0);
    HMAC(hash.type(), macKey.constData(), macKey.size(), reinterpret_cast<const unsigned char *>(bytes.constData()),
        size_t(bytes.size()), reinterpret_cast<unsigned char *>(mac.data()), nullptr);
    const Cipher dataCipher("CBC", key, true);
    const auto sealed = [&](const char *purpose, const QByteArray &value) {
        return QString::fromLatin1(dataCipher.run(value, hash(agile.data.salt, QByteArray(purpose, 8))).toBase64());
    };

    xml::Writer xml;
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
        .attribute("encryptedKeyValue", hidden(kSecretKey, key));
    for (int i = 0; i < 4; ++i)
        xml.end();

    tv_stdptr<IStorage> root;
    if (FAILED(StgCreateDocfile(root.put()))
        || FAILED(writeDataSpaces(root.get())))
        return {};
    const std::pair<const WCHAR *, QByteArray> streams[] = {
        { u"EncryptionInfo", littleEndian(0x00040004) + littleEndian(0x40) + xml.finish() }, { u"EncryptedPackage", bytes },
        { kHint, hint.toUtf8() }, { kReaders, readers } };
    for (const auto &[name, content] : streams) {
        if (content.isEmpty())
            continue;
        tv_stdptr<IStream> stream;
        if (FAILED(root->CreateStream(name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, 0, stream.put()))
            || FAILED(writeToStream(stream.get(), content)))
            return {};
    }
    return storageToBytes(root.get());
}

}
