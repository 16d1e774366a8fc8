// A show that somebody reads in the document window.
#include "core/app/view/view.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

namespace {

struct ReadingTest : WindowTest {
    ReadingTest() { insertSlide(second->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put()); }
    ~ReadingTest() { second->ExitSlideShow(); }

    int viewType()
    {
        int32_t type = 0;
        zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow())->get_ViewType(&type);
        return type;
    }
    QColor middle()
    {
        QCoreApplication::processEvents();
        const QImage picture = window->currentView()->grab().toImage();
        return picture.pixelColor(picture.rect().center() / 2 + QPoint(0, picture.height() / 4));
    }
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
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(S_OK, second->StartReadingShow(1));
        EXPECT_EQ(ViewType::Reading, viewType());
        EXPECT_EQ(QColor(Qt::white), middle()) << time;
        auto *view = qobject_cast<KxView *>(window->currentView());
        ASSERT_TRUE(view && view->viewEvent());
        view->viewEvent()->OnKeyboard(KeyDown, KeyRight, 0);
        EXPECT_EQ(2, shown());
        second->undo().Undo(0, 1);
        EXPECT_EQ(ViewType::Reading, viewType()) << "undo turns no pages of a reader";
        second->undo().Redo(0, 1);
        view->viewEvent()->OnKeyboard(KeyDown, KeyEscape, 0);
        QCoreApplication::processEvents();
        EXPECT_EQ(ViewType::Normal, viewType());
        EXPECT_EQ(0u, second->showWindows()->GetCount());
    }
}
