/*
 * Runs the preset size and notes orientation commands through the command route, and checks the
 * resulting sizes, the state shown, the refusals and the number of undo steps.
 */
#include "vyn/commands/design/page_setup.h"

#include "core/layer/command_ids.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/shell/window/window_for_tests.h"

namespace {
struct PageSetupCommandsTest : WindowTest {
    HRESULT run(uint32_t id, int value)
    {
        CommandValue sent(value);
        return runCommand(CommandCall::here(id, &sent));
    }
};
}

TEST_F(PageSetupCommandsTest, pagesTurnAndTakePresetSizesInOneStep)
{
    // The windows of the fixture were made before commands existed.
    zbase::tv_stdptr<vynoldapi::DocumentWindow> window;
    ASSERT_EQ(S_OK, second->createWindow(window.put()));
    window->Activate();
    KPresentation *document = second->coreDocument();
    resizeSlides(document, { 10800, 10800 }, ScaleSlideMode::EnsureFit); // square: there is nothing to ask
    // Counted after the square was set up, so that only the commands below weigh in.
    const int before = second->undo().GetUndoCount();
    EXPECT_EQ(S_OK, run(CmdChangeSlideAspectRatio, 2));
    EXPECT_EQ(QSizeF(19200, 10800), slideSize(document));
    EXPECT_EQ(2, stateOf(CommandCall::here(CmdChangeSlideAspectRatio)).value);
    EXPECT_EQ(S_FALSE, run(CmdChangeSlideAspectRatio, 2));
    EXPECT_TRUE(FAILED(run(CmdChangeSlideAspectRatio, 4)));

    const QSizeF notes = notesSize(document);
    // Asks for the orientation the notes do not have, 1 being landscape and 2 portrait; the
    // present one would give S_FALSE.
    EXPECT_EQ(S_OK, run(CmdNotesOrientation, notes.width() < notes.height() ? 1 : 2));
    EXPECT_EQ(notes.transposed(), notesSize(document));
    // One step each for the preset and the notes; the repeated and the refused choice add none.
    EXPECT_EQ(before + 2, second->undo().GetUndoCount());
}
