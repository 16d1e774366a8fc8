/*
 * Runs short shell and perl commands inside a ClosedProcess and judges the room by what they leave
 * behind: exit code, output, new files, and the change time of a file kept open outside. Bodies
 * that must also hold on poorer systems are plain functions, which without() and
 * alsoWithoutOwnLists() run again where the kernel refuses a call. Settling is tried in a forked
 * child that numbers its steps. The last test makes no room and only checks how a connection is
 * told apart.
 */
#include "core/runtime/closed_room.h"

#include "core/base/server_disk_for_tests.h"
#include "core/runtime/server_for_tests.h"

#include <QCoreApplication>
#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QThread>
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <thread>

#include <fcntl.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

/// On a system that lacks a call.
static void without(unsigned call, const std::function<void()> &work)
{
    // A filter can't be taken off again and passes to all threads and processes started under it.
    // So it gets a thread that ends with the work, and programs started by that work lack the
    // call, too.
    std::thread([call, &work] {
        // Looks at the number of the call. If it is the one to refuse, the jump goes on by 0, to
        // ENOSYS, which is what a kernel without that call would say; any other number skips 1 and
        // is allowed.
        sock_filter refusesIt[] = {
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, 0),
            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, call, 0, 1),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOSYS),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        };
        const sock_fprog program { std::size(refusesIt), refusesIt };
        // Without the first call an ordinary user may not set a filter.
        ASSERT_TRUE(::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && ::prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0);
        const testing::ScopedTrace trace(__FILE__, __LINE__, "without call " + std::to_string(call));
        work();
    }).join();
}

/// Many systems and containers give nobody a list of processes of his own.
static void alsoWithoutOwnLists(const std::function<void()> &work)
{
    // A skip or a failed assertion leaves only the body, so the second round still comes.
    work();
    without(SYS_unshare, work);
}

