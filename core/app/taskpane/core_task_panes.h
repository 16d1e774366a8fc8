#pragma once
// The panes beside the document as core objects: what they edit and whether they are shown. Widgets mirror them.
#include "core/base/core_object.h"

struct IKApplication;
struct IKMainWindow;

enum TaskPaneType : int {
    PaneClipArt = 0x82100,
    PaneShapes = 0x82102,
    PaneNewDocument = 0x82000,
    PaneSlideLayout = 0x82200,
    PaneSlideDesign = 0x82201,
    PaneAnimationSchemes = 0x82202,
    PaneCustomAnimation = 0x82203,
    PaneSlideTransition = 0x82204,
    PaneTableStyles = 0x82205,
    PaneReuseSlides = 0x82206,
    PaneColorSchemes = 0x6008,
    PaneFormat = 0x6013,
    PaneObjectSelect = 0x6012,
    PaneBackup = 0x6011,
};

struct IKTaskPane : IKCoreObject {
    virtual int GetType() = 0;
    virtual HRESULT GetCaption(BSTR *caption) = 0;
    virtual HRESULT SetCaption(const WCHAR *caption) = 0;
    virtual BOOL GetVisible() = 0;
    virtual void SetVisible(BOOL visible) = 0;
    virtual BOOL GetActive() = 0;
    /// The pane in front; shows it.
    virtual void Activate() = 0;
    virtual BOOL GetEnabled() = 0;
    virtual void SetEnabled(BOOL enabled) = 0;
    // No reference added.
    virtual IUnknown *GetObjParam() = 0;
    virtual void SetObjParam(IUnknown *param) = 0;
    virtual IUnknown *GetEnvParam() = 0;
    virtual void SetEnvParam(IUnknown *param) = 0;
    /// Asks the pane's widget to read its object again.
    virtual void Update() = 0;
};
Z_NAMED_IID(IKTaskPane)

struct IKTaskPanes : IKCoreObjects {
    /// The pane of a type, made when there is none; no reference added.
    virtual IKTaskPane *GetPane(int type) = 0;
    /// Null when nobody asked for it yet.
    virtual IKTaskPane *FindPane(int type) = 0;
    virtual IKTaskPane *GetActivePane() = 0;
};
Z_NAMED_IID(IKTaskPanes)

/// The record of a pane that asks its widget to refresh.
constexpr int NotifyTaskPaneUpdate = 0x70D;

HRESULT _zav_CreateTaskPanes(IKApplication *application, IKCoreObject *parent, IKMainWindow *window, IKTaskPanes **out);
/// Answers "not handled" to everything.
HRESULT _zav_CreateUilMainWindow(IKMainWindow *window, IUnknown **out);
