/*
 * Keeps the application's own thread from hanging on disks that lie on other machines. A path is
 * matched against the system's mount table; if it leads to such a disk, the work goes to that
 * disk's own thread and the asker waits for a limited time, otherwise it runs at once. The file
 * engine handler sends QFile, QFileInfo and QDir the same way. A second part walks a path link by
 * link to find hosts that a mere look would call, and remembers those that people agreed to.
 * Nothing is handed over before neverWaitForServers has run.
 */
#include "core/base/server_files.h"
#include "core/base/file_lock.h"
#include "core/base/files.h"
#include "core/base/mounts.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QSet>
#include <QThread>

#include <private/qfsfileengine_p.h>

#include <chrono>
#include <climits>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include <dlfcn.h>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

using std::chrono::milliseconds;

// Moment is the wait for each expected answer, LongRead the wait for one piece of reading or
// writing. NoPatience replaces either while a server is known to be silent, so a run of questions
// costs 10 ms each instead of a second or more.
static constexpr milliseconds Moment(1000), LongRead(5000), NoPatience(10);
static constexpr int MostLinks = 40; ///< the system follows no more

// ---- Which disks lie elsewhere ----

Mount pretendedServer;
// The slash keeps "/home/ab/x" from counting as inside "/home/a".
static QString s_waitIn; ///< a folder, with its slash
static bool s_neverWait = false; ///< scripts and helpers do, as nobody looks at them

namespace {

// Drops empty names and ".", so "/a//./b/" gives a and b. A ".." stays, since where it leads
// depends on links that the callers follow.
QByteArrayList namesIn(const QByteArray &path)
{
    QByteArrayList names = path.split('/');
    names.erase(std::remove_if(names.begin(), names.end(), [](const QByteArray &name) { return name.isEmpty() || name == "."; }), names.end());
    return names;
}

/// The system tells when one comes or goes.
class Mounts {
public:
    // The descriptor stays open for good, as polling it is how refresh learns that the table
    // changed.
    Mounts()
        : m_file(::open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC))
    {
        read();
    }
    /// Its folder if it lies elsewhere; empty otherwise.
    QByteArray find(const QByteArray &wanted)
    {
        // Each public method locks, refreshes and then works; the private ones rely on that and
        // must not lock again. The lock is held while follow reads links, which is why follow may
        // not touch a disk elsewhere.
        const std::lock_guard<std::mutex> lock(m_mutex);
        refresh();
        return follow(wanted);
    }
    enum Answerer { ThisMachine, Server, UncalledHost };
    /// Who would answer a look at this place, which has no links in it. A host has answered already where its disk is in use.
    Answerer answererAt(const QByteArray &place)
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        refresh();
        // The longest mount point that contains the place wins, and of equals the later one, as it
        // lies over the earlier. The root gets end 0, so that the slash at the start of an
        // absolute place matches; for "/net" and "/net/h", end is 4 and place[4] is the slash.
        const Mount *innermost = nullptr;
        for (const Mount &mount : m_all) {
            const int end = mount.place == "/" ? 0 : mount.place.size();
            const bool isThere = place.startsWith(mount.place) && (place.size() == end || place[end] == '/');
            if (isThere && (!innermost || mount.place.size() >= innermost->place.size()))
                innermost = &mount;
        }
        if (!innermost || !isElsewhere(*innermost))
            return ThisMachine;
        const int names = namesOfHost(*innermost);
        const bool isInUse = std::any_of(m_all.begin(), m_all.end(), [&place](const Mount &mount) { return mount.place.startsWith(place + '/'); });
        // With one name for a host below /net, "/net/h" holds one slash behind the folder and is
        // an uncalled host, while "/net/h/x" holds two and is a matter for the server. A mount at
        // /net/h/data shows that h was reached before.
        return names && !isInUse && place.mid(innermost->place.size()).count('/') == names ? UncalledHost : Server;
    }
    bool mayCallAny()
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        refresh();
        return std::any_of(m_all.begin(), m_all.end(), namesOfHost);
    }
    QByteArrayList callers()
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        refresh();
        QByteArrayList found;
        // Mounts come in order, so a later one over the same folder takes it off the list and puts
        // it back only if it calls hosts too.
        for (const Mount &mount : m_all) {
            found.removeAll(mount.place); // something else lies over it
            if (namesOfHost(mount) && !isOfDesktop(mount)) // desktops call only where people have been
                found.append(mount.place);
        }
        return found;
    }

