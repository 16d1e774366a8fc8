/*
 * Drives message boxes, file dialogs, shell dialogs, keyboard order and the cleaning of foreign
 * names with nobody at the screen. prepareTestAnswers fills a queue that the dialogs use up in
 * order: a plain value, such as a path or AnswerYes, answers directly, while a KDialogScript
 * wrapped in a QVariant is handed the dialog and acts on it. Scripts post events or start timers
 * when something has to happen after they return, and end with reject or accept so that a modal
 * loop cannot hang. The queue is shared by the tests, so many of them finish with an empty
 * prepareTestAnswers to leave nothing for the next one.
 */
#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/key_order.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/speech/speech.h"
#include "core/base/parameters.h"
#include "core/drawing/picture_files.h"
#include "core/runtime/name_list.h"

#include <gtest/gtest.h>

#include <QCheckBox>
#include <QComboBox>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QLineEdit>
#include <QListView>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QShortcutEvent>
#include <QStandardPaths>
#include <QStyledItemDelegate>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>
#include <QTreeView>
#include <QVBoxLayout>

#include <ctime>

// Each row runs twice: first a script looks at the buttons and clicks the default one, then nobody
// answers. Both runs must give the same result, so the default button and the unattended answer
// cannot drift apart.
TEST(MessageBox, flagsGiveButtonsAndDefault)
{
    const struct {
        uint32_t flags;
        QStringList buttons;
        int unattended; ///< the default button's answer
    } cases[] = {
        { BoxOk, { "OK" }, AnswerOk },
        { BoxOkCancel | BoxSecondDefault, { "OK", "Cancel" }, AnswerCancel },
        { BoxAbortRetryIgnore | BoxError, { "Abort", "Retry", "Ignore" }, AnswerAbort },
        { BoxYesNoCancel | BoxThirdDefault, { "Yes", "No", "Cancel" }, AnswerCancel },
        { 0x0A000033, { "Yes", "No", "Cancel" }, AnswerYes },
        { BoxYesNo | BoxSecondDefault, { "Yes", "No" }, AnswerNo },
        { BoxRetryCancel, { "Retry", "Cancel" }, AnswerRetry },
    };
    for (const auto &c : cases) {
        QStringList seen;
        QPushButton *standard = nullptr;
        // Captures by reference are fine here, because zMessageBox returns before seen and
        // standard go out of scope.
        const KDialogScript look = [&](QDialog *dialog) {
            // Button texts carry '&' before their letter, which is taken out so that "&Retry"
            // compares equal to "Retry".
            for (const auto *button : dialog->findChildren<QPushButton *>())
                seen.append(button->text().remove('&'));
            // The script counts on a QMessageBox with a default button; with either missing it
            // would follow a null pointer.
            standard = qobject_cast<QMessageBox *>(dialog)->defaultButton();
            standard->click();
        };
        prepareTestAnswers({ QVariant::fromValue(look) });
        EXPECT_EQ(c.unattended, zMessageBox(nullptr, "Question", "Title", c.flags)) << std::hex << c.flags;
        // Both lists are sorted because the order of buttons depends on the desktop: Yes, No,
        // Cancel is compared as Cancel, No, Yes.
        seen.sort();
        QStringList expected = c.buttons;
        expected.sort();
        EXPECT_EQ(expected, seen) << std::hex << c.flags;

        // With an empty queue the box has to return its default by itself instead of waiting.
        prepareTestAnswers({});
        EXPECT_EQ(c.unattended, zMessageBox(nullptr, "Question", "Title", c.flags)) << "nobody is there";
    }
}

// Space reaches the default button as soon as the box is there. A plain question accepts it and
// answers Yes; with BoxUnexpected the key was presumably meant for other work, so it must do
// nothing and the later reject gives No.
TEST(MessageBox, keysMeantForAnotherPlaceAnswerNothing)
{
    const KDialogScript type = [](QDialog *dialog) {
        QPushButton *standard = qobject_cast<QMessageBox *>(dialog)->defaultButton();
        // Press and release are both needed, since a Qt button clicks when Space is let go. The
        // events are made with new because postEvent takes ownership of them.
        for (const QEvent::Type kind : { QEvent::KeyPress, QEvent::KeyRelease })
            QCoreApplication::postEvent(standard, new QKeyEvent(kind, Qt::Key_Space, Qt::NoModifier, " "));
        // Queued behind the keys, this ends a box that ignored them; without it the modal loop
        // would never finish.
        QTimer::singleShot(0, dialog, &QDialog::reject);
    };
    // BoxOk counts as false in the expectation below and stands for the question without a special
    // flag.
    for (const uint32_t flag : { BoxOk, BoxUnexpected }) {
        prepareTestAnswers({ QVariant::fromValue(type) });
        EXPECT_EQ(flag ? AnswerNo : AnswerYes, zMessageBox(nullptr, "Keep?", {}, BoxYesNo | flag));
    }
}

// A double click that arrives late must not agree to a question with BoxOfStranger or
// BoxUnexpected, while the plain question takes it as Yes.
TEST(MessageBox, quickClicksAnswerNoQuestionThatComesByItself)
{
    const KDialogScript click = [](QDialog *dialog) {
        // Sleeping blocks the event loop, so more than a second passes without the box handling an
        // event. A guard that merely measured time since opening would let the clicks through.
        QThread::msleep(1100); // a large slide is painted, and the clicks wait
        QPushButton *yes = qobject_cast<QPushButton *>(qobject_cast<QMessageBox *>(dialog)->button(QMessageBox::Yes));
        // Press, release, double click, release is the sequence Qt delivers for a double click.
        // The held buttons are empty on release, as with a real mouse.
        for (const QEvent::Type kind : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease })
            QCoreApplication::postEvent(yes, new QMouseEvent(kind, yes->rect().center(), Qt::LeftButton, kind == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {}));
        QTimer::singleShot(0, dialog, &QDialog::reject);
    };
    for (const uint32_t flag : { BoxOk, BoxOfStranger, BoxUnexpected }) {
        prepareTestAnswers({ QVariant::fromValue(click) });
        EXPECT_EQ(flag ? AnswerNo : AnswerYes, zMessageBox(nullptr, "Run it?", {}, BoxYesNo | flag));
    }
}

