/*
 * These tests drive a whole presentation program with two decks open, first and second, and check
 * that keys, clicks, panes and menus keep to the document people see. A test acts through mouse
 * and keys or through the program's own interfaces, lets events run with settle() or wait(), and
 * then looks at focus, the front window or the model. The fixture's window member moves on when a
 * document goes to another main window, so a test that still needs the former one copies it into a
 * QPointer first. Tests that move a document to a new main window call makeWidgetsForMainWindows()
 * before that.
 */
#include "core/app/popup/quick_help.h"
#include "core/app/ribbon/status_bar.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/format_pane.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/keys.h"
#include "core/base/strings.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/shell/window/front_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/ruler/ruler.h"
#include "vyn/view/painting/comment_markers.h"

#include <QDeadlineTimer>
#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QSplitter>
#include <QTimer>

// Focus must never rest on a widget that can't be seen: while the frame is shaded another visible
// widget has the keys, and a view gets them back when the frame is restored.
TEST_F(FrontTest, keysStayAwayFromARolledUpDocument)
{
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    QMdiSubWindow *frame = window->getMdiArea()->currentSubWindow();
    // Shading leaves only the title bar, so the view inside is hidden by the time returnKeys looks
    // for a place for the focus.
    frame->showShaded();
    settle();
    returnKeys(window);
    // This stops the test when nothing has the focus, because the next line dereferences the
    // widget.
    ASSERT_TRUE(QApplication::focusWidget());
    EXPECT_TRUE(QApplication::focusWidget()->isVisible());
    frame->showNormal();
    settle();
    // There is no second returnKeys here: restoring the frame has to bring the focus back into a
    // view by itself.
    EXPECT_TRUE(qobject_cast<KxView *>(QApplication::focusWidget()));
}

// Delete took a slide of the deck that was clicked before.
TEST_F(FrontTest, eachPressIntoAWindowBesideBringsIt)
{
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    const QList<QMdiSubWindow *> frames = window->getMdiArea()->subWindowList();
    ASSERT_EQ(2, frames.size());
    // i % 2 picks the frame and i / 2 the pane. With three panes, i = 0 and 1 press pane 0 of each
    // frame, 2 and 3 pane 1, and 6 starts again at pane 0. From i = 1 on, each press goes to the
    // frame that the last one left behind.
    for (int i = 0; i < 12; ++i) {
        const QMdiSubWindow *frame = frames[i % 2];
        const std::vector<KxVynView *> all = panes(frame);
        press(all[size_t(i / 2) % all.size()]);
        // The program's front window and the current subwindow of Qt are asked separately, since
        // one could change without the other.
        EXPECT_EQ(qobject_cast<KxSubWindow *>(frame->widget())->coreWindow(), static_cast<IKVynWindow *>(front())) << i;
        EXPECT_EQ(frame, window->getMdiArea()->currentSubWindow()) << i;
    }
}

// Side by side, three of them left a strip of the slide.
TEST_F(FrontTest, panesWithoutRoomShareAColumn)
{
    // The size is fixed because the result depends on it: at this width the third pane no longer
    // fits beside the others.
    window->resize(1200, 800);
    KxTaskPaneContainer *panes = window->taskpaneContainer();
    for (const int pane : { PaneObjectSelect, PaneReuseSlides, PaneTableStyles }) {
        panes->activateItem(pane);
        settle();
        EXPECT_TRUE(panes->isActivated(pane)) << pane;
    }
    // Each pane was active right after it was opened, but the third took the place of the second.
    // The first one stays.
    EXPECT_FALSE(panes->isActivated(PaneReuseSlides));
    EXPECT_GT(window->currentView()->width(), 400);
    // Opening the pane that gave way swaps the two again, so sharing a column works in both
    // directions.
    panes->activateItem(PaneReuseSlides);
    settle();
    EXPECT_TRUE(panes->isActivated(PaneReuseSlides));
    EXPECT_FALSE(panes->isActivated(PaneTableStyles));
}

