#pragma once
// The application object: one per process, the way from anywhere to the current window, dialogs and services.
#include "core/app/window/shell_faces.h"
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "core/layer/shell_service.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QColor>
#include <QIcon>
#include <QPointer>

class KAppIdleService; // core/app/application/idle.h
class KMainWindow;
class KSplashScreen;
class KTips; // core/app/popup/tool_tip.h
class KxMainWindow;
class KxStartup; // core/app/application/startup.h
struct IActionTarget;
struct IAiBeautifyTool; // vyn/api/interfaces/beautify_tool.h
struct IDispatch; // core/base/variant.h
struct IKAppIdleSvr; // core/app/application/idle.h
struct IROStringsMap;
struct IShellDialog; // core/app/dialog/shell_dialog.h

/// Start-up phases for whoever waits until the program has settled.
class KThreadTiming : public QObject {
    Q_OBJECT
public:
    enum State { FilesHandedOver = 2, Settled = 4 };
    QList<int> states() const { return m_states; }
    void setState(int state);
    bool isThreadTimingFinished() const { return m_states.contains(Settled); }
    /// Called once, when the state is reached.
    void registerStatesChangedImpl(int state, QObject *context, const std::function<void()> &callback);

Q_SIGNALS:
    void threadTiming();
    void stateReached(int state);

private:
    QList<int> m_states;
};

struct IShellApplication : IShellBaseCtrl {
    /// With a reference.
    virtual HRESULT Get_CoreApplication(IKApplication **out) = 0;
    /// Without one.
    virtual HRESULT Get_ActiveWindow(IShellWindow **out) = 0;
    virtual bool Get_Terminated() = 0;
    virtual int Get_ModalLevel() = 0;
    virtual void _ProcessMessages() = 0;
    virtual QString Get_Title() = 0;
    virtual HWND GetActiveMainWindowHandle() = 0;
};
Z_NAMED_IID(IShellApplication)

class KCoreApplication : public QApplication {
    Q_OBJECT
public:
    KCoreApplication(int &argc, char **argv, const QString &programKey, const QString &suiteKey);
    ~KCoreApplication() override;

    QString programKey() const { return m_program; }
    QString suiteKey() const { return m_suite; }
    KThreadTiming *getThreadTiming() { return &m_timing; }
    virtual int getRecentFilesMaxCount() { return 100; }
    virtual QStringList libraries() { return {}; }

private:
    QString m_program, m_suite;
    KThreadTiming m_timing;
};

class KApplication : public KCoreApplication {
    Q_OBJECT
public:
    KApplication(int &argc, char **argv, const QString &programKey, const QString &suiteKey);
    ~KApplication() override;

    /// Null while the process runs under another application object, as small tools do.
    static KApplication *instance() { return qobject_cast<KApplication *>(QCoreApplication::instance()); }

    static QIcon loadIcon(const QString &name);
    static IKAppIdleSvr *idleSvr();
    static KAppIdleService *idleService();
    static KTips *tips();
    static KxMainWindow *currentMainWindow();
    QList<KMainWindow *> getMainWindows() const;

    /// True inside ForceIdle(): every command refreshes, whichever window is current.
    static bool isForceUpdateCommand() { return s_forced; }

    void setSplashScreen(KSplashScreen *splash);
    void closeSplashScreen();
    /// Closes and deletes all main windows, in order, before the core goes.
    void cleanUpMainWindow();
    static int exec();

    bool notify(QObject *receiver, QEvent *event) override;

protected:
    static bool s_forced;
    QVector<QPointer<KMainWindow>> m_mainWindows;

private:
    void applySkin();
    bool forwardPointerEvent(QObject *receiver, QEvent *event);

    KAppIdleService *m_idle;
    std::unique_ptr<KTips> m_tips;
    KSplashScreen *m_splash = nullptr;
    bool m_forwarding = false;
};

