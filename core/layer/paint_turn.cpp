/*
 * Splits the painting of a page into turns by recording what each visual answered. run() starts
 * again at the first answer and calls the page function, which brings its visuals to arrive();
 * those done in earlier turns get their stored answer back and are not painted again. This works
 * only if the visuals come in the same order in each turn. The offered turn, the running turn and
 * the flag of LongPass are kept per thread.
 */
#include "core/layer/paint_turn.h"

#include "core/base/budget.h"

#include <QAbstractEventDispatcher>
#include <QPointer>

#include <ctime>
#include <utility>

namespace {

thread_local PaintTurn *s_offered = nullptr;
thread_local PaintTurn *s_running = nullptr;
thread_local bool s_isLongPass = false;

double clockTime()
{
    timespec time {};
    clock_gettime(CLOCK_MONOTONIC, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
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
    m_began = clockTime();
    m_start = Budget::worked();
    PaintTurn *const outer = std::exchange(s_running, this);
    paintPage();
    s_running = outer;
    m_worked += Budget::worked() - m_start;
    if (m_isOver) {
        m_isFinished = false; // what lies on the page has a turn of its own
        LongPass::begin();
    }
}

bool PaintTurn::arrive(const std::function<bool()> &paintVisual)
{
    // With three answers stored, the first three calls of a new turn return them and the fourth
    // one paints.
    if (m_next < m_arrived.size())
        return m_arrived[m_next++];
    if (m_isOver) {
        m_isFinished = false;
        return false;
    }
    // While the visual paints, running() is null, so visuals inside it find no turn in which to
    // store answers of their own.
    PaintTurn *const outer = std::exchange(s_running, nullptr);
    m_arrived.push_back(paintVisual());
    s_running = outer;
    ++m_next;
    // Looked at only after painting, so a turn gets at least one new visual done, even one that
    // takes longer than m_length.
    m_isOver = hasWorked(m_length);
    return m_arrived.back();
}

/// In this turn. The clock of work takes as long as a small visual, and never runs ahead of that on the wall.
bool PaintTurn::hasWorked(double seconds) const
{
    return clockTime() - m_began >= seconds && Budget::worked() >= m_start + seconds;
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
    // Without a dispatcher nothing would ever clear the flag, so it stays false.
    s_isLongPass = events;
}
