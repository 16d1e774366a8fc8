/*
 * Drives the dialogs as a user would, with button clicks, key events and selected rows, and then
 * checks the lists, settings or clipboard they leave behind. Message boxes and inner dialogs get
 * their answers from prepareTestAnswers, which must be called before the step that opens them. The
 * title list is tested by itself, without a program around it.
 */
#include "core/app/dialog/message_box.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/ui/dialogs/dialogs.h"
#include "vyn/ui/dialogs/title_list.h"
#include "vyn/ui/show/count_down_dialogs.h"
#include "vyn/ui/show/count_down_widget.h"
#include "vyn/ui/show/custom_shows_dialog.h"
#include "vyn/ui/show/set_up_show_dialog.h"

#include <QClipboard>
#include <QCoreApplication>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>

#include <gtest/gtest.h>

// Clicks the first button whose text equals the given one once its & is removed. The match is
// exact, so dots and arrows count. A button that isn't found fails the test, as otherwise the
// steps after it would check nothing.
static void press(QWidget *dialog, const char *text)
{
    for (QPushButton *button : dialog->findChildren<QPushButton *>()) {
        // text() returns a copy, so removing the & leaves the button itself as it was.
        if (button->text().remove(QLatin1Char('&')) == QLatin1String(text))
            return button->click();
    }
    ADD_FAILURE() << "no button " << text;
}

static QStringList texts(const QListWidget *list)
{
    QStringList found;
    for (int i = 0; i < list->count(); ++i)
        found.append(list->item(i)->text());
    return found;
}

TEST(CustomShowsDialog, makesChangesCopiesAndPlaysShows)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ISlides *slides = presentation->coreDocument()->slides();
    for (int i = 1; i < 4; ++i)
        duplicateSlide(slides->item(0), i, zbase::tv_stdptr<ISlide>().put());
    // The third slide is hidden so that its number shows in brackets in the list, as "(3) ".
    slides->item(2)->setHidden(true);

    int chosen = -1;
    KxCustomShowsDlg dialog;
    ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, &chosen), S_OK);
    auto *shows = dialog.findChild<QListWidget *>();
    // The script is handed over first, because the click or key opens the inner dialog in which it
    // runs. Without a button name, Return goes to whatever has the focus, which also proves where
    // the focus is.
    const auto define = [&](const char *button, const KDialogScript &script) {
        prepareTestAnswers({ QVariant::fromValue(script) });
        if (button)
            return press(&dialog, button);
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QCoreApplication::sendEvent(dialog.focusWidget(), &enter);
    };
    // Where no show is yet, "New..." has the keys.
    define(nullptr, [](QDialog *made) {
        QListWidget *all = made->findChildren<QListWidget *>()[0], *own = made->findChildren<QListWidget *>()[1];
        EXPECT_EQ(texts(all)[2].left(4), QStringLiteral("(3) "));
        for (const int row : { 3, 2, 0 })
            all->item(row)->setSelected(true);
        press(made, "Add >>");
        // Slide 4 is added a second time, as a show may hold a slide more than once: three entries
        // and one make 4, and removing one leaves 3. ClearAndSelect drops rows that are still
        // selected, so that just this one is added.
        all->setCurrentRow(3, QItemSelectionModel::ClearAndSelect);
        press(made, "Add >>");
        EXPECT_EQ(own->count(), 4);
        own->setCurrentRow(1, QItemSelectionModel::ClearAndSelect);
        press(made, "Remove");
        EXPECT_EQ(own->count(), 3);
        made->accept();
    });
    EXPECT_EQ(texts(shows), QStringList { QStringLiteral("Custom show 1") });
    // The first copy takes the plain name "Copy of ...", so the second needs a number to differ
    // from it.
    press(&dialog, "Copy");
    press(&dialog, "Copy");
    EXPECT_EQ(texts(shows).mid(1),
        QStringList({ QStringLiteral("Copy of Custom show 1"), QStringLiteral("Copy 1 of Custom show 1") }));
    // A name that another show has is refused.
    define("Edit...", [](QDialog *made) {
        EXPECT_EQ(made->findChildren<QListWidget *>()[1]->count(), 3);
        made->findChild<QLineEdit *>()->setText(QStringLiteral("Custom show 1"));
        prepareTestAnswers({ 1 });
        made->accept();
        // The result of a dialog stays Rejected until an accept goes through, so this shows that
        // the refused name did not close it and another can be tried.
        EXPECT_EQ(made->result(), QDialog::Rejected);
        made->findChild<QLineEdit *>()->setText(QStringLiteral("Short"));
        made->accept();
    });
    // The new name stands at index 2, so "Edit..." worked on the copy that was made last.
    EXPECT_EQ(texts(shows)[2], QStringLiteral("Short"));
    // Each of these was one step.
    presentation->undo().Undo(0, 1);
    presentation->undo().Undo(0, 1);
    // The two undos took back the new name and the second copy, which leaves two of the three
    // shows. They went past the dialog, so it has to read the shows again.
    dialog.dialogUpdate();
    EXPECT_EQ(shows->count(), 2);
    shows->setCurrentRow(1);
    press(&dialog, "Remove");
    press(&dialog, "Show");
    // Only "Custom show 1" is left by now, in row 0. The 1 is therefore its number counted from 1,
    // not its row.
    EXPECT_EQ(chosen, 1);
    ASSERT_EQ(presentation->StartNamedSlideShow(QStringLiteral("Custom show 1")), S_OK);
    presentation->ExitSlideShow();
}

