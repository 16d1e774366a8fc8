#include "vyn/application/presentation/saving/export_as.h"

#include "core/base/filter_medium.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QFileInfo>
#include <QSaveFile>

#include <algorithm>
#include <numeric>

namespace {

constexpr int ByName = 11;
enum Kind { Pdf, Text, Pictures, WebPage, Unknown };

constexpr struct {
    int scriptType; ///< 0: only by name
    const char *extension;
    Kind kind;
} kKinds[] = {
    { 32, "pdf", Pdf },
    { 103, "txt", Text },
    { 16, "gif", Pictures },
    { 17, "jpg", Pictures },
    { 0, "jpeg", Pictures },
    { 18, "png", Pictures },
    { 19, "bmp", Pictures },
    { 21, "tif", Pictures },
    { 0, "tiff", Pictures },
    { 15, "wmf", Unknown },
    { 23, "emf", Unknown },
    { 12, "htm", WebPage },
    { 0, "html", WebPage },
    { 0, "mht", WebPage },
    { 0, "mhtml", WebPage },
    { 40, "vyd", Unknown },
    { 41, "vyt", Unknown },
    { 42, "uof", Unknown },
    { 43, "uop", Unknown },
    { 102, "ofd", Unknown },
    { 0, "odp", Unknown },
    { 39, "mp4", Unknown },
    { 37, "wmv", Unknown },
    { 0, "webm", Unknown },
    { 0, "avi", Unknown },
    { 0, "mov", Unknown },
};

HRESULT writeText(KVPresentation *presentation, const QString &path)
{
    QSaveFile file(path);
    if (!file.open(QFile::WriteOnly))
        return STG_E_ACCESSDENIED;
    file.write(slidesAsText(presentation->model()).toUtf8());
    return file.commit() ? S_OK : STG_E_WRITEFAULT;
}

HRESULT writePictures(KVPresentation *presentation, const QString &path, const QString &format)
{
    const QFileInfo target(path);
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    PictureRequest request;
    request.folder = target.path() + QLatin1Char('/') + target.completeBaseName();
    request.format = format;
    request.slides.resize(count);
    std::iota(request.slides.begin(), request.slides.end(), 0);
    return exportPictures(presentation, request, [](int, int) { return true; });
}

}

HRESULT exportWebPage(KVPresentation *presentation, const QString &path)
{
    const bool isSingle = QFileInfo(path).suffix().startsWith(QLatin1String("mht"), Qt::CaseInsensitive);
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(file);
    KVApplication *application = presentation->application();
    application->beginFileOperation();
    const HRESULT hr = application->presentations()->filterService().save(
        &file, isSingle ? FormatMht : FormatHtml, nullptr, presentation->coreDocument());
    application->endFileOperation();
    return hr;
}

HRESULT exportAs(KVPresentation *presentation, const QString &path, int scriptType)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    const auto kind = std::find_if(std::begin(kKinds), std::end(kKinds), [&](const auto &row) {
        return scriptType == ByName ? suffix == QLatin1String(row.extension) : scriptType == row.scriptType;
    });
    if (kind == std::end(kKinds) || (formatOfPath(path) != FormatUnknown && !isExportFormat(formatOfPath(path))))
        return NotHandled;
    const QString extension = QLatin1String(kind->extension);
    const QString whole = suffix.isEmpty() ? path + QLatin1Char('.') + extension : path;
    switch (kind->kind) {
    case Text: return writeText(presentation, whole);
    case Pictures: return writePictures(presentation, whole, extension);
    case WebPage: return exportWebPage(presentation, whole);
    case Unknown: return IoNoAcceptor;
    case Pdf: break;
    }
    PdfRequest request;
    request.path = whole;
    request.asSlides = true;
    return exportPdf(presentation, request);
}
