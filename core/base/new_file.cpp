#include "core/base/new_file.h"

#include "core/base/disk_space.h"
#include "core/base/file_lock.h"
#include "core/base/files_beside.h"
#include "core/base/mounts.h"
#include "core/base/old_file.h"
#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <QThreadPool>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

class OpenFile {
public:
    OpenFile() = default;
    OpenFile(const QByteArray &path, int flags)
        : m_file(::open(path.constData(), flags | O_CLOEXEC))
    {
    }
    OpenFile(const OpenFile &folder, const QByteArray &name, int flags)
        : m_file(::openat(folder.m_file, name.constData(), flags | O_CLOEXEC, 0600))
    {
    }
    OpenFile(OpenFile &&other) noexcept
        : m_file(std::exchange(other.m_file, -1))
    {
    }
    OpenFile &operator=(OpenFile other) noexcept
    {
        std::swap(m_file, other.m_file);
        return *this;
    }
    ~OpenFile()
    {
        if (m_file >= 0)
            ::close(m_file);
    }
    int get() const { return m_file; }
    explicit operator bool() const { return m_file >= 0; }
    /// Under which this program opens it once more, wherever it lies by now.
    QByteArray name() const { return "/proc/self/fd/" + QByteArray::number(m_file); }

private:
    int m_file = -1;
};

QByteArray folderOf(const QByteArray &path)
{
    const int end = path.lastIndexOf('/');
    return end < 0 ? QByteArray(".") : end == 0 ? QByteArray("/") : path.left(end);
}

/// 0 or the error.
int setMode(int file, mode_t mode)
{
    return ::fchmod(file, mode) == 0 || isBeyondDisk(errno) ? 0 : errno;
}

/// Access lists and labels of the user stay with the document. What the disk refuses is left out.
void copyAttributes(int from, int to)
{
    char names[4096];
    const ssize_t length = ::flistxattr(from, names, sizeof names);
    for (const char *name = names; name < names + length; name += strlen(name) + 1) {
        char value[4096];
        const ssize_t size = ::fgetxattr(from, name, value, sizeof value);
        const bool ours = !strncmp(name, "user.", 5) || !strcmp(name, "system.posix_acl_access");
        if (size >= 0 && ours)
            ::fsetxattr(to, name, value, size_t(size), 0);
    }
}

/// 0 or the error.
int writeBytes(int file, const char *bytes, size_t count)
{
    for (size_t done = 0; done < count;) {
        const ssize_t written = ::write(file, bytes + done, count - done);
        if (written < 0)
            return errno;
        done += size_t(written);
    }
    return 0;
}

/// 0 or the error.
int copyBytes(int from, int to)
{
    char buffer[256 * 1024];
    for (;;) {
        const ssize_t count = ::read(from, buffer, sizeof buffer);
        const int error = count < 0 ? errno : writeBytes(to, buffer, size_t(count));
        if (error || !count)
            return error;
    }
}

/// Read without setting it: other threads make files meanwhile.
mode_t rightsOfNewFiles()
{
    QFile status(QStringLiteral("/proc/self/status"));
    const QByteArray text = status.open(QIODevice::ReadOnly) ? status.readAll() : QByteArray();
    const int place = text.indexOf("Umask:");
    const mode_t mask = place < 0 ? 077 : mode_t(text.mid(place + 6, 16).simplified().split(' ').first().toUInt(nullptr, 8));
    return 0666 & ~mask;
}

/// The new file looks to others like the old one: rights, owner, access lists.
int setRights(const OpenFile &folder, const QByteArray &old, int fresh, FileRights rights)
{
    struct stat facts {};
    if (::fstatat(folder.get(), old.constData(), &facts, 0) != 0) {
        if (errno != ENOENT)
            return errno;
        return setMode(fresh, rights == FileRights::OwnerOnly ? 0600 : rightsOfNewFiles());
    }
    if (const OpenFile before(folder, old, O_RDONLY | O_NONBLOCK); before)
        copyAttributes(before.get(), fresh);
    // Only the group can be kept of another's file; without it, its members must not gain or lose rights by chance.
    if (::fchown(fresh, facts.st_uid, facts.st_gid) != 0 && ::fchown(fresh, uid_t(-1), facts.st_gid) != 0)
        facts.st_mode &= ~mode_t(S_ISUID | S_ISGID);
    return setMode(fresh, facts.st_mode & 07777);
}

