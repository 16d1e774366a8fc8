#pragma once
#include "core/app/dialog/shell_dialog.h"

#include <functional>

class KVOptions;
class QButtonGroup;
class QCheckBox;
class QFormLayout;
class QLineEdit;
class QListWidget;
class QSpinBox;
class QStackedWidget;
class QVBoxLayout;

/// What the user sets for the whole program.
class KxOptionsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxOptionsDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    /// Stays open on the page with a folder that can't be used.
    void accept() override;

private:
    /// A page with its entry in the list; groups and controls go into the one made last.
    void addPage(const QString &title);
    QVBoxLayout *addGroup(const QString &title);
    QCheckBox *addCheck(const char *name, const QString &text, int setting);
    QLineEdit *addFolder(const char *name, QVBoxLayout *group, const QString &label);
    void makeViewPage();
    void makeEditPage();
    void makeGeneralPage();
    void makeSpellingPage();
    void makeBackupPage();
    void makeServicesPage();
    void followBackups();
    bool isUsable(QLineEdit *folder, int page);
    void applyBackups();

    QListWidget *m_list;
    QStackedWidget *m_pages;
    QVBoxLayout *m_page = nullptr, *m_group = nullptr;
    QVector<QPair<QCheckBox *, int>> m_checks; ///< with the settings that they show
    QButtonGroup *m_side, *m_unit, *m_mode, *m_days;
    QSpinBox *m_steps, *m_minutes;
    QLineEdit *m_name, *m_initials, *m_documents, *m_backups;
    QCheckBox *m_backsUp;
    QVector<QLineEdit *> m_services; ///< in the order of KDomainMgr
    QWidget *m_modes;
};
