/*
 * Tests the tools that appear beside tables and on thumbnails, using real windows and the
 * program's own selection and commands. Much of this shows up only after a delay, so the tests run
 * the event loop for a while or until a time limit before they look. They also check that add-ons
 * can put widgets of their own into new panes, and that dropped slides bring up a tip about their
 * design.
 */
#include "vyn/ui/views/quick_help_bar.h"

#include "core/api/enums.h"
#include "core/app/application/idle.h"
#include "core/app/command/commands.h"
#include "core/app/popup/mini_tool_bar.h"
#include "core/base/variant.h"
#include "core/layer/drop_target.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/slide_smart_widget.h"
#include "vyn/ui/views/view_news.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QElapsedTimer>
#include <QEventLoop>
#include <QMimeData>
#include <QMouseEvent>
#include <QPushButton>
#include <QToolTip>

using zbase::tv_stdptr;

struct SlideToolsTest : WindowTest {
    int barsShown() const
    {
        // They wait until the selection rests.
        QEventLoop loop;
        // Idle work is pushed on first; the loop then runs for 400 ms, so that timers and posted
        // events get their turn before the bars are counted.
        KxApplication::idleService()->force();
        QTimer::singleShot(400, &loop, &QEventLoop::quit);
        loop.exec();
        int shown = 0;
        for (const QWidget *bar : window->findChildren<KxVynQuickHelpBarContainer *>())
            shown += bar->isVisible();
        return shown;
    }
};

// Selecting the table brings up exactly one bar, and moving the selection to a plain box takes it
// away again. The second half matters because a bar that was shown once must also hide.
TEST_F(SlideToolsTest, toolsLieBesideATable)
{
    tv_stdptr<vynoldapi::Shape> table, box;
    const auto shapes = shapesOf(second);
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 100, 100, 300, 100, table.put()));
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 100, 300, 100, 50, box.put()));
    table->Select(KVariant(int32_t(-1)));
    EXPECT_EQ(barsShown(), 1);
    box->Select(KVariant(int32_t(-1)));
    EXPECT_EQ(barsShown(), 0);
}

// The small toolbar is opened first and the table selected afterwards, so the bar of the table
// comes up later and could cover it.
TEST_F(SlideToolsTest, theSmallToolbarLiesAboveThoseOfATable)
{
    tv_stdptr<vynoldapi::Shape> table;
    ASSERT_EQ(S_OK, shapesOf(second)->AddTable(2, 2, 100, 100, 300, 100, table.put()));
    const QWidget *small = window->showMiniToolBar(QStringLiteral("Text Edit Popup Menu"), true, window->mapToGlobal(window->rect().center()));
    ASSERT_TRUE(small);
    table->Select(KVariant(int32_t(-1)));
    EXPECT_EQ(barsShown(), 1);
    // Qt keeps widgets that share a parent in stacking order, so the last child is the one on top.
    EXPECT_EQ(window->children().last(), small);
}

// A click on them opened the styles of tables for a title.
TEST_F(SlideToolsTest, toolsOfATableStayInItsWindow)
{
    makeWidgetsForMainWindows();
    tv_stdptr<vynoldapi::Shape> title, table;
    ASSERT_EQ(S_OK, shapesOf(second)->AddShape(oldapi::ZavAutoShapeType(1), 100, 300, 100, 50, title.put()));
    title->Select(KVariant(int32_t(-1)));
    KVPresentation *other = program->addPresentation();
    // The second presentation moves to a main window of its own. The table is selected there,
    // while barsShown counts in the first window, where the title is still selected.
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(dynamic_cast<KVDocumentWindow *>(other->GetActiveDocumentWindow())));
    QCoreApplication::processEvents();
    ASSERT_EQ(S_OK, shapesOf(other)->AddTable(2, 2, 100, 100, 300, 100, table.put()));
    table->Select(KVariant(int32_t(-1)));
    EXPECT_EQ(barsShown(), 0);
}

// Triggering the duplicate command stores 1 in the setting, and the button must then refer to
// DuplicateSlide instead of NewSlide, without another update of its own.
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
    // Puts the setting back to the value for new slides, so that later tests do not start with the
    // choice made here.
    KVApplication::getInstance()->settings()->SetValue(Setting::ThumbNewSlideAction, 0);
}

