#pragma once
#include <memory>

struct KEzuSoundEffect;

/// Plays the sounds of a show, one at a time. Where there is no sound device, nothing is heard.
class SoundPlayer {
public:
    SoundPlayer();
    ~SoundPlayer();
    /// Does what the sound says: plays, stops the one before, or nothing. It begins after what is painted now.
    void play(const KEzuSoundEffect &sound);
    void stop();
    /// Nobody sees the show.
    void setResting(bool rests);

    /// For previews, which neither silence a show that runs meanwhile nor ring on when they are over.
    static void preview(const KEzuSoundEffect &sound);
    /// At the end of the program.
    static void shutDown();

private:
    class Voice;
    std::shared_ptr<Voice> m_voice; ///< null until there is a sound
};
