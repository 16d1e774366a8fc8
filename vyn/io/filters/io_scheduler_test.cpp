/*
 * Runs KIOScheduler and KPptBreakIO with real threads and a real event loop, and with them the
 * helpers that keep people waiting: makeParts, waitFor, findOut and reach. Typically a task spins
 * until a flag or a cancel lets it go, while the test drives the window's thread through wait() or
 * processEvents() and then looks at what `done` was told. Tasks may hold locals by reference only
 * where the test sees them end; what goes on after its scheduler or its box shares ownership of
 * what it uses.
 */
#include "vyn/io/filters/io_scheduler.h"

#include "core/runtime/running_work.h"
#include "vyn/io/filters/long_work.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDeadlineTimer>
#include <QDialog>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QShortcutEvent>
#include <QThread>
#include <QTimer>
#include <QWindow>

#include <qpa/qwindowsysteminterface.h>

#include <future>
#include <thread>

TEST(IOScheduler, worksBesideTheWindowAndEndsOnItsThread)
{
    const auto isShown = [] {
        const auto all = KRunningWork::all();
        return std::any_of(all.begin(), all.end(), [](const KRunningWork *work) { return work->title() == QLatin1String("Saving"); });
    };
    KIOScheduler scheduler;
    const QThread *const window = QThread::currentThread();
    const QThread *worker = window, *finisher = nullptr;
    std::atomic<bool> mayEnd { false };
    HRESULT result = E_FAIL;
    int ticks = 0;
    QTimer timer;
    // The task can't end before the fourth tick, and ticks come only if wait() goes on handling
    // events. So the test would hang if wait() blocked the window's thread.
    QObject::connect(&timer, &QTimer::timeout, &timer, [&] {
        EXPECT_TRUE(KIOScheduler::isWaiting());
        mayEnd = ++ticks > 3;
    });
    scheduler.start(
        QStringLiteral("Saving"),
        [&](IBreakIO *work) {
            worker = QThread::currentThread();
            // A count of 0 skips the first phase, 30 percent. The second has 10 percent in four
            // steps of 2.5, and StepProgress(0) takes one of them: 32.5, which percent() cuts to
            // 32.
            EXPECT_EQ(S_OK, work->AddProgressTotal(0));
            EXPECT_EQ(S_OK, work->AddProgressTotal(4));
            work->StepProgress(0);
            while (!mayEnd)
                std::this_thread::yield();
            // Not S_OK, which wait() also returns when nothing is running.
            return S_FALSE;
        },
        [&](HRESULT hr) {
            finisher = QThread::currentThread();
            result = hr;
            // finish() takes the run out of the scheduler before it calls `done`, so that `done`
            // may start the next task.
            EXPECT_FALSE(scheduler.isRunning());
        });
    EXPECT_TRUE(isShown());
    timer.start(1);
    EXPECT_EQ(S_FALSE, scheduler.wait());
    EXPECT_EQ(S_FALSE, result);
    EXPECT_NE(window, worker);
    EXPECT_EQ(window, finisher);
    EXPECT_FALSE(KIOScheduler::isWaiting());
    EXPECT_FALSE(isShown());
}

TEST(IOScheduler, stopsWhenItIsCancelled)
{
    const auto untilStopped = [](IBreakIO *work) {
        while (!work->IsCancelled())
            std::this_thread::yield();
        return IoStoppedByUser;
    };
    HRESULT result = S_OK;
    {
        KIOScheduler scheduler;
        scheduler.start(QStringLiteral("Saving"), untilStopped, [&](HRESULT hr) { result = hr; });
        KRunningWork::all().last()->cancel(); // as the button in the status bar does
        // The scheduler's own timer, every 10 milliseconds, wakes this loop; one of its looks
        // finds the task ended and calls `done`.
        while (scheduler.isRunning())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        EXPECT_EQ(HRESULT(IoStoppedByUser), result);
        // What runs here lets the other one end first.
        QString order;
        scheduler.start({}, [](IBreakIO *) { return S_OK; }, [&](HRESULT) { order += QLatin1Char('a'); });
        // runHere() handles no events: it waits for the running task, calls that one's `done`
        // itself and only then runs its own, hence a before b.
        scheduler.runHere([&](IBreakIO *) { order += QLatin1Char('b'); });
        EXPECT_EQ("ab", order.toStdString());
        // Still running when the scheduler goes at the end of this block. The destructor cancels
        // it and gives it up to 500 milliseconds; had it called `done`, the result would be S_OK
        // below.
        scheduler.start({}, untilStopped, [&](HRESULT) { result = S_OK; });
    }
    EXPECT_EQ(HRESULT(IoStoppedByUser), result) << "nobody hears of it when the scheduler goes";
}

