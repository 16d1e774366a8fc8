#include "core/markup/document_readers.h"

#include "core/runtime/gpcrypt.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <openssl/rand.h>

using namespace zrt;

constexpr int MostReaders = 100; ///< each password that is tried takes a moment

QString newDocumentKey()
{
    QByteArray bytes(32, Qt::Uninitialized);
    return RAND_bytes(reinterpret_cast<unsigned char *>(bytes.data()), bytes.size()) == 1 ? QString::fromLatin1(bytes.toBase64()) : QString();
}

bool setReaderPassword(DocumentReader *reader, const QString &key, const QString &password)
{
    QByteArray lock = key.toUtf8();
    if (!gpcrypt::Encode(password, lock))
        return false;
    reader->lock = lock;
    return true;
}

static QString text(const QByteArray &bytes) { return QString::fromLatin1(bytes.toBase64()); }
static QByteArray bytes(const QJsonValue &text) { return QByteArray::fromBase64(text.toString().toLatin1()); }

/// Strangers see how many there are, and nothing else.
QByteArray packedReaders(const DocumentReaders &readers, const QString &key)
{
    QJsonArray locks, people;
    for (const DocumentReader &reader : readers.all) {
        locks.append(text(reader.lock));
        people.append(QJsonObject { { "name", reader.name }, { "rights", int(reader.rights) }, { "lastDay", reader.lastDay.toString(Qt::ISODate) } });
    }
    if (readers.isEmpty())
        return {};
    QByteArray list = QJsonDocument(people).toJson(QJsonDocument::Compact);
    if (!gpcrypt::Encode(key, list))
        return {};
    return QJsonDocument(QJsonObject { { "locks", locks }, { "people", text(list) } }).toJson(QJsonDocument::Compact);
}

QString openReaders(const QByteArray &packed, const QString &password, DocumentReaders *readers)
{
    const QJsonObject record = QJsonDocument::fromJson(packed).object();
    const QJsonArray locks = record.value(QLatin1String("locks")).toArray();
    const QByteArray list = bytes(record.value(QLatin1String("people")));
    const auto openWith = [&](const QString &key, int present) {
        QByteArray people = list;
        if (!gpcrypt::Decode(key, people))
            return false;
        const QJsonArray all = QJsonDocument::fromJson(people).array();
        *readers = { {}, present };
        for (int i = 0; i < qMin(all.size(), locks.size()); ++i) {
            const QJsonObject person = all[i].toObject();
            readers->all.append({ person.value(QLatin1String("name")).toString(), uint32_t(person.value(QLatin1String("rights")).toInt()),
                QDate::fromString(person.value(QLatin1String("lastDay")).toString(), Qt::ISODate), bytes(locks[i]) });
        }
        return present < readers->all.size();
    };
    // The program itself opens copies with the key.
    if (openWith(password, -1))
        return password;
    for (int i = 0; i < qMin(locks.size(), MostReaders); ++i) {
        QByteArray key = bytes(locks[i]);
        if (gpcrypt::Decode(password, key) && openWith(QString::fromUtf8(key), i))
            return QString::fromUtf8(key);
    }
    return {};
}
