#include "core/base/file_lock.h"
#include "core/base/compound_file.h"
#include "core/base/files.h"
#include "core/base/files_beside.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QSysInfo>
#include <QtEndian>

#include <cerrno>
#include <cstring>
#include <memory>
#include <vector>

#include <fcntl.h>
#include <pwd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

struct HeldLock {
    QString path;
    QString ownerFile;
    int file = -1; ///< as `parked` gives it
    QByteArray record; ///< what our owner file says; empty when the folder took none
};

namespace {

struct Locks {
    QMutex mutex;
    std::vector<HeldLock *> held;
    QString userName;
};
Locks &locks()
{
    static auto *all = new Locks;
    return *all;
}

HeldLock *heldLock(const QString &path)
{
    for (HeldLock *lock : locks().held) {
        if (lock->path == path)
            return lock;
    }
    return nullptr;
}

/// 0 when the lock is ours. Disks without locks count as good: the owner file speaks for them.
int lockWhole(int file)
{
    struct flock whole {};
    whole.l_type = F_WRLCK;
    whole.l_whence = SEEK_SET;
    if (::fcntl(file, F_OFD_SETLK, &whole) == 0 || errno == ENOLCK || errno == EINVAL || errno == EOPNOTSUPP)
        return 0;
    return errno;
}

/// Every program that we start closes the files that it gets from us, and waits for their server: while that is silent,
/// nothing could be started. So the open file goes on a way to ourselves on which it never arrives, and its lock with it.
/// Answers what to close to let it go.
int parked(int file)
{
    int way[2];
    if (::socketpair(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0, way) != 0)
        return file;
    char letter = 0;
    iovec text { &letter, 1 };
    alignas(cmsghdr) char enclosed[CMSG_SPACE(sizeof file)] = {};
    msghdr message {};
    message.msg_iov = &text;
    message.msg_iovlen = 1;
    message.msg_control = enclosed;
    message.msg_controllen = sizeof enclosed;
    cmsghdr *header = CMSG_FIRSTHDR(&message);
    header->cmsg_level = SOL_SOCKET;
    header->cmsg_type = SCM_RIGHTS;
    header->cmsg_len = CMSG_LEN(sizeof file);
    std::memcpy(CMSG_DATA(header), &file, sizeof file);
    const bool isSent = ::sendmsg(way[0], &message, MSG_NOSIGNAL) == 1;
    ::close(way[0]);
    ::close(isSent ? file : way[1]);
    return isSent ? way[1] : file;
}

// ---- The owner file: a name in 8-bit and in 16-bit characters, then our machine and the time, which other programs skip ----

constexpr int LongestName = 54, NameBytes = 1 + LongestName + 2 + 2 * LongestName;

QString ownerFileOf(const QString &path)
{
    const QFileInfo file(path);
    return file.path() + QLatin1String("/~$") + file.fileName();
}

QString userName()
{
    if (!locks().userName.isEmpty())
        return locks().userName;
    const passwd *account = ::getpwuid(::getuid());
    return account ? QString::fromLocal8Bit(account->pw_name) : QString();
}

QByteArray ownerRecord()
{
    QByteArray narrow = userName().toLocal8Bit().left(LongestName);
    const QString wide = QString::fromLocal8Bit(narrow);
    QByteArray record(1, char(narrow.size()));
    if (narrow.size() < LongestName)
        narrow.append('\0');
    record += narrow.leftJustified(LongestName, ' ');
    const auto append = [&record](ushort unit) { record.append(char(unit & 0xFF)).append(char(unit >> 8)); };
    append(ushort(wide.size()));
    for (int i = 0; i < LongestName; ++i)
        append(i < wide.size() ? wide[i].unicode() : ushort(' '));
    return record + QSysInfo::machineHostName().toUtf8() + '\n' + QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs).toLatin1();
}

QByteArray machineIn(const QByteArray &record) { return record.mid(NameBytes).split('\n').first(); }

QString userIn(const QByteArray &record)
{
    return QString::fromLocal8Bit(record.mid(1, std::min<int>(uchar(record[0]), LongestName)).constData());
}

// What stands under the name of an owner file may come from anybody: a link leads to strange files, a pipe waits for ever.

