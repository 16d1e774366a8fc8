/*
 * Makes a button the face of a command: syncCommand() copies text, icon and state whenever the
 * command reports a change, and a click goes through handleLeftClick() to runCommand(). Measuring
 * and painting both start from the virtual initStyleOption(), so what a subclass changes there
 * counts for both. The menu button opens a pop-up on the press; when it is triggerable, its face
 * runs the command and only the arrow part opens the pop-up. The command is held by a guarded
 * pointer, which is tested before use because it becomes null when the command is destroyed.
 */
#include "core/app/ribbon/tool_button.h"

#include "core/app/application/idle.h"
#include "core/app/command/command.h"
#include "core/app/popup/popup.h"
#include "core/app/popup/tool_tip.h"

#include <QHelpEvent>
#include <QMenu>
#include <QPainter>

KToolButton::KToolButton(QWidget *parent)
    : QAbstractButton(parent)
{
    // Reached by Tab but not by a click, so pressing a button leaves the keys where they were,
    // such as in the document.
    setFocusPolicy(Qt::TabFocus);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setIconSize(KQIVStyle::dpiScaledSize({ 16, 16 }));
    // A checkable button has already flipped its mark when clicked arrives. It is put back before
    // the command runs; a real change then comes in through KCommand::changed.
    connect(this, &QAbstractButton::clicked, this, [this] {
        // A toggle shows what the command is, not what the click would make of it.
        if (m_command)
            setChecked(m_command->checkedHint());
        handleLeftClick();
    });
}

KToolButton::~KToolButton() = default;

KCommand *KToolButton::command() const
{
    return m_command;
}

void KToolButton::setDefaultCommand(KCommand *command)
{
    // Or the former command would go on calling syncCommand() here with each of its changes.
    if (m_command)
        disconnect(m_command, nullptr, this, nullptr);
    // Null detaches the button, which keeps the text, icon and state it last showed.
    m_command = command;
    if (!command)
        return;
    command->attachWidget(this);
    connect(command, &KCommand::changed, this, [this] { syncCommand(); });
    setProperty("qtspyName", command->commandName());
    setObjectName(command->commandName());
    syncCommand();
}

void KToolButton::syncCommand()
{
    if (!m_command)
        return;
    const QString text = m_command->getDrawText();
    // Compared before the new values are copied, since afterwards there would be no difference to
    // find.
    const bool otherSize = text != this->text() || m_command->icon().isNull() != icon().isNull();
    setText(text);
    setAccessibleName(text);
    setIcon(m_command->icon());
    if (m_command->iconSize().isValid() && !m_ownIconSize)
        setIconSize(m_command->iconSize());
    setEnabled(m_command->isEnabled());
    // Must come before setChecked(), which does nothing on a button that is not checkable. Neither
    // emits clicked, so following the command does not trigger it.
    setCheckable(m_command->isCheckable());
    setChecked(m_command->checkedHint());
    // The two are equal just when they disagree: hidden though the command is visible, or the
    // reverse. isHidden() is the button's own flag, while its isVisible() would also be false in a
    // window that is not shown.
    if (isHidden() == m_command->isVisible())
        setVisible(m_command->isVisible());
    if (otherSize)
        updateGeometry();
    update();
}

void KToolButton::setButtonStyle(int style)
{
    if (style == m_style)
        return;
    m_style = style;
    updateGeometry();
    update();
}

void KToolButton::setBarColor(const QColor &color)
{
    if (color == m_bar)
        return;
    m_bar = color;
    update();
}

void KToolButton::setItemForm(KItemForm form)
{
    // Only the arrow survives a change of form. A small button with icon and arrow gets 1 | 4 = 5,
    // a large one 1 | 2 | 8 | 4 = 15; without an icon the small form shows text, or it would be
    // blank.
    const int arrow = m_style & ShowArrow;
    const bool iconless = icon().isNull();
    setIconSize(KQIVStyle::dpiScaledSize(form == KItemForm::Large ? QSize(32, 32) : QSize(16, 16)));
    const int style = form == KItemForm::Large ? ShowIcon | ShowText | TextUnderIcon
        : form == KItemForm::Medium || iconless ? ShowIcon | ShowText
                                                : ShowIcon;
    setButtonStyle(style | arrow);
}

