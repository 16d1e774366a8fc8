/*
 * Writes a presentation out as PDF, OFD or one picture per slide. The script members near the end
 * pack their arguments into a request. Documents then pass through exportTo to exportPdf, which
 * gathers settings, properties and a print job for the exporter, while pictures go through
 * exportPictures, which walks the slides by way of the scripting interface. Both routes check the
 * right to export before they touch the disk, and keep a FileForOthers alive while they write.
 */
#include "vyn/application/presentation/output/output.h"

#include "core/base/new_file.h"
#include "core/base/notify.h"
#include "core/base/variant.h"
#include "core/layer/document_rights.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/product.h"
#include "core/runtime/statistics.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/io/pdf/pdf_exporter.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <numeric>

using zbase::tv_stdptr;

namespace {

// Qt gives back the source text itself where this context has no translation, so callers get a
// usable name in either case.
QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

}

// Asks the listeners before pages are fixed. The answer comes back in the notice: a2 starts at 0,
// and a listener that sets anything else refuses.
bool mayFixPages(KVPresentation *presentation)
{
    presentation->saving().takeExpected();
    IKCoreObject *sender = presentation;
    zavNotfiyArg2<IKCoreObject *, int> notice(NotifyBeforeFixedPages, sender, sender, 0);
    sender->FireCoreNotify(&notice);
    return !notice.a2;
}

// Without a document, an active view or a selection the job comes back with its defaults, so
// callers needn't check for a window. Likewise, the current slide is set only if the view shows
// one.
PrintJob printJobOfWindow(KVPresentation *presentation)
{
    PrintJob job;
    KPresentation *document = presentation->coreDocument();
    const AbstractContext *view = document ? document->getActiveContext() : nullptr;
    auto *selection = view ? documentSelection(document, view) : nullptr;
    if (!selection)
        return job;
    ISlide *shown = getViewSlide(document, view);
    if (shown)
        document->slides()->indexOf(shown, &job.choice.current);
    SlideContainerSelection *slides = selection->getActiveSlideContainerSelection();
    // Layers whose base isn't an ISlide, or that the slide list doesn't find, are left out rather
    // than added as -1.
    for (SlideLayer *layer : slides ? slides->getSelectedSlides() : std::vector<SlideLayer *>()) {
        int index = -1;
        auto *slide = dynamic_cast<ISlide *>(getSlideBase(layer));
        if (slide && SUCCEEDED(document->slides()->indexOf(slide, &index)))
            job.choice.selected.push_back(index);
    }
    return job;
}

const WCHAR *closesItselfKey(bool isOfd)
{
    return isOfd ? u"Closeddialogwhenexportofdsuccess" : u"Closeddialogwhenexportsuccess";
}

// Fired by the application, not by the presentation, which travels along as the first argument.
static void tellExported(KVPresentation *presentation, const QString &path, const WCHAR *kind)
{
    KVApplication *application = presentation->application();
    IKDocument *document = presentation;
    zavNotfiyArg3<IKDocument *, const WCHAR *, const WCHAR *> notice(NotifyExported, application, document, wstr(path), kind);
    application->FireCoreNotify(&notice);
}

// The rights depend on the format, the embedding of fonts doesn't. The values are filled in by
// position, so their order must follow the fields of PdfChoice.
PdfChoice pdfChoice(KVPresentation *presentation, bool isOfd)
{
    auto *settings = presentation->application()->settings();
    return { settings->number(isOfd ? Setting::OfdRights : Setting::PdfRights), settings->number(Setting::OfdEmbedFont), writtenTitle(presentation) };
}

HRESULT exportPdf(KVPresentation *presentation, const PdfRequest &request, IKPdfExportNotify *progress)
{
    return exportPdf(presentation, request, pdfChoice(presentation, request.isOfd), progress);
}

HRESULT exportPdf(KVPresentation *presentation, const PdfRequest &request, const PdfChoice &choice, IKPdfExportNotify *progress)
{
    if (!mayDo(presentation, RightExport))
        return E_ACCESSDENIED;
    // It needs a name: an unnamed temporary would be gone before the exporter runs.
    const FileForOthers forOthers(presentation);
    PdfSettings settings;
    settings.openPassword = request.openPassword;
    settings.rightsPassword = request.rightsPassword;
    // Without a password nothing holds anybody back.
    if (!settings.openPassword.isEmpty() || !settings.rightsPassword.isEmpty())
        settings.withheld = choice.withheldRights;
    settings.embedsFonts = choice.embedsFonts;
    zbase::tv_bstr creator;
    // attach takes over the string that the call returned instead of copying it, so it is freed
    // along with creator.
    creator.attach(_zav_GetProductInfo(3));
    settings.creator = creator.toQString();
    IKDocumentProperties *properties = presentation->properties(BuiltinProperties);
    constexpr std::pair<const char *, DocumentPropertyId> info[]
        = { { "Author", PropAuthor }, { "Subject", PropSubject }, { "Keywords", PropKeywords } };
    // Where the document is to stay nameless, just those of the three properties that count as
    // personal are left out; the others are still written.
    const bool isNameless = staysNameless(presentation->coreDocument()->getRecord()->rawParts());
    for (const auto &[name, property] : info) {
        if (!isNameless || !isPersonalProperty(QString::fromUtf16(documentPropertyName(property))))
            settings.info.insert(QLatin1String(name), documentProperty(properties, property).toQString());
    }
    settings.info.insert(QStringLiteral("Title"), choice.title);
    // The window supplies the current and the selected slides; the request then sets the range and
    // whether every slide is taken.
    PrintJob job = printJobOfWindow(presentation);
    job.wholePage = true;
    job.plainSlides = job.choice.everySlide = request.asSlides;
    job.choice.first = request.first;
    job.choice.last = request.last;
    // Made absolute once, so that the exporter and those who are told afterwards get the same
    // path.
    const QString path = QFileInfo(request.path).absoluteFilePath();
    KVynPdfExporter exporter(presentation->model(), settings);
    const HRESULT hr = request.isOfd ? exporter.ExportOfdFile(path, job, progress) : exporter.ExportPdfFile(path, job, progress);
    if (SUCCEEDED(hr)) {
        StatisticsManager::getInstance().count(request.isOfd ? "OfdExported" : "PdfExported", 0);
        tellExported(presentation, path, request.isOfd ? u"ofd" : u"pdf");
    }
    return hr;
}

