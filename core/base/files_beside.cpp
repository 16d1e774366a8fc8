#include "core/base/files_beside.h"

#include "core/base/known_places.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/base/temporary_files.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QStorageInfo>

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

/// place: of a folder, without links in it.
static bool liesBelow(const QString &file, const QString &place)
{
    const QString real = place.isEmpty() ? QString() : placeWithoutLinks(file);
    return real.startsWith(place + QLatin1Char('/')) && !real.midRef(place.size()).contains(QLatin1String("/."));
}

bool liesBeside(const QString &file, const QString &folder)
{
    if (wouldCallHost(file, folder))
        return false;
    const QString place = placeWithoutLinks(folder);
    return liesBelow(file, place) && (place != QDir::home().canonicalPath() || QFileInfo(placeWithoutLinks(file)).path() == place);
}

static thread_local QHash<QString, QString> *s_places = nullptr;

KnownPlaces::KnownPlaces()
    : m_outer(std::exchange(s_places, s_places ? s_places : &m_places))
{
}

KnownPlaces::~KnownPlaces() { s_places = m_outer; }

/// Of a folder, without links.
static QString knownPlace(const QString &folder)
{
    if (!s_places)
        return placeWithoutLinks(folder);
    const auto known = s_places->constFind(folder);
    return known != s_places->constEnd() ? *known : *s_places->insert(folder, placeWithoutLinks(folder));
}

/// Without links. Programs delete the folders that they unpacked while people still look at what lay there.
static QString realPlace(const QString &place)
{
    QString there = place, real = knownPlace(there);
    while (real.isEmpty() && there.contains(QLatin1Char('/'))) {
        there.truncate(there.lastIndexOf(QLatin1Char('/')));
        real = knownPlace(there);
    }
    return real.isEmpty() ? QString() : real + place.midRef(there.size());
}

static bool isBelow(const QString &folder, const QString &place)
{
    const QString real = realPlace(place), whole = knownPlace(folder);
    // For people who deleted their folder of downloads, desktops name all of home.
    return !real.isEmpty() && !whole.isEmpty() && whole != knownPlace(QDir::homePath()) && (real + QLatin1Char('/')).startsWith(whole + QLatin1Char('/'));
}

static bool isBelowDownloads(const QString &place) { return isBelow(QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), place); }

bool isAmongDownloads(const QString &place) { return isBelowDownloads(place) || isBelow(QDir::tempPath(), place) || isBelow(temporaryFolderOfOthers(), place); }

/// Where desktops show the folders of servers. They show archives, mails, phones (some by sftp, with ports of their own) and cameras in the same way, and what
/// these hold came from anywhere.
static bool isDesktopsShare(const QString &real)
{
    static const QRegularExpression share(QStringLiteral(
        "/(gvfs/(smb-share|sftp(?!:[^/]*port=17(39|[45][0-9]|6[0-4])\\b)|davs?|ftps?|nfs|afp-volume|google-drive|onedrive):|kio-fuse-[^/]+/(smb|sftp|fish|webdavs?|ftps?|nfs|gdrive|onedrive)(/|$))"));
    return real.contains(share);
}

/// Where chat programs put what everybody sends, whatever else lies around.
static bool isOfChats(const QString &real)
{
    static const QRegularExpression chats(QStringLiteral("/(Telegram Desktop|ViberDownloads|Warpinator|(xwechat_files|WeChat Files|Tencent Files)/.*)$"));
    return real.contains(chats);
}

/// Other systems on the disk, servers and backups have their own downloads.
static bool isOfOtherDownloads(const QString &real, bool orBelow)
{
    static const QString own = QDir(QStandardPaths::writableLocation(QStandardPaths::DownloadLocation)).dirName();
    static const QRegularExpression share(QStringLiteral("/gvfs/[^/]*,share=downloads(,[^/]*)?(?=/|$)")); // however its server writes it
    const QString home = knownPlace(QDir::homePath()) + QLatin1Char('/'), place = QString(real).replace(share, QStringLiteral("/Downloads"));
    const auto isBelow = [&](const QString &name) { return place.endsWith(QLatin1Char('/') + name) || (orBelow && place.contains(QLatin1Char('/') + name + QLatin1Char('/'))); };
    return !real.startsWith(home) && (isBelow(QStringLiteral("Downloads")) || (own != QDir::home().dirName() && isBelow(own)));
}

/// What people unpack there belongs together, but comes from others all the same.
static bool isSentOrLoaded(const QString &real)
{
    static const QRegularExpression places(QStringLiteral("/(Telegram Desktop|ViberDownloads|Warpinator)/"));
    return isOfChats(real) || real.contains(places) || isOfOtherDownloads(real, true);
}

/// Where mail programs put what people open. In a closed room, some of them do so among people's downloads.
static bool isOfMails(const QString &real)
{
    static const QRegularExpression mails(QStringLiteral("/(mozilla_[^/]+|thunderbird\\.tmp(/[^/]+)?)$"));
    return real.contains(mails);
}

