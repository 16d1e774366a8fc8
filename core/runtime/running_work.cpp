/*
 * Keeps one list of works, running ones first, and reports changes through one shared object. A
 * work enters in its constructor, moves behind the running ones when setResult gives it something
 * to open, and leaves in its destructor. The list holds bare pointers without a lock, so it
 * belongs to one thread.
 */
#include "core/runtime/running_work.h"

#include "core/base/file_units.h"
#include "core/runtime/exec_guard.h"

#include <QCoreApplication>
#include <algorithm>
#include <utility>

static QVector<KRunningWork *> &works()
{
    static auto *all = new QVector<KRunningWork *>;
    return *all;
}

KRunningWorks *KRunningWorks::instance()
{
    static auto *works = new KRunningWorks;
    return works;
}

KRunningWork::KRunningWork(const QString &title, std::function<void()> cancel, QObject *parent)
    : QObject(parent)
    , m_title(title)
    , m_cancel(std::move(cancel))
    , m_crashNote(_zav_GetExceptExecGuard()->noteWork(title.toUtf8().constData()))
{
    m_time.start();
    works().insert(std::find_if(works().begin(), works().end(), [](const KRunningWork *work) { return work->isDone(); }), this);
    Q_EMIT KRunningWorks::instance()->changed();
}

KRunningWork::~KRunningWork()
{
    _zav_GetExceptExecGuard()->forgetWork(m_crashNote);
    works().removeOne(this);
    if (!QCoreApplication::closingDown()) // what showed it may have gone
        Q_EMIT KRunningWorks::instance()->changed();
}

void KRunningWork::cancel()
{
    // Moved out first: a second call finds nothing, and the function outlives this object if it
    // deletes it.
    const auto cancel = std::exchange(m_cancel, {});
    if (!cancel)
        return;
    Q_EMIT KRunningWorks::instance()->changed(); // people see that it was heard
    cancel(); // it may end the work, and this object with it
}

void KRunningWork::setProgress(qint64 done, qint64 total)
{
    // 3 of 8 gives 37; done beyond total gives 100.
    const int percent = total > 0 ? int(qBound<qint64>(0, done, total) * 100 / total) : -1;
    if (percent == m_percent)
        return;
    m_percent = percent;
    Q_EMIT KRunningWorks::instance()->changed();
}

void KRunningWork::setResult(std::function<void()> open)
{
    m_open = std::move(open);
    m_cancel = [this] { deleteLater(); };
    m_percent = 100;
    _zav_GetExceptExecGuard()->forgetWork(std::exchange(m_crashNote, -1));
    // Out before the loop, which would otherwise find this one done, with its own title, and
    // cancel it.
    works().removeOne(this);
    // Goes through a copy, since slots may change the list meanwhile.
    for (KRunningWork *older : QVector<KRunningWork *>(works())) {
        if (older->isDone() && older->title() == m_title)
            older->cancel(); // the same file, made again
    }
    // The latest first, behind those that still run.
    works().insert(std::find_if(works().begin(), works().end(), [](const KRunningWork *work) { return work->isDone(); }), this);
    Q_EMIT KRunningWorks::instance()->changed();
}

void KRunningWork::openResult()
{
    if (m_open)
        m_open();
    deleteLater();
}

int KRunningWork::secondsLeft() const
{
    constexpr int KnownAt = 3; // percent
    // 25 percent after 10 seconds leaves 30 seconds.
    return isDone() || m_percent < KnownAt ? -1 : int(m_time.elapsed() * (100 - m_percent) / m_percent / MsPerSecond);
}

QVector<KRunningWork *> KRunningWork::all()
{
    return works();
}
