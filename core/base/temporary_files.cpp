#include "core/base/temporary_files.h"

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QTemporaryFile>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstring>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

constexpr char kRoomyFolder[] = "/var/tmp"; ///< always on a disk

qint64 roomIn(const QString &folder)
{
    struct statvfs disk {};
    const QByteArray name = QFile::encodeName(folder);
    const bool isUsable = ::access(name.constData(), W_OK) == 0 && ::statvfs(name.constData(), &disk) == 0;
    return isUsable ? qint64(disk.f_bavail) * qint64(disk.f_frsize) : 0;
}

QString temporaryFolder(qint64 size)
{
    constexpr qint64 ForOthers = 1 << 30, Large = 32 << 20;
    const QString usual = QDir::tempPath(), other = QLatin1String(kRoomyFolder);
    const qint64 room = roomIn(usual), elsewhere = roomIn(other);
    const bool isEnough = room > size + ForOthers && (size <= Large || elsewhere < size + ForOthers);
    return isEnough || room >= elsewhere ? usual : other;
}

static QString s_ofOthers, s_runs;

namespace {

/// A file of that name stands among the runs as long as this one may leave something.
struct Run {
    Run()
    {
        if (!s_runs.isEmpty() && QDir().mkpath(s_runs))
            ::close(::open(note.constData(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600));
    }
    ~Run() { ::unlink(note.constData()); } // the toolkit has gone by then
    const QString name = QStringLiteral("%1-%2").arg(::getpid()).arg(QRandomGenerator::system()->generate64(), 0, 16);
    const QByteArray note = QFile::encodeName(s_runs + QLatin1Char('/') + name);
};

}

QString startOfOurNames()
{
    static const Run run;
    return QStringLiteral(".vyn-%1-").arg(run.name);
}

static void forgetOldRuns()
{
    constexpr int Days = 30;
    for (const QFileInfo &run : QDir(s_runs).entryInfoList(QDir::Files)) {
        if (run.lastModified() < QDateTime::currentDateTime().addDays(-Days))
            QFile::remove(run.filePath());
    }
}

void chooseTemporaryFolder(const QString &runs)
{
    s_runs = runs;
    forgetOldRuns();
    const QString folder = temporaryFolder(), usual = QDir::tempPath();
    if (folder != usual) {
        s_ofOthers = usual;
        qputenv("TMPDIR", QFile::encodeName(folder));
    }
    removeLeftovers(folder);
}

QString temporaryFolderOfOthers() { return s_ofOthers.isEmpty() ? QDir::tempPath() : s_ofOthers; }

/// Of a folder: when something in it was written last.
static QDateTime lastWritten(const QFileInfo &file)
{
    QDateTime last = file.lastModified();
    for (QDirIterator inside(file.filePath(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); file.isDir() && inside.hasNext();) {
        inside.next();
        last = std::max(last, inside.fileInfo().lastModified());
    }
    return last;
}

/// A process of this machine and user, by the name of its file. Others could fill a folder of that name with more than anybody can look through.
static bool hasEnded(const QFileInfo &file)
{
    struct stat facts {};
    if (::lstat(QFile::encodeName(file.filePath()).constData(), &facts) || facts.st_uid != ::getuid())
        return false;
    static const QRegularExpression ofProcess(QStringLiteral("^(?:\\.vyn-|vyn-object-|vyn-mail-)(\\d+)-"));
    const int process = ofProcess.match(file.fileName()).captured(1).toInt();
    return process > 0 && ::kill(process, 0) != 0 && errno == ESRCH;
}

/// Others may put links to people's own there at any moment: what lies behind them stays.
static void clearFolder(int folder)
{
    const int readable = ::openat(folder, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    DIR *list = readable < 0 ? nullptr : ::fdopendir(readable);
    while (const dirent *entry = list ? ::readdir(list) : nullptr) {
        const char *const name = entry->d_name;
        if (!strcmp(name, ".") || !strcmp(name, "..") || !::unlinkat(readable, name, 0))
            continue;
        const int inner = ::openat(readable, name, O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        if (inner < 0)
            continue;
        clearFolder(inner);
        ::close(inner);
        ::unlinkat(readable, name, AT_REMOVEDIR);
    }
    if (list)
        ::closedir(list);
}

HeldFolder::HeldFolder(const QString &path)
    : m_folder(::open(QFile::encodeName(path).constData(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC))
{
}

HeldFolder::~HeldFolder()
{
    if (m_folder >= 0)
        ::close(m_folder);
}

QString HeldFolder::path() const { return QStringLiteral("/proc/%1/fd/%2").arg(::getpid()).arg(m_folder); }

bool HeldFolder::isEmpty() const
{
    return m_folder >= 0 && QDir(path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
}

void HeldFolder::remove() const
{
    if (m_folder < 0)
        return;
    clearFolder(m_folder);
    ::rmdir(QFile::encodeName(QFileInfo(path()).symLinkTarget()).constData());
}

/// What other programs were given: objects of slides, and copies to mail. People may still work on them there, or have put files
/// of their own beside.
static void removeGivenFiles()
{
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    for (const QFileInfo &folder : QDir(QDir::tempPath()).entryInfoList({ QStringLiteral("vyn-object-*-*"), QStringLiteral("vyn-mail-*-*") }, QDir::Dirs | QDir::NoSymLinks)) {
        const QDir inside(folder.filePath());
        if (hasEnded(folder) && lastWritten(folder) < yesterday && inside.entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size() <= 1)
            HeldFolder(inside.path()).remove();
    }
}

static bool isMadeHere(const QString &name)
{
    static const QRegularExpression ofRun(QStringLiteral("^\\.vyn-(\\d+-[0-9a-f]+)-"));
    const QString run = ofRun.match(name).captured(1);
    return !run.isEmpty() && !s_runs.isEmpty() && QFileInfo::exists(s_runs + QLatin1Char('/') + run);
}

void removeLeftovers(const QString &folder)
{
    constexpr int Minutes = 10; // people on other machines may be at work here: theirs are younger
    const QDateTime old = QDateTime::currentDateTime().addSecs(-60 * Minutes);
    // Links are never ours. One that a packed folder brought may lead to a whole disk.
    for (const QFileInfo &file : QDir(folder).entryInfoList({ QStringLiteral(".vyn-*-*-*") }, QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoSymLinks)) {
        if (!isMadeHere(file.fileName()) || !hasEnded(file) || lastWritten(file) >= old)
            continue;
        if (file.isDir())
            HeldFolder(file.filePath()).remove();
        else
            QFile::remove(file.filePath());
    }
    if (folder == QDir::tempPath())
        removeGivenFiles();
}

QString patternBeside(const QString &folder)
{
    removeLeftovers(folder);
    return folder + QLatin1Char('/') + startOfOurNames() + QStringLiteral("XXXXXX");
}

TemporaryFolder::TemporaryFolder(const QString &beside)
    : QTemporaryDir(patternBeside(beside.isEmpty() ? QDir::tempPath() : beside))
    , m_held(QTemporaryDir::path())
    , m_path(beside.isEmpty() ? QTemporaryDir::path() : m_held.path())
    , m_isOwn(QTemporaryDir::isValid() && m_held.isEmpty()) // others may have been quicker
{
    // What is made there for a team's folder has its group from the beginning, which the toolkit takes away.
    struct stat place {};
    const bool isOfTeam = !beside.isEmpty() && ::stat(QFile::encodeName(beside).constData(), &place) == 0 && place.st_mode & S_ISGID;
    if (m_isOwn && isOfTeam)
        ::chmod(QFile::encodeName(m_path).constData(), S_IRWXU | S_ISGID);
}

TemporaryFolder::~TemporaryFolder()
{
    if (m_isOwn && autoRemove())
        m_held.remove();
    setAutoRemove(false); // the toolkit would follow a link
}

std::unique_ptr<QFile> namelessFile(qint64 size)
{
    const QString folder = temporaryFolder(size);
    QTemporaryFile named(folder + QStringLiteral("/vyn-XXXXXX")); // goes at the end of this function, where it has a name at all
    const int own = roomIn(folder) > size && named.open() ? fcntl(named.handle(), F_DUPFD_CLOEXEC, 0) : -1; // programs that we start may read strangers' files
    auto file = std::make_unique<QFile>();
    if (own >= 0 && file->open(own, QIODevice::ReadWrite, QFileDevice::AutoCloseHandle))
        return file;
    if (own >= 0)
        close(own);
    return nullptr;
}

QString pathOfNameless(const QFile &file) { return QStringLiteral("/proc/self/fd/%1").arg(file.handle()); }

QByteArray readAt(const QFile &file, qint64 place, qint64 count)
{
    QByteArray bytes(int(count), Qt::Uninitialized);
    int length = 0;
    while (length < bytes.size()) {
        const ssize_t more = pread(file.handle(), bytes.data() + length, size_t(bytes.size() - length), place + length);
        if (more <= 0)
            break;
        length += int(more);
    }
    bytes.truncate(length);
    return bytes;
}
