#pragma once
// Runs print jobs: ranges, copies, both sides by hand. Knows pages by number; the print context draws them.
#include "core/base/ptr.h"
#include "core/base/unknown.h"
#include "vyn/io/print/paper_target.h"

#include <vector>

class KProxyPrinter;
struct IKShellService;

struct IPrintProgressItem {
    virtual void SetMaximum(int maximum) = 0;
    virtual void SetValue(int value) = 0;

protected:
    ~IPrintProgressItem() = default;
};

/// What a job says about itself.
struct IPrintProgress : IUnknown {
    virtual void SetDocumentName(const WCHAR *name) = 0;
    virtual void SetPrinterName(const WCHAR *name) = 0;
    virtual void SetPageTotal(int pages) = 0;
    virtual void SetCurrentPage(int page, int = 0, int = 1) = 0;
    virtual IPrintProgressItem *GetItem(int index) = 0;
};
Z_IID(IPrintProgress, "09E4AA82-C044-4645-8518-E68D26F38BF8")

/// Lets the job look whether somebody wants it to stop.
struct IAbortPrint : IUnknown {
    virtual bool IsAborted() = 0;
};
Z_IID(IAbortPrint, "E9940F31-EA1D-4A4E-8589-88D331773123")

/// The document that is printed, and whoever wants to hear of it. Pages count from 1; below that they stay blank.
/// The painter of a sheet stands in twips, its origin at the corner of the paper.
struct IKPrintContext {
    // A true cancel stops the job.
    virtual void OnBeforeStartDoc(KProxyPrinter *, bool *cancel) { }
    virtual void OnAfterStartDoc(KProxyPrinter *) { }
    virtual void OnBeforeCopy(KProxyPrinter *, int copy, bool *cancel) { }
    virtual void OnBeforeStartPaper(KProxyPrinter *) { }
    virtual void OnStartPaper(KProxyPrinter *, zpt::PainterExt *) { }
    /// A true skip leaves the sheet blank.
    virtual void OnBeforeStartPage(KProxyPrinter *, int page, bool *skip) { }
    virtual void OnStartPage(KProxyPrinter *, int page, zpt::PainterExt *) { }
    virtual void OnPagePainted(KProxyPrinter *, int page, zpt::PainterExt *) { }
    virtual void OnAfterEndPage(KProxyPrinter *, int page, int result) { }
    virtual void OnBeforeEndPaper(KProxyPrinter *) { }
    virtual void OnAfterEndPaper(KProxyPrinter *) { }
    virtual void OnBeforeEndDoc(KProxyPrinter *, int result) { }
    virtual void OnAfterEndDoc(KProxyPrinter *, int result) { }
    /// The paper is known: pages can be laid out.
    virtual void OnPrepare(KProxyPrinter *) = 0;
    virtual QSizeF GetPageSetup(KProxyPrinter *, int page) = 0;
    virtual HRESULT DrawPage(KProxyPrinter *, int page, zpt::PainterExt *painter) = 0;

protected:
    ~IKPrintContext() = default;
};

struct KProxyPrintParams {
    QString documentName; ///< path
    QString outputFile; ///< a document instead of paper; "file:" asks the user
    QString pictures; ///< a picture of each sheet instead of paper
    int copies = 1;
    bool collate = true;
    bool manualDuplex = false;
    bool flip = false; ///< mirrored, for foils
    bool colors = true;
    bool isDraft = false;
    int paperSource = 0;
    bool silent = false; ///< asks and tells nothing
};

/// Where people want a document instead of paper; empty when they don't.
QString askForPrintFile(IKShellService *shell, const QString &documentName);

class KProxyPrinter {
public:
    KProxyPrinter();
    ~KProxyPrinter();
    KProxyPrinter &operator=(KProxyPrinter &&);
    enum Result {
        Success = 0,
        Aborted = 2,
        DocumentRefused = 3,
        NotReady = 5,
        NoSuchPrinter = 6,
        PrinterMissing = 7,
        NotStarted = 8,
        NotFinished = 9,
        PaperFailed = 10,
        CopyRefused = 13,
    };

    /// Empty: the system's. Fails without any printer.
    HRESULT SetPrinter(const QString &name);
    /// The context is borrowed until Reset.
    HRESULT Initialize(IKShellService *shell, IKPrintContext *context, const KProxyPrintParams &params);
    /// May run backwards.
    void AddPageRange(int start, int end);
    /// Fronts in order, then the backs from last to first, as the turned pile needs them.
    void AddManualDuplexPages(int pageCount);
    /// What hears of the progress and can stop the job.
    void SetAbortPrint(IUnknown *listener);
    void SetDriverCopiesAllowed(bool allowed) { m_driverCopies = allowed; }
    /// The paper on which pages will be laid out.
    void PageSetup(int page);
    HRESULT Print();
    void Reset();

    Result GetResult() const { return m_result; }
    HRESULT error() const { return m_error; } ///< why a target failed
    int GetPageCount() const { return m_pageCount; }
    int GetCopyIndex() const { return m_copy; }
    int GetCurrentPage() const { return m_page; }
    /// 0 to 100, -1 when it can't be told.
    int GetProgressPercent() const;
    const PaperTarget *target() const { return m_target.get(); }

private:
    struct Range {
        int start, end;
    };
    bool chooseTarget();
    /// Whether the turned sheets go into the same file as the others.
    bool isOneFile() const { return !m_params.outputFile.isEmpty() || !m_params.pictures.isEmpty(); }
    bool askToTurnPaper();
    bool run(const std::vector<Range> &ranges);
    bool ManualDuplexRun();
    bool PrintCollated(const std::vector<int> &pages);
    bool PrintUncollated(const std::vector<int> &pages);
    bool beginCopy(int copy);
    bool printPage(int page);
    void drawPage(int page, zpt::PainterExt *painter);
    /// The first failure of a job is the one to be told.
    bool fail(Result result, HRESULT error = E_FAIL);
    bool isAborted() const;

    std::unique_ptr<PaperTarget> m_target;
    zbase::tv_stdptr<IKShellService> m_shell;
    IKPrintContext *m_context = nullptr;
    zbase::tv_stdptr<IPrintProgress> m_progress;
    zbase::tv_stdptr<IAbortPrint> m_abort;
    KProxyPrintParams m_params;
    QString m_printer;
    std::vector<Range> m_ranges;
    int m_pageCount = 0, m_pagesDone = 0, m_copy = 1, m_page = 1, m_duplexPass = 0;
    bool m_driverCopies = true;
    Result m_result = Success;
    HRESULT m_error = S_OK;
};