// A silent server keeps it for ever, and old formats are checked in one long step.
TEST(IOScheduler, nobodyWaitsForCancelledWorkThatDoesNotStop)
{
    // Shared, because the last task still reads the flag when its scheduler is gone.
    const auto mayEnd = std::make_shared<std::atomic<bool>>(false);
    HRESULT result = S_OK;
    int acted = 0;
    {
        KIOScheduler scheduler;
        const auto untilLate = [mayEnd](IBreakIO *) {
            while (!*mayEnd)
                std::this_thread::yield();
            return S_OK;
        };
        scheduler.start(QStringLiteral("Saving"), untilLate, [&](HRESULT hr) { result = hr; });
        QWidget window;
        QShortcut undo(QKeySequence::Undo, &window);
        QObject::connect(&undo, &QShortcut::activated, &undo, [&] { ++acted; });
        QTimer::singleShot(10, &undo, [&] {
            // Sent straight to the shortcut, whatever has the focus, so only the filtering of
            // events during wait() can keep it from acting.
            QShortcutEvent pressed(undo.key(), undo.id());
            QCoreApplication::sendEvent(&undo, &pressed);
            scheduler.cancel();
        });
        // The task ignores the cancel, so isOver() turns true only once Patience has run out. As
        // it has no result by then, outcome() says IoStoppedByUser, and leave() keeps the run
        // alive until the thread is through.
        EXPECT_EQ(HRESULT(IoStoppedByUser), scheduler.wait());
        EXPECT_EQ(HRESULT(IoStoppedByUser), result);
        EXPECT_EQ(0, acted) << "while people wait, no key changes anything";
        scheduler.start({}, untilLate, {});
    }
    *mayEnd = true;
}

// A menu or dialog may stay open for hours, and the file would wait beside its place.
TEST(IOScheduler, whatNobodySeesDoesNotWaitUntilAMenuIsShut)
{
    // With false, endsUnseen() lets the run finish under the open menu. With true it has to wait
    // for the menu, though its file is written by then.
    for (const bool disturbs : { false, true }) {
        QMenu menu;
        menu.addAction(QStringLiteral("Close"));
        menu.popup({});
        ASSERT_TRUE(QApplication::activePopupWidget());
        KIOScheduler scheduler;
        std::atomic<bool> isWritten { false };
        const auto write = [&](KPptBreakIO *work) {
            // A turn is taken even while the menu is open; ask() would wait here until it is shut.
            const HRESULT hr = work->takeTurn([] { return S_OK; });
            isWritten = true;
            return hr;
        };
        scheduler.start(QStringLiteral("Saving"), write, {}, [disturbs] { return disturbs; });
        // 300 milliseconds stay well below the 3000 after which isPointing() no longer counts a
        // menu under a resting mouse. The 5000 are only a limit, as the loop ends with the run.
        const QDeadlineTimer patience(disturbs ? 300 : 5000);
        while (scheduler.isRunning() && !patience.hasExpired())
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        EXPECT_TRUE(isWritten);
        EXPECT_EQ(disturbs, scheduler.isRunning()) << "questions wait";
        menu.close();
        EXPECT_EQ(S_OK, scheduler.wait());
    }
}

// A backup went on describing slides of a presentation that had been closed.
TEST(IOScheduler, cancelledWorkAsksNothing)
{
    int asked = 0;
    // Repeated because the cancel may come before or after the worker's question. If after,
    // cancel() drops the question; if before, ask() sees the flag while it still holds the lock
    // and takes the question back. Either way putQuestion() finds none.
    for (int i = 0; i < 50; ++i) {
        const auto work = zbase::adoptPtr(new KPptBreakIO);
        auto worker = std::async(std::launch::async, [&] { return work->ask([&] { return ++asked, S_OK; }); });
        worker.wait_for(std::chrono::milliseconds(2)); // it asks
        work->cancel();
        work->putQuestion();
        EXPECT_EQ(IoStoppedByUser, worker.get());
    }
    EXPECT_EQ(0, asked);
}

