/*
 * Lets people set the passwords of a presentation. The constructor builds only the buttons;
 * dialogUpdate adds the fields once the presentation is known and loads them. OK collects the
 * faults first and applies the passwords only when the error list passes.
 */
#include "vyn/ui/dialogs/document/passwords_dialog.h"

#include "core/app/style/style.h"
#include "vyn/ui/dialogs/document/password_fields.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

#include <algorithm>

KxDocumentPasswordsDlg::KxDocumentPasswordsDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Protect with Password"));
    setWndClassName(this, "KxDocumentPasswordsDlg");
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *column = new QVBoxLayout(this);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxDocumentPasswordsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxDocumentPasswordsDlg::dialogUpdate()
{
    auto *presentation = dynamic_cast<KVPresentation *>(objParam());
    // A second call fails here and leaves the fields as they were typed.
    if (!presentation || m_fields)
        return E_FAIL;
    m_fields = new KPasswordFields(presentation);
    // Index 0 puts the fields above the buttons, which the constructor has already added.
    static_cast<QVBoxLayout *>(layout())->insertWidget(0, m_fields);
    m_fields->load();
    resize(px(420), std::max(sizeHint().height(), heightForWidth(px(420)))); // texts take more lines in it
    return S_OK;
}

void KxDocumentPasswordsDlg::accept()
{
    m_fields->findFaults(*this);
    if (!checkErrorList())
        return;
    m_fields->apply();
    KxShellDialog::accept();
}