// Goes on after a slide that fails and returns the first such error, so a failure can still leave
// pictures behind. request.slides counts from 0.
HRESULT exportPictures(KVPresentation *presentation, const PictureRequest &request, const std::function<bool(int, int)> &goOn)
{
    if (!mayDo(presentation, RightExport))
        return E_ACCESSDENIED;
    // Must be asked before mkpath, after which the folder exists in any case.
    const bool isNew = !QFileInfo::exists(request.folder);
    if (!QDir().mkpath(request.folder)) {
        // Looks for a more telling reason. If none turns up, E_FAIL still keeps this from passing
        // for a success.
        const HRESULT why = tryToWrite(request.folder);
        return FAILED(why) ? why : E_FAIL;
    }
    const FileForOthers forOthers(presentation);
    int first = 1;
    if (!request.numberedFromOne)
        presentation->coreDocument()->pageSetup()->getFirstSlideNumber(&first);
    tv_stdptr<vynoldapi::Slides> slides;
    HRESULT hr = forScripts(presentation)->get_Slides(slides.put());
    const QString format = request.format.startsWith(QLatin1Char('.')) ? request.format.mid(1) : request.format;
    for (int i = 0; i < request.slides.size() && slides; ++i) {
        // Asked before each slide, with the number already dealt with. Stopping returns E_ABORT
        // even if a slide failed earlier, and pictures already written stay.
        if (!goOn(i, request.slides.size())) {
            hr = E_ABORT;
            break;
        }
        // Scripts count slides from 1, whereas the file name counts from the presentation's first
        // number. If that is 5, index 2 is fetched as item 3 and written as Slide7.
        const int number = request.slides[i] + 1;
        tv_stdptr<vynoldapi::_Slide> slide;
        HRESULT written = slides->Item(KVariant(int32_t(number)), slide.put());
        const QString path = QDir(request.folder).absoluteFilePath(text("Slide%1.%2").arg(request.slides[i] + first).arg(format));
        removeLinkAt(path);
        if (SUCCEEDED(written))
            written = slide->Export(zbase::tv_bstr(path).get(), zbase::tv_bstr(format).get(), request.width, request.height);
        // One slide that can't be painted doesn't keep the others back.
        if (FAILED(written) && SUCCEEDED(hr))
            hr = written;
    }
    // Removes just the last folder of the path; parents that mkpath made remain.
    if (FAILED(hr) && isNew)
        QDir().rmdir(request.folder); // unless it holds some
    return hr;
}

// Members for scripts.

HRESULT KVPresentation::Export(BSTR path, BSTR filterName, int32_t scaleWidth, int32_t scaleHeight)
{
    if (!m_model || !mayFixPages(this))
        return E_FAIL;
    // Stays 0 if the count can't be had, which then ends like an empty presentation.
    int count = 0;
    m_model->slides()->getCount(&count);
    if (!count)
        return E_FAIL;
    PictureRequest request { bstrToQString(path), bstrToQString(filterName), scaleWidth, scaleHeight, QVector<int>(count), true };
    // Three slides give 0, 1, 2, and as the numbering starts from one, the files are Slide1 to
    // Slide3.
    std::iota(request.slides.begin(), request.slides.end(), 0);
    return exportPictures(this, request, [](int, int) { return true; });
}

static HRESULT exportTo(KVPresentation *presentation, const PdfRequest &request)
{
    if (request.path.isEmpty())
        return E_INVALIDARG;
    // Unlike with pictures, the folder must already be there. For a bare file name it is the
    // current one.
    return QFileInfo(request.path).dir().exists() ? exportPdf(presentation, request) : STG_E_PATHNOTFOUND;
}

HRESULT KVPresentation::ExportToPdf(BSTR fileName, BSTR openPassword, BSTR rightsPassword)
{
    return ExportPdfRange(fileName, -1, -1, openPassword, rightsPassword);
}

// No passwords are set here, so exportPdf withholds no rights, whatever the settings say.
HRESULT KVPresentation::ExportToOfd(BSTR fileName)
{
    PdfRequest request;
    request.path = bstrToQString(fileName);
    request.isOfd = request.asSlides = true;
    return exportTo(this, request);
}

// The range is handed on unchecked, including the -1 for both ends that ExportToPdf passes.
HRESULT KVPresentation::ExportPdfRange(BSTR fileName, int32_t first, int32_t last, BSTR openPassword, BSTR rightsPassword)
{
    PdfRequest request;
    request.path = bstrToQString(fileName);
    request.openPassword = bstrToQString(openPassword);
    request.rightsPassword = bstrToQString(rightsPassword);
    request.first = first;
    request.last = last;
    return exportTo(this, request);
}
