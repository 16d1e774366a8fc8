/*
 * Checks that the macro editor neither loses text nor brings it back where it doesn't belong, and
 * that permission to run macros doesn't pass from one text to another. Each test starts a
 * TestProgram, changes a text through an editor, then looks at it from a second side: another
 * editor, the document, the file or the gate. Typed text is kept only after a pause, so the tests
 * wait for it, up to 10 seconds, before they go on.
 */
#include "vyn/ui/dialogs/macros/macro_editor.h"

#include "core/app/dialog/message_box.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/gate/macro_security.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDir>
#include <QPlainTextEdit>
#include <QTemporaryDir>
#include <qtestsupport_core.h>

TEST(MacroEditor, bringsBackWhatACrashTook)
{
    // The caret begins at the top here, so the typed line comes before the saved one: "// new" and
    // then "// mine". The source itself keeps its old text throughout, as nothing is saved.
    TestProgram program;
    MacroSource source = KMacroStore::usualFile();
    source.text = QStringLiteral("// mine\n");
    const auto lost = std::make_unique<KxMacroEditor>(nullptr, source, QString());
    lost->text()->insertPlainText(QStringLiteral("// new\n"));
    // A fresh editor for each look, since it's opening one that brings kept text back. It is gone
    // again at the end of the expression and can't be the one that is found below.
    const auto shown = [&source] { return KxMacroEditor(nullptr, source, QString()).text()->toPlainText(); };
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown() != source.text; }, 10000));
    EXPECT_EQ(QStringLiteral("// new\n// mine\n"), shown());
    KxMacroEditor::openUnsaved(nullptr); // as the next start does
    KxMacroEditor *found = nullptr;
    // Both editors have the same text, so only the pointer tells the one that openUnsaved() made
    // from the one that counts as lost.
    for (QWidget *widget : QApplication::topLevelWidgets())
        found = widget == lost.get() || !qobject_cast<KxMacroEditor *>(widget) ? found : static_cast<KxMacroEditor *>(widget);
    ASSERT_TRUE(found);
    EXPECT_EQ(QStringLiteral("// new\n// mine\n"), found->text()->toPlainText());
    delete found;
    // The answer has to be ready before close() asks about the unsaved text. After a No the kept
    // text must be gone too, so the next editor shows the source alone.
    prepareTestAnswers({ AnswerNo });
    lost->close();
    EXPECT_EQ(source.text, shown()) << "given up";
}

TEST(MacroEditor, textsOfPresentationsComeBackOnlyWithThem)
{
    // Declared before both programs because the copy of the backup has to outlive the first one
    // and be opened in the second.
    const QTemporaryDir folder;
    const QString typed = QStringLiteral("function Wipe() { }\n"), kept = folder.filePath(QStringLiteral("kept.pptm"));
    QString name;
    // Asks the store anew at each call, so the same lambda serves the presentation of either
    // program.
    const auto editor = [] { return std::make_unique<KxMacroEditor>(nullptr, KMacroStore::instance().sources(true).first(), QString()); };
    {
        TestProgram program;
        KVPresentation *lost = program.addPresentation();
        name = lost->fullPath();
        const auto open = editor();
        open->text()->insertPlainText(typed);
        // Both must have happened: the typed text is kept, and the presentation knows that it has
        // something to back up, though its own macros are still unchanged.
        ASSERT_TRUE(QTest::qWaitFor([&] { return lost->autoSave().hasMore() && !KxMacroEditor::unsavedText(KMacroStore::instance().sources(true).first()).isEmpty(); }, 10000));
        EXPECT_EQ(S_OK, lost->autoSave().backUp());
        EXPECT_FALSE(lost->autoSave().hasMore());
        const QFileInfoList backups = QDir(program.application->autoRecoverFolder()).entryInfoList(QDir::Files);
        ASSERT_EQ(1, backups.size());
        ASSERT_TRUE(QFile::copy(backups.first().filePath(), kept));
        EXPECT_EQ(QString(), macrosOf(lost->coreDocument())) << "nobody saved them";
    }
    TestProgram program;
    // The new presentation has the very name of the lost one. If names alone decided, the typed
    // function would turn up in a document that it was never written for.
    ASSERT_EQ(name, program.addPresentation()->fullPath());
    EXPECT_EQ(QString(), editor()->text()->toPlainText());
    KVPresentation *recovered = program.open(kept);
    ASSERT_TRUE(recovered);
    // The document had no macros when it was backed up, so the text can only have come from what
    // the editor had kept.
    EXPECT_EQ(typed, macrosOf(recovered->coreDocument()));
}

TEST(MacroEditor, isThereOnceForEachText)
{
    TestProgram program;
    program.addPresentation();
    const MacroSource whole = KMacroStore::instance().sources(true).first();
    MacroSource slide = whole;
    // The same presentation with a page named is another text, so the editor of the whole one must
    // not be found for it.
    slide.page = QStringLiteral("Slide1");
    KxMacroEditor::open(nullptr, whole, QStringLiteral("One"));
    KxMacroEditor *first = KxMacroEditor::find(whole);
    ASSERT_TRUE(first);
    EXPECT_FALSE(KxMacroEditor::find(slide));
    // The second call must end in the editor that is there already: its text then has both new
    // macros, in the order in which they were asked for.
    KxMacroEditor::open(nullptr, whole, QStringLiteral("Two"));
    EXPECT_EQ(QStringList({ "One", "Two" }), macroNames(first->text()->toPlainText()));
    delete first;
}

