/*
 * Keeps the innermost breaks and the permission for them per thread. Both guards save the former
 * value and put it back, so they must end in reverse order of their creation.
 */
#include "core/store/long_change.h"

#include <utility>

static thread_local ChangeBreaks *s_breaks = nullptr;
static thread_local bool s_isAllowed = false;

bool goOnChanging()
{
    if (!s_breaks || !s_isAllowed)
        return true;
    // Unlinked during the callback, which could otherwise call itself without end.
    ChangeBreaks *const breaks = std::exchange(s_breaks, s_breaks->m_outer);
    const bool goesOn = breaks->m_breathe();
    s_breaks = breaks;
    return goesOn;
}

BreaksAllowed::BreaksAllowed(bool allowed)
    : m_outer(std::exchange(s_isAllowed, allowed))
{
}

BreaksAllowed::~BreaksAllowed()
{
    s_isAllowed = m_outer;
}

ChangeBreaks::ChangeBreaks(std::function<bool()> breathe)
    : m_breathe(std::move(breathe))
    , m_outer(std::exchange(s_breaks, this))
{
}

ChangeBreaks::~ChangeBreaks()
{
    s_breaks = m_outer;
}
