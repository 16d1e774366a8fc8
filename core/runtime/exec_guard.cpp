/*
 * Keeps short notes on what the program is doing and, when it crashes, writes them with the call
 * stack to a report and to standard error. Normal code fills the notes through the guard, the
 * stage and the event functions. InitUseErrorReport() prepares everything the handler needs and
 * then installs it, because little may be called after a crash. If setCrashRescue() has set a
 * function, a forked copy of the process runs it on its own stack, after a crash or when
 * rescueWork() asks.
 */
#include "core/runtime/exec_guard.h"
#include "core/runtime/dirs.h"
#include "core/runtime/exit_operations.h"

#include <cerrno>
#include <csignal>
#include <cstring>

#include <execinfo.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>

namespace {

// Only plain memory: the crash handler reads it when nothing else can be trusted any more.
constexpr int DeepestStack = 32, LongestName = 64;
char s_stack[DeepestStack][LongestName];
constexpr int MostWorks = 16, LongestTitle = 160;
// A place is free when its first byte is zero.
char s_works[MostWorks][LongestTitle];
std::atomic<int> s_depth { 0 };
std::atomic<int> s_stage { 0 };
uint32_t s_events[RecentEventCount];
// Where the next type goes. Once the ring is full, this is also the oldest one.
int s_nextEvent = 0;
char s_reportPath[1024];
char s_version[32];

constexpr int kCrashSignals[] = { SIGSEGV, SIGABRT, SIGFPE, SIGILL, SIGBUS, StopSignal };

// Set only when the context below is ready, so that a function here means rescue() can run.
std::atomic<void (*)()> s_rescue { nullptr };
ucontext_t s_rescuer; ///< with a stack of its own: that of the handler is small, the crashed one may be full
constexpr size_t Reserve = 256 << 20;
void *s_reserve = MAP_FAILED; ///< for the copy of a program that ran out of memory; takes none while nobody writes there

/// The copy of the process has only this thread. What others held stays locked for ever, so its time is limited.
void rescue()
{
    constexpr unsigned Patience = 20; ///< seconds
    // Unlike fork(), it runs no handlers that libraries have registered, which might wait for a
    // lock held at the crash.
    const pid_t copy = ::_Fork();
    // The default actions come back so that a crash in the copy just ends it, without another
    // report or another copy. The alarm ends it as well if it gets stuck, and needs its signal
    // unblocked for that.
    if (copy == 0) {
        for (const int number : kCrashSignals)
            ::signal(number, SIG_DFL);
        ::signal(SIGALRM, SIG_DFL);
        sigset_t all;
        ::sigfillset(&all);
        ::sigprocmask(SIG_UNBLOCK, &all, nullptr);
        ::alarm(Patience);
        // Gives the copy 256 MB of address space to work with, where a limit had been reached.
        if (s_reserve != MAP_FAILED)
            ::munmap(s_reserve, Reserve);
        ::setcontext(&s_rescuer);
    }
    // Waits until the copy is gone; other signals may interrupt that. If no copy could be made,
    // there is nothing to wait for.
    while (copy > 0 && ::waitpid(copy, nullptr, 0) < 0 && errno == EINTR) { }
}

/// Calls nothing that takes a lock or memory.
void onCrash(int number)
{
    const int file = ::open(s_reportPath, O_WRONLY | O_CREAT | O_TRUNC, 0600);
    // If the file can't be opened, the report still goes to standard error.
    const int targets[] = { file, STDERR_FILENO };
    void *frames[64];
    const int count = ::backtrace(frames, 64);
    for (const int target : targets) {
        if (target < 0)
            continue;
        char line[] = "crash, signal 00\n";
        // The two zeros of the text are at 14 and 15: signal 6 becomes "06", 11 becomes "11".
        line[14] = char('0' + number / 10);
        line[15] = char('0' + number % 10);
        writeToReport(target, line);
        writeToReport(target, "  of version ");
        writeToReport(target, s_version);
        writeToReport(target, "\n");
        // The innermost comes first. The depth may be more than the names kept, hence the limit.
        for (int i = std::min(s_depth.load(), DeepestStack) - 1; i >= 0; --i) {
            writeToReport(target, "  during ");
            writeToReport(target, s_stack[i]);
            writeToReport(target, "\n");
        }
        for (const char *work : s_works) {
            if (*work) {
                writeToReport(target, "  beside ");
                writeToReport(target, work);
                writeToReport(target, "\n");
            }
        }
        writeOpenOperations(target);
        writeToReport(target, "  at stage ");
        writeToReport(target, s_stage);
        writeToReport(target, " after events");
        uint32_t events[RecentEventCount];
        recentEventTypes(events);
        for (const uint32_t type : events) {
            writeToReport(target, " ");
            writeToReport(target, int(type));
        }
        writeToReport(target, "\n");
        ::backtrace_symbols_fd(frames, count, target);
    }
    if (file >= 0)
        ::close(file);
    // Comes after the report is written and closed, so a failed rescue doesn't cost it.
    if (s_rescue)
        rescue();
    // The default action was put back when this handler began.
    ::raise(number);
}

}

QString crashFolder()
{
    return zrt::dirs::userData() + QLatin1String("/crash");
}

