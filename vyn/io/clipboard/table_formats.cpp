/*
 * Writes a range of table cells as plain text and as HTML, and reads copied text or HTML back into
 * cells. Both writers walk the range with forEach, which hands them the merged area around each
 * place so that they can write its text once; CellStyles works out the look for the HTML. On the
 * reading side splitIntoCells parses separated text and undoes the quoting that plainTextOf adds,
 * while KImportHtml splits markup into pieces that may hold a table. The readers of CSV and HTML
 * return an empty result when they find no suitable table.
 */
#include "vyn/io/clipboard/table_formats.h"

#include "core/base/units.h"
#include "core/chart/workbook.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme_agent.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/html/html_table.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"

#include <QMimeData>
#include <QRegularExpression>

#include <algorithm>

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

KTextStreamBase *textOf(const CellModel *cell)
{
    return cell && cell->textFrame() ? dynamic_cast<KTextStreamBase *>(cell->textFrame()->textstream()) : nullptr;
}

// Calls startRow before the places of each row. visit also gets places that a merged area covers,
// with the whole area even where it reaches beyond the range, so callers must test for its first
// place themselves.
template <class Row, class Cell> void forEach(const TableGraphic *table, const Range &range, Row &&startRow, Cell &&visit)
{
    for (int row = range.firstRow; row < range.endRow; ++row) {
        startRow(row);
        for (int column = range.firstCol; column < range.endCol; ++column)
            visit(row, column, table->area(row, column));
    }
}

/// Attributes of a place between two rows and columns. Text programs read widths in pixels only, and tore words apart.
QString sizeAndStyle(const TableGraphic *table, const Range &area, const QString &style)
{
    // Borders are positions: an area over columns 1 and 2 ends at 3, so its width is border 3
    // minus border 1.
    const BordersPos &columns = table->columnBorders(), &rows = table->rowBorders();
    const double width = columns[size_t(area.endCol)] - columns[size_t(area.firstCol)];
    // The style goes in last: a percent sign followed by a digit in it would be taken for a place
    // by a later arg().
    return QStringLiteral(" width=\"%1\" style=\"width:%2pt;height:%3pt;%4\"")
        .arg(qRound(width / (EmuPerTwip * TwipsPerPixel)))
        .arg(qRound(width / EmuPerPoint))
        .arg(qRound((rows[size_t(area.endRow)] - rows[size_t(area.firstRow)]) / EmuPerPoint))
        .arg(style);
}

