#pragma once
// The chart that the user works on, and what commands do with it.
#include "core/chart/chart_edit.h"
#include "core/base/types.h"

#include <functional>
#include <memory>

class AbstractLayerControl;
struct IKMsgHandler;
struct IKTextTransactionTool;
struct NamedText;
namespace chart {
class KCTChartLayer;
class KCTChartLayerControl;
}

namespace charts {
/// Its control in the active pane; null without one.
chart::KCTChartLayerControl *active();
bool canChange();
/// The one whose cells people may change here: it lies in no workbook of its own. Null without one.
chart::KCTChartLayer *withCells();
/// The element that is selected in it.
chart::PartRef element();

/// The chart as it is now, for looking only; null without one. Valid until the next change.
const chart::Node *shown();

/// One undo step; nothing without a chart that may be changed.
using Edit = std::function<void(chart::Node &root)>;
void change(const NamedText &name, const Edit &edit);
/// All series and points get colours of the page, by the number of `applyPalette`.
void recolor(const NamedText &name, int palette, const Edit &edit = {});
/// The steps of the presentation that holds the chart, which needn't be the one in front. Null once the chart is gone.
IKTextTransactionTool *historyOf(const chart::KCTChartLayer *chart);
/// The same for one certain chart, whatever is selected. The workbook is made when the chart has none.
using DataEdit = std::function<void(chart::Node &root, chart::Workbook &workbook)>;
void changeData(chart::KCTChartLayer *chart, const NamedText &name, const DataEdit &edit);

/// A kind, or a file with the looks of another chart; neither: the user gave up.
struct Choice {
    chart::ChartType type = chart::NoChartType;
    QString templateFile;
    bool isNone() const { return !type && templateFile.isEmpty(); }
};
/// On the slide in front, selected. E_FAIL when the template holds no chart: then nothing is left.
HRESULT insert(const Choice &choice);
/// The selected chart becomes one of that kind; without one, a new chart comes.
HRESULT applyChartType(chart::ChartType type);

/// What the chart that is changed would become: one of that kind, or one with the looks of another chart.
using Outcome = std::function<std::unique_ptr<chart::Node>(chart::ChartType type, const chart::Node *looks)>;

/// Dialogs lie above and say how kinds are chosen and data are edited.
struct Windows {
    /// outcome: empty for a new chart.
    Choice (*askForType)(chart::ChartType now, const Outcome &outcome) = nullptr;
    /// Empty: the user gave up.
    QString (*askForTemplateName)() = nullptr;
    void (*editData)(chart::KCTChartLayer *chart) = nullptr;
};
void setWindows(const Windows &windows);
/// Shows the cells of the selected chart to people; false without one.
bool editData();
}

/// A double click on a title begins typing in it, on anything else of a chart it opens the format pane.
IKMsgHandler *createChartOpener(AbstractLayerControl *shapes);
