/*
 * Sends real key presses, mouse presses and wheel events to the program's window and checks where
 * they end up: in the notes, in text on a slide, in a ribbon field, in a pane or in the file menu.
 * Most tests first put the focus somewhere, then leave it or open something, and then type without
 * another press, so that a lost focus shows as a missing letter or an unchanged value. The
 * document called second is the one in front at the start; the tests reach the other one through
 * the first tab. Between an action and its check they often let the event loop and the idle work
 * run, since much of the ribbon and the focus follows only then.
 */
#include "core/app/command/commands.h"
#include "core/app/command/tab_command.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/ribbon/ribbon_group.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/base/strings.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/shell/window/front_for_tests.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/painting/comment_markers.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QSpinBox>
#include <QWheelEvent>

TEST_F(FrontTest, notesOfTheFirstSlideTakeWordsAtOnce)
{
    // Texts end with the paragraph mark '\r', so one typed letter reads "x\r". The second half
    // repeats this with a saved copy that is opened again, whose notes hold that letter already.
    ASSERT_TRUE(notes());
    press(notes(), { 40, 8 });
    letter();
    ASSERT_EQ("x\r", notesOf(second));
    const QString path = program->file("notes.pptx");
    ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {}));
    KVPresentation *opened = program->open(path);
    ASSERT_TRUE(opened);
    settle();
    // This press is near the lower edge, not at the start of the text as above. Since both letters
    // are the same, "xx" is right on whichever side of the first one the caret lands.
    press(notes(), { notes()->width() / 2, notes()->height() - 4 });
    letter();
    EXPECT_EQ("xx\r", notesOf(opened));
}

// People click on "Apply to All" or Save without leaving the field first.
TEST_F(FrontTest, valuesThatAreStillTypedCountForTheNextCommand)
{
    // Adds a second slide, so that "Apply to All" has one to reach besides the slide that is
    // shown. The count of two is asserted before the loop relies on it.
    type(Qt::Key_M, Qt::ControlModifier);
    window->headerBar()->setCurrentTab(QStringLiteral("CT_Transitions"));
    KxApplication::ForceIdle();
    settle();
    QWidget *duration = widgetOf("SlideTransDuration"), *toAll = widgetOf("SlideTransApplyToAll");
    ASSERT_TRUE(duration && toAll);
    press(duration, { 8, duration->height() / 2 });
    // Ctrl+A selects the old value, so the digit replaces it instead of joining it. No Return
    // follows: the press on the button has to make the field hand over its 3, which arrives as
    // 3000 milliseconds.
    type(Qt::Key_A, Qt::ControlModifier);
    type(Qt::Key_3, {}, QStringLiteral("3"));
    press(toAll);
    int slides = 0;
    second->coreDocument()->slides()->getCount(&slides);
    ASSERT_EQ(2, slides);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(3000, slideTransition(second->coreDocument()->slides()->item(i)).length()) << i;
    EXPECT_EQ(QApplication::focusWidget(), window->currentView()) << "letters go to the slide again";

    // The deck beside it got what was typed when people turned to that one.
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    // The field holds an unfinished 5 when the other tab is pressed. It must go to the slide that
    // was shown, the second one of this deck, and not to the deck that comes to the front.
    press(duration, { 8, duration->height() / 2 });
    type(Qt::Key_A, Qt::ControlModifier);
    type(Qt::Key_5, {}, QStringLiteral("5"));
    pressTab(0);
    ASSERT_NE(front()->GetPresentation(), second);
    EXPECT_EQ(5000, slideTransition(second->coreDocument()->slides()->item(1)).length()) << "the slide that was shown";
    EXPECT_NE(5000, slideTransition(open().front()->coreDocument()->slides()->item(0)).length());

    // The field went on showing that to the next slide with the time that this one had before.
    const auto typeTime = [&](int key) {
        // Leaves the value unfinished, like the steps above; the caller decides what ends the
        // typing. A digit's key code equals its character code, so QChar(key) gives the matching
        // text.
        press(duration, { 8, duration->height() / 2 });
        type(Qt::Key_A, Qt::ControlModifier);
        type(key, {}, QChar(key));
    };
    // Return hands over the 5 here, so both decks have the same time before 7 is typed. A field
    // that compares only the old and new slides' times would see no change between them.
    typeTime(Qt::Key_5);
    type(Qt::Key_Return);
    KxApplication::ForceIdle();
    typeTime(Qt::Key_7);
    // Pressing in the tiled neighbour changes the document without a tab. The 7 must stay with the
    // deck that was left, as 7000, while the field goes back to the 5 of the deck that people
    // turned to.
    press(panes(window->getMdiArea()->tabBarEx()->subWindowAt(1)).front());
    KxApplication::ForceIdle();
    settle();
    ASSERT_EQ(front()->GetPresentation(), second);
    EXPECT_EQ(7000, slideTransition(open().front()->coreDocument()->slides()->item(0)).length());
    EXPECT_EQ(5, static_cast<KDoubleSpinBoxBase *>(duration)->value());
}

