#pragma once
// Labels that nobody gave a colour are shown in one that can be read where they lie. Files name it, as other programs don't
// look for one. The same goes for values with a format of their own.
#include "core/chart/chart_layer.h"

namespace chart {

/// The chart's parts for a file, with these colours. Charts that are as they were read keep their bytes.
zav::RawParts partsWithLabelColors(zav::RawParts parts, const KCTChartLayer *chart);
/// As if the file had never named them: they are found anew.
void forgetLabelColors(Node &root);

}