class KxApplication : public KApplication,
                      public QAbstractNativeEventFilter,
                      public zbase::KNonAddRefReleaseUnknown<IShellApplication>,
                      public KxAppCoreNotify,
                      public KxMainWindowsCoreNotify,
                      public KxWindowsCoreNotify,
                      public KxDocumentsCoreNotify,
                      public KxDocumentCoreNotify,
                      public zbase::KNonAddRefReleaseUnknown<IKShellService> {
    Q_OBJECT
public:
    KxApplication(int &argc, char **argv, const QString &programKey, const QString &suiteKey);
    ~KxApplication() override;

    static KxApplication *instance() { return qobject_cast<KxApplication *>(QCoreApplication::instance()); }

    /// Without a reference; null before the core started.
    static IKApplication *coreApplication();
    static KxMainWindow *currentMainWindow() { return KApplication::currentMainWindow(); }
    /// The window that the object belongs to: by its parents, a command's host, or a pop-up's owner.
    static KxMainWindow *findRelativeMainWindowX(QObject *object);
    /// For commands of windows without a target of their own; may be null.
    static IActionTarget *actionTarget();
    static int getAppType() { return 2; }

    static int messageBox(const QString &text, uint32_t flags = 0);
    static int messageBox(const QString &text, const QString &caption, uint32_t flags);
    static int ExecMessageBox(const QString &text, const QString &caption, uint32_t flags, const QStringList &buttons);
    static bool getColor(QColor *color, const QString &title, bool alpha);

    // IUnknown of all faces: one identity, never counted.
    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

    // IShellApplication
    HWND _Handle() override;
    HRESULT Get_CoreApplication(IKApplication **out) override;
    HRESULT Get_ActiveWindow(IShellWindow **out) override;
    bool Get_Terminated() override { return m_terminated; }
    int Get_ModalLevel() override;
    void _ProcessMessages() override;
    QString Get_Title() override;
    HWND GetActiveMainWindowHandle() override;

    // IKShellService
    /// Switches by number, see KFpccord.
    bool GetCordaleConfig(int id) override;
    QVariant getCordaleConfigValue(qint64 id) override;
    HRESULT NewDialog(int id, IUnknown *objParam, IUnknown *envParam, IGeneralEvent *event, void *userData, IShellDialog **out) override;
    int MessageBoxA(const WCHAR *text, const WCHAR *caption, uint32_t flags) override;
    int InputBox(int id, IROStringsMap *parameters, IROStringsMap **answer, IUnknown *callback = nullptr, void * = nullptr) override;

    /// Keeps the first one, and hears it from then on. Null before the core ends.
    virtual void setCoreApplication(IKApplication *application);
    void setDispatch(IDispatch *dispatch);
    IDispatch *dispatch() const { return m_dispatch; }
    void coreInitComplete();
    KxStartup *startupInfo() const { return m_startup; }
    /// Reads the description of the commands, which all windows share.
    bool setupXmlFromSettings(const QString &path, bool reload);

    /// Called when the core adds a main window.
    virtual KxMainWindow *createMainWindow(void *, IKMainWindow *) { return nullptr; }
    /// Takes a new window into the list and builds its commands. The first one is current.
    void addMainWindow(KxMainWindow *window);
    /// Takes a closed window out of the list and deletes it later. The program ends with its last window.
    void removeMainWindow(KxMainWindow *window);

    QList<QWidget *> getModalStack() const;
    void enterModal() { ++m_modal; }
    void leaveModal(int = 0) { m_modal = qMax(0, m_modal - 1); }
    bool isShellLocked() const { return false; }
    static void ForceIdle();
    virtual bool IsTouchEnabled() const { return false; }

    int getStartupObjectId(const QString &) const { return 0; }
    /// How add-ons for designed slides and the program reach each other. Not owned.
    IAiBeautifyTool *GetAiBeautifyTool() const { return m_beautifyTool; }
    void setAiBeautifyTool(IAiBeautifyTool *tool) { m_beautifyTool = tool; }

    virtual void getAutoSaveFilePath(zbase::tv_wstring *path) { }
    virtual void setAutoSaveFilePath(const QString &) { }
    virtual void setBackupMode(int mode, int minutes) { }
    virtual int GetBackupKeepCacheDays() { return 0; }
    virtual void setBackupKeepCacheDays(int) { }

    // The file menu's list of recent files; the program keeps it.
    virtual QStringList recentFileList() { return {}; }
    virtual void openRecentFile(const QString &path) { openDocumentFromParams(path, {}); }
    virtual void removeRecentFile(const QString &) { }
    virtual void setRecentFilesMaximum(int) { }
    virtual void openDocumentFromParams(const QString &path, const QMap<QString, QString> &parameters) { }

    bool nativeEventFilter(const QByteArray &, void *, long *) override { return false; }

Q_SIGNALS:
    void coreInited();
    void mainWindowAdded(KxMainWindow *window);

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    bool addMainWindowNotify(IKMainWindow *window, zavNotify *notify) override;
    bool removeMainWindowNotify(IKMainWindow *window, zavNotify *notify) override;
    void setStartupInfo(KxStartup *startup) { m_startup = startup; }
    /// Brings what the window in front shows up to date.
    virtual void onIdle(class KIdleEvent *event);

private:
    IKApplication *m_core = nullptr;
    IDispatch *m_dispatch = nullptr;
    KxStartup *m_startup = nullptr;
    IAiBeautifyTool *m_beautifyTool = nullptr;
    int m_modal = 0;
    bool m_terminated = false;
};
