/*
 * Registers and implements a dialog that renames one section of a presentation. The factory
 * creates it by its dialog type, dialogUpdate() checks the parameters and fills the field, and the
 * button writes the new name back. The section collection comes from objParam() and the section's
 * number from userData(), so both must stay valid until the dialog closes.
 */
#include "vyn/ui/dialogs/slides/rename_section_dialog.h"

#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/commands/slides/sections.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

// The variable exists for its initializer, which registers the dialog when the program's static
// objects are set up, before anyone can ask the factory for it.
static const bool s_registered = [] {
    KxShellDialogFactory::registerDialog(
        RenameSectionDialog, [](QWidget *parent) -> IShellDialogInit * { return new KxRenameSectionDlg(parent); });
    return true;
}();

KxRenameSectionDlg::KxRenameSectionDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_name(new QLineEdit(this))
{
    setWindowTitle(tr("Rename"));
    setWndClassName(this, "KxRenameSectionDlg");
    auto *label = new QLabel(tr("&Name:"), this);
    label->setBuddy(m_name);
    m_name->setMaxLength(255);
    m_name->setMinimumWidth(260);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
    // ActionRole keeps the button box from accepting by itself; renameButtonClicked() decides
    // that.
    auto *rename = buttons->addButton(tr("&Rename"), QDialogButtonBox::ActionRole);
    rename->setDefault(true);
    auto *column = new QVBoxLayout(this);
    column->addWidget(label);
    column->addWidget(m_name);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(rename, &QPushButton::clicked, this, &KxRenameSectionDlg::renameButtonClicked);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxRenameSectionDlg::dialogType() const
{
    return RenameSectionDialog;
}

QString KxRenameSectionDlg::currentName() const
{
    const auto sections = zbase::queryInterface<vynoldapi::SectionProperties>(objParam());
    // Stays null if the object has no sections; SysFreeString() accepts that.
    BSTR name = nullptr;
    if (sections)
        sections->Name(section(), &name);
    // Copied before the string is freed, as the caller of Name() owns it.
    const QString text = bstrToQString(name);
    SysFreeString(name);
    return text;
}

HRESULT KxRenameSectionDlg::dialogUpdate()
{
    // Both are needed before currentName() runs, which uses the object and reads the section's
    // number.
    if (!objParam() || !userData())
        return E_FAIL;
    m_name->setText(currentName());
    m_name->selectAll();
    return S_OK;
}

void KxRenameSectionDlg::renameButtonClicked()
{
    const QString name = m_name->text();
    // A name of blanks only gets a beep and the dialog stays open. Other names keep their outer
    // blanks, as the trimmed copy isn't used further.
    if (name.trimmed().isEmpty())
        return QApplication::beep();
    // An unchanged name ends like Cancel, without a call to Rename().
    if (name == currentName())
        return reject();
    // Holds the string for the duration of the call below.
    const KVariant text(name);
    zbase::queryInterface<vynoldapi::SectionProperties>(objParam())->Rename(section(), text.bstrVal);
    accept();
}