// The notes page was listed beside notes, nothing beside a gap between slides; beside a thumbnail a choice selected nothing.
TEST_F(FrontTest, theSelectionPaneMeansTheSlideThatIsSeen)
{
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    // The title comes straight from the model, so the pane's list is compared with something it
    // had no part in.
    const drawing::AbstractShape *title =
        dynamic_cast<KVPresentation *>(front()->GetPresentation())->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    // The pane stays open through both rounds, so one and the same list has to follow the change
    // of view.
    for (const int kind : { ThumbnailsView, NotesView }) {
        front()->GetPaneByKind(kind)->ActivatePane();
        KxApplication::ForceIdle();
        settle();
        // Other lists may live in the window too, so the right one is known by its property. It is
        // looked up anew in each round.
        QListWidget *list = nullptr;
        for (auto *one : window->findChildren<QListWidget *>())
            list = one->property("qtspyName") == "TpSelectShape_list" ? one : list;
        ASSERT_TRUE(list) << kind;
        list->setFocus();
        const QList<QListWidgetItem *> rows = list->findItems(title->getName(), Qt::MatchExactly);
        // No row would mean that the list is about another page, and two that the name doesn't
        // tell which shape is meant.
        ASSERT_EQ(1, rows.size()) << kind;
        // In the second round the row may be selected already. Selecting it again would signal no
        // change and so test nothing.
        list->clearSelection();
        rows.first()->setSelected(true);
        EXPECT_EQ(title, selection::singleShape()) << kind;
        // Choosing a row selects the shape on the slide but must not take the keys out of the
        // list.
        EXPECT_EQ(list, QApplication::focusWidget()) << kind;
    }
}

// It had neither handles nor the dashes of those that aren't selected.
TEST_F(FrontTest, anEmptyPlaceholderHasAFrameWhereverPeopleWork)
{
    drawing::AbstractShape *title = dynamic_cast<KVPresentation *>(front()->GetPresentation())->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    IKView *slide = front()->GetPaneByKind(SlideView);
    const auto all = panes();
    const auto view = std::find_if(all.begin(), all.end(), [slide](const KxVynView *one) { return one->coreView() == slide; });
    ASSERT_NE(all.end(), view);
    // Dashes begin where the painted part does: only their amount stays.
    const auto darkPoints = [&] {
        // Both pictures are taken while the thumbnails are active, so the only difference between
        // them is whether the title is selected.
        front()->GetPaneByKind(ThumbnailsView)->ActivatePane();
        settle();
        // This format has one byte for each point, so a row can be counted from its start up to
        // its width without touching the padding behind it. A grey of 199 counts as dark, 200
        // doesn't.
        const QImage shown = (*view)->grab().toImage().convertToFormat(QImage::Format_Grayscale8);
        int count = 0;
        for (int y = 0; y < shown.height(); ++y)
            count += int(std::count_if(shown.constScanLine(y), shown.constScanLine(y) + shown.width(), [](uchar grey) { return grey < 200; }));
        return count;
    };
    const int usual = darkPoints();
    slide->ActivatePane();
    ASSERT_EQ(S_OK, selectShapes({ title }, true));
    // The frame may differ a little: if 5000 points were dark before, 4900 to 5100 pass. A frame
    // that is missing or drawn in another way should fall outside.
    EXPECT_NEAR(usual, darkPoints(), 100);
}

