/*
 * Ribbon controls that mirror a command. A constructor copies the command's state into the widget
 * and connects to its signals, so later changes arrive too; what the user does goes back to the
 * command, whose answer then decides what is shown. followCommand does the part these controls
 * share: names, enabled state and visibility. The combo box has the longest path, from a choice or
 * typed text through commit and take to the command. The separator has no command and only paints
 * a line.
 */
#include "core/app/command/command_widgets.h"

#include "core/app/command/command.h"
#include "core/app/popup/tool_tip.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/widgets/show_anew.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QHBoxLayout>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>

namespace {

// True only when a tip was shown; other events, and tooltip events without a command, go on to the
// caller's base class. The type is tested first, which makes the cast to QHelpEvent valid.
bool showTip(KCommand *command, QWidget *widget, QEvent *event)
{
    return event->type() == QEvent::ToolTip && command
        && KToolTip::showForCommand(command, widget, static_cast<QHelpEvent *>(event)->globalPos());
}

}

void followCommand(QWidget *widget, KCommand *command)
{
    widget->setObjectName(command->commandName());
    widget->setProperty("qtspyName", command->commandName());
    widget->setAccessibleName(command->getDrawText());
    // The toolkit calls a box like what is chosen in it.
    if (qobject_cast<QComboBox *>(widget))
        widget->setAccessibleDescription(command->getDrawText());
    const auto sync = [widget, command] {
        widget->setEnabled(command->isEnabled());
        // isHidden is the widget's own flag, while its isVisible is also false under a parent that
        // is not shown. Equal values here mean disagreement: hidden is true and the command's
        // visible is true, so the widget must be shown.
        if (widget->isHidden() == command->isVisible())
            widget->setVisible(command->isVisible());
    };
    // With the widget as context the connection ends when the widget is destroyed, so sync can't
    // run on a dead one.
    QObject::connect(command, &KCommand::changed, widget, sync);
    sync();
}

KCommandComboBox::KCommandComboBox(KComboBoxCommand *command, QWidget *parent)
    : KComboBox(parent)
    , m_command(command)
{
    setEditable(command->isEditable());
    setInsertPolicy(NoInsert);
    setMaxVisibleItems(command->maxVisibleItems());
    setFixedHeight(rowPx(24));
    setFixedWidth(px(command->lineEditWidth() > 0 ? command->lineEditWidth() + 20 : 96));
    addItems(command->itemList());
    // An entry that is taken gives the keys back to the document, where the next one would change what is selected.
    browseBeforeChoosing(this);
    if (isEditable()) {
        // An editable QComboBox gets a completer from Qt, which would add to the text while it is
        // typed.
        setCompleter(nullptr);
        // Qt would choose the entry that reads like the typed text once more.
        disconnect(lineEdit(), &QLineEdit::editingFinished, this, nullptr);
        setEditText(command->selectedText());
        connect(lineEdit(), &QLineEdit::returnPressed, this, [this] { commit(currentText()); });
    } else {
        setCurrentIndex(command->selectedIndex());
        setFocusPolicy(Qt::TabFocus); // the keys stay with the document that people work on
    }
    connect(command, &KComboBoxCommand::notifyClear, this, &QComboBox::clear);
    connect(command, &KComboBoxCommand::notifyAddItems, this, [this](const QStringList &items) { addItems(items); });
    connect(command, &KComboBoxCommand::notifySelectedChange, this, [this](int index) { setCurrentIndex(index); });
    connect(command, &KComboBoxCommand::notifyEditLineChange, this, [this](const QString &text) {
        // In a box that can't be edited, a text missing from the list gives index -1, which leaves
        // nothing selected.
        isEditable() ? showAnew(lineEdit(), [&] { setEditText(text); }) : setCurrentIndex(findText(text));
    });
    // Answers yes while a choice is running, the list is open or typed text is still pending. It
    // writes only true, so a yes from another listener is kept.
    connect(command, &KComboBoxCommand::askEditing, this, [this](bool *editing) {
        if (m_choosing || view()->isVisible() || (isEditable() && lineEdit()->hasFocus() && lineEdit()->isModified()))
            *editing = true;
    });
    // Qt sends activated for a choice by the user and not for setCurrentIndex, so the refreshes
    // above don't run the command again.
    connect(this, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { commit(itemText(index)); });
    followCommand(this, command);
}

void KCommandComboBox::commit(const QString &text)
{
    // Running the command may destroy this box, so self is tested before the keys are given back.
    const QPointer<KCommandComboBox> self(this);
    take(text);
    if (self)
        returnKeys(this);
}

void KCommandComboBox::take(const QString &text)
{
    if (!m_command)
        return;
    // Cleared before the command runs: if the focus is lost meanwhile, focusOutEvent finds nothing
    // modified and doesn't take the same text twice.
    if (isEditable())
        lineEdit()->setModified(false);
    // Spans both calls below, so that askEditing answers yes while they run.
    m_choosing = true;
    const QPointer<KCommandComboBox> self(this);
    // The next refresh finds out whether it became true, and shows what is.
    m_command->setSelectedText(text);
    m_command->comboBoxTriggered(text);
    if (self)
        m_choosing = false;
}

bool KCommandComboBox::event(QEvent *event)
{
    return showTip(m_command, this, event) || KComboBox::event(event);
}

