/*
 * Reads the memory in use from the system, and trims the heap once calls to giveMemoryBack have
 * paused.
 */
#include "core/runtime/freed_memory.h"

#include <QCoreApplication>
#include <QTimer>

#include <cstdio>

#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

int64_t usedMemory()
{
    static const int file = ::open("/proc/self/statm", O_RDONLY | O_CLOEXEC);
    char text[100] {};
    long long pages = 0; // the second number
    // The first number is read past and not counted by sscanf, hence 1 for success. If the file
    // couldn't be opened, pread fails and the answer is 0.
    const bool isKnown = ::pread(file, text, sizeof text - 1, 0) > 0 && std::sscanf(text, "%*d %lld", &pages) == 1;
    return isKnown ? pages * sysconf(_SC_PAGESIZE) : 0;
}

void giveMemoryBack()
{
    constexpr int Calm = 1000; // ms
    static QTimer *timer = nullptr; // dies with the program's events
    if (!QCoreApplication::instance())
        return;
    if (!timer) {
        timer = new QTimer(QCoreApplication::instance());
        timer->setSingleShot(true);
        QObject::connect(timer, &QObject::destroyed, [] { timer = nullptr; });
        QObject::connect(timer, &QTimer::timeout, [] { malloc_trim(0); });
    }
    // Starting a running timer begins its wait anew: calls at 0 and 600 ms lead to one trim at
    // about 1600 ms.
    timer->start(Calm);
}
