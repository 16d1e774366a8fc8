#include "vyn/automation/animation/slide_sound.h"

#include "vyn/animation/timing/slide_transition.h"
#include "vyn/model/slides/slide_base.h"

void KVSlideSoundEffect::init(IKCoreObject *parent, const PageRefs &pages)
{
    m_pages = pages;
    _Create(parent->GetApplication(), parent);
}

std::optional<SlideSound> soundOfName(IPresentation *presentation, const QString &name)
{
    if (const BuiltInSound *sound = findBuiltInSound(name))
        return soundOfFile(sound->path());
    std::optional<SlideSound> found; // the latest of that name
    for (const SlideSound &own : ownSounds(presentation)) {
        if (!own.name.compare(name, Qt::CaseInsensitive))
            found = own;
    }
    return found;
}

template <class T>
HRESULT KVSlideSoundEffect::change(const char *method, const std::optional<SlideSound> &sound, const T &value)
{
    return changePages(this, m_pages, { "KVSoundEffect", method }, value, [&](ISlideBase *page) {
        return !sound ? S_OK : changeTransition(page, [&](SlideTransition &transition) {
            const bool loops = transition.sound.loops;
            transition.sound = *sound;
            transition.sound.loops = loops;
        });
    });
}

HRESULT KVSlideSoundEffect::get_Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    QString name;
    for (const PageRef &page : m_pages) {
        const SlideSound sound = page.get() ? slideTransition(page.get()).sound : SlideSound();
        if (sound.kind != SlideSound::Plays)
            return E_FAIL;
        name = &page == &m_pages.front() || name == sound.name ? sound.name : QStringLiteral("");
    }
    *result = bstrFrom(name);
    return S_OK;
}

HRESULT KVSlideSoundEffect::put_Name(BSTR value)
{
    if (m_pages.empty() || !m_pages.front().get())
        return E_FAIL;
    return change("put_Name", soundOfName(m_pages.front().get()->getPresentation(), bstrToQString(value)), value);
}

HRESULT KVSlideSoundEffect::get_Type(int32_t *result)
{
    return commonOfPages(m_pages, result, [](ISlideBase *page) { return slideTransition(page).sound.kind; });
}

HRESULT KVSlideSoundEffect::put_Type(int32_t value)
{
    if (value != SlideSound::None && value != SlideSound::StopsPrevious)
        return E_FAIL;
    SlideSound sound;
    sound.kind = value;
    return change("put_Type", sound, value);
}

HRESULT KVSlideSoundEffect::ImportFromFile(BSTR fileName)
{
    const SlideSound sound = soundOfFile(bstrToQString(fileName));
    return sound.kind == SlideSound::Plays ? change("ImportFromFile", sound, fileName) : E_FAIL;
}
