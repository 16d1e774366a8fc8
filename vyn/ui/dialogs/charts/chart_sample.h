#pragma once
// Small pictures of charts in the colours of the slide in front, for dialogs and galleries.
#include "core/chart/chart_type.h"

#include <QPixmap>

namespace chart {
class Node;
}

enum class ChartSample { Small, Whole }; ///< small ones leave out all words

QPixmap chartSample(chart::ChartType type, const QSize &size, ChartSample kind);
QPixmap chartSample(chart::Node &root, const QSize &size, ChartSample kind);
