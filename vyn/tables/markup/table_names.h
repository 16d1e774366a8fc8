/*
 * Pairs the model's table options and cell lines with their markup names; reader and writer walk
 * the same lists, so an entry added here works both ways. Line names need their two-character
 * prefix, which the reader skips.
 */
#pragma once
// How files call what tables number, in the order of files.
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/table_graphic.h"

namespace objtable {

constexpr struct {
    const char *name;
    KTableStyleOptions option;
} kOptionNames[] = { { "firstRow", UseFirstRow }, { "firstCol", UseFirstCol }, { "lastRow", UseLastRow }, { "lastCol", UseLastCol },
    { "bandRow", UseBandRow }, { "bandCol", UseBandCol }, { "rtl", RightToLeft } };

constexpr struct {
    const char *name;
    CellPart line;
} kLineNames[] = { { "a:lnL", LeftLine }, { "a:lnR", RightLine }, { "a:lnT", TopLine }, { "a:lnB", BottomLine },
    { "a:lnTlToBr", DownDiagonal }, { "a:lnBlToTr", UpDiagonal } };

}
