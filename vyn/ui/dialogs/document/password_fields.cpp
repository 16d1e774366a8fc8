/*
 * Edits the passwords for opening and for changing a presentation, together with a hint and the
 * key length. load() shows what the document has, findFaults() reports what can't be accepted, and
 * apply() writes the rest; apply() checks no rules itself, so findFaults() has to come first.
 * Existing passwords are not filled into the fields. Instead wasSet remembers that there was one:
 * a ticked section with empty fields keeps it, an unticked one replaces it by an empty one.
 */
#include "vyn/ui/dialogs/document/password_fields.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/markup/package_encryption.h"
#include "core/runtime/services.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>

namespace {

/// Who ticks it with the mouse can type at once. By keys, Tab leads into the first field as in every dialog: a jump there
/// would put each text one field too low, the password into the hint.
class PasswordBox : public QGroupBox {
public:
    using QGroupBox::QGroupBox;

protected:
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        const bool wasChecked = isChecked();
        // The base class changes the tick and enables the fields inside, so the focus can move
        // only afterwards.
        QGroupBox::mouseReleaseEvent(event);
        if (isChecked() && !wasChecked)
            focusNextChild();
    }
};

}

KPasswordFields::KPasswordFields(KVPresentation *presentation)
    : m_presentation(presentation)
{
    // This can be null; load(), findFaults() and apply() each allow for that.
    m_passwords = passwordsOf(presentation->coreDocument());
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(16));
    m_open = addSection(tr("File encryption options for this document"), "edit_psswd_open", tr("Document passw&ord:"), tr("Reenter &password:"));
    m_change = addSection(tr("File sharing options for this document"), "edit_psswd_modify", tr("Password to &modify:"), tr("&Reenter password:"));
    m_oldLock = new QLabel(tr("Only this program asks for it: other programs change presentations of this kind without a password."));
    m_oldLock->setWordWrap(true);
    static_cast<QFormLayout *>(m_change.box->layout())->addRow(m_oldLock);
    m_hint = new QLineEdit;
    m_hint->setMaxLength(opc::LockedPackage::LongestHint);
    m_hint->setObjectName(QStringLiteral("edit_pwd_hint"));
    // A checkable group box starts ticked, so this text is right until load() unticks it.
    m_hint->setPlaceholderText(tr("Everybody can read it"));
    // In fields that can't be used it would look like what somebody typed.
    connect(m_open.box, &QGroupBox::toggled, m_hint, [this](bool on) { m_hint->setPlaceholderText(on ? tr("Everybody can read it") : QString()); });
    static_cast<QFormLayout *>(m_open.box->layout())->addRow(tr("Password &hint:"), m_hint);
    m_keyBits = new KComboBoxEx;
    m_keyBits->setObjectName(QStringLiteral("btn_advance"));
    // The number is stored with each entry, for load() to find and apply() to read. 256 comes
    // first and is the choice when the document's number isn't listed.
    for (const int bits : { 256, 192, 128 })
        m_keyBits->addItem(tr("AES, %1 bits").arg(bits), bits);
    m_oldCipher = new QLabel(tr("RC4, 128 bits. Presentations in newer formats are protected better."));
    m_oldCipher->setWordWrap(true);
    auto *cipher = new QVBoxLayout;
    cipher->addWidget(m_keyBits);
    cipher->addWidget(m_oldCipher);
    auto *type = new QLabel(tr("Encryption &type:"));
    // A row whose field is a layout gets no buddy by itself, as a row made from a text and a
    // widget does.
    type->setBuddy(m_keyBits);
    static_cast<QFormLayout *>(m_open.box->layout())->addRow(type, cipher);
    auto *note = new QLabel(tr("Please keep the password properly, once forgotten, it can not be restored."));
    note->setWordWrap(true);
    column->addWidget(note);
}

KPasswordFields::Section KPasswordFields::addSection(const QString &title, const char *name, const QString &first, const QString &second)
{
    constexpr int LongestPassword = 255;
    const Section section = { new PasswordBox(title), new KPwdLineEditReveal, new KPwdLineEditReveal, false };
    section.box->setCheckable(true);
    section.password->setObjectName(QLatin1String(name));
    auto *form = new QFormLayout(section.box);
    form->addRow(first, section.password);
    form->addRow(second, section.again);
    // Each section has a form of its own, and the same least width lines them up. Three fifths of
    // both texts together leaves some spare: for 100 pixels each it is 120.
    const int widest = fontMetrics().horizontalAdvance(tr("Document passw&ord:") + tr("Password to &modify:")) * 3 / 5; // the sections stand in line
    form->labelForField(section.password)->setMinimumWidth(widest);
    for (QLineEdit *edit : { section.password, section.again })
        edit->setMaxLength(LongestPassword);
    layout()->addWidget(section.box);
    return section;
}

