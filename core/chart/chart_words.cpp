/*
 * Puts a chart into words. chartInWords walks through the groups and series of the chart's source:
 * seenOf decides what may be told of a series, then pointsInWords and pointInWords build the text
 * from that. partInWords uses the same two for a single element, with nothing held back. No state
 * is kept and the chart isn't changed. An empty string stands for what is unknown or untold, and
 * joined drops it, so each step can hand on whatever it has.
 */
#include "core/chart/chart_words.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_layout.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_type.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"

#include <QCoreApplication>
#include <QLocale>

#include <algorithm>
#include <cmath>

using namespace chart;

namespace {

QString tr(const char *source)
{
    return QCoreApplication::translate("ChartWords", source);
}

// Takes a copy, as empty words are removed from it. Nothing but empty words gives an empty string.
QString joined(QStringList words)
{
    words.removeAll(QString());
    return words.join(QLatin1String(", "));
}

/// Of its pie or pile; not a number where sizes aren't shares.
double shareOf(const Group &group, const Series &series, size_t point)
{
    // Gaps and points beyond the end count as 0, negative sizes by their amount: -1 beside 3 has a
    // share of 0.25.
    const auto sizeOf = [](const std::vector<double> &values, size_t at) { return at < values.size() && !std::isnan(values[at]) ? std::abs(values[at]) : 0; };
    double all = 0;
    if (group.kind == Group::Pie) {
        for (size_t i = 0; i < series.values.size(); ++i)
            all += sizeOf(series.values, i);
    } else if (group.percent) {
        // The whole is one pile here: the same point in every series of the group. With 3 and 1 in
        // two series, the first gets 0.75.
        for (const Series &each : group.series)
            all += sizeOf(each.values, point);
    }
    return all > 0 ? sizeOf(series.values, point) / all : Missing;
}

/// What is told of a series.
struct Told {
    bool numbers = true, name = true, categories = true;
    const KCTChartLayer *labels = nullptr; ///< where somebody typed others, these are told
};

/// As much as who sees the chart can tell.
Told seenOf(const KCTChartLayer &layer, const Source &chart, const Group &group, const Series &series, const QString &title)
{
    // An axis of categories counts whichever group it belongs to, one of values only for its own
    // group.
    const auto hasAxis = [&](bool ofValues) {
        return std::any_of(chart.axes.begin(), chart.axes.end(), [&](const Axis &axis) {
            const bool isOfGroup = !ofValues || std::find(group.axes.begin(), group.axes.end(), axis.id) != group.axes.end(); // others share the names
            return axis.isValue == ofValues && !axis.deleted && axis.labels != "none" && isOfGroup;
        });
    };
    // One labelled point is enough for the whole series to count as labelled.
    const auto isLabelled = [&series](bool Label::*part) {
        const auto says = [part](const Label &label) { return !label.deleted && label.*part; };
        return says(series.labels) || std::any_of(series.pointLabels.begin(), series.pointLabels.end(), [&says](const auto &one) { return says(one.second); });
    };
    const std::vector<LegendEntry> entries = chart.legend.present ? legendEntries(chart) : std::vector<LegendEntry>();
    // An entry stands for the series, or for a point where the group varies by point. One that
    // isn't hidden is enough.
    const bool isInLegend = std::any_of(entries.begin(), entries.end(), [&](const LegendEntry &entry) {
        return (entry.series == &series || (entry.group == &group && group.variesByPoint())) && std::find(chart.legend.hidden.begin(), chart.legend.hidden.end(), entry.number) == chart.legend.hidden.end();
    });
    // These have numbers along x instead of categories, so a value axis is what shows them.
    const bool isNumbered = group.kind == Group::Scatter || group.kind == Group::Bubbles;
    // A data table shows numbers and names alike. In groups of percent the value axis doesn't
    // count, as it gives away no amounts.
    return { chart.table.present || (!group.percent && hasAxis(true)),
        chart.table.present || (isInLegend && !group.variesByPoint()) || isLabelled(&Label::series) || title.contains(series.shownName()),
        chart.table.present || (isInLegend && group.variesByPoint()) || isLabelled(&Label::category) || hasAxis(isNumbered), &layer };
}

QString wordsIn(const KCTChartLayer &chart, const PartRef &part)
{
    // Runs of one text follow each other without a space; separate texts get a comma between them.
    QStringList words;
    for (const SceneText *text : chart.wordsOf(part)) {
        QString all;
        for (const SceneText::Run &run : text->runs)
            all += run.text;
        words.append(all);
    }
    return joined(words);
}

QString pointInWords(const Group &group, const Series &series, int point, const Told &told = {})
{
    const auto number = [&](const std::vector<double> &from, const QString &format) {
        return size_t(point) < from.size() && !std::isnan(from[size_t(point)]) ? NumberFormat(format).format(from[size_t(point)], QLocale()) : QString();
    };
    // Looked for in turn: the series' own category, its number along x, the category of the first
    // series. Whether the name may be told is only applied afterwards.
    QString name = series.categories.value(point);
    if (name.isEmpty())
        name = number(series.x, series.categoryFormat);
    if (name.isEmpty()) // the axis shows those of the first
        name = group.series.front().categories.value(point);
    if (!told.categories)
        name.clear();
    if (told.labels && !series.labelAt(point).paragraphs.isEmpty())
        name = joined({ name, wordsIn(*told.labels, { Part::Labels, series.index, point }) });
    if (told.numbers || (series.labelAt(point).any() && series.labelAt(point).value))
        return joined({ name, number(series.values, series.formatAt(point)) });
    // Where the amount may not be told, the share takes its place, 0.46 as "46%". Without a share
    // only the name is left.
    const double share = shareOf(group, series, size_t(point));
    return joined({ name, std::isnan(share) ? QString() : NumberFormat(QStringLiteral("0%")).format(share, QLocale()) });
}

/// Those of the first points: nobody keeps more in mind.
QString pointsInWords(const Group &group, const Series &series, const Told &told = {})
{
    constexpr int Most = 30;
    // Values are counted, not categories. Of 32 points, 30 are told and 2 are left as a number.
    const int count = int(series.values.size());
    QStringList points;
    for (int i = 0; i < qMin(count, Most); ++i)
        points.append(pointInWords(group, series, i, told));
    if (count > Most)
        points.append(tr("%1 and %2 more").arg(points.takeLast()).arg(count - Most));
    return points.join(QLatin1String("; "));
}

}

