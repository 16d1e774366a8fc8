/*
 * Turns a description document into a tree of commands with an index by name. load goes through
 * the sections below the root; parseCommand makes a command with create, fills it with
 * setAttributes and descends through parseChildren, which calls parseCommand again. A use element
 * only reserves an entry, and resolveUses fills it when the outermost call ends, so references may
 * point forward. m_depth tells which call is the outermost. Except for a main document that can't
 * be read, problems are collected as faults and reading goes on.
 */
#include "core/app/command/commands.h"

#include "core/app/command/command_factory.h"
#include "core/app/command/description.h"
#include "core/app/gallery/gallery_command.h"
#include "core/layer/command_ids.h"
#include "core/runtime/product.h"

#include <QCoreApplication>

namespace {

// One row per tag. A split with a zavCmd becomes a KxListCommand, one without it a KListCommand.
struct DefaultClass {
    const char *element, *bound, *plain;
};

// The class of an element that names none: bound to a core command by its zavCmd, or plain.
constexpr DefaultClass DefaultClasses[] = {
    { "button", "KxLegacyTriggerCommand", "KTriggerCommand" },
    { "check", "KxCheckBoxCommand", "KCheckBoxCommand" },
    { "radio", "KxLegacyTriggerCommand", "KRadioButtonCommand" },
    { "menu", "KxListCommand", "KxListCommand" },
    { "split", "KxListCommand", "KListCommand" },
    { "gallery", "KxGalleryCommand", "KGalleryCommand" },
    { "combo", "KxComboBoxCommand", "KComboBoxCommand" },
    { "edit", "KxLiteLineEditorCommand", "KLiteLineEditorCommand" },
    { "spin", "KxSpinboxCommand", "KxSpinboxCommand" },
    { "tab", "KRbTabCommand", "KRbTabCommand" },
    { "ctab", "KxContextCategory", "KxContextCategory" },
    { "group", "KListCommand", "KListCommand" },
    { "label", "KStatusItemCommand", "KStatusItemCommand" },
    { "status", "KStatusItemCommand", "KStatusItemCommand" },
    { "sepitem", "KSeparatorCommand", "KSeparatorCommand" },
};

// Tags that leave a mark in the surrounding list and produce no command.
struct MarkElement {
    const char *element;
    KAbstractListCommand::Mark mark;
};
constexpr MarkElement MarkElements[] = {
    { "sep", KAbstractListCommand::Separator },
    { "newline", KAbstractListCommand::NewLine },
    { "title", KAbstractListCommand::Title },
};

QString translated(const QString &text)
{
    // The source text is itself the key, so a text without a translation comes back unchanged.
    return text.isEmpty() ? text : QCoreApplication::translate("vynostrel", text.toUtf8().constData());
}

/// The core command behind an element. Plain buttons are called like theirs; menus only happen to be.
QString commandOf(const QDomElement &element)
{
    const QString tag = element.tagName(), id = element.attribute(QStringLiteral("id"));
    // An explicit zavCmd wins for every tag. The id stands in for it only on a button or check
    // that names no class and whose id commandInfo knows; a menu with the same id gets an empty
    // result.
    const bool follows = (tag == QLatin1String("button") || tag == QLatin1String("check")) && !element.hasAttribute(QStringLiteral("class"))
        && commandInfo(id.toLatin1().constData());
    return element.attribute(QStringLiteral("zavCmd"), follows ? id : QString());
}

// "!name" asks for the opposite.
bool featureIsOn(const QString &feature)
{
    if (feature.isEmpty())
        return true;
    const bool negated = feature.startsWith(QLatin1Char('!'));
    // For "!x" with x supported this compares true with true and gives false; with x unsupported
    // it gives true.
    return zrt::product::isSupported(negated ? feature.mid(1) : feature) != negated;
}

}

KCommands::KCommands(QObject *host)
    : QObject(host)
    , m_host(host)
{
}

KCommands::~KCommands() = default;

void KCommands::fault(const QString &text)
{
    m_faults.append(text);
    qWarning("Description: %s", qUtf8Printable(text));
}

bool KCommands::load(const QString &path)
{
    const QDomElement root = loadDescription(path, &m_faults).documentElement();
    if (root.isNull()) {
        fault(QStringLiteral("%1 can't be read").arg(path));
        return false;
    }
    // Held above zero for the whole file, so that no parseCommand below resolves uses before the
    // later sections are read.
    ++m_depth;
    for (QDomElement part = root.firstChildElement(); !part.isNull(); part = part.nextSiblingElement()) {
        // A reference into the hash, so the assignment below stores the new list. A section tag
        // that appears again, in this file or a later load, adds to the same list.
        KListCommand *&list = m_sections[part.tagName()];
        if (!list) {
            list = new KListCommand(m_host, this);
            list->setCommandName(part.tagName());
        }
        parseChildren(list, part, KCommandParserContext(this, list));
    }
    --m_depth;
    resolveUses();
    return true;
}

