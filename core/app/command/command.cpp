/*
 * Keeps the state of commands, such as text, icon and whether they are enabled, apart from the
 * widgets that show them. Setters that alter something visible go through notifyChanged, which
 * emits changed() or, while a block object lives, saves it for later. In the other direction,
 * widgets lead to trigger(), where a filter can stop the action before onTriggered() and the
 * signal. Commands that got a widget through requestWidget() also stand in a shared list, which
 * the destructor keeps free of dead pointers.
 */
#include "core/app/command/command.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/command_widgets.h"
#include "core/app/ribbon/tool_button.h"
#include "core/app/style/icon_loader.h"
#include "core/app/style/skin.h"
#include "core/app/window/main_window.h"
#include "core/runtime/text_table.h"
#include "core/runtime/typing.h"

#include <QMetaProperty>
#include <QWidget>

namespace {

// Plain pointers that own nothing. A command joins with its first widget and stays until it is
// destroyed, even when its widgets are gone.
QVector<KCommand *> s_withWidgets;

/// Raised at each change of theme, so that commands load their icons again.
int skinGeneration()
{
    // The connection is made once, at the first call. Counting starts at 1, so that 0 in a command
    // can mean "not loaded yet".
    static int generation = [] {
        QObject::connect(KAppSkin::instance(), &KAppSkin::skinChanged, [] { ++generation; });
        return 1;
    }();
    return generation;
}

}

void KMultiControlBool::set(int type, bool value)
{
    Q_ASSERT(type >= 0 && type < Overall);
    // A set bit forbids. Forbidding type 2 sets 1 << 2 = 4, and allowing it clears that bit alone,
    // so one type can't lift the veto of another.
    m_vetoes = value ? m_vetoes & ~(1u << type) : m_vetoes | (1u << type);
}

KCommand::KCommand(QObject *host, QObject *parent)
    : QObject(parent)
    , m_host(host)
{
}

KCommand::~KCommand()
{
    s_withWidgets.removeOne(this);
}

KxMainWindow *KCommand::mainWindow() const
{
    // With this flag the host is taken as the window itself, without a search; a host of another
    // class gives null.
    if (testFlag(HostIsMainWindow))
        return qobject_cast<KxMainWindow *>(m_host.data());
    return KxApplication::findRelativeMainWindowX(m_host);
}

void KCommand::setCommandName(const QString &name)
{
    m_name = name;
    setProperty("id", name);
}

void KCommand::setText(const QString &text)
{
    if (text == m_text)
        return;
    m_text = text;
    notifyChanged();
}

QString KCommand::getDrawText() const
{
    return withoutAccessKey(m_text);
}

void KCommand::setDetail(const QString &detail)
{
    if (detail == m_detail)
        return;
    m_detail = detail;
    notifyChanged();
}

void KCommand::setCustomTip(const QString &key)
{
    m_customTip = key;
}

void KCommand::setCustomTip2(const QString &key)
{
    setCustomTip(key);
}

void KCommand::setShortHint(const QString &hint)
{
    m_shortHint = hint;
}

QIcon KCommand::icon() const
{
    // Loading waits until someone asks, and happens again after a change of theme. An icon that
    // was set directly has no name and stays as it is.
    if (!m_iconName.isEmpty() && m_iconSkin != skinGeneration()) {
        m_iconSkin = skinGeneration();
        m_icon = KIconLoader::instance()->load(
            m_iconName, m_iconGuessed ? KIconLoader::Missing::None : KIconLoader::Missing::Letter);
    }
    return m_icon;
}

void KCommand::setIcon(const QIcon &icon)
{
    // With a name left, icon() could load that one over the icon given here.
    m_iconName.clear();
    m_icon = icon;
    notifyChanged();
}

void KCommand::setIconName(const QString &name, bool guessed)
{
    if (name == m_iconName)
        return;
    m_iconName = name;
    m_iconGuessed = guessed;
    // No generation is 0, so the next call of icon() loads the new name.
    m_iconSkin = 0;
    m_icon = QIcon();
    notifyChanged();
}

void KCommand::setVisible(bool visible)
{
    if (visible == m_visible)
        return;
    m_visible = visible;
    notifyChanged();
}

void KCommand::setEnabled(int controlType, bool enabled)
{
    // What counts is the result of all types together: while two forbid, taking back one of them
    // changes nothing and isn't reported.
    const bool before = isEnabled();
    m_enabled.set(controlType, enabled);
    if (before != isEnabled())
        notifyChanged();
}

void KCommand::setCheckedHint(bool checked)
{
    if (checked == m_checked)
        return;
    m_checked = checked;
    notifyChanged();
}

void KCommand::setCheckable(bool checkable)
{
    if (checkable == m_isCheckable)
        return;
    m_isCheckable = checkable;
    notifyChanged();
}

