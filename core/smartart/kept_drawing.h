#pragma once
// Drawings whose places only their own program can find: the shapes stay, what changes in the diagram is changed in them.
#include "core/smartart/drawing_markup.h"

namespace drawing::smartart {

/// Whether both have the same variables of their layout: direction, branches and the like.
bool haveSameVariables(const DataModel &before, const DataModel &now);

/// Gives each point the shapes of the one that stood in its place before. False, without any change, when there are more
/// points, fewer, or others below each other.
bool takePlaces(DataModel &now, const DataModel &before);

/// The same shapes with the words and looks that they have now. Null when some new words are shown nowhere. The points must
/// have taken their places.
Element redrawn(Element drawing, const DataModel &before, const Looks &looksBefore, const DataModel &now, const Looks &looks);

}
