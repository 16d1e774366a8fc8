#include "core/layer/paint_turn.h"

#include <QAbstractEventDispatcher>
#include <QPointer>

#include <ctime>
#include <utility>

namespace {

thread_local PaintTurn *s_offered = nullptr;
thread_local PaintTurn *s_running = nullptr;
thread_local bool s_isLongPass = false;

double seconds(clockid_t clock)
{
    timespec time {};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

double workOfThread()
{
    return seconds(CLOCK_THREAD_CPUTIME_ID);
}

}

PaintTurn::Offer::Offer(PaintTurn *turn)
    : m_outer(std::exchange(s_offered, turn))
{
    turn->m_isFinished = true; // unless somebody leaves off
}

PaintTurn::Offer::~Offer()
{
    s_offered = m_outer;
}

PaintTurn *PaintTurn::offered()
{
    return s_offered;
}

PaintTurn *PaintTurn::running()
{
    return s_running;
}

void PaintTurn::run(const std::function<void()> &paintPage)
{
    m_next = 0;
    m_isOver = false;
    m_isFinished = true;
    m_start = seconds(CLOCK_MONOTONIC);
    m_end = workOfThread() + m_length;
    PaintTurn *const outer = std::exchange(s_running, this);
    paintPage();
    s_running = outer;
    if (m_isOver)
        LongPass::begin();
}

bool PaintTurn::arrive(const std::function<bool()> &paintVisual)
{
    if (m_next < m_arrived.size())
        return m_arrived[m_next++];
    if (m_isOver) {
        m_isFinished = false;
        return false;
    }
    PaintTurn *const outer = std::exchange(s_running, nullptr);
    m_arrived.push_back(paintVisual());
    s_running = outer;
    ++m_next;
    // The clock of work takes as long as a small visual, and never runs ahead of that on the wall.
    m_isOver = seconds(CLOCK_MONOTONIC) - m_start >= m_length && workOfThread() >= m_end;
    return m_arrived.back();
}

bool LongPass::isNow()
{
    return s_isLongPass;
}

void LongPass::begin()
{
    QAbstractEventDispatcher *events = QAbstractEventDispatcher::instance();
    static thread_local QPointer<QAbstractEventDispatcher> heard;
    if (events && heard != events)
        QObject::connect(events, &QAbstractEventDispatcher::awake, [] { s_isLongPass = false; });
    heard = events;
    s_isLongPass = events;
}
