#include "core/app/command/description.h"
#include "core/app/window_for_tests.h"

#include <gtest/gtest.h>

namespace {

struct CommandTest : testing::Test {
    CommandTest() { registerTestCommands(); }
    TestWindow window;
};

}

TEST_F(CommandTest, refreshAsksTheCoreForWhatTheRowSays)
{
    const struct {
        const char *name;
        std::vector<uint32_t> questions;
    } cases[] = {
        { "TestBold", { 0x0000A429, 0x0203A429, 0x0204A429, 0xFFFFA429 } },
        { "TestPlain", {} },
        { "TestAll", { 0x0000A42B, 0x0203A42B, 0x0202A42B, 0x0204A42B, 0x0205A42B, 0xFFFFA42B } },
    };
    for (const auto &c : cases) {
        KxLegacyTriggerCommand command(&window, &window, QLatin1String(c.name));
        window.target.asked.clear();
        command.update();
        std::vector<uint32_t> asked = window.target.asked;
        ASSERT_EQ(c.questions.size(), asked.size()) << c.name;
        if (asked.empty())
            continue;
        EXPECT_EQ(c.questions.front(), asked.front()) << c.name;
        EXPECT_EQ(c.questions.back(), asked.back()) << c.name;
    }
}

TEST_F(CommandTest, stateFollowsTheAnswersWithOneSignal)
{
    KxLegacyTriggerCommand bold(&window, &window, QStringLiteral("TestBold"));
    window.target.answers = { { 0x0203A429, 0 }, { 0x0204A429, 1 } };
    int changes = 0;
    QObject::connect(&bold, &KCommand::changed, [&] { ++changes; });
    bold.update();
    EXPECT_FALSE(bold.isEnabled());
    EXPECT_TRUE(bold.checkedHint());
    EXPECT_EQ(1, changes);
    bold.update();
    EXPECT_EQ(1, changes) << "nothing new";

    window.Set_ActionTarget(nullptr);
    window.target.answers.clear();
    bold.setEnabled(true);
    bold.update();
    EXPECT_FALSE(bold.isEnabled()) << "nobody could run it";
}

TEST_F(CommandTest, runsWhenTheClickIsOver)
{
    KxLegacyTriggerCommand bold(&window, &window, QStringLiteral("TestBold"));
    bold.trigger();
    EXPECT_TRUE(window.target.run.empty());
    QCoreApplication::processEvents();
    EXPECT_EQ((std::vector<uint32_t> { 42025 }), window.target.run);
    EXPECT_EQ(static_cast<IDataPump *>(&bold), window.target.arguments);

    bold.trigger();
    bold.setFlag(KCommand::DropDeferredRun);
    QCoreApplication::processEvents();
    EXPECT_EQ(1u, window.target.run.size()) << "dropped meanwhile";

    bold.setFlag(KCommand::DropDeferredRun, false);
    bold.setFlag(KCommand::RunAtOnce);
    bold.trigger();
    EXPECT_EQ(2u, window.target.run.size());
}

TEST_F(CommandTest, vetoesAddUp)
{
    KCommand command(&window, &window);
    command.setEnabled(2, false);
    command.setEnabled(true);
    EXPECT_FALSE(command.isEnabled()) << "the document's rights still forbid it";
    EXPECT_TRUE(command.isEnabled(19));
    int changes = 0;
    QObject::connect(&command, &KCommand::changed, [&] { ++changes; });
    {
        KCommandChangedBlockHelpObject outer(&command);
        {
            KCommandChangedBlockHelpObject inner(&command);
            command.setEnabled(2, true);
            command.setText(QStringLiteral("New"));
        }
        EXPECT_EQ(0, changes);
    }
    EXPECT_EQ(1, changes);
    EXPECT_TRUE(command.isEnabled());
}

TEST(Description, buildsTheTree)
{
    registerTestCommands();
    TestWindow window;
    window.write("part.zui", R"(<zui><contextMenus><menu id="From Elsewhere"><use ref="First"/></menu></contextMenus></zui>)");
    window.write("main.zui", R"(<zui version="1">
        <include file="part.zui"/>
        <contextMenus>
          <menu id="Edit"><use ref="Later"/><sep/><use ref="Missing"/><button id="First" zavCmd="TestBold" text="&amp;First"/></menu>
        </contextMenus>
        <commands>
          <button id="Later" class="NobodyKnowsThis" text="Later" index="7" cmdFlags="0080"/>
          <button id="First" text="Twin"/>
          <button id="Off" feature="NoSuchFeature" text="Off"/>
          <button id="On" feature="!NoSuchFeature" text="On" zavCmd="Nonsense"/>
        </commands></zui>)");
    window.buildCommands();
    const KCommands &commands = *window.commands();
    const KListCommand *edit = commands.menu("Edit");
    ASSERT_TRUE(edit && commands.menu("From Elsewhere"));
    EXPECT_EQ(commands.findCommand("Later"), edit->subCommand(0)) << "used before it is defined";
    EXPECT_EQ("First", commands.findCommand("First")->getDrawText());
    EXPECT_EQ(7, commands.findCommand("Later")->property("index").toInt());
    EXPECT_TRUE(commands.findCommand("Later")->testFlag(KCommand::RunAtOnce));
    EXPECT_EQ(nullptr, commands.findCommand("Off"));
    EXPECT_NE(nullptr, commands.findCommand("On"));
    EXPECT_EQ(QStringList("NobodyKnowsThis"), commands.unknownClasses());
    const QString faults = commands.faults().join('\n');
    for (const char *fault : { "Missing", "First", "Nonsense" })
        EXPECT_TRUE(faults.contains(fault)) << fault << " in:\n" << faults.toStdString();
}

TEST(Description, survivesDamagedFiles)
{
    for (const char *text : { "<zui><ribbon>", "no markup at all", R"(<zui><include file="main.zui"/><commands><button id="A"/></commands></zui>)" }) {
        TestWindow window;
        window.write("main.zui", text);
        window.buildCommands();
        EXPECT_FALSE(window.commands()->faults().isEmpty()) << text;
    }
}
