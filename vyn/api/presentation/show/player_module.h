#pragma once
#include "vyn/api/interfaces/player.h"

/// Loads the module when the first show starts. E_ACCESSDENIED when it is missing or can't work.
HRESULT createPlayerControl(IKPlayerCtrlPara *parameters, bool forPresenter, IKPlayerControl **out);
/// At the end of the program.
void terminatePlayerModule();