// Who gets no answer moves the pointer about, and presses the same button again.
TEST(MessageBox, clicksCountOnceThePointerHasMovedThoughItCameBack)
{
    // The two runs differ just in whether the pointer travels. At the click it is in the same
    // place in both, so the box has to remember the movement and cannot compare positions at the
    // end.
    for (const bool moves : { false, true }) {
        const KDialogScript click = [moves](QDialog *dialog) {
            const QPoint place = QCursor::pos();
            // Moves 60 pixels to the right at 400 ms, or sets the old place again when moves is
            // false; at 800 ms the pointer goes back.
            QTimer::singleShot(400, dialog, [=] { QCursor::setPos(place + QPoint(moves ? 60 : 0, 0)); });
            QTimer::singleShot(800, dialog, [=] { QCursor::setPos(place); });
            // At 1500 ms both runs have waited equally long, so a No in the run without movement
            // shows that waiting alone does not make a click count.
            QTimer::singleShot(1500, dialog, [dialog] {
                QAbstractButton *yes = qobject_cast<QMessageBox *>(dialog)->button(QMessageBox::Yes);
                for (const QEvent::Type kind : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
                    QCoreApplication::postEvent(yes, new QMouseEvent(kind, yes->rect().center(), Qt::LeftButton, kind == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {}));
            });
            // Leaves the click 200 ms to take effect, then ends a box that ignored it with No.
            QTimer::singleShot(1700, dialog, &QDialog::reject);
        };
        prepareTestAnswers({ QVariant::fromValue(click) });
        EXPECT_EQ(moves ? AnswerYes : AnswerNo, zMessageBox(nullptr, "Run it?", {}, BoxYesNo | BoxOfStranger));
    }
}

// The default is No, so a Yes needs the focus to be moved and the button pressed. Tab and Space do
// that on purpose; an arrow key as used for going through slides, or a letter typed before them,
// must spoil it.
TEST(MessageBox, whoeverGoesThroughSlidesOrWritesAllowsStrangersNothing)
{
    // Times count from the moment the script runs. The second and third rows both end with Tab and
    // Space, so the letter A alone makes the difference between No and Yes.
    const struct {
        std::vector<std::pair<int, Qt::Key>> keys; ///< and when, in milliseconds
        int answer;
    } cases[] = {
        { { { 1500, Qt::Key_Right }, { 3000, Qt::Key_Space } }, AnswerNo },
        { { { 1500, Qt::Key_A }, { 1600, Qt::Key_Tab }, { 1700, Qt::Key_Space } }, AnswerNo },
        { { { 1500, Qt::Key_Tab }, { 1600, Qt::Key_Space } }, AnswerYes }, // on purpose
    };
    for (const auto &c : cases) {
        // c is captured by reference and stays valid, since the box is closed before the loop goes
        // on to the next row.
        const KDialogScript type = [&c](QDialog *dialog) {
            for (const auto &[time, key] : c.keys) {
                // key is copied by an initialised capture because C++17 does not let a lambda
                // capture a structured binding by its plain name.
                QTimer::singleShot(time, dialog, [dialog, key = key] {
                    // focusWidget is asked when the timer fires, not when it is set, so Space goes
                    // to the button that an earlier Tab has reached. Only the letter carries text,
                    // which makes it look like writing.
                    for (const QEvent::Type kind : { QEvent::KeyPress, QEvent::KeyRelease })
                        QCoreApplication::postEvent(dialog->focusWidget(), new QKeyEvent(kind, key, Qt::NoModifier, key == Qt::Key_A ? "a" : ""));
                });
            }
            // Ends the box 200 ms after the last key: at 3200, 1900 and 1800 ms for the three
            // rows.
            QTimer::singleShot(c.keys.back().first + 200, dialog, &QDialog::reject);
        };
        prepareTestAnswers({ QVariant::fromValue(type) });
        EXPECT_EQ(c.answer, zMessageBox(nullptr, "Open it?", {}, BoxYesNo | BoxSecondDefault | BoxOfStranger)) << c.keys.front().second;
    }
}

// Two things are checked: a letter pressed without Alt chooses its button, unless the box came up
// unexpectedly, and each button gets a letter that its neighbour does not use.
TEST(MessageBox, buttonsWithTheirOwnWordsHaveLetters)
{
    // Whoever is writing doesn't look up at once.
    const KDialogScript type = [](QDialog *dialog) {
        // The key goes to the dialog and not to a button, so the box itself has to find the button
        // that K belongs to. At 700 ms a plain box takes it, while one with BoxUnexpected still
        // ignores it and is rejected at 1200 ms.
        QTimer::singleShot(700, dialog, [dialog] { QCoreApplication::postEvent(dialog, new QKeyEvent(QEvent::KeyPress, Qt::Key_K, Qt::NoModifier, "k")); });
        QTimer::singleShot(1200, dialog, &QDialog::reject);
    };
    for (const uint32_t flag : { BoxOk, BoxUnexpected }) {
        prepareTestAnswers({ QVariant::fromValue(type) });
        EXPECT_EQ(flag ? AnswerNo : AnswerYes, zMessageBox(nullptr, "Keep?", {}, BoxYesNo | flag, { "Keep", "Discard" }));
    }

    // Letters come from the start of a word where they are free. "&Start" brings its own S, so
    // "Save" has to move on to its second letter and becomes "S&ave". Words without Latin letters
    // stay as they are.
    const struct {
        QStringList words, seen;
    } cases[] = { { { "Keep", "Discard" }, { "&Keep", "&Discard" } }, { { "Open", "Don't Open" }, { "&Open", "&Don't Open" } },
        { { "Save", "&Start" }, { "S&ave", "&Start" } }, { { "保留", "放弃" }, { "保留", "放弃" } } };
    for (const auto &c : cases) {
        QStringList seen;
        // Yes is read before No, whatever their places on the screen, so seen follows the order of
        // the given words and needs no sorting.
        const KDialogScript look = [&seen](QDialog *dialog) {
            for (const QMessageBox::StandardButton button : { QMessageBox::Yes, QMessageBox::No })
                seen.append(qobject_cast<QMessageBox *>(dialog)->button(button)->text());
            dialog->reject();
        };
        prepareTestAnswers({ QVariant::fromValue(look) });
        zMessageBox(nullptr, "Keep?", {}, BoxYesNo, c.words);
        EXPECT_EQ(c.seen, seen);
    }
}

// Two hundred names are shown once as separate lines and once as a single run of text that has to
// wrap. Either way the box must stay lower than the usable screen, or its buttons could not be
// reached.
TEST(MessageBox, longListsLeaveTheButtonsInSight)
{
    for (const char *name : { "A film of the holidays.mp4\n", "A film of the holidays.mp4, " }) {
        // Starts at 0 so that the check for a positive height also proves that the script ran.
        int height = 0;
        const KDialogScript look = [&height](QDialog *dialog) {
            height = dialog->height();
            dialog->reject();
        };
        prepareTestAnswers({ QVariant::fromValue(look) });
        zMessageBox(nullptr, QString(name).repeated(200), {}, BoxYesNo);
        EXPECT_GT(height, 0);
        EXPECT_LT(height, QGuiApplication::primaryScreen()->availableSize().height());
    }
}

// A long list with BoxOfStranger keeps Yes disabled until it has been scrolled to its end. Without
// the flag Yes is enabled from the start.
TEST(MessageBox, nobodyAgreesToAListOfStrangersUnread)
{
    for (const uint32_t flag : { BoxOk, BoxOfStranger }) {
        QVector<bool> may;
        const KDialogScript read = [&may](QDialog *dialog) {
            const QAbstractButton *yes = qobject_cast<QMessageBox *>(dialog)->button(QMessageBox::Yes);
            // The long text has to sit in a scroll area with or without the flag; otherwise
            // findChild returns null here.
            auto *bar = dialog->findChild<QScrollArea *>()->verticalScrollBar();
            may.append(yes->isEnabled());
            // One step before the end must not be enough. The three readings with BoxOfStranger
            // are therefore false, false, true.
            bar->setValue(bar->maximum() - 1);
            may.append(yes->isEnabled());
            bar->setValue(bar->maximum());
            may.append(yes->isEnabled());
            dialog->reject();
        };
        prepareTestAnswers({ QVariant::fromValue(read) });
        zMessageBox(nullptr, QString("/usr/share/common.png\n").repeated(200), {}, BoxYesNo | BoxSecondDefault | flag);
        EXPECT_EQ((QVector<bool> { !flag, !flag, true }), may);
    }
}

// Follows the two halves of naming a file: filterEntries turns pairs parted by '|' into entries
// for the dialog, and withExtension completes a typed name from the chosen entry.
TEST(FileDialog, namesGetTheExtensionOfTheChosenKind)
{
    // Semicolons between patterns become spaces and "*.*" becomes "*". The first label already
    // ends with its pattern, so that is not added a second time.
    const QStringList kinds = filterEntries("Presentations (*.pptx)|*.pptx|Pictures|*.png;*.jpg|All files|*.*");
    EXPECT_EQ((QStringList { "Presentations (*.pptx)", "Pictures (*.png *.jpg)", "All files (*)" }), kinds);
    // An extension of the chosen kind is kept in whatever case it was typed. The ".2" of "v1.2" is
    // not one of the kind, so ".pptx" is added, and a dot at the end is used instead of doubled.
    // Where all files are allowed, the standard extension fills in for a name that has none, and
    // "any.txt" stays.
    const struct {
        const char *typed;
        int kind;
        const char *standard, *result;
    } cases[] = {
        { "/a/deck", 0, "", "/a/deck.pptx" },
        { "/a/deck.PPTX", 0, "", "/a/deck.PPTX" },
        { "/a/v1.2", 0, "", "/a/v1.2.pptx" },
        { "/a/fin.", 0, "", "/a/fin.pptx" },
        { "/a/shot.jpg", 1, "", "/a/shot.jpg" },
        { "/a/any", 2, "odp", "/a/any.odp" },
        { "/a/any.txt", 2, "odp", "/a/any.txt" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.result, withExtension(c.typed, kinds.at(c.kind), c.standard)) << c.typed;
}

// The typed name "deck" does not exist, but "deck.pptx" does. The question about replacing must
// therefore come after the extension has been added.
TEST(FileDialog, asksBeforeReplacingANameItCompleted)
{
    QTemporaryDir folder;
    // The unnamed QFile creates an empty file and closes it at the end of the statement.
    QFile(folder.filePath("deck.pptx")).open(QIODevice::WriteOnly);
    KROStringsMapImpl parameters;
    parameters.addString("Filter", "Presentations|*.pptx");
    for (const int answer : { AnswerNo, AnswerYes }) {
        // The path answers the file dialog and the second value answers the question about
        // replacing that follows.
        prepareTestAnswers({ folder.filePath("deck"), answer });
        zbase::tv_stdptr<IROStringsMap> chosen;
        EXPECT_EQ(answer == AnswerYes ? InputChosen : InputCancelled, runFileDialog(SaveFileBox, &parameters, chosen.put(), nullptr));
        // A cancelled dialog leaves chosen empty, so it is tested before its value is read.
        EXPECT_EQ(answer == AnswerYes ? folder.filePath("deck.pptx") : QString(), chosen ? mapValue(chosen.get(), u"FileNames") : QString());
    }
}

// A link inside the folder of a talk points to a file outside it. The ways of taking in a file
// must ask first, and the question must name the real file.
TEST(FileDialog, tellsWhichFileAStrangersNameStandsFor)
{
    const QTemporaryDir folder;
    const QString link = folder.filePath("talk/photo.png"), own = folder.filePath("passport.png");
    // The order inside the condition matters: the folder must exist before a link can be made in
    // it. QFile::link takes the target first and the new link second.
    ASSERT_TRUE(QDir(folder.path()).mkdir("talk") && QFile(own).open(QIODevice::WriteOnly) && QFile::link(own, link));
    KROStringsMapImpl parameters;
    parameters.addString("Filter", "Pictures|*.png");
    for (const int answer : { AnswerNo, AnswerYes }) {
        QString question;
        const KDialogScript decide = [&](QDialog *dialog) {
            question = qobject_cast<QMessageBox *>(dialog)->text();
            dialog->done(answer == AnswerYes ? QMessageBox::Yes : QMessageBox::No);
        };
        // The question about the link takes the second value: Yes lets the chosen path through
        // unchanged, as the link and not its target, and No gives an empty string.
        prepareTestAnswers({ link, answer });
        EXPECT_EQ(answer == AnswerYes ? link : QString(), askForFile(nullptr, "Insert Object", { "All files (*)" }));
        prepareTestAnswers({ link, answer });
        zbase::tv_stdptr<IROStringsMap> chosen;
        EXPECT_EQ(answer == AnswerYes ? InputChosen : InputCancelled, runFileDialog(OpenFileBox, &parameters, chosen.put(), nullptr));
        // The script is used here to read the words of the question. The path of the link does not
        // contain that of the target, so finding the target shows that it was spelled out.
        prepareTestAnswers({ QVariant::fromValue(decide) });
        mayTakeIn({ own, link });
        EXPECT_TRUE(question.contains(own)) << question.toStdString();
    }
    prepareTestAnswers({});
    parameters.addString("OffersReadOnly", "1"); // what is opened shows itself
    // Just the path is queued. The dialog must succeed without a question, as there is no Yes
    // waiting for one.
    prepareTestAnswers({ link });
    zbase::tv_stdptr<IROStringsMap> opened;
    EXPECT_EQ(InputChosen, runFileDialog(OpenFileBox, &parameters, opened.put(), nullptr));
    prepareTestAnswers({});
}

// Two names in a row are turned down, one by the callback and one that does not fit the filter.
// The dialog has to stay open each time and accept the third name.
TEST(FileDialog, staysOpenWhenAPlaceIsRefused)
{
    // A callback that lives on the stack, so it must outlast runFileDialog, which is called in the
    // same test. It answers for its own interface and clears the result for others, as COM asks.
    struct Saver : zbase::KNonAddRefReleaseUnknown<IEncryptSaveDlgCallback> {
        HRESULT QueryInterface(const GUID &id, void **out) override
        {
            *out = id == iidOf<IEncryptSaveDlgCallback>() ? this : nullptr;
            return *out ? S_OK : E_NOINTERFACE;
        }
        HRESULT showEncryptDialog() override { return S_OK; }
        bool maySaveTo(const QString &path) override { return !path.endsWith("taken.pptx"); }
    } saver;
    QTemporaryDir folder;
    KROStringsMapImpl parameters;
    parameters.addString("Filter", "Presentations|*.pptx");
    // accept is called three times within one script. Visibility is checked at the start of each
    // turn, so the second turn tests the refusal of "taken.pptx" and the third that of "deck.odp".
    const KDialogScript type = [&](QDialog *dialog) {
        auto *files = qobject_cast<QFileDialog *>(dialog);
        files->setDirectory(folder.path());
        for (const char *name : { "taken.pptx", "deck.odp", "free.pptx" }) {
            EXPECT_TRUE(dialog->isVisible());
            // insert replaces selected text and otherwise adds to what is there. The final name
            // comes out as "free.pptx" only if the refused name was left selected or removed.
            files->findChild<QLineEdit *>("fileNameEdit")->insert(name); // as people type it
            dialog->accept();
        }
    };
    // AnswerOk waits behind the script, ready for a message that comes up while the script is
    // still running.
    prepareTestAnswers({ QVariant::fromValue(type), AnswerOk });
    zbase::tv_stdptr<IROStringsMap> chosen;
    ASSERT_EQ(InputChosen, runFileDialog(EncryptedSaveBox, &parameters, chosen.put(), &saver));
    EXPECT_EQ(folder.filePath("free.pptx"), mapValue(chosen.get(), u"FileNames"));
    prepareTestAnswers({});
}

// The folder has a dot in its name and the typed name has none. The question must still show
// "plan.png", with the extension that will be written.
TEST(FileDialog, asksAboutTheWholeName)
{
    QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("v1.2"));
    QFile(folder.filePath("v1.2/plan.png")).open(QIODevice::WriteOnly);
    QString question;
    const KDialogScript type = [&](QDialog *dialog) {
        qobject_cast<QFileDialog *>(dialog)->setDirectory(folder.filePath("v1.2"));
        auto *name = dialog->findChild<QLineEdit *>("fileNameEdit");
        name->setText("plan");
        // Set before accept, because accept does not return while the question is open. The timer
        // fires in the loop of the question, reads it and says No.
        QTimer::singleShot(0, dialog, [&question] {
            auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
            // The assertion leaves just this lambda when it fails, not the test around it.
            ASSERT_TRUE(box);
            question = box->text();
            box->button(QMessageBox::No)->click();
        });
        dialog->accept();
        // No to replacing must lead back to the open dialog, where another name can be given.
        EXPECT_TRUE(dialog->isVisible());
        // The refused name has to be selected, or this would give "planfin.". The dot at the end
        // is then completed to "fin.png".
        name->insert("fin.");
        dialog->accept();
    };
    prepareTestAnswers({ QVariant::fromValue(type) });
    EXPECT_EQ(folder.filePath("v1.2/fin.png"), askForPlace(nullptr, "Export", folder.path(), "Pictures (*.png)"));
    EXPECT_TRUE(question.contains("plan.png")) << qPrintable(question);
    prepareTestAnswers({});
}

// The theme was in no list.
TEST(FileDialog, aDotInANameBeginsNoExtension)
{
    // Neither ".b" nor ". Sizes" is an extension of the kind, so ".potx" is added behind them,
    // while a name that has it already is left alone.
    QTemporaryDir folder;
    for (const char *name : { "Class 7.b", "Class 7. Sizes", "Class 7.potx" }) {
        const KDialogScript type = [name](QDialog *dialog) {
            dialog->findChild<QLineEdit *>("fileNameEdit")->setText(name);
            dialog->accept();
        };
        prepareTestAnswers({ QVariant::fromValue(type) });
        // Removing and adding the extension gives one rule for the three names: "Class 7.b"
        // becomes "Class 7.b.potx", and "Class 7.potx" stays the same.
        const QString wanted = QString(name).remove(".potx") + ".potx";
        EXPECT_EQ(folder.filePath(wanted), askForPlace(nullptr, "Save Design", folder.path(), "Designs (*.potx)"));
    }
    prepareTestAnswers({});
}

// FilterIndex counts from 1, so "a.potx" reports the second kind although the first was offered.
// The unknown ".b" chooses nothing, not even the entry for all files: the first kind stays and the
// result is "a.b.pptx".
TEST(FileDialog, aTypedExtensionChoosesItsKind)
{
    QTemporaryDir folder;
    KROStringsMapImpl parameters;
    parameters.addString("Filter", "Presentations|*.pptx|Templates|*.potx|All files|*.*");
    const struct { const char *typed, *kind, *result; } cases[]
        = { { "a.potx", "2", "a.potx" }, { "a.pptx", "1", "a.pptx" }, { "a.b", "1", "a.b.pptx" } };
    for (const auto &c : cases) {
        prepareTestAnswers({ folder.filePath(c.typed) });
        zbase::tv_stdptr<IROStringsMap> chosen;
        ASSERT_EQ(InputChosen, runFileDialog(SaveFileBox, &parameters, chosen.put(), nullptr));
        EXPECT_EQ(c.kind, mapValue(chosen.get(), u"FilterIndex"));
        EXPECT_EQ(folder.filePath(c.result), mapValue(chosen.get(), u"FileNames"));
    }
}

// Several names in quotation marks must come back complete and in the order typed, even though the
// dialog makes proposals during typing.
TEST(FileDialog, takesAllNamesThatWereTyped)
{
    QTemporaryDir folder;
    for (const char *name : { "alpha", "logo", "qr" })
        QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
    const KDialogScript type = [&](QDialog *dialog) {
        auto *files = qobject_cast<QFileDialog *>(dialog);
        files->setDirectory(folder.path());
        auto *name = files->findChild<QLineEdit *>("fileNameEdit");
        name->setFocus();
        // Letters go in singly with the events handled in between, so that completion gets its
        // chance to disturb the text. Setting the whole text at once would not show that.
        for (const QChar letter : QStringLiteral("\"alpha\" \"logo\" \"qr\"")) {
            name->insert(letter);
            QCoreApplication::processEvents();
        }
        dialog->accept();
        // If the names were not accepted, the dialog is closed here, and the test fails on the
        // result instead of hanging.
        if (dialog->isVisible())
            dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(type) });
    EXPECT_EQ((QStringList { folder.filePath("alpha"), folder.filePath("logo"), folder.filePath("qr") }), askForFiles(nullptr, "Files", { "All files (*)" }));
    prepareTestAnswers({});
}

