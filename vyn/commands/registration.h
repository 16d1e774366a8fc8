#pragma once

/// Sections are dragged by their headers. Once, by registerParts().
void registerSectionMoves();
