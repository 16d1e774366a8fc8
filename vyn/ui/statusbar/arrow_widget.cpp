/*
 * Shows a bubble with an arrow centred above a button, in a tooltip window cut to that shape. The
 * constructor starts watching the button, point() decides whether the bubble may appear now, and
 * place() sizes, masks and moves it and restarts its three seconds. Bubbles share one static
 * pointer in point(), so a later one waits until the earlier is destroyed. Once shown, the bubble
 * filters the events of the whole application, and a click, a key or the activation of another
 * window closes and thereby deletes it.
 */
#include "vyn/ui/statusbar/arrow_widget.h"

#include "core/app/style/draw_help.h"

#include <QApplication>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QVBoxLayout>

constexpr int Arrow = 10;

ArrowWidget::ArrowWidget(QWidget *button, const QString &text)
    : QWidget(button, Qt::ToolTip)
    , m_button(button)
{
    setAttribute(Qt::WA_DeleteOnClose);
    auto *label = new QLabel(text, this);
    label->setAlignment(Qt::AlignCenter);
    auto *column = new QVBoxLayout(this);
    // The bottom margin includes the arrow's height, 10 + 12 = 22, because outline() ends the
    // bubble above the arrow.
    column->setContentsMargins(px(16), px(12), px(16), px(Arrow + 12));
    column->addWidget(label);
    m_life.setSingleShot(true);
    connect(&m_life, &QTimer::timeout, this, &QWidget::close);
    button->installEventFilter(this);
    // A button that is visible already may send no Show event for eventFilter() to react to.
    if (button->isVisible())
        QTimer::singleShot(0, this, &ArrowWidget::point);
}

void ArrowWidget::point()
{
    // It would stand on a show or a dialog.
    if (const QWidget *active = QApplication::activeWindow(); active && active != m_button->window())
        return;
    // One after the other: they would cover each other.
    static QPointer<ArrowWidget> shown;
    if (shown && shown != this && shown->isVisible()) {
        // Each Show or Move of the button comes here again; a unique connection keeps the waiting
        // bubble from being called several times.
        connect(shown, &QObject::destroyed, this, &ArrowWidget::point, Qt::UniqueConnection);
        return;
    }
    shown = this;
    place();
    if (!isVisible())
        qApp->installEventFilter(this);
    show();
}

void ArrowWidget::place()
{
    constexpr int Milliseconds = 3000;
    m_life.start(Milliseconds);
    adjustSize();
    // The outline follows the widget's size, so adjustSize() has to come first.
    setMask(outline().toFillPolygon().toPolygon()); // not every desktop has translucent windows
    move(m_button->mapToGlobal(QPoint((m_button->width() - width()) / 2, -height())));
}

bool ArrowWidget::eventFilter(QObject *watched, QEvent *event)
{
    const bool isCovered = event->type() == QEvent::WindowActivate && watched->isWidgetType()
        && static_cast<QWidget *>(watched)->window() != m_button->window();
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress || isCovered) {
        close();
    } else if (watched == m_button && (event->type() == QEvent::Show || event->type() == QEvent::Move) && m_button->isVisible()) {
        point();
    } else if (watched == m_button && event->type() == QEvent::Hide) {
        hide();
    }
    return false;
}

QPainterPath ArrowWidget::outline() const
{
    const QRectF bubble = QRectF(rect()).adjusted(0, 0, -1, -px(Arrow));
    const double middle = width() / 2.0, half = px(7);
    QPainterPath shape, arrow;
    shape.addRoundedRect(bubble, px(6), px(6));
    arrow.addPolygon(QPolygonF({ { middle - half, bubble.bottom() }, { middle, bubble.bottom() + px(Arrow) }, { middle + half, bubble.bottom() } }));
    return shape.united(arrow);
}

void ArrowWidget::paintEvent(QPaintEvent *)
{
    const KSkinColors &colors = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.fillRect(rect(), colors.surface);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.fieldBorder);
    painter.drawPath(outline());
}