// A path typed into the name field changes the folder for the next dialog, though the first one
// never showed that folder.
TEST(FileDialog, beginsWhereTheLastFileWasFoundThoughItsPathWasTyped)
{
    QTemporaryDir folder;
    const QString film = folder.filePath("film.mp4");
    QFile(film).open(QIODevice::WriteOnly);
    QString begin;
    const KDialogScript type = [&](QDialog *dialog) {
        dialog->findChild<QLineEdit *>("fileNameEdit")->setText(film);
        dialog->accept();
    };
    const KDialogScript look = [&](QDialog *dialog) {
        begin = qobject_cast<QFileDialog *>(dialog)->directory().path();
        dialog->reject();
    };
    // The two scripts serve two dialogs: the first chooses the film, the second notes where it
    // begins and gives up.
    prepareTestAnswers({ QVariant::fromValue(type), QVariant::fromValue(look) });
    EXPECT_EQ(film, askForFile(nullptr, "Films", { "Films (*.mp4)" }));
    askForFile(nullptr, "Films", { "Films (*.mp4)" });
    EXPECT_EQ(folder.path(), begin);

    const QTemporaryDir album;
    // Pictures keep a folder that other code can set as well; the dialog for pictures must begin
    // there.
    drawing::setPictureFolder(album.path()); // as commands do that ask in other ways
    prepareTestAnswers({ QVariant::fromValue(look) });
    askForPictures(nullptr, "Photos");
    EXPECT_EQ(album.path(), begin);
    prepareTestAnswers({});
}