void KCommand::notifyChanged()
{
    // However many changes come during a block, one signal follows when the last block ends.
    if (m_changeBlocks > 0)
        m_changePending = true;
    else
        Q_EMIT changed();
}

void KCommand::instantUpdate()
{
    if (canUpdate())
        update();
}

bool KCommand::canUpdate() const
{
    if (KApplication::isForceUpdateCommand())
        return true;
    const KxMainWindow *window = mainWindow();
    // Commands of windows in the background are left out, unless updates are forced.
    return window && window == KxApplication::currentMainWindow();
}

void KCommand::trigger()
{
    // Ending the typing, the filter and the action itself may each delete this command, so the
    // pointer is checked after every one of them before a member is touched.
    const QPointer<KCommand> self(this);
    endTyping();
    if (!self || triggerFilter() || !self)
        return;
    onTriggered();
    if (self)
        Q_EMIT triggered();
}

void KCommand::execute(IDataPump *, OLECMDEXECOPT)
{
    trigger();
}

KCommand *KCommand::clone(QObject *host, QObject *parent)
{
    // Without a factory name the class name has to be known to the factory; if it can't create the
    // command, the result is null.
    const QString name = m_factoryName.isEmpty() ? QString::fromLatin1(metaObject()->className()) : m_factoryName;
    KCommand *copy = KCommandFactory::createCommand(name, host, parent);
    if (copy)
        copyProperties(copy);
    return copy;
}

void KCommand::copyProperties(KCommand *target)
{
    // Setters called below would each report a change; the block makes one signal of them.
    const KCommandChangedBlockHelpObject block(target);
    target->m_name = m_name;
    target->m_iconName = m_iconName;
    target->m_iconGuessed = m_iconGuessed;
    target->m_icon = m_icon;
    // Taken along with the icon, so that the copy doesn't load it again under the same theme.
    target->m_iconSkin = m_iconSkin;
    target->m_iconSize = m_iconSize;
    target->m_flags = m_flags;
    target->m_enabled = m_enabled;
    target->m_visible = m_visible;
    target->m_checked = m_checked;
    target->m_isCheckable = m_isCheckable;
    // Declared properties carry what classes add: the binding to the core, widths, list names.
    for (int i = QObject::staticMetaObject.propertyCount(); i < metaObject()->propertyCount(); ++i) {
        const QMetaProperty property = metaObject()->property(i);
        if (property.isWritable())
            target->setProperty(property.name(), property.read(this));
    }
    for (const QByteArray &name : dynamicPropertyNames())
        target->setProperty(name.constData(), property(name.constData()));
    // Fields were written directly, without their setters, so the change must be reported here in
    // any case.
    target->notifyChanged();
}

QWidget *KCommand::requestWidget(QWidget *parent, int purpose)
{
    // Any purpose other than the first two gets the pocket widget.
    QWidget *widget = purpose == InlineWidget ? createInlineWidget(parent)
        : purpose == ExtendedWidget           ? createExtendedWidget(parent)
                                              : createPocketWidget(parent);
    attachWidget(widget);
    return widget;
}

QWidget *KCommand::createPocketWidget(QWidget *parent)
{
    auto *button = new KToolButton(parent);
    button->setDefaultCommand(this);
    return button;
}

void KCommand::attachWidget(QWidget *widget)
{
    if (!widget || m_widgets.contains(widget))
        return;
    // Widgets that were destroyed meanwhile leave null pointers, which are cleared out whenever a
    // new one comes.
    m_widgets.erase(std::remove(m_widgets.begin(), m_widgets.end(), nullptr), m_widgets.end());
    m_widgets.append(widget);
    if (!s_withWidgets.contains(this))
        s_withWidgets.append(this);
}

bool KCommand::hasVisibleWidget() const
{
    // A command that hid its widget must be asked again, or it would never come back.
    const auto isInSight = [](const QPointer<QWidget> &widget) {
        return widget && (widget->isVisible() || (widget->parentWidget() && widget->parentWidget()->isVisible()));
    };
    return std::any_of(m_widgets.begin(), m_widgets.end(), isInSight);
}

const QVector<KCommand *> &KCommand::withWidgets()
{
    return s_withWidgets;
}

KCommandChangedBlockHelpObject::KCommandChangedBlockHelpObject(KCommand *command)
    : m_command(command)
{
    if (m_command)
        ++m_command->m_changeBlocks;
}

KCommandChangedBlockHelpObject::~KCommandChangedBlockHelpObject()
{
    // The order matters: the count goes down even if nothing is pending. Of two nested blocks the
    // inner one goes from 2 to 1 and stays silent, the outer one reaches 0 and emits.
    if (!m_command || --m_command->m_changeBlocks > 0 || !m_command->m_changePending)
        return;
    // Cleared before the signal, so that a change made by a listener in a block of its own is
    // noted afresh.
    m_command->m_changePending = false;
    Q_EMIT m_command->changed();
}

