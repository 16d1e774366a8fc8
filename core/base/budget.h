#pragma once
#include <cstdint>
#include <functional>
#include <limits>
#include <optional>

/// What one thing of a stranger's file may cost: a presentation, a slide, a picture, a chart, what a shape paints. Whoever
/// works on it takes from the budget before each piece whose number the file decides, and leaves out what isn't granted. So
/// everything is shown in time, as far as it goes, and the same file always ends at the same place.
class Budget {
public:
    /// A step is a microsecond of an ordinary machine, or a hundred bytes that stay.
    explicit Budget(int64_t steps)
        : m_left(steps)
        , m_all(steps)
    {
    }
    /// end: what takes time gets none once this thread has worked() so long, as people wait for more than this thing.
    Budget(int64_t steps, double end)
        : m_left(steps)
        , m_all(steps)
        , m_end(end)
    {
    }
    Budget(const Budget &) = delete;

    /// From that of the thing that the calling thread works on; always granted where there is none. Once it was refused,
    /// nothing more is granted.
    static bool take(int64_t steps);
    /// For a piece that may take long, whatever its size. Refused only at the end of the time, and so is all that follows.
    static bool takeTime();
    static double worked(); ///< seconds of work of the calling thread so far
    /// The calling thread waited for others, which counts as work. Answers as takeTime() does.
    static bool hasWaited(double seconds);
    static bool isSet(); ///< the calling thread works on something
    bool isSpent() const { return m_left < 0; }
    int64_t taken() const { return m_all - m_left; }

    /// While it lives, the thread works on this thing. Null: on something of the program's own, which is never cut short, as
    /// others need it, too.
    class Use {
    public:
        explicit Use(Budget *budget);
        ~Use();
        Use(const Use &) = delete;

    private:
        Budget *const m_outer;
    };

    /// What people wait for, window and all, while nothing measures it yet: all that is made while this lives has so long.
    class AtOnce;

    /// Called where the work can be interrupted: lets whoever waits for it do something else for a moment.
    static void rest();
    class Rests {
    public:
        /// For the calling thread. False gives the work up: nothing more is granted.
        explicit Rests(std::function<bool()> rest);
        ~Rests();
        Rests(const Rests &) = delete;

    private:
        const std::function<bool()> m_rest, *const m_outer;
    };

private:
    int64_t m_left;
    const int64_t m_all;
    const double m_end = std::numeric_limits<double>::infinity();
};

class Budget::AtOnce {
public:
    explicit AtOnce(double seconds);

private:
    Budget m_budget;
    std::optional<Use> m_use;
};
