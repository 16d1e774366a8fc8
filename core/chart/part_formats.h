#pragma once
#include "core/chart/chart_layer.h"
#include "core/drawing/format_item.h"

namespace chart {

/// One element of the chart as something that has fill, line and effects.
FormatTargetPtr formatsOf(KCTChartLayer *chart, const PartRef &part);

}