/// The look of cells as style sheets name it.
class CellStyles {
public:
    // Keeps pointers to the table and its theme, so both must outlive this object.
    explicit CellStyles(const TableGraphic *table)
        : m_table(table)
        , m_look(table)
        , m_theme(table->frame()->themeAgent())
    {
    }
    QString at(int row, int column) const
    {
        QString style = textPlace(m_table->cellAt(row, column)->textFrame());
        const TableProperties::Fill fill = m_look.fill(row, column);
        // The cell's own fill wins. Without one, a reference with an index other than zero picks a
        // fill of the theme, and colors() puts the reference's colour where the theme leaves a
        // placeholder.
        const bool isReference = fill.own.isNull() && fill.reference.index();
        const drawing::FillFetcher shown(colors(isReference ? &fill.reference : nullptr),
            isReference ? m_theme->fillAt(int(fill.reference.index())) : fill.own);
        // For browsers a cell has one colour.
        const QColor color = shown.type() == drawing::FillPattern ? drawing::PatternFillFetcher(shown).background() : shown.fillColor();
        // Picture fills write no colour at all. A see-through colour needs rgba(), which also
        // keeps htmlOf from finding a # colour for bgcolor.
        if (shown.isVisible() && shown.type() != drawing::FillPicture)
            style += color.alpha() == 255 ? QStringLiteral("background-color:%1;").arg(color.name())
                                          : QStringLiteral("background-color:rgba(%1,%2,%3,%4);")
                                                .arg(color.red()).arg(color.green()).arg(color.blue()).arg(color.alphaF(), 0, 'f', 2);
        // Office programs know its pattern, too.
        const drawing::PatternFillFetcher patterned(shown);
        const QString pattern = shown.isVisible() && shown.type() == drawing::FillPattern ? cssPattern(int(patterned.pattern())) : QString();
        if (!pattern.isEmpty())
            style += QStringLiteral("mso-pattern:%1 %2;").arg(patterned.foreground().name(), pattern);
        constexpr struct {
            CellPart part;
            const char *name;
        } sides[] = { { LeftLine, "left" }, { TopLine, "top" }, { RightLine, "right" }, { BottomLine, "bottom" } };
        for (const auto &side : sides) {
            LineProp line;
            if (!m_look.line(side.part, row, column, line))
                continue;
            const drawing::OutlineFetcher outline(colors(line.isReference() ? &line.reference : nullptr),
                line.isReference() ? m_theme->lineAt(int(line.reference.index())) : line.outline);
            // Widths are whole points and at least 1: a hairline of 5 twips, a quarter of a point,
            // would round to 0 and disappear.
            if (outline.isVisible())
                style += QStringLiteral("border-%1:%2pt %3 %4;")
                             .arg(QLatin1String(side.name))
                             .arg(std::max(1, qRound(outline.lineWidth() / TwipsPerPoint)))
                             .arg(QLatin1String(dashOf(outline.dashType())))
                             .arg(outline.fill().fillColor().name());
        }
        return style;
    }

private:
    static const char *dashOf(drawing::LineDashType type)
    {
        // CSS borders know no mixture of dashes and dots, so such lines become dashed as well.
        return type == drawing::DashSolid ? "solid" : type == drawing::DashDot || type == drawing::DashSysDot ? "dotted" : "dashed";
    }
    static QString textPlace(const VynObjTableTextFrame *text)
    {
        if (!text)
            return {};
        const drawing::TextAnchoringType anchor = text->textAnchorType();
        const drawing::TextVerticalType direction = text->verticalType();
        const char *const mode = direction == drawing::TextVerticalType::Horizontal ? ""
            : direction == drawing::TextVerticalType::Turned270                     ? "writing-mode:sideways-lr;"
            : direction == drawing::TextVerticalType::MongolianVertical             ? "writing-mode:vertical-lr;"
                                                                                    : "writing-mode:vertical-rl;";
        // The order is that of CSS: top, right, bottom, left. Anchors other than top and bottom
        // all end up in the middle.
        return QLatin1String(mode) + QStringLiteral("padding:%1pt %2pt %3pt %4pt;vertical-align:%5;")
            .arg(text->textInsetTop() / EmuPerPoint)
            .arg(text->textInsetRight() / EmuPerPoint)
            .arg(text->textInsetBottom() / EmuPerPoint)
            .arg(text->textInsetLeft() / EmuPerPoint)
            .arg(QLatin1String(anchor == drawing::TextAnchoringType::Top ? "top"
                    : anchor == drawing::TextAnchoringType::Bottom       ? "bottom" : "middle"));
    }
    drawing::SchemeColorInterpreter colors(const drawing::StyleMatrixReference *reference) const
    {
        const drawing::SchemeColorInterpreter plain = m_theme->colorInterpreter();
        return reference ? plain.withPhColor(reference->color()) : plain;
    }

    const TableGraphic *const m_table;
    TableProperties m_look;
    drawing::IThemeAgent *const m_theme;
};

}

QString plainTextOf(const TableGraphic *table, const Range &range)
{
    QString plain;
    forEach(
        table, range,
        [&](int row) {
            if (row > range.firstRow)
                plain += '\n';
        },
        [&](int row, int column, const Range &area) {
            // Covered places get their tab too, so what follows keeps its column: A merged over
            // two columns and then B gives A, tab, tab, B.
            if (column > range.firstCol)
                plain += '\t';
            // Text is written at the first place of its area only; an area that starts before the
            // range leaves its places empty. The last character of the stream is left out.
            KTextStreamBase *text = area.firstRow == row && area.firstCol == column ? textOf(table->slot(row, column)) : nullptr;
            QString cell = text ? positionedTextOf(text, { 0, text->GetLength() - 1 }) : QString();
            // A tab or line break inside a cell would look like the start of another cell, hence
            // the quotes. Quotes within are doubled so that splitIntoCells can tell them from the
            // closing one; cells with neither tab nor break stay as they are.
            if (cell.contains('\t') || cell.contains('\n'))
                cell = '"' + cell.replace('"', QLatin1String("\"\"")) + '"';
            plain += cell;
        });
    return plain;
}

