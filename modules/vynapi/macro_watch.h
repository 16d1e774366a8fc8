#pragma once
#include <QVector>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace script {

class ScriptEngine;

/// Ends a macro that doesn't end by itself: when people press Escape in one of our windows, or when it hasn't called into
/// the program for ten seconds. The window does nothing else meanwhile, so another thread looks.
class MacroWatch {
public:
    explicit MacroWatch(ScriptEngine *engine);
    ~MacroWatch();
    MacroWatch(const MacroWatch &) = delete;

private:
    void watch();

    ScriptEngine *const m_engine;
    QVector<unsigned long> m_windows; ///< of the program, as the display knows them
    std::mutex m_mutex;
    std::condition_variable m_ended;
    bool m_isOver = false;
    std::thread m_thread;
};

}
