/*
 * Shows a column of command buttons beside the selected shapes; each one runs its command or opens
 * an arrow pop-up with the command's widget. The container is driven by idle events: it hides at
 * once when there is nothing to show, and otherwise starts a short wait that ends in
 * updateHelpBar. That reads the selection again, refreshes the buttons, and only then measures and
 * places the bar, since its size depends on which buttons are left. Shapes, view and bar are
 * compared in screen coordinates and turned into those of the window at the very end.
 */
#include "core/app/popup/quick_help.h"

#include "core/app/application/application.h"
#include "core/app/application/idle.h"
#include "core/app/command/list_commands.h"
#include "core/app/popup/mini_tool_bar.h"
#include "core/app/ribbon/file_menu.h"
#include "core/app/style/draw_help.h"
#include "core/app/view/view.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/drawing_session.h"
#include "core/edit/selected_formats.h"

#include <QMenu>
#include <QPainter>
#include <QVBoxLayout>

KQuickHelpButton::KQuickHelpButton(QWidget *parent)
    : KToolButton(parent)
{
    setButtonStyle(ShowIcon);
}

void KQuickHelpButton::drawIcon(QPainter *painter, const QRect &rect, const QIcon &icon, QIcon::Mode mode)
{
    KDrawHelper::drawIcon(painter, rect, icon, mode);
}

void KQuickHelpButton::paintEvent(QPaintEvent *)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QPainter painter(this);
    // The first that applies wins: pressed, then checked, then hovered.
    const QColor back = isDown() ? c.pressed : isChecked() ? c.checked : underMouse() ? c.hover : QColor(Qt::transparent);
    KDrawHelper::drawBackGroundPlus(&painter, rect().adjusted(1, 1, -1, -1), back, QColor(), px(3));
    QRect place(QPoint(), iconSize());
    place.moveCenter(rect().center());
    drawIcon(&painter, place, icon(), isEnabled() ? QIcon::Normal : QIcon::Disabled);
}

KQuickHelpShadowButtonBase::KQuickHelpShadowButtonBase(QWidget *parent)
    : QWidget(parent)
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(px(1), px(1), px(1), px(1));
}

void KQuickHelpShadowButtonBase::setInnerButton(KToolButton *button)
{
    // The old button goes first. The layout makes the new one a child of this widget, which then
    // owns it.
    delete m_button;
    m_button = button;
    layout()->addWidget(button);
}

// Does nothing before there is an inner button. The icon size is expected to be scaled already: 20
// gives a button of 32 by 32 at a scale of 1.
void KQuickHelpShadowButtonBase::setExplicitIconMode(const QSize &iconSize)
{
    if (!m_button)
        return;
    m_button->setButtonStyle(KToolButton::ShowIcon);
    m_button->setIconSize(iconSize);
    m_button->setFixedSize(iconSize + QSize(px(12), px(12)));
}

KQuickHelpShadowButton::KQuickHelpShadowButton(QWidget *parent)
    : KQuickHelpShadowButtonBase(parent)
{
}

KQuickHelpShadowButton::~KQuickHelpShadowButton()
{
    // As a child it would go later anyway, but its signals lead to slots of this class, which must
    // still be whole when they run.
    delete m_popup;
}

KToolButton *KQuickHelpShadowButton::createButton(QWidget *parent)
{
    return new KQuickHelpButton(parent);
}

void KQuickHelpShadowButton::setDefaultCommand(KCommand *command)
{
    // The button is made and connected only once; later calls merely change its command, so a
    // press is not handled twice.
    if (!m_button) {
        setInnerButton(createButton(this));
        setExplicitIconMode(QSize(px(20), px(20)));
        connect(m_button, &KToolButton::LButtonPressed, this, &KQuickHelpShadowButton::onLButtonClicked);
    }
    // Otherwise changes of the old command would go on showing or hiding this button.
    if (this->command())
        disconnect(this->command(), nullptr, this, nullptr);
    m_button->setDefaultCommand(command);
    if (command)
        connect(command, &KCommand::changed, this, &KQuickHelpShadowButton::syncCommandChanged);
    syncCommandChanged();
}

bool KQuickHelpShadowButton::popupedWidgetVisible() const
{
    return m_popup && m_popup->isVisible();
}

bool KQuickHelpShadowButton::isToggler() const
{
    // Such a command has nothing to open, so a click just runs it.
    return command() && !command()->isExtensible();
}

bool KQuickHelpShadowButton::isToggledUp() const
{
    return !command() || !command()->checkedHint();
}

