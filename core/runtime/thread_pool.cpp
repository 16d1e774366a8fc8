#include "core/runtime/thread_pool.h"

#include <QRunnable>
#include <QThread>
#include <QThreadPool>

#include <vector>

namespace zavlite {

KThreadPool::KThreadPool()
    : m_pool(std::make_unique<QThreadPool>())
{
    // Two at least: one may wait for the disk while the other computes.
    m_pool->setMaxThreadCount(std::max(2, QThread::idealThreadCount()));
}

KThreadPool *KThreadPool::globalInstance()
{
    static auto *pool = new KThreadPool;
    return pool;
}

void KThreadPool::post(KTask task)
{
    m_pool->start(std::move(task));
}

bool KThreadPool::finish(int milliseconds)
{
    m_pool->clear();
    return m_pool->waitForDone(milliseconds);
}

}

static std::vector<IThreadPoolMgr *> s_managers;

void TermThreadPoolMgrs()
{
    for (IThreadPoolMgr *manager : std::exchange(s_managers, {}))
        manager->terminate();
    zavlite::KThreadPool::globalInstance()->finish(3000);
}
