/*
 * Paints a core caret by inverting its rectangle and makes it blink. A core notification repaints
 * the old and new places, stores the new one in m_shown and restarts the blinking; the timer then
 * flips m_lit, which paint reads. A drop place from showDrop takes precedence and doesn't blink.
 */
#include "core/app/view/caret.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QPainter>
#include <QTimerEvent>
#include <QWidget>

KxCaret::KxCaret(ICaret *caret, QWidget *widget)
    : QObject(widget)
    , KCoreNotifyBase(caret, this)
    , m_caret(caret)
    , m_widget(widget)
{
}

KxCaret::~KxCaret() = default;

QRect KxCaret::rect() const
{
    int visible = 0, left = 0, top = 0, width = 0, height = 0;
    m_caret->get_Visible(&visible);
    if (!visible)
        return {};
    m_caret->get_Left(&left);
    m_caret->get_Top(&top);
    m_caret->get_Width(&width);
    m_caret->get_Height(&height);
    return { left, top, width, height };
}

void KxCaret::paint(QPainter *painter) const
{
    const QRect place = m_drop.isNull() ? rect() : m_drop;
    if ((!m_lit && m_drop.isNull()) || place.isEmpty())
        return;
    painter->save();
    // Shows on any background: what lies below is turned into its opposite.
    painter->setCompositionMode(QPainter::RasterOp_NotDestination);
    painter->fillRect(place, Qt::black);
    painter->restore();
}

void KxCaret::showDrop(const QRect &place)
{
    if (place == m_drop)
        return;
    // The usual caret disappears while a drop place is set and comes back after it, so its place
    // needs painting too.
    for (const QRect &changed : { m_shown, m_drop, place })
        m_widget->update(changed);
    m_drop = place;
}

void KxCaret::setFocus(Focus focus)
{
    m_focus = focus;
    restart();
    m_widget->update(m_shown);
}

void KxCaret::restart()
{
    int blink = 0;
    m_caret->get_Value(&blink);
    // Begins lit, so a moving caret stays visible. Below a menu, or with a blink time of 0, it
    // rests lit.
    m_lit = m_focus != Elsewhere;
    if (m_focus == Here && blink > 0 && !rect().isEmpty())
        m_timer.start(blink, this);
    else
        m_timer.stop();
}

bool KxCaret::coreNotify(zavNotify *)
{
    const QRect now = rect();
    m_widget->update(m_shown);
    m_widget->update(now);
    // Fires when the event loop runs again; moves in quick succession restart it and lead to one
    // query.
    if (m_shown != now)
        m_moved.start(0, this);
    m_shown = now;
    restart();
    return true;
}

void KxCaret::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == m_moved.timerId()) {
        // Input methods open their choices beside it, and want to know what is written there.
        m_moved.stop();
        if (QGuiApplication::focusObject() == m_widget)
            QGuiApplication::inputMethod()->update(Qt::ImQueryAll);
    }
    if (event->timerId() != m_timer.timerId())
        return;
    m_lit = !m_lit;
    m_widget->update(m_shown);
}
