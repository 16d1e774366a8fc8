/*
 * Keeps the window painting while something slow goes on, and holds input back until it is over.
 * waitWithBox() polls work that goes on elsewhere: for half a second it runs events without user
 * input, then it shows a box with Cancel. makeParts(), waitFor(), findOut() and reach() rest on
 * it. Work of the window's own thread calls LongTurn::breathe() instead, which brings up the same
 * box. Cancelling merely calls a function, and the wait ends when the condition it polls turns
 * true. Two plain counters, without any lock, tell whether somebody waits and whether events may
 * run.
 */
#include "vyn/io/filters/long_work.h"

#include "core/app/application/early_input.h"
#include "core/runtime/name_list.h"
#include "core/runtime/thread_pool.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QThread>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include <algorithm>
#include <atomic>
#include <exception>
#include <utility>
#include <vector>

namespace {

// Counts rather than flags, as waits and WithoutEvents can be nested: when the inner of two ends,
// 1 is left and the outer one still holds.
int s_waiting = 0, s_withoutEvents = 0;

/// What people type and click while the window waits is meant for nothing that will be there afterwards.
class InputStop : public QObject {
public:
    explicit InputStop(std::function<void()> cancel)
        : m_cancel(std::move(cancel))
    {
        qApp->installEventFilter(this);
    }
    ~InputStop() override
    {
        // Posted rather than sent, so the receivers get the text from the event loop, after this
        // filter is gone. The queue owns the copies. A receiver that was deleted meanwhile is null
        // here and is passed over.
        for (const auto &[receiver, words] : m_composed) {
            if (receiver)
                QCoreApplication::postEvent(receiver, new QInputMethodEvent(words));
        }
    }

private:
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        const auto *widget = qobject_cast<QWidget *>(receiver);
        // A modal dialog, the wait box included, keeps its input; otherwise Cancel could not be
        // clicked.
        const QWidget *dialog = QApplication::activeModalWidget();
        // Keys come to the dialog's window of the system before they come to a field.
        const bool isForDialog = dialog && (receiver == dialog->windowHandle() || (widget && (widget == dialog || dialog->isAncestorOf(widget))));
        if (isForDialog)
            return false;
        switch (event->type()) {
        case QEvent::KeyPress:
            if (static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape)
                m_cancel();
            return true;
        case QEvent::ShortcutOverride:
            event->accept(); // it comes as a plain key then
            return true;
        case QEvent::Shortcut: // these belong to no widget
            return true;
        case QEvent::InputMethod: // of keys that were pressed before
            m_composed.emplace_back(receiver, *static_cast<QInputMethodEvent *>(event));
            return true;
        case QEvent::KeyRelease:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::ContextMenu:
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
        case QEvent::TabletPress:
        case QEvent::TabletMove:
        case QEvent::TabletRelease:
        case QEvent::DragEnter:
        case QEvent::Drop:
            return widget; // windows of the system pass input on to widgets
        case QEvent::Wheel:
            // Without a modal dialog people may go on scrolling; with one, the widgets outside it
            // stand still.
            return widget && !dialog ? false : bool(widget);
        case QEvent::Close:
            event->ignore();
            return true;
        default:
            return false;
        }
    }

    const std::function<void()> m_cancel;
    std::vector<std::pair<QPointer<QObject>, QInputMethodEvent>> m_composed;
};

