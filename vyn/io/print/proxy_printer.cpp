/*
 * Runs a print job page by page: the context supplies paper sizes and draws, and a PaperTarget
 * receives the sheets. The caller hands over the parameters with Initialize, adds page ranges and
 * calls Print, which chooses the target, unless PageSetup has done so, and runs the ranges at once
 * or, for duplex by hand, in two halves. Callbacks of the context surround documents, copies,
 * sheets and pages, and may refuse some of them. The first failure is kept in m_result by fail,
 * and the run ends with it.
 */
#include "vyn/io/print/proxy_printer.h"

#include "core/app/dialog/message_box.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QStandardPaths>

#include <algorithm>
#include <cmath>

using zbase::tv_stdptr;

static QString text(const char *source)
{
    return QCoreApplication::translate("zav_print", source);
}

namespace {

/// Printer drivers are a frequent cause of trouble: what was going on stands in the report of a crash, and the settings
/// tell whether the last job came to its end.
class KPrintDiagnocsCtrlHelper {
public:
    // The constructor and the destructor bracket the job, so each way out of Print resets the
    // mark. If the process dies in between, the mark stays set in the settings.
    KPrintDiagnocsCtrlHelper()
    {
        mark(true);
        KExceptExitOpChecker::getInstance()->EnterOp(Printing, nullptr, nullptr);
    }
    ~KPrintDiagnocsCtrlHelper()
    {
        KExceptExitOpChecker::getInstance()->LeaveOp(Printing, nullptr);
        mark(false);
    }
    KPrintDiagnocsCtrlHelper(const KPrintDiagnocsCtrlHelper &) = delete;

    static bool isEnabled()
    {
        KCommonSettings settings;
        settings.beginGroup(QStringLiteral("Application Settings"));
        return settings.value(QStringLiteral("DiagnosticsTipWarning"), true).toBool();
    }

private:
    static constexpr int Printing = 0;
    static void mark(bool running)
    {
        if (!isEnabled())
            return;
        KxSettings settings;
        settings.beginGroup(QStringLiteral("Application Settings"));
        settings.setValue(QStringLiteral("DiagnosticsPrintStatus"), int(running));
    }
};

struct PrintStep : KExceptExecScope {
    explicit PrintStep(const QString &name)
        : KExceptExecScope("30", name.toUtf8().constData())
    {
    }
};

}

KProxyPrinter::KProxyPrinter() = default;
KProxyPrinter::~KProxyPrinter() = default;
KProxyPrinter &KProxyPrinter::operator=(KProxyPrinter &&) = default;

HRESULT KProxyPrinter::SetPrinter(const QString &name)
{
    // Kept even if no printer is found; chooseTarget looks it up again and reports when it is
    // missing.
    m_printer = name;
    return zpt::findPrinterByName(name, zav_qt::QPrinterInfo::defaultPrinter()).isNull() ? S_FALSE : S_OK;
}

HRESULT KProxyPrinter::Initialize(IKShellService *shell, IKPrintContext *context, const KProxyPrintParams &params)
{
    m_result = NotReady;
    if (!context)
        return S_FALSE;
    m_shell = shell;
    m_context = context;
    m_params = params;
    m_params.copies = std::max(1, params.copies);
    // From here on fail can record an error, as it does so only while the result is Success.
    m_result = Success;
    return S_OK;
}

void KProxyPrinter::AddPageRange(int start, int end)
{
    m_ranges.push_back({ start, end });
    // Blank sheets have page numbers below 1 and don't count. Ranges may run backwards: 7 to 3 is
    // five pages.
    if (start > 0 && end > 0)
        m_pageCount += std::abs(end - start) + 1;
}

