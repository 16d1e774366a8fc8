#include "core/runtime/freed_memory.h"

#include <QCoreApplication>
#include <QTimer>

#include <malloc.h>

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
    timer->start(Calm);
}
