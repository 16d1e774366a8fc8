/*
 * Describes outputs so that another process can make them from a copy of the presentation: PDF,
 * pictures, other files, packages and print-outs. The start functions run beside the window; they
 * gather what the copy doesn't tell, put it into the details of an OutputRequest and hand that to
 * CopyJob::start. The make functions run in the other process, read the details back and do the
 * work, asking goOn whether to continue. Details carry neither names nor types, so a start
 * function and its make function must list the same values in the same order.
 */
#include "vyn/application/presentation/output/background_output.h"

#include "core/base/files_beside.h"
#include "core/base/new_file.h"
#include "core/base/real_path.h"
#include "core/base/variant.h"
#include "core/paint/pdf_generator.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/output/package.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/application/presentation/saving/failure_text.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

namespace {

// The start functions put these names into the request, and registerOutputMakers files the make
// functions under them. A request whose name has no maker fails in runCopyJob.
constexpr char Pdf[] = "pdf", Pictures[] = "pictures", File[] = "file", Package[] = "package", Paper[] = "paper";

// Writes the values one behind the other. An int takes four bytes and a QString brings its length
// along, so a value read back with another width would shift everything behind it.
template <class... Values> OutputRequest describe(const QString &path, const char *maker, const Values &...values)
{
    OutputRequest request { path, QLatin1String(maker) };
    QDataStream data(&request.details, QIODevice::WriteOnly);
    (data << ... << values);
    return request;
}

// Reads in the order of the arguments, which must be that of the matching describe call.
template <class... Values> void readDetails(const OutputRequest &request, Values &...values)
{
    QDataStream data(request.details);
    (data >> ... >> values);
}

// Only S_OK counts as done. Another success code, such as S_FALSE, gives false but leaves problem
// empty, so that no error text is made up for it.
bool isDone(HRESULT hr, const QString &path, QString *problem)
{
    if (FAILED(hr))
        *problem = exportFailureText(path, hr);
    return hr == S_OK;
}

/// What files don't keep of the print options.
zbase::tv_stdptr<IPrintOption> printOptionsOf(KVPresentation *presentation)
{
    zbase::tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    return options;
}

/// What goes onto the pages, where the file doesn't tell.
struct PageOptions {
    QVector<int> slides; ///< by number
    // These values stay when the document has no print options.
    int type = IPrintOption::PrintSlides, order = IPrintOption::RowsFirst, hidden = 1;
    float width = 0, height = 0; ///< of the paper

    PageOptions() = default;
    // Runs beside the window, where the print options still are as people set them. give puts them
    // onto the copy.
    PageOptions(KVPresentation *presentation, const PrintChoice &choice)
    {
        int first = 1;
        IPageSetup *page = presentation->coreDocument()->pageSetup();
        page->getFirstSlideNumber(&first);
        page->getPageWidth(&width);
        page->getPageHeight(&height);
        for (const auto &slide : collectPrintSlides(presentation->model(), choice)) {
            int position = 0;
            // Positions count from 0, while print ranges go by slide number. Where the first slide
            // has number 5, the slide at position 2 becomes 7.
            presentation->coreDocument()->slides()->indexOf(slide.get(), &position);
            slides.append(position + first);
        }
        if (const auto options = printOptionsOf(presentation)) {
            options->getOutputType(&type);
            order = options->getStoredValue(IPrintOption::HandoutOrder);
            // Without everySlide hidden stays 1, and the list alone decides what is printed.
            if (choice.everySlide) // the numbers leave out others
                options->getPrintHidden(&hidden);
        }
    }
    // False when the copy has no options or no ranges; nothing of it has been changed by then.
    bool give(KVPresentation *copy) const
    {
        const auto options = printOptionsOf(copy);
        zbase::tv_stdptr<IPrintRanges> ranges;
        if (!options || FAILED(options->getPrintRanges(ranges.put())))
            return false;
        copy->coreDocument()->pageSetup()->setPageWidth(width);
        copy->coreDocument()->pageSetup()->setPageHeight(height);
        options->setOutputTypeAndKeyword(type);
        options->setStoredValue(IPrintOption::HandoutOrder, order);
        options->setRangeType(IPrintOption::PrintSlideRange);
        options->setPrintHidden(hidden);
        // Ranges that the copy brought along would be printed as well.
        ranges->clear();
        // Each slide gets a range of its own, which keeps gaps and order: 5 and 7 become 5 to 5
        // and 7 to 7.
        for (const int number : slides)
            ranges->add(number, number, nullptr);
        return true;
    }
};
// Order and types must match those of the operator below.
QDataStream &operator<<(QDataStream &data, const PageOptions &pages)
{
    return data << pages.slides << pages.type << pages.order << pages.hidden << pages.width << pages.height;
}
QDataStream &operator>>(QDataStream &data, PageOptions &pages)
{
    return data >> pages.slides >> pages.type >> pages.order >> pages.hidden >> pages.width >> pages.height;
}

// Lives on the stack of makePdf and holds goOn by reference, so it must not be used after the
// export has returned.
class PdfProgress : public zbase::KFakeUnknown<IKPdfExportNotify> {
public:
    explicit PdfProgress(const std::function<bool(int, int)> &goOn)
        : m_goOn(goOn)
    {
    }
    // Each notice asks goOn, also one that brings no new percentage; then the last one is
    // repeated. So a cancelled job is noticed between two percentages, too.
    HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) override
    {
        if (code == Percent)
            m_percent = parameter.lVal;
        if (code == PhaseStarts)
            tellPhase(parameter.lVal);
        // A no from goOn goes back as a true VARIANT. Otherwise, or where the caller passes no
        // result, nothing is written.
        if (!m_goOn(m_percent, 100) && result) {
            result->vt = VT_BOOL;
            result->boolVal = VARIANT_TRUE;
        }
        return S_OK;
    }

private:
    const std::function<bool(int, int)> &m_goOn;
    int m_percent = 0;
};

