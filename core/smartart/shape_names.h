#pragma once
// What people gave single shapes of a diagram beside words and looks: alternative texts and links. Numbers and names are
// the diagram's own.
#include "core/markup/element.h"

namespace drawing::smartart {

using xml::Element;

/// dsp:cNvPr, of a shape as slides have it (p:sp, p:cxnSp).
Element namesOf(const Element &shape);
/// The same as the point that stands for the shape keeps it (dgm:pt of type pres).
Element keptNames(const Element &point);
void keepNames(Element &point, const Element &names);

/// Where the parts of a look stand in files.
int rankInLook(const Element &part);
/// Fill, line, effects, style, alternative text and links wander to another point, which keeps its own where the first has
/// none. Places and forms stay.
void moveGifts(Element &from, Element &to);

}
