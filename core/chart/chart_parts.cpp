/*
 * Translates between a part of a chart, as PartRef names it, and the markup that holds it: finds
 * or makes its node, removes it, and names it in words or short codes. kRows tells where a part
 * hangs and what can be done with it; elementOf follows that table, with inSeries and entryOf for
 * irregular cases. findPart adds fallbacks for parts that show without a node of their own, and
 * removeElement builds on it. followLegend is for after an edit and needs the state before it,
 * because legend entries are kept by their position.
 */
#include "core/chart/chart_parts.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layout.h"
#include "core/chart/extensions.h"
#include "core/chart/trendline.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"

#include <QMap>

#include <algorithm>

namespace chart {

namespace {

constexpr char Words = PartRow::HasWords, Goes = PartRow::Goes, Line = PartRow::Goes | PartRow::IsLine;
// A path starts at the home: c:chart, the axis, the series or the group. An empty one means the
// home itself. A null code makes codeOf fall back to nameOf unless it treats the part by itself.
// The last row also serves parts that have none, see rowOf.
constexpr PartRow kRows[] = {
    { Part::None, PartRow::Space, "", "Chart Area", nullptr, Words },
    { Part::ChartArea, PartRow::Space, "", "Chart Area", nullptr, Words },
    { Part::PlotArea, PartRow::Chart, "c:plotArea", "Plot Area", nullptr, 0 },
    { Part::Title, PartRow::Chart, "c:title", "Chart Title", nullptr, Words | Goes },
    { Part::Legend, PartRow::Chart, "c:legend", "Legend", nullptr, Words | Goes },
    { Part::LegendEntry, PartRow::Chart, "c:legend", "Legend Entry", nullptr, Words | Goes },
    { Part::DataTable, PartRow::Chart, "c:plotArea/c:dTable", "Data Table", nullptr, Words | Goes },
    { Part::Axis, PartRow::Axis, "", "Axis", nullptr, Words | Goes },
    { Part::AxisTitle, PartRow::Axis, "c:title", "Title", nullptr, Words | Goes },
    { Part::Gridlines, PartRow::Axis, "c:majorGridlines", "Major Gridline", nullptr, Line },
    { Part::MinorGridlines, PartRow::Axis, "c:minorGridlines", "Minor Gridline", nullptr, Line },
    { Part::Series, PartRow::Series, "", "Series", "S%1", Goes },
    { Part::Labels, PartRow::Series, "c:dLbls", "Data Label", "S%1", Words | Goes },
    { Part::Trendline, PartRow::Series, "c:trendline", "Trendline", nullptr, Line },
    { Part::ErrorBars, PartRow::Series, "c:errBars", "Error Bar", "S%1E", Line },
    { Part::Marker, PartRow::Series, "c:marker", "Marker", "S%1", 0 },
    { Part::TrendlineLabel, PartRow::Series, "c:trendlineLbl", "Equation", nullptr, Words | Goes },
    { Part::LeaderLines, PartRow::Series, "c:dLbls/c:leaderLines", "Leader Line", nullptr, Line },
    { Part::DisplayUnitLabel, PartRow::Axis, "c:dispUnits/c:dispUnitsLbl", "Unit Label", nullptr, Words | Goes },
    { Part::DropLines, PartRow::Group, "c:dropLines", "Drop Lines", nullptr, Line },
    { Part::HighLowLines, PartRow::Group, "c:hiLowLines", "High-Low Lines", nullptr, Line },
    { Part::SeriesLines, PartRow::Group, "c:serLines", "Series Lines", nullptr, Line },
    { Part::UpBars, PartRow::Group, "c:upDownBars/c:upBars", "Up-Bars", nullptr, Goes },
    { Part::DownBars, PartRow::Group, "c:upDownBars/c:downBars", "Down-Bars", nullptr, Goes },
};

QString tr(const char *source)
{
    return NamedText(source).text();
}

/// The one for a point, made when there is none.
Node *pointOf(Node &owner, const char *name, int point, bool make)
{
    // A child without c:idx counts as -1, so it can't be taken for a real point.
    for (Node *each : owner.all(name)) {
        if (int(each->number("c:idx", -1)) == point)
            return each;
    }
    if (!make)
        return nullptr;
    Node *fresh = owner.add(name);
    fresh->set("c:idx", point);
    // A point's node speaks for itself, so a new one takes over what the series says about
    // negative values. Otherwise the bar could change its look just because something else was set
    // on it.
    if (fresh->is("c:dPt") && owner.find("c:invertIfNegative"))
        fresh->set("c:invertIfNegative", owner.flag("c:invertIfNegative"));
    return fresh;
}

// What a label can say. labelOf copies these to a new label, and sharedLabels looks for one that
// is on.
constexpr const char *kLabelWords[] = { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" };

/// Files allow nothing beside the word that a label was taken away. It may say something again, but shows nothing yet.
Node *revived(Node *labels)
{
    // Expects a node, not null. The flags are written out as false below, so that none is left to
    // a default.
    if (!labels->flag("c:delete"))
        return labels;
    labels->remove("c:delete");
    for (const char *what : kLabelWords)
        labels->set(what, false);
    return labels;
}

// Looks before it makes, because the cases differ: an existing label is revived and a new one
// copies from the labels of the series. Without make, a label that was taken away is returned as
// it is, with its c:delete.
Node *labelOf(Node &labels, int point, bool make)
{
    Node *label = pointOf(labels, "c:dLbl", point, false);
    if (label || !make)
        return label && make ? revived(label) : label;
    label = pointOf(labels, "c:dLbl", point, true);
    // It shows what the others do.
    if (labels.find("c:dLblPos"))
        label->set("c:dLblPos", labels.value("c:dLblPos"));
    for (const char *what : kLabelWords) {
        if (labels.find(what))
            label->set(what, labels.value(what));
    }
    return label;
}

// The point of a part has several meanings here: a data point for series, markers and labels, 1
// for error bars along X, and the number of the line for trendlines. Error bars and trendlines
// aren't made, even with make, but the label of an existing trendline is.
Node *inSeries(Node &series, const PartRef &part, const char *path, bool make)
{
    if (part.part == Part::Series)
        return part.point < 0 ? &series : pointOf(series, "c:dPt", part.point, make);
    if (part.part == Part::ErrorBars)
        return findErrorBars(series, part.point == 1);
    if (part.part == Part::Trendline || part.part == Part::TrendlineLabel) {
        const std::vector<Node *> all = series.all("c:trendline");
        // A number that is negative or too high falls back to the first trendline.
        Node *line = all.empty() ? nullptr : all[part.point >= 0 && size_t(part.point) < all.size() ? size_t(part.point) : 0];
        return part.part == Part::Trendline || !line ? line : make ? line->make(path) : line->find(path);
    }
    if (part.part == Part::Marker || part.part == Part::LeaderLines) {
        // Leader lines belong to the series as a whole, so their point is ignored. The marker of a
        // single point lives in its c:dPt, which make creates along with it.
        Node *owner = part.part == Part::LeaderLines || part.point < 0 ? &series : pointOf(series, "c:dPt", part.point, make);
        return !owner ? nullptr : make ? owner->make(path) : owner->find(path);
    }
    // The labels of the series are revived before one for a point is made, or that one would end
    // up beside a c:delete.
    Node *labels = make ? revived(series.make(path)) : series.find(path);
    return labels && part.point >= 0 ? labelOf(*labels, part.point, make) : labels;
}

/// Of c:tx, c:cat and their kind, by their points. Some stand outside of points.
void listTexts(const Node &data, QMap<int, QString> *texts, int point = 0)
{
    // Goes down to the c:v nodes and carries along the idx of the c:pt around them. The first text
    // of a point stays, so of categories with several levels the level listed first counts. A c:v
    // outside of points lands at 0.
    for (const auto &child : data.children()) {
        if (!child->is("c:v"))
            listTexts(*child, texts, child->is("c:pt") ? child->attribute("idx").toInt() : point);
        else if (!texts->contains(point))
            texts->insert(point, child->text());
    }
}

// Null gives an empty map, so the result of find() can be passed on unchecked.
QMap<int, QString> rememberedTexts(const Node *data)
{
    QMap<int, QString> texts;
    if (data)
        listTexts(*data, &texts);
    return texts;
}

QString seriesName(const Node &root, int index)
{
    const Node *series = findSeries(root, index);
    Series known;
    known.index = index;
    // The map is sorted by point, so a name spread over several cells is joined in their order. A
    // series that isn't found has an empty name, and shownName() goes by the index and that.
    known.name = QStringList(rememberedTexts(series ? series->find("c:tx") : nullptr).values()).join(QLatin1Char(' '));
    return known.shownName();
}

// Works out what to call an axis from its place in the chart. The axis must be a node of this very
// root, because it is compared by address.
struct AxisWords {
    bool isSecondary = false, isHorizontal = false, isRadar = false, isCategory = false;
    AxisWords(const Node &root, const Node &axis)
        : isSecondary(&axis == axisOf(root, CategoryAxis, true) || &axis == axisOf(root, ValueAxis, true))
        , isHorizontal(axis.value("c:axPos") == QLatin1String("b") || axis.value("c:axPos") == QLatin1String("t"))
        , isCategory(!axis.is("c:valAx"))
    {
        // An axis doesn't tell the type of its chart. The groups do, and they refer to their axes
        // by id.
        for (const Node *group : groupsOf(root)) {
            for (const Node *id : group->all("c:axId"))
                isRadar |= group->is("c:radarChart") && id->attribute("val") == axis.value("c:axId");
        }
    }
    // Vertical is 1 and horizontal is 2; the secondary ones are 3 and 4.
    int number() const { return 1 + isHorizontal + 2 * isSecondary; }
    QString name() const
    {
        // Example: Secondary Horizontal (Category) Axis. Radar comes before the direction,
        // whatever side the axis is on.
        return (isSecondary ? tr("Secondary") + QLatin1Char(' ') : QString())
            + QStringLiteral("%1 (%2) %3")
                  .arg(isRadar            ? tr("Radar")
                          : isHorizontal ? tr("Horizontal")
                                         : tr("Vertical"),
                      isCategory ? tr("Category") : tr("Value"), tr("Axis"));
    }
};

}

const PartRow &rowOf(Part part)
{
    // The search ends before the last row, so a part without a row gets that one and the result
    // can be dereferenced in any case.
    return *std::find_if(std::begin(kRows), std::end(kRows) - 1, [part](const PartRow &row) { return row.part == part; });
}

/// What is said for one entry alone, else the legend. Null for one that was taken out.
static Node *entryOf(const Node &root, const PartRef &part, bool make)
{
    // When no entry has settings of its own, the legend is the answer at once, which spares
    // reading the whole chart below. With make, the number of the entry is needed in any case.
    Node *legend = root.find("c:chart/c:legend");
    if (!legend || (!make && !legend->find("c:legendEntry")))
        return legend;
    // The c:idx of an entry is its position in the legend, not the index of a series, so all
    // entries are listed to find it. For this part, group holds the number of a trendline.
    const Source source = read(root.toMarkup());
    for (const LegendEntry &entry : legendEntries(source)) {
        if (entry.series->index != part.series || entry.point != part.point || entry.trendline != part.group)
            continue;
        Node *own = pointOf(*legend, "c:legendEntry", entry.number, make);
        // Without a node, what the legend says holds. An entry with c:delete gives null even with
        // make: unlike labels, it isn't revived.
        return !own ? legend : own->flag("c:delete") ? nullptr : own;
    }
    return nullptr;
}

/// All series of a group may have the same labels; null when these show nothing.
static Node *sharedLabels(const Node &root, const Node &series)
{
    // c:delete outweighs the flags, and labels with every flag off count as none. elementOf then
    // neither returns nor copies them.
    const Node *group = groupOf(root, &series);
    Node *labels = group ? group->find("c:dLbls") : nullptr;
    const bool isShown = labels && !labels->flag("c:delete")
        && std::any_of(std::begin(kLabelWords), std::end(kLabelWords), [labels](const char *what) { return labels->flag(what); });
    return isShown ? labels : nullptr;
}

// Looks for the node of this very part. The const is cast away because callers may change the node
// they get. Null means that there is none, or that make doesn't create this kind.
Node *elementOf(const Node &constRoot, const PartRef &part, bool make)
{
    Node &root = const_cast<Node &>(constRoot);
    const PartRow &row = rowOf(part.part);
    Node *home = nullptr;
    if (part.part == Part::LegendEntry)
        return entryOf(root, part, make);
    switch (row.home) {
    case PartRow::Space: return &root;
    case PartRow::Chart: home = root.make("c:chart"); break;
    case PartRow::Axis: home = findAxis(root, part.axis); break;
    case PartRow::Series:
        home = findSeries(root, part.series);
        // Labels of the series itself come first. With make, the shared ones are copied into the
        // series, so that a change leaves the rest of the group alone. Without it, they are
        // returned for the series as a whole; for a single point the answer is null, and findPart
        // asks again for the series.
        if (Node *shared = home && part.part == Part::Labels && !home->find(row.path) ? sharedLabels(root, *home) : nullptr) {
            if (make)
                home->put(shared->clone());
            else if (part.point < 0)
                return shared;
        }
        return home ? inSeries(*home, part, row.path, make) : nullptr;
    case PartRow::Group: {
        // Whether a group has lines is chosen for it as a whole, so none are made here.
        const std::vector<Node *> groups = groupsOf(root);
        // A negative group takes the first one that has the node. Otherwise the number counts in
        // the order of groupsOf.
        for (size_t i = 0; i < groups.size(); ++i) {
            Node *found = part.group < 0 || size_t(part.group) == i ? groups[i]->find(row.path) : nullptr;
            if (found)
                return found;
        }
        return nullptr;
    }
    }
    // An axis has an empty path and is its own home. A home that wasn't found leaves here as null.
    if (!home || !*row.path)
        return home;
    Node *found = home->find(row.path);
    // Gridlines may be kept in an extension of the axis. They count as found there, so that make
    // doesn't add a second set beside them.
    if (const Node *kept = found || row.home != PartRow::Axis || !(row.can & PartRow::IsLine) ? nullptr : extensionOf(*home, kGridExtension))
        found = kept->find(row.path);
    return found || !make ? found : home->make(row.path);
}

// Falls back to the node that makes the part show: labels with c:showLeaderLines, a trendline with
// c:dispEq or c:dispRSqr, or the series or its labels for a single point. So the result may stand
// for more than the part, and must not be removed without a look at what it is.
Node *findPart(const Node &root, const PartRef &part, bool make)
{
    if (Node *own = elementOf(root, part, make))
        return own;
    if (part.part == Part::LeaderLines) {
        Node *labels = elementOf(root, { Part::Labels, part.series });
        return labels && labels->flag("c:showLeaderLines") ? labels : nullptr;
    }
    if (part.part == Part::TrendlineLabel) {
        Node *line = elementOf(root, { Part::Trendline, part.series, part.point });
        return line && (line->flag("c:dispEq") || line->flag("c:dispRSqr")) ? line : nullptr;
    }
    const bool isOne = part.point >= 0 && (part.part == Part::Series || part.part == Part::Labels);
    return isOne ? elementOf(root, { part.part, part.series }) : nullptr;
}

// Returns false and removes nothing when the part can't go or isn't found. Several kinds are
// hidden or switched off rather than taken out of the markup.
bool removeElement(Node &root, const PartRef &part)
{
    const PartRow &row = rowOf(part.part);
    // These two are hidden by a node of their own that says c:delete, so it is made where it is
    // missing.
    const bool isHidden = part.part == Part::LegendEntry || (part.part == Part::Labels && part.point >= 0);
    Node *element = row.can & PartRow::Goes ? findPart(root, part, isHidden) : nullptr;
    if (!element)
        return false;
    switch (part.part) {
    case Part::Title: setTitle(*root.make("c:chart"), QString()); return true;
    // An entry holds either text settings or c:delete, so the settings go first.
    case Part::LegendEntry: element->remove("c:txPr"), element->set("c:delete", true); return true;
    // The axis stays in the markup, because groups refer to it by c:axId.
    case Part::Axis: element->set("c:delete", true); return true;
    case Part::Series: removeSeries(root, part.series), settleSeries(root); return true;
    case Part::Labels:
        if (part.point < 0) {
            setLabels(root, part.series, "none");
        } else {
            // Read before clear() empties the label, and put back afterwards: without the index
            // nothing would tell which point is hidden.
            const QString index = element->value("c:idx");
            element->clear();
            element->set("c:idx", index);
            element->set("c:delete", true);
        }
        return true;
    // What shows by itself is switched off as well.
    case Part::TrendlineLabel: {
        // The element may be the trendline itself here, so the line is looked up again. It exists,
        // since findPart found either its label or the line.
        Node *line = elementOf(root, { Part::Trendline, part.series, part.point });
        line->remove("c:trendlineLbl");
        line->set("c:dispRSqr", false);
        line->set("c:dispEq", false);
        return true;
    }
    case Part::LeaderLines: {
        // Here the element may be the labels. If the series shares those of its group, the lines
        // go for the whole group.
        Node *labels = elementOf(root, { Part::Labels, part.series });
        labels->remove("c:leaderLines");
        labels->set("c:showLeaderLines", false);
        return true;
    }
    case Part::DisplayUnitLabel: findAxis(root, part.axis)->find("c:dispUnits")->remove(element); return true;
    default: break;
    }
    const QByteArray name = QByteArray(row.path).split('/').first(); // up and down bars only exist together
    switch (row.home) {
    case PartRow::Chart: part.part == Part::DataTable ? setDataTableShown(root, false, false) : root.make("c:chart")->remove(element); break;
    case PartRow::Axis:
        // elementOf may have found the lines in an extension, where they are no direct child of
        // the axis, so they are not simply removed from it.
        if (part.part == Part::Gridlines || part.part == Part::MinorGridlines)
            setGridlinesShown(*findAxis(root, part.axis), row.path, false);
        else
            findAxis(root, part.axis)->remove(element);
        break;
    case PartRow::Series: findSeries(root, part.series)->remove(element); break;
    // A negative group clears the lines or bars of all groups, although elementOf stops at the
    // first that has them.
    default:
        const std::vector<Node *> groups = groupsOf(root);
        for (size_t i = 0; i < groups.size(); ++i) {
            if (part.group < 0 || size_t(part.group) == i)
                groups[i]->remove(name.constData());
        }
    }
    return true;
}

// All entries as one string, so that followLegend can compare two states at once. Without a legend
// or entries it is empty.
static QByteArray ownEntries(const Node &root)
{
    const Node *legend = root.find("c:chart/c:legend");
    QByteArray markup;
    for (const Node *entry : legend ? legend->all("c:legendEntry") : std::vector<Node *>())
        markup += entry->toFragment();
    return markup;
}

// Meant for after an edit, with the chart as it was before. If the entries differ between the two,
// the edit has changed them itself, and moving them again would spoil that.
void followLegend(const Node &before, Node &root)
{
    const QByteArray own = ownEntries(root);
    if (own.isEmpty() || own != ownEntries(before))
        return;
    // The entries point to series, so both sources have to stay alive next to the lists made from
    // them.
    const Source oldSource = read(before.toMarkup()), source = read(root.toMarkup());
    const std::vector<LegendEntry> old = legendEntries(oldSource), now = legendEntries(source);
    Node *legend = root.find("c:chart/c:legend");
    // all() returns a list of its own, so removing an entry doesn't disturb the loop.
    for (Node *entry : legend->all("c:legendEntry")) {
        const size_t number = size_t(entry->number("c:idx"));
        // An index beyond the old legend belongs to nothing known and stays as it is.
        if (number >= old.size())
            continue;
        const LegendEntry &was = old[number];
        // Goes from the old position to what stood there, and from that to its new position. A
        // c:idx of 2 means the third entry of the old legend; if that now comes first, it becomes
        // 0. If it is gone, its settings go, too, or they would fall on whatever took its place.
        const auto same = std::find_if(now.begin(), now.end(), [&was](const LegendEntry &each) {
            return each.series->index == was.series->index && each.point == was.point && each.trendline == was.trendline;
        });
        if (same == now.end())
            legend->remove(entry);
        else
            entry->set("c:idx", same->number);
    }
}

// The order of the tests matters. Trendlines, error bars and entries use point and group in their
// own ways, so they are dealt with before the end, where the point is taken for a data point.
QString nameOf(const Node &root, const PartRef &part)
{
    const PartRow &row = rowOf(part.part);
    const QString name = tr(row.name);
    if (row.home == PartRow::Axis) {
        const Node *axis = findAxis(root, part.axis);
        const QString of = axis ? AxisWords(root, *axis).name() : tr("Axis");
        // Example: Vertical (Value) Axis Major Gridline. The axis itself has no path and adds
        // nothing.
        return *row.path ? of + QLatin1Char(' ') + name : of;
    }
    if (row.home == PartRow::Group)
        return part.group < 0 ? name : QStringLiteral("%1 %2").arg(name).arg(part.group + 1);
    if (part.series < 0)
        return name;
    if (part.part == Part::LeaderLines)
        return QStringLiteral("%1 \"%2\"").arg(name, seriesName(root, part.series));
    const bool isEntry = part.part == Part::LegendEntry;
    if (isEntry && part.point >= 0)
        return QStringLiteral("%1 %2").arg(name).arg(part.point + 1);
    // Both texts go into a single arg(), so that a series name with %1 in it stays as it is.
    const QString series = QStringLiteral("%1 “%2”").arg(tr("Series"), seriesName(root, part.series));
    const QString words = part.part == Part::Series ? QString() : QLatin1Char(' ') + name;
    if (part.part == Part::Trendline)
        return series + words + QLatin1Char(' ') + QString::number(part.point + 1);
    // Builds on the name of the trendline, as in Series “Sales” Trendline 1 Equation. A legend
    // entry has the number of the line in group, an equation has it in point.
    if (part.part == Part::TrendlineLabel || (isEntry && part.group >= 0))
        return nameOf(root, { Part::Trendline, part.series, isEntry ? part.group : part.point }) + words;
    if (part.part == Part::ErrorBars)
        return series + QLatin1String(part.point == 1 ? " X" : " Y") + words;
    if (part.point < 0)
        return series + words;
    const Node *node = findSeries(root, part.series);
    // Scatter and bubble series have X values in place of categories.
    const Node *names = node ? node->find(node->find("c:xVal") ? "c:xVal" : "c:cat") : nullptr;
    QString category = rememberedTexts(names).value(part.point);
    // Dates are numbers with a pattern.
    for (const char *pattern : { "c:numRef/c:numCache/c:formatCode", "c:numLit/c:formatCode" }) {
        // The stored text is the bare number. With the pattern 0%, a text of 0.5 reads 50%. Points
        // without a stored text are left for the number below.
        if (const Node *format = names && !category.isEmpty() ? names->find(pattern) : nullptr)
            category = NumberFormat(format->text()).format(category.toDouble(), currentLocale());
    }
    // Example: Series “Sales” Point "May" Data Label. If no category is known, point 2 reads Point
    // 3.
    return series + QLatin1Char(' ') + tr("Point") + QLatin1Char(' ')
        + (category.isEmpty() ? QString::number(part.point + 1) : QLatin1Char('"') + category + QLatin1Char('"')) + words;
}

// Gives short codes where a part has one, and the name from nameOf otherwise. Series and points
// count from 0 in PartRef but from 1 in codes, hence the additions. An axis that isn't found gives
// an empty code.
QString codeOf(const Node &root, const PartRef &part)
{
    const PartRow &row = rowOf(part.part);
    if (row.home == PartRow::Axis) {
        const Node *axis = findAxis(root, part.axis);
        if (!axis)
            return {};
        const AxisWords words(root, *axis);
        if (part.part == Part::Axis)
            return tr("Axis") + QString::number(words.number());
        if (part.part == Part::AxisTitle)
            return QStringLiteral("%1 %2 %3").arg(tr("Text"), tr("AXIS")).arg(words.number());
        // Counts from 0, unlike the codes of axes and their titles.
        if (part.part == Part::DisplayUnitLabel)
            return QStringLiteral("DispUnitLabel %1").arg(words.number() - 1);
        // 1 and 2 are the major and minor lines of a vertical axis, 3 and 4 those of a horizontal
        // one. Secondary axes get the same numbers as primary ones.
        return QStringLiteral("%1 %2").arg(tr("Gridline")).arg(1 + (part.part == Part::MinorGridlines) + 2 * words.isHorizontal);
    }
    if (part.part == Part::Title)
        return tr("Title");
    if (part.part == Part::Series && part.point < 0)
        return seriesName(root, part.series);
    if (part.part == Part::Trendline) {
        // As the legend calls it.
        const Source source = read(root.toMarkup());
        // A negative point turns into a huge size_t and fails the comparison. Then, as for an
        // unknown series, the answer comes from nameOf below.
        for (const Group &group : source.groups) {
            for (const Series &series : group.series) {
                if (series.index == part.series && size_t(part.point) < series.trendlines.size())
                    return nameOf(series.trendlines[size_t(part.point)], series);
            }
        }
    }
    if (part.part == Part::TrendlineLabel)
        return tr("Text") + QStringLiteral("S%1T%2").arg(part.series + 1).arg(part.point + 1);
    if (!row.code)
        return nameOf(root, part);
    // A single point replaces the code of the row: series 0 and point 2 give S1P3. Error bars keep
    // theirs, as in S1E, because their point is a direction.
    const QString code = QString::fromUtf8(part.point >= 0 && part.part != Part::ErrorBars ? "S%1P%2" : row.code);
    const QString text = part.part == Part::Labels ? tr("Text") : QString();
    // Labels have the word for text in front, as in TextS1P3. The second number is filled in where
    // the code has a place for it.
    return text + (code.contains(QLatin1String("%2")) ? code.arg(part.series + 1).arg(part.point + 1) : code.contains(QLatin1Char('%')) ? code.arg(part.series + 1) : code);
}

}
