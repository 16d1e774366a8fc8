#pragma once
// Events between the application and its widgets, and the service that refreshes them when input has settled.
#include <QElapsedTimer>
#include <QEvent>
#include <QPointer>
#include <QTimer>
#include <QVector>
#include <QWidget>

#include <functional>

class KxMainWindow;

/// Fixed event types. Qt hands out free numbers from 65535 down, so they don't collide.
enum KEventType {
    QuitRequestEvent = 0x3E8,
    ForwardedPointerEvent = 0x8000,
    ClosePopupEvent = 0x8001,
    IdleRefreshEvent = 0x8002,
    KeyTipsShownEvent = 0x8004,
    KeyTipTypedEvent = 0x8005,
    RepaintSubWindowEvent = 0x801B,
    EnterMoveSizeEvent = 0x8062,
    LeaveMoveSizeEvent = 0x8063,
    ViewResizedEvent = 0x8067,
    LeaveHeldStateEvent = 0x826E,
    EditLockEvent = 0x8274,
    RunCommandEvent = 0xC000,
};

class KEvent : public QEvent {
public:
    explicit KEvent(int type)
        : QEvent(static_cast<Type>(type))
    {
    }
};

template <class T>
class KEventArg1 : public KEvent {
public:
    KEventArg1(int type, const T &value)
        : KEvent(type)
        , value(value)
    {
    }
    T value;
};

class KEditLockEvent : public KEventArg1<QString> {
public:
    explicit KEditLockEvent(const QString &key)
        : KEventArg1(EditLockEvent, key)
    {
    }
};

/// Asks a receiver to bring itself up to date. Who has work left says so and is asked again soon.
class KIdleEvent : public KEvent {
public:
    KIdleEvent()
        : KEvent(IdleRefreshEvent)
    {
    }
    bool done = true;
};

/// A pointer event on its way to `receiver`, shown first to the widget that follows the pointer.
class KForwardedPointerEvent : public KEvent {
public:
    KForwardedPointerEvent(QEvent *inner, QObject *receiver)
        : KEvent(ForwardedPointerEvent)
        , inner(inner)
        , receiver(receiver)
    {
    }
    QEvent *inner;
    QObject *receiver;
    bool handled = false;
};

/// Sends the event to the object and then to its parents until one accepts it; true when one did.
bool sendPropagatedEvent(QObject *object, QEvent *event, bool withObjectItself = true);

/// Objects that want IdleRefreshEvent. May be changed while an event runs; dead objects drop out by themselves.
struct IKAppIdleSvr {
    virtual ~IKAppIdleSvr() = default;
    /// In use: it can be seen, and people work in its main window.
    virtual void add(QObject *object, bool onlyWhileInUse) = 0;
    virtual void remove(QObject *object) = 0;
};

/// Refreshes what stands in a main window. Meanwhile everybody answers about the document there, whatever lies in front.
using KGlance = std::function<void(const KxMainWindow *window, const std::function<void()> &refresh)>;
/// From whoever knows what is in front.
void setGlance(KGlance glance);
void glanceAt(const KxMainWindow *window, const std::function<void()> &refresh);

/// Runs one pass after input has settled: never without a cause, so that a resting program uses no processor.
class KAppIdleService : public QObject, public IKAppIdleSvr {
    Q_OBJECT
public:
    explicit KAppIdleService(QObject *parent);

    void add(QObject *object, bool onlyWhileInUse) override;
    void remove(QObject *object) override;

    /// Something may have changed: a pass follows within 50 ms, within 100 ms while input goes on.
    void markDirty();
    /// A main window and those in it that are only refreshed in use, though it lies behind another.
    void refreshPanes(const QWidget *mainWindow);
    /// Runs the pass now.
    void force();
    bool isRunning() const { return m_running; }
    int passes() const { return m_passes; }

Q_SIGNALS:
    /// After the registered objects: refresh commands, view and application. Receivers may clear event->done.
    void pass(KIdleEvent *event);

private:
    struct Entry {
        QPointer<QObject> object;
        bool onlyWhileInUse;
    };
    void onTimer();

    QVector<Entry> m_entries;
    QTimer m_timer;
    QElapsedTimer m_sinceFirstMark;
    int m_retry = 0;
    int m_passes = 0;
    bool m_dirty = false;
    bool m_running = false;
};