/// For people who wait longer than a moment.
class WaitBox : public QDialog {
public:
    WaitBox(const QString &title, std::function<void()> cancel)
        : QDialog(QApplication::activeModalWidget() ? QApplication::activeModalWidget() : QApplication::activeWindow())
        , m_progress(new QProgressBar(this))
        , m_cancel(std::move(cancel))
    {
        constexpr int Width = 360;
        setWindowTitle(title);
        setModal(true);
        setMinimumWidth(Width);
        // Minimum and maximum of 0 make the bar show that it is busy, until setProgress() gives it
        // a total.
        m_progress->setRange(0, 0);
        m_buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        connect(m_buttons, &QDialogButtonBox::rejected, this, &WaitBox::reject);
        // Whoever is still typing means neither Return nor a blank for it. Escape cancels.
        m_buttons->button(QDialogButtonBox::Cancel)->setFocusPolicy(Qt::NoFocus);
        m_buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(false);
        auto *column = new QVBoxLayout(this);
        column->addWidget(new QLabel(title, this));
        column->addWidget(m_progress);
        column->addWidget(m_buttons);
    }
    void setProgress(int done, int total)
    {
        m_progress->setRange(0, total);
        m_progress->setValue(done);
    }
    /// People have had the time to look up from what they type.
    bool isSeen() const { return m_isSeen; }

private:
    void paintEvent(QPaintEvent *event) override
    {
        // The first paint starts the clock. After 300 ms a second timer of 0 ms is queued, and
        // m_isSeen turns true when that one is served; later paints start nothing.
        constexpr int Glance = 300; // milliseconds
        // What waited while the window stood still was typed before: that comes first.
        if (!std::exchange(m_isPainted, true))
            QTimer::singleShot(Glance, this, [this] { QTimer::singleShot(0, this, [this] { m_isSeen = true; }); });
        QDialog::paintEvent(event);
    }
    /// It stays until the work has stopped.
    void reject() override
    {
        // QDialog::reject() isn't called, so the box stays open. Escape in the box and its close
        // button lead here too.
        m_buttons->setEnabled(false);
        m_cancel();
    }

    bool m_isPainted = false, m_isSeen = false;
    QProgressBar *m_progress;
    QDialogButtonBox *m_buttons;
    const std::function<void()> m_cancel;
};

/// Only what people begin after they have seen the box is lost: after Ctrl+S they write on in the same text.
struct ShownBox {
    ShownBox(const QString &title, const std::function<void()> &cancel)
        : early([this] { return window && window->isSeen(); })
        , window(new WaitBox(title, cancel))
    {
        QWidget *gallery = QApplication::activePopupWidget(); // where people chose it; it would take the clicks on Cancel
        // Popups can lie on top of each other, and each hide() brings up the next. The test for
        // visibility ends the loop should a hidden one remain the active popup.
        for (; gallery && gallery->isVisible(); gallery = QApplication::activePopupWidget())
            gallery->hide();
        window->show();
    }
    ~ShownBox() { delete window; }
    const EarlyInput early;
    QPointer<WaitBox> window; ///< goes with the window below it, if that is closed meanwhile
};

}

