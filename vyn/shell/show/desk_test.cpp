// The speaker's desk: the show itself in the document window, and what lies around it.
#include "core/app/dialog/message_box.h"
#include "core/app/speech/speech_for_tests.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/view/view.h"
#include "core/base/notify_records.h"
#include "core/base/units.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/store/trans_guard.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/serving/play_file.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/shell/application/close_prompt.h"
#include "vyn/shell/show/rehearsal_bar.h"
#include "vyn/shell/show/second_display_for_tests.h"
#include "vyn/shell/show/show_bar.h"
#include "vyn/shell/show/show_links.h"
#include "vyn/shell/show/show_mask.h"
#include "vyn/shell/show/show_view.h"
#include "vyn/shell/show/show_window.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/sub_window.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/show/count_down.h"
#include "vyn/ui/show/count_down_widget.h"
#include "vyn/ui/views/notice_bar.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QApplication>
#include <QDialog>
#include <QDropEvent>
#include <QFile>
#include <QLabel>
#include <QMessageBox>
#include <QMimeData>
#include <QMouseEvent>
#include <QShortcut>
#include <QTemporaryDir>
#include <QToolButton>
#include <QTouchDevice>


#include <algorithm>

/// What desktops send, which dialogs keep from other windows.
void qt_handleKeyEvent(QWindow *window, QEvent::Type type, int key, Qt::KeyboardModifiers, const QString &text, bool isRepeated, ushort count);
// Qt exports both functions for its test library but declares them in no public header. The
// signatures have to match Qt's own, or the program doesn't link.
void qt_handleTouchEvent(QWindow *window, QTouchDevice *device, const QList<QTouchEvent::TouchPoint> &points, Qt::KeyboardModifiers);

namespace {

// The common ground of these tests: a second presentation with four slides, and helpers that let
// the event loop run until the desk has followed. Show and desk work with timers, so a test that
// looks without waiting would see the state before.
struct DeskTest : WindowTest {
    DeskTest()
    {
        // The place counts from 0 and the presentation has a slide already: new ones at 1, 2 and 3
        // make the four that labels such as "Slide 2 of 4" count.
        for (int i = 1; i < 4; ++i)
            insertSlide(second->coreDocument(), i, zbase::tv_stdptr<ISlide>().put());
    }
    // Also runs after a failed ASSERT has left a test early. The show has to end before the base
    // class takes the window down.
    ~DeskTest() { second->ExitSlideShow(); }

    /// Null unless the show's cover comes over it.
    KxVynSlideShowMask *returnToWindow()
    {
        window->activateWindow();
        KxVynSlideShowMask *mask = nullptr;
        QElapsedTimer time;
        // The cover is made while events run, so it is looked up again in every round. After ten
        // seconds the test gets null instead of hanging.
        for (time.start(); !(mask && mask->isVisible()) && time.elapsed() < 10000;) {
            QCoreApplication::processEvents();
            mask = window->findChild<KxVynSlideShowMask *>();
        }
        return mask && mask->isVisible() ? mask : nullptr;
    }

    // Asks the automation interface of the active document window, so the tests see what a script
    // would see.
    int viewType()
    {
        int32_t type = 0;
        zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow())->get_ViewType(&type);
        return type;
    }
    /// expected: what it will say as soon as the desk has followed.
    QString label(const char *name, const QString &expected = {})
    {
        constexpr int Patience = 30000;
        // Looks the label up each time, because starting and ending a show exchange what the
        // window contains. A label that isn't there gives a null string, so the wait goes on until
        // it comes.
        const auto text = [&] {
            const auto *found = window->currentView()->window()->findChild<QLabel *>(QLatin1String(name));
            return found ? found->text() : QString();
        };
        QElapsedTimer time;
        time.start();
        // Up to 30 seconds if a text is expected. The test is for null and not for empty, so an
        // expected text that is empty but not null is waited for as well.
        for (int round = 0; round < 5 || time.elapsed() < 100 || (!expected.isNull() && text() != expected && time.elapsed() < Patience); ++round)
            QCoreApplication::processEvents();
        return text();
    }
};

}

// A whole talk at the desk: it begins on slide 2 with a task pane open, is led by keys and ends
// with Escape. The pane has to hide meanwhile and return afterwards, and the window has to be back
// in its normal view with no show left.
TEST_F(DeskTest, leadsTheShowAndBack)
{
    KxTaskPaneContainer *panes = window->taskpaneContainer();
    panes->activateItem(PaneFormat);
    ASSERT_TRUE(panes->isVisible());
    ASSERT_EQ(S_OK, second->StartPresenterShow(2));
    EXPECT_FALSE(panes->isVisible());
    EXPECT_EQ(ViewType::Presenter, viewType());
    // Goes straight to the view's own key handling, past Qt's focus and shortcuts. The current
    // view is fetched for every key, since it isn't the same one before and during the show.
    const auto press = [this](ULONG key) { qobject_cast<KxView *>(window->currentView())->viewEvent()->OnKeyboard(KeyDown, key, 0); };
    // The keys act on one running show, so their order matters. Key 0 turns nothing and lets the
    // first row read the start. Right on slide 4 leads to the end behind the last slide: the place
    // still reads 4 of 4, but nothing comes next. Left comes back from there to slide 4 itself.
    const struct {
        ULONG key;
        const char *place, *next;
    } cases[] = { { 0, "Slide 2 of 4", "Next Slide: 3" }, { KeyEnd, "Slide 4 of 4", "End of Slide Show" }, { KeyRight, "Slide 4 of 4", "" },
        { KeyLeft, "Slide 4 of 4", "End of Slide Show" }, { KeyHome, "Slide 1 of 4", "Next Slide: 2" } };
    for (const auto &c : cases) {
        press(c.key);
        EXPECT_EQ(QLatin1String(c.place), label("bottomTextLabel", QLatin1String(c.place))) << c.key;
        EXPECT_EQ(QLatin1String(c.next), label("Next Slide", QLatin1String(c.next))) << c.key;
    }
    for (const int key : { Qt::Key_S, Qt::Key_W, Qt::Key_Z }) { // neither saves nor closes nor undoes
        // Qt sends this event before it looks for shortcuts; a widget that accepts it gets the
        // combination as a plain key press, and the shortcut stays quiet.
        QKeyEvent event(QEvent::ShortcutOverride, key, Qt::ControlModifier);
        // Refused beforehand, so that an accepted event can only mean that the view has claimed
        // the key.
        event.ignore();
        QCoreApplication::sendEvent(window->currentView(), &event);
        EXPECT_TRUE(event.isAccepted()) << key;
    }
    press(KeyEscape);
    label("");
    EXPECT_EQ(ViewType::Normal, viewType());
    EXPECT_TRUE(panes->isVisible()) << "as it was before";
    EXPECT_EQ(0u, second->showWindows()->GetCount());
}

// The show holds on to its slide and not to a place. When slide 1 moves behind the third, the desk
// has to say 3 of 4 with 4 as the next, and undoing the move has to bring back 1 of 4.
TEST_F(DeskTest, followsWhatIsSortedMeanwhile)
{
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    EXPECT_EQ(QStringLiteral("Slide 1 of 4"), label("bottomTextLabel", "Slide 1 of 4"));
    {
        // The block ends this step before the labels are read, so that Undo finds one finished
        // step that it can take back.
        KTransToolGuard step(&second->undo(), u"swap");
        // Index 0 to place 2, both from 0: the first slide becomes the third.
        step.done = SUCCEEDED(moveSlides({ second->coreDocument()->slides()->item(0) }, 2));
    }
    EXPECT_EQ(QStringLiteral("Slide 3 of 4"), label("bottomTextLabel", "Slide 3 of 4"));
    EXPECT_EQ(QStringLiteral("Next Slide: 4"), label("Next Slide", "Next Slide: 4"));
    second->undo().Undo(0, 1);
    EXPECT_EQ(QStringLiteral("Slide 1 of 4"), label("bottomTextLabel", "Slide 1 of 4"));
}

// The button for notes alone hides the next slide on the first click and brings it back on the
// second. The other button exchanges the sides of the two pictures, which is told by their left
// edges.
TEST_F(DeskTest, showsWhatTheSpeakerNeeds)
{
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    const auto find = [this](const char *name) { return window->currentView()->window()->findChild<QToolButton *>(QLatin1String(name)); };
    const QWidget *next = window->currentView()->window()->findChild<QLabel *>(QStringLiteral("Next Slide"));
    QWidget *slide = window->currentView();
    ASSERT_TRUE(next && find("onlyNotesButton") && find("exchangeButton"));
    find("onlyNotesButton")->click();
    label("");
    EXPECT_FALSE(next->isVisible());
    find("onlyNotesButton")->click();
    // Compares global coordinates, as positions within different parents say nothing about each
    // other.
    const auto isLeft = [&] { return slide->mapToGlobal({}).x() < next->mapToGlobal({}).x(); };
    EXPECT_TRUE(isLeft());
    find("exchangeButton")->click();
    label("");
    EXPECT_FALSE(isLeft());
}

