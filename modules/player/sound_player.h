#pragma once
#include "core/base/byte_source.h"

#include <QObject>
#include <QThread>

struct SlideSound;

/// Plays the sounds of shows, one at a time. It works in a thread of its own: the first sound wakes much of the system,
/// and slides must not wait for it. Where there is no sound device, nothing is heard.
class SoundPlayer {
public:
    /// Does what the sound says: plays, stops the one before, or nothing.
    static void play(const SlideSound &sound);
    static void stop();
    /// At the end of the program.
    static void shutDown();
};