void KCommandComboBox::keyPressEvent(QKeyEvent *event)
{
    // Escape puts the command's text back and clears the modified flag before the keys go, so a
    // focus loss that follows has nothing to take.
    if (event->key() == Qt::Key_Escape && isEditable() && m_command) {
        setEditText(m_command->selectedText());
        lineEdit()->setModified(false);
        returnKeys(this);
        return;
    }
    // Each step would be a choice, and take the keys away.
    if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
        return showPopup();
    KComboBox::keyPressEvent(event);
}

void KCommandComboBox::focusOutEvent(QFocusEvent *event)
{
    KComboBox::focusOutEvent(event);
    if (!isEditable() || !m_command || event->reason() == Qt::PopupFocusReason || !lineEdit()->isModified())
        return;
    // Tab and Backtab count as confirming: a typed 12 is taken. After a click elsewhere it is
    // taken only if the command sets takesLeftText. Opening the popup was sorted out above and
    // leaves the text pending.
    const bool goesOn = event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason;
    if (goesOn || m_command->property("takesLeftText").toBool())
        return take(currentText());
    // Half-typed text is dropped, as the value in the document is unchanged.
    lineEdit()->setModified(false);
    setEditText(m_command->selectedText());
}

KLabelledControl::KLabelledControl(KCommand *command, QWidget *control, QWidget *parent)
    : QWidget(parent)
    , m_command(command)
    , m_control(control)
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(px(3), 0, px(3), 0);
    layout->setSpacing(px(5));
    auto *label = new QLabel(command->getDrawText(), this);
    label->setObjectName(FieldLabel);
    label->setMinimumWidth(px(54));
    label->setBuddy(control);
    control->setParent(this);
    layout->addWidget(label);
    layout->addWidget(control);
    setFixedHeight(rowPx(24));
    // Applied to the whole row, so label and control are disabled and hidden together.
    followCommand(this, command);
}

bool KLabelledControl::event(QEvent *event)
{
    return showTip(m_command, this, event) || QWidget::event(event);
}

KCommandCheckBox::KCommandCheckBox(KCheckBoxCommand *command, QWidget *parent)
    : QCheckBox(parent)
    , m_command(command)
{
    setFixedHeight(rowPx(24));
    setFocusPolicy(Qt::TabFocus);
    const auto sync = [this, command] {
        setText(command->text());
        setTristate(command->checkState() == Qt::PartiallyChecked);
        // Clamped to Qt's range from Unchecked (0) to Checked (2): a state of 5 becomes 2, and -1
        // becomes 0.
        setCheckState(Qt::CheckState(qBound(0, command->checkState(), 2)));
    };
    connect(command, &KCommand::changed, this, sync);
    sync();
    followCommand(this, command);
}

bool KCommandCheckBox::event(QEvent *event)
{
    return showTip(m_command, this, event) || QCheckBox::event(event);
}

// Replaces Qt's own toggling. The command's state is flipped instead, 0 to Checked and 1 or 2 to
// Unchecked, and the box follows through sync when the command reports a change.
void KCommandCheckBox::nextCheckState()
{
    // The box shows what the command answers after the run.
    if (!m_command)
        return;
    m_command->setCheckState(m_command->checkState() ? Qt::Unchecked : Qt::Checked);
    m_command->trigger();
}

KCommandRadioButton::KCommandRadioButton(KCommand *command, QWidget *parent)
    : QRadioButton(parent)
    , m_command(command)
{
    setFixedHeight(rowPx(24));
    setAutoExclusive(false); // none holds while several things differ
    const auto sync = [this, command] {
        setText(command->text());
        setChecked(command->checkedHint());
    };
    connect(command, &KCommand::changed, this, sync);
    sync();
    followCommand(this, command);
}

bool KCommandRadioButton::event(QEvent *event)
{
    return showTip(m_command, this, event) || QRadioButton::event(event);
}

// The base version is not called, so a click doesn't check the button; checkedHint does, through
// sync.
void KCommandRadioButton::nextCheckState()
{
    if (m_command)
        m_command->trigger();
}

KCommandLineEdit::KCommandLineEdit(KLiteLineEditorCommand *command, QWidget *parent)
    : QLineEdit(parent)
{
    setFixedHeight(rowPx(24));
    setText(command->value());
    setPlaceholderText(command->shortHint());
    // Text that the user has changed but not committed survives a refresh. Equal text is not set
    // again, as setText would move the cursor.
    connect(command, &KCommand::changed, this, [this, command] {
        if (!isModified() && text() != command->value())
            setText(command->value());
    });
    const auto commit = [this, command] {
        if (!isModified())
            return;
        // Cleared first, so a second editingFinished, such as Return followed by a loss of focus,
        // runs nothing.
        setModified(false);
        command->setValue(text());
        command->trigger();
    };
    // The command is the context here and this widget the sender, so the connection ends with
    // whichever goes first.
    connect(this, &QLineEdit::editingFinished, command, commit);
    if (command->doTriggerWhenTextChanged())
        connect(this, &QLineEdit::textEdited, command, commit);
    followCommand(this, command);
}

KCommandSeparator::KCommandSeparator(QWidget *parent)
    : QWidget(parent)
{
    setFixedSize(px(9), px(18));
}

void KCommandSeparator::paintEvent(QPaintEvent *)
{
    // Integer division centres the line: at a width of 9 it stands at x = 4, with four pixels on
    // both sides.
    QPainter(this).fillRect(QRect(width() / 2, px(2), 1, height() - px(4)), KAppSkin::instance()->colors().line);
}
