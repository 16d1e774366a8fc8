#include "core/app/application/application.h"
#include "core/app/application/idle.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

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
    EXPECT_EQ(3, receiver.refreshes);
    receiver.busy = 1000;
    service.markDirty();
    wait(800);
    EXPECT_LE(receiver.refreshes - 3, 5) << "50, 100, 200, 400 ms";
}

TEST(IdleService, receiversMayGoDuringAPass)
{
    KAppIdleService service(nullptr);
    auto gone = std::make_unique<Receiver>();
    Receiver first, last;
    for (Receiver *receiver : { &first, gone.get(), &last })
        service.add(receiver, false);
    first.during = [&] {
        service.remove(&first);
        gone.reset();
    };
    service.force();
    service.force();
    EXPECT_EQ(1, first.refreshes);
    EXPECT_EQ(2, last.refreshes);
}