// Where the ribbon has no room for a group, the press beside its pop-up took away the selection first.
TEST_F(FrontTest, valuesTypedInAPopUpCountForWhatWasSelected)
{
    // The new table is selected after the insertion, which the next line relies on. Its pointer is
    // kept, because nothing is selected any more when the result is read.
    ASSERT_EQ(S_OK, tables::insert(2, 2));
    const objtable::TableGraphic *table = tables::selected().front();
    // The last border is the right edge of the table. Narrower columns move it to the left, so it
    // has to be smaller afterwards.
    const int before = table->columnBorders().back();
    window->headerBar()->setCurrentTab(QStringLiteral("CT_TableTool"));
    // Narrow enough that the group for the cell size folds into a single button. If it didn't, no
    // button would have the group as its direct parent and the assertion on opener would stop the
    // test.
    window->resize(900, 700);
    KxApplication::ForceIdle();
    settle();
    KToolButton *opener = nullptr;
    for (auto *button : window->headerBar()->findChildren<KToolButton *>()) {
        const auto *group = qobject_cast<KRbGroup *>(button->parentWidget());
        if (button->isVisible() && group && group->command()->commandName() == QLatin1String("RB_CellSize"))
            opener = button;
    }
    ASSERT_TRUE(opener);
    press(opener);
    ASSERT_TRUE(QApplication::activePopupWidget());
    QWidget *width = widgetOf("CellWidth");
    ASSERT_TRUE(width);
    press(width, { 8, width->height() / 2 });
    type(Qt::Key_A, Qt::ControlModifier);
    type(Qt::Key_2, {}, QStringLiteral("2"));
    // One press does two things: it closes the pop-up and it clears the selection on the slide.
    // The typed width must reach the table before the second happens, or there is nothing left to
    // apply it to.
    press(window->currentView(), { 3, 3 });
    EXPECT_TRUE(tables::selected().empty());
    EXPECT_GT(before, table->columnBorders().back());
}

