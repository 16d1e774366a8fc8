#pragma once

/// Sections are dragged by their headers. Once, by registerParts().
void registerSectionMoves();
/// Presentations answer with other words for the one at the caret.
void registerThesaurus();
/// Background music isn't deleted by mistake.
void registerMediaQuestions();
