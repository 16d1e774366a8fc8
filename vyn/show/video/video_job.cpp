/*
 * Passes a film to a CopyJob and also does the work at the other end. startFilm moves the recorded
 * voices to a temporary folder, streams the request into the details of an OutputRequest and
 * starts the job. makeFilm, registered under the same name, streams the request out again and
 * exports the video. If the job can't start, keepVoices moves the recordings to a lasting place
 * before the folder goes.
 */
#include "vyn/show/video/video_job.h"

#include "core/base/temporary_files.h"
#include "core/runtime/name_list.h"
#include "vyn/application/presentation/output/copy_job.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <memory>

namespace {

constexpr char Film[] = "film";

QString text(const char *source)
{
    return QCoreApplication::translate("VideoJob", source);
}

/// The same program reads it at once, so there is no version.
template <class Stream, class Request> void stream(Stream &&on, Request &request)
{
    // Writing and reading both run through this one list, so a new field needs a single line here.
    on(request.path);
    on(request.shorterSide);
    on(request.picturesPerSecond);
    on(request.slideTime);
    on(request.usesOwnTimes);
    on(request.slides);
    on(request.folder);
    on(request.length);
    // When reading, both counts start at 0 from the empty lists and are overwritten by the stream;
    // then resize makes room. When writing, resize changes nothing.
    int inputs = int(request.inputs.size()), voices = int(request.voices.size());
    on(inputs);
    on(voices);
    request.inputs.resize(size_t(inputs));
    for (ShowInput &input : request.inputs) {
        int kind = input.kind;
        on(input.time);
        on(kind);
        on(input.values);
        input.kind = ShowInput::Kind(kind);
    }
    request.voices.resize(size_t(voices));
    for (HeardSound &voice : request.voices) {
        on(voice.file);
        on(voice.begins);
        on(voice.length);
    }
}

/// What is told besides the slides belongs to whoever asked, and may go.
VideoRequest withOwnVoices(VideoRequest request, const QString &folder)
{
    for (size_t i = 0; i < request.voices.size(); ++i) {
        const QString own = QStringLiteral("%1/voice%2.wav").arg(folder).arg(i);
        if (QFile::rename(request.voices[i].file, own))
            request.voices[i].file = own;
    }
    return request;
}

/// Nobody can repeat a talk. Its sound goes where the film should be, or else to the temporary files; answers what to tell.
QString keepVoices(const VideoRequest &request)
{
    const QFileInfo film(request.path);
    QString told;
    for (const HeardSound &voice : request.voices) {
        for (const QString &folder : { film.path(), QDir::tempPath() }) {
            const QString name = folder + QLatin1Char('/') + film.completeBaseName();
            QString path = name + QLatin1String(".wav");
            // For “talk.mp4” this tries “talk.wav”, then “talk (2).wav”, so that an earlier
            // recording is not replaced.
            for (int i = 2; QFileInfo::exists(path); ++i)
                path = QStringLiteral("%1 (%2).wav").arg(name).arg(i);
            if (QFile::rename(voice.file, path)) {
                told += QLatin1Char('\n') + withNames(text("The recorded voice is kept in “%1”."), { path });
                break;
            }
        }
    }
    return told;
}

bool makeFilm(KVPresentation *copy, const OutputRequest &request, const std::function<bool(int, int)> &goOn, QString *problem)
{
    VideoRequest film;
    QDataStream data(request.details);
    stream([&data](auto &value) { data >> value; }, film);
    film.path = request.path;
    // Details that could not be read completely end here, before any export begins.
    return data.status() == QDataStream::Ok && exportVideo(copy, film, goOn, problem);
}

}

void registerFilmMaker()
{
    registerOutputMaker(QLatin1String(Film), makeFilm);
}

bool startFilm(KVPresentation *presentation, const VideoRequest &wanted, QString *problem)
{
    // Shared, because the function given to tellEnd holds it too: the folder must outlast this
    // call while the job runs.
    const auto folder = std::make_shared<TemporaryFolder>(); // of the voices, until the film is there
    VideoRequest request = withOwnVoices(wanted, folder->path());
    OutputRequest output { request.path, QLatin1String(Film) };
    output.handedOn = HandedOn::PicturesAndMedia;
    QDataStream data(&output.details, QIODevice::WriteOnly);
    // Only now, after withOwnVoices, does the request name the files where they lie.
    stream([&data](const auto &value) { data << value; }, request);
    CopyJob *job = CopyJob::start(presentation, output, problem);
    // Has to happen before the return, which lets go of the folder. The text is added to what
    // CopyJob has told.
    if (!job) {
        *problem += keepVoices(request);
        return false;
    }
    tellEnd(job, [folder, request] { return keepVoices(request); });
    return true;
}
