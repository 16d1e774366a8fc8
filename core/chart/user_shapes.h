#pragma once
// Shapes that people drew on a chart: how its files keep them, and how they follow its size.
#include "core/markup/dml.h"

namespace chart {

class KCTChartLayer;

/// Puts those that the chart's file brought along into its tree. Does nothing when there are none.
void readUserShapes(dml::ReadContext &c, KCTChartLayer *chart);
/// All parts of the chart for a file, with the shapes as they are now. Untouched ones come back byte for byte.
zav::RawParts partsWithUserShapes(const dml::WriteContext &c, const KCTChartLayer *chart);

/// Adapts what lies on the chart, or on those in the group, if its frame has another size now. Within the step that resized it.
void followFrame(drawing::AbstractShape *shape);

}