void KQuickHelpShadowButton::toggle()
{
    if (command() && command()->isEnabled())
        command()->trigger();
}

void KQuickHelpShadowButton::hidePopup()
{
    if (m_popup)
        m_popup->forceClose();
}

KArrowPopupWidget *KQuickHelpShadowButton::createPopupWidget()
{
    return new KArrowPopupWidget(this, KPopupWidgetEx::ArrowPopup);
}

KArrowPopupWidget *KQuickHelpShadowButton::ensurePopupWidget()
{
    // A pop-up that exists is returned as it is, with the content it had; showPopup deletes it
    // first to get a fresh one.
    if (m_popup || !command())
        return m_popup;
    m_popup = createPopupWidget();
    QWidget *content = command()->requestWidget(m_popup, KCommand::ExtendedWidget);
    if (auto *menu = qobject_cast<QMenu *>(content)) {
        // The pop-up is its window.
        menu->setWindowFlags(Qt::Widget);
        // Inside the pop-up the menu is a plain child, so choosing an entry would leave the frame
        // open.
        connect(menu, &QMenu::triggered, m_popup, &KPopupWidget::forceClose);
    }
    m_popup->setContentWidget(content);
    connect(m_popup, &KPopupWidget::aboutToHide, this, &KQuickHelpShadowButton::onPopupHide);
    // Keeps m_popup from pointing at a deleted pop-up, whoever deletes it.
    connect(m_popup, &KPopupWidget::destroying, this, &KQuickHelpShadowButton::onDestoryPopupWidget);
    return m_popup;
}

QRect KQuickHelpShadowButton::calcUnTouchRect(const QRect &popup) const
{
    // Covers the button, the pop-up and the gap between them.
    return popup.united(KPopupWidget::getWidgetGlobalRect(this));
}

void KQuickHelpShadowButton::showPopup()
{
    showPopup(KPopupWidget::getWidgetGlobalRect(this));
}

void KQuickHelpShadowButton::showPopup(const QRect &anchor)
{
    if (!command())
        return;
    // Comes before the content is requested, so that the command can prepare what it will show.
    command()->beforePopup();
    // Galleries and menus may have changed since the last time.
    delete m_popup;
    // The pop-up needs its content before the position is worked out, because
    // getPopupWidgetTopLeft asks it for its size.
    if (KArrowPopupWidget *popup = ensurePopupWidget())
        popup->showPopup(anchor, getPopupWidgetTopLeft(anchor, KPopupWidget::getAvailScreenRect(anchor.center())));
}

QPoint KQuickHelpShadowButton::getPopupWidgetTopLeft(const QRect &anchor, const QRect &screen)
{
    const QSize size = m_popup ? m_popup->getPreferSize() : QSize();
    const QMargins margins = popupMargins();
    // Held on the screen; a pop-up taller than that starts at the top edge.
    const int top = qBound(screen.top(), anchor.top() - px(arrowOffset()), qMax(screen.top(), screen.bottom() - size.height()));
    // An anchor from 100 to 131 with a margin of 7 and a pop-up 200 wide needs 338, so on a screen
    // that ends at 1919 it opens at 138. An anchor from 1800 to 1831 would need 2038, so the
    // pop-up goes left, to 1593.
    const bool right = anchor.right() + margins.right() + size.width() <= screen.right();
    return QPoint(right ? anchor.right() + margins.right() : anchor.left() - margins.left() - size.width(), top);
}

QMargins KQuickHelpShadowButton::popupMargins() const
{
    return QMargins(px(7), 0, px(7), 0);
}

void KQuickHelpShadowButton::onLButtonClicked()
{
    if (isToggler())
        return; // the inner button ran the command
    // Without a command this is reached as well, and showPopup then returns at once.
    popupedWidgetVisible() ? hidePopup() : showPopup();
}

void KQuickHelpShadowButton::syncCommandChanged()
{
    if (command())
        setVisible(command()->isVisible());
}

void KQuickHelpShadowButton::onPopupHide()
{
    if (!m_button)
        return;
    // The pop-up had the mouse: nobody told the button that it was let go, or left.
    m_button->setDown(false);
    // paintEvent goes by this attribute, so it is set from where the pointer really is; otherwise
    // the button might stay highlighted or miss its highlight.
    m_button->setAttribute(Qt::WA_UnderMouse, m_button->rect().contains(m_button->mapFromGlobal(QCursor::pos())));
    m_button->update();
}

void KQuickHelpShadowButton::onDestoryPopupWidget()
{
    m_popup = nullptr;
}

