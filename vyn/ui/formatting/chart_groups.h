#pragma once
// What the formatting pane says about elements of charts beside their look.
#include "core/app/taskpane/format_pane.h"

namespace chart {
class Node;
class Workbook;
struct Range;
}

class KxVynFormatProperty_Chart : public KxFormatProperty_Chart {
    Q_OBJECT
public:
    using KxFormatProperty_Chart::KxFormatProperty_Chart;
    /// The groups that the selected element has.
    void addChartGroups(KxFormattingTp *pane);
};

/// Error bars reach as far as the cells say. side: "c:plus" or "c:minus".
void setErrorCells(chart::Node &bars, chart::Node &root, const chart::Workbook &book, const char *side, const chart::Range &cells);

/// Null for names that are no group of a chart.
KxFormatGroupContent *createChartGroup(KxFormattingTp *pane, const GUID &id);