bool isSame(const OpenFile &a, const OpenFile &b)
{
    struct stat first {}, second {};
    return ::fstat(a.get(), &first) == 0 && ::fstat(b.get(), &second) == 0 && first.st_ino == second.st_ino && first.st_dev == second.st_dev;
}

// ---- What lies under a name ----

QByteArray textOf(const QByteArray &path)
{
    QFile file(QFile::decodeName(path));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void tellDisk(const OpenFile &file, FileFacts *facts)
{
    const QByteArray about = textOf("/proc/self/fdinfo/" + QByteArray::number(file.get()));
    const int number = about.mid(about.indexOf("mnt_id:") + 7).simplified().split(' ').first().toInt();
    for (const Mount &mount : readMounts(textOf("/proc/self/mountinfo"))) {
        if (mount.id != number)
            continue;
        facts->disk = mount.kind + ' ' + mount.source + ' ' + mount.root;
        facts->place = mount.place;
    }
}

FileFacts factsOf(const QByteArray &path)
{
    // Servers answer from memory, unless the file is open and the question can't wait.
    OpenFile file(path, O_RDONLY | O_NONBLOCK);
    if (!file)
        file = OpenFile(path, O_PATH);
    FileFacts facts;
    struct statx about {};
    if (file && ::statx(file.get(), "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE | STATX_MTIME, &about) == 0) {
        facts.size = qint64(about.stx_size);
        facts.time = about.stx_mtime.tv_sec * 1000000000LL + about.stx_mtime.tv_nsec;
    }
    if (!file) {
        facts.isHidden = errno == EACCES;
        file = OpenFile(folderOf(path), O_PATH);
    }
    if (file)
        tellDisk(file, &facts);
    return facts;
}

}

FileFacts FileFacts::of(const QString &path)
{
    constexpr int Answers = 4;
    const auto facts = std::make_shared<FileFacts>();
    return askServer(path, [=] { *facts = factsOf(QFile::encodeName(path)); }, Answers) ? *facts : FileFacts();
}

bool FileFacts::isDiskGone(const QString &path) const
{
    const QByteArray name = QFile::encodeName(stdPath(path));
    return place.size() > 1 && (name == place || name.startsWith(place + '/')) && of(QFile::decodeName(place)).disk != disk;
}

// ---- The new file ----

/// By a link of its own: who has one to a hidden folder put it there to work in it.
static bool leadsIntoHiding(const QString &path)
{
    constexpr int Deepest = 40;
    const QLatin1String hidden("/.");
    QString place = path;
    for (int i = 0; i < Deepest && QFileInfo(place).isSymLink(); ++i)
        place = QFileInfo(place).symLinkTarget();
    const QFileInfo end(place);
    return place != path && !path.contains(hidden) && QString(placeWithoutLinks(end.path()) + QLatin1Char('/') + end.fileName()).contains(hidden);
}

/// What lies under a name itself, from one look: others may put a link there, or take it away, at any moment.
struct LinkAtName {
    QString target; ///< empty when it is none; with its "..", which begin where the folder really lies
    bool isOfOthers = false;
};

static LinkAtName linkAt(const QString &path)
{
    const auto link = std::make_shared<LinkAtName>();
    const bool isKnown = askServer(path, [path, link] {
        const OpenFile file(QFile::encodeName(path), O_PATH | O_NOFOLLOW);
        struct stat facts {};
        char text[PATH_MAX];
        const ssize_t size = file && ::fstat(file.get(), &facts) == 0 && S_ISLNK(facts.st_mode) ? ::readlinkat(file.get(), "", text, sizeof text) : 0;
        if (size > 0)
            *link = { QFileInfo(path).dir().absoluteFilePath(QFile::decodeName(QByteArray(text, int(size)))), facts.st_uid && facts.st_uid != ::getuid() };
    });
    return isKnown ? *link : LinkAtName();
}

/// Packed folders and whoever may write in a shared one bring links under usual names. People who replace such a file mean no other one.
static bool isStrangersLink(const LinkAtName &link, const QString &folder, const QString &behind)
{
    return !liesBeside(behind, folder) && (link.isOfOthers || isAmongDownloads(folder));
}

/// As the folder is called itself. The file may be yet to come.
static QString placeOf(const QFileInfo &file)
{
    const QString folder = placeWithoutLinks(file.path());
    return folder.isEmpty() ? file.filePath() : QDir(folder).filePath(file.fileName());
}

/// Where nothing is yet, people can't be asked whether to replace it. Only a disk that is away may have their file there.
static bool wouldBeginElsewhere(const QString &behind, const QString &folder)
{
    return QFileInfo::exists(QFileInfo(behind).path()) && !behind.startsWith(placeWithoutLinks(folder) + QLatin1Char('/'));
}

/// Which file is replaced under that name. A link stays a link: it is the file behind it, also when its disk is away. But a stranger's link,
/// or one from an open folder into a hidden one, would put what is saved over people's own or among their settings, so only documents are
/// followed there that are open here; else the link itself is replaced.
static QString replacedFile(const QFileInfo &wanted)
{
    const LinkAtName link = linkAt(wanted.filePath());
    if (link.target.isEmpty())
        return placeOf(wanted);
    const QString real = placeWithoutLinks(link.target), behind = real.isEmpty() ? placeOf(QFileInfo(link.target)) : real;
    const bool isNobodys = real.isEmpty() && wouldBeginElsewhere(behind, wanted.path());
    return (isNobodys || leadsIntoHiding(wanted.filePath()) || isStrangersLink(link, wanted.path(), behind)) && !isHeldHere(behind) ? wanted.filePath() : behind;
}

/// Second disks and clouds are reached by links directly in home, and by those of the system above it. All others may have come with a packed folder,
/// wherever people unpacked it.
static bool isForOwnLinks(const QString &folder)
{
    const QString real = placeWithoutLinks(folder);
    return (placeWithoutLinks(QDir::homePath()) + QLatin1Char('/')).startsWith(real.endsWith(QLatin1Char('/')) ? real : real + QLatin1Char('/'));
}

/// Any folder on the way. Whoever may write in a shared one may also put a link in the place of what people use there.
static bool isBehindLink(const QString &path)
{
    for (QString place = QFileInfo(path).path(); place.size() > 1; place = QFileInfo(place).path()) {
        const LinkAtName link = linkAt(place);
        const QString folder = QFileInfo(place).path();
        if (link.isOfOthers || (!link.target.isEmpty() && !isForOwnLinks(folder) && !liesBeside(place, folder)))
            return true;
    }
    return false;
}

static QStringList foldersOfSettings()
{
    const auto folder = [](QStandardPaths::StandardLocation kind) { return QDir::cleanPath(QStandardPaths::writableLocation(kind)); }; // people write "~/.config/"
    return { folder(QStandardPaths::GenericConfigLocation), folder(QStandardPaths::GenericDataLocation) };
}

static bool isForSettings(const QString &place)
{
    const QStringList all = foldersOfSettings();
    return std::any_of(all.begin(), all.end(), [&place](const QString &named) {
        const QString folder = placeWithoutLinks(named);
        return !folder.isEmpty() && (place + QLatin1Char('/')).startsWith(folder + QLatin1Char('/'));
    });
}

bool leadsIntoSettings(const QString &folder)
{
    for (QString place = QDir::cleanPath(folder); place.size() > 1; place = QFileInfo(place).path()) {
        const QString from = placeWithoutLinks(QFileInfo(place).path()), to = linkAt(place).target.isEmpty() ? QString() : placeWithoutLinks(place);
        const bool isUsual = foldersOfSettings().contains(place); // people may keep their settings elsewhere, and lead there themselves
        const bool isOpen = !to.isEmpty() && !isUsual && ownerOf(from) == FileOwner::People && !isForSettings(from);
        // Other hidden folders hold keys and what shells run, but people's own links lead to hidden clouds.
        if (isOpen && (isForSettings(to) || (ownerOf(to) == FileOwner::Programs && !isForOwnLinks(from))))
            return true;
    }
    return false;
}

QString replacedElsewhere(const QString &path)
{
    const QFileInfo wanted(stdPath(path));
    const bool isElsewhere = isBehindLink(wanted.filePath());
    const QString file = wanted.isSymLink() || isElsewhere ? replacedFile(wanted) : wanted.filePath();
    return file == wanted.filePath() || !QFileInfo::exists(file) || (!isElsewhere && liesBeside(file, wanted.path())) ? QString() : file;
}

bool renameFile(const QString &from, const QString &to)
{
    const auto isMoved = std::make_shared<bool>(false);
    return askServer(to, [=] {
        const QByteArray old = QFile::encodeName(from), fresh = QFile::encodeName(to);
        struct stat taken {};
        *isMoved = ::renameat2(AT_FDCWD, old.constData(), AT_FDCWD, fresh.constData(), RENAME_NOREPLACE) == 0
            || (errno == EINVAL && ::lstat(fresh.constData(), &taken) != 0 && ::rename(old.constData(), fresh.constData()) == 0); // servers that can't refuse
    }) && *isMoved;
}

void removeLinkAt(const QString &path)
{
    if (QFileInfo(path).isSymLink())
        QFile::remove(path);
}

struct NewFile::Held {
    Held(QString target, FileRights rights)
        : target(std::move(target))
        , rights(rights)
    {
    }
    ~Held()
    {
        if (!fresh.isEmpty())
            ::unlinkat(folder.get(), fresh.constData(), 0);
    }
    QByteArray name() const { return path.mid(path.lastIndexOf('/') + 1); }

    HRESULT holdFolder()
    {
        const QFileInfo wanted(stdPath(target));
        if (target.isEmpty() || (wanted.exists() && !wanted.isFile()))
            return E_INVALIDARG;
        if (leadsIntoSettings(wanted.path()) && !isHeldHere(realPath(wanted.filePath())))
            return STG_E_PATHNOTFOUND;
        path = QFile::encodeName(replacedFile(wanted));
        // Whatever else is open keeps every program that we start waiting while its server is silent.
        folder = OpenFile(folderOf(path), O_PATH | O_DIRECTORY);
        return folder ? S_OK : errno == ENOENT || errno == ENOTDIR ? STG_E_PATHNOTFOUND : fileErrorToResult(errno);
    }
    static QByteArray freeName()
    {
        static std::atomic<int> s_count { 0 };
        return QFile::encodeName(startOfOurNames()) + QByteArray::number(++s_count) + ".tmp";
    }
    HRESULT make()
    {
        HRESULT hr = holdFolder();
        while (SUCCEEDED(hr) && !file) {
            const QByteArray wanted = freeName();
            const OpenFile made(folder, wanted, O_WRONLY | O_CREAT | O_EXCL);
            if (!made && errno == EEXIST)
                continue;
            if (!made)
                return fileErrorToResult(errno);
            fresh = wanted;
            file = OpenFile(folder, fresh, O_PATH | O_NOFOLLOW);
            hr = file ? S_OK : fileErrorToResult(errno);
        }
        return hr;
    }
    HRESULT take(const QByteArray &finished)
    {
        const HRESULT hr = make();
        const OpenFile from(finished, O_RDONLY);
        if (FAILED(hr) || !from)
            return FAILED(hr) ? hr : fileErrorToResult(errno);
        // A team's folder gives its new files a group and access lists, and what was made elsewhere has others.
        const OpenFile usual(file.name(), O_RDONLY);
        copyAttributes(usual.get(), from.get());
        struct stat facts {};
        const bool isAlike = ::fstat(usual.get(), &facts) == 0 && ::fchown(from.get(), uid_t(-1), facts.st_gid) == 0;
        if (!isAlike || ::renameat(AT_FDCWD, finished.constData(), folder.get(), fresh.constData()) != 0)
            return fill(from); // a group that one isn't in, or another disk
        file = OpenFile(folder, fresh, O_PATH | O_NOFOLLOW);
        return file ? S_OK : fileErrorToResult(errno);
    }
    HRESULT copy(const QByteArray &source)
    {
        const OpenFile from(source, O_RDONLY);
        if (!from)
            return fileErrorToResult(errno);
        const HRESULT hr = make();
        return FAILED(hr) ? hr : fill(from);
    }
    HRESULT fill(const OpenFile &from)
    {
        const OpenFile to(file.name(), O_WRONLY);
        return fileErrorToResult(to ? copyBytes(from.get(), to.get()) : errno);
    }
    HRESULT place(const FileFacts *known)
    {
        // Somebody may have put another folder there, or taken the disk away.
        if (!isSame(folder, OpenFile(folderOf(path), O_PATH | O_DIRECTORY)))
            return STG_E_PATHNOTFOUND;
        const FileFacts now = factsOf(path);
        if (known && !now.isSameFile(*known))
            return FileChanged;
        const QString document = QFile::decodeName(path);
        if (QFileInfo(document).isWritable() && !_XFileCanLockForRW(wstr(document)))
            return RenameInUse;
        OpenFile old(folder, name(), O_RDONLY | O_NONBLOCK);
        {
            const HeldLockMover lock(path, file.name());
            if (::renameat(folder.get(), fresh.constData(), folder.get(), name().constData()) != 0)
                return fileErrorToResult(errno);
        }
        fresh.clear();
        file = OpenFile();
        // Whoever closes a big removed file last waits until the disk has freed it. That shouldn't be the window.
        const auto rest = std::make_shared<std::pair<OpenFile, OpenFile>>(std::move(old), std::move(folder));
        QThreadPool::globalInstance()->start([rest] {
            // The toolkit has pictures converted by the same threads, and the window waits for these.
            QThreadPool::globalInstance()->releaseThread();
            flushFile(OpenFile(rest->second.name(), O_RDONLY | O_DIRECTORY).get());
            rest->first = OpenFile();
            QThreadPool::globalInstance()->reserveThread();
        });
        return S_OK;
    }

    const QString target;
    const FileRights rights;
    QByteArray path; ///< the file itself
    OpenFile folder, file;
    QByteArray fresh; ///< name in the folder, until the file has its place
};

NewFile::NewFile(const QString &target, FileRights rights)
    : m_target(target)
    , m_held(std::make_shared<Held>(target, rights))
{
}

NewFile::~NewFile()
{
    const auto last = std::make_shared<std::shared_ptr<Held>>(std::move(m_held));
    leaveToServer(m_target, [last] { last->reset(); });
}

HRESULT NewFile::ask(const std::function<HRESULT(Held &)> &question) const
{
    constexpr int Answers = 10;
    const auto answer = std::make_shared<HRESULT>(STG_E_WRITEFAULT);
    return askServer(m_target, [=, held = m_held] { *answer = question(*held); }, Answers) ? *answer : STG_E_WRITEFAULT;
}

HRESULT NewFile::begin()
{
    return ask([](Held &held) { return held.make(); });
}

HRESULT NewFile::beginWith(const QString &finished)
{
    return m_held->take(QFile::encodeName(stdPath(finished)));
}

HRESULT NewFile::beginWithCopy(const QString &source)
{
    return m_held->copy(QFile::encodeName(stdPath(source)));
}

QString NewFile::name() const
{
    return QFile::decodeName(m_held->file.name());
}

HRESULT NewFile::write(const QByteArray &content)
{
    const OpenFile file(m_held->file.name(), O_WRONLY | O_TRUNC);
    return fileErrorToResult(file ? writeBytes(file.get(), content.constData(), size_t(content.size())) : errno);
}

HRESULT NewFile::prepare()
{
    const OpenFile file(m_held->file.name(), O_RDWR);
    int error = file ? setRights(m_held->folder, m_held->name(), file.get(), m_held->rights) : errno;
    if (!error)
        error = flushFile(file.get());
    return fileErrorToResult(error);
}

HRESULT NewFile::place(const FileFacts &known)
{
    return ask([known](Held &held) { return held.place(&known); });
}

HRESULT NewFile::place()
{
    return ask([](Held &held) { return held.place(nullptr); });
}

// ---- What most need ----

static HRESULT makeFile(const QString &path, FileRights rights, const std::function<HRESULT(NewFile &)> &make)
{
    if (isOpenDocument(path))
        return RenameInUse;
    // Never with what is private: the old file may be a stranger's.
    const auto changesInPlace = [&](HRESULT hr) { return hr == STG_E_ACCESSDENIED && rights == FileRights::Usual && mayOverwrite(path); };
    NewFile file(path, rights);
    HRESULT hr = make(file);
    if (changesInPlace(hr)) { // the folder takes no new files
        const TemporaryFolder apart;
        NewFile other(apart.filePath(QStringLiteral("new")), FileRights::OwnerOnly);
        hr = _XFileCanLockForRW(wstr(path)) ? make(other) : RenameInUse;
        return SUCCEEDED(hr) ? overwriteFile(path, other.name()) : hr;
    }
    if (SUCCEEDED(hr))
        hr = file.prepare();
    if (SUCCEEDED(hr))
        hr = file.place();
    return changesInPlace(hr) ? overwriteFile(path, file.name()) : hr;
}

HRESULT writeNewFile(const QString &path, const std::function<HRESULT(const QString &)> &write)
{
    return makeFile(path, FileRights::Usual, [&](NewFile &file) {
        const HRESULT hr = file.begin();
        return SUCCEEDED(hr) ? write(file.name()) : hr;
    });
}

HRESULT writeWholeFile(const QString &path, const QByteArray &content)
{
    return makeFile(path, FileRights::Usual, [&](NewFile &file) {
        const HRESULT hr = file.begin();
        return SUCCEEDED(hr) ? file.write(content) : hr;
    });
}

HRESULT copyWholeFile(const QString &source, const QString &target, FileRights rights)
{
    return makeFile(target, rights, [&](NewFile &file) { return file.beginWithCopy(source); });
}

HRESULT zReplaceFile(const QString &target, const QString &replacement)
{
    const HRESULT hr = makeFile(target, FileRights::Usual, [&](NewFile &file) { return file.beginWith(replacement); });
    if (SUCCEEDED(hr))
        QFile::remove(replacement); // of another disk
    return hr;
}

HRESULT tryToWrite(const QString &path)
{
    constexpr int Little = 1 << 20;
    NewFile file(path);
    HRESULT hr = file.begin();
    if (SUCCEEDED(hr))
        hr = file.write(QByteArray(Little, 'x'));
    return SUCCEEDED(hr) ? file.prepare() : hr;
}

bool openToOverwrite(QFile &target)
{
    if (!target.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        return false;
    const QString opened = QFileInfo(pathOfNameless(target)).symLinkTarget(); // others may change links at any moment
    return opened == replacedFile(QFileInfo(stdPath(target.fileName())));
}

bool mayOverwrite(const QString &path)
{
    QFile old(path);
    return openToOverwrite(old);
}

HRESULT tryToPlace(const QString &path)
{
    const HRESULT hr = NewFile(path).begin();
    return hr == STG_E_ACCESSDENIED && mayOverwrite(path) ? S_OK : hr;
}

bool (*leaveOldFile)(const QString &path) = nullptr;

static HRESULT copyContent(QFile &target, QFile &source)
{
    const int to = target.handle(), from = source.handle();
    int error = ::lseek(to, 0, SEEK_SET) < 0 || ::lseek(from, 0, SEEK_SET) < 0 ? errno : copyBytes(from, to);
    if (!error && ::ftruncate(to, ::lseek(to, 0, SEEK_CUR)) != 0)
        error = errno;
    return fileErrorToResult(error ? error : flushFile(to));
}

HRESULT overwriteFile(const QString &path, const QString &fresh, bool *isWhole)
{
    QFile target(path), source(fresh);
    if (!openToOverwrite(target) || !source.open(QIODevice::ReadOnly))
        return STG_E_ACCESSDENIED;
    const auto before = namelessFile(target.size());
    if (!before || FAILED(copyContent(*before, target)) || (leaveOldFile && !leaveOldFile(path)))
        return STG_E_MEDIUMFULL;
    const HRESULT hr = copyContent(target, source);
    const bool isThere = SUCCEEDED(hr) || SUCCEEDED(copyContent(target, *before));
    if (isWhole)
        *isWhole = isThere;
    return hr;
}
