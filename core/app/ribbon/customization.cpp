/*
 * Reads from an XML file what people changed in the ribbon, the quick access bar and the keys,
 * writes it back, and lays it over the commands of a window. load() gives a plain value; applyTo()
 * rebuilds the sections of a KCommands by it, and for a window then renews the header bar and the
 * keys. What the program brought is kept in dynamic properties on the commands, so a later
 * application starts from there and not from the result of the last. openMenu() runs the round:
 * load, change one name, save, apply to the main windows.
 */
#include "core/app/ribbon/customization.h"

#include "core/app/command/command_factory.h"
#include "core/app/command/commands.h"
#include "core/app/command/tab_command.h"
#include "core/app/popup/show_menu.h"
#include "core/app/ribbon/ribbon.h"
#include "core/app/window/main_window.h"
#include "core/app/window/shortcuts.h"
#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/runtime/dirs.h"
#include "core/runtime/log.h"

#include <QApplication>
#include <QDir>
#include <QDomDocument>
#include <QMenu>
#include <QXmlStreamWriter>

#include <algorithm>

static const QString Macro = QStringLiteral("macro:");
// Dynamic properties: the first holds the program's own names on the quick access section, the
// second a command's keys from before any change, the third marks tabs made by applyTo().
static const char Standard[] = "standardEntries", StandardKeys[] = "standardShortcut", Own[] = "ownTab";

// Empty when the folder can't be told: load() then fails to open the file and keeps the defaults,
// and save() returns false.
static QString filePath()
{
    WCHAR folder[4096];
    return FAILED(_zav_GetUserDirInfo(UserDirData, 0, folder, int(std::size(folder)))) ? QString() : QDir(toQString(folder)).filePath(QStringLiteral("ribbon.zui"));
}

static QStringList refs(const QDomElement &list)
{
    QStringList names;
    for (QDomElement use = list.firstChildElement(QStringLiteral("use")); !use.isNull(); use = use.nextSiblingElement(QStringLiteral("use")))
        names += use.attribute(QStringLiteral("ref"));
    return names;
}

template <class Visit> static void eachChild(const QDomElement &parent, const QString &tag, Visit visit)
{
    for (QDomElement child = parent.firstChildElement(tag); !child.isNull(); child = child.nextSiblingElement(tag))
        visit(child);
}

RibbonCustomization RibbonCustomization::load()
{
    RibbonCustomization wishes;
    QFile file(filePath());
    QDomDocument document;
    QString fault;
    if (!file.open(QIODevice::ReadOnly))
        return wishes;
    if (!document.setContent(&file, &fault)) {
        KxLogger::writeWarning(QStringLiteral("ribbon"), QStringLiteral("%1 is ignored: %2").arg(file.fileName(), fault));
        return wishes;
    }
    const QDomElement quick = document.documentElement().firstChildElement(QStringLiteral("quickAccess"));
    const QDomElement ribbon = document.documentElement().firstChildElement(QStringLiteral("ribbon"));
    // The element counts even without entries: then people want an empty bar. Without the element
    // the bar is the program's.
    wishes.hasQuickAccess = !quick.isNull();
    wishes.quickAccess = refs(quick);
    wishes.hiddenTabs = ribbon.attribute(QStringLiteral("hidden")).split(QLatin1Char(' '), Qt::SkipEmptyParts);
    eachChild(ribbon, QStringLiteral("tab"), [&](const QDomElement &element) {
        Tab tab { element.attribute(QStringLiteral("text")), {} };
        eachChild(element, QStringLiteral("group"), [&](const QDomElement &group) { tab.groups.append({ group.attribute(QStringLiteral("text")), refs(group) }); });
        wishes.tabs.append(tab);
    });
    // Of two entries for one command the later wins. Empty keys are kept, since they mean that the
    // command shall have none.
    eachChild(document.documentElement().firstChildElement(QStringLiteral("shortcuts")), QStringLiteral("use"),
        [&](const QDomElement &use) { wishes.shortcuts.insert(use.attribute(QStringLiteral("ref")), use.attribute(QStringLiteral("keys"))); });
    return wishes;
}

