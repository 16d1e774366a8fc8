#pragma once
// What people gave single shapes of a diagram beside words and looks: alternative texts and links. Numbers and names are
// the diagram's own.
#include "core/smartart/element.h"

namespace drawing::smartart {

/// dsp:cNvPr, of a shape as slides have it (p:sp, p:cxnSp).
Element namesOf(const Element &shape);
/// The same as the point that stands for the shape keeps it (dgm:pt of type pres).
Element keptNames(const Element &point);
void keepNames(Element &point, const Element &names);

}
