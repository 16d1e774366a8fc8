#pragma once
#include "vyn/io/html/import_html.h"

struct HtmlCell {
    KObjTableCellRange area;
    std::vector<HtmlParagraph> paragraphs;
    HtmlStyle style;
};

struct HtmlTable {
    int rows = 0, columns = 0;
    std::vector<HtmlCell> cells;
    std::vector<double> widths, heights; ///< points; 0: not said
};
