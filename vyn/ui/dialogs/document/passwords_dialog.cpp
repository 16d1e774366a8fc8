#include "vyn/ui/dialogs/document/passwords_dialog.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "vyn/model/document/presentation.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>

KxDocumentPasswordsDlg::KxDocumentPasswordsDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Protect with Password"));
    setWndClassName(this, "KxDocumentPasswordsDlg");
    auto *column = new QVBoxLayout(this);
    m_open = addSection(tr("Ask for a password to &open the file"));
    m_change = addSection(tr("Ask for a password to &change the file"));
    auto *note = new QLabel(
        tr("Keep the passwords in a safe place: nobody can open the file when they are forgotten. They hold from the next save."),
        this);
    note->setWordWrap(true);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    column->addWidget(m_open.box);
    column->addWidget(m_change.box);
    column->addWidget(note);
    column->addWidget(buttons);
    resize(qRound(KQIVStyle::dpiScaled(420)), sizeHint().height());
    connect(buttons, &QDialogButtonBox::accepted, this, &KxDocumentPasswordsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

KxDocumentPasswordsDlg::Section KxDocumentPasswordsDlg::addSection(const QString &title)
{
    constexpr int LongestPassword = 255;
    const Section section = { new QGroupBox(title, this), new QLineEdit(this), new QLineEdit(this) };
    section.box->setCheckable(true);
    auto *form = new QFormLayout(section.box);
    form->addRow(tr("Password"), section.password);
    form->addRow(tr("Again"), section.again);
    for (QLineEdit *edit : { section.password, section.again }) {
        edit->setEchoMode(QLineEdit::Password);
        edit->setMaxLength(LongestPassword);
    }
    connect(section.box, &QGroupBox::clicked, section.password, [section](bool on) {
        if (on)
            section.password->setFocus();
    });
    return section;
}

HRESULT KxDocumentPasswordsDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    zbase::tv_stdptr<IUnknown> object;
    if (m_presentation)
        m_presentation->coreDocument()->getCryptDocument(object.put());
    m_passwords = object.query<IKDocumentPasswords>();
    if (!m_passwords)
        return E_FAIL;
    // The files tell nothing of a password but whether it is right, so an empty field means the present one.
    const auto show = [this](const Section &section, bool isSet) {
        section.box->setChecked(isSet);
        for (QLineEdit *edit : { section.password, section.again }) {
            edit->clear();
            edit->setPlaceholderText(isSet ? tr("Unchanged") : QString());
        }
    };
    show(m_open, !m_passwords->openPassword().isEmpty());
    show(m_change, m_passwords->hasModifyPassword());
    return S_OK;
}

bool KxDocumentPasswordsDlg::isSound(const Section &section, bool mayStay)
{
    const QString password = section.password->text();
    if (!section.box->isChecked() || (password == section.again->text() && (mayStay || !password.isEmpty())))
        return true;
    const bool isMissing = password.isEmpty() && section.again->text().isEmpty();
    zMessageBox(this, isMissing ? tr("Please enter a password.") : tr("The two passwords differ. Please enter them again."),
        windowTitle(), BoxWarning);
    section.password->setFocus();
    section.password->selectAll();
    return false;
}

void KxDocumentPasswordsDlg::accept()
{
    const bool wasOpen = !m_passwords->openPassword().isEmpty(), wasChange = m_passwords->hasModifyPassword();
    if (!isSound(m_open, wasOpen) || !isSound(m_change, wasChange))
        return;
    const auto isChanged = [](const Section &section, bool wasSet) {
        return section.box->isChecked() ? !section.password->text().isEmpty() : wasSet;
    };
    const auto wanted = [](const Section &section) {
        return section.box->isChecked() ? section.password->text() : QString();
    };
    const bool isOpenChanged = isChanged(m_open, wasOpen), isChangeChanged = isChanged(m_change, wasChange);
    if (isOpenChanged)
        m_passwords->setOpenPassword(wanted(m_open));
    if (isChangeChanged)
        m_passwords->setModifyPassword(wanted(m_change));
    if (isOpenChanged || isChangeChanged)
        m_presentation->documentEdited(false);
    KxShellDialog::accept();
}
