/*
 * Takes rights from documents by command ids in text form, gives them back, and checks what
 * commands, buttons and the application answer in between. Two tests go through executeIdZavEx of
 * the window, one through SwitchRight of a presentation's scripting object. What they expect is
 * that rights overlap, that a command comes back when no taken right covers it any more, and that
 * a right belongs to one presentation.
 */
#include "core/api/adv_api.h"
#include "core/app/command/commands.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/shell/window/window_for_tests.h"

using zbase::tv_stdptr;

namespace {

struct CommandRights : WindowTest {
    // Right "PrintRight_CmdList" with isGiven false becomes
    // "ZavEx_DSM_PrintRight_CmdList_Disable". The result tells whether the id was known.
    bool run(const char *right, bool isGiven)
    {
        return window->executeIdZavEx(QStringLiteral("ZavEx_DSM_%1_%2").arg(QLatin1String(right), isGiven ? "Enable" : "Disable"));
    }
    static bool isOn(uint32_t command) { return stateOf(CommandCall::here(command)).enabled; }
    bool isButtonOn(const char *name) const { return window->commands()->findCommand(QLatin1String(name))->isEnabled(KMultiControlBool::DocumentRights); }
};

}

TEST_F(CommandRights, goAndComeBackForWhatTheyGovern)
{
    // Each row has a command that must go with the right and another that must stay, so a right
    // that took too much would fail as well.
    const struct {
        const char *right;
        uint32_t command, other;
        const char *button;
    } cases[] = {
        { "PrintRight_CmdList", CmdPrint, CmdSaveAs, nullptr },
        { "ModifyRight_CmdList", CmdSaveAs, CmdNewSlide, "SlideShowVideoExport" },
        { "ReadRight_CmdList", CmdNewSlide, CmdPrint, "SaveAsPIC" },
        { "NormalRight_CmdList", CmdNewWindow, CmdSaveAs, "SaveAsPIC" },
    };
    for (const auto &c : cases) {
        ASSERT_TRUE(isOn(c.command) && isOn(c.other)) << c.right;
        EXPECT_TRUE(run(c.right, false));
        EXPECT_FALSE(isOn(c.command)) << c.right;
        // A command has to refuse when it is run, too, as a caller can run it without asking for
        // its state.
        EXPECT_EQ(E_ACCESSDENIED, runCommand(CommandCall::here(c.command))) << c.right;
        EXPECT_TRUE(isOn(c.other)) << c.right;
        EXPECT_TRUE(!c.button || !isButtonOn(c.button)) << c.right;
        EXPECT_TRUE(run(c.right, true));
        EXPECT_TRUE(isOn(c.command)) << c.right;
        EXPECT_TRUE(!c.button || isButtonOn(c.button)) << c.right;
    }
    // Names are compared with their case, and unknown ones return false.
    EXPECT_FALSE(window->executeIdZavEx("ZavEx_DSM_printright_CmdList_Disable"));
    EXPECT_FALSE(window->executeIdZavEx("ZavEx_DSM_Other_Disable"));
}

TEST_F(CommandRights, stayTakenAsLongAsOneOfThemIs)
{
    run("ReadRight_CmdList", false);
    run("ModifyRight_CmdList", false);
    // Save As falls under both rights, so giving back one of them leaves it off.
    run("ModifyRight_CmdList", true);
    EXPECT_FALSE(isOn(CmdSaveAs));
    run("ReadRight_CmdList", true);
    EXPECT_TRUE(isOn(CmdSaveAs));
}

TEST_F(CommandRights, areThoseOfOnePresentation)
{
    KVPresentation *shown = program->application->activePresentation(), *other = shown == first ? second : first;
    tv_stdptr<IKCoreObject> object;
    ASSERT_EQ(S_OK, forScripts(program->application)->get_AdvApiRoot(object.put()));
    tv_stdptr<IUnknown> found;
    ASSERT_EQ(S_OK, object.query<oldapi::AdvApiRoot>()->GetObject(3, static_cast<IKCoreObject *>(shown), found.put()));
    VARIANT_BOOL isKnown = VARIANT_FALSE;
    ASSERT_EQ(S_OK, found.query<oldapi::AdvRight>()->SwitchRight(zbase::tv_bstr("ZavEx_DSM_Backup_Disable").get(), &isKnown));
    EXPECT_TRUE(isKnown);
    EXPECT_FALSE(program->application->isBackupAllowed());
    EXPECT_FALSE(other->protection().takenRights());
    // No Enable is sent: closing the presentation must be enough to lift what was taken from it.
    shown->Close(VARIANT_FALSE);
    EXPECT_TRUE(program->application->isBackupAllowed()) << "it went with its presentation";
}
