#pragma once
#include <QString>

#include <sys/types.h>

/// Whether a file lies in the folder of a document, or below it. Markup names any file, and what a document shows of it travels on with it:
/// so links on the disk are followed, hidden files and folders don't count, and below the home folder lies all that people have.
bool liesBeside(const QString &file, const QString &folder);
/// The same, but not where people keep everything: there, files lie side by side that never came together.
bool cameAlong(const QString &file, const QString &folder);
/// The same for what an audience or others may get to see of people's own, such as their presentations: clouds, shares and second disks have their
/// folders directly below home or on top of the disk, and hold whatever people have.
bool cameWithTalk(const QString &file, const QString &folder);
/// Who a file is for: programs hide theirs, and what the system tells of itself looks like files, too.
enum class FileOwner { People, Programs, System };
/// Links are followed. folder: where people work, however that is hidden; home by default.
FileOwner ownerOf(const QString &file, const QString &folder = {});
/// Archives may bring second names (hard links) of files that people had before. Among downloads, all second names count that no backup of home explains.
bool hasOlderName(const QString &file);
/// The file that people had before and that strangers gave a harmless name, as archives bring links, too. Itself where only that second name is known;
/// empty for most.
QString ownFileBehind(const QString &file);
/// Backups have such names, too: they share what hasn't changed with each other, and with what they were made of. Whether both files lie in another folder
/// as they do here, where the one came along with the document. came: cameAlong or cameWithTalk.
bool cameToBackup(const QString &file, const QString &document, bool (*came)(const QString &file, const QString &folder));
/// In the folder of downloads or of temporary files, or below it.
bool isAmongDownloads(const QString &place);
/// Where files of others land: there, and in hidden folders, from which mail programs and archives open them.
bool isForArrivals(const QString &folder);
/// There, and on sticks. Teams work in folders of theirs, where others write, too.
bool isForStrangers(const QString &folder);
/// Where programs put what they open from mails and archives, and later take it away again.
bool isEmptiedLater(const QString &folder);
extern int secondsToUnpack; ///< an archive; tests can't wait
/// There, mail programs put what people open from all mails into one folder, and a stranger's document may name pictures of others.
bool cameTogether(const QString &file, const QString &document);
/// Whether somebody else may have put a file or folder there: another user, a computer that had the disk, or whoever sends what lands among downloads
/// and temporary files.
bool mayComeFromOthers(const QString &file);
/// Whether the rights and times that its disk tells of a file are true. Sticks and most shares make them up, or believe whoever writes there.
bool knowsItsWriters(const QString &file);
/// Many systems give each user a group of that name, which may write what he makes. Others hold more people.
bool isOwnGroup(gid_t id);
