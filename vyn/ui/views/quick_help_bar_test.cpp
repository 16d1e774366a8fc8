#include "vyn/ui/views/quick_help_bar.h"

#include "core/api/enums.h"
#include "core/app/application/idle.h"
#include "core/app/command/command_factory.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/shell/window/window_for_tests.h"

#include <QEventLoop>

using zbase::tv_stdptr;

struct SlideToolsTest : WindowTest {
    int barsShown() const
    {
        // They wait until the selection rests.
        QEventLoop loop;
        KxApplication::idleService()->force();
        QTimer::singleShot(400, &loop, &QEventLoop::quit);
        loop.exec();
        int shown = 0;
        for (const QWidget *bar : window->findChildren<KxVynQuickHelpBarContainer *>())
            shown += bar->isVisible();
        return shown;
    }
};

TEST_F(SlideToolsTest, toolsLieBesideATable)
{
    tv_stdptr<vynoldapi::Slides> slides;
    tv_stdptr<vynoldapi::_Slide> slide;
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<vynoldapi::Shape> table, box;
    second->get_Slides(slides.put());
    slides->Item(KVariant(int32_t(1)), slide.put());
    slide->get_Shapes(shapes.put());
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 100, 100, 300, 100, table.put()));
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 100, 300, 100, 50, box.put()));
    table->Select(KVariant(int32_t(-1)));
    EXPECT_EQ(barsShown(), 1);
    box->Select(KVariant(int32_t(-1)));
    EXPECT_EQ(barsShown(), 0);
}

TEST_F(SlideToolsTest, theButtonOnThumbnailsRemembersWhatPeopleLike)
{
    KCommand *button = window->commands()->findCommand("NewSlideSmartWidget"),
             *duplicate = window->commands()->findCommand("TbAddsDuplicate");
    ASSERT_TRUE(button && duplicate);
    button->update();
    EXPECT_EQ(button->property("refrenceCommand").value<KCommand *>(), window->commands()->findCommand("NewSlide"));
    duplicate->update();
    duplicate->onTriggered();
    EXPECT_EQ(KVApplication::getInstance()->settings()->number(Setting::ThumbNewSlideAction), 1);
    EXPECT_EQ(
        button->property("refrenceCommand").value<KCommand *>(), window->commands()->findCommand("DuplicateSlide"));
    KVApplication::getInstance()->settings()->SetValue(Setting::ThumbNewSlideAction, 0);
}