TEST(SpeakerNotesDialog, letsNoWordOutWhereNobodyMayCopy)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    presentation->ensureFirstSlide();
    // The round that may copy comes first and leaves "salaries" on the clipboard. The empty text
    // expected in the second round then proves that a refused copy replaces the old content with
    // nothing.
    for (const bool mayCopy : { true, false }) {
        // The second value has all flags but MayCopy, so no other missing right can explain the
        // result. The flags are set before initialize because the dialog notes the right when it
        // fills itself.
        presentation->protection().setFlags(mayCopy ? ~0u : ~uint32_t(KPresDocProtection::MayCopy));
        const std::unique_ptr<KxShellDialog> dialog(dynamic_cast<KxShellDialog *>(makeSpeakerNotesDialog(nullptr)));
        ASSERT_EQ(dialog->initialize(presentation->coreDocument()->slides()->item(0), nullptr, nullptr, nullptr), S_OK);
        auto *notes = dialog->findChild<QPlainTextEdit *>();
        notes->setPlainText(QStringLiteral("salaries"));
        notes->selectAll();
        notes->copy();
        EXPECT_EQ(QGuiApplication::clipboard()->text(), mayCopy ? QStringLiteral("salaries") : QString());
    }
}

TEST(TitleList, findsSlidesByLettersAndNumbers)
{
    TitleList list;
    list.addItems({ "1. Amen", "2. Kyrie", "3. 2nd Psalm", "(4) Kyrie eleison", "12. Gloria" });
    list.setCurrentRow(0);
    // The typed texts add up: "k" finds "Kyrie" in row 1, "yrie e" makes it "kyrie e", which only
    // row 3 continues, and "leison" stays there. Letters are thus compared with the title behind
    // the number, also where that number is in brackets.
    const struct { const char *typed; int row; } steps[] = { { "k", 1 }, { "yrie e", 3 }, { "leison", 3 } };
    for (const auto &step : steps) {
        list.keyboardSearch(step.typed);
        EXPECT_EQ(step.row, list.currentRow()) << step.typed;
    }
    // A new list has no earlier letters waiting, so "12" is searched by itself. It must find slide
    // 12 and not stop at "1. Amen".
    TitleList other;
    other.addItems({ "1. Amen", "12. Gloria" });
    other.keyboardSearch("12");
    EXPECT_EQ(1, other.currentRow());
}

TEST(SetUpShowDialog, keepsWhatNobodyMeantToChange)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    ISlides *slides = presentation->coreDocument()->slides();
    // Eleven copies and the first slide make twelve, so that the last number has two digits.
    for (int i = 1; i < 12; ++i)
        duplicateSlide(slides->item(0), i, zbase::tv_stdptr<ISlide>().put());
    zbase::tv_stdptr<vynoldapi::SlideShowSettings> settings;
    ASSERT_EQ(forScripts(presentation)->get_SlideShowSettings(settings.put()), S_OK);
    settings->put_ShowType(3); // a kiosk whose visitors follow links only
    settings->put_AdvanceMode(1);
    settings->put_DisplaySlideShowOn(1); // a projector that isn't there now

    KxSetupShowDlg dialog(nullptr);
    ASSERT_EQ(dialog.initialize(static_cast<IKPresentationInfo *>(presentation), nullptr, nullptr, nullptr), S_OK);
    const QList<QSpinBox *> range = dialog.findChildren<QSpinBox *>();
    range[0]->setValue(5);
    range[1]->selectAll();
    // The digits come one by one, so the box passes through 1, which is less than the first slide,
    // 5. If the range were put right at that moment, the 2 could no longer make it 12.
    for (const int key : { Qt::Key_1, Qt::Key_2 }) {
        QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, QString(QChar(key)));
        QCoreApplication::sendEvent(range[1], &press);
    }
    dialog.accept();
    int32_t first = 0, last = 0, advance = 0, display = 0;
    settings->get_StartingSlide(&first);
    settings->get_EndingSlide(&last);
    settings->get_AdvanceMode(&advance);
    EXPECT_EQ(first, 5);
    EXPECT_EQ(last, 12);
    EXPECT_EQ(advance, 1);
    settings->get_DisplaySlideShowOn(&display);
    EXPECT_EQ(display, 1);
}

TEST(CountDown, keepsWhatTheUserChose)
{
    TestProgram program;
    // Spin boxes are addressed by their order among the children, so a box added before another
    // one shifts these indexes.
    const auto spin = [](QWidget *dialog, int index, int value) { dialog->findChildren<QSpinBox *>()[index]->setValue(value); };
    kxVynCountDownGlobalSetWidget settings;
    spin(&settings, 1, 2); // 2 minutes, but a reminder at 3
    prepareTestAnswers({ 1 });
    settings.accept();
    EXPECT_EQ(settings.result(), QDialog::Rejected);
    // With the reminder at 1 minute it lies within the 2 minutes, and the same dialog now accepts.
    spin(&settings, 4, 1);
    settings.accept();
    EXPECT_EQ(settings.result(), QDialog::Accepted);
    // The time is kept in seconds: 2 * 60 = 120.
    EXPECT_EQ(CountDownSettings::read().time, 120);

    QWidget show;
    show.resize(800, 600);
    // A new widget is made for each look, so that its text comes from the settings as they are
    // then. The show is its parent and deletes it.
    const auto shown = [&] { return (new kxVynCountDownWidget(&show))->findChild<QLabel *>()->text(); };
    EXPECT_EQ(shown(), QStringLiteral("00:02:00"));
    kxVynCountDownSetWidget once;
    spin(&once, 0, 1);
    once.accept();
    // Only the hours were set here, so the 2 minutes come from the settings saved before.
    EXPECT_EQ(shown(), QStringLiteral("01:02:00"));
}
