/*
 * Keeps for each thread the budget its work draws on, the callback that may interrupt it and the
 * seconds it waited. Use and Rests install theirs and put the previous one back when destroyed, so
 * they nest and must end in reverse order.
 */
#include "core/base/budget.h"

#include <cmath>
#include <ctime>
#include <utility>

static thread_local Budget *s_current = nullptr;
static thread_local const std::function<bool()> *s_rest = nullptr;
static thread_local double s_waited = 0; // seconds

bool Budget::take(int64_t steps)
{
    if (!s_current)
        return true;
    int64_t &left = s_current->m_left;
    // Compared before subtracting, so huge requests can't overflow. At -1 even a request for 0
    // steps is refused.
    left = left < steps ? -1 : left - steps;
    return left >= 0;
}

bool Budget::takeTime()
{
    const bool isLate = s_current && std::isfinite(s_current->m_end) && worked() > s_current->m_end;
    return !isLate || take(std::numeric_limits<int64_t>::max());
}

double Budget::worked()
{
    timespec time {};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    // The thread's CPU clock stands still while it is blocked, so waiting is added separately.
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9 + s_waited;
}

bool Budget::hasWaited(double seconds)
{
    s_waited += seconds;
    return takeTime();
}

bool Budget::isSet()
{
    return s_current;
}

Budget::Use::Use(Budget *budget)
    : m_outer(std::exchange(s_current, budget))
{
}

Budget::Use::~Use()
{
    s_current = m_outer;
}

void Budget::rest()
{
    if (!s_rest)
        return;
    // Cleared during the callback, so that it can't interrupt itself or spend the budget of the
    // interrupted work.
    const std::function<bool()> *const rest = std::exchange(s_rest, nullptr);
    Budget *const work = std::exchange(s_current, nullptr);
    const bool goesOn = (*rest)();
    s_current = work;
    s_rest = rest;
    if (!goesOn && work)
        work->m_left = -1;
}

Budget::Rests::Rests(std::function<bool()> rest)
    : m_rest(std::move(rest))
    , m_outer(std::exchange(s_rest, &m_rest))
{
}

Budget::Rests::~Rests()
{
    s_rest = m_outer;
}

Budget::AtOnce::AtOnce(double seconds)
    : m_budget(int64_t(seconds * 1e6), worked() + seconds)
{
    // A budget already in force stays in charge.
    if (!isSet())
        m_use.emplace(&m_budget);
}
