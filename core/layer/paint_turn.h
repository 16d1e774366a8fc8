#pragma once
#include <functional>
#include <limits>
#include <vector>

/// A long page is painted over several turns, so that its window answers in between. Each turn goes on over the picture
/// that the one before left, so nothing may change meanwhile: then the page begins anew.
class PaintTurn {
public:
    static constexpr double TimeForPage = 8, Endless = std::numeric_limits<double>::infinity();
    static constexpr double TimeAtOnce = 4; ///< where the window answers only when all is painted
    static constexpr double TimeForTools = 0.5; ///< for what follows the pointer

    /// seconds: of work in each turn; forPage: in all of them, after which what is left shows as frames. People wait for it.
    explicit PaintTurn(double seconds = 0.15, double forPage = TimeForPage)
        : m_length(seconds)
        , m_forPage(forPage)
    {
    }

    /// What a widget offers while it lets others paint: they may leave off, and are asked again soon.
    class Offer {
    public:
        explicit Offer(PaintTurn *turn);
        ~Offer();
        Offer(const Offer &) = delete;
        Offer &operator=(const Offer &) = delete;

    private:
        PaintTurn *const m_outer;
    };
    /// Null: all is to be painted at once.
    static PaintTurn *offered();

    /// Paints the visuals that follow, until the turn is over.
    void run(const std::function<void()> &paintPage);
    bool isFirst() const { return m_arrived.empty(); }
    bool isFinished() const { return m_isFinished; }

    /// Null: no turn runs, or it is inside of a visual, which is painted whole.
    static PaintTurn *running();
    /// Paints a visual that has its turn. Answers whether those in it come next.
    bool arrive(const std::function<bool()> &paintVisual);
    /// When the page will have had all its time, by Budget::worked().
    double end() const { return m_start + m_forPage - m_worked; }
    bool isLate() const { return hasWorked(m_forPage - m_worked); }

private:
    bool hasWorked(double seconds) const;

    const double m_length; ///< of work: by the clock, a busy machine would show common pages in pieces
    const double m_forPage;
    std::vector<bool> m_arrived; ///< at the visuals so far, in order: what they answered
    size_t m_next = 0;
    double m_began = 0; ///< by the clock
    double m_start = 0, m_worked = 0; ///< m_worked: in the turns before
    bool m_isOver = false, m_isFinished = true;
};

/// The event loop looks for what people do between its passes. When one has had a long turn, other work that comes in turns waits
/// for the next: together they would be felt as one wait.
class LongPass {
public:
    static bool isNow();
    static void begin(); ///< until the event loop comes round
};
