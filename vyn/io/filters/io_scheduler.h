#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/markup/content_events.h"

#include <QString>

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>

/// How far a piece of writing or reading is, and whether it should stop. The worker counts, the window's thread looks.
class KPptBreakIO : public zbase::KUnknown<IBreakIO> {
public:
    BOOL IsCancelled() override { return m_cancelled; }
    HRESULT AddProgressTotal(uint64_t count) override;
    HRESULT StepProgress(uint64_t amount) override;
    void SetProgressPercent(uint64_t percent) override;

    void cancel();
    int percent() const;

    /// For the worker: somebody is asked on the window's thread, once nobody is in the middle of something. What the question
    /// needs, it holds itself: cancelled work goes on without an answer, with IoStoppedByUser.
    HRESULT ask(std::function<HRESULT()> question) { return ask(std::move(question), true); }
    /// The same for a short turn of work, of which nobody sees anything: it needn't wait until a dialog or menu is shut.
    HRESULT takeTurn(std::function<HRESULT()> turn) { return ask(std::move(turn), false); }
    /// On the window's thread: puts the question that waits, or only a turn of work. False without one.
    bool putQuestion(bool mayDisturb = true);

private:
    struct Question;
    HRESULT ask(std::function<HRESULT()> question, bool disturbs);
    void moveTo(uint64_t position);

    std::atomic<bool> m_cancelled { false };
    std::mutex m_mutex;
    std::condition_variable m_answered;
    std::shared_ptr<Question> m_question; ///< that nobody was asked yet
    std::atomic<uint64_t> m_position { 0 };
    uint64_t m_step = 0; ///< one of the things that the phase counts
    int m_phase = 0;
};

/// One piece of writing or reading that another thread does while people work on. All calls on the window's thread.
class KIOScheduler {
public:
    /// isBusy: the owner's document is in the middle of something, so `done` has to wait.
    explicit KIOScheduler(std::function<bool()> isBusy = {});
    /// Stops the task; `done` isn't called.
    ~KIOScheduler();
    KIOScheduler(const KIOScheduler &) = delete;

    /// title: for the status bar; none is shown for an empty one. The task gets plain data only, and holds it: who cancels
    /// doesn't wait for a server or a long step. Then `done` comes with IoStoppedByUser, and the task ends when it can.
    /// `done` comes when no other scheduler waits, no dialog is up, no mouse button is down and the owner isn't busy.
    /// disturbs: whether `done` will ask people something though the task succeeded. Where it says no, `done` doesn't wait for
    /// dialogs and mouse buttons; nor does that of work without a title. Not while one is running.
    void start(const QString &title, std::function<HRESULT(KPptBreakIO *)> task, std::function<void(HRESULT)> done,
        std::function<bool()> disturbs = {});
    /// Only for what a user started. Paints on, tells in a box what it waits for, and calls `done` when the task has ended.
    /// Escape stops the work, other input reaches no document. A dialog that is up goes on working.
    HRESULT wait();
    /// For writing, without events and questions: lets a running task end, calls its `done`, then runs this one on the calling thread.
    void runHere(const std::function<void(KPptBreakIO *)> &task);
    static bool isWaiting(); ///< somebody is in wait(): nobody else may edit
    /// Once nobody is in the middle of something, as `done` comes; never when the context is gone by then.
    static void whenCalm(QObject *context, const std::function<bool()> &isBusy, const std::function<void()> &act);
    void cancel();
    bool isRunning() const { return bool(m_run); } ///< until `done` was called

private:
    struct KIOWorkThread;
    HRESULT finish();
    void finishWhenCalm();
    /// Not for a task that still works after it was cancelled: it gets some time to end, and is left alone then.
    static void leave(const std::shared_ptr<KIOWorkThread> &run);

    const std::function<bool()> m_isBusy;
    std::shared_ptr<KIOWorkThread> m_run;
};