static void holdWhatIsShownAndNothingElse()
{
    if (!ClosedRoom::hidesFiles())
        GTEST_SKIP() << "this kernel can't hide files";
    const ServerForTests server;
    const QTemporaryDir home, lent, callers;
    QLocalServer service; // some look up names, others run commands for their user
    ASSERT_TRUE(service.listen(home.filePath("socket")));
    const QString ours = callers.filePath("ours"), link = home.filePath("link"), there = link + "/talk", direct = callers.filePath("talk"); // as homes lead to their server
    ASSERT_TRUE(QDir(callers.path()).mkdir("host") && QDir().mkdir(ours) && QFile::link(ours, link));
    treatAsNetwork(callers.path(), "autofs");
    // The program tried here inherits the filter of without(SYS_unshare). Then it fails, canCover
    // is false, and the cases with the host folder expect to find it.
    const bool canCover = QProcess::execute("/usr/bin/unshare", { "-rm", "/bin/true" }) == 0;
    const QString program = QString::number(QCoreApplication::applicationPid());
    rlimit processes {};
    ::getrlimit(RLIMIT_NPROC, &processes);
    const QString own = home.filePath("own"), secret = home.filePath("secret");
    for (const QString &path : { own, secret, there, direct }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("text") == 4);
    }
    qputenv("WAYLAND_DISPLAY", "wayland-0");
    qputenv("MY_API_TOKEN", "secret");
    // Opened without O_CLOEXEC, so a child would inherit it; the case with /proc/self/fd expects
    // that number to be closed inside.
    const QString port = QString::number(server.url({}).port()), open = QString::number(::open("/dev/null", O_RDWR)); // as libraries may leave a file to programs
    // In perl, exit !connect(...) gives 0 when the call succeeds and 1 when it is refused. The
    // line with "or exit" would end with 0 if no socket could be made, and so fail its case: the
    // socket has to be allowed and only its connection refused. An unlimited count of processes
    // becomes 4194304 by std::min, so that there is a number to compare with.
    const struct { QString command; bool works; } cases[] = {
        { "cat " + own, true },
        { "test -e " + callers.filePath("host"), !canCover },
        { "cd " + ours + "; test -e ../host", !canCover },
        { "test -e ../host", !canCover },
        { "cat " + there + " " + direct, true },
        { "cat " + secret, false },
        { "ls " + home.path(), false },
        { "ls /var/lib/dpkg", false }, // people's portraits lie beside it
        { "echo more >> " + own, false },
        { "rm -f " + secret, false },
        { "/usr/bin/perl -MSocket -e 'socket(S, AF_UNIX, SOCK_STREAM, 0) or exit; exit !connect(S, pack_sockaddr_un($ARGV[0]))' " + service.fullServerName(), false },
        { "/usr/bin/perl -MSocket -e 'exit !socket(S, AF_UNIX, SOCK_DGRAM, 0)'", false }, // sends without a connection
        { "/usr/bin/perl -MSocket -e 'exit !socketpair(S, T, AF_UNIX, SOCK_DGRAM, 0)'", false },
        { "/usr/bin/perl -MSocket -e 'exit !socketpair(S, T, AF_UNIX, SOCK_STREAM, 0)'", true },
        { "cp " + own + " " + lent.filePath("copy"), true },
        { "cp " + own + " $TMPDIR", true },
        { "sleep 0 > /dev/null", true },
        { "test -z \"$WAYLAND_DISPLAY\"", true }, // through which it would find others
        { "read -r words < /proc/" + program + "/status", false },
        { "read -r words < /proc/self/status && cat /proc/meminfo /proc/cpuinfo", true },
        { "cat /proc/self/status", canCover },
        { "kill -s TERM $$", false },
        { "kill -s 0 " + program, false },
        { "/usr/bin/prlimit --cpu --pid " + program, false }, // whoever may read it may also set a second
        { "/bin/bash -c 'test $(ulimit -u) -lt " + QString::number(std::min<rlim_t>(processes.rlim_cur, 1 << 22)) + "'", true }, // others need some, too
        { "/usr/bin/nice /usr/bin/timeout 60 /bin/true", true }, // as some start their office suite
        { "/usr/bin/perl -e 'exit(syscall(" + QString::number(SYS_keyctl) + ", 0, -3, 1) < 0)'", false }, // people's tickets
        { "test -e /proc/self/fd/" + open, false },
        { "test -z \"$MY_API_TOKEN\" -a -n \"$PATH\"", true },
        { "/usr/bin/truncate -s 100M $TMPDIR/long", true },
        { "/usr/bin/truncate -s 5G $TMPDIR/endless", false },
        { "/bin/bash -c 'echo > /dev/tcp/127.0.0.1/" + port + "'", false },
        { "/bin/bash -c 'echo > /dev/udp/127.0.0.1/" + port + "'", false },
    };
    for (const auto &c : cases) {
        ClosedProcess process;
        process.room.show(own);
        process.room.show(there);
        process.room.show(direct);
        process.room.lend(lent.path());
        // From here ../host is callers/host, reached without naming the whole path.
        process.setWorkingDirectory(ours);
        process.setStandardErrorFile(QProcess::nullDevice());
        process.start("/bin/sh", { "-c", c.command });
        ASSERT_TRUE(process.waitForFinished()) << c.command.toStdString();
        EXPECT_EQ(c.works, process.exitCode() == 0) << c.command.toStdString();
    }
    treatAsNetwork({});
    qunsetenv("WAYLAND_DISPLAY");
    qunsetenv("MY_API_TOKEN");
    EXPECT_TRUE(QFile::exists(secret));
}
TEST(ClosedRoom, holdsWhatIsShownAndNothingElse) { alsoWithoutOwnLists(holdWhatIsShownAndNothingElse); }

/// By path it could reach any that are people's, by what is open those that are shown. Who does so with his own new files goes on.
TEST(ClosedRoom, leavesRightsTimesAndMarksOfFiles)
{
    const QTemporaryDir home, lent;
    const QString path = home.filePath("file");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("text") == 4 && file.flush());
    // The change time moves with a change to rights, owner, times or marks, even to the values
    // they had, and no call sets it to a chosen value. So it also shows a chown to the same user.
    struct stat before {}, after {};
    ASSERT_EQ(0, ::fstat(file.handle(), &before));
    // Perl's syscall wants strings it could write to, so the name lies in a variable. It serves as
    // the value, too, of which one byte is taken.
    const QString mark = QStringLiteral("$name = 'user.mark'; syscall(%1, $ARGV[0], $name, $name, 1, 0);").arg(SYS_setxattr);
    // After sh -c the first argument is $0, here the shown file, and the second is $1, the lent
    // folder. The last command changes only a copy it made itself and must be able to read it
    // afterwards.
    for (const QString &command : { QStringLiteral("chmod 0 $0"), QStringLiteral("chown -h $(id -u) $0"), QStringLiteral("touch -cd 2001-01-01 $0"),
             QStringLiteral("perl -e 'open F, $ARGV[0]; chmod 0, *F; %1' $0").arg(mark), QStringLiteral("cp -p $0 $1/copy; chmod 600 $1/copy && cat $1/copy") }) {
        for (const bool hasNetwork : { false, true }) {
            ClosedProcess process;
            process.hasNetwork = hasNetwork;
            process.room.show(path);
            process.room.lend(lent.path());
            process.start("/bin/sh", { "-c", "PATH=/usr/bin:/bin; " + command, path, lent.path() });
            ASSERT_TRUE(process.waitForFinished());
            // The commands have to end well although the file must not change, so a refusal that a
            // tool notices fails the test, too.
            EXPECT_EQ(0, process.exitCode()) << command.toStdString();
            ASSERT_EQ(0, ::fstat(file.handle(), &after));
            EXPECT_TRUE(before.st_ctim.tv_sec == after.st_ctim.tv_sec && before.st_ctim.tv_nsec == after.st_ctim.tv_nsec) << command.toStdString();
        }
    }
}