// A show that is started from the master view, with a desk or without one, must give that view
// back together with the master as what is selected in it.
TEST_F(DeskTest, leavesMastersInTheirView)
{
    auto *document = dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow());
    document->showViewType(ViewType::SlideMaster);
    for (const bool withDesk : { false, true }) {
        ASSERT_EQ(S_OK, withDesk ? second->StartPresenterShow(2) : second->StartSlideShow(2));
        // No events run between the end of the show and the checks, so the view has to be back
        // when this call returns.
        second->ExitSlideShow();
        EXPECT_EQ(ViewType::SlideMaster, viewType());
        EXPECT_EQ(int(IKSelectionInfo::MasterContainerShown), document->selection()->GetContainerKind()) << withDesk;
    }
}

// An effect that moves nothing still takes a key of its own. Right plays it, and the show has to
// stay on slide 1 instead of turning to the next.
TEST_F(DeskTest, staysAfterEffectsWithoutMovement)
{
    auto *slide = second->coreDocument()->slides()->item(0);
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    createShapes(second, slide->getShapeTree(), shapes.put());
    ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), 0, 0, 100, 100, zbase::tv_stdptr<vynoldapi::Shape>().put()));
    constexpr int ChangeFontStyle = 58;
    KEzuOperation timing(slide);
    // The shape that was just added is the last child of the tree. Its effect is stored before the
    // show starts.
    addPreset(&timing, slide->getShapeTree()->childAt(slide->getShapeTree()->childCount() - 1), *findEffectCatalogueEntry(KEzuEffect::Emphasis, ChangeFontStyle));
    timing.store();
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    qobject_cast<KxView *>(window->currentView())->viewEvent()->OnKeyboard(KeyDown, KeyRight, 0);
    // The text is right from the start, so this relies on the least time that label() waits: a
    // slide that turned by mistake would show by then.
    EXPECT_EQ("Slide 1 of 4", label("bottomTextLabel", "Slide 1 of 4"));
}

// What is spoken during a talk. The second slide gets a title that an effect brings in, and keys
// then go to the pause button, the slide and the notes in turn, each of which has to announce what
// the key has done.
TEST_F(DeskTest, tellsThoseWhoDontSeeIt)
{
    drawing::AbstractShape *title = second->coreDocument()->slides()->item(1)->getShapeTree()->childAt(0);
    title->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"Wind", 4, nullptr, 0);
    KEzuOperation timing(second->coreDocument()->slides()->item(1));
    constexpr int Appear = 1;
    addPreset(&timing, title, *findEffectCatalogueEntry(KEzuEffect::Entrance, Appear));
    timing.store();
    // Made before the show starts, as in the other tests that look for the widgets of the show
    // itself.
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    QWidget *slide = window->currentView(), *pause = window->findChild<QToolButton *>("pauseTime"), *notes = nullptr;
    // Found by its kind, as the desk has several views. Hidden ones are passed over.
    for (KxView *view : window->findChildren<KxView *>())
        notes = view->isVisible() && view->coreView() && view->coreView()->GetKind() == PresenterNotesView ? view : notes;
    ASSERT_TRUE(pause && notes);
    window->activateWindow();
    Heard heard;
    // One show goes through these rows. Right turns to slide 2, which is announced with its title;
    // the next Right plays the effect and speaks the words that appear; Left takes the effect
    // back, and another Left the slide. Escape after the pen only returns to the arrow, so the
    // rows behind it still have a show. From the notes people hear about the notes too, and on
    // slide 3 what comes next.
    const struct {
        QWidget *keys;
        int key;
        Qt::KeyboardModifiers modifiers;
        const char *words;
    } cases[] = { { pause, Qt::Key_Right, {}, "Slide 2 of 4, Wind" }, { pause, Qt::Key_Right, {}, "Wind" }, { pause, Qt::Key_Left, {}, "Step 0 of 1" },
        { slide, Qt::Key_Left, {}, "Slide 1 of 4" }, { slide, Qt::Key_P, Qt::ControlModifier, "Ballpoint Pen" }, { slide, Qt::Key_Escape, {}, "Arrow" },
        { notes, Qt::Key_End, {}, "Slide 4 of 4\nNo notes" }, { notes, Qt::Key_Left, {}, "Slide 3 of 4\nNo notes\nNext Slide: 4" } };
    for (const auto &c : cases) {
        c.keys->setFocus(Qt::ShortcutFocusReason); // as F6 does
        // Drops what the change of focus has said, so that the comparison below sees the words for
        // the key alone.
        heard.take();
        QKeyEvent press(QEvent::KeyPress, c.key, c.modifiers);
        QCoreApplication::sendEvent(c.keys, &press);
        label("");
        EXPECT_EQ(c.words, heard.take().toStdString());
    }
    slide->setFocus();
    heard.take();
    pause->setFocus();
    // The focus alone makes the pause button speak, and the time beside it has to be among the
    // words.
    EXPECT_TRUE(heard.take().contains(window->findChild<QLabel *>("currentTimeLabel")->text()));
}

// The menu key carries no mouse position. The menu has to open over the speaker's view and not
// where the audience's show is.
TEST_F(DeskTest, theMenuOpensWhereTheSpeakerIs)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    QWidget *slide = window->currentView();
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Menu, Qt::NoModifier);
    // The menu has to be up when this returns. If it ran a loop of its own, the test would stand
    // still here.
    QCoreApplication::sendEvent(slide, &press);
    QWidget *menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    EXPECT_TRUE(QRect(slide->mapToGlobal({}), slide->size()).contains(menu->pos()));
    menu->close();
}

