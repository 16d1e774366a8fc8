#include "core/runtime/closed_room.h"

#include "core/base/real_path.h"
#include "core/base/server_files.h"
#include "core/runtime/dirs.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QStandardPaths>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstddef>
#include <iterator>
#include <utility>

#include <fcntl.h>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/landlock.h>
#include <linux/seccomp.h>
#include <sched.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Newer than the system's headers.
constexpr quint64 CutFile = 1 << 14, ReachSocket = 1 << 16, AbstractSockets = 1, Signals = 2;
struct RoomRights {
    quint64 files, ports, scopes;
};

constexpr quint64 Read = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
constexpr quint64 WriteFile = LANDLOCK_ACCESS_FS_WRITE_FILE | CutFile;
constexpr quint64 All = (1 << 17) - 1, OfFiles = LANDLOCK_ACCESS_FS_EXECUTE | LANDLOCK_ACCESS_FS_READ_FILE | WriteFile;

int kernelVersion() { return int(::syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION)); }

/// All that this kernel can take away.
RoomRights known()
{
    constexpr int Bits[] = { 0, 13, 14, 15, 15, 16, 16, 16, 16, 17 }; ///< by version
    constexpr int WithScopes = 6;
    const int version = std::max(kernelVersion(), 0);
    const int bits = Bits[std::min(version, int(std::size(Bits)) - 1)];
    return { (1ull << bits) - 1, 0, version >= WithScopes ? AbstractSockets | Signals : 0 };
}

int newRules()
{
    const RoomRights rights = known();
    return rights.files ? int(::syscall(SYS_landlock_create_ruleset, &rights, sizeof(rights), 0)) : -1;
}

template <size_t Count> bool filterCalls(const sock_filter (&rules)[Count])
{
    const sock_fprog program { Count, const_cast<sock_filter *>(rules) };
    return ::prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
}

/// Calls that are refused when the test of one of their arguments holds, or doesn't.
struct Refusal {
    quint32 call;
    int argument = 0;
    quint32 test = BPF_JGE, value = 0; ///< always
    bool whenItHolds = true;
};

template <size_t Count> bool refuse(const Refusal (&refusals)[Count])
{
    constexpr quint32 Missing = SECCOMP_RET_ERRNO | ENOSYS;
    constexpr int Each = 5;
    sock_filter rules[Each * Count + 1];
    sock_filter *next = rules;
    for (const Refusal &refusal : refusals) {
        const quint8 holds = refusal.whenItHolds ? 0 : 1, fails = refusal.whenItHolds ? 1 : 0;
        *next++ = BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr));
        *next++ = BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, refusal.call, 0, 3);
        *next++ = BPF_STMT(BPF_LD | BPF_W | BPF_ABS, quint32(offsetof(seccomp_data, args) + sizeof(quint64) * size_t(refusal.argument)));
        *next++ = BPF_JUMP(BPF_JMP | refusal.test | BPF_K, refusal.value, holds, fails);
        *next++ = BPF_STMT(BPF_RET | BPF_K, Missing);
    }
    *next = BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW);
    return filterCalls(rules);
}

