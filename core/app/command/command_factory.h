#pragma once
// Commands are made by the name of their class, so that the description file can name classes of any library.
#include "core/app/command/command.h"

#include <QHash>
#include <QString>

/// A static object per class, registered while its library loads.
class KCommandFactoryItemBase {
public:
    explicit KCommandFactoryItemBase(QStringView className)
        : m_name(className.toString())
    {
    }
    virtual ~KCommandFactoryItemBase() = default;
    const QString &name() const { return m_name; }
    virtual KCommand *create(QObject *host, QObject *parent) = 0;

private:
    QString m_name;
};

/// Makes Command for hosts of the class Host, and null for others.
template <class Command, class Host = QObject>
class KCommandFactoryItem : public KCommandFactoryItemBase {
public:
    using KCommandFactoryItemBase::KCommandFactoryItemBase;
    KCommand *create(QObject *host, QObject *parent) override
    {
        auto *fitting = qobject_cast<Host *>(host);
        return fitting ? new Command(fitting, parent) : nullptr;
    }
};

struct KCommandFactory {
    static void registerCommand(KCommandFactoryItemBase *item);
    static void unregisterCommand(KCommandFactoryItemBase *item);
    /// Null when nobody knows the name or the host doesn't fit.
    static KCommand *createCommand(const QString &name, QObject *host, QObject *parent);
    static bool contains(const QString &name);
};

/// Registers a class for the life of its library: static KCommandRegistration<KxFooCommand, KxMainWindow> foo(u"KxFooCommand");
template <class Command, class Host = QObject>
class KCommandRegistration {
public:
    explicit KCommandRegistration(QStringView className)
        : m_item(className)
    {
        KCommandFactory::registerCommand(&m_item);
    }
    ~KCommandRegistration() { KCommandFactory::unregisterCommand(&m_item); }

private:
    KCommandFactoryItem<Command, Host> m_item;
};