// Clicks in a show with triggers. Slide 1 has a button that plays its own exit and also links to
// the next slide. Slide 2 has a question that brings in an answer, and above it a cover at the
// same place, which waits for its turn. The talk goes through this by mouse first and then by Tab
// and Enter.
TEST_F(DeskTest, clicksOnShapesPlayAndLeadOn)
{
    // Adds a box of 100 by 100 points at the upper edge and returns its shape in the model, the
    // last child of the tree. The interface goes to out; without one it is dropped when the call
    // ends.
    const auto addBox = [this](int slide, double x, vynoldapi::Shape **out = zbase::tv_stdptr<vynoldapi::Shape>().put()) {
        VynShapeTree *tree = second->coreDocument()->slides()->item(slide)->getShapeTree();
        zbase::tv_stdptr<vynoldapi::Shapes> shapes;
        createShapes(second, tree, shapes.put());
        EXPECT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), x, 0, 100, 100, out));
        return tree->childAt(tree->childCount() - 1);
    };
    // Without a trigger the effect waits for its turn on the slide. With one, a click on that
    // shape plays it. One preset may add several effects, and the first of them gets the trigger.
    const auto animate = [this](int slide, drawing::AbstractShape *shape, KEzuEffect::Kind kind, drawing::AbstractShape *trigger) {
        constexpr int Appear = 1;
        KEzuOperation timing(second->coreDocument()->slides()->item(slide));
        const std::vector<int> effects = addPreset(&timing, shape, *findEffectCatalogueEntry(kind, Appear));
        if (trigger)
            timing.setTriggerShape(effects.front(), trigger->id());
        timing.store();
    };
    zbase::tv_stdptr<vynoldapi::Shape> link;
    drawing::AbstractShape *button = addBox(0, 0, link.put());
    // The button is its own trigger: the click that makes it vanish is the same one that follows
    // its link.
    animate(0, button, KEzuEffect::Exit, button);
    zbase::tv_stdptr<vynoldapi::ActionSettings> settings;
    zbase::tv_stdptr<vynoldapi::ActionSetting> click;
    link->get_ActionSettings(settings.put());
    settings->Item(1, click.put());
    constexpr int NextSlide = 1;
    ASSERT_EQ(S_OK, click->put_Action(NextSlide));
    drawing::AbstractShape *question = addBox(1, 0), *answer = addBox(1, 200), *cover = addBox(1, 0);
    // Triggered effects and waiting ones are both needed on slide 2: the cover must neither take
    // the click meant for the question nor appear because of it.
    animate(1, answer, KEzuEffect::Entrance, question);
    animate(1, cover, KEzuEffect::Entrance, nullptr);

    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    auto *show = static_cast<IKVynView *>(second->showWindows()->activeWindow()->GetActiveShowView());
    const QSizeF slide = getSlideSizeF(second->coreDocument()) / TwipsPerPoint;
    // One pixel per point, so that the places of the boxes serve as mouse positions: a box from
    // 200 to 300 is hit at 250.
    show->SetClientSize(qRound(slide.width()), qRound(slide.height()));
    // Paints the slide and compares a pixel at height 50 with one at 150 in the same column. Boxes
    // end at 100, so on a plain background a difference means that a box is there.
    const auto isSeenAt = [&](int x) {
        QImage image(slide.toSize(), QImage::Format_RGB32);
        zpt::PainterExt painter(&image);
        show->GetViewEvent()->OnPaint(&painter);
        return image.pixelColor(x, 50) != image.pixelColor(x, 150);
    };
    constexpr int OnBoxes = 50, OnAnswer = 250;
    EXPECT_TRUE(isSeenAt(OnBoxes));
    // One click has two results: the button disappears, and slide 2 comes with its question at the
    // same place. So a box is still seen at 50, but none yet at 250.
    show->GetViewEvent()->OnMouse(MouseClick, 0, 0, OnBoxes, 50);
    EXPECT_TRUE(isSeenAt(OnBoxes));
    EXPECT_FALSE(isSeenAt(OnAnswer)) << "the next slide has clicks of its own";
    show->GetViewEvent()->OnMouse(MouseClick, 0, 0, OnBoxes, 50);
    EXPECT_TRUE(isSeenAt(OnAnswer)) << "the cover isn't there yet";
    // Back on slide 1 the exit has to count as played. If the slide began anew, its button would
    // be there again.
    show->GetActionTarget()->Exec(nullptr, ShowCommand::LastViewed, {}, nullptr);
    EXPECT_FALSE(isSeenAt(OnBoxes)) << "as it was left";

    // The same without a mouse.
    second->ExitSlideShow();
    // A fresh show, as the first one has played its effects. The view belongs to its show, so it
    // is fetched and sized again; isSeenAt and press use the variable by reference and follow.
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    show = static_cast<IKVynView *>(second->showWindows()->activeWindow()->GetActiveShowView());
    show->SetClientSize(qRound(slide.width()), qRound(slide.height()));
    const auto press = [&](ULONG key) { return show->GetViewEvent()->OnKeyboard(KeyDown, key, 0); };
    EXPECT_EQ(S_OK, press(KeyTab));
    press(KeyEnter);
    EXPECT_FALSE(isSeenAt(OnAnswer)) << "the next slide";
    EXPECT_EQ(S_OK, press(KeyTab));
    press(KeyEnter);
    EXPECT_TRUE(isSeenAt(OnAnswer));
    EXPECT_EQ(S_OK, press(KeyTab));
    EXPECT_EQ(NotHandled, press(KeyTab)) << "the keys go on to the buttons beside the slide";
}

// A script sets width and left edge in points, and the window on the screen has to end up at the
// same pixels as the core's.
TEST_F(DeskTest, scriptsPlaceTheShow)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    label("");
    vynoldapi::SlideShowWindow *core = second->showWindows()->activeWindow();
    core->put_Width(300);
    core->put_Left(60);
    // Gives the widget time to take over the place.
    label("");
    float width = 0;
    int x = 0, pixels = 0;
    core->get_Width(&width);
    // Points are rounded to whole pixels on the way, so up to one point may be lost.
    EXPECT_NEAR(300, width, 1);
    const auto place = zbase::queryInterface<IKWindow>(core);
    place->GetPosition(&x, nullptr);
    place->GetSize(&pixels, nullptr);
    const auto windows = QApplication::topLevelWidgets(); // the other show is among them
    EXPECT_TRUE(std::any_of(windows.begin(), windows.end(), [&](const QWidget *widget) {
        return qobject_cast<const KxVynShowWindowFullScreen *>(widget) && widget->x() == x && widget->width() == pixels;
    }));
}

// Two shows that want the same display. The first one advances by itself every half second; once
// the other starts, it has to stand still, and it goes on when the other has ended.
TEST_F(DeskTest, waitsWhileAnotherShowHasItsDisplay)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    constexpr int Moment = 500;
    for (int i = 0; i < 4; ++i) {
        KEzuSlideTransition transition;
        transition.advanceTime = Moment;
        setSlideTransition(second->coreDocument()->slides()->item(i), transition);
    }
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    const auto progress = zbase::queryInterface<IKShowProgress>(second->showWindows()->activeWindow()->GetActiveShowView());
    ASSERT_TRUE(progress);
    // Lets events run for that time, as the timers of the show need a running loop, and returns
    // the place of the waiting show.
    const auto placeAfter = [&](int milliseconds) {
        QElapsedTimer time;
        time.start();
        while (time.elapsed() < milliseconds)
            QCoreApplication::processEvents(QEventLoop::AllEvents, milliseconds);
        return progress->GetIndex();
    };
    ASSERT_EQ(S_OK, first->StartSlideShow(1));
    const int before = progress->GetIndex();
    // Twice the time of a slide: a show that didn't wait would have turned by now.
    EXPECT_EQ(before, placeAfter(Moment * 2));
    first->ExitSlideShow();
    constexpr int Patience = 100;
    int place = before;
    // Stops at the first change. A hundred rounds of half a second, 50 seconds in all, are the
    // limit for slow machines.
    for (int i = 0; i < Patience && place == before; ++i)
        place = placeAfter(Moment);
    EXPECT_NE(before, place);
}

// The editor lies under a cover while its show runs. Keys that are typed there have to lead the
// show and leave the document as it is. The order matters: first the window stands beside the
// show's display, later over it, and Return means something else in each place.
TEST_F(DeskTest, keysOverTheCoveredWindowTurnSlides)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    const auto progress = zbase::queryInterface<IKShowProgress>(second->showWindows()->activeWindow()->GetActiveShowView());
    ASSERT_TRUE(progress);
    KxVynSlideShowMask *const mask = returnToWindow();
    ASSERT_TRUE(mask);
    // Both keys would change a document that took them as text, so the count has to be the same
    // afterwards.
    const auto changes = second->changeCount();
    const QPoint before = window->pos();
    window->move(window->screen()->geometry().topRight()); // as on a display of its own
    // A number and Return go to that slide: 3 is index 2. The keys are sent to the editor's view
    // and not to the show.
    for (const auto &[code, text] : { std::pair(Qt::Key_3, "3"), std::pair(Qt::Key_Return, "\r") }) {
        QKeyEvent press(QEvent::KeyPress, code, {}, QLatin1String(text));
        QCoreApplication::sendEvent(window->currentView(), &press);
    }
    EXPECT_EQ(2, progress->GetIndex());
    window->move(before);
    EXPECT_EQ(changes, second->changeCount());
    bool isTaken = false;
    // While the cover is there, a shortcut of the window must not run. The one for starting a
    // show, further down, has to work all the same.
    const QShortcut shortcut(Qt::CTRL + Qt::Key_F11, window);
    QObject::connect(&shortcut, &QShortcut::activated, [&] { isTaken = true; });
    // Enters where the desktop delivers its keys, so that Qt looks for shortcuts. An event that is
    // sent to a widget would skip that and prove nothing.
    qt_handleKeyEvent(window->windowHandle(), QEvent::KeyPress, Qt::Key_F11, Qt::ControlModifier, {}, false, 1);
    EXPECT_FALSE(isTaken) << "nobody sees what it would change";

    const QShortcut start(Qt::CTRL + Qt::Key_F5, window);
    QObject::connect(&start, &QShortcut::activated, [&] { isTaken = true; });
    qt_handleKeyEvent(window->windowHandle(), QEvent::KeyPress, Qt::Key_F5, Qt::ControlModifier, {}, false, 1);
    EXPECT_TRUE(isTaken) << "the next talk";

    // The window is back over the display of the show. Return without a number now closes the
    // cover and goes back to the talk, which stays on index 2.
    QKeyEvent resume(QEvent::KeyPress, Qt::Key_Return, {}, "\r");
    QCoreApplication::sendEvent(window->currentView(), &resume);
    QElapsedTimer time;
    for (time.start(); mask->isVisible() && time.elapsed() < 10000;)
        QCoreApplication::processEvents();
    EXPECT_FALSE(mask->isVisible());
    EXPECT_EQ(2, progress->GetIndex()) << "nobody would have seen it turn";
}

