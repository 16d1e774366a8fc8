#include "vyn/ui/dialogs/macros/security_fields.h"

#include "vyn/application/gate/macro_security.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

KMacroSecurityFields::KMacroSecurityFields()
    : m_levels(new QButtonGroup(this))
    , m_trust(new QCheckBox(tr("&Macros may change other macros")))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new QLabel(tr("Macros of presentations and add-ins:")));
    const struct {
        int level;
        QString text;
    } choices[] = { { RunNoMacros, tr("&Never run") }, { AskAboutMacros, tr("&Ask before a file's macros run (recommended)") },
        { RunAllMacros, tr("&Run all, whoever wrote them (dangerous)") } };
    for (const auto &choice : choices) {
        auto *button = new QRadioButton(choice.text);
        m_levels->addButton(button, choice.level);
        column->addWidget(button);
    }
    const int level = macroSecurityLevel();
    m_levels->button(level == RunSignedMacros || !m_levels->button(level) ? int(RunNoMacros) : level)->setChecked(true);
    m_trust->setChecked(macroProjectTrust());
    for (QAbstractButton *button : m_levels->buttons())
        button->setEnabled(!isMacroSecurityFixed());
    m_trust->setEnabled(!isMacroProjectTrustFixed());
    column->addWidget(m_trust);
}

void KMacroSecurityFields::apply()
{
    setMacroSecurityLevel(m_levels->checkedId());
    setMacroProjectTrust(m_trust->isChecked());
}
