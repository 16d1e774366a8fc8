/*
 * Prints a presentation, either straight away for a script or with messages for people.
 * printByUser checks rights, slides and printers, gets the code, then prints in the background or
 * calls printPresentation. That function fills the one current job and runs it, or leaves it
 * prepared for finishPrintOut. While it runs, the printer calls back into the context, which asks
 * the listeners and the rights and draws the pages. S_FALSE means that nothing was printed and,
 * from printByUser, that the person has been told why.
 */
#include "vyn/application/presentation/output/print_out.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/layer/shell_service.h"
#include "core/layer/document_rights.h"
#include "core/paint/printer.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/print_code.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/output/print_usage.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>
#include <QFileInfo>

using zbase::adoptPtr;
using zbase::tv_stdptr;

constexpr int NotifyInterval = 500; // milliseconds

static const NamedText kPrinterGone { "Qiv Office cannot print. Please check whether the printer is turned on or connected.\nIf the problem still exists, you can "
    "print a test page by right-clicking the printer icon in system and then choosing Properties from the shortcut menu to check "
    "whether your printer has been installed correctly." };

static QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vynuil", source);
}

// ---- Progress ----

bool KPrintNotifyHelper::setup(IKCoreObject *target, int interval, bool enabled, const QString &text)
{
    // Without a target nothing is stored, and notifyProgress stays silent.
    if (!target)
        return false;
    m_target = target;
    m_interval = interval;
    m_enabled = enabled;
    m_text = text;
    return true;
}

// Tells at most once in each interval and only after a gain of two percent: if 40 was told last,
// 41 is held back and 42 is told once the time is up. 100 is told at once. A helper with a text
// tells nothing.
bool KPrintNotifyHelper::notifyProgress(unsigned percent)
{
    if (!m_enabled || !m_text.isEmpty() || !m_target || percent > 100)
        return false;
    bool tell = percent == 100;
    if (!m_timer.isValid()) {
        m_timer.start();
    } else if (m_timer.hasExpired(m_interval)) {
        // The interval starts anew even when the gain is too small to tell.
        m_timer.restart();
        tell |= percent >= m_last + 2;
    }
    if (!tell)
        return false;
    zavNotfiyArg1<int> notice(NotifyPrintPercent, m_target.get(), int(percent));
    m_target->FireCoreNotify(&notice);
    m_last = percent;
    return true;
}

void KPrintNotifyHelper::reset()
{
    *this = KPrintNotifyHelper();
}

// ---- Pages ----

void VYNPrintContext::attach(KVPresentation *presentation, IPrintService *service)
{
    // A plain pointer that doesn't keep the presentation alive; detach clears it when the job
    // ends.
    m_presentation = presentation;
    m_service = service;
}

// Also resets the notifier, which holds a reference to the presentation and would otherwise carry
// its timer into the next job.
void VYNPrintContext::detach()
{
    m_service.reset();
    m_presentation = nullptr;
    m_notifier.reset();
}

void VYNPrintContext::OnBeforeStartDoc(KProxyPrinter *, bool *cancel)
{
    *cancel = !mayFixPages(m_presentation);
}

// Listeners are asked before each copy, and one that says no stops the job, which runJob reports
// as E_ABORT.
void VYNPrintContext::OnBeforeCopy(KProxyPrinter *, int copy, bool *cancel)
{
    *cancel = !m_presentation->application()->fireEvent(
        static_cast<IKCoreObject *>(m_presentation), EventBeforePrint, copy, m_presentation->fullPath());
}

// Skips a single page that the rights refuse and lets the job go on. Without a rights object every
// page prints.
void VYNPrintContext::OnBeforeStartPage(KProxyPrinter *printer, int page, bool *skip)
{
    int refused = 0;
    if (IKAdvRightEventFire *rights = m_presentation->rightsObject())
        rights->FireC14(printer->GetCopyIndex(), page, &refused);
    *skip = refused != 0;
}

