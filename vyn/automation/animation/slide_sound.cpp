#include "vyn/automation/animation/slide_sound.h"

#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/slides/slide_base.h"

void KVSlideSoundEffect::init(IKCoreObject *parent, const PageRef &page)
{
    m_page = page;
    _Create(parent->GetApplication(), parent);
}

std::optional<SlideSound> soundOfName(IPresentation *presentation, const QString &name)
{
    if (const BuiltInSound *sound = findBuiltInSound(name))
        return soundOfFile(sound->path());
    for (const SlideSound &own : ownSounds(presentation)) {
        if (!own.name.compare(name, Qt::CaseInsensitive))
            return own;
    }
    return {};
}

template <class T>
HRESULT KVSlideSoundEffect::change(const char *method, const std::optional<SlideSound> &sound, const T &value)
{
    return apiCall(
        this, m_page.document(), "SoundEffect", method,
        [&] {
            if (!sound)
                return S_OK;
            return changeTransition(m_page.get(), [&](SlideTransition &transition) {
                const bool loops = transition.sound.loops && sound->kind == SlideSound::Plays;
                transition.sound = *sound;
                transition.sound.loops = loops;
            });
        },
        value);
}

HRESULT KVSlideSoundEffect::get_Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    const SlideSound sound = m_page.get() ? slideTransition(m_page.get()).sound : SlideSound();
    if (sound.kind != SlideSound::Plays)
        return E_FAIL;
    *result = bstrFrom(sound.name);
    return S_OK;
}

HRESULT KVSlideSoundEffect::put_Name(BSTR value)
{
    if (!m_page.get())
        return E_FAIL;
    return change("put_Name", soundOfName(m_page.get()->getPresentation(), bstrToQString(value)), value);
}

HRESULT KVSlideSoundEffect::get_Type(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = m_page.get() ? slideTransition(m_page.get()).sound.kind : SlideSound::None;
    return S_OK;
}

HRESULT KVSlideSoundEffect::put_Type(int32_t value)
{
    if (!m_page.get() || (value != SlideSound::None && value != SlideSound::StopsPrevious))
        return E_FAIL;
    SlideSound sound;
    sound.kind = value;
    return change("put_Type", sound, value);
}

HRESULT KVSlideSoundEffect::ImportFromFile(BSTR fileName)
{
    const SlideSound sound = soundOfFile(bstrToQString(fileName));
    if (!m_page.get() || sound.kind != SlideSound::Plays)
        return E_FAIL;
    return change("ImportFromFile", sound, fileName);
}