// When the pages can't be set, the export isn't tried and problem stays empty; the window then
// shows its general text.
bool makePdf(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    PdfRequest request;
    PageOptions pages;
    PdfChoice choice;
    request.path = output.path;
    // The counterpart of the describe call in startPdf; a value added there has to be added here
    // at the same place.
    readDetails(output, request.openPassword, request.rightsPassword, pages, request.isOfd, request.asSlides, choice.withheldRights, choice.embedsFonts, choice.title);
    PdfProgress progress(goOn);
    // output.path lies in a temporary folder. output.folder is the one where the file will end up,
    // and links have to fit that.
    keepClickedLinks(copy, output.folder);
    return pages.give(copy) && isDone(exportPdf(copy, request, choice, &progress), output.path, problem);
}

bool makePictures(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    PictureRequest request;
    // Here the path of the request names a folder, not a file.
    request.folder = output.path;
    readDetails(output, request.format, request.width, request.height, request.slides, request.numberedFromOne);
    return isDone(exportPictures(copy, request, goOn), output.path, problem);
}

class ExportProgress : public KPptBreakIO {
public:
    explicit ExportProgress(const std::function<bool(int, int)> &goOn)
        : m_goOn(goOn)
    {
    }
    // The question whether to stop also carries the progress, so the percentage moves as often as
    // the writer asks.
    BOOL IsCancelled() override { return !m_goOn(percent(), 100); }

private:
    const std::function<bool(int, int)> &m_goOn;
};

bool makeFile(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    KSaveRequest request;
    // This process has no window in which anybody could answer a question.
    request.copy = request.quiet = true;
    request.path = output.path;
    readDetails(output, request.format, request.onlySlide);
    keepClickedLinks(copy, output.folder);
    const auto progress = zbase::adoptPtr(new ExportProgress(goOn));
    request.work = progress.get();
    // Asking first reports 0 percent, and spares the whole save when nobody wants the file any
    // more.
    return goOn(0, 1) && isDone(copy->save(request), output.path, problem);
}

bool makePackage(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    PackageRequest request;
    // The last two values tell the path and last change of the presentation people have open, as
    // the copy here is another file.
    readDetails(output, request.location, request.name, request.folder, request.archive, request.files, request.presentation, request.seen);
    // The temporary folder in which the result is made.
    request.workshop = QFileInfo(output.path).path();
    const HRESULT hr = packagePresentation(copy, request, goOn);
    // Cancelling is no problem to report, so E_ABORT ends without a text.
    return hr != E_ABORT && isDone(hr, output.path, problem);
}

class PrintProgress : public zbase::KUnknown<IAbortPrint> {
public:
    PrintProgress(const std::function<bool(int, int)> &goOn, int pages)
        : m_goOn(goOn)
        , m_pages(pages)
    {
    }
    // Counts the questions as pages and stops at the total: with 3 pages it reports 0, 1, 2, 3 and
    // then 3 again, which goOn turns into 0, 33, 66 and 100 percent.
    bool IsAborted() override { return !m_goOn(qMin(m_done++, m_pages), m_pages); }

private:
    const std::function<bool(int, int)> &m_goOn;
    const int m_pages;
    int m_done = 0;
};

bool makePaper(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    PrinterChoice choice;
    PageOptions pages;
    KDeviceMode mode;
    QString code;
    choice.file = output.path;
    readDetails(output, pages, choice.printer, choice.copies, choice.collate, choice.reverse, choice.mirror, choice.paperSource, mode.duplex, mode.features, code);
    // The settings were read beside the window by startPrint. This process has a printer set of
    // its own and has to be told.
    if (!choice.printer.isEmpty())
        _zav_GetPrinterSet()->setDeviceMode(choice.printer, mode);
    setStringWMCode(code);
    // Comes after readDetails, which fills the list of slides that is counted here.
    choice.progress.attach(new PrintProgress(goOn, pages.slides.size()));
    // Pages that can't be set count as E_FAIL, so people get a text for that as well.
    const HRESULT hr = pages.give(copy) ? printPresentation(copy, {}, choice) : E_FAIL;
    if (FAILED(hr) && hr != E_ABORT)
        *problem = printFailureText(hr, choice);
    return hr == S_OK;
}

}

