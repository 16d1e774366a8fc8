/*
 * Reads and sets the sound that slides play as they come into view. A choice by type, name or file
 * first becomes a KEzuSoundEffect, and KVSoundEffect::change then writes it into the transition of
 * each page. Getters compare the pages, with haveOneSound telling apart sounds that share a kind
 * but not their content.
 */
#include "vyn/automation/animation/slide_sound.h"

#include "core/base/temporary_files.h"
#include "core/markup/content_events.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/automation/shapes/media/decoded_sound.h"
#include "vyn/model/slides/slide_base.h"

#include <QFileInfo>

#include <algorithm>

HRESULT chooseSound(int32_t type, KEzuSoundEffect *out)
{
    // A sound that plays needs a file, so asking for that type by number alone fails.
    if (type != KEzuSoundEffect::None && type != KEzuSoundEffect::StopsPrevious)
        return E_FAIL;
    out->kind = type;
    return S_OK;
}

HRESULT chooseSound(const QString &file, KEzuSoundEffect *out)
{
    // Has to live until soundOfFile has read the converted file, which may lie in this folder.
    const TemporaryFolder folder;
    *out = soundOfFile(wavOfSound(file, folder));
    out->name = QFileInfo(file).fileName(); // it was "song.mp3" before it became what files hold
    // When nothing playable came out, the existence of the file decides between an unknown format
    // and a file that was not found.
    return out->kind == KEzuSoundEffect::Plays ? S_OK : QFileInfo::exists(file) ? IoUnknownFormat : STG_E_FILENOTFOUND;
}

void KVSoundEffect::init(IKCoreObject *parent, const PageRefs &pages)
{
    m_pages = pages;
    _Create(parent->GetApplication(), parent);
}

std::optional<KEzuSoundEffect> soundOfName(IPresentation *presentation, const QString &name)
{
    // Built-in sounds come first, so one that the presentation holds under the same name is not
    // reached.
    if (const BuiltInSound *sound = findBuiltInSound(name))
        return soundOfFile(sound->path());
    std::optional<KEzuSoundEffect> found; // the latest of that name
    for (const KEzuSoundEffect &own : ownSounds(presentation)) {
        if (!own.name.compare(name, Qt::CaseInsensitive))
            found = own;
    }
    return found;
}

template <class T>
HRESULT KVSoundEffect::change(const char *method, const std::optional<KEzuSoundEffect> &sound, const T &value)
{
    return changePages(this, m_pages, { "KVSoundEffect", method }, value, [&](ISlideBase *page) {
        // An empty optional leaves the page as it is and counts as success.
        return !sound ? S_OK : changeTransition(page, [&](KEzuSlideTransition &transition) {
            // The whole sound is replaced below, so the looping set through LoopSoundUntilNext has
            // to be carried over.
            const bool loops = transition.sound.loops;
            transition.sound = *sound;
            transition.sound.loops = loops;
        });
    });
}

static bool haveOneSound(const PageRefs &pages)
{
    // Needs at least one page; callers make sure of that before they ask.
    const KEzuSoundEffect first = slideTransition(pages.front().get()).sound;
    return std::all_of(pages.begin(), pages.end(), [&](const PageRef &page) { return slideTransition(page.get()).sound.isSameAs(first); });
}

HRESULT KVSoundEffect::get_Name(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    QString name;
    bool isSilent = false;
    for (const PageRef &page : m_pages) {
        const KEzuSoundEffect sound = slideTransition(page.get()).sound;
        isSilent |= sound.kind != KEzuSoundEffect::Plays;
        name = sound.name;
    }
    // Pages that are all silent in the same way have no name to give, which is an error. If only
    // some are silent, the pages differ and the call succeeds.
    if (isSilent && haveOneSound(m_pages))
        return E_FAIL;
    *result = bstrFrom(m_pages.empty() || haveOneSound(m_pages) ? name : QStringLiteral(""));
    return S_OK;
}

HRESULT KVSoundEffect::put_Name(BSTR value)
{
    if (m_pages.empty() || !m_pages.front().get())
        return E_FAIL;
    return change("put_Name", soundOfName(m_pages.front().get()->getPresentation(), bstrToQString(value)), value);
}

HRESULT KVSoundEffect::get_Type(int32_t *result)
{
    const HRESULT hr = commonOfPages(m_pages, result, [](ISlideBase *page) { return slideTransition(page).sound.kind; });
    constexpr int Mixed = -2;
    // Two slides with different files both have the kind Plays, so commonOfPages sees no
    // difference. Comparing the sounds themselves turns the answer into -2.
    if (hr == S_OK && *result == KEzuSoundEffect::Plays && !haveOneSound(m_pages))
        *result = Mixed;
    return hr;
}

HRESULT KVSoundEffect::put_Type(int32_t value)
{
    KEzuSoundEffect sound;
    // The choice is checked before change begins, so a refused type touches no page.
    const HRESULT hr = chooseSound(value, &sound);
    return FAILED(hr) ? hr : change("put_Type", sound, value);
}

HRESULT KVSoundEffect::ImportFromFile(BSTR fileName)
{
    KEzuSoundEffect sound;
    // The file is read and converted once, before any page changes; a failure leaves all of them
    // as they were.
    const HRESULT hr = chooseSound(bstrToQString(fileName), &sound);
    return FAILED(hr) ? hr : change("ImportFromFile", sound, fileName);
}
