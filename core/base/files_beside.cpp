#include "core/base/files_beside.h"

#include "core/base/server_files.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QStorageInfo>

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

/// place: of a folder, without links in it.
static bool liesBelow(const QString &file, const QString &place)
{
    const QString real = place.isEmpty() ? QString() : QFileInfo(file).canonicalFilePath();
    return real.startsWith(place + QLatin1Char('/')) && !real.midRef(place.size()).contains(QLatin1String("/."));
}

bool liesBeside(const QString &file, const QString &folder)
{
    if (wouldCallHost(file, folder))
        return false;
    const QString place = QFileInfo(folder).canonicalFilePath();
    return liesBelow(file, place) && (place != QDir::home().canonicalPath() || QFileInfo(QFileInfo(file).canonicalFilePath()).path() == place);
}

static bool isBelow(QStandardPaths::StandardLocation kind, const QString &place)
{
    const QString real = QFileInfo(place).canonicalFilePath(), folder = QFileInfo(QStandardPaths::writableLocation(kind)).canonicalFilePath();
    // For people who deleted their folder of downloads, desktops name all of home.
    return !real.isEmpty() && !folder.isEmpty() && folder != QDir::home().canonicalPath() && (real + QLatin1Char('/')).startsWith(folder + QLatin1Char('/'));
}

bool isAmongDownloads(const QString &place) { return isBelow(QStandardPaths::DownloadLocation, place) || isBelow(QStandardPaths::TempLocation, place); }

/// Where desktops show the folders of servers.
static bool isDesktopsShare(const QString &real) { return real.contains(QLatin1String("/gvfs/")) || real.contains(QLatin1String("/kio-fuse-")); }

bool isForArrivals(const QString &folder)
{
    const QString real = QFileInfo(folder).canonicalFilePath(), home = QDir::home().canonicalPath(); // that itself may be hidden
    return isAmongDownloads(folder) || (real.startsWith(QLatin1String("/run/user/")) && !isDesktopsShare(real))
        || real.midRef(real.startsWith(home + QLatin1Char('/')) ? home.size() : 0).contains(QLatin1String("/."));
}

bool isEmptiedLater(const QString &folder) { return isForArrivals(folder) && !isBelow(QStandardPaths::DownloadLocation, folder); }

int secondsToUnpack = 30;

bool cameTogether(const QString &file, const QString &document)
{
    // Nobody can set the time at which something happened to a file.
    const QDateTime came = QFileInfo(file).metadataChangeTime(), documentCame = QFileInfo(document).metadataChangeTime();
    return came.isValid() && documentCame.isValid() && std::abs(came.secsTo(documentCame)) <= secondsToUnpack;
}

bool hasOlderName(const QString &file)
{
    struct stat facts {};
    return !::stat(QFile::encodeName(file).constData(), &facts) && S_ISREG(facts.st_mode) && facts.st_nlink > 1 && isAmongDownloads(file);
}

bool cameAlong(const QString &file, const QString &folder)
{
    static const QStringList collections = [] {
        QStringList all;
        for (const auto kind : { QStandardPaths::HomeLocation, QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation,
                 QStandardPaths::PicturesLocation, QStandardPaths::MusicLocation, QStandardPaths::MoviesLocation, QStandardPaths::TempLocation })
            all.append(QFileInfo(QStandardPaths::writableLocation(kind)).canonicalFilePath());
        return all;
    }();
    // Strangers' documents name thousands of files, so the disk is asked for no more than it takes.
    const QString place = wouldCallHost(file, folder) ? QString() : QFileInfo(folder).canonicalFilePath();
    return !collections.contains(place) && liesBelow(file, place) && !hasOlderName(file);
}

bool isOwnGroup(gid_t id)
{
    const group *known = ::getgrgid(id);
    const QByteArray name = known ? known->gr_name : "";
    const passwd *self = ::getpwuid(::getuid());
    return !id || (self && name == self->pw_name);
}

bool knowsItsWriters(const QString &file)
{
    static const QList<QByteArray> all { "ext2", "ext3", "ext4", "xfs", "btrfs", "f2fs", "zfs", "jfs", "reiserfs", "bcachefs", "tmpfs", "overlay", "squashfs", // of this computer
        "nfs", "nfs4", "afs", "ceph", "lustre", "gpfs", // where houses keep homes
        "ecryptfs", "fuse.gocryptfs", "fuse.cryfs", "fuse.encfs" }; // encrypted ones
    return all.contains(QStorageInfo(file).fileSystemType());
}

/// Whether the rights of a place let only this user, or who looks after the computer, put something else there.
static bool isKeptFromOthers(const QString &place)
{
    struct stat facts {};
    if (::stat(QFile::encodeName(place).constData(), &facts) || (facts.st_uid && facts.st_uid != ::getuid()))
        return false;
    const bool isForOthers = facts.st_mode & S_IWOTH || (facts.st_mode & S_IWGRP && !isOwnGroup(facts.st_gid));
    return !isForOthers || (S_ISDIR(facts.st_mode) && facts.st_mode & S_ISVTX);
}

bool mayComeFromOthers(const QString &file)
{
    const QString real = QFileInfo(file).canonicalFilePath();
    if (real.isEmpty() || isAmongDownloads(real))
        return true;
    if (!knowsItsWriters(real) || real.startsWith(QLatin1String("/media/")) || real.startsWith(QLatin1String("/run/media/")))
        return true;
    for (QString place = real; isKeptFromOthers(place); place = QFileInfo(place).path()) {
        if (place == QLatin1String("/"))
            return false;
    }
    return true;
}
