#pragma once
#include "core/base/ptr.h"
#include "vyn/automation/shapes/media/sound_recorder.h"
#include "vyn/model/slides/slide.h"

#include <QTemporaryDir>

#include <memory>
#include <vector>

struct IKPresentationInfo;

/// What the speaker says to each slide while timings are rehearsed. A slide that comes again is spoken to anew.
class Narration {
public:
    void begin(ISlide *slide);
    void end();
    void setPaused(bool paused);

    bool isEmpty() const { return m_sounds.empty(); }
    /// Puts each sound on its slide, where it plays by itself, in the place of an earlier narration. Within the caller's
    /// step.
    HRESULT insert(IKPresentationInfo *document) const;

private:
    QTemporaryDir m_folder;
    std::vector<std::pair<zbase::tv_stdptr<ISlide>, QString>> m_sounds; ///< files
    zbase::tv_stdptr<ISlide> m_slide; ///< that is spoken to
    std::unique_ptr<SoundRecorder> m_recorder;
    int m_count = 0;
};