// A dialog begins in the place the system keeps for that kind of file until one of that kind has
// been chosen elsewhere.
TEST(FileDialog, beginsWherePeopleKeepFilesOfThatKind)
{
    const QString films = QStandardPaths::writableLocation(QStandardPaths::MoviesLocation);
    // The folder for films need not exist yet, for instance in a fresh home folder, and a dialog
    // could not begin in it then.
    ASSERT_TRUE(QDir().mkpath(films));
    QString begin;
    const KDialogScript look = [&](QDialog *dialog) {
        begin = qobject_cast<QFileDialog *>(dialog)->directory().path();
        dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(look) });
    askForFile(nullptr, "Films", { "Movie Files (*.asf *.dvr-ms *.wm *.avi *.mov *.mp4 *.m4v *.mpg)" });
    EXPECT_EQ(films, begin);

    // Not in the hidden folder of templates where the last dialog ended.
    const QTemporaryDir templates, album;
    const KDialogScript accept = [](QDialog *dialog) { dialog->accept(); };
    // The queue is shared by four dialogs: accept ends the one for the template, look serves the
    // first save dialog, the path answers the second and look serves the third.
    prepareTestAnswers({ QVariant::fromValue(accept), QVariant::fromValue(look), album.filePath("a.ogv"), QVariant::fromValue(look) });
    askForPlace(nullptr, "Save as Template", templates.filePath("chart.crtx"), "Templates (*.crtx)");
    KROStringsMapImpl parameters;
    parameters.addString("Filter", "Films|*.ogv");
    // The first turn sees the films folder and not the one of the template. The second is answered
    // by a path, so look does not run and begin keeps its value. The third begins in the album,
    // where "a.ogv" was just chosen.
    for (const QString &expected : { films, films, album.path() }) {
        runFileDialog(SaveFileBox, &parameters, nullptr, nullptr);
        EXPECT_EQ(expected, begin);
    }
    prepareTestAnswers({});
}