// They went on showing what had been there, or the document that had moved away.
TEST_F(FrontTest, whatLiesBesideAWindowTellsOfItsOwnDocument)
{
    makeWidgetsForMainWindows();
    // After the move, window is the new main window; this pointer keeps the one that stays behind
    // with first.
    const QPointer<KxVynMainWindow> here = window;
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    ASSERT_NE(here, window);
    ASSERT_EQ(second, front()->GetPresentation());
    drawing::AbstractShape *title = first->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
    // The name changes only after the move, so the pane left behind can't have it from earlier. It
    // must read first again although second is in front.
    title->setNameValue(QStringLiteral("Heading"));
    KxApplication::ForceIdle();
    settle();
    QStringList listed;
    // Texts of all lists in the old window are gathered, so the failure message shows what was
    // there instead.
    for (const QListWidget *list : here->findChildren<QListWidget *>()) {
        for (int i = 0; i < list->count(); ++i)
            listed.append(list->item(i)->text());
    }
    EXPECT_TRUE(listed.contains("Heading")) << listed.join(", ").toStdString();
    EXPECT_EQ(second, front()->GetPresentation()) << "a look changes nothing";
}

// What people typed went on into the comment that nobody saw any more.
TEST_F(FrontTest, aClosedCardLeavesTheKeysToTheSlide)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    // The field has the keys when the card opens and is hidden before Escape. The card can't hand
    // them back to where they were, and they must end up in the slide view.
    QLineEdit field(window);
    field.show();
    field.setFocus();
    view->comments()->edit(comment.get());
    settle();
    field.hide();
    type(Qt::Key_Escape);
    EXPECT_EQ(view, QApplication::focusWidget());
}

// The border that people pulled asked a window that was gone.
TEST_F(FrontTest, aWindowThatAProgramClosesTakesNoMoreOfADrag)
{
    const std::vector<KxVynView *> all = panes(window->currentDocumentWindow());
    const auto thumbnails = std::find_if(all.begin(), all.end(), [](const KxVynView *view) { return view->paneKind() == ThumbnailsView; });
    ASSERT_NE(all.end(), thumbnails);
    // The pane's place is turned into coordinates of the main window, because childAt and the drag
    // below are given points of that window.
    const QRect side((*thumbnails)->mapTo(window, QPoint()), (*thumbnails)->size());
    // The search goes right from the middle of the thumbnails, one point at a time, until it meets
    // the splitter handle. The width of the window ends it if there is none.
    QPoint at = side.center();
    while (at.x() < window->width() && !qobject_cast<QSplitterHandle *>(window->childAt(at)))
        at.rx()++;
    // Marked as saved, the deck can close in the middle of the drag without a question about
    // changes.
    second->setSaved(true);
    bool isOpen = true;
    // The callback may run more than once during the drag. exchange returns true only the first
    // time, so first isn't closed after second.
    drag(window, { at, at + QPoint(5, 0), at + QPoint(30, 0), at + QPoint(60, 0) }, 0, [this, &isOpen] {
        if (std::exchange(isOpen, false))
            front()->Close();
    });
    EXPECT_EQ(first, front()->GetPresentation());
}

// Words for the document in front went into the comment of the one behind.
TEST_F(FrontTest, theCardOfACommentClosesWhenAProgramBringsAnotherDocument)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    view->comments()->edit(comment.get());
    type(QStringLiteral("word"));
    // The other document comes by a call and not by a click, so no press outside the card can be
    // what closes it.
    static_cast<KVDocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    settle();
    EXPECT_FALSE(QApplication::activePopupWidget());
    // Closing the card this way keeps the typed word, and keeps it in the comment it was meant
    // for.
    EXPECT_EQ(QStringLiteral("word"), toQString(comment->GetText()));
    EXPECT_EQ("", faults());
}

