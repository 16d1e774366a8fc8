#pragma once
#include "core/base/core_object.h"
#include "vyn/application/backup/backup_schedule.h"
#include "vyn/application/exit_monitor.h"
#include "vyn/api/interfaces/application_base.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/setting_receiver.h"

#include <QHash>
#include <QObject>
#include <QSet>

#include <memory>

class KRecentFiles; // vyn/application/collections/recent_files.h
class KModelessDialogs; // vyn/application/services/modeless_dialogs.h
class KVynIOProgressAccepter;
class KVDocumentWindow;
class KVAppWindows; // vyn/application/windows/document_windows.h
class KVExtraColors;
class KVGlobalWindows; // vyn/application/collections/main_windows.h
class KVMainWindows; // vyn/application/collections/main_windows.h
class KVOptions; // vyn/application/services/options.h
class KVPresentation;
class KVPresentations; // vyn/application/presentation/presentations.h
class KVAppSlideShowWindows; // vyn/application/windows/show/slide_show_windows.h
struct IKSettings; // vyn/api/interfaces/settings.h
struct IKShellService; // core/layer/shell_service.h
struct VynOpenArgs;
enum ApplicationEvent : int32_t;
namespace drawing {
class VisualImageCacheManager;
}
namespace vynoldapi {
struct _Application; // vyn/api/interfaces/application.h
}

/// Part of an add-on that keeps data of its own beside presentations.
struct IExtDataHandler {
    virtual ~IExtDataHandler() = default;
    /// A new or opened presentation is complete; it is the last of the open ones.
    virtual void importExtData() = 0;
};

/// How a new presentation is made.
struct NewDocumentArgs {
    int number = 0; ///< of the untitled document; 0: the next one
    bool withWindow = true;
    IKMainWindow *targetWindow = nullptr; ///< where its window should appear
    bool activate = true; ///< it comes to the front
};

/// Shared with vynoldapi::_Application in the object that scripts see.
struct KVApplicationFace : virtual vynoldapi::ApplicationBase { };

/// The running program: the way from anywhere to documents, windows, settings and services. Scripts see it as the
/// application, the core as IKApplication. One per process, made on first use, filled by initialize(). A class above adds
/// what only scripts ask for (ScriptApplication, vyn/automation).
class KVApplication : public KCoreObject<KVApplicationFace>,
                      public IKApplicationInfo,
                      public IMischanceManager,
                      public INewTemplate,
                      public INotifyRegister,
                      public IEventNotifyEx,
                      public IKEzuAppHost,
                      public IAppThemeHelper,
                      public IKDisableBackup,
                      public IKSettingNotifyReceiver {
    Z_MAP_BEGIN(KVApplication)
    Z_ITEM(vynoldapi::ApplicationBase)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKApplication)
    Z_ITEM(IKVynApplication)
    Z_ITEM(IKApplicationInfo)
    Z_ITEM(IMischanceManager)
    Z_ITEM(INewTemplate)
    Z_ITEM(INotifyRegister)
    Z_ITEM(IEventNotify)
    Z_ITEM(IEventNotifyEx)
    Z_ITEM(IKEzuAppHost)
    Z_ITEM(IAppThemeHelper)
    Z_ITEM(IKDisableBackup)
    if (SUCCEEDED(queryExtension(id, out)))
        return S_OK;
    Z_MAP_END