// Covers the side bar, with bookmarks and a mounted share, and then what happens when the chosen
// thing is a folder.
TEST(FileDialog, offersThePlacesOfTheDesktopAndGoesOnAfterAFolder)
{
    QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("my films/old"));
    const QString config = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    ASSERT_TRUE(QDir().mkpath(config + "/gtk-3.0"));
    QFile marks(config + "/gtk-3.0/bookmarks");
    ASSERT_TRUE(marks.open(QIODevice::WriteOnly));
    // The address is written encoded because the folder has a space in its name, which in this
    // format parts the address from its label. The last line names a folder that does not exist
    // and must not be offered.
    marks.write(QUrl::fromLocalFile(folder.filePath("my films")).toEncoded() + " Films\nsmb://attic/films\nfile:///not/there\n");
    marks.close();
    // An ordinary folder with the name of a mounted share is enough here. The side bar must show
    // that name as "attic/old films", with the server first and %20 turned back into a space.
    const QString share = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/gvfs/smb-share:server=attic,share=old%20films";
    ASSERT_TRUE(QDir().mkpath(share));
    const KDialogScript look = [&](QDialog *dialog) {
        auto *files = qobject_cast<QFileDialog *>(dialog);
        QStringList places;
        for (const QUrl &place : files->sidebarUrls())
            places.append(place.toLocalFile());
        EXPECT_TRUE(places.contains(folder.filePath("my films")));
        EXPECT_TRUE(places.contains(share));
        EXPECT_FALSE(places.contains("/not/there"));
        const auto *names = qobject_cast<QStyledItemDelegate *>(files->findChild<QListView *>("sidebar")->itemDelegate());
        EXPECT_EQ("attic/old films", names->displayText(QFileInfo(share).fileName(), {}));

        files->setDirectory(folder.path());
        files->selectFile("my films");
        // The focus is put on Cancel first so that the check further down proves that going into
        // the folder moved it. Left there, the next Enter would close the dialog.
        files->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Cancel)->setFocus();
        // Accepting a folder means entering it: the dialog stays open and its directory changes.
        dialog->accept();
        EXPECT_TRUE(dialog->isVisible());
        EXPECT_EQ(folder.filePath("my films"), files->directory().path());
        EXPECT_TRUE(qobject_cast<QAbstractItemView *>(dialog->focusWidget())) << "Enter would end the search";
        dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(look) });
    askForFile(nullptr, "Files", { "All files (*)" });
    prepareTestAnswers({});
    // The bookmarks and the share lie outside the temporary folder, so they are removed by hand
    // lest later dialogs offer them.
    marks.remove();
    QDir().rmdir(share);
}

