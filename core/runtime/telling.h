#pragma once
// Functions that others wrote hear of what happens in the middle of it, and may do anything there. What would take the ground
// from below the work that tells them waits until that is over.
#include <functional>

/// Lives while such a function runs.
struct Telling {
    Telling();
    ~Telling();
    Telling(const Telling &) = delete;

private:
    const int m_outer;
};

/// A number for what is being told now; 0 for nothing.
int currentTelling();

/// False when nobody is being told of anything: then the caller acts himself, at once. Else it is kept.
bool waitsForTelling(std::function<void()> act);
/// For whoever called into the program from outside: what was kept meanwhile happens now. Otherwise it does when events go on.
void actAfterTelling();
