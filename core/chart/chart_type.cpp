/*
 * Keeps one table that ties each chart type to its script number, its file element and its
 * options, and searches it in three directions: by type, by script number and by the contents of a
 * group of series. The searches take the first row that fits, so the order of the rows is part of
 * the result. The table is built once and not changed afterwards, which lets callers hold on to
 * the references they get.
 */
#include "core/chart/chart_type.h"

#include "core/chart/markup_node.h"

namespace chart {

// Members that a row leaves out take the defaults of ChartKind: no markers, lines on, offered. So
// the row of ChartType(0x70004) must spell out false, true, false to say "not horizontal, markers,
// no lines". Clustered columns have to stay in front, as kindOf falls back on the first row. Among
// rows with the same element, grouping and direction, the first is also what typeOfGroup settles
// for, so put a new variant behind its plain sister.
const std::vector<ChartKind> &chartKinds()
{
    // type, scripts, element, grouping, name, horizontal, markers, lines, smooth, exploded, offered
    static const std::vector<ChartKind> kinds = {
        { ColumnClustered, 51, "c:barChart", "clustered", "Clustered Column" },
        { ChartType(0xD3000), 52, "c:barChart", "stacked", "Stacked Column" },
        { ChartType(0xD1000), 53, "c:barChart", "percentStacked", "100% Stacked Column" },
        { ChartType(0xB4000), 57, "c:barChart", "clustered", "Clustered Bar", true },
        { ChartType(0xB3000), 58, "c:barChart", "stacked", "Stacked Bar", true },
        { ChartType(0xB1000), 59, "c:barChart", "percentStacked", "100% Stacked Bar", true },
        { ChartType(0x32001), 4, "c:lineChart", "standard", "Line" },
        { ChartType(0x33001), 63, "c:lineChart", "stacked", "Stacked Line" },
        { ChartType(0x31001), 64, "c:lineChart", "percentStacked", "100% Stacked Line" },
        { ChartType(0x32005), 65, "c:lineChart", "standard", "Line with Markers", false, true },
        { ChartType(0x33005), 66, "c:lineChart", "stacked", "Stacked Line with Markers", false, true },
        { ChartType(0x31005), 67, "c:lineChart", "percentStacked", "100% Stacked Line with Markers", false, true },
        { ChartType(0x80000), 5, "c:pieChart", nullptr, "Pie" },
        { ChartType(0x80010), 69, "c:pieChart", nullptr, "Exploded Pie", false, false, true, false, true },
        { ChartType(0xA0008), -4120, "c:doughnutChart", nullptr, "Doughnut" },
        { ChartType(0xA0018), 80, "c:doughnutChart", nullptr, "Exploded Doughnut", false, false, true, false, true },
        { ChartType(0x12000), 1, "c:areaChart", "standard", "Area" },
        { ChartType(0x13000), 76, "c:areaChart", "stacked", "Stacked Area" },
        { ChartType(0x11000), 77, "c:areaChart", "percentStacked", "100% Stacked Area" },
        { ChartType(0x70004), -4169, "c:scatterChart", "lineMarker", "Scatter", false, true, false },
        { ChartType(0x70006), 72, "c:scatterChart", "smoothMarker", "Scatter with Smooth Lines and Markers", false, true, true, true },
        { ChartType(0x70002), 73, "c:scatterChart", "smoothMarker", "Scatter with Smooth Lines", false, false, true, true },
        { ChartType(0x70005), 74, "c:scatterChart", "lineMarker", "Scatter with Straight Lines and Markers", false, true },
        { ChartType(0x70001), 75, "c:scatterChart", "lineMarker", "Scatter with Straight Lines" },
        { ChartType(0x130000), 15, "c:bubbleChart", nullptr, "Bubble" },
        { ChartType(0x130010), 87, "c:bubbleChart", nullptr, "3-D Bubble", false, false, true, false, false, true, "c:bubble3D" },
        { ChartType(0x65001), -4151, "c:radarChart", "marker", "Radar" },
        { ChartType(0x65005), 81, "c:radarChart", "marker", "Radar with Markers", false, true },
        { ChartType(0x66000), 82, "c:radarChart", "filled", "Filled Radar" },
        { ChartType(0x50000), 88, "c:stockChart", nullptr, "High-Low-Close" },
        { ChartType(0x50001), 89, "c:stockChart", nullptr, "Open-High-Low-Close" },
        { ChartType(0x50002), 90, "c:stockChart", nullptr, "Volume-High-Low-Close" },
        { ChartType(0x50003), 91, "c:stockChart", nullptr, "Volume-Open-High-Low-Close" },
        { Combination, -4111, "c:barChart", "clustered", "Clustered Column and Line" },
        { ChartType(0x140001), 113, "c:barChart", "clustered", "Clustered Column and Line on Secondary Axis" },
        { ChartType(0x140002), 114, "c:areaChart", "stacked", "Stacked Area and Clustered Column" },
        { ChartType(0xE4000), 54, "c:bar3DChart", "clustered", "3-D Clustered Column", false, false, true, false, false },
        { ChartType(0xE3000), 55, "c:bar3DChart", "stacked", "3-D Stacked Column", false, false, true, false, false },
        { ChartType(0xE1000), 56, "c:bar3DChart", "percentStacked", "3-D 100% Stacked Column", false, false, true, false, false },
        { ChartType(0xE2000), -4100, "c:bar3DChart", "standard", "3-D Column", false, false, true, false, false },
        { ChartType(0xC4000), 60, "c:bar3DChart", "clustered", "3-D Clustered Bar", true, false, true, false, false },
        { ChartType(0xC3000), 61, "c:bar3DChart", "stacked", "3-D Stacked Bar", true, false, true, false, false },
        { ChartType(0xC1000), 62, "c:bar3DChart", "percentStacked", "3-D 100% Stacked Bar", true, false, true, false, false },
        { ChartType(0x42001), -4101, "c:line3DChart", "standard", "3-D Line", false, false, true, false, false },
        { ChartType(0x90000), -4102, "c:pie3DChart", nullptr, "3-D Pie", false, false, true, false, false },
        { ChartType(0x90010), 70, "c:pie3DChart", nullptr, "Exploded 3-D Pie", false, false, true, false, true },
        { ChartType(0x22000), -4098, "c:area3DChart", "standard", "3-D Area", false, false, true, false, false },
        { ChartType(0x23000), 78, "c:area3DChart", "stacked", "3-D Stacked Area", false, false, true, false, false },
        { ChartType(0x21000), 79, "c:area3DChart", "percentStacked", "3-D 100% Stacked Area", false, false, true, false, false },
        { ChartType(0x107000), 68, "c:ofPieChart", "pie", "Pie of Pie", false, false, true, false, false },
        { ChartType(0x108000), 71, "c:ofPieChart", "bar", "Bar of Pie", false, false, true, false, false },
        { ChartType(0x1200001), 83, "c:surface3DChart", nullptr, "3-D Surface", false, false, true, false, false },
        { ChartType(0x1200002), 84, "c:surface3DChart", nullptr, "3-D Surface (wireframe)", false, false, true, false, false, true, "c:wireframe" },
        { ChartType(0x110001), 85, "c:surfaceChart", nullptr, "Surface from Above", false, false, true, false, false },
        { ChartType(0x110002), 86, "c:surfaceChart", nullptr, "Surface from Above (wireframe)", false, false, true, false, false, true, "c:wireframe" },
    };
    return kinds;
}

const ChartKind &kindOf(ChartType type)
{
    for (const ChartKind &kind : chartKinds()) {
        if (kind.type == type)
            return kind;
    }
    // The front row is ColumnClustered. NoChartType has no row and ends up here too, so a caller
    // who must tell it apart has to test for it beforehand.
    return chartKinds().front();
}

ChartType chartTypeFromApi(int api)
{
    for (const ChartKind &kind : chartKinds()) {
        if (kind.api == api)
            return kind.type;
    }
    // A second number for the type that the table lists under 83. A row can hold just one number,
    // hence the exception here.
    return api == -4103 ? ChartType(0x1200001) : NoChartType;
}

bool hasAxes(const QByteArray &element)
{
    // Lower case first, because "c:ofPieChart" has a capital P where "c:pieChart" and
    // "c:pie3DChart" have none. Doughnuts don't have the word in their name and need their own
    // test.
    return !element.toLower().contains("pie") && element != "c:doughnutChart";
}

bool hasTwoValues(const ChartKind &kind)
{
    // As a QByteArray the name is compared by its characters; two const char pointers would be
    // compared by address.
    const QByteArray element = kind.element;
    return element == "c:scatterChart" || element == "c:bubbleChart";
}

// Gathers the traits of the group, with its first series standing for the others, and then looks
// for the row that has the same ones. A group without series is judged by its own elements and the
// defaults below.
ChartType typeOfGroup(const Node &group)
{
    const QByteArray element = group.name();
    const Node *first = group.find("c:ser");
    // Each call is the fallback of the one around it, as the kinds keep this under different
    // names. A c:ofPieChart with "bar" in c:ofPieType gets "bar" here and so becomes
    // ChartType(0x108000).
    QString grouping = group.value("c:grouping", group.value("c:scatterStyle", group.value("c:radarStyle", group.value("c:ofPieType"))));
    // Bars without a grouping would match no row, since those of both bar elements name one.
    if (grouping.isEmpty() && element.contains("bar"))
        grouping = QStringLiteral("clustered");
    bool markers = false, lines = true, smooth = false;
    // Both have to agree: the group switches markers on, and the first series can still take them
    // away with the symbol "none".
    if (element == "c:lineChart")
        markers = group.flag("c:marker") && (!first || first->value("c:marker/c:symbol") != QLatin1String("none"));
    if (element == "c:scatterChart") {
        markers = !first || first->value("c:marker/c:symbol") != QLatin1String("none");
        smooth = first && first->flag("c:smooth");
        // Lines count as drawn unless the series says outright that its line has no fill. The
        // grouping is then set from smooth, whatever style the file gave, because the rows for
        // scatter charts are told apart that way.
        lines = !first || !first->find("c:spPr/a:ln/a:noFill");
        grouping = smooth ? QStringLiteral("smoothMarker") : QStringLiteral("lineMarker");
    }
    if (element == "c:radarChart") {
        // Has to come before the next line, which turns "standard" into "marker". A file with
        // "standard" thus keeps markers at false and gets ChartType(0x65001), while one with
        // "marker" gets ChartType(0x65005) unless its symbol is "none".
        markers = grouping == QLatin1String("marker") && (!first || first->value("c:marker/c:symbol") != QLatin1String("none"));
        grouping = grouping == QLatin1String("standard") ? QStringLiteral("marker") : grouping;
    }
    // Stock rows have the same element and no grouping, so the number of series decides: three
    // give high-low-close, four give open-high-low-close.
    if (element == "c:stockChart")
        return group.all("c:ser").size() > 3 ? ChartType(0x50001) : ChartType(0x50000);
    // The single | binds tighter than &&, so this reads: there is a series, the element is a pie
    // or a doughnut, and the explosion is above zero.
    const bool exploded = first && element.toLower().contains("pie") | (element == "c:doughnutChart") && first->number("c:explosion") > 0;
    const bool horizontal = group.value("c:barDir") == QLatin1String("bar");
    const auto isOn = [&](const char *flag) { return group.flag(flag) || (first && first->flag(flag)); };
    // True if either flag is on. A row without a flag then fails below, which keeps a group with
    // c:bubble3D from being taken for the plain bubble that stands before it.
    const bool hasFlag = isOn("c:wireframe") || isOn("c:bubble3D");
    ChartType near = NoChartType;
    for (const ChartKind &kind : chartKinds()) {
        // Rows of the Combination family share their element and grouping with plain columns or
        // areas, and a single group can't show that another stands beside it. So they are never
        // the answer here.
        if (element != kind.element || familyOf(kind.type) == Combination || horizontal != kind.horizontal
            || (kind.grouping && grouping != QLatin1String(kind.grouping)))
            continue;
        if (markers == kind.markers && lines == kind.lines && smooth == kind.smooth && exploded == kind.exploded && hasFlag == (kind.flag && isOn(kind.flag)))
            return kind.type;
        // Remembers the first row that agrees in element, grouping and direction but not in the
        // finer traits. A scatter chart with neither markers nor lines fits no row exactly and
        // gets ChartType(0x70004), the first with "lineMarker". An of-pie chart with an explosion
        // likewise stays a plain one. Without such a row the result is clustered columns.
        near = near ? near : kind.type;
    }
    return near ? near : ColumnClustered;
}

}
