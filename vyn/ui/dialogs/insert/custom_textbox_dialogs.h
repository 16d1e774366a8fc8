#pragma once
#include "core/app/dialog/shell_dialog.h"

class QDialogButtonBox;
class QLabel;
class QLineEdit;

/// Asks for the name under which a text box is kept. userData: TextBoxToKeep.
class KxAddCustomTextboxDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxAddCustomTextboxDlg(QWidget *parent);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    void showNameHint(bool isTaken);

    QLineEdit *m_name;
    QLabel *m_hint;
    QDialogButtonBox *m_buttons;
};

/// Tells what to do before there is anything to keep.
class KxFirstAddCustomTextboxDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxFirstAddCustomTextboxDlg(QWidget *parent);
    int dialogType() const override;
};
