#pragma once
// Files: paths, locks, and the replacement that must never lose a user's document.
#include "core/base/types.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

class QFile;
class QFileDevice;

constexpr int MaxPath = 260; ///< characters of a path buffer with its ending zero

// ---- Paths; "\" is read as "/" everywhere ----

/// A clean absolute path.
QString stdPath(const QString &path);

BOOL _XIsFileExist(const WCHAR *path);
BOOL _XIsReadOnly(const WCHAR *path);
BOOL _XIsWritableDir(const WCHAR *path); ///< tries to make a file there

/// Opens a file that a person or a document named. Pipes and devices are none: they keep a program waiting or never end.
bool openToRead(QFile &file);

// ---- Links to files, as documents hold them ----

/// Of the web or another system: "C:\\film.avi", while "Part 2: Oma.mp4" is a path of this one.
bool isAddress(const QString &link);
/// A path as documents write it; a name may hold any character. Addresses of the web and of other systems stay.
QString linkToFile(const QString &path);
/// The path that such a link means; other addresses stay.
QString pathOfLink(const QString &link);
/// The same for one that stands in a document of that folder.
QString wholePathOfLink(const QString &link, const QString &folder);
/// What the file of a path or link may be called on the disk, the likeliest first: not every document wrote it well.
QStringList spellingsOf(const QString &link);

// ---- Writing safely ----

/// Who may read a file that has no predecessor to take its rights from.
enum class FileRights { Usual, OwnerOnly };

/// Puts a finished file in the place of another one, but never of a document that somebody has open. Whoever looks sees the
/// old or the new one, whole; on failure the old one is as it was.
HRESULT zReplaceFile(const QString &target, const QString &replacement);
/// The same with what isn't in a file yet.
HRESULT writeWholeFile(const QString &path, const QByteArray &content);
/// What went wrong with a file, as the one code that messages are chosen by (STG_E_...). S_OK for 0.
HRESULT fileErrorToResult(int error);
/// Of a file that somebody failed to write: the system's number for why; 0 when the file isn't the reason.
int errorOf(QFileDevice &file);

// ---- Locks ----

using FileLock = intptr_t;
constexpr FileLock NoFileLock = 0, FileLockFailed = -1;

/// Locks a document for writing: for programs on this machine and, through the owner file "~$name" beside it, for
/// people on others.
FileLock _XFileLockWrite(const WCHAR *path);
BOOL _XFileUnlockWrite(FileLock lock);
/// 1 when nobody else holds the document.
BOOL _XFileCanLockForRW(const WCHAR *path, int = 1);
/// Somebody has it open, in this program or another one. Only saving that document may replace it.
bool isOpenDocument(const QString &path);
/// Who holds it, by the owner file or by what an old presentation says itself; empty when nobody does or the name is unknown.
QString fileLockOwner(const QString &path);
/// The name that owner files tell; the account's until somebody sets it.
void setLockUserName(const QString &name);

// ---- Backups ----

/// The name of a backup tells which document it belongs to: "Budget.pptx.%2Fhome%2Fann.~20260305-141203.pptx".
/// The document may be given with or without its folder. The buffer holds 260 characters; S_OK when the name fits.
HRESULT _zav_EncodeBackupFileName(
    const WCHAR *folder, const WCHAR *document, int, int, int, int, const WCHAR *extension, WCHAR *buffer);
/// The document's full path and the two parts between its name and the extension; false and empty for other files.
bool _zav_DecodeBackupFileName(
    const WCHAR *path, QString *document, QString *folderPart = nullptr, QString *timePart = nullptr);
/// Where the folder had no room in the name, the file itself says it, on disks that can keep such things.
void noteBackedUpDocument(const QString &backup, const QString &document);
BOOL _zav_IsBackupOrRecorveryFile(const WCHAR *path);

struct KTemporaryFileHelper {
    /// Makes an empty file that stays until somebody removes it; empty when it can't.
    static QString GenerateFile(const QString &extension = {}, const QString &folder = {});
};

// ---- Other facts ----

struct IStream;
/// One entry of a zip package as a stream in memory. E_FAIL when the package or the entry can't be read.
HRESULT _XExtractFileByStream(IStream *package, const WCHAR *entry, int, IStream **out);

/// On a disk of another machine.
bool isNetworkPath(const QString &path);
