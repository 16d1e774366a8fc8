#pragma once
// Application, main window and window as the core sees them. The program implements them.
// Plain pointers carry no reference and are null when there is none.
#include "core/base/core_object.h"

class GlobalFilterMgr;
struct IActionTarget;
struct IGeneralEvent;
struct IKDocument;
struct IKTextTransactionTool;
struct IKView;
struct IKWindow;
struct IKMainWindow;
struct ITimer;

struct IKApplication : IKCoreObject {
    /// Out with a reference.
    virtual HRESULT queryService(const GUID &id, void **out) = 0;
    virtual IKCoreObjects *mainWindows() = 0;
    /// The first one when none is active.
    virtual IKMainWindow *activeMainWindow() = 0;
    virtual IKWindow *activeWindow() = 0;
    virtual IKDocument *activeDocument() = 0;
    virtual IKView *activeView() = 0;
    /// Of the active document's view.
    virtual IKCoreObject *activeSelection() = 0;
    virtual IKCoreObjects *windows() = 0;
    /// Out with a reference.
    virtual HRESULT automationApplication(IUnknown **out) = 0;
    virtual IUnknown *uilGlobal() = 0;
    /// Opens boxes and dialogs. Not held.
    virtual void setShellApplication(IUnknown *shell) = 0;
    virtual IUnknown *shellApplication() = 0;
    virtual IUnknown *busyTipService() = 0;
    virtual IUnknown *toolTipService() = 0;
    virtual HRESULT TryToQuit() = 0;
    virtual HRESULT LockApp(BOOL lock) = 0;
    /// Made on first request.
    virtual GlobalFilterMgr *getGlobalFilterMgr() = 0;
    virtual void *getImageCacheMgr() = 0;
    virtual void *getSphereCacheMgr() = 0;
    /// Not 0: no background editing now.
    virtual int stateValue() = 0;
    virtual bool isSelectContains() = 0;
    virtual void setSelectContains(bool on) = 0;
};
Z_IID(IKApplication, "60EFEBDA-BED0-405D-A60F-B26F167A1748")

struct IKMainWindow : IKCoreObject {
    virtual void SetSize(int width, int height) = 0;
    virtual void GetSize(int *width, int *height) = 0;
    virtual void SetPosition(int x, int y) = 0;
    virtual void GetPosition(int *x, int *y) = 0;
    virtual HRESULT SetCaption(const WCHAR *text) = 0;
    virtual HRESULT GetCaption(BSTR *out) = 0;
    virtual void SetDisplayState(int state) = 0;
    virtual int GetDisplayState() = 0;
    virtual void SetWindowState(int state) = 0; ///< 1 minimised, 2 maximised
    virtual int GetWindowState() = 0;
    virtual IKCoreObjects *windows() = 0;
    virtual IKWindow *activeWindow() = 0;
    virtual IKCoreObjects *taskPanes() = 0;
    virtual IUnknown *uilMainWindow() = 0;
    /// The window of the user interface. Not held.
    virtual void setShellObject(IUnknown *shell) = 0;
    virtual IUnknown *shellObject() = 0;
    /// Named bars, which also show as pop-up menus. Out with a reference.
    virtual HRESULT commandBars(IUnknown **out) = 0;
    virtual ITimer *timer() = 0;
    virtual IActionTarget *actionTarget() = 0;
    virtual IGeneralEvent *generalEvent() = 0;
};
Z_NAMED_IID(IKMainWindow)

struct IKWindow : IKCoreObject {
    enum Kind { DocumentWindow = 0x1000, ShowWindow = 0x1001 }; ///< shows up to 0x1004

    virtual void SetSize(int width, int height) = 0;
    virtual void GetSize(int *width, int *height) = 0;
    virtual void SetPosition(int x, int y) = 0;
    virtual void GetPosition(int *x, int *y) = 0;
    virtual void SetDisplayState(int state) = 0;
    virtual int GetDisplayState() = 0;
    virtual int GetWindowState() = 0;
    virtual void SetWindowState(int state) = 0;
    virtual IKDocument *GetPresentation() = 0;
    virtual IKView *GetActiveView() = 0;
    virtual IKCoreObjects *GetViews() = 0;
    virtual IKMainWindow *GetMainWindow() = 0;
    virtual HRESULT GetCaption(BSTR *out) = 0;
    virtual HRESULT SetCaption(const WCHAR *text) = 0;
    virtual ITimer *GetTimer() = 0;
    virtual void SetAuxPair(int a, int b) = 0;
    virtual void GetAuxPair(int *a, int *b) = 0;
    virtual int GetWindowKind() = 0;
};
Z_NAMED_IID(IKWindow)

/// The active document's transaction tool; null without a document.
IKTextTransactionTool *GetTransactionTool(IKApplication *application);
