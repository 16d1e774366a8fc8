#pragma once

struct KEzuSoundEffect;

/// Plays the sounds of shows, one at a time. Where there is no sound device, nothing is heard.
class SoundPlayer {
public:
    /// Does what the sound says: plays, stops the one before, or nothing. It begins after what is painted now.
    static void play(const KEzuSoundEffect &sound);
    static void stop();
    /// At the end of the program.
    static void shutDown();
};
