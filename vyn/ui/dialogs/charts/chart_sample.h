#pragma once
// Small pictures of charts in the colours of the slide in front, for dialogs and galleries.
#include "core/chart/chart_type.h"

#include <QPixmap>

namespace chart {
class Node;
}
namespace drawing {
class IThemeAgent;
}

enum class ChartSample { Small, Whole }; ///< small ones leave out all words

QPixmap chartSample(chart::ChartType type, const QSize &size, ChartSample kind);
/// theme: what its colours and fonts mean; null: those of the slide.
QPixmap chartSample(chart::Node &root, const QSize &size, ChartSample kind, drawing::IThemeAgent *theme = nullptr);
