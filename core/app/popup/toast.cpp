/*
 * Builds a small window from an icon and a text and lets it vanish by itself. showTip creates the
 * toast, fills it and calls show, which places it, makes it opaque and starts the timer. From then
 * on onTick fades and finally closes it, and the close deletes a toast made by showTip.
 */
#include "core/app/popup/toast.h"

#include "core/app/popup/popup.h"
#include "core/app/popup/see_through.h"
#include "core/app/speech/speech.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>

KLiteWidgetContainerWindow::KLiteWidgetContainerWindow(QWidget *anchor, Qt::WindowFlags flags)
    : QWidget(anchor, flags | Qt::FramelessWindowHint)
    , m_related(anchor)
    , m_icon(new QLabel(this))
    , m_text(new QLabel(this))
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    seeThrough(this);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(KQIVStyle::dpiScaledMargins({ 14, 8, 14, 8 }));
    layout->addWidget(m_icon);
    layout->addWidget(m_text);
    m_icon->hide();
}

void KLiteWidgetContainerWindow::setDefaultText(const QString &text)
{
    m_text->setText(text);
}

void KLiteWidgetContainerWindow::setIcon(const QIcon &icon)
{
    m_icon->setPixmap(icon.pixmap(KQIVStyle::dpiScaledSize({ 16, 16 })));
    // Without an icon the label is hidden, so the layout keeps no room for it.
    m_icon->setVisible(!icon.isNull());
}

void KLiteWidgetContainerWindow::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    KDrawHelper::drawBackGroundPlus(&painter, rect(), c.surface, c.fieldBorder, KQIVStyle::dpiScaled(6));
}

// A real Qt::Popup would take mouse and keyboard and close at the next press, so that type becomes
// a Qt::Tool.
KLiteToastWidget::KLiteToastWidget(QWidget *anchor, int windowFlags, QStyle *)
    : KLiteWidgetContainerWindow(anchor, Qt::WindowFlags(windowFlags == int(Qt::Popup) ? int(Qt::Tool) : windowFlags))
{
    connect(&m_timer, &QTimer::timeout, this, &KLiteToastWidget::onTick);
}

void KLiteToastWidget::show(QWidget *anchor, int alignment)
{
    // The size has to follow the text first, because the position below is worked out from width
    // and height.
    adjustSize();
    const QRect area = anchor ? KPopupWidget::getWidgetGlobalRect(anchor) : KPopupWidget::getAvailScreenRect(QPoint());
    int y = area.top() + int(KQIVStyle::dpiScaled(12));
    if (alignment & Qt::AlignBottom)
        y = area.bottom() - height() - int(KQIVStyle::dpiScaled(12));
    else if (!(alignment & Qt::AlignTop))
        y = area.center().y() - height() / 2;
    move(QPoint(area.center().x() - width() / 2, y) + m_offset);
    setWindowOpacity(1);
    QWidget::show();
    m_shown.start();
    m_timer.start(m_duration);
}

void KLiteToastWidget::onTick()
{
    // With 3000 ms shown and 300 ms of fading, the opacity is 0.5 after 3150 ms and the toast
    // closes at the first tick from 3300 ms on. The timer may fire a little early; then the value
    // is negative and the toast stays opaque for another 30 ms.
    const qint64 over = m_shown.elapsed() - m_duration;
    if (over >= m_fade) {
        m_timer.stop();
        close();
        return;
    }
    setWindowOpacity(1 - double(qMax<qint64>(0, over)) / qMax(1, m_fade));
    m_timer.start(30);
}

void KLiteToastWidget::showTip(
    QWidget *parent, const QString &text, const QIcon &icon, int milliseconds, int windowType, bool, int, int alignment, QStyle *style, bool)
{
    // Over what people work on, not over the ribbon.
    if (auto *window = qobject_cast<KxMainWindow *>(parent); window && window->currentView())
        parent = window->currentView();
    auto *toast = new KLiteToastWidget(parent, windowType, style);
    toast->setAttribute(Qt::WA_DeleteOnClose);
    toast->setDefaultText(text);
    toast->setIcon(icon);
    toast->setShowUpDuration(milliseconds > 0 ? milliseconds : 3000);
    toast->show(parent, alignment);
    speech::say(text);
}