// The click went on in what had gone, and ended the program.
TEST_F(FrontTest, buttonsOfAShowMayCloseItsPresentation)
{
    makeWidgetsForMainWindows();
    // Begin lays a large shape over the slide, whose click runs Leave, and starts the show. Leave
    // marks the deck as saved before closing it, so no question holds up the click.
    loadMacros("function Begin() {"
               "const deck = ActivePresentation, click = deck.Slides(1).Shapes.AddShape(1, 0, 0, 720, 540).ActionSettings(1);"
               "Object.assign(click, { Action: 8, Run: 'Macros.js!Leave' }); deck.SlideShowSettings.Run() }\n"
               "function Leave() { ActivePresentation.Saved = true; ActivePresentation.Close() }\n");
    runMacro(QStringLiteral("Begin"));
    settle();
    QWidget *show = QApplication::activeWindow();
    // The show has to be a window of its own; otherwise the press below would land in the main
    // window.
    ASSERT_TRUE(show && show != window);
    press(show);
    // One deck is left, so the click did reach the macro, and the program outlived the window it
    // was clicked in.
    EXPECT_EQ(1u, open().size());
    EXPECT_EQ(first, front()->GetPresentation());
    wait(700); // clicks right after a show count for nothing
}

// They belonged to the main window where the document had been opened, and went with it. A look at a slide ended the program.
TEST_F(FrontTest, buttonsBesideTheSlidesComeAlong)
{
    makeWidgetsForMainWindows();
    const QPointer<KxVynMainWindow> former = window;
    // The look is repeated after the move, so it searches for the thumbnails each time and keeps
    // no pointer to a view.
    const auto lookAtSlide = [this] {
        KxVynView *slides = nullptr;
        for (KxVynView *each : panes())
            slides = each->paneKind() == ThumbnailsView ? each : slides;
        // A failed ASSERT in here leaves only the lambda; the test itself goes on.
        ASSERT_TRUE(slides);
        // The mouse moves with no button held, which is what brings up the buttons over the
        // thumbnails.
        QMouseEvent move(QEvent::MouseMove, { slides->width() / 2., 40 }, Qt::NoButton, Qt::NoButton, {});
        QCoreApplication::sendEvent(slides, &move);
        EXPECT_FALSE(slides->findChildren<KQuickHelpShadowButton *>().isEmpty());
    };
    lookAtSlide();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    // With first closed, the old main window has nothing left and goes. Only then does the second
    // look show whether the buttons depended on it.
    first->Close(VARIANT_FALSE);
    settle();
    ASSERT_FALSE(former);
    lookAtSlide();
    int count = 0;
    for (const KToolButton *button : window->currentDocumentWindow()->findChildren<KToolButton *>()) {
        if (button->isVisible() && !button->command())
            ADD_FAILURE() << "dead: " << button->text().toStdString();
        // A button counts when it is visible and has a command. More than one is asked for below,
        // so a window without buttons can't pass just because none of them is dead.
        count += button->isVisible() && button->command();
    }
    EXPECT_GT(count, 1);
}

// Keys went round between frame and pane until the program ended.
TEST_F(FrontTest, programsActivateDocumentsInMinimisedWindows)
{
    makeWidgetsForMainWindows();
    const QPointer<KxVynMainWindow> here = window;
    // Another window for second makes three with that of first. The one in front then moves to a
    // main window of its own.
    ASSERT_EQ(S_OK, second->NewWindow(nullptr));
    settle();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    KVAppWindows *windows = program->application->appWindows();
    ASSERT_EQ(3u, windows->GetCount());
    // With each main window minimised, activating a document finds no visible one that could
    // simply take the keys.
    for (KMainWindow *main : mainWindows())
        main->showMinimized();
    QCoreApplication::processEvents();
    for (const uint32_t i : { 0u, 1u, 2u })
        windows->itemAt(i)->Activate();
    // Only the first main window comes back, and activating the window at index 0 must then bring
    // first to the front.
    here->showNormal();
    QCoreApplication::processEvents();
    windows->itemAt(0)->Activate();
    settle();
    EXPECT_EQ(first, front()->GetPresentation());
    EXPECT_EQ("", faults());
}

