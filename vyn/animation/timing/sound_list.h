#pragma once
#include "vyn/animation/timing/sounds.h"

/// The sounds that people choose from, for slides, effects and clicks: none, silence, those of the presentation, those of
/// the program. The last entry leads to other files and is no sound.
class SoundListHolder {
public:
    enum { NoSound = 0, StopsSound = 1, FirstSound = 2 };

    explicit SoundListHolder(IPresentation *presentation = nullptr);

    /// With the entry for other files.
    int count() const { return int(m_sounds.size()) + 1; }
    int otherSound() const { return int(m_sounds.size()); }
    QString name(int index) const;
    /// With its data. Null for what is no sound of the list.
    KEzuSoundEffect sound(int index) const;
    /// -1 when it isn't in the list.
    int find(const KEzuSoundEffect &sound) const;
    int findByName(const QString &name) const;
    /// One from a file; the same one stands there once.
    int add(const KEzuSoundEffect &sound);

private:
    std::vector<KEzuSoundEffect> m_sounds; ///< those of the program by their file, without data
};