void KCommands::addCommand(KCommand *command, const QString &name)
{
    if (!command)
        return;
    if (!command->parent())
        command->setParent(this);
    // The first command keeps the name. A second one is reported and can't be found by it, yet it
    // still carries the name and is listed in m_all.
    if (m_byName.contains(name) && m_byName.value(name) != command)
        fault(QStringLiteral("two commands are called %1").arg(name));
    else
        m_byName.insert(name, command);
    if (command->commandName() != name)
        command->setCommandName(name);
    // parseCommand has just appended its command, so testing the last entry first spares it a
    // search through the whole list.
    if (m_all.isEmpty() || (m_all.last() != command && !m_all.contains(command)))
        m_all.append(command);
    // Keeps dangling pointers out of both containers. The name is removed only if it still belongs
    // to this command, since a second one of the same name must not remove the first. The pointer
    // is compared and not followed, as the object is already being destroyed.
    connect(command, &QObject::destroyed, this, [this, name, command] {
        m_all.removeOne(command);
        if (m_byName.value(name) == command)
            m_byName.remove(name);
    });
}

// Looks at direct entries only, context menus before float bars, so a name in both gives the
// context menu. A match that is no KListCommand ends the search with null.
KListCommand *KCommands::menu(const QString &name) const
{
    for (const char *section : { "contextMenus", "floatBars" }) {
        const KListCommand *list = m_sections.value(QLatin1String(section));
        for (int i = 0; list && i < list->count(); ++i) {
            if (list->subCommand(i)->commandName() == name)
                return qobject_cast<KListCommand *>(list->subCommand(i));
        }
    }
    return nullptr;
}

KCommand *KCommands::create(const KDomElement &element, QObject *parent)
{
    const QString tag = element.tagName();
    const auto *row = std::find_if(std::begin(DefaultClasses), std::end(DefaultClasses), [&](const DefaultClass &c) { return tag == QLatin1String(c.element); });
    if (row == std::end(DefaultClasses)) {
        fault(QStringLiteral("line %1: nobody knows the element <%2>").arg(element.lineNumber()).arg(tag));
        return nullptr;
    }
    const QString wanted = element.attribute(QStringLiteral("class"));
    // The class named by the element is tried first. When that gives no command, the default for
    // the tag is used, so an unknown class costs a fault but not the entry.
    if (KCommand *command = KCommandFactory::createCommand(wanted, m_host, parent))
        return command;
    if (!wanted.isEmpty() && !KCommandFactory::contains(wanted))
        fault(QStringLiteral("line %1: nobody knows the class %2").arg(element.lineNumber()).arg(wanted));
    const char *name = commandOf(element).isEmpty() ? row->plain : row->bound;
    return KCommandFactory::createCommand(QLatin1String(name), m_host, parent);
}

void KCommands::setAttributes(KCommand *command, const KDomElement &element)
{
    const QDomNamedNodeMap attributes = element.attributes();
    // Read as hexadecimal: "10" sets 16. Text that is no number gives 0.
    if (attributes.contains(QStringLiteral("cmdFlags")))
        command->setFlag(element.attribute(QStringLiteral("cmdFlags")).toUInt(nullptr, 16));
    const QString legacy = commandOf(element);
    // What the core command supplies comes first, so that a text attribute can replace it in the
    // loop below. Its keys are set only if the command was found by id and not by an explicit
    // zavCmd.
    if (const CommandInfo *info = commandInfo(legacy.toLatin1().constData())) {
        command->setText(translated(QLatin1String(info->text)));
        if (info->keys && !element.hasAttribute(QStringLiteral("zavCmd")))
            command->setProperty("shortcut", QLatin1String(info->keys));
    }
    if (!legacy.isEmpty()) {
        command->setProperty("zavCmd", legacy);
        // The property is read back after writing; a different value means that the name was not
        // accepted.
        if (command->property("zavCmd").toString() != legacy)
            fault(QStringLiteral("line %1: no core command is called %2").arg(element.lineNumber()).arg(legacy));
    }
    if (attributes.contains(QStringLiteral("icon")))
        command->setIconName(element.attribute(QStringLiteral("icon")));
    else if (!legacy.isEmpty())
        command->setIconName(legacy, true);
    if (element.tagName() == QLatin1String("split")) {
        if (auto *list = qobject_cast<KListCommand *>(command))
            list->setTriggerEnabled(true);
    }

    // Attributes without a meaning of their own here become properties under their own name. A
    // declared property converts the string, so "12" arrives in an int property as 12; other names
    // become dynamic properties. Those excluded by name are handled above, in create or in
    // parseCommand.
    for (int i = 0; i < attributes.count(); ++i) {
        const QDomAttr attribute = attributes.item(i).toAttr();
        const QString name = attribute.name(), value = attribute.value();
        if (name == QLatin1String("text"))
            command->setText(translated(value));
        else if (name == QLatin1String("detail"))
            command->setDetail(translated(value));
        else if (name == QLatin1String("tip"))
            command->setCustomTip(value);
        else if (name != QLatin1String("id") && name != QLatin1String("class") && name != QLatin1String("zavCmd") && name != QLatin1String("icon")
            && name != QLatin1String("feature") && name != QLatin1String("cmdFlags") && name != QLatin1String("local"))
            command->setProperty(name.toLatin1().constData(), value);
    }
}