// The second list found the new picture made already, and went on showing what it had.
TEST_F(FrontTest, listsInTwoWindowsShowTheSameSlides)
{
    makeWidgetsForMainWindows();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, second->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, second->NewWindow(nullptr));
    settle();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    program->application->appWindows()->itemAt(1)->Activate();
    for (KMainWindow *main : mainWindows())
        main->resize(1200, 800); // lists of another width have pictures of their own
    constexpr int Pause = 800; // for new pictures
    // Pictures still on their way must arrive before the first grab, or their coming would pass
    // for the change made below.
    wait(Pause);
    std::map<KxVynView *, QImage> lists;
    for (const KMainWindow *main : mainWindows()) {
        for (KxVynView *view : panes(main->getMdiArea())) {
            if (view->paneKind() == ThumbnailsView)
                lists[view] = view->grab().toImage();
        }
    }
    // One list from each main window is needed, or the comparison at the end would say nothing
    // about two windows.
    ASSERT_EQ(2u, lists.size());
    shapes->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 720, 540, zbase::tv_stdptr<vynoldapi::Shape>().put());
    wait(Pause);
    // Both lists must have changed, whichever of them had its picture made first.
    for (const auto &[list, before] : lists)
        EXPECT_NE(before, list->grab().toImage());
}

// "Save" and "Close" meant the new one, under the print page of the old.
TEST_F(FrontTest, theFileMenuGoesWithItsDocument)
{
    press(window->headerBar()->fileButton());
    const auto *menu = window->findChild<KxFileMenuWidget *>();
    ASSERT_TRUE(menu && menu->isVisible());
    // The program brings the other document while the menu is open, with no click that could have
    // closed it.
    static_cast<KVDocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    settle();
    EXPECT_FALSE(menu->isVisible());
    press(window->headerBar()->fileButton());
    settle();
    // The same menu object shows again, so changing documents hides it and doesn't delete it.
    EXPECT_TRUE(menu->isVisible());
    type(Qt::Key_Escape);
}

