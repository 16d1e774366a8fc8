#pragma once
#include "core/app/application/held_input.h"

#include <QStringList>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

/// While it lives, a window that doesn't answer keeps nobody: people are asked whether to wait for it. Else the program starts anew
/// and offers all unsaved work. Lives on the window's thread.
class WindowWatch {
public:
    struct Programs {
        QStringList question; ///< answers StopIt or something else
        QStringList next; ///< started once this one has gone
    };
    static constexpr int StopIt = 10;

    explicit WindowWatch(Programs programs = ownPrograms());
    ~WindowWatch();
    WindowWatch(const WindowWatch &) = delete;

    /// In the process that asks: answers its exit code.
    static int ask(int argc, char **argv);
    static int second; ///< milliseconds; tests are in a hurry

private:
    static Programs ownPrograms();
    void watch();
    [[noreturn]] void stopProgram();

    const Programs m_programs;
    const HeldInput m_input;
    const pthread_t m_window = ::pthread_self();
    const std::shared_ptr<std::atomic<bool>> m_hasAnswered = std::make_shared<std::atomic<bool>>(true); ///< the last one comes when it may
    std::mutex m_mutex;
    std::condition_variable m_end;
    bool m_isOver = false;
    std::thread m_thread; ///< the last, as it needs all others
};
