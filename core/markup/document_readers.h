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
    QByteArray marks {}; ///< see markReaders
    QByteArray secretKey {}; ///< of those whose password was typed here; never in a file
    bool isSure = false; ///< this is his public key
};

/// The document is locked with a key that nobody types, and the file brings that key along once for each reader. So nobody
/// else reads it, in whatever program, and another key needs nobody's password. Rights, however, hold in programs that keep to them.
struct DocumentReaders {
    QVector<DocumentReader> all;
    int present = -1; ///< whose password opened it; -1: it was made here, or the program itself opened it

    bool isEmpty() const { return all.isEmpty(); }
};

/// Any reader can write a list: with a key of his own beside another one's name, he would go on reading after he was removed. So all whose secret
/// keys are known here mark whose keys they are sure of, and nobody else can do that in their name.
void markReaders(QVector<DocumentReader> *readers);

QString newDocumentKey();
/// Gives a reader a password, the first one or another. False: the system's cipher is missing.
bool setReaderPassword(DocumentReader *reader, const QString &password);

/// As it stands in the file, beside the locked document. Empty for none.
QByteArray packedReaders(const DocumentReaders &readers, const QString &key);
/// The document's key; empty when the password is no reader's.
QString openReaders(const QByteArray &packed, const QString &password, DocumentReaders *readers);
/// For the program itself, which has the document open.
bool openReadersWithKey(const QByteArray &packed, const QString &key, DocumentReaders *readers);