TEST(IOScheduler, questionsOfTheWorkerAreAskedOnTheWindowsThread)
{
    const auto asks = [](KPptBreakIO *work) {
        return work->ask([] { return QThread::currentThread() == qApp->thread() ? S_OK : E_FAIL; });
    };
    KIOScheduler scheduler;
    HRESULT result = E_FAIL;
    scheduler.start({}, asks, [&](HRESULT hr) { result = hr; });
    EXPECT_EQ(S_OK, scheduler.wait());
    EXPECT_EQ(S_OK, result);
    // What people type comes to the window of the system first.
    const auto asksForPassword = [](KPptBreakIO *work) {
        return work->ask([] {
            QDialog question;
            QLineEdit password(&question);
            // Fires once exec() handles events, when the dialog has its window. If wait()
            // swallowed the key as it does for documents, the field would stay empty and the
            // answer be E_FAIL.
            QTimer::singleShot(0, &question, [&] {
                password.setFocus();
                for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease }) {
                    QKeyEvent key(type, Qt::Key_A, {}, QStringLiteral("a"));
                    QCoreApplication::sendEvent(question.windowHandle(), &key);
                }
                question.done(password.text() == QLatin1String("a"));
            });
            return question.exec() ? S_OK : E_FAIL;
        });
    };
    scheduler.start({}, asksForPassword, [&](HRESULT hr) { result = hr; });
    EXPECT_EQ(S_OK, scheduler.wait());
    EXPECT_EQ(S_OK, result);
    // Nobody is there to answer: the work ends without.
    scheduler.start({}, asks, [&](HRESULT hr) { result = hr; });
    // No events have run since start(), so nobody has put the question; the cancel drops it and
    // ask() returns IoStoppedByUser, which the task passes on to `done`.
    scheduler.cancel();
    scheduler.runHere([](IBreakIO *) { });
    EXPECT_EQ(HRESULT(IoStoppedByUser), result);
}

TEST(IOScheduler, threePhasesMakeUpTheWhole)
{
    const auto work = zbase::adoptPtr(new KPptBreakIO);
    work->AddProgressTotal(0);
    EXPECT_EQ(30, work->percent());
    work->AddProgressTotal(2);
    work->StepProgress(0);
    EXPECT_EQ(35, work->percent());
    work->SetProgressPercent(20); // never back
    EXPECT_EQ(35, work->percent());
    work->AddProgressTotal(0);
    // The last share is added to where the position stands, not to where its phase would begin: 35
    // + 60 = 95. The step that the second phase never took stays missing.
    EXPECT_EQ(95, work->percent());
    EXPECT_EQ(S_FALSE, work->AddProgressTotal(0));
}

TEST(IOScheduler, threadsMakePartsWhileTheWindowPaints)
{
    const auto slowly = [](int) { std::this_thread::sleep_for(std::chrono::milliseconds(20)); };
    // Each part counts in an element of its own, so the threads need no lock, and a part made
    // twice or left out shows as something other than 1.
    std::vector<int> made(40);
    int ticks = 0;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, &timer, [&] { ++ticks; });
    timer.start(1);
    EXPECT_EQ(S_OK, makeParts({}, 40, [&](int part) { slowly(part), ++made[size_t(part)]; }));
    EXPECT_EQ(std::vector<int>(40, 1), made);
    EXPECT_GT(ticks, 0);
    ticks = 0;
    {
        // While this object lives makeParts has to do without events, so the timer can't tick
        // although the parts take as long as before.
        const WithoutEvents inScript;
        EXPECT_EQ(S_OK, makeParts({}, 40, slowly));
    }
    EXPECT_EQ(0, ticks);
    // What a part throws has to reach the caller.
    EXPECT_THROW(makeParts({}, 3, [](int) { throw std::bad_alloc(); }), std::bad_alloc);
}

TEST(IOScheduler, peopleStopWhatTakesLong)
{
    const auto cancel = [](QWidget *box) {
        if (auto *buttons = box->findChild<QDialogButtonBox *>())
            buttons->button(QDialogButtonBox::Cancel)->click();
    };
    QTimer patience;
    // Presses Cancel in whatever modal box is up, every 10 milliseconds. The calls below that
    // can't end soon by themselves end through this, with S_FALSE.
    QObject::connect(&patience, &QTimer::timeout, &patience, [&] {
        if (QWidget *box = QApplication::activeModalWidget())
            cancel(box);
    });
    patience.start(10);
    std::atomic<int> made { 0 };
    EXPECT_EQ(S_FALSE, makeParts(QStringLiteral("Work"), 100000, [&](int) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        ++made;
    }));
    EXPECT_LT(made, 100000);
    EXPECT_EQ(S_FALSE, waitFor(QStringLiteral("Server"), [] { return false; }));
    const auto password = std::make_shared<std::promise<void>>(); // its thread goes on, and nobody waits for it
    // The function holds the promise and its future itself, since its thread still waits on them
    // after findOut() has returned. set_value() then lets that thread end.
    EXPECT_EQ(S_FALSE, findOut(QStringLiteral("Password"), [password, known = password->get_future().share()] { known.wait(); }));
    password->set_value();
    EXPECT_EQ(S_OK, waitFor(QStringLiteral("Server"), [] { return true; }));
    // A path that doesn't exist is an answer too: S_OK says that the looking came to an end.
    EXPECT_EQ(S_OK, reach({ QCoreApplication::applicationFilePath(), QStringLiteral("/nowhere/at/all") }));
    EXPECT_FALSE(KIOScheduler::isWaiting());
}

