/*
 * Edits the markup tree of a chart: its groups of series, its axes, the looks of points, and the
 * formulas that tie all this to a workbook. The tree is the one thing that is kept between calls;
 * lookups hand out pointers into it, so a pointer is of no use once its node was taken out or
 * removed. A change of type takes the series out of their groups, builds new groups with fitting
 * axes, adapts the series one by one, and drops the axes that no group names any more. Changes of
 * the source turn a range into names, categories and values, reuse the series that are there for
 * their looks, and add or remove the rest. Many of the edits first hand themselves to
 * withAllSeries and stop when it returns true, so their bodies run in the nested call. New charts
 * take the same path, from a small workbook of examples.
 */
#include "core/chart/chart_edit.h"

#include "core/chart/chart_cells.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_rules.h"
#include "core/chart/chart_scene.h"
#include "core/chart/extensions.h"
#include "core/chart/palette.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <cmath>

namespace chart {

namespace {

QString words(const char *source)
{
    return NamedText(source).text();
}

// The constness is cast away because a missing plot area is made on the spot. So even a plain
// lookup such as groupsOf can add an empty c:plotArea to the tree, and callers use the result
// without a check for null.
Node *plotOf(const Node &root)
{
    return const_cast<Node &>(root).make("c:chart/c:plotArea");
}

// In these groups the colour of a series sits in its line and its marks, in the others in the fill
// of its shape. colorSeries, adaptSeries and adaptPoints choose their paths by this. It wants the
// full element name, prefix included; areas, bars, slices and surfaces give false.
bool drawsLines(const QByteArray &group)
{
    return group == "c:lineChart" || group == "c:line3DChart" || group == "c:scatterChart" || group == "c:radarChart" || group == "c:stockChart";
}

// The colour is bare markup such as a:schemeClr, which can't be parsed without its namespace. So
// it is wrapped in an element that declares the prefix, and the finished fill is taken out of that
// wrapper. Null when the markup doesn't parse.
std::unique_ptr<Node> colorFill(const QByteArray &color)
{
    std::unique_ptr<Node> holder = Node::parse("<a:x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><a:solidFill>" + color + "</a:solidFill></a:x>");
    return holder ? holder->take(holder->find("a:solidFill")) : nullptr;
}

// The alternatives for the inside of one shape or line, which may have one of them at a time.
// Whoever sets a fill has to clear the whole list first, or two of them would stand side by side.
constexpr const char *kFillNames[] = { "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" };

void replaceFill(Node &owner, const QByteArray &color)
{
    // The old fill goes before the new one is parsed: with a colour that can't be read, the owner
    // ends up without a fill of its own.
    for (const char *name : kFillNames)
        owner.remove(name);
    if (std::unique_ptr<Node> fill = colorFill(color))
        owner.put(std::move(fill));
}

}

// A group is known by the end of its name: c:barChart and c:bar3DChart count, c:catAx and c:layout
// don't. The order is that of the markup, and it matters, since typeOf and renumberLegend go by
// the first group.
std::vector<Node *> groupsOf(const Node &root)
{
    std::vector<Node *> groups;
    for (const auto &child : plotOf(root)->children()) {
        if (child->name().endsWith("Chart"))
            groups.push_back(child.get());
    }
    return groups;
}

std::vector<Node *> seriesOf(const Node &root)
{
    std::vector<Node *> series;
    for (const Node *group : groupsOf(root)) {
        for (Node *each : group->all("c:ser"))
            series.push_back(each);
    }
    // c:order counts across all groups, so the series of a combined chart mix here: orders 0 and 2
    // in one group and 1 in another come out as 0, 1, 2. The sort is stable, so that equal orders
    // keep the sequence of the markup.
    std::stable_sort(series.begin(), series.end(), [](const Node *a, const Node *b) { return a->number("c:order") < b->number("c:order"); });
    return series;
}

// The index is c:idx, which stays with a series while c:order changes whenever others come or go.
// A series without a c:idx reads as -1 and isn't found by an index from 0 on. What isn't among the
// visible series is looked for among the hidden ones.
Node *findSeries(const Node &root, int index)
{
    for (Node *series : seriesOf(root)) {
        if (int(series->number("c:idx", -1)) == index)
            return series;
    }
    return findHiddenSeries(root, index);
}

// Compares addresses, so the series has to be a node of this very tree and not a clone.
Node *groupOf(const Node &root, const Node *series)
{
    for (Node *group : groupsOf(root)) {
        const std::vector<Node *> all = group->all("c:ser");
        if (std::find(all.begin(), all.end(), series) != all.end())
            return group;
    }
    // Hidden series are c15:ser elements and no c:ser children of a group, so the loop above can't
    // meet them. findHiddenSeries hands out their group through the pointer, which stays null if
    // it finds none.
    Node *group = nullptr;
    if (series->is("c15:ser"))
        findHiddenSeries(root, int(series->number("c:idx")), &group);
    return group;
}

ChartType typeOf(const Node &root)
{
    const std::vector<Node *> groups = groupsOf(root);
    if (groups.empty())
        return NoChartType;
    const ChartType first = typeOfGroup(*groups.front());
    for (const Node *group : groups) {
        // Stock charts with a volume have a second group of columns, which would otherwise make
        // them a combination. The number of prices tells the two kinds apart: high, low and close
        // are three series and give 0x50002, an opening price makes four and gives 0x50003.
        if (group->is("c:stockChart") && groups.size() == 2)
            return ChartType(group->all("c:ser").size() > 3 ? 0x50003 : 0x50002);
        // Families are compared, not types. Clustered columns beside stacked ones are still one
        // family and get the type of the first group; columns beside a line are a combination.
        if (familyOf(typeOfGroup(*group)) != familyOf(first))
            return Combination;
    }
    return first;
}

// ------------------------------------------------------------------------------------------------------------------ axes

static int64_t freeAxisId(const Node &plot)
{
    // One above the highest id in use, but at least 500000001. If the highest is 500000004, the
    // answer is 500000005, and 500000006 is free as well: joinAxes relies on that when it makes a
    // pair from one call.
    int64_t id = 500000001;
    for (const auto &child : plot.children()) {
        if (child->name().endsWith("Ax"))
            id = std::max(id, int64_t(child->number("c:axId")) + 1);
    }
    return id;
}

// Faint lines let the page through: so they are faint on dark ones, too.
static const QByteArray kSoftText = "<a:schemeClr val=\"tx1\"><a:lumMod val=\"75000\"/><a:lumOff val=\"25000\"/></a:schemeClr>",
                        kSoftLine = "<a:schemeClr val=\"tx1\"><a:alpha val=\"15000\"/></a:schemeClr>";

// The axis that is crossed need not exist yet: joinAxes makes two that name each other, and the
// first one refers to an id that follows a line later.
static Node *addAxis(Node &plot, const char *name, int64_t id, int64_t crossed, const char *side, bool isHidden, bool hasGrid)
{
    Node *axis = plot.add(name);
    axis->set("c:axId", double(id));
    axis->set("c:scaling/c:orientation", "minMax");
    axis->set("c:delete", isHidden);
    axis->set("c:axPos", side);
    if (hasGrid)
        setLine(*axis->make("c:majorGridlines"), "<a:ln w=\"9525\" cap=\"flat\"><a:solidFill>" + kSoftLine + "</a:solidFill><a:round/></a:ln>");
    Node *format = axis->make("c:numFmt");
    format->setAttribute("formatCode", "General");
    format->setAttribute("sourceLinked", "1");
    axis->set("c:majorTickMark", "none");
    axis->set("c:minorTickMark", "none");
    axis->set("c:tickLblPos", axis->is("c:catAx") ? "low" : "nextTo"); // losses would cover the names beside the axis
    setLine(*axis, axis->is("c:catAx") ? "<a:ln w=\"9525\"><a:solidFill>" + kSoftLine + "</a:solidFill></a:ln>" : QByteArray("<a:ln><a:noFill/></a:ln>"));
    axis->set("c:crossAx", double(crossed));
    axis->set("c:crosses", "autoZero");
    // Everything but a value axis gets the settings of a category axis here, the series axis too.
    // joinAxes takes them off that one again.
    if (axis->is("c:valAx")) {
        axis->set("c:crossBetween", "between");
    } else {
        axis->set("c:auto", true);
        axis->set("c:lblAlgn", "ctr");
        axis->set("c:lblOffset", 100);
        axis->set("c:noMultiLvlLbl", false);
    }
    return axis;
}

// Null counts as not upright. An upright category axis is how this code recognizes bars that lie
// on their side, so joinAxes and changeType compare the result with the `horizontal` of a kind.
static bool isUpright(const Node *axis)
{
    return axis && (axis->value("c:axPos") == QLatin1String("l") || axis->value("c:axPos") == QLatin1String("r"));
}

// Angles are in sixty-thousandths of a degree: -5400000 / 60000 is -90, a quarter turn to the
// left, so that the words run from bottom to top.
static const QString kUpwards = QStringLiteral("-5400000");

/// Says how the words of an axis' title are turned. Null without them.
static Node *titleBody(const Node &axis, bool make = false)
{
    // A title with words of its own has them in c:tx/c:rich; an automatic one has at most a
    // c:txPr. Without `make` nothing is changed, and a title that has neither gives null. An axis
    // without a title gives null in both cases: none is made for it.
    Node *title = axis.find("c:title"), *text = title ? title->find("c:tx/c:rich") : nullptr;
    if (title && !text)
        text = title->find("c:txPr");
    if (title && !text && make) {
        text = title->make("c:txPr");
        for (const char *part : { "a:bodyPr", "a:lstStyle", "a:p/a:pPr/a:defRPr" })
            text->make(part);
    }
    return text ? make ? text->make("a:bodyPr") : text->find("a:bodyPr") : nullptr;
}

/// New axes are as easy to read as those that are there.
static void takeLetters(Node &axis, const Node *other)
{
    // The axis itself may come in as the other one, when a new pair is the only one there is. Then
    // there is nothing to copy. The same holds where the other has no c:txPr, and the new axis
    // keeps its defaults.
    if (const Node *text = other && other != &axis ? other->find("c:txPr") : nullptr)
        axis.put(text->clone());
}

/// The pair that a group of that kind needs: one that is there already, else a new one.
static void joinAxes(Node &root, Node &group, const ChartKind &kind, bool secondary)
{
    // The ids go first and come back at the end in a fixed order: the category axis, the value
    // axis, then the series axis if there is one. A group without axes is left with none.
    group.remove("c:axId");
    if (!hasAxes(kind.element))
        return;
    Node &plot = *plotOf(root);
    Node *along = axisOf(root, CategoryAxis, secondary), *values = axisOf(root, ValueAxis, secondary);
    const bool numbers = hasTwoValues(kind);
    // Columns need a category axis, scattered points a second value axis. When the existing one is
    // of the wrong kind it is renamed and keeps its id, so groups that name it stay connected. A
    // date axis passes as a category axis here and stays what it is.
    if (along && values && along->is("c:valAx") != numbers) {
        // Titles and looks stay where the kind of axis changes.
        const char *const name = numbers ? "c:valAx" : "c:catAx";
        std::unique_ptr<Node> axis = plot.take(along);
        axis->rename(name);
        // The rename goes both ways, so the list holds what belongs to category and date axes
        // alone as well as what belongs to value axes alone. Left in place, such an element would
        // stand in an axis that has no room for it.
        for (const char *each : { "c:auto", "c:lblAlgn", "c:lblOffset", "c:baseTimeUnit", "c:majorTimeUnit", "c:minorTimeUnit", "c:tickLblSkip",
                 "c:tickMarkSkip", "c:noMultiLvlLbl", "c:crossBetween", "c:majorUnit", "c:minorUnit", "c:dispUnits" })
            axis->remove(each);
        if (numbers)
            axis->set("c:crossBetween", "midCat");
        along = plot.put(std::move(axis));
    }
    // Both are made even if just one is missing, because they have to name each other: with a
    // first id of 500000005 the category axis crosses 500000006, and the other way round. Of a
    // second pair the category axis is hidden, as the first one shows the names already, and there
    // is no second grid.
    if (!along || !values) {
        const int64_t first = freeAxisId(plot), second = first + 1;
        along = addAxis(plot, numbers ? "c:valAx" : "c:catAx", first, second, secondary ? "t" : "b", secondary, numbers && !secondary);
        values = addAxis(plot, "c:valAx", second, first, secondary ? "r" : "l", false, !secondary);
        // At the far end of the categories, opposite the first value axis, instead of on top of
        // it.
        if (secondary)
            values->set("c:crosses", "max");
        takeLetters(*along, axisOf(root, CategoryAxis, !secondary));
        takeLetters(*values, axisOf(root, ValueAxis, !secondary));
    }
    const bool onItsSide = kind.horizontal;
    // The two axes swap their places when the bars change direction: "b" and "l" become "l" and
    // "b". Titles turned by exactly a quarter or by nothing had the angle that suited the old
    // side, so that goes. Another angle was a choice and stays.
    if (isUpright(along) != onItsSide) {
        for (const Node *axis : { along, values }) {
            if (Node *body = titleBody(*axis); body && (body->attribute("rot") == kUpwards || body->attribute("rot") == QLatin1String("0")))
                body->removeAttribute("rot");
        }
        const QString side = along->value("c:axPos");
        along->set("c:axPos", values->value("c:axPos"));
        values->set("c:axPos", side);
    }
    // With midCat the first and last points lie on the edges of the plot, which areas, surfaces
    // and scattered points need to fill it. With between, half a category stays free at either
    // end, or the outer columns would be cut. It is set outside the branch above because an
    // existing axis has to follow the new kind, too.
    if (numbers || kind.type == AreaFamily)
        values->set("c:crossBetween", "midCat");
    else
        values->set("c:crossBetween", familyOf(kind.type) == AreaFamily || QByteArray(kind.element).startsWith("c:surface") ? "midCat" : "between");
    for (const Node *axis : { along, values })
        group.add("c:axId")->setAttribute("val", axis->value("c:axId"));
    const QByteArray element = kind.element;
    const bool isBehind = element.endsWith("3DChart") && QByteArray(kind.grouping) == "standard"; // one series behind the other
    // Clustered and stacked columns stop here even in three dimensions. What goes on are the
    // groups with series one behind the other: standard 3D groups, 3D lines and surfaces.
    if (!isBehind && element != "c:line3DChart" && !element.startsWith("c:surface"))
        return;
    // These have a third axis, which names the series.
    Node *depth = axisOf(root, SeriesAxis);
    if (!depth) {
        depth = addAxis(plot, "c:serAx", freeAxisId(plot), int64_t(along->number("c:axId")), "b", false, false);
        // addAxis gave these to every axis that isn't a value axis, but a series axis doesn't know
        // them.
        for (const char *name : { "c:auto", "c:lblAlgn", "c:lblOffset", "c:noMultiLvlLbl" })
            depth->remove(name);
        takeLetters(*depth, along);
    }
    group.add("c:axId")->setAttribute("val", depth->value("c:axId"));
}

static void dropUnusedAxes(Node &plot)
{
    // Has to run when all groups are back in the plot. In the middle of a change of type, with the
    // groups taken out, no axis would seem to be used, and titles and scales would be lost.
    QSet<QString> used;
    for (const auto &group : plot.children()) {
        for (const Node *id : group->name().endsWith("Chart") ? group->all("c:axId") : std::vector<Node *>())
            used.insert(id->attribute("val"));
    }
    for (const char *name : { "c:catAx", "c:valAx", "c:dateAx", "c:serAx" }) {
        for (Node *axis : plot.all(name)) {
            if (!used.contains(axis->value("c:axId")))
                plot.remove(axis);
        }
    }
}

// ----------------------------------------------------------------------------------------------------------------- types

/// The colour that stands for a series, as its markup has it.
static QByteArray colorIn(const Node &series)
{
    // The first place that has a colour wins: the body, then the line, then the marks. What comes
    // back is the colour element without the a:solidFill around it, as colorFill expects it. Empty
    // for automatic colours, gradients and pictures.
    for (const char *path : { "c:spPr/a:solidFill", "c:spPr/a:ln/a:solidFill", "c:marker/c:spPr/a:solidFill" }) {
        const Node *fill = series.find(path);
        if (fill && !fill->children().empty())
            return fill->children().front()->toFragment();
    }
    return {};
}

static void colorSeries(Node &series, const QByteArray &group, const QByteArray &color)
{
    // Callers pass what colorIn found, which may be nothing. An automatic colour then stays
    // automatic.
    if (color.isEmpty())
        return;
    if (!drawsLines(group)) {
        replaceFill(*series.make("c:spPr"), color);
        return;
    }
    Node *line = series.make("c:spPr/a:ln");
    // A line that isn't drawn belongs to a series of marks alone. A fill here would bring the line
    // to light, so just the marks get the colour.
    if (!line->find("a:noFill")) {
        // Without a width of its own the line gets 28575, which is 2.25 points at 12700 to the
        // point, with round ends. A width that somebody chose stays, and so do its ends.
        if (line->attribute("w").isEmpty()) {
            line->setAttribute("w", "28575");
            line->setAttribute("cap", "rnd");
        }
        replaceFill(*line, color);
        if (!line->find("a:round"))
            line->add("a:round");
    }
    // A series that names no symbol counts as one without marks, so no look is made for marks that
    // it doesn't say it has.
    if (series.value("c:marker/c:symbol", QStringLiteral("none")) != QLatin1String("none")) {
        Node *look = series.make("c:marker/c:spPr");
        replaceFill(*look, color);
        replaceFill(*look->make("a:ln"), color);
    }
}

/// line: of points that had no look yet.
static void colorPoint(Node &series, int point, const QByteArray &color, const QByteArray &line)
{
    // An existing entry keeps its outline and gets a new fill; just a new entry takes the given
    // line. It also repeats the c:invertIfNegative of its series, so that a coloured point treats
    // negative values as its neighbours do.
    Node *own = nullptr;
    for (Node *each : series.all("c:dPt"))
        own = int(each->number("c:idx", -1)) == point ? each : own;
    if (!own) {
        own = series.add("c:dPt");
        own->set("c:idx", point);
        if (series.find("c:invertIfNegative"))
            own->set("c:invertIfNegative", series.flag("c:invertIfNegative"));
        setLine(*own, line);
    }
    replaceFill(*own->make("c:spPr"), color);
}

/// Of an element like c:val.
static int valueCount(const Node &data)
{
    // The count stands in the data itself for literals (c:numLit) and one level deeper, in the
    // cache, for references (c:numRef/c:numCache), so both levels are read and the largest wins.
    // It is capped: 5000 cached points count as 1000, which keeps the loops that write an entry
    // for each point within bounds.
    int count = 0;
    for (const auto &way : data.children()) {
        count = std::max(count, int(way->number("c:ptCount")));
        for (const auto &cache : way->children())
            count = std::max(count, int(cache->number("c:ptCount")));
    }
    return std::min(count, 1000);
}

// Categories count as well as values: five names with three values make five points. X values and
// sizes of bubbles are not asked.
int pointCount(const Node &series)
{
    int count = 0;
    for (const char *data : { "c:val", "c:yVal", "c:cat" }) {
        if (const Node *values = series.find(data))
            count = std::max(count, valueCount(*values));
    }
    return count;
}

static bool isVaried(const Node &group)
{
    // Whether each point has a colour of its own. Charts without axes say yes whatever
    // c:varyColors holds. With axes it takes the switch, a single series, and shapes rather than
    // lines: two series of columns are told apart by series, even if the switch is on.
    return !hasAxes(group.name()) || (group.flag("c:varyColors") && group.all("c:ser").size() == 1 && !drawsLines(group.name()));
}

void applyPalette(Node &root, int palette)
{
    const int count = int(seriesOf(root).size());
    for (Node *group : groupsOf(root)) {
        for (Node *series : group->all("c:ser")) {
            if (isVaried(*group)) {
                const int points = pointCount(*series);
                // Slices touch each other, so new entries get a border of 1.5 points (19050 /
                // 12700) in the background colour. Bars have gaps and need none.
                const char *line = group->name().contains("bar") ? "" : "<a:ln w=\"19050\"><a:solidFill><a:schemeClr val=\"bg1\"/></a:solidFill></a:ln>";
                for (int i = 0; i < points; ++i)
                    colorPoint(*series, i, paletteColor(palette, i, points), line);
            } else if (drawsLines(group->name()) || !series->find("c:spPr/a:noFill")) { // what carries floating bars stays unseen
                // The colour follows c:idx and not the place, so a series keeps it when others are
                // moved before it. Bodies without a fill are skipped: giving one to the unseen
                // part of a floating bar would show it.
                colorSeries(*series, group->name(), paletteColor(palette, int(series->number("c:idx")), count));
            }
        }
    }
}

/// With those that are hidden.
static int cellCount(const Node &series)
{
    // The formula may cover cells that the cache leaves out, so it gives the true length of the
    // table. Literal data and scattered points have no c:val/c:numRef, and then the number of
    // points has to do.
    const Node *formula = series.find("c:val/c:numRef");
    int count = 0;
    for (const Range &range : formula ? Range::parseAll(allCellsOf(*formula)) : std::vector<Range>())
        count += range.count();
    return std::max(count, pointCount(series));
}

void dropLostLabels(const Node &before, Node &root)
{
    if (seriesOf(root).size() != seriesOf(before).size())
        return; // rows and columns changed places, and may do so again
    for (const Node *group : groupsOf(root)) {
        for (Node *series : group->all("c:ser")) {
            // Matched by c:idx, so a series that was moved is still compared with itself.
            const Node *old = findSeries(before, int(series->number("c:idx")));
            Node *labels = series->find("c:dLbls");
            const int count = cellCount(*series);
            // Only a table that really became shorter loses labels. Series that are new, have no
            // labels or have no cells at the moment are left alone.
            if (!old || !labels || !count || count >= cellCount(*old))
                continue;
            for (Node *label : labels->all("c:dLbl")) {
                // With six cells before and four now, the labels 4 and 5 lose their words. Their
                // entries stay, and so do the words of 0 to 3.
                if (label->number("c:idx") >= count)
                    label->remove("c:tx"); // its look may come back with the point
            }
        }
    }
}

void colorNewPoints(const Node &before, Node &root, const drawing::SchemeColorInterpreter &theme)
{
    // Some programs write the theme's colours as plain ones, and people choose others that look like them.
    const auto isSame = [&theme](const QByteArray &one, const QByteArray &other) {
        // Both fills are turned into what is seen on the screen with this theme, so an accent
        // colour and its plain RGB value count as the same. A colour that can't be resolved equals
        // nothing but its own markup.
        const QColor seen = theme.toRgb(readLook(one).fill.color()), otherSeen = theme.toRgb(readLook(other).fill.color());
        return one == other || (seen.isValid() && otherSeen.isValid() && areAlike(seen, otherSeen));
    };
    const auto looksOf = [](const Node &series) {
        std::map<int, const Node *> looks;
        // Of two entries for one point the first is kept. The look may be null, for an entry
        // without a c:spPr.
        for (const Node *point : series.all("c:dPt"))
            looks.emplace(int(point->number("c:idx")), point->find("c:spPr"));
        return looks;
    };
    for (const Node *group : groupsOf(root)) {
        for (Node *series : isVaried(*group) ? group->all("c:ser") : std::vector<Node *>()) {
            const Node *old = findSeries(before, int(series->number("c:idx")));
            const int oldCount = old ? pointCount(*old) : 0, count = pointCount(*series);
            const std::map<int, const Node *> looks = looksOf(*series);
            // Where some have no colour of their own, the others find theirs by themselves.
            if (looks.empty() || count <= oldCount || (old && int(looksOf(*old).size()) < oldCount))
                continue;
            const auto markupOf = [](const Node *look, const char *name) {
                const Node *part = look ? look->find(name) : nullptr;
                return part ? part->toFragment() : QByteArray();
            };
            QByteArrayList used;
            for (const auto &[point, look] : looks)
                used.append(markupOf(look, "a:solidFill"));
            // The outline of the first coloured point stands for all, so that new slices are set
            // apart like the old ones.
            const QByteArray line = markupOf(looks.begin()->second, "a:ln");
            constexpr int Colors = 36;
            // `next` runs on through the palette from point to point, so two new points don't
            // share a place in it. With places 0 to 3 in use, point 4 takes place 4 and point 5
            // takes 5. After 36 places the search ends, and colours are taken as they come, used
            // or not.
            for (int i = 0, next = 0; i < count; ++i) {
                if (looks.count(i))
                    continue;
                const auto isUsed = [&](const QByteArray &fill) {
                    return std::any_of(used.begin(), used.end(), [&](const QByteArray &other) { return isSame(fill, other); });
                };
                while (next < Colors && isUsed(colorFill(paletteColor(1, next, count))->toFragment()))
                    ++next;
                colorPoint(*series, i, paletteColor(1, next++, count), line);
            }
        }
    }
}

static void sayWhatIsOffBelow(Node &node)
{
    // Returning here also keeps the walk away from the caches, whose thousands of children have no
    // switches to fill in.
    if (node.is("c:dPt") || node.find("c:ptCount"))
        return; // points and values, of which there may be very many
    // For each element, the switches that are written as false when they are missing. Those that
    // are there are never touched, whatever they say.
    static const QHash<QByteArray, QByteArrayList> switches = {
        { "c:chartSpace", { "c:roundedCorners" } }, { "c:chart", { "c:autoTitleDeleted" } }, { "c:title", { "c:overlay" } }, { "c:legend", { "c:overlay" } },
        { "c:catAx", { "c:delete", "c:noMultiLvlLbl" } }, { "c:valAx", { "c:delete" } }, { "c:dateAx", { "c:delete" } }, { "c:serAx", { "c:delete" } },
        { "c:dLbls", { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" } },
        { "c:barChart", { "c:varyColors" } }, { "c:bar3DChart", { "c:varyColors" } }, { "c:lineChart", { "c:varyColors" } }, { "c:scatterChart", { "c:varyColors" } },
        { "c:trendline", { "c:dispRSqr", "c:dispEq" } }, { "c:errBars", { "c:noEndCap" } },
    };
    // A single label has the same switches as the labels of a whole series. Deleted labels get
    // none of them, since c:delete takes the place of all the others.
    const QByteArray name = node.is("c:dLbl") ? QByteArray("c:dLbls") : node.name();
    for (const QByteArray &each : node.flag("c:delete") && name == "c:dLbls" ? QByteArrayList() : switches.value(name)) {
        if (!node.find(each.constData()))
            node.set(each.constData(), false);
    }
    for (const auto &child : node.children())
        sayWhatIsOffBelow(*child);
}

// The opposite of sayWhatIsOff, for markup in which silence means yes. Missing switches are
// written as true, the ones that are there stay, and the result tells whether anything was added.
// Run it before sayWhatIsOff if both are needed: after that one, most of the gaps are closed and
// there is nothing left to say.
bool sayWhatIsOn(Node &root)
{
    bool hasSaid = false;
    const auto say = [&hasSaid](Node *node, const char *name) {
        if (node && !node->find(name)) {
            node->set(name, true);
            hasSaid = true;
        }
    };
    const auto sayOfLabels = [&say](Node *labels) {
        for (const char *each : { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" })
            say(labels && !labels->flag("c:delete") ? labels : nullptr, each);
    };
    say(&root, "c:roundedCorners");
    Node *const chart = root.find("c:chart");
    // A chart that has a title needs no word about it. Without one, this says that the missing
    // title was deleted, so that none is made up from the name of a single series.
    say(chart && !chart->find("c:title") ? chart : nullptr, "c:autoTitleDeleted");
    if (chart && !chart->find("c:dispBlanksAs")) {
        chart->set("c:dispBlanksAs", "zero");
        hasSaid = true;
    }
    say(root.find("c:chart/c:title"), "c:overlay");
    say(root.find("c:chart/c:legend"), "c:overlay");
    for (const auto &axis : plotOf(root)->children())
        say(axis->name().endsWith("Ax") ? axis.get() : nullptr, "c:delete");
    for (Node *group : groupsOf(root)) {
        sayOfLabels(group->find("c:dLbls"));
        for (Node *series : group->all("c:ser")) {
            sayOfLabels(series->find("c:dLbls"));
            // Lines know c:smooth and bars c:invertIfNegative, so each group is asked what its
            // series may hold before anything is written.
            for (const char *each : { "c:invertIfNegative", "c:smooth" })
                say(allowsInSeries(group->name(), each) ? series : nullptr, each);
        }
    }
    return hasSaid;
}

void sayWhatIsOff(Node &root)
{
    sayWhatIsOffBelow(root);
    for (const auto &axis : plotOf(root)->children()) {
        if (!axis->name().endsWith("Ax"))
            continue;
        for (const auto &[ticks, usual] : { std::pair("c:majorTickMark", "out"), std::pair("c:minorTickMark", "none") }) {
            if (!axis->find(ticks))
                axis->set(ticks, usual);
        }
        // Titles beside the plot are turned upwards explicitly, which may first give them a body
        // to say it in. A title with an angle, or with letters that are set vertically, stays as
        // it is, and an axis without a title isn't given one.
        Node *body = isUpright(axis.get()) ? titleBody(*axis, true) : nullptr;
        if (body && body->attribute("rot").isEmpty() && (body->attribute("vert").isEmpty() || body->attribute("vert") == QLatin1String("horz")))
            body->setAttribute("rot", kUpwards);
    }
    for (Node *group : groupsOf(root)) {
        for (Node *series : group->all("c:ser")) {
            for (const char *each : { "c:invertIfNegative", "c:smooth" }) {
                if (!series->find(each) && allowsInSeries(group->name(), each))
                    series->set(each, false);
            }
        }
    }
}

/// Leaves the slices that somebody coloured by hand, which means something: parties, grades, one's own team.
static void dropPalette(Node &series)
{
    // Tries the palettes one after the other and keeps the one that explains the most points;
    // those are removed, and the rest was coloured by hand. If three of four slices match palette
    // 2 and the fourth is red, the three go and the red one stays. A point without any fill fits
    // every palette. The first palette wins a tie.
    constexpr int Palettes = 17;
    const int count = pointCount(series);
    std::vector<Node *> usual;
    for (int palette = 1; palette <= Palettes; ++palette) {
        std::vector<Node *> fitting;
        for (Node *point : series.all("c:dPt")) {
            const Node *look = point->find("c:spPr");
            const bool hasFill = look && std::any_of(std::begin(kFillNames), std::end(kFillNames), [look](const char *name) { return look->find(name); });
            const QByteArray color = paletteColor(palette, int(point->number("c:idx")), count);
            // Markup is compared, not what is seen: a palette colour written in another way counts
            // as chosen by hand and stays.
            if (!hasFill || (look->find("a:solidFill") && look->find("a:solidFill")->toFragment() == colorFill(color)->toFragment()))
                fitting.push_back(point);
        }
        if (fitting.size() > usual.size())
            usual = std::move(fitting);
    }
    for (Node *point : usual)
        series.remove(point);
    for (Node *point : series.all("c:dPt")) {
        if (Node *look = point->find("c:spPr"))
            look->remove("a:ln"); // sets slices apart
    }
}

/// A bar that stands out becomes a mark that does, and the other way round.
static void adaptPoints(Node &series, const QByteArray &from, const QByteArray &to)
{
    const bool hadLines = drawsLines(from), hasLines = drawsLines(to);
    const Node *line = series.find("c:spPr/a:ln");
    for (Node *point : series.all("c:dPt")) {
        // The colour of a point sits in its mark for lines and in its body for the others. It is
        // read before the old look is removed below.
        const Node *fill = point->find(hadLines ? "c:marker/c:spPr/a:solidFill" : "c:spPr/a:solidFill");
        const QByteArray color = fill && !fill->children().empty() ? fill->children().front()->toFragment() : QByteArray();
        // Between lines and bodies a point is worth keeping only if its colour differs from that
        // of its series. The comparison needs the series in its new look, which is why adaptSeries
        // calls this last.
        if (hadLines != hasLines && (color.isEmpty() || color == colorIn(series))) {
            series.remove(point);
            continue;
        }
        if (hadLines != hasLines)
            point->remove("c:spPr");
        if (hasLines && !hadLines) {
            point->set("c:marker/c:symbol", "circle");
            point->set("c:marker/c:size", 7);
            replaceFill(*point->make("c:marker/c:spPr"), color);
        } else if (hadLines && !hasLines) {
            replaceFill(*point->make("c:spPr"), color);
        }
        // In a line chart the outline of a point is the stretch of line that leads to it. With the
        // look of the series it doesn't stand out, and where the series hides its line, that
        // stretch stays hidden, too.
        if (line && hasLines && (!hadLines || line->find("a:noFill"))) {
            Node *look = point->make("c:spPr");
            look->remove("a:ln");
            look->put(line->clone());
        }
    }
}

void settleData(Node &series, const QByteArray &group)
{
    const bool areScattered = group == "c:scatterChart" || group == "c:bubbleChart";
    for (const auto &[plain, scattered] : { std::pair("c:cat", "c:xVal"), std::pair("c:val", "c:yVal") }) {
        const char *const own = areScattered ? scattered : plain;
        // The form that doesn't fit is taken out in any case. It is renamed and put back if the
        // fitting one is missing: on the way to scattered points, c:cat becomes c:xVal, but where
        // a c:xVal is there already, the c:cat is dropped.
        std::unique_ptr<Node> other = series.take(series.find(areScattered ? plain : scattered));
        if (!other || series.find(own))
            continue;
        other->rename(own);
        series.put(std::move(other));
    }
}

/// Makes a series fit into a group of another kind than the one it comes from.
static void adaptSeries(Node &series, const QByteArray &from, const Node &group, const ChartKind &kind)
{
    // Read before anything else, because the fills and lines that hold the colour are removed
    // further down.
    const QByteArray color = colorIn(series);
    const QByteArray element = group.name();
    const bool staysLine = drawsLines(from) && drawsLines(element) && from != "c:stockChart";
    settleData(series, element);
    // The points go through the same check as the series itself, which comes last in the list.
    std::vector<Node *> owners = series.all("c:dPt");
    owners.push_back(&series);
    for (Node *owner : owners) {
        std::vector<Node *> unfit;
        for (const auto &child : owner->children()) {
            // Adapted points lose their marks below.
            if (!allowsInSeries(element, child->name()) && (owner == &series || !child->is("c:marker")))
                unfit.push_back(child.get());
        }
        for (const Node *child : unfit) {
            std::unique_ptr<Node> taken = owner->take(child);
            // Sizes of bubbles are kept in an extension instead of being lost. They return below
            // if the series becomes bubbles again.
            if (taken->is("c:bubbleSize"))
                extensionOf(series, kFormerExtension, true)->put(std::move(taken));
        }
    }
    // Most kinds have room for upright ones alone, and columns don't name their direction.
    for (Node *bars : series.all("c:errBars")) {
        const bool alongX = bars->value("c:errDir") == QLatin1String("x");
        if (alongX && !hasBothErrorBars(group))
            series.remove(bars);
        else if (element == "c:barChart")
            bars->remove("c:errDir");
        else
            bars->set("c:errDir", alongX ? "x" : "y");
    }
    if (Node *labels = series.find("c:dLbls")) {
        std::vector<Node *> all = labels->all("c:dLbl");
        all.push_back(labels);
        for (Node *each : all) {
            // Depends on how the new group is set up, not just on its name. So the group has to be
            // complete before its series are adapted.
            if (!allowsLabelAt(group, each->value("c:dLblPos")))
                each->remove("c:dLblPos");
            // Only slices are shares; others say how much they are, and their axis has the names.
            if (each->flag("c:showPercent") && !allowsInSeries(element, "c:explosion")) {
                // A format made for shares would spoil a value: 46 shown as 0% reads 4600%. If the
                // value was shown along with the share, the format was meant for it as well and
                // stays.
                if (!each->flag("c:showVal"))
                    each->remove("c:numFmt");
                each->set("c:showPercent", false);
                each->set("c:showVal", true);
                each->set("c:showCatName", false);
            }
        }
    }
    if (const Node *former = element == "c:bubbleChart" ? extensionOf(series, kFormerExtension) : nullptr) {
        // The sizes that were put away count only if there is one for each point by now. They are
        // dropped from the extension either way, so that old ones can't turn up later.
        if (const Node *sizes = former->find("c:bubbleSize"); sizes && valueCount(*sizes) >= pointCount(series))
            series.put(sizes->clone());
        removeFromExtension(series, kFormerExtension, "c:bubbleSize");
    }
    // Bubbles can't be drawn without sizes. All get the size 1, and an empty series gets one
    // entry, so that the element isn't empty.
    if (element == "c:bubbleChart" && !series.find("c:bubbleSize"))
        setNumbers(*series.make("c:bubbleSize"), std::vector<double>(size_t(std::max(1, pointCount(series))), 1));
    if (Node *look = series.find("c:spPr")) {
        if (drawsLines(element))
            for (const char *name : kFillNames)
                look->remove(name);
        // The outline of a column isn't the line of a line chart, so it goes whenever the two
        // kinds differ. Between two kinds of lines it stays with its width and dashes, unless it
        // was hidden; stock prices don't count as lines here.
        if (drawsLines(from) != drawsLines(element) || (drawsLines(element) && (!staysLine || look->find("a:ln/a:noFill"))))
            look->remove("a:ln");
    }
    if (element == "c:stockChart")
        setLine(series, "<a:ln w=\"19050\"><a:noFill/></a:ln>");
    else if (element == "c:scatterChart" && !kind.lines)
        setLine(series, "<a:ln w=\"19050\"><a:noFill/></a:ln>");
    if (drawsLines(element)) {
        // Marks survive from one kind of lines to another if both have them. Otherwise the new
        // kind decides: circles of size 5 or, said explicitly, none.
        const bool hasMarks = staysLine && series.value("c:marker/c:symbol", QStringLiteral("none")) != QLatin1String("none");
        if (!hasMarks || !kind.markers)
            series.remove("c:marker");
        if (element == "c:radarChart" && !kind.grouping)
            return;
        if (kind.markers && hasMarks) {
            // as somebody chose them
        } else if (kind.markers) {
            series.set("c:marker/c:symbol", "circle");
            series.set("c:marker/c:size", 5);
        } else {
            series.set("c:marker/c:symbol", "none");
        }
    }
    if (element == "c:lineChart" || element == "c:scatterChart")
        series.set("c:smooth", kind.smooth);
    if (element == "c:bubbleChart")
        series.set("c:bubble3D", kind.flag != nullptr);
    // Others take silence for a yes, and would show negative values in white.
    if (allowsInSeries(element, "c:invertIfNegative"))
        series.set("c:invertIfNegative", series.flag("c:invertIfNegative"));
    series.remove("c:explosion");
    if (kind.exploded)
        series.set("c:explosion", 15);
    if (!hasAxes(from) && hasAxes(element))
        dropPalette(series);
    // What has a body keeps its shades, patterns and pictures.
    if (drawsLines(from) || drawsLines(element)) {
        // Marks without a line and without a colour would stay automatic; they get the palette
        // colour of their index. In other cases the old colour is passed on, and an empty one
        // changes nothing.
        const bool isMarksAlone = color.isEmpty() && series.find("c:spPr/a:ln/a:noFill");
        colorSeries(series, element, isMarksAlone ? paletteColor(1, int(series.number("c:idx")), 6) : color);
    }
    // Comes last: it compares the points with the new colour of the series and copies its finished
    // line.
    adaptPoints(series, from, element);
}

/// Gaps, angles and the like suit all kinds of the same family.
static void keepGroup(const Node &old, Node &group)
{
    // What the new group has from its kind, or what the series and axes bring along. All else,
    // such as gaps, overlap and angles, is copied from the old group over the defaults that
    // addGroup wrote.
    static const QByteArrayList own { "c:ser", "c:axId", "c:dLbls", "c:barDir", "c:grouping", "c:scatterStyle", "c:radarStyle", "c:ofPieType", "c:wireframe" };
    // The short ending fits both "stacked" and "percentStacked", whose capital letter differs.
    const auto isStacked = [](const Node &one) { return one.value("c:grouping").endsWith(QLatin1String("tacked")); };
    // Gaps and overlap belong to the way the bars stand: an overlap of 100 is right for stacked
    // columns and would put clustered ones on top of each other.
    if (old.name() != group.name() || isStacked(old) != isStacked(group) || old.is("c:stockChart"))
        return;
    for (const auto &child : old.children()) {
        if (own.contains(child->name()))
            continue;
        group.remove(child->name().constData());
        group.put(child->clone());
    }
}

static Node *addGroup(Node &root, const ChartKind &kind, bool secondary)
{
    const QByteArray element = kind.element;
    Node &plot = *plotOf(root);
    Node *group = plot.add(kind.element);
    if (element.startsWith("c:bar"))
        group->set("c:barDir", kind.horizontal ? "bar" : "col");
    // One field of the kind holds all these: its `grouping` is a style for scattered points and
    // radars and the type of the second plot for c:ofPieChart. It has to go into the element that
    // this group knows.
    const char *const style = element == "c:scatterChart" ? "c:scatterStyle"
        : element == "c:radarChart"                       ? "c:radarStyle"
        : element == "c:ofPieChart"                       ? "c:ofPieType" : "c:grouping";
    if (kind.grouping)
        group->set(style, kind.grouping);
    const bool slices = element.toLower().contains("pie") || element == "c:doughnutChart";
    if (element.startsWith("c:surface"))
        group->set("c:wireframe", kind.flag != nullptr);
    else if (element != "c:stockChart")
        group->set("c:varyColors", slices);
    if (element == "c:barChart") {
        const bool stacked = QByteArray(kind.grouping) != "clustered";
        // An overlap of 100 puts the parts of a stack exactly above each other; -10 leaves a tenth
        // of a bar's width between neighbours.
        group->set("c:gapWidth", stacked ? 80 : 120);
        group->set("c:overlap", stacked ? 100 : -10);
    } else if (element == "c:lineChart") {
        group->set("c:marker", true);
    } else if (element == "c:stockChart") {
        group->make("c:hiLowLines");
        // The two kinds with an opening price. Boxes between open and close need both; without an
        // opening price the lines from high to low have to do.
        if (kind.type == 0x50001 || kind.type == 0x50003) {
            group->set("c:upDownBars/c:gapWidth", 150);
            group->make("c:upDownBars/c:upBars");
            group->make("c:upDownBars/c:downBars");
        }
    } else if (element == "c:pieChart") {
        group->set("c:firstSliceAng", 0);
    } else if (element == "c:ofPieChart") {
        group->set("c:gapWidth", 100);
        group->set("c:secondPieSize", 75);
        group->make("c:serLines");
    } else if (element == "c:doughnutChart") {
        group->set("c:firstSliceAng", 0);
        group->set("c:holeSize", 60);
    } else if (element == "c:bubbleChart") {
        group->set("c:bubbleScale", 100);
        group->set("c:showNegBubbles", false);
    }
    joinAxes(root, *group, kind, secondary);
    return group;
}

namespace {

/// The kinds that make up a combined type, for each series.
struct Share {
    // Must point at what kindOf returns: changeType finds the group for a series by comparing
    // these addresses, and a copy of a kind would get a group of its own each time.
    const ChartKind *kind;
    bool secondary;
};

Share shareOf(ChartType type, int series, int count)
{
    const ChartKind &columns = kindOf(ColumnClustered), &line = kindOf(ChartType(0x32001)), &area = kindOf(ChartType(0x13000));
    // A single series is never the last one, so a combined chart with one series shows columns or
    // areas and not a lonely line.
    const bool isLast = count > 1 && series == count - 1;
    switch (uint32_t(type)) {
    // With three series, the first two are columns and the third is the line; for 0x140001 that
    // line also gets the second axes. 0x140002 draws areas with the last series as columns.
    case 0x140000: return { isLast ? &line : &columns, false };
    case 0x140001: return { isLast ? &line : &columns, isLast };
    case 0x140002: return { isLast ? &columns : &area, false };
    case 0x50002:
    // The volume is the first series and becomes columns on the first axes. The prices follow on
    // the second ones, as their scale has nothing to do with it.
    case 0x50003: return { series ? &kindOf(type) : &columns, series > 0 };
    default: return { &kindOf(type), false };
    }
}

}

/// What people chose for the axes, where it would show something else with another kind of chart.
static void resetAxes(Node &root, const ChartKind &before, const ChartKind &after)
{
    const auto isShare = [](const ChartKind &kind) { return QByteArray(kind.grouping) == "percentStacked"; };
    const auto isStacked = [](const ChartKind &kind) { return QByteArray(kind.grouping).toLower().endsWith("stacked"); };
    for (const bool secondary : { false, true }) {
        Node *along = axisOf(root, CategoryAxis, secondary), *values = axisOf(root, ValueAxis, secondary);
        // The first bar was to stand at the top; upright, time would run backwards.
        if (along && before.horizontal && !after.horizontal && along->value("c:scaling/c:orientation") == QLatin1String("maxMin")) {
            along->set("c:scaling/c:orientation", "minMax");
            if (values && !secondary && values->value("c:crosses") == QLatin1String("max"))
                values->set("c:crosses", "autoZero"); // which was below
        }
        Node *scale = values ? values->find("c:scaling") : nullptr;
        if (scale && isStacked(after) && !isStacked(before))
            scale->remove("c:logBase"); // equal parts would have different heights
        // Limits and steps go when just one of the two kinds shows shares: a maximum of 500 that
        // suited amounts says nothing about percents. Between two kinds of the same sort they
        // stay.
        if (!scale || isShare(before) == isShare(after))
            continue;
        for (const char *end : { "c:min", "c:max" })
            scale->remove(end);
        for (const char *unit : { "c:majorUnit", "c:minorUnit" })
            values->remove(unit);
    }
}

/// Pies have no axes. What people chose for them counts again when the columns come back.
static void putAxesAway(Node &root)
{
    // All are looked up before the first is taken out. With one of a pair gone, the search for the
    // others could come to another result.
    std::vector<const Node *> axes; // the first pair stays the first
    for (const bool secondary : { false, true }) {
        for (const AxisKind kind : { CategoryAxis, ValueAxis }) {
            if (const Node *axis = axisOf(root, kind, secondary))
                axes.push_back(axis);
        }
    }
    Node &plot = *plotOf(root);
    // They move into an extension of the plot area, under a c:plotArea of their own, where
    // bringAxesBack finds them. No series axis is among them, so that one goes with
    // dropUnusedAxes.
    for (const Node *axis : axes)
        extensionOf(plot, kFormerExtension, true)->make("c:plotArea")->put(plot.take(axis));
}

/// False when there are none.
static bool bringAxesBack(Node &plot)
{
    Node *former = extensionOf(plot, kFormerExtension);
    const std::unique_ptr<Node> axes = former && former->find("c:plotArea") ? former->take(former->find("c:plotArea")) : nullptr;
    removeFromExtension(plot, kFormerExtension, "c:plotArea");
    // Always the first child, until none is left, which keeps the first pair in front of the
    // second. The extension is emptied before, so the axes can't come back twice.
    while (axes && !axes->children().empty())
        plot.put(axes->take(axes->children().front().get()));
    return bool(axes);
}

void changeType(Node &root, ChartType type)
{
    if (withAllSeries(root, [&] { changeType(root, type); }))
        return;
    const ChartType old = typeOf(root);
    Node &plot = *plotOf(root);
    // A copy, because its direction may be corrected below when axes come back.
    ChartKind before = kindOf(old);
    const ChartKind &after = kindOf(type);
    if (hasAxes(before.element) != hasAxes(after.element) || before.horizontal != after.horizontal) {
        // Places chosen by hand suit what stood there: axes need room for their names beside the plot.
        plot.remove("c:layout");
        for (Node *each : seriesOf(root)) {
            if (Node *labels = each->find("c:dLbls")) {
                for (Node *label : labels->all("c:dLbl"))
                    label->remove("c:layout");
            }
        }
    }
    // A pie has no direction. The axes that return tell how the bars lay before, and resetAxes
    // needs that to turn reversed categories round again. So they have to be back before it runs.
    if (!hasAxes(before.element) && hasAxes(after.element) && bringAxesBack(plot))
        before.horizontal = isUpright(axisOf(root, CategoryAxis));
    resetAxes(root, before, after);
    // After resetAxes, so that what is put away already suits an upright chart.
    if (hasAxes(before.element) && !hasAxes(after.element))
        putAxesAway(root);
    std::vector<std::unique_ptr<Node>> series, oldGroups;
    QByteArrayList from;
    for (Node *each : seriesOf(root)) {
        Node *group = groupOf(root, each);
        // Labels that were set for the whole group would go with it, so each series without its
        // own gets a copy.
        if (const Node *labels = group->find("c:dLbls"); labels && !each->find("c:dLbls"))
            each->put(labels->clone());
        from.append(group->name());
        // All series are out before the groups follow, and the names of their old groups are kept
        // in `from`, in the same order: adaptSeries needs them when those groups are no longer in
        // the plot.
        series.push_back(group->take(each));
    }
    for (Node *group : groupsOf(root))
        oldGroups.push_back(plot.take(group));
    std::vector<std::pair<Share, Node *>> groups;
    const int count = int(series.size());
    bool hasSlices = false;
    // One round even without series, so that an empty chart still gets its group and its axes.
    for (int i = 0; i < std::max(1, count); ++i) {
        const Share share = shareOf(type, i, count);
        Node *group = nullptr;
        // Series with the same kind and the same axes share a group. Three columns and a line thus
        // make two groups, not four.
        for (const auto &[known, node] : groups)
            group = known.kind == share.kind && known.secondary == share.secondary ? node : group;
        if (!group) {
            group = addGroup(root, *share.kind, share.secondary);
            groups.emplace_back(share, group);
            // Gaps and angles come from the first old group alone, also where there were several.
            if (!oldGroups.empty())
                keepGroup(*oldGroups.front(), *group);
        }
        hasSlices |= isVaried(*group);
        if (i < count) {
            adaptSeries(*series[size_t(i)], from[i], *group, *share.kind);
            // Without boxes only a dash tells the closing price.
            if (i == count - 1 && group->is("c:stockChart") && !group->find("c:upDownBars")) {
                series[size_t(i)]->set("c:marker/c:symbol", "dash");
                series[size_t(i)]->set("c:marker/c:size", 9);
            }
            group->put(std::move(series[size_t(i)]));
        }
    }
    // New groups took over the axes that suited them. What is left belongs to no one.
    dropUnusedAxes(plot);
    root.make("c:chart")->remove("c:view3D");
    const QByteArray element = kindOf(type).element;
    if (element.contains("3D")) {
        // From the right and above. Slices lie, all others stand with right angles.
        const bool isPie = element == "c:pie3DChart";
        Node *view = root.make("c:chart/c:view3D");
        view->set("c:rotX", isPie ? 30 : 15);
        view->set("c:rotY", isPie ? 0 : 20);
        view->set("c:rAngAx", !isPie);
    }
    // Colours are dealt out anew only where slices or varied points appear and the family is
    // another one. From one pie to another they stay.
    if (!hasSlices || familyOf(old) == familyOf(type))
        return;
    // What somebody coloured by hand means something: parties, grades, one's own team.
    std::vector<std::tuple<const Node *, int, QByteArray>> own;
    for (const Node *each : seriesOf(root)) {
        for (const Node *point : each->all("c:dPt")) {
            for (const char *fill : { "c:spPr/a:solidFill", "c:spPr/a:gradFill", "c:spPr/a:pattFill", "c:spPr/a:blipFill" }) {
                if (const Node *chosen = point->find(fill))
                    own.emplace_back(each, int(point->number("c:idx")), chosen->toFragment());
            }
        }
    }
    applyPalette(root, 1);
    for (const auto &[owner, index, fill] : own) {
        for (Node *point : owner->all("c:dPt")) {
            if (int(point->number("c:idx")) == index)
                setFill(*point, fill);
        }
    }
}

void changeSeriesType(Node &root, int index, ChartType type, bool secondary)
{
    if (withAllSeries(root, [&] { changeSeriesType(root, index, type, secondary); }))
        return;
    Node *series = findSeries(root, index);
    Node *old = series ? groupOf(root, series) : nullptr;
    const ChartKind &kind = kindOf(type);
    // Slices can't share a plot with anything that has axes. If either side has none, or the
    // series isn't there, the whole chart changes instead.
    if (!old || !hasAxes(kind.element) || !hasAxes(old->name())) {
        changeType(root, type);
        return;
    }
    const auto isSecondary = [&](const Node *group) {
        const Node *values = axisOf(root, ValueAxis, true);
        for (const Node *id : group->all("c:axId")) {
            if (values && id->attribute("val") == values->value("c:axId"))
                return true;
        }
        return false;
    };
    // The second axes stand beside the first ones, never alone.
    const std::vector<Node *> groups = groupsOf(root);
    // Another series has to stay on the first axes. The group the series comes from counts if it
    // has more than one, any other if it has at least one: the only series of a chart asked to go
    // to the second axes stays on the first.
    secondary = secondary && std::any_of(groups.begin(), groups.end(), [&](const Node *group) {
        return !isSecondary(group) && !group->all("c:axId").empty() && group->all("c:ser").size() > size_t(group == old);
    });
    Node *target = nullptr;
    for (Node *group : groups) {
        if (typeOfGroup(*group) == type && isSecondary(group) == secondary)
            target = group;
    }
    if (target == old)
        return;
    if (!target)
        target = addGroup(root, kind, secondary);
    std::unique_ptr<Node> taken = old->take(series);
    // If the kind is the same and just the axes differ, the series moves as it is, with all its
    // looks.
    if (typeOfGroup(*old) != type)
        adaptSeries(*taken, old->name(), *target, kind);
    target->put(std::move(taken));
    // An empty group would keep its axes in use, so it goes before dropUnusedAxes looks.
    if (old->all("c:ser").empty())
        plotOf(root)->remove(old);
    dropUnusedAxes(*plotOf(root));
}

// ------------------------------------------------------------------------------------------------------------------ data

static constexpr const char *kCellData[] = { "c:val", "c:yVal", "c:cat", "c:xVal", "c:bubbleSize", "c:tx" };

// The data is either a reference with a formula or a list of literals. Null for literals and where
// the data is missing, so callers treat both as "no cells".
static const Node *referenceIn(const Node &series, const char *data)
{
    const Node *node = series.find(data);
    for (size_t i = 0; node && i < node->children().size(); ++i) {
        if (node->children()[i]->find("c:f"))
            return node->children()[i].get();
    }
    return nullptr;
}

std::vector<Range> blocksOf(const Node &series, const char *data)
{
    const Node *reference = referenceIn(series, data);
    return reference ? Range::parseAll(allCellsOf(*reference)) : std::vector<Range>();
}

/// Empty for several sheets.
static Range boxAround(const std::vector<Range> &blocks)
{
    // Spans the gaps, too: rows 1 to 3 and rows 7 to 9 of a column give rows 1 to 9. Callers that
    // mustn't include cells in between have to look at the blocks themselves.
    Range box = blocks.empty() ? Range() : blocks.front();
    for (const Range &each : blocks) {
        if (each.sheet != box.sheet)
            return {};
        box.top = std::min(box.top, each.top), box.left = std::min(box.left, each.left);
        box.bottom = std::max(box.bottom, each.bottom), box.right = std::max(box.right, each.right);
    }
    return box;
}

/// With what the chart leaves out between its cells.
static Range boxAroundSource(const Node &root, bool *inColumns, bool *isOneBlock = nullptr)
{
    std::vector<Range> all;
    bool isUpright = true, known = false;
    for (const Node *series : allSeriesOf(root)) {
        for (const char *data : kCellData) {
            const std::vector<Range> blocks = blocksOf(*series, data);
            const Range range = boxAround(blocks);
            if (isOneBlock && blocks.size() > 1)
                *isOneBlock = false;
            if (range.isEmpty())
                continue;
            // The first block with several cells decides: twelve rows by one column means that
            // series stand in columns, one row by twelve that they stand in rows.
            if (!known && range.count() > 1)
                isUpright = range.rows() >= range.columns(), known = true;
            if (!known && strcmp(data, "c:tx") == 0) {
                // Where all are single cells, the name helps: if it lies in another row than the
                // value, it stands above it, so the series are columns. Beside it in the same row,
                // they are rows.
                const Range values = boxAround(blocksOf(*series, series->find("c:val") ? "c:val" : "c:yVal"));
                isUpright = values.isEmpty() || values.top != range.top, known = true;
            }
            all.push_back(range);
        }
    }
    if (inColumns)
        *inColumns = isUpright;
    return boxAround(all);
}

// Empty as soon as one formula has several areas, or when the cells are on different sheets.
// Columns left out between two series aren't noticed here: with series in B and D, the box
// includes C.
Range sourceRange(const Node &root, bool *inColumns)
{
    bool isOneBlock = true;
    const Range box = boxAroundSource(root, inColumns, &isOneBlock);
    return isOneBlock ? box : Range();
}

Range tableRange(const Node &root, bool *inColumns)
{
    bool isUpright = true;
    const Range box = boxAroundSource(root, &isUpright);
    if (inColumns)
        *inColumns = isUpright;
    const std::vector<Node *> all = allSeriesOf(root);
    // At least one series must have its values in one piece that reaches the end of the box.
    // Otherwise the box just lies around scattered cells and its last line ends no table.
    const bool isTable = std::any_of(all.begin(), all.end(), [&](const Node *series) {
        const std::vector<Range> values = blocksOf(*series, series->find("c:val") ? "c:val" : "c:yVal");
        return values.size() == 1 && (isUpright ? values[0].bottom == box.bottom : values[0].right == box.right);
    });
    return isTable ? box : Range();
}

// Cells that name their sheet come back unchanged. Else the first series with cells gives it, and
// after that the first sheet of the workbook; without a workbook the name may stay empty.
Range withSheet(Range cells, const Node &root, const Workbook *workbook)
{
    for (const Node *series : allSeriesOf(root)) {
        for (const char *data : { "c:val", "c:yVal", "c:tx" }) {
            if (const std::vector<Range> blocks = blocksOf(*series, data); cells.sheet.isEmpty() && !blocks.empty())
                cells.sheet = blocks.front().sheet;
        }
    }
    if (cells.sheet.isEmpty() && workbook)
        cells.sheet = workbook->sheetNames().first();
    return cells;
}

Node *addSeries(Node &root, Node *group)
{
    std::vector<Node *> groups = groupsOf(root);
    if (groups.empty()) {
        changeType(root, ColumnClustered);
        groups = groupsOf(root);
    }
    int index = 0, order = 0;
    // Hidden series count as well. Otherwise a new one could get the index of a hidden one, and
    // findSeries would mix them up when that comes back.
    for (const Node *each : allSeriesOf(root)) {
        index = std::max(index, int(each->number("c:idx")) + 1);
        order = std::max(order, int(each->number("c:order")) + 1);
    }
    group = group ? group : groups.back();
    const std::vector<Node *> others = group->all("c:ser");
    // The last series of the group serves as the model, so the new one has its marks, widths and
    // labels. What belongs to the model's own data is removed right after: cells, name, trend
    // lines, error bars and extensions.
    std::unique_ptr<Node> series = others.empty() ? std::make_unique<Node>("c:ser") : others.back()->clone();
    for (const char *name : { "c:tx", "c:trendline", "c:errBars", "c:cat", "c:val", "c:xVal", "c:yVal", "c:bubbleSize", "c:extLst" })
        series->remove(name);
    for (Node *point : series->all("c:dPt")) {
        // Slices look alike in all rings.
        for (const char *name : { "c:explosion", "c:extLst" })
            point->remove(name);
        if (hasAxes(group->name()))
            series->remove(point);
    }
    if (Node *labels = series->find("c:dLbls"))
        labels->remove("c:dLbl");
    series->set("c:idx", index);
    series->set("c:order", order);
    // If the model has an automatic colour, the new series stays automatic, too. It gets one from
    // the palette if the model had a plain colour, or if there was no model.
    if (!colorIn(*series).isEmpty() || others.empty())
        colorSeries(*series, group->name(), paletteColor(1, index, index + 1));
    return group->put(std::move(series));
}

// Expects the series in the wanted order. Taking each one out and putting it back moves it behind
// its siblings, so after the loop the markup has the same sequence as c:order.
static void putInOrder(Node &root, const std::vector<Node *> &all)
{
    for (size_t i = 0; i < all.size(); ++i) {
        all[i]->set("c:order", int(i));
        // Many readers go by the place in the file.
        Node *own = groupOf(root, all[i]);
        own->put(own->take(all[i]));
    }
}

void shiftSeries(Node &root, int at, int count)
{
    if (withAllSeries(root, [&] { shiftSeries(root, at, count); }))
        return;
    std::vector<Node *> all = seriesOf(root);
    if (count < 0) {
        std::vector<int> gone;
        // With at = 2 and count = -2 these are the places 2 and 3. The indexes are collected
        // first, since removeSeries gives the others new places and frees the nodes.
        for (size_t i = size_t(at); i < std::min(all.size(), size_t(at - count)); ++i)
            gone.push_back(int(all[i]->number("c:idx")));
        for (const int index : gone)
            removeSeries(root, index);
        return;
    }
    at = std::min(at, int(all.size()));
    // New series join the group of the one before their place, so a series put in behind a line
    // becomes a line. At the very beginning the first series stands in.
    Node *group = all.empty() ? nullptr : groupOf(root, all[size_t(std::max(0, at - 1))]);
    for (int i = 0; i < count; ++i)
        all.insert(all.begin() + at + i, addSeries(root, group));
    putInOrder(root, all);
}

void exchangeSeries(Node &root, int one, int other)
{
    if (withAllSeries(root, [&] { exchangeSeries(root, one, other); }))
        return;
    // `one` and `other` are places in the visible order, counted from 0, not values of c:idx. A
    // place behind the end changes nothing.
    std::vector<Node *> all = seriesOf(root);
    if (size_t(std::max(one, other)) >= all.size())
        return;
    std::swap(all[size_t(one)], all[size_t(other)]);
    putInOrder(root, all);
}

/// newNumber: below 0 for points that go.
static void renumber(Node *owner, const char *name, const std::function<int(int)> &newNumber)
{
    // Works on a list made beforehand, so each entry is asked once by its old number. That way two
    // points can swap numbers without one being changed twice.
    for (Node *each : owner ? owner->all(name) : std::vector<Node *>()) {
        if (const int number = newNumber(int(each->number("c:idx"))); number < 0)
            owner->remove(each);
        else
            each->set("c:idx", number);
    }
}

static void renumberPoints(Node &series, const std::function<int(int)> &newNumber)
{
    renumber(&series, "c:dPt", newNumber);
    renumber(series.find("c:dLbls"), "c:dLbl", newNumber);
}

/// Where each slice has an entry of its own.
static void renumberLegend(Node &root, const std::function<int(int)> &newNumber)
{
    // The entries of a legend stand for points only where each point has its own colour. Elsewhere
    // they stand for series, and moving them along with the points would hide the wrong names.
    const std::vector<Node *> groups = groupsOf(root);
    if (!groups.empty() && isVaried(*groups.front()))
        renumber(root.find("c:chart/c:legend"), "c:legendEntry", newNumber);
}

static void renumberAll(Node &root, const std::function<int(int)> &newNumber)
{
    renumberLegend(root, newNumber);
    for (Node *series : allSeriesOf(root))
        renumberPoints(*series, newNumber);
}

/// Of a line, or point, once others before a place were put in or taken out; below 0 when it went.
static int numberAfter(int number, int at, int count)
{
    // With at = 2 and count = -2, number 1 stays, 2 and 3 become -1, and 5 becomes 3. With count =
    // 1, 2 becomes 3; the middle case can't occur then, as at - count lies before `at`.
    return number < at ? number : number < at - count ? -1 : number + count;
}

void shiftPoints(Node &root, int at, int count)
{
    renumberAll(root, [&](int number) { return numberAfter(number, at, count); });
}

void exchangePoints(Node &root, int one, int other)
{
    renumberAll(root, [&](int number) { return number == one ? other : number == other ? one : number; });
}

using Place = std::pair<int, int>;

/// Row and column of each cell, in their order.
static std::vector<Place> placesIn(const std::vector<Range> &blocks, const Workbook *withoutHidden = nullptr)
{
    // Formulas can name whole columns; the limit counts for all blocks together and keeps such a
    // list at a size that can be handled.
    constexpr int Most = 100000;
    std::vector<Place> places;
    for (const Range &block : blocks) {
        for (int row = block.top; row <= block.bottom && int(places.size()) < Most; ++row) {
            for (int column = block.left; column <= block.right && int(places.size()) < Most; ++column) {
                if (!withoutHidden || !withoutHidden->isHidden(block.sheet, row, column))
                    places.emplace_back(row, column);
            }
        }
    }
    return places;
}

void keepLooks(const Node &before, const Workbook &old, Node &root, const Workbook &now, const QString &sheet, int at, int count, bool rows)
{
    // Points are numbered by the cells that are shown, so hidden rows have to be left out on both
    // sides before old and new numbers can be compared.
    const Workbook oldCells = shownCells(before, old), cells = shownCells(root, now);
    const auto shownPlaces = [](const Node &series, const Workbook &book) {
        const Node *reference = referenceIn(series, series.find("c:val") ? "c:val" : "c:yVal");
        return placesIn(reference ? Range::parseAll(reference->find("c:f")->text()) : std::vector<Range>(), &book);
    };
    bool isFirst = true;
    for (Node *series : allSeriesOf(root)) {
        const Node *former = findSeries(before, int(series->number("c:idx")));
        // Nothing to move without points or labels of its own. The first series goes on even so,
        // because the legend is renumbered through it.
        if (!isFirst && !series->find("c:dPt") && !series->find("c:dLbls"))
            continue;
        std::vector<Place> from = former ? shownPlaces(*former, oldCells) : std::vector<Place>();
        const std::vector<Place> to = shownPlaces(*series, cells);
        if (from.empty() || to.empty())
            continue;
        // If the series now stands two columns further right, all its old places move by two, so
        // that the comparison below is about rows alone. For columns it is the other way round.
        const int aside = rows ? to[0].second - from[0].second : to[0].first - from[0].first; // the series may have got another column
        for (Place &each : from)
            (rows ? each.second : each.first) += aside;
        const bool isInLegend = std::exchange(isFirst, false);
        // A table that became shorter keeps the colours of its last slices: they may come back.
        if (!count && std::equal(from.begin(), from.begin() + int(std::min(from.size(), to.size())), to.begin()))
            continue;
        const std::vector<Range> blocks = blocksOf(*former, former->find("c:val") ? "c:val" : "c:yVal");
        // Lines that were put into another sheet don't move these cells, so their old places are
        // compared as they are.
        const bool isMoved = !blocks.empty() && blocks.front().sheet == sheet;
        std::map<Place, int> numbers;
        for (size_t i = 0; i < to.size(); ++i)
            numbers.emplace(to[i], int(i));
        // From an old number to its cell, from there to where the cell is now, and back to a
        // number. Say the values lie in the rows 1 to 4 and a row is put in at 2: point 1 was row
        // 2, that is row 3 now, and so it becomes point 2. A cell that isn't among the new ones
        // gives -1, and the entry goes.
        const auto newNumber = [&](int number) {
            // Entries behind the last value, kept from a longer table, stay as far behind the end
            // as they were: with four values before and six now, 5 becomes 7.
            if (size_t(number) >= from.size())
                return number + int(to.size()) - int(from.size());
            Place place = from[size_t(number)];
            int &line = rows ? place.first : place.second;
            line = isMoved ? numberAfter(line, at, count) : line;
            const auto found = numbers.find(place);
            return found == numbers.end() ? -1 : found->second;
        };
        if (isInLegend)
            renumberLegend(root, newNumber);
        renumberPoints(*series, newNumber);
    }
}

/// The cells left of a range once lines before a place were put in, or taken out. A line right before the first value
/// becomes the first, one right behind the last becomes the last.
static Range shifted(Range range, int at, int count, bool rows, bool isName)
{
    int &begin = rows ? range.top : range.left, &end = rows ? range.bottom : range.right;
    if (count > 0) {
        // For values in the rows 1 to 4, a row put in at 1 gives 1 to 5, and one put in at 5 does
        // as well. A name doesn't take in its neighbours: at 1 it moves on to 2 to 5, and at 5 it
        // stays as it is.
        const int last = end;
        begin += at < begin + isName ? count : 0;
        end += at <= last + !isName ? count : 0;
        return range;
    }
    // How many of the removed lines lie before a given one. Of the rows 1 to 6, with two taken out
    // at 3, none lies before row 1 and two before row 7, which leaves 1 to 4.
    const auto gone = [&](int line) { return std::clamp(line - at, 0, -count); };
    const int kept = end - gone(end + 1);
    begin -= gone(begin);
    // A range whose lines all go shrinks to one cell at that place, as its end can't come before
    // its beginning.
    end = std::max(begin, kept);
    return range;
}

void shiftCells(Node &root, const QString &sheet, int at, int count, bool rows)
{
    // True if the range lies wholly in the lines that are taken out. For lines that are put in, at
    // - count lies before `at`, so it is false for all.
    const auto isGone = [&](const Range &range) {
        return !range.isEmpty() && range.sheet == sheet && (rows ? range.top : range.left) >= at && (rows ? range.bottom : range.right) < at - count;
    };
    const auto areGone = [&](const std::vector<Range> &ranges) { return !ranges.empty() && std::all_of(ranges.begin(), ranges.end(), isGone); };
    bool inColumns = true;
    const Range table = tableRange(root, &inColumns);
    // Rows that change under series in columns are points, columns are series. The second case is
    // the one that can remove whole series.
    const bool isAcross = rows != inColumns; // each line has a series of its own
    for (Node *series : isAcross ? allSeriesOf(root) : std::vector<Node *>()) {
        // Checked before any formula is rewritten, since afterwards a range that went looks like a
        // single cell.
        if (areGone(blocksOf(*series, series->find("c:val") ? "c:val" : "c:yVal"))) {
            removeSeries(root, int(series->number("c:idx")));
            continue;
        }
        for (const char *data : { "c:tx", "c:cat", "c:xVal", "c:bubbleSize" }) {
            if (areGone(blocksOf(*series, data)))
                series->remove(data);
        }
    }
    const std::function<void(Node &, bool)> follow = [&](Node &node, bool isName) {
        for (const auto &child : node.children()) {
            if (!child->is("c:f") && !child->is("c15:f") && !child->is("c15:sqref")) {
                // Below a c:tx the cells are a name, which doesn't grow when a line is put in at
                // its edge. The walk goes through the whole series, so error bars, trend lines and
                // extensions with formulas follow as well.
                follow(*child, isName || child->is("c:tx"));
                continue;
            }
            std::vector<Range> ranges = Range::parseAll(child->text());
            // Error bars stay as long as they were when their cells are gone: others know nothing of them.
            if (isAcross && areGone(ranges)) {
                child->setText(QStringLiteral("#REF!"));
                continue;
            }
            // Of several ranges, those that go leave no cell behind. Single cells among them are no table that others could join, unless
            // they end one.
            const bool isList = ranges.size() > 1;
            const auto isAlone = [&](const Range &range) {
                return isList && (rows ? range.rows() == 1 && range.bottom != table.bottom : range.columns() == 1 && range.right != table.right);
            };
            // If all ranges went, they stay in the list and shrink to the edge instead, so that
            // the formula keeps a valid place.
            if (!areGone(ranges))
                ranges.erase(std::remove_if(ranges.begin(), ranges.end(), isGone), ranges.end());
            for (Range &range : ranges)
                range = range.sheet == sheet ? shifted(range, at, count, rows, isName || isAlone(range)) : range;
            // With rows 1 to 3 and 5 to 7 and row 4 taken out, the ranges become 1 to 3 and 4 to
            // 6. They hold the same cells in the same order as 1 to 6, so they are joined into
            // one.
            if (const Range box = boxAround(ranges); count < 0 && isList && placesIn(ranges) == placesIn({ box }))
                ranges = { box }; // the total between them went
            // A formula that can't be parsed into cells, such as a name, keeps its text.
            if (!ranges.empty())
                child->setText(Range::toFormula(ranges));
        }
    };
    // Where each line is a series, its cells are one line wide in this direction and are treated
    // like names: a line put in beside them is another series and mustn't widen them.
    for (Node *series : allSeriesOf(root))
        follow(*series, isAcross);
}

bool takesEachLine(const Node &root, const Workbook &workbook, const Range &range, bool inColumns, LabelCounts counts)
{
    const auto cells = [](const Node &chart) {
        std::vector<Range> all;
        for (const Node *series : allSeriesOf(chart)) {
            for (const char *data : { "c:tx", "c:cat", "c:xVal", "c:val", "c:yVal", "c:bubbleSize" })
                all.push_back(cellsOf(*series, data));
        }
        return all;
    };
    // Tries it out on a copy: the source is set as if chosen from scratch, and the cells of all
    // series are compared. The chart itself isn't changed.
    const std::unique_ptr<Node> usual = root.clone();
    setSource(*usual, workbook, range, inColumns, counts);
    return cells(root) == cells(*usual);
}

void addLine(Node &root, const Workbook &workbook, int line, bool inColumns)
{
    const std::vector<Node *> all = seriesOf(root);
    const auto valuesOf = [](const Node *series) { return series->find("c:yVal") ? "c:yVal" : "c:val"; };
    // The last series with cells is the model for the new one. If none has its values in cells,
    // there is no table to add a line to, and nothing happens.
    const auto model = std::find_if(all.rbegin(), all.rend(), [&](const Node *series) { return !cellsOf(*series, valuesOf(series)).isEmpty(); });
    if (model == all.rend())
        return;
    const Node *last = *model;
    const char *const values = valuesOf(last);
    Node *series = addSeries(root, groupOf(root, last));
    const Workbook book = shownCells(root, workbook);
    for (const char *data : { "c:tx", values }) {
        Range cells = cellsOf(*last, data);
        // The name and the values lie in the same rows as those of the model, or the same columns,
        // just moved to the new line.
        if (cells.isEmpty())
            continue;
        (inColumns ? cells.left : cells.top) = line;
        (inColumns ? cells.right : cells.bottom) = line;
        takeOver(*series->make(data), book, { cells }, data == values);
    }
    for (const char *data : { "c:cat", "c:xVal", "c:bubbleSize" }) {
        if (const Node *shared = last->find(data))
            series->put(shared->clone());
    }
}

bool putInCells(Node &root, Node &series, Workbook &book, const QString &name)
{
    const Node *beside = nullptr;
    const char *values = nullptr;
    Range cells;
    // The last other series that has its values in cells gives the direction, the rows and the
    // names.
    for (const Node *each : allSeriesOf(root)) {
        for (const char *data : { "c:val", "c:yVal" }) {
            if (const Range range = cellsOf(*each, data); each != &series && !range.isEmpty())
                beside = each, values = data, cells = range;
        }
    }
    const Range head = beside ? cellsOf(*beside, "c:tx") : Range();
    const bool inColumns = cells.columns() == 1;
    // It takes one cell for the name, on the same sheet, and values in a single line. With any
    // other layout it isn't clear where the new column belongs.
    if (head.isEmpty() || head.count() != 1 || head.sheet != cells.sheet || (!inColumns && cells.rows() != 1))
        return false;
    // The first free column, or row, behind all others.
    int last = 0;
    for (const Node *each : allSeriesOf(root)) {
        for (const char *data : { "c:tx", "c:cat", "c:xVal", "c:val", "c:yVal", "c:bubbleSize" }) {
            const Range range = cellsOf(*each, data);
            // `last` has to cover the cells of all series, categories and sizes included, or the
            // new column could land on one of them.
            last = range.isEmpty() ? last : std::max(last, inColumns ? range.right : range.bottom);
        }
    }
    const auto moved = [&](Range range) {
        (inColumns ? range.left : range.top) = last + 1;
        (inColumns ? range.right : range.bottom) = last + 1;
        return range;
    };
    const Range newHead = moved(head), newCells = moved(cells);
    if (last + 1 >= (inColumns ? Workbook::MostColumns : Workbook::MostRows))
        return false;
    // Cells behind the table may hold something that the chart doesn't show, such as notes or
    // sums. All these checks come before the first change, so after a false both chart and
    // workbook are as they were.
    for (int row = newCells.top; row <= newCells.bottom; ++row) {
        for (int column = newCells.left; column <= newCells.right; ++column) {
            if (book.cell(cells.sheet, row, column).kind != Cell::Empty)
                return false;
        }
    }
    book.set(head.sheet, newHead.top, newHead.left, name);
    takeOver(*series.make("c:tx"), book, { newHead }, false);
    takeOver(*series.make(values), book, { newCells }, true);
    for (const char *data : { "c:cat", "c:xVal" }) {
        if (const Node *names = beside->find(data))
            series.put(names->clone());
    }
    return true;
}

/// The first axes have the grid and the names. A second one that stays alone takes the former's place, with its own scale.
static void takePlace(Node *axis, const Node *former)
{
    if (!axis || !former || axis == former)
        return;
    static const QByteArrayList places { "c:crosses", "c:crossesAt", "c:majorGridlines", "c:minorGridlines" }, own { "c:axId", "c:crossAx", "c:scaling", "c:axPos" };
    // A visible second axis, or one of another kind, keeps its looks and gets just its crossing
    // and grid from the former. A hidden one has no looks worth keeping: it takes all from the
    // former except its id, its partner, its scale and its side.
    const bool hadLooks = !axis->flag("c:delete") || axis->name() != former->name();
    // Removed up front, so that a grid the former doesn't have disappears here, too.
    for (const QByteArray &part : places)
        axis->remove(part.constData());
    for (const auto &part : former->children()) {
        if (hadLooks ? !places.contains(part->name()) : own.contains(part->name()))
            continue;
        axis->remove(part->name().constData());
        axis->put(part->clone());
    }
    // Upright axes go to the left and the others to the bottom, where the first pair stands.
    axis->set("c:axPos", isUpright(axis) ? "l" : "b");
}

void removeSeries(Node &root, int index)
{
    if (withAllSeries(root, [&] { removeSeries(root, index); }))
        return;
    Node *series = findSeries(root, index);
    Node *group = series ? groupOf(root, series) : nullptr;
    if (!group)
        return;
    group->remove(series);
    // The last group stays even when it is empty, so the chart keeps its type and its axes for the
    // next series.
    if (group->all("c:ser").empty() && groupsOf(root).size() > 1) {
        Node &plot = *plotOf(root);
        // Looked up before the group goes. Afterwards axisOf may find the second pair in their
        // place, and takePlace then hands over the grid and the crossing; if it still finds the
        // same ones, nothing happens.
        const Node *along = axisOf(root, CategoryAxis), *values = axisOf(root, ValueAxis);
        plot.remove(group);
        takePlace(axisOf(root, CategoryAxis), along);
        takePlace(axisOf(root, ValueAxis), values);
        // After takePlace, because that reads the old axes, which are freed here.
        dropUnusedAxes(plot);
    }
    int order = 0;
    // Closes the gap, so that c:order runs from 0 without holes again. c:idx isn't touched, as
    // colours and lookups depend on it.
    for (Node *each : seriesOf(root))
        each->set("c:order", order++);
}

void settleSeries(Node &root)
{
    for (const Node *group : groupsOf(root)) {
        const size_t count = group->all("c:ser").size();
        // Stock charts need three or four prices. With any other number the whole chart becomes
        // lines, and the loop has to end, because its groups are gone.
        if (group->is("c:stockChart") && (count < 3 || count > 4)) {
            changeType(root, ChartType(0x32001));
            return;
        }
    }
}

/// Years, days or places: whole numbers at equal distances, which are hardly ever values.
static bool isCounting(const Workbook &book, const Range &first, int count, bool down)
{
    const auto at = [&](int i) { return book.cell(first.sheet, first.top + (down ? i : 0), first.left + (down ? 0 : i)); };
    // The first two cells set the step, and all the others have to keep it exactly: 2026, 2027,
    // 2028 counts, 2026, 2028, 2029 doesn't. It takes at least three, since any two rising whole
    // numbers would pass.
    const double begin = at(0).number, step = count > 1 ? at(1).number - begin : 0;
    for (int i = 0; i < count; ++i) {
        if (const Cell cell = at(i); cell.kind != Cell::Number || cell.number != begin + i * step)
            return false;
    }
    return count > 2 && step > 0 && begin == std::floor(begin) && step == std::floor(step);
}

/// How many lines of names lie beside each other: "2025 | Q1" before the amounts of a quarter. At least one.
static int nameLines(const Workbook &book, const Range &range, bool inColumns, int headings)
{
    const int lines = inColumns ? range.columns() : range.rows(), length = inColumns ? range.rows() : range.columns();
    const auto count = [&](int line, Cell::Kind kind) {
        int found = 0;
        for (int i = headings; i < length; ++i)
            found += book.cell(range.sheet, range.top + (inColumns ? i : line), range.left + (inColumns ? line : i)).kind == kind;
        return found;
    };
    // The first line counts as names whatever it holds. Those after it do if they have text and no
    // number below the headings.
    int names = 1;
    while (names < lines && count(names, Cell::Text) && !count(names, Cell::Number))
        ++names;
    // If all lines look like names, none would be left for values. Then it is one line of names.
    return names < lines ? names : 1;
}

void setSource(Node &root, const Workbook &workbook, const Range &range, bool inColumns, LabelCounts counts)
{
    if (range.isEmpty() || withAllSeries(root, [&] { setSource(root, workbook, range, inColumns, counts); }))
        return;
    const Workbook book = shownCells(root, workbook);
    const std::set<int> hidden = hiddenCategories(root);
    bool wasInColumns = inColumns;
    // Hidden categories change which cells the series refer to, so they are all shown while the
    // source is set. The old direction is read before that, as it decides at the end whether the
    // hidden places still mean the same.
    if (!hidden.empty()) {
        sourceRange(root, &wasInColumns);
        setHiddenCategories(root, book, {});
    }
    // Everything below speaks of lines and places in them: `series` counts across the table and
    // `place` along a series. This is where the direction is turned into rows and columns, so the
    // rest needn't care.
    const auto at = [&](int series, int place) {
        return inColumns ? Range { range.sheet, range.top + place, range.left + series, range.top + place, range.left + series }
                         : Range { range.sheet, range.top + series, range.left + place, range.top + series, range.left + place };
    };
    const int lines = inColumns ? range.columns() : range.rows(), length = inColumns ? range.rows() : range.columns();
    const auto cellAt = [&](int series, int place) {
        const Range one = at(series, place);
        return book.cell(one.sheet, one.top, one.left);
    };
    const auto isDate = [&](int series, int place) { return !book.typedDate(cellAt(series, place)).isNull(); };
    const ChartKind &kind = kindOf(typeOf(root));
    const bool numbers = hasTwoValues(kind), hasSizes = QByteArray(kind.element) == "c:bubbleChart";
    const bool noCorner = cellAt(0, 0).kind == Cell::Empty;
    bool hasNames = length > 1 && noCorner, hasCategories = lines > 1 && (noCorner || numbers);
    // One cell is enough to make the first line a heading. A date counts if the cell after it
    // isn't a date, otherwise it is simply a column of dates.
    for (int i = 1; i < lines && length > 1; ++i)
        hasNames |= cellAt(i, 0).kind == Cell::Text || (isDate(i, 0) && !isDate(i, 1)); // dates name what isn't one itself
    hasNames |= lines == 1 && length > 1 && cellAt(0, 0).kind == Cell::Text && cellAt(0, 1).kind == Cell::Number;
    // So do years: "Town | 2028 | 2029".
    const auto isYear = [](const Cell &cell) { return cell.kind == Cell::Number && cell.number == std::floor(cell.number) && cell.number >= 1900 && cell.number <= 2100; };
    bool areYears = lines > 1 && length > 1 && cellAt(0, 0).kind == Cell::Text;
    // Years have to fill the whole heading and differ from their neighbours, and the last cell
    // below mustn't look like a year itself. So "Town, 2028, 2029" above amounts is a heading,
    // while a column of values around 2000 isn't.
    for (int i = 1; i < lines && areYears; ++i)
        areYears = isYear(cellAt(i, 0)) && !isYear(cellAt(i, length - 1)) && (i < 2 || cellAt(i, 0).number != cellAt(i - 1, 0).number);
    hasNames |= areYears;
    for (int i = 1; i < length && lines > 1; ++i)
        hasCategories |= cellAt(0, i).kind == Cell::Text || (isDate(0, i) && !isDate(1, i));
    // Numbers in the first line are categories if they count evenly, but only where the table has
    // headings.
    hasCategories |= lines > 1 && hasNames && isCounting(book, at(0, 1), length - 1, inColumns);
    // A count below 0 means that the caller leaves it to the guess. At least one cell remains for
    // values, and for the categories below at least one line remains for a series.
    const int begin = std::clamp(counts.names < 0 ? int(hasNames) : counts.names, 0, length - 1);
    const int usual = hasCategories && !numbers ? nameLines(book, range, inColumns, begin) : int(hasCategories);
    const int first = std::clamp(counts.categories < 0 ? usual : counts.categories, 0, lines - 1);
    // From the first value of a line to its end, over `count` lines. A table of five rows and four
    // columns with an empty corner has one heading and one line of names: three series with four
    // values each.
    const auto block = [&](int series, int count = 1) {
        Range values = at(series, begin);
        const Range end = at(series + count - 1, length - 1);
        values.bottom = end.bottom, values.right = end.right;
        return values;
    };
    const auto nameOf = [&](int line) {
        Range name = at(line, 0);
        (inColumns ? name.bottom : name.right) += begin - 1;
        return name;
    };
    std::vector<Node *> all = seriesOf(root);
    size_t used = 0;
    constexpr int MostSeries = 255;
    for (int line = first; line < std::min(lines, MostSeries + first); line += hasSizes ? 2 : 1, ++used) {
        // Existing series are filled again in their order, so their looks stay with their places.
        // Missing ones are added, and those left over are removed after the loop.
        Node *series = used < all.size() ? all[used] : addSeries(root);
        series->remove("c:tx");
        if (begin)
            takeOver(*series->make("c:tx"), book, { nameOf(line) }, false);
        const char *const along = numbers ? "c:xVal" : "c:cat";
        series->remove(along);
        // Scattered points take one line for x, the one right before the values. Categories take
        // all lines of names as one block, which gives them their levels.
        if (first)
            takeOver(*series->make(along), book, { numbers ? block(first - 1) : block(0, first) }, false);
        const char *const values = numbers ? "c:yVal" : "c:val";
        // The old cells have to be read before takeOver writes the new ones: they tell which
        // formulas beside the values were as long as they are.
        const Range old = cellsOf(*series, values), now = block(line);
        takeOver(*series->make(values), book, { now }, true);
        // What lies beside the values is as long as they are.
        for (Node *formula : formulasBeside(*series)) {
            Range beside = Range::parse(formula->text());
            // Error bars for the rows 1 to 4 follow when the values grow to 1 to 6. Those with
            // another extent were set on their own and stay.
            if (inColumns && beside.top == old.top && beside.bottom == old.bottom)
                beside.top = now.top, beside.bottom = now.bottom;
            else if (!inColumns && beside.left == old.left && beside.right == old.right)
                beside.left = now.left, beside.right = now.right;
            else
                continue;
            formula->setText(beside.toFormula());
        }
        // Bubbles use two lines each, the values and the sizes behind them, which is why the loop
        // goes on by two. A last line without a partner gets no new sizes.
        if (hasSizes && line + 1 < lines)
            takeOver(*series->make("c:bubbleSize"), book, { block(line + 1) }, true);
    }
    for (size_t i = used; i < all.size(); ++i)
        removeSeries(root, int(all[i]->number("c:idx")));
    settleSeries(root);
    refreshValues(root, workbook);
    // Places of hidden categories count along a series. After a change of direction they would
    // hide something else, so then they are given up.
    if (wasInColumns == inColumns && !hidden.empty())
        setHiddenCategories(root, book, hidden);
}

LabelCounts labelsOf(const Node &root, bool inColumns)
{
    // Categories can have several levels, each in a line of its own.
    const auto count = [&root](const char *one, const char *other, bool across) {
        int most = 0;
        for (const Node *series : seriesOf(root)) {
            const Range range = boxAround(blocksOf(*series, series->find(one) ? one : other));
            most = range.isEmpty() ? most : std::max(most, across ? range.columns() : range.rows());
        }
        return most;
    };
    // Names first, then categories. Names are measured along the series and categories across
    // them. A 0 is a statement, too: setSource then takes no heading at all instead of guessing
    // one.
    return { count("c:tx", "c:tx", !inColumns), count("c:cat", "c:xVal", inColumns) };
}

void setDateAxis(Node &root, Node &axis, bool dates)
{
    // Renamed first, so that the children are judged by what the new kind allows. The unfit ones
    // are collected before they are removed, because the list of children mustn't change under the
    // loop.
    axis.rename(dates ? "c:dateAx" : "c:catAx");
    std::vector<const Node *> unfit;
    for (const auto &child : axis.children()) {
        if (!allows(root, axis, child->name().constData()))
            unfit.push_back(child.get());
    }
    for (const Node *child : unfit)
        axis.remove(child);
}

static LabelCounts labelsIn(const Workbook &book, const Range &table, bool inColumns)
{
    const auto isName = [&](int column) {
        constexpr int FirstYear = 1900, LastYear = 2100;
        const Cell &cell = book.cell(table.sheet, table.top, column);
        // Empty cells and words pass as names, numbers just if they could be years. One amount
        // such as 3.2 in the top row is enough to say that there is no heading.
        return cell.kind != Cell::Number || (cell.number >= FirstYear && cell.number <= LastYear && cell.number == std::floor(cell.number));
    };
    bool hasHead = true;
    for (int column = table.left + 1; column <= table.right; ++column)
        hasHead &= isName(column);
    return inColumns ? LabelCounts { hasHead, 1 } : LabelCounts { 1, hasHead };
}

void replaceExamples(Node &root, const Workbook &workbook, const Range &whole)
{
    // Names before places and sizes of bubbles are neither.
    Range table = whole;
    // Bubbles need one column of x and then pairs of values and sizes, which makes an odd number.
    // An even number with words at the lower left means that names stand in front, and these are
    // left out.
    const bool hasNames = familyOf(typeOf(root)) == BubbleFamily && table.columns() % 2 == 0 && workbook.cell(table.sheet, table.bottom, table.left).kind == Cell::Text;
    table.left += hasNames;
    // Months or years often run across: nobody wants twelve series of two values.
    const bool inColumns = familyOf(typeOf(root)) == StockFamily || table.columns() - 1 <= 2 * (table.rows() - 1);
    LabelCounts labels = labelsIn(workbook, table, inColumns);
    if (inColumns && !hasTwoValues(kindOf(typeOf(root))))
        labels.categories = nameLines(workbook, table, inColumns, labels.names);
    const int old = int(seriesOf(root).size()), now = (inColumns ? table.columns() : table.rows()) - labels.categories;
    // The last series of a combined chart is its line, however many columns there are.
    if (typeOf(root) == Combination && std::min(old, now) > 1)
        shiftSeries(root, std::min(old, now) - 1, now - old);
    setSource(root, workbook, table, inColumns, labels);
    followDates(root, workbook);
}

void followDates(Node &root, const Workbook &workbook)
{
    // A day without a reading leaves its place empty.
    const Range names = seriesOf(root).empty() ? Range() : cellsOf(*seriesOf(root).front(), "c:cat");
    // The first category speaks for all. Empty cells further down therefore don't matter.
    const bool areDates = !names.isEmpty() && !workbook.typedDate(workbook.cell(names.sheet, names.top, names.left)).isNull();
    for (Node *axis : root.make("c:chart/c:plotArea")->all("c:catAx")) {
        // An axis that isn't automatic was set to names on purpose and stays so.
        if (areDates && axis->flag("c:auto"))
            setDateAxis(root, *axis, true);
    }
}

/// levels: so many lines of names are known to be some, whatever they look like.
static void chooseSource(Node &root, const Workbook &workbook, const Range &range, int levels)
{
    bool inColumns = true;
    const Range old = boxAroundSource(root, &inColumns);
    // A table that begins at the same cell is taken for the same table with another size. Its
    // headings and names are then counted as they are in the chart and not guessed anew from what
    // the cells look like.
    const bool beginsThere = !old.isEmpty() && old.sheet == range.sheet && old.top == range.top && old.left == range.left;
    LabelCounts labels = beginsThere ? labelsOf(root, inColumns) : LabelCounts();
    // More lines of names may have come in; scattered points have just their x values and don't
    // grow.
    if (labels.categories > 0 && !hasTwoValues(kindOf(typeOf(root))))
        labels.categories = std::max(levels, nameLines(workbook, range, inColumns, labels.names));
    setSource(root, workbook, range, old.isEmpty() ? range.columns() <= range.rows() : inColumns, labels);
}

void chooseSource(Node &root, const Workbook &workbook, const Range &range) { chooseSource(root, workbook, range, 0); }

/// Runs `choose` as if nothing stood between some lines and columns.
static void chooseJoined(Node &root, const Workbook &workbook, const TableLines &lines, const std::function<void(const Workbook &joined, const Range &table)> &choose)
{
    const auto &[sheet, rows, columns] = lines;
    if (rows.empty() || columns.empty())
        return;
    // The gaps are closed in a copy of the workbook, never in the one that was passed in.
    Workbook joined = workbook;
    for (const bool areRows : { true, false }) {
        const std::set<int> &kept = areRows ? rows : columns;
        // From the last line to the first, so that closing a gap doesn't move the lines still to
        // be looked at. For 1, 2 and 5 the two lines at 3 are taken out, which leaves 1, 2 and 3.
        for (auto line = kept.rbegin(), former = std::next(line); former != kept.rend(); line = former++) {
            if (const int between = *line - *former - 1)
                joined.shift(sheet, *former + 1, -between, areRows);
        }
    }
    const int top = *rows.begin(), left = *columns.begin(), height = int(rows.size()), width = int(columns.size());
    choose(joined, { sheet, top, left, top + height - 1, left + width - 1 });
    // Without gaps the joined cells lie where the real ones do, and the formulas are right
    // already.
    if (*rows.rbegin() == top + height - 1 && *columns.rbegin() == left + width - 1)
        return;
    const std::set<int> hidden = hiddenCategories(root);
    if (!hidden.empty())
        setHiddenCategories(root, joined, {});
    // Back to where the cells lie.
    using Run = std::pair<int, int>;
    // Translates places in the joined table into runs of real lines: the first three of 1, 2 and 5
    // become 1 to 2 and 5 to 5. All cells must come from the joined table, or the iterator would
    // run past the end.
    const auto runsOf = [](const std::set<int> &lines, int first, int count) {
        std::vector<Run> runs;
        for (auto line = std::next(lines.begin(), first); count--; ++line) {
            if (runs.empty() || runs.back().second + 1 != *line)
                runs.emplace_back(*line, *line);
            runs.back().second = *line;
        }
        return runs;
    };
    for (Node *series : allSeriesOf(root)) {
        for (const char *data : { "c:tx", "c:cat", "c:xVal", "c:val", "c:yVal", "c:bubbleSize" }) {
            const Range cells = cellsOf(*series, data);
            if (cells.isEmpty())
                continue;
            std::vector<Run> down = runsOf(rows, cells.top - top, cells.rows()), across = runsOf(columns, cells.left - left, cells.columns());
            // Of several levels just the last one is kept, which stands right beside the values.
            if (cells.rows() > 1 && cells.columns() > 1) { // groups of names lie side by side, or only the innermost counts
                std::vector<Run> &levels = cells.rows() >= cells.columns() ? across : down;
                levels.erase(levels.begin(), levels.end() - 1);
            }
            std::vector<Range> all;
            // Each run of rows is combined with each run of columns, so two runs down and one
            // across make two areas in one formula.
            for (const Run &row : down) {
                for (const Run &column : across)
                    all.push_back({ sheet, row.first, column.first, row.second, column.second });
            }
            takeOver(*series->find(data), shownCells(root, workbook), all, !strcmp(data, "c:val") || !strcmp(data, "c:yVal") || !strcmp(data, "c:bubbleSize"));
        }
    }
    if (!hidden.empty())
        setHiddenCategories(root, workbook, hidden);
}

/// Lines of names that are chosen once more.
static int keptLevels(const Node &root, const TableLines &lines)
{
    bool inColumns = true;
    const Range old = boxAroundSource(root, &inColumns);
    const std::set<int> &chosen = inColumns ? lines.columns : lines.rows;
    const int all = labelsOf(root, inColumns).categories;
    int levels = 0;
    // Counts the levels from the outside and stops at the first one that isn't chosen any more.
    // What comes after a gap has to be recognized by its looks.
    while (levels < all && chosen.count((inColumns ? old.left : old.top) + levels))
        ++levels;
    return levels;
}

void chooseSource(Node &root, const Workbook &workbook, const TableLines &lines)
{
    // Has to come before the cells are chosen, as it compares the lines with the source that the
    // chart still has.
    const int levels = keptLevels(root, lines);
    chooseJoined(root, workbook, lines, [&](const Workbook &joined, const Range &table) { chooseSource(root, joined, table, levels); });
}

TableLines linesOf(const Node &root, const Workbook &workbook)
{
    const auto cellsIn = [](const Node &chart) {
        std::vector<std::vector<Place>> all;
        for (const Node *series : allSeriesOf(chart)) {
            for (const char *data : kCellData)
                all.push_back(placesIn(blocksOf(*series, data)));
        }
        return all;
    };
    TableLines lines { boxAroundSource(root, nullptr).sheet, {}, {} };
    if (lines.sheet.isEmpty())
        return {};
    const std::vector<std::vector<Place>> cells = cellsIn(root);
    for (const std::vector<Place> &places : cells) {
        // Rows and columns of all cells are gathered separately, which fits a full table as well
        // as one with gaps. Whether the cells really form such a grid is tested below.
        for (const auto &[row, column] : places)
            lines.rows.insert(row), lines.columns.insert(column);
    }
    const std::unique_ptr<Node> usual = root.clone();
    // The lines are chosen once more on a copy. If that leads to other cells than the chart has,
    // the chart can't be described by lines, and the result is empty. So whoever gets lines can
    // choose them again without changing any cells.
    chooseSource(*usual, workbook, lines);
    return cellsIn(*usual) == cells ? lines : TableLines();
}

bool switchRowsAndColumns(Node &root, const Workbook &workbook)
{
    bool inColumns = true;
    const Range range = sourceRange(root, &inColumns);
    if (range.isEmpty()) {
        const TableLines lines = linesOf(root, workbook);
        const int levels = keptLevels(root, lines);
        // Without a single range, the gaps are closed first. In the joined table the chart has
        // one, so the inner call takes the usual path, and chooseJoined leads the formulas back
        // afterwards. Without lines nothing is run, and the result is false.
        chooseJoined(root, workbook, lines, [&](const Workbook &joined, const Range &table) {
            chooseSource(root, joined, table, levels);
            switchRowsAndColumns(root, joined);
        });
        return !lines.rows.empty();
    }
    // What named the categories names the series now, whatever it looks like: dates are numbers.
    const LabelCounts labels = labelsOf(root, inColumns);
    // X values and y values don't change roles like names and categories do, so here the headings
    // are guessed anew.
    if (hasTwoValues(kindOf(typeOf(root)))) {
        setSource(root, workbook, range, !inColumns);
        return true;
    }
    // What was hidden stays so: the total is a series now.
    const std::set<int> categories = hiddenCategories(root);
    std::set<int> series;
    const std::vector<Node *> before = allSeriesOf(root);
    for (size_t i = 0; i < before.size(); ++i) {
        if (!isSeriesShown(root, int(before[i]->number("c:idx"))))
            series.insert(int(i));
    }
    // All series have to be visible while the source is set, or the hidden ones wouldn't take
    // part. Each is looked up again by its place, since showing one may replace nodes.
    for (const int place : series)
        setSeriesFiltered(root, int(allSeriesOf(root)[size_t(place)]->number("c:idx")), false);
    // The two counts change places along with the direction.
    setSource(root, workbook, range, !inColumns, { labels.categories, labels.names });
    if (!series.empty())
        setHiddenCategories(root, workbook, series);
    std::vector<int> hidden;
    const std::vector<Node *> after = allSeriesOf(root);
    for (const int place : categories) {
        // The places of hidden categories are places of series now. Their indexes are collected
        // before the first one is hidden, as that may change the list.
        if (size_t(place) < after.size())
            hidden.push_back(int(after[size_t(place)]->number("c:idx")));
    }
    for (const int index : hidden)
        setSeriesFiltered(root, index, true);
    return true;
}

/// Years and the like stand there as people read them; dates and amounts don't.
static bool isPlainNumber(const QString &format)
{
    return format.isEmpty() || format == QLatin1String("0") || !format.compare(QLatin1String("General"), Qt::CaseInsensitive);
}

static void renameCells(Workbook &book, const QString &formula, const std::function<QString(const QString &)> &newName)
{
    for (const Range &range : Range::parseAll(formula)) {
        for (const auto &[row, column] : book.places(range)) { // some name a whole sheet
            const Cell cell = book.cell(range.sheet, row, column);
            const bool isNumber = cell.kind == Cell::Number && isPlainNumber(book.formatOf(cell));
            // Dates, amounts and empty cells give a null text here and are passed over, so just
            // words and plain numbers such as years reach `newName`.
            const QString text = isNumber ? book.shownText(cell) : cell.kind == Cell::Text ? cell.text : QString();
            const QString name = text.isNull() ? text : newName(text);
            if (!name.isNull() && name != text)
                isNumber ? book.type(range.sheet, row, column, name) : book.set(range.sheet, row, column, name);
        }
    }
}

/// The figures of January 2025 aren't those of January 2026, whatever year the slide is renamed to.
static bool isOtherTime(const QString &old, const QString &name)
{
    // Either a year from 1900 to 2099 somewhere in the text, or nothing but digits and signs. "Jan
    // 2025" to "Jan 2026" is another time, as both are "Jan " without digits. "Town 2025" to "City
    // 2025" isn't, and neither is "Q1" to "Q2", which has no year.
    static const QRegularExpression time(QStringLiteral("(19|20)\\d\\d|^[\\d\\W]+$")), digits(QStringLiteral("\\d"));
    return old != name && old.contains(time) && QString(old).remove(digits) == QString(name).remove(digits);
}

int renameData(Node &root, Workbook *book, const std::function<QString(const QString &)> &newText)
{
    bool isAxis = false;
    // `isAxis` is read at the time of the call: the loop at the end switches it on for categories.
    // Names of series may change their year, those on the axis may not.
    const std::function<QString(const QString &)> newName = [&](const QString &old) {
        const QString name = newText(old);
        return isAxis && isOtherTime(old, name) ? QString() : name;
    };
    // The key is the formula with the path inside its cache and the old text. Series that share
    // their categories thus get the same answer, `newText` is asked once, and the change counts
    // once.
    QHash<QString, QString> known; // by their place: series share their categories
    std::vector<Range> named;
    int count = 0;
    const std::function<void(Node &, QString, bool)> rename = [&](Node &node, QString place, bool areNumbers) {
        const bool begin = node.is("c:numRef") || node.is("c:numLit");
        const Node *format = begin ? node.find(node.is("c:numRef") ? "c:numCache/c:formatCode" : "c:formatCode") : nullptr;
        // Dates and amounts are stored as bare numbers, such as days, and a new text for them
        // would be nonsense. The format gives them away.
        if (begin && !isPlainNumber(format ? format->text() : QString()))
            return;
        if (node.is("c:v")) {
            place += QLatin1Char('\n') + node.text(); // some files name one cell for several series
            if (!known.contains(place)) {
                QString name = newName(node.text());
                bool isNumber = true;
                if (areNumbers)
                    name.toDouble(&isNumber);
                // A cache of numbers takes nothing that can't be read as one; the old value then
                // stays.
                if (!isNumber) // there is no room for words
                    name = QString();
                known.insert(place, name.isNull() ? node.text() : name);
                count += known.value(place) != node.text();
            }
            return node.setText(known.value(place));
        }
        // From here down the place is the formula instead of the series, which is what makes
        // shared cells recognizable. The cells in the workbook are renamed at the same time, once
        // for each formula.
        if (const Node *formula = node.find("c:f")) {
            place = formula->text();
            if (book && !known.contains(place)) {
                known.insert(place, {});
                renameCells(*book, place, newName);
                const std::vector<Range> cells = Range::parseAll(place);
                named.insert(named.end(), cells.begin(), cells.end());
            }
        }
        for (size_t i = 0; i < node.children().size(); ++i)
            rename(*node.children()[i], place + QLatin1Char('/') + QString::number(i), areNumbers || begin);
    };
    for (Node *series : seriesOf(root)) {
        for (const char *names : { "c:tx", "c:cat" }) {
            isAxis = !strcmp(names, "c:cat");
            if (Node *data = series->find(names))
                rename(*data, series->value("c:idx") + QLatin1String(names), false);
        }
    }
    // What else stands in the sheets is seen by whoever edits the data.
    return count + (book ? book->changeTexts(named, newText) : 0);
}

static int levelsAbove(const Source &source)
{
    // The deepest series decides, so that all find room for their groups in the same columns. The
    // cap keeps odd files from asking for any number of them.
    constexpr size_t Most = 100;
    size_t levels = 0;
    for (const Group &group : source.groups) {
        for (const Series &series : group.series)
            levels = std::max(levels, std::min(series.outerLevels.size(), Most));
    }
    return int(levels);
}

/// What its error bars and labels have from cells that aren't there gets new ones, or they would take what stands there now.
static void moveBeside(Node &series, Workbook &book, int *column)
{
    const QString sheet = book.sheetNames().first();
    const auto copy = [&](const Node *cache, bool areNumbers) {
        // The cells follow the points of the cache: point 0 goes to row 1, below the names, and
        // the range grows to the last point. Points that are missing leave their cells empty, and
        // numbers of points too large for a sheet are clamped to its last row.
        Range cells { sheet, 1, *column, 1, *column };
        for (const Node *point : cache ? cache->all("c:pt") : std::vector<Node *>()) {
            const int row = std::clamp(point->attribute("idx").toInt(), 0, Workbook::MostRows - 2) + 1;
            const QString text = point->find("c:v") ? point->find("c:v")->text() : QString();
            bool isNumber = false;
            const double number = areNumbers ? text.toDouble(&isNumber) : 0; // labels may say "007"
            isNumber ? book.set(sheet, row, *column, number) : book.set(sheet, row, *column, text);
            cells.bottom = std::max(cells.bottom, row);
        }
        return cells;
    };
    for (Node *bars : series.all("c:errBars")) {
        for (const char *side : { "c:plus", "c:minus" }) {
            Node *data = bars->find(side);
            // Each side gets a column of its own. Fixed lengths and literal numbers have no cache
            // of cells and don't need one.
            if (const Node *cache = data ? data->find("c:numRef/c:numCache") : nullptr) {
                takeOver(*data, book, { copy(cache, true) }, true);
                ++*column;
            }
        }
    }
    const Node *extension = extensionOf(series, kDataExtension);
    if (const Node *cache = extension ? extension->find("c15:datalabelsRange/c15:dlblRangeCache") : nullptr)
        setLabelCells(series, book, copy(cache, false)), ++*column;
}

// Builds a sheet from what the chart remembers and leads its formulas there. The names of series
// are in row 0 and their points from row 1 on. From left to right stand the outer groups of names,
// the first list of categories, one column for each series, and behind all of them what belongs to
// error bars and labels.
Workbook makeWorkbook(Node &root)
{
    Workbook book;
    const QString sheet = book.sheetNames().first();
    const Source source = read(root.toMarkup());
    const int levels = levelsAbove(source); // columns with groups of categories, the outermost first
    int column = levels + 1;
    std::vector<std::pair<int, QStringList>> lists; // names of categories, or where points lie, with their columns
    const auto columnOf = [&](const QStringList &names, const QString &format, bool areNumbers) {
        // Two lists share a column if they agree as far as the shorter one goes: "A, B" and "A, B,
        // C" do, and the longer one adds its third cell. The first list goes right behind the
        // outer groups, others take the next free column.
        const auto fits = [&names](const auto &list) { return std::equal(names.begin(), names.begin() + std::min(names.size(), list.second.size()), list.second.begin()); };
        const auto found = std::find_if(lists.begin(), lists.end(), fits);
        auto &[where, known] = found != lists.end() ? *found : lists.emplace_back(lists.empty() ? levels : column++, QStringList());
        for (int i = known.size(); i < names.size(); ++i) {
            bool isNumber = areNumbers || !format.isEmpty();
            // A text that can't be read as a number is written as text, even where numbers are
            // expected.
            const double number = isNumber ? names[i].toDouble(&isNumber) : 0;
            if (!format.isEmpty())
                book.setFormat({ sheet, i + 1, where, i + 1, where }, format);
            if (isNumber)
                book.set(sheet, i + 1, where, number);
            else if (!names[i].isEmpty())
                book.set(sheet, i + 1, where, names[i]);
        }
        known += names.mid(known.size());
        return where;
    };
    const auto cells = [&](int where, size_t count) { return Range { sheet, 1, where, int(std::max<size_t>(1, count)), where }; };
    const std::vector<Node *> all = seriesOf(root); // some charts have thousands
    QHash<int, Node *> known;
    // Goes backwards, so that of several series with the same index the first one is what the
    // table ends up with.
    for (auto series = all.rbegin(); series != all.rend(); ++series)
        known.insert(int((*series)->number("c:idx", -1)), *series);
    for (const Group &group : source.groups) {
        for (const Series &from : group.series) {
            Node *series = known.contains(from.index) ? known.value(from.index) : findSeries(root, from.index);
            if (!series)
                continue;
            const bool numbers = group.kind == Group::Scatter || group.kind == Group::Bubbles;
            const int names = columnOf(from.categories, from.categoryFormat, numbers);
            // A single one's name would become the chart's title.
            if (!from.name.isEmpty() || all.size() > 1) {
                book.set(sheet, 0, column, from.name.isEmpty() ? words("Series %1").arg(column - levels) : from.name);
                takeOver(*series->make("c:tx"), book, { Range { sheet, 0, column, 0, column } }, false);
            }
            // Values that are no numbers leave their cells empty, and these still get their
            // format. The column moves on after each list, so that sizes of bubbles land beside
            // their values.
            const auto write = [&](const std::vector<double> &values) {
                for (size_t i = 0; i < values.size(); ++i) {
                    book.setFormat({ sheet, int(i) + 1, column, int(i) + 1, column }, from.formatAt(int(i)));
                    if (!std::isnan(values[i]))
                        book.set(sheet, int(i) + 1, column, values[i]);
                }
                return cells(column++, values.size());
            };
            takeOver(*series->make(numbers ? "c:yVal" : "c:val"), book, { write(from.values) }, true);
            Range categories = cells(names, from.values.size());
            // Outer groups stand to the left of the first list alone, the closest one next to it:
            // with two levels the names are in column 2, level 0 is in 1 and level 1 in 0. The
            // range grows to the left with each of them.
            for (int level = 0; names == levels && level < int(from.outerLevels.size()) && categories.rows() > 1; ++level) {
                categories.left = names - level - 1;
                for (int i = 0; i < from.outerLevels[size_t(level)].size(); ++i) {
                    if (const QString &group = from.outerLevels[size_t(level)][i]; !group.isEmpty())
                        book.set(sheet, i + 1, categories.left, group);
                }
            }
            takeOver(*series->make(numbers ? "c:xVal" : "c:cat"), book, { categories }, false);
            if (group.kind == Group::Bubbles)
                takeOver(*series->make("c:bubbleSize"), book, { write(from.sizes) }, true);
        }
    }
    // Only now, when `column` lies behind all values and names. Otherwise these cells would stand
    // between the series and break up the table.
    for (Node *series : all)
        moveBeside(*series, book, &column);
    return book;
}

// ------------------------------------------------------------------------------------------------------------ new charts

static void fillWithExamples(Workbook &book, ChartType type)
{
    const QString sheet = book.sheetNames().first();
    const auto row = [&](int line, const QString &name, std::initializer_list<double> values) {
        int column = 1;
        book.set(sheet, line, 0, name);
        for (const double value : values)
            book.set(sheet, line, column++, value);
    };
    const auto head = [&](const QStringList &names) {
        for (int i = 0; i < names.size(); ++i) {
            if (!names[i].isEmpty())
                book.set(sheet, 0, i, names[i]);
        }
    };
    const auto series = [](int number) { return words("Series %1").arg(number); };
    const auto category = [](int number) { return words("Category %1").arg(number); };
    switch (familyOf(type)) {
    case ScatterFamily:
    case BubbleFamily: {
        const bool hasSizes = familyOf(type) == BubbleFamily;
        head({ words("X Values"), words("Y Values"), hasSizes ? words("Size") : QString() });
        static constexpr double points[][3] = { { 1, 2.1, 6 }, { 2.2, 3.4, 9 }, { 3.1, 2.6, 4 }, { 4.3, 4.8, 12 } };
        // The third number is the size, which scattered points leave out.
        for (int i = 0; i < 4; ++i) {
            for (int k = 0; k < (hasSizes ? 3 : 2); ++k)
                book.set(sheet, i + 1, k, points[i][k]);
        }
        return;
    }
    case StockFamily: {
        // The columns come in the order that shareOf and typeOf count on: volume, open, high, low,
        // close, with the first two only for the kinds that have them.
        const bool hasVolume = type == 0x50002 || type == 0x50003, hasOpen = type == 0x50001 || type == 0x50003;
        QStringList names { QString() };
        if (hasVolume)
            names.append(words("Volume"));
        if (hasOpen)
            names.append(words("Open"));
        head(names << words("High") << words("Low") << words("Close"));
        static constexpr double days[][5] = { { 70, 44, 55, 31, 40 }, { 120, 40, 57, 34, 52 }, { 90, 52, 58, 37, 41 }, { 110, 41, 49, 30, 46 }, { 80, 46, 56, 38, 53 } };
        for (int i = 0; i < 5; ++i) {
            int column = 0;
            book.set(sheet, i + 1, column++, words("Day %1").arg(i + 1));
            // Place 0 is the volume and place 1 the opening price. A chart with a volume but no
            // opening price takes 0, 2, 3 and 4.
            for (int k = hasVolume ? 0 : 1; k < 5; ++k) {
                if (k != 1 || hasOpen)
                    book.set(sheet, i + 1, column++, days[i][k]);
            }
        }
        return;
    }
    case PieFamily:
    case DoughnutFamily:
    case OfPieFamily:
    case Pie3DFamily:
        head({ QString(), words("Shares") });
        // One series whose values add up to 100, so each number is also its share in percent.
        row(1, category(1), { 46 });
        row(2, category(2), { 27 });
        row(3, category(3), { 18 });
        row(4, category(4), { 9 });
        return;
    default:
        head({ QString(), series(1), series(2), series(3) });
        row(1, category(1), { 3.2, 2.1, 4.4 });
        row(2, category(2), { 4.1, 2.8, 3.6 });
        row(3, category(3), { 2.7, 3.9, 5.2 });
        row(4, category(4), { 4.8, 4.2, 3.1 });
    }
}

std::unique_ptr<Node> newChart(ChartType type, Workbook &book)
{
    std::unique_ptr<Node> root = Node::parse("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\"/>");
    root->set("c:date1904", false);
    root->set("c:roundedCorners", false);
    Node *chart = root->make("c:chart");
    chart->set("c:autoTitleDeleted", false);
    plotOf(*root)->make("c:layout");
    chart->set("c:plotVisOnly", true);
    chart->set("c:dispBlanksAs", "gap");
    fillWithExamples(book, type);
    // The type comes before the data: setSource asks it whether the first column holds names or x
    // values and whether there are sizes.
    changeType(*root, type);
    setSource(*root, book, { book.sheetNames().first(), 0, 0, book.rowCount() - 1, book.columnCount() - 1 }, true);
    // What each series is, in a combined type, shows only now that they are there.
    changeType(*root, type);
    applyPalette(*root, 1);
    setTitle(*chart, QLatin1String(""));
    // A single series is explained by its title; slices need the legend even then.
    setLegend(*root, seriesOf(*root).size() > 1 || isVaried(*groupsOf(*root).front()) ? 'b' : 0);
    setFill(*root, "<a:noFill/>");
    setLine(*root, "<a:ln><a:noFill/></a:ln>");
    // Sizes are in hundredths of a point: 12 for all text and, set afterwards so that it holds, 18
    // for the title.
    for (Node *format : runFormats(*root)) {
        format->setAttribute("sz", "1200");
        replaceFill(*format, kSoftText);
    }
    for (Node *format : runFormats(*chart->make("c:title"))) {
        format->setAttribute("sz", "1800");
        format->setAttribute("b", "0");
    }
    return root;
}

bool holdsExamples(const Node &root, const Workbook &book)
{
    // The examples are written once more for the type the chart has now, and compared cell by
    // cell. So it is false after any edit, and also after a change to a type with other examples,
    // such as from columns to a pie.
    Workbook fresh;
    fillWithExamples(fresh, typeOf(root));
    const int rows = fresh.rowCount(), columns = fresh.columnCount();
    if (book.rowCount() != rows || book.columnCount() != columns)
        return false;
    // One counter for the whole table: with four columns, 6 is row 1 and column 2.
    for (int i = 0; i < rows * columns; ++i) {
        const Cell &own = book.cell(i / columns, i % columns), &example = fresh.cell(i / columns, i % columns);
        if (own.kind != example.kind || own.number != example.number || own.text != example.text)
            return false;
    }
    return true;
}

}
