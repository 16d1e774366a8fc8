/*
 * Tests the proofing dialogs by filling their fields and pressing their buttons, then reading the
 * texts of the two presentations that WindowTest provides. Many controls are looked up by object
 * name, so renaming one in a dialog breaks its test here. Message boxes are answered from a list
 * that prepareTestAnswers sets beforehand, which lets a test run without a user. The spelling
 * tests share a fixture whose small dictionary decides what counts as a mistake.
 */
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/strings.h"
#include "core/store/trans_guard.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/dialogs.h"
#include "vyn/ui/dialogs/proofing/find_replace.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"
#include "vyn/ui/dialogs/proofing/spelling_dialog.h"
#include "vyn/ui/dialogs/proofing/word_lists_dialogs.h"

#include <QComboBox>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTreeWidget>

TEST_F(WindowTest, missingFontsOfNewTextsHaveSubstitutes)
{
    KTransToolGuard step(&second->undo(), u"Replace Fonts");
    // Swaps a font of the presentation for a made-up one, so that exactly this name should turn up
    // as missing.
    ASSERT_EQ(replaceFonts(second->model(), { { { "Carlito", "Nowhere Sans" } } }), S_OK);
    // ASSERT_EQ leaves the test on failure, so the step is marked done only after the replacement
    // succeeded.
    step.done = 1;
    // Needed if the dialog wrongly finds nothing missing and shows its message; the test then
    // fails at the check below and does not wait for a click. When all goes well the answer is
    // left over, hence the clearing at the end.
    prepareTestAnswers({ int(AnswerOk) });
    KxFontSubstitutionDlg dialog;
    ASSERT_EQ(dialog.dialogUpdate(), S_OK);
    EXPECT_EQ(dialog.findChild<QTreeWidget *>()->topLevelItem(0)->text(0), "Nowhere Sans");
    prepareTestAnswers({});
}

TEST_F(WindowTest, wordListsTellTheirPlaceAtOnce)
{
    KxCustomDictionaryDlg dialog;
    // No entry is picked afterwards: the path and the state of the button have to be right from
    // the update alone.
    dialog.dialogUpdate();
    EXPECT_TRUE(dialog.findChild<QLabel *>("label_path")->text().endsWith("custom.dic"));
    EXPECT_FALSE(dialog.findChild<QPushButton *>("btn_default")->isEnabled()) << "it is the default one";
}

// It stays open while people change the text and what they look for.
TEST_F(WindowTest, onlyWhatIsLookedForIsReplaced)
{
    AbstractTextStream *title = slidePlaceholders(second->model()->slides()->item(0)).at(0)->textFrame()->ensureTextStream();
    zbase::tv_stdptr<IKTextRange> range;
    // An empty range at the start, so the words go in front of whatever the title holds. The 11
    // below is the length of "cat dog cat".
    _TxCreateTextRange(title, { 0, 0 }, range.put());
    range->InsertText(u"cat dog cat", 11, nullptr);
    KxFindReplaceDlg dialog;
    dialog.ShowReplace();
    // The order matters: the first box takes what is looked for, the second what replaces it.
    const auto fields = dialog.findChildren<QComboBox *>();
    ASSERT_EQ(2, fields.size());
    const auto press = [&dialog](const char *button) { dialog.findChild<QPushButton *>(button)->click(); };
    fields[0]->setEditText("cat");
    fields[1]->setEditText("wolf");
    // This finds the first "cat". After the wish changes to "dog", the first press of Replace may
    // only move on to the dog, and the second one replaces it. The \r in the expected texts is the
    // paragraph end, which the test did not insert.
    press("btnFindNext");
    fields[0]->setEditText("dog");
    press("btnReplace");
    EXPECT_EQ("cat dog cat\r", title->text().toStdString()) << "the cat was found for another wish";
    press("btnReplace");
    EXPECT_EQ("cat wolf cat\r", title->text().toStdString());
}

namespace {

/// All words are wrong but "good".
struct SpellingTest : WindowTest {
    SpellingTest()
    {
        // The first line of a .dic file is the number of words, here 1, followed by the words
        // themselves.
        for (const auto &[name, text] : { std::pair("en_US.aff", "SET UTF-8\n"), std::pair("en_US.dic", "1\ngood\n") }) {
            QFile file(folder.filePath(QLatin1String(name)));
            EXPECT_TRUE(file.open(QFile::WriteOnly));
            file.write(text);
        }
        SpellChecker::instance()->setFolders({ folder.path() });
    }
    ~SpellingTest()
    {
        // The checker is a single instance that outlives the test, so its folders are reset, and
        // unused answers are dropped before the next test. The temporary folder is a member and is
        // removed only after this body has run.
        prepareTestAnswers({});
        SpellChecker::instance()->setFolders({});
    }
    static AbstractTextStream *titleOf(KVPresentation *presentation)
    {
        return slidePlaceholders(presentation->model()->slides()->item(0)).at(0)->textFrame()->ensureTextStream();
    }
    static void write(KVPresentation *presentation, const QString &words)
    {
        // Inserts in front of the present text and does not replace it, so a second call on the
        // same title leaves both texts there.
        zbase::tv_stdptr<IKTextRange> title;
        _TxCreateTextRange(titleOf(presentation), { 0, 0 }, title.put());
        title->InsertText(wstr(words), words.size(), nullptr);
    }
    const QTemporaryDir folder;
};

}

