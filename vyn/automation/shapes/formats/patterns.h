#pragma once
#include "core/drawing/fill.h"

class QString;

/// Between patterns as scripts number them (1 to 48) and those of the drawing. Unknown ones: 5 per cent, -2.
drawing::PresetPattern patternOfType(int type);
int typeOfPattern(int pattern);

/// The ready-made textures by number, 1 to 24; empty and -2 for others.
QString textureName(int texture);
int textureOfName(const QString &name);