void VYNPrintContext::OnAfterEndPage(KProxyPrinter *printer, int page, int)
{
    // Told after the page has ended, with the same copy and page as in the question before it, so
    // that whoever counts can match the two.
    if (IKAdvRightEventFire *rights = m_presentation->rightsObject())
        rights->FireC15(printer->GetCopyIndex(), page);
}

void VYNPrintContext::OnPrepare(KProxyPrinter *printer)
{
    // Gives the pages the paper and printable area of the printer. The layout may depend on them,
    // so this must come before pages are counted or drawn.
    m_service->SetDevice(printer->target()->printable(), printer->target()->paper());
}

void VYNPrintContext::OnAfterEndPaper(KProxyPrinter *printer)
{
    m_notifier.notifyProgress(unsigned(printer->GetProgressPercent()));
}

QSizeF VYNPrintContext::GetPageSetup(KProxyPrinter *, int)
{
    return m_service->GetPageSize();
}

HRESULT VYNPrintContext::DrawPage(KProxyPrinter *, int page, zpt::PainterExt *painter)
{
    // The printer counts pages from 1, the service from 0. A number below 1 stands for an empty
    // side: nothing is drawn, and that is no error.
    return page < 1 ? S_OK : m_service->DrawPage(page - 1, painter);
}

// ---- Jobs ----

namespace {

/// The program prints one job after the other.
struct CurrentJob {
    KProxyPrinter printer;
    VYNPrintContext context;
    // Set by deferPrintOut before the job exists, and again by printPresentation once the job is
    // ready.
    bool deferred = false;
    HandedOn handedOn = HandedOn::Nothing;

    // Leaves handedOn alone, since printPresentation sets it for each job before runJob reads it.
    // The printer is reset first, because it was given a pointer to the context.
    void end()
    {
        printer.Reset();
        context.detach();
        deferred = false;
    }
};

CurrentJob &currentJob()
{
    // Made at first use and shared by all presentations, so preparing a job throws away one that
    // is still waiting.
    static CurrentJob job;
    return job;
}

HRESULT runJob()
{
    CurrentJob &job = currentJob();
    // Takes the presentation from the context, so it must be made before end() detaches it. It
    // lives until this function returns.
    const FileForOthers forOthers(job.context.presentation(), job.handedOn);
    job.printer.Print();
    // Result and error are read before end(), which resets the printer that holds them.
    const KProxyPrinter::Result result = job.printer.GetResult();
    const HRESULT error = job.printer.error();
    job.end();
    switch (result) {
    case KProxyPrinter::Success: return S_OK;
    case KProxyPrinter::Aborted:
    case KProxyPrinter::DocumentRefused:
    case KProxyPrinter::CopyRefused: return E_ABORT;
    // A failed job must never look like a success, so an error that is no failure code becomes
    // E_FAIL.
    default: return FAILED(error) ? error : E_FAIL;
    }
}

}

bool makesFile(const PrinterChoice &choice) { return !choice.file.isEmpty() || !choice.pictures.isEmpty() || zpt::makesFiles(choice.printer); }

/// Who counts copies allows none of what can be copied without end.
static bool isCountless(int mostCopies, const PrinterChoice &choice)
{
    // With a limit of 3 copies, a PDF is refused, because it could be printed again at will.
    // Without a limit (-1) files are fine.
    return mostCopies > 0 && makesFile(choice);
}

