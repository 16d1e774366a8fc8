/*
 * Looks up in fixed tables what an element of a chart may hold and where its labels may stand, and
 * mends a tree that breaks some of these rules. The two tables of child elements list kinds of
 * group or axis, separated by spaces; a child they don't name is allowed. allows() judges axes and
 * groups itself and hands series and points on to allowsInSeries(), which keepToRules() asks too.
 * Only keepToRules() changes the tree.
 */
#include "core/chart/chart_rules.h"

#include "core/chart/chart_edit.h"

#include <QHash>

#include <algorithm>

namespace chart {

bool allowsInSeries(const QByteArray &group, const QByteArray &child)
{
    // An empty list stands for every kind but surfaces. A child that isn't here makes value()
    // return null, which means yes.
    static const QHash<QByteArray, const char *> extras = {
        { "c:invertIfNegative", "bar bubble" }, { "c:pictureOptions", "bar area" }, { "c:marker", "line scatter radar stock" },
        { "c:explosion", "pie" }, { "c:dPt", "" }, { "c:dLbls", "" }, { "c:trendline", "bar line scatter area bubble stock" },
        { "c:errBars", "bar line scatter area bubble stock" }, { "c:smooth", "line scatter stock" }, { "c:shape", "bar3D" },
        { "c:bubbleSize", "bubble" }, { "c:bubble3D", "bubble" },
    };
    const char *wanted = extras.value(child);
    if (!wanted)
        return true;
    if (!*wanted)
        return !group.startsWith("c:surface"); // a surface has no points of its own
    // Schemas let them into charts with depth, but nobody draws them there.
    if (group.endsWith("3DChart") && (child == "c:trendline" || child == "c:errBars"))
        return false;
    // Leaves the bare kind: "c:barChart" and "c:bar3DChart" both become "bar". "3DChart" has to go
    // before "Chart", or "bar3D" would remain.
    QByteArray kind = group.mid(2).replace("3DChart", "").replace("Chart", "");
    if (kind == "doughnut" || kind == "ofPie")
        kind = "pie";
    // Depth was cut off above, so the "bar3D" of c:shape matches no kind; the second half lets it
    // through by the full name of the group.
    return QByteArray(wanted).split(' ').contains(kind) || (kind == "bar" && child == "c:shape" && group == "c:bar3DChart");
}

bool keepToRules(Node &root)
{
    bool isChanged = false;
    for (Node *series : seriesOf(root)) {
        for (const char *part : { "c:dPt", "c:dLbls" }) {
            if (!series->find(part) || allowsInSeries(groupOf(root, series)->name(), part))
                continue;
            series->remove(part);
            isChanged = true;
        }
    }
    for (Node *group : groupsOf(root)) {
        const size_t count = group->all("c:ser").size();
        // A stock group needs three or four series; one that is left with two becomes a line
        // chart. Its lines must not be stacked, hence the grouping below.
        if (!group->is("c:stockChart") || count == 3 || count == 4)
            continue;
        group->rename("c:lineChart");
        group->set("c:grouping", "standard");
        group->set("c:marker", true);
        isChanged = true;
    }
    return isChanged;
}

bool allows(const Node &root, const Node &element, const char *path)
{
    // Only what differs between axes, and between groups.
    static const QHash<QByteArray, const char *> owners = {
        { "c:auto", "cat date" }, { "c:lblAlgn", "cat" }, { "c:lblOffset", "cat date" }, { "c:noMultiLvlLbl", "cat" },
        { "c:tickLblSkip", "cat ser" }, { "c:tickMarkSkip", "cat ser" }, { "c:baseTimeUnit", "date" }, { "c:majorTimeUnit", "date" },
        { "c:minorTimeUnit", "date" }, { "c:majorUnit", "val date" }, { "c:minorUnit", "val date" }, { "c:crossBetween", "val" },
        { "c:dispUnits", "val" },
        { "c:varyColors", "bar bar3D line line3D area area3D pie pie3D doughnut ofPie scatter radar bubble" },
        { "c:gapWidth", "bar bar3D ofPie" }, { "c:overlap", "bar" }, { "c:gapDepth", "bar3D line3D area3D" }, { "c:shape", "bar3D" },
        { "c:dropLines", "line line3D area area3D stock" }, { "c:hiLowLines", "line stock" }, { "c:upDownBars", "line stock" },
        { "c:serLines", "bar ofPie" }, { "c:splitType", "ofPie" }, { "c:splitPos", "ofPie" }, { "c:custSplit", "ofPie" },
        { "c:secondPieSize", "ofPie" }, { "c:firstSliceAng", "pie doughnut" }, { "c:holeSize", "doughnut" }, { "c:bubbleScale", "bubble" },
        { "c:showNegBubbles", "bubble" }, { "c:sizeRepresents", "bubble" },
    };
    const QByteArray child = QByteArray(path).split('/').first(), name = element.name();
    if (name.endsWith("Ax") || name.endsWith("Chart")) {
        const char *kinds = owners.value(child);
        // Here depth stays in the name: "c:bar3DChart" is looked up as "bar3D", which is why
        // c:overlap fits "bar" but not "bar3D". "c:valAx" becomes "val".
        return !kinds || QByteArray(kinds).split(' ').contains(name.mid(2).replace("Chart", "").replace("Ax", ""));
    }
    if (!element.is("c:ser") && !element.is("c:dPt"))
        return true;
    // The group decides, so the tree is searched for this very node, by its address. A copy, or a
    // node that isn't in the tree yet, is not found and may hold anything.
    for (const Node *series : seriesOf(root)) {
        const std::vector<Node *> points = series->all("c:dPt");
        if (series == &element || std::find(points.begin(), points.end(), &element) != points.end())
            return allowsInSeries(groupOf(root, series)->name(), child);
    }
    return true;
}

bool allowsLabelAt(const Node &group, const QString &place)
{
    const QByteArray name = group.name();
    // Without its first letter the word fits both "stacked" and "percentStacked". Bars in a stack
    // can't have labels beyond their end, where the next one begins.
    const bool stacked = group.value("c:grouping").endsWith(QLatin1String("tacked"));
    const char *places = name == "c:barChart" ? (stacked ? "ctr inEnd inBase" : "outEnd inEnd ctr inBase")
        : name == "c:pieChart" || name == "c:ofPieChart" || name == "c:pie3DChart"                               ? "bestFit outEnd inEnd ctr"
        : name == "c:lineChart" || name == "c:scatterChart" || name == "c:bubbleChart" || name == "c:stockChart" ? "r l t b ctr"
                                                                                                                 : "";
    // The empty list, as for areas, doughnuts and bars with depth, allows no place at all.
    return *places && QByteArray(places).split(' ').contains(place.toLatin1());
}

bool hasBothErrorBars(const Node &group)
{
    return group.is("c:scatterChart") || group.is("c:bubbleChart");
}

}
