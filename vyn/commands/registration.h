#pragma once

/// Sections are dragged by their headers. Once, by registerParts().
void registerSectionMoves();
/// Slides that come by a key or a click ask for their layouts, too, where people want that.
void registerNewSlides();
/// Presentations answer with other words for the one at the caret.
void registerThesaurus();
/// Background music isn't deleted by mistake.
void registerMediaQuestions();
