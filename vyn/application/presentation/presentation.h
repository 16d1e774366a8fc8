#pragma once
#include "core/base/core_object.h"
#include "core/layer/document_rights.h"
#include "core/runtime/telling.h"
#include "vyn/api/interfaces/presentation_base.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/presentation/events/presentation_events.h"
#include "vyn/application/presentation/events/slide_list_watcher.h"
#include "vyn/application/presentation/file_lock.h"
#include "vyn/application/presentation/opening/notices.h"
#include "vyn/application/presentation/saving/auto_save.h"
#include "vyn/application/presentation/undo/presentation_undo.h"
#include "vyn/application/windows/document/view_state_history.h"
#include "vyn/model/document/presentation_host.h"

#include <QSizeF>

#include <memory>

class KPresentation;
class KPresentationSaving; // vyn/application/presentation/saving/presentation_saving.h
class KMediaGraphs; // vyn/application/media/media_graphs.h
class KPlayerCtrlPara;
class KVApplication; // vyn/application/application.h
class KVDocumentWindows; // vyn/application/windows/document_windows.h
class KVExtraColors;
class KVPrintOptions;
class KVSlideShowWindow;
class KPresDocProtection; // vyn/application/presentation/protection.h
class KVAppSlideShowWindows; // vyn/application/windows/show/slide_show_windows.h
class KEzuOperation;
struct IKDocumentProperties;
struct IKPermission;
struct IKPlayerControl; // vyn/api/interfaces/player.h
struct KSaveRequest;
struct PreparedFile;
struct VynOpenArgs;

namespace vynoldapi {
struct _Presentation; // vyn/api/interfaces/presentation.h
}

/// Shared with vynoldapi::_Presentation in the object that scripts see.
struct KVPresentationFace : virtual vynoldapi::PresentationBase { };

/// One open presentation, for scripts, windows and the core: the owner of its models, its undo history, its windows and
/// its file. The models know it as IPresentationHost. A class above adds what only scripts ask for
/// (ScriptPresentation, vyn/automation).
class KVPresentation : public KCoreObject<KVPresentationFace>,
                       public IKPresentationInfo,
                       public IVynTransactionTool,
                       public IPresentationHost {
    Z_MAP_BEGIN(KVPresentation)
    Z_ITEM(vynoldapi::PresentationBase)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKDocument)
    Z_ITEM(IKPresentation)
    Z_ITEM(IKPresentationInfo)
    Z_ITEM(IVynTransactionTool)
    if (queryPart(id, out))
        return S_OK;
    Z_MAP_END
