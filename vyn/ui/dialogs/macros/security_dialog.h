/*
 * Frames the macro security fields as a dialog, and applies them only when it is accepted.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"

class KMacroSecurityFields;

class KxMacroSecurityDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxMacroSecurityDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    void accept() override;

private:
    KMacroSecurityFields *m_fields;
};
