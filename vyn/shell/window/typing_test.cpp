// What people type goes to what they began it for, and nothing moves below a hand that only clicks.
#include "core/app/command/command_widgets.h"
#include "core/app/command/commands.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/gallery/preview.h"
#include "core/app/popup/show_menu.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape_face.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/share_info.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/shell/window/front_for_tests.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/guides/guide_lines.h"
#include "vyn/view/painting/comment_markers.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QDialog>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QEventLoop>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QTextEdit>
#include <QThread>
#include <QTimer>
#include <QUrl>
#include <QWheelEvent>

#include <qpa/qwindowsysteminterface.h>

// Works on the first slide of the second deck: add() makes shapes there, placeOf() finds them on
// the widget, and the press and zoom helpers build on that. A test that goes to another slide or
// deck has to come back before it asks placeOf() for one of these shapes.
struct TypingTest : FrontTest {
    VynShapeTree *shapes() const { return second->coreDocument()->slides()->item(0)->getShapeTree(); }
    /// Points of the slide.
    drawing::AbstractShape *add(const QRectF &place, const QString &text = {}, drawing::PresetShapeType type = drawing::ShapeRect)
    {
        // All of a new shape, its place, size and text, is one step of the second deck. Tests
        // count on that: a single Ctrl+Z takes the whole shape away again.
        KTransToolGuard step(&second->undo(), u"add");
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(shapes()->createDynamicShapeFactory());
        drawing::AbstractShape *shape = text.isEmpty() ? factory->createNormalShape(type, true) : factory->createTextBox(type, true, false);
        // Callers give points and the model keeps EMU, 12700 to a point: a left edge of 100
        // becomes 1270000.
        shape->setOffset(place.topLeft() * EmuPerPoint);
        shape->setExtents(place.size() * EmuPerPoint);
        if (!text.isEmpty())
            setShapeText(shape, text);
        step.done = true;
        return shape;
    }
    IKView *pane() const { return front()->GetPaneByKind(SlideView); }
    /// On the view's widget; within the shape's box, as parts of it.
    QPoint placeOf(drawing::AbstractShape *shape, const QPointF &within = { 0.5, 0.5 }) const
    {
        // Asks the shape tree that the slide pane shows now, so the shape has to be on that slide.
        // The result holds only for the present zoom and scroll position and must be asked for
        // again after either changes.
        const drawing::ShapeVisual *visual = static_cast<IKVynView *>(pane())->GetShownShapeTreeControl()->visualOf(shape);
        const QRectF box = visual->calcTransFromCurrent2Device().mapRect(visual->rect());
        return QPointF(box.x() + box.width() * within.x(), box.y() + box.height() * within.y()).toPoint();
    }
    void pressShape(drawing::AbstractShape *shape, const QPointF &within = { 0.5, 0.5 }, int milliseconds = 0)
    {
        // The default hits the middle of the box. With { 0.5, 0 } the press lands on the middle of
        // the upper edge, which chooses the shape instead of its text.
        press(window->currentView(), placeOf(shape, within), Qt::LeftButton, milliseconds);
    }
    void zoomTo(drawing::AbstractShape *shape, int percent)
    {
        // The press comes before the zoom because it needs the shape in view, and a high zoom may
        // already have moved it out. Tests go back to 60 percent before they zoom to another
        // shape.
        pressShape(shape);
        pane()->GetViewportService()->SetZoomValue(percent, 1);
        settle();
    }
    QRect seenArea() const
    {
        QRect area;
        pane()->GetViewportService()->GetViewRect(&area);
        return area;
    }
    /// Of texts of 18 points.
    KCommandComboBox *listOfSizes()
    {
        // The boxes are told apart by what they show, so idle work and waiting events have to be
        // done first, or they would still show the state before the last press.
        KxApplication::ForceIdle();
        settle();
        KCommandComboBox *sizes = nullptr;
        // The last visible and enabled box that shows 18 wins. None leaves null, which callers
        // check before they press it.
        for (auto *box : window->headerBar()->findChildren<KCommandComboBox *>())
            sizes = box->isVisible() && box->isEnabled() && box->currentText() == "18" ? box : sizes;
        return sizes;
    }
    static drawing::TextSelection *caret()
    {
        // Null when no text is being edited, so a test can tell a chosen shape from a text with a
        // caret.
        const drawing::TextFrameControl *text = selection::editedText();
        return text ? text->getTextSelection(false) : nullptr;
    }
};

// Several slides were selected: the list went to the last of them while the button was down, and the words came on another slide.
TEST_F(TypingTest, aClickIntoTheOutlineWritesWhereItWas)
{
    constexpr int Slides = 60;
    // Adds slides until index 59 is there, which gives the 60 that the list needs to be longer
    // than its view.
    while (second->coreDocument()->slides()->item(Slides - 1) == nullptr)
        ASSERT_EQ(S_OK, runCommand(CommandCall::here(CmdNewSlide)));
    front()->GetPaneByKind(ThumbnailsView)->ActivatePane();
    // The first call passes false and the later ones true: slides 2 to 59 are selected together,
    // 58 of them, and the last one is far from where the click will go.
    for (int slide = 2; slide < Slides; ++slide)
        front()->selection()->SelectSlide(second->coreDocument()->slides()->item(slide), slide > 2);
    settle();
    KxVynView *list = nullptr;
    for (KxVynView *one : window->findChildren<KxVynView *>()) {
        // A page of a QTabWidget sits in its inner stack: from the view the parents are the page,
        // the stack and the tab widget. That is also why the parent of the view is what
        // setCurrentWidget() gets.
        auto *tabs = one->paneKind() == OutlineView ? qobject_cast<QTabWidget *>(one->parentWidget()->parentWidget()->parentWidget()) : nullptr;
        if (tabs && tabs->isVisible())
            tabs->setCurrentWidget((list = one)->parentWidget());
    }
    ASSERT_TRUE(list);
    settle();
    auto *control = static_cast<VynOutlineDocumentControl *>(list->coreView()->GetDocumentControl());
    VynOutlineVisual *text = control->textVisual();
    KVynOutlineTextStream *stream = control->textFrame()->outline();
    int begin = 0, end = 0, clicked = -1;
    QPoint at;
    // Looks for the first slide whose line lies at least 20 pixels inside the upper and lower
    // edge. The point starts at 0, 0, which is outside of that area, so the loop runs at least
    // once and begins with slide 0.
    while (!list->rect().adjusted(0, 20, 0, -20).contains(at)) {
        ASSERT_TRUE(stream->slideTextRange(++clicked, &begin, &end));
        // The caret's place is relative to the laid out text, so the text's own offset is added
        // before the way to the device. The 30 pixels put the press into the line and not on its
        // very beginning.
        const QRectF line = text->viewHit()->upToDateCache()->caret(begin).translated(0, text->getTextRenderOffset().y());
        at = text->calcTransFromCurrent2Device().map(line.center()).toPoint() + QPoint(30, 0);
    }
    // The button stays down for 200 milliseconds, which gives a list that wants to scroll the time
    // to do it before the release.
    press(list, at, Qt::LeftButton, 200);
    letter();
    // The letter has made the stream longer, so the range is read anew. The slide that was pressed
    // has to begin with it.
    ASSERT_TRUE(stream->slideTextRange(clicked, &begin, &end));
    EXPECT_EQ(stream->text().mid(begin, 1), "x") << stream->text().toStdString();
}

