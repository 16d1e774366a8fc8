// What plays in the pane where slides are edited.
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/show/preview_window.h"
#include "vyn/ui/views/document_view.h"

#include <QMouseEvent>

namespace {

struct PagePreviewTest : WindowTest {
    const KxSlideShowWindowsCoreNotify shows { program->application->slideShowWindows() };

    QWidget *pane() { return window->currentView(); }
    // Hands a left click straight to the event filter of the preview and returns its verdict: true
    // if the click was swallowed. It is false without a preview, too, so a test that expects false
    // has to make sure first that there is one.
    bool press(QWidget *where)
    {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // former ones
        const QPointF middle = where->rect().center();
        QMouseEvent press(QEvent::MouseButtonPress, middle, Qt::LeftButton, Qt::LeftButton, {});
        press.ignore();
        KxVynShowWindowPreview *preview = pane()->findChild<KxVynShowWindowPreview *>();
        // The call goes through QObject, where eventFilter() is public; being virtual, it still
        // reaches the preview's own.
        return preview && static_cast<QObject *>(preview)->eventFilter(where, &press);
    }
};

}

TEST_F(PagePreviewTest, playsInThePaneUntilSomebodyDoesSomething)
{
    auto *document = dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow());
    ASSERT_EQ(S_OK, second->runSlidePreview());
    EXPECT_TRUE(second->previewWindow());
    EXPECT_EQ(nullptr, second->showWindows()->activeWindow()) << "it is no show";
    ASSERT_TRUE(pane()->findChild<KxVynShowWindowPreview *>());
    EXPECT_FALSE(press(pane())) << "the click goes on to what it hits";
    EXPECT_FALSE(second->previewWindow());

    ASSERT_EQ(S_OK, second->runAllEffectPreview());
    // Set while the preview is already running, so this also checks that the filter looks at the
    // setting when the click comes.
    KxVynShowWindowPreview::setPreviewConsumesInput(true);
    EXPECT_TRUE(press(pane())) << "unless people only want it to end";
    EXPECT_FALSE(second->previewWindow());

    // By itself, too.
    ASSERT_EQ(S_OK, second->runAllEffectPreview());
    QElapsedTimer time;
    time.start();
    // The preview needs the event loop to get on. The limit of two minutes just keeps a preview
    // that does not end from blocking the tests; the check below fails then.
    while (second->previewWindow() && time.elapsed() < 120000)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
    EXPECT_FALSE(second->previewWindow());

    document->showViewType(ViewType::SlideMaster);
    EXPECT_EQ(S_OK, second->runTransitionPreview()) << "masters play, too";
    document->showViewType(ViewType::SlideSorter);
    EXPECT_EQ(E_FAIL, second->runTransitionPreview());
    document->showViewType(ViewType::Normal);
    ASSERT_EQ(S_OK, second->StartReadingShow(1));
    // S_FALSE counts as success for SUCCEEDED(), so only the exact value tells that nothing was
    // played during the show.
    EXPECT_EQ(S_FALSE, second->runTransitionPreview());
    second->ExitSlideShow();
}
