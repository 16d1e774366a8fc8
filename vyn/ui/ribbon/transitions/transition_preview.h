#pragma once
class KxMainWindow;
struct AnimationPreset;

/// Lets the slide that is shown come into view once, in its place in the window.
void playTransition(KxMainWindow *window);
/// The same after a change, when the user wants it.
void playChangedTransition(KxMainWindow *window);
/// The steps of the slide in that pane, one after the other.
void playAnimations(KxMainWindow *window);
/// The same after a change of them, when the user wants it; only what is selected.
void playChangedAnimations(KxMainWindow *window);
/// How the selected shapes would move if they had that effect.
void playPreset(KxMainWindow *window, const AnimationPreset &preset);
/// Something of these is still to be seen.
bool isPlayingPreview(KxMainWindow *window);
/// How far the animations of the slide have come.
struct PlayedMoment {
    int click = -1; ///< that began what is seen now, from 1; 0: the slide itself; -1: they don't play
    double seconds = 0; ///< since then
};
PlayedMoment playedMoment(KxMainWindow *window);
