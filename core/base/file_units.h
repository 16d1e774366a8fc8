#pragma once
// How files and models count shares, time and styles. Lengths: units.h; angles: core/drawing/angle.h.

constexpr double PartsPerWhole = 100000; ///< 100 %
constexpr double MsPerSecond = 1000;
constexpr int FirstBackgroundFill = 1001; ///< from this number on, styles are a theme's fills for backgrounds
