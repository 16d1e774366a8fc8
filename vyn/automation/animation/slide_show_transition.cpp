/*
 * Gives scripts the show settings of one or more slides as a single object. Most getters hand a
 * small lambda to read, which compares the transitions of all pages through commonOfPages, while
 * the matching setters hand theirs to edit, which runs changeTransition on page after page inside
 * one changePages call. Hidden belongs to the slide rather than to its transition, so it calls
 * those two helpers directly. The page list set by init is the shared state, and everything else
 * relies on it having run.
 */
#include "vyn/automation/animation/slide_show_transition.h"

#include "vyn/animation/timing/transition_choices.h"
#include "vyn/automation/animation/slide_sound.h"
#include "vyn/model/slides/slide.h"

#include <algorithm>

using oldapi::ZavTriState;

// Scripts speak in seconds and the transition stores milliseconds, so setters multiply by this and
// getters divide.
constexpr float Millisecond = 1000;

HRESULT createTransition(IKCoreObject *parent, const PageRefs &pages, vynoldapi::SlideShowTransition **out)
{
    // A missing out pointer is the caller's mistake and gives E_INVALIDARG. An empty list or a
    // first page that is gone gives E_FAIL.
    if (!out || pages.empty() || !pages.front().get())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<KVSlideShowTrans>::create();
    object->init(parent, pages);
    *out = object;
    return S_OK;
}

void KVSlideShowTrans::init(IKCoreObject *parent, const PageRefs &pages)
{
    m_pages = pages;
    _Create(parent->GetApplication(), parent);
}

template <class T, class Get> HRESULT KVSlideShowTrans::read(T *result, Get &&get) const
{
    return commonOfPages(m_pages, result, [&](ISlideBase *page) { return get(slideTransition(page)); });
}

// The value is only passed along with the call; the change itself comes from what the lambda has
// captured.
template <class Edit, class T> HRESULT KVSlideShowTrans::edit(const char *method, const T &value, Edit &&edit)
{
    return changePages(this, m_pages, { "KVSlideShowTrans", method }, value, [&](ISlideBase *page) { return changeTransition(page, edit); });
}

HRESULT KVSlideShowTrans::get_AdvanceOnClick(ZavTriState *result)
{
    return read(result, [](const KEzuSlideTransition &own) { return triState(own.advanceOnClick); });
}

HRESULT KVSlideShowTrans::put_AdvanceOnClick(ZavTriState value)
{
    return edit("put_AdvanceOnClick", int32_t(value),
        [&](KEzuSlideTransition &own) { own.advanceOnClick = wantedState(value, own.advanceOnClick); });
}

HRESULT KVSlideShowTrans::get_AdvanceOnTime(ZavTriState *result)
{
    // There is no separate flag: a negative advanceTime means that the slide does not advance by
    // itself.
    return read(result, [](const KEzuSlideTransition &own) { return triState(own.advanceTime >= 0); });
}

HRESULT KVSlideShowTrans::put_AdvanceOnTime(ZavTriState value)
{
    return edit("put_AdvanceOnTime", int32_t(value), [&](KEzuSlideTransition &own) {
        own.setAdvancesByItself(wantedState(value, own.advanceTime >= 0));
    });
}

HRESULT KVSlideShowTrans::get_AdvanceTime(float *result)
{
    return read(result, [](const KEzuSlideTransition &own) { return float(own.timeToAdvance()) / Millisecond; });
}

HRESULT KVSlideShowTrans::put_AdvanceTime(float value)
{
    constexpr float Longest = 24 * 60 * 60;
    // Written as a negated range so that NaN, for which every comparison is false, is refused too.
    // The upper limit is one day, and its 86,400,000 ms still fit an int.
    if (!(value >= 0 && value <= Longest))
        return E_INVALIDARG;
    return edit("put_AdvanceTime", value, [&](KEzuSlideTransition &own) { own.setTimeToAdvance(qRound(value * Millisecond)); });
}

