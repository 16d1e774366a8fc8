/*
 * Two adapters through which the core handles Qt widgets: one for top-level windows and one, a
 * template over the interface, for widgets inside them. Both keep a plain pointer to their widget
 * and pass questions about name, handle and activity on to it. Neither owns the widget, so it has
 * to be alive whenever one of these calls arrives.
 */
#pragma once
#include "core/app/window/shell_faces.h"
#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/layer/command.h"

#include <QWidget>

/// Gives a top-level widget its face for the core: geometry, state, caption, and the target of its commands.
class KxWindowBase : public zbase::KNonAddRefReleaseUnknown<IShellWindow> {
public:
    // The pointer is only stored here, so a class that is itself the widget can pass this while it
    // is still being constructed.
    explicit KxWindowBase(QWidget *self);
    virtual ~KxWindowBase();

    /// Where the commands of this window go; null when it has none of its own.
    IActionTarget *actionTarget() const { return m_target.get(); }
    // Borrowed: no reference is added, unlike in Get_WindowEvent(), so the caller must not release
    // it.
    IGeneralEvent *windowEvent() const { return m_event.get(); }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    HWND _Handle() override;
    HRESULT Get_Name(BSTR *name) override;
    HRESULT Get_Active(BOOL *active) override;
    HRESULT Get_UserData(ZVALUE *data) override;
    HRESULT Set_UserData(ZVALUE data) override;
    QWidget *widget() override { return m_self; }
    HRESULT Get_Caption(BSTR *caption) override;
    HRESULT Set_Caption(const WCHAR *caption) override;
    HRESULT Get_Visible(BOOL *visible) override;
    HRESULT Set_Visible(BOOL visible) override;
    HRESULT Activate() override;
    HRESULT Close() override;
    ZAV_WindowState Get_WindowState() override;
    HRESULT Set_WindowState(ZAV_WindowState state) override;
    HRESULT Get_Left(int32_t *left) override;
    HRESULT Set_Left(int32_t left) override;
    HRESULT Get_Top(int32_t *top) override;
    HRESULT Set_Top(int32_t top) override;
    HRESULT Get_Width(int32_t *width) override;
    HRESULT Set_Width(int32_t width) override;
    HRESULT Get_Height(int32_t *height) override;
    HRESULT Set_Height(int32_t height) override;
    HRESULT Get_ActionTarget(IActionTarget **target) override;
    HRESULT Set_ActionTarget(IActionTarget *target) override;
    HRESULT Get_WindowEvent(IGeneralEvent **event) override;
    HRESULT Set_WindowEvent(IGeneralEvent *event) override;

private:
    // Not owned, and used without a null check by the methods that forward to it.
    QWidget *m_self;
    zbase::tv_stdptr<IActionTarget> m_target;
    zbase::tv_stdptr<IGeneralEvent> m_event;
    // Has no meaning to this class, which just hands back what was set last; 0 until then.
    ZVALUE m_userData = 0;
};

/// The same for a widget inside a window: the pages of a document.
template <class I>
class KxBaseCtrlBase : public zbase::KNonAddRefReleaseUnknown<I> {
public:
    explicit KxBaseCtrlBase(QWidget *self)
        : m_self(self)
    {
    }
    virtual ~KxBaseCtrlBase() = default;
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        *out = id == iidOf<I>() || id == iidOf<IUnknown>() ? static_cast<I *>(this) : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    HWND _Handle() override { return m_self->winId(); }
    HRESULT Get_Name(BSTR *name) override { return *name = bstrFrom(m_self->objectName()), S_OK; }
    // isActiveWindow() is true for every widget inside the active window, so a hidden page would
    // count as active without the second condition.
    HRESULT Get_Active(BOOL *active) override { return *active = m_self->isActiveWindow() && m_self->isVisible(), S_OK; }
    HRESULT Get_UserData(ZVALUE *data) override { return *data = m_userData, S_OK; }
    HRESULT Set_UserData(ZVALUE data) override { return m_userData = data, S_OK; }
    QWidget *widget() override { return m_self; }

private:
    QWidget *m_self;
    ZVALUE m_userData = 0;
};
