/*
 * A frameless window that draws a rounded box with a tail and fades in and out. showFor() starts
 * the fade and a single-shot timer together; the timer calls hideSoftly(), which turns the fade
 * round, and the end of that fade hides the window. Callers place it with pointAt(), which also
 * sets its size.
 */
#include "vyn/ui/online/assistant/bubble.h"

#include "core/app/popup/see_through.h"
#include "core/app/style/style.h"

#include <QHBoxLayout>
#include <QIcon>
#include <QLabel>
#include <QPainter>

static constexpr int Margin = 3, TailLength = 8, Radius = 6; // pixels at the usual size

KBubble::KBubble(const QString &text, const QIcon &icon, const Look &look, QWidget *parent)
    : QWidget(parent, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus)
    , m_look(look)
    , m_fade(this, "windowOpacity")
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    seeThrough(this);
    auto *picture = new QLabel, *words = new QLabel(text);
    picture->setPixmap(icon.pixmap(px(16), px(16)));
    picture->setVisible(!icon.isNull());
    // On its own colours, whatever the theme.
    words->setStyleSheet(QStringLiteral("color: #262e3e"));
    auto *layout = new QHBoxLayout(this);
    const bool isRight = look.tail == TailRight;
    // The side with the tail gets that much more room, so the words stay in the middle of the box
    // and not of the window.
    layout->setContentsMargins(px(15), px(12), px(15 + (isRight ? TailLength : 0)), px(12 + (isRight ? 0 : TailLength)));
    layout->addWidget(picture);
    layout->addWidget(words);
    m_fade.setDuration(300);
    // Serves both directions: an end value of 1 leaves the window shown, 0 hides it. Stopping a
    // fade midway does not emit finished, so hideSoftly() can turn it round without coming here.
    connect(&m_fade, &QPropertyAnimation::finished, this, [this] { setVisible(m_fade.endValue().toDouble() > 0); });
    m_end.setSingleShot(true);
    connect(&m_end, &QTimer::timeout, this, &KBubble::hideSoftly);
}

void KBubble::showFor(int milliseconds)
{
    if (isVisible())
        return;
    m_fade.setStartValue(0.0);
    m_fade.setEndValue(1.0);
    // Set before show(), or the window would appear in full for a moment.
    setWindowOpacity(0);
    show();
    m_fade.start();
    // The time includes the fade in: 5000 give 300 of fading in and 4700 in full, then another 300
    // to fade out.
    m_end.start(milliseconds);
}

void KBubble::hideSoftly()
{
    if (!isVisible())
        return;
    m_end.stop();
    m_fade.stop();
    // Starts from what is seen now. Halfway through the fade in it goes from 0.5 to 0, without a
    // jump to 1.
    m_fade.setStartValue(windowOpacity());
    m_fade.setEndValue(0.0);
    m_fade.start();
}

void KBubble::pointAt(const QPoint &place)
{
    const QSize size = sizeHint();
    resize(size);
    // With a size of 200 by 60 and a place of (500, 300), a tail on the right gives (300, 270), a
    // tail below (400, 240).
    move(m_look.tail == TailRight ? place - QPoint(size.width(), size.height() / 2) : place - QPoint(size.width() / 2, size.height()));
}

void KBubble::paintEvent(QPaintEvent *)
{
    const double margin = px(Margin), tail = px(TailLength), half = 1.3 * tail;
    const bool isRight = m_look.tail == TailRight;
    // At the usual size and 200 pixels of width, a box with its tail on the right ends at 189 and
    // the tail at 197; the last 3 leave room for the outline.
    const QRectF body = QRectF(rect()).adjusted(margin, margin, -margin - (isRight ? tail : 0), -margin - (isRight ? 0 : tail));
    const QPointF centre = body.center();
    QPainterPath box, point;
    box.addRoundedRect(body, px(Radius), px(Radius));
    // The tail's base reaches one pixel into the box, so that uniting both leaves a single outline
    // with no line between them.
    if (isRight)
        point.addPolygon(QVector<QPointF> { { body.right() - 1, centre.y() - half }, { body.right() + tail, centre.y() }, { body.right() - 1, centre.y() + half } });
    else
        point.addPolygon(QVector<QPointF> { { centre.x() - half, body.bottom() - 1 }, { centre.x(), body.bottom() + tail }, { centre.x() + half, body.bottom() - 1 } });
    point.closeSubpath();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(m_look.outline, px(2), Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
    painter.setBrush(m_look.fill);
    painter.drawPath(box.united(point));
}

void KBubble::mouseReleaseEvent(QMouseEvent *)
{
    // Hidden at once, without a fade, before the slots run.
    hide();
    Q_EMIT clicked();
}
