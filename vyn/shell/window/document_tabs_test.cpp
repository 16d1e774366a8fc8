// Documents as tabs of the main window, and how they close.
#include "core/app/command/format_helper.h"
#include "core/app/dialog/message_box.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/format_pane.h"
#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/layer/command_ids.h"
#include "core/layer/format_guard.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/events.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/services/options.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/automation/shapes/media/opened_objects.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/design/page_background.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/shell/window/mdi_area.h"
#include "vyn/shell/window/start_page.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/ui/views/notice_bar.h"
#include "vyn/ui/views/pages/normal_page.h"

#include <QDir>
#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QPushButton>
#include <QUrl>

namespace {

// Tests start with the tabs Presentation1 and Presentation2, which are the members first and
// second, with second in front. Indexes of tabs count from 0 in that order.
struct DocumentTabsTest : WindowTest {
    // Changes the page setup inside an undo step, which is enough to make the presentation
    // unsaved: its tab gets " *" and closing it asks. The step is marked as done before the guard
    // leaves its scope.
    static void edit(KVPresentation *presentation)
    {
        KTransToolGuard step(&presentation->undo(), u"edit");
        presentation->coreDocument()->pageSetup()->setFirstSlideNumber(7);
        step.done = 1;
    }
    QStringList tabs() const
    {
        QStringList titles;
        const KDocTabbarEx *bar = window->getMdiArea()->tabBarEx();
        for (int i = 0; i < bar->count(); ++i)
            titles.append(bar->tabText(i));
        return titles;
    }
    // A closed window is deleted later, and processEvents alone doesn't deliver deletions deferred
    // at this loop level, so they are sent by hand. Where the close is cancelled the tab stays.
    // The index has to exist, as at() doesn't check it in release builds.
    void closeTab(int index)
    {
        window->getMdiArea()->subWindowList().at(index)->close();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }
};

}

TEST_F(DocumentTabsTest, keysGoRoundThePanesAndBackToTheSlide)
{
    window->activateWindow();
    window->currentView()->setFocus(Qt::MouseFocusReason);
    QCoreApplication::processEvents();
    QWidget *const slide = window->focusWidget();
    // Gives -1 for any widget that isn't a view of the document, such as the ribbon, so the order
    // of the stops can be compared as plain numbers.
    const auto kindWithKeys = [this] {
        const auto *view = qobject_cast<KxVynView *>(window->focusWidget());
        return view ? view->paneKind() : -1;
    };
    std::vector<int> kinds;
    // The slide is noted before the first move, and the loop ends when the keys are back on it.
    // The limit of 9 ends it as well if they never return, and the comparison below then fails
    // instead of the test hanging.
    do {
        kinds.push_back(kindWithKeys());
        window->moveFocus(1);
    } while (window->focusWidget() != slide && kinds.size() < 9);
    EXPECT_EQ((std::vector<int> { SlideView, NotesView, -1, -1, ThumbnailsView }), kinds) << "between them status bar and ribbon";
    // One step back from the slide has to reach the last stop of the round, which shows that both
    // directions use the same order.
    window->moveFocus(-1);
    EXPECT_EQ(int(ThumbnailsView), kindWithKeys());
    // Undo and scripts turn to panes, too; commands and keys must reach the same one.
    dynamic_cast<KVDocumentWindow *>(KVApplication::getInstance()->activeWindow())->GetPaneByKind(NotesView)->ActivatePane();
    EXPECT_EQ(int(NotesView), kindWithKeys());
}

