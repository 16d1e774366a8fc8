/*
 * Draws, removes and restyles the borders of the selected cells, and holds the one pen that they
 * are drawn with. Commands for width, dash and colour change a copy of that pen and put it back
 * with tables::setPen; the border commands then draw with it. Whether a border button is on, and
 * whether a click draws or erases, both follow from counting the lines in the selection: how many
 * there are, how many are visible and how many look like the pen. The counts are kept between
 * calls, as each button asks for them.
 */
#include "vyn/commands/tables/table_borders.h"

#include "core/base/units.h"
#include "core/drawing/command_color.h"
#include "core/layer/command_ids.h"
#include "core/layer/root_model.h"
#include "core/runtime/texts.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/tables/table_drawing.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/cell_formats.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

#include <map>

using namespace objtable;
using Range = KObjTableCellRange;

namespace {

/// Which lines of a range a command means.
enum Lines : unsigned {
    Top = 1,
    Bottom = 2,
    Left = 4,
    Right = 8,
    InsideH = 16,
    InsideV = 32,
    Down = 64,
    Up = 128,
    Outside = Top | Bottom | Left | Right,
    Inside = InsideH | InsideV,
};

// Ties each command to the lines it means. BorderCommand is registered from this same table, so a
// new row here brings a new command.
constexpr struct {
    ULONG id;
    unsigned lines;
} kBorders[] = { { 4000, Outside }, { 4001, Outside | Inside }, { 4002, Inside },
    { 4003, Outside | Inside | Down | Up }, { 4004, Top }, { 4005, Bottom }, { 4006, Left }, { 4007, Right },
    { 4008, InsideH }, { 4009, InsideV }, { 4010, Down }, { 4011, Up } };
constexpr ULONG NoBorders = 4003;

// The id has to stand in kBorders, as the result of the search is used at once.
unsigned linesOf(ULONG command)
{
    return std::find_if(std::begin(kBorders), std::end(kBorders), [command](const auto &border) { return border.id == command; })->lines;
}

// One pen for the whole program, made at the first call: one point wide, the first dash, in Text1.
// It is handed out by reference, and tables::setPen writes through that.
drawing::Outline &currentPen()
{
    static drawing::Outline pen = [] {
        drawing::Outline line;
        line.setWidth(EmuPerPoint);
        line.setDashType(kBorderDashes.front());
        line.setFill(drawing::Fill(drawing::Color(drawing::Color::Text1)));
        return line;
    }();
    return pen;
}

void draw(TableGraphic *table, const Range &cells, unsigned lines, const drawing::Outline &pen)
{
    for (int line = cells.firstRow; line <= cells.endRow; ++line) {
        const unsigned which = line == cells.firstRow ? Top : line == cells.endRow ? Bottom : InsideH;
        if (lines & which)
            drawAcross(table, line, cells, pen);
    }
    for (int line = cells.firstCol; line <= cells.endCol; ++line) {
        const unsigned which = line == cells.firstCol ? Left : line == cells.endCol ? Right : InsideV;
        if (lines & which)
            drawDown(table, line, cells, pen);
    }
    // Diagonals belong to a cell and not to a line between cells, so they are set cell by cell.
    for (CellModel *cell : table->cellsIn(cells)) {
        if (lines & Down)
            cell->setLine(DownDiagonal, pen);
        if (lines & Up)
            cell->setLine(UpDiagonal, pen);
    }
}

void drawBorders(ULONG command, const drawing::Outline &pen)
{
    tables::change("Edit Table Borders", [&](TableGraphic *table, const Range &cells) {
        draw(table, cells, linesOf(command), pen);
        return Range();
    });
}

/// In all that people choose of it.
bool looksLikePen(const drawing::Outline &line)
{
    const drawing::Outline &pen = currentPen();
    return line.width() == pen.width() && line.dashType() == pen.dashType() && line.fill() == pen.fill();
}

// Each line adds one to lines and at most one to the other two, so shown and likePen stay within
// lines, also when sides are summed up. Equal numbers mean that the whole lot is visible, or looks
// like the pen.
struct Shown {
    int lines = 0, shown = 0, likePen = 0;
};
/// All buttons ask. So the lines are counted once, until something changes.
Shown countLines(TableGraphic *table, const Range &cells, oldapi::VyBorderType border)
{
    struct Known {
        const TableGraphic *table = nullptr;
        uint32_t changeNumber = 0;
        Range cells;
        drawing::Outline pen;
        std::map<oldapi::VyBorderType, Shown> counts {};
    };
    static Known known;
    const uint32_t changeNumber = table->getRoot()->changeNumber();
    // The pen is part of the key because likePen depends on it: choosing another width changes no
    // table, and the old counts would still seem right.
    if (known.table != table || known.changeNumber != changeNumber || known.cells != cells || !(known.pen == currentPen()))
        known = { table, changeNumber, cells, currentPen() };
    // A border that was not asked for yet starts with zeros and is counted below. The buttons for
    // all borders and for outside borders both need the top line, and the second one finds it
    // here.
    const auto [count, isNew] = known.counts.try_emplace(border);
    if (isNew) {
        eachOf(*cellLines(table, cells, border), FormatReach::Members, [&all = count->second](FormatItem &item) {
            const drawing::Outline line = item.line();
            ++all.lines;
            all.shown += line.fill().type() != drawing::FillNone;
            all.likePen += looksLikePen(line);
        });
    }
    return count->second;
}

/// Of the lines that a command means in the selected cells.
Shown shownLines(ULONG command)
{
    // Both callers ask tables::canChange() first, since the active table control is used here
    // right away.
    Shown all;
    VynObjTableControl *control = tables::active();
    constexpr struct {
        unsigned line;
        oldapi::VyBorderType border;
    } sides[] = { { Top, oldapi::vyBorderTop }, { Bottom, oldapi::vyBorderBottom }, { Left, oldapi::vyBorderLeft },
        { Right, oldapi::vyBorderRight }, { InsideH, oldapi::vyBorderInsideHorizontal },
        { InsideV, oldapi::vyBorderInsideVertical }, { Down, oldapi::vyBorderDiagonalDown }, { Up, oldapi::vyBorderDiagonalUp } };
    for (const auto &side : sides) {
        if (!(linesOf(command) & side.line))
            continue;
        const Shown some = countLines(control->table(), tables::cells(control), side.border);
        all.lines += some.lines;
        all.shown += some.shown;
        all.likePen += some.likePen;
    }
    return all;
}

/// The line that borders get next, by its numbers.
class KCommand_TableBorders final : public CommandHandler {
public:
    using CommandHandler::CommandHandler;

private:
    // The one number outside kBorderDashes that the dash command accepts; tables::setDash takes
    // the line away for it.
    static constexpr int NoBorder = -2;