// The document is written into memory first and goes to the file in one call. False when the
// folder is unknown or the file can't be written.
bool RibbonCustomization::save() const
{
    const QString path = filePath();
    QDir().mkpath(QFileInfo(path).path());
    QByteArray text;
    QXmlStreamWriter xml(&text);
    xml.setAutoFormatting(true);
    const auto write = [&](const QStringList &names) {
        for (const QString &name : names) {
            xml.writeEmptyElement(QStringLiteral("use"));
            xml.writeAttribute(QStringLiteral("ref"), name);
        }
    };
    const auto begin = [&](const char *tag, const char *attribute, const QString &value) {
        xml.writeStartElement(QLatin1String(tag));
        xml.writeAttribute(QLatin1String(attribute), value);
    };
    xml.writeStartDocument();
    begin("zui", "version", QStringLiteral("1"));
    // load() takes the mere presence of this element as an own bar, so it's left out when the bar
    // is the program's.
    if (hasQuickAccess) {
        xml.writeStartElement(QStringLiteral("quickAccess"));
        write(quickAccess);
        xml.writeEndElement();
    }
    begin("ribbon", "hidden", hiddenTabs.join(QLatin1Char(' ')));
    for (const Tab &tab : tabs) {
        begin("tab", "text", tab.text);
        for (const Group &group : tab.groups) {
            begin("group", "text", group.text);
            write(group.commands);
            xml.writeEndElement();
        }
        xml.writeEndElement();
    }
    xml.writeEndElement();
    xml.writeStartElement(QStringLiteral("shortcuts"));
    for (auto entry = shortcuts.begin(); entry != shortcuts.end(); ++entry) {
        xml.writeEmptyElement(QStringLiteral("use"));
        xml.writeAttribute(QStringLiteral("ref"), entry.key());
        xml.writeAttribute(QStringLiteral("keys"), entry.value());
    }
    xml.writeEndDocument();
    return !path.isEmpty() && SUCCEEDED(writeWholeFile(path, text));
}

// A macro has no command until somebody asks for it. For "macro:Tidy" a button with the text and
// action "Tidy" is made and added under the full name, so that a later search meets it and makes
// no second one. Null for other unknown names, or when the factory makes no button.
KCommand *RibbonCustomization::find(KCommands *commands, const QString &name)
{
    KCommand *known = commands->findCommand(name);
    if (known || !name.startsWith(Macro))
        return known;
    KCommand *button = KCommandFactory::createCommand(QStringLiteral("KxMacroActionButtonCommand"), commands->host(), commands);
    if (!button)
        return nullptr;
    const QString macro = name.mid(Macro.size());
    button->setText(macro);
    button->setIconName(QStringLiteral("Macros"));
    button->setProperty("action", macro);
    commands->addCommand(button, name);
    return button;
}

// Until applyTo() has run, the section itself holds the program's bar; afterwards the list noted
// on it does. applyTo() must therefore call this before it empties the section.
QStringList RibbonCustomization::standardQuickAccess(const KCommands *commands)
{
    const KListCommand *quick = commands->section(QStringLiteral("quickAccess"));
    if (!quick)
        return {};
    if (quick->property(Standard).isValid())
        return quick->property(Standard).toStringList();
    QStringList names;
    for (int i = 0; i < quick->count(); ++i)
        names += quick->subCommand(i)->commandName();
    return names;
}

QString RibbonCustomization::standardShortcut(const KCommand *command)
{
    // isValid() and not emptiness decides: a command that came without keys has an empty text
    // noted here, and its present keys may come from people.
    const QVariant standard = command->property(StandardKeys);
    return (standard.isValid() ? standard : command->property("shortcut")).toString();
}

/// Keys that people gave to one command leave the one that had them.
static void applyShortcuts(const QMap<QString, QString> &wishes, KCommands *commands)
{
    const QStringList taken = wishes.values();
    for (KCommand *command : commands->all()) {
        const QString standard = RibbonCustomization::standardShortcut(command);
        QString keys = wishes.value(command->commandName());
        // Asks for the entry and not for its text, as an empty wish means no keys at all.
        if (!wishes.contains(command->commandName())) {
            // A command without a wish keeps those of its keys that no wish names. With
            // "Ctrl+C;Ctrl+Ins" from the program and "Ctrl+C" given to another command, "Ctrl+Ins"
            // is left.
            QStringList left = standard.split(QLatin1Char(';'), Qt::SkipEmptyParts);
            left.erase(std::remove_if(left.begin(), left.end(), [&](const QString &one) { return taken.contains(one.trimmed()); }), left.end());
            keys = left.join(QLatin1Char(';'));
        }
        if (keys == command->property("shortcut").toString())
            continue;
        command->setProperty(StandardKeys, standard);
        command->setProperty("shortcut", keys);
    }
}

