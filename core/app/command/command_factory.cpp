/*
 * Maps class names to the items that make commands of those classes; registrations add and remove
 * entries, and createCommand looks them up.
 */
#include "core/app/command/command_factory.h"

namespace {

QHash<QString, KCommandFactoryItemBase *> &items()
{
    // Made by the first registration, so it outlives every registering object.
    static QHash<QString, KCommandFactoryItemBase *> map;
    return map;
}

}

void KCommandFactory::registerCommand(KCommandFactoryItemBase *item)
{
    Q_ASSERT_X(!items().contains(item->name()), "registerCommand", qUtf8Printable(item->name()));
    items().insert(item->name(), item);
}

void KCommandFactory::unregisterCommand(KCommandFactoryItemBase *item)
{
    // Where asserts are off, a later item of the same name replaces the earlier one; the end of
    // the earlier one must not remove its successor.
    if (items().value(item->name()) == item)
        items().remove(item->name());
}

KCommand *KCommandFactory::createCommand(const QString &name, QObject *host, QObject *parent)
{
    KCommandFactoryItemBase *item = items().value(name);
    KCommand *command = item ? item->create(host, parent) : nullptr;
    if (command)
        command->setFactoryName(name);
    return command;
}

bool KCommandFactory::contains(const QString &name)
{
    return items().contains(name);
}