QString htmlOf(const TableGraphic *table, const Range &range)
{
    const CellStyles styles(table);
    QString html = QStringLiteral("<table%1 cellspacing=\"0\" cellpadding=\"0\"%2>")
                       .arg(QLatin1String(table->uses(RightToLeft) ? " dir=\"rtl\"" : ""), sizeAndStyle(table, range, QStringLiteral("border-collapse:collapse;table-layout:fixed;")));
    forEach(
        table, range, [&](int row) { html += QLatin1String(row > range.firstRow ? "</tr><tr>" : "<tr>"); },
        [&](int row, int column, const Range &whole) {
            // Cut to the range, so the spans count only copied rows and columns: an area of three
            // rows with two in the range gets rowspan 2. Covered places write no td, since the
            // spans take them up, but a wholly covered row still writes its tr, which rowspan
            // counts.
            const Range area = whole.intersected(range);
            if (area.firstRow != row || area.firstCol != column)
                return;
            html += QLatin1String("<td");
            if (area.rowCount() > 1)
                html += QStringLiteral(" rowspan=\"%1\"").arg(area.rowCount());
            if (area.colCount() > 1)
                html += QStringLiteral(" colspan=\"%1\"").arg(area.colCount());
            const QString style = styles.at(row, column);
            static const QRegularExpression color(QStringLiteral("background-color:(#\\w+)"));
            if (const QRegularExpressionMatch match = color.match(style); match.hasMatch())
                html += QStringLiteral(" bgcolor=\"%1\"").arg(match.captured(1)); // spreadsheets read nothing from a style
            html += sizeAndStyle(table, area, style) + QLatin1Char('>');
            // The text is told whether the cell paints a colour of its own behind it, see-through
            // ones included, or lies on the page.
            if (KTextStreamBase *text = textOf(table->cellAt(row, column)))
                html += htmlParagraphsOf(text, { 0, text->GetLength() - 1 }, style.contains(QLatin1String("background-color")) ? HtmlGround::Own : HtmlGround::Page);
            html += QLatin1String("</td>");
        });
    return html + QLatin1String("</tr></table>");
}

// ---- Plain text

static QString withoutLast(const QString &characters, const QString &plain)
{
    int end = plain.size();
    while (end > 0 && characters.contains(plain[end - 1]))
        --end;
    return plain.left(end);
}

QString shownTextIn(const QMimeData *data)
{
    // Missing and empty data look the same here; both fall back to the ordinary text.
    const QByteArray shown = data->data(QLatin1String(kShownCells));
    return shown.isEmpty() ? data->text() : QString::fromUtf8(shown);
}

bool hasColumns(const QString &plain)
{
    const QStringList lines = plain.split('\n');
    // Trimmed first, so a tab that merely indents or ends a line does not count as a column.
    return std::any_of(lines.begin(), lines.end(), [](const QString &line) { return line.trimmed().contains('\t'); });
}

static QVector<QStringList> splitIntoCells(const QString &plain, QChar separator = QLatin1Char('\t'))
{
    // Line ends at the very end go, or an empty row would follow the last one. Empty text still
    // gives one row with one empty cell, so callers may rely on rows.first().
    const QString text = withoutLast(QStringLiteral("\r\n"), plain).replace(QLatin1String("\r\n"), QLatin1String("\n"));
    QVector<QStringList> rows(1);
    for (int at = 0;; ++at) {
        // Quotes hold a cell together when they end where it ends.
        int quote = at < text.size() && text[at] == '"' ? at + 1 : text.size();
        // Looks for the closing quote and steps over doubled ones. In "a""b" followed by a tab,
        // quote goes 1, 2, 4, 5 and stops there; the four characters between become a"b, and at
        // moves to the tab at 6.
        while (quote < text.size() && (text[quote] != '"' || (quote + 1 < text.size() && text[quote + 1] == '"')))
            quote += text[quote] == '"' ? 2 : 1;
        // A closing quote with anything else behind it makes the quotes ordinary characters: "Yes"
        // he said stays whole, quotes included.
        const bool isQuoted = quote < text.size() && (quote + 1 == text.size() || text[quote + 1] == separator || text[quote + 1] == '\n');
        if (isQuoted) {
            rows.last().append(text.mid(at + 1, quote - at - 1).replace(QLatin1String("\"\""), QLatin1String("\"")));
            at = quote + 1;
        } else {
            const int start = at;
            while (at < text.size() && text[at] != separator && text[at] != '\n' && text[at] != '\v')
                ++at;
            rows.last().append(text.mid(start, at - start));
        }
        // Tested after a cell was added, so a separator at the end of the text yields one more,
        // empty cell: a and a tab give two.
        if (at >= text.size())
            return rows;
        // Anything but a separator here is a line break or a vertical tab, and starts a new row.
        if (text[at] != separator)
            rows.append(QStringList());
    }
}