// A notice and the strip of the running show both want the upper edge of the window. The strip has
// to move down below the notice, or it would cover its buttons.
TEST_F(DeskTest, buttonsOfNoticesStayInReachDuringTheShow)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    KxVynSlideShowMask *const mask = returnToWindow();
    ASSERT_TRUE(mask);
    mask->browse();
    second->notices().add(KPresentationNotices::Outdated);
    const auto *strip = window->findChild<KxVynSlideShowMessageBar *>();
    // True once the strip begins at or below the lower edge of the visible notice, in global
    // coordinates, as the two may have different parents.
    const auto isBelow = [&] {
        const auto notices = window->findChildren<KxVynDrTipWidget *>();
        const auto notice = std::find_if(notices.begin(), notices.end(), [](const QWidget *one) { return one->isVisible(); });
        return notice != notices.end() && strip->isVisible() && strip->mapToGlobal(QPoint()).y() >= (*notice)->mapToGlobal((*notice)->rect().bottomLeft()).y();
    };
    QElapsedTimer time;
    for (time.start(); !isBelow() && time.elapsed() < 10000;)
        QCoreApplication::processEvents();
    EXPECT_TRUE(isBelow());
}

// Bars exist twice, as an object in the core for scripts and as a widget for people, and each has
// to follow the other. A click pauses the rehearsal in the core, hiding it there removes the
// widget, and closing the widget is noticed in the core.
TEST_F(DeskTest, barsFollowProgramsAndPeople)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartRehearsal(0, false));
    label("");
    vynoldapi::SlideShowWindow *core = second->showWindows()->activeWindow();
    // Finds the visible widget of a type among all of the program's, or null. The argument only
    // carries the type, so callers pass a null pointer that isn't followed.
    const auto shown = [](auto *type) {
        using Bar = std::remove_pointer_t<decltype(type)>;
        Bar *found = nullptr;
        for (QWidget *widget : QApplication::allWidgets())
            found = qobject_cast<Bar *>(widget) && widget->isVisible() ? static_cast<Bar *>(widget) : found;
        return found;
    };
    KxRehearsalToolbar *const rehearsal = shown((KxRehearsalToolbar *)nullptr);
    ASSERT_TRUE(rehearsal);
    EXPECT_EQ(IKRehearsalToolBar::Running, core->GetRehearsalToolBar()->GetState());
    rehearsal->findChildren<QToolButton *>()[1]->click();
    EXPECT_EQ(IKRehearsalToolBar::Paused, core->GetRehearsalToolBar()->GetState());
    core->GetRehearsalToolBar()->SetVisible(0);
    EXPECT_FALSE(shown((KxRehearsalToolbar *)nullptr));

    // Twice, because the first round ends with the widget closed and deleted: the core has to be
    // able to bring up a new one.
    for (int i = 0; i < 2; ++i) {
        core->GetCountDownToolBar()->SetVisible(1);
        kxVynCountDownWidget *const countDown = shown((kxVynCountDownWidget *)nullptr);
        ASSERT_TRUE(countDown) << i;
        // Seconds: 90 has to read 00:01:30. The value is set while the widget is already there, so
        // Restart has to fetch it again.
        CountDownSharedState::instance().time = 90;
        core->GetCountDownToolBar()->Restart();
        EXPECT_EQ("00:01:30", countDown->findChild<QLabel *>()->text()) << "the next speaker's time";
        countDown->close();
        // Closing leaves the deletion for later. It is carried out here, so that the next round
        // can't find the old widget.
        QCoreApplication::sendPostedEvents(countDown, QEvent::DeferredDelete);
        EXPECT_FALSE(core->GetCountDownToolBar()->IsVisible()) << "the user has closed it";
    }
}

// With a desk, the rehearsal bar has to be a child of the speaker's window. Searching from there,
// and not among all widgets, is what shows that it isn't on the audience's display.
TEST_F(DeskTest, keepsTheRehearsalFromTheAudience)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    second->showWindows()->activeWindow()->GetRehearsalToolBar()->SetVisible(1);
    const auto *bar = window->findChild<KxRehearsalToolbar *>();
    ASSERT_TRUE(bar);
    EXPECT_TRUE(bar->isVisible());
}

// The speaker works on the desk and the audience sees the result: a line with the pen first, then
// a click on a small picture and one in the list of slides.
TEST_F(DeskTest, takesMouseAndPenForTheAudience)
{
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    auto *desk = qobject_cast<KxView *>(window->currentView());
    auto *audience = static_cast<IKVynView *>(second->showWindows()->activeWindow()->GetActiveShowView());
    // The audience's view gets a size of its own, which differs from that of the desk, so a place
    // that was passed on in pixels would be wrong.
    audience->SetClientSize(800, 450);
    const auto picture = [&] {
        QImage image(800, 450, QImage::Format_RGB32);
        zpt::PainterExt painter(&image);
        audience->GetViewEvent()->OnPaint(&painter);
        return image;
    };
    desk->actionTarget()->Exec(nullptr, ShowCommand::WatercolorPen, {}, nullptr);
    const QImage before = picture();
    // The line goes from the middle to the right. On the audience's 800 pixels the middle is 400,
    // so 500 lies on the line and has to be dark, while 300 lies left of it and must not change.
    const QPoint middle = desk->rect().center(), right(desk->width() * 3 / 4, middle.y());
    desk->viewEvent()->OnMouse(MousePress, 0, LeftButton, middle.x(), middle.y());
    desk->viewEvent()->OnMouse(mouseAction(MouseMove), 0, LeftButton, right.x(), right.y());
    desk->viewEvent()->OnMouse(MouseRelease, 0, 0, right.x(), right.y());
    const QImage after = picture();
    EXPECT_EQ(before.pixelColor(300, 225), after.pixelColor(300, 225));
    EXPECT_GT(50, after.pixelColor(500, 225).green()) << "at the same place of the slide, whatever the sizes";

    // The third picture of the strip.
    auto *document = dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow());
    auto *strip = document->findPaneByKind(PresenterThumbnailsView);
    zbase::tv_stdptr<IRenderInfo> places;
    QRectF third;
    ASSERT_EQ(S_OK, strip->agent()->QueryService(iidOf<IRenderInfo>(), places.putVoid()));
    // Index 2 is the third slide. The rectangle is in the strip's logical units, so its middle is
    // converted by LPtoDP before it can serve as a mouse position.
    ASSERT_EQ(S_OK, places->GetItemRect(2, &third));
    POINT point { int(third.center().x()), int(third.center().y()) };
    strip->LPtoDP(&point, 1);
    strip->OnMouse(MousePress, 0, LeftButton, point.x, point.y);
    EXPECT_EQ(QStringLiteral("Slide 3 of 4"), label("bottomTextLabel", QStringLiteral("Slide 3 of 4")));

    // The second one in the list of their words.
    window->currentView()->window()->findChild<QToolButton *>("slideListButton")->click();
    auto *list = document->findPaneByKind(PresenterOutlineView);
    // A size for the list before its places are asked for, as they depend on it.
    list->SetClientSize(400, 300);
    ASSERT_EQ(S_OK, list->agent()->QueryService(iidOf<IRenderInfo>(), places.putVoid()));
    // Index 1, so the second slide. Both variables are used again: places now belongs to the list,
    // and the rectangle is no longer that of the third picture.
    ASSERT_EQ(S_OK, places->GetItemRect(1, &third));
    point = { int(third.center().x()), int(third.center().y()) };
    list->LPtoDP(&point, 1);
    list->OnMouse(MousePress, 0, LeftButton, point.x, point.y);
    EXPECT_EQ(QStringLiteral("Slide 2 of 4"), label("bottomTextLabel", QStringLiteral("Slide 2 of 4")));
}

// A show of slides 3 and 4 alone. The desk counts within the show, so slide 3 is 1 of 2, but
// numbers that are typed mean slides of the presentation: 4 and Enter lead to 2 of 2.
TEST_F(DeskTest, countsTheSlidesOfTheShowAlone)
{
    zbase::tv_stdptr<ISlideShowSettings> settings;
    second->coreDocument()->createSlideShowSettings(settings.put());
    settings->SetRangeType(ISlideShowSettings::ShowRange);
    settings->SetStartSlide(3);
    settings->SetEndSlide(4);
    // 0 names no slide, so the show starts with the first one of its range.
    ASSERT_EQ(S_OK, second->StartPresenterShow(0));
    EXPECT_EQ(QStringLiteral("Slide 1 of 2"), label("bottomTextLabel", QStringLiteral("Slide 1 of 2")));
    const auto press = [this](std::initializer_list<ULONG> keys) {
        for (const ULONG key : keys)
            qobject_cast<KxView *>(window->currentView())->viewEvent()->OnKeyboard(KeyDown, key, 0);
    };
    // Shift comes between the digit and Enter and must not make the show forget the digit.
    press({ '3', KeyShift, KeyEnter });
    EXPECT_EQ(QStringLiteral("Slide 1 of 2"), label("bottomTextLabel", QStringLiteral("Slide 1 of 2"))) << "some keyboards need Shift for digits";
    press({ '4', KeyEnter });
    EXPECT_EQ(QStringLiteral("Slide 2 of 2"), label("bottomTextLabel", QStringLiteral("Slide 2 of 2")));
    // A script may go to a slide outside the range. The place is then empty, since the slide has
    // no number in the show, but the document window has to follow so that the notes fit.
    ASSERT_EQ(S_OK, static_cast<vynoldapi::SlideShowView *>(second->showWindows()->activeWindow()->GetActiveShowView())->GotoSlide(1));
    EXPECT_EQ(QString(""), label("bottomTextLabel", QString(""))) << "it isn't one of them";
    zbase::tv_stdptr<ISlide> noted;
    dynamic_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())->selection()->GetDisplayedSlide(noted.put());
    EXPECT_EQ(second->coreDocument()->slides()->item(0), noted.get()) << "whose notes the speaker sees";
}

