/*
 * Keeps one flat list of sounds in which an index is all that a caller needs: two fixed entries,
 * then the sounds of the presentation, then the built-in ones. name() and sound() go from an index
 * to text or data, find() and findByName() go the other way. Built-in entries hold no data, so
 * sound() reads their file when asked.
 */
#include "vyn/animation/timing/sound_list.h"

#include <algorithm>

static QString text(const char *source)
{
    return NamedText(source).text();
}

SoundListHolder::SoundListHolder(IPresentation *presentation)
    : m_sounds { {}, { KEzuSoundEffect::StopsPrevious } }
{
    if (presentation) {
        const std::vector<KEzuSoundEffect> own = ownSounds(presentation);
        m_sounds.insert(m_sounds.end(), own.begin(), own.end());
    }
    for (const BuiltInSound &sound : builtInSounds())
        m_sounds.push_back({ KEzuSoundEffect::Plays, QLatin1String(sound.file) });
}

QString SoundListHolder::name(int index) const
{
    if (index == NoSound)
        return text("[No Sound]");
    if (index == StopsSound)
        return text("[Stop Previous Sound]");
    if (index == otherSound())
        return text("Other Sound...");
    if (index < 0 || index > otherSound())
        return {};
    const QString file = m_sounds[size_t(index)].name;
    const BuiltInSound *known = findBuiltInSound(file);
    return known ? known->name.text() : file;
}

KEzuSoundEffect SoundListHolder::sound(int index) const
{
    if (index < 0 || index >= otherSound())
        return {};
    const KEzuSoundEffect &own = m_sounds[size_t(index)];
    return own.kind == KEzuSoundEffect::Plays && !own.data ? soundOfFile(findBuiltInSound(own.name)->path()) : own;
}

int SoundListHolder::find(const KEzuSoundEffect &sound) const
{
    // A built-in entry has no data to compare, so the file name decides; isSameAs() would call it
    // different from the same sound with data.
    const bool isBuiltIn = sound.kind == KEzuSoundEffect::Plays && findBuiltInSound(sound.name);
    const auto found = std::find_if(m_sounds.begin(), m_sounds.end(), [&](const KEzuSoundEffect &own) {
        return own.kind == sound.kind && (isBuiltIn ? own.name == sound.name : own.isSameAs(sound));
    });
    return found == m_sounds.end() ? -1 : int(found - m_sounds.begin());
}

int SoundListHolder::findByName(const QString &wanted) const
{
    for (int i = FirstSound; i < otherSound(); ++i) {
        if (!name(i).compare(wanted, Qt::CaseInsensitive) || !m_sounds[size_t(i)].name.compare(wanted, Qt::CaseInsensitive))
            return i;
    }
    return -1;
}

int SoundListHolder::add(const KEzuSoundEffect &sound)
{
    const int known = find(sound);
    if (known >= 0)
        return known;
    // New sounds go before those already there, so the indexes from FirstSound on grow by one: an
    // index kept from before has to be looked up again.
    m_sounds.insert(m_sounds.begin() + FirstSound, sound);
    return FirstSound;
}
