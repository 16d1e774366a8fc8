/*
 * Runs a real main window without a core: the fixture passes null for it and sets a recording
 * target that notes which commands arrive. The tests walk over the window's commands, squeeze the
 * ribbon, the file menu and the status bar into small widths, and restore a saved place. Several
 * loops have no expectation for the single command; there it is enough that the program survives,
 * and a count at the end proves that the loop met enough commands. Events are processed after a
 * change of size or tab, since layouts settle only then.
 */
#include "core/base/working_time_for_tests.h"
#include "vyn/shell/window/main_window.h"

#include "core/app/application/idle.h"
#include "core/app/command/tab_command.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/ribbon/ribbon_group.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/window_for_tests.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "core/runtime/settings.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/recorded_value.h"

#include <gtest/gtest.h>

#include <QLayout>
#include <QScreen>
#include <QTimer>

namespace {

// The target is declared before the window and so destroyed after it, as the window is given its
// address.
struct MainWindowTest : testing::Test {
    RecordingTarget target;
    std::unique_ptr<KxVynMainWindow> window;

    MainWindowTest()
    {
        window = std::make_unique<KxVynMainWindow>(KxApplication::instance(), nullptr);
        window->Set_ActionTarget(&target);
        KxApplication::instance()->addMainWindow(window.get());
        window->resize(1280, 800);
        window->show();
        QCoreApplication::processEvents();
    }
};

}

TEST_F(MainWindowTest, everyCommandCanBeUsedAndOpened)
{
    int loops = 0;
    // A dialog that nobody answers would stop the user just as it stops this test.
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        // A modal dialog runs its own event loop inside trigger, where this timer still fires.
        // Closing the dialog lets the test go on, and the count makes it fail at the end.
        if (QWidget *modal = QApplication::activeModalWidget()) {
            ++loops;
            modal->close();
        }
    });
    watch.start(50);
    const QVector<KCommand *> all = window->commands()->all();
    for (KCommand *command : all) {
        SCOPED_TRACE(command->commandName().toStdString());
        command->instantUpdate();
        command->beforePopup();
        QWidget holder;
        command->requestWidget(&holder, KCommand::PocketWidget);
        command->requestWidget(&holder, KCommand::ExtendedWidget);
        command->trigger();
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(0, loops);
    // Without this the test would also pass if no command got as far as the target.
    EXPECT_GT(target.run.size(), 200u) << "commands reach the core";
}

TEST_F(MainWindowTest, everyTabShowsItselfAtAnyWidth)
{
    auto *ribbon = window->headerBar();
    for (KCommand *command : window->commands()->all()) {
        if (!qobject_cast<KRbTabCommand *>(command))
            continue;
        // Hidden tabs are shown too, so that their groups are laid out like the others.
        command->setVisible(true);
        ribbon->setCurrentTab(command->commandName());
        // From wide to narrow, so that the groups have to shrink while they are on the screen.
        for (int width : { 1600, 900, 500 }) {
            window->resize(width, 700);
            QCoreApplication::processEvents();
        }
    }
    // Its gallery shrinks last, by much: the room that this leaves is for names that had gone.
    window->resize(640, 700);
    ribbon->setCurrentTab("CT_Design");
    QCoreApplication::processEvents();
    int right = 0;
    for (const KRbGroup *group : ribbon->findChildren<KRbGroup *>()) {
        if (group->isVisible())
            right = qMax(right, group->geometry().right());
    }
    // The rightmost visible group has to end beyond 500, which leaves less than 140 of the width
    // empty.
    EXPECT_GT(right, 500) << "of 640";
    // The refresh of a full page must not be felt.
    window->resize(1900, 900);
    ribbon->setCurrentTab("CT_Home");
    // The work left over from the new size and tab is done before the clock starts. The 20 rounds
    // then measure only the repeated refresh, and may take less than 100 milliseconds together.
    KxApplication::ForceIdle();
    const WorkingTime time;
    for (int i = 0; i < 20; ++i)
        KxApplication::idleService()->force();
    EXPECT_LT(time.milliseconds() / 20.0, 5) << "milliseconds";
}

TEST(CommandNames, keepTheirNumbers)
{
    // Stops the test here if the name is missing, as the next line follows the pointer.
    ASSERT_NE(nullptr, commandInfo("Bold"));
    EXPECT_EQ(42025u, commandInfo("Bold")->id);
    EXPECT_EQ(nullptr, commandInfo("bold")) << "names compare exactly";
}

// Recording a macro ended the program at the first letter size that somebody chose.
TEST_F(MainWindowTest, whatGoesAlongWithCommandsCanBeWrittenDown)
{
    int asked = 0;
    for (KCommand *command : window->commands()->all()) {
        SCOPED_TRACE(command->commandName().toStdString());
        if (auto *arguments = dynamic_cast<IDataPump *>(command)) {
            // The same id serves for every command, since only the arguments differ. The result is
            // not looked at: the test is that each command can be asked.
            recordedValue({ CmdBold, nullptr, nullptr, arguments });
            ++asked;
        }
    }
    EXPECT_GT(asked, 300);
}

TEST_F(MainWindowTest, comesBackOntoTheScreenThatIsThere)
{
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    // On a screen of 1920 by 1040 the window starts at 1819, 839 and would reach to 2518, 1338, so
    // most of it lies outside.
    window->setGeometry(screen.right() - 100, screen.bottom() - 200, 700, 500);
    KxSettings settings;
    settings.beginGroup("MainWindow");
    settings.setValue("geometry", QString::fromLatin1(window->saveGeometry().toBase64()));
    window->restoreWindowRect();
    // The whole window has to be inside, not just a corner that can be grabbed.
    EXPECT_TRUE(screen.contains(window->geometry()));
}

TEST_F(MainWindowTest, halfAScreenCutsNothingThatHasToBeRead)
{
    window->resize(640, 300);
    KxFileMenuWidget menu(window.get());
    menu.open("RbFileMenuExportMenu");
    QCoreApplication::processEvents();
    int panes = 0;
    for (const QWidget *part : menu.findChildren<QWidget *>()) {
        if (!part->isVisible() || !part->layout())
            continue;
        ++panes;
        // Equal only if the size reaches the minimum in both directions. A part of 300 by 200
        // whose layout needs 320 by 150 expands to 320 by 200, and fails.
        EXPECT_EQ(part->size(), part->size().expandedTo(part->layout()->minimumSize())) << "its parts lie on each other";
    }
    EXPECT_GT(panes, 1);

    KCommand *slide = window->commands()->findCommand("StatusSlide");
    KStatusItemCommand backup(window.get(), nullptr);
    QWidget bar;
    auto *number = new KStatusBarLabel(&bar), *passing = new KStatusBarLabel(&bar);
    slide->setText("Slide 100 / 100");
    backup.setText("Changes backed up");
    number->setDefaultCommand(slide);
    passing->setDefaultCommand(&backup);
    // The number keeps room for its full text, while the passing message below may shrink to
    // nothing.
    EXPECT_GE(number->minimumSizeHint().width(), number->fontMetrics().horizontalAdvance(slide->text()));
    EXPECT_EQ(passing->minimumSizeHint().width(), 0) << "gives way to the number";
}