// What a press with movement means depends on the tool. With the arrow it still counts as a click
// and turns the slide; with the laser pointer it is pointing and turns nothing, unless the hand
// moved no more than a click allows.
TEST_F(DeskTest, pointingAlongWordsTurnsNoSlide)
{
    ASSERT_EQ(S_OK, second->StartPresenterShow(1));
    label("");
    auto *desk = qobject_cast<KxView *>(window->currentView());
    auto *audience = static_cast<IKVynView *>(second->showWindows()->activeWindow()->GetActiveShowView());
    audience->SetClientSize(800, 450);
    const auto progress = zbase::queryInterface<IKShowProgress>(audience);
    // Presses in the middle, moves sideways by that many pixels and releases there. The result is
    // the index afterwards, from 0.
    const auto drag = [&](int way) {
        const QPoint from = desk->rect().center(), to = from + QPoint(way, 0);
        const std::tuple<QEvent::Type, QPoint, Qt::MouseButton, Qt::MouseButtons> steps[] = {
            { QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton },
            { QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton },
            { QEvent::MouseButtonRelease, to, Qt::LeftButton, Qt::NoButton },
        };
        for (const auto &[type, at, button, held] : steps) {
            QMouseEvent event(type, at, desk->mapToGlobal(at), button, held, Qt::NoModifier);
            QCoreApplication::sendEvent(desk, &event);
        }
        return progress->GetIndex();
    };
    // The show began at index 0, so 1 means that this drag has turned the slide.
    EXPECT_EQ(1, drag(100)) << "a hand that trembles";
    desk->actionTarget()->Exec(nullptr, ShowCommand::LaserPen, {}, nullptr);
    // The same movement with the laser pointer: the index stays at 1. Two pixels in the next check
    // are few enough for a click and lead to 2.
    EXPECT_EQ(1, drag(100));
    EXPECT_EQ(2, drag(2)) << "a click";
}

// Touch has to mean the same on the whole display, at the desk and in the document window. Each
// show starts on slide 2 and goes through cancelled touches, a pinch, swipes, a tap, a long press
// with the pen and a line. The steps build on each other, so the expected places only hold in this
// order.
TEST_F(DeskTest, fingersDoTheSameInEveryShow)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    auto *screen = new QTouchDevice; // the toolkit takes it
    screen->setType(QTouchDevice::TouchScreen);
    QWindowSystemInterface::registerTouchDevice(screen);
    const struct {
        const char *name;
        HRESULT (KVPresentation::*start)(int);
    } cases[] = { { "on the whole display", &KVPresentation::StartSlideShow }, { "at the speaker's desk", &KVPresentation::StartPresenterShow },
        { "in the document window", &KVPresentation::StartReadingShow } };
    for (const auto &c : cases) {
        ASSERT_EQ(S_OK, (second->*c.start)(2));
        label("");
        // At the desk and in the document window the current view is the one to touch. On the
        // whole display it belongs to a window of its own, which is searched for among all
        // widgets.
        QPointer<KxView> show = qobject_cast<KxView *>(window->currentView());
        for (QWidget *widget : c.start == &KVPresentation::StartSlideShow ? QApplication::allWidgets() : QWidgetList())
            show = qobject_cast<KxVynSlideView *>(widget) && widget->isVisible() ? static_cast<KxView *>(widget) : show.data();
        const auto progress = zbase::queryInterface<IKShowProgress>(second->showWindows()->activeWindow()->GetActiveShowView());
        ASSERT_TRUE(show && progress);
        QElapsedTimer time;
        time.start();
        // Moving the show far away makes its display count as another one. The 800 milliseconds
        // are twice what ShowDesk waits until it looks for a display, so the desk has its place
        // before it is touched.
        if (c.start == &KVPresentation::StartPresenterShow) { // the audience's display is another one, and the desk gets its place
            zbase::queryInterface<IKWindow>(second->showWindows()->activeWindow())->SetPosition(10000, 0);
            while (time.elapsed() < 800)
                QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
        }
        // Press and release as Qt makes them from touches, which their source tells apart from a
        // real mouse. The result counts from 1, unlike GetIndex in the checks around it.
        const auto swipe = [&](int x, int y) {
            const QPoint from = show->rect().center();
            const auto send = [&](QEvent::Type type, const QPoint &at, Qt::MouseButtons held) {
                QMouseEvent event(type, at, at, show->mapToGlobal(at), Qt::LeftButton, held, Qt::NoModifier, Qt::MouseEventSynthesizedByQt);
                QCoreApplication::sendEvent(show, &event);
            };
            send(QEvent::MouseButtonPress, from, Qt::LeftButton);
            send(QEvent::MouseButtonRelease, from + QPoint(x, y), Qt::NoButton);
            return progress->GetIndex() + 1;
        };
        // apart: two fingers, so far from the middle
        const auto touch = [&](Qt::TouchPointState state, int apart = 0) {
            QList<QTouchEvent::TouchPoint> points;
            for (const int side : { -apart, apart }) {
                QTouchEvent::TouchPoint point(points.size() + 1);
                point.setState(state);
                point.setPressure(1);
                const QPointF at = show->mapTo(show->window(), show->rect().center() + QPoint(side, 0));
                point.setPos(at);
                point.setScreenPos(show->window()->mapToGlobal(at.toPoint()));
                // With apart 0 both sides are the same place and the second point is left out: one
                // finger. Otherwise two fingers lie at equal distances from the middle, with the
                // numbers 1 and 2.
                if (apart || points.isEmpty())
                    points.append(point);
            }
            qt_handleTouchEvent(show->window()->windowHandle(), screen, points, Qt::NoModifier);
            QCoreApplication::processEvents();
        };
        // A touch that the system takes back halfway must not count as a tap: the index stays at
        // 1.
        touch(Qt::TouchPointPressed);
        QWindowSystemInterface::handleTouchCancelEvent(show->window()->windowHandle(), screen);
        QCoreApplication::processEvents();
        EXPECT_EQ(1, progress->GetIndex()) << "the system took the touch " << c.name;
        // Two fingers move from 20 to 100 pixels from the middle, in steps as real ones would.
        // However far they go, this must not pass for a swipe.
        touch(Qt::TouchPointPressed, 20);
        for (int apart = 30; apart <= 100; apart += 10)
            touch(Qt::TouchPointMoved, apart);
        touch(Qt::TouchPointReleased, 100);
        EXPECT_EQ(1, progress->GetIndex()) << "a pinch " << c.name;
        // To the right goes back from slide 2 to 1. Upwards then leads to 2, and a movement of ten
        // pixels is still a tap, which leads to 3.
        EXPECT_EQ(1, swipe(150, 20)) << "back " << c.name;
        EXPECT_EQ(2, swipe(10, -150)) << c.name;
        EXPECT_EQ(3, swipe(10, 0)) << "a click " << c.name;
        show->actionTarget()->Exec(nullptr, ShowCommand::BallpointPen, {}, nullptr);
        label("");
        // Taken with the pen already chosen and before the finger comes down, so that a difference
        // later can only come from the finger.
        const QImage before = show->grab().toImage();
        touch(Qt::TouchPointPressed);
        // Holding the finger down has to bring up the menu. There is no fixed time for that, so
        // the loop waits up to ten seconds while the touch is still pressed.
        for (time.start(); !QApplication::activePopupWidget() && time.elapsed() < 10000;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
        EXPECT_TRUE(QApplication::activePopupWidget()) << c.name;
        touch(Qt::TouchPointReleased);
        if (QApplication::activePopupWidget())
            QApplication::activePopupWidget()->close();
        label("");
        EXPECT_EQ(before, show->grab().toImage()) << "the press left a dot " << c.name;
        // With the pen the same movement that went back before now draws: the slide stays and the
        // picture changes.
        EXPECT_EQ(3, swipe(150, 0)) << "it draws " << c.name;
        EXPECT_NE(before, show->grab().toImage()) << c.name;
        // An answer is ready in case the end of the show asks about what was drawn. Without one
        // the question would wait for a person.
        prepareTestAnswers({ AnswerNo });
        second->ExitSlideShow();
        label("");
    }
}

