/*
 * Shows and changes whether equations break their lines before or after an operator.
 * dialogUpdate() fetches the maths settings of the presentation, creating them if there are none,
 * and accept() writes the chosen rule back to the same object. So dialogUpdate() has to succeed
 * before accept() can change anything.
 */
#include "vyn/ui/dialogs/insert/equation_options_dialog.h"

#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/presentation_operations.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QVBoxLayout>

namespace {

// Translations are looked up under this context, which differs from the class name, so tr() would
// not find them.
QString text(const char *source) { return QCoreApplication::translate("KxDlgEquationOptions", source); }

}

KxVynEquationOptionsDlg::KxVynEquationOptionsDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(text("Equation Options"));
    setWndClassName(this, "KxVynEquationOptionsDlg");
    auto *column = new QVBoxLayout(this);
    auto *group = new QGroupBox(text("General"), this);
    auto *inside = new QVBoxLayout(group);
    auto *label = new QLabel(text("B&reak lines with binary and relational operators:"), group);
    m_operatorBehaviorCombo = new QComboBox(group);
    m_operatorBehaviorCombo->addItems({ text("Before"), text("After") });
    label->setBuddy(m_operatorBehaviorCombo);
    inside->addWidget(label);
    inside->addWidget(m_operatorBehaviorCombo, 0, Qt::AlignLeft);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    column->addWidget(group);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxVynEquationOptionsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxVynEquationOptionsDlg::dialogType() const { return equations::OptionsDialog; }

HRESULT KxVynEquationOptionsDlg::dialogUpdate()
{
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return E_FAIL;
    zbase::tv_stdptr<IUnknown> kept;
    presentation->getMathSettings(kept.put());
    m_settings = kept.query<IKOMathSettings>();
    if (!m_settings) {
        // New settings are given to the presentation while the dialog opens, so Cancel doesn't
        // take them back.
        if (FAILED(createMathSettings(presentation->getDataLayer(), m_settings.put())))
            return E_FAIL;
        presentation->setMathSettings(m_settings.get());
    }
    int rule = 0;
    m_settings->GetBreakBin(&rule);
    // The comparison gives the index: false is 0, Before, and true is 1, After. A rule other than
    // BeforeOperator thus shows as After.
    m_operatorBehaviorCombo->setCurrentIndex(rule != IKOMathSettings::BeforeOperator);
    return S_OK;
}

void KxVynEquationOptionsDlg::accept()
{
    // The index itself is stored as the rule, so the order of the two entries matters.
    const int rule = m_operatorBehaviorCombo->currentIndex();
    int before = 0;
    QDialog::accept();
    // An unchanged rule ends here, so that no change is made and no theme change announced.
    if (!m_settings || FAILED(m_settings->GetBreakBin(&before)) || before == rule)
        return;
    selection::change("Equation Options", [&] { return m_settings->SetBreakBin(rule); });
    announceThemeChange(selection::presentation());
}
