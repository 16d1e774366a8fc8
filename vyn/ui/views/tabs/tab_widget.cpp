/*
 * Sizes the tabs of a tab widget to the room there is. The plain bar scales its tabs in proportion
 * to fill its width, while the other one can change from text to icons when the texts don't fit.
 * Both measure the total when tab 0 is asked for and reuse it for the tabs after it, so tab 0 has
 * to come first. The widget owns its style and makes its bar measure again after a resize.
 */
#include "vyn/ui/views/tabs/tab_widget.h"

#include "vyn/ui/views/tabs/tab_widget_style.h"

#include <QCoreApplication>
#include <QEvent>
#include <QResizeEvent>

// ---- The bars ----

bool KxVynTabBar::isCrowded() const
{
    // Tabs may be squeezed by about a tenth first: with 1000 pixels of tabs, the bar is crowded
    // below a width of 900.
    return m_tabsWidth * 0.9f > width();
}

void KxVynTabBar::recomputeTabsWidth() const
{
    m_tabsWidth = 0;
    for (int i = 0; i < count(); ++i)
        m_tabsWidth += QTabBar::tabSizeHint(i).width();
}

QSize KxVynTabBar::tabSizeHint(int index) const
{
    if (index == 0)
        recomputeTabsWidth();
    QSize size = QTabBar::tabSizeHint(index);
    // Both widths must be nonzero, one as it is the divisor and the other as it would shrink tabs
    // to nothing. A tab of 200 in 1000 pixels of tabs gets 100 in a bar of 500. Multiplying first
    // keeps the integer division from losing the ratio.
    if (m_tabsWidth && width())
        size.setWidth(size.width() * width() / m_tabsWidth);
    return size;
}

KxRnVynTabBar::KxRnVynTabBar(QWidget *parent, bool iconMode)
    : KxVynTabBar(parent)
    , m_iconMode(iconMode)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Minimum);
}

int KxRnVynTabBar::tabWidth(int index, bool icon) const
{
    return icon ? iconSize().width() + px(16) : fontMetrics().horizontalAdvance(tabText(index)) + px(12);
}

int KxRnVynTabBar::allTabsWidth(bool icons) const
{
    int all = 0;
    for (int i = 0; i < count(); ++i)
        all += tabWidth(i, icons);
    return all;
}

void KxRnVynTabBar::recomputeTabsWidth() const
{
    // Measured with texts even in icon mode; measured with icons, the bar would seem roomy again
    // as soon as it had changed to them.
    m_tabsWidth = allTabsWidth(false);
}

bool KxRnVynTabBar::isCrowded() const
{
    return width() < m_tabsWidth;
}

QSize KxRnVynTabBar::tabSizeHint(int index) const
{
    if (index < 0 || index >= count())
        return {};
    if (index == 0)
        recomputeTabsWidth();
    return { tabWidth(index, m_iconMode && isCrowded()), px(48) };
}

QSize KxRnVynTabBar::minimumSizeHint() const
{
    // In icon mode the minimum is that of the icons, so that a layout can make the bar narrower
    // than its texts.
    return { allTabsWidth(m_iconMode), minimumHeight() };
}

void KxRnVynTabBar::resizeEvent(QResizeEvent *event)
{
    QTabBar::resizeEvent(event);
    Q_EMIT refreshIconMode();
}

// ---- The widget ----

KxVynTabWidget::KxVynTabWidget(QWidget *parent, KxVynTabBar *bar)
    : QTabWidget(parent)
{
    setTabBar(bar ? bar : new KxVynTabBar(this));
    applyTabStyle(KQIVStyle::pixelMetric(nullptr, MetricThemeGeneration, nullptr, nullptr));
    setUsesScrollButtons(false);
}

void KxVynTabWidget::applyTabStyle(int generation)
{
    std::unique_ptr<QStyle> style = makeTabWidgetStyle(generation);
    setStyle(style.get());
    tabBar()->setStyle(style.get());
    // setStyle doesn't take ownership, so m_style keeps the style alive. The old one is destroyed
    // at the end of this function, when widget and bar already use the new one.
    m_style.swap(style);
}

bool KxVynTabWidget::event(QEvent *event)
{
    // The bar measures its tabs anew once the widget has its size.
    if (event->type() == QEvent::Resize)
        QCoreApplication::postEvent(tabBar(), new QResizeEvent({ 0, 0 }, { 0, 0 }));
    return QTabWidget::event(event);
}

int KxVynTabWidget::cornerWidgetWidth() const
{
    QStyleOptionTabWidgetFrame option;
    initStyleOption(&option);
    return qMax(option.leftCornerWidgetSize.width(), option.rightCornerWidgetSize.width());
}

int KxVynTabWidget::frameExtraWidth() const
{
    QStyleOptionTabWidgetFrame option;
    initStyleOption(&option);
    return option.rect.width() - style()->subElementRect(QStyle::SE_TabWidgetTabContents, &option, this).width();
}
