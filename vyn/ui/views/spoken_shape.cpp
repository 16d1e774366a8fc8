#include "vyn/ui/views/spoken_shape.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_type.h"
#include "core/drawing/group_shape.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/textview/placeholder_visual.h"
#include "vyn/tables/model/table_graphic.h"

#include <QCoreApplication>
#include <QLocale>

namespace {

QString tr(const char *source)
{
    return QCoreApplication::translate("SpokenView", source);
}

QString joined(QStringList words)
{
    words.removeAll(QString());
    return words.join(QLatin1String(", "));
}

QString pointInWords(const chart::Series &series, int point)
{
    const QString category = series.categories.value(point);
    const auto number = [&](const std::vector<double> &from, const QString &format) {
        return size_t(point) < from.size() && !std::isnan(from[size_t(point)]) ? NumberFormat(format).format(from[size_t(point)], QLocale()) : QString();
    };
    return joined({ category.isEmpty() ? number(series.x, series.categoryFormat) : category, number(series.values, series.formatAt(point)) });
}

/// Those of the first points: nobody keeps more in mind.
QString pointsInWords(const chart::Series &series)
{
    constexpr int Most = 30;
    const int count = int(series.values.size());
    QStringList points;
    for (int i = 0; i < qMin(count, Most); ++i)
        points.append(pointInWords(series, i));
    if (count > Most)
        points.append(tr("%1 and %2 more").arg(points.takeLast()).arg(count - Most));
    return points.join(QLatin1String("; "));
}

QString wordsIn(const chart::KCTChartLayer &chart, const chart::PartRef &part)
{
    QStringList words;
    for (const chart::SceneText *text : chart.wordsOf(part)) {
        QString all;
        for (const chart::SceneText::Run &run : text->runs)
            all += run.text;
        words.append(all);
    }
    return joined(words);
}

QString chartInWords(const chart::KCTChartLayer &chart, QString *details)
{
    const auto source = chart.source();
    QStringList all;
    for (const chart::Group &group : source->groups) {
        for (const chart::Series &series : group.series)
            all.append(series.shownName() + QLatin1String(": ") + pointsInWords(series));
    }
    if (details)
        *details = all.join(QLatin1String(". "));
    return joined({ NamedText(chart::kindOf(chart::typeOf(chart.shown())).name).text(), wordsIn(chart, { chart::Part::Title }) });
}

/// What an empty placeholder asks for.
QString promptOf(drawing::AbstractShape *shape)
{
    drawing::AbstractTextFrame *frame = shape->isPlaceholder() ? shape->textFrame() : nullptr;
    const auto *visual = frame ? dynamic_cast<PlaceholderVisual *>(frame->textVisual()) : nullptr;
    return visual ? visual->promptText() : QString();
}

QString contentInWords(drawing::AbstractShape *shape, QString *details)
{
    AbstractModel *content = shape->getGraphicData();
    if (const auto *table = dynamic_cast<objtable::TableGraphic *>(content))
        return tr("Table, %1 rows, %2 columns").arg(table->getRowCount()).arg(table->getColCount());
    if (const auto *chart = dynamic_cast<chart::KCTChartLayer *>(content))
        return chartInWords(*chart, details);
    const QString text = shapeText(shape).replace(QChar(TxParagraphMark), QLatin1String(", "));
    return text.isEmpty() && !content ? promptOf(shape) : text;
}

}

QString shapeInWords(drawing::AbstractShape *shape, QString *details)
{
    return joined({ shape->getName(), shape->description(), contentInWords(shape, details) });
}

QString cellsInWords(const KObjTableCellRange &cells)
{
    const QString first = tr("Row %1, column %2").arg(cells.firstRow + 1).arg(cells.firstCol + 1);
    return cells.isSingle() ? first : tr("%1 to row %2, column %3").arg(first).arg(cells.endRow).arg(cells.endCol);
}

QString chartPartInWords(const chart::KCTChartLayer &chart, const chart::PartRef &part)
{
    QString values;
    for (const chart::Group &group : chart.source()->groups) {
        for (const chart::Series &series : group.series) {
            if (series.index == part.series && (part.part == chart::Part::Series || part.part == chart::Part::Labels))
                values = part.point >= 0 ? pointInWords(series, part.point) : pointsInWords(series);
        }
    }
    return joined({ chart::nameOf(chart.shown(), part), values.isEmpty() ? wordsIn(chart, part) : values });
}
