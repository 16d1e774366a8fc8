/*
 * Paints and lays out the tabs of KxVynTabWidget in four looks, picked by generation. Qt asks for
 * frames through drawPrimitive, for tabs through drawControl and for places through
 * subElementRect; drawControl splits a tab into drawTabShape and drawTabLabel, which later looks
 * replace. The tab widget paints the strip and the page's frame, and the tab bar, its child,
 * paints the tabs above them. Whether a label or an icon appears is asked of the bar's isCrowded
 * with each painting.
 */
#include "vyn/ui/views/tabs/tab_widget_style.h"

#include "core/app/style/draw_help.h"
#include "vyn/ui/views/tabs/tab_widget.h"

#include <QPainter>

namespace {

using Help = KDrawHelpFunc;

// Serves the frame, the strip behind the tabs and the boxes; marks and labels of later tabs take
// their colours from tabColor. Keys are read as Latin-1, one character for each byte.
QColor widgetColor(const QWidget *widget, const char *key)
{
    return Help::getColorFromTheme(widget, QStringLiteral("KVynTabWidget"), QLatin1String(key));
}

QColor tabColor(const QWidget *widget, const char *key)
{
    return Help::getColorFromTheme(widget, QStringLiteral("KxTabBarStyel"), QLatin1String(key));
}

/// From the upper edge to the lower one.
QBrush widgetGradient(const QWidget *widget, const QString &key)
{
    QLinearGradient gradient(0, 0, 0, 1);
    // Stops count from 0 to 1 across the shape that is filled, so one theme entry fits a tab 24
    // pixels high and a page of 600. Without this mode the whole run would lie within the first
    // pixel.
    gradient.setCoordinateMode(QGradient::ObjectBoundingMode);
    gradient.setStops(Help::getGradientFromTheme(widget, QStringLiteral("KVynTabWidget"), key));
    return gradient;
}

/// Open at the bottom.
QPainterPath tabOutline(const QRect &rect)
{
    // Runs from the lower left over the top to the lower right. A caller that wants a full box
    // closes the path itself.
    QPainterPath path(rect.bottomLeft());
    path.lineTo(rect.topLeft());
    path.lineTo(rect.topRight());
    path.lineTo(rect.bottomRight());
    return path;
}

/// Open at the top.
QPainterPath pageOutline(const QRect &rect)
{
    // Leaves out the side towards the tabs, which the tab bar base sees to. A brush still fills
    // the whole page, since Qt fills an open path as if it were closed.
    QPainterPath path(rect.topLeft());
    path.lineTo(rect.bottomLeft());
    path.lineTo(rect.bottomRight());
    path.lineTo(rect.topRight());
    return path;
}

// Pen and brush are put back afterwards, so callers can go on with the painter as it was.
void draw(QPainter *painter, const QPainterPath &path, const QPen &pen, const QBrush &brush = Qt::NoBrush)
{
    painter->save();
    painter->setPen(pen);
    painter->setBrush(brush);
    painter->drawPath(path);
    painter->restore();
}

// A pressed tab counts as in front, so it changes its look at the press even if the selection
// follows later.
bool isFront(const QStyleOptionTab &tab)
{
    return tab.state & (QStyle::State_Sunken | QStyle::State_Selected);
}

/// The icon, where labels don't fit.
void drawIconOrText(
    const QStyleOptionTab &tab, QPainter *painter, const QRect &rect, const KxRnVynTabBar *bar, QIcon::Mode mode)
{
    // Asks the bar and not the width of rect, so the tabs of a bar change together. The mode picks
    // the icon's variant; text takes the pen and font that the caller has set before.
    if (bar->isCrowded())
        tab.icon.paint(painter, rect, Qt::AlignCenter, mode, QIcon::On);
    else
        painter->drawText(rect, Qt::AlignCenter | Qt::TextShowMnemonic, tab.text);
}

}