private:
    /// How many names below its folder tell a host that it would call; 0 for other disks.
    static int namesOfHost(const Mount &mount)
    {
        // True serves as the number 1 here: the first name below the folder is the host.
        if (mount.kind == "autofs")
            return mount.source != "systemd-1"; // whose places are written down, and call none but their own host
        static const char *const ofAnyHost[] = { "afs", "coda", "fuse.afuse", "fuse.avfsd", "fuse.fusesmb", "fuse.gvfsd-fuse", "fuse.smbnetfs" };
        return mount.kind == "fuse.kio-fuse" ? 2 : std::any_of(std::begin(ofAnyHost), std::end(ofAnyHost), [&](const char *one) { return mount.kind == one; });
    }
    static bool isOfDesktop(const Mount &mount) { return mount.kind == "fuse.gvfsd-fuse" || mount.kind == "fuse.kio-fuse"; }
    void refresh()
    {
        // A timeout of 0 only looks and doesn't wait. The pretended disk is no real mount, so poll
        // can't tell of it and its folder is compared by hand.
        pollfd change { m_file, POLLPRI, 0 };
        if (::poll(&change, 1, 0) > 0 || m_pretended != pretendedServer.place)
            read();
    }
    /// Step by step, as a link may lead to another machine: nothing behind its folder is asked.
    QByteArray follow(const QByteArray &path) const
    {
        if (path.size() >= PATH_MAX) // it can't be opened
            return {};
        int links = 0, missing = 0; // names behind the last one that is there
        QByteArray at;
        // Where no disk lies elsewhere, the list starts empty and no link is read at all.
        for (QByteArrayList names = m_elsewhere.isEmpty() ? QByteArrayList() : namesIn(path); !names.isEmpty();) {
            const QByteArray name = names.takeFirst();
            // Below a name that isn't there, names are only counted. For "gone/x/../.." the count
            // goes 1, 2, 1, 0, and the walk goes on from the folder that would have held "gone".
            if (missing) {
                missing += name == ".." ? -1 : 1;
                continue;
            }
            const QByteArray next = at + '/' + name;
            char target[4096];
            // This comes before readlink, which could itself wait for the server.
            if (m_elsewhere.contains(next))
                return next;
            const ssize_t length = name == ".." ? 0 : ::readlink(next.constData(), target, sizeof target);
            // The names of a link go in front of the rest. With /a/l leading to "../b" and "c"
            // still to come, `at` stays /a and the names become "..", "b", "c", which ends at
            // /b/c. A link past the limit is taken for a plain name, so circles end.
            if (length > 0 && ++links <= MostLinks) {
                const QByteArray to(target, int(length));
                names = namesIn(to) + names;
                at = to.startsWith('/') ? QByteArray() : at;
            } else if (length < 0 && (errno == ENOENT || errno == ENOTDIR)) {
                missing = 1;
            } else {
                // The root is an empty `at`: ".." finds no slash there, cuts to length 0 and stays
                // at the root.
                at = name == ".." ? at.left(std::max(0, at.lastIndexOf('/'))) : next;
            }
        }
        return {};
    }
    void read()
    {
        m_elsewhere.clear();
        QByteArray text;
        char piece[1 << 14];
        ::lseek(m_file, 0, SEEK_SET);
        // A file in /proc doesn't tell its size beforehand, so it is read until nothing more
        // comes.
        for (ssize_t length; (length = ::read(m_file, piece, sizeof piece)) > 0;)
            text.append(piece, int(length));
        m_all = readMounts(text);
        // Added last, so that it lies over a real disk at the same place.
        m_pretended = pretendedServer.place;
        if (!m_pretended.isEmpty())
            m_all.push_back(pretendedServer);
        for (const Mount &mount : m_all) {
            if (isElsewhere(mount))
                m_elsewhere.append(mount.place);
        }
    }
    /// Without the disk that the system itself lies on, nothing works anyway.
    static bool isElsewhere(const Mount &mount)
    {
        static const char *const kinds[] = { "nfs", "nfs4", "cifs", "smb3", "smbfs", "davfs", "afs", "coda", "9p", "ceph", "autofs", "fuse" };
        return mount.place != "/"
            && (mount.kind.startsWith("fuse.") || std::any_of(std::begin(kinds), std::end(kinds), [&](const char *one) { return mount.kind == one; }));
    }

    std::mutex m_mutex;
    const int m_file;
    std::vector<Mount> m_all;
    // Folders picked out of `m_all` by read; the two must be rebuilt together.
    QByteArrayList m_elsewhere;
    QByteArray m_pretended;
};

