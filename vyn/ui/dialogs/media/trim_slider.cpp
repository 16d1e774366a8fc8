#include "vyn/ui/dialogs/media/trim_slider.h"

#include "core/app/style/style.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

constexpr double kMargin = 10, kBar = 8;

KTrimMediaSlider::KTrimMediaSlider(QWidget *parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setAccessibleName(tr("Part to play"));
}

QSize KTrimMediaSlider::sizeHint() const
{
    return QSize(int(KQIVStyle::dpiScaled(420)), int(KQIVStyle::dpiScaled(45)));
}

void KTrimMediaSlider::setLength(qint64 length)
{
    m_length = length;
    update();
}

void KTrimMediaSlider::setValue(Handle handle, qint64 value)
{
    const qint64 start = m_values[Start], end = m_values[End];
    switch (handle) {
    case Start: value = qBound<qint64>(0, value, qMax<qint64>(0, end - LeastLength)); break;
    case End: value = qBound(qMin(start + LeastLength, m_length), value, m_length); break;
    default: value = qBound(start, value, end); break;
    }
    m_values[handle] = value;
    m_values[Current] = qBound(m_values[Start], m_values[Current], qMax(m_values[Start], m_values[End]));
    update();
}

double KTrimMediaSlider::xOf(qint64 value) const
{
    return KQIVStyle::dpiScaled(kMargin) + (width() - 2 * KQIVStyle::dpiScaled(kMargin)) * (m_length ? double(value) / double(m_length) : 0);
}

qint64 KTrimMediaSlider::valueAt(int x) const
{
    return qint64((x - KQIVStyle::dpiScaled(kMargin)) / qMax(1.0, width() - 2 * KQIVStyle::dpiScaled(kMargin)) * double(m_length));
}

void KTrimMediaSlider::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor accent = palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::Highlight);
    const double middle = height() / 2.0, bar = KQIVStyle::dpiScaled(kBar);
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().color(QPalette::Mid));
    painter.drawRoundedRect(QRectF(xOf(0), middle - bar / 2, xOf(m_length) - xOf(0), bar), bar / 2, bar / 2);
    painter.setBrush(accent);
    painter.drawRect(QRectF(xOf(m_values[Start]), middle - bar / 2, xOf(m_values[End]) - xOf(m_values[Start]), bar));
    for (const Handle handle : { Start, End, Current }) {
        const double x = xOf(m_values[handle]);
        const bool isActive = hasFocus() && handle == m_active;
        painter.setPen(QPen(isActive ? palette().color(QPalette::Text) : accent, KQIVStyle::dpiScaled(isActive ? 2 : 1)));
        painter.setBrush(palette().color(QPalette::Base));
        if (handle == Current)
            painter.drawEllipse(QPointF(x, middle), KQIVStyle::dpiScaled(6), KQIVStyle::dpiScaled(6));
        else
            painter.drawRoundedRect(QRectF(x - KQIVStyle::dpiScaled(4), middle - KQIVStyle::dpiScaled(13), KQIVStyle::dpiScaled(8), KQIVStyle::dpiScaled(26)), KQIVStyle::dpiScaled(2), KQIVStyle::dpiScaled(2));
    }
}

void KTrimMediaSlider::move(Handle handle, qint64 value)
{
    m_active = handle;
    setValue(handle, value);
    Q_EMIT moved(handle);
}

void KTrimMediaSlider::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton)
        return;
    // The nearest of both ends when one is hit, else the place that plays.
    const double reach = KQIVStyle::dpiScaled(8), x = event->x();
    const double toStart = qAbs(x - xOf(m_values[Start])), toEnd = qAbs(x - xOf(m_values[End]));
    m_active = qMin(toStart, toEnd) > reach ? Current : toStart < toEnd ? Start : End;
    move(m_active, valueAt(event->x()));
}

void KTrimMediaSlider::mouseMoveEvent(QMouseEvent *event)
{
    if (event->buttons() & Qt::LeftButton)
        move(m_active, valueAt(event->x()));
}

void KTrimMediaSlider::keyPressEvent(QKeyEvent *event)
{
    constexpr qint64 Step = 100, LargeStep = 1000;
    switch (event->key()) {
    case Qt::Key_Left: return move(m_active, m_values[m_active] - Step);
    case Qt::Key_Right: return move(m_active, m_values[m_active] + Step);
    case Qt::Key_PageUp: return move(m_active, m_values[m_active] - LargeStep);
    case Qt::Key_PageDown: return move(m_active, m_values[m_active] + LargeStep);
    case Qt::Key_Up: m_active = m_active == Start ? End : Handle(m_active - 1); return update();
    case Qt::Key_Down: m_active = m_active == End ? Start : Handle(m_active + 1); return update();
    default: return QWidget::keyPressEvent(event);
    }
}
