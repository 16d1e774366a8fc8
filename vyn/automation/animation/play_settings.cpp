/*
 * Reads and changes how the media among some shapes of a page play: hidden, rewinding, looping,
 * starting by themselves, and over how many slides. The object keeps only the page and the shape
 * ids, and media() looks the shapes up again for each call. Getters go through read(), which makes
 * one answer of all the media; setters go through change(), which edits each medium's playback in
 * one shared timing and stores that once, inside apiCall.
 */
#include "vyn/automation/animation/play_settings.h"

#include "core/drawing/shape.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/model/shapes/shape_tree.h"

using drawing::AbstractShape;
using oldapi::ZavTriState;

void KVynPlaySettings::init(IKCoreObject *parent, const PageRef &page, const std::vector<unsigned> &shapes)
{
    m_page = page;
    m_shapes = shapes;
    _Create(parent->GetApplication(), parent);
}

// Ids that are no longer found, or whose shape has no media, are left out, and without a page the
// list is empty. So a list with entries also tells read() and change() that the page is there.
std::vector<AbstractShape *> KVynPlaySettings::media() const
{
    std::vector<AbstractShape *> found;
    for (const unsigned id : m_shapes) {
        AbstractShape *shape = m_page.get() ? m_page.get()->getShapeTree()->find(id) : nullptr;
        if (shape && shape->hasMedia())
            found.push_back(shape);
    }
    return found;
}

// One answer for all the media: the common value, or -2 as soon as one differs from those before
// it. Slide counts of 3 and 3 give 3; 3 and 5 give -2.
template <class T, class Get> HRESULT KVynPlaySettings::read(T *result, Get &&get) const
{
    const std::vector<AbstractShape *> shapes = media();
    if (!result)
        return E_INVALIDARG;
    *result = T();
    if (shapes.empty())
        return S_OK; // other shapes play nothing
    KEzuOperation timing(m_page.get());
    for (const AbstractShape *shape : shapes) {
        const T own = get(mediaPlayback(timing, shape->id()));
        // The first shape is not compared, as *result still holds the T() from above and not a
        // medium's value: a lone count of 3 would differ from 0 and come out as mixed.
        if (shape != shapes.front() && own != *result) {
            constexpr int Mixed = -2;
            *result = T(Mixed);
            return S_OK;
        }
        *result = own;
    }
    return S_OK;
}

/// Whatever else moves the shape, such as the click that it would wait for.
static void removeEffects(KEzuOperation &timing, unsigned shape)
{
    for (KEzuSequence &sequence : timing.sequences) {
        auto &effects = sequence.effects;
        effects.erase(std::remove_if(effects.begin(), effects.end(), [shape](const KEzuEffect &effect) { return effect.shape() == shape; }), effects.end());
    }
}

// Unlike read(), this fails when there is no medium, and does so before apiCall is entered.
template <class T, class Edit> HRESULT KVynPlaySettings::change(const char *method, T value, Edit &&edit, Others others)
{
    const std::vector<AbstractShape *> shapes = media();
    if (shapes.empty())
        return E_FAIL;
    return apiCall(
        this, m_page.document(), { "KVynPlaySettings", method },
        [&] {
            KEzuOperation timing(m_page.get());
            for (const AbstractShape *shape : shapes) {
                IKExObjAtom *medium = shape->media();
                // Read before removeEffects(), which alters the timing that these settings come
                // from.
                KMovieInformation playback = mediaPlayback(timing, shape->id());
                edit(playback);
                // Has to stay ahead of setMediaPlayback(), or it could take out again what that
                // has just written for the same shape.
                if (others == Others::Go)
                    removeEffects(timing, shape->id());
                setMediaPlayback(timing, shape->id(), medium->mediaKind() == MediaVideo, playback, playedLengthOf(shape));
            }
            return timing.store();
        },
        value);
}

// A getter and a setter over one member of KMovieInformation. The setter passes the present value
// to wantedState() too, so the outcome is worked out for each medium by itself.
#define FLAG(Name, member)                                                                                             \
    HRESULT KVynPlaySettings::get_##Name(ZavTriState *result)                                                          \
    {                                                                                                                  \
        return read(result, [](const KMovieInformation &own) { return triState(own.member); });                            \
    }                                                                                                                  \
    HRESULT KVynPlaySettings::put_##Name(ZavTriState value)                                                            \
    {                                                                                                                  \
        return change("put_" #Name, value, [=](KMovieInformation &own) { own.member = wantedState(value, own.member); });        \
    }
FLAG(MediaFlag, isHidden)
FLAG(RewindMovie, rewinds)

HRESULT KVynPlaySettings::get_LoopUntilStopped(ZavTriState *result)
{
    return read(result, [](const KMovieInformation &own) { return triState(own.loops); });
}

HRESULT KVynPlaySettings::put_LoopUntilStopped(ZavTriState value)
{
    return change("put_LoopUntilStopped", value, [=](KMovieInformation &own) { own.loops = value == oldapi::zavTrue; });
}

HRESULT KVynPlaySettings::get_PlayOnEntry(ZavTriState *result)
{
    return read(result, [](const KMovieInformation &own) { return triState(own.startsByItself); });
}

/// As soon as the slide is there, whatever else waits for clicks.
HRESULT KVynPlaySettings::put_PlayOnEntry(ZavTriState value)
{
    // Others::Go has change() drop the shape's effects from all sequences before the new playback
    // is written.
    return change("put_PlayOnEntry", value, [=](KMovieInformation &own) {
        own.startsByItself = wantedState(value, own.startsByItself);
        own.place = KMovieInformation::First;
    }, Others::Go);
}

HRESULT KVynPlaySettings::get_MediaNodeValue(int32_t *result)
{
    return read(result, [](const KMovieInformation &own) { return int32_t(own.slides); });
}

// Counts start at 1. The -2 that the getter gives for differing media is refused here, so it can't
// be written back.
HRESULT KVynPlaySettings::put_MediaNodeValue(int32_t value)
{
    return value < 1 ? E_INVALIDARG : change("put_MediaNodeValue", value, [=](KMovieInformation &own) { own.slides = value; });
}

// Objects of other programs had a verb to start with, and animations that waited for them.

HRESULT KVynPlaySettings::get_Type(int32_t *)
{
    return E_NOTIMPL;
}

HRESULT KVynPlaySettings::put_Type(int32_t)
{
    return E_NOTIMPL;
}

// Goes through read() for its check of the pointer; as each medium answers false, the result is
// never mixed.
HRESULT KVynPlaySettings::get_PauseAnimation(ZavTriState *result)
{
    return read(result, [](const KMovieInformation &) { return oldapi::zavFalse; });
}

HRESULT KVynPlaySettings::put_PauseAnimation(ZavTriState)
{
    return E_NOTIMPL;
}