QSize KToolButton::itemSize(KItemForm form) const
{
    const int arrow = m_style & ShowArrow;
    // Must choose as setItemForm() does, or a group would reckon with a size that the button does
    // not take.
    const int style = form == KItemForm::Large ? ShowIcon | ShowText | TextUnderIcon
        : form == KItemForm::Medium || icon().isNull() ? ShowIcon | ShowText
                                                       : ShowIcon;
    KStyleOptionToolButton option;
    initStyleOption(&option);
    initForm(&option, style | arrow, KQIVStyle::dpiScaledSize(form == KItemForm::Large ? QSize(32, 32) : QSize(16, 16)));
    option.rect = QRect();
    return KToolButtonLayout::of(option).size;
}

void KToolButton::initForm(KStyleOptionToolButton *option, int style, const QSize &iconSize) const
{
    option->iconSize = iconSize;
    // Bits count only when there is something to show: with ShowIcon | ShowText and an empty text,
    // the button is laid out as icon alone.
    const bool withText = (style & ShowText) && !text().isEmpty(), withIcon = (style & ShowIcon) && !icon().isNull();
    option->toolButtonStyle = withText && (style & TextUnderIcon) ? Qt::ToolButtonTextUnderIcon
        : withText && withIcon                                   ? Qt::ToolButtonTextBesideIcon
        : withText                                               ? Qt::ToolButtonTextOnly
                                                                 : Qt::ToolButtonIconOnly;
    option->arrow = style & ShowArrow ? KStyleOptionToolButton::MenuArrow : KStyleOptionToolButton::NoArrow;
}

void KToolButton::initStyleOption(KStyleOptionToolButton *option) const
{
    option->initFrom(this);
    option->font = font();
    option->icon = icon();
    option->text = text();
    option->bar = m_bar;
    option->subControls = QStyle::SC_ToolButton;
    initForm(option, m_style, iconSize());
    option->state.setFlag(QStyle::State_Sunken, isDown());
    option->state.setFlag(QStyle::State_On, isChecked());
    option->state.setFlag(QStyle::State_MouseOver, underMouse() && isEnabled());
    option->state.setFlag(QStyle::State_Enabled, isEnabled());
}

QSize KToolButton::sizeHint() const
{
    KStyleOptionToolButton option;
    initStyleOption(&option);
    // Emptied so that the size the button has now stays out of the size it asks for.
    option.rect = QRect();
    const QMargins margins = initCustomMargins();
    return KToolButtonLayout::of(option).size + QSize(margins.left() + margins.right(), margins.top() + margins.bottom());
}

QSize KToolButton::minimumSizeHint() const
{
    return sizeHint();
}

void KToolButton::paintEvent(QPaintEvent *)
{
    KStyleOptionToolButton option;
    initStyleOption(&option);
    QPainter painter(this);
    style()->drawComplexControl(QStyle::CC_ToolButton, &option, &painter, this);
}

void KToolButton::mousePressEvent(QMouseEvent *event)
{
    QAbstractButton::mousePressEvent(event);
    if (event->button() == Qt::LeftButton) {
        // Asked on every press, because a subclass may answer differently from time to time. With
        // auto-repeat on, QAbstractButton emits clicked again and again while the button is held.
        setAutoRepeat(checkMouseRepeat());
        Q_EMIT LButtonPressed();
    }
}

void KToolButton::mouseDoubleClickEvent(QMouseEvent *event)
{
    // The second press of a quick pair counts as a click of its own; to tools it says "stay on".
    m_isSecondClick = event->button() == Qt::LeftButton;
    // Calls the base class directly: the release then makes a second click, but LButtonPressed is
    // not emitted again.
    QAbstractButton::mousePressEvent(event);
}

void KToolButton::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        updateGeometry();
    QAbstractButton::changeEvent(event);
}

bool KToolButton::event(QEvent *event)
{
    if (event->type() == QEvent::ToolTip && m_command && KToolTip::showForCommand(m_command, this, static_cast<QHelpEvent *>(event)->globalPos()))
        return true;
    return QAbstractButton::event(event);
}

void KToolButton::handleLeftClick()
{
    runCommand();
}

void KToolButton::runCommand()
{
    if (!m_command)
        return;
    // Triggering can destroy the button or the command, for example by closing the window they
    // belong to. Members are therefore left alone afterwards, and self is tested before it is
    // used.
    const QPointer<KToolButton> self(this);
    const QPointer<KCommand> command(m_command);
    if (command->isEnabled()) {
        command->setEntrance(m_entrance);
        // Set before trigger(), so that the command can read it while it runs. The exchange clears
        // the mark: a double click gives false for its first click and true for its second, and
        // the next single click gives false again.
        command->setProperty("untilCancelled", std::exchange(m_isSecondClick, false));
        command->trigger();
    }
    // Sent for a disabled command as well, so that the request to close does not depend on whether
    // something ran.
    if (self) {
        KEvent close(ClosePopupEvent);
        sendPropagatedEvent(self, &close, false);
    }
}