// The box went with its window, and was deleted once more.
TEST(IOScheduler, aWindowMayGoWhileItWaits)
{
    const QPointer<QWidget> window(new QWidget);
    window->show();
    window->activateWindow();
    QCoreApplication::processEvents();
    // Deletes the window from within the wait, as soon as the box is up. The QPointer is null from
    // then on, which ends the wait.
    const auto isThere = [&] {
        if (QApplication::activeModalWidget())
            delete window;
        return !window;
    };
    EXPECT_EQ(S_OK, waitFor(QStringLiteral("Server"), isThere));
}

// After a paste or Ctrl+S people write on, and a whole line went with the box that came up meanwhile.
TEST(IOScheduler, onlyWhatPeopleTypeUnderABoxThatTheySeeIsLost)
{
    QWidget window;
    QLineEdit words(&window), others(&window);
    window.resize(300, 100);
    others.move(0, 50);
    window.show();
    window.activateWindow();
    words.setFocus();
    QCoreApplication::processEvents();
    // As displays do, which don't wait for an answer.
    using Display = QWindowSystemInterface;
    ulong now = 1000000; // milliseconds of the display's clock
    // Keys are only queued here and arrive when events are handled. `now` is the time stamped on
    // them, not time that passes: 100 is the pace of somebody writing on, 2000 a pause long enough
    // to look up and see the box.
    const auto type = [&now](char letter, int pause = 100, QWindow *keys = QGuiApplication::focusWindow()) {
        now += ulong(pause);
        for (const QEvent::Type action : { QEvent::KeyPress, QEvent::KeyRelease })
            Display::handleKeyEvent<Display::AsynchronousDelivery>(keys, now, action, letter == '\b' ? int(Qt::Key_Backspace) : QChar(letter).toUpper().unicode(), {}, QString(QChar(letter)));
    };
    const auto click = [&](const QWidget &field) {
        const QPoint at = field.geometry().center();
        for (const QEvent::Type action : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
            Display::handleMouseEvent<Display::AsynchronousDelivery>(window.windowHandle(), at, window.mapToGlobal(at),
                action == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, action);
    };
    // Queued before the wait begins, so these three belong to the window and have to reach it in
    // this order: a to the first field, b to the one clicked after it.
    type('a');
    click(others);
    type('b');
    int looks = 0;
    QElapsedTimer shown;
    const auto isThere = [&] {
        if (!shown.isValid() && QApplication::activeModalWidget()) {
            shown.start();
            type('c'); // the box has just come
        }
        if (!shown.isValid() || shown.elapsed() < 1000)
            return false;
        constexpr int Seen = 5, End = 10;
        if (++looks == Seen) {
            // Stamped 100 apart, right after c, although the box has been up for a second. So they
            // count as writing on and are kept: x is taken back, d stays. Then y comes 2000 after
            // d, so y and z are meant for the box and are lost.
            for (const char letter : { 'x', '\b', 'd' })
                type(letter); // who writes on hasn't looked up
            type('y', 2000);
            type('z');
        }
        if (looks == End)
            type('e', 100, window.windowHandle()); // nobody looks at it before the end
        return looks == End;
    };
    EXPECT_EQ(S_OK, waitFor(QStringLiteral("Sound"), isThere));
    EXPECT_EQ("", words.text().toStdString()) << "while it waits, nothing changes";
    QCoreApplication::processEvents();
    EXPECT_EQ("a", words.text().toStdString());
    EXPECT_EQ("bcde", others.text().toStdString());
    // A click delivered twice would be a double click and select the word.
    EXPECT_FALSE(others.hasSelectedText()) << "one click";
}
