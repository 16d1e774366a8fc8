/*
 * Drives the upper ruler with made-up mouse and key events in a test window and checks what
 * reaches the text. The fixture switches the rulers on and finds the wide one; its drag() turns
 * twips into pixels by the text as it is at that moment, so text must be edited or cells selected
 * first. Results are read back through RulerText::edited() and the count of undo steps.
 */
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/ui/views/ruler/ruler.h"

#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/tables/interaction/table_control.h"
#include "vyn/ui/views/document_view.h"

#include <QMouseEvent>

namespace {

void mouse(QWidget *widget, QEvent::Type type, const QPoint &at, Qt::KeyboardModifiers keys = {})
{
    // A move names no button but reports the left one as held. The ruler would take a move without
    // it for a missed release.
    const bool moves = type == QEvent::MouseMove;
    QMouseEvent event(type, at, moves ? Qt::NoButton : Qt::LeftButton,
        type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, keys);
    QCoreApplication::sendEvent(widget, &event);
}

void key(QWidget *widget, int code, const QString &text = {})
{
    QKeyEvent press(QEvent::KeyPress, code, {}, text), release(QEvent::KeyRelease, code, {}, text);
    QCoreApplication::sendEvent(widget, &press);
    QCoreApplication::sendEvent(widget, &release);
}

struct RulerTest : WindowTest {
    RulerTest()
    {
        program->application->settings()->SetValue(Setting::ShowRuler, 1);
        view = qobject_cast<KxVynView *>(window->currentView());
        view->repaint();
        QCoreApplication::processEvents();
        for (KxVynRuler *one : window->findChildren<KxVynRuler *>()) {
            if (one->isVisible() && one->width() > one->height())
                ruler = one;
        }
    }
    RulerText text() const { return RulerText::edited(view->coreView(), true).value_or(RulerText()); }
    void drag(double from, double to, double row, bool cancel = false)
    {
        const auto at = [&](double twips, double y) { return QPoint(qRound(text().pixels(twips)), int(y)); };
        // Both ends are worked out before the press, since text() may give other values
        // afterwards. Control turns snapping off, so that positions can be compared closely.
        const QPoint start = at(from, row), end = at(to, row);
        mouse(ruler, QEvent::MouseButtonPress, start, Qt::ControlModifier);
        mouse(ruler, QEvent::MouseMove, end, Qt::ControlModifier);
        if (cancel)
            key(ruler, Qt::Key_Escape);
        mouse(ruler, QEvent::MouseButtonRelease, end, Qt::ControlModifier);
    }

    KxVynView *view = nullptr;
    KxVynRuler *ruler = nullptr;
};

}

TEST_F(RulerTest, indentsAndTabStopsAreDragged)
{
    ASSERT_TRUE(view && ruler);
    EXPECT_FALSE(RulerText::edited(view->coreView(), true));
    const QPoint title(view->width() / 2, int(view->height() * 0.4));
    mouse(view, QEvent::MouseButtonPress, title);
    mouse(view, QEvent::MouseButtonRelease, title);
    for (const QChar letter : QStringLiteral("Title"))
        key(view, letter.toUpper().unicode(), letter);
    ASSERT_GT(text().length(), 1440);
    // Lines that run across belong to the upper ruler, so the left one gets no text.
    EXPECT_FALSE(RulerText::edited(view->coreView(), false));
    // Two pixels in twips, as the mouse only reaches whole pixels.
    const double near = 2 / text().pixelsOfTwip;
    const int steps = second->undo().GetUndoCount();

    drag(1440, 2160, 13); // a click into the band adds a stop
    ASSERT_EQ(text().tabs.size(), 1u);
    EXPECT_NEAR(text().tabs[0].position, 2160, near);
    drag(text().tabs[0].position, 3000, 13);
    ASSERT_EQ(text().tabs.size(), 1u);
    EXPECT_NEAR(text().tabs[0].position, 3000, near);
    // A menu that was closing took the release.
    const QPoint place(ruler->width() / 2, 13);
    mouse(ruler, QEvent::MouseButtonPress, place);
    // No button is held in this move, so the ruler ends the press by itself, adds the stop and
    // lets go of the keyboard.
    QMouseEvent move(QEvent::MouseMove, place, Qt::NoButton, Qt::NoButton, {});
    QCoreApplication::sendEvent(ruler, &move);
    EXPECT_FALSE(QWidget::keyboardGrabber());
    EXPECT_EQ(text().tabs.size(), 2u);
    // Takes the extra stop out again, so the count below comes to four: stop added, stop moved,
    // left indent, first line.
    second->undo().Undo(0, 1);
    drag(0, 720, 23); // the handle takes the first line along
    EXPECT_NEAR(text().left, 720, near);
    EXPECT_EQ(text().firstLine, text().left);
    drag(text().firstLine, 1440, 2);
    EXPECT_NEAR(text().firstLine, 1440, near);
    EXPECT_NEAR(text().left, 720, near);
    EXPECT_EQ(second->undo().GetUndoCount(), steps + 4);
    drag(text().firstLine, 0, 2, true);
    EXPECT_EQ(second->undo().GetUndoCount(), steps + 4) << "Escape takes a drag back";
    // The ruler holds the indent about 17 unscaled pixels before the end of the line.
    drag(text().firstLine, text().length(), 2);
    EXPECT_LT(text().firstLine + 72, text().length()) << "letters need room";

    slidePlaceholders(second->coreDocument()->slides()->item(0)).front()->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"First\r", 6, nullptr, 0);
    drag(text().firstLine, 300, 2);
    EXPECT_FALSE(text().firstLineDiffers) << "one paragraph";
    // With both paragraphs selected, their first lines stand at different distances from the same
    // left indent.
    runCommand(CommandCall::here(CmdSelectAll));
    EXPECT_TRUE(text().firstLineDiffers && !text().leftDiffers);

    // Lines that are read from right to left begin there, and so do their stops.
    const RulerText before = text();
    runCommand(CommandCall::here(CmdR2LTextDirection));
    EXPECT_EQ(before.end, text().start);
    EXPECT_EQ(before.start, text().end);
    EXPECT_DOUBLE_EQ(before.length(), text().length());
}

TEST_F(RulerTest, allSelectedCellsGetATabStop)
{
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    const auto shapes = shapesOf(second);
    ASSERT_EQ(S_OK, shapes->AddTable(2, 2, 100, 100, 400, 100, shape.put()));
    shape->Select(KVariant(int32_t(-1)));
    objtable::VynObjTableControl *table = objtable::activeTable(view->coreView()->GetDocumentControl());
    ASSERT_TRUE(table);
    EXPECT_FALSE(RulerText::edited(view->coreView(), true));
    // Rows 0 to 2 and columns 1 to 2, ends not included: the whole second column.
    table->selectCells({ 0, 2, 1, 2 });
    // From and to are the same, so the press alone adds the stop.
    drag(1440, 1440, 13);
    for (const auto &[column, stops] : { std::pair(0, 0u), { 1, 1u } }) {
        // Looks at the second row, so a stop that reached only the first selected cell would fail
        // here.
        table->selectCells({ 1, 2, column, column + 1 });
        EXPECT_EQ(stops, text().tabs.size()) << column;
    }
}
