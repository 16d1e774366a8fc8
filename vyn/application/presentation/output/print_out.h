#pragma once
// Presentations on paper. What is printed follows the print options of the presentation.
#include "core/base/core_object.h"
#include "vyn/io/print/proxy_printer.h"
#include "vyn/view/printing/print_agent.h"

#include <QElapsedTimer>

class KVPresentation;

struct PrinterChoice {
    QString printer; ///< empty: the system's
    QString file; ///< prints into a document instead
    QString pictures; ///< or into a picture of each sheet
    int copies = 1;
    bool collate = true;
    bool manualDuplex = false;
    bool reverse = false; ///< the last page first
    bool mirror = false;
    int paperSource = 0;
    bool mayAsk = false; ///< people are there, who turn the paper and choose names of files
    bool inBackground = false; ///< people work on, where nobody must be asked about single copies or pages
    zbase::tv_stdptr<IUnknown> progress; ///< IPrintProgress, IAbortPrint or both
    bool announceProgress = false; ///< to the listeners of the presentation
};

/// What is printed becomes a file, which goes on to others: also by a printer that makes these.
bool makesFile(const PrinterChoice &choice);

/// The job is done, or prepared while print-outs are deferred. S_FALSE when there is no page.
HRESULT printPresentation(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &choice);
/// Why it failed.
QString printFailureText(HRESULT hr, const PrinterChoice &choice);
/// The same for a person, who is asked before and told why it did not work. S_FALSE: he knows, and nothing was printed.
HRESULT printByUser(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &choice);

/// The pages as that printer prints them: edges that it can't reach stay free. Null when they can't be made.
zbase::tv_stdptr<IPrintService> pagesOnPrinter(KVPresentation *presentation, PrintJob job, const QString &printer);

/// What people hear when the rights service allows no copy.
QString printForbiddenText();

/// The range is chosen, and the pages are printed, shown or given up.
void tellAfterPrint(KVPresentation *presentation);

/// Prints with what the print options say of printer, copies and so on.
HRESULT printWithCurrentSettings(KVPresentation *presentation, bool manualDuplex = false);
/// Listeners hear of it before people choose how, or before the job when there is nothing to choose.
void announcePrinting(KVPresentation *presentation);

/// Tells how far a job is, but not more often than somebody can read.
class KPrintNotifyHelper {
public:
    bool setup(IKCoreObject *target, int interval, bool enabled, const QString &text = {});
    /// False when it was nothing to tell.
    bool notifyProgress(unsigned percent);
    void reset();

private:
    zbase::tv_stdptr<IKCoreObject> m_target;
    QString m_text;
    QElapsedTimer m_timer;
    unsigned m_last = 0;
    int m_interval = 0x7FFFFFFF;
    bool m_enabled = false;
};

/// The pages of a presentation, for the print job.
class VYNPrintContext final : public IKPrintContext {
public:
    void attach(KVPresentation *presentation, IPrintService *service);
    void detach();
    KVPresentation *presentation() const { return m_presentation; }
    KPrintNotifyHelper &notifier() { return m_notifier; }

    void OnBeforeStartDoc(KProxyPrinter *, bool *cancel) override;
    void OnBeforeCopy(KProxyPrinter *, int copy, bool *cancel) override;
    void OnBeforeStartPage(KProxyPrinter *printer, int page, bool *skip) override;
    void OnAfterEndPage(KProxyPrinter *printer, int page, int result) override;
    void OnPrepare(KProxyPrinter *printer) override;
    void OnAfterEndPaper(KProxyPrinter *printer) override;
    QSizeF GetPageSetup(KProxyPrinter *, int page) override;
    HRESULT DrawPage(KProxyPrinter *, int page, zpt::PainterExt *painter) override;

private:
    zbase::tv_stdptr<IPrintService> m_service;
    KVPresentation *m_presentation = nullptr;
    KPrintNotifyHelper m_notifier;
};
