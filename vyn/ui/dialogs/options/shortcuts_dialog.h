/*
 * Declares a dialog that joins a tree of commands, an editor for key sequences and two buttons,
 * with helpers to fill and filter the tree and to find the command that holds given keys.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/app/ribbon/customization.h"

class KCommands;
class QKeySequenceEdit;
class QLabel;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

/// Gives commands other keys, in all windows.
class KxCustomShortCutDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 20635;

    explicit KxCustomShortCutDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    void accept() override;

private:
    void fill(const QMap<QString, QString> &changed);
    void filter(const QString &text);
    void showKeys();
    void put(QTreeWidgetItem *item, const QString &keys);
    void assign();
    /// The command that has these keys; null for none.
    QTreeWidgetItem *ownerOf(const QString &keys) const;

    // Starts as null, while the widget pointers below have no initial value here and must be set
    // before anything reads them.
    KCommands *m_commands = nullptr;
    QTreeWidget *m_list;
    QKeySequenceEdit *m_keys;
    QLabel *m_note;
    QPushButton *m_assign, *m_remove;
};