bool isForArrivals(const QString &folder)
{
    const QString real = realPlace(folder), home = knownPlace(QDir::homePath()); // that itself may be hidden
    return isAmongDownloads(folder) || isSentOrLoaded(real) || (real.startsWith(QLatin1String("/run/user/")) && !isDesktopsShare(real))
        || real.midRef(real.startsWith(home + QLatin1Char('/')) ? home.size() : 0).contains(QLatin1String("/."));
}

static bool isOnStick(const QString &real) { return real.startsWith(QLatin1String("/media/")) || real.startsWith(QLatin1String("/run/media/")); }

bool isForStrangers(const QString &folder) { return isForArrivals(folder) || isOnStick(realPlace(folder)); }

bool isEmptiedLater(const QString &folder)
{
    const QString real = realPlace(folder);
    return isOfMails(real) || (isForArrivals(folder) && !isBelowDownloads(folder) && !isSentOrLoaded(real));
}

int secondsToUnpack = 30;

static bool isSoon(const QDateTime &one, const QDateTime &other) { return one.isValid() && other.isValid() && std::abs(one.secsTo(other)) <= secondsToUnpack; }

bool cameTogether(const QString &file, const QString &document)
{
    // Nobody can set the time at which a file began. Backups by hard links change the other one, of all files at once.
    const QFileInfo one(file), other(document);
    const bool isKnown = one.birthTime().isValid() && other.birthTime().isValid();
    return isKnown ? isSoon(one.birthTime(), other.birthTime()) : isSoon(one.metadataChangeTime(), other.metadataChangeTime());
}

/// Where archive programs and desktops unpack what people open: each archive has a folder of its own. Other programs put there what everybody sends, under
/// names that can be guessed.
static bool isOfArchive(const QString &real)
{
    static const QRegularExpression archives(QStringLiteral("/(\\.fr|ark|xa)-[^/]{6}(/|$)|^/run/user/[^/]+/(gvfs/archive:|kio-fuse-[^/]+/(zip|tar|ar|7z|krarc)/)"));
    return real.contains(archives);
}

struct Names {
    nlink_t count; ///< hard links; none where no file lies
    time_t changed; ///< when it got or lost the last one, or later
};
static Names namesOf(const QString &file)
{
    struct stat facts {};
    const bool isFile = !::stat(QFile::encodeName(file).constData(), &facts) && S_ISREG(facts.st_mode);
    return isFile ? Names { facts.st_nlink, facts.st_ctime } : Names {};
}

/// Backups of a home give another name to all that lies there, also to what each home begins with. Archives that are unpacked among downloads can't reach
/// that, and come later.
static bool areOfBackup(const Names &names)
{
    constexpr time_t Longest = 3600;
    const QStringList first { QStringLiteral(".profile"), QStringLiteral(".bashrc"), QStringLiteral(".bash_logout") };
    return std::any_of(first.begin(), first.end(), [&names](const QString &name) {
        const Names usual = namesOf(QDir::home().filePath(name));
        return usual.count >= names.count && usual.changed + Longest >= names.changed;
    });
}

bool hasOlderName(const QString &file)
{
    const Names names = namesOf(file);
    if (names.count < 2)
        return false;
    if (isAmongDownloads(file))
        return !areOfBackup(names);
    const QDateTime made = QFileInfo(file).birthTime(), folder = QFileInfo(QFileInfo(file).path()).birthTime();
    return made.isValid() && folder.isValid() && made < folder;
}

QString ownFileBehind(const QString &file)
{
    for (QString place = QFileInfo(file).absoluteFilePath(); place.size() > 1; place = QFileInfo(place).path()) {
        const QString folder = QFileInfo(place).path();
        if (QFileInfo(place).isSymLink() && isForStrangers(folder) && !liesBelow(file, placeWithoutLinks(folder)))
            return placeWithoutLinks(file);
    }
    return hasOlderName(file) && isForArrivals(QFileInfo(file).path()) ? file : QString(); // on sticks people have backups
}

static bool isSameFile(const QString &one, const QString &other)
{
    struct stat first {}, second {};
    return !::stat(QFile::encodeName(one).constData(), &first) && !::stat(QFile::encodeName(other).constData(), &second) && first.st_ino == second.st_ino && first.st_dev == second.st_dev;
}

/// Sticks, shares and second disks hold all that people have in their folders. place: without links.
static bool isWholeDisk(const QString &place)
{
    static const QRegularExpression share(QStringLiteral("/gvfs/[^/]+$|/kio-fuse-[^/]+/(smb/[^/]+/[^/]+|[^/]+/[^/]+)$"));
    struct stat own {}, above {};
    const bool isKnown = !::stat(QFile::encodeName(place).constData(), &own) && !::stat(QFile::encodeName(QFileInfo(place).path()).constData(), &above);
    return place.contains(share) || (isKnown && own.st_dev != above.st_dev);
}