// ---- Asking them ----

/// A disk elsewhere, with the thread that asks it. Never deleted: the thread may wait for ever.
class Server {
public:
    // Drop takes back a question that hasn't begun, DoLater leaves it in the queue. Neither stops
    // work that is under way.
    enum IfLate { Drop, DoLater };

    static Server *at(const QByteArray &folder)
    {
        static std::mutex s_mutex;
        // A plain static object would be torn down at exit while the threads still use their
        // servers; what this pointer leads to stays.
        static auto *servers = new QHash<QByteArray, Server *>;
        const std::lock_guard<std::mutex> lock(s_mutex);
        Server *&server = (*servers)[folder];
        return server ? server : server = new Server;
    }

    bool ask(const std::function<void()> &work, milliseconds patience, IfLate ifLate)
    {
        // Queued from its own thread, the work would wait for the very thread that is waiting
        // here.
        if (std::this_thread::get_id() == m_thread.get_id()) { // files that it closes
            work();
            return true;
        }
        // Shared, because the thread may still be busy with the question after the asker has given
        // up and returned.
        const auto question = std::make_shared<Question>(Question { work });
        std::unique_lock<std::mutex> lock(m_mutex);
        m_questions.push_back(question);
        m_news.notify_all();
        if (m_news.wait_for(lock, m_isSilent ? NoPatience : patience, [&] { return question->isDone; }))
            return true;
        // Stays set until the thread finishes some work, so further questions give up after 10 ms.
        // The removal finds nothing if the thread has taken the question already; that work then
        // runs to its end unheard.
        m_isSilent = true;
        if (ifLate == Drop)
            m_questions.erase(std::remove(m_questions.begin(), m_questions.end(), question), m_questions.end());
        return false;
    }

private:
    struct Question {
        // Once the question is taken off the queue, `work` belongs to the thread, which runs it
        // without the lock; `isDone` is touched only under the lock.
        std::function<void()> work;
        bool isDone = false;
    };

    Server()
    {
        // Started when the mutex, the queue and the flag exist, as run uses them at once.
        m_thread = std::thread([this] { run(); });
    }
    [[noreturn]] void run()
    {
        std::unique_lock<std::mutex> lock(m_mutex);
        for (;;) {
            m_news.wait(lock, [this] { return !m_questions.empty(); });
            const std::shared_ptr<Question> next = m_questions.front();
            m_questions.pop_front();
            // Others must be able to queue questions and to give up while this one hangs.
            lock.unlock();
            next->work();
            // This may let go of the last reference to a file, and closing that may hang too. So
            // it happens on this thread and before the lock is taken again.
            next->work = nullptr; // with the files that it holds
            lock.lock();
            next->isDone = true;
            // Any finished work, however late, shows that the server answers, and gives the next
            // askers their full patience back.
            m_isSilent = false;
            m_news.notify_all();
        }
    }

    std::mutex m_mutex;
    // Serves both sides: the thread waits here for questions, the askers for their answers. Hence
    // notify_all, since waking just one might wake the wrong one.
    std::condition_variable m_news;
    std::deque<std::shared_ptr<Question>> m_questions;
    bool m_isSilent = false;
    std::thread m_thread;
};

// Holds on the application's own thread only. Before there is an application, and on other
// threads, waiting is allowed.
bool mayNotWait()
{
    return s_neverWait && qApp && QThread::currentThread() == qApp->thread();
}

Mounts &mounts()
{
    static auto *all = new Mounts;
    return *all;
}

