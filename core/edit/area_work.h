#pragma once
#include "core/paint/common_area.h"

#include <QElapsedTimer>
#include <QPainterPath>

#include <atomic>

namespace drawing {

/// Puts areas together as long as that takes seconds: scribbles whose lines cross a hundred thousand times would take the toolkit hours.
/// Whoever uses it looks at the end whether it was given up; all areas are empty from then on. Any thread.
class AreaWork {
public:
    AreaWork() { m_time.start(); }
    QPainterPath united(const QPainterPath &a, const QPainterPath &b) { return may(a, b) ? onGrid(a).united(onGrid(b)) : QPainterPath(); }
    QPainterPath intersected(const QPainterPath &a, const QPainterPath &b) { return may(a, b) ? zpt::commonArea(onGrid(a), onGrid(b)) : QPainterPath(); }
    QPainterPath subtracted(const QPainterPath &a, const QPainterPath &b) { return may(a, b) ? onGrid(a).subtracted(onGrid(b)) : QPainterPath(); }
    bool doMeet(const QPainterPath &a, const QPainterPath &b);
    bool isGivenUp() const { return m_isGivenUp; }

private:
    bool may(const QPainterPath &a, const QPainterPath &b);
    /// The toolkit drops whole outlines where edges differ by what was rounded.
    static QPainterPath onGrid(QPainterPath path);

    QElapsedTimer m_time;
    std::atomic<bool> m_isGivenUp { false };
};

}
