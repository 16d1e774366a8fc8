#pragma once

/// Texts are dragged as they are copied. Once, by registerParts().
void registerTextClipboard();