// Starts from what the print window would choose, then lets the request decide on the range and on
// slides as pages.
CopyJob *startPdf(KVPresentation *presentation, const PdfRequest &request, QString *problem)
{
    PrintChoice choice = printJobOfWindow(presentation).choice;
    choice.everySlide = request.asSlides;
    choice.first = request.first;
    choice.last = request.last;
    const PageOptions pages(presentation, choice);
    // A range without slides is refused here, before a copy is written or a process started.
    if (pages.slides.isEmpty()) {
        *problem = exportFailureText(request.path, E_INVALIDARG);
        return nullptr;
    }
    const PdfChoice known = pdfChoice(presentation, request.isOfd); // people may change it before the other process begins
    return CopyJob::start(presentation,
        describe(request.path, Pdf, request.openPassword, request.rightsPassword, pages, request.isOfd, request.asSlides, known.withheldRights, known.embedsFonts, known.title), problem);
}

/// Mailed folders bring links to people's settings, where programs start by themselves, and to people's own files.
static bool leadsElsewhere(const QString &folder, QString *problem)
{
    // Goes from the folder up to the root: for /a/b/c it looks at /a/b/c, /a/b and /a. The first
    // link that matters is the one people are told of.
    for (QString place = QDir::cleanPath(folder); place.size() > 1; place = QFileInfo(place).path()) {
        const QFileInfo link(place);
        // A link matters when it lies among downloads and leads away from its own folder. Where
        // the whole path ends in settings, any link on the way does.
        const bool isOut = isAmongDownloads(link.path()) && !liesBeside(place, link.path());
        if (!link.isSymLink() || !(isOut || leadsIntoSettings(folder)))
            continue;
        *problem = withNames(QCoreApplication::translate("vyn_vynuil", "“%1” is a link to “%2”."), { place, link.symLinkTarget() });
        return true;
    }
    return false;
}

CopyJob *startPictures(KVPresentation *presentation, const PictureRequest &request, QString *problem)
{
    if (leadsElsewhere(request.folder, problem))
        return nullptr;
    return CopyJob::start(presentation,
        describe(request.folder, Pictures, request.format, request.width, request.height, request.slides, request.numberedFromOne), problem);
}

CopyJob *startExport(KVPresentation *presentation, const KSaveRequest &request, QString *problem)
{
    OutputRequest output = describe(request.path, File, request.format, request.onlySlide);
    // What CopyJob::start goes by when it decides whether the result is meant for others.
    output.handedOn = handedOnAs(request.format);
    return CopyJob::start(presentation, output, problem);
}

CopyJob *startPrint(KVPresentation *presentation, const PrintJob &job, const PrinterChoice &choice, const QString &code, QString *problem)
{
    KDeviceMode mode;
    // Read here and sent along, as people's choices for this printer are known to this process.
    _zav_GetPrinterSet()->deviceMode(choice.printer, &mode);
    OutputRequest request = describe(choice.file, Paper, PageOptions(presentation, job.choice), choice.printer, choice.copies, choice.collate, choice.reverse,
        choice.mirror, choice.paperSource, mode.duplex, mode.features, code);
    // Paper has no path, and the usual title would name an empty one.
    request.title = NamedText("Printing").text();
    request.handedOn = makesFile(choice) ? HandedOn::Pictures : HandedOn::Nothing;
    return CopyJob::start(presentation, request, problem);
}

CopyJob *startPackage(KVPresentation *presentation, const PackageRequest &request, QString *problem)
{
    if (leadsElsewhere(request.location, problem))
        return nullptr;
    // The name of what will appear: Talk for a folder, Talk.zip for an archive.
    const QString path = QDir(request.location).filePath(request.folder ? request.name : request.name + QLatin1String(".zip"));
    // Taken now, at the start: the other process sees only the copy, whose path and time are its
    // own.
    OutputRequest output = describe(path, Package, request.location, request.name, request.folder, request.archive, request.files,
        realPath(presentation->fullPath()), presentation->fileLock().file().lastChange());
    output.title = NamedText("Copying file to folder").text();
    output.handedOn = HandedOn::Nothing; // people choose its files themselves
    return CopyJob::start(presentation, output, problem);
}

void registerOutputMakers()
{
    registerOutputMaker(QLatin1String(Package), makePackage);
    registerOutputMaker(QLatin1String(Paper), makePaper);
    registerOutputMaker(QLatin1String(Pdf), makePdf);
    registerOutputMaker(QLatin1String(Pictures), makePictures);
    registerOutputMaker(QLatin1String(File), makeFile);
}
