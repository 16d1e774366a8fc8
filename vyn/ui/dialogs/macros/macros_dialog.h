/*
 * Shows the macros of many sources in one list, where each row leads back to its source and name.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/automation/macros/macro_store.h"

class QComboBox;
class QListWidget;
class QPushButton;

/// The macros that people can run, write and delete.
class KxMacrosDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxMacrosDlg(QWidget *parent = nullptr);
    int dialogType() const override;

private:
    // One row of the list. source is an index into m_sources, whose order therefore has to stay
    // while entries exist.
    struct Entry {
        int source;
        QString macro;
    };
    void fill();
    void updateButtons();
    const Entry *chosen() const;
    void runChosen();
    void edit(bool isNew);
    void removeChosen();

    QVector<MacroSource> m_sources;
    QVector<Entry> m_entries;
    QComboBox *m_where;
    QListWidget *m_list;
    QPushButton *m_run, *m_edit, *m_remove;
};