bool cameAlong(const QString &file, const QString &folder)
{
    static const QStringList collections = [] {
        QStringList all;
        for (const auto kind : { QStandardPaths::HomeLocation, QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation, QStandardPaths::DownloadLocation,
                 QStandardPaths::PicturesLocation, QStandardPaths::MusicLocation, QStandardPaths::MoviesLocation, QStandardPaths::TempLocation })
            all.append(placeWithoutLinks(QStandardPaths::writableLocation(kind)));
        all.append(placeWithoutLinks(temporaryFolderOfOthers()));
        return all;
    }();
    // Strangers' documents name thousands of files, so the disk is asked for no more than it takes.
    const QString place = wouldCallHost(file, folder) ? QString() : knownPlace(folder);
    // In their other folders among downloads people work, and add photos for weeks. Single files of mails and chats belong to nothing.
    return !collections.contains(place) && !isOfOtherDownloads(place, false) && liesBelow(file, place) && !hasOlderName(file) && !isOfChats(place)
        && (!isEmptiedLater(place) || isOfArchive(place)) && (QFileInfo(placeWithoutLinks(file)).path() == place || isOnStick(place) || !isWholeDisk(place)); // whole courses travel on sticks
}

bool cameWithTalk(const QString &file, const QString &folder)
{
    const QString place = realPlace(folder);
    return QFileInfo(place).path() != QDir::home().canonicalPath() && !isWholeDisk(place) && cameAlong(file, folder);
}

/// Other folders that hold the same document. own: without links.
static QStringList foldersSharing(const QString &own)
{
    QStringList all;
    int tries = 2000; // nobody waits for longer, and archives may hold any number of folders
    const QString home = QDir::home().canonicalPath();
    for (QDir above = QFileInfo(own).dir(); above.path() != home && !isWholeDisk(above.path()) && above.cdUp() && !above.isRoot();) {
        const QString way = above.relativeFilePath(own);
        for (const QString &beside : above.entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks)) {
            for (int steps = way.count(QLatin1Char('/')); steps; --steps) {
                if (--tries < 0)
                    return all;
                const QString other = above.filePath(beside + QLatin1Char('/') + way.section(QLatin1Char('/'), -steps));
                if (other != own && isSameFile(other, own))
                    all.append(QFileInfo(other).path());
            }
        }
    }
    return all;
}

bool cameToBackup(const QString &file, const QString &document, bool (*came)(const QString &file, const QString &folder))
{
    const QFileInfo own(placeWithoutLinks(document));
    if (!hasOlderName(own.filePath()) || isForArrivals(own.path()) || wouldCallHost(file, own.path()))
        return false;
    static thread_local struct {
        QString document;
        QDateTime changed; // also when it gets another name
        QStringList folders;
    } last;
    if (last.document != own.filePath() || last.changed != own.metadataChangeTime())
        last = { own.filePath(), own.metadataChangeTime(), foldersSharing(own.filePath()) };
    const QString real = placeWithoutLinks(file), way = own.dir().relativeFilePath(real);
    return std::any_of(last.folders.begin(), last.folders.end(), [&](const QString &folder) {
        const QString there = QDir(folder).filePath(way);
        return isSameFile(there, real) && isSameFile(QDir(folder).filePath(own.fileName()), own.filePath()) && came(there, folder);
    });
}

FileOwner ownerOf(const QString &file, const QString &folder)
{
    static const QRegularExpression ofSystem(QStringLiteral("^/(proc|sys|dev)/")), hidden(QStringLiteral("(^|/)\\.[^./]"));
    // The system has names of its own that lead to people's home, whatever that is called.
    const QString found = placeWithoutLinks(file), real = found.isEmpty() ? file : found;
    const QString place = placeWithoutLinks(folder.isEmpty() ? QDir::homePath() : folder);
    if (QDir::cleanPath(file).contains(ofSystem) || real.contains(ofSystem))
        return FileOwner::System;
    return QDir(place).relativeFilePath(real).contains(hidden) ? FileOwner::Programs : FileOwner::People;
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
    static const QList<QByteArray> all { "ext2", "ext3", "ext4", "xfs", "btrfs", "f2fs", "zfs", "jfs", "reiserfs", "bcachefs", "nilfs2", "tmpfs", "overlay", "squashfs", // of this computer
        "aufs", "fuse.fuse-overlayfs", "fuse.mergerfs", // several of these as one
        "nfs", "nfs4", "afs", "ceph", "lustre", "gpfs", "beegfs", "ocfs2", "gfs2", "fuse.glusterfs", // where houses keep homes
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
    const QString real = placeWithoutLinks(file);
    if (real.isEmpty() || isAmongDownloads(real))
        return true;
    if (!knowsItsWriters(real) || isOnStick(real))
        return true;
    for (QString place = real; isKeptFromOthers(place); place = QFileInfo(place).path()) {
        if (place == QLatin1String("/"))
            return false;
    }
    return true;
}