// With two windows on one presentation, the show belongs to the one that was active at its start.
// That one ends on the last slide shown and comes to the front again, even if the other was used
// in between, which keeps its own slide.
TEST_F(DeskTest, theWindowThatStartedAShowFollowsIt)
{
    // The number of the slide that a window displays, from 1, or 0 if it has none.
    const auto shownIn = [](vynoldapi::DocumentWindow *window) {
        zbase::tv_stdptr<ISlide> slide;
        static_cast<KVDocumentWindow *>(window)->selection()->GetDisplayedSlide(slide.put());
        return slide ? indexOf(slide.get()) + 1 : 0;
    };
    zbase::tv_stdptr<vynoldapi::DocumentWindow> home(second->documentWindows()->activeWindow()), other;
    ASSERT_EQ(S_OK, second->NewWindow(other.put()));
    home->Activate();
    ASSERT_EQ(S_OK, second->StartSlideShow(3));
    other->Activate(); // to look something up
    second->ExitSlideShow();
    EXPECT_EQ(3, shownIn(home.get()));
    EXPECT_EQ(1, shownIn(other.get()));
    EXPECT_EQ(home.get(), second->documentWindows()->activeWindow());
}

// Files dropped on a running show. A picture lands on the slide that is shown, where the mouse
// was; a text file adds nothing. Both the audience's view and the desk have to do so.
TEST_F(DeskTest, takesPicturesOntoTheShownSlide)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    const QString picture = program->file("sun.png"), words = program->file("words.txt");
    QImage image(20, 10, QImage::Format_RGB32);
    image.fill(Qt::yellow);
    ASSERT_TRUE(image.save(picture));
    QFile text(words);
    ASSERT_TRUE(text.open(QFile::WriteOnly) && text.write("words") > 0);
    text.close();
    ASSERT_EQ(S_OK, second->StartPresenterShow(2));
    label("");
    VynShapeTree *page = second->coreDocument()->slides()->item(1)->getShapeTree();
    // Drops a file at a quarter of the width and half of the height and returns how many shapes
    // the slide has gained. The enter event goes first, as in a real drag.
    const auto drop = [&](QWidget *onto, const QString &file) {
        const int before = page->childCount();
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(file) });
        const QPoint at(onto->width() / 4, onto->height() / 2);
        QDragEnterEvent enter(at, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(onto, &enter);
        QDropEvent event(at, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(onto, &event);
        return page->childCount() - before;
    };
    const auto all = QApplication::allWidgets();
    const auto audience = std::find_if(all.begin(), all.end(), [](QWidget *widget) { return qobject_cast<KxVynSlideView *>(widget) && widget->isVisible(); });
    ASSERT_TRUE(audience != all.end());
    for (QWidget *onto : { *audience, static_cast<QWidget *>(window->currentView()) }) {
        EXPECT_EQ(0, drop(onto, words));
        ASSERT_EQ(1, drop(onto, picture));
        const drawing::AbstractShape *added = page->childAt(page->childCount() - 1);
        // The middle of the new shape as a part of the slide's width: EMU become twips, the unit
        // of the slide size. A drop at a quarter has to give 0.25, with 0.03 to spare for margins
        // and rounding.
        const double middle = (added->offset().x() + added->extents().width() / 2) / EmuPerTwip / getSlideSizeF(second->coreDocument()).width();
        EXPECT_NEAR(0.25, middle, 0.03);
    }
}

// The tool bar is there for a speaker and missing at a kiosk. The search covers hidden widgets
// too, so it isn't enough for a kiosk to hide the bar.
TEST_F(DeskTest, visitorsGetNoTools)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    zbase::tv_stdptr<ISlideShowSettings> settings;
    ASSERT_EQ(S_OK, second->coreDocument()->createSlideShowSettings(settings.put()));
    for (const int type : { ISlideShowSettings::ShowBySpeaker, ISlideShowSettings::ShowAtKiosk }) {
        ASSERT_EQ(S_OK, settings->SetShowType(type));
        ASSERT_EQ(S_OK, second->StartSlideShow(1));
        label("");
        const auto all = QApplication::allWidgets();
        EXPECT_EQ(type == ISlideShowSettings::ShowBySpeaker, std::any_of(all.begin(), all.end(), [](QWidget *widget) { return qobject_cast<KxShowToolBar *>(widget); }));
        second->ExitSlideShow();
        label("");
        // Carries out the deletions that are still waiting. Otherwise the bar of the speaker's
        // show could still be found in the round for the kiosk.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

// A dialog of the editor blocks the editor but not the show beside it, while a dialog of the show
// itself blocks the show. When the show ends under an open dialog, the editor must stay on its
// slide and the dialog must stay in charge.
TEST_F(DeskTest, showsGoOnBesideDialogsOfTheEditor)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    const auto progress = zbase::queryInterface<IKShowProgress>(second->showWindows()->activeWindow()->GetActiveShowView());
    const auto windows = QApplication::topLevelWidgets();
    const auto show = std::find_if(windows.begin(), windows.end(), [](QWidget *one) { return one->isVisible() && qobject_cast<KxVynShowWindowFullScreen *>(one); }); // others may be on their way out
    ASSERT_TRUE(progress && show != windows.end());
    // Sends Page Down the way a desktop does, as Qt's rule for modal dialogs applies there and not
    // to events sent to a widget. True if the show has turned. Four slides leave room for the
    // three times that this is expected.
    const auto takesKeys = [&](QWidget *in) {
        const int before = progress->GetIndex();
        in->activateWindow();
        label(""); // it takes a moment
        for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease })
            qt_handleKeyEvent(in->windowHandle(), type, Qt::Key_PageDown, Qt::NoModifier, {}, false, 1);
        QCoreApplication::processEvents();
        return progress->GetIndex() != before;
    };
    window->activateWindow();
    label("");
    const auto displayed = [&] {
        zbase::tv_stdptr<ISlide> slide;
        static_cast<KVDocumentWindow *>(second->GetActiveDocumentWindow())->selection()->GetDisplayedSlide(slide.put());
        return slide;
    };
    // Remembered before the dialog opens: this slide has to be displayed still when the show has
    // ended elsewhere.
    const auto edited = displayed();
    QDialog format(window);
    format.setModal(true);
    format.show();
    EXPECT_TRUE(takesKeys(*show));
    {
        format.activateWindow();
        label("");
        // A dialog upon the dialog. It goes at the end of the block, and the show must then still
        // be free although the first one is left.
        QDialog color(&format);
        color.setModal(true);
        color.show();
        EXPECT_TRUE(takesKeys(*show));
        EXPECT_FALSE(takesKeys(window));
    }
    EXPECT_TRUE(takesKeys(*show)) << "the first dialog is still open";
    (*show)->activateWindow();
    QDialog question(*show);
    question.setModal(true);
    question.show();
    EXPECT_FALSE(takesKeys(*show)) << "it has to be answered first";
    question.hide();
    // What it leaves waits for the dialog, and goes with the presentation.
    static_cast<IKVynView *>(second->showWindows()->activeWindow()->GetActiveShowView())->GetActionTarget()->Exec(nullptr, ShowCommand::SyncExitShow, {}, nullptr);
    QCoreApplication::processEvents();
    EXPECT_EQ(0u, second->showWindows()->GetCount());
    EXPECT_EQ(edited, displayed()) << "the dialog is about it";
    EXPECT_EQ(&format, QApplication::activeModalWidget());
    format.activateWindow();
    QCoreApplication::processEvents();
    format.hide();
    QCoreApplication::processEvents();
    // The dialog closed last, so the focus has to fall back to the editor and not to a window of
    // the show that has ended.
    EXPECT_EQ(window, QApplication::activeWindow()) << "what is typed next is for it";
}

