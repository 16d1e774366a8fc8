// The commands for masters and layouts, in the program's window.
#include "core/base/strings.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/shell/window/window_for_tests.h"

// Each test starts in the slide master view with the first master selected. It runs commands by
// number through their handlers, then checks three things: the returned HRESULT, the masters and
// layouts in the model of `second`, and the selection that the command left behind.
struct MasterCommandsTest : WindowTest {
    enum Command : ULONG {
        Duplicate = 7015,
        NewMaster = 7026,
        NewLayout = 7027,
        Delete = 7028,
        Preserve = 7029,
        Close = 7044,
        DuplicateLayout = 7062,
        ToggleFooter = 7067
    };

    void SetUp() override
    {
        WindowTest::SetUp();
        getActiveDocumentWindow()->showViewType(ViewType::SlideMaster);
        selection::info()->SelectMaster(master(0), 0);
    }
    IMaster *master(int index) { return second->model()->designs()->masterItem(index); }
    int masters()
    {
        int count = 0;
        second->model()->designs()->getCount(&count);
        return count;
    }
    // Calls the handler directly, so a command that must be refused has to show it by a failing
    // HRESULT. The id has to belong to a registered command, as the lookup is not checked.
    HRESULT run(ULONG id)
    {
        return commandInfo(id)->handler->Exec(nullptr, id, 0, nullptr, nullptr);
    }
    // Null unless exactly one master or layout is selected, so comparing with it also checks that
    // nothing else is selected.
    IMasterBase *selected()
    {
        const auto all = selection::info()->GetSelectedMasters();
        return all.size() == 1 ? all.front() : nullptr;
    }
};

TEST_F(MasterCommandsTest, mastersAndLayoutsComeAfterTheSelectedOneAndGoAgain)
{
    // Taken before anything changes, as the undo at the end must come back to this number.
    const int layouts = master(0)->followLayoutCount();
    EXPECT_EQ(S_OK, run(NewMaster));
    ASSERT_EQ(2, masters());
    EXPECT_EQ(master(1), selected());
    // With layout 2 selected, the new layout must land at index 3 and be selected. Its duplicate
    // then lands at 4, which makes two more layouts than at the start, and Delete takes away the
    // selected one, which leaves one more.
    selection::info()->SelectMaster(master(0)->followLayout(2), 0);
    EXPECT_EQ(S_OK, run(NewLayout));
    EXPECT_EQ(master(0)->followLayout(3), selected());
    EXPECT_EQ(S_OK, run(DuplicateLayout));
    EXPECT_EQ(master(0)->followLayout(4), selected());
    EXPECT_EQ(layouts + 2, master(0)->followLayoutCount());
    EXPECT_EQ(S_OK, run(Delete));
    EXPECT_EQ(layouts + 1, master(0)->followLayoutCount());
    EXPECT_TRUE(selected());

    selection::info()->SelectMaster(master(0)->followLayout(0), 0);
    EXPECT_TRUE(FAILED(run(Delete))) << "the slide follows it";
    selection::info()->SelectMaster(master(1), 0);
    EXPECT_EQ(S_OK, run(Delete));
    EXPECT_EQ(1, masters());
    selection::info()->SelectMaster(master(0), 0);
    EXPECT_TRUE(FAILED(run(Delete))) << "the last one";
    // Undoes step by step until the stack is empty, taking back the additions and the deletions
    // alike, so both counts must match those from before the first command.
    while (second->undo().GetUndoCount())
        second->undo().Undo(0, 1);
    EXPECT_EQ(1, masters());
    EXPECT_EQ(layouts, master(0)->followLayoutCount());
}

TEST_F(MasterCommandsTest, placeholdersAreSwitchedOffAndOn)
{
    std::vector<VynIndividualShape *> footers;
    // The master starts with a footer: the first toggle must leave none, the second must bring one
    // back.
    for (const size_t wanted : { 0, 1 }) {
        EXPECT_EQ(S_OK, run(ToggleFooter));
        footers.clear();
        master(0)->getPlaceholderShapes(footers, PlaceholderFooter);
        EXPECT_EQ(wanted, footers.size());
    }
}

// People were told to make a place, and had to write everything again.
TEST_F(MasterCommandsTest, layoutsThatGetAFooterSayWhatTheirMasterDoes)
{
    IMasterBase *layout = master(0)->followLayout(1);
    selection::info()->SelectMaster(layout, 0);
    // Takes the footer off the layout, so the master's text changes while the layout has no footer
    // to receive it.
    EXPECT_EQ(S_OK, run(ToggleFooter));
    zbase::tv_stdptr<IHeaderFooter> all, own;
    master(0)->getHeadersFooters(all.put());
    layout->getHeadersFooters(own.put());
    {
        KTransToolGuard step(&second->undo(), u"footer");
        all->SetFooter(u"firm");
        step.done = 1;
    }
    zbase::tv_bstr footer;
    // Fails as long as the layout has no footer. After the next toggle the same call must give
    // "firm", which shows that the new footer takes its text from the master.
    EXPECT_TRUE(FAILED(own->GetFooter(footer.put())));
    EXPECT_EQ(S_OK, run(ToggleFooter));
    EXPECT_EQ(S_OK, own->GetFooter(footer.put()));
    EXPECT_EQ(QStringLiteral("firm"), footer.toQString());
}

TEST_F(MasterCommandsTest, notesKeepWhatTheyHaveWhenTheirMasterIsNotShown)
{
    getActiveDocumentWindow()->showViewType(ViewType::NotesPage);
    const ULONG notes = CmdAddBodyPhOnNotesMst;
    // The same command fails in the view of notes pages and succeeds once the notes master is
    // shown.
    EXPECT_EQ(E_FAIL, run(notes));
    getActiveDocumentWindow()->showViewType(ViewType::NotesMaster);
    EXPECT_EQ(S_OK, run(notes));
    EXPECT_EQ(S_OK, run(43003)); // all of a master on which nothing was selected yet
    EXPECT_FALSE(selection::shapes().isEmpty());
}
