/*
 * Sends made-up mouse, key and input method events to a KxView in a shown window and compares what
 * the drawing behind it logs with the expected order. The fixture adds one rectangle and lets the
 * event loop run before a test begins. The log grows until it is taken or cleared, so tests empty
 * it before the step they judge. Painting and the caret are checked by counters and grabbed
 * pictures instead. Digit keys and the scroll bar are tested without the fixture.
 */
#include "core/app/view/keys.h"
#include "core/app/view/scroll_bar.h"
#include "core/app/view/view.h"
#include "core/app/view/view_for_tests.h"
#include "core/layer/drag_out.h"
#include "core/layer/paint_turn.h"

#include <QApplication>
#include <QDialog>
#include <QDrag>
#include <QLineEdit>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>

#include <gtest/gtest.h>

#include <ctime>

using namespace drawing;

namespace {

class ViewWidget : public testing::Test {
protected:
    ViewWidget()
    {
        // Covers 1500 to 4500 across and 1500 to 3000 down, so that 2000, 2000 hits it and 9000,
        // 9000 misses.
        red = core->document.add(ShapeRect, { 1500, 1500, 3000, 1500 });
        view->Set_ViewEvent(core->GetViewEvent());
        window.resize(1000, 800);
        view->setGeometry(0, 0, 1000, 760);
        // mouse() and the tests turn twips into pixels with this, so it has to match the view's
        // own resolution.
        core->viewport.dpi = view->logicalDpiX();
        window.show();
        settle();
    }
    void settle()
    {
        for (int i = 0; i < 3; ++i)
            QApplication::processEvents();
    }
    /// Twips of the slide.
    void mouse(QEvent::Type type, double x, double y, Qt::MouseButton button, Qt::KeyboardModifiers keys = {}, ulong time = 0)
    {
        // 1440 twips are an inch: at 96 dpi, 1500 of them become 100 pixels.
        const double pixels = core->viewport.dpi / 1440;
        // Everything but a release claims that the left button is held, so a move without buttons
        // has to be built by hand.
        const Qt::MouseButtons down =
            type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::MouseButtons(Qt::LeftButton);
        QMouseEvent event(type, QPointF(x, y) * pixels, button, down, keys);
        event.setTimestamp(time);
        QApplication::sendEvent(view, &event);
    }
    QString takeLog()
    {
        const QString log = core->events.log.join(' ');
        core->events.log.clear();
        return log;
    }
    // Members go in reverse order: the pointer to the core first, then the window, which deletes
    // the view as its child.
    QWidget window;
    zbase::tv_stdptr<ShownDrawing> core = showDrawing();
    KxView *view = new KxView(&window, core.get(), nullptr, nullptr);
    AbstractShape *red;
};

}

TEST_F(ViewWidget, mouseEventsComeInTheOrderThatToolsRelyOn)
{
    core->events.log.clear();
    mouse(QEvent::MouseButtonPress, 9000, 9000, Qt::LeftButton);
    mouse(QEvent::MouseButtonRelease, 9000, 9000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "101 102 104");
    mouse(QEvent::MouseButtonDblClick, 9000, 9000, Qt::LeftButton);
    mouse(QEvent::MouseButtonRelease, 9000, 9000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "101 105 102 104");
    mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
    // 10 twips are less than a pixel at 96 dpi and give 103 alone. The move to 3000, some 67
    // pixels from the press, puts 10a 106 before its 103, and the release then gives 107 102
    // without a 104.
    mouse(QEvent::MouseMove, 2010, 2000, Qt::NoButton);
    mouse(QEvent::MouseMove, 3000, 2000, Qt::NoButton);
    mouse(QEvent::MouseMove, 4000, 2000, Qt::NoButton);
    mouse(QEvent::MouseButtonRelease, 4000, 2000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "101 103 10a 106 103 103 107 102");
}

