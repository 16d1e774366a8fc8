#include "core/app/application/turn_watch.h"

#include "core/runtime/log.h"

#include <QAbstractEventDispatcher>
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

constexpr qint64 Noticed = 100; ///< milliseconds
constexpr int MostStacks = 5, Depth = 40, Marked = 2; ///< the handler and the system's frame above it

struct Stack {
    std::array<void *, Depth> frames;
    int depth = 0;
};
std::array<Stack, MostStacks> s_stacks; ///< of this turn; the window's thread writes them itself
std::atomic<int> s_taken { 0 };
std::atomic<qint64> s_began { -1 }; ///< -1: it waits for events

qint64 now()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

void takeStack(int)
{
    const int index = s_taken;
    if (index < MostStacks) {
        s_stacks[size_t(index)].depth = backtrace(s_stacks[size_t(index)].frames.data(), Depth);
        s_taken = index + 1;
    }
}

/// "lib/libzav.so(_ZN3fooEv+0x12) [0x…]"
QString readable(const char *frame)
{
    const QString line = QString::fromLocal8Bit(frame), name = line.section(QLatin1Char('('), 1).section(QLatin1Char('+'), 0, 0);
    int status = 0;
    char *plain = abi::__cxa_demangle(qPrintable(name), nullptr, nullptr, &status);
    const QString shown = plain ? QString::fromLocal8Bit(plain) : name.isEmpty() ? line.section(QLatin1Char('/'), -1) : name;
    std::free(plain);
    return shown;
}

void endTurn()
{
    const qint64 began = s_began.exchange(-1), length = began < 0 ? 0 : now() - began;
    if (length >= Noticed) {
        QStringList lines { QStringLiteral("%1 ms").arg(length) };
        for (int i = 0; i < s_taken; ++i) {
            const Stack &stack = s_stacks[size_t(i)];
            char **names = backtrace_symbols(stack.frames.data(), stack.depth);
            lines += QStringLiteral("  then:");
            for (int frame = Marked; names && frame < stack.depth; ++frame)
                lines += QLatin1String("    ") + readable(names[frame]);
            std::free(names);
        }
        KxLogger::writeWarning(QStringLiteral("turn:"), lines.join(QLatin1Char('\n')));
    }
    s_taken = 0;
}

/// Looks at the window's thread while it is busy.
void watch(pthread_t window)
{
    constexpr auto Pause = std::chrono::milliseconds(Noticed);
    for (;;) {
        std::this_thread::sleep_for(Pause);
        const qint64 began = s_began;
        if (began >= 0 && now() - began >= Noticed)
            pthread_kill(window, SIGURG);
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
    const QAbstractEventDispatcher *events = QAbstractEventDispatcher::instance();
    QObject::connect(events, &QAbstractEventDispatcher::aboutToBlock, events, endTurn);
    QObject::connect(events, &QAbstractEventDispatcher::awake, events, [] {
        endTurn();
        s_began = now();
    });
    std::thread(watch, pthread_self()).detach();
}
