// A show that somebody reads in the document window.
#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech_for_tests.h"
#include "core/app/view/view.h"
#include "core/app/window/sub_window.h"
#include "core/base/parameters.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/dialog_shell_for_tests.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/show/count_down_widget.h"

#include <QKeyEvent>

namespace {

struct ReadingTest : WindowTest {
    // Adds a slide after the first one, so that the tests have a page to turn to.
    ReadingTest() { insertSlide(second->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put()); }
    // Runs after a failed ASSERT as well, so no show is left when the base class cleans up.
    ~ReadingTest() { second->ExitSlideShow(); }

    int viewType()
    {
        int32_t type = 0;
        zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow())->get_ViewType(&type);
        return type;
    }
    // Takes a point a quarter of the way across and half way down: in a picture of 800 x 600 that
    // is about (200, 300). Pending events run first, so that the view has been laid out and
    // painted.
    QColor middle()
    {
        QCoreApplication::processEvents();
        const QImage picture = window->currentView()->grab().toImage();
        return picture.pixelColor(picture.rect().center() / 2 + QPoint(0, picture.height() / 4));
    }
    // Slides count from 1 here, so 0 means that no show is active or that it has no slide to
    // offer.
    int shown()
    {
        int32_t index = 0;
        zbase::tv_stdptr<vynoldapi::SlideShowView> view;
        zbase::tv_stdptr<vynoldapi::_Slide> slide;
        if (second->showWindows()->activeWindow() && SUCCEEDED(second->showWindows()->activeWindow()->get_View(view.put()))
            && SUCCEEDED(view->get_Slide(slide.put())))
            slide->get_SlideIndex(&index);
        return index;
    }
};

}

TEST_F(ReadingTest, runsInTheDocumentWindowAndLeadsBack)
{
    // The second round shows that the first one left nothing behind that keeps a show from
    // starting again.
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(S_OK, second->StartReadingShow(1));
        EXPECT_EQ(ViewType::Reading, viewType());
        EXPECT_EQ(QColor(Qt::white), middle()) << time;
        int32_t handle = 0;
        EXPECT_EQ(S_OK, second->showWindows()->activeWindow()->get_HWND(&handle));
        // The show has no window of its own; scripts get the handle of the document window.
        EXPECT_EQ(int32_t(window->winId()), handle);
        auto *view = qobject_cast<KxView *>(window->currentView());
        ASSERT_TRUE(view && view->viewEvent());
        view->viewEvent()->OnKeyboard(KeyDown, KeyRight, 0);
        EXPECT_EQ(2, shown());
        int32_t index = 0;
        zbase::tv_stdptr<vynoldapi::View> scripts;
        zbase::tv_stdptr<vynoldapi::_Slide> slide;
        // Scripts that ask the document window for its slide have to get the one being read,
        // though slide 1 was the one before.
        ASSERT_EQ(S_OK, zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow())->get_View(scripts.put()));
        ASSERT_EQ(S_OK, scripts->get_Slide(slide.put()));
        slide->get_SlideIndex(&index);
        EXPECT_EQ(2, index) << "not the one that was left";
        second->undo().Undo(0, 1);
        EXPECT_EQ(ViewType::Reading, viewType()) << "undo turns no pages of a reader";
        // Takes the undo back, so the second round starts with the same document.
        second->undo().Redo(0, 1);
        view->viewEvent()->OnKeyboard(KeyDown, KeyEscape, 0);
        QCoreApplication::processEvents();
        EXPECT_EQ(ViewType::Normal, viewType());
        EXPECT_EQ(0u, second->showWindows()->GetCount());
    }
}

TEST_F(ReadingTest, showsTheTimeThatIsLeft)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartReadingShow(1));
    second->showWindows()->activeWindow()->GetCountDownToolBar()->SetVisible(1);
    // QPointer becomes null when the widget is deleted, so the last check proves that ending the
    // show deletes it at once, without a turn of the event loop.
    const QPointer<kxVynCountDownWidget> countDown = window->currentView()->findChild<kxVynCountDownWidget *>();
    // isVisibleTo() asks only about the widgets up to the view, so it does not matter whether the
    // window itself is on screen.
    ASSERT_TRUE(countDown && countDown->isVisibleTo(window->currentView()));
    second->ExitSlideShow();
    EXPECT_FALSE(countDown);
}

