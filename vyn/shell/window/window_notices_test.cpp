#include "vyn/shell/window/window_notices.h"

#include "core/app/popup/toast.h"
#include "core/base/notify_records.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/busy_main_window.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QDialog>
#include <QLineEdit>

struct WindowNoticesTest : WindowTest { };

TEST_F(WindowNoticesTest, modulesReachPeopleInEachWindow)
{
    QLineEdit other;
    const auto ask = [&](IKCoreObject *sender, QWidget *expected) {
        other.show();
        other.activateWindow();
        other.setFocus();
        QCoreApplication::processEvents();
        zavNotify take(NotifyTakeFocus, sender), giveBack(NotifyGiveFocusBack, sender);
        sender->FireCoreNotify(&take);
        QCoreApplication::processEvents();
        EXPECT_EQ(expected, QApplication::activeWindow());
        sender->FireCoreNotify(&giveBack);
        QCoreApplication::processEvents();
        EXPECT_EQ(&other, QApplication::focusWidget());
        zavNotfiyArg1<int> screen(NotifyScreenNumber, sender, -1);
        sender->FireCoreNotify(&screen);
        EXPECT_EQ(0, screen.a1);
        zavNotfiyArg4<QString, QString, int, bool> toast(NotifyToast, sender, QStringLiteral("Here"), QString(), 1000, false);
        sender->FireCoreNotify(&toast);
        EXPECT_TRUE(expected->findChild<KLiteToastWidget *>());
    };
    ask(static_cast<vynoldapi::DocumentWindow *>(static_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())), window);
    KxSlideShowWindowsCoreNotify widgets(program->application->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    QWidget *show = nullptr;
    for (QWidget *widget : QApplication::topLevelWidgets())
        show = qobject_cast<KxVynShowWindowFullScreen *>(widget) ? widget : show;
    ASSERT_TRUE(show);
    ask(second->showWindows()->activeWindow(), show);
    second->ExitSlideShow();
}

TEST_F(WindowNoticesTest, thePointerTellsThatPeopleHaveToWait)
{
    const auto isBusy = [] { return QGuiApplication::overrideCursor() && QGuiApplication::overrideCursor()->shape() == Qt::BusyCursor; };
    {
        const BusyMainWindow opening;
        {
            const BusyMainWindow design;
        }
        EXPECT_TRUE(isBusy());
        QDialog question;
        question.setModal(true);
        question.show();
        EXPECT_FALSE(isBusy()) << "now it waits for them";
        question.hide();
        EXPECT_TRUE(isBusy());
    }
    EXPECT_FALSE(isBusy());
}
