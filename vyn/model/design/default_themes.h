#pragma once
#include "core/drawing/theme.h"

/// The two themes that come with the program. Every part is made anew for its taker.
class VynDefaultThemeSet : public DefaultThemeSet {
protected:
    drawing::ThemeFormatScheme *buildCurrentFormatScheme() override;
    drawing::ThemeColorScheme *buildCurrentColorScheme() override;
    drawing::ThemeFontScheme *buildCurrentFontScheme() override;
    drawing::ThemeFormatScheme *buildLegacyFormatScheme() override;
    drawing::ThemeColorScheme *buildLegacyColorScheme() override;
    drawing::ThemeFontScheme *buildLegacyFontScheme() override;
};

/// One for the process.
IDefaultThemeSet *defaultThemeSet();
/// A new theme like the current default one.
HRESULT createDefaultTheme(ITheme **out);