// They were lost after a look at another document.
TEST_F(FrontTest, lettersGoOnWhereTheyWereTypedBefore)
{
    // Each entry leaves the text and comes back within one call. Afterwards nothing presses into
    // the text again, so the next letter arrives only if focus and caret were restored.
    const std::function<void()> ways[] = {
        [this] { pressTab(0), pressTab(1); },
        [this] { type(Qt::Key_N, Qt::ControlModifier), type(Qt::Key_W, Qt::ControlModifier); },
        [this] { press(window->headerBar()->fileButton()), type(Qt::Key_Escape); },
        [this] { zMessageBox(nullptr, QStringLiteral("?"), {}, BoxOk); },
        [this] { type(Qt::Key_F5), second->ExitSlideShow(); },
    };
    // Reads the first shape of the first slide anew at each call, so the result includes letters
    // typed since the last one.
    const auto title = [this] {
        drawing::AbstractShape *shape = second->coreDocument()->slides()->item(0)->getShapeTree()->childAt(0);
        return shape->textFrame()->ensureTextStream()->text();
    };
    // The first round types into the title without a press, the second into the notes after one.
    // Both go through the same list of ways.
    for (const bool inNotes : { false, true }) {
        if (inNotes)
            press(notes(), { 40, 8 });
        QString typed = QStringLiteral("x");
        letter();
        const auto words = [&] { return inNotes ? notesOf(second) : title(); };
        ASSERT_EQ(typed + '\r', words());
        for (const auto &leaveAndReturn : ways) {
            leaveAndReturn();
            settle();
            letter();
            // The expected text grows by one letter for each way, so a single loss also fails the
            // later ways of that round. After five ways it is "xxxxxx"; chopped(1) takes the
            // closing '\r' off before comparing. The pointer difference prints the index of the
            // way that failed.
            EXPECT_EQ(typed += 'x', words().chopped(1)) << &leaveAndReturn - ways << inNotes;
        }
    }
    // The second round left the caret in the notes, which this needs. There the keys have to
    // insert a tab character.
    type(Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_TRUE(notesOf(second).contains('\t')) << "it would go to the other document";
}

// They were lost, since the caret had stayed with the slide before.
TEST_F(FrontTest, notesOfANewSlideTakeWordsAtOnce)
{
    // The caret is put into the notes before the new slide exists, and no press follows. The
    // letter must therefore find its way to the notes of the slide at index 1.
    press(notes(), { 40, 8 });
    type(Qt::Key_M, Qt::ControlModifier);
    letter();
    ISlide *added = second->coreDocument()->slides()->item(1);
    ASSERT_TRUE(added);
    INotesPage *page = added->getNotesPage();
    zbase::tv_stdptr<IKShape> shape;
    ASSERT_TRUE(page && SUCCEEDED(page->getNotesTextShape(shape.put())));
    EXPECT_EQ(QStringLiteral("x\r"), shape->coreShape()->textFrame()->ensureTextStream()->text());
}

// With a caret, keys opened the menu of the whole shape.
TEST_F(FrontTest, theMenuKeyOpensWhatTheRightButtonDoes)
{
    QStringList entries;
    QPoint place;
    // Runs an action, then lists the object names of the entries in the menu that it opened, and
    // closes that menu so the next call starts without one. An empty list means that no menu came.
    // The menu's position goes into place and is overwritten by the next menu.
    const auto entriesAfter = [&](const std::function<void()> &asking) {
        entries.clear();
        asking();
        if (auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget())) {
            place = menu->pos();
            for (const QAction *action : menu->actions())
                entries.append(action->objectName());
            menu->close();
        }
        return entries;
    };
    const auto compare = [&](QWidget *pane, const QPoint &letter) {
        const QStringList expected = entriesAfter([&] { press(pane, letter, Qt::RightButton); });
        ASSERT_FALSE(expected.isEmpty());
        // Copied before the keys are tried, since these calls overwrite place. The distance below
        // is therefore that of the menu opened by Shift+F10; 20 pixels across and 30 down add up
        // to 50 and still pass.
        const QPoint pressed = place;
        EXPECT_EQ(expected, entriesAfter([&] { type(Qt::Key_Menu); }));
        EXPECT_EQ(expected, entriesAfter([&] { type(Qt::Key_F10, Qt::ShiftModifier); }));
        EXPECT_LT((place - pressed).manhattanLength(), 60) << "beside the caret";
    };
    // Gives a point on the caret itself, four pixels below its upper end, so that the right press
    // hits the line being edited and not its edge.
    const auto caret = [](KxVynView *view) {
        int32_t left = 0, top = 0;
        view->coreView()->GetCoreCaret()->get_Left(&left);
        view->coreView()->GetCoreCaret()->get_Top(&top);
        return QPoint(left, top + 4);
    };
    auto *editing = qobject_cast<KxVynView *>(window->currentView());
    ASSERT_TRUE(editing);
    press(editing);
    ASSERT_EQ(S_OK, tables::insert(2, 2));
    settle();
    letter();
    compare(editing, caret(editing)); // a cell
    // Leads from the cell to the title by keys alone. The letter after them starts the editing
    // there, so that caret() has a caret to measure.
    type(Qt::Key_Escape), type(Qt::Key_Escape), type(Qt::Key_Tab);
    letter();
    compare(editing, caret(editing)); // a title
    press(notes(), { 40, 8 });
    letter();
    compare(notes(), caret(notes()));
    QLineEdit field; // any other widget
    field.show();
    field.activateWindow();
    field.setFocus();
    settle();
    // The field is a window of its own, and its menu may come later than the keys. The loop lets
    // events run until a pop-up is there, for five seconds at most, and the empty list fails the
    // test otherwise.
    const auto askThere = [&] {
        type(Qt::Key_F10, Qt::ShiftModifier);
        QElapsedTimer since;
        for (since.start(); !QApplication::activePopupWidget() && since.elapsed() < 5000;)
            settle();
    };
    EXPECT_FALSE(entriesAfter(askThere).isEmpty());
}

