/*
 * Drives the animation pane and its list as a user would, by mouse and key events sent straight to
 * the widgets, and then checks the slide's stored timing. The fixture puts four effects on the
 * title, so indices 0 to 3 are Appear, Fade, Fly In and Right unless a test reorders or clears
 * them. A KEzuOperation is a working copy: tests read the slide by making a new one and write by
 * calling store(). After such a write from outside, refreshFromModel() lets the pane catch up
 * before rows are pressed, except where a test wants it to be behind. Undo counts show whether a
 * gesture made one step or none.
 */
#include "vyn/ui/panes/animation/animation_pane.h"

#include "core/app/command/command_factory.h"
#include "core/app/command/spin_command.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/widgets/combo_box.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/animation/presets/color_mode.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/presets/text_units.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/diagrams.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/dialogs/animation/effect_options_dialog.h"
#include "vyn/ui/panes/animation/effect_list.h"
#include "vyn/ui/panes/animation/effect_property.h"
#include "vyn/ui/panes/animation/time_ruler.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

#include <QAbstractButton>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QScrollArea>
#include <QTabWidget>

namespace {

// Delivers the event at once, so its effects can be checked on the next line. Nothing is tested
// against what lies on top: the widget gets the event even where the point is covered or outside
// of it.
void mouse(QWidget *widget, QEvent::Type type, const QPoint &at, Qt::KeyboardModifiers keys = {})
{
    const bool moves = type == QEvent::MouseMove;
    // Follows Qt's convention: a move names no button of its own but reports the left one as held,
    // while a release names the left button and reports none as held any more.
    QMouseEvent event(type, at, widget->mapToGlobal(at), moves ? Qt::NoButton : Qt::LeftButton,
        type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, keys);
    QCoreApplication::sendEvent(widget, &event);
}

// The stop halfway gives the widget two moves, so that a drag that begins at the first one still
// gets another with the final position before the release.
void drag(QWidget *widget, const QPoint &from, const QPoint &to)
{
    mouse(widget, QEvent::MouseButtonPress, from);
    mouse(widget, QEvent::MouseMove, (from + to) / 2);
    mouse(widget, QEvent::MouseMove, to);
    mouse(widget, QEvent::MouseButtonRelease, to);
}

// The events carry no text, so this suits keys that are recognised by their code, such as arrows
// or Delete, but not typing into a field.
void key(QWidget *widget, int code, Qt::KeyboardModifiers keys = {})
{
    QKeyEvent press(QEvent::KeyPress, code, keys), release(QEvent::KeyRelease, code, keys);
    QCoreApplication::sendEvent(widget, &press);
    QCoreApplication::sendEvent(widget, &release);
}

// The slide belongs to the document and the pane to the window, its parent; the pointers here only
// borrow them. Effects are stored before the pane is built, so the first refresh already finds all
// four.
struct AnimationPaneTest : WindowTest {
    AnimationPaneTest()
        : slide(second->coreDocument()->slides()->item(0))
    {
        drawing::AbstractShape *title = slide->getShapeTree()->childAt(0);
        KEzuOperation timing(slide);
        for (const char *name : { "Appear", "Fade", "Fly In" })
            addPreset(&timing, title, *preset(KEzuEffect::Entrance, name));
        // A motion path comes last, so that index 3 has a path to drag as well as a duration of
        // its own for the bar tests.
        addPreset(&timing, title, *preset(KEzuEffect::MotionPath, "Right"));
        timing.store();
        pane = new KxVynCustomAnimationTp(window, window);
        pane->resize(360, 640);
        pane->show();
        list = pane->findChild<KxVynAnimationList *>();
        pane->refreshFromModel();
    }
    // Looks for kind and name together and gives null when no entry has both. Callers dereference
    // the result unchecked, so the name must be spelt exactly as in the catalogue.
    static const EffectCatalogueEntry *preset(int kind, const char *name)
    {
        for (const EffectCatalogueEntry &own : effectCatalogue()) {
            if (own.kind == kind && own.name == QLatin1String(name))
                return &own;
        }
        return nullptr;
    }
    // Reads the slide afresh and covers the main sequence alone; effects started by a trigger
    // don't appear. Each effect needs a catalogue entry, since presetOf() is dereferenced, so this
    // can't be used for one with an unknown preset.
    QString order() const
    {
        QStringList names;
        const KEzuOperation timing(slide);
        for (const KEzuEffect &effect : timing.sequences[0].effects)
            names.append(presetOf(effect)->name);
        return names.join(QStringLiteral(", "));
    }
    /// The middle of a row, in the column of names.
    QPoint row(int number) const
    {
        // Repeats the list's own geometry: a margin of 2 above, and rows as high as the font, at
        // least 16, plus 10. With a font height of 14 a row takes 26, and row 3 has its middle at
        // 2 + 78 + 13 = 93. Strips between rows aren't counted; callers add them.
        const int height = qMax(list->fontMetrics().height(), 16) + 10;
        return { 100, 2 + height * number + height / 2 };
    }
    // Counts what can be undone, so tests compare it with an earlier value rather than with a
    // fixed number.
    int steps() const { return second->undo().GetUndoCount(); }

    ISlide *slide;
    KxVynCustomAnimationTp *pane;
    KxVynAnimationList *list;
};

}