// Only exact years match: 2017 or 0 gets the boxes. The caller owns the new style.
std::unique_ptr<QStyle> makeTabWidgetStyle(int generation)
{
    switch (generation) {
    case 2018:
        return std::make_unique<KxVynTabWidgetStyle_2018>();
    case 2016:
        return std::make_unique<KxVynTabWidgetStyle_2016>();
    case 2013:
        return std::make_unique<KxVynTabWidgetStyle_2013>();
    default:
        return std::make_unique<KxVynTabWidgetStyle>();
    }
}

// ---- Boxes ----

void KxVynTabWidgetStyle::polish(QWidget *widget)
{
    KQIVStyle::polish(widget);
    // Hover makes Qt repaint the bar as the mouse enters and leaves it; the looks for
    // State_MouseOver depend on that.
    if (qobject_cast<QTabBar *>(widget))
        widget->setAttribute(Qt::WA_Hover);
}

// Takes back what polish set, in the opposite order, so that a bar doesn't carry the attribute
// into its next style.
void KxVynTabWidgetStyle::unpolish(QWidget *widget)
{
    if (qobject_cast<QTabBar *>(widget))
        widget->setAttribute(Qt::WA_Hover, false);
    KQIVStyle::unpolish(widget);
}

// A frame is the strip plus the page's outline, so PE_FrameTabWidget first calls back for
// PE_FrameTabBarBase. The strip needs the geometry of a KxVynTabWidget; for other widgets that
// request goes on to KQIVStyle.
void KxVynTabWidgetStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    const auto *tabs = qobject_cast<const KxVynTabWidget *>(widget);
    if (element == PE_FrameTabWidget) {
        drawPrimitive(PE_FrameTabBarBase, option, painter, widget);
        // The 2 pixels less keep the right and lower lines inside: in a frame from 0 to 299 the
        // right line runs at 297, as does the edge of the strip.
        draw(painter, pageOutline(option->rect.adjusted(0, 0, -2, -2)), widgetColor(widget, "border"));
    } else if (element == PE_FrameTabBarBase && tabs) {
        const QRect strip = tabs->tabBarStripRect().adjusted(0, 0, -2, 0);
        painter->fillRect(strip, widgetColor(widget, "tabbar-background"));
        // Tabs have their own lower edge.
        QPainterPath path = tabOutline(strip);
        // The path goes on from the lower right corner back to the end of the tabs: with a strip
        // ending at 297 and tabs 200 wide, this edge covers 297 to 200.
        path.lineTo(strip.x() + tabs->tabBar()->sizeHint().width(), strip.bottom());
        draw(painter, path, widgetColor(widget, "border"));
    } else {
        KQIVStyle::drawPrimitive(element, option, painter, widget);
    }
}

void KxVynTabWidgetStyle::drawControl(
    ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    if (element != CE_TabBarTab && element != CE_TabBarTabShape && element != CE_TabBarTabLabel) {
        KQIVStyle::drawControl(element, option, painter, widget);
        return;
    }
    const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
    // The cast gives null for an option of another type. Both parts read the tab's state and
    // place, so nothing is drawn then.
    if (!tab)
        return;
    // The conditions are negative so that CE_TabBarTab passes both, while the other two pass one
    // each. The shape goes first, as its fill would cover the label.
    if (element != CE_TabBarTabLabel)
        drawTabShape(*tab, painter, widget);
    if (element != CE_TabBarTabShape)
        drawTabLabel(*tab, painter, widget);
}

QSize KxVynTabWidgetStyle::sizeFromContents(
    ContentsType type, const QStyleOption *option, const QSize &size, const QWidget *widget) const
{
    if (type != CT_TabBarTab)
        return KQIVStyle::sizeFromContents(type, option, size, widget);
    // Labels stand without their icons.
    const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option);
    if (!tab || tab->icon.isNull())
        return size;
    // QTabBar's measure holds the icon's width, 4 pixels beside it and the taller of icon and
    // font. From 80 x 24, with an icon of 16 x 16 and a font of 14, this leaves 60 x 22. Where the
    // font is taller, the height stays.
    const int font = tab->fontMetrics.height();
    return { size.width() - 4 - tab->iconSize.width(), size.height() - qMax(0, tab->iconSize.height() - font) };
}

