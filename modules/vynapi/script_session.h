#pragma once
#include <cstdint>
#include <vector>

class KVPresentation;
struct IUnknown;
struct VARIANT;

namespace script {

/// Nobody is asked or told anything while this lives: what goes wrong is the script's business.
class QuietProgram {
public:
    QuietProgram();
    ~QuietProgram();
    QuietProgram(const QuietProgram &) = delete;
    static bool isQuiet() { return s_alive > 0; }

private:
    static int s_alive;
    int32_t m_alerts = 0; ///< as they were
};

/// Scripts close what they have opened. Presentations that people had open before are only lent to them.
class Loan {
public:
    /// Before a member of the object is called, or set to a value.
    Loan(IUnknown *object, const char *member, const VARIANT *value);
    /// Closing gives it back, and nothing else is to do. Nor can it be called saved: people are asked when they close it.
    bool isOver() const { return m_isOver; }
    /// What the call has opened.
    void begin(IUnknown *presentation) const;

private:
    bool m_opens = false, m_isOver = false;
    std::vector<KVPresentation *> m_before;
};

/// Commits what scripts have begun and not ended: until then, nobody could undo anything.
void commitOpenSteps();

/// People go on while files are read and written; the next line of a script wants them.
void waitForFiles();

/// The frames of closed windows wait for the program's next turn, which a long script never gives it.
void removeClosedFrames();

/// While another program's step is open, people can't edit there: their changes would go into it, or back with it.
void keepPeopleOut();

}
