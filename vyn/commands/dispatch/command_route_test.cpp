/*
 * Tests how commands find their window, when they are refused or hidden, and what they leave in
 * the undo list. Each test starts with one presentation in two windows, `front` being the active
 * one and `behind` the other. Commands go through the real route, and a Listener can act while one
 * is under way. The last tests call the undo guards directly to see that a change becomes one step
 * or none.
 */
#include "vyn/application/windows/command_route.h"

#include "core/layer/command_ids.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/interaction/selection/slide_select_tool.h"

#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QThread>
#include <QTimer>

#include <gtest/gtest.h>


namespace {

// Builds a program for each test and takes it down again, so no test sees the windows or undo
// steps of another.
struct RouteTest : testing::Test {
    RouteTest()
    {
        // The makers of windows must be known before the presentation is added, as its first
        // window is fetched right after that.
        registerWindows();
        program = std::make_unique<TestProgram>();
        presentation = program->addPresentation();
        // Fetched while the presentation has just its first window; afterwards window() would
        // answer the second one.
        behind = window();
        presentation->createWindow(front.put());
        front->Activate();
    }
    ~RouteTest()
    {
        // The windows are let go before the program that they belong to.
        behind.reset();
        front.reset();
        program.reset();
        // Makers are kept outside the fixture, so they are cleared for the next test, which
        // registers them again.
        windowMakers() = {};
    }
    KVDocumentWindow *window() { return static_cast<KVDocumentWindow *>(presentation->documentWindows()->activeWindow()); }

    std::unique_ptr<TestProgram> program;
    // Borrowed; it belongs to `program`.
    KVPresentation *presentation;
    zbase::tv_stdptr<KVDocumentWindow> behind;
    zbase::tv_stdptr<vynoldapi::DocumentWindow> front;
};

/// Notes what listeners hear, and does something while a command runs.
struct Listener : CommandListener {
    // Listens exactly as long as it lives. `during` runs inside the command, before its end is
    // reported.
    Listener() { listenToCommands(this, true); }
    ~Listener() { listenToCommands(this, false); }
    void commandBegins(const CommandCall &call) override
    {
        heard += QString::number(call.id) + QLatin1Char(' ');
        if (during)
            during();
    }
    void commandEnded(const CommandCall &, HRESULT result) override { last = result; }
    QString heard;
    // Starts as a failure, so S_OK proves that the end of a command was heard.
    HRESULT last = E_FAIL;
    std::function<void()> during;
};

}

TEST_F(RouteTest, whileACommandRunsItsWindowIsTheActiveOne)
{
    ASSERT_EQ(front.get(), window());
    Listener listener;
    KVDocumentWindow *seen = nullptr, *inDialog = nullptr;
    listener.during = [&] {
        seen = window();
        QEventLoop dialog;
        // The timer can fire only once the loop below runs, so `inDialog` is read inside the loop
        // while the command is still under way.
        QTimer::singleShot(0, [&] {
            inDialog = window();
            dialog.quit();
        });
        dialog.exec();
    };
    behind->runCommand(CmdNewHorizontalGuides);
    EXPECT_EQ(behind.get(), seen);
    EXPECT_EQ(front.get(), inDialog) << "a dialog shows the window in front";
    EXPECT_EQ(front.get(), window());
    EXPECT_EQ(S_OK, listener.last);
    EXPECT_EQ(nullptr, CommandCall::current());

    // The command is sent to `front` while `behind` is active. Both are then activated in turn,
    // and the last one must be the answer.
    listener.during = [&] {
        behind->Activate();
        front->Activate();
        seen = window();
    };
    behind->Activate();
    static_cast<KVDocumentWindow *>(front.get())->runCommand(CmdNewHorizontalGuides);
    EXPECT_EQ(front.get(), seen) << "the command went on in another window";
}

TEST_F(RouteTest, gatesRefuseRunsAndGreyButtons)
{
    const auto isEnabled = [&](uint32_t id, KVDocumentWindow *window) {
        // Starts at 0, so a question that nobody answers counts as disabled.
        ZVALUE enabled = 0;
        askCommand({ id, nullptr, window }, StateEnabled, nullptr, &enabled);
        return enabled != 0;
    };
    EXPECT_TRUE(isEnabled(CmdOpenFile, nullptr));
    EXPECT_FALSE(isEnabled(CmdNewHorizontalGuides, nullptr)) << "there is no document";

    const RightsPair readOnly { 0, 0 };
    zbase::queryInterface<IPresentRightInfo>(static_cast<IPresentation *>(presentation->coreDocument()))->setRightInfo(&readOnly);
    EXPECT_EQ(E_ACCESSDENIED, runCommand({ CmdNewHorizontalGuides, nullptr, behind.get() }));
    // Zooming changes nothing in the document. Only the refusal matters here, not whether the zoom
    // succeeds.
    EXPECT_NE(E_ACCESSDENIED, runCommand({ CmdZoom, nullptr, behind.get() }));
    EXPECT_FALSE(isEnabled(CmdNewHorizontalGuides, behind.get()));
}