// Whoever took effects back and pressed something in the list at once ended the program.
TEST_F(AnimationPaneTest, thePaneKnowsWhatIsThereWhenItIsPressed)
{
    // Different ways into the list that each act on the selected or current row: press, double
    // click, moving, playing or opening by key, and reordering with Alt.
    const std::function<void()> presses[] = {
        [this] { mouse(list->viewport(), QEvent::MouseButtonPress, row(3)); },
        [this] { mouse(list->viewport(), QEvent::MouseButtonDblClick, row(3)); },
        [this] { key(list, Qt::Key_Up); },
        [this] { key(list, Qt::Key_Space); },
        [this] { key(list, Qt::Key_Down, Qt::AltModifier); },
    };
    for (const auto &press : presses) {
        mouse(list->viewport(), QEvent::MouseButtonPress, row(3));
        mouse(list->viewport(), QEvent::MouseButtonRelease, row(3));
        ASSERT_EQ(list->selected().size(), 1u);
        // Keeps the timing with its effects, to be put back for the next press. The emptied copy
        // is stored without a refresh, so the list still shows four rows when the press arrives.
        const KEzuOperation before(slide);
        KEzuOperation none(slide);
        none.sequences[0].effects.clear();
        none.store();
        press();
        // The press itself must make the list notice the change; had it kept the old selection, it
        // would hold the id of an effect that is gone.
        EXPECT_TRUE(list->selected().empty());
        // Stores a copy, because the saved one is const. Without this and the refresh the next
        // round would find no row 3 to select.
        KEzuOperation(before).store();
        pane->refreshFromModel();
    }
}