TEST_F(DocumentTabsTest, aDocumentMovesToAMainWindowOfItsOwn)
{
    makeWidgetsForMainWindows();
    // The first round lets windows close, the second call deletes them, and the last round handles
    // what their deletion has posted.
    const auto settle = [] {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    };
    auto *moved = static_cast<KVDocumentWindow *>(second->documentWindows()->activeWindow());
    KVPresentation *neighbour = program->addPresentation();
    // The order of these two matters. With the tabs Presentation1, 2 and 3, activating the first
    // and then the moved one makes Presentation1 the last one used. So index 0 is expected once
    // the moved one is gone, and not its neighbour Presentation3.
    first->documentWindows()->activeWindow()->Activate();
    moved->Activate();
    settle();
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(moved));
    settle();
    EXPECT_EQ(0, window->getMdiArea()->tabBarEx()->currentIndex()) << "the one used before";
    neighbour->Close(VARIANT_FALSE);
    settle();
    EXPECT_EQ(tabs(), QStringList("Presentation1"));
    // QPointer turns null when its widget is deleted, and the last check of this test relies on
    // that.
    const QPointer<KMainWindow> other = KxApplication::instance()->getMainWindows().last();
    ASSERT_NE(other, window);
    EXPECT_TRUE(other->windowTitle().startsWith("Presentation2 -")) << other->windowTitle().toStdString();
    edit(second);
    EXPECT_TRUE(other->windowTitle().startsWith("Presentation2 * -")) << "it follows its document there";
    EXPECT_EQ(second, program->application->activePresentation());
    // Stands for a click on the first window: sent directly, it doesn't depend on whether the
    // desktop really gives the window focus.
    QEvent chosen(QEvent::WindowActivate);
    QCoreApplication::sendEvent(window, &chosen);
    EXPECT_EQ(first, program->application->activePresentation()) << "commands go where people look";
    EXPECT_EQ(S_OK, program->application->appWindows()->Arrange(oldapi::vyArrangeTiled));
    EXPECT_GT(other->x(), window->x()) << "side by side";
    EXPECT_EQ(other->y(), window->y());
    // Who opens its file once more finds it where it is.
    const QString path = program->file("apart.pptx");
    ASSERT_EQ(S_OK, second->SaveAs(zbase::tv_bstr(path).get(), KVariant(), 11, {}));
    QCoreApplication::sendEvent(window, &chosen);
    ASSERT_EQ(first, program->application->activePresentation());
    // Opening the path again must give back the same presentation object and bring its window to
    // the front, without adding a tab to the window that was active.
    EXPECT_EQ(second, program->open(path));
    settle();
    EXPECT_EQ(tabs(), QStringList("Presentation1"));
    EXPECT_EQ(second, program->application->activePresentation());
    // Who wants to quit and thinks better of it keeps both windows.
    first->setSaved(false);
    second->setSaved(false);
    // The answers are used in the order of the questions. The first document is to be discarded
    // and the second cancels, so closeAll returns false and even the one answered with No has to
    // be there still.
    prepareTestAnswers({ int(AnswerNo), int(AnswerCancel) });
    EXPECT_FALSE(KxVynMainWindow::closeAll());
    EXPECT_EQ(2u, program->application->presentations()->GetCount());
    first->setSaved(true);
    second->setSaved(true);
    // Here core is the main window the test began with. The document joins it as the last tab, and
    // the window it leaves empty has to go.
    ASSERT_EQ(S_OK, program->application->moveWindow(moved, core));
    settle();
    EXPECT_EQ(tabs(), QStringList({ "Presentation1", "apart.pptx" }));
    EXPECT_FALSE(other) << "it came for one document only";
}

TEST_F(DocumentTabsTest, normalViewBringsBackTheListOfSlides)
{
    auto *page = window->currentDocumentWindow()->findChild<KxVynVpSlideNormal *>();
    ASSERT_TRUE(page && !page->isCollapsed());
    page->collapseThumbnailRegion();
    ASSERT_TRUE(page->isCollapsed());
    // The caption depends on the state of the panes: while the list is collapsed the command
    // offers to restore them, and running it must both open the list and bring back the short
    // caption.
    EXPECT_EQ("Normal (Restore Panes)", stateOf(CommandCall::here(CmdNormal)).caption);
    runCommand(CommandCall::here(CmdNormal));
    EXPECT_FALSE(page->isCollapsed());
    EXPECT_EQ("Normal", stateOf(CommandCall::here(CmdNormal)).caption);
}

// Those that came from outside were tabs all the same.
TEST_F(DocumentTabsTest, everyDocumentHasAWindowOfItsOwnWherePeopleWantIt)
{
    makeWidgetsForMainWindows();
    const QStringList paths(program->file("new.pptx"));
    ASSERT_EQ(S_OK, first->SaveCopyAs(zbase::tv_bstr(paths.first()).get(), KVariant(), {}));
    const auto mainWindows = [] { return KxApplication::instance()->getMainWindows().size(); };
    // Switching the option on must split what is already open, too: two presentations in one
    // window become two windows at once.
    program->application->options()->put_ShowWindowInTaskbar(1);
    EXPECT_EQ(2, mainWindows());
    // The event carries the address of the list, so paths has to live through the call. Opening
    // goes on in the background, hence the wait before windows are counted.
    core->generalEvent()->OnEvent(OpenFilesEvent, reinterpret_cast<ZVALUE>(&paths), 0);
    program->application->presentations()->waitForOpenings();
    EXPECT_EQ(3, mainWindows());
    // The file from outside was opened last, so first is brought to the front on purpose. Joining
    // the windows again must keep it there instead of showing whichever document was moved last.
    static_cast<KVDocumentWindow *>(first->documentWindows()->activeWindow())->Activate();
    program->application->options()->put_ShowWindowInTaskbar(0);
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(1, mainWindows());
    EXPECT_EQ(first, program->application->activePresentation()) << "it was in front before";
}