// The card of a comment had closed, and the letters were lost.
TEST_F(FrontTest, commentsGoOnAfterALookAtAnotherDocument)
{
    KCommentHandler *shown = dynamic_cast<VynAbstractDocumentControl *>(front()->GetPaneByKind(SlideView)->GetDocumentControl())->comments();
    zbase::tv_stdptr<IComment> comment;
    // The comment is added and opened by calls, so only its card and the letters depend on the
    // focus. The first letter is typed before the document changes.
    ASSERT_EQ(S_OK, shown->add({ 25, 25 }, comment.put()));
    shown->edit(comment.get());
    settle();
    letter();
    pressTab(0);
    ASSERT_EQ(first, front()->GetPresentation());
    EXPECT_FALSE(QApplication::activePopupWidget());
    pressTab(1);
    QElapsedTimer time;
    // The card comes back some time after the tab was pressed, so the loop waits for it. The
    // second letter would go elsewhere if it were typed earlier.
    for (time.start(); !QApplication::activePopupWidget() && time.elapsed() < 5000;)
        settle();
    letter();
    ASSERT_TRUE(QApplication::activePopupWidget());
    // The text is read only once the card has closed, when both letters must have reached the
    // comment.
    QApplication::activePopupWidget()->close();
    EXPECT_EQ("xx", toQString(comment->GetText()));
}

// Its buttons have letters, too: "Slide Show" filled the title with a colour.
TEST_F(FrontTest, lettersOfTheRibbonCountBesideAnOpenPane)
{
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneFormat);
    letter();
    KxApplication::ForceIdle();
    settle();
    // The pane was opened after a mouse press, so the keys must still be with the slide. Without
    // this the checks below would say nothing about letters that jump into the pane.
    ASSERT_FALSE(window->taskpaneContainer()->isAncestorOf(QApplication::focusWidget()));
    // Taken after the letter, which is a change itself. From here on the count must stay the same,
    // or an Alt letter has altered the document.
    const int changes = second->changeCount();
    type(Qt::Key_P, Qt::AltModifier); // no tab's letter
    EXPECT_FALSE(window->taskpaneContainer()->isAncestorOf(QApplication::focusWidget()));
    type(Qt::Key_S, Qt::AltModifier);
    EXPECT_EQ(changes, second->changeCount());
    EXPECT_EQ("CT_SlideShow", window->headerBar()->tabCommand(window->headerBar()->subTabBar()->currentIndex())->commandName());
}

// What people open by keys they use by keys. Who works with the mouse goes on with the shape.
TEST_F(FrontTest, aPaneOpenedByKeysGetsThem)
{
    // Both calls to activateItem() are the same; only the input before them differs. After a mouse
    // press the focus stays outside the pane, and after a key it moves in.
    const auto hasKeys = [this] { return window->taskpaneContainer()->isAncestorOf(QApplication::focusWidget()); };
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneFormat);
    EXPECT_FALSE(hasKeys());
    type(Qt::Key_Tab);
    window->taskpaneContainer()->activateItem(PaneFormat);
    EXPECT_TRUE(hasKeys());
}

// On the slide the next press of Space would replace the text of what is selected there.
TEST_F(FrontTest, aButtonThatIsSwitchedOffLeavesTheKeysInTheRibbon)
{
    type(Qt::Key_X, {}, QStringLiteral("x"));
    QAbstractButton *button = nullptr;
    // Keeps the last button that is visible, enabled and reachable by Tab. Any such button serves,
    // as long as it can have the focus.
    for (auto *one : window->headerBar()->findChildren<QAbstractButton *>())
        button = one->isVisible() && one->isEnabled() && (one->focusPolicy() & Qt::TabFocus) ? one : button;
    ASSERT_TRUE(button);
    button->setFocus(Qt::TabFocusReason);
    // Qt takes the focus from a widget that is disabled and looks for another one. That one has to
    // be in the ribbon as well.
    button->setEnabled(false);
    EXPECT_TRUE(window->headerBar()->isAncestorOf(QApplication::focusWidget()));
    // The button belongs to the ribbon and not to the test, so its state is put back.
    button->setEnabled(true);
}

