/*
 * Asks how an object is to be shown and keeps the answer in the ObjectDisplay passed as user data.
 * A change of user data fills the radio buttons and the label, and accept copies both back before
 * it closes the dialog, while Cancel leaves the record alone.
 */
#include "vyn/ui/dialogs/insert/object_display_dialog.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QRadioButton>

KxObjectDisplayDlg::KxObjectDisplayDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_forms { new QRadioButton(tr("Show the &content")), new QRadioButton(tr("Show an &icon with the label:")),
        new QRadioButton(tr("Keep only a &picture; the file behind it goes")) }
    , m_label(new QLineEdit)
{
    setWindowTitle(tr("Convert Object"));
    m_label->setMinimumWidth(200);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto *grid = new QGridLayout(this);
    grid->addWidget(m_forms[ObjectDisplay::Content], 0, 0, 1, 2);
    grid->addWidget(m_forms[ObjectDisplay::Icon], 1, 0);
    grid->addWidget(m_label, 1, 1);
    grid->addWidget(m_forms[ObjectDisplay::OnlyPicture], 2, 0, 1, 2);
    grid->addWidget(buttons, 3, 0, 1, 2);
    // The toggled signal comes with a change, not with the first state, so the field has to start
    // disabled to match an unchecked Icon button.
    m_label->setEnabled(false);
    connect(m_forms[ObjectDisplay::Icon], &QRadioButton::toggled, m_label, &QLineEdit::setEnabled);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxObjectDisplayDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxObjectDisplayDlg::reject);
}

void KxObjectDisplayDlg::dialogUserdataChanged()
{
    const auto *display = static_cast<ObjectDisplay *>(userData());
    if (!display)
        return;
    m_forms[display->form]->setChecked(true);
    m_label->setText(display->label);
}

void KxObjectDisplayDlg::accept()
{
    auto *display = static_cast<ObjectDisplay *>(userData());
    for (const auto form : { ObjectDisplay::Content, ObjectDisplay::Icon, ObjectDisplay::OnlyPicture }) {
        if (m_forms[form]->isChecked())
            display->form = form;
    }
    // The label is stored for all three forms, not just for Icon.
    display->label = m_label->text();
    KxShellDialog::accept();
}
