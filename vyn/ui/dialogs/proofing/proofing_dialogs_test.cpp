#include "core/app/dialog/message_box.h"
#include "core/store/trans_guard.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"
#include "vyn/ui/dialogs/proofing/spelling_dialog.h"
#include "vyn/ui/dialogs/proofing/word_lists_dialogs.h"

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
    ASSERT_EQ(replaceFonts(second->model(), { { { "Carlito", "Nowhere Sans" } } }), S_OK);
    step.done = 1;
    prepareTestAnswers({ int(AnswerOk) });
    KxFontSubstitutionDlg dialog;
    ASSERT_EQ(dialog.dialogUpdate(), S_OK);
    EXPECT_EQ(dialog.findChild<QTreeWidget *>()->topLevelItem(0)->text(0), "Nowhere Sans");
    prepareTestAnswers({});
}

TEST_F(WindowTest, wordListsTellTheirPlaceAtOnce)
{
    KxCustomDictionaryDlg dialog;
    dialog.dialogUpdate();
    EXPECT_TRUE(dialog.findChild<QLabel *>("label_path")->text().endsWith("custom.dic"));
    EXPECT_FALSE(dialog.findChild<QPushButton *>("btn_default")->isEnabled()) << "it is the default one";
}

TEST_F(WindowTest, spellCheckEndsOnceWhoeverLooksAtItMeanwhile)
{
    const QTemporaryDir folder;
    for (const auto &[name, text] : { std::pair("en_US.aff", "SET UTF-8\n"), std::pair("en_US.dic", "1\ngood\n") }) {
        QFile file(folder.filePath(QLatin1String(name)));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    SpellChecker::instance()->setFolders({ folder.path() });
    zbase::tv_stdptr<IKTextRange> title;
    _TxCreateTextRange(slidePlaceholders(second->model()->slides()->item(0)).at(0)->textFrame()->ensureTextStream(), { 0, 0 }, title.put());
    title->InsertText(u"woord baad", 10, nullptr);

    const QPointer<KxCheckSpellingDlg> dialog(new KxCheckSpellingDlg(window));
    ASSERT_EQ(S_OK, dialog->Set_Visible(true));
    dialog->Release(); // open, it holds itself
    const auto written = [&] { return slidePlaceholders(second->model()->slides()->item(0)).at(0)->textFrame()->textstream()->text(); };
    auto *undo = dialog->findChild<QPushButton *>("btn_undo");
    EXPECT_FALSE(undo->isEnabled());
    dialog->findChild<QLineEdit *>()->setText("good");
    dialog->findChild<QPushButton *>("btn_change")->click();
    EXPECT_EQ("good baad\r", written());
    undo->click();
    EXPECT_EQ("woord baad\r", written());
    EXPECT_FALSE(undo->isEnabled());
    dialog->findChild<QPushButton *>("btn_ignor")->click();
    int messages = 0;
    const KDialogScript lookBack = [&](QDialog *message) {
        ++messages;
        QEvent activation(QEvent::WindowActivate);
        QCoreApplication::sendEvent(dialog, &activation);
        QCoreApplication::processEvents();
        message->accept();
    };
    prepareTestAnswers({ QVariant::fromValue(lookBack), QVariant::fromValue(lookBack) });
    dialog->findChild<QPushButton *>("btn_ignor")->click();
    EXPECT_EQ(1, messages);
    prepareTestAnswers({});
    SpellChecker::instance()->setFolders({});
}
