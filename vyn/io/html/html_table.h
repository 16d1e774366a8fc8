#pragma once
#include "vyn/io/html/import_html.h"

struct KHtmlTableCell {
    KObjTableCellRange area;
    std::vector<HtmlParagraph> paragraphs;
    std::vector<HtmlPiece> inner; ///< pictures and tables, which lie over the cell below its text
    HtmlStyle style;
};

struct KHtmlTableGrid {
    int rows = 0, columns = 0;
    std::vector<KHtmlTableCell> cells;
    std::vector<HtmlParagraph> caption; ///< stands above
    bool toLeft = false; ///< the first column stands at the right
    int headingRows = 0; ///< above all others they name the columns
    bool isCut = false; ///< it was larger than tables may be
    std::vector<double> widths, heights; ///< points; 0: not said

    /// The rows where it can be cut without cutting a cell; 0 and their number are among them.
    std::vector<int> cuts() const;
    /// A table of its own, below as many of the first rows of this one as are repeated.
    KHtmlTableGrid rowsFrom(int first, int end, int repeated) const;
};