TEST_F(SpellingTest, signsAreNoWords)
{
    write(second, QStringLiteral("badd"));
    const auto mistakes = [this] { return SpellChecker::instance()->mistakesIn(titleOf(second), SpellChecker::Wait).size(); };
    // The same four letters are counted twice: once as an unknown word, then in a symbol font,
    // where they must not count as a word.
    EXPECT_EQ(1, mistakes());
    KTransToolGuard step(&second->undo(), u"Replace Fonts");
    ASSERT_EQ(replaceFonts(second->model(), { { { "Carlito", "Webdings" } } }), S_OK);
    step.done = 1;
    EXPECT_EQ(0, mistakes());
}

TEST_F(SpellingTest, wordsInLettersThatALanguageLacksKeepTheirs)
{
    constexpr int German = 0x407, Ukrainian = 0x422, English = 0x409;
    const struct {
        QString text;
        int before;
        std::vector<int> after; ///< of each word
    } cases[] = {
        { "Haus добрий день und", Ukrainian, { German, Ukrainian, Ukrainian, German } },
        { "Haus 5 kΩ", English, { German, German, German } },
        { "добрий день 5", Ukrainian, { German, German, German } }, // nothing else was meant
    };
    AbstractTextStream *title = titleOf(second);
    for (const auto &c : cases) {
        write(second, c.text);
        const TextPiece words = wholeText(title->GetTextFrame());
        // Gives the whole title a known language first, so a word that was passed over can be told
        // from one that was changed.
        TextTarget({ words }).changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetLanguageID(c.before); });
        auto *dialog = dynamic_cast<KxShellDialog *>(makeTextLanguageDialog(window));
        ASSERT_EQ(S_OK, dialog->dialogUpdate());
        dialog->findChild<QLineEdit *>()->setText("German");
        dialog->accept();
        dialog->Release();
        std::vector<int> after;
        // Steps to the character after the next blank and reads the language there, so one
        // character stands for its word. "Haus 5 kΩ" is read at 0, 5 and 7; no blank follows, so
        // the position jumps to the size, 9, and the loop ends.
        for (int at = 0; at < c.text.size(); at = c.text.indexOf(' ', at) < 0 ? c.text.size() : c.text.indexOf(' ', at) + 1)
            after.push_back(int(words.part({ at, 1 }).font()->GetPropA(Chp::Language, nullptr)));
        EXPECT_EQ(c.after, after) << qPrintable(c.text);
        // The position just behind the words is that of the paragraph end.
        EXPECT_EQ(German, int(words.part({ c.text.size(), 1 }).font()->GetPropA(Chp::Language, nullptr))) << "what is written next";
        // Empties the title, since write() would put the next case in front of this one.
        words.range()->DeleteText(0);
    }
}

TEST_F(SpellingTest, theLanguageOfASlideHoldsForItsEmptyTextsToo)
{
    constexpr int German = 0x407;
    // Brings the second presentation to the front, as the title and the empty placeholder checked
    // below belong to it.
    dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())->Activate();
    write(second, QStringLiteral("Haus"));
    drawing::AbstractTextFrame *empty = slidePlaceholders(second->model()->slides()->item(0)).at(1)->makeTextFrame();
    empty->ensureTextStream();
    auto *dialog = dynamic_cast<KxShellDialog *>(makeTextLanguageDialog(window));
    ASSERT_EQ(S_OK, dialog->dialogUpdate());
    dialog->findChild<QLineEdit *>()->setText("German");
    dialog->accept();
    dialog->Release();
    EXPECT_EQ(German, int(wholeText(empty).font()->GetPropA(Chp::Language, nullptr)));
}

