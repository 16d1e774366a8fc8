#pragma once
// Series that people hide without losing them. They lie in an extension of their group, where painting and all that
// counts series doesn't look.
#include "core/chart/markup_node.h"

#include <functional>

namespace chart {

/// With those that are hidden, by their order.
std::vector<Node *> allSeriesOf(const Node &root);
/// The hidden series with that index, or null; group: where it belongs.
Node *findHiddenSeries(const Node &root, int index, Node **group = nullptr);
bool isSeriesShown(const Node &root, int index);
/// False when there is no such series.
bool setSeriesFiltered(Node &root, int index, bool filtered);
/// Shows hidden series while something changes series or groups as a whole, and hides those again that still exist. False
/// when none are hidden: then nothing was run.
bool withAllSeries(Node &root, const std::function<void()> &change);

}
