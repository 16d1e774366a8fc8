/*
 * Writes an unlocked copy of an OpenDocument package encrypted with a password. The manifest
 * tells, for each locked part, the cipher, salt, vector and checksum; from these and the password
 * a key is derived, the part decrypted, checked and inflated, then stored anew. Other parts are
 * copied, and the manifest loses its entries about encryption. The output is written while the
 * parts are being worked through, so it is a whole package only when the answer is Yes.
 */
#include "core/markup/open_document_lock.h"

#include "core/markup/entities.h"
#include "core/markup/zip_archive.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QHash>
#include <QXmlStreamReader>

#include <openssl/evp.h>

namespace opc {

namespace {

constexpr char kManifest[] = "META-INF/manifest.xml";
// Upper bounds in bytes for what is read or unpacked: 256 MiB for the manifest, 1 GiB for a part.
constexpr int64_t kLargestManifest = 256 << 20, kLargestPart = 1ll << 30;

// What the manifest tells about one part. The key size and rounds given here hold when it has no
// element for deriving the key.
struct Lock {
    QByteArray checksum, vector, salt;
    QString checksumKind, algorithm, startHash;
    int keySize = 16, rounds = 1024;
    int64_t size = 0; ///< unpacked
};

QByteArray manifestOf(const ZipArchive &file)
{
    for (const ZipEntry &entry : file.entries()) {
        if (entry.name == QLatin1String(kManifest))
            return file.read(entry, kLargestManifest);
    }
    return {};
}

// Relies on the order of the manifest: a file entry comes first and sets the part and size, and
// the elements about encryption inside it are filed under that part. Parts without such elements
// get no entry, which is how the caller knows they aren't locked.
QHash<QString, Lock> readLocks(const QByteArray &manifest)
{
    QHash<QString, Lock> locks;
    QXmlStreamReader xml(xml::withoutEntities(manifest));
    QString part;
    int64_t size = 0;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        // Compares names without their prefix, and gives an empty string for a missing attribute.
        const auto value = [&xml](const char *name) {
            for (const QXmlStreamAttribute &attribute : xml.attributes()) {
                if (attribute.name() == QLatin1String(name))
                    return attribute.value().toString();
            }
            return QString();
        };
        const auto bytes = [&value](const char *name) { return QByteArray::fromBase64(value(name).toLatin1()); };
        if (xml.name() == QLatin1String("file-entry")) {
            part = value("full-path");
            size = value("size").toLongLong();
        } else if (xml.name() == QLatin1String("encryption-data")) {
            Lock &lock = locks[part];
            lock.size = size;
            lock.checksum = bytes("checksum");
            lock.checksumKind = value("checksum-type");
        } else if (xml.name() == QLatin1String("algorithm")) {
            locks[part].algorithm = value("algorithm-name");
            locks[part].vector = bytes("initialisation-vector");
        } else if (xml.name() == QLatin1String("key-derivation")) {
            Lock &lock = locks[part];
            lock.salt = bytes("salt");
            // A count that is missing or unreadable is 0 and becomes 1; the upper bound keeps a
            // file from demanding endless work.
            lock.rounds = qBound(1, value("iteration-count").toInt(), 10000000);
            lock.keySize = value("key-size").isEmpty() ? lock.keySize : value("key-size").toInt();
        } else if (xml.name() == QLatin1String("start-key-generation")) {
            locks[part].startHash = value("start-key-generation-name");
        }
    }
    return locks;
}

// Whatever doesn't name SHA-256 is taken as SHA-1, a missing name included.
QCryptographicHash::Algorithm hashOf(const QString &name)
{
    return name.contains(QLatin1String("sha256"), Qt::CaseInsensitive) ? QCryptographicHash::Sha256 : QCryptographicHash::Sha1;
}

// The password isn't used directly: its UTF-8 bytes are hashed first, and that hash goes into
// PBKDF2 with the part's salt and rounds. The result has as many bytes as the lock asks for.
QByteArray keyOf(const Lock &lock, const QString &password)
{
    const QByteArray start = QCryptographicHash::hash(password.toUtf8(), hashOf(lock.startHash));
    QByteArray key(lock.keySize, 0);
    PKCS5_PBKDF2_HMAC_SHA1(start.constData(), start.size(), reinterpret_cast<const unsigned char *>(lock.salt.constData()),
        lock.salt.size(), lock.rounds, key.size(), reinterpret_cast<unsigned char *>(key.data()));
    return key;
}

/// Still packed. Empty when it can't be right.
QByteArray decrypted(const Lock &lock, const QByteArray &key, QByteArray bytes)
{
    constexpr int Block = 16, Start = 1024;
    // CBC works on whole blocks of 16 bytes and needs a vector of that length, so other input is
    // refused before the cipher is set up.
    if (bytes.isEmpty() || bytes.size() % Block || lock.vector.size() != Block)
        return {};
    EVP_CIPHER_CTX *state = EVP_CIPHER_CTX_new();
    int done = 0;
    EVP_DecryptInit_ex(state, EVP_aes_256_cbc(), nullptr, reinterpret_cast<const unsigned char *>(key.constData()),
        reinterpret_cast<const unsigned char *>(lock.vector.constData()));
    // Padding is taken off by hand below. OpenSSL would insist that all added bytes hold their
    // count, while here only the last one has to.
    EVP_CIPHER_CTX_set_padding(state, 0);
    auto *data = reinterpret_cast<unsigned char *>(bytes.data());
    // Decrypts in place; bytes is this function's own copy, so the caller's data stays as it was.
    EVP_DecryptUpdate(state, data, &done, data, bytes.size());
    EVP_CIPHER_CTX_free(state);
    const int filled = uchar(bytes.back()); // the last byte tells how many were added
    if (filled < 1 || filled > Block)
        return {};
    // With 32 bytes and a last byte of 5, 27 remain.
    bytes.chop(filled);
    // Checksum kinds ending in "1k" cover only the first 1024 bytes, taken after the padding is
    // gone and before inflating. A wrong password shows itself by a sum that doesn't match.
    const QByteArray checked = lock.checksumKind.endsWith(QLatin1String("1k"), Qt::CaseInsensitive) ? bytes.left(Start) : bytes;
    return QCryptographicHash::hash(checked, hashOf(lock.checksumKind)) == lock.checksum ? bytes : QByteArray();
}

/// The list without what it tells about locks.
QByteArray withoutLocks(const QByteArray &manifest)
{
    const QByteArray begin = "<manifest:encryption-data", end = "</manifest:encryption-data>";
    QByteArray plain;
    int at = 0;
    // Copies what lies between the encryption elements and skips each from its opening to the end
    // of its closing tag. If a closing tag is missing, the rest is kept as it stands.
    for (int start; (start = manifest.indexOf(begin, at)) >= 0;) {
        const int stop = manifest.indexOf(end, start);
        if (stop < 0)
            break;
        plain += manifest.mid(at, start - at);
        at = stop + end.size();
    }
    return plain + manifest.mid(at);
}

}

