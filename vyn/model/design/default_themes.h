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

/// How strong the lines, fills and shadows are that a theme offers to its shapes. Lengths are EMU.
struct ThemeEffects {
    const char *name;
    double lines[3];
    double gradient; ///< 0: plain colours, to 1
    double blur, distance, opacity; ///< of the shadows; an opacity of 0: none
    bool onlyStrongest; ///< only the strongest style has a shadow

    static const std::vector<ThemeEffects> &all();
    /// base: the colour that the styles are made of; by default that of their users.
    drawing::ThemeFormatScheme *makeScheme(drawing::Color::SchemeColor base = drawing::Color::PlaceholderColor) const;
};

/// One for the process.
IDefaultThemeSet *defaultThemeSet();
/// A new theme like the current default one.
HRESULT CreateDefaultTheme(ITheme **out);