void KPasswordFields::load()
{
    // The files tell nothing of a password but whether it is right, so an empty field means the present one.
    const auto show = [](Section &section, bool isSet) {
        section.wasSet = isSet;
        section.box->setChecked(isSet);
        for (QLineEdit *edit : { section.password, section.again }) {
            edit->clear();
            edit->setPlaceholderText(isSet ? tr("Unchanged") : QString());
        }
    };
    show(m_open, m_passwords && !m_passwords->openPassword().isEmpty());
    show(m_change, m_passwords && m_passwords->hasModifyPassword());
    m_hint->setText(m_passwords ? m_passwords->hint() : QString());
    setEnabled(m_passwords && m_passwords->readers().isEmpty()); // each of them has his own
    m_keyBits->setCurrentIndex(qMax(0, m_passwords ? m_keyBits->findData(m_passwords->keyBits()) : 0));
    // The old formats have one cipher, whatever is chosen for others.
    const int format = m_presentation->format();
    // This relies on the old formats lying side by side in the enumeration.
    const bool isOld = format >= FormatVyd && format <= FormatPps;
    m_oldCipher->setVisible(isOld);
    m_oldLock->setVisible(isOld);
    m_keyBits->setVisible(!isOld);
}

/// Both fields say the same, and something unless there is a password that may stay. The hint doesn't tell it.
void KPasswordFields::findFaults(IDlgError &errors)
{
    constexpr int LongestChangePassword = 15; // older programs cut the rest off, and then refuse it
    const auto rights = m_presentation->service<IKPermission>();
    const bool isManaged = rights && rights->IsProtected();
    for (const Section &section : { m_open, m_change }) {
        const QString password = section.password->text(), again = section.again->text();
        // Old errors go first, so a corrected field loses its mark when this runs again.
        errors.removeError(section.password);
        if (section.box->isChecked() && !password.isEmpty() && isManaged) {
            errors.addError(section.password, tr("File Encryption and RMS do not support simultancous use."));
            continue;
        }
        // The loop goes over copies of the sections, so they are told apart by their box.
        if (section.box == m_change.box && section.box->isChecked() && password.size() > LongestChangePassword) {
            errors.addError(section.password, tr("The password of the edit permission must be no longer than 15 characters."));
            continue;
        }
        // Two equal fields pass if something is typed, or if both are empty and a password was
        // set. One filled and one empty is an inconsistency.
        if (!section.box->isChecked() || (password == again && (section.wasSet || !password.isEmpty())))
            continue;
        errors.addError(section.password, password.isEmpty() && again.isEmpty() ? tr("Please enter a password.") : tr("Two password inconsistencies"));
    }

    errors.removeError(m_hint);
    // Every text contains the empty one, hence the first test. Another case makes no difference:
    // "Rose" is found in "my rose garden".
    const auto isTold = [this](const QString &password) { return !password.isEmpty() && m_hint->text().contains(password, Qt::CaseInsensitive); };
    const QString typed = m_open.password->text();
    // With nothing typed the present password stays, so that one is compared.
    const bool tellsOpen = isTold(typed.isEmpty() && m_passwords ? m_passwords->openPassword() : typed);
    if (m_open.box->isChecked() && (tellsOpen || (m_change.box->isChecked() && isTold(m_change.password->text()))))
        errors.addError(m_hint, tr("Everybody can read the hint, so it can't contain the password."));
}

void KPasswordFields::apply()
{
    if (!m_passwords)
        return;
    // Ticked means changed when something was typed, unticked when there was a password to take
    // away.
    const auto isChanged = [](const Section &section) { return section.box->isChecked() ? !section.password->text().isEmpty() : section.wasSet; };
    const auto wanted = [](const Section &section) { return section.box->isChecked() ? section.password->text() : QString(); };
    // wanted() is empty for a ticked section whose password stays, so writing it unconditionally
    // would replace that password by an empty one.
    if (isChanged(m_open))
        m_passwords->setOpenPassword(wanted(m_open));
    if (isChanged(m_change))
        m_passwords->setModifyPassword(wanted(m_change));
    const QString hint = m_open.box->isChecked() ? m_hint->text() : QString();
    const int keyBits = m_keyBits->currentData().toInt();
    // Compared before the two setters below, after which nothing would differ. The key length
    // counts only while the section for opening is ticked.
    const bool isOtherwiseChanged = hint != m_passwords->hint() || (m_open.box->isChecked() && keyBits != m_passwords->keyBits());
    m_passwords->setHint(hint);
    m_passwords->setKeyBits(keyBits);
    if (isChanged(m_open) || isChanged(m_change) || isOtherwiseChanged)
        m_presentation->documentEdited(false);
}
