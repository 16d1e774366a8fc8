#pragma once
// What names a slide. Whoever shows its name asks getSlideTitleText (slide_lookup.h), whoever writes it into files for others
// shownTitleText (vyn/io/export/slides_text.h), which leaves out titles that people have hidden.
#include "vyn/model/shapes/placeholder.h"

#include <vector>

class VynIndividualShape; // vyn/model/shapes/individual_shape.h
struct ISlideBase;

/// The first slide of a talk has a centred one.
constexpr bool isTitleType(PlaceholderType type)
{
    return type == PlaceholderTitle || type == PlaceholderCenterTitle;
}

/// The places for a title, empty ones too, in tree order. Mostly there is one.
std::vector<VynIndividualShape *> titlesOf(ISlideBase *slide);
