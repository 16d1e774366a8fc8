/*
 * Keeps the recent and pinned effects and the recent schemes in the settings, in numbered places
 * below the name of each list. No list is held in memory: a change reads the stored list, alters
 * the copy and writes it back. Writing a list of effects also tells the listeners, while schemes
 * are stored without notice.
 */
#include "vyn/animation/presets/recently_used.h"

#include "core/runtime/settings.h"

#include <algorithm>

// The header reads the lists of effects by the same words, so a change here has to be made there
// too.
static constexpr const char *Recent = "RecentAnimationEffect", *Fixed = "FixedAnimationEffect", *Schemes = "RecentAnimationSchemes";

// Places count from 1: index 0 of Recent gives "RecentAnimationEffect\1".
static QString placeOf(const char *list, int index)
{
    return QStringLiteral("%1\\%2").arg(QLatin1String(list)).arg(index + 1);
}

RecentlyUsedStore &RecentlyUsedStore::instance()
{
    static RecentlyUsedStore store;
    return store;
}

// An effect is stored as kind and number, and looked up again here. Pairs that the table doesn't
// know and repeated ones are left out, so the result can be shorter than MostEffects but has no
// gaps.
QVector<const EffectCatalogueEntry *> RecentlyUsedStore::read(const char *list)
{
    QVector<const EffectCatalogueEntry *> effects;
    for (int i = 0; i < MostEffects; ++i) {
        const QString place = placeOf(list, i);
        const int kind = _zav_RegQueryValueI(RootVyn, wstr(place), u"VynEffectCategory", 0);
        const EffectCatalogueEntry *effect = findEffectCatalogueEntry(kind, _zav_RegQueryValueI(RootVyn, wstr(place), u"AnimEffectType", 0));
        if (effect && !effects.contains(effect))
            effects.append(effect);
    }
    return effects;
}

// Goes through all places: with two effects, places 3 to 6 are set to 0, or removed effects would
// come back. A seventh effect is cut off. The pointers must not be null.
void RecentlyUsedStore::write(const char *list, const QVector<const EffectCatalogueEntry *> &effects)
{
    for (int i = 0; i < MostEffects; ++i) {
        const QString place = placeOf(list, i);
        _zav_RegSetValueI(RootVyn, wstr(place), u"VynEffectCategory", i < effects.size() ? effects[i]->kind : 0);
        _zav_RegSetValueI(RootVyn, wstr(place), u"AnimEffectType", i < effects.size() ? effects[i]->number : 0);
    }
    const auto listeners = m_listeners; // they may leave meanwhile
    // Walks the copy but asks the live list before each call, so a listener removed by an earlier
    // one isn't touched. One that joins meanwhile hears of the next change.
    for (IRecentlyUsedEffectsRegister *listener : listeners) {
        if (std::count(m_listeners.begin(), m_listeners.end(), listener))
            listener->effectsChanged();
    }
}

// With four pinned effects, two recent ones that aren't pinned still fit.
QVector<const EffectCatalogueEntry *> RecentlyUsedStore::shownEffects() const
{
    QVector<const EffectCatalogueEntry *> effects = fixedEffects();
    for (const EffectCatalogueEntry *effect : recentEffects()) {
        if (effects.size() < MostEffects && !effects.contains(effect))
            effects.append(effect);
    }
    return effects;
}

void RecentlyUsedStore::addRecentEffect(const EffectCatalogueEntry *effect)
{
    QVector<const EffectCatalogueEntry *> effects = recentEffects();
    // Removing it first moves a known effect to the front instead of doubling it: A, B, C becomes
    // C, A, B.
    effects.removeAll(effect);
    effects.prepend(effect);
    write(Recent, effects);
}

void RecentlyUsedStore::addFixedEffect(const EffectCatalogueEntry *effect)
{
    QVector<const EffectCatalogueEntry *> effects = fixedEffects();
    effects.removeAll(effect);
    effects.prepend(effect);
    write(Fixed, effects);
}

void RecentlyUsedStore::removeFixedEffect(const EffectCatalogueEntry *effect)
{
    QVector<const EffectCatalogueEntry *> effects = fixedEffects();
    effects.removeAll(effect);
    write(Fixed, effects);
}

// Takes out one registration, so whoever was added twice has to be removed twice. Unknown
// listeners are ignored.
void RecentlyUsedStore::removeListener(IRecentlyUsedEffectsRegister *listener)
{
    const auto found = std::find(m_listeners.begin(), m_listeners.end(), listener);
    if (found != m_listeners.end())
        m_listeners.erase(found);
}

QVector<int> RecentlyUsedStore::recentSchemes() const
{
    QVector<int> schemes;
    for (int i = 0; i < MostSchemes; ++i) {
        if (const int scheme = _zav_RegQueryValueI(RootVyn, wstr(placeOf(Schemes, i)), u"type", 0))
            schemes.append(scheme);
    }
    return schemes;
}

void RecentlyUsedStore::addRecentScheme(int scheme)
{
    QVector<int> schemes = recentSchemes();
    // Unlike effects, a known scheme keeps its place. 0 marks an empty place and can't be stored
    // as a scheme.
    if (!scheme || schemes.contains(scheme))
        return; // people find it where it was
    schemes.prepend(scheme);
    // value() gives 0 behind the end, which clears the remaining places; a sixth scheme is
    // dropped.
    for (int i = 0; i < MostSchemes; ++i)
        _zav_RegSetValueI(RootVyn, wstr(placeOf(Schemes, i)), u"type", schemes.value(i));
}