// Shows no messages itself; the caller gets the code. E_ACCESSDENIED means that the rights forbid
// it, S_FALSE that there are no pages, and S_OK either a finished job or one that waits for
// finishPrintOut.
HRESULT printPresentation(KVPresentation *presentation, const PrintJob &wanted, const PrinterChoice &choice)
{
    CurrentJob &job = currentJob();
    // Remembered here because end() clears it. A job refused further down therefore leaves nothing
    // deferred.
    const bool isDeferred = job.deferred;
    job.end();
    const int mostCopies = KPrintHelper::allowedCopies(presentation);
    if (!mostCopies || isCountless(mostCopies, choice) || !mayDo(presentation, RightPrint))
        return E_ACCESSDENIED;
    tv_stdptr<IPrintService> pages;
    PrintJob own = wanted;
    // The job is copied to add this setting. pagesOnPrinter does the same, so both lay out pages
    // alike.
    own.usesPrintableArea = presentation->application()->settings()->number(Setting::PrintCompatibleMso) != 0;
    const HRESULT hr = _vyCreatePrintService(presentation->model(), own, pages.put());
    if (FAILED(hr))
        return hr;
    if (pages->GetPageCount() <= 0)
        return S_FALSE;

    KProxyPrintParams params;
    params.documentName = presentation->fullPath();
    params.outputFile = choice.file;
    params.pictures = choice.pictures;
    // Asked for 5 with 3 allowed, 3 are printed. A limit of 0 has been refused above.
    params.copies = mostCopies > 0 ? std::min(choice.copies, mostCopies) : choice.copies;
    params.collate = choice.collate;
    params.manualDuplex = choice.manualDuplex;
    params.flip = choice.mirror;
    params.silent = !choice.mayAsk;
    params.paperSource = choice.paperSource;
    tv_stdptr<IPrintOption> options;
    int colorType = 1;
    if (SUCCEEDED(presentation->model()->getPrintOptions(options.put())))
        options->getPrintColorType(&colorType);
    // 1 is the starting value and prints in colour; anything higher doesn't. It also holds when
    // the options can't be read.
    params.colors = colorType <= 1;
    params.isDraft = !presentation->application()->settings()->number(Setting::HighQualityPrinting);
    job.context.attach(presentation, pages.get());
    job.handedOn = makesFile(choice) ? HandedOn::Pictures : HandedOn::Nothing;
    // The folder for pictures goes in as the text, which keeps progress notices quiet for such
    // jobs.
    job.context.notifier().setup(presentation, NotifyInterval, choice.announceProgress, choice.pictures);
    job.printer.SetPrinter(choice.printer);
    job.printer.Initialize(presentation->application()->shellService().get(), &job.context, params);
    // Who limits copies counts them one by one.
    job.printer.SetDriverCopiesAllowed(KPrintHelper::allowedCopies(presentation) == -1);
    // Pages are counted when the paper is known: an outline needs more of the smaller ones.
    job.printer.PageSetup(1);
    // Asked again because PageSetup may have changed the layout since the check above.
    const int count = pages->GetPageCount();
    // Turning by hand sets its own order of pages and so wins over reverse. A single page has
    // nothing on its back and takes the plain way.
    if (choice.manualDuplex && count > 1)
        job.printer.AddManualDuplexPages(count);
    else if (choice.reverse)
        job.printer.AddPageRange(count, 1);
    else
        job.printer.AddPageRange(1, count);

    job.printer.SetAbortPrint(choice.progress.get());
    // end() cleared the flag above; it is set again now that there is a complete job to wait.
    job.deferred = isDeferred;
    return isDeferred ? S_OK : runJob();
}

void announcePrinting(KVPresentation *presentation)
{
    IKCoreObject *sender = presentation;
    zavNotify notice(NotifyBeforePrint, sender);
    sender->FireCoreNotify(&notice);
}

HRESULT KVPresentation::deferPrintOut()
{
    // Only sets the flag. The next printPresentation then prepares its job without printing it,
    // and finishPrintOut decides what becomes of it.
    currentJob().deferred = true;
    return S_OK;
}

bool KVPresentation::finishPrintOut(int doPrint)
{
    CurrentJob &job = currentJob();
    if (!job.deferred)
        return true;
    if (doPrint)
        return runJob() != S_OK;
    // The person decided against it: the prepared job is dropped and the presentation released.
    job.end();
    return true;
}

