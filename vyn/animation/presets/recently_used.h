#pragma once
// What people animated with last, and what they pinned to have it at hand. All windows share it, and it outlives the program.
#include "vyn/animation/presets/presets.h"

#include <QVector>

#include <vector>

/// Hears when the lists of effects change. Not owned.
struct IRecentlyUsedEffectsRegister {
    virtual ~IRecentlyUsedEffectsRegister() = default;
    virtual void effectsChanged() = 0;
};

class RecentlyUsedStore {
public:
    static constexpr int MostEffects = 6, MostSchemes = 5;

    static RecentlyUsedStore &instance();

    /// The newest first.
    QVector<const EffectCatalogueEntry *> recentEffects() const { return read("RecentAnimationEffect"); }
    QVector<const EffectCatalogueEntry *> fixedEffects() const { return read("FixedAnimationEffect"); }
    /// Those that are pinned, then the newest, as many as there is room for.
    QVector<const EffectCatalogueEntry *> shownEffects() const;
    void addRecentEffect(const EffectCatalogueEntry *effect);
    /// One too many drops the oldest.
    void addFixedEffect(const EffectCatalogueEntry *effect);
    void removeFixedEffect(const EffectCatalogueEntry *effect);
    void addListener(IRecentlyUsedEffectsRegister *listener) { m_listeners.push_back(listener); }
    void removeListener(IRecentlyUsedEffectsRegister *listener);

    /// Numbers of animation schemes.
    QVector<int> recentSchemes() const;
    void addRecentScheme(int scheme);

private:
    static QVector<const EffectCatalogueEntry *> read(const char *list);
    void write(const char *list, const QVector<const EffectCatalogueEntry *> &effects);

    std::vector<IRecentlyUsedEffectsRegister *> m_listeners;
};