bool isLockedOpenDocument(const ZipArchive &file)
{
    return manifestOf(file).contains("<manifest:encryption-data");
}

Unlocked unlockOpenDocument(const ZipArchive &file, const QString &password, QIODevice *plain)
{
    if (file.isBomb())
        return Unlocked::Unknown;
    const QByteArray manifest = manifestOf(file);
    const QHash<QString, Lock> locks = readLocks(manifest);
    int64_t left = 4 * kLargestPart; // of all that was locked
    QHash<QByteArray, QByteArray> keys; // by salt: most files have one for all
    KZipWriter out(plain);
    // Takes the bytes by value because QBuffer needs an array of its own to point to while the
    // writer reads from it.
    const auto store = [&out](const QString &name, QByteArray bytes) {
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::ReadOnly);
        out.store(name, &buffer);
    };
    for (const ZipEntry &entry : file.entries()) {
        const auto lock = locks.constFind(entry.name);
        // Asked before the locks, so the manifest is always replaced by its shortened form and
        // never copied as it was.
        if (entry.name == QLatin1String(kManifest)) {
            store(entry.name, withoutLocks(manifest));
        } else if (lock == locks.constEnd()) {
            out.copy(entry, entry.name, file);
        } else {
            constexpr int KeySize = 32;
            // Only AES-256 in CBC mode is handled, which needs a key of 32 bytes. Checking here
            // also ensures that keyOf() makes a key of that length.
            if (!lock->algorithm.endsWith(QLatin1String("aes256-cbc")) || lock->keySize != KeySize)
                return Unlocked::Unknown;
            // Deriving a key is slow on purpose, so it is done once per salt; an empty entry means
            // that it is still to be made.
            QByteArray &key = keys[lock->salt];
            if (key.isEmpty())
                key = keyOf(*lock, password);
            const QByteArray packed = decrypted(*lock, key, file.read(entry, kLargestPart));
            if (packed.isEmpty())
                return Unlocked::WrongPassword;
            // The limit is the size from the manifest if there is one, but no more than 1 GiB and
            // no more than is left for the whole package. A part said to have 5000 bytes gets a
            // limit of 5000.
            const QByteArray part = inflated(packed, std::min(lock->size > 0 ? lock->size : kLargestPart, std::min(kLargestPart, left)));
            left -= part.size();
            store(entry.name, part);
        }
    }
    return out.finish() ? Unlocked::Yes : Unlocked::Unknown;
}

}
