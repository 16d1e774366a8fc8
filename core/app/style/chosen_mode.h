#pragma once
#include "core/app/style/skin.h"

/// Light or dark, now and at each later start.
void chooseSkinMode(KAppSkin::Mode mode);
/// As it was chosen last.
void restoreSkinMode();
