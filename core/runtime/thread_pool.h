#pragma once
#include <QString>

#include <functional>
#include <future>
#include <memory>
#include <type_traits>

class QObject;
class QThreadPool;

/// `make` runs on another thread, with plain data: no document, no widgets, no locks. What it answers is called on the
/// window's thread, unless `context` is gone by then. Call it there, too.
/// path: the file it looks at, if nobody chose that just now. Each folder has a thread of its own, so a server that doesn't
/// answer stops nobody else.
void inBackground(QObject *context, std::function<std::function<void()>()> make, const QString &path = {});

namespace zavlite {

using KTask = std::function<void()>;

/// The threads behind inBackground and KIOScheduler. Tasks must not touch documents or windows.
class KThreadPool {
public:
    static KThreadPool *globalInstance();

    void post(KTask task);
    /// The future may be dropped: nothing waits then.
    template <class Function>
    auto submit(Function function) -> std::future<std::invoke_result_t<Function>>
    {
        auto task = std::make_shared<std::packaged_task<std::invoke_result_t<Function>()>>(std::move(function));
        auto future = task->get_future();
        post([task] { (*task)(); });
        return future;
    }
    /// Waits for running tasks and forgets those that have not begun; false when some still run after the time.
    bool finish(int milliseconds);

private:
    KThreadPool();
    std::unique_ptr<QThreadPool> m_pool;
};

}

struct IThreadPoolMgr {
    virtual ~IThreadPoolMgr() = default;
    virtual void terminate() = 0;
};
void TermThreadPoolMgrs();
