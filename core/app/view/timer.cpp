/*
 * Gives each core timer id a Qt timer and a running stopwatch. The core starts and stops clocks
 * through ITimerClock; timerEvent() finds the id of a Qt timer, and expire() tells the sink how
 * many milliseconds have passed since it was last told.
 */
#include "core/app/view/timer.h"

#include "core/layer/command.h"
#include "core/layer/input.h"

#include <QTimerEvent>
#include <QWidget>

KxTimer::KxTimer(ITimer *timer, QWidget *parent)
    : QObject(parent)
    , m_timer(timer)
{
    if (m_timer)
        m_timer->setClock(this);
}

KxTimer::~KxTimer()
{
    if (m_timer)
        m_timer->setClock(nullptr);
}

bool KxTimer::startClock(ITimer *timer, int id, int milliseconds)
{
    return timerStartTimerNotify(timer, { id, milliseconds });
}

bool KxTimer::timerStartTimerNotify(ITimer *, const Record &record)
{
    const int qtId = startTimer(qMax(0, record.milliseconds));
    if (!qtId)
        return false;
    Clock &clock = m_clocks[record.id];
    clock.qtId = qtId;
    clock.since.start();
    clock.told = 0;
    return true;
}

void KxTimer::stopClock(ITimer *, int id)
{
    if (m_clocks.contains(id))
        killTimer(m_clocks.take(id).qtId);
}

void KxTimer::expire(int id)
{
    // With 33 ms elapsed and 16 told, 17 are passed on and told becomes 33. An id without a clock
    // reports 0.
    const auto clock = m_clocks.find(id);
    // Started anew each time, it would lose parts of milliseconds, and shows would fall behind their music.
    const qint64 passed = clock != m_clocks.end() ? clock->since.elapsed() - clock->told : 0;
    if (passed)
        clock->told += passed;
    if (m_sink)
        m_sink->OnEvent(TimerExpired, id, ZVALUE(passed));
}

void KxTimer::timerEvent(QTimerEvent *event)
{
    for (auto it = m_clocks.cbegin(); it != m_clocks.cend(); ++it) {
        if (it->qtId == event->timerId()) {
            // The sink may start or stop clocks here, which can invalidate the iterator, so the
            // loop must not go on.
            expire(it.key());
            return;
        }
    }
}
