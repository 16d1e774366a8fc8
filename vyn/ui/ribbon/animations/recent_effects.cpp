/*
 * Keeps two short lists of presets, recent and pinned, and stores them through the window's saved
 * state. Both are read once on construction; add() and pin() change the list in memory and write
 * it back at once, and shown() joins the two.
 */
#include "vyn/ui/ribbon/animations/recent_effects.h"

#include "core/app/window/main_window.h"
#include "vyn/animation/presets/presets.h"

constexpr char Recent[] = "RecentEffect", Pinned[] = "PinnedEffect";
constexpr int KindUnit = 1000;

RecentEffects::RecentEffects(KxMainWindow *window)
    : m_window(window)
    , m_recent(read(Recent))
    , m_pinned(read(Pinned))
{
}

QVector<const AnimationPreset *> RecentEffects::read(const char *list) const
{
    QVector<const AnimationPreset *> presets;
    for (int i = 0; i < Most; ++i) {
        const int number = m_window->lastState(QLatin1String(list) + QString::number(i));
        // Kind and number share one integer: 2015 is kind 2, number 15. Zero marks an empty slot,
        // and numbers must stay below KindUnit.
        const AnimationPreset *preset = number ? findPreset(number / KindUnit, number % KindUnit) : nullptr;
        if (preset && !presets.contains(preset))
            presets.append(preset);
    }
    return presets;
}

void RecentEffects::write(const char *list, const QVector<const AnimationPreset *> &presets) const
{
    // All slots are written, with 0 past the end, so a shortened list leaves no old entries
    // behind.
    for (int i = 0; i < Most; ++i)
        m_window->setLastState(QLatin1String(list) + QString::number(i), i < presets.size() ? presets[i]->kind * KindUnit + presets[i]->number : 0);
}

void RecentEffects::add(const AnimationPreset *preset)
{
    m_recent.removeAll(preset);
    m_recent.prepend(preset);
    write(Recent, m_recent);
}

bool RecentEffects::pin(const AnimationPreset *preset, bool on)
{
    // A preset that is already pinned gets past a full list; it just moves to the end.
    if (on && !isPinned(preset) && m_pinned.size() >= Most)
        return false;
    m_pinned.removeAll(preset);
    if (on)
        m_pinned.append(preset);
    write(Pinned, m_pinned);
    return true;
}

QVector<const AnimationPreset *> RecentEffects::shown() const
{
    QVector<const AnimationPreset *> presets = m_pinned;
    for (const AnimationPreset *preset : m_recent) {
        // With four pinned, only the two newest others fit.
        if (presets.size() < Most && !presets.contains(preset))
            presets.append(preset);
    }
    return presets;
}
