#pragma once
#include <QString>

#include <limits>
#include <vector>

/// Something that is heard in a film. Times are milliseconds.
struct HeardSound {
    QString file {}; ///< a sound, or a film that has one
    double begins = 0; ///< in the whole film
    double length = std::numeric_limits<double>::infinity(); ///< at most; what has ended is silent
    double from = 0, cutEnd = 0; ///< what of the file is left out
    double fadeIn = 0, fadeOut = 0;
    double volume = 1; ///< 0 to 1
    bool loops = false;
};

/// All that is heard in a film. It is mixed when all pictures are made, since a later one may end a sound.
class SoundTrack {
public:
    void add(HeardSound sound);
    bool isEmpty() const { return m_sounds.empty(); }
    /// Writes a WAV file of that length. Files without a sound are silent; false when nothing can be written.
    bool mix(const QString &wav, double length) const;

private:
    std::vector<HeardSound> m_sounds;
};