// Leaves ".." and doubled slashes in, as one caller needs the path just as it was given.
QString wholePath(const QString &path) { return path.startsWith(QLatin1Char('/')) ? path : QDir::currentPath() + QLatin1Char('/') + path; }

QByteArray folderOfServer(const QString &path)
{
    const QString whole = wholePath(path);
    // Despite the name, true means worth waiting for: the empty answer then makes callers do the
    // work here. The comparison is of text alone and asks no disk.
    const bool isWorthIt = !s_waitIn.isEmpty() && whole.startsWith(s_waitIn);
    return isWorthIt ? QByteArray() : mounts().find(QFile::encodeName(QDir::cleanPath(whole)));
}

/// Hosts that people agreed to.
class Callable {
public:
    void add(const QByteArray &host)
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_hosts.insert(host);
    }
    bool has(const QByteArray &host)
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        return m_hosts.contains(host);
    }

private:
    std::mutex m_mutex;
    // Spelled as uncalledHost finds them, with links followed, so two ways to one host share an
    // entry. Entries stay as long as the program runs.
    QSet<QByteArray> m_hosts;
};
Callable &callable()
{
    static auto *all = new Callable;
    return *all;
}

bool ask(const QString &path, const std::function<void()> &work, Server::IfLate ifLate, int answers = 1)
{
    // The mount table is looked up only where waiting is forbidden. Three answers allow three
    // seconds, or 10 ms while the server is silent.
    const QByteArray server = mayNotWait() ? folderOfServer(path) : QByteArray();
    if (!server.isEmpty())
        return Server::at(server)->ask(work, Moment * answers, ifLate);
    work();
    return true;
}

/// Nothing when a server doesn't answer in time.
std::optional<QByteArray> linkAt(const QByteArray &place, bool isHere)
{
    // Late work may still write into this after the function has returned, so it is shared.
    const auto target = std::make_shared<QByteArray>();
    const auto read = [target, place] {
        char text[PATH_MAX];
        *target = QByteArray(text, int(std::max<ssize_t>(0, ::readlink(place.constData(), text, sizeof text))));
    };
    // For what is no link or isn't there, readlink gives -1, which is cut to an empty answer; only
    // a server that doesn't answer gives nullopt. Places on this machine skip a second lookup of
    // the mounts.
    if (isHere)
        read();
    else if (!ask(QFile::decodeName(place), read, Server::Drop))
        return std::nullopt;
    return *target;
}

using MayCall = std::function<bool(const QByteArray &host)>;

/// Goes there as the system does, name by name, since any of them may be a link. Answers the first host that it may not call; empty for none.
QByteArray uncalledHost(QByteArrayList names, const MayCall &mayCall)
{
    QByteArray at;
    for (int links = 0; !names.isEmpty();) {
        const QByteArray name = names.takeFirst(), folder = at;
        at = name == ".." ? at.left(std::max(0, at.lastIndexOf('/'))) : at + '/' + name;
        const Mounts::Answerer answerer = mounts().answererAt(at);
        // A parent was passed on the way down and judged then.
        if (name == "..")
            continue;
        // Must come before linkAt, as reading the link is already the look that calls the host.
        if (answerer == Mounts::UncalledHost && !mayCall(at))
            return at;
        // Past the limit, each name counts as no link, so circles end.
        const std::optional<QByteArray> target = links < MostLinks ? linkAt(at, answerer == Mounts::ThisMachine) : QByteArray();
        if (!target) // it may lead anywhere
            return at;
        if (target->isEmpty())
            continue;
        ++links;
        names = namesIn(*target) + names;
        // A relative target goes on from the folder that holds the link, an absolute one from the
        // root.
        at = target->startsWith('/') ? QByteArray() : folder;
    }
    return {};
}

