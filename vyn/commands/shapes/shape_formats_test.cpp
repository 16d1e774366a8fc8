/*
 * Runs one command from each table of looks on a selected shape without a text, and checks that
 * only the WordArt one gives it a text.
 */
#include "core/layer/command_ids.h"
#include "core/text/text_frame.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/shell/window/window_for_tests.h"

struct ShapeFormats : WindowTest {
};

TEST_F(ShapeFormats, onlyWordArtBeginsATextInAShape)
{
    for (const bool isWordArt : { false, true }) {
        // Each round needs a new shape, since the WordArt command leaves a text behind and the
        // check for none would then fail.
        VynIndividualShape *shape = LayoutCreator::CreateShape(selection::page().get());
        ASSERT_EQ(S_OK, selectShapes({ shape }, true));
        ASSERT_FALSE(shape->textFrame());
        CommandValue value(isWordArt ? 2 : 1);
        EXPECT_EQ(S_OK, runCommand(CommandCall::here(isWordArt ? CmdWordArtAlignment : CmdShadowPalette, &value)));
        EXPECT_EQ(isWordArt, shape->textFrame() != nullptr);
    }
}