/// Empty unless that many bytes lie there.
QByteArray readSmallFile(const QString &path, int least, int most)
{
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    struct stat facts {};
    QByteArray record;
    if (file >= 0 && ::fstat(file, &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_nlink == 1
        && facts.st_size >= least && facts.st_size <= most) {
        record.resize(int(facts.st_size));
        if (::read(file, record.data(), size_t(record.size())) != record.size())
            record.clear();
    }
    if (file >= 0)
        ::close(file);
    return record;
}

/// Empty unless it has the form of an owner file, ours or another program's.
QByteArray readOwnerFile(const QString &path)
{
    constexpr int LongestRest = 300;
    const QByteArray record = readSmallFile(path, NameBytes, NameBytes + LongestRest);
    return record.isEmpty() || uchar(record[0]) > LongestName ? QByteArray() : record;
}

// ---- The lock file of other office programs: "Full Name,account,machine,when,profile;" beside the document ----

struct OtherLock {
    QString user, machine;
    bool isThere() const { return !user.isEmpty() || !machine.isEmpty(); }
};

QString otherLockFileOf(const QString &path)
{
    const QFileInfo file(path);
    return file.path() + QLatin1String("/.~lock.") + file.fileName() + QLatin1Char('#');
}

/// Nobody renews it, and a crash leaves it behind: it counts for a day.
OtherLock otherLockOf(const QString &path)
{
    constexpr int Least = 4, Most = 4096, Day = 24 * 60 * 60;
    const QString name = otherLockFileOf(path);
    const QStringList fields = QString::fromUtf8(readSmallFile(name, Least, Most)).split(QLatin1Char(','));
    if (fields.size() < 4 || std::abs(QFileInfo(name).lastModified().secsTo(QDateTime::currentDateTime())) > Day)
        return {};
    return { fields[0].isEmpty() ? fields[1] : fields[0], fields[2] };
}

/// False when there is one, or the folder takes none.
bool writeOwnerFile(const QString &path, const QByteArray &record)
{
    const QByteArray name = QFile::encodeName(path);
    const int file = ::open(name.constData(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
    if (file < 0)
        return false;
    const bool written = ::write(file, record.constData(), size_t(record.size())) == record.size();
    ::close(file);
    if (!written)
        ::unlink(name.constData());
    return written;
}

/// By what it says: its number is another one when a share was away.
bool isOurs(const HeldLock &lock)
{
    return !lock.record.isEmpty() && readOwnerFile(lock.ownerFile) == lock.record;
}

// ---- The stream of old presentations that tells who has them. Some programs make no owner file, and read none ----

const QString kUserStream = QStringLiteral("Current User");
constexpr int UserLengthAt = 20, UserNameAt = 28;

int userLengthIn(const QByteArray &record)
{
    return record.size() < UserNameAt ? 0 : qFromLittleEndian<quint16>(record.constData() + UserLengthAt);
}

QString userInside(const QString &path)
{
    QFile file(path);
    const auto root = QFileInfo(path).isFile() && file.open(QFile::ReadOnly) ? readCompoundFile(file.readAll()) : nullptr;
    const auto user = root ? root->find(kUserStream) : nullptr;
    const QByteArray record = user && user->data ? gblBytes(user->data.get()) : QByteArray();
    return QString::fromLocal8Bit(record.mid(UserNameAt, userLengthIn(record)).constData());
}

/// With our user's name, as much of it as has room. Empty when it says so already, is no such record, or its presentation has
/// a password: whoever doesn't know that learns no names either.
QByteArray withUser(const QByteArray &record, int room)
{
    constexpr int TypeAt = 2, SizeAt = 4, TokenAt = 12, VersionSize = 4;
    const QByteArray version = record.mid(UserNameAt + userLengthIn(record), VersionSize);
    const bool isOpen = record.mid(TypeAt, 2) == "\xF6\x0F" && record.mid(TokenAt, 4) == "\x5F\xC0\x91\xE3";
    QString name = userName();
    if (!isOpen || version.size() != VersionSize || name.isEmpty()) // accounts that are only a number leave the last name
        return {};
    while (name.toLocal8Bit().size() > std::min(LongestName, room - UserNameAt - VersionSize))
        name.chop(1);
    const QByteArray narrow = name.toLocal8Bit();
    QByteArray signedRecord = record.left(UserNameAt) + narrow + version;
    qToLittleEndian(quint32(signedRecord.size() - TypeAt - 2 - SizeAt), signedRecord.data() + SizeAt);
    qToLittleEndian(quint16(narrow.size()), signedRecord.data() + UserLengthAt);
    if (signedRecord.size() + 2 * name.size() <= room) {
        for (const QChar letter : name)
            signedRecord.append(char(letter.cell())).append(char(letter.row()));
    }
    return record.startsWith(signedRecord) ? QByteArray() : signedRecord;
}

/// Somebody on another machine has it, or in a program that doesn't use the system's locks. Owner files on our own disks are
/// only left behind by a crash: there, the system's lock tells the truth.
bool isHeldElsewhere(const QString &path)
{
    if (otherLockOf(path).isThere())
        return true;
    constexpr int MostSilence = 30 * 60; ///< seconds; owners renew theirs every few minutes
    const QString owner = ownerFileOf(path);
    const QByteArray record = readOwnerFile(owner), machine = machineIn(record);
    if (record.isEmpty() || machine == QSysInfo::machineHostName().toUtf8() || !isNetworkPath(path))
        return false;
    // Other programs name no machine and renew nothing.
    return machine.isEmpty() || QFileInfo(owner).lastModified().secsTo(QDateTime::currentDateTime()) < MostSilence;
}

}

void setLockUserName(const QString &name)
{
    QMutexLocker guard(&locks().mutex);
    locks().userName = name;
}

static bool signOldPresentation(const QString &real)
{
    QFile file(real);
    if (isHeldElsewhere(real) || !QFileInfo(real).isFile() || !file.open(QFile::ReadWrite | QFile::ExistingOnly | QFile::Unbuffered)
        || lockWhole(file.handle()) != 0)
        return false;
    // Whoever keeps folders alike goes by the time. Only owners may set it, so others write nothing.
    struct stat facts {};
    const auto keepTime = [&] {
        const timespec times[] = { { 0, UTIME_OMIT }, facts.st_mtim };
        return ::futimens(file.handle(), times) == 0;
    };
    bool isWritten = false;
    if (::fstat(file.handle(), &facts) == 0)
        changeSmallStream(&file, kUserStream, [&](const QByteArray &record, int room) {
            const QByteArray signedRecord = withUser(record, room);
            isWritten = !signedRecord.isEmpty() && keepTime();
            return isWritten ? signedRecord : QByteArray();
        });
    if (isWritten)
        keepTime(); // also of half a record, where the disk is full
    return isWritten;
}

bool writeUserInside(const QString &path)
{
    const QString real = realPath(path);
    const auto isSigned = std::make_shared<bool>(false);
    return askServer(real, [=] { *isSigned = signOldPresentation(real); }) && *isSigned;
}

/// Questions name him, and whoever made the file may have written more than a name.
static QString inOneLine(const QString &name)
{
    return name.simplified().left(LongestName);
}

QString fileLockOwner(const QString &path)
{
    const QString real = realPath(path);
    if (const OtherLock other = otherLockOf(real); other.isThere()) {
        // An archive may bring the lock along, and its maker's words in it.
        const bool wasPacked = !isNetworkPath(real) && cameTogether(otherLockFileOf(real), real);
        return wasPacked ? QString() : inOneLine(other.user);
    }
    const QByteArray record = readOwnerFile(ownerFileOf(real));
    return inOneLine(record.isEmpty() ? userInside(real) : userIn(record));
}

QString fileLockMachine(const QString &path)
{
    const QString real = realPath(path);
    if (const OtherLock other = otherLockOf(real); other.isThere())
        return inOneLine(other.machine);
    return isHeldElsewhere(real) ? inOneLine(QString::fromUtf8(machineIn(readOwnerFile(ownerFileOf(real))))) : QString();
}

QDateTime fileLockTime(const QString &path)
{
    const QByteArrayList lines = readOwnerFile(ownerFileOf(realPath(path))).mid(NameBytes).split('\n');
    return QDateTime::fromString(QString::fromLatin1(lines.value(1)), Qt::ISODateWithMs).toLocalTime();
}

void takeOverFileLock(const QString &path)
{
    const QString owner = ownerFileOf(realPath(path));
    if (!readOwnerFile(owner).isEmpty())
        ::unlink(QFile::encodeName(owner).constData());
    if (otherLockOf(realPath(path)).isThere())
        ::unlink(QFile::encodeName(otherLockFileOf(realPath(path))).constData());
}

bool isHeldHere(const QString &real)
{
    const QMutexLocker guard(&locks().mutex);
    return heldLock(real);
}

void renewFileLocks()
{
    std::vector<HeldLock> held;
    {
        QMutexLocker guard(&locks().mutex);
        for (const HeldLock *lock : locks().held)
            held.push_back(*lock);
    }
    for (const HeldLock &lock : held) {
        if (isOurs(lock)) {
            ::utimensat(AT_FDCWD, QFile::encodeName(lock.ownerFile).constData(), nullptr, AT_SYMLINK_NOFOLLOW);
            continue;
        }
        // A disk that was away may have come back without it.
        const bool isBack = !lock.record.isEmpty() && QFileInfo::exists(lock.path) && writeOwnerFile(lock.ownerFile, lock.record);
        if (isBack && !isHeldHere(lock.path)) // closed in this moment
            ::unlink(QFile::encodeName(lock.ownerFile).constData());
    }
}

/// Null when somebody holds it. The mutex is for the list alone: a server may keep others waiting for ever.
static HeldLock *lockFile(const QString &real)
{
    const int file = isHeldElsewhere(real) ? -1 : ::open(QFile::encodeName(real).constData(), O_RDWR | O_CLOEXEC);
    if (file < 0)
        return nullptr;
    if (lockWhole(file) != 0) {
        ::close(file);
        return nullptr;
    }
    const QString owner = ownerFileOf(real);
    // One that is there was left by a crash.
    if (!readOwnerFile(owner).isEmpty())
        ::unlink(QFile::encodeName(owner).constData());
    const QByteArray record = ownerRecord();
    return new HeldLock { real, owner, parked(file), writeOwnerFile(owner, record) ? record : QByteArray() };
}

static void unlockFile(HeldLock *lock)
{
    if (isOurs(*lock))
        ::unlink(QFile::encodeName(lock->ownerFile).constData());
    ::close(lock->file);
    delete lock;
}

FileLock _XFileLockWrite(const WCHAR *path)
{
    const QString real = realPath(toQString(path));
    if (isHeldHere(real))
        return FileLockFailed;
    const auto lock = std::shared_ptr<HeldLock *>(new HeldLock *(nullptr), [](HeldLock **late) {
        if (*late)
            unlockFile(*late); // nobody waits for it any more
        delete late;
    });
    if (!askServer(real, [=] { *lock = lockFile(real); }) || !*lock)
        return FileLockFailed;
    const QMutexLocker guard(&locks().mutex);
    locks().held.push_back(*lock);
    return reinterpret_cast<FileLock>(std::exchange(*lock, nullptr));
}

BOOL _XFileUnlockWrite(FileLock handle)
{
    HeldLock *lock = nullptr;
    {
        const QMutexLocker guard(&locks().mutex);
        auto &held = locks().held;
        const auto place = std::find(held.begin(), held.end(), reinterpret_cast<HeldLock *>(handle));
        if (place == held.end())
            return 0;
        lock = *place;
        held.erase(place);
    }
    leaveToServer(lock->path, [lock] { unlockFile(lock); });
    return 1;
}

/// Whoever was silent for long may have lost what is held here.
static bool canLock(const QString &real)
{
    if (isHeldElsewhere(real))
        return false;
    if (isHeldHere(real))
        return true;
    const int file = ::open(QFile::encodeName(real).constData(), O_RDWR | O_CLOEXEC);
    const bool isFree = file >= 0 && lockWhole(file) == 0;
    if (file >= 0)
        ::close(file);
    return isFree;
}

BOOL _XFileCanLockForRW(const WCHAR *path, int)
{
    const QString real = realPath(toQString(path));
    const auto isFree = std::make_shared<bool>(false);
    return askServer(real, [=] { *isFree = canLock(real); }) && *isFree;
}

bool isOpenDocument(const QString &path)
{
    const QString real = realPath(path);
    return isHeldHere(real) || (QFileInfo(real).isFile() && QFileInfo(real).isWritable() && !_XFileCanLockForRW(wstr(real)));
}

HeldLockMover::HeldLockMover(const QByteArray &target, const QByteArray &fresh)
    : m_target(target)
{
    if (!isHeldHere(QFile::decodeName(target)))
        return;
    m_newFile = ::open(fresh.constData(), O_RDWR | O_CLOEXEC);
    if (m_newFile >= 0)
        lockWhole(m_newFile);
}

HeldLockMover::~HeldLockMover()
{
    if (m_newFile < 0)
        return;
    struct stat now {}, moved {};
    if (::stat(m_target.constData(), &now) == 0 && ::fstat(m_newFile, &moved) == 0 && now.st_ino == moved.st_ino && now.st_dev == moved.st_dev) {
        m_newFile = parked(m_newFile);
        const QMutexLocker guard(&locks().mutex);
        if (HeldLock *lock = heldLock(QFile::decodeName(m_target)))
            std::swap(lock->file, m_newFile);
    }
    ::close(m_newFile);
}