public:
    /// Makes everything but the content, as a child of the application.
    HRESULT initMembers(KVApplication *application);
    void Destroy() override;
    void _OnDestroy() override;

    // ---- What belongs to it; no references added ----
    KVApplication *application() const;
    KPresentation *coreDocument() const { return m_model.get(); } ///< null after closing
    KVDocumentWindows *documentWindows() const { return m_windows.get(); }
    KVAppSlideShowWindows *showWindows() const { return m_showWindows.get(); }
    IKPlayerControl *player() const { return m_player.get(); } ///< of the running show; null without one
    IPresentationEventHost &events() { return m_events; }
    KTransactionListeners &transactionListeners() { return m_transactionListeners; }
    KPresentationUndo &undo() { return m_undo; }
    KPresentationAutoSave &autoSave() { return m_autoSave; }
    KPresentationSaving &saving() { return *m_saving; }
    /// What plays on its slides.
    KMediaGraphs &media();
    KPresentationNotices &notices() { return m_notices; }
    /// A listener has closed it, in the middle of work that still needs it. Scripts don't find it any more.
    bool isLeaving() const { return m_isLeaving; }
    /// They open it again.
    void stay() { m_isLeaving = false; }
    KPresDocProtection &protection(); ///< not after closing
    /// Whoever wants a say in what people may do with it; null when nobody ever wanted.
    IKAdvRightEventFire *rightsObject() const { return m_rights.get(); }
    void setRightsObject(IKAdvRightEventFire *object) { m_rights = object; }
    /// A DocumentPropertiesKind.
    IKDocumentProperties *properties(int kind) const;

    // ---- Content ----
    /// A blank document with the next default name.
    HRESULT New(bool withWindow);
    /// Before openDocument, while nobody knows this one: reads the file for about so many seconds. S_FALSE when there is more.
    HRESULT fillSome(const PreparedFile &file, double seconds);
    /// S_FALSE when the file is open already, E_ABORT when the user declined.
    HRESULT openDocument(VynOpenArgs &args);
    /// People begin with a slide. It belongs to the new document, so it can't be undone.
    HRESULT ensureFirstSlide();
    /// Announces the new document once its windows stand.
    void OnLoadCompleted();
    /// Made by "new" and never touched: gives way to the first document that is opened.
    bool isReplaceableBlank();
    void setReplaceable() { m_replaceable = true; }

    // ---- File ----
    QString fullPath() const { return m_path; }
    void setFullPath(const QString &path);
    /// Where it was exported to last; empty: nowhere yet.
    QString exportPath() const { return m_exportPath; }
    void setExportPath(const QString &path) { m_exportPath = path; }
    /// With a folder: there is a file to save to.
    bool hasFile() const { return m_path.contains(QLatin1Char('/')); }
    int format() const { return m_format; } ///< a VySaveFormat
    void setFormat(int format);
    KVynFileLock &fileLock() { return m_lock; }
    /// Number of the document in its default name; 0 once it has a name of its own.
    void setDocumentNumber(int number) { m_number = number; }
    HRESULT save(KSaveRequest &request); ///< at once; saving() can do it while people go on
    /// Writes to the path and nothing else changes: neither name nor undo history nor "saved".
    HRESULT writeCopy(const QString &path, int format);
    /// As scripts ask for it: `type` is their number for a kind of file.
    HRESULT saveAsWithType(const QString &name, int type, KSaveRequest &request, oldapi::ZavTriState embedFonts);
    /// Gives the document's file another name or folder. Never replaces another file.
    HRESULT moveFile(const QString &path);
    void addToRecentFiles();
    /// As its next file says it.
    QString title();

    // ---- Changes ----
    bool isSaved() const { return m_saved; }
    /// Undoing leads back to "saved" when the saved state is reached again; never after setSaved(false).
    void setSaved(bool saved);
    /// Others may have taken the file away or put another one in its place: then what people saved is here alone, and counts as a change.
    /// Asks the disk.
    void noticeLostFile();
    /// Tells the listeners when the slides have another size.
    void checkPageSize();
    /// Something changed that no step takes back. asSaved: it belongs to the opening of the document.
    void documentEdited(bool asSaved);
    /// A step was made, undone or redone. toSaved: that led back to what was saved.
    void historyMoved(bool toSaved);
    int changeCount() const { return m_changes; }
    /// For whoever works with its windows; nothing here reads it.
    void setWindowTag(int tag) { m_windowTag = tag; }
    int windowTag() const { return m_windowTag; }

    /// A new window in the collection of this presentation; E_FAIL in a program without windows.
    HRESULT createWindow(vynoldapi::DocumentWindow **out);

    // IKDocument, IKPresentation
    HRESULT GetDocumentService(const GUID &id, void **out) override;
    HRESULT GetPath(BSTR *out) override;
    HRESULT GetName(BSTR *out) override;
    IKTextTransactionTool *GetTextTransactionTool() override { return &m_undo; }
    BOOL IsModified() override { return !m_saved; }
    IKWindow *GetActiveDocumentWindow() override;
    IKCoreObjects *GetDocumentWindows() override;
    AbstractRootModel *GetDocumentLayer() override;
    drawing::IThemeAgent *GetCurrentThemeAgent() override;
    int NextWindowNumber() override { return ++m_lastWindowNumber; }
    void NotifyDocumentWindows() override;

    // IKPresentationInfo
    IPresentation *model() override;
    HRESULT QueryActiveDocumentWindow(IKWindow **out) override;
    bool IsReadOnly() override { return m_readOnly; }
    HRESULT SetReadOnly(int readOnly) override;
    int IsSaved() override { return m_saved; }
    int IsUntitledNew() override { return !hasFile() && !m_openedFromFile; }
    bool isXmlFormat() override;
    HRESULT HasHiddenSlide(int *out) override;
    QStringList missingFonts() override;
    HRESULT EnterBusy() override;
    HRESULT LeaveBusy() override;
    bool IsBusy() override { return m_busy > 0; }
    HRESULT SetDefaultDocumentProperties(int author, int company) override;
    HRESULT ensurePageMasters() override;
    HRESULT deferPrintOut() override;
    bool finishPrintOut(int doPrint) override;
    HRESULT createFilterEventNotify(const WCHAR *path, IKFilterEventNotify **out) override;
    HRESULT StartSlideShow(int firstSlide) override;
    HRESULT StartPresenterShow(int firstSlide) override;
    HRESULT StartNamedSlideShow(const QString &name) override;
    HRESULT StartReadingShow(int firstSlide) override;
    HRESULT StartRehearsal(int firstSlide, bool withNarration) override;
    HRESULT ExitSlideShow() override;
    bool notifyShowPlayFinished() override;

    // The page that is edited plays in its pane until somebody does something. S_FALSE while a show runs, E_FAIL where no
    // page is edited.
    HRESULT runSlidePreview(); ///< its transition, then its effects
    HRESULT runTransitionPreview();
    HRESULT runAllEffectPreview();
    /// Effects that the page need not have.
    HRESULT runEffectPreview(const KEzuOperation &effects);
    HRESULT endPreview();
    /// Null while nothing plays there.
    vynoldapi::SlideShowWindow *previewWindow() const;

    // IVynTransactionTool
    HRESULT BeginScriptTransaction() override;
    HRESULT CommitScriptTransaction() override;
    HRESULT RollbackScriptTransaction() override;
    /// For scripts that ended without doing it themselves: nobody could undo anything until then.
    void commitScriptTransactions();
    bool isInScriptTransaction() const { return m_scriptTransactions; }

    // IPresentationHost
    bool activeContext(bool forScripts, AbstractContext **out) override;
    bool isDerivingChanges() override { return m_undo.isDeriving(); }
    bool acceptsModelNotices() override { return !m_settingUp; }
    void deactivateFormControls() override { }
    bool isEditingWindow(int selectionId) override;
    int activeSelectionId() override;
    void slideChanged(ISlideBase *slide) override;
    void themeChanged(ISlideBase *slide) override;
    void shapeChanged(IKShape *shape) override;
    void groupRemoved() override;

    // vynoldapi::PresentationBase
    HRESULT get_ExtraColors(vynoldapi::ExtraColors **result) override;
    HRESULT get_PrintOptions(vynoldapi::PrintOptions **result) override;
    HRESULT get_Permission(IUnknown **result) override;
    HRESULT get_SlideShowWindow(vynoldapi::SlideShowWindow **result) override;
    HRESULT get_Windows(vynoldapi::DocumentWindows **result) override;
    HRESULT get_Name(BSTR *result) override { return GetName(result); }
    HRESULT get_Path(BSTR *result) override { return GetPath(result); }
    HRESULT Save() override;
    HRESULT SaveAs(BSTR fileName, VARIANT password, int32_t fileType, oldapi::ZavTriState embedFonts) override;
    HRESULT SaveCopyAs(BSTR fileName, VARIANT fileType, oldapi::ZavTriState embedFonts) override;
    HRESULT Export(BSTR path, BSTR filterName, int32_t scaleWidth, int32_t scaleHeight) override;
    HRESULT get_Password(BSTR *result) override;
    HRESULT put_Password(BSTR value) override;
    HRESULT get_WritePassword(BSTR *result) override { return get_Password(result); }
    HRESULT put_WritePassword(BSTR value) override;
    HRESULT get_PasswordEncryptionProvider(BSTR *result) override;
    HRESULT get_PasswordEncryptionAlgorithm(BSTR *result) override;
    HRESULT get_PasswordEncryptionKeyLength(int32_t *result) override;
    HRESULT get_PasswordEncryptionFileProperties(VARIANT_BOOL *result) override;
    HRESULT SetPasswordEncryptionOptions(BSTR provider, BSTR algorithm, int32_t keyLength, VARIANT_BOOL encryptsProperties) override;
    HRESULT ExportToPdf(BSTR fileName, BSTR openPassword, BSTR rightsPassword) override;
    HRESULT ExportToOfd(BSTR fileName) override;
    HRESULT ExportPdfRange(BSTR fileName, int32_t first, int32_t last, BSTR openPassword, BSTR rightsPassword) override;
    HRESULT PrintOut(int32_t first, int32_t last, BSTR printToFile, int32_t copies, oldapi::ZavTriState collate,
        oldapi::ZavTriState manualDuplex, oldapi::ZavTriState mirror, int32_t paperSource, int32_t announce, int32_t quiet,
        BSTR pictures, int32_t announceProgress, IUnknown *progress) override;
    HRESULT NewWindow(vynoldapi::DocumentWindow **result) override;
    HRESULT Close(VARIANT_BOOL saveChanges) override;
    HRESULT Undo(int32_t steps) override { return m_undo.Undo(0, steps); }
    HRESULT Redo(int32_t steps) override { return m_undo.Redo(0, steps); }

