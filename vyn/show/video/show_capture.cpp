/*
 * Records a running slide show as a list of timed inputs plus a microphone track, and has a film
 * made of both once the show is over. A notice that asks for a WebM capture reaches Requests,
 * which asks the single controller whether it can record and, if an action is wanted, has it
 * start. From then on one Running object holds the voice, the clock and the inputs, and its mere
 * presence marks a recording as under way. ShowEnd hears the show's exit and leads to finish(),
 * which takes that object away, builds a VideoRequest from it and hands this to startFilm().
 */
#include "vyn/show/video/show_capture.h"

#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/layer/document_rights.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/show/video/video_job.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QTimer>

#include <algorithm>

/// Hears when the show is over.
class KxVynPlayerCaptureCtrl::ShowEnd : public KCoreNotifyBase {
public:
    using KCoreNotifyBase::KCoreNotifyBase;

protected:
    bool coreNotify(zavNotify *notify) override
    {
        // finish() destroys this very sink, so it is put off to the event loop, when coreNotify()
        // has long returned.
        if (notify->code == NotifyShowExit)
            QTimer::singleShot(0, qApp, [] { instance().finish(); });
        return true;
    }
};

class KxVynPlayerCaptureCtrl::Requests : public KCoreNotifyBase {
public:
    using KCoreNotifyBase::KCoreNotifyBase;

protected:
    bool coreNotify(zavNotify *notify) override
    {
        if (notify->code != NotifyPlayerCapture)
            return true;
        auto *request = static_cast<zavVynServicePlayerCaptureNotify *>(notify);
        if (request->kind != FormatWebm)
            return true;
        // A request that names no presentation means the active one. A document of another type
        // becomes null here, which canCapture() turns down.
        auto *presentation = request->presentation ? dynamic_cast<KVPresentation *>(request->presentation) : KVApplication::getInstance()->activePresentation();
        request->available = instance().canCapture(presentation);
        // Without an action the request only asks: available is filled in and nothing starts.
        if (request->available && request->action)
            request->shown = instance().start(presentation) == S_OK;
        return true;
    }
};

KxVynPlayerCaptureCtrl::KxVynPlayerCaptureCtrl() = default;
KxVynPlayerCaptureCtrl::~KxVynPlayerCaptureCtrl() = default;

void KxVynPlayerCaptureCtrl::init()
{
    m_requests = std::make_unique<Requests>(static_cast<IKApplication *>(KVApplication::getInstance()), nullptr);
}

KxVynPlayerCaptureCtrl &KxVynPlayerCaptureCtrl::instance()
{
    static KxVynPlayerCaptureCtrl controller;
    return controller;
}

bool KxVynPlayerCaptureCtrl::isCapturing(const IKDocument *presentation) const
{
    // The cast brings both sides to the same base, so that the addresses can be compared.
    return m_running && static_cast<const IKDocument *>(m_running->presentation.get()) == presentation;
}

QString KxVynPlayerCaptureCtrl::folder()
{
    const QString path = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + NamedText("/QIV Capture/QIV Capture").text();
    QDir().mkpath(path);
    return path;
}

QString KxVynPlayerCaptureCtrl::targetPath(const QString &presentation)
{
    // Only the last suffix goes: "talk.v2.pptx" gives "talk.v2".
    const QString own = QFileInfo(presentation).completeBaseName();
    const QString name = folder() + QLatin1Char('/') + (own.isEmpty() ? QStringLiteral("captureFile") : own);
    QString path = name + QLatin1String(".webm");
    // Also one that is still being made.
    const auto isTaken = [&path] {
        const auto &jobs = CopyJob::all();
        return QFileInfo::exists(path) || std::any_of(jobs.begin(), jobs.end(), [&path](const CopyJob *job) { return job->path() == path; });
    };
    // With talk.webm and talk (2).webm taken, the result is talk (3).webm.
    for (int i = 2; isTaken(); ++i)
        path = QStringLiteral("%1 (%2).webm").arg(name).arg(i);
    return path;
}

bool KxVynPlayerCaptureCtrl::canCapture(KVPresentation *presentation) const
{
    int slides = 0;
    if (presentation && presentation->coreDocument())
        presentation->coreDocument()->slides()->getCount(&slides);
    // The count comes first: it stays 0 without a presentation, so mayDo() is not reached with a
    // null pointer.
    return slides > 0 && !m_running && mayDo(presentation, RightExport);
}

HRESULT KxVynPlayerCaptureCtrl::start(KVPresentation *presentation, int firstSlide)
{
    if (!canCapture(presentation))
        return E_FAIL;
    // Asked before anything starts, so that a No leaves neither a show nor a recording behind.
    if (!SoundRecorder::hasMicrophone()
        && presentation->application()->showMessageBox(
               QCoreApplication::translate("KxVynPlayerCaptureCtrl", "There is no microphone. Do you want to record the show without your voice?"),
               BoxYesNo | BoxQuestion)
            != AnswerYes)
        return E_ABORT;
    KVAppSlideShowWindows *shows = presentation->showWindows();
    // A show that already runs is recorded from where it stands; firstSlide counts only for one
    // that is started here.
    if (!shows->GetCount()) {
        const HRESULT started = presentation->StartSlideShow(firstSlide);
        if (started != S_OK)
            return started;
    }
    vynoldapi::SlideShowWindow *window = shows->activeWindow();
    const auto show = zbase::queryInterface<IKShowProgress>(window ? window->GetActiveShowView() : nullptr);
    if (!show)
        return E_FAIL;
    // Filled after the last early return, since isCapturing() and canCapture() take a filled
    // m_running for a recording under way.
    m_running = std::make_unique<Running>();
    m_running->presentation = presentation;
    m_running->end = std::make_unique<ShowEnd>(presentation, nullptr);
    m_running->voice.start(m_running->folder.filePath(QStringLiteral("voice.wav")));
    // Started right after the voice, so that inputs and sound count from about the same moment.
    m_running->time.start();
    show->SetListener([running = m_running.get()](ShowInput::Kind kind, const QVariantList &values) {
        running->inputs.push_back({ double(running->time.elapsed()), kind, values });
    });
    return S_OK;
}

void KxVynPlayerCaptureCtrl::finish()
{
    // Moved out first, so that a second call finds nothing to do. The local owner keeps the
    // temporary folder with the voice until startFilm() has returned.
    const std::unique_ptr<Running> running = std::move(m_running);
    if (!running)
        return;
    running->end.reset();
    // Read before the recorder is stopped, so that the time this takes doesn't lengthen the film.
    const double length = double(running->time.elapsed());
    const bool hasVoice = running->voice.stop();
    zbase::tv_bstr name, folder;
    running->presentation->get_Name(name.put());
    running->presentation->get_Path(folder.put());
    VideoRequest request;
    request.path = targetPath(name.toQString());
    request.folder = folder.toQString();
    // With inputs, FilmedShow repeats them and ends at length; with none it plans the times of the
    // slides itself.
    request.inputs = std::move(running->inputs);
    request.length = length;
    if (hasVoice) {
        HeardSound voice;
        voice.file = running->voice.path();
        request.voices.push_back(voice);
    }
    QString problem;
    if (!startFilm(running->presentation.get(), request, &problem))
        tellOutputFailure(problem);
}