TEST(MacroEditor, hidesNothingThatStrangersWrote)
{
    TestProgram program;
    MacroSource source = KMacroStore::usualFile();
    source.text = QStringLiteral("// fine \u202E\u2066evil();\u200B\uFDD0return;\u3164");
    EXPECT_EQ("// fine \\u202e\\u2066evil();\\u200b\\ufdd0return;\\u3164", KxMacroEditor(nullptr, source, QString()).text()->toPlainText().toStdString());
    source.text = QStringLiteral("function Go() { fine() }\n\nfunction Go() { evil() }\nfunction Go$2() { }\n");
    // Blocks count from 0: the two functions named Go begin in 0 and 2, and the later one replaces
    // the earlier when the text runs. Go$2 in block 3 is another name and must not be taken for
    // it.
    EXPECT_EQ(2, KxMacroEditor(nullptr, source, QStringLiteral("Go")).text()->textCursor().blockNumber()) << "the one that runs";
}

TEST(MacroEditor, whatAStrangerWroteStaysHisThoughPeopleTakeTheirChangesBack)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString text = QStringLiteral("function Click() { }\n");
    // Two rounds: people first delete all of the stranger's text, then only put it behind a
    // comment sign.
    for (const QString &changed : { QString(), QStringLiteral("//") + text }) {
        {
            // Written straight into the document, past the editor, so that the text counts as
            // somebody else's. The block ends the undo step before the editor reads it.
            KTransToolGuard step(&presentation->undo(), QStringLiteral("test"));
            step.done = SUCCEEDED(setMacros(presentation->coreDocument(), text));
        }
        KxMacroEditor editor(nullptr, KMacroStore::instance().sources(true).first(), QString());
        editor.text()->selectAll();
        editor.text()->insertPlainText(changed);
        ASSERT_TRUE(editor.save());
        EXPECT_EQ(changed, macrosOf(presentation->coreDocument()));
        // Permission is given to the changed text only. Undo then leads back to the stranger's
        // text, which must not inherit it.
        Gate::allow(Asker::of(presentation), Wish::RunMacros, changed); // it ran
        editor.text()->undo();
        const auto source = [] { return KMacroStore::instance().sources(true).first(); };
        ASSERT_TRUE(QTest::qWaitFor([&] { return !KxMacroEditor::unsavedText(source()).isEmpty(); }, 10000));
        // This editor has no undo history of its own: it takes up what the first one kept and
        // saves that, which must not count as people's own writing either.
        ASSERT_TRUE(KxMacroEditor(nullptr, source(), QString()).save()); // its window was closed meanwhile
        EXPECT_EQ(text, macrosOf(presentation->coreDocument()));
        EXPECT_FALSE(Gate::isAllowed(Asker::of(presentation), Wish::RunMacros, text));
        // Saving while everything may run must not leave a permission behind. The level is put
        // back before the check, so that the answer can't come from the level itself.
        setMacroSecurityLevel(RunAllMacros);
        ASSERT_TRUE(editor.save());
        setMacroSecurityLevel(AskAboutMacros);
        EXPECT_EQ(text, macrosOf(presentation->coreDocument()));
        EXPECT_FALSE(Gate::isAllowed(Asker::of(presentation), Wish::RunMacros, text));
    }
}

TEST(MacroEditor, losesNothingThatIsRecordedMeanwhile)
{
    TestProgram program;
    KMacroStore &store = KMacroStore::instance();
    const auto record = [&store](const char *name) { ASSERT_EQ(S_OK, store.keepRecorded(QLatin1String(name), QStringLiteral("function $name()\n{\n    recorded()\n}\n"))); };
    // Read from the store at each call because every recording changes the file. Recorded.js has
    // to exist by then, so the first recording comes before the first call.
    const auto source = [&store] {
        const QVector<MacroSource> all = store.sources();
        return *std::find_if(all.begin(), all.end(), [](const MacroSource &each) { return each.name == QLatin1String("Recorded.js"); });
    };
    const auto editor = [&source](const char *macro) {
        KxMacroEditor::open(nullptr, source(), QLatin1String(macro));
        return KxMacroEditor::find(source());
    };
    record("One");
    editor("One");
    record("Two");
    // Two was recorded while the editor was open with nothing typed, so its text must now equal
    // the file's.
    EXPECT_EQ(source().text.toStdString(), editor("Two")->text()->toPlainText().toStdString());
    // From here on the editor has text that the file lacks, and with Three and Four the file gets
    // text that the editor lacks. The save has to keep both.
    editor("Two")->text()->insertPlainText(QStringLiteral("typed"));
    record("Three");
    editor("Three");
    record("Four");
    EXPECT_TRUE(editor("One")->save());
    const QString saved = source().text;
    // Each of the four recordings brings one "recorded()": fewer would mean that saving overwrote
    // one, more that one was taken in twice.
    EXPECT_EQ(4, saved.count(QLatin1String("recorded()")));
    EXPECT_EQ(1, saved.count(QLatin1String("typed")));
    delete editor("One");
    QFile::remove(source().path);
}
