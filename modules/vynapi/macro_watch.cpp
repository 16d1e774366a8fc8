#include "modules/vynapi/macro_watch.h"

#include "modules/vynapi/script_engine.h"

#include <QGuiApplication>
#include <QWindow>

// Last: it takes common names for itself.
#include <X11/Xlib.h>
#include <X11/keysym.h>

namespace script {

namespace {

/// Whether Escape is held down right now, while one of these windows has the keyboard. Always no on displays of other kinds.
class EscapeKey {
public:
    explicit EscapeKey(const QVector<unsigned long> &windows)
        : m_windows(windows)
        , m_display(windows.isEmpty() ? nullptr : XOpenDisplay(nullptr))
    {
    }
    ~EscapeKey()
    {
        if (m_display)
            XCloseDisplay(m_display);
    }
    EscapeKey(const EscapeKey &) = delete;

    bool isDown() const
    {
        if (!m_display)
            return false;
        Window focus = 0;
        int revert = 0;
        XGetInputFocus(m_display, &focus, &revert);
        char keys[32] {};
        XQueryKeymap(m_display, keys);
        const int code = XKeysymToKeycode(m_display, XK_Escape);
        return m_windows.contains(focus) && keys[code / 8] >> code % 8 & 1;
    }

private:
    const QVector<unsigned long> m_windows;
    Display *const m_display;
};

}

MacroWatch::MacroWatch(ScriptEngine *engine)
    : m_engine(engine)
{
    if (QGuiApplication::platformName() == QLatin1String("xcb")) {
        for (const QWindow *window : QGuiApplication::topLevelWindows()) {
            if (window->handle())
                m_windows.append(window->winId());
        }
    }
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

void MacroWatch::watch()
{
    constexpr std::chrono::milliseconds Look { 30 }, Patience { 10'000 };
    const EscapeKey escape(m_windows);
    std::unique_lock<std::mutex> lock(m_mutex);
    while (!m_ended.wait_for(lock, Look, [this] { return m_isOver; })) {
        // A dialog that the macro opened takes the key for itself.
        if (m_engine->silence() > Patience || (m_engine->silence().count() > 0 && escape.isDown()))
            m_engine->interrupt();
    }
}

}
