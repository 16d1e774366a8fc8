/*
 * Runs guide and zoom commands through a document window and checks what they leave behind. The
 * fixture's run sends one command, expects it to succeed and counts the guides each way. The tests
 * are chains: each expected value builds on the commands before it, so a step can't be moved or
 * taken out alone.
 */
#include "core/layer/command_ids.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/view/guides/guide_lines.h"

namespace {
struct GuideCommandsTest : WindowTest {
    /// How many there are afterwards: across and down.
    std::pair<int, int> run(ULONG command)
    {
        const auto window = zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow());
        // S_FALSE is a success too, so commands that find nothing to do pass here.
        EXPECT_TRUE(SUCCEEDED(dynamic_cast<KVDocumentWindow *>(window.get())->runCommand(command))) << command;
        int vertical = 0;
        for (const KGuideLine &guide : guides()->guides())
            vertical += guide.vertical;
        return { int(guides()->guides().size()) - vertical, vertical };
    }
    KVynGuideLines *guides() { return KVynGuideLines::of(second->coreDocument()); }
};
}

TEST_F(GuideCommandsTest, theMenuOfAGuideAddsAndDeletes)
{
    // Names without a value count up from the one before, so this relies on the command ids
    // standing next to each other in the same order.
    enum { NewHorizontal = CmdNewHorizontalGuides, NewVertical, DeleteOne = CmdDeleteGuides, DeleteVertical, DeleteHorizontal, DeleteAll };
    using Counts = std::pair<int, int>;
    // Hidden on purpose, so that the first command takes the branch that only shows the guides and
    // adds none.
    program->application->put_ShowGuideLines(oldapi::ZavTriState(VARIANT_FALSE));
    EXPECT_EQ(run(NewHorizontal), Counts(1, 1)) << "first they are shown";
    EXPECT_TRUE(second->isSaved());
    EXPECT_EQ(run(NewHorizontal), Counts(2, 1));
    EXPECT_FALSE(second->isSaved()) << "they are saved with the document";
    EXPECT_EQ(run(NewVertical), Counts(2, 2));
    EXPECT_EQ(run(DeleteOne), Counts(2, 2)) << "none was pointed at";
    // Index 0 is a horizontal guide, so locking it leaves one of the two across when the
    // horizontal ones are deleted.
    guides()->SetCurrentGuide(0, {});
    run(CmdLockGuides);
    EXPECT_EQ(run(DeleteHorizontal), Counts(1, 2)) << "a locked one stays";
    guides()->SetCurrentGuide(0, {});
    run(CmdUnLockGuides);
    EXPECT_EQ(run(DeleteOne), Counts(0, 2));
    EXPECT_EQ(run(DeleteVertical), Counts(0, 0));
    EXPECT_EQ(run(NewVertical), Counts(0, 1));
    EXPECT_EQ(run(DeleteHorizontal), Counts(0, 1));
    EXPECT_EQ(run(DeleteAll), Counts(0, 0));
}

TEST_F(GuideCommandsTest, zoomGoesInSteps)
{
    auto *shown = dynamic_cast<KVDocumentWindow *>(zbase::queryInterface<IKWindow>(second->GetActiveDocumentWindow()).get());
    shown->GetPaneByKind(SlideView)->ActivatePane();
    const struct {
        uint32_t id;
        float percent;
    } steps[] = { { CmdResetZoom, 70 }, { CmdGrowZoom, 80 }, { CmdGrowZoom, 90 }, { CmdShrinkZoom, 80 } };
    // The zoom carries over from step to step: 70, 80, 90 and back to 80. The counts that run
    // returns don't matter here.
    for (const auto &step : steps) {
        run(step.id);
        float percent = 0;
        shown->activePane()->GetZoom(&percent);
        EXPECT_NEAR(step.percent, percent, 0.5);
    }
}