void KProxyPrinter::AddManualDuplexPages(int pageCount)
{
    // One page needs no back. For none, the range from 1 to 0 adds nothing to the count, and Print
    // returns before it would run.
    if (pageCount < 2)
        return AddPageRange(1, pageCount);
    for (int page = 1; page <= pageCount; page += 2)
        AddPageRange(page, page);
    // The last sheet of an odd number has a blank back, and lies on top of the pile.
    if (pageCount % 2)
        AddPageRange(-pageCount, -pageCount);
    // Five pages give 1, 3, 5, then -5, 4, 2: the backs begin with that of the last sheet. Both
    // halves are equally long, which ManualDuplexRun relies on to split them.
    for (int page = pageCount - pageCount % 2; page > 0; page -= 2)
        AddPageRange(page, page);
}

void KProxyPrinter::SetAbortPrint(IUnknown *listener)
{
    const tv_stdptr<IUnknown> object(listener);
    m_progress = object.query<IPrintProgress>();
    m_abort = object.query<IAbortPrint>();
}

bool KProxyPrinter::isAborted() const
{
    return m_abort && m_abort->IsAborted();
}

bool KProxyPrinter::fail(Result result, HRESULT error)
{
    // The first error stays: an abort noticed after a failed sheet doesn't replace PaperFailed.
    // The answer is false so that callers can return the call itself.
    if (m_result == Success) {
        m_result = result;
        m_error = error;
    }
    return false;
}

int KProxyPrinter::GetProgressPercent() const
{
    const int all = (m_pageCount - 1) * m_params.copies;
    // One page or none gives nothing to measure, hence -1. Five pages in two copies make 8 of all;
    // after the last page 2 * 5 / 8 would be 125 percent, so the value is clamped.
    return all < 1 ? -1 : std::clamp(int(std::lround(double(m_copy) * m_pagesDone / all * 100)), 0, 100);
}

QString askForPrintFile(IKShellService *shell, const QString &documentName)
{
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), text("Save Print Output As"));
    const QFileInfo document(documentName);
    parameters.addString(QStringLiteral("DefaultFileName"), document.completeBaseName());
    // Beside what is printed; what was never saved has no place, and the last dialog may have been for pictures.
    parameters.addString(QStringLiteral("InitialDir"),
        document.exists() ? document.absolutePath() : QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    parameters.addString(QStringLiteral("Filter"), text("PDF document") + QStringLiteral("|*.pdf"));
    tv_stdptr<IROStringsMap> answer;
    const bool isChosen = shell && shell->InputBox(0x3001 /* a file to save */, &parameters, answer.put()) == 1 && answer;
    return isChosen ? mapValue(answer.get(), u"FileNames") : QString();
}

bool KProxyPrinter::chooseTarget()
{
    if (m_params.outputFile == QLatin1String("file:")) {
        // The answer replaces "file:", so a later choice of target doesn't ask again.
        m_params.outputFile = askForPrintFile(m_shell.get(), m_params.documentName);
        if (m_params.outputFile.isEmpty())
            return fail(Aborted, E_ABORT);
    }
    zpt::PrinterJob job;
    job.colors = m_params.colors;
    job.isDraft = m_params.isDraft;
    job.paperSource = m_params.paperSource;
    m_target = !m_params.pictures.isEmpty() ? pictureTarget(m_params.pictures)
        : !m_params.outputFile.isEmpty()    ? documentTarget(m_params.outputFile)
                                            : printerTarget(m_printer, job, m_params.manualDuplex);
    // Only printerTarget can give null here, so a missing target means a missing printer.
    return m_target || fail(PrinterMissing, OLE_E_NOTRUNNING);
}

void KProxyPrinter::PageSetup(int page)
{
    if (m_target || chooseTarget())
        m_target->setPaper(m_context->GetPageSetup(this, page));
}

