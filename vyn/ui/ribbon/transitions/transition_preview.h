#pragma once
struct EffectCatalogueEntry;
class KxMainWindow;

// All of it plays in the pane where the page is edited, until somebody does something.

/// Lets the slide come into view once.
void playTransition();
/// The same after a change, when the user wants it.
void playChangedTransition();
/// The steps of the page, one after the other.
void playAnimations();
/// There are some, of the page or of what it follows, and it is in sight.
bool canPlayAnimations(const KxMainWindow *window);
/// The same after a change of them, when the user wants it; only what is selected.
void playChangedAnimations();
/// How the selected shapes would move if they had that effect.
void playPreset(const EffectCatalogueEntry &preset);
/// Something of these is still to be seen.
bool isPlayingPreview();
/// How far the animations of the slide have come.
struct PlayedMoment {
    int click = -1; ///< that began what is seen now, from 1; 0: the slide itself; -1: they don't play
    double seconds = 0; ///< since then
};
PlayedMoment playedMoment();
