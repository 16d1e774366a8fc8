#pragma once
class KxMainWindow;

/// Lets the slide that is shown come into view once, in its place in the window.
void playTransition(KxMainWindow *window);
/// The same after a change, when the user wants it.
void playChangedTransition(KxMainWindow *window);
/// The steps of the slide in that pane, one after the other.
void playAnimations(KxMainWindow *window);