HRESULT KProxyPrinter::Print()
{
    const KPrintDiagnocsCtrlHelper diagnosis;
    if (!m_context)
        return E_FAIL;
    if (isAborted()) {
        fail(Aborted, E_ABORT);
        return E_FAIL;
    }
    // Nothing to print is a success, and no target is chosen for it.
    if (!m_pageCount)
        return S_OK;
    if (!m_target && !chooseTarget())
        return m_result == PrinterMissing ? E_ACCESSDENIED : E_FAIL;
    if (m_progress) {
        const QString name = QFileInfo(m_params.documentName).fileName();
        m_progress->SetDocumentName(wstr(name));
        m_progress->SetPrinterName(wstr(m_params.outputFile.isEmpty() ? m_printer : QString()));
        m_progress->SetPageTotal(m_pageCount);
    }
    if (m_params.manualDuplex && m_pageCount >= 2)
        ManualDuplexRun();
    else
        run(m_ranges);
    // S_FALSE passes SUCCEEDED, so whether the job went well must be read from the exact code.
    return m_result == Success ? S_OK : S_FALSE;
}

bool KProxyPrinter::askToTurnPaper()
{
    // Nobody has to turn a file, but who prints into one may still want to hear how it would go.
    if (m_params.silent && isOneFile())
        return true;
    const QString question = text("Please remove the paper with one side printed from output tray and place it back in the "
                                  "input bin, then press OK to continue printing.");
    return (m_shell && m_shell->MessageBoxA(wstr(question), nullptr, BoxOkCancel) == AnswerOk) || fail(Aborted, E_ABORT);
}

/// Two jobs, with the user turning the paper between them.
bool KProxyPrinter::ManualDuplexRun()
{
    const auto half = m_ranges.begin() + long(m_ranges.size() / 2);
    const std::vector<Range> fronts(m_ranges.begin(), half), backs(half, m_ranges.end());
    if (fronts.size() != backs.size())
        return fail(NotReady);
    m_duplexPass = 1;
    if (!run(fronts) || std::none_of(backs.begin(), backs.end(), [](const Range &r) { return r.start > 0; }))
        return m_result == Success;
    // A printer takes each job anew; a file goes on.
    if (!askToTurnPaper() || (!isOneFile() && !chooseTarget()))
        return false;
    m_duplexPass = 2;
    return run(backs);
}

bool KProxyPrinter::run(const std::vector<Range> &ranges)
{
    // Both passes go into one document: the first begins it and leaves it open, the second goes on
    // without beginning and finishes it.
    const bool oneFile = m_duplexPass && isOneFile();
    std::vector<int> pages;
    for (const Range &range : ranges) {
        // Both ends belong to the range, so the test stands after the page is added: 5 to 3 gives
        // 5, 4, 3, and -5 to -5 gives one blank sheet.
        for (int page = range.start, step = range.start <= range.end ? 1 : -1;; page += step) {
            pages.push_back(page);
            if (page == range.end)
                break;
        }
    }
    if (!(oneFile && m_duplexPass == 2)) {
        const PrintStep step(QStringLiteral("EventTrigger_StartDoc: copys:%1, duplex:%2").arg(m_params.copies).arg(int(m_params.manualDuplex)));
        m_target->setPaper(m_context->GetPageSetup(this, pages.front()));
        m_context->OnPrepare(this);
        bool cancel = false;
        m_context->OnBeforeStartDoc(this, &cancel);
        if (cancel)
            return fail(DocumentRefused, E_ABORT);
        const HRESULT hr = m_target->begin(QFileInfo(m_params.documentName).fileName());
        if (FAILED(hr))
            return fail(NotStarted, hr);
        m_context->OnAfterStartDoc(this);
    }
    const int copies = m_params.copies;
    // When the target makes the copies, the loops must run once. The number is put back
    // afterwards, as a second pass needs it again.
    if (m_driverCopies && m_target->takesCopies(copies, m_params.collate))
        m_params.copies = 1;
    m_params.collate ? PrintCollated(pages) : PrintUncollated(pages);
    m_params.copies = copies;
    const PrintStep step(QStringLiteral("1"));
    m_context->OnBeforeEndDoc(this, m_result);
    // A failed run isn't finished, and as a printer is sent its document in finish, it gets
    // nothing of it.
    if (m_result != Success) {
        m_target->abort();
    } else if (!(oneFile && m_duplexPass == 1)) {
        const HRESULT hr = m_target->finish();
        if (FAILED(hr))
            fail(NotFinished, hr);
    }
    m_context->OnAfterEndDoc(this, m_result);
    return m_result == Success;
}

