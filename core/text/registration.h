#pragma once

void registerSymbolFonts();
void registerTextFrames();
void registerTextControl();

/// Shapes get texts, and panes show them. Once, by registerParts().
inline void registerTexts()
{
    registerSymbolFonts();
    registerTextFrames();
    registerTextControl();
}
