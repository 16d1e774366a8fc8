/*
 * Checks that opening the dialog for changing a chart's type and accepting it untouched leaves the
 * markup of a combined chart the same, byte for byte.
 */
#include "core/app/dialog/message_box.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDialog>

TEST_F(WindowTest, lookingAtTheKindsOfChartsChangesNoneThatPeopleCombined)
{
    using namespace chart;
    ASSERT_EQ(S_OK, charts::insert({ ColumnClustered, {} }));
    KCTChartLayer *layer = charts::active()->chart();
    static const NamedText change { "Change Chart Type" };
    ASSERT_EQ(S_OK, selection::change(change, [&] {
        return layer->edit([](Node &root) {
            changeSeriesType(root, 1, chartTypeFromApi(4), true);
            return S_OK;
        });
    }));
    // Without a real combination here, the comparison at the end would say nothing about combined
    // charts.
    ASSERT_EQ(Combination, typeOf(layer->shown()));
    const QByteArray before = layer->markup();
    // The script has to be in place before the command runs, since it accepts the dialog; it is
    // cleared afterwards.
    prepareTestAnswers({ QVariant::fromValue(KDialogScript([](QDialog *dialog) { dialog->accept(); })) });
    runCommand(CommandCall::here(CmdChangeChartType));
    prepareTestAnswers({});
    EXPECT_EQ(before, layer->markup());
}