QString chart::chartInWords(const KCTChartLayer &chart, QString *details, Numbers numbers)
{
    const auto source = chart.source();
    const QString title = wordsIn(chart, { Part::Title });
    QStringList all;
    for (const Group &group : source->groups) {
        for (const Series &series : group.series) {
            const Told told = numbers == Numbers::All ? Told() : seenOf(chart, *source, group, series, title);
            // A series whose name may not be told gets a number if its group has several. It
            // counts on through all groups: after two series in the first group, the next one is
            // 3.
            const QString name = told.name ? series.shownName() : group.series.size() > 1 ? QString::number(all.size() + 1) : QString();
            all.append((name.isEmpty() ? name : name + QLatin1String(": ")) + pointsInWords(group, series, told));
        }
    }
    if (details)
        *details = all.join(QLatin1String(". "));
    return joined({ NamedText(kindOf(typeOf(chart.shown())).name).text(), title });
}

QString chart::partInWords(const KCTChartLayer &chart, const PartRef &part)
{
    QString values;
    for (const Group &group : chart.source()->groups) {
        for (const Series &series : group.series) {
            // Only series and their labels have values to tell. Other elements leave this empty
            // and are told by the words written in them.
            if (series.index == part.series && (part.part == Part::Series || part.part == Part::Labels))
                values = part.point >= 0 ? pointInWords(group, series, part.point) : pointsInWords(group, series);
        }
    }
    return joined({ nameOf(chart.shown(), part), values.isEmpty() ? wordsIn(chart, part) : values });
}
