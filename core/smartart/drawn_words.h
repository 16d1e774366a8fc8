#pragma once
// The words of points as the shapes of a drawing have them.
#include "core/smartart/data_model.h"

#include <QSet>

namespace drawing::smartart {

/// Null has none.
std::vector<Element> paragraphsOf(const Element *text);
/// As markup, to see whether they are others.
QByteArray wordsOf(const Item &item);
/// To compare what is seen with what a point says: spaces, breaks and capitals are often other ones.
QString lettersOf(const QString &text);
/// Some layouts have a form of its own behind the words of a point, which shows the point, too. The ids of these shapes.
QSet<QString> formsBehindWords(const Element &tree, const DataModel &model);
/// A point says what was chosen for its words; all else comes from how the shape had them.
Element dressed(Element paragraph, const Element &drawn);

}
