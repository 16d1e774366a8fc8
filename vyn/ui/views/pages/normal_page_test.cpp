/*
 * Checks the layout of the normal page in a real window: that the list of slides gets the height
 * of its column, and that notes dragged shut stay shut. Heights are read after pending events are
 * processed, once the layouts had their turn.
 */
#include "vyn/ui/views/pages/normal_page.h"

#include "vyn/shell/window/window_for_tests.h"

#include <QMouseEvent>
#include <QSplitter>

static KxVynVpSlideNormal *shownPage(const QWidget *window)
{
    KxVynVpSlideNormal *page = nullptr;
    // The last visible page found wins; with none visible the result stays null, which the tests
    // assert against.
    for (auto *one : window->findChildren<KxVynVpSlideNormal *>())
        page = one->isVisible() ? one : page;
    return page;
}

// The button below them took half of what they didn't need.
TEST_F(WindowTest, theListOfSlidesFillsItsColumn)
{
    window->resize(1200, 1000);
    QCoreApplication::processEvents();
    const KxVynVpSlideNormal *page = shownPage(window);
    ASSERT_TRUE(page);
    const QWidget *list = nullptr;
    for (const auto *view : page->findChildren<KxVynView *>())
        list = view->paneKind() == ThumbnailsView ? view : list;
    ASSERT_TRUE(list);
    // The 100 pixels leave room for the tabs above the list and the button below it.
    EXPECT_GT(list->height(), page->height() - 100);
}

TEST_F(WindowTest, notesThatWereDraggedShutStayShutUntilTheirButtonOpensThem)
{
    KxVynVpSlideNormal *page = shownPage(window);
    ASSERT_TRUE(page);
    page->setNoteViewVisible(true);
    auto *splitter = page->findChild<QSplitter *>("Vyn_Vert_Splitter");
    const auto height = [&] { return splitter->sizes().last(); };
    ASSERT_GT(height(), 0);

    // Handle 1 lies between the slide and the notes; handle 0 is before the first pane and never
    // shown.
    QWidget *edge = splitter->handle(1);
    const QPoint from = edge->mapToGlobal({}), to = splitter->mapToGlobal({ 0, splitter->height() });
    for (const auto &[type, place] : { std::make_pair(QEvent::MouseButtonPress, from), std::make_pair(QEvent::MouseMove, to), std::make_pair(QEvent::MouseButtonRelease, to) }) {
        QMouseEvent event(type, edge->mapFromGlobal(place), place, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(edge, &event);
    }
    EXPECT_EQ(height(), 0);
    // The resize makes the page fit the notes anew, which must not open them.
    window->resize(window->size() + QSize(0, 200));
    QCoreApplication::processEvents();
    EXPECT_EQ(height(), 0);
    EXPECT_FALSE(page->isNoteViewVisible());
    page->toggleNotes();
    EXPECT_GT(height(), 20);
}
