#include "core/chart/chart_words.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_type.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"

#include <QCoreApplication>
#include <QLocale>

using namespace chart;

namespace {

QString tr(const char *source)
{
    return QCoreApplication::translate("ChartWords", source);
}

QString joined(QStringList words)
{
    words.removeAll(QString());
    return words.join(QLatin1String(", "));
}

QString pointInWords(const Group &group, const Series &series, int point)
{
    const auto number = [&](const std::vector<double> &from, const QString &format) {
        return size_t(point) < from.size() && !std::isnan(from[size_t(point)]) ? NumberFormat(format).format(from[size_t(point)], QLocale()) : QString();
    };
    QString name = series.categories.value(point);
    if (name.isEmpty())
        name = number(series.x, series.categoryFormat);
    if (name.isEmpty()) // the axis shows those of the first
        name = group.series.front().categories.value(point);
    return joined({ name, number(series.values, series.formatAt(point)) });
}

/// Those of the first points: nobody keeps more in mind.
QString pointsInWords(const Group &group, const Series &series)
{
    constexpr int Most = 30;
    const int count = int(series.values.size());
    QStringList points;
    for (int i = 0; i < qMin(count, Most); ++i)
        points.append(pointInWords(group, series, i));
    if (count > Most)
        points.append(tr("%1 and %2 more").arg(points.takeLast()).arg(count - Most));
    return points.join(QLatin1String("; "));
}

QString wordsIn(const KCTChartLayer &chart, const PartRef &part)
{
    QStringList words;
    for (const SceneText *text : chart.wordsOf(part)) {
        QString all;
        for (const SceneText::Run &run : text->runs)
            all += run.text;
        words.append(all);
    }
    return joined(words);
}

}

QString chart::chartInWords(const KCTChartLayer &chart, QString *details)
{
    const auto source = chart.source();
    QStringList all;
    for (const Group &group : source->groups) {
        for (const Series &series : group.series)
            all.append(series.shownName() + QLatin1String(": ") + pointsInWords(group, series));
    }
    if (details)
        *details = all.join(QLatin1String(". "));
    return joined({ NamedText(kindOf(typeOf(chart.shown())).name).text(), wordsIn(chart, { Part::Title }) });
}

QString chart::partInWords(const KCTChartLayer &chart, const PartRef &part)
{
    QString values;
    for (const Group &group : chart.source()->groups) {
        for (const Series &series : group.series) {
            if (series.index == part.series && (part.part == Part::Series || part.part == Part::Labels))
                values = part.point >= 0 ? pointInWords(group, series, part.point) : pointsInWords(group, series);
        }
    }
    return joined({ nameOf(chart.shown(), part), values.isEmpty() ? wordsIn(chart, part) : values });
}
