// Tablets: what one finger and two do to the window.
#include "core/app/gallery/gradient_stops.h"
#include "core/app/taskpane/format_pane.h"
#include "core/app/view/scroll_bar.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/shell/window/front_for_tests.h"

#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>
#include <QTouchDevice>
#include <private/qinputmethod_p.h>
#include <qpa/qplatforminputcontext.h>
#include <qpa/qwindowsysteminterface.h>

Q_GUI_EXPORT void qt_handleTouchEvent(QWindow *window, QTouchDevice *device, const QList<QTouchEvent::TouchPoint> &points, Qt::KeyboardModifiers);

namespace {

struct FingersTest : FrontTest {
    FingersTest()
    {
        // Thirteen more slides give the thumbnails and the sorter something to scroll.
        for (int i = 1; i < 14; ++i) {
            zbase::tv_stdptr<ISlide> slide;
            newSlide(second->coreDocument(), i, vyLayoutTitle, slide.put());
        }
        settle();
    }
    static QTouchDevice *screen()
    {
        // Made and registered at first use, then shared by the tests that follow.
        static QTouchDevice *made = [] {
            auto *device = new QTouchDevice;
            device->setType(QTouchDevice::TouchScreen);
            QWindowSystemInterface::registerTouchDevice(device);
            return device;
        }();
        return made;
    }
    void touch(QWidget *widget, Qt::TouchPointState state, const std::vector<QPoint> &places)
    {
        QList<QTouchEvent::TouchPoint> points;
        for (const QPoint &place : places) {
            // Fingers are numbered from 1 by their place in the list. The toolkit follows a finger
            // by this number, so press, move and release must name them in the same order.
            QTouchEvent::TouchPoint point(points.size() + 1);
            point.setState(state);
            point.setPressure(1);
            // Places come in the widget's own coordinates, while the touch goes to the whole
            // window and the screen.
            point.setPos(widget->mapTo(widget->window(), place));
            point.setScreenPos(widget->mapToGlobal(place));
            points.append(point);
        }
        qt_handleTouchEvent(widget->window()->windowHandle(), screen(), points, Qt::NoModifier);
        QCoreApplication::processEvents();
    }
    /// held: milliseconds before it moves
    void push(QWidget *widget, const std::vector<QPoint> &from, const std::vector<QPoint> &to, int held = 0)
    {
        touch(widget, Qt::TouchPointPressed, from);
        wait(held);
        constexpr int Steps = 10;
        for (int i = 1; i <= Steps; ++i) {
            std::vector<QPoint> now;
            // Multiplies before it divides, as i / Steps alone would be 0 until the last step.
            // From 150 to 50 the finger passes 140, 130 and so on, and ends exactly at 50. Both
            // lists need the same length.
            for (size_t f = 0; f < from.size(); ++f)
                now.push_back(from[f] + (to[f] - from[f]) * i / Steps);
            touch(widget, Qt::TouchPointMoved, now);
            wait(5);
        }
        wait(150); // it comes to rest
        touch(widget, Qt::TouchPointReleased, to);
        settle();
    }
    KxVynView *pane(int kind)
    {
        // The first visible view of that kind in the document in front, or null.
        for (KxVynView *view : window->currentDocumentWindow()->findChildren<KxVynView *>()) {
            if (view->paneKind() == kind && view->isVisible())
                return view;
        }
        return nullptr;
    }
    /// The window's system took the touch for itself.
    void cancel(QWidget *widget)
    {
        QWindowSystemInterface::handleTouchCancelEvent(widget->window()->windowHandle(), screen());
        QCoreApplication::processEvents();
    }
    /// Places in points, on the slide and in its pane.
    zbase::tv_stdptr<vynoldapi::Shape> addShape(float x, float y, float width, float height)
    {
        zbase::tv_stdptr<vynoldapi::Shapes> shapes;
        zbase::tv_stdptr<vynoldapi::Shape> added;
        // Goes to the first slide by way of the interface for scripts, so the sizes are those a
        // macro would give.
        createShapes(second, second->coreDocument()->slides()->item(0)->getShapeTree(), shapes.put());
        shapes->AddShape(oldapi::ZavAutoShapeType(1), x, y, width, height, added.put());
        settle();
        return added;
    }
    QPoint placeOf(float x, float y)
    {
        // Goes from points on the slide to pixels of the screen, then into the pane. The result
        // holds only for the present zoom and scroll position, so ask again after either changes.
        const auto document = zbase::queryInterface<vynoldapi::DocumentWindow>(second->GetActiveDocumentWindow());
        int32_t screenX = 0, screenY = 0;
        document->SlideToScreenPixelsX(x, &screenX);
        document->SlideToScreenPixelsY(y, &screenY);
        return pane(SlideView)->mapFromGlobal({ screenX, screenY });
    }
    std::vector<ISlide *> order()
    {
        std::vector<ISlide *> all;
        // item() gives null past the last slide, which ends the loop. The pointers serve to
        // compare the order, nothing is owned.
        while (ISlide *slide = second->coreDocument()->slides()->item(int(all.size())))
            all.push_back(slide);
        return all;
    }
};

}