// It changed a word that it had never shown.
TEST_F(SpellingTest, aPressAfterAnotherPresentationCameOnlyShowsItsMistake)
{
    write(first, QStringLiteral("wrng"));
    write(second, QStringLiteral("baad"));
    const QPointer<KxCheckSpellingDlg> dialog(new KxCheckSpellingDlg(window));
    ASSERT_EQ(S_OK, dialog->Set_Visible(true));
    dialog->Release(); // open, it holds itself
    auto *word = dialog->findChild<QLineEdit *>("edit_change");
    for (const char *button : { "btn_change", "btn_change_all", "btn_delete" }) {
        for (KVPresentation *presentation : { first, second }) {
            dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow())->Activate();
            // A correct word, different from both mistakes: if the press changed the text, a title
            // would read "good", and if the dialog did not move on, the field would still show it.
            word->setText(QStringLiteral("good"));
            dialog->activateWindow();
            // Lets pending events from the activation arrive before the press.
            QCoreApplication::processEvents();
            dialog->findChild<QPushButton *>(button)->click();
            EXPECT_EQ("wrng\r", titleOf(first)->text()) << button;
            EXPECT_EQ("baad\r", titleOf(second)->text()) << button;
            EXPECT_EQ(presentation == first ? "wrng" : "baad", word->text());
        }
    }
    dialog->close();
}

TEST_F(SpellingTest, endsOnceWhoeverLooksAtItMeanwhile)
{
    write(second, QStringLiteral("woord baad"));
    const QPointer<KxCheckSpellingDlg> dialog(new KxCheckSpellingDlg(window));
    ASSERT_EQ(S_OK, dialog->Set_Visible(true));
    dialog->Release(); // open, it holds itself
    auto *undo = dialog->findChild<QPushButton *>("btn_undo");
    EXPECT_FALSE(undo->isEnabled());
    dialog->findChild<QLineEdit *>()->setText("good");
    dialog->findChild<QPushButton *>("btn_change")->click();
    EXPECT_EQ("good baad\r", titleOf(second)->text());
    // Takes back the one change made so far, so the button has to be disabled again afterwards.
    undo->click();
    EXPECT_EQ("woord baad\r", titleOf(second)->text());
    EXPECT_FALSE(undo->isEnabled());
    // Passes over "woord" and leaves "baad" as the last mistake; ignoring that one further down
    // ends the check.
    dialog->findChild<QPushButton *>("btn_ignor")->click();
    int messages = 0;
    // Plays a user who returns to the spelling dialog while its closing message is still open.
    // That activation must not bring up the message again.
    const KDialogScript lookBack = [&](QDialog *message) {
        ++messages;
        QEvent activation(QEvent::WindowActivate);
        QCoreApplication::sendEvent(dialog, &activation);
        QCoreApplication::processEvents();
        message->accept();
    };
    // Two answers for one expected message, so a second one would be counted and not left waiting.
    prepareTestAnswers({ QVariant::fromValue(lookBack), QVariant::fromValue(lookBack) });
    dialog->findChild<QPushButton *>("btn_ignor")->click();
    EXPECT_EQ(1, messages);
}

// What people wrote next went nowhere.
TEST_F(SpellingTest, leavesTheCaretBehindTheLastWord)
{
    write(second, QStringLiteral("good baaaad good"));
    const struct {
        const char *button, *word;
        int caret;
    } cases[] = { { "btn_ignor", "", 11 }, { "btn_change", "good", 9 } };
    // "baaaad" covers 5 to 10, so ignoring it leaves the caret at 11. Changing it to "good" covers
    // 5 to 8 and leaves the caret at 9. The first case does not alter the text, so the second
    // starts from the same words.
    for (const auto &c : cases) {
        const QPointer<KxCheckSpellingDlg> dialog(new KxCheckSpellingDlg(window));
        ASSERT_EQ(S_OK, dialog->Set_Visible(true));
        dialog->Release(); // open, it holds itself
        dialog->findChild<QLineEdit *>("edit_change")->setText(c.word);
        prepareTestAnswers({ AnswerOk });
        dialog->findChild<QPushButton *>(QLatin1String(c.button))->click();
        const TxPart edited = selection::editedPart();
        EXPECT_EQ(titleOf(second), edited.text) << c.button;
        EXPECT_EQ((TxBeanGCPRange { c.caret, 0 }), edited.range) << c.button;
    }
    // One Enter too many writes no line, but whoever goes on writing means it.
    const auto press = [this](int key, const QString &text) {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QCoreApplication::sendEvent(window->currentView(), &event);
    };
    // The caret is still at 9 from the second case. The first Return is swallowed; after the "s"
    // the next one writes \v, a line break inside the paragraph, in front of the remaining "
    // good".
    press(Qt::Key_Return, "\r");
    EXPECT_EQ("good good good\r", titleOf(second)->text());
    press(Qt::Key_S, "s");
    press(Qt::Key_Return, "\r");
    EXPECT_EQ("good goods\v good\r", titleOf(second)->text());
}
