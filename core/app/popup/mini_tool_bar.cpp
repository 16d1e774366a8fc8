/*
 * Fills a child of the window with the widgets of a command list, puts it near a point and fades
 * it as the pointer moves off. showAt starts two watchers: a timer that turns the pointer's
 * distance into opacity, and an event filter on the whole application that hides the bar at once
 * on a key, the wheel or a press elsewhere. Whatever hides it, hideEvent stops both, so the next
 * showAt starts afresh.
 */
#include "core/app/popup/mini_tool_bar.h"

#include "core/app/command/list_commands.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/style.h"

#include <QApplication>
#include <QGraphicsOpacityEffect>
#include <QHBoxLayout>
#include <QPainter>


KxMiniToolBar::KxMiniToolBar(KListCommand *commands, QWidget *window)
    : QWidget(window)
{
    setObjectName(commands->commandName());
    // Needed from the start: showAt and timerEvent cast graphicsEffect() without a check.
    setGraphicsEffect(new QGraphicsOpacityEffect(this));
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(px(5), px(5), px(5), px(5));
    rows->setSpacing(px(2));
    rows->setSizeConstraint(QLayout::SetFixedSize); // buttons may go away while it is seen
    QHBoxLayout *row = nullptr;
    for (const KAbstractListCommand::Entry &entry : commands->entries()) {
        if (!row || entry.mark == KAbstractListCommand::NewLine) {
            rows->addLayout(row = new QHBoxLayout);
            row->setSpacing(px(2));
        }
        // An entry without a widget is skipped, yet its NewLine mark has already opened a row.
        QWidget *item = entry.command ? entry.command->requestWidget(this, KCommand::PocketWidget) : nullptr;
        if (!item)
            continue;
        if (auto *form = dynamic_cast<KRibbonItem *>(item)) {
            // Boxes show what the selection has.
            const KItemForm own = qobject_cast<KToolButton *>(item) ? KItemForm::Small : KItemForm::Medium;
            form->setItemForm(own);
            item->setFixedSize(form->itemSize(own));
        }
        if (auto *button = qobject_cast<KToolButton *>(item))
            button->setEntrance(QStringLiteral("miniToolBar"));
        row->addWidget(item, 0, Qt::AlignLeft);
    }
    if (row)
        row->addStretch();
    hide();
}

void KxMiniToolBar::showAt(const QPoint &point, int below)
{
    adjustSize();
    const QPoint place = parentWidget()->mapFromGlobal(point);
    const int gap = px(12);
    const int above = place.y() - gap - height();
    const int left = qBound(0, place.x(), qMax(0, parentWidget()->width() - width()));
    // At a scale of 1, with the point at y 40 and a bar 36 high, above is -8, so the bar goes to
    // 64. Had below been at 200 in the window, it would go to 212.
    const int under = below ? parentWidget()->mapFromGlobal(QPoint(0, below)).y() + gap : place.y() + 2 * gap;
    move(left, above >= 0 ? above : under);
    // Measured after the move, so a bar that opens far from the pointer still begins opaque.
    m_near = distance();
    static_cast<QGraphicsOpacityEffect *>(graphicsEffect())->setOpacity(1);
    raise();
    show();
    qApp->installEventFilter(this);
    constexpr int Steps = 60;
    if (!m_timer)
        m_timer = startTimer(Steps);
}

void KxMiniToolBar::hideEvent(QHideEvent *)
{
    qApp->removeEventFilter(this);
    if (m_timer)
        killTimer(std::exchange(m_timer, 0));
}

int KxMiniToolBar::distance() const
{
    const QPoint pointer = parentWidget()->mapFromGlobal(QCursor::pos());
    const QRect place = geometry();
    // The point of the bar closest to the pointer, which is the pointer itself while it is over
    // the bar. 30 to the right and 40 below give 70.
    const QPoint nearest(qBound(place.left(), pointer.x(), place.right()), qBound(place.top(), pointer.y(), place.bottom()));
    return (pointer - nearest).manhattanLength();
}

void KxMiniToolBar::timerEvent(QTimerEvent *)
{
    // Not while a menu is open, be it the one next to it or its own.
    if (QApplication::activePopupWidget())
        return;
    const int away = distance(), reach = px(160);
    // Coming nearer lowers the mark for good. With a nearest of 40 and a reach of 160, a pointer
    // 120 away gives 0.5, and at 200 the bar goes.
    m_near = qMin(m_near, away);
    const double opacity = 1 - double(away - m_near) / reach;
    if (opacity <= 0)
        hide();
    else
        static_cast<QGraphicsOpacityEffect *>(graphicsEffect())->setOpacity(qMin(1.0, opacity));
}

bool KxMiniToolBar::eventFilter(QObject *watched, QEvent *event)
{
    const bool ends = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress
        || event->type() == QEvent::ShortcutOverride || event->type() == QEvent::Wheel;
    if (event->type() == QEvent::WindowDeactivate && watched == window() && !QApplication::activePopupWidget())
        hide();
    // The filter also sees events of objects that are not widgets, such as the native window; only
    // widgets may be cast and compared.
    const auto *widget = ends && watched->isWidgetType() ? static_cast<QWidget *>(watched) : nullptr;
    if (widget && !QApplication::activePopupWidget() && widget != this && !isAncestorOf(widget))
        hide();
    return QWidget::eventFilter(watched, event);
}

void KxMiniToolBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(palette().color(QPalette::Base));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), px(6), px(6));
}