bool KProxyPrinter::beginCopy(int copy)
{
    bool cancel = false;
    m_copy = copy;
    m_context->OnBeforeCopy(this, copy, &cancel);
    return !cancel || fail(CopyRefused, E_ABORT);
}

bool KProxyPrinter::PrintCollated(const std::vector<int> &pages)
{
    for (int copy = 1; copy <= m_params.copies; ++copy) {
        if (!beginCopy(copy))
            return false;
        m_pagesDone = 0;
        for (const int page : pages) {
            if (!printPage(page))
                return false;
            ++m_pagesDone;
        }
        // Each copy begins on a sheet of its own.
        const bool halfSheet = pages.size() % 2 && m_target->printsBothSides();
        // Page 0 is a blank side. Five pages printed on both sides leave the back of the third
        // sheet empty, and without this page 1 of the next copy would land there.
        if (halfSheet && copy != m_params.copies && !printPage(0))
            return false;
    }
    return true;
}

bool KProxyPrinter::PrintUncollated(const std::vector<int> &pages)
{
    m_pagesDone = 0;
    for (const int page : pages) {
        // Two pages in three copies come as 1 1 1 2 2 2, so the context hears of a copy before
        // each sheet, and a page counts as done after its last copy.
        for (int copy = 1; copy <= m_params.copies; ++copy) {
            if (!beginCopy(copy) || !printPage(page))
                return false;
        }
        ++m_pagesDone;
    }
    return true;
}

void KProxyPrinter::drawPage(int page, zpt::PainterExt *painter)
{
    m_context->OnStartPage(this, page, painter);
    if (m_params.flip) {
        // Mirrors the page: x becomes width - x. OnStartPage has had the painter before that, so
        // what it draws is not mirrored.
        painter->translate(m_target->paper().width(), 0);
        painter->scale(-1, 1);
    }
    HRESULT hr;
    try {
        hr = m_context->DrawPage(this, page, painter);
    } catch (const std::exception &error) {
        // The sheet is ended all the same, or the printer would wait for the rest of it.
        zrt::reportProblem(text("Page %1 couldn't be drawn: %2").arg(page).arg(QString::fromUtf8(error.what())));
        hr = E_FAIL;
    }
    // Noted but not returned: printPage ends the sheet first and then answers by m_result.
    if (FAILED(hr))
        fail(PaperFailed, hr);
}

bool KProxyPrinter::printPage(int page)
{
    const PrintStep step(QStringLiteral("PrintPage: printerName:%1").arg(m_printer));
    m_page = page;
    // The blank side between copies would be numbered one higher than the last page, hence the
    // limit.
    if (m_progress)
        m_progress->SetCurrentPage(std::min(m_pagesDone + 1, m_pageCount));
    m_target->setPaper(m_context->GetPageSetup(this, page));
    m_context->OnBeforeStartPaper(this);
    zpt::PainterExt *painter = m_target->startPaper();
    if (!painter)
        return fail(PaperFailed);
    m_context->OnStartPaper(this, painter);
    // Blank or refused pages still take a sheet, so fronts and backs stay together.
    bool skip = page < 1;
    if (!skip)
        m_context->OnBeforeStartPage(this, page, &skip);
    if (!skip)
        drawPage(page, painter);
    m_context->OnPagePainted(this, page, painter);
    m_context->OnAfterEndPage(this, page, m_result);
    m_context->OnBeforeEndPaper(this);
    const HRESULT hr = m_target->endPaper();
    if (FAILED(hr))
        return fail(PaperFailed, hr);
    m_context->OnAfterEndPaper(this);
    if (isAborted())
        fail(Aborted, E_ABORT);
    return m_result == Success;
}

// Everything goes back to the defaults, ranges and target included, so Initialize must come again
// before Print.
void KProxyPrinter::Reset()
{
    *this = KProxyPrinter();
}
