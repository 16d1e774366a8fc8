#pragma once

class AbstractTextStream;
struct ISlide;

/// What the speaker notes to a slide. Null while there is no place for it, unless it is to be made.
AbstractTextStream *notesText(ISlide *slide, bool create = false);
