/*
 * Keeps one list of windows, the last used first, and derives from it where commands go. A Work or
 * a Glance changes the answers for a while without touching the order; bringing and removing
 * windows do change it, and then panes and collections are told. The list holds plain pointers, so
 * a window has to be removed before it is destroyed. Closed windows are skipped in the lookups
 * while they are still listed.
 */
#include "vyn/application/windows/front.h"

#include "core/app/gallery/preview.h"
#include "core/app/window/shell_faces.h"
#include "core/base/ptr.h"
#include "core/runtime/typing.h"
#include "vyn/api/interfaces/faces.h"

#include <QThread>

#include <algorithm>

static int loops()
{
    // Grows by one with each nested event loop, such as that of a modal dialog.
    return QThread::currentThread()->loopLevel();
}

static bool isOpen(IKVynWindow *window)
{
    return window && !window->IsDestroyed();
}

void notifyFocusIn(IKView *pane)
{
    if (IViewEvent *events = pane ? pane->GetViewEvent() : nullptr)
        events->OnEvent(ViewActivated, 0, 0);
}

void notifyFocusOut(IKView *pane)
{
    if (IViewEvent *events = pane ? pane->GetViewEvent() : nullptr)
        events->OnEvent(ViewDeactivated, 0, 0);
}

static void tell(int code, IKVynWindow *window)
{
    // A listener may let go of the window, so it is kept alive until the last one has been told.
    const zbase::tv_stdptr<IKVynWindow> alive(window);
    (code == NotifyItemActive ? notifyFocusIn : notifyFocusOut)(window->GetActiveView());
    // The count is asked anew in each round, as listeners may change it.
    for (uint32_t i = 0; i < window->GetReferenceCount(); ++i) {
        zavNotify notify(code, window);
        window->GetReferenceItem(i)->FireCoreNotify(&notify);
    }
}

Front &Front::get()
{
    static Front front;
    return front;
}

IKVynWindow *Front::window() const
{
    // Only the innermost work is asked. If it began at loop level 1 and a dialog now runs at level
    // 2, or its window is gone, the answer is the window in front and not that of an outer work.
    if (m_work && m_work->isHere() && isOpen(m_work->m_window))
        return m_work->m_window;
    return first();
}

IKVynWindow *Front::first() const
{
    if (isOpen(m_glance))
        return m_glance;
    const auto first = std::find_if(m_windows.begin(), m_windows.end(), isOpen);
    return first == m_windows.end() ? nullptr : *first;
}

IKCoreObject *Front::among(const std::vector<IKCoreObject *> &windows) const
{
    if (isOpen(m_glance) && std::count(windows.begin(), windows.end(), m_glance))
        return m_glance;
    // The order of this list decides, not that of the argument: with A, B, C here and C, B asked
    // for, the answer is B.
    for (IKVynWindow *window : m_windows) {
        if (isOpen(window) && std::count(windows.begin(), windows.end(), window))
            return window;
    }
    return windows.empty() ? nullptr : windows.front();
}

bool Front::isBehind(const IKVynWindow *window) const
{
    const IKVynWindow *now = first();
    // With nothing in front, no window is behind.
    return now && now != window;
}

void Front::add(IKVynWindow *window)
{
    if (!std::count(m_windows.begin(), m_windows.end(), window))
        m_windows.push_back(window);
}

void Front::bring(IKVynWindow *window)
{
    if (window != first())
        endTyping(); // a step that stays open would take up all that comes later
    const auto place = std::find(m_windows.begin(), m_windows.end(), window);
    if (place == m_windows.end() || !isOpen(window))
        return;
    // Works in other windows lose theirs, so window() follows the one that was brought even while
    // a command is still running.
    for (Work *work = m_work; work; work = work->m_outer) {
        if (work->m_window != window)
            work->m_window = nullptr;
    }
    IKVynWindow *before = m_windows.front();
    if (before == window)
        return;
    KTransPreview::endCurrent(); // what is tried belongs to the one that people leave
    // Moves one window and keeps the order of the rest: A, B, C becomes C, A, B when C is brought.
    // This comes before the notifications, so listeners that ask already get the new order.
    std::rotate(m_windows.begin(), place, place + 1);
    tell(NotifyItemInactive, before);
    // A macro may have begun to write in one that lay behind a show.
    for (size_t i = 1; i < m_windows.size(); ++i) {
        // The former first has been told above. The loop goes by index because listeners may
        // change the list, which would invalidate iterators.
        if (m_windows[i] != before && isOpen(m_windows[i]))
            notifyFocusOut(m_windows[i]->GetActiveView());
    }
    tell(NotifyItemActive, window);
}

void Front::bringWithMainWindow(IKVynWindow *window)
{
    bring(window);
    IKMainWindow *main = window->GetMainWindow();
    if (const auto shell = zbase::queryInterface<IShellWindow>(main ? main->shellObject() : nullptr))
        shell->Activate();
}

void Front::remove(IKVynWindow *window)
{
    // Has to be asked before the window is erased.
    const bool wasFirst = !m_windows.empty() && m_windows.front() == window;
    m_windows.erase(std::remove(m_windows.begin(), m_windows.end(), window), m_windows.end());
    m_glance = m_glance == window ? nullptr : m_glance;
    // A running command may still point to this window; it falls back to the one in front.
    for (Work *work = m_work; work; work = work->m_outer) {
        if (work->m_window == window)
            work->m_window = nullptr;
    }
    if (!wasFirst || m_windows.empty())
        return;
    // People go on in the same main window while it has others.
    const auto next = std::find_if(m_windows.begin(), m_windows.end(),
        [main = window->GetMainWindow()](IKVynWindow *other) { return isOpen(other) && other->GetMainWindow() == main; });
    // Removing A1 from A1, B1, A2 leaves B1, A2. If A1 and A2 share a main window, A2 is moved to
    // the front; otherwise B1 stays there.
    if (next != m_windows.end())
        std::rotate(m_windows.begin(), next, next + 1);
    if (isOpen(m_windows.front()))
        tell(NotifyItemActive, m_windows.front());
}

// Puts itself on top of a chain that runs through m_outer. The destructor puts the outer one back,
// so works must end in the reverse order of their beginning.
Front::Work::Work(IKVynWindow *window)
    : m_window(window)
    , m_loops(loops())
    , m_outer(std::exchange(get().m_work, this))
{
}

Front::Work::~Work()
{
    get().m_work = m_outer;
}

Front::Glance::Glance(IKVynWindow *window)
{
    get().m_glance = window;
}

// Sets null and doesn't restore an earlier glance, so glances can't be nested.
Front::Glance::~Glance()
{
    get().m_glance = nullptr;
}

bool Front::Work::isHere() const
{
    return m_loops == loops();
}