TEST_F(AnimationPaneTest, effectsAreReorderedRemovedAndTimedInTheList)
{
    QWidget *rows = list->viewport();
    ASSERT_EQ(order(), QStringLiteral("Appear, Fade, Fly In, Right"));
    const int before = steps();
    // Eight pixels below the middle of row 2 is its lower half, so Appear lands after Fly In and
    // not before it.
    drag(rows, row(0), row(2) + QPoint(0, 8));
    EXPECT_EQ(order(), QStringLiteral("Fade, Fly In, Appear, Right"));
    drag(rows, row(2), row(2) + QPoint(0, 8));
    // The one step is that of the first drag; dropping a row where it already lies must not leave
    // an empty step to undo.
    EXPECT_EQ(steps(), before + 1) << "a drag onto itself changes nothing";

    mouse(rows, QEvent::MouseButtonPress, row(0));
    mouse(rows, QEvent::MouseButtonRelease, row(0));
    // Shift and Down extend the selection from row 0 to row 1, which are Fade and Fly In after the
    // drag above. Deleting them leaves Appear and Right, as a single step.
    key(list, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_EQ(list->selected().size(), 2u);
    EXPECT_TRUE(animations::areChosenAlone());
    key(list, Qt::Key_Delete);
    EXPECT_EQ(order(), QStringLiteral("Appear, Right"));
    second->undo().Undo(0, 1);
    pane->refreshFromModel();
    EXPECT_EQ(order(), QStringLiteral("Fade, Fly In, Appear, Right"));
    EXPECT_EQ(list->selected().size(), 2u) << "undo brings back what was chosen, too";

    // A bar moves by its body, and grows at its end.
    list->showTimeline(true);
    // Index 3 is still Right, as neither the reordering nor the undone deletion moved it from the
    // end.
    const auto effect = [this] { return KEzuOperation(slide).sequences[0].effects[3]; };
    const int y = row(3).y();
    const auto at = [&](double seconds) { return QPoint(int(list->ruler()->timeToPos(seconds)), y); };
    // The bar lies from 0 to 2 seconds. Taken at 0.5 and let go at 1.5 it shifts by one second, so
    // the delay becomes 1000 milliseconds. The tolerance covers the rounding of seconds to whole
    // pixels.
    drag(rows, at(0.5), at(1.5));
    EXPECT_NEAR(effect().delay(), 1000, 100);
    // With a delay of 1 and a duration of 2 the bar ends at 3 seconds. Pulling that end to 2
    // leaves a duration of one second and must not touch the delay.
    drag(rows, at(1 + 2), at(1 + 1));
    EXPECT_NEAR(effect().duration(), 1000, 150);
    EXPECT_NEAR(effect().delay(), 1000, 100);
}

TEST_F(AnimationPaneTest, barsOfLettersTellHowLongTheyWait)
{
    // The bar's length depends on the number of letters, so the title needs a text of known
    // length: five.
    slide->getShapeTree()->childAt(0)->textFrame()->ensureTextStream()->InsertText(0, 0, u"Plans", 5, nullptr, 0);
    KEzuOperation timing(slide);
    KEzuEffect &fly = timing.sequences[0].effects[2];
    fly.setDuration(1000);
    fly.setTextUnit(KEzuEffect::ByLetter, 0.5);
    timing.store();
    pane->refreshFromModel();
    pane->resize(1600, 640);
    list->showTimeline(true);
    const auto effect = [this] { return KEzuOperation(slide).sequences[0].effects[2]; };
    const auto at = [&](double seconds) { return QPoint(int(list->ruler()->timeToPos(seconds)), row(2).y()); };
    // Each letter takes 1 second and begins half of that after the one before, so the bar ends at
    // 1 + 4 * 0.5 = 3 seconds. Pulling the end to 5 gives 1 + 4 * x = 5, so the interval becomes 1
    // while the duration stays.
    drag(list->viewport(), at(3), at(5));
    EXPECT_NEAR(effect().textInterval(), 1, 0.05) << "four of the five wait";
    EXPECT_EQ(effect().duration(), 1000);
    // The point at 1 second is where the first letter is done. Dragging it to 2 doubles the
    // duration; the interval is a share of the duration and so remains 1.
    drag(list->viewport(), at(1), at(2));
    EXPECT_NEAR(effect().duration(), 2000, 100);
    EXPECT_NEAR(effect().textInterval(), 1, 0.05);
}

TEST_F(AnimationPaneTest, barsThatLastOnOrRepeatAreDragged)
{
    KEzuOperation timing(slide);
    timing.sequences[0].effects[0].setRepeatCount(1);
    timing.sequences[0].effects[2].setDuration(1000);
    timing.sequences[0].effects[2].setRepeatCount(3);
    // Appended to the main sequence, so it becomes index 4. The id is kept because the commands
    // choose effects by id and not by row.
    const int font = addPreset(&timing, slide->getShapeTree()->childAt(0), *findEffectCatalogueEntry(KEzuEffect::Emphasis, 55)).front();
    timing.store();
    pane->refreshFromModel();
    pane->resize(1600, 640);
    list->showTimeline(true);
    const auto effect = [this](int index) { return KEzuOperation(slide).sequences[0].effects[size_t(index)]; };
    const auto at = [&](int index, double seconds) { return QPoint(int(list->ruler()->timeToPos(seconds)), row(index).y()); };
    // Three passes of 1 second have inner ends at 1 and 2. Moving the second one to 4 seconds
    // makes two passes take 4, so each takes 2, and the count of three stays.
    drag(list->viewport(), at(2, 2), at(2, 4));
    EXPECT_NEAR(effect(2).duration(), 2000, 100) << "the end of the second pass";
    EXPECT_EQ(effect(2).repeatCount(), 3);

    ASSERT_EQ(effect(4).id(), font);
    ASSERT_TRUE(effect(4).lastsOn());
    // The command reads the chosen effects, so the choice has to be made before it updates.
    animations::choose({ font });
    auto *seconds = qobject_cast<KxSpinboxCommand *>(KCommandFactory::createCommand(QStringLiteral("KxVynAnimationDurationEditCommand"), window, pane));
    seconds->instantUpdate();
    EXPECT_EQ(seconds->getValue(), -1) << "no number says how long it lasts";
    // An effect without an end has a bar up to the right edge of the list, so it is taken hold of
    // there. Letting go at 3 seconds gives it a real duration of 3000 milliseconds.
    drag(list->viewport(), QPoint(list->viewport()->width() - 4, row(4).y()), at(4, 3));
    EXPECT_FALSE(effect(4).lastsOn());
    EXPECT_NEAR(effect(4).duration(), 3000, 100);
}

TEST_F(AnimationPaneTest, whatComesAtOnceOnlyMovesInTime)
{
    pane->resize(1600, 640);
    list->showTimeline(true);
    const int start = int(list->ruler()->timeToPos(0)), y = row(0).y();
    // Takes the bar 6 pixels past its start and moves it by 40, which at this scale is about two
    // seconds. Appear has next to no duration, so there is no end to pull: the whole drag goes
    // into the delay.
    drag(list->viewport(), QPoint(start + 6, y), QPoint(start + 46, y));
    const KEzuEffect appear = KEzuOperation(slide).sequences[0].effects[0];
    EXPECT_LT(appear.duration(), 2);
    EXPECT_NEAR(appear.delay(), 2000, 150);
}

TEST_F(AnimationPaneTest, effectsWithoutNameAreNotSeveral)
{
    KEzuOperation timing(slide);
    KEzuEffect &unknown = timing.sequences[0].effects[1];
    // Gives Fade a preset number that the catalogue doesn't know, so it still plays but has no
    // name.
    unknown.markup().child("p:cTn")->set("presetID", 9999);
    timing.store();
    animations::choose({ unknown.id() });
    pane->refreshFromModel();
    const auto labels = pane->findChildren<QLabel *>();
    // The title label is private to the pane, so all labels are searched for the text.
    EXPECT_TRUE(std::any_of(labels.begin(), labels.end(), [](const QLabel *label) { return label->text() == QLatin1String("Modify: Custom"); }));
    auto *gallery = qobject_cast<KGalleryCommand *>(KCommandFactory::createCommand(QStringLiteral("KxVynAnimaCommand"), window, pane));
    gallery->instantUpdate();
    // The first element stands for a mixed selection. One unknown effect must neither show it nor
    // mark some other preset as current, hence the negative index.
    EXPECT_FALSE(gallery->dataSource()->element(0)->isVisible()) << "the sign of several effects";
    EXPECT_LT(gallery->dataSource()->currentIndex(), 0);
}

TEST_F(AnimationPaneTest, foldingKeepsWhereThePersonIs)
{
    auto *title = slide->getShapeTree()->childAt(0), *body = slide->getShapeTree()->childAt(1);
    body->textFrame()->ensureTextStream()->InsertText(0, 0, u"One\rTwo\rThree", 13, nullptr, 0);
    KEzuOperation timing(slide);
    timing.sequences[0].effects.clear();
    // Three paragraphs give three effects, which the list folds into one row with a strip below it
    // that opens them.
    addPreset(&timing, body, *preset(KEzuEffect::Entrance, "Fade"), TextBuild::ByParagraph);
    const int box = addPreset(&timing, title, *preset(KEzuEffect::Entrance, "Box")).front();
    const int wipe = addPreset(&timing, title, *preset(KEzuEffect::Entrance, "Wipe")).front();
    timing.store();
    pane->refreshFromModel();
    const auto click = [this](const QPoint &at, Qt::KeyboardModifiers keys = {}) {
        mouse(list->viewport(), QEvent::MouseButtonPress, at, keys);
        mouse(list->viewport(), QEvent::MouseButtonRelease, at, keys);
    };
    constexpr int Strip = 14;
    // Box is the second row, but the strip under the folded text pushes it down by the strip's
    // height.
    click(row(1) + QPoint(0, Strip));
    ASSERT_EQ(list->selected(), std::vector<int> { box });
    // One row height plus the margin of 2 is the lower edge of row 0, and half a strip further is
    // the strip's middle. The point is fixed before unfolding, because the later double click must
    // hit the same place on the screen.
    const QPoint strip(100, row(1).y() - row(0).y() + 2 + Strip / 2);
    click(strip); // unfolds the text above
    ASSERT_EQ(list->unfolded().size(), 1u);
    int openings = 0;
    // The pane's own answer to the signal is cut off, so the requests are only counted and no
    // dialog opens in the middle of the test.
    QObject::disconnect(list, &KxVynAnimationList::optionsRequested, pane, nullptr);
    QObject::connect(list, &KxVynAnimationList::optionsRequested, list, [&openings] { ++openings; });
    // A second quick click reaches a widget as a double click in place of a press. By now a
    // paragraph lies where the strip was, and its options must not open.
    mouse(list->viewport(), QEvent::MouseButtonDblClick, strip);
    mouse(list->viewport(), QEvent::MouseButtonRelease, strip);
    EXPECT_EQ(openings, 0) << "a second quick click doesn't mean what lies there now";
    // The three paragraphs now fill rows 0 to 2, so Box is at row 3 and Wipe at row 4, both below
    // the strip. The range still starts at Box, although unfolding moved it.
    click(row(4) + QPoint(0, Strip), Qt::ShiftModifier);
    EXPECT_EQ(list->selected(), (std::vector<int> { box, wipe }));

    // The strip stays current, so that the same key folds it again.
    click(row(3) + QPoint(0, Strip));
    // Up from Box reaches the strip and not the last paragraph, as Return then folds the text and
    // a second Return opens it again.
    key(list, Qt::Key_Up);
    key(list, Qt::Key_Return);
    EXPECT_TRUE(list->unfolded().empty());
    key(list, Qt::Key_Return);
    EXPECT_EQ(list->unfolded().size(), 1u);
    key(list, Qt::Key_End);
    EXPECT_EQ(list->selected(), std::vector<int> { wipe });
}

TEST_F(AnimationPaneTest, pathsMoveOnTheSlide)
{
    auto *view = qobject_cast<KxVynView *>(window->currentView());
    ASSERT_TRUE(view);
    view->repaint();
    const auto info = zbase::queryInterface<IKPaneInfo>(view->coreView());
    zbase::tv_stdptr<ICoordService> coord;
    zbase::tv_stdptr<ICoordCore> places;
    info->GetPaneAgent()->QueryService(iidOf<ICoordService>(), coord.putVoid());
    info->GetPaneAgent()->QueryService(iidOf<ICoordCore>(), places.putVoid());
    QRectF page;
    places->GetItemRect(0, &page);
    const QRectF frame = slide->getShapeTree()->childAt(0)->getActiveShapeVisual()->getAnchorRect();
    // Turns an offset from the title's centre, given in shares of the slide's size, into a pixel
    // of the view. Motion paths use the same shares, so at(0.15, 0) is a point 15 percent of the
    // slide's width along the path to the right.
    const auto at = [&](double x, double y) {
        QPointF point = page.topLeft() + frame.center() + QPointF(x * page.width(), y * page.height());
        coord->TwipsToDeviceF(&point, 1);
        return point.toPoint();
    };
    // A path's start is relative to its shape: (0, 0) means the shape's own place, and (0, 0.2) a
    // fifth of the slide's height below it.
    const auto start = [this] { return QPointF(KEzuOperation(slide).sequences[0].effects[3].path().elementAt(0)); };
    const int before = steps();
    // A few pixels must count as a click, or selecting a path would often shift it and leave a
    // step to undo.
    drag(view, at(0.15, 0), at(0.15, 0) + QPoint(2, 3));
    EXPECT_EQ(steps(), before) << "a hand that trembles";
    drag(view, at(0.15, 0), at(0.15, 0.2));
    EXPECT_NEAR(start().x(), 0, 0.01);
    EXPECT_NEAR(start().y(), 0.2, 0.01);
    EXPECT_EQ(steps(), before + 1);
    pane->refreshFromModel();
    EXPECT_EQ(list->selected().size(), 1u) << "the list follows";
    const double here = start().x();
    // The step is smaller than any tolerance used above, so the test only asks that the start went
    // right of where it was.
    key(view, Qt::Key_Right, Qt::ControlModifier);
    EXPECT_GT(start().x(), here) << "a fine step, and no other slide";
    second->undo().Undo(0, 1);
    key(view, Qt::Key_Delete);
    EXPECT_EQ(order(), QStringLiteral("Appear, Fade, Fly In"));
    // Takes back the deletion and the drag before it; the fine step was already undone. The path
    // is then where the fixture put it.
    second->undo().Undo(0, 2);
    EXPECT_NEAR(start().y(), 0, 1e-6);

    // Whoever presses a path means it, also while its shape is selected.
    zbase::tv_stdptr<vynoldapi::Shape> title;
    ASSERT_EQ(S_OK, createZavShape(second, slide->getShapeTree()->childAt(0), title.put()));
    ASSERT_EQ(S_OK, title->Select(KVariant(true)));
    const int shapes = slide->getShapeTree()->childCount();
    view->repaint();
    // The title is selected when the path is clicked. If the click didn't move the choice to the
    // effect, Delete would take the shape away, which the count of shapes would show.
    mouse(view, QEvent::MouseButtonPress, at(0.15, 0));
    mouse(view, QEvent::MouseButtonRelease, at(0.15, 0));
    key(view, Qt::Key_Delete);
    EXPECT_EQ(order(), QStringLiteral("Appear, Fade, Fly In"));
    EXPECT_EQ(slide->getShapeTree()->childCount(), shapes);
    second->undo().Undo(0, 1);

    ASSERT_EQ(S_OK, title->Select(KVariant(true)));
    EXPECT_EQ(S_OK, runCommand(CommandCall::here(CmdEditMotionPathPoints)));
    // Counts path elements rather than points: a curve takes three of them, so adding a point may
    // raise the number by more than one. The check below therefore only asks for growth.
    const auto points = [this] { return KEzuOperation(slide).sequences[0].effects[3].path().elementCount(); };
    const int plain = points();
    mouse(view, QEvent::MouseButtonPress, at(0.15, 0), Qt::ControlModifier);
    mouse(view, QEvent::MouseButtonRelease, at(0.15, 0)); // the key was let go first
    EXPECT_GT(points(), plain) << "a new point";
    second->undo().Undo(0, 1);
    key(view, Qt::Key_Delete);
    EXPECT_EQ(order(), QStringLiteral("Appear, Fade, Fly In")) << "keys are for the path whose points are edited";
    EXPECT_EQ(slide->getShapeTree()->childCount(), shapes);
    second->undo().Undo(0, 1);

    // The marks on the slide belong to the open pane. Once it is hidden the same drag must leave
    // the path alone.
    pane->hide();
    drag(view, at(0.15, 0), at(0.15, 0.2));
    EXPECT_NEAR(start().y(), 0, 1e-6) << "without the list there is nothing to take hold of";
}

TEST_F(AnimationPaneTest, optionsChangeWhatWasEditedAndNothingElse)
{
    const auto effects = [this] { return KEzuOperation(slide).sequences[0].effects; };
    animations::choose({ effects()[1].id(), effects()[2].id() });
    const int before = steps();
    // Finds a box by one of its items. The cast at the end gives both returns the same type, which
    // a lambda without a declared one needs.
    const auto boxAt = [](KxVynAnimationOptionsDlg &dialog, const char *item) {
        for (KComboBox *box : dialog.findChildren<KComboBox *>()) {
            if (box->findText(QLatin1String(item)) >= 0)
                return box;
        }
        return static_cast<KComboBox *>(nullptr);
    };
    {
        KxVynAnimationOptionsDlg dialog(window);
        dialog.accept();
        EXPECT_EQ(steps(), before) << "OK alone is no change";
    }
    {
        KxVynAnimationOptionsDlg dialog(window);
        KComboBox *repeats = boxAt(dialog, "Until Next Click");
        ASSERT_TRUE(repeats);
        // A text that is no number keeps the dialog open: accept() returns without setting the
        // result, and the same dialog then takes the corrected value.
        repeats->setEditText(QStringLiteral("many"));
        dialog.accept();
        EXPECT_NE(dialog.result(), QDialog::Accepted);
        repeats->setEditText(QStringLiteral("3"));
        dialog.accept();
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
    }
    // The refused attempt left nothing behind, and both effects were changed in one step.
    EXPECT_EQ(steps(), before + 1);
    EXPECT_EQ(effects()[1].repeatCount(), 3);
    EXPECT_EQ(effects()[2].repeatCount(), 3);
    EXPECT_EQ(effects()[0].repeatCount(), 1);
    EXPECT_EQ(presetOf(effects()[2])->name, QStringLiteral("Fly In"));
    slide->getShapeTree()->childAt(0)->textFrame()->ensureTextStream()->InsertText(0, 0, u"Plans", 5, nullptr, 0);
    {
        KxVynAnimationOptionsDlg dialog(window);
        EXPECT_EQ(dialog.findChild<QComboBox *>(QStringLiteral("cmbAnimateObject"))->count(), 1) << "an empty place doesn't show";
        // Moves both effects out of the main sequence into a new one that begins when the title is
        // clicked, hence two sequences below.
        dialog.findChild<QAbstractButton *>(QStringLiteral("rbStartEffectOnClick"))->click();
        dialog.accept();
    }
    const KEzuOperation timing(slide);
    ASSERT_EQ(timing.sequences.size(), 2u);
    EXPECT_EQ(timing.sequences[1].effects.size(), 2u);
    EXPECT_EQ(timing.sequences[1].trigger, slide->getShapeTree()->childAt(0)->id());
}

TEST_F(AnimationPaneTest, effectsKeepTheirStartsWhenTheyGetATriggerAndLoseIt)
{
    slide->getShapeTree()->childAt(0)->textFrame()->ensureTextStream()->InsertText(0, 0, u"Plans", 5, nullptr, 0);
    KEzuOperation timing(slide);
    auto &effects = timing.sequences[0].effects;
    effects[1].setStart(KEzuEffect::AfterPrevious);
    effects[2].setStart(KEzuEffect::WithPrevious);
    const int appear = effects[0].id(), fade = effects[1].id(), fly = effects[2].id();
    timing.store();
    const auto give = [this](const std::vector<int> &ids, const char *choice) {
        animations::choose(ids);
        KxVynAnimationOptionsDlg dialog(window);
        dialog.findChild<QAbstractButton *>(QLatin1String(choice))->click();
        dialog.accept();
    };
    // Writes each effect as its name and the number of its start, where 1 is on click, 2 with and
    // 3 after the previous one. A bar ends each sequence that isn't empty, so "Appear1 Fade3 | "
    // is one sequence of two effects.
    const auto played = [this] {
        std::string told;
        const KEzuOperation now(slide);
        for (const KEzuSequence &sequence : now.sequences) {
            for (const KEzuEffect &effect : sequence.effects)
                told += presetOf(effect)->name.toStdString() + "0123"[effect.start()] + ' ';
            told += sequence.effects.empty() ? "" : "| ";
        }
        return told;
    };
    const std::string before = played();
    EXPECT_EQ("Appear1 Fade3 Fly In2 Right1 | ", before);
    // All three choices contain Appear, and Fade and Fly In hang on its click. So the result is
    // the same whether they were chosen, too, or not, and in whatever order.
    for (const std::vector<int> &chosen : { std::vector<int> { fade, appear }, { fly, appear, fade }, { appear } }) {
        give(chosen, "rbStartEffectOnClick"); // in the order in which they were clicked
        EXPECT_EQ("Right1 | Appear1 Fade3 Fly In2 | ", played()) << "what follows them would begin by itself";
        // Choosing Appear alone brings the whole group back to the main sequence. It is put at the
        // end, after Right.
        give({ appear }, "rbClickAnimateSequence");
        EXPECT_EQ("Right1 Appear1 Fade3 Fly In2 | ", played());
        second->undo().Undo(0, 2);
        EXPECT_EQ(before, played());
    }
    // Taken without Appear, Fade is the first in its new sequence, so its start turns from 3 to 1.
    // Fly In stays behind and keeps its start with the effect before it, now Appear.
    give({ fade }, "rbStartEffectOnClick");
    EXPECT_EQ("Appear1 Fly In2 Right1 | Fade1 | ", played()) << "nothing comes before it there";
}

TEST_F(AnimationPaneTest, optionsSuitWhatTheEffectDoes)
{
    auto *title = slide->getShapeTree()->childAt(0);
    title->textFrame()->ensureTextStream()->InsertText(0, 0, u"Plans", 5, nullptr, 0);
    KEzuOperation timing(slide);
    const int color = addPreset(&timing, title, *preset(KEzuEffect::Emphasis, "Change Font Color")).front();
    const int font = addPreset(&timing, title, *preset(KEzuEffect::Emphasis, "Change Font")).front();
    timing.find(font)->setDuration(5000);
    timing.store();
    const auto choose = [](QDialog &dialog, const char *name, int index) {
        auto *box = dialog.findChild<QComboBox *>(QLatin1String(name));
        box->setCurrentIndex(index);
        // Qt emits activated only when the user picks an item, not for setCurrentIndex(), so it is
        // sent by hand for whatever listens to it.
        Q_EMIT box->activated(index);
    };
    // Returns a copy, since the operation that it comes from ends with the statement. The id must
    // exist on the slide.
    const auto effect = [&](int id) { return *KEzuOperation(slide).find(id); };

    EXPECT_TRUE(usualTextDelay(effect(font)).isTime) << "a font changes at once, however long it stays";
    animations::choose({ color });
    {
        KxVynAnimationOptionsDlg dialog(window);
        // The speed is typed before the style is changed, to show that picking another way through
        // the colours doesn't put the duration back to the usual one.
        dialog.findChild<QComboBox *>(QStringLiteral("cmbSpeed"))->setEditText(QStringLiteral("7"));
        choose(dialog, "cmbStyle", int(ColorMode::Clockwise));
        dialog.accept();
    }
    EXPECT_EQ(effect(color).duration(), 7000) << "only the way through the colours is another one";
    {
        KxVynAnimationOptionsDlg dialog(window);
        EXPECT_TRUE(dialog.findChild<QComboBox *>(QStringLiteral("cmbRepeatCount"))->isEnabled());
        choose(dialog, "cmbStyle", int(ColorMode::AtOnce));
        // A change at once has no duration to choose: the speed says so and repeating makes no
        // sense, so its box is disabled until another style is chosen.
        EXPECT_EQ(dialog.findChild<QComboBox *>(QStringLiteral("cmbSpeed"))->currentText(), QStringLiteral("Until End of Slide"));
        EXPECT_FALSE(dialog.findChild<QComboBox *>(QStringLiteral("cmbRepeatCount"))->isEnabled());
        dialog.accept();
    }
    EXPECT_EQ(GetColorMode(effect(color)), ColorMode::AtOnce);
    EXPECT_TRUE(effect(color).lastsOn());

    const int appear = timing.sequences[0].effects[0].id(), fly = timing.sequences[0].effects[2].id();
    // Letters of an effect with a duration wait a share of it, here 0.1. Appear has none, and a
    // share of nothing would bring all letters at the same time, so its delay is a time, 500.
    for (const auto &own : { std::make_pair(appear, 500.0), std::make_pair(fly, 0.1) }) {
        animations::choose({ own.first });
        KxVynAnimationOptionsDlg dialog(window);
        choose(dialog, "cmbTextUnitEffect", KEzuEffect::ByLetter);
        dialog.accept();
        EXPECT_EQ(textDelay(effect(own.first)).value, own.second) << "what takes no time has no parts";
    }

    // Reads the slide again, because the dialogs above have changed it; storing the older copy
    // would undo their work.
    KEzuOperation slower(slide);
    setTextDelay(slower.find(fly), 0.5);
    slower.store();
    animations::choose({ fly });
    {
        KxVynAnimationOptionsDlg dialog(window);
        EXPECT_EQ(dialog.findChild<QDoubleSpinBox *>(QStringLiteral("dsbTextUnitInterval"))->value(), 50) << "percent";
        // Going from letters to words changes the unit alone. The delay of 0.5, which the dialog
        // shows as 50, must come through unchanged.
        choose(dialog, "cmbTextUnitEffect", KEzuEffect::ByWord);
        dialog.accept();
    }
    EXPECT_EQ(textDelay(effect(fly)).value, 0.5);
}

TEST_F(AnimationPaneTest, effectsMoveByLinesOfTheList)
{
    auto *title = slide->getShapeTree()->childAt(0), *body = slide->getShapeTree()->childAt(1);
    body->textFrame()->ensureTextStream()->InsertText(0, 0, u"One\rTwo\rThree", 13, nullptr, 0);
    KEzuOperation timing(slide);
    timing.sequences[0].effects.clear();
    const std::vector<int> text = addPreset(&timing, body, *preset(KEzuEffect::Entrance, "Fade"), TextBuild::ByParagraph);
    const int box = addPreset(&timing, title, *preset(KEzuEffect::Entrance, "Box")).front();
    const int wipe = addPreset(&timing, title, *preset(KEzuEffect::Entrance, "Wipe")).front();
    // Gives Wipe a trigger and thereby a sequence of its own, so that moving across the border
    // between two sequences can be tried.
    timing.setTriggerShape(wipe, body->id());
    timing.store();
    ASSERT_EQ(text.size(), 3u);
    animations::choose({ box });
    animations::move(-1);
    EXPECT_EQ(order(), QStringLiteral("Box, Fade, Fade, Fade")) << "past the folded text";
    EXPECT_FALSE(animations::canMove(-1));
    // A text is known by its shape and the group of its effects. With it unfolded each paragraph
    // is a line, so the next move passes one of them and not all three.
    animations::setUnfoldedTexts({ { body->id(), KEzuOperation(slide).find(text[0])->group() } });
    animations::move(1);
    EXPECT_EQ(order(), QStringLiteral("Fade, Box, Fade, Fade"));
    // This is the last effect of the main sequence, so one line further down would be the
    // triggered sequence. A single paragraph may not leave the others, neither by a step nor by a
    // direct move.
    animations::choose({ text[2] });
    EXPECT_FALSE(animations::canMove(1)) << "a text goes into another sequence as a whole";
    EXPECT_NE(S_OK, animations::moveTo({ text[2] }, 1, 0));
    animations::choose({ wipe });
    animations::move(-1);
    EXPECT_EQ(order(), QStringLiteral("Fade, Box, Fade, Fade, Wipe")) << "into the sequence before";
    // Wipe was the only effect with that trigger, so no sequence is left below for it to go to.
    EXPECT_FALSE(animations::canMove(1)) << "the click on the text begins nothing any more";
}

TEST_F(AnimationPaneTest, effectsWithTheSamePropertyShareItsMenu)
{
    KEzuOperation timing(slide);
    auto *title = slide->getShapeTree()->childAt(0);
    std::vector<int> ids;
    for (const char *name : { "Box", "Circle", "Blinds" })
        ids.push_back(addPreset(&timing, title, *preset(KEzuEffect::Entrance, name)).front());
    const int spin = addPreset(&timing, title, *preset(KEzuEffect::Emphasis, "Spin")).front();
    const int typewriter = addPreset(&timing, title, *preset(KEzuEffect::Entrance, "Color Typewriter")).front();
    timing.store();
    animations::choose({ ids[0], ids[1] });
    // The value converts to false when the chosen effects have no property in common, or none that
    // offers a choice. Box and Circle share theirs, and adding Blinds ends that.
    EXPECT_TRUE(readEffectPropertyValue());
    EXPECT_EQ(readEffectPropertyValue().label, QStringLiteral("Di&rection:"));
    animations::choose(ids);
    EXPECT_FALSE(readEffectPropertyValue()) << "blinds don't go in and out";
    animations::choose({ typewriter });
    EXPECT_FALSE(readEffectPropertyValue()) << "its menu would be empty";
    animations::choose({ spin });
    // The sign of the angle is the direction: -90 reads as 90 degrees counterclockwise.
    animations::changeSelected([](KEzuOperation &, KEzuEffect &effect) { setEffectAmount(&effect, EffectCatalogueEntry::Angle, -90); });
    EXPECT_EQ(readEffectPropertyValue().text, QStringLiteral("90\u00B0 Counterclockwise"));
}

TEST_F(AnimationPaneTest, lockedPathsStayWhereTheyAre)
{
    drawing::ShapeVisual *title = slide->getShapeTree()->childAt(0)->getActiveShapeVisual();
    // Stores a path turned by 30 degrees, then moves the title by 720 to the right and 360 up in
    // one step. The start is read while the guard still lives, so the path has to follow during
    // the move and not only when the step ends.
    const auto startAfterMove = [&](bool locks) {
        KEzuOperation timing(slide);
        TurnedPath path = timing.sequences[0].effects[3].turnedPath();
        path.rotation = 30;
        timing.sequences[0].effects[3].setTurnedPath(path);
        timing.sequences[0].effects[3].setPathLocked(locks);
        timing.store();
        KTransToolGuard step(&second->undo(), u"Move");
        title->setAnchorRect(title->getAnchorRect().translated(720, -360));
        step.done = 1;
        return QPointF(KEzuOperation(slide).sequences[0].effects[3].path().elementAt(0));
    };
    // An unlocked path is relative to its shape and goes along, so its start stays at zero.
    EXPECT_EQ(startAfterMove(false), QPointF());
    const QPointF start = startAfterMove(true);
    const QSizeF page = slideSize(second->coreDocument());
    // To stay in place on the slide, a locked path shifts against the move, in shares of the
    // slide's size. The turn must neither bend this shift nor get lost.
    EXPECT_NEAR(start.x(), -720 / page.width(), 1e-4);
    EXPECT_NEAR(start.y(), 360 / page.height(), 1e-4);
    EXPECT_EQ(KEzuOperation(slide).sequences[0].effects[3].turnedPath().rotation, 30);
    // One step takes back the move and the correction of the path together.
    second->undo().Undo(0, 1);
    EXPECT_EQ(QPointF(KEzuOperation(slide).sequences[0].effects[3].path().elementAt(0)), QPointF());
}

TEST_F(AnimationPaneTest, effectsOfTheLayoutCanBeTakenOver)
{
    // What moves by itself inherits nothing.
    KEzuOperation own(slide);
    own.sequences[0].effects.clear();
    own.store();
    // The layout's timing, to which the effect is added on the placeholder that the title follows.
    KEzuOperation above(slide->getFollowedSlide());
    auto *title = dynamic_cast<VynIndividualShape *>(slide->getShapeTree()->childAt(0));
    title->textFrame()->ensureTextStream()->InsertText(0, 0, u"Plans", 5, nullptr, 0);
    addPreset(&above, title->follow(), *preset(KEzuEffect::Entrance, "Fade"));
    above.store();
    const auto labels = [this] {
        QStringList places;
        for (const InheritedEffectRecord &row : inheritedRows(slide))
            places.append(effectCatalogueName(row.preset) + QLatin1Char(' ') + row.place);
        return places.join(QStringLiteral(", "));
    };
    EXPECT_EQ(labels(), QStringLiteral("Fade Layout: Title"));
    // Taken while the effect is still inherited, as the measure for the copy, which must play just
    // as long.
    const double length = SlideTimeLine(slide).duration(0, 0);
    const int before = steps();
    EXPECT_EQ(S_OK, animations::copyInherited());
    EXPECT_EQ(order(), QStringLiteral("Fade"));
    EXPECT_EQ(steps(), before + 1);
    EXPECT_EQ(labels(), QString());
    EXPECT_EQ(SlideTimeLine(slide).stepCount(), 1) << "it doesn't play twice";
    EXPECT_EQ(SlideTimeLine(slide).duration(0, 0), length);
    // What people delete then doesn't come back from the layout.
    EXPECT_EQ(S_OK, animations::remove());
    EXPECT_EQ(SlideTimeLine(slide).stepCount(), 0);
    second->undo().Undo(0, 2);
    EXPECT_EQ(labels(), QStringLiteral("Fade Layout: Title"));
    EXPECT_EQ(SlideTimeLine(slide).duration(0, 0), length);

    // Covers the five letters of the title, so that it is empty when the effect is copied again.
    // The copy then takes no time, but gets its full length back with the text.
    const TxBeanGCPRange all { 0, 5 };
    static_cast<KTextStreamBase *>(title->textFrame()->ensureTextStream())->DeleteText(&all, 1, 0, 0);
    EXPECT_EQ(S_OK, animations::copyInherited());
    EXPECT_EQ(SlideTimeLine(slide).duration(0, 0), 0) << "nobody waits for an empty title";
    title->textFrame()->ensureTextStream()->InsertText(0, 0, u"Plans", 5, nullptr, 0);
    EXPECT_EQ(SlideTimeLine(slide).duration(0, 0), length);
}

TEST_F(AnimationPaneTest, whatIsAddedTogetherBeginsTogether)
{
    for (const int i : { 0, 1 }) {
        drawing::AbstractShape *own = slide->getShapeTree()->childAt(i);
        own->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"one\rtwo", 7, nullptr, 0);
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        ASSERT_EQ(S_OK, createZavShape(second, own, shape.put()));
        // The first shape replaces the selection and the second is added to it, so both are
        // selected when the effect is applied.
        ASSERT_EQ(S_OK, shape->Select(KVariant(i == 0)));
    }
    // The effects that the title had from the fixture are replaced, which is why just three starts
    // are expected: one for the title and two for the lines of the body.
    EXPECT_EQ(S_OK, animations::apply(preset(KEzuEffect::Entrance, "Fade"), animations::Others::Go));
    std::vector<KEzuEffect::Start> starts;
    for (const KEzuEffect &effect : timingOf(slide)->sequences[0].effects)
        starts.push_back(effect.start());
    EXPECT_EQ(starts, (std::vector<KEzuEffect::Start> { KEzuEffect::OnClick, KEzuEffect::WithPrevious, KEzuEffect::OnClick })) << "a title as a whole, the lines below it one by one";
}

