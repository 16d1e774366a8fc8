#pragma once
// What the objects of series, of their labels and of groups need of each other.
#include "core/api/chart_series.h"
#include "vyn/automation/charts/chart_object.h"

constexpr double LargestChartNumber = 1e300;
constexpr int NoDataLabels = -4142; ///< a kind of data labels

/// What labels show: a kind, and single parts that are wanted beside or without it.
struct LabelParts {
    int type;
    const VARIANT &key, &name, &category, &value, &percent, &size, &separator;

    /// group: the element of its kind of chart, since only some kinds have percentages or sizes.
    void showIn(chart::Node &labels, const chart::Node *group) const;
};

/// By its number in the file; null when it is hidden.
const chart::Series *seriesIn(const chart::Source &source, int index);
bool isOnSecondAxes(const chart::Node &root, const chart::Node *group);

HRESULT createDataLabelObject(IKCoreObject *parent, chart::KCTChartLayer *chart, const chart::PartRef &part, oldapi::ZavDataLabel **out);
/// All of a series, or the one that the part names.
HRESULT createDataLabels(IKCoreObject *parent, chart::KCTChartLayer *chart, const chart::PartRef &part, IKCoreObject **out);

/// The number of the group counts from 0.
HRESULT createChartGroup(IKCoreObject *parent, chart::KCTChartLayer *chart, int number, oldapi::ZavChartGroup **out);
/// Lines and bars that stand between the series of a group; S_FALSE for other parts.
HRESULT createGroupLines(IKCoreObject *parent, chart::KCTChartLayer *chart, const chart::PartRef &part, IKCoreObject **out);