/// What the rules for files don't know of: rights, times and marks, also of people's own.
bool leaveRights()
{
#if defined(__x86_64__)
    constexpr quint32 Machine = AUDIT_ARCH_X86_64;
#elif defined(__aarch64__)
    constexpr quint32 Machine = AUDIT_ARCH_AARCH64;
#else
    constexpr quint32 Machine = 0; // any: it numbers its calls in one way only
#endif
    constexpr quint32 IsOurs = Machine ? BPF_JEQ : BPF_JGE;
    constexpr quint32 Missing = SECCOMP_RET_ERRNO | ENOSYS, Ignored = SECCOMP_RET_ERRNO; // with no error: whoever does so with his own new files goes on
    constexpr quint32 NewerCalls = __NR_io_uring_setup + 27; // from fchmodat2 on, and all with other numbers: programs do without, as on older kernels
    constexpr std::pair<quint32, quint32> answers[] = {
        { __NR_io_uring_setup, Missing }, // rings of calls that the kernel works off later would go past this
        { __NR_truncate, Missing }, // older kernels' rules don't know it
        { __NR_keyctl, Missing }, { __NR_add_key, Missing }, { __NR_request_key, Missing }, // people's tickets and passwords; the last one calls servers
        { __NR_inotify_init1, Missing }, // there are few for all programs of people
        { __NR_listen, Ignored }, // people's programs look for their own copies in /tmp, and do what these say
        { __NR_fchmod, Ignored }, { __NR_fchmodat, Ignored }, { __NR_fchown, Ignored }, { __NR_fchownat, Ignored }, { __NR_utimensat, Ignored },
        { __NR_setxattr, Ignored }, { __NR_lsetxattr, Ignored }, { __NR_fsetxattr, Ignored },
        { __NR_removexattr, Ignored }, { __NR_lremovexattr, Ignored }, { __NR_fremovexattr, Ignored },
#ifdef __NR_chmod // other machines have only those above
        { __NR_chmod, Ignored }, { __NR_chown, Ignored }, { __NR_lchown, Ignored }, { __NR_utime, Ignored }, { __NR_utimes, Ignored }, { __NR_futimesat, Ignored },
        { __NR_inotify_init, Missing },
#endif
    };
    constexpr int Before = 6;
    sock_filter rules[Before + 2 * std::size(answers) + 1] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, arch)),
        BPF_JUMP(BPF_JMP | IsOurs | BPF_K, Machine, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, Missing),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JGE | BPF_K, NewerCalls, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, Missing),
    };
    sock_filter *next = rules + Before;
    for (const auto &[call, answer] : answers) {
        *next++ = BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1);
        *next++ = BPF_STMT(BPF_RET | BPF_K, answer);
    }
    *next = BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW);
    constexpr quint32 FirstOfDisks = 1 << 16; ///< they tell how much they take; some mark files that are only read
    return filterCalls(rules) && refuse({ { __NR_ioctl, 1, BPF_JGE, FirstOfDisks } });
}

/// Services on this machine would send into the network for whoever asks, or run his commands. Office suites want to listen for their other copies,
/// and go on where these don't answer.
bool leaveNetwork()
{
    constexpr quint32 Refused = SECCOMP_RET_ERRNO | ECONNREFUSED, NoSuchNetwork = SECCOMP_RET_ERRNO | EAFNOSUPPORT, Kind = 0xF;
    return filterCalls({
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, __NR_connect, 8, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, __NR_socketpair, 1, 0),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, __NR_socket, 0, 5),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AF_UNIX, 0, 5),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args) + sizeof(quint64)),
        BPF_STMT(BPF_ALU | BPF_AND | BPF_K, Kind),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SOCK_STREAM, 0, 2), // others send without a connection
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        BPF_STMT(BPF_RET | BPF_K, Refused),
        BPF_STMT(BPF_RET | BPF_K, NoSuchNetwork),
    });
}

/// Descriptors on their way count for all programs of people, and desktops hand on some for each window.
constexpr Refusal kMessages[] = { { __NR_sendmsg }, { __NR_sendmmsg } };

/// All by which one program ends another of the same user, slows it down, looks into it, or takes what they share. Converters do without.
bool leaveOtherPrograms()
{
    const auto own = quint32(::getpid());
    const Refusal refusals[] = {
        { __NR_kill }, { __NR_tkill }, { __NR_tgkill, 0, BPF_JEQ, own, false }, { __NR_rt_sigqueueinfo }, { __NR_rt_tgsigqueueinfo },
        { __NR_setsid }, { __NR_setpgid }, // whoever waits for him ends his group
        { __NR_pidfd_open }, { __NR_pidfd_getfd }, { __NR_pidfd_send_signal }, { __NR_ptrace }, { __NR_kcmp },
        { __NR_process_madvise }, { __NR_process_vm_readv }, { __NR_process_vm_writev }, { __NR_move_pages }, { __NR_migrate_pages },
        // he may hold back himself, who is 0 here
        { __NR_prlimit64, 0, BPF_JGE, 1 }, { __NR_sched_setscheduler, 0, BPF_JGE, 1 }, { __NR_sched_setparam, 0, BPF_JGE, 1 }, { __NR_sched_setattr, 0, BPF_JGE, 1 },
        { __NR_sched_setaffinity, 0, BPF_JGE, 1 }, { __NR_setpriority, 0, BPF_JEQ, PRIO_USER }, { __NR_setpriority, 1, BPF_JGE, 1 }, { __NR_ioprio_set },
        // signals that descriptors send, and terminals that type
        { __NR_fcntl, 1, BPF_JEQ, F_SETOWN }, { __NR_fcntl, 1, BPF_JEQ, F_SETOWN_EX }, { __NR_fcntl, 1, BPF_JEQ, F_SETSIG },
        { __NR_ioctl, 1, BPF_JEQ, FIOSETOWN }, { __NR_ioctl, 1, BPF_JEQ, SIOCSPGRP }, { __NR_ioctl, 1, BPF_JEQ, TIOCSTI }, { __NR_ioctl, 1, BPF_JEQ, TIOCLINUX },
        { __NR_shmget }, { __NR_shmat }, { __NR_shmctl }, { __NR_semget }, { __NR_semctl }, { __NR_msgget }, { __NR_msgctl }, { __NR_mq_open },
        { __NR_semop }, { __NR_semtimedop }, { __NR_msgsnd }, { __NR_msgrcv }, { __NR_mq_unlink }, // their numbers can be guessed
        { __NR_bpf }, { __NR_perf_event_open }, { __NR_userfaultfd },
    };
    return refuse(refusals);
}