TEST_F(DocumentTabsTest, documentsAreTabsThatTellTheirState)
{
    EXPECT_EQ(tabs(), QStringList({ "Presentation1", "Presentation2" }));
    const KDocTabbarEx *bar = window->getMdiArea()->tabBarEx();
    // The tab's rectangle is taken before the edit, because a title that grows by " *" must not
    // make the tab wider or move it.
    const QRect before = bar->tabRect(1);
    edit(second);
    EXPECT_EQ(before, bar->tabRect(1)) << "its cross stays below the pointer";
    EXPECT_EQ(tabs(), QStringList({ "Presentation1", "Presentation2 *" }));
    EXPECT_TRUE(window->windowTitle().startsWith("Presentation2 * -")) << window->windowTitle().toStdString();
    // Presentation1 is unchanged, so no answer is prepared: it has to close without a question.
    closeTab(0);
    EXPECT_EQ(tabs(), QStringList("Presentation2 *"));
    // Cancel leaves the tab where it is, and the following No drops the changes. After that no
    // presentation is left, but the main window stays visible, since closing a tab isn't closing
    // the window.
    prepareTestAnswers({ int(AnswerCancel) });
    closeTab(0);
    EXPECT_EQ(tabs().size(), 1);
    prepareTestAnswers({ int(AnswerNo) });
    closeTab(0);
    EXPECT_EQ(tabs().size(), 0);
    EXPECT_FALSE(program->application->hasPresentations());
    EXPECT_TRUE(window->isVisible());
}

TEST_F(DocumentTabsTest, whatACrashLeftIsCalledSoUntilItIsSaved)
{
    first->autoSave().recoverFrom(program->file("left"));
    edit(first);
    // Writing a backup doesn't count as saving, so the star and the mark are both still there
    // afterwards. Saving under a name of its own removes them.
    EXPECT_EQ(first->autoSave().backUp(), S_OK);
    EXPECT_EQ(tabs().first(), "Presentation1[Backup] *");
    EXPECT_EQ(first->SaveAs(zbase::tv_bstr(program->file("a.pptx")).get(), KVariant(), 11, {}), S_OK);
    EXPECT_EQ(tabs().first(), "a.pptx");
}

TEST_F(DocumentTabsTest, whatCanOnlyBeReadIsCalledSo)
{
    const QString path = program->file("held.pptx");
    first->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {});
    VynOpenArgs arguments;
    arguments.readOnly = true;
    zbase::tv_stdptr<KVPresentation> held;
    ASSERT_EQ(S_OK, program->application->presentations()->openFile(path, arguments, held.put()));
    EXPECT_EQ(tabs().last(), "held.pptx (Read-Only)");
    // A document that was opened read-only may still be saved elsewhere, and from then on it
    // belongs to the new file, so its tab loses the suffix.
    EXPECT_EQ(held->SaveAs(zbase::tv_bstr(program->file("mine.pptx")).get(), KVariant(), 11, {}), S_OK);
    EXPECT_EQ(tabs().last(), "mine.pptx");
}

TEST_F(DocumentTabsTest, filesOfOneNameAreToldApart)
{
    VynOpenArgs args;
    const auto open = [&](const char *name) {
        const QString path = program->file(name);
        // The folder has to exist before the copy is written, because March and May are new in the
        // test's directory.
        QDir().mkpath(QFileInfo(path).path());
        first->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {});
        EXPECT_EQ(S_OK, program->application->presentations()->openFile(path, args, zbase::tv_stdptr<KVPresentation>().put()));
    };
    open("March/Speech.pptx");
    open("May/Speech.pptx");
    // The lambda holds args by reference, so these two settings apply to the third opening but not
    // to the two before it.
    args.untitled = true;
    args.displayName = QStringLiteral("Speech.pptx");
    open("backup.pptx");
    // The first two tabs are those of the fixture. Two files share the name Speech.pptx and are
    // told apart by their folders, while the untitled one has no folder to show, although
    // backup.pptx was what it was read from.
    EXPECT_EQ(tabs().mid(2), QStringList({ "Speech.pptx (March)", "Speech.pptx (May)", "Speech.pptx" })) << "the last has no file yet";
}

