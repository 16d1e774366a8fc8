#include "core/app/application/early_input.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QPointer>
#include <QWindow>

#include <qpa/qwindowsysteminterface.h>
#include <qpa/qwindowsysteminterface_p.h>

#include <vector>

using Display = QWindowSystemInterfacePrivate;

/// It stands before the toolkit's own look at an event, which drops whatever a modal box covers.
class EarlyInput::Keeper : public QWindowSystemEventHandler {
public:
    Keeper(std::function<bool()> isSeen, Kind kind)
        : m_isSeen(std::move(isSeen))
        , m_kind(kind)
        , m_keys(QGuiApplication::focusWindow())
    {
        Display::installWindowSystemEventHandler(this);
    }
    ~Keeper() override
    {
        Display::removeWindowSystemEventhandler(this);
        if (m_kept.empty())
            return;
        // What came since waits in the queue already.
        while (Display::WindowSystemEvent *later = Display::getWindowSystemEvent())
            m_kept.emplace_back(later);
        for (auto &event : m_kept)
            Display::handleWindowSystemEvent<QWindowSystemInterface::AsynchronousDelivery>(event.release());
        // Without an active window, keys such as Ctrl+S find no command.
        constexpr int Moment = 300;
        for (const QDeadlineTimer patience(Moment); !QApplication::activeWindow() && !patience.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }

private:
    /// Who writes on without a pause hasn't looked up. A box that only waits has no use for the other keys in between.
    bool isTyped(const Display::KeyEvent &key)
    {
        constexpr ulong Pause = 500; // milliseconds
        const bool isText = !(key.modifiers & (Qt::ControlModifier | Qt::MetaModifier)) && !key.unicode.isEmpty() && key.unicode.at(0).isPrint();
        const bool goesOn = !m_kept.empty() && key.timestamp - m_typed < Pause && (isText || m_kind == Everything || !m_isSeen()) && key.key != Qt::Key_Escape;
        if (key.modifiers & Qt::AltModifier || !(goesOn || (isText && key.keyType == QEvent::KeyPress && !m_isSeen())))
            return false;
        m_typed = key.timestamp;
        return true;
    }
    bool sendEvent(Display::WindowSystemEvent *event) override
    {
        const bool goesOn = event->type == Display::Key ? isTyped(*static_cast<Display::KeyEvent *>(event)) : event->type == Display::Mouse && m_isHolding;
        if (!goesOn && (m_kind == Text || m_isSeen()))
            return QWindowSystemEventHandler::sendEvent(event);
        switch (event->type) {
        case Display::Key: keep<Display::KeyEvent>(event)->window = m_keys; return true;
        case Display::Mouse:
            // Who pressed early lets go when it has been seen.
            m_isHolding = keep<Display::MouseEvent>(event)->buttons != Qt::NoButton;
            return true;
        case Display::Wheel: keep<Display::WheelEvent>(event); return true;
        case Display::Touch: keep<Display::TouchEvent>(event); return true;
        case Display::Tablet: keep<Display::TabletEvent>(event); return true;
        case Display::Close: keep<Display::CloseEvent>(event); return true;
        default: return QWindowSystemEventHandler::sendEvent(event);
        }
    }
    template<typename Event>
    Event *keep(const Display::WindowSystemEvent *event)
    {
        m_kept.push_back(std::make_unique<Event>(*static_cast<const Event *>(event)));
        return static_cast<Event *>(m_kept.back().get());
    }

    const std::function<bool()> m_isSeen;
    const Kind m_kind;
    ulong m_typed = 0; ///< when, by the display's clock
    const QPointer<QWindow> m_keys;
    std::vector<std::unique_ptr<Display::WindowSystemEvent>> m_kept;
    bool m_isHolding = false; ///< a button
};

EarlyInput::EarlyInput(std::function<bool()> isSeen, Kind kind)
    : m_keeper(std::make_unique<Keeper>(std::move(isSeen), kind))
{
}

EarlyInput::~EarlyInput() = default;
