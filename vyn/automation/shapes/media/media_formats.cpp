/*
 * Lets scripts read and change which stretch of a sound or film plays, how it fades and how loud
 * it is. The stretch and the fades are kept with the medium as a cut, the volume and the played
 * length in the slide's timing. Getters turn the cut into points in time through times(). The
 * setters for points and fades go through change(), which lets a lambda alter and judge those
 * times and then writes cut and timing inside one apiCall(). init() has to come first, since the
 * rest reaches the medium through the shape it stores.
 */
#include "vyn/automation/shapes/media/media_formats.h"

#include "core/base/file_units.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/layer/change_hints.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/model/slides/slide_lookup.h"

#include <cmath>

using namespace drawing;
using zbase::tv_stdptr;

// Kinds without a case of their own come out as 1.
int mediaTypeOf(const AbstractShape *shape)
{
    constexpr int Other = 1, Sound = 2, Video = 3;
    switch (shape->mediaType()) {
    case MediaWaveFile:
    case MediaSoundFile:
    case MediaSoundCd:
        return Sound;
    case MediaVideoFile:
    case MediaQuickTime:
        return Video;
    default:
        return Other;
    }
}

// ---- Sounds and films ----

/// Milliseconds.
struct KVynMediaFormat::Times {
    float length = 0, start = 0, end = 0, fadeIn = 0, fadeOut = 0;
};

