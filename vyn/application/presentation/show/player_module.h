#pragma once
#include "vyn/api/interfaces/player.h"

struct KEzuSoundEffect;

/// Loads the module when the first show starts. E_ACCESSDENIED when it is missing or can't work.
HRESULT createPlayerControl(IKPlayerCtrlPara *parameters, bool forPresenter, IKPlayerControl **out);
/// Outside of shows, as in previews. Without the module nothing is heard.
void playSlideSound(const KEzuSoundEffect &sound);
/// At the end of the program.
void terminatePlayerModule();
