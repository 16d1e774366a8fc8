#pragma once
// The main window: ribbon on top, documents and docked panes in the middle, status bar below.
#include "core/app/window/window_base.h"
#include "core/base/notify_sink.h"

#include <QPointer>
#include <QSettings>

class KxMiniToolBar; // core/app/popup/mini_tool_bar.h
class KApplication;
class KCommand;
class KCommands; // core/app/command/commands.h
class KMdiArea; // core/app/window/sub_window.h
class KRbTabWidget; // core/app/ribbon/ribbon.h
class KStatusBar; // core/app/ribbon/status_bar.h
class KSubWindow; // core/app/window/sub_window.h
class KxApplication;
class KxCustomRibbonConfig;
class KxFileMenuWidget;
class KxFormatGetter; // core/app/command/format_helper.h
class KxMainWindow;
class KxSubWindow; // core/app/window/sub_window.h
class KxTaskPaneContainer; // core/app/taskpane/task_pane.h
class KShortcuts; // core/app/window/shortcuts.h
class QDockWidget;
class QMainWindow;
struct IKApplication;

class KMainWindow : public QWidget, public KCommandBarsCoreNotify {
    Q_OBJECT
public:
    explicit KMainWindow(KApplication *application);
    ~KMainWindow() override;

    /// Null until the description was read.
    KCommands *commands() const { return m_commands; }
    KRbTabWidget *headerBar() const { return m_header; }
    KStatusBar *statusBar() const { return m_statusBar; }
    KShortcuts *shortcuts() const { return m_shortcuts; }
    KMdiArea *getMdiArea() const { return m_mdiArea; }
    void InitMdiArea(KMdiArea *area);
    KSubWindow *currentSubWindow() const;
    /// Holds the document area and everything that docks beside it.
    QMainWindow *dockArea() const { return m_dockArea; }
    void addDockWidget(Qt::DockWidgetArea area, QDockWidget *dock);
    void splitDockWidget(QDockWidget *first, QDockWidget *second, Qt::Orientation direction);

    QString caption() const { return windowTitle(); }
    void setCaption(const QString &caption);
    virtual void updateTitle() { }
    virtual void showToFront();
    void ensureWinId() { winId(); }
    int uniqueId() const { return m_id; }

    virtual KApplication *application() const { return m_application; }
    virtual KStatusBar *createStatusBar(KCommand *command);
    virtual void refreshToolBarGroup(bool) { }
    virtual void _CreateFontMissRemind(KCommand *) { }
    virtual void _CreateQuickHelpBar(KCommand *) { }
    /// 1 is the ordinary one.
    virtual void setDisplayMode(int mode) { m_displayMode = mode - 1; }
    /// Switches commands for a component that protects documents. False when the id is unknown.
    virtual bool executeIdZavEx(const QString &) { return false; }
    virtual void closeWindow() { close(); }
    virtual QWidget *currentView() { return nullptr; }
    /// Names the description of the commands; false when the window has none.
    virtual bool ribbonDescriptionFile(QString &) { return false; }
    virtual void startPendingShows() { }
    virtual KxFormatGetter *formatGetter() { return nullptr; }

    // For add-ons, which know them; the program itself asks none of these.
    virtual void rebuildDeviceDependentResources() { }
    virtual IKCoreNotifyFilter *commandBarNotifyFilter() { return nullptr; }
    virtual QWidget *createDrTipWidget() { return nullptr; }
    virtual QWidget *drTipWidget() { return nullptr; }
    virtual void pyrelNotifyOpenFiles(const QStringList &, const QVariantMap &) { }
    virtual void updatePluginPageTaskPane() { }
    virtual void reattachTopLevels() { }
    virtual bool isBlankPresentation(IUnknown *, int *) { return false; }
    virtual bool globalFlag() const { return false; }
    virtual void setGlobalFlag(bool) { }
    virtual int toolbarGroupIndex() const { return 0; }

    /// Reads the description and builds ribbon, status bar and shortcuts from it. Once, after construction.
    virtual void buildCommands();
    /// The panel behind the file button, at one of its entries when named.
    void openFileMenu(const QString &entry = QString());
    /// Opens a context menu or float bar of the description at a screen point.
    void popupCommandBar(const QString &name, const QPoint &position);
    /// The small tool bar that belongs to a context menu. selected: because something was just selected, without the menu.
    KxMiniToolBar *showMiniToolBar(const QString &menu, bool selected, const QPoint &position);
    virtual bool isMiniToolBarWanted(bool) const { return true; }

Q_SIGNALS:
    void mainWindowFirstShown(KxMainWindow *window);

public Q_SLOTS:
    virtual void mdiSubWindowChange();

protected:
    virtual void mainwindowFirstShownEvent(QEvent *);
    bool event(QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    KApplication *m_application;
    KCommands *m_commands = nullptr;
    KRbTabWidget *m_header;
    QMainWindow *m_dockArea;
    KMdiArea *m_mdiArea = nullptr;
    KStatusBar *m_statusBar = nullptr;
    KShortcuts *m_shortcuts = nullptr;
    KxFileMenuWidget *m_fileMenu = nullptr;
    int m_id;
    int m_displayMode = 0;
    bool m_firstShown = false;
};

class KxMainWindow : public KMainWindow,
                     public KxWindowBase,
                     public KxMainWindowCoreNotify,
                     public KxWindowsCoreNotify {
    Q_OBJECT
public:
    /// The core window may be null.
    KxMainWindow(KxApplication *application, IKMainWindow *core, bool = false);
    ~KxMainWindow() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    IKMainWindow *coreMainWindow() const { return m_core; }
    IKApplication *getCoreApplication() const;
    /// No reference added.
    IKView *getActiveCoreView() const;
    KxTaskPaneContainer *taskpaneContainer() const { return m_taskPanes; }
    /// Null on a tab without a document.
    KxSubWindow *currentDocumentWindow() const;
    QWidget *currentView() override;
    bool curSubwindowIsPluginPage() const;

    virtual void set2022PrintPreview(bool on) { m_printPreview = on; }

    /// Where F6 stops: the tabs of the ribbon, the panes of the document, the pane beside it,
    /// the status bar.
    QVector<QWidget *> focusStops() const;
    /// The keys go to the next stop, or with -1 to the one before.
    void moveFocus(int direction);

    void restoreWindowRect();
    void setLastState(const QString &name, int value);
    int lastState(const QString &name, int otherwise = 0) const;

    virtual QWidget *createSubWindow(IKWindow *) { return nullptr; }
    /// With the container of task panes, when the description has any.
    void buildCommands() override;

protected:
    bool addWindowNotify(IKWindow *window, zavNotify *notify) override;
    bool removeWindowNotify(IKWindow *window, zavNotify *notify) override;
    bool windowsActiveNotify(IKWindow *window, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;
    void closeEvent(QCloseEvent *event) override;
    void setTaskPaneContainer(KxTaskPaneContainer *container) { m_taskPanes = container; }

private:
    friend class KxTaskPaneContainer;
    void saveWindowRect();

    IKMainWindow *m_core;
    KxTaskPaneContainer *m_taskPanes = nullptr;
    KxCustomRibbonConfig *m_ribbonConfig = nullptr;
    bool m_printPreview = false;
};

/// Which places of the ribbon the user changed; nothing can be changed yet.
class KxCustomRibbonConfig {
public:
    void init() { }
};
