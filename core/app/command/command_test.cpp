/*
 * Checks commands from three sides: single commands against a test window, whole command trees
 * built from description files, and the combo box by itself. The window's target plays the core:
 * its answers feed update(), and its run list records what trigger() sent. Deferred runs reach
 * that list when the test processes events, so the place of processEvents() matters.
 */
#include "core/app/command/command_widgets.h"
#include "core/app/command/description.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/window_for_tests.h"
#include "core/layer/command_ids.h"

#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QKeyEvent>

namespace {

struct CommandTest : testing::Test {
    TestWindow window;
};

}

TEST_F(CommandTest, onlySomeHide)
{
    const struct {
        const char *name;
        uint32_t id;
        bool hides;
    } cases[] = { { "Bold", CmdBold, false }, { "Font", CmdFont, true } };
    for (const auto &c : cases) {
        KxLegacyTriggerCommand command(&window, &window, QLatin1String(c.name));
        // Both commands get the same two answers, not enabled and not visible, so a different
        // outcome can come from the command alone.
        window.target.answers = { { stateCode(StateEnabled, c.id), 0 }, { stateCode(StateVisible, c.id), 0 } };
        command.update();
        EXPECT_FALSE(command.isEnabled()) << c.name;
        EXPECT_EQ(c.hides, !command.isVisible()) << c.name;
    }
}

TEST_F(CommandTest, stateFollowsTheAnswersWithOneSignal)
{
    KxLegacyTriggerCommand bold(&window, &window, QStringLiteral("Bold"));
    // The low half of both keys, 0xA429, is 42025, the id that Bold runs with in the next test.
    // The first answer turns it off, the second checks it.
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
    // Switched on by hand first, so that the false below must come from update() and isn't left
    // over from above.
    bold.setEnabled(true);
    bold.update();
    EXPECT_FALSE(bold.isEnabled()) << "nobody could run it";
}

TEST_F(CommandTest, runsWhenTheClickIsOver)
{
    KxLegacyTriggerCommand bold(&window, &window, QStringLiteral("Bold"));
    bold.trigger();
    EXPECT_TRUE(window.target.run.empty());
    QCoreApplication::processEvents();
    EXPECT_EQ((std::vector<uint32_t> { 42025 }), window.target.run);
    // The command passes itself as the arguments; the cast gives the address of its IDataPump
    // part, which may differ from that of the object.
    EXPECT_EQ(static_cast<IDataPump *>(&bold), window.target.arguments);

    bold.trigger();
    // Set after trigger() but before the event arrives: the flag has to be read when the run is
    // due, not when it is queued.
    bold.setFlag(KCommand::DropDeferredRun);
    QCoreApplication::processEvents();
    EXPECT_EQ(1u, window.target.run.size()) << "dropped meanwhile";

    bold.setFlag(KCommand::DropDeferredRun, false);
    bold.setFlag(KCommand::RunAtOnce);
    // No events are processed after this, so the second run must have happened inside trigger().
    bold.trigger();
    EXPECT_EQ(2u, window.target.run.size());
}

TEST_F(CommandTest, vetoesAddUp)
{
    KCommand command(&window, &window);
    command.setEnabled(2, false);
    // Lifts the plain veto alone. The one of type 2 stays, so the overall value is false while
    // type 19, which nobody vetoed, is still true.
    command.setEnabled(true);
    EXPECT_FALSE(command.isEnabled()) << "the document's rights still forbid it";
    EXPECT_TRUE(command.isEnabled(19));
    int changes = 0;
    QObject::connect(&command, &KCommand::changed, [&] { ++changes; });
    {
        // Two changes in nested blocks: the end of the inner one must stay silent, and the end of
        // the outer one sends the single signal.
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

TEST_F(CommandTest, arrowsBrowseBeforeTheyChoose)
{
    KComboBoxCommand command(&window, &window);
    command.setItems("Title;Legend;Axis");
    command.setSelectedIndex(0);
    KCommandComboBox box(&command, &window);
    window.show();
    box.show();
    const auto press = [](QWidget *widget, int key) {
        QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
        QCoreApplication::sendEvent(widget, &event);
    };
    // The first Down opens the list without moving. The next two go from Title over Legend to
    // Axis, and the command keeps Title until Return.
    press(&box, Qt::Key_Down);
    ASSERT_TRUE(box.view()->isVisible());
    press(box.view(), Qt::Key_Down);
    press(box.view(), Qt::Key_Down);
    EXPECT_EQ("Title", command.selectedText().toStdString());
    press(box.view(), Qt::Key_Return);
    EXPECT_EQ("Axis", command.selectedText().toStdString());
}

TEST(Description, buildsTheTree)
{
    TestWindow window;
    window.write("part.zui", R"(<zui><contextMenus><menu id="From Elsewhere"><use ref="First"/></menu></contextMenus></zui>)");
    // Each oddity serves an expectation below: Later is used before its definition and has an
    // unknown class, Missing is defined nowhere, First is defined twice, and Nonsense is no known
    // core command. All are reported, yet the rest of the tree is built.
    window.write("main.zui", R"(<zui version="1">
        <include file="part.zui"/>
        <contextMenus>
          <menu id="Edit"><use ref="Later"/><sep/><use ref="Missing"/><button id="First" zavCmd="Bold" text="&amp;First"/></menu>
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
    // The first definition wins over the one with the text Twin, and the key mark is gone from the
    // drawn text.
    EXPECT_EQ("First", commands.findCommand("First")->getDrawText());
    EXPECT_EQ(7, commands.findCommand("Later")->property("index").toInt());
    // cmdFlags is read as hexadecimal: "0080" is 0x80, RunAtOnce.
    EXPECT_TRUE(commands.findCommand("Later")->testFlag(KCommand::RunAtOnce));
    EXPECT_EQ(nullptr, commands.findCommand("Off"));
    EXPECT_NE(nullptr, commands.findCommand("On"));
    const QString faults = commands.faults().join('\n');
    for (const char *fault : { "Missing", "First", "Nonsense", "NobodyKnowsThis" })
        EXPECT_TRUE(faults.contains(fault)) << fault << " in:\n" << faults.toStdString();
}

TEST(Description, survivesDamagedFiles)
{
    // An unclosed element, plain text, and a file that includes itself; the last must end with a
    // fault instead of endless reading.
    for (const char *text : { "<zui><ribbon>", "no markup at all", R"(<zui><include file="main.zui"/><commands><button id="A"/></commands></zui>)" }) {
        TestWindow window;
        window.write("main.zui", text);
        window.buildCommands();
        EXPECT_FALSE(window.commands()->faults().isEmpty()) << text;
    }
}

TEST(ComboBox, marksWhatStandsThere)
{
    KLiteComboBox box;
    box.setEditable(true);
    box.addItems({ "8", "18", "24" });
    // 24 is row 2 and 18 is row 1. For 23 findText gives -1, which is also the row of an invalid
    // index, so the mark left by 24 has to vanish.
    for (const char *text : { "24", "23", "18" }) {
        box.setEditText(text);
        box.showPopup();
        EXPECT_EQ(box.findText(text), box.view()->currentIndex().row()) << text;
        EXPECT_EQ(text, box.currentText());
        box.hidePopup();
    }
}
