#include "vyn/ui/dialogs/insert/custom_textbox_dialogs.h"

#include "core/app/application/application.h"
#include "core/app/popup/toast.h"
#include "core/app/style/style.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/commands/insert/text_boxes.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

KxAddCustomTextboxDlg::KxAddCustomTextboxDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_name(new QLineEdit(this))
    , m_hint(new QLabel(this))
    , m_buttons(new QDialogButtonBox(this))
{
    setWindowTitle(tr("Create custom textbox"));
    auto *label = new QLabel(tr("Type name here(up to 8 words)"), this);
    label->setBuddy(m_name);
    m_name->setMaxLength(8);
    m_name->setMinimumWidth(px(320));
    m_buttons->addButton(tr("Save"), QDialogButtonBox::AcceptRole)->setDefault(true);
    m_buttons->addButton(tr("Cancel"), QDialogButtonBox::RejectRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(label);
    column->addWidget(m_name);
    column->addWidget(m_hint);
    column->addWidget(m_buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    showNameHint(false);
    connect(m_name, &QLineEdit::textEdited, this, [this](const QString &name) {
        m_buttons->buttons().first()->setEnabled(!name.isEmpty());
        if (name.isEmpty())
            showNameHint(false);
    });
    connect(m_buttons, &QDialogButtonBox::accepted, this, &KxAddCustomTextboxDlg::accept);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxAddCustomTextboxDlg::dialogType() const
{
    return AddCustomTextboxDialog;
}

HRESULT KxAddCustomTextboxDlg::dialogUpdate()
{
    if (const auto *kept = static_cast<const TextBoxToKeep *>(userData()))
        m_name->setText(kept->name);
    m_name->selectAll();
    return S_OK;
}

void KxAddCustomTextboxDlg::showNameHint(bool isTaken)
{
    m_hint->setText(isTaken ? tr("Duplicate name, please edit") : tr("After completion, created can be used in the Insert - Textbox"));
}

void KxAddCustomTextboxDlg::accept()
{
    const auto *kept = static_cast<const TextBoxToKeep *>(userData());
    if (m_name->text().isEmpty() || !kept)
        return;
    TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
    HRESULT hr = boxes.addUserTextBoxFromShape(m_name->text(), kept->shape);
    if (hr == E_INVALIDARG)
        return showNameHint(true);
    if (SUCCEEDED(hr))
        hr = boxes.save();
    if (SUCCEEDED(hr))
        KLiteToastWidget::showTip(parentWidget(), tr("Created successfully"), KApplication::loadIcon(QStringLiteral("ToastSuccess")), 3000);
    KxShellDialog::accept();
}

KxFirstAddCustomTextboxDlg::KxFirstAddCustomTextboxDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Create custom textbox"));
    auto *text = new QLabel(tr("Select a text box and click Save to create your own text box"), this);
    auto *buttons = new QDialogButtonBox(this);
    buttons->addButton(tr("Ok"), QDialogButtonBox::AcceptRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(text);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
}

int KxFirstAddCustomTextboxDlg::dialogType() const
{
    return FirstCustomTextboxDialog;
}
