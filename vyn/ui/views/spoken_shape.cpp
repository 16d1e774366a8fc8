/*
 * Puts shapes, their measures and table cells into translated phrases to be spoken. The functions
 * for shapes gather name, description and content and hand them to joined, which drops blank
 * pieces, so a helper with nothing to say can return an empty string. contentOf finds the content,
 * calls itself for the members of a group and passes the optional details on to a chart.
 */
#include "vyn/ui/views/spoken_shape.h"

#include "core/app/widgets/unit_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_words.h"
#include "core/drawing/group_shape.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/textview/placeholder_visual.h"
#include "vyn/tables/model/table_graphic.h"

#include <QCoreApplication>
#include <QLocale>

#include <algorithm>

namespace {

QString tr(const char *source)
{
    return QCoreApplication::translate("SpokenView", source);
}

QString joined(QStringList words)
{
    const auto isEmpty = [](const QString &word) { return word.trimmed().isEmpty(); }; // as some paragraphs are
    words.erase(std::remove_if(words.begin(), words.end(), isEmpty), words.end());
    return words.join(QLatin1String(", "));
}

/// What an empty placeholder asks for.
QString promptOf(drawing::AbstractShape *shape)
{
    drawing::AbstractTextFrame *frame = shape->isPlaceholder() ? shape->textFrame() : nullptr;
    const auto *visual = frame ? dynamic_cast<PlaceholderVisual *>(frame->textVisual()) : nullptr;
    return visual ? visual->promptText() : QString();
}

// Graphic data is looked at before the type of the shape itself, and text is the last resort.
// details may be null, as in the call from contentInWords.
QString contentOf(drawing::AbstractShape *shape, QString *details)
{
    AbstractModel *content = shape->getGraphicData();
    if (const auto *table = dynamic_cast<objtable::TableGraphic *>(content))
        return tr("Table, %1 rows, %2 columns").arg(table->getRowCount()).arg(table->getColCount());
    if (const auto *chart = dynamic_cast<chart::KCTChartLayer *>(content))
        return chart::chartInWords(*chart, details);
    if (const auto *group = dynamic_cast<const drawing::GroupShape *>(shape)) {
        QStringList members;
        for (int i = 0; i < group->childCount(); ++i)
            members += { group->childAt(i)->description(), contentOf(group->childAt(i), details) };
        return joined(members);
    }
    if (shape->isPlaceholder() && shape->isPicture())
        return tr("Picture"); // others are called so
    // Paragraphs become one comma list without the blank ones: "A", "", "B" reads as "A, B".
    const QString text = joined(seenWords(shape).split(QChar(TxParagraphMark)));
    // The prompt is spoken just where there is neither text nor graphic data.
    return text.isEmpty() && !content ? promptOf(shape) : text;
}

}

QString shapeInWords(drawing::AbstractShape *shape, QString *details)
{
    return joined({ shape->getName(), shape->description(), contentOf(shape, details) });
}

QString contentInWords(drawing::AbstractShape *shape)
{
    const QString content = joined({ shape->description(), contentOf(shape, nullptr) });
    return content.isEmpty() ? shape->getName() : content;
}

QStringList measuresInWords(const drawing::AbstractShape *shape)
{
    const KUnitDefine *units = KUnitDefine::getInstance();
    const QString unit = units->currentUnitName();
    // tr gets a variable here, so the names are marked with QT_TRANSLATE_NOOP below for the
    // translation tools to find. Values come in points and are told in the current unit with two
    // decimals.
    const auto length = [&](const char *name, double points) {
        return tr(name) + QLatin1Char(' ') + QLocale().toString(units->Convert(points, KUnitDefine::Points, unit), 'f', 2) + QLatin1Char(' ') + KUnitDefine::shownName(unit);
    };
    const QRectF place = pageRectOf(shape);
    return { length(QT_TRANSLATE_NOOP("SpokenView", "Horizontal position"), place.x()), length(QT_TRANSLATE_NOOP("SpokenView", "Vertical position"), place.y()),
        length(QT_TRANSLATE_NOOP("SpokenView", "Width"), place.width()), length(QT_TRANSLATE_NOOP("SpokenView", "Height"), place.height()),
        tr("Rotation") + QStringLiteral(" %1\u00B0").arg(qRound(rotationOf(shape))) };
}

QString cellsInWords(const KObjTableCellRange &cells)
{
    // Indexes count from 0, people from 1. The end values lie one past the last cell and so are
    // its spoken number already: firstRow 1, firstCol 0, endRow 3, endCol 2 reads as "Row 2,
    // column 1 to row 3, column 2".
    const QString first = tr("Row %1, column %2").arg(cells.firstRow + 1).arg(cells.firstCol + 1);
    return cells.isSingle() ? first : tr("%1 to row %2, column %3").arg(first).arg(cells.endRow).arg(cells.endCol);
}
