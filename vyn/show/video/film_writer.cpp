// Scripts and Save As make films like any other file.
#include "core/runtime/log.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/presentation/document_services.h"
#include "vyn/application/presentation/saving/export_as.h"
#include "vyn/model/document/presentation.h"
#include "vyn/show/registration.h"
#include "vyn/show/video/offscreen_object.h"
#include "vyn/show/video/video_job.h"

// Whatever went wrong, the caller gets the same STG_E_WRITEFAULT, and the words in problem go to
// reportProblem alone. The callback answers true each time, whatever numbers it is given.
static HRESULT writeFilm(KVPresentation *presentation, const QString &path)
{
    VideoRequest request;
    request.path = path;
    QString problem;
    if (exportVideo(presentation, request, [](int, int) { return true; }, &problem))
        return S_OK;
    zrt::reportProblem(problem); // scripts learn only that it failed
    return STG_E_WRITEFAULT;
}

void registerShows()
{
    // writeFilm is static, so handing it over here is the only way to reach it.
    setFilmWriter(writeFilm);
    registerFilmMaker();
    setDocumentService(iidOf<vynoldapi::OffscreenShow>(), createOffscreenShow);
}
