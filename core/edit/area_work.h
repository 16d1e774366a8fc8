#pragma once
#include <QElapsedTimer>
#include <QPainterPath>

#include <atomic>

namespace drawing {

/// Puts areas together as long as that takes seconds: scribbles whose lines cross a hundred thousand times would take the toolkit hours.
/// Whoever uses it looks at the end whether it was given up; all areas are empty from then on. Any thread.
class AreaWork {
public:
    AreaWork() { m_time.start(); }
    QPainterPath united(const QPainterPath &a, const QPainterPath &b) { return may(a, b) ? a.united(b) : QPainterPath(); }
    QPainterPath intersected(const QPainterPath &a, const QPainterPath &b) { return may(a, b) ? a.intersected(b) : QPainterPath(); }
    QPainterPath subtracted(const QPainterPath &a, const QPainterPath &b) { return may(a, b) ? a.subtracted(b) : QPainterPath(); }
    bool doMeet(const QPainterPath &a, const QPainterPath &b);
    bool isGivenUp() const { return m_isGivenUp; }

private:
    bool may(const QPainterPath &a, const QPainterPath &b);

    QElapsedTimer m_time;
    std::atomic<bool> m_isGivenUp { false };
};

}