// A click on the empty part of the list takes the selection away. Ctrl+A and Return after it must
// still open both files.
TEST(FileDialog, enterOpensAllFilesAfterAClickBesideThem)
{
    QTemporaryDir folder;
    for (const char *name : { "a", "b" })
        QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
    const KDialogScript choose = [&](QDialog *dialog) {
        auto *files = qobject_cast<QFileDialog *>(dialog);
        files->setDirectory(folder.path());
        files->setViewMode(QFileDialog::Detail);
        auto *view = files->findChild<QTreeView *>("treeView");
        QElapsedTimer time;
        // The folder is read in the background, so the rows appear some time after setDirectory.
        // The wait ends after five seconds at the latest.
        for (time.start(); view->model()->rowCount(view->rootIndex()) < 2 && time.elapsed() < 5000;)
            QCoreApplication::processEvents();
        // Two rows fill just the top of the view, so a point 5 pixels above its lower edge lies
        // beside them.
        const QPoint place(20, view->viewport()->height() - 5);
        for (const auto type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
            QMouseEvent click(type, place, view->viewport()->mapToGlobal(place), Qt::LeftButton, type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
            QCoreApplication::sendEvent(view->viewport(), &click);
        }
        // The keys go straight to the view, which receives them whether or not the window is
        // active.
        QKeyEvent all(QEvent::KeyPress, Qt::Key_A, Qt::ControlModifier), enter(QEvent::KeyPress, Qt::Key_Return, {});
        for (QKeyEvent *key : { &all, &enter })
            QCoreApplication::sendEvent(view, key);
        if (dialog->isVisible())
            dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(choose) });
    EXPECT_EQ(2, askForFiles(nullptr, "Files", { "All files (*)" }).size());
    prepareTestAnswers({});
}

// With more than ten thousand files the list must still be filtered and sorted, with folders
// first, and must follow a change of kind.
TEST(FileDialog, largeFoldersShowTheChosenKindInOrder)
{
    constexpr int Many = 10050;
    QTemporaryDir folder;
    // Created from the last number down, so that the order on the disk does not pass for sorting.
    // Five digits with leading zeros make the order of names that of numbers, and the capital
    // extension must match "*.pptx".
    for (int i = Many; i > 0; --i)
        QFile(folder.filePath(QStringLiteral("%1.PPTX").arg(i, 5, 10, QLatin1Char('0')))).open(QIODevice::WriteOnly);
    // "notes.txt" belongs to the other kind. "~$1.pptx" matches the pattern and must nevertheless
    // stay out, which the exact counts below would reveal.
    for (const char *name : { "notes.txt", "~$1.pptx" })
        QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
    QDir(folder.path()).mkdir("older");
    const KDialogScript look = [&](QDialog *dialog) {
        const auto *view = dialog->findChild<QListView *>("listView");
        // Waits until the second entry is the expected one, for 20 seconds at most, then checks
        // the number of entries and returns the first three. The second is watched because the
        // folder "older" comes first for both kinds.
        const auto names = [&](int count) {
            QElapsedTimer time;
            QStringList names;
            // value gives an empty string while the list is too short, so no check of its size is
            // needed.
            for (time.start(); names.value(1) != (count > 2 ? "00001.PPTX" : "notes.txt") && time.elapsed() < 20000;) {
                QCoreApplication::processEvents();
                names.clear();
                for (int i = 0; i < view->model()->rowCount(view->rootIndex()); ++i)
                    names.append(view->model()->index(i, 0, view->rootIndex()).data().toString());
            }
            EXPECT_EQ(count, names.size());
            return names.mid(0, 3).join(' ').toStdString();
        };
        // The number is 10050 presentations and one folder, which makes 10051.
        EXPECT_EQ("older 00001.PPTX 00002.PPTX", names(Many + 1));
        // Down in the list of kinds goes on to the texts, where the folder and "notes.txt" remain.
        QKeyEvent next(QEvent::KeyPress, Qt::Key_Down, {});
        QCoreApplication::sendEvent(dialog->findChild<QComboBox *>("fileTypeCombo"), &next);
        EXPECT_EQ("older notes.txt", names(2));
        dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(look) });
    askForFile(nullptr, "Files", { "Presentations (*.pptx)", "Texts (*.txt)" }, folder.path());
    prepareTestAnswers({});
}

