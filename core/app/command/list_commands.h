#pragma once
// Lists that remember, expand or arrange their entries.
#include "core/app/command/command.h"

/// One entry of a menu that expands to a list of texts.
class KMRUCommand : public KAbstractListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KMRUCommand(QObject *host, QObject *parent);
    /// One checkable entry for each text; equal texts leave the entries alone.
    virtual void setStrings(const QStringList &strings);
    const QStringList &strings() const { return m_strings; }
    /// The chosen entry, -1 when none.
    int index() const { return m_index; }
    void setIndex(int index) { m_index = index; }
    QWidget *createPocketWidget(QWidget *parent) override;

private:
    QStringList m_strings;
    int m_index = -1;
};

/// A split button whose face runs the entry that was chosen last.
class KMultiModeCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KMultiModeCommand(QObject *host, QObject *parent);
};

class KQuickMenuCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KQuickMenuCommand(QObject *host, QObject *parent);
    void update() override;
    /// The face greys out with the command that it runs.
    virtual bool isReferenceDisableCommand() const;
    /// A menu without a usable entry is greyed out.
    virtual bool hasEnableSubCommand() const;
};

class KQuickMenuCommandEx : public KQuickMenuCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KQuickMenuCommandEx(QObject *host, QObject *parent)
        : KQuickMenuCommand(host, parent)
    {
    }
};

/// Shows its entries one below the other instead of in a menu.
class KComposeListCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KComposeListCommand(QObject *host, QObject *parent)
        : KListCommand(host, parent)
    {
    }
};

/// A small tool bar that appears beside a context menu or a selection.
class KxMiniToolBarListCommand : public KListCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KxMiniToolBarListCommand(QObject *host, QObject *parent)
        : KListCommand(host, parent)
    {
    }
};
