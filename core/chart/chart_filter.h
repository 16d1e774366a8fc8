#pragma once
// Series and categories that people hide without losing them. Hidden series lie in an extension of their group, where
// painting and all that counts series doesn't look; hidden categories are left out of the cells that series name.
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"

#include <functional>
#include <set>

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

/// The cells that data come from, those of hidden categories included.
QString allCellsOf(const Node &reference);
/// The row, or column, of each category.
std::vector<int> linesOfCategories(const Node &root);
/// Counted among all categories, as below.
std::set<int> hiddenCategories(const Node &root);
/// Of all categories. The cells know the names of hidden ones.
QStringList categoryNames(const Node &root, const Workbook *workbook);
/// False when the chart has no categories from cells, or none would be left.
bool setHiddenCategories(Node &root, const Workbook &workbook, const std::set<int> &hidden);

}