TEST_F(ReadingTest, eachClickIsHeard)
{
    drawing::AbstractShape *title = second->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    title->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Wind", 4, nullptr, 0);
    KEzuOperation timing(second->coreDocument()->slides()->item(0));
    // One effect brings the title in, the other takes it away, which makes two clicks on the first
    // slide. The first preset of either kind will do, but the catalogue must have one, as the
    // result is used unchecked.
    for (const int kind : { KEzuEffect::Entrance, KEzuEffect::Exit }) {
        const auto &all = effectCatalogue();
        const auto preset = std::find_if(all.begin(), all.end(), [kind](const EffectCatalogueEntry &one) { return one.kind == kind; });
        timing.insert(buildEffectFromPreset(*preset, { title->id() }));
    }
    {
        // The braces end the guard, and with it the step, before the show starts.
        KTransToolGuard step(second->GetTextTransactionTool(), QString());
        step.done = SUCCEEDED(timing.store());
    }
    ASSERT_EQ(S_OK, second->StartReadingShow(1));
    Heard heard;
    // Drops what the start of the show has said, so that the first click is compared with its own
    // words only.
    heard.take();
    auto *view = qobject_cast<KxView *>(window->currentView());
    // The entrance reads the text that appears. The exit brings no text, so the step is named
    // instead, and the third click has no effect left and goes on to slide 2.
    for (const char *words : { "Wind", "Step 2 of 2", "Slide 2 of 2" }) {
        view->viewEvent()->OnKeyboard(KeyDown, KeyRight, 0);
        EXPECT_EQ(words, heard.take().toStdString());
    }
}

TEST_F(ReadingTest, closingAsksAboutDrawingsBeforeItAsksAboutSaving)
{
    DialogShell shell;
    program->application->setShellApplication(&shell);
    const auto shapes = [this] { return second->coreDocument()->slides()->item(0)->getShapeTree()->childCount(); };
    const struct {
        const char *name;
        std::function<void()> close;
    } cases[] = { { "tab", [this] { static_cast<KSubWindow *>(window->currentSubWindow())->queryClose(); } },
        { "document", [this] { second->Close(VARIANT_TRUE); } }, { "program", [this] { window->close(); } } };
    // Every way of closing is cancelled in the end, so the same document serves the next case.
    for (const auto &c : cases) {
        // Both documents start as saved. So the question about saving can only come from the
        // drawing that is kept, and the first document adds none when the whole program closes.
        forScripts(first)->put_Saved(oldapi::ZavTriState(VARIANT_TRUE));
        forScripts(second)->put_Saved(oldapi::ZavTriState(VARIANT_TRUE));
        ASSERT_EQ(S_OK, second->StartReadingShow(1));
        QCoreApplication::processEvents();
        auto *view = qobject_cast<KxView *>(window->currentView());
        ASSERT_TRUE(view && view->viewEvent());
        QKeyEvent promised(QEvent::ShortcutOverride, Qt::Key_P, Qt::ControlModifier), pen(QEvent::KeyPress, Qt::Key_P, Qt::ControlModifier);
        // Qt creates key events as accepted; only after this does acceptance show that the view
        // claimed the key before a shortcut could take it.
        promised.ignore();
        QCoreApplication::sendEvent(view, &promised);
        EXPECT_TRUE(promised.isAccepted()) << "the pen, not the printer";
        QCoreApplication::sendEvent(view, &pen);
        const QPoint middle = view->rect().center();
        view->viewEvent()->OnMouse(MousePress, 0, LeftButton, middle.x(), middle.y());
        view->viewEvent()->OnMouse(mouseAction(MouseMove), 0, LeftButton, middle.x() + 50, middle.y() + 20);
        view->viewEvent()->OnMouse(MouseRelease, 0, 0, middle.x() + 50, middle.y() + 20);
        // Counted after the stroke: the drawing becomes a shape of the slide only when it is kept.
        const int before = shapes();
        constexpr int Keep = 6, Cancel = 2;
        // The answers are used up in this order: Keep goes to the question about drawings, Cancel
        // to the one about saving. An empty list afterwards shows that both were asked.
        prepareTestAnswers({ Keep, Cancel });
        c.close();
        QCoreApplication::processEvents();
        ASSERT_FALSE(second->IsDestroyed()) << c.name;
        EXPECT_EQ(before + 1, shapes()) << c.name;
        EXPECT_TRUE(qApp->property("testAnswers").toList().isEmpty()) << c.name;
        // Cancelling saves the document from closing, but the show is over by then.
        EXPECT_EQ(ViewType::Normal, viewType()) << c.name;
    }
    // The shell above is a local variable, so the application must not hold on to it after the
    // test.
    program->application->setShellApplication(&program->shell);
}

TEST_F(ReadingTest, endsWithItsView)
{
    const auto document = zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow());
    // Nobody calls ExitSlideShow() here; the change of view alone has to end the show. The sorter
    // is the harder case, as a show that merely led back to the view before it would end in
    // Normal.
    for (const int next : { ViewType::Normal, ViewType::SlideSorter }) {
        ASSERT_EQ(S_OK, second->StartReadingShow(1));
        EXPECT_EQ(S_OK, document->put_ViewType(next));
        EXPECT_EQ(next, viewType());
        EXPECT_EQ(nullptr, second->showWindows()->activeWindow());
    }
}