/// He still writes to what is open.
bool leaveFiles()
{
    constexpr quint32 Writes = O_WRONLY | O_RDWR | O_CREAT | O_TRUNC;
    constexpr Refusal refusals[] = {
        { __NR_openat, 2, BPF_JSET, Writes }, { __NR_openat2 }, { __NR_open_by_handle_at }, { __NR_renameat2 }, { __NR_unlinkat }, { __NR_mkdirat }, { __NR_mknodat },
        { __NR_linkat }, { __NR_symlinkat }, { __NR_bind },
        // which empty the folder that they work in
        { __NR_mount }, { __NR_fsopen }, { __NR_fsmount }, { __NR_move_mount }, { __NR_open_tree }, { __NR_pivot_root }, { __NR_chroot },
#ifdef __NR_renameat
        { __NR_renameat },
#endif
#ifdef __NR_open // other machines have only those above
        { __NR_open, 1, BPF_JSET, Writes }, { __NR_creat }, { __NR_rename }, { __NR_unlink }, { __NR_rmdir }, { __NR_mkdir }, { __NR_mknod }, { __NR_link }, { __NR_symlink },
#endif
    };
    return refuse(refusals);
}

/// For who only reckons from now on: he starts no processes, calls nobody, and ends with whoever made him.
bool leaveAllButReckoning()
{
    constexpr Refusal refusals[] = {
        { __NR_clone, 0, BPF_JSET, CLONE_THREAD, false }, { __NR_clone3 }, { __NR_execve }, { __NR_execveat }, { __NR_unshare }, { __NR_setns },
        { __NR_prctl, 0, BPF_JEQ, PR_SET_PDEATHSIG },
        { __NR_socket }, { __NR_connect }, { __NR_listen }, { __NR_sendmsg }, { __NR_sendmmsg },
#ifdef __NR_fork // other machines have only those above
        { __NR_fork }, { __NR_vfork },
#endif
    };
    return refuse(refusals);
}

void addRule(int rules, const char *path, quint64 rights)
{
    const int place = ::open(path, O_PATH | O_CLOEXEC);
    if (place < 0)
        return;
    const landlock_path_beneath_attr rule { rights & known().files, place };
    ::syscall(SYS_landlock_add_rule, rules, LANDLOCK_RULE_PATH_BENEATH, &rule, 0);
    ::close(place);
}

/// People's programs end where they can start nothing more. Only trying tells how many processes there are: lists may show some of them.
void leaveProcesses()
{
    constexpr rlim_t Step = 100, MostMore = 4000, MostEver = 1 << 22;
    rlimit limit {};
    ::getrlimit(RLIMIT_NPROC, &limit);
    const rlim_t all = std::min(limit.rlim_cur, MostEver);
    alignas(std::max_align_t) char stack[1 << 14];
    pid_t another = -1;
    for (rlim_t present = Step; another < 0 && present < all; present += Step + present / 8) {
        limit.rlim_cur = present;
        ::setrlimit(RLIMIT_NPROC, &limit);
        another = ::clone([](void *) { return 0; }, std::end(stack), CLONE_VM | CLONE_VFORK, nullptr);
    }
    ::waitpid(another, nullptr, __WALL);
    limit.rlim_cur = limit.rlim_max = limit.rlim_cur + std::min(MostMore, (all - limit.rlim_cur) / 4);
    ::setrlimit(RLIMIT_NPROC, &limit);
}

pid_t s_child = 0; ///< whom this process waits for

