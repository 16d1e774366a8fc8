#pragma once

/// Sections are dragged by their headers. Once, by registerParts().
void registerSectionMoves();
/// Background music isn't deleted by mistake.
void registerMediaQuestions();
