/*
 * Declares COM-style interfaces whose methods have default bodies, so an implementer overrides
 * just what it supports. The defaults answer E_NOTIMPL, null, zero or the normal state and leave
 * out-parameters untouched, so a caller has to check the result before it reads one. IShellWindow
 * builds on the base with caption, visibility, state, position and events.
 */
#pragma once
// How the core and the automation reach windows, panes and dialogs without knowing any widget.
#include "core/base/strings.h"
#include "core/base/unknown.h"

struct IActionTarget;
struct IGeneralEvent;
class QWidget;

// The numbers start at 1, so a zeroed variable names no state.
enum ZAV_WindowState : int32_t { WindowNormal = 1, WindowMaximized = 2, WindowMinimized = 3, WindowFullScreen = 4 };

/// Any control that stands for a core object.
struct IShellBaseCtrl : IUnknown {
    // The order of the virtual methods fixes their slots in the table: a method put between others
    // shifts the later ones for callers built earlier.
    virtual HWND _Handle() { return 0; }
    virtual HRESULT Get_Name(BSTR *name) { return E_NOTIMPL; }
    virtual HRESULT Get_Active(BOOL *active) { return E_NOTIMPL; }
    virtual HRESULT Get_UserData(ZVALUE *data) { return E_NOTIMPL; }
    virtual HRESULT Set_UserData(ZVALUE data) { return E_NOTIMPL; }
    virtual QWidget *widget() { return nullptr; }
};
Z_NAMED_IID(IShellBaseCtrl)

struct IShellWindow : IShellBaseCtrl {
    virtual HRESULT Get_Caption(BSTR *caption) { return E_NOTIMPL; }
    virtual HRESULT Set_Caption(const WCHAR *caption) { return E_NOTIMPL; }
    virtual HRESULT Get_Visible(BOOL *visible) { return E_NOTIMPL; }
    virtual HRESULT Set_Visible(BOOL visible) { return E_NOTIMPL; }
    virtual HRESULT Activate() { return E_NOTIMPL; }
    virtual HRESULT Close() { return E_NOTIMPL; }
    // Returns the state itself and not an HRESULT, so a class without an override can't be told
    // from a window in its normal state.
    virtual ZAV_WindowState Get_WindowState() { return WindowNormal; }
    virtual HRESULT Set_WindowState(ZAV_WindowState state) { return E_NOTIMPL; }
    // Device pixels.
    virtual HRESULT Get_Left(int32_t *left) { return E_NOTIMPL; }
    virtual HRESULT Set_Left(int32_t left) { return E_NOTIMPL; }
    virtual HRESULT Get_Top(int32_t *top) { return E_NOTIMPL; }
    virtual HRESULT Set_Top(int32_t top) { return E_NOTIMPL; }
    virtual HRESULT Get_Width(int32_t *width) { return E_NOTIMPL; }
    virtual HRESULT Set_Width(int32_t width) { return E_NOTIMPL; }
    virtual HRESULT Get_Height(int32_t *height) { return E_NOTIMPL; }
    virtual HRESULT Set_Height(int32_t height) { return E_NOTIMPL; }
    /// Neither is counted by callers that ask through actionTarget(); out-parameters come with a reference.
    virtual HRESULT Get_ActionTarget(IActionTarget **target) { return E_NOTIMPL; }
    virtual HRESULT Set_ActionTarget(IActionTarget *target) { return E_NOTIMPL; }
    virtual HRESULT Get_WindowEvent(IGeneralEvent **event) { return E_NOTIMPL; }
    virtual HRESULT Set_WindowEvent(IGeneralEvent *event) { return E_NOTIMPL; }
};
Z_IID(IShellWindow, "46A3354E-735A-4F39-B98D-46FB6647B18B")
