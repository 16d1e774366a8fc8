#pragma once
// Logs and performance marks. VYN_LOG names a file for the operation log, VYN_PERF=1 switches the marks on.
#include "core/base/types.h"

#include <QString>

struct KxLogger {
    /// What the user did; flush writes it to the disk at once.
    static void writeOperation(const void *sender, const QString &text, bool flush = false);
    static void writeInfo(const QString &category, const QString &text);
    static void writeWarning(const QString &category, const QString &text);
};

namespace zrt {
/// Something the user should know about though the program goes on: names the file and says what is safe.
/// Told once for each text. Before the application shows such messages they go to the error output.
void reportProblem(const QString &message);
using ProblemObserver = void (*)(const QString &message);
/// Is called with what was reported before, too; null at the end of the program.
void setProblemObserver(ProblemObserver observer);
}

struct PerfProxy {
    static bool g_perfToolEnabled;

    static void PerfLogBegin(const char *name);
    static void PerfLogEnd(const char *name);
    static void PerfStubBegin(const char *name, int = 255)
    {
        if (g_perfToolEnabled)
            PerfLogBegin(name);
    }
    static void PerfStubEnd(const char *name, int = 255)
    {
        if (g_perfToolEnabled)
            PerfLogEnd(name);
    }

    /// Measures a scope.
    class KEnvState {
    public:
        explicit KEnvState(const char *name, const char * = nullptr) : m_name(name) { PerfStubBegin(m_name); }
        ~KEnvState() { PerfStubEnd(m_name); }
        KEnvState(const KEnvState &) = delete;

    private:
        const char *m_name;
    };
};

/// One line about a file that could not be read or written.
void _zav_CollectIOErrorData(int result, int error, const WCHAR *path, const char *program, const char *operation);
