#include "vyn/application/presentation/output/background_output.h"

#include "core/base/variant.h"
#include "core/paint/pdf_generator.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/printing/print_agent.h"

namespace {

constexpr char Pdf[] = "pdf", Pictures[] = "pictures", File[] = "file";

template <class... Values> OutputRequest describe(const QString &path, const char *maker, const Values &...values)
{
    OutputRequest request { path, QLatin1String(maker) };
    QDataStream data(&request.details, QIODevice::WriteOnly);
    (data << ... << values);
    return request;
}

template <class... Values> void readDetails(const OutputRequest &request, Values &...values)
{
    QDataStream data(request.details);
    (data >> ... >> values);
}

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

class PdfProgress : public zbase::KFakeUnknown<IKPdfExportNotify> {
public:
    explicit PdfProgress(const std::function<bool(int, int)> &goOn)
        : m_goOn(goOn)
    {
    }
    HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) override
    {
        if (code == Percent)
            m_percent = parameter.lVal;
        if (code == PhaseStarts)
            tellPhase(parameter.lVal);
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

bool makePdf(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    PdfRequest request;
    QVector<int> numbers;
    int type = 0, order = 0, hidden = 0;
    PdfChoice choice;
    request.path = output.path;
    readDetails(output, request.openPassword, request.rightsPassword, numbers, request.isOfd, request.asSlides, type, order, hidden, choice.withheldRights, choice.embedsFonts);
    const auto options = printOptionsOf(copy);
    zbase::tv_stdptr<IPrintRanges> ranges;
    if (!options || FAILED(options->getPrintRanges(ranges.put())))
        return false;
    options->setOutputTypeAndKeyword(type);
    options->setStoredValue(IPrintOption::HandoutOrder, order);
    options->setRangeType(IPrintOption::PrintSlideRange);
    options->setPrintHidden(hidden);
    ranges->clear();
    for (const int number : qAsConst(numbers))
        ranges->add(number, number, nullptr);
    PdfProgress progress(goOn);
    return isDone(exportPdf(copy, request, choice, &progress), output.path, problem);
}

bool makePictures(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    PictureRequest request;
    request.folder = output.path;
    readDetails(output, request.format, request.width, request.height, request.slides, request.numberedFromOne);
    return isDone(exportPictures(copy, request, goOn), output.path, problem);
}

bool makeFile(KVPresentation *copy, const OutputRequest &output, const std::function<bool(int, int)> &goOn, QString *problem)
{
    KSaveRequest request;
    request.copy = request.quiet = true;
    request.path = output.path;
    readDetails(output, request.format, request.onlySlide);
    return goOn(0, 1) && isDone(copy->save(request), output.path, problem);
}

}

CopyJob *startPdf(KVPresentation *presentation, const PdfRequest &request, QString *problem)
{
    PrintChoice choice = printJobOfWindow(presentation).choice;
    choice.everySlide = request.asSlides;
    choice.first = request.first;
    choice.last = request.last;
    QVector<int> numbers;
    int first = 1;
    presentation->coreDocument()->pageSetup()->getFirstSlideNumber(&first);
    for (const auto &slide : collectPrintSlides(presentation->model(), choice)) {
        int position = 0;
        presentation->coreDocument()->slides()->indexOf(slide.get(), &position);
        numbers.append(position + first);
    }
    if (numbers.isEmpty()) {
        *problem = exportFailureText(request.path, E_INVALIDARG);
        return nullptr;
    }
    int type = IPrintOption::PrintSlides, order = IPrintOption::RowsFirst, hidden = 1;
    if (const auto options = printOptionsOf(presentation)) {
        options->getOutputType(&type);
        order = options->getStoredValue(IPrintOption::HandoutOrder);
        if (request.asSlides) // the numbers leave out others
            options->getPrintHidden(&hidden);
    }
    const PdfChoice known = pdfChoice(presentation, request.isOfd); // people may change it before the other process begins
    return CopyJob::start(presentation,
        describe(request.path, Pdf, request.openPassword, request.rightsPassword, numbers, request.isOfd, request.asSlides, type, order, hidden, known.withheldRights, known.embedsFonts), problem);
}

CopyJob *startPictures(KVPresentation *presentation, const PictureRequest &request, QString *problem)
{
    return CopyJob::start(presentation,
        describe(request.folder, Pictures, request.format, request.width, request.height, request.slides, request.numberedFromOne), problem);
}

CopyJob *startExport(KVPresentation *presentation, const KSaveRequest &request, QString *problem)
{
    return CopyJob::start(presentation, describe(request.path, File, request.format, request.onlySlide), problem);
}

void registerOutputMakers()
{
    registerOutputMaker(QLatin1String(Pdf), makePdf);
    registerOutputMaker(QLatin1String(Pictures), makePictures);
    registerOutputMaker(QLatin1String(File), makeFile);
}
