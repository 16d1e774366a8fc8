/*
 * Holds the state of a main window and tells listeners when it changes, so that widgets can follow
 * without being known here. Creation builds the window collection, the task panes and the event
 * object around it, and _OnDestroy takes down those that refer back to it. Setters store first and
 * notify afterwards, so a listener that asks back gets the new value.
 */
#include "vyn/application/windows/main_window.h"

#include "core/app/taskpane/core_task_panes.h"
#include "core/base/notify_records.h"
#include "core/base/share.h"
#include "core/layer/command_bars.h"
#include "core/layer/view_objects.h"
#include "vyn/application/collections/taskpanes/task_pane_data.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/application/windows/main_windows_content.h"

// Defined here because the header only declares the types held by the smart pointers, and
// destroying those needs the full types.
KVMainWindow::KVMainWindow() = default;
KVMainWindow::~KVMainWindow() = default;

HRESULT KVMainWindow::create(IKApplication *application, IKVynMainWindow **out)
{
    auto *window = zbase::KComObject<KVMainWindow>::create();
    window->init(application);
    *out = window;
    return S_OK;
}

void KVMainWindow::init(IKApplication *application)
{
    // Comes first, since the parts created below take this window as their parent.
    _Create(application, application);
    // Takes over the reference from create without adding another, which would keep the collection
    // alive for ever.
    m_windows.attach(zbase::KComObject<KVWindowsInMainWindow>::create());
    m_windows->_Create(application, this);
    _zav_CreateUilMainWindow(this, m_uilMainWindow.put());
    _zav_CreateTaskPanes(application, application, this, m_taskPanes.put());
    // Needs the task panes from the line before. It is also declared after them, so it is
    // destroyed while they still exist.
    m_taskPaneData = std::make_unique<TaskPaneData>(this, m_taskPanes.get());
    m_event.attach(zbase::KComObject<KVMainWindowEvent>::create());
    m_event->init(this);
}

void KVMainWindow::_OnDestroy()
{
    m_windows.reset();
    // Others may hold the event object longer than this window lives, so its way back is cut
    // before the reference is dropped.
    m_event->forgetWindow();
    m_event.reset();
    m_timer.reset();
}

void KVMainWindow::announce(int code)
{
    zavNotify notify(code, this);
    FireCoreNotify(&notify);
}

void KVMainWindow::SetSize(int width, int height)
{
    // The exchange stores the new size and returns the old one. Setting the same size again is
    // silent, so a listener that sets back what it has just heard starts no endless round.
    if (std::exchange(m_size, QSize(width, height)) != QSize(width, height))
        announce(NotifySize);
}

void KVMainWindow::GetSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

void KVMainWindow::SetPosition(int x, int y)
{
    if (std::exchange(m_position, QPoint(x, y)) != QPoint(x, y))
        announce(NotifyPosition);
}

void KVMainWindow::GetPosition(int *x, int *y)
{
    if (x)
        *x = m_position.x();
    if (y)
        *y = m_position.y();
}

HRESULT KVMainWindow::SetCaption(const WCHAR *text)
{
    // Null empties the caption. Unlike size and position, the same text is announced again.
    m_caption = text ? QString::fromUtf16(text) : QString();
    zavMainWindowNotify notify(NotifyMainWindowCaption, this, 1, m_caption);
    FireCoreNotify(&notify);
    return S_OK;
}

HRESULT KVMainWindow::GetCaption(BSTR *out)
{
    // Listeners run before the caption is copied, so a caption they set in answer is the one
    // returned. The caller frees the string.
    zavVynMainWinGetCaptionNotify ask(this, m_caption);
    FireCoreNotify(&ask);
    *out = bstrFrom(m_caption);
    return S_OK;
}

void KVMainWindow::SetDisplayState(int state)
{
    if (std::exchange(m_displayState, state) == state)
        return;
    announce(NotifyVisible);
    // Going from 0 to 1 marks the window as used; going back to 0 is announced but leaves that
    // mark.
    if (state)
        m_use = InUse;
}

void KVMainWindow::SetWindowState(int state)
{
    if (std::exchange(m_windowState, state) != state)
        announce(NotifyWindowState);
}

IKCoreObjects *KVMainWindow::windows()
{
    return m_windows.get();
}

IKWindow *KVMainWindow::activeWindow()
{
    // The collection is gone after _OnDestroy, and late callers get null.
    return m_windows ? m_windows->activeWindow() : nullptr;
}

KVDocumentWindow *KVMainWindow::activeDocumentWindow()
{
    IKWindow *window = activeWindow();
    // The kind is checked first because a static_cast checks nothing. The casts go through each
    // interface in turn, as the pointer may have to be adjusted at each step.
    return window && window->GetWindowKind() == IKWindow::DocumentWindow
        ? static_cast<KVDocumentWindow *>(static_cast<vynoldapi::DocumentWindow *>(static_cast<IKVynWindow *>(window)))
        : nullptr;
}

IKCoreObjects *KVMainWindow::taskPanes()
{
    return m_taskPanes.get();
}

// The result is null on failure; otherwise the caller owns the reference that QueryInterface
// added.
HRESULT KVMainWindow::commandBars(IUnknown **out)
{
    *out = nullptr;
    // The widget builds its menus from the description of commands.
    return m_shell ? m_shell->QueryInterface(iidOf<IKCommandBars>(), reinterpret_cast<void **>(out)) : E_FAIL;
}

ITimer *KVMainWindow::timer()
{
    // Made when first asked for and kept until _OnDestroy.
    if (!m_timer)
        _zav_CreateTimer(this, m_timer.put());
    return m_timer.get();
}

IActionTarget *KVMainWindow::actionTarget()
{
    // The same object also serves as the general event. Null after _OnDestroy.
    return m_event.get();
}

IGeneralEvent *KVMainWindow::generalEvent()
{
    return m_event.get();
}

void KVMainWindow::setFullScreen(bool on)
{
    if (std::exchange(m_fullScreen, on) == on)
        return;
    // Carries the new value along, which announce() doesn't.
    zavNotify notify(NotifyFullScreen, this, on);
    FireCoreNotify(&notify);
}

