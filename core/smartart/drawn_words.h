#pragma once
// The words of points as the shapes of a drawing have them.
#include "core/smartart/data_model.h"

namespace drawing::smartart {

/// Null has none.
std::vector<Element> paragraphsOf(const Element *text);
/// As markup, to see whether they are others.
QByteArray wordsOf(const Item &item);
/// A point says what was chosen for its words; all else comes from how the shape had them.
Element dressed(Element paragraph, const Element &drawn);

}
