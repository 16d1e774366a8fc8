#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/status_texts.h"

#include <QPoint>
#include <QSize>

#include <memory>

class KVDocumentWindow;
class KVMainWindowEvent;
class KVWindowsInMainWindow;
class TaskPaneData;
struct IKTaskPanes;

/// A main window of the program, for everybody who knows no widget: its documents, its place on the screen, its task
/// panes, and the target of its commands. The widget mirrors it.
class KVMainWindow : public KCoreObject<IKVynMainWindow>, public IKStatusTexts {
    Z_MAP_BEGIN(KVMainWindow)
    Z_ITEM(IKVynMainWindow)
    Z_ITEM(IKMainWindow)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKStatusTexts)
    Z_MAP_END
public:
    KVMainWindow();
    virtual ~KVMainWindow();
    /// With one reference for the caller; in no collection yet.
    static HRESULT create(IKApplication *application, IKVynMainWindow **out);
    void _OnDestroy() override;

    KVWindowsInMainWindow *documentWindows() const { return m_windows.get(); }
    /// Null while a slide show or nothing is in front.
    KVDocumentWindow *activeDocumentWindow();
    TaskPaneData &taskPaneData() { return *m_taskPaneData; }
    bool isFullScreen() const { return m_fullScreen; }
    void setFullScreen(bool on);

    void SetSize(int width, int height) override;
    void GetSize(int *width, int *height) override;
    void SetPosition(int x, int y) override;
    void GetPosition(int *x, int *y) override;
    HRESULT SetCaption(const WCHAR *text) override;
    /// What the widget shows in its title bar.
    HRESULT GetCaption(BSTR *out) override;
    void SetDisplayState(int state) override;
    int GetDisplayState() override { return m_displayState; }
    void SetWindowState(int state) override;
    int GetWindowState() override { return m_windowState; }
    IKCoreObjects *windows() override;
    IKWindow *activeWindow() override;
    IKCoreObjects *taskPanes() override;
    IUnknown *uilMainWindow() override { return m_uilMainWindow.get(); }
    void setShellObject(IUnknown *shell) override { m_shell = shell; }
    IUnknown *shellObject() override { return m_shell; }
    HRESULT commandBars(IUnknown **out) override;
    ITimer *timer() override;
    IActionTarget *actionTarget() override;
    IGeneralEvent *generalEvent() override;

    int GetKind() override { return m_kind; }
    void SetKind(int kind) override { m_kind = kind; }
    int GetUse() override { return m_use; }
    void SetUse(int use) override { m_use = use; }
    QString statusText(Text which) override { return m_statusTexts[which]; }
    void setStatusText(Text which, const QString &text) override { m_statusTexts[which] = text; }

private:
    void init(IKApplication *application);
    void announce(int code);

    zbase::tv_stdptr<KVWindowsInMainWindow> m_windows;
    zbase::tv_stdptr<KVMainWindowEvent> m_event;
    zbase::tv_stdptr<IKTaskPanes> m_taskPanes;
    std::unique_ptr<TaskPaneData> m_taskPaneData;
    zbase::tv_stdptr<IUnknown> m_uilMainWindow;
    zbase::tv_stdptr<ITimer> m_timer;
    IUnknown *m_shell = nullptr; ///< holds us
    QSize m_size { 0, 0 };
    QPoint m_position;
    QString m_caption, m_statusTexts[IKStatusTexts::Count];
    int m_displayState = 0, m_windowState = 0;
    int m_kind = FrameWindow, m_use = Unused;
    bool m_fullScreen = false;
};
