/*
 * Puts the macro security fields into a dialog with OK and Cancel. The fields hold all changes
 * themselves until accept() applies them; Cancel goes to reject(), which leaves the settings as
 * they were.
 */
#include "vyn/ui/dialogs/macros/security_dialog.h"

#include "vyn/commands/file/macros.h"
#include "vyn/ui/dialogs/macros/security_fields.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

KxMacroSecurityDlg::KxMacroSecurityDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_fields(new KMacroSecurityFields)
{
    setWindowTitle(tr("Macro Security"));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *column = new QVBoxLayout(this);
    // The layout makes the dialog the parent of the fields, which were created without one.
    column->addWidget(m_fields);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxMacroSecurityDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxMacroSecurityDlg::dialogType() const
{
    return MacroSecurityDialog;
}

void KxMacroSecurityDlg::accept()
{
    m_fields->apply();
    KxShellDialog::accept();
}