// The view went to where the text begins while the button was down, and all letters on the way were marked.
TEST_F(TypingTest, aPressIntoATextOnlySetsTheCaret)
{
    // Places are in points, and the pressed place is a share of the box. In the first case that is
    // 250 + 0.5 * 500 = 500 across and 240 + 0.5 * 30 = 255 down.
    const struct {
        const char *name;
        QRectF place;
        QString text;
        QPointF pressed;
    } cases[] = {
        { "begins at the left of the view", { 250, 240, 500, 30 }, "one two three four five six seven eight nine ten eleven", { 0.5, 0.5 } },
        { "begins above it", { 300, 20, 200, 400 }, QString("line\r").repeated(16), { 0.2, 0.9 } },
        { "goes on far below the slide", { 300, 400, 200, 1200 }, QString("line\r").repeated(55), { 0.2, 0.05 } },
    };
    for (const auto &c : cases) {
        const QPointF pressed(c.place.x() + c.pressed.x() * c.place.width(), c.place.y() + c.pressed.y() * c.place.height());
        // The small square stands 30 points right of and 20 below the place to press. Zooming to
        // it brings that place into view without a click into the text, which would set a caret
        // too early.
        drawing::AbstractShape *text = add(c.place, c.text), *beside = add({ pressed + QPointF(30, 20), QSizeF(20, 20) });
        zoomTo(beside, 250);
        const QPoint at = placeOf(text, c.pressed);
        // The place has to be well inside the view at this zoom, or the press would not reach the
        // text and the case would prove nothing.
        ASSERT_TRUE(window->currentView()->rect().adjusted(20, 20, -20, -20).contains(at)) << c.name;
        const QRect before = seenArea();
        press(window->currentView(), at, Qt::LeftButton, 400);
        // The same area before and after a press of 400 milliseconds means that the view did not
        // move. An empty range means that no letters were marked on the way.
        EXPECT_EQ(before, seenArea()) << c.name;
        ASSERT_TRUE(caret()) << c.name;
        EXPECT_EQ(0, caret()->range().length) << c.name;
        // At 250 percent the next square could be out of view, and zoomTo() has to press it first.
        pane()->GetViewportService()->SetZoomValue(60, 1);
    }
}

// Moving the caret, typing and taking back bring the view to the place concerned. Scrolling away,
// or Ctrl on its own, leaves the view where people put it. The second half asks the same of a
// shape that was moved.
TEST_F(TypingTest, theViewGoesToWhereKeysLead)
{
    drawing::AbstractShape *text = add({ 100, 50, 300, 400 }, QString("line\r").repeated(18)), *beside = add({ 400, 60, 40, 40 });
    zoomTo(beside, 200);
    pressShape(text, { 0.5, 0.1 });
    ASSERT_TRUE(caret());
    const auto isCaretInView = [&] {
        // The caret's rectangle and the view's area are in the same coordinates. Only the middle
        // of the caret has to be seen, so one that is cut off at an edge still counts.
        const QRectF place = selection::editedText()->getTextEditFilter()->existingHelper()->caretRect();
        QRect seen;
        selection::editedText()->getViewPortService()->GetViewRect(&seen);
        return seen.contains(place.center().toPoint());
    };
    for (const int key : { Qt::Key_End, Qt::Key_Home }) {
        type(key, Qt::ControlModifier);
        EXPECT_TRUE(isCaretInView()) << key;
    }
    type(Qt::Key_End, Qt::ControlModifier);
    // Kept to compare with later: the letter typed after scrolling away has to bring back the same
    // height.
    const QRect end = seenArea();
    pane()->GetViewportService()->ScrollToRect({ 0, 0, 10, 10 });
    wait(50);
    EXPECT_FALSE(isCaretInView()) << "people look at something else";
    type(Qt::Key_Control);
    EXPECT_FALSE(isCaretInView());
    letter();
    // Only the height is compared, since the letter moves the caret sideways and the view may
    // follow it a little.
    EXPECT_EQ(end.center().y(), seenArea().center().y());
    pane()->GetViewportService()->ScrollToRect({ 0, 0, 10, 10 });
    wait(50);
    // Without this the check after Undo would pass even if Undo left the view alone.
    ASSERT_FALSE(isCaretInView());
    const QString before = shapeText(text);
    runCommand(CommandCall::here(CmdUndo));
    settle();
    // Shows that Undo reached this text, so that the view moved for a step that was really taken
    // back.
    EXPECT_NE(before, shapeText(text));
    EXPECT_TRUE(isCaretInView()) << "people see what they take back";

    const auto isShapeInView = [&] { return window->currentView()->rect().contains(placeOf(beside, { 0.5, 0.5 })); };
    pane()->GetViewportService()->SetZoomValue(60, 1);
    zoomTo(beside, 400);
    // The arrow moves the chosen square, which gives Undo a step that belongs to a shape and not
    // to a text.
    type(Qt::Key_Right);
    // Far to the right and below, so that at 400 percent the square is out of view before Undo.
    pane()->GetViewportService()->ScrollToRect({ 18000, 10000, 10, 10 });
    wait(50);
    ASSERT_FALSE(isShapeInView());
    runCommand(CommandCall::here(CmdUndo));
    settle();
    EXPECT_TRUE(isShapeInView());
}

