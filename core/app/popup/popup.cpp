/*
 * Implements windows that open beside an anchor and close by themselves, the soft edge around a
 * window, and the opening of a command's drop-down. Showing goes through showAt or showPopup,
 * which size the window before placing it; showEvent then picks how outside clicks are noticed, by
 * Qt for a real pop-up or by an application-wide event filter for other window types. The ways of
 * closing handled here meet in forceClose, and hideEvent tells listeners through aboutToHide. The
 * arrow kind changes only margins, placing and painting.
 */
#include "core/app/popup/popup.h"

#include "core/app/application/idle.h"
#include "core/app/command/command.h"
#include "core/app/popup/see_through.h"
#include "core/app/popup/show_menu.h"
#include "core/app/style/draw_help.h"

#include <QApplication>
#include <QEventLoop>
#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QSizeGrip>
#include <QVBoxLayout>

KPopupWidget::KPopupWidget(QWidget *parent, Qt::WindowFlags flags)
    : QWidget(parent, flags | Qt::FramelessWindowHint)
    , m_button(parent)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(1, 1, 1, 1);
    layout->setSpacing(0);
}

KPopupWidget::~KPopupWidget()
{
    // Parts of derived classes are gone by now, so receivers should do no more than forget the
    // pointer.
    Q_EMIT aboutToDestory();
    Q_EMIT destroying();
}

QMargins KPopupWidget::contentMargins() const
{
    return QMargins(1, 1, 1, 1);
}

// The old content is deleted before the new one is taken, and null just leaves the pop-up empty.
// Margins are set again here because contentMargins is virtual, and a derived answer is not to be
// had in the base constructor.
void KPopupWidget::setContentWidget(QWidget *content)
{
    delete m_content;
    m_content = content;
    if (!content)
        return;
    layout()->setContentsMargins(contentMargins());
    layout()->addWidget(content);
    content->show();
    if (m_grip == GripBottomRight)
        layout()->addWidget(new QSizeGrip(this));
}

QSize KPopupWidget::getPreferSize() const
{
    const QMargins margins = contentMargins();
    // The maximum is applied last and so wins over the minimum. Without content the size is -1 by
    // -1, which margins of 1 on each side turn into 1 by 1.
    const QSize inner = m_content ? m_content->sizeHint().expandedTo(m_content->minimumSize()).boundedTo(m_content->maximumSize()) : QSize();
    return inner + QSize(margins.left() + margins.right(), margins.top() + margins.bottom());
}

void KPopupWidget::showAt(const QRect &anchor)
{
    // The size has to be final before the move, since placeBeside decides by it whether there is
    // room below.
    resize(getPreferSize().boundedTo(getAvailScreenRect(anchor.center()).size()));
    move(placeBeside(anchor, size()));
    show();
}

void KPopupWidget::forceClose()
{
    // Hiding comes first so that aboutToHide goes out from a whole object. Deletion waits for the
    // event loop, because this is often called from the pop-up's own event handlers.
    hide();
    if (testAttribute(Qt::WA_DeleteOnClose))
        deleteLater();
}

QRect KPopupWidget::getWidgetGlobalRect(const QWidget *widget)
{
    return QRect(widget->mapToGlobal(QPoint()), widget->size());
}

QRect KPopupWidget::getAvailScreenRect(const QPoint &position)
{
    // A point between or beyond the screens belongs to none, hence the steps down to the primary
    // screen and to a fixed size.
    const QScreen *screen = QGuiApplication::screenAt(position);
    if (!screen)
        screen = QGuiApplication::primaryScreen();
    return screen ? screen->availableGeometry() : QRect(0, 0, 1024, 768);
}

QPoint KPopupWidget::placeBeside(const QRect &anchor, const QSize &size)
{
    const QRect screen = getAvailScreenRect(anchor.center());
    // QRect::bottom() is the last row inside, hence the + 1. On a screen of 1080 rows, an anchor
    // from 1000 to 1029 gives y 1030; a pop-up 200 high would end at 1230, so it goes above, to
    // 800. If neither side has room, it stays below and is pushed up over the anchor.
    int x = anchor.left(), y = anchor.bottom() + 1;
    if (y + size.height() > screen.bottom() + 1 && anchor.top() - size.height() >= screen.top())
        y = anchor.top() - size.height();
    // The outer qMax decides for a pop-up larger than the screen: its left and top edges stay
    // visible.
    x = qMax(screen.left(), qMin(x, screen.right() + 1 - size.width()));
    y = qMax(screen.top(), qMin(y, screen.bottom() + 1 - size.height()));
    return QPoint(x, y);
}

