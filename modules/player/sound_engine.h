#pragma once

/// Once, on any thread; others wait meanwhile. The first time on a machine it looks through all plug-ins, which may take a second, and notes what it found
/// for the rooms, too.
void startSoundEngine();