/// Whoever called goes on as a child. The process that he was waits for him, ends those whom he leaves behind, and ends as he does.
void goOnAsChild()
{
    constexpr int BySignal = 128;
    // Other threads may have held locks when this process was copied, which fork() would wait for.
    s_child = pid_t(::syscall(SYS_clone, SIGCHLD, 0, 0, 0, 0));
    if (s_child < 0)
        ::_exit(BySignal);
    if (s_child == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        ::signal(SIGTERM, SIG_DFL);
        ::setsid();
        return;
    }
    // Others wait for the end of what he writes.
    constexpr int Usual = 1024;
    for (int file = ::syscall(SYS_close_range, 0u, ~0u, 0u) == 0 ? Usual : 0; file < Usual; ++file)
        ::close(file);
    ::signal(SIGCHLD, SIG_DFL);
    siginfo_t ended;
    while (::waitid(P_PID, id_t(s_child), &ended, WEXITED | WNOWAIT) < 0 && errno == EINTR) { }
    ::kill(-s_child, SIGKILL); // nobody else gets this number before the next line
    int end = BySignal << 8;
    ::waitpid(s_child, &end, 0);
    ::_exit(WIFEXITED(end) ? WEXITSTATUS(end) : BySignal + WTERMSIG(end));
}

/// Whoever waits does so, too, when he is left alone himself.
void endChildWithParent()
{
    ::signal(SIGTERM, [](int) {
        ::kill(-s_child, SIGKILL);
        ::_exit(1);
    });
    ::prctl(PR_SET_PDEATHSIG, SIGTERM);
}

}

/// Some systems let only administrators lay something over a folder.
static bool mayCoverFolders()
{
    const pid_t child = ::fork();
    if (!child)
        ::_exit(::unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0 || ::mount("none", "/tmp", "tmpfs", 0, nullptr) != 0);
    int end = 1;
    while (child > 0 && ::waitpid(child, &end, 0) < 0 && errno == EINTR) { }
    return child > 0 && end == 0;
}

bool ClosedRoom::hidesFiles()
{
    static const bool hides = kernelVersion() > 0;
    static const bool covers = mayCoverFolders();
    return hides && (covers || callingFolders().isEmpty());
}

ClosedRoom::ClosedRoom()
    : m_rules(newRules())
    , m_user(QByteArray::number(::getuid()) + ' ' + QByteArray::number(::getuid()) + " 1")
    , m_group(QByteArray::number(::getgid()) + ' ' + QByteArray::number(::getgid()) + " 1")
{
    for (const QByteArray &folder : callingFolders() + QByteArrayList { "/run/user/" + QByteArray::number(::getuid()), "/tmp/.X11-unix" })
        m_covers.push_back({ folder, {} });
    for (const char *share : { "/usr/share/", "/usr/local/share/" }) {
        for (const char *pictures : { "backgrounds", "desktop-base", "images", "pixmaps/faces", "sddm/faces", "wallpapers" })
            m_covers.push_back({ QByteArray(share) + pictures, {} });
    }
    for (const char *folder : { "/usr", "/bin", "/sbin", "/lib", "/lib32", "/lib64", "/opt", "/etc", "/nix", "/gnu", "/sys", "/var/lib/ghostscript", "/var/lib/libreoffice",
             "/var/cache/fontconfig", "/var/spool/libreoffice", "/dev/random", "/dev/urandom", "/proc/cpuinfo", "/proc/meminfo", "/proc/stat", "/proc/version",
             "/proc/filesystems", "/proc/sys" })
        show(QLatin1String(folder));
    for (const char *device : { "/dev/null", "/dev/zero" })
        allow(QLatin1String(device), Read | WriteFile);
    // Slides look as they do for their user.
    for (const QString &folder : QStandardPaths::standardLocations(QStandardPaths::FontsLocation))
        show(folder);
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    for (const char *folder : { "/fontconfig", "/gstreamer-1.0" })
        show(cache + QLatin1String(folder));
    show(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + QLatin1String("/fontconfig"));
    // Office suites want to meet their other copies there, whatever the temporary folder is.
    allow(QStringLiteral("/tmp"), LANDLOCK_ACCESS_FS_MAKE_SOCK);
}

ClosedRoom::~ClosedRoom()
{
    if (m_rules >= 0)
        ::close(m_rules);
}