TEST_F(RouteTest, whatNobodyOffersHidesWhateverIsOpen)
{
    presentation->protection().setFlags(~KPresDocProtection::MayEdit);
    // Asked once with a window and once without, as hiding must not depend on an open document.
    for (KVDocumentWindow *window : { behind.get(), static_cast<KVDocumentWindow *>(nullptr) }) {
        const auto isVisible = [window](uint32_t id) {
            // Starts at 1, so only an explicit answer can hide the command.
            ZVALUE visible = 1;
            askCommand({ id, nullptr, window }, StateRefresh, nullptr, nullptr);
            askCommand({ id, nullptr, window }, StateVisible, nullptr, &visible);
            return visible != 0;
        };
        EXPECT_FALSE(isVisible(CmdInsertCard)) << "no address of that service is set";
        EXPECT_TRUE(isVisible(CmdInsertLocalVideo));
    }
}

TEST_F(RouteTest, protectedPresentationsStayAsTheyAre)
{
    const uint32_t before = presentation->undo().newestSerial();
    presentation->protection().setFlags(~KPresDocProtection::MayEdit);
    // Goes through the whole list of commands, so a new one is tested without a line here unless
    // it has WhileProtected.
    for (const CommandInfo &command : allCommands()) {
        if (!commandMay(command.id, WhileProtected)) {
            EXPECT_EQ(E_ACCESSDENIED, runCommand({ command.id, nullptr, behind.get() })) << command.name;
        }
    }
    // The edit itself reports the failure: it must not even be called.
    changeInStep(program->application, "Effect", [] { ADD_FAILURE() << "galleries format without a command"; });
    EXPECT_EQ(before, presentation->undo().newestSerial());

    const struct {
        uint32_t flag, command;
    } cases[] = { { KPresDocProtection::MayCopy | KPresDocProtection::MayEdit, CmdCopy }, { KPresDocProtection::MayPrint, CmdPrint }, { KPresDocProtection::MaySave, CmdSaveFile },
        { KPresDocProtection::MayExport, CmdSaveAs }, { KPresDocProtection::MayRunMacros, CmdRunMacro } };
    for (const auto &c : cases) {
        // Leaves every right but those of the row, so a refusal can be traced to them. The row of
        // CmdCopy takes away two at once.
        presentation->protection().setFlags(~c.flag);
        EXPECT_EQ(E_ACCESSDENIED, runCommand({ c.command, nullptr, behind.get() })) << commandInfo(c.command)->name;
        EXPECT_FALSE(stateOf({ c.command, nullptr, behind.get() }).enabled) << commandInfo(c.command)->name;
    }
}

TEST_F(RouteTest, aChangeIsOneStepOrNone)
{
    const CommandCall call(CmdNewSlide, nullptr, behind.get());
    const int before = presentation->undo().GetUndoCount();
    const auto addSlide = [&](HRESULT result) {
        return call.change("Test", [&] {
            // The slide is inserted before the result is known, so E_FAIL and S_FALSE arrive after
            // a real change and still must leave no step.
            insertSlide(presentation->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put());
            return result;
        });
    };
    EXPECT_EQ(E_FAIL, addSlide(E_FAIL));
    EXPECT_EQ(S_FALSE, addSlide(S_FALSE));
    EXPECT_EQ(before, presentation->undo().GetUndoCount());
    EXPECT_EQ(S_OK, addSlide(S_OK));
    EXPECT_EQ(before + 1, presentation->undo().GetUndoCount());
}

TEST_F(RouteTest, longCommandsAreOneStepAndCanBeStopped)
{
    // Twelve slides of 250 ms take at least 3 seconds, long enough for the box to appear.
    constexpr int Many = 12, Slow = 250; // slides, milliseconds
    KPresentation *document = presentation->coreDocument();
    KPresentationUndo &undo = presentation->undo();
    const auto count = [document] {
        int slides = 0;
        document->slides()->getCount(&slides);
        return slides;
    };
    const int before = count();
    // The first round runs to its end, the second is stopped by rejecting the box.
    for (const bool isStopped : { false, true }) {
        const int steps = undo.GetUndoCount();
        int boxes = 0;
        QTimer hand;
        QObject::connect(&hand, &QTimer::timeout, [&] {
            auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            // Counts ticks that met a box, not boxes, so the test below asks only for more than
            // none.
            boxes += box != nullptr;
            if (box && isStopped)
                box->reject();
        });
        hand.start(1);
        {
            // The block ends before the checks, because the step is closed when its guard goes out
            // of scope.
            const LongCommand breaks(presentation);
            const BreaksAllowed betweenSlides(true);
            KTransToolGuard step(&undo, u"Many Slides");
            int made = 0;
            for (; made < Many && goOnChanging(); ++made) {
                insertSlide(document, 0, zbase::tv_stdptr<ISlide>().put());
                QThread::msleep(Slow);
            }
            EXPECT_EQ(isStopped, made < Many);
            // A stopped round has made fewer than 12 slides, so its step isn't kept and the slides
            // already made are taken back.
            step.done = made == Many;
        }
        EXPECT_LT(0, boxes);
        // `!isStopped` adds 1 for the finished round and 0 for the stopped one.
        EXPECT_EQ(steps + !isStopped, undo.GetUndoCount());
        EXPECT_EQ(before + (isStopped ? 0 : Many), count());
        // Only the finished round left something to undo. One undo must remove all 12 slides, so
        // the second round starts from the same count.
        if (!isStopped)
            undo.Undo(0, 1);
        EXPECT_EQ(before, count());
    }
}
