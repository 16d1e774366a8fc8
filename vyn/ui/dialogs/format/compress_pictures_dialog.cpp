/*
 * Builds a fixed-size dialog that asks how far pictures are reduced, and on OK copies the answers
 * into the PictureCompression that the opener passed as user data. The radio buttons carry their
 * pixels per inch as ids in the button group, so accept reads the number straight from it without
 * a table. No picture is touched here: the opener acts on the structure. Cancel does not write to
 * it.
 */
#include "vyn/ui/dialogs/format/compress_pictures_dialog.h"

#include "vyn/commands/design/format_dialogs.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QRadioButton>
#include <QVBoxLayout>

KxCompressPicturesDlg::KxCompressPicturesDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_resolution(new QButtonGroup(this))
    , m_cropped(new QCheckBox(tr("&Delete cropped areas of pictures"), this))
    , m_selected(new QCheckBox(tr("&Only the selected pictures"), this))
{
    setWindowTitle(tr("Compress Pictures"));
    setWndClassName(this, "KxCompressPicturesDlg");
    auto *column = new QVBoxLayout(this);
    auto *group = new QGroupBox(tr("Resolution"), this);
    auto *choices = new QVBoxLayout(group);
    const struct {
        int dpi;
        QString text;
    } all[] = { { 220, tr("&Print (220 pixels per inch)") }, { 150, tr("&Screen (150 pixels per inch)") },
        { 96, tr("&E-mail (96 pixels per inch)") }, { 0, tr("&Keep all pixels") } };
    for (const auto &choice : all) {
        auto *button = new QRadioButton(choice.text, group);
        m_resolution->addButton(button, choice.dpi);
        choices->addWidget(button);
    }
    // Something has to be checked from the start, as checkedId answers -1 for a group without a
    // checked button and accept would pass that on as the resolution.
    m_resolution->button(150)->setChecked(true);
    m_cropped->setChecked(true);
    m_selected->setChecked(true);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxCompressPicturesDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    column->addWidget(group);
    column->addWidget(m_cropped);
    column->addWidget(m_selected);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

int KxCompressPicturesDlg::dialogType() const
{
    return CompressPicturesDialog;
}

void KxCompressPicturesDlg::accept()
{
    // The cast checks nothing, so the user data must be null or a PictureCompression. It is filled
    // before the base class closes the dialog; with null the choices are dropped.
    if (auto *wanted = static_cast<PictureCompression *>(userData()))
        *wanted = { { double(m_resolution->checkedId()), m_cropped->isChecked() }, m_selected->isChecked() };
    KxShellDialog::accept();
}
