#include "vyn/io/filters/io_scheduler.h"

#include "core/runtime/running_work.h"
#include "core/runtime/thread_pool.h"
#include "vyn/io/filters/long_work.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCursor>
#include <QElapsedTimer>
#include <QTimer>

#include <algorithm>
#include <optional>

static constexpr int Look = 10; ///< milliseconds between looks whether something has ended
static constexpr int Patience = 500; ///< milliseconds in which cancelled work may still end properly

namespace {

constexpr uint64_t Total = 1000000;
constexpr uint64_t kShares[] = { Total * 30 / 100, Total * 10 / 100, Total * 60 / 100 }; ///< of the phases

}

HRESULT KPptBreakIO::AddProgressTotal(uint64_t count)
{
    if (m_phase >= int(std::size(kShares)))
        return S_FALSE;
    const uint64_t share = kShares[m_phase++];
    if (count)
        m_step = share / count;
    else
        moveTo(m_position + share);
    return S_OK;
}

HRESULT KPptBreakIO::StepProgress(uint64_t amount)
{
    moveTo(m_position + (amount ? amount : m_step));
    return S_OK;
}

void KPptBreakIO::SetProgressPercent(uint64_t percent)
{
    moveTo(std::max<uint64_t>(m_position, Total / 100 * std::min<uint64_t>(percent, 100)));
}

void KPptBreakIO::moveTo(uint64_t position)
{
    m_position = std::min(position, Total);
}

int KPptBreakIO::percent() const
{
    return int(m_position * 100 / Total);
}

struct KPptBreakIO::Question {
    std::function<HRESULT()> ask;
    bool disturbs;
    std::optional<HRESULT> answer;
};

HRESULT KPptBreakIO::ask(std::function<HRESULT()> question, bool disturbs)
{
    const auto asked = std::make_shared<Question>(Question { std::move(question), disturbs, {} });
    std::unique_lock<std::mutex> lock(m_mutex);
    m_question = asked;
    if (QAbstractEventDispatcher *window = QAbstractEventDispatcher::instance(qApp->thread()))
        window->wakeUp(); // it may be waiting for this work alone
    m_answered.wait(lock, [&] { return asked->answer || m_cancelled; });
    m_question.reset();
    return asked->answer.value_or(IoStoppedByUser);
}

bool KPptBreakIO::putQuestion(bool mayDisturb)
{
    const zbase::tv_stdptr<KPptBreakIO> held(this); // a question runs events
    std::unique_lock<std::mutex> lock(m_mutex);
    if (!m_question || (m_question->disturbs && !mayDisturb))
        return false;
    const std::shared_ptr<Question> question = std::exchange(m_question, nullptr);
    lock.unlock();
    const HRESULT answer = question->ask();
    lock.lock();
    question->answer = answer;
    m_answered.notify_all();
    return true;
}

void KPptBreakIO::cancel()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    m_cancelled = true;
    m_question.reset(); // the worker may notice later than the window's thread looks again, and the document be gone by then
    m_answered.notify_all();
}

/// The functions may hold documents, so they end on the window's thread, where this object is let go.
struct KIOScheduler::KIOWorkThread {
    std::function<HRESULT(KPptBreakIO *)> task;
    std::function<void(HRESULT)> done;
    std::function<bool()> disturbs;
    std::optional<bool> willDisturb;
    const zbase::tv_stdptr<KPptBreakIO> work = zbase::adoptPtr(new KPptBreakIO);
    std::shared_future<HRESULT> result;
    std::unique_ptr<KRunningWork> shown;
    QTimer timer; ///< looks how far it is
    QElapsedTimer cancelled;