HRESULT KVSlideShowTrans::get_EntryEffect(int32_t *result)
{
    // scriptNumber is set where the number a script chose differs from the stored effect, so that
    // the script reads back what it wrote.
    return read(result, [](const KEzuSlideTransition &own) { return own.scriptNumber ? own.scriptNumber : own.effect; });
}

HRESULT KVSlideShowTrans::put_EntryEffect(int32_t value)
{
    constexpr int Mixed = -2;
    // -2 is what the getter answers for differing slides, so it cannot be written back as an
    // effect.
    if (value == Mixed)
        return E_INVALIDARG;
    return edit("put_EntryEffect", value, [&](KEzuSlideTransition &own) {
        const int effect = transitionOfNumber(value);
        setEffect(&own, effect);
        own.scriptNumber = effect == value ? 0 : value;
        constexpr int TwoSeconds = 2000;
        if (isMorph(value))
            own.duration = TwoSeconds; // also when it had that effect before
    });
}

HRESULT KVSlideShowTrans::get_Speed(int32_t *result)
{
    return read(result, [](const KEzuSlideTransition &own) { return own.speed; });
}

HRESULT KVSlideShowTrans::put_Speed(int32_t value)
{
    if (value < KEzuSlideTransition::Slow || value > KEzuSlideTransition::Fast)
        return E_INVALIDARG;
    // A length that somebody has set stays.
    return edit("put_Speed", value, [&](KEzuSlideTransition &own) { own.speed = value; });
}

HRESULT KVSlideShowTrans::get_Duration(float *result)
{
    constexpr float Mixed = -2, Usual = 0.5f;
    const HRESULT hr = read(result, [](const KEzuSlideTransition &own) { return float(own.length()) / Millisecond; });
    // The failure test comes first, because result may be null when hr is an error.
    if (FAILED(hr) || *result != Mixed)
        return hr;
    *result = Usual; // can be set again, unlike a negative time
    return S_FALSE;
}

HRESULT KVSlideShowTrans::put_Duration(float value)
{
    constexpr float Shortest = 0.01f, Longest = 60;
    // Also refuses NaN. In milliseconds the range is 10 to 60000.
    if (!(value >= Shortest && value <= Longest))
        return E_INVALIDARG;
    return edit("put_Duration", value, [&](KEzuSlideTransition &own) { setDuration(&own, qRound(value * Millisecond)); });
}

HRESULT KVSlideShowTrans::get_LoopSoundUntilNext(ZavTriState *result)
{
    return read(result, [](const KEzuSlideTransition &own) { return triState(own.sound.loops); });
}

HRESULT KVSlideShowTrans::put_LoopSoundUntilNext(ZavTriState value)
{
    return edit("put_LoopSoundUntilNext", int32_t(value), [&](KEzuSlideTransition &own) {
        own.sound.loops = wantedState(value, own.sound.loops);
    });
}

HRESULT KVSlideShowTrans::get_SoundEffect(vynoldapi::SoundEffect **result)
{
    if (!result)
        return E_INVALIDARG;
    auto *sound = zbase::KComObject<KVSoundEffect>::create();
    sound->init(this, m_pages);
    *result = sound;
    return S_OK;
}

// Hidden slides stay out of the show; masters and layouts have no such thing.

HRESULT KVSlideShowTrans::get_Hidden(ZavTriState *result)
{
    // A page that is no slide counts as not hidden, so a master next to a hidden slide gives -2.
    return commonOfPages(m_pages, result, [](ISlideBase *page) {
        auto *slide = dynamic_cast<ISlide *>(page);
        return triState(slide && slide->isHidden());
    });
}

HRESULT KVSlideShowTrans::put_Hidden(ZavTriState value)
{
    // A page that is no slide fails here, and changePages then leaves the pages after it unedited.
    return changePages(this, m_pages, { "KVSlideShowTrans", "put_Hidden" }, int32_t(value), [value](ISlideBase *page) {
        auto *slide = dynamic_cast<ISlide *>(page);
        return slide ? slide->setHidden(wantedState(value, slide->isHidden())) : E_FAIL;
    });
}
