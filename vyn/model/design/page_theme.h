#pragma once
// Other colours, fonts and effects for pages, as people choose them. All belongs to the caller's step.
#include "core/base/types.h"

namespace drawing {
class ThemeBaseStyles;
class ThemeColorScheme;
class ThemeFontScheme;
class ThemeFormatScheme;
class ThemeHyperlinkScheme;
}
struct IPresentation;
struct ISlideBase;

/// Null parts stay as they are.
struct ThemeParts {
    const drawing::ThemeColorScheme *colors = nullptr;
    const drawing::ThemeFontScheme *fonts = nullptr;
    const drawing::ThemeFormatScheme *effects = nullptr;
    const drawing::ThemeHyperlinkScheme *links = nullptr;
};

/// A copy of what a theme had before, which may be null, with these parts. `shown` has backgrounds for effects without any.
drawing::ThemeBaseStyles *withParts(const drawing::ThemeBaseStyles *before, const drawing::ThemeFormatScheme *shown, const ThemeParts &parts);
/// A master changes its theme; a slide or layout gets its own.
HRESULT setThemeParts(ISlideBase *page, const ThemeParts &parts);
/// The page has the colours, else the fonts, of what it follows again.
HRESULT dropOwnTheme(ISlideBase *page, bool colors);
/// What was painted with the old look of a page is painted anew, there and on what follows it, also after undoing.
void announceThemeChange(ISlideBase *page);
/// The same for all slides: whatever their texts are laid out by has changed.
void announceThemeChange(IPresentation *presentation);
