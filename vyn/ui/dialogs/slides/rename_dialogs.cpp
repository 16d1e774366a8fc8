/*
 * Renames sections, designs and layouts with one shared dialog. The base class fills the field,
 * checks the input and decides how the dialog closes; the subclasses read and write the name
 * through the interfaces of objParam(). dialogUpdate() has to succeed before the button is used,
 * because the later steps rely on the object it checks.
 */
#include "vyn/ui/dialogs/slides/rename_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/runtime/name_list.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/slides/sections.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using zbase::queryInterface;

KxRenameDlgBase::KxRenameDlgBase(QWidget *parent, const char *className)
    : KxShellDialog(parent)
    , m_name(new QLineEdit(this))
{
    setWindowTitle(tr("Rename"));
    setWndClassName(this, className);
    auto *label = new QLabel(tr("&Name:"), this);
    label->setBuddy(m_name);
    m_name->setMaxLength(255);
    m_name->setMinimumWidth(260);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
    // With ActionRole the button box doesn't accept by itself, so a refused name can keep the
    // dialog open.
    auto *rename = buttons->addButton(tr("&Rename"), QDialogButtonBox::ActionRole);
    rename->setDefault(true);
    auto *column = new QVBoxLayout(this);
    column->addWidget(label);
    column->addWidget(m_name);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(rename, &QPushButton::clicked, this, &KxRenameDlgBase::renameButtonClicked);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxRenameDlgBase::dialogUpdate()
{
    if (!objParam())
        return E_FAIL;
    m_name->setText(currentName());
    m_name->selectAll();
    return S_OK;
}

void KxRenameDlgBase::renameButtonClicked()
{
    const QString name = m_name->text();
    // Trimming is for this test only: blanks alone are refused with a beep, but " A " is passed on
    // with its blanks.
    if (name.trimmed().isEmpty())
        return QApplication::beep();
    // The same name closes the dialog as Cancel does, and rename() isn't called.
    if (name == currentName())
        return reject();
    const HRESULT hr = rename(name);
    if (SUCCEEDED(hr))
        return accept();
    // The dialog stays open with the typed text, so the user can alter it and try again.
    KxApplication::messageBox(refusal(hr, name), BoxInformation);
}

QString KxRenameDlgBase::refusal(HRESULT, const QString &name) const
{
    // The name is given twice, once for each place in the text. The error code isn't looked at
    // here.
    return withNames(tr("The name \"%1\" is already in use. Please modify the name by changing at least 1 of the "
              "first 20 characters of \"%2\"."), { name, name });
}

static QString textOf(BSTR text)
{
    // Takes over the string: it is copied first and freed after. A null one may come in, when no
    // name could be read.
    const QString result = bstrToQString(text);
    SysFreeString(text);
    return result;
}

// ---- Sections ----

int KxRenameSectionDlg::dialogType() const
{
    return RenameSectionDialog;
}

HRESULT KxRenameSectionDlg::dialogUpdate()
{
    // Checked before the base class runs, because that calls currentName(), and section() reads
    // through this pointer.
    return userData() ? KxRenameDlgBase::dialogUpdate() : E_FAIL;
}

QString KxRenameSectionDlg::currentName() const
{
    const auto sections = queryInterface<vynoldapi::SectionProperties>(objParam());
    BSTR name = nullptr;
    if (sections)
        sections->Name(section(), &name);
    return textOf(name);
}

HRESULT KxRenameSectionDlg::rename(const QString &name)
{
    // A named variable, so that the string lives until the call is over.
    const KVariant text(name);
    queryInterface<vynoldapi::SectionProperties>(objParam())->Rename(section(), text.bstrVal);
    // Success whatever the call returned, so refusal() isn't reached for sections.
    return S_OK;
}

// ---- Masters and layouts ----

int KxRenameMasterDlg::dialogType() const
{
    return RenameMasterDialog;
}

QString KxRenameMasterDlg::currentName() const
{
    BSTR name = nullptr;
    // The object is tried as a design first and then as a layout; rename() keeps the same order,
    // so both act on the same name.
    if (const auto design = queryInterface<vynoldapi::Design>(objParam()))
        design->get_Name(&name);
    else if (const auto layout = queryInterface<vynoldapi::CustomLayout>(objParam()))
        layout->get_Name(&name);
    return textOf(name);
}

HRESULT KxRenameMasterDlg::rename(const QString &name)
{
    const KVariant text(name);
    if (const auto design = queryInterface<vynoldapi::Design>(objParam()))
        return design->put_Name(text.bstrVal);
    const auto layout = queryInterface<vynoldapi::CustomLayout>(objParam());
    // An object that is neither can't be renamed, and the failure leads to the refusal message.
    return layout ? layout->put_Name(text.bstrVal) : E_FAIL;
}
