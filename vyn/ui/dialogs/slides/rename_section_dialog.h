#pragma once
#include "core/app/dialog/shell_dialog.h"

class QLineEdit;

/// Names a section. Confirmed only when the name has changed.
class KxRenameSectionDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxRenameSectionDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;

private:
    void renameButtonClicked();
    QString currentName() const;
    int section() const { return *static_cast<const int *>(userData()); }

    QLineEdit *m_name;
};
