#pragma once
// What a cell looks like: by itself, else by the part of the table's style that it belongs to.
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_range.h"
#include "vyn/tables/styles/table_style.h"

namespace objtable {

class TableGraphic;

/// Answers for any place in the grid. Made for one use.
class TableProperties {
public:
    explicit TableProperties(const TableGraphic *table);

    /// The cell's own fill comes first. Null: nothing is painted.
    struct Fill {
        drawing::Fill own;
        drawing::StyleMatrixReference reference; ///< to the theme, while `own` is null
    };
    Fill fill(int row, int column) const;
    /// On one side of the place; neighbours agree on it. `fromStyle`, if given: whether no cell says it itself.
    bool line(CellPart part, int row, int column, LineProp &out, bool *fromStyle = nullptr) const;
    /// Null without any.
    zav::KStyleSheet *textStyle(int row, int column) const;
    /// What the style says; empty when it says nothing.
    drawing::Color textColor(int row, int column) const;

private:
    /// The parts of the style that this place belongs to, the smallest first, until the visitor answers true.
    template <class Visit> void visitParts(int row, int column, bool isFill, Visit visit) const;
    using Has = bool (*)(const TablePartStyle &);
    /// The part of the style that says something of this place.
    const TablePartStyle *partFor(int row, int column, Has has, bool isFill) const;
    bool ownLine(CellPart part, int row, int column, drawing::Outline &out) const;
    bool getLeftLineProp(int row, int column, LineProp &out) const;
    bool getTopLineProp(int row, int column, LineProp &out) const;
    bool getRightLineProp(int row, int column, LineProp &out) const;
    bool getBottomLineProp(int row, int column, LineProp &out) const;
    bool wholeLine(int line, int last, bool horizontal, LineProp &out) const;
    bool firstColRight(int row, LineProp &out) const;
    bool lastColLeft(int row, LineProp &out) const;
    bool firstRowBottom(const KObjTableCellRange &area, LineProp &out) const;
    bool lastRowTop(const KObjTableCellRange &area, LineProp &out) const;
    bool uses(unsigned options) const;

    const TableGraphic *m_table;
    TableStylePtr m_style;
    int m_rows, m_columns;
};

}
