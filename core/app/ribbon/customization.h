#pragma once
// What people changed in the ribbon, in the quick access bar and among the keys. It stands in a file of their own.
#include <QMap>
#include <QStringList>
#include <QVector>

class KCommand;
class KCommands;
class KMainWindow;
class QPoint;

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
    QMap<QString, QString> shortcuts; ///< portable texts by command; empty: it has none

    /// Nothing when there is no file, or a damaged one.
    static RibbonCustomization load();
    bool save() const;
    /// Changes the sections of the description. May come again with other wishes.
    void applyTo(KCommands *commands) const;
    /// Its ribbon and keys change at once.
    void applyTo(KMainWindow *window) const;
    void applyToAllWindows() const;

    /// Offers to put a button of the ribbon on the quick access bar, or to take it away from there.
    static void openMenu(KMainWindow *window, const KCommand *command, const QPoint &position);

    static QStringList standardQuickAccess(const KCommands *commands);
    /// As the program has them, several joined by ";".
    static QString standardShortcut(const KCommand *command);
    /// Null when nothing has this name any more.
    static KCommand *find(KCommands *commands, const QString &name);
};
