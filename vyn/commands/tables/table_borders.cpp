#include "vyn/commands/tables/table_borders.h"

#include "core/drawing/outline.h"
#include "core/runtime/texts.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/tables/table_drawing.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/tables/model/table_edit.h"
#include "vyn/tables/model/table_graphic.h"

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

constexpr struct {
    ULONG id;
    unsigned lines;
} kBorders[] = { { 4000, Outside }, { 4001, Outside | Inside }, { 4002, Inside },
    { 4003, Outside | Inside | Down | Up }, { 4004, Top }, { 4005, Bottom }, { 4006, Left }, { 4007, Right },
    { 4008, InsideH }, { 4009, InsideV }, { 4010, Down }, { 4011, Up } };
constexpr ULONG NoBorders = 4003;

drawing::Outline &currentPen()
{
    static drawing::Outline pen = [] {
        constexpr double Point = 12700;
        drawing::Outline line;
        line.setWidth(Point);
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
    for (CellModel *cell : table->cellsIn(cells)) {
        if (lines & Down)
            cell->setLine(DownDiagonal, pen);
        if (lines & Up)
            cell->setLine(UpDiagonal, pen);
    }
}

class BorderCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        if (!tables::canChange())
            return E_FAIL;
        tables::drawBorders(id);
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(tables::canChange());
        return S_OK;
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

void tables::choosePen(const drawing::Outline &line)
{
    setPen(line);
    if (!isDrawing())
        drawBorders(AllBorders);
}

void tables::drawBorders(ULONG command)
{
    const auto found = std::find_if(
        std::begin(kBorders), std::end(kBorders), [command](const auto &border) { return border.id == command; });
    drawing::Outline none;
    none.setFill(drawing::Fill::No);
    static const NamedText name { "vyn_objtable", "Cell Border", "ObjTable_CellBorder" };
    change(name, [&](TableGraphic *table, const Range &cells) {
        draw(table, cells, found->lines, command == NoBorders ? none : currentPen());
        return Range();
    });
}

CommandRows tableBorderCommands()
{
    static BorderCommand command;
    CommandRows rows;
    for (const auto &border : kBorders)
        rows.push_back({ CommandRow::Document, border.id, { StateEnabled }, &command });
    return rows;
}
