#include "core/app/dialog/message_box.h"
#include "core/store/trans_guard.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/proofing/font_substitution.h"
#include "vyn/ui/dialogs/proofing/word_lists_dialogs.h"

#include <QLabel>
#include <QPushButton>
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
