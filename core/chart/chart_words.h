#pragma once
// Charts for people who hear them.
#include <QString>

namespace chart {

class KCTChartLayer;
struct PartRef;

enum class Numbers {
    All,
    Shown, ///< for others, and names only where the chart shows them: people who show shares may not want to tell amounts, nor whose they are
};
/// "Clustered Column, Wind power". details: its numbers.
QString chartInWords(const KCTChartLayer &chart, QString *details, Numbers numbers = Numbers::All);
/// "Series 1 Point 3", with the category and number that it stands for.
QString partInWords(const KCTChartLayer &chart, const PartRef &part);

}
