#pragma once
#include <vector>

/// Where the headings of a text lie in an outline: one that skips a level lies right below the one above it, and its equals beside it.
class HeadingLevels {
public:
    /// highest: the smallest rank that any of them has; those are titles.
    explicit HeadingLevels(int highest)
        : m_highest(highest)
    {
    }
    int next(int rank)
    {
        while (!m_above.empty() && m_above.back() >= rank)
            m_above.pop_back();
        m_above.push_back(m_above.empty() ? m_highest : rank); // what comes before the first title takes its place
        return int(m_above.size()) - 1;
    }

private:
    const int m_highest;
    std::vector<int> m_above; ///< with the last one
};
