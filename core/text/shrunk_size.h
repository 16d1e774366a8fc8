#pragma once
#include <cmath>

/// How large letters are seen in a text that was shrunk to fit, twips. They take whole points; on labels, where the next one
/// would be much smaller, tenths.
inline int txShrunkSize(int size, double scale)
{
    constexpr int Point = 20, Small = 8 * Point;
    if (scale == 1)
        return size;
    const double shrunk = std::floor((scale + 0.00001) * size), step = shrunk < Small ? Point / 10 : Point;
    return int(std::floor(shrunk / step + 0.5) * step);
}
