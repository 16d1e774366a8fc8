#include "core/runtime/thread_pool.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QHash>
#include <QPointer>
#include <QRunnable>
#include <QThread>
#include <QThreadPool>

#include <vector>

/// Those that work in one folder, by its name. They are never deleted: one of them may wait for its server for ever.
static QHash<QString, QThreadPool *> &folderThreads()
{
    static auto *threads = new QHash<QString, QThreadPool *>;
    return *threads;
}

void inBackground(QObject *context, std::function<std::function<void()>()> make, const QString &path)
{
    auto work = [context = QPointer<QObject>(context), make = std::move(make)] {
        std::function<void()> use = make();
        QCoreApplication *program = QCoreApplication::instance();
        if (program && use)
            QMetaObject::invokeMethod(program, [context, use = std::move(use)] { context ? use() : void(); }, Qt::QueuedConnection);
    };
    if (path.isEmpty())
        return zavlite::KThreadPool::globalInstance()->post(std::move(work));
    QThreadPool *&threads = folderThreads()[path.section(QLatin1Char('/'), 0, -2)];
    if (!threads) {
        threads = new QThreadPool;
        threads->setMaxThreadCount(1);
    }
    threads->start(std::move(work));
}

namespace zavlite {

KThreadPool::KThreadPool()
    : m_pool(std::make_unique<QThreadPool>())
{
    // Some may wait for the disk or a printer while the others compute.
    constexpr int Waiting = 4;
    m_pool->setMaxThreadCount(Waiting + QThread::idealThreadCount());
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
    // Folders that answer at all do so at once.
    constexpr int Patience = 500;
    QElapsedTimer time;
    time.start();
    for (QThreadPool *threads : qAsConst(folderThreads())) {
        threads->waitForDone(std::max(0, Patience - int(time.elapsed())));
        threads->clear();
    }
    zavlite::KThreadPool::globalInstance()->finish(3000);
}