TEST_F(DocumentTabsTest, droppedFilesAreOpenedWhilePeopleWorkOn)
{
    const QString path = program->file("dropped.pptx");
    first->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {});
    QMimeData files;
    // The second path doesn't exist. It must neither stop the first file from opening nor add a
    // tab, which is why three tabs are expected below.
    files.setUrls({ QUrl::fromLocalFile(path), QUrl::fromLocalFile("/nowhere/picture.png") });
    QDragEnterEvent enter({ 10, 10 }, Qt::CopyAction, &files, Qt::LeftButton, {});
    QDropEvent drop({ 10, 10 }, Qt::CopyAction, &files, Qt::LeftButton, {});
    // In the first round a key is pressed while the file is still being opened, so the document in
    // use has to stay in front. In the second nobody types, and the new document comes to the
    // front.
    for (bool isTyping : { true, false }) {
        const KSubWindow *active = window->currentSubWindow();
        QCoreApplication::sendEvent(window, &enter);
        QCoreApplication::sendEvent(window, &drop);
        QCoreApplication::processEvents();
        // Two tabs mean that the dropped file isn't there yet. If it opened faster than that, the
        // round counts as one without typing and expects the new document in front.
        isTyping = isTyping && tabs().size() == 2; // else it was open before anybody could type
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_A, {}, "a");
        if (isTyping)
            QCoreApplication::sendEvent(window->currentView(), &letter);
        program->application->presentations()->waitForOpenings();
        QCoreApplication::processEvents();
        EXPECT_EQ(tabs().last(), "dropped.pptx");
        EXPECT_EQ(tabs().size(), 3);
        EXPECT_EQ(window->currentSubWindow() == active, isTyping) << "the next letters go where the first went";
        // Takes the new tab away, so that the second round begins with two tabs like the first.
        closeTab(2);
    }
}

TEST_F(DocumentTabsTest, photosThatComeWithAPresentationLieOnTheSlide)
{
    const QString path = program->file("dropped.pptx"), photo = program->file("photo.png");
    first->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {});
    QImage image(20, 10, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(photo));
    QMimeData files;
    files.setUrls({ QUrl::fromLocalFile(photo), QUrl::fromLocalFile(path) });
    const VynShapeTree *slide = second->coreDocument()->slides()->item(0)->getShapeTree();
    const int before = slide->childCount();
    // The events go to the main window, so the middle of the slide view is translated into the
    // window's coordinates. Otherwise the drop could land beside the slide.
    const QPoint at = window->currentView()->mapTo(window, window->currentView()->rect().center());
    QDragEnterEvent enter(at, Qt::CopyAction, &files, Qt::LeftButton, {});
    QDropEvent drop(at, Qt::CopyAction, &files, Qt::LeftButton, {});
    QCoreApplication::sendEvent(window, &enter);
    QCoreApplication::sendEvent(window, &drop);
    // This is checked before any event is processed: the picture must be inserted during the drop
    // itself, into the slide that was in front. The presentation may come later, and then it can't
    // take the picture along.
    ASSERT_EQ(before + 1, slide->childCount());
    EXPECT_TRUE(slide->childAt(before)->isPicture());
    QCoreApplication::processEvents();
    program->application->presentations()->waitForOpenings();
    QCoreApplication::processEvents();
    EXPECT_EQ(tabs().last(), "dropped.pptx");
}

