#pragma once
// Whoever moves parts of charts one by one hears which ones a chart has.
#include <vector>

namespace drawing {
class AbstractShape;
}

namespace chart {

struct ShownParts {
    std::vector<int> series; ///< their numbers, in their order
    int points = 0; ///< of the longest one
};

/// What is shown before and after a change that brought some or took some away.
using PartsListener = void (*)(drawing::AbstractShape *chart, const ShownParts &before, const ShownParts &after);
void setPartsListener(PartsListener listener);

}