TEST_F(FingersTest, oneScrollsAndMovesOnlyWhatItHeldFirst)
{
    const struct {
        int view, pane;
    } cases[] = { { ViewType::Normal, ThumbnailsView }, { ViewType::SlideSorter, SorterView } };
    for (const auto &c : cases) {
        front()->put_ViewType(c.view);
        settle();
        KxVynView *list = pane(c.pane);
        ASSERT_TRUE(list) << c.pane;
        const auto before = order();
        const ISlideBase *current = selection::slide().get();
        // Half the height upwards: in a list 400 high from 300 to 100.
        const QPoint from(list->width() / 4, list->height() * 3 / 4), to = from - QPoint(0, list->height() / 2);
        const int place = list->verticalBar()->getScrollObject()->value();
        // Without a rest the push scrolls: order and current slide stay, and the bar moves on.
        push(list, { from }, { to });
        EXPECT_EQ(before, order()) << c.pane;
        EXPECT_LT(place, list->verticalBar()->getScrollObject()->value()) << c.pane;
        EXPECT_EQ(current, selection::slide().get()) << c.pane;
        // After a second of rest the same way takes hold of the slide below the finger, which
        // becomes the current one.
        push(list, { from }, { to }, 1000);
        EXPECT_NE(current, selection::slide().get()) << "it drags what lies there: " << c.pane;
    }
}

TEST_F(FingersTest, oneMovesAndSizesShapesWhereverTheCursorIs)
{
    const auto shape = addShape(100, 100, 200, 100);
    const auto slide = pane(SlideView);
    // The pointer waits far from the shape, so code that asks for it instead of the finger's place
    // would miss.
    QCursor::setPos(slide->mapToGlobal(placeOf(600, 400)));
    settle();
    // From the middle of the shape 100 to the right and 200 down, so its corner goes from 100, 100
    // to 200, 300, give or take what snapping adds.
    push(slide, { placeOf(200, 150) }, { placeOf(300, 350) });
    float left = 0, top = 0, width = 0;
    shape->get_Left(&left);
    shape->get_Top(&top);
    constexpr float Snapped = 12;
    EXPECT_NEAR(200, left, Snapped);
    EXPECT_NEAR(300, top, Snapped);

    // Reckoned from where the shape really came to lie, as snapping may have moved it by a few
    // points.
    const QPoint beside(11, 11), corner = placeOf(left + 200, top + 100) + beside; // nobody sees the handle below a finger
    push(slide, { corner }, { corner + QPoint(60, 0) });
    shape->get_Width(&width);
    EXPECT_LT(200 + Snapped, width);
}

TEST_F(FingersTest, menusOfEffectsOpenAtTheirMarksWhereverTheCursorIs)
{
    loadMacros("function Add() { const s = ActivePresentation.Slides(1); s.TimeLine.MainSequence.AddEffect(s.Shapes.AddShape(1, 100, 100, 200, 100), 10); runCommand('CustomAnimation'); }");
    runMacro(QStringLiteral("Add"));
    wait(500);
    KxVynView *slide = pane(SlideView);
    QCursor::setPos(slide->mapToGlobal(placeOf(600, 400)));
    settle();
    QPoint opened;
    // Catches the place where a menu is asked for. It refers to a local variable, so it has to be
    // taken out again before the test ends.
    KEzuDocService::get().openMenu = [&opened](const QPoint &at) { opened = at; };
    const QPoint corner = placeOf(100, 100);
    QPoint pressed;
    // Feels its way left from the shape's corner, 4 pixels at a time up to 36, until a press on a
    // mark reports a menu.
    for (int aside = 4; opened.isNull() && aside < 40; aside += 4) {
        pressed = corner + QPoint(-aside, 8);
        press(slide, pressed, Qt::RightButton);
        // A press beside the mark may open another menu, which would swallow the next press.
        if (QWidget *menu = QApplication::activePopupWidget())
            menu->close();
    }
    // If no mark was found, opened is still 0, 0 and the distance shows it.
    EXPECT_GE(2, (slide->mapToGlobal(pressed) - opened).manhattanLength());
    KEzuDocService::get().openMenu = nullptr;
}