TEST_F(AnimationPaneTest, diagramsGoOnComingPointByPoint)
{
    const auto select = [this](drawing::AbstractShape *own) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        EXPECT_EQ(S_OK, createZavShape(second, own, shape.put()));
        EXPECT_EQ(S_OK, shape->Select(KVariant(true)));
    };
    drawing::AbstractShape *text = slide->getShapeTree()->childAt(1);
    text->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"one\rtwo", 7, nullptr, 0);
    select(text);
    EXPECT_EQ(S_OK, animations::apply(preset(KEzuEffect::Entrance, "Fade"), animations::Others::Go));
    drawing::GroupShape *diagram = nullptr;
    {
        // Turning the text into a diagram is one step. The two effects must pass from the
        // paragraphs to the points of the diagram, each still waiting for its click.
        KTransToolGuard guard(&second->undo(), u"diagram");
        diagram = textToDiagram(text, {});
        guard.done = 1;
    }
    ASSERT_TRUE(diagram);
    // Writes a bar before each effect that waits for a click. The title still has the fixture's
    // effects, as applying to another shape doesn't touch them, so they are left out.
    const auto moved = [this] {
        QString moved;
        for (const KEzuEffect &effect : timingOf(slide)->sequences[0].effects) {
            if (effect.shape() == slide->getShapeTree()->childAt(0)->id())
                continue; // the title
            moved += (effect.start() == KEzuEffect::OnClick ? QStringLiteral("|") : QString()) + presetOf(effect)->name;
        }
        return moved.toStdString();
    };
    EXPECT_EQ("|Fade|Fade", moved());
    select(diagram);
    EXPECT_EQ(S_OK, animations::apply(preset(KEzuEffect::Entrance, "Box"), animations::Others::Go));
    EXPECT_EQ("|Box|Box", moved());
    // Chooses one point inside the diagram, so only its effect is replaced and the first point
    // keeps Box.
    select(diagram->childAt(1));
    EXPECT_EQ(S_OK, animations::apply(preset(KEzuEffect::Entrance, "Appear"), animations::Others::Go));
    EXPECT_EQ("|Box|Appear", moved());
}

