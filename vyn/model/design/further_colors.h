#pragma once
// Colours that the makers of a theme suggest besides its own.
#include "core/drawing/theme.h"

struct FurtherColors {
    drawing::ThemeColorScheme scheme;
    drawing::SchemeColorMapping mapping; ///< by which they are meant

    /// What looks the same on pages with their own mapping.
    drawing::ThemeColorScheme mappedBy(const drawing::SchemeColorMapping &own) const;
};

/// As its file lists them. theme may be null.
std::vector<FurtherColors> furtherColorsOf(const ITheme *theme);