KMenuButton::KMenuButton(QWidget *parent)
    : KToolButton(parent)
{
    // Moves must arrive without a pressed button too, or the arrow part could not light up under
    // the pointer.
    setMouseTracking(true);
    setButtonStyle(buttonStyle() | ShowArrow);
}

void KMenuButton::setDefaultCommand(KCommand *command)
{
    KToolButton::setDefaultCommand(command);
    // syncCommand() reads this again for list commands alone; for others the answer at this moment
    // stays until setTriggerAble() is called.
    if (command)
        setTriggerAble(command->isTriggerable());
}

void KMenuButton::syncCommand()
{
    KToolButton::syncCommand();
    const auto *list = qobject_cast<KListCommand *>(command());
    if (list) {
        setTriggerAble(list->isTriggerable());
        if (list->isArrowHidden())
            setButtonStyle(buttonStyle() & ~ShowArrow);
    }
}

void KMenuButton::setTriggerAble(bool on)
{
    if (on == m_triggerable)
        return;
    m_triggerable = on;
    updateGeometry();
    update();
}

void KMenuButton::initStyleOption(KStyleOptionToolButton *option) const
{
    KToolButton::initStyleOption(option);
    // The base class has to fill in the arrow first. A button whose arrow is hidden stays in one
    // piece, even when it is triggerable.
    if (m_triggerable && option->arrow != KStyleOptionToolButton::NoArrow)
        option->arrow = KStyleOptionToolButton::SplitArrow;
    option->overArrow = m_overArrow;
    option->arrowDown = m_open;
}

QRect KMenuButton::arrowPart() const
{
    // Keeps the button's present rectangle, unlike sizeHint(), because the result is compared with
    // positions of the mouse.
    KStyleOptionToolButton option;
    initStyleOption(&option);
    return KToolButtonLayout::of(option).arrowPart;
}

bool KMenuButton::event(QEvent *event)
{
    // No further move comes to clear this once the pointer is outside. The repaint follows from
    // WA_Hover.
    if (event->type() == QEvent::Leave)
        m_overArrow = false;
    return KToolButton::event(event);
}

void KMenuButton::mouseMoveEvent(QMouseEvent *event)
{
    const bool over = m_triggerable && arrowPart().contains(event->pos());
    if (over != m_overArrow) {
        m_overArrow = over;
        update();
    }
    KToolButton::mouseMoveEvent(event);
}

void KMenuButton::mousePressEvent(QMouseEvent *event)
{
    // Returning before the base class sees the press means that no clicked follows on release, so
    // the pop-up is not asked for twice. A press on the face of a split button goes on and becomes
    // an ordinary click.
    if (event->button() == Qt::LeftButton && (!m_triggerable || arrowPart().contains(event->pos()))) {
        // Menus open on the press, so that one drag chooses an entry.
        Q_EMIT LButtonPressed();
        popupChildWidget();
        return;
    }
    KToolButton::mousePressEvent(event);
}

void KMenuButton::keyPressEvent(QKeyEvent *event)
{
    // Taken before the base class, which uses the arrow keys to move between buttons. This also
    // opens the pop-up of a split button, where Space runs the command.
    if (event->key() == Qt::Key_Down || event->key() == Qt::Key_F4) {
        popupChildWidget();
        return;
    }
    KToolButton::keyPressEvent(event);
}

void KMenuButton::handleLeftClick()
{
    if (m_triggerable)
        runCommand();
    else
        popupChildWidget();
}

void KMenuButton::popupChildWidget()
{
    // While the pop-up is open further requests are ignored, whether they come from the mouse, the
    // keys or a caller.
    if (!command() || m_open || !isEnabled())
        return;
    m_open = true;
    // The pop-up may take the mouse before the release arrives, and the button would stay sunken.
    setDown(false);
    update();
    const QPointer<KMenuButton> self(this);
    // m_open stays true until this callback runs, and the button may have been destroyed by then,
    // hence the guarded pointer instead of this.
    openCommandPopup(command(), this, [self] {
        if (!self)
            return;
        self->m_open = false;
        self->m_overArrow = false;
        // The pointer left while the pop-up had the mouse: nobody told the button.
        self->setAttribute(Qt::WA_UnderMouse, self->rect().contains(self->mapFromGlobal(QCursor::pos())));
        self->update();
    });
}
