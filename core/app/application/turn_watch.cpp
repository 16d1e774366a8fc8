/*
 * Finds out what the window's thread does while it keeps events waiting. A second thread wakes
 * every 100 ms and queues a question to the event loop; while the last one is still unanswered, it
 * sends a signal instead, whose handler stores the stack of the window's thread. When the answer
 * runs at last, it logs a long wait with the stacks taken, then clears the state for the next
 * question.
 */
#include "core/app/application/turn_watch.h"

#include "core/runtime/log.h"

#include <QCoreApplication>
#include <QStringList>

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <thread>

#include <cxxabi.h>
#include <execinfo.h>
#include <pthread.h>

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto Noticed = std::chrono::milliseconds(100);
constexpr int MostStacks = 5, Depth = 40, Marked = 2; ///< the handler and the system's frame above it

struct Stack {
    std::array<void *, Depth> frames;
    int depth = 0;
};
// A fixed array, because the handler may interrupt the thread anywhere, even inside an allocation.
std::array<Stack, MostStacks> s_stacks; ///< the window's thread writes them itself
std::atomic<int> s_taken { 0 };
std::atomic<bool> s_isAsked { false };

void takeStack(int)
{
    const int index = s_taken;
    // Further signals of the same wait are ignored: five stacks cover about the first half second
    // after the question.
    if (index < MostStacks) {
        s_stacks[size_t(index)].depth = backtrace(s_stacks[size_t(index)].frames.data(), Depth);
        // Raised after the stack is written, so that the count covers finished ones.
        s_taken = index + 1;
    }
}

/// "lib/libzav.so(_ZN3fooEv+0x12) [0x…]"
QString readable(const char *frame)
{
    const QString line = QString::fromLocal8Bit(frame), name = line.section(QLatin1Char('('), 1).section(QLatin1Char('+'), 0, 0);
    int status = 0;
    char *plain = abi::__cxa_demangle(qPrintable(name), nullptr, nullptr, &status);
    // A name that can't be demangled is shown as it is. Without a name, what follows the last
    // slash remains, such as "libzav.so(+0x12) [0x…]".
    const QString shown = plain ? QString::fromLocal8Bit(plain) : name.isEmpty() ? line.section(QLatin1Char('/'), -1) : name;
    std::free(plain);
    return shown;
}

/// An event like any other: it comes as late as all of them.
void answer(Clock::time_point asked)
{
    const auto waited = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - asked);
    if (waited >= Noticed) {
        QStringList lines { QStringLiteral("%1 ms").arg(waited.count()) };
        for (int i = 0; i < s_taken; ++i) {
            const Stack &stack = s_stacks[size_t(i)];
            char **names = backtrace_symbols(stack.frames.data(), stack.depth);
            lines += QStringLiteral("  then:");
            for (int frame = Marked; names && frame < stack.depth; ++frame)
                lines += QLatin1String("    ") + readable(names[frame]);
            // The names lie in one block, so a single free is right; it also accepts null.
            std::free(names);
        }
        KxLogger::writeWarning(QStringLiteral("turn"), lines.join(QLatin1Char('\n')));
    }
    s_taken = 0;
    // Comes last: from here on the watching thread may ask again.
    s_isAsked = false;
}

/// Asks the window's thread again and again, and looks at it while it doesn't answer.
void watch(pthread_t window)
{
    for (;;) {
        std::this_thread::sleep_for(Noticed);
        // Sets the mark and tells in one step whether it was set. If a turn blocks for 350 ms
        // after the question, signals come at about 100, 200 and 300 ms.
        if (s_isAsked.exchange(true))
            pthread_kill(window, SIGURG);
        else
            QMetaObject::invokeMethod(qApp, [asked = Clock::now()] { answer(asked); }, Qt::QueuedConnection);
    }
}

}

void watchTurns()
{
    if (qEnvironmentVariableIntValue("VYN_TURNS") == 0)
        return;
    void *first[1];
    backtrace(first, 1); // loads what the handler must not load
    std::signal(SIGURG, takeStack);
    // The thread's id is taken here, on the calling thread, which is therefore the one that gets
    // watched.
    std::thread(watch, pthread_self()).detach();
}
