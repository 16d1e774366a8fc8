#pragma once
// How older scripts name the kinds of charts: by a family and a number within it.
#include "core/chart/chart_edit.h"

/// A family: 1 area, 2 bars, 3 columns, 4 lines, 5 pie, -4169 scattered and so on.
int oldTypeOf(chart::ChartType type);
/// What ChartType would say for it; 0 when there is no such family.
int chartTypeOfOldType(int type);
/// 0 for families without any.
int oldSubTypeOf(chart::ChartType type);
/// Another kind of the same family; NoChartType when it has none of that number.
chart::ChartType withOldSubType(chart::ChartType type, int subType);
/// By the numbers of old galleries. Unknown ones change nothing.
void changeToGallery(chart::Node &root, int gallery, int format);
