/*
 * Shows a scale of seconds above the time bars and converts between times and x positions for
 * them. The zoom level, the scroll in pixels and the origin define that conversion, and
 * timeToPos() and posToTime() are the two directions of it. Buttons, wheel and dragging all end in
 * setZoomLevel() or scrollBy(), which keep the values in range and emit changed() only when
 * something did change. The marker is a time, so it stays right under zoom and scroll.
 */
#include "vyn/ui/panes/animation/time_ruler.h"

#include "core/app/application/application.h"
#include "core/app/style/draw_help.h"

#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QToolButton>
#include <QWheelEvent>

#include <cmath>

namespace {

/// What one labelled part of the scale stands for, how wide it is, and into how many it is divided.
constexpr struct {
    // Ordered from the closest view to the widest, with m_zoom as the index: the first gives 80
    // pixels to a second, the last 47 to ten minutes. Zooming in therefore lowers the index.
    int seconds, pixels, parts;
} scales[] = { { 1, 80, 10 }, { 1, 40, 2 }, { 2, 40, 2 }, { 5, 50, 2 }, { 10, 50, 2 }, { 20, 50, 2 }, { 60, 75, 2 }, { 120, 75, 2 },
    { 300, 94, 2 }, { 600, 94, 2 }, { 600, 47, 2 } };

QToolButton *arrow(QWidget *parent, const char *icon, const QString &name)
{
    auto *button = new QToolButton(parent);
    button->setIcon(KApplication::loadIcon(QString::fromLatin1(icon)));
    button->setIconSize({ px(12), px(12) });
    button->setAutoRaise(true);
    button->setAutoRepeat(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setToolTip(name);
    return button;
}

/// "5", "01:05", "1:00:00"
QString labelOf(int seconds)
{
    constexpr int Minute = 60, Hour = 3600;
    if (seconds < Minute)
        return QString::number(seconds);
    const QString text = QStringLiteral("%1:%2").arg(seconds % Hour / Minute, 2, 10, QLatin1Char('0')).arg(seconds % Minute, 2, 10, QLatin1Char('0'));
    return seconds < Hour ? text : QString::number(seconds / Hour) + QLatin1Char(':') + text;
}

}

KxVynTimeRuler::KxVynTimeRuler(QWidget *parent)
    : QWidget(parent)
{
    auto *menu = new QToolButton(this);
    menu->setText(tr("Seconds"));
    menu->setAutoRaise(true);
    menu->setToolButtonStyle(Qt::ToolButtonTextOnly);
    menu->setPopupMode(QToolButton::InstantPopup);
    auto *zoom = new QMenu(menu);
    QAction *in = zoom->addAction(tr("Zoom &In"), this, [this] { setZoomLevel(m_zoom - 1); });
    QAction *out = zoom->addAction(tr("Zoom &Out"), this, [this] { setZoomLevel(m_zoom + 1); });
    // Whether a step is possible is checked each time the menu opens, as the wheel can change the
    // zoom too.
    connect(zoom, &QMenu::aboutToShow, this, [=] {
        in->setEnabled(canZoomIn());
        out->setEnabled(canZoomOut());
    });
    menu->setMenu(zoom);
    m_menu = menu;
    m_back = arrow(this, "Previous", tr("Earlier"));
    m_forth = arrow(this, "Next", tr("Later"));
    // A click moves by a quarter of the visible scale, measured at the click, so it follows the
    // widget's width.
    connect(m_back, &QAbstractButton::clicked, this, [this] { scrollBy(-(m_forth->x() - m_origin) / 4); });
    connect(m_forth, &QAbstractButton::clicked, this, [this] { scrollBy((m_forth->x() - m_origin) / 4); });
}

bool KxVynTimeRuler::canZoomOut() const
{
    return m_zoom + 1 < int(std::size(scales));
}

void KxVynTimeRuler::setOrigin(int x)
{
    if (std::exchange(m_origin, x) != x) {
        // The buttons are placed relative to the origin, so they are laid out again. The handler
        // doesn't use its event, which allows null.
        resizeEvent(nullptr);
        update();
    }
}

// At the first level, with the origin at 200 and no scroll, 1.5 seconds lie at 200 + 1.5 * 80 =
// 320 if px() doesn't scale. posToTime() must stay the exact inverse.
double KxVynTimeRuler::timeToPos(double seconds) const
{
    return m_origin - m_scroll + seconds * px(scales[m_zoom].pixels) / scales[m_zoom].seconds;
}

double KxVynTimeRuler::posToTime(double x) const
{
    return (x - m_origin + m_scroll) * scales[m_zoom].seconds / px(scales[m_zoom].pixels);
}

void KxVynTimeRuler::setZoomLevel(int level)
{
    if (level < 0 || level >= int(std::size(scales)) || level == m_zoom)
        return;
    // What stands at the left stays there.
    const double first = posToTime(m_origin);
    // The time at the left has to be read before the level changes, and the scroll must be 0 when
    // its new position is asked for. A scroll of 160 at 80 pixels a second is 2 seconds, which at
    // 40 a second becomes a scroll of 80.
    m_zoom = level;
    m_scroll = 0;
    m_scroll = int(timeToPos(first)) - m_origin;
    update();
    Q_EMIT changed();
}

void KxVynTimeRuler::scrollBy(int pixels)
{
    constexpr double Day = 86400;
    // The scale goes up to one day; the smaller bound keeps the value within an int.
    const int last = int(qMin(1e9, Day * px(scales[m_zoom].pixels) / scales[m_zoom].seconds));
    const int scroll = qBound(0, m_scroll + pixels, last);
    if (std::exchange(m_scroll, scroll) == scroll)
        return;
    update();
    Q_EMIT changed();
}

void KxVynTimeRuler::ensureVisible(double seconds)
{
    // Files may name any time.
    constexpr double Far = 1e9;
    // Bounded before the conversion to int, which is undefined for values that don't fit.
    const double x = qBound(-Far, timeToPos(seconds), Far);
    const int right = m_forth->x();
    // A time out of view is brought to the middle: with the origin at 200 and the right at 800, an
    // x of 900 scrolls by 400 and lands at 500.
    if (x < m_origin || x > right)
        scrollBy(int(x) - (m_origin + right) / 2);
}

// A negative time hides the marker and doesn't scroll.
void KxVynTimeRuler::setMarker(double seconds)
{
    m_marker = seconds;
    if (seconds >= 0)
        ensureVisible(seconds);
    update();
}

QSize KxVynTimeRuler::sizeHint() const
{
    return { px(240), px(26) };
}

void KxVynTimeRuler::resizeEvent(QResizeEvent *)
{
    const int arrowWidth = px(16);
    m_menu->setGeometry(0, 0, qMax(0, m_origin - arrowWidth - px(4)), height());
    m_back->setGeometry(m_origin - arrowWidth - px(4), 0, arrowWidth, height());
    m_forth->setGeometry(width() - arrowWidth, 0, arrowWidth, height());
}

void KxVynTimeRuler::wheelEvent(QWheelEvent *event)
{
    // A step beyond the first or last level needs no check here, since setZoomLevel() ignores it.
    if (event->modifiers() & Qt::ControlModifier)
        setZoomLevel(m_zoom + (event->angleDelta().y() > 0 ? -1 : 1));
    else
        scrollBy(-event->angleDelta().y() / 3);
    event->accept();
}

void KxVynTimeRuler::mousePressEvent(QMouseEvent *event)
{
    m_held = event->x();
}

void KxVynTimeRuler::mouseMoveEvent(QMouseEvent *event)
{
    // The old position minus the new one: dragging to the left scrolls to later times, as if the
    // scale were held.
    if (event->buttons() & Qt::LeftButton)
        scrollBy(std::exchange(m_held, event->x()) - event->x());
}

void KxVynTimeRuler::paintEvent(QPaintEvent *)
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.setPen(colors.line);
    painter.drawLine(0, 0, width(), 0);
    const int right = m_forth->x() - px(2);
    // The clip begins a little left of the origin, so that the tick and part of the label at the
    // origin show.
    painter.setClipRect(m_origin - px(4), 0, right - m_origin + px(4), height());
    QFont small = font();
    small.setPixelSize(px(10));
    painter.setFont(small);
    const auto &scale = scales[m_zoom];
    const double part = double(scale.seconds) / scale.parts;
    // As many labels as have room.
    const int widest = painter.fontMetrics().horizontalAdvance(labelOf(int(posToTime(right)))) + px(6);
    // The label at the right edge serves as the measure of width. If it needs 56 pixels and a part
    // has 40, each becomes 2 and every second label is drawn.
    const int each = qMax(1, int(std::ceil(double(widest) / px(scale.pixels))));
    // Counting parts in whole numbers from time 0 avoids adding up fractions, and keeps the same
    // times labelled while scrolling.
    for (int i = int(posToTime(m_origin) / part); timeToPos(i * part) <= right; ++i) {
        const int x = int(timeToPos(i * part));
        const bool isLabelled = i % scale.parts == 0;
        painter.setPen(colors.fieldBorder);
        painter.drawLine(x, 1, x, isLabelled ? px(7) : px(4));
        if (!isLabelled || i / scale.parts % each)
            continue;
        painter.setPen(colors.secondary);
        painter.drawText(QRect(x - px(30), px(8), px(60), height() - px(8)), Qt::AlignHCenter | Qt::AlignTop, labelOf(i * scale.seconds / scale.parts));
    }
    if (m_marker >= 0) {
        painter.setPen(QPen(colors.accent, px(2)));
        painter.drawLine(QPointF(timeToPos(m_marker), 0), QPointF(timeToPos(m_marker), height()));
    }
}