TEST_F(AnimationPaneTest, numbersThatCountLeadTheGallery)
{
    const auto *gallery = qobject_cast<KGalleryCommand *>(KCommandFactory::createCommand(QStringLiteral("KxVynAnimaCommand"), window, pane));
    ASSERT_TRUE(gallery);
    QStringList names;
    for (int i = 0; i < gallery->dataSource()->count(); ++i)
        names.append(gallery->dataSource()->element(i)->text());
    // Headings are elements of the gallery too, so the one after "Entrance" is the first effect of
    // that group. value() gives an empty text when the index is out of range.
    EXPECT_EQ(names.value(names.indexOf(QStringLiteral("Entrance")) + 1), findEffectCatalogueEntry(KEzuEffect::Entrance, DynamicNumberEffect)->name);
}

TEST_F(AnimationPaneTest, keysGoWherePeopleSeeThem)
{
    QScrollArea area(window);
    area.setWidgetResizable(true);
    area.setWidget(pane);
    // Much lower than the pane, so that part of its controls lie outside and have to be scrolled
    // to.
    area.resize(360, 300);
    area.show();
    QCoreApplication::processEvents();
    list->setFocus(Qt::TabFocusReason);
    for (int i = 0; i < 12; ++i) {
        key(pane->focusWidget(), Qt::Key_Tab);
        // A widget that is scrolled out has an empty visible region. Each Tab must therefore bring
        // the control that gets the keys into view.
        EXPECT_FALSE(pane->focusWidget()->visibleRegion().isEmpty()) << i;
    }
    list->setSelected({});
    list->setFocus(Qt::TabFocusReason);
    key(list, Qt::Key_Menu);
    EXPECT_EQ(1u, list->selected().size()) << "its menu is for the effect that has the keys";
    // Closes the menu that the key opened, which would otherwise stay with the pane; deleting null
    // is harmless if there is none.
    delete pane->findChild<QMenu *>();
    // The scroll area owns the pane and would delete it at the end of the test. Taking it out and
    // giving it back to the window leaves the ownership as the fixture set it up.
    area.takeWidget()->setParent(window);
}
