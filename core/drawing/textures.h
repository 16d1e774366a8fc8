#pragma once
// Fills with pictures, and the ready-made textures, which scripts know by number: 1 to 24.
#include "core/drawing/fill.h"

struct IKPictureStore;

namespace drawing {

constexpr int TextureCount = 24;

/// As files and scripts call it; empty for other numbers.
QString presetTextureName(int texture);
/// For people; empty for names that nobody knows.
QString presetTextureDisplayName(const QString &name);
QString textureFile(int texture);
/// By its name, else by its contents, since files keep no names. -2 for other pictures.
int textureOf(const IKBlipAtom *picture);
HRESULT createTexture(IKPictureStore *pictures, int texture, IKBlipAtom **out);

/// Stretched over the shape, or tiled. Programs that need one colour get its mean.
Fill filledWith(IKBlipAtom *picture, bool tiled);

}