KQuickHelpBarWidget::KQuickHelpBarWidget(KAbstractListCommand *list, QWidget *parent)
    : QWidget(parent)
    , m_list(list)
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(3), px(3), px(3), px(3));
    column->setSpacing(px(1));
    column->setSizeConstraint(QLayout::SetFixedSize);
    // Without a list the bar stays empty, which isEmpty reports as true.
    for (int i = 0; list && i < list->count(); ++i) {
        auto *button = new KQuickHelpShadowButton(this);
        button->setDefaultCommand(list->subCommand(i));
        column->addWidget(button);
        m_buttons.append(button);
    }
}

void KQuickHelpBarWidget::updateSubCommands()
{
    for (KQuickHelpShadowButton *button : qAsConst(m_buttons)) {
        if (!button->command())
            continue;
        // Brings the command up to date before its state is read. A disabled command loses its
        // button here instead of showing it greyed.
        button->command()->instantUpdate();
        button->setVisible(button->command()->isVisible() && button->command()->isEnabled());
    }
    adjustSize();
}

bool KQuickHelpBarWidget::isEmpty() const
{
    // isHidden tells what was asked of the button itself. isVisible would be false for each one
    // while the container is hidden, and the bar could never come up.
    return std::all_of(m_buttons.cbegin(), m_buttons.cend(), [](const QWidget *button) { return button->isHidden(); });
}

void KQuickHelpBarWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const KSkinColors &c = KAppSkin::instance()->colors();
    KDrawHelper::drawBackGroundPlus(&painter, QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), c.surface, c.line, px(5));
}

KxQuickHelpBarContainer::KxQuickHelpBarContainer(QWidget *window)
    : QWidget(window)
{
    // The keyboard stays with the view in which the shapes are selected.
    setAttribute(Qt::WA_ShowWithoutActivating);
    setFocusPolicy(Qt::NoFocus);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    hide();
    // The bar waits until the selection rests.
    m_delay.setSingleShot(true);
    m_delay.setInterval(250);
    connect(&m_delay, &QTimer::timeout, this, [this] { updateHelpBar(); });
    if (IKAppIdleSvr *idle = KApplication::idleSvr())
        idle->add(this, false);
}

int KxQuickHelpBarContainer::getType(KCommand *command)
{
    return command && command->property("barType").toString() == QLatin1String("diagram") ? DiagramBar : PlainBar;
}

void KxQuickHelpBarContainer::setContentWidget(KQuickHelpBarWidget *content)
{
    delete m_content;
    m_content = content;
    layout()->addWidget(content);
}

QWidget *KxQuickHelpBarContainer::viewWidget() const
{
    KxMainWindow *window = KxApplication::findRelativeMainWindowX(const_cast<KxQuickHelpBarContainer *>(this));
    return window ? window->currentView() : nullptr;
}

IKShapeRange *KxQuickHelpBarContainer::shapeRange() const
{
    const auto *view = qobject_cast<KxView *>(viewWidget());
    // Other kinds of view give no range, which needHidding takes as nothing selected.
    return view ? selectedShapes(view->coreView()) : nullptr;
}

bool KxQuickHelpBarContainer::needHidding(IKShapeRange *range)
{
    LONG count = 0;
    // A count that cannot be read is treated like an empty selection.
    if (!range || FAILED(range->GetShapeCount(&count)) || !count)
        return true;
    return isBusy();
}

bool KxQuickHelpBarContainer::isBusy() const
{
    const auto *menu = window()->findChild<KxFileMenuWidget *>();
    // What is selected there belongs to the window in which people work.
    const bool isOther = KxApplication::findRelativeMainWindowX(const_cast<KxQuickHelpBarContainer *>(this)) != KxApplication::currentMainWindow();
    // A button held down may mean that shapes are being dragged, and the bar would be in the way.
    // The file menu may not exist, so it is checked first.
    return isOther || QApplication::mouseButtons() != Qt::NoButton || QApplication::activeModalWidget() || (menu && menu->isVisible());
}

QRect KxQuickHelpBarContainer::getViewPortRect() const
{
    const QWidget *view = viewWidget();
    return view ? KPopupWidget::getWidgetGlobalRect(view) : QRect();
}

QRect KxQuickHelpBarContainer::getWorkSpaceRect(IKShapeRange *) const
{
    return getViewPortRect();
}

drawing::ShapeVisual *KxQuickHelpBarContainer::getShapeVisual(drawing::AbstractShape *shape) const
{
    return shape ? shape->getActiveShapeVisual() : nullptr;
}