public:
    /// Not counted for the caller.
    static KVApplication *getInstance();

    /// Another program of the suite runs this one and shares its settings for backups. Before initialize().
    static void setFrameworkHosted(bool on) { s_isFrameworkHosted = on; }
    static bool isFrameworkHosted() { return s_isFrameworkHosted; }
    /// Makes the objects below it. Once, by the core entry, which becomes its parent.
    HRESULT initialize(IKCoreObject *entry);
    void _OnDestroy() override;

    // ---- What belongs to it; no references added ----
    IKSettings *settings() const { return m_settings.get(); }
    KVOptions *options() const { return m_options.get(); }
    KVPresentations *presentations() const { return m_presentations.get(); }
    KVAppWindows *appWindows() const { return m_windows.get(); }
    KVMainWindows *mainWindowCollection() const { return m_mainWindows.get(); }
    KVGlobalWindows *globalWindows() const { return m_globalWindows.get(); }
    KVAppSlideShowWindows *slideShowWindows() const { return m_slideShowWindows.get(); }
    KRecentFiles *recentFiles(); ///< made on first request
    KModelessDialogs &modelessDialogs() { return *m_dialogs; }
    /// The one that shows documents; made when there is none. Null in a program without windows.
    zbase::tv_stdptr<IKVynMainWindow> documentMainWindow();
    /// Boxes and dialogs; null when nobody could see them.
    zbase::tv_stdptr<IKShellService> shellService() const;
    enum Alerts { NoAlerts = 1, AllAlerts = 2 };
    bool showsAlerts() const { return m_alerts == AllAlerts; }
    KVPresentation *activePresentation();

    // ---- Documents ----
    /// Without a window and not yet among the open ones; out with a reference.
    HRESULT NewFreeDocument(const NewDocumentArgs &args, KVPresentation **out);
    /// E_FAIL when a listener forbids it, unless forced.
    HRESULT NewDocument(const NewDocumentArgs &args, KVPresentation **out, bool force = false);
    /// Reads a file; what came of it stands in args.status. When the file is open already, out is the open document.
    HRESULT OpenFreeDocument(VynOpenArgs &args, KVPresentation **out);
    /// The whole way: listeners, reading, windows. Answers what became of it.
    HRESULT OpenDocument(VynOpenArgs &args, KVPresentation **out);
    /// Loads a file whose macros serve all presentations. S_FALSE, as no document came of it.
    HRESULT openAddIn(const QString &path, bool quiet);
    /// Puts a document's windows into a main window and shows them.
    void _AddWindows(IKMainWindow *target, KVPresentation *presentation, bool activate);
    /// With its widgets. S_FALSE when it stands there already.
    HRESULT moveWindow(KVDocumentWindow *window, IKVynMainWindow *target);
    /// Into a main window of its own, on a display that shows none of the program's yet, where there is one.
    HRESULT moveToNewWindow(KVDocumentWindow *window);
    /// As people want them: each in a main window of its own, which the desktop lists, or all in one.
    void spreadWindows();
    void showWindow(IKVynMainWindow *main, vynoldapi::DocumentWindow *window, bool activate);
    int nextNewDocumentNumber() { return ++m_lastDocumentNumber; }
    /// The user's own template for blank presentations; empty when there is none.
    QString findUserBlankTemplate() const;
    /// S_FALSE without such a template.
    HRESULT openUserBlankTemplate();
    /// All presentations that live, in a collection or not.
    void addLivePresentation(KVPresentation *presentation);
    bool removeLivePresentation(KVPresentation *presentation); ///< false: it never was one
    /// For crash reports: what is open.
    KExceptExitMonitor &getExitMonitor() { return m_exitMonitor; }
    /// KxStartup::AppMode bits. A program without windows doesn't wait for them when it ends.
    void setAppModeBits(uint32_t bits);
    uint32_t getAppModeBits() const { return m_modeBits; }
    bool hasPresentations() const { return !m_livePresentations.empty(); }
    /// Not owned, and there until the program ends. They are called in the order in which they came.
    void addExtDataHandler(IExtDataHandler *handler) { m_extDataHandlers.push_back(handler); }
    void ImportExtDataHandlers();
    /// Tells the listeners of every open presentation that views look different.
    void firePresentationsChanged();
    /// An IKDisableBackup::BackupMode; the minutes are for timed ones.
    void setBackupMode(int mode, int minutes);
    /// False when a listener asks to stop.
    bool fireEvent(IUnknown *sender, ApplicationEvent event, int32_t value, const QString &name);
    /// While it lives, a macro runs: all that it does to a presentation is one undo step of this name.
    class MacroStep {
    public:
        MacroStep(KVApplication *application, const QString &name)
            : m_application(application)
            , m_outer(std::exchange(application->m_macroStep, { name, application->m_lastMacro + 1 }))
        {
            ++application->m_lastMacro;
        }
        ~MacroStep();
        MacroStep(const MacroStep &) = delete;

    private:
        friend class KVApplication;
        struct Run {
            QString name;
            int number = 0; ///< 0: none
        };
        KVApplication *const m_application;
        const Run m_outer;
    };
    const MacroStep::Run &macroStep() const { return m_macroStep; }
    void beginFileOperation() { ++m_fileOperations; }
    void endFileOperation() { --m_fileOperations; }
    /// Presentations that somebody reads without showing them.
    static void adjustFreeDocumentCount(bool opened) { s_freeDocuments += opened ? 1 : -1; }

    // ---- For add-ons and other programs that hold this one ----
    /// Windows show the state before until the last one that began has ended.
    void beginUpdate();
    void endUpdate();
    /// Tells listeners once that smart documents may have changed, when the update ends.
    void setPendingSmartdocNotify() { m_tellsSmartDocuments = true; }
    /// Programs that show files with this one keep it alive. Both answer how many are left.
    int addPreviewServerRef() { return ++m_previewServers; }
    int releasePreviewServerRef();
    /// "14.0", or "12.0" when the suite's setting or the installation says so; read once.
    static QString getCompatibleVersion();
    // Pictures that can be made again are dropped, and painted anew when somebody looks.
    void onDeviceLost();
    void onDeviceReset();
    /// A presentation is in the middle of something that must not lose its pictures.
    bool onDeviceQuery();
    /// Appends how many objects of each kind live, for reports about memory. Kinds that there are none of have their 0.
    void collectObjectCounts(std::vector<uint32_t> *counts);

    // ---- The end ----
    /// 1 when a listener wants the program to go on.
    int QueryQuit();
    /// Released locks try to end the program unless quitWhenFree is false. Answers how many are left.
    int lockApplication(bool lock, bool quitWhenFree);

    // ---- Backups ----
    QString autoRecoverFolder() const;
    /// A presentation has changes that no backup has.
    void workChanged() { m_backups->workChanged(); }
    /// Backs up what was changed since its last backup. atOnce: whatever it is in the middle of.
    /// False when changes are left, as some weren't ready.
    bool backUpPresentations(bool atOnce);

    // IKApplication, IKVynApplication
    HRESULT queryService(const GUID &id, void **out) override;
    IKCoreObjects *mainWindows() override;
    IKMainWindow *activeMainWindow() override;
    IKWindow *activeWindow() override;
    IKDocument *activeDocument() override;
    IKView *activeView() override;
    IKCoreObject *activeSelection() override;
    IKCoreObjects *windows() override;
    HRESULT automationApplication(IUnknown **out) override;
    IUnknown *uilGlobal() override { return nullptr; }
    void setShellApplication(IUnknown *shell) override { m_shell = shell; }
    IUnknown *shellApplication() override { return showsAlerts() ? m_shell : nullptr; }
    IUnknown *busyTipService() override { return nullptr; }
    IUnknown *toolTipService() override { return nullptr; }
    HRESULT TryToQuit() override;
    HRESULT LockApp(BOOL lock) override;
    GlobalFilterMgr *getGlobalFilterMgr() override;
    void *getImageCacheMgr() override;
    void *getSphereCacheMgr() override { return nullptr; } ///< charts keep theirs themselves
    int stateValue() override { return isFileOperationRunning(); }
    bool isSelectContains() override { return m_selectContains; }
    void setSelectContains(bool on) override { m_selectContains = on; }
    int showMessageBox(const QString &text, uint32_t flags) override;
    bool isInstalledFont(const WCHAR *family) override;
    void enterDropProcess() override { ++m_drops; }
    void leaveDropProcess() override { m_drops = qMax(0, m_drops - 1); }
    bool isInDropProcess() override { return m_drops > 0; }
    bool isFileOperationRunning() override { return m_fileOperations > 0; }

    // vynoldapi::ApplicationBase
    HRESULT get_Presentations(vynoldapi::Presentations **result) override;
    HRESULT get_Windows(vynoldapi::DocumentWindows **result) override;
    HRESULT get_ActiveWindow(vynoldapi::DocumentWindow **result) override;
    HRESULT get_ActivePresentation(vynoldapi::_Presentation **result) override;
    HRESULT get_SlideShowWindows(vynoldapi::SlideShowWindows **result) override;
    HRESULT get_ShowGridLines(oldapi::ZavTriState *result) override;
    HRESULT put_ShowGridLines(oldapi::ZavTriState value) override;
    HRESULT get_ShowGuideLines(oldapi::ZavTriState *result) override;
    HRESULT put_ShowGuideLines(oldapi::ZavTriState value) override;
    HRESULT get_Options(vynoldapi::Options **result) override;
    HRESULT get_MainWindowCheck(VARIANT_BOOL *result) override;
    HRESULT put_MainWindowCheck(VARIANT_BOOL value) override;
    HRESULT get_RecentFiles(vynoldapi::RecentFiles **result) override;
    HRESULT get_OptionFlag(VARIANT_BOOL *result) override;
    HRESULT put_OptionFlag(VARIANT_BOOL value) override;
    HRESULT get_StateWord(int32_t *result) override;
    HRESULT put_StateWord(int32_t value) override;
    HRESULT get_SecondWindows(vynoldapi::DocumentWindows **result) override;
    HRESULT get_ExtraColors(vynoldapi::ExtraColors **result) override;
    HRESULT Quit() override;

    // IKApplicationInfo
    HRESULT getShowGridLine(int *out) override;
    HRESULT setShowGridLine(int show) override;
    HRESULT getShowGuideLine(int *out) override;
    HRESULT setShowGuideLine(int show) override;
    int getShowSmartGuideLines() override;
    HRESULT setShowSmartGuideLines(int show) override;
    HRESULT getObjectFollowGuideLine(int *out) override;
    HRESULT setObjectFollowGuideLine(int follow) override;
    int getThumbnailAndOutlinePos() override;
    HRESULT setThumbnailAndOutlinePos(int position) override;
    HRESULT newPresentation() override;
    HRESULT showCommandBar(const WCHAR *name, int show) override;
    HRESULT getContextMenuName(uint32_t index, BSTR *out) override;
    const MonitorList &refreshMonitorList(int again) override;

    // INewTemplate
    HRESULT getTemplateFolders(IROStrings **out) override;
    HRESULT getUserTemplateFolder(IROStrings **out) override;
    HRESULT getDefaultTemplate(BSTR *out) override;
    HRESULT setTemplates(const WCHAR *next, const WCHAR *standard) override;

    // INotifyRegister, IEventNotify: what one tells it, all sinks hear
    HRESULT registerEventSink(IEventNotify *sink) override;
    HRESULT unregisterEventSink(IEventNotify *sink) override;
    HRESULT Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) override;
    HRESULT NotifyEx(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) override;

    // IKEzuAppHost, IAppThemeHelper
    HRESULT getAnimationTarget(const GUID &id, void **out) override;
    HRESULT getViewModeInfo(int *viewType, int *editsPages) override;
    HRESULT applyTheme(int look, const WCHAR *name) override;

    // IMischanceManager
    HRESULT SaveEmergencyBackups() override;
    HRESULT DropEmergencyBackupRecords() override;

    // IKSettingNotifyReceiver: panes look at what the user sets
    void OnSettingChanged(uint32_t id) override;

    // IKDisableBackup
    int getBackupState() override { return m_backupState; }
    int setBackupState(int state) override { return m_backupState = state; }
    int isBackupAllowed() override { return !m_backupState; }
    int isBackupEnabled() override;
    int getBackupMode() override;

