/*
 * Drives the options dialog and the shortcuts dialog as people would, by clicking buttons and
 * filling fields found by object name or visible text, and then checks what the program has
 * stored. Most tests fill the dialog with dialogUpdate(), change something, call accept() and look
 * at the settings or at a second dialog. The settings belong to the whole program and outlive a
 * dialog, so several tests put back what they changed.
 */
#include "core/app/command/commands.h"
#include "core/app/dialog/message_box.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/shortcuts.h"
#include "core/runtime/downloads.h"
#include "core/runtime/locale.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/model/document/presentation.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/options/options_dialog.h"
#include "vyn/ui/dialogs/options/shortcuts_dialog.h"

#include <QAbstractButton>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QKeySequenceEdit>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QTabWidget>
#include <QTreeWidget>

namespace {
struct OptionsDialogTest : WindowTest {
    // Finds the button by its text without the & marks, so a test doesn't depend on which letter
    // is the shortcut. text() returns a copy, and the button keeps its marks. FAIL() works only in
    // functions that return void, which is why this hands nothing back.
    static void choose(QDialog &dialog, const QString &text)
    {
        for (QAbstractButton *button : dialog.findChildren<QAbstractButton *>()) {
            if (button->text().remove('&') == text)
                return button->click();
        }
        FAIL() << text.toStdString();
    }
};
}

TEST_F(OptionsDialogTest, whatIsChosenHoldsAtOnceAndInTheNextDialog)
{
    // Kept for the last line, because the unit is changed for the whole program.
    const int unit = zrt::locale::measurementUnit();
    IKSettings *settings = program->application->settings();
    {
        KxOptionsDlg dialog;
        ASSERT_EQ(dialog.dialogUpdate(), S_OK);
        dialog.findChild<QComboBox *>("cbxMeasurementUnits")->setCurrentIndex(3);
        choose(dialog, "Right of slide");
        choose(dialog, "Fix interval");
        choose(dialog, "End with black slide");
        dialog.findChild<QCheckBox *>("cbEmbFonts")->click();
        dialog.findChild<QLineEdit *>("edit_file")->setText(program->folder.path());
        // The spaces round the address are there on purpose: the check below expects it without
        // them.
        dialog.findChild<QLineEdit *>("service_assistant")->setText(" https://help.example ");
        dialog.accept();
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
    }
    EXPECT_EQ(zrt::locale::measurementUnit(), 3);
    EXPECT_TRUE(program->application->activePresentation()->coreDocument()->embedFonts()) << "it has no file yet";
    EXPECT_EQ(program->application->getBackupMode(), IKDisableBackup::TimedBackup);
    // A click turns the box over, so 0 here means that the setting was on before.
    EXPECT_EQ(settings->number(Setting::SlideShowBlackSlideEnd), 0);
    EXPECT_EQ(settings->text(Setting::DefaultFileLocation), program->folder.path());
    EXPECT_EQ(KDomainMgr::getInstance()->getDomainUrl("assistant"), "https://help.example");
    // Takes the address away again, so that it doesn't stay for other tests.
    KDomainMgr::getInstance()->setDomainUrl("assistant", {});
    // The side was chosen once but has to reach the windows of both presentations, not only the
    // active one.
    for (KVPresentation *presentation : { first, second }) {
        auto *core = dynamic_cast<IKVynWindow *>(presentation->GetActiveDocumentWindow());
        EXPECT_EQ(core->GetThumbnailWindow()->GetPosition(), IKThumbnailWindow::AfterSlide);
    }

    KxOptionsDlg dialog;
    dialog.dialogUpdate();
    choose(dialog, "Increment Backup");
    dialog.findChild<QLineEdit *>("ledtAutoRecoverFileLocation")->setText("/nowhere");
    // The refusal shows a message box, so its answer has to be waiting before accept() is called.
    prepareTestAnswers({ int(AnswerOk) });
    dialog.accept();
    // 0 is the result of a dialog that hasn't been closed; an accepted one gives 1.
    EXPECT_EQ(dialog.result(), 0) << "the folder isn't there";
    // The dialog has turned to the page with the fault. The pages before Backup Setting need
    // neither a presentation nor a feature, so its number 3 is also its tab index.
    EXPECT_EQ(dialog.findChild<QTabWidget *>("tabWidget")->currentIndex(), 3);
    EXPECT_EQ(program->application->getBackupMode(), IKDisableBackup::TimedBackup) << "nothing is half done";
    zrt::locale::setMeasurementUnit(unit);
}

TEST_F(OptionsDialogTest, tabLeadsFromTheListIntoThePage)
{
    KxOptionsDlg dialog;
    ASSERT_EQ(dialog.dialogUpdate(), S_OK);
    dialog.show();
    dialog.activateWindow();
    // Lets the window be shown and activated before the test relies on the focus.
    QCoreApplication::processEvents();
    auto *list = dialog.findChild<QListWidget *>();
    const QWidget *page = dialog.findChild<QTabWidget *>()->currentWidget();
    list->setFocus();
    // The three buttons below the pages, OK, Cancel and Backup Center, may come first in the tab
    // order. The loop therefore allows four presses, one to leave the list and one for each
    // button, and stops as soon as the focus is inside the page.
    constexpr int Buttons = 3;
    for (int i = 0; i <= Buttons && !page->isAncestorOf(dialog.focusWidget()); ++i) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
        QCoreApplication::sendEvent(dialog.focusWidget(), &press);
    }
    EXPECT_TRUE(page->isAncestorOf(dialog.focusWidget()));
}