TEST_F(DocumentTabsTest, theFirstSlideIsSeenAtOnce)
{
    struct Paints : QObject {
        // Counts paints through the left side of the comma and returns the right side, false, so
        // that the widget still gets the event.
        bool eventFilter(QObject *, QEvent *event) override { return count += event->type() == QEvent::Paint, false; }
        int count = 0;
    } paints;
    ISlides *slides = second->coreDocument()->slides();
    // The inner scope ends the undo step before the counter is reset, so paints during the change
    // don't count. What is counted comes from the rounds of events after it, and there are three
    // because handling one event can post another.
    const auto change = [&](auto &&what) {
        {
            KTransToolGuard step(&second->undo(), u"slides");
            what();
            step.done = 1;
        }
        paints.count = 0;
        for (int i = 0; i < 3; ++i)
            QCoreApplication::processEvents();
    };
    QWidget *slide = window->currentView();
    slide->installEventFilter(&paints);
    // Both directions are tried, as the view has to repaint when the slide it shows is removed and
    // again when a new one takes the first place.
    change([&] { slides->remove(slides->item(0)); });
    EXPECT_GT(paints.count, 0);
    change([&] { insertSlide(second->coreDocument(), 0, zbase::tv_stdptr<ISlide>().put()); });
    EXPECT_GT(paints.count, 0);
    slide->removeEventFilter(&paints);
}

TEST_F(DocumentTabsTest, theListOfSlidesStaysAsItWasLeft)
{
    // Twenty more slides make the list longer than its pane, since a list that can't scroll would
    // pass without proving anything.
    for (int i = 0; i < 20; ++i)
        insertSlide(second->coreDocument(), 0, zbase::tv_stdptr<ISlide>().put());
    const auto settle = [] {
        for (int i = 0; i < 3; ++i)
            QCoreApplication::processEvents();
    };
    const auto turnTo = [&](int tab) {
        window->getMdiArea()->setActiveSubWindow(window->getMdiArea()->subWindowList().at(tab));
        settle();
    };
    // Hides the fixture's member core within this test: here it is the window of the document in
    // front, not the main window.
    auto *core = dynamic_cast<KVDocumentWindow *>(KVApplication::getInstance()->activeWindow());
    KVPane *list = core->findPaneByKind(ThumbnailsView);
    const auto position = [&] { return list->GetSecondScrollBar()->value(); };
    settle();
    zbase::tv_stdptr<vynoldapi::View> view;
    core->get_View(view.put());
    // Slide 3 lies near the beginning and slide 12 further down. For both, going to the other tab
    // and back must leave the scroll bar at the value it had.
    for (const int shown : { 3, 12 }) {
        view->GotoSlide(shown);
        settle();
        const int before = position();
        turnTo(0);
        turnTo(1);
        EXPECT_EQ(before, position()) << shown;
    }
}

TEST_F(DocumentTabsTest, oneCancelKeepsAllDocuments)
{
    edit(first);
    edit(second);
    // The window asks about both documents before it closes either. So the No given for the first
    // has no effect once the second question is cancelled, and two tabs remain.
    prepareTestAnswers({ int(AnswerNo), int(AnswerCancel) });
    window->close();
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(tabs().size(), 2);
    // The earlier No isn't remembered: both questions come again, and now the window goes together
    // with its documents.
    prepareTestAnswers({ int(AnswerNo), int(AnswerNo) });
    window->close();
    EXPECT_FALSE(program->application->hasPresentations());
    EXPECT_EQ(program->application->mainWindows()->GetCount(), 0u);
}

TEST_F(DocumentTabsTest, whatIsOpenFromASlideClosesWithTheWindow)
{
    const QString path = program->file("inner.pptx");
    ASSERT_EQ(S_OK, second->writeCopy(path, FormatPptx));
    zbase::tv_stdptr<vynoldapi::Shape> object;
    ASSERT_EQ(S_OK, shapesOf(first)->AddOLEObject(0, 0, 720, 540, nullptr, zbase::tv_bstr(path).get(), oldapi::zavFalse, nullptr, 0, nullptr, oldapi::zavFalse, object.put()));
    // Opening the embedded presentation gives it a tab of its own, the third. Closing the window
    // must then get by with one answer and leave no presentation behind, the opened object
    // included.
    ASSERT_EQ(S_OK, OpenedObjects::get().open(first, getCoreShapeOfApiShape(object.get())));
    QCoreApplication::processEvents();
    EXPECT_EQ(tabs().size(), 3);
    prepareTestAnswers({ int(AnswerNo) });
    window->close();
    EXPECT_FALSE(program->application->hasPresentations());
}