protected:
    KVApplication();
    virtual ~KVApplication();
    /// Faces of objects that belong to it.
    virtual HRESULT queryExtension(const GUID &, void **) { return E_NOINTERFACE; }

private:
    void setUpSettings();
    void saveSettings();
    void syncBackupSettings();
    void writeBackupSettings();
    void showAgain(KVPresentation *presentation);

    static KVApplication *s_instance;
    static int s_freeDocuments;
    static bool s_isFrameworkHosted;

    zbase::tv_stdptr<KVMainWindows> m_mainWindows;
    zbase::tv_stdptr<KVGlobalWindows> m_globalWindows;
    zbase::tv_stdptr<KVAppSlideShowWindows> m_slideShowWindows;
    zbase::tv_stdptr<KVPresentations> m_presentations;
    zbase::tv_stdptr<KVAppWindows> m_windows;
    zbase::tv_stdptr<KVExtraColors> m_extraColors;
    zbase::tv_stdptr<IKSettings> m_settings;
    zbase::tv_stdptr<KVOptions> m_options;
    zbase::tv_stdptr<KRecentFiles> m_recentFiles;
    std::unique_ptr<GlobalFilterMgr> m_filterManager;
    std::unique_ptr<drawing::VisualImageCacheManager> m_imageCache;
    std::unique_ptr<BackupSchedule> m_backups;
    QHash<uint32_t, int> m_backupSettings; ///< of the suite, as they were at the start
    QString m_backupFolder; ///< likewise
    const std::unique_ptr<KModelessDialogs> m_dialogs;
    IUnknown *m_shell = nullptr; ///< not held: it holds us

    std::vector<KVPresentation *> m_livePresentations;
    std::vector<IExtDataHandler *> m_extDataHandlers;
    std::unique_ptr<KVynIOProgressAccepter> m_progress;
    KExceptExitMonitor m_exitMonitor;
    std::vector<zbase::tv_stdptr<IEventNotify>> m_eventSinks;
    MonitorList m_monitors;
    QString m_pendingTemplate;
    int m_lastDocumentNumber = 0;
    QMetaObject::Connection m_spellingChanged;
    MacroStep::Run m_macroStep;
    int m_lastMacro = 0;
    int m_fileOperations = 0;
    int m_drops = 0;
    int m_locks = 0, m_previewServers = 0;
    bool m_quitsAfterMacro = false;
    int m_updates = 0;
    bool m_tellsSmartDocuments = false;
    int m_backupState = 0;
    int m_alerts = AllAlerts;
    bool m_selectContains = false;
    bool m_checksMainWindows = true;
    uint32_t m_modeBits = 0;
};

/// The same object with all members that scripts have; null for null.
vynoldapi::_Application *forScripts(KVApplication *application);
