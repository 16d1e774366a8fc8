#include "core/app/dialog/message_box.h"
#include "core/runtime/downloads.h"
#include "core/runtime/locale.h"
#include "vyn/application/services/options.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/options/options_dialog.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QStackedWidget>

namespace {
struct OptionsDialogTest : WindowTest {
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
    const int unit = zrt::locale::measurementUnit();
    IKSettings *settings = program->application->settings();
    {
        KxOptionsDlg dialog;
        ASSERT_EQ(dialog.dialogUpdate(), S_OK);
        choose(dialog, "Points");
        choose(dialog, "Right of slide");
        choose(dialog, "At fixed intervals:");
        choose(dialog, "End with black slide");
        dialog.findChild<QLineEdit *>("edit_file")->setText(program->folder.path());
        dialog.findChild<QLineEdit *>("service_assistant")->setText(" https://help.example ");
        dialog.accept();
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
    }
    EXPECT_EQ(zrt::locale::measurementUnit(), 3);
    EXPECT_EQ(program->application->getBackupMode(), IKDisableBackup::TimedBackup);
    EXPECT_EQ(settings->number(Setting::SlideShowBlackSlideEnd), 0);
    EXPECT_EQ(settings->text(Setting::DefaultFileLocation), program->folder.path());
    EXPECT_EQ(KDomainMgr::getInstance()->getDomainUrl("assistant"), "https://help.example");
    KDomainMgr::getInstance()->setDomainUrl("assistant", {});
    for (KVPresentation *presentation : { first, second }) {
        auto *core = dynamic_cast<IKVynWindow *>(presentation->GetActiveDocumentWindow());
        EXPECT_EQ(core->GetThumbnailWindow()->GetPosition(), IKThumbnailWindow::AfterSlide);
    }

    KxOptionsDlg dialog;
    dialog.dialogUpdate();
    choose(dialog, "Soon after each change");
    dialog.findChild<QLineEdit *>("ledtAutoRecoverFileLocation")->setText("/nowhere");
    prepareTestAnswers({ int(AnswerOk) });
    dialog.accept();
    EXPECT_EQ(dialog.result(), 0) << "the folder isn't there";
    EXPECT_EQ(dialog.findChild<QStackedWidget *>()->currentIndex(), 3);
    EXPECT_EQ(program->application->getBackupMode(), IKDisableBackup::TimedBackup) << "nothing is half done";
    zrt::locale::setMeasurementUnit(unit);
}
