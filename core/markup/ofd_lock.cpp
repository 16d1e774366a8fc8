/*
 * Encrypts the files of a document under one random key and wraps that key once for each password.
 * The constructor makes key and vector and adds the users, lock() encrypts a file and records its
 * new name, and files() writes out users and names for readers. A reader derives a key from
 * password and salt, unwraps the document's key with it, decrypts the map of names and finds the
 * files through that.
 */
#include "core/markup/ofd_lock.h"

#include "core/markup/xml_writer.h"

#include <QDate>

#include <openssl/evp.h>
#include <openssl/rand.h>

namespace zpt {

namespace {

// Key, vector, salt and the cipher's block are all 16 bytes, so one constant serves for each of
// them.
constexpr int KeySize = 16, Rounds = 100000;
constexpr char kNamespace[] = "http://www.ofdspec.org/2016";
const QString kFolder = QStringLiteral("Encrypt_0/");

unsigned char *bytesOf(QByteArray &bytes)
{
    return reinterpret_cast<unsigned char *>(bytes.data());
}

const unsigned char *bytesOf(const QByteArray &bytes)
{
    return reinterpret_cast<const unsigned char *>(bytes.constData());
}

QByteArray randomBytes()
{
    QByteArray bytes(KeySize, 0);
    if (RAND_bytes(bytesOf(bytes), KeySize) != 1)
        qFatal("no random numbers"); // a guessable key is worse than no document
    return bytes;
}

QByteArray encrypted(const QByteArray &content, const QByteArray &key, const QByteArray &vector)
{
    // Padding adds 1 to 16 bytes, so one more block is always enough: 20 bytes become 32, 16 also
    // become 32, and empty content becomes 16.
    QByteArray result(content.size() + KeySize, 0);
    int size = 0, rest = 0;
    EVP_CIPHER_CTX *state = EVP_CIPHER_CTX_new();
    EVP_EncryptInit_ex(state, EVP_sm4_cbc(), nullptr, bytesOf(key), bytesOf(vector));
    EVP_EncryptUpdate(state, bytesOf(result), &size, bytesOf(content), content.size());
    EVP_EncryptFinal_ex(state, bytesOf(result) + size, &rest);
    EVP_CIPHER_CTX_free(state);
    // Cuts off what padding didn't use: for 20 bytes, 16 come from the update and 16 from the end,
    // out of 36 reserved.
    result.truncate(size + rest);
    return result;
}

void writeText(xml::Writer &w, const char *name, const QString &text)
{
    w.start(name);
    w.text(text);
    w.end();
}

}

OfdLock::OfdLock(const QString &openPassword, const QString &rightsPassword)
    : m_key(randomBytes())
    , m_vector(randomBytes())
{
    // Without a password for opening, the empty one opens it.
    addUser("user", "User", openPassword);
    // Without a password for the rights there is no owner entry.
    if (!rightsPassword.isEmpty())
        addUser("owner", "Owner", rightsPassword);
}

void OfdLock::addUser(const char *name, const char *kind, const QString &password)
{
    const QByteArray salt = randomBytes(), words = password.toUtf8();
    QByteArray own(KeySize, 0);
    // Salt and rounds go into the seed file, because a reader must repeat this derivation exactly
    // to unwrap the key.
    PKCS5_PBKDF2_HMAC(words.constData(), words.size(), bytesOf(salt), salt.size(), Rounds, EVP_sm3(), KeySize, bytesOf(own));
    m_users.push_back({ name, kind, encrypted(m_key, own, m_vector), salt });
}

QByteArray OfdLock::lock(QString *name, const QByteArray &content)
{
    // The number is the count of files locked so far, giving "Encrypt_0/0.dat", then
    // "Encrypt_0/1.dat". The map in files() is the only link back to the old name.
    const QString before = *name;
    *name = kFolder + QStringLiteral("%1.dat").arg(m_names.size());
    m_names.emplace_back(before, *name);
    return encrypted(content, m_key, m_vector);
}

std::vector<OfdLock::File> OfdLock::files() const
{
    const auto begin = [](xml::Writer &w, const char *root) { w.start(root).attribute("xmlns:ofd", kNamespace); };
    xml::Writer seed, map, list;
    begin(seed, "ofd:DecyptSeed"); // so the standard spells it
    seed.attribute("ID", "0");
    for (const User &user : m_users) {
        seed.start("ofd:UserInfo").attribute("UserName", user.name).attribute("UserType", user.kind);
        writeText(seed, "ofd:EncryptedWK", QString::fromLatin1(user.key.toBase64()));
        writeText(seed, "ofd:IVValue", QString::fromLatin1(m_vector.toBase64()));
        seed.start("ofd:ExtendParams");
        for (const auto &[name, value] : { std::pair("Salt", QString::fromLatin1(user.salt.toBase64())), std::pair("Iterations", QString::number(Rounds)) }) {
            seed.start("ofd:Parameter").attribute("Name", name);
            seed.text(value);
            seed.end();
        }
        seed.end();
        seed.end();
    }
    begin(map, "ofd:EncryptEntries");
    map.attribute("ID", "0");
    // Paths here begin with a slash, unlike the names of the archive's entries.
    for (const auto &[before, now] : m_names)
        map.empty("ofd:EncryptEntry").attribute("Path", QLatin1Char('/') + before).attribute("EPath", QLatin1Char('/') + now);
    const QString seedName = kFolder + QStringLiteral("decryptseed.dat"), mapName = kFolder + QStringLiteral("entriesmap.dat");
    begin(list, "ofd:Encryptions");
    list.start("ofd:EncryptInfo").attribute("ID", "0");
    writeText(list, "ofd:EncryptScope", QStringLiteral("All"));
    writeText(list, "ofd:EncryptDate", QDate::currentDate().toString(Qt::ISODate));
    writeText(list, "ofd:DecryptSeedLoc", QLatin1Char('/') + seedName);
    writeText(list, "ofd:EntriesMapLoc", QLatin1Char('/') + mapName);
    // The seed and the list stay readable, as they are needed before there is a key. The map is
    // encrypted, since it tells the real names.
    return { { seedName, seed.finish() }, { mapName, encrypted(map.finish(), m_key, m_vector) }, { QStringLiteral("Encryptions.xml"), list.finish() } };
}

}