bool KPopupWidget::event(QEvent *event)
{
    switch (int(event->type())) {
    case ClosePopupEvent:
        event->accept();
        forceClose();
        return true;
    case QEvent::LayoutRequest:
        // Content that grows or shrinks takes the window along.
        if (isVisible() && m_content && m_grip == NoGrip) {
            // A hidden one is left alone, as showAt and the arrow kind's showPopup measure again.
            // The signal follows the resize, so receivers find the new size.
            resize(getPreferSize());
            Q_EMIT updateContentWidgetSize();
        }
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

bool KPopupWidget::eventFilter(QObject *watched, QEvent *event)
{
    // Qt closes real pop-ups itself; a tool window has to look for clicks elsewhere.
    if (event->type() == QEvent::MouseButtonPress && isVisible()) {
        const auto *widget = qobject_cast<QWidget *>(watched);
        // A press while a menu or list is open belongs to that one, even if it came from the
        // content here. The event is passed on in any case, so the click still does its work.
        if (widget && widget->window() != this && !QApplication::activePopupWidget())
            forceClose();
    } else if (event->type() == QEvent::ApplicationDeactivate) {
        forceClose();
    }
    return QWidget::eventFilter(watched, event);
}

void KPopupWidget::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        forceClose();
    else
        QWidget::keyPressEvent(event);
}

void KPopupWidget::showEvent(QShowEvent *event)
{
    Q_EMIT aboutToShow();
    if (windowType() == Qt::Popup) {
        // An empty rectangle stands for having no button.
        passPressesOn(this, m_button ? getWidgetGlobalRect(m_button) : QRect());
        leaveOthers();
    } else {
        qApp->installEventFilter(this);
    }
    QWidget::showEvent(event);
}

/// It stays while the mouse goes elsewhere, and what had opened it would look touched all the time.
void KPopupWidget::leaveOthers() const
{
    // Collected first and held by guarded pointers, because handling a Leave event may delete
    // widgets further down the list.
    std::vector<QPointer<QWidget>> touched;
    for (QWidget *widget : QApplication::allWidgets()) {
        if (widget->underMouse() && widget->window() != this)
            touched.emplace_back(widget);
    }
    for (const QPointer<QWidget> &widget : touched) {
        QEvent leave(QEvent::Leave);
        if (widget)
            QCoreApplication::sendEvent(widget, &leave);
    }
}

void KPopupWidget::hideEvent(QHideEvent *event)
{
    // Does nothing for a real pop-up, which never installed the filter. The signal is sent from
    // here and not from forceClose, so that it also comes when Qt closes the window.
    qApp->removeEventFilter(this);
    Q_EMIT aboutToHide();
    QWidget::hideEvent(event);
}

void KPopupWidget::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.fillRect(rect(), c.surface);
    if (m_style & WithBorder)
        KDrawHelper::drawBorder(&painter, rect(), c.fieldBorder);
}

KPopupWidgetEx::KPopupWidgetEx(QWidget *parent, int type, Qt::WindowFlags flags, bool)
    : KPopupWidget(parent, flags)
    , m_type(type)
{
}

void KPopupWidgetEx::showPopup(const QRect &anchor, const QPoint &)
{
    // The position is left unused here; the arrow kind takes it as given.
    showAt(anchor);
}

void KPopupWidgetEx::paintEvent(QPaintEvent *event)
{
    KPopupWidget::paintEvent(event);
    const QColor surface = KAppSkin::instance()->color(m_surface, QStringLiteral("background"));
    if (!m_surface.isEmpty() && surface.isValid()) {
        QPainter painter(this);
        painter.fillRect(rect().adjusted(1, 1, -1, -1), surface);
    }
}

/// A box with a tip that points to y, at its left or right edge.
static QPainterPath arrowBox(const QRect &rect, int y, bool right)
{
    const double arrow = KQIVStyle::dpiScaled(7);
    const QRectF body = QRectF(rect).adjusted(arrow + 0.5, 0.5, -arrow - 0.5, -0.5);
    QPainterPath path;
    path.addRoundedRect(body, KQIVStyle::dpiScaled(4), KQIVStyle::dpiScaled(4));
    // Keeps the tip two arrow lengths from the top and bottom of the body, clear of the round
    // corners. With an arrow of 7 and a body from 0.5 to 99.5, it stays between 14.5 and 85.5. In
    // a body too low for that, the inner qMax pins it to the upper limit.
    const double at = qBound(body.top() + 2 * arrow, double(y), qMax(body.top() + 2 * arrow, body.bottom() - 2 * arrow));
    QPainterPath tip;
    // A box to the right of its anchor has the tip at its left edge. With an arrow of 7 that edge
    // is at 7.5, the point at 1.5, and inside at 8.5, one pixel within the body.
    const double edge = right ? body.left() : body.right(), point = right ? edge - arrow + 1 : edge + arrow - 1;
    // It begins within the box, or a line would stay between them.
    const double inside = edge + (edge - point) / (arrow - 1);
    tip.addPolygon(QPolygonF(QVector<QPointF> { { inside, at - arrow - 1 }, { point, at }, { inside, at + arrow + 1 } }));
    tip.closeSubpath();
    return path.united(tip);
}

