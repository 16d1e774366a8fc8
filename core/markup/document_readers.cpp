/*
 * Wraps one random document key separately for its readers. setReaderPassword makes a pair of keys
 * and encodes the secret half under the password; packedReaders seals the document key for the
 * public half and encodes the list of people under the document key itself. openReaders walks
 * back: the password opens a lock, the secret key unseals the document key, and that key opens the
 * people. The arrays "locks" and "people" belong together by index. markReaders has to run before
 * packedReaders, which writes the marks as it finds them.
 */
#include "core/markup/document_readers.h"

#include "core/runtime/gpcrypt.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMessageAuthenticationCode>

#include <openssl/rand.h>

using namespace zrt;

// Bounds the search in openReaders; openReadersWithKey still reads rows beyond it.
constexpr int MostReaders = 100; ///< each password that is tried takes a moment

QString newDocumentKey()
{
    // 32 bytes become 44 letters of Base64, as the key is passed around as text. When the
    // generator fails, the unfilled bytes are dropped and a null string is returned.
    QByteArray bytes(32, Qt::Uninitialized);
    return RAND_bytes(reinterpret_cast<unsigned char *>(bytes.data()), bytes.size()) == 1 ? QString::fromLatin1(bytes.toBase64()) : QString();
}

bool setReaderPassword(DocumentReader *reader, const QString &password)
{
    const gpcrypt::KeyPair pair = gpcrypt::NewKeyPair();
    // Encode works in place, so it gets a copy and the pair keeps its plain secret key. The reader
    // is touched after success alone: on false his former password still holds.
    QByteArray lock = pair.secretKey;
    if (lock.isEmpty() || !gpcrypt::Encode(password, lock))
        return false;
    reader->lock = lock;
    reader->publicKey = pair.publicKey;
    reader->secretKey = pair.secretKey;
    reader->isSure = true;
    return true;
}

static QByteArray markBy(const DocumentReader &reader, const DocumentReader &other)
{
    // The mark covers key and name together, so a change to either makes it invalid.
    return QMessageAuthenticationCode::hash(other.publicKey + other.name.toUtf8(), reader.secretKey, QCryptographicHash::Sha256);
}

void markReaders(QVector<DocumentReader> *readers)
{
    for (DocumentReader &reader : *readers) {
        // Marks of a reader whose secret key isn't here can't be computed again, so his old ones
        // stay.
        if (reader.secretKey.isEmpty())
            continue;
        reader.marks.clear();
        // Marks stand in a row without separators, 32 bytes apiece: three sure readers, himself
        // included, give 96 bytes.
        for (const DocumentReader &other : *readers)
            reader.marks += other.isSure ? markBy(reader, other) : QByteArray();
    }
}

static QString text(const QByteArray &bytes) { return QString::fromLatin1(bytes.toBase64()); }
static QByteArray bytes(const QJsonValue &text) { return QByteArray::fromBase64(text.toString().toLatin1()); }

/// Strangers see how many there are, and nothing else.
QByteArray packedReaders(const DocumentReaders &readers, const QString &key)
{
    QJsonArray locks, people;
    for (const DocumentReader &reader : readers.all) {
        // A fresh copy for each turn, because Seal replaces the bytes it is given.
        QByteArray sealed = key.toUtf8();
        if (!reader.publicKey.isEmpty() && !gpcrypt::Seal(reader.publicKey, sealed))
            continue; // that isn't one: nobody could open the file for want of it
        // An object for readers with a pair, a bare string for those without. openReaders tells
        // the two apart by isObject().
        locks.append(reader.publicKey.isEmpty() ? QJsonValue(text(reader.lock)) : QJsonObject { { "lock", text(reader.lock) }, { "key", text(sealed) } });
        // Appended after the lock and skipped together with it, so that index i means the same
        // reader in both arrays.
        people.append(QJsonObject { { "name", reader.name }, { "rights", int(reader.rights) }, { "lastDay", reader.lastDay.toString(Qt::ISODate) },
            { "publicKey", text(reader.publicKey) }, { "marks", text(reader.marks) } });
    }
    if (locks.isEmpty())
        return {};
    QByteArray list = QJsonDocument(people).toJson(QJsonDocument::Compact);
    if (!gpcrypt::Encode(key, list))
        return {};
    return QJsonDocument(QJsonObject { { "locks", locks }, { "people", text(list) } }).toJson(QJsonDocument::Compact);
}

static QByteArray lockOf(const QJsonValue &lock) { return bytes(lock.isObject() ? lock[QLatin1String("lock")] : lock); }

bool openReadersWithKey(const QByteArray &packed, const QString &key, DocumentReaders *readers)
{
    const QJsonObject record = QJsonDocument::fromJson(packed).object();
    const QJsonArray locks = record.value(QLatin1String("locks")).toArray();
    QByteArray people = bytes(record.value(QLatin1String("people")));
    // A key that doesn't fit ends here, before the caller's list is replaced.
    if (!gpcrypt::Decode(key, people))
        return false;
    const QJsonArray all = QJsonDocument::fromJson(people).array();
    *readers = {};
    // The shorter array decides, so a row without its partner is left out.
    for (int i = 0; i < qMin(all.size(), locks.size()); ++i) {
        const QJsonValue person = all[i];
        readers->all.append({ person[QLatin1String("name")].toString(), uint32_t(person[QLatin1String("rights")].toInt()),
            QDate::fromString(person[QLatin1String("lastDay")].toString(), Qt::ISODate), lockOf(locks[i]), bytes(person[QLatin1String("publicKey")]),
            bytes(person[QLatin1String("marks")]) });
    }
    return true;
}

QString openReaders(const QByteArray &packed, const QString &password, DocumentReaders *readers)
{
    const QJsonArray locks = QJsonDocument::fromJson(packed).object().value(QLatin1String("locks")).toArray();
    for (int i = 0; i < qMin(locks.size(), MostReaders); ++i) {
        QByteArray opened = lockOf(locks[i]), sealed = bytes(locks[i][QLatin1String("key")]);
        // Both calls work in place: afterwards `opened` holds the secret key and `sealed` the
        // document key. For a bare string, `opened` is already the document key.
        if (!gpcrypt::Decode(password, opened) || (locks[i].isObject() && !gpcrypt::Unseal(opened, sealed)))
            continue;
        const QString key = QString::fromUtf8(locks[i].isObject() ? sealed : opened);
        if (!openReadersWithKey(packed, key, readers) || i >= readers->all.size())
            continue;
        readers->present = i;
        DocumentReader &own = readers->all[i];
        // Somebody wrote rows with the same lock: one would be taken for the other, and stay when that one is removed.
        QByteArrayList written;
        for (const DocumentReader &reader : qAsConst(readers->all))
            written.append(reader.lock);
        // Counted in a list taken beforehand: if the locks were counted while they are cleared,
        // the last of several equal ones would look unique and stay.
        for (DocumentReader &reader : readers->all) {
            if (&reader != &own && written.count(reader.lock) > 1)
                reader.lock.clear();
        }
        // He gets a pair now that his password is at hand, so he needn't type it again for another key.
        if (!locks[i].isObject()) {
            setReaderPassword(&own, password);
            return key;
        }
        own.secretKey = opened;
        own.publicKey = gpcrypt::PublicKeyOf(opened); // whatever others wrote there
        // Needs own.secretKey from above, as markBy computes with it. Rows whose lock was cleared
        // are not sure, whatever the marks say.
        for (DocumentReader &reader : readers->all)
            reader.isSure = &reader == &own || (!reader.lock.isEmpty() && own.marks.contains(markBy(own, reader)));
        return key;
    }
    return {};
}
