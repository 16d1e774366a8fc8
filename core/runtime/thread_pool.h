#pragma once
#include <functional>
#include <future>
#include <memory>
#include <type_traits>

class QThreadPool;

namespace zavlite {

using KTask = std::function<void()>;

/// Background work of the whole process. Tasks must not touch documents or windows.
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
