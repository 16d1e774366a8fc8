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
    QVector<const AnimationPreset *> recentEffects() const { return read("RecentAnimationEffect"); }
    QVector<const AnimationPreset *> fixedEffects() const { return read("FixedAnimationEffect"); }
    /// Those that are pinned, then the newest, as many as there is room for.
    QVector<const AnimationPreset *> shownEffects() const;
    void addRecentEffect(const AnimationPreset *effect);
    /// One too many drops the oldest.
    void addFixedEffect(const AnimationPreset *effect);
    void removeFixedEffect(const AnimationPreset *effect);
    void addListener(IRecentlyUsedEffectsRegister *listener) { m_listeners.push_back(listener); }
    void removeListener(IRecentlyUsedEffectsRegister *listener);

    /// Numbers of animation schemes.
    QVector<int> recentSchemes() const;
    void addRecentScheme(int scheme);

private:
    static QVector<const AnimationPreset *> read(const char *list);
    void write(const char *list, const QVector<const AnimationPreset *> &effects);

    std::vector<IRecentlyUsedEffectsRegister *> m_listeners;
};