TEST_F(OptionsDialogTest, eachBoxIsKept)
{
    QMap<QString, bool> wanted;
    const auto boxes = [](QDialog &dialog) {
        QMap<QString, QCheckBox *> all;
        for (QCheckBox *box : dialog.findChildren<QCheckBox *>())
            all[box->objectName()] = box;
        return all;
    };
    // The first round turns each box over and the second turns it back, so both directions are
    // tried and the settings end as they began.
    for (int round = 0; round < 2; ++round) { // and back
        KxOptionsDlg dialog, next;
        dialog.dialogUpdate();
        const QMap<QString, QCheckBox *> all = boxes(dialog);
        // Keeps the test from passing with few or no boxes, where the loops would compare nothing.
        EXPECT_GT(all.size(), 30);
        for (auto box = all.begin(); box != all.end(); ++box) {
            box.value()->click();
            // Reads the state after the click instead of assuming the opposite: a disabled box
            // ignores the click, and a half checked one has three states.
            wanted[box.key()] = box.value()->isChecked();
        }
        dialog.accept();
        // The second dialog is filled only after the first was accepted, so it shows what was
        // stored.
        next.dialogUpdate();
        const QMap<QString, QCheckBox *> kept = boxes(next);
        for (auto box = kept.begin(); box != kept.end(); ++box)
            EXPECT_EQ(box.value()->isChecked(), wanted[box.key()]) << box.key().toStdString();
    }
}

TEST_F(OptionsDialogTest, popularCommandsAreThere)
{
    KxOptionsDlg dialog;
    dialog.dialogUpdate();
    QString counts;
    // The list of page names has an object name and is passed over; the lists without one are
    // counted in the order they are found.
    for (const QListWidget *list : dialog.findChildren<QListWidget *>())
        counts += list->objectName().isEmpty() ? QString::number(list->count()) + ' ' : QString();
    EXPECT_EQ(counts, "24 32 ") << "of the quick access bar and the ribbon";
}

TEST_F(OptionsDialogTest, theFileButtonOpensTheOldMenuWhereWanted)
{
    window->headerBar()->fileButton()->setAllowClassicMenu(true);
    QStringList entries;
    window->headerBar()->fileButton()->click();
    auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
    // Stops the test here if no menu opened, since the lines below use it.
    ASSERT_TRUE(menu);
    for (QAction *action : menu->actions())
        entries += action->objectName() + (action->menu() ? " >" : "");
    menu->findChild<QAction *>("Print")->trigger();
    menu->close();
    window->headerBar()->fileButton()->setAllowClassicMenu(false);
    EXPECT_TRUE(entries.contains("SaveAs") && entries.contains("RbFileMenuSaveAsMenu >") && entries.contains("Print")) << entries.join(' ').toStdString();
    EXPECT_TRUE(window->findChild<QWidget *>("fileMenu")) << "printing has its page there";
}

TEST_F(OptionsDialogTest, keysGoFromOneCommandToAnother)
{
    const auto find = [](QDialog &dialog, const QString &name) {
        // value(0) gives null when no command has that name, which the ASSERT below catches.
        return dialog.findChild<QTreeWidget *>()->findItems(name, Qt::MatchExactly).value(0);
    };
    KxCustomShortCutDlg dialog(window);
    QTreeWidgetItem *bold = find(dialog, "Bold"), *italic = find(dialog, "Italic");
    ASSERT_TRUE(bold && italic);
    dialog.findChild<QTreeWidget *>()->setCurrentItem(italic);
    dialog.findChild<QKeySequenceEdit *>()->setKeySequence(QKeySequence("Ctrl+B"));
    choose(dialog, "Assign");
    // Assigning a key that is taken removes it from its old command within the dialog, before
    // anything is accepted.
    EXPECT_EQ(bold->text(1), "");
    EXPECT_EQ(italic->text(1), "Ctrl+B");
    dialog.accept();
    EXPECT_EQ(window->commands()->findCommand("Italic")->property("shortcut").toString(), "Ctrl+B");
    // Italic has given up its former key for the new one, so nothing answers to it any more.
    EXPECT_FALSE(window->shortcuts()->shortcutAt("Ctrl+I"));

    // Resetting checks that Bold gets its key back, and also undoes the change for whatever uses
    // these shortcuts next.
    KxCustomShortCutDlg again(window);
    choose(again, "Reset All");
    again.accept();
    EXPECT_EQ(window->commands()->findCommand("Bold")->property("shortcut").toString(), "Ctrl+B");
}
