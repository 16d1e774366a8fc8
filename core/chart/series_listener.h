#pragma once
// Whoever moves series one by one hears which ones a chart has.
#include <vector>

namespace drawing {
class AbstractShape;
}

namespace chart {

/// The numbers of all series that are shown, in their order, before and after a change that brought some or took some away.
using SeriesListener = void (*)(drawing::AbstractShape *chart, const std::vector<int> &before, const std::vector<int> &after);
void setSeriesListener(SeriesListener listener);

}