// Starts at the slide and goes one step with moveFocus(1). That the pane has its own dock is
// checked too, since a pane inside the shared container would pass without proving anything.
TEST_F(FrontTest, keysReachPanesInDocksOfTheirOwn)
{
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    window->currentView()->setFocus();
    window->moveFocus(1);
    EXPECT_TRUE(window->taskpaneContainer()->getItem(PaneObjectSelect)->command()->hasOwnDock());
    EXPECT_TRUE(qobject_cast<QListWidget *>(QApplication::focusWidget()));
}

// Enter and Escape went to the list there, and no shape came.
TEST_F(FrontTest, aToolTakesTheKeysFromPanes)
{
    press(window->currentView());
    window->taskpaneContainer()->activateItem(PaneObjectSelect);
    const auto *shapes = second->coreDocument()->slides()->item(0)->getShapeTree();
    const int before = shapes->childCount();
    // The first round ends the tool with Escape and adds nothing, so the count taken before the
    // loop still holds for the second. There Return draws one shape: before + draws counts false
    // as 0 and true as 1.
    for (const bool draws : { false, true }) {
        window->currentView()->setFocus();
        // Moves the focus into the pane, which the next line asserts. Only then does it mean
        // something that the tool brings the focus back to the slide.
        window->moveFocus(1);
        ASSERT_NE(QApplication::focusWidget(), window->currentView());
        window->commands()->findCommand(QStringLiteral("InsertTextboxVertical"))->trigger();
        settle();
        EXPECT_EQ(QApplication::focusWidget(), window->currentView());
        type(draws ? Qt::Key_Return : Qt::Key_Escape);
        EXPECT_EQ(before + draws, shapes->childCount());
    }
}

// They went on into the list of recent files, where nobody saw them.
TEST_F(FrontTest, arrowsStayAmongTheCommandsOfTheFileMenu)
{
    press(window->headerBar()->fileButton());
    // Returns the words of the button that has the focus after the key, or nothing if the focus
    // went to another kind of widget. Leaving the commands thus shows as an empty text.
    const auto after = [this](int key) {
        type(key);
        const auto *row = qobject_cast<KToolButton *>(QApplication::focusWidget());
        return row ? row->text() : QString();
    };
    // Home runs before End, so the focus ends on the last command. Down then has to wrap round to
    // the first, and Up from there to the last again.
    const QString first = after(Qt::Key_Home), last = after(Qt::Key_End);
    EXPECT_FALSE(first.isEmpty() || last.isEmpty() || first == last);
    EXPECT_EQ(first, after(Qt::Key_Down));
    EXPECT_EQ(last, after(Qt::Key_Up));
    type(Qt::Key_Escape);
}

// Two fingers on a touchpad changed sizes and times of slides on their way.
TEST_F(FrontTest, fieldsTakeTheWheelOnlyFromWhoWorksInThem)
{
    QSpinBox number(window);
    QComboBox list(window);
    list.addItems({ "one", "two", "three" });
    const auto scroll = [](QWidget *field) {
        // A delta of -120 is one notch towards the user. Without the focus neither field may
        // change; with it, the number goes from 5 to 4 and the list from its entry 0 to 1.
        QWheelEvent notch(field->rect().center(), field->mapToGlobal(field->rect().center()), {}, { 0, -120 }, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(field, &notch);
    };
    number.setValue(5);
    for (const bool isUsed : { false, true }) {
        for (QWidget *field : { static_cast<QWidget *>(&number), static_cast<QWidget *>(&list) }) {
            field->show();
            if (isUsed)
                field->setFocus();
            scroll(field);
        }
        EXPECT_EQ(isUsed ? 4 : 5, number.value());
        EXPECT_EQ(isUsed ? 1 : 0, list.currentIndex());
    }
}

// Delete took slides that nobody saw.
TEST_F(FrontTest, keysDontLeadBehindTheFileMenu)
{
    press(window->headerBar()->fileButton());
    settle();
    const QWidget *menu = window->findChild<KxFileMenuWidget *>();
    ASSERT_TRUE(menu && menu->isVisible());
    // Each number holds a key and its modifiers together, which the mask takes apart again for
    // type(). Three presses in a row also catch a way out that opens only at the second or third
    // step.
    for (const int keys : std::initializer_list<int> { Qt::SHIFT | Qt::Key_F6, Qt::Key_F6, Qt::CTRL | Qt::SHIFT | Qt::Key_Tab, Qt::CTRL | Qt::Key_F1, Qt::Key_Delete }) {
        for (int i = 0; i < 3; ++i)
            type(keys & ~Qt::KeyboardModifierMask, Qt::KeyboardModifiers(keys & Qt::KeyboardModifierMask));
        EXPECT_TRUE(menu->isAncestorOf(QApplication::focusWidget())) << QKeySequence(keys).toString().toStdString();
    }
    type(Qt::Key_Escape);
    EXPECT_FALSE(menu->isVisible());
}

TEST_F(FrontTest, arrowsInTheFileMenuFindNothingWhereAllIsGrey)
{
    press(window->headerBar()->fileButton());
    const QList<KToolButton *> entries = window->findChild<KxFileMenuWidget *>()->findChildren<KToolButton *>();
    for (KToolButton *entry : entries)
        entry->setEnabled(false);
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Home, Qt::NoModifier);
    // A disabled button can't hold the focus, so the key is sent straight to each entry. No
    // expectation follows: the test shows that the search for an entry ends when none can take the
    // focus.
    for (KToolButton *entry : entries)
        QCoreApplication::sendEvent(entry, &down);
    type(Qt::Key_Escape);
}