void ClosedRoom::allow(const QString &path, quint64 rights)
{
    const QByteArray name = QFile::encodeName(path);
    for (const QByteArray &way : { name, QFile::encodeName(placeWithoutLinks(path)) }) { // homes may be links to their server
        for (Cover &cover : m_covers) {
            const QByteArray kept = way.left((way + '/').indexOf('/', cover.folder.size() + 1));
            const auto isIt = [&kept](const Cover::Place &place) { return place.path == kept; };
            if (way.startsWith(cover.folder + '/') && std::none_of(cover.kept.begin(), cover.kept.end(), isIt))
                cover.kept.push_back({ kept });
        }
    }
    if (m_rules >= 0)
        addRule(m_rules, name.constData(), rights & (QFileInfo(path).isDir() ? All : OfFiles));
}

void ClosedRoom::show(const QString &path) { allow(path, Read); }

void ClosedRoom::lend(const QString &folder)
{
    allow(folder, All);
    m_isLent = true;
}

void ClosedRoom::showProgram()
{
    for (const QString &part : { zrt::dirs::talvaneHome() + QLatin1String("/bin"), zrt::dirs::talvaneHome() + QLatin1String("/lib"), zrt::dirs::resources() })
        show(part);
}

static void tell(const char *file, const QByteArray &text)
{
    const int opened = ::open(file, O_WRONLY | O_CLOEXEC);
    if (opened >= 0 && ::write(opened, text.constData(), size_t(text.size())) >= 0)
        ::close(opened);
}

