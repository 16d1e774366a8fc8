// What the buttons that prepare a show tell about it, and what they change.
#include "core/layer/command_ids.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

using zbase::tv_stdptr;

namespace {

struct ShowCommandsTest : WindowTest {
    static HRESULT run(uint32_t id) { return runCommand(CommandCall::here(id)); }
    static CommandState state(uint32_t id) { return stateOf(CommandCall::here(id)); }
    // Puts both check marks into one text, so that two marks at once would show as “auto manual”
    // and none as an empty text.
    static QString wayOn()
    {
        return QString(state(CmdSlideShowAuto).checked ? "auto " : "") + (state(CmdSlideShowManual).checked ? "manual" : "");
    }
    ISlide *slide(int index) { return second->coreDocument()->slides()->item(index); }
};

}

TEST_F(ShowCommandsTest, tellHowTheShowGoesOn)
{
    // A second slide is needed, since one slide alone can't differ from others.
    ASSERT_EQ(S_OK, run(CmdNewSlide));
    EXPECT_EQ(wayOn(), "manual");
    KEzuSlideTransition atOnce;
    // A time of 0 is a time: this slide goes on at once, while the other still waits for a click.
    atOnce.advanceTime = 0;
    setSlideTransition(slide(0), atOnce);
    EXPECT_EQ(wayOn(), ""); // each slide as it likes

    ASSERT_EQ(S_OK, run(CmdSlideShowAuto));
    // The chosen 0 must survive, and only the slide without any time gets the usual 3000.
    EXPECT_EQ(slideTransition(slide(0)).advanceTime, 0);
    EXPECT_EQ(slideTransition(slide(1)).advanceTime, 3000);
    EXPECT_EQ(wayOn(), "auto ");

    tv_stdptr<ISlideShowSettings> settings;
    // These exist by now, because the automatic command has created them if they were missing.
    ASSERT_EQ(S_OK, second->coreDocument()->getSlideShowSettings(settings.put()));
    settings->SetAdvanceMode(ISlideShowSettings::AdvanceManually); // the times don't count
    EXPECT_EQ(wayOn(), "manual");
    // Goes before everything else: the mode is still manual, yet a show that no speaker leads is
    // told as automatic.
    settings->SetShowType(ISlideShowSettings::ShowAtKiosk);
    EXPECT_EQ(wayOn(), "auto ");
}

TEST_F(ShowCommandsTest, needAsManySlidesAsTheyWorkOn)
{
    ASSERT_EQ(S_OK, run(CmdNewSlide));
    EXPECT_TRUE(state(CmdSpeakerNotes).enabled);
    // Adds the first slide to the new one that is already selected. Two slides are too many for
    // notes, but can be hidden together.
    selection::info()->SelectSlide(slide(0), 1);
    EXPECT_FALSE(state(CmdSpeakerNotes).enabled);
    EXPECT_TRUE(state(CmdHideSlide).enabled);
}