// The tab bar gets no more than the corners leave: labels that need 260, in a frame of 300 with a
// right corner of 60, get 240. The tear indicator and the button at a tab's right get no room at
// all.
QRect KxVynTabWidgetStyle::subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const
{
    const auto *frame = qstyleoption_cast<const QStyleOptionTabWidgetFrame *>(option);
    const auto *tabs = qobject_cast<const KxVynTabWidget *>(widget);
    switch (element) {
    case SE_TabBarTearIndicator:
    case SE_TabBarTabRightButton:
        return {};
    case SE_TabWidgetTabBar: {
        if (!frame)
            return {};
        QRect rect = KQIVStyle::subElementRect(element, option, widget);
        if (tabs)
            rect.setWidth(qMin(tabs->bar()->tabsWidth(),
                frame->rect.width() - frame->rightCornerWidgetSize.width() - frame->leftCornerWidgetSize.width()));
        return rect;
    }
    case SE_TabWidgetLeftCorner:
        return frame ? QRect(int(dpiScaled(8) + frame->rect.left()),
                   int(frame->leftCornerWidgetSize.height() - dpiScaled(11)), int(dpiScaled(15)), int(dpiScaled(15)))
                     : QRect();
    // Of the corner widget's own size only the height counts. Unscaled, in a frame from 0 to 299
    // with a right corner 20 high, the result starts at 277, 12 and measures 16 x 16.
    case SE_TabWidgetRightCorner:
        return frame ? QRect(int(frame->rect.right() - dpiScaled(22)),
                   int(frame->rightCornerWidgetSize.height() - dpiScaled(8)), int(dpiScaled(16)), int(dpiScaled(16)))
                     : QRect();
    default:
        return KQIVStyle::subElementRect(element, option, widget);
    }
}

