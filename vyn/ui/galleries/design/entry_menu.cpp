/*
 * Builds a context menu for one entry of a gallery from a list of texts and command names, and
 * attaches it to the entry.
 */
#include "vyn/ui/galleries/design/entry_menu.h"

#include "core/app/application/application.h"
#include "core/app/command/legacy_command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/window/main_window.h"

#include <QCoreApplication>

KListCommand *addEntryMenu(KGalleryModelAbstractItem *entry, int number, std::initializer_list<EntryCommand> commands)
{
    QObject *window = KxApplication::findRelativeMainWindowX(entry->model());
    auto *menu = new KListCommand(window, entry);
    for (const EntryCommand &one : commands) {
        auto *command = new KxIndexedLegacyTriggerCommand(window, menu, QString::fromLatin1(one.command));
        command->setText(QCoreApplication::translate("GalleryEntry", one.text));
        // Each command in the menu gets the same number, which tells it the entry that it is for.
        command->setTriggeringIndex(number);
        menu->addSubCommand(command);
    }
    entry->setContextMenuCommand(menu);
    return menu;
}
