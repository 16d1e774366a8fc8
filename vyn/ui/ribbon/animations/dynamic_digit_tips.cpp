/*
 * Draws a small tip window in which a number counts up, with a button that emits applyEffect() and
 * closes the tip. Showing it starts a clock and a frame timer; each frame either repaints, with
 * the number worked out from the clock, or closes the tip once its anchor can't be seen. Events of
 * the anchor and the parent move or close it too. The constructor doesn't place the window, so
 * updatePosition() has to be called for that. Closing deletes the object, so whoever keeps a
 * pointer to it must expect it to vanish.
 */
#include "vyn/ui/ribbon/animations/dynamic_digit_tips.h"

#include "core/app/popup/see_through.h"
#include "core/app/style/draw_help.h"

#include <QCursor>
#include <QEvent>
#include <QLocale>
#include <QPainter>
#include <QPushButton>

constexpr int Width = 230, Height = 140;

KxVynDynamicDigitAniTips::KxVynDynamicDigitAniTips(QWidget *anchor, QWidget *parent, int xOffset, int yOffset)
    : QWidget(parent, Qt::ToolTip | Qt::FramelessWindowHint) // a popup would take the mouse
    , m_anchor(anchor)
    , m_xOffset(xOffset)
    , m_yOffset(yOffset)
{
    seeThrough(this);
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setFixedSize(px(Width), px(Height));
    // Two zeros mean that no offsets were given. The middle of the tip then lies px(130) right of
    // the anchor's left edge: unscaled, 130 - 230 / 2 gives an offset of 15.
    if (!xOffset && !yOffset) {
        m_xOffset = px(130) - width() / 2;
        m_yOffset = anchor->height();
    }
    auto *button = new QPushButton(tr("click to try"), this);
    button->setGeometry(px(134), px(104), px(84), px(24));
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QPushButton::clicked, this, [this] {
        Q_EMIT applyEffect();
        close();
    });
    anchor->installEventFilter(this);
    if (parent)
        parent->installEventFilter(this);
    constexpr int FrameTime = 40;
    m_frames.setInterval(FrameTime);
    connect(&m_frames, &QTimer::timeout, this, [this] { isAnchorSeen() ? update() : void(close()); });
}

/// Pages that cover the ribbon hide nothing.
bool KxVynDynamicDigitAniTips::isAnchorSeen() const
{
    // The anchor may have been deleted; the pointer is null then, the result false, and the next
    // frame closes the tip.
    const QWidget *window = m_anchor ? m_anchor->window() : nullptr;
    // childAt() gives the topmost widget at the anchor's centre, so a page lying over the ribbon
    // is found in place of the anchor or its children.
    const QWidget *seen = window && m_anchor->isVisible() ? window->childAt(m_anchor->mapTo(window, m_anchor->rect().center())) : nullptr;
    return seen && (seen == m_anchor || m_anchor->isAncestorOf(seen));
}

void KxVynDynamicDigitAniTips::updatePosition()
{
    if (m_anchor && m_anchor->parentWidget())
        move(m_anchor->mapToGlobal(QPoint(m_xOffset, m_yOffset)));
}

bool KxVynDynamicDigitAniTips::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Move:
    case QEvent::Resize: updatePosition(); break;
    case QEvent::Hide: close(); break;
    case QEvent::WindowDeactivate:
        // A press on the tip itself can deactivate the window below; closing then would lose the
        // click on the button.
        if (!rect().contains(mapFromGlobal(QCursor::pos())))
            close();
        break;
    default: break;
    }
    return QWidget::eventFilter(watched, event);
}

void KxVynDynamicDigitAniTips::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    constexpr int Shown = 10000;
    // With this as context, the call is dropped if the tip is deleted before the ten seconds are
    // over.
    QTimer::singleShot(Shown, this, &QWidget::close);
    m_time.start();
    m_frames.start();
}

/// A number that counts up, again and again.
void KxVynDynamicDigitAniTips::paintEvent(QPaintEvent *)
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.line);
    painter.setBrush(colors.field);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), px(6), px(6));
    constexpr int Round = 3000, Rising = 2000, Last = 2026;
    // After 1000 ms part is 0.5 and the number 1013; from 2000 ms on it is held at 1, so 2026
    // stands still for the last second of each round.
    const double part = qMin(1.0, double(m_time.elapsed() % Round) / Rising);
    QFont large = font();
    large.setPixelSize(px(40));
    large.setBold(true);
    painter.setFont(large);
    painter.setPen(colors.accent);
    painter.drawText(QRect(0, px(10), width(), px(56)), Qt::AlignCenter, QLocale().toString(int(Last * part)));
    painter.setFont(font());
    painter.setPen(colors.text);
    painter.drawText(QRect(px(12), px(66), width() - px(24), px(36)), Qt::AlignCenter | Qt::TextWordWrap, tr("The numbers in the selection are dynamically transformed."));
}