KExceptExecGuard *_zav_GetExceptExecGuard()
{
    static KExceptExecGuard guard;
    return &guard;
}

void KExceptExecGuard::begin(const char *kind, const char *name)
{
    // Counts even when there is no room for the name, so that each end() still matches its
    // begin().
    const int place = s_depth++;
    if (place >= DeepestStack)
        return;
    char *entry = s_stack[place];
    const size_t used = std::min(strlen(kind ? kind : ""), size_t(LongestName / 2));
    memcpy(entry, kind ? kind : "", used);
    entry[used] = ' ';
    // Leaves room for the space and the final zero: after a kind of 32 bytes, 30 of the name fit,
    // and 32 + 1 + 30 + 1 is 64.
    const size_t rest = std::min(strlen(name ? name : ""), LongestName - used - 2);
    memcpy(entry + used + 1, name ? name : "", rest);
    entry[used + 1 + rest] = 0;
}

void KExceptExecGuard::end()
{
    if (s_depth > 0)
        --s_depth;
}

// Gives the place to hand to forgetWork() later, or -1 if all 16 are taken; the work then goes on
// without a note. Longer titles are cut.
int KExceptExecGuard::noteWork(const char *title)
{
    for (int i = 0; i < MostWorks; ++i) {
        if (!*s_works[i]) {
            qstrncpy(s_works[i], title, LongestTitle);
            return i;
        }
    }
    return -1;
}

void KExceptExecGuard::forgetWork(int note)
{
    // Takes the -1 of a full list, too. Clearing the first byte frees the place.
    if (note >= 0)
        *s_works[note] = 0;
}

void noteEventType(uint16_t type)
{
    s_events[s_nextEvent] = type;
    s_nextEvent = (s_nextEvent + 1) % RecentEventCount;
}

void recentEventTypes(uint32_t (&types)[RecentEventCount])
{
    // From the oldest to the newest. Places not used yet give 0.
    for (int i = 0; i < RecentEventCount; ++i)
        types[i] = s_events[(s_nextEvent + i) % RecentEventCount];
}

void _zav_SetProcessStage(int stage)
{
    s_stage = stage;
}

int _zav_GetProcessStage()
{
    return s_stage;
}

// Takes effect only from StageRunning: with 1200 set, an inner scope of 1300 finds another stage,
// keeps 0 and changes nothing at either end.
ProcessStageScope::ProcessStageScope(uint32_t code)
    : m_code(code >= 1000 && code <= 65535 && _zav_GetProcessStage() == StageRunning ? int(code) : 0)
{
    if (m_code)
        _zav_SetProcessStage(m_code);
}

ProcessStageScope::~ProcessStageScope()
{
    // If somebody has set another stage meanwhile, that one stays.
    if (m_code && _zav_GetProcessStage() == m_code)
        _zav_SetProcessStage(StageRunning);
}

void InitUseErrorReport()
{
    const QString folder = crashFolder();
    QDir().mkpath(folder);
    // The path is made now, as building strings takes memory. The process number keeps programs
    // that run side by side apart.
    const QByteArray path = QFile::encodeName(folder + QStringLiteral("/%1.txt").arg(::getpid()));
    qstrncpy(s_reportPath, path.constData(), sizeof s_reportPath);
    qstrncpy(s_version, zrt::info::version().toUtf8().constData(), sizeof s_version);
    // The first call loads a library, which a crashed program can't.
    void *frame[1];
    ::backtrace(frame, 1);

    // A handler can't run on a stack that has overflowed. The system keeps this setting by thread,
    // so it serves the one that calls this.
    static char stack[64 * 1024];
    stack_t alternate {};
    alternate.ss_sp = stack;
    alternate.ss_size = sizeof stack;
    ::sigaltstack(&alternate, nullptr);
    struct sigaction action {};
    action.sa_handler = onCrash;
    // The action is reset on entry and the signal isn't blocked, so the raise() at the end of the
    // handler ends the process with the true signal.
    action.sa_flags = SA_ONSTACK | int(SA_RESETHAND) | SA_NODEFER;
    for (const int number : kCrashSignals)
        ::sigaction(number, &action, nullptr);
}

void setCrashRescue(void (*rescue)())
{
    constexpr size_t StackSize = 8 << 20;
    // Stack and context are made once and kept. If that fails, the function set before stays. Null
    // switches the rescue off.
    if (rescue && !s_rescuer.uc_stack.ss_sp) {
        void *stack = ::mmap(nullptr, StackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK | MAP_NORESERVE, -1, 0);
        if (stack == MAP_FAILED || ::getcontext(&s_rescuer) != 0)
            return;
        s_reserve = ::mmap(nullptr, Reserve, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        s_rescuer.uc_stack.ss_sp = stack;
        s_rescuer.uc_stack.ss_size = StackSize;
        ::makecontext(&s_rescuer, [] {
            // Looked up when it runs, so a function set later is used with the same context.
            // _exit() then skips the cleaning up that belongs to the real process.
            s_rescue.load()();
            ::_exit(0);
        }, 0);
    }
    s_rescue = rescue;
}

// For a program that hasn't crashed: it waits for the copy and then goes on.
void rescueWork()
{
    if (s_rescue)
        rescue();
}