KCommand *KCommands::parseCommand(const KDomElement &element, const KCommandParserContext &context)
{
    // A feature that is off skips the element with everything below it, without a fault.
    if (!featureIsOn(element.attribute(QStringLiteral("feature"))))
        return nullptr;
    const QString tag = element.tagName();
    for (const MarkElement &mark : MarkElements) {
        if (tag != QLatin1String(mark.element))
            continue;
        if (context.list)
            context.list->addMark(mark.mark, translated(element.attribute(QStringLiteral("text"))));
        return nullptr;
    }
    if (tag == QLatin1String("use")) {
        // The command may come later in the file: its place is kept free.
        if (context.list) {
            context.list->addMark(KAbstractListCommand::NoMark);
            // Taken after the placeholder was added, so it is the index of that entry: 3 when the
            // list now holds four.
            m_pending.append({ context.list, context.list->entries().size() - 1, element.attribute(QStringLiteral("ref")) });
        }
        return nullptr;
    }

    ++m_depth;
    // The surrounding list owns the command; without a list this object does.
    QObject *parent = context.list ? static_cast<QObject *>(context.list) : this;
    KCommand *command = create(element, parent);
    if (command) {
        const KCommandChangedBlockHelpObject block(command);
        m_all.append(command);
        const QString id = element.attribute(QStringLiteral("id"));
        command->setCommandName(id);
        setAttributes(command, element);
        if (!id.isEmpty() && !element.hasAttribute(QStringLiteral("local")))
            addCommand(command, id);
        else
            connect(command, &QObject::destroyed, this, [this, command] { m_all.removeOne(command); });
        parseChildren(command, element, context);
        if (context.list) {
            context.list->addSubCommand(command);
            if (element.attribute(QStringLiteral("align")) == QLatin1String("right"))
                command->setProperty("align", QStringLiteral("right"));
        }
    }
    // Reaches zero only for a fragment parsed on its own. During load the count starts at 1, a
    // group makes it 2 and a button inside 3, and it falls back to 1.
    if (--m_depth == 0)
        resolveUses();
    return command;
}

// Children go into this command and not into the caller's list, as a new context is made from it.
// A gitem becomes a static item of a gallery, not a command. A child that the command can't hold
// is reported and skipped with all below it.
void KCommands::parseChildren(KCommand *command, const KDomElement &element, const KCommandParserContext &context)
{
    auto *list = qobject_cast<KAbstractListCommand *>(command);
    auto *gallery = qobject_cast<KGalleryCommand *>(command);
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (child.tagName() == QLatin1String("gitem")) {
            const auto value = [&](const char *name) { return child.attribute(QLatin1String(name)); };
            if (gallery)
                gallery->addStaticItem({ value("index"), translated(value("text")), value("icon"), value("value") });
            else
                fault(QStringLiteral("line %1: a gitem outside a gallery").arg(child.lineNumber()));
            continue;
        }
        if (list)
            parseCommand(child, KCommandParserContext(context.commands, list));
        else
            fault(QStringLiteral("line %1: %2 can't hold entries").arg(child.lineNumber()).arg(command->commandName()));
    }
}

void KCommands::resolveUses()
{
    // The pending uses are moved out first, so each is tried once and an unknown name is not tried
    // again. A list destroyed in the meantime reads as null and its entry is dropped.
    for (const PendingUse &use : std::exchange(m_pending, {})) {
        KCommand *command = findCommand(use.name);
        if (!command)
            fault(QStringLiteral("nothing is called %1").arg(use.name));
        else if (use.list)
            use.list->fillEntry(use.entry, command);
    }
}