/// Something empty lies over the folder then, in which only what is kept can be found.
void ClosedRoom::Cover::spread() const
{
    for (const Place &place : kept) {
        place.tree = int(::syscall(SYS_open_tree, AT_FDCWD, place.path.constData(), OPEN_TREE_CLONE | OPEN_TREE_CLOEXEC | AT_RECURSIVE));
        if (place.tree < 0 && errno != ENOENT) // older systems can't keep it
            return;
    }
    if (::mount("none", folder.constData(), "tmpfs", 0, nullptr) != 0)
        return;
    for (const Place &place : kept) {
        struct stat facts {};
        if (::fstat(place.tree, &facts) != 0)
            continue;
        S_ISDIR(facts.st_mode) ? ::mkdir(place.path.constData(), S_IRWXU) : ::mknod(place.path.constData(), S_IFREG, 0);
        ::syscall(SYS_move_mount, place.tree, "", AT_FDCWD, place.path.constData(), MOVE_MOUNT_F_EMPTY_PATH);
        ::close(place.tree);
    }
    ::mount("none", folder.constData(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr);
}

/// The rules forbid what is opened, but the host has been called by then, and older kernels have none for sockets. So something empty lies over
/// those folders, where the system allows that. Command lines of other programs are nobody's business either.
bool ClosedRoom::leaveOthers(bool withNetwork) const
{
    constexpr int OwnFolders = CLONE_NEWUSER | CLONE_NEWNS | CLONE_NEWPID | CLONE_NEWIPC;
    leaveProcesses();
    const bool isAlone = (!withNetwork && ::unshare(OwnFolders | CLONE_NEWNET) == 0) || ::unshare(OwnFolders) == 0;
    if (isAlone) {
        tell("/proc/self/setgroups", "deny");
        tell("/proc/self/uid_map", m_user);
        tell("/proc/self/gid_map", m_group);
        for (const Cover &cover : m_covers)
            cover.spread();
        char here[PATH_MAX]; // from where ".." still leads below them
        if (::syscall(SYS_getcwd, here, sizeof here) < 0 || ::chdir(here) != 0)
            ::syscall(SYS_chdir, "/");
    }
    if (!m_endsCopies) // that one has a door to the program, and outlives the thread that started it
        endChildWithParent();
    goOnAsChild();
    const bool hasOwnList = isAlone && ::mount("proc", "/proc", "proc", MS_NOSUID | MS_NODEV | MS_NOEXEC, nullptr) == 0;
    endChildWithParent();
    goOnAsChild(); // the first process of a list hears few signals
    addRule(m_rules, hasOwnList ? "/proc" : "/proc/self", Read);
    return isAlone;
}

bool ClosedRoom::enter(bool withNetwork) const
{
    const bool isAlone = leaveOthers(withNetwork);
    return ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && (m_rules < 0 || ::syscall(SYS_landlock_restrict_self, m_rules, 0) == 0)
        && leaveRights() && (m_rules >= 0 || m_isLent || withNetwork || leaveFiles())
        && (withNetwork || (leaveNetwork() && (m_endsCopies || refuse(kMessages)))) && (isAlone || m_endsCopies || leaveOtherPrograms());
}

bool ClosedRoom::settle() { return ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && leaveOtherPrograms() && leaveFiles() && leaveAllButReckoning(); }

/// What a process may no longer do: nobody gets rid of that, nor do those whom he starts.
static std::pair<int, int> restraintsOf(const QByteArray &process)
{
    QFile file(QLatin1String("/proc/") + QString::fromLatin1(process) + QLatin1String("/status"));
    const QByteArray status = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    const auto number = [&status](const char *name) {
        const int at = status.indexOf(name);
        return at < 0 ? 0 : status.mid(at + int(qstrlen(name)), 12).split('\n').first().trimmed().toInt();
    };
    constexpr int Gone = 1 << 20; // he can't be asked any more
    return status.isEmpty() ? std::pair(Gone, Gone) : std::pair(number("\nNoNewPrivs:"), number("\nSeccomp_filters:"));
}

bool ClosedRoom::isInside(qintptr socket)
{
    ucred other {};
    socklen_t size = sizeof other;
    if (::getsockopt(int(socket), SOL_SOCKET, SO_PEERCRED, &other, &size) != 0)
        return true;
    const auto own = restraintsOf("self"), his = restraintsOf(QByteArray::number(other.pid));
    return his.first > own.first || his.second > own.second;
}

/// What programs need to find their parts and to speak the user's language. Others may be secrets, which a document could make them show.
static QProcessEnvironment harmlessVariables()
{
    static const QRegularExpression harmless(QStringLiteral("^(PATH|HOME|USER|LOGNAME|SHELL|LANG|LANGUAGE|TZ|TERM|JAVA_HOME|ICUDATA"
                                                            "|(LC|LD|XDG|XCURSOR|QT|QML2?|GST|GDK|GTK|FONTCONFIG|SAL|OOO|URE|TESSDATA|OMP|VYN|MALLOC|[ALU]+SAN)_.*)$"));
    QProcessEnvironment harmlessOnes;
    const QProcessEnvironment all = QProcessEnvironment::systemEnvironment();
    for (const QString &name : all.keys()) {
        const auto isIt = [&name](const char *service) { return name == QLatin1String(service); };
        if (harmless.match(name).hasMatch() && std::none_of(std::begin(ClosedRoom::Services), std::end(ClosedRoom::Services), isIt))
            harmlessOnes.insert(name, all.value(name));
    }
    return harmlessOnes;
}

ClosedProcess::ClosedProcess()
{
    QProcessEnvironment environment = harmlessVariables();
    environment.insert(QStringLiteral("TMPDIR"), m_folder.path());
    // Threads of programs that read pictures keep looking whether the others are done, and on a busy machine take the time from them: a minute for a word.
    environment.insert(QStringLiteral("OMP_WAIT_POLICY"), QStringLiteral("passive"));
    setProcessEnvironment(environment);
    room.allow(m_folder.path(), All);
}

void ClosedProcess::setSource(const QString &file)
{
    room.show(file);
    setStandardInputFile(file);
}

void ClosedProcess::setupChildProcess()
{
    constexpr int NoRoom = 126;
    // Previews keep fewer seconds for themselves, and others may have less of the rest. Few bytes of a file can stand for days of silence.
    constexpr std::pair<__rlimit_resource_t, rlim_t> Most[] = { { RLIMIT_CPU, RLIM_INFINITY }, { RLIMIT_DATA, 3ul << 30 }, { RLIMIT_FSIZE, 4ul << 30 }, { RLIMIT_NOFILE, 512 },
        { RLIMIT_SIGPENDING, 1000 }, { RLIMIT_CORE, 0 } };
    for (const auto &[what, most] : Most) {
        rlimit present {};
        ::getrlimit(what, &present);
        present.rlim_cur = present.rlim_max = std::min(present.rlim_max, most);
        ::setrlimit(what, &present);
    }
    ::setsid(); // terminals run what is typed into them by whoever belongs to them
    // Whatever is open here stays here.
    constexpr int FirstOther = 3;
    ::syscall(SYS_close_range, FirstOther, ~0u, CLOSE_RANGE_CLOEXEC);
    for (const int file : handedOn)
        ::fcntl(file, F_SETFD, 0);
    tell("/proc/self/oom_score_adj", "1000"); // where memory runs out, this goes before people's work
    if (!room.enter(hasNetwork))
        ::_exit(NoRoom);
}