QVector<QStringList> cellsInCsv(const QString &plain)
{
    // Semicolons are tried first, because cells between them may hold commas: 1,5;2,5 is two
    // cells, not three.
    for (const QChar separator : { QLatin1Char(';'), QLatin1Char(',') }) {
        const QVector<QStringList> rows = splitIntoCells(plain, separator);
        const int width = rows.first().size();
        const auto isOther = [width](const QStringList &row) { return row.size() != width; };
        // Takes at least two rows and two columns, all rows equally wide. isText relies on this,
        // as it starts at the second cell.
        if (plain.contains(QLatin1Char('\t')) || rows.size() < 2 || width < 2 || std::any_of(rows.begin(), rows.end(), isOther))
            continue;
        // Commas also stand in sentences, "Men, 35", and in amounts, "1,024".
        const auto isText = [](const QStringList &row) {
            return std::any_of(row.begin() + 1, row.end(), [](const QString &cell) { return cell.startsWith(QLatin1Char(' ')); });
        };
        const auto isAmount = [](const QStringList &row) { return chart::typedAmount(row.join(QLatin1Char(','))).has_value(); };
        // Semicolons need no further proof. With commas, 1,024 above 2,048 is refused because both
        // rows read as amounts; a single row that does not is enough to accept the rest, unless a
        // cell after the first starts with a space.
        if (separator == QLatin1Char(';') || (std::none_of(rows.begin(), rows.end(), isText) && !std::all_of(rows.begin(), rows.end(), isAmount)))
            return rows;
    }
    return {};
}

CellBlock splitTextIntoGrid(const QString &plain)
{
    const QVector<QStringList> texts = splitIntoCells(plain);
    CellBlock block { texts.size(), 1, {} };
    block.repeats = false;
    for (int row = 0; row < texts.size(); ++row) {
        // Rows may differ in length. The longest sets the width, and the places a shorter one
        // lacks get no cell in the block.
        block.columns = std::max(block.columns, texts[row].size());
        for (int column = 0; column < texts[row].size(); ++column) {
            // The text is captured by value: the block is returned and filled later, when texts is
            // gone.
            block.cells.push_back({ { row, row + 1, column, column + 1 }, [text = texts[row][column]](CellModel *to, bool) {
                                       insertPlainText(dynamic_cast<KTextStreamBase *>(to->makeTextFrame()->ensureTextStream()), 0, text);
                                   } });
        }
    }
    return block;
}

// ---- Markup

CellBlock cellsInHtml(const QMimeData *data, HtmlLook look)
{
    if (!htmlIn(data).contains(QLatin1String("<table"), Qt::CaseInsensitive))
        return {};
    const KImportHtml page = wholePageIn(data);
    // Anything beside the table makes a second piece, and then the block stays empty, so that the
    // rest is not lost by taking the table alone.
    return page.pieces().size() == 1 ? cellsOf(page.pieces().front(), look) : CellBlock();
}

bool isMostlyTable(const QMimeData *data)
{
    if (!htmlIn(data).contains(QLatin1String("<table"), Qt::CaseInsensitive))
        return false;
    int rows = 0, lines = 0;
    const KImportHtml page = wholePageIn(data);
    // A table of one column counts its rows as lines, just like paragraphs. Six rows of a wider
    // table beside three paragraphs pass, five do not.
    for (const HtmlPiece &piece : page.pieces())
        (piece.table && piece.table->columns > 1 ? rows : lines) += piece.table ? piece.table->rows : int(piece.paragraphs.size());
    return rows && rows >= 2 * lines;
}