HRESULT KVPresentation::PrintOut(int32_t first, int32_t last, BSTR printToFile, int32_t copies, oldapi::ZavTriState collate,
    oldapi::ZavTriState manualDuplex, oldapi::ZavTriState mirror, int32_t paperSource, int32_t announce, int32_t quiet,
    BSTR pictures, int32_t announceProgress, IUnknown *progress)
{
    if (announce)
        announcePrinting(this);
    // Starts from what the window shows; the numbers given here replace its first and last slide.
    PrintJob job = printJobOfWindow(this);
    job.choice.first = first;
    job.choice.last = last;
    PrinterChoice choice;
    choice.file = bstrToQString(printToFile);
    choice.pictures = bstrToQString(pictures);
    choice.copies = copies;
    choice.collate = collate != 0;
    choice.manualDuplex = manualDuplex != 0;
    choice.mirror = mirror != 0;
    choice.paperSource = paperSource;
    choice.mayAsk = !quiet;
    choice.progress = progress;
    choice.announceProgress = announceProgress != 0;
    tv_stdptr<IPrintOption> options;
    zbase::tv_bstr printer;
    if (m_model && SUCCEEDED(m_model->getPrintOptions(options.put())))
        options->getActivePrinter(printer.put());
    choice.printer = printer.toQString();
    // A quiet call goes past all messages, the code from the server and the background, but
    // printPresentation still checks the rights.
    const HRESULT hr = quiet ? printPresentation(this, job, choice) : printByUser(this, job, choice);
    // S_FALSE counts as success for SUCCEEDED, so a script would take it for a print.
    return hr == S_FALSE ? E_FAIL : hr; // there was nothing to print, or nowhere
}

// ---- For people ----

namespace {

/// Why the choice leaves nothing to print; empty when it doesn't.
QString emptyReason(KVPresentation *presentation, const PrintJob &job)
{
    PrintRange range = printRangeOf(presentation->model());
    // Collects the slides just as the job would, so the check and the print agree.
    if (!collectPrintSlides(presentation->model(), job.choice, range).empty())
        return {};
    // The second look includes hidden slides. If it finds some, hiding is the reason; if not, the
    // choice names nothing. With five slides, 7 to 9 is an invalid range, while 2 to 3 with both
    // hidden gets the message about hiding.
    range.withHidden = true;
    const bool wouldPrint = !collectPrintSlides(presentation->model(), job.choice, range).empty();
    const bool isNumbered = job.choice.first > 0 && job.choice.last > 0;
    // Numbers given with the job count more than the stored type of range.
    switch (isNumbered ? int(IPrintOption::PrintSlideRange) : range.type) {
    case IPrintOption::PrintCurrent: return text("Current slides have marked as hidden!");
    case IPrintOption::PrintSelection: return text("Selected slides have marked as hidden!");
    case IPrintOption::PrintNamedShow:
        return wouldPrint ? text("Slides in this custom show have marked as hidden!")
                          : text("The Slide that you selected is not exist, please choose another one!");
    case IPrintOption::PrintSlideRange:
        return wouldPrint ? text("All slides among this range are marked as hidden!")
                          : text("Page Range Input is invalid.");
    default:
        return text("All slides in current presentation are marked as hidden. Either ensure that the slides are no longer "
                    "hidden, or choose to print hidden slides.");
    }
}

}

QString printFailureText(HRESULT hr, const PrinterChoice &choice)
{
    // Checked first, since a missing printer is the reason whether or not a file was wanted.
    if (hr == OLE_E_NOTRUNNING)
        return text("Cannot print, please make sure your printer has been properly installed.");
    return choice.file.isEmpty()
        ? text("Qiv Office cannot print. Please check whether the printer is turned on or connected.\nIf the problem still exists, "
               "you can print a test page by right-clicking the printer icon in system and then choosing Properties from the "
               "shortcut menu to check whether your printer has been installed correctly.")
        : exportFailureText(choice.file, hr);
}

