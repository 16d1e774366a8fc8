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

/// 12 running, 2 shutting down, 1 ended, an event's code while it is handled.
void _zav_SetProcessStage(int stage);
int _zav_GetProcessStage();

/// Writes the guard's stack and a backtrace to a file in the user's folder when the program crashes.
void InitUseErrorReport();
/// What a crashed program still does for people's work, in a copy of the process that may fail, too. Null: nothing.
void setCrashRescue(void (*rescue)());