// It can't go back into its slide, so the words in it would be nowhere.
TEST_F(DocumentTabsTest, whatWasReadInPartFromASlideOutlivesItsContainer)
{
    const QString path = program->file("inner.pptx");
    ASSERT_EQ(S_OK, second->writeCopy(path, FormatPptx));
    QFile whole(path);
    ASSERT_TRUE(whole.open(QFile::ReadOnly));
    // Two kinds of content that can't be read in full: a presentation that lacks its last 100
    // bytes, and a web page under the name of a presentation.
    const QByteArray damaged = whole.readAll().chopped(100), page = "<html><body>A form</body></html>";
    for (const QByteArray &bytes : { damaged, page }) {
        KVPresentation *container = program->addPresentation();
        container->ensureFirstSlide();
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size());
        // Closing the file writes out what is still buffered, which has to happen before
        // AddOLEObject reads it from the same path.
        file.close();
        zbase::tv_stdptr<vynoldapi::Shape> object;
        ASSERT_EQ(S_OK, shapesOf(container)->AddOLEObject(0, 0, 720, 540, nullptr, zbase::tv_bstr(path).get(), oldapi::zavFalse, nullptr, 0, nullptr, oldapi::zavFalse, object.put()));
        ASSERT_EQ(S_OK, OpenedObjects::get().open(container, getCoreShapeOfApiShape(object.get())));
        KVPresentations *all = program->application->presentations();
        // The object just opened is the last in the list. The smart pointer keeps it alive, so it
        // can still be asked for its document after its container is closed.
        const zbase::tv_stdptr<KVPresentation> inner(all->presentationAt(all->GetCount() - 1));
        ASSERT_NE(inner.get(), container);
        edit(inner.get());
        container->Close(VARIANT_FALSE);
        QCoreApplication::processEvents();
        ASSERT_TRUE(inner->coreDocument()) << bytes.left(6).constData();
        // With VARIANT_TRUE the close has to ask about the edit, and Cancel makes it return
        // something other than S_OK. The close with VARIANT_FALSE then clears up without a
        // question before the next round.
        prepareTestAnswers({ int(AnswerCancel) });
        EXPECT_NE(S_OK, inner->Close(VARIANT_TRUE)) << "nobody was asked";
        inner->Close(VARIANT_FALSE);
    }
}

// Saved into the slide's own file, it would be gone with that.
TEST_F(DocumentTabsTest, allOfWhatWasTooMuchInASlideIsADocumentOfItsOwn)
{
    const QString path = program->file("novel.pptx");
    second->ensureFirstSlide();
    zbase::tv_stdptr<vynoldapi::Shape> box, object;
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    shapesOf(second)->AddTextbox(oldapi::ZavTextOrientation(1), 0, 0, 100, 20, box.put());
    box->get_TextFrame(frame.put());
    frame->get_TextRange(text.put());
    // 3,200,000 letters are more than is taken in when the object is opened from its slide, and
    // the Shortened notice expected below tells the user so.
    ASSERT_EQ(S_OK, text->put_Text(zbase::tv_bstr(QString(3200000, 'a')).get()));
    ASSERT_EQ(S_OK, second->writeCopy(path, FormatPptx));
    KVPresentation *container = program->addPresentation();
    container->ensureFirstSlide();
    ASSERT_EQ(S_OK, shapesOf(container)->AddOLEObject(0, 0, 720, 540, nullptr, zbase::tv_bstr(path).get(), oldapi::zavFalse, nullptr, 0, nullptr, oldapi::zavFalse, object.put()));
    ASSERT_EQ(S_OK, OpenedObjects::get().open(container, getCoreShapeOfApiShape(object.get())));
    KVPresentations *all = program->application->presentations();
    const zbase::tv_stdptr<KVPresentation> part(all->presentationAt(all->GetCount() - 1));
    ASSERT_EQ(1u, part->notices().all().count(KPresentationNotices::Shortened));
    // The notice bar lives for this one statement, but the opening its button starts goes on after
    // it. Hence the wait before the last presentation is looked up.
    KxVynDrTipWidget(part.get(), nullptr).findChild<QPushButton *>()->click();
    all->waitForOpenings();
    KVPresentation *whole = all->presentationAt(all->GetCount() - 1);
    ASSERT_NE(part.get(), whole);
    // The whole text must come as a document without a file, so that saving it has to ask for a
    // place.
    EXPECT_FALSE(whole->hasFile());
    whole->Close(VARIANT_FALSE);
}

