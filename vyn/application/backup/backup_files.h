#pragma once
#include <QDateTime>
#include <QHash>
#include <QStringList>
#include <QVector>

/// Backups of open documents lie in one folder. A running program holds those of its documents, so the ones that nobody
/// holds tell of work that a crash took away.
namespace backup {

/// The folder that people chose, and those that take its place while it is full or gone. Nobody else puts anything there.
QStringList folders();
/// Whose backup this is. Empty for files outside of our folders, whatever they are called: saving them must not reach another document.
QString documentOf(const QString &path);
/// The first of them that may have room, but for some; empty when none had any lately.
QString folderWithRoom(const QStringList &tried = {});
void noteFull(const QString &folder);
/// Before something is written there. False: somebody else may look into it.
bool prepare(const QString &folder);
extern int second; ///< milliseconds; tests are in a hurry

/// Where the next backup of a document goes; empty when its name can't be made. The document may have no folder yet.
QString nameFor(const QString &folder, const QString &document, const QString &extension);
/// The document is ours and open.
void hold(const QString &path);
void remove(const QString &path);
/// Where people worked in a document when it was backed up. Kept with the file, where the disk can.
struct Place {
    int view = 0, slide = 0; ///< as scripts count them; 0: unknown
};
void setPlace(const QString &path, const Place &place);
Place placeOf(const QString &path);
/// It is being opened. Should the program end or hang over that, nobody is offered it again by itself.
void setTried(const QString &path, bool isTried);
bool isTried(const QString &path);
/// Which version of the document its work began from. Others may save theirs later, by whatever clock. Kept like the place.
void setBase(const QString &path, const QByteArray &version);
QByteArray baseOf(const QString &path);
/// What its links mean on this computer, and whose they are: see drawing::KnownLinks. Kept beside it.
struct Links {
    QHash<QString, QString> moved {};
    QStringList allowed {}; ///< files that people linked in a document that was never saved
    bool areOfStrangers = false; ///< as is all of a document that began from their template, until people keep it
};
void setLinks(const QString &path, const Links &links);
Links linksOf(const QString &path);
/// By what it holds, not by its time, unless it is large and no package.
QByteArray versionOf(const QString &document);

/// Backups that nobody holds, the latest first.
QStringList findLost(const QString &folder);
struct Copy {
    QString path, document;
    QDateTime time;
};
/// All that the folder holds, the newest first: backups, those that were put aside, and files as they were at first.
QVector<Copy> findAll(const QString &folder);
/// Not offered again, but kept for a while.
void putAside(const QString &path);
/// A copy of the file as it was before the program changed it. The latest ones of all documents stay, while they take little
/// of the disk.
void keepOriginal(const QString &folder, const QString &document);
/// Whether so many bytes have room there, once all originals are gone.
bool canMakeRoom(const QString &folder, qint64 size);
/// Originals give way to what is being written, the oldest first, once their disk has no other room. size: of what is still to come.
void makeRoom(const QString &folder, qint64 size);
/// The document has a password now: its copies get it, too, where they had none. Slow, on any thread. readers: packedReaders(). since: older ones
/// are its only if they bear one of these numbers of ownDocuments().
void lockCopies(const QString &folder, const QString &document, const QString &password, const QByteArray &readers = {}, const QDateTime &since = {}, const QStringList &numbers = {});
/// All but the backups of open documents.
void clearAll(const QString &folder);
/// Drops what was put aside or kept longer ago than that.
void cleanUp(const QString &folder, int days);

}
