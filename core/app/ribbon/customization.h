#pragma once
// What people changed in the ribbon and in the quick access bar. It stands in a file of their own.
#include <QStringList>
#include <QVector>

class KCommand;
class KCommands;
class QObject;

struct RibbonCustomization {
    struct Group {
        QString text;
        QStringList commands;
    };
    struct Tab {
        QString text;
        QVector<Group> groups;
    };
    bool hasQuickAccess = false; ///< else the bar is the program's
    QStringList quickAccess; ///< names of commands, or "macro:" with the name of a macro
    QStringList hiddenTabs;
    QVector<Tab> tabs; ///< behind those of the program

    /// Nothing when there is no file, or a damaged one.
    static RibbonCustomization load();
    bool save() const;
    /// Changes the sections of the description. May come again with other wishes.
    void applyTo(KCommands *commands) const;

    static QStringList standardQuickAccess(const KCommands *commands);
    /// Null when nothing has this name any more.
    static KCommand *find(KCommands *commands, const QString &name);
};