// Lines of tables and guides could no longer be moved by less than ten pixels; but long clicks of trembling hands moved pictures.
TEST_F(ViewWidget, littleWaysCountWhereThereIsSomethingToPull)
{
    constexpr double FewPixels = 75; // twips
    // The press is sent at time 0, so these are also how long the button has been down: a moment,
    // and twice what Qt takes for the start of a drag.
    const ulong moments[] = { 1, 2 * ulong(QApplication::startDragTime()) };
    for (const int cursor : { int(CursorArrow), int(CursorMove), int(CursorText), int(CursorColumnBorder), int(CursorGuideVertical), int(CursorSizeRising) }) {
        for (const ulong moment : moments) {
            core->GetCursor()->setCursor(cursor);
            mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
            takeLog();
            mouse(QEvent::MouseMove, 2000 + FewPixels, 2000, Qt::NoButton, {}, moment);
            // Only the long press with a cursor from CursorSizeVertical upwards starts a drag.
            // This compares numbers, so the order of the cursor constants matters.
            EXPECT_EQ(moment == moments[1] && cursor >= CursorSizeVertical ? "10a 106 103" : "103", takeLog()) << cursor;
            mouse(QEvent::MouseButtonRelease, 2000 + FewPixels, 2000, Qt::LeftButton);
        }
    }
}

TEST(KeysOfShow, digitsAreTheirKeysOnFrenchKeyboards)
{
    // The place decides, not the character: 10 gives 1 although the key types an ampersand, and 15
    // gives 6 although it types a minus.
    const struct { int key; quint32 place; const char *text; } cases[] = { { Qt::Key_Ampersand, 10, "&" }, { Qt::Key_Minus, 15, "-" }, { Qt::Key_0, 19, "0" } };
    std::string keys;
    for (const auto &c : cases)
        keys += char(keyOfShow(QKeyEvent(QEvent::KeyPress, c.key, Qt::NoModifier, c.place, 0, 0, c.text)));
    EXPECT_EQ("160", keys);
}

TEST_F(ViewWidget, aSystemDragTakesTheReleaseButNotTheNextPress)
{
    mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
    // Never executed; that it exists as a child of the view is enough. It leaves the stack before
    // the view goes, so it isn't deleted twice.
    QDrag drag(view); // as text makes one when it leaves its frame
    mouse(QEvent::MouseMove, 3000, 2000, Qt::NoButton);
    takeLog();
    mouse(QEvent::MouseButtonPress, 9000, 9000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "101");
}

TEST_F(ViewWidget, clicksAreIgnoredWhileAnotherProgramTakesADrop)
{
    const auto click = [this] {
        for (const auto type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease })
            mouse(type, 9000, 9000, Qt::LeftButton);
        return takeLog();
    };
    {
        const ClicksDuringDrop drop;
        settle();
        EXPECT_EQ(click(), "");
    }
    EXPECT_NE(click(), "");
}