// The ways in which a link names a slide. The presentation is saved under the name that the links
// use, so it is itself what they find.
TEST_F(DeskTest, linksToOtherPresentationsFindTheirSlide)
{
    ISlides *slides = second->coreDocument()->slides();
    const QString path = program->file("other lessons.pptx");
    ASSERT_EQ(S_OK, second->SaveAs(zbase::tv_bstr(path).get(), KVariant::missing(), 11, {}));
    const QString id = QString::number(numberOf(slides->item(2)));
    // Without a fragment the show starts at the beginning, and a plain number counts from 1. In
    // the longer form the slide's id goes before the number: the id is that of the third slide
    // while the number says 2, so index 2 is right. Relative names and encoded addresses have to
    // work alike.
    const struct {
        QString link;
        int expected; ///< from 0
    } cases[] = { { path, 0 }, { path + "#2", 1 }, { "other lessons.pptx#" + id + ",2,Moved%20since", 2 },
        { QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded) + '#' + id + ",2,Moved%20since", 2 } };
    for (const auto &c : cases) {
        followShowLink(window, { c.link }, Asker::of(second));
        label("");
        const auto progress = zbase::queryInterface<IKShowProgress>(second->showWindows()->activeWindow()->GetActiveShowView());
        ASSERT_TRUE(progress);
        EXPECT_EQ(c.expected, progress->GetIndex()) << qPrintable(c.link);
        second->ExitSlideShow();
    }
}

// The message for a missing file shows the link as people wrote it. An ordinary folder stays,
// while the folder with the generated name and the fragment that names a slide are left out.
TEST_F(DeskTest, lostLinksNameTheirFileAsPeopleKnowIt)
{
    const std::pair<const char *, const char *> cases[] = {
        { "lost/Salaries.pptx", "“lost/Salaries.pptx” can't be opened." },
        { "link-5036df1cc001/Salaries.pptx", "“Salaries.pptx” can't be opened." },
        { "link-5036df1cc001/Salaries.pptx#610,10,Sums", "“Salaries.pptx” can't be opened." },
    };
    for (const auto &[link, told] : cases) {
        QString shown;
        // The prepared answer is a function here: it gets the box, keeps its text and closes it.
        // Without that the box would stay open and the test with it.
        prepareTestAnswers({ QVariant::fromValue<KDialogScript>([&](QDialog *box) {
            // Zero width spaces, which only allow line breaks, are taken out before the
            // comparison.
            shown = qobject_cast<QMessageBox *>(box)->text().remove(QChar(0x200B));
            box->accept();
        }) });
        followShowLink(window, { link }, Asker::of(second));
        label("");
        EXPECT_EQ(told, shown.toStdString());
    }
    prepareTestAnswers({});
}

// A link takes the look of a followed one only if its target was really opened. The web address is
// refused with No and must keep its look; the presentation opens and must change.
TEST_F(DeskTest, linksAreFollowedOnceTheyAreOpen)
{
    const QString guest = program->file("guest.pptx");
    ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(guest).get(), KVariant(), {}));
    // Allowed beforehand, so the one prepared No is left for the web address.
    Gate::allowLink(Asker::of(second), guest);
    const struct {
        QString address;
        int x;
        bool isOpened;
    } cases[] = { { QStringLiteral("https://example.org/"), 0, false }, { guest, 200, true } };
    VynShapeTree *tree = second->coreDocument()->slides()->item(0)->getShapeTree();
    // Shapes that the slide had before. The box of a row is found later by adding the row's index
    // to this.
    const int first = tree->childCount();
    for (const auto &c : cases) {
        zbase::tv_stdptr<vynoldapi::Shapes> shapes;
        zbase::tv_stdptr<vynoldapi::Shape> box;
        zbase::tv_stdptr<vynoldapi::TextFrame> frame;
        zbase::tv_stdptr<vynoldapi::TextRange> text;
        zbase::tv_stdptr<vynoldapi::ActionSettings> actions;
        zbase::tv_stdptr<vynoldapi::ActionSetting> click;
        zbase::tv_stdptr<vynoldapi::Hyperlink> link;
        createShapes(second, tree, shapes.put());
        ASSERT_EQ(S_OK, shapes->AddShape(oldapi::ZavAutoShapeType(1), c.x, 0, 100, 100, box.put()));
        box->get_TextFrame(frame.put());
        // The link is set on the text and not on the box, because the text's font is what tells
        // later whether it was followed.
        frame->get_TextRange(text.put());
        text->put_Text(zbase::tv_bstr("words").get());
        text->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        ASSERT_EQ(S_OK, link->put_Address(zbase::tv_bstr(c.address).get()));
    }
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    label("");
    auto *show = static_cast<IKVynView *>(second->showWindows()->activeWindow()->GetActiveShowView());
    const QSizeF slide = getSlideSizeF(second->coreDocument()) / TwipsPerPoint;
    show->SetClientSize(qRound(slide.width()), qRound(slide.height()));
    prepareTestAnswers({ AnswerNo });
    for (const auto &c : cases) {
        show->GetViewEvent()->OnMouse(MouseClick, 0, 0, c.x + 50, 50);
        label("");
        AbstractTextStream *text = tree->childAt(first + int(&c - cases))->textFrame()->textstream();
        zbase::tv_stdptr<KTextFontBase> font;
        ASSERT_EQ(S_OK, text->GetFontByIndex(0, font.put(), nullptr));
        EXPECT_EQ(c.isOpened, font->TextActionTriggered()) << qPrintable(c.address);
    }
    prepareTestAnswers({});
    const zbase::tv_stdptr<KVPresentation> opened(KVApplication::getInstance()->presentations()->findByPath(guest));
    ASSERT_TRUE(opened);
    // The click has started a show of the other presentation. It is ended here, since the fixture
    // only ends that of its own.
    opened->ExitSlideShow();
    label("");
}

// A presentation that a link opened for a show has no document window. Unchanged, it goes with its
// show; with changes it has to stay and get one window, where they can be saved.
TEST_F(DeskTest, whatWasDrawnInALinkedPresentationCanBeSaved)
{
    const QString path = program->file("guest.pptx");
    ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), {}));
    KVPresentations *all = KVApplication::getInstance()->presentations();
    Gate::allowLink(Asker::of(second), path);
    for (const bool isChanged : { false, true }) {
        followShowLink(window, { path }, Asker::of(second));
        label("");
        // Holds the presentation, so that it can still be asked for its windows after the show has
        // ended and it may have been closed.
        const zbase::tv_stdptr<KVPresentation> guest(all->findByPath(path));
        ASSERT_TRUE(guest);
        EXPECT_EQ(0u, guest->documentWindows()->GetCount());
        if (isChanged) {
            KTransToolGuard step(&guest->undo(), u"ink");
            step.done = SUCCEEDED(insertSlide(guest->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put()));
        }
        guest->ExitSlideShow();
        label("");
        // For an unchanged one this has to be false, which it is as soon as the presentation isn't
        // found by its path.
        EXPECT_EQ(isChanged, all->findByPath(path) && guest->documentWindows()->GetCount() == 1);
    }
}

// Links from show to show pile shows up; a link to one that is already running goes back to it and
// ends those above. At the end the test asks which files may show each other without a question.
TEST_F(DeskTest, linksBackToTheTalkLeaveNoOtherShowBehind)
{
    const QString talk = program->file("talk.pptx"), guest = program->file("guest.pptx"), other = program->file("other.pptx");
    for (const QString &copy : { guest, other })
        ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(copy).get(), KVariant(), {}));
    ASSERT_EQ(S_OK, second->SaveAs(zbase::tv_bstr(talk).get(), KVariant::missing(), 11, {}));
    KVApplication *application = KVApplication::getInstance();
    ASSERT_EQ(S_OK, second->StartSlideShow(1));
    // The talk itself is the first show. The guest makes 2, the other one 3; back to the guest
    // ends the other, so 2 again. From 3 the link to the talk ends both at once, which leaves 1.
    const struct { QString link; int shows; } steps[] = { { guest, 2 }, { other, 3 }, { guest, 2 }, { other, 3 }, { talk, 1 } };
    for (const auto &step : steps) {
        ASSERT_EQ(S_OK, playFile(step.link, {}));
        label("");
        EXPECT_EQ(step.shows, application->slideShowWindows()->GetCount()) << qPrintable(step.link);
        EXPECT_TRUE(Gate::mayShow(Asker::ofFile(program->file("lessons/one.pptx")), talk)) << "the audience has seen it";
    }
    const QString lesson = program->file("one/lesson.pptx"), next = program->file("two/lesson.pptx");
    for (const QString &file : { lesson, next })
        ASSERT_TRUE(QDir().mkpath(QFileInfo(file).path()) && QFile::copy(guest, file));
    EXPECT_FALSE(Gate::mayShow(Asker::ofFile(lesson), next)) << "it may be people's own";
    // Both lessons have been strangers so far. Once the talk links to the second, the first may
    // show it too, while a file from a folder elsewhere still may not.
    addLinkedShape(second, QStringLiteral("two/lesson.pptx"));
    EXPECT_TRUE(Gate::mayShow(Asker::ofFile(lesson), next)) << "of the same course";
    EXPECT_FALSE(Gate::mayShow(Asker::ofFile("/mail/lesson.pptx"), next));
    EXPECT_EQ(second->showWindows()->activeWindow(), application->slideShowWindows()->activeWindow());
    EXPECT_FALSE(application->presentations()->findByPath(guest));
}

