#pragma once
#include <QVector>

class KxMainWindow;
struct AnimationPreset;

/// The effects that people chose last, and those that they pinned beside them. All windows share them.
class RecentEffects {
public:
    explicit RecentEffects(KxMainWindow *window);

    void add(const AnimationPreset *preset);
    /// False when there is no room for one more.
    bool pin(const AnimationPreset *preset, bool on);
    bool isPinned(const AnimationPreset *preset) const { return m_pinned.contains(preset); }
    /// Those that are pinned, then the newest, as many as there is room for.
    QVector<const AnimationPreset *> shown() const;

    static constexpr int Most = 6;

private:
    QVector<const AnimationPreset *> read(const char *list) const;
    void write(const char *list, const QVector<const AnimationPreset *> &presets) const;

    KxMainWindow *const m_window;
    QVector<const AnimationPreset *> m_recent, m_pinned;
};