QByteArray uncalledHost(const QString &path, const MayCall &mayCall)
{
    // Saves reading a link for each name where no folder calls hosts.
    if (!mounts().mayCallAny())
        return {};
    // Who opens it may take ".." away before, which leads elsewhere where the name in front is a link.
    const QString whole = wholePath(path);
    // With /a/l leading to /net/h/x, "/a/l/../b" is /a/b once cleaned, but /net/h/b as the system
    // goes. Both ways are walked.
    const QByteArray asItIs = QFile::encodeName(whole), plain = QFile::encodeName(QDir::cleanPath(whole));
    // A path of PATH_MAX bytes or more can't be opened, so it calls nobody and that way is left
    // out. A name like "..x" matches as well and just costs a second walk.
    const bool isOneWay = asItIs.size() >= PATH_MAX || !asItIs.contains("/..");
    const QByteArray host = plain.size() >= PATH_MAX ? QByteArray() : uncalledHost(namesIn(plain), mayCall);
    return isOneWay || !host.isEmpty() ? host : uncalledHost(namesIn(asItIs), mayCall);
}

// ---- What QFile, QFileInfo and QDir see ----

class NamesOfServer final : public QAbstractFileEngineIterator {
public:
    NamesOfServer(QDir::Filters filters, const QStringList &patterns, QStringList names)
        : QAbstractFileEngineIterator(filters, patterns)
        , m_names(std::move(names))
    {
    }
    QString next() override { return ++m_place, currentFilePath(); }
    bool hasNext() const override { return m_place + 1 < m_names.size(); }
    QString currentFileName() const override { return m_names.value(m_place); }

private:
    const QStringList m_names;
    // Lies before the first name, as next steps on before it answers. With two names, hasNext
    // holds at -1 and 0.
    int m_place = -1;
};

// Passes questions to a plain engine on the server's thread. This object touches that engine only
// while no question is under way; after the first one without an answer it leaves the engine alone
// and answers like a missing file, until setFileName brings a new one.
class ServerFile final : public QAbstractFileEngine {
public:
    ServerFile(Server *server, const QString &path)
        : m_server(server)
        , m_file(std::make_shared<QFSFileEngine>(path))
    {
    }
    ~ServerFile() override { close(); }

    bool open(QIODevice::OpenMode mode) override
    {
        return m_isOpen = ask([mode](QFSFileEngine &file) { return file.open(mode); });
    }
    bool close() override
    {
        // The destructor may follow an explicit close, so only the first close after a successful
        // open does anything.
        if (!std::exchange(m_isOpen, false))
            return false;
        // Others may wait for what it holds, so it is closed in any case.
        const auto closed = std::make_shared<bool>(false);
        // Goes to the server directly, since the private ask refuses once the file is lost. The
        // work shares the engine, so this object may be gone before the file is closed.
        const bool isDone = m_server->ask([closed, file = m_file] { *closed = file->close(); }, Moment, Server::DoLater);
        m_isLost = m_isLost || !isDone;
        return isDone && *closed;
    }
    // The work in these methods captures its arguments by value, as it may run after the caller
    // has given up.
    bool flush() override { return ask([](QFSFileEngine &file) { return file.flush(); }); }
    bool syncToDisk() override { return ask([](QFSFileEngine &file) { return file.syncToDisk(); }); }
    qint64 size() const override { return ask([](QFSFileEngine &file) { return file.size(); }); }
    qint64 pos() const override { return ask([](QFSFileEngine &file) { return file.pos(); }); }
    bool seek(qint64 place) override { return ask([place](QFSFileEngine &file) { return file.seek(place); }); }
    bool isSequential() const override { return ask([](QFSFileEngine &file) { return file.isSequential(); }); }
    bool remove() override { return ask([](QFSFileEngine &file) { return file.remove(); }); }
    bool rename(const QString &name) override { return ask([name](QFSFileEngine &file) { return file.rename(name); }); }
    bool renameOverwrite(const QString &name) override { return ask([name](QFSFileEngine &file) { return file.renameOverwrite(name); }); }
    bool link(const QString &name) override { return ask([name](QFSFileEngine &file) { return file.link(name); }); }
    bool mkdir(const QString &name, bool parents) const override { return ask([=](QFSFileEngine &file) { return file.mkdir(name, parents); }); }
    bool rmdir(const QString &name, bool parents) const override { return ask([=](QFSFileEngine &file) { return file.rmdir(name, parents); }); }
    bool setSize(qint64 size) override { return ask([size](QFSFileEngine &file) { return file.setSize(size); }); }
    bool caseSensitive() const override { return true; }
    bool isRelativePath() const override { return !fileName(DefaultName).startsWith(QLatin1Char('/')); }
    FileFlags fileFlags(FileFlags wanted) const override { return ask([wanted](QFSFileEngine &file) { return file.fileFlags(wanted); }); }
    bool setPermissions(uint rights) override { return ask([rights](QFSFileEngine &file) { return file.setPermissions(rights); }); }
    QByteArray id() const override { return ask([](QFSFileEngine &file) { return file.id(); }); }
    uint ownerId(FileOwner owner) const override { return ask([owner](QFSFileEngine &file) { return file.ownerId(owner); }); }
    QString owner(FileOwner owner) const override { return ask([owner](QFSFileEngine &file) { return file.owner(owner); }); }
    QDateTime fileTime(FileTime time) const override { return ask([time](QFSFileEngine &file) { return file.fileTime(time); }); }
    bool setFileTime(const QDateTime &date, FileTime time) override
    {
        return ask([=](QFSFileEngine &file) { return file.setFileTime(date, time); });
    }
    QString fileName(FileName part) const override
    {
        // These names need a look at the disk, the others come from the path alone. Once lost, the
        // engine may be in use by the thread, so the path noted before the last question is given.
        const bool isOnDisk = part == LinkName || part == CanonicalName || part == CanonicalPathName;
        return isOnDisk ? ask([part](QFSFileEngine &file) { return file.fileName(part); }) : m_isLost ? m_path : m_file->fileName(part);
    }
    void setFileName(const QString &path) override
    {
        // The old file is closed through its own engine first. A new engine is made instead of
        // renaming the old, which the thread may still hold.
        close();
        m_file = std::make_shared<QFSFileEngine>(path);
        m_isLost = false;
    }
    int handle() const override { return m_isLost ? -1 : m_file->handle(); }

