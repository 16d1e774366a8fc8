#pragma once
// Bars and pop-up menus of a main window, by their names. Handlers get them from IKMainWindow::commandBars.
#include "core/base/core_object.h"

struct VARIANT;

struct IKCommandBar : IKCoreObject {
    virtual HRESULT GetName(BSTR *name) = 0;
    /// Runs it as a pop-up menu at a screen point in device pixels; returns when it has closed.
    virtual HRESULT ShowPopup(const VARIANT &x, const VARIANT &y) = 0;
    // Two switches that are kept for those who ask.
    virtual HRESULT SetSwitch(int number, int value) = 0;
    virtual int GetSwitch(int number) = 0;
};
Z_NAMED_IID(IKCommandBar)

struct IKCommandBars : IKCoreObjects {
    /// By name or by number from 1; with a reference. E_INVALIDARG when there is none.
    virtual HRESULT Item(const VARIANT &index, IKCommandBar **out) = 0;
    virtual BOOL IsReady() = 0;
};
Z_IID(IKCommandBars, "0002EB0D-FFFE-0000-C000-000000111146")