double KxQuickHelpBarContainer::getShapeRotate(IKShapeRange *range)
{
    QList<drawing::AbstractShape *> shapes;
    if (range)
        _gatherShapes(range, GatherAsSelected, shapes);
    // Several shapes have no common angle, so they count as not turned.
    return shapes.size() == 1 ? shapes.first()->rotation().degree() : 0;
}

QRect KxQuickHelpBarContainer::mapToGlobalOnLayer(drawing::ShapeVisual *visual, const QRect &rect) const
{
    const QWidget *view = viewWidget();
    if (!visual || !view)
        return {};
    // Rounded outwards, so that no edge of the shape sticks out of the result. The empty rectangle
    // for a missing visual or view changes nothing when united with others.
    const QRect device = visual->calcTransFromCurrent2Device().mapRect(QRectF(rect)).toAlignedRect();
    return QRect(view->mapToGlobal(device.topLeft()), device.size());
}

QRect KxQuickHelpBarContainer::getBarRect(const QRect &shape) const
{
    if (!m_content || shape.isEmpty())
        return {};
    const QSize size = m_content->sizeHint();
    const QRect port = getViewPortRect();
    const int gap = px(12);
    // With a shape from 300 to 500, a gap of 12 and a bar 40 wide, a view that ends at 800 puts
    // the bar at 512. One that ends at 540 has no room there, so it goes to 248.
    const bool right = shape.right() + gap + size.width() <= port.right();
    return QRect(QPoint(right ? shape.right() + gap : shape.left() - gap - size.width(), shape.top()), size);
}

QRect KxQuickHelpBarContainer::adjustBarRect(const QRect &bar, double, const QRect &, const QRect &viewPort) const
{
    QRect place = bar;
    // Only the height is corrected: a shape that begins above the view gets its bar at the upper
    // edge.
    place.moveTop(qBound(viewPort.top(), place.top(), qMax(viewPort.top(), viewPort.bottom() - place.height())));
    return place;
}

bool KxQuickHelpBarContainer::isBarRectSuitable(const QRect &bar, const QRect &shape, const QRect &viewPort, const QRect &) const
{
    // A bar that fits on neither side lies partly outside the view and is refused here, so none is
    // shown. The same goes for shapes scrolled out of sight.
    return bar.isValid() && viewPort.contains(bar) && !bar.intersects(shape) && viewPort.intersects(shape);
}

void KxQuickHelpBarContainer::hideContainer()
{
    hide();
}

void KxQuickHelpBarContainer::updateHelpBar()
{
    IKShapeRange *range = shapeRange();
    // Checked again because the selection may have changed, or a drag begun, during the wait.
    if (!m_content || needHidding(range))
        return hideContainer();
    QRect shapes;
    QList<drawing::AbstractShape *> selected;
    _gatherShapes(range, GatherAsSelected, selected);
    for (drawing::AbstractShape *shape : qAsConst(selected)) {
        // Shapes without a visual add nothing. If none has one, the rectangle stays empty,
        // getBarRect returns an invalid one and the container hides.
        if (drawing::ShapeVisual *visual = getShapeVisual(shape))
            shapes |= mapToGlobalOnLayer(visual, visual->rect().toAlignedRect());
    }
    m_content->setShapeRect(shapes);
    // Has to come before getBarRect, which reads the size hint that the hidden buttons change.
    m_content->updateSubCommands();
    if (m_content->isEmpty())
        return hideContainer();
    const QRect port = getViewPortRect();
    const QRect bar = adjustBarRect(getBarRect(shapes), getShapeRotate(range), shapes, port);
    if (!isBarRectSuitable(bar, shapes, port, getWorkSpaceRect(range)))
        return hideContainer();
    // The bar was placed in screen coordinates, while the container is a child of the window.
    move(parentWidget()->mapFromGlobal(bar.topLeft()));
    show();
    // This makes Qt send ZOrderChange, upon which event() lifts the small toolbar back on top.
    raise();
}

bool KxQuickHelpBarContainer::event(QEvent *event)
{
    if (int(event->type()) == IdleRefreshEvent) {
        IKShapeRange *range = shapeRange();
        // Hiding does not wait, showing does. A wait already running is not started over, or
        // frequent idle events would keep putting the bar off.
        if (needHidding(range))
            hideContainer();
        else if (!m_delay.isActive())
            m_delay.start();
    }
    // The small toolbar lies above what stays beside the selection.
    if (event->type() == QEvent::ZOrderChange) {
        for (KxMiniToolBar *bar : parentWidget()->findChildren<KxMiniToolBar *>(QString(), Qt::FindDirectChildrenOnly))
            bar->raise();
    }
    return QWidget::event(event);
}