// Without a parent the object has no application either.
void KVynMediaFormat::init(IKCoreObject *parent, AbstractShape *shape)
{
    m_shape = shape;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// Null for a shape without a document, which makes the getters and setters fail instead of
// touching the medium.
IKExObjAtom *KVynMediaFormat::media() const
{
    return documentOf(m_shape.get()) ? m_shape->media() : nullptr;
}

// Fails for a length of 0 too, since the end point can't be told without it.
HRESULT KVynMediaFormat::times(Times *out) const
{
    IKExObjAtom *media = this->media();
    const qint64 length = media ? lengthOfMedium(m_shape.get()) : 0;
    if (!length)
        return E_FAIL;
    out->length = float(length);
    const MediaCut cut = mediaCutOf(media);
    out->start = cut.start;
    // A cut counts its end from the back: of 1000 ms with 100 cut off, the end point is 900.
    out->end = out->length - cut.end;
    // Cuts that overlap count as none: 600 off each side of 1000 would start at 600 and end at
    // 400.
    if (out->start > out->end) {
        out->start = 0;
        out->end = out->length;
    }
    out->fadeIn = cut.fadeIn;
    out->fadeOut = cut.fadeOut;
    return S_OK;
}

// set gets the present times, alters them in place and returns whether they may be stored.
template <class Set>
HRESULT KVynMediaFormat::change(const char *method, Set &&set, int32_t value)
{
    Times times;
    const HRESULT hr = this->times(&times);
    if (FAILED(hr))
        return hr;
    // Until here only the local times have changed, so a refused value leaves the medium as it
    // was.
    if (value < 0 || !set(times))
        return E_INVALIDARG;
    return apiCall(
        this, documentOf(m_shape.get()), { "KVynMediaFormat", method },
        [&] {
            // Turns the end point back into what is cut off: 900 of 1000 is stored as 100.
            const HRESULT cut = setMediaCut(media(), { times.start, times.length - times.end, times.fadeIn, times.fadeOut });
            KEzuOperation timing(getSlideBase(m_shape.get()));
            // Has to follow setMediaCut(), because playedLengthOf() reads the cut back from the
            // medium.
            setMediaLength(timing, m_shape->id(), playedLengthOf(m_shape.get()));
            return SUCCEEDED(cut) ? timing.store() : cut;
        },
        value);
}

// Fractions of a millisecond are dropped. On failure *result stays untouched.
#define TIME(Name, member)                                                                                             \
    HRESULT KVynMediaFormat::get_##Name(int32_t *result)                                                               \
    {                                                                                                                  \
        Times times;                                                                                                   \
        const HRESULT hr = result ? this->times(&times) : E_INVALIDARG;                                                \
        if (SUCCEEDED(hr))                                                                                             \
            *result = int32_t(times.member);                                                                           \
        return hr;                                                                                                     \
    }
TIME(Length, length)
TIME(StartPoint, start)
TIME(EndPoint, end)
TIME(FadeInDuration, fadeIn)
TIME(FadeOutDuration, fadeOut)

HRESULT KVynMediaFormat::put_StartPoint(int32_t value)
{
    const auto set = [=](Times &t) {
        t.start = float(value);
        // What is left must hold both fades: with an end of 900 and a fade-in of 300, a start of
        // 700 leaves 200 and is refused.
        return t.start < t.end && t.fadeIn + t.fadeOut <= t.end - t.start;
    };
    return change("put_StartPoint", set, value);
}

HRESULT KVynMediaFormat::put_EndPoint(int32_t value)
{
    const auto set = [=](Times &t) {
        t.end = float(value);
        return t.end > t.start && t.end <= t.length && t.fadeIn + t.fadeOut <= t.end - t.start;
    };
    return change("put_EndPoint", set, value);
}

HRESULT KVynMediaFormat::put_FadeInDuration(int32_t value)
{
    const auto set = [=](Times &t) {
        // Shortened rather than refused: with 900 to play and a fade-out of 200, a fade-in of 800
        // becomes 700.
        t.fadeIn = std::min(float(value), t.end - t.start - t.fadeOut);
        return true;
    };
    return change("put_FadeInDuration", set, value);
}

HRESULT KVynMediaFormat::put_FadeOutDuration(int32_t value)
{
    const auto set = [=](Times &t) {
        t.fadeOut = std::min(float(value), t.end - t.start - t.fadeIn);
        return true;
    };
    return change("put_FadeOutDuration", set, value);
}

// The volume belongs to the slide's timing, which plays the medium.


HRESULT KVynMediaFormat::get_Volume(float *result)
{
    if (!result || !media())
        return result ? E_FAIL : E_INVALIDARG;
    KEzuOperation timing(getSlideBase(m_shape.get()));
    // Without an entry in the timing the default volume counts. Muted media tell 0 whatever their
    // vol says, and a missing vol counts as 0.5.
    const MarkupElement *use = timing.medium(m_shape->id());
    *result = !use ? float(MediaUse().volume) : use->isOn("mute") ? 0 : float(use->number("vol", PartsPerWhole / 2) / PartsPerWhole);
    return S_OK;
}

HRESULT KVynMediaFormat::put_Volume(float value)
{
    if (!media())
        return E_FAIL;
    // Put this way round, the test refuses NaN as well, for which both comparisons are false.
    if (!(value >= 0 && value <= 1))
        return E_INVALIDARG;
    return apiCall(
        this, documentOf(m_shape.get()), { "KVynMediaFormat", "put_Volume" },
        [&] {
            KEzuOperation timing(getSlideBase(m_shape.get()));
            MarkupElement &use = timing.ensureMedium(m_shape->id(), media()->mediaKind() == MediaVideo);
            // Otherwise get_Volume() would go on telling 0, since mute outweighs vol.
            use.unset("mute");
            use.set("vol", qRound(value * PartsPerWhole));
            return timing.store();
        },
        value);
}

// A medium counts as embedded when it holds bytes; linked ones have only their link.
HRESULT KVynMediaFormat::get_IsEmbedded(VARIANT_BOOL *result)
{
    const IKExObjAtom *media = this->media();
    if (!result || !media)
        return result ? E_FAIL : E_INVALIDARG;
    *result = media->data() ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT createMediaFormat(IKCoreObject *parent, AbstractShape *shape, vynoldapi::MediaFormat **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *format = zbase::KComObject<KVynMediaFormat>::create();
    format->init(parent, shape);
    *out = format;
    return S_OK;
}