// Text goes on being edited while people use the ribbon. In another pane, or another window, the caret isn't seen.
TEST_F(FrontTest, onlyAnotherPaneHidesTheCaret)
{
    // Starts the editing of text, which gives the slide its caret. The view is remembered, because
    // front() means another window once the first tab is pressed.
    type(Qt::Key_X, {}, QStringLiteral("x"));
    IKView *slide = front()->GetPaneByKind(SlideView);
    const auto isSeen = [slide] { return isCaretSeen(slide); };
    ASSERT_TRUE(isSeen());
    KxApplication::ForceIdle();
    settle();
    QComboBox *font = nullptr;
    // Takes the first box that is visible and enabled. Once font is set, the later ones leave it
    // alone.
    for (QComboBox *box : window->headerBar()->findChildren<QComboBox *>())
        font = font || !box->isVisible() || !box->isEnabled() ? font : box;
    ASSERT_TRUE(font);
    press(font, { 8, font->height() / 2 });
    type(Qt::Key_Escape);
    EXPECT_TRUE(isSeen());
    pressTab(0);
    EXPECT_FALSE(isSeen());
    pressTab(1);
    EXPECT_TRUE(isSeen());
    front()->GetPaneByKind(NotesView)->ActivatePane();
    EXPECT_FALSE(isSeen());
}

// It stayed there, and the letters typed at it were lost.
TEST_F(FrontTest, notesOfAWindowBesideLeaveNoCaretInThisOne)
{
    // Opens a second window of the same presentation. Both are tiled, so that the notes of the one
    // beside can be pressed while this one stays in sight.
    ASSERT_EQ(S_OK, second->NewWindow(nullptr));
    settle();
    window->getMdiArea()->vertTileSubWindows(true);
    settle();
    IKView *slide = front()->GetPaneByKind(SlideView);
    const QMdiSubWindow *here = window->getMdiArea()->currentSubWindow();
    for (const QMdiSubWindow *frame : window->getMdiArea()->subWindowList()) {
        // Looks for the frame that isn't the current one but shows the same document. The other
        // document may have a frame here, too, and its notes would test something else.
        if (frame != here && qobject_cast<KxSubWindow *>(frame->widget())->coreWindow()->GetPresentation() == second)
            press(notesIn(frame));
    }
    ASSERT_NE(here, window->getMdiArea()->currentSubWindow());
    EXPECT_FALSE(isCaretSeen(slide));
    EXPECT_TRUE(isCaretSeen(front()->GetPaneByKind(NotesView)));
    KVDocumentWindow *const now = front();
    // From here the test looks at the window that people just left. Activating a pane in it by a
    // call may neither bring that window to the front nor show a caret there.
    IKView *behind = static_cast<KVDocumentWindow *>(slide->GetWindow())->GetPaneByKind(NotesView);
    behind->ActivatePane();
    EXPECT_EQ(now, front());
    EXPECT_FALSE(isCaretSeen(behind)) << "people don't work there yet";
}
