#pragma once
// Charts for people who hear them.
#include <QString>

namespace chart {

class KCTChartLayer;
struct PartRef;

/// "Clustered Column, Wind power". details: its numbers.
QString chartInWords(const KCTChartLayer &chart, QString *details);
/// "Series 1 Point 3", with the category and number that it stands for.
QString partInWords(const KCTChartLayer &chart, const PartRef &part);

}
