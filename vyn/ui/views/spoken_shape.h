#pragma once
// Shapes and cells in words.
#include <QStringList>

namespace drawing {
class AbstractShape;
}
struct KObjTableCellRange;

/// The kind and name of a shape, and what it shows or asks for: "Title 1, Click to add title".
/// details: the numbers of a chart.
QString shapeInWords(drawing::AbstractShape *shape, QString *details = nullptr);
/// Without its name, unless it has nothing else.
QString contentInWords(drawing::AbstractShape *shape);
/// Where it lies, its size and turn, each with its name.
QStringList measuresInWords(const drawing::AbstractShape *shape);
/// "Row 2, column 1", or the first and the last of several.
QString cellsInWords(const KObjTableCellRange &cells);
