#pragma once
#include <QObject>
#include <QVector>

#include <condition_variable>
#include <mutex>
#include <thread>

class QWindow;

namespace script {

class ScriptEngine;

/// Ends a macro that doesn't end by itself: when people press Escape in one of our windows, when it hasn't called into the
/// program for ten seconds, or when it fills the memory. The window does nothing else meanwhile, so another thread looks.
class MacroWatch : public QObject {
public:
    explicit MacroWatch(ScriptEngine *engine);
    ~MacroWatch();
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void noteWindows();
    void watch();

    ScriptEngine *const m_engine;
    const QWindow *const m_dialog; ///< that stood there when the macro began
    std::mutex m_mutex;
    QVector<unsigned long> m_windows; ///< where the key is meant for the macro, as the display knows them
    std::condition_variable m_ended;
    bool m_isOver = false, m_isStopped = false; ///< m_isStopped: by the key
    std::thread m_thread;
};

}
