#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/markup/document_passwords.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentation.h"

class QGroupBox;
class QLineEdit;

/// Passwords to open and to change the file of a presentation, which is the object.
/// They hold from the next save.
class KxDocumentPasswordsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxDocumentPasswordsDlg(QWidget *parent = nullptr);
    int dialogType() const override { return PasswordsDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    struct Section {
        QGroupBox *box;
        QLineEdit *password, *again;
    };
    Section addSection(const QString &title);
    /// Both fields say the same, and something unless there is a password that may stay.
    bool isSound(const Section &section, bool mayStay);

    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<IKDocumentPasswords> m_passwords;
    Section m_open, m_change;
};
