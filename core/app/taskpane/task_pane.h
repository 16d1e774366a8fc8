#pragma once
// Panes beside the document: a command opens each, an adapter connects its widget with the core.
#include "core/app/command/legacy_command.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/window/shell_faces.h"
#include "core/base/notify_sink.h"

#include <QDockWidget>

class KxMainWindow;
class KxTaskPaneApiAdapter;
class KTaskPaneDock;
class KxTaskPaneContainer;
class QStackedWidget;

class KxTaskPaneCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int taskpaneType READ taskpaneType WRITE setTaskpaneType)
    Q_PROPERTY(bool needsDocument MEMBER m_needsDocument)
public:
    Q_INVOKABLE KxTaskPaneCommand(QObject *host, QObject *parent);

    int taskpaneType() const { return m_type; }
    void setTaskpaneType(int type) { m_type = type; }
    /// Opens the pane, or closes it when it is in front.
    void trigger() override;
    void update() override;
    /// Null when the pane has nothing to connect.
    virtual KxTaskPaneApiAdapter *requestApiAdapter(KxTaskPaneContainer *container, IKTaskPane *pane);
    /// It stands beside the other panes instead of taking turns with them.
    virtual bool hasOwnDock() const { return false; }

private:
    int m_type = 0;
    bool m_needsDocument = false;
};

/// One pane of the container. The core sets the parameters, before the widget exists or after.
class KxTaskPaneApiAdapter : public QObject, public IShellBaseCtrl, public KxTaskPaneCoreNotify {
    Q_OBJECT
public:
    KxTaskPaneApiAdapter(KxTaskPaneCommand *command, KxTaskPaneContainer *container, IKTaskPane *pane);
    ~KxTaskPaneApiAdapter() override;

    KxTaskPaneCommand *command() const { return m_command; }
    KxTaskPaneContainer *container() const { return m_container; }
    IKTaskPane *taskPane() const { return m_pane; }
    int typeId() const;
    /// Null until the first showing, and when it was destroyed.
    QWidget *widget() override { return m_widget; }

    virtual HRESULT Activate();
    virtual HRESULT Deactivate();
    virtual HRESULT Update();
    virtual HRESULT IsExposed(BOOL *exposed);
    virtual HRESULT Clear() { return S_OK; }
    virtual HRESULT Get_Caption(BSTR *caption);
    virtual HRESULT Set_Caption(const WCHAR *caption);
    // Out-parameters come with a reference.
    virtual HRESULT Get_ObjParam(IUnknown **param);
    virtual HRESULT Set_ObjParam(IUnknown *param);
    virtual HRESULT Get_EnvParam(IUnknown **param);
    virtual HRESULT Set_EnvParam(IUnknown *param);
    /// The widget was just made; both parameters can be read.
    virtual void widgetCreated() { }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

protected:
    bool visibleNotify(zavNotify *notify) override;
    bool taskPaneCoreNotify(IKTaskPane *pane, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    friend class KxTaskPaneContainer;
    QPointer<KxTaskPaneCommand> m_command;
    KxTaskPaneContainer *m_container;
    IKTaskPane *m_pane;
    QPointer<QWidget> m_widget;
    QPointer<KTaskPaneDock> m_dock; ///< of its own
};

/// Has the name of the pane and a button that closes it.
class KTaskPaneDock : public QDockWidget {
    Q_OBJECT
public:
    KTaskPaneDock(KxMainWindow *window, const QString &name);

Q_SIGNALS:
    void closed(); ///< by the user
    void titleClicked(const QRect &place);

protected:
    void closeEvent(QCloseEvent *event) override;
};

/// The dock that most panes share, and who knows them all.
class KxTaskPaneContainer : public KTaskPaneDock, public KCollectionCoreNotify {
    Q_OBJECT
public:
    /// The core's panes may be null: then the container keeps its own.
    explicit KxTaskPaneContainer(KxMainWindow *window, IKTaskPanes *panes = nullptr);
    ~KxTaskPaneContainer() override;

    /// Made on the first request; null when no command has the type.
    KxTaskPaneApiAdapter *getItem(int type);
    QList<KxTaskPaneApiAdapter *> items() const { return m_items; }
    /// What each dock holds, whether it can be seen or not.
    QVector<QWidget *> panes();
    KxTaskPaneApiAdapter *activeItem() const { return m_active; }
    /// It can be seen.
    bool isActivated(int type) const;
    bool isActivated(const KxTaskPaneCommand *command) const;
    void activateItem(int type);
    void activateItem(KCommand *command);
    void deactivateItem(int type);
    KAbstractListCommand *getCommandsPackage() const;
    /// Those in docks of their own, too, until they are put back. False: none was to be seen.
    bool hideAll();
    void putBack();

Q_SIGNALS:
    void wanted(int type); ///< also when it stands there already

protected:
    bool activeItemNotify(zavNotify *notify) override;

private:
    friend class KxTaskPaneApiAdapter;
    void show(KxTaskPaneApiAdapter *item);
    void hideItem(KxTaskPaneApiAdapter *item);
    void hideDock(QDockWidget *dock);
    /// One that comes where no room is left for it: behind it stands the one that came last.
    void shareColumn(QDockWidget *dock);
    /// Not behind another one in its column.
    bool isInFront(const QDockWidget *dock) const;
    QList<KTaskPaneDock *> docks();
    KxTaskPaneCommand *commandOf(int type) const;

    KxMainWindow *m_window;
    zbase::tv_stdptr<IKTaskPanes> m_panes;
    QStackedWidget *m_stack;
    QList<KxTaskPaneApiAdapter *> m_items;
    QPointer<KxTaskPaneApiAdapter> m_active;
    int m_width = 0; ///< by choice
    QList<QPointer<KTaskPaneDock>> m_hidden;
};

// Panes that the layer names; the program fills most of them.
class KxTpClipArtCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
};
class KxTpNewDocCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
};
class KxTpBackupCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
};
class KxTpColorSchemeCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
};
class KxTpTableStyleCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
};
class KxObjectSelectCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
};
