#pragma once
// People who may read one document, each with a password and rights of his own.
#include <QDate>
#include <QString>
#include <QVector>

struct DocumentReader {
    QString name;
    uint32_t rights = 0; ///< IKPermission::GetGrantedRights()
    QDate lastDay {}; ///< invalid: for ever
    /// The secret half of his pair of keys, behind his password. Lists of older versions have no pair: there it is the
    /// document's key itself.
    QByteArray lock {}, publicKey {};
};

/// The document is locked with a key that nobody types, and the file brings that key along once for each reader. So nobody
/// else reads it, in whatever program, and another key needs nobody's password. Rights, however, hold in programs that keep to them.
struct DocumentReaders {
    QVector<DocumentReader> all;
    int present = -1; ///< whose password opened it; -1: it was made here, or the program itself opened it

    bool isEmpty() const { return all.isEmpty(); }
};

QString newDocumentKey();
/// Gives a reader a password, the first one or another. False: the system's cipher is missing.
bool setReaderPassword(DocumentReader *reader, const QString &password);

/// As it stands in the file, beside the locked document. Empty for none.
QByteArray packedReaders(const DocumentReaders &readers, const QString &key);
/// The document's key; empty when the password is no reader's.
QString openReaders(const QByteArray &packed, const QString &password, DocumentReaders *readers);
/// For the program itself, which has the document open.
bool openReadersWithKey(const QByteArray &packed, const QString &key, DocumentReaders *readers);