// No Return follows the number. Leaving the field by any of the four ways has to apply it, and to
// the square, although by then another shape, slide or deck may be the current one.
TEST_F(TypingTest, aTypedSizeIsForTheShapeThatWasChosen)
{
    drawing::AbstractShape *square = add({ 100, 100, 100, 100 }), *circle = add({ 400, 100, 100, 100 }, {}, drawing::ShapeEllipse);
    ISlides *slides = second->coreDocument()->slides();
    {
        // The wheel needs a second slide to go to, and inserting it is a step of its own.
        KTransToolGuard step(&second->undo(), u"add");
        step.done = insertSlide(second->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put()) == S_OK;
    }
    const QVector<std::function<void()>> next = {
        [&] { pressShape(circle); },
        [&] { press(window->currentView(), { 5, 5 }); },
        [&] { pressTab(0); },
        [&] { // the wheel takes no keys
            QWidget *view = window->currentView();
            const QPointF place = view->rect().center();
            // A turn of -120 is one notch down. The loop stops as soon as the first slide is no
            // longer the current one, and gives up after ten notches, so a view that never moves
            // on fails the check below instead of hanging.
            for (int notch = 0; notch < 10 && selection::slide().get() == slides->item(0); ++notch) {
                QWheelEvent turn(place, view->mapToGlobal(place.toPoint()), {}, { 0, -120 }, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
                QCoreApplication::sendEvent(view, &turn);
            }
            EXPECT_EQ(slides->item(1), selection::slide().get());
        },
    };
    for (int i = 0; i < next.size(); ++i) {
        // The round before may have left the other deck in front, or the second slide in view. The
        // test has to be back at the square before it can press it.
        pressTab(1);
        pressShape(square);
        wait(20);
        // The width field is looked up after the change of tab, as it has to be there for a shape
        // that is chosen now.
        window->headerBar()->setCurrentTab(QStringLiteral("CT_ShapeTool"));
        QWidget *width = widgetOf("ShapeWidth");
        ASSERT_TRUE(width) << i;
        press(width, { 8, width->height() / 2 });
        // Marks the old width, so that the digits replace it and are not added to it.
        type(Qt::Key_A, Qt::ControlModifier);
        type(QString::number(i + 5));
        next[i]();
        // The rounds type 5, 6, 7 and 8 centimetres, so no round can pass with the number of the
        // one before. The square starts at 100 points, about 3.53 centimetres. The tolerance
        // allows for rounding.
        EXPECT_NEAR(i + 5, square->extents().width() / EmuPerCentimeter, 0.01) << i;
        EXPECT_EQ(100 * EmuPerPoint, circle->extents().width()) << i;
    }
}

// They changed the diagram, but no step told so: the deck counted as saved.
TEST_F(TypingTest, wordsOfADiagramAreAStepOfItsOwnDeck)
{
    ASSERT_EQ(S_OK, diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")));
    ASSERT_EQ(S_OK, front()->runCommand(CmdSmartArtShowTextWin));
    settle();
    auto *words = qobject_cast<QTextEdit *>(QApplication::focusWidget());
    ASSERT_TRUE(words);
    // Counted after the diagram is there, so that only the typed words can add a step.
    const int steps = second->undo().GetUndoCount();
    // From here on the deck counts as saved, and only the words can change that.
    second->setSaved(true);
    type("Plan");
    // The other deck is there right after the typing and before the wait. Words that are taken
    // over later must still go to the deck they were typed for, and the new one must get no step.
    KVPresentation *opened = program->addPresentation(); // as add-ins do
    wait(500);
    // Four letters make one step, and a single Undo brings the count back to what it was.
    EXPECT_EQ(steps + 1, second->undo().GetUndoCount());
    EXPECT_FALSE(second->isSaved());
    EXPECT_EQ(0, opened->undo().GetUndoCount());
    second->undo().Undo(0, 1);
    EXPECT_EQ(steps, second->undo().GetUndoCount());
}

// What is typed in a line, with ^ for a power, is built into an equation when people click beside
// it or leave with Escape or Tab. The building is a step of its own, so one Undo gives back the
// line as it was typed.
TEST_F(TypingTest, equationsAreBuiltWhenPeopleLeaveThem)
{
    const QVector<std::function<void()>> ways = {
        [&] { press(window->currentView(), { 5, 5 }); },
        [&] { type(Qt::Key_Escape); },
        [&] { type(Qt::Key_Tab), type(Qt::Key_Escape); },
    };
    for (int i = 0; i < ways.size(); ++i) {
        // Leaves whatever the last round still had chosen, so that the new equation gets a box of
        // its own.
        press(window->currentView(), { 5, 5 });
        ASSERT_EQ(S_OK, equations::insert({}));
        // New shapes go to the end of the tree, so the last child is the box that was just
        // inserted.
        drawing::AbstractShape *box = shapes()->childAt(shapes()->childCount() - 1);
        type("E=mc^2");
        // Taken after the typing: the one step more that is expected below is the building alone.
        const int steps = second->undo().GetUndoCount();
        ASSERT_TRUE(shapeText(box).contains('^')) << i;
        ways[i]();
        EXPECT_FALSE(shapeText(box).contains('^')) << i;
        EXPECT_EQ(steps + 1, second->undo().GetUndoCount()) << i;
        // The ^ that comes back shows that Undo took back the building and left the typed words.
        second->undo().Undo(0, 1);
        settle();
        EXPECT_TRUE(shapeText(box).contains('^')) << i;
    }
}

// It ended the program: all of the fraction went with its end, and the words were to come behind it.
TEST_F(TypingTest, theEndOfAFractionIsReplacedWithAllOfIt)
{
    press(window->currentView(), { 5, 5 });
    ASSERT_EQ(S_OK, equations::insert({}));
    drawing::AbstractShape *box = shapes()->childAt(shapes()->childCount() - 1);
    // The space behind a/b makes the fraction. Its text is kept as the one that the paste has to
    // give again.
    type("a/b ");
    const QString fraction = shapeText(box);
    type(Qt::Key_Left);
    // Left and Shift+Right mark what stands at the end of the fraction. Copying and pasting it
    // over itself must change nothing.
    type(Qt::Key_Right, Qt::ShiftModifier);
    type(Qt::Key_C, Qt::ControlModifier);
    type(Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(fraction, shapeText(box));
    type("x");
    EXPECT_EQ(fraction + " x", shapeText(box)) << "the caret stands behind it";
}

// It stayed in people's hand, without a button that says so, and each click left a dot.
TEST_F(TypingTest, aPenStaysOnItsTab)
{
    // The tools are kept for the whole program, so the same object can be asked before and after
    // the change of tab.
    const auto *pen = KVApplication::getInstance()->getGlobalFilterMgr()->getShareInfo(ShareDrawInk);
    window->headerBar()->setCurrentTab(QStringLiteral("CT_Review"));
    KxApplication::ForceIdle();
    settle();
    ASSERT_EQ(S_OK, front()->runCommand(CmdInkDrawRibbonEnter));
    ASSERT_TRUE(pen->isActive());
    const int count = shapes()->childCount();
    // A click without a way must add no shape and must leave the pen active. Otherwise the change
    // of tab below would have nothing left to put down.
    press(window->currentView());
    EXPECT_EQ(count, shapes()->childCount());
    EXPECT_TRUE(pen->isActive());
    window->headerBar()->setCurrentTab(QStringLiteral("CT_Home"));
    settle();
    EXPECT_FALSE(pen->isActive());
}

// Nobody looked there: people write beside a diagram, and commands went to the other window.
TEST_F(TypingTest, whatClosesElsewhereBringsNothing)
{
    makeWidgetsForMainWindows();
    program->addPresentation();
    // Makes a second main window, so that the deck that closes later is in another one than the
    // diagram.
    program->application->moveToNewWindow(front());
    settle();
    KVPresentation *behind = program->addPresentation();
    settle();
    ASSERT_EQ(2, mainWindows().size());
    // Brings back the first main window. The diagram and the window of its words belong to the
    // document in front there.
    mainWindows().first()->activateWindow();
    settle();
    KVDocumentWindow *const here = front();
    ASSERT_EQ(S_OK, diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")));
    ASSERT_EQ(S_OK, here->runCommand(CmdSmartArtShowTextWin));
    settle();
    // Counts as saved, so closing it has no changes to ask about.
    behind->setSaved(true);
    behind->Close(VARIANT_FALSE);
    settle();
    // The document beside whose diagram people write has to stay the front one, although another
    // window has lost its document.
    EXPECT_EQ(here, front());
}

// Only the last one closed: the other kept the keys, and commands meant the document behind.
TEST_F(TypingTest, whatComesForwardClosesAllCards)
{
    makeWidgetsForMainWindows();
    program->addPresentation();
    program->application->moveToNewWindow(front());
    settle();
    KVDocumentWindow *const other = front();
    mainWindows().first()->activateWindow();
    settle();
    ASSERT_NE(other, front());
    for (int i = 0; i < 2; ++i) {
        // Fetched anew in each round, because the second round works in the deck that was added at
        // the end of the first.
        auto *view = qobject_cast<KxVynView *>(window->currentView());
        zbase::tv_stdptr<IComment> comment;
        ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
        activate(view);
        view->comments()->edit(comment.get());
        type(QStringLiteral("word"));
        ASSERT_TRUE(QApplication::activePopupWidget());
        // Another deck comes forward over the open card. The second round then opens a card there,
        // which gives two documents of this window with a card each.
        if (!i)
            program->addPresentation();
    }
    // A document of the other main window comes forward. No card may stay open, whichever of the
    // two was opened last.
    other->Activate();
    settle();
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ(other, front());
    EXPECT_EQ("", faults());
}

// It stood in a text of another slide than the one that was seen, and letters came to nothing.
TEST_F(TypingTest, scriptsSetTheCaretWherePeopleSeeIt)
{
    drawing::AbstractShape *box = add({ 100, 50, 300, 100 }, QStringLiteral("here"));
    // Adds a slide and goes to it, so the text that the script selects is on a slide that is not
    // in view.
    type(Qt::Key_M, Qt::ControlModifier);
    settle();
    zbase::tv_stdptr<vynoldapi::Shapes> all;
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    zbase::tv_stdptr<vynoldapi::TextFrame> frame;
    zbase::tv_stdptr<vynoldapi::TextRange> text;
    createShapes(second, shapes(), all.put());
    all->Item(KVariant(box->getName()), shape.put());
    ASSERT_TRUE(shape && SUCCEEDED(shape->get_TextFrame(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())));
    // Only the normal view can show the caret in this text. There Select() has to succeed and the
    // letter has to arrive. In the other three it has to fail and the letter must change nothing.
    for (const int view : { ViewType::Normal, ViewType::NotesPage, ViewType::SlideMaster, ViewType::SlideSorter }) {
        front()->put_ViewType(view);
        settle();
        // The keys go to the pane that belongs to the view, so that a letter that goes astray
        // would be noticed there.
        front()->GetPaneByKind(view == ViewType::Normal ? ThumbnailsView : view == ViewType::SlideSorter ? SorterView : view == ViewType::NotesPage ? NotesPageView : MasterView)->ActivatePane();
        const bool isSet = SUCCEEDED(text->Select());
        EXPECT_EQ(view == ViewType::Normal, isSet) << view;
        settle();
        // Read after the selection has settled, so that only the letter can make a difference.
        const int before = second->changeCount();
        type(QStringLiteral("X"));
        EXPECT_EQ(isSet, shapeText(box).contains('X')) << view;
        // Compares the whole deck and not just this box: a letter that landed in any other text
        // would count as a change, too.
        EXPECT_EQ(isSet, second->changeCount() != before) << view;
        // Puts the text back, so that an X from one view is not found in the next.
        setShapeText(box, QStringLiteral("here"));
    }
}

// The window of its words went below their menu, and the program with it.
TEST_F(TypingTest, aDiagramMayGoWhileTheMenuOfItsWordsIsOpen)
{
    ASSERT_EQ(S_OK, diagrams::insert(QStringLiteral("urn:vyn:diagram:steps")));
    ASSERT_EQ(S_OK, front()->runCommand(CmdSmartArtShowTextWin));
    settle();
    // Turns null when the window of the words is deleted, which is what the loop below waits for.
    // The plain pointer to its text field must not be used after that.
    const QPointer<QWidget> words = QApplication::activeWindow();
    auto *edit = words->findChild<QTextEdit *>();
    ASSERT_TRUE(edit);
    QContextMenuEvent menu(QContextMenuEvent::Mouse, { 5, 5 }, edit->mapToGlobal({ 5, 5 }));
    // A QTextEdit takes its context menu event at the viewport, while the place in it is given for
    // the display as well.
    QCoreApplication::sendEvent(edit->viewport(), &menu);
    ASSERT_TRUE(QApplication::activePopupWidget());
    // Takes back the insertion of the diagram while the menu is still open.
    second->Undo(1);
    // The window may go later than the diagram. The loop gives it up to 100 times 50 milliseconds,
    // 5 seconds, and stops as soon as it is gone.
    for (int i = 0; i < 100 && words; ++i) {
        QThread::msleep(50);
        settle();
    }
    EXPECT_FALSE(words);
    EXPECT_FALSE(QApplication::activePopupWidget());
}

// The click put the caret into the other window, and the letters went on in the one before.
TEST_F(TypingTest, aClickBesideACardTakesTheKeysAlong)
{
    makeWidgetsForMainWindows();
    window->resize(400, 600);
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    KxVynMainWindow *const other = qobject_cast<KxVynMainWindow *>(mainWindows().first());
    // The windows stand side by side, one from 0 to 399 and one from 400 to 799, so that neither
    // covers the place that is pressed in the other.
    window->setGeometry(0, 0, 400, 600);
    other->setGeometry(400, 0, 400, 600);
    settle();
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    view->comments()->edit(comment.get());
    type(QStringLiteral("word"));
    ASSERT_TRUE(QApplication::activePopupWidget());
    // A right click, while the card of the other window is still open. It has to shut the card,
    // put the caret into these notes and open their menu, which Escape then closes.
    press(notesIn(other->currentDocumentWindow()), { 40, 8 }, Qt::RightButton);
    type(Qt::Key_Escape); // its menu
    letter();
    // The letter has to be in the notes of the first deck, with the end of the paragraph behind
    // it.
    EXPECT_EQ("x\r", notesOf(first));
    EXPECT_EQ("", faults());
}

// It only closed the menu: letters went to the place before, and the first Backspace deleted the slide.
TEST_F(TypingTest, aClickBesideAMenuDoesWhatItIsFor)
{
    window->setGeometry(0, 0, 800, 600); // all of it on the display
    settle();
    drawing::AbstractShape *text = add({ 400, 300, 300, 100 }, QStringLiteral("here"));
    const auto all = panes();
    const auto thumbnails = std::find_if(all.begin(), all.end(), [](const KxVynView *view) { return view->paneKind() == ThumbnailsView; });
    ASSERT_NE(all.end(), thumbnails);
    const auto isMenuOpen = [] { return qobject_cast<QMenu *>(QApplication::activePopupWidget()) != nullptr; };

    press(*thumbnails, { 80, 40 }, Qt::RightButton);
    ASSERT_TRUE(isMenuOpen());
    // One click has to do both: shut the menu of the thumbnails and set the caret into the text,
    // near its right end.
    pressShape(text, { 0.9, 0.5 });
    ASSERT_FALSE(isMenuOpen());
    type(QStringLiteral("xy"));
    type(Qt::Key_Backspace);
    // Four letters of "here", two typed, one taken back: 5. The end of the paragraph is removed
    // before counting.
    EXPECT_EQ(5, shapeText(text).remove('\r').size()) << shapeText(text).toStdString();

    press(window->currentView(), placeOf(text), Qt::RightButton);
    // Turns null when this menu is deleted, which tells it from the one that the next right click
    // opens.
    const QPointer<QWidget> before = QApplication::activePopupWidget();
    press(notes(), { 40, 20 }, Qt::RightButton);
    EXPECT_FALSE(before);
    EXPECT_TRUE(isMenuOpen()) << "another one";
    // A click on a tab shuts the menu as well, and still changes to the other deck.
    pressTab(0);
    EXPECT_FALSE(isMenuOpen());
    EXPECT_EQ(first, front()->GetPresentation());
    EXPECT_EQ("", faults());

    auto *file = window->headerBar()->fileButton();
    file->setAllowClassicMenu(true);
    // The same press twice. The second one must not shut the menu and open it again at once, so
    // false is expected there.
    for (const bool opens : { true, false }) {
        press(file);
        EXPECT_EQ(opens, isMenuOpen()) << "a click on its button only closes it";
    }
}

// It left a shape of an inch there.
TEST_F(TypingTest, aClickThatShutsAMenuDrawsNothing)
{
    window->setGeometry(0, 0, 800, 600);
    settle();
    drawing::AbstractShape *shape = add({ 400, 300, 300, 100 });
    GlobalFilterMgr *tools = KVApplication::getInstance()->getGlobalFilterMgr();
    // Asked from the tools of the whole program and cast to the kind that knows which shape it
    // draws.
    auto *rectangle = dynamic_cast<ShapeCreateShareInfo *>(tools->getShareInfo(ShareCreateShape));
    press(window->currentView(), placeOf(shape), Qt::RightButton);
    ASSERT_TRUE(QApplication::activePopupWidget());
    rectangle->shapeType = drawing::ShapeRect;
    // The tool is made active while the menu is still open, so the next press meets both.
    rectangle->setActive();
    const int before = shapes()->childCount();
    press(window->currentView(), { 100, 100 });
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ(before, shapes()->childCount());
    EXPECT_TRUE(rectangle->isActive()) << "the tool stays";
    // The same place again, now without a menu. That a shape comes this time shows that the place
    // is fit for drawing and that the menu alone held back the first press.
    press(window->currentView(), { 100, 100 });
    EXPECT_EQ(before + 1, shapes()->childCount());
}

// Whoever began to draw on a guide moved it instead.
TEST_F(TypingTest, toolsDrawAcrossGuides)
{
    ASSERT_EQ(S_OK, runCommand(CommandCall::here(CmdNewHorizontalGuides))); // shows them
    KVynGuideLines *guides = KVynGuideLines::of(second->coreDocument());
    // Leaves a single guide, so index 0 below is surely this one.
    guides->SetGuides({ { false, 0.05 } });
    // The small square is centred 17 + 10 = 27 points down. That is on the guide if the slide is
    // 540 points high, as 0.05 * 540 = 27. The press goes 50 pixels to the right of it, on the
    // guide but on no shape.
    const QPoint beside = placeOf(add({ 470, 17, 20, 20 })) + QPoint(50, 0);
    std::vector<QPoint> way;
    // Ten places, each 10 pixels further right and 8 further down, so the way ends 90 and 72
    // pixels from where it began. It leads away from the guide, which would follow if it had been
    // taken.
    for (int i = 0; i < 10; ++i)
        way.push_back(beside + QPoint(10 * i, 8 * i));
    auto *rectangle = dynamic_cast<ShapeCreateShareInfo *>(KVApplication::getInstance()->getGlobalFilterMgr()->getShareInfo(ShareCreateShape));
    rectangle->shapeType = drawing::ShapeRect;
    rectangle->setActive();
    const int before = shapes()->childCount();
    drag(window->currentView(), way, 0);
    EXPECT_EQ(before + 1, shapes()->childCount());
    // Drawing one shape is not enough: the guide must also stand where it was.
    EXPECT_EQ(0.05, guides->guides()[0].position);
}

// They did nothing, and nothing said so.
TEST_F(TypingTest, keysOfCommandsWorkWhileAMenuIsOpen)
{
    window->setGeometry(0, 0, 800, 600);
    settle();
    drawing::AbstractShape *shape = add({ 400, 300, 300, 100 });
    const int before = shapes()->childCount();
    press(window->currentView(), placeOf(shape), Qt::RightButton);
    ASSERT_TRUE(QApplication::activePopupWidget());
    // Pressing Ctrl is only the beginning of a command, so it must leave the menu open.
    type(Qt::Key_Control, Qt::ControlModifier);
    EXPECT_TRUE(QApplication::activePopupWidget());
    // The text "\x1a" is the control character that comes with Ctrl+Z. The key has to shut the
    // menu and also do its work.
    type(Qt::Key_Z, Qt::ControlModifier, QStringLiteral("\x1a"));
    EXPECT_FALSE(QApplication::activePopupWidget());
    // The step that is taken back is the one of add(), so there is one shape less than before.
    EXPECT_EQ(before - 1, shapes()->childCount());
}

// "12" made "4212" of the size, and Ctrl+Z took nothing back.
TEST_F(TypingTest, aButtonBesideAFieldOfTheRibbonLeavesTheKeysToTheText)
{
    window->setGeometry(0, 0, 1200, 700);
    // The size box and the Bold button are both looked for on this tab, and only visible ones
    // count.
    window->headerBar()->setCurrentTab(QStringLiteral("CT_Home"));
    settle();
    drawing::AbstractShape *text = add({ 400, 300, 300, 100 }, QStringLiteral("here"));
    pressShape(text);
    KCommandComboBox *sizes = listOfSizes();
    QWidget *bold = nullptr;
    // Found by its command and not by its label. Hidden buttons for the same command are passed
    // over.
    for (auto *button : window->headerBar()->findChildren<KToolButton *>())
        bold = button->isVisible() && button->command() == window->commands()->findCommand("Bold") ? button : bold;
    ASSERT_TRUE(sizes && bold);
    // Five pixels from the right edge is the arrow, which opens the list. A press further left
    // would go into the field.
    press(sizes, { sizes->width() - 5, sizes->height() / 2 });
    ASSERT_TRUE(QApplication::activePopupWidget());
    // Pressed while the list is open. The list has to close and the ribbon has to give up the
    // keys, so that the next letter reaches the text.
    press(bold);
    EXPECT_FALSE(window->headerBar()->isAncestorOf(QApplication::focusWidget()));
    letter();
    EXPECT_TRUE(shapeText(text).contains('x')) << shapeText(text).toStdString();
}

// The box showed this text's size for all others from then on, and what was typed next went into it.
TEST_F(TypingTest, aKeyThatShutsAListIsForTheText)
{
    window->setGeometry(0, 0, 1200, 700);
    window->headerBar()->setCurrentTab(QStringLiteral("CT_Home"));
    settle();
    drawing::AbstractShape *text = add({ 400, 300, 300, 100 }, QStringLiteral("here"));
    pressShape(text);
    KCommandComboBox *sizes = listOfSizes();
    ASSERT_TRUE(sizes);
    press(sizes, { sizes->width() - 5, sizes->height() / 2 });
    ASSERT_TRUE(QApplication::activePopupWidget());
    // The size of this text, kept to see later that the box does not hold on to it.
    const QString size = sizes->currentText();
    type(Qt::Key_I, Qt::ControlModifier);
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_FALSE(window->headerBar()->isAncestorOf(QApplication::focusWidget()));
    // The first shape has a text of another size. A box that goes on following the selection shows
    // that size after idle work.
    pressShape(shapes()->childAt(0));
    KxApplication::ForceIdle();
    settle();
    EXPECT_NE(size, sizes->currentText());
}

// Lines that had run over the slide's edge stayed there until something else was painted.
TEST_F(TypingTest, nothingIsSeenOfATextThatWasDeleted)
{
    drawing::AbstractShape *title = shapes()->childAt(0);
    // Small enough that 14 lines, which run far over the edge of the title, are still in view.
    pane()->GetViewportService()->SetZoomValue(35, 1);
    {
        KTransToolGuard step(&second->undo(), u"text");
        setShapeText(title, QString("line\r").repeated(14));
        step.done = true;
    }
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    ASSERT_EQ(S_OK, selectShapes({ title }, true));
    settle();
    // Paints the long text once. Whatever could stay behind after the deletion has to be on the
    // view first.
    view->grab();
    type(Qt::Key_Delete);
    const QPixmap shown = view->grab();
    // Has the whole view painted anew. If the deletion had already cleared everything, this
    // picture is the same as the one before it.
    view->Invalidate(nullptr);
    settle();
    EXPECT_TRUE(shown.toImage() == view->grab().toImage());
}

// What waited while the program was busy came before the commands that had been pressed first.
TEST_F(TypingTest, keysWorkInTheirOrder)
{
    drawing::AbstractShape *text = add({ 100, 300, 300, 100 }, QStringLiteral("a"));
    pressShape(text);
    type(Qt::Key_End);
    type("x");
    // The text is "ax" here. Ctrl+Z has to make it "a" before the b is written, which gives "ab".
    qt_sendShortcutOverrideEvent(QApplication::focusWidget(), 0, Qt::Key_Z, Qt::ControlModifier);
    qt_handleKeyEvent(window->windowHandle(), QEvent::KeyPress, Qt::Key_B, {}, QStringLiteral("b"));
    settle();
    EXPECT_EQ("ab", shapeText(text).remove('\r').toStdString());
}

// The first "o" pressed "OK": nobody read why nothing was pasted, and the letters were gone.
TEST_F(TypingTest, aMessageLeavesLettersToTheText)
{
    drawing::AbstractShape *text = add({ 100, 50, 300, 100 }, QStringLiteral("a"));
    pressShape(text);
    type(Qt::Key_End);
    QStringList open;
    // Stands in for the fixture's type() in this test. The letters are put into the queue, as a
    // display would do it, for the window that has the keys at that moment, and are handled
    // together at the end.
    const auto type = [](const QString &text) {
        for (const QChar letter : text) {
            const int key = letter == '\r' ? int(Qt::Key_Return) : letter.toUpper().unicode();
            for (const QEvent::Type kind : { QEvent::KeyPress, QEvent::KeyRelease })
                QWindowSystemInterface::handleKeyEvent<QWindowSystemInterface::AsynchronousDelivery>(QGuiApplication::focusWindow(), kind, key, {}, letter);
        }
        QCoreApplication::processEvents();
    };
    // Runs while the message is open. The pointer to the box is guarded, because any of the keys
    // in between may close and delete it.
    const KDialogScript write = [&](QDialog *box) {
        const QPointer<QDialog> message(box);
        const auto note = [&](const QString &what) { open += message && message->isVisible() ? what : QStringLiteral("closed"); };
        // Early letters belong to the text, although some of them could also press a button of the
        // box.
        type(QStringLiteral("no y"));
        note(QStringLiteral("while they type"));
        wait(1500); // busy computers paint it late
        type(QStringLiteral("o"));
        note(QStringLiteral("later"));
        type(QStringLiteral("\r"));
        wait(150); // it is pressed for a moment
        note(QStringLiteral("answered too late"));
        // Closes the box if no key did, so that a failure ends the test instead of leaving it
        // waiting.
        if (message)
            message->reject();
    };
    prepareTestAnswers({ QVariant::fromValue(write) });
    zMessageBox(nullptr, QStringLiteral("This picture can't be read."), {}, BoxOk | BoxError);
    settle();
    // The box is still open after the early letters and just after the late o, and closed once
    // Return had its moment.
    EXPECT_EQ((QStringList { "while they type", "later", "closed" }), open);
    // Only the four early signs came into the text, "a" + "no y". The late o and the Return did
    // not.
    EXPECT_EQ("ano y", shapeText(text).remove('\r').toStdString());

    // Ctrl+W and N at once: habits answer what people asked for themselves.
    const KDialogScript answer = [&](QDialog *box) {
        const QPointer<QDialog> question(box);
        wait(50); // it gets the keys
        type(QStringLiteral("n"));
        wait(300);
        if (question)
            question->reject();
    };
    // This box is a question that people asked for themselves, so 50 milliseconds are enough
    // before it takes an answer.
    prepareTestAnswers({ QVariant::fromValue(answer) });
    const QStringList buttons { QStringLiteral("&Save"), QStringLiteral("Do&n't Save"), QStringLiteral("Cancel") };
    // The n has to press the second button, whose mark stands before that letter, and must not
    // come into the text.
    EXPECT_EQ(AnswerNo, zMessageBox(nullptr, QStringLiteral("Save?"), {}, BoxYesNoCancel | BoxQuestion, buttons));
    settle();
    EXPECT_EQ("ano y", shapeText(text).remove('\r').toStdString());
}

// Its area stayed blank, with the documents open that nobody saw.
TEST_F(TypingTest, aWindowShowsWhatStaysWhenATabIsDraggedToAnOlderOne)
{
    makeWidgetsForMainWindows();
    KxVynMainWindow *const older = window;
    ASSERT_EQ(S_OK, program->application->moveToNewWindow(front()));
    settle();
    // Goes into the new window as well, which then holds two documents: one to move and one to
    // stay.
    program->addPresentation();
    settle();
    KMainWindow *newer = nullptr;
    // Keeps the main window that is not the older one.
    for (KMainWindow *each : mainWindows())
        newer = each == older ? newer : each;
    ASSERT_TRUE(newer);
    ASSERT_EQ(2, newer->getMdiArea()->subWindowList().size());
    program->application->moveWindow(front(), dynamic_cast<IKVynMainWindow *>(older->coreMainWindow()));
    // Work that was put off can put off more, so the events are run several times before the area
    // is judged.
    for (int i = 0; i < 5; ++i)
        settle();
    KMdiArea *area = newer->getMdiArea();
    ASSERT_EQ(1, area->subWindowList().size());
    // An area whose updates are off paints nothing. The document that stayed must also be the
    // current one and fill the area.
    EXPECT_TRUE(area->updatesEnabled());
    EXPECT_TRUE(area->currentSubWindow());
    EXPECT_TRUE(area->subWindowList().first()->isMaximized());
}

// The question "Continue from the beginning?" gave the keys back to the window, and that shut the next comment.
TEST_F(TypingTest, aCardStaysWhenItsWindowComesBackFromAQuestion)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    // A plain window stands in for the question: it only has to take the activation away from the
    // main window and go again.
    QWidget question;
    question.show();
    QApplication::setActiveWindow(&question);
    view->comments()->edit(comment.get());
    ASSERT_TRUE(QApplication::activePopupWidget());
    question.hide();
    QApplication::setActiveWindow(nullptr);
    // Sent by hand, as a display would do it when the main window gets the keys back. The card has
    // to stay open through this.
    Q_EMIT qApp->focusWindowChanged(window->windowHandle());
    settle();
    ASSERT_TRUE(QApplication::activePopupWidget());
    EXPECT_TRUE(window->isActiveWindow());
    type(QStringLiteral("word"));
    closePopups();
    // Closing the card stores its text, so this shows that the letters went into the card and not
    // to the window behind it.
    EXPECT_EQ("word", toQString(comment->GetText()));
}

// They were for a text that had come with a design which was only tried, and went with that before they arrived.
TEST_F(TypingTest, lettersEndWhatIsOnlyTried)
{
    const int before = shapes()->childCount();
    KTransPreviewEx preview(nullptr);
    // The preview itself adds the text and selects it, so the letter would go into a shape that
    // exists only as long as the preview does.
    QObject::connect(&preview, &KTransPreview::doPreview, [this] { selectShapes({ add({ 400, 300, 300, 100 }, QStringLiteral("tried")) }, true); });
    preview.beginPreviewEx(QStringLiteral("try"), {});
    ASSERT_TRUE(preview.isInPreview());
    EXPECT_EQ(before + 1, shapes()->childCount());
    // The letter has to end the preview first. The count below shows that the tried shape has gone
    // with it.
    letter();
    EXPECT_FALSE(preview.isInPreview());
    EXPECT_EQ(before, shapes()->childCount());
}

// It came up again in the window behind, and had the keys.
TEST_F(TypingTest, aCardWaitsUntilPeopleComeBack)
{
    makeWidgetsForMainWindows();
    // Kept because the test needs this window again after another one has come forward.
    const QPointer<KxVynMainWindow> here = window;
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    view->comments()->edit(comment.get());
    type(QStringLiteral("word"));
    pressTab(0);
    settle();
    ASSERT_EQ(first, front()->GetPresentation());
    // Takes the first deck out into a window of its own. The old window then shows the deck with
    // the card again, but behind the new one.
    program->application->moveToNewWindow(front());
    // Stands in for the fixture's wait() here: five rounds of 20 milliseconds, each followed by
    // the waiting events, so that a card that comes up late is noticed.
    const auto wait = [this] {
        for (int i = 0; i < 5; ++i) {
            QThread::msleep(20);
            settle();
        }
    };
    wait();
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_EQ("", faults());
    // Only now may the card come up again, since people have come back to its window.
    here->activateWindow();
    wait();
    EXPECT_TRUE(QApplication::activePopupWidget());
}

// The first arrow took a size, the next one moved the shape, Return opened its text, and the letters that came then replaced it.
TEST_F(TypingTest, aListOfTheRibbonKeepsItsKeysUntilAnEntryIsTaken)
{
    drawing::AbstractShape *shape = add({ 100, 100, 200, 100 }, "Words");
    // The upper edge chooses the shape itself. Without a caret the arrows would move it if the
    // list let them through.
    pressShape(shape, { 0.5, 0 });
    KCommandComboBox *sizes = listOfSizes();
    ASSERT_TRUE(sizes);
    const QPointF place = shape->offset();
    press(sizes, { 8, sizes->height() / 2 });
    // Two arrows lead from 18 to 24, past 20. Neither of them may take an entry yet; only Return
    // does.
    type(Qt::Key_Down);
    type(Qt::Key_Down);
    type(Qt::Key_Return, {}, "\r");
    KxApplication::ForceIdle();
    settle();
    EXPECT_EQ("24", sizes->currentText());
    // An arrow that reached the slide would have moved the shape.
    EXPECT_EQ(place, shape->offset());
}

// It stayed empty: what came first stood there without the slide, in print, too.
TEST_F(TypingTest, theNotesPageBehindADeletedOneHasItsPlaceholders)
{
    type(Qt::Key_M, Qt::ControlModifier);
    ISlides *slides = second->coreDocument()->slides();
    front()->selection()->SelectSlide(slides->item(0), 0);
    // Going by way of the master view means that the notes page does not simply follow the normal
    // view.
    front()->put_ViewType(ViewType::SlideMaster);
    front()->put_ViewType(ViewType::NotesPage);
    settle();
    EXPECT_GE(slides->item(0)->getNotesPage()->getShapeTree()->childCount(), 2) << "whatever was shown before";
    {
        KTransToolGuard step(&second->undo(), u"delete");
        // The slide that was second is now at index 0, and its notes page comes into view without
        // having been shown before.
        slides->remove(slides->item(0));
        step.done = true;
    }
    settle();
    EXPECT_GE(slides->item(0)->getNotesPage()->getShapeTree()->childCount(), 2);
}

// Some methods never say that it ended: its step stayed open, and letters typed later were neither steps nor in backups.
TEST_F(TypingTest, whatIsBeingComposedEndsWhenAnotherDocumentComes)
{
    drawing::AbstractShape *text = add({ 100, 50, 300, 100 }, QStringLiteral("there"));
    KVDocumentWindow *const here = front();
    pressShape(text, { 0.1, 0.2 });
    // Begins a composition, which keeps one step of the deck open. That is why the depth is 1.
    method.add(QStringLiteral("\u306b"));
    ASSERT_EQ(1, second->undo().GetTransDepth());
    program->addPresentation();
    settle();
    // No step may stay open in the deck that was left. Otherwise what is typed there later would
    // have no end of its own.
    EXPECT_EQ(0, second->undo().GetTransDepth());
    // Goes to the new deck, which is still in front, and must not bring anything back in the
    // other.
    type(Qt::Key_Escape);
    here->Activate();
    settle();
    // The letter has to be counted as a change of its own after the return.
    const int changes = second->changeCount();
    type(QStringLiteral("b"));
    EXPECT_LT(changes, second->changeCount());
    EXPECT_TRUE(shapeText(text).contains(QStringLiteral("\u306b"))) << shapeText(text).toStdString();
}

// Nothing could be typed or added there any more.
TEST_F(TypingTest, whatIsBeingComposedEndsWhenAnotherViewComes)
{
    press(notes());
    method.add(QStringLiteral("\u306b"));
    ASSERT_EQ(1, second->undo().GetTransDepth());
    // The depth is checked without letting events run, so the composition has to end within this
    // call.
    front()->put_ViewType(ViewType::NotesPage);
    EXPECT_EQ(0, second->undo().GetTransDepth());
    // The sign that was being composed is kept in the notes and not thrown away.
    EXPECT_EQ(QStringLiteral("\u306b\r"), notesOf(second));
}

// The card that came up again took the keys, and letters typed after it were in no step.
TEST_F(TypingTest, whatIsBeingComposedEndsWhenACardComesUp)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    zbase::tv_stdptr<IComment> comment;
    ASSERT_EQ(S_OK, view->comments()->add({ 25, 25 }, comment.put()));
    // The comment has a text before its card opens, as one that comes up again would.
    view->comments()->setText(comment.get(), QStringLiteral("word"));
    press(notes());
    method.add(QStringLiteral("\u306b"));
    ASSERT_EQ(1, second->undo().GetTransDepth());
    // Opening the card takes the keys away from the notes while a sign is still being composed
    // there.
    view->comments()->edit(comment.get());
    settle();
    EXPECT_TRUE(QApplication::activePopupWidget());
    EXPECT_EQ(0, second->undo().GetTransDepth());
    type(Qt::Key_Escape);
    // The composed sign stays in the notes, and Escape, which was meant for the card, takes
    // nothing from them.
    EXPECT_EQ(QStringLiteral("\u306b\r"), notesOf(second));
    EXPECT_EQ("", faults());
}

// Each sound waits for its length, and the whole cue that one wrote meanwhile went.
TEST_F(TypingTest, notesAreWrittenWhileSoundsArePasted)
{
    auto *files = new QMimeData;
    QList<QUrl> sounds;
    for (const char *name : { "door.wav", "horn.wav", "rain.wav", "steps.wav" }) {
        QFile sound(program->file(name));
        ASSERT_TRUE(sound.open(QFile::WriteOnly));
        sound.write(QByteArray::fromHex("524946462440000057415645666d74201000000001000100401f0000401f0000010008006461746100400000") + QByteArray(0x4000, '\x80'));
        sounds.append(QUrl::fromLocalFile(sound.fileName()));
    }
    files->setUrls(sounds);
    qint64 length = 0;
    lookIntoMedium(sounds.first().toLocalFile(), nullptr, &length); // the first one of a new user takes a while
    const int before = shapes()->childCount();
    // The clipboard takes the data over, so the test must not delete it.
    QApplication::clipboard()->setMimeData(files);
    press(window->currentView());
    const QString cue = QStringLiteral("the horn begins when she turns round and nobody looks at the door");
    // Taken before the paste, in coordinates of the main window, because the events below are
    // handed to that window as a display would do it.
    const QPoint at = notes()->mapTo(window, notes()->rect().center());
    QWindow *const display = window->windowHandle();
    // The value -1 stands for the click into the notes. From 0 on it is the index of the next
    // letter.
    int typed = -1;
    constexpr int Stroke = 20; // milliseconds, also by the display's clock when this machine is busy
    ulong now = 1000000;
    QTimer hand;
    // Each tick sends one press and its release and moves the clock on by 20 milliseconds. After
    // the last letter the index equals the length of the cue, and the timer stops itself.
    QObject::connect(&hand, &QTimer::timeout, &hand, [&] {
        using Display = QWindowSystemInterface;
        now += Stroke;
        for (const bool isDown : { true, false }) {
            if (typed < 0)
                Display::handleMouseEvent<Display::AsynchronousDelivery>(display, now, at, window->mapToGlobal(at), isDown ? Qt::LeftButton : Qt::NoButton,
                    Qt::LeftButton, isDown ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease);
            else
                Display::handleKeyEvent<Display::AsynchronousDelivery>(display, now, isDown ? QEvent::KeyPress : QEvent::KeyRelease,
                    cue[typed].toUpper().unicode(), {}, cue[typed]);
        }
        if (++typed == cue.size())
            hand.stop();
    });
    hand.start(Stroke);
    // The timer already runs, so it goes off while the paste waits for the sounds, provided that
    // the paste lets events through.
    type(Qt::Key_V, Qt::ControlModifier);
    while (hand.isActive())
        QCoreApplication::processEvents();
    settle();
    // Four sounds, four shapes.
    EXPECT_EQ(before + 4, shapes()->childCount());
    // The whole cue has to be there in its order. Only the end of the paragraph is trimmed.
    EXPECT_EQ(cue.toStdString(), notesOf(second).trimmed().toStdString());
}

// While a share takes its time with a file, before people can have seen the box that says so.
TEST_F(TypingTest, keysThatArePressedWhileSomethingIsSavedDoWhatTheyDoOtherwise)
{
    using Display = QWindowSystemInterface;
    // The keys are in two pieces after \x1b because C++ would otherwise read the c and d behind it
    // as further hexadecimal digits. In the first case the caret stands at the beginning, so "ab"
    // and "there" give "abthere".
    const struct {
        const char *keys;
        std::string here, next;
    } cases[] = { // Escape leaves a text and then its box, Tab leads on; words take the place of a box's text
        { "ab\x1b", "abthere", "next" },
        { "ab\x1b" "cd", "cd", "next" },
        { "\x1b\x1b" "cd", "there", "next" },
        { "\x1b\tcd", "there", "cd" },
    };
    ulong now = 1000000; // milliseconds of the display's clock
    // With 0 nothing is saved, which shows what the keys do otherwise. The waits of 300 and 900
    // milliseconds have to give the same texts.
    for (const int length : { 0, 300, 900 }) {
        for (const auto &c : cases) {
            // Makes Escape and Tab readable in a failure: "ab" with Escape is shown as ab%1B.
            SCOPED_TRACE(QByteArray(c.keys).toPercentEncoding().toStdString() + ", " + std::to_string(length));
            drawing::AbstractShape *here = add({ 100, 50, 300, 100 }, QStringLiteral("there")), *next = add({ 100, 250, 300, 100 }, QStringLiteral("next"));
            pressShape(here, { 0.1, 0.2 });
            type(Qt::Key_Home);
            settle();
            for (const char key : std::string(c.keys)) {
                // Letters count from Key_A: c is two behind a, so it becomes Key_A + 2, which is
                // Key_C. This holds for small letters only, and the table has no others.
                const int code = key == '\x1b' ? int(Qt::Key_Escape) : key == '\t' ? int(Qt::Key_Tab) : key - 'a' + Qt::Key_A;
                now += 50;
                for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease })
                    Display::handleKeyEvent<Display::AsynchronousDelivery>(window->windowHandle(), now, type, code, {}, QString(QLatin1Char(key)));
            }
            // Starts after all keys are in the queue, so they are already waiting when the saving
            // begins.
            const QDeadlineTimer saved(length);
            if (length) {
                EXPECT_EQ(S_OK, waitFor(QStringLiteral("Saving"), [&saved] { return saved.hasExpired(); }));
            }
            QEventLoop rest; // keys that waited come to loops that wait themselves
            QTimer::singleShot(50, &rest, &QEventLoop::quit);
            rest.exec();
            settle();
            EXPECT_EQ(c.here, shapeText(here).toStdString());
            EXPECT_EQ(c.next, shapeText(next).toStdString());
            // One Escape leaves the text and one the box, so that neither is in use when both
            // shapes are removed.
            type(Qt::Key_Escape);
            type(Qt::Key_Escape);
            // Takes both boxes away as one step, so that the next case does not find them at the
            // same places.
            KTransToolGuard step(&second->undo(), u"delete");
            here->getParent()->removeChild(here);
            next->getParent()->removeChild(next);
            step.done = true;
        }
    }
}

