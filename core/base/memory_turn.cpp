#include "core/base/memory_turn.h"

#include "core/base/budget.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

static std::mutex s_lock;
static std::condition_variable s_isFree;
static int64_t s_taken = 0;
static thread_local bool s_hasTurn = false; // what is part of the work waits no more: others might wait for it

MemoryTurn::MemoryTurn(int64_t bytes)
    : m_bytes(s_hasTurn ? 0 : bytes)
{
    constexpr int64_t Most = 640 << 20;
    constexpr std::chrono::milliseconds Moment(50);
    constexpr int Longest = 200; // moments: nobody waits for ever, whatever the others wait for
    if (!m_bytes)
        return;
    std::unique_lock lock(s_lock);
    for (int i = 0; i < Longest && m_hasCome && s_taken && s_taken + m_bytes > Most; ++i) {
        const auto began = std::chrono::steady_clock::now();
        s_isFree.wait_for(lock, Moment);
        m_hasCome = Budget::hasWaited(std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count());
    }
    if (!m_hasCome)
        m_bytes = 0;
    s_taken += m_bytes;
    s_hasTurn = m_bytes;
}

MemoryTurn::~MemoryTurn()
{
    if (!m_bytes)
        return;
    s_hasTurn = false;
    const std::lock_guard lock(s_lock);
    s_taken -= m_bytes;
    s_isFree.notify_all();
}
