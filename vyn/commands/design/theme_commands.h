#pragma once
// Other colours and fonts for what is selected.
#include "vyn/application/designs/theme_sets.h"

/// Inside the caller's step. Colours are for several selected slides alone; else for all that have their design.
HRESULT chooseThemeSet(const ThemeSet &set);

/// Asks for colours of the user's own. userData: a ThemeSet, what it begins with and what was chosen.
constexpr int ThemeColorsDialog = 0x8001;
/// The same with fonts.
constexpr int ThemeFontsDialog = 0x8101;
