#pragma once
// What the formatting pane says about elements of charts beside their look.
#include "core/app/taskpane/format_pane.h"

class KxVynFormatProperty_Chart : public KxFormatProperty_Chart {
    Q_OBJECT
public:
    using KxFormatProperty_Chart::KxFormatProperty_Chart;
    /// The groups that the selected element has.
    void addChartGroups(KxFormattingTp *pane);
};

/// Null for names that are no group of a chart.
KxFormatGroupContent *createChartGroup(KxFormattingTp *pane, const GUID &id);
