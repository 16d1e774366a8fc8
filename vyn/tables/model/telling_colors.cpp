/*
 * Tells grounds and letter colours that carry a meaning from those that are a table's design. For
 * grounds, tellingCells() gathers the look of each cell, findDesign() judges them by what most
 * cells of a row share and how rows repeat, and coloured cells that don't fit are the telling
 * ones. For letters, colorOfLosses() finds a colour that negative figures alone have, and
 * colorLosses() gives it out anew after figures have changed.
 */
#include "vyn/tables/model/telling_colors.h"

#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/shape.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/tables/model/table_graphic.h"

#include <QRegularExpression>

#include <numeric>
#include <optional>

namespace objtable {

/// Whether rows have several colours. Bands of a design are grey or tints of one.
static bool haveHuesApart(const std::vector<QColor> &rows)
{
    // Channels less than 16 apart count as grey and have no say. Hues are measured from the first
    // row that isn't grey.
    constexpr int Grey = 16, Apart = 12;
    int first = -1;
    return std::any_of(rows.begin(), rows.end(), [&first](const QColor &color) {
        const auto [least, most] = std::minmax({ color.red(), color.green(), color.blue() });
        if (most - least < Grey)
            return false;
        first = first < 0 ? color.hsvHue() : first;
        const int way = std::abs(color.hsvHue() - first);
        // Hues lie on a circle: 350 and 5 are 345 apart one way but 15 the other, which is still
        // more than 12.
        return std::min(way, 360 - way) > Apart;
    });
}

/// Two tints in turn, but for rows that came later.
static bool areAlmostAlike(const std::vector<QColor> &rows)
{
    // Each channel is compared with that of the first row, so 200 and 239 are alike, 200 and 240
    // are not. rows must not be empty, because of front().
    constexpr int Alike = 40;
    return std::all_of(rows.begin(), rows.end(), [&first = rows.front()](const QColor &color) {
        return std::max({ std::abs(color.red() - first.red()), std::abs(color.green() - first.green()), std::abs(color.blue() - first.blue()) }) < Alike;
    });
}

bool isName(const KObjTableCellRange &cell, int columns)
{
    // In narrower tables the first column is counted with the rest of its row.
    return !cell.firstCol && cell.firstRow && columns > 3;
}

std::vector<bool> findDesign(const std::vector<CellGround> &cells, int rows, int columns, int headings)
{
    // Without known headings the first row is still kept out of the pattern that the others have
    // to follow, as it may be one.
    const size_t body = size_t(std::max(headings, 1)); // its first row
    using Ground = std::pair<QRgb, int>;
    std::vector<std::map<Ground, int>> grounds;
    grounds.resize(size_t(rows));
    std::map<Ground, int> names;
    // Names are counted apart, so that a coloured first column doesn't spoil the majority of its
    // row. A merged cell counts once, in its first row.
    for (const CellGround &cell : cells)
        ++(isName(cell.area, columns) ? names : grounds[size_t(cell.area.firstRow)])[cell.look];
    for (const CellGround &cell : cells) { // names of several colours may be squares of a board
        std::map<Ground, int> &row = grounds[size_t(cell.area.firstRow)];
        // Only a look that the row already has gains a vote. A name in a colour of its own adds
        // nothing, not even to the count.
        if (const auto same = row.find(cell.look); isName(cell.area, columns) && names.size() > 1 && same != row.end())
            ++same->second;
    }
    std::vector<std::optional<Ground>> common(grounds.size()); // of more than half of a row
    for (size_t row = 0; row < grounds.size(); ++row) {
        const int count = std::accumulate(grounds[row].begin(), grounds[row].end(), 0, [](int sum, const auto &one) { return sum + one.second; });
        for (const auto &[ground, alike] : grounds[row]) {
            // More than half, so at most one ground can win: 3 of 5 do, 2 of 4 don't. A row
            // without a winner, or one in which no cell starts, has no common ground.
            if (2 * alike > count)
                common[row] = ground;
        }
    }
    const size_t turn = rows < int(body) + 4 ? 1 : 2; // with fewer rows nothing comes again
    bool isDesigned = rows > 1;
    // With one heading and 5 rows, rows 1 and 2 are free, row 3 must be like 1 and row 4 like 2.
    // With 4 rows turn is 1, and rows 2 and 3 must be like the one before.
    for (size_t row = body; row < common.size(); ++row)
        isDesigned &= common[row] && (row < body + turn || common[row] == common[row - turn]);
    // Rows of several colours say what they belong to. Among them only letters of its own make the first one a heading.
    std::vector<QColor> colors;
    // From headings on, not from body: a first row that isn't known to be a heading counts as one
    // of the rows. Those without a common ground become black, which haveHuesApart() passes over
    // as grey.
    for (size_t row = size_t(headings); row < common.size(); ++row)
        colors.emplace_back(common[row] ? common[row]->first : 0);
    const bool doRowsTell = haveHuesApart(colors);
    const auto isFilled = [](const std::optional<Ground> &row) { return row && row->first; };
    // Rescues rows that broke the turn, if all have a ground and there are at least two of them.
    // The last rows - body colours are those of the body, whether or not the first row is among
    // them.
    if (rows > int(body) + 1 && std::all_of(common.begin() + int(body), common.end(), isFilled))
        isDesigned |= areAlmostAlike({ colors.end() - (rows - int(body)), colors.end() });
    // Last, so that rows of several hues overrule both tests above.
    isDesigned &= !doRowsTell;

    std::vector<bool> isDesign;
    for (const CellGround &cell : cells) {
        const size_t row = size_t(cell.area.firstRow);
        const auto hasGround = [&cell](const auto &some) { return some.count(cell.look) > 0; };
        const bool isElsewhere = std::any_of(grounds.begin() + int(body), grounds.end(), hasGround);
        // A colour that comes again among the rows below isn't one of a heading. A first row that
        // isn't known to be one also loses this when the rows tell something.
        const bool isHeading = row < body && (headings || !doRowsTell) && rows > 1 && columns > 1 && !isElsewhere;
        const bool isAlike = common[row] == cell.look || (isName(cell.area, columns) && names.size() == 1 && !isElsewhere);
        isDesign.push_back(isAlike && (isDesigned || isHeading));
    }
    // So is a first column of one colour, with or without its heading.
    std::set<Ground> first, others;
    for (const CellGround &cell : cells) {
        if (cell.area.firstRow >= int(body))
            (cell.area.firstCol ? others : first).insert(cell.look);
    }
    // Needs two rows below the headings, three columns, and a single look in the first column that
    // no other cell below the headings has.
    const bool isColumnDesigned = rows > int(body) + 1 && columns > 2 && first.size() == 1 && !others.count(*first.begin());
    for (size_t i = 0; i < cells.size() && isColumnDesigned; ++i)
        isDesign[i] = isDesign[i] || (!cells[i].area.firstCol && first.count(cells[i].look));
    return isDesign;
}

std::set<const CellModel *> tellingCells(const TableGraphic *table)
{
    const drawing::SchemeColorInterpreter colors = table->frame()->colorScheme();
    const std::vector<CellModel *> cells = table->cellsIn(table->wholeRange());
    std::vector<CellGround> grounds;
    for (const CellModel *cell : cells) {
        int row = 0, column = 0;
        table->find(cell, &row, &column);
        const drawing::FillFetcher fill(colors, cell->fill());
        // Invisible fills get the look that stands for none, whatever colour they hold.
        grounds.push_back({ table->area(row, column), fill.isVisible() ? std::pair(fill.fillColor().rgba(), int(fill.type())) : std::pair(QRgb(0), 0) });
    }
    const std::vector<bool> isDesign = findDesign(grounds, table->getRowCount(), table->getColCount(), table->uses(UseFirstRow));
    std::set<const CellModel *> telling;
    for (size_t i = 0; i < cells.size(); ++i) {
        // isDesign has the order of cells, so one index serves all three. Cells without a ground
        // never tell anything.
        if (!isDesign[i] && grounds[i].look.first)
            telling.insert(cells[i]);
    }
    return telling;
}

bool LetterColors::doesTell(const QColor &color) const
{
    constexpr int Vivid = 64;
    const auto usual = std::max_element(m_runs.begin(), m_runs.end(), [](const auto &one, const auto &other) { return one.second < other.second; });
    const auto [least, most] = std::minmax({ color.red(), color.green(), color.blue() });
    // Red 200, green 0, blue 0 has a spread of 200 and passes; 90, 90, 120 has 30 and doesn't.
    // While no run has been counted, vividness alone decides, which colorOfLosses() relies on.
    return most - least >= Vivid && (usual == m_runs.end() || color.rgb() != usual->first);
}

static drawing::Fill letterFill(const CellModel *cell)
{
    const auto *text = cell->textFrame() ? dynamic_cast<KTextStreamBase *>(cell->textFrame()->textstream()) : nullptr;
    const zav::KPropertyBagRef look = text ? text->data().lookOfNew(0, 0) : zav::KPropertyBagRef();
    return look && look.has(Chp::TextColor) ? drawing::innerOf<drawing::DlFill>(look.value(Chp::TextColor)) : drawing::Fill();
}

enum class Figure { None, Gain, Loss };

static Figure figureIn(const CellModel *cell)
{
    // A sign may only come first, and neither letters nor hyphens may follow: "-1,200 €" is a
    // loss, "5 %" a gain, while "12 kg" and "2019-20" are no figures.
    static const QRegularExpression amount(QStringLiteral("^([-\u2212\u2013]?)[^\\w-]*\\d[\\d\\s.,'\u2019]*[^\\w-]*$"));
    AbstractTextStream *text = cell->textFrame() ? cell->textFrame()->textstream() : nullptr;
    const QRegularExpressionMatch found = amount.match(text ? text->text().trimmed() : QString());
    return !found.hasMatch() ? Figure::None : found.captured(1).isEmpty() ? Figure::Gain : Figure::Loss;
}

drawing::Fill colorOfLosses(const TableGraphic *table)
{
    drawing::Fill color;
    const std::vector<CellModel *> cells = table->cellsIn(table->wholeRange());
    // Keeps the first colour found on a loss; later ones are only checked against it.
    for (const CellModel *cell : cells)
        color = color.isNull() && figureIn(cell) == Figure::Loss ? letterFill(cell) : color;
    // Has to hold both ways: a loss in another colour, or any other cell in this one, and there is
    // no colour of losses.
    const auto fits = [&color](const CellModel *cell) { return (letterFill(cell) == color) == (figureIn(cell) == Figure::Loss); };
    const bool doesTell = !color.isNull() && LetterColors().doesTell(table->frame()->colorScheme().toRgb(color.color()));
    return doesTell && std::all_of(cells.begin(), cells.end(), fits) ? color : drawing::Fill();
}

void colorLosses(TableGraphic *table, const KObjTableCellRange &range, const drawing::Fill &color)
{
    drawing::Fill usual; // of the last one: above them stand headings
    for (const CellModel *cell : table->cellsIn(table->wholeRange())) {
        // Read before anything is changed below, and from the whole table, since range may hold no
        // gain.
        if (figureIn(cell) == Figure::Gain && !(letterFill(cell) == color))
            usual = letterFill(cell);
    }
    for (CellModel *cell : table->cellsIn(range)) {
        const Figure figure = figureIn(cell);
        // Only figures whose colour contradicts their sign are touched. A red -5 that became 5 is
        // a gain in the colour of losses and goes back to the usual one.
        if (color.isNull() || figure == Figure::None || (letterFill(cell) == color) == (figure == Figure::Loss))
            continue;
        TextTarget({ wholeText(cell->makeTextFrame()) }).changeRuns([&](IKTextFont *font, const TextPiece &) {
            const drawing::Fill &fill = figure == Figure::Loss ? color : usual;
            // Where gains have no colour of their own, the figure loses its own too.
            return fill.isNull() ? static_cast<KTextFontBase *>(font)->ClearProps({ Chp::TextColor }) : font->SetTextFill(fill);
        });
    }
}

}