// It went on without a window, and nobody could save it any more.
TEST_F(DocumentTabsTest, documentsThatAListenerKeepsKeepTheirWindow)
{
    struct Keeper final : zbase::KNonAddRefReleaseUnknown<IEventNotify> {
        HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
        HRESULT Notify(IUnknown *sender, int32_t event, int32_t, const WCHAR *, int32_t *answer) override
        {
            *answer = event == EventBeforeClose && sender == kept;
            return S_OK;
        }
        IUnknown *kept = nullptr;
    } keeper;
    // The cast through IKCoreObject chooses which IUnknown of the presentation is stored. Notify
    // compares bare pointers, so it has to be the same one that is sent.
    keeper.kept = static_cast<IKCoreObject *>(second);
    program->application->registerEventSink(&keeper);
    // The listener refuses for second alone. The other presentation closes, one is left, and the
    // window has to stay because of it.
    window->close();
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(program->application->presentations()->GetCount(), 1u);
    keeper.kept = nullptr;
    window->close();
    EXPECT_FALSE(program->application->hasPresentations());
    // The listener lives on the stack, so it has to be signed off before the test returns.
    program->application->unregisterEventSink(&keeper);
}

TEST_F(DocumentTabsTest, formattingPaneIsAboutWhatIsSelectedInTheDocumentInFront)
{
    // The pane catches up with the selection when the program is idle, so idling is forced before
    // each check. Without it the pane would still show the state before.
    const auto quiet = [] { KxApplication::ForceIdle(); };
    window->taskpaneContainer()->activateItem(PaneFormat);
    quiet();
    const auto *pane = qobject_cast<KxFormattingTp *>(window->taskpaneContainer()->activeItem()->widget());
    ASSERT_TRUE(pane);
    EXPECT_EQ(pane->formatTypes(), FormatTypes(FormatBackground));

    // Selections are kept under a key of the document window. The shape has to be selected under
    // the key of the active one, or the pane wouldn't notice it.
    const int selection = static_cast<KVMainWindow *>(core)->activeDocumentWindow()->GetSelectionKey();
    ISlide *slide = second->coreDocument()->slides()->item(0);
    AbstractLayer *shapes = slide->getShapeTree();
    shapes->getSelection(selection)->selectModel(slide->getShapeTree()->childAt(0), ReplaceSelection);
    quiet();
    EXPECT_EQ(pane->formatTypes(), FormatTypes(FormatShape));

    // The shape was selected in the document that closes here. The pane must turn to the remaining
    // one, where nothing is selected, and after the last is closed it has nothing to format.
    closeTab(1);
    quiet();
    EXPECT_EQ(pane->formatTypes(), FormatTypes(FormatBackground)) << "of the other document";
    closeTab(0);
    quiet();
    EXPECT_FALSE(pane->isEnabled());
}

TEST_F(DocumentTabsTest, oneBackgroundForAllSlides)
{
    KPresentation *document = second->coreDocument();
    ISlide *slide = document->slides()->item(0);
    zbase::tv_stdptr<ISlide> other;
    ASSERT_EQ(insertSlide(document, 1, other.put(), nullptr), S_OK);
    // A page without a background counts as 0, the same value as black, so the colours tested here
    // are others.
    const auto color = [](ISlideBase *page) {
        const VynBackground *background = page->getEffectiveBackground();
        return background ? background->fill().color().getRgb() : 0;
    };
    const auto before = color(other.get());
    IKApplication *application = program->application;
    // Reaches the selected slide and no other: the second slide keeps its colour until applyToAll
    // is run.
    KxFormatGetter::active().change(FormatOptionBackground, "Red", FormatReach::AsSelected,
        [](FormatItem &item) { return item.setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000))); });
    EXPECT_EQ(color(slide), 0xFF0000u);
    EXPECT_EQ(color(other.get()), before);
    EXPECT_EQ(before, page_background::followed()->color().getRgb()) << "what the slide can go back to";
    changeInStep(application, "All", page_background::applyToAll);
    EXPECT_EQ(color(other.get()), 0xFF0000u);
    EXPECT_TRUE(slide->getFollowMasterBackground()) << "its master has it now";
    ISlideBase *layout = slide->getFollowedSlide();
    changeInStep(application, "Green",
        [layout] { layout->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(0x00FF00))); });
    // By now the slide follows its master and has no background of its own. Applying to all again
    // must therefore leave the layout's green as it is.
    changeInStep(application, "All", page_background::applyToAll);
    EXPECT_EQ(color(layout), 0x00FF00u) << "the slide has nothing of its own to give";
    // Takes back the four changes above, Red, All, Green and All, after which both slides have to
    // look as they did at the start.
    second->undo().Undo(0, 4);
    EXPECT_EQ(color(slide), before);
    EXPECT_EQ(color(other.get()), before);
}

