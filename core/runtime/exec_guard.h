#pragma once
// Attributes a crash to what was running: a stack of names in static memory, and counts that outlive the process.
#include "core/base/types.h"

struct KExceptExecGuard {
    void begin(const char *kind, const char *name);
    void end();
    void close() { }
    /// Work that goes on beside the stack. The answer is for forgetWork; -1 when there are too many.
    int noteWork(const char *title);
    void forgetWork(int note);
};
/// Never null.
KExceptExecGuard *_zav_GetExceptExecGuard();

/// What the application object heard last, by the types of the events: a crash report tells them, too.
constexpr int RecentEventCount = 10;
void noteEventType(uint16_t type);
/// The oldest first; 0 where there were fewer.
void recentEventTypes(uint32_t (&types)[RecentEventCount]);

class KExceptExecScope {
public:
    KExceptExecScope(const char *kind, const char *name) { _zav_GetExceptExecGuard()->begin(kind, name); }
    ~KExceptExecScope() { _zav_GetExceptExecGuard()->end(); }
    KExceptExecScope(const KExceptExecScope &) = delete;
};

/// Operations that are open when the program crashes stand in its report, which the next run tells the user about.
class KExceptExitOpChecker {
public:
    static KExceptExitOpChecker *getInstance();

    void EnterOp(int operation, const char *sub, const char *information, int = 0);
    void LeaveOp(int operation, const char *sub, bool = false);
    /// The program ends as it should.
    void CleanWhenExit();

private:
    KExceptExitOpChecker() = default;
};

/// Or the code of a command or event while it is handled.
enum ProcessStage { StageEnded = 1, StageShuttingDown = 2, StageRunning = 12 };
void _zav_SetProcessStage(int stage);
int _zav_GetProcessStage();

/// Notes what is handled, if nothing else is at the moment.
class ProcessStageScope {
public:
    explicit ProcessStageScope(uint32_t code);
    ~ProcessStageScope();
    ProcessStageScope(const ProcessStageScope &) = delete;

private:
    const int m_code; ///< 0: nothing noted
};

/// Writes the guard's stack and a backtrace to a file in the user's folder when the program crashes.
void InitUseErrorReport();
/// What a crashed program still does for people's work, in a copy of the process that may fail, too. Null: nothing.
void setCrashRescue(void (*rescue)());
/// The same for a program that hangs: called in a copy of it.
void rescueWork();
