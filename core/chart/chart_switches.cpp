/*
 * Translates the numbers that scripts and buttons use for chart elements into edits of the chart's
 * node tree, and reads the tree back into such numbers. A table finds the kind a number belongs
 * to; its distance from the first number of that kind then indexes a list of names, serves as bits
 * or acts as a plain switch. Writing and reading share the table and the lists, so a change to one
 * shifts both. Ready layouts come from a text file that is parsed once, and they are applied
 * through the same setters. Otherwise nothing is kept between calls.
 */
#include "core/chart/chart_switches.h"

#include "core/chart/chart_rules.h"
#include "core/runtime/dirs.h"

#include <QFile>
#include <QMap>

namespace chart {

// ------------------------------------------------------------------------------------------------------ numbered elements

namespace {

// Indexed by the number less 200: 202 gives "ctr" and 210 gives "bestFit". Applying, reading back
// and the check for a place all count into it, so the order is fixed.
constexpr const char *kLabelPlaces[] = { "none", "", "ctr", "inEnd", "inBase", "outEnd", "l", "r", "t", "b", "bestFit" };
// Indexed by the number less 100. 'r' and 'l' stand twice because the later pair lies over the
// plot: 101 and 105 are both on the right, but only 105 overlays.
constexpr char kLegendSides[] = { 0, 'r', 't', 'l', 'b', 'r', 'l' };
constexpr int FirstOverlaid = 5; // of the sides
constexpr const char *kErrors[] = { "", "stdErr", "percentage", "stdDev" };
// "linear" stands twice: 601 is the plain line, 603 the one that applyElement also draws forward.
// Reading back finds the first match, so both are told as 601.
constexpr const char *kTrends[] = { "", "linear", "exp", "linear", "movingAvg" };
// The values equal the distance from 800, so applyElement can hand its offset straight to
// setLines. 0 means no lines at all.
enum Lines { DropLine = 1, HighLowLine = 2, SeriesLine = 3, DropAndHighLow = 4 };

enum What { ChartTitle, LegendAt, LabelsAt, Callouts, TitleOfAxis, Grid, AxisItself, Table, Trend, Errors, ExtraLinesOf, UpDownBars };

/// Numbers of one kind follow each other. The first one mostly stands for none.
struct Kind {
    // Both ends belong to the range. Its length has to fit the list that the offset indexes: 200
    // to 210 needs eleven label places.
    int first, last;
    What what;
    // Matters for titles of axes, gridlines and the axes themselves; the other kinds keep the
    // defaults and don't look at the axis.
    AxisKind axis = CategoryAxis;
    bool secondary = false;
};
// Ranges must not overlap, as the first match wins. Gridlines take four numbers per axis because
// their offset is two bits: 330 lies 2 after 328, so it means major lines alone.
constexpr Kind kKinds[] = { { 0, 2, ChartTitle }, { 100, 106, LegendAt }, { 200, 210, LabelsAt }, { 211, 211, Callouts },
    { 300, 301, TitleOfAxis, CategoryAxis }, { 306, 307, TitleOfAxis, ValueAxis }, { 312, 313, TitleOfAxis, CategoryAxis, true },
    { 318, 319, TitleOfAxis, ValueAxis, true }, { 328, 331, Grid, ValueAxis }, { 332, 335, Grid, CategoryAxis }, { 336, 339, Grid, ValueAxis, true },
    { 340, 343, Grid, CategoryAxis, true }, { 348, 349, AxisItself, CategoryAxis }, { 352, 353, AxisItself, ValueAxis },
    { 358, 359, AxisItself, CategoryAxis, true }, { 362, 363, AxisItself, ValueAxis, true }, { 500, 502, Table }, { 600, 604, Trend }, { 700, 703, Errors },
    { 800, 804, ExtraLinesOf }, { 900, 901, UpDownBars } };

const Kind *kindOfElement(int element)
{
    const auto found = std::find_if(std::begin(kKinds), std::end(kKinds), [element](const Kind &kind) { return element >= kind.first && element <= kind.last; });
    // Points into the constant table, so nobody owns or frees it. Null covers both foreign and
    // unknown numbers; applyElement asks isForeign to tell them apart.
    return found == std::end(kKinds) ? nullptr : &*found;
}

/// Known, but nothing that this program could show.
bool isForeign(int element)
{
    // Decides only which error comes back: 303 lies in a range here and gives E_FAIL, while 299 is
    // in neither table and gives E_INVALIDARG.
    constexpr int ranges[][2] = { { 302, 305 }, { 308, 311 }, { 314, 317 }, { 320, 327 }, { 344, 347 }, { 350, 351 }, { 354, 357 }, { 360, 361 }, { 364, 379 },
        { 1000, 1001 }, { 1100, 1101 }, { 1200, 1201 } };
    return std::any_of(std::begin(ranges), std::end(ranges), [element](const int (&range)[2]) { return element >= range[0] && element <= range[1]; });
}

bool takesLines(const Node &group, const QByteArray &name)
{
    // The ending "tacked" catches both "stacked" and "percentStacked".
    if (name == "c:serLines") // side by side, a column has no neighbour of its own series
        return group.is("c:ofPieChart") || (group.is("c:barChart") && group.value("c:grouping").endsWith(QLatin1String("tacked")));
    // High-low lines and up-down bars need a line or stock group; areas take drop lines and
    // nothing else from this set.
    return group.is("c:lineChart") || group.is("c:stockChart") || (group.is("c:areaChart") && name == "c:dropLines");
}

// Writes all three sorts each time, so choosing one takes the others away. With 4, drop and
// high-low lines appear together and series lines go.
void setLines(Node &root, int which)
{
    showLines(root, "c:dropLines", which == DropLine || which == DropAndHighLow);
    showLines(root, "c:hiLowLines", which == HighLowLine || which == DropAndHighLow);
    showLines(root, "c:serLines", which == SeriesLine);
}

// The first series with visible labels answers for the chart when index is negative. Labels that
// exist but are deleted, or show none of value, percent, category and series name, count as
// absent.
const Node *shownLabels(const Node &root, int index)
{
    for (const Node *series : seriesOf(root)) {
        const Node *labels = index < 0 || int(series->number("c:idx")) == index ? series->find("c:dLbls") : nullptr;
        const bool shows = labels && !labels->flag("c:delete")
            && (labels->flag("c:showVal") || labels->flag("c:showPercent") || labels->flag("c:showCatName") || labels->flag("c:showSerName"));
        if (shows)
            return labels;
    }
    return nullptr;
}

// A negative point means the labels of the whole series, otherwise a single point gets its own.
void setLabelsOf(Node &root, int series, int point, const QByteArray &position)
{
    if (point < 0)
        setLabels(root, series, position);
    else
        setLabel(root, series, point, position);
}

/// Names and values in boxes that point at what they tell about.
void setCallout(Node &root, int index, int point)
{
    // Labels are set up in the ordinary way first; the loop then adds words, box and form to them.
    setLabelsOf(root, index, point, "");
    for (const Node *series : seriesOf(root)) {
        if (index >= 0 && int(series->number("c:idx")) != index)
            continue;
        // Named by the series' own c:idx and not by index, since a negative index lets the loop
        // pass through all series.
        Node &labels = *elementOf(root, { Part::Labels, int(series->number("c:idx")), point }, true);
        labels.set("c:showCatName", true);
        labels.set("c:showVal", true);
        setFill(labels, "<a:solidFill><a:schemeClr val=\"bg1\"/></a:solidFill>");
        // The width is in EMUs, 12700 to a point, so 9525 is 0.75 points. Half the luminance plus
        // a half turns black text colour into mid grey, and the scheme colours let the box follow
        // the theme.
        setLine(labels, "<a:ln w=\"9525\"><a:solidFill><a:schemeClr val=\"tx1\"><a:lumMod val=\"50000\"/><a:lumOff val=\"50000\"/></a:schemeClr></a:solidFill></a:ln>");
        setLabelForm(labels, "wedgeRectCallout");
    }
}

}

// In a chart of several groups one that can have the lines is enough; showLines then skips those
// that can't.
bool canShowLines(const Node &root, const char *name)
{
    const std::vector<Node *> groups = groupsOf(root);
    return std::any_of(groups.begin(), groups.end(), [name](const Node *group) { return takesLines(*group, name); });
}

bool showsLines(const Node &root, const char *name)
{
    const std::vector<Node *> groups = groupsOf(root);
    return std::any_of(groups.begin(), groups.end(), [name](const Node *group) { return group->find(name); });
}

void showLines(Node &root, const char *name, bool show)
{
    for (Node *group : groupsOf(root)) {
        // Removed in each group first, even when it is to be shown, so a second call starts afresh
        // and looks that somebody gave the old lines are lost.
        group->remove(name);
        Node *lines = show && takesLines(*group, name) ? group->make(name) : nullptr;
        // Drop, high-low and series lines are done once their element exists. Up-down bars go on,
        // as they need a gap and both sorts of bars inside.
        if (!lines || !lines->is("c:upDownBars"))
            continue;
        lines->set("c:gapWidth", 150);
        lines->make("c:upBars");
        lines->make("c:downBars");
    }
}

// With a title or an axis selected the answer is -1, so an element for series then goes to all of
// them.
int seriesMeantBy(const PartRef &selected)
{
    const bool isSeries = selected.part == Part::Series || selected.part == Part::ErrorBars || selected.part == Part::Labels || selected.part == Part::Trendline;
    return isSeries ? selected.series : -1;
}

/// Negative: all of the series.
static int pointMeantBy(const PartRef &selected)
{
    // Selected error bars or trend lines name a series but no point here, so labels go to that
    // whole series.
    return selected.part == Part::Series || selected.part == Part::Labels ? selected.point : -1;
}

HRESULT applyElement(Node &root, int element, const PartRef &selected)
{
    const Kind *kind = kindOfElement(element);
    if (!kind)
        return isForeign(element) ? E_FAIL : E_INVALIDARG;
    // Counts from 0 within the kind: 105 is 5 after 100, which picks 'r' from the legend sides
    // and, being at least FirstOverlaid, lays it over the plot.
    const int which = element - kind->first;
    const int series = seriesMeantBy(selected);
    Node &chart = *root.make("c:chart");
    // May be null, for instance in a pie, so the cases that use it check first.
    Node *axis = axisOf(root, kind->axis, kind->secondary);
    switch (kind->what) {
    case ChartTitle:
        setTitle(chart, which ? QString(QLatin1String("")) : QString());
        if (Node *title = chart.find("c:title")) {
            title->set("c:overlay", which == 1);
            title->remove("c:layout"); // it may have been moved away
        }
        break;
    case LegendAt: setLegend(root, kLegendSides[which], which >= FirstOverlaid); break;
    case LabelsAt: setLabelsOf(root, series, pointMeantBy(selected), kLabelPlaces[which]); break;
    case Callouts: setCallout(root, series, pointMeantBy(selected)); break;
    case TitleOfAxis:
        // Acts only when the title's presence differs from what is wanted. Asking for a title that
        // is already there thus keeps its words.
        if (axis && bool(axis->find("c:title")) != bool(which))
            setTitle(*axis, which ? QString(QLatin1String("")) : QString());
        break;
    case Grid:
        if (axis) {
            // Bit 1 is for minor lines, bit 2 for major ones. Both are written each time, so 329
            // leaves minor lines alone and takes major ones away.
            setGridlinesShown(*axis, "c:minorGridlines", which & 1);
            setGridlinesShown(*axis, "c:majorGridlines", which & 2);
        }
        break;
    case AxisItself: setAxisShown(root, kind->axis, kind->secondary, which); break;
    // 500 takes the table away, 501 shows it without the signs of the series, 502 with them.
    case Table: setDataTableShown(root, which, which == 2); break;
    case Trend: {
        if (!which)
            addTrendline(root, series, "");
        const std::vector<Node *> all = which ? setTrendlines(root, series, kTrends[which]) : std::vector<Node *>();
        for (Node *line : all) {
            // Only 603 comes here with 3; its line runs two units beyond the data.
            if (which == 3)
                line->set("c:forward", 2);
        }
        // Fails when no series got a trend line. 600 asks for none, so it succeeds whatever is
        // there.
        return !which || !all.empty() ? S_OK : E_FAIL;
    }
    // The amount is 5 for percentages (702) and 1 for the standard error and standard deviation.
    case Errors: setErrorBars(root, series, kErrors[which], which == 2 ? 5 : 1); break;
    case ExtraLinesOf: setLines(root, which); break;
    case UpDownBars: showLines(root, "c:upDownBars", which); break;
    }
    return S_OK;
}

PartRef titleBy(const Node &root, int element)
{
    const Kind *kind = kindOfElement(element);
    const Node *axis = kind && kind->what == TitleOfAxis ? axisOf(root, kind->axis, kind->secondary) : nullptr;
    // An axis is told by its c:axId, so the reference fits this very axis even where a chart has
    // several of a kind. Without a title the result names no part.
    if (axis && axis->find("c:title"))
        return { Part::AxisTitle, -1, -1, int64_t(axis->number("c:axId")) };
    return { kind && kind->what == ChartTitle && root.find("c:chart/c:title") ? Part::Title : Part::None };
}

bool hasPlaceForLabels(const Node &root, int element, const PartRef &selected)
{
    // 200 takes labels away and needs no place, so it passes before any series is looked at.
    constexpr int Shown = 201, LastPlace = 210, AfterLabels = 300;
    if (element < Shown || element >= AfterLabels)
        return true;
    const int meant = seriesMeantBy(selected);
    const std::vector<Node *> all = seriesOf(root);
    return std::any_of(all.begin(), all.end(), [&](const Node *series) {
        const Node &group = *groupOf(root, series);
        // 202 to 210 ask for their exact place: 202 gives index 2, "ctr". 201 and the callouts at
        // 211 leave the place open and only ask whether the group takes labels in its series.
        return (meant < 0 || int(series->number("c:idx")) == meant)
            && (element > Shown && element <= LastPlace ? allowsLabelAt(group, QLatin1String(kLabelPlaces[element - Shown + 1])) : allowsInSeries(group.name(), "c:dLbls"));
    });
}

int elementNow(const Node &root, int element)
{
    const Kind *kind = kindOfElement(element);
    if (!kind)
        return -1;
    const Node *axis = axisOf(root, kind->axis, kind->secondary);
    // Starts at 1, as entry 0 is for "none", which the callers tell themselves. A name missing
    // from the list, such as a "poly" trend line, gives -1.
    const auto place = [kind](const auto &names, const QString &name) {
        for (int i = 1; i <= kind->last - kind->first; ++i) {
            if (name == QLatin1String(names[i]))
                return kind->first + i;
        }
        return -1;
    };
    // The first series that has the element speaks for the chart. A null string means that no
    // series has it, which callers turn into the first number of the kind.
    const auto said = [&](const char *element, const char *path) {
        for (const Node *series : seriesOf(root)) {
            if (const Node *own = series->find(element))
                return own->value(path);
        }
        return QString();
    };
    switch (kind->what) {
    case ChartTitle: {
        const Node *title = root.find("c:chart/c:title");
        return !title ? 0 : title->flag("c:overlay") ? 1 : 2;
    }
    case LegendAt: {
        const Node *legend = root.find("c:chart/c:legend");
        const QString side = legend ? legend->value("c:legendPos", QStringLiteral("r")) : QString();
        // The search starts in the half of the list that fits the overlay: a legend at 'l' is
        // found at 3, thus 103, or at 6, thus 106, when it overlays. An overlaid legend at the top
        // has no number and gives -1.
        const int from = legend && legend->flag("c:overlay") ? FirstOverlaid : 1;
        for (int i = from; legend && i < int(std::size(kLegendSides)); ++i) {
            if (side == QLatin1Char(kLegendSides[i]))
                return kind->first + i;
        }
        return legend ? -1 : kind->first;
    }
    case LabelsAt: {
        const Node *labels = shownLabels(root, -1);
        return labels ? place(kLabelPlaces, labels->value("c:dLblPos", QLatin1String(""))) : kind->first;
    }
    case Callouts: return -1;
    case TitleOfAxis: return kind->first + (axis && axis->find("c:title"));
    // The reverse of the bits in applyElement: minor adds 1 and major adds 2, so both on the value
    // axis give 331.
    case Grid: return kind->first + (axis && axis->find("c:minorGridlines")) + 2 * (axis && axis->find("c:majorGridlines"));
    // The file says whether an axis is deleted, the number whether it is shown, hence the
    // negation.
    case AxisItself: return kind->first + (axis && !axis->flag("c:delete"));
    case Table: {
        const Node *table = root.find("c:chart/c:plotArea/c:dTable");
        return kind->first + (!table ? 0 : table->flag("c:showKeys") ? 2 : 1);
    }
    case Trend: {
        const QString type = said("c:trendline", "c:trendlineType");
        return type.isNull() ? kind->first : place(kTrends, type);
    }
    case Errors: {
        const QString type = said("c:errBars", "c:errValType");
        return type.isNull() ? kind->first : place(kErrors, type);
    }
    case ExtraLinesOf: {
        const bool drop = showsLines(root, "c:dropLines"), highLow = showsLines(root, "c:hiLowLines");
        // The pair is tested first, or drop lines alone would hide it. Series lines are told only
        // when neither of the others is there.
        return kind->first + (drop && highLow ? DropAndHighLow : drop ? DropLine : highLow ? HighLowLine : showsLines(root, "c:serLines") ? SeriesLine : 0);
    }
    case UpDownBars: return kind->first + showsLines(root, "c:upDownBars");
    }
    return -1;
}

// --------------------------------------------------------------------------------------------------------------- layouts

namespace {

using Choices = QMap<QString, QString>; ///< "legend": "b"; words without a value have an empty one

const QMap<QString, std::vector<Choices>> &allLayouts()
{
    // Filled at the first call and kept while the program runs, so later changes to the file
    // aren't seen.
    static const QMap<QString, std::vector<Choices>> all = [] {
        QMap<QString, std::vector<Choices>> layouts;
        QFile file(zrt::i18n::requireFile(QStringLiteral("charts/layouts.txt")));
        // Without the file the map stays empty for good: layoutCount then gives 0 and applyLayout
        // changes nothing.
        if (!file.open(QIODevice::ReadOnly))
            return layouts;
        for (const QString &line : QString::fromUtf8(file.readAll()).split(QLatin1Char('\n'), Qt::SkipEmptyParts)) {
            if (line.startsWith(QLatin1Char('#')))
                continue;
            Choices choices;
            // A line such as "line: title legend=b" gives the family "line" with "title" and
            // "legend", the latter valued "b". Order of words doesn't matter, and a repeated word
            // keeps its last value.
            for (const QString &word : line.section(QLatin1Char(':'), 1).split(QLatin1Char(' '), Qt::SkipEmptyParts))
                choices.insert(word.section(QLatin1Char('='), 0, 0), word.section(QLatin1Char('='), 1));
            // The position among the lines of a family is the layout's number, so moving lines in
            // the file renumbers layouts.
            layouts[line.section(QLatin1Char(':'), 0, 0)].push_back(choices);
        }
        return layouts;
    }();
    return all;
}

const std::vector<Choices> &layoutsOf(const Node &root)
{
    static const std::vector<Choices> none;
    const std::vector<Node *> groups = groupsOf(root);
    // Only the first group decides, so columns combined with lines get the layouts of whichever
    // group comes first.
    const QByteArray name = groups.empty() ? QByteArray() : groups.front()->name();
    constexpr struct {
        const char *part, *family;
    } families[] = { { "ofPie", "ofpie" }, { "pie", "pie" }, { "doughnut", "doughnut" }, { "line", "line" }, { "area", "area" }, { "surface", "area" },
        { "scatter", "scatter" }, { "bubble", "scatter" }, { "stock", "stock" }, { "radar", "radar" } };
    // Stands for bar charts, which the list doesn't name; any match below replaces it.
    QString family = !groups.empty() && groups.front()->value("c:barDir") == QLatin1String("bar") ? QStringLiteral("bar") : QStringLiteral("column");
    for (const auto &each : families) {
        // Skips "c:" and compares beginnings, so "line" also covers "c:line3DChart".
        if (name.mid(2).startsWith(each.part)) {
            family = QLatin1String(each.family);
            break;
        }
    }
    const auto found = allLayouts().constFind(family);
    return found == allLayouts().constEnd() ? none : *found;
}

}

int layoutCount(const Node &root)
{
    // Layout 0 is what new charts have and isn't counted: eight lines make seven layouts. No lines
    // would make -1, which becomes 0.
    return std::max(0, int(layoutsOf(root).size()) - 1);
}

void applyLayout(Node &root, int number)
{
    const std::vector<Choices> &layouts = layoutsOf(root);
    if (number < 0 || layouts.empty())
        return;
    // Scripts know more layouts than some families have.
    const int last = int(layouts.size()) - 1;
    // Numbers beyond the end start again at 1, passing over 0: with a last layout of 7, number 8
    // gives 1 and 9 gives 2.
    const Choices &choices = layouts[size_t(number > last ? (number - 1) % last + 1 : number)];
    const auto has = [&](const char *word) { return choices.contains(QLatin1String(word)); };
    const auto value = [&](const char *word) { return choices.value(QLatin1String(word)); };
    applyElement(root, has("title") ? 2 : 0);
    // The first letter of the value is the side, so "legend=b" puts it at the bottom. A layout's
    // legend never overlays.
    setLegend(root, has("legend") ? value("legend").at(0).toLatin1() : 0);
    setLabels(root, -1, has("labels") ? value("labels").toLatin1() : QByteArray("none"));
    // Labels without "show" tell values only; "show=category,percent" replaces that instead of
    // adding to it.
    const QStringList shown = has("show") ? value("show").split(QLatin1Char(',')) : QStringList { QStringLiteral("value") };
    // Has to follow setLabels, as it overrules what that chose to show. All four flags are
    // written, so none is left from before.
    for (Node *series : has("labels") ? seriesOf(root) : std::vector<Node *>()) {
        Node *labels = series->make("c:dLbls");
        for (const auto &[word, path] : { std::pair { "value", "c:showVal" }, { "percent", "c:showPercent" }, { "category", "c:showCatName" }, { "series", "c:showSerName" } })
            labels->set(path, shown.contains(QLatin1String(word)));
    }
    setDataTableShown(root, has("table"), true);
    setLines(root, value("lines") == QLatin1String("drop") ? DropLine : value("lines") == QLatin1String("highlow") ? HighLowLine : 0);
    showLines(root, "c:upDownBars", has("bars"));
    // Without the word, trend lines that are already there stay, unlike titles, legend and table.
    if (has("trend"))
        applyElement(root, 601);
    for (Node *group : groupsOf(root)) {
        if (has("gap") && allows(root, *group, "c:gapWidth"))
            group->set("c:gapWidth", value("gap").toInt());
    }
    const QString names = value("names");
    // Reaches primary axes only; secondary ones keep their titles and lines.
    for (const AxisKind kind : { CategoryAxis, ValueAxis }) {
        Node *axis = axisOf(root, kind);
        if (!axis)
            continue;
        const bool isNamed = names == QLatin1String("both") || names == QLatin1String(kind == ValueAxis ? "value" : "category");
        if (isNamed != bool(axis->find("c:title")))
            setTitle(*axis, isNamed ? QString(QLatin1String("")) : QString());
        // The value axis listens to "grid", the category axis to "upgrid". Minor lines are for the
        // value axis alone, so the category axis loses any it had.
        setGridlinesShown(*axis, "c:majorGridlines", has(kind == ValueAxis ? "grid" : "upgrid"));
        setGridlinesShown(*axis, "c:minorGridlines", kind == ValueAxis && has("minorgrid"));
        // Without "hidden" a value axis that was deleted comes back. A category axis is left as it
        // is.
        if (kind == ValueAxis)
            axis->set("c:delete", has("hidden"));
    }
}

}
