#include "vyn/ui/dialogs/macros/security_dialog.h"

#include "vyn/automation/macros/macro_security.h"
#include "vyn/commands/file/macros.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

KxMacroSecurityDlg::KxMacroSecurityDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_levels(new QButtonGroup(this))
    , m_trust(new QCheckBox(tr("&Macros may change other macros"), this))
{
    setWindowTitle(tr("Macro Security"));
    auto *column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("Macros of presentations and add-ins:"), this));
    const struct {
        int level;
        QString text;
    } choices[] = { { RunNoMacros, tr("&Never run") }, { AskAboutMacros, tr("&Ask before a file's macros run (recommended)") },
        { RunAllMacros, tr("&Run all, whoever wrote them (dangerous)") } };
    for (const auto &choice : choices) {
        auto *button = new QRadioButton(choice.text, this);
        m_levels->addButton(button, choice.level);
        column->addWidget(button);
    }
    const int level = macroSecurityLevel();
    m_levels->button(level == RunSignedMacros || !m_levels->button(level) ? int(RunNoMacros) : level)->setChecked(true);
    m_trust->setChecked(macroProjectTrust());
    column->addWidget(m_trust);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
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
    setMacroSecurityLevel(m_levels->checkedId());
    setMacroProjectTrust(m_trust->isChecked());
    KxShellDialog::accept();
}