KArrowPopupWidget::KArrowPopupWidget(QWidget *parent, int type, Qt::WindowFlags flags)
    : KPopupWidgetEx(parent, type, flags)
{
    seeThrough(this);
}

QMargins KArrowPopupWidget::contentMargins() const
{
    // Both sides leave room for the tip, because the content is laid out before showPopup knows on
    // which side it will be.
    const int arrow = int(KQIVStyle::dpiScaled(7));
    return QMargins(arrow + 2, 2, arrow + 2, 2);
}

void KArrowPopupWidget::showPopup(const QRect &anchor, const QPoint &position)
{
    m_anchor = anchor;
    // Tells paintEvent where the tip goes. The caller has chosen the position already, so nothing
    // here moves the window back onto the screen.
    m_right = position.x() > anchor.center().x();
    resize(getPreferSize());
    move(position);
    show();
}

void KArrowPopupWidget::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(c.fieldBorder);
    painter.setBrush(c.surface);
    // The anchor is in screen coordinates and the path in those of the window: a centre at 350 and
    // a window at 300 put the tip at 50.
    painter.drawPath(arrowBox(rect(), m_anchor.center().y() - y(), m_right));
}

KLiteShadowBorder::KLiteShadowBorder(QWidget *parent, QWidget *host, bool, int size, const QString &name)
    : QWidget(parent)
    , m_host(host)
    , m_size(size)
{
    setObjectName(name);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    if (host)
        host->installEventFilter(this);
    // The host may be visible already, and then no event would come to place the border.
    follow();
}

void KLiteShadowBorder::follow()
{
    if (!m_host || !parentWidget())
        return;
    // The window system may still have a window where it was.
    const QPoint corner = m_host->isWindow() ? m_host->geometry().topLeft() : m_host->mapToGlobal(QPoint());
    const QRect frame(parentWidget()->mapFromGlobal(corner), m_host->size());
    // Reaches beyond the host on each side: with a size of 8, a host of 100 by 50 gets a border of
    // 116 by 66.
    setGeometry(frame.adjusted(-m_size, -m_size, m_size, m_size));
    setVisible(m_host->isVisible());
    stackUnder(m_host);
}

bool KLiteShadowBorder::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Move:
    case QEvent::Resize:
    case QEvent::Show:
    case QEvent::Hide:
        // When these events arrive, the host already has its new place and visibility, so they can
        // simply be read.
        follow();
        break;
    default:
        break;
    }
    return QWidget::eventFilter(watched, event);
}

void KLiteShadowBorder::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    KDrawHelper::drawShadowBorder(&painter, rect(), { KAppSkin::instance()->colors().shadow, m_size });
}

void openCommandPopup(KCommand *command, QWidget *anchor, const std::function<void()> &closed)
{
    command->beforePopup();
    QWidget *widget = command->requestWidget(anchor, KCommand::ExtendedWidget);
    if (!widget) {
        // Also called when nothing opens, so that the caller can put its button back to rest.
        closed();
        return;
    }
    const QRect place = KPopupWidget::getWidgetGlobalRect(anchor);
    // A menu is a pop-up window of its own and needs no frame around it.
    if (auto *menu = qobject_cast<QMenu *>(widget)) {
        QObject::connect(menu, &QMenu::aboutToHide, menu, closed);
        showMenu(menu, KPopupWidget::placeBeside(place, menu->sizeHint()), place);
        return;
    }
    auto *popup = new KPopupWidgetEx(anchor);
    popup->setContentWidget(widget);
    QObject::connect(popup, &KPopupWidget::aboutToHide, popup, [popup, closed] {
        closed();
        // Not deleted at once: the signal comes from the pop-up's own hideEvent, which is still
        // running.
        popup->deleteLater();
    });
    popup->showAt(place);
    widget->setFocus();
}
