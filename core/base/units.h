#pragma once
// Lengths: files and models keep EMU, panes and paper count in twips, people in points.

constexpr double EmuPerTwip = 635, EmuPerPoint = 12700, EmuPerInch = 914400, EmuPerCentimeter = 360000, EmuPerMillimetre = 36000;
constexpr double TwipsPerPoint = 20, TwipsPerInch = 1440, TwipsPerPixel = 15; ///< pixels: 96 to the inch
constexpr double PointsPerInch = 72, MillimetresPerInch = 25.4, MetersPerInch = 0.0254;