TEST_F(FingersTest, oneScrollsPanesFromAnyWordAndFoldsNoHeading)
{
    QScrollArea area;
    auto *stops = new KGradientStopsPanel;
    area.setWidget(stops);
    // Much lower than the panel, so that there is something to scroll.
    area.resize(300, 60);
    area.show();
    QCoreApplication::processEvents();
    QWidget *word = stops->findChildren<QLabel *>().first();
    // Scrolls down to the word first, as a push downwards needs a way back towards the top.
    area.ensureWidgetVisible(word);
    const int place = area.verticalScrollBar()->value();
    push(word, { { 5, 5 } }, { { 5, 25 } });
    EXPECT_GT(place, area.verticalScrollBar()->value());

    KxFormatGroup *group = KxFormatGroup::create(1, QStringLiteral("LINE"), new KxFormatGroupContent(nullptr), nullptr);
    // The area deletes the panel it held, and word with it: neither may be used from here on.
    area.setWidget(group);
    group->resize(200, 200);
    const bool isOpen = group->isOpen();
    const QPoint heading(20, 5), below(20, 190);
    // Pressed below and let go on the heading: that is no click on it. A press that begins and
    // ends there, as in the next step, does fold.
    drag(group, { below, heading }, 0);
    EXPECT_EQ(isOpen, group->isOpen());
    press(group, heading);
    EXPECT_NE(isOpen, group->isOpen());
}

TEST_F(FingersTest, whatTheSystemTakesIsNoClick)
{
    QPushButton button;
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&clicks] { ++clicks; });
    button.resize(100, 50);
    button.show();
    QCoreApplication::processEvents();
    // A button takes no touches itself, so the toolkit turns them into presses of the mouse.
    // Cancelling must undo that press without a click.
    touch(&button, Qt::TouchPointPressed, { { 50, 25 } });
    cancel(&button);
    EXPECT_EQ(0, clicks);
    EXPECT_FALSE(button.isDown());
    // A whole tap afterwards counts once, so nothing of the cancelled one is left behind.
    touch(&button, Qt::TouchPointPressed, { { 50, 25 } });
    touch(&button, Qt::TouchPointReleased, { { 50, 25 } });
    EXPECT_EQ(1, clicks);
}

TEST_F(FingersTest, keysComeToTheScreenForTexts)
{
    struct Keyboard : QPlatformInputContext {
        bool isValid() const override { return true; }
        void showInputPanel() override { isShown = true; }
        void hideInputPanel() override { isShown = false; }
        bool isShown = false;
    } keyboard;
    // A reference to the toolkit's own pointer: what is put here is used in place of the
    // platform's input context. It must be null again before keyboard goes out of scope.
    QPlatformInputContext *&inUse = QInputMethodPrivate::get(QGuiApplication::inputMethod())->testContext;
    inUse = &keyboard;
    KxVynView *slide = pane(SlideView);
    const QPoint title(slide->width() / 2, slide->height() * 2 / 5), beside(5, 5);
    // The title comes first, so that the tap beside it finds the keyboard shown and has to hide
    // it.
    for (const QPoint &place : { title, beside }) {
        touch(slide, Qt::TouchPointPressed, { place });
        touch(slide, Qt::TouchPointReleased, { place });
        settle();
        EXPECT_EQ(place == title, keyboard.isShown);
    }
    inUse = nullptr;
}

TEST_F(FingersTest, twoPushAndZoomWithoutATraceInTexts)
{
    KxVynView *slide = pane(SlideView);
    ASSERT_TRUE(slide);
    const auto info = zbase::queryInterface<IKPaneInfo>(slide->coreView());
    const auto zoom = [&] {
        float now = 0;
        info->GetZoom(&now);
        return now;
    };
    const float fit = zoom();
    const QPoint title(slide->width() / 2, slide->height() * 2 / 5), apart(40, 0);
    // The fingers go from 80 pixels apart to 320, four times as far. More than twice the zoom is
    // asked for, which leaves room for limits and steps.
    push(slide, { title - apart, title + apart }, { title - apart * 4, title + apart * 4 });
    const float large = zoom();
    EXPECT_GT(large, fit * 2);
    EXPECT_FALSE(selection::editedText());
    const int place = slide->verticalBar()->getScrollObject()->value();
    // Both go up by 100 and stay as far apart, so the view scrolls and the zoom is exactly what it
    // was.
    push(slide, { title - apart, title + apart }, { title - apart - QPoint(0, 100), title + apart - QPoint(0, 100) });
    EXPECT_LT(place, slide->verticalBar()->getScrollObject()->value());
    EXPECT_EQ(large, zoom());
    EXPECT_FALSE(selection::editedText());

    // Somebody writes: two fingers still lead back.
    touch(slide, Qt::TouchPointPressed, { title });
    // One tap on the title starts writing, the state in which the way back is tried.
    touch(slide, Qt::TouchPointReleased, { title });
    settle();
    EXPECT_TRUE(selection::editedText());
    // From 320 pixels apart to 80, the reverse of the first push.
    push(slide, { title - apart * 4, title + apart * 4 }, { title - apart, title + apart });
    EXPECT_LT(zoom(), large / 2);
}

