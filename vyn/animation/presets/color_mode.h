#pragma once
#include "vyn/animation/model/animation_effect.h"

/// How an effect changes a colour or the size of letters.
enum class ColorMode {
    AtOnce, ///< for as long as people like
    Gradually,
    Clockwise, ///< through the hues; only of colours
    Counterclockwise
};

/// Fill, line and text colour, and the size of letters.
bool hasColorMode(const KEzuEffect &effect);
ColorMode GetColorMode(const KEzuEffect &effect);
void SetColorMode(KEzuEffect *effect, ColorMode mode);