// A click that was to choose the slide added one, where letters are large and thumbnails small.
TEST_F(SlideToolsTest, buttonsOnThumbnailsLeaveTheirMiddleFree)
{
    KxVynView *slides = nullptr;
    // Takes the last visible view of thumbnails; others leave the earlier find in place.
    for (KxVynView *view : window->findChildren<KxVynView *>())
        slides = view->paneKind() == ThumbnailsView && view->isVisible() ? view : slides;
    ASSERT_TRUE(slides);
    for (const int width : { 120, 150, 180, 280 }) {
        slides->resize(width, 400);
        slides->repaint();
        const auto info = zbase::queryInterface<IKPaneInfo>(slides->coreView());
        tv_stdptr<ICoordService> coord;
        tv_stdptr<IRenderInfo> places;
        info->GetPaneAgent()->QueryService(iidOf<ICoordService>(), coord.putVoid());
        info->GetPaneAgent()->QueryService(iidOf<IRenderInfo>(), places.putVoid());
        QRectF slide;
        ASSERT_EQ(S_OK, places->GetItemRect(0, &slide));
        QPointF middle = slide.center();
        // The rectangle comes in twips, but mouse events need device pixels.
        coord->TwipsToDeviceF(&middle, 1);
        QMouseEvent move(QEvent::MouseMove, middle, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
        QCoreApplication::sendEvent(slides, &move);
        const auto *buttons = slides->findChild<KxVynSlideSmartWidget *>();
        QElapsedTimer time;
        // Waits for the buttons, but no longer than 500 ms, since on narrow thumbnails they may
        // never come.
        for (time.start(); !buttons->isVisible() && time.elapsed() < 500;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        // At 180 and 280 the buttons have to appear; at 120 and 150 they may stay hidden.
        EXPECT_TRUE(buttons->isVisible() || width < 180) << width;
        // If they are visible, they must keep clear of a square of 24 pixels around the middle.
        // For a middle at (90, 60) it starts at (78, 48).
        EXPECT_FALSE(buttons->isVisible() && buttons->geometry().intersects(QRect(middle.toPoint() - QPoint(12, 12), QSize(24, 24)))) << width;
    }
}

// An add-on puts its button beside those on the thumbnails.
TEST_F(SlideToolsTest, addOnsHearOfWidgetsWithRoomForTheirs)
{
    QStringList heard;
    const auto note = [&heard](QWidget *widget, KxView *view) {
        heard.append(QLatin1String(widget->metaObject()->className()));
        EXPECT_TRUE(view);
        auto *own = new QPushButton;
        // The same property takes a different type in each widget: the thumbnail buttons expect
        // the pointer as a number, the slide pane a QWidget pointer.
        if (qobject_cast<KxVynSlideSmartWidget *>(widget))
            EXPECT_TRUE(widget->setProperty("smartBeautify", reinterpret_cast<qlonglong>(own)));
        else
            EXPECT_TRUE(widget->setProperty("smartBeautify", QVariant::fromValue<QWidget *>(own)));
        // Setting the property must also put the button into the widget's own tree, or it would
        // not be shown there.
        EXPECT_TRUE(widget->isAncestorOf(own));
    };
    // Both connections end with this object. It is declared after the list that the lambda writes
    // to, so it goes first.
    QObject life;
    QObject::connect(&ViewNews::get(), &ViewNews::newSlidePane, &life, note);
    QObject::connect(&ViewNews::get(), &ViewNews::newSlideSmartWidget, &life, note);
    // Only panes made after the connections are heard of, hence a new window.
    ASSERT_EQ(S_OK, second->NewWindow(nullptr));
    QCoreApplication::processEvents();
    EXPECT_TRUE(heard.contains("KxVynSlidePane"));
    for (KxVynView *view : window->findChildren<KxVynView *>()) {
        if (view->paneKind() != ThumbnailsView || !view->isVisible())
            continue;
        // The mouse has to move over the thumbnails before their buttons are expected.
        QMouseEvent move(QEvent::MouseMove, QPointF(view->width() / 2, 50), Qt::NoButton, Qt::NoButton, Qt::NoModifier);
        QCoreApplication::sendEvent(view, &move);
    }
    EXPECT_TRUE(heard.contains("KxVynSlideSmartWidget"));
}

TEST_F(SlideToolsTest, draggedSlidesSayWhoseDesignTheyTook)
{
    const auto data = ViewTools::get().copyPages({ first->coreDocument()->slides()->item(0) });
    uint32_t effect = ZavDropParam::Copy;
    ZavDropParam place;
    place.effect = &effect;
    place.point = { 60, 20 };
    for (KxVynView *view : window->findChildren<KxVynView *>()) {
        if (view->paneKind() == ThumbnailsView && view->isVisible()) {
            // The drop target expects a drag to enter before it drops, with the same data and
            // place.
            IZAVDropTargetManager *targets = view->coreView()->GetDropTargetManager();
            EXPECT_EQ(S_OK, targets->enter(data.get(), &place));
            EXPECT_EQ(S_OK, targets->drop(data.get(), &place));
        }
    }
    QElapsedTimer time;
    // The tip comes some time after the drop, so events are handled until it has text or five
    // seconds are over.
    for (time.start(); QToolTip::text().isEmpty() && time.elapsed() < 5000;)
        QCoreApplication::processEvents();
    EXPECT_TRUE(QToolTip::text().contains("design of this presentation"));
}
