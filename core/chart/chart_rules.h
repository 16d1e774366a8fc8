#pragma once
// What files allow where in a chart. Other programs refuse one that holds anything else.
#include "core/chart/markup_node.h"

namespace chart {

/// What a series of that kind of group may hold beside its data.
bool allowsInSeries(const QByteArray &group, const QByteArray &child);
/// The same for any element of the chart. Of a path only the beginning counts.
bool allows(const Node &root, const Node &element, const char *path);
/// Surfaces lose their labels and points. Groups of stock prices that lost a series to another group become lines, which look the same.
/// False when there was nothing to do.
bool keepToRules(Node &root);
/// place: as files name it.
bool allowsLabelAt(const Node &group, const QString &place);
/// Two directions of error bars; all others have upright ones only.
bool hasBothErrorBars(const Node &group);

}