    Iterator *beginEntryList(QDir::Filters filters, const QStringList &patterns) override
    {
        // The listing is one question, so a late answer gives an empty list and not part of one.
        // QDirIterator runs on the server's thread, where the handler makes no engine, so it
        // doesn't come back here.
        const QStringList names = ask([=](QFSFileEngine &folder) {
            QStringList found;
            for (QDirIterator each(folder.fileName(DefaultName), patterns, filters); each.hasNext();) {
                each.next();
                found.append(each.fileName());
            }
            return found;
        });
        return new NamesOfServer(filters, patterns, names);
    }

    qint64 read(char *data, qint64 most) override
    {
        // Each piece has its own five seconds, so a big file on a slow way isn't taken for
        // silence. 150000 bytes are asked for as 65536, 65536 and 18928.
        constexpr qint64 Piece = 1 << 16;
        qint64 done = 0;
        while (done < most) {
            const qint64 wanted = std::min(Piece, most - done);
            const QByteArray piece = ask(
                [wanted](QFSFileEngine &file) {
                    // The thread fills bytes of its own and not `data`, which the caller may have
                    // freed by the time a late answer comes.
                    QByteArray bytes(int(wanted), Qt::Uninitialized);
                    bytes.resize(int(std::max<qint64>(0, file.read(bytes.data(), wanted))));
                    return bytes;
                },
                LongRead);
            if (m_isLost)
                return -1;
            std::copy(piece.begin(), piece.end(), data + done);
            done += piece.size();
            if (piece.size() < wanted)
                break;
        }
        return done;
    }
    qint64 write(const char *data, qint64 length) override
    {
        // Copied, as the thread may still be writing when the caller's buffer is gone. After -1
        // for a late answer, the bytes may yet reach the disk.
        const QByteArray bytes(data, int(length));
        const qint64 written = ask([bytes](QFSFileEngine &file) { return file.write(bytes.constData(), bytes.size()); }, LongRead);
        return m_isLost ? -1 : written;
    }

private:
    /// What a missing file would answer once the server is silent: this object then belongs to its thread.
    template <class Question> auto ask(Question question, milliseconds patience = Moment) const -> decltype(question(std::declval<QFSFileEngine &>()))
    {
        using Answer = decltype(question(*m_file));
        if (m_isLost)
            return Answer();
        const auto answer = std::make_shared<Answer>();
        // Shares the answer and the engine, so both outlive this object if the server answers
        // after it is gone.
        const auto work = [answer, question, file = m_file] { *answer = question(*file); };
        auto *self = const_cast<ServerFile *>(this);
        // Noted while the engine is still ours to read; fileName falls back on it after a timeout.
        m_path = m_file->fileName(DefaultName);
        m_isLost = !m_server->ask(work, patience, Server::Drop);
        // After a timeout even the engine's error may not be read, as the thread may be changing
        // it.
        if (m_isLost)
            self->setError(QFile::TimeOutError, QCoreApplication::translate("vyn_vyncore", "The server doesn't answer."));
        else
            self->setError(m_file->error(), m_file->errorString());
        return m_isLost ? Answer() : *answer;
    }

