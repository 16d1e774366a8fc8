#pragma once
#include "core/app/dialog/shell_dialog.h"

class QButtonGroup;
class QCheckBox;

/// What happens with macros of presentations and add-ins.
class KxMacroSecurityDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxMacroSecurityDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    void accept() override;

private:
    QButtonGroup *m_levels;
    QCheckBox *m_trust;
};