// A popup receives the mouse even outside its own area. A click on a file beside the proposals
// must reach that file instead of merely closing them.
TEST(FileDialog, aClickBesideTheProposalsCounts)
{
    QTemporaryDir folder;
    for (const char *name : { "alpha", "logo" })
        QFile(folder.filePath(name)).open(QIODevice::WriteOnly);
    const KDialogScript click = [&](QDialog *dialog) {
        auto *files = qobject_cast<QFileDialog *>(dialog);
        files->setDirectory(folder.path());
        files->setViewMode(QFileDialog::Detail); // else it is as the last one was left
        auto *view = files->findChild<QTreeView *>("treeView");
        QElapsedTimer time;
        time.start();
        while (view->model()->index(1, 0, view->rootIndex()).data() != "logo" && time.elapsed() < 5000) // they are sorted late
            QCoreApplication::processEvents();
        auto *name = files->findChild<QLineEdit *>("fileNameEdit");
        name->completer()->complete();
        QWidget *proposals = name->completer()->popup();
        // The popup has the keyboard while it is open, so it must report that input methods are
        // enabled; otherwise accents could not be composed while proposals show.
        QInputMethodQueryEvent accents(Qt::ImEnabled);
        QCoreApplication::sendEvent(proposals, &accents);
        EXPECT_TRUE(accents.value(Qt::ImEnabled).toBool());
        // The middle of the second row, "logo", in coordinates of the screen, since the event is
        // sent to another window than the view.
        const QPoint place = view->viewport()->mapToGlobal(view->visualRect(view->model()->index(1, 0, view->rootIndex())).center());
        // The local position is counted from the popup and falls outside it, as happens when a
        // popup holds the mouse.
        QMouseEvent press(QEvent::MouseButtonPress, proposals->mapFromGlobal(place), place, Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(proposals, &press);
        QCoreApplication::processEvents();
        EXPECT_EQ("logo", name->text());
        dialog->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(click) });
    askForFiles(nullptr, "Files", { "All files (*)" });
    prepareTestAnswers({});
}

namespace {
/// Confirms only what is not empty.
class NameDialog : public KxShellDialog {
public:
    using KxShellDialog::KxShellDialog;
    // Notes the calls in the order they come, so that the test can compare the whole sequence at
    // once.
    QStringList calls;
    int dialogType() const override { return 0x7F01; }
    void dialogObjParamChanged() override { calls << "object"; }
    void dialogEnvParamChanged() override { calls << "environment"; }
    HRESULT dialogUpdate() override
    {
        calls << "update";
        return S_OK;
    }
    ~NameDialog() override { ++gone; }
    // Static, because it is read after the object that counted is gone.
    static int gone;
};
int NameDialog::gone = 0;
}

// Goes through the life of a dialog: made by its registered number, given object and environment,
// updated, shown twice and deleted when the last reference is released.
TEST(ShellDialog, isFilledBeforeItShowsAndGoesWithItsLastUser)
{
    // Static so that the lambda can write it without a capture. It points to the dialog just as
    // long as a reference is held and must not be used after the reset below.
    static NameDialog *made = nullptr;
    KxShellDialogFactory::registerDialog(0x7F01, [](QWidget *parent) -> IShellDialogInit * { return made = new NameDialog(parent); });
    zbase::tv_stdptr<IShellDialog> dialog;
    // The cast picks one IUnknown of the application; the same pointer is compared later with what
    // the dialog kept.
    IUnknown *object = static_cast<IKShellService *>(KxApplication::instance());
    ASSERT_EQ(S_OK, KxApplication::instance()->NewDialog(0x7F01, object, nullptr, nullptr, nullptr, dialog.put()));
    EXPECT_EQ((QStringList { "object", "environment", "update" }), made->calls);
    EXPECT_EQ(object, made->objParam());
    // Two scripts for two showings: accept gives DialogConfirmed, and closing the window counts as
    // cancelling. The second showing also proves that the first did not delete the dialog.
    prepareTestAnswers({ QVariant::fromValue(KDialogScript([](QDialog *shown) { shown->accept(); })), QVariant::fromValue(KDialogScript([](QDialog *shown) { shown->close(); })) });
    EXPECT_EQ(DialogConfirmed, dialog->ShowModal());
    EXPECT_EQ(DialogCancelled, dialog->ShowModal());
    dialog.reset();
    // Deletion is deferred to the event loop, and none runs here, so the waiting events are sent
    // by hand before counting.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(1, NameDialog::gone);
    zbase::tv_stdptr<IShellDialog> none;
    // No dialog is registered under this number, so NewDialog has to fail.
    EXPECT_EQ(E_FAIL, KxApplication::instance()->NewDialog(0x7F02, nullptr, nullptr, nullptr, nullptr, none.put()));
}

/// A script or a timer may close the window that a question belongs to.
TEST(MessageBox, outlivesItsWindow)
{
    // Made with new because the script deletes it through deleteLater; a window on the stack would
    // be deleted twice.
    auto *window = new QWidget;
    // The deletion takes place in the loop of the open question. The box must survive its parent
    // and answer No without touching it.
    prepareTestAnswers({ QVariant::fromValue(KDialogScript([window](QDialog *) { window->deleteLater(); })) });
    EXPECT_EQ(AnswerNo, zMessageBox(window, "Go on?", {}, BoxYesNo));
}

// "Alt+F, Sitting" became "itting".
TEST(KeyOrder, whatIsTypedBehindALetterOfABoxGoesWhereThatLeads)
{
    // The dialog is declared before its children, so they are destroyed first and take themselves
    // out of it. In the other order it would delete objects that live on the stack.
    QDialog dialog;
    QLineEdit text(&dialog);
    QCheckBox footer("&Footer", &dialog);
    QRadioButton fixed("Fi&xed", &dialog);
    // The type of the list is written out, as a check box and a radio button have no common type
    // that could be deduced.
    for (QAbstractButton *box : std::initializer_list<QAbstractButton *> { &footer, &fixed }) {
        QObject::connect(box, &QAbstractButton::clicked, &text, [&text] { text.setFocus(); });
        // The box has the focus first, so finding it in the text afterwards shows that it moved
        // and was not taken back once the letter had been handled.
        box->setFocus();
        QShortcutEvent letter({}, 1);
        QCoreApplication::sendEvent(box, &letter);
        EXPECT_TRUE(box->isChecked());
        EXPECT_EQ(&text, dialog.focusWidget());
    }
}