    Server *const m_server;
    std::shared_ptr<QFSFileEngine> m_file;
    mutable QString m_path;
    mutable bool m_isLost = false;
    bool m_isOpen = false;
};

class ServerFiles final : public QAbstractFileEngineHandler {
    QAbstractFileEngine *create(const QString &path) const override
    {
        // Null leaves the path to Qt's own engine. A colon begins the path of a built-in resource,
        // which lies on no disk. The lookup of mounts comes last, as it reads links.
        if (path.isEmpty() || path.startsWith(QLatin1Char(':')) || !mayNotWait() || isOurOwn(path))
            return nullptr;
        const QByteArray server = folderOfServer(path);
        return server.isEmpty() ? nullptr : new ServerFile(Server::at(server), path);
    }
    /// Settings that only seem to be missing would be written anew.
    static bool isOurOwn(const QString &path)
    {
        // Covers what begins with a dot in the home folder, such as ~/.config. Worked out at the
        // first use, which mayNotWait holds back until the application exists.
        static const QString hidden = QDir::homePath() + QLatin1String("/."), program = QCoreApplication::applicationDirPath();
        return path.startsWith(hidden) || path.startsWith(program);
    }
};

}

/// The toolkit's file dialog asks by itself how long a name may be where people type. In the place of the system's function.
extern "C" long pathconf(const char *path, int what) noexcept
{
    // Finds the system's function behind this one; calling pathconf by name would come back here.
    static const auto system = reinterpret_cast<long (*)(const char *, int)>(::dlsym(RTLD_NEXT, "pathconf"));
    const auto answer = std::make_shared<long>(NAME_MAX);
    const bool isKnown = askServer(QFile::decodeName(path), [answer, name = QByteArray(path), what] { *answer = system(name.constData(), what); });
    return isKnown ? *answer : NAME_MAX;
}

void neverWaitForServers(const QString &waitIn)
{
    s_waitIn = waitIn.isEmpty() ? waitIn : waitIn + QLatin1Char('/');
    // Being constructed puts it on Qt's list of handlers, and it must live as long as files are
    // opened. Made once, so a second call changes only the folder to wait in.
    static auto *files = new ServerFiles;
    Q_UNUSED(files)
    s_neverWait = true;
}

bool askServer(const QString &path, const std::function<void()> &work, int answers)
{
    return ask(path, work, Server::Drop, answers);
}

bool leaveToServer(const QString &path, const std::function<void()> &work)
{
    return ask(path, work, Server::DoLater);
}

bool wouldCallHost(const QString &path, const QString &folder)
{
    QByteArrayList own;
    // The document's folder is walked only when a host turns up that nobody agreed to. Answering
    // true to each host makes that walk gather them and go on, instead of stopping at the first.
    const auto isOwn = [&](const QByteArray &host) {
        if (own.isEmpty() && !folder.isEmpty())
            uncalledHost(folder, [&own](const QByteArray &one) { return own.append(one), true; });
        return own.contains(host);
    };
    return !uncalledHost(path, [&](const QByteArray &host) { return callable().has(host) || isOwn(host); }).isEmpty();
}

QByteArrayList callingFolders() { return mounts().callers(); }

void mayCallHost(const QString &path)
{
    // Notes each host on the way, those behind links included, and says yes so that the walk goes
    // on to the next.
    uncalledHost(path, [](const QByteArray &host) { return callable().add(host), true; });
}

bool isNetworkPath(const QString &path)
{
    // Decided from the mount table and from links on this machine, so no server is asked. What
    // lies in the folder to wait in counts as local.
    return !folderOfServer(path).isEmpty();
}
