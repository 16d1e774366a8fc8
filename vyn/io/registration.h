#pragma once

/// Texts are dragged as they are copied. Once, by registerParts().
void registerTextClipboard();
/// Formats that another program on this machine converts.
void registerConverter();
/// Texts whose headings become slides.
void registerOutlines();
/// Shapes of diagrams keep their links. Once, by registerParts().
void registerLinkHosts();