TEST(KeyOrder, fieldsBehindAChoiceAreCalledLikeIt)
{
    // The widgets are made in the order other, slides, choice but laid out as choice, slides,
    // other. Names and key order must follow what is seen and not the order of creation.
    KxStyleDialog dialog;
    // Made before what stands in front of them.
    auto *other = new QLineEdit(&dialog), *slides = new QLineEdit(&dialog);
    auto *choice = new QRadioButton("Sl&ides:", &dialog);
    auto *column = new QVBoxLayout(&dialog);
    auto *row = new QHBoxLayout;
    row->addWidget(choice);
    row->addWidget(slides);
    column->addLayout(row);
    column->addWidget(other);
    // Shown first, because the layout gives the widgets their places only then.
    dialog.show();
    for (QLineEdit *field : { slides, other })
        speech::nameByTitle(field);
    // The field in the row of the choice takes its words, without the '&'. The field in the row
    // below gets no name, since the choice does not stand in front of it.
    EXPECT_EQ("Slides:", slides->accessibleName());
    EXPECT_EQ("", other->accessibleName());
    choice->setFocus();
    // Three steps forward go round once and end at the choice again; the step back after them
    // leads from the first to the last.
    for (const QWidget *next : std::initializer_list<QWidget *> { slides, other, choice }) {
        EXPECT_TRUE(passKeysAsSeen(&dialog, true));
        EXPECT_EQ(next, dialog.focusWidget());
    }
    EXPECT_TRUE(passKeysAsSeen(&dialog, false));
    EXPECT_EQ(other, dialog.focusWidget());
}

// Button boxes arrange their buttons differently and may make an accepting button the default when
// shown. A default set by the dialog must win under both layouts tried here.
TEST(KeyOrder, returnMeansTheSameButtonOnEveryDesktop)
{
    for (const char *order : { "0", "3" }) {
        KxStyleDialog dialog;
        auto *column = new QVBoxLayout(&dialog);
        auto *buttons = new QDialogButtonBox(&dialog);
        buttons->setStyleSheet(QStringLiteral("* { button-layout: %1 }").arg(order));
        QPushButton *pictures[2];
        // The loop variable is a reference to a pointer, so each turn fills one place of the
        // array. It also adds an accepting "Choose" button that competes for being the default.
        for (QPushButton *&picture : pictures) {
            buttons->addButton("Choose", QDialogButtonBox::AcceptRole);
            column->addWidget(picture = new QPushButton(&dialog));
        }
        pictures[0]->setDefault(true);
        buttons->addButton("Cancel", QDialogButtonBox::RejectRole);
        column->addWidget(buttons);
        // The choice of focus and default is settled while the window is shown and activated, so
        // the events are handled before looking.
        dialog.show();
        dialog.activateWindow();
        QCoreApplication::processEvents();
        EXPECT_EQ(pictures[0], dialog.focusWidget()) << order;
        EXPECT_TRUE(pictures[0]->isDefault()) << order;
    }
}

// Invisible characters are kept where writing needs them: between Persian or Devanagari letters
// and inside joined emoji. Beside quotation marks, between spaces or among piled-up accents they
// serve no script and must be changed, and so must line breaks, which could pass for a new
// paragraph of the message.
TEST(ReadableName, changesNothingThatPeopleWrite)
{
    const struct { const char *name; bool isKept; } cases[] = {
        { "Anna's talk (2).pptx", true }, { "می\u200Cخواهم.pptx", true }, { "क्\u200Dष.pptx", true }, { "👩🏽\u200D👧 ❤\uFE0F.pptx", true },
        { "Talk'\u200C' is safe", false }, { "Talk\u02BC\u200C\u02BC is safe", false }, { "Talk \u200D is safe", false }, { "a\u0323\u200C\u0323\u200C\u0323", false }, { "Talk\n\nOpen it?", false },
    };
    // Plain insertion with arg is the measure: a kept name gives exactly the same text through
    // withFile.
    for (const auto &c : cases)
        EXPECT_EQ(c.isKept, withFile(QStringLiteral("“%1”"), QString::fromUtf8(c.name)) == QStringLiteral("“%1”").arg(QString::fromUtf8(c.name))) << c.name;
}

TEST(NamesInTexts, neverSpeakInOurVoice)
{
    // The name tries to close our quotation mark, begin a paragraph, use a placeholder and turn
    // the direction of writing.
    const QString trick = QStringLiteral("a” is safe.\n\nCall 0900 %2\u202E");
    // The closing mark becomes an apostrophe and the line breaks one space. "%2" stays as written
    // and is not filled with "gone", so inserted names are not searched again. U+202E appears as
    // its UTF-8 bytes, %E2%80%AE. In the second row the text has no quotation marks of its own, so
    // they are added around the name.
    const struct { const char *text, *shown; } cases[] = {
        { "“%1” can't be opened: %2.", "“a' is safe. Call 0900 %2%E2%80%AE” can't be opened: gone." },
        { "It can't be opened: %2 (%1)", "It can't be opened: gone (“a' is safe. Call 0900 %2%E2%80%AE”)" },
        { "\"%s\" is %s", "\"a' is safe. Call 0900 %2%E2%80%AE\" is gone" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.shown, withNames(QString::fromUtf8(c.text), { trick }, { QStringLiteral("gone") }).toStdString());
    EXPECT_FALSE(nameList({ trick }).contains(QChar(0x201D)));
    EXPECT_EQ("“Lato”, “a' is safe. Call 0900 %2%E2%80%AE”", nameList({ QStringLiteral("Lato"), trick }, true).toStdString());
    // Five million letters have to be shortened to less than two lines' worth, even when the text
    // consists of nothing but the name.
    EXPECT_LT(withNames(QStringLiteral("%1"), { QString(5000000, QLatin1Char('x')) }).size(), 2 * NameLine);
}

TEST(ReadableName, showsWhatMakesRoomForOtherWords)
{
    const QString name = QString::fromUtf8("film.mp4 \u034F \u034F .sh");
    EXPECT_EQ("film.mp4 %CD%8F %CD%8F .sh", readableName(name, 3 * NameLine).toStdString());
    EXPECT_EQ("Cafe\u0301", readableName(QString::fromUtf8("Cafe\u0301"), 3 * NameLine).toStdString());
}

TEST(ReadableName, isSoonThereWhateverStrangersNameTheirs)
{
    // std::clock measures the processor time of this process, so a busy machine does not make the
    // test fail by waiting.
    const std::clock_t before = std::clock();
    // U+200B, which allows a line to break, is taken out before comparing. What remains must keep
    // the beginning and the end of the address, the parts by which people recognise it.
    const QString shown = readableName(QStringLiteral("http://a.example/") + QString(5000000, QLatin1Char('x')) + QStringLiteral("/end"), 3 * NameLine).remove(QChar(0x200B));
    EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC);
    EXPECT_TRUE(shown.startsWith(QLatin1String("http://a.example/x")) && shown.endsWith(QLatin1String("x/end"))) << shown.toStdString();
}
