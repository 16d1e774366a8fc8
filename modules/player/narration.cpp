#include "modules/player/narration.h"

#include "core/drawing/shape.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/shape_tree.h"

using zbase::tv_stdptr;

/// Of the shapes, by which a later recording finds them.
static const QString kName = QStringLiteral("Narration");

void Narration::begin(ISlide *slide)
{
    end();
    if (!slide)
        return;
    m_slide = slide;
    m_recorder = std::make_unique<SoundRecorder>();
    m_recorder->start(m_folder.filePath(QStringLiteral("Narration %1.wav").arg(++m_count)));
}

void Narration::end()
{
    if (!m_recorder)
        return;
    if (m_recorder->stop()) {
        const auto old = std::find_if(m_sounds.begin(), m_sounds.end(), [this](const auto &sound) { return sound.first == m_slide; });
        if (old != m_sounds.end())
            m_sounds.erase(old);
        m_sounds.emplace_back(m_slide, m_recorder->path());
    }
    m_recorder.reset();
    m_slide.reset();
}

void Narration::setPaused(bool paused)
{
    if (m_recorder)
        m_recorder->setPaused(paused);
}

static void removeOld(VynShapeTree *page)
{
    for (int i = page->childCount() - 1; i >= 0; --i) {
        drawing::AbstractShape *shape = page->childAt(i);
        if (shape->hasMedia() && shape->getOriginalName() == kName)
            deleteShape(shape);
    }
}

HRESULT Narration::insert(IKPresentationInfo *document) const
{
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document);
    HRESULT hr = presentation ? S_OK : E_FAIL;
    for (auto sound = m_sounds.begin(); SUCCEEDED(hr) && sound != m_sounds.end(); ++sound) {
        using namespace oldapi;
        ISlide *slide = sound->first.get();
        removeOld(slide->getShapeTree());
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> added;
        hr = createShapes(presentation.get(), slide->getShapeTree(), shapes.put());
        // In the corner, where its sign hides nothing.
        constexpr float TwipsPerPoint = 20, Corner = 60;
        float width = 0, height = 0;
        slide->getPresentation()->pageSetup()->getSlideWidth(&width);
        slide->getPresentation()->pageSetup()->getSlideHeight(&height);
        if (SUCCEEDED(hr))
            hr = shapes->AddMediaObject(zbase::tv_bstr(sound->second).get(), zavFalse, zavTrue, width / TwipsPerPoint - Corner,
                height / TwipsPerPoint - Corner, -1, -1, added.put());
        if (FAILED(hr))
            break;
        added->put_Name(zbase::tv_bstr(kName).get());
        KEzuOperation timing(slide);
        const unsigned id = getCoreShapeOfApiShape(added.get())->id();
        KMovieInformation playback = mediaPlayback(timing, id);
        playback.startsByItself = playback.isHidden = true;
        setMediaPlayback(timing, id, false, playback, 0);
        hr = timing.store();
    }
    return hr;
}
