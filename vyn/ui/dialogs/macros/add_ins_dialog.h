#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/application.h"

class QListWidget;
class QListWidgetItem;
class QPushButton;

/// The add-ins that the program knows: a tick loads one, now and at each start.
class KxAddInsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxAddInsDlg(QWidget *parent = nullptr);
    int dialogType() const override;

private:
    zbase::tv_stdptr<vynoldapi::AddIn> addInOf(const QListWidgetItem *item) const;
    QListWidgetItem *addRow(vynoldapi::AddIn *addIn);
    /// Loads or unloads as the row's tick says.
    void apply(QListWidgetItem *item);
    void setLoaded(bool loaded);
    void addFile();
    void removeCurrent();
    void updateButtons();

    zbase::tv_stdptr<vynoldapi::AddIns> m_addIns;
    QListWidget *m_list;
    QPushButton *m_load, *m_unload, *m_remove;
};