    bool isOver() const { return hasEnded() || (cancelled.isValid() && cancelled.elapsed() > Patience); }
    bool hasEnded() const { return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
    HRESULT outcome() const
    {
        if (!hasEnded())
            return IoStoppedByUser;
        try {
            return result.get();
        } catch (const std::bad_alloc &) {
            return E_OUTOFMEMORY;
        } catch (const std::exception &) {
            return E_FAIL;
        }
    }
    /// Asked once: the answer may come from a slow disk.
    bool endsUnseen()
    {
        if (!willDisturb)
            willDisturb = !disturbs || FAILED(outcome()) || disturbs();
        return !*willDisturb;
    }
};

KIOScheduler::KIOScheduler(std::function<bool()> isBusy)
    : m_isBusy(std::move(isBusy))
{
}

KIOScheduler::~KIOScheduler()
{
    cancel();
    if (m_run && m_run->result.wait_for(std::chrono::milliseconds(Patience)) != std::future_status::ready)
        leave(m_run);
}

void KIOScheduler::leave(const std::shared_ptr<KIOWorkThread> &run)
{
    run->timer.stop();
    run->shown.reset();
    auto *held = new std::shared_ptr<KIOWorkThread>(run); // for ever, if the program ends before
    auto *timer = new QTimer(qApp);
    QObject::connect(timer, &QTimer::timeout, timer, [held, timer] {
        if (!(*held)->hasEnded())
            return;
        delete held;
        timer->stop();
        timer->deleteLater();
    });
    timer->start(Patience);
}

void KIOScheduler::start(
    const QString &title, std::function<HRESULT(KPptBreakIO *)> task, std::function<void(HRESULT)> done, std::function<bool()> disturbs)
{
    Q_ASSERT(!m_run);
    m_run = std::make_shared<KIOWorkThread>();
    m_run->task = std::move(task);
    m_run->done = std::move(done);
    m_run->disturbs = std::move(disturbs);
    if (!title.isEmpty())
        m_run->shown = std::make_unique<KRunningWork>(title, [this] { cancel(); });
    QObject::connect(&m_run->timer, &QTimer::timeout, &m_run->timer, [this] { finishWhenCalm(); });
    m_run->timer.start(Look);
    KIOWorkThread *run = m_run.get();
    run->result = zavlite::KThreadPool::globalInstance()->submit([run] { return run->task(run->work.get()); });
}

static bool isResting(const std::function<bool()> &isBusy)
{
    return !isAnybodyWaiting() && !(isBusy && isBusy());
}

/// With a button held, or in a menu. After some clicks that shut a list the toolkit goes on believing that a button is down, until the next click, and
/// a tab of the ribbon may stay folded out: so whoever rests has ended.
static bool isPointing()
{
    constexpr int LongestRest = 3000; ///< milliseconds
    static QElapsedTimer resting;
    static QPoint place;
    if (QGuiApplication::mouseButtons() == Qt::NoButton && !QApplication::activePopupWidget()) {
        resting.invalidate();
        return false;
    }
    if (!resting.isValid() || place != QCursor::pos())
        resting.start();
    place = QCursor::pos();
    return !resting.hasExpired(LongestRest);
}

static bool isCalm(const std::function<bool()> &isBusy)
{
    return isResting(isBusy) && !QApplication::activeModalWidget() && !isPointing();
}

void KIOScheduler::whenCalm(QObject *context, const std::function<bool()> &isBusy, const std::function<void()> &act)
{
    auto *timer = new QTimer(context);
    QObject::connect(timer, &QTimer::timeout, context, [timer, isBusy, act] {
        if (!isCalm(isBusy))
            return;
        timer->stop();
        timer->deleteLater();
        act();
    });
    timer->start(Look);
}

void KIOScheduler::finishWhenCalm()
{
    if (m_run->shown)
        m_run->shown->setProgress(m_run->work->percent(), 100);
    const std::shared_ptr<KIOWorkThread> run = m_run;
    // Work that nobody sees disturbs nobody, and somebody may leave a dialog open for hours, or wait for this very work.
    const bool isFree = run->shown ? isResting(m_isBusy) : !m_isBusy || isResting(m_isBusy);
    const bool mayDisturb = isFree && (!run->shown || isCalm(m_isBusy));
    if (isFree)
        run->work->putQuestion(mayDisturb);
    if (isFree && m_run == run && run->isOver() && (mayDisturb || run->endsUnseen()))
        finish();
}

HRESULT KIOScheduler::finish()
{
    // `done` may start the next task, or end this object.
    const std::shared_ptr<KIOWorkThread> run = std::exchange(m_run, nullptr);
    run->timer.stop();
    run->shown.reset();
    const HRESULT hr = run->outcome();
    if (!run->hasEnded())
        leave(run);
    if (run->done)
        run->done(hr);
    return hr;
}

HRESULT KIOScheduler::wait()
{
    if (!m_run)
        return S_OK;
    const std::shared_ptr<KIOWorkThread> run = m_run;
    const auto hasEnded = [&] {
        run->work->putQuestion();
        return m_run != run || run->isOver();
    };
    waitWithBox(run->shown ? run->shown->title() : QString(), hasEnded, [this] { cancel(); }, [run] { return std::pair(run->work->percent(), 100); });
    return m_run == run ? finish() : S_OK;
}

void KIOScheduler::runHere(const std::function<void(KPptBreakIO *)> &task)
{
    if (m_run) {
        while (m_run->result.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
            m_run->work->putQuestion(); // what it wants to know of the document
        finish();
    }
    const auto work = zbase::adoptPtr(new KPptBreakIO);
    task(work.get());
}

bool KIOScheduler::isWaiting()
{
    return isAnybodyWaiting();
}

void KIOScheduler::cancel()
{
    if (!m_run)
        return;
    m_run->work->cancel();
    if (!m_run->cancelled.isValid())
        m_run->cancelled.start();
}
