#pragma once
#include "core/drawing/outline.h"
#include "core/base/types.h"

#include <array>

// What people choose for borders, by the numbers that commands know. Points.
constexpr std::array<double, 9> kBorderPoints { 0.25, 0.5, 0.75, 1, 1.5, 2.25, 3, 4.5, 6 };
constexpr std::array<drawing::LineDashType, 11> kBorderDashes { drawing::DashSolid, drawing::DashSysDash,
    drawing::DashSysDot, drawing::DashSysDashDot, drawing::DashSysDashDotDot, drawing::DashDot, drawing::DashDash,
    drawing::DashLgDash, drawing::DashDashDot, drawing::DashLgDashDot, drawing::DashLgDashDotDot };

namespace tables {
/// Borders can be drawn: cells are selected, or people draw tables.
bool canChoosePen();
/// The pen draws nothing: borders go away.
bool isPenEmpty();
/// What border commands draw next: the last chosen line.
const drawing::Outline &pen();
void setPen(const drawing::Outline &line);
/// One of kBorderDashes; any other number takes the line away.
void setDash(drawing::Outline &line, int dash);
}