TEST_F(ViewWidget, aReleaseThatNobodySawLeavesNoButtonPressed)
{
    mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
    takeLog();
    // Says that no button is held, which mouse() can't for a move; the view has to make up the 102
    // itself.
    QMouseEvent move(QEvent::MouseMove, QPointF(400, 300), Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    QApplication::sendEvent(view, &move);
    EXPECT_EQ(takeLog(), "102 103") << "nothing is dragged";
    mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
    mouse(QEvent::MouseButtonPress, 9000, 9000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "101 102 101");
}

TEST_F(ViewWidget, aDialogThatComesBetweenLeavesNoButtonPressed)
{
    // Opened by the double click itself, which waits for the dialog.
    core->events.onDoubleClick = [this] {
        QDialog dialog(&window);
        // Fires in the loop of exec and closes the dialog; without it the test would hang.
        QTimer::singleShot(0, &dialog, &QDialog::accept);
        dialog.exec();
    };
    mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
    mouse(QEvent::MouseButtonRelease, 2000, 2000, Qt::LeftButton);
    core->events.log.clear();
    mouse(QEvent::MouseButtonDblClick, 9000, 9000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "") << "its first click closed something else";
    mouse(QEvent::MouseButtonDblClick, 2000, 2000, Qt::LeftButton);
    EXPECT_EQ(takeLog(), "101 105 102");
    // Claims the left button, yet gives no 10a 106: the press ended with the dialog.
    mouse(QEvent::MouseMove, 4000, 2000, Qt::NoButton);
    EXPECT_EQ(takeLog(), "103") << "nothing is dragged";

    // Opened by something else meanwhile.
    mouse(QEvent::MouseButtonPress, 9000, 9000, Qt::LeftButton);
    QDialog dialog(&window);
    dialog.open();
    EXPECT_EQ(takeLog(), "101 102");
}

TEST_F(ViewWidget, onlyWhatChangedIsRepainted)
{
    mouse(QEvent::MouseButtonPress, 2000, 2000, Qt::LeftButton);
    mouse(QEvent::MouseMove, 3000, 2000, Qt::NoButton);
    settle();
    const int before = core->events.paints;
    for (int x = 3000; x < 6000; x += 500) {
        mouse(QEvent::MouseMove, x, 2000, Qt::NoButton);
        settle();
    }
    EXPECT_EQ(core->events.paints, before) << "a drag draws above the slide";

    mouse(QEvent::MouseButtonRelease, 5500, 2000, Qt::LeftButton);
    settle();
    const double pixels = core->viewport.dpi / 1440;
    const QRect painted = core->events.painted.boundingRect();
    // Dragged by 3500 twips, from 2000 to 5500, the shape now ends at 8000. Its old and new places
    // together span 1500 to 8000, which is 6500 wide.
    EXPECT_TRUE(painted.contains(QRectF(1500 * pixels, 1500 * pixels, 6500 * pixels, 1500 * pixels).toRect()));
    EXPECT_LT(painted.height(), 3500 * pixels);

    // A hidden view isn't asked for paints, and misses nothing.
    window.hide();
    const int hidden = core->events.paints;
    red->setRotation(Angle::fromDegree(30));
    settle();
    EXPECT_EQ(core->events.paints, hidden);
    window.show();
    settle();
    EXPECT_EQ(core->events.painted.boundingRect(), view->rect());
}

/// Two bars, each of which takes a turn of its own.
struct SlowPage : zbase::KNonAddRefReleaseUnknown<KViewEventImpl<>> {
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    HRESULT OnPaint(zpt::PainterExt *painter) override
    {
        ++turns;
        // Each bar is a step of the turn, which may pause after it and leave the rest for later.
        PaintTurn::offered()->run([&] {
            for (const QRect &bar : { QRect(0, 0, 20, 100), QRect(20, 0, 20, 100) }) {
                PaintTurn::running()->arrive([&] {
                    for (const std::clock_t begin = std::clock(); std::clock() - begin < CLOCKS_PER_SEC * 0.41;) { }
                    painter->painter()->fillRect(bar, color);
                    return true;
                });
            }
        });
        return S_OK;
    }
    QColor color = Qt::red;
    int turns = 0;
};

TEST_F(ViewWidget, answersWhileALongPageIsPainted)
{
    SlowPage page;
    view->Set_ViewEvent(&page);
    const auto shown = [this](int x) { return view->grab().toImage().pixelColor(x, 50); };
    EXPECT_EQ(QColor(Qt::red), shown(10));
    EXPECT_NE(QColor(Qt::red), shown(30));
    // What changes meanwhile changes all of it.
    page.color = Qt::blue;
    // Lies in the first bar only, yet both have to turn blue: what is already painted can't be
    // kept.
    const RECT changed { 0, 0, 5, 5 };
    view->Invalidate(&changed);
    while (page.turns < 10 && shown(30) != page.color)
        QCoreApplication::processEvents();
    EXPECT_EQ(QColor(Qt::blue), shown(10));
    // At least four grabs were made, so a grab doesn't always begin a turn.
    EXPECT_EQ(3, page.turns);
    // The page lives on the stack and the view outlives it.
    view->Set_ViewEvent(nullptr);
}

TEST_F(ViewWidget, aCaretShowsOnlyWhereKeysGo)
{
    QLineEdit box(&window);
    box.show();
    QApplication::setActiveWindow(&window);
    view->setFocus();
    settle();
    const auto shown = [&] { return view->grab().toImage(); };
    const QImage without = shown();
    ICaret *caret = core->GetCoreCaret();
    caret->put_Left(20);
    caret->put_Top(20);
    caret->put_Height(20);
    caret->put_Width(2);
    caret->put_Visible(1);
    EXPECT_NE(shown(), without);
    box.setFocus(Qt::PopupFocusReason);
    EXPECT_NE(shown(), without) << "it stays below a menu";
    // The view takes the focus back first, so that the box gets it anew, this time not for a
    // popup.
    view->setFocus();
    box.setFocus();
    EXPECT_EQ(shown(), without);
    view->setFocus();
    EXPECT_NE(shown(), without);
}

TEST_F(ViewWidget, keysAndTextReachTheView)
{
    core->events.log.clear();
    QKeyEvent shifted(QEvent::KeyPress, Qt::Key_A, Qt::ShiftModifier, "A");
    QApplication::sendEvent(view, &shifted);
    // With Control and Shift the key gives only its code; with Control and Alt, the next one gives
    // only its text.
    QKeyEvent command(QEvent::KeyPress, Qt::Key_Greater, Qt::ControlModifier | Qt::ShiftModifier, ">");
    QApplication::sendEvent(view, &command);
    QKeyEvent other(QEvent::KeyPress, Qt::Key_At, Qt::ControlModifier | Qt::AltModifier, "@");
    QApplication::sendEvent(view, &other);
    QKeyEvent menu(QEvent::KeyPress, Qt::Key_Y, Qt::AltModifier, "y");
    QApplication::sendEvent(view, &menu);
    // For letters of other scripts the place of the key gives the code: 56 gives 66, the code of
    // B, and 60 gives 190, the same as the Greater key above.
    constexpr quint32 PlaceOfB = 56;
    QKeyEvent hebrew(QEvent::KeyPress, 0x05E0, Qt::NoModifier, PlaceOfB, 0, 0, QString::fromUtf8("נ"));
    QApplication::sendEvent(view, &hebrew);
    constexpr quint32 PlaceOfFullStop = 60;
    QKeyEvent arabic(QEvent::KeyPress, 0x0632, Qt::NoModifier, PlaceOfFullStop, 0, 0, QString::fromUtf8("ز"));
    QApplication::sendEvent(view, &arabic);
    QKeyEvent decimal(QEvent::KeyPress, Qt::Key_Comma, Qt::KeypadModifier, ",");
    QApplication::sendEvent(view, &decimal);
    QInputMethodEvent composed;
    composed.setCommitString(QString::fromUtf8("é"));
    QApplication::sendEvent(view, &composed);
    EXPECT_EQ(takeLog(), QString::fromUtf8("down65 A down190 @ down89 נ down66 ز down190 down110 , é"));

    // Delete is a shortcut, unless it deletes a character.
    QKeyEvent shortcut(QEvent::ShortcutOverride, Qt::Key_Delete, Qt::NoModifier, "\x7f");
    // Events start out accepted, so this has to be cleared before the answer can be read.
    shortcut.ignore();
    QApplication::sendEvent(view, &shortcut);
    EXPECT_FALSE(shortcut.isAccepted());
    core->GetCoreCaret()->put_Height(20);
    core->GetCoreCaret()->put_Width(1);
    core->GetCoreCaret()->put_Visible(1);
    QApplication::sendEvent(view, &shortcut);
    EXPECT_TRUE(shortcut.isAccepted());
}

TEST_F(ViewWidget, theWidgetMayGoBeforeTheViewOrAfterIt)
{
    // Also takes it out of the window's children, so it isn't deleted again. The core must have
    // dropped it by the next call.
    delete view;
    core->InvalidateRect(nullptr);
    EXPECT_EQ(core->GetPrimaryHost(), nullptr);

    auto *other = new KxView(&window, core.get(), nullptr, nullptr);
    other->setGeometry(0, 0, 100, 100);
    other->Set_ViewEvent(core->GetViewEvent());
    other->show();
    // The other way round: the view has to paint without a core after this.
    core->Destroy();
    settle();
    other->grab();
    EXPECT_EQ(other->coreView(), nullptr);
    delete other;
}

TEST(ScrollBar, countsLikeTheCore)
{
    const auto core = showDrawing();
    IKScrollBar *bar = core->GetSecondScrollBar();
    bar->setMaximum(1000);
    bar->setPageSize(200);
    KxScrollBar widget(bar, nullptr, Qt::Vertical);
    // The core counts to the end of the content, Qt to the last position where a page can start:
    // 1000 - 200 = 800.
    EXPECT_EQ(widget.getScrollObject()->maximum(), 800);
    int request = -1;
    QObject::connect(&widget, &KxScrollBar::scrolled, [&](int r, int value) {
        request = r;
        EXPECT_EQ(bar->value(), value) << "the core knows before the view hears of it";
    });
    widget.getScrollObject()->triggerAction(QAbstractSlider::SliderPageStepAdd);
    EXPECT_EQ(request, PageDown);
    EXPECT_EQ(bar->value(), 200);
    bar->setValue(500);
    EXPECT_EQ(widget.getScrollObject()->value(), 500);
}
