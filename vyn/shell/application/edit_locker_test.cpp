/*
 * Sends a key press to the view in front and notes whether it gets through while locks come and go
 * and the two documents take turns. The counting filter sits on the view itself, so a press that
 * the locker stops earlier isn't counted. The toast that explains a lock must not appear before
 * the lock is set to tell.
 */
#include "core/app/ribbon/ribbon.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/shell/application/edit_locker.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/online/assistant/edit_toast.h"

#include <QKeyEvent>

namespace {

/// What reaches a widget.
struct Ear : QObject {
    bool eventFilter(QObject *, QEvent *event) override
    {
        presses += event->type() == QEvent::KeyPress;
        // Ends the press here, so that it types nothing into the document and the next round
        // starts alike.
        return true;
    }
    int presses = 0;
};

}

TEST_F(WindowTest, lockedDocumentsTakeNoInput)
{
    KxVynEditLocker locker(nullptr, program->application->presentations(), program->application->windows());
    // Input counts as free only if the header bar is enabled too. The filter goes with ear at the
    // end of the call.
    const auto takesKeys = [&] {
        Ear ear;
        QWidget *view = window->currentView();
        view->installEventFilter(&ear);
        QKeyEvent press(QEvent::KeyPress, Qt::Key_X, Qt::NoModifier, QStringLiteral("x"));
        QCoreApplication::sendEvent(view, &press);
        return ear.presses == 1 && window->headerBar()->isEnabled();
    };
    EXPECT_TRUE(takesKeys());
    locker.lockDocument(second, KxVynEditLocker::Usual, false);
    EXPECT_FALSE(takesKeys());
    first->documentWindows()->itemAt(0)->Activate();
    EXPECT_TRUE(takesKeys()) << "another presentation";
    second->documentWindows()->itemAt(0)->Activate();
    EXPECT_FALSE(takesKeys());
    EXPECT_FALSE(window->findChild<KxVynAIEditToast *>());
    locker.lockDocument(second, KxVynEditLocker::Usual, true);
    EXPECT_FALSE(takesKeys());
    ASSERT_TRUE(window->findChild<KxVynAIEditToast *>()) << "people hear why";
    EXPECT_TRUE(window->findChild<KxVynAIEditToast *>()->isVisible());
    locker.unlockDocument(second);
    EXPECT_TRUE(takesKeys());
}