// Right has to lead out of the formula to the place behind it in the same cell, and not on to the
// next cell of the table.
TEST_F(FrontTest, anArrowOutOfAFormulaStaysInItsCell)
{
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    // One row with two cells, so that the text of the second shows whether the caret went too far.
    ASSERT_EQ(S_OK, shapesOf(second)->AddTable(1, 2, 100, 100, 400, 60, shape.put()));
    drawing::AbstractShape *table = getCoreShapeOfApiShape(shape.get());
    // The texts belong to the table; the list only points to them, in the order of the cells.
    const std::vector<drawing::AbstractTextFrame *> texts = dynamic_cast<drawing::IShapeContent *>(table->getGraphicData())->innerTexts();
    shape->Select(KVariant(true));
    press(window->currentView());
    // Selected again, because the press that gives the view the keys may have changed the
    // selection.
    shape->Select(KVariant(true));
    // Return goes from the selected table into the text of its first cell.
    type(Qt::Key_Return);
    type("0");
    // Alt+= begins a formula behind the 0, and the space after a/b builds the fraction.
    type(Qt::Key_Equal, Qt::AltModifier);
    type("a/b ");
    type(Qt::Key_Right);
    type("z");
    const auto wordsOf = [&](size_t cell) { return texts[cell]->textstream()->text(0, texts[cell]->textstream()->GetLength()); };
    EXPECT_TRUE(wordsOf(0).contains('z')) << wordsOf(0).toStdString();
    EXPECT_FALSE(wordsOf(1).contains('z'));
}
