#pragma once
// The kinds of charts, with what files and scripts call them.
#include <QString>

#include <vector>

namespace chart {

class Node;

/// High half: the family; then how series share a place; then options.
enum ChartType : uint32_t {
    NoChartType = 0,
    ColumnClustered = 0xD4000,
    Combination = 0x140000,
    AreaFamily = 0x10000, LineFamily = 0x30000, StockFamily = 0x50000, RadarFamily = 0x60000, ScatterFamily = 0x70000,
    PieFamily = 0x80000, Pie3DFamily = 0x90000, DoughnutFamily = 0xA0000, BarFamily = 0xB0000, ColumnFamily = 0xD0000, OfPieFamily = 0x100000,
    SurfaceFamily = 0x110000, BubbleFamily = 0x130000,
};

constexpr ChartType familyOf(ChartType type)
{
    return ChartType(type & 0xFFFF0000);
}

struct ChartKind {
    ChartType type;
    int api; ///< what scripts call it
    const char *element; ///< "c:barChart"
    const char *grouping; ///< or the style of scatter and radar charts; null for kinds without one
    const char *name; ///< for people
    bool horizontal = false, markers = false, lines = true, smooth = false, exploded = false;
    bool offered = true; ///< in dialogs
    const char *flag = nullptr; ///< of the group or its series; it alone tells the kind from its sister
};

const std::vector<ChartKind> &chartKinds();
/// The nearest one for unknown numbers is clustered columns.
const ChartKind &kindOf(ChartType type);
/// NoChartType for unknown numbers.
ChartType chartTypeFromApi(int api);
/// Of a group of series.
ChartType typeOfGroup(const Node &group);

bool hasAxes(const QByteArray &element);
/// Scattered points and bubbles have numbers along both axes.
bool hasTwoValues(const ChartKind &kind);

}
