/*
 * Checks KAppIdleService against real time: that it runs no pass without a mark, repeats ever more
 * slowly while work is left, bears receivers that vanish during a pass, and waits while a mouse
 * button is held. Receiver counts the refreshes it gets, and wait() runs the event loop so that
 * the service's timers can fire.
 */
#include "core/app/application/application.h"
#include "core/app/application/idle.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QWidget>
#include <QWindow>

/// As the desktop sends them, so that Qt knows which buttons are held.
extern Q_GUI_EXPORT void qt_handleMouseEvent(QWindow *window, const QPointF &local, const QPointF &global, Qt::MouseButtons held,
    Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int timestamp);

namespace {

/// Counts its refreshes and says how often it has work left.
class Receiver : public QObject {
public:
    int refreshes = 0, busy = 0;
    std::function<void()> during;

    bool event(QEvent *event) override
    {
        if (int(event->type()) != IdleRefreshEvent)
            return QObject::event(event);
        ++refreshes;
        if (busy) {
            --busy;
            static_cast<KIdleEvent *>(event)->done = false;
        }
        if (during)
            during();
        return true;
    }
};

void wait(int milliseconds)
{
    QElapsedTimer time;
    time.start();
    while (time.elapsed() < milliseconds)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, milliseconds);
}

}

TEST(IdleService, restsWithoutACause)
{
    KAppIdleService service(nullptr);
    Receiver receiver;
    service.add(&receiver, false);
    // What a pass causes is no cause for the next one.
    receiver.during = [&] { service.markDirty(); };
    QTimer wake;
    wake.start(20);
    wait(150);
    EXPECT_EQ(0, receiver.refreshes);
    service.markDirty();
    service.markDirty();
    wait(250);
    // Both marks fall before the timer fires and make one pass; the mark made during it is
    // ignored, else the count would go on rising.
    EXPECT_EQ(1, receiver.refreshes);
}

TEST(IdleService, asksAgainWhoHasWorkLeftEverMoreSeldom)
{
    KAppIdleService service(nullptr);
    Receiver receiver;
    service.add(&receiver, false);
    QTimer wake;
    wake.start(10);
    receiver.busy = 2;
    service.markDirty();
    wait(500);
    // Passes come about 50, 100 and 200 ms after the mark: two that leave work and one that ends
    // it.
    EXPECT_EQ(3, receiver.refreshes);
    receiver.busy = 1000;
    service.markDirty();
    wait(800);
    // Passes are due at 50, 100, 200, 400 and 800 ms, so the fifth may or may not fall within the
    // wait.
    EXPECT_LE(receiver.refreshes - 3, 5) << "50, 100, 200, 400 ms";
}

TEST(IdleService, receiversMayGoDuringAPass)
{
    KAppIdleService service(nullptr);
    auto gone = std::make_unique<Receiver>();
    Receiver first, last;
    for (Receiver *receiver : { &first, gone.get(), &last })
        service.add(receiver, false);
    // The first receiver takes itself and its neighbour out while the pass stands at it; the last
    // one must still get its turn.
    first.during = [&] {
        service.remove(&first);
        gone.reset();
    };
    service.force();
    service.force();
    EXPECT_EQ(1, first.refreshes);
    EXPECT_EQ(2, last.refreshes);
}

TEST(IdleService, waitsForDragsButNotForWindowsThatClosedUnderThePress)
{
    KAppIdleService &service = *KApplication::idleService();
    for (const bool isOverOther : { false, true }) {
        SCOPED_TRACE(isOverOther);
        QWidget dialog, other;
        // Both windows cover (150, 150), where the mouse is.
        for (QWidget *window : { &other, &dialog })
            window->setGeometry(100, 100, 100, 100);
        other.setVisible(isOverOther);
        dialog.show();
        const QPoint place(150, 150);
        const auto mouse = [&](const QWidget &window, Qt::MouseButtons held, QEvent::Type type) {
            qt_handleMouseEvent(window.windowHandle(), window.mapFromGlobal(place), place, held, Qt::LeftButton, type, {}, 0);
            QCoreApplication::processEvents();
        };
        QCursor::setPos(place);
        mouse(dialog, Qt::LeftButton, QEvent::MouseButtonPress);
        wait(250); // the new windows have settled
        const int before = service.passes();
        service.markDirty();
        wait(250);
        // With the button held, the service's timer only starts itself again.
        EXPECT_EQ(before, service.passes());
        dialog.hide();
        wait(250);
        // The desktop tells only what lies below of the release.
        EXPECT_EQ(isOverOther, QGuiApplication::mouseButtons() != Qt::NoButton);
        EXPECT_EQ(isOverOther, before == service.passes());
        // Otherwise the button would count as held in whatever runs next.
        if (isOverOther)
            mouse(other, Qt::NoButton, QEvent::MouseButtonRelease);
    }
}