QString printForbiddenText()
{
    return text("Whoever protects this presentation doesn't allow to print it.");
}

static HRESULT printInBackground(KVPresentation *presentation, const PrintJob &job, PrinterChoice choice, const QString &code)
{
    KVApplication *application = presentation->application();
    // "file:" stands for a file still to be named. The person is asked before the job starts, and
    // an empty answer means cancel.
    if (choice.file == QLatin1String("file:")) {
        choice.file = askForPrintFile(application->shellService().get(), presentation->fullPath());
        if (choice.file.isEmpty())
            return E_ABORT;
    }
    // A background job doesn't go through the print context, so its two questions are asked here,
    // once, for copy 1.
    if (!mayFixPages(presentation)
        || !application->fireEvent(static_cast<IKCoreObject *>(presentation), EventBeforePrint, 1, presentation->fullPath()))
        return E_ABORT;
    QString problem;
    CopyJob *print = startPrint(presentation, job, choice, code, &problem);
    // The reason is shown here and S_FALSE returned, so that callers don't report it again.
    if (!print) {
        application->showMessageBox(problem, BoxWarning);
        return S_FALSE;
    }
    QElapsedTimer time;
    time.start();
    // The timer is captured by value: this function has long returned when the job finishes, and
    // the copy keeps the starting time.
    QObject::connect(print, &CopyJob::finished, [time](const QString &, bool isCancelled) { KPrintInfoCollectHelper::sendPrintEnd(isCancelled, time.elapsed()); });
    tellEnd(print);
    return S_OK;
}

HRESULT printByUser(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &choice)
{
    KVApplication *application = presentation->application();
    const int mostCopies = KPrintHelper::allowedCopies(presentation);
    // The order decides which reason people see: first that printing is forbidden, then that files
    // are, and only then that no slides are left.
    const QString reason = !mostCopies || !mayDo(presentation, RightPrint) ? printForbiddenText()
        : isCountless(mostCopies, choice) ? text("Whoever protects this presentation allows to print it on paper only.")
                                          : emptyReason(presentation, job);
    if (!reason.isEmpty()) {
        application->showMessageBox(reason, BoxWarning);
        return S_FALSE;
    }
    // Only paper needs a printer; files and pictures go on without one.
    if (choice.file.isEmpty() && choice.pictures.isEmpty() && zav_qt::QPrinterInfo::availablePrinterNames().isEmpty()) {
        KPrintInfoCollectHelper::sendPrintErrorTip();
        application->showMessageBox(text("Qiv Office has not found any installed printers."), BoxWarning);
        return S_FALSE;
    }
    // An empty name passes, since it leaves the choice of printer open.
    if (choice.file.isEmpty() && choice.pictures.isEmpty() && !choice.printer.isEmpty()
        && !zav_qt::QPrinterInfo::availablePrinterNames().contains(choice.printer)) {
        // The next job goes to the usual printer.
        KPrintHelper(presentation).SetActivePrinter({});
        application->showMessageBox(kPrinterGone.text(), BoxWarning);
        return S_FALSE;
    }
    // Asked only after the checks above, so the server isn't told of prints that can't start. This
    // waits for the answer, and an empty code doesn't stop the print.
    const QString code = getWMCodeFromSyServer(buildWatermarkInfo(presentation));
    // The background is only for jobs that nobody has to follow page by page: no limit on copies,
    // no rights object and no sheets to turn by hand. The others need the callbacks of the print
    // context.
    if (choice.inBackground && mostCopies < 0 && !choice.manualDuplex && !presentation->rightsObject())
        return printInBackground(presentation, job, choice, code);
    // The code is shared state that the drawing of pages reads, so it is set just before the job
    // and cleared right after it. Otherwise later output would carry it too.
    setStringWMCode(code);
    QElapsedTimer time;
    time.start();
    const HRESULT hr = printPresentation(presentation, job, choice);
    setStringWMCode({});
    KPrintInfoCollectHelper::sendPrintEnd(hr == E_ABORT, time.elapsed());
    // S_FALSE and a cancel by the person end here without an error message.
    if (SUCCEEDED(hr) || hr == E_ABORT)
        return hr;
    if (hr == OLE_E_NOTRUNNING)
        KPrintInfoCollectHelper::sendPrintErrorTip();
    application->showMessageBox(printFailureText(hr, choice), BoxWarning);
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("print_errortip_show"),
        { { "errortip", printFailureText(hr, choice) }, { "module", "vyn" }, { "functionality", "print_process" },
            { "fileid", integrityCheckValue(presentation->properties(CustomProperties)) } });
    return hr;
}