void KxVynTabWidgetStyle::drawTabShape(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const
{
    const bool selected = tab.state & State_Selected;
    // One pixel wider, except for the last of several tabs, so that neighbours share an edge: a
    // tab from 0 to 99 draws its right side at 100, where the next one has its left side.
    const QRect rect = tab.rect.adjusted(0, 0, tab.position == QStyleOptionTab::End ? 0 : 1, 0);
    // The selected tab stays open below and so joins the page; the others are closed to boxes.
    QPainterPath outline = tabOutline(rect);
    if (!selected)
        outline.closeSubpath();
    draw(painter, outline, widgetColor(widget, "border"));
    // Selection is asked before hover, so the selected tab doesn't change under the mouse.
    const QString state = selected    ? QStringLiteral("-down")
        : tab.state & State_MouseOver ? QStringLiteral("-hover")
                                      : QString();
    // The selected tab's fill leaves a ring of one pixel for the inner border that is drawn after
    // it, and reaches one row below the rect. Other fills stay within their outline.
    painter->fillRect(selected ? rect.adjusted(2, 2, -2, 1) : rect.adjusted(1, 1, -1, -1),
        widgetGradient(widget, QStringLiteral("tagBgGrad") + state));
    if (selected)
        draw(painter, tabOutline(rect.adjusted(1, 1, -1, 0)), widgetColor(widget, "border-in"));
}

void KxVynTabWidgetStyle::drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const
{
    if (!widget)
        return;
    const auto *bar = qobject_cast<const KxVynTabBar *>(widget);
    // A tab without an icon keeps its label even in a crowded bar, or it would be blank.
    if (!tab.icon.isNull() && bar && bar->isCrowded()) {
        tab.icon.paint(painter, tab.rect, Qt::AlignCenter, QIcon::Normal, QIcon::On);
        return;
    }
    painter->save();
    QFont font = widget->font();
    // Follows the selection alone: a tab that is merely pressed isn't bold here, unlike in the
    // 2016 look.
    font.setBold(tab.state & State_Selected);
    painter->setFont(font);
    painter->drawText(tab.rect, Qt::AlignCenter | Qt::TextShowMnemonic, tab.text);
    painter->restore();
}

// ---- Lines below the labels ----

void KxVynTabWidgetStyle_2013::drawPrimitive(
    PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    const auto *tabs = qobject_cast<const KxVynTabWidget *>(widget);
    if (element == PE_FrameTabWidget && tabs) {
        drawPrimitive(PE_FrameTabBarBase, option, painter, widget);
        draw(painter, pageOutline(option->rect.adjusted(0, 1, 0, 1)), widgetColor(widget, "border"),
            widgetGradient(widget, QStringLiteral("background")));
        return;
    }
    // A QTabBar that asks by itself gets nothing, as the strip is the tab widget's work. For a tab
    // widget whose strip drawTabBarBase refuses, the boxes' strip is drawn instead.
    if (element == PE_FrameTabBarBase
        && (qobject_cast<const QTabBar *>(widget) || (tabs && drawTabBarBase(painter, option, tabs))))
        return;
    KxVynTabWidgetStyle::drawPrimitive(element, option, painter, widget);
}

// Works for tabs at the top only; false sends the caller on to the boxes. The background goes
// first, since it would cover the edges and the line.
bool KxVynTabWidgetStyle_2013::drawTabBarBase(
    QPainter *painter, const QStyleOption *option, const KxVynTabWidget *widget) const
{
    if (widget->tabPosition() != QTabWidget::North)
        return false;
    QRect strip = widget->tabBarStripRect();
    strip.setLeft(option->rect.left());
    strip.setRight(option->rect.right());
    const QColor back =
        Help::getColorFromTheme(widget, QStringLiteral("KDocument"), QStringLiteral("Background-Begin"));
    // Disabled, the strip gets black at 20 of 255, a faint shade over what lies below.
    painter->fillRect(strip, widget->isEnabled() ? back : QColor(0, 0, 0, 20));
    // The edges grow out of the background.
    strip.adjust(0, 3, 0, 0);
    QLinearGradient edge(strip.topLeft(), strip.bottomLeft());
    edge.setColorAt(0, back);
    edge.setColorAt(1, widgetColor(widget, "border"));
    painter->fillRect(QRect(strip.topRight(), QSize(1, strip.height())), edge);
    painter->fillRect(QRect(strip.topLeft(), QSize(1, strip.height())), edge);
    // In a strip from 0 to 299 the line runs from 8 to 291. The tabs' marks take their width from
    // barLineWidth too, so they are as thick as this line.
    strip.adjust(8, 0, -8, 0);
    painter->save();
    painter->setPen(QPen(widgetColor(widget, "bar-line"), barLineWidth(), Qt::SolidLine, Qt::SquareCap, Qt::RoundJoin));
    painter->drawLine(strip.bottomLeft(), strip.bottomRight());
    painter->restore();
    return true;
}

void KxVynTabWidgetStyle_2013::drawTabShape(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const
{
    painter->save();
    // In a tab from 0 to 99 the mark runs from 8 to 90, clear of the separator at 99. A disabled
    // tab gets no mark, even when it is in front.
    const QRect line = tab.rect.adjusted(8, 10, -9, 0);
    if ((tab.state & State_Enabled) && (isFront(tab) || (tab.state & State_MouseOver))) {
        painter->setPen(QPen(tabColor(widget, isFront(tab) ? "border-down" : "border-hover"), barLineWidth(),
            Qt::SolidLine, Qt::SquareCap, Qt::RoundJoin));
        painter->drawLine(line.bottomLeft(), line.bottomRight());
    }
    // The last tab has no neighbour to be parted from. In a tab 32 high the separator goes from 13
    // to 24.
    if (tab.position != QStyleOptionTab::End) {
        const QRect gap = tab.rect.adjusted(0, 13, 0, -7);
        painter->setPen(tabColor(widget, "separator"));
        painter->drawLine(gap.topRight(), gap.bottomRight());
    }
    painter->restore();
}

void KxVynTabWidgetStyle_2013::drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const
{
    const auto *bar = qobject_cast<const KxRnVynTabBar *>(widget);
    if (!bar) {
        KxVynTabWidgetStyle::drawTabLabel(tab, painter, widget);
        return;
    }
    // Disabled goes before front, and front before hover; ink and icon mode are chosen together so
    // that they can't disagree.
    QColor ink = Help::getCommonTextColor(widget);
    QIcon::Mode mode = QIcon::Normal;
    if (!(tab.state & State_Enabled)) {
        ink = Help::getDisabledTextColor(widget);
        mode = QIcon::Disabled;
    } else if (isFront(tab)) {
        ink = tabColor(widget, "text-down");
        mode = QIcon::Selected;
    } else if (tab.state & State_MouseOver) {
        ink = tabColor(widget, "text-hover");
        mode = QIcon::Active;
    }
    painter->save();
    painter->setPen(ink);
    // A tab of 100 x 32 leaves 78 x 18 for the label, from 11, 10 on: it sits low, near the line.
    drawIconOrText(tab, painter, tab.rect.adjusted(11, 10, -11, -4), bar, mode);
    painter->restore();
}

QRect KxVynTabWidgetStyle_2013::subElementRect(
    SubElement element, const QStyleOption *option, const QWidget *widget) const
{
    const QRect rect = KxVynTabWidgetStyle::subElementRect(element, option, widget);
    // The page gets 2 pixels more on the right, where this look's outline isn't pulled in as that
    // of the boxes is.
    return element == SE_TabWidgetTabContents ? rect.adjusted(0, 0, 2, 0) : rect;
}

void KxVynTabWidgetStyle_2016::drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const
{
    const auto *bar = qobject_cast<const KxRnVynTabBar *>(widget);
    // The 2013 look hands such bars on to the boxes, so they get a plain label.
    if (!bar) {
        KxVynTabWidgetStyle_2013::drawTabLabel(tab, painter, widget);
        return;
    }
    // Hover leaves the label as it is; only the mark from drawTabShape tells of it. The bold font
    // must not reach the next tab, so restore takes it back.
    painter->save();
    painter->setPen(tabColor(widget, "text-norm"));
    QIcon::Mode mode = QIcon::Normal;
    if (!(tab.state & State_Enabled)) {
        painter->setPen(Help::getDisabledTextColor(widget));
        mode = QIcon::Disabled;
    } else if (isFront(tab)) {
        QFont font = painter->font();
        font.setBold(true);
        painter->setFont(font);
        painter->setPen(tabColor(widget, "text-down"));
        mode = QIcon::Selected;
    }
    drawIconOrText(tab, painter, tab.rect.adjusted(11, 10, -11, -4), bar, mode);
    painter->restore();
}

// ---- Nothing but labels ----

void KxVynTabWidgetStyle_2018::drawPrimitive(
    PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    // A KxVynTabWidget gets neither frame nor strip, so what lies behind it shows between the
    // tabs. Other widgets go on to the earlier looks.
    if ((element != PE_FrameTabWidget && element != PE_FrameTabBarBase)
        || !qobject_cast<const KxVynTabWidget *>(widget))
        KxVynTabWidgetStyle_2013::drawPrimitive(element, option, painter, widget);
}

QRect KxVynTabWidgetStyle_2018::subElementRect(
    SubElement element, const QStyleOption *option, const QWidget *widget) const
{
    const auto *frame = qstyleoption_cast<const QStyleOptionTabWidgetFrame *>(option);
    const auto *tabs = qobject_cast<const KxVynTabWidget *>(widget);
    if (!frame || !tabs)
        return KxVynTabWidgetStyle_2013::subElementRect(element, option, widget);
    const QSize left = frame->leftCornerWidgetSize, right = frame->rightCornerWidgetSize;
    // Corners are centred on the height of the tabs and don't start above 0: a height of 20 in 32
    // gives 6, and 40 in 32 gives 0.
    const auto middle = [&](const QSize &size) { return qMax(0, (frame->tabBarSize.height() - size.height()) / 2); };
    switch (element) {
    case SE_TabWidgetTabBar: {
        QRect rect = KxVynTabWidgetStyle_2013::subElementRect(element, option, widget);
        // In the middle of the column, not of what the corners leave.
        const int room = frame->rect.width() - 2 * (left.width() + right.width());
        // Room counts the corners twice, since a centred bar must stay clear of them on either
        // side: 300 with a right corner of 40 leaves 220. Labels of 180 fit and start at 60; for
        // labels of 240 the bar gets its minimum width. If that is wider than the room too, the
        // bar stays where the earlier look put it.
        const int labels = tabs->bar()->tabsWidth();
        const int width = labels > room ? tabs->tabBar()->minimumSizeHint().width() : labels;
        rect.setWidth(width);
        if (width <= room)
            rect.moveLeft(frame->rect.left() + (frame->rect.width() - width) / 2);
        // Moves the bar away from a corner widget; with one on both sides, the left one decides.
        // Unscaled, a bar at 60 beside a right corner goes to 56.
        const int aside = int(dpiScaled(4));
        return rect.translated(left.width() >= 1 ? aside : right.width() >= 1 ? -aside : 0, 0);
    }
    case SE_TabWidgetLeftCorner:
        return { QPoint(0, middle(left)), left };
    case SE_TabWidgetRightCorner:
        return { QPoint(frame->rect.right() - right.width(), middle(right)), right };
    default:
        return KxVynTabWidgetStyle_2013::subElementRect(element, option, widget);
    }
}

void KxVynTabWidgetStyle_2018::drawTabLabel(const QStyleOptionTab &tab, QPainter *painter, const QWidget *widget) const
{
    const auto *bar = qobject_cast<const KxRnVynTabBar *>(widget);
    if (!bar) {
        KxVynTabWidgetStyle_2013::drawTabLabel(tab, painter, widget);
        return;
    }
    // With no box in this look, the short line is drawn here too, within the same inset as the
    // label.
    const int inset = int(dpiScaled(10));
    const QRect rect = tab.rect.adjusted(0, inset, 0, -inset);
    const bool enabled = tab.state & State_Enabled, front = isFront(tab), hovered = tab.state & State_MouseOver;
    QColor ink = enabled ? tabColor(widget,
                     front         ? "text-down"
                         : hovered ? "text-hover"
                                   : "text-norm")
                         : Help::getDisabledTextColor(widget);
    painter->save();
    painter->setPen(ink);
    if (bar->isCrowded()) {
        // Has a fixed size, scaled for the screen, whatever the bar's iconSize or the tab's width.
        QRect icon({}, dpiScaledSize({ 16, 16 }));
        icon.moveCenter(rect.center());
        tab.icon.paint(painter, icon, Qt::AlignCenter,
            !enabled               ? QIcon::Disabled
                : front || hovered ? QIcon::Active
                                   : QIcon::Normal,
            QIcon::On);
    } else {
        painter->drawText(rect, Qt::AlignCenter | Qt::TextShowMnemonic, tab.text);
    }
    if (enabled && (front || hovered)) {
        // In front, the line has the ink of the label; under the mouse it has a colour of its own.
        if (!front)
            ink = tabColor(widget, "under-line-hover");
        const int thick = int(dpiScaled(2)), length = int(dpiScaled(24));
        painter->setPen(QPen(ink, thick, Qt::SolidLine, Qt::RoundCap));
        painter->setRenderHint(QPainter::Antialiasing);
        // Unscaled, in a tab of 60 x 40, rect covers rows 10 to 29, and the line runs from 18 to
        // 42 in row 27.
        const int left = rect.left() + (rect.width() - length) / 2, y = rect.bottom() - thick;
        painter->drawLine(left, y, left + length, y);
    }
    painter->restore();
}
