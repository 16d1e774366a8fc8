/*
 * Checks that work too large to fit together takes turns, and that a wait ends once the waiting
 * thread's time budget is spent.
 */
#include "core/base/memory_turn.h"

#include "core/base/budget.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

TEST(MemoryTurn, largeWorkNeverRunsTogether)
{
    constexpr int64_t Large = 400 << 20;
    std::atomic<int> now { 0 }, most { 0 };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            // The second turn takes nothing, since this thread already has one; otherwise it would
            // wait for its own 400 MiB.
            const MemoryTurn turn(Large), partOfIt(Large);
            const int together = ++now;
            most = std::max(int(most), together);
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            --now;
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(1, most);
}

// Shows stood still for half a minute while panes read the same pictures.
TEST(MemoryTurn, waitingCountsForWhoeverPaintsInTime)
{
    constexpr int64_t Large = 400 << 20;
    const MemoryTurn held(Large);
    // Needs a thread of its own: the one that has `held` would pass without waiting.
    std::thread([] {
        Budget budget(1000, Budget::worked() + 0.1);
        const Budget::Use measured(&budget);
        EXPECT_FALSE(MemoryTurn(Large).hasCome());
        EXPECT_TRUE(budget.isSpent());
    }).join();
}
