/*
 * Answers the core's questions about a top-level widget by asking the Qt widget behind it each
 * time, so geometry, caption, visibility and state are not cached here. Only the user data, the
 * command target and the event object are stored in this class. Getters with an out-pointer return
 * E_POINTER when it is null, and setters return S_OK whatever the widget made of the request.
 */
#include "core/app/window/window_base.h"

#include "core/app/popup/show_menu.h"

#include <QWidget>

KxWindowBase::KxWindowBase(QWidget *self)
    : m_self(self)
{
}

KxWindowBase::~KxWindowBase() = default;

HRESULT KxWindowBase::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    // The three ids give the same pointer, so a caller can compare the results to see whether it
    // holds the same object. No reference is added here.
    const bool known = id == iidOf<IUnknown>() || id == iidOf<IShellWindow>() || id == iidOf<IShellBaseCtrl>();
    *out = known ? static_cast<IShellWindow *>(this) : nullptr;
    return known ? S_OK : E_NOINTERFACE;
}

HWND KxWindowBase::_Handle()
{
    return m_self->winId();
}

HRESULT KxWindowBase::Get_Name(BSTR *name)
{
    if (!name)
        return E_POINTER;
    *name = bstrFrom(m_self->objectName());
    return S_OK;
}

HRESULT KxWindowBase::Get_Active(BOOL *active)
{
    if (!active)
        return E_POINTER;
    *active = m_self->isActiveWindow();
    return S_OK;
}

HRESULT KxWindowBase::Get_UserData(ZVALUE *data)
{
    if (!data)
        return E_POINTER;
    *data = m_userData;
    return S_OK;
}

HRESULT KxWindowBase::Set_UserData(ZVALUE data)
{
    m_userData = data;
    return S_OK;
}

HRESULT KxWindowBase::Get_Caption(BSTR *caption)
{
    if (!caption)
        return E_POINTER;
    *caption = bstrFrom(m_self->windowTitle());
    return S_OK;
}

HRESULT KxWindowBase::Set_Caption(const WCHAR *caption)
{
    m_self->setWindowTitle(toQString(caption));
    return S_OK;
}

HRESULT KxWindowBase::Get_Visible(BOOL *visible)
{
    if (!visible)
        return E_POINTER;
    *visible = m_self->isVisible();
    return S_OK;
}

HRESULT KxWindowBase::Set_Visible(BOOL visible)
{
    m_self->setVisible(visible);
    return S_OK;
}

HRESULT KxWindowBase::Activate()
{
    // The toolkit doesn't notice who becomes active beside open menus and cards.
    if (!m_self->isActiveWindow())
        closePopups();
    // Only the minimised bit is cleared: a window that was maximised before it was minimised comes
    // back maximised.
    if (m_self->isMinimized())
        m_self->setWindowState(m_self->windowState() & ~Qt::WindowMinimized);
    m_self->raise();
    m_self->activateWindow();
    return S_OK;
}

HRESULT KxWindowBase::Close()
{
    // QWidget::close() returns false when the close event was ignored, which the core sees as
    // E_ABORT with the window still open.
    return m_self->close() ? S_OK : E_ABORT;
}

ZAV_WindowState KxWindowBase::Get_WindowState()
{
    // The flags can be set together, so their order here decides: maximised and minimised at once
    // is reported as WindowMinimized.
    const Qt::WindowStates state = m_self->windowState();
    return state & Qt::WindowMinimized ? WindowMinimized
        : state & Qt::WindowFullScreen ? WindowFullScreen
        : state & Qt::WindowMaximized  ? WindowMaximized
                                       : WindowNormal;
}

HRESULT KxWindowBase::Set_WindowState(ZAV_WindowState state)
{
    switch (state) {
    case WindowMaximized:
        m_self->setWindowState(Qt::WindowMaximized);
        break;
    case WindowMinimized:
        // Adds the bit to the others so that Activate() can return to the earlier state. The other
        // cases replace the whole state.
        m_self->setWindowState(m_self->windowState() | Qt::WindowMinimized);
        break;
    case WindowFullScreen:
        m_self->setWindowState(Qt::WindowFullScreen);
        break;
    default:
        m_self->setWindowState(Qt::WindowNoState);
    }
    return S_OK;
}

HRESULT KxWindowBase::Get_Left(int32_t *left)
{
    return left ? (*left = m_self->x(), S_OK) : E_POINTER;
}

HRESULT KxWindowBase::Set_Left(int32_t left)
{
    m_self->move(left, m_self->y());
    return S_OK;
}

HRESULT KxWindowBase::Get_Top(int32_t *top)
{
    return top ? (*top = m_self->y(), S_OK) : E_POINTER;
}

HRESULT KxWindowBase::Set_Top(int32_t top)
{
    m_self->move(m_self->x(), top);
    return S_OK;
}

HRESULT KxWindowBase::Get_Width(int32_t *width)
{
    return width ? (*width = m_self->width(), S_OK) : E_POINTER;
}

HRESULT KxWindowBase::Set_Width(int32_t width)
{
    // Sizes leave out the window frame, while x() and y() of a top-level window include it.
    m_self->resize(width, m_self->height());
    return S_OK;
}

HRESULT KxWindowBase::Get_Height(int32_t *height)
{
    return height ? (*height = m_self->height(), S_OK) : E_POINTER;
}

HRESULT KxWindowBase::Set_Height(int32_t height)
{
    m_self->resize(m_self->width(), height);
    return S_OK;
}

HRESULT KxWindowBase::Get_ActionTarget(IActionTarget **target)
{
    if (!target)
        return E_POINTER;
    *target = m_target.get();
    // The caller gets a reference of its own and has to release it. With no target set the answer
    // is null and still S_OK.
    if (*target)
        (*target)->AddRef();
    return S_OK;
}

HRESULT KxWindowBase::Set_ActionTarget(IActionTarget *target)
{
    m_target = target;
    return S_OK;
}

HRESULT KxWindowBase::Get_WindowEvent(IGeneralEvent **event)
{
    if (!event)
        return E_POINTER;
    *event = m_event.get();
    if (*event)
        (*event)->AddRef();
    return S_OK;
}

HRESULT KxWindowBase::Set_WindowEvent(IGeneralEvent *event)
{
    m_event = event;
    return S_OK;
}
