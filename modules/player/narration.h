#pragma once
#include "core/base/ptr.h"
#include "core/base/temporary_files.h"
#include "vyn/automation/shapes/media/sound_recorder.h"
#include "vyn/model/slides/slide.h"


#include <vector>

class QFile;
namespace drawing {
class AbstractShape;
}
struct IKPresentationInfo;

/// What the speaker says while timings are rehearsed. It is one recording, so no word is lost while slides change;
/// afterwards each slide gets what was said to it, also when it came several times.
class Narration {
public:
    void begin(ISlide *slide);
    void end();
    /// What is said meanwhile counts for no slide.
    void setPaused(bool paused);
    /// What was said to the slide doesn't count.
    void forget(ISlide *slide);

    /// The show is over.
    void finish();
    bool isEmpty() const { return m_sounds.empty(); }
    bool hasSound(const ISlide *slide) const;
    /// Recorded earlier. It keeps silent while a new one is spoken.
    static bool isNarration(const drawing::AbstractShape *shape);
    /// Puts each sound on its slide, where it plays by itself, in the place of an earlier narration. Within the caller's
    /// step.
    HRESULT insert(IKPresentationInfo *document) const;

private:
    struct Part {
        zbase::tv_stdptr<ISlide> slide;
        qint64 from, to; ///< milliseconds since the recording began
    };
    void cut(ISlide *slide, QFile *all, qint64 late);

    TemporaryFolder m_folder;
    SoundRecorder m_recorder;
    QElapsedTimer m_time;
    std::vector<Part> m_parts;
    std::vector<std::pair<zbase::tv_stdptr<ISlide>, QString>> m_sounds; ///< files
    zbase::tv_stdptr<ISlide> m_slide; ///< that is spoken to
    qint64 m_from = 0;
    bool m_isPaused = false;
};