KTriggerCommand::KTriggerCommand(QObject *host, QObject *parent)
    : KCommand(host, parent)
{
}

void KTriggerCommand::setMacroAction(const QString &macro)
{
    setProperty("macroAction", macro);
}

KComboBoxCommand::KComboBoxCommand(QObject *host, QObject *parent)
    : KCommand(host, parent)
{
}

void KComboBoxCommand::setItems(const QString &items)
{
    // Empty parts are dropped: "A;;B" gives two items, and indexes count without the gap.
    const QStringList list = items.split(QLatin1Char(';'), Qt::SkipEmptyParts);
    if (list == m_items)
        return;
    m_items = list;
    Q_EMIT notifyClear();
    Q_EMIT notifyAddItems(m_items);
    // Boxes begin with the first of them.
    if (!m_selected.isEmpty())
        setSelectedText(m_selected);
}

void KComboBoxCommand::setSelectedIndex(int index)
{
    m_index = index;
    // An index outside the list, such as -1, gives an empty text.
    m_selected = m_items.value(index);
    Q_EMIT notifySelectedChange(index);
}

void KComboBoxCommand::setSelectedText(const QString &text)
{
    m_selected = text;
    // A text that isn't in the list is kept all the same, with index -1.
    m_index = m_items.indexOf(text);
    Q_EMIT notifyEditLineChange(text);
}

bool KComboBoxCommand::isNeedUpdate() const
{
    bool editing = false;
    // The listener writes its answer through the pointer, so it must be connected directly and
    // answer before this returns. Without a listener nobody is editing, and the update goes ahead.
    Q_EMIT askEditing(&editing);
    return !editing;
}

QWidget *KComboBoxCommand::createPocketWidget(QWidget *parent)
{
    auto *box = new KCommandComboBox(this, parent);
    initComboBox(box);
    if (m_labelled)
        return new KLabelledControl(this, box, parent);
    return box;
}

void KComboBoxCommand::comboBoxTriggered(const QString &text)
{
    // Stored before the trigger, so that the action already sees the new choice.
    m_selected = text;
    m_index = m_items.indexOf(text);
    trigger();
}

KCheckBoxCommand::KCheckBoxCommand(QObject *host, QObject *parent)
    : KCommand(host, parent)
{
}

void KCheckBoxCommand::setCheckState(int state)
{
    if (state == m_state)
        return;
    // Both calls below may report a change; the block joins them. The second is still needed: from
    // state 1 to 2 the check mark stays, and setCheckedHint() says nothing.
    const KCommandChangedBlockHelpObject block(this);
    m_state = state;
    setCheckedHint(state != 0);
    notifyChanged();
}

QWidget *KCheckBoxCommand::createPocketWidget(QWidget *parent)
{
    return new KCommandCheckBox(this, parent);
}

KRadioButtonCommand::KRadioButtonCommand(QObject *host, QObject *parent)
    : KTriggerCommand(host, parent)
{
}

void KRadioButtonCommand::onTriggered()
{
    // The group is the list that is this command's parent; its other radio buttons lose their
    // mark, and commands of other kinds are left alone.
    if (const auto *list = qobject_cast<KAbstractListCommand *>(parent())) {
        for (int i = 0; i < list->count(); ++i) {
            if (auto *other = qobject_cast<KRadioButtonCommand *>(list->subCommand(i)))
                other->setCheckedHint(other == this);
        }
    }
    // Needed for a button outside a list; inside one it is already marked, and this does nothing.
    setCheckedHint(true);
}

KLiteLineEditorCommand::KLiteLineEditorCommand(QObject *host, QObject *parent)
    : KCommand(host, parent)
{
}

void KLiteLineEditorCommand::setValue(const QString &value)
{
    // A listener that writes the same value back ends here instead of causing another signal.
    if (value == m_value)
        return;
    m_value = value;
    notifyChanged();
}

QWidget *KLiteLineEditorCommand::createPocketWidget(QWidget *parent)
{
    return new KCommandLineEdit(this, parent);
}

KSeparatorCommand::KSeparatorCommand(QObject *host, QObject *parent)
    : KCommand(host, parent)
{
}

QWidget *KSeparatorCommand::createPocketWidget(QWidget *parent)
{
    return new KCommandSeparator(parent);
}

KStatusItemCommand::KStatusItemCommand(QObject *host, QObject *parent)
    : KTriggerCommand(host, parent)
{
}

void KStatusItemCommand::setMinimumWidth(int width)
{
    if (width == m_width)
        return;
    m_width = width;
    notifyChanged();
}