    HRESULT run(const CommandCall &call) override
    {
        // The index goes before the value, and the usual number stands in where neither is given:
        // width 3, which is 1 point in kBorderPoints, or 0 for the first dash and for Text1.
        const int usual = call.id == CmdTableBorderWidth ? 3 : 0, value = call.number(StateIndex, call.number(StateValue, usual));
        drawing::Outline line = currentPen();
        if (call.id == CmdTableBorderColor) {
            line.setFill(drawing::Fill(value ? drawing::fromCommandColor(uint32_t(value)) : drawing::Color(drawing::Color::Text1)));
        } else {
            const bool isWidth = call.id == CmdTableBorderWidth;
            const size_t count = isWidth ? kBorderPoints.size() : kBorderDashes.size();
            // The cast turns negative numbers into huge ones, so one comparison catches both ends.
            // There are 9 widths, so 8 is the last that passes.
            if (size_t(value) >= count && (isWidth || value != NoBorder))
                return E_INVALIDARG;
            if (isWidth)
                line.setWidth(kBorderPoints[size_t(value)] * EmuPerPoint);
            else
                tables::setDash(line, value);
        }
        tables::setPen(line);
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(tables::canChoosePen() && !(call.id == CmdTableBorderWidth && tables::isPenEmpty()));
    }
};

class BorderCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (!tables::canChange())
            return E_FAIL;
        const Shown now = shownLines(call.id);
        // There is nothing to do when no line is visible to remove, or when the selection has no
        // line of the wanted kind.
        if (call.id == NoBorders ? !now.shown : !now.lines)
            return S_FALSE;
        // Say the bottom lines are visible at 1 point and the pen is set to 3 points. The first
        // click finds likePen below lines and redraws them at 3 points; the next finds them equal
        // and takes the lines away.
        const bool isOn = call.number(StateChecked, now.shown == now.lines);
        // Lines in another look than the chosen one get that before they go.
        const bool isRestyled = now.likePen < now.lines;
        drawing::Outline none;
        none.setFill(drawing::Fill::No);
        drawBorders(call.id, call.id == NoBorders || (isOn && !isRestyled) ? none : currentPen());
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Without a table that can be changed nothing is counted; the empty Shown then disables
        // the button.
        const bool can = tables::canChange();
        const Shown now = can ? shownLines(call.id) : Shown();
        item.setEnabled(now.lines);
        // The button for no borders is on when nothing is visible. For the others lines must not
        // be 0, or a selection without such lines would count as fully bordered.
        item.setChecked(can && (call.id == NoBorders ? !now.shown : now.lines && now.shown == now.lines));
    }
};

}

const drawing::Outline &tables::pen()
{
    return currentPen();
}

void tables::setPen(const drawing::Outline &line)
{
    currentPen() = line;
}

bool tables::canChoosePen()
{
    return canChange() || isDrawing();
}

bool tables::isPenEmpty()
{
    return currentPen().fill().type() == drawing::FillNone;
}

void tables::setDash(drawing::Outline &line, int dash)
{
    static drawing::Fill before { drawing::Color(drawing::Color::Text1) }; // comes back with the next kind of line
    if (dash < 0 || size_t(dash) >= kBorderDashes.size()) {
        // An empty fill is not remembered. Taking the line away twice would otherwise lose the
        // colour that the next dash should bring back.
        if (line.fill().type() != drawing::FillNone)
            before = line.fill();
        line.setFill(drawing::Fill(drawing::Fill::No));
        return;
    }
    line.setDashType(kBorderDashes[size_t(dash)]);
    if (line.fill().type() == drawing::FillNone)
        line.setFill(before);
}

static BorderCommand command(kBorders, NeedsChange);
static KCommand_TableBorders pen({ "TableBorderStyle", "TableBorderWidth", "TableBorderColor" }, NeedsChange);
