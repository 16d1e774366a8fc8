#pragma once
// The program's own faces of application, document, window and view. The automation interfaces stand on them, so
// that one object answers the core, the program and scripts.
// Pointers come without a reference, null where there is nothing.
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/view.h"

#include <QRect>

struct IKThumbnailWindow; // vyn/api/interfaces/document_window.h
struct IKVynView;
struct IKVynViewPage; // vyn/api/interfaces/document_window.h
struct IKVynViewPages; // vyn/api/interfaces/document_window.h
namespace drawing {
class ShapeTreeControl; // core/edit/shape_tree_control.h
}
namespace drawing {
class IThemeAgent; // core/drawing/theme_agent.h
}

struct IKVynApplication : IKApplication {
    /// A box with KBoxFlags; answers the number of the button. 0 when nobody could see it or scripts forbid boxes.
    virtual int showMessageBox(const QString &text, uint32_t flags) = 0;
    /// The font's family is on this computer; letter case doesn't count.
    virtual bool isInstalledFont(const WCHAR *family) = 0;
    // While text or shapes are dragged over a view of this program. Drags may overlap.
    virtual void enterDropProcess() = 0;
    virtual void leaveDropProcess() = 0;
    virtual bool isInDropProcess() = 0;
    /// A file is being opened or saved.
    virtual bool isFileOperationRunning() = 0;
};
Z_IID(IKVynApplication, "07F855D6-F1CF-4216-B0B0-D477FF0BED46")

struct IKPresentation : IKDocument {
    /// The theme of the slide that the user works on; null when there is none.
    virtual drawing::IThemeAgent *GetCurrentThemeAgent() = 0;
    /// For a new window of the document, from 1. Numbers are never given twice.
    virtual int NextWindowNumber() = 0;
    /// Tells all its windows to look at the document again.
    virtual void NotifyDocumentWindows() = 0;
};
Z_IID(IKPresentation, "EADC2B49-3248-460B-896D-25824452C5AD")

/// A main window of the program, as the core knows it.
struct IKVynMainWindow : IKMainWindow {
    enum Kind { FrameWindow = 0, DocumentMainWindow = 1 };
    virtual int GetKind() = 0;
    virtual void SetKind(int kind) = 0;

    /// In use from the first document or the first showing on. The program doesn't end while such a window is there.
    enum Use { InUse = 0, Unused = 2 };
    virtual int GetUse() = 0;
    virtual void SetUse(int use) = 0;
};
Z_IID(IKVynMainWindow, "1513021B-FBC8-4906-9A92-681B72FC20FE")

struct IKVynWindow : IKWindow {
    virtual IKVynViewPages *GetViewPages() { return nullptr; }
    virtual IKVynViewPage *GetActiveViewPage() { return nullptr; }
    virtual IKVynView *GetPaneByKind(int kind) { return nullptr; }
    virtual IKVynView *GetActivePaneCore() { return nullptr; }
    virtual IKThumbnailWindow *GetThumbnailWindow() { return nullptr; }
};
Z_IID(IKVynWindow, "971222D0-F236-4E60-945E-775702816DD7")

/// A small bar that people and programs show over a running show. The widget of the show hears of each change.
struct IKShowToolBar : IKCoreObject {
    virtual void SetVisible(int visible) = 0;
    virtual int IsVisible() = 0;
};

/// The time that is left.
struct IKCountDownToolBar : IKShowToolBar {
    static constexpr uint32_t ObjectKind = 21, InterfaceKind = 0;
    /// Shows it with the time that was chosen last, also where another one runs.
    virtual void Restart() = 0;
};
Z_NAMED_IID(IKCountDownToolBar)

/// Times of the slide and of the whole show while they are rehearsed.
struct IKRehearsalToolBar : IKShowToolBar {
    static constexpr uint32_t ObjectKind = 17, InterfaceKind = 0;
    enum State { Running = 0, Paused = 1 };
    virtual void SetState(int state) = 0;
    virtual int GetState() = 0;
    /// The times have jumped.
    virtual void Refresh() = 0;
};
Z_NAMED_IID(IKRehearsalToolBar)

/// The window of a running show, full screen or not.
struct IKSlideShowWindow : IKVynWindow {
    virtual IKView *GetActiveShowView() { return GetActiveView(); }
    virtual BOOL QueryActive() = 0;
    virtual HWND GetHwnd() = 0;
    virtual void SetHwnd(HWND window) = 0;
    /// The document window with the speaker's desk; null when there is none.
    virtual IKVynWindow *GetDeskWindow() = 0;
    // Made hidden when they are first asked for. Null when the window is gone; no reference added.
    virtual IKCountDownToolBar *GetCountDownToolBar() = 0;
    virtual IKRehearsalToolBar *GetRehearsalToolBar() = 0;
};
Z_NAMED_IID(IKSlideShowWindow)

struct IKVynView : IKView {
    /// The model of the shown slide, master or layout; out with a reference.
    virtual HRESULT GetShownSlide(IUnknown **out) { return E_FAIL; }
    virtual drawing::ShapeTreeControl *GetShownShapeTreeControl() { return nullptr; }
    virtual IKVynViewPage *GetViewPage() { return nullptr; }
};
Z_IID(IKVynView, "6810C035-CDBE-4D5B-BD31-32D3E8D45572")
