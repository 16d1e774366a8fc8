/*
 * Translates pattern numbers both ways through one table, where a script's number is the index
 * plus 1: 13 finds 29 at index 12, and 29 leads back to 13.
 */
#include "vyn/automation/shapes/formats/patterns.h"

#include <algorithm>

/// The drawing's pattern for each number of scripts, from 1.
constexpr int kPatterns[] = { 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 29, 28, 20, 21, 49, 46, 25, 24, 18, 19, 48,
    44, 22, 23, 31, 30, 26, 27, 33, 32, 35, 55, 39, 50, 34, 36, 52, 38, 51, 41, 47, 40, 43, 42, 45, 37 };

drawing::PresetPattern patternOfType(int type)
{
    // The upper bound follows the table's length, so the index can't leave it.
    const bool known = type >= 1 && type <= int(std::size(kPatterns));
    return drawing::PresetPattern(known ? kPatterns[type - 1] : int(drawing::Pattern5Percent));
}

int lookupPatternType(int pattern)
{
    const auto found = std::find(std::begin(kPatterns), std::end(kPatterns), pattern);
    return found == std::end(kPatterns) ? -2 : int(found - kPatterns) + 1;
}
