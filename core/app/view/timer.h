#pragma once
#include "core/base/ptr.h"
#include "core/layer/view_objects.h"

#include <QElapsedTimer>
#include <QMap>
#include <QObject>

class QWidget;
struct IGeneralEvent;

/// Runs the clocks of a core timer. Each expiry reaches the event sink as TimerExpired (id, milliseconds).
class KxTimer : public QObject, protected ITimerClock {
public:
    struct Record {
        int id;
        int milliseconds;
    };

    KxTimer(ITimer *timer, QWidget *parent);
    ~KxTimer() override;

    /// Not counted; null for nobody.
    void setEvent(IGeneralEvent *sink) { m_sink = sink; }

protected:
    /// Starts the clock; derived timers may step by hand instead.
    virtual bool timerStartTimerNotify(ITimer *timer, const Record &record);
    void expire(int id);
    bool startClock(ITimer *timer, int id, int milliseconds) override;
    void stopClock(ITimer *timer, int id) override;
    void timerEvent(QTimerEvent *event) override;

private:
    struct Clock {
        int qtId = 0;
        QElapsedTimer since;
        qint64 told = 0; ///< milliseconds of it
    };
    zbase::tv_stdptr<ITimer> m_timer;
    IGeneralEvent *m_sink = nullptr;
    QMap<int, Clock> m_clocks;
};
