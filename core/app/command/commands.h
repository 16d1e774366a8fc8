#pragma once
#include "core/app/command/command.h"

#include <QHash>
#include <QPointer>

class QDomDocument;
class QDomElement;
using KDomDocument = QDomDocument;
using KDomElement = QDomElement;

class KCommands;

/// Where a piece of a description is read into.
struct KCommandParserContext {
    explicit KCommandParserContext(KCommands *commands, KAbstractListCommand *list = nullptr)
        : commands(commands)
        , list(list)
    {
    }
    KCommands *commands;
    KAbstractListCommand *list; ///< receives the command; without one it is only found by name
};

/// All commands of one main window, built from the description file and found by name.
class KCommands : public QObject {
    Q_OBJECT
public:
    /// Commands are made for `host` and owned by this object.
    explicit KCommands(QObject *host);
    ~KCommands() override;

    QObject *host() const { return m_host; }

    /// Builds the tree; false when the file can't be read. The text of the file is read once for all windows.
    bool load(const QString &path);

    KCommand *findCommand(const QString &name) const { return m_byName.value(name); }
    KCommand *command(const QString &name) const { return findCommand(name); }
    /// Takes the command over when it has no parent.
    void addCommand(KCommand *command, const QString &name);

    /// One element with all below it; also for fragments that come later. Null for marks and skipped elements.
    KCommand *parseCommand(const KDomElement &element, const KCommandParserContext &context);

    /// The top-level list of a section, such as "ribbon" or "contextMenus"; null when the file has none.
    KListCommand *section(const QString &name) const { return m_sections.value(name); }
    /// A context menu or float bar by its name.
    KListCommand *menu(const QString &name) const;
    const QVector<KCommand *> &all() const { return m_all; }

    /// What was wrong in the description, for zuicheck and the log.
    const QStringList &faults() const { return m_faults; }

private:
    struct PendingUse {
        QPointer<KAbstractListCommand> list;
        int entry;
        QString name;
    };
    KCommand *create(const KDomElement &element, QObject *parent);
    void setAttributes(KCommand *command, const KDomElement &element);
    void parseChildren(KCommand *command, const KDomElement &element, const KCommandParserContext &context);
    void resolveUses();
    void fault(const QString &text);

    QObject *m_host;
    QHash<QString, KCommand *> m_byName;
    QHash<QString, KListCommand *> m_sections;
    QVector<KCommand *> m_all;
    QVector<PendingUse> m_pending;
    QStringList m_faults;
    int m_depth = 0;
};