protected:
    KVPresentation();
    virtual ~KVPresentation();

private:
    friend class KPresentationSaving;
    bool queryPart(const GUID &id, void **out);
    HRESULT keptService(const GUID &id, void **out);
    HRESULT initModel();

    // Opening
    HRESULT loadDocument(VynOpenArgs &args);
    HRESULT askToModify(IKFilterEventNotify *questions);
    HRESULT openEmptyFile(VynOpenArgs &args);
    HRESULT _FinishLoad(bool withWindow);
    void rebuildSectionSlideLists();

    /// A running show only comes to the front, unless a custom one was asked for.
    HRESULT playShow(KPlayerCtrlPara *parameters, int firstSlide, const QString &customShow = {});
    bool confirmCloudMediaDownloads(); ///< false: the show doesn't start yet
    void warnFlashObjects();
    HRESULT runPreview(const char *name, int parts, const KEzuOperation *timing);

    void tellRenamed();

    /// What the models tell changes to. It doesn't keep the presentation alive.
    struct ChangeHost final : zbase::KNonAddRefReleaseUnknown<IUnknown> {
        explicit ChangeHost(KVPresentation *presentation)
            : presentation(presentation)
        {
        }
        HRESULT QueryInterface(const GUID &id, void **out) override { return presentation->QueryInterface(id, out); }
        KVPresentation *const presentation;
    };

    ChangeHost m_changeHost { this };
    KPresentationEvents m_events;
    KTransactionListeners m_transactionListeners;
    KPresentationUndo m_undo;
    ZOzStateHistory m_viewStates; ///< what people saw before and after each step
    KPresentationAutoSave m_autoSave;
    std::unique_ptr<KPresentationSaving> m_saving;
    std::unique_ptr<KMediaGraphs> m_media; ///< made when something plays
    KPresentationNotices m_notices;
    SlideListWatcher m_slideLists { this };
    QSizeF m_pageSize; ///< as listeners know it
    int m_firstNumber = 1; ///< likewise

    zbase::tv_stdptr<IKDataLayer> m_layer;
    zbase::tv_stdptr<KPresentation> m_model;
    zbase::tv_stdptr<KVDocumentWindows> m_windows;
    zbase::tv_stdptr<KVAppSlideShowWindows> m_showWindows;
    zbase::tv_stdptr<IKPlayerControl> m_player; ///< of the running show
    zbase::tv_stdptr<IKPlayerControl> m_previewPlayer;
    zbase::tv_stdptr<KVSlideShowWindow> m_previewWindow;
    zbase::tv_stdptr<KVExtraColors> m_extraColors;
    zbase::tv_stdptr<KVPrintOptions> m_printOptions; ///< made when first asked for
    zbase::tv_stdptr<IKPermission> m_permission;
    zbase::tv_stdptr<KPresDocProtection> m_protection; ///< made when first asked for
    zbase::tv_stdptr<IKAdvRightEventFire> m_rights;
    std::vector<std::pair<GUID, zbase::tv_stdptr<IUnknown>>> m_services; ///< of setDocumentService

    QString m_exportPath;
    QString m_path; ///< of the file, or the name of a document without one
    KVynFileLock m_lock;
    int m_format;
    int m_number = 0;
    int m_changes = 0;
    QStringList m_missingFonts;
    int m_missingFontsAt = -1; ///< the change after which they were looked for
    int m_busy = 0;
    int m_scriptTransactions = 0; ///< that scripts have begun and not ended
    int m_lastWindowNumber = 0;
    int m_windowTag = 0;
    bool m_settingUp = true;
    void tellSaved(bool saved);
    bool m_saved = true;
    bool m_readOnly = false;
    bool m_openedFromFile = false;
    bool m_replaceable = false;
    bool m_originalKept = false; ///< a copy of the file as it was opened
    QString m_storedTitle; ///< of the first slide, when it was last opened or saved
    bool m_closing = false;
    bool m_isLeaving = false;
    const int m_madeIn = currentTelling(); ///< by a listener, for itself
};

/// The same object with all members that scripts have; null for null.
vynoldapi::_Presentation *forScripts(KVPresentation *presentation);
