#pragma once
// Lengths: files and models keep EMU, panes and paper count in twips, people in points.

constexpr double EmuPerTwip = 635, EmuPerPoint = 12700, EmuPerInch = 914400, EmuPerCentimeter = 360000;