CellBlock colouredCellInHtml(const QString &html, HtmlLook look)
{
    const KImportHtml page(html, {}, KImportHtml::Cells);
    const std::shared_ptr<const KHtmlTableGrid> table = page.pieces().size() == 1 ? page.pieces().front().table : nullptr;
    // The pointer is null both when there are several pieces and when the one piece is no table,
    // so this single test covers both.
    return table && table->cells.size() == 1 && table->cells.front().style.background.isValid() ? cellsOf(page.pieces().front(), look) : CellBlock();
}

/// Plain text makes 12.51 of 12.5 with the mark of a note, and 106 of a million.
static QString withRaised(const QString &before, const QString &raised)
{
    static const QRegularExpression power(QStringLiteral("(^|[^0-9.,])10$")), mark(QStringLiteral("^\\s*([0-9*\u2020\u2021,]+|\\[.*\\])\\s*$"));
    // Drops the raised part when it looks like a note mark behind a number: 12.5 with a raised 1
    // stays 12.5. A 10 standing alone or after a sign that is not part of a number counts as the
    // base of a power, so its 6 is kept as a raised sign; 110 does not. After a letter, as in m
    // with a raised 2, the sign is kept too.
    if (!before.isEmpty() && before.back().isDigit() && !before.contains(power) && raised.contains(mark))
        return before;
    return before + positionedSigns(raised, 1);
}

static bool isMore(const QVector<QStringList> &plain, const KHtmlTableGrid &table)
{
    const auto isWider = [&table](const QStringList &row) { return row.size() > table.columns; };
    // One longer row is enough. A table marked as cut is left out, as its size says nothing about
    // what the text has in addition.
    return !table.isCut && (plain.size() > table.rows || std::any_of(plain.begin(), plain.end(), isWider));
}

bool hidesCells(const QMimeData *data)
{
    if (!data || !data->hasHtml() || !data->hasText())
        return false;
    const KImportHtml page(htmlIn(data), {}, KImportHtml::Figures);
    // Plain text of five rows beside a table of three tells that the markup leaves cells out. This
    // holds only when the table is the sole piece, since other text would add rows as well.
    return page.pieces().size() == 1 && page.pieces().front().table && isMore(splitIntoCells(data->text()), *page.pieces().front().table);
}

QVector<QStringList> cellTextsIn(const QMimeData *data)
{
    const KImportHtml page(htmlIn(data), {}, KImportHtml::Figures);
    const auto piece = std::find_if(page.pieces().begin(), page.pieces().end(), [](const HtmlPiece &one) { return bool(one.table); });
    // Browsers leave no places in their plain text for what merged cells cover, and all behind them would move to the left.
    const auto isOther = [](const KHtmlTableCell &cell) { return cell.area.rowCount() > 1 || cell.area.colCount() > 1 || hasRaised(cell.paragraphs); };
    const QVector<QStringList> plain = splitIntoCells(data->text());
    // Markup is preferred only when its sole piece is a table and it shows what plain text loses
    // or adds: merged cells, raised signs or additional cells. The comparison with end() must come
    // before piece is used.
    const bool isClearer = page.pieces().size() == 1 && piece != page.pieces().end()
        && (page.isClearerThanPlain() || std::any_of(piece->table->cells.begin(), piece->table->cells.end(), isOther) || isMore(plain, *piece->table));
    // Without plain text the markup is used in any case, and then the first table counts even
    // among other pieces.
    if (!data->text().isEmpty() && !isClearer)
        return plain;
    if (piece == page.pieces().end())
        return {};
    QStringList row;
    for (int i = 0; i < piece->table->columns; ++i)
        row.append(QString());
    // Filled with empty strings beforehand, so places under merged cells keep their columns and
    // the text lands in the top left one.
    QVector<QStringList> rows(piece->table->rows, row);
    for (const KHtmlTableCell &cell : piece->table->cells) {
        QStringList lines;
        for (const HtmlParagraph &paragraph : cell.paragraphs) {
            lines.append(QString());
            // Runs must be added in order, because withRaised judges a raised one by the
            // characters before it in the same paragraph.
            for (const HtmlRun &run : paragraph.runs)
                lines.last() = run.font.position > 0 ? withRaised(lines.last(), run.text) : lines.last() + run.text;
        }
        rows[cell.area.firstRow][cell.area.firstCol] = lines.join(QLatin1Char('\n'));
    }
    return rows;
}
