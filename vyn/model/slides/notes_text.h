#pragma once

class AbstractTextStream;
struct IPresentation;
struct ISlide;

/// What the speaker notes to a slide. Null while there is no place for it, unless it is to be made.
AbstractTextStream *notesText(ISlide *slide, bool create = false);
/// Others may get the presentation back: of people's notes, it takes only what they see below the slide.
bool takesOnlySeenNotes(IPresentation *presentation);
/// The words and their formats alone, onto the page that the copy's presentation has for them: what else strangers put there is printed, and nobody sees it before.
/// People's own keep their links and raised letters.
void copyNotesText(ISlide *source, ISlide *copy, bool isOfStrangers);
