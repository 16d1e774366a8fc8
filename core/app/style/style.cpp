/*
 * Draws the program's widgets over Qt's Fusion style, with colours from KAppSkin and sizes
 * multiplied by the factor from dpi(). Qt calls the draw functions with an option; they switch on
 * the element, cast the option to its real type and pass it to a helper, or hand what they don't
 * treat to QProxyStyle. Painting and mouse handling share the geometry of subControlRect(), and
 * sizeFromContents() reserves the room that the painting code fills, so these have to change
 * together. Polishing sets up palettes and single widgets before they are shown.
 */
#include "core/app/style/style.h"

#include "core/app/style/draw_help.h"
#include "core/runtime/name_list.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDateTime>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFocusEvent>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QTimer>

namespace {

// The record is changed in place when the theme changes, so the next repaint has the new colours
// without anything being passed on.
const KSkinColors &skin()
{
    return KAppSkin::instance()->colors();
}

double screenScale()
{
    bool given = false;
    const double wanted = qEnvironmentVariable("QIV_UI_SCALE").toDouble(&given);
    // Numbers above zero are kept within 1 to 8, so 0.5 gives 1. Zero, negative numbers and text
    // that is no number leave the choice to the screen. Unlike the screen's answer, this one isn't
    // rounded to quarters.
    if (given && wanted > 0)
        return qBound(1.0, wanted, 8.0);
    // 120 dpi gives 1.25, since 120 / 96 * 4 is 5; 101 dpi gives 4.2, rounded to 4, and so 1.
    // Screens below 96 dpi stay at 1 too.
    const QScreen *screen = QGuiApplication::primaryScreen();
    // Steps of a quarter keep lines and icons on whole pixels; many screens report 98 or 101 dpi.
    return screen ? qMax(1.0, qRound(screen->logicalDotsPerInch() / 96 * 4) / 4.0) : 1.0;
}

/// Panel of a button in one of its states, nothing at rest.
void drawFlatPanel(QPainter *painter, const QRectF &rect, QStyle::State state, int corners = 15)
{
    const KSkinColors &c = skin();
    const bool over = (state & QStyle::State_MouseOver) && (state & QStyle::State_Enabled);
    QColor fill;
    // The order decides: a button that is on and held down gets the pressed fill, though it keeps
    // the accent edge that marks it as on.
    if (state & QStyle::State_Sunken)
        fill = c.pressed;
    else if (state & QStyle::State_On)
        fill = over ? c.checkedHover : c.checked;
    else if (over)
        fill = c.hover;
    else
        return;
    // Not everybody sees a tint.
    const QColor edge = state & QStyle::State_On ? c.accent : QColor();
    KDrawHelper::drawBackGroundPlus(painter, rect, fill, edge, KQIVStyle::dpiScaled(4), corners);
}

// The arrow is laid out pointing down around the origin, then turned. At scale 1 its points are
// (-3, -1.5), (0, 1.5) and (3, -1.5).
void drawArrow(QPainter *painter, const QRect &rect, Qt::ArrowType direction, const QColor &color)
{
    const double half = KQIVStyle::dpiScaled(3), depth = half / 2;
    const QPointF centre = QRectF(rect).center();
    QVector<QPointF> points { { -half, -depth }, { 0, depth }, { half, -depth } };
    QTransform turn;
    // QTransform applies the later call first: the points turn around the origin and then move to
    // the centre. The other way round they would swing away from the rectangle. Since y grows
    // downwards, 90 degrees turn the tip from below to the left.
    turn.translate(centre.x(), centre.y());
    turn.rotate(direction == Qt::UpArrow ? 180 : direction == Qt::LeftArrow ? 90 : direction == Qt::RightArrow ? -90 : 0);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color, KQIVStyle::dpiScaled(1.2), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->drawPolyline(turn.map(QPolygonF(points)));
    painter->restore();
}

void drawFieldFrame(QPainter *painter, const QRect &rect, QStyle::State state)
{
    const KSkinColors &c = skin();
    const bool enabled = state & QStyle::State_Enabled;
    // The first that holds wins: disabled, focus, pointer, rest. A field with the focus thus keeps
    // its accent border while the pointer is over it.
    const QColor border = !enabled ? c.line : (state & QStyle::State_HasFocus) ? c.accent : (state & QStyle::State_MouseOver) ? c.secondary : c.fieldBorder;
    KDrawHelper::drawBackGroundPlus(painter, rect, enabled ? c.field : c.surface, border, KQIVStyle::dpiScaled(3));
}

// Draws check boxes and radio buttons, also for menus and item views. State_NoChange is the
// half-checked state; it counts as set, but gets a dash instead of a tick.
void drawIndicator(QPainter *painter, const QRect &rect, QStyle::State state, bool round)
{
    const KSkinColors &c = skin();
    const bool enabled = state & QStyle::State_Enabled, set = state & (QStyle::State_On | QStyle::State_NoChange);
    const double size = qMin(rect.width(), rect.height());
    // The largest square that fits, in the middle: in a rectangle of 20 by 16 it is 16 wide and
    // starts 2 from the left.
    const QRectF box(rect.left() + (rect.width() - size) / 2, rect.top() + (rect.height() - size) / 2, size, size);
    const QColor mark = enabled ? c.accent : c.disabled;
    const QColor border = set ? mark : !enabled ? c.line : (state & QStyle::State_MouseOver) ? c.accent : c.fieldBorder;
    // A round one keeps the ground of a field, because its dot has the colour of the mark. A
    // square one is filled with that colour, and the tick on it takes the contrasting one.
    const QColor fill = round || !set ? (enabled ? c.field : c.surface) : mark;
    KDrawHelper::drawBackGroundPlus(painter, box, fill, border, round ? size / 2 : KQIVStyle::dpiScaled(3));
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (round && set) {
        painter->setPen(Qt::NoPen);
        painter->setBrush(mark);
        painter->drawEllipse(box.center(), size * 0.26, size * 0.26);
    } else if (set) {
        painter->setPen(QPen(enabled ? c.accentText : c.surface, size / 8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        // Takes fractions of the box, so that tick and dash grow with it.
        const auto at = [&](double x, double y) { return QPointF(box.left() + x * size, box.top() + y * size); };
        if (state & QStyle::State_NoChange) {
            painter->drawLine(at(0.27, 0.5), at(0.73, 0.5));
        } else {
            const QPointF tick[] = { at(0.24, 0.52), at(0.43, 0.70), at(0.76, 0.32) };
            painter->drawPolyline(tick, 3);
        }
    }
    painter->restore();
}

}

// Fusion draws what isn't treated here. It asks for metrics and rectangles through the proxy, so
// the values below shape its drawing as well.
KQIVStyle::KQIVStyle()
    : QProxyStyle(QStringLiteral("fusion"))
{
}

// A large application font makes the row higher than asked for, so that letters aren't cut.
// Counting px(6) as 6, a font of 30 pixels turns a row of 24 into one of 36.
int rowPx(double size)
{
    return qMax(px(size), QFontMetrics(QApplication::font()).height() + px(6));
}

double KQIVStyle::dpi()
{
    // Zero means not known yet. Once the application object exists the answer is kept until the
    // process ends, so sizes worked out early and late agree even if the screen changes in
    // between.
    static double scale = 0;
    if (scale == 0) {
        const double now = screenScale();
        // Before the application object exists there is no screen to ask: don't keep that answer.
        if (!qApp)
            return now;
        scale = now;
    }
    return scale;
}

QSize KQIVStyle::dpiScaledSize(const QSize &size)
{
    return QSize(px(size.width()), px(size.height()));
}

QMargins KQIVStyle::dpiScaledMargins(const QMargins &margins)
{
    return QMargins(px(margins.left()), px(margins.top()), px(margins.right()), px(margins.bottom()));
}

// For the program's own metrics, which are plain numbers outside Qt's enumeration; the other
// overload answers Qt's. An unknown metric gives 0.
int KQIVStyle::pixelMetric(const QStyle *, uint32_t metric, const QStyleOption *, const QWidget *)
{
    switch (metric) {
    case MetricThemeGeneration:
        return 2018;
    case MetricPaneFrameLine:
    case MetricPaneBottomLine:
    case MetricPanelBorderFill:
        // Not scaled: these lines stay one pixel thin at any factor.
        return 1;
    case MetricTabTextPadding:
        return px(16);
    case MetricRibbonEditHeight:
        return px(24);
    case MetricGalleryHSpace:
    case MetricGalleryVSpace:
        return px(4);
    case MetricStatusTextWidth:
        return px(80);
    case MetricPaneTitlePixels:
        return px(14);
    default:
        return 0;
    }
}

QSize KQIVStyle::sizeMetric(const QStyle *, uint32_t metric, const QStyleOption *, const QWidget *)
{
    switch (metric) {
    case SizeGalleryIcon:
        return dpiScaledSize({ 72, 48 });
    case SizeGalleryText:
        return dpiScaledSize({ 72, 16 });
    case SizeSmallButtonIcon:
        return dpiScaledSize({ 16, 16 });
    default:
        // An invalid size, which callers can tell from a real one with isValid().
        return QSize();
    }
}

int KQIVStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_SmallIconSize:
    case PM_ButtonIconSize:
    case PM_ToolBarIconSize:
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return px(16);
    case PM_ScrollBarExtent:
        return px(12);
    case PM_ScrollBarSliderMin:
        // subControlRect() has the same px(28) as its own lower limit and doesn't ask for this
        // metric, so both have to change together.
        return px(28);
    case PM_MenuPanelWidth:
    case PM_DefaultFrameWidth:
        return 1;
    case PM_MenuVMargin:
        return px(3);
    case PM_MenuHMargin:
        return px(3);
    case PM_SubMenuOverlap:
        // The metric is an overlap, so a negative one leaves a gap between a menu and its submenu.
        return -px(2);
    case PM_FocusFrameHMargin: // beside the words of lists
        return px(5);
    case PM_ToolTipLabelFrameWidth:
        return px(6);
    case PM_TabBarTabHSpace:
        return px(24);
    case PM_TabBarTabVSpace:
        return px(12);
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabShiftHorizontal:
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
        // Words and icons stay where they are when a button is pressed or a tab selected; colour
        // alone shows the state.
        return 0;
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
        // Margins differ for dialogs and group boxes only. A group box gets some at the left and
        // the top, and none at the right and the bottom, where the layout around it has its own
        // spacing.
        if (qobject_cast<const QDialog *>(widget))
            return px(16);
        if (qobject_cast<const QGroupBox *>(widget))
            return metric == PM_LayoutLeftMargin ? px(12) : metric == PM_LayoutTopMargin ? px(8) : 0;
        return QProxyStyle::pixelMetric(metric, option, widget);
    case PM_SplitterWidth:
    case PM_DockWidgetSeparatorExtent:
        return px(4);
    case PM_SliderThickness:
    case PM_SliderControlThickness:
        return px(16);
    case PM_SliderLength:
        return px(12);
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int KQIVStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *answer) const
{
    switch (hint) {
    case SH_Menu_SupportsSections:
    case SH_ScrollBar_LeftClickAbsolutePosition:
        // One line for both hints: yes to sections in menus, no to the handle jumping to a click.
        // A click beside the handle moves by a page instead.
        return hint == SH_Menu_SupportsSections;
    case SH_ComboBox_Popup:
        // The list opens below the box instead of lying over it like a menu.
        return 0;
    case SH_Menu_SubMenuPopupDelay:
        return 150;
    case SH_EtchDisabledText:
    case SH_DialogButtonBox_ButtonsHaveIcons:
        return 0;
    case SH_ToolTip_WakeUpDelay:
        return 500;
    default:
        return QProxyStyle::styleHint(hint, option, widget, answer);
    }
}

// Painting a group box and measuring its title both use this font. If they differed, the title
// would no longer fit the room kept for it.
static QFont titleFont(const QWidget *widget)
{
    QFont font = widget ? widget->font() : QApplication::font();
    font.setWeight(QFont::DemiBold);
    return font;
}

void KQIVStyle::polish(QPalette &palette)
{
    // The first call of instance() reads the desktop's colours while the application still has
    // them. After this assignment QApplication::palette() may answer with ours.
    palette = KAppSkin::instance()->palette();
}

namespace {

/// The click that brings the keys into the field of a box selects what stands there: typing then replaces it.
class FirstClick : public QObject {
public:
    // Both are needed, because the box gets the focus and the field inside it the mouse. The field
    // must have a parent. Watching the same field again is harmless, since Qt then moves the
    // filter instead of adding a second one.
    void watch(QLineEdit *field)
    {
        field->installEventFilter(this);
        field->parentWidget()->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Coming in by Tab or from code clears the note, so a click that follows places the cursor
        // as usual.
        if (event->type() == QEvent::FocusIn)
            m_entered = static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason ? watched : nullptr;
        auto *field = event->type() == QEvent::MouseButtonRelease ? qobject_cast<QLineEdit *>(watched) : nullptr;
        // The note is used up by the first release in a field, so the second click no longer
        // selects everything. A selection made by dragging is left alone.
        if (field && std::exchange(m_entered, nullptr) == field->parent() && !field->hasSelectedText())
            field->selectAll();
        // The event goes on to its widget; this filter only looks on.
        return false;
    }

private:
    // Only compared and not followed, so it does no harm if the box has been deleted meanwhile.
    const QObject *m_entered = nullptr; ///< the box that got the keys by a click
};

}

void KQIVStyle::polish(QWidget *widget)
{
    // One filter serves all fields, since one note about the last focus change is enough.
    static FirstClick firstClick;
    QProxyStyle::polish(widget);
    // With this attribute Qt repaints a widget when the pointer enters or leaves it. Without it
    // the hover colours would show up only with the next repaint for another reason.
    if (qobject_cast<QAbstractSpinBox *>(widget) || qobject_cast<QComboBox *>(widget) || qobject_cast<QScrollBar *>(widget)
        || qobject_cast<QLineEdit *>(widget))
        widget->setAttribute(Qt::WA_Hover);
    // Fields inside a box get their room from subControlRect(), so the margins are for
    // free-standing ones. Those that have margins already, or no frame, keep what they have.
    if (auto *field = qobject_cast<QLineEdit *>(widget)) {
        if (qobject_cast<QComboBox *>(field->parentWidget()) || qobject_cast<QAbstractSpinBox *>(field->parentWidget()))
            firstClick.watch(field);
        else if (field->hasFrame() && field->textMargins().isNull())
            field->setTextMargins(px(5), 0, px(5), 0);
    }
    // Names from documents and files are no markup. Tips have theirs from KToolTip.
    const bool isTip = widget->inherits("QTipLabel");
    // AutoText lets Qt guess from the content whether it is markup. Labels whose format was set
    // explicitly keep it.
    if (auto *label = qobject_cast<QLabel *>(widget); label && label->textFormat() == Qt::AutoText && !isTip)
        label->setTextFormat(Qt::PlainText);
    // They may tell names of any length, and some displays end programs whose windows are too large.
    const QSize screen = QGuiApplication::primaryScreen()->size();
    // QWIDGETSIZE_MAX means that nobody has set a limit; a narrower one chosen elsewhere isn't
    // widened here. Tips are held to the size of the screen in both directions.
    if (isTip)
        widget->setMaximumSize(screen);
    else if ((qobject_cast<QLabel *>(widget) || qobject_cast<QAbstractButton *>(widget)) && widget->maximumWidth() == QWIDGETSIZE_MAX)
        widget->setMaximumWidth(2 * screen.width());
    // What people decide with stands apart from what they decide on.
    if (auto *buttons = qobject_cast<QDialogButtonBox *>(widget); buttons && buttons->orientation() == Qt::Horizontal)
        buttons->setContentsMargins(0, px(10), 0, 0);
}

// Disabled icons become fainter but keep their colours. Selected ones, which drawToolButton() uses
// for pressed buttons, stay as they are.
QPixmap KQIVStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap &pixmap, const QStyleOption *option) const
{
    if (mode != QIcon::Disabled)
        return mode == QIcon::Selected ? pixmap : QProxyStyle::generatedIconPixmap(mode, pixmap, option);
    QPixmap faded(pixmap.size());
    // Has to be set before the painter starts. On a screen of ratio 2, a picture of 32 pixels is
    // then drawn 16 units wide and fills the copy exactly.
    faded.setDevicePixelRatio(pixmap.devicePixelRatio());
    // A new pixmap holds undefined content until it is filled.
    faded.fill(Qt::transparent);
    QPainter painter(&faded);
    painter.setOpacity(0.35);
    painter.drawPixmap(0, 0, pixmap);
    return faded;
}

void KQIVStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    const KSkinColors &c = skin();
    const QRect &rect = option->rect;
    // The cast lets the switch hold the program's own elements, whose values aren't part of Qt's
    // enumeration.
    switch (uint32_t(element)) {
    case PrimitiveGalleryItemBackground: {
        const auto *item = qstyleoption_cast<const KStyleOptionGalleryItem *>(option);
        const bool checked = (item && item->checked) || (option->state & State_On);
        const bool over = option->state & State_MouseOver;
        // An option of another type than the gallery's gets the hover fill even at rest, but the
        // accent border comes only with a check or the pointer.
        if (checked || over || !item)
            KDrawHelper::drawBackGroundPlus(painter, rect, checked ? c.checked : c.hover, checked || over ? c.accent : QColor(), dpiScaled(3));
        return;
    }
    case PE_PanelButtonCommand: {
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        const bool enabled = option->state & State_Enabled;
        if (button && (button->features & QStyleOptionButton::Flat)) {
            drawFlatPanel(painter, rect, option->state);
            return;
        }
        // A default button loses the accent while it is disabled. CE_PushButtonLabel applies the
        // same condition to its words, so that they always suit the ground.
        const bool primary = enabled && button && (button->features & QStyleOptionButton::DefaultButton);
        KDrawHelper::drawBackGroundPlus(painter, rect, primary ? c.accent : c.surface,
            primary ? c.accent : !enabled ? c.line : (option->state & State_HasFocus) ? c.accent : c.fieldBorder, dpiScaled(4));
        // A second, translucent layer over the panel. On the accent it is a dark one, because the
        // hover colour of the light theme is by default the accent itself with a low alpha and
        // would vanish there.
        if (enabled && (option->state & (State_Sunken | State_On | State_MouseOver))) {
            const QColor veil = primary ? QColor(0, 0, 0, option->state & State_Sunken ? 50 : 22) : option->state & State_Sunken ? c.pressed : option->state & State_On ? c.checked : c.hover;
            KDrawHelper::drawBackGroundPlus(painter, rect, veil, QColor(), dpiScaled(4));
        }
        return;
    }
    case PE_PanelButtonTool:
        drawFlatPanel(painter, rect, option->state);
        return;
    case PE_FrameFocusRect:
        KDrawHelper::drawBorder(painter, rect, c.accent, dpiScaled(3));
        return;
    case PE_PanelLineEdit: {
        // A line width of 0 means an edit without a frame, as inside a combo box that has drawn
        // one already. It then gets no ground either.
        const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
        if (!frame || frame->lineWidth > 0)
            drawFieldFrame(painter, rect, option->state);
        return;
    }
    // Nothing to do, since PE_PanelLineEdit draws ground and border in one go.
    case PE_FrameLineEdit:
        return;
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck:
        drawIndicator(painter, rect, option->state, false);
        return;
    case PE_IndicatorRadioButton:
        drawIndicator(painter, rect, option->state, true);
        return;
    case PE_PanelMenu:
        painter->fillRect(rect, c.surface);
        return;
    case PE_FrameMenu:
        // A menu inside a pop-up has the frame of that.
        if (!widget || widget->isWindow())
            KDrawHelper::drawBorder(painter, rect, c.fieldBorder);
        return;
    case PE_FrameTabWidget:
    case PE_Frame:
    case PE_FrameDockWidget:
        KDrawHelper::drawBorder(painter, rect, c.line);
        return;
    case PE_PanelTipLabel:
        KDrawHelper::drawBackGroundPlus(painter, rect, c.surface, c.fieldBorder, 0);
        return;
    case PE_FrameGroupBox: // the title and the room around it do
        return;
    case PE_PanelItemViewItem: {
        // In rows of several columns the accent bar marks the first cell only, or it would be
        // repeated in each column. For right-to-left layouts visualRect() moves it to the right
        // edge.
        const bool selected = option->state & State_Selected;
        if (selected || (option->state & State_MouseOver))
            KDrawHelper::drawBackGroundPlus(painter, rect, selected ? c.checked : c.hover, QColor(), 0);
        // Not everybody sees a tint.
        if (const auto *item = qstyleoption_cast<const QStyleOptionViewItem *>(option); selected && item
            && item->viewItemPosition != QStyleOptionViewItem::Middle && item->viewItemPosition != QStyleOptionViewItem::End)
            painter->fillRect(QStyle::visualRect(option->direction, rect, QRect(rect.topLeft(), QSize(px(2), rect.height()))), c.accent);
        return;
    }
    case PE_PanelItemViewRow: // beside the entries of trees
        if (option->state & State_Selected)
            painter->fillRect(rect, c.checked);
        return;
    case PE_IndicatorArrowDown:
    case PE_IndicatorSpinDown:
        drawArrow(painter, rect, Qt::DownArrow, option->state & State_Enabled ? c.secondary : c.disabled);
        return;
    case PE_IndicatorArrowUp:
    case PE_IndicatorSpinUp:
        drawArrow(painter, rect, Qt::UpArrow, option->state & State_Enabled ? c.secondary : c.disabled);
        return;
    case PE_IndicatorArrowLeft:
        drawArrow(painter, rect, Qt::LeftArrow, option->state & State_Enabled ? c.secondary : c.disabled);
        return;
    case PE_IndicatorArrowRight:
        drawArrow(painter, rect, Qt::RightArrow, option->state & State_Enabled ? c.secondary : c.disabled);
        return;
    // Left blank on purpose: handed on, they would get the lines that Fusion draws.
    case PE_FrameStatusBarItem:
    case PE_IndicatorToolBarSeparator:
    case PE_FrameTabBarBase:
        return;
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

/// In the middle of a button; one below the other where buttons are a choice.
static void drawPictureAndWords(const QStyleOptionButton &button, QPainter *painter, const QWidget *widget)
{
    const auto *real = qobject_cast<const QAbstractButton *>(widget);
    // Measured with the mnemonic flag, so that the & before a shortcut letter isn't counted as a
    // character.
    const int gap = px(8), words = button.fontMetrics.size(Qt::TextShowMnemonic, button.text).width();
    // What is left beside icon, gap and words. A button 120 wide with an icon of 16, a gap of 8
    // and words of 56 has 40 to spare, so the icon starts at 20.
    const int spare = button.rect.width() - button.iconSize.width() - gap - words;
    // Checkable buttons start at a fixed distance instead, so that icons of buttons below each
    // other line up. With less to spare than that, the smaller value wins.
    const int left = button.rect.left() + (real && real->isCheckable() ? qMin(px(8), spare) : spare / 2);
    const QRect icon(left, button.rect.center().y() - button.iconSize.height() / 2, button.iconSize.width(), button.iconSize.height());
    // A gap wider than measured, so that the last letter isn't cut off.
    const QRect text(icon.right() + gap, button.rect.top(), words + gap, button.rect.height());
    const bool enabled = button.state & QStyle::State_Enabled;
    const bool isPrimary = enabled && (button.features & QStyleOptionButton::DefaultButton);
    // The rectangles are worked out from left to right; visualRect() mirrors them within the
    // button where the layout runs the other way.
    KDrawHelper::drawIcon(painter, QStyle::visualRect(button.direction, button.rect, icon), button.icon, enabled ? QIcon::Normal : QIcon::Disabled,
        button.state & QStyle::State_On ? QIcon::On : QIcon::Off);
    painter->setPen(isPrimary ? skin().accentText : enabled ? skin().text : skin().disabled);
    const Qt::Alignment side = button.direction == Qt::RightToLeft ? Qt::AlignRight : Qt::AlignLeft;
    painter->drawText(QStyle::visualRect(button.direction, button.rect, text), int(side | Qt::AlignVCenter) | Qt::TextShowMnemonic, button.text);
}

/// As long as anybody sees it.
static void paintAgainSoon(const QWidget *shown)
{
    constexpr int Step = 40; // milliseconds
    // Styles get their widgets as const, but the timer needs the widget as its parent, which also
    // deletes it.
    auto *widget = const_cast<QWidget *>(shown);
    // Found again by its name, so that a widget has one timer however often it is painted.
    auto *timer = widget ? widget->findChild<QTimer *>(QStringLiteral("travels"), Qt::FindDirectChildrenOnly) : nullptr;
    if (widget && !timer) {
        timer = new QTimer(widget);
        timer->setObjectName(QStringLiteral("travels"));
        // Fires once, and the painting it causes starts it anew. A hidden widget isn't painted, so
        // the chain ends by itself and goes on when the widget is shown again.
        timer->setSingleShot(true);
        QObject::connect(timer, &QTimer::timeout, widget, qOverload<>(&QWidget::update));
    }
    // Several paintings within one step share the running timer. Starting it again each time would
    // keep putting off the next picture.
    if (timer && !timer->isActive())
        timer->start(Step);
}

void KQIVStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const
{
    const KSkinColors &c = skin();
    // In this switch, return means that the element is done, and break leads to the call of the
    // base class at the end.
    switch (uint32_t(element)) {
    case ControlIconGalleryItem:
    case ControlEffectGalleryItem: {
        const auto *item = qstyleoption_cast<const KStyleOptionIconGalleryItem *>(option);
        if (!item)
            return;
        // Without a text the icon gets the whole height; with one, a line of the font is kept free
        // below it.
        const int textHeight = item->text.isEmpty() ? 0 : option->fontMetrics.height();
        const QRect icon = option->rect.adjusted(px(2), px(2), -px(2), -px(2) - textHeight);
        const bool enabled = option->state & State_Enabled;
        KDrawHelper::drawIcon(painter, icon, item->icon, enabled ? QIcon::Normal : QIcon::Disabled);
        const QRect text(option->rect.left() + px(2), icon.bottom(), option->rect.width() - px(4), textHeight);
        KDrawHelpFunc::drawColorText(painter, text, Qt::AlignCenter,
            option->fontMetrics.elidedText(item->text, Qt::ElideRight, text.width()), enabled ? c.text : c.disabled);
        return;
    }
    case CE_MenuItem:
        if (const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option))
            drawMenuItem(item, painter, widget);
        return;
    case CE_MenuEmptyArea:
        painter->fillRect(option->rect, c.surface);
        return;
    case CE_PushButtonLabel: {
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        // Icon and words together are laid out here. Buttons with a menu go to the base class,
        // which also draws their arrow.
        if (button && !button->icon.isNull() && !button->text.isEmpty() && !(button->features & QStyleOptionButton::HasMenu)) {
            drawPictureAndWords(*button, painter, widget);
            return;
        }
        if (button && (button->features & QStyleOptionButton::DefaultButton) && (option->state & State_Enabled)) {
            // The option is const, so the colour is changed in a copy. The words have to stand out
            // from the accent that PE_PanelButtonCommand has painted below them.
            QStyleOptionButton primary(*button);
            primary.palette.setColor(QPalette::ButtonText, c.accentText);
            QProxyStyle::drawControl(element, &primary, painter, widget);
            return;
        }
        break;
    }
    case CE_ComboBoxLabel:
        // Long choices tell that they go on.
        if (const auto *box = qstyleoption_cast<const QStyleOptionComboBox *>(option)) {
            QStyleOptionComboBox fitting(*box);
            // The words share the edit field with the icon, so its width and a small gap come off
            // first.
            const int room = subControlRect(CC_ComboBox, box, SC_ComboBoxEditField, widget).width()
                - (box->currentIcon.isNull() ? 0 : box->iconSize.width() + 4);
            fitting.currentText = box->fontMetrics.elidedText(box->currentText, Qt::ElideRight, room);
            QProxyStyle::drawControl(element, &fitting, painter, widget);
            return;
        }
        break;
    case CE_ItemViewItem:
        // The selection of lists is light, other than that of texts. Entries keep a colour of their own.
        if (const auto *item = qstyleoption_cast<const QStyleOptionViewItem *>(option)) {
            QStyleOptionViewItem dark(*item);
            // An entry with a colour of its own has it in the Text role already, where Qt's
            // delegate puts it. Copying it to HighlightedText keeps it when the entry is selected.
            const QVariant own = item->index.data(Qt::ForegroundRole);
            dark.palette.setColor(QPalette::HighlightedText, own.isValid() ? item->palette.color(QPalette::Text) : c.text);
            QProxyStyle::drawControl(element, &dark, painter, widget);
            return;
        }
        break;
    case CE_TabBarTabShape:
        if (const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(option))
            drawTab(tab, painter);
        return;
    case CE_Splitter:
        painter->fillRect(option->rect, c.window);
        return;
    case CE_ProgressBarGroove:
        KDrawHelper::drawBackGroundPlus(painter, option->rect, c.line, QColor(), dpiScaled(3));
        return;
    case CE_ProgressBarContents: {
        const auto *bar = qstyleoption_cast<const QStyleOptionProgressBar *>(option);
        if (!bar)
            break;
        QRectF done = option->rect;
        // Also keeps the division further down from a zero or negative divisor.
        if (bar->maximum <= bar->minimum) {
            // Nobody knows how long it takes: a piece that travels.
            paintAgainSoon(widget);
            // Runs from 0 to 1 every two seconds, taken from the clock, so that late repaints
            // don't slow it down. The piece is 0.3 of the width and travels over the other 0.7: in
            // a bar of 200 it is 60 wide and starts between 0 and 140.
            const double phase = (QDateTime::currentMSecsSinceEpoch() % 2000) / 2000.0;
            done = QRectF(done.x() + done.width() * 0.7 * phase, done.y(), done.width() * 0.3, done.height());
            KDrawHelper::drawBackGroundPlus(painter, done, c.accent, QColor(), dpiScaled(3));
            return;
        }
        // From 0 to 200, a progress of 50 fills a quarter. A bar that hasn't started may report a
        // value below its minimum; the bound turns that into nothing instead of a negative width.
        done.setWidth(done.width() * qBound(0.0, double(bar->progress - bar->minimum) / (bar->maximum - bar->minimum), 1.0));
        if (done.width() > 0)
            KDrawHelper::drawBackGroundPlus(painter, done, c.accent, QColor(), dpiScaled(3));
        return;
    }
    case CE_HeaderSection:
        painter->fillRect(option->rect, c.window);
        // One line at the right of each section is enough to part it from the next.
        painter->fillRect(QRect(option->rect.right(), option->rect.top(), 1, option->rect.height()), c.line);
        return;
    case CE_DockWidgetTitle: {
        const auto *dock = qstyleoption_cast<const QStyleOptionDockWidget *>(option);
        if (!dock)
            return;
        QFont font = painter->font();
        font.setPixelSize(px(14));
        painter->save();
        painter->setFont(font);
        // The title is cut by a width shorter than the whole bar, so that it ends before the right
        // edge.
        KDrawHelpFunc::drawColorText(painter, subElementRect(SE_DockWidgetTitleBarText, option, widget).adjusted(px(8), 0, 0, 0),
            Qt::AlignVCenter | Qt::AlignLeft, QFontMetrics(font).elidedText(dock->title, Qt::ElideRight, option->rect.width() - px(40)), c.text);
        painter->restore();
        return;
    }
    default:
        break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

// A column of px(32) at the left holds the mark or icon, and px(22) at the right the arrow of a
// submenu. sizeFromContents() adds the room for both, so a change here needs one there.
void KQIVStyle::drawMenuItem(const QStyleOptionMenuItem *item, QPainter *painter, const QWidget *) const
{
    const KSkinColors &c = skin();
    const QRect &rect = item->rect;
    const bool enabled = item->state & State_Enabled;
    painter->fillRect(rect, c.surface);
    // A separator without a text is a thin line, one with a text a bold heading. Neither reacts to
    // the pointer.
    if (item->menuItemType == QStyleOptionMenuItem::Separator) {
        if (item->text.isEmpty()) {
            painter->fillRect(QRect(rect.left() + px(6), rect.center().y(), rect.width() - px(12), 1), c.line);
            return;
        }
        QFont font = item->font;
        font.setBold(true);
        painter->save();
        painter->setFont(font);
        KDrawHelpFunc::drawColorText(painter, rect.adjusted(px(8), 0, -px(8), 0), Qt::AlignVCenter | Qt::AlignLeft, item->text, c.secondary);
        painter->restore();
        return;
    }
    // Disabled entries can be reached with the keys too, but don't light up.
    if ((item->state & State_Selected) && enabled)
        KDrawHelper::drawBackGroundPlus(painter, rect, c.hover, QColor(), dpiScaled(3));

    const QRect icon(rect.left() + px(6), rect.top() + (rect.height() - px(16)) / 2, px(16), px(16));
    // The state is put together here from enabled and on, so the mark ignores the pointer. Entries
    // of which one alone can be checked get the round mark.
    if (item->checked) {
        // With an icon the mark is a frame around it, so that both can be read.
        if (item->icon.isNull())
            drawIndicator(painter, icon, (enabled ? State_Enabled : State_None) | State_On, item->checkType == QStyleOptionMenuItem::Exclusive);
        else
            KDrawHelper::drawBackGroundPlus(painter, icon.adjusted(-px(3), -px(3), px(3), px(3)), c.checked, c.accent, dpiScaled(3));
    }
    if (!item->icon.isNull())
        KDrawHelper::drawIcon(painter, icon, item->icon, enabled ? QIcon::Normal : QIcon::Disabled, item->checked ? QIcon::On : QIcon::Off);

    const QColor ink = enabled ? c.text : c.disabled;
    // Qt puts the shortcut behind a tab: "Open", tab, "Ctrl+O" gives the two parts. Without a tab
    // the second is empty.
    const QString text = item->text.section(QLatin1Char('\t'), 0, 0), keys = item->text.section(QLatin1Char('\t'), 1);
    QFont font = item->font;
    if (item->menuItemType == QStyleOptionMenuItem::DefaultItem)
        font.setBold(true);
    painter->save();
    painter->setFont(font);
    // Text and shortcut share this rectangle and are aligned to opposite edges. What keeps them
    // apart is the extra width that sizeFromContents() adds for entries with a tab.
    const QRect body = rect.adjusted(px(32), 0, -px(22), 0);
    KDrawHelpFunc::drawColorText(painter, body, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextHideMnemonic | Qt::TextSingleLine, text, ink);
    if (!keys.isEmpty())
        KDrawHelpFunc::drawColorText(painter, body, Qt::AlignVCenter | Qt::AlignRight | Qt::TextSingleLine, keys, enabled ? c.secondary : c.disabled);
    painter->restore();
    if (item->menuItemType == QStyleOptionMenuItem::SubMenu)
        drawArrow(painter, QRect(rect.right() - px(20), rect.top(), px(16), rect.height()), Qt::RightArrow, ink);
}

// Draws the shape alone; the words come later from the base class. A tab that is neither selected
// nor under the pointer has no shape.
void KQIVStyle::drawTab(const QStyleOptionTab *tab, QPainter *painter) const
{
    const KSkinColors &c = skin();
    const bool selected = tab->state & State_Selected;
    // Only tabs above their page get a line below the words. At the other sides that line wouldn't
    // lie between tab and page, so a frame marks the selected one.
    const bool upright = tab->shape == QTabBar::RoundedNorth || tab->shape == QTabBar::TriangularNorth;
    if (!selected && (tab->state & State_MouseOver))
        KDrawHelper::drawBackGroundPlus(painter, tab->rect.adjusted(px(2), px(3), -px(2), -px(3)), c.hover, QColor(), dpiScaled(4));
    if (!selected)
        return;
    const int thick = px(2);
    // bottom() is the last row inside the rectangle, hence the 1: with a bottom of 29 and a
    // thickness of 2, rows 28 and 29 are filled.
    if (upright)
        painter->fillRect(QRect(tab->rect.left() + px(8), tab->rect.bottom() - thick + 1, tab->rect.width() - px(16), thick), c.accent);
    else
        KDrawHelper::drawBackGroundPlus(painter, tab->rect, c.checked, c.accent, dpiScaled(3));
}

// Options of the program and of Qt are first brought to one form. One layout then places panel,
// icon, words and arrow, painted in that order so that each lies over the one before.
void KQIVStyle::drawToolButton(const QStyleOptionToolButton *button, QPainter *painter, const QWidget *) const
{
    KStyleOptionToolButton option;
    if (const auto *own = qstyleoption_cast<const KStyleOptionToolButton *>(button)) {
        option = *own;
    } else {
        static_cast<QStyleOptionToolButton &>(option) = *button;
        // The version is what qstyleoption_cast goes by, so it has to be that of the program's own
        // option, whatever the copy left there.
        option.version = KStyleOptionToolButton::Version;
        // Asked before HasMenu, because a split button may have both flags set.
        if (button->features & QStyleOptionToolButton::MenuButtonPopup)
            option.arrow = KStyleOptionToolButton::SplitArrow;
        else if (button->features & QStyleOptionToolButton::HasMenu)
            option.arrow = KStyleOptionToolButton::MenuArrow;
        option.overArrow = button->activeSubControls & SC_ToolButtonMenu;
        // The words are drawn below without mnemonic flags, so the sign would show.
        option.text.remove(QLatin1Char('&'));
    }
    const KSkinColors &c = skin();
    // sizeFromContents() uses the same function for the program's own options, so such a button is
    // painted just as it was measured.
    const KToolButtonLayout layout = KToolButtonLayout::of(option);
    const bool enabled = option.state & State_Enabled, over = enabled && (option.state & State_MouseOver);
    // The halves show only while the button is in use. At rest, even when it is on, it is painted
    // as one piece.
    if (option.arrow == KStyleOptionToolButton::SplitArrow && (over || option.arrowDown || (option.state & State_Sunken))) {
        // Both halves show faintly that they belong together; the one under the pointer stands out.
        const bool under = option.toolButtonStyle == Qt::ToolButtonTextUnderIcon;
        const int cut = under ? layout.arrowPart.top() : layout.arrowPart.left();
        QRect face = option.rect;
        // Right and bottom edges of a QRect belong to it, so the face ends one pixel before the
        // arrow part and the two don't overlap.
        under ? face.setBottom(cut - 1) : face.setRight(cut - 1);
        // The pointer is taken from the face and given back to one half only. The menu half starts
        // as enabled, because drawFlatPanel() shows no hover otherwise; that the button is on
        // appears in the face alone.
        State faceState = option.state & ~State_MouseOver, menuState = State_Enabled;
        if (over)
            (option.overArrow ? menuState : faceState) |= State_MouseOver;
        if (option.arrowDown)
            menuState |= State_Sunken;
        KDrawHelper::drawBackGroundPlus(painter, option.rect, QBrush(Qt::NoBrush), c.fieldBorder, dpiScaled(4));
        // The corners of the two halves add up to 15, so together they are rounded like an
        // undivided button.
        drawFlatPanel(painter, face, faceState, under ? 3 : 9);
        drawFlatPanel(painter, layout.arrowPart, menuState, under ? 12 : 6);
    } else {
        // An open menu keeps the button looking pressed, even when the mouse button is up again.
        drawFlatPanel(painter, option.rect, option.state | (option.arrowDown ? State_Sunken : State_None));
    }

    if (button->features & QStyleOptionToolButton::Arrow)
        drawArrow(painter, option.rect, button->arrowType, enabled ? c.secondary : c.disabled);
    if (!option.icon.isNull() && layout.icon.isValid()) {
        // The first that holds wins, so a pressed button shows the selected picture even while the
        // pointer is over it.
        const QIcon::Mode mode = !enabled ? QIcon::Disabled : option.state & State_Sunken ? QIcon::Selected : over ? QIcon::Active : QIcon::Normal;
        KDrawHelper::drawIcon(painter, layout.icon, option.icon, mode, option.state & State_On ? QIcon::On : QIcon::Off);
        if (option.bar.isValid()) {
            const int height = px(option.iconSize.height() > px(20) ? 5 : 3);
            // The bar lies over the foot of the icon and reaches px(1) below it. With a last icon
            // row of 31, a height of 3 and px(1) as 1, it covers rows 30 to 32.
            const QRect bar(layout.icon.left(), layout.icon.bottom() - height + 1 + px(1), layout.icon.width(), height);
            painter->fillRect(bar, enabled ? option.bar : c.disabled);
        }
    }
    // Buttons of the toolkit may lie on a coloured bar, as those of calendars do.
    const bool isOwn = qstyleoption_cast<const KStyleOptionToolButton *>(button);
    const QColor ink = !enabled ? c.disabled : isOwn ? c.text : option.palette.buttonText().color();
    painter->save();
    painter->setFont(option.font);
    for (int i = 0; i < layout.lines.size(); ++i) {
        // Beside an icon the text has one rectangle and is centred upright in it. Below an icon
        // the lines are stacked, each one font height further down.
        if (option.toolButtonStyle != Qt::ToolButtonTextUnderIcon) {
            KDrawHelpFunc::drawColorText(painter, layout.text, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine, layout.lines.at(i), ink);
            continue;
        }
        QRect line(layout.text.left(), layout.text.top() + i * option.fontMetrics.height(), layout.text.width(), option.fontMetrics.height());
        // The last line shares its place with the arrow.
        if (i == 1 && option.arrow != KStyleOptionToolButton::NoArrow)
            line.setRight(line.right() - layout.arrow.width());
        KDrawHelpFunc::drawColorText(painter, line, Qt::AlignCenter | Qt::TextSingleLine, layout.lines.at(i), ink);
    }
    painter->restore();
    // An invalid rectangle means that the layout has no place for an arrow.
    if (layout.arrow.isValid())
        drawArrow(painter, layout.arrow, Qt::DownArrow, enabled ? c.secondary : c.disabled);
    if (option.state & State_HasFocus) {
        // Those that are on have a frame already.
        const int inside = option.state & State_On ? px(2) : 0;
        KDrawHelper::drawFocusBorder(painter, option.rect.adjusted(inside, inside, -inside, -inside), dpiScaled(3));
    }
}

// Draws the handle alone, without a groove. With nothing to scroll the bar stays empty.
void KQIVStyle::drawScrollBar(const QStyleOptionSlider *option, QPainter *painter, const QWidget *widget) const
{
    const KSkinColors &c = skin();
    const QRect handle = subControlRect(CC_ScrollBar, option, SC_ScrollBarSlider, widget);
    if (!handle.isValid() || option->maximum <= option->minimum)
        return;
    const bool active = option->state & (State_MouseOver | State_Sunken);
    // The handle grows when it is used: at scale 1, a bar 12 wide shows 6 of it at rest and 8
    // under the pointer. The bar itself keeps its width, so nothing beside it moves.
    const double inset = dpiScaled(active ? 2 : 3);
    const QRectF bar = option->orientation == Qt::Vertical ? QRectF(handle).adjusted(inset, 1, -inset, -1) : QRectF(handle).adjusted(1, inset, -1, -inset);
    QColor color = c.secondary;
    color.setAlphaF(option->state & State_Sunken ? 0.8 : active ? 0.6 : 0.38);
    KDrawHelper::drawBackGroundPlus(painter, bar, color, QColor(), dpiScaled(4));
}

void KQIVStyle::drawSlider(const QStyleOptionSlider *option, QPainter *painter, const QWidget *widget) const
{
    const KSkinColors &c = skin();
    const bool enabled = option->state & State_Enabled, level = option->orientation == Qt::Horizontal;
    // subControlRect() leaves sliders to the base class. Of the rectangle it gives, only the
    // centre is used, so the knob painted below may differ in size from the area that takes the
    // mouse.
    const QRectF handle = subControlRect(CC_Slider, option, SC_SliderHandle, widget);
    const double thick = dpiScaled(3);
    QRectF groove = option->rect;
    // Groove and knob share the centre line of the handle, so they stay aligned however much room
    // the widget has across.
    if (level)
        groove = QRectF(groove.left(), handle.center().y() - thick / 2, groove.width(), thick);
    else
        groove = QRectF(handle.center().x() - thick / 2, groove.top(), thick, groove.height());
    KDrawHelper::drawBackGroundPlus(painter, groove, enabled ? c.fieldBorder : c.line, QColor(), thick / 2);
    const double size = dpiScaled(option->state & (State_MouseOver | State_Sunken) ? 12 : 10);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(c.surface, 1));
    painter->setBrush(enabled ? c.accent : c.disabled);
    painter->drawEllipse(handle.center(), size / 2, size / 2);
    painter->restore();
    if (option->state & State_HasFocus)
        KDrawHelper::drawFocusBorder(painter, option->rect, dpiScaled(3));
}

// Frame and arrow only; the chosen text is drawn separately by CE_ComboBoxLabel. Without a frame
// the box gets no ground either, and what lies behind it shows.
void KQIVStyle::drawComboBox(const QStyleOptionComboBox *option, QPainter *painter, const QWidget *widget) const
{
    if (option->frame)
        drawFieldFrame(painter, option->rect, option->state);
    drawArrow(painter, subControlRect(CC_ComboBox, option, SC_ComboBoxArrow, widget), Qt::DownArrow,
        option->state & State_Enabled ? skin().secondary : skin().disabled);
}

void KQIVStyle::drawSpinBox(const QStyleOptionSpinBox *option, QPainter *painter, const QWidget *widget) const
{
    const KSkinColors &c = skin();
    if (option->frame)
        drawFieldFrame(painter, option->rect, option->state);
    if (option->buttonSymbols == QAbstractSpinBox::NoButtons)
        return;
    for (const SubControl part : { SC_SpinBoxUp, SC_SpinBoxDown }) {
        const QRect rect = subControlRect(CC_SpinBox, option, part, widget);
        const bool up = part == SC_SpinBoxUp;
        // An arrow is dimmed not only in a disabled box but also at the end of the range, where a
        // step that way isn't possible.
        const bool able = (option->state & State_Enabled)
            && (option->stepEnabled & (up ? QAbstractSpinBox::StepUpEnabled : QAbstractSpinBox::StepDownEnabled));
        // Kept one pixel off the outer edges, so that the frame drawn before isn't painted over:
        // at the top for the upper button, at the bottom for the lower one, at the right for both.
        if (able && option->activeSubControls == part)
            painter->fillRect(rect.adjusted(0, up ? 1 : 0, -1, up ? 0 : -1), option->state & State_Sunken ? c.pressed : c.hover);
        drawArrow(painter, rect, up ? Qt::UpArrow : Qt::DownArrow, able ? c.secondary : c.disabled);
    }
}

void KQIVStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const
{
    switch (control) {
    case CC_ToolButton:
        if (const auto *button = qstyleoption_cast<const QStyleOptionToolButton *>(option))
            drawToolButton(button, painter, widget);
        return;
    case CC_GroupBox: {
        painter->save();
        // The base class draws the title with the painter's font, so setting it here is enough.
        // subControlRect() widens the label to match.
        painter->setFont(titleFont(widget));
        QProxyStyle::drawComplexControl(control, option, painter, widget);
        painter->restore();
        return;
    }
    case CC_ScrollBar:
        if (const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option))
            drawScrollBar(bar, painter, widget);
        return;
    case CC_Slider:
        if (const auto *slider = qstyleoption_cast<const QStyleOptionSlider *>(option)) {
            // Sliders with tick marks go to the base class as a whole, since drawSlider() draws
            // none.
            if (slider->tickPosition == QSlider::NoTicks) {
                drawSlider(slider, painter, widget);
                return;
            }
        }
        break;
    case CC_ComboBox:
        if (const auto *box = qstyleoption_cast<const QStyleOptionComboBox *>(option))
            drawComboBox(box, painter, widget);
        return;
    case CC_SpinBox:
        if (const auto *box = qstyleoption_cast<const QStyleOptionSpinBox *>(option))
            drawSpinBox(box, painter, widget);
        return;
    default:
        break;
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}

// Text that the base class draws for labels, buttons and the like passes through here.
// drawPictureAndWords() paints directly and doesn't.
void KQIVStyle::drawItemText(QPainter *painter, const QRect &rect, int flags, const QPalette &palette, bool isEnabled, const QString &text, QPalette::ColorRole role) const
{
    QProxyStyle::drawItemText(painter, rect, flags, palette, isEnabled, withWholeNames(text), role);
}

// Places are worked out from left to right and mirrored at the end by visualRect(). Parts that
// aren't treated here get the rectangle of the base class.
QRect KQIVStyle::subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget) const
{
    const QRect &rect = option->rect;
    if (control == CC_ScrollBar) {
        const auto *bar = qstyleoption_cast<const QStyleOptionSlider *>(option);
        if (!bar)
            return QRect();
        // No arrow buttons: the whole length is groove.
        const bool level = bar->orientation == Qt::Horizontal;
        const int length = level ? rect.width() : rect.height();
        const int range = bar->maximum - bar->minimum;
        // With nothing to scroll the handle fills the whole length.
        int size = length;
        // The handle takes the share of the length that a page has of the whole: 300 long, a range
        // of 900 and a page of 100 give 300 * 100 / 1000 = 30. A page of 50 would give 15 and is
        // raised to px(28). The product is taken in 64 bits, because long documents would overflow
        // an int. In a bar shorter than px(28) the lower limit shrinks too, so that it can't
        // exceed the upper one.
        if (range > 0)
            size = qBound(qMin(length, px(28)), int(qint64(length) * bar->pageStep / (qint64(range) + bar->pageStep)), length);
        // The handle can travel over the length less its own size. In the example that is 270, so
        // half of the range puts it at 135.
        const int start = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - size, bar->upsideDown);
        // Takes a stretch along the bar, with the end not included, and gives it the full width.
        // Handle and the two page areas therefore meet without gap or overlap.
        const auto piece = [&](int from, int to) {
            return level ? QRect(rect.left() + from, rect.top(), to - from, rect.height()) : QRect(rect.left(), rect.top() + from, rect.width(), to - from);
        };
        switch (part) {
        case SC_ScrollBarSlider:
            return visualRect(option->direction, rect, piece(start, start + size));
        case SC_ScrollBarSubPage:
            return visualRect(option->direction, rect, piece(0, start));
        case SC_ScrollBarAddPage:
            return visualRect(option->direction, rect, piece(start + size, length));
        case SC_ScrollBarGroove:
            return rect;
        // The arrow buttons that a bar might have get no area, so no click can hit them.
        default:
            return QRect();
        }
    }
    if (control == CC_ComboBox) {
        const int arrow = px(18);
        if (part == SC_ComboBoxArrow)
            return visualRect(option->direction, rect, QRect(rect.right() - arrow + 1, rect.top(), arrow, rect.height()));
        if (part == SC_ComboBoxEditField)
            return visualRect(option->direction, rect, rect.adjusted(px(4), 1, -arrow, -1));
    }
    if (control == CC_SpinBox) {
        const auto *box = qstyleoption_cast<const QStyleOptionSpinBox *>(option);
        // Without buttons this is 0, and the edit field below reaches to the right edge.
        const int buttons = box && box->buttonSymbols != QAbstractSpinBox::NoButtons ? px(16) : 0;
        // With an odd height the lower button takes the extra row: 25 is split into 12 and 13, so
        // no row between them is dead.
        const int middle = rect.height() / 2;
        if (part == SC_SpinBoxUp)
            return visualRect(option->direction, rect, QRect(rect.right() - buttons + 1, rect.top(), buttons, middle));
        if (part == SC_SpinBoxDown)
            return visualRect(option->direction, rect, QRect(rect.right() - buttons + 1, rect.top() + middle, buttons, rect.height() - middle));
        if (part == SC_SpinBoxEditField)
            return visualRect(option->direction, rect, rect.adjusted(px(2), 1, -buttons, -1));
    }
    if (control == CC_GroupBox && part == SC_GroupBoxLabel) {
        const auto *group = qstyleoption_cast<const QStyleOptionGroupBox *>(option);
        const QRect label = QProxyStyle::subControlRect(control, option, part, widget);
        // The base class measures with the font of the option, but the title is drawn in the
        // heavier one of titleFont(). The difference is added to the label.
        const int more = QFontMetrics(titleFont(widget)).horizontalAdvance(group->text) - option->fontMetrics.horizontalAdvance(group->text);
        return label.adjusted(0, 0, more + px(3), 0); // letters reach over the width that is counted for them
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

QSize KQIVStyle::sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &size, const QWidget *widget) const
{
    switch (type) {
    case CT_MenuItem: {
        const auto *item = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
        if (!item)
            break;
        // The same two kinds as in drawMenuItem(): a thin line needs little height, a heading that
        // of its font.
        if (item->menuItemType == QStyleOptionMenuItem::Separator)
            return QSize(item->text.isEmpty() ? px(10) : size.width() + px(24), item->text.isEmpty() ? px(7) : item->fontMetrics.height() + px(8));
        const int keys = item->text.contains(QLatin1Char('\t')) ? px(24) : 0;
        // The first two additions are the columns that drawMenuItem() keeps at the left and the
        // right, the third the distance between words and shortcut. The height follows the font
        // once that needs more than px(26).
        return QSize(size.width() + px(32) + px(24) + keys, qMax(px(26), item->fontMetrics.height() + px(8)));
    }
    case CT_PushButton: {
        const QSize wanted = QProxyStyle::sizeFromContents(type, option, size, widget);
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        // The least width and the extra room are for framed buttons with words. Flat ones and
        // those with an icon alone stay as narrow as their content.
        const bool wide = button && !button->text.isEmpty() && !(button->features & QStyleOptionButton::Flat);
        return QSize(qMax(wide ? px(80) : 0, wanted.width() + (wide ? px(12) : 0)), qMax(px(26), size.height() + px(8)));
    }
    case CT_ItemViewItem: {
        const QSize wanted = QProxyStyle::sizeFromContents(type, option, size, widget);
        // Only lists get the higher rows; trees and tables keep the height that the base class
        // works out.
        return QSize(wanted.width(), qMax(wanted.height(), qobject_cast<const QListView *>(widget) ? px(26) : 0));
    }
    case CT_LineEdit:
        return QSize(size.width() + px(8), qMax(px(24), size.height() + px(6)));
    case CT_ComboBox:
        // Wider than for a line edit, because the arrow of px(18) from subControlRect() has to fit
        // beside the text.
        return QSize(size.width() + px(28), qMax(px(24), size.height() + px(6)));
    case CT_SpinBox:
        return QSize(size.width() + px(20), qMax(px(24), size.height()));
    case CT_ToolButton:
        if (const auto *button = qstyleoption_cast<const QStyleOptionToolButton *>(option)) {
            // The program's own buttons are measured by their layout, which knows about lines,
            // icon and arrow. Others get fixed additions, larger where a menu arrow needs room.
            if (const auto *own = qstyleoption_cast<const KStyleOptionToolButton *>(option))
                return KToolButtonLayout::of(*own).size;
            return QSize(size.width() + px(button->features & (QStyleOptionToolButton::MenuButtonPopup | QStyleOptionToolButton::HasMenu) ? 18 : 8), qMax(px(24), size.height() + px(6)));
        }
        break;
    default:
        break;
    }
    return QProxyStyle::sizeFromContents(type, option, size, widget);
}
