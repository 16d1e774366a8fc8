/*
 * Saves a presentation in formats that can't be opened as one again: packages written by a filter
 * module, pages, pictures, text, slide documents and films. exportAs() looks the format up and
 * lets its way choose one writer, whose HRESULT goes back to the caller unchanged. A
 * FileForOthers, built from handedOnAs(), lives around the whole of that. Films come from a
 * function that is handed in at run time, so the rest works without it.
 */
#include "vyn/application/presentation/saving/export_as.h"

#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/new_file.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/export/slides_document.h"
#include "vyn/io/export/slides_text.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"

#include <QFileInfo>

#include <numeric>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

// Null until setFilmWriter() is called; until then exportAs() answers IoNoAcceptor for films.
FilmWriter s_filmWriter = nullptr;

// onlySlide counts from 0 and writes that one slide to path itself. A negative one writes all
// slides into a folder beside it, named after the file.
HRESULT writePictures(KVPresentation *presentation, const QString &path, const QString &format, int onlySlide)
{
    if (onlySlide >= 0) {
        tv_stdptr<vynoldapi::Slides> slides;
        tv_stdptr<vynoldapi::_Slide> slide;
        forScripts(presentation)->get_Slides(slides.put());
        // Item() counts from 1, so onlySlide 0 asks for item 1.
        const HRESULT found = slides->Item(KVariant(int32_t(onlySlide + 1)), slide.put());
        return FAILED(found) ? found : slide->Export(tv_bstr(path).get(), tv_bstr(format).get(), 0, 0);
    }
    const QFileInfo target(path);
    int count = 0;
    presentation->coreDocument()->slides()->getCount(&count);
    PictureRequest request;
    // Only the last ending goes: "/home/talk.v2.png" gives the folder "/home/talk.v2".
    request.folder = target.path() + QLatin1Char('/') + target.completeBaseName();
    removeLinkAt(request.folder);
    request.format = format;
    request.slides.resize(count);
    // These count from 0: three slides give 0, 1, 2.
    std::iota(request.slides.begin(), request.slides.end(), 0);
    return exportPictures(presentation, request, [](int, int) { return true; });
}

HRESULT writeByModule(KVPresentation *presentation, const QString &path, int format, IBreakIO *work)
{
    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(path);
    const KFilterMediumGuardian guardian(file);
    KVApplication *application = presentation->application();
    application->beginFileOperation();
    // The result is kept rather than returned at once, so that endFileOperation() follows after a
    // failure, too.
    const HRESULT hr = KVynFilterService::save(&file, format, nullptr, presentation->coreDocument(), work);
    application->endFileOperation();
    return hr;
}

HRESULT writePages(KVPresentation *presentation, const QString &path, int format, const QString &password)
{
    // PDF and OFD share this request and differ only in isOfd.
    PdfRequest request;
    request.openPassword = password;
    request.path = path;
    request.asSlides = true;
    request.isOfd = format == FormatOfd;
    return exportPdf(presentation, request);
}

}

// A later call replaces the writer, and null takes it away again.
void setFilmWriter(FilmWriter writer)
{
    s_filmWriter = writer;
}

// Unknown formats and plain text hold nothing of linked files. Films hold media besides pictures;
// every other way, modules and documents included, counts as pictures.
HandedOn handedOnAs(int format)
{
    const FileType *type = fileType(format);
    if (!type || type->way == FileWay::Text)
        return HandedOn::Nothing;
    return type->way == FileWay::Film ? HandedOn::PicturesAndMedia : HandedOn::Pictures;
}

// KPresentationSaving::exportInstead() comes here only with a format that isExportFormat()
// accepts.
HRESULT exportAs(KVPresentation *presentation, const QString &path, const KSaveRequest &request)
{
    const FileType *type = fileType(request.format);
    // Has to stay a named local: it must last until the writer chosen below has returned.
    const FileForOthers forOthers(presentation, handedOnAs(request.format));
    switch (type->way) {
    case FileWay::Module: return writeByModule(presentation, path, request.format, request.work);
    case FileWay::Pages: return writePages(presentation, path, request.format, request.password);
    // With any other ending, the type's own one names the picture format, without its first
    // character.
    case FileWay::Pictures:
        // "talk.jpeg" gets pictures with that ending.
        return writePictures(presentation, path,
            formatOfPath(path) == type->format ? QFileInfo(path).suffix() : QString::fromLatin1(type->extension + 1), request.onlySlide);
    case FileWay::Text: return writeWholeFile(path, slidesAsText(presentation->model()).toUtf8());
    case FileWay::Document: return writeSlidesDocument(presentation->model(), path);
    case FileWay::Film: return s_filmWriter ? s_filmWriter(presentation, path) : IoNoAcceptor;
    }
    return IoNoAcceptor;
}
