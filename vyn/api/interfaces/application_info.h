#pragma once
// Further faces of the application object, for whoever lies below it. Found with QueryInterface.
#include "core/base/strings.h"
#include "core/base/unknown.h"

#include <QRect>
#include <QVector>

struct IROStrings; // core/base/parameters.h

/// The displays, primary one first. Device pixels.
struct MonitorList {
    QRect primary;
    QVector<QRect> others;
};

/// View options and services that panes and handlers ask for.
struct IKApplicationInfo : IUnknown {
    virtual HRESULT queryService(const GUID &id, void **out) = 0;

    // Options of all views. Setters that concern the shown document repaint it; they fail without one.
    virtual HRESULT getShowGridLine(int *out) = 0;
    virtual HRESULT setShowGridLine(int show) = 0;
    virtual HRESULT getShowGuideLine(int *out) = 0;
    virtual HRESULT setShowGuideLine(int show) = 0;
    virtual int getShowSmartGuideLines() = 0;
    virtual HRESULT setShowSmartGuideLines(int show) = 0;
    virtual HRESULT getObjectFollowGuideLine(int *out) = 0;
    virtual HRESULT setObjectFollowGuideLine(int follow) = 0;
    virtual int getThumbnailAndOutlinePos() = 0;
    virtual HRESULT setThumbnailAndOutlinePos(int position) = 0;

    /// From the pending template or blank, with a first slide and a window.
    virtual HRESULT newPresentation() = 0;
    /// Shows or hides a bar of the active main window by its name.
    virtual HRESULT showCommandBar(const WCHAR *name, int show) = 0;
    /// Of the kinds of shapes and places, in the order in which callers number them; E_FAIL and an empty text beyond.
    virtual HRESULT getContextMenuName(uint32_t index, BSTR *out) = 0;
    virtual const MonitorList &refreshMonitorList(int again) = 0;
};
Z_IID(IKApplicationInfo, "AFD319DB-B6E6-476F-A0F1-5DE282906571")

/// Which files new presentations are made from.
struct INewTemplate : IUnknown {
    /// Lists stay valid until the next call and belong to the application.
    virtual HRESULT getTemplateFolders(IROStrings **out) = 0;
    virtual HRESULT getUserTemplateFolder(IROStrings **out) = 0;
    /// Null when the program's own is used.
    virtual HRESULT getDefaultTemplate(BSTR *out) = 0;
    /// `next` is used once, `standard` for all new designs; both may be null.
    virtual HRESULT setTemplates(const WCHAR *next, const WCHAR *standard) = 0;
};
Z_IID(INewTemplate, "DFFD46DD-C180-40AF-852E-575E0E75F96E")

/// Saves what is open when the program is about to fail.
struct IMischanceManager : IUnknown {
    virtual HRESULT SaveEmergencyBackups() = 0;
    virtual HRESULT DropEmergencyBackupRecords() = 0;
};
Z_IID(IMischanceManager, "CBF0C2CF-8C5D-4CBF-A8AC-A2F89F387DCF")

struct IEventNotify : IUnknown {
    /// An ApplicationEvent (events.h). `name` is the file concerned. Before an operation the answer 1 stops it; it may stay
    /// untouched.
    virtual HRESULT Notify(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) = 0;
};
Z_IID(IEventNotify, "F67878B9-4BCB-4EE1-BD2B-7756FCDFF7E6")

struct IEventNotifyEx : IEventNotify {
    /// Prefers this call of sinks that have it, too.
    virtual HRESULT NotifyEx(IUnknown *sender, int32_t event, int32_t value, const WCHAR *name, int32_t *answer) = 0;
};
Z_IID(IEventNotifyEx, "8D97D253-FFF8-4612-BEA6-7A2A6EE0DC3A")

struct INotifyRegister : IUnknown {
    /// Takes a reference. E_FAIL when the sink is known already.
    virtual HRESULT registerEventSink(IEventNotify *sink) = 0;
    virtual HRESULT unregisterEventSink(IEventNotify *sink) = 0;
};
Z_IID(INotifyRegister, "822940B3-1929-4938-91C1-B2E2481E7C03")

/// What plays or edits beside the program asks this about the window in front.
struct IKEzuAppHost : IUnknown {
    /// An interface of the pane in which people work.
    virtual HRESULT getAnimationTarget(const GUID &id, void **out) = 0;
    /// A ViewType, and whether pages are edited there. E_FAIL without a presentation.
    virtual HRESULT getViewModeInfo(int *viewType, int *editsPages) = 0;
};
Z_IID(IKEzuAppHost, "D23F6F3A-949D-4FB2-B776-33CE656A3365")

struct IAppThemeHelper : IUnknown {
    /// The look of windows: 0 as the desktop has it, 1 light, 2 dark. The name is that of a theme, for messages only.
    virtual HRESULT applyTheme(int look, const WCHAR *name) = 0;
};
Z_IID(IAppThemeHelper, "47F3547D-FA08-419D-AB41-AACAB4BAF5F1")

/// Others may forbid backups for a while.
struct IKDisableBackup : IUnknown {
    virtual int getBackupState() = 0;
    virtual int setBackupState(int state) = 0; ///< 0: not disabled
    virtual int isBackupAllowed() = 0;
    virtual int isBackupEnabled() = 0;
    /// When people pause; as often as they chose; soon after each change.
    enum BackupMode { SmartBackup = 1, TimedBackup = 2, IncrementalBackup = 3 };
    virtual int getBackupMode() = 0;
};
Z_IID(IKDisableBackup, "841CEEF8-FFB4-48F3-92B0-183ABC299724")
