#pragma once
// Shapes, tables and charts in words.
#include <QString>

namespace chart {
class KCTChartLayer;
struct PartRef;
}
namespace drawing {
class AbstractShape;
}
struct KObjTableCellRange;

/// The kind and name of a shape, and what it shows or asks for: "Title 1, Click to add title".
/// details: the numbers of a chart.
QString shapeInWords(drawing::AbstractShape *shape, QString *details = nullptr);
/// "Row 2, column 1", or the first and the last of several.
QString cellsInWords(const KObjTableCellRange &cells);
/// "Series 1 Point 3", with the category and number that it stands for.
QString chartPartInWords(const chart::KCTChartLayer &chart, const chart::PartRef &part);
