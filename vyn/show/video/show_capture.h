#pragma once
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "core/base/temporary_files.h"
#include "vyn/api/interfaces/show_input.h"
#include "vyn/automation/shapes/media/sound_recorder.h"

#include <QElapsedTimer>

#include <memory>

class KVPresentation;

/// Records a show while it is given: what is seen in it and what the speaker says, never the screen. Afterwards a VideoJob
/// makes a film of both, so the show itself loses no time.
class KxVynPlayerCaptureCtrl {
public:
    static KxVynPlayerCaptureCtrl &instance();

    /// Answers who asks the program to record a show.
    void init();
    /// There is something to show, and nothing is recorded yet.
    bool canCapture(KVPresentation *presentation) const;
    /// From now on; starts the show unless one runs. E_ABORT: the user thought better of it.
    HRESULT start(KVPresentation *presentation, int firstSlide = 0);
    bool isCapturing() const { return bool(m_running); }
    /// The show of that one.
    bool isCapturing(const IKDocument *presentation) const;

    /// Where films of shows lie; made when it is missing.
    static QString folder();
    /// A new name for each.
    static QString targetPath(const QString &presentation);

private:
    KxVynPlayerCaptureCtrl();
    ~KxVynPlayerCaptureCtrl();
    class ShowEnd;
    class Requests;
    struct Running {
        TemporaryFolder folder; ///< of the voice
        SoundRecorder voice;
        QElapsedTimer time;
        ShowInputs inputs {};
        zbase::tv_stdptr<KVPresentation> presentation {};
        std::unique_ptr<ShowEnd> end {};
    };
    void finish();

    std::unique_ptr<Running> m_running;
    std::unique_ptr<Requests> m_requests;
};
