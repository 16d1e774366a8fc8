// The time bars of the list: where they lie, and how they are dragged.
#include "core/app/style/style.h"
#include "vyn/ui/panes/animation/effect_list.h"
#include "vyn/ui/panes/animation/time_ruler.h"

#include <QToolTip>

#include <cmath>

/// Empty where none shows. What never ends goes on to the edge.
QRectF KxVynAnimationList::barRect(const AnimationItem &line) const
{
    // A line that stands for more than one effect gets no bar.
    if (!m_ruler->isVisible() || line.kind != AnimationItem::Effect || line.count > 1)
        return {};
    const QRect rect = rectOf(line);
    // While a bar is dragged it is drawn from m_dragged, so it follows the mouse although the row
    // still holds the old times.
    const ItemEffectInfo &own = m_drag == BarDrag && m_dragged.id == row(line).id ? m_dragged : row(line);
    const double left = m_ruler->timeToPos(own.begin), edge = viewport()->width() - px(4);
    const double right = std::isinf(own.length) ? qMax(edge, left + px(12)) : m_ruler->timeToPos(own.begin + own.length);
    // The least width keeps a bar of length 0 visible, so that it can be grabbed.
    return QRectF(left, rect.top() + px(6), qMax(right - left, double(px(6))), rect.height() - px(12));
}

// The order of the tests decides where grips overlap: the end wins over the begin, and the begin
// needs a bar wider than four reaches, so a short bar keeps its end and its body.
KxVynAnimationList::BarPart KxVynAnimationList::hitTestTimeBar(const AnimationItem &line, const QPoint &point) const
{
    const QRectF bar = barRect(line);
    const double reach = px(3);
    if (bar.isEmpty() || point.x() < m_ruler->zeroOffset() - reach || !bar.adjusted(-reach, -reach, reach, reach).contains(point))
        return NoPart;
    // Short ones can still be made longer, and moved.
    if (row(line).length > 0 && std::fabs(point.x() - bar.right()) <= reach)
        return End;
    const ItemEffectInfo &own = row(line);
    if (own.length > 0 && bar.width() > 4 * reach && std::fabs(point.x() - bar.left()) <= reach)
        return Begin;
    // The difference of two positions is the width of one pass, free of scroll and origin. At 40
    // pixels a pass, a point 82 from the left gives 2.05, so it is 2 pixels from the second pass
    // end and hits it with a reach of 3. In narrow passes, pass / 4 leaves room for the body.
    const double pass = m_ruler->timeToPos(own.duration) - m_ruler->timeToPos(0);
    if (own.pieces == 1 && own.passes != 1 && pass >= px(4)) {
        const double passes = (point.x() - bar.left()) / pass, nearest = std::round(passes);
        if (nearest >= 1 && std::fabs(passes - nearest) * pass <= qMin(reach, pass / 4))
            return PassEnd;
    }
    return own.pieces > 1 && std::fabs(point.x() - m_ruler->timeToPos(own.begin + own.duration)) <= reach ? FirstPiece : Body;
}

