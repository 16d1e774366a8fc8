// What the Home tab does to a selected chart.
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/shape_text_commands.h"
#include "core/layer/command_ids.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace chart;

namespace {

struct ChartText : testing::Test, drawing::EditedDocument {
    drawing::AbstractShape *frame = add(drawing::ShapeRect, { 1000, 1000, 6000, 4000 });
    KCTChartLayer *chart = adopt<KCTChartLayer>(frame, new KCTChartLayer);
    drawing::KDgTxCmds_ShapeTree commands;

    ChartText()
    {
        Workbook book;
        const std::unique_ptr<Node> root = newChart(ColumnClustered, book);
        setTitle(*root->make("c:chart"), QStringLiteral("Sales"));
        chart->setMarkup(root->toMarkup());
        commands.RegisterTo(control);
        control->shapeSelection()->selectModel(frame, ReplaceSelection);
    }
    const SceneText::Run &wordsOf(Part part)
    {
        for (const SceneText &text : chart->scene({ 6000, 4000 })->texts) {
            if (text.of.part == part)
                return text.runs.front();
        }
        throw std::runtime_error("no words");
    }
};

}

TEST_F(ChartText, isFormattedByTheCommandsOfTheHomeTab)
{
    ICommandHandle *font = commands.GetCmdBasicFont();
    ASSERT_TRUE(state(font, CmdBold, StateEnabled));
    EXPECT_FALSE(state(font, CmdUnderline, StateEnabled));
    const int title = wordsOf(Part::Title).size, axis = wordsOf(Part::Axis).size;
    ASSERT_NE(title, axis);

    EXPECT_EQ(S_OK, run(font, CmdBold));
    EXPECT_TRUE(state(font, CmdBold, StateChecked));
    EXPECT_TRUE(wordsOf(Part::Axis).bold);
    EXPECT_EQ(S_OK, run(font, CmdBold));
    EXPECT_FALSE(wordsOf(Part::Title).bold);

    EXPECT_EQ(S_OK, run(commands.GetCmdChangeFontSize(), CmdIncreaseFontSize));
    EXPECT_EQ(_TxStepFontSize(title / 5, true) * 5, wordsOf(Part::Title).size) << "each from its own size";
    EXPECT_EQ(_TxStepFontSize(axis / 5, true) * 5, wordsOf(Part::Axis).size);
}
