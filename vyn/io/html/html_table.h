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
    std::vector<double> widths, heights; ///< points; 0: not said
};
