#pragma once
// Colours are stored as screens want them. Light itself adds up in other numbers, from 0 to 1 as these.
#include <cmath>

namespace drawing {

inline double toLinear(double v)
{
    return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
}

inline double toGamma(double v)
{
    return v <= 0.0031308 ? v * 12.92 : 1.055 * std::pow(v, 1 / 2.4) - 0.055;
}

}