// Each call starts again from the unchanged row, so rounding to tenths doesn't add up over many
// mouse moves. Nothing is stored in the row; commitTimeBarDrag() sends the result on.
void KxVynAnimationList::dragTimeBar(const QPoint &point)
{
    const AnimationItem &line = m_lines[size_t(m_pressed)];
    const ItemEffectInfo &was = row(line);
    const auto rounded = [](double seconds) { return std::round(seconds * 10) / 10; };
    constexpr double Shortest = 0.1, Longest = 32767, MostPasses = 9999;
    const double moved = m_ruler->posToTime(point.x()) - m_pressTime;
    const bool isEndless = std::isinf(was.length);
    m_dragged = was;
    QString tip;
    if (m_part == Body || (isEndless && m_part == Begin)) {
        m_dragged.begin = qBound(was.earliest, rounded(was.begin + moved), Longest);
        tip = tr("Start: %1").arg(textOfSeconds(m_dragged.begin));
    } else if (m_part == Begin) {
        // The end stays.
        const double last = was.begin + was.length - Shortest * qMax(1.0, was.passes);
        // At least 0.1 seconds remain for each pass. With begin 1, length 4 and 2 passes the begin
        // can go up to 4.8; moved to 3, the length becomes 2 and the duration halves.
        m_dragged.begin = qBound(was.earliest, rounded(was.begin + moved), qMax(was.earliest, last));
        m_dragged.length = was.begin + was.length - m_dragged.begin;
        m_dragged.duration = was.duration * m_dragged.length / was.length;
        tip = tr("Start: %1").arg(textOfSeconds(m_dragged.begin));
    } else if (m_part == FirstPiece) {
        m_dragged.duration = qMax(Shortest, rounded(m_ruler->posToTime(point.x()) - was.begin));
        // The wait grows with the duration, so the pieces overlap in the same proportion: 3 pieces
        // of 1 second with a wait of 0.5 take 2 seconds, and 4 when the first is drawn out to 2.
        m_dragged.wait = was.wait * m_dragged.duration / was.duration;
        m_dragged.length = was.passes * (m_dragged.duration + (was.pieces - 1) * m_dragged.wait);
        tip = tipOfPieces(m_dragged);
    } else if (m_part == PassEnd) {
        // Which pass end was grabbed follows from the press, not from the present point. With
        // passes of 2 seconds, a press 4.1 after the begin holds the second; dragged to 5, each
        // pass takes 2.5.
        const double passes = qMax(1.0, std::round((m_pressTime - was.begin) / was.duration));
        m_dragged.duration = qMax(Shortest, rounded(m_ruler->posToTime(point.x()) - was.begin) / passes);
        if (!isEndless)
            m_dragged.length = was.passes * m_dragged.duration;
        tip = tr("Loop: %1").arg(textOfSeconds(m_dragged.duration));
    } else {
        const double length = qMax(Shortest, rounded(m_ruler->posToTime(point.x()) - was.begin));
        if (isEndless && was.duration > 0) {
            // Pulling the end of an endless effect gives it a number of whole passes: 7 seconds at
            // 2 a pass are 3.5, rounded to 4, so the bar snaps to 8.
            m_dragged.passes = qBound(1.0, std::round(length / was.duration), MostPasses);
            m_dragged.length = m_dragged.passes * was.duration;
        } else if (was.pieces > 1) {
            // The first one takes as long as before; the others follow sooner or later.
            constexpr double LongestWait = 1024;
            // Solves the length for the wait: 5 pieces of 1 second in 3 seconds give (3 - 1) / 4 =
            // 0.5. The length is then worked out again, as the wait may have hit a bound.
            m_dragged.wait = qBound(0.0, (length / was.passes - was.duration) / (was.pieces - 1), LongestWait);
            m_dragged.length = was.passes * (was.duration + (was.pieces - 1) * m_dragged.wait);
        } else {
            m_dragged.length = length;
            // Passes keep their parts of it.
            m_dragged.duration = was.duration > 0 ? was.duration * length / was.length : length;
        }
        tip = tr("End: %1").arg(textOfSeconds(was.begin + m_dragged.length));
    }
    const int edge = px(10);
    updateAutoScrollTimer(point.x() < timelineLeft() + edge || point.x() > viewport()->width() - edge);
    QToolTip::showText(viewport()->mapToGlobal(point), tip, viewport());
    viewport()->update();
}

void KxVynAnimationList::commitTimeBarDrag()
{
    const ItemEffectInfo was = row(m_lines[size_t(m_pressed)]), now = m_dragged;
    m_drag = NoDrag;
    // The row counts the way there and back as one duration, so it is halved for an effect that
    // turns back.
    const double delay = now.begin - now.earliest, duration = now.duration / (now.turnsBack ? 2 : 1);
    // One signal at most goes out, so the order matters: dragging the begin changes the duration
    // too, and durationEdited therefore comes first and carries the delay.
    if (now.passes != was.passes)
        Q_EMIT passesEdited(now.id, now.passes);
    else if (now.duration != was.duration)
        Q_EMIT durationEdited(now.id, delay, duration);
    else if (now.wait != was.wait)
        Q_EMIT waitEdited(now.id, now.wait);
    else if (now.begin != was.begin)
        Q_EMIT delayEdited(now.id, delay);
}
