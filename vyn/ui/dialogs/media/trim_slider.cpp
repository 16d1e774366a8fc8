/*
 * Draws and edits a time line whose start, current and end values share one array in milliseconds.
 * The mouse, the wheel and the left and right keys go through move(), which limits the value by
 * way of setValue() and then emits moved(). A direct setValue() emits nothing, so a listener can
 * set values without calling itself again. setLength() has to come before the values, because they
 * are limited to the length known at that moment.
 */
#include "vyn/ui/dialogs/media/trim_slider.h"

#include "core/app/style/style.h"
#include "core/base/file_units.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QTime>
#include <QWheelEvent>

constexpr double kMargin = 10, kBar = 8;

QString formatTrimTime(qint64 milliseconds)
{
    const QTime time = QTime::fromMSecsSinceStartOfDay(int(milliseconds));
    // Hundredths are cut, not rounded, and padded to two digits: 3725058 ms has 58 ms left over,
    // 58 / 10 is 5, and the text is "01:02:05.05".
    return time.toString(time.hour() ? QStringLiteral("hh:mm:ss") : QStringLiteral("mm:ss")) + QStringLiteral(".%1").arg(time.msec() / 10, 2, 10, QLatin1Char('0'));
}

KTrimMediaSlider::KTrimMediaSlider(QWidget *parent)
    : QWidget(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    // Without tracking, move events come only while a button is held, and no handle would light up
    // under the pointer.
    setMouseTracking(true);
    setAccessibleName(tr("Part to play"));
}

QSize KTrimMediaSlider::sizeHint() const
{
    return QSize(int(KQIVStyle::dpiScaled(420)), int(KQIVStyle::dpiScaled(45)) + fontMetrics().height());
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
    // With End at 5000, a start of 4995 becomes 4990. While End is still 0 the upper bound is 0,
    // so End has to be set before Start.
    case Start: value = qBound<qint64>(0, value, qMax<qint64>(0, end - LeastLength)); break;
    // The inner qMin keeps the lower bound from passing the upper one: in a clip of 6 ms with
    // start 0, both bounds are 6.
    case End: value = qBound(qMin(start + LeastLength, m_length), value, m_length); break;
    default: value = qBound<qint64>(0, value, m_length); break;
    }
    m_values[handle] = value;
    // Calls from outside change the active handle too, and with it the time that is shown and what
    // the keys move next.
    m_active = handle;
    update();
}

double KTrimMediaSlider::xOf(qint64 value) const
{
    // A length of 0 puts all handles at the left margin instead of dividing by zero.
    return KQIVStyle::dpiScaled(kMargin) + (width() - 2 * KQIVStyle::dpiScaled(kMargin)) * (m_length ? double(value) / double(m_length) : 0);
}

qint64 KTrimMediaSlider::valueAt(int x) const
{
    // A pointer beyond the bar gives a value below 0 or above the length, which setValue() brings
    // back. The qMax avoids a zero or negative width in a very narrow widget.
    return qint64((x - KQIVStyle::dpiScaled(kMargin)) / qMax(1.0, width() - 2 * KQIVStyle::dpiScaled(kMargin)) * double(m_length));
}

void KTrimMediaSlider::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor accent = palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::Highlight);
    const int above = fontMetrics().height();
    const double middle = (height() + above) / 2.0, bar = KQIVStyle::dpiScaled(kBar);
    const QString time = formatTrimTime(m_values[m_active]);
    // Keeps the time inside the widget when its handle is near an edge. The qMax holds the bounds
    // in order when the widget is narrower than the text.
    const double half = fontMetrics().horizontalAdvance(time) / 2.0, place = qBound(half, xOf(m_values[m_active]), qMax(half, width() - half));
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(QRectF(place - half, 0, 2 * half + 1, above), Qt::AlignCenter, time);
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().color(QPalette::Mid));
    painter.drawRoundedRect(QRectF(xOf(0), middle - bar / 2, xOf(m_length) - xOf(0), bar), bar / 2, bar / 2);
    painter.setBrush(accent);
    painter.drawRect(QRectF(xOf(m_values[Start]), middle - bar / 2, xOf(m_values[End]) - xOf(m_values[Start]), bar));
    // Current comes last, so that its circle stays visible on top of an end at the same place.
    for (const Handle handle : { Start, End, Current }) {
        const double x = xOf(m_values[handle]);
        const bool isActive = hasFocus() && handle == m_active;
        painter.setPen(QPen(isActive ? palette().color(QPalette::Text) : accent, KQIVStyle::dpiScaled(isActive ? 2 : 1)));
        painter.setBrush(handle == m_hovered ? accent.lighter(150) : palette().color(QPalette::Base));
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
    m_active = handleAt(event->x());
    move(m_active, valueAt(event->x()));
}

KTrimMediaSlider::Handle KTrimMediaSlider::handleAt(int x) const
{
    const double reach = KQIVStyle::dpiScaled(8);
    const double toStart = qAbs(x - xOf(m_values[Start])), toEnd = qAbs(x - xOf(m_values[End]));
    // Equal distances give End, so when both ends meet on the same pixel it is End that gets
    // caught.
    return qMin(toStart, toEnd) > reach ? Current : toStart < toEnd ? Start : End;
}

void KTrimMediaSlider::mouseMoveEvent(QMouseEvent *event)
{
    // A drag keeps the handle chosen at the press, even when the pointer passes over another one.
    if (event->buttons() & Qt::LeftButton)
        return move(m_active, valueAt(event->x()));
    const Handle handle = handleAt(event->x());
    // NoHandle is 0, which lets the next line test m_hovered like a bool.
    m_hovered = handle == Current ? NoHandle : handle;
    setCursor(m_hovered ? Qt::SplitHCursor : Qt::ArrowCursor);
    update();
}

void KTrimMediaSlider::leaveEvent(QEvent *event)
{
    m_hovered = NoHandle;
    update();
    QWidget::leaveEvent(event);
}

void KTrimMediaSlider::wheelEvent(QWheelEvent *event)
{
    // Without focus the wheel is left to the parent, so scrolling past doesn't change the cut.
    if (!hasFocus())
        return QWidget::wheelEvent(event);
    move(m_active, m_values[m_active] + (event->angleDelta().y() > 0 ? Step : -Step));
    event->accept();
}

void KTrimMediaSlider::keyPressEvent(QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Left: return move(m_active, m_values[m_active] - MsPerSecond);
    case Qt::Key_Right: return move(m_active, m_values[m_active] + MsPerSecond);
    // Start, Current and End follow each other in the enum, so one less or one more is the
    // neighbour. Stopping at both ends keeps m_active from becoming NoHandle.
    case Qt::Key_Up: m_active = m_active == Start ? Start : Handle(m_active - 1); return update();
    case Qt::Key_Down: m_active = m_active == End ? End : Handle(m_active + 1); return update();
    default: return QWidget::keyPressEvent(event);
    }
}
