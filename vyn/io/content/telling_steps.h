#pragma once
#include <functional>
#include <iterator>
#include <utility>
#include <vector>

/// What is left to tell, in order. The window answers between two steps, so whatever a page may have hundreds of gets a step for each.
class TellingSteps {
public:
    /// Comes after what the running step has added so far, and before all that waited already.
    void add(std::function<void()> tell) { m_added.push_back(std::move(tell)); }
    /// Runs the next one. False when none is left.
    bool next()
    {
        m_waiting.insert(m_waiting.end(), std::make_move_iterator(m_added.rbegin()), std::make_move_iterator(m_added.rend()));
        m_added.clear();
        if (m_waiting.empty())
            return false;
        const std::function<void()> tell = std::move(m_waiting.back());
        m_waiting.pop_back();
        tell();
        return !m_waiting.empty() || !m_added.empty();
    }

private:
    std::vector<std::function<void()>> m_added, m_waiting; ///< m_waiting: the next one last
};