TEST_F(DocumentTabsTest, wordsStaySeenOnBackgroundsOfSlides)
{
    ISlide *slide = second->coreDocument()->slides()->item(0);
    const auto *title = static_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(0));
    // Gives the colour in which the first character is really drawn: the fill found in its font is
    // resolved through the colour scheme of the slide, since it may name a colour of the scheme
    // instead of holding one.
    const auto inkOf = [slide](const VynIndividualShape *shape) {
        auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream());
        zbase::tv_stdptr<KTextFontBase> font;
        text->GetCurTextFont(0, font.put(), nullptr);
        return drawing::FillFetcher(slide->getShapeTree()->colorScheme(), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
    };
    changeInStep(program->application, "Words", [title] {
        dynamic_cast<KTextStreamBase *>(const_cast<VynIndividualShape *>(title)->makeTextFrame()->ensureTextStream())->InsertText(0, 0, u"Words", 5, nullptr, 0);
    });
    const QColor designed = inkOf(title);
    // Black comes first and white last on purpose. On black the ink has to give way, and on white
    // it must be back at the designed colour, which the check after the loop relies on.
    for (const QColor ground : { Qt::black, Qt::white }) {
        KxFormatGetter::active().change(FormatOptionBackground, "Ground", FormatReach::AsSelected,
            [ground](FormatItem &item) { return item.setFill(drawing::Fill(drawing::Color::fromQColor(ground))); });
        EXPECT_LE(drawing::ReadableContrast, drawing::contrast(inkOf(title), ground)) << ground.name().toStdString();
    }
    EXPECT_EQ(designed, inkOf(title)) << "where that can be seen again";
    // The ground turns black once more for the parts below, where text and a slide number are
    // added after the background was set.
    KxFormatGetter::active().change(FormatOptionBackground, "Ground", FormatReach::AsSelected,
        [](FormatItem &item) { return item.setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black))); });
    changeInStep(program->application, "Footer", [slide] {
        zbase::tv_stdptr<IHeaderFooter> settings;
        slide->getHeadersFooters(settings.put());
        settings->SetSlideNumberFlag(1);
    });
    auto *empty = static_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(1));
    // The shape must be without text up to here, otherwise its ink would have been adjusted along
    // with the background and the case of later words wouldn't be tested.
    ASSERT_FALSE(empty->textFrame()->hasText());
    changeInStep(program->application, "Later", [empty] {
        dynamic_cast<KTextStreamBase *>(empty->makeTextFrame()->ensureTextStream())->InsertText(0, 0, u"Later", 5, nullptr, 0);
    });
    EXPECT_LE(drawing::ReadableContrast, drawing::contrast(inkOf(empty), Qt::black)) << "words that came later";
    const VynIndividualShape *number = asPlaceholder(GetPlaceholderShape(slide, PlaceholderSlideNumber));
    ASSERT_TRUE(number);
    EXPECT_LE(drawing::ReadableContrast, drawing::contrast(inkOf(number), Qt::black)) << "a footer that came later";
}

TEST_F(DocumentTabsTest, whatIsInFrontIsActive)
{
    EXPECT_EQ(program->application->activePresentation(), second);
    window->getMdiArea()->activatePreviousSubWindow();
    QCoreApplication::processEvents();
    EXPECT_EQ(program->application->activePresentation(), first) << "commands would change another document";
    // Closes the tab that isn't in front, which must neither change the active presentation nor
    // leave the remaining window in its small size.
    closeTab(1);
    EXPECT_EQ(program->application->activePresentation(), first);
    EXPECT_TRUE(window->getMdiArea()->currentSubWindow()->isMaximized());
}

TEST_F(DocumentTabsTest, othersAreOfferedWhenTheLastIsClosed)
{
    closeTab(0);
    // While one document is open there is no start page at all, not even a hidden one; it is made
    // when the last tab closes.
    EXPECT_FALSE(window->findChild<KxStartPage *>());
    closeTab(0);
    const auto *page = window->findChild<KxStartPage *>();
    ASSERT_TRUE(page && page->isVisible());
    // A new document hides the page but doesn't delete it, so the pointer found above is still
    // good for the last check.
    program->addPresentation();
    QCoreApplication::processEvents();
    EXPECT_FALSE(page->isVisible());
}