void tellAfterPrint(KVPresentation *presentation)
{
    tv_stdptr<IPrintOption> record;
    int range = 0;
    // The model may be gone by the time printing ends; then there is nothing to tell.
    if (!presentation->model() || FAILED(presentation->model()->getPrintOptions(record.put())))
        return;
    record->getRangeType(&range);
    zavDocumentAfterPrintNotify notice(presentation->application(), &range, static_cast<IKCoreObject *>(presentation));
    presentation->application()->FireCoreNotify(&notice);
}

// Gives the pages as they would come out on a printer, without printing. An empty or unknown
// printer leaves them without a device, and the result is null when the service can't be made.
tv_stdptr<IPrintService> pagesOnPrinter(KVPresentation *presentation, PrintJob job, const QString &printer)
{
    tv_stdptr<IPrintService> pages;
    job.usesPrintableArea = presentation->application()->settings()->number(Setting::PrintCompatibleMso) != 0;
    _vyCreatePrintService(presentation->model(), job, pages.put());
    const auto target = pages && !printer.isEmpty() ? printerTarget(printer) : nullptr;
    if (target) {
        // The paper is set first, because the printable area read in the next line depends on it.
        target->setPaper(pages->GetPageSize());
        pages->SetDevice(target->printable(), target->paper());
    }
    return pages;
}

// Prints without a dialog, from the stored settings. The helper's GetDuplex must be asked before
// the flag of the options, because it clears that flag when the printer turns the sheets itself;
// then only the argument can still ask for turning by hand.
HRESULT printWithCurrentSettings(KVPresentation *presentation, bool manualDuplex)
{
    tv_stdptr<vynoldapi::PrintOptions> options;
    tv_stdptr<IPrintOption> record;
    HRESULT hr = presentation->get_PrintOptions(options.put());
    if (SUCCEEDED(hr))
        hr = presentation->coreDocument()->getPrintOptions(record.put());
    if (FAILED(hr))
        return hr;
    const auto more = options.query<IKPrintOptionsInfo>();
    zbase::tv_bstr printer;
    options->get_ActivePrinter(printer.put());
    PrinterChoice choice;
    choice.printer = printer.toQString();
    choice.copies = record->getStoredValue(IPrintOption::Copies);
    choice.collate = record->getStoredValue(IPrintOption::Collate) != 0;
    choice.paperSource = record->getStoredValue(IPrintOption::PaperSource);
    // A printer that turns the sheets itself needs nobody to do it.
    choice.manualDuplex = manualDuplex || (KPrintHelper(presentation).GetDuplex() && more->GetDuplex());
    choice.reverse = more->GetReversePrint();
    // No name is known yet. The mark is enough for the checks to treat the job as a file, and
    // printInBackground replaces it with the name that the person picks.
    choice.file = more->GetPrintToFile() ? QStringLiteral("file:") : QString();
    choice.mayAsk = choice.inBackground = true;
    KPrintInfoCollectHelper::sendPrintDlgInfo(presentation);
    hr = printByUser(presentation, printJobOfWindow(presentation), choice);
    // A cancelled or failed job is announced too; only one that never started is not.
    if (hr != S_FALSE)
        tellAfterPrint(presentation);
    return hr;
}
