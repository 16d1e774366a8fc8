#pragma once
// Further faces of an open presentation, for whoever lies below it. Found with QueryInterface or as document services.
#include "core/base/strings.h"
#include "core/base/unknown.h"

#include <QStringList>

struct IKFilterEventNotify;
struct IKWindow;
struct IPresentation;

/// The state of a presentation beside its models.
struct IKPresentationInfo : IUnknown {
    virtual HRESULT GetDocumentService(const GUID &id, void **out) = 0;
    /// No reference added; null after closing.
    virtual IPresentation *model() = 0;
    virtual HRESULT QueryActiveDocumentWindow(IKWindow **out) = 0;

    virtual bool IsReadOnly() = 0;
    virtual HRESULT SetReadOnly(int readOnly) = 0;
    /// No changes since the last save.
    virtual int IsSaved() = 0;
    /// Never saved and not opened from a file that it could be saved to.
    virtual int IsUntitledNew() = 0;
    /// The file is an XML package, as opposed to older formats.
    virtual bool isXmlFormat() = 0;
    virtual HRESULT HasHiddenSlide(int *out) = 0;
    /// Fonts that its texts had when it was opened, but this machine hasn't, as far as they are still in use.
    virtual QStringList missingFonts() = 0;

    // While something runs that must not be disturbed; nests.
    virtual HRESULT EnterBusy() = 0;
    virtual HRESULT LeaveBusy() = 0;
    virtual bool IsBusy() = 0;

    /// Author and company from the user's information.
    virtual HRESULT SetDefaultDocumentProperties(int author, int company) = 0;
    /// Makes the notes master and the handout master that a file lacks.
    virtual HRESULT ensurePageMasters() = 0;
    /// The next print-out is only prepared, until finishPrintOut prints it or drops it.
    virtual HRESULT deferPrintOut() = 0;
    /// True when nothing was printed.
    virtual bool finishPrintOut(int doPrint) = 0;
    /// What reads or writes a file asks this about passwords.
    virtual HRESULT createFilterEventNotify(const WCHAR *path, IKFilterEventNotify **out) = 0;

    /// Shows the slides as the settings of the show say, full screen or in a window. A show that runs already comes to the front.
    /// firstSlide: by its number in the document, from 1; 0 for the first that the show has. S_FALSE when there is
    /// nothing to show.
    virtual HRESULT StartSlideShow(int firstSlide) = 0;
    /// The speaker sees notes and the next slide, also where there is only one display.
    virtual HRESULT StartPresenterShow(int firstSlide) = 0;
    /// E_FAIL when there is no show of that name.
    virtual HRESULT StartNamedSlideShow(const QString &name) = 0;
    /// In a window, for somebody who reads it alone.
    virtual HRESULT StartReadingShow(int firstSlide) = 0;
    /// Slides wait for the speaker, who may keep the times that he took for them.
    virtual HRESULT StartRehearsal(int firstSlide, bool withNarration = false) = 0;
    /// The window that it started from shows the slide that was seen last.
    virtual HRESULT ExitSlideShow() = 0;
};
Z_IID(IKPresentationInfo, "A829DEBC-377F-471A-9C87-7BDBFFDB3D26")

/// What the listeners of a presentation are told. Several may come joined as one number; the argument is 0 then, unless
/// they all concern the same object.
namespace PresentationEvent {
enum Bits : uint32_t {
    ViewOptions = 0x1, ///< grid, guides, comments
    SlideList = 0x2, ///< added, removed, moved
    SlideContent = 0x4, ///< argument: the ISlideBase
    Layout = 0x20, ///< likewise; what follows it looks different
    Master = 0x40,
    PageSize = 0x80,
    PrintSettings = 0x400,
    WindowOpened = 0x800,
    Sections = 0x80000,
    Format = 0x1000000, ///< of the file
    Object = 0x18004, ///< argument: the ISlideBase that it lies on. Of masters and layouts with Master, not SlideContent
    TextRange = 0x30004,
    Everything = 0x0FDFFFFF,
    Closing = 0x80000000, ///< argument: the presentation

    NeverGathered = 0x200000, ///< with this bit an event is told at once, even while others are gathered
    FirstUrgent = 0x10000000, ///< and so are these
};
}

struct IPresentationEventHost;

struct IPresentationEvent : IUnknown {
    virtual HRESULT OnPresentationEvent(IPresentationEventHost *host, uint32_t event, ZVALUE argument) = 0;
};
Z_NAMED_IID(IPresentationEvent)

struct IPresentationEventHost : IUnknown {
    /// hold: the host keeps a reference. S_FALSE when the sink is known already.
    virtual HRESULT Advise(IPresentationEvent *sink, int hold) = 0;
    virtual HRESULT Unadvise(IPresentationEvent *sink) = 0;
    virtual HRESULT IsAdvised(IPresentationEvent *sink, int *out) = 0;
    // Between the two, events are gathered and told once at the end; nests.
    virtual HRESULT BeginEventBatch() = 0;
    virtual HRESULT EndEventBatch(uint32_t event, ZVALUE argument) = 0;
    /// The sink that came last hears it first.
    virtual HRESULT FireEvent(uint32_t event, ZVALUE argument) = 0;
};
Z_IID(IPresentationEventHost, "E75A8F90-B687-485A-952F-247D1207F407")

/// Gathers the events of a scope.
class KPresentationEventBatch {
public:
    explicit KPresentationEventBatch(IPresentationEventHost *host)
        : m_host(host)
    {
        m_host->BeginEventBatch();
    }
    ~KPresentationEventBatch() { m_host->EndEventBatch(0, 0); }
    KPresentationEventBatch(const KPresentationEventBatch &) = delete;

private:
    IPresentationEventHost *m_host;
};

/// Brackets what a script does to a presentation as one undo step.
struct IVynTransactionTool : IUnknown {
    virtual HRESULT BeginScriptTransaction() = 0;
    virtual HRESULT CommitScriptTransaction() = 0;
    virtual HRESULT RollbackScriptTransaction() = 0;
};
Z_IID(IVynTransactionTool, "85462807-DBD0-4BFB-88DF-B7091E15BC2F")

/// How the backup service deals with a presentation.
struct IKAutoSaveCallBack : IUnknown {
    virtual HRESULT DoAutoBackup(const WCHAR *path) = 0;
    /// ".pptx", with macros ".pptm".
    virtual QString GetBackupExtension() = 0;
    // Every edit, undo and redo counts: a presentation needs a backup when the two differ.
    virtual int GetChangeCount() = 0;
    virtual int GetChangeCountAtAutoSave() = 0;
    virtual void MarkAutoSaved() = 0;
};
Z_IID(IKAutoSaveCallBack, "EF262F1D-C149-48B4-BFAC-808E88B6C600")
