#include "modules/vynapi/macro_watch.h"

#include "modules/vynapi/script_engine.h"

#include <QGuiApplication>
#include <QWindow>

// Last: it takes common names for itself.
#include <X11/Xlib.h>
#include <X11/keysym.h>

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
        if (escape.isPressed(m_windows) || m_engine->silence() > Patience)
            m_engine->interrupt();
    }
}

}
