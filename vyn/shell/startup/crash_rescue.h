#pragma once

/// While it lives, a crash leaves backups of all work. So does a display or a session manager that goes before the program does.
class CrashRescue {
public:
    CrashRescue();
    ~CrashRescue();
    CrashRescue(const CrashRescue &) = delete;
};