/// Who reads or writes that next would follow a link.
TEST(ClosedRoom, leavesNothingBesideItsResult)
{
    const QTemporaryDir results;
    ClosedProcess process;
    process.setStandardOutputFile(results.filePath("0"));
    // The semicolons let the shell go on after ln and rm have failed. Its output is open already,
    // so echo can write there though the folder isn't lent.
    process.start("/bin/sh", { "-c", "ln -s /etc/passwd $0/1; rm -f $0/0; echo sound", results.path() });
    ASSERT_TRUE(process.waitForFinished());
    EXPECT_EQ(QStringList { "0" }, QDir(results.path()).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot));
    EXPECT_EQ(6, QFileInfo(results.filePath("0")).size());
}

/// Older kernels can't keep him to what he is lent.
static void changeNoFiles()
{
    const QTemporaryDir home;
    const QString path = home.filePath("file");
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.write("text") == 4 && file.flush());
    struct stat before {}, after {};
    ASSERT_EQ(0, ::fstat(file.handle(), &before));
    // Of all calls of the system, each with the file itself, with its folder, and with what is open.
    const QStringList commands { "echo more > $0", "echo more >> $0", "echo new > $1/new", "exec 3<> $0", "rm -f $0", "mv $0 $1/new", "ln $0 $1/new", "ln -s $0 $1/new", "mkdir $1/new",
        "mkfifo $1/new", "chmod 0 $0", "touch -d 2001-01-01 $0", "truncate -s 0 $0", "dd if=/dev/zero of=$0 conv=notrunc", "chattr +d $0",
        "perl -e 'truncate($ARGV[0], 0)' $0", "perl -MFcntl -e 'sysopen(F, $ARGV[0], O_RDONLY | O_TRUNC)' $0", "perl -e 'open F, $ARGV[0]; truncate(F, 0); syswrite(F, 1)' $0" };
    for (const QString &command : commands) {
        ClosedProcess process;
        process.setSource(path);
        // The parentheses make a subshell: a redirection that fails after exec would end the shell
        // itself, and cat would never come. cat reads the source from standard input, so its
        // output shows that the room still works and the text is the same.
        process.start("/bin/sh", { "-c", "PATH=/usr/bin:/bin; (" + command + "); cat", path, home.path() });
        ASSERT_TRUE(process.waitForFinished());
        EXPECT_EQ("text", process.readAllStandardOutput()) << command.toStdString() << ": it still answers";
        ASSERT_EQ(0, ::fstat(file.handle(), &after));
        EXPECT_TRUE(before.st_ctim.tv_sec == after.st_ctim.tv_sec && before.st_ctim.tv_nsec == after.st_ctim.tv_nsec) << command.toStdString();
        // Finds new files and folders, which may leave the file's own change time alone.
        EXPECT_EQ(QStringList { "file" }, QDir(home.path()).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot)) << command.toStdString();
    }
}
TEST(ClosedRoom, whoIsLentNothingChangesNoFiles)
{
    // Four rounds in all: with every call, without unshare, without landlock_create_ruleset, and
    // without both, since a thread started under one filter keeps it when it sets the next.
    alsoWithoutOwnLists(changeNoFiles);
    without(SYS_landlock_create_ruleset, [] { alsoWithoutOwnLists(changeNoFiles); });
}