// Returns when isThere() says yes and not before, so cancel() has to lead to that, as stop does in
// makeParts() and isStopped in waitFor(). isThere() is asked about every 10 ms and should be
// quick.
void waitWithBox(const QString &title, const std::function<bool()> &isThere, const std::function<void()> &cancel,
    const std::function<std::pair<int, int>()> &progress)
{
    constexpr int Moment = 500, Look = 10; // milliseconds
    const InputStop noInput(cancel);
    ++s_waiting;
    // What people type and click stays in the queue.
    for (const QDeadlineTimer noticed(Moment); !isThere() && !noticed.hasExpired(); QThread::msleep(Look))
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    if (!isThere()) {
        const ShownBox box(title, cancel);
        QTimer timer;
        QObject::connect(&timer, &QTimer::timeout, &timer, [&] {
            if (progress && box.window)
                box.window->setProgress(progress().first, progress().second);
        });
        // WaitForMoreEvents sleeps until something happens. The timer's tick wakes it, so that
        // isThere() is asked again although nobody touches anything.
        for (timer.start(Look); !isThere();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    --s_waiting;
}

struct LongTurn::Box {
    Box(const QString &title, const std::function<void()> &cancel)
        : noInput(cancel)
        , box(title, cancel)
    {
    }
    // Declared before the box and so destroyed after it: input is let through again once the box
    // is gone.
    const InputStop noInput;
    const ShownBox box;
};

LongTurn::LongTurn(const QString &title, std::function<void()> cancel)
    : m_title(title)
    , m_cancel(std::move(cancel))
{
    m_time.start();
}

LongTurn::~LongTurn() = default;

// The caller isn't told about cancelling: m_cancel runs in here, and the work has to look at what
// that has set. The first call runs events at once, as m_next is 0. After a turn that ended at 120
// ms, calls return immediately until 170 ms.
void LongTurn::breathe()
{
    constexpr int Unnoticed = 50, Moment = 500;
    if (s_withoutEvents || m_time.elapsed() < m_next)
        return;
    ++s_waiting;
    if (!m_box && m_time.elapsed() > Moment)
        m_box = std::make_unique<Box>(m_title, m_cancel);
    // Before the box there is no InputStop, so input is left in the queue. With the box all events
    // must run, or Cancel would not react.
    QCoreApplication::processEvents(m_box ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    --s_waiting;
    m_next = m_time.elapsed() + Unnoticed;
}

HRESULT makeParts(const QString &title, int count, const std::function<void(int part)> &make)
{
    constexpr auto Unnoticed = std::chrono::milliseconds(50);
    // next hands out the numbers and made counts the finished parts. With a count of 3, whoever
    // draws 3 or more ends.
    std::atomic<int> next { 0 }, made { 0 };
    const auto makeSome = [&] {
        for (int part = next++; part < count; part = next++, ++made)
            make(part);
    };
    // Parts in hand are still finished, but no new one is begun.
    const auto stop = [&] { next = count; };
    std::vector<std::future<void>> makers;
    // A deferred maker would never be ready for hasEnded, hence launch::async. A count of 0 starts
    // no thread and gives S_OK.
    for (int i = 0; i < qMin(count, QThread::idealThreadCount()); ++i)
        makers.push_back(std::async(std::launch::async, makeSome));
    const auto hasEnded = [](const std::future<void> &maker) { return maker.wait_for(std::chrono::seconds(0)) == std::future_status::ready; };
    // Work of less than 50 ms gets by without events or a box. Under WithoutEvents, get() below
    // does all the waiting.
    if (!s_withoutEvents && !makers.empty() && makers.front().wait_for(Unnoticed) != std::future_status::ready) {
        waitWithBox(title, [&] { return std::all_of(makers.begin(), makers.end(), hasEnded); }, stop,
            [&] { return std::pair(int(made), count); });
    }
    std::exception_ptr failure;
    // Every thread is waited for even after a failure, since they use variables of this call. Of
    // several exceptions the last one found is passed on.
    for (std::future<void> &maker : makers) {
        try {
            maker.get();
        } catch (...) {
            failure = std::current_exception();
            stop();
        }
    }
    if (failure)
        std::rethrow_exception(failure);
    // Cancelling after the last part was drawn changes nothing: it is still made, and the answer
    // is S_OK.
    return made == count ? S_OK : S_FALSE;
}

HRESULT waitFor(const QString &title, const std::function<bool()> &isThere)
{
    bool isStopped = false;
    waitWithBox(title, [&] { return isStopped || isThere(); }, [&] { isStopped = true; });
    return isStopped ? S_FALSE : S_OK;
}

HRESULT findOut(const QString &title, std::function<void()> find, const QString &path)
{
    constexpr auto Unnoticed = std::chrono::milliseconds(50);
    // Shared with the job, which may still have to fulfil it after people gave up and this call
    // has returned.
    const auto answered = std::make_shared<std::promise<void>>();
    const std::future<void> answer = answered->get_future();
    const auto ask = [find = std::move(find), answered]() -> std::function<void()> {
        find();
        answered->set_value();
        return {};
    };
    inBackground(qApp, ask, path);
    if (s_withoutEvents)
        answer.wait();
    // After the wait above this is ready at once, so under WithoutEvents neither box nor events
    // follow.
    if (answer.wait_for(Unnoticed) == std::future_status::ready)
        return S_OK;
    return waitFor(title, [&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
}

HRESULT reach(const QStringList &paths)
{
    for (const QString &path : paths) {
        const QString title = withNames(QCoreApplication::translate("vyn_vynuil", "Waiting for “%1”"), { QFileInfo(path).path() });
        // Whether the file exists doesn't matter here, just that the disk has answered. path is
        // copied, because the job can outlive this loop.
        if (findOut(title, [path] { QFileInfo::exists(path); }, path) != S_OK)
            return S_FALSE;
    }
    return S_OK;
}

WithoutEvents::WithoutEvents()
{
    ++s_withoutEvents;
}

WithoutEvents::~WithoutEvents()
{
    --s_withoutEvents;
}

bool isAnybodyWaiting()
{
    return s_waiting > 0;
}

bool mayRunEvents()
{
    return !s_withoutEvents && !s_waiting;
}