// The next words opened it again and ran its commands.
TEST_F(FrontTest, keysOnTheFilePagesChangeNoHiddenSlide)
{
    const auto count = [this] {
        int slides = 0;
        second->coreDocument()->slides()->getCount(&slides);
        return slides;
    };
    const int before = count();
    // The new slide gives undo something to take back, so a stray Ctrl+Z would show in the count.
    type(Qt::Key_M, Qt::ControlModifier);
    ASSERT_EQ(before + 1, count());
    type(Qt::Key_P, Qt::ControlModifier);
    EXPECT_TRUE(window->focusWidget()->inherits("QAbstractSpinBox")) << "the number of copies can be typed at once";
    for (const int key : { Qt::Key_Z, Qt::Key_M, Qt::Key_D })
        type(key, Qt::ControlModifier);
    EXPECT_EQ(before + 1, count());
    type(Qt::Key_Escape);
    // Back on the slide, undo works again and takes away the slide added at the start. With one
    // slide before, the count goes 1, 2, stays 2 on the print page, and returns to 1.
    type(Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(before, count());
}

// The menu closes while a dialog has the keys, so the main window isn't active at that moment. The
// document must still have the focus once the dialog is gone.
TEST_F(FrontTest, textGetsTheKeysWhenTheFileMenuClosesBehindADialog)
{
    press(window->headerBar()->fileButton());
    auto *menu = window->findChild<KxFileMenuWidget *>();
    ASSERT_TRUE(menu && menu->isVisible());
    QDialog dialog(window);
    dialog.show();
    dialog.activateWindow();
    settle();
    ASSERT_FALSE(window->isActiveWindow());
    // The order matters: if the dialog closed first, the window would be active again and the menu
    // could hand over the focus in the usual way.
    menu->closeMenu();
    dialog.close();
    settle();
    ASSERT_TRUE(window->isActiveWindow());
    EXPECT_TRUE(window->getMdiArea()->isAncestorOf(QApplication::focusWidget()));
}

// Their window came over the slides, and stayed.
TEST_F(FrontTest, whatProgramsOpenStaysBehindATalk)
{
    type(Qt::Key_F5);
    ASSERT_FALSE(window->isActiveWindow());
    zbase::tv_stdptr<vynoldapi::_Presentation> made;
    // The deck is added while the show runs. Neither its opening nor its closing may make the main
    // window active.
    ASSERT_EQ(S_OK, program->application->presentations()->Add(oldapi::ZavTriState(-1), made.put()));
    settle();
    EXPECT_FALSE(window->isActiveWindow());
    made->Close(VARIANT_FALSE);
    settle();
    EXPECT_FALSE(window->isActiveWindow());
}

// A slide may end its show as soon as the mouse is over it.
TEST_F(FrontTest, clicksMeantForASlidePressNothingBelowIt)
{
    QPushButton below(window);
    below.show();
    int pressed = 0;
    QObject::connect(&below, &QPushButton::clicked, [&pressed] { ++pressed; });
    type(Qt::Key_F5);
    QWidget *show = QApplication::activeWindow();
    ASSERT_NE(window, show);
    // The show learns that the mouse is over it just before it ends, as happens when a slide
    // closes its own show.
    qt_handleMouseEvent(show->windowHandle(), { 9, 9 }, { 9, 9 }, {}, {}, QEvent::MouseMove, {}, ++time);
    second->ExitSlideShow();
    // This press comes at once after the show and must be dropped. After the wait the same press
    // counts, so pressed goes from 0 to 1 and the button is shown to work.
    press(&below);
    EXPECT_EQ(0, pressed);
    wait(800);
    press(&below);
    EXPECT_EQ(1, pressed);
}

// A script closed it in the middle of a drag, and the buttons over the slides asked it for its pages.
TEST_F(FrontTest, theMouseGoesOnOverAPresentationThatWasClosed)
{
    // Closing may delete some of the views. The guarded pointers turn null then, and the loop
    // below passes them over.
    std::vector<QPointer<KxVynView>> views;
    for (KxVynView *view : panes())
        views.emplace_back(view);
    // Events follow without settle(), so views that outlive the closing for a moment get them too.
    second->Close(VARIANT_FALSE);
    for (const auto &view : views) {
        for (const QEvent::Type type : { QEvent::MouseMove, QEvent::MouseButtonRelease }) {
            // The left button is held in both events, as in a drag that goes on over the closed
            // deck.
            QMouseEvent event(type, { 20, 20 }, Qt::LeftButton, Qt::LeftButton, {});
            if (view)
                QCoreApplication::sendEvent(view, &event);
        }
    }
    settle();
    EXPECT_EQ("", faults());
}

// The menu was freed twice, and what had opened it went on without its window.
TEST_F(FrontTest, windowsMayGoWhileTheirMenusAreOpen)
{
    makeWidgetsForMainWindows();
    const auto ask = [](QWidget *widget) {
        QContextMenuEvent wish(QContextMenuEvent::Mouse, { 5, 5 }, widget->mapToGlobal({ 5, 5 }));
        QCoreApplication::sendEvent(widget, &wish);
    };
    // The openers read window when they are called and not when the table is made, so each round
    // opens its menu in the main window made for that round.
    const struct {
        const char *name;
        std::function<void()> open;
    } menus[] = {
        { "slide", [&] { press(window->currentView(), window->currentView()->rect().center(), Qt::RightButton); } },
        { "notes", [&] { press(notes(), notes()->rect().center(), Qt::RightButton); } },
        { "tab of the document", [&] { ask(window->getMdiArea()->tabBarEx()); } },
        { "ribbon", [&] { ask(window->headerBar()); wait(100); } },
        { "ruler",
            [&] {
                QMouseEvent press(QEvent::MouseButtonPress, { 5, 5 }, Qt::LeftButton, Qt::LeftButton, {});
                QCoreApplication::sendEvent(window->findChild<KVynRulerHeader *>(), &press);
            } },
        { "zoom", [&] { Q_EMIT window->findChild<KZoomSlider *>()->zoomButtonClicked(); } },
        { "File", [&] { window->headerBar()->fileButton()->setAllowClassicMenu(true), press(window->headerBar()->fileButton()); } },
    };
    for (const auto &menu : menus) {
        SCOPED_TRACE(menu.name);
        // Each round destroys a main window, so it first adds a deck and moves it to a new one.
        // The first main window stays throughout.
        program->addPresentation();
        ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
        settle();
        const QPointer<KxVynMainWindow> gone = window;
        ASSERT_EQ(2, mainWindows().size());
        // An open menu may run its own event loop and keep open() from returning. The timer still
        // ticks inside that loop and can delete the window from there.
        QTimer look;
        QObject::connect(&look, &QTimer::timeout, &look, [&] {
            if (qobject_cast<QMenu *>(QApplication::activePopupWidget()))
                delete gone;
        });
        look.start(20);
        menu.open();
        // Where open() returns early, this goes on until the window is gone, for 20 seconds at
        // most. Later ticks of the timer do no harm, since deleting a null pointer does nothing.
        for (const QDeadlineTimer patience(20000); gone && !patience.hasExpired();)
            wait(20);
        EXPECT_FALSE(gone);
        settle();
    }
}

// The program ended with them.
TEST_F(FrontTest, oneMainWindowStaysWhenAllAreEmptiedAtOnce)
{
    makeWidgetsForMainWindows();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    ASSERT_EQ(2, mainWindows().size());
    // No events are let through between the closings, so both main windows are empty before either
    // has been dealt with.
    for (KVPresentation *presentation : open())
        presentation->Close(VARIANT_FALSE);
    settle();
    // Neither two nor none may remain, and the one that does has to be visible.
    ASSERT_EQ(1, mainWindows().size());
    EXPECT_TRUE(mainWindows().first()->isVisible());
}

// When second moves away with its selected title, the format pane stays behind with first, where
// no shape is selected, and has to turn from the shape to the background.
TEST_F(FrontTest, theFormatPaneBesideAWindowIsAboutItsOwnSlide)
{
    makeWidgetsForMainWindows();
    window->taskpaneContainer()->activateItem(PaneFormat);
    // The pointer is guarded so that the test can tell after the move whether the pane is still
    // there.
    const QPointer<KxFormattingTp> pane = qobject_cast<KxFormattingTp *>(window->taskpaneContainer()->activeItem()->widget());
    ASSERT_TRUE(pane);
    ASSERT_EQ(S_OK, selectShapes({ second->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0) }, true));
    KxApplication::ForceIdle();
    // Without this starting point, a pane that had shown the background all along would pass too.
    ASSERT_EQ(pane->formatTypes(), FormatTypes(FormatShape));
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    KxApplication::ForceIdle();
    ASSERT_TRUE(pane);
    EXPECT_EQ(pane->formatTypes(), FormatTypes(FormatBackground));
    EXPECT_EQ(second, front()->GetPresentation());
}

// A pane that came up covered the slide that people worked on.
TEST_F(FrontTest, windowsSideBySideShareTheRoomThatIsLeft)
{
    KMdiArea *area = window->getMdiArea();
    area->vertTileSubWindows(true);
    const QSize before = area->viewport()->size();
    // Making the window narrower stands in for a pane that takes room from the documents.
    window->resize(window->width() - 200, window->height());
    settle();
    ASSERT_LT(area->viewport()->width(), before.width());
    // An empty rectangle united with another gives the other, so all ends as the outline of the
    // frames. In a viewport 800 wide, two frames of 400 fit exactly; had they kept 500 each, the
    // outline would be 1000 wide and the test would fail.
    QRect all;
    for (const QMdiSubWindow *each : area->subWindowList())
        all |= each->geometry();
    EXPECT_EQ(area->viewport()->rect(), all);
}
