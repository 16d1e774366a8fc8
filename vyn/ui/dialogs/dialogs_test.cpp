#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/shell/window/window_for_tests.h"

TEST_F(WindowTest, dialogsStandWhatModulesLeaveOut)
{
    constexpr int Last = 0xFFFF;
    int opened = 0;
    // Most numbers have no dialog, which is told each time.
    const QtMessageHandler usual = qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) { });
    for (IUnknown *object : { static_cast<IUnknown *>(nullptr), static_cast<IUnknown *>(static_cast<IKPresentationInfo *>(second)) }) {
        for (int id = 1; id <= Last; ++id) {
            zbase::tv_stdptr<IShellDialog> dialog;
            if (id == WebPageDialog || id == ExportVideoDialog // a browser is no matter of a moment, nor is a film
                || FAILED(KxShellDialogFactory::newDialog(id, window, object, nullptr, nullptr, nullptr, dialog.put())))
                continue;
            auto *shown = qobject_cast<QDialog *>(dialog->widget());
            ASSERT_TRUE(shown) << id;
            shown->show();
            QCoreApplication::processEvents();
            shown->reject(); // OK would start whatever each of them is for
            QCoreApplication::processEvents();
            ++opened;
        }
    }
    qInstallMessageHandler(usual);
    EXPECT_GT(opened, 50);
}
