/*
 * Keeps a stack of functions behind a mutex; runAll() takes them from the back until none is left.
 */
#include "core/runtime/at_exit.h"

#include <QMutex>

#include <vector>

namespace {
struct Steps {
    QMutex mutex;
    std::vector<std::function<void()>> list;
};
Steps &steps()
{
    static auto *all = new Steps;
    return *all;
}
}

void KAtExit::registerBeforeExit(std::function<void()> function)
{
    QMutexLocker lock(&steps().mutex);
    steps().list.push_back(std::move(function));
}

void KAtExit::runAll()
{
    // Steps may register more while they run.
    for (;;) {
        QMutexLocker lock(&steps().mutex);
        if (steps().list.empty())
            return;
        const auto step = std::move(steps().list.back());
        steps().list.pop_back();
        // A step that registers another locks this mutex again, which would wait forever if it
        // were still held.
        lock.unlock();
        step();
    }
}