void RibbonCustomization::applyTo(KCommands *commands) const
{
    applyShortcuts(shortcuts, commands);
    if (KListCommand *quick = commands->section(QStringLiteral("quickAccess"))) {
        const QStringList standard = standardQuickAccess(commands);
        quick->setProperty(Standard, standard);
        quick->clearSubCommands();
        for (const QString &name : hasQuickAccess ? quickAccess : standard) {
            if (KCommand *command = find(commands, name))
                quick->addSubCommand(command);
        }
    }
    KListCommand *ribbon = commands->section(QStringLiteral("ribbon"));
    if (!ribbon)
        return;
    // Backwards, because a removal moves the tabs behind it forward. Own tabs of an earlier call
    // go, else each call would add them once more.
    for (int i = ribbon->count() - 1; i >= 0; --i) {
        auto *tab = qobject_cast<KRbTabCommand *>(ribbon->subCommand(i));
        if (tab && tab->property(Own).toBool()) {
            ribbon->removeSubCommand(i, true);
        } else if (tab && tab->isOrdinary()) {
            tab->setWanted(!hiddenTabs.contains(tab->commandName()));
            if (!qobject_cast<KContextCategoryCommand *>(tab))
                tab->setVisible(tab->isWanted());
        }
    }
    for (const Tab &wish : tabs) {
        auto *tab = new KRbTabCommand(commands->host(), ribbon);
        tab->setText(wish.text);
        tab->setProperty(Own, true);
        for (const Group &entry : wish.groups) {
            auto *group = new KListCommand(commands->host(), tab);
            group->setText(entry.text);
            for (const QString &name : entry.commands) {
                if (KCommand *command = find(commands, name))
                    group->addSubCommand(command);
            }
            tab->addSubCommand(group);
        }
        ribbon->addSubCommand(tab);
    }
}

void RibbonCustomization::applyTo(KMainWindow *window) const
{
    if (!window->commands())
        return;
    // The sections come first, since the header bar and the keys are then set up from them.
    applyTo(window->commands());
    window->headerBar()->setCommands(window->commands());
    window->shortcuts()->rebind();
}

void RibbonCustomization::applyToAllWindows() const
{
    // A new ribbon takes the menus of the old one along, and they are windows, too.
    QVector<KMainWindow *> windows;
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (auto *main = qobject_cast<KMainWindow *>(window))
            windows.append(main);
    }
    for (KMainWindow *window : windows)
        applyTo(window);
}

void RibbonCustomization::openMenu(KMainWindow *window, const KCommand *command, const QPoint &position)
{
    const auto words = [](const char *text) { return QCoreApplication::translate("RibbonCustomization", text); };
    const QString name = command ? command->commandName() : QString();
    RibbonCustomization wishes = load();
    // Without an own bar the change starts from the program's list: "Save, Undo" and an added
    // "Print" give these three, not "Print" alone.
    if (!wishes.hasQuickAccess)
        wishes.quickAccess = standardQuickAccess(window->commands());
    const bool isThere = wishes.quickAccess.contains(name);
    // A null command has an empty name, and that test stands first, so the icon is asked only of a
    // real command.
    const bool canAdd = !name.isEmpty() && window->commands()->findCommand(name) && !command->icon().isNull();

    auto *menu = new QMenu(window);
    QAction *change = canAdd || isThere ? menu->addAction(isThere ? words("Remove from Quick Access Toolbar") : words("Add to Quick Access Toolbar")) : nullptr;
    KCommand *customize = window->commands()->findCommand(QStringLiteral("CustomizeQuickAccess"));
    QAction *all = customize ? menu->addAction(words("Customize Quick Access Toolbar...")) : nullptr;
    menu->addSeparator();
    QAction *fold = menu->addAction(words("Collapse the Ribbon"));
    fold->setCheckable(true);
    fold->setChecked(window->headerBar()->subTabBar()->status() != KRbSubTabBar::Open);
    // The wishes are copied into the handler, which is mutable to change that copy. An entry that
    // wasn't offered is null and never equals the chosen action.
    QObject::connect(menu, &QMenu::triggered, window, [=](const QAction *chosen) mutable {
        if (chosen == change) {
            if (isThere)
                wishes.quickAccess.removeAll(name);
            else
                wishes.quickAccess.append(name);
            // If the bar is the program's again, it's no longer saved as an own one.
            wishes.hasQuickAccess = wishes.quickAccess != standardQuickAccess(window->commands());
            // Without a written file nothing is applied, so that the windows and the file agree.
            if (wishes.save())
                wishes.applyToAllWindows();
        } else if (chosen == all) {
            customize->trigger();
        } else if (chosen == fold) {
            window->headerBar()->toggleFolded();
        }
    });
    showMenu(menu, position);
}
