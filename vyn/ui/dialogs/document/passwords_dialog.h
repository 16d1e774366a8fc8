/*
 * Declares the dialog that shows password fields for one presentation; the fields stay null until
 * dialogUpdate has got a presentation.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/file_dialogs.h"

class KPasswordFields;

/// The passwords of a presentation, which is the object.
class KxDocumentPasswordsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxDocumentPasswordsDlg(QWidget *parent = nullptr);
    int dialogType() const override { return PasswordsDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    KPasswordFields *m_fields = nullptr;
};