TEST_F(FingersTest, oneThatStaysOpensTheMenu)
{
    int menus = 0;
    QTimer closer; // some menus wait in a loop of their own
    // Counts and closes whatever menu is open every 50 milliseconds. Timers also run inside a
    // menu's own loop, so the test gets on even where the touch doesn't come back until the menu
    // is gone.
    QObject::connect(&closer, &QTimer::timeout, [&menus] {
        if (QWidget *menu = QApplication::activePopupWidget()) {
            ++menus;
            menu->close();
        }
    });
    closer.start(50);
    // Large enough to lie below the finger in the slide's pane.
    addShape(0, 0, 720, 540);
    for (const int kind : { SlideView, ThumbnailsView }) {
        KxVynView *view = pane(kind);
        const QPoint place(view->width() / 2, view->height() / 4);
        const int before = menus;
        touch(view, Qt::TouchPointPressed, { place });
        wait(1000);
        touch(view, Qt::TouchPointReleased, { place });
        // Time for a second menu, which lifting the finger might open: exactly one is wanted.
        wait(200);
        EXPECT_EQ(before + 1, menus) << kind;
        EXPECT_TRUE(kind == ThumbnailsView || selection::singleShape()) << "that of what lies there";
    }
    QDialog dialog(window);
    // Declared after the dialog, so they go before it and their parent doesn't delete them.
    QLineEdit field(&dialog), other(&dialog);
    other.move(0, 100);
    dialog.show();
    settle();
    // The other field comes first, so the tap on field has to move the focus too, and field has
    // the keys when the finger stays on it.
    for (QLineEdit *tapped : { &other, &field }) {
        touch(tapped, Qt::TouchPointPressed, { { 5, 5 } });
        touch(tapped, Qt::TouchPointReleased, { { 5, 5 } });
        EXPECT_EQ(tapped, dialog.focusWidget());
    }
    menus = 0;
    touch(&field, Qt::TouchPointPressed, { field.rect().center() });
    wait(1000);
    touch(&field, Qt::TouchPointReleased, { field.rect().center() });
    EXPECT_EQ(1, menus) << "people paste by it";
}

TEST_F(FingersTest, oneScrollsListsAndChoosesNothingByAPush)
{
    QListWidget list;
    list.resize(200, 200);
    QMenu menu;
    int chosen = 0;
    for (int i = 0; i < 200; ++i) {
        list.addItem(QString::number(i));
        menu.addAction(QString::number(i), [&chosen] { ++chosen; });
    }
    list.show();
    QCoreApplication::processEvents();
    // Touches go to the viewport, where the rows are. They keep to the finger: 100 pixels up move
    // the bar by 100, within one.
    push(list.viewport(), { { 50, 150 } }, { { 50, 50 } });
    EXPECT_FALSE(list.currentItem());
    EXPECT_NEAR(100, list.verticalScrollBar()->value(), 1);
    // A tap without a move chooses the row that has come to lie there after scrolling.
    touch(list.viewport(), Qt::TouchPointPressed, { { 50, 50 } });
    touch(list.viewport(), Qt::TouchPointReleased, { { 50, 50 } });
    EXPECT_EQ(list.itemAt(50, 50), list.currentItem());
    list.hide();

    // popup() comes back at once, so the test can go on touching the open menu.
    menu.popup({ 0, 0 });
    // Lifting the finger over an entry after a push neither chooses it nor closes the menu. The
    // tap that follows does choose, once.
    push(&menu, { { 30, 400 } }, { { 30, 200 } });
    EXPECT_TRUE(menu.isVisible());
    EXPECT_EQ(0, chosen);
    touch(&menu, Qt::TouchPointPressed, { { 30, 200 } });
    touch(&menu, Qt::TouchPointReleased, { { 30, 200 } });
    EXPECT_EQ(1, chosen);
}