// At a kiosk, a presentation that a visitor opened ends after a time without input, and the kiosk
// begins again at its first slide. Input has to put this off, and a talk that isn't the kiosk's
// has to be left alone.
TEST_F(DeskTest, kiosksComeBackFromWhatTheirVisitorsOpened)
{
    const QString lesson = program->file("lesson.pptx");
    ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(lesson).get(), KVariant(), {}));
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    zbase::tv_stdptr<ISlideShowSettings> settings;
    ASSERT_EQ(S_OK, second->coreDocument()->createSlideShowSettings(settings.put()));
    constexpr int Alone = 1000;
    settings->SetShowType(ISlideShowSettings::ShowAtKiosk);
    settings->SetRestartTime(Alone);
    // Starts on the third slide, so that index 0 at the end proves a new beginning.
    ASSERT_EQ(S_OK, second->StartSlideShow(3));
    KVAppSlideShowWindows *shows = KVApplication::getInstance()->slideShowWindows();
    const auto menu = zbase::queryInterface<IKShowProgress>(shows->activeWindow()->GetActiveShowView());
    ASSERT_EQ(S_OK, playFile(lesson, {}));
    ASSERT_EQ(2, shows->GetCount());
    auto *shown = static_cast<IKVynView *>(KVApplication::getInstance()->presentations()->findByPath(lesson)->showWindows()->activeWindow()->GetActiveShowView());
    QElapsedTimer sinceStart, untouched;
    for (sinceStart.start(); shows->GetCount() > 1 && sinceStart.elapsed() < 30000;) {
        // For the first half second the mouse keeps moving, and untouched starts again with each
        // move. The second condition makes sure of one move even if opening the lesson took longer
        // than that.
        if (sinceStart.elapsed() < Alone / 2 || !untouched.isValid()) {
            shown->GetViewEvent()->OnMouse(MouseMove, 0, 0, 50, 50);
            untouched.start();
        }
        label("");
    }
    EXPECT_EQ(1, shows->GetCount());
    EXPECT_LT(Alone * 3 / 4, untouched.elapsed()); // timers may ring a little early
    EXPECT_EQ(0, menu->GetIndex());

    // A talk on another display isn't its visitors'.
    ASSERT_EQ(S_OK, insertSlide(first->coreDocument(), 0, zbase::tv_stdptr<ISlide>().put()));
    ASSERT_EQ(S_OK, first->StartSlideShow(1));
    label("");
    ASSERT_EQ(S_OK, playFile(lesson, {}));
    // The lesson was opened while another talk ran in front, so it isn't counted to the kiosk.
    // Ending what came after the kiosk must leave all three shows.
    endShowsSince(second->showWindows()->activeWindow());
    label("");
    ASSERT_EQ(3, shows->GetCount());
    KVApplication::getInstance()->presentations()->findByPath(lesson)->ExitSlideShow();
    first->ExitSlideShow();
    label("");
}

// A file in a folder that is named by the server's template belongs to a slide. The link has to
// open it although nothing has allowed it and no answer is prepared.
TEST_F(DeskTest, presentationsInSlidesPlayWithoutAQuestion)
{
    const QTemporaryDir folder(KAxVynServer::folderTemplate());
    const QString saved = program->file("saved.pptx"), path = folder.filePath(QStringLiteral("inner.pptx"));
    ASSERT_EQ(S_OK, second->SaveCopyAs(zbase::tv_bstr(saved).get(), KVariant(), {}));
    ASSERT_TRUE(QFile::copy(saved, path));
    followShowLink(window, { path }, Asker::of(second));
    label("");
    const zbase::tv_stdptr<KVPresentation> inner(KVApplication::getInstance()->presentations()->findByPath(path));
    ASSERT_TRUE(inner);
    inner->ExitSlideShow();
    label("");
}

// The talk starts on a single display without a desk, so its label is missing. A new display has
// to bring up the desk on the slide that is being shown, and the end of the show has to close it
// again.
TEST_F(DeskTest, opensWhenADisplayComesDuringTheTalk)
{
    const KxSlideShowWindowsCoreNotify widgets(KVApplication::getInstance()->slideShowWindows());
    ASSERT_EQ(S_OK, second->StartSlideShow(2));
    EXPECT_EQ(QString(), label("bottomTextLabel"));
    auto *display = new SecondDisplay;
    QWindowSystemInterface::handleScreenAdded(display);
    // ShowDesk waits a moment until displays have settled, so the label comes late; label() keeps
    // looking.
    EXPECT_EQ(QStringLiteral("Slide 2 of 4"), label("bottomTextLabel", "Slide 2 of 4"));
    EXPECT_EQ(ViewType::Presenter, viewType());
    second->ExitSlideShow();
    label("");
    EXPECT_EQ(ViewType::Normal, viewType());
    // After the show, so that losing the display no longer concerns a desk.
    QWindowSystemInterface::handleScreenRemoved(display);
}

// Closing a document whose show runs. A show on another display is asked about and goes on until
// people have answered everything; one on this display ends without being asked about. The last
// part is about changes that wait for a dialog.
TEST_F(DeskTest, showsOnOtherDisplaysGoOnUntilPeopleHaveChosenToClose)
{
    const zavQueryCloseNotify query(second, true);
    for (const bool isElsewhere : { true, false }) {
        ASSERT_EQ(S_OK, second->StartSlideShow(1));
        {
            KTransToolGuard step(&second->undo(), u"new slide");
            // An unsaved change, so that closing has to ask about saving as well.
            step.done = SUCCEEDED(insertSlide(second->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put()));
        }
        if (isElsewhere)
            zbase::queryInterface<IKWindow>(second->showWindows()->activeWindow())->SetPosition(10000, 0);
        // Elsewhere there are two questions: Yes to ending the show, then Cancel for saving. That
        // Cancel has to keep the show too, so one is left. On the same display only the question
        // about saving comes, and the show is gone by then.
        prepareTestAnswers(isElsewhere ? QVariantList { AnswerYes, AnswerCancel } : QVariantList { AnswerCancel });
        EXPECT_FALSE(mayCloseDocument(second, query));
        EXPECT_EQ(isElsewhere, second->showWindows()->GetCount() == 1);
        second->ExitSlideShow();
    }
    // Saved, so from here on the question about the show is the only one.
    ASSERT_EQ(S_OK, second->SaveAs(zbase::tv_bstr(program->file("shown.pptx")).get(), KVariant::missing(), 11, {}));
    for (const KBoxAnswer answer : { AnswerNo, AnswerYes }) {
        ASSERT_EQ(S_OK, second->StartSlideShow(1));
        zbase::queryInterface<IKWindow>(second->showWindows()->activeWindow())->SetPosition(10000, 0);
        if (answer == AnswerNo) {
            prepareTestAnswers({ answer });
            window->currentDocumentWindow()->queryClose();
            // An answer that is used up is taken off this list, so an empty one proves that
            // closing the tab has asked.
            EXPECT_TRUE(qApp->property("testAnswers").toList().isEmpty()) << "the tab doesn't ignore the click";
        }
        prepareTestAnswers({ answer });
        EXPECT_EQ(answer == AnswerYes, mayCloseDocument(second, query)) << "nothing is lost but the show";
        EXPECT_EQ(answer == AnswerYes ? 0u : 1u, second->showWindows()->GetCount());
        second->ExitSlideShow();
    }
    // The ink of a show that ended behind the question still waits for it when people choose to save.
    const auto draw = [this] {
        KTransToolGuard step(&second->undo(), u"ink");
        step.done = SUCCEEDED(insertSlide(second->coreDocument(), 1, zbase::tv_stdptr<ISlide>().put()));
    };
    // Makes the document unsaved, so that the question about saving comes up below.
    draw();
    const uint32_t before = second->undo().newestSerial();
    {
        QDialog question(window);
        question.setModal(true);
        question.show();
        // The change has to wait while a dialog is open, so the undo history must not grow inside
        // this block.
        changeAfterDialogs(second, draw);
        EXPECT_EQ(before, second->undo().newestSerial()) << "Cancel would take it back";
    }
    prepareTestAnswers({ AnswerYes });
    // Yes to saving has to let the waiting change in first and save after that. Then the history
    // has grown, and the document still counts as saved.
    EXPECT_TRUE(mayCloseDocument(second, query));
    EXPECT_NE(before, second->undo().newestSerial());
    EXPECT_TRUE(second->isSaved());
}
