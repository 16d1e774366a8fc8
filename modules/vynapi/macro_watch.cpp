#include "modules/vynapi/macro_watch.h"

#include "modules/vynapi/script_engine.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>
#include <QWindow>

// Last: it takes common names for itself.
#include <X11/Xlib.h>
#include <X11/keysym.h>
#undef KeyPress
#undef KeyRelease

namespace script {

namespace {

/// Asks the display, as the program hears of no key meanwhile. Never pressed on displays of other kinds.
class EscapeKey {
public:
    EscapeKey()
        : m_display(isKnownDisplay() ? XOpenDisplay(nullptr) : nullptr)
    {
    }
    ~EscapeKey()
    {
        if (m_display)
            XCloseDisplay(m_display);
    }
    EscapeKey(const EscapeKey &) = delete;

    static bool isKnownDisplay() { return QGuiApplication::platformName() == QLatin1String("xcb"); }

    /// Whether it went down since the last look and one of these windows has the keyboard.
    bool isPressed(const QVector<unsigned long> &windows)
    {
        if (!m_display)
            return false;
        char keys[32] {};
        XQueryKeymap(m_display, keys);
        const int code = XKeysymToKeycode(m_display, XK_Escape);
        const bool isDown = keys[code / 8] >> code % 8 & 1;
        // A press that closed a dialog lasts longer than the dialog.
        if (!isDown || windows.isEmpty())
            m_isFresh = !isDown && !windows.isEmpty();
        Window focus = 0;
        int revert = 0;
        XGetInputFocus(m_display, &focus, &revert);
        return isDown && m_isFresh && windows.contains(focus);
    }

private:
    Display *const m_display;
    bool m_isFresh = false; ///< the next press is meant for the macro
};

/// The program hears of the key when the macro has ended. Until it is released it does nothing else, such as closing the macro's
/// window or ending the show.
class UsedKey final : public QObject {
public:
    static void drop()
    {
        static QPointer<UsedKey> key; // macros that run each other all stop by it
        if (!key)
            key = new UsedKey;
    }
    bool eventFilter(QObject *, QEvent *event) override
    {
        const QEvent::Type type = event->type();
        const bool isKey = type == QEvent::ShortcutOverride || type == QEvent::KeyPress || type == QEvent::KeyRelease;
        const auto *key = isKey ? static_cast<const QKeyEvent *>(event) : nullptr;
        if (!key || key->key() != Qt::Key_Escape)
            return false;
        // A key that is held down comes as many, each of them released.
        constexpr int Repeated = 100; // milliseconds
        type == QEvent::KeyRelease ? m_end.start(Repeated) : m_end.stop();
        event->accept();
        return true;
    }

private:
    UsedKey()
        : QObject(QCoreApplication::instance())
    {
        parent()->installEventFilter(this);
        m_end.setSingleShot(true);
        connect(&m_end, &QTimer::timeout, this, &QObject::deleteLater);
    }
    QTimer m_end;
};

}

MacroWatch::MacroWatch(ScriptEngine *engine)
    : m_engine(engine)
    , m_dialog(QGuiApplication::modalWindow())
{
    noteWindows();
    QCoreApplication::instance()->installEventFilter(this);
    m_thread = std::thread([this] { watch(); });
}

MacroWatch::~MacroWatch()
{
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_isOver = true;
    }
    m_ended.notify_all();
    m_thread.join();
    if (m_isStopped)
        UsedKey::drop();
}

bool MacroWatch::eventFilter(QObject *object, QEvent *event)
{
    // Macros open and close windows.
    const QEvent::Type type = event->type();
    if (object->isWindowType() && (type == QEvent::Show || type == QEvent::WindowBlocked || type == QEvent::WindowUnblocked))
        noteWindows();
    return false;
}

void MacroWatch::noteWindows()
{
    QVector<unsigned long> windows;
    // A dialog that the macro opened takes the key for itself.
    const bool isAsking = QGuiApplication::modalWindow() && QGuiApplication::modalWindow() != m_dialog;
    for (const QWindow *window : EscapeKey::isKnownDisplay() && !isAsking ? QGuiApplication::topLevelWindows() : QWindowList()) {
        if (window->handle())
            windows.append(window->winId());
    }
    const std::lock_guard<std::mutex> lock(m_mutex);
    m_windows = windows;
}

void MacroWatch::watch()
{
    constexpr std::chrono::milliseconds Look { 30 }, Patience { 10'000 };
    EscapeKey escape;
    std::unique_lock<std::mutex> lock(m_mutex);
    while (!m_ended.wait_for(lock, Look, [this] { return m_isOver; })) {
        const bool isPressed = escape.isPressed(m_windows);
        m_isStopped = m_isStopped || isPressed;
        if (isPressed || m_engine->silence() > Patience)
            m_engine->interrupt();
        else if (m_engine->isInsatiable())
            m_engine->interrupt(ScriptEngine::OfMemory);
    }
}

}
