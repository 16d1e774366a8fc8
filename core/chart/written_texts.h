#pragma once
#include <cstddef>
#include <vector>

namespace drawing {
class AbstractTextFrame;
}

namespace chart {

class KCTChartLayer;

/// Titles and labels that people wrote themselves: the first ones. Each is looked for among all.
std::vector<drawing::AbstractTextFrame *> writtenTexts(KCTChartLayer &chart, size_t most);

}
