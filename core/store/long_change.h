#pragma once
#include <QString>

#include <functional>

/// Whoever changes many things within one step calls it between two of them: the window may paint, and after a moment people can
/// cancel. False when they did. Who fails then is taken back with all that the step did.
bool goOnChanging();

/// There are breaks only while somebody allows them, who knows that everything is whole wherever goOnChanging() is called below.
class BreaksAllowed {
public:
    explicit BreaksAllowed(bool allowed);
    ~BreaksAllowed();
    BreaksAllowed(const BreaksAllowed &) = delete;

private:
    const bool m_outer;
};

/// What goOnChanging does in this thread while it lives. Called in there, it asks the next outer one.
class ChangeBreaks {
public:
    explicit ChangeBreaks(std::function<bool()> breathe);
    ~ChangeBreaks();
    ChangeBreaks(const ChangeBreaks &) = delete;

private:
    friend bool goOnChanging();
    const std::function<bool()> m_breathe;
    ChangeBreaks *const m_outer;
};

/// Empty while no KTransToolGuard holds the outermost transaction.
QString nameOfOpenStep();