/// Without namespaces he would reach all that is people's.
TEST(ClosedRoom, whoHasSettledOnlyReckons)
{
    const QTemporaryDir home;
    const QByteArray file = home.filePath("file").toUtf8();
    const pid_t parent = ::getpid(), child = ::fork();
    ASSERT_LE(0, child);
    if (child == 0) {
        // Ends the child with the number of the first step that goes wrong, 4 for example when the
        // file could be opened for writing. With _exit the child doesn't run the test program's
        // own end.
        const auto end = [](int step, bool isRight) { isRight ? void() : ::_exit(step); };
        end(1, ClosedRoom::settle());
        end(2, ::fork() < 0);
        end(3, ::kill(parent, 0) < 0);
        end(4, ::open(file.constData(), O_WRONLY | O_CREAT, 0600) < 0);
        end(5, ::open("/dev/null", O_RDONLY) >= 0);
        const rlimit second { 1, 1 };
        end(6, ::prlimit(parent, RLIMIT_CPU, &second, nullptr) < 0);
        // Would take back the signal that ends him with his parent.
        end(7, ::prctl(PR_SET_PDEATHSIG, 0) < 0);
        bool isDone = false;
        // Threads have to work still, though they come from the same kind of call as fork.
        std::thread([&isDone] { isDone = true; }).join();
        end(8, isDone);
        ::_exit(0);
    }
    int status = -1;
    EXPECT_EQ(child, ::waitpid(child, &status, 0));
    EXPECT_EQ(0, WIFEXITED(status) ? WEXITSTATUS(status) : -1);
}

/// Programs that look for their own copies would run what he answers.
TEST(ClosedRoom, whoListensThereHearsNobody)
{
    const QTemporaryDir lent;
    const QString name = lent.filePath("socket");
    ClosedProcess process;
    process.room.lend(lent.path());
    // With $| set, the 1 goes out at once, after listen(), so whoever reads it knows that the
    // earlier calls are over.
    process.start("/usr/bin/perl", { "-MSocket", "-e", "socket(S, AF_UNIX, SOCK_STREAM, 0); bind(S, pack_sockaddr_un($ARGV[0])); listen(S, 5); $| = 1; print 1; sleep 60", name });
    ASSERT_TRUE(process.waitForReadyRead());
    // Perl goes on whether or not its calls work. The file proves that the name was bound, so a
    // failed connection isn't for want of it.
    EXPECT_TRUE(QFile::exists(name));
    QLocalSocket caller;
    caller.connectToServer(name);
    EXPECT_FALSE(caller.waitForConnected(1000));
    process.kill();
    process.waitForFinished();
}

static void endWithAllWhomTheyHold()
{
    const QTemporaryDir lent;
    // Used twice below, the second time in a session of its own, where a signal to the first
    // shell's group wouldn't find the child.
    const QString writes = "sh -c 'sleep 0.5; echo > " + lent.filePath("late") + "' & ";
    for (const bool isKilled : { true, false }) {
        ClosedProcess process;
        process.room.lend(lent.path());
        process.start("/bin/sh", { "-c", writes + "/usr/bin/setsid " + writes + "echo begun; " + (isKilled ? "sleep 60" : "exit") });
        ASSERT_TRUE(process.waitForReadyRead());
        if (isKilled)
            process.kill();
        EXPECT_TRUE(process.waitForFinished());
        // Twice as long as the children sleep, so one that lived on would have written by now.
        QThread::msleep(1000);
        EXPECT_FALSE(QFile::exists(lent.filePath("late"))) << isKilled;
    }
}
TEST(ClosedRoom, endsWithAllWhomItHolds) { alsoWithoutOwnLists(endWithAllWhomTheyHold); }

/// Older kernels let him reach what listens here, such as the server for scripts.
TEST(ClosedRoom, isKnownByWhoConnectsFromIt)
{
    const QTemporaryDir folder;
    QLocalServer server;
    ASSERT_TRUE(server.listen(folder.filePath("socket")));
    const QStringList connects { "/usr/bin/perl", "-MSocket", "-e", "socket(S, AF_UNIX, SOCK_STREAM, 0); connect(S, pack_sockaddr_un($ARGV[0])); sleep 60", server.fullServerName() };
    for (const bool isShut : { false, true }) {
        QProcess process;
        // Both rounds start the same program without a room. Only --no-new-privs, which can't be
        // taken back and passes to all children, makes the difference that isInside() has to see.
        process.start("/usr/bin/env", isShut ? QStringList { "/usr/bin/setpriv", "--no-new-privs" } + connects : connects);
        ASSERT_TRUE(server.waitForNewConnection(10000));
        EXPECT_EQ(isShut, ClosedRoom::isInside(server.nextPendingConnection()->socketDescriptor()));
        process.kill();
        process.waitForFinished();
    }
}
