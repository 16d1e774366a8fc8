/*
 * Declares a dialog that offers three ways to show an object, refuses to update without user data,
 * and writes the choice back when it is accepted.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/insert/insert.h"

class QLineEdit;
class QRadioButton;

class KxObjectDisplayDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxObjectDisplayDlg(QWidget *parent = nullptr);
    int dialogType() const override { return ObjectDisplayDialog; }
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }
    void dialogUserdataChanged() override;
    void accept() override;

private:
    QRadioButton *m_forms[3]; ///< by ObjectDisplay::Form
    QLineEdit *m_label;
};
